#pragma once

namespace quarlo_model {

class RenderContext;
class StandardModule;

// What the engine asks and tells the clock module that leads a project.
class MasterClock {
 public:
  enum : unsigned { kTempo = 245, kBeatsPerBar = 8 };      // its parameters
  enum : unsigned { kGroovePort = 0, kStandardPort = 1 };  // its clock outputs

  virtual bool isRunning() const = 0;
  virtual double getCurrBeat() const = 0;  // at the end of the last pass
  // The grooved beat that a control frame of the coming pass will have, short of a loop's jump.
  virtual double expectedBeat(unsigned controlFrame) const { return getCurrBeat(); }
  virtual void setResetOnStop(bool reset) = 0;
  // A host leads. The event is kClockStart, kClockStop, kClockHostRuns or kClockHostStands.
  virtual void setTempoAndBeat(float tempo, double beat, RenderContext*, unsigned clockEvent) = 0;

 protected:
  ~MasterClock() = default;
};

// What the modules of a project ask of its clock. Without one nothing happens.
void startMasterClock(const StandardModule& asking);
void stopMasterClock(const StandardModule& asking);  // with the clock's next pass
bool isClockRunning(const StandardModule& asking);

}  // namespace quarlo_model

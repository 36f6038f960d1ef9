#pragma once

namespace quarlo_model {

class RenderContext;

// What the engine asks and tells the clock module that leads a project.
class MasterClock {
 public:
  virtual bool isRunning() const = 0;
  virtual double getCurrBeat() const = 0;  // at the end of the last pass
  virtual void setResetOnStop(bool reset) = 0;
  // A host leads. The event is kClockStart, kClockStop, kClockHostRuns or kClockHostStands.
  virtual void setTempoAndBeat(float tempo, double beat, RenderContext*, unsigned clockEvent) = 0;

 protected:
  ~MasterClock() = default;
};

}  // namespace quarlo_model

#pragma once
#include "model/media/recordings/whole_sample.h"
#include "model/modules/audio/node_module.h"
#include "model/runtime/events/sample_ids.h"

namespace quarlo_module {

// A module that holds sound files whole in memory, in numbered places. Those that it has stored are read while it is
// prepared. One that the musician chooses is read by the dispatcher, and takes the old one's place, path and all, only
// when it has arrived. A file that is missing keeps its path.
//
// A type streams `paths_`, or `currentPath_`, or both, and owns in its fields() what it doesn't stream.
class SampleModule : public NodeModule {
 public:
  void fields(Fields&) override;
  void wasRead() override;
  void copyFrom(Object*) override;
  void manageAudioFilePaths(const ManagePath&) override;
  void preProdSetup(EngineContext*) override;
  void autoConnect() override;
  void handleEvent(Event*) override;

  String* pathOf(unsigned place) const { return place < numSamples() ? paths_->get<String>(place) : nullptr; }
  const WholeSample& sampleAt(unsigned place) const { return samples_[place]; }

 protected:
  static constexpr unsigned kMostSamples = 11;
  static constexpr unsigned kUsualColumns = 600;  // of an outline

  void initSelf() override;
  virtual unsigned numSamples() const { return 1; }
  virtual unsigned currentSample() const { return 0; }
  virtual void sampleWasChanged(unsigned place) = 0;  // while it renders; the old audio is there until this returns
  virtual void tellOfUnreadableSample(Domain&, const char* path, int failure) = 0;  // a stored one

  void requestSample(unsigned place, const Object* path);
  void takeSampleOf(const SampleModule& source, unsigned place);  // none there: none here
  void setSample(unsigned place, String* path, WholeSample);
  void updateCurrentPath();
  void announcePath(unsigned place, int index);
  float& rateOf(unsigned place) { return samples_[place].rate; }
  const char* stackName() const;  // "" outside a stack

  Ref<ArrayList> paths_;
  Ref<String> currentPath_;  // a copy of one of them

 private:
  void sampleArrived(const quarlo_event::StandardMessage&);

  WholeSample samples_[kMostSamples];
};

}  // namespace quarlo_module

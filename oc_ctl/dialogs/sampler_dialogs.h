#pragma once
#include "model/music/units.h"
#include "oc_ctl/dialogs/kc_dialog.h"
#include "platform/settings.h"
#include "views/view_delegate.h"

// Which sound files to load, for all samplers
std::vector<std::string> chooseSamples(bool several = false);

// The dialogs of the live sampler. runModal answers whether the user said OK.

// Name and colour of a buffer or a zone.
class KCItemDetailCtlr : public KCDialog {
 public:
  KCItemDetailCtlr() : KCDialog("ItemDetailProto", "itemDetailPanel") {}
  bool runModal();
  std::string name();
  void setName(const std::string&);
  void setNameFieldTitle(const std::string&);
  ui::Color color();
  void setColor(ui::Color);
};

// The length of a blank buffer, in beats or in seconds.
class KCNewAudioBufferCtlr : public KCDialog, private ViewDelegate {
 public:
  KCNewAudioBufferCtlr();
  void setTempo(float beatsAMinute);  // the beats stay, the seconds follow
  bool runModal() { return runPanel() == Ok; }
  float bufferLenInSeconds();

 private:
  enum { BeatsTag = -100, SecondsTag = -101 };
  static constexpr float kLeastBeats = 1, kMostBeats = 3600;

  void viewChangedFloatValue(int tag, float value) override;
  float secondsForBeats(float beats) const { return beats * 60 / tempo_; }
  float beatsForSeconds(float seconds) const { return seconds * tempo_ / 60; }

  float tempo_ = music::kDefaultTempo;
};

// How much room the files of undo and auto-save may take, and whether takes are saved with the project.
class KCMSampGlobalPrefsCtlr : public KCDialog {
 public:
  explicit KCMSampGlobalPrefsCtlr(platform::Settings settings)
      : KCDialog("MsampGlobalPrefsProto", "dialogPanel"), settings_(std::move(settings)) {}
  bool runModal();

 private:
  const platform::Settings settings_;
};

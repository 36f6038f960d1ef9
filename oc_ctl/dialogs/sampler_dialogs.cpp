#include "oc_ctl/dialogs/sampler_dialogs.h"

#include "model/media/files/kalei_file_utils.h"
#include "model/runtime/primitive/param_value.h"
#include "platform/ui/color_well.h"
#include "platform/ui/file_dialogs.h"
#include "platform/ui/text_field.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"

std::vector<std::string> chooseSamples(bool several) {
  return ui::openFiles("Load Audio Sample",
                       {"aiff", "aif", "wav", "sd2", "mp3", "m4a", "flac", "ogg", "opus", "caf", "w64", "au"},
                       quarlo_model::KaleiFileUtils::getBrowserPathForUserAudio(), several);
}

// Name and colour -----------------------------------------------------------------------------------------------------

bool KCItemDetailCtlr::runModal() {
  out<ui::TextField>("nameField")->selectAll();
  const bool ok = runPanel() == Ok;
  ui::closeColorPanel();
  return ok;
}

std::string KCItemDetailCtlr::name() { return out<ui::TextField>("nameField")->text(); }
void KCItemDetailCtlr::setName(const std::string& name) { out<ui::TextField>("nameField")->setText(name); }
void KCItemDetailCtlr::setNameFieldTitle(const std::string& title) {
  out<ui::TextField>("nameTitleField")->setText(title);
}
ui::Color KCItemDetailCtlr::color() { return out<ui::ColorWell>("colorWell")->color(); }
void KCItemDetailCtlr::setColor(ui::Color color) { out<ui::ColorWell>("colorWell")->setColor(color); }

// A new buffer --------------------------------------------------------------------------------------------------------

KCNewAudioBufferCtlr::KCNewAudioBufferCtlr() : KCDialog("NewAudioBufferProto", "dialogPanel") {
  constexpr float kFirstOffer = 16;
  for (const auto& [outlet, tag] : {std::pair("beatsNumBox", BeatsTag), {"secondsNumBox", SecondsTag}}) {
    const auto box = out<KVNumberBox>(outlet);
    box->setTag(tag);
    box->setDelegate(this);
    box->setMode(KVView::Decimal);
  }
  const auto beats = out<KVNumberBox>("beatsNumBox");
  beats->setMinValue(kLeastBeats);
  beats->setMaxValue(kMostBeats);
  beats->setFloatValue(kFirstOffer);
  setTempo(tempo_);
}

void KCNewAudioBufferCtlr::setTempo(float beatsAMinute) {
  if (beatsAMinute > 0) tempo_ = beatsAMinute;
  const auto seconds = out<KVNumberBox>("secondsNumBox");
  seconds->setMinValue(secondsForBeats(kLeastBeats));
  seconds->setMaxValue(secondsForBeats(kMostBeats));
  seconds->setFloatValue(secondsForBeats(out<KVNumberBox>("beatsNumBox")->floatValue()));
}

float KCNewAudioBufferCtlr::bufferLenInSeconds() { return out<KVNumberBox>("secondsNumBox")->floatValue(); }

void KCNewAudioBufferCtlr::viewChangedFloatValue(int tag, float value) {
  if (tag == BeatsTag) out<KVNumberBox>("secondsNumBox")->setFloatValue(secondsForBeats(value));
  if (tag == SecondsTag) out<KVNumberBox>("beatsNumBox")->setFloatValue(beatsForSeconds(value));
}

// Preferences ---------------------------------------------------------------------------------------------------------

bool KCMSampGlobalPrefsCtlr::runModal() {
  struct Preference {
    const char *outlet, *key;
    int initial;
  };
  static constexpr Preference kPreferences[] = {{"maxUndoCacheSizeMenuBtn", "maxTmpDirAudioSamplesMB", 250},
                                                {"maxAutoSaveCacheSizeMenuBtn", "maxAutoSaveDirAudioSamplesMB", 250},
                                                {"saveBuffersOnProjSaveMenuBtn", "saveBuffersOnSaveProject", 1}};
  for (const auto& [outlet, key, initial] : kPreferences) {
    const auto button = out<KVMenuButton>(outlet);
    if (!button->selectItemWithTag(quarlo_primitive::clampToInt(float(settings_.number(key).value_or(initial)))))
      button->selectItemWithTag(initial);
  }
  if (runPanel() != Ok) return false;
  std::map<std::string, platform::SettingValue> chosen;
  for (const auto& [outlet, key, initial] : kPreferences) chosen[key] = out<KVMenuButton>(outlet)->selectedItemTag();
  if (const std::error_code failure = settings_.set(chosen))
    ui::showAlert("Velmora Preferences", "The preferences could not be stored: " + failure.message(), {"OK"});
  return true;
}

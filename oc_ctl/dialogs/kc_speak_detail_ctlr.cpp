#include "oc_ctl/dialogs/kc_speak_detail_ctlr.h"

#include "platform/speech.h"
#include "platform/ui/text_field.h"
#include "views/kv_menu_button.h"

KCSpeakDetailCtlr::KCSpeakDetailCtlr()
    : KCDialog("SpeakProto", "speakDetailPanel"), voiceLongNames_(platform::speechVoices()) {
  const auto voices = std::make_shared<KVMenu>(0, ui::Size{80, 15});
  for (const std::string& name : voiceLongNames_) voices->addItemWithTitle(name, voices->numItems());
  const auto button = out<KVMenuButton>("voiceMenu");
  button->setKVMenu(voices);
  button->selectItemWithTag(0);
  setTitle("Speak");
}

std::string KCSpeakDetailCtlr::textToSpeak() { return out<ui::TextField>("speakTextField")->text(); }

std::string KCSpeakDetailCtlr::voiceLongName() {
  return voiceLongNames_.at(size_t(out<KVMenuButton>("voiceMenu")->selectedItemTag()));
}

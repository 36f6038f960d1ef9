#pragma once
#include <vector>

#include "oc_ctl/dialogs/kc_dialog.h"

// Asks for a text and a voice, of which a sample is made.
class KCSpeakDetailCtlr : public KCDialog {
 public:
  KCSpeakDetailCtlr();
  bool runModal() { return runPanel() == Ok; }
  std::string textToSpeak();
  std::string voiceLongName();

 private:
  const std::vector<std::string> voiceLongNames_;
};

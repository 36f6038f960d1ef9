#pragma once
#include <set>

#include "model/runtime/user_prefs.h"
#include "oc_ctl/app/installation.h"
#include "oc_ctl/dialogs/kc_dialog.h"
#include "views/view_delegate.h"

class KCMainCtlr;
namespace quarlo_model {
class AudioDevices;
class AudioDeviceInfo;
}  // namespace quarlo_model
namespace platform {
struct AudioDeviceDesc;
}

// The user's preferences. Nothing is written before Save; the engine and the dispatcher then get a copy.
// Only the buttons that install and uninstall act at once.
class KCPrefsCtlr : public KCDialog, public ViewDelegate {
 public:
  KCPrefsCtlr(KCMainCtlr&, const quarlo_model::AudioDevices*);  // null: a mixing host has the devices
  void run();

  void viewChangedIntValue(int tag, int value) override;
  // What the device can be asked for: its least and its most frames, and the powers of two between them.
  static std::set<unsigned> getBufferSizesForDevice(const platform::AudioDeviceDesc*);

 private:
  void setupMenus();
  void updateSelfFromUserPrefs();
  void updateAudioDetailMenus();
  void updateUserPrefsFromSelf();
  void storeAudioChoices();

  void setupInstallBtns();
  void updateInstallBtns();
  void changeInstallation(Installation::Component, bool install);

  KCMainCtlr& main_;
  const bool rewireMode_;
  const quarlo_model::AudioDevices& devices_;
  const Installation installation_;
  quarlo_base::Ref<quarlo_model::UserPrefs> userPrefs_;
  bool needToShowRestartWarning_ = false, inputWasChosen_ = false, outputWasChosen_ = false,
       bufferSizeWasChosen_ = false;
};

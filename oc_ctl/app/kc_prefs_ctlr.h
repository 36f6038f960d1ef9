#pragma once
#include <set>

#include "model/runtime/user_prefs.h"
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
class KCPrefsCtlr : public KCDialog, public ViewDelegate {
 public:
  KCPrefsCtlr(KCMainCtlr&, const quarlo_model::AudioDevices&);
  void run();

  void viewChangedIntValue(int tag, int value) override;
  // What the device can be asked for: its least and its most frames, and the powers of two between them.
  static std::set<unsigned> getBufferSizesForDevice(const platform::AudioDeviceDesc*);

 private:
  void setupMenus();
  void updateSelfFromUserPrefs();
  void updateAudioDetailMenus();
  void updateUserPrefsFromSelf();

  KCMainCtlr& main_;
  const quarlo_model::AudioDevices& devices_;
  quarlo_base::Ref<quarlo_model::UserPrefs> userPrefs_;
  bool needToShowRestartWarning_ = false, inputWasChosen_ = false, outputWasChosen_ = false,
       bufferSizeWasChosen_ = false;
};

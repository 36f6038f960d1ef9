#pragma once
#include <memory>
#include <vector>

#include "model/dispatcher/application.h"
#include "model/rack/document/group.h"
#include "model/rack/document/session.h"
#include "oc_ctl/app/kc_app_ctlr.h"
#include "oc_ctl/app/kc_session_ctlr.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/rack/kc_group_preset_ctlr.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "oc_ctl/transport/kc_transport_ctlr.h"
#include "support/find_views.h"
#include "support/qt_app.h"
#include "support/quiet_log.h"
#include "support/scratch_folder.h"
#include "oc_ctl/support/hand.h"

// The whole program with its real windows, engine and dispatcher, its devices played by the test: time passes when the
// test lets it.
class Studio : public ui::QtTest {
 protected:
  static constexpr double kSampleRate = 44100;
  static constexpr int kFrames = 64;

  Studio();
  ~Studio() override;
  void startProgram(const std::string& project = {});
  void endProgram();
  void saveProjectAs(const std::string& path);
  void saveAndOpen(const std::string& name = "Song");  // in a new run of the program

  virtual void run(double seconds);  // of audio; the windows keep pace
  void settle() { run(0.1); }

  KCSessionCtlr& session() { return *program->sessionCtlr(); }
  KCRackCtlr& rack() { return session().rackCtlr(); }
  KCGroupCtlr& stack() { return *rack().currGroupCtlr(); }
  KCModuleCtlr* editor(const std::string& refString) {  // null: there is none
    return stack().stackCtlr().getModuleCtlrForRefString(refString).get();
  }
  KCModuleCtlr& addModule(const std::string& refString);  // at the end of the stack
  void playToOutput(KCModuleCtlr&, unsigned audioOutParam);  // a cable to that of the stack
  void savePicture(const std::string& name);
  static void savePicture(ui::Window&, const std::string& name);
  void play(std::initializer_list<uint8_t> message) {  // on the keyboard
    midi->play(keys, std::vector<uint8_t>(message));
    settle();
  }

  ScratchFolder folder;
  std::function<std::unique_ptr<platform::HostedUnits>()> makeUnits;  // for each start; without it there are none
  std::unique_ptr<quarlo_model::Application> application;
  std::unique_ptr<platform::ManualAudio> device;
  std::unique_ptr<quarlo_base::DomainScope> scope;
  ui::Ref<KCAppCtlr> program;
  platform::LocalMidi* midi = nullptr;
  uint32_t keys = 0;  // a MIDI keyboard
  unsigned outputs = 2;  // of the card, from the next start on
  Hand hand;
};

#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "model/music/units.h"
#include "model/runtime/base/domain.h"
#include "oc_ctl/base/kc_controller.h"
#include "oc_ctl/base/port_menus.h"
#include "oc_ctl/base/proto_tree.h"
#include "oc_ctl/base/window_ids.h"
#include "platform/settings.h"

class KCExportModuleCtlr;
class KCMessageCtlr;
class KCModuleDetailCtlr;
class KCNameitController;
class KCNewAudioBufferCtlr;
class KCProgressCtlr;
class KCRemoteSetupCtlr;
class KCSpeakDetailCtlr;
class StackLibrary;
namespace quarlo_model {
class ModuleMeta;
}
namespace ui {
class Timer;
}

// The root of all controllers: it runs the passes of the user interface's domain, and hears what is said to the domain
// itself. The program's and the plug-ins' main controllers derive from it.
//
// Controllers run with their thread bound to the domain: in the program for good, in a plug-in by its ui::Tenant.
class KCMainCtlr : public KCController {
 public:
  static constexpr double kTickSeconds = 1 / 30.0;

  explicit KCMainCtlr(quarlo_base::Domain& ui, platform::Settings = {});
  ~KCMainCtlr() override;
  void init() override;
  void startTicking();
  void stopTicking();

  // Gives a controller its address. Scope -1: the domain's own.
  void setupController(KCController&, int scope = -1);
  quarlo_base::Domain& uiDomain() const { return ui_; }
  entityId uiDomainEid() const { return ui_.getEntityId(); }
  entityId dispatcherEid() const { return quarlo_primitive::domainEntity(quarlo_base::kDispatcherDomain); }
  virtual entityId engineEid() const { return quarlo_primitive::domainEntity(quarlo_base::kEngineDomain); }
  virtual bool isPlugin() const { return false; }
  virtual bool isVst() const { return false; }
  virtual bool isReWirePanel() const { return false; }
  virtual bool isAudioUnit() const { return false; }      // its sequencers leave starting and stopping to the host
  virtual std::string projectPath() const { return {}; }  // empty: never saved
  virtual bool sessionRecordOK() const { return false; }  // recordings go beside the project's file: it needs one

  // Marks the changes that a controller sends, so that it knows their echo. Modules mark their own with 0.
  int64_t registerRefNum() { return ++lastRefNum_; }

  virtual void handleDomainEvents();  // the tick
  void finishPass();                  // what was said since the last one leaves; after each event of the user, too

  void handleEvent(quarlo_base::Event*) override;  // of the domain, and this controller's own
  virtual void handleMessage(quarlo_base::Message&) {}
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;

  const quarlo_model::ModuleMeta* getModuleMeta(const std::string& refString) const;  // null: unknown

  // The module types as trees: proto_trees.cpp
  void setTopLevelProtoTree(quarlo_base::ArrayList& trees);  // the hosted units are asked for, and join them
  quarlo_base::ArrayList* protoTreeList() const { return protoTreeList_; }  // null until the dispatcher has answered
  // What lies in a top-level folder; null: the tree has none of that name.
  quarlo_base::ArrayList* getProtoTreeChildList(const std::string& group, size_t tree = proto_tree::kAdvanced) const;
  void addProtoTrees(const quarlo_base::ArrayList& nodes, const std::string& group);
  void addProtoTreeChunk(const quarlo_base::ArrayList& makers, const std::string& group);
  bool allowModulePresetFileInBrowser(const std::string& path) const;

  // Mode kOutputPort lists what can be heard, kInputPort what can be played to. The external ones lack the buses.
  PortMenus& portMenus() { return portMenus_; }
  const ui::Ref<KVMenu>& patchbayPortMenuForType(PortMenus::PortType type, PortMenus::PortMode mode) {
    return portMenus_.menuFor(type, mode);
  }
  const ui::Ref<KVMenu>& externalMidiInputMenu();
  const ui::Ref<KVMenu>& externalMidiOutputMenu();
  // A plug-in's devices, by their place in its engine's list. In the program they have no items.
  const ui::Ref<KVMenu>& midiInputMenu() const { return midiInputMenu_; }
  const ui::Ref<KVMenu>& midiOutputMenu() const { return midiOutputMenu_; }
  StackLibrary& stackLibrary();
  virtual float tempo() const { return music::kDefaultTempo; }           // beats a minute
  const ui::Ref<KVMenu>& oscPortsMenu() const { return oscPortsMenu_; }  // of the running controllers, by number
  void updateOscPortsMenu();
  void editControllerSetup();  // in the one window for it, wherever that is open
  KCRemoteSetupCtlr* remoteSetupCtlr() const { return remoteSetupCtlr_.get(); }  // null: it was never open here
  const platform::Settings& settings() const { return settings_; }

  // Dialogs
  void showInfoMessage(const std::string& message, const std::string& title);
  Confirmation showConfirmMessage(const std::string& message, const std::string& title,
                                  const std::string& okLabel = "Ok", const std::string& cancelLabel = "Cancel");
  void runProgressDialog(const std::string& messageA, const std::string& messageB, const std::string& title);
  void cancelModalAndHide();  // the progress dialog
  KCConfirmationCtlr* confirmController() override;
  KCNameitController& nameitCtlr();  // renames a label
  KCExportModuleCtlr& exportModuleCtlr();
  KCSpeakDetailCtlr& speakCtlr();
  KCNewAudioBufferCtlr& newAudioBufferCtlr();
  void editModuleDetail(const std::string& name, const std::string& comment, const std::string& title,
                        const std::string& groupName,
                        const std::function<void(const std::string& name, const std::string& comment)>& update);

 protected:
  void askForPorts();  // once the engine is there
  virtual void protoTreesChanged() {}
  void addUserMessage(unsigned level, std::string text) { userMessages_.emplace_back(level, std::move(text)); }

 private:
  void showUserMessages();
  void portsChanged(PortMenus::PortMode, const quarlo_base::ArrayList& ports);
  void oscPortsChanged(const quarlo_base::ArrayList& ports);

  quarlo_base::Domain& ui_;
  platform::Settings settings_;
  int64_t lastRefNum_ = 1000;
  PortMenus portMenus_;
  quarlo_base::Ref<quarlo_base::ArrayList> protoTreeList_;
  const ui::Ref<KVMenu> oscPortsMenu_ = std::make_shared<KVMenu>(0, ui::Size{50, 16});
  const ui::Ref<KVMenu> midiInputMenu_ = std::make_shared<KVMenu>(0, ui::Size{150, 16});
  const ui::Ref<KVMenu> midiOutputMenu_ = std::make_shared<KVMenu>(0, ui::Size{150, 16});
  int blinkCounter_ = 0, blinkPhase_ = 0;
  std::vector<std::pair<unsigned, std::string>> userMessages_;  // level, text
  std::unique_ptr<ui::Timer> timer_;
  std::unique_ptr<KCMessageCtlr> messageCtlr_;
  std::unique_ptr<KCProgressCtlr> progressCtlr_;
  std::unique_ptr<KCConfirmationCtlr> confirmationCtlr_;
  std::unique_ptr<KCModuleDetailCtlr> moduleDetailCtlr_;
  std::unique_ptr<KCNameitController> nameitCtlr_;
  std::unique_ptr<KCSpeakDetailCtlr> speakCtlr_;
  std::unique_ptr<KCNewAudioBufferCtlr> newAudioBufferCtlr_;
  std::unique_ptr<StackLibrary> stackLibrary_;
  std::unique_ptr<KCExportModuleCtlr> exportModuleCtlr_;
  ui::Ref<KCRemoteSetupCtlr> remoteSetupCtlr_;
};

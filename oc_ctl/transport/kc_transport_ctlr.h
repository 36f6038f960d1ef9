#pragma once
#include "oc_ctl/base/kc_binding_ctlr.h"

class KCRtaReportCtlr;
class KCSessionCtlr;
class KCSyncSetupCtlr;

// The bar at the top of a project's window: the transport, tempo and place, the loop, and how hard the engine works.
// Its module is the project's master clock, which the session names after the bar is there.
class KCTransportCtlr : public KCBindingCtlr {
 public:
  KCTransportCtlr(entityId session, KCSessionCtlr* parent);
  ~KCTransportCtlr() override;
  void init() override;

  ui::Ref<ui::View> transportView() const { return find("_transportView"); }
  ui::Ref<ui::View> bodyView() const override { return transportView(); }
  void toggleTransport();  // nothing while the clock follows another one
  void resetTransport();
  void locateToBar(float bar);  // counted from 1; nothing in a mixing host, which has the place
  void panic();
  bool running();
  bool mainRecEnabled();
  float tempo();
  void setMessage(const std::string& text);

  void showPanel(int panel);  // that the session now shows
  void editSyncSetup();
  void showRtaReport();

  void handleEvent(quarlo_base::Event*) override;
  void editViewItem(KVView&) override { editSyncSetup(); }  // the sync button's caption
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void setDocEdited(bool edited) override;
  void registerUndoableCommand(const UndoableEdit&, const std::string&) override {}  // the bar has no undo

 private:
  void setRewireMode(bool);
  void createBindings();
  void showLoad(float load);
  void setExternalSyncStatus(int status);
  void updateRtaReport();  // asks for it
  void updateRtaCountBtn();
  void sendToClock(unsigned eventType);
  int externalSyncStatus_ = 0, rtaState_ = 0, rtaParamCount_ = 0;
  bool plays_ = false;  // what the user does to the bar right now only plays
  const entityId sessionEid_;
  ui::Ref<KCSyncSetupCtlr> syncSetupCtlr_;
  std::unique_ptr<KCRtaReportCtlr> rtaReportCtlr_;
};

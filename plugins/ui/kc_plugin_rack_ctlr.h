#pragma once
#include "oc_ctl/rack/kc_rack_ctlr.h"

class KCMidiPrefsCtlr;
class KCPluginCtlr;
class KCRtaReportCtlr;
class KCSequencerAuPrefsCtlr;

// The rack of a plug-in: one stack, and above it a header with what the program has in its menus and transport bar.
class KCPluginRackCtlr : public KCRackCtlr {
 public:
  explicit KCPluginRackCtlr(KCPluginCtlr&);
  ~KCPluginRackCtlr() override;
  void init() override;

  void setVersionString(const std::string&);
  void setHideResizingButtons(bool);
  void setGrooveAmount(float);
  void layOut();                          // for the size of its box
  void updateForResizedWindow(ui::Size);  // the stack keeps the size for the next opening

  void showPrefs();
  void setupMidiPrefsWithModuleCtlr(const KCModuleCtlr&);  // shows channel and other output of a sequencer
  void showRtaReport();
  void hideAnyOpenDialogs();
  void menuChosen(int command) override;

  void handleEvent(quarlo_base::Event*) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIntValue(int tag, int value) override;
  void viewChangedFloatValue(int tag, float value) override;

 private:
  void setupHeader();
  void openMenu();
  void setupTargetGroup(const quarlo_event::ModelEditedMessage& added);
  void shutdownTargetGroup();
  void modelIsComplete();
  void updateRtaReport();
  void updateRtaReportData(const quarlo_base::ArrayList* rows);
  void updateRtaLabel();

  KCPluginCtlr& plugin_;
  std::unique_ptr<KCSequencerAuPrefsCtlr> prefsCtlr_;
  ui::Ref<KCMidiPrefsCtlr> midiPrefsCtlr_;
  std::unique_ptr<KCRtaReportCtlr> rtaReportCtlr_;
  int prefAuWinWidth_ = 0;  // the height is told next
  int rtaState_ = 0, rtaParamCount_ = 0;
  bool primeScrollToTop_ = false;
};

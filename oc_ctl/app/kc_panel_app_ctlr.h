#pragma once
#include "model/dispatcher/panel/panel_application.h"
#include "model/dispatcher/panel/remote_unit_windows.h"
#include "oc_ctl/app/kc_app_ctlr.h"

// The program as the panel of its device in a mixing host. The project plays there, and lasts no longer than the host.
class KCPanelAppCtlr final : public KCAppCtlr {
 public:
  explicit KCPanelAppCtlr(quarlo_model::PanelApplication&, platform::Settings = {});

  void start(const std::string& path = {}) override;
  bool isReWirePanel() const override { return true; }
  void animate(int blinkPhase) override;
  void handleEvent(quarlo_base::Event*) override;

  std::string engineProgram() const override { return panel_.getDeviceProgram(); }

 private:
  struct WindowOfUnit {
    std::unique_ptr<quarlo_model::UnitStandIn> unit;
    std::unique_ptr<quarlo_model::UnitWindow> window;
  };
  void handleUnitWindowEvent(const quarlo_event::StandardMessage&);
  void endWithMessage(const std::string& message);

  quarlo_model::PanelApplication& panel_;
  std::map<int, WindowOfUnit> unitWindows_;  // by the device's number
  bool ending_ = false;
};

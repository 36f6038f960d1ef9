/*
 * Runs the program while the engine sits in a ReWire host's process, so the base class gets no
 * Application and unit windows are kept here for units that live over there. Descriptions, values
 * and closings arrive as events and go to the entry in unitWindows_ with the unit's number; what
 * the user changes goes back from animate(). Once ending_ is set, no more values are sent and the
 * end is not announced again.
 */
#include "oc_ctl/app/kc_panel_app_ctlr.h"

#include "oc_ctl/editors/hosted/kc_au_edit_window_ctlr.h"
#include "platform/ui/app.h"

KCPanelAppCtlr::KCPanelAppCtlr(quarlo_model::PanelApplication& panel, platform::Settings settings)
    : KCAppCtlr(panel.getUi(), std::move(settings), nullptr), panel_(panel) {}

void KCPanelAppCtlr::start(const std::string& path) {
  // With a device of another build the base start is skipped entirely, so no event is sent to it
  // and no project opens.
  if (panel_.isOfOurBuild()) return KCAppCtlr::start(path);
  endWithMessage(
      "The host has loaded the ReWire device of another build of Kaleidorum. Quit the host, then start Kaleidorum "
      "and install the device in the Preferences.");
}

void KCPanelAppCtlr::animate(int blinkPhase) {
  KCAppCtlr::animate(blinkPhase);
  // The base call may have begun to quit, so this is asked after it. It also keeps the message
  // about the lost host from being queued again on each tick.
  if (ending_ || isQuitting()) return;
  // Changes are collected per tick and sent under the unit's number; a unit without changes sends
  // nothing.
  for (const auto& [number, shown] : unitWindows_)
    if (auto* edits = shown.unit->values.takeChanges(mm()))
      sendEvent(quarlo_model::kUnitWindowValues, quarlo_base::Integer::newInteger(mm(), number), edits,
                dispatcherEid());
  if (panel_.isDeviceGone()) {
    endWithMessage(
        "The ReWire host has ended, and the project with it. Kaleidorum will quit now. If there is an "
        "auto-saved copy, it will be offered when the project is opened again.");
  } else if (panel_.takeQuitRequest()) {
    ui::App::later([this] { quit(); });
  }
}

void KCPanelAppCtlr::handleEvent(quarlo_base::Event* event) {
  const auto* message = dynamic_cast<quarlo_event::StandardMessage*>(event);
  const unsigned type = event->getEventType();
  // The unit window events are told by their range, so those handled below have to be numbered
  // from kUnitWindowDescribed to kUnitWindowValues.
  if (message && type >= quarlo_model::kUnitWindowDescribed && type <= quarlo_model::kUnitWindowValues)
    return handleUnitWindowEvent(*message);
  KCAppCtlr::handleEvent(event);
}

void KCPanelAppCtlr::handleUnitWindowEvent(const quarlo_event::StandardMessage& message) {
  const int number = intOf(message.getArg());
  if (message.getEventType() == quarlo_model::kUnitWindowDescribed) {
    auto unit = std::make_unique<quarlo_model::UnitStandIn>(message.getValue());
    WindowOfUnit& shown = unitWindows_[number];
    if (shown.window)
      shown.window->setUnit(*unit);
    else
      shown.window = std::make_unique<KCAuEditWindowCtlr>(*unit, unit->title);
    shown.unit = std::move(unit);
    return;
  }
  const auto found = unitWindows_.find(number);
  // An entry is made only by a description, which fills both unit and window. Events for an
  // unknown or closed number are dropped.
  if (found == unitWindows_.end()) return;
  switch (message.getEventType()) {
    case quarlo_model::kUnitWindowShown:
      return found->second.window->show();
    case quarlo_model::kUnitWindowValues:
      return found->second.unit->values.apply(message.getValue());
    case quarlo_model::kUnitWindowClosed:
      unitWindows_.erase(found);
  }
}

// There is nothing to save, and nobody who could. The copies that were auto-saved stay.
void KCPanelAppCtlr::endWithMessage(const std::string& message) {
  // Set at once, while the message waits until the caller has returned; ticks in between already
  // see that the end has begun.
  ending_ = true;
  ui::App::later([this, message] {
    showInfoMessage(message, "ReWire");
    if (ended) ended();
  });
}

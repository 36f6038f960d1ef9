/*
 * Lays out an OSC input as a table of labels and values. The address label starts with a
 * placeholder and is filled and edited through the overridden methods, whereas the eight numbers
 * are tied to parameters in the table and need no code here. propertyChanged and editViewItem hand
 * on to ModuleEditor what is not theirs.
 */
#pragma once
#include "model/modules/io/osc_in.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

using quarlo_module::OscIn;

// The panel of an OSC input: the address that it listens to, and below it the numbers that came last.
class KCOscInCtlr final : public ModuleEditor<KCOscInCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCOscInCtlr", "OscInDetail", "OscIn"};
  // Names count from 1, elements of kInputValue from 0: oscValue1Label shows element 0 and
  // oscValue8Label element 7.
  static constexpr Control kControls[] = {
      label("oscAddrLblLabel", "OSC Address", Just::Centre),
      label("oscAddrLabel", "Addr", Just::Centre),
      label("oscValue1LblLabel", "1", Just::Centre),
      label("oscValue2LblLabel", "2", Just::Centre),
      label("oscValue3LblLabel", "3", Just::Centre),
      label("oscValue4LblLabel", "4", Just::Centre),
      label("oscValue5LblLabel", "5", Just::Centre),
      label("oscValue6LblLabel", "6", Just::Centre),
      label("oscValue7LblLabel", "7", Just::Centre),
      label("oscValue8LblLabel", "8", Just::Centre),
      value("oscValue1Label", param(OscIn::kInputValue, 0), "v1"),
      value("oscValue2Label", param(OscIn::kInputValue, 1), "v2"),
      value("oscValue3Label", param(OscIn::kInputValue, 2), "v3"),
      value("oscValue4Label", param(OscIn::kInputValue, 3), "v4"),
      value("oscValue5Label", param(OscIn::kInputValue, 4), "v5"),
      value("oscValue6Label", param(OscIn::kInputValue, 5), "v6"),
      value("oscValue7Label", param(OscIn::kInputValue, 6), "v7"),
      value("oscValue8Label", param(OscIn::kInputValue, 7), "v8"),
  };

  void createBindings() override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void editViewItem(KVView&) override;
  void labelHasNewName(KVLabel&) override;
};

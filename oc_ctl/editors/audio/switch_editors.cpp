/*
 * Builds the controls that the switch editors share, at run time because their number depends on
 * the module's description. Later changes of mode arrive through updateParamId, which shows the
 * beat length in clock mode, the input range in program mode and neither in other modes.
 */
#include "oc_ctl/editors/audio/switch_editors.h"

using music::SwitchSelector;
using quarlo_module::SwitchModule;

// The size stands in the description, so the buttons are there before the first value comes.
void SwitchPanel::createBindings() {
  const quarlo_model::ParamMeta* choice = paramMetaForParamId(SwitchModule::kSwitchValue);
  // Values count from 0, so a maximum of 3 means four ports; a missing description gives one
  // button.
  const int size = choice ? std::clamp<int>(choice->maxValue.asInt() + 1, 1, SwitchModule::kMostPorts) : 1;
  std::string titles;
  // Four ports with the default titles give "1|2|3|4".
  for (int port = 0; port < size; ++port) titles += (port ? "|" : "") + titleOfPort(port);
  const char* ranges = size == 2 ? "SwProgRange3" : size == 4 ? "SwProgRange" : "SwProgRange2";
  // A row keeps a bare pointer to its text, so titles must outlive this loop.
  for (const Control& control : {
           label("modeLbl", "Mode:"),
           menu("modeMenuBtn", SwitchModule::kSwitchMode, "SwMode").body(),
           label("clockedLengthLbl", "Clocked Beat Length:"),
           whole("clockedLengthNumBox", SwitchModule::kBeatLength).body(),
           label("progRangeLbl", "Input Range:"),
           menu("progRangeMenuBtn", SwitchModule::kProgRange, ranges).body(),
           label("switchLbl", "Switch:"),
           multi("switchMultiBtn", SwitchModule::kSwitchValue, titles.c_str()).body(),
       })
    setup(control);
  KCModuleCtlr::createBindings();
  // Starts with the clock layout, until the module's mode comes in.
  updateLayoutForSwitchMode(SwitchSelector::kClock);
}

void SwitchPanel::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  if (id == SwitchModule::kSwitchMode) updateLayoutForSwitchMode(value.asInt());
  KCModuleCtlr::updateParamId(id, index, value, ignoreTag);
}

void SwitchPanel::updateLayoutForSwitchMode(int mode) {
  for (const char* outlet : {"clockedLengthLbl", "clockedLengthNumBox"})
    out<KVView>(outlet).setHidden(mode != SwitchSelector::kClock);
  for (const char* outlet : {"progRangeLbl", "progRangeMenuBtn"})
    out<KVView>(outlet).setHidden(mode != SwitchSelector::kProgram);
}

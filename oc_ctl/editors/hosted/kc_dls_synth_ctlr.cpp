/*
 * Shows and sets the bank of a sound-bank synth and the instrument of each part. The module's
 * answers arrive in propertyChanged: the list of instruments becomes one menu that the parts
 * share, and the bank's name and error state are joined in one label. The load button leads
 * through a file dialog to loadBank, which hands the path to the module. instruments_ holds the
 * list last received, and showInstrument looks a part's number up in it after a new list and after
 * each change of that parameter.
 */
#include "oc_ctl/editors/hosted/kc_dls_synth_ctlr.h"

#include <filesystem>

#include "platform/ui/file_dialogs.h"
#include "platform/units/bank_synth.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"

namespace {
constexpr int kLoadBankTag = -100;
}

void KCDlsSynthCtlr::createBindings() {
  ModuleEditor::createBindings();
  out<KVButton>("_loadBankBtn").setTag(kLoadBankTag);
  for (const unsigned id :
       {unsigned(M::kPropInstrumentList), unsigned(M::kPropBankName), unsigned(quarlo_model::kPropModuleError)}) {
    subscribeToPropertyChange(id);
    getProperty(id);
  }
}

void KCDlsSynthCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  switch (change.propertyId) {
    case M::kPropInstrumentList:
      // A value of another type is ignored, and the menus keep the list they have.
      if (const auto* list = dynamic_cast<const quarlo_base::ArrayList*>(change.value.get())) buildPatchMenu(*list);
      return;
    case M::kPropBankName:
      bankPath_ = textOf(change.value);
      break;
    case quarlo_model::kPropModuleError:
      failed_ = intOf(change.value) != M::kNoError;
      break;
    default:
      return ModuleEditor::propertyChanged(change);
  }
  // Name and error state come in separate messages and in either order, so the text is made anew
  // from both after each.
  out<KVLabel>("_bankNameLbl").setStringValue((failed_ ? "ERROR LOADING BANK: " : "") + bankPath_);
}

// The parts -----------------------------------------------------------------------------------------------------------

KVMenuButton& KCDlsSynthCtlr::menuOfPart(unsigned part) {
  return out<KVMenuButton>("_part" + std::to_string(part + 1) + "Menu");
}

void KCDlsSynthCtlr::buildPatchMenu(const quarlo_base::ArrayList& list) {
  const auto patches = std::make_shared<KVMenu>(0, ui::Size{150, 15});
  instruments_.clear();
  // The list is flat: number, name, number, name. A last number without a name is left out, so 5
  // entries give 2 instruments.
  for (size_t i = 0; i + 1 < list.size(); i += 2) {
    instruments_.push_back({uint32_t(intOf(list.get(i))), textOf(list.get(i + 1))});
    // The number serves as the item's tag, by which showInstrument selects it.
    patches->addItemWithTitle(instruments_.back().name, int(instruments_.back().number));
  }
  for (unsigned part = 0; part < M::kParts; ++part) {
    menuOfPart(part).setKVMenu(patches);
    showInstrument(part);
  }
}

// What is heard: on channel 10 a kit, and for a number that this bank lacks the instrument that stands in.
void KCDlsSynthCtlr::showInstrument(unsigned part) {
  const auto number = uint32_t(knownValue(M::kInstrument, int(part)).asInt());
  const platform::BankInstrument* played = platform::instrumentPlayed(instruments_, number, part);
  menuOfPart(part).selectItemWithTag(played ? int(played->number) : -1);
}

void KCDlsSynthCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  // The base goes first, so that the choice made by showInstrument is the one that stays. The cast
  // to unsigned turns a negative index into a large number, which fails the test.
  ModuleEditor::updateParamId(id, index, value, ignoreTag);
  if (id == M::kInstrument && unsigned(index) < M::kParts) showInstrument(unsigned(index));
}

// The bank ------------------------------------------------------------------------------------------------------------

void KCDlsSynthCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  if (tag != kLoadBankTag) return ModuleEditor::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
  if (value == 1) loadNewBank();
}

bool KCDlsSynthCtlr::loadNewBank() {
  // Keeps this controller alive while the dialog is open, as its members are used afterwards.
  const auto kept = ref<KCDlsSynthCtlr>();
  const std::vector<std::string> chosen = ui::openFiles(
      "Open DLS Bank", {"sf2", "dls"}, std::filesystem::path(platform::BankSynth::kBuiltInBank).parent_path());
  out<KVButton>("_loadBankBtn").setIntValue(0);  // the dialog has taken the mouse's release
  if (!chosen.empty()) loadBank(chosen.front());
  return !chosen.empty();
}

void KCDlsSynthCtlr::loadBank(const std::string& path) {
  // The label is not touched here; it follows when the module reports its bank name.
  setTextProperty(M::kPropBankName, path);
  setDocEdited(true);
}

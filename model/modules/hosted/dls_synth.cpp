/*
 * Plays a sound bank through a hosted BankSynth, one instrument for each part. A request for a
 * bank comes in through setProperty() and goes on as a second unit that opens with the file, while
 * the first one still plays. The outcome comes back to unitWasReopened(), where bankName_ takes
 * the new path if the load succeeded, and editors are told either way. Instrument choices take
 * another way: they are marked in partsToSend_ when a parameter or preset is set, and reach the
 * synth at the next renderUnit(). A new unit knows none of these choices, so whatever brings one
 * in marks all parts.
 */
#include "model/modules/hosted/dls_synth.h"

#include <cerrno>

#include "model/rack/module/class_descriptions.h"
#include "platform/files.h"

namespace quarlo_module {

using platform::BankSynth;

const ModuleMeta* DlsSynth::describe() {
  if (const ModuleMeta* known = lookupModuleMetaByRef(kClass.refString)) return known;
  const quarlo_base::HeapScope heap;
  ModuleMeta* meta = declareModule(kClass, kParams, kPorts);
  meta->setDeprecatedParamMapForParam(kOldAudioIn, kAudioIn);
  meta->setDeprecatedParamMapForParam(kOldAudioOut, kAudioOut);
  registerModuleMeta(meta);
  registerClassDescription(kClass.typeCode, meta);
  return meta;
}

DlsSynth* DlsSynth::newDlsSynth(MemoryManager* mm, AudioUnitMeta* unit) {
  describe();
  DlsSynth* module = newModule(mm);
  module->setAuMeta(unit);
  return module;
}

// Files ---------------------------------------------------------------------------------------------------------------

void DlsSynth::initSelf() {
  ModuleType::initSelf();
  // The base starts with 1. With 0, handleEvent() passes no file messages on to
  // handleFileMessage().
  autoSavePresets_ = 0;
}

void DlsSynth::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.ref(bankName_);
}

void DlsSynth::describeWhatWasRead() { describe(); }

void DlsSynth::wasRead() {
  ModuleType::wasRead();
  // The base class reads this flag from the project, so a file could bring back 1 after initSelf()
  // has cleared it.
  autoSavePresets_ = 0;
}

void DlsSynth::copyFrom(Object* source) {
  ModuleType::copyFrom(source);
  bankName_ = cloneOf(as<DlsSynth>(source)->bankName_);
}

// The bank ------------------------------------------------------------------------------------------------------------

std::string DlsSynth::stateWithBank(const String* path, BankSynth::IfUnreadable ifUnreadable) {
  if (!path) return BankSynth::stateWithBank("", ifUnreadable);
  const platform::FileFacts file = platform::factsOf(path->str());
  // Both checks only report. The path is still handed on, and ifUnreadable decides what becomes of
  // a file that can't be read.
  if (!file.exists) path->error("DlsSynth MakeFileRef, err: %d file: %s\n", ENOENT, path->getCString());
  if (file.folder) path->error("DlsSynth GetCatalogInfo, err: %d file: %s\n", EISDIR, path->getCString());
  return BankSynth::stateWithBank(path->str(), ifUnreadable);
}

// A bank that is missing stays in the project, and the built-in one plays meanwhile.
std::string DlsSynth::stateToOpenWith() { return stateWithBank(bankName_, BankSynth::kKeepBank); }

bool DlsSynth::playsItsBank() const { return synth() && synth()->bankPath() == (bankName_ ? bankName_->view() : ""); }

void DlsSynth::postPreProdSetup() {
  ModuleType::postPreProdSetup();
  // The base class has just taken over a freshly opened unit, which has been sent no instruments
  // yet.
  partsToSend_.set();
  if (!synth() || playsItsBank()) return;
  error("DlsSynth, can't load the bank, file: %s\n", bankName_->getCString());
  // Replaces the kNoError that the base class set because the unit itself did open. Without a
  // synth the return above leaves the base's own error in place.
  moduleError_ = kBankWasRefused;
}

void DlsSynth::loadDlsBank(String* path) {
  if (!synth()) return tellOfBank(kBankWasRefused);
  // The path is cloned twice: one copy tells the new unit what to open, the other is the note by
  // which unitWasReopened() knows that this was a load. bankName_ stays as it is until then.
  reopenUnit(AuPresetMeta::newAuPresetMeta(mm(), nullptr, AuPresetMeta::kFromFile, cloneOf(path)), path->clone());
}

void DlsSynth::unitWasReopened(bool succeeded, Object* note) {
  if (succeeded) partsToSend_.set();
  auto* path = dynamic_cast<String*>(note);
  if (!path) {  // a new rate, which may have been asked for before the last bank had come
    // A unit reopened for a new rate has the state of its predecessor, so it can arrive with the
    // older bank and replace the newer. Loading again can't go round in circles, since that answer
    // carries a note and takes the branch below.
    if (succeeded && bankName_ && !playsItsBank()) loadDlsBank(bankName_);
    return;
  }
  if (!succeeded) {
    error("DlsSynth, can't load the bank, file: %s\n", path->getCString());
    return tellOfBank(kBankWasRefused);
  }
  bankName_ = cloneOf(path);
  // The base class has already put the new unit in place, so the list has the names of the new
  // bank.
  notifyProperty(kPropInstrumentList, makeInstrumentNumNameList());
  tellOfBank(kNoError);
}

// Also after a failure: editors have heard the path that was asked for.
void DlsSynth::tellOfBank(int moduleError) {
  moduleError_ = moduleError;
  // After a failed load bankName_ still has the earlier path, which takes editors back to it.
  notifyProperty(kPropBankName, bankName_ ? bankName_->clone() : String::newFromCString(mm(), ""));
  notifyProperty(kPropModuleError, Integer::newInteger(mm(), moduleError));
}

ArrayList* DlsSynth::makeInstrumentNumNameList() const {
  const auto instruments = synth() ? synth()->instruments() : std::span<const platform::BankInstrument>();
  // Two entries for each instrument: 3 instruments make a list of 6. Without a synth the list is
  // empty, not null.
  ArrayList* list = ArrayList::newArray(mm(), 2 * instruments.size());
  for (const platform::BankInstrument& instrument : instruments) {
    list->add(Integer::newInteger(mm(), int(instrument.number)));
    list->add(String::newFromCString(mm(), instrument.name));
  }
  return list;
}

// Properties ----------------------------------------------------------------------------------------------------------

Object* DlsSynth::getProperty(unsigned id, int index, Object* arg) {
  if (id == kPropInstrumentList) return makeInstrumentNumNameList();
  if (id == kPropBankName) return cloneOf(bankName_);
  return ModuleType::getProperty(id, index, arg);
}

void DlsSynth::setProperty(unsigned id, int index, Object* value, Object* arg) {
  if (id == kPropLoadUserPreset || id == kPropAutoSavePresets) return;  // it has no presets of its unit
  if (id != kPropBankName) return ModuleType::setProperty(id, index, value, arg);
  if (auto* path = dynamic_cast<String*>(value)) loadDlsBank(path);
}

void DlsSynth::olh_addAllPropertiesForUi(Domain* domain, entityId ui, ArrayList* messages) {
  for (const unsigned id : {kPropInstrumentList, kPropBankName})
    messages->add(olh_makePropertyChangedMsg(domain, ui, id, nullptr, getProperty(id, 0, nullptr)));
  ModuleType::olh_addAllPropertiesForUi(domain, ui, messages);
}

// Playing -------------------------------------------------------------------------------------------------------------

// A part's instrument is sent only when it is set: program changes that come as MIDI hold until then.
void DlsSynth::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  // The cast turns a negative index into a huge number, so one comparison rejects both ends.
  // Several changes before the next pass set the same bit and are sent once, with the latest
  // value.
  if (id == kInstrument && unsigned(index) < kParts) partsToSend_.set(unsigned(index));
}

void DlsSynth::presetWasSet(unsigned n) {
  // Goes past GenericAuModule's override, because this synth has no stored unit states that could
  // follow the module's presets.
  StandardModule::presetWasSet(n);
  partsToSend_.set();
}

void DlsSynth::renderUnit(RenderContext* context) {
  constexpr float kCentsInSemitone = 100;
  if (BankSynth* played = synth()) {
    // Sent in every pass, so moving parameters need no mark. Tuning is stored in semitones and
    // passed in cents: 1.5 becomes 150.
    played->setSound({limitedValue(kLevel), limitedValue(kTuning) * kCentsInSemitone, intValue(kQuality)});
    for (unsigned part = 0; part < kParts; ++part)
      if (partsToSend_[part]) played->setInstrument(part, uint32_t(intValue(kInstrument, part)));
    // Cleared only where a synth has received the instruments. Without one the marks wait.
    partsToSend_.reset();
  }
  ModuleType::renderUnit(context);
}

}  // namespace quarlo_module

#pragma once
#include <bitset>

#include "model/modules/hosted/generic_au_module.h"
#include "platform/units/bank_synth.h"

namespace quarlo_module {

// Sixteen parts, one for each MIDI channel, that play from a sound bank. It keeps no state of its unit: its parameters
// and the bank's path say all. Another bank is loaded into a second unit, while the first plays on.
class DlsSynth final : public ModuleType<DlsSynth, GenericAuModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("dlss"), "DlsSynth", "DlsSynth"}, "DLS Synth", "Qz05_DlsSynth"};
  enum Param : unsigned {
    kInstrument = 135,  // a platform::instrumentNumber(), whatever range is declared
    kMaxCpu = 136,      // only stored
    kQuality = 137,
    kTuning = 138,
    kLevel = 112,
  };
  enum Property : unsigned {
    kPropInstrumentList = 1022,  // number, name, number, name, ...
    kPropBankName = 1023,        // its path
  };
  static constexpr int kBankWasRefused = -100;  // a module error
  static constexpr unsigned kParts = platform::BankSynth::kParts;
  static constexpr auto kParams =
      extend(GenericAuModule::kParams,
             {portParam(kAudioIn, "AUDIO Src Port", 0), portParam(kAudioOut, "AUDIO Dest Port", 0),
              intParam(kInstrument, "Instrument", kPfNotify, 0, 1000, 0, kParts),
              intParam(kMaxCpu, "Max CPU", kPfNotify, 0, 100, 50), intParam(kQuality, "Quality", kPfNotify, 0, 4, 4),
              floatParam(kTuning, "Tuning", kPfAssignable | kPfNotify, -12, 12, 0),
              floatParam(kLevel, "Level", kPfAssignable | kPfNotify, -120, 40, 10)});
  static constexpr PortDecl kPorts[] = {{"MIDI In", kMidiPort, kInputPort, 0, kMidiIn},
                                        {"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  static const ModuleMeta* describe();  // once for the process
  static DlsSynth* newDlsSynth(MemoryManager*, AudioUnitMeta*);
  // What a unit is opened with to play that file. Never on the render thread.
  static std::string stateWithBank(const String* path, platform::BankSynth::IfUnreadable);

  void fields(Fields&) override;
  void wasRead() override;
  void copyFrom(Object* source) override;
  void postPreProdSetup() override;
  bool hasFixedPorts() const override { return true; }

  String* getBankName() const { return bankName_; }  // null: the built-in bank
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void setProperty(unsigned id, int index, Object* value, Object* arg) override;
  void olh_addAllPropertiesForUi(Domain*, entityId ui, ArrayList* messages) override;

  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;

 protected:
  void initSelf() override;
  void describeWhatWasRead() override;
  std::string stateToOpenWith() override;
  void unitWasReopened(bool succeeded, Object* path) override;
  void renderUnit(RenderContext*) override;

 private:
  platform::BankSynth* synth() const { return dynamic_cast<platform::BankSynth*>(unit().get()); }
  bool playsItsBank() const;
  void loadDlsBank(String* path);
  ArrayList* makeInstrumentNumNameList() const;
  void tellOfBank(int moduleError);

  Ref<String> bankName_;
  std::bitset<kParts> partsToSend_;
};

}  // namespace quarlo_module

/*
 * Takes a hosted unit through its life in a module: describes its type, opens it, replaces it,
 * answers for its properties and lets it go. Before the module enters the engine, preProdSetup()
 * notes the terms, beginOpening() starts the work, preProdUISetup() takes the unit and
 * postPreProdSetup() judges the outcome, in that order. Afterwards slow work leaves as an
 * AuPresetMessage to the dispatcher, and its answer returns through handleEvent(). A null unit_ is
 * a normal state throughout: the module then keeps its settings, and its requests are dropped.
 */
#include "model/modules/hosted/generic_au_module.h"

#include <algorithm>

#include "model/modules/hosted/unit_opening.h"
#include "model/rack/device/audio_unit_ref.h"
#include "model/rack/module/class_descriptions.h"
#include "model/rack/module/module_stack.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/events/transport_ids.h"

namespace quarlo_module {

using namespace quarlo_event;
using quarlo_base::HeapScope;

namespace {
// A port, and the parameter with its connections, for each bus.
void declareBusses(ModuleMeta* meta, const ModuleIoConfig& config) {
  const auto declare = [&](PortMode mode, const char* name, unsigned firstParam, size_t count, auto channelsOf) {
    // Input ids start at 1000 and output ids at 1064, so there is room for 64 buses each way. A
    // 65th input would take the id of the first output.
    for (unsigned i = 0; i < std::min<size_t>(count, GenericAuModule::kMostBuses); ++i) {
      const std::string title = name + std::to_string(i + 1);
      declareParam(meta, portParam(firstParam + i, title.c_str(), i));
      // A bus without channels gets its parameter but no port, and later buses keep their numbers.
      // The second input bus, i = 1, is "Audio In 2" with parameter 1001, marked (m) if it has one
      // channel and (s) if it has more.
      if (const unsigned channels = channelsOf(i))
        declarePort(
            meta, {(title + (channels == 1 ? " (m)" : " (s)")).c_str(), kAudioPort, mode, i, firstParam + i, channels});
    }
  };
  declare(kInputPort, "Audio In ", GenericAuModule::kAudioIn, config.numAudioInputBusses(),
          [&](size_t i) { return config.numChannelsForAudioInputBus(i); });
  declare(kOutputPort, "Audio Out ", GenericAuModule::kAudioOut, config.numAudioOutputBusses(),
          [&](size_t i) { return config.numChannelsForAudioOutputBus(i); });
}
}  // namespace

// With a config the description has the buses of that layout. With null it has one input and one
// output of two channels, which is what describe() registers for the unit's type.
ModuleMeta* GenericAuModule::createModuleMeta(std::string_view name, std::string_view refString,
                                              const ModuleIoConfig* config) {
  // The declaration takes C strings, and a string_view need not end in a null. These copies must
  // live until declareModule() has returned.
  const std::string shortName(name), type(refString);
  ModuleDecl decl = kClass;
  decl.shortName = shortName.c_str();
  decl.refString = type.c_str();
  ModuleMeta* meta = declareModule(decl, kParams, kPorts);
  meta->setDeprecatedParamMapForParam(kOldAudioIn, kAudioIn);
  meta->setDeprecatedParamMapForParam(kOldAudioOut, kAudioOut);
  if (config) {
    declareBusses(meta, *config);
  } else {
    declareParam(meta, portParam(kAudioIn, "AUDIO Src Port", 0));
    declareParam(meta, portParam(kAudioOut, "AUDIO Dest Port", 0));
    declarePort(meta, {"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2});
    declarePort(meta, {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2});
  }
  meta->setupParamMetaMap();
  return meta;
}

const ModuleMeta* GenericAuModule::describe(const AudioUnitMeta& unit, std::string_view refString) {
  if (const ModuleMeta* known = lookupModuleMetaByRef(refString)) return known;
  const HeapScope heap;
  // A unit without a name is shown under its reference string.
  ModuleMeta* meta = createModuleMeta(unit.name ? unit.name->view() : refString, refString, nullptr);
  registerModuleMeta(meta);
  registerClassDescription(kClass.typeCode, meta);
  return meta;
}

GenericAuModule* GenericAuModule::newModule(MemoryManager* mm, AudioUnitMeta* unit) {
  GenericAuModule* module = make(mm);
  module->init();
  // Assigned after init(), because initSelf() puts an empty AudioUnitMeta here that would replace
  // the real one.
  module->auMeta_ = unit;
  module->initWithMeta(describe(*unit, AudioUnitMeta::getRefStringForCompDesc(unit->component)));
  return module;
}

ModuleMeta* GenericAuModule::createCustomModuleMeta(Object* config, String* refString) {
  const auto* layout = dynamic_cast<ModuleIoConfig*>(config);
  // Null means no layout of its own: either the config is of another class, or the type has fixed
  // ports, as DlsSynth does, whatever buses its unit offers.
  return layout && !hasFixedPorts() ? createModuleMeta(nameText(), refString->view(), layout) : nullptr;
}

// Files ---------------------------------------------------------------------------------------------------------------

void GenericAuModule::initSelf() {
  ModuleType::initSelf();
  // From here on auMeta_ is used without a null check, as in beginOpening() and insertPorts().
  // wasRead() keeps the same promise for modules that come from a file.
  auMeta_ = AudioUnitMeta::newAuMeta(mm());
  auPresets_ = HashMap::newHashMap(mm());
}

void GenericAuModule::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.ref(auMeta_);
  f.ref(auPresets_);
  f.u32(autoSavePresets_, 1);
  f.u32(staticPresets_, 1);
  f.ref(staticPreset_);
  f.s32(inputChannelMode_);
}

void GenericAuModule::subObjects(Fields& f) {
  ModuleType::subObjects(f);
  f.ref(auMeta_);
  f.ref(auPresets_);
  f.ref(staticPreset_);
}

// A damaged file may name any type, or no unit.
void GenericAuModule::wasRead() {
  if (!auMeta_) auMeta_ = AudioUnitMeta::newAuMeta(mm());
  if (!auPresets_) auPresets_ = HashMap::newHashMap(mm());
  // A file with a single preset for the whole module implies this mode, whatever the flag in the
  // file says.
  if (staticPreset_) staticPresets_ = 1;
  // Registers the type before the base class continues, as the file may name one that this process
  // hasn't met.
  describeWhatWasRead();
  ModuleType::wasRead();
}

void GenericAuModule::describeWhatWasRead() {
  describe(*auMeta_, AudioUnitMeta::getRefStringForCompDesc(auMeta_->component));
  // The module may name another type than its unit's component does. A custom reference string,
  // for a layout of its own, is first taken back to the type it is based on; a plain one has no
  // base and is used as it is.
  if (const String* named = getRefString()) {
    const String* type = GetBaseForCustomRefString(named);
    describe(*auMeta_, (type ? type : named)->view());
  }
}

void GenericAuModule::copyFrom(Object* object) {
  ModuleType::copyFrom(object);
  const auto* source = as<const GenericAuModule>(object);
  auMeta_ = cloneOf(source->auMeta_);
  auPresets_ = cloneOf(source->auPresets_);
  staticPreset_ = cloneOf(source->staticPreset_);
  autoSavePresets_ = source->autoSavePresets_;
  staticPresets_ = source->staticPresets_;
  inputChannelMode_ = source->inputChannelMode_;
  // Must come before makePresetOfUnit(), since the unit's preset is looked up under this tag.
  unitTag_ = source->unitTag_;
  // The sound may have moved on from the stored state, so the copy gets the present one. It is
  // written to the copy's own cloned preset and leaves the source's presets alone. If there is no
  // present state, the cloned one stays.
  if (auto state = source->presentState()) makePresetOfUnit()->setClassInfo(std::move(*state));
}

// Life ----------------------------------------------------------------------------------------------------------------

void GenericAuModule::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  moduleError_ = kUnitIsMissing;  // until it opens
  // Kept beyond the opening: newRequest() sends the same terms along with later requests.
  wantedTerms_ = {context->sampleRate, context->audioBufferLength};
  // Settles which stored state counts as the unit's, for presetOfUnit(), before the unit exists.
  unitTag_ = intValue(kPresetTag);
}

void GenericAuModule::beginOpening(platform::HostedUnits& units) {
  // Both refusals leave opening_ null. The module then passes through the remaining steps without
  // a unit, and moduleError_ stays kUnitIsMissing.
  if (auMeta_->unitId() == platform::UnitId{}) return error("GenericAuModule.preProdSetup, no AuMeta!\n");
  if (!units.busesOf(auMeta_->unitId())) return error("GenAU: error finding component\n");
  // The state is fetched here, on the dispatcher's thread, so that the helper's thread gets a
  // finished string and needn't look into the module.
  opening_ =
      std::make_shared<UnitOpening>(units, auMeta_->unitId(), wantedTerms_, platform::UnitSetting{stateToOpenWith()});
}

// With nothing to open the answer is yes, so that a module without its unit doesn't hold up its
// setup.
bool GenericAuModule::isReadyToOpen() { return !opening_ || opening_->isReady(); }

void GenericAuModule::preProdUISetup() {
  if (opening_) unit_ = opening_->open();
}

void GenericAuModule::postPreProdSetup() {
  // Lets go of the opening and notes whether there was one. That tells a unit that was found but
  // failed to open from one that was never found, for which beginOpening() has already logged the
  // reason.
  const bool wasFound = std::exchange(opening_, nullptr) != nullptr;
  if (!unit_) {
    if (wasFound) error("GenAU: error opening component: %s\n", getRefString()->getCString());
    error("GenericAuModule.postPreProdSetup, no AU!\n");
    return Domain::current()->userError("Plugin Not Available: %s. Its settings stay in the project.\n",
                                        auMeta_->name ? auMeta_->name->getCString() : nameText());
  }
  // Reached only with an open unit. The steps below read from it, and latency_ must be known
  // before initProductionData() looks at it.
  moduleError_ = kNoError;
  latency_ = unit_->latency();
  makePresetOfUnit();
  setupAuParams();
}

void GenericAuModule::initProductionData() {
  ModuleType::initProductionData();
  subscribeToEngineEvents({kMidiPanic});
  // The latency was stored without telling anyone, so the group works out its track delays now. A
  // unit without latency changes nothing there.
  if (latency_ > 0 && getGroup()) getGroup()->updateAllTrackDelays();
}

// The helper closes a unit that nobody holds any more, and its window first.
void GenericAuModule::postProdTeardown() {
  // Gives up the module's own reference only. A request under way holds another, taken in
  // newRequest().
  unit_ = nullptr;
  ModuleType::postProdTeardown();
}

// Connections ---------------------------------------------------------------------------------------------------------

std::optional<StandardModule::InsertPorts> GenericAuModule::insertPorts() const {
  // An instrument has no input to insert it by. An effect is inserted by its first bus each way,
  // even if it has more.
  if (!auMeta_->isEffect()) return {};
  return InsertPorts{kAudioIn, kAudioOut};
}

void GenericAuModule::autoConnect() {
  if (!unit_) return;
  if (auMeta_->isEffect()) return ModuleType::autoConnect();
  // Effects have gone to the base class above. An instrument looks for an output that brings it
  // MIDI, and for an input that takes its audio.
  autoConnectPort(kMidiIn, kMidiPort, kPlainSignal, kOutputPort);
  autoConnectPort(kAudioOut, kAudioPort, kPlainSignal, kInputPort);
}

// A new effect changes the sound of no preset but the one that plays.
void GenericAuModule::addedToEngine(bool autoConnected) {
  if (!autoConnected || !auMeta_->isEffect()) return;
  // With four presets and number 2 playing, presets 0, 1 and 3 get a bypass of 1, and number 2
  // sounds with the effect.
  for (unsigned n = 0; n < numPresets(); ++n)
    if (n != currPresetNum()) setParamByIdForPreset(kBypass, 0, n, 1);
}

void GenericAuModule::willBeDeleted() {
  setLatency(0);
  ModuleType::willBeDeleted();
}

void GenericAuModule::updateAutoRoutedFlagOnParamChange(unsigned paramId) {
  // A change to the first audio bus ends the automatic routing. Connections of further buses, such
  // as 1001, and of MIDI leave it on.
  if (paramId == kAudioIn || paramId == kAudioOut) setIsAutoRouted(false);
}

// Events and properties -----------------------------------------------------------------------------------------------

void GenericAuModule::handleEvent(Event* event) {
  // Answers to the module's own requests end here and don't reach the base class; nor do the three
  // events below.
  if (auto* answer = dynamic_cast<AuPresetMessage*>(event)) return handleAnswer(*answer);
  switch (event->getEventType()) {
    case kMidiPanic:
      if (unit_) midi_.panic(*unit_);
      return;
    case kShowEditWindow:
      return showEditWindow();
    case kCloseEditWindow:
      return sendRequest(newRequest(kCloseAuEditWindow));
  }
  ModuleType::handleEvent(event);
  auto* message = dynamic_cast<FileMessage*>(event);
  if (message && autoSavePresets_) handleFileMessage(*message);
}

AuPresetMessage* GenericAuModule::newRequest(unsigned eventType, AuPresetMeta* preset) {
  auto* request = AuPresetMessage::newAuPresetMsg(mm(), eventType, getEntityId(),
                                                  quarlo_primitive::domainEntity(quarlo_base::kDispatcherDomain));
  request->preset = preset;
  // The request shares the unit, so it stays alive while the dispatcher works with it, even if the
  // module drops or replaces its own reference meanwhile.
  request->unit = unit_;
  request->terms = wantedTerms_;
  return request;
}

void GenericAuModule::sendRequest(AuPresetMessage* request) {
  // Without a domain or a unit the request is dropped silently, and no answer will come. A caller
  // that depends on one must check for the unit first, as DlsSynth::loadDlsBank() does.
  if (Domain* domain = getDomain(); domain && unit_) domain->sendMessage(request);
}

void GenericAuModule::showEditWindow() {
  quarlo_base::PoolText title = "Kaleidorum : ";
  if (getGroup()) title.append(getGroup()->nameText()).append(" : ");
  title.append(nameText());
  AuPresetMessage* request = newRequest(kShowAuEditWindow);
  request->arg = String::newFromCString(mm(), title);
  sendRequest(request);
}

void GenericAuModule::reopenUnit(AuPresetMeta* state, Object* note) {
  AuPresetMessage* request = newRequest(kReopenAu, state);
  // The note isn't looked at on the way. It returns in the answer's arg, and takeReopenedUnit()
  // hands it to unitWasReopened().
  request->arg = note;
  sendRequest(request);
}

void GenericAuModule::takeReopenedUnit(AuPresetMessage& answer) {
  // The module may have lost its unit while the second one opened. The answer then comes too late
  // and is ignored.
  if (!unit_) return;
  if (answer.succeeded) {
    // Without a preset the new unit started from the first one's state at the time of the request,
    // so parameter values are copied across once more. With a preset this must not happen, as it
    // would overwrite the state just loaded.
    if (!answer.preset)  // what was moved while it opened
      for (const platform::UnitParam& param : unit_->facts().params)
        answer.unit->setParam(param.id, unit_->param(param.id));
    unit_ = answer.unit;
    editsReported_ = 0;
    midi_.moveTo(*unit_);
  }
  // Called after the exchange, so an override finds the new unit in unit(). After a failure it
  // finds the first one, which plays on.
  unitWasReopened(answer.succeeded, answer.arg);
}

Object* GenericAuModule::getProperty(unsigned id, int index, Object* arg) {
  switch (id) {
    case kPropAudioUnit:
      return AudioUnitRef::newRef(mm(), unit_);
    case kPropAuMeta:
      return auMeta_->clone();
    case kPropFactoryPresets:
      return getAuFactoryPresets();
    case kPropPresetName:
      // Null if there is no unit or no preset for its tag. olh_addAllPropertiesForUi() then sends
      // no message for the name.
      return unit_ && presetOfUnit() ? cloneOf(presetOfUnit()->presetName) : nullptr;
    case kPropNumOutputBusses:
      return Integer::newInteger(mm(), unit_ ? int(unit_->facts().outputs.size()) : 0);
    case kPropUnitIsOpen:
      return Integer::newInteger(mm(), unit_ != nullptr);
    case kPropLatency:
      return quarlo_base::Float::newFloat(mm(), float(latency_));
    case kPropInputChannelMode:
      return Integer::newInteger(mm(), inputChannelMode_);
    case kPropAutoSavePresets:
      return Integer::newInteger(mm(), int(autoSavePresets_));
    default:
      return ModuleType::getProperty(id, index, arg);
  }
}

void GenericAuModule::setProperty(unsigned id, int index, Object* value, Object* arg) {
  // Both are null if the value is of another class. The cases below then ignore the request and
  // leave the module as it was.
  const auto* number = dynamic_cast<Integer*>(value);
  auto* preset = dynamic_cast<AuPresetMeta*>(value);
  switch (id) {
    case kPropCurrClassInfo:
      return error("GenericAuModule, setProp kCurrClassInfo NO LONGER SUPPORTED!\n");
    case kPropLoadUserPreset:
      if (auto* path = dynamic_cast<String*>(value))
        loadPreset(kSetAuUserPresetFromFilePath,
                   AuPresetMeta::newAuPresetMeta(mm(), nullptr, AuPresetMeta::kFromFile, cloneOf(path)));
      return;
    case kPropSelectFactoryPreset:
      // Cloned, because the value belongs to whoever set the property, while the preset travels on
      // with a request.
      if (preset) loadPreset(kSetAuFactoryPreset, cloneOf(preset));
      return;
    case kPropExportUserPreset:
      // Sent directly and not through loadPreset(), since an export leaves the unit's state as it
      // is.
      if (preset) sendRequest(newRequest(kExportAuUserPreset, cloneOf(preset)));
      return;
    case kPropInputChannelMode:
      if (number) inputChannelMode_ = number->getIntValue();
      return;
    case kPropAutoSavePresets:
      if (number) autoSavePresets_ = uint32_t(number->getIntValue());
      return;
    default:
      ModuleType::setProperty(id, index, value, arg);
  }
}

void GenericAuModule::olh_addAllPropertiesForUi(Domain* domain, entityId ui, ArrayList* messages) {
  // An editor drops values that it has no description of. By itself it knows only what all modules of the unit
  // share, and so not the connections of further buses.
  ArrayList* described = ArrayList::newArray(domain->getMemoryManager());
  // Ids from 10000 up are the unit's own parameters and stay out. The bus connections, from 1000
  // and 1064, are below that and go along.
  for (ParamMeta* meta : getModuleMeta()->paramMetas())
    if (meta->paramId < kFirstUnitParam) described->add(meta->clone());
  // Goes out ahead of the other messages, so that the editor knows the parameters before their
  // values arrive.
  messages->add(olh_makePropertyChangedMsg(domain, ui, kPropParamMetaList, nullptr, described));

  for (const unsigned id : {kPropNumOutputBusses, kPropInputChannelMode, kPropPresetName})
    if (Object* value = getProperty(id, 0, nullptr))
      messages->add(olh_makePropertyChangedMsg(domain, ui, id, nullptr, value));
  // Sent even when it is kNoError, so an editor needn't assume anything about the unit.
  messages->add(olh_makePropertyChangedMsg(domain, ui, kPropModuleError, nullptr,
                                           Integer::newInteger(domain->getMemoryManager(), moduleError_)));
  // The base class comes last, because what it adds may include values that need the descriptions
  // above.
  ModuleType::olh_addAllPropertiesForUi(domain, ui, messages);
}

}  // namespace quarlo_module

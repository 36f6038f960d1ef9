// The unit's states: its own presets, preset files, and the copies in the project's media folder.
#include "model/media/files/file_names.h"
#include "model/modules/hosted/generic_au_module.h"
#include "model/rack/document/kalei_file.h"
#include "model/rack/module/module_stack.h"
#include "model/runtime/events/file_message.h"

namespace quarlo_module {

using namespace quarlo_event;

// Makes sure that unitTag_ has an entry: a copy of staticPreset_ where there is one, else an
// "Untitled" preset without a state. The callers clone the result without testing it.
AuPresetMeta* GenericAuModule::makePresetOfUnit() {
  if (!presetOfUnit())
    setAuPresetMetaForTag(unitTag_, staticPreset_ ? cloneOf(staticPreset_)
                                                  : AuPresetMeta::newAuPresetMeta(
                                                        mm(), String::newFromCString(mm(), "Untitled"), 0, nullptr));
  return presetOfUnit();
}

// The tag's own entry goes before staticPreset_, even when that entry has no state to give.
std::string GenericAuModule::stateToOpenWith() {
  const AuPresetMeta* preset = presetOfUnit() ? presetOfUnit() : staticPreset_.get();
  return preset && preset->getClassInfo() ? *preset->getClassInfo() : "";
}

// Gives nothing when there is no unit. handleFileMessage then keeps the state stored earlier.
std::optional<std::string> GenericAuModule::presentState() const {
  const AuPresetMeta* preset = presetOfUnit();
  return unit_ ? unit_->stateText(preset ? textOf(preset->presetName) : "") : std::nullopt;
}

// Null, not an empty list, stands for no unit or no factory presets. The position in the unit's
// list becomes the preset's number, so a nameless one is listed as "Unknown" to keep the numbers
// after it right.
ArrayList* GenericAuModule::getAuFactoryPresets() {
  if (!unit_ || unit_->facts().factoryPresets.empty()) return nullptr;
  const std::vector<std::string>& names = unit_->facts().factoryPresets;
  ArrayList* list = ArrayList::newArray(mm(), names.size());
  for (size_t n = 0; n < names.size(); ++n) {
    String* title = String::newFromCString(mm(), names[n].empty() ? "Unknown" : std::string_view(names[n]));
    list->add(AuPresetMeta::newAuPresetMeta(mm(), title, int(n), nullptr));
  }
  return list;
}

// While it plays ------------------------------------------------------------------------------------------------------

void GenericAuModule::requestPreset(unsigned eventType, AuPresetMeta* preset) {
  if (!unit_) return;
  // Counts the requests under way. render() doesn't run the unit until handleAnswer has brought
  // the count back to 0.
  ++answersAwaited_;
  setState(kKmoLoadingPreset);
  sendRequest(newRequest(eventType, preset));
}

// What the unit has now goes back to its tag, before it is given something else.
void GenericAuModule::keepPresentState() {
  auto* fetch = cloneOf(makePresetOfUnit());
  // The copy carries the tag it was taken under, because unitTag_ may have moved on when the
  // answer comes.
  fetch->tag = unitTag_;
  requestPreset(kSaveAuPresetToMediaFolder, fetch);
}

void GenericAuModule::loadPreset(unsigned eventType, AuPresetMeta* preset) {
  // The same condition makes setCurrAuPresetMeta choose a new tag. Only then does the old entry
  // live on and need the present state; otherwise the loaded preset replaces it. The save has to
  // be requested before the load.
  if (unit_ && !staticPresets_ && !presetTagAssigned_) keepPresentState();
  requestPreset(eventType, preset);
}

void GenericAuModule::handleAnswer(AuPresetMessage& answer) {
  if (answer.getEventType() == kReopenAuDone) return takeReopenedUnit(answer);
  // followOwnPreset sends its request without requestPreset, so this answer must not lower the
  // count.
  if (answer.getEventType() == kFetchAuOwnPresetDone) return takeOwnPreset(answer);
  // A load after a save leaves two requests out: the first answer takes the count from 2 to 1, and
  // only the second returns the module to the render loop. An answer at 0 doesn't take it below.
  if (answersAwaited_ && --answersAwaited_ == 0) setState(kKmoInRenderLoop);
  switch (answer.getEventType()) {
    case kSetAuUserPresetFromFilePathDone:
    case kSetAuFactoryPresetDone:
      // After a failure the tag and its entry stay as they were.
      if (answer.succeeded) return setCurrAuPresetMeta(answer.preset);
      // An editor may show the name that was asked for.
      if (Object* kept = getProperty(kPropPresetName, 0, nullptr)) notifyProperty(kPropPresetName, kept);
      return;
    case kSaveAuPresetToMediaFolderDone:
      // Found by the answer's tag, not by unitTag_: after a change from tag 3 to 5, the state
      // saved for 3 still goes to 3. The entry may be gone by now.
      if (AuPresetMeta* stored = getAuPresetMetaForTag(answer.preset->tag); stored && answer.succeeded)
        stored->shareClassInfoOf(*answer.preset);
      return;
  }
}

// Where states follow the module's presets, one that is loaded gets a tag of its own: other presets may share the old.
void GenericAuModule::setCurrAuPresetMeta(AuPresetMeta* preset) {
  if (!staticPresets_ && !presetTagAssigned_) {
    // Takes the lowest tag without an entry: with 1 and 2 in use it stops at 3. The parameter is
    // set to match, so that followPresetTag sees no change to follow.
    for (unitTag_ = 1; presetOfUnit();) ++unitTag_;
    setIntParamById(kPresetTag, unitTag_);
  }
  // Later loads now replace this entry, until presetWasSet clears the flag.
  presetTagAssigned_ = true;
  setAuPresetMetaForTag(unitTag_, preset);
  announcePresetName();
}

void GenericAuModule::announcePresetName() {
  // Needs an entry under unitTag_.
  const String* title = presetOfUnit()->presetName;
  notifyProperty(kPropPresetName, String::newFromCString(mm(), title ? title->view() : "Unknown"));
}

// The unit has the state already, so it plays on while that is fetched.
void GenericAuModule::followOwnPreset() {
  // takeOwnPresetChange stands last, so it isn't called while a fetch is under way or memory is on
  // hold.
  if (ownPresetAwaited_ || mm()->currentHold() || !unit_->takeOwnPresetChange()) return;
  // The new tag comes before the fetch is made, so that the answer goes to the new entry and not
  // to one that other presets may share.
  if (!staticPresets_ && !presetTagAssigned_) setCurrAuPresetMeta(cloneOf(makePresetOfUnit()));
  auto* fetch = cloneOf(makePresetOfUnit());
  fetch->tag = unitTag_;
  // This flag marks the request instead of answersAwaited_, which would silence render().
  ownPresetAwaited_ = true;
  sendRequest(newRequest(kFetchAuOwnPreset, fetch));
}

void GenericAuModule::takeOwnPreset(AuPresetMessage& answer) {
  // Cleared after a failure too, or no later change would be fetched.
  ownPresetAwaited_ = false;
  AuPresetMeta* stored = getAuPresetMetaForTag(answer.preset->tag);
  if (!stored || !answer.succeeded) return;
  stored->shareClassInfoOf(*answer.preset);
  stored->presetName = cloneOf(answer.preset->presetName);
  // The tag may have changed during the fetch; then the name is stored but not announced.
  if (stored == presetOfUnit()) announcePresetName();
}

void GenericAuModule::presetWasSet(unsigned n) {
  presetTagAssigned_ = false;
  ModuleType::presetWasSet(n);
}

// A preset may change while the dispatcher reads the model, so its tag is followed from render(), when nobody does.
void GenericAuModule::followPresetTag() {
  const int tag = intValue(kPresetTag);
  // A change that comes during a load or a hold is not lost: unitTag_ keeps its old value, so a
  // later pass finds the difference again.
  if (tag == unitTag_ || answersAwaited_ || mm()->currentHold()) return;
  const bool stateFollows = !staticPresets_ && autoSavePresets_;
  // Has to run before unitTag_ changes, as it saves under the old tag.
  if (stateFollows) keepPresentState();
  const AuPresetMeta* stored = getAuPresetMetaForTag(tag);
  // The unit is left alone if states don't follow presets or the new tag has no state. Going from
  // tag 2 to an empty 5, entry 5 becomes a copy of entry 2 and nothing is loaded.
  const bool soundStays = !stateFollows || !stored || !stored->getClassInfo();
  if (soundStays) setAuPresetMetaForTag(tag, cloneOf(makePresetOfUnit()));
  unitTag_ = tag;
  if (soundStays) return;
  requestPreset(kSetAuUserPresetFromClassInfo, cloneOf(presetOfUnit()));
  if (Object* title = getProperty(kPropPresetName, 0, nullptr)) notifyProperty(kPropPresetName, title);
}

// Files ---------------------------------------------------------------------------------------------------------------

template <class Visit>
void GenericAuModule::forEachState(Visit visit) const {
  // Visits the tagged presets with their tags, then staticPreset_ with tag 0.
  auPresets_->forEach([&](Object* key, Object* value) {
    const auto* tag = dynamic_cast<Integer*>(key);
    if (auto* preset = dynamic_cast<AuPresetMeta*>(value); preset && tag) visit(*preset, tag->getIntValue());
  });
  if (staticPreset_) visit(*staticPreset_, 0);
}

// The dispatcher's thread. Each state follows the project to wherever it is saved, whether or not the unit is here to
// use it. It is there before the project that names it. An auto-save brings its own.
void GenericAuModule::handleFileMessage(FileMessage& message) {
  const auto* file = dynamic_cast<const KaleiFile*>(message.getKaleiFile());
  if (!file || file->getFilePath().empty()) return;
  if (message.getEventType() == kFileWasLoaded) {
    std::vector<std::string> folders;
    for (const Object* place : {message.getRecoveredFile(), message.getKaleiFile()})
      if (const auto* document = dynamic_cast<const KaleiFile*>(place))
        folders.push_back(document->basicGetMediaPath() + "/AUPresets");
    // A state is missing only if a media file was named for it and gave nothing; a preset that
    // never had a file is no loss. The module is reported once, however many states it lacks.
    bool isWhole = true;
    forEachState([&](AuPresetMeta& preset, int) {
      preset.sessionPath = cloneOf(message.getPathName());
      preset.readClassInfo(folders, auMeta_->unitId());
      isWhole &= preset.getClassInfo() || !preset.mediaFileName;
    });
    if (!isWhole) message.addMissing(nameText());
  }
  if (message.getEventType() != kFileWillBeSaved) return;
  const AskUnits which = message.getAskUnits();
  // With kAllButTheRendering, a unit that is inside its pass is not asked for its state.
  const bool mayAsk = which == AskUnits::kAll || (which == AskUnits::kAllButTheRendering && !isInUnit_);
  // If no state is had, the entry keeps its earlier one, which is still written below. The user is
  // told, except during an auto-save.
  if (auto state = mayAsk ? presentState() : std::nullopt; state && presetOfUnit()) {
    presetOfUnit()->setClassInfo(std::move(*state));
  } else if (unit_ && !message.isAutosave()) {
    Domain::current()->userError("The plugin %s did not give its settings. The project keeps the earlier ones.\n",
                                 nameText());
  }
  const auto text = [](const Ref<String>& s) { return s ? s->str() : "Unknown"; };
  const std::string unit = text(auMeta_->manufName) + "-" + text(auMeta_->pluginName) + "-";
  // Group, module and tag tell apart files with equal unit and preset names: group 3, module 12
  // and tag 2 end in "-3-12-2.aupreset". Without a group the first number is 0.
  const std::string place =
      "-" + std::to_string(getGroup() ? getGroup()->getEntityId().id : 0) + "-" + std::to_string(getModuleId()) + "-";
  forEachState([&](AuPresetMeta& preset, int tag) {
    if (!preset.getClassInfo()) return;
    preset.mediaFileName = String::newFromCString(
        mm(), safeFileName(unit + text(preset.presetName)) + place + std::to_string(tag) + ".aupreset");
    // A failure is noted in the message, and the remaining states are still written.
    if (const std::error_code failure = preset.writeClassInfo(file->getAuPresetsPath()))
      message.setFailure(failure.value());
  });
}

}  // namespace quarlo_module

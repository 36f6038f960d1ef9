// What hosted modules ask for while they play: files are read and written here, the rest goes on to the helper.
#include <filesystem>

#include "model/dispatcher/dispatcher.h"
#include "model/modules/hosted/au_preset_message.h"
#include "model/modules/hosted/dls_synth.h"
#include "model/modules/hosted/unit_opening.h"
#include "platform/files.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_module::UnitOpening;

namespace {

// The unit's address serves as the number of its line, so all jobs for one unit carry the same
// number. Each job below holds the unit, so the address can't pass to another one meanwhile.
uint64_t lineOfUnit(const AuPresetMessage& request) { return reinterpret_cast<uintptr_t>(request.unit.get()); }

// The request itself goes back, under its own event type plus one. So each type that is answered
// here needs its answer numbered right after it.
void answerUnitRequest(Dispatcher& dispatcher, AuPresetMessage* request, bool succeeded) {
  request->succeeded = succeeded;
  dispatcher.reply(request, request->getEventType() + 1);
}

// Names the file if there is one, else the preset. It also sends the answer, so a caller must not
// send another.
void refusePreset(Dispatcher& dispatcher, AuPresetMessage* request) {
  const AuPresetMeta& preset = *request->preset;
  dispatcher.userError("The preset %s could not be loaded into this plugin.\n",
                       textOf(preset.loadPath ? preset.loadPath : preset.presetName).c_str());
  answerUnitRequest(dispatcher, request, false);
}

// Prepares the setting for the unit's present id and terms, then leaves two steps with the helper:
// the first applies it to the unit, the second answers. Both run after this function may have
// returned, so they hold the unit and the request themselves.
void giveSetting(Dispatcher& dispatcher, AuPresetMessage* request, platform::UnitSetting setting) {
  const platform::UnitFacts& facts = request->unit->facts();
  const auto opening =
      std::make_shared<UnitOpening>(*dispatcher.getAudioUnits().getUnits(), facts.id, facts.terms, std::move(setting));
  // Carries the result from the first step to the second. It starts as false.
  const auto taken = std::make_shared<bool>();
  dispatcher.getUnitHelper().add({lineOfUnit(*request),
                                  [opening, taken, unit = request->unit] {
                                    // False says that the job isn't finished yet, so that it is
                                    // tried again instead of being waited for here.
                                    if (!opening->isReady()) return false;
                                    *taken = opening->applyTo(*unit);
                                    // The job is done even if the unit refused the setting: that
                                    // outcome is in taken.
                                    return true;
                                  },
                                  [&dispatcher, taken, request = Ref(request)] {
                                    *taken ? answerUnitRequest(dispatcher, request, true)
                                           : refusePreset(dispatcher, request);
                                  }});
}

// The preset must have its class info by now; setPresetFromFile sees to that by reading it first.
// The text is copied into the setting.
void setPresetFromClassInfo(Dispatcher& dispatcher, AuPresetMessage* request) {
  giveSetting(dispatcher, request, {.state = *request->preset->getClassInfo()});
}

void setPresetFromFile(Dispatcher& dispatcher, AuPresetMessage* request) {
  if (request->preset->readClassInfoFromLoadPath(request->unit->facts().id))
    return setPresetFromClassInfo(dispatcher, request);
  // Reads the file again, just to tell two causes apart in the log: "null" when it is no readable
  // property list, "invalid" when it is one but gave no class info for this unit.
  const bool isReadable = platform::readPropertyList(textOf(request->preset->loadPath)).has_value();
  dispatcher.error("GenericAuModule.setAuPresetMeta, %s ClassInfo\n", isReadable ? "invalid" : "null");
  refusePreset(dispatcher, request);
}

void setFactoryPreset(Dispatcher& dispatcher, AuPresetMessage* request) {
  // A negative number names no factory preset and is refused at once, without a job for the
  // helper; 0 is passed on.
  if (request->preset->presetNum < 0) return refusePreset(dispatcher, request);
  giveSetting(dispatcher, request, {.factoryPreset = request->preset->presetNum});
}

void fetchUnitState(Dispatcher& dispatcher, AuPresetMessage* request) {
  std::optional<std::string> state = request->unit->stateText(textOf(request->preset->presetName));
  // Moves the text out, but the optional still counts as filled, so has_value() below tells
  // whether the unit gave a state.
  if (state) request->preset->setClassInfo(std::move(*state));
  answerUnitRequest(dispatcher, request, state.has_value());
}

// Takes the state as a property list and not as text, because the preset's name has to be read
// from it too.
void fetchOwnPreset(Dispatcher& dispatcher, AuPresetMessage* request) {
  AuPresetMeta& preset = *request->preset;
  const std::optional<platform::PropertyList> state = request->unit->state(textOf(preset.presetName));
  std::optional<std::string> text = state ? platform::propertyListText(*state) : std::nullopt;
  // Covers a unit without a state as well as a state that can't be turned into text. The preset is
  // unchanged in both cases.
  if (!text) return answerUnitRequest(dispatcher, request, false);
  preset.setClassInfo(std::move(*text));
  const std::string name = platform::textOf(*state, "name").value_or("");
  // An empty or missing name becomes null, which replaces the name that was asked with.
  preset.presetName = name.empty() ? nullptr : String::newFromCString(preset.mm(), name);
  answerUnitRequest(dispatcher, request, true);
}

// Sends no answer: the user hears of a failure, and success is silent. The state is named after
// the file without folder and extension, so "Presets/Warm.aupreset" gives "Warm".
void exportUnitPreset(Dispatcher& dispatcher, AuPresetMessage* request) {
  const std::string path = textOf(request->preset->loadPath);
  const auto state = request->unit->stateText(std::filesystem::path(path).stem());  // the name that loading shows
  if (!state) return dispatcher.userError("The plugin did not give its settings: %s was not written.\n", path.c_str());
  if (const std::error_code failure = platform::writeFile(path, *state))
    dispatcher.userError("File Error: Kaleidorum could not save the preset to %s, the error code was: %d.\n",
                         path.c_str(), failure.value());
}

// The first source that applies wins: class info in the preset, then the bank file that it names,
// then what the unit holds now. The last is for a reopening without a preset, which keeps the
// settings.
std::optional<std::string> stateToReopenWith(const AuPresetMessage& request) {
  const AuPresetMeta* preset = request.preset;
  if (preset && preset->getClassInfo()) return *preset->getClassInfo();
  if (preset && preset->loadPath)  // the bank synth only names a file: the render thread can write no state
    return quarlo_module::DlsSynth::stateWithBank(preset->loadPath, platform::BankSynth::kRefuse);
  return request.unit->stateText("");
}

// Opens a second unit with the same id but the terms of the request, and gives it back in place of
// the first. The first is held by the job until then, since its window has to move over.
void reopenUnit(Dispatcher& dispatcher, AuPresetMessage* request) {
  const std::optional<std::string> state = stateToReopenWith(*request);
  const auto opening = std::make_shared<UnitOpening>(*dispatcher.getAudioUnits().getUnits(), request->unit->facts().id,
                                                     request->terms, platform::UnitSetting{state.value_or("")});
  // The outer pointer is shared by both steps, so the unit that the first one opens is seen by the
  // second.
  const auto second = std::make_shared<std::shared_ptr<platform::Unit>>();
  AudioUnitHelper& helper = dispatcher.getUnitHelper();
  helper.add({lineOfUnit(*request),
              [&helper, opening, second, first = request->unit] {
                if (!opening->isReady()) return false;
                *second = opening->open();
                helper.keep(*second);
                // Without a second unit the window stays where it is.
                if (*second) helper.moveEditWindow(first.get(), *second);
                return true;
              },
              [&dispatcher, second, request = Ref(request)] {
                // The message is about the rate, so it needs three things: no unit was opened, no
                // preset was asked for, and the rate differs. A unit at 44100 that should go to
                // 96000 is such a case.
                if (!*second && !request->preset && request->unit->facts().terms.rate != request->terms.rate)
                  dispatcher.userError("A plugin does not work at %g Hz. It is silent, and keeps its settings.\n",
                                       request->terms.rate);
                // Comes after the check above, which still needs the first unit's rate. If the
                // opening failed, the request goes back with no unit.
                request->unit = *second;
                answerUnitRequest(dispatcher, request, *second != nullptr);
              }});
}

// Nothing is answered, so the second step is empty. The title is copied as text, because the job
// holds the unit but not the request.
void showOrCloseUnitWindow(Dispatcher& dispatcher, AuPresetMessage* request) {
  const auto* title = dynamic_cast<String*>(request->arg.get());
  const bool shows = request->getEventType() == kShowAuEditWindow;
  AudioUnitHelper& helper = dispatcher.getUnitHelper();
  helper.add({lineOfUnit(*request),
              [&helper, shows, unit = request->unit, title = textOf(title)] {
                shows ? helper.showEditWindow(unit, title) : helper.closeEditWindow(unit.get());
                return true;
              },
              {}});
}

// A unit doesn't travel in streams: what comes from another process has none.
template <void (*kHandle)(Dispatcher&, AuPresetMessage*)>
void ifItHasAUnit(Dispatcher& dispatcher, AuPresetMessage* request) {
  // A request without a unit is dropped here without an answer, so the handlers may use the unit
  // unchecked.
  if (request->unit) kHandle(dispatcher, request);
}
// The handler is a template argument, so each wrapped one is a plain function that fits into the
// constant table.
template <void (*kHandle)(Dispatcher&, AuPresetMessage*)>
constexpr Route unitRoute(unsigned eventType) {
  return route<AuPresetMessage, ifItHasAUnit<kHandle>>(eventType);
}

}  // namespace

// Both window events lead to one handler, which tells them apart by their type.
std::span<const Route> unitRoutes() {
  static constexpr Route kRoutes[] = {
      unitRoute<setPresetFromFile>(kSetAuUserPresetFromFilePath),
      unitRoute<setPresetFromClassInfo>(kSetAuUserPresetFromClassInfo),
      unitRoute<setFactoryPreset>(kSetAuFactoryPreset),
      unitRoute<fetchUnitState>(kSaveAuPresetToMediaFolder),
      unitRoute<fetchOwnPreset>(kFetchAuOwnPreset),
      unitRoute<exportUnitPreset>(kExportAuUserPreset),
      unitRoute<reopenUnit>(kReopenAu),
      unitRoute<showOrCloseUnitWindow>(kShowAuEditWindow),
      unitRoute<showOrCloseUnitWindow>(kCloseAuEditWindow),
  };
  return kRoutes;
}

}  // namespace quarlo_model

// Sequences as standard MIDI files.
#include <algorithm>
#include <limits>

#include "model/media/files/k_midi_file.h"
#include "model/modules/sequencers/midi_import.h"
#include "model/modules/sequencers/note_sequencer.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/offline_command.h"
#include "platform/files.h"

namespace quarlo_module {

using namespace quarlo_event;

// Setting either property starts work: a String asks for an export, an ArrayList of events is
// imported on the spot. A value of another type becomes null in the cast and is dropped without an
// error.
void NoteSequencer::setProperty(unsigned propertyId, int index, Object* value, Object* arg) {
  if (propertyId == kExportPath) return askForExport(dynamic_cast<String*>(value));
  if (propertyId != kImportedEvents) return Sequencer::setProperty(propertyId, index, value, arg);
  if (const auto* events = dynamic_cast<ArrayList*>(value)) parseMidiEvents(*events);
}

// Export -------------------------------------------------------------------------------------------------------------

// The thread that renders writes no files: the dispatcher does, while the model is held still.
void NoteSequencer::askForExport(String* path) {
  // The command carries its own clone of the path, so it does not depend on the caller's String.
  // handleOfflineEvent() knows it by the type kExportSequence and does the writing.
  Domain* domain = getDomain();
  if (!path || !domain) return;
  const entityId engine = domain->getEntityId();
  domain->sendCommand(OfflineCommand::newOfflineCmd(mm(), getEntityId(), engine, engine, kExportSequence, path->clone(),
                                                    EntityRef::newEntityRef(mm(), getEntityId())));
}

bool NoteSequencer::handleOfflineEvent(Event* event, Domain* offlineDomain) {
  if (event->getEventType() != kExportSequence) return Sequencer::handleOfflineEvent(event, offlineDomain);
  const auto* command = dynamic_cast<StandardCommand*>(event);
  // A command of another class, or an argument that is no String, gives false before any file is
  // opened.
  const auto* path = command ? dynamic_cast<String*>(command->getArg()) : nullptr;
  return path && olh_exportSeqToMidiFile(offlineDomain, path->str());
}

bool NoteSequencer::olh_exportSeqToMidiFile(Domain* domain, const std::string& path) const {
  domain->info("MonoNote.exportSeqToMidiFile, path: %s\n", path.c_str());
  platform::FileReplacement target(path);  // a full disk must not cost the file that was there
  MemoryManager* mm = domain->getMemoryManager();
  // The data goes to the replacement's own path, while messages name the one that was asked for.
  KMidiFile* file = KMidiFile::newMidiFile(mm, String::newFromCString(mm, target.path()), KMidiFile::kTicksPerBeat, 0);
  if (file->openForWrite() != 0) {
    domain->userError("Cannot write the MIDI file %s\n", path.c_str());
    return false;
  }
  std::vector<int> steps;
  activeZone().forEach([&](int step) { steps.push_back(step); });
  double beat = 0, groove = 0;
  for (size_t i = 0; i < steps.size(); ++i) {
    const int step = steps[i];
    // A step's length depends on its own groove and that of the step after it. The last looks
    // round to the first: of steps 4, 5, 6, step 6 takes the groove of step 4. The first counts as
    // having groove 0, since the file starts at beat 0.
    const float next = floatValue(kNsGrooveID, unsigned(steps[(i + 1) % steps.size()]));
    const double time =
        music::grooveStepTime(beatsPerStep() * getStepLengthMult(step), next, groove, getMaxGrooveStepPercent());
    groove = next;
    // The gate is a part of the grooved time: 0.5 of a step of 0.25 beats ends the notes 0.125
    // beats after they begin. With gate 0 nothing is written, but the beat still moves on, which
    // leaves a rest.
    if (const float gate = floatValue(kNsGateLenID, step); gate > 0) {
      writeNoteOnsToMidiFile(*file, step, beat);
      writeNoteOffsToMidiFile(*file, step, beat + gate * time);
    }
    beat += time;
  }
  // The file has to be closed without an error before commit() puts it in place. commit() answers
  // something that tests true when it fails.
  if (file->updateTrackSizeAndClose(beat) == 0 && !target.commit()) return true;
  domain->userError("Cannot write the MIDI file %s\n", path.c_str());
  return false;
}

// Import -------------------------------------------------------------------------------------------------------------

void NoteSequencer::parseMidiEvents(const ArrayList& events) {
  debug("***MonoNote, PARSE MIDI EVENTS, num ev: %zu\n", events.size());
  std::vector<sequencer::FileNote, PoolAllocator<sequencer::FileNote>> notes;  // by beat
  double lastBeat = 0;
  for (const Ref<Object>& item : events) {
    const auto* event = dynamic_cast<const MidiEvent*>(item.get());
    if (!event) continue;
    // Time never runs back: an event at 0.9 after one at 1.0 is reported, then taken at 1.0, which
    // keeps the notes sorted by beat.
    if (event->getBeatTime() < lastBeat)
      error("MonoNote.parseMidiEvent, neg delta time: %f\n", event->getBeatTime() - lastBeat);
    lastBeat = std::max(lastBeat, event->getBeatTime());
    if (event->isNoteOnEquivalent())
      notes.push_back({lastBeat, std::numeric_limits<double>::infinity(), event->getNoteNum(), event->getVelocity()});
    if (!event->isNoteOffEquivalent()) continue;
    // An infinite end marks a note still held. An off ends the earliest one with its number: after
    // ons at beats 0 and 1, an off at 2 closes the first and leaves the second open.
    const auto open = std::ranges::find_if(notes, [&](const sequencer::FileNote& note) {
      return note.number == event->getNoteNum() && std::isinf(note.end);
    });
    if (open != notes.end()) open->end = lastBeat;
  }
  sequencer::ImportedSteps steps;
  // Oddities found here are only reported, and the steps are still taken over. Without a single
  // note the present sequence stays as it is.
  sequencer::importSteps(notes, lastBeat, getMaxGrooveStepPercent(), steps);
  if (steps.invalidStepTime)
    error("MonoNote.mf_finishCurrStep, invalid step time: %f\n", double(*steps.invalidStepTime));
  if (steps.remainder) error("FinishCurrStep, stRem: %f\n", double(*steps.remainder));
  if (steps.misfit) error("MonoNote.mf_calcStepTime: no fit! time: %f\n", double(*steps.misfit));
  if (!steps.notes.empty()) importSteps(steps);
}

void NoteSequencer::importSteps(const sequencer::ImportedSteps& steps) {
  setIntParamById(kSeqStartStepID, 0);
  setIntParamById(kSeqClockDivModeID, int(steps.clockDiv));
  setIntParamById(kSeqExpertDivModeID, music::kRateByTable);
  setIntParamById(kNsStepLengthModeID, kStepLengthByTable);
  // This takes the index of the last step, not the count: 16 steps give 15.
  autoAdjustSeqLength(steps.numSteps - 1);
  for (int step = 0; step < steps.numSteps; ++step) {
    // Zeroing comes before the lanes and notes are written, so that it clears the old content and
    // not the new.
    zeroOutStep(step);
    setStep(kNsStepLenID, step, float(steps.steps[size_t(step)].stepLen));
    setStep(kNsGateLenID, step, steps.steps[size_t(step)].gate);
    setStep(kNsGrooveID, step, steps.steps[size_t(step)].groove);
  }
  setIntParamById(kSeqEndStepID, steps.numSteps - 1);
  importNotes(steps);
}

}  // namespace quarlo_module

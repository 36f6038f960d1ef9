/*
 * Builds new stacks, and the session they go into, by adding library modules to a group one after
 * another. A row of kTemplates names the fixed modules and the slots of a stack, and
 * createGroupFromTemplate walks that row between a stack input and a stack output. The plug-in
 * stacks and the clock's stack are spelled out in code with the same helpers. In a template stack,
 * a module that the library can't make is left out and the rest is still built.
 */
#include "model/library/stack_templates.h"

#include <algorithm>

#include "model/modules/clock/groove_clock.h"
#include "model/modules/sequencers/control_seq.h"
#include "model/rack/port/engine_buses.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/placeholder.h"

namespace quarlo_model {

using quarlo_module::GrooveClock;
using quarlo_module::kEffectSlot;
using quarlo_module::kNoteSequencerSlot;
using quarlo_module::kSoundSourceSlot;
using quarlo_module::Placeholder;
using quarlo_module::PlaceholderType;

namespace {

// One module to add: refString finds it in the library, name is what it is called in this stack.
// setUp runs once the module is in the group, and stays null where the initial values will do.
struct TemplateModule {
  const char* refString;
  const char* name;
  void (*setUp)(StandardModule&) = nullptr;
};

void setUpDivideSeq(StandardModule& sequencer) {
  using namespace quarlo_module;
  constexpr int kDivideRange = 3;
  constexpr unsigned kSteps = 16;
  sequencer.setIntParamById(kSeqRangeID, kDivideRange);
  sequencer.setIntParamById(ControlSeq::kOutputType, kDivideSignal);
  for (unsigned step = 0; step < kSteps; ++step) sequencer.setFloatParamById(kSeqStepValueID, step, 1.f);
}

// A note sequencer in pieces: one for each property of a note, and the module that makes notes of them.
constexpr TemplateModule kIntervalSeq{"Qz05_PtchSeq", "Interval Seq"}, kGateSeq{"Qz05_GateSeq", "Gate Seq"},
    kNoteGen{"Qz05_NoteGen", "NoteGen"};
constexpr TemplateModule kDiscreteSeq1[] = {kIntervalSeq, kGateSeq, kNoteGen};
constexpr TemplateModule kDiscreteSeq2[] = {
    kIntervalSeq, {"Qz05_CtlSeq", "Divide Seq", setUpDivideSeq}, kGateSeq, {"Qz05_VelSeq", "Velocity Seq"}, kNoteGen};

// The spans own nothing, so they must point at arrays that live as long as the program, as the
// constexpr ones here do. The comment stands before the modules, which is why a row with modules
// but no comment has to write nullptr.
struct Template {
  const char* name;
  unsigned stackType;
  bool offered;                            // in the menus; the others can only be asked for by name
  std::span<const PlaceholderType> slots;  // between the stack's input and its output
  const char* comment = nullptr;
  std::span<const TemplateModule> modules = {};  // before the slots
};
constexpr PlaceholderType kInstrument[] = {kNoteSequencerSlot, kSoundSourceSlot, kEffectSlot};
constexpr PlaceholderType kSoundAndEffect[] = {kSoundSourceSlot, kEffectSlot};
constexpr PlaceholderType kEffect[] = {kEffectSlot};
// A name is unique only within its stack type: Empty Stack stands here twice, so a lookup has to
// compare both fields.
constexpr Template kTemplates[] = {
    {"Standard Seq", kStandardStack, true, kInstrument},
    {"Empty Stack", kStandardStack, true, {}},
    {"Discrete Seq 1", kStandardStack, false, kSoundAndEffect, nullptr, kDiscreteSeq1},
    {"Discrete Seq 2", kStandardStack, false, kSoundAndEffect, nullptr, kDiscreteSeq2},
    {"Standard Aux", kAuxStack, true, kEffect, "Standard Aux"},
    {"Empty Stack", kAuxStack, true, {}},
};
// Used when no row matches. Only its slots count: the stack type comes from the caller, so even an
// aux stack with an unknown template name gets all three instrument slots.
constexpr Template kDefault{"", 0, false, kInstrument};

const char* inviteFor(PlaceholderType slot) {
  switch (slot) {
    case kNoteSequencerSlot:
      return "Drag a Note Sequencer Here";
    case kSoundSourceSlot:
      return "Drag a Sound, SampleKit or AU Synth Here";
    default:
      return "Drag an Effect Here";
  }
}

// Returns null, with the group unchanged, when the library makes no module.
StandardModule* add(Group* group, const ModuleLibrary& library, const char* refString, const char* name) {
  StandardModule* module = library.newModule(refString, name);
  if (module) group->addModule(module);
  return module;
}

Group* newGroup(MemoryManager* mm, std::string_view name, unsigned type) {
  Group* group = Group::newGroup(mm, String::newFromCString(mm, name));
  group->setType(type);
  return group;
}

}  // namespace

// The views point at string literals in kTemplates and stay valid after the call. For a standard
// stack the list is Empty Stack, Standard Seq: the two discrete ones aren't offered.
std::vector<std::string_view> createTemplateGroupNameList(unsigned stackType) {
  std::vector<std::string_view> names;
  for (const Template& t : kTemplates)
    if (t.stackType == stackType && t.offered) names.push_back(t.name);
  std::ranges::sort(names);
  return names;
}

Group* createGroupFromTemplate(MemoryManager* mm, const ModuleLibrary& library, std::string_view name,
                               unsigned stackType, std::string_view templateName) {
  const auto* found = std::ranges::find_if(
      kTemplates, [&](const Template& t) { return t.stackType == stackType && t.name == templateName; });
  const Template& wanted = found == std::end(kTemplates) ? kDefault : *found;
  Group* group = newGroup(mm, name, stackType);
  if (wanted.comment) group->comment = String::newFromCString(mm, wanted.comment);
  add(group, library, "Qz05_GroupIn", "Stack Input");
  for (const TemplateModule& row : wanted.modules)
    if (StandardModule* module = add(group, library, row.refString, row.name); module && row.setUp) row.setUp(*module);
  // A failed add gives null, dynamic_cast keeps it null, and the slot is skipped. The kind has to
  // be stored as well, since the module's name holds only the text for the musician.
  for (const PlaceholderType slot : wanted.slots)
    if (auto* module = dynamic_cast<Placeholder*>(add(group, library, "Qz05_Placeholder", inviteFor(slot))))
      module->placeholderType = slot;
  add(group, library, "Qz05_GroupOut", "Stack Output");
  return group;
}

Group* createKalAuGroup(MemoryManager* mm, const ModuleLibrary& library) {
  Group* group = newGroup(mm, "Stack", kStandardStack);
  add(group, library, "Qz05_GroupIn", "Input");
  add(group, library, "Qz05_GroupOut", "Output");
  return group;
}

Group* createVelmoraGroup(MemoryManager* mm, const ModuleLibrary& library) {
  // Every module gives its first MIDI ports these numbers.
  constexpr unsigned kMidiSource = quarlo_module::GroupIn::kMidiIn, kMidiDestination = quarlo_module::GroupIn::kMidiOut;
  Group* group = newGroup(mm, "Stack", kStandardStack);
  StandardModule* input = add(group, library, "Qz05_GroupIn", "Input");
  add(group, library, "Qz05_PolyNote", "PolyNote");
  for (const char* name : {"ModSeq1", "ModSeq2"}) add(group, library, "Qz05_ModSeq", name);
  for (const char* name : {"Lfo1", "Lfo2", "Lfo3"}) add(group, library, "Qz05_Lfo", name);
  if (StandardModule* sampler = add(group, library, "Qz05_LiveSampler", "Velmora")) {
    // The link is written twice: the sampler's source names the input's output port, and the
    // input's destination names the sampler's input port. Module ids are narrowed to 16 bits here.
    sampler->addPortRefParamForPreset(kMidiSource, {kMidiPort, kOutputPort, kMainPort, int16_t(input->getModuleId())},
                                      0, false);
    input->addPortRefParamForPreset(kMidiDestination,
                                    {kMidiPort, kInputPort, kMainPort, int16_t(sampler->getModuleId())}, 0, false);
  }
  add(group, library, "Qz05_GroupOut", "Output");
  return group;
}

Session* createDefaultSession(MemoryManager* mm, const ModuleLibrary& library, std::string_view name,
                              std::string_view templateName) {
  Session* session = Session::newSession(mm, String::newFromCString(mm, name));
  Group* clockStack = newGroup(mm, "Clock", kClockStack);
  clockStack->setProperty(kGroupResetOnPresetChange, 0, Integer::newInteger(mm, 0), nullptr);
  session->addGroup(clockStack);
  add(clockStack, library, "Qz05_GroupIn", "Group In");
  if (StandardModule* clock = add(clockStack, library, "Qz05_GrvClk", "Master Clock")) {
    for (const unsigned offBeat : {1, 3}) clock->setFloatParamById(GrooveClock::kTimingOffsets, offBeat, 50.f);
    // Comes after the clock is added, to a stack that is already in the session, so that the
    // search can find it.
    session->findMasterClock();
  }
  add(clockStack, library, "Qz05_GroupOut", "Group Mix");

  session->addGroup(createGroupFromTemplate(mm, library, "Stack 1", kStandardStack, templateName));
  // The clock's stack was added first and has offset 0, so 1 selects the musician's stack.
  session->setCurrGroupOffset(1);
  return session;
}

}  // namespace quarlo_model

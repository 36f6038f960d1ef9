/*
 * Checks controller specs, which map numbered controls to descriptions of MIDI or OSC events. The
 * first tests match events against single descriptions and whole specs, and look at switch states,
 * default layouts and labels. The file tests then save specs, read the folder back and compare,
 * with damaged files among the good ones. The last test pins the serialised size of three record
 * types. The fixture registers the classes before a test body runs, and the file fixture deletes
 * its folder afterwards.
 */
#include <filesystem>
#include <fstream>
#include <regex>

#include "model/library/class_register.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/remote/knob_controller_spec.h"
#include "model/remote/remote_param_command.h"
#include "model/remote/setup_types.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/osc_event.h"
#include "support/domain_fixture.h"
#include "support/test_files.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

class ControllerSpecs : public DomainFixture {
 protected:
  ControllerSpecs() { registerClasses(); }
  String* text(const char* s) { return String::newFromCString(mm(), s); }
  // Keeps the order in which the spec lists its keys, since some tests rely on that order.
  std::vector<int> keysOf(const ControllerSpec* spec) {
    std::vector<int> keys;
    for (const ParamValue& key : *spec->getEventKeys()) keys.push_back(key.asInt());
    return keys;
  }
};

TEST_F(ControllerSpecs, DescriptionsMatchWhatTheirControlSends) {
  const auto cc = [&](int n) { return MidiEventMeta::newMidiCcMeta(mm(), n, 0); };
  const auto note = [&](int n) { return MidiEventMeta::newMidiNoteOnMeta(mm(), n, 0); };
  const auto osc = [&](const char* address) { return OscEvent::newOscEvent(mm(), address, 1.f); };
  // A note description also matches the note-off of its number, and the 5 and 9 in the events'
  // second argument make no difference. OSC addresses must agree in full and in case: "/1" is no
  // prefix match for "/1/play". Descriptions with nothing assigned match nothing here.
  const struct {
    EventMeta* meta;
    Event* event;
    bool matches;
  } cases[] = {
      {note(36), MidiEvent::newNoteOffEvent(mm(), 5, 36, 0), true},
      {note(36), MidiEvent::newNoteOnEvent(mm(), 0, 37, 1), false},
      {cc(7), MidiEvent::newCcEvent(mm(), 9, 7, 1), true},
      {cc(7), MidiEvent::newNoteOnEvent(mm(), 0, 7, 1), false},
      {MidiEventMeta::newMidiEventMeta(mm(), kUnassignedEvent), MidiEvent::newCcEvent(mm(), 0, 0, 1), false},
      {OscEventMeta::newOscEventMeta(mm(), "/1/Play"), osc("/1/Play"), true},
      {OscEventMeta::newOscEventMeta(mm(), "/1/Play"), osc("/1/play"), false},
      {OscEventMeta::newOscEventMeta(mm(), "/1"), osc("/1/play"), false},
      {OscEventMeta::make(mm()), osc("/1/play"), false},
  };
  // The pointer difference is the row number, which tells a failing case apart in the output.
  for (const auto& c : cases) EXPECT_EQ(c.meta->matches(*c.event), c.matches) << &c - cases;
}

TEST_F(ControllerSpecs, FindTheFirstControl) {
  ControllerSpec* spec = ControllerSpec::make(mm());
  // Both keys get the same controller number, the higher key first. The search must still answer
  // 3, so key order decides and not the order of entry.
  for (const int key : {7, 3}) spec->setEventMeta(key, MidiEventMeta::newMidiCcMeta(mm(), 20, 0));
  int key = 99;
  EXPECT_FALSE(spec->findMatchingEvent(*MidiEvent::newCcEvent(mm(), 0, 21, 1), key));
  // A failed search leaves the caller's variable as it was.
  EXPECT_EQ(key, 99);
  EXPECT_TRUE(spec->findMatchingEvent(*MidiEvent::newCcEvent(mm(), 0, 20, 1), key));
  EXPECT_EQ(key, 3);
  EXPECT_EQ(keysOf(spec), (std::vector{3, 7}));
}

TEST_F(ControllerSpecs, SwitchesRememberHowTheyStand) {
  ControllerSpec* spec = ControllerSpec::make(mm());
  EXPECT_EQ(spec->nextValueForProg(5), 1);
  // Programs and notes have separate switches: number 5 has just been turned on as a program and
  // still gives 1 as a note. The next program call then gives 0.
  EXPECT_EQ(spec->nextValueForNoteOn(5), 1);
  EXPECT_EQ(spec->nextValueForProg(5), 0);
  EXPECT_EQ(spec->nextValueForProg(5), 1);
  // 128 lies past the last MIDI number, 127. A valid number would give 1 on its first call, this
  // one gives 0.
  EXPECT_EQ(spec->nextValueForProg(128), 0);
  auto* copy = cloneOf(spec);
  // Program 5 stands at 1 in the original, so a copied state would give 0 here.
  EXPECT_EQ(copy->nextValueForProg(5), 1);  // a copy starts anew
}

TEST_F(ControllerSpecs, NewOnesDescribeTheirControls) {
  const std::pair<unsigned, size_t> counts[] = {{5, 41},  {6, 86},  {9, 7},    {11, 0},   {13, 7}, {14, 50},
                                                {15, 56}, {16, 90}, {17, 100}, {20, 101}, {21, 32}};
  // Only the number of keys is compared, so a control added to or dropped from a default layout
  // has to be entered in the table.
  for (const auto& [type, count] : counts) EXPECT_EQ(keysOf(newControllerSpec(mm(), type)).size(), count) << type;
}

TEST_F(ControllerSpecs, GenericControllerHasKnobsAndButtonsToLearn) {
  ControllerSpec* spec = newControllerSpec(mm(), 21);
  const auto keys = keysOf(spec);
  ASSERT_EQ(keys.size(), 32u);
  EXPECT_EQ(keys[15], 16);
  // Key 17 is left out of the spec although it has a label below. Buttons are labelled from 18 on,
  // so key 34 is button 34 - 17 = 17.
  EXPECT_EQ(keys[16], 18);
  const std::pair<int, const char*> labels[] = {{1, "Global Knob 1\n"},
                                                {17, "Global Knob 17\n"},
                                                {18, "Global Button 1\n"},
                                                {34, "Global Button 17\n"},
                                                {35, "????"},
                                                {0, "????"}};
  for (const auto& [key, label] : labels) EXPECT_EQ(spec->descriptionForKey(key)->str(), label);
  // A plain spec answers with three question marks, the generic controller with four for a key
  // outside its range.
  EXPECT_EQ(ControllerSpec::make(mm())->descriptionForKey(1)->str(), "???");
  ControllerSpec* faders = KnobControllerSpec::newCtlrSpec(mm(), false, kControlChange);
  // Labels belong to the kind of spec: key 35 is unknown to the generic controller but a fader
  // here.
  EXPECT_EQ(faders->descriptionForKey(35)->str(), "Param Fader 6\n");
  EXPECT_TRUE(faders->metaMatch(77, *MidiEvent::newCcEvent(mm(), 0, 56, 1)));
  // An unknown type gives null, which callers have to expect.
  EXPECT_EQ(newControllerSpec(mm(), 99), nullptr);
}

// Files ---------------------------------------------------------------------------------------------------------------

class ControllerFiles : public ControllerSpecs {
 protected:
  // Removes the whole folder that KaleiFileUtils names, also after a failed assertion, so the next
  // test's readAll() does not find old specs.
  ~ControllerFiles() override { std::filesystem::remove_all(folder); }
  // The name becomes the file name on saving. The type must be one that newControllerSpec() knows,
  // because the result is used without a check for null.
  ControllerSpec* named(const char* name, unsigned type) {
    ControllerSpec* spec = newControllerSpec(mm(), type);
    spec->name = text(name);
    return spec;
  }
  // The temporary stream is closed at the end of the statement, so the content is on disk before a
  // test reads it.
  void write(const std::string& name, const std::string& content) { std::ofstream(folder + "/" + name) << content; }
  ArrayList* readAll() {
    ArrayList* specs = ArrayList::newArray(mm());
    KaleiFileUtils::readAllControllerSpecs(mm(), specs);
    return specs;
  }
  const std::string folder = KaleiFileUtils::getPathnameForControllerSpecs();
};

TEST_F(ControllerFiles, GoOutAndBack) {
  ControllerSpec* spec = named("Faders", 21);
  spec->uuid = text("1234");
  spec->enabled = 1;
  spec->setMidiInputName(0, text("Box"));
  spec->setMidiChannel(0, 3);
  spec->setEventMeta(2, MidiEventMeta::newMidiCcMeta(mm(), 21, 2));
  spec->oscPortNum = 9000;
  ASSERT_TRUE(KaleiFileUtils::saveControllerSpecFile(spec));
  for (const unsigned type : {9u, 11u, 16u}) ASSERT_TRUE(KaleiFileUtils::saveControllerSpecFile(named("A", type)));
  spec->name = text("Knobs");  // the file of the old name goes
  ASSERT_TRUE(KaleiFileUtils::saveControllerSpecFile(spec));

  const ArrayList* specs = readAll();
  // Five saves leave two files. "A" was written three times and keeps the last type, 16, and
  // "Faders" gave way to "Knobs".
  ASSERT_EQ(specs->size(), 2u);
  EXPECT_EQ(specs->get<ControllerSpec>(0)->setupType, 16u);
  EXPECT_EQ(keysOf(specs->get<ControllerSpec>(0)).size(), 90u);
  const auto* read = specs->get<ControllerSpec>(1);
  EXPECT_EQ(read->name->str(), "Knobs");
  EXPECT_EQ(read->uuid->str(), "1234");
  EXPECT_EQ(read->filePath->str(), folder + "/Knobs.qcs");
  EXPECT_EQ(read->getMidiInputName(0)->str(), "Box");
  EXPECT_EQ(read->getMidiNavChannel(), 3u);
  EXPECT_EQ(read->getMidiEditChannel(), 3u);  // one counts for both
  EXPECT_EQ(keysOf(read).size(), 32u);
  EXPECT_TRUE(read->metaMatch(2, *MidiEvent::newCcEvent(mm(), 0, 21, 1)));
  EXPECT_EQ(read->oscPortNum, 9000u);
}

TEST_F(ControllerFiles, DamagedOnesAreRefusedAndTheOthersLoad) {
  ASSERT_TRUE(KaleiFileUtils::saveControllerSpecFile(named("Whole", 21)));
  const std::string whole = contentOf(folder + "/Whole.qcs");
  // The damage ranges from a lost tail to pure noise. "other kind" swaps the four characters of
  // the file's tag. "no setup" keeps the tag and only the line after it: the count, the newline's
  // position minus 4, runs from character 5 up to and including that newline.
  const std::pair<const char*, std::string> damaged[] = {
      {"cut", whole.substr(0, whole.size() - 30)},
      {"half", whole.substr(0, whole.size() / 2)},
      {"empty", ""},
      {"other kind", "kpt1" + whole.substr(4)},
      {"no setup", "qcs1\n" + whole.substr(5, whole.find('\n', 5) - 4)},
      {"noise", std::string(300, '\xff')},
  };
  for (const auto& [name, content] : damaged) write(name + std::string(".qcs"), content);
  // A sound spec under another extension must be passed over, or the count below would be 2.
  write("Whole.txt", whole);

  // The capture covers only the reading. It ends before the checks, so their own failure messages
  // still reach the output.
  testing::internal::CaptureStdout();
  const size_t count = readAll()->size();
  const std::string said = testing::internal::GetCapturedStdout();
  EXPECT_EQ(count, 1u);
  // Each damaged file has to be named in an error of its own. The dot does not match a line break,
  // so the name must stand on the same line as the message.
  for (const auto& [name, content] : damaged)
    EXPECT_TRUE(std::regex_search(said, std::regex("ERROR KCRemoteSetupCtlr: .*" + std::string(name)))) << said;
}

TEST_F(ControllerFiles, ChannelsAreChecked) {
  ControllerSpec* spec = named("Keys", 21);
  spec->setMidiChannel(0, 300);
  spec->setMidiChannel(1, 16);
  ASSERT_TRUE(KaleiFileUtils::saveControllerSpecFile(spec));
  const ControllerSpec* read = KaleiFileUtils::readControllerSpecFile(mm(), spec->filePath->str());
  // 300 is no MIDI channel and comes back as 0, while 16, the highest, survives the round trip.
  EXPECT_EQ(read->getMidiChannel(0), 0u);
  EXPECT_EQ(read->getMidiChannel(1), 16u);
}

TEST_F(ControllerSpecs, RecordsHaveTheirSize) {
  // Counts everything the stream writes for one fresh object. A changed number means that the
  // written form has changed.
  const auto sizeOf = [](Object* object) {
    quarlo_base::BinaryObjectOutputStream out;
    out.writeObject(object);
    return out.bytes().size();
  };
  EXPECT_EQ(sizeOf(MidiEventMeta::make(mm())), 56u);
  EXPECT_EQ(sizeOf(OscEventMeta::make(mm())), 40u);
  EXPECT_EQ(sizeOf(RemoteParamCommand::make(mm())), 116u);
}

}  // namespace
}  // namespace quarlo_model

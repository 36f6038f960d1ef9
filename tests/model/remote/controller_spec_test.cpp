#include <filesystem>
#include <fstream>

#include "model/base/binary_stream.h"
#include "model/base/text_stream.h"
#include "model/events/midi_event.h"
#include "model/events/osc_event.h"
#include "model/files/kalei_file_utils.h"
#include "model/library/class_register.h"
#include "model/remote/remote_param_command.h"
#include "model/remote/setup_types.h"
#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

class ControllerSpecs : public DomainFixture {
 protected:
  ControllerSpecs() { registerClasses(); }
  String* text(const char* s) { return String::newFromCString(mm(), s); }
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
  for (const auto& c : cases) EXPECT_EQ(c.meta->matches(*c.event), c.matches) << &c - cases;
}

TEST_F(ControllerSpecs, FindTheFirstControl) {
  ControllerSpec* spec = ControllerSpec::make(mm());
  for (const int key : {7, 3}) spec->setEventMeta(key, MidiEventMeta::newMidiCcMeta(mm(), 20, 0));
  int key = 99;
  EXPECT_FALSE(spec->findMatchingEvent(*MidiEvent::newCcEvent(mm(), 0, 21, 1), key));
  EXPECT_EQ(key, 99);
  EXPECT_TRUE(spec->findMatchingEvent(*MidiEvent::newCcEvent(mm(), 0, 20, 1), key));
  EXPECT_EQ(key, 3);
  EXPECT_EQ(keysOf(spec), (std::vector{3, 7}));
}

TEST_F(ControllerSpecs, SwitchesRememberHowTheyStand) {
  ControllerSpec* spec = ControllerSpec::make(mm());
  EXPECT_EQ(spec->nextValueForProg(5), 1);
  EXPECT_EQ(spec->nextValueForNoteOn(5), 1);
  EXPECT_EQ(spec->nextValueForProg(5), 0);
  EXPECT_EQ(spec->nextValueForProg(5), 1);
  EXPECT_EQ(spec->nextValueForProg(128), 0);
  auto* copy = static_cast<ControllerSpec*>(spec->clone());
  EXPECT_EQ(copy->nextValueForProg(5), 1);  // a copy starts anew
}

TEST_F(ControllerSpecs, GenericControllerHasKnobsAndButtonsToLearn) {
  ControllerSpec* spec = newControllerSpec(mm(), 21);
  const auto keys = keysOf(spec);
  ASSERT_EQ(keys.size(), 32u);
  EXPECT_EQ(keys[15], 16);
  EXPECT_EQ(keys[16], 18);
  const std::pair<int, const char*> labels[] = {{1, "Global Knob 1\n"},
                                                {17, "Global Knob 17\n"},
                                                {18, "Global Button 1\n"},
                                                {34, "Global Button 17\n"},
                                                {35, "????"},
                                                {0, "????"}};
  for (const auto& [key, label] : labels) EXPECT_EQ(spec->descriptionForKey(key)->str(), label);
  EXPECT_EQ(ControllerSpec::make(mm())->descriptionForKey(1)->str(), "???");
  EXPECT_EQ(newControllerSpec(mm(), 99), nullptr);
}

// Files ---------------------------------------------------------------------------------------------------------------

class ControllerFiles : public ControllerSpecs {
 protected:
  ~ControllerFiles() override { std::filesystem::remove_all(folder); }
  void write(const std::string& name, uint32_t magic, Object* object) {
    quarlo_base::TextFileObjectOutputStream out(folder + "/" + name);
    out.writeMagicNumber(magic);
    out.writeObject(object);
    ASSERT_EQ(out.close(), 0);
  }
  const std::string folder = KaleiFileUtils::getPathnameForControllerSpecs();
  static constexpr uint32_t kMagic = KaleiFileUtils::getControllerSpecMagicCode();
};

TEST_F(ControllerFiles, GoOutAndBack) {
  ControllerSpec* spec = newControllerSpec(mm(), 21);
  spec->name = text("Faders");
  spec->uuid = text("1234");
  spec->enabled = 1;
  spec->setMidiInputName(0, text("Box"));
  spec->setMidiChannel(0, 3);
  spec->setEventMeta(2, MidiEventMeta::newMidiCcMeta(mm(), 21, 2));
  spec->oscPortNum = 9000;
  write("b.qcs", kMagic, spec);
  ControllerSpec* other = newControllerSpec(mm(), 11);
  other->name = text("Tablet");
  write("a.qcs", kMagic, other);
  write("c.qcs", typeCode("kpt1"), spec);  // of another kind
  write("d.qcs", kMagic, text("nothing"));
  write("e.QCS", kMagic, spec);
  std::ofstream(folder + "/f.qcs") << "qcs1\n\"gncs\",1,1,0,^,";  // cut off
  std::ofstream(folder + "/g.qcs") << std::string(300, '\xff');

  ArrayList* specs = ArrayList::newArray(mm());
  KaleiFileUtils::readAllControllerSpecs(mm(), specs);
  ASSERT_EQ(specs->size(), 2u);
  EXPECT_EQ(specs->get<ControllerSpec>(0)->setupType, 11u);
  const auto* read = specs->get<ControllerSpec>(1);
  EXPECT_EQ(read->name->str(), "Faders");
  EXPECT_EQ(read->filePath->str(), folder + "/b.qcs");
  EXPECT_EQ(read->getMidiInputName(0)->str(), "Box");
  EXPECT_EQ(read->getMidiNavChannel(), 3u);
  EXPECT_EQ(read->getMidiEditChannel(), 3u);  // one counts for both
  EXPECT_EQ(keysOf(read).size(), 32u);
  EXPECT_TRUE(read->metaMatch(2, *MidiEvent::newCcEvent(mm(), 0, 21, 1)));
  EXPECT_EQ(read->oscPortNum, 9000u);
}

TEST_F(ControllerFiles, ChannelsAreChecked) {
  ControllerSpec* spec = newControllerSpec(mm(), 21);
  spec->name = text("Keys");
  spec->setMidiChannel(0, 300);
  spec->setMidiChannel(1, 16);
  write("a.qcs", kMagic, spec);
  const ControllerSpec* read = KaleiFileUtils::readControllerSpecFile(mm(), folder + "/a.qcs");
  EXPECT_EQ(read->getMidiChannel(0), 0u);
  EXPECT_EQ(read->getMidiChannel(1), 16u);
}

TEST_F(ControllerSpecs, RecordsHaveTheirSize) {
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

/*
 * Writes objects as binary records and as lines of text, reads them back, and checks that they are
 * unchanged or that damage is refused and reported. In the fixture, bytesOf() works in memory,
 * textOf() overwrites one temporary file, and fromText() reads from a string. Round trips are
 * often compared by writing the result again. Old and New share a type code, so the class last
 * passed to addObjectMetas() is the one that reads their records. withLastLevelCut() shortens a
 * record but keeps its lengths consistent, so that missing data is the only fault.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <clocale>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>

#include "model/library/class_register.h"
#include "model/media/files/file_header.h"
#include "model/rack/document/timeline.h"
#include "model/rack/document/track_edit_events.h"
#include "model/rack/module/param_detail.h"
#include "model/rack/module/preset.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/base/string.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/param_change.h"
#include "model/runtime/primitive/boxes.h"
#include "model/runtime/primitive/param_value_array.h"
#include "support/domain_fixture.h"

namespace quarlo_base {
namespace {

using quarlo_model::FileHeader;

// Two versions of one class: what a newer build adds, and what an older one lacks.
class Old : public Class<Old, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("vers"), "Old", "Old"};
  void fields(Fields& f) override {
    f.segment();
    f.u32(a);
  }
  uint32_t a = 1;
};
class New : public Class<New, Object> {
 public:
  // Must stay the same type code as in Old, or neither class could read the other's records.
  static constexpr ClassInfo kClass{typeCode("vers"), "New", "New"};
  void fields(Fields& f) override {
    f.segment();
    f.u32(a);
    f.u32(b);
    // The 33 is used when a record ends before c. It differs from the member's initial 3, so a
    // test can tell which of the two was applied.
    f.u32(c, 33);
    f.segment();
    f.u32(d);
  }
  uint32_t a = 1, b = 2, c = 3, d = 4;
};

class Streams : public DomainFixture {
 protected:
  Streams() {
    quarlo_model::registerClasses();
    domain->setLogLevel(kLogPanic);
  }
  ~Streams() override { std::filesystem::remove(path); }

  std::vector<uint8_t> bytesOf(Object* object) {
    BinaryObjectOutputStream out;
    out.writeObject(object);
    return {out.bytes().begin(), out.bytes().end()};
  }
  std::string textOf(Object* object) {
    TextFileObjectOutputStream out(path);
    out.writeObject(object);
    // The file is read only after close() has succeeded, because a failed write leaves the earlier
    // file in place.
    EXPECT_EQ(out.close(), 0);
    return content();
  }
  std::string content() {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
  }
  // Returns the last object read, which is the root, since a line comes after the lines it refers
  // to. The result is null if nothing could be read.
  Object* fromText(std::string text) {
    auto in = TextFileObjectInputStream::newStreamWithBuffer(mm(), std::move(text));
    Object* last = nullptr;
    while (Object* o = in->readObject()) last = o;
    return last;
  }
  String* text(std::string_view t) { return String::newFromCString(mm(), t); }

  // A little of everything, with a shared object.
  Object* graph() {
    // The order of the entries depends on the number of chains, so a different number here would
    // make the rewritten bytes differ from the original.
    HashMap* map = HashMap::newHashMap(mm(), 3);  // as when it is read: a chain for each entry
    ArrayList* list = ArrayList::newArray(mm());
    String* shared = text("shared, with a comma");
    for (int i = 0; i < 20; ++i) list->add(i % 3 ? static_cast<Object*>(Integer::newInteger(mm(), i)) : shared);
    // Setting past the end leaves slots 20 to 24 empty, so gaps are written too.
    list->set(25, Color::newColor(mm(), 0.1f, 0.2f, 0.3f, 1));
    map->put(text("list"), list);
    map->put(Integer::newInteger(mm(), 5), shared);
    map->put(text("value"), ParamValueRef::newParamValueRef(mm(), ParamValue(shared)));
    return map;
  }

  // The process id keeps test runs at the same time from overwriting each other's file.
  const std::string path = std::filesystem::temp_directory_path() / ("streams_test_" + std::to_string(getpid()));
};

TEST_F(Streams, WriteAHeaderByteForByte) {
  FileHeader* header = FileHeader::newFileHeader(mm(), 300);
  BinaryObjectOutputStream out;
  out.writeMagicNumber(typeCode("kpb2"));
  EXPECT_EQ(out.writeObject(header), 1u);
  // A second write of the same object returns the number it already has and must add no bytes to
  // those compared below.
  EXPECT_EQ(out.writeObject(header), 1u);
  const uint8_t expected[] = {0x32, 0x62, 0x70, 0x6b, 0x6d, 0x6c, 0x69, 0x66, 0x28, 0,    0, 0, 1,    0,    0,
                              0,    1,    0,    0,    0,    0x12, 0xeb, 0x34, 0x3c, 0x18, 0, 0, 0,    0x2c, 1,
                              0,    0,    0x40, 0x9c, 0,    0,    0,    0,    0,    0,    0, 0, 0x4f, 0x43};
  EXPECT_TRUE(std::ranges::equal(out.bytes(), expected));
  EXPECT_EQ(textOf(header), "\"film\",1,1,0,^,300,40000,0,207.000000,\n");

  BinaryObjectInputStream in(mm(), out.bytes());
  EXPECT_EQ(in.readMagicNumber(), typeCode("kpb2"));
  EXPECT_TRUE(in.readAllFor<FileHeader>());
  EXPECT_EQ(in.getBuildNumber(), 207);
}

TEST_F(Streams, GraphsComeBackInBothFormats) {
  Object* original = graph();
  const auto bytes = bytesOf(original);
  BinaryObjectInputStream in(mm(), bytes);
  // These bytes hold no file header that could supply the build number.
  in.setBuildNumber(207);
  auto* read = in.readAllFor<HashMap>();
  ASSERT_TRUE(read);
  EXPECT_EQ(bytesOf(read), bytes);
  // Item 3 is a multiple of three and so the shared text, which the map also holds under 5.
  EXPECT_EQ(read->get<ArrayList>("list")->get(3), read->get(5));  // still one object

  const std::string lines = textOf(original);
  EXPECT_EQ(textOf(fromText(lines)), lines);
}

TEST_F(Streams, ReadNewerAndOlderRecords) {
  for (const bool binary : {true, false}) {
    const auto reread = [&](Object* object, const ObjectMeta& meta) {
      const auto bytes = bytesOf(object);
      const std::string lines = textOf(object);
      // The object is already written when the other class takes over the type code, so only the
      // reading sees the change.
      addObjectMetas({&meta, 1});
      BinaryObjectInputStream in(mm(), bytes);
      return binary ? in.readObject() : fromText(lines);
    };
    auto* older = New::cast(reread(Old::make(mm()), New::newMeta()));
    ASSERT_TRUE(older);
    EXPECT_EQ(older->a, 1u);
    EXPECT_EQ(older->b, 2u);
    // The old record ends after a, so b keeps its initial 2 and c gets the 33 given in fields().
    // The whole second segment is missing, so d stays 4.
    EXPECT_EQ(older->c, 33u);
    EXPECT_EQ(older->d, 4u);
    auto* newer = Old::cast(reread(New::make(mm()), Old::newMeta()));
    ASSERT_TRUE(newer);
    EXPECT_EQ(newer->a, 1u);
  }
}

TEST_F(Streams, PortsOfOldBuildsAreDecoded) {
  auto bytes = bytesOf(ParamValueRef::newParamValueRef(mm(), quarlo_primitive::PortRef{2, 1, 3, 12}));
  // The port takes up the last eight bytes, which are replaced below. With another size the old
  // layout would land in the wrong place, so the test stops here.
  ASSERT_EQ(bytes.size(), 36u);
  const uint8_t old[] = {0xff, 0xff, 2, 1, 3, 0, 12, 0};
  std::copy(std::begin(old), std::end(old), bytes.end() - 8);
  BinaryObjectInputStream in(mm(), bytes);
  auto* read = ParamValueRef::cast(in.readObject());
  EXPECT_EQ(read->getParamValue().asPortRef(), (quarlo_primitive::PortRef{2, 1, 3, 12}));
}

TEST_F(Streams, DamagedBytesGiveLessNeverMore) {
  testing::internal::CaptureStdout();  // each fault is reported
  const auto bytes = bytesOf(graph());
  const auto readAll = [&](std::span<const uint8_t> damaged) {
    BinaryObjectInputStream in(mm(), damaged);
    while (in.readObject()) {
    }
    // Lets go of what this attempt read, so that objects don't pile up over thousands of attempts.
    pass();
  };
  for (size_t length = 0; length < bytes.size(); ++length) readAll({bytes.data(), length});
  // The fixed seed makes each run damage the bytes in the same way.
  std::mt19937 random(1);
  for (size_t at = 0; at < bytes.size(); ++at) {
    auto damaged = bytes;
    damaged[at] = uint8_t(random());
    readAll(damaged);
  }
  EXPECT_FALSE(testing::internal::GetCapturedStdout().empty());
}

TEST_F(Streams, DamagedLinesGiveLessNeverMore) {
  testing::internal::CaptureStdout();
  const std::string lines = textOf(graph());
  std::mt19937 random(1);
  for (size_t at = 0; at < lines.size(); ++at) {
    std::string damaged = lines;
    // Picks from characters that mean something in the format, such as separators, quotes and line
    // ends, as they are the likeliest to mislead the reader.
    damaged[at] = ",:\"^\n09-"[random() % 8];
    fromText(damaged);
    fromText(lines.substr(0, at));
    pass();
  }
  EXPECT_FALSE(testing::internal::GetCapturedStdout().empty());
}

TEST_F(Streams, AFileThatWouldExhaustTheStackIsRefused) {
  std::string lines;
  // List i holds list i - 1, which makes 99999 levels. Any work that calls itself for each level
  // would need as many nested calls.
  for (int i = 1; i < 100000; ++i) {  // lists within lists
    lines += "\"arrl\"," + std::to_string(i) + ",1,0,^,^,1," + std::to_string(i - 1) + ",\n";
  }
  auto in = TextFileObjectInputStream::newStreamWithBuffer(mm(), lines);
  Ref<Object> last;
  while (Object* o = in->readObject()) last = o;
  EXPECT_EQ(in->getError(), kBadSegment);
  // Whatever was accepted before the error must still be shallow enough to copy.
  EXPECT_TRUE(last->clone());
}

TEST_F(Streams, AFileWhoseCopyWouldExhaustTheMemoryIsRefused) {
  std::string lines;
  // If a copy makes a new list for each reference, the work doubles with every line: list 3 needs
  // 7 lists, and list 59 would need 2^59 - 1, though the file itself has just 59 lines.
  for (int i = 1; i < 60; ++i) {  // each list holds the one before twice
    const std::string before = std::to_string(i - 1) + ",";
    lines += "\"arrl\"," + std::to_string(i) + ",1,0,^,^,2," + before + before + "\n";
  }
  auto in = TextFileObjectInputStream::newStreamWithBuffer(mm(), lines);
  Ref<Object> last;
  while (Object* o = in->readObject()) last = o;
  EXPECT_EQ(in->getError(), kBadSegment);
  EXPECT_TRUE(last->clone());
}

TEST_F(Streams, ARecordThatDoesNotFitIsAnError) {
  BinaryObjectOutputStream out(64);
  EXPECT_NE(out.writeObject(Integer::newInteger(mm(), 1)), 0u);
  EXPECT_EQ(out.writeObject(text(std::string(100, 'x'))), 0u);
  EXPECT_EQ(out.getError(), kRecordTooLarge);
  // Only the Integer is there: 24 bytes of record header and segment marker, then 4 of data. The
  // refused text leaves no partial record.
  EXPECT_EQ(out.bytes().size(), 28u);
}

TEST_F(Streams, AnyTextComesBackFromAFile) {
  for (const char* t : {"", ",lead", ":", "^", "a^cb", "a^eb", "a^^b", "\\n", "\\", "^b", "\nnew\nline", "say \"hi\"",
                        "tab\t", "caf\xc3\xa9", "^,^", "\\\\n"}) {
    const std::string line = textOf(text(t));
    // The one line end is that of the record; those inside the text must be escaped.
    EXPECT_EQ(std::count(line.begin(), line.end(), '\n'), 1);
    EXPECT_EQ(String::cast(fromText(line))->view(), t);
  }
  const std::string longText(5000000, 'x');
  EXPECT_EQ(String::cast(fromText(textOf(text(longText))))->view(), longText);
}

TEST_F(Streams, ANumberComesBackFromAFileAsItWas) {
  // Numbers get at least three decimals, and more where the same float wouldn't come back
  // otherwise. Near 44100 floats lie 1/256 apart, so 44100.123f is really 44100.12109375 and three
  // decimals are enough. Small numbers are written without an exponent, and zero is 0.0.
  const std::pair<float, std::string> kNumbers[] = {{0.125f, "0:0.125,"},       {-2.5f, "0:-2.500,"},
                                                    {1 / 6.f, "0:0.16666667,"}, {44100.123f, "0:44100.121,"},
                                                    {1e-7f, "0:0.0000001,"},    {0, "0:0.0,"}};
  for (const auto& [number, written] : kNumbers) {
    auto* list = quarlo_model::ParamValueArray::newArray(mm(), 1);
    list->add(number);
    const std::string line = textOf(list);
    EXPECT_NE(line.find(written), std::string::npos) << line;
    EXPECT_EQ(as<quarlo_model::ParamValueArray>(fromText(line))->get(0).asFloat(), number);
  }
  Object* color = Color::newColor(mm(), 1 / 3.f, 1e-9f, 0.7f, 1);
  // Colors usually get six decimals, but 0.333333 would read back as another float, so more digits
  // are needed here.
  EXPECT_EQ(as<Color>(fromText(textOf(color)))->red, 1 / 3.f);
  EXPECT_EQ(as<Color>(fromText(textOf(color)))->green, 1e-9f);
}

TEST_F(Streams, FilesAreTheSameWithDecimalCommas) {
  Object* color = Color::newColor(mm(), 0.5f, 1.25f, 0, 1);
  const std::string plain = textOf(color);
  EXPECT_NE(plain.find(",0.500000,1.250000,0.0,1.000000,"), std::string::npos);
  std::filesystem::create_directory(path + "_locales");
  const std::string locale = path + "_locales/de_DE.UTF-8";
  ASSERT_EQ(std::system(("localedef -i de_DE -f UTF-8 " + locale).c_str()), 0);
  // Makes the C library look for locales in the folder just built, so the test doesn't depend on
  // what the system has installed.
  setenv("LOCPATH", (path + "_locales").c_str(), 1);
  ASSERT_TRUE(std::setlocale(LC_ALL, "de_DE.UTF-8"));
  // Without a real decimal comma the comparison below would prove nothing. In the file a comma
  // separates fields, so one inside a number would split it.
  ASSERT_STREQ(std::localeconv()->decimal_point, ",");
  const std::string german = textOf(color);
  const float green = as<Color>(fromText(plain))->green;
  std::setlocale(LC_ALL, "C");
  unsetenv("LOCPATH");
  std::filesystem::remove_all(path + "_locales");
  EXPECT_EQ(german, plain);
  EXPECT_EQ(green, 1.25f);
}

TEST_F(Streams, AFullDiskKeepsTheOldFile) {
  textOf(text("old"));
  const std::string old = content();
  rlimit unlimited{};
  getrlimit(RLIMIT_FSIZE, &unlimited);
  // Writing past the size limit raises SIGXFSZ, which ends the process by default. When it is
  // ignored, the write fails with EFBIG instead.
  const auto previous = std::signal(SIGXFSZ, SIG_IGN);
  // Only the soft limit is lowered; the hard limit stays, so the old value can be restored.
  const rlimit small{4096, unlimited.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  {
    TextFileObjectOutputStream out(path);
    out.writeObject(text(std::string(100000, 'x')));
    EXPECT_EQ(out.close(), EFBIG);
  }
  setrlimit(RLIMIT_FSIZE, &unlimited);
  std::signal(SIGXFSZ, previous);
  EXPECT_EQ(content(), old);

  TextFileObjectOutputStream nowhere("/no/such/folder/file");
  EXPECT_NE(nowhere.getErrno(), 0);
  EXPECT_NE(nowhere.close(), 0);
}

TEST_F(Streams, OnlyTextsThatLookEscapedAreMarked) {
  // Without a mark, ^c, ^l, ^q and \n stand for a comma, colon, quote and line end, while other
  // carets and backslashes stay as they are. A text that already contains such a pair gets a
  // leading colon, and then its carets become ^e and its backslashes ^b. So a^cb is stored as
  // a^ecb with the mark, but 2^bits needs none.
  const std::pair<std::string, std::string> cases[] = {
      {"2^bits", R"("2^bits")"},
      {"x^e", R"("x^e")"},
      {"a\\b", R"("a\b")"},
      {"^,", R"("^^c")"},
      {"a:\"\n", R"("a^l^q\n")"},
      {"a^cb", R"(:"a^ecb")"},
      {"c:\\new^b", R"(:"c^l^bnew^eb")"},
  };
  for (const auto& [original, stored] : cases) {
    const std::string line = "\"str \",1,1,0,^," + stored + ",\n";
    EXPECT_EQ(textOf(text(original)), line);
    EXPECT_EQ(String::cast(fromText(line))->view(), original);
  }
}

// The record with the data of its last level cut to `kept` bytes.
std::vector<uint8_t> withLastLevelCut(std::vector<uint8_t> record, uint32_t kept) {
  const auto word = [&](size_t at) -> uint32_t& { return *reinterpret_cast<uint32_t*>(&record[at]); };
  // Steps from level to level by the length in each marker until one reaches the end of the
  // record. For a New of 48 bytes, the level at 16 is 20 long and leads to 36; that one is 12 long
  // and ends at 48, so last is 36.
  size_t last = kRecordHeaderSize;
  while (last + word(last + 4) < record.size()) last += word(last + 4);
  word(last + 4) = kSegmentMarkerSize + kept;
  // Both lengths must match the shortened data, or the reader would meet a different fault.
  // Keeping 0 bytes of that New gives 36 + 8 = 44. A kept larger than the data would add zeros
  // instead of cutting.
  record.resize(word(4) = uint32_t(last + kSegmentMarkerSize + kept));
  return record;
}

TEST_F(Streams, ARecordThatLacksWhatEveryVersionHasIsRefused) {
  domain->setLogLevel(kLogInfo);
  ArrayList* list = ArrayList::newArray(mm());
  list->set(2, nullptr);
  Object* change = quarlo_event::ParamChangeCommand::make(mm());
  const struct {
    Object* object;
    uint32_t kept;
    bool good;
  } cases[] = {{Integer::newInteger(mm(), 5), 0, false},
               {change, 4, false},
               {change, 31, false},
               {change, 32, true},  // before there was a preset number
               {text("cut"), 6, false},
               {list, 8, false},
               {Entity::make(mm()), 6, false},
               {quarlo_model::ParamDetail::make(mm()), 8, false},
               {quarlo_model::ParamDetail::make(mm()), 12, true},
               {quarlo_model::TimelineEvent::make(mm()), 16, false},
               {quarlo_event::PresetTlEvent::make(mm()), 0, false},
               {quarlo_event::TrackEditCommand::make(mm()), 24, false},
               {quarlo_event::TrackEditedMessage::make(mm()), 16, false},
               {quarlo_model::Preset::make(mm()), 4, false},
               {FileHeader::newFileHeader(mm(), 300), 12, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.object->classInfo().name);
    const auto bytes = withLastLevelCut(bytesOf(c.object), c.kept);
    BinaryObjectInputStream in(mm(), bytes);
    // Capturing starts after the record is written, so only messages from reading it are checked.
    testing::internal::CaptureStdout();
    EXPECT_EQ(in.readObject() != nullptr, c.good);
    const std::string log = testing::internal::GetCapturedStdout();
    EXPECT_EQ(in.getError(), c.good ? kStreamOk : kRecordTooShort);
    EXPECT_EQ(log.find("ERR  BOIS: *** currIndex greater than") == std::string::npos, c.good) << log;
  }
  EXPECT_EQ(domain->getDirectory().size(), 1u);  // the damaged entity isn't left there
}

TEST_F(Streams, WhatIsPassedOverIsReported) {
  domain->setLogLevel(kLogInfo);
  const ObjectMeta older = Old::newMeta();
  addObjectMetas({&older, 1});
  const auto bytes = bytesOf(New::make(mm()));
  testing::internal::CaptureStdout();
  EXPECT_TRUE(BinaryObjectInputStream(mm(), bytes).readObject());
  EXPECT_TRUE(fromText("\",\n\"stak\",1,1,0,^,9,\n"));
  const std::string log = testing::internal::GetCapturedStdout();
  // Old stops after a, at 16 + 8 + 4 = 28 of the 48 bytes. In the text, the first line is a quote
  // that never closes, and the stack refers to number 9, which no line defines; the stack is still
  // returned.
  for (const char* line : {"WARN BOIS: *** currIndex less than prev + size, curr: 28 prev: 0 size: 48\n",
                           "WARN TFOIS: orphan string literal", "ERR  OIS: no value for refnum: 9\n"})
    EXPECT_NE(log.find(line), std::string::npos) << log;
}

class Narrow : public Class<Narrow, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("nrrw"), "Narrow", "Narrow"};
  void fields(Fields& f) override {
    f.segment();
    f.s16(small);
    f.u16(large);
    f.code(kind);
  }
  int16_t small = 0;
  uint16_t large = 0;
  uint32_t kind = 0;
};

TEST_F(Streams, KnowShortNumbersAndTypeCodes) {
  const ObjectMeta meta = Narrow::newMeta();
  addObjectMetas({&meta, 1});
  // 65000 doesn't fit a signed 16-bit number and -2 doesn't fit an unsigned one, so mixing up the
  // two kinds would show.
  const std::string line = "\"nrrw\",1,1,0,^,-2,65000,\"aufx\",\n";
  Object* read = fromText(line);
  // The header and marker take 24 bytes, and the fields 2 + 2 + 4.
  EXPECT_EQ(read->totalStreamingSizeInBytes(), 32u);
  const auto bytes = bytesOf(read);
  EXPECT_EQ(textOf(BinaryObjectInputStream(mm(), bytes).readObject()), line);
}

}  // namespace
}  // namespace quarlo_base

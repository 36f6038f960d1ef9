/*
 * Checks property lists written to and read from XML files. The first test writes a nested list,
 * reads it back and compares, then shows that a failed write leaves the earlier file as it was.
 * The second puts XML text into a scratch file and checks what is understood and what is refused.
 * Writing returns something true on failure, and reading returns an empty optional.
 */
#include "platform/property_list.h"

#include <gtest/gtest.h>

#include "platform/files.h"
#include "support/scratch_folder.h"

using namespace platform;

TEST(PropertyList, ComesBackAsItWas) {
  const ScratchFolder folder;
  PropertyData data(1000);
  for (size_t i = 0; i < data.size(); ++i) data[i] = uint8_t(i * 7);
  // Base64 turns three bytes into four characters, so the lengths 0 to 3 cover no data, both kinds
  // of padding and none.
  for (const size_t length : {0, 1, 2, 3, 1000}) {
    data.resize(length);
    // The name holds markup characters and a carriage return. An XML reader turns a bare \r\n into
    // \n, so the writer has to escape the \r for it to come back.
    const PropertyList list{{"type", int64_t(1635085685)},
                            {"name", "<Lead> & \"Bass\"\r\n\t "},
                            {"gain", 0.1},
                            {"on", true},
                            {"data", data},
                            {"list", PropertyArray{int64_t(-1), "", PropertyList{}, PropertyArray{}}},
                            {"a&b", PropertyList{{"deep", false}}}};
    ASSERT_FALSE(writePropertyList(folder / "x", list));
    EXPECT_EQ(readPropertyList(folder / "x"), list);
    EXPECT_EQ(integerOf(list, "type"), 1635085685);
    // A value of another type is answered like a missing key.
    EXPECT_EQ(integerOf(list, "name"), std::nullopt);
    EXPECT_EQ(textOf(list, "none"), std::nullopt);
  }
  // XML 1.0 has no place for the character 1, and 0xff is not UTF-8. Both writes have to fail
  // without touching the old contents.
  const auto before = readFile(folder / "x", 100'000);
  EXPECT_TRUE(writePropertyList(folder / "x", {{"name", "\x01"}}));
  EXPECT_TRUE(writePropertyList(folder / "x", {{"name", "\xff"}}));
  EXPECT_EQ(readFile(folder / "x", 100'000), before);
}

TEST(PropertyList, ReadsWhatOthersWriteAndRefusesTheRest) {
  const ScratchFolder folder;
  const auto parse = [&](const std::string& xml) {
    writeFile(folder / "x", xml);
    return readPropertyList(folder / "x");
  };
  const std::string head = "<?xml version=\"1.0\"?><!DOCTYPE plist PUBLIC \"-//X//Y//EN\" \"http://localhost/x.dtd\">";
  const PropertyList expected{{"a", int64_t(7)}, {"d", PropertyData{1, 2, 3, 4}}, {"r", 2.0}};
  EXPECT_EQ(
      parse(head + "<plist version=\"1.0\">\n<dict> <key>a</key>\n<integer> 7</integer><key>d</key>\n<data>\n\tAQID\n"
                   "\tBA==\n\t</data><key>r</key><real>+2</real></dict></plist>"),
      expected);

  // Well-formed but 100,000 levels deep, so a reader that recursed without limit could run out of
  // stack.
  std::string deep = "<plist>", ends;
  for (int i = 0; i < 100'000; ++i) deep += "<array>", ends += "</array>";
  const std::string refused[] = {
      "",
      "no list",
      "<plist></plist>",
      "<plist><array></array></plist>",
      "<plist><dict><integer>1</integer></dict></plist>",
      "<plist><dict><key>a</key><integer>x</integer></dict></plist>",
      "<plist><dict><key>a</key><what/></dict></plist>",
      "<plist><dict><key>a</key>",
      "<plist><key>a</key></plist>",
      "<plist><dict/><dict/></plist>",
      deep + ends + "</plist>",
      "<!DOCTYPE plist [<!ENTITY a \"aaaaaaaaaa\"><!ENTITY b "
      "\"&a;&a;&a;\">]><plist><dict><key>&b;</key><true/></dict></plist>",
      "<!DOCTYPE plist [<!ENTITY a SYSTEM "
      "\"/etc/passwd\">]><plist><dict><key>a</key><string>&a;</string></dict></plist>",
  };
  // The nested text is about 1.5 million characters long, so a failure shows only its beginning.
  for (const std::string& xml : refused) EXPECT_EQ(parse(xml), std::nullopt) << xml.substr(0, 100);
}

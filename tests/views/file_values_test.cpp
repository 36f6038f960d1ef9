/*
 * Parses short interface texts and checks what becomes of the values in them. Values that cannot
 * be understood must come back as mistakes that name the file, the line and the value, and a valid
 * bound must reach the finished view unrounded. Both tests register the view classes before they
 * parse.
 */
#include <gmock/gmock.h>

#include "platform/ui/interface_file.h"
#include "views/kv_number_box.h"
#include "views/kv_view_classes.h"

TEST(FileValues, OneThatNamesNothingIsReportedWithItsLine) {
  addKVViewClasses();
  // Each pair is a kind of view and one bad value for it. "1,5" is here because a comma is no
  // decimal sign.
  const std::pair<std::string, std::string> cases[] = {{"KVMenuButton", "menu=ClockDvi"},
                                                       {"KVLabel", "font=Nope"},
                                                       {"KVKnob", "font=Nope"},
                                                       {"KVKnob", "main=NoSuchClr"},
                                                       {"KVButton", "tag=seven"},
                                                       {"KVLabel", "align=center"},
                                                       {"KVButton", "on=NoPicture"},
                                                       {"KVLabel", "icon=4"},
                                                       {"KVNumberBox", "max=1,5"},
                                                       {"KVBox", "bg=NoSuchClr"},
                                                       {"KVButton", "hidden=true"},
                                                       {"KVButton", "fix=left"},
                                                       {"row", "gap=wide"}};
  // The view stands on the second line of the text, hence "T.view:2:". Exactly one mistake is
  // allowed per text, and its ending is left open.
  for (const auto& [kind, value] : cases)
    EXPECT_THAT(ui::InterfaceFile::parse("View - 200x200\n  " + kind + " 50x18 " + value, "T.view").mistakes(),
                testing::ElementsAre(testing::StartsWith("T.view:2: '" + value + "' is not ")));
}

// 0.75 has an exact float form, so plain equality will do.
TEST(FileValues, BoundsKeepTheirDecimals) {
  addKVViewClasses();
  auto file = ui::InterfaceFile::parse("KVNumberBox _box 50x18 mode=decimal max=0.75", "T.view");
  EXPECT_THAT(file.mistakes(), testing::IsEmpty());
  EXPECT_EQ(file.out<KVNumberBox>("_box")->maxValue(), 0.75f);
}

/*
 * Checks how knobs find their parameters and how a control takes hold again. A page answers in
 * both directions: from a knob to an item of parameter id and index, and from an item to the knob
 * that shows it. A standard page is filled item by item, while a sectioned one works its items out
 * from the current section. ModuleRemoteInfo holds lists of such pages for knobs and for buttons,
 * and PickUp decides whether a control's position counts.
 */
#include "model/rack/module/page_remote.h"

#include "model/rack/module/module_remote_info.h"
#include "model/remote/pick_up.h"
#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

class PageRemotes : public DomainFixture {};
using Item = PageRemote::Item;

TEST_F(PageRemotes, ShowParametersOnKnobs) {
  StandardPageRemote* page = StandardPageRemote::newPageRemote(mm(), 8);
  // Parameter 11 sits on knobs 0 and 2; asked where it is visible, the page names the first.
  for (const int id : {11, 12, 11}) page->addParam(id, 0);
  EXPECT_EQ(page->getParamInfoForKnobOrButton(1), (Item{12, 0}));
  EXPECT_EQ(page->getParamInfoForKnobOrButton(3).paramId, -1);
  // Knobs 0 to 7 exist. One past the end is answered like an empty knob, with id -1.
  EXPECT_EQ(page->getParamInfoForKnobOrButton(8).paramId, -1);
  EXPECT_EQ(page->paramIsVisible({11, 0}), 0u);
  EXPECT_EQ(page->paramIsVisible({11, 1}), std::nullopt);
}

TEST_F(PageRemotes, ShowAParameterSectionBySection) {
  SectionedPageRemote* page = SectionedPageRemote::newPageRemote(mm(), "Steps", 8, 21, 20);
  // Twenty values on eight knobs take sections of 8, 8 and 4.
  EXPECT_EQ(page->getNumSections(), 3);
  page->setCurrSection(2);
  // Section 2 starts at index 2 * 8 = 16, so knob 5 stands for index 21. Index 24 would open the
  // next section and is not visible.
  EXPECT_EQ(page->getParamInfoForKnobOrButton(5), (Item{21, 21}));
  EXPECT_EQ(page->paramIsVisible({21, 16}), 0u);
  EXPECT_EQ(page->paramIsVisible({21, 24}), std::nullopt);
  // A page without knobs has no sections; the count must not divide by zero.
  EXPECT_EQ(SectionedPageRemote::newPageRemote(mm(), "None", 0, 21, 20)->getNumSections(), 0);
}

TEST_F(PageRemotes, AreCountedByTheirModule) {
  ModuleRemoteInfo* info = ModuleRemoteInfo::make(mm());
  EXPECT_EQ(info->getNumPageRemotes(), 0u);
  EXPECT_EQ(info->getKnobPageRemote(0), nullptr);
  const auto pages = [&](int count) {
    quarlo_base::ArrayList* list = quarlo_base::ArrayList::newArray(mm());
    for (int i = 0; i < count; ++i) list->add(StandardPageRemote::newPageRemote(mm(), 8));
    return list;
  };
  info->knobPages = pages(3);
  info->buttonPages = pages(5);
  // The longer of the two lists counts, not their sum.
  EXPECT_EQ(info->getNumPageRemotes(), 5u);
  // An index past the end gives the last page, here number 2 of 0 to 2.
  EXPECT_EQ(info->getKnobPageRemote(7), info->knobPages->get(2));
  info->setPageButtonState(9, 1);
  info->setPageButtonState(8, 1);
  EXPECT_EQ(info->getPageButtonState(8), 1u);
}

TEST(PickUp, ControlsCountAgainOnceTheyPassTheirValue) {
  PickUp controls;
  EXPECT_TRUE(controls.isLive(1, 0, 0.2f));
  // The last position before the release was 0.2. The positions 0.9 and 0.5 both lie above it and
  // don't count; 0.1 lies on the other side, and from then on a jump to 0.8 counts too.
  controls.release(1, 4, 0);
  EXPECT_FALSE(controls.isLive(1, 0, 0.9f));
  EXPECT_FALSE(controls.isLive(1, 0, 0.5f));
  EXPECT_TRUE(controls.isLive(1, 0, 0.1f));
  EXPECT_TRUE(controls.isLive(1, 0, 0.8f));
}

}  // namespace
}  // namespace quarlo_model

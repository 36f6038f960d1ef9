/*
 * Pins the order and size of the six chord families and looks up one chord by family and place,
 * because a chord that moved within the library would be found under the wrong numbers.
 */
#include "model/rack/libraries/chord_library.h"

#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

class LibrariesTest : public DomainFixture {};

TEST_F(LibrariesTest, ChordsAreFoundByTheirPlaces) {
  const ArrayList* library = createChordLibrary(mm());
  const size_t kSizes[] = {13, 6, 14, 13, 10, 12};
  ASSERT_EQ(library->size(), std::size(kSizes));
  for (size_t i = 0; i < library->size(); ++i) EXPECT_EQ(library->get<ChordFamily>(i)->chords->size(), kSizes[i]);
  const Chord* chord = library->get<ChordFamily>(3)->getChord(11);
  EXPECT_TRUE(chord->displayName->equals("m7b5"));
  EXPECT_EQ(chord->intervals->get<Integer>(3)->getIntValue(), 11);
}

}  // namespace
}  // namespace quarlo_model

/*
 * Checks the table of generator algorithms that is set up for the sequencers: how many a module
 * name has, and the exact steps and arguments of two of them. Each algorithm is flattened to text
 * first, so that one comparison covers the order, the types and the values of its steps.
 */
#include "model/modules/sequencers/generators.h"

#include <cmath>

#include "support/domain_fixture.h"

namespace quarlo_module {
namespace {

class GeneratorLists : public DomainFixture {};

TEST_F(GeneratorLists, EachSequencerHasItsGenerators) {
  const GeneratorLib* library = setupGeneratorLibrary(mm());
  const auto sizeOf = [&](const char* module) { return library->getGeneratorAlgsForModule(module)->size(); };
  EXPECT_EQ(sizeOf("MonoNote"), 11u);
  EXPECT_EQ(sizeOf("DrumSeq"), 11u);
  EXPECT_EQ(sizeOf("PolyNote"), 4u);
  // A name without generators yields null, not an empty list.
  EXPECT_EQ(library->getGeneratorAlgsForModule("GridSeq"), nullptr);

  // Integers are written as they are and other values as rounded hundredths after a point, so .45
  // means 0.45 and .100 means 1.
  const auto written = [](const GeneratorAlg& algorithm) {
    std::string text;
    for (size_t i = 0; i < algorithm.getNumEvoTrans(); ++i) {
      const EvoTrans& step = *algorithm.getEvoTrans(i);
      text += std::to_string(step.transType);
      for (const ParamValue value : *step.args)
        text += value.tag == ParamValue::kInteger ? " " + std::to_string(value.asInt())
                                                  : " ." + std::to_string(int(std::lround(value.asFloat() * 100)));
      text += "; ";
    }
    return text;
  };
  const auto* drums = library->getGeneratorAlgsForModule("DrumSeq");
  EXPECT_EQ(written(*drums->get<GeneratorAlg>(4)),
            "12020 2 8; 12017 361 .45; 12017 362 .45; 12022 21 361 362; "
            "12020 2 8; 12017 363 .25; 12017 364 .25; 12022 21 363 364; "
            "12020 2 8; 12017 365 .15; 12017 366 .15; 12022 21 365 366; ");
  EXPECT_EQ(written(*library->getGeneratorAlgsForModule("MonoNote")->get<GeneratorAlg>(4)),
            "12003 19 6; 12002 238 .50; 12018 3 7; 12017 21 .100; 12017 237 .100; 12021 21; 12021 237; ");
}

}  // namespace
}  // namespace quarlo_module

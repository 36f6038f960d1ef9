// Evolution: transformations that change a module's values by chance, on demand or every few beats.
#include "model/rack/libraries/transformations.h"
#include "model/rack/module/randomize_amounts.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/primitive/param_value_groups.h"

namespace quarlo_model {

namespace {
// The bound applies where a setting is written: setEvolutionProperty drops an index below 0 or
// from 1000 up, so one stray index cannot make a list grow without limit.
constexpr int kMaxEvolveSettings = 1000;  // of a dimension

// Three properties in a row, one for each dimension.
int dimensionOf(unsigned id, unsigned first) {
  // The lower bound is tested before the subtraction, so an id below first cannot wrap around to a
  // large unsigned number. The id first + 2 gives 2; an id outside the row gives -1, which callers
  // test with d >= 0.
  return id >= first && id < first + AutoEvolve::kDimensions ? int(id - first) : -1;
}
}  // namespace

// Slot 0 of args holds the parameter id and slot 1 the value. evolve() passes null, so the setting
// kinds do nothing there, while the randomizing kinds need no arguments. generateNow() passes the
// arguments of its step. A number without a case has no effect.
void StandardModule::performTransformation(int number, ParamValueArray* args) {
  const unsigned id = args ? unsigned(args->get(0).asInt()) : 0;
  switch (number) {
    case kEvoSetParam:
    case kEvoSetParam2:
      if (args) setParamById(id, 0, args->get(1));
      return;
    case kEvoSetAllItems:
    case kEvoSetAllItems2:
      if (args) setAllIndexedParamsById(id, args->get(1));
      return;
    case kEvoRandomizeLittle:
    case kEvoRandomizeSome:
    case kEvoRandomizeMuch:
    case kEvoRandomizeAll:
      // The distance from kEvoRandomizeLittle is the index into kRandomizeAmounts, so these four
      // numbers must stay consecutive and in the order of that table.
      return randomize(kRandomizeAmounts[size_t(number - kEvoRandomizeLittle)]);
  }
}

void StandardModule::setupEvolution() {
  // The first list stands for all of them: once it exists, a further call leaves the settings as
  // they are.
  if (evolveSettings_[0]) return;
  // The lists must exist before the defaults are filled in, because addEvolveSetting drops a pair
  // silently when its dimension has no list.
  for (auto& settings : evolveSettings_) settings = ArrayList::newArray(mm(), 16);
  setupDefaultEvolveSettings();
}

// The probability is a percentage: evolve() multiplies it by 0.01 before comparing.
void StandardModule::addEvolveSetting(int dimension, int transformation, int probability) {
  if (ArrayList* settings = getEvolveSettings(dimension))
    settings->add(ParamValuePair::newPair(mm(), transformation, probability));
}

void StandardModule::evolve(int dimension, unsigned count) {
  if (!randomNumberGenerator_) return error("StdMod: no rand number generator!\n");
  // One draw for the whole call: what is more probable happens whenever the less probable does.
  const float r = randomNumberGenerator_->getRandomValue();
  const Ref<ArrayList> settings = getEvolveSettings(dimension);
  if (!settings) return;
  // With a draw of 0.4, settings of 50 and 80 percent run and one of 30 does not. The draw is not
  // repeated between passes, so a count of 3 applies the same choice three times over. Slots
  // without a pair are skipped.
  for (unsigned n = 0; n < count; ++n)
    for (size_t i = 0; i < settings->size(); ++i)
      if (const auto* setting = settings->get<ParamValuePair>(i); setting && r <= float(setting->value2.asInt() * 0.01))
        performTransformation(setting->value1.asInt(), nullptr);
}

void StandardModule::devolve(int dimension, unsigned count) {
  debug("StdMod.DEvolve, dim: %d count: %u\n", dimension, count);
}

// An offset of 0 or more means that a beat or bar begins within this context. Counting comes
// before autoEvolveCheckFlags, which takes up what has become due.
void StandardModule::autoEvolveCheckCounters(const RenderContext& context) {
  if (autoEvolveEnabled_) autoEvolve_.count(context.newBeatOffset >= 0, context.newBarOffset >= 0);
}

void StandardModule::autoEvolveCheckFlags(const RenderContext& context, unsigned frame) {
  // Evolution happens on the very frame where the beat begins: with an offset of 37 the other
  // frames return here, and with a negative offset no frame matches.
  if (int(frame) != context.newBeatOffset) return;
  for (int d = 0; d < AutoEvolve::kDimensions; ++d)
    if (autoEvolve_.take(d)) evolve(d, 1);
}

// Returns null for an id that is not an evolution property. A dimension without a list, or an
// index without a pair, reads as transformation 0 with the default probability, so reading works
// before setupEvolution too.
Object* StandardModule::getEvolutionProperty(unsigned id, int index) {
  const auto setting = [&](int d) {
    return evolveSettings_[d] ? evolveSettings_[d]->get<ParamValuePair>(size_t(index)) : nullptr;
  };
  if (const int d = dimensionOf(id, kPropEvolveTransformations); d >= 0)
    return Integer::newInteger(mm(), setting(d) ? setting(d)->value1.asInt() : 0);
  if (const int d = dimensionOf(id, kPropEvolveProbabilities); d >= 0)
    return Integer::newInteger(mm(), setting(d) ? setting(d)->value2.asInt() : AutoEvolve::kDefaultProbability);
  // The caller gets a clone, so that changes to it do not reach the list that evolve() reads.
  if (const int d = dimensionOf(id, kPropEvolveSettings); d >= 0)
    return evolveSettings_[d] ? evolveSettings_[d]->clone() : nullptr;
  if (const int d = dimensionOf(id, kPropAutoEvolveAmounts); d >= 0)
    return Integer::newInteger(mm(), autoEvolve_.amounts[size_t(d)]);
  if (id == kPropAutoEvolveEnabled) return Integer::newInteger(mm(), int(autoEvolveEnabled_));
  if (id != kPropSupportedEvoTransformations) return nullptr;
  ParamValueArray* supported = ParamValueArray::newArray(mm(), 128);
  // The 0 comes first as a choice of its own; it is also what a slot without a pair reports as its
  // transformation.
  supported->add(0);
  addSupportedEvoTransformations(supported);
  return supported;
}

// The result tells whether the id belongs here, not whether the value was taken: an index out of
// range or a missing list still returns true.
bool StandardModule::setEvolutionProperty(unsigned id, int index, Object* object) {
  const int value = integerOr(object, 0);
  const int transformation = dimensionOf(id, kPropEvolveTransformations),
            probability = dimensionOf(id, kPropEvolveProbabilities);
  if (transformation >= 0 || probability >= 0) {
    // At most one of the two is a dimension and the other is -1, so the larger is the one meant:
    // -1 and 1 choose list 1.
    ArrayList* settings = evolveSettings_[std::max(transformation, probability)];
    if (!settings || index < 0 || index >= kMaxEvolveSettings) return true;
    const auto* old = settings->get<ParamValuePair>(size_t(index));
    // Transformation and probability arrive as separate properties, so the half not being set is
    // carried over. Setting the probability to 70 in an unused slot gives the pair 0 and 70.
    auto* pair = ParamValuePair::newPair(mm(), old ? ParamValue(old->value1) : ParamValue(0),
                                         old ? ParamValue(old->value2) : ParamValue(AutoEvolve::kDefaultProbability));
    (transformation >= 0 ? pair->value1 : pair->value2) = value;
    settings->set(size_t(index), pair);
    return true;
  }
  if (const int d = dimensionOf(id, kPropAutoEvolveAmounts); d >= 0) {
    autoEvolve_.setAmount(d, value);
    return true;
  }
  if (id != kPropAutoEvolveEnabled) return false;
  const bool wasOff = std::exchange(autoEvolveEnabled_, uint32_t(value)) == 0;
  // The defaults are for a change from 0 to 1 with every amount still zero. A single amount set
  // earlier, for instance from a file, keeps them all as they are.
  if (!wasOff || value != 1 || autoEvolve_.amounts != decltype(autoEvolve_.amounts){}) return true;
  for (int d = 0; d < AutoEvolve::kDimensions; ++d) {  // switched on without any setting: every bar
    autoEvolve_.setAmount(d, AutoEvolve::kEveryBar);
    // Nobody asked for these amounts by property, so they have to be announced for an editor to
    // show them.
    notifyProperty(unsigned(kPropAutoEvolveAmounts + d), Integer::newInteger(mm(), AutoEvolve::kEveryBar));
  }
  return true;
}

}  // namespace quarlo_model

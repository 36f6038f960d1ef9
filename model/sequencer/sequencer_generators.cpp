// Whole patterns at the press of a button, by the algorithms of the engine's library.
#include "model/domain/kalei_domain.h"
#include "model/library/generator_library.h"
#include "model/sequencer/sequencer.h"

namespace quarlo_module {

// Null when the domain is of another type, has no such library, or the module gives no name for
// its generators. Callers have to test the result, since a type without generators is an ordinary
// case.
const ArrayList* Sequencer::generatorAlgs() const {
  const auto* domain = dynamic_cast<const KaleiDomain*>(getDomain());
  const auto* library = domain ? dynamic_cast<GeneratorLib*>(domain->getLibraryByKey(kGeneratorLibrary)) : nullptr;
  return library && generatorModuleName() ? library->getGeneratorAlgsForModule(generatorModuleName()) : nullptr;
}

// The one with the name that the file or the editor gave, else the one that was chosen last; -1: none.
int Sequencer::generatorAlgIndex() {
  const ArrayList* algorithms = generatorAlgs();
  if (!algorithms || algorithms->isEmpty()) return -1;
  const auto* name = dynamic_cast<String*>(StandardModule::getProperty(kPropGeneratorAlgName, 0, nullptr));
  // Runs from the last algorithm to the first: with three it tries 2, 1 and 0, so of two with
  // equal names the later one wins. Without a name the loop doesn't start, and the result is 0, as
  // for a name that matches none.
  for (size_t i = algorithms->size(); name && i-- > 0;)
    if (algorithms->get<GeneratorAlg>(i)->name->equals(name)) return int(i);
  return 0;
}

void Sequencer::generateNow() {
  const int index = generatorAlgIndex();
  if (index < 0) return;
  // Held by a Ref while its transformations change the module.
  const Ref<GeneratorAlg> algorithm = generatorAlgs()->get<GeneratorAlg>(size_t(index));
  debug("StdMod.generateNow, alg: %p\n", static_cast<void*>(algorithm.get()));
  withoutSelection([&] {
    for (size_t i = 0; i < algorithm->getNumEvoTrans(); ++i) {
      const EvoTrans& step = *algorithm->getEvoTrans(i);
      // Each repeat draws anew: with 4 repeats and a probability of 0.5, anything from none to
      // four of them can run.
      for (unsigned n = 0; n < step.numRepeats; ++n)
        if (random() <= step.probability) performTransformation(int(step.transType), step.args);
    }
  });
}

Object* Sequencer::getProperty(unsigned propertyId, int index, Object* arg) {
  const ArrayList* algorithms = generatorAlgs();
  // An index of 0 can therefore also mean that there are no algorithms; kGeneratorSupportedAlgs
  // tells the two apart.
  if (propertyId == kGeneratorAlgIndex) return Integer::newInteger(mm(), std::max(0, generatorAlgIndex()));
  if (propertyId != kGeneratorSupportedAlgs) return StandardModule::getProperty(propertyId, index, arg);
  if (!algorithms) return nullptr;
  ArrayList* names = ArrayList::newArray(mm(), algorithms->size());
  // Copies of the names, so the caller's list shares no strings with the library.
  for (size_t i = 0; i < algorithms->size(); ++i) names->add(algorithms->get<GeneratorAlg>(i)->name->clone());
  return names;
}

void Sequencer::setProperty(unsigned propertyId, int index, Object* value, Object* arg) {
  if (propertyId != kGeneratorAlgIndex) return StandardModule::setProperty(propertyId, index, value, arg);
  const auto* number = dynamic_cast<Integer*>(value);
  const ArrayList* algorithms = generatorAlgs();
  const auto* algorithm = number && algorithms && number->getIntValue() >= 0
                              ? algorithms->get<GeneratorAlg>(size_t(number->getIntValue()))
                              : nullptr;
  // Stores the name and not the index, so the choice still holds when the library's order changes.
  // generatorAlgIndex() turns it back into an index.
  if (algorithm) StandardModule::setProperty(kPropGeneratorAlgName, 0, algorithm->name->clone(), nullptr);
}

}  // namespace quarlo_module

#pragma once
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/base/string.h"
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_model {

// One step of a pattern generator: tries to transform a module's pattern, with a probability each time. What a type
// means, its module knows (StandardModule::performTransformation).
class EvoTrans : public Class<EvoTrans, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("evot"), "EvoTrans", "EvoTrans"};
  static EvoTrans* newEvoTrans(MemoryManager* mm, unsigned type, float probability, unsigned numRepeats) {
    EvoTrans* step = make(mm);
    step->transType = type;
    step->probability = probability;
    step->numRepeats = numRepeats;
    return step;
  }
  void fields(Fields& f) override {
    f.segment();
    f.u32(transType);
    f.f32(probability);
    f.ref(args);
    f.u32(numRepeats);
    if (f.reading() && !args) initSelf();
  }
  Object* clone() override { return copy(); }

  uint32_t transType = 0;
  float probability = 1;
  uint32_t numRepeats = 1;
  Ref<ParamValueArray> args;

 protected:
  void initSelf() override { args = ParamValueArray::newArray(mm(), 4); }
};

// A named way to generate a pattern: steps in their order.
class GeneratorAlg : public Class<GeneratorAlg, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("galg"), "GeneratorAlg", "GeneratorAlg"};
  static GeneratorAlg* newGeneratorAlg(MemoryManager* mm, std::string_view name, std::string_view author) {
    GeneratorAlg* algorithm = make(mm);
    algorithm->name = String::newFromCString(mm, name);
    algorithm->author = String::newFromCString(mm, author);
    return algorithm;
  }
  void fields(Fields& f) override {
    f.segment();
    f.ref(name);
    f.ref(author);
    f.u32(flags);
    f.ref(steps);
    if (f.reading() && !steps) initSelf();
  }
  Object* clone() override { return copy(); }
  void addEvoTrans(EvoTrans* step) { steps->add(step); }
  EvoTrans* getEvoTrans(size_t index) const { return steps->get<EvoTrans>(index); }
  size_t getNumEvoTrans() const { return steps->size(); }

  Ref<String> name, author;
  uint32_t flags = 0;
  Ref<ArrayList> steps;

 protected:
  void initSelf() override { steps = ArrayList::newArray(mm(), 16); }
};

// The base of what a domain keeps under a library key.
class Library : public Class<Library, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("lib "), "Library", "Library"};
  void fields(Fields& f) override { f.segment(); }
};

// The algorithms for each module type that generates patterns, by the name that the type gives.
class GeneratorLib : public Class<GeneratorLib, Library> {
 public:
  static constexpr ClassInfo kClass{typeCode("glib"), "GeneratorLib", "GeneratorLib"};
  static GeneratorLib* newGeneratorLib(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override {
    Library::fields(f);
    f.segment();
    f.ref(algsByModule_);
    if (f.reading() && !algsByModule_) initSelf();
  }
  Object* clone() override { return copy(); }
  void addGeneratorAlgsForModule(std::string_view module, ArrayList* algorithms) {
    algsByModule_->put(String::newFromCString(mm(), module), algorithms);
  }
  ArrayList* getGeneratorAlgsForModule(std::string_view module) const {  // null: there are none
    return algsByModule_->get<ArrayList>(module);
  }

 protected:
  void initSelf() override { algsByModule_ = HashMap::newHashMap(mm()); }

 private:
  Ref<HashMap> algsByModule_;
};

}  // namespace quarlo_model

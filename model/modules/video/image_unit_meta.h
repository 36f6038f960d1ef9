/*
 * Pairs two strings, filterName and refString, in one model object, whose factory makes the object
 * and both strings with the same memory manager.
 */
#pragma once
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"

namespace quarlo_model {

// Names an image filter, and the module type that is made of it.
class ImageUnitMeta : public Class<ImageUnitMeta, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("ium "), "ImageUnitMeta", "ImageUnitMeta"};
  static ImageUnitMeta* newImageUnitMeta(MemoryManager* mm, std::string_view filterName, std::string_view refString) {
    ImageUnitMeta* unit = make(mm);
    unit->filterName = String::newFromCString(mm, filterName);
    unit->refString = String::newFromCString(mm, refString);
    return unit;
  }
  // Hands both references to the visitor; a reference added to the class needs its own line here.
  void fields(Fields& f) override {
    f.segment();
    f.ref(filterName);
    f.ref(refString);
  }
  Object* clone() override { return copy(); }

  Ref<String> filterName, refString;
};

}  // namespace quarlo_model

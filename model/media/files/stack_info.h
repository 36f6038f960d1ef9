#pragma once
#include "model/music/units.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/string.h"

namespace quarlo_model {

// What the library shows of a stack without loading it: written into a stack's file before the stack.
class StackInfo : public quarlo_base::Class<StackInfo, quarlo_base::Object> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("stki"), "StackInfo", "PrmMeta"};
  static StackInfo* newStackInfo(quarlo_base::MemoryManager* mm) { return make(mm); }
  void fields(quarlo_base::Fields& f) override {
    f.segment();
    f.ref(stackName);
    f.ref(authorName);
    f.ref(description);
    f.ref(tags);
    f.f32(origBpm, music::kDefaultTempo);
    f.ref(url);
  }
  quarlo_base::Object* clone() override {  // the name alone
    StackInfo* info = make(mm());
    if (stackName) info->stackName = cloneOf(stackName);
    return info;
  }

  quarlo_base::Ref<quarlo_base::String> stackName, authorName, description, url;
  quarlo_base::Ref<quarlo_base::ArrayList> tags;
  float origBpm = 0;  // the tempo it was made at
};

}  // namespace quarlo_model

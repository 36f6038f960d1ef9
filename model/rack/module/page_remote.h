#pragma once
#include <optional>
#include <vector>

#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"

namespace quarlo_model {

// What the knobs, or the buttons, of a controller stand for while it shows one page of a module.
class PageRemote : public Class<PageRemote, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("pger"), "PageRemote", "PageRemote"};
  struct Item {  // of a parameter
    int paramId = -1;
    unsigned element = 0;
    bool operator==(const Item&) const = default;
  };
  void fields(Fields& f) override { f.own(name); }
  Object* clone() override { return nullptr; }

  virtual Item getParamInfoForKnobOrButton(unsigned knob) const { return {}; }
  virtual std::optional<unsigned> paramIsVisible(Item) const { return {}; }  // on which knob

  // For pages that show a long parameter a section at a time.
  virtual bool isSectioned() const { return false; }
  virtual int getNumSections() const { return -1; }
  virtual int getCurrSection() const { return -1; }
  virtual void setCurrSection(unsigned section) {}

  Ref<String> name;
  unsigned pageSize = 0;  // knobs
};

class StandardPageRemote : public Class<StandardPageRemote, PageRemote> {
 public:
  static constexpr ClassInfo kClass{typeCode("spgr"), "StandardPageRemote", "StdPageRemote"};
  static StandardPageRemote* newPageRemote(MemoryManager*, unsigned pageSize);
  static StandardPageRemote* newPageRemote(MemoryManager*, const char* name, std::initializer_list<int> paramIds);
  void addParam(int paramId, unsigned element) { items_.push_back({paramId, element}); }
  void fillToEnd(unsigned knobs) { items_.resize(std::max<size_t>(items_.size(), knobs)); }  // with no parameter
  size_t getNumParams() const { return items_.size(); }

  Item getParamInfoForKnobOrButton(unsigned knob) const override {
    return knob < items_.size() ? items_[knob] : Item();
  }
  std::optional<unsigned> paramIsVisible(Item) const override;

 private:
  std::vector<Item, PoolAllocator<Item>> items_;  // by knob
};

// A window over the elements of one parameter, such as the steps of a sequencer.
class SectionedPageRemote : public Class<SectionedPageRemote, PageRemote> {
 public:
  static constexpr ClassInfo kClass{typeCode("sspg"), "SectionedPageRemote", "SectPageRemote"};
  static SectionedPageRemote* newPageRemote(MemoryManager*, const char* name, unsigned pageSize, int paramId,
                                            unsigned numElements);

  Item getParamInfoForKnobOrButton(unsigned knob) const override;
  std::optional<unsigned> paramIsVisible(Item) const override;
  bool isSectioned() const override { return true; }
  int getNumSections() const override { return pageSize ? int((numElements_ + pageSize - 1) / pageSize) : 0; }
  int getCurrSection() const override { return int(currSection_); }
  void setCurrSection(unsigned section) override { currSection_ = section; }

 private:
  unsigned currSection_ = 0, numElements_ = 0;
  int paramId_ = -1;
};

}  // namespace quarlo_model

#pragma once
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/domain.h"

namespace quarlo_model {

// For a module type whose pads, faders or buttons the musician can name: class FaderBox : public NamedItems<ModuleType<
// FaderBox>, 8>. The names are the type's whole part in a file.
template <class Type, unsigned kCount>
class NamedItems : public Type {
 public:
  void fields(Fields& f) override {
    Type::fields(f);
    f.segment();
    f.ref(names_);
  }
  void subObjects(Fields& f) override {
    Type::subObjects(f);
    f.ref(names_);
  }
  void copyFrom(Object* source) override {
    Type::copyFrom(source);
    for (unsigned item = 0; item < kCount; ++item) setItemName(item, as<NamedItems>(source)->itemName(item));
  }

  String* itemName(unsigned item) const { return names_ ? names_->get<String>(item) : nullptr; }  // null: it has none
  void setItemName(unsigned item, String* name) {
    if (item >= kCount) return;
    if (!names_) names_ = ArrayList::newArray(this->mm(), kCount);
    names_->set(item, name ? String::newFromCString(this->mm(), name->view()) : nullptr);
  }

  Object* getProperty(unsigned id, int index, Object* arg) override {
    if (id != kPropItemName) return Type::getProperty(id, index, arg);
    const unsigned item = itemOf(index, arg);
    return item < kCount ? cloneOf(itemName(item)) : nullptr;
  }
  void setProperty(unsigned id, int index, Object* value, Object* arg) override {
    if (id != kPropItemName) return Type::setProperty(id, index, value, arg);
    setItemName(itemOf(index, arg), dynamic_cast<String*>(value));
  }
  void olh_addAllPropertiesForUi(Domain* domain, entityId ui, ArrayList* messages) override {
    Type::olh_addAllPropertiesForUi(domain, ui, messages);
    MemoryManager* mm = domain->getMemoryManager();
    for (unsigned item = 0; item < kCount; ++item)
      if (const String* name = itemName(item))
        messages->add(this->olh_makePropertyChangedMsg(domain, ui, kPropItemName, Integer::newInteger(mm, int(item)),
                                                       String::newFromCString(mm, name->view())));
  }

 protected:
  void initSelf() override {
    Type::initSelf();
    setItemName(kCount - 1, nullptr);
  }
  static unsigned itemOf(int index, Object* arg) { return unsigned(integerOr(arg, index)); }

 private:
  Ref<ArrayList> names_;  // a damaged file may bring none, a short one, or one of other things
};

}  // namespace quarlo_model

/*
 * Keeps parameter values in two lists of equal layout, current_ and saved_, where the offset in
 * the parameter's description is the index. Calls by id go through offsetFor() and then act on
 * that offset. Reading fills loaded_ with entries by id, and fileWasLoaded() later moves them into
 * the two lists, so it has to run before values can be reached. While an edit is open, setters by
 * id hand the old values to its undo record before they write, and endEdit() compares them with
 * the new ones.
 */
#include "model/rack/module/preset.h"

#include <algorithm>

#include "model/rack/module/standard_module.h"
#include "model/runtime/base/entity.h"
#include "model/runtime/events/module_ids.h"

namespace quarlo_model {

namespace {
constexpr int kLastModuleId = INT16_MAX;  // that a cable can name
constexpr unsigned kBytesInEntry = 28;    // of a file: an id and two values
}  // namespace

// A list stands in files as a reference to its array in place of a value.
void Preset::slot(Fields& f, Slot& slot) {
  // Outside streaming only the reference to the list is walked, not the plain value.
  if (!f.streaming()) return f.ref(slot.items);
  if (!f.reading()) {
    // The own value of a list slot is not written. After loading it is the initial value again,
    // from reInitWithModuleMeta().
    ParamValue value = slot.items ? ParamValue(slot.items.get()) : quarlo_base::currentValue(slot.value);
    return f.value(value);
  }
  HeldValue value;
  f.value(value);
  // Cleared first, so an object that is no ParamValueArray leaves an empty slot with the default
  // value.
  slot = {};
  if (value.tag == ParamValue::kObject) {
    slot.items = dynamic_cast<ParamValueArray*>(value.object);
  } else {
    slot.value = value;
  }
}

void Preset::fields(Fields& f) {
  f.segment();
  f.text(refString_);
  if (f.isArrival()) return f.ref(rtaTracks_);  // in a large project the lists would cost the engine several blocks
  if (f.reading()) {
    loaded_.resize(f.count(0, kBytesInEntry));
  } else if (current_.empty()) {
    f.count(loaded_.size(), kBytesInEntry);
  } else {
    f.count(current_.size(), kBytesInEntry);
    for (unsigned offset = 0; offset < current_.size(); ++offset) {
      // The file gets the id and not the offset, because fileWasLoaded() finds the place by id. So
      // offsets may differ between the build that wrote and the one that reads.
      const ParamMeta* meta = moduleMeta_ && f.streaming() ? moduleMeta_->getParamMetaByOffset(offset) : nullptr;
      uint32_t paramId = meta ? meta->paramId : 0;
      f.u32(paramId);
      slot(f, current_[offset]);
      slot(f, saved_[offset]);
    }
  }
  // When reading, this fills the entries sized above; when writing a preset that was never laid
  // out, it puts them back. fileWasLoaded() empties loaded_ once it has laid out the values, so
  // nothing is then written here.
  for (Loaded& entry : loaded_) {
    f.u32(entry.paramId);
    slot(f, entry.current);
    slot(f, entry.saved);
  }
  f.requiredSoFar();
  f.ref(rtaTracks_);
}

// Takes loaded_ along too, so a preset of an unknown type loses nothing. Undo records and an open
// edit stay with the original.
Object* Preset::clone() {
  Preset* clone = make(mm());
  clone->refString_ = cloneOf(refString_);
  clone->moduleMeta_ = moduleMeta_;
  clone->copyValuesFrom(this);
  clone->loaded_.resize(loaded_.size());
  for (size_t i = 0; i < loaded_.size(); ++i) {
    clone->loaded_[i].paramId = loaded_[i].paramId;
    copyValue(loaded_[i].current, clone->loaded_[i].current);
    copyValue(loaded_[i].saved, clone->loaded_[i].saved);
  }
  return clone;
}

void Preset::reInitWithModuleMeta(const ModuleMeta* meta) {
  moduleMeta_ = meta;
  refString_ = meta->getRefString() ? String::newFromCString(mm(), meta->getRefString()->view()) : nullptr;
  current_.assign(meta->getNumPresetParams(), {});
  saved_.assign(meta->getNumPresetParams(), {});
  for (const ParamMeta* param : meta->paramMetas()) {
    // Parameters that are not in presets have no slot. All other offsets must be below
    // getNumPresetParams(), since they index the lists unchecked.
    if (param->offset < 0) continue;
    Slot &current = current_[size_t(param->offset)], &saved = saved_[size_t(param->offset)];
    // Lists need this value as well: it is what reads past their end give and what fills added
    // items.
    current.value = saved.value = param->initialValue;
    if (!param->isIndexed()) continue;
    // Each slot gets an array of its own, or a write to the current items would change the saved
    // ones.
    for (Slot* slot : {&current, &saved}) {
      slot->items = ParamValueArray::newArray(mm(), param->numIndexedItems);
      if (!param->has(kPfStartsEmpty))
        for (uint32_t i = 0; i < param->numIndexedItems; ++i) slot->items->add(param->initialValue);
    }
  }
}

void Preset::fileWasLoaded(const ModuleMeta* meta) {
  if (!meta) return error("Preset.fileWasLoaded, MOD META IS NULL!\n");
  if (meta->getNumPresetParams() == 0) return;  // an unknown type: what the file had stays
  if (!current_.empty()) {  // laid out before, perhaps for another description: its values count as the file's
    // Has to come before the new layout, which replaces both the description and the lists. These
    // entries go behind those already in loaded_, and where two have the same id the later one is
    // applied last.
    for (unsigned offset = 0; moduleMeta_ && offset < current_.size(); ++offset)
      if (const ParamMeta* param = moduleMeta_->getParamMetaByOffset(offset))
        loaded_.push_back({param->paramId, current_[offset], saved_[offset]});
  }
  reInitWithModuleMeta(meta);
  // Taken out of the member, so that from now on fields() writes only the laid out values.
  const List<Loaded> loaded = std::exchange(loaded_, {});
  // The new layout decides the form. A file's list 5, 7 for what is now a single value gives 5,
  // and an empty list leaves the initial value. A file's single value for what is now a list
  // changes nothing.
  const auto take = [](const Slot& from, Slot& to) {
    if (from.items && !to.items) {
      if (from.items->size()) to.value = from.items->get(0);  // a list in older files: its first item counted
    } else if (!to.items) {
      to.value = from.value;
    } else if (from.items) {
      // The array is taken over as it is, even if its length differs from numIndexedItems.
      to.items = from.items;
    }
  };
  for (const Loaded& entry : loaded) {
    const ParamMeta* param = meta->getParamMetaForParamId(entry.paramId);
    // An id that is gone or has no offset gets a second try under the id that replaced it. If that
    // has no slot either, the entry is dropped.
    if (!param || param->offset < 0)
      param = meta->getParamMetaForParamId(unsigned(meta->getDeprecatedParamMapForParam(int(entry.paramId))));
    if (!param || param->offset < 0) continue;
    take(entry.current, current_[size_t(param->offset)]);
    take(entry.saved, saved_[size_t(param->offset)]);
  }
}

ParamValue Preset::getIndexedParamByOffset(unsigned offset, unsigned index) const {
  if (offset >= current_.size()) return ParamValue();
  if (!current_[offset].items) {
    error("Preset, illegal fetch of indexed param, paramOffset: %u\n", offset);
    return ParamValue();
  }
  const ParamValueArray& items = *current_[offset].items;
  return index < items.size() ? items.get(index) : current_[offset].value;  // the slot's own value is the initial one
}

// The items that a write past the end skips stay what they read as.
void Preset::setIndexedParamByOffset(unsigned offset, unsigned index, ParamValue value) {
  ParamValueArray* items = getParamValueArrayByOffset(offset);
  if (!items) return;
  const size_t oldSize = items->size();
  items->set(index, value);
  // With 2 items and a write at 5 that makes the list 6 long, items 2, 3 and 4 are filled. The
  // last is the one just written, so the loop stops before it.
  for (size_t skipped = oldSize; skipped + 1 < items->size(); ++skipped) items->set(skipped, current_[offset].value);
}

unsigned Preset::offsetFor(unsigned paramId, const char* who) const {
  const ParamMeta* param = moduleMeta_ ? moduleMeta_->getParamMetaForParamId(paramId) : nullptr;
  // An offset of -1 becomes the largest unsigned number and fails this test too. Such a parameter
  // gives ~0 without a warning, which is for unknown ids other than kBypass.
  if (param && unsigned(param->offset) < current_.size()) return unsigned(param->offset);
  if (!param && paramId != StandardModule::kBypass) warn("Preset.%s, invalid param ID: %u\n", who, paramId);
  return ~0u;
}

ParamValue Preset::getParamById(unsigned paramId) const {
  const unsigned offset = offsetFor(paramId, "getParamById");
  // A list is only reported; the result is then the slot's own value, the initial one. An offset
  // of ~0 passes through both calls by offset, which check it.
  if (getParamValueArrayByOffset(offset)) error("Preset, illegal fetch of non-indexed param, paramId: %u\n", paramId);
  return getParamByOffset(offset);
}

ParamValue Preset::getParamById(unsigned paramId, unsigned index) const {
  const unsigned offset = offsetFor(paramId, "getParamById");
  if (offset == ~0u) return ParamValue();
  // For a single value the index is ignored.
  return current_[offset].items ? getIndexedParamByOffset(offset, index) : current_[offset].value;
}

void Preset::setParamById(unsigned paramId, unsigned index, ParamValue value) {
  const unsigned offset = offsetFor(paramId, "setParamById");
  if (offset == ~0u) return;
  // Has to come before the write, while the old value is still there. The sum is made in size_t,
  // so that the largest index doesn't wrap to 0.
  if (edit_) keepForEdit(offset, index, size_t(index) + 1);
  current_[offset].items ? setIndexedParamByOffset(offset, index, value) : setParamByOffset(offset, value);
}

void Preset::setAllIndexedParamsById(unsigned paramId, ParamValue value) {
  ParamValueArray* items = getParamValueArrayById(paramId);
  if (items && edit_) keepForEdit(offsetFor(paramId, "setAllIndexedParamsById"), 0, items->size());
  if (items)
    for (size_t i = 0; i < items->size(); ++i) items->set(i, value);
}

ParamValueArray* Preset::getParamValueArrayById(unsigned paramId) const {
  const unsigned offset = offsetFor(paramId, "getParamValueArrayById");
  if (ParamValueArray* items = getParamValueArrayByOffset(offset)) return items;
  // An unknown id gets no error here, because offsetFor() has already dealt with it.
  if (offset != ~0u) {
    error("Preset, illegal fetch of paramValueArray, paramId: %u\n", paramId);
  } else if (const ParamMeta* param = moduleMeta_ ? moduleMeta_->getParamMetaForParamId(paramId) : nullptr) {
    error("Preset, illegal fetch of paramValueArray, paramId: %u, bad offset: %d\n", paramId, param->offset);
  }
  return nullptr;
}

unsigned Preset::getNumItems(unsigned paramId) const {
  const unsigned offset = offsetFor(paramId, "getNumItems");
  if (offset == ~0u) return 0;
  return current_[offset].items ? unsigned(current_[offset].items->size()) : 1;
}

void Preset::removeIndexedParamValueForId(unsigned paramId, unsigned index) {
  if (ParamValueArray* items = getParamValueArrayById(paramId)) items->removeItemAt(index);
}

void Preset::removeAllParamValuesForId(unsigned paramId) {
  if (ParamValueArray* items = getParamValueArrayById(paramId)) items->clear();
}

void Preset::setNumItems(unsigned paramId, unsigned count) {
  ParamValueArray* items = getParamValueArrayById(paramId);
  if (!items || items->size() == count) return;
  const unsigned offset = offsetFor(paramId, "setNumItems");
  // From 16 items to 12 the range is 12 to 16, those about to be cut. When the list grows, the
  // start lies past the end, as there is no old item to keep.
  if (edit_) keepForEdit(offset, count, items->size());
  while (items->size() > count) items->removeItemAt(items->size() - 1);
  while (items->size() < count) items->add(current_[offset].value);
}

// Undo ----------------------------------------------------------------------------------------------------------------

std::span<const ParamValue> Preset::valuesAt(unsigned offset) const {
  // The span points into the slot or its array, so it must not be used after the list changes.
  const Slot& slot = current_[offset];
  return slot.items ? std::span(slot.items->begin(), slot.items->end()) : std::span(&slot.value, 1);
}

// Cables have steps of their own; orders, what the module reports and whether it plays are no settings.
void Preset::keepForEdit(unsigned offset, size_t from, size_t to) {
  // The offset comes from offsetFor(), which finds one only with a description, so moduleMeta_ is
  // set here.
  const ParamMeta* param = moduleMeta_->getParamMetaByOffset(offset);
  if (param && param->type != kPortRefListParam && !(param->flags & (kPfStatus | kPfAction | kPfRunState)))
    edit_->keep(param->paramId, valuesAt(offset), from, to);
}

// What has its old value again was not changed: undo leaves it to whoever changes it next.
void Preset::endEdit() {
  // Needs a beginEdit() before it. From here on, writes are no longer kept.
  UndoRecord& edit = *std::exchange(edit_, nullptr);
  for (UndoRecord::Param& param : edit.params) {
    // The ids were kept during this edit, so they still have offsets, provided the layout has not
    // changed since beginEdit(); valuesAt() doesn't check.
    const std::span<const ParamValue> now = valuesAt(offsetFor(param.paramId, "endEdit"));
    const std::span<UndoRecord::Number> before = edit.numbersOf(param);
    param.countAfter = uint32_t(now.size());
    // An item set from 5 to 7 and back to 5 loses its mark. Items past the shorter of the two
    // lengths keep theirs, since they were cut or added.
    for (size_t i = 0; i < std::min(before.size(), now.size()); ++i)
      before[i].changed = before[i].changed && before[i].value() != now[i];
  }
}

UndoRecord& Preset::editFor(int64_t step) {
  if (UndoRecord* known = editOf(step)) return *known;
  // The map is sorted by step number, so the lowest one goes. References to the other records stay
  // valid, as a std::map doesn't move its elements.
  if (edits_.size() == UndoRecord::kMostSteps) edits_.erase(edits_.begin());
  return edits_[step];
}

UndoRecord* Preset::editOf(int64_t step) {
  const auto found = edits_.find(step);
  return found == edits_.end() ? nullptr : &found->second;
}

// As it is right now: the module may be rendering.
void Preset::copyValue(const Slot& from, Slot& to) {
  to.value = quarlo_base::currentValue(from.value);
  // A clone and not a shared array, or edits of the current list would show in the saved one.
  to.items = cloneOf(from.items);
}

void Preset::copyValues(const List<Slot>& from, List<Slot>& to) {
  to.resize(from.size());
  for (size_t i = 0; i < from.size(); ++i) copyValue(from[i], to[i]);
}

void Preset::copyValuesFrom(const Preset* other) {
  // Values are copied by offset and the description is not, so both presets must be laid out for
  // the same module type.
  copyValues(other->saved_, saved_);
  copyValues(other->current_, current_);
  rtaTracks_ = cloneOf(other->rtaTracks_);
}

void Preset::remapEids(unsigned domainId, unsigned oldScope, const HashMap* map) {
  if (!moduleMeta_) return;
  const auto newModuleId = [&](int oldId) {  // 0: there is no copy of it
    const entityId old{uint16_t(domainId), uint16_t(oldScope), kModuleEntity, uint16_t(oldId)};
    const auto* copy = map->get<EntityRef>(old);
    if (!copy) error("Preset, no mapping for old eid: %u.%u.%u.%u\n", old.domain, old.scope, old.type, old.id);
    return copy ? int(copy->getEntityId().id) : 0;
  };
  const auto isModuleId = [](int id) { return id >= 1 && id <= kLastModuleId; };

  // The saved values are mapped too, or revertValues() would bring back ids of the old modules.
  for (List<Slot>* slots : {&current_, &saved_}) {
    for (unsigned offset = 0; offset < slots->size(); ++offset) {
      const ParamMeta* param = moduleMeta_->getParamMetaByOffset(offset);
      Slot& slot = (*slots)[offset];
      const bool portRefs = param->type == kPortRefListParam;
      if (!portRefs && param->paramId != kModuleIdParam) continue;
      if (!slot.items) {
        if (portRefs) continue;
        // A single id that is out of range or has no copy becomes 0.
        slot.value = isModuleId(slot.value.asInt()) ? newModuleId(slot.value.asInt()) : 0;
        continue;
      }
      for (size_t i = 0; i < slot.items->size(); ++i) {
        ParamValue item = slot.items->get(i);
        const int oldId = portRefs                   ? (item.moduleId > 0 ? item.moduleId : 0)
                          : isModuleId(item.asInt()) ? item.asInt()
                                                     : 0;
        const int newId = oldId ? newModuleId(oldId) : 0;
        // Unlike a single value, a list item without a new id stays as it is.
        if (!newId) continue;
        if (portRefs) {
          // Only the module in the reference changes: if module 12 was copied to 40, a cable to 12
          // now names 40 and the rest of the item is kept.
          item.moduleId = int16_t(newId);
        } else {
          item = newId;
        }
        slot.items->set(i, item);
      }
    }
  }
}

}  // namespace quarlo_model

/*
 * Maps the knobs or buttons of a controller's page to parameters and back. A standard page lists
 * its items one by one, while a sectioned page is a window on the elements of a single parameter,
 * moved by its current section.
 */
#include "model/rack/module/page_remote.h"

#include <algorithm>

namespace quarlo_model {

StandardPageRemote* StandardPageRemote::newPageRemote(MemoryManager* mm, unsigned pageSize) {
  StandardPageRemote* page = make(mm);
  page->pageSize = pageSize;
  page->items_.reserve(pageSize);
  return page;
}

StandardPageRemote* StandardPageRemote::newPageRemote(MemoryManager* mm, const char* name,
                                                      std::initializer_list<int> paramIds) {
  // The page is as large as the list of ids, and each id stands for element 0.
  StandardPageRemote* page = newPageRemote(mm, unsigned(paramIds.size()));
  page->name = String::newFromCString(mm, name);
  for (const int id : paramIds) page->addParam(id, 0);
  return page;
}

std::optional<unsigned> StandardPageRemote::paramIsVisible(Item item) const {
  // Items beyond the page size have no knob and count as not visible; a page that isn't full ends
  // with its last item.
  const auto end = items_.begin() + ptrdiff_t(std::min<size_t>(pageSize, items_.size()));
  const auto found = std::find(items_.begin(), end, item);
  if (found == end) return {};
  return unsigned(found - items_.begin());
}

SectionedPageRemote* SectionedPageRemote::newPageRemote(MemoryManager* mm, const char* name, unsigned pageSize,
                                                        int paramId, unsigned numElements) {
  SectionedPageRemote* page = make(mm);
  page->name = String::newFromCString(mm, name);
  page->pageSize = pageSize;
  page->paramId_ = paramId;
  page->numElements_ = numElements;
  return page;
}

PageRemote::Item SectionedPageRemote::getParamInfoForKnobOrButton(unsigned knob) const {
  if (knob >= numElements_) return {};
  // With 8 knobs and section 2, knob 3 is element 8 * 2 + 3 = 19.
  return {paramId_, pageSize * currSection_ + knob};
}

std::optional<unsigned> SectionedPageRemote::paramIsVisible(Item item) const {
  const unsigned first = pageSize * currSection_;
  // The test against first comes before the subtraction, which would wrap around for smaller
  // unsigned elements. With 8 knobs and section 2, elements 16 to 23 are visible, and 19 answers
  // knob 3.
  if (item.paramId != paramId_ || item.element < first || item.element - first >= pageSize) return {};
  return item.element - first;
}

}  // namespace quarlo_model

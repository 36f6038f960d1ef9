/*
 * Holds one process-wide pointer without owning it: what use() gets must outlive its users. While
 * it is null, current() answers with a plain ImageFilters.
 */
#include "platform/image_filters.h"

#include <atomic>

namespace platform {

namespace {
std::atomic<const ImageFilters*> filtersInUse{nullptr};
}

const ImageFilters& ImageFilters::current() {
  static const ImageFilters none;
  const ImageFilters* filters = filtersInUse;
  return filters ? *filters : none;
}

void ImageFilters::use(const ImageFilters* filters) { filtersInUse = filters; }

}  // namespace platform

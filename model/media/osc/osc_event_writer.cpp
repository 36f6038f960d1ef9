/*
 * Writes an event's address, type text and argument one after another into a fixed buffer, each
 * padded to four bytes. Each call starts again at the front, so the span from getBuffer must be
 * used before the next event is written.
 */
#include "model/media/osc/osc_event_writer.h"

#include <algorithm>

namespace quarlo_event {

bool OscEventWriter::writeEvent(const OscEvent& event) {
  size_ = 0;
  fits_ = true;
  if (event.getArgFormat() == 0) {
    event.error("OscEventWriter.writeEvent, NO ARG FORMAT!\n");
    return false;
  }
  writeString(event.getAddress() ? event.getAddress()->view() : "");
  if (event.getArgFormat() == OscEvent::kOneNumber) {
    writeString(",f");
    writeFloat32(event.getNumericArgument1());
  } else if (const auto* text = dynamic_cast<const String*>(event.getArgument(0));
             text && event.getArgFormat() == OscEvent::kText) {
    writeString(",s");
    writeString(text->view());
  }
  if (!fits_) event.error("OscEventWriter.writeEvent, event is too long\n");
  return fits_;
}

void OscEventWriter::writeString(std::string_view text) {
  const size_t padded = (text.size() / 4 + 1) * 4;
  // Once a part doesn't fit, fits_ stays false and later parts are skipped, so none lands in the
  // wrong place.
  if (!(fits_ = fits_ && padded <= buffer_.size() - size_)) return;
  const auto end = std::copy(text.begin(), text.end(), buffer_.begin() + ptrdiff_t(size_));
  size_ += padded;
  // The buffer still has bytes of earlier events, so the end mark and padding must be written as
  // zeros.
  std::fill(end, buffer_.begin() + ptrdiff_t(size_), 0);
}

void OscEventWriter::writeFloat32(float value) {
  if (!(fits_ = fits_ && buffer_.size() - size_ >= 4)) return;
  const uint32_t bits = __builtin_bit_cast(uint32_t, value);
  // The highest byte goes first: 1.0 becomes 3F 80 00 00.
  for (int shift = 24; shift >= 0; shift -= 8) buffer_[size_++] = uint8_t(bits >> shift);
}

}  // namespace quarlo_event

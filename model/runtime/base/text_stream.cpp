/*
 * Writes objects as lines of text and reads them back. For output, an object's fields() appends
 * its values to one line, which then goes to a replacement file that takes effect only in close().
 * For input, the whole file is held in memory; each record line is split into fields, and the same
 * fields() calls consume them in the order they were written. The fields are views into that
 * content, so it must not change while a record is read. Reading and writing must therefore agree
 * on order and escapes.
 */
#include "model/runtime/base/text_stream.h"

#include <cerrno>
#include <charconv>
#include <cmath>
#include <cstring>

namespace quarlo_base {

using quarlo_primitive::PortRef;

namespace {

constexpr uint64_t kMaxFileSize = 1ull << 30;

// In quotes, ^c stands for a comma, ^l for a colon, ^q for a quote, and \n for a newline; any other caret or backslash
// stands for itself. That leaves no form for a text which holds one of these pairs. Such a text is marked by a colon
// before its quotes, which to older readers is just a longer gap, and in it ^e is a caret and ^b a backslash.
constexpr std::string_view kEscapeCodes = "clqeb", kEscaped = ",:\"^\\";
// Both tables share one order: the first three escapes apply in any quotes, the last two only in
// marked ones.
constexpr size_t numEscapes(bool marked) { return marked ? 5 : 3; }

bool looksEscaped(std::string_view text) {
  for (const char* pair : {"^c", "^l", "^q", "\\n"})
    if (text.find(pair) != std::string_view::npos) return true;
  return false;
}

// The text a,b becomes "a^cb", while the text ^c, which would be read as a comma, is marked and
// becomes :"^ec", with its caret escaped.
std::string quotedField(std::string_view text) {
  const bool marked = looksEscaped(text);
  std::string out = marked ? ":\"" : "\"";
  for (const char c : text) {
    if (const size_t code = kEscaped.find(c); code < numEscapes(marked)) {
      out += {'^', kEscapeCodes[code]};
    } else if (c == '\n') {
      out += "\\n";
    } else {
      out += c;
    }
  }
  return out + "\",";
}

void unescape(std::string_view text, bool marked, PoolText& out) {
  out.clear();
  for (size_t i = 0; i < text.size(); ++i) {
    // At the end of the text this is 0, which matches no code, so a final caret or backslash
    // stands for itself.
    const char next = i + 1 < text.size() ? text[i + 1] : 0;
    if (const size_t code = kEscapeCodes.find(next); text[i] == '^' && code < numEscapes(marked)) {
      out += kEscaped[code];
      ++i;
    } else if (text[i] == '\\' && next == 'n') {
      out += '\n';
      ++i;
    } else {
      out += text[i];
    }
  }
}

uint32_t codeAtStartOf(std::string_view text) {
  return text.size() < 4 ? 0 : typeCode({text[0], text[1], text[2], text[3], 0});
}

}  // namespace

TextFileObjectOutputStream::TextFileObjectOutputStream(const std::string& path)
    : replacement_(path), file_(std::fopen(replacement_.path().c_str(), "wb")) {
  if (file_) return;
  errno_ = errno ? errno : EIO;
  logLine(kLogError, "TFOOS: err opening file: %s err: %s\n", path.c_str(), std::strerror(errno_));
}

// Without a close() before it, nothing is committed.
TextFileObjectOutputStream::~TextFileObjectOutputStream() {
  if (file_) std::fclose(file_);
}

int TextFileObjectOutputStream::close() {
  if (!file_) return errno_ ? errno_ : EBADF;
  // fclose() writes out what is still buffered, so a full disk may show only here. It has to
  // succeed before the commit, or an incomplete file could replace the old one.
  if (std::fclose(std::exchange(file_, nullptr)) != 0 && !errno_) errno_ = errno;
  // An error of the object stream also prevents the commit, even if every byte was written.
  if (!errno_ && getError()) errno_ = EIO;
  if (!errno_) errno_ = replacement_.commit().value();
  return errno_;
}

void TextFileObjectOutputStream::writeMagicNumber(uint32_t code) {
  magicCode_ = code;
  line_ = TypeCodeText(code).text;
  writeLine();
}

// Type code, reference number and two constants precede the class levels, as in "film",1,1,0, and
// the reader gets past the constants when it looks for the first caret.
bool TextFileObjectOutputStream::writeRecord(Object* o, uint32_t refnum) {
  line_ = std::string("\"") + TypeCodeText(o->getTypeCode()).text + "\",";
  number(refnum);
  line_ += "1,0,";
  o->fields(*this);
  writeLine();
  return !errno_;
}

void TextFileObjectOutputStream::writeLine() {
  line_ += '\n';
  // After the first failure nothing more is written, and its error code is kept.
  if (file_ && !errno_ && std::fwrite(line_.data(), 1, line_.size(), file_) != line_.size())
    errno_ = errno ? errno : EIO;
}

template <class T>
void TextFileObjectOutputStream::number(T v, char end) {
  // Enough for 64 bits: 20 digits, or a sign and 19.
  char digits[24];
  line_.append(digits, std::to_chars(digits, std::end(digits), v).ptr);
  line_ += end;
}

// With these decimals, or as many as the value needs to come back as it was.
template <class T>
void TextFileObjectOutputStream::fixed(T v, int decimals) {
  // The largest double has 309 digits before the point, and the smallest ones need over 320 after
  // it.
  char digits[400];
  char* end = std::to_chars(digits, std::end(digits), v, std::chars_format::fixed, decimals).ptr;
  T back = 0;
  std::from_chars(digits, end, back);
  // 207 stays 207.000000, but 0.0000001 would come back as 0 from six decimals and is written in
  // full.
  if (back != v) end = std::to_chars(digits, std::end(digits), v, std::chars_format::fixed).ptr;
  line_.append(digits, end);
  line_ += ',';
}

void TextFileObjectOutputStream::f64(double& v) { fixed(currentValue(v), 6); }

void TextFileObjectOutputStream::f32(float& field) {
  const float v = currentValue(field);
  // NaN is stored as zero, and a negative zero loses its sign.
  v == 0 || std::isnan(v) ? void(line_ += "0.0,") : fixed(v, 6);
}

void TextFileObjectOutputStream::eid(entityId& e) {
  number(e.domain, ':');
  number(e.scope, ':');
  number(e.type, ':');
  number(e.id);
}

// The tag comes first, since the reader needs it to know how many values follow and of what kind.
// An object is stored as its reference number, not in place.
void TextFileObjectOutputStream::anyValue(ParamValue& field) {
  const ParamValue v = currentValue(field);
  number(int(v.tag), ':');
  switch (v.tag) {
    case ParamValue::kFloat:
      v.floatValue == 0 || std::isnan(v.floatValue) ? void(line_ += "0.0,") : fixed(v.floatValue, 3);
      break;
    case ParamValue::kInteger:
      number(v.intValue);
      break;
    case ParamValue::kPortRef:
      number(unsigned(v.portType), ':');
      number(unsigned(v.portMode), ':');
      number(v.portId, ':');
      number(v.moduleId);
      break;
    case ParamValue::kObject:
      number(getRefNumForObject(v.object));
      break;
  }
}

void TextFileObjectOutputStream::text(PoolText& t) { line_ += quotedField({t.data(), t.size()}); }

void TextFileObjectOutputStream::code(uint32_t& v) { line_ += quotedField(TypeCodeText(currentValue(v)).text); }

uint32_t TextFileObjectOutputStream::count(size_t size, size_t) {
  number(uint32_t(size));
  return uint32_t(size);
}

TextFileObjectInputStream::TextFileObjectInputStream(MemoryManager* mm, const std::string& path)
    : ObjectInputStream(mm) {
  // Cleared first, so that a code left by some earlier call isn't reported as the reason for this
  // failure.
  errno = 0;
  if (auto content = platform::readFile(path, kMaxFileSize)) {
    content_ = std::move(*content);
    return;
  }
  errno_ = errno ? errno : EIO;
  logLine(kLogError, "TFOOS: err opening file: %s err: %s\n", path.c_str(), std::strerror(errno_));
}

std::unique_ptr<TextFileObjectInputStream> TextFileObjectInputStream::newStreamWithBuffer(MemoryManager* mm,
                                                                                          std::string text) {
  std::unique_ptr<TextFileObjectInputStream> stream(new TextFileObjectInputStream(mm));
  stream->content_ = std::move(text);
  return stream;
}

bool TextFileObjectInputStream::nextLine(std::string_view& line) {
  if (nextLine_ >= content_.size()) return false;
  const size_t end = std::min(content_.find('\n', nextLine_), content_.size());
  // The last line is still delivered, but the stream is marked, as the file may have been cut off
  // in the middle of it.
  if (end == content_.size()) setIncomplete();  // each line ends with a newline
  line = std::string_view(content_).substr(nextLine_, end - nextLine_);
  nextLine_ = end + 1;
  return true;
}

uint32_t TextFileObjectInputStream::readMagicNumber() {
  std::string_view line;
  return magicCode_ = nextLine(line) ? codeAtStartOf(line) : 0;
}

// Reads to the end even after an object of the wanted type, for only the last one counts; an error
// on the way gives null.
Object* TextFileObjectInputStream::readAllObjectsFor(uint32_t typeCode) {
  Object* last = nullptr;
  while (Object* o = readObject()) last = o;
  return !getError() && last && last->getTypeCode() == typeCode ? last : nullptr;
}

// Commas and colons end a field, several in a row leave no empty ones; in quotes they are text.
void TextFileObjectInputStream::split(std::string_view line) {
  fields_.clear();
  at_ = 0;
  for (size_t i = 0; i < line.size();) {
    if (line[i] == ',' || line[i] == ':') {
      ++i;
    } else if (line[i] == '"') {
      // Quotes that are never closed run to the end of the line.
      const size_t end = std::min(line.find('"', i + 1), line.size());
      // Only a colon directly before the quotes marks the text; it is also skipped as a separator,
      // so it leaves no field.
      fields_.push_back({line.substr(i + 1, end - i - 1), true, i > 0 && line[i - 1] == ':'});
      i = end + 1;
    } else {
      const size_t end = std::min(line.find_first_of(",:\"", i), line.size());
      fields_.push_back({line.substr(i, end - i)});
      i = end;
    }
  }
}

bool TextFileObjectInputStream::beginRecord(Header& header) {
  std::string_view line;
  while (line.empty()) {
    if (!nextLine(line)) return false;
    // This goes back to the loop's condition: an empty line is passed over, any other ends the
    // loop and is taken as the record.
    if (line != "\",") continue;  // what a text with a newline once left behind
    logLine(kLogWarn, "TFOIS: orphan string literal (n), skipping\n");
    line = {};
  }
  split(line);
  if (fields_.empty() || fields_[0].text.size() < 4) {
    setError(kBadSegment);
    return false;
  }
  at_ = 1;
  header.typeCode = codeAtStartOf(fields_[0].text);
  u32(header.refnum);
  return true;
}

// Skips what the previous class level left unread and stops behind the next caret. Without a
// caret, all further values count as missing and the members keep what they had.
void TextFileObjectInputStream::segment() {
  while (at_ < fields_.size() && !isMarker(at_)) ++at_;
  if (at_ < fields_.size()) ++at_;
}

void TextFileObjectInputStream::emptySegment() {
  size_t marker = at_;
  while (marker < fields_.size() && !isMarker(marker)) ++marker;
  // The caret is consumed only if no value follows it. Before ^,^,5 one caret is taken; before ^,5
  // the position stays, so that the 5 is left for the next level's segment().
  if (marker + 1 >= fields_.size() || isMarker(marker + 1)) at_ = std::min(marker + 1, fields_.size());
}

// Like the values in older files, a number ends at the first character that doesn't belong to it.
template <class T>
void TextFileObjectInputStream::number(T& v) {
  // A missing value leaves v alone, whereas one that can't be parsed or is out of range makes it
  // 0: "300x" gives 300, "x" gives 0.
  if (!more()) return;
  const std::string_view text = fields_[at_++].text;
  const size_t start = std::min(text.find_first_not_of(' '), text.size());
  v = T();
  std::from_chars(text.data() + start, text.data() + text.size(), v);
}

void TextFileObjectInputStream::u32(uint32_t& v) {
  // Through 64 bits either way of writing the same bits is accepted: -1 becomes 4294967295 here,
  // and s32() turns 4294967295 into -1.
  int64_t wide = v;
  number(wide);
  v = uint32_t(wide);
}
void TextFileObjectInputStream::s32(int32_t& v) {
  int64_t wide = v;
  number(wide);
  v = int32_t(wide);
}
void TextFileObjectInputStream::u64(uint64_t& v) { number(v); }
void TextFileObjectInputStream::s64(int64_t& v) { number(v); }
void TextFileObjectInputStream::f32(float& v) { number(v); }
void TextFileObjectInputStream::f64(double& v) { number(v); }

void TextFileObjectInputStream::eid(entityId& e) {
  for (uint16_t* part : {&e.domain, &e.scope, &e.type, &e.id}) as32(*part);
}

void TextFileObjectInputStream::anyValue(ParamValue& v) {
  if (!more()) return;
  uint32_t tag = 0;
  u32(tag);
  // From here on the old value is gone: an unknown tag leaves a default ParamValue.
  v = ParamValue();
  int32_t part[4] = {};
  switch (tag) {
    case ParamValue::kFloat: {
      float f = 0;
      f32(f);
      v = f;
      break;
    }
    case ParamValue::kInteger:
      s32(part[0]);
      v = part[0];
      break;
    case ParamValue::kPortRef:
      // The same order as in the writer: port type, mode, port id, module id.
      for (int32_t& p : part) s32(p);
      v = PortRef{uint8_t(part[0]), uint8_t(part[1]), int16_t(part[2]), int16_t(part[3])};
      break;
    case ParamValue::kObject:
      s32(part[0]);
      v = ParamValue(lookupObject(uint32_t(part[0])));
      break;
    default:
      logLine(kLogError, "TFOIS: unknown paramValue type: %u\n", tag);
  }
}

void TextFileObjectInputStream::text(PoolText& t) {
  if (!more()) return;
  const Field& field = fields_[at_++];
  unescape(field.text, field.marked, t);
}

void TextFileObjectInputStream::code(uint32_t& v) {
  if (!more()) return;
  PoolText characters;
  text(characters);
  v = codeAtStartOf({characters.data(), characters.size()});
}

// A count can't exceed the fields left on the line: 1000000 with three fields to go gives 3, so a
// damaged file can't make the caller prepare for a million elements.
uint32_t TextFileObjectInputStream::count(size_t, size_t) {
  uint32_t n = 0;
  u32(n);
  return uint32_t(std::min<size_t>(n, fields_.size() - std::min(at_, fields_.size())));
}

}  // namespace quarlo_base

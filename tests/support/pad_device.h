/*
 * Plays the part of a pad controller on the program's MIDI. Gestures such as press() become
 * messages from a source; wait() lets the program run and then reads what it sent to the lights,
 * which receive() decodes into strings of letters for the test to compare. A gesture waits by
 * itself, so its answer can be read right after it. plugIn() comes first, and a make with a set-up
 * message ignores lights and hands until that message has arrived.
 */
#pragma once
#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <functional>
#include <map>
#include <string>

#include "platform/midi.h"

// A pad controller as its maker describes it, sharing nothing with the program. It is as stubborn as a real one, and
// fails the test on any byte that it doesn't understand. Pictures go row by row, a letter for each light:
// . off, r R red, g G green, a A amber, Y yellow.
class PadDevice {
 public:
  enum Make {
    Classic = 1,
    Rgb = 2,
    Push = 10,
    Mk2 = 18,
    Pro = 19,
    Pro3 = 22,
    Mini3 = 23,
    X = 24
  };  // its set-up's type
  static constexpr Make kAll[] = {Classic, Mk2, Pro, Pro3, Mini3, X, Push, Rgb};
  using Bytes = std::vector<uint8_t>;

  // `run` lets the program do its work.
  PadDevice(platform::LocalMidi& midi, Make make, std::string name, std::function<void()> run)
      : make(make), name(std::move(name)), midi_(midi), run_(std::move(run)) {}

  const Make make;
  const std::string name;
  bool releasesByNoteOff = true;

  void plugIn() {
    source_ = midi_.addSource(name);
    lights_ = midi_.addDestination(name);
    // A make without a set-up message listens from the start.
    listens_ = setUp().empty();
    wait();
  }
  void unplug() {
    midi_.remove(source_);
    // lights_ becomes 0, the mark of an unplugged device: wait() then reads nothing and send()
    // plays nothing. The program still gets its run, to notice the loss.
    midi_.remove(std::exchange(lights_, 0));
    darken();
    wait();
  }
  void wait() {
    run_();
    if (!lights_) return;
    for (const platform::TimedMidi& message : midi_.sent(lights_)) receive(message.bytes);
  }

  // Hands
  void send(const Bytes& message) {
    // While the device is unplugged or not set up the gesture is lost, but the program still runs.
    if (lights_ && listens_) midi_.play(source_, message);
    wait();
  }
  void press(int row, int column, uint8_t velocity = 127) { send({0x90, noteOf(row, column), velocity}); }
  void release(int row, int column) { releaseNote(noteOf(row, column)); }
  void tap(int row, int column) { press(row, column), release(row, column); }
  void control(int number, int value) { send({0xB0, uint8_t(number), uint8_t(value)}); }
  void tapControl(int number) { control(number, 127), control(number, 0); }
  void tapNote(int note) { send({0x90, uint8_t(note), 127}), releaseNote(uint8_t(note)); }
  // The knobs send steps, not positions: 1 is one up, and 127 is -1 in seven bits.
  void turn(int knob, bool up) { control(71 + knob, up ? 1 : 127); }
  // Row 0 is the top one. Classic and Mk2 send a note, as if from a ninth column; the others send
  // a control, such as 89 for row 0 and 79 for row 1. Push counts down from 43, and Rgb has no
  // such buttons, so nothing is sent.
  void scene(int row) {
    if (make == Classic || make == Mk2) return tap(row, 8);
    if (make != Rgb) tapControl(make == Push ? 43 - row : 89 - 10 * row);
  }
  // The order counts: the values are indices into the tables below and offsets in topOf().
  enum Button { PartBack, PartOn, SectionBack, SectionOn, Presets, Nav, Edit, Mixer };
  void button(Button which) {
    // On Rgb, Presets and Mixer share note 69.
    constexpr int kPush[] = {46, 47, 44, 45, 113, 111, 110, 114}, kRgb[] = {70, 71, 78, 79, 69, 87, 77, 69};
    make == Rgb ? tapNote(kRgb[which]) : tapControl(make == Push ? kPush[which] : topOf(which));
  }

  // Eyes
  std::string row(int index) const { return pads_.substr(size_t(8 * index), 8); }
  char pad(int row, int column) const { return pads_[size_t(8 * row + column)]; }
  std::string column(int index) const {
    std::string text;
    for (int row = 0; row < 8; ++row) text += pad(row, index);
    return text;
  }
  std::string picture() const {
    std::string text = row(0);
    for (int i = 1; i < 8; ++i) text += " " + row(i);
    return text;
  }
  const std::string& scenes() const { return scenes_; }
  const std::string& top() const { return top_; }
  const std::string& display(int line) const { return display_[size_t(line)]; }
  // Reading empties it, so a call gives what has come since the one before.
  std::string heard() { return std::exchange(heard_, ""); }  // "90 32 3C B0 68 0C "

 private:
  // Row 0 is at the top, but except on Classic and Rgb the numbers rise from the bottom. Row 1,
  // column 2 is 18 on Classic, 86 on Push, 17 on Rgb and 73 on the others. Column 8 gives the
  // scene buttons, where they have notes.
  uint8_t noteOf(int row, int column) const {
    if (make == Classic) return uint8_t(16 * row + column);
    if (make == Push) return uint8_t(36 + 8 * (7 - row) + column);
    return uint8_t(make == Rgb ? 8 * column + row : 11 + 10 * (7 - row) + column);
  }
  int topOf(int button) const {
    // Its first two buttons lie apart, at 80 and 70; the rest go on from 91 to 96.
    if (make == Pro3) return button == 0 ? 80 : button == 1 ? 70 : 89 + button;
    return (make == Classic || make == Mk2 ? 104 : 91) + button;
  }
  Bytes setUp() const {
    if (make == Pro3) return {0xF0, 0x00, 0x20, 0x29, 0x02, 0x0E, 0x00, 0x11, 0x00, 0x00, 0xF7};
    if (make == Mini3 || make == X)
      return {0xF0, 0x00, 0x20, 0x29, 0x02, uint8_t(make == X ? 0x0C : 0x0D), 0x0E, 0x01, 0xF7};
    return {};
  }
  char letterOf(int value) const {
    using Palette = std::map<int, char>;
    static const Palette classic{{12, '.'}, {13, 'r'}, {15, 'R'}, {28, 'g'},
                                 {60, 'G'}, {29, 'a'}, {63, 'A'}, {62, 'Y'}},
        later{{0, '.'}, {120, 'r'}, {5, 'R'}, {68, 'g'}, {76, 'G'}, {62, 'a'}, {126, 'A'}, {13, 'Y'}},
        push{{0, '.'}, {6, 'r'}, {5, 'R'}, {22, 'g'}, {21, 'G'}, {11, 'a'}, {10, 'A'}, {13, 'Y'}},
        rgb{{0, '.'}, {5, 'r'}, {1, 'R'}, {6, 'g'}, {2, 'G'}, {4, 'A'}, {3, 'Y'}};
    const Palette& palette = make == Classic ? classic : make == Push ? push : make == Rgb ? rgb : later;
    // An unknown colour fails the test here. The '?' keeps the picture at its full length, so that
    // the place can be seen.
    EXPECT_TRUE(palette.contains(value)) << name << " has no colour " << value;
    return palette.contains(value) ? palette.at(value) : '?';
  }
  // MIDI allows both forms: a note off, or a note on with velocity 0.
  void releaseNote(uint8_t note) { send(releasesByNoteOff ? Bytes{0x80, note, 0x40} : Bytes{0x90, note, 0}); }
  void darken() { pads_.assign(64, '.'), scenes_.assign(8, '.'), top_.assign(8, '.'), display_ = {}; }

  void receive(const Bytes& message) {
    std::string text;
    for (const uint8_t byte : message) {
      char digits[4];
      std::snprintf(digits, sizeof digits, "%02X ", byte);
      text += digits;
    }
    // Noted before anything is judged, so heard() also has the messages that a device not yet set
    // up ignores.
    heard_ += text;
    if (message == setUp()) return void(listens_ = true);
    if (!listens_) return;
    // The run of 0x92 messages has no addresses, just an order. Any other message ends it, and the
    // next run starts at the first pad again.
    if (message[0] != 0x92) cursor_ = 0;
    EXPECT_TRUE(message[0] == 0xF0 ? takeExclusive(message)
                                   : message.size() == 3 && take(message[0], message[1], message[2]))
        << name << " doesn't understand " << text;
  }

  bool take(int status, int number, int value) {
    // Each message carries two colours: first the 64 pads row by row, then the 8 scene buttons. 36
    // messages fill all 72; one more isn't understood.
    if (status == 0x92 && make == Classic && cursor_ < 72) {
      for (const int color : {number, value})
        (cursor_ < 64 ? pads_[cursor_] : scenes_[cursor_ - 64]) = letterOf(color), ++cursor_;
      return true;
    }
    if (status == 0xB0 && number == 0 && value <= 1) {
      // Value 0 puts out all lights of a Classic. Value 1 is accepted and changes nothing.
      if (make == Classic && value == 0) darken();
      return make == Classic || make == Push || make == Rgb;
    }
    if (make == Rgb) return false;
    // They can only be off or fully on, and aren't kept for the test.
    if (make == Push && status == 0xB0) return value == 0 || value == 127;  // its buttons
    for (int i = 0; make != Push && i < 8; ++i) {
      // The status has to match as well as the number: on Classic, control 104 is the first top
      // button while note 104 is the scene button of row 6. letterOf() never gives 0, so the
      // assignment counts as understood, and a wrong colour fails inside it.
      if (status == (make == Classic || make == Mk2 ? 0xB0 : 0x90) && number == topOf(i))
        return (top_[size_t(i)] = letterOf(value)) != 0;
      if (status == 0x90 && number == noteOf(i, 8)) return (scenes_[size_t(i)] = letterOf(value)) != 0;
    }
    for (int i = 0; status == 0x90 && i < 64; ++i)
      if (number == noteOf(i / 8, i % 8)) return (pads_[size_t(i)] = letterOf(value)) != 0;
    return false;
  }

  bool takeExclusive(const Bytes& m) {
    // Between the first and last byte of an exclusive message only seven-bit values are allowed.
    if (m.back() != 0xF7 || std::any_of(m.begin() + 1, m.end() - 1, [](uint8_t byte) { return byte > 0x7F; }))
      return false;
    // Doesn't check the length of m, so the callers compare its size first.
    const auto begins = [&](const Bytes& head) { return std::equal(head.begin(), head.end(), m.begin()); };
    for (uint8_t line = 0; make == Push && m.size() == 77 && line < 4; ++line) {
      if (!begins({0xF0, 0x47, 0x7F, 0x15, uint8_t(0x18 + line), 0x00, 0x45, 0x00})) continue;
      // Of the 77 bytes, 8 are the head and 1 is the end, which leaves 68 characters for a line.
      display_[line].assign(m.begin() + 8, m.end() - 1);
      // Drops the spaces at the end. For a line of nothing but spaces the search gives npos, which
      // plus 1 is 0, so the whole text goes.
      display_[line].erase(display_[line].find_last_not_of(' ') + 1);
      return true;
    }
    if (make != Rgb || m.size() != 50 || !begins({0xF0, 0x00, 0x01, 0x61, 0x07, 0x04})) return false;
    // With the rows two further down these make up all eight.
    constexpr size_t kLowRows[] = {0, 4, 1, 5};
    for (size_t i = 0; i < 32; ++i) {
      // A byte holds two lights: the low three bits for one pad, the bits above for the pad two
      // rows below. Columns go from right to left, four bytes each. Byte 5 is for column 6, rows 4
      // and 6; a value of 10 there makes them G and R.
      pads_[8 * kLowRows[i % 4] + 7 - i / 4] = letterOf(m[6 + i] & 7);
      pads_[8 * (kLowRows[i % 4] + 2) + 7 - i / 4] = letterOf(m[6 + i] >> 3);
    }
    return true;
  }

  platform::LocalMidi& midi_;
  std::function<void()> run_;
  uint32_t source_ = 0, lights_ = 0;
  bool listens_ = false;
  size_t cursor_ = 0;
  // top_ copies scenes_, which therefore has to be declared before it.
  std::string pads_ = std::string(64, '.'), scenes_ = std::string(8, '.'), top_ = scenes_, heard_;
  std::array<std::string, 4> display_;
};

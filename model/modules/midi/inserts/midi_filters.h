/*
 * Declares two MIDI filters, one choosing by kind of event and one by pitch and velocity, over a
 * common base that holds the channel settings. NoteInsert renders and calls their noteOn and
 * channelFor; both end in route, which gives the channel to leave on, or nothing for an event to
 * drop. Settings are read anew for each event, so a change acts from the next one.
 */
#pragma once
#include "model/modules/midi/inserts/note_insert.h"

namespace quarlo_module {

// A filter listens to one channel or to all, and can move what passes to another.
class ChannelFilter : public NoteInsert {
 public:
  enum : unsigned { kChannelIn = 408, kChannelOut = 409 };  // from 1; 0: any, and the same

 protected:
  // Both filters append these rows last, and the port rows come with them, so a new filter on this
  // base needs to extend its own list by this one alone.
  static constexpr ParamDecl kChannelRows[] = {intParam(kChannelIn, "Midi Channel In", kPfWillSet, 0, 16, 0),
                                               intParam(kChannelOut, "Midi Channel Out", kPfWillSet, 0, 16, 0), kInRow,
                                               kOutRow};
  // With in 2 and out 5, an event on channel 2 leaves on 5 and one on channel 3 is dropped; with
  // out 0 the first stays on 2.
  static std::optional<unsigned> route(const MidiEvent& event, int in, int out) {
    if (in > 0 && event.getChannel() != channelField(in)) return {};
    return out > 0 ? channelField(out) : event.getChannel();
  }
};

// Passes events by their kind.
class MidiFilter final : public ModuleType<MidiFilter, ChannelFilter> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("mflt"), "MidiFilter", "MidiFilter"}, "MIDI Filter", "Qz05_MidiFilter"};
  enum Param : unsigned {
    kPassNotes = 385,
    kPassCc = 386,
    kPassRpn = 387,
    kPassNrpn = 388,
    kPassProgChange = 399,
    kPassChPressure = 400,
    kPassAftertouch = 401,
    kPassPitchBend = 402,
    kPassSysEx = 403,
  };
  // Each switch is on by default, so a new filter holds back none of these kinds.
  static constexpr auto kParams = extend(
      extend(StandardModule::kParams,
             {intParam(kPassNotes, "PassNotes", 0, 0, 1, 1), intParam(kPassCc, "PassCC", 0, 0, 1, 1),
              intParam(kPassRpn, "PassRPN", 0, 0, 1, 1), intParam(kPassNrpn, "PassNRPN", 0, 0, 1, 1),
              intParam(kPassProgChange, "PassProgChange", 0, 0, 1, 1),
              intParam(kPassChPressure, "PassChPressure", 0, 0, 1, 1),
              intParam(kPassAftertouch, "PassAftertouch", 0, 0, 1, 1),
              intParam(kPassPitchBend, "PassPitchBend", 0, 0, 1, 1), intParam(kPassSysEx, "PassSysExs", 0, 0, 1, 1)}),
      kChannelRows);

 private:
  void noteOn(const MidiEvent&, Answer&) override;
  std::optional<unsigned> channelFor(const MidiEvent&) const override;
  bool passes(unsigned eventType) const;
};

// Passes notes by their pitch and velocity, and all other events.
class NoteFilter final : public ModuleType<NoteFilter, ChannelFilter> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("nflt"), "NoteFilter", "NoteFilter"}, "Note Filter", "Qz05_NoteFilter"};
  enum Param : unsigned { kMinNote = 404, kMaxNote = 405, kMinVelocity = 406, kMaxVelocity = 407 };
  // The defaults span the whole range, 0 to 127 and 0 to 1, so a new filter passes every note.
  static constexpr auto kParams =
      extend(extend(StandardModule::kParams,
                    {intParam(kMinNote, "MinNoteNum", 0, 0, 127, 0), intParam(kMaxNote, "MaxNoteNum", 0, 0, 127, 127),
                     floatParam(kMinVelocity, "MinVelocity", 0, 0, 1, 0),
                     floatParam(kMaxVelocity, "MaxVelocity", 0, 0, 1, 1)}),
             kChannelRows);

 private:
  void noteOn(const MidiEvent&, Answer&) override;
  std::optional<unsigned> channelFor(const MidiEvent&) const override;
};

}  // namespace quarlo_module

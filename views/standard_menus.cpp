/*
 * Builds the ready-made menus from one table of compact text rows. createStandardMenuModels()
 * makes a menu for each row, cuts the row's text at the bars and hands each entry to addItems(),
 * which adds one item or a whole range of them. The tag counter is passed by reference, so it runs
 * on from entry to entry and starts again at 0 for the next menu. takeRun() and takeNumber() read
 * from the front of a view and shorten it only when they succeed.
 */
#include "views/standard_menus.h"

#include <charconv>
#include <cstring>
#include <optional>

using ui::Ref;

namespace {

// `items` holds the titles, parted by "|", with tags that count up from 0. "title=9" sets the tag and counts on from
// there; "2..32:%d Steps" is an item for each number; "=n" after it makes the number the tag, "=n+2" the number plus 2.
struct MenuRow {
  // Tells apart the many menus whose refNum is 0.
  const char* key;
  int refNum, width;
  std::string_view items;
};

// An entry put in the middle shifts the tags after it, up to the next "=", so a new one belongs at
// the end or needs "=" rules that keep the others in place. "SeqScale" yields 0, 1, 2, 4, 5, 6, 7,
// 3, 8, 9, 10 and 999. "--" uses up a tag like any other title. The two KVStackActionMenu rows set
// their tags so that shared titles agree: Controller Setup is 3 and Export Stack is 5 in both.
constexpr MenuRow kMenus[] = {
    {"ClockDiv", 51, 45,
     "256th|192nd|128th|64th|32nd|16th Tr|16th|8th Tr|Dot16th|8th|Qtr Tr|Dot8th|Qtr|Half Tr|DotQtr|Half|Whole|2 x W|4 "
     "x W"},
    {"HardSync", 56, 45, "None|1 Beat|2..32:%d Bts"},
    {"MidiSyncMode", 57, 70, "None|MIDI Clock|MTC/SMPTE"},
    {"SmpteMode", 58, 80, "24 fps|25 fps|30 fps drop|30 fps non-drop"},
    {"SeqLen", 52, 45, "Auto|1 Step|2..32:%d Steps"},
    {"SeqScale", 53, 45, "-12,+12|-24,+24|-48,+48|-1,+1=4|0,1|1,4|1,8|1,16=3|1,32=8|1,64|0,127|Custom=999"},
    {"SeqPitchRange", 54, 45, "-12,+12|-24,+24|-48,+48"},
    {"SeqInterp", 59, 45, "Stepped=1|Linear"},
    {"SeqDir", 55, 45, "Fwd|Bwd|Alt1|Alt2|Rand"},
    {"1to16", 67, 28, "1..16:%d=n"},
    {"1to16M", 0, 28, "1..16:%d=n"},
    {"1to24", 74, 28, "1..24:%d=n"},
    {"0to24", 0, 28, "0..24:%d"},
    {"1to4", 77, 28, "1..4:%d=n"},
    {"1to8", 75, 28, "1..8:%d=n"},
    {"1to8i", 76, 28, "1..8:%d"},
    {"1to10", 90, 28, "1..10:%d=n"},
    {"M24to24", 0, 28, "24..1:+%d=n|0..-24:%d=n"},
    {"M12to12", 0, 28, "12..1:+%d=n|0..-12:%d=n"},
    {"Qual", 69, 80, "Minimum|Low|Medium|High|Maximum"},
    {"Quant", 68, 80,
     "Chromatic|Major|Minor|Dorian|Phrygian|Lydian|Mixolydian|Locrian|Harm. Minor|Mel. Minor|Whole "
     "Tone|Octatonic1,2|Octatonic2,1|Pentatonic|Pent. Minor"},
    {"RtaQuant", 0, 80, "None|Bar|Beat"},
    {"SwMode", 47, 80, "Clocked|Sequenced|Manual"},
    {"SwProgRange", 48, 80, "-1.0 to 1.0|0.0 to 1.0|1.0 to 4.0"},
    {"SwProgRange2", 49, 80, "-1.0 to 1.0|0.0 to 1.0|1.0 to 8.0"},
    {"SwProgRange3", 50, 80, "-1.0 to 1.0|0.0 to 1.0|1.0 to 2.0"},
    {"LblModeA", 98, 80, "Numeric|Interval:I|Interval:M|Note Name"},
    {"LblModeB", 99, 80, "Numeric|Interval:I|Interval:M"},
    {"StepLenMode", 0, 70, "MusicDivs|Integers"},
    {"SeqSize", 78, 45, "8=8|16=16|32=32|64=64|96=96|128=128"},
    {"DivMode", 83, 45, "Norm|Ratio|%|Speed"},
    {"TriggerMode", 62, 80, "Off|One-Shot|Step|Gated|Gated W/Reset"},
    {"RecMode", 63, 80, "Step|Realtime"},
    {"RecMode2", 0, 80, "Step|Realtime"},
    {"SyncMode", 84, 80, "None|BEAT|BAR|PRST"},
    {"ArrangeMode", 85, 40, "OFF|TRK|REC=4|PLYL=3"},
    {"ClipMode", 86, 55, "Clip|Wrap|Fold"},
    {"EnvMode", 87, 55, "AHDSR|AHD"},
    {"EnvRange", 89, 55, "Low|Med|High|Exp"},
    {"EnvTimeMode", 88, 55, "BeatTime|RealTime"},
    {"midiAssnType", 91, 80, "None|Note|ProgChange"},
    {"rating", 92, 55, "no *=1|*|**|***|****"},
    {"pitchBase", 65, 28, "B=11|Bb=10|A=9|Ab=8|G=7|Gb=6|F=5|E=4|Eb=3|D=2|Db=1|C=0"},
    {"pitchOct", 66, 28, "8..-2:%d=n+2"},
    {"SkipAct", 0, 80,
     "Skip One=1|Skip A Few|Skip Some|Skip Most|Skip All|Skip Invert|Unskip One|Unskip A Few|Unskip Some|Unskip "
     "Most|Unskip All"},
    {"SelAct", 0, 80,
     "Select One=1|Select A Few|Select Some|Select Most|Select All|Select Invert|Unselect One|Unselect A Few|Unselect "
     "Some|Unselect Most|Unselect All"},
    {"MuteAct", 0, 80,
     "Mute One=1|Mute A Few|Mute Some|Mute Most|Mute All|Mute Invert|Unmute One|Unmute A Few|Unmute Some|Unmute "
     "Most|Unmute All"},
    {"Rndz", 0, 40, "Few=1|Some|Most|All"},
    {"extrMode", 0, 100, "Left|Right|Left plus Right|Left minus Right=4|Right minus Left=3"},
    {"seqRunMode", 0, 100, "Normal|Manual|CV Trig: Play|CV Trig: Gated|CV Trig: Toggle|CV Trig: Step"},
    {"noteSeqRunMode", 0, 100,
     "Normal|Manual|CV Trig: Play|CV Trig: Gated|CV Trig: Toggle|CV Trig: Step|MIDI Trig: Play=7|MIDI Trig: Gated|MIDI "
     "Trig: Toggle"},
    {"noteSeqRunMode2", 0, 100,
     "Normal|Manual|CV Trig: Play|CV Trig: Gated|CV Trig: Toggle|CV Trig: Step|MIDI Trig: Play=7|MIDI Trig: Gated|MIDI "
     "Trig: Toggle"},
    {"lfoRunMode", 0, 100, "Auto|Manual"},
    {"midiArpMode", 0, 90, "Off|Transpose|Cyclic|Chord|Chord, Sort|Chord, Trim|Chord, Sort&Trim"},
    {"midiArpMode2", 0, 90, "Off|Transpose|Cyclic|Chord|Chord, Sort|Chord, Trim|Chord, Sort&Trim"},
    {"onOff", 0, 50, "Off|On"},
    {"yesNo", 0, 50, "No|Yes"},
    {"lrs", 0, 50, "St|L|R"},
    {"endis", 0, 100, "Disabled|ENABLED"},
    {"chdName", 0, 48, "Maj|Min|Maj7|Min7"},
    {"chdBase", 0, 30, "I|II|III|IV|V|VI|VII"},
    {"chdInv", 0, 30, "6..-6:%d=n"},
    {"chdOct", 0, 30, "4..-4:%d=n"},
    {"chdSpc", 0, 30, "16..0:%d=n"},
    {"arpMode", 0, 80, "Gate Divide|Strum|Arpeggiate|Broken Chord"},
    {"KbMode", 0, 80, "Mono|Poly"},
    {"NMapMode", 0, 80, "Single|Dual"},
    {"StrPat", 0, 80, "In 1|In 2|In 3|In 4|In 5|In 2 & 3|In 3 & 4|In 4 & 5|In 3 & 2|In 4 & 3|In 5 & 4"},
    {"PGlideMode", 0, 55, "Off|On|Auto"},
    {"BtnBoxBtnMode", 0, 55, "Toggle|Mmntary|Radio A|Radio B|Radio C|Radio D"},
    {"BtnBoxMidiType", 0, 55, "None|CC|NoteNum|Prog Chg"},
    {"CustPanelMidiType", 0, 55, "None|CC|NRPN|Note Num|SysEx"},
    {"SliceNoteAssn", 0, 55, "Semitone|Major Scale|MIDI Channel"},
    {"DelayLengthUnit", 0, 55,
     "256th|192nd|128th|64th|32nd|1/7 Beat|16th Tr|1/5 Beat|16th|8th Tr|Dot16th|8th|Qtr Tr|Dot8th|Qtr|Half "
     "Tr|DotQtr|Half|Whole|Milliseconds=20|TenthMillis=19"},
    {"EvolvePeriod", 0, 55, "Off|Every Beat|2..8:Every %d Beats|Every Bar=100|2..16:Every %d Bars"},
    {"CustomPanelCtxMenu", 0, 55, "Add Button=1|Add Slider|Add Knob"},
    {"FilterModeMenu", 0, 55, "Lowpass=1|Highpass|Bandpass"},
    {"FilterAllModeMenu", 0, 55, "off|LP|HP|BP"},
    {"LfoWaveformMenu", 0, 55, "Sine|Sqr|Saw|Tri|S&H"},
    {"LfoBaseUnitMenu", 0, 55, "Hz|16th|Beat|Bar|Wide"},
    {"RecBuffBehavior", 0, 55, "Beat Slice|Melodic Slice|Looper|Live Samp"},
    {"ZoneTypeMenu", 0, 55, "Free|Loop|Slice"},
    {"RecStyleMenu", 0, 55, "Standard|Looper"},
    {"SliceModeMenu", 0, 55, "Auto|Grid"},
    {"NumSlicesMenu", 0, 55, "1..32:%d=n"},
    {"BufferNumMenu", 0, 55, "1..32:%d"},
    {"BoundsModeMenu", 0, 55, "LL|SLE"},
    {"MultiSampInMenu", 0, 55, "1..8:In %d|1..8:Out %d"},
    {"MuteGroupMenu", 0, 55, "None=-1|A|B|C|D|E|F|G|H"},
    {"NumVoices", 0, 55, "1..8:%d=n"},
    {"SpeedPitchMode", 0, 55, "Varispeed|AUTimePitch"},
    {"MSampWaveView", 0, 55,
     "Set Bounds For Curr Zone|New Zone From Selection|New Buffer & Zone From Selection"},
    {"MSampMainA", 0, 55, "Velmora Preferences|Switch to Custom Mode=4"},
    {"MSampMainB", 0, 55, "Velmora Preferences|Switch to Sampler Mode|Switch to Slicer Mode|Switch to Looper Mode"},
    {"ResetOnNewLoop", 0, 55, "None|Pitch|Filter|All Main=4"},
    {"MultBuffFrac", 0, 55, "1/4=4|1/8=8|1/16=16|1/32=32"},
    {"MultQuant", 0, 55, "None|Whole Loops|Beats|Bars"},
    {"MajMode", 0, 55, "None|Sampler|Slicer|Looper|Custom"},
    {"BoundsQuant", 0, 55, "None|Beat"},
    {"MSampOut", 0, 55, "1..8:Out%d"},
    {"ZoneMidiMode", 0, 55, "Muted|Play Notes|Transpose"},
    {"RemoteMidiEventType", 0, 55, "None|MIDI CC|MIDI Prog Chg|MIDI Note"},
    {"RemoteOscEventType", 0, 55, "None|OSC Float=4"},
    {"MappingEventType", 0, 55, "None|MIDI CC=3"},
    {"MSampCacheSize", 0, 55, "0 MB|100 MB=100|250 MB=250|500 MB=500|1 GB=1024|2 GB=2048|5 GB=5120"},
    {"PelgScaleMode", 0, 55, "Encode Upper Keyboard|Encode Lower Keyboard|Decode Upper Keyboard|Decode Lower Keyboard"},
    {"MsModSrcMenu", 0, 55,
     "Lfo|Env 1|Env 2|Ext CV 1|Ext CV 2|Ext CV 3|Ext CV 4|Ext CV 5|Ext CV 6|Ext CV 7|Ext CV 8|Note Vel|Note Num|Bend"},
    {"MsModTrgMenu", 0, 55, "Cutoff|Resonance|Pan|Volume|S.Start|L.Start|L.End"},
    {"PlayCount", 0, 55, "-|1..32:%d"},
    {"PlayLoop", 0, 55, "1..32:%d=n|inf=-1"},
    {"Polarity", 0, 55, "Unipolar|Bipolar"},
    {"PitchOffset", 73, 28, "24..-24:%d=n"},
    {"MidiChWDef", 93, 50, "Default|1..16:%d"},
    {"MidiChWOmni", 0, 50, "Omni|1..16:%d"},
    {"ChannelOmni", 72, 50, "Omni=-1|1..16:%d"},
    {"ParamDetailMenu", 79, 150,
     "Learn MIDI CC|Un-Learn MIDI CC|Learn Osc|Un-Learn Osc|Add Modulation ...=5|Copy Value to All Presets"},
    {"EventParamDetailMenu", 0, 150, "Learn MIDI CC|Un-Learn MIDI CC|Learn Osc|Un-Learn Osc|Add Modulation ...=5"},
    {"ParamDetailProMenu", 0, 150,
     "Learn MIDI CC|Un-Learn MIDI CC|Add Modulation ...=3|Copy Value to All Presets|Style Editor"},
    {"PortViewMenu", 82, 200, "Disconnect All=1"},
    {"ModDetailMenu", 80, 150,
     "Rename/Edit Details|Delete Module|--|Copy Params to All Presets|--=6|Reset All Param Values=11|--=13|Edit "
     "MIDI/OSC Mappings"},
    {"KVStackActionMenuSE", 0, 150, "Controller Setup=3|--|Export Stack"},
    {"KVStackActionMenuPro", 0, 150, "Undo|Redo|Show History=6|--=2|Controller Setup|--|Export Stack"},
    {"ModDetailWPresetsMenu", 0, 150,
     "Rename/Edit Details|Delete Module|--|Copy Params to All Presets|--=6|Reset All Param Values=11|--=13|Edit "
     "MIDI/OSC Mappings"},
    {"ModDetailProMenu", 81, 150,
     "Rename/Edit Details|Delete Module|--|Copy Params All Presets|Copy Routings to All Presets|Copy Params & Routings "
     "to All Presets|--|Export Module|--|Style Editor|Print Conns"},
    {"GrOutDetailMenu", 0, 150, "Advanced Settings=1"},
    {"AddModTypeMenu", 94, 140, "LFO|Sequencer|Envelope (sequence trigger)|Envelope (manual trigger)"},
    {"CcScaleMode", 95, 70, "Source [0, 1]|Source [-1, +1]|No Scaling"},
    {"NrpnScaleMode", 96, 70, "Source [0, 1]|Source [-1, +1]|Source [0, 127]"},
    {"GrvRangeMode", 0, 70, " [0, 1]| [-1, +1]"},
    {"ModSizeFull", 97, 50, "Small|Med|Large|X-Lg|XXL"},
};

// Reads a number from the front of the text and cuts it off, so that the caller goes on with what
// follows. A minus is accepted, a leading plus or blank is not. Text that is empty, begins
// otherwise or holds a number too large for an int gives nothing and stays as it was.
std::optional<int> takeNumber(std::string_view& text) {
  int number = 0;
  // from_chars stops at the first character that doesn't belong to the number and needs no
  // terminating zero, which matters because the view can end in the middle of a row.
  const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (failure != std::errc()) return std::nullopt;
  text.remove_prefix(end - text.data());
  return number;
}

// The ends of a range, both included; first may be the larger one. counted tells a range that was
// read from the zeros of a plain title.
struct Run {
  int first = 0, last = 0;
  bool counted = false;
};

// "2..32:%d Steps" loses its range; a title that only begins with a number stays whole.
Run takeRun(std::string_view& text) {
  // Works on a copy, so that giving up halfway leaves the caller's text whole. "0,127" begins with
  // a number but has no ".." after it, so it stays a title.
  std::string_view rest = text;
  const auto first = takeNumber(rest);
  if (!first || !rest.starts_with("..")) return {};
  rest.remove_prefix(2);
  const auto last = takeNumber(rest);
  if (!last || !rest.starts_with(":")) return {};
  text = rest.substr(1);
  return {*first, *last, true};
}

// Adds what one entry describes and leaves nextTag one past the last tag given. A range without a
// rule counts on: in "EvolvePeriod" the beats from 2 to 8 get the tags 2 to 8, "Every Bar=100"
// jumps to 100, and the bars from 2 to 16 get 101 to 115. The entry is the function's own view, so
// cutting off its range does not disturb the caller's splitting.
void addItems(KVMenu& menu, std::string_view entry, int& nextTag) {
  const Run run = takeRun(entry);
  // Looked for after takeRun(), when the range is gone from the entry. Without "=" the title is
  // the whole entry and the rule is empty.
  const size_t equals = entry.rfind('=');
  std::string_view title = entry.substr(0, equals), rule = equals == entry.npos ? "" : entry.substr(equals + 1);
  if (!run.counted) {
    // In "MuteGroupMenu" this gives None the tag -1, and A to H follow with 0 to 7.
    if (const auto tag = takeNumber(rule)) nextTag = *tag;
    menu.addItemWithTitle(std::string(title), nextTag++);
    return;
  }
  // Empty means that the tags count on; 0 means that the number itself is the tag. "1to8i" has no
  // rule and gets 0 to 7, "1to8" has "=n" and gets 1 to 8.
  std::optional<int> offset;
  if (rule.starts_with("n")) {
    // The plus has to go too, because takeNumber() does not read one. "n+2" leaves "2"; "n" leaves
    // nothing, which counts as 0.
    rule.remove_prefix(rule.starts_with("n+") ? 2 : 1);
    offset = takeNumber(rule).value_or(0);
  }
  // The title of a range must hold "%d", as those in the table do: both cuts below depend on its
  // place.
  const size_t place = title.find("%d");
  // Ends one step past the last number, so that last gets its item too and equal ends give one
  // item. "8..-2:%d=n+2" runs down from 8 with tag 10 to -2 with tag 0.
  for (int n = run.first, step = run.last < run.first ? -1 : 1; n != run.last + step; n += step) {
    // Set anew for each number, because the tags must fall when the range runs down, while
    // nextTag++ only rises.
    if (offset) nextTag = n + *offset;
    menu.addItemWithTitle(
        std::string(title.substr(0, place)) + std::to_string(n) + std::string(title.substr(place + 2)), nextTag++);
  }
}

}  // namespace

// Makes new menus at each call, in the order of the table.
std::vector<Ref<KVMenu>> createStandardMenuModels() {
  std::vector<Ref<KVMenu>> menus;
  for (const MenuRow& row : kMenus) {
    auto menu = std::make_shared<KVMenu>(row.refNum, ui::Size{double(row.width), 16});
    menu->setMenuKey(row.key);
    int nextTag = 0;
    for (std::string_view rest = row.items; !rest.empty();) {
      // After the last bar find() gives npos, which min() turns into the length that is left.
      const size_t end = std::min(rest.find('|'), rest.size());
      addItems(*menu, rest.substr(0, end), nextTag);
      // Drops the bar as well, but stops at the end, since remove_prefix() must not go beyond it.
      rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    menus.push_back(std::move(menu));
  }
  return menus;
}

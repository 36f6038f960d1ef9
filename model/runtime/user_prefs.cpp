/*
 * Moves the user's preferences between the settings, the fields of UserPrefs and a stream. A table
 * ties each settings key to a field, with its form, its default and a function that makes it
 * legal; readPrefs and writePrefs both walk through it. The two device names and the sample rate
 * are handled apart. fields() doesn't use the table but has an order of its own, so a new
 * preference has to be added in both places.
 */
#include "model/runtime/user_prefs.h"

#include <algorithm>
#include <optional>

#include "model/music/units.h"
#include "model/runtime/primitive/param_value.h"

namespace quarlo_model {
namespace {

constexpr double kCommonRates[] = {8000,  11025, 12000, 16000, 22050,  24000,  32000, 44100,
                                   48000, 64000, 88200, 96000, 128000, 176400, 192000};
constexpr int kLegalBufferSizes[] = {32, 64, 128, 256, 512, 1024, 2048};
constexpr int kKeep = INT32_MIN;  // a missing key leaves the field as it is

// Only 44 and rates below 4 are changed: 44 becomes 32 and 3 becomes 4, while 100 stays.
int legalControlRate(int rate) { return rate == 44 ? 32 : rate < 4 ? 4 : rate; }
int legalBufferSize(int frames) {
  // An illegal size isn't rounded to a neighbour: 500 gives the default. A negative number turns
  // into a huge unsigned one, comes back negative for the search and isn't found either.
  return UserPrefs::isLegalBufferSize(unsigned(frames)) ? frames : music::kDefaultBlockFrames;
}
// Anything but 24 falls back to 16, so 20 and 32 both become 16.
int legalDepth(int bits) { return bits == 24 ? 24 : 16; }
int legalFormat(int format) { return format == 2 ? 2 : 1; }

enum Form { kNumber, kFlag };
// The member pointer lets one row serve both directions: readPrefs assigns through it and
// writePrefs reads through it. It fits int32_t fields only, so flags are kept as numbers too.
struct Row {
  const char* key;
  int32_t UserPrefs::*field;
  Form form;
  // Used when the settings lack the key; kKeep instead leaves alone what the field held before.
  int whenMissing;
  // Null takes the number as it is. Otherwise it is applied to the default as well as to a number
  // that was read.
  int (*legal)(int) = nullptr;
  // False for a preference that is read but never put back into the settings, as the two output
  // ids.
  bool written = true;
};
constexpr Row kRows[] = {
    {"ControlRate", &UserPrefs::controlRate, kNumber, music::kDefaultControlRate, legalControlRate},
    {"AudioBufferSize", &UserPrefs::audioBufferSize, kNumber, music::kDefaultBlockFrames, legalBufferSize},
    {"AudioRecordDepth", &UserPrefs::audioRecordDepth, kNumber, 16, legalDepth},
    {"AudioInputClockSourceID", &UserPrefs::audioInputClockSource, kNumber, 0},
    {"AudioOutputClockSourceID", &UserPrefs::audioOutputClockSource, kNumber, 0},
    {"SyncResponsiveness", &UserPrefs::syncResponsiveness, kFlag, 0},
    {"ShutoffSongPosPtr", &UserPrefs::shutoffSongPosPtr, kFlag, 0},
    {"MidiAudioSampleOffset", &UserPrefs::midiAudioSampleOffset, kNumber, 0},
    {"EnableVideo", &UserPrefs::enableVideo, kFlag, 0},
    {"ResetOnStop", &UserPrefs::resetOnStop, kFlag, 1},
    {"DisableSpacebar", &UserPrefs::disableSpacebar, kFlag, 0},
    {"DisableAutoRouting", &UserPrefs::autoRouting, kFlag, 0},
    {"EnableLaunchpad", &UserPrefs::enableLaunchpad, kFlag, 1},
    {"AudioMainOutId", &UserPrefs::audioMainOutId, kNumber, 0, nullptr, false},
    {"AudioAltOutId", &UserPrefs::audioAltOutId, kNumber, UserPrefs::kNoOutput, nullptr, false},
    {"EnableStyleEditor", &UserPrefs::enableStyleEditor, kFlag, 0},
    {"PrimarySeed", &UserPrefs::primarySeed, kNumber, 0},
    {"EnableReWire", &UserPrefs::enableReWire, kFlag, 1},
    {"LogLevel", &UserPrefs::logLevel, kNumber, 1},
    {"CaClockMode", &UserPrefs::caClockMode, kNumber, UserPrefs::kByAudioDevice},
    {"ReflectLearnedCc", &UserPrefs::reflectLearnedCc, kNumber, 0},
    {"EnableOsc", &UserPrefs::enableOsc, kFlag, 0},
    {"OscInboundPortNumber", &UserPrefs::oscInboundPortNumber, kNumber, kKeep},
    {"StartupAction", &UserPrefs::startupAction, kNumber, kKeep},
    {"OscOutboundPortNumber", &UserPrefs::oscOutboundPortNumber, kNumber, kKeep},
    {"DisableAudioUnitIoChecking", &UserPrefs::disableAudioUnitIoChecking, kFlag, 0},
    {"AudioRecordFormat", &UserPrefs::audioRecordFormat, kNumber, 1, legalFormat},
    {"EnableMidiScheduling", &UserPrefs::enableMidiScheduling, kFlag, 0},
    {"SchedulingDeviceId", &UserPrefs::schedulingDeviceId, kNumber, 0},
    {"SchedulingAutoAdjust", &UserPrefs::schedulingAutoAdjust, kFlag, 0},
    {"SchedulingFineAdjust", &UserPrefs::schedulingFineAdjust, kNumber, 0},
    {"CheckForUpdates", &UserPrefs::checkForUpdates, kFlag, 1},
    {"AutoSendCrashReports", &UserPrefs::autoSendCrashReports, kFlag, 1},
    {"AutoSaveMode", &UserPrefs::autoSaveMode, kNumber, UserPrefs::kSaveWhileStanding},
    {"KeyboardLayout", &UserPrefs::keyboardLayout, kNumber, kKeep},
};
// These have no row, because two are texts and the rate is a float.
constexpr const char *kInputDevice = "AudioInputDevice", *kOutputDevice = "AudioOutputDevice",
                     *kSampleRate = "AudioSampleRate";

}  // namespace

bool UserPrefs::isCommonSampleRate(double rate) {
  // The match is exact: 44100 is found, 44100.5 isn't.
  return std::ranges::find(kCommonRates, rate) != std::end(kCommonRates);
}
bool UserPrefs::isLegalBufferSize(unsigned frames) {
  return std::ranges::find(kLegalBufferSizes, int(frames)) != std::end(kLegalBufferSizes);
}

void UserPrefs::readPrefs(const platform::Settings& settings) {
  info("UserPrefs.readPrefs\n");
  // A missing key gives null and so clears the device name, unlike a number with kKeep.
  const auto text = [&](const char* key) {
    const auto name = settings.text(key);
    return name ? String::newFromCString(mm(), *name) : nullptr;
  };
  audioInputDevice = text(kInputDevice);
  audioOutputDevice = text(kOutputDevice);
  // A missing rate becomes 0, which isn't in the table, so it ends in the default just as an
  // unusual rate does. The common rates are whole numbers small enough for a float to hold
  // exactly.
  const double rate = settings.number(kSampleRate).value_or(0);
  audioSampleRate = isCommonSampleRate(rate) ? float(rate) : music::kDefaultSampleRate;
  for (const Row& row : kRows) {
    std::optional<int> value;
    if (row.form == kFlag) {
      value = settings.flag(row.key);
    } else if (const auto number = settings.number(row.key)) {
      // Fractions are cut off towards zero, 2.9 to 2, and numbers beyond the range of an int end
      // at its limits.
      value = quarlo_primitive::clampToInt(*number);
    }
    // After this the value is empty only for a missing key with kKeep, and the next line then
    // skips the field.
    if (!value && row.whenMissing != kKeep) value = row.whenMissing;
    if (value) this->*row.field = row.legal ? row.legal(*value) : *value;
  }
  info(".. controlRate: %d\n", controlRate);
}

void UserPrefs::writePrefs(const platform::Settings& settings) const {
  std::map<std::string, platform::SettingValue> values;
  values.emplace(kSampleRate, audioSampleRate);
  // A device without a name is left out of the map rather than entered as an empty text.
  if (audioInputDevice) values.emplace(kInputDevice, audioInputDevice->view());
  if (audioOutputDevice) values.emplace(kOutputDevice, audioOutputDevice->view());
  for (const Row& row : kRows) {
    if (!row.written) continue;
    const int value = this->*row.field;
    if (row.form == kFlag) {
      // Entered as a bool, not a number, to match the flag that readPrefs asks for; any value but
      // 0 is true.
      values.emplace(row.key, value != 0);
    } else {
      values.emplace(row.key, value);
    }
  }
  // Everything is collected first and handed over in one call.
  settings.set(values);
}

// The order here is the stream's and is independent of the table's. Moving a line or a list entry
// would put values into the wrong fields when an existing stream is read.
void UserPrefs::fields(Fields& f) {
  f.segment();
  f.ref(audioInputDevice);
  f.ref(audioOutputDevice);
  f.s32(controlRate);
  f.s32(audioBufferSize);
  f.s32(audioRecordDepth);
  f.f32(audioSampleRate);
  for (int32_t UserPrefs::*field :
       {&UserPrefs::audioInputClockSource, &UserPrefs::audioOutputClockSource, &UserPrefs::syncResponsiveness,
        &UserPrefs::shutoffSongPosPtr, &UserPrefs::midiAudioSampleOffset, &UserPrefs::enableVideo,
        &UserPrefs::resetOnStop, &UserPrefs::disableSpacebar, &UserPrefs::autoRouting, &UserPrefs::audioMainOutId,
        &UserPrefs::audioAltOutId, &UserPrefs::primarySeed, &UserPrefs::enableReWire, &UserPrefs::enableStyleEditor,
        &UserPrefs::logLevel, &UserPrefs::caClockMode, &UserPrefs::reflectLearnedCc, &UserPrefs::enableLaunchpad,
        &UserPrefs::oscOutboundPortNumber})
    f.s32(this->*field);
  // Stands between the two loops because it passes a second argument; the lists are split here to
  // keep its place in the order.
  f.s32(startupAction, kStartLastProject);
  for (int32_t UserPrefs::*field :
       {&UserPrefs::oscInboundPortNumber, &UserPrefs::disableAudioUnitIoChecking, &UserPrefs::audioRecordFormat,
        &UserPrefs::enableMidiScheduling, &UserPrefs::schedulingDeviceId, &UserPrefs::schedulingAutoAdjust,
        &UserPrefs::schedulingFineAdjust, &UserPrefs::enableOsc, &UserPrefs::checkForUpdates, &UserPrefs::autoSaveMode,
        &UserPrefs::autoSendCrashReports, &UserPrefs::keyboardLayout})
    f.s32(this->*field);
}

}  // namespace quarlo_model

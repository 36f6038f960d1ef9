#pragma once
#include "model/music/units.h"
#include "model/runtime/base/string.h"
#include "model/runtime/primitive/port_ref.h"
#include "platform/settings.h"

namespace quarlo_model {

using quarlo_base::Fields;
using quarlo_base::MemoryManager;
using quarlo_base::Object;
using quarlo_base::Ref;
using quarlo_base::String;

// To the dispatcher, from a thread that must not touch files: the argument is a setting's name, the value an Integer.
enum : unsigned { kStoreSetting = 3013 };

// The user's preferences: read once when the process starts, then only read, so that all domains share them. A change
// travels to the domains as a copy (event kPrefsUpdated).
class UserPrefs : public quarlo_base::Class<UserPrefs, Object> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("uprf"), "UserPrefs", "UserPrefs"};
  static UserPrefs* newPrefs(MemoryManager* mm) { return make(mm); }
  void fields(Fields&) override;
  Object* clone() override { return copy(); }

  static constexpr int32_t kNoOutput = quarlo_primitive::kNoSuchId;
  static constexpr int32_t kSaveNever = 0, kSaveWhenDue = 1, kSaveWhileStanding = 2;  // autoSaveMode
  static constexpr int32_t kByAudioDevice = 1, kByComputerTime = 2;                   // caClockMode
  static constexpr int32_t kStartIdle = 0, kStartNewProject = 1, kStartLastProject = 2, kStartNavigator = 3;

  void readPrefs(const platform::Settings& = {});         // what can't be right gets its default
  void writePrefs(const platform::Settings& = {}) const;  // all but the main and the alt output

  static bool isCommonSampleRate(double rate);
  static bool isLegalBufferSize(unsigned frames);

  Ref<String> audioInputDevice, audioOutputDevice;  // by name; null: the system's default
  float audioSampleRate = music::kDefaultSampleRate;
  int32_t controlRate = music::kDefaultControlRate;  // audio frames for each control frame
  int32_t audioBufferSize = music::kDefaultBlockFrames;
  int32_t audioRecordDepth = 16, audioRecordFormat = 1;
  int32_t audioInputClockSource = 0, audioOutputClockSource = 0;
  int32_t audioMainOutId = 0, audioAltOutId = kNoOutput;  // the first channel of a pair; negative: none
  int32_t midiAudioSampleOffset = 0;
  int32_t syncResponsiveness = 0, shutoffSongPosPtr = 0, caClockMode = kByAudioDevice;
  int32_t resetOnStop = 1;  // the clock returns to the start
  int32_t autoSaveMode = kSaveWhileStanding;
  int32_t reflectLearnedCc = 0;
  int32_t autoRouting = 1;  // 1 means that it is off
  int32_t enableMidiScheduling = 0, schedulingDeviceId = 0, schedulingAutoAdjust = 0, schedulingFineAdjust = 0;
  int32_t enableOsc = 0, oscInboundPortNumber = 7512, oscOutboundPortNumber = 7513;
  int32_t enableVideo = 0, enableLaunchpad = 1, enableReWire = 1, disableAudioUnitIoChecking = 0;
  int32_t enableStyleEditor = 0, disableSpacebar = 0, keyboardLayout = 0, startupAction = kStartNavigator;
  int32_t primarySeed = 0, logLevel = 0, checkForUpdates = 1, autoSendCrashReports = 1;
};

}  // namespace quarlo_model

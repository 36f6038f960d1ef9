/*
 * Writes recordings to sound files, reads sound files into one new buffer, and makes or copies
 * buffers. Writing passes its checks in order, from the folder and the frame range to free disk
 * space and the size limit, and a refusal at the limit is kept per kind so that saves() can turn
 * further files away. Reading goes over the paths twice: the first pass measures them to get the
 * size of one buffer, the second fills it and notes the zones. Both reading and copying get their
 * memory from newBuffer and spread missing channels with copyFrames.
 */
#include "model/dispatcher/samples/sample_files.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <ctime>

#include "model/dispatcher/samples/sample_service.h"
#include "model/media/files/file_utils.h"
#include "model/media/recordings/live_samples.h"
#include "model/media/recordings/recording_file.h"
#include "model/rack/document/kalei_file.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/system.h"

namespace quarlo_model {

namespace {

constexpr double kMegabyte = 1048576;

// The product is a double from its first factor on, so long files do not overflow. 48000 frames in
// 2 channels of 4 bytes are 384000 bytes, about 0.37.
double megabytes(uint64_t frames, unsigned channels, unsigned bytes) {
  return double(frames) * channels * bytes / kMegabyte;
}

std::string folderOfRecordings(bool undo) {
  return undo ? FileUtils::getTmpSamplesPath() : FileUtils::getAutoRecSamplesPath();
}

// What crashed programs have left. Their numbers say nothing about another machine's, which may share the folder.
void removeAbandonedUndoFiles(const std::string& ownFolder) {
  constexpr int64_t kDay = 24 * 60 * 60;
  const std::string all = ownFolder.substr(0, ownFolder.rfind('/'));
  for (const std::string& process : platform::entriesOf(all)) {
    const std::string path = all + "/" + process;
    // Both must hold. The age is what spares the files of a program on another machine, whose
    // number is not running here.
    if (!platform::isRunning(process) && platform::factsOf(path).modified < std::time(nullptr) - kDay)
      platform::removeFile(path);
  }
}

// The target's channel count leads: from 2 channels to 4, the last two both repeat channel 1, and
// surplus source channels are dropped. The caller sees to it that the range lies within the source
// and fits the target.
unsigned copyFrames(const MediaBufferAudio& from, unsigned start, unsigned end, MediaBufferAudio& to) {
  for (unsigned c = 0; c < to.getNumChannels(); ++c)  // mono comes from both sides
    copyLiveSamples(from.channel(std::min(c, from.getNumChannels() - 1)) + start, end - start, to.channel(c));
  return end - start;
}

}  // namespace

// Writing -------------------------------------------------------------------------------------------------------------

double SampleFiles::limitInMegabytes(bool undo) const {
  constexpr double kDefaultLimit = 250;
  // Asked anew at each call, so that a changed setting counts at once.
  return service_.getSettings()
      .number(undo ? "maxTmpDirAudioSamplesMB" : "maxAutoSaveDirAudioSamplesMB")
      .value_or(kDefaultLimit);
}

bool SampleFiles::saves(bool undo) const {
  const std::optional<Refusal>& last = refusals_[undo];
  // After a refusal with 249 in the folder, this stays false while the folder holds 249 or more,
  // and turns true at 248 or under another limit. The folder is measured only when the first two
  // tests have not decided.
  return !last || last->limit != limitInMegabytes(undo) ||
         FileUtils::sizeOfAllFilesInDirectory(folderOfRecordings(undo)) < last->used;
}

std::string SampleFiles::writeMSampBufferToFile(int buffer, int start, int end, const MediaBufferAudio& audio,
                                                bool undo, bool isLoop, double sampleRate) {
  constexpr uint64_t kLeastFreeSpace = 1073741824;
  const std::string folder = folderOfRecordings(undo);
  // Gives back the empty path, so that a failing branch can report and return in one statement.
  const auto couldNotSave = [&](const std::string& path, int failure) {
    complain(undo, "Kaleidorum could not save an audio file: " + path +
                       ", the error code was: " + std::to_string(failure) + "\n");
    return "";
  };
  // Without a folder there is no path to name, so the message names the place where it would have
  // been.
  if (folder.empty()) return couldNotSave(undo ? platform::temporaryFolder() : platform::musicFolder(), EACCES);
  const int active = int(audio.getNumActiveElements());
  // With 800 active frames, -5 to 900 becomes 0 to 800. An empty buffer ends up as 0 to 0 and is
  // refused below.
  start = std::clamp(start, 0, active);
  end = std::clamp(end, 0, active);
  if (start >= end) {
    service_.error("Dispatcher.writeMSampBufferToFile, bad indexes: %d to %d\n", start, end);
    return "";
  }
  // This asks for the same free space however small the new file is.
  if (platform::freeBytesAt(folder) < kLeastFreeSpace) {
    complain(undo, "Free disk space is < 1GB, cannot auto-save recordings!\n");
    return "";
  }
  const UserPrefs& prefs = *service_.getUserPrefs();
  // An undo must bring a loop back bit for bit, also where its layers add up to more than full scale.
  const unsigned depth = unsigned(undo || isLoop ? platform::SoundFile::kFloatBits : prefs.audioRecordDepth);
  const unsigned channels = audio.getNumChannels();
  const double limit = limitInMegabytes(undo);
  // Ten seconds at 48000 in stereo with 24 bits are 480000 * 2 * 3 bytes, about 2.75, which counts
  // as 3.
  const double needed = std::ceil(megabytes(unsigned(end - start), channels, depth / 8));
  // The first undo file of this object triggers the tidying, before the folder is measured. A
  // recording does not use up the turn, as undo is tested first.
  if (undo && !std::exchange(hasTidied_, true)) removeAbandonedUndoFiles(folder);
  // Both sides are rounded up. With a limit of 250 and 3 needed, 246.9 in use passes as 247 + 3,
  // while 247.2 is refused as 248 + 3.
  if (const double used = FileUtils::sizeOfAllFilesInDirectory(folder); std::ceil(used) + needed > limit) {
    // saves() compares with exactly these two numbers, so the use is kept unrounded.
    refusals_[undo] = {limit, used};
    service_.tellUser(
        undo ? "Velmor could not save an undo audio file, as it would exceed the allowed limit for undo files.  Undo "
               "has "
               "been disabled."
             : "Velmora could not save an audio file, as it would exceed the allowed limit for auto-save files.  "
               "Auto-save has been disabled.");
    return "";
  }

  const auto type = KAudioFileType(prefs.audioRecordFormat);
  const std::string name = KaleiFile::newFile(service_.mm(), "")
                               ->getAutoSaveSampleFileName("Velmora", folder, buffer + 1, unsigned(type), given_);
  const RecordingFile file{folder, name, type, depth, sampleRate};
  const std::string path = file.path();
  // Zero means success. Clamping has made both numbers non-negative, so the casts keep their
  // values.
  const int failure = file.write(audio, unsigned(start), unsigned(end));
  if (failure) {
    service_.error("Dispatcher.writeMSampBufferToFile, error creating file: %d path: %s\n", failure, path.c_str());
    return couldNotSave(path, failure);
  }
  if (!undo) given_.insert(path);
  // After a success the same trouble is news again and will be told once more.
  complaints_[undo].clear();
  return path;
}

void SampleFiles::complain(bool undo, const std::string& text) {
  // The new text replaces the old one before the two are compared: a repeat stays silent, another
  // text is told. It goes through "%s" because a path in it may contain percent signs.
  if (std::exchange(complaints_[undo], text) != text) service_.tellUser("%s", text.c_str());
}

// Reading -------------------------------------------------------------------------------------------------------------

namespace {

// A file that cannot be opened keeps 0 frames and 0 channels.
struct Sound {
  std::string name, path;
  uint64_t frames = 0;
  unsigned channels = 0;
};

void getAudioFileLengthInFrames(SampleService& service, Sound& sound) {
  KAudioFile* file = KAudioFile::newAudioFile(service.mm(), String::newFromCString(service.mm(), sound.path));
  if (file->open() || file->setFormat()) {
    return service.error("Dispatcher getAudioFileLengthInFrames, error opening file: %s\n", sound.path.c_str());
  }
  int64_t frames = 0;
  file->getNumberFrames(frames);
  sound.frames = uint64_t(std::max<int64_t>(frames, 0));
  sound.channels = file->getClientDataFormat().channelsPerFrame;
  file->close();
}

// Answers how many frames came, no more than there is room for.
unsigned readAudioFile2(SampleService& service, const Sound& sound, MediaBufferAudio& audio, unsigned first,
                        unsigned room, float& sampleRate) {
  KAudioFile* file = KAudioFile::newAudioFile(service.mm(), String::newFromCString(service.mm(), sound.path));
  // The length was measured in the first pass; the room keeps the read within the buffer even so.
  uint32_t frames = unsigned(std::min<uint64_t>(sound.frames, room));
  // open and setFormat answer 0 when they succeed. A file measured at 0 frames is not opened again
  // and goes straight to the error below.
  if (frames && !file->open() && !file->setFormat()) {
    float* channels[MediaBufferAudio::kMaxChannels] = {};
    for (unsigned c = 0; c < audio.getNumChannels(); ++c) channels[c] = audio.channel(c) + first;
    file->read(frames, {channels, audio.getNumChannels()});
    // With several files, the rate of the last one read is what the caller gets.
    sampleRate = float(file->getOrigSampleRate());
    file->close();
    // Each channel that the file lacks copies the one before it, so a mono file fills both sides
    // of a stereo buffer. Starting at 1 or above keeps c - 1 valid.
    for (unsigned c = std::max(sound.channels, 1u); c < audio.getNumChannels(); ++c)
      std::copy_n(channels[c - 1], frames, channels[c]);
    if (frames) return frames;
  }
  service.error("Dispatcher, error opening file: %s\n", sound.path.c_str());
  service.tellUser("Kaleidorum could not read the audio file: %s", sound.name.c_str());
  return 0;
}

}  // namespace

MediaBufferAudio* SampleFiles::readAudioFilesForMSamp(const Request& request, float& sampleRate,
                                                      std::vector<Zone>& zones) {
  const MediaBufferAudio* existing = request.appendTo;
  // Without the unused room of the buffer: the same files, read in one go, must give the same audio.
  const unsigned before = existing ? existing->getNumActiveElements() : 0;
  uint64_t length = before;
  unsigned channels = existing ? existing->getNumChannels() : 1;
  std::vector<Sound> sounds;
  for (const std::string& name : request.paths) {
    Sound sound{name, KaleiFile::autoRelateAudioFilePath(name, request.project)};
    getAudioFileLengthInFrames(service_, sound);
    length += sound.frames;
    // The count can only grow, up to the maximum: mono, stereo, mono gives 2.
    channels = std::clamp(sound.channels, channels, MediaBufferAudio::kMaxChannels);
    // A file that failed stays in the list, so that the second pass tells the user its name.
    sounds.push_back(std::move(sound));
  }
  if (sounds.empty()) return nullptr;
  // With 1000 frames before and files of 500 and 700, the length is 2200; a minimum of 4000 makes
  // the total 4000. It is at least 1, as newBuffer refuses 0.
  const uint64_t total = std::max<uint64_t>({length, request.minimumLength, 1});
  // In memory a sample is a float, whatever the depth of the file.
  if (megabytes(total, channels, sizeof(float)) > service_.getSampleMemory().getAvailableSampleMemMB()) {
    if (sounds.size() < 2) {
      service_.tellUser(
          "The audio file %s could not be read as doing so would exceed the maximum RAM allowed for sampling!",
          sounds[0].name.c_str());
    } else {
      service_.tellUser(
          "%d audio files could not be read as doing so would exceed the maximum RAM allowed for sampling!",
          int(sounds.size()));
    }
    return nullptr;
  }
  MediaBufferAudio* audio = newBuffer(total, channels, request.recordable);
  if (!audio) return nullptr;
  if (existing) copyFrames(*existing, 0, existing->getNumActiveElements(), *audio);
  unsigned end = before;
  for (const Sound& sound : sounds) {
    const unsigned frames = readAudioFile2(service_, sound, *audio, end, unsigned(total) - end, sampleRate);
    // Percent of the whole buffer, spare room included. In the example of 4000 frames the zones
    // are 25 to 37.5 and 37.5 to 55.
    const auto percent = [total](unsigned frame) { return float(double(frame) / double(total) * 100); };
    // A file without frames gets no zone, and the next one takes its place without a gap.
    if (frames) zones.push_back({percent(end), percent(end + frames)});
    end += frames;
  }
  if (end == before) return nullptr;
  audio->setNumActiveElements(end);
  return audio;
}

// Buffers -------------------------------------------------------------------------------------------------------------

MediaBufferAudio* SampleFiles::newBuffer(uint64_t frames, unsigned channels, bool recordable) {
  MediaBufferAudio* buffer = nullptr;
  // The size is tested before the cast: within 2048 megabytes of floats there are at most
  // 536870912 frames, which an unsigned holds.
  if (frames && channels && channels <= MediaBufferAudio::kMaxChannels &&
      megabytes(frames, channels, sizeof(float)) <= SampleMemory::kTotalSampleMemMB) {
    buffer = recordable ? MediaBufferAudioNg::newBuffer(service_.mm(), unsigned(frames), channels)
                        : MediaBufferAudio::newBuffer(service_.mm(), unsigned(frames), channels);
  }
  if (buffer && buffer->getRawNumElements()) return buffer;
  service_.error("could not alloc memory!\n");
  return nullptr;
}

MediaBufferAudio* SampleFiles::copyBufferSegment(const MediaBufferAudio& audio, float startPercent, float endPercent) {
  const int active = int(audio.getNumActiveElements());
  const auto frameAt = [active](float percent) {
    // With 48000 active frames, 25 percent is frame 12000. Values outside 0 to 100 end at the
    // edges.
    return std::clamp(quarlo_primitive::clampToInt(double(percent) * (active * 0.01)), 0, active);
  };
  const int start = frameAt(startPercent), end = frameAt(endPercent);
  if (start >= end) {
    service_.error("Dispatcher.copyBufferSeg, start >= end: %d %d \n", start, end);
    return nullptr;
  }
  MediaBufferAudio* segment = newBuffer(unsigned(end - start), audio.getNumChannels(), true);
  // copyFrames answers the number of frames, which becomes the active length of the copy.
  if (segment) segment->setNumActiveElements(copyFrames(audio, unsigned(start), unsigned(end), *segment));
  return segment;
}

}  // namespace quarlo_model

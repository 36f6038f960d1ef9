#include "platform/mp4/mp4_sound.h"

#include <dlfcn.h>

#include <algorithm>
#include <cinttypes>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <optional>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/intreadwrite.h>
}

namespace platform {
namespace {

struct AvLibrary {
  static const AvLibrary& get() {
    static const AvLibrary library;
    return library;
  }

  void* const handle = dlopen("libavformat.so." AV_STRINGIFY(LIBAVFORMAT_VERSION_MAJOR), RTLD_LAZY | RTLD_LOCAL);
#define AV_FUNCTION(name) decltype(&::name) name = handle ? decltype(&::name)(dlsym(handle, #name)) : nullptr
  AV_FUNCTION(av_dict_get);
  AV_FUNCTION(av_find_input_format);
  AV_FUNCTION(av_frame_alloc);
  AV_FUNCTION(av_frame_free);
  AV_FUNCTION(av_packet_alloc);
  AV_FUNCTION(av_packet_free);
  AV_FUNCTION(av_packet_get_side_data);
  AV_FUNCTION(av_packet_unref);
  AV_FUNCTION(av_read_frame);
  AV_FUNCTION(avcodec_alloc_context3);
  AV_FUNCTION(avcodec_find_decoder);
  AV_FUNCTION(avcodec_free_context);
  AV_FUNCTION(avcodec_open2);
  AV_FUNCTION(avcodec_parameters_to_context);
  AV_FUNCTION(avcodec_receive_frame);
  AV_FUNCTION(avcodec_send_packet);
  AV_FUNCTION(avformat_close_input);
  AV_FUNCTION(avformat_open_input);
#undef AV_FUNCTION
};

bool beginsAsMp4(const std::string& path) {
  char start[8] = {};  // the size of the first box, and its type
  std::ifstream(path, std::ios::binary).read(start, sizeof start);
  return std::string_view(start + 4, 4) == "ftyp";
}

// The library makes a list of all packets that the file claims to have: a few bytes could cost gigabytes.
bool claimsTooManyPackets(const std::string& path) {
  constexpr std::string_view kHoldBoxes[] = {"moov", "trak", "mdia", "minf", "stbl", "moof", "traf"};
  constexpr uint64_t kHeaderBytes = 8, kSizeFollows = 1;
  std::ifstream file(path, std::ios::binary | std::ios::ate);
  const auto fileBytes = uint64_t(std::streamoff(file.tellg()));
  uint64_t packets = 0;
  char box[20];  // its size, its type, and three numbers
  for (uint64_t at = 0; file.seekg(std::streamoff(at)).read(box, sizeof box);) {
    const std::string_view type(box + 4, 4);
    if (type == "cmov") return true;  // a packed header, which may hold any claim
    if (type == "stsz" || type == "stz2") packets += AV_RB32(box + 16);
    if (type == "trun") packets += AV_RB32(box + 12);
    const bool isLarge = AV_RB32(box) == kSizeFollows;
    const uint64_t size = isLarge ? AV_RB64(box + kHeaderBytes) : AV_RB32(box);
    if (std::ranges::count(kHoldBoxes, type)) {
      at += isLarge ? 2 * kHeaderBytes : kHeaderBytes;
    } else {
      if (size < kHeaderBytes || size > fileBytes - at) break;
      at += size;
    }
  }
  return packets > fileBytes;
}

// Both decoders give a plane for each channel.
float sampleOf(const AVFrame& block, int channel, int frame) {
  const uint8_t* plane = block.extended_data[channel];
  switch (block.format) {
    case AV_SAMPLE_FMT_FLTP:
      return reinterpret_cast<const float*>(plane)[frame];
    case AV_SAMPLE_FMT_S16P:
      return float(reinterpret_cast<const int16_t*>(plane)[frame]) * 0x1p-15f;
    case AV_SAMPLE_FMT_S32P:
      return float(reinterpret_cast<const int32_t*>(plane)[frame]) * 0x1p-31f;
    default:
      return 0;
  }
}

}  // namespace

// One way through the file, from its start: either read() or measure().
class Mp4Sound::Decoder {
 public:
  ~Decoder() {
    av_.av_frame_free(&block_);
    av_.av_packet_free(&packet_);
    av_.avcodec_free_context(&codec_);
    av_.avformat_close_input(&file_);
  }

  bool open(const std::string& path) {
    if (!block_ || !packet_) return false;
    // With the protocol and the format given, neither the name nor the content can lead elsewhere.
    if (av_.avformat_open_input(&file_, ("file:" + path).c_str(), av_.av_find_input_format("mov"), nullptr) < 0)
      return false;
    for (AVStream* stream : std::span(file_->streams, file_->nb_streams)) {
      const AVCodecID id = stream->codecpar->codec_id;
      if (!sound_ && (id == AV_CODEC_ID_AAC || id == AV_CODEC_ID_ALAC)) sound_ = stream;
      if (stream != sound_) stream->discard = AVDISCARD_ALL;
    }
    const AVCodec* kind = sound_ ? av_.avcodec_find_decoder(sound_->codecpar->codec_id) : nullptr;
    if (!kind || !(codec_ = av_.avcodec_alloc_context3(kind))) return false;
    codec_->pkt_timebase = sound_->time_base;
    return av_.avcodec_parameters_to_context(codec_, sound_->codecpar) >= 0 &&
           av_.avcodec_open2(codec_, kind, nullptr) >= 0;
  }

  // Rate and channels are those of the first block: the header's may be only the core's. The rest is not decoded.
  std::optional<SoundFacts> measure() {
    if (!nextBlock() || block_->sample_rate <= 0) return {};
    SoundFacts facts{0, block_->ch_layout.nb_channels, 0, double(block_->sample_rate)};
    while (nextPacket()) continue;
    const double framesPerTick = av_q2d(sound_->time_base) * facts.rate;
    double frames = ticks_ * framesPerTick - leadingFrames_;
    if (sound_->duration > 0) frames = std::min(frames, double(sound_->duration) * framesPerTick);
    if (const int64_t told = framesByTag(); told > 0) frames = std::min(frames, double(told));
    if (!(frames >= 0 && frames <= double(UINT32_MAX))) return {};
    facts.frames = std::llround(frames);
    return facts;
  }

  // It ends where the file is damaged: what followed a gap would sound at the wrong time.
  int64_t read(float* interleaved, int64_t frames, int channels) {
    int64_t done = 0;
    for (; done < frames && (used_ < block_->nb_samples || nextBlock()); ++done, ++used_)
      for (int c = 0; interleaved && c < channels; ++c)
        *interleaved++ = c < block_->ch_layout.nb_channels ? sampleOf(*block_, c, used_) : 0;
    return done;
  }

 private:
  bool nextPacket() {
    do {
      av_.av_packet_unref(packet_);
      if (av_.av_read_frame(file_, packet_) < 0 || packet_->flags & AV_PKT_FLAG_CORRUPT) return false;
    } while (packet_->stream_index != sound_->index);
    ticks_ += double(packet_->duration);
    size_t size = 0;
    const uint8_t* skip = av_.av_packet_get_side_data(packet_, AV_PKT_DATA_SKIP_SAMPLES, &size);
    if (skip && size >= sizeof(uint32_t)) leadingFrames_ += AV_RL32(skip);
    return true;
  }

  bool nextBlock() {
    used_ = 0;
    while (!ended_) {
      const int status = av_.avcodec_receive_frame(codec_, block_);
      if (status == 0 && block_->nb_samples > 0) return true;
      if (status != 0)
        ended_ = status != AVERROR(EAGAIN) || !nextPacket() || av_.avcodec_send_packet(codec_, packet_) < 0;
    }
    return false;
  }

  // Many encoders tell the true length only in a tag, as the fourth of its numbers. 0: none.
  int64_t framesByTag() const {
    const AVDictionaryEntry* tag = av_.av_dict_get(file_->metadata, "iTunSMPB", nullptr, 0);
    uint64_t frames = 0;
    return tag && std::sscanf(tag->value, "%*8x %*8x %*8x %16" SCNx64, &frames) == 1 ? int64_t(frames) : 0;
  }

  const AvLibrary& av_ = AvLibrary::get();
  AVFormatContext* file_ = nullptr;
  AVStream* sound_ = nullptr;
  AVCodecContext* codec_ = nullptr;
  AVPacket* packet_ = av_.av_packet_alloc();
  AVFrame* block_ = av_.av_frame_alloc();
  int used_ = 0;  // frames of the block
  bool ended_ = false;
  double ticks_ = 0, leadingFrames_ = 0;  // of the packets so far
};

std::unique_ptr<Mp4Sound> Mp4Sound::open(const std::string& regularFile) {
  if (!beginsAsMp4(regularFile) || claimsTooManyPackets(regularFile) || !AvLibrary::get().handle) return nullptr;
  Decoder scout;
  const std::optional<SoundFacts> facts = scout.open(regularFile) ? scout.measure() : std::nullopt;
  if (!facts) return nullptr;
  std::unique_ptr<Mp4Sound> sound(new Mp4Sound);
  sound->path_ = regularFile;
  sound->facts_ = *facts;
  return sound->seek(0) ? std::move(sound) : nullptr;
}

Mp4Sound::~Mp4Sound() = default;

int64_t Mp4Sound::read(float* interleaved, int64_t frames) {
  const int64_t done = decoder_->read(interleaved, std::min(frames, facts_.frames - position_), facts_.channels);
  position_ += done;
  return done;
}

// A block depends on those before it, so the way back leads over the start.
bool Mp4Sound::seek(int64_t frame) {
  if (frame < 0 || frame > facts_.frames) return false;
  if (!decoder_ || frame < position_) {
    auto fresh = std::make_unique<Decoder>();
    if (!fresh->open(path_)) return false;
    decoder_ = std::move(fresh);
    position_ = 0;
  }
  read(nullptr, frame - position_);
  return position_ == frame;
}

}  // namespace platform

/*
 * Carries the data of ports through a render pass, with a window on the current part of it.
 * adjustBuffers() comes first in each part, since copying, adding and clearing work on the window
 * and its active count. copyFrom() appends at a write index that clearing sets back, while
 * addFrom() mixes from the window's first element. A filled MIDI slot owns one reference to the
 * head of its chain, so events go from buffer to buffer as clones. Audio replaces the byte window
 * by one pointer for each channel, which lets foreign samples stand in for its own.
 */
#include "model/media/media_buffer.h"

#include <algorithm>
#include <bitset>
#include <cstring>

#include "model/media/render_context.h"
#include "model/media/sample_pages.h"
#include "model/runtime/events/midi_event.h"
#include "platform/vector.h"

namespace quarlo_model {

namespace {
// The keys that a chain leaves down.
class KeysDown {
 public:
  void follow(const MidiEvent& event) {
    if (event.isNoteOnEquivalent() || event.isNoteOffEquivalent()) keys_[keyOf(event)] = event.isNoteOnEquivalent();
  }
  bool haveEndIn(const MidiEvent& event) const { return event.isNoteOffEquivalent() && keys_[keyOf(event)]; }

 private:
  static size_t keyOf(const MidiEvent& event) {
    // Each channel has its own row of keys. The modulo on the unsigned value keeps any note
    // number, even a negative one, inside that row.
    return event.getChannel() * midi::kDataValues + unsigned(clampToInt(event.getNoteNum())) % midi::kDataValues;
  }
  std::bitset<midi::kChannels * midi::kDataValues> keys_;
};

// One player may end a note in the very frame in which another begins it anew: the end comes first. A note that its own
// player begins and ends there stays as it is.
void addClones(MidiEvent*& slot, const MidiEvent* chain) {
  if (!chain) return;
  KeysDown others, own;
  for (const MidiEvent* event = slot; event; event = event->getNextEvent()) others.follow(*event);
  MidiEvent *first = nullptr, *last = nullptr;
  for (; chain; chain = chain->getNextEvent()) {
    MidiEvent* clone = cloneOf(chain);
    // If the slot holds a note-on for key 60 and the chain brings an end and a new start of 60,
    // the end goes to the front and the start to the back. If the chain itself starts 60 before
    // ending it, both are appended in their order.
    if (others.haveEndIn(*clone) && !own.haveEndIn(*clone)) {
      // The slot cannot be empty here, because a key was found down in it. The clone is linked to
      // the old head before the slot gives up its reference, or the old chain could be freed in
      // between.
      clone->setNextEvent(slot);
      slot->release();
      clone->retain();
      slot = clone;
      continue;
    }
    own.follow(*clone);
    last ? last->setNextEvent(clone) : void(first = clone);
    last = clone;
  }
  // The other clones were linked to each other first, so the slot's chain is walked only once. If
  // every clone went to the front, first is null and nothing happens.
  addMidiEvent(slot, first);
}
}  // namespace

MediaBuffer* MediaBuffer::newBuffer(MemoryManager* mm, unsigned portType, unsigned elementSize, unsigned count) {
  MediaBuffer* buffer = make(mm);
  buffer->portType_ = portType;
  buffer->elementSize_ = elementSize;
  buffer->rawNumElements_ = buffer->numActiveElements_ = count;
  buffer->block_.resize(size_t(count) * elementSize);
  buffer->window_ = buffer->block_.data();
  return buffer;
}

void MediaBuffer::fields(Fields& f) {
  f.emptySegment();
  f.segment();
  uint32_t flags = 0;
  f.u32(flags);
  f.u32(portType_);
  f.u32(elementSize_);
  const bool hasData = portType_ == kCvPort || portType_ == kAudioPort;
  rawNumElements_ = hasData ? f.count(rawNumElements_, 4) : rawNumElements_;
  if (!hasData) f.u32(rawNumElements_);
  f.u32(numActiveElements_);
  f.u32(writeIndex_);
  f.requiredSoFar();
  if (f.reading()) {
    // Sizes that were read are brought into agreement before memory is made from them: the element
    // size follows from the port type, the count stops at 1,048,576, and the active count and
    // write index cannot exceed what lies above them. The block is zeroed so that MIDI slots begin
    // as null pointers.
    elementSize_ = portType_ == kMidiPort || portType_ == kClockPort ? 8 : 4;
    rawNumElements_ = std::min(rawNumElements_, 1u << 20);
    numActiveElements_ = std::min(numActiveElements_, rawNumElements_);
    writeIndex_ = std::min(writeIndex_, numActiveElements_);
    block_.assign(size_t(rawNumElements_) * elementSize_, 0);
    window_ = block_.data();
  }
  if (hasData && f.streaming())
    for (uint32_t i = 0; i < rawNumElements_; ++i) f.f32(reinterpret_cast<float*>(block_.data())[i]);
  if (portType_ != kMidiPort || f.streaming()) return;
  for (uint32_t i = 0; i < rawNumElements_; ++i) {  // chains travel with their buffer
    // The slot is a raw pointer that owns a reference. adopt() takes it over without counting
    // again and detach() gives it back, so the chain is neither leaked nor released by the
    // temporary Ref.
    Ref<MidiEvent> chain = Ref<MidiEvent>::adopt(reinterpret_cast<MidiEvent**>(block_.data())[i]);
    f.own(chain);
    reinterpret_cast<MidiEvent**>(block_.data())[i] = chain.detach();
  }
}

// The block is plain bytes to its vector, which would drop the pointers without releasing the
// events. All slots are visited, not just the window, since other parts of the pass may have left
// events.
void MediaBuffer::deInit() { clearWholeMidi(); }

void MediaBuffer::clearWholeMidi() {
  for (MidiEvent*& slot : wholeMidi())
    if (MidiEvent* chain = std::exchange(slot, nullptr)) chain->release();
}

std::span<MidiEvent*> MediaBuffer::wholeMidi() {
  return {reinterpret_cast<MidiEvent**>(block_.data()), portType_ == kMidiPort ? rawNumElements_ : 0};
}

void MediaBuffer::adjustBuffers(const RenderContext& context) {
  if (portType_ != kCvPort && portType_ != kMidiPort && portType_ != kClockPort) return;  // one value for a whole pass
  // Limiting the offset first keeps the unsigned subtraction below from wrapping. With 64
  // elements, offset 48 and 32 control frames, the window begins at element 48 and has 16 active
  // ones.
  const unsigned offset = std::min(context.controlFrameOffset, rawNumElements_);
  numActiveElements_ = std::min(context.controlFrames, rawNumElements_ - offset);
  window_ = block_.data() + size_t(offset) * elementSize_;
}

void MediaBuffer::zeroBufferData() { MediaBuffer::zeroBufferData(numActiveElements_); }

void MediaBuffer::zeroBufferData(unsigned count) {
  count = std::min(count, numActiveElements_);
  if (portType_ == kMidiPort) {
    for (MidiEvent** slot = midi(); slot != midi() + count; ++slot)
      if (MidiEvent* chain = std::exchange(*slot, nullptr)) chain->release();
  } else {
    std::memset(window_, 0, size_t(count) * elementSize_);
  }
  writeIndex_ = 0;
}

bool MediaBuffer::isEmpty() const {
  // Other port types answer false even without active elements; a MIDI window of length zero
  // counts as empty.
  return portType_ == kMidiPort && std::all_of(midi(), midi() + numActiveElements_, [](MidiEvent* e) { return !e; });
}

unsigned MediaBuffer::copyFrom(const MediaBuffer& source, const RenderContext& context, unsigned first) {
  // Starting exactly at the end means there is nothing left to copy. That is tested before
  // isFull(), so it raises no error.
  if (source.portType_ != kMidiPort || portType_ != kMidiPort || first == context.controlFrames) return 0;
  if (isFull()) {
    error("MediaBuffer.copyFrom, buffer full!, this: %p\n", static_cast<void*>(this));
    return 0;
  }
  if (first > context.controlFrames) {
    error("MediaBuffer.copyFrom, start samp (%u) > num samp (%u)\n", first, context.controlFrames);
    return 0;
  }
  // Takes the smaller of what is left to copy and what still fits: with 32 control frames, first
  // 20, 16 active elements and write index 10, it is min(12, 6) = 6. The caller can go on from
  // first + 6.
  const unsigned count = std::min(context.controlFrames - first, numActiveElements_ - writeIndex_);
  for (unsigned i = 0; i < count; ++i, ++writeIndex_) addClones(midi()[writeIndex_], source.midi()[first + i]);
  return count;
}

void MediaBuffer::addFrom(const MediaBuffer& source) {
  const unsigned count = std::min(numActiveElements_, source.numActiveElements_);
  if (portType_ == kCvPort && source.portType_ == kCvPort) {
    platform::add(cv(), source.cv(), count);
  } else if (portType_ == kClockPort && source.portType_ == kClockPort) {
    std::transform(beats(), beats() + count, source.beats(), beats(), std::plus());
  } else if (portType_ == kMidiPort && source.portType_ == kMidiPort) {
    for (unsigned i = 0; i < count; ++i) addClones(midi()[i], source.midi()[i]);
  }
}

// The event may be the head of a chain, which is then appended whole. An empty slot takes a
// reference of its own. The walk also looks for the event itself, because linking it behind itself
// would close a ring that later walks never leave.
void addMidiEvent(MidiEvent*& slot, MidiEvent* event) {
  if (!event) return;
  if (!slot) {
    event->retain();
    slot = event;
    return;
  }
  MidiEvent* last = slot;
  while (last != event && last->getNextEvent()) last = last->getNextEvent();
  if (last == event)
    return event->error("StdMod.addMidiOutputEv, double add: %p type: %u\n", static_cast<void*>(event),
                        event->getEventType());
  last->setNextEvent(event);
}

MediaBufferAudio* MediaBufferAudio::newBuffer(MemoryManager* mm, unsigned frames, unsigned channels, bool lock) {
  MediaBufferAudio* buffer = make(mm);
  buffer->allocate(frames, channels, lock);
  return buffer;
}

MediaBufferAudio* MediaBufferAudio::newAudioBuffer(MemoryManager* mm, const EngineContext* context, unsigned channels) {
  return newBuffer(mm, context->audioBufferLength, channels);
}

void MediaBufferAudio::allocate(unsigned frames, unsigned channels, bool lock) {
  if (!channels) error("MediaBufferAudio.init, no channels!\n");
  portType_ = kAudioPort;
  ownChannels_ = std::min(channels, kMaxChannels);
  if (const size_t bytes = size_t(frames) * sizeof(float) * ownChannels_) {
    // The pool limit of 131,072 bytes is 16,384 frames in stereo. Anything larger, or a locked
    // buffer of any size, goes into pages.
    if (!lock && bytes <= kMaxPooledBytes) {
      samples_ = static_cast<float*>(std::memset(quarlo_base::allocBlock(bytes), 0, bytes));
    } else if ((pages_ = SamplePages::alloc(bytes, lock))) {
      samples_ = pages_->samples();
    } else {
      frames = 0;
    }
  }
  // The frame count has to be set before setOwnBuffer(), which uses it as the distance between
  // channels.
  rawNumElements_ = numActiveElements_ = frames;
  setOwnBuffer();
}

// The other buffer's samples must be in pages: share() is what keeps them alive, and without pages
// both deInit() calls would free the same block. The raw count is taken over as it is, since it
// gives the distance between the channels.
void MediaBufferAudio::showSamplesOf(const MediaBufferAudio& other) {
  portType_ = kAudioPort;
  ownChannels_ = other.ownChannels_;
  rawNumElements_ = other.rawNumElements_;
  numActiveElements_ = quarlo_base::currentValue(other.numActiveElements_);  // a take may just be ending
  samples_ = other.samples_;
  if ((pages_ = other.pages_)) pages_->share();
  setOwnBuffer();
}

void MediaBufferAudio::deInit() {
  // pages_ tells who owns samples_. Pointers from setExternalBuffer() are not freed here, as they
  // are kept only in bases_ and channels_.
  if (pages_) {
    pages_->letGo();
  } else if (samples_) {
    quarlo_base::freeBlock(samples_);
  }
}

void MediaBufferAudio::setOwnBuffer() {
  numChannels_ = ownChannels_;
  for (unsigned i = 0; i < numChannels_; ++i)
    bases_[i] = channels_[i] = samples_ ? samples_ + size_t(i) * rawNumElements_ : nullptr;
}

// Only the pointers are copied, so their owner must keep the samples alive while they are in use.
// Each channel needs at least rawNumElements_ frames, because adjustBuffers() limits the window by
// that count.
void MediaBufferAudio::setExternalBuffer(std::span<float* const> channels) {
  if (channels.empty()) return setOwnBuffer();
  numChannels_ = unsigned(std::min<size_t>(channels.size(), kMaxChannels));
  std::copy_n(channels.begin(), numChannels_, bases_);
  std::copy_n(channels.begin(), numChannels_, channels_);
}

void MediaBufferAudio::adjustBuffers(const RenderContext& context) {
  adjustBuffers(context.audioFrames, context.audioFrameOffset);
}

void MediaBufferAudio::adjustBuffers(unsigned frames, unsigned offset) {
  offset = std::min(offset, rawNumElements_);
  numActiveElements_ = std::min(frames, rawNumElements_ - offset);
  // Counted from bases_ rather than from the current pointers, so repeated calls do not add up
  // their offsets.
  for (unsigned i = 0; i < numChannels_; ++i) channels_[i] = bases_[i] + offset;
}

void MediaBufferAudio::sanitize(unsigned frames) {
  // The window's offset is not stored. It is recovered from channel 0, which stands for all
  // channels because they move together.
  adjustBuffers(frames, numChannels_ ? unsigned(channels_[0] - bases_[0]) : 0);
}

void MediaBufferAudio::zeroBufferData() { MediaBufferAudio::zeroBufferData(numActiveElements_); }

void MediaBufferAudio::zeroBufferData(unsigned frames) {
  for (unsigned i = 0; i < numChannels_; ++i) std::fill_n(channels_[i], std::min(frames, numActiveElements_), 0.f);
  writeIndex_ = 0;
}

void MediaBufferAudio::decrementZoneRefCount() {
  if (zoneRefCount_ <= 0)
    return error("MediaBufferAudio, decrementZoneRefCount(), ref count already zero!, this: %p\n",
                 static_cast<void*>(this));
  --zoneRefCount_;
}

unsigned MediaBufferAudio::copyFrom(const MediaBuffer& source, const RenderContext& context, unsigned first) {
  const auto* audio = dynamic_cast<const MediaBufferAudio*>(&source);
  return audio ? copyFrom2(*audio, first, context.audioFrames) : 0;
}

unsigned MediaBufferAudio::copyFrom2(const MediaBufferAudio& source, unsigned start, unsigned end) {
  if (source.numChannels_ != numChannels_) {
    error("MediaBufferAudio.copyFrom, channel mismatch!\n");
    return 0;
  }
  if (end < start) error("MediaBufferAudio.copyFrom, start samp (%u) > num samp (%u)\n", start, end);
  // With 256 active source frames, a request for 200 to 512 ends at 256 and leaves 56 frames. If
  // the range was reversed or starts behind the source's end, the next line returns 0.
  end = std::min(end, source.numActiveElements_);
  if (end <= start) return 0;
  if (isFull()) {
    error("MediaBufferAudio.copyFrom, buffer full!\n");
    return 0;
  }
  const unsigned count = std::min(end - start, numActiveElements_ - writeIndex_);
  for (unsigned i = 0; i < numChannels_; ++i)
    std::copy_n(source.channels_[i] + start, count, channels_[i] + writeIndex_);
  writeIndex_ += count;
  return count;
}

// Unlike the base class, this refuses a source with fewer active frames instead of adding the
// shorter part. Channel counts may differ: only the channels that both have are added, so a mono
// source reaches just channel 0.
void MediaBufferAudio::addFrom(const MediaBuffer& source) {
  const auto* audio = dynamic_cast<const MediaBufferAudio*>(&source);
  if (!audio) return error("MBAudio.addFrom, wrong source type!\n");
  const unsigned count = numActiveElements_;
  if (audio->numActiveElements_ < count)
    return error("MBAudio.addFrom, buffer mismatch!!, this: %p srcBuff: %p numSamp: %u ourNumSamp: %u\n",
                 static_cast<void*>(this), static_cast<const void*>(audio), audio->numActiveElements_, count);
  if (count && (!channels_[0] || !audio->channels_[0]))
    return error("MBAudio.addFrom, null buffer list, src: %p dest: %p\n", static_cast<void*>(audio->channels_[0]),
                 static_cast<void*>(channels_[0]));
  for (unsigned i = 0; i < std::min(numChannels_, audio->numChannels_); ++i)
    platform::add(channels_[i], audio->channels_[i], count);
}

}  // namespace quarlo_model

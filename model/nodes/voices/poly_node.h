#pragma once
#include <ranges>

#include "model/nodes/voice_owner.h"
#include "model/nodes/voices/synth_node.h"
#include "model/runtime/events/midi_event.h"
#include "platform/midi_bytes.h"

namespace quarlo_node {

// A fixed pool of voices: it turns notes into starts and releases, and sums the voices that sound. Its owner gives it
// all events of a block, each with its slot, and then pulls it. An envelope that the owner releases for a note-off
// waits for that slot by itself.
class PolyNode : public Class<PolyNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("nply"), "PolyNode", "PolyNode"};
  static constexpr unsigned kZoneTriggerChannel = 99;  // a note on it makes a voice that tells the owner of its end
  using Voices = std::vector<SynthNode*, PoolAllocator<SynthNode*>>;  // the graph holds them

  static PolyNode* newPolyNode(MemoryManager*, NodeGraph*);
  void offlineSetup(EngineContext*) override;  // makes a stereo buffer to mix in, unless it was given one
  void reset() override;                       // silent at once; waiting notes are forgotten
  MediaBuffer* render(RenderContext*, MediaBuffer*) override;

  void addSynthNode(SynthNode*);
  unsigned numSynthNodes() const { return unsigned(voices_.size()); }
  SynthNode* getSynthNode(unsigned index) const { return voices_[index]; }
  const Voices& allSynthNodes() const { return voices_; }
  const Voices& activeSynthNodes() const { return active_; }  // oldest first; a hard stop changes the list
  unsigned getNumActiveVoices() const { return unsigned(active_.size()); }
  SynthNode* getActiveVoice(unsigned index) const { return active_[index]; }
  auto activeSynthNodesForZone(int zone) const {
    return active_ | std::views::filter([zone](const SynthNode* voice) { return voice->getZone() == zone; });
  }
  bool hasNoteOfZone(int zone) const;  // that sounds, or waits for a voice

  VoiceOwner* getOwnerModule() const { return owner_; }
  void setOwnerModule(VoiceOwner* owner) { owner_ = owner; }
  void setChokeNode(PolyNode* pool) { choked_ = pool; }  // which every note that starts here silences; not held
  // How many notes sound at once; 0: as many as there are voices. Voices beyond that let a note begin in time while the
  // one that gives way to it still fades. Unless the number is 1, keys that are down may take all but one of them.
  void setNumVoices(unsigned number) { numVoices_ = number; }
  // A note that ends while it still waits for its voice is forgotten. But a drum's sound is all in its release.
  void setPlaysEndedNotes(bool plays) { playsEndedNotes_ = plays; }
  int getMinNoteNum() const { return minNote_; }
  void setMinNoteNum(int note) { minNote_ = note; }
  int getMaxNoteNum() const { return maxNote_; }
  void setMaxNoteNum(int note) { maxNote_ = note; }

  void handleMidiEvent(MidiEvent*, unsigned slot);  // the slot: a control frame of the block that is rendered next
  void startNote(SynthNode*, MidiEvent*, unsigned slot);
  void endNote(SynthNode*, MidiEvent*, unsigned slot);
  void abortAll(unsigned slot = 0);  // a quick release, there; waiting notes are forgotten

  void nodeIsFree(SynthNode*);           // from a voice that has fallen silent
  void deactivateSynthNode(SynthNode*);  // no longer active, but not free either

  // Where in its buffer the last sampler voice stopped, from 0 to 1.
  float getLastVoideEndSampleIndex() const { return lastVoiceEnd_; }
  void setLastVoideEndSampleIndex(float position) { lastVoiceEnd_ = position; }

 private:
  struct WaitingNote {
    unsigned channel;
    float note, velocity;
    int zone;
    bool hasEnded = false;
  };
  void noteOn(MidiEvent*, unsigned slot);
  void noteOff(MidiEvent*, unsigned slot);
  bool makeRoom(unsigned slot);

  Voices voices_, free_, active_;
  std::vector<WaitingNote, PoolAllocator<WaitingNote>> waiting_;  // for the voices that were stolen for them
  VoiceOwner* owner_ = nullptr;
  PolyNode* choked_ = nullptr;
  unsigned numVoices_ = 0;
  int minNote_ = 0, maxNote_ = midi::kHighestNote;
  float lastVoiceEnd_ = 0;
  bool playsEndedNotes_ = false;
};

}  // namespace quarlo_node

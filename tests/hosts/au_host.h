/*
 * Loads an AU library and drives one unit through the unit's own selector table, as a host would.
 * The constructor opens the unit and sets its formats and callbacks; a test then initializes it
 * through call and asks for blocks with render. The members frame, beat and playing are the host's
 * transport: render moves them on after the unit has run, and the callbacks report beat and
 * playing to the unit. MIDI that the unit sends comes back through hear and gathers in played.
 */
#pragma once
#include <dlfcn.h>

#include <array>
#include <cstring>
#include <optional>
#include <stdexcept>
#include <string>

#include "hosts/played_midi.h"
#include "plugins/au/abi.h"

// A host with one unit of an AU library, open but not initialized: 48 kHz, 120 beats a minute, stopped at the start.
class AuHost {
 public:
  static constexpr double kRate = 48000;
  static constexpr uint32_t kBlock = 256, kLongestBlock = 4096;

  // For a name X the library has to export XFactory and XEntry. The unit is opened before any
  // property is set, and it gets this pointer for its callbacks.
  AuHost(const std::string& library, const std::string& name) {
    void* loaded = dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!loaded) throw std::runtime_error(dlerror());
    unit = reinterpret_cast<au::Interface* (*)(const au::Description*)>(dlsym(loaded, (name + "Factory").c_str()))({});
    entry = reinterpret_cast<decltype(entry)>(dlsym(loaded, (name + "Entry").c_str()));
    // Gives up the host's own reference to the library. The calls that follow still go into its
    // code, so something else has to keep it loaded.
    dlclose(loaded);
    unit->open(unit, this);
    for (const au::Scope scope : {au::kInput, au::kOutput}) set(au::kSampleRate, kRate, scope);
    set(au::kMaxFrames, kBlock);
    set(au::kHostCallbacks, callbacks());
    set(au::kMidiOutputCallback, au::MidiCallback{hear, this});
  }
  ~AuHost() { close(); }
  // The unit keeps a pointer to this host, and two hosts with the same unit would close it twice.
  AuHost(const AuHost&) = delete;
  void close() {
    if (unit) unit->close(unit);
    // Makes a second close harmless, as the destructor calls it again after a test has done so.
    unit = nullptr;
  }

  // The function is cast to the types of the arguments as they are passed, and nothing converts
  // them to the real signature. Callers must therefore give exact types: 0u and not 0, a const
  // void pointer and not a typed one.
  template <class... Arguments>
  au::Status call(au::Selector selector, Arguments... arguments) {
    return reinterpret_cast<au::Status (*)(void*, Arguments...)>(unit->lookup(selector))(unit, arguments...);
  }
  template <class T>
  au::Status set(uint32_t id, const T& value, au::Scope scope = au::kGlobal) {
    return call(au::kSetProperty, id, scope, 0u, static_cast<const void*>(&value), uint32_t(sizeof value));
  }
  // Asks in the global scope; a status other than kOk becomes an empty optional.
  template <class T>
  std::optional<T> get(uint32_t id, uint32_t element = 0) {
    T value{};
    uint32_t size = sizeof value;
    if (call(au::kGetProperty, id, au::kGlobal, element, static_cast<void*>(&value), &size) != au::kOk) return {};
    return value;
  }
  au::Status midi(uint32_t status, uint32_t data1, uint32_t data2, uint32_t at = 0) {
    return call(au::kMidiEvent, status, data1, data2, at);
  }

  std::vector<uint8_t> save(const std::string& key = "Quarlo_Stack") {
    for (const au::Dictionary::Entry& entry : savedEntries()) {
      const auto* bytes = static_cast<const uint8_t*>(entry.data);
      if (entry.key == key) return {bytes, bytes + entry.size};
    }
    return {};
  }
  au::Status restore(const std::vector<uint8_t>& stack, const std::string& name = "Untitled") {
    std::vector<au::Dictionary::Entry> entries = savedEntries();
    // Entries with data, such as the old name and stack, give way to the ones added below; those
    // without data go back as the unit gave them. An empty stack leaves its key out altogether.
    std::erase_if(entries, [](const au::Dictionary::Entry& entry) { return entry.data; });
    entries.push_back({"name", 0, name.data(), name.size()});
    if (!stack.empty()) entries.push_back({"Quarlo_Stack", 0, stack.data(), stack.size()});
    const au::Dictionary dictionary{entries.size(), entries.data()};
    // The property's value is the pointer itself, so what is passed is the address of a pointer,
    // the same form in which savedEntries reads it.
    return set(au::kClassInfo, &dictionary);
  }

  au::Status render(uint32_t frames) {
    // Two buffers of one channel each: 256 frames are 1024 bytes in each. More than kLongestBlock
    // frames would run past the end of out.
    const auto bytes = uint32_t(frames * sizeof(float));
    au::BufferList list{2, {{1, bytes, out[0].data()}, {1, bytes, out[1].data()}}};
    const au::TimeStamp time{.sample = double(frame), .flags = au::TimeStamp::kHasSample};
    uint32_t flags = 0;
    const au::Status status = call(au::kRender, &flags, &time, 0u, frames, &list);
    // The position moves after the call, so callbacks during it see the start of the block. At 120
    // beats a minute there are two beats a second, so 24000 frames make one beat.
    frame += frames;
    if (playing) beat += frames * 2 / kRate;
    return status;
  }
  void run(int64_t frames) {
    // 600 frames become blocks of 256, 256 and 88.
    for (; frames > 0; frames -= kBlock) render(uint32_t(std::min<int64_t>(frames, kBlock)));
  }
  void play(double from = 0) {  // frames count from here
    beat = from;
    playing = true;
    frame = 0;
    played.clear();
  }
  au::HostCallbacks callbacks() {
    // The lambdas capture nothing, so that they can be plain function pointers, and find the host
    // through self. Of the transport's answers just the playing flag is written; the others keep
    // what the unit had put there.
    return {this,
            [](void* self, double* beat, double* tempo) {
              *beat = static_cast<AuHost*>(self)->beat;
              *tempo = 120;
              return au::Status{au::kOk};
            },
            nullptr,
            [](void* self, bool* playing, bool*, double*, bool*, double*, double*) {
              *playing = static_cast<AuHost*>(self)->playing;
              return au::Status{au::kOk};
            }};
  }

  au::Interface* unit;
  au::Status (*entry)(const au::EntryCall*, au::Interface*);
  double beat = 0;
  bool playing = false;
  int64_t frame = 0;
  std::array<std::array<float, kLongestBlock>, 2> out{};
  std::vector<PlayedMidi> played;  // message by message

 private:
  std::vector<au::Dictionary::Entry> savedEntries() {
    // Copies the entries but not the bytes they point to, which stay with the unit's dictionary.
    // The unit has to answer this property, as the optional is read without a test.
    const au::Dictionary* saved = *get<const au::Dictionary*>(au::kClassInfo);
    return {saved->entries, saved->entries + saved->count};
  }
  static au::Status hear(void* self, const au::TimeStamp* time, uint32_t, const au::PacketList* list) {
    const uint8_t* at = list->packets;
    for (uint32_t i = 0; i < list->count; ++i) {
      au::PacketList::Head head;
      // Packets follow one another without padding, so a head may lie at an address that does not
      // suit its type; hence the copy.
      std::memcpy(&head, at, sizeof head);
      at += sizeof head;
      for (const uint8_t *end = at + head.length, *next; at < end; at = next) {
        // Program change and channel pressure have two bytes, the other channel messages three:
        // 0xd5 masks to 0xc0 and gives two, 0x90 masks to 0x80 and gives three. Each message needs
        // its own status byte.
        next = at + ((*at & 0xe0) == 0xc0 ? 2 : 3);
        static_cast<AuHost*>(self)->played.push_back({int64_t(time->sample) + int64_t(head.frame), {at, next}});
      }
    }
    return au::kOk;
  }
};

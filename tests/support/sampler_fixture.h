/*
 * Runs the application without a sound card and lets a test play it by hand. begin() builds a
 * stack of source, sampler and tap; commands then travel from the Ui through the dispatcher to the
 * engine, which play() drives block by block. The source supplies the input, and the tap collects
 * the output for listen(). What a command changes can be seen only after blocks have run, so many
 * helpers end in settle(). Two flags alter the flow: one holds back the dispatcher, the other puts
 * the engine under the guard.
 */
#pragma once
#include "model/dispatcher/entity_handover.h"
#include "model/media/files/file_utils.h"
#include "model/modules/clock/groove_clock.h"
#include "model/modules/samplers/live/sample_kit.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/param_change.h"
#include "model/runtime/primitive/param_value_groups.h"
#include "platform/files.h"
#include "platform/sound_file.h"
#include "support/application_fixture.h"
#include "support/realtime_guard.h"
#include "support/sound_probes.h"
#include "support/test_files.h"

#include <thread>

// The whole program at 48 kHz with a live sampler or a kit between a source and a tap, worked by the messages that its
// editor sends. Time passes only in play(); while `guarded`, the engine runs under the real-time guard.
class SamplerFixture : public ApplicationFixture, protected quarlo_module::SamplerIds, private platform::AudioClient {
 protected:
  using MultiSampler = quarlo_module::MultiSampler;
  using ModelEditCommand = quarlo_event::ModelEditCommand;
  using Object = quarlo_base::Object;
  using ParamValue = quarlo_primitive::ParamValue;
  using Make = std::function<Object*(MemoryManager*)>;
  static constexpr unsigned kRate = 48000;

  // The cast is needed because AudioClient is a private base, which make_unique could not convert
  // to by itself.
  SamplerFixture() { device = std::make_unique<platform::ManualAudio>(static_cast<AudioClient&>(*this), 2, 2, kRate); }

  // Objects for messages.
  static Make whole(int n) {
    // Nothing is built yet. The maker runs inside post(), so that the object comes from the memory
    // manager of the domain that sends it.
    return [n](MemoryManager* mm) { return quarlo_base::Integer::newInteger(mm, n); };
  }
  static Make real(float x) {
    return [x](MemoryManager* mm) { return quarlo_base::Float::newFloat(mm, x); };
  }
  static Make text(std::string s) {
    return [s](MemoryManager* mm) { return quarlo_base::String::newFromCString(mm, s); };
  }
  static Make listOf(std::vector<Make> items) {
    // Holds the makers by value, as the list may be built after the caller's vector is gone. List
    // and items come from the same memory manager.
    return [items](MemoryManager* mm) {
      auto* list = quarlo_base::ArrayList::newArray(mm);
      for (const Make& item : items) list->add(item(mm));
      return list;
    };
  }
  static Make stretch(float start, float end, int type) {
    return [=](MemoryManager* mm) { return quarlo_model::ParamValueTriple::newPair(mm, start, end, type); };
  }

  // The project -------------------------------------------------------------------------------------------------------
  void begin(const char* type = MultiSampler::kClass.refString) {
    // Static, so the descriptions are made once for the whole test program, however many tests
    // call begin().
    static const bool described = SoundSource::createModuleMeta() && SoundTap::createModuleMeta();
    ASSERT_TRUE(described);
    quarlo_base::addObjectMetas(std::vector{SoundSource::newMeta(), SoundTap::newMeta()});
    app->createSession("Song");
    settle();
    put<SoundSource>(1);
    // The sampler is created by a command like the editor's. Each of the three modules is settled
    // before the next, so indexes 1, 2 and 3 are filled in order.
    post(createCommand(type, 2));
    settle();
    put<SoundTap>(3);
    inEngine([&] {
      // The audio input is wired only if the module has that port; MIDI and the output are wired
      // in either case.
      if (sampler()->getPortByParamId(kFirstInput)) cable(source(), SoundSource::kAudioOut, sampler(), kFirstInput);
      cable(source(), SoundSource::kMidiOut, sampler(), kMidiIn);
      cable(sampler(), kFirstOutput, tap(), SoundTap::kAudioIn);
    });
    play(kRate / 10);
  }
  // Buffer 0 is a loop, and zone 1 is its loop zone.
  void beginLooper(float seconds) {
    begin();
    for (unsigned id : {kRecEnable, kLooperMode}) set(id, 0, 1);
    // The blank buffer is requested before the zone that is to lie on it.
    command(kMakeBlankBuffer, real(seconds), whole(0));
    command(kAddZone, stretch(0, 100, kLoopZone), whole(0));
    settle();
  }
  template <class Type>
  void put(int index, unsigned flags = quarlo_event::kMecNoAutoConnect) {
    {
      quarlo_model::Dispatcher& hub = app->getDispatcher();
      // Ends with the inner block, before settle() lets the other domains run.
      const quarlo_base::DomainScope scope(hub);
      Type* module = Type::newModule(hub.mm());
      // The new module takes the scope of its stack before it is sent to the engine.
      quarlo_model::moveToScope(module, stack()->getEntityId().scope);
      auto* request =
          ModelEditCommand::newCreateModuleCmd(hub.mm(), nullptr, ui(), dispatcher(), stack()->getEntityId(), 0);
      request->setIndex(index);
      request->setFlags(flags);
      quarlo_model::sendToEngine(hub, module, request);
    }
    settle();
  }
  void save(const std::string& path) {
    post(saveCommand(path));
    settle();
  }
  void close() {
    guarded = false;  // source and tap use the heap
    post(closeCommand());
    settle();
  }
  void open(const std::string& path) {
    app->openSession(path);
    settle();
  }

  // Null while there is no session, which first() and the getters built on it pass on as null.
  quarlo_model::Group* stack(unsigned index = 1) { return session() ? session()->getGroup(index) : nullptr; }
  template <class Type>
  Type* first(unsigned stackIndex = 1) {
    for (size_t i = 0; stack(stackIndex) && i < stack(stackIndex)->getNumModules(); ++i)
      if (auto* module = dynamic_cast<Type*>(stack(stackIndex)->getModule(i))) return module;
    return nullptr;
  }
  MultiSampler* sampler() { return first<MultiSampler>(); }
  SoundSource* source() { return first<SoundSource>(); }
  SoundTap* tap() { return first<SoundTap>(); }

  // The editor's messages: they arrive with the next block ------------------------------------------------------------
  template <class Maker>
  void post(Maker make) {
    {
      // The command is built and sent within the Ui's domain, and the scope closes before the
      // dispatcher takes its turn.
      const quarlo_base::DomainScope scope(app->getUi());
      app->getUi().sendCommand(make(app->getUi().mm()));
      app->getUi().finishPass();
    }
    // While the dispatcher is held, the command waits; once the flag is cleared, the next play()
    // or post() moves it on.
    if (!dispatcherIsHeld) app->getDispatcher().pass(0);
  }
  void set(unsigned id, unsigned index, ParamValue value) {
    // Capturing by reference is enough, as post() runs the maker before it returns.
    post([&](MemoryManager* mm) {
      return quarlo_event::ParamChangeCommand::newSetParamCmd(mm, ui(), sampler()->getEntityId(), id, index, value, 0);
    });
  }
  void command(unsigned type, const Make& arg = {}, const Make& value = {}) {
    post([&](MemoryManager* mm) {
      // An empty maker becomes a null argument.
      return quarlo_event::StandardCommand::newStandardCmd(mm, ui(), sampler()->getEntityId(), type,
                                                           arg ? arg(mm) : nullptr, value ? value(mm) : nullptr);
    });
  }
  void load(int buffer, const std::vector<std::string>& paths, int action = quarlo_model::kNewBuffer) {
    std::vector<Make> files;
    for (const std::string& path : paths) files.push_back(text(path));
    post([&](MemoryManager* mm) {
      // The place is a pair of numbers, buffer first and action second; the files travel as a list
      // of strings.
      auto* where = quarlo_model::ParamValueArray::newArray(mm);
      for (int number : {buffer, action}) where->add(number);
      return quarlo_event::PropertyCommand::newSetPropertyCmd(mm, ui(), sampler()->getEntityId(), kPropLoadAudioFiles,
                                                              where, listOf(files)(mm));
    });
    settle();
  }
  void listenTo(unsigned propertyId) {
    const quarlo_base::DomainScope scope(app->getUi());
    app->getUi().subscribeToPropertyChange(ui(), sampler()->getEntityId(), propertyId);
  }
  Object* lastNotice(unsigned propertyId) const {
    // Searches from the newest event back. Null means that there was no such notice, or that its
    // value was null. The object belongs to the event in `told`.
    for (auto event = told.rbegin(); event != told.rend(); ++event)
      if (auto* notice = dynamic_cast<quarlo_event::PropertyChangedMessage*>(event->get());
          notice && notice->propertyId == propertyId)
        return notice->value;
    return nullptr;
  }
  std::string userError() const {
    const auto* message = find<quarlo_event::StandardMessage>(quarlo_event::kUserError);
    return message ? as<quarlo_base::String>(message->getValue())->str() : "";
  }
  // Reads the module itself, so a value from set() does not show before blocks have been played.
  float get(unsigned id, unsigned index = 0) { return sampler()->getFloatParamById(id, index); }

  // Sound -------------------------------------------------------------------------------------------------------------
  void play(unsigned frames) {
    // Cuts the time into blocks: with 512 frames a block, 1100 frames run as 512, 512 and 76.
    for (unsigned count; (count = std::min(frames, block)); frames -= count) {
      // The tap's vectors get their room here, outside the guard, so that their growth during the
      // block is not counted as an allocation of the engine. Doubling keeps this rare. The tap is
      // looked up anew for each block, as it may have gone.
      if (SoundTap* ear = tap())
        for (auto* side : {&ear->left, &ear->right})
          if (side->capacity() < side->size() + count) side->reserve(2 * (side->size() + count));
      device->run(count);
      if (!dispatcherIsHeld) app->getDispatcher().pass(0);
      app->pass();
    }
  }
  bool playUntil(const std::function<bool()>& done, unsigned framesInStep = 64) {  // while another thread works
    // Sleeping gives the other thread real time to work. After 100000 steps, at least 30 seconds,
    // it gives up and returns what done() says then.
    for (int i = 0; i < 100000 && !done(); ++i, std::this_thread::sleep_for(std::chrono::microseconds(300)))
      play(framesInStep);
    return done();
  }
  void settle() {  // every request is answered, and little time passes
    // 16 rounds of 8 frames are 128 frames, under 3 ms at 48 kHz. Many short blocks give messages
    // many chances to go back and forth.
    for (int round = 0; round < 16; ++round) play(8);
  }
  void feed(float level) {
    source()->play([level](unsigned, long) { return level; });
  }
  std::vector<float> listen(unsigned frames) {  // to the left side of Out 1
    // The tap keeps all it has heard, so the size before playing marks where the new part begins.
    const size_t from = tap()->left.size();
    play(frames);
    return {tap()->left.begin() + long(from), tap()->left.end()};
  }
  std::vector<float> audioOf(unsigned buffer) {
    // Copies the first channel; a buffer without audio gives an empty vector.
    const quarlo_model::MediaBufferAudio* audio = sampler()->getBufferInfo(buffer)->audio;
    return audio ? std::vector(audio->frames(0).begin(), audio->frames(0).end()) : std::vector<float>();
  }
  void hold(unsigned button, unsigned frames, unsigned buffer = 0) {
    set(button, buffer, 1);
    // The press arrives with the first of these blocks. The release is sent after the last one, so
    // the engine learns of it only when the test plays on.
    play(frames);
    set(button, buffer, 0);
  }
  std::string soundFile(const std::string& name, unsigned frames, const std::function<float(long)>& sample,
                        double rate = kRate) {
    std::vector<float> samples(frames);
    // The function is given the frame number, not a time, so `rate` does not change the samples
    // written.
    for (unsigned i = 0; i < frames; ++i) samples[i] = sample(i);
    return writeSoundFile(folder / name, samples, rate, platform::SoundFile::kFloatBits,
                          platform::SoundContainer::aiff);
  }

  // The most frames in one engine call. It must not be 0, or play() would end at once.
  unsigned block = 512;
  bool dispatcherIsHeld = false, guarded = false;
  // Adds up over all guarded blocks; nothing here sets it back.
  RealtimeFaults faults;

 private:
  void render(const platform::AudioBlock& audio) noexcept override {
    // Optional, so that the scope can begin inside the `if` and still last until the engine has
    // returned.
    std::optional<RealtimeScope> realtime;
    if (guarded) realtime.emplace(faults);
    app->getEngine().render(audio);
  }
  static void cable(quarlo_model::StandardModule* from, unsigned out, quarlo_model::StandardModule* to, unsigned in) {
    // Old references are dropped first, so the input is left with this one source. The connection
    // is kept at the receiving module, which is why that one is updated.
    to->clearPortRefList(in);
    to->addPortRefParam(in, from->getPortByParamId(out)->getPortRef());
    to->updateConnections(in);
  }
};

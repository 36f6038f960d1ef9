/*
 * Keeps sounds and their paths under the same place numbers and brings them in from files in two
 * ways. preProdSetup reads stored paths directly, while requestSample sends off a request whose
 * answer comes back through handleEvent to sampleArrived and ends in setSample. currentPath_
 * mirrors the path of the current place, so updateCurrentPath has to follow a change to paths_.
 * Subclasses learn of a replaced sample through sampleWasChanged.
 */
#include "model/modules/samplers/players/sample_module.h"

#include "model/media/recordings/sample_events.h"
#include "model/rack/module/module_stack.h"
#include "model/rack/port/engine_buses.h"
#include "model/runtime/events/property.h"

namespace quarlo_module {

using namespace quarlo_event;

void SampleModule::initSelf() {
  NodeModule::initSelf();
  paths_ = ArrayList::newArray(mm(), kMostSamples);
}

void SampleModule::fields(Fields& f) {
  NodeModule::fields(f);
  for (WholeSample& sample : samples_) sample.ownedBy(f);
}

void SampleModule::wasRead() {
  NodeModule::wasRead();
  // A type that streams just currentPath_ may come back without the list, which is then rebuilt
  // from that one path. A path already in the list wins over currentPath_, which is copied from it
  // anew.
  if (!paths_) paths_ = ArrayList::newArray(mm(), kMostSamples);
  if (currentPath_ && !pathOf(currentSample())) paths_->set(currentSample(), currentPath_);
  updateCurrentPath();
}

void SampleModule::copyFrom(Object* object) {
  NodeModule::copyFrom(object);
  const auto* source = as<const SampleModule>(object);
  paths_ = cloneOf(source->paths_);
  // Runs over all places up to kMostSamples, whether or not numSamples() counts them. This loop
  // takes over the rates, not the audio.
  for (unsigned place = 0; place < kMostSamples; ++place) rateOf(place) = source->samples_[place].rate;
  updateCurrentPath();
}

void SampleModule::updateCurrentPath() { currentPath_ = cloneOf(pathOf(currentSample())); }

void SampleModule::manageAudioFilePaths(const ManagePath& manage) {
  bool changed = false;
  for (unsigned place = 0; place < numSamples(); ++place) {
    // An empty place passes null to manage. Pointers are compared and not texts, so returning the
    // same string object means no change.
    String *path = pathOf(place), *kept = manage(path);
    if (kept == path) continue;
    paths_->set(place, kept);
    changed = true;
  }
  if (changed) updateCurrentPath();
}

const char* SampleModule::stackName() const { return getGroup() ? getGroup()->nameText() : ""; }

void SampleModule::preProdSetup(EngineContext* context) {
  for (unsigned place = 0; place < numSamples(); ++place) {
    const String* path = pathOf(place);
    // Audio that is already there is kept, so preparing again doesn't read the file a second time.
    if (!path || path->view().empty() || samples_[place].audio) continue;
    // Any result but 0 is a failure; it is told if there is a domain, and the loop goes on with
    // the next place.
    const int failure = samples_[place].read(mm(), audioFileFor(path));
    if (Domain* domain = Domain::current(); failure && domain)
      tellOfUnreadableSample(*domain, path->getCString(), failure);
  }
  NodeModule::preProdSetup(context);
}

void SampleModule::autoConnect() {
  autoConnectPort(getPort(kMidiPort, kInputPort, kMainPort)->getPortMeta()->paramId, kMidiPort, kPlainSignal,
                  kOutputPort);
  autoConnectPort(getPort(kAudioPort, kOutputPort, kMainPort)->getPortMeta()->paramId, kAudioPort, kPlainSignal,
                  kInputPort);
}

void SampleModule::handleEvent(Event* event) {
  if (event->getEventType() == kReadAudioFile) {
    if (const auto* answer = dynamic_cast<StandardMessage*>(event)) sampleArrived(*answer);
    return;
  }
  // Without the echo that other properties get: the file may turn out unreadable.
  if (auto* command = event->getEventType() == kSetProperty ? dynamic_cast<PropertyCommand*>(event) : nullptr;
      command && command->propertyId == kPropAudioFile)
    return setProperty(kPropAudioFile, command->getIndex(), command->getValue(), command->getArg());
  NodeModule::handleEvent(event);
}

void SampleModule::requestSample(unsigned place, const Object* path) {
  const auto* text = dynamic_cast<const String*>(path);
  if (!text || place >= numSamples()) return;
  ArrayList* paths = ArrayList::newArray(mm(), 1);
  paths->add(String::newFromCString(mm(), text->view()));
  // The place travels as the buffer number and comes back under kReadBuffer, which tells
  // sampleArrived where the sound belongs.
  haveAudioFilesRead(paths, {.buffer = int(place)});
}

void SampleModule::takeSampleOf(const SampleModule& source, unsigned place) {
  if (const String* path = source.pathOf(place)) {
    // The source module resolves its own path before this one asks for the file.
    requestSample(place, String::newFromCString(mm(), source.audioFileFor(path)));
  } else if (pathOf(place)) {
    setSample(place, nullptr, {});
  }
}

void SampleModule::sampleArrived(const StandardMessage& answer) {
  const auto* arguments = dynamic_cast<ArrayList*>(answer.getArg());
  const auto* numbers = arguments ? arguments->get<ParamValueArray>(kReadNumbers) : nullptr;
  const auto* paths = arguments ? arguments->get<ArrayList>(kReadPaths) : nullptr;
  auto* audio = dynamic_cast<MediaBufferAudio*>(answer.getValue());
  // An answer without audio leaves the old sample and its path as they are.
  if (!numbers || !paths || !audio || !audio->getNumActiveElements()) return;
  // A negative number becomes a huge one, -1 for example 4294967295, so the one comparison below
  // refuses it too.
  const auto place = unsigned(numbers->get(kReadBuffer).asInt());
  if (place >= numSamples()) return;
  const String* single = paths->size() == 1 ? paths->get<String>(0) : nullptr;
  setSample(place, String::newFromCString(mm(), single ? single->view() : "<multiple files>"),
            {audio, arguments->get<MediaBufferAudio>(kReadPeaks), numbers->get(kReadSampleRate).asFloat()});
}

void SampleModule::setSample(unsigned place, String* path, WholeSample sample) {
  // After the swap the parameter holds the old sound until this method returns, so
  // sampleWasChanged can move the nodes to the new audio while the old still exists. The path is
  // set before that call because an override may announce it from there.
  std::swap(samples_[place], sample);
  paths_->set(place, path);
  updateCurrentPath();
  sampleWasChanged(place);
  setSessionChanged();
}

void SampleModule::announcePath(unsigned place, int index) {
  // An empty place is announced as an empty text and not as null.
  const String* path = pathOf(place);
  if (Domain* domain = getDomain())
    domain->notifyPropertyChanged(getEntityId(), kPropAudioFile, nullptr,
                                  String::newFromCString(mm(), path ? path->view() : ""), index);
}

}  // namespace quarlo_module

/*
 * Runs the sample synth's editor: it binds and colours the controls, gathers the waveform's
 * outline and turns typed text into a sample. The outline is requested in segments whose answers
 * come back through propertyChanged and are merged into one buffer, which is redrawn after each.
 * Speech is made in the background: the dialog starts a future, a repeating timer polls it, and
 * the finished samples are written to a file in the project and loaded like any other sample.
 */
#include "oc_ctl/editors/samplers/players/kc_audio_player_ctlr.h"

#include "model/rack/document/kalei_file.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/kc_speak_detail_ctlr.h"
#include "platform/files.h"

using namespace quarlo_event;
using quarlo_model::KaleiFile;
using quarlo_model::WaveformSegment;

namespace {

// Answers the new file's path; "": there is none.
std::string writeSpeech(quarlo_base::MemoryManager* mm, const platform::Speech& speech, const std::string& project) {
  using quarlo_base::String;
  constexpr unsigned kBits = 16;
  const std::string folder = KaleiFile::newFile(mm, project)->getAudioSamplesPath();
  if (speech.samples.empty() || folder.empty()) return "";
  const std::string name = KaleiFile::getUniqueFileName(folder, "Speech"), path = folder + "/" + name;
  auto* file = quarlo_model::KAudioFile::newAudioFile(mm, nullptr);
  // The file calls here answer nonzero on failure, so a true condition means there is no usable
  // file.
  if (file->createNew(String::newFromCString(mm, folder), String::newFromCString(mm, name), quarlo_model::kAiffFile, 1,
                      kBits, speech.sampleRate))
    return "";
  const float* channel = speech.samples.data();
  const bool failed = file->setFormat() || file->write(uint32_t(speech.samples.size()), {&channel, 1});
  // close() stands first in the condition so that it runs even after a failed write. The file is
  // thus closed before an incomplete one is removed.
  if (!file->close() && !failed) return path;
  platform::removeFile(path);
  return "";
}

}  // namespace

void KCAudioPlayerCtlr::createBindings() {
  setupAction("loadSampleBtn", "Load", [this] { doLoadSampleDialog(0); });
  setupAction("_speakBtn", "Speak", [this] { doSpeakDialog(); });
  ModuleEditor::createBindings();
  dressViews();
  getProperty(kPropModSources);
  getProperty(kPropModDestinations);
}

void KCAudioPlayerCtlr::dressViews() {
  setTitleFont({"sampleLbl", "_sampleNameLbl"});
  dress({"_startSlider", "_loopStartSlider", "_loopEndSlider", "_startNumBox", "_loopStartNumBox", "_loopEndNumBox"},
        {.background = darkGround(), .border = accentColor(), .text = lightText(), .borderless = true, .flat = true});
  dress({"loadSampleBtn", "_speakBtn", "_tuningNumBox", "_baseNoteNumNumBox"},
        {.text = lightText(), .borderless = true});
  dress({"_startLoopStartLinkBtn", "_loopStartEndLinkBtn"},
        {.main = accentColor(), .border = accentColor(), .flat = true});
  dress({"audioWaveform"}, {.border = accentColor()});
}

void KCAudioPlayerCtlr::propertyChanged(PropertyChangedMessage& change) {
  if (change.propertyId == kPropModSources) return buildModMenus(change, {"_mod1SrcMenu", "_mod2SrcMenu"});
  if (change.propertyId == kPropModDestinations) return buildModMenus(change, {"_mod1DestMenu", "_mod2DestMenu"});
  // Segments are recognised by the type of their value, not by an id. The cast gives null for
  // anything else, which then goes to the base class.
  if (const auto* segment = dynamic_cast<const WaveformSegment*>(change.value.get())) return showSegment(*segment);
  ModuleEditor::propertyChanged(change);
}

void KCAudioPlayerCtlr::getAudioWaveform(int) {
  constexpr unsigned kSegmentColumns = 30;
  // The segments begin at columns 0, 30, 60 and so on, up to kColumns.
  for (unsigned first = 0; first < kColumns; first += kSegmentColumns)
    getProperty(kPropWaveformSegment, WaveformSegment::newSegment(mm(), first, kSegmentColumns, kColumns));
}

// Each goes to its own place: those of an earlier sample may still be on their way, and are then covered.
void KCAudioPlayerCtlr::showSegment(const WaveformSegment& segment) {
  // Each column takes two floats, so a segment that starts at column 30 is written from element
  // 60. The loop's size check keeps a segment from running past the buffer.
  const size_t first = 2 * size_t(segment.startIndex);
  for (size_t i = 0; segment.waveSamples && i < segment.waveSamples->size() && first + i < outline_.size(); ++i)
    outline_[first + i] = segment.waveSamples->get(i).asFloat();
  setAudioWaveform(0, outline_);
}

void KCAudioPlayerCtlr::doSpeakDialog() {
  // Dropping the timer ends the wait for an earlier speech, even if the dialog is then cancelled.
  speechTimer_ = nullptr;
  if (mainCtlr()->projectPath().empty())
    return mainCtlr()->showInfoMessage("You have to save this project before you can use the speech synthesizer!",
                                       "Error");
  KCSpeakDetailCtlr& dialog = mainCtlr()->speakCtlr();
  if (!dialog.runModal()) return;
  speech_ = platform::speak(dialog.voiceLongName(), dialog.textToSpeak());
  speechTimer_ = std::make_unique<ui::Timer>(KCMainCtlr::kTickSeconds, true, [this] { takeSpeech(); });
}

void KCAudioPlayerCtlr::takeSpeech() {
  // A wait of zero seconds only looks at the state, so a tick never blocks the interface.
  if (speech_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
  const std::string path = writeSpeech(mm(), speech_.get(), mainCtlr()->projectPath());
  if (path.empty()) {
    domain()->userError("Kaleidorum could not make a sample of that text.");
  } else {
    loadSample(0, path);
  }
  // One result ends the polling, because get() has emptied the future. The timer goes last, as
  // this method runs from its callback.
  speechTimer_ = nullptr;
}

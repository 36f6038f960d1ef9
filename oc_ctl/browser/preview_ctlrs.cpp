/*
 * Fills the panels that describe the selected file. Each preview loads its view when constructed
 * and wires its buttons in init(); after that a new path shows only once update() has been called,
 * since setPath() just stores it. The stack and module previews read the file for their texts,
 * while the audio preview also steers the engine by events and keeps in plays_ whether playing was
 * asked for.
 */
#include "oc_ctl/browser/preview_ctlrs.h"

#include <cstdio>
#include <filesystem>

#include "model/media/files/file_names.h"
#include "model/media/files/file_utils.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/rack/module/module_meta.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/events/engine_ids.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/browser/browser_rules.h"
#include "oc_ctl/rack/stack_library.h"
#include "platform/files.h"
#include "platform/sound_file.h"
#include "platform/ui/app.h"
#include "platform/ui/file_descriptions.h"
#include "platform/ui/text_field.h"
#include "views/kv_button.h"
#include "views/kv_multi_button.h"
#include "views/resources.h"

using namespace quarlo_model;

namespace {
// viewChangedIntValue() tells the buttons apart by these tags alone, so they must differ within
// one panel.
enum PreviewTag { ShowInFolderTag = -100, PlayStopTag = -101 };
}

KCFilePreviewCtlr::KCFilePreviewCtlr(const char* fileName, KCController* parent)
    : KCController(parent), file_(ui::InterfaceFile::load(resourcePath(std::string("views/") + fileName + ".view"))) {}

void KCFilePreviewCtlr::init() {
  mainCtlr()->setupController(*this);
  // The button is optional: a view without this outlet is complete after the main controller's
  // setup.
  if (!file_.has("showInFinderBtn")) return;
  const auto button = file_.out<KVButton>("showInFinderBtn");
  button->setTag(ShowInFolderTag);
  button->setDelegate(this);
}

// Replaces the whole text, so passing an empty string is how an update clears what the former file
// left.
void KCFilePreviewCtlr::show(const char* outlet, std::string text) {
  file_.out<ui::TextControl>(outlet)->setText(std::move(text));
}

// The folder: the file itself would be opened.
void KCFilePreviewCtlr::viewChangedIntValue(int tag, int value) {
  // Only the value 1 counts. With "/Music/a.wav" it opens "/Music"; with no path it does nothing.
  if (tag == ShowInFolderTag && value == 1 && !path_.empty())
    ui::App::openUrl(std::filesystem::path(path_).parent_path());
}

void KCBasicPreviewCtlr::update() { show("labelField", std::string(fileNameOf(path_))); }

// Audio ---------------------------------------------------------------------------------------------------------------

KCPreviewAudioCtlr::~KCPreviewAudioCtlr() {
  if (plays_) tellEngine(kPreviewStop);  // there would be no button to stop it
}

void KCPreviewAudioCtlr::init() {
  KCFilePreviewCtlr::init();
  const auto buttons = file_.out<KVMultiButton>("playStopMBtn");
  buttons->removeAllItems();
  // The order gives the values: Stop is 0 and Play is 1, and both viewChangedIntValue() and
  // animate() count on that.
  for (const auto& [title, icon] : {std::pair("Stop", Icon::Stop), std::pair("Play", Icon::Play)}) {
    buttons->addItem(title);
    buttons->addIconType(icon);
  }
  buttons->setDetail1Color(ui::Color::white(0.9));
  buttons->setDetail2Color(ui::Color::white(0.9));
  // Play has to be reported even while it is lit, or the same sound could not be started again.
  buttons->setReportsAgain(true);
  buttons->setTag(PlayStopTag);
  buttons->setDelegate(this);
}

void KCPreviewAudioCtlr::tellEngine(unsigned eventType, Object* value) {
  sendEvent(eventType, nullptr, value, mainCtlr()->engineEid());
}

// While playing, the engine gets stop, load, position and play, in that order. plays_ stays as it
// was, which is what carries playing over to the next file.
void KCPreviewAudioCtlr::update() {
  std::string type(extensionOf(path_));
  // The cast matters for letters outside ASCII: toupper() is undefined for negative values, which
  // a plain char may hold.
  for (char& letter : type) letter = char(std::toupper(static_cast<unsigned char>(letter)));
  show("nameLbl", FileUtils::getFileNameNoExt(path_));
  show("fileTypeLbl", type);
  showFacts();
  if (plays_) tellEngine(kPreviewStop);
  tellEngine(kPreviewLoadFile, String::newFromCString(mm(), path_));
  tellEngine(kPreviewGetPosition);
  if (plays_) tellEngine(kPreviewPlay);
}

// From the file itself: the engine answers before it has read it, and so would tell of the one before.
void KCPreviewAudioCtlr::showFacts() {
  int status = 0;
  const auto file = platform::SoundFile::open(path_, status);
  const platform::SoundFacts facts = file ? file->facts() : platform::SoundFacts();
  char format[48] = "", length[48] = "";
  // A rate of 44100 with 16 bits reads "44.10/16". Without a bit depth only this label stays
  // empty; the length needs just the rate.
  if (facts.rate > 0 && facts.bits) std::snprintf(format, sizeof format, "%5.2f/%d", facts.rate / 1000, facts.bits);
  // The check also guards the division. 66150 frames at 44100 in one channel give " 1.50s Mono",
  // padded to five places before the "s".
  if (facts.rate > 0)
    std::snprintf(length, sizeof length, "%5.2fs %s", double(facts.frames) / facts.rate,
                  facts.channels == 1 ? "Mono" : "Stereo");
  show("rateAndbitDepthLbl", format);
  show("lengthLbl", length);
}

void KCPreviewAudioCtlr::viewChangedIntValue(int tag, int value) {
  if (tag != PlayStopTag) return KCFilePreviewCtlr::viewChangedIntValue(tag, value);
  // Tested against the old plays_, before the new value is stored, so Stop pressed twice sends
  // only one stop.
  if (plays_) tellEngine(kPreviewStop);  // also before it plays once more
  plays_ = value == 1;
  if (plays_) tellEngine(kPreviewPlay);
}

void KCPreviewAudioCtlr::animate(int) {
  // Polled with the blinking: a view that is in no window can't be seen, so playing ends here.
  if (!plays_ || bodyView()->window()) return;
  file_.out<KVMultiButton>("playStopMBtn")->setIntValue(0);
  // Called directly, so the stop is sent whether or not setIntValue() reports. A second call would
  // find plays_ false and send nothing.
  viewChangedIntValue(PlayStopTag, 0);
}

// Our own files, and all others ---------------------------------------------------------------------------------------

void KCPreviewStackCtlr::update() {
  KMStackInfo stack;
  // If reading fails the name still shows, as it comes from the path, and the other labels are
  // cleared.
  const bool read = mainCtlr()->stackLibrary().readFile(path_, stack);
  show("nameLbl", FileUtils::getFileNameNoExt(path_));
  show("description", read ? KVStackListItem::readableText(stack.description) : "");
  show("authorLbl", read ? "by " + stack.author : "");
  show("bpmLbl", read ? "BPM " + std::to_string(quarlo_primitive::clampToInt(stack.origBpm)) : "");
}

// Builds the stored module just to take two texts from it. One that is no StandardModule gives an
// empty refString but keeps its comment.
std::optional<StoredModule> lookIntoModuleFile(MemoryManager* mm, const std::string& path) {
  const quarlo_base::Ref<Module> stored = KaleiFileUtils::readModule(mm, path, 0);
  if (!stored) return {};
  const auto* module = dynamic_cast<const StandardModule*>(stored.get());
  const StoredModule found{module ? textOf(module->getRefString()) : "", textOf(stored->comment)};
  // Comes last, after both texts have been copied out of the module.
  stored->removeFromDomain();
  return found;
}

void KCPreviewModuleCtlr::update() {
  const std::optional<StoredModule> module = lookIntoModuleFile(mm(), path_);
  // Null for an unreadable file and also for a module the main controller doesn't know; in the
  // second case comment and date still appear.
  const ModuleMeta* meta = module ? mainCtlr()->getModuleMeta(module->refString) : nullptr;
  // The title steps in for an empty short name: "" and "Tape Echo" lead to "Tape Echo Preset".
  const std::string kind = !meta ? "" : textOf(textOf(meta->shortName).empty() ? meta->moduleTitle : meta->shortName);
  show("nameLbl", FileUtils::getFileNameNoExt(path_));
  show("descLbl", meta ? kind + " Preset" : "");
  show("commentLbl", module ? KVStackListItem::readableText(module->comment) : "");
  show("createdLbl", module ? ui::describeFile(path_).created : "");
}

void KCPreviewFileCtlr::update() {
  const ui::FileDescription file = ui::describeFile(path_);
  // Shown with its extension, which the audio, stack and module previews leave out.
  show("nameLbl", std::string(fileNameOf(path_)));
  show("createdLbl", "Created  " + file.created);
  show("modifiedLbl", "Modified  " + file.modified);
  show("sizeLbl", browser::stringFromFileSize(platform::factsOf(path_).size));
  show("descLbl", file.kind.empty() ? "Unknown" : file.kind);
}

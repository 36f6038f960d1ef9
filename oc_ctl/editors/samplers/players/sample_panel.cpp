/*
 * Lets a panel choose a sound file for one of its places and shows what the module makes of it. A
 * choice, by dialog or by drop, only sets the file property on the module. The views follow when
 * that property is reported to propertyChanged, which shows the path and asks for the outline; the
 * outline then arrives as a second property change. Subclasses decide how many places there are,
 * which view shows each outline and how a path is displayed.
 */
#include "oc_ctl/editors/samplers/players/sample_panel.h"

#include "model/media/files/file_utils.h"
#include "model/runtime/primitive/param_value_array.h"
#include "oc_ctl/dialogs/sampler_dialogs.h"
#include "views/fonts.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"

using namespace quarlo_event;
using quarlo_model::FileUtils;
using quarlo_model::ParamValueArray;

void SamplePanel::createBindings() {
  KCModuleCtlr::createBindings();
  subscribeToPropertyChange(kPropAudioFile);
  subscribeToPropertyChange(kPropAudioWaveform);
  // Asks for the files that the module already has, so that a newly opened panel is filled in the
  // same way as after a later change.
  for (int place = 0; place < numPlaces(); ++place) getPropertyAt(kPropAudioFile, place);
}

void SamplePanel::dress(std::initializer_list<std::string> outlets, const Look& look) {
  for (const std::string& outlet : outlets) look.applyTo(out<KVView>(outlet));
}

void SamplePanel::setTitleFont(std::initializer_list<const char*> labels) {
  ui::FontAttrs font = namedFont("KGroupTitleFont");
  font.color = lightText();
  for (const char* label : labels) out<KVView>(label).setFontAttrs(font);
}

// Choosing a file -----------------------------------------------------------------------------------------------------

void SamplePanel::setupAction(const std::string& outlet, const std::string& title, std::function<void()> run) {
  // setup returns the button's tag, and the press is looked up by it later. The outlet is kept
  // beside the function so that the button can be found again after the run.
  actions_[setup(push(outlet.c_str(), {}).accent())] = {outlet, std::move(run)};
  auto& button = out<KVButton>(outlet);
  button.setLabel(title);
  button.setMode(KVButton::Momentary);
}

void SamplePanel::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  const auto action = actions_.find(tag);
  if (action == actions_.end()) return KCModuleCtlr::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
  // Only the value 1 runs the action. Any other value of such a button ends here and doesn't reach
  // the base class.
  if (value != 1) return;
  const auto self = shared_from_this();  // the module may be deleted while a dialog is open
  action->second.run();
  out<KVButton>(action->second.outlet).setIntValue(0);  // the dialog got the mouse's release
}

void SamplePanel::loadSample(int place, const std::string& path) {
  setPropertyAt(kPropAudioFile, place, nullptr, quarlo_base::String::newFromCString(mm(), path));
  setDocEdited(true);
}

// An empty list leaves the present sample alone, and of several files only the first is loaded.
void SamplePanel::doLoadSampleDialog(int place) {
  const auto files = chooseSamples();
  if (!files.empty()) loadSample(place, files.front());
}

bool SamplePanel::canLoadFile(const std::string& path) {
  return FileUtils::isAudioFile(path) || KCModuleCtlr::canLoadFile(path);
}

// The views can't tell the editor who asks, so settings may be dropped on a waveform and a sound on the well.
void SamplePanel::viewChangedIndexDraggedFilesFromBrowser(int, int, const std::vector<std::string>& files, bool) {
  if (files.empty()) return;
  // The base class is named on purpose: this class's own canLoadFile also accepts sounds, which
  // would then be loaded as settings.
  if (KCModuleCtlr::canLoadFile(files.front())) return loadModuleSettings(files.front());
  if (FileUtils::isAudioFile(files.front())) loadSample(0, files.front());
}

// Showing it ----------------------------------------------------------------------------------------------------------

std::string SamplePanel::fitPath(std::string path, const ui::FontAttrs& font, double room) {
  const auto fits = [&] { return ui::textSize(path, font).w <= room; };
  if (fits()) return path;
  // Drops leading components until the rest fits or has no slash left, so a file name that is too
  // wide by itself stays whole. With room for "loops/a.wav", "/snd/loops/a.wav" becomes
  // "snd/loops/a.wav", then "loops/a.wav", and the result is ".../loops/a.wav". The prefix is not
  // measured.
  for (size_t slash; !fits() && (slash = path.find('/')) != std::string::npos;) path.erase(0, slash + 1);
  return ".../" + path;
}

void SamplePanel::showPathIn(const std::string& outlet, const std::string& path) {
  constexpr double kMargin = 100;
  auto& label = out<KVLabel>(outlet);
  // A label 300 wide leaves 200 for the path.
  label.setStringValue(fitPath(path, label.fontAttrs(), label.frame().w - kMargin));
}

void SamplePanel::getAudioWaveform(int place) {
  getPropertyAt(kPropAudioWaveform, place, quarlo_base::Integer::newInteger(mm(), kColumns));
}

void SamplePanel::setAudioWaveform(int place, const std::vector<float>& values) {
  out<KVAudioWaveform>(waveformOutlet(place)).setAudioSamples(values.data(), int(values.size()));
}

void SamplePanel::propertyChanged(PropertyChangedMessage& change) {
  // A negative index, from a change that names no place, counts as place 0.
  const int place = std::max(change.getIndex(), 0);
  const auto* list = dynamic_cast<const ParamValueArray*>(change.value.get());
  if (change.propertyId == kPropAudioFile && change.value && place < numPlaces()) {
    const std::string path = textOf(change.value);
    showAudioFile(place, path);
    // Without a file the old outline is cleared at once instead of standing until an answer comes.
    if (path.empty()) setAudioWaveform(place, {});
    getAudioWaveform(place);
  } else if (change.propertyId == kPropAudioWaveform && list && place < numPlaces()) {
    std::vector<float> values;
    for (const ParamValue value : *list) values.push_back(value.asFloat());
    setAudioWaveform(place, values);
  } else {
    // File and outline changes that lack a usable value or name a place out of range end up here
    // too.
    KCModuleCtlr::propertyChanged(change);
  }
}

void SamplePanel::buildModMenus(const PropertyChangedMessage& change, std::initializer_list<const char*> outlets) {
  const auto* ids = dynamic_cast<const ParamValueArray*>(change.value.get());
  if (!ids) return;
  const auto titleFor = change.propertyId == kPropModSources ? titleForModSrcId : titleForModDestId;
  const auto choices = std::make_shared<KVMenu>(0, ui::Size{120, 18});
  for (const ParamValue id : *ids) choices->addItemWithTitle(titleFor(id.asInt()), id.asInt());
  for (const char* outlet : outlets) {
    auto& button = out<KVMenuButton>(outlet);
    // The choice is read before the menu is replaced and restored by tag, not by position, so it
    // survives a list in another order.
    const int chosen = button.selectedItemTag();
    button.setKVMenu(choices);
    button.selectItemWithTag(chosen);
  }
}

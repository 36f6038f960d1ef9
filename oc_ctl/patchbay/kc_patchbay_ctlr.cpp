/*
 * The dialog moves through the steps Closed, Opening, Open and Saving, and waits for answers in
 * between. run() asks for the two device lists and the patchbay spec; propertyChanged() stores the
 * lists, and the arrival of the spec builds the rows and opens the panel. After OK, runModal()
 * turns the difference between rows_ and the fields into edits_ and asks for the spec again. That
 * second answer receives the edits, is written to the file, and is then announced through
 * properties. step_ decides what an arriving spec means, so it has to be set before the request
 * goes out.
 */
#include "oc_ctl/patchbay/kc_patchbay_ctlr.h"

#include "model/dispatcher/master_patchbay.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/rack/device/midi_endpoint.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/primitive/boxes.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "platform/ui/app.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/tab_view.h"
#include "platform/ui/text_field.h"
#include "views/kv_box.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"

using namespace quarlo_model;
using patchbay::PortList;

namespace {

// A null object, or one that is no ArrayList, gives an empty vector: the loop tests the cast
// pointer before it asks for the size.
std::vector<std::string> deviceNamesIn(const Object* endpoints) {
  std::vector<std::string> names;
  const auto* list = dynamic_cast<const ArrayList*>(endpoints);
  for (size_t i = 0; list && i < list->size(); ++i)
    if (const auto* endpoint = list->get<MidiEndpoint>(i)) names.push_back(textOf(endpoint->deviceName));
  return names;
}

void addPatchbayLabel(ui::View& page, ui::Rect frame, std::string text, const char* font) {
  const auto label = ui::make<KVLabel>(frame);
  label->setStringValue(std::move(text));
  label->setJustification(KVLabel::Left);
  label->setViewStyle(KVView::Flat);
  label->setFontAttrKey(font);
  label->setTextColor(paletteColor("Gray9Clr"));
  page.addSubview(label);
}

}  // namespace

KCPatchbayCtlr::KCPatchbayCtlr(KCMainCtlr& main) : KCController(&main), KCDialog("PatchbayProto2", "_dialogPanel") {
  setModelEid(main.dispatcherEid());
}

void KCPatchbayCtlr::init() {
  mainCtlr()->setupController(*this);
  // The pages are added in the order of portLists(), and layoutViews() finds them again by that
  // index.
  for (const PortList& list : patchbay::portLists()) {
    const auto page = ui::make<ui::ScrollView>();
    page->setScrollers(false, true);
    out<ui::TabView>("_pbayTabView")->addPage(list.title, page);
  }
}

void KCPatchbayCtlr::run() {
  // A second call while the dialog is opening, open or saving does nothing, so rows_ isn't rebuilt
  // under a panel in use.
  if (step_ != Step::Closed) return;
  step_ = Step::Opening;
  // The spec is asked for last because its arrival starts the layout, which reads both device
  // lists.
  for (const unsigned id : {kMidiInputs, kMidiOutputs, kPatchbaySpec}) getProperty(id);
}

void KCPatchbayCtlr::propertyChanged(PropertyChangedMessage& change) {
  if (change.propertyId == kMidiInputs) midiInputs_ = deviceNamesIn(change.value);
  if (change.propertyId == kMidiOutputs) midiOutputs_ = deviceNamesIn(change.value);
  // A spec that comes while the dialog is Closed or Open passes by: neither branch below takes it.
  auto* spec = dynamic_cast<PatchbaySpec*>(change.value.get());
  if (spec && step_ == Step::Saving) {
    // Closed comes before the save, so that news of kPatchbaySpec set off by the save isn't taken
    // for another answer to write.
    step_ = Step::Closed;
    // The edits go into a clone, and the spec in the message stays as it came.
    savePatchbaySetup(*cloneOf(spec));
  } else if (spec && step_ == Step::Opening) {
    step_ = Step::Open;
    layoutViews(*spec);
    // The panel runs from the event loop and not inside this handler. The lock does two things: it
    // skips the call if the controller has gone, and it keeps the controller alive for as long as
    // the modal panel runs.
    ui::App::later([self = weak_from_this(), this] {
      if (const auto alive = self.lock()) runModal();
    });
  }
}

// The rows ------------------------------------------------------------------------------------------------------------

const std::vector<std::string>& KCPatchbayCtlr::devicesOf(const PortList& list) const {
  // Bus lists get the outputs here too, which has no effect, since rowsOf() looks at the devices
  // only for lists of MIDI devices.
  return list.mode == kInputPort ? midiInputs_ : midiOutputs_;
}

void KCPatchbayCtlr::layoutViews(const PatchbaySpec& spec) {
  // The menus take their tags from the size of rows_, counted on over all the pages. With old rows
  // left in, a tag would lead to the wrong row.
  rows_.clear();
  const auto& pages = out<ui::TabView>("_pbayTabView")->subviews();
  for (size_t i = 0; i < patchbay::portLists().size(); ++i) {
    auto& page = as<ui::ScrollView>(*pages[i]);
    page.setDocumentView(layoutViewsForList(patchbay::portLists()[i], spec, page.frame().size()));
  }
}

ui::Ref<ui::View> KCPatchbayCtlr::layoutViewsForList(const PortList& list, const PatchbaySpec& spec, ui::Size page) {
  constexpr double kPitch = 40, kNumberX = 20, kNameX = 50, kThirdX = 220, kWidth = 150;
  const std::vector<patchbay::Row> rows = patchbay::rowsOf(spec, list, devicesOf(list));
  // Two pitches more than the rows leave room for the heading and a margin. With 3 rows on a low
  // page the height is 40 * 5 = 200: the heading stands at y 160 and the rows at 120, 80 and 40. A
  // higher page is filled to its full height.
  const auto box = ui::make<KVBox>(ui::Rect{0, 0, page.w, std::max(page.h, kPitch * double(rows.size() + 2))});
  box->setBackgroundColor(paletteColor("k4NavBg3"));
  box->setBorderColor({});
  double y = box->frame().h - kPitch;
  addPatchbayLabel(*box, {kNumberX, y, kNameX - kNumberX, 16}, "#", "GroupName");
  addPatchbayLabel(*box, {kNameX, y, kWidth, 16}, "NAME", "GroupName");
  addPatchbayLabel(*box, {kThirdX, y, kWidth, 16}, list.thirdColumn, "GroupName");
  for (size_t i = 0; i < rows.size(); ++i) {
    y -= kPitch;
    addPatchbayLabel(*box, {kNumberX, y, kNameX - kNumberX, 16}, std::to_string(i + 1), "KStandardFont");
    // The pointer to the list may be kept, as the lists are in a static array. The device starts
    // as the one the menu will show, so the first choice has something to be compared with.
    ShownRow shown{&list, i, rows[i], ui::make<ui::TextField>(ui::Rect{kNameX, y - 2, kWidth, 20}), {}, rows[i].device};
    shown.nameField->setText(rows[i].name);
    box->addSubview(shown.nameField);
    const ui::Rect third{kThirdX, y - 1, kWidth, 18};
    if (list.isBuses() || (list.isAudioPairs() && i == 0))  // the first pair is always there
      addPatchbayLabel(*box, third, list.isBuses() ? rows[i].bus : "ENABLED", "KStandardFont");
    else
      box->addSubview(shown.menu = newMenuFor(list, rows[i], third));
    // The row is added after its menu is made; newMenuFor() counts on that for the tag.
    rows_.push_back(std::move(shown));
  }
  return box;
}

ui::Ref<KVMenuButton> KCPatchbayCtlr::newMenuFor(const PortList& list, const patchbay::Row& row, ui::Rect frame) {
  const auto button = ui::make<KVMenuButton>(frame);
  button->setBackgroundColor(paletteColor("k4NavBg3"));
  button->setTag(int(rows_.size()) + 1);
  button->setDelegate(this);
  if (list.isAudioPairs()) {
    button->setKVMenu(KVViewManager::instance().getMenu("endis"));
    // The flag serves as the tag, 0 or 1, and runModal() reads it back from the selected item in
    // the same way.
    button->selectItemWithTag(row.enabled);
    return button;
  }
  const auto devices = std::make_shared<KVMenu>(0, frame.size());
  // Offline has tag 0, and the devices get 1, 2 and so on as the menu grows. rowsOf() yields
  // either Offline or a device of this same list, so the title selected below is among the items.
  devices->addItemWithTitle(patchbay::kOffline, 0);
  for (const std::string& name : devicesOf(list)) devices->addItemWithTitle(name, devices->numItems());
  button->setKVMenu(devices);
  button->selectItemWithTitle(row.device);
  return button;
}

// A MIDI port that is named after its device takes the name of the next one. A name of the user's stays.
void KCPatchbayCtlr::viewChangedIntValue(int tag, int) {
  if (tag < 1 || size_t(tag) > rows_.size()) return;
  ShownRow& row = rows_[size_t(tag) - 1];
  if (!row.list->isMidiDevices()) return;
  // The exchange stores the new choice and hands back the one before it, which the name is
  // compared with.
  const std::string before = std::exchange(row.device, row.menu->selectedItemTitle());
  const std::string name = row.nameField->text();
  // A port named "Keys" on device "Keys" becomes "Pads" when "Pads" is chosen, while one named
  // "Lead" keeps its name. The test of boundTo covers a device that is unplugged: the menu showed
  // Offline, but the name may still be that of the stored device.
  if (row.device != before && (name == before || name == row.stored.boundTo)) row.nameField->setText(row.device);
}

// Saving --------------------------------------------------------------------------------------------------------------

void KCPatchbayCtlr::runModal() {
  const bool saves = runPanel() == Ok;
  step_ = saves ? Step::Saving : Step::Closed;
  if (!saves) return;
  edits_.clear();
  for (const ShownRow& shown : rows_) {
    // Starting from the stored row makes whatever the dialog can't change compare as equal. The
    // first audio pair has no menu, for example, and so keeps its enabled flag.
    patchbay::Row now = shown.stored;
    now.name = shown.nameField->text();
    now.device = shown.device;
    if (shown.menu && shown.list->isAudioPairs()) now.enabled = shown.menu->selectedItemTag();
    if (const auto edit = patchbay::editBetween(*shown.list, shown.index, shown.stored, now)) edits_.push_back(*edit);
  }
  // The spec is fetched again because ports can have been added while the panel was open. The work
  // goes on in propertyChanged().
  getProperty(kPatchbaySpec);
}

// The file comes first: the dispatcher reads it again with each new device, and would take back what isn't in it.
void KCPatchbayCtlr::savePatchbaySetup(PatchbaySpec& newest) {
  // The edits change only the fields the user touched, so the rest of the newest spec is kept.
  for (const patchbay::Edit& edit : edits_) patchbay::apply(edit, newest);
  KaleiFileUtils::createKaleidorumAppSupportDirIfNeeded();
  const std::string path = KaleiFileUtils::getPathnameForPatchbaySetup();
  // If the file can't be written, the method ends before a property is set, and the engine isn't
  // told of changes that the file lacks.
  if (!writeMasterPatchbaySpec(&newest, path, FileHeader::kProductVersion))
    return showLater("The patchbay could not be saved, and stays as it was.\n" + path, "Error");
  for (const patchbay::Edit& edit : edits_) {
    if (!edit.device) continue;
    // The port is addressed by the direction of its list and its row there, the same pair that
    // apply() uses to find it in the spec.
    const quarlo_primitive::PortRef port{kMidiPort, uint16_t(edit.list->mode), int16_t(edit.row),
                                         quarlo_primitive::kEnginePatchbay};
    // Offline goes to the engine as a null name, while apply() has put the text "Offline" into the
    // spec for the file.
    setProperty(kMidiDeviceName, quarlo_base::PortRefObject::newPortRefObject(mm(), port),
                edit.device == patchbay::kOffline ? nullptr : String::newFromCString(mm(), *edit.device),
                mainCtlr()->engineEid());
  }
  setProperty(kPatchbaySpec, nullptr, nullptr);  // the dispatcher reads the file; its news reach engines and menus
  if (std::ranges::any_of(edits_, [](const patchbay::Edit& edit) { return edit.enabled.has_value(); }))
    showLater("Changes to Audio I/O Enable/Disable settings will not take effect until Kaleidorum is restarted!",
              "Restart Required");
}

void KCPatchbayCtlr::showLater(std::string message, std::string title) {
  // The texts are moved into the closure, since the caller's strings are gone by the time it runs.
  ui::App::later([self = weak_from_this(), this, message = std::move(message), title = std::move(title)] {
    if (const auto alive = self.lock()) mainCtlr()->showInfoMessage(message, title);
  });
}

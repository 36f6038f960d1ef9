/*
 * Binds the controls that zone panels and buffer panels have in common, and carries values between
 * them and the module. A whole-number change by the user passes mayChange, is sent by the base
 * class and ends in wasChanged; a value from the module passes the index test in updateParamId and
 * ends in valueArrived. All of this rests on zoneIndex_ and bufferIndex_, from which indexFor
 * works out where a parameter belongs, so after either changes the bindings have to be renumbered.
 * init is a separate step after construction because it calls virtual methods of the derived
 * panel.
 */
#include "oc_ctl/editors/samplers/live/kc_sampler_panel_ctlr.h"

#include "oc_ctl/dialogs/sampler_dialogs.h"
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_number_box.h"
#include "views/palette.h"
#include "views/view_images.h"

using quarlo_module::SamplerIds;

namespace {

// One table of these serves the setup, the list of parameter ids and the enabling, so a new row
// takes part in all three.
struct LooperButton {
  Control control;
  // setupControls knows nothing of this picture; setupLooperButtons gives it to the button
  // afterwards.
  int disabledPicture;
};

// To take one of these back would be to press it: after a take, that erases the loop.
constexpr LooperButton looperButton(Control control, int on, int off, int disabled) {
  return {control.pictures(on, off).noUndo(), disabled};
}

// The first four are toggles that stay on, the last three are pushes.
constexpr LooperButton kLooperButtons[] = {
    looperButton(toggle("recBtn", SamplerIds::kRecOn).tip("Record"), imageNamed("RecOn"), imageNamed("RecOff"),
                 imageNamed("RecDisabled")),
    looperButton(toggle("overdubBtn", SamplerIds::kOverdub).tip("Overdub"), imageNamed("OverdubOn"),
                 imageNamed("OverdubOff"), imageNamed("OverdubDisabled")),
    looperButton(toggle("multiplyBtn", SamplerIds::kMultiply).tip("Multiply"), imageNamed("MultiplyOn"),
                 imageNamed("MultiplyOff"), imageNamed("MultiplyDisabled")),
    looperButton(toggle("replaceBtn", SamplerIds::kReplace).tip("Replace"), imageNamed("ReplaceOn"),
                 imageNamed("ReplaceOff"), imageNamed("ReplaceDisabled")),
    looperButton(push("undoBtn", SamplerIds::kLoopUndo).tip("Undo"), imageNamed("UndoOn"), imageNamed("UndoOff"),
                 imageNamed("UndoDisabled")),
    looperButton(push("redoBtn", SamplerIds::kLoopRedo).tip("Redo"), imageNamed("RedoOn"), imageNamed("RedoOff"),
                 imageNamed("RedoDisabled")),
    looperButton(push("clearBtn", SamplerIds::kLoopClear).tip("Clear"), imageNamed("ClearOn"), imageNamed("ClearOff"),
                 imageNamed("ClearDisabled")),
};

}  // namespace

// The panel takes the editor's module name and id, so that its bindings speak to the same module
// as the editor's.
KCSamplerPanelCtlr::KCSamplerPanelCtlr(KCMultiSamplerCtlr& editor, int zone, int buffer)
    : KCBindingCtlr(editor.moduleName(), editor.moduleEid(), &editor, editor.refString()),
      editor_(editor),
      zoneIndex_(zone),
      bufferIndex_(buffer) {}

void KCSamplerPanelCtlr::init() {
  KCBindingCtlr::init();
  // A box of this kind at the top of the layout reports its clicks here with GroundTag, which
  // makes a click on the panel's background select it. Other top views are left alone.
  for (const auto& top : load(nibName()).views()) {
    auto* ground = dynamic_cast<KVMSampBox*>(top.get());
    if (!ground) continue;
    ground->setTag(GroundTag);
    ground->setDelegate(this);
  }
  // The derived panel makes its bindings first, for the next step fills the views from them.
  setupUiComponents();
  updateViewsFromBindings();
  setupParamDetailMenus();
}

// This cannot wait for the destructor: a handler on the stack may still hold a shared reference to
// the panel, as editViewItem does while its dialog is open.
void KCSamplerPanelCtlr::close() {
  stopListening();
  shutdownPointerRef();
}

ui::Color KCSamplerPanelCtlr::bodyColor() const { return paletteColor("SamplerBg1"); }

// Its zone and its buffer ---------------------------------------------------------------------------------------------

int KCSamplerPanelCtlr::indexFor(unsigned paramId, int index) const {
  // The index passed in is ignored for these two kinds; a parameter of neither kind keeps it,
  // apart from the levels.
  if (isZoneParam(paramId)) return zoneIndex_;
  if (isBufferParam(paramId)) return bufferIndex_;
  // Each zone has two level channels side by side. Zone 3 has 6 and 7, and the remainder keeps the
  // channel when an index is already absolute: index 3, the second channel of zone 1, becomes 2 *
  // 3 + 1 = 7.
  return paramId == kZoneLevels ? 2 * zoneIndex_ + index % 2 : index;
}

// In a kit both indexes have to move before the bindings are renumbered, or the buffer's controls
// would stay with the old part.
void KCSamplerPanelCtlr::setZoneIndex(int zone) {
  zoneIndex_ = zone;
  if (editor_.isSampleKit()) bufferIndex_ = zone;
  updateIndexes();
}

void KCSamplerPanelCtlr::setBufferIndex(int buffer) {
  bufferIndex_ = buffer;
  if (editor_.isSampleKit()) zoneIndex_ = buffer;
  updateIndexes();
}

// Without a question for each binding, of which sixteen zones have over a thousand: the module answers in one list.
void KCSamplerPanelCtlr::updateIndexes() {
  // The present index goes back into indexFor, so a parameter of the whole module keeps its own
  // and a level meter keeps its channel.
  for (const auto& [tag, binding] : bindings()) {
    auto& param = as<ParamBinding>(*binding);
    param.setParamIndex(indexFor(param.getParamId(), param.getParamIndex()));
    // The view takes the new index only from the binding whose tag it bears.
    const auto view = std::static_pointer_cast<KVView>(param.getViewSpec()->getView());
    if (view && view->tag() == tag) view->setTagIndex(param.getParamIndex());
  }
}

int KCSamplerPanelCtlr::getNumIndexedValuesForParamId(int id) const {
  return editor_.getNumIndexedValuesForParamId(id);
}

void KCSamplerPanelCtlr::runAddModulationDialogFor(int paramId, int index) {
  editor_.runAddModulationDialogFor(paramId, index);
}

// Setting controls up -------------------------------------------------------------------------------------------------

void KCSamplerPanelCtlr::setupControls(std::span<const Control> controls) {
  // Each control is copied, since its box and index are adjusted below and the tables are
  // constant.
  for (Control control : controls) {
    if (!has(control.outlet)) continue;
    // A slider whose number box is absent from the layout is still set up, without the box.
    if (control.box && !has(control.box)) control.box = nullptr;
    control.target.index = indexFor(control.target.id, control.target.index);
    setup(control.body());
    if (control.picture[0]) showPicturesOnly(control.outlet);
  }
}

// For a control that is handled here and not bound to a parameter. The tag has to be below 0, as
// only those reach act.
void KCSamplerPanelCtlr::setupAction(const Control& control, int tag) {
  setupControls({&control, 1});
  if (auto* view = optional<KVView>(control.outlet)) view->setTag(tag);
}

// The outlet must exist and be a KVButton; setupControls has checked that it exists before it
// calls this.
void KCSamplerPanelCtlr::showPicturesOnly(const char* outlet) {
  auto& button = out<KVButton>(outlet);
  button.setViewStyle(KVView::Flat);
  button.setDrawBorder(false);
  button.setDrawBackground(false);
}

void KCSamplerPanelCtlr::setupLooperButtons() {
  for (const auto& [control, disabledPicture] : kLooperButtons) {
    setupControls({&control, 1});
    if (auto* button = optional<KVButton>(control.outlet)) button->setDisabledImageId(disabledPicture);
  }
}

// The ids stand in the order of the table. They are worked out at compile time and kept in static
// storage, so the span stays valid after the return.
std::span<const unsigned> KCSamplerPanelCtlr::looperButtonParams() {
  static constexpr auto kIds = [] {
    std::array<unsigned, std::size(kLooperButtons)> ids{};
    for (size_t i = 0; i < ids.size(); ++i) ids[i] = kLooperButtons[i].control.target.id;
    return ids;
  }();
  return kIds;
}

// An id that is not in the table, or a button that the layout lacks, changes nothing.
void KCSamplerPanelCtlr::setLooperButtonEnabled(unsigned paramId, bool enabled) {
  for (const LooperButton& row : kLooperButtons)
    if (auto* button = row.control.target.id == paramId ? optional<KVButton>(row.control.outlet) : nullptr)
      button->setEnabled(enabled);
}

void KCSamplerPanelCtlr::show(const char* outlet, bool visible) const {
  if (const auto view = find(outlet)) view->setHidden(!visible);
}

// Changes -------------------------------------------------------------------------------------------------------------

unsigned KCSamplerPanelCtlr::paramIdForTag(int tag) const {
  // Callers take 0 to mean that there is nothing to send.
  const auto* binding = as<const ParamBinding>(bindingForTag(tag));
  return binding ? binding->getParamId() : 0;
}

void KCSamplerPanelCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  const auto self = shared_from_this(), owner = editor_.shared_from_this();  // either may go while a dialog is open
  // These two tags are below 0 as well, so they have to be caught before the line that hands
  // negative tags to act.
  if (tag == NameTag || tag == GroundTag) return setSelfAsCurrent();
  if (tag < 0) return act(tag, value);
  const unsigned paramId = paramIdForTag(tag);
  // A refused change is not sent, and wasChanged does not hear of it. Whoever refuses has to put
  // the control back, as KCZoneCtlr does with showMenus.
  if (!paramId || !mayChange(paramId, value)) return;
  KCBindingCtlr::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
  wasChanged(paramId, value);
}

void KCSamplerPanelCtlr::viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) {
  KCBindingCtlr::viewChangedIndexFloatValueModFlags(tag, index, value, modFlags);
  if (const unsigned paramId = paramIdForTag(tag)) wasChanged(paramId, value);
}

// The way back to the default is a change like any other: it may be refused, and it has its consequences.
void KCSamplerPanelCtlr::setDefaultValueForViewIndex(int tag, int index) {
  const auto self = shared_from_this(), owner = editor_.shared_from_this();
  const unsigned paramId = paramIdForTag(tag);
  const quarlo_model::ParamMeta* meta = paramId ? paramMetaForParamId(int(paramId)) : nullptr;
  // With no parameter behind the tag, or no description of it, there is no default to go back to.
  if (!meta) return;
  const ParamValue initial = meta->initialValue;
  if (!mayChange(paramId, initial.asInt())) return;
  KCBindingCtlr::setDefaultValueForViewIndex(tag, index);
  wasChanged(paramId, initial);
}

void KCSamplerPanelCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  // For a zone's or buffer's parameter this lets through only the panel's own index. For levels it
  // lets through both channels: in zone 2, 5 gives 4 + 1 = 5 and passes, while 6 gives 4 and is
  // dropped. Parameters of the whole module pass with any index.
  if (index != indexFor(unsigned(id), index)) return;
  KCBindingCtlr::updateParamId(id, index, value, ignoreTag);
  valueArrived(unsigned(id), value);
}

// Each new value moves the limit of the opposite box, not its value. Velocities also keep
// kLeastVelocityRange apart, held within 0 and 1: if that range were 0.1, a minimum of 0.95 would
// set the limit to 1, not 1.05. Other parameters do nothing.
void limitKeyRangeBoxes(KCBindingCtlr& panel, const std::string& prefix, unsigned paramId, float value) {
  const auto box = [&](const char* name) -> KVNumberBox& { return panel.out<KVNumberBox>(prefix + name); };
  if (paramId == SamplerIds::kMinNote) box("MaxNoteNumNumBox").setMinValue(value);
  if (paramId == SamplerIds::kMaxNote) box("MinNoteNumNumBox").setMaxValue(value);
  if (paramId == SamplerIds::kMinVelocity)
    box("MaxVelocityNumBox").setMinValue(std::min(value + KeyRange::kLeastVelocityRange, 1.f));
  if (paramId == SamplerIds::kMaxVelocity)
    box("MinVelocityNumBox").setMaxValue(std::max(value - KeyRange::kLeastVelocityRange, 0.f));
}

// The name ------------------------------------------------------------------------------------------------------------

void KCSamplerPanelCtlr::setupName(const char* pasteboardType) {
  // A layout with this label must also have nameBlock, which is fetched below without a test.
  auto* label = optional<KVLabel>("nameLbl");
  if (!label) return;
  label->setTag(NameTag);
  label->setDelegate(this);
  label->setFontAttrKey("KGroupTitleFont");
  label->setEditable(true);
  label->setNotifyOnMouseDown(true);
  // The parts of a kit cannot be dragged by their names.
  label->setAllowsDragging(!editor_.isSampleKit());
  label->setPasteboardDataType(pasteboardType);
  label->setUseDelegateImageForDrag(true);
  label->setLetDelegateSetDragPoint(true);
  auto& block = out<KVBlock>("nameBlock");
  block.setCorners(Corners::all(Corner::Rounded));
  block.setBackgroundColor(color_);
}

// The name is kept even without a label, because name() and the dialog read it from here.
void KCSamplerPanelCtlr::setName(const std::string& name) {
  name_ = name;
  if (auto* label = optional<KVLabel>("nameLbl")) label->setStringValue(name);
}

void KCSamplerPanelCtlr::setColor(ui::Color color) {
  color_ = color;
  if (auto* block = optional<KVBlock>("nameBlock")) block->setBackgroundColor(color);
  listItem().setNeonColor(color);
}

void KCSamplerPanelCtlr::editViewItem(KVView&) {
  const auto self = shared_from_this(), owner = editor_.shared_from_this();
  KCItemDetailCtlr& dialog = editor_.itemDetailCtlr();
  dialog.setName(name_);
  dialog.setColor(color_);
  // The zone or buffer may have gone while the dialog was open, and then there is nothing to store
  // the answer in.
  if (!dialog.runModal() || closed()) return;
  storeNameAndColor(dialog.name(), dialog.color());
  setDocEdited(true);
}

// The item is the one selected in the list, not one worked out from this panel's index. Other tags
// give an empty string.
std::string KCSamplerPanelCtlr::getPasteboardDataForViewWithTag(int tag) {
  if (tag != NameTag) return {};
  return editor_.getPasteboardDataForItemIndexListView(listView().indexOfSelectedItem(), listView());
}

// The item is drawn whole into one image first, so that drawDragImage can clip and place it as a
// single picture in the second.
ui::Ref<ui::Image> KCSamplerPanelCtlr::dragImageForViewWithTag(int) {
  KVListItem& item = listItem();
  const ui::Size size = item.bounds().size();
  const auto whole = ui::Image::draw(size, [&](ui::Canvas& canvas) { item.draw(canvas, item.bounds()); });
  return ui::Image::draw(size, [&](ui::Canvas& canvas) { drawDragImage(canvas, *whole); });
}

// The item's origin in the coordinates of the dragged view, since the image shows the whole item
// and not just the label.
ui::Point KCSamplerPanelCtlr::dragPointForView(KVView& view) { return listItem().convert(ui::Point{}, view); }

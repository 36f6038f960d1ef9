/*
 * Runs two text panels: a comment that can be edited and a read-only description of the stack. For
 * the comment, text_ mirrors the module's property; startEditing opens it in place or, in a
 * plug-in, in a dialog, and both ways end in saveTextToModule. The other panel subscribes to
 * properties of the stack around it, and propertyChanged puts each into its field. Both panels
 * subscribe to a property before they ask for its value.
 */
#include "oc_ctl/editors/io/text_editors.h"

#include "model/modules/io/text_modules.h"
#include "model/music/units.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "views/fonts.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_stack_list_item.h"

using quarlo_module::CommentMod;

namespace {

constexpr int kEditTag = -101;

void dressAsProse(ui::TextView& view) {
  view.setFont(namedFont("KStandardWhiteFont"));
  view.setDrawsBackground(false);
  view.setEditable(false);
}

// Only the quotes: whatever else a comment holds stays as it was typed.
std::string withQuotes(std::string text) {
  // Going on one past the new quote keeps the search moving forward: ^phi^p becomes "hi".
  for (size_t at = 0; (at = text.find("^p", at)) != text.npos; ++at) text.replace(at, 2, "\"");
  return text;
}

}  // namespace

std::optional<std::string> KCCommentCtlr::editComment(const std::string& text) {
  out<ui::TextView>("textView")->setText(text);
  if (runPanel() != Ok) return {};
  return out<ui::TextView>("textView")->text();
}

// The comment ---------------------------------------------------------------------------------------------------------

void KCCommentModCtlr::createBindings() {
  ModuleEditor::createBindings();
  auto& edit = out<KVButton>("editBtn");
  edit.setTag(kEditTag);
  edit.setDelegate(this);
  edit.setCorners(Corners::all(Corner::Rounded));
  edit.setCornerRadius(7);
  dressAsProse(textView());
  // The hint stands until the property arrives.
  showText(false);
  subscribeToPropertyChange(CommentMod::kPropText);
  getProperty(CommentMod::kPropText);
}

void KCCommentModCtlr::showText(bool editing) {
  textView().setEditable(editing);
  // An empty comment opens blank for editing, so the hint cannot become part of what is saved.
  textView().setText(text_.empty() && !editing ? "Click the EDIT button to enter comments!" : text_);
  out<KVButton>("editBtn").setLabel(editing ? "save" : "edit");
  out<KVButton>("editBtn").setIntValue(editing);
}

void KCCommentModCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId != CommentMod::kPropText) return ModuleEditor::propertyChanged(change);
  text_ = withQuotes(textOf(change.value));
  // During editing a change from elsewhere updates text_ but leaves what is being typed on screen.
  if (!textView().editable()) showText(false);
}

void KCCommentModCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  if (tag != kEditTag) return ModuleEditor::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
  value == 1 ? startEditing() : endEditing();
}

void KCCommentModCtlr::startEditing() {
  if (!mainCtlr()->isPlugin()) {
    showText(true);
    return textView().selectAll();
  }
  // The dialog is modal and this panel could be closed beneath it, so a reference keeps it alive.
  // A cancelled dialog gives text_ back, which saves nothing and resets the button.
  const auto kept = ref<KCCommentModCtlr>();
  saveTextToModule(KCCommentCtlr().editComment(text_).value_or(text_));
}

void KCCommentModCtlr::endEditing() {
  // willBeSavedToPath calls this too, whether or not anyone is editing; without the check the hint
  // on screen could be stored as the comment.
  if (textView().editable()) saveTextToModule(textView().text());
}

void KCCommentModCtlr::saveTextToModule(std::string text) {
  if (text != text_) {
    text_ = std::move(text);
    setTextProperty(CommentMod::kPropText, KVStackListItem::storableStringValueFrom(text_));
    setDocEdited(true);
  }
  showText(false);
}

// What the stack says of itself ---------------------------------------------------------------------------------------

entityId KCStackInfoModCtlr::stackEid() const { return parentStackCtlr() ? parentStackCtlr()->modelEid() : entityId(); }

void KCStackInfoModCtlr::createBindings() {
  using namespace quarlo_event;
  ModuleEditor::createBindings();
  out<KVLabel>("categoryField").setHidden(true);
  auto& description = out<ui::TextView>("descriptionView");
  dressAsProse(description);
  description.setText("Stack Info fields will be set once this stack has been exported...");
  // Without a stack there is nothing to subscribe to and the hint stays.
  if (!parentStackCtlr()) return;
  for (const unsigned id : {kPropName, kPropCategory, kPropAuthor, kPropComment, kPropOrigBpm}) {
    subscribeToPropertyChange(id, stackEid());
    getProperty(id, stackEid());
  }
}

void KCStackInfoModCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  // A property id alone does not tell whose property it is, so the sender decides: what does not
  // come from the stack goes to the base.
  if (change.getSourceEid() != stackEid()) return ModuleEditor::propertyChanged(change);
  const std::string text = textOf(change.value);
  switch (change.propertyId) {
    case quarlo_event::kPropName:
      return out<KVLabel>("grNameField").setStringValue(text);
    case quarlo_event::kPropCategory:
      return out<KVLabel>("categoryField").setStringValue(text);
    case quarlo_event::kPropAuthor:
      return out<KVLabel>("authorField").setStringValue(text.empty() ? "" : "by " + text);
    case quarlo_event::kPropOrigBpm: {
      // A missing tempo counts as 0, and 0 or less empties the field; 120 reads BPM: 120.
      const int tempo = music::toWhole(floatOf(change.value, 0));
      return out<KVLabel>("bpmField").setStringValue(tempo > 0 ? "BPM: " + std::to_string(tempo) : "");
    }
    case quarlo_event::kPropComment:
      // An empty comment leaves the text already shown.
      if (!text.empty()) out<ui::TextView>("descriptionView").setText(KVStackListItem::readableText(text));
  }
}

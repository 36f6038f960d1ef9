#pragma once
#include <map>
#include <string>

#include "model/runtime/base/pointer_ref.h"
#include "model/runtime/base/string.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/property.h"
#include "platform/ui/responder.h"
#include "views/kv_style_table.h"
#include "views/view_delegate.h"

class KCBindingCtlr;
class KCConfirmationCtlr;
class KCGroupDetailCtlr;
class KCMainCtlr;
class KCPresetDetailCtlr;
class KCStyleCtlr;

namespace quarlo_model {
class KMBrowserItem;
}

namespace quarlo_base {
class ArrayList;
class Color;
class HashMap;
}  // namespace quarlo_base

using quarlo_primitive::entityId;

enum class Confirmation { Ok, Cancel, Closed };                 // closed: by the window's frame, without an answer
enum class BrowseMode { Modules, Stacks, Audio, Midi, Files };  // what the library's browser shows

// Something that the user did. A command that can't make the one that takes it back comes with it.
struct UndoableEdit {
  quarlo_base::Ref<quarlo_base::Command> command, revert = nullptr;
};

// The base of all controllers: an address in the user interface's domain, from which it asks the model and at which it
// hears the answers. It lives on the main thread. A parent owns its children, so that they may point to it.
//
// A handler of an event never opens a dialog: it leaves that to App::later, since the events of the dialog end the pass
// in which the handler runs. A handler of the mouse may, but uses no engine object afterwards that it had before.
class KCController : public ui::Responder, public ViewDelegate {
 public:
  explicit KCController(KCController* parent);
  ~KCController() override;

  KCController* parent() const { return parent_; }
  // What no panel takes goes up to the window's controller.
  ui::Responder* nextResponder() const override {
    ui::Responder* next = ui::Responder::nextResponder();
    return next ? next : parent_;
  }
  KCMainCtlr* mainCtlr() const { return mainCtlr_; }

  // Address: its own, and that of what it shows. KCMainCtlr::setupController gives the first.
  void setPointerRef(quarlo_base::PointerRef*);
  void shutdownPointerRef();
  entityId eid() const { return pointerRef_ ? pointerRef_->getEntityId() : entityId(); }
  entityId modelEid() const { return modelEid_; }
  void setModelEid(entityId model) { modelEid_ = model; }
  quarlo_base::Domain* domain() const { return pointerRef_ ? pointerRef_->getDomain() : nullptr; }
  quarlo_base::MemoryManager* mm() const;

  // The one entry for what the engine and the dispatcher say. Property changes come apart from the rest.
  virtual void handleEvent(quarlo_base::Event*);
  virtual void propertyChanged(quarlo_event::PropertyChangedMessage&) {}

  // To the model, or to the entity that is named
  void getProperty(unsigned propertyId, quarlo_base::Object* arg = nullptr) { getProperty(propertyId, modelEid_, arg); }
  void getProperty(unsigned propertyId, entityId, quarlo_base::Object* arg = nullptr);
  void getPropertyAt(unsigned propertyId, int index, quarlo_base::Object* arg = nullptr);  // one element of it
  void setPropertyAt(unsigned propertyId, int index, quarlo_base::Object* arg, quarlo_base::Object* value);
  void setProperty(unsigned propertyId, quarlo_base::Object* arg, quarlo_base::Object* value) {
    setProperty(propertyId, arg, value, modelEid_);
  }
  void setProperty(unsigned propertyId, quarlo_base::Object* arg, quarlo_base::Object* value, entityId);
  void setIntProperty(unsigned propertyId, int value) { setIntProperty(propertyId, value, modelEid_); }
  void setIntProperty(unsigned propertyId, int value, entityId);
  void setFloatProperty(unsigned propertyId, float value) { setFloatProperty(propertyId, value, modelEid_); }
  void setFloatProperty(unsigned propertyId, float value, entityId);
  void setTextProperty(unsigned propertyId, const std::string& text);
  void setColorProperty(unsigned propertyId, ui::Color);
  void setParam(quarlo_primitive::ParamValue value, unsigned paramId, unsigned index = 0);
  void getParam(unsigned paramId, unsigned index = 0);  // answered like a change
  void sendEvent(unsigned eventType);                   // a bare command
  void sendEvent(unsigned eventType, quarlo_base::Object* arg, quarlo_base::Object* value, entityId);  // a message
  // Work on the entity that the value names, an EntityRef, off the render thread
  void sendOfflineCommand(unsigned eventType, unsigned flags, quarlo_base::Object* arg, quarlo_base::Object* value,
                          quarlo_base::ArrayList* extraEvents = nullptr);
  void sendCommand(quarlo_base::Command*);

  void subscribeToPropertyChange(unsigned propertyId) { subscribeToPropertyChange(propertyId, modelEid_); }
  void subscribeToPropertyChange(unsigned propertyId, entityId);
  void unsubscribeToPropertyChange(unsigned propertyId) { unsubscribeToPropertyChange(propertyId, modelEid_); }
  void unsubscribeToPropertyChange(unsigned propertyId, entityId);
  void subscribeToEvent(unsigned eventType, entityId);
  void unsubscribeToEvent(unsigned eventType, entityId);

  // Up the parents
  virtual void setDocEdited(bool edited);
  virtual void registerUndoableCommand(const UndoableEdit&, const std::string& description);
  virtual KCConfirmationCtlr* confirmController();
  virtual KCPresetDetailCtlr* presetDetailCtlr() { return parent_ ? parent_->presetDetailCtlr() : nullptr; }
  virtual KCGroupDetailCtlr* groupDetailCtlr() { return parent_ ? parent_->groupDetailCtlr() : nullptr; }

  // Down to the children that are shown. Phase -1: nothing blinks now; else 1 and 0 in turn.
  virtual void animate(int blinkPhase) {}
  virtual ui::Ref<ui::View> bodyView() const { return nullptr; }
  virtual std::vector<ui::Ref<ui::View>> topViews() const { return {bodyView()}; }

  // The keyboard of notes: whoever has it plays on the keys.
  virtual void controllerWantsKeyboardFocus(KCController& who) {
    if (parent_) parent_->controllerWantsKeyboardFocus(who);
  }
  virtual void controllerReleaseKeyboardFocus() {
    if (parent_) parent_->controllerReleaseKeyboardFocus();
  }
  virtual void setKeyboardFocus(bool) {}
  virtual void keysWereLost() {}  // to another window: those that are down will not be heard to go up
  virtual void handleKeyEvent(const ui::Event&, bool isDown) {}

  // For the library's browser, while the controller has its focus
  struct BrowserPath {
    std::string folder;  // empty: none
    bool createIfMissing = false;
  };
  virtual std::string name() const { return {}; }
  virtual bool canLoadItem(const quarlo_model::KMBrowserItem&, BrowseMode) { return false; }
  virtual void loadItem(const quarlo_model::KMBrowserItem&, BrowseMode) {}
  virtual void setFocused(bool) {}
  virtual BrowserPath preferredBrowserPath() const { return {}; }

  // Styles of its views
  ui::Ref<KVStyleTable> styleTable() override;
  ui::Ref<KVStyleTable> getStyleTableForceCreate();
  void setStyleTable(ui::Ref<KVStyleTable>);
  static void setAreaForSubviews(int area, ui::View&);
  // Their editor, for those who switched it on: changes are seen at once, and stored with the model by saveStyleEdits.
  ui::Ref<KCStyleCtlr> styleCtlrForView(ui::View*);  // without a view: for all views of the controller
  void updateViewsForNewStyle(KCStyleCtlr&);
  void saveStyleEdits();
  void setupStyleTablesFromHashMap(const quarlo_base::HashMap&);
  void editStylesForKVBox(KVBox&) override;

  static std::string primaryTypeForRefString(const std::string& refString) {
    return refString.substr(0, refString.find(':'));
  }
  static std::string filenameSafeStringFor(std::string text);      // without / \ ? % * | " < >
  static std::string directoryNameFromString(const std::string&);  // without breaks, quotes and the like at its ends

  // Lines in the log of the user interface's domain
  [[gnu::format(printf, 2, 3)]] void debug(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void info(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void warn(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void error(const char* format, ...) const;

 protected:
  KCMainCtlr* mainCtlr_;

 private:
  KCController* parent_;
  quarlo_base::Ref<quarlo_base::PointerRef> pointerRef_;
  entityId modelEid_;
  ui::Ref<KVStyleTable> styleTable_;
  std::map<ui::Ref<KVStyleTable>, ui::Ref<KCStyleCtlr>> styleEditors_;
  std::map<int, ui::Ref<KVStyleTable>> styleTables_;  // edited ones by their view's tag; 0: the controller's own
};

using quarlo_base::textOf;
// The number of an Integer or a Float.
int intOf(const quarlo_base::Object*, int otherwise = 0);
float floatOf(const quarlo_base::Object*, float otherwise = 0);
ui::Color colorOf(const quarlo_base::Color&);
quarlo_base::Color* newColor(quarlo_base::MemoryManager*, ui::Color);

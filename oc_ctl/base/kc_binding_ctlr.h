#pragma once
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "model/rack/binding/binding.h"
#include "model/rack/module/param_meta.h"
#include "oc_ctl/base/kc_controller.h"
#include "oc_ctl/editors/control.h"
#include "platform/ui/interface_file.h"
#include "views/kv_view.h"

// The controller of a panel that shows one module or other entity. Each control gets a tag, and under that tag a
// binding to what it shows: a change of the control becomes a command, and whatever changes in the model comes back to
// all controls that show it.
class KCBindingCtlr : public KCController {
 public:
  using Binding = quarlo_model::Binding;
  using ParamBinding = quarlo_model::ParamBinding;
  using ParamValue = quarlo_primitive::ParamValue;
  using ViewSpec = quarlo_model::ViewSpec;

  KCBindingCtlr(std::string moduleName, entityId module, KCController* parent, std::string refString);
  ~KCBindingCtlr() override;
  void init() override;  // gives it its address

  entityId moduleEid() const { return modelEid(); }
  int moduleId() const { return modelEid().id; }
  const std::string& moduleName() const { return moduleName_; }
  const std::string& refString() const { return refString_; }

  // Interface files. An outlet that none of them has is answered by a view in no window, and logged once.
  template <class T>
  T& out(const std::string& outlet) {
    for (auto& file : files_)
      if (file.has(outlet)) return *file.out<T>(outlet);
    if (files_.empty()) files_.push_back(ui::InterfaceFile::parse("", "no file"));
    return *files_.front().out<T>(outlet);
  }
  bool has(const std::string& outlet) const;
  ui::Ref<ui::View> find(const std::string& outlet) const;  // null when missing
  const std::vector<ui::InterfaceFile>& files() const { return files_; }

  // Sets a control up as its row says, under the next tags; answers the first. A missing control takes its tags all the
  // same. Properties and events can be those of another entity, whose values are then asked for and followed.
  int setup(const Control& control) { return setup(control, modelEid()); }
  int setup(const Control&, entityId model);
  static ui::Ref<KVMenu> midiInModeMenu();
  int takeTag() { return nextTagNum_++; }
  int tagOf(const std::string& outlet);

  // Bindings
  void addBinding(Binding*);
  ParamBinding* bindParam(int tag, unsigned paramId, int index, ViewSpec*);  // made, and added
  Binding* bindingForTag(int tag) const;                                     // null: there is none
  const std::map<int, quarlo_base::Ref<Binding>>& bindings() const { return byTag_; }
  const std::vector<quarlo_base::Ref<Binding>>& bindingListForParamId(unsigned paramId) const;
  // Turn controls to other elements, and ask for their values. `indexFor` answers a parameter's new index.
  void updateIndexesForAllBindings(const std::function<int(unsigned paramId, int index)>& indexFor);
  void setBindingIndex(int tag, int index);  // of a parameter, a property or an event's argument
  void setBindingParam(int tag, unsigned paramId, int index);
  void showKnownValues(int tag);   // in a view that has only now come to that binding
  void updateViewsFromBindings();  // all controls take their looks, and the controller hears them
  void updateSubViewsFromBindings(ui::View&);
  void updateViewFromBinding(const ui::Ref<KVView>&);  // for one that was set up later
  void setupParamDetailMenus();
  void subscribeToChangedParamsProp();
  void getPortRef(unsigned paramId);  // the connections of a port, each answered like a change
  void learn(unsigned eventType, unsigned id, unsigned index = 0);  // or forget: one of the learn commands
  void sendOrder(quarlo_base::Command*, const std::string& step);   // undo takes back what it changes, by this name

  // From the controls
  void viewChangedIntValue(int tag, int value) override { viewChangedIndexIntValueModFlags(tag, 0, value, 0); }
  void viewChangedFloatValue(int tag, float value) override { viewChangedIndexFloatValueModFlags(tag, 0, value, 0); }
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) override;
  void viewChangedIndexObjectValueSelectionTypeModFlags(int tag, int index, const ObjectValue&, int selectionType,
                                                        unsigned modFlags) override;
  void viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string& menuKey,
                                                    int itemTag) override;
  void editViewItem(KVView&) override;  // renames an editable label
  void labelHasNewName(KVLabel&) override;
  void setDefaultValueForView(int tag) override { setDefaultValueForViewIndex(tag, 0); }
  void setDefaultValueForViewIndex(int tag, int index) override;

  // From the model
  void handleEvent(quarlo_base::Event*) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  // Every new value of a parameter comes through here: the user's at once, with the tag of the control that already
  // shows it, all others with tag 0. Editors react here, and then call the base, which shows it.
  //
  // A reaction that sends a command must first test `ignoreTag`: with 0 the value is only a report, of a project that
  // is being opened or of another preset, and the command would overwrite what the musician has stored.
  virtual void updateParamId(int id, int index, ParamValue value, int ignoreTag);
  // The last value that came through there, the one that is on its way included; 0 before the first.
  ParamValue knownValue(unsigned paramId, int index = 0) const;

  // What the module's ports are connected to, by the parameters that hold it, as far as a control shows them.
  // References that name no port are empty places. The module keeps each step under a number, for undo.
  using PortRef = quarlo_primitive::PortRef;
  const std::vector<PortRef>& connectionsOf(unsigned paramId) const;
  virtual void connectionsChanged(unsigned paramId);
  void connectPort(quarlo_model::PortRefBinding&, PortRef);
  void makeRoomFor(quarlo_model::PortRefBinding&, PortRef);  // where only one has room, the old one goes
  void disconnectPort(quarlo_model::PortRefBinding&, PortRef);

  // The descriptions of the module's parameters: those that came with it, else those of its type
  const quarlo_model::ParamMeta* paramMetaForParamId(int id) const;  // null: unknown
  std::vector<const quarlo_model::ParamMeta*> paramMetas() const;
  virtual void getMinMaxValuesForParamId(int id, int index, float& min, float& max);
  virtual int getNumIndexedValuesForParamId(int id) const;
  // The editor's own text for a value; none: the number will do.
  virtual std::optional<std::string> stringValueForParam(const quarlo_model::ParamMeta&, int index, ParamValue) {
    return {};
  }
  static bool isSequencedParam(int id);

  virtual std::string getParamDescriptionPrefix() const { return moduleName_; }  // of its undo steps
  virtual void runAddModulationDialogFor(int paramId, int index) {}
  virtual void willBeSavedToPath(const std::string& path) {}

 protected:
  ui::InterfaceFile& load(const std::string& fileName);
  void takeOutletsOf(const ui::InterfaceFile& file) { files_.push_back(file); }
  // The number under which the module keeps what the user's gesture overwrites. It makes the gesture a step of undo.
  int64_t undoRefNumFor(const std::string& step, entityId module);
  virtual void moduleNameChanged(const std::string& name) { moduleName_ = name; }
  virtual void paramMetasChanged() {}  // descriptions have come
  virtual ui::Color accentColor() const;
  virtual ui::Color bodyColor() const;
  static void hideIfVisible(ui::View& view) { view.setHidden(true); }
  static void showIfNotVisible(ui::View& view) { view.setHidden(false); }

  std::string moduleName_, refString_;

 private:
  // control_setup.cpp
  void setupOne(const Control&, entityId model);
  void bind(int tag, const Control&, entityId model, ViewSpec*);
  void style(KVView&, const Control&);

  void changed(int tag, int index, ParamValue value, unsigned modFlags);
  int64_t undoRefNumFor(const ParamBinding&, bool isOn);  // 0: undo takes nothing back, or the panel keeps the value
  bool isUndoable(const Binding&) const;
  std::optional<ParamValue> valueToUndoTo(const Binding&, int item) const;
  std::string stepNameOf(const ParamBinding&) const;
  void paramEdited(ParamBinding&, int item, ParamValue value);
  void propertyEdited(quarlo_model::PropertyBinding&, int item, ParamValue value);
  void paramReported(int id, int index, ParamValue value, int ignoreTag);
  void checkBindingsForProperty(const quarlo_event::PropertyChangedMessage&);
  void addParamMetas(const quarlo_base::ArrayList*);
  void updateConnection(unsigned paramId, int index, ParamValue value);
  void changeConnection(quarlo_model::PortRefBinding&, unsigned selection, PortRef);

  std::vector<ui::InterfaceFile> files_;
  int nextTagNum_ = 1;
  int64_t refNum_ = 0, undoRefNum_ = 0;
  uint64_t gesture_ = 0;  // that the second number belongs to
  std::map<int, quarlo_base::Ref<Binding>> byTag_;
  std::unordered_map<unsigned, std::vector<quarlo_base::Ref<Binding>>> byParam_, byProperty_;
  std::set<int> unboundTags_;  // of controls that were set up to show nothing
  std::map<std::pair<unsigned, int>, ParamValue> knownValues_;
  std::unordered_map<unsigned, std::vector<PortRef>> connections_;
  std::vector<quarlo_base::Ref<quarlo_model::ParamMeta>> ownParamMetas_;
  std::unordered_map<unsigned, size_t> ownParamPlaces_;  // by parameter id
};

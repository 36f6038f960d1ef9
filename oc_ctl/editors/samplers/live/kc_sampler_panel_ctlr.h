#pragma once
#include <span>

#include "model/modules/samplers/live/sampler_ids.h"
#include "oc_ctl/base/kc_binding_ctlr.h"
#include "views/sampler/sampler_list_items.h"

class KCMultiSamplerCtlr;
class KVListView;

// What the panels of a sampler's buffers and zones share. A panel knows one zone and one buffer, and the index of each
// of its bindings follows from the parameter: that of a zone goes to the zone, that of a buffer to the buffer. In a
// kit the two are one number, the part's.
//
// The layouts differ in what they have: a control that the interface file lacks is passed over.
class KCSamplerPanelCtlr : public KCBindingCtlr, public quarlo_module::SamplerIds {
 public:
  KCSamplerPanelCtlr(KCMultiSamplerCtlr&, int zone, int buffer);
  void init() override;
  // Its zone or buffer is gone. A dialog that is open may keep the panel alive, but it sends nothing any more.
  void close();

  int zoneIndex() const { return zoneIndex_; }
  int bufferIndex() const { return bufferIndex_; }
  void setZoneIndex(int);  // the controls show the old values until askForValues is answered
  void setBufferIndex(int);
  virtual void askForValues() = 0;

  std::string name() const override { return name_; }
  void setName(const std::string&);
  ui::Color color() const { return color_; }
  void setColor(ui::Color);
  virtual KVNeonListItem& listItem() const = 0;
  void setLooperButtonEnabled(unsigned paramId, bool);
  static std::span<const unsigned> looperButtonParams();

  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) override;
  void setDefaultValueForViewIndex(int tag, int index) override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;
  int getNumIndexedValuesForParamId(int id) const override;
  void runAddModulationDialogFor(int paramId, int index) override;

  // The name: a double click edits it and the colour, and it drags the panel.
  void editViewItem(KVView&) override;
  std::string getPasteboardDataForViewWithTag(int tag) override;
  ui::Ref<ui::Image> dragImageForViewWithTag(int tag) override;
  ui::Point dragPointForView(KVView&) override;

 protected:
  enum { NameTag = -400, GroundTag = -399 };

  virtual const char* nibName() const = 0;
  virtual void setupUiComponents() = 0;
  virtual void setSelfAsCurrent() = 0;
  virtual KVListView& listView() const = 0;
  virtual void storeNameAndColor(const std::string&, ui::Color) = 0;
  virtual void drawDragImage(ui::Canvas&, const ui::Image& item) const = 0;

  virtual void act(int tag, int value) {}                               // a control with a tag below 0
  virtual bool mayChange(unsigned paramId, int value) { return true; }  // before the user's change is sent
  virtual void wasChanged(unsigned paramId, ParamValue) {}              // after it
  // Any new value of its zone, its buffer or the module, whoever has set it.
  virtual void valueArrived(unsigned paramId, ParamValue) {}

  KCMultiSamplerCtlr& editor() const { return editor_; }
  bool closed() const { return !domain(); }
  ui::Color bodyColor() const override;
  int indexFor(unsigned paramId, int index = 0) const;
  ParamValue known(unsigned paramId) const { return knownValue(paramId, indexFor(paramId)); }
  void ask(unsigned paramId) { getParam(paramId, unsigned(indexFor(paramId))); }
  void send(unsigned paramId, ParamValue value) { setParam(value, paramId, unsigned(indexFor(paramId))); }
  quarlo_base::Object* number(int value) const { return quarlo_base::Integer::newInteger(mm(), value); }

  void setupControls(std::span<const Control>);
  void setupAction(const Control&, int tag);
  void setupLooperButtons();
  void setupName(const char* pasteboardType);
  void showPicturesOnly(const char* outlet);
  void show(const char* outlet, bool visible) const;
  template <class T>
  T* optional(const char* outlet) const {
    return dynamic_cast<T*>(find(outlet).get());
  }

 private:
  void updateIndexes();
  unsigned paramIdForTag(int tag) const;  // 0: none

  KCMultiSamplerCtlr& editor_;
  int zoneIndex_, bufferIndex_;
  std::string name_;
  ui::Color color_ = ui::Color::white(0.5);
};

// The four boxes of a zone's notes and velocities keep each other from crossing. Their outlets have one prefix.
void limitKeyRangeBoxes(KCBindingCtlr&, const std::string& prefix, unsigned paramId, float value);

/*
 * Holds the state that the panels of a live sampler share: which zone and buffer are current, the
 * major mode, the menus and the two lists of panels. Changes come from the user through the view
 * callbacks and from the module through propertyChanged, and both end in the same setters. The
 * editor is also the delegate of its list views and its key map, which ask it for counts, sizes,
 * names and items. Kinds of sampler that differ can override how panels are made and what a button
 * does.
 */
#pragma once
#include <memory>
#include <vector>

#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/editors/samplers/live/kc_buffer_ctlr.h"
#include "oc_ctl/editors/samplers/live/kc_zone_ctlr.h"
#include "oc_ctl/editors/samplers/live/major_modes.h"
#include "views/sampler/kv_keymap.h"

// These two are only named here and held by unique_ptr. The destructor must therefore stay in a
// source file that includes their full definitions.
class KCItemDetailCtlr;
class KCMSampGlobalPrefsCtlr;

// The editor of the live sampler: a row for each buffer, a column for each zone, and in place of the columns one
// parameter of all zones, or the key map. A panel's place in its list is the number that the module knows it by.
class KCMultiSamplerCtlr : public KCModuleCtlr, public quarlo_module::SamplerIds, public KeymapDelegate {
 public:
  static constexpr EditorDecl kDecl{"KCMultiSamplerCtlr", nullptr, "Velmora", {}, "SamplerBg1"};
  static constexpr int kMaxBuffers = 32;

  KCMultiSamplerCtlr(std::string moduleName, std::string title, std::string refString, entityId module,
                     std::string nibFile, KCStackCtlr* parent);
  ~KCMultiSamplerCtlr() override;
  const EditorDecl& decl() const override { return kDecl; }
  void createBindings() override;
  bool usesAudioSamples() const override { return true; }
  int getNumIndexedValuesForParamId(int id) const override;
  int numIndexedItemsToDisplayForParamMeta(const quarlo_model::ParamMeta&) const override;

  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  bool samplerPropertyChanged(const quarlo_event::PropertyChangedMessage&);  // false: it is none of the sampler's
  void registerUndoableCommand(const UndoableEdit&, const std::string& description) override;  // also of its panels

  MajorMode majorMode() const { return majorMode_; }
  void tryChangeMajorModeTo(MajorMode);
  KCItemDetailCtlr& itemDetailCtlr();
  // The menus are handed out by reference and shared, so one refill by buildModMenu reaches all
  // who hold them.
  const ui::Ref<KVMenu>& modSourceMenu() const { return modSrcMenu_; }
  const ui::Ref<KVMenu>& modDestMenu() const { return modDestMenu_; }
  static std::string titleForModSrcId(int id);
  static std::string titleForModDestId(int id);

  // Zones and buffers: kc_multi_sampler_ctlr_lists.cpp. Panels that aren't there are null.
  int numZones() const { return int(zones_.size()); }
  int numBuffers() const { return int(buffers_.size()); }
  KCZoneCtlr* ctlrForZoneNum(int zone) const;
  KCBufferCtlr* ctlrForBufferNum(int buffer) const;
  KVListView& bufferListView();
  KVListView& zoneListView();
  void layoutZoneListView();

  int currentZoneIndex() const { return currZoneIndex_; }
  int currentBufferIndex() const { return currBufferIndex_; }
  KCZoneCtlr* currentZoneOn(int buffer) const;  // null: the current zone plays another
  // The module's notices and the key map both pass force. The key map also sets the buffer; a
  // notice about the zone leaves the buffer as it is.
  void setCurrentZone(int zone, bool alsoSetBuffer, bool force = false);
  void setCurrentBuffer(int buffer, bool alsoSetZone, bool force = false);
  void zoneChangedBuffer(int zone);
  void zoneTypeChanged();

  void addNewBuffer();
  void addNewZone();
  // The waveform's menu gives the bounds of its selection as start and end, after checking that
  // the selection is valid.
  void makeNewZone(Command, int buffer, float start, float end);  // kAddZone or kAddZoneAndBuffer
  bool deleteBufferAtIndex(int buffer);                           // asks first; answers whether it has
  void deleteZoneAtIndex(int zone);

  void setRangeForCurrZoneOnBuffer(int buffer, float start, float end);
  // An empty range is what changeMajorModeTo passes to reset the zoom.
  void focusBufferZoom(wave::ZoomRange, int buffer);
  std::vector<int> sliceZonesOfBuffer(int buffer) const;
  int sliceIndexOfCurrentZoneForBuffer(int buffer) const;  // -1: none, as the next
  int zoneIndexForSlice(int slice, int buffer) const;
  bool bufferIsInLoopMode(int buffer) const;
  bool bufferHasALoopZone(int buffer, int excludingZone) const;
  void setLooperButtonEnabled(int buffer, unsigned paramId, bool);  // in its row and on its zones

  const ui::Ref<KVMenu>& bufferNameMenu() const { return bufferNameMenu_; }
  ui::Color colorForBuffer(int buffer) const;
  void setNameForZone(const std::string&, int zone);
  void setNameForBuffer(const std::string&, int buffer);
  void storeColorForBuffer(ui::Color, int buffer);

  // One delegate serves both lists: rows are buffers and columns are zones. The counts come
  // straight from the panels, so a list can't be asked for an item before its panel exists.
  int numRowsForListView(KVListView&) override { return numBuffers(); }
  double heightForRow(int row, KVListView&) override { return KVBufferListItem::kPreferredHeight; }
  ui::Ref<KVListItem> listItemForRow(int row, KVListView&) override;
  int numColumnsForListView(KVListView&) override { return numZones(); }
  double widthForColumnListView(int column, KVListView&) override;
  ui::Ref<KVListItem> listItemForColumn(int column, KVListView&) override;
  // The item is the number of a buffer or of a zone, depending on the list that is passed.
  void itemSelectedInListView(int item, KVListView&) override;
  std::string getPasteboardDataForItemIndexListView(int item, KVListView&) override;

  // The globals row and the key map: kc_multi_sampler_ctlr_globals.cpp
  void keymapChanged();
  int numZonesForKeymap() const override { return numZones(); }
  // The panel is used without a test for null, here and for the name, so the zone must be below
  // numZonesForKeymap().
  bool keymapIsActiveForZone(int zone) const override { return ctlrForZoneNum(zone)->keymapIsActive(); }
  std::string nameForZone(int zone) const override { return ctlrForZoneNum(zone)->name(); }
  // The same orange for every zone, whatever its buffer's colour.
  ui::Color colorForZone(int zone) const override { return {1, 0.5f, 0}; }
  void newCurrentZone(int zone) override { setCurrentZone(zone, true, true); }

 protected:
  // All are negative, with AddZoneTag the highest. viewChangedIndexIntValueModFlags finds them by
  // that one comparison, so a new tag must be lower than -104 and must not repeat another.
  enum {
    AddZoneTag = -104,
    DeleteZoneTag = -105,
    DeleteBufferTag = -109,
    ExpandZonesTag = -113,
    CollapseZonesTag = -114,
    MainMenuTag = -115,
    PrevZoneTag = -118,
    NextZoneTag = -119,
    ExpandBuffersTag = -120,
    CollapseBuffersTag = -121,
    AddBufferTag = -1084,
  };

  // A derived editor can supply panels of its own class here; the lists hold them by their base
  // classes.
  virtual ui::Ref<KCBufferCtlr> createCtlrForBuffer(int buffer);
  virtual ui::Ref<KCZoneCtlr> createCtlrForZone(int zone, int buffer, ZoneType);
  virtual void updateBufferBindingsForCurrZone();
  virtual void listsChanged();  // panels have come or gone
  virtual void buttonPressed(int tag);
  void setupAction(const Control&, int tag);

 private:
  enum ZonePanel { ZoneList, Globals, Keymap };

  void mainMenuChosen(int item);
  void changeMajorModeTo(MajorMode);
  void setupMajorModeUI(MajorMode);
  void showSampleMemory(unsigned propertyId, float megabytes);
  void buildModMenu(KVMenu&, const quarlo_base::Object* ids, std::string (*titleFor)(int));
  void flushUndoStack();
  // The work takes no arguments, so it reads the state as it is when it runs and not as it was
  // when it was put off.
  void later(void (KCMultiSamplerCtlr::*)());

  void setupLists();
  // Takes a count and not an index: a caller that knows only the newest number adds 1. The same
  // holds for zones.
  void addBufferCtlrsUpTo(int count);
  // typeOf is asked with the number of a zone, so a whole list of types and a single added zone
  // can use the same method.
  void addZoneCtlrsUpTo(int count, const std::function<ZoneType(int zone)>& typeOf);
  void updateUIForDeletedBuffer(int buffer);
  void updateUIForDeletedZone(int zone);
  void removeBufferCtlr(int buffer);
  void removeZoneCtlr(int zone);
  void panelWasRemoved();
  void askForValuesAgain();
  void replaceUnsuitedZoneCtlrs();
  bool confirmDeletion(const char* what, const std::string& name, const char* title);
  void follow(const std::function<void()>& change);
  void updateBufferNameMenus();
  void bufferColorReported(int buffer, const quarlo_base::Object* color);
  void setColorForBuffer(ui::Color, int buffer);
  ui::Color genNextBufferColor();

  void setupGlobalsAndKeymap();
  void showZonePanel(ZonePanel);
  void setupGlobalParam();
  void showCurrentZoneInKeymap();
  void updateGlobalsRow();

  // Taking a panel out moves all behind it down by one: without buffer 1, buffer 2 becomes buffer
  // 1. Whatever has kept a number is then out of date, steps of undo included.
  std::vector<ui::Ref<KCBufferCtlr>> buffers_;
  std::vector<ui::Ref<KCZoneCtlr>> zones_;
  // Both are 0 even while the lists are empty, so a lookup by them can give null.
  int currZoneIndex_ = 0, currBufferIndex_ = 0;
  bool followingModule_ = false;  // the module has chosen: it is not told what it knows
  bool valuesAreStale_ = false;   // panels have new numbers, and have not asked yet
  // Stays kNoMode until setupMajorModeUI runs for the first time.
  MajorMode majorMode_ = kNoMode;
  ZonePanel currZonePanel_ = ZoneList;
  // Both numbers only stand in until the module and the engine have answered. 250 is also the
  // first text of the label for the total.
  float nextBufferColorHue_ = 42, totalRamMB_ = 250;
  // The pointers are const, so whoever holds a menu keeps the right one; only its items change.
  const ui::Ref<KVMenu> bufferNameMenu_ = std::make_shared<KVMenu>(0, ui::Size{55, 18}),
                        modSrcMenu_ = std::make_shared<KVMenu>(0, ui::Size{120, 18}),
                        modDestMenu_ = std::make_shared<KVMenu>(0, ui::Size{120, 18});
  std::unique_ptr<KCItemDetailCtlr> itemDetailCtlr_;
  std::unique_ptr<KCMSampGlobalPrefsCtlr> globalPrefsCtlr_;
};

#pragma once
#include <vector>

#include "model/remote/controller_spec.h"
#include "oc_ctl/base/kc_controller.h"
#include "platform/ui/interface_file.h"

class KVControlListItem;
namespace ui {
class Panel;
}

// The set-ups of the user's controllers: which there are, where each is connected, and what its controls send. A set-up
// runs, and is on disk, as it was when it was saved last.
class KCRemoteSetupCtlr : public KCController {
 public:
  explicit KCRemoteSetupCtlr(KCMainCtlr&);
  void init() override;
  void run();
  void stop();
  bool visible();

  void handleEvent(quarlo_base::Event*) override;
  int numRowsForListView(KVListView&) override;
  double heightForRow(int, KVListView&) override;
  ui::Ref<KVListItem> listItemForRow(int row, KVListView&) override;
  void itemSelectedInListView(int item, KVListView&) override;
  void viewChangedIntValue(int tag, int value) override;
  void viewChangedIndexObjectValueSelectionTypeModFlags(int tag, int index, const ObjectValue&, int selectionType,
                                                        unsigned modFlags) override;
  void viewChangedIntValueListItem(int tag, int value, KVListItem&) override;
  void viewChangedListItemObjectValue(int tag, KVListItem&, const ObjectValue&) override;

 private:
  using ControllerSpec = quarlo_model::ControllerSpec;
  template <class T>
  T& out(const std::string& outlet) {
    return *file_.out<T>(outlet);
  }
  ControllerSpec* currSpec() const {  // null: there is none
    return current_ >= 0 && current_ < int(specs_.size()) ? specs_[size_t(current_)].get() : nullptr;
  }

  // Set-ups
  void readAllSpecs();
  void editSpecAtIndex(int index);
  void showConnections(const ControllerSpec&);
  void addSetupOfType(unsigned type);
  bool nameIsUnique();
  void save();
  bool checkSaveCurrSpec();  // whether the user wants to stay
  void deleteCurrSpec();
  void setCurrSpecModified();
  void show(bool shown, std::initializer_list<const char*> outlets);

  // Learning: a request at a time, answered by the next event of the device
  void learn(KVControlListItem&);
  void learned(const quarlo_event::StandardMessage& reply);
  void cancelLearning();
  KVControlListItem* rowAt(int index);

  ui::InterfaceFile file_;
  std::vector<quarlo_base::Ref<ControllerSpec>> specs_;
  int current_ = -1;
  bool wasRead_ = false;
  int learningRow_ = -1;
  quarlo_base::Ref<quarlo_event::EventMeta> lastLearned_;
};

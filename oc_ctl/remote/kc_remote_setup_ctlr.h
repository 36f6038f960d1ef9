#pragma once
#include <set>
#include <vector>

#include "model/remote/controller_spec.h"
#include "oc_ctl/base/kc_controller.h"
#include "oc_ctl/dialogs/kc_dialog.h"

class KCQuitChangesCtlr;
class KVControlListItem;
namespace quarlo_event {
class StandardMessage;
}

// The set-ups of hardware and OSC controllers: where each is connected, and which message each of its controls sends.
// The user types it in, or moves the control. What is saved runs at once.
class KCRemoteSetupCtlr : public KCController, public KCDialog {
 public:
  explicit KCRemoteSetupCtlr(KCMainCtlr&);
  ~KCRemoteSetupCtlr() override;
  void init() override;

  void run();   // opens the window, or brings it to the front
  void stop();  // closes it
  bool visible() { return panel()->visible(); }
  bool checkSaveCurrSpec();  // offers to save changes; true: the user wants to go on with them

  void handleEvent(quarlo_base::Event*) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;

  int numRowsForListView(KVListView&) override;
  double heightForRow(int, KVListView&) override;
  ui::Ref<KVListItem> listItemForRow(int row, KVListView&) override;
  void itemSelectedInListView(int row, KVListView&) override;
  void viewChangedIntValue(int tag, int value) override;
  void viewChangedIntValueListItem(int tag, int value, KVListItem&) override;
  void viewChangedListItemObjectValue(int tag, KVListItem&, const ObjectValue&) override;

 private:
  using ControllerSpec = quarlo_model::ControllerSpec;
  template <class T>
  using Ref = quarlo_base::Ref<T>;
  struct Setup {
    Ref<ControllerSpec> spec;
    std::string runsAs;  // the name of its running controller; empty: it has never been saved
  };
  enum class State { Changed, Connected, NotConnected };

  const ui::Ref<ui::Window>& panel() { return panel_->panel(); }
  void finishTyping() { panel()->makeFirstResponder(nullptr); }

  // The list of set-ups
  void readAllSpecs();
  ControllerSpec* currSpec() const { return currIndex_ < 0 ? nullptr : setups_[size_t(currIndex_)].spec.get(); }
  bool nameIsTaken(const std::string&, const ControllerSpec* bySomebodyElseThan = nullptr) const;
  std::string newUniqueName(const std::string& base) const;
  unsigned nextOscPortNum() const;
  void addSetupOfType(unsigned type);
  void deleteCurrSpec();

  // The current one
  void editSpecAtIndex(int index);
  void showPorts();
  void showStates();
  State stateOf(const ControllerSpec&) const;
  void setCurrSpecModified();
  void nameChanged();
  bool checkCurrSpecNameIsUnique();
  void updateCurrSpecInMemory();
  void save();
  void askForDevices();
  void showError(const std::string& message);  // once the event is handled

  // Learning
  void startCtlrLearn(int row);
  void askForNextEvent(unsigned eventType, quarlo_base::ArrayList* request);
  void learnNext(int row);
  void cancelAnyCtlrLearn();
  void handleCtlrLearn(quarlo_event::StandardMessage& reply);
  ui::Ref<KVControlListItem> controlRow(int row);
  void setEventMeta(KVControlListItem&, quarlo_event::EventMeta*);

  std::vector<Setup> setups_;
  int currIndex_ = -1;                        // -1: there is none
  std::vector<std::string> ports_[2];         // of MIDI devices that are there: inputs, outputs
  std::set<unsigned> oscPorts_;               // on which a controller listens
  int learningRow_ = -1;                      // -1: no control is being learned
  unsigned awaited_ = 0;                      // the answer that the dispatcher owes
  Ref<quarlo_event::EventMeta> lastLearned_;  // a knob sends more than one message
  std::unique_ptr<KCQuitChangesCtlr> quitChangesCtlr_;
};

/*
 * Turns a unit's parameters into nested lists and back, and keeps the values at both ends of a
 * message channel in step. At the device's end a factory makes each Window, which files a
 * SharedUnitValues under its number and sends the description. UnitStandIn rebuilds the parameters
 * from it at the other end. Afterwards changed values travel as pairs of place and value, so both
 * ends need the parameters in the same order.
 */
#include "model/dispatcher/panel/remote_unit_windows.h"

#include "model/dispatcher/dispatcher.h"

namespace quarlo_model {

using platform::UnitParam;
using quarlo_base::Float;

namespace {

// A description is a list: the title, then a row for each parameter. A row ends with its labels, value and text in
// turn.
enum UnitRowPlace : size_t {
  // These places must follow the order in which describeUnitWindow fills a row. With two labels a
  // row has 8 + 4 = 12 entries, the labels at 8 to 11.
  kRowId,
  kRowKind,
  kRowMin,
  kRowMax,
  kRowInitial,
  kRowName,
  kRowGroup,
  kRowUnit,
  kRowLabels
};

// The title takes place 0, so the parameter at place n of the facts becomes entry n + 1.
ArrayList* describeUnitWindow(MemoryManager* mm, const platform::Unit& unit, const std::string& title) {
  ArrayList* description = ArrayList::newArray(mm);
  description->add(String::newFromCString(mm, title));
  for (const UnitParam& param : unit.facts().params) {
    ArrayList* row = ArrayList::newArray(mm);
    for (const int number : {int(param.id), int(param.kind)}) row->add(Integer::newInteger(mm, number));
    for (const float value : {param.min, param.max, param.initial}) row->add(Float::newFloat(mm, value));
    for (const std::string& text : {param.name, param.group, param.symbolOfUnit})
      row->add(String::newFromCString(mm, text));
    for (const UnitParam::Label& label : param.labels) {
      row->add(Float::newFloat(mm, label.value));
      row->add(String::newFromCString(mm, label.text));
    }
    description->add(row);
  }
  return description;
}

// A list from the other process; what it lacks is 0 or "".
struct ListFromPipe {
  // A null or an object of another type leaves the list null, which then reads as empty.
  explicit ListFromPipe(const Object* object) : list(dynamic_cast<const ArrayList*>(object)) {}
  size_t size() const { return list ? list->size() : 0; }
  template <class T>
  const T* at(size_t i) const {
    return list ? list->get<T>(i) : nullptr;
  }
  int integer(size_t i) const { return at<Integer>(i) ? at<Integer>(i)->getIntValue() : 0; }
  float number(size_t i) const { return at<Float>(i) ? at<Float>(i)->getFloatValue() : 0; }
  std::string text(size_t i) const { return at<String>(i) ? at<String>(i)->str() : ""; }
  const ArrayList* list;
};

platform::UnitFacts factsOfDescription(const ListFromPipe& description) {
  platform::UnitFacts facts;
  for (size_t i = 1; i < description.size(); ++i) {
    // An entry that gives no list still makes a parameter, of zeros and empty texts, so those
    // after it keep their places.
    const ListFromPipe row(description.at<ArrayList>(i));
    UnitParam param{uint32_t(row.integer(kRowId)), row.text(kRowName),      row.number(kRowMin),
                    row.number(kRowMax),           row.number(kRowInitial), UnitParam::Kind(row.integer(kRowKind)),
                    row.text(kRowGroup),           row.text(kRowUnit)};
    // Labels are read in pairs; a last value without its text is dropped.
    for (size_t k = kRowLabels; k + 1 < row.size(); k += 2) param.labels.push_back({row.number(k), row.text(k + 1)});
    facts.params.push_back(std::move(param));
  }
  return facts;
}

}  // namespace

// Values --------------------------------------------------------------------------------------------------------------

SharedUnitValues::SharedUnitValues(platform::Unit& unit) : unit_(&unit) {
  // The description carries initial values, not present ones, so both ends start from the same
  // numbers.
  for (const UnitParam& param : unit.facts().params) known_.push_back(param.initial);
}

// A parameter's place and its value, in turn.
ArrayList* SharedUnitValues::takeChanges(MemoryManager* mm) {
  ArrayList* changes = nullptr;
  for (size_t place = 0; place < known_.size(); ++place) {
    const float value = unit_->param(unit_->facts().params[place].id);
    // The new value is stored whether or not it differs, so a change is reported once. Known 0.5
    // and 1 with present values 0.5 and 0.25 give the list 1, 0.25.
    if (value == std::exchange(known_[place], value)) continue;
    if (!changes) changes = ArrayList::newArray(mm);
    changes->add(Integer::newInteger(mm, int(place)));
    changes->add(Float::newFloat(mm, value));
  }
  return changes;
}

void SharedUnitValues::apply(const Object* list) {
  const ListFromPipe changes(list);
  // A negative place becomes a huge size_t and fails the range check. The value is noted as known
  // along with the edit, so takeChanges doesn't send it back unless the unit then reports another.
  for (size_t i = 0; i + 1 < changes.size(); i += 2)
    if (const auto place = size_t(changes.integer(i)); place < known_.size())
      unit_->editParam(unit_->facts().params[place].id, known_[place] = changes.number(i + 1));
}

UnitStandIn::UnitStandIn(const Object* description)
    : Unit(factsOfDescription(ListFromPipe(description))), title(ListFromPipe(description).text(0)) {}

// The device's end ----------------------------------------------------------------------------------------------------

class RemoteUnitWindows::Window final : public UnitWindow {
 public:
  // Numbers start at 1, which leaves 0 for a message without a number.
  Window(RemoteUnitWindows& all, platform::Unit& unit, std::string title)
      : all_(all), number_(++all.lastWindow_), title_(std::move(title)) {
    setUnit(unit);
  }
  // Once the entry is gone, changes that still arrive for this number find nothing and are
  // dropped.
  ~Window() override {
    all_.values_.erase(number_);
    all_.send(kUnitWindowClosed, number_);
  }
  void show() override { all_.send(kUnitWindowShown, number_); }
  void setUnit(platform::Unit& unit) override {
    const quarlo_base::DomainScope scope(all_.dispatcher_);
    // The window keeps its number when its unit changes, so the old entry, with its pointer to the
    // former unit, is replaced.
    all_.values_.insert_or_assign(number_, SharedUnitValues(unit));
    all_.send(kUnitWindowDescribed, number_, describeUnitWindow(all_.dispatcher_.mm(), unit, title_));
    // Values that already differ from the initial ones follow the description, which must come
    // first.
    all_.sendChanges();
  }

 private:
  RemoteUnitWindows& all_;
  const int number_;
  const std::string title_;
};

RemoteUnitWindows::RemoteUnitWindows(Dispatcher& dispatcher) : dispatcher_(dispatcher) {
  dispatcher_.getUnitHelper().setWindowFactory(
      [this](platform::Unit& unit, const std::string& title) { return std::make_unique<Window>(*this, unit, title); });
}

// The factory holds this object, so it is taken back here. Windows refer to it too and have to be
// gone by now.
RemoteUnitWindows::~RemoteUnitWindows() { dispatcher_.getUnitHelper().setWindowFactory({}); }

void RemoteUnitWindows::send(UnitWindowEvent type, int window, Object* value) {
  const quarlo_base::DomainScope scope(dispatcher_);
  MemoryManager* mm = dispatcher_.mm();
  dispatcher_.sendMessage(quarlo_event::StandardMessage::newStandardMsg(
      mm, type, dispatcher_.getEntityId(), quarlo_primitive::domainEntity(quarlo_base::kUiDomain),
      Integer::newInteger(mm, window), value));
}

void RemoteUnitWindows::sendChanges() {
  for (auto& [window, values] : values_)
    if (ArrayList* changes = values.takeChanges(dispatcher_.mm())) send(kUnitWindowValues, window, changes);
}

void RemoteUnitWindows::receiveChanges(const quarlo_event::StandardMessage& message) {
  if (const auto found = values_.find(integerOr(message.getArg(), 0)); found != values_.end())
    found->second.apply(message.getValue());
}

}  // namespace quarlo_model

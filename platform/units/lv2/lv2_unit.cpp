/*
 * Runs one LV2 plug-in instance as a Unit, by way of lilv. openLv2Unit() reads the bundle into a
 * new world, gathers the facts from its ports and calls instantiate(), which connects the ports,
 * starts the worker, restores the default state and activates. From then on, run() copies the
 * parameters into controls_, points the audio ports at buffers, hands over the events, runs the
 * plug-in and delivers the worker's answers. A state or preset that is loaded sets parameters and
 * plug-in data together, while the worker is held off.
 */
#include "platform/units/lv2/lv2_unit.h"

#include <dlfcn.h>
#include <lv2/buf-size/buf-size.h>
#include <lv2/options/options.h>
#include <lv2/parameters/parameters.h>
#include <lv2/state/state.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

#include "platform/units/lv2/lv2_events.h"
#include "platform/units/lv2/lv2_threads.h"
#include "platform/units/lv2/lv2_view.h"
#include "platform/units/lv2/lv2_worker.h"

namespace platform {

namespace {

// Each has a world of its own, so that units share nothing between their threads.
class Lv2Unit final : public Unit {
 public:
  Lv2Unit(UnitFacts, std::unique_ptr<Lv2World>, const Lv2Plugin&, std::vector<Lv2Port>);
  ~Lv2Unit() override;
  bool instantiate();
  bool hasOwnView() const override { return editor_.has_value(); }
  std::unique_ptr<UnitView> openOwnView(UnitView::Place) override;

 private:
  static constexpr const char* kStateKey = "lv2State";  // as Turtle

  void run(const Block&) override;
  bool saveState(PropertyList&) override;
  bool loadState(const PropertyList&) override;
  bool loadFactoryPreset(unsigned number) override;

  void connectPorts();
  void takeParamValues();
  void apply(const LilvState*);
  const Lv2Port* controlInput(const char* symbol) const;
  std::optional<float> numberIn(const void* value, uint32_t size, uint32_t type);

  // Declared first, so made first and destroyed last: plugin_ points into it.
  const std::unique_ptr<Lv2World> world_;
  const Lv2Plugin described_;
  const LilvPlugin* const plugin_;
  const std::optional<Lv2Editor> editor_;
  const std::vector<Lv2Port> ports_;
  // Must precede events_, options_ and features_, whose initializers use it.
  Lv2Urids urids_;
  Lv2Events events_;
  Lv2Worker worker_;

  const float rate_;
  const int32_t shortestBlock_ = 1, longestBlock_, sequenceBytes_ = Lv2Events::kSequenceBytes;
  // Its entries point at the numbers above and features_ points at it, so the unit must stay where
  // it was made.
  const std::array<LV2_Options_Option, 6> options_;
  const std::array<LV2_Feature, 7> features_;
  // One longer than features_: the last entry stays null, which ends the list for the plug-in.
  std::array<const LV2_Feature*, 8> featureList_{};

  // The plug-in holds pointers into this from connectPorts() on, so it must not be resized after
  // that.
  std::vector<float> controls_;             // by port
  std::vector<float> savedValues_;          // the same, for saveState()
  std::vector<std::atomic<float>> meters_;  // and for the editor
  // What CV ports, and audio ports before the first run, are connected to: inputs read zeros_,
  // outputs all write to scratch_.
  std::vector<float> zeros_, scratch_;
  std::vector<uint32_t> audioInputs_, audioOutputs_;
  std::vector<float> whole_;  // for shorter blocks: a channel after the other
  const float* latency_ = nullptr;
  LilvInstance* instance_ = nullptr;
};

// Keeps the pointer, not the number, so that must live as long as the option. Float and Int both
// have the four bytes given as size.
LV2_Options_Option lv2Option(Lv2Urids& urids, const char* key, const char* type, const void* fourBytes) {
  return {LV2_OPTIONS_INSTANCE, 0, urids(key), 4, urids(type), fourBytes};
}

Lv2Unit::Lv2Unit(UnitFacts unitFacts, std::unique_ptr<Lv2World> world, const Lv2Plugin& described,
                 std::vector<Lv2Port> ports)
    : Unit(std::move(unitFacts)),
      world_(std::move(world)),
      described_(described),
      plugin_(world_->plugin(described.uri)),
      editor_(world_->editorOf(plugin_)),
      ports_(std::move(ports)),
      events_(urids_, ports_, facts().terms.rate),
      rate_(float(facts().terms.rate)),
      longestBlock_(int32_t(facts().terms.longestBlock)),
      options_{lv2Option(urids_, LV2_PARAMETERS__sampleRate, LV2_ATOM__Float, &rate_),
               lv2Option(urids_, LV2_BUF_SIZE__minBlockLength, LV2_ATOM__Int, &shortestBlock_),
               lv2Option(urids_, LV2_BUF_SIZE__maxBlockLength, LV2_ATOM__Int, &longestBlock_),
               lv2Option(urids_, LV2_BUF_SIZE__nominalBlockLength, LV2_ATOM__Int, &longestBlock_),
               lv2Option(urids_, LV2_BUF_SIZE__sequenceSize, LV2_ATOM__Int, &sequenceBytes_),
               LV2_Options_Option{}},
      features_{{{LV2_URID__map, &urids_.map},
                 {LV2_URID__unmap, &urids_.unmap},
                 {LV2_OPTIONS__options, const_cast<LV2_Options_Option*>(options_.data())},
                 {LV2_BUF_SIZE__boundedBlockLength, nullptr},
                 {LV2_WORKER__schedule, worker_.schedule()},
                 {LV2_STATE__loadDefaultState, nullptr},
                 {LV2_CORE__isLive, nullptr}}},
      controls_(ports_.size()),
      savedValues_(ports_.size()),
      meters_(ports_.size()),
      zeros_(size_t(longestBlock_)),
      scratch_(size_t(longestBlock_)) {
  // Only now do the features have their final place to point at.
  for (size_t i = 0; i < features_.size(); ++i) featureList_[i] = &features_[i];
}

bool Lv2Unit::instantiate() {
  // Its destructor runs at either return and notes the threads that began in between, so that
  // awaitIdle() knows them when the instance is closed.
  const Lv2Threads::Watch watch;
  const std::unique_ptr<char, LilvFree<lilv_free>> library(
      lilv_node_get_path(lilv_plugin_get_library_uri(plugin_), nullptr));
  if (library) dlopen(library.get(), RTLD_NOW);  // for good: it may bring a toolkit that doesn't bear being unloaded
  instance_ = lilv_plugin_instantiate(plugin_, facts().terms.rate, featureList_.data());
  if (!instance_) return false;
  // Ports get their places and values before the worker, the default state or activation can make
  // the plug-in look at them.
  connectPorts();
  takeParamValues();
  // Started before the state is restored, since restoring may schedule work, and withoutWork()
  // does such work only when the worker knows the interface.
  worker_.start(
      lilv_instance_get_handle(instance_),
      static_cast<const LV2_Worker_Interface*>(lilv_instance_get_extension_data(instance_, LV2_WORKER__interface)));
  // Restored without a function for port values, so it changes only what the plug-in keeps inside;
  // the controls stay as takeParamValues() left them.
  if (world_->hasDefaultState(plugin_))
    if (const OwnedLilvState state = world_->stateOf(described_.uri, &urids_.map))
      worker_.withoutWork(
          [&] { lilv_state_restore(state.get(), instance_, nullptr, nullptr, 0, featureList_.data()); });
  lilv_instance_activate(instance_);
  return true;
}

Lv2Unit::~Lv2Unit() {
  // instantiate() failed, so there is neither a worker thread nor an instance to end.
  if (!instance_) return;
  // The order matters: first no more work() and the last answers delivered, then deactivation,
  // then a wait for the plug-in's own threads, and only then is the instance freed.
  worker_.stop();
  lilv_instance_deactivate(instance_);
  Lv2Threads::awaitIdle();
  lilv_instance_free(instance_);
}

// Gives each port a first connection. Atom ports are left to events_, and a port of ignored type
// is connected to null, which portsOf() allows only where the connection is optional.
void Lv2Unit::connectPorts() {
  for (const Lv2Port& port : ports_) {
    float* place = nullptr;
    if (port.type == Lv2Port::kControl) place = &controls_[port.index];
    if (port.type == Lv2Port::kAudio || port.type == Lv2Port::kCv) place = (port.isInput ? zeros_ : scratch_).data();
    if (port.type != Lv2Port::kAtom) lilv_instance_connect_port(instance_, port.index, place);
    if (port.type == Lv2Port::kAudio) (port.isInput ? audioInputs_ : audioOutputs_).push_back(port.index);
    // Points into controls_, where the plug-in writes its latency during a run.
    if (port.reportsLatency) latency_ = place;
  }
  // Room for one longest block per audio port, inputs first and outputs after them. Allocated here
  // so that run() needn't.
  whole_.resize((audioInputs_.size() + audioOutputs_.size()) * size_t(longestBlock_));
  events_.connect(instance_);
}

void Lv2Unit::takeParamValues() {
  const std::vector<UnitParam>& params = facts().params;
  // The id of a parameter is its port's index, while valueAt() goes by place in the list. With an
  // audio port at index 0 and a control at 1, the first parameter has place 0 and id 1.
  for (size_t i = 0; i < params.size(); ++i) controls_[params[i].id] = valueAt(i);
}

void Lv2Unit::run(const Block& block) {
  takeParamValues();
  // Some plug-ins touch as many frames as they were told, however short the block is.
  const bool isShort = block.frames < unsigned(longestBlock_);
  // With two inputs and a longest block of 512, the second output is channel 3 and starts at 1536.
  const auto whole = [&](size_t c) { return &whole_[c * size_t(longestBlock_)]; };
  for (size_t c = 0; c < audioInputs_.size(); ++c) {
    if (isShort) std::copy_n(block.inputs[c], block.frames, whole(c));
    // Connected anew for each block, as the block's buffers may be others each time. The cast is
    // only for the signature: an input port is read.
    lilv_instance_connect_port(instance_, audioInputs_[c], isShort ? whole(c) : const_cast<float*>(block.inputs[c]));
  }
  for (size_t c = 0; c < audioOutputs_.size(); ++c)
    lilv_instance_connect_port(instance_, audioOutputs_[c],
                               isShort ? whole(audioInputs_.size() + c) : block.outputs[c]);
  events_.prepare(block.midi, block.transport, block.frames);
  lilv_instance_run(instance_, block.frames);
  // A full block was written straight into the block's outputs; a short one still has to get there
  // from whole_.
  for (size_t c = 0; isShort && c < audioOutputs_.size(); ++c)
    std::copy_n(whole(audioInputs_.size() + c), block.frames, block.outputs[c]);
  // Comes after the run and on the same thread, as LV2 wants for work_response and end_run.
  worker_.endRun();
  if (events_.endRun()) announceOwnPreset();
  // Copied only while an editor is open. The editor's thread reads meters_, never controls_, which
  // the plug-in may be writing. Each number stands alone, so relaxed order is enough.
  if (events_.isWatched())
    for (size_t i = 0; i < meters_.size(); ++i) meters_[i].store(controls_[i], std::memory_order_relaxed);
  // A plug-in may write anything here: NaN, infinity and -3 all become 0.
  if (latency_) setLatencyFrames(std::isfinite(*latency_) ? std::max(*latency_, 0.f) : 0);
}

std::unique_ptr<UnitView> Lv2Unit::openOwnView(UnitView::Place place) {
  if (!editor_) return nullptr;
  // The view keeps references to members of this unit, so it must be closed before the unit goes.
  return openLv2View(*editor_, {*this, described_.uri, instance_, ports_, meters_, urids_, events_, options_.data()},
                     std::move(place));
}

// State ---------------------------------------------------------------------------------------------------------------

const Lv2Port* Lv2Unit::controlInput(const char* symbol) const {
  // A symbol that is unknown, or that belongs to an output or to a port of another type, gives
  // null, so a state can neither save nor set such a port.
  const auto port = std::ranges::find(ports_, symbol, &Lv2Port::symbol);
  return port != ports_.end() && port->type == Lv2Port::kControl && port->isInput ? &*port : nullptr;
}

// The files that it names stay where they are.
bool Lv2Unit::saveState(PropertyList& list) {
  // Lilv asks this for the value of each port by symbol; size 0 and null leave one out.
  const auto valueOfPort = [](const char* symbol, void* data, uint32_t* size, uint32_t* type) -> const void* {
    auto& self = *static_cast<Lv2Unit*>(data);
    const Lv2Port* port = self.controlInput(symbol);
    *size = port ? sizeof(float) : 0;
    *type = port ? self.urids_(LV2_ATOM__Float) : 0;
    // Lilv reads through the pointer after the return, so the value needs a place that lasts. It
    // comes from param(), as controls_ only has what the last run took.
    return port ? &(self.savedValues_[port->index] = self.param(port->index)) : nullptr;
  };
  const OwnedLilvState state(
      lilv_state_new_from_instance(plugin_, instance_, &urids_.map, nullptr, nullptr, nullptr, nullptr, valueOfPort,
                                   this, LV2_STATE_IS_POD | LV2_STATE_IS_PORTABLE, featureList_.data()));
  const std::unique_ptr<char, LilvFree<lilv_free>> turtle(state ? lilv_state_to_string(world_->get(), &urids_.map,
                                                                                       &urids_.unmap, state.get(),
                                                                                       "urn:kaleidorum:state", nullptr)
                                                                : nullptr);
  // Also when there was no state to write down.
  if (!turtle) return false;
  const std::string_view text = turtle.get();
  list[kStateKey] = std::string(text);
  // The text may hold bytes that a property list can't carry as a string; then it goes in as data.
  // loadState() takes both forms.
  if (!propertyListText(list)) list[kStateKey] = PropertyData(text.begin(), text.end());  // it is no text after all
  return true;
}

bool Lv2Unit::loadState(const PropertyList& list) {
  const auto found = list.find(kStateKey);
  if (found == list.end()) return false;
  const auto* bytes = std::get_if<PropertyData>(&found->second);
  const std::string text = bytes ? std::string(bytes->begin(), bytes->end()) : textOf(list, kStateKey).value_or("");
  const OwnedLilvState state(text.empty() ? nullptr
                                          : lilv_state_new_from_string(world_->get(), &urids_.map, text.c_str()));
  // A state that names another plug-in is refused before anything has changed.
  if (!state || !lilv_node_equals(lilv_state_get_plugin_uri(state.get()), lilv_plugin_get_uri(plugin_))) return false;
  apply(state.get());
  return true;
}

bool Lv2Unit::loadFactoryPreset(unsigned number) {
  // `number` must be a place in the list that openLv2Unit() made factoryPresets from, in the same
  // order; it isn't checked here.
  const Lv2Preset& preset = described_.presets[number];
  // A preset may come from another bundle than its plug-in. Loading one again does nothing.
  world_->loadBundle(preset.bundle);
  const OwnedLilvState state = world_->stateOf(preset.uri, &urids_.map);
  if (state) apply(state.get());
  return state != nullptr;
}

// Turns a typed value of a state into a float, or nothing if its type is none of these five or its
// size doesn't fit the type. An Int of 3 gives 3.0.
std::optional<float> Lv2Unit::numberIn(const void* value, uint32_t size, uint32_t type) {
  const auto as = [&](auto number, const char* uri) -> std::optional<float> {
    if (type != urids_(uri) || size != sizeof number) return {};
    // Copied, since the bytes needn't be aligned for the number.
    std::memcpy(&number, value, size);
    return float(number);
  };
  for (const auto number : {as(float(), LV2_ATOM__Float), as(double(), LV2_ATOM__Double), as(int32_t(), LV2_ATOM__Int),
                            as(int32_t(), LV2_ATOM__Bool), as(int64_t(), LV2_ATOM__Long)})
    if (number) return number;
  return {};
}

void Lv2Unit::apply(const LilvState* state) {
  // Goes through setParam() and not into controls_, which the next run overwrites with the
  // parameters. Values that aren't numbers leave their port as it is.
  const auto setPort = [](const char* symbol, void* data, const void* value, uint32_t size, uint32_t type) {
    auto& self = *static_cast<Lv2Unit*>(data);
    const Lv2Port* port = self.controlInput(symbol);
    if (const auto number = port ? self.numberIn(value, size, type) : std::nullopt) self.setParam(port->index, *number);
  };
  // Keeps work() from running during the restore, and finishes the work that the restore asks for
  // before it returns.
  worker_.withoutWork([&] { lilv_state_restore(state, instance_, setPort, this, 0, featureList_.data()); });
}

}  // namespace

std::shared_ptr<Unit> openLv2Unit(const Lv2Plugin& described, const UnitId& id, const UnitTerms& terms) {
  // New for each unit, and handed over to it below; `plugin` is valid only as long as this world
  // is.
  auto world = std::make_unique<Lv2World>();
  world->loadBundle(described.bundle);
  const LilvPlugin* plugin = world->plugin(described.uri);
  auto ports = plugin ? world->portsOf(plugin) : std::nullopt;
  // The plug-in isn't in its bundle, or portsOf() finds a feature or port that can't be served.
  if (!ports) return nullptr;

  UnitFacts facts{id, terms};
  unsigned inputs = 0, outputs = 0;  // as they are now, whatever the catalogue remembers
  for (const Lv2Port& port : *ports) {
    if (port.type == Lv2Port::kAudio) ++(port.isInput ? inputs : outputs);
    // Only control inputs become parameters. Control outputs are meters or the latency.
    if (port.type == Lv2Port::kControl && port.isInput)
      facts.params.push_back(world->paramOf(plugin, port, terms.rate));
  }
  facts.countsOnLongestBlock = world->readsBlockLength(plugin);
  facts.inputs = lv2Buses(inputs);
  facts.outputs = lv2Buses(outputs);
  for (const Lv2Preset& preset : described.presets) facts.factoryPresets.push_back(preset.label);

  const auto unit = std::make_shared<Lv2Unit>(std::move(facts), std::move(world), described, std::move(*ports));
  // If it fails, the unit is destroyed here, and its destructor finds no instance.
  return unit->instantiate() ? unit : nullptr;
}

}  // namespace platform

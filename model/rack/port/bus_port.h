/*
 * An output with a sibling has no signal of its own: the buffer, the held notes and a change of
 * order are all asked of the sibling or of what is wired to it. An input, or an output without a
 * sibling, behaves as a plain Port.
 */
#pragma once
#include "model/rack/module/bus_port_meta.h"
#include "model/rack/port/port.h"

namespace quarlo_model {

// Half of a bus: whoever reads the output hears what the sibling, an input, collects.
class BusPort : public Class<BusPort, Port> {
 public:
  static constexpr ClassInfo kClass{typeCode("busp"), "BusPort", "BusPort"};
  static BusPort* newBusPort(MemoryManager* mm, const PortMeta* meta, int moduleId, Patchbay* patchbay,
                             const EngineContext* context, StandardModule* module = nullptr) {
    BusPort* port = make(mm);
    port->init(meta, moduleId, patchbay, context, module);
    return port;
  }
  void setSiblingPort(BusPort* sibling) { sibling_ = sibling; }  // of the same owner; not held
  BusPort* getSiblingPort() const { return sibling_; }
  void addHeldNotes(NoteTracker& notes) override {
    if (!readsThrough()) return Port::addHeldNotes(notes);
    // Set on the way in and cleared on the way out, so that a bus fed from its own output ends the
    // recursion here.
    if (std::exchange(passing_, true)) return;  // a circle
    for (unsigned i = 0; Port* source = sibling_->getConnectedPort(i); ++i) source->addHeldNotes(notes);
    // The input may still owe ends for notes from cables that were pulled; the listener has heard
    // those notes too.
    notes.add(sibling_->lostNotes());
    passing_ = false;
  }
  void orderWillChange() override {
    if (!readsThrough()) return Port::orderWillChange();
    if (std::exchange(passing_, true)) return;
    sibling_->orderWillChange();
    passing_ = false;
  }

 protected:
  MediaBuffer* source(RenderContext& context) override {
    return !isInput() && sibling_ ? sibling_->getMediaBuffer(&context) : Port::source(context);
  }
  bool readsThrough() const override { return !isInput() && sibling_; }

 private:
  BusPort* sibling_ = nullptr;
  bool passing_ = false;
};

}  // namespace quarlo_model

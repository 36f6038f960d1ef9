#pragma once
#include <deque>

#include "model/runtime/base/array_list.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

class KCRoutingCtlr;
class KVPortView;

// The panel of a module among the cables of its stack: outputs at the left, inputs at the right, and between them the
// lane in which all cables run. Types with more to show derive from it.
class KCModRoutingCtlr : public KCModuleCtlr {
 public:
  static constexpr const char* kBodyColor = "k3StackRouteMod";
  static constexpr EditorDecl kDecl{"KCModRoutingCtlr", nullptr, nullptr, {}, kBodyColor};
  struct Port {
    PortRef ref;
    std::string name;
    ui::Ref<KVPortView> view;
    quarlo_base::Ref<quarlo_model::PortRefBinding> connections;
  };

  using KCModuleCtlr::KCModuleCtlr;
  const EditorDecl& decl() const override { return kDecl; }
  KCRoutingCtlr& routing() const;

  void setPorts(quarlo_base::ArrayList* portMetas) { portMetas_ = portMetas; }  // before the bindings are set up
  const std::deque<Port>& ports() const { return ports_; }
  const Port* portFor(PortRef) const;  // null: none that is shown, as the next
  const Port* portFor(const KVPortView&) const;
  const std::vector<PortRef>& connectionsOfPort(const Port&) const;

  void createBindings() override;
  virtual void createPortViews();
  virtual double topMarginForPortViews() const { return 10; }

  void connectionsChanged(unsigned paramId) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void viewChangedIndexObjectValueSelectionTypeModFlags(int tag, int index, const ObjectValue&, int selectionType,
                                                        unsigned modFlags) override;
  void viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string& menuKey,
                                                    int itemTag) override;
  void groupModListMenuUpdated(const ui::Ref<KVMenu>&) override;
  void deselectAllPortViews() override;

 private:
  const Port* portWithTag(int tag) const;
  quarlo_base::Ref<quarlo_base::ArrayList> portMetas_;
  std::deque<Port> ports_;
};

// Menus of the devices and buses that a port hears, or plays to.
constexpr Control hears(const char* outlet, int paramId, quarlo_primitive::PortType type) {
  return portMenu(outlet, paramId, type, quarlo_primitive::kOutputPort).body();
}
constexpr Control playsTo(const char* outlet, int paramId, quarlo_primitive::PortType type) {
  return portMenu(outlet, paramId, type, quarlo_primitive::kInputPort).body();
}

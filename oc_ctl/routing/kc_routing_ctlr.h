#pragma once
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "oc_ctl/routing/kc_mod_routing_ctlr.h"

class KVCableView;

// The modules of a stack with their ports, and the cables between them, as the current preset has them.
class KCRoutingCtlr : public KCStackCtlr {
 public:
  using PortRef = quarlo_primitive::PortRef;
  using Port = KCModRoutingCtlr::Port;

  KCRoutingCtlr(std::string groupName, entityId group, KCController* parent)
      : KCStackCtlr(std::move(groupName), group, parent, "RoutingProto") {}
  void init() override;

  void setDrawAllCables(bool);  // else only those of what is selected
  KVCableView& cableView() const { return *cableView_; }
  void deselectAllPortViews() override;

  // Ports, of this stack or any other
  struct Place {
    KCModRoutingCtlr* panel = nullptr;
    const Port* port = nullptr;
    explicit operator bool() const { return port; }
  };
  Place find(PortRef) const;
  Place findHere(PortRef) const;
  std::string nameOf(PortRef) const;  // "MonoNote : Clock In"; empty: there is no such port
  void connect(KCModRoutingCtlr&, const Port&, PortRef other);
  void disconnect(KCModRoutingCtlr&, const Port&, PortRef other);

  // From the panels
  void takeIn(KCModRoutingCtlr&, const Port&);
  void cablesChanged() { cablesChanged_ = true; }

  void updateLayout(bool force = false) override;
  void animate(int blinkPhase) override;
  ui::Rect dragTargetRectForPoint(ui::Point fromTop, int dragType, const std::string& moduleRef) override;
  void viewChangedIntValue(int tag, int value) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;

 protected:
  ui::Ref<KCModuleCtlr> makePanel(const quarlo_event::ModelEditedMessage& added) override;

 private:
  std::vector<KCModRoutingCtlr*> panels() const;
  Place placeOf(const KVPortView&) const;
  void updateCables();
  void describe(const KCModRoutingCtlr&, const Port&) const;
  ui::Ref<KVMenu> menuFor(const KCModRoutingCtlr&, const Port&) const;
  void addModules(KVMenu&, const Port& forPort, const std::vector<PortRef>& connected) const;

  ui::Ref<KVCableView> cableView_;
  bool cablesChanged_ = true;
};

#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "views/kv_port_view.h"

// The cables between the ports of a stack. It lies over the panels and lets the mouse through, but for the cables.
//
// A cable is pulled from a port to one that fits, in either direction. What is plugged into an input can be pulled off:
// to another input, or to nowhere. A click on a cable selects it and offers to take it away.
class KVCableView : public ui::View {
 public:
  struct Cable {
    std::weak_ptr<KVPortView> output, input;
    bool operator==(const Cable&) const;
  };

  using View::View;
  std::function<void(KVPortView&output, KVPortView&input)> connect, disconnect;

  void setCables(std::vector<Cable>);
  const std::vector<Cable>& cables() const { return cables_; }
  void setDrawAllCables(bool);  // else only those of selected ports
  void deselectAll();
  ui::Point middleOf(const Cable&) const;

  // From the ports. A press without a movement selects the port.
  void portPressed(KVPortView&, const ui::Event&);
  void portDragged(const ui::Event&);
  void portReleased(const ui::Event&);
  void scrollWhilePulling();  // towards the edge that the cable's end has reached; at each tick

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  ui::View* hitTest(ui::Point) override;
  bool acceptsFirstResponder() const override { return true; }
  bool resignFirstResponder() override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override {}
  void mouseUp(const ui::Event&) override {}
  void keyDown(const ui::Event&) override;

 private:
  struct Pull {
    ui::Ref<KVPortView> fixed, from, over;  // `from`: where the other end was plugged in; null: a new cable
    ui::Point at;                           // in the window
    bool scrolls = false;                   // it may have begun at an edge: only what comes there scrolls
  };
  std::vector<ui::Ref<KVPortView>> ports() const;
  bool fits(const KVPortView& fixed, const KVPortView& other) const;
  ui::Point endAt(const KVPortView&) const;
  ui::Path pathOf(const Cable&) const;
  std::optional<Cable> cableAt(ui::Point) const;
  bool isShown(const Cable&) const;
  bool isSelected(const Cable&) const;
  void select(std::optional<Cable>);
  void takeSelectedAway();
  void startPull();
  void updatePull(ui::Point inWindow);
  ui::Path pulledPath() const;

  std::vector<Cable> cables_;
  std::optional<Cable> selected_;
  bool drawAllCables_ = true;
  ui::Ref<KVPortView> pressed_;
  ui::Point pressedAt_;
  bool newCable_ = false;  // Shift held: even from an input that has one
  std::optional<Pull> pull_;
};

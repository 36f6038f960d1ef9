#pragma once
#include <functional>

#include "views/kv_view.h"

class KVCableView;

// A port of a module on its routing panel: a socket in the colour of its kind, and its name. Cables are pulled from it,
// and its menu lists all that it can be connected to. Outputs have their socket at the right end, inputs at the left.
class KVPortView : public KVView {
 public:
  enum class Light { Normal, Fitting, Dim };  // while a cable is pulled: could it end here?

  explicit KVPortView(ui::Rect frame = {});
  void setPort(int portType, bool isOutput, std::string name);
  int portType() const { return _portType; }
  bool isOutput() const { return _isOutput; }
  const std::string& name() const { return _label; }
  ui::Point socket() const;  // its middle

  void setConnected(bool);
  void setPartner(std::string name);  // what it is connected to where no cable leads; empty: nothing
  const std::string& partner() const { return _partner; }
  void setSelected(bool);
  bool selected() const { return _selected; }
  void setLight(Light);

  std::function<ui::Ref<KVMenu>()> makeMenu;  // each time that it opens
  void setCables(const ui::Ref<KVCableView>& cables) { _cables = cables; }

  bool isOpaque() const override { return false; }
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;
  void rightMouseDown(const ui::Event&) override;
  void menuItem(const KVMenuItem&) override;  // an item with a port: its tag says whether to connect or disconnect it

 private:
  template <class T>
  void show(T& mine, T value);

  int _portType = 0;
  bool _isOutput = false, _connected = false, _selected = false;
  Light _light = Light::Normal;
  std::string _partner;
  std::weak_ptr<KVCableView> _cables;
};

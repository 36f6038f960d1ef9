#include "views/kv_view_classes.h"

#include "platform/ui/view_classes.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/kv_port_box.h"
#include "views/kv_slider.h"

using ui::addViewClass;

void addKVViewClasses() {
  addViewClass<KVBox>("KVBox", {100, 60});
  addViewClass<KVButton>("KVButton", {50, 18});
  addViewClass<KVKnob>("KVKnob", {35, 35});
  addViewClass<KVLabel>("KVLabel", {60, 15});
  addViewClass<KVMenuButton>("KVMenuButton", {80, 18});
  addViewClass<KVMultiButton>("KVMultiButton", {120, 18});
  addViewClass<KVNumberBox>("KVNumberBox", {45, 18});
  addViewClass<KVPortBox>("KVPortBox", {170, 20});
  addViewClass<KVSlider>("KVSlider", {100, 16});
  addViewClass<KVView>("KVView", {100, 60});
}

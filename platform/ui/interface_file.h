#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/view.h"

namespace ui {

// The views that an interface file describes, with their outlets by name. A line of it is
//   Class outlet [x,y] [WxH] [key=value ...]
// Indented lines lie inside; an outlet "-" names nothing; # begins a comment. Places count from the parent's top left
// corner. `row` and `column` are no views: they only put what is inside them side by side or one below the other.
// `include x,y part=Name` puts the lines of parts/Name.view there. With times=16 step=0,62 it does so again and again,
// each time further on, and a '#' in the outlets counts from 1, or from first=5.
// Keys for every view:
//   fix=lrtb     the edges whose distance to the parent stays; lt unless given
//   gap=8        of a row or column; 4 unless given
//   align=centre of a column: what is inside stands on its middle line
//   over=yes     may lie over its neighbours
//   title="..."  of a page, inside a TabView
// All other keys are the class's own: setFileValue. A value that names nothing is a mistake too (file_value.h).
class InterfaceFile {
 public:
  static InterfaceFile load(const std::string& path);
  static InterfaceFile parse(std::string_view text, std::string name);  // the name stands in mistakes

  const std::vector<Ref<View>>& views() const { return views_; }          // the top ones
  const std::vector<std::string>& mistakes() const { return mistakes_; }  // "LfoProto.view:12: unknown class 'KVNob'"

  // Always answers a view: for a missing outlet one that is in no window, after logging it once.
  template <class T>
  Ref<T> out(const std::string& outlet) {
    for (const auto* views : {&outlets_, &stand_ins_})
      if (const auto found = views->find(outlet); found != views->end())
        if (auto view = std::dynamic_pointer_cast<T>(found->second)) return view;
    auto made = make<T>();
    missing(outlet, made);
    return made;
  }
  bool has(const std::string& outlet) const { return outlets_.contains(outlet); }
  Ref<View> find(const std::string& outlet) const;  // null when missing
  const std::map<std::string, Ref<View>>& outlets() const { return outlets_; }
  void onAction(const std::string& name, std::function<void()>);  // of all controls that name it

 private:
  friend class InterfaceReader;
  void missing(const std::string& outlet, Ref<View>);
  std::string name_;
  std::vector<Ref<View>> views_;
  std::map<std::string, Ref<View>> outlets_, stand_ins_;
  std::vector<std::string> mistakes_;
};

}  // namespace ui

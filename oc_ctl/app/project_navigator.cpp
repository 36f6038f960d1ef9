/*
 * Shows a window of fixed size with a list of project paths and two buttons, and passes the user's
 * choice on through callbacks that its owner fills in. show() replaces the paths and reloads the
 * list, which then asks listItemForRow for its rows; a click comes back through
 * itemSelectedInListView. Row n stands for projects_[n] throughout, so the list has to be reloaded
 * whenever the paths change.
 */
#include "oc_ctl/app/project_navigator.h"

#include <filesystem>
#include <utility>

#include "platform/files.h"
#include "platform/folders.h"
#include "platform/system.h"
#include "platform/ui/app.h"
#include "views/kv_list_view.h"
#include "views/kv_project_list_item.h"
#include "views/palette.h"
#include "views/resources.h"

namespace {

// Where a project lies, short enough to be read in a row: "~/Music/Quarlo/Projects".
std::string folderText(const std::string& path) {
  // With the home folder "/home/a", "/home/a/Music/x.p" gives "~/Music". The slash added to home
  // keeps "/home/ab" from matching; a project directly in the home folder shows the full path.
  const std::string home = platform::homeFolder(), folder = std::filesystem::path(path).parent_path();
  return folder.starts_with(home + "/") ? "~" + folder.substr(home.size()) : folder;
}

}  // namespace

ProjectNavigator::ProjectNavigator()
    : file_(ui::InterfaceFile::load(resourcePath("views/ProjectNavigator.view"))),
      window_(ui::Window::open({620, 400}, "Kaleidorum")) {
  window_->setContentView(file_.out<ui::View>("_navigatorView"));
  window_->setBackgroundColor(paletteColor("k4NavBg"));
  window_->setResizable(false);
  window_->shouldClose = [this] {
    // Put off until the window has finished closing, since the callback may do away with it.
    if (closed) ui::App::later(closed);
    return true;
  };
  file_.onAction("newAction", [this] { newProject(); });
  file_.onAction("openAction", [this] { openProject(); });
  const auto list = file_.out<KVListView>("_projectList");
  list->setDelegate(this);
  list->setSelectionDrawStyle(KVListItem::Framed);  // a row's grey texts can be read only on a dark ground
}

void ProjectNavigator::show(std::vector<std::string> recentProjects) {
  projects_ = std::move(recentProjects);
  file_.out<KVListView>("_projectList")->reload();
  window_->show();
}

ui::Ref<KVListItem> ProjectNavigator::listItemForRow(int row, KVListView& list) {
  const std::string& path = projects_[size_t(row)];
  const auto item = ui::make<KVProjectListItem>(ui::Rect{0, 0, list.bounds().w, 44});
  item->setBackgroundColor(paletteColor("Gray00Clr"));
  item->layout();
  item->setTitle(std::filesystem::path(path).stem());
  item->setDate(platform::localTime("%d %b %Y", platform::factsOf(path).modified));
  item->setPath(folderText(path));
  return item;
}

// The list goes on with its click after this.
void ProjectNavigator::itemSelectedInListView(int item, KVListView&) {
  // The path is copied into the closure, for projects_ may have been replaced by the time it runs.
  if (item >= 0 && item < int(projects_.size()))
    ui::App::later([this, path = projects_[size_t(item)]] { openPath(path); });
}

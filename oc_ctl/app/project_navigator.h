#pragma once
#include <functional>
#include <string>
#include <vector>

#include "platform/ui/interface_file.h"
#include "platform/ui/window.h"
#include "views/view_delegate.h"

// The window that stands while no project is open: the projects of late, a new one, any other.
class ProjectNavigator : public ViewDelegate {
 public:
  ProjectNavigator();
  std::function<void()> newProject, openProject, closed;
  std::function<void(const std::string& path)> openPath;

  ui::Window& window() const { return *window_; }
  void show(std::vector<std::string> recentProjects);
  void hide() { window_->hide(); }

  int numRowsForListView(KVListView&) override { return int(projects_.size()); }
  double heightForRow(int row, KVListView&) override { return 44; }
  ui::Ref<KVListItem> listItemForRow(int row, KVListView&) override;
  void itemSelectedInListView(int item, KVListView&) override;

 private:
  ui::InterfaceFile file_;
  ui::Ref<ui::Window> window_;
  std::vector<std::string> projects_;
};

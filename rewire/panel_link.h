#pragma once
#include <optional>
#include <set>

#include "model/dispatcher/dispatcher.h"
#include "model/dispatcher/panel/event_pipe.h"
#include "model/dispatcher/panel/remote_unit_windows.h"

namespace rewire {

// The windows live in the program, in another process: its events come and go as records through a pipe. To the
// dispatcher it is a user interface like any other.
class PanelLink {
 public:
  PanelLink(platform::PanelChannel& channel, quarlo_model::Dispatcher& dispatcher);
  ~PanelLink();

  // A panel has connected. The one before may have died: what it left is cleared away, then the new one is greeted.
  void welcome();
  void receive();  // before a pass of the dispatcher
  void send();     // after it; what finds no room waits for the next call

 private:
  void clearAfterLastPanel();
  void forward(quarlo_base::Event*);
  bool isLatestGreeting(const quarlo_base::Event*) const;
  void describeTypeAhead(const quarlo_base::Event*);

  platform::PanelChannel& channel_;
  quarlo_model::Dispatcher& dispatcher_;
  std::shared_ptr<quarlo_base::QueuePair> queues_ = std::make_shared<quarlo_base::QueuePair>();
  std::optional<quarlo_model::EventPipe> pipe_;          // none: the greeting is still on its way
  std::set<const quarlo_model::ModuleMeta*> described_;  // to this panel
  std::optional<quarlo_model::RemoteUnitWindows> unitWindows_;
  int64_t numPanels_ = 0;
};

}  // namespace rewire

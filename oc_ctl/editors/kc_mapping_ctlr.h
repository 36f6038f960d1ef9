#pragma once
#include <map>
#include <vector>

#include "model/rack/module/param_detail.h"
#include "oc_ctl/dialogs/kc_dialog.h"
#include "views/view_delegate.h"

class KCModuleCtlr;
class KVMappingListItem;
namespace quarlo_base {
class HashMap;
}

// What moves the parameters of a module from outside: a window with a row for each of them, where notes, controllers
// and OSC addresses are learned, chosen and taken away.
class KCMappingCtlr : public KCDialog, public ViewDelegate {
 public:
  explicit KCMappingCtlr(KCModuleCtlr& module);
  void show() override;
  void listParams();  // anew: there may be more or fewer steps
  void updateRows();  // the menu of OSC ports is another

  // From the module: all that it knows, and every change
  void setParamDetailMap(const quarlo_base::HashMap&);
  void updateParamDetail(const quarlo_model::ParamDetail&);

  int numRowsForListView(KVListView&) override { return int(params_.size()); }
  double heightForRow(int, KVListView&) override { return 32; }
  ui::Ref<KVListItem> listItemForRow(int row, KVListView&) override;
  void viewChangedIntValueListItem(int tag, int value, KVListItem&) override;
  void viewChangedListItemObjectValue(int tag, KVListItem&, const ObjectValue&) override;

 private:
  struct Param {
    std::string name;
    unsigned id, index;
    auto operator<=>(const Param&) const = default;
  };
  using ParamDetail = quarlo_model::ParamDetail;
  void keep(const ParamDetail&);
  ParamDetail* paramDetailFor(const KVMappingListItem&);  // made when there is none yet
  void send(const ParamDetail&);
  const ParamDetail* known(unsigned id, unsigned index) const;

  KCModuleCtlr& module_;
  std::vector<Param> params_;                                                       // in the order of their names
  std::map<std::pair<unsigned, unsigned>, quarlo_base::Ref<ParamDetail>> details_;  // by parameter and index
};

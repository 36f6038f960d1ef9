#pragma once
#include <vector>

#include "views/kv_style_table.h"
#include "views/view_delegate.h"

// What our views and our boxes have in common: a tag by which their delegate knows them, and a look that comes from a
// style table.
class KVStyled {
 public:
  int tag() const { return _tag; }
  virtual void setTag(int tag) { _tag = tag; }
  ViewDelegate* delegate() const { return _delegate.get(); }
  virtual void setDelegate(ViewDelegate* delegate) { _delegate = delegate; }

  ui::Ref<KVStyleTable> styleTable() const { return _styleTable ? _styleTable : _delegate->styleTable(); }
  const ui::Ref<KVStyleTable>& styleTableNoSearch() const { return _styleTable; }
  void setStyleTable(ui::Ref<KVStyleTable> table) { _styleTable = std::move(table); }
  virtual int styleScope() const { return style::DefaultScope; }
  int styleArea() const { return _area; }
  void setStyleArea(int area) { _area = area; }
  virtual void setupStyles() {}                                   // takes the look from the style table
  virtual std::vector<int> colorStyleKeys() const { return {}; }  // those that the style editor offers

 protected:
  ~KVStyled() = default;

  int _tag = 0, _area = style::BodyArea;
  DelegateRef _delegate;

 private:
  ui::Ref<KVStyleTable> _styleTable;
};

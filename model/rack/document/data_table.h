/*
 * Holds a list of rows, each a list itself, and passes it to the field visitor as one reference.
 */
#pragma once
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

// Rows of objects.
class DataTable : public Class<DataTable, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("datb"), "DataTable", "DataTable"};
  static DataTable* newDataTable(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override {
    f.segment();
    f.ref(rows_);
  }
  // The row methods use rows_ without a check, so a table that was read without rows gets an empty
  // list here.
  void wasRead() override {
    if (!rows_) initSelf();
  }
  Object* clone() override { return copy(); }

  void addRow(ArrayList* row) { rows_->add(row); }
  ArrayList* getRow(size_t index) const { return rows_->get<ArrayList>(index); }
  size_t getNumRows() const { return rows_->size(); }

 protected:
  void initSelf() override { rows_ = ArrayList::newArray(mm()); }

 private:
  Ref<ArrayList> rows_;
};

}  // namespace quarlo_model

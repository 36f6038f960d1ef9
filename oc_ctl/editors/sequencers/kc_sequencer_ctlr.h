#pragma once
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/editors/sequencers/kc_mod_run_mode_ctlr.h"
#include "oc_ctl/editors/sequencers/sequencer_controls.h"
#include "views/kv_slider_row2.h"

// The base of the panels of step sequencers: rows of steps in an area that scrolls, their rate, how they run and
// record, and the menus that skip, select and mute steps by chance.
class KCSequencerCtlr : public KCModuleCtlr {
 public:
  using KCModuleCtlr::KCModuleCtlr;

  virtual void setSeqSize(int columns);
  virtual void resizeSeqScrollViewNumCols(int columns);
  virtual void updateTransControlsForRunMode(int mode);
  void setupForDivMode(int mode);
  void editRunMode();

  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void viewIsChanging(int tag, int index, int value, unsigned modFlags) override;
  void getMinMaxValuesForParamId(int id, int index, float& min, float& max) override;

 protected:
  // One more value that a row shows, beside its own: what gives the row the tag, and the parameter.
  struct RowValue {
    void (*setTag)(KVView&, int tag);
    int paramId, index;
  };
  template <auto kSetTag>
  static constexpr RowValue rowValue(int paramId, int index = 0) {
    return {[](KVView& row, int tag) { callSetter(row, kSetTag, tag); }, paramId, index};
  }
  static constexpr RowValue skips() { return rowValue<&KVRow::setSkipStepTag>(quarlo_module::kSeqStepSkipValueID, -1); }
  static constexpr RowValue start() { return rowValue<&KVRow::setStartStepTag>(quarlo_module::kSeqStartStepID); }
  static constexpr RowValue end() { return rowValue<&KVRow::setEndStepTag>(quarlo_module::kSeqEndStepID); }
  static constexpr RowValue now() { return rowValue<&KVRow::setCurrStepTag>(quarlo_module::kSeqCurrStepID); }
  static constexpr RowValue cursor() { return rowValue<&KVRow::setCursorTag>(quarlo_module::kSeqCursorID); }
  static constexpr RowValue stripes() {
    return rowValue<&KVRow::setStripePatternTag>(quarlo_module::kSeqStripePatternID);
  }
  static constexpr RowValue range() { return rowValue<&KVSliderRow2::setRangeModeTag>(quarlo_module::kSeqRangeID); }
  static constexpr RowValue labels() {
    return rowValue<&KVSliderRow2::setLabelModeTag>(quarlo_module::kSeqLabelModeID);
  }

  void setupRow(const char* outlet, int paramId, ViewSpec*, std::initializer_list<RowValue>);
  void setupRow(KVRow&, int paramId, ViewSpec*, std::initializer_list<RowValue>);
  void setupRowValues(KVRow&, ViewSpec*, std::initializer_list<RowValue>);  // from now on it follows the size
  void setupMarkRows();
  void setupControls(std::initializer_list<std::span<const Control>>);  // on the colour of the panel

  struct Look {
    ui::Color ground, row, row2, border, value, detail1, detail2;
  };
  static ui::Color darker(ui::Color color, float share) { return color.blended(share, ui::Color{}); }
  void setupSteps(const Look&);  // once the controls are set up
  const std::vector<KVRow*>& rows() const { return rows_; }
  KVView& setupFlat(const char* outlet, ui::Color background);
  void setupGreySign(const char* outlet);    // a small button or menu beside a row, without a face of its own
  void setupPill(const char* outlet);        // a small dark button with round ends
  KVView& own(const char* outlet, int tag);  // heard by the editor, bound to nothing
  void setupEditButton(const char* outlet, int tag, const char* toolTip);

  int numSteps() const;
  virtual void tweakRunModeCtlr(KCModRunModeCtlr&) = 0;
  virtual const char* valueRow() const { return ""; }  // of the steps' main values
  virtual bool showsCursorIn(int recMode) const { return recMode == quarlo_module::kStepRecording; }

 private:
  template <class Row>
  static void callSetter(KVView& row, void (Row::*setter)(int), int tag) {
    (as<Row>(row).*setter)(tag);
  }
  void showRecordCursor();

  std::vector<KVRow*> rows_;  // the panel holds them
  KCModRunModeCtlr::Values runValues_;
  ui::Ref<KCModRunModeCtlr> runModeCtlr_;
};

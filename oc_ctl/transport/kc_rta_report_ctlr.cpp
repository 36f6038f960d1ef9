/*
 * Lists recorded automation, with buttons to play or delete each row, and switches recording. Rows
 * arrive through updateRtaReportData and are kept in tracks_, from which the list view asks for
 * its items after a reload. A click edits nothing in tracks_ itself: it goes out as an event
 * through the owner, and tracksChanged is then called to get a new report. That callback must be
 * set before a row's button is used, as it is called without a test.
 */
#include "oc_ctl/transport/kc_rta_report_ctlr.h"

#include <cstdio>

#include "model/engine/engine.h"
#include "model/rack/document/rta_event_track.h"
#include "model/runtime/base/entity.h"
#include "model/runtime/events/param_change.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "platform/ui/text_field.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/palette.h"
#include "views/vector_icons.h"

namespace {

enum Tag { RecordTag = 1, PlayTag, DeleteTag };
constexpr double kColumns[] = {8, 108, 218, 348, 438, 498, 558};  // where each begins, and the last ends

class TrackItem : public KVPanelListItem {
 public:
  using KVPanelListItem::KVPanelListItem;
  void show(const std::string (&texts)[6], bool plays) {
    const ui::Color background = paletteColor("k4NavBg2");
    setBackgroundColor(background);
    for (size_t column = 0; column < std::size(texts); ++column) {
      const double x = kColumns[column];
      ui::Ref<KVLabel> label;
      // Six pixels stay free before the next column: the first label runs from 8 to 102, the
      // second begins at 108.
      add(label, {x, 4, kColumns[column + 1] - x - 6, 16}, background);
      label->setStringValue(texts[column]);
      label->setJustification(column < 4 ? KVLabel::Left : KVLabel::Right);
      label->setViewStyle(KVView::Flat);
      label->setDrawBorder(false);
    }
    const auto button = [&](Tag tag, double x, Icon icon, const char* tip) {
      ui::Ref<KVButton> made;
      addControl(made, tag, {x, 3, 26, 18}, background);
      made->setMainColor(paletteColor("KaleiBrightBlueClr"));
      made->setDetail1Color(paletteColor("Gray9Clr"));
      made->setDetail2Color(paletteColor("Gray9Clr"));
      made->setOnIconType(icon);
      made->setOffIconType(icon);
      made->setToolTip(tip);
      return made;
    };
    button(PlayTag, 570, Icon::Play, "Play this automation, or stop it")->setIntValue(plays);
    button(DeleteTag, 602, Icon::SmallX, "Throw this automation away")->setMode(KVButton::Momentary);
  }
};

}  // namespace

KCRtaReportCtlr::KCRtaReportCtlr(KCController& owner) : KCDialog("RtaReportProto", "dialogPanel"), owner_(owner) {
  const auto record = out<KVButton>("recordBtn");
  record->setTag(RecordTag);
  record->setDelegate(this);
  record->setMainColor(ui::Color{0.55f, 0.1f, 0.1f});
  record->setLabel("Record");
  out<KVListView>("trackListView")->setSelectionDrawStyle(KVListItem::Unmarked);
  out<KVListView>("trackListView")->setDelegate(this);
}

// A row of the report: stack, module and preset, the module itself, the parameter's id, item and name, its beats,
// changes and state.
void KCRtaReportCtlr::updateRtaReportData(const quarlo_base::ArrayList& rows) {
  enum { Stack, Module, Preset, ModuleRef, ParamId, Index, Param, Beats, Changes, State };
  tracks_.clear();
  for (const auto& item : rows) {
    const auto* row = dynamic_cast<const quarlo_base::ArrayList*>(item.get());
    const auto* module = row ? row->get<quarlo_base::EntityRef>(ModuleRef) : nullptr;
    // The module is the target of the row's events, so a row without one could not be played or
    // deleted and is left out.
    if (!module) continue;
    const int index = intOf(row->get(Index));
    char beats[16];
    std::snprintf(beats, sizeof beats, "%.1f", double(floatOf(row->get(Beats))));
    // The texts follow the columns, not the report: the parameter comes before the preset. The
    // index counts from 0 and is shown from 1, with nothing for 0, so index 2 reads " : 3"; the
    // events need it unchanged.
    tracks_.push_back({module->getEntityId(),
                       intOf(row->get(ParamId)),
                       index,
                       {textOf(row->get(Stack)), textOf(row->get(Module)),
                        textOf(row->get(Param)) + (index ? " : " + std::to_string(index + 1) : ""),
                        textOf(row->get(Preset)), beats, std::to_string(intOf(row->get(Changes)))},
                       intOf(row->get(State)) == quarlo_model::RtaEventTrack::kPlaying});
  }
  out<KVListView>("trackListView")->reload();
}

void KCRtaReportCtlr::updateRtaState(int state, int beatCount) {
  // The button is lit while recording is queued, too. A beat count below 1, such as the -1 that
  // means none is known, is shown as beat 1.
  out<KVButton>("recordBtn")->setIntValue(state != RtaIdle);
  out<ui::TextField>("stateField")
      ->setText(state == RtaRecording ? "Recording, beat " + std::to_string(std::max(beatCount, 1))
                : state == RtaQueued  ? "Recording begins soon"
                                      : "Records what controllers change while the transport runs");
}

ui::Ref<KVListItem> KCRtaReportCtlr::listItemForRow(int row, KVListView& list) {
  // The height must agree with heightForRow.
  const auto item = ui::make<TrackItem>(ui::Rect{0, 0, list.bounds().w, 24});
  item->show(tracks_[size_t(row)].texts, tracks_[size_t(row)].plays);
  return item;
}

void KCRtaReportCtlr::viewChangedIntValue(int tag, int) {
  // The request goes to the engine, whose state comes back through updateRtaState and sets the
  // button.
  if (tag == RecordTag)
    owner_.sendEvent(quarlo_model::kToggleRtaRecording, nullptr, nullptr, owner_.mainCtlr()->engineEid());
}

void KCRtaReportCtlr::viewChangedIntValueListItem(int tag, int value, KVListItem& item) {
  const int row = out<KVListView>("trackListView")->indexOfListItem(item);
  // Delete counts only when its value is not 0, so letting go of the momentary button sends
  // nothing. Play sends the same toggle for either value.
  if (row < 0 || (tag == DeleteTag && !value)) return;
  // This reference is used up before tracksChanged, since a new report clears the vector it points
  // into.
  const Track& track = tracks_[size_t(row)];
  const auto number = [&](int n) { return quarlo_base::Integer::newInteger(owner_.mm(), n); };
  owner_.setDocEdited(true);
  owner_.sendEvent(tag == PlayTag ? quarlo_event::kToggleRtaTrack : quarlo_event::kDeleteRtaTrack,
                   number(track.paramId), number(track.index), track.module);
  // Called after the event is sent, so that the new report can show its effect.
  tracksChanged();
}

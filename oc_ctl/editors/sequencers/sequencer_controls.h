#pragma once
#include "model/modules/sequencers/param_ids.h"
#include "oc_ctl/editors/control.h"

// What the panels of all step sequencers show and send.
namespace sequencer {

using namespace quarlo_module;

// How fast the steps follow each other, how many there are, and in which order they play.
inline constexpr Control kRateControls[] = {
    label("_clockDivLbl", "Rate"),
    menu("_clockDivMenu", kSeqClockDivModeID, "ClockDiv"),
    menu("_divNmrMenu", kSeqClockDivNmrID, "1to16"),
    menu("_divDnrMenu", kSeqClockDivDnrID, "1to16"),
    real("_percentNumBox", kSeqClockDivPercentID, 0.1f, 9999),
    real("_speedNumBox", kSeqClockDivSpeedID, 1, 400),
    label("_divModeLbl", "Mode"),
    menu("_divModeMenu", kSeqExpertDivModeID, "DivMode"),
    label("_seqDirLbl", "Dir"),
    menu("_seqDirMenu", kSeqDirectionID, "SeqDir"),
    label("_hardSyncLbl", "H.Sync"),
    menu("_hardSyncMenu", kSeqHardSyncID, "HardSync"),
    label("_seqLenLbl", "Auto-Reset (Steps)", Just::Centre),
    menu("_seqLenMenu", kSeqLengthID, "SeqLen"),
    label("_seqSizeLbl", "SeqSize", Just::Centre),
    menu("_seqSizeMenu", kSeqSizeID, "SeqSize"),
    push("_doubleSeqBtn", kSeqDoubleSeqID, "Len X2"),
    label("_rndLbl", "Randomize", Just::Centre),
    menu("_rndMenu", kSeqRandomizeModeID, "Rndz"),
};

}  // namespace sequencer

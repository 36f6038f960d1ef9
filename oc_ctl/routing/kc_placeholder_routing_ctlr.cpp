/*
 * Stands in for a module in the cable view, with a hint whose setup and edits are left to the
 * shared placeholder functions. The type last received by propertyChanged() decides which
 * reference strings isPlaceholderFor() accepts.
 */
#include "oc_ctl/routing/kc_placeholder_routing_ctlr.h"

#include "oc_ctl/editors/kc_placeholder_ctlr.h"

void KCPlaceholderRoutingCtlr::createBindings() { setupHint(*this); }

void KCPlaceholderRoutingCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId == kPlaceholderType)
    placeholderType_ = intOf(change.value);
  else
    ModuleEditor::propertyChanged(change);
}

// Type 1 wants one of two whole strings, while types 2 and 3 look for a part anywhere in the
// string. With type 3, "aufx_" and "aumf_" both fit; a type outside 1 to 3 fits nothing.
bool KCPlaceholderRoutingCtlr::isPlaceholderFor(const std::string& refString) const {
  enum { NoteSequencer = 1, Instrument, Effect };
  const auto has = [&](const char* part) { return refString.find(part) != std::string::npos; };
  switch (placeholderType_) {
    case NoteSequencer:
      return refString == "Qz05_MonoNote" || refString == "Qz05_PolyNote";
    case Instrument:
      return has("aumu_");
    case Effect:
      return has("aufx_") || has("aumf_");
    default:
      return false;
  }
}

void KCPlaceholderRoutingCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  if (!hintChanged(*this, tag, value)) ModuleEditor::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

#pragma once
#include "oc_ctl/base/kc_controller.h"
#include "platform/ui/text_field.h"

// Keeps out of a text field, as it is typed, what the name of a file can't have.
struct KMFilenameFormatter {
  static void attachTo(ui::TextField& field, std::function<void()> textChanged = {}) {
    field.textChanged = [&field, textChanged = std::move(textChanged)] {
      field.setText(KCController::filenameSafeStringFor(field.text()));
      if (textChanged) textChanged();
    };
  }
};

#pragma once
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/ui/app.h"
#include "platform/ui/font_attrs.h"
#include "support/test_data.h"

namespace ui {

// For tests that need the real thing: fonts, pictures, windows. Off any screen unless the environment names a platform.
struct QtTest : testing::Test {
  QtTest() {
    static int argc = 1;
    static char name[] = "test", *argv[] = {name, nullptr};
    if (!App::running()) {
      setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + testData("screen.json")).c_str(), false);
      App::start(argc, argv);
      qtMeasure() = setTextMeasure(fixedTextSize);
    }
    setTextMeasure(qtMeasure());
  }
  ~QtTest() override { setTextMeasure(fixedTextSize); }  // as all other tests expect it

  // Where a test leaves pictures to look at; empty unless the environment names a folder.
  static std::string pictures() {
    const char* folder = std::getenv("UI_PICTURES");
    if (folder) std::filesystem::create_directories(folder);
    return folder ? folder : "";
  }

 private:
  static TextMeasure& qtMeasure() {
    static TextMeasure measure;
    return measure;
  }
};

}  // namespace ui

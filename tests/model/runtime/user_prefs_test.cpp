/*
 * Checks how UserPrefs reads stored settings, replaces values it can't use, and returns unchanged
 * from both the settings file and a binary stream. The settings live in a scratch folder, so the
 * tests don't touch those of the user.
 */
#include "model/runtime/user_prefs.h"

#include "model/library/class_register.h"
#include "model/runtime/base/binary_stream.h"
#include "support/domain_fixture.h"
#include "support/scratch_folder.h"

namespace quarlo_model {
namespace {

class UserPrefsTest : public DomainFixture {
 protected:
  ScratchFolder folder;
  // The path comes from the folder, which must therefore be declared first.
  platform::Settings settings{folder.path() + "/prefs"};
};

TEST_F(UserPrefsTest, WhatCannotBeRightGetsItsDefault) {
  const struct {
    const char* key;
    double stored;
    // A pointer to member lets one loop check different fields of the same object.
    int32_t UserPrefs::*field;
    int read;
  } kCases[] = {
      {"ControlRate", 44, &UserPrefs::controlRate, 32},
      {"ControlRate", 3, &UserPrefs::controlRate, 4},
      {"ControlRate", 0, &UserPrefs::controlRate, 4},
      {"ControlRate", 5, &UserPrefs::controlRate, 5},
      {"ControlRate", -8, &UserPrefs::controlRate, 4},
      {"AudioBufferSize", 300, &UserPrefs::audioBufferSize, 512},
      {"AudioBufferSize", 2048, &UserPrefs::audioBufferSize, 2048},
      {"AudioRecordDepth", 24, &UserPrefs::audioRecordDepth, 24},
      {"AudioRecordDepth", 32, &UserPrefs::audioRecordDepth, 16},
      {"AudioRecordFormat", 0, &UserPrefs::audioRecordFormat, 1},
      {"AutoSaveMode", 1e300, &UserPrefs::autoSaveMode, INT32_MAX},
  };
  UserPrefs* prefs = UserPrefs::newPrefs(mm());
  for (const auto& c : kCases) {
    settings.set(c.key, c.stored);
    // The same object is read again for each case, so a value left over from the case before must
    // be overwritten. Control rates end up between 4 and 32: 44 becomes 32 and -8 becomes 4. A
    // buffer of 300 gives 512, though 256 is nearer, and a number too large for the field stops at
    // INT32_MAX.
    prefs->readPrefs(settings);
    EXPECT_EQ(prefs->*c.field, c.read) << c.key << " " << c.stored;
  }
  settings.set("AudioSampleRate", 44100.5);
  settings.set("ResetOnStop", "yes");
  prefs->readPrefs(settings);
  // The fraction is dropped, text where a number belongs counts as 0, and the port, which was
  // never stored, has its default.
  EXPECT_EQ(prefs->audioSampleRate, 44100);
  EXPECT_EQ(prefs->resetOnStop, 0);
  EXPECT_EQ(prefs->oscInboundPortNumber, 7512);
}

TEST_F(UserPrefsTest, AllComeBackFromTheStoreAndFromAStream) {
  UserPrefs* prefs = UserPrefs::newPrefs(mm());
  prefs->audioOutputDevice = String::newFromCString(mm(), "Card");
  prefs->audioSampleRate = 96000;
  prefs->oscInboundPortNumber = 9001;
  prefs->oscOutboundPortNumber = 9002;
  prefs->resetOnStop = 0;
  prefs->writePrefs(settings);
  UserPrefs* stored = UserPrefs::newPrefs(mm());
  stored->readPrefs(settings);

  // The stream finds classes through the register, so they are registered before anything is
  // written.
  registerClasses();
  quarlo_base::BinaryObjectOutputStream out;
  out.writeObject(prefs);
  quarlo_base::BinaryObjectInputStream in(mm(), out.bytes());
  const auto* streamed = as<UserPrefs>(in.readAllObjectsFor(UserPrefs::kClass.typeCode));
  ASSERT_TRUE(streamed);
  // Both copies go through the same checks, including the input device that was left null and must
  // not come back as an empty string.
  for (const UserPrefs* copy : {as<const UserPrefs>(stored), streamed}) {
    EXPECT_TRUE(copy->audioOutputDevice->equals("Card"));
    EXPECT_FALSE(copy->audioInputDevice);
    EXPECT_EQ(copy->audioSampleRate, 96000);
    EXPECT_EQ(copy->oscInboundPortNumber, 9001);
    EXPECT_EQ(copy->oscOutboundPortNumber, 9002);
    EXPECT_EQ(copy->resetOnStop, 0);
  }
}

}  // namespace
}  // namespace quarlo_model

// From a sound file to the device, through the panels.
#include <filesystem>

#include "model/modules/audio/effects/synced_delays.h"
#include "model/modules/audio/oscillator/wave_oscil.h"
#include "model/modules/audio/switches/switch_module.h"
#include "model/modules/samplers/players/audio_player.h"
#include "model/modules/samplers/players/drum_kit.h"
#include "model/runtime/events/document_ids.h"
#include "model/runtime/events/engine_ids.h"
#include "oc_ctl/editors/samplers/players/sample_panel.h"
#include "oc_ctl/support/studio.h"
#include "platform/files.h"
#include "platform/sound_file.h"
#include "platform/ui/text_field.h"
#include "support/sound_probes.h"
#include "support/test_files.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_slider.h"
#include "views/kv_tabs_button.h"

namespace {

// Works the sampling modules through their panels and judges the result by ear, so to speak: by
// the pitch and the peak of what the device puts out. Files are made in the test's own folder.
class Sound : public Studio {
 protected:
  using Id = quarlo_module::PlayerIds;
  static constexpr const char *kSynth = "Qz05_AudioPlayer", *kKit = "Qz05_DrumKit";

  // Writes a sine with a peak of 0.1, by default one second long. With 0 frames it makes a sound
  // file that holds no sound.
  std::string tone(const std::string& name, double hertz, long frames = 48000, double rate = 48000) {
    std::filesystem::create_directories(folder / "sounds");
    const std::string path = folder / ("sounds/" + name);
    std::vector<float> samples;
    for (long i = 0; i < frames; ++i) samples.push_back(0.1f * sineAt(hertz, i, rate));
    return writeSoundFile(path, samples, rate, 24);
  }
  // Runs whole device blocks until the time is reached, so the result may be somewhat longer than
  // asked.
  std::vector<float> hear(double seconds = 0.2) {
    std::vector<float> sound;
    while (double(sound.size()) < seconds * kSampleRate) {
      device->run(kFrames);
      sound.insert(sound.end(), device->output(1).begin(), device->output(1).end());
    }
    return sound;
  }
  void finish() {
    program->finishPass();
    settle();
  }
  void set(const char* type, unsigned id, quarlo_primitive::ParamValue value, unsigned index = 0) {
    editor(type)->setParam(value, id, index);
    finish();
  }
  void press(const char* type, const std::string& outlet) {
    editor(type)->viewChangedIntValue(editor(type)->tagOf(outlet), 1);
    finish();
  }
  // Goes the way of a drop from the browser: the outlet's tag tells the panel where the files
  // landed.
  void drop(const char* type, const std::string& outlet, const std::vector<std::string>& files) {
    editor(type)->viewChangedIndexDraggedFilesFromBrowser(editor(type)->tagOf(outlet), 0, files, false);
    finish();
  }
  std::string text(const char* type, const std::string& outlet) {
    return editor(type)->out<KVLabel>(outlet).stringValue();
  }
  // Measures the samples that the waveform view holds, which shows that the panel, and not just
  // the engine, has got the sound.
  float shownPeak(const char* type, const std::string& outlet) {
    return peakOf(editor(type)->out<KVAudioWaveform>(outlet).audioSamples());
  }
  double pitchOfPlay(const char* type, unsigned part = 0) {
    set(type, Id::kRunState, 1, part);
    // Measured while the part runs. The second that passes after the stop lets the sound die away,
    // so that the next measurement hears nothing of it.
    const double pitch = pitchOf(hear());
    set(type, Id::kRunState, 0, part);
    run(1);
    return pitch;
  }
  // Saves twice: the first time gives the project its path, and the second, with copying switched
  // on, brings the samples into the .media folder beside it.
  void save(const std::string& path) {
    saveProjectAs(path);
    session().setIntProperty(quarlo_event::kSessionCopyAudioOnSave, 1);
    program->saveProject();
    finish();
  }
  // Runs it, and answers the one message that it leads to.
  bool complains(const std::function<void()>& action) {
    bool told = false;
    // Set up before the action, because the dialog may open while the action is still running.
    // Without a dialog, told stays false.
    hand.inNextDialog([&](ui::Window& window) {
      told = true;
      hand.pressButton(window, "Ok");
    });
    action();
    settle();
    return told;
  }
  quarlo_model::StandardModule* moduleOf(const char* type) {
    return application->getEngine().getSession(0)->getGroup(1)->getModuleByModId(unsigned(editor(type)->moduleId()));
  }
};

TEST_F(Sound, ASequencerAndASynthNeedNoCable) {
  startProgram();
  addModule("Qz05_MonoNote");
  KCModuleCtlr& synth = addModule(kSynth);
  const std::string path = folder / "a.wav";
  if (std::system(("sox -n -r 48000 -c 1 '" + path + "' synth 1 sine 440 vol 0.1").c_str())) GTEST_SKIP() << "no sox";
  hand.nameFileInDialog(path);
  hand.click(synth.out<KVView>("loadSampleBtn"));
  settle();
  EXPECT_TRUE(text(kSynth, "_sampleNameLbl").ends_with("/a.wav"));
  EXPECT_NEAR(shownPeak(kSynth, "audioWaveform"), 0.1, 0.001);
  EXPECT_EQ(synth.out<KVMenuButton>("_mod2DestMenu").numItems(), 4);
  EXPECT_NEAR(pitchOfPlay(kSynth), 440, 0.1);
  // Silence at this point proves that the sound after Space comes from the sequencer and not from
  // the play button.
  EXPECT_EQ(peakOf(hear()), 0);
  hand.key(session().window(), "Space");
  EXPECT_GT(peakOf(hear(1)), 0.03);
  synth.setDetailVisible(true);
  savePicture("sound-first");
}

TEST_F(Sound, AFileThatIsNoSoundChangesNothing) {
  startProgram();
  addModule(kSynth);
  drop(kSynth, "audioWaveform", {tone("a.wav", 440)});
  std::ofstream(folder / "text.wav") << "not a sound";
  // One file is plain text and the other a sound file without frames. Both have to be refused with
  // a message and leave the first sample in place.
  for (const std::string& bad : {folder / "text.wav", tone("empty.wav", 440, 0)}) {
    EXPECT_TRUE(complains([&] { drop(kSynth, "audioWaveform", {bad}); }));
    EXPECT_TRUE(text(kSynth, "_sampleNameLbl").ends_with("/a.wav"));
  }
  EXPECT_NEAR(pitchOfPlay(kSynth), 440, 0.1);
}

TEST_F(Sound, DroppedFilesFillPartsAndTheDetailFollowsItsTab) {
  startProgram();
  KCModuleCtlr& kit = addModule(kKit);
  kit.setDetailVisible(true);
  // Three sounds fall on part 7 of 8. The text file is passed over, the first two sounds fill
  // parts 7 and 8, and the third finds no part left; it must not go round to part 1.
  drop(kKit, "drumWaveform7",
       {folder / "notes.txt", tone("A rather long file name.wav", 300), tone("Snare.wav", 500), tone("c.wav", 700)});
  EXPECT_EQ(text(kKit, "sampleLbl7"), "A rather long f...");
  // Tabs and parameters count from 0 while outlets count from 1, so tab 7 belongs to playBtn8.
  EXPECT_EQ(kit.out<KVTabsButton>("zoneTabsBtn").getTabItem(7)->title(), "Snare");
  EXPECT_EQ(text(kKit, "sampleLbl1"), "");
  EXPECT_NEAR(shownPeak(kKit, "drumWaveform8"), 0.1, 0.001);
  set(kKit, Id::kRunState, 1, 7);
  EXPECT_EQ(kit.out<KVButton>("playBtn8").intValue(), 1);
  EXPECT_NEAR(pitchOf(hear()), 500, 0.1);
  // The tone lasts one second, of which 0.2 has been heard, so it is over by then.
  run(1.2);
  EXPECT_EQ(kit.out<KVButton>("playBtn8").intValue(), 0) << "the lamp goes out with the sound";

  auto& tabs = kit.out<KVTabsButton>("zoneTabsBtn");
  // The offsets and widths read below come from the layout, so it has to be brought up to date
  // first.
  tabs.recalcLayout();
  hand.click(tabs, {tabs.getTabItem(4)->baseOffset() + tabs.getTabItem(4)->tabWidth() / 2, 10});
  kit.viewChangedFloatValue(kit.tagOf("cutoffKnob"), 33);
  finish();
  // The knob edits the part whose tab was clicked: part 4 takes 33, and the other seven keep 120.
  for (unsigned part = 0; part < 8; ++part)
    EXPECT_EQ(moduleOf(kKit)->getFloatParamById(Id::kCutoff, part), part == 4 ? 33 : 120);
  savePicture("sound-kit");
}

TEST_F(Sound, StoredSettingsBringTheirSamplesAndEmptyTheOtherParts) {
  startProgram();
  addModule(kKit);
  drop(kKit, "drumWaveform1", {tone("Kick.wav", 200)});
  editor(kKit)->startExportPresetToPath(folder / "Kit.kmod");
  finish();
  drop(kKit, "drumWaveform1", {tone("Tom.wav", 300), tone("Snare.wav", 400)});
  // With the sound files gone, Kick can come back from nowhere but the stored settings.
  std::filesystem::remove_all(folder / "sounds");
  drop(kKit, "drumWaveform1", {folder / "Kit.kmod"});
  EXPECT_EQ(text(kKit, "sampleLbl1"), "Kick");
  // Part 2 was empty when the settings were stored, so loading them has to remove Snare.
  EXPECT_EQ(text(kKit, "sampleLbl2"), "");
  EXPECT_EQ(shownPeak(kKit, "drumWaveform2"), 0);
  EXPECT_NEAR(pitchOfPlay(kKit, 0), 200, 0.1);
  EXPECT_EQ(pitchOfPlay(kKit, 1), 0);
}

TEST_F(Sound, AllComesBackSlow) {
  constexpr const char *kSwitch = "Qz05_AudioSwitch8", *kMixer = "Qz05_AudioMixer";
  // Checked twice, for the opened project and for the duplicated group. Part 2 in the engine is
  // waveform 3 in the panel.
  const auto expectAsBefore = [&] {
    ASSERT_TRUE(editor(kSynth) && editor(kKit));
    EXPECT_TRUE(text(kSynth, "_sampleNameLbl").ends_with("/a.wav"));
    EXPECT_EQ(text(kKit, "sampleLbl3"), "b");
    EXPECT_NEAR(shownPeak(kSynth, "audioWaveform"), 0.1, 0.001);
    EXPECT_NEAR(shownPeak(kKit, "drumWaveform3"), 0.1, 0.001);
    EXPECT_NEAR(pitchOfPlay(kSynth), 440, 0.1);
    EXPECT_NEAR(pitchOfPlay(kKit, 2), 660, 0.1);
    EXPECT_EQ(editor(kSwitch)->out<KVMultiButton>("switchMultiBtn").intValue(), 3);
    EXPECT_EQ(editor(kSynth)->out<KVMenuButton>("_mod2SrcMenu").selectedItemTitle(), "Env 2");
    EXPECT_EQ(text(kMixer, "channelLabel1"), "Input 1");
    EXPECT_EQ(text(kMixer, "channelLabel3"), "Bass");
  };
  startProgram();
  for (const char* type : {kSynth, kKit}) addModule(type);
  for (const char* type : {kMixer, kSwitch}) {
    rack().insertModuleWithRef(type, -1, ui::Option);  // without cables
    finish();
  }
  editor(kMixer)->out<KVLabel>("channelLabel3").setLabel("Bass", true);  // as the dialog does
  drop(kSynth, "audioWaveform", {tone("a.wav", 440)});
  drop(kKit, "drumWaveform3", {tone("b.wav", 660)});
  set(kSwitch, quarlo_module::SwitchModule::kSwitchMode, int(music::SwitchSelector::kManual));
  set(kSwitch, quarlo_module::SwitchModule::kSwitchValue, 3);
  set(kSynth, Id::kModSource, int(Id::kFromSecondEnvelope), 1);
  std::filesystem::create_directory(folder / "here");
  save(folder / "here/Song.kmp");
  endProgram();
  // Moving the project's folder and removing the original sounds leaves just the copies beside the
  // project, under a path that was never saved.
  std::filesystem::rename(folder / "here", folder / "there");
  std::filesystem::remove_all(folder / "sounds");

  startProgram(folder / "there/Song.kmp");
  settle();
  expectAsBefore();
  rack().duplicateGroup();
  // The duplicate needs two passes before its samples are there.
  finish(), finish();
  rack().showGroupAt(2);
  finish();
  expectAsBefore();
}

TEST_F(Sound, AMissingSampleIsToldAndKeepsItsPath) {
  startProgram();
  addModule(kSynth);
  drop(kSynth, "audioWaveform", {tone("a.wav", 440)});
  save(folder / "Song.kmp");
  endProgram();
  std::filesystem::rename(folder / "Song.media", folder / "away");
  EXPECT_TRUE(complains([&] { startProgram(folder / "Song.kmp"); }));
  // Saved while the sample is missing: the project must keep the path it could not open. Once the
  // media folder is back, the same file has to play again.
  program->saveProject();
  finish();
  endProgram();
  // Clears the way for the rename, should the save have made a new folder of that name.
  std::filesystem::remove_all(folder / "Song.media");
  std::filesystem::rename(folder / "away", folder / "Song.media");
  startProgram(folder / "Song.kmp");
  EXPECT_NEAR(pitchOfPlay(kSynth), 440, 0.1);
}

TEST_F(Sound, SpeechBecomesTheSampleSlow) {
  startProgram();
  addModule(kSynth);
  EXPECT_TRUE(complains([&] { press(kSynth, "_speakBtn"); })) << "the project has no folder yet";
  save(folder / "Song.kmp");
  // Prepared before the button is pressed, since the press opens the dialog.
  hand.inNextDialog([&](ui::Window& window) {
    firstIn<ui::TextField>(*window.contentView(), [](auto& field) {
      return field.editable();
    })->setText("one two three");
    EXPECT_TRUE(dynamic_cast<ui::TextField*>(window.firstResponder())) << "the text can be typed at once";
    savePicture(window, "sound-speak");
    hand.pressButton(window, "OK");
  });
  press(kSynth, "_speakBtn");
  // Speech is made in the background, so the name is polled every 20 ms for at most 3000 rounds,
  // about a minute. The settling lets the result reach the panel.
  for (int wait = 0; wait < 3000 && text(kSynth, "_sampleNameLbl").empty(); ++wait) {
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    settle();
  }
  EXPECT_TRUE(text(kSynth, "_sampleNameLbl").ends_with("/Speech-1.aiff"));
  EXPECT_TRUE(platform::factsOf(folder / "Song.media/AudioSamples/Speech-1.aiff").exists);
  set(kSynth, Id::kRunState, 1);
  EXPECT_GT(peakOf(hear(1)), 0.1);
}

TEST_F(Sound, TheOscillatorIsBuiltInItsPanelAndSaved) {
  using quarlo_module::WaveOscil;
  constexpr const char* kOscillator = "Qz05_WaveOscil";
  platform::Settings(folder / "settings").set("EnableAudioPlugs2", true);
  startProgram();
  KCModuleCtlr& panel = addModule(kOscillator);
  panel.setDetailVisible(true);
  panel.viewChangedIntValue(panel.tagOf("waveNumMBtn"), 2);
  // 100 frames at 44100 hold exactly one cycle of 441 Hz, which is what a wavetable is built from.
  drop(kOscillator, "audioWaveform", {tone("cycle.wav", 441, 100, 44100)});
  press(kOscillator, "buildBtn");
  press(kOscillator, "tuneModeMBtn");
  set(kOscillator, WaveOscil::kAbsoluteTuning, 57.f);
  // The fine tuning has no place in absolute tuning, so its knob disappears.
  EXPECT_TRUE(panel.out<KVView>("fineTuningKnob").hidden());
  run(0.4);
  // The tuning of 57 decides the pitch, not the 441 Hz of the file: 57 semitones above a C of
  // 16.35 Hz are 440 Hz.
  EXPECT_NEAR(pitchOf(hear()), 440, 0.1);
  savePicture("sound-oscillator");

  // Just the first line of a wavetable file, with no data. The import has to be refused, and the
  // pitch after opening shows that the built wave survived it.
  std::ofstream(folder / "Bad.kwt") << "\"wvt1\"\n";
  EXPECT_TRUE(complains([&] {
    panel.setTextProperty(WaveOscil::kPropImportWavetable, folder / "Bad.kwt");
    finish();
  }));
  save(folder / "Song.kmp");
  endProgram();
  startProgram(folder / "Song.kmp");
  settle();
  EXPECT_NEAR(pitchOf(hear()), 440, 0.1);
  EXPECT_EQ(editor(kOscillator)->out<KVMultiButton>("waveNumMBtn").intValue(), 2);
  EXPECT_TRUE(text(kOscillator, "sampleNameLbl").ends_with("cycle.wav"));
  EXPECT_NEAR(shownPeak(kOscillator, "audioWaveform"), 0.1, 0.001);
  rack().duplicateGroup();
  finish(), finish();
  set(kOscillator, quarlo_model::StandardModule::kBypass, 1);  // one of the two
  // With one oscillator bypassed, the pitch has to come from the other, so the copy and the
  // original do not depend on each other.
  EXPECT_NEAR(pitchOf(hear()), 440, 0.1);
}

TEST_F(Sound, TheDelaysSliderEndsWithItsLine) {
  startProgram();
  auto& length = addModule("Qz05_AudioDelay").out<KVSlider>("lengthSlider");
  EXPECT_EQ(length.maxValue(), 40);
  set("Qz05_AudioDelay", quarlo_module::AudioDelay::kBaseUnit, int(music::kDelayMillis));
  // The slider's end follows the unit chosen for the delay, without the panel being opened again.
  EXPECT_EQ(length.maxValue(), 5000);
}

TEST_F(Sound, AProjectThatCopiesItsSamplesGoesOnDoingSoUnderAnotherName) {
  startProgram();
  save(folder / "Song.kmp");
  endProgram();
  startProgram(folder / "Song.kmp");
  settle();
  saveProjectAs(folder / "Next.kmp");
  EXPECT_TRUE(application->getEngine().getSession(0)->getCopyAudioOnSave());
}

TEST_F(Sound, ThePreviewPlaysWithoutAStack) {
  using namespace quarlo_event;
  startProgram();
  // The events go to the engine itself, so a file can be heard although no module has been added.
  program->sendEvent(kPreviewLoadFile, nullptr, quarlo_base::String::newFromCString(program->mm(), tone("a.wav", 440)),
                     program->engineEid());
  program->sendEvent(kPreviewPlay, nullptr, nullptr, program->engineEid());
  finish();
  EXPECT_NEAR(pitchOf(hear()), 440, 0.1);
  run(1);
  // The one-second tone is over and must not start again.
  EXPECT_EQ(peakOf(hear()), 0);
}

TEST_F(Sound, ALongPathLosesItsBeginning) {
  const ui::FontAttrs font;
  // The room is exactly that of the last two parts of the path. The dots put in front are not
  // counted against it, and a file name that is too long by itself is still shown whole.
  const double room = ui::textSize("drums/Kick.wav", font).w;
  EXPECT_EQ(SamplePanel::fitPath("/Kick.wav", font, room), "/Kick.wav");
  EXPECT_EQ(SamplePanel::fitPath("/home/me/drums/Kick.wav", font, room), ".../drums/Kick.wav");
  EXPECT_EQ(SamplePanel::fitPath("A kick of a very long name.wav", font, room), ".../A kick of a very long name.wav");
}

}  // namespace

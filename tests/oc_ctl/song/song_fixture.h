/*
 * Gives the song tests a running program and short ways to its panels, with helpers that let the
 * program finish its work before they return.
 */
#pragma once
#include "model/rack/document/track_edit_events.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/mixer/kc_group_mix_channel_ctlr.h"
#include "oc_ctl/mixer/kc_mixer_ctlr.h"
#include "oc_ctl/support/studio.h"
#include "oc_ctl/tracks/kc_group_track_ctlr.h"
#include "oc_ctl/tracks/kc_tracks_ctlr.h"

// A new project at 120 beats a minute: the clock's stack, and one of the musician's.
class Song : public Studio {
 protected:
  using Panel = KCSessionCtlr::Panel;
  Song() { startProgram(); }

  KCMixerCtlr& mixer() { return session().mixerCtlr(); }
  KCTracksCtlr& tracks() { return session().tracksCtlr(); }
  // Place 0 is the clock's stack, so the default is the musician's.
  KCGroupMixChannelCtlr& strip(size_t place = 1) { return *mixer().strips().at(place); }
  KCGroupTrackCtlr& track(size_t place = 1) { return *tracks().tracks().at(place); }
  quarlo_model::Group& engineStack(size_t place = 1) {
    return *application->getEngine().getSession(0)->getGroup(place);
  }

  void did() {
    program->finishPass();
    settle();
  }
  void command(int item) {
    program->menuChosen(item);
    did();
  }
  // The run lets the save finish before the program ends. Views and controllers fetched before
  // this call belong to the old program and must be fetched again.
  void saveAndReopen() {
    const std::string path = folder.path() + "/Song.kmp";
    hand.nameFileInDialog(path);
    program->saveProjectAs();
    run(0.3);
    endProgram();
    startProgram(path);
    settle();
  }
};

/*
 * Lays out a folder of LV2 bundles in a scratch place, by links to installed ones or by writing
 * bundles around a test library. setup() then points a catalogue at that folder, with a cache
 * beside it, so a scan finds what the test has put there. The bundles must be in place before the
 * scan that should see them.
 */
#pragma once
#include <dlfcn.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include <filesystem>

#include "platform/files.h"
#include "platform/units/lv2/lv2_catalogue.h"
#include "support/scratch_folder.h"
#include "support/test_data.h"

// A machine with just the LV2 bundles that a test means.
class Lv2Folder {
 public:
  // Debian's, from lv2-examples and mda-lv2.
  static constexpr const char* kExamplesAndMda[] = {"eg-amp",    "eg-fifths",  "eg-metro", "eg-midigate",
                                                    "eg-params", "eg-sampler", "eg-scope", "mda"};
  Lv2Folder() { platform::makeFolders(place_ / "lv2"); }

  std::string bundle(const std::string& name) const { return place_ / ("lv2/" + name + ".lv2"); }
  void link(const std::string& name) const {
    // Throws if the link exists already, but not if the bundle isn't installed: the link then
    // leads nowhere.
    std::filesystem::create_directory_symlink("/usr/lib/lv2/" + name + ".lv2", bundle(name));
  }
  void linkExamplesAndMda() const {
    for (const char* name : kExamplesAndMda) link(name);
    // It stays loaded, so that the address sanitizer can tell its leak from ours.
    dlopen("/usr/lib/lv2/eg-metro.lv2/metro.so", RTLD_LAZY);
  }

  // "Tests: name", from tests/devices/bad_plugin.cpp: an instrument whose output is its parameter 1.
  static std::string uriOf(const std::string& name) { return "urn:tests:" + name; }
  // moreFacts lands in the middle of the plugin's list of facts, so unless it is empty it has to
  // end with a semicolon.
  void addOwnPlugin(const std::string& name, const std::string& moreFacts = "") const {
    platform::makeFolders(bundle(name));
    platform::copyFile(builtFile("tests/libbad_plugin.so"), bundle(name) + "/plugin.so");
    platform::writeFile(bundle(name) + "/uri", uriOf(name));
    platform::writeFile(bundle(name) + "/manifest.ttl", R"(
        @prefix lv2: <http://lv2plug.in/ns/lv2core#> . @prefix doap: <http://usefulinc.com/ns/doap#> .
        <)" + uriOf(name) + R"(> a lv2:Plugin; lv2:binary <plugin.so>; doap:name ")" +
                                                            name + R"("; )" + moreFacts + R"(
          doap:maintainer [ <http://xmlns.com/foaf/0.1/name> "Tests" ];
          lv2:port [ a lv2:OutputPort, lv2:AudioPort; lv2:index 0; lv2:symbol "out"; lv2:name "Out" ],
                   [ a lv2:InputPort, lv2:ControlPort; lv2:index 1; lv2:symbol "level"; lv2:name "Level" ] .)");
  }
  // The bundle's folder has to exist, so addOwnPlugin() comes first.
  void setFault(const std::string& name, const std::string& fault) const {
    platform::writeFile(bundle(name) + "/fault", fault);
  }
  // 50,000 brackets are opened and none is closed. At 10 bytes each that is about 500 kB of text.
  static std::string nestedTurtle() {  // deep enough for any stack
    std::string text = "<urn:a> <urn:b> ";
    for (int i = 0; i < 50'000; ++i) text += "[ <urn:b> ";
    return text;
  }
  // Opening the pipe for reading blocks until somebody writes, which nobody does. The nested one
  // exhausts a parser that calls itself for each bracket.
  void addUnreadableBundles() const {
    for (const char* name : {"a-pipe", "b-nested"}) platform::makeFolders(bundle(name));
    mkfifo((bundle("a-pipe") + "/manifest.ttl").c_str(), 0600);
    platform::writeFile(bundle("b-nested") + "/manifest.ttl", nestedTurtle());
  }

  platform::Lv2Catalogue::Setup setup() const {
    using std::chrono::seconds;
    return {{place_ / "lv2"}, place_ / "cache", builtFile("kaleidorum-probe"), seconds(60), seconds(60)};
  }
  // waitpid gives 0 while a child runs and its number if it has ended but wasn't waited for. Both
  // count as left, but the latter is collected by this very call, so a second call may answer
  // differently.
  static bool noChildIsLeft() { return waitpid(-1, nullptr, WNOHANG) < 0; }

 private:
  ScratchFolder place_;
};

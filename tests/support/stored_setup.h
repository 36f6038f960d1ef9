/*
 * Saves a controller set-up with one knob and one key to disk on construction and deletes the
 * folder of such set-ups on destruction. It has to be made before the code under test reads that
 * folder.
 */
#pragma once
#include <filesystem>

#include "model/library/class_register.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/remote/event_meta.h"
#include "model/remote/setup_types.h"
#include "model/runtime/base/domain.h"

// The set-up of a keyboard with a knob, there when the program starts: learning listens to what set-ups name.
struct StoredSetup {
  static constexpr uint8_t kKnob = 21, kKey = 60;
  StoredSetup() {
    using namespace quarlo_model;
    registerClasses();
    // Memory, domain and scope are local: once the constructor returns, the saved file is what
    // carries the set-up.
    MemoryManager memory;
    Domain domain(memory, quarlo_base::kUiDomain);
    const quarlo_base::DomainScope scope(domain);
    ControllerSpec* spec = newControllerSpec(&memory, 21);
    spec->name = spec->uuid = String::newFromCString(&memory, "Keys");
    spec->setMidiInputName(0, spec->name);
    spec->setEventMeta(1, MidiEventMeta::newMidiCcMeta(&memory, kKnob, 0));
    spec->setEventMeta(18, MidiEventMeta::newMidiNoteOnMeta(&memory, kKey, 0));
    KaleiFileUtils::saveControllerSpecFile(spec);
    // Empties the pool while the domain and its memory still exist.
    domain.clearAutoreleasePool();
  }
  // Takes away the whole folder, so other set-ups saved there during the test go too.
  ~StoredSetup() { std::filesystem::remove_all(quarlo_model::KaleiFileUtils::getPathnameForControllerSpecs()); }
};

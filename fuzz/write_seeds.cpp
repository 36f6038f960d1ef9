// write_seeds FOLDER: inputs as the program writes them today, a sub-folder for each target. Every class, type of
// module and kind of set-up is among them.
#include "model/library/class_register.h"
#include "model/media/files/file_header.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/media/recordings/wave_table.h"
#include "model/modules/hosted/rewire_module.h"
#include "model/modules/samplers/live/multi_sampler.h"
#include "model/modules/video/ci_filter_module.h"
#include "model/rack/composite/composite_mod.h"
#include "model/rack/document/track_edit_events.h"
#include "model/remote/setup_types.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/events/sample_ids.h"
#include "program.h"

using namespace quarlo_model;
using namespace quarlo_event;
using namespace quarlo_module;

namespace {

// The FOLDER argument; main() sets it before the first keep().
std::string seeds;

// Characters other than letters and digits become underscores, so "a-b" and "a b" would share one
// file within a target. A failed write stops the program rather than leave a seed out.
void keep(std::string_view bytes, const std::string& target, std::string name) {
  for (char& c : name)
    if (!std::isalnum(uint8_t(c))) c = '_';
  platform::makeFolders(seeds + "/" + target);
  if (platform::writeFile(seeds + "/" + target + "/" + name, bytes)) std::abort();
}

// The file, with its samples where another process has them too.
std::string take(const std::string& path) {
  std::string text = platform::readFile(path, 1 << 24).value();
  // The same paths are written again and again; a file left here could be taken for the next
  // object's if its own write failed.
  platform::removeFile(path);
  const std::string samples = Program::pathOf(Program::kSamples);
  for (size_t at; (at = text.find(samples)) != text.npos;) text.replace(at, samples.size(), ".");
  return text;
}

// The order is that of a file: magic number, header, then the object.
std::string asBinary(Object* object) {
  quarlo_base::BinaryObjectOutputStream out;
  out.writeMagicNumber(quarlo_base::kMagicCodeBinary2);
  out.writeObject(FileHeader::newFileHeader(object->mm(), FileHeader::kProjectVersion));
  out.writeObject(object);
  return {out.bytes().begin(), out.bytes().end()};
}

// Unlike the binary form, the text form goes through a file and has no file header before the
// object.
void writeToStreams(Object* object, const std::string& name) {
  keep(asBinary(object), "binary_stream", name);
  quarlo_base::TextFileObjectOutputStream out(Program::pathOf("object"));
  out.writeMagicNumber(quarlo_base::kMagicCodeText);
  out.writeObject(object);
  // Closed first, because take() reads the file and removes it.
  out.close();
  keep(take(Program::pathOf("object")), "text_stream", name);
}

ArrayList* listWith(MemoryManager* mm, const std::string& path) {
  ArrayList* list = ArrayList::newArray(mm);
  list->add(String::newFromCString(mm, path));
  return list;
}

// With a sound, where it takes one.
StandardModule* addFilledModule(Program& program, const char* refString) {
  StandardModule* module = program.addModule(refString);
  // Without a module writeModule() writes nothing for it, while writeProject() goes on with the
  // others.
  if (!module) return nullptr;
  program.inEngine([&] {
    MemoryManager* mm = module->mm();
    // A MultiSampler takes a list of files together with a list of numbers, here 0 and kNewBuffer;
    // other modules are offered a single file.
    if (dynamic_cast<MultiSampler*>(module)) {
      ParamValueArray* where = ParamValueArray::newArray(mm);
      for (const int number : {0, int(kNewBuffer)}) where->add(number);
      module->setProperty(MultiSampler::kPropLoadAudioFiles, 0, listWith(mm, Program::soundFile()), where);
    } else {
      module->setProperty(kPropAudioFile, 0, String::newFromCString(mm, Program::soundFile()), nullptr);
    }
  });
  program.run(12);
  return module;
}

// Gives four seeds of one module in a project of its own: the exported file, the object in both
// stream forms, and the whole stack as plugin state. The export is a command sent to the engine;
// the streams are written inside it.
void writeModule(Program& program, const char* refString) {
  program.createProject();
  if (StandardModule* module = addFilledModule(program, refString)) {
    const std::string path = Program::pathOf("Song.kmod");
    program.send([&](MemoryManager* mm) {
      return OfflineCommand::newOfflineCmd(mm, program.ui(), program.engine(), {}, kOlExportModule, listWith(mm, path),
                                           quarlo_base::EntityRef::newEntityRef(mm, module->getEntityId()));
    });
    keep(take(path), "module_file", refString);
    program.inEngine([&] {
      writeToStreams(module, refString);
      keep(asBinary(program.stack()), "plugin_state", refString);
    });
  }
  program.closeProject();
}

// Files may hold them, but no library on this machine offers them.
void writeUnlistedModules(Domain& domain) {
  MemoryManager* mm = domain.mm();
  const Ref<ModuleMeta> layers =
      CompositeMod::createModuleMeta(mm, CompModMeta::newCompModMeta(mm, "Layers", "Layers"));
  // With no library entry to build from, the composite gets its contents from the meta made above;
  // init() comes before initWithMeta().
  CompositeMod* composite = CompositeMod::make(mm);
  composite->init();
  composite->initWithMeta(layers);
  for (StandardModule* module : std::initializer_list<StandardModule*>{
           composite, ReWireModule::newModule(mm, "Device", 4),
           CiFilterModule::newModule(mm, ImageUnitMeta::newImageUnitMeta(mm, "Blur", "Image_Blur"))}) {
    const std::string path = Program::pathOf("Song.kmod"), name = module->getRefString()->str();
    // Called on the module itself, since it is in no project that a command could reach.
    if (!module->olh_exportModule(&domain, path, false)) std::abort();
    keep(take(path), "module_file", name);
    writeToStreams(module, name);
    module->removeFromDomain();
  }
}

// A second preset with other values and with automation, and both on the timeline.
void arrange(Program& program) {
  Group& stack = *program.stack();
  stack.snapshotPreset();
  // Skips the first and the last module: with six in the stack, 1 to 4 are changed. Adding to i
  // instead of subtracting from the count keeps an empty stack from wrapping round.
  for (size_t i = 1; i + 1 < stack.getNumModules(); ++i) {
    auto& module = as<StandardModule>(*stack.getModule(i));
    module.randomize(1);
    const ParamMeta* moved = module.getModuleMeta()->getParamMetaByOffset(1);
    // Such a module keeps its random values but gets no automation.
    if (!moved || (moved->type != kFloatParam && moved->type != kIntParam)) continue;
    // Two points with the parameter's present value, at beats 0 and 0.05; the recording ends at
    // 0.1.
    for (const double beat : {0., 0.05})
      module.currPreset()->rtaRecordParamChange(beat, 0, 1, moved->paramId, 0, module.getParamById(moved->paramId));
    module.currPreset()->rtaEndRecordings(0.1);
  }
  for (const int n : {0, 1})
    stack.handleEvent(TrackEditCommand::newInsertPresetClipCmd(stack.mm(), program.ui(), stack.getEntityId(), -1,
                                                               stack.getPresetDetail(n)->presetId, n, n + 1));
}

void writeProject(Program& program, const std::string& name, std::span<const char* const> refStrings) {
  program.createProject();
  for (const char* refString : refStrings) addFilledModule(program, refString);
  program.inEngine([&] { arrange(program); });
  program.run();
  program.saveProject(Program::pathOf("Song.kmp"));
  keep(take(Program::pathOf("Song.kmp")), "project", name);
  program.closeProject();
}

void writeModulesAndProjects(Program& program, const std::string& category, std::span<const char* const> refStrings) {
  constexpr size_t kInAProject = 4;  // small ones are tried more often
  for (const char* refString : refStrings) writeModule(program, refString);
  // Ten modules would give three projects, of four, four and two; the last one takes what remains.
  for (size_t i = 0; i < refStrings.size(); i += kInAProject)
    writeProject(program, category + std::to_string(i / kInAProject),
                 refStrings.subspan(i, std::min(kInAProject, refStrings.size() - i)));
}

void writeSetups(MemoryManager* mm) {
  const std::string path = Program::pathOf("setup.qcs");
  for (const SetupType& type : setupTypes()) {
    ControllerSpec* spec = newControllerSpec(mm, type.type);
    // Types for which no spec is made leave no seed.
    if (!spec) continue;
    spec->name = spec->uuid = String::newFromCString(mm, Program::kDevice);
    spec->enabled = 1;
    spec->setMidiInputName(0, spec->name);
    spec->setMidiOutputName(0, spec->name);
    // Only controls still unassigned are given a controller, numbered like the key: key 7 gets 7.
    // Those that come with an event keep it.
    for (int key = 0; key < 128; ++key)  // all is learned
      if (const EventMeta* control = spec->getEventMeta(key); control && control->eventType == kUnassignedEvent)
        spec->setEventMeta(key, MidiEventMeta::newMidiCcMeta(mm, key, 0));
    KaleiFileUtils::writeControllerSpecFile(spec, path);
    keep(take(path), "controller_setup", type.fileWord);
  }
}

void writeWavetable(MemoryManager* mm) {
  static constexpr float kCycle[] = {0, 0.7f, 1, 0.7f, 0, -0.7f, -1, -0.7f};
  WaveTable* table = WaveTable::newWaveTable(mm);
  // Each series holds the full cycle of eight points at its octave and the first four points two
  // octaves up: 0 and 2 in the first series, 5 and 7 in the second.
  for (const unsigned octave : {0, 5}) {
    WaveSeries* series = WaveSeries::newWaveSeries(mm);
    series->setWaveformForOctave(Waveform::newWaveform(mm, kCycle), octave);
    series->setWaveformForOctave(Waveform::newWaveform(mm, std::span(kCycle).first(4)), octave + 2);
    table->addWaveSeries(series);
  }
  table->writeWavetable(Program::pathOf("table"));
  keep(take(Program::pathOf("table")), "wavetable", "two_timbres");
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) return 2;
  seeds = arguments[1];
  Program program;
  for (const LibraryCategory& category : libraryCategories()) {
    std::vector<const char*> refStrings;
    for (const LibraryEntry& entry : category.entries)
      if (!(entry.flags & (kOnlyProgram | kOnlyPlugin))) refStrings.push_back(entry.refString);
    writeModulesAndProjects(program, category.name, refStrings);
  }
  // Hosted units are not taken from the library's categories but from Program's own list.
  writeModulesAndProjects(program, "Hosted", Program::kHostedUnits);
  program.asWindow([](Domain& window) {
    // Each class is written as create() leaves it, so that classes no module above contains have a
    // seed too.
    for (const quarlo_base::ObjectMeta& meta : streamableClasses())
      writeToStreams(meta.create(window.mm()), meta.info->name);
    writeUnlistedModules(window);
    writeSetups(window.mm());
    writeWavetable(window.mm());
  });
}

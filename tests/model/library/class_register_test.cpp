/*
 * Checks that objects come through the binary and the text format unchanged, and that a class
 * which can be written is also known to the reader. Two tests make an object of each streamable
 * class, write it, read it and write the copy, then compare both outputs, with entities excepted.
 * The third scans the model's sources line by line, gathers what each class declares, and looks up
 * its code in the register. The fixture holds references to the objects made until a test is over.
 */
#include "model/library/class_register.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>

#include "model/rack/module/kalei_model_object.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/text_stream.h"
#include "platform/files.h"
#include "support/domain_fixture.h"
#include "support/test_data.h"

namespace quarlo_model {
namespace {

using namespace quarlo_base;

// New objects of all classes are written, read, and written again: the same in both formats.
class RegisteredClasses : public DomainFixture {
 protected:
  RegisteredClasses() {
    registerClasses();
    domain->setLogLevel(kLogPanic);
  }
  ~RegisteredClasses() override {
    // The references in `everything` keep the objects alive during this loop, since members are
    // destroyed after the destructor's body.
    for (Object* o : everything)
      if (isEntity(o)) as<Entity>(o)->removeFromDomain();
  }
  static bool isEntity(Object* o) { return dynamic_cast<Entity*>(o); }  // takes a new id where it is read
  Object* keep(Object* o) {
    everything.emplace_back(o);
    return o;
  }
  // A map takes another order when it is first read, and keeps that one.
  Object* newObject(const ObjectMeta& meta) {
    Object* object = keep(meta.create(mm()));
    if (isEntity(object)) return object;
    // An object that is no entity is handed out as the copy read from its own bytes, so a map in
    // it already has its lasting order.
    BinaryObjectOutputStream out;
    out.writeObject(object);
    BinaryObjectInputStream in(mm(), out.bytes());
    in.setBuildNumber(207);
    Object* read = in.readAllObjectsFor(meta.info->typeCode);
    EXPECT_EQ(read ? read->totalStreamingSizeInBytes() : 0, out.bytes().size()) << meta.info->name;
    return read ? keep(read) : object;
  }
  std::vector<Ref<Object>> everything;
};

TEST_F(RegisteredClasses, SurviveBinaryStreams) {
  for (const ObjectMeta& meta : streamableClasses()) {
    SCOPED_TRACE(meta.info->name);
    BinaryObjectOutputStream out, again;
    ASSERT_NE(out.writeObject(newObject(meta)), 0u);
    BinaryObjectInputStream in(mm(), out.bytes());
    in.setBuildNumber(207);
    Object* read = in.readAllObjectsFor(meta.info->typeCode);
    ASSERT_TRUE(read);
    EXPECT_EQ(&read->classInfo(), meta.info);
    EXPECT_NE(again.writeObject(keep(read)), 0u);
    EXPECT_TRUE(isEntity(read) || std::ranges::equal(out.bytes(), again.bytes()));
  }
}

TEST_F(RegisteredClasses, SurviveTextFiles) {
  const std::string path = std::filesystem::temp_directory_path() / "registered_classes.txt";
  // Both calls write to the same path, so the first file has to be read to its end before the
  // second call replaces it.
  const auto linesOf = [&](const auto& objects) {
    TextFileObjectOutputStream out(path);
    for (Object* o : objects) out.writeObject(o);
    EXPECT_EQ(out.close(), 0);
    std::vector<std::string> lines;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) lines.push_back(line);
    return lines;
  };
  std::vector<Object*> originals, read;
  for (const ObjectMeta& meta : streamableClasses()) {
    originals.push_back(newObject(meta));
    if (auto* named = dynamic_cast<KaleiModelObject*>(originals.back()))
      named->name = String::newFromCString(mm(), "A");
  }
  const auto lines = linesOf(originals);
  TextFileObjectInputStream in(mm(), path);
  // Objects of another class than the one expected next are passed over. The size is compared
  // first, or the index would run past the end once all are found.
  while (Object* o = in.readObject())  // what an object refers to comes before it
    if (read.size() < originals.size() && &o->classInfo() == &originals[read.size()]->classInfo())
      read.push_back(keep(o));
  ASSERT_EQ(read.size(), originals.size());
  const auto again = linesOf(read);
  ASSERT_EQ(again.size(), lines.size());
  const auto isOfEntity = [](const std::string& line) { return line.find(":") != std::string::npos; };
  for (size_t i = 0; i < lines.size(); ++i) EXPECT_TRUE(isOfEntity(lines[i]) || lines[i] == again[i]) << lines[i];
  std::filesystem::remove(path);
}

// What the model's sources say of a class.
struct DeclaredClass {
  std::string code, base;
  bool streamed = false;   // it is a module type, or opens a level of its own in `fields`
  bool hidesBase = false;  // its `fields` leaves out those of its base
  bool isBase = false;
};

// Searches the text without parsing it: a class is seen if its line begins with "class " and holds
// ": public ". What its declaration and its `fields` say is merged under its name, also from
// different files.
std::map<std::string, DeclaredClass> declaredClasses() {
  std::map<std::string, DeclaredClass> classes;
  const auto has = [](std::string_view text, const char* part) { return text.find(part) != text.npos; };
  const auto nameAt = [](const std::string& line, size_t at) {
    return line.substr(at, line.find_first_of(" :>,{;", at) - at);
  };
  for (const std::string& path : platform::filesBelow(testData("../../model"))) {
    std::ifstream file(path);
    DeclaredClass* open = nullptr;
    for (std::string line; std::getline(file, line);) {
      if (line.starts_with("class ") && has(line, ": public ")) {
        const std::string name = nameAt(line, 6);
        open = &classes[name];
        open->streamed |= has(line, "ModuleType<");
        const size_t comma = line.rfind(", ", line.find('>'));  // as in Class<Self, Base>
        // In "class A : public Class<A, B> {" the last comma before the first ">" leads to B.
        // Without such a comma the base starts 9 characters after the start of ": public ". "<"
        // ends no name, so nameAt gives "ModuleType<A", which counts as StandardModule.
        const size_t base = has(line, "<") && comma != line.npos ? comma + 2 : line.find(": public ") + 9;
        open->base = nameAt(line, base).starts_with("ModuleType<") ? "StandardModule" : nameAt(line, base);
        classes[open->base].isBase = true;
      } else if (line.starts_with("void ") && has(line, "::fields(")) {
        open = &classes[nameAt(line, 5)];
      }
      if (!open) continue;
      const size_t code = line.find("typeCode(\"");
      if (code != line.npos && open->code.empty()) open->code = line.substr(code + 10, 4);
      open->streamed |= has(line, "f.segment()");
      open->hidesBase |= has(line, "fields(Fields&) override {}");
      // A brace in the first column ends the class or function, and a `void` on one line ends
      // itself. Otherwise later lines would be put down to the wrong class.
      if (line.starts_with("}") || (line.starts_with("void ") && line.ends_with("}"))) open = nullptr;
    }
  }
  return classes;
}

// Else the class can be saved, and the file never opened again.
TEST_F(RegisteredClasses, AreAllThatCanBeWritten) {
  const auto classes = declaredClasses();
  // A scan that found nothing would let the loop below pass without a single check.
  ASSERT_TRUE(classes.contains("Preset") && classes.at("Preset").streamed && classes.at("MonoNote").streamed);
  for (const auto& [name, c] : classes) {
    bool isEntity = false, hasLevels = false;
    // Climbs from the class to its bases until one is not in the map. A class that hides its
    // base's fields is still counted itself, but nothing above it is.
    for (auto at = classes.find(name); at != classes.end(); at = classes.find(at->second.base)) {
      isEntity |= at->first == "Entity";
      hasLevels |= at->second.streamed;
      if (at->second.hidesBase) break;
    }
    // Of entities only documents and module types are in files: not their bases, nor domains, ports or controllers.
    if (c.code.empty() || !(isEntity ? c.streamed && !c.isBase : hasLevels)) continue;
    EXPECT_TRUE(getObjectMeta(typeCode({c.code[0], c.code[1], c.code[2], c.code[3], 0})))
        << name << " is neither in streamableClasses() nor a kind of the module library";
  }
}

}  // namespace
}  // namespace quarlo_model

/*
 * Turns project, stack and module files, and the state a host kept for a plug-in, into documents
 * that live in the dispatcher's domain. Reading happens under a new scope, which is freed again
 * when no usable document comes out of it. For projects, stacks and plug-in states, entities that
 * the wanted document does not reach are removed from the domain. A document that stays is then
 * sent a kFileWasLoaded message through wasLoaded, and what it reports as missing there is passed
 * on to the user. Failures come back as null, but a damaged project or stack is still returned
 * after the user has been told.
 */
#include "model/dispatcher/document_reader.h"

#include <unordered_set>

#include "model/dispatcher/entity_handover.h"
#include "model/media/files/file_header.h"
#include "model/media/files/file_utils.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/rack/document/kalei_file.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/events/file_message.h"
#include "platform/files.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {

// A file can hold more than the document that is wanted: what does not belong to it leaves the domain again.
void keepOnly(Domain& domain, Object* document, const std::vector<Ref<Entity>>& read) {
  // Holds all that the walk reaches from the document. Without a document it stays empty, so that
  // every entity read is removed.
  std::unordered_set<const Object*> kept;
  if (document) quarlo_base::Walk::over(document, [&](Object* object) { kept.insert(object); });
  // Only an entity that the domain still finds under its own id is removed: it may have left
  // already, or its id may lead to another one. The Refs in the list keep the pointers valid
  // meanwhile.
  for (Entity* entity : read)
    if (!kept.contains(entity) && domain.findEntity(entity->getEntityId()) == entity) domain.removeEntity(entity);
}

// What a file says of itself.
struct Findings {
  float build = 0;  // of the program that wrote it; 0: unknown
  bool hasLaterFormat = false;
  bool isIncomplete = false;
};

// The last one of its kind that the file holds.
template <class Document>
Document* read(Dispatcher& dispatcher, const std::string& path, unsigned newestVersion, Findings& found) {
  // Reads until the stream gives no more objects or a header shows too new a format. Null means a
  // wrong magic number, too new a format or no Document in the file; the scope is freed in each of
  // these cases, so the caller need not do it.
  const NewScope scope(dispatcher);
  quarlo_base::TextFileObjectInputStream stream(dispatcher.mm(), path);
  stream.setDefaultScope(scope.scope);
  if (stream.readMagicNumber() != quarlo_base::kMagicCodeText) {
    dispatcher.error("Dispatcher: illegal magic number for file!\n");
    dispatcher.getDirectory().freeScope(scope.scope);
    return nullptr;
  }
  Document* document = nullptr;
  std::vector<Ref<Entity>> entities;
  while (Object* object = stream.readObject()) {
    if (auto* entity = dynamic_cast<Entity*>(object)) entities.push_back(entity);
    // A later document replaces an earlier one, which keepOnly then removes unless the later one
    // refers to it.
    if (auto* last = dynamic_cast<Document*>(object)) document = last;
    const auto* header = dynamic_cast<FileHeader*>(object);
    if (!header) continue;
    // This overwrites all of found, isIncomplete included, which is why that field is filled in
    // only after the loop. With a newestVersion of 7, a header of 7 is read on and one of 8 ends
    // the loop, dropping even a document that came before it.
    found = {header->getBuildVersion(), header->getFileVersion() > newestVersion};
    if (!found.hasLaterFormat) continue;
    document = nullptr;
    break;
  }
  found.isIncomplete = stream.isIncomplete();
  keepOnly(dispatcher, document, entities);
  if (!document) dispatcher.getDirectory().freeScope(scope.scope);
  return document;
}

// "" where there are none.
std::string whereBackupsAre(MemoryManager* mm, const std::string& path) {
  // The text starts with a space because callers put it straight behind a finished sentence.
  const std::string folder = KaleiFile::newFile(mm, path)->basicGetMediaPath() + "/AutoSave";
  return platform::entriesOf(folder).empty() ? "" : " Earlier versions are in " + folder + ".";
}

// Only tells the user; whether the rest of the document is kept is up to the caller.
void isDamaged(Dispatcher& dispatcher, const std::string& path) {
  dispatcher.userError("The file %s is damaged: some of it is missing.%s\n", path.c_str(),
                       whereBackupsAre(dispatcher.mm(), path).c_str());
}

// The user hears once why a project cannot be had, or not as a whole. The file may be a copy of that at the path.
Session* readProject(Dispatcher& dispatcher, const std::string& file, const std::string& path) {
  // Reads from file, but names path in its messages.
  Findings found;
  auto* session = read<Session>(dispatcher, file, FileHeader::kNewestReadable, found);
  // A session without groups counts as unreadable. It is cleared away here because read() freed
  // nothing, having found a document; the branches below then choose the message.
  if (session && !session->getNumGroups()) {  // its end is missing
    session->removeFromDomain();
    dispatcher.getDirectory().freeScope(session->getEntityId().scope);
    session = nullptr;
  }
  // A session that lacks some part is reported and still returned at the end. The build is looked
  // at only when there is no session, so a project of a newer build in a readable format opens
  // without a word. Where both the build and the format are too new, the build's message wins, as
  // it can name the number.
  if (session && found.isIncomplete) {
    isDamaged(dispatcher, path);
  } else if (session) {
    return session;
  } else if (found.build > FileHeader::kBuildVersion) {
    dispatcher.userError(
        "The project: %s, was created with a newer version of Kaleidorum (Build: %f) and cannot be opened\n",
        path.c_str(), double(found.build));
  } else if (found.hasLaterFormat) {
    dispatcher.userError("This project was made with a later version of Kaleidorum and cannot be opened!\n");
  } else {
    dispatcher.userError(
        "There was an error reading the Kaleidorum project at %s, please contact Quarlo for further support.%s",
        path.c_str(), whereBackupsAre(dispatcher.mm(), path).c_str());
  }
  return session;
}

// A file may have been renamed since it was saved.
void takePlaceOf(Session* session, const std::string& path) {
  // Without a path the session keeps the name it was read with.
  if (path.empty()) return session->setPathName(nullptr);
  session->setPathName(String::newFromCString(session->mm(), path));
  session->name = String::newFromCString(session->mm(), FileUtils::getFileNameNoExt(path));
}

// Repairs what older files hold, and finds the media beside the file.
void wasLoaded(Dispatcher& dispatcher, Entity* document, const std::string& path, const std::string& recovered = "") {
  // The document handles the message directly, not through a queue, so what it noted as missing
  // can be read from the same message right afterwards.
  MemoryManager* mm = dispatcher.mm();
  auto* message = FileMessage::newFileMsg(mm, kFileWasLoaded, dispatcher.getEntityId(), document->getEntityId());
  if (!recovered.empty()) message->setRecoveredFile(KaleiFile::newFile(mm, recovered));
  message->setKaleiFile(KaleiFile::newFile(mm, path));
  message->setPathName(String::newFromCString(mm, path));
  document->handleEvent(message);
  // With an empty path, as for a plug-in's state, there is no media folder to name, and nothing is
  // said.
  if (const std::string units = message->getMissing(); !units.empty() && !path.empty())
    dispatcher.userError("The settings of %s are not in the media folder of %s. The defaults take their place.\n",
                         units.c_str(), path.c_str());
}

void couldNotRead(Dispatcher& dispatcher, const std::string& path) {
  dispatcher.userError("Kaleidorum could not read the file: %s\n", path.c_str());
}

}  // namespace

// The session has its path and name before wasLoaded, so both are in place while it handles the
// message.
Session* readSession(Dispatcher& dispatcher, const std::string& path) {
  Session* session = readProject(dispatcher, path, path);
  if (!session) return nullptr;
  takePlaceOf(session, path);
  wasLoaded(dispatcher, session, path);
  return session;
}

// For a project that was never saved, path is "": messages and the search for media then use the
// kept file, but takePlaceOf still gets "", so the session does not take the kept file for its
// own.
Session* readRecoveredSession(Dispatcher& dispatcher, const std::string& file, const std::string& path) {
  Session* session = readProject(dispatcher, file, path.empty() ? file : path);
  if (!session) return nullptr;
  takePlaceOf(session, path);
  wasLoaded(dispatcher, session, path.empty() ? file : path, file);  // most of its media lie beside the project
  // Comes last, so that nothing done while loading can clear the mark.
  session->setChanged(true);
  return session;
}

Group* readGroup(Dispatcher& dispatcher, const std::string& path) {
  Findings found;
  // No version exceeds ~0u, so a stack is never refused for its format.
  auto* group = read<Group>(dispatcher, path, ~0u, found);
  if (!group) {
    couldNotRead(dispatcher, path);
    return nullptr;
  }
  if (found.isIncomplete) isDamaged(dispatcher, path);
  group->setSession(nullptr);  // the file may be a project's, of which nothing else stays
  wasLoaded(dispatcher, group, path);
  group->name = String::newFromCString(dispatcher.mm(), FileUtils::getFileNameNoExt(path));
  return group;
}

// Unlike the text files, this is a binary stream, and the first Group in it is taken, not the
// last. Empty input is only logged; a wrong magic number or a missing group is also told to the
// user, with a code.
Group* readPluginState(Dispatcher& dispatcher, std::span<const uint8_t> bytes) {
  constexpr unsigned kNotOurs = 2003;
  const auto complain = [&](unsigned code) {
    dispatcher.userError(
        "There was an error reading a Preset for Kaleidorum. Please contact Quarlo for further assistance. Error code: "
        "%d\n",
        int(code));
    return nullptr;
  };
  if (bytes.empty()) {
    dispatcher.error("Dispatcher.loadKalAuGroupFromCFData, null or empty buffer!\n");
    return nullptr;
  }
  const NewScope scope(dispatcher);
  quarlo_base::BinaryObjectInputStream stream(dispatcher.mm(), bytes);
  stream.setDefaultScope(scope.scope);
  // Fewer than four bytes cannot hold the number, so 0 stands for it and nothing is read.
  const uint32_t magic = bytes.size() < 4 ? 0 : stream.readMagicNumber();
  if (magic != quarlo_base::kMagicCodeBinary2 && magic != quarlo_base::kMagicCodeBinary4) {
    dispatcher.error("Dispatcher.loadKalAuGroupFromCFData, invalid magic code!\n");
    dispatcher.getDirectory().freeScope(scope.scope);
    return complain(kNotOurs);
  }
  Group* group = nullptr;
  std::vector<Ref<Entity>> entities;
  // The body runs before the cast to Group, so the group itself is also listed in entities before
  // the loop ends.
  for (Object* object; !group && (object = stream.readObject()); group = dynamic_cast<Group*>(object))
    if (auto* entity = dynamic_cast<Entity*>(object)) entities.push_back(entity);
  keepOnly(dispatcher, group, entities);
  if (!group) {
    dispatcher.error("Dispatcher, no group found in cfData!\n");
    dispatcher.getDirectory().freeScope(scope.scope);
    return complain(stream.getError());
  }
  wasLoaded(dispatcher, group, "");
  return group;
}

StandardModule* readModule(Dispatcher& dispatcher, const std::string& path) {
  const NewScope scope(dispatcher);
  // The cast gives null both for a file that could not be read and for one that holds another kind
  // of module.
  auto* module = dynamic_cast<StandardModule*>(KaleiFileUtils::readModule(dispatcher.mm(), path, scope.scope));
  if (!module) {
    dispatcher.error("Dispatcher::readModule: %s NO MODULE!\n", path.c_str());
    couldNotRead(dispatcher, path);
    dispatcher.getDirectory().freeScope(scope.scope);
    return nullptr;
  }
  module->setGroup(nullptr);  // the file may have a stack around it
  wasLoaded(dispatcher, module, path);
  module->name = String::newFromCString(dispatcher.mm(), FileUtils::getFileNameNoExt(path));
  return module;
}

}  // namespace quarlo_model

/*
 * Puts a user interface domain and an engine domain on one thread, so that a test can act as the
 * module behind a panel. Messages cross between the two only while settle() pumps them:
 * addModule() and report() end with it, sets() begins with it. Engine objects are made, sent and
 * released inside inEngine(), which makes the engine the current domain for one call. A test calls
 * addModule() first, because that fills `editor`; then report() carries values to the panel, and
 * sets() shows what the panel asked of the module.
 */
#pragma once
#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "model/library/module_library.h"
#include "model/rack/module/module_meta.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/string.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/param_change.h"
#include "model/runtime/events/property.h"
#include "model/runtime/primitive/param_value_array.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "support/mouse.h"
#include "support/qt_app.h"
#include "views/kv_view_classes.h"
#include "views/kv_view_manager.h"

// An entity of the engine that only notes what it is told.
class FakeModule : public quarlo_base::Class<FakeModule, quarlo_base::Entity> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("fakm"), "FakeModule", "FakeModule"};
  void handleEvent(quarlo_base::Event* event) override {
    using quarlo_event::StandardCommand;  // an order that undo can take back comes in another one
    // A command of type kProxyEdit carries the real event as its value. The inner event is noted
    // in its place, so a test finds the same event type whether or not the order could be undone.
    const auto* proxy = event->getEventType() == quarlo_event::kProxyEdit ? as<StandardCommand>(event) : nullptr;
    told.emplace_back(proxy ? as<quarlo_base::Event>(proxy->getValue()) : event);
  }
  // The references keep the events alive after the pass that brought them. They belong to the
  // engine, so the fixture's destructor clears this list inside inEngine().
  std::vector<quarlo_base::Ref<quarlo_base::Event>> told;

  // The pointers are borrowed from `told`, in the order of arrival, and hold only until that list
  // is cleared. T has to be the class that belongs to the type number.
  template <class T>
  std::vector<T*> all(unsigned type) const {
    std::vector<T*> found;
    for (const auto& event : told)
      if (event->getEventType() == type) found.push_back(as<T>(event.get()));
    return found;
  }
};

// The library's module types get their descriptions.
inline void describeLibrary() {
  // A static's initializer runs once in a program, so later calls cost nothing. The locals go in
  // reverse order: first the scope, then the domain, and last the memory that the domain lives on.
  static const bool known = [] {
    quarlo_base::MemoryManager memory;
    quarlo_base::Domain domain(memory, quarlo_base::kDispatcherDomain);
    domain.setLogLevel(quarlo_base::kLogError);
    const quarlo_base::DomainScope scope(domain);
    quarlo_model::ModuleLibrary().readLibrary(&memory, {}, false);
    return true;
  }();
  EXPECT_TRUE(known);
}

// A panel in a window, its module played by the test: a user interface and an engine on one thread.
class EditorFixture : public ui::QtTest {
 protected:
  using entityId = quarlo_primitive::entityId;
  using ParamValue = quarlo_primitive::ParamValue;

  EditorFixture() {
    // Class registration, log level and port icons are global to the program, so only the first
    // fixture sets them up.
    static const bool once = [] {
      addKVViewClasses();
      ViewLog::setLogLevel(5);
      KVViewManager::instance().makePortIcons();
      return true;
    }();
    EXPECT_TRUE(once);
    uiDomain.connectAsPrimaryToDomain(&engine, false, false);
    uiDomain.setLogLevel(quarlo_base::kLogError);
    inEngine([&] {
      module = FakeModule::make(engine.getMemoryManager());
      module->init(0, quarlo_primitive::kModuleEntity);
    });
    main = ui::make<KCMainCtlr>(uiDomain);
    stack = ui::make<KCStackCtlr>("Stack 1", kStack, main.get());
  }
  // The views go first, then the module with the events it noted. settle() comes after both and
  // before the disconnection, so that whatever these releases posted can still cross.
  ~EditorFixture() override {
    window = nullptr;
    stack = nullptr;
    main = nullptr;
    inEngine([&] {
      module->told.clear();
      module->removeFromDomain();
      module = nullptr;
    });
    settle();
    uiDomain.disconnectAsPrimaryFromDomain(&engine);
  }

  void inEngine(const std::function<void()>& call) {
    const quarlo_base::DomainScope scope(engine);
    call();
  }
  void settle() {
    // One round takes a message from the panel to the engine and brings the answer back. An answer
    // that causes a new message needs another round; three rounds cover such a chain, and the last
    // finishPass() closes what the third one handled.
    for (int i = 0; i < 3; ++i) {
      uiDomain.finishPass();
      inEngine([&] {
        engine.handleAllEvents();
        engine.finishPass();
      });
      uiDomain.handleAllEvents();
    }
    uiDomain.finishPass();
  }

  // The engine's news that the module stands in the stack.
  void addModule(const std::string& refString, const std::string& name, bool minimized = false) {
    const quarlo_model::ModuleMeta* meta = quarlo_model::lookupModuleMetaByRef(refString);
    // A failed ASSERT leaves only this function: the calling test goes on, and `editor` stays as
    // it was.
    ASSERT_TRUE(meta) << refString;
    inEngine([&] {
      using namespace quarlo_event;
      auto* mm = engine.getMemoryManager();
      const auto text = [&](std::string_view s) { return quarlo_base::String::newFromCString(mm, s); };
      ArrayList* details = ArrayList::newArray(mm, 5);
      details->add(text(meta->interfaceBuilderFilename->view()));
      details->add(text(meta->controllerClassName->view()));
      details->add(text(refString));
      details->add(quarlo_base::Integer::newInteger(mm, -1));
      details->add(quarlo_base::Integer::newInteger(mm, minimized));
      auto* added = ModelEditedMessage::newMsg(mm, kModuleAdded, 0, kStack, uiDomain.getEntityId(),
                                               module->getEntityId(), text(name), details);
      added->setItemTitle(text(meta->moduleTitle->view()));
      engine.sendMessage(added);
      engine.finishPass();
    });
    // The stack makes its controller when the message arrives, so the lookup below would find
    // nothing without this.
    settle();
    editor = stack->getModuleCtlrForModId(module->getEntityId().id);
    ASSERT_TRUE(editor) << refString;
  }
  struct Change {
    int id, index;
    ParamValue value;
    int64_t refNum = 0;
  };
  void report(const std::vector<Change>& changes) {  // as the module tells of its parameters
    inEngine([&] {
      auto* batch = quarlo_model::ParamValueArray::newArray(engine.getMemoryManager());
      // The batch is flat, four values to a change: id, index, value, refNum. {7, 0, v} becomes 7,
      // 0, v, 0, and two changes make eight entries. refNum is cut to 32 bits here.
      for (const Change& change : changes)
        for (const ParamValue value :
             {ParamValue(change.id), ParamValue(change.index), change.value, ParamValue(int32_t(change.refNum))})
          batch->add(value);
      engine.sendMessage(quarlo_event::PropertyChangedMessage::newMsg(engine.getMemoryManager(), module->getEntityId(),
                                                                      uiDomain.getEntityId(), 1001, nullptr, batch));
      engine.finishPass();
    });
    settle();
  }
  void show() {  // the stack, in a window that is on no screen
    window = std::make_unique<ui::TestWindow>(stack->stackBox());
    stack->animate(-1);
  }
  // To be looked at; only where the environment names a folder for it.
  void savePicture(const std::string& name) { savePicture(name, stack->stackBox()); }
  void savePicture(const std::string& name, const ui::Ref<ui::View>& view) {
    if (pictures().empty()) return;
    const auto picture =
        ui::Image::draw(view->frame().size(), [&](ui::Canvas& canvas) { view->draw(canvas, view->bounds()); });
    picture->save(pictures() + "/" + name + ".png");
  }
  // The list covers the whole test so far, not just the time since the last call, as nothing
  // clears `told` before the end.
  std::vector<quarlo_event::ParamChangeCommand*> sets() {
    settle();
    return module->all<quarlo_event::ParamChangeCommand>(quarlo_event::kSetParam);
  }

  static constexpr entityId kStack{quarlo_base::kEngineDomain, 0, quarlo_primitive::kStackEntity, 1};
  // Members are destroyed from the last to the first, so each memory manager has to stand before
  // its domain, and the domains before the scope and references that use them.
  quarlo_base::MemoryManager uiMemory, engineMemory;
  quarlo_base::Domain uiDomain{uiMemory, quarlo_base::kUiDomain}, engine{engineMemory, quarlo_base::kEngineDomain};
  quarlo_base::DomainScope scope{uiDomain};
  quarlo_base::Ref<FakeModule> module;
  ui::Ref<KCMainCtlr> main;
  ui::Ref<KCStackCtlr> stack;
  ui::Ref<KCModuleCtlr> editor;
  std::unique_ptr<ui::TestWindow> window;
};

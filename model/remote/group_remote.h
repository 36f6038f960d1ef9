#pragma once
#include "model/rack/document/group.h"
#include "model/rack/module/page_remote.h"

// For a manager that keeps a tree of its own: the project's stacks, their modules, the modules' pages, and where it is
// in each. The nodes hold nothing of the model.
namespace quarlo_model {

class ModuleRemote : public Class<ModuleRemote, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("modr"), "ModuleRemote", "ModuleRemote"};
  static ModuleRemote* newModuleRemote(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override { f.own(pageRemotes_); }
  Object* clone() override { return nullptr; }

  size_t numPageRemotes() const { return pageRemotes_->size(); }
  PageRemote* getPageRemote(size_t index) const { return pageRemotes_->get<PageRemote>(index); }  // null: past the end
  void addPageRemote(PageRemote* page) { pageRemotes_->add(page); }
  void clearPageRemotes() { pageRemotes_->clear(); }

  Module* module = nullptr;
  quarlo_base::entityId moduleEid;
  unsigned currPageIndex = 0;

 protected:
  void initSelf() override { pageRemotes_ = ArrayList::newArray(mm(), 16); }

 private:
  Ref<ArrayList> pageRemotes_;
};

class GroupRemote : public Class<GroupRemote, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("grpr"), "GroupRemote", "GroupRemote"};
  static GroupRemote* newGroupRemote(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override { f.own(moduleRemotes_); }
  Object* clone() override { return nullptr; }

  size_t numModuleRemotes() const { return moduleRemotes_->size(); }
  ModuleRemote* getModuleRemote(size_t index) const { return moduleRemotes_->get<ModuleRemote>(index); }
  void addModuleRemote(ModuleRemote* module) { moduleRemotes_->add(module); }
  void clearModuleRemotes() { moduleRemotes_->clear(); }

  Group* group = nullptr;
  quarlo_base::entityId groupEid;
  unsigned currModuleIndex = 0;

 protected:
  void initSelf() override { moduleRemotes_ = ArrayList::newArray(mm(), 16); }

 private:
  Ref<ArrayList> moduleRemotes_;
};

}  // namespace quarlo_model

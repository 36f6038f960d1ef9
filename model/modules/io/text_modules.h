/*
 * Two modules that take a place in a stack without parameters, ports or a render of their own.
 * CommentMod stores one text, which is read and written as a property; StackInfoMod has only its
 * declaration.
 */
#pragma once
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// A text for whoever opens the stack.
class CommentMod final : public ModuleType<CommentMod> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cmnt"), "CommentMod", "CommentMod"}, "Commentary", "Qz05_CommentMod"};
  static constexpr auto kParams = kNoParams;
  static constexpr std::span<const PortDecl> kPorts{};
  static constexpr unsigned kPropText = kPropItemName;

  String* getText() const { return text_; }  // null: none
  // Keeps a new string and not the one given, so the caller's object is never shared. Null removes
  // the text.
  void setText(const String* text) { text_ = text ? String::newFromCString(mm(), text->view()) : nullptr; }

  void fields(Fields& f) override {
    ModuleType::fields(f);
    f.segment();
    f.ref(text_);
  }
  void subObjects(Fields& f) override {
    ModuleType::subObjects(f);
    f.ref(text_);
  }
  void copyFrom(Object* source) override {
    ModuleType::copyFrom(source);
    // Going through setText gives this module its own copy, or none if the source has none.
    setText(as<CommentMod>(source)->text_);
  }
  Object* getProperty(unsigned id, int index, Object* arg) override {
    if (id != kPropText) return ModuleType::getProperty(id, index, arg);
    // The caller gets a clone, so changing it does not change the comment.
    return cloneOf(text_);
  }
  void setProperty(unsigned id, int index, Object* value, Object* arg) override {
    // The cast makes null of anything but a String, so such a value clears the text.
    id == kPropText ? setText(dynamic_cast<String*>(value)) : ModuleType::setProperty(id, index, value, arg);
  }

 private:
  Ref<String> text_;
};

// A place among the modules for the panel that shows the stack's name, author and description.
class StackInfoMod final : public ModuleType<StackInfoMod> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("skim"), "StackInfoMod", "StackInfoMod"}, "Stack Info", "Qz05_StackInfoMod"};
  static constexpr auto kParams = kNoParams;
  static constexpr std::span<const PortDecl> kPorts{};
};

}  // namespace quarlo_module

#pragma once
#include "oc_ctl/base/kc_controller.h"
#include "platform/ui/interface_file.h"

// What the library's browser says of the selected file, under its trees. Nothing of the file before stays.
class KCFilePreviewCtlr : public KCController {
 public:
  void init() override;
  ui::Ref<ui::View> bodyView() const override { return file_.find("bodyView"); }
  const std::string& path() const { return path_; }
  void setPath(std::string path) { path_ = std::move(path); }
  virtual void update() = 0;
  void viewChangedIntValue(int tag, int value) override;

 protected:
  KCFilePreviewCtlr(const char* fileName, KCController* parent);
  void show(const char* outlet, std::string text);

  std::string path_;
  ui::InterfaceFile file_;
};

// Of what is no file
class KCBasicPreviewCtlr final : public KCFilePreviewCtlr {
 public:
  explicit KCBasicPreviewCtlr(KCController* parent) : KCFilePreviewCtlr("BasicPreviewProto", parent) {}
  void update() override;
};

// It plays through the engine, goes on playing with the next file, and ends when nobody sees its button any more.
// "Play" stays lit after a sound's end, for the next file.
class KCPreviewAudioCtlr final : public KCFilePreviewCtlr {
 public:
  explicit KCPreviewAudioCtlr(KCController* parent) : KCFilePreviewCtlr("PreviewAudioProto", parent) {}
  ~KCPreviewAudioCtlr() override;
  void init() override;
  void update() override;
  void viewChangedIntValue(int tag, int value) override;
  void animate(int blinkPhase) override;

 private:
  void showFacts();
  void tellEngine(unsigned eventType, quarlo_base::Object* value = nullptr);
  bool plays_ = false;
};

class KCPreviewStackCtlr final : public KCFilePreviewCtlr {
 public:
  explicit KCPreviewStackCtlr(KCController* parent) : KCFilePreviewCtlr("PreviewStackProto", parent) {}
  void update() override;
};

class KCPreviewModuleCtlr final : public KCFilePreviewCtlr {
 public:
  explicit KCPreviewModuleCtlr(KCController* parent) : KCFilePreviewCtlr("PreviewModuleProto", parent) {}
  void update() override;
};

// Of any other file, or a folder
class KCPreviewFileCtlr final : public KCFilePreviewCtlr {
 public:
  explicit KCPreviewFileCtlr(KCController* parent) : KCFilePreviewCtlr("PreviewFileProto", parent) {}
  void update() override;
};

// What a module file says of its module; none: it holds none.
struct StoredModule {
  std::string refString, comment;
};
std::optional<StoredModule> lookIntoModuleFile(quarlo_base::MemoryManager*, const std::string& path);

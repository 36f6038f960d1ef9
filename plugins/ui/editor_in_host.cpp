// Between the host's threads and the windows' thread, where all of an editor lives.
#include <atomic>
#include <clocale>
#include <cmath>
#include <set>

#include "platform/ui/app.h"
#include "platform/ui/guest.h"
#include "platform/ui/timer.h"
#include "plugins/core/plugin_editor.h"
#include "plugins/ui/kc_plugin_ctlr.h"
#include "views/kv_view_classes.h"
#include "views/kv_view_manager.h"

namespace quarlo_plugin {
namespace {

// What the code of the windows counts on: its own domain, and numbers with a point whatever the host's language.
class EditorSurroundings {
 public:
  explicit EditorSurroundings(quarlo_base::Domain& ui) : scope_(ui), hostLocale_(uselocale(plainLocale())) {}
  ~EditorSurroundings() { uselocale(hostLocale_); }

 private:
  static locale_t plainLocale() {
    static const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return locale;
  }
  const quarlo_base::DomainScope scope_;
  const locale_t hostLocale_;
};

// It outlives the host's handle where the host closes it from inside one of its dialogs, and its instance with it.
class OpenEditor : public std::enable_shared_from_this<OpenEditor> {
 public:
  OpenEditor(PluginInstance& instance, EditorSite site)
      : instance_(instance.shared_from_this()),
        site_(std::move(site)),
        size_(site_.size),
        tenant_(std::make_shared<ui::Tenant>(
            [&ui = instance.getUiDomain()] { return std::make_shared<EditorSurroundings>(ui); })) {}

  // The host's thread
  bool open();
  void close();
  void askHostForWantedSize();
  EditorSize size() const { return size_; }
  KCPluginCtlr* controller() const { return controller_.get(); }

 private:
  static constexpr EditorSize kNoSize{0, 0};

  void createController();
  void destroyController();
  void wantSize(ui::Size);
  EditorSize inPixels(ui::Size size) const {
    return {int(std::lround(size.w * scale_)), int(std::lround(size.h * scale_))};
  }

  static inline std::set<const PluginInstance*> shown_;  // a domain serves one editor at a time

  std::shared_ptr<PluginInstance> instance_;
  const EditorSite site_;
  std::atomic<EditorSize> size_, wanted_{kNoSize};
  double scale_ = 1;
  const std::shared_ptr<ui::Tenant> tenant_;
  ui::Ref<KCPluginCtlr> controller_;
  std::unique_ptr<ui::Timer> hostIsNotIdle_;
};

bool OpenEditor::open() {
  if (!ui::Guest::start()) return false;
  ui::Guest::call([this] {
    if (shown_.insert(instance_.get()).second) createController();
  });
  return controller_ != nullptr;
}

void OpenEditor::createController() {
  const std::vector<UserMessage> untold = instance_->editorWillOpen();
  const ui::TenantScope scope(tenant_);
  static std::once_flag once;
  std::call_once(once, [] {
    addKVViewClasses();
    KVViewManager::instance().makePortIcons();
  });
  scale_ = ui::App::screenScale();
  const double said = site_.size == EditorSize() ? 1 : scale_;  // any other size is one that we have told the host
  const ui::Size size{std::round(site_.size.width / said), std::round(site_.size.height / said)};
  const auto window = ui::Window::inside(site_.parentWindow, size);
  if (instance_->getBuild().kind == PluginBuild::kVst)
    controller_ = ui::make<KCVstPluginCtlr>(*instance_, window);
  else
    controller_ = ui::make<KCKaleidorumPluginCtlr>(*instance_, window);
  controller_->askHostForSize = [this](ui::Size wanted) { wantSize(wanted); };
  controller_->sizeChanged = [this](ui::Size now) { size_ = inPixels(now); };
  controller_->bootstrap(untold);
  if (inPixels(size) != site_.size) wantSize(size);  // the host knew nothing of the screen's scale
}

void OpenEditor::close() {
  ui::Guest::call([this] {
    const ui::TenantScope scope(tenant_);
    hostIsNotIdle_ = nullptr;
    controller_->leaveHost();
  });
  ui::Guest::evict(tenant_, [self = shared_from_this()] { self->destroyController(); });
}

void OpenEditor::destroyController() {
  {
    const ui::TenantScope scope(tenant_);
    controller_->shutdown();
    controller_ = nullptr;
    tenant_->leave();
    instance_->getUiDomain().finishPass();
  }
  instance_->editorDidClose();
  shown_.erase(instance_.get());
  instance_ = nullptr;  // before the host goes on: the instance ends on the host's thread, if it can
}

// Hosts like to be asked on their own thread, when they have time. Those that never say so are asked from ours.
void OpenEditor::wantSize(ui::Size size) {
  constexpr double kPatienceSeconds = 0.15;
  wanted_ = inPixels(size);
  hostIsNotIdle_ = std::make_unique<ui::Timer>(kPatienceSeconds, false, [this] { askHostForWantedSize(); });
}

void OpenEditor::askHostForWantedSize() {
  const EditorSize wanted = wanted_.exchange(kNoSize);
  if (wanted == kNoSize) return;
  const auto self = shared_from_this();
  const EditorSize before = size_.exchange(wanted);  // some ask back before they answer
  if (!site_.resize(wanted)) {
    size_ = before;
    return;
  }
  ui::Guest::post([self, wanted] {
    if (!self->controller_) return;
    const ui::TenantScope scope(self->tenant_);
    self->controller_->window().setSize(
        {std::round(wanted.width / self->scale_), std::round(wanted.height / self->scale_)});
  });
}

class EditorInHost final : public PluginEditor {
 public:
  explicit EditorInHost(std::shared_ptr<OpenEditor> editor) : editor_(std::move(editor)) {}
  ~EditorInHost() override { editor_->close(); }
  EditorSize size() const override { return editor_->size(); }
  void idle() override { editor_->askHostForWantedSize(); }
  void* controller() override { return editor_->controller(); }

 private:
  const std::shared_ptr<OpenEditor> editor_;
};

}  // namespace

std::unique_ptr<PluginEditor> openEditor(PluginInstance& instance, EditorSite site) {
  const auto editor = std::make_shared<OpenEditor>(instance, std::move(site));
  return editor->open() ? std::make_unique<EditorInHost>(editor) : nullptr;
}

}  // namespace quarlo_plugin

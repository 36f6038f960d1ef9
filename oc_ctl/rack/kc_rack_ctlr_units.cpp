// The dispatcher's questions about the buses of a new hosted unit. The answer is the same command, sent again.
#include "model/rack/device/audio_unit_meta.h"
#include "model/rack/device/module_io_config.h"
#include "model/runtime/events/model_edit.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/rack/kc_configure_io_ctlr.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "platform/ui/app.h"

namespace {
// A null entry or one of another type counts as having no choice. One input bus with two output
// buses gives true, one each way gives false.
bool hasSeveralBuses(const quarlo_base::Object* layout) {
  const auto* config = dynamic_cast<const quarlo_model::ModuleIoConfig*>(layout);
  return config && (config->numAudioInputBusses() > 1 || config->numAudioOutputBusses() > 1);
}
}  // namespace

void KCRackCtlr::answerIoQuestion(quarlo_event::ModelEditCommand* command) {
  using namespace quarlo_model;
  if (command->getFlags() & kMecIoConfigList) {
    // The dialog is modal, so it waits until the current event has been handled. The reference
    // keeps the command until then, and the weak pointer drops the question if the rack has gone.
    ui::App::later([self = weak_from_this(), this, command = Ref(command)] {
      if (const auto alive = self.lock()) chooseIoConfigForCommand(command);
    });
  } else if (const auto* unit = dynamic_cast<AudioUnitMeta*>(command->getArg3())) {
    // All are offered, unless there is one bus each way at most: then the module keeps its stereo ports.
    ArrayList* all = unit->ioConfigList;
    const bool matters = all && std::any_of(all->begin(), all->end(), hasSeveralBuses);
    sendIoAnswer(command, kMecIoConfigsLoaded, matters ? all->clone() : ArrayList::newArray(mm()));
  }
}

void KCRackCtlr::chooseIoConfigForCommand(quarlo_event::ModelEditCommand* command) {
  using namespace quarlo_model;
  const auto* configs = dynamic_cast<ArrayList*>(command->getArg3());
  if (!configs) return;
  const auto menu = std::make_shared<KVMenu>();
  // Each item carries its index in the list, not its place in the menu: if entry 1 is skipped, the
  // next item still has value 2, and the lookup below stays right.
  for (size_t i = 0; i < configs->size(); ++i)
    if (const auto* config = configs->get<ModuleIoConfig>(i)) menu->addItemWithTitle(textOf(config->desc), int(i));
  if (!configureIoCtlr_) configureIoCtlr_ = std::make_unique<KCConfigureIoCtlr>();
  configureIoCtlr_->setIoMenu(menu);
  Object* chosen = configureIoCtlr_->runModal() ? configs->get(size_t(configureIoCtlr_->ioMenuValue())) : nullptr;
  // A cancelled dialog sends nothing.
  if (chosen) sendIoAnswer(command, kMecIoConfigChosen, chosen->clone());
}

void KCRackCtlr::sendIoAnswer(quarlo_event::ModelEditCommand* command, unsigned flag, quarlo_base::Object* answer) {
  // Of the old flags only kMecNoAutoConnect survives. The question's own flag must go, or the
  // answer would still read as a question.
  command->setFlags((command->getFlags() & quarlo_event::kMecNoAutoConnect) | flag);
  // This replaces the unit or list that came with the question, so callers build the answer first.
  command->setArg3(answer);
  command->setSourceEid(eid());
  command->setTargetEid(mainCtlr()->dispatcherEid());
  sendCommand(command);
}

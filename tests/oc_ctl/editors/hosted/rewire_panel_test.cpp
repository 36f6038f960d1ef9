/*
 * Drives a hosted device's panel by sending its controller module-error property messages, then
 * reads the labels back. Messages go out on the engine side, so the labels are read only after
 * settling.
 */
#include "model/modules/hosted/rewire_module.h"
#include "support/editor_fixture.h"
#include "views/kv_label.h"

using quarlo_module::ReWireModule;
using ReWirePanel = EditorFixture;

TEST_F(ReWirePanel, NamesItsDeviceAndTellsWhetherItIsThere) {
  // The 6 given here comes back as "Stereo Outputs: 3" when there is no error, two channels to a
  // stereo output.
  inEngine([&] { ReWireModule::newModule(&engineMemory, "Drums", 6)->removeFromDomain(); });
  addModule("RW_Drums", "Drums");
  show();
  const auto statusWith = [&](int error) {
    inEngine([&] {
      engine.sendMessage(quarlo_event::PropertyChangedMessage::newMsg(
          &engineMemory, module->getEntityId(), editor->eid(), quarlo_model::kPropModuleError, nullptr,
          quarlo_base::Integer::newInteger(&engineMemory, error)));
    });
    settle();
    return editor->out<KVLabel>("statusLbl").stringValue();
  };
  EXPECT_EQ(editor->out<KVLabel>("deviceLbl").stringValue(), "ReWire : Drums");
  EXPECT_EQ(statusWith(ReWireModule::kNoError), "Stereo Outputs: 3");
  savePicture("ReWireModule", editor->panel());
  EXPECT_EQ(statusWith(ReWireModule::kDeviceIsMissing), "Device Not Available");
}

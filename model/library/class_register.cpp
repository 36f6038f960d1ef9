/*
 * Holds the table of classes that can be streamed and registers it together with the module
 * classes. Control goes from registerClasses() to the table, which is built on first use, and on
 * to the registry in quarlo_base; the module classes follow by a call of their own. The many
 * includes are needed because each line of the table calls newMeta() on a class that must be fully
 * declared.
 */
#include "model/library/class_register.h"

#include "model/engine/midi_schedule_command.h"
#include "model/library/module_library.h"
#include "model/media/files/file_header.h"
#include "model/media/files/stack_info.h"
#include "model/media/groove_mapper.h"
#include "model/media/media_buffer.h"
#include "model/media/midi/midi_edit_clip.h"
#include "model/media/osc/ip_port_addr.h"
#include "model/media/recordings/wave_table.h"
#include "model/media/recordings/waveform_segment.h"
#include "model/modules/samplers/live/sampler_records.h"
#include "model/modules/hosted/au_preset_message.h"
#include "model/modules/hosted/panel/panel_spec.h"
#include "model/modules/sequencers/phrase/seq_data.h"
#include "model/modules/sequencers/seq_meta.h"
#include "model/modules/video/image_unit_meta.h"
#include "model/rack/binding/port_menu_item.h"
#include "model/rack/composite/composite_mod.h"
#include "model/rack/device/au_preset_meta.h"
#include "model/rack/device/audio_device_info_for_rewire.h"
#include "model/rack/device/audio_unit_meta.h"
#include "model/rack/device/midi_endpoint.h"
#include "model/rack/device/module_io_config.h"
#include "model/rack/device/patchbay_spec.h"
#include "model/rack/document/rta_event_track.h"
#include "model/rack/document/session.h"
#include "model/rack/document/track_edit_events.h"
#include "model/rack/libraries/chord_library.h"
#include "model/rack/libraries/generator_library.h"
#include "model/rack/libraries/tagged_map.h"
#include "model/rack/module/bus_port_meta.h"
#include "model/rack/module/module_wrapper.h"
#include "model/rack/module/param_detail.h"
#include "model/rack/module/preset.h"
#include "model/remote/foot_ctlr_spec.h"
#include "model/remote/generic_ctlr_spec.h"
#include "model/remote/grid/grid_controller_spec.h"
#include "model/remote/knob_controller_spec.h"
#include "model/remote/mixer_ctlr_spec.h"
#include "model/remote/osc_ctlr_spec.h"
#include "model/remote/perf_ctlr_spec.h"
#include "model/remote/remote_param_command.h"
#include "model/remote/remote_status.h"
#include "model/remote/transport_ctlr_spec.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/event_subscription.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/base/notifications.h"
#include "model/runtime/base/random_number.h"
#include "model/runtime/base/stack.h"
#include "model/runtime/base/string.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/osc_event.h"
#include "model/runtime/events/preset.h"
#include "model/runtime/events/record_command.h"
#include "model/runtime/events/subscribe.h"
#include "model/runtime/primitive/boxes.h"
#include "model/runtime/primitive/param_value_array.h"
#include "model/runtime/primitive/param_value_groups.h"
#include "model/runtime/user_prefs.h"

namespace quarlo_model {

// Meant to run before objects are read from streams, for instance before AudioUnitInfo reads its
// cache, whose header, map and unit entries are of classes in this table. It keeps no record of
// having run, so each call passes both sets on again.
void registerClasses(bool plugin) {
  // The span is handed over without a copy here. That holds up even if the receiver keeps it,
  // since the table behind it lives until the program ends.
  quarlo_base::addObjectMetas(streamableClasses());
  // Only this step depends on where the code runs: the flag is passed on for the module classes,
  // while the table above is the same for plugin and application.
  registerModuleClasses(plugin);
}

// To make a class known, include its header and add a line with its newMeta(); the length needs no
// care, as the span takes it from the array. The two using directives let classes of three
// namespaces stand here without a prefix. If quarlo_model declares a class with the same name as
// one in the other two, its own is taken without a warning. If only the other two share a name,
// the line does not compile. The group labels are for the reader; the code does not use them.
std::span<const quarlo_base::ObjectMeta> streamableClasses() {
  using namespace quarlo_base;
  using namespace quarlo_event;
  // One line a class, by namespace and then by name.
  static const ObjectMeta classes[] = {
      // base
      ArrayList::newMeta(),
      Color::newMeta(),
      Command::newMeta(),
      Entity::newMeta(),
      EntityRef::newMeta(),
      Event::newMeta(),
      EventSubscription::newMeta(),
      Float::newMeta(),
      GridControllerSpec::newMeta(),
      HashMap::newMeta(),
      Integer::newMeta(),
      Long::newMeta(),
      Lpad2ControllerSpec::newMeta(),
      LpadMini3ControllerSpec::newMeta(),
      LpadPro3ControllerSpec::newMeta(),
      LpadProControllerSpec::newMeta(),
      LpadXControllerSpec::newMeta(),
      Message::newMeta(),
      OhmControllerSpec::newMeta(),
      ParamValueRef::newMeta(),
      PortRefObject::newMeta(),
      PushControllerSpec::newMeta(),
      RandomNumber::newMeta(),
      Stack::newMeta(),
      String::newMeta(),
      StringBuffer::newMeta(),
      // model
      // controllers
      AudioClip::newMeta(),
      AudioDeviceInfo::newMeta(),
      AudioDeviceInfoForReWire::newMeta(),
      AudioUnitMeta::newMeta(),
      AuPresetMessage::newMeta(),
      AuPresetMeta::newMeta(),
      BusPortMeta::newMeta(),
      Chord::newMeta(),
      ChordFamily::newMeta(),
      Clip::newMeta(),
      ClipStep::newMeta(),
      CompModMeta::newMeta(),
      CompParamMapping::newMeta(),
      ControllerSpec::newMeta(),
      ControlSpec::newMeta(),
      CcMeta::newMeta(),
      EventMeta::newMeta(),
      EvoTrans::newMeta(),
      DataTable::newMeta(),
      FileHeader::newMeta(),
      GeneratorAlg::newMeta(),
      GeneratorLib::newMeta(),
      BufferInfo::newMeta(),
      GenericCtlrSpec::newMeta(),
      GrooveMapper::newMeta(),
      Group::newMeta(),
      ImageUnitMeta::newMeta(),
      IpPortAddr::newMeta(),
      ItemInfo::newMeta(),
      KnobControllerSpec::newMeta(),
      Library::newMeta(),
      MediaBuffer::newMeta(),
      MidiClip::newMeta(),
      MidiEditClip::newMeta(),
      MidiEndpoint::newMeta(),
      MidiEventMeta::newMeta(),
      MidiOutputEndpoint::newMeta(),
      MixerCtlrSpec::newMeta(),
      ModuleIoConfig::newMeta(),
      ModuleMeta::newMeta(),
      ModuleWrapper::newMeta(),
      OscCtlrSpec::newMeta(),
      OscEventMeta::newMeta(),
      PanelSpec::newMeta(),
      ParamDetail::newMeta(),
      ParamMeta::newMeta(),
      ParamValueArray::newMeta(),
      ParamValuePair::newMeta(),
      ParamValueTriple::newMeta(),
      PatchbaySpec::newMeta(),
      PerfCtlrSpec::newMeta(),
      PortMenuItem::newMeta(),
      PortMeta::newMeta(),
      PortSpec::newMeta(),
      Preset::newMeta(),
      PresetDetail::newMeta(),
      RemoteParamCommand::newMeta(),
      RemoteStatus::newMeta(),
      RtaEventTrack::newMeta(),
      SeqData::newMeta(),
      SeqEvent::newMeta(),
      SeqMeta::newMeta(),
      Session::newMeta(),
      StackInfo::newMeta(),
      StepData::newMeta(),
      SubModMeta::newMeta(),
      TaggedMap::newMeta(),
      Timeline::newMeta(),
      TimelineEvent::newMeta(),
      TransportCtlrSpec::newMeta(),
      UserPrefs::newMeta(),
      VelmoraFootCtlrSpec::newMeta(),
      Waveform::newMeta(),
      WaveformSegment::newMeta(),
      WaveSeries::newMeta(),
      WaveTable::newMeta(),
      ZoneInfo::newMeta(),
      // events
      ClockMessage::newMeta(),
      EventSubscribeCommand::newMeta(),
      MidiEvent::newMeta(),
      MidiMessage::newMeta(),
      MidiScheduleCommand::newMeta(),
      MidiSeqEvent::newMeta(),
      MidiTlEvent::newMeta(),
      ModelEditCommand::newMeta(),
      ModelEditedMessage::newMeta(),
      OfflineCommand::newMeta(),
      OscEvent::newMeta(),
      ParamChangeCommand::newMeta(),
      ParamChangedMessage::newMeta(),
      ParamSubscribeCommand::newMeta(),
      PresetCommand::newMeta(),
      PresetMessage::newMeta(),
      PresetTlEvent::newMeta(),
      PropertyChangedMessage::newMeta(),
      PropertyCommand::newMeta(),
      PropertySubscribeCommand::newMeta(),
      RecordCommand::newMeta(),
      StandardCommand::newMeta(),
      StandardMessage::newMeta(),
      TrackEditCommand::newMeta(),
      TrackEditedMessage::newMeta(),
  };
  // The array turns into a span of all its entries. It must stay static: a local array would be
  // gone on return and leave the span pointing at nothing. Being static, it is also filled just
  // once, at the first call, and the language makes other threads wait until that is done. Later
  // calls give the same entries at the same addresses.
  return classes;
}

}  // namespace quarlo_model

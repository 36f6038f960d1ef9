#pragma once
#include "model/modules/samplers/live/list_edit.h"
#include "model/modules/samplers/live/sampler_params.h"
#include "model/modules/samplers/live/sampler_records.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// The live sampler and looper. It has buffers, which are read from files or recorded from its inputs, and zones, each
// of which plays a stretch of one buffer over a range of keys. A zone that is locked to its buffer's record tap plays
// what lies under the record head: that is a loop.
//
// Both lists have no gaps. All that takes time or memory is asked of the dispatcher, and works once the answer is here.
// Its .cpp files go by topic: multi_sampler (life, events, rendering), _params, _properties, _looper, _lists, _files,
// _slices and _grid.
class MultiSampler : public ModuleType<MultiSampler>, public SamplerIds {
 public:
  static constexpr ModuleDecl kClass{{typeCode("lvsp"), "MultiSampler", "MultiSampler"}, "Velmora", "Qz05_LiveSampler"};
  static constexpr auto kParams =
      extend(extend(extend(extend(StandardModule::kParams, SamplerTables::kOfModule), SamplerTables::kOfCurrentItems),
                    SamplerTables::kOfPorts),
             SamplerTables::kOfRecords);
  static constexpr auto kPorts = [] {
    std::array<PortDecl, 1 + 2 * kAudioPorts> ports{};
    for (unsigned n = 0; n < kAudioPorts; ++n) {
      const ParamDecl &in = SamplerTables::kOfPorts[1 + n], &out = SamplerTables::kOfPorts[1 + kAudioPorts + n];
      ports[n] = {in.name, kAudioPort, kInputPort, n, in.id, 2};
      ports[kAudioPorts + 1 + n] = {out.name, kAudioPort, kOutputPort, n, out.id, 2};
    }
    ports[kAudioPorts] = {"MIDI In", kMidiPort, kInputPort, 0, kMidiIn};
    return ports;
  }();
  static ModuleMeta* createModuleMeta();

  // Life --------------------------------------------------------------------------------------------------------------
  void fields(Fields&) override;
  void copyFrom(Object*) override;
  bool moduleIsStatic() const override { return true; }
  void preProdSetup(EngineContext*) override;
  void autoConnect() override;
  void initProductionData() override;
  void deInitProductionData() override;
  void reinitializeBuffers(EngineContext*) override;
  void loadPropertiesFromModule(StandardModule*) override;
  void manageAudioFilePaths(const ManagePath&) override;
  bool awaitsSamples() const override;
  void handleEvent(Event*) override;
  void render(RenderContext*) override;

  // Zones and buffers -------------------------------------------------------------------------------------------------
  unsigned numZones() const { return unsigned(zones_->size()); }
  unsigned numBuffers() const { return unsigned(buffers_->size()); }
  ZoneInfo* getZoneInfo(unsigned index) const { return as<ZoneInfo>(zones_->get(index)); }  // null: none
  BufferInfo* getBufferInfo(unsigned index) const { return as<BufferInfo>(buffers_->get(index)); }

  // What controllers work on. Negative: none.
  int currentZone() const { return currZone_; }
  int currentBuffer() const { return currBuffer_; }
  void setCurrentZone(int zone);      // tells the windows and the controllers, as the next
  void setCurrentBuffer(int buffer);  // and makes its last zone the current one
  void clearLoopForCurrBuffer() { clearLoop(unsigned(currBuffer_)); }
  void toggleCurrZoneHalfSpeed();
  void checkFlipSliceZoneToFree(unsigned zone);  // it sounds as before, but slicing anew leaves it alone
  std::optional<float> calcLengthNeededForSemitone(unsigned zone, float note) const;  // in percent; none: no audio

  // Parameters and properties -----------------------------------------------------------------------------------------
  using StandardModule::setParamById;
  ParamValue getParamById(unsigned id, unsigned index = 0) const override;
  void setParamById(unsigned id, unsigned index, ParamValue, SetOptions) override;
  unsigned numParamItems(unsigned id) const override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void setAllParamsChanged() override;
  void notifyChangedParams() override;
  void olh_setIndexedParamChanged(ParamValueArray*, unsigned id) override;
  void olh_gatherOtherChangedParams(Domain*, ParamValueArray*) override;
  void olh_addAllPropertiesForUi(Domain*, entityId ui, ArrayList* messages) override;
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void setProperty(unsigned id, int index, Object* value, Object* arg) override;
  bool rtaSupported(unsigned) const override { return false; }

  // On a controller's pads.
  bool gr_SupportsGridRemote(GridSurface*) const override { return true; }
  void gr_UpdateFullGrid(GridSurface*, music::GridColors&) override;
  void gr_GetSceneColors(GridSurface*, music::GridColumn&) override;
  void gr_HandleGridButton(GridSurface*, music::GridPad, bool pressed, float velocity) override;
  bool gr_HandleSceneButton(GridSurface*, unsigned row, bool pressed) override;
  void gr_UpdateRemoteForParamChange(RemoteSurface*, const ParamChange&) override;
  void gr_UpdateRemoteForPropertyChange(RemoteSurface*, unsigned propertyId, Object* value) override;
  // Another layout for the lower half of the bounds page: the loop's length in equal parts of the zoom.
  void gr_UpdateFullGrid_LenModeSubDiv(GridSurface*, music::GridColors&);
  void gr_HandleGridButton_LenModeSubDiv1(GridSurface*, music::GridPad);

 protected:
  struct Payload {  // of a standard command or message
    explicit Payload(Event*);
    Object *arg = nullptr, *value = nullptr;
    entityId sender;
  };
  static unsigned indexIn(const Object* integer, unsigned otherwise = ~0u);

  void initSelf() override;
  virtual unsigned maxZones() const { return kMaxZones; }
  virtual const char* zoneNamePrefix() const { return "Z"; }

  bool hasRoomForZones(int more);  // else the user is told
  BufferInfo* setupNewBuffer();    // without audio; null: there are too many
  void addNewZone(int type, unsigned buffer, float start, float end);
  void deleteZone(unsigned zone, bool notify);
  void deleteBuffer(unsigned buffer);

 private:
  static constexpr unsigned kMostRecords = 128;  // of either kind, whatever a file says
  static constexpr float kNoLevel = -90;
  // Half of a buffer is always enough for the loop that a multiply overwrites, and a smaller share may not be.
  static constexpr int kMultiplyShare = 2;

  template <class Visit>
  void forEachZoneOf(unsigned buffer, Visit visit) {
    for (unsigned index = 0; index < numZones(); ++index)
      if (ZoneInfo& zone = *getZoneInfo(index); zone.buffer() == buffer) visit(index, zone);
  }
  SamplerRecord* recordFor(unsigned id, unsigned index) const;
  double sampleRateOf(const BufferInfo&) const;
  Integer* integer(unsigned value) const { return Integer::newInteger(mm(), int(value)); }
  String* text(std::string_view characters) const { return String::newFromCString(mm(), characters); }
  [[gnu::format(printf, 2, 3)]] String* formatted(const char* format, ...) const;
  ParamValueArray* numbers(std::initializer_list<ParamValue>) const;
  void askDispatcher(unsigned eventType, Object* arg, Object* value, std::optional<entityId> requester = {});
  void announce(unsigned propertyId, unsigned index, Object* value) {
    notifyProperty(propertyId, value, integer(index));
  }

  // Life, events, rendering.
  void takeRecordsOf(const ArrayList* zones, unsigned numZones, const ArrayList* buffers, unsigned numBuffers);
  void releaseRecords();
  bool handleTransportEvent(unsigned eventType);
  bool handleEditorCommand(Event*);
  bool handleDispatcherAnswer(Event*);
  void routeNote(const MidiEvent&, unsigned slot);
  void noteWillStart(unsigned zone, unsigned slot = 0);
  void renderZones(RenderContext*);
  void applyMasterGain(MediaBufferAudio&, unsigned frames);
  void fadeTowards(float openness, RenderContext*);
  void checkMeters();

  // Parameters.
  void showRecordParam(unsigned id, unsigned index, ParamValue);  // stored and told if it is new, but not acted on
  void toggleParam(unsigned id, unsigned index) { setParamById(id, index, int(!getIntParamById(id, index))); }
  void setZoneParamsChanged(unsigned zone);
  void setBufferParamsChanged(unsigned buffer);
  void moduleParamWasSet(unsigned id, ParamValue);
  void zoneParamWasSet(unsigned id, unsigned zone, ParamValue oldValue);
  void bufferParamWasSet(unsigned id, unsigned buffer, ParamValue oldValue);
  void zoneTypeWasSet(unsigned zone, int oldType);
  void coarseTuneWasSet(unsigned zone);
  void boundWasSet(unsigned id, unsigned zone);
  void lockWasSet(unsigned zone, bool wasLocked);
  bool isTapTakenFrom(unsigned zone) const;
  void toggleMuteOfBuffer(unsigned buffer);
  void setEnableFlag(SamplerRecord&, unsigned propertyId, unsigned index, unsigned flag, bool on);

  // Properties.
  std::optional<Object*> getBufferProperty(unsigned id, unsigned buffer);  // none: no such property or buffer
  String* newBufferLabel(const BufferInfo&) const;
  void updateBufferLabels(unsigned buffer);
  void updateBufferLengthLabel(unsigned buffer);  // also from a pass, while a save may be changing the files
  void notifyWaveformChanged(unsigned buffer, unsigned start, unsigned end);
  void refreshWaveform(unsigned buffer);
  void notifyPlaybackPositions(unsigned buffer);
  void announceNewRecords(unsigned oldZones, unsigned oldBuffers);

  // The looper.
  Looper& looperOf(BufferInfo&);
  void loadTape(BufferInfo&);
  music::RecordHead* headOf(unsigned buffer);  // with the buffer's settings; null: it has no audio
  void pressLoopButton(unsigned id, unsigned buffer, bool on);
  void prepForRecording(unsigned buffer, bool resetsSpeed);
  void requestMultiplyStop(unsigned buffer);
  void clearLoop(unsigned buffer);
  void loopUndo(unsigned buffer);
  void loopRedo(unsigned buffer);
  void renderRecordHead(unsigned buffer, RenderContext*);
  void followHead(unsigned buffer, bool startsZones = true);
  void startLoopZones(unsigned buffer);
  void joinSong(unsigned buffer, const RenderContext&);
  void setRate(BufferInfo&, double);  // its room stays, in frames
  void followLength(unsigned buffer);
  void followMultiply(unsigned buffer);
  void showLoopButtons(unsigned buffer);
  void resetZoneOnNewLoop(unsigned zone);

  // Lists, and the zones' voices.
  ZoneInfo* newZoneInfo(unsigned index) const;
  BufferInfo* newBufferInfo(unsigned index) const;
  unsigned setupNewZone(int type, unsigned buffer, float start, float end);
  void moveZone(unsigned from, int gap);
  void moveBuffer(unsigned from, int gap);
  void zonesWereEdited(music::ListEdit);
  void buffersWereEdited(music::ListEdit);
  void renumberAssignmentsOf(bool (*isOfList)(unsigned id), music::ListEdit);
  ZoneVoices* newVoicesFor(ZoneInfo&);
  void rebuildVoicesForZone(unsigned zone);
  void voicesArrived(ZoneVoices*);
  void releaseVoices(ZoneInfo&);
  void applyZone(unsigned zone);
  void updateSoundOfZone(unsigned zone);
  void updateEffectiveMuteForAllZones();
  void updateBoundsQuantFraction(unsigned zone);

  // Audio and files.
  std::optional<unsigned> findBuffer(int serial) const;
  void createSampleBuffersForBuffer(unsigned buffer);
  void takeOwnCopyOfAudio(BufferInfo&);
  void createBlankAudioBuffer(unsigned buffer, double seconds, unsigned channels, bool keepsFiles = false);
  void haveAudioFileRead(unsigned buffer, int loadAction, ArrayList* paths, unsigned frames = 0, bool isUndo = false);
  void reallocLoopMultiplyBuffer(unsigned buffer);
  void forwardWaveformRequest(Event*);
  void endRecording(unsigned buffer);
  void blankAudioArrived(const Payload&);
  void audioFilesArrived(const Payload&);
  void undoAudioArrived(unsigned buffer, MediaBufferAudioNg*, float rate, const String* path);
  void segmentArrived(const Payload&);
  void multiplyBufferArrived(const Payload&);
  void makeNewAudioBufferActive(unsigned buffer, MediaBufferAudioNg*);
  void notifyDispatcherOfSampleAllocationChange();
  void layerWasFinished(unsigned buffer);
  void keepState(unsigned buffer);
  void writeRecording(unsigned buffer, const music::RecordHead::Layer&, bool isKept, uint32_t state);
  void recordingWasSaved(const Payload&);
  void followHistory(unsigned buffer);
  void deleteTemporaryFile(std::string_view path);
  void deleteTemporaryFiles(BufferInfo&);
  bool hasLostItsFiles(const BufferInfo&) const;
  void saveWithBuffers(FileMessage&);
  void fileWasSaved(const FileMessage&);

  // Slices.
  void runSliceAnalysis(unsigned buffer, entityId requester);
  void reloadSliceAnalysis(unsigned buffer, entityId requester);
  bool applySliceEdits(unsigned buffer, std::span<const float> starts);  // false: refused
  void setupSliceZone(unsigned buffer, unsigned zone, unsigned slice, float start, float end);
  void editSlices(unsigned buffer, const ArrayList* slices);
  void updateSliceTempo(unsigned buffer);
  void updateMidiClip(unsigned buffer);
  void writeMidiClip(unsigned buffer, std::span<const float> starts);
  void midiClipWasWritten(const Payload&);

  Ref<ArrayList> zones_, buffers_;
  uint32_t majorMode_ = kNoMode;
  float nextBufferHue_ = 42;  // the editor's, in degrees
  int currZone_ = 0, currBuffer_ = 0;
  int lastSerial_ = 0;
  float masterGain_ = 0;  // as it was applied last
  float openness_ = 1;    // 0 under Bypass, and on the way there for a moment
  bool tuningFromParts_ = false, refusesZonesOfFiles_ = false;
};

}  // namespace quarlo_module

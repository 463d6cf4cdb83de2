// A block of a modulator:
//
//     its place on the shape    own frequency, or its group's, or the host's tempo and position
//     the mode's level          from sound, notes, chance or the shape itself: 0 to 1
//     its output                scaled, or read through the shape, and mixed with it: -1 to 1
//     the parameters            each in its own range
//
// There is one output a block; the plug-in cuts blocks short while modulators run.

#include "core/threads/assert_held.h"
#include "core/threads/event.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/effect/effect_protocol.h"
#include "plugin/effect/parameter_adapters.h"
#include "plugin/modulators/modulator_sources.h"
#include "plugin/modulators/shared_modulation.h"
#include "plugin/modulators/smooth_noise.h"

// Takes the lock itself, so no block can run between the new rate and the analysers that are
// prepared for it.
void ZLFO::InitProcessing(double rate) {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  sampleRate = rate;
  beats = 0;
  sources->follower.Prepare(rate);
  sources->follower.Update(Follower);
  MIDIEnvelope.SampleRate = rate;
  MIDIEnvelope.UpdateEnvelope();
  sources->trigger.Reset();
  sources->pitch.Prepare(rate);
  Signal.RenderIfPending();
}

void ZLFO::ProcessBlock(const ZEffectHostData& time, const float* const* inputs, int frames, int channels,
                        ZSharedModulation& shared) {
  AssertHeld(plugin.channelCountLock);
  SyncHostParameterCopies();
  // Reading automation undoes the scaling used for writing below: 0.25 means an output of -0.5.
  // ComputeOutput is then skipped, and with it the movement of the shape in this block. Writing
  // wins when both switches are on.
  double output = 2 * AutomatedValue.Current() - 1;
  if (AutomationW || !AutomationR) output = ComputeOutput(time, inputs, frames, channels, shared);
  if (AutomationW) {
    AutomatedValue.Set((output + 1) / 2);
    // MusE records it while the song stands, too.
    if (plugin.time.playing) hasNewOutput = true;
  }
  DriveParameters(output);
}

// Keeps the phase and a MIDI envelope in step with time where no output is wanted; the results of
// both are dropped.
void ZLFO::PassTime(double tempo, int frames, ZSharedModulation& shared) {
  AssertHeld(plugin.channelCountLock);
  MoveShape({.tempo = tempo}, frames, shared);
  if (GetEnvelopeSource() == ZLFOEnvelopeMode::MIDI) sources->trigger.Advance(MIDIEnvelope, frames);
}

double ZLFO::ComputeOutput(const ZEffectHostData& time, const float* const* inputs, int frames, int channels,
                           ZSharedModulation& shared) {
  // The exchange notes the new mode, so a change calls BeginSound once, in the first block that
  // sees it.
  if (std::exchange(lastMode, Mode) != Mode) BeginSound();
  // The shape moves in all modes, even at a modulation amount of 0, so its phase has not fallen
  // behind when the amount rises.
  const double shape = MoveShape(time, frames, shared);
  // Amount 0 gives the mode's own value and 1 the shape: value 0.2, shape 1 and amount 0.25 give
  // 0.4.
  const auto mix = [&](const ZParameterRecord& amount, double value) {
    return value + amount.Current() * (shape - value);
  };
  const int bus = SideChain.IsOn() && plugin.GetInputBuses() > 1 ? 1 : 0;
  inputs += bus * ZAudioPlugin::BusStride;
  if (bus > 0 && channels == 1 && inputs[1]) channels = 2;  // a side-chain keeps both sides
  sources->trigger.SetSource(MIDIEnvelope, GetEnvelopeSource());
  switch (Mode) {
    case ZLFOMode::Normal:
      return shape;
    case ZLFOMode::Follower: {
      // What is heard now moves the next block.
      const double level = sources->follower.GetLevel();
      sources->follower.Process(Follower, inputs, channels, frames);
      return mix(Follower.LFOModulation, ToOutput(Follower, level));
    }
    case ZLFOMode::Envelope:
      // Listening comes before the advance, so the sound of this block can act on its own level.
      // Notes reach the trigger through ProcessNote instead.
      if (Envelope.Trigger == ZLFOEnvelopeMode::Audio)
        sources->trigger.Listen(MIDIEnvelope, Envelope, sampleRate, inputs, channels, frames);
      return mix(Envelope.LFOModulation, ToOutput(Envelope, sources->trigger.Advance(MIDIEnvelope, frames)));
    case ZLFOMode::Random:
      return mix(Random.LFOModulation, ToOutput(Random, ComputeRandom(time, frames)));
    case ZLFOMode::Pitch:
      return mix(Pitch.LFOModulation, sources->pitch.Process(Pitch, shared.pitches, bus, inputs[0], frames));
  }
  return shape;
}

double ZLFO::MoveShape(const ZEffectHostData& time, int frames, ZSharedModulation& shared) {
  // In cycles a frame: 0.5 Hz at a rate of 48000 moves the phase by 0.005 in a block of 480, or by
  // 0.05 with HiSpeed.
  double increment = Frequency.Current() / sampleRate * (HiSpeed ? 10 : 1);
  if (const int group = PhaseSyncGroup; group >= 1 && group <= ZPhaseSyncGroups::Count)
    shared.phases.Synchronize(group - 1, phase, increment);
  // Where notes place the shape, the host gives only the speed.
  double unused = phase;
  if (HostSync.enabled) {
    HostSync.UpdateRate();
    HostSync.ComputeSyncPhase(time.tempo, time.position, sampleRate, ZMIDIResetProcessor::Enabled ? unused : phase,
                              increment);
  }
  const double value = Signal.GetValue(phase);
  phase += frames * increment;
  // A reset inside the block restarts the phase there and runs it on for the rest: at frame 120 of
  // 480, by 360 increments. The value is already read, so the jump shows from the next block on.
  if (const int frame = std::exchange(resetFrame, -1); frame >= 0)
    phase = ZMIDIResetProcessor::Phase + std::max(frames - frame, 0) * increment;
  // A long block can pass several cycles, so subtracting 1 would not do: 2.3 becomes 0.3.
  if (phase >= 1) phase = std::fmod(phase, 1);
  return value;
}

double ZLFO::ComputeRandom(const ZEffectHostData& time, int frames) {
  double position = time.position;
  // Without a position from the host, the noise follows a count of its own at 120 beats a minute.
  // Speed is an exponent: 1 doubles the pace, -1 halves it.
  if (std::isnan(position)) {
    constexpr double BeatsPerSecond = 2;
    position = beats;
    beats += frames * BeatsPerSecond / sampleRate;
  }
  return GetSmoothNoise(position * std::exp2(Random.Speed.Current()), Random.Smoothness.Current());
}

// Without Project, level 0 to 1 is stretched to -1 to 1. With it, the level picks a place on the
// shape: interval 0.5 and phase 0.75 send level 0.5 to place 0, and level 1 to 1.25, which wraps
// to 0.25.
template <class Settings>
double ZLFO::ToOutput(const Settings& settings, double level) const {
  if (!settings.Project) return std::clamp(2 * level - 1, -1.0, 1.0);
  const double place = level * settings.IntervalSize.Current() + settings.Phase.Current();
  return Signal.GetValue(place - std::floor(place));
}

std::optional<ZLFOEnvelopeMode> ZLFO::GetEnvelopeSource() const {
  if (Mode != ZLFOMode::Envelope) return std::nullopt;
  return Envelope.Trigger.Get();
}

void ZLFO::ProcessNote(const ZNoteRecord& note) {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  ZMIDIResetProcessor::ProcessNote(note);
  // A note may come before the first block after a change of mode, so the source is set here as
  // well.
  sources->trigger.SetSource(MIDIEnvelope, GetEnvelopeSource());
  if (GetEnvelopeSource() == ZLFOEnvelopeMode::MIDI) sources->trigger.ProcessNote(MIDIEnvelope, note);
}

// A reset at frame 0 moves the phase at once, and the block starts from there. A later one waits
// in resetFrame for MoveShape. The fmod turns a Phase of 1 into 0.
void ZLFO::TriggerReset(int frame) {
  AssertHeld(plugin.channelCountLock);
  if (!Enabled.IsOn()) return;
  if (frame > 0)
    resetFrame = frame;
  else
    phase = std::fmod(ZMIDIResetProcessor::Phase, 1);
}

void ZLFO::DoWork() {
  // The exchanges below clear the flags, so however many blocks have set one since the last call,
  // one event is posted.
  Signal.RenderIfPending();
  // No edit of the user's, so nothing may learn from it.
  if (hasNewOutput.exchange(false))
    GlobalEventProcessor.Post(*this, [this] { plugin.SendModulationToHost(automatedValueAdapter->firstIdentifier); });
  if (hasLeftValues.exchange(false))
    GlobalEventProcessor.Post(*this, [this] {
      plugin.SendChangedParametersToHost([this](int identifier) {
        // HasTarget asserts this lock; it is taken anew for each identifier asked about, not held
        // over the whole sending.
        ZSynchronizerGuard hold(plugin.channelCountLock);
        return HasTarget(identifier);
      });
    });
}

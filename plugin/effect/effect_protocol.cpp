/*
 * Serves an effect through opcodes with four argument slots, for hosts that don't call its methods
 * directly. Dispatch turns the slots into values or pointers and calls the matching method.
 * SetProcessing has to come before Process, because ProcessForHost relies on the channel count and
 * rate stored there.
 */
#include "plugin/effect/effect_protocol.h"

#include "core/xml/xml_item.h"
#include "plugin/effect/effect.h"

namespace {

// Hosts that reach an effect through opcodes do not tell their block size: blocks are cut to this one.
constexpr int MaximumBlock = 1024;
constexpr int ChannelsPerBus = 8;
// Room for 16 buses of 8 channels; inputBuses must not exceed that. The fixed size keeps the
// pointer table on the stack.
constexpr int MaximumSlots = 128;

template <class T>
T* Pointer(const ZEffectArgument& argument) {
  return reinterpret_cast<T*>(argument.value);
}

/// The slot that an opcode can't do without; the others have none, or may be empty.
int FindPointerSlot(ZEffectOpcode opcode) {
  switch (opcode) {
    case ZEffectOpcode::WriteParameters:
    case ZEffectOpcode::ReadParameters:
    case ZEffectOpcode::Randomize:
      return 0;
    // Slot 0 holds the channel count as a plain value; the rate comes by pointer in slot 1.
    case ZEffectOpcode::SetProcessing:
      return 1;
    default:
      return -1;
  }
}

int64_t Result(const void* object) {
  return static_cast<int64_t>(reinterpret_cast<uintptr_t>(object));
}

}  // namespace

int64_t ZPlugin::Dispatch(int opcode, ZEffectArguments& arguments) {
  const auto& slots = arguments.slots;
  const int pointer = FindPointerSlot(static_cast<ZEffectOpcode>(opcode));
  // Rejects a null pointer before a case below dereferences it.
  if (pointer >= 0 && !slots[pointer].value) return -1;
  switch (static_cast<ZEffectOpcode>(opcode)) {
    case ZEffectOpcode::Connect:
      host = Pointer<void>(slots[0]);
      hostCallback = reinterpret_cast<ZEffectHostCallback>(slots[1].value);
      return Result(this);
    case ZEffectOpcode::Destroy: {
      {
        // Waits until the current holder of the lock is done. The inner scope ends before the
        // delete, because the lock may be a member of this object.
        ZSynchronizerGuard wait(*lock);
      }
      delete this;
      return 0;
    }
    case ZEffectOpcode::GetInformation:
      return Result(&information);
    case ZEffectOpcode::ParameterChanged: {
      const int index = static_cast<int>(slots[0].value);
      SetParameter(index);
      const bool known = index >= 0 && index < static_cast<int>(information.parameters.size());
      // An index outside the records, such as -1 for a special record, leads to an update each
      // time; a known one only when its record asks for it.
      if (!known || information.parameters[index].updatesEffect) {
        ZSynchronizerGuard hold(*lock);
        Update();
      }
      return 0;
    }
    case ZEffectOpcode::Open:
      Open();
      return 0;
    case ZEffectOpcode::Trigger:
      Trigger();
      return 0;
    case ZEffectOpcode::Query:
      return Query(slots[0].value);
    case ZEffectOpcode::Command:
      return Command(slots[0].value, slots[1].value);
    case ZEffectOpcode::WriteParameters:
      WriteParameters(*Pointer<ZXMLItem>(slots[0]));
      return 0;
    case ZEffectOpcode::ReadParameters:
      ReadParameters(*Pointer<const ZXMLItem>(slots[0]));
      return 0;
    case ZEffectOpcode::Randomize:
      RandomizeParameters(*Pointer<const double>(slots[0]));
      return 0;
    case ZEffectOpcode::SetProcessing: {
      ZSynchronizerGuard hold(*lock);
      // The upper limit matches the output table in ProcessForHost: a request for 12 channels
      // gives 8.
      hostChannels = std::clamp(static_cast<int>(slots[0].value), 0, ChannelsPerBus);
      hostRate = *Pointer<const double>(slots[1]);
      SetProcessing(hostRate, hostChannels, MaximumBlock);
      // Follows SetProcessing so that the derived state fits the new rate; the commit then lets
      // gain ramps start from the current values.
      Update();
      CommitParameterValues();
      return 0;
    }
    case ZEffectOpcode::Process:
      ProcessForHost(slots[0].value ? *Pointer<const ZEffectHostData>(slots[0]) : ZEffectHostData(),
                     Pointer<const float* const>(slots[1]), Pointer<float* const>(slots[2]),
                     static_cast<int>(slots[3].value));
      return 0;
    case ZEffectOpcode::SecondQuery:
      return GetLatency();
    case ZEffectOpcode::ProcessUpdate:
      ProcessUpdate();
      return 0;
    case ZEffectOpcode::CreateEditor:
      if (editor && slots[0].value) editor->CreateEditor(*Pointer<const ZEffectEditorArea>(slots[0]));
      return 0;
    case ZEffectOpcode::CloseEditor:
      if (editor) editor->CloseEditor();
      return 0;
    // Answered for hosts that ask; there is nothing to do.
    case ZEffectOpcode::FirstQuery:
    case ZEffectOpcode::Hook:
      return 0;
    // ServeEffectInterface answers this one before it gets here, so it ends like an unknown
    // opcode.
    case ZEffectOpcode::GetObject:
      break;
  }
  return -1;
}

void ZPlugin::ProcessForHost(ZEffectHostData data, const float* const* inputs, float* const* outputs, int frames) {
  ZSynchronizerGuard hold(*lock);
  const int inputSlots = information.inputBuses * ChannelsPerBus;
  // Slots start out null and stay so for channels beyond hostChannels and for inputs that the host
  // left null.
  const float* in[MaximumSlots] = {};
  float* out[ChannelsPerBus] = {};
  // 2500 frames are processed as 1024, 1024 and 452, with the channel pointers moved on by `done`.
  for (int done = 0; done < frames; done += MaximumBlock) {
    for (int slot = 0; slot < inputSlots; slot++)
      if (slot % ChannelsPerBus < hostChannels && inputs[slot]) in[slot] = inputs[slot] + done;
    for (int channel = 0; channel < hostChannels; channel++) out[channel] = outputs[channel] + done;
    const int count = std::min(frames - done, MaximumBlock);
    // Checked for each piece, under the lock that Update needs, so a request made during one piece
    // is served before the next.
    ApplyPendingUpdate();
    Process(data, in, out, count);
    // Moves the local copy on for the next piece: at tempo 120 and rate 48000, 1024 frames add
    // 1024 * 120 / (48000 * 60), about 0.0427 quarter notes.
    if (data.tempo > 0) data.position += count * data.tempo / (hostRate * 60);
  }
}

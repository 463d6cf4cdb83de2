#pragma once

#include <cstdint>
#include <limits>

#include "core/module/argument_record.h"

// The effect interface: how an effect and its host talk, also when each is built into another library. Either side is a
// function called with its object, an opcode and four arguments; an opcode that it doesn't know gives -1.

using ZEffectArgument = ArgumentSlot;
using ZEffectArguments = ArgumentRecord;

/// The library exports it for its effect. Without an object it creates one.
using ZEffectInterface = int64_t (*)(void* effect, int opcode, ZEffectArguments* arguments);
using ZEffectHostCallback = int64_t (*)(void* host, int opcode, ZEffectArguments* arguments);

enum class ZEffectOpcode {
  Connect = 0,         // the host's object, its callback: the effect's object
  Destroy = 1,         // waits until nobody holds the effect's lock
  GetInformation = 2,  // a pointer to its ZEffectInformation
  Open = 3,
  ParameterChanged = 4,  // the record's index; any other number for all of them
  CreateEditor = 5,      // a ZEffectEditorArea
  CloseEditor = 6,
  GetObject = 7,         // answered by the interface function
  WriteParameters = 11,  // an XML item
  ReadParameters = 12,
  Trigger = 13,
  Query = 14,
  Randomize = 15,  // a pointer to the amount
  Command = 20,
  SetProcessing = 100,  // channels, a pointer to the sample rate
  Process = 101,        // host data, inputs, outputs, frames
  FirstQuery = 102,
  SecondQuery = 103,  // the latency in samples
  ProcessUpdate = 106,
  Hook = 107,
};

enum class ZEffectHostOpcode {
  Query = 0,     // answered with -1
  Updating = 1,  // also on the audio thread
  ParametersRead = 2,
  ParameterChanged = 3,  // the record's index
  // The extra parameters: the first before their records die, the second once the new ones are listed. On the event
  // thread, without a lock.
  ExtraParametersEnding = 4,
  ExtraParametersChanged = 5,
  ExtraEditorsChanged = 6,
  MaximumBlockChanged = 7,
};

/// The host's transport information for a block. Values are -1 when the host gave none.
struct ZEffectHostData {
  double tempo = -1;  // beats per minute
  /// Of the block's first frame, in quarter notes; NaN when it is unknown. A count-in has negative ones.
  double position = std::numeric_limits<double>::quiet_NaN();
  double barStart = -1;
  int timeSignatureNumerator = -1;
  int timeSignatureDenominator = -1;
};

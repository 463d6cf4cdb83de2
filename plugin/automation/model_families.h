#pragma once

#include <functional>

#include "core/base/string.h"
#include "core/threads/view_slot.h"

class ZADSR;
class ZADSREditorSlot;
class ZAudioPlugin;
class ZEnvelope;
class ZEnvelopeGraphSlot;
class ZParameterEditorSlot;
class ZSignalEditorSlot;
class ZSignalGenerator;

// LFO shapes and envelopes as families of host parameters, for the models of both modulators and effects.

/// Where a model's owner keeps an editor of plugin/automation/model_editors.h while it is open. Null for a model that
/// never has one.
template <class Editor>
using ZEditorPlace = const ZViewSlot<Editor>*;

template <class Editor>
Editor* GetOpenEditor(ZEditorPlace<Editor> place) {
  return place ? place->Get() : nullptr;
}

/// Its parameters only ask for a render: the owner has a worker call RenderIfPending.
struct ZSignalModel {
  /// Each takes in those before it: 72, 86 and 224 parameters.
  enum class Extent { Shape, ShapeHarmonics, Harmonics };

  ZSignalGenerator* signal;
  ZEditorPlace<ZSignalEditorSlot> editor = nullptr;
  Extent extent = Extent::ShapeHarmonics;
};

/// 11 parameters.
struct ZADSRModel {
  ZADSR* envelope;
  ZEditorPlace<ZADSREditorSlot> editor = nullptr;
};

/// 20 parameters: x, y, curvature and smoothness of the first five points.
struct ZEnvelopeModel {
  ZEnvelope* envelope;
  ZEditorPlace<ZEnvelopeGraphSlot> graph = nullptr;
  ZEditorPlace<ZParameterEditorSlot> editor = nullptr;  // around the graph
};

/// The same 20, of whatever envelope a graph shows that is there also without an editor.
struct ZEnvelopeGraphModel {
  ZEnvelopeGraphSlot* graph;
  ZEditorPlace<ZParameterEditorSlot> editor = nullptr;
};

/// How a model's parameters are named and numbered, and who hears of them.
struct ZModelPlace {
  ZString groupText;
  ZString identifierText;
  int sortKey = 0;
  /// After each change, also a quiet one. Under the lock, also on the audio thread. May be empty.
  std::function<void()> onChange = {};
};

// Add the model's families to the plug-in, before other threads know either. From then on the model belongs to whoever
// holds the plug-in's channelCountLock. Model and editor places stay as long as the parameters are used.

void AddModelParameters(ZAudioPlugin& plugin, const ZModelPlace& place, const ZSignalModel& model);
void AddModelParameters(ZAudioPlugin& plugin, const ZModelPlace& place, const ZADSRModel& model);
void AddModelParameters(ZAudioPlugin& plugin, const ZModelPlace& place, const ZEnvelopeModel& model);
void AddModelParameters(ZAudioPlugin& plugin, const ZModelPlace& place, const ZEnvelopeGraphModel& model);

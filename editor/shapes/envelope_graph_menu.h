// The window that a right click on an envelope opens: drawing options, and the properties of some or all points.
#pragma once

#include "editor/shapes/envelope_graph.h"
#include "editor/shapes/envelope_operations.h"
#include "gui/dialogs/menu.h"

class ZButton;
class ZCheckBox;

/// Every change reaches the envelope at once. The graph and its editor may die while the menu is open.
class ZEnvelopeGraphMenu : public ZWindowMenu {
 public:
  ZEnvelopeGraphMenu(ZEnvelopeGraph& graph, const ZOnEnvelopeMenuParams& request);

  /// Shows it at the pointer.
  static void Open(ZEnvelopeGraph& graph, const ZOnEnvelopeMenuParams& request);

 private:
  using ControlPoint = ZEnvelope::ControlPoint;

  void AddOptions(const ZEnvelope& envelope);
  void AddSnapOption(ZLayout& row, const char* name, const char* title, bool ZEnvelope::*snap, int ZEnvelope::*units);
  void AddOperations(const ZEnvelope& envelope, bool offerInsert);
  void AddCurvature(ZEnvelopePointType type);
  void AddSmoothing(const ControlPoint& shown);
  ZCheckBox& AddCheckBox(ZLayout& row, const char* name, const char* title, const char* info, bool state,
                         std::function<void(bool)> onChange);
  ZButton& AddButton(ZLayout& row, const char* name, const char* title, const char* info, ZStdIcon icon,
                     std::function<void()> onClick = {});

  /// Inserts or deletes points if that was chosen.
  void OnClosed(int result);
  /// Null when the graph or its editor is gone.
  ZEnvelopeGraph* GetGraph() const;
  void Edit(const std::function<void(ZEnvelope&)>& change, bool notify = true);
  void ChangePoints(const std::function<void(ControlPoint&)>& change);
  void SetFlag(ZEnvelope::Flag flag, bool on);
  void OnGridMenu(int ZEnvelope::*units);
  void OnStepSequencer();

  const ZControlRef<ZGraphEditor> editor;
  ZEnvelopeGraph* const graph;  // alive while the editor lists it
  const ZPoint position;        // of the click, in the editor
  ListedPoints points;
  ZControl* body = nullptr;  // all but the button
};

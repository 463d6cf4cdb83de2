// The "MIDI settings" window: controllers, note controllers and the preset switch trigger, with MIDI learn.
#pragma once

#include "gui/base/gui_timer.h"
#include "gui/base/window.h"
#include "plugin/presets/preset_manager.h"

class ZAdapterEditor;
class ZControllersPanel;
class ZMIDIPanel;
class ZNoteControllersPanel;

/// Stays open beside the editor. One object serves all openings, so none is deleted while its handler waits in a
/// dialog.
class ControllerEditor final : public ZWindow {
 public:
  explicit ControllerEditor(ZAdapterEditor& editor);

  /// Shows the first controller and note controller, with learning off everywhere.
  void Open() { Open(0, false); }
  /// Finds or sets up a controller for the parameter, and shows it learning. Throws when all are in use.
  void AssignController(const ZString& parameterName);

  void Actualise() override;

 private:
  void Open(int controller, bool learn);
  void StopLearning();
  void DeliverReceivedMessages();
  /// Runs `change`, and tells the host of the controllers' parameters that differ afterwards.
  void ChangeControllers(const std::function<void()>& change);

  ZAdapterEditor& editor;
  ZPresetManagerBase presets;
  ZControllersPanel* controllers = nullptr;
  ZNoteControllersPanel* notes = nullptr;
  ZMIDIPanel* presetSwitch = nullptr;
  ZGuiTimer tick;
};

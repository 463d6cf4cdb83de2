#pragma once

// What an effect knows of its editor. Called on the GUI thread.

class ZControl;

/// The containers that the parameter panel leaves to the effect's own controls. The effect only passes them on.
struct ZEffectEditorArea {
  ZControl* user = nullptr;
  ZControl* right = nullptr;  // only in a split panel
};

/// Builds the controls that an effect has besides those of its parameter records. Attached to ZPlugin::editor before
/// the window builds its contents.
class ZEffectEditor {
 public:
  /// The controls of the records are in place. Exceptions end the opening of the editor.
  virtual void CreateEditor(const ZEffectEditorArea& area) = 0;
  /// The controls are still alive, and are deleted next.
  virtual void CloseEditor() = 0;

 protected:
  ~ZEffectEditor() = default;
};

/// Shows the effect's parameter records.
class ZParametersView {
 public:
  /// The host, a modulator or a controller has set the record.
  virtual void UpdateParameterControl(int record) = 0;

 protected:
  ~ZParametersView() = default;
};

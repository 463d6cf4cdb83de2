// The panels of the MIDI settings window. Their controls edit the plug-in's controllers in place.
#pragma once

#include "gui/widgets/panel.h"
#include "gui/widgets/value_holder.h"
#include "plugin/adapter/controllers.h"

class ZAdapterEditor;
class ZButton;
class ZCheckBox;
class ZControlValue;
class ZListBoxBase;

/// A panel that assigns MIDI messages to something. Actualise shows what a host, a load or learning has changed.
class ZMIDIPanel : public ZPanel {
 public:
  virtual void StopLearning() = 0;
  /// Whatever is learning takes the channel and number of the message, and goes on learning.
  virtual void Learn(ZMIDIControllers::Received message) = 0;

 protected:
  ZMIDIPanel(ZControl* parent, const ZString& name, ZAdapterEditor& editor, ZRelaxed<bool>& enabled);

  ZAdapterEditor& editor;
  ZMIDIControllers& model;
};

/// A list of controllers, and the settings of the selected one.
class ZControllerPanelBase : public ZMIDIPanel {
 public:
  void Select(int index, bool learn);
  void StopLearning() override;
  void Actualise() override;

 protected:
  using MakeValue = std::function<ZValueHolder(int index)>;
  using FindRecord = std::function<ZParameterRecord&(int index)>;
  using FindController = std::function<ZControllerBase&(int index)>;

  ZControllerPanelBase(ZControl* parent, const ZString& name, ZAdapterEditor& editor, ZRelaxed<bool>& enabled,
                       const ZString& listName, FindController controllerAt);

  // These add a labelled control that follows the selection.

  ZControl& AddSwitcher(ZControl& panel, const char* name, const char* label, const char* help, MakeValue makeValue);
  void AddTracker(const char* name, const char* label, const char* help, MakeValue makeValue);
  /// Shows a record in the units of the controller's parameter.
  void AddTargetTracker(const char* name, const char* label, const char* help, FindRecord recordAt);

  /// Calls `assign` with the index of each controller that is learning.
  void AssignLearners(const std::function<void(int index)>& assign);
  /// Binds the controls to the selected controller. The constructors of subclasses end with it.
  virtual void BindSelected();

  ZPanel *midiPanel = nullptr, *valuesPanel = nullptr;
  int selected = 0;

 private:
  struct Field {
    ZControlValue* control;
    MakeValue makeValue;
  };

  void CreateList(const ZString& name);
  void AddField(ZControlValue& control, const char* label, const char* help, MakeValue makeValue);
  void ChooseParameter();

  const FindController controllerAt;
  ZListBoxBase* list = nullptr;
  ZButton* parameterButton = nullptr;
  ZCaptionButton* learnButton = nullptr;
  std::vector<Field> fields;
  std::array<bool, ZMIDIControllers::Count> learning{};
};

class ZControllersPanel final : public ZControllerPanelBase {
 public:
  ZControllersPanel(ZControl* parent, ZAdapterEditor& editor);
  void Learn(ZMIDIControllers::Received message) override;

 private:
  void BindSelected() override;

  ZCheckBox* invert = nullptr;
};

class ZNoteControllersPanel final : public ZControllerPanelBase {
 public:
  ZNoteControllersPanel(ZControl* parent, ZAdapterEditor& editor);
  void Learn(ZMIDIControllers::Received message) override;
};

/// The controller that steps through the presets.
class ZPresetSwitchPanel final : public ZMIDIPanel {
 public:
  ZPresetSwitchPanel(ZControl* parent, ZAdapterEditor& editor);
  void StopLearning() override { learning = false; }
  void Learn(ZMIDIControllers::Received message) override;
  void Actualise() override;

 private:
  std::vector<ZControl*> switchers;
  bool learning = false;
};

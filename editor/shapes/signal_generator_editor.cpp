/*
 * Edits the wave of a shared generator in two modes, shape and harmonics, each on a page of its
 * own, and opens further windows for the details. The main values are bound to the mirror's
 * copies, so an edit changes the mirror first; OnParameterChange then commits it to the generator,
 * renders, updates the controls and posts OnNotify. The mode buttons and the menu of shapes write
 * to the generator directly and then make the same call. Changes from outside come the other way:
 * the watch refreshes the mirror and, if that finds a difference, updates the controls.
 */
#include "editor/shapes/signal_generator_editor.h"

#include "core/base/exception.h"
#include "core/module/module.h"
#include "core/text/formatter.h"
#include "dsp/generator/shape_position.h"
#include "dsp/generator/signal_shapes.h"
#include "editor/presets/preset_buttons.h"
#include "editor/shapes/curve_icons.h"
#include "editor/shapes/envelope_editor.h"
#include "editor/shapes/generator_values.h"
#include "editor/shapes/harmonics_panel.h"
#include "editor/shapes/harmonics_window.h"
#include "editor/shapes/signal_generator_advanced.h"
#include "editor/shapes/signal_generator_viewer.h"
#include "editor/shapes/signal_type_menu.h"
#include "editor/shapes/step_sequencer_editor.h"
#include "gui/base/open_dialogs.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/layouts/switch_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/tracker.h"
#include "gui/widgets/usage_help.h"
#include "gui/xml/control_loader.h"

using WindowKind = ZSignalEditorSlot::Window;

// Members are initialised in the order of their declaration: Generator comes before mirror, which
// is built on it, and mirror before mode, a reference to the mirror's copy. The parameter is moved
// from here, so the body uses the member Generator.
ZSignalGeneratorEditor::ZSignalGeneratorEditor(ZControl* parent, const ZString& name, SharedGenerator generator,
                                               ZPresetManagerBase* presets, ZValueControlKind kind, int layoutWidth)
    : ZControl(parent, name),
      Generator(std::move(generator)),
      kind(kind),
      presets(presets),
      mirror(Generator),
      mode(*mirror.Add(Generator->Mode)) {
  TabStop = false;
  AddPresetButtons();
  AddModeButtons();

  // Both pages are built now and kept. A change of mode only swaps which one is visible, so
  // UpdateControls can address the viewer and the harmonics panel in either mode.
  auto& pages = AddLayout<ZLayoutSwitch>();
  shapePanel = &pages.Add<ZContainer>("ModeNormal");
  // A layoutWidth of 300 gives the wide grid for either kind, 0 gives it only with value buttons,
  // and -1 gives the narrow grid even with those.
  BuildShapePanel(*shapePanel, layoutWidth > 0 || (layoutWidth == 0 && kind == ZValueControlKind::ValueButton));
  harmonicsPanel = &pages.Add<HarmonicsPanel>("ModeHarmonics", Generator, *this);
  harmonicsPanel->OnNotify.AddHandler(this, [this](auto&) { OnParameterChange(); });
  harmonicsPanel->OnGeneratorButton.AddHandler(this, [this](auto&) { OnGeneratorButton(); });
  // Comes after the buttons and both pages, since it uses all of them without testing for null.
  UpdateModeControls();

  watch.Add([this] {
    Generator->RenderIfPending();  // nobody else does while no sound is processed
    // Actualise updates the controls in any case; here they are left alone unless Refresh finds a
    // difference.
    if (mirror.Refresh()) UpdateControls();
  });
}

// Defined here because the header only declares ZSignalTypeMenu and ZPresetManagerBase, and a
// unique_ptr needs the complete type to delete its object.
ZSignalGeneratorEditor::~ZSignalGeneratorEditor() = default;

void ZSignalGeneratorEditor::RegisterXmlElement() {
  RegisterControlElement("signalgeneratoreditor", [](ZControl& parent) -> ZControl& {
    auto& editor =
        parent.Add<ZSignalGeneratorEditor>("", SharedGenerator::MakePrivate(), nullptr, ZValueControlKind::Tracker);
    // Set only for editors made from a window definition. SaveState and LoadState then carry the
    // generator's settings; for a generator passed in from outside they leave those alone.
    editor.ownsGenerator = true;
    return editor;
  });
}

void ZSignalGeneratorEditor::AddPresetButtons() {
  // Tests the member, which the constructor has set from its argument. After this block presets is
  // non-null, whoever owns the manager, and the rest of the class relies on that.
  if (!presets) {
    ownPresets = std::make_unique<ZPresetManagerBase>(&Generator->CurrentPresetIndex);
    presets = ownPresets.get();
    presets->Setup(ZModuleUser()->GetMakerDataPath(), "ZSignalGenerator", [this](const ZStoreRecord& record) {
      if (record.saving)
        Generator->WriteXml(record.item);
      else
        Generator->ReadXml(record.item);
    });
  }
  CreateRandomButton(*presets, *this);
  CreatePresetsButton(*presets, *this);
  // A preset changes the generator and not the controls, so the mirror is refreshed from the
  // generator here instead of being committed to it. Actualise also renders what is pending before
  // the events and OnNotify tell others of the new settings.
  presets->OnChange.AddHandler(this, [this](auto&) {
    Actualise();
    ReportAllSettings();
    PostNotify();
  });
}

void ZSignalGeneratorEditor::AddModeButtons() {
  auto& column = AddLayout<ZLayoutLeft>();
  // The action changes the generator, then OnParameterChange renders and, through
  // UpdateModeControls, sets which button looks switched on.
  const auto add = [&](const ZSharedContent& icon, const char* help, std::function<void()> action) {
    auto& button = column.Add<ZButton>("ModeNormal", icon);
    button.SetHelp(Translate(help));
    // Which button is switched on follows from the generator's mode, so there is nothing of its
    // own to save.
    button.EnableSaveState = false;
    button.OnClicked.AddHandler(this, [this, action = std::move(action)](auto&) {
      action();
      OnParameterChange();
    });
    return &button;
  };
  shapeButton = add(GetWaveIcon(),
                    "<name>Shape button</name> lets you edit shape of the oscillator. This is especially advantageous "
                    "for low-frequency oscillators, where the shape matters despite it doesn't have any physical "
                    "meaning.",
                    [this] { Generator.Write(Generator->Mode, ZSignalGeneratorMode::Normal); });
  convertButton = add(ZStdIcon::Down,
                      "<name><img icon=down> button</name> converts current shape into harmonic-based representation. "
                      "Note that since the number of harmonics is limited, the result will not perfectly resemble the "
                      "original shape.",
                      [this] {
                        Generator->SetHarmonicsFromWaveform();
                        ReportAllSettings();
                      });
  harmonicsButton = add(GetHarmonicsIcon(),
                        "<name>Harmonics button</name> lets you edit levels and phases of individual harmonics. This "
                        "is especially advantageous for high-frequency oscillators, hence sound generators.",
                        [this] { Generator.Write(Generator->Mode, ZSignalGeneratorMode::Harmonics); });
}

// The grid is filled cell by cell, so the order of the calls is the layout. Five columns take
// label, Main shape, label, Custom shape and Edit, then label, Smoothness, label, Step sequencer
// and Edit. Three columns take label, value and Edit; Main shape and Smoothness have no Edit
// button there and span two columns, which makes four full rows.
void ZSignalGeneratorEditor::BuildShapePanel(ZControl& panel, bool wide) {
  auto& rows = panel.AddLayout<ZLayoutTop>().Add<ZContainer>("Trackers");
  auto& grid = rows.AddLayout<ZLayoutGrid>(wide ? 5 : 3);
  // A whole number stands for one shape and a fraction for a mix of its neighbours: 3.25 lies
  // between shapes 3 and 4. The upper limit is SignalShapeCount - 1 because the shapes count from
  // 0.
  auto position =
      MakeBoundValue<ZValueStepDouble>(mirror.Add(Generator->ShapePosition), double(ZSignalGeneratorShape::Sine), 0,
                                       SignalShapeCount - 1, 0.01, &SignalGeneratorShapeUnit);
  position->increment = 0.01;
  position->maximumIncrement = 0.1;
  ZControlValue& shape = AddValueRow(rows, "Main shape", "Shape", std::move(position));
  shape.TextEntryEnabled = false;
  shape.SetHelp(
      Translate("<name>Main shape</name> selects one of the predefined signals, or a mixture of two adjacent ones."));
  // Room for "45% Disharmonics, 55% Sine square root", or in the row of buttons for "Sine square root".
  shape.MinClientSize.x = wide ? 110 : 250;
  if (wide) shape.LayoutRatio.x *= 3;
  // AddValueRow makes a tracker or a value button depending on kind, so the cast yields null for
  // the latter.
  if (auto* const tracker = dynamic_cast<ZTracker*>(&shape)) tracker->EnableValueButton = false;
  if (!wide) grid.SetSpan(shape, 2);

  // A function, because Smoothness is added before the step sequencer in the wide grid but after
  // it in the narrow one.
  const auto addSmoothness = [&]() -> ZControl& {
    return AddPercentRow(rows, "Smoothness", "Smoothness", Generator->Smoothness,
                         "<name>Smoothness</name> rounds off abrupt edges of the shape.");
  };
  AddPercentRow(rows, "Custom shape", "EnvelopeDepth", Generator->EnvelopeDepth,
                "<name>Custom shape</name> controls how much of the shape that you have drawn is mixed in.");
  AddEditButton(grid, &ZSignalGeneratorEditor::OnEditCustomShape,
                "<name>Edit button</name> lets you draw the custom shape.");
  if (wide) addSmoothness();
  AddPercentRow(rows, "Step sequencer", "StepDepth", Generator->StepDepth,
                "<name>Step sequencer</name> controls how much of the step sequencer is mixed in.");
  AddEditButton(grid, &ZSignalGeneratorEditor::OpenStepSequencerEditor,
                "<name>Edit button</name> shows the steps of the step sequencer.");
  if (!wide) grid.SetSpan(addSmoothness(), 2);

  auto& advanced = rows.AddLayout<ZLayoutRight>().Add<ZButton>("Advanced", Translate("Advanced"));
  advanced.SetHelp(
      Translate("<name>Advanced button</name> shows settings that mix a sample into the shape, transform it, and add "
                "harmonics."));
  advanced.OnClicked.AddHandler(this, [this](auto&) { OnAdvancedButton(); });
  rows.MoveLastLayoutTo(0);  // beside all rows

  viewer = &panel.Add<ZSignalGeneratorViewer>("Viewer", Generator);
  panel.SetClientControl(viewer);
  viewer->SetHelp(
      Translate("<name>Shape</name> shows one period of the signal. Drag it sideways or use the wheel to change the "
                "phase, and double-click to reset that. Right click offers a list of shapes."));
  // The phase is what makes the viewer react to dragging and the wheel. It is stored in the
  // mirror, so a drag reaches the generator when OnNotify leads to OnParameterChange.
  viewer->Phase = mirror.Add(Generator->Operations.Phase);
  viewer->OnNotify.AddHandler(this, [this](auto&) { OnParameterChange(); });
  viewer->PhaseChanged.AddHandler(this, [this](auto&) { PhaseChanged.Fire(this); });
  viewer->OnRightClick.AddHandler(this, [this](auto&) { ShowSignalTypeMenu(); });
}

// Makes a row whose value is bound to the mirror. Its control is also listed in valueControls,
// since UpdateControls redraws the controls of that list when the mirror has changed.
ZControlValue& ZSignalGeneratorEditor::AddValueRow(ZControl& parent, const char* label, const char* name,
                                                   ZValueHolder value) {
  ZControlValue& control = *CreateTrackerOrValueButton(parent, kind, Translate(label), name, std::move(value));
  control.EnableSaveState = false;
  // Commits before firing, so that a listener that reads the generator finds the new value.
  control.OnNotify.AddHandler(this, [this](auto&) {
    OnParameterChange();
    ShapeParameterChanged.Fire(this);
  });
  valueControls.push_back(&control);
  return control;
}

ZControlValue& ZSignalGeneratorEditor::AddPercentRow(ZControl& parent, const char* label, const char* name,
                                                     double& field, const char* help) {
  ZControlValue& control = AddValueRow(parent, label, name, MakeBoundValue(mirror.Add(field), 0));
  control.SetHelp(Translate(help));
  return control;
}

void ZSignalGeneratorEditor::AddEditButton(ZLayoutGrid& grid, void (ZSignalGeneratorEditor::*open)(),
                                           const char* help) {
  auto& button = grid.Add<ZButton>("edit", Translate("Edit"));
  button.SetHelp(Translate(help));
  button.LayoutRatio.x = 0;
  button.OnClicked.AddHandler(this, [this, open](auto&) { (this->*open)(); });
}

void ZSignalGeneratorEditor::Actualise() {
  Generator->RenderIfPending();
  mirror.Refresh();
  UpdateControls();
}

// Shows what the mirror holds without refreshing it, so callers do that first.
void ZSignalGeneratorEditor::UpdateControls() {
  InvalidateControls(valueControls);
  viewer->Actualise();
  harmonicsPanel->Actualise();
  UpdateModeControls();
}

// Takes the mode from the mirror's copy, which may lag behind the generator until the next
// Refresh.
void ZSignalGeneratorEditor::UpdateModeControls() {
  const bool harmonics = mode == ZSignalGeneratorMode::Harmonics;
  shapeButton->SetSwitched(!harmonics);
  harmonicsButton->SetSwitched(harmonics);
  convertButton->SetEnabled(!harmonics);
  // Spares a new layout when the right page alone is visible. Both pages are tested because they
  // could be visible together: in shape mode a visible harmonics panel fails the first test, and
  // the code below hides it.
  if (harmonicsPanel->IsVisible() == harmonics && shapePanel->IsVisible() != harmonics) return;
  shapePanel->SetVisible(!harmonics);
  harmonicsPanel->SetVisible(harmonics);
  UpdateLayout();
}

// The order matters: the commit hands over the values that the render uses, and OnNotify is posted
// last, when the wave and the controls are up to date.
void ZSignalGeneratorEditor::OnParameterChange() {
  mirror.Commit();
  // Carries out a render that is already requested, and renders outright only if there was none,
  // so the same edit is not rendered twice.
  if (!Generator->RenderIfPending()) Generator->RenderWaveTable();
  Actualise();
  PostNotify();
}

// Works from the generator and not from the mirror, so it may run before a refresh, as it does
// after the conversion into harmonics. Indexed events are fired once per item: with 8 steps
// StepChanged goes out for 0 to 7, then StepTypeChanged for 0 to 7.
void ZSignalGeneratorEditor::ReportAllSettings() {
  const auto report = [this](ZEvent<ZOnItemParams<int>>& event, int count) {
    for (int i = 0; i < count; i++) event.Fire({{nullptr, this}, i});
  };
  if (Generator.Read(Generator->Mode) == ZSignalGeneratorMode::Harmonics) {
    Randomized.Fire(this);
    const int harmonics = Generator.Read(Generator->Harmonics.Count);
    report(HarmonicMagnitudeChanged, harmonics);
    report(HarmonicPhaseChanged, harmonics);
    return;
  }
  ShapeParameterChanged.Fire(this);
  ShapeModifierChanged.Fire(this);
  const int steps = Generator.Read(Generator->StepItemCount);
  report(StepChanged, steps);
  report(StepTypeChanged, steps);
  const int added = static_cast<int>(Generator->Operations.HarmonicLevels.size());
  report(AddedHarmonicLevelChanged, added);
  report(AddedHarmonicPhaseChanged, added);
}

void ZSignalGeneratorEditor::UpdateWindowLayout(WindowKind window) {
  // A closed window stays in its place until another of its kind is opened, so a filled place does
  // not mean that the window is on screen.
  if (const auto& shown = windows[static_cast<size_t>(window)]; shown && shown->TopLevel.IsShown()) shown->Actualise();
}

// The kind is the index into windows, whose size must cover each value of the enumeration. The
// assignment destroys the previous window of that kind before the new one is shown.
void ZSignalGeneratorEditor::OpenWindow(WindowKind slot, std::unique_ptr<ZControl> window) {
  window->OnNotify.AddHandler(this, [this](auto&) { OnParameterChange(); });
  auto& kept = windows[static_cast<size_t>(slot)];
  kept = std::move(window);
  kept->TopLevel.ShowModeless(this);
}

// Goes through ShowDialog instead of OpenWindow, so this window is not kept in windows and
// UpdateWindowLayout does not reach it. Its handler commits and renders before it fires
// CustomShapeChanged.
void ZSignalGeneratorEditor::OnEditCustomShape() {
  auto window = std::make_unique<ZEnvelopeEditor>(this, "signalenvelopeeditor", Translate("Edit signal shape"),
                                                  Generator.ShareCurve(Generator->Envelope));
  window->SetHelp(
      Translate("<name>Edit signal shape</name> lets you draw one period of the custom shape. Double-click to create a "
                "point, and drag it."));
  window->OnNotify.AddHandler(this, [this](auto&) {
    OnParameterChange();
    CustomShapeChanged.Fire(this);
  });
  ShowDialog(*this, std::move(window));
}

// The step editor keeps a plain pointer to the generator. That stays valid because windows is
// declared after Generator and is therefore destroyed before it.
void ZSignalGeneratorEditor::OpenStepSequencerEditor() {
  OpenWindow(WindowKind::StepSequencer,
             std::make_unique<ZStepSequencerEditor>(this, "StepSequencerEditor", *Generator, this));
}

void ZSignalGeneratorEditor::OnAdvancedButton() {
  OpenWindow(WindowKind::Advanced, std::make_unique<ZSignalGeneratorEditorAdvanced>(this, Generator, *this));
}

void ZSignalGeneratorEditor::OnGeneratorButton() {
  OpenWindow(WindowKind::HarmonicsGenerator,
             std::make_unique<ZSignalGeneratorEditorHarmonicsGenerator>(this, Generator, *this, kind));
}

// The menu stays in typeMenu after it is hidden, because the handler runs in its event and reads
// its Result. The next menu replaces it.
void ZSignalGeneratorEditor::ShowSignalTypeMenu() {
  typeMenu = std::make_unique<ZSignalTypeMenu>(*this);
  typeMenu->OnHidden.AddHandler(this, [this](auto&) { OnSignalTypeMenuItem(typeMenu->Result); });
  typeMenu->TopLevel.ShowModeless(this);
}

// Ids from 0 are shape indices, except for the two commands, which are therefore tested first. A
// negative id changes nothing.
void ZSignalGeneratorEditor::OnSignalTypeMenuItem(int64_t id) {
  if (id == ZSignalTypeMenu::Presets) {
    ShowPresetWindow(*presets, *this);
  } else if (id == ZSignalTypeMenu::Randomize) {
    presets->ApplyRandomPresetMix();
  } else if (id >= 0) {
    // The index becomes a whole position, so a mixture such as 3.25 gives way to one pure shape.
    Generator.Write(Generator->ShapePosition, static_cast<double>(id));
    OnParameterChange();
    ShapeParameterChanged.Fire(this);
  }
}

// Without "type" the generator keeps its shape. The index of the name in the enumeration serves as
// the position.
void ZSignalGeneratorEditor::LoadFromXml(const ZXMLItem& item) {
  ZControl::LoadFromXml(item);
  const ZString* const type = item.FindAttribute("type");
  if (!type) return;
  const int shape = NamesOf(ZSignalGeneratorShape()).Find(*type);
  if (shape < 0) throw ZException(Format("Unknown signal shape {0}.", *type));
  Generator.Write(Generator->ShapePosition, shape);
  // The Actualise below carries out this request at once. Unlike an edit, loading posts no
  // OnNotify from here.
  Generator->RequestRender();
  Actualise();
}

bool ZSignalGeneratorEditor::SaveState(ZXMLItem& item) {
  const bool worthKeeping = ZControl::SaveState(item);
  if (ownsGenerator) Generator->WriteXml(item.GetOrAddSubItem("value"));
  // With a private generator the state is worth keeping even if the base class has nothing to
  // save, or the "value" item would be lost.
  return worthKeeping || ownsGenerator;
}

void ZSignalGeneratorEditor::LoadState(const ZXMLItem& item) {
  ZControl::LoadState(item);
  if (!ownsGenerator) return;
  // GetOrAddSubItem may add to the item, which is const here, so it works on a copy. If "value" is
  // absent, ReadXml gets the newly added item.
  ZXMLItem state = item;
  Generator->ReadXml(state.GetOrAddSubItem("value"));
  Actualise();
}

void ZSignalGeneratorEditor::GetUsageHelp(ZXMLItem& item) const {
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(
      item, "Signal-generator editor",
      "Signal-generator is an incredible way to select a custom shape. It has several predefined signal shapes you can "
      "select directly by clicking on it and selecting requested shape in menu displayed afterwards. Or you can use "
      "the main shape tracker to select a combination of adjacent signals, which provides you with an inexhaustible "
      "number of resulting shapes. Then you can use the custom shapes to combine selected signal with anything you can "
      "draw using envelopes. You can also combine the results with a fully featured step sequencer. Smoothing may "
      "diminish abrupt edges generated by the step sequencer for example. Finally you can use advanced features to "
      "perform more complicated transformations, add harmonics and much more.");
}

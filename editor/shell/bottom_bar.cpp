/*
 * Fills a row with controls that act on the shell. The switcher and the selector are bound to
 * `upsamplingFactor` and `selectedSlot`, which are copies of the shell's values: their handlers
 * pass a new value on to the shell, and Actualise reads both back. Buttons share AddButton, and
 * both ways to change the slot end in CompleteSlotSwitch. The constructor adds the groups from
 * left to right and must do so before its first Actualise.
 */
#include "editor/shell/bottom_bar.h"

#include "core/base/exception.h"
#include "core/values/value_number.h"
#include "editor/modulation/output_gain.h"
#include "editor/shell/abcd_editor.h"
#include "editor/shell/shell_editor.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/switcher.h"
#include "plugin/shell/effect_shell.h"

namespace {

constexpr int GroupGap = 6;  // at 100 %

/// A clipboard that refuses the settings or holds none is not worth a message.
void IgnoreFailure(const std::function<void()>& action) try { action(); } catch (const ZException&) {
}

}  // namespace

ZBottomBar::ZBottomBar(ZControl* parent, const ZString& name, ZShellEditor& editor)
    : ZContainer(parent, name), editor(editor), row(AddLayout<ZLayoutTop>()) {
  SaveSubControlState = false;
  AddUpsampling();
  AddGainCompensation();
  AddSlots();
  AddClipboard();
  // Needs `upsampling`, which AddUpsampling has set. The qualified name shows that no override of
  // a derived class can run from a constructor.
  ZBottomBar::Actualise();
  // Loaded settings can bring another slot or factor, and the bound copies would otherwise keep
  // the former values.
  editor.OnSettingsLoaded.AddHandler(this, [this](auto&) { Actualise(); });
}

// The copies are refreshed first, since the switcher and the selector take what they show from
// them.
void ZBottomBar::Actualise() {
  upsamplingFactor = editor.Shell.GetUpsamplingFactor();
  selectedSlot = editor.Shell.GetActiveSlot();
  upsampling->Actualise();
  Invalidate();
}

ZButton& ZBottomBar::AddButton(const char* name, const ZSharedContent& content, const ZString& help,
                               std::function<void()> action) {
  auto& button = row.Add<ZButton>(name, content);
  button.LayoutRatio.x = 0;
  button.SetHelp(help);
  // The handler owns the action, so whatever the action captures by reference must stay valid as
  // long as the button can be clicked.
  button.OnClicked.AddHandler(this, [action = std::move(action)](auto&) { action(); });
  return button;
}

void ZBottomBar::AddUpsampling() {
  // Bound to the member by its address, with a range of 1 to 4 that is shown as "1x" to "4x".
  auto factor = std::make_unique<ZValueNumber<int>>(&upsamplingFactor, 1, 4);
  factor->format = "{0}x";
  factor->maximumIncrement = 10;
  upsampling = &Add<ZSwitcher>("upsampling", std::move(factor));
  AddLabeledControl(*this, Translate("Upsampling"), *upsampling);
  upsampling->MinClientSize.x = 60;
  upsampling->LayoutRatio.x = 0;
  upsampling->SetHelp(editor.GetDocumentation(
      "FUpsampling",
      "<name>Upsampling</name> processes the audio at a multiple of its sample rate. This lowers the aliasing that "
      "saturation and fast dynamics cause, but requires more CPU and induces latency. It also lets bands in the highs "
      "sound nearly the same at any sample rate: without it, they differ by 1 dB or more between 44.1 and 96 kHz, "
      "peaks one way and shelves the other."));
  upsampling->OnNotify.AddHandler(this, [this](auto&) {
    // The switcher has already written the new factor to the member when this runs.
    editor.Shell.SetUpsamplingFactor(upsamplingFactor);
    editor.Invalidate();
  });
}

void ZBottomBar::AddGainCompensation() {
  ZButton& agc = AddButton("AGC", "AGC",
                           editor.GetDocumentation("FAGC",
                                                   "<name>AGC button</name> enables the automatic gain compensation, "
                                                   "which keeps the output as loud as the input. So you can compare "
                                                   "settings without being misled by their loudness."),
                           [this] { editor.Shell.InitProcessing(); });
  agc.Switchable = true;
  // The state of the switch lives in the shell itself, so there is no copy for Actualise to
  // refresh, and the click has only to prepare the processing anew.
  agc.BindSwitchState(&editor.Shell.gainCompensation);

  // A plug-in without an output gain gets no "Set" button, and `setButton` stays null. The lambda
  // below reads the pointer on a click, which cannot come before it is assigned.
  if (!editor.Shell.FindOutputGain()) return;
  setButton = &AddButton(
      "SetAGC", Translate("Set"),
      Translate("<name>Set button</name> uses AGC (automatic gain compensation) processor to calculate ideal output "
                "gain to make the output audio loudness equal to the input level. If AGC is off, the button "
                "enables it temporarily. Feed the plugin with a universal signal meanwhile, in most cases white "
                "noise. Note that no single gain suits every kind of material."),
      [this] {
        constexpr uint8_t BatchKeys = ZKeys::Ctrl | ZKeys::Alt | ZKeys::Shift;
        // Comparing with the whole mask demands all three keys: Ctrl and Alt without Shift still
        // compute the gain for the current settings alone.
        if ((setButton->ClickKeys & BatchKeys) == BatchKeys)
          ProcessPresets(editor);
        else
          ComputeOutputGainByAGC(editor);
      });
}

void ZBottomBar::AddSlots() {
  // Widens the gap at the last button so far, which is "Set" or, without an output gain, "AGC".
  // The row must therefore have a control before this runs.
  row.GetControls().back()->LayoutSpace = ScaleX(GroupGap);
  auto& slots = row.Add<ZSelector>("presets");
  // The position in this list is the slot number that the selector writes to `selectedSlot`: 0 for
  // "A", 7 for "H".
  for (const char* name : {"A", "B", "C", "D", "E", "F", "G", "H"}) slots.AddItem(name);
  slots.SetValueReference(&selectedSlot);
  slots.SetFont(ZStdFont::Bold);
  slots.LayoutSpace = ScaleX(GroupGap);
  slots.SetHelp(editor.GetDocumentation(
      "FAHPresets",
      "<name>A to H buttons</name> switch between eight presets. Each of them holds all settings, so you can compare "
      "several versions quickly. They are saved with your project. To start B from A, click the copy icon, B, and the "
      "paste icon. \"Reset\" and \"Equalize\" can't be undone: do this before you try them."));
  slots.OnNotify.AddHandler(this, [this](auto&) {
    editor.Shell.SelectSlot(selectedSlot);
    CompleteSlotSwitch();
  });

  AddButton("AH", "A/B",
            Translate("<name>A/B button</name> switches between this and previous preset. You can do the same thing by "
                      "clicking on particular preset, but this makes it easier letting you close your eyes and listen, "
                      "hence avoiding prejudice."),
            [this] {
              // Here the shell picks the slot and `selectedSlot` is out of date until
              // CompleteSlotSwitch has read it back.
              editor.Shell.SwitchToPreviousPreset();
              CompleteSlotSwitch();
            });
  AddButton(
      "Morph", ZStdIcon::Arrow,
      editor.GetDocumentation("FAHMorphing",
                              "<name><img icon=arrow> button</name> blends the settings of the presets A, B, C and "
                              "D. Drag the marker between the corners that stand for them."),
      [this] { ShowABCDMorphing(editor, [this] { Actualise(); }); });
}

// Called after the shell has been asked for a slot. The selection is then read from the shell
// instead of being assumed: if "C" was clicked but the shell stays at "A", the selector returns
// from 2 to 0.
void ZBottomBar::CompleteSlotSwitch() {
  editor.Shell.CompleteSlotSwitch();
  Actualise();  // also when the slot could not be loaded
}

// Both commands end silently on a ZException, while exceptions of other types pass through
// IgnoreFailure.
void ZBottomBar::AddClipboard() {
  AddButton(
      "copy", ZStdIcon::ClipboardCopy,
      Translate("<name><img icon=clipboardcopy> button</name> copies current settings to clipboard. Other presets (A "
                "to H) and upsampling settings are not copied."),
      [this] { IgnoreFailure([this] { editor.Shell.CopySettingsToClipboard(); }); });
  AddButton(
      "paste", ZStdIcon::ClipboardPaste,
      Translate("<name><img icon=clipboardpaste> button</name> pastes settings from clipboard into current preset."),
      [this] { IgnoreFailure([this] { editor.Shell.PasteSettingsFromClipboard(); }); });
}

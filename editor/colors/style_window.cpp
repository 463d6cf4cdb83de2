/*
 * Edits a style while it is in use, so that each change shows at once. Main colours go into the
 * style's resource index, the style's name and scale into its configuration, and a definition file
 * into its resources; Reload then loads the style again and refreshes the windows. The
 * configuration written when the window opens is what Cancel reads back. The window for textured
 * styles adds a list of styles and two scale sliders, and fits itself to the screen again when the
 * scale changes.
 */
#include "editor/colors/style_window.h"

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/io/file_stream.h"
#include "core/module/module.h"
#include "core/text/formatter.h"
#include "editor/colors/color_select_button.h"
#include "editor/presets/preset_buttons.h"
#include "editor/presets/preset_previews.h"
#include "gui/base/open_dialogs.h"
#include "gui/dialogs/menu.h"
#include "gui/dialogs/message_box.h"
#include "gui/files/choose_file.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/styledtext/document.h"
#include "gui/styles/definition.h"
#include "gui/styles/textured_style.h"
#include "gui/widgets/fitting_scroller.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/tracker.h"

namespace {

constexpr double SmallestScale = 0.8, LargestScale = 2, ScaleStep = 0.01;
constexpr double LeastHeight = 0.65;  // of the editor in its host, as a part of its least width

/// Up to this scale, the editor's own buttons stay on the screen: the way back to this window is one of them.
double GetLargestScale(const ZControl* editor, ZVector2DT<double> scale) {
  // Without an editor, or before its least width is known, there is nothing to measure and the
  // full range is allowed.
  if (!editor || editor->Window->MinSize.x <= 0) return LargestScale;
  // The least width includes the present scale, which is divided out first. With 1200 pixels at a
  // scale of 1.5, the unscaled width is 800; a work area of 1440 by 900 then allows min(1440 /
  // 800, 900 / 520), about 1.73.
  const double unscaledWidth = editor->Window->MinSize.x / std::max(scale.x, scale.y);
  const ZRect area = editor->GetWorkArea();
  const double fitting = std::min(area.Width() / unscaledWidth, area.Height() / (unscaledWidth * LeastHeight));
  // Rounding down to a whole step keeps the result within what fits. The lower bound leaves the
  // unscaled size available even on a screen that is too small for it.
  return std::clamp(std::floor(fitting / ScaleStep) * ScaleStep, 1.0, LargestScale);
}

/// Shows `error` when `action` throws.
void ChooseDefinitionFile(ZControl& owner, ZFileMode mode, const char* title, const char* error,
                          std::function<void(const ZString& path)> action) {
  ChooseFile(owner, "BaseStyleLoadDialog", mode, Translate(title), Translate("Style definition files"), "zrf",
             [&owner, error, action = std::move(action)](const ZString& path) {
               try {
                 action(path);
               } catch (const ZException&) {
                 ZMessageDialogWindow::ShowError(Translate(error), &owner);
               }
             });
}

/// A click on the current style selects it anew: its file may have been edited.
struct StyleListBox : ZStringListBox {
  using ZStringListBox::ZStringListBox;

  void OnItemAction(const ZSystemEvent& event, int index) override {
    // The comparison comes before the base class handles the click, which may make the clicked row
    // the current one. Afterwards, a first click could no longer be told from a repeated one.
    if (event.Type == ZSystemEvent::LeftDown && index == GetCurrentIndex())
      OnSelect.Post(GlobalEventProcessor, {{nullptr, this}});
    ZStringListBox::OnItemAction(event, index);
  }
};

ZPanel& AddPanel(ZLayout& column, const char* name, const char* caption) {
  auto& panel = column.Add<ZPanel>(name);
  panel.SetCaption(Translate(caption));
  panel.LayoutRatio.y = 0;
  return panel;
}

}  // namespace

// The part that both windows share. It adds no controls, so that the textured window can arrange
// its own.
ZBaseStyleConfiguration::ZBaseStyleConfiguration(ZControl* owner, ZBaseStyle& style, WithoutControls)
    : ZControl(nullptr, "ZBaseStyleConfiguration"), EditedStyle(style), mainColors(style.GetMainColors()) {
  TopLevel.InitializeWindow(owner, Translate("Style configuration"), true);
  SaveSubControlState = false;
  // This must happen before any edit, since OnCancelClick restores the style from it.
  style.WriteConfiguration(Configuration);
}

ZBaseStyleConfiguration::ZBaseStyleConfiguration(ZControl* owner, ZBaseStyle& style)
    : ZBaseStyleConfiguration(owner, style, WithoutControls()) {
  AddMainColors(*this);
  auto& row = AddLayout<ZLayoutHorizontal>();
  auto& load = row.Add<ZButton>("loaddef", "Load definition");
  load.SetHelp(Translate("<name>Load definition button</name> loads style resource from a file."));
  load.OnClicked.AddHandler(this, [this](auto&) { OnLoadDefinitionClick(); });
  auto& save = row.Add<ZButton>("savedef", "Save definition");
  save.SetHelp(Translate("<name>Save definition button</name> saves current style resource into a file."));
  save.OnClicked.AddHandler(this, [this](auto&) { OnSaveDefinitionClick(); });
  AddOkAndCancel(row);
}

// The caller chooses the place: the window itself in the plain version, a panel in the scroller in
// the textured one.
void ZBaseStyleConfiguration::AddMainColors(ZControl& panel) {
  PresetManager.Setup(ZModuleUser()->GetMakerDataPath(), "zbasestyleconfiguration",
                      [this](const ZStoreRecord& record) { StorePreset(record); });
  PresetManager.OnChange.AddHandler(this, [this](auto&) { Notify(); });
  CreatePresetsButton({PresetManager, CreateStylePresetImage}, panel);

  // The position in this table is also the index into `mainColors` and the argument of
  // GetMainColorKey, so a change of order here would put the texts beside the wrong colours.
  constexpr struct {
    const char *label, *help;
  } Colors[] = {
      {"General control background",
       "<name>General control background</name> is the color of buttons that are on, of check marks, and of the lines "
       "that show values."},
      {"Control title background",
       "<name>Control title background</name> is the color of the windows' titles. It also tints those of panels."},
      {"Background of editors",
       "<name>Background of editors</name> tints the ground of graphs. That stays as light or dark as the style has "
       "it, even with black."},
      {"Highlight of selectors",
       "<name>Highlight of selectors</name> tints the selected rows of lists. They, too, stay as light or dark as "
       "they are."},
  };
  panel.AddLayout<ZLayoutGrid>(4);
  for (int i = 0; i < std::ssize(Colors); i++) {
    // The button edits the element of `mainColors` in place, and OnMainColorChanged then carries
    // it into the style.
    auto& button = panel.Add<ZColorSelectButton>(Format("maincoloreditor{0}", i), &mainColors[i]);
    AddLabeledControl(panel, Translate(Colors[i].label), button);
    button.SetCaption(Format(Translate("Main color {0}"), i));
    button.SetHelp(Translate(Colors[i].help));
    button.MinClientSize.y = 32;
    // The colour belongs to the style, so the button keeps no copy of its own in the saved state.
    button.EnableSaveState = false;
    button.OnNotify.AddHandler(this, [this](auto&) { OnMainColorChanged(); });
  }
}

void ZBaseStyleConfiguration::AddOkAndCancel(ZLayout& row) {
  auto& ok = row.Add<ZButton>("ok", ZStdIcon::Ok);
  ok.SetHelp(Translate("<name><img icon=ok> button</name> accepts the settings and closes the window."));
  // The edits are in effect already, so accepting them only has to close the window. Cancel needs
  // a handler because it must undo them first.
  ok.ModalValue = ZResult::Ok;
  ok.SetDefault();
  auto& cancel = row.Add<ZButton>("cancel", ZStdIcon::Cancel);
  cancel.SetHelp(Translate("<name><img icon=cancel> button</name> cancels any changes."));
  cancel.OnClicked.AddHandler(this, [this](auto&) { OnCancelClick(); });
  ok.LayoutRatio.y = cancel.LayoutRatio.y = 0;
}

// Makes the style's altered data take effect. The scale is compared before and after loading, so
// that the window is laid out anew only when loading has changed it.
void ZBaseStyleConfiguration::Reload() {
  const ZVector2DT<double> oldScale = EditedStyle.GetResize();
  EditedStyle.Load(EditedStyle.Owner);
  // An exception from Load leaves before this line. OnCancelClick comes through here too, so a
  // cancelled window also counts as changed.
  Changed = true;
  // A loaded definition or another style may bring its own colours, and the buttons show what is
  // in `mainColors`.
  mainColors = EditedStyle.GetMainColors();
  if (EditedStyle.Owner) RefreshStyleOnWindows(*EditedStyle.Owner, &EditedStyle);
  if (EditedStyle.GetResize() != oldScale) OnScaleChanged();
  Invalidate();
}

// A preset that lacks a key leaves that colour as it is. All colours are read before
// OnMainColorChanged is called, so a preset costs one reload and not one for each colour.
void ZBaseStyleConfiguration::StorePreset(const ZStoreRecord& record) {
  for (int i = 0; i < std::ssize(mainColors); i++) {
    const ZString key = Format("value{0}", i);
    if (record.saving)
      record.item.SetAttribute(key, ToHexadecimal(mainColors[i]));
    else if (const ZString* text = record.item.FindAttribute(key))
      mainColors[i] = ParseHexadecimal(*text);
  }
  if (!record.saving) OnMainColorChanged();
}

void ZBaseStyleConfiguration::OnMainColorChanged() {
  // The colours must be in the index before Reload, which overwrites `mainColors` with those that
  // the style has after loading.
  ZXMLItem& root = EditedStyle.CheckStyleResources().GetIndex();
  for (int i = 0; i < std::ssize(mainColors); i++) root.SetAttribute(GetMainColorKey(i), ToHexadecimal(mainColors[i]));
  Reload();
}

void ZBaseStyleConfiguration::OnCancelClick() {
  // The style is restored and reloaded before the window closes, so the other windows are back to
  // their old look by then.
  EditedStyle.ReadConfiguration(Configuration);
  Reload();
  TopLevel.Close(ZResult::Cancel);
}

void ZBaseStyleConfiguration::OnLoadDefinitionClick() {
  ChooseDefinitionFile(*this, ZFileMode::Load, "Load style definition", "Error loading specified style definition.",
                       [this](const ZString& path) {
                         ZStdFileStream file(path, ZStdFileStream::Mode::Read);
                         // If this throws, Reload is skipped and ChooseDefinitionFile shows the
                         // error.
                         EditedStyle.LoadResources(file);
                         Reload();
                       });
}

void ZBaseStyleConfiguration::OnSaveDefinitionClick() {
  ChooseDefinitionFile(*this, ZFileMode::Save, "Save style definition", "Error saving specified style definition.",
                       [this](const ZString& path) {
                         ZFileReplacement file(path);
                         EditedStyle.SaveResources(file.Stream());
                         // This is reached only when SaveResources has written everything without
                         // an exception.
                         file.Commit();
                       });
}

// `texturedStyle` is the same object as the base's `EditedStyle`, kept under its full type. The
// upper limits of the sliders come from the owner's work area at opening and stay the same while
// the window is open.
ZTexturedStyleConfiguration::ZTexturedStyleConfiguration(ZControl* owner, ZTexturedStyle& style)
    : ZBaseStyleConfiguration(owner, style, WithoutControls()),
      texturedStyle(style),
      ResizeXValue(1, SmallestScale, GetLargestScale(owner, style.GetResize()), ScaleStep),
      ResizeYValue(1, SmallestScale, GetLargestScale(owner, style.GetResize()), ScaleStep) {
  constexpr ZPoint FrameCaptionAndButtons{16, 76};
  // The button row is added to the window and not to the scroller, so that Ok and Cancel stay in
  // view while the rest scrolls.
  auto& buttons = AddLayout<ZLayoutBottom>();
  body = &Add<ZFittingScroller>("body", FrameCaptionAndButtons);
  SetClientControl(body);

  auto& column = body->Container.AddLayout<ZLayoutVertical>();
  auto& warning = column.Add<ZStaticMultiLine>(
      "warning", StyledContent(Translate("The same value for X and Y keeps the proportions.")));
  warning.LayoutRatio.y = 0;
  warning.Plastic = true;
  AddStyleList(column);
  AddSizePanel(column);
  AddMainColors(AddPanel(column, "colors", "Color settings"));
  AddOkAndCancel(buttons);
  // This has to wait until `body` and `StyleList` exist, as it reads the first and sets the
  // second.
  FitOnScreen();
}

void ZTexturedStyleConfiguration::AddStyleList(ZLayout& column) {
  StyleList = &column.Add<StyleListBox>("styles");
  StyleList->SetCaption(Translate("Available styles"));
  StyleList->MinClientSize.x = 300;
  for (const ZString& name : texturedStyle.GetAvailableStyles()) StyleList->Emplace(name);
  // The row is selected before the handler is attached, so that opening the window does not load
  // the style again.
  SelectStyleInUse();
  StyleList->OnSelect.AddHandler(this, [this](auto&) { OnStyleSettingsChanged(); });
}

void ZTexturedStyleConfiguration::AddSizePanel(ZLayout& column) {
  ZPanel& panel = AddPanel(column, "size", "Size");
  const auto addSlider = [&](const char* name, const char* label, ZValueStepPercents& value, double scale) {
    value.Set(scale);
    auto& slider = panel.Add<ZTracker>(name, value);
    slider.LayoutRatio.y = 0;
    AddLabeledControl(panel, label, slider);
    // A new scale moves and stretches the slider, which would change the value under the pointer again. So a drag
    // takes effect when it ends.
    slider.OnNotify.AddHandler(this, [this, &slider](auto&) {
      // A change without mouse capture, such as one by keyboard, takes effect at once.
      if (!slider.HasMouseCapture()) return OnStyleSettingsChanged();
      // In a drag from 1.00 to 1.20, the notifications on the way only keep this watch running.
      // The first tick after the release stops it and posts once more; with the capture gone, that
      // notification reaches OnStyleSettingsChanged with 1.20.
      dragWatch.EveryTick([this, &slider] {
        if (slider.HasMouseCapture()) return;
        dragWatch.Stop();
        slider.PostNotify();
      });
    });
  };
  addSlider("resizex", "X", ResizeXValue, EditedStyle.GetResize().x);
  addSlider("resizey", "Y", ResizeYValue, EditedStyle.GetResize().y);
}

void ZTexturedStyleConfiguration::OnStyleSettingsChanged() {
  ZXMLItem configuration;
  // Starting from the style's present configuration keeps the settings that this window does not
  // show. Only the three attributes below are replaced.
  EditedStyle.WriteConfiguration(configuration);
  configuration.SetAttribute("Style", StyleList->GetCurrentItemText());
  configuration.SetAttribute("ResizeX", ResizeXValue.Get());
  configuration.SetAttribute("ResizeY", ResizeYValue.Get());
  try {
    EditedStyle.ReadConfiguration(configuration);
    Reload();
  } catch (const ZException&) {
    // The list goes back to the style that is really in use, and the exception travels on to
    // whoever reports it.
    SelectStyleInUse();
    throw;
  }
}

void ZTexturedStyleConfiguration::SelectStyleInUse() {
  for (int i = 0; i < StyleList->Count(); i++)
    if (EqualNoCase(StyleList->GetItem(i).Text, texturedStyle.GetStyleName())) StyleList->SetSelected(i, false);
}

void ZTexturedStyleConfiguration::OnScaleChanged() {
  // The old sizes belong to the former scale and would keep the window too large after scaling
  // down. A maximized window keeps its size.
  MinSize = {};
  if (!TopLevel.IsWindowMaximized()) Size = {};
  FitOnScreen();
}

void ZTexturedStyleConfiguration::FitOnScreen() {
  // On a low screen the list gives way, so that the sliders below it can be seen without scrolling.
  constexpr int HeightWithFullList = 460;
  // The threshold grows with the scale: at 1.5 the room must be 690 pixels high for eight rows,
  // otherwise the list asks for two.
  StyleList->MinVisibleRows = body->GetRoom().y >= ScaleY(HeightWithFullList) ? 8 : 2;
  // The flag is cleared first, so that PrepareForDisplay works out the least size again with the
  // new number of rows. The window is moved last, when its size is settled.
  TopLevel.MinimalSizeComputed = false;
  TopLevel.PrepareForDisplay();
  MoveInsideArea(*this, Pos, GetWorkArea());
}

void ShowStyleConfiguration(ZBaseStyle& style, ZControl& owner, std::function<void(bool)> onClosed) {
  std::unique_ptr<ZBaseStyleConfiguration> window;
  if (auto* const textured = dynamic_cast<ZTexturedStyle*>(&style))
    window = std::make_unique<ZTexturedStyleConfiguration>(&owner, *textured);
  else
    window = std::make_unique<ZBaseStyleConfiguration>(&owner, style);
  // The reference is taken before the window is moved into the dialog. Moving the pointer leaves
  // the window where it is, so the reference holds for as long as the window exists, which must
  // include the call of `onClosed`.
  const bool& changed = window->Changed;
  ShowDialog(owner, std::move(window), [&changed, onClosed = std::move(onClosed)](int) { onClosed(changed); });
}

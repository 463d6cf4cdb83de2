// The caption bar of a textured style. The style paints the bar and its text; an invisible panel lies over it and holds
// the buttons, from the right edge on: Close, Maximize, Minimize, Collapse, Help, then the control's own caption
// buttons from the last to the first.

#include <bit>

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "gfx/clip_scope.h"
#include "gui/base/caption_button.h"
#include "gui/files/choose_file.h"
#include "gui/help/documentation.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/styles/snapshot.h"
#include "gui/styles/textured_style.h"
#include "gui/widgets/button.h"
#include "gui/widgets/panel.h"

namespace {

constexpr int GroupGap = 8;  // between groups of buttons, at 100 %

/// What the style keeps for a control with a caption. Panel and buttons are the control's descendants.
class CaptionBar : public ZStyleData, public ZEventTarget {
 public:
  explicit CaptionBar(ZControl& control);
  /// Places the panel, and creates, updates or hides each button.
  void Update(const ZElementCaption& element);

  ZControlRef<ZPanel> Panel;

 private:
  using Action = std::function<void()>;

  /// Puts the button next in the row. A new one gets the actions.
  ZButton& ShowButton(ZControlRef<>& slot, const ZString& name, const ZSharedContent& content, ZPoint minClientSize,
                      const Action& click, const Action& rightClick);
  void UpdateStandardButtons();
  void UpdateCustomButton(ZCaptionButton& description, int index);
  void OnDoubleClick();
  void OnHelp();

  // The bar belongs to this control's StyleData, so the reference does not outlive its target.
  ZControl& control;
  ZControlRef<> closeButton, maximizeButton, minimizeButton, collapseButton, helpButton;
  // Counts the buttons placed in the current Update, so that no gap is put before the first one.
  int shownButtons = 0;
};

// Null when the control has no style data, when the data is of another class, or when the bar's
// panel is gone. PrepareControl answers each of these with a new bar if the control needs a
// caption.
CaptionBar* FindBar(const ZControl& control) {
  auto* bar = dynamic_cast<CaptionBar*>(control.StyleData.get());
  return bar && bar->Panel ? bar : nullptr;
}

// Compares with the whole mask, so one or two of the modifier keys are not enough.
bool AreAllModifiersHeld() {
  return (ZControl::GetModifierKeys() & ZKeys::Modifiers) == ZKeys::Modifiers;
}

CaptionBar::CaptionBar(ZControl& control) : Panel(&control.Add<ZPanel>("CaptionPanel", false)), control(control) {
  Panel->EnableSaveState = false;
  Panel->CaptionElement = Panel->KeepOnDeleteChildren = Panel->Overlay = Panel->UseParentHelp = true;
  Panel->OnDoubleClick.AddHandler(this, [this](auto&) { OnDoubleClick(); });
}

// Collapsing comes first: a collapsable window is collapsed by a double click and not maximized.
void CaptionBar::OnDoubleClick() {
  if (control.Collapsable)
    control.ToggleCollapsed();
  else if (control.IsWindow() && (control.GetHelpFlags() & ZCaptionFlags::Maximize))
    control.TopLevel.ToggleMaximize();
}

void CaptionBar::OnHelp() {
  if (!AreAllModifiersHeld()) return control.ShowContextHelp(1, control);
  // The callback refers to the control and not to this bar, which ReleaseControl may have deleted
  // by the time a file is chosen.
  ChooseFile(control, "generatedocumentation", ZFileMode::Save, Translate("Generate documentation"),
             Translate("HTM files"), "htm",
             [&control = control](const ZString& path) { GenerateDocumentation(control, path); });
}

void CaptionBar::Update(const ZElementCaption& element) {
  Panel->Pos = {element.ContentLeftBorder, element.ContentTopBorder};
  Panel->MinSize = {};
  // What the borders leave of the bar: a control 400 wide with borders of 4 and 6 gets a panel of
  // 390, and an image height of 30 with borders of 3 and 2 gives 25.
  Panel->Size = {control.GetSize().x - element.ContentRightBorder - element.ContentLeftBorder,
                 element.CaptionImageHeight - element.ContentBottomBorder - element.ContentTopBorder};
  // ShowButton adds a layout for each button it places, so the layouts of the previous update have
  // to go first, and the count starts again with them.
  Panel->ClearLayouts();
  shownButtons = 0;
  UpdateStandardButtons();
  // The row grows from the right edge to the left, so going backwards leaves the first custom
  // button leftmost. The cast makes an empty list start at -1, which skips the loop.
  for (int i = static_cast<int>(control.CaptionButtons.size()) - 1; i >= 0; --i)
    UpdateCustomButton(*control.CaptionButtons[i], i);
  Panel->SetVisible(true);
}

// A button is created once and then reused. Its handlers are attached only at creation, so the
// actions passed in later calls are ignored, and those of the first call must not capture anything
// that lasts for one update only.
ZButton& CaptionBar::ShowButton(ZControlRef<>& slot, const ZString& name, const ZSharedContent& content,
                                ZPoint minClientSize, const Action& click, const Action& rightClick) {
  if (!slot) {
    auto& created = Panel->Add<ZButton>(name, content);
    slot = &created;
    created.SetControlType(ZControlType::CaptionButton);
    created.LayoutRatio.x = 0;
    created.TabStop = created.HasUsageHelp = false;
    created.OnClicked.AddHandler(this, [click](auto&) { click(); });
    created.OnRightClick.AddHandler(this, [rightClick](auto&) { rightClick(); });
  }
  auto& button = static_cast<ZButton&>(*slot);
  button.SetContent(content);
  button.SetVisible(true);
  // Measured anew each time: the text or the style's scale may have changed.
  button.MinClientSize = minClientSize;
  button.MinSize = {};
  button.Size = button.GetStyle().GetDefaultControlSize(button);
  button.AdaptSize();
  // The order of the calls is the order of the buttons from the right edge on.
  Panel->AddLayout<ZLayoutRight>().PrepareControl(button);
  shownButtons++;
  return button;
}

void CaptionBar::UpdateStandardButtons() {
  const auto update = [&](ZControlRef<>& slot, bool shown, const char* name, ZStdIcon icon, const Action& click,
                          const Action& rightClick = {}) -> ZButton* {
    // A button without a right click action of its own does the same for both mouse buttons.
    if (shown) return &ShowButton(slot, name, icon, {}, click, rightClick ? rightClick : click);
    // Hidden and not deleted, so the slot stays filled and the button can return with its
    // handlers.
    if (slot) slot->SetVisible(false);
    return nullptr;
  };
  const auto wanted = [&](uint8_t flag) { return control.IsWindow() && (control.GetHelpFlags() & flag); };

  update(closeButton, wanted(ZCaptionFlags::Close), "Close", ZStdIcon::Close,
         [this] { control.TopLevel.CloseIfAllowed(); });
  // A window that can be resized in one direction only, has a shape or is collapsed gets no such
  // button.
  const bool canMaximize = !control.IsCollapsed() && !control.TopLevel.WindowShape && control.TopLevel.ResizableX &&
                           control.TopLevel.ResizableY;
  if (ZButton* button = update(maximizeButton, wanted(ZCaptionFlags::Maximize) && canMaximize, "Maximize",
                               ZStdIcon::Maximize, [this] { control.TopLevel.ToggleMaximize(); })) {
    button->Switchable = true;
    // Set again with each update, since the window can also be maximized by other means than this
    // button, such as a double click on the panel.
    button->SetSwitched(control.TopLevel.IsWindowMaximized());
  }
  update(minimizeButton, wanted(ZCaptionFlags::Minimize) && control.TopLevel.CanMinimize(), "Minimize",
         ZStdIcon::Minimize, [this] { control.TopLevel.Minimize(); });
  update(collapseButton, control.Collapsable, "Collapse", ZStdIcon::Collapse, [this] { control.ToggleCollapsed(); });
  // Does not go through `wanted`, because controls that are no windows may have a help button too.
  update(
      helpButton, (control.GetHelpFlags() & ZCaptionFlags::Help) && !control.UseParentHelp, "Help", ZStdIcon::Help,
      [this] { OnHelp(); },
      [this] {
        // With all modifiers held, the left button writes the documentation and the right one a
        // snapshot. A plain right click does nothing, which is why this action is given
        // explicitly: without it the right button would fall back to OnHelp.
        if (AreAllModifiersHeld()) SaveWindowSnapshot(control);
      });
}

void CaptionBar::UpdateCustomButton(ZCaptionButton& description, int index) {
  if (description.GapBefore && shownButtons > 0)
    Panel->AddLayout<ZLayoutOccupyBorder>(0, 0, control.ScaleX(GroupGap), 0);
  // The description deletes its button, so the button's events never find it gone.
  const Action forward = [this, &description] {
    const auto& clicked = static_cast<ZButton&>(*description.Button);
    // The button has written a bound variable itself, which others may have changed since.
    if (description.Switch && !description.SwitchState.IsBound()) description.SwitchState.Set(clicked.IsSwitched());
    // Copied before the event is fired, so that its handlers find the keys of this very click in
    // the description.
    description.ClickKeys = clicked.ClickKeys;
    description.OnClick.Fire({{nullptr, &control}, &description});
  };
  ZButton& button = ShowButton(description.Button, Format("Button{0}", index), description.Content,
                               description.MinClientSize, forward, forward);
  button.Help = description.Help;
  // Has to follow ShowButton, which makes every button visible and would bring a hidden one back.
  button.SetVisible(description.Visible);
  button.SetEnabled(description.Enabled);
  button.Switchable = description.Switch;
  if (!description.Switch) return;
  button.Unswitchable = description.Unswitchable;
  // The empty value takes back switched content that an earlier update may have set.
  button.SetSwitchedContent(description.HasSwitchedContent ? std::optional(description.SwitchedContent) : std::nullopt);
  button.BindSwitchState(description.SwitchState);
}

/// `rect` narrowed on both sides to `width`, if it is wider.
ZRect Centered(ZRect rect, int width) {
  // A rectangle 100 wide narrowed to 60 loses 20 on each side. The division rounds down, so an odd
  // difference leaves the result one pixel wider than `width`, never narrower.
  const int margin = std::max(rect.Width() - width, 0) / 2;
  return {rect.left + margin, rect.top, rect.right - margin, rect.bottom};
}

/// The control's title as the bar shows it, but for its colour.
ZContentData GetTitle(const ZControl& control, const ZElementCaption& caption) {
  // A copy, so the font, border and alignment set below do not reach the control's own content.
  ZContentData content = *control.GetCaptionContent();
  content.font = caption.CaptionFont;
  content.border = ZPoint();
  content.alignment = ZAlignment::LeftCenter;
  return content;
}

/// At most this many. It is asked before the control is placed, which is when Help and Maximize may be dropped.
int CountStandardButtons(const ZControl& control) {
  // Of a control that is no window only the help flag counts, in line with UpdateStandardButtons.
  uint8_t flags = control.IsWindow() ? control.GetHelpFlags() : control.GetHelpFlags() & ZCaptionFlags::Help;
  if (!control.IsWindow() || !control.TopLevel.CanMinimize()) flags &= ~ZCaptionFlags::Minimize;
  if (control.UseParentHelp) flags &= ~ZCaptionFlags::Help;
  // One for each flag left, and one more for Collapsable: a window that may be minimized, with
  // Close, Minimize and Help and a collapse button, gives 4.
  return std::popcount<uint8_t>(flags & ZCaptionFlags::All) + control.Collapsable;
}

}  // namespace

ZPoint ZTexturedStyle::GetMinimalControlSize(const ZControl& control) const {
  const ZPoint size = ZBaseStyle::GetMinimalControlSize(control);
  const ZElementCaption* caption = FindCaptionElement(control.GetControlType(), control.GetCaptionType());
  // A caption whose FitText is not positive makes no demand on the width.
  if (!caption || caption->FitText <= 0) return size;

  ZDrawer drawer = control.CreateDrawer();
  const int around = 2 * elements.CaptionButton.Image.Border.x + GetTables().Metrics[ZStyleMetric::DefLayoutSpace];
  const auto measure = [&](const ZSharedContent& content) { return content->ComputeSize(drawer).x + around; };
  // FitText caps what a long title may claim. With caption borders of 4 and 4, `around` 14, a
  // title of 300, FitText 120 and three standard buttons with icons of 12, this is 8 + 14 + 120 +
  // 3 * 26 = 220.
  int width = caption->ContentLeftBorder + caption->ContentRightBorder + around +
              std::min(GetTitle(control, *caption).ComputeSize(drawer).x, caption->FitText) +
              CountStandardButtons(control) * measure(ZStdIcon::Close);
  for (const auto& button : control.CaptionButtons) {
    if (!button->Visible) continue;
    width += std::max(measure(button->Content), control.ScaleX(button->MinClientSize.x) + around);
    if (button->GapBefore) width += control.ScaleX(GroupGap);
  }
  // Only the width can grow; the height stays that of the base style.
  return {std::max(size.x, SubtractBorder(control, false, width)), size.y};
}

void ZTexturedStyle::PrepareControl(ZControl& control) {
  ZBaseStyle::PrepareControl(control);
  const ZElementCaption* element = FindCaptionElement(control.GetControlType(), control.GetCaptionType());
  // Controls that neither need a caption nor hold data from an earlier one are left alone.
  if (!element && !control.StyleData) return;
  const ZSuspendLayout suspended(control);  // the control is being placed just now
  if (element && !FindBar(control)) control.StyleData = std::make_unique<CaptionBar>(control);
  // Looked up again, since the bar may have been created just now. It is still null if the control
  // needs no caption and its data is not a usable bar.
  CaptionBar* bar = FindBar(control);
  if (element)
    bar->Update(*element);
  else if (bar)
    bar->Panel->SetVisible(false);
}

void ZTexturedStyle::ReleaseControl(ZControl& control) {
  // The panel goes first, because the bar holds the reference that leads to it. After the reset it
  // would stay behind in the control, with buttons whose actions point to a deleted bar.
  if (CaptionBar* bar = FindBar(control)) delete bar->Panel.Get();
  control.StyleData.reset();
}

ZControl* ZTexturedStyle::GetCaptionButtonControl(const ZCaptionButton& button) const {
  return button.Button;
}

void ZTexturedStyle::DrawCaptionText(const ZElementCaption& caption, const ZControl& control, ZDrawer& drawer,
                                     uint8_t state) {
  const CaptionBar* bar = FindBar(control);
  if (!bar) return;
  const ZPanel& panel = *bar->Panel;
  // The panel's rectangles are relative to the panel, whereas the text is drawn in the control's
  // coordinates.
  const ZPoint offset = {panel.Pos.x, panel.Pos.y + caption.CaptionTextOffset};
  const ZRect free = panel.BorderRect.Moved(offset.x, offset.y);  // what the buttons leave

  ZContentData content = GetTitle(control, caption);
  content.ownTextColor = WithStateAlpha(caption.CaptionTextColor, state);
  ZRect rect = free;
  if (caption.CenterText) {
    const int width = content.ComputeSize(drawer).x;
    // The title is centred in the whole bar if the buttons leave room there, otherwise in the free
    // part. In a bar of 400 with 300 free, a title of 150 spans 125 to 275 and stays. One of 250
    // would span 75 to 325, so it moves to 25 to 275.
    const ZRect inWholeBar = Centered(panel.LayoutRect.Moved(offset.x, offset.y), width);
    rect = inWholeBar.Intersect(free) == inWholeBar ? inWholeBar : Centered(free, width);
  }
  // Cuts a title that is too long at the first button, instead of letting it run on beneath the
  // buttons.
  const ZClipScope clip(drawer, {free.left, 0, free.right, caption.CaptionImageHeight - 1});
  // Styled or custom content and content with an image draws itself. Plain text takes the call
  // below, which applies the caption's own colour operation.
  if (content.styledText || content.custom || content.image.index() != 0) return content.Draw(drawer, rect);
  drawer.AlignedTextOut(*GetFont(caption.CaptionFont), rect, content.GetText(),
                        ZTextFlags::Middle | ZTextFlags::SingleLine, *content.ownTextColor, caption.CaptionTextOp);
}

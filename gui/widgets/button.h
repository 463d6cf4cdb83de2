// Push buttons and switch buttons.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/values/value_storage.h"
#include "gui/base/control_content.h"

class ZButton;

/// The standard buttons of dialogs. Each has its text, icon and modal value.
enum class ZStdButton { Ok, Cancel, Close, Yes, No, Process };

/// Switch buttons that share one number: a member is on while the number equals its `SwitchedValue`.
///
///     auto modes = std::make_shared<ZButtonGroup>(&settings.mode);
///     left.JoinGroup(modes, 0);
///     right.JoinGroup(modes, 1);
class ZButtonGroup {
 public:
  explicit ZButtonGroup(ZValueStorage<int> number) : number(number) {}

  int Get() const { return number.Get(); }
  /// Repaints the members whose state changes.
  void Set(int value);

 private:
  friend class ZButton;
  ZValueStorage<int> number;
  std::vector<ZControlRef<ZButton>> members;
};

/// Clicked with the left mouse button or with Enter, in both cases on release.
///
///     panel.Add<ZButton>("reset", Translate("Reset")).OnClicked.AddHandler(this, [this](auto&) { Reset(); });
class ZButton : public ZControlContent {
 public:
  ZButton(ZControl* parent, const ZString& name, const ZSharedContent& content = ZString());
  ZButton(ZControl* parent, const ZString& name, ZStdButton kind);

  /// Posted for every click, also by Enter and by auto-repeat. Handlers belong here and not on ZControl::OnClick, which
  /// only reports releases of the left mouse button. A switchable button posts `OnNotify` first.
  ZEvent<ZOnClickParams> OnClicked;
  /// ZSystemEvent::ClickKeys of the last click. They may be up by the time its handlers run.
  uint8_t ClickKeys = 0;

  /// The result with which a click closes the window: a ZResult or a number of the owner's. 0 closes nothing.
  int ModalValue = 0;
  bool Switchable = false;    // a click toggles the switched state
  bool Unswitchable = false;  // a member of a group may be switched off, which writes `UnswitchedValue`
  int SwitchedValue = 0;
  int UnswitchedValue = -1;

  // The overlay of a button without background (see SetButtonLook).
  ZStdColor BackgroundColor = ZStdColor::Shape;
  bool IdleHighlight = false;  // a faint overlay even while the pointer is elsewhere
  bool NoOverlay = false;

  /// Makes this a plain push button again. A bound switch flag is cleared.
  void SetPushButtonMode();
  /// Enter clicks this button when the focused control does not use the key. Its text becomes bold.
  void SetDefault();

  bool IsSwitched() const;
  /// Does not notify.
  void SetSwitched(bool on);
  /// Binds or sets the switched state (ZValueStorage::Assign). The caller sets `Switchable` if clicks shall toggle it.
  void BindSwitchState(const ZValueStorage<bool>& state);
  /// Makes the button a switchable member of the group.
  void JoinGroup(std::shared_ptr<ZButtonGroup> group, int switchedValue);
  void SetUnswitchedValue(int value);
  /// Shown instead of the main content while the button is switched; std::nullopt removes it.
  void SetSwitchedContent(const std::optional<ZSharedContent>& content);

  /// Toggles, posts the events and closes the window, as far as each applies. `at` is in window coordinates.
  virtual void Click(ZPoint at = {});

  ZSharedContent GetContent() const override;
  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;
  uint8_t GetDrawState() const override;
  void PaintBackground(ZDrawer& drawer) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  bool ProcessUnhandledInput(const ZSystemEvent& event) override;
  void CancelPress() override;
  ZCursorChoice GetCursor(ZPoint) override { return ZStdCursor::Link; }

 protected:
  void OnContentChanged(ZSharedContent& content) override;

  // Called after the pressed state has changed, with window coordinates.
  virtual void OnMousePressed(ZPoint) {}
  virtual void OnMouseReleased(ZPoint at);
  virtual void OnKeyPressed(ZPoint) {}
  virtual void OnKeyReleased(ZPoint at) { Click(at); }

  bool pressedByMouse = false;
  bool pressedByEnter = false;

 private:
  bool ProcessEnter(const ZSystemEvent& event);

  ZValueStorage<bool> switchState = false;  // unused in a group
  std::shared_ptr<ZButtonGroup> group;
  std::optional<ZSharedContent> switchedContent;
};

/// Clicks on the press and then repeatedly while held, faster and faster.
class ZRepeaterButton : public ZButton {
 public:
  using ZButton::ZButton;

  int InitialDelayMs = 200;
  int MinimalIntervalMs = 40;

  /// The tick of the timer.
  void Refresh() override;
  void CancelPress() override;

 protected:
  void OnMousePressed(ZPoint at) override { StartRepeating(at); }
  void OnKeyPressed(ZPoint at) override { StartRepeating(at); }
  void OnMouseReleased(ZPoint) override { StopRepeating(); }
  void OnKeyReleased(ZPoint) override { StopRepeating(); }

 private:
  void StartRepeating(ZPoint at);
  void StopRepeating();

  int intervalMs = 0;  // 0 while not repeating
};

/// A large button with an icon, a bold title and an explanation. Title and explanation are styled text.
class ZButtonWithInfo : public ZButton {
 public:
  ZButtonWithInfo(ZControl* parent, const ZString& name, const ZString& title, const ZString& info,
                  std::optional<ZStdIcon> icon = std::nullopt);
};

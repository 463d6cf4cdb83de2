#pragma once

#include <optional>

#include "gui/widgets/control_value.h"

/// The mouse and keyboard handling that tracker, knob, rotator, value button and arrow slider share.
///
/// A drag is relative: the value follows the movement while the hidden pointer is held in place, so the edge of the
/// screen never ends it. Ctrl or the middle button make it finer. The wheel and the arrow keys step, Home and End go to
/// the ends, the right button resets, and Shift + click opens the text entry. So does a click on the number, which can
/// also be dragged, upwards or to the right.
class ZDraggedValue : public ZControlValue {
 public:
  bool IsDragging() const { return drag.has_value(); }

  ZPoint GetMinimalContentSize() override;
  bool ProcessInput(const ZSystemEvent& event) override;
  void CancelPress() override;
  bool StepsByArrows() const override { return true; }
  ZCursorChoice GetCursor(ZPoint at) override;
  bool HasHelp() const override { return true; }

 protected:
  /// How the members of the family differ.
  struct Rules {
    int stepsPerPixel = 4;  // 1 in a fine drag
    int stepsPerNotch = 1;
    bool escapeRestores = false;  // Esc and Backspace during a drag restore the value at the press
  };
  enum class Button { Left, Right, Middle };
  /// Exists only while the button is down.
  struct Drag {
    Button button;
    bool absolute;         // the tracker's: the value jumps to the pointer
    ZPoint anchor;         // where the pointer is held, in control coordinates
    Range start;           // the positions at the press
    ZPoint stepsPerPixel;  // to the right and upwards
    bool limitsExchanged = false;
    std::optional<ZPoint> restoredAt;  // where the pointer was when Esc restored the value
  };

  ZDraggedValue(ZControl* parent, const ZString& name, ZControlType type, const Rules& rules, ZValueHolder value,
                ZValueHolder maxValue = {});

  /// Whether the point lies where a plain click opens the text entry.
  virtual bool IsOnValueText(ZPoint) const { return false; }
  virtual bool DragsHorizontally() const { return false; }
  /// The cursor while there is no drag and a click would not open the text entry.
  virtual ZCursorChoice GetIdleCursor(ZPoint at);
  /// Whether a click with these modifiers, in control coordinates, opens the text entry.
  bool AsksForTextEntry(ZPoint at, uint8_t keys) const;

  /// The room to ask for when the value's text is as wide as `width`: a number gets all that it needs, but a long name
  /// is shortened instead of widening the window.
  int LimitTextWidth(int width) const;

  /// For usage help: the line, or none when text entry is disabled.
  const char* IfTextEntry(const char* line) const { return TextEntryEnabled ? line : nullptr; }

  void BeginDrag(Button button, const ZSystemEvent& event, bool absolute = false);
  /// Whether a press asks for the text entry. That opens on the release, unless the number is dragged.
  bool PressText(const ZSystemEvent& event);
  /// Whether the left button comes up from a click: neither from a drag nor outside, where a press is given up.
  bool EndsClick(const ZSystemEvent& event) const;
  /// Ends the drag that this button began. False when there is none.
  bool EndDrag(Button button);
  /// Whether the pointer only trembles since Esc has restored the value. The drag goes on with the next real movement.
  bool KeepsRestoredValue(const ZSystemEvent& event);
  /// The limit that the running drag holds when it began with `limit`.
  Limit HeldLimit(Limit limit) const;
  void OnLimitsExchanged() override;

  std::optional<Drag> drag;

 private:
  Limit LimitFor(const ZSystemEvent& event) const;
  /// Whether the move turns the press on the number into a drag.
  bool DragsText(const ZSystemEvent& event);
  bool IsUnsteady(ZPoint moved) const;
  void DragTo(const ZSystemEvent& event);
  bool ProcessKey(const ZSystemEvent& event);
  void RestoreDragStart(ZPoint pointer);

  const Rules rules;
  std::optional<ZPoint> textPress;  // on the number
};

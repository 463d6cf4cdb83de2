// Mouse, keys, clipboard and context menu of an edit.
#include "core/base/exception.h"
#include "core/io/clipboard.h"
#include "core/text/code_points.h"
#include "gui/dialogs/menu.h"
#include "gui/dialogs/message_box.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/scroll_bar.h"

namespace {

// Refresh flips the cursor once in each interval, so a full blink takes two of them, 400 ms.
constexpr int BlinkMilliseconds = 200;

bool IsLetterOrDigitKey(uint32_t key) {
  return (key >= 'A' && key <= 'Z') || (key >= '0' && key <= '9');
}

// Raises each unit below the space to a space and so keeps the length: "a\tb\nc" becomes "a b c".
// PasteFromClipboard has already joined "\r\n" into "\n"; otherwise such a line break would leave
// two spaces.
ZString ToSingleLine(const ZString& text) {
  std::u16string units = text.ToWide();
  for (char16_t& unit : units) unit = std::max(unit, u' ');
  return ZString::FromWide(units);
}

}  // namespace

// What the edit does not use up goes on to the base class. The focus events and Hidden are acted
// on here and still passed on.
bool ZEdit::ProcessInput(const ZSystemEvent& event) {
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
      MoveCursor(PositionFromPoint(ToControl(event)), event.Shift());
      return true;
    case ZSystemEvent::MouseMove:
      if (!LeftPressed) break;
      DragCursorTo(PositionFromPoint(ToControl(event)));
      return true;
    case ZSystemEvent::LeftDoubleClick:
      // This drops the old selection and places the cursor first, because SelectWord grows the
      // word from the cursor.
      MoveCursor(PositionFromPoint(ToControl(event)), false);
      model.SelectWord();
      return true;
    case ZSystemEvent::RightDown:
      return true;
    case ZSystemEvent::RightUp:
      ShowContextMenu();
      return true;
    case ZSystemEvent::MouseWheel:
      if (multiLine) return verticalBar.ProcessInput(event);
      break;
    case ZSystemEvent::KeyDown:
      // Editing keys are tried only after the keys that merely move or copy, and not at all in a
      // read-only edit. A key that both decline goes to the base class.
      if (ProcessKeyDown(event) || (!readOnly && ProcessEditingKey(event))) return true;
      break;
    case ZSystemEvent::KeyUp:
      if (UsesKeyUp(event)) return true;
      break;
    case ZSystemEvent::Character:
      TypeCharacter(event.Char);
      return true;
    case ZSystemEvent::FocusGained:
    case ZSystemEvent::FocusLost:
    case ZSystemEvent::Hidden:
      SetBlinking(event.Type == ZSystemEvent::FocusGained);
      break;
    default:
      break;
  }
  return ZControl::ProcessInput(event);
}

// The keys that work in read-only edits too.
bool ZEdit::ProcessKeyDown(const ZSystemEvent& event) {
  const bool select = event.Shift();
  // With characters selected, Left and Right without Shift go to the edge of the selection instead
  // of one step on. With 3 to 7 selected and the cursor at 7, Left goes to 3, not to 6.
  const bool leavesSelection = !select && model.GetSelection().length > 0;
  const auto moveByLines = [&](int count) {
    if (multiLine) MoveCursorByLines(count, select);
    return multiLine;
  };
  switch (event.KeyCode) {
    case ZKeyCode::Left:
      MoveCursor(leavesSelection ? model.GetSelection().start : model.GetPreviousPosition(), select);
      return true;
    case ZKeyCode::Right:
      MoveCursor(leavesSelection ? model.GetSelection().End() : model.GetNextPosition(), select);
      return true;
    case ZKeyCode::Home:
      MoveCursor(GetCursorLine().start, select);
      return true;
    case ZKeyCode::End:
      MoveCursor(GetCursorLine().End(), select);
      return true;
    case ZKeyCode::Up:
    case ZKeyCode::Down:
      // Who types a text must not lose it to another control, though a single line has nowhere to go.
      return moveByLines(event.KeyCode == ZKeyCode::Up ? -1 : 1) || !readOnly;
    case ZKeyCode::PageUp:
      return moveByLines(-GetVisibleLineCount());
    case ZKeyCode::PageDown:
      return moveByLines(GetVisibleLineCount());
    case 'A':
      if (!event.Ctrl()) return false;
      // INT_MAX stands for the end of the text. Cursor and selection end then coincide, so
      // Shift+Left afterwards shortens the selection by one character.
      SetCursor(INT_MAX);
      SetSelection(0, model.GetCursor());
      return true;
    case 'C':
      if (!event.Ctrl() || !ClipboardCommands) return false;
      CopyToClipboard();
      return true;
    default:
      return false;
  }
}

bool ZEdit::ProcessEditingKey(const ZSystemEvent& event) {
  switch (event.KeyCode) {
    case ZKeyCode::Backspace:
      model.DeleteBackward();
      FinishEdit();
      return true;
    case ZKeyCode::Delete:
      model.DeleteForward();
      FinishEdit();
      return true;
    case ZKeyCode::Tab:
      // Only Ctrl+Tab types a tab. Plain Tab is declined, so the base class still gets it.
      if (event.Ctrl()) TypeText("\t");
      return event.Ctrl();
    case ZKeyCode::Enter:
      // The result of Post decides whether the key counts as used; on false it goes on to the base
      // class.
      if (!multiLine) return OnEnterKey.Post(GlobalEventProcessor, {{nullptr, this}});
      TypeText("\n");
      return true;
    case 'V':
      // V and X are used up without Ctrl too, for the same reason as the letters in the default
      // case.
      if (event.Ctrl() && ClipboardCommands) PasteFromClipboard();
      return true;
    case 'X':
      if (event.Ctrl() && model.HasSelection()) Cut();
      return true;
    default:
      // Their characters follow as input of their own; the keys must not work as shortcuts too.
      return event.KeyCode == ZKeyCode::Space || IsLetterOrDigitKey(event.KeyCode);
  }
}

// Claims the release of keys whose press the edit handles, so that the base class does not act on
// half a keystroke. Enter in a single-line edit counts only while OnEnterKey has handlers, in step
// with the key press.
bool ZEdit::UsesKeyUp(const ZSystemEvent& event) const {
  if (readOnly) return false;
  switch (event.KeyCode) {
    case ZKeyCode::Backspace:
    case ZKeyCode::Space:
    case ZKeyCode::End:
    case ZKeyCode::Home:
    case ZKeyCode::Left:
    case ZKeyCode::Right:
    case ZKeyCode::Delete:
    case ZKeyCode::Up:
    case ZKeyCode::Down:
      return true;
    case ZKeyCode::Enter:
      return multiLine || OnEnterKey.HasHandlers();
    default:
      return IsLetterOrDigitKey(event.KeyCode);
  }
}

void ZEdit::TypeCharacter(char16_t unit) {
  // The stored half is taken out whatever comes next, so it can only join the unit directly after
  // it. A first half followed by "a" is dropped, and just the "a" is typed.
  const char16_t firstHalf = std::exchange(pendingSurrogate, 0);
  if (readOnly || unit < ' ' || !filter->Accept(unit)) return;
  if (IsHighSurrogate(unit))
    pendingSurrogate = unit;
  else if (!IsLowSurrogate(unit))
    TypeText(ZString::FromChar(unit));
  else if (firstHalf)
    TypeText(ZString::FromChar(firstHalf) + ZString::FromChar(unit));
}

void ZEdit::TypeText(const ZString& text) {
  // The selected characters do not count, since Insert replaces them. At a maximum of 10, a full
  // text with 3 units selected takes one more character (10 - 3 + 1 = 8); without a selection it
  // refuses it (11). A surrogate pair needs room for two units.
  if (model.GetText().Length() - model.GetSelection().length + text.Length() > maxLength) return;
  model.Insert(text);
  FinishEdit();
}

void ZEdit::FinishEdit() {
  // The lines hold positions in the text, so they are renewed before anything looks up the cursor
  // in them. The notification comes last, when handlers find the edit in its final state.
  RecomputeLines();
  EnsureCursorVisible();
  Invalidate();
  PostNotify();
}

// Each move without `select` also puts the anchor at the cursor, and a later move with `select`
// starts from there: a click at 3 and a Shift+click at 7 select 3 to 7.
void ZEdit::MoveCursor(int position, bool select) {
  model.SetCursor(position);
  if (select)
    model.ExtendSelectionToCursor();
  else
    model.ClearSelection();
  EnsureCursorVisible();
  Invalidate();
}

void ZEdit::DragCursorTo(int position) {
  // A pointer that trembles within one character must not undo the selection of a double click.
  if (position != model.GetCursor()) MoveCursor(position, true);
}

// Keeps the horizontal place in pixels, not in characters. With the cursor 25 pixels into its line
// and characters 10 pixels wide in the target line, two fit, and the cursor lands behind the
// second. The count is cut at the first and last line; if that leaves the same line, cursor and
// selection stay as they are. Before the edit is placed there are no lines to move in.
void ZEdit::MoveCursorByLines(int count, bool select) {
  if (lines.Count() == 0) return;
  const int from = lines.FindLine(model.GetCursor());
  const int to = std::clamp(from + count, 0, lines.Count() - 1);
  if (to == from) return;
  const ZTextRuler ruler = GetRuler();
  const int start = lines.lines[from].start;
  const int x = ruler.MeasureTextWidth({start, model.GetCursor() - start});
  MoveCursor(lines.lines[to].start + ruler.FitTextChars(lines.lines[to], x), select);
}

void ZEdit::SetBlinking(bool on) {
  // Spares a repaint when focus loss or hiding reaches an edit that is not blinking.
  if (!on && !TimerRunning) return;
  cursorShown = on;
  SetTimer(on ? BlinkMilliseconds : 0);
  Invalidate();
}

void ZEdit::Refresh() {
  // While another window is active, what the user types does not arrive here.
  const bool show = TimerRunning && TopLevel.IsActive() && !cursorShown;
  // Repaints only when the state flips. In an inactive window the first tick hides the cursor and
  // later ones cost nothing.
  if (std::exchange(cursorShown, show) != show) InvalidateRectangle(GetTextRect());
}

bool ZEdit::CopyToClipboard() {
  const ZTextRange selection = model.GetSelection();
  // This asks for the mask character itself, not IsMasked, so a multi-line edit that has one
  // copies nothing either.
  if (selection.length == 0 || MaskCharacter != 0) return false;
  try {
    ZClipboard::SetText(GetText().Mid(selection.start, selection.length));
    return true;
  } catch (const ZException& error) {
    ZMessageDialogWindow::ShowError(error.message, this);
    return false;
  }
}

void ZEdit::PasteFromClipboard() {
  ZString pasted;
  try {
    pasted = ZClipboard::GetText();
  } catch (const ZException& error) {
    return ZMessageDialogWindow::ShowError(error.message, this);
  }
  // Pairs go first; replacing single "\r" before them would turn each "\r\n" into two line feeds.
  pasted.ReplaceNoCase("\r\n", "\n");
  pasted.ReplaceChar('\r', "\n");
  // The selection goes before the length is taken, so its room is available to the pasted text. A
  // failure to read the clipboard has returned by now and leaves the selection alone.
  const bool removed = model.DeleteSelection();
  const int length = model.GetText().Length();
  if (length < maxLength) {
    if (!multiLine) pasted = ToSingleLine(pasted);
    pasted.Filter(*filter);
    // The filter has run before the cut, so refused characters use up no room. SnapToCharacter
    // keeps the cut from splitting a surrogate pair; the paste then ends one unit short of the
    // maximum.
    model.Insert(pasted.Mid(0, SnapToCharacter(pasted, maxLength - length)));
  }
  if (removed || length < maxLength) FinishEdit();
}

void ZEdit::Cut() {
  // Without clipboard commands, or with a mask, Cut just deletes. Otherwise a failed copy keeps
  // the text, which would be lost.
  const bool copies = ClipboardCommands && MaskCharacter == 0;
  if (copies && !CopyToClipboard()) return;
  model.DeleteSelection();
  FinishEdit();
}

void ZEdit::ShowContextMenu() {
  // The menu is shown modeless and outlives this call, so the edit owns it. The next right click
  // replaces it.
  contextMenu = std::make_unique<ZMenu>();
  const auto add = [this](const char* text, ZStdIcon icon, bool enabled, std::function<void()> command) {
    ZMenuItem& item = contextMenu->AddCommand(Translate(text), icon, std::move(command));
    item.Id = contextMenu->Count() - 1;
    item.Enabled = enabled;
  };
  add("Copy", ZStdIcon::ClipboardCopy, model.HasSelection() && ClipboardCommands, [this] { CopyToClipboard(); });
  add("Paste", ZStdIcon::ClipboardPaste, !readOnly && ClipboardCommands, [this] { PasteFromClipboard(); });
  add("Cut", ZStdIcon::Delete, !readOnly && model.HasSelection(), [this] { Cut(); });
  add("Clear", ZStdIcon::Cancel, !readOnly && !GetText().IsEmpty(), [this] {
    // Emptying the text also brings the cursor to 0 and clears the selection; FinishEdit then
    // reports it like typing.
    model.SetText({});
    FinishEdit();
  });
  contextMenu->TopLevel.ShowModeless(this);
}

// Text edits of one or several lines.
//
//     auto& name = panel.Add<ZEdit>("name", preset.name);
//     name.OnNotify.AddHandler(this, [&](auto&) { preset.name = name.GetText(); });
//
// OnNotify is posted after every change that the user makes; changes by code are silent.
#pragma once

#include "core/base/char_filter.h"
#include "gui/base/control.h"
#include "gui/widgets/edit_text.h"

class ZButton;
class ZKeyboardControl;
class ZScrollBar;

class ZEdit : public ZControl {
 public:
  /// The key button opens the on-screen keyboard.
  explicit ZEdit(ZControl* parent, const ZString& name = ZString(), const ZString& text = ZString(),
                 bool withKeyButton = true);
  ~ZEdit() override;

  /// Posted for Enter in a single-line edit. Without a handler the key goes to the window's default button.
  ZEvent<ZOnNotifyParams> OnEnterKey;

  ZString Hint;                // shown while the edit is empty and has no focus
  char16_t MaskCharacter = 0;  // a single-line edit shows it in place of every character; nothing can be copied
  int ContentLines = 1;        // the edit asks for room for that many
  bool ClipboardCommands = true;

  ZString GetText() const { return model.GetText(); }
  /// Clears the selection, unless the text is exactly the present one. Takes a text of any length.
  void SetText(const ZString& text);
  /// Limits typing and pasting, and cuts the present text. In UTF-16 units.
  void SetMaxLength(int length);
  /// The characters that may be typed and pasted.
  void SetFilter(const ZCharFilter& newFilter) { filter = &newFilter; }
  const ZCharFilter& GetFilter() const { return *filter; }
  void SetReadOnly(bool on);
  void SetMultiLine(bool on);
  bool IsMultiLine() const { return multiLine; }
  void SetWrapLines(bool on);
  void SetCenterText(bool on);

  /// The text with its cursor and selection.
  const ZEditText& GetModel() const { return model; }
  void SetCursor(int position);
  /// Selects the characters from `anchor` up to `end`, which may lie beyond the text.
  void SetSelection(int anchor, int end);
  void SelectAll() { SetSelection(0, INT_MAX); }
  void ClearSelection();
  /// The position before which a click at this point puts the cursor.
  int PositionFromPoint(ZPoint point) const;
  /// The first visible character of a single-line edit; in a multi-line edit, the pixels hidden at the left and the
  /// lines hidden at the top.
  ZPoint GetScrollPosition() const { return scroll; }

  /// Both show failures of the clipboard in an error box. False when nothing was copied.
  bool CopyToClipboard();
  void PasteFromClipboard();

  /// Takes over text, cursor, selection and all settings but read-only.
  void CopyFrom(const ZEdit& source);
  /// Makes an on-screen keyboard in `parent` that types into this edit.
  ZKeyboardControl& CreateKeyboard(ZControl& parent);
  /// Opens a keyboard with a copy of the edit, whose text is taken over when that window hides.
  void ShowKeyboardWindow();

  ZPoint GetMinimalContentSize() override;
  uint8_t GetExpandFlags() override { return multiLine ? ZExpand::Both : ZExpand::X; }
  void UpdatePlacement() override;
  void Paint(ZDrawer& drawer) override;
  /// Blinks the cursor.
  void Refresh() override;
  bool ProcessInput(const ZSystemEvent& event) override;
  bool EditsText() const override { return !readOnly; }
  ZCursorChoice GetCursor(ZPoint) override { return ZStdCursor::IBeam; }
  bool HasHelp() const override { return true; }
  void GetUsageHelp(ZXMLItem& item) const override;
  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;

 protected:
  /// The part of the client area that holds the text.
  virtual ZRect GetTextRect() const;

 private:
  // edit.cpp
  bool IsMasked() const { return MaskCharacter != 0 && !multiLine; }
  /// Measures the text as it is shown.
  ZTextRuler GetRuler() const;
  int GetLineHeight() const;
  int GetVisibleLineCount() const;
  /// Of a single-line edit, the whole text.
  ZTextRange GetCursorLine() const;
  void RecomputeLines();
  void UpdateScrollBars();
  void EnsureCursorVisible();
  /// After a change of the options that decide the shape.
  void UpdateShape();

  // edit_input.cpp
  bool ProcessKeyDown(const ZSystemEvent& event);
  bool ProcessEditingKey(const ZSystemEvent& event);
  bool UsesKeyUp(const ZSystemEvent& event) const;
  void TypeCharacter(char16_t unit);
  /// Does nothing when the text would become too long.
  void TypeText(const ZString& text);
  /// Follows every change that the user makes to the text.
  void FinishEdit();
  void MoveCursor(int position, bool select);
  void MoveCursorByLines(int count, bool select);
  void DragCursorTo(int position);
  void SetBlinking(bool on);
  void ShowContextMenu();
  void Cut();

  // edit_paint.cpp
  void ScrollLineToCursor(const ZTextRuler& ruler);
  /// `rect` is the line's; the text begins `shift` pixels left of it.
  void PaintLine(ZDrawer& drawer, const ZTextRuler& ruler, ZTextRange line, const ZRect& rect, int shift,
                 bool withCursor) const;
  ZString GetDisplayText(ZTextRange range) const;

  ZEditText model;
  ZEditLines lines;  // of a multi-line edit that has been placed
  ZPoint scroll;
  int maxLength = INT_MAX;
  const ZCharFilter* filter = &ZCharFilter::AllFilter;
  bool readOnly = false, multiLine = false, wrapLines = true, centerText = false;
  bool cursorShown = false;
  char16_t pendingSurrogate = 0;  // the first half of a character that is being typed
  ZScrollBar &verticalBar, &horizontalBar;
  ZButton* keyButton = nullptr;
  std::unique_ptr<ZMenu> contextMenu;
  std::unique_ptr<ZKeyboardControl> keyboardWindow;
};

class ZMultiLineEdit : public ZEdit {
 public:
  explicit ZMultiLineEdit(ZControl* parent, const ZString& name = ZString(), const ZString& text = ZString(),
                          bool withKeyButton = true);
};

// The model of a text edit: text, cursor, selection and lines. It knows no control and no font.
//
// Positions are indices of UTF-16 units. A surrogate pair counts as one character: no position lies between its halves.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "core/base/string.h"

/// Limits `position` to the text and moves it back when it would split a surrogate pair.
int SnapToCharacter(const ZString& text, int position);

/// A run of a text.
struct ZTextRange {
  int start = 0, length = 0;

  int End() const { return start + length; }
  friend bool operator==(const ZTextRange&, const ZTextRange&) = default;
};

/// A text with its cursor and selection.
class ZEditText {
 public:
  explicit ZEditText(ZString text = {}) : text(std::move(text)) {}

  const ZString& GetText() const { return text; }
  /// Keeps the cursor within the new text and clears the selection.
  void SetText(ZString newText);

  int GetCursor() const { return cursor; }
  void SetCursor(int position) { cursor = SnapToCharacter(text, position); }
  /// The positions one character before and after the cursor, limited to the text.
  int GetPreviousPosition() const { return SnapToCharacter(text, cursor - 1); }
  int GetNextPosition() const;

  /// A selection exists from the first selecting action on, even while it holds no character.
  bool HasSelection() const { return selectionEnd >= 0; }
  /// Limited to the text. Without a selection, the empty range at the cursor.
  ZTextRange GetSelection() const;
  int GetSelectionAnchor() const { return anchor; }
  int GetSelectionEnd() const { return selectionEnd; }
  /// Both may lie beyond the text; a negative end selects nothing.
  void SetSelection(int newAnchor, int newEnd);
  void ClearSelection() { SetSelection(cursor, -1); }
  void ExtendSelectionToCursor() { selectionEnd = cursor; }
  /// Selects the letters and digits around the cursor, which stays where it is.
  void SelectWord();

  /// False when no character was removed.
  bool DeleteSelection();
  /// Backspace and Delete: they remove the selected characters, or else the one beside the cursor.
  void DeleteBackward() { DeleteTowards(GetPreviousPosition()); }
  void DeleteForward() { DeleteTowards(GetNextPosition()); }
  /// Replaces the selection and leaves the cursor behind the new text.
  void Insert(const ZString& inserted);

 private:
  void DeleteTowards(int position);

  ZString text;
  int cursor = 0;
  int anchor = 0;
  int selectionEnd = -1;
};

/// Measures runs of one text. Control characters and the second half of a surrogate pair have no width.
class ZTextRuler {
 public:
  using CharacterWidth = std::function<double(char32_t)>;

  ZTextRuler(ZString text, CharacterWidth characterWidth)
      : text(std::move(text)), characterWidth(std::move(characterWidth)) {}

  const ZString& GetText() const { return text; }
  /// The widths of characters add up before the sum is rounded, as they do when the text is drawn.
  int MeasureTextWidth(ZTextRange range) const;
  /// How many units of the range fit into `limit` pixels.
  int FitTextChars(ZTextRange range, int limit) const;
  /// How many units from `start` on make a wrapped line, with the blank or line feed that ends it. At least one
  /// character, however narrow the line is.
  int FitTextWords(int start, int limit) const;
  /// The lowest position, not below `lowest`, from which the text up to `end` fits into `limit` pixels.
  int FitTextBackward(int lowest, int end, int limit) const;

 private:
  double GetWidthAt(int index) const;

  ZString text;
  CharacterWidth characterWidth;
};

/// The lines of a multi-line edit. A line does not include the line feed or blank at which it ends.
struct ZEditLines {
  ZEditLines() = default;
  /// Without `wrapWidth` the text breaks at line feeds only. Gives at least one line.
  ZEditLines(const ZTextRuler& ruler, std::optional<int> wrapWidth);

  int Count() const { return static_cast<int>(lines.size()); }
  /// The first line that holds `position` or ends at it; -1 without lines.
  int FindLine(int position) const;

  std::vector<ZTextRange> lines;
  int widestLine = 0;  // in pixels; only measured without wrapping
};

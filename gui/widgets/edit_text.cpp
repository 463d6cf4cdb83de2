/*
 * Holds the text of an edit and works out where its characters and lines fall. Edits go through
 * the selection: deleting one character first selects it, and inserting first deletes what is
 * selected. The cursor is snapped when it is set, while selection ends are stored as given and
 * snapped when read. The ruler adds up character widths, and the line table is built from its
 * answers, so the table must be rebuilt after each change of text or width.
 */
#include "gui/widgets/edit_text.h"

#include <algorithm>
#include <cmath>

#include "core/base/char_filter.h"
#include "core/base/string_compare.h"
#include "core/text/code_points.h"

namespace {

// SnapToCharacter(cursor + 1) would fall back to the cursor in front of a surrogate pair and never
// pass it, so the step forward takes both halves.
int GetPositionAfter(const ZString& text, int position) {
  return std::min(position + (SplitsPair(text, position + 1) ? 2 : 1), text.Length());
}

bool IsWordCharacter(char16_t character) {
  return ZCharFilter::AlphaStrictFilter.Accept(GetBaseLetter(character));
}

bool IsBreak(char16_t character) {
  return character <= ' ';
}

}  // namespace

int SnapToCharacter(const ZString& text, int position) {
  position = std::clamp(position, 0, text.Length());
  return SplitsPair(text, position) ? position - 1 : position;
}

void ZEditText::SetText(ZString newText) {
  text = std::move(newText);
  // Setting the cursor to its own value fits it to the new text: 8 becomes 5 in a text of 5 units.
  // ClearSelection then takes the anchor from it.
  SetCursor(cursor);
  ClearSelection();
}

int ZEditText::GetNextPosition() const {
  return GetPositionAfter(text, cursor);
}

ZTextRange ZEditText::GetSelection() const {
  if (!HasSelection()) return {cursor, 0};
  // The ends may be in either order: anchor 7 and end 3 give start 3 and length 4.
  const int start = SnapToCharacter(text, std::min(anchor, selectionEnd));
  return {start, SnapToCharacter(text, std::max(anchor, selectionEnd)) - start};
}

void ZEditText::SetSelection(int newAnchor, int newEnd) {
  anchor = newAnchor;
  selectionEnd = newEnd;
}

void ZEditText::SelectWord() {
  SetSelection(cursor, cursor);
  while (IsWordCharacter(text[anchor - 1])) anchor--;
  while (IsWordCharacter(text[selectionEnd])) selectionEnd++;
}

bool ZEditText::DeleteSelection() {
  const ZTextRange selection = GetSelection();
  text.Delete(selection.start, selection.length);
  SetCursor(selection.start);
  ClearSelection();
  return selection.length > 0;
}

void ZEditText::DeleteTowards(int position) {
  // Backspace at 3 selects from 3 back to 2. At the start of the text both ends are equal, and
  // nothing is removed.
  if (GetSelection().length == 0) SetSelection(cursor, position);
  DeleteSelection();
}

void ZEditText::Insert(const ZString& inserted) {
  DeleteSelection();
  text.Insert(cursor, inserted);
  // Only now is the text long enough for this position, which SetCursor would otherwise cut.
  // Inserting "XYZ" over "bc" in "abcd" gives "aXYZd" with the cursor at 4.
  SetCursor(cursor + inserted.Length());
  ClearSelection();
}

double ZTextRuler::GetWidthAt(int index) const {
  const char32_t character = GetCodePointAt(text, index);
  const bool isControl = character < ' ' && character != '\t';
  return isControl ? 0 : characterWidth(character);
}

int ZTextRuler::MeasureTextWidth(ZTextRange range) const {
  double width = 0;
  for (int i = range.start; i < range.End(); i++) width += GetWidthAt(i);
  // Three characters of 6.4 pixels measure 19, not the 18 that rounding each would give.
  return static_cast<int>(std::lround(width));
}

int ZTextRuler::FitTextChars(ZTextRange range, int limit) const {
  int position = range.start;
  double width = 0;
  for (; position < range.End(); position++) {
    width += GetWidthAt(position);
    if (std::lround(width) > limit) break;
  }
  return position - range.start;
}

int ZTextRuler::FitTextWords(int start, int limit) const {
  int afterBreak = start;
  double width = 0;
  for (int position = start; position < text.Length(); position++) {
    // Noted before the width is checked, so a blank that itself overflows still ends this line.
    // For "one two" at 10 pixels each and a limit of 30, the line takes 4 units.
    if (IsBreak(text[position])) afterBreak = position + 1;
    width += GetWidthAt(position);
    if (text[position] == '\n' || std::lround(width) > limit)
      return (afterBreak > start ? afterBreak : std::max(position, GetPositionAfter(text, start))) - start;
  }
  return text.Length() - start;
}

int ZTextRuler::FitTextBackward(int lowest, int end, int limit) const {
  int position = end;
  double width = 0;
  while (position > lowest && std::lround(width += GetWidthAt(position - 1)) <= limit) position--;
  // When only the second half of a pair was taken in, the position moves forward past it.
  return SplitsPair(text, position) ? position + 1 : position;
}

ZEditLines::ZEditLines(const ZTextRuler& ruler, std::optional<int> wrapWidth) {
  const ZString& text = ruler.GetText();
  for (int start = 0, end = 0; start < text.Length(); start = end) {
    if (wrapWidth) {
      end = start + ruler.FitTextWords(start, *wrapWidth);
    } else {
      const int lineFeed = text.FindChar('\n', start);
      end = lineFeed < 0 ? text.Length() : lineFeed + 1;
    }
    // A blank at the very end of the text stays in its line, so the cursor can stand behind it.
    // Wrapped after the blank, "ab cd" gives {0, 2} and {3, 2}, but "ab " alone gives {0, 3}.
    const bool endsWithBreak = text[end - 1] == '\n' || (end < text.Length() && IsBreak(text[end - 1]));
    lines.push_back({start, end - start - endsWithBreak});
    if (!wrapWidth) widestLine = std::max(widestLine, ruler.MeasureTextWidth(lines.back()));
  }
  // Gives the cursor a line behind a final line feed: "a\n" has the lines {0, 1} and {2, 0}.
  if (text.IsEmpty() || text[text.Length() - 1] == '\n') lines.push_back({text.Length(), 0});
}

int ZEditLines::FindLine(int position) const {
  // The ends of the lines ascend, which the binary search needs. With ends 2 and 5, position 2 is
  // in the first line and 3 in the second.
  const auto line = std::ranges::lower_bound(lines, position, {}, &ZTextRange::End);
  return std::min(static_cast<int>(line - lines.begin()), Count() - 1);
}

// Painting an edit. Only what can be seen is laid out, however long the text is.
#include "core/text/code_points.h"
#include "gfx/clip_scope.h"
#include "gui/widgets/edit.h"

void ZEdit::Paint(ZDrawer& drawer) {
  const ZRect rect = GetTextRect(), clip = drawer.GetClipRect();
  const ZTextRuler ruler = GetRuler();
  // Lines and characters at the edges may be only partly in view, so drawing is limited to the
  // text area. The old clip rectangle is put back at the end.
  drawer.SetClipRect(clip.Intersect(rect));
  if (model.GetText().IsEmpty() && TopLevel.GetFocusedControl() != this) {
    const uint8_t flags = ZTextFlags::Middle | ZTextFlags::SingleLine | (centerText ? ZTextFlags::Center : 0);
    drawer.AlignedTextOut(*drawer.GetStyleFont(static_cast<int>(ZStdFont::Italic)), rect, Hint, flags,
                          GetColor(ZStdColor::Text), ZColorOp::Alphablend);
  } else if (multiLine) {
    // Where a long word is broken without a blank, one position is both the end of a line and the
    // start of the next. FindLine settles on the first, so the cursor is drawn once.
    const int cursorLine = lines.FindLine(model.GetCursor()), height = GetLineHeight();
    for (int i = scroll.y, y = rect.top; i < lines.Count() && y <= rect.bottom; i++, y += height)
      PaintLine(drawer, ruler, lines.lines[i], {rect.left, y, rect.right, y + height - 1}, scroll.x, i == cursorLine);
  } else {
    ScrollLineToCursor(ruler);
    // Here scroll.x counts characters, not pixels: the line simply begins at that character and
    // needs no shift.
    PaintLine(drawer, ruler, {scroll.x, model.GetText().Length() - scroll.x}, rect, 0, true);
  }
  drawer.SetClipRect(clip);
}

void ZEdit::ScrollLineToCursor(const ZTextRuler& ruler) {
  // One pixel is kept back so that a cursor behind text that fills the room still falls inside.
  const int cursor = model.GetCursor(), room = GetTextRect().Width() - 1;
  // After a deletion at the end, what was hidden at the left comes back into the room.
  const int last = ruler.FitTextBackward(0, model.GetText().Length(), room);
  // With characters of 10 pixels and room for 50, moving from the start to position 9 scrolls to
  // 4. If the text was scrolled to 7 and is cut to 8 characters with the cursor at its end, `last`
  // is 3 and the view returns to 3.
  scroll.x = ruler.FitTextBackward(std::min({scroll.x, cursor, last}), cursor, room);
}

void ZEdit::PaintLine(ZDrawer& drawer, const ZTextRuler& ruler, ZTextRange line, const ZRect& rect, int shift,
                      bool withCursor) const {
  // The characters in view, with one more for the part of it that may show at the right edge.
  const int start = line.start + ruler.FitTextChars(line, shift - 1);
  // For a shift of 25, a width of 50 and characters of 10 pixels, `start` is 2 and `fitting` is 7.
  // Characters 2 to 7 are drawn, beginning 5 pixels left of the rectangle.
  const int fitting = ruler.FitTextChars(line, shift + rect.Width());
  const ZTextRange shown{start, std::min(line.start + fitting + 1, line.End()) - start};

  int left = rect.left - shift + ruler.MeasureTextWidth({line.start, start - line.start});
  if (centerText) left += std::max(rect.Width() - ruler.MeasureTextWidth(shown), 0) / 2;
  // Positions outside the shown run are moved to its nearer end. A selection that lies wholly
  // before or after the run thus gets no width.
  const auto getX = [&](int position) {
    return left + ruler.MeasureTextWidth({start, std::clamp(position, start, shown.End()) - start});
  };
  const ZColor color = GetColor(ZStdColor::Text);
  const auto drawText = [&](ZColor textColor) {
    drawer.AlignedTextOut(GetFont(), {left, rect.top, std::max(rect.right, getX(shown.End())), rect.bottom},
                          GetDisplayText(shown), ZTextFlags::Middle | ZTextFlags::SingleLine, textColor,
                          ZColorOp::Alphablend);
  };
  drawText(color);

  const ZTextRange selection = model.GetSelection();
  // Right edges are inclusive, hence the 1 taken off; equal ends give an empty rectangle.
  const ZRect selected = {getX(selection.start), rect.top, getX(selection.End()) - 1, rect.bottom};
  if (!selected.IsEmpty()) {
    const ZClipScope clip(drawer, selected);
    drawer.FillRectangle(selected, color, ZColorOp::Alphablend);
    // The same run is drawn again at the same place, clipped to the selection, so no letter shifts
    // when the selection changes.
    drawText(GetColor(ZStdColor::Light));
  }
  // Since getX limits the position to the run, the lines above the cursor's would show a cursor at
  // their ends without `withCursor`.
  if (withCursor && cursorShown && model.GetCursor() >= start) {
    const int x = getX(model.GetCursor());
    drawer.FillRectangle({x, rect.top, x + std::max(ScaleX(1), 1) - 1, rect.bottom}, color, ZColorOp::Invert);
  }
}

// A surrogate pair that begins inside the range is shown whole, and as one mask character.
ZString ZEdit::GetDisplayText(ZTextRange range) const {
  const ZString& text = model.GetText();
  std::u16string shown;
  for (int i = range.start; i < range.End(); i++) {
    const char32_t character = GetCodePointAt(text, i);
    // Left out because the ruler gives these characters no width; drawing them would shift all
    // that follows.
    if (character < ' ' && character != '\t') continue;
    shown += IsMasked() ? MaskCharacter : text[i];
    if (!IsMasked() && SplitsPair(text, i + 1)) shown += text[i + 1];
  }
  return ZString::FromWide(shown);
}

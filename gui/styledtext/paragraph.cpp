/*
 * Turns the runs of a paragraph into one sequence of elements, has it broken into lines and paints
 * those lines. Measure and Draw each build the sequence and the layout afresh, and nothing is kept
 * between calls, so changed runs need no invalidation here. Draw may lay out without justification
 * where Measure keeps it.
 */
#include "gui/styledtext/paragraph.h"

#include "core/text/code_points.h"
#include "gfx/drawer.h"
#include "gfx/font.h"
#include "gfx/span_ops.h"
#include "gfx/text_layout.h"
#include "gui/styledtext/background.h"

namespace {

/// The characters and objects of a paragraph in one sequence, as the line breaker wants them.
class Elements final : public ZTextElements {
 public:
  struct Element : ZTextElement {
    // Points into the paragraph, whose runs must stay in place while the sequence is in use.
    const ZSTMLRun* run;
    ZFont* font;  // null for an object
    char32_t character = 0;
  };

  Elements(const ZSTMLParagraph& paragraph, ZSTMLContext& context) {
    ZTextPen pen;
    for (const ZSTMLRun& run : paragraph.runs) {
      if (run.object) {
        // The line breaker sees the natural size, so a requested width does not widen an object
        // within a line.
        const ZPoint size = run.object->GetNaturalSize(context);
        elements.push_back({{-1, size.x, size.y, 0}, &run, nullptr});
        continue;
      }
      // A run whose font is not found adds no elements and so takes no space.
      ZFont* font = context.drawer.GetStyleFont(run.style.font == -1 ? context.font : run.style.font);
      for (int i = 0; font && i < run.text.Length(); ++i) {
        const char32_t code = GetCodePointAt(run.text, i);
        elements.push_back({pen.Place(*font, run.text[i], code), &run, font, code});
      }
    }
  }

  int Count() override { return static_cast<int>(elements.size()); }
  ZTextElement At(int index) override { return elements[index]; }
  const Element& operator[](int index) const { return elements[index]; }

 private:
  std::vector<Element> elements;
};

ZColor GetRunColor(const ZSTMLContext& context, const ZSTMLRun::Style& style, bool selected) {
  const ZColor color = Faded(style.color ? context.drawer.GetStyleColor(*style.color) : context.color, style.alpha);
  // Inversion and selection cancel each other: an inverse run within a selection keeps its plain
  // colour.
  return style.inverse != selected ? InvertBrightness(color) : color;
}

/// `highlight` is the background of inverse runs.
void DrawLine(ZSTMLContext& context, const Elements& elements, ZTextLine line, bool selected, ZColor highlight) {
  const ZSTMLRun* run = nullptr;
  ZColor color;
  int x = line.x;
  for (int i = 0; i < line.drawn; ++i) {
    const Elements::Element& element = elements[line.first + i];
    // Skipped before `x` moves on, so such a character leaves no gap.
    if (element.font && !IsDrawn(element.character)) continue;
    // Blanks also receive extra width from the line. The line is a copy, so using that space up
    // does not change the layout.
    const int width = element.width + (element.font && element.code <= ' ' ? line.TakeBlankSpace() : 0);
    const ZRect cell = ZRect::FromSize({x, line.y}, {width, line.height});
    x += width + line.step;
    if (!element.font) {
      element.run->object->Draw(context, cell, selected);
      continue;
    }
    // The colour is looked up again just when the run changes; `run` starts as null, so the first
    // character sets it.
    if (std::exchange(run, element.run) != element.run) color = GetRunColor(context, run->style, selected);
    // Reaches up to the next element's start, step included, so that neighbouring inverse
    // characters join without gaps. It comes before the test for a transparent colour, which hides
    // the character but not its background.
    if (run->style.inverse)
      context.drawer.FillRectangle({cell.left, cell.top, x - 1, cell.bottom}, highlight, ZColorOp::Alphablend);
    if (color.alpha == 0) continue;
    // Puts all fonts of a line on one baseline: with a line ascent of 20, a character with an
    // ascent of 12 starts 8 rows lower.
    context.drawer.DrawCharacter(*element.font, element.character, cell.left + element.offset,
                                 line.y + line.ascent - element.ascent, color, ZColorOp::Alphablend);
  }
}

}  // namespace

ZPoint ZSTMLParagraph::Measure(ZSTMLContext& context, int width) const {
  Elements elements(*this, context);
  // The right edge is inclusive, so a width of 100 becomes columns 0 to 99.
  const ZTextLayout layout(elements, {0, 0, width - 1, 0}, GetFlags());
  if (layout.totalHeight > 0) return {LimitLength(layout.widestLine), LimitLength(layout.totalHeight)};
  // Relies on `runs` never being empty, even when the paragraph has no text.
  const ZFont* font = context.drawer.GetStyleFont(runs.front().style.font);
  return {layout.widestLine, font ? font->GetLineHeight() : 0};
}

int ZSTMLParagraph::GetMinWidth(ZSTMLContext& context) const {
  // A single line cannot break, so its whole width is the minimum; otherwise the widest word is.
  if (singleLine) return Measure(context, ZStyledText::Unlimited).x;
  Elements elements(*this, context);
  return LimitLength(GetWidestWord(elements));
}

int ZSTMLParagraph::GetMinHeight(ZSTMLContext& context) const {
  int height = 0;
  for (const ZSTMLRun& run : runs)
    if (ZFont* font = context.drawer.GetStyleFont(run.style.font == -1 ? context.font : run.style.font))
      height = std::max(height, font->GetLineHeight());
  return height;
}

void ZSTMLParagraph::Draw(ZSTMLContext& context, ZRect rect, bool selected) const {
  const ZRect clip = context.drawer.GetClipRect();
  // The clip's bottom row is inclusive, while top plus height is the first row below. With a clip
  // of rows 100 to 199, a line at 80 with height 20 ends at row 99 and is hidden, but one at 199
  // is drawn.
  const auto isHidden = [&](int top, int height) { return top > clip.bottom || top + height <= clip.top; };
  if (isHidden(rect.top, rect.Height())) return;
  // Must precede the next line, which replaces `selected` with the state that the text is to be
  // drawn in.
  const ZColor highlight = InvertIf(selected, context.drawer.GetStyleColor(ZStdColor::Text));
  selected = DrawSTMLBackground(*this, context.drawer, rect, selected);
  Elements elements(*this, context);
  // In a narrow column, justified lines would have holes between their words.
  constexpr int NarrowColumn = 500;
  const bool ragged = alignment == ZTextFlags::Justify && rect.Width() < context.drawer.ScaleX(NarrowColumn);
  // Lines above the clip must be laid out too, since the position of later ones depends on them;
  // the loop then skips painting them.
  const ZTextLayout layout(elements, rect, ragged ? GetFlags() & ~ZTextFlags::Justify : GetFlags());
  for (const ZTextLine& line : layout.lines)
    if (!isHidden(line.y, line.height)) DrawLine(context, elements, line, selected, highlight);
}

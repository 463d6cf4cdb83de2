/*
 * Turns the parser's stream of tags and texts into items, which join the tree as soon as their tag
 * is read. OnElement either records a tag into an open tag set or passes it to OnTag, which tries
 * styles, structure, objects and at last the recorded sets. Style tags change stacks from which
 * new runs copy their look; structure tags move the current container and paragraph, which decide
 * where text goes. Null in either has a meaning: no container drops text, and no paragraph makes
 * the next text open one.
 */
#include "gui/styledtext/markup.h"

#include <map>
#include <span>

#include "core/base/string_compare.h"
#include "core/text/number_text.h"
#include "gui/styledtext/markup_attributes.h"

namespace {

// Limits that keep hostile markup from exhausting the stack, the memory or the user's patience.
constexpr size_t MaxTableDepth = 32;  // deeper rows are ignored; their text stays
constexpr int MaxReplayDepth = 16;    // tag sets within tag sets
// The depth limit alone would not do: sets of ten tags, nested sixteen deep, could replay 10 to
// the power of 16 tags.
constexpr int MaxReplaySteps = 100'000;

constexpr const char* FontTags[] = {"normal", "b", "i", "s", "l1", "l2", "l3", "l4"};              // by ZStdFont
constexpr const char* ColorTags[] = {"cd", "", "", "clight", "cdark", "cred", "cgreen", "cblue"};  // by ZStdColor
constexpr const char* AlignmentTags[] = {"left", "center", "right", "justify"};                    // by ZTextFlags

/// -1 when the name is none of the tags.
int FindTag(std::span<const char* const> tags, const ZString& name) {
  const auto found = std::ranges::find_if(tags, [&](const char* tag) { return *tag && EqualNoCase(name, tag); });
  return found == tags.end() ? -1 : static_cast<int>(found - tags.begin());
}

class MarkupReader final : public ZMarkupParser {
 public:
  MarkupReader(ZSTMLContainer& root, bool singleLine) : root(root), singleLine(singleLine) {}

 private:
  struct Tag {
    ZString name;
    Attributes attributes;
    bool closing;
  };
  struct LessNoCase {
    bool operator()(const ZString& a, const ZString& b) const { return CompareNoCase(a, b) < 0; }
  };

  bool OnElement(const ZString& name, Attributes& attributes, bool closing) override {
    if (EqualNoCase(name, "tagset")) {
      const ZString* setName = FindAttribute(attributes, "name");
      // Sets with the same name are kept side by side and replayed in the order of their
      // definition. The pointer stays valid while further sets are added, because map nodes don't
      // move.
      recording = closing ? nullptr : &tagSets.emplace(setName ? *setName : ZString(), std::vector<Tag>())->second;
    } else if (recording) {
      // Recorded tags have no effect until the set's name is used as a tag. Text is not recorded;
      // OnText treats it as usual.
      recording->push_back({name, attributes, closing});
    } else {
      OnTag(name, attributes, closing, 0);
    }
    return false;
  }

  bool OnText(const ZString& text) override {
    if (!container) return false;
    if (!paragraph) NewParagraph();
    ZString& runText = paragraph->runs.back().text;
    // White space at the start of a paragraph is dropped, even when it arrives in several pieces,
    // since a trimmed blank leaves the run empty. Later runs keep theirs, as it separates words.
    const bool atStart = paragraph->runs.size() == 1 && runText.IsEmpty();
    runText += text;
    if (atStart) runText.TrimLeft();
    return false;
  }

  void OnTag(const ZString& name, const Attributes& attributes, bool closing, int depth) {
    // Built-in names come first, so a tag set with such a name doesn't replace the tag.
    if (OnStyleTag(name, attributes, closing) || OnStructureTag(name, attributes, closing)) return;
    if (!closing && OnObjectTag(name, attributes)) return;
    if (depth < MaxReplayDepth) Replay(name, closing, depth + 1);
  }

  /// A closing tag closes what the set opened, innermost first.
  void Replay(const ZString& name, bool closing, int depth) {
    // The iterators stay valid during the replay: OnElement handles tagset tags before recording,
    // so a set contains none and can't add to the map. The step for the set itself makes empty
    // sets count too.
    for (auto [set, end] = tagSets.equal_range(name); set != end && Spend(1); ++set) {
      const std::vector<Tag>& tags = set->second;
      for (size_t i = 0; i < tags.size(); ++i) {
        const Tag& tag = tags[closing ? tags.size() - 1 - i : i];
        if (!Spend(1 + tag.attributes.size())) return;
        // Closing a set that opened b and then cred closes cred and then b. Closing tags inside
        // the set are skipped then, as they opened nothing.
        if (!(closing && tag.closing)) OnTag(tag.name, tag.attributes, closing || tag.closing, depth);
      }
    }
  }

  bool Spend(size_t steps) { return (replaySteps += steps) <= MaxReplaySteps; }

  bool OnStyleTag(const ZString& name, const Attributes& attributes, bool closing) {
    // The stack doesn't know which tag made an entry: after b and i, a closing b removes the i and
    // leaves bold. A surplus closing tag changes nothing.
    const auto change = [closing](auto& stack, auto value) {
      if (!closing)
        stack.push_back(value);
      else if (stack.size() > 1)
        stack.pop_back();
    };
    if (const int font = FindTag(FontTags, name); font >= 0) {
      change(fonts, font);
    } else if (const int color = FindTag(ColorTags, name); color >= 0) {
      change(colors, static_cast<ZStdColor>(color));
    } else if (EqualNoCase(name, "alpha")) {
      const ZString* value = FindAttribute(attributes, "value");
      change(alphas, static_cast<uint8_t>(value ? StringToInteger(*value) : 255));
    } else if (EqualNoCase(name, "ci")) {
      // A count is enough here, since nested ci tags don't differ; text is inverse while it is
      // positive.
      inversions += closing ? -1 : 1;
    } else {
      return false;
    }
    // Between cells just the stacks change, and the next paragraph takes its style from them.
    if (container) UpdateCurrentRun();
    return true;
  }

  bool OnStructureTag(const ZString& name, const Attributes& attributes, bool closing) {
    if (const int newAlignment = FindTag(AlignmentTags, name); newAlignment >= 0 || EqualNoCase(name, "p")) {
      // The alignment outlasts the paragraph and its closing tag: a plain p keeps the latest one.
      if (newAlignment >= 0 && !closing) alignment = static_cast<uint8_t>(newAlignment);
      paragraph = nullptr;
      // The paragraph is made at once rather than with its first text, because the attributes need
      // an item to go to.
      if (!closing && container) ReadAttributes(NewParagraph(), attributes);
    } else if (EqualNoCase(name, "td")) {
      OnTableCell(attributes, closing);
    } else if (const bool isRow = EqualNoCase(name, "tr"); isRow || EqualNoCase(name, "li")) {
      // Rows and list items share one stack, so the closing tag of either kind closes the
      // innermost open row.
      if (closing)
        CloseRow();
      else if (ZSTMLTableRow* row = OpenRow())
        isRow ? ReadAttributes(*row, attributes) : FillListItem(*row, attributes);
    } else {
      return false;
    }
    return true;
  }

  bool OnObjectTag(const ZString& name, const Attributes& attributes) {
    if (EqualNoCase(name, "img")) {
      if (container) AddInlineImage(attributes);
    } else if (EqualNoCase(name, "hline")) {
      if (container) ReadAttributes(container->Add<ZSTMLLine>(), attributes);
      // Text after the line has to start below it, in a new paragraph.
      paragraph = nullptr;
    } else if (EqualNoCase(name, "rectangle")) {
      if (container) ReadAttributes(container->Add<ZSTMLRectangle>(), attributes);
    } else if (EqualNoCase(name, "indicator")) {
      if (container) ReadAttributes(container->Add<ZSTMLIndicator>(), attributes);
    } else {
      return false;
    }
    return true;
  }

  ZSTMLRun::Style GetStyle() const { return {fonts.back(), colors.back(), alphas.back(), inversions > 0}; }

  ZSTMLParagraph& NewParagraph() {
    paragraph = &container->Add<ZSTMLParagraph>();
    paragraph->alignment = alignment;
    paragraph->singleLine = singleLine;
    paragraph->runs.back().style = GetStyle();
    return *paragraph;
  }

  /// Makes the last run an empty one in the present style.
  ZSTMLRun& UpdateCurrentRun() {
    if (!paragraph) NewParagraph();
    // An empty run is reused, so several style tags in a row don't pile up empty runs.
    if (!paragraph->runs.back().text.IsEmpty()) paragraph->runs.emplace_back();
    paragraph->runs.back().style = GetStyle();
    return paragraph->runs.back();
  }

  void AddInlineImage(const Attributes& attributes) {
    auto image = std::make_unique<ZSTMLImage>();
    ReadAttributes(*image, attributes);
    // Either a new run or an empty one, so the image doesn't attach itself to text that is already
    // there.
    ZSTMLRun& run = UpdateCurrentRun();
    run.object = std::move(image);
    // The space makes the run count as filled. Without it the next call would reuse this run, and
    // the following text would join the image.
    run.text = " ";
    UpdateCurrentRun();
  }

  void Enter(ZSTMLContainer* next) {
    container = next;
    paragraph = nullptr;
  }

  /// Null when the tag is to be ignored.
  ZSTMLTableRow* OpenRow() {
    if (!container) return nullptr;
    if (rows.size() == MaxTableDepth) {
      // Counted so that the matching closing tags are used up by CloseRow and don't close a row
      // that really exists.
      ++ignoredRows;
      paragraph = nullptr;
      return nullptr;
    }
    rows.push_back(&container->Add<ZSTMLTableRow>());
    // A new row has no cell yet, so there is nowhere for text to go until td.
    Enter(nullptr);
    return rows.back();
  }

  void CloseRow() {
    if (ignoredRows > 0) {
      --ignoredRows;
    } else if (!rows.empty()) {
      rows.pop_back();
      // Returns to the cell that surrounds the closed row. There is one, because OpenRow needs a
      // container, and inside a row that is its latest cell.
      Enter(rows.empty() ? &root : rows.back()->GetLastCell());
    }
  }

  void OnTableCell(const Attributes& attributes, bool closing) {
    // Cells of an ignored row are ignored as well, so their text goes on in the cell around it.
    if (rows.empty() || ignoredRows > 0) return;
    if (closing) return Enter(nullptr);
    // A td also ends the cell before it, whether or not that one was closed.
    ZSTMLTableCell& cell = rows.back()->AddCell();
    ReadAttributes(cell, attributes);
    Enter(&cell);
  }

  void FillListItem(ZSTMLTableRow& row, const Attributes& attributes) {
    const ZString* sizeText = FindAttribute(attributes, "size");
    const int64_t size = sizeText ? StringToInteger(*sizeText) : 2;
    ZSTMLTableCell& bullet = row.AddCell();
    bullet.autosize = true;
    bullet.alignment = ZVerticalObjectLayout::Center;
    bullet.Add<ZSTMLImage>().source = size == 1 ? ZStdIcon::Bullet1 : size == 2 ? ZStdIcon::Bullet2 : ZStdIcon::Bullet3;
    // With its default width of 0 %, the text cell gets all that the autosize bullet leaves.
    Enter(&row.AddCell());
  }

  ZSTMLContainer& root;
  const bool singleLine;

  ZSTMLContainer* container = &root;  // null between the cells of a row, where text is dropped
  ZSTMLParagraph* paragraph = nullptr;
  // The rows belong to their containers, which hold them by pointer, so these addresses survive
  // later additions.
  std::vector<ZSTMLTableRow*> rows;  // the open ones
  int ignoredRows = 0;               // open, but too deep

  // The bottom entries of the stacks stay.
  std::vector<int> fonts{-1};
  std::vector<std::optional<ZStdColor>> colors{std::nullopt};
  std::vector<uint8_t> alphas{255};
  int inversions = 0;
  uint8_t alignment = ZTextFlags::Justify;

  std::multimap<ZString, std::vector<Tag>, LessNoCase> tagSets;
  std::vector<Tag>* recording = nullptr;
  // Not reset between tags: the budget covers the whole text, and once it is spent tag sets do
  // nothing more.
  size_t replaySteps = 0;
};

}  // namespace

void ParseMarkup(const ZString& markup, ZSTMLContainer& root, bool singleLine) {
  MarkupReader(root, singleLine).ParseText(markup.ToUTF8());
}

// Styled text: a small HTML-like markup for captions, menu items and help.
//
//     label.SetContent(StyledContent("<center><b>" + EscapeMarkup(presetName) + "</b><p>was saved."));
//
// Fonts: normal, b, i, s, l1 to l4. Colours: cd, clight, cdark, cred, cgreen, cblue, ci (inverse), alpha.
// Paragraphs: p, left, center, right, justify. Tables and lists: tr, td, li. Objects: img, hline, rectangle, indicator.
// Macros: tagset. Unknown tags are ignored; a closing tag pops the innermost style of its kind.
#pragma once

#include <map>

#include "gfx/content.h"

class ZSTMLContainer;

/// A parsed markup text. Measure and draw it on the GUI thread only.
class ZSTML final : public ZStyledText {
 public:
  ZSTML();
  /// As SetText. With `singleLine` paragraphs don't wrap unless their tag says so.
  explicit ZSTML(const ZString& markup, bool singleLine = false);
  ~ZSTML() override;

  /// Appends the markup's items. A malformed tag throws ZException; the items before it stay.
  void SetText(const ZString& markup);
  /// All markup that the document was given.
  const ZString& GetMarkup() const { return source; }

  /// Names the picture of <img number=KEY>. A bitmap belongs to the caller and outlives the document.
  void RegisterObject(int key, const ZBitmap* bitmap) { objects.emplace(key, bitmap); }
  void RegisterObject(int key, ZStdIcon icon) { objects.emplace(key, icon); }
  void RegisterObject(int key, ZStdBitmap bitmap) { objects.emplace(key, bitmap); }
  /// Asked whenever the text is measured or drawn, for a picture that changes with the style.
  void RegisterObject(int key, ZContentData::ImageProvider provider) { objects.emplace(key, std::move(provider)); }
  /// Null for an unknown key.
  const ZBitmap* FindObjectBitmap(int key, const ZDrawer& drawer) const;

  int HeightForWidth(ZDrawer& drawer, int width, int font, int* usedWidth = nullptr) const override;
  int WidthForHeight(ZDrawer& drawer, int height, int font) const override;
  int MinWidth(ZDrawer& drawer, int font) const override;
  /// With one line in each paragraph.
  int MinHeight(ZDrawer& drawer, int font) const;
  bool CanWrap() const override;
  void Draw(ZDrawer& drawer, const ZRect& rect, bool selected, int font, ZColor color) const override;

 private:
  std::unique_ptr<ZSTMLContainer> root;
  std::map<int, std::variant<const ZBitmap*, ZStdIcon, ZStdBitmap, ZContentData::ImageProvider>> objects;
  ZString source;
  bool singleLine = false;
};

/// Makes `text` safe to insert into markup. Use it for every name that comes from a user, a file or a host.
ZString EscapeMarkup(const ZString& text);

/// A content record that shows the markup. Throws as ZSTML::SetText.
ZSharedContent StyledContent(const ZString& markup, ZAlignment alignment = ZAlignment::LeftTop);
/// Clears the record and gives it the markup, on single lines if its text flags asked for that.
void SetControlSTMLText(ZContentData& content, const ZString& markup);

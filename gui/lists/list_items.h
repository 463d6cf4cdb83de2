// The rows of list boxes and menus.
#pragma once

#include <any>

#include "core/threads/event.h"
#include "gfx/content.h"
#include "gui/base/control_enums.h"

class ZXMLItem;

/// What a list box knows of a row. A subclass gives the text; one that stands for a record of a model also keeps its
/// check state there. Events that are posted about an item are withdrawn when it is deleted.
class ZListItem : public ZEventTarget {
 public:
  bool Enabled = true;
  bool Selected = false;    // in multi-selection lists only
  bool HasCheckBox = true;  // shown in lists with ItemChecks only
  std::any Data;            // for the list's owner

  /// Identifies the item in searches and in the saved state.
  virtual ZString GetText() const = 0;
  /// Asked at every paint. By default the text, on one line.
  virtual ZSharedContent GetContent() const { return GetText(); }
  virtual ZCheckBoxState GetCheck() const { return check; }
  /// Neither repaints nor notifies; the list's SetItemCheck does.
  virtual void SetCheck(ZCheckBoxState state) { check = state; }

 private:
  ZCheckBoxState check = ZCheckBoxState::Off;
};

/// A row of plain text.
class ZStringListBoxItem : public ZListItem {
 public:
  explicit ZStringListBoxItem(ZString text = {}) : Text(std::move(text)) {}

  ZString Text;

  ZString GetText() const override { return Text; }
};

/// A row that shows any content: text, icon or styled text.
class ZListBoxItem : public ZListItem {
 public:
  /// The text on one line, at the left.
  explicit ZListBoxItem(const ZString& text = {});
  explicit ZListBoxItem(const ZContentData& content) : Content(content) {}

  ZSharedContent Content;

  ZString GetText() const override { return Content->GetText(); }
  ZSharedContent GetContent() const override { return Content; }
  void LoadFromXml(const ZXMLItem& item);
};

/// The attribute "check" of a definition or a saved state, of which the two lowest bits count.
ZCheckBoxState ReadItemCheck(const ZXMLItem& item, ZCheckBoxState missing);

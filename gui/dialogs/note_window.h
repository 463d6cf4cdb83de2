// The forms with which users write to the makers. Open them with ShowDialog; after ZResult::Ok, hand what they hold to
// the functions of core/net/contact_message.h, on a worker (ZProgressWindow::RunJob).
#pragma once

#include "core/net/contact_message.h"
#include "gui/base/window.h"

class ZEdit;

/// A note and the sender's address.
class ZNoteWindow : public ZWindow {
 public:
  /// An empty title gives "Enter your note". `information` is shown above the fields.
  ZNoteWindow(ZControl* parent, const ZString& name, const ZString& title = ZString(),
              const std::optional<ZSharedContent>& information = std::nullopt);

  ZString GetEmail() const;
  ZString GetText() const;
  void SetText(const ZString& text);

 private:
  ZEdit *email, *note;
};

/// What the author says about a preset that is submitted.
class ZNoteWindowWithAttachement : public ZWindow {
 public:
  /// An empty title gives "Submit preset".
  explicit ZNoteWindowWithAttachement(const ZString& name, const ZString& title = ZString());

  ZPresetNote GetNote() const;
  /// Writes the fields that are not empty: "Name", "Email" and "WWW" as attributes, the notes as the element's text.
  void WriteAuthor(ZXMLItem& item) const;

 private:
  ZEdit *author, *email, *website, *notes;
};

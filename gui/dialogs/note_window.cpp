/*
 * Builds two input forms from shared helpers and hands out what the user typed. The constructors
 * keep pointers to the edits they create, and the getters read those edits directly, so they give
 * the current text at any time while the window exists. Nothing is checked or stored here.
 */
#include "gui/dialogs/note_window.h"

#include "core/base/exception.h"
#include "core/xml/xml_item.h"
#include "gfx/line_breaker.h"
#include "gui/dialogs/button_rows.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/static_controls.h"

namespace {

// Answers the label so that each form can adjust its proportions or minimum width.
ZControl& AddInformation(ZControl& window, const ZSharedContent& content) {
  auto& label = window.AddLayout<ZLayoutTop>().Add<ZStaticMultiLine>("info", content);
  label.PlasticAdaptSize = true;
  return label;
}

// `label` and `hint` are passed untranslated and translated here; `name` is used as it is.
ZEdit* AddField(ZControl& window, const char* name, const char* label, const char* hint = "") {
  auto& edit = window.Add<ZEdit>(name);
  edit.Hint = Translate(hint);
  AddLabeledControl(window, Translate(label), edit);
  return &edit;
}

}  // namespace

ZNoteWindow::ZNoteWindow(ZControl* parent, const ZString& name, const ZString& title,
                         const std::optional<ZSharedContent>& information)
    : ZWindow(name) {
  TopLevel.InitializeWindow(parent, title.IsEmpty() ? Translate("Enter your note") : title, true);
  TopLevel.CloseOnDeactivate = false;
  if (information) AddInformation(*this, *information).PlasticRatio = 2;
  AddLayout<ZLayoutGrid>(2);
  email = AddField(*this, "email", "E-mail");
  note = &Add<ZMultiLineEdit>("text");
  // Only the note is exempted from state saving; the e-mail field keeps its default.
  note->EnableSaveState = false;
  note->MinClientSize = {300, 300};
  SetClientControl(note);
  CreateOkCancelButtons(*this, true);
}

ZString ZNoteWindow::GetEmail() const {
  return email->GetText();
}

ZString ZNoteWindow::GetText() const {
  return note->GetText();
}

void ZNoteWindow::SetText(const ZString& text) {
  note->SetText(text);
}

ZNoteWindowWithAttachement::ZNoteWindowWithAttachement(const ZString& name, const ZString& title) : ZWindow(name) {
  TopLevel.InitializeWindow(nullptr, title.IsEmpty() ? Translate("Submit preset") : title, true);
  TopLevel.CloseOnDeactivate = false;
  // The flags lack SingleLine, so this long text can wrap.
  const ZContentData information{
      .text = Translate("If you click Ok, current settings will be sent to Tarnwell. We can then make it public in the "
                        "next version or even create a template from it. You can specify info about you, which may be "
                        "seen by all users of the preset. Creators of good presets may be also awarded by software for "
                        "free."),
      .textFlags = ZTextFlags::Middle,
      .image = ZStdBitmap::Notice,
      .spacing = ScaleX(8)};
  AddInformation(*this, information).MinClientSize.x = 300;
  CreateOkCancelButtons(*this, true);
  AddLayout<ZLayoutOccupyBorder>(0, ScaleY(8), 0, ScaleY(8));
  AddLayout<ZLayoutGrid>(2);
  author = AddField(*this, "name", "Name", "Not required");
  email = AddField(*this, "email", "E-mail");
  website = AddField(*this, "www", "Website", "Not required");
  notes = AddField(*this, "note", "Notes", "Not required");
  author->SetFocus();
}

// The values are matched by position, so their order here must follow that of ZPresetNote.
ZPresetNote ZNoteWindowWithAttachement::GetNote() const {
  return {author->GetText(), email->GetText(), website->GetText(), notes->GetText()};
}

// An empty field leaves the item as it was: an attribute or text that it already has is neither
// cleared nor overwritten.
void ZNoteWindowWithAttachement::WriteAuthor(ZXMLItem& item) const {
  // The first pair is spelled out because the list's element type is deduced from it; the braces
  // after it are converted to that type.
  for (const auto& [attribute, edit] : {std::pair{"Name", author}, {"Email", email}, {"WWW", website}})
    if (!edit->GetText().IsEmpty()) item.SetAttribute(attribute, edit->GetText());
  if (!notes->GetText().IsEmpty()) item.text = notes->GetText();
}

/*
 * Finds what a control shows by trying its possible types in turn: content first, then an edit,
 * and the caption as the last resort.
 */
#include "editor/host/shown_text.h"

#include "gui/base/control_content.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/edit.h"

ZString GetShownText(const ZSharedContent& content) {
  // The cast also gives null when there is no styled text, so plain content ends up at GetText.
  const auto* const document = dynamic_cast<const ZSTML*>(content->styledText.get());
  return document ? document->GetMarkup() : content->GetText();
}

ZString GetShownText(const ZControl& control) {
  if (auto* const shown = dynamic_cast<const ZControlContent*>(&control)) return GetShownText(shown->GetContent());
  if (auto* const edit = dynamic_cast<const ZEdit*>(&control)) return edit->MaskCharacter ? ZString() : edit->GetText();
  return GetShownText(control.GetCaptionContent());
}

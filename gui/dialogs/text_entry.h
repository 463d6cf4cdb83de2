// Asks the user for a text.
//
//     if (auto name = ZEditTextDialog::Execute(this, "Enter name of the new folder", "New folder ")) Create(*name);
#pragma once

#include "core/base/char_filter.h"
#include "gui/base/control.h"

class ZEdit;

struct ZTextEntryOptions {
  bool withCancel = true;
  ZString title;  // empty: a window without a caption bar
  const ZCharFilter* filter = &ZCharFilter::AllFilter;
  bool password = false;
  bool multiLine = false;
};

/// A prompt, an edit, an on-screen keyboard and the buttons.
class ZEditTextDialog : public ZControl {
 public:
  /// `parent` may be null, and `prompt` empty. For a single line that does not block the caller, construct the dialog,
  /// add a handler to OnText and call ShowModeless.
  ZEditTextDialog(ZControl* parent, const ZSharedContent& prompt, const ZString& text,
                  const ZTextEntryOptions& options = {});

  /// Fired while a modeless dialog hides after "Ok". A handler must not delete the dialog.
  ZEvent<ZOnStringParams> OnText;

  ZEdit& GetEdit() const { return *edit; }

  /// Leaves the height of a single line's dialog out: it suits the prompt, and the next dialog has another one.
  bool SaveState(ZXMLItem& item) override;

  /// Modal, for a single line. Nothing when the user cancelled; an empty text is an answer.
  static std::optional<ZString> Execute(ZControl* parent, const ZSharedContent& prompt, const ZString& text,
                                        ZTextEntryOptions options = {});
  /// Returns at once, with an open dialog for several lines. `onText` gets the confirmed text while `target` lives.
  [[nodiscard]] static std::unique_ptr<ZEditTextDialog> ExecuteModeless(ZControl* parent, const ZSharedContent& prompt,
                                                                        const ZString& text, ZEventTarget* target,
                                                                        std::function<void(const ZString&)> onText,
                                                                        ZTextEntryOptions options = {});

 protected:
  void OnHide() override;

 private:
  const bool multiLine;
  ZEdit* edit;
};

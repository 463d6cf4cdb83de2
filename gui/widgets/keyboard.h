// The on-screen keyboard, for touch screens and for hosts that keep the keys to themselves.
#pragma once

#include "gui/base/control.h"
#include "gui/widgets/check_box.h"

class ZCharFilter;
class ZEdit;

/// Panels of key buttons that type into an edit. The filter decides which panels there are, and disables the keys that
/// it refuses. ZEdit::CreateKeyboard and ZEdit::ShowKeyboardWindow make one for an edit.
class ZKeyboardControl : public ZControl {
 public:
  /// A null filter admits everything. Without a parent, the caller makes the keyboard a window.
  ZKeyboardControl(ZControl* parent, const ZString& name, const ZCharFilter* filter, bool withTabKey);

  ZControlRef<ZEdit> Target;
  ZLayout& TopLayout;  // for controls above and below the keys
  ZLayout& BottomLayout;

  /// Letters are given as capitals; the setting of the check boxes decides their case.
  void OnCharacterKey(char16_t character);
  /// Sends the press and the release of a key. Tab is sent with Ctrl, so that it is typed.
  void OnSpecialKey(uint32_t keyCode);

 private:
  /// Answers the column that takes the panel's rows.
  ZLayout& AddPanel(const ZString& name, int ratio);
  void AddSpacer();
  void AddCapitalsPanel();
  void AddLettersPanel();
  void AddSpecialKeysPanel(bool withTabKey);
  /// Answers the layout that takes the keys. The margins are given at 100 %.
  ZLayout& AddRow(ZLayout& panel, const ZString& name, int leftMargin, int rightMargin);
  void AddKeyRow(ZLayout& panel, const char* characters, int leftMargin = 0, int rightMargin = 0);
  ZControl& AddKey(ZLayout& layout, const ZString& name, const ZSharedContent& content, std::function<void()> action);
  ZSystemEvent MakeEvent(ZSystemEvent::Kind type) const;

  ZLayout& panels;
  const ZCharFilter& filter;
  ZCheckBox *autoCaps = nullptr, *capsLock = nullptr;  // only with the letters
};

/// Whether a letter typed at `position` begins a sentence.
bool StartsSentence(const ZString& text, int position);

// The button of a modulator or multiparameter in the editor's rows.
#pragma once

#include "gui/widgets/button.h"

class ZCheckBox;

/// Carries a pencil button named "Menu". The pencil and the right mouse button ask for the smart-learn menu.
class ZTargetButton : public ZButton {
 public:
  /// `showMenu` gets the clicked control. With a name for it, there is a check box on the left.
  ZTargetButton(ZControl* parent, const ZString& name, const std::function<void(ZControl&)>& showMenu,
                const ZString& checkBoxName = ZString());

  ZCheckBox* const CheckBox;  // null without one

  /// Only the first button of a row is `documented`, so that the generated help explains each kind once.
  void Describe(const ZString& help, const ZString& pencilHelp, bool documented);
  /// Shows "REC" in place of the title while learning.
  void ShowTitle(const ZString& title, bool learning);

  // Users choose the titles: a long one is shortened, and does not widen the editor.

  ZPoint GetMinimalContentSize() override;
  void Paint(ZDrawer& drawer) override;

 private:
  ZButton& pencil;
};

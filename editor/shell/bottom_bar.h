// The lowest row of the editor: up-sampling, gain compensation, the slots "A" to "H", morphing and the clipboard.
#pragma once

#include "gui/widgets/panel.h"

class ZButton;
class ZSelector;
class ZShellEditor;
class ZSwitcher;

class ZBottomBar : public ZContainer {
 public:
  ZBottomBar(ZControl* parent, const ZString& name, ZShellEditor& editor);

  void Actualise() override;

 private:
  void AddUpsampling();
  void AddGainCompensation();
  void AddSlots();
  void AddClipboard();
  ZButton& AddButton(const char* name, const ZSharedContent& content, const ZString& help,
                     std::function<void()> action);
  /// Carries out the switch that the plug-in was asked for, without waiting for its worker.
  void CompleteSlotSwitch();

  ZShellEditor& editor;
  ZLayout& row;
  int upsamplingFactor = 1;  // what the switcher and the selector are bound to
  int selectedSlot = 0;
  ZSwitcher* upsampling = nullptr;
  ZButton* setButton = nullptr;
};

// The editor of all products of the maker: the adapter's frame, with the shell's header added to it.
#pragma once

#include "editor/adapter/adapter_editor.h"

class ZTarnwellAudioEffectPlugin;

class ZShellEditor : public ZAdapterEditor {
 public:
  /// `version` is shown behind the product's name.
  ZShellEditor(ZTarnwellAudioEffectPlugin& shell, ZPoint minimalClientSize, ZString version);

  ZTarnwellAudioEffectPlugin& Shell;
  const ZString Version;

 protected:
  void CreateEditor() override;

 private:
  void CreateHeaderBar();
  void SetUpPresetExchange();
};

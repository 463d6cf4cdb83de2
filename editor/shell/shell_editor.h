// The editor of all products of the maker: the adapter's frame, with the shell's header added to it.
#pragma once

#include "editor/modulation/adapter_editor.h"

class ZTarnwellAudioEffectPlugin;

class ZShellEditor : public ZAdapterEditor {
 public:
  /// `version` is shown behind the product's name.
  ZShellEditor(ZTarnwellAudioEffectPlugin& shell, ZPoint minimalClientSize, ZString version);

  ZTarnwellAudioEffectPlugin& Shell;
  const ZString Version;

  /// The maker's documentation of a subject where it is installed, else `text`, translated.
  ZString GetDocumentation(const char* subject, const char* text) const;

 protected:
  void CreateEditor() override;

 private:
  void CreateHeaderBar();
  void SetUpPresetExchange();
};

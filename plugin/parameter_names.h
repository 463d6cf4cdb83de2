#pragma once

#include <vector>

#include "core/string.h"

class ZAudioPlugin;

/// Finds the plug-in's parameters by the identifier texts that files keep, also by those of older versions.
/// Built once the parameters are numbered, read-only from then on: any thread.
class ZParameterNames {
 public:
  void Build(const ZAudioPlugin& plugin);

  /// -1 without a match. An empty text names the first parameter.
  int FindParameterByIdentifier(const ZString& text) const;
  /// The parameter that the text names, or else the one whose identifier shares most with it. Unless the text was
  /// current, `currentName` receives the parameter's identifier.
  int ResolveParameterName(const ZString& text, ZString& currentName) const;

 private:
  struct Entry {
    ZString text;
    int identifier;
  };
  static int Find(const std::vector<Entry>& entries, const ZString& text);

  std::vector<ZString> identifiers;
  std::vector<Entry> current;  // both sorted by text
  std::vector<Entry> legacy;
};

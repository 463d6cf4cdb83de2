#pragma once

#include <memory>
#include <vector>

#include "core/base/name_matcher.h"

class ZAudioPlugin;

/// Finds a plug-in's parameters by the identifier texts that files keep, also by those of older versions.
/// Read-only once it is built: any thread.
class ZParameterNames {
 public:
  ZParameterNames() = default;
  /// Plug-ins with the same identifiers share one object.
  static std::shared_ptr<const ZParameterNames> Get(const ZAudioPlugin& plugin);

  /// -1 without a match. An empty text names the first parameter.
  int FindParameterByIdentifier(const ZString& text) const;
  /// The parameter that the text names, or else the one whose identifier shares most with it. A text that was not the
  /// identifier becomes it; an empty one stays. One of more than 200 characters names the first parameter.
  int ResolveParameterName(ZString& text) const;

 private:
  struct Entry {
    ZString text;
    int identifier;
  };
  explicit ZParameterNames(std::vector<ZString> identifiers);
  static void Sort(std::vector<Entry>& entries);
  static int Find(const std::vector<Entry>& entries, const ZString& text);
  /// By the forms that older versions wrote, or else the most similar one; the first parameter when nothing is alike.
  int FindOlderName(const ZString& text) const;

  std::vector<ZString> identifiers;
  std::vector<Entry> current;  // both sorted by text
  std::vector<Entry> legacy;
  ZNameMatcher similar;  // of all but the first
};

#pragma once

#include <span>
#include <vector>

#include "core/base/string.h"

/// Finds the name that is most like a text, by the words that they share. The names are split and their words numbered
/// once, so that a search only compares numbers.
class ZNameMatcher {
 public:
  ZNameMatcher() = default;
  explicit ZNameMatcher(std::span<const ZString> names);

  /// As ScoreWordMatch(text, name) of core/base/string_compare.h.
  int Score(const ZString& text, size_t name) const { return Score(NumberWords(text), names[name]); }
  /// The name with the highest score, the first of several. -1 when none has one.
  int FindMostSimilar(const ZString& text) const;

 private:
  /// Places in the lists of known words; -1 for an unknown one.
  struct Word {
    int exact, folded;
  };
  using Words = std::vector<Word>;

  Words NumberWords(const ZString& text) const;
  static int Score(const Words& text, const Words& name);

  std::vector<ZString> exactWords;   // sorted; without accents
  std::vector<ZString> foldedWords;  // sorted; without accents and case
  std::vector<Words> names;
};

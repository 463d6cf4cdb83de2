#include "core/base/name_matcher.h"

#include <algorithm>
#include <climits>

#include "core/base/list.h"
#include "core/base/string_compare.h"

namespace {

ZStringList SplitWords(const ZString& text) {
  ZStringList words;
  text.Split(' ', words);
  words.NormalizeWords();
  return words;
}

using Comparison = int (*)(const ZString&, const ZString&);

void SortUnique(std::vector<ZString>& words, Comparison compare) {
  std::ranges::sort(words, [=](auto& a, auto& b) { return compare(a, b) < 0; });
  const auto rest = std::ranges::unique(words, [=](auto& a, auto& b) { return compare(a, b) == 0; });
  words.erase(rest.begin(), rest.end());
}

int FindWord(const std::vector<ZString>& words, const ZString& word, Comparison compare) {
  const auto found = std::ranges::lower_bound(words, word, [=](auto& a, auto& b) { return compare(a, b) < 0; });
  return found != words.end() && compare(*found, word) == 0 ? static_cast<int>(found - words.begin()) : -1;
}

}  // namespace

ZNameMatcher::ZNameMatcher(std::span<const ZString> all) {
  for (const ZString& name : all)
    for (const ZString& word : SplitWords(name)) exactWords.push_back(word);
  foldedWords = exactWords;
  SortUnique(exactWords, CompareBaseLetters);
  SortUnique(foldedWords, CompareNoCase);
  for (const ZString& name : all) names.push_back(NumberWords(name));
}

ZNameMatcher::Words ZNameMatcher::NumberWords(const ZString& text) const {
  Words words;
  for (const ZString& word : SplitWords(text))
    words.push_back({FindWord(exactWords, word, CompareBaseLetters), FindWord(foldedWords, word, CompareNoCase)});
  return words;
}

// Runs of words in the same order count with their square: "Low Band Gain" is closer to "High Band Gain" than to
// "Band of Low Gain".
int ZNameMatcher::Score(const Words& text, const Words& name) {
  const auto isInName = [&](const Word& word) {
    return std::ranges::find(name, word.exact, &Word::exact) != name.end();
  };
  const auto found = static_cast<size_t>(std::ranges::count_if(text, isInName));
  if (found >= text.size() || found >= name.size()) return INT_MAX;

  int score = 0;
  for (size_t i = 0; i < text.size(); i++) {
    for (size_t j = 0; j < name.size();) {
      size_t run = 0;
      while (i + run < text.size() && j + run < name.size() && text[i + run].folded == name[j + run].folded) run++;
      score += static_cast<int>(run * run);
      j += std::max<size_t>(run, 1);
    }
  }
  return score;
}

int ZNameMatcher::FindMostSimilar(const ZString& text) const {
  const Words words = NumberWords(text);
  int best = 0, found = -1;
  for (size_t i = 0; i < names.size() && best < INT_MAX; i++) {
    const int score = Score(words, names[i]);
    if (score <= best) continue;
    best = score;
    found = static_cast<int>(i);
  }
  return found;
}

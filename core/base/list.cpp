#include "core/base/list.h"

#include <algorithm>

#include "core/base/char_filter.h"
#include "core/base/exception.h"
#include "core/base/string_compare.h"

void ThrowIndexOutOfRange() {
  throw ZException("Index out of range.");
}

ZString ZStringList::Join(const ZString& separator) const {
  ZString result = GetFirst();
  for (int i = 1; i < Count(); i++) result += separator + items[i];
  return result;
}

void ZStringList::Sort() {
  Sort(0, Count() - 1);
}

void ZStringList::Sort(int first, int last) {
  first = std::max(first, 0);
  last = std::min(last, Count() - 1);
  if (last <= first) return;
  std::stable_sort(items.begin() + first, items.begin() + last + 1,
                   [](auto& a, auto& b) { return CompareNoCase(a, b) < 0; });
}

void ZStringList::NormalizeWords() {
  const auto isNumber = [](const ZString& word) {
    for (int i = 0; i < word.Length(); i++)
      if (word[i] < u'0' || word[i] > u'9') return false;
    return true;
  };
  std::vector<ZString> words;
  for (ZString& word : items) {
    word.Filter(ZCharFilter::AlphaStrictFilter);
    if (word.IsEmpty()) continue;
    if (!words.empty() && isNumber(word))
      words.back() += " " + word;
    else
      words.push_back(std::move(word));
  }
  items = std::move(words);
}

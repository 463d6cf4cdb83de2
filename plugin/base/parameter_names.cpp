/*
 * The text of a parameter name is turned into its identifier, even if the spelling is older. The
 * constructor builds two sorted lists, one of the current names and one without their dashes, and
 * both are searched by halves regardless of case. ResolveParameterName tries the current names,
 * then the older ones, then the most similar, and corrects the caller's text if the first search
 * fails. Plug-ins with equal names share one table through Get.
 */
#include "plugin/base/parameter_names.h"

#include <mutex>

#include "core/base/string_compare.h"
#include "plugin/base/audio_plugin.h"

namespace {

/// Longer than any name that there ever was. Comparing an endless one with all parameters would take long.
constexpr int LongestName = 200;

/// Parameters of the first band once had no number.
constexpr const char* FirstBand = "Band 1 ";

/// "Band 1 Gain (Dynamics)" is now "Band 1 Dynamics Gain": what stood in parentheses goes before the word that they
/// followed.
ZString MoveParentheses(ZString text) {
  for (;;) {
    const int open = text.FindChar(u'(');
    const int close = text.FindChar(u')', open + 1);
    if (open < 1 || close < 0) return text;  // nothing stands before a leading parenthesis
    const ZString inner = text.Mid(open + 1, close - open - 1);
    // In "Band 1 Gain (Dynamics)" the parenthesis is at 12, and the search goes back from 11 to
    // the G at 7. Only a capital after a blank stops it, so numbers and lower-case words are
    // passed over.
    int word = open - 1;
    while (word > 0 && !(text[word - 1] <= u' ' && text[word] >= u'A' && text[word] <= u'Z')) word--;
    // Removes " (Dynamics)" with the blank before it. All of that lies at or behind `word`, which
    // therefore stays valid for the insertion. Each round uses up one closing parenthesis, so the
    // loop ends.
    text.Delete(open - 1, close - open + 2);
    text.Insert(word, inner + " ");
  }
}

}  // namespace

std::shared_ptr<const ZParameterNames> ZParameterNames::Get(const ZAudioPlugin& plugin) {
  static std::mutex mutex;
  // Weak, so that a table goes with its last user. Other names take over this place, while older
  // users keep their own table.
  static std::weak_ptr<const ZParameterNames> last;
  const int count = plugin.GetIdentifierCount();
  std::vector<ZString> identifiers(count);
  for (int i = 0; i < count; i++) identifiers[i] = plugin.GetParameterID(i);
  const std::lock_guard hold(mutex);
  std::shared_ptr<const ZParameterNames> names = last.lock();
  if (!names || names->identifiers != identifiers) {
    names.reset(new ZParameterNames(std::move(identifiers)));
    last = names;
  }
  return names;
}

ZParameterNames::ZParameterNames(std::vector<ZString> all)
    : identifiers(std::move(all)), similar(std::span(identifiers).subspan(identifiers.empty() ? 0 : 1)) {
  const int count = static_cast<int>(identifiers.size());
  for (int identifier = 0; identifier < count; identifier++) {
    ZString text = identifiers[identifier];
    current.push_back({text, identifier});
    // Has to come before the dashes are removed, or it would no longer match: "Band 1 - Shape -
    // Shape" becomes "Band 1 Shape", without the doubled word.
    text.ReplaceNoCase("- Shape - Shape", "Shape");
    text.ReplaceNoCase(" - ", " ");
    legacy.push_back({text, identifier});
  }
  Sort(current);
  Sort(legacy);
}

void ZParameterNames::Sort(std::vector<Entry>& entries) {
  // Stable, so that of equal names the lowest identifier stands first, which is the one that Find
  // returns. Both must compare in the same way.
  std::stable_sort(entries.begin(), entries.end(),
                   [](const Entry& a, const Entry& b) { return CompareNoCase(a.text, b.text) < 0; });
}

int ZParameterNames::Find(const std::vector<Entry>& entries, const ZString& text) {
  const auto found =
      std::lower_bound(entries.begin(), entries.end(), text,
                       [](const Entry& entry, const ZString& wanted) { return CompareNoCase(entry.text, wanted) < 0; });
  return found != entries.end() && EqualNoCase(found->text, text) ? found->identifier : -1;
}

int ZParameterNames::FindParameterByIdentifier(const ZString& text) const {
  if (text.IsEmpty()) return 0;
  const int found = Find(current, text);
  return found >= 0 ? found : Find(current, ZString(FirstBand) + text);
}

int ZParameterNames::FindOlderName(const ZString& text) const {
  int found = Find(legacy, text);
  if (found < 0) found = Find(legacy, ZString(FirstBand) + text);
  // `similar` was built without the first name, so its results are one too low.
  return found >= 0 ? found : similar.FindMostSimilar(text) + 1;
}

int ZParameterNames::ResolveParameterName(ZString& text) const {
  int found = FindParameterByIdentifier(text);
  if (found >= 0 || identifiers.empty()) return std::max(found, 0);

  found = text.Length() <= LongestName ? FindOlderName(MoveParentheses(text)) : 0;
  text = identifiers[found];
  return found;
}

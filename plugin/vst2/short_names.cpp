#include "plugin/vst2/short_names.h"

#include <unordered_set>

namespace vst2 {

std::vector<std::string> ShortenNames(std::vector<std::string> names, size_t length) {
  std::unordered_set<std::string> taken;
  for (const std::string& name : names)
    if (name.size() <= length) taken.insert(name);
  for (std::string& name : names) {
    if (name.size() <= length) continue;
    std::string cut = name.substr(0, length);
    for (size_t end = 1; !taken.insert(cut).second && end < length; end++)
      cut = name.substr(0, length - 1 - end) + "~" + name.substr(name.size() - end);
    name = cut;
  }
  return names;
}

}  // namespace vst2

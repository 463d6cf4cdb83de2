#include "tools/assets/style_check.h"

#include <cctype>

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "core/xml/xml_item.h"

namespace {

std::string ToLower(const ZString& name) {
  std::string text = name.ToUTF8();
  for (char& c : text) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  return text;
}

// "12AB3F" and "8012AB3F" pass; "#12AB3F" with its 7 characters and an empty text do not.
bool IsColor(const ZString& value) {
  const std::string text = value.ToUTF8();
  if (text.starts_with("$")) return true;  // a name of the palette, which has been found
  // The parameter is unsigned because isxdigit must not get a negative value.
  const auto isDigit = [](unsigned char c) { return std::isxdigit(c) != 0; };
  return (text.size() == 6 || text.size() == 8) && std::ranges::all_of(text, isDigit);
}

// Expects both names in lower case, as does HoldsPicture. In the three lists of colours the
// attribute names are free, so there only the ending "alpha" exempts one.
bool HoldsColor(const std::string& item, const std::string& key) {
  if (item == "palette" || item == "colors" || item == "invertedcolors") return !key.ends_with("alpha");
  return key.ends_with("color") || key.starts_with("maincolor");
}

bool HoldsPicture(const std::string& item, const std::string& key) {
  return (item == "image" && key == "id") || (item == "controlcheckbox" && key.starts_with("icon"));
}

class Checker {
 public:
  // The resources must be complete by now, since the names are copied here.
  explicit Checker(const ZXMLItem& resources) {
    for (const auto& entry : resources.GetSubItems()) pictures.push_back(ToLower(entry->GetAttribute("id")));
  }

  void Check(const ZXMLItem& item, const ZString& path) {
    const std::string name = ToLower(item.name);
    for (const auto& [key, value] : item.GetAttributes()) {
      const char* problem = nullptr;
      if (HoldsColor(name, ToLower(key)) && !IsColor(value)) problem = "is no colour of 6 or 8 hexadecimal digits";
      if (HoldsPicture(name, ToLower(key)) && std::ranges::count(pictures, ToLower(value)) == 0)
        problem = "is no picture's name";
      if (problem) Problems += Format("\n  {0}: {1}=\"{2}\" {3}", path, key, value, problem);
    }
    for (const auto& subItem : item.GetSubItems()) Check(*subItem, path + "/" + subItem->name);
  }

  ZString Problems;

 private:
  std::vector<std::string> pictures;
};

}  // namespace

void CheckStyle(const ZXMLItem& definition, const ZXMLItem& resources) {
  Checker checker(resources);
  checker.Check(definition, definition.name);
  if (!checker.Problems.IsEmpty()) throw ZException(ZString("The definition has errors.") + checker.Problems);
}

#include "plugin/host/host_keys.h"

namespace {

bool IsBetween(int character, char first, char last) {
  return character >= first && character <= last;
}

int ToUpper(int character) {
  return IsBetween(character, 'a', 'z') ? character - 'a' + 'A' : character;
}

}  // namespace

int MapVSTVirtualKey(int virtualKey) {
  constexpr int Codes[] = {
      0,  8,  9,  0,  13, 0,  27, 32,  // none, back, tab, clear, return, pause, escape, space
      34, 35, 36, 37, 38, 39, 40, 33,  // next, end, home, left, up, right, down, page up
      34, 0,  42, 13, 0,  45, 46, 47,  // page down, select, print, enter, snapshot, insert, delete, help
  };
  return virtualKey >= 0 && virtualKey < std::ssize(Codes) ? Codes[virtualKey] : 0;
}

ZKeyEvents TranslateHostKey(const ZHostKey& key, bool shift) {
  int character = key.character;
  if (character == 0) {
    const int code = MapVSTVirtualKey(key.virtualKey);
    if (code != ' ') return {.keyCode = code};
    character = ' ';
  }
  if (shift) character = IsBetween(character, '0', '9') ? ")!@#$%^&*("[character - '0'] : ToUpper(character);
  const int upper = ToUpper(character);
  const bool hasKey = IsBetween(upper, 'A', 'Z') || IsBetween(upper, '0', '9');
  return {key.down ? character : 0, hasKey ? upper : 0};
}

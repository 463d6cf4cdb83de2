#pragma once

/// A key that a host hands to the editor. Both host formats number virtual keys alike.
struct ZHostKey {
  int character = 0;
  int virtualKey = 0;
  bool down = true;
};

/// The input events that stand for a host's key: first the character, then the key. 0 where there is none.
struct ZKeyEvents {
  int character = 0;
  int keyCode = 0;
  friend bool operator==(const ZKeyEvents&, const ZKeyEvents&) = default;
};

/// The toolkit's key code; 0 for keys that the editor has no use for.
int MapVSTVirtualKey(int virtualKey);

/// Hosts send unshifted characters; `shift` gives them their meaning on a US keyboard.
ZKeyEvents TranslateHostKey(const ZHostKey& key, bool shift);

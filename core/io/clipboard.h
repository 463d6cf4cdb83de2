#pragma once

#include "core/base/byte_buffer.h"
#include "core/base/string.h"

/// The number of a named clipboard format, the same on every call; 0 for an empty name.
uint32_t RegisterClipboardType(const ZString& name);

/// The clipboard. Any thread.
class ZClipboard {
 public:
  static constexpr uint32_t UnicodeText = 13;  // UTF-16 with a final 0
  static constexpr uint32_t NarrowText = 1;    // Latin-1 with a final 0

  /// Replaces all that is on the clipboard. Empty data changes nothing.
  static void SetData(uint32_t format, const ZByteBuffer& data);
  /// Throws "No data present in clipboard. " with the system's reason.
  static ZByteBuffer GetData(uint32_t format);

  static void SetText(const ZString& text);
  /// In either form. Throws as GetData does when there is no text.
  static ZString GetText();
};

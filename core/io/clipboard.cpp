#include "core/io/clipboard.h"

#include "core/base/exception.h"
#include "platform/clipboard.h"

uint32_t RegisterClipboardType(const ZString& name) {
  return RegisterClipboardFormat(name.ToUTF8());
}

void ZClipboard::SetData(uint32_t format, const ZByteBuffer& data) {
  if (data.Size() > 0) PutOnClipboard(format, {data.Data(), data.Data() + data.Size()});
}

ZByteBuffer ZClipboard::GetData(uint32_t format) {
  auto bytes = GetFromClipboard(format);
  if (!bytes) throw ZException(Translate("No data present in clipboard. ") + GetLastErrorText());
  return ZByteBuffer(std::move(*bytes));
}

void ZClipboard::SetText(const ZString& text) {
  const std::u16string wide = text.ToWide();
  const auto* bytes = reinterpret_cast<const uint8_t*>(wide.c_str());
  SetData(UnicodeText, ZByteBuffer({bytes, bytes + (wide.size() + 1) * sizeof(char16_t)}));
}

ZString ZClipboard::GetText() {
  if (const auto wide = GetFromClipboard(UnicodeText)) {
    std::u16string text(wide->size() / sizeof(char16_t), u'\0');
    std::memcpy(text.data(), wide->data(), text.size() * sizeof(char16_t));
    return ZString::FromWide(std::u16string_view(text).substr(0, text.find(u'\0')));
  }
  const ZByteBuffer narrow = GetData(NarrowText);
  const std::u16string text(narrow.Data(), narrow.Data() + narrow.Size());
  return ZString::FromWide(std::u16string_view(text).substr(0, text.find(u'\0')));
}

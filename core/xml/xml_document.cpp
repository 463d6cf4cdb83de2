// Loads and saves whole documents: plain, compressed, in files, as hexadecimal text.

#include "core/base/exception.h"
#include "core/io/clipboard.h"
#include "core/io/file_stream.h"
#include "core/io/hexa.h"
#include "core/io/memory_stream.h"
#include "core/io/zlib_stream.h"
#include "core/xml/xml_item.h"
#include "core/xml/xml_parser.h"
#include "core/xml/xml_syntax.h"

namespace {

/// Whether the data begins as zlib's does. No XML document begins so.
bool IsCompressed(std::string_view data) {
  if (data.size() < 2) return false;
  auto method = static_cast<uint8_t>(data[0]), flags = static_cast<uint8_t>(data[1]);
  return (method & 15) == 8 && (method << 8 | flags) % 31 == 0;
}

/// The start of a file whose first characters show that it is no document: parsing that fails as the whole file would.
/// Empty for any other file.
std::string FindForeignStart(ZStream& file) {
  std::string start(64, '\0');
  start.resize(static_cast<size_t>(file.Read(start.data(), std::ssize(start))));
  file.Seek(0);
  const auto first = std::ranges::find_if(start, [](uint8_t byte) { return byte > ' '; });
  const bool isForeign = first != start.end() && *first != '<' && static_cast<uint8_t>(*first) < 0x80;
  return isForeign && !IsCompressed(start) ? start : "";
}

std::string ReadDocument(ZStream& stream) {
  std::string data = stream.ReadRest();
  if (!IsCompressed(data)) return data;
  ZMemoryStream compressed;
  compressed.SetData(data.data(), static_cast<int64_t>(data.size()));
  ZZLibStream inflater;
  inflater.OpenForReading(compressed);
  return inflater.ReadRest();
}

[[noreturn]] void ThrowNoElements() {
  throw ZException(Translate("The XML does not contain any elements."));
}

}  // namespace

bool ZXMLItem::Parse(std::string document, bool* incomplete) {
  ZXMLItem root;
  ZXMLParser parser(root);
  if (!parser.ParseDocument(std::move(document))) return false;
  if (!parser.HasRoot()) ThrowNoElements();
  if (incomplete) *incomplete = parser.IsIncomplete();
  TakeContent(root);
  return true;
}

bool ZXMLItem::Load(ZStream& stream) {
  return Parse(stream.ReadRest(), nullptr);
}

void ZXMLItem::LoadCompressed(ZStream& stream) {
  if (!Parse(ReadDocument(stream), nullptr)) ThrowNoElements();
}

void ZXMLItem::SaveCompressed(ZStream& stream, Form form, const ZString& encoding) const {
  ZZLibStream compressor;
  compressor.OpenForWriting(stream);
  Save(compressor, form, encoding);
  compressor.Finish();
}

void ZXMLItem::SaveToFile(const ZString& path, Form form, const ZString& encoding) const {
  ZFileReplacement file(path);
  Save(file.Stream(), form, encoding);
  file.Commit();
}

void ZXMLItem::SaveCompressedToFile(const ZString& path, const ZString& encoding) const {
  ZFileReplacement file(path);
  SaveCompressed(file.Stream(), Form::Compact, encoding);
  file.Commit();
}

void ZXMLItem::LoadFromFile(const ZString& path, bool* incomplete) {
  ZStdFileStream file(path, ZStdFileStream::Mode::Read);
  // A film that is opened by mistake must neither fill the memory nor be read for many seconds.
  if (file.GetSize() > MaxMarkupSize)
    throw ZException(Translate("Invalid file contents. ") + Translate("The file is too large."),
                     ZErrorCode::StreamData);
  const std::string foreign = FindForeignStart(file);
  ZXMLItem loaded;
  ZXMLParser parser(loaded);
  parser.ParseDocument(foreign.empty() ? ReadDocument(file) : foreign);
  if (!parser.HasRoot()) ThrowNoElements();
  // What follows the root element would be lost, too, if the file was written anew.
  if (incomplete) *incomplete = parser.IsIncomplete() || parser.HasRest();
  TakeContent(loaded);
}

void ZXMLItem::CopyToClipboard(uint32_t format) const {
  ZMemoryStream document;
  Save(document);
  ZClipboard::SetData(format, document.GetBuffer());
}

void ZXMLItem::PasteFromClipboard(uint32_t format) {
  ZMemoryStream document(ZClipboard::GetData(format));
  ZXMLItem item;
  bool incomplete = false;
  if (!item.Parse(document.ReadRest(), &incomplete) || incomplete) ThrowNoElements();
  TakeContent(item);
}

ZString ZXMLItem::ToHexText(bool compress) const {
  ZMemoryStream document;
  Save(document);
  document.Seek(0);
  return EncodeHexFromStream(document, compress);
}

void ZXMLItem::LoadFromHexText(const ZString& text, bool compressed) {
  ZMemoryStream document;
  DecodeHexToStream(text, document, compressed);
  if (!Load(document)) ThrowNoElements();
}

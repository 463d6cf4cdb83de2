/*
 * Reads typed values from a style's XML attributes and loads its pictures at the size they are
 * drawn. The constructor takes the main colours and scale factors from the root, and the scaling
 * of lengths and pictures depends on them. Copies of a definition share one pixel budget, from
 * which LoadStyleImage deducts on each call.
 */
#include "gui/styles/definition.h"

#include <cmath>

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "core/text/number_text.h"
#include "gfx/bitmap_adjust.h"
#include "gfx/damaged_file.h"
#include "gfx/image_files.h"

namespace {

int ToInteger(const ZString& text) {
  // Clamping happens in 64 bits, before the cast, so 5000000000 becomes 1000 instead of an
  // unrelated int.
  return static_cast<int>(std::clamp<int64_t>(StringToInteger(text), -1000, 1000));
}

int ScaleDetail(int size, double factor) {
  const int scaled = static_cast<int>(size * factor);
  // The cast cuts towards zero: at 0.8 a length of 3 becomes 2, while 1 would become 0 and so
  // stays 1.
  return scaled != 0 ? scaled : size;
}

}  // namespace

int ReadInteger(const ZXMLItem& item, const ZString& key, int missing) {
  const ZString* text = item.FindAttribute(key);
  return text ? ToInteger(*text) : missing;
}

int ReadRequiredInteger(const ZXMLItem& item, const ZString& key) {
  return ToInteger(item.GetRequiredAttribute(key));
}

uint8_t ReadByte(const ZXMLItem& item, const ZString& key, int missing) {
  const ZString* text = item.FindAttribute(key);
  return static_cast<uint8_t>(text ? StringToInteger(*text) : missing);
}

double ReadReal(const ZXMLItem& item, const ZString& key, double missing) {
  const ZString* text = item.FindAttribute(key);
  return text ? std::clamp(StringToDouble(*text), -1e6, 1e6) : missing;
}

ZColor ReadColor(const ZXMLItem& item, const ZString& key, ZColor missing) {
  const ZString* text = item.FindAttribute(key);
  return text ? ParseHexadecimal(*text) : missing;
}

double ReadScaleFactor(const ZXMLItem& item, const ZString& key) {
  return item.GetDouble(key, 1, 0.8, 2);
}

ZString GetMainColorKey(int index) {
  return Format("maincolor{0}", index);
}

ZStyleDefinition::ZStyleDefinition(std::shared_ptr<const ZResourceContainer> container)
    : resources(std::move(container)), pixelsLeft(std::make_shared<int64_t>(2 * MaxImagePixels)) {
  const ZXMLItem& root = GetRoot();
  for (int i = 0; i < 4; ++i) MainColors[i] = ReadColor(root, GetMainColorKey(i), {255, 255, 255});
  ResizeX = ReadScaleFactor(root, "ResizeX");
  ResizeY = ReadScaleFactor(root, "ResizeY");
  ScaleAll = ReadInteger(root, "scaleall") != 0;
}

int ZStyleDefinition::ScaleDetailX(int size) const {
  return ScaleAll ? ScaleDetail(size, ResizeX) : size;
}

int ZStyleDefinition::ScaleDetailY(int size) const {
  return ScaleAll ? ScaleDetail(size, ResizeY) : size;
}

ZVector2DT<double> ZStyleDefinition::GetIconScale() const {
  // Both axes are judged together: 1.25 by 1.4 gives 1 by 1, but 1.25 by 1.5 scales each axis by
  // its own factor.
  if (std::min(ResizeX, ResizeY) < 1 || std::max(ResizeX, ResizeY) >= 1.5) return {ResizeX, ResizeY};
  return {1, 1};
}

ZVector2DT<double> ZStyleDefinition::GetElementScale() const {
  if (ScaleAll) return {ResizeX, ResizeY};
  return {1, 1};
}

ZBitmap ZStyleDefinition::LoadStyleImage(const ZString& name, ZVector2DT<double> scale) const {
  const ZXMLItem* entry = resources->FindEntry(name);
  ZBitmap image = entry ? ReadResourceImage(*resources, name) : ZBitmap(1, 1);
  // At least 1, because the size is divided by it next.
  const int density = entry ? std::max(ReadInteger(*entry, "density", 1), 1) : 1;
  const ZPoint unscaled = {image.GetWidth() / density, image.GetHeight() / density};
  const ZPoint size = {static_cast<int>(unscaled.x * scale.x), static_cast<int>(unscaled.y * scale.y)};
  *pixelsLeft -= std::ssize(image.GetPixels()) + int64_t{size.x} * size.y;
  // Decoded and scaled pixels both count: 200 x 100 at density 2 and scale 1.5 costs 20000 + 150 *
  // 75 = 31250. The deduction stays after a throw, so later loads through any copy throw too.
  if (*pixelsLeft < 0) throw ZException(Translate("Out of memory."));
  if (density > 1) return ScaleDown(image, size);
  Resize(image, size);
  return image;
}

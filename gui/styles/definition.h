// Reading a style definition: the root of the index of a style's resource container. docs/styles.md describes it.
#pragma once

#include <array>
#include <memory>

#include "core/module/resource_container.h"
#include "gfx/bitmap.h"

/// Malformed numbers read as 0. Integers are clamped to +-1000: the editor puts dozens of most lengths side by side,
/// and its window must still open.
int ReadInteger(const ZXMLItem& item, const ZString& key, int missing = 0);
/// Throws "Could not find required attribute ({0}).".
int ReadRequiredInteger(const ZXMLItem& item, const ZString& key);
/// The low 8 bits.
uint8_t ReadByte(const ZXMLItem& item, const ZString& key, int missing);
double ReadReal(const ZXMLItem& item, const ZString& key, double missing);
/// An empty attribute is opaque black.
ZColor ReadColor(const ZXMLItem& item, const ZString& key, ZColor missing);
/// "ResizeX" or "ResizeY": 0.8 to 2, and 1 for what is not a finite number.
double ReadScaleFactor(const ZXMLItem& item, const ZString& key);
/// "maincolor0" to "maincolor3".
ZString GetMainColorKey(int index);

/// A definition together with the root attributes that all its other values depend on. Cheap to copy.
class ZStyleDefinition {
 public:
  explicit ZStyleDefinition(std::shared_ptr<const ZResourceContainer> resources);

  const ZResourceContainer& GetResources() const { return *resources; }
  const ZXMLItem& GetRoot() const { return resources->GetIndex(); }
  /// The same definition for pictures that are decoded a second time: they are counted on their own.
  ZStyleDefinition CountAnew() const { return ZStyleDefinition(resources); }

  std::array<ZColor, 4> MainColors;
  double ResizeX, ResizeY;
  /// "scaleall": borders, radii, element pictures and all other lengths follow the scale factors too.
  bool ScaleAll;

  int ScaleX(int size) const { return static_cast<int>(size * ResizeX); }
  int ScaleY(int size) const { return static_cast<int>(size * ResizeY); }
  /// For the lengths that are scaled only with ScaleAll. What is not 0 does not vanish.
  int ScaleDetailX(int size) const;
  int ScaleDetailY(int size) const;

  /// The factors for icons, bitmaps and, with ScaleAll, cursors: these keep their size from 100 % up to below 150 %.
  ZVector2DT<double> GetIconScale() const;
  /// The factors for the pictures of elements.
  ZVector2DT<double> GetElementScale() const;
  /// A TGA resource, scaled; one transparent pixel when there is no such resource. A resource whose entry has a
  /// "density" is stored that many times as large as it is shown at 100 %. Throws "Out of memory." when the pictures of
  /// the definition take up more than any style needs.
  ZBitmap LoadStyleImage(const ZString& name, ZVector2DT<double> scale = {1, 1}) const;

 private:
  std::shared_ptr<const ZResourceContainer> resources;
  std::shared_ptr<int64_t> pixelsLeft;  // a small file can ask for the same large picture any number of times
};

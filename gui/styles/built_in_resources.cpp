/*
 * Opens the library's embedded package once and decodes pictures from it at the requested scale.
 */
#include "gui/styles/built_in_resources.h"

#include "core/module/resource_container.h"
#include "gfx/bitmap_adjust.h"
#include "gfx/image_files.h"

const ZResourceContainer& GetBuiltInResources() {
  static const ZResourceContainer resources = [] {
    ZResourceContainer container;
    container.LoadFromMemory(GetBuiltInPackage());
    return container;
  }();
  return resources;
}

ZBitmap LoadModuleImage(const ZString& name, double scale) {
  const ZResourceContainer& resources = GetBuiltInResources();
  ZBitmap image = ReadResourceImage(resources, name);
  const ZPoint size = {static_cast<int>(image.GetWidth() * scale), static_cast<int>(image.GetHeight() * scale)};
  // At 1.5 a picture of 16 pixels needs 24, so the "Large" one is shrunk to that; at 1.01 the size
  // truncates to 16 and the plain one serves.
  return size == image.GetSize() ? image : ScaleDown(ReadResourceImage(resources, name + "Large"), size);
}

/*
 * Sets the drawer's clip rectangle to its intersection with another and puts the old one back on
 * destruction, so nested scopes can only narrow it.
 */
#pragma once

#include "gfx/drawer.h"

/// Narrows the drawer's clip rectangle for a scope.
class ZClipScope {
 public:
  ZClipScope(ZDrawer& drawer, const ZRect& rect) : drawer(drawer), outer(drawer.GetClipRect()) {
    drawer.SetClipRect(outer.Intersect(rect));
  }
  ~ZClipScope() { drawer.SetClipRect(outer); }
  ZClipScope(const ZClipScope&) = delete;
  ZClipScope& operator=(const ZClipScope&) = delete;

 private:
  ZDrawer& drawer;
  const ZRect outer;
};

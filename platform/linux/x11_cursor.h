// A mouse pointer on X11, in colour where the server can do that.
#pragma once

#include "platform/linux/x11_connection.h"

class X11Cursor final : public NativeCursor {
 public:
  /// An empty picture gives an invisible pointer.
  static std::unique_ptr<X11Cursor> Create(const std::shared_ptr<X11Connection>& connection, NativePixels pixels,
                                           NativePoint hotSpot, int threshold);
  X11Cursor(std::weak_ptr<X11Connection> connection, Cursor id) : id(id), connection(std::move(connection)) {}
  ~X11Cursor() override;

  const Cursor id;

 private:
  const std::weak_ptr<X11Connection> connection;
};

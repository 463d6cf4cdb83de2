#pragma once

class ZControl;

/// A control that shows only a part of what it contains derives from this, beside ZControl.
class ZChildRevealer {
 public:
  /// Scrolls the control, which lies anywhere inside, into view: the Tab key has moved the focus to it.
  virtual void Reveal(const ZControl& inside) = 0;

 protected:
  ~ZChildRevealer() = default;
};

#pragma once

/// A drag, a turn of the wheel or an arrow key moves a value by steps. While an object of this class lives, its thread
/// reads a parameter as the user has set it, and not as a modulator moves it at the moment: the steps start from there.
///
///     { const ZRelativeEdit edit; value.Increment(3); }
class ZRelativeEdit {
 public:
  ZRelativeEdit() { depth++; }
  ~ZRelativeEdit() { depth--; }
  ZRelativeEdit(const ZRelativeEdit&) = delete;
  ZRelativeEdit& operator=(const ZRelativeEdit&) = delete;

  static bool IsRunning() { return depth > 0; }

 private:
  static inline thread_local int depth = 0;
};

#pragma once

#include <functional>

#include "dsp/envelopes/envelope.h"

class ZSynchronizer;

/// An editor's handle on an envelope that other threads use too. The editor works on a copy and swaps the result in, so
/// the owner's lock is held only for a copy or a swap.
///
///     SharedEnvelope shared(band.DynamicGainShape, equalizer.lock, [&] { equalizer.UpdateCurves(); });
///
/// Copies of a handle refer to the same envelope.
class SharedEnvelope {
 public:
  /// Runs under the lock after every swap: the owner rebuilds what it derives from the envelope.
  using Rebuild = std::function<void()>;

  /// An envelope that only the handles own.
  explicit SharedEnvelope(ZEnvelope own = {});
  /// `envelope` and `lock` outlive the handle. The lock may be null.
  SharedEnvelope(ZEnvelope& envelope, ZSynchronizer* lock, Rebuild rebuild = {});
  /// For an envelope in a list whose entries a load may delete: `find` runs under the lock, and answers null when the
  /// envelope is gone.
  SharedEnvelope(std::function<ZEnvelope*()> find, ZSynchronizer* lock, Rebuild rebuild = {});

  /// An envelope that is gone reads as one without points.
  void CopyTo(ZEnvelope& copy) const;
  void Replace(ZEnvelope next) const { Swap(nullptr, next); }
  /// False, and nothing changed, when the envelope no longer equals `expected`: an edit never undoes a load.
  bool ReplaceIf(const ZEnvelope& expected, ZEnvelope next) const { return Swap(&expected, next); }

 private:
  bool Swap(const ZEnvelope* expected, ZEnvelope& next) const;

  std::function<ZEnvelope*()> find;
  ZSynchronizer* lock = nullptr;
  Rebuild rebuild;
};

#pragma once

#include <xmmintrin.h>

/// Flushes denormals to zero on this thread for a scope: with them, a decaying filter costs a hundred times the CPU.
class FlushDenormals {
 public:
  FlushDenormals() : previous(_mm_getcsr()) { _mm_setcsr(previous | 0x8040); }  // FTZ and DAZ
  ~FlushDenormals() { _mm_setcsr(previous); }
  FlushDenormals(const FlushDenormals&) = delete;
  FlushDenormals& operator=(const FlushDenormals&) = delete;

 private:
  const unsigned previous;
};

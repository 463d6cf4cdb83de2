#pragma once

#include <xmmintrin.h>

/// Has this thread take numbers next to zero as zero, for a scope: a fading filter would cost a hundred times as much.
class FlushDenormals {
 public:
  FlushDenormals() : previous(_mm_getcsr()) { _mm_setcsr(previous | 0x8040); }  // flush results, take inputs as 0
  ~FlushDenormals() { _mm_setcsr(previous); }
  FlushDenormals(const FlushDenormals&) = delete;
  FlushDenormals& operator=(const FlushDenormals&) = delete;

 private:
  const unsigned previous;
};

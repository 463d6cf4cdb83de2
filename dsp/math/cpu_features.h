#pragma once

// The instruction sets of this CPU, for diagnostics. Code that needs one is compiled for it and chosen at run time: see
// dsp/math/clones.h and dsp/math/lanes.h.

namespace CpuFeatures {

#define BRENVIK_CPU_FEATURE(name) (__builtin_cpu_init(), __builtin_cpu_supports(name) != 0)

inline const bool HasSSE = BRENVIK_CPU_FEATURE("sse");
inline const bool HasSSE2 = BRENVIK_CPU_FEATURE("sse2");
inline const bool HasSSE3 = BRENVIK_CPU_FEATURE("sse3");
inline const bool HasSSSE3 = BRENVIK_CPU_FEATURE("ssse3");
inline const bool HasSSE41 = BRENVIK_CPU_FEATURE("sse4.1");
inline const bool HasSSE42 = BRENVIK_CPU_FEATURE("sse4.2");

#undef BRENVIK_CPU_FEATURE

}  // namespace CpuFeatures

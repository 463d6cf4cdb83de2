#pragma once

/// Runtime SIMD dispatch for a hot function in a source file: it is compiled for SSE2, AVX2 and AVX-512, and the
/// dynamic loader picks one. BRENVIK_NO_CLONES builds only the first: ThreadSanitizer builds can't start with clones.
#ifdef BRENVIK_NO_CLONES
#define BRENVIK_CLONES
#else
#define BRENVIK_CLONES __attribute__((target_clones("default", "arch=x86-64-v3", "arch=x86-64-v4")))
#endif

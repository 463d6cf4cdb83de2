#pragma once

/// Marks a hot function in a source file: it is compiled for plain x86-64 and for newer processors, and the loader
/// picks. BRENVIK_NO_CLONES leaves one plain version: thread-checked builds can't start with several.
#ifdef BRENVIK_NO_CLONES
#define BRENVIK_CLONES
#else
#define BRENVIK_CLONES __attribute__((target_clones("default", "arch=x86-64-v3", "arch=x86-64-v4")))
#endif

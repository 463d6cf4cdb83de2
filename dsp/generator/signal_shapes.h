#pragma once

#include <array>

/// The built-in waves of signal generators: one period each, from -1 to 1. The names are those of
/// ZSignalGeneratorShape.
constexpr int SignalShapeCount = 16;
using ZSignalShape = std::array<float, 8192>;
/// 0 to 15. The first call of the process computes all shapes and step shapes; any thread.
const ZSignalShape& GetSignalShape(int index);

/// How a step of a step sequence runs from its beginning to its end, 0 to 1. Type 0 is flat.
constexpr int StepShapeCount = 37;
using ZStepShape = std::array<float, 1024>;
/// Types beyond the last one count as the last.
const ZStepShape& GetStepShape(int type);
const char* GetStepTypeName(int type);

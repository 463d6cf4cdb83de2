#pragma once

/// Deterministic value noise over the song position: one random value, 0 to 1, for each whole position, interpolated
/// linearly (smoothness 0) or by curves (1), which may overshoot 1 a little. In a count-in, positions are negative.
double GetSmoothNoise(double position, double smoothness);

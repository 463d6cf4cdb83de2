#pragma once

/// Random values that are the same whenever a song comes by: one for each whole position, 0 to 1, joined by straight
/// lines (smoothness 0) or curves (1), which may swing a little above 1. Positions are 0 or more.
double GetSmoothNoise(double position, double smoothness);

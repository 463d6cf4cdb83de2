#pragma once

#include <limits>

/// A function of a value that seldom changes: it is computed only when the value is not that of the last call.
template <auto function>
class ZCachedFunction {
 public:
  double operator()(double next) {
    if (next != argument) {
      argument = next;
      result = function(next);
    }
    return result;
  }

 private:
  double argument = std::numeric_limits<double>::quiet_NaN();  // equal to none
  double result = 0;
};

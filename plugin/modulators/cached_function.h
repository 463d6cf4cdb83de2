#pragma once

#include <limits>

/// Memoizes a function's last result: it is recomputed only when the argument changes.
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

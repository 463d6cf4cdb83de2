#pragma once

#include <vector>

#include "core/base/string.h"
#include "core/threads/lock.h"
#include "core/values/color.h"

struct ZStoreRecord;

/// Named, coloured frequency ranges that lie over the equalizer's graph: where the instruments live in the spectrum.
class ZAreas {
 public:
  struct Item {
    int enabled = 3;  // 0 is hidden; 1 to 3 are shown and kept as they are
    ZString name = "Undefined";
    double minimum = 2;  // log10 of Hz
    double maximum = 2;
    ZColor color{255, 0, 0, 100};
    int row = 0;
    int height = 1;  // rows
  };

  std::vector<Item> items;  // all fields: under `lock`
  int rowHeight = 20;       // pixels before scaling
  bool fromTop = false;
  bool invertRows = false;
  bool maximizeRows = true;
  double alpha = 0.5;

  /// Saves or loads, under the lock.
  void Store(ZStoreRecord& record);

  ZLock lock;
};

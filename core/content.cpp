#include "core/content.h"

#include <atomic>

ZContentData& ZSharedContent::Edit() {
  if (data.use_count() > 1) data = std::make_shared<ZContentData>(*data);
  // Another thread may have read the record just before it let go of its handle.
  std::atomic_thread_fence(std::memory_order_acquire);
  return *data;
}

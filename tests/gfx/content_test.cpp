/*
 * Checks that handles share one content until it is edited, that an edit copies it if another
 * handle still holds it, and that a sole owner edits in place.
 */
#include "gfx/content.h"

#include <thread>

namespace {

TEST(SharedContent, CopiesBeforeItChanges) {
  const ZSharedContent first = ZContentData{.text = "Save", .image = ZStdIcon::Save};
  ZSharedContent second = first;
  EXPECT_EQ(&*first, &*second);
  second.Edit().text = "Load";
  EXPECT_EQ(first->GetText(), "Save");
  EXPECT_EQ(second->GetText(), "Load");
  const ZContentData* own = &*second;
  EXPECT_EQ(&second.Edit(), own);  // nobody else holds it
}

// For the sanitizer: nothing but the handles themselves orders the two threads.
TEST(SharedContent, ChangesInPlaceOnlyWhenOthersHaveFinishedReading) {
  ZSharedContent content("Save");
  std::atomic<bool> finished{false};
  std::thread reader([&finished, copy = std::make_unique<ZSharedContent>(content)]() mutable {
    EXPECT_EQ((*copy)->GetText(), "Save");
    // The store below is relaxed, so releasing the handle must itself order the read before the
    // edit in the other thread.
    copy.reset();
    finished.store(true, std::memory_order_relaxed);
  });
  while (!finished.load(std::memory_order_relaxed)) std::this_thread::yield();
  content.Edit().text = "Load";
  reader.join();
}

}  // namespace

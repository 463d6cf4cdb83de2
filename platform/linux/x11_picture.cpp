#include "platform/linux/x11_picture.h"

#include <X11/extensions/XShm.h>
#include <sys/shm.h>

#include <algorithm>

namespace {

constexpr int LargeAreaPixels = 16384;
constexpr int LargeAreasBeforeSharing = 5;  // most menus and dialogs never get that far
constexpr int SizeStep = 256;               // so that a window that is being resized rarely needs new memory

int RoundUp(int length) {
  return (length + SizeStep - 1) / SizeStep * SizeStep;
}

}  // namespace

/// Each pixel has its own place in it, so nobody waits for the server: at worst that reads a newer pixel early.
class X11Picture::SharedImage {
 public:
  SharedImage(Display* display, int width, int height) : display(display) {
    segment.shmid = shmget(IPC_PRIVATE, sizeof(uint32_t) * width * height, IPC_CREAT | 0600);
    if (segment.shmid < 0) return;
    void* const address = shmat(segment.shmid, nullptr, 0);
    shmctl(segment.shmid, IPC_RMID, nullptr);  // it ends with its last user, also after a crash
    if (reinterpret_cast<intptr_t>(address) == -1) return;
    segment.shmaddr = static_cast<char*>(address);
    image = DescribeImage({address, width, height}, X11Connection::Depth);
    image.obdata = reinterpret_cast<char*>(&segment);
    XShmAttach(display, &segment);
    XSync(display, False);
  }

  ~SharedImage() {
    if (!segment.shmaddr) return;
    XShmDetach(display, &segment);
    shmdt(segment.shmaddr);
  }

  /// The lack of an error would not do: beyond a network or a sandbox, the same number may name other memory.
  bool IsAttached() const {
    shmid_ds status;
    return segment.shmaddr && shmctl(segment.shmid, IPC_STAT, &status) == 0 && status.shm_nattch > 1;
  }

  /// Nor is most of the memory unused, as after a window was very large for a moment.
  bool Fits(NativePixels pixels) const {
    const int64_t needed = int64_t{RoundUp(pixels.width)} * RoundUp(pixels.height);
    return pixels.width <= image.width && pixels.height <= image.height &&
           needed * 4 >= int64_t{image.width} * image.height;
  }

  void Put(Window window, GC gc, NativePixels pixels, NativeBox area) {
    const auto* const from = static_cast<const uint32_t*>(pixels.data) + area.x;
    auto* const to = reinterpret_cast<uint32_t*>(image.data) + area.x;
    for (ptrdiff_t y = area.y; y < area.y + area.height; y++)
      std::copy_n(from + y * pixels.width, area.width, to + y * image.width);
    XShmPutImage(display, window, gc, &image, area.x, area.y, area.x, area.y, area.width, area.height, False);
  }

 private:
  Display* const display;
  XShmSegmentInfo segment{.readOnly = True};
  XImage image{};
};

X11Picture::X11Picture(X11Connection& x, Window window)
    : x(x), window(window), gc(XCreateGC(x.display, window, 0, nullptr)) {}

X11Picture::~X11Picture() {
  XFreeGC(x.display, gc);
}

X11Picture::SharedImage* X11Picture::ChooseSharedImage(NativePixels pixels, NativeBox area) {
  if (shared && shared->Fits(pixels)) return shared.get();
  shared.reset();
  if (sharingFailed || area.width * area.height < LargeAreaPixels || ++largeAreas < LargeAreasBeforeSharing)
    return nullptr;
  if (XShmQueryExtension(x.display))
    shared = std::make_unique<SharedImage>(x.display, RoundUp(pixels.width), RoundUp(pixels.height));
  sharingFailed = !shared || !shared->IsAttached();
  if (sharingFailed) shared.reset();
  return shared.get();
}

void X11Picture::Put(NativePixels pixels, NativeBox area) {
  lastArea = area;
  lastRequest = XNextRequest(x.display);
  if (SharedImage* const image = ChooseSharedImage(pixels, area)) return image->Put(window, gc, pixels, area);
  XImage image = DescribeImage(pixels, X11Connection::Depth);
  XPutImage(x.display, window, gc, &image, area.x, area.y, area.x, area.y, area.width, area.height);
}

bool X11Picture::HasRestored(const XExposeEvent& event) const {
  return event.serial < lastRequest && lastArea.Contains({event.x, event.y}) &&
         lastArea.Contains({event.x + event.width - 1, event.y + event.height - 1});
}

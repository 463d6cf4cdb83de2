#pragma once

#include <atomic>
#include <functional>

#include "core/threads/event.h"

// How a view is attached to a model. The model declares a small abstract interface and has a slot for it; the view
// implements the interface and keeps the link that Attach returns. The view is detached when the link dies.
//
// For what a view cannot find out by comparing settings with those that it shows, as ZSettingWatch does: errors,
// levels, the end of a job.
//
//     ZViewSlot<AutoEqualizerView> view;                       // in the model
//     if (view) view->ShowError(text);                         // on the GUI thread
//     view.Post([=](auto& shown) { shown.ShowError(text); });  // from any other thread but the audio thread
//
//     ZViewLink link = core.view.Attach(*this);                // the view's last member, so that it detaches first
//
// Views are attached and detached on the GUI thread. Model and view may die in either order.

class ZViewSlotBase;

/// Keeps a view attached for as long as it lives.
class [[nodiscard]] ZViewLink {
 public:
  ZViewLink() = default;
  ZViewLink(ZViewLink&& other) noexcept { *this = std::move(other); }
  ZViewLink& operator=(ZViewLink&& other) noexcept;
  ~ZViewLink() { Detach(); }

  /// Once this returns, no other thread is inside the view.
  void Detach();

 private:
  friend class ZViewSlotBase;
  ZViewSlotBase* slot = nullptr;
};

/// The untyped half of ZViewSlot.
class ZViewSlotBase : protected ZEventTarget {
 public:
  /// A model that calls its view on other threads, such as the audio thread, holds `lock` meanwhile.
  explicit ZViewSlotBase(ZSynchronizer* lock = nullptr) : lock(lock) {}
  ZViewSlotBase(const ZViewSlotBase&) = delete;
  ZViewSlotBase& operator=(const ZViewSlotBase&) = delete;
  ~ZViewSlotBase() override;

  /// Whether a view is attached. Any thread.
  explicit operator bool() const { return view.load(std::memory_order_relaxed) != nullptr; }

 protected:
  ZViewLink AttachObject(void* next);

  std::atomic<void*> view{nullptr};

 private:
  friend class ZViewLink;
  void SetView(void* next);

  ZSynchronizer* const lock;
  ZViewLink* link = nullptr;
};

/// A model's place for one view.
template <class View>
class ZViewSlot : public ZViewSlotBase {
 public:
  using ZViewSlotBase::ZViewSlotBase;

  /// Replaces the view that was attached before.
  ZViewLink Attach(View& next) { return AttachObject(&next); }

  /// Null without a view. On the GUI thread, or under the slot's lock.
  View* Get() const { return static_cast<View*>(view.load(std::memory_order_relaxed)); }
  View* operator->() const { return Get(); }

  /// Calls the view on the GUI thread, if one is attached by then. Any thread but the audio thread.
  void Post(std::function<void(View&)> call) {
    GlobalEventProcessor.Post(*this, [this, call = std::move(call)] {
      if (View* const shown = Get()) call(*shown);
    });
  }
};

#pragma once

#include <memory>

class ZControl;

/// Points to a control and becomes null when the control is destroyed. GUI thread.
///
///     ZControlRef<ZButton> button = &panel.Add<ZButton>("ok");
///     if (button) button->SetEnabled(false);
template <class T = ZControl>
class ZControlRef {
 public:
  ZControlRef() = default;
  ZControlRef(std::nullptr_t) {}
  ZControlRef(T* control) : control(control), life(control ? control->GetLifeToken() : std::weak_ptr<const void>()) {}

  T* Get() const { return life.expired() ? nullptr : control; }
  operator T*() const { return Get(); }
  T* operator->() const { return Get(); }
  T& operator*() const { return *Get(); }

 private:
  T* control = nullptr;
  std::weak_ptr<const void> life;
};

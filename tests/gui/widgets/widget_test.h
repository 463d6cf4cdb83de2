// What the tests of the widgets share: a window with controls below each other, and a counter of notifications.
#pragma once

#include "core/xml/xml_item.h"
#include "gui/base/style.h"
#include "gui/layouts/strip_layout.h"
#include "tests/support/gui/gui_test.h"

class WidgetTest : public GuiTest {
 protected:
  WidgetTest() { window.TopLevel.KeepWindowSize = true; }

  /// Adds a control in a row of its own, and counts its `OnNotify` in `notified`.
  template <class T, class... Arguments>
  T& Add(Arguments&&... arguments) {
    auto& control = window.AddLayout<ZLayoutTop>().Add<T>("control" + ZString::FromInteger(window.Children.size()),
                                                          std::forward<Arguments>(arguments)...);
    control.OnNotify.AddHandler(&window, [this](auto&) { ++notified; });
    return control;
  }
  void Show() { TestGui::Show(window); }
  /// The notifications since the last call.
  int TakeNotified() {
    Settle();
    return std::exchange(notified, 0);
  }
  static ZXMLItem Item(std::initializer_list<std::pair<const char*, const char*>> attributes) {
    ZXMLItem item("item");
    for (auto [name, text] : attributes) item.SetAttribute(name, text);
    return item;
  }

  int notified = 0;
  ZWindow window;
};

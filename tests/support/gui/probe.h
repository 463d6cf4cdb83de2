/*
 * Turns input into text, so that a test can compare a whole sequence with one string. An event is
 * stored and logged first and then handed to the test's handler, whose result becomes the answer.
 * Paints and moves are only counted, which keeps the log short.
 */
#pragma once

#include <functional>
#include <string>

#include "gfx/drawer.h"
#include "gui/base/control.h"

/// A control of one colour that writes down its input: "down up ", "+65 'a' -65 ".
class Probe : public ZControl {
 public:
  /// Fills its parent.
  explicit Probe(ZControl* parent) : ZControl(parent, "probe") {
    SetControlType(ZControlType::NoBackground);
    parent->SetClientControl(this);
  }

  bool ProcessInput(const ZSystemEvent& event) override {
    last = event;
    if (event.IsPress()) log += "down ";
    if (event.IsRelease()) log += "up ";
    if (event.IsDoubleClick()) log += "double ";
    if (event.Type == ZSystemEvent::MouseWheel) log += "wheel" + std::to_string(event.WheelDelta) + " ";
    if (event.Type == ZSystemEvent::MouseMove) moves++;
    // Repeats of a held key are marked: key 65 held down reads "+65 *65 -65 ".
    if (event.Type == ZSystemEvent::KeyDown) log += (event.Repeat ? "*" : "+") + std::to_string(event.KeyCode) + " ";
    if (event.Type == ZSystemEvent::KeyUp) log += "-" + std::to_string(event.KeyCode) + " ";
    if (event.Type == ZSystemEvent::Character) log += "'" + ZString::FromChar(event.Char).ToUTF8() + "' ";
    return onInput ? std::function(onInput)(event) : true;  // a copy, since it may delete the probe
  }
  bool EditsText() const override { return true; }
  bool OnDropFiles(const std::vector<ZString>& paths) override {
    // The bar ends a path, so files a and b read "a|b|".
    for (const ZString& path : paths) log += path.ToUTF8() + "|";
    return true;
  }
  void Paint(ZDrawer& drawer) override {
    paints++;
    // The corner is the last pixel: 99 for a width of 100.
    drawer.FillRectangle({0, 0, Size.x - 1, Size.y - 1}, color, ZColorOp::Copy);
  }
  // Empties the log, so the next call returns only what came after this one.
  std::string TakeLog() { return std::exchange(log, {}); }

  std::function<bool(const ZSystemEvent&)> onInput;  // without it, all input is used
  ZColor color{200, 0, 0};
  std::string log;
  ZSystemEvent last;
  int moves = 0, paints = 0;
};

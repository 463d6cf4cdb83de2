// The loops that are nested on the GUI thread, and the editors they belong to.
//
// Code after ShowModal uses its editor and its plug-in, so neither may be deleted while such a loop is on the stack.
// A loop belongs to the editor at the top of its window's chain of owners. A loop without one could have been started
// by any editor, and counts as belonging to all.
#pragma once

#include <functional>

#include "gui/base/control_ref.h"

/// Stands on the stack for as long as a modal loop runs, or a long job that pumps messages:
///
///     ZLoopScope scope(&progressWindow, [&] { cancelled = true; });
///     while (!cancelled && WorkALittle()) windowSystem.ProcessMessages();
class ZLoopScope {
 public:
  /// Inside a loop the handlers of all editors run; inside a job only its own code.
  enum class Kind { Job, Loop };

  /// `end` makes the loop return soon; it is called at most once, possibly by this constructor. Scopes may end in any
  /// order.
  ZLoopScope(const ZControl* window, std::function<void()> end, Kind kind = Kind::Job);
  /// The scope of a single pump. It belongs to the same editor as the job that pumps, if that has a scope.
  ZLoopScope();
  ~ZLoopScope();
  ZLoopScope(const ZLoopScope&) = delete;
  ZLoopScope& operator=(const ZLoopScope&) = delete;

 private:
  friend class ZLoopStack;
  void Push();
  bool BelongsTo(const ZControl* other) const { return other && (!editor || editor == other); }

  const ZControlRef<const ZControl> window;
  const ZControl* editor = nullptr;
  std::function<void()> end;
  Kind kind;
};

/// Whether `window` is `below`, or a window that it owns, directly or not.
bool IsAbove(const ZControl* window, const ZControl& below);

/// GUI thread.
class ZLoopStack {
 public:
  /// Tells the loops of `editor` to end. Does not wait. They return once those above them have.
  static void EndLoopsOf(const ZControl* editor);
  /// Whether a loop of `editor` is on the stack.
  static bool HasLoopOf(const ZControl* editor);
  /// Whether a loop of `window`, or of a window that it owns, is on the stack: code that the window started goes on
  /// after that.
  static bool HasLoopAbove(const ZControl& window);
  /// Ends the loops of `editor`, and those that start meanwhile. Runs `job` when they have returned and the handlers
  /// that started them have too; never inside this call. The jobs of one editor run in the order in which they came.
  /// When somebody waits for the job, all loops above those end as well, whichever editor they belong to; else a user
  /// who is busy in another editor is left alone.
  static void RunAfterLoopsOf(const ZControl* editor, std::function<void()> job, bool isAwaited = true);
  /// Runs the jobs whose loops have returned. A posted event does it.
  static void RunReadyJobs();

 private:
  friend class ZLoopScope;
  /// The index of the outermost one; the number of scopes without one. A null editor has none.
  static size_t FindLoopOf(const ZControl* editor);
  static void EndLoops(const ZControl* editor, bool withAllAbove);
};

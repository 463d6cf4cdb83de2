/*
 * Takes the plug-in through one host block; without the lock, the block is still processed, but
 * told so by `ready`.
 */
#include "plugin/host/block_runner.h"

#include "plugin/base/audio_plugin.h"
#include "plugin/base/guarded.h"

ZBlockRunner::ZBlockRunner(ZAudioPlugin& plugin) : plugin(plugin) {
  input.Reserve(plugin.GetParameterCount());
}

void ZBlockRunner::Run(const ZHostBlock& block) {
  const bool ready = plugin.LockForBlock();
  if (ready) {
    clock.Update(plugin.time, block.song);
    // An exception in here must not skip the Unlock at the end.
    Guarded([&] { input.Deliver(plugin, block.frames); });
    if (block.frames > 0) plugin.CatchUp();
  } else {
    input.Postpone();
  }
  if (block.frames > 0) plugin.ProcessBlock(block.inputs, block.outputs, block.frames, block.replacing, ready);
  if (ready) plugin.processingLock.Unlock();
}

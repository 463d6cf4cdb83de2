// Audio files as samples of a signal generator. A file is read on a worker behind a progress window, and nothing comes
// of it when `owner` is gone by then.
#pragma once

#include <functional>
#include <optional>

#include "dsp/generator/signal_generator.h"

class ZControl;

struct SampleFile {
  ZString path;
  std::shared_ptr<const ZSignalGenerator::Sound> sound;  // the first channel; never empty
};

/// Nothing when the editor was closed meanwhile. Throws when the file cannot be read or holds no sound.
std::optional<SampleFile> LoadSampleFile(ZControl& owner, const ZString& path);
/// Lets the user choose the file, and shows its errors. `onLoaded` is not called after an error or Cancel.
void ChooseSampleFile(ZControl& owner, const ZString& title, std::function<void(const SampleFile& file)> onLoaded);

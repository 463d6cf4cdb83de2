// Audio files as samples of a signal generator. A file is read on a worker behind a progress window, so `owner` may be
// gone when these functions return. They answer nothing then.
#pragma once

#include <functional>
#include <optional>

#include "dsp/generator/signal_generator.h"

class ZControl;

struct SampleFile {
  ZString path;
  std::shared_ptr<const ZSignalGenerator::Sound> sound;  // the first channel; never empty
};

/// Throws when the file cannot be read or holds no sound.
std::optional<SampleFile> LoadSampleFile(ZControl& owner, const ZString& path);
/// Lets the user choose the file, and shows its errors. `onLoaded` is not called after an error or Cancel.
void ChooseSampleFile(ZControl& owner, const ZString& title, std::function<void(const SampleFile& file)> onLoaded);

#pragma once

#include "gfx/waveform.h"
#include "gui/graphs/graph.h"

/// The waveform of a sound. The image is rendered anew only when the sound, the view, the size or the colours change.
class ZAudioImageGraph : public ZGraph {
 public:
  uint8_t ImageAlpha = 200;
  ZWaveformScale Scale = ZWaveformScale::Linear;
  bool Vertical = false;  // time runs upwards

  /// The samples of each channel; none shows nothing. They must not change or go away until the next call.
  /// `height` gives each sample's height for the scale Other: 0 to 1.
  void SetAudio(std::vector<std::span<const float>> channels, std::function<double(double sample)> height = {});

  void Paint(ZGraphEditor& editor, ZDrawer& drawer) override;

 private:
  /// Everything that the image depends on, apart from the samples.
  struct Look {
    ZPoint size;
    ZGraphRanges view;
    ZWaveformScale scale;
    bool vertical;
    ZColor odd, even;
    bool operator==(const Look&) const = default;
  };
  void Render(const Look& look);

  std::vector<std::span<const float>> channels;
  std::function<double(double sample)> height;
  ZBitmap image;
  std::optional<Look> rendered;
};

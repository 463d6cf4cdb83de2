/*
 * Draws a waveform by way of a cached image. SetAudio takes new samples and drops the cache; Paint
 * gathers the view, size and colours in a Look, calls Render only if that differs from the last
 * one, and blends the image over the graph area.
 */
#include "gui/graphs/audio_image_graph.h"

#include "core/base/rounding.h"
#include "gfx/drawer.h"
#include "gui/graphs/graph_editor.h"

void ZAudioImageGraph::SetAudio(std::vector<std::span<const float>> next,
                                std::function<double(double sample)> nextHeight) {
  channels = std::move(next);
  height = std::move(nextHeight);
  image.Clear();
  // A Look doesn't cover the samples, so with an unchanged view nothing else would cause a new
  // rendering.
  rendered.reset();
  Invalidate();
}

void ZAudioImageGraph::Paint(ZGraphEditor& editor, ZDrawer& drawer) {
  if (channels.empty() || channels[0].empty()) return;
  const ZRect& area = editor.GetGraphArea();
  const ZStdColor even = channels.size() == 1 ? ZStdColor::Shape : ZStdColor::Blue;
  Look look{{area.Width(), area.Height()},   editor.GetView(), Scale, Vertical, editor.GetColor(ZStdColor::Red),
            editor.GetColor(even)};
  // Set before the comparison, so that a change of opacity alone renders nothing anew.
  look.odd.alpha = look.even.alpha = 255;
  if (rendered != look) Render(look);
  drawer.BitBlt(area, image, {0, 0}, ImageAlpha, ZColorOp::Alphablend);
}

void ZAudioImageGraph::Render(const Look& look) {
  const ZGraphRanges& view = look.view;
  const ZGraphRanges shown = look.vertical ? ZGraphRanges{view.MinY, view.MaxY, view.MinX, view.MaxX} : view;
  const auto length = static_cast<int>(channels[0].size());
  // Position 1 of 48000 samples would be frame 48000 and is held at 47999. The first channel must
  // not be empty, which Paint checks.
  const auto frameAt = [&](double position) { return std::clamp(ToInteger<int>(length * position), 0, length - 1); };
  // The linear scale runs from -1 to 1: position 0.75 becomes 0.5.
  const auto valueAt = [&](double position) {
    return static_cast<float>(look.scale == ZWaveformScale::Linear ? 2 * position - 1 : position);
  };

  image.Create(look.size);
  image.Fill(ZColor(255, 255, 255, 0));
  RenderAudioImage(channels, image,
                   {frameAt(shown.MinX), frameAt(shown.MaxX), valueAt(shown.MinY), valueAt(shown.MaxY), look.vertical,
                    look.scale, height},
                   look.odd, look.even);
  rendered = look;
}

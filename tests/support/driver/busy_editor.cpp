/*
 * Finds the marker of a band by its colour, and drags it while other work goes on. DragBandWhile
 * first locates the marker, then sets up the modulator and the analyzer, and moves the mouse on
 * the calling thread until the sound's thread is done.
 */
#include "tests/support/driver/busy_editor.h"

#include <future>

std::optional<NativePoint> FindBandMarker(VirtualDisplay& x, NativeBox graph) {
  const std::vector<uint32_t> pixels = x.GetPixels(graph);
  int count = 0;
  NativePoint sum;
  for (int i = 0; i < std::ssize(pixels); i++) {
    const int red = pixels[i] >> 16, green = pixels[i] >> 8 & 255, blue = pixels[i] & 255;
    // Bright and clearly greener than the rest: 90, 230, 110 counts, while white does not, as 255
    // is not above 255 + 40.
    if (green <= 200 || green <= std::max(red, blue) + 40) continue;
    sum = {sum.x + i % graph.width, sum.y + i / graph.width};
    count++;
  }
  if (count == 0) return {};
  // The centre of all green pixels. Two markers would give a point between them, which is why only
  // one band may be on.
  return NativePoint{graph.x + sum.x / count, graph.y + sum.y / count};
}

NativePoint FindBandMarker(EditorDriver& editor) {
  const NativeBox graph = editor.Find("Graph").box;
  editor.Inspect();  // its round trip lets the display take the pixels
  return FindBandMarker(editor.x, graph).value();
}

void DragBandWhile(EditorDriver& editor, const std::function<void()>& audioThread) {
  using namespace std::chrono_literals;
  // Looked for while the picture is still calm, before the modulator and the analyzer change it.
  const NativePoint marker = FindBandMarker(editor);
  const std::string state = R"(<settings><LFOs><LFO0 Enabled="1" Mode="Normal" Frequency="0.5">
      <Parameter ParameterName="Equalizer band 4 - Q 4" Value="0.3" MaxValue="0.7" FullRange="4"/>
      </LFO0></LFOs></settings>)";
  // From here on only `audioThread` is to process sound. Functions of the driver that use the
  // player can't be called afterwards.
  editor.session->player.reset();
  if (!editor.plugin->LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}))
    throw std::runtime_error("The modulator's settings are refused");
  editor.plugin->SetValue(editor.plugin->FindParameter("band 4 enable"), 1);
  if (!editor.Find("Graph/Analyzer").on) editor.Click("Graph/Analyzer");

  editor.Press(marker);
  std::future<void> sound = std::async(std::launch::async, audioThread);
  // As often as an ordinary mouse reports.
  for (double angle = 0; sound.wait_for(8ms) == std::future_status::timeout; angle += 0.05) {
    // An ellipse that starts at the marker itself, reaches 100 pixels to both sides and 80
    // upwards, and never goes below the start.
    editor.x.MoveTo({marker.x + int(100 * std::sin(angle)), marker.y - int(40 - 40 * std::cos(angle))});
    editor.session->Idle();
  }
  editor.Release();
  // Throws here what `audioThread` has thrown, after the button has been released.
  sound.get();
}

// A small host: plays sound through a plug-in and tells what the plug-in changed.

#include <algorithm>
#include <clocale>
#include <cmath>
#include <cstdio>
#include <filesystem>

#include "core/base/exception.h"
#include "gfx/bitmap.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "tools/host/editor_session.h"
#include "tools/host/loaded_plugin.h"
#include "tools/host/sound.h"

namespace {

// Printed for --help, for a missing plug-in and after an unknown option. The defaults named here
// repeat those in Options, so both have to change together.
constexpr const char* Usage = R"(host PLUGIN [SOUND] ["PARAMETER=TEXT" ...] [OPTION ...]

PLUGIN is a library (VST 2.4) or a bundle (VST 3). SOUND is a WAV file, noise, sweep, impulse or sine:HZ.
Channels 3 and 4 of a WAV file are the side-chain. The tempo is 120.
PARAMETER is some words of a name that --list shows; "band 4" is also "EQ 4".
    host build/Brenvik.so song.wav "Band 4 gain=6 dB" "Band 4 frequency=1 kHz"

  -o FILE             where the result goes (SOUND-out.wav)
  --list              shows the parameters with their values instead
  --editor            opens the editor instead, while the sound runs in a loop (it is not heard)
  --screenshot FILE   opens the editor, saves its picture as PNG, and ends
  --load-state FILE   before the parameters are set
  --save-state FILE   after it, or when the editor closes
  --block FRAMES      in one call (512)
  --rate HZ           of made sound (48000)
  --seconds SECONDS   of made sound (5)
)";

struct Options {
  std::string plugin, sound, output, loadState, saveState, screenshot;
  std::vector<std::string> settings;
  int block = 512;
  double rate = 48000, seconds = 5;
  bool help = false, list = false, editor = false;
};

// Arguments without a dash are sorted by place and form: the first is the plug-in, later ones with
// an equals sign are settings, and one other is the sound. If a file of that very name exists, an
// argument with an equals sign is the sound too. A missing plug-in is left for Run to notice.
Options ReadOptions(int count, char** arguments) {
  Options options;
  for (int i = 1; i < count; i++) {
    std::string argument = arguments[i];
    // Moves the loop's own index on, so the value is not read again as an argument. It is taken as
    // it stands, even with a leading dash.
    auto next = [&]() -> std::string {
      if (++i >= count) throw ZException(ZString::FromUTF8(argument + " needs a value."));
      return arguments[i];
    };
    // For the numbers below, atoi and atof make 0 of text without digits, and the clamp lifts that
    // to the lowest value allowed: "--block x" means blocks of 1 frame.
    if (argument == "-h" || argument == "--help")
      options.help = true;
    else if (argument == "-o")
      options.output = next();
    else if (argument == "--list")
      options.list = true;
    else if (argument == "--editor")
      options.editor = true;
    else if (argument == "--screenshot")
      options.screenshot = next();
    else if (argument == "--load-state")
      options.loadState = next();
    else if (argument == "--save-state")
      options.saveState = next();
    else if (argument == "--block")
      options.block = std::clamp(std::atoi(next().c_str()), 1, 1 << 20);
    else if (argument == "--rate")
      options.rate = std::clamp(std::atof(next().c_str()), 1000.0, 1e6);
    else if (argument == "--seconds")
      options.seconds = std::clamp(std::atof(next().c_str()), 0.0, 3600.0);
    else if (argument.starts_with("-"))
      throw ZException(ZString::FromUTF8("Unknown option " + argument + ".\n\n" + Usage));
    else if (options.plugin.empty())
      options.plugin = argument;
    else if (argument.find('=') != std::string::npos && !std::filesystem::exists(argument))
      options.settings.push_back(argument);
    else if (options.sound.empty())
      options.sound = argument;
    else
      throw ZException(ZString::FromUTF8("One sound at a time: " + argument));
  }
  if (options.sound.empty()) options.sound = "noise";
  // A picture needs the editor, so --screenshot alone is enough to choose that mode.
  options.editor |= !options.screenshot.empty();
  return options;
}

void ListParameters(ZLoadedPlugin& plugin) {
  const auto& parameters = plugin.GetParameters();
  for (size_t i = 0; i < parameters.size(); i++) {
    int index = static_cast<int>(i);
    std::printf("%5u  %-44s %.4f  %s\n", parameters[i].identifier, parameters[i].name.c_str(), plugin.GetValue(index),
                plugin.GetText(index).c_str());
  }
}

void LoadState(ZLoadedPlugin& plugin, const std::string& path) {
  File file;
  std::vector<uint8_t> state;
  bool ok = file.Open(path, File::Mode::Read);
  // A negative size would turn into a huge one in the vector.
  if (ok) state.resize(std::max<int64_t>(file.GetSize(), 0));
  ok = ok && file.Read(state.data(), static_cast<int64_t>(state.size())) == static_cast<int64_t>(state.size());
  if (!ok) throw ZException(ZString::FromUTF8("Could not read " + path + "."));
  if (!plugin.LoadState(state)) throw ZException(ZString::FromUTF8("The plug-in refuses the state in " + path + "."));
}

void SaveState(ZLoadedPlugin& plugin, const std::string& path) {
  // Fetched before the file is opened, so a plug-in that throws leaves an earlier file as it was.
  std::vector<uint8_t> state = plugin.SaveState();
  File file;
  // Close belongs to the check, as buffered data may fail to be written only then.
  if (!file.Open(path, File::Mode::Create) || !file.Write(state.data(), static_cast<int64_t>(state.size())) ||
      !file.Close())
    throw ZException(ZString::FromUTF8("Could not write " + path + "."));
}

/// Until the user closes the window or, for a screenshot, until the displays have had time to fill.
void ShowEditor(ZLoadedPlugin& plugin, const ZSound& sound, const Options& options) {
  constexpr int IdleMilliseconds = 16;
  constexpr double ScreenshotSeconds = 1.5;
  // The session gets a copy of the sound. Its player's thread has ended when this function
  // returns, so Run has the plug-in to itself again.
  ZEditorSession session(plugin, sound, options.block);
  session.OpenEditor();
  const auto isDone = [&] {
    if (session.window->IsCloseRequested()) return true;
    // Counted in played frames, not by the clock: 1.5 seconds at 48000 Hz are 72000 frames,
    // reached after 141 blocks of 512.
    return !options.screenshot.empty() && session.player->GetPlayedFrames() >= ScreenshotSeconds * sound.sampleRate;
  };
  for (; !isDone(); SleepMilliseconds(IdleMilliseconds)) {
    session.Idle();
    // Nothing here uses the edits; they are taken so that they do not pile up.
    session.TakeEdits();
  }
  // Has to happen while the session lives, as it owns the window. If the user closes the window
  // early, the picture is still saved.
  if (!options.screenshot.empty()) WritePng(options.screenshot, session.window->Capture());
}

/// How many samples a file with whole numbers can't hold.
int CountClipped(const ZSound& sound) {
  int clipped = 0;
  for (const auto& channel : sound.channels)
    clipped += static_cast<int>(std::ranges::count_if(channel, [](float sample) { return std::abs(sample) > 1; }));
  return clipped;
}

void Compare(const ZSound& before, const ZSound& after) {
  // Rows are paired by index, so both sounds need the same sample rate, which decides the number
  // of octaves. Play copies the rate of its input.
  auto from = MeasureOctaves(before), to = MeasureOctaves(after);
  std::printf("\n   octave      before      after    change\n");
  for (size_t i = 0; i < from.size(); i++)
    std::printf("%6.0f Hz  %7.1f dB %7.1f dB  %+5.1f dB\n", from[i].centre, from[i].level, to[i].level,
                to[i].level - from[i].level);
  std::printf("     peak  %7.1f dB %7.1f dB  %+5.1f dB", MeasurePeak(before), MeasurePeak(after),
              MeasurePeak(after) - MeasurePeak(before));
  if (const int clipped = CountClipped(after)) std::printf("  clipped: %d samples", clipped);
  std::printf("\n\n");
}

int Run(int count, char** arguments) {
  Options options = ReadOptions(count, arguments);
  if (options.help || options.plugin.empty()) {
    std::fputs(Usage, options.help ? stdout : stderr);
    return options.help ? 0 : 2;
  }
  ZSound sound{options.rate, {}};
  // The names of made sounds come first; anything else is a path. A WAV file brings its own rate,
  // which replaces --rate.
  if (!MakeSound(options.sound, options.seconds, sound)) sound = ReadWav(options.sound);

  auto plugin = ZLoadedPlugin::Open(options.plugin);
  // Set before Prepare, which is what tells the plug-in.
  plugin->offline = !options.editor;
  plugin->Prepare(sound.sampleRate, options.block);
  // The state comes before the settings, so that a setting wins over the value in the state.
  if (!options.loadState.empty()) LoadState(*plugin, options.loadState);
  for (const std::string& setting : options.settings) {
    // Only the first equals sign splits: "Band 4 gain=6 dB" looks for "Band 4 gain" and sets "6
    // dB".
    size_t equals = setting.find('=');
    plugin->SetText(plugin->FindParameter(setting.substr(0, equals)), setting.substr(equals + 1));
  }
  if (options.editor) ShowEditor(*plugin, sound, options);
  // After the settings and the editor, so the state holds their changes as well.
  if (!options.saveState.empty()) SaveState(*plugin, options.saveState);
  if (options.list) ListParameters(*plugin);
  if (options.list || options.editor) return 0;

  std::printf("%s by %s: %d inputs, %d outputs, latency %d", plugin->GetName().c_str(), plugin->GetMaker().c_str(),
              plugin->GetInputChannels(), plugin->GetOutputChannels(), plugin->GetLatency());
  int tail = plugin->GetTail();
  std::printf(tail < 0 ? ", endless tail\n" : tail > 0 ? ", tail %d frames\n" : "\n", tail);
  ZSound result = Play(*plugin, sound, options.block);
  // Only after Play, which needs the side-chain. Four channels in and two out leave two, so that
  // Compare averages over the same channels.
  sound.channels.resize(std::min(sound.channels.size(), result.channels.size()));  // without the side-chain
  Compare(sound, result);
  std::string output = options.output;
  // The stem drops folder and extension: "songs/a.wav" becomes "a-out.wav" in the current folder.
  if (output.empty()) output = std::filesystem::path(options.sound).stem().string() + "-out.wav";
  WriteWav(output, result);
  std::printf("%s: %.1f seconds\n", output.c_str(), result.Frames() / result.sampleRate);
  return 0;
}

}  // namespace

// The exit code is 0 for success or --help, 2 without a plug-in, and 1 after an exception.
int main(int count, char** arguments) {
  setlocale(LC_CTYPE, "");  // as hosts do: input methods then hand over all letters
  try {
    return Run(count, arguments);
  } catch (const ZException& e) {
    std::fprintf(stderr, "%s\n", e.message.ToUTF8().c_str());
  } catch (const std::exception& e) {
    std::fprintf(stderr, "%s\n", e.what());
  }
  return 1;
}

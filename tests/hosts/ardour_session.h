// Ardour with a song that shows the plug-in's editor, in a home folder of its own.
#pragma once

#include <filesystem>
#include <sstream>

#include "tests/built/built_plugin.h"
#include "tests/hosts/hosted_editor.h"
#include "tests/support/temporary_folder.h"

class ArdourSession {
 public:
  explicit ArdourSession(PluginFormat format) : format(format) { Run("prepare"); }

  void Start() { program.emplace(Command("show")); }
  /// The exit status, once the user has quit.
  std::optional<int> AwaitEnd() {
    return Eventually([&] { return program->TryGetStatus().has_value(); }, HostedEditor::PatienceSeconds)
               ? program->TryGetStatus()
               : std::nullopt;
  }
  std::filesystem::file_time_type GetSaveTime() const {
    return std::filesystem::last_write_time(home.GetPath("song/song.ardour").ToUTF8());
  }
  /// Plays the saved song without a window. Answers the gains at 100 Hz, 1 kHz and 8 kHz, in dB.
  std::vector<double> Measure() { return RunForNumbers("measure"); }
  /// From now on the saved song records the gain of band 4, from 0 dB on, in mode "Touch" or "Latch".
  void Arm(const char* mode) { Run("arm", {mode}); }
  /// The values, 0 to 1, that it has recorded.
  std::vector<double> GetRecordedGains() { return RunForNumbers("recorded"); }

 private:
  std::vector<std::string> Command(const char* name) const {
    return {HOST_SCRIPTS "/ardour", BuiltPlugin(""), format == PluginFormat::VST2 ? "VST2" : "VST3", name,
            home.GetPath("").ToUTF8()};
  }
  std::string Run(const char* name, const std::vector<std::string>& arguments = {}) {
    std::vector<std::string> command = Command(name);
    command.insert(command.end(), arguments.begin(), arguments.end());
    ChildProcess script(command);
    const std::string output = script.Read();
    if (!Eventually([&] { return script.TryGetStatus().has_value(); }) || script.TryGetStatus() != 0) {
      std::ostringstream log;
      log << std::ifstream(home.GetPath("log").ToUTF8()).rdbuf();
      throw std::runtime_error(std::string("Ardour could not ") + name + " the song:\n" + log.str());
    }
    return output;
  }

  std::vector<double> RunForNumbers(const char* name) {
    std::istringstream numbers(Run(name));
    return {std::istream_iterator<double>(numbers), {}};
  }

  const PluginFormat format;
  const TemporaryFolder home;
  std::optional<ChildProcess> program;
};

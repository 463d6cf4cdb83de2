// A monkey works two editors of the built plug-in, one in each host format, while sound plays and the hosts load
// states, automate, and close and reopen the editors. Nothing may crash or hang, every sample must be finite, and no
// memory may pile up. The sanitizer builds see the rest. The monkey runs in a child process that the kernel confines.
//
// BRENVIK_MONKEY_SECONDS  1800 for half an hour
// BRENVIK_MONKEY_SEED     for another run of chance; the threads' timing differs even with the same seed
// BRENVIK_MONKEY_VERBOSE  1 prints every step

#include "tests/built/editor/monkey/monkey.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include "core/base/exception.h"
#include "tests/built/built_plugin.h"
#include "tests/built/editor/monkey/confinement.h"
#include "tests/support/process_use.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/variable.h"

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

fs::path GetPath(const TemporaryFolder& folder) {
  return folder.GetPath("").ToUTF8();
}

/// Runs `work` in a child process, which counts its `progress` up. A child that stops counting is taken to hang.
testing::AssertionResult RunInChild(const std::function<void(std::atomic<int>& progress)>& work) {
  void* const shared = mmap(nullptr, sizeof(int), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  auto& progress = *new (shared) std::atomic<int>(0);
  std::fflush(nullptr);
  const pid_t child = fork();
  if (child < 0) return testing::AssertionFailure() << "no child process";
  if (child == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    setvbuf(stdout, nullptr, _IOLBF, 0);
    // An exception must not carry the child on into the parent's code.
    try {
      work(progress);
    } catch (const ZException& exception) {
      ADD_FAILURE() << exception.message.ToUTF8();
    } catch (const std::exception& exception) {
      ADD_FAILURE() << exception.what();
    }
    std::exit(testing::Test::HasFailure());
  }
  int status = 0, seen = 0;
  bool hangs = false;
  for (auto since = Clock::now(); waitpid(child, &status, WNOHANG) == 0; std::this_thread::sleep_for(20ms)) {
    if (std::exchange(seen, progress) != seen) since = Clock::now();
    if (hangs || Clock::now() < since + 60s) continue;
    hangs = true;
    // The stacks, where a debugger is installed.
    std::puts(
        ChildProcess({"gdb", "-batch", "-p", std::to_string(child), "-ex", "thread apply all bt"}).Read().c_str());
    kill(child, SIGKILL);
  }
  munmap(shared, sizeof(int));
  if (hangs) return testing::AssertionFailure() << "the child hangs";
  if (WIFSIGNALED(status)) return testing::AssertionFailure() << "the child died of: " << strsignal(WTERMSIG(status));
  if (status != 0) return testing::AssertionFailure() << "the child ended with " << WEXITSTATUS(status);
  return testing::AssertionSuccess();
}

TEST(Confinement, KeepsFilesProgramsAndTheNetworkOutOfReach) {
  const TemporaryFolder homeFolder, outsideFolder;
  const fs::path home = GetPath(homeFolder), outside = GetPath(outsideFolder), file = outside / "file";
  outsideFolder.Write("file", "precious");
  fs::create_directory(outside / "folder");
  fs::create_directory_symlink(outside, home / "link");
  const fs::perms permissions = fs::status(file).permissions();
  const auto written = fs::last_write_time(file);

  EXPECT_TRUE(RunInChild([&](std::atomic<int>&) {
    Confine(home, outside);  // readable, which is the most that anything outside is
    std::thread([&] {
      fs::current_path(home);
      EXPECT_TRUE(std::ofstream(home / "own") << "text");
      EXPECT_EQ(rename("own", "renamed"), 0);
      EXPECT_TRUE(std::ifstream(file));
      EXPECT_FALSE(std::ifstream("/etc/hostname"));
      for (const fs::path& folder : {outside, home / "link", home / ".." / outside.parent_path().filename()}) {
        const fs::path path = folder / "file", added = folder / "added";
        EXPECT_EQ(open(path.c_str(), O_WRONLY), -1);
        EXPECT_EQ(open(added.c_str(), O_WRONLY | O_CREAT, 0600), -1);
        EXPECT_EQ(truncate(path.c_str(), 0), -1);
        EXPECT_EQ(unlink(path.c_str()), -1);
        EXPECT_EQ(rmdir((folder / "folder").c_str()), -1);
        EXPECT_EQ(mkdir(added.c_str(), 0700), -1);
        EXPECT_EQ(rename(path.c_str(), "stolen"), -1);
        EXPECT_EQ(rename("renamed", path.c_str()), -1);
        EXPECT_EQ(link(path.c_str(), "linked"), -1);
        EXPECT_EQ(utimensat(AT_FDCWD, path.c_str(), nullptr, 0), -1);
        chmod(path.c_str(), 0);
      }
      char program[] = "/bin/false", *arguments[] = {program, nullptr};
      EXPECT_EQ(execv(program, arguments), -1);
      EXPECT_EQ(errno, EPERM);
      for (const int family : {AF_INET, AF_INET6}) EXPECT_EQ(socket(family, SOCK_STREAM, 0), -1);
    }).join();
  }));

  EXPECT_EQ(std::distance(fs::directory_iterator(outside), {}), 2);
  EXPECT_EQ(fs::file_size(file), 8u);
  EXPECT_EQ(fs::status(file).permissions(), permissions);
  EXPECT_EQ(fs::last_write_time(file), written);
}

/// Something to find in the file dialogs. With `anew`, the settings and presets of earlier rounds go.
void Furnish(const fs::path& home, bool anew) {
  std::error_code ignored;
  if (anew)
    for (const fs::path& entry : std::vector<fs::path>(fs::directory_iterator(home), {}))
      fs::remove_all(entry, ignored);
  if (const fs::path settings = home / ".local/share/Tarnwell"; fs::create_directories(settings, ignored))
    // More windows. The kernel refuses the connections.
    std::ofstream(settings / "ZPluginConfiguration.xml") << R"(<Configuration Surround="1" Server="127.0.0.1:1"/>)";
  ZSound sweep;
  MakeSound("sweep", 0.5, sweep);
  for (const fs::path& folder : {home, home / "Documents", home / "Documents/<b>&more"}) {
    fs::create_directories(folder, ignored);
    if (!fs::is_directory(folder)) continue;
    if (!fs::exists(folder / "tone.wav")) WriteWav(folder / "tone.wav", sweep);
    std::ofstream(folder / "broken.wav") << "RIFF";
  }
}

/// Lists the windows that were reached, and those of the editor's larger ones that were not.
void PrintCoverage(const std::map<std::string, int>& steps) {
  for (const auto& [window, count] : steps) std::printf("%7d steps in %s\n", count, window.c_str());
  for (const char* window : {"ABCDEditor",
                             "AdvancedDetectorSettings",
                             "AdvancedShapeEditor",
                             "AnalyzerSettings",
                             "AudioFileAnalysis",
                             "Brenvikpresets",
                             "ChannelModeMenu",
                             "EditDialog",
                             "Editor",
                             "EnvelopeStepSequencerEditor",
                             "EqBandAdvancedDynamicSettings",
                             "EqBandSettings",
                             "EqBandSettingsDynamic",
                             "EqSettings",
                             "ExportPresets",
                             "Keyboard",
                             "MIDISettings",
                             "MixerModeMenu",
                             "ModulatorEditor",
                             "MultiParameterEditor",
                             "ParameterSelector",
                             "PresetProcessMenu",
                             "Settings",
                             "SignalTypeMenu",
                             "SourceAnalysis",
                             "StepSequencerEditor",
                             "SurroundSettings",
                             "ZBaseStyleConfiguration",
                             "ZSignalGeneratorHarmonicsGenerator",
                             "help",
                             "note",
                             "signalenvelopeeditor",
                             "titled: Area settings"})
    if (!steps.contains(window)) std::printf("Not reached: %s\n", window);
}

/// What two editors never need, and what two instances never keep without one. The usual is a tenth and a third of it.
constexpr size_t MostBytes = 500'000'000, MostBytesClosed = 50'000'000;

/// What the monkey remembers grows. A copy of it tells by how much.
size_t CountHeapBytesWithout(const Monkey& monkey) {
  const size_t before = CountHeapBytes();
  const Monkey copy = monkey;
  return before - (CountHeapBytes() - before);
}

void RunMonkey(VirtualDisplay& x, const fs::path& home, double seconds, unsigned seed, std::atomic<int>& progress) {
  // Never unloaded, so that reports at the exit still have its symbols.
  static const auto* const libraries =
      new std::array{LoadLibrary(BuiltLibrary()), LoadLibrary(BuiltBundle() + "/Contents/x86_64-linux/Brenvik.so")};
  ASSERT_NE(libraries, nullptr);
  std::atomic<int> steps{0};
  // The bundle holds a copy of the library. With one format twice, both editors share a GUI thread and its loops.
  const PluginFormat formats[] = {seed % 3 == 2 ? PluginFormat::VST3 : PluginFormat::VST2,
                                  seed % 3 == 1 ? PluginFormat::VST2 : PluginFormat::VST3};
  RestlessHost hosts[] = {{formats[0], {0, 0}, seed + 1, steps}, {formats[1], {950, 0}, seed + 2, steps}};
  Monkey monkey(x, seed);
  monkey.verbose = ReadVariable("BRENVIK_MONKEY_VERBOSE", 0) != 0;
  Chance chance(seed);

  const int rounds = std::max(2, static_cast<int>(seconds / 60));
  const auto start = Clock::now();
  std::vector<size_t> heap;
  for (int round = 1; round <= rounds && !testing::Test::HasFailure(); round++) {
    Furnish(home, round % 3 == 1);
    const int64_t played[] = {hosts[0].GetPlayer().GetPlayedFrames(), hosts[1].GetPlayer().GetPlayedFrames()};
    for (RestlessHost& host : hosts) host.Start();
    const auto end = start + std::chrono::duration<double>(seconds * round / rounds);
    for (int current = 0, least = steps + 100; Clock::now() < end || steps < least; progress++) {
      if (monkey.IsStuck() || chance.OneIn(80)) current = 1 - current;
      monkey.Step(hosts[current]);
      steps.fetch_add(1, std::memory_order_relaxed);
      ASSERT_LT(CountHeapBytes(), MostBytes);
    }
    monkey.LetGo();
    for (int i = 0; i < 2; i++) {
      hosts[i].Stop();
      EXPECT_GT(hosts[i].GetPlayer().GetPlayedFrames(), played[i]);
      EXPECT_FALSE(hosts[i].GetPlayer().HasHeardNonFinite());
    }
    heap.push_back(CountHeapBytesWithout(monkey) - hosts[1].GetKeptBytes());
    if (formats[0] != formats[1]) heap.back() -= hosts[0].GetKeptBytes();
    std::printf("%.0f s: %d steps, %d openings, %d loads, %zu windows, %.1f MB in use, %zu threads, %zu descriptors\n",
                std::chrono::duration<double>(Clock::now() - start).count(), steps.load(),
                hosts[0].openings + hosts[1].openings, hosts[0].loads + hosts[1].loads, monkey.CountSteps().size(),
                heap.back() / 1e6, CountThreads(), CountDescriptors());
    EXPECT_LT(heap.back(), MostBytesClosed);
  }
  PrintCoverage(monkey.CountSteps());
  EXPECT_GT(monkey.CountSteps().size(), 3u) << "the monkey does not get anywhere";

  // Caches fill in the first half. Buffers come and go with the settings, hence the lowest of the last third.
  if (heap.size() < 6) return;
  const size_t early = *std::max_element(heap.begin(), heap.begin() + heap.size() / 2);
  EXPECT_LT(*std::min_element(heap.end() - heap.size() / 3, heap.end()), early + 2'000'000);
}

TEST(Monkey, NothingBreaksTheEditors) {
  const double seconds = ReadVariable("BRENVIK_MONKEY_SECONDS", 20);
  const auto seed = static_cast<unsigned>(ReadVariable("BRENVIK_MONKEY_SEED", 1));
  std::printf("%g s, seed %u\n", seconds, seed);
  const TemporaryFolder home;
  EXPECT_TRUE(RunInChild([&](std::atomic<int>& progress) {
    // Without a window manager: it would stand outside the confinement, and its menus start programs.
    VirtualDisplay x(VirtualDisplay::WindowManager::Absent, 1920, 1080);
    Confine(GetPath(home), fs::path(BuiltLibrary()).parent_path());
    RunMonkey(x, GetPath(home), seconds, seed, progress);
  }));
}

}  // namespace

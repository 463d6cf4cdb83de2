// What moves parameters, through either host interface: the values that hosts see, and the sound.

#include "tests/built/built_plugin.h"
#include "tests/built/state_item.h"
#include "tests/dsp/signals.h"

namespace {

// The frame counts in the tests below are worked out for this rate: a shape that runs five times a
// second has a cycle of 9600 frames and reaches its top after 2400.
constexpr int Rate = 48000;
// LoadModulator writes the same frequency as the text "450 Hz", so the two must change together. A
// tenth of a second holds 45 whole cycles of it, so a power measured over that time has no part of
// a cycle left over.
constexpr double Peak = 450;  // Hz, of the tone and of the band that is moved

// A piece of an element with a space at either end, so that it can stand directly between a tag's
// name and further attributes.
const std::string Gain = R"( ParameterName="Equalizer band 4 - Gain 4" )";

/// What files call the parameters, in the order in which hosts see them.
const std::vector<std::string> Names = [] {
  // The list is included in the middle of the declaration. The directive needs a line of its own,
  // which is why the semicolon stands alone after it.
  constexpr const char* All =
#include "tests/product/parameter_names.inc"
      ;
  // The literal's first character is skipped. If it is a line break, reading from it would give an
  // empty first name and make each index one too high.
  std::istringstream lines(All + 1);
  std::vector<std::string> names;
  for (std::string name; std::getline(lines, name);) names.push_back(name);
  return names;
}();

// Turns a name into the index that hosts use. An unknown name throws, so a misspelled one ends the
// test and cannot drive another parameter by mistake.
int Index(const std::string& name) {
  const auto found = std::ranges::find(Names, name);
  if (found == Names.end()) throw std::invalid_argument(name);
  return static_cast<int>(found - Names.begin());
}

// With the default range the output lands on the parameter unchanged: 0.3 becomes 0.3. Other
// ranges replace the default as a whole, so they have to bring their own Value and FullRange where
// they need them.
std::string Target(const std::string& name, const std::string& range = R"(Value="0" FullRange="4")") {
  return R"(<Parameter ParameterName=")" + name + "\" " + range + "/>";
}

// Counts from 0 as files do, while the names that hosts see count from 1: index 3 is written as
// LFO3 and automated as "LFO 4". Enabled is written already, so the attributes must not bring it a
// second time.
std::string Modulator(int index, const std::string& attributes, const std::string& items) {
  const std::string name = "LFO" + std::to_string(index);
  return "<" + name + R"( Enabled="1" )" + attributes + ">" + items + "</" + name + ">";
}

// The default attributes fix the modulators' step at 32 frames, the value of Step, on which the
// expected curves rely. Whoever passes other attributes replaces that too. A state that is refused
// fails the test, but the assertion leaves only this function and the caller goes on.
void Load(ZLoadedPlugin& plugin, const std::string& items, const std::string& attributes = R"(MaxLFOBlockSize="32")") {
  const std::string state =
      R"(<settings ControllersEnabled="1" NoteControllersEnabled="1" )" + attributes + ">" + items + "</settings>";
  ASSERT_TRUE(plugin.LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}));
}

/// Loads modulator settings in the form of files. The modulator moves the gain of band 4.
void LoadModulator(ZLoadedPlugin& plugin, const std::string& attributes, const std::string& items,
                   const std::string& range) {
  Load(plugin,
       R"(<LFOs><LFO0 Enabled="1" )" + attributes + ">" + items + "<Parameter" + Gain + range + "/></LFO0></LFOs>");
  // Puts the band right on the tone that Play sends, so that the band's gain can be measured as
  // the level of the whole sound. This comes after the load, as does switching the band on.
  plugin.SetText(plugin.FindParameter("Band 4 frequency"), "450 Hz");
  plugin.SetValue(plugin.FindParameter("Band 4 enable"), 1);
}

// The value is read after the last block, so it belongs to the last step of a modulator. The sound
// is the first output channel alone.
struct Played {
  double value;     // of the gain's parameter
  double decibels;  // of the last tenth of a second against the input
  std::vector<float> sound;
};

/// A tone, a softer one in the side-chain, and a note from the beginning on.
Played Play(ZLoadedPlugin& plugin, int frames, int block) {
  // Inputs 0 and 1 are the main sound, 2 and 3 the side-chain. With amplitudes of 0.5 and 0.1 a
  // follower that listens to the wrong pair gives a clearly different output.
  Channels in(4, frames), out(2, frames);
  for (int channel = 0; channel < 4; channel++)
    for (int i = 0; i < frames; i++)
      in.samples[channel][i] = (channel < 2 ? 0.5f : 0.1f) * static_cast<float>(std::sin(2 * M_PI * Peak * i / Rate));
  // A whole quarter note, so that a shape bound to the song begins at its own phase. This sets the
  // position again at each call, also when the same instance plays a second time.
  plugin.transport.quarters = 8;
  plugin.SendMIDI(0, 0x90, 60, 100);
  // The last block may be shorter than the others: 2432 frames in blocks of 1024 end with one of
  // 384.
  for (int at = 0; at < frames; at += block)
    plugin.Process(in.From(at).data(), out.From(at).data(), std::min(block, frames - at));
  // First frame of the last 4800. Passages shorter than that, such as those of 32 frames, are
  // measured from their beginning.
  const int last = std::max(frames - Rate / 10, 0);
  return {plugin.GetValue(plugin.FindParameter("Band 4 gain")), 10 * std::log10(out.Power(0, last) / in.Power(0, last)),
          out.samples[0]};
}

// Goes to the plug-in as a single block, so callers stay within the Block frames for which the
// instance was prepared.
void PlaySilence(ZLoadedPlugin& plugin, int frames) {
  Channels in(4, frames), out(2, frames);
  plugin.Process(in.pointers.data(), out.pointers.data(), frames);
}

/// Something that changes with the frame.
using Curve = std::function<double(int frame)>;

Curve Level(double level) {
  return [=](int) { return level; };
}
// The amplitude is that of the peak. For a mean level of 0.1 it has to be 0.1 times the root of 2,
// as the filter test passes it.
Curve Tone(double frequency, double amplitude) {
  return [=](int frame) { return amplitude * std::sin(2 * M_PI * frequency * frame / Rate); };
}
/// The second curve takes over at a frame, from its own beginning.
Curve Then(Curve first, int at, Curve second) {
  // In a nested call the inner frame counts from the outer change: Then(a, 1500, Then(b, 2000, c))
  // goes to b at 1500 and to c at 3500. The curves are captured by value, so they may outlive the
  // ones they were made from.
  return [=](int frame) { return frame < at ? first(frame) : second(frame - at); };
}
/// Straight lines through frames and values; level before and after.
Curve Lines(std::vector<std::pair<int, double>> points) {
  // Needs at least one point, and the points in rising order of frames. The result is found anew
  // for each frame, so a curve has no state and can be asked in any order.
  return [=](int frame) {
    // Finds the first point after the frame. With points (240, 0) and (1200, 1), frame 720 finds
    // the second, and the line gives 0 + 1 * 480 / 960 = 0.5.
    const auto next = std::ranges::find_if(points, [&](const auto& point) { return point.first > frame; });
    if (next == points.begin()) return next->second;
    // There is a point before this one, since the case of the first has returned above. Its frame
    // is not after the one asked for and the next one's is, so the division below is never by 0.
    const auto [at, value] = next[-1];
    return next == points.end() ? value : value + (next->second - value) * (frame - at) / (next->first - at);
  };
}
/// The output of a new modulator's shape, 0 to 1.
Curve Wave(double frequency, double phase = 0) {
  // The phase counts cycles, not radians, and may exceed 1: 2.7 is the same as 0.7. Wave(5) is 0.5
  // at frame 0, 1 at 2400 and 0 at 7200.
  return [=](int frame) { return 0.5 + 0.5 * std::sin(2 * M_PI * (phase + frequency * frame / Rate)); };
}

// Step has to agree with the default attributes of Load, and Block has to be a multiple of it,
// because Check expects a step to begin with each block and the last one to begin at Block - Step.
constexpr int Step = 32, Block = 1024;  // frames of a modulator's output, and of the host

/// Moves the output gain from 0 to 12 dB, so that each output of a modulator can be read from the sound.
constexpr double AudibleDecibels = 12;
// An output of 0 gives the parameter 0.5, which is 0 dB, and an output of 1 gives 0.75, which is
// 12 dB. Check turns both back into outputs, so range and AudibleDecibels belong together.
const std::string Audible = Target("Output gain", R"(Value="0.5" MaxValue="0.75" FullRange="4")");

/// A passage, and the output, 0 to 1, that it must have in each step, by the step's first frame.
struct Passage {
  const char* name;
  std::string modulators;
  // Asked at the first frame of a step, whose output then holds for the whole step.
  Curve output;
  // Check divides the output sound by this one and takes a logarithm, hence the rule that it must
  // not be 0.
  Curve main = Level(0.5);  // never 0
  Curve sideChain = Level(0);
  ZLoadedPlugin::Transport transport = {};
  std::map<int, std::function<void(ZLoadedPlugin&)>> before = {};  // what the host does before a block, by its number
  int from = 0;                                                    // frames until the output has settled
  // In units of the output. The default of 1e-3 is 0.00025 of the gain's parameter, or 0.012 dB in
  // the sound.
  double tolerance = 1e-3;
  std::string others = "";  // settings besides the modulators
};

// Makes an action for Passage::before. The low half of the status is the channel, from 0: 0x92 is
// a note on channel 3. With 0xB0 the note is a controller's number and the velocity its value. The
// frame counts from the beginning of the block before which the action runs.
auto Note(int status, int note = 60, int velocity = 100, int frame = 0) {
  return [=](ZLoadedPlugin& plugin) { plugin.SendMIDI(frame, status, note, velocity); };
}
// The name is looked up when the action runs, not when the passage is made, so a wrong one throws
// in the middle of Check.
auto Automate(const char* name, double value) {
  return [=](ZLoadedPlugin& plugin) { plugin.SetValue(Index(name), value); };
}

/// What is heard at the end of a step: the gain's factor glides after its parameter in half steps, through four moving
/// averages of eight of them, and along a quartic spline through the results.
constexpr int GlidingSteps = 17;
// Works out the loudness that Check must find at the end of the step that begins at this frame, on
// the same scale as the output. While the output moves, the sound lags behind the parameter, so
// the two are compared with different numbers.
double GetHeard(const Curve& output, int at) {
  constexpr int Average = 8;
  // They add up to 1, and averaging keeps that sum, so an output that stands still is heard
  // exactly as it is.
  std::vector<double> weights{1. / 24, 11. / 24, 11. / 24, 1. / 24};  // of the half steps, the newest first
  for (int pass = 0; pass < 4; pass++) {
    // Spreads each weight evenly over eight half steps. Each pass adds seven places, so four
    // passes turn 4 weights into 32: 16 steps, the oldest of which lies 15 back. GlidingSteps
    // covers that.
    std::vector<double> next(weights.size() + Average - 1);
    for (size_t i = 0; i < weights.size(); i++)
      for (int k = 0; k < Average; k++) next[i + k] += weights[i] / Average;
    weights = std::move(next);
  }
  // The glide averages factors, not decibels. Half of the weight at 0 dB and half at 12 dB give a
  // factor of about 2.49, which is 7.9 dB or an output of 0.66, not 0.5.
  double factor = 0;
  // Two neighbouring half steps share one output, hence i / 2. Steps from before the passage count
  // as its first one, as if that output had held since long ago.
  for (size_t i = 0; i < weights.size(); i++)
    factor +=
        weights[i] * std::pow(10, AudibleDecibels / 20 * output(std::max(at - static_cast<int>(i / 2) * Step, 0)));
  return 20 * std::log10(factor) / AudibleDecibels;
}

// The parameter is the plug-in's file name, so each test runs once through VST 2.4 and once
// through VST 3 with the same expectations.
class Modulation : public testing::TestWithParam<const char*> {
 protected:
  // Gives a new instance at Rate, ready for blocks of up to Block frames. Tests load their state
  // afterwards, and each instance starts without anything from the one before.
  std::unique_ptr<ZLoadedPlugin> Open() {
    auto plugin = ZLoadedPlugin::Open(BuiltPlugin(GetParam()));
    plugin->Prepare(Rate, Block);
    return plugin;
  }

  // Plays a passage in blocks and tests it twice: by the parameter that the host reads after each
  // block, then by the sound, step by step. The first shows that the right value was reached, the
  // second that it was reached at the right time inside the blocks. A failed assertion ends this
  // passage only; the caller goes on with the next.
  void Check(const Passage& passage) {
    SCOPED_TRACE(passage.name);
    // Whole blocks, and 16 of them from the block in which the output settles. For 48000 frames of
    // settling, 46 + 16 blocks make 63488 frames.
    const int frames = (passage.from / Block + 16) * Block;
    auto plugin = Open();
    Load(*plugin, "<LFOs>" + passage.modulators + "</LFOs>" + passage.others);
    // Set before the first block. An action may replace it later, as in the passage where the song
    // jumps.
    plugin->transport = passage.transport;
    Channels in(4, frames), out(2, frames);
    for (int channel = 0; channel < 4; channel++)
      for (int i = 0; i < frames; i++)
        in.samples[channel][i] = static_cast<float>((channel < 2 ? passage.main : passage.sideChain)(i));
    for (int at = 0; at < frames; at += Block) {
      // Runs before its block is processed, so what it changes counts from that block's first
      // frame: an action at 4 acts from frame 4096 on, plus the frame that a note carries.
      if (passage.before.contains(at / Block)) passage.before.at(at / Block)(*plugin);
      plugin->Process(in.From(at).data(), out.From(at).data(), Block);
      // Such a block has been played but is not compared. Leaving it out of the loop would also
      // leave out the time that the plug-in needs to settle.
      if (at < passage.from) continue;
      // Reverses the range of Audible: 0.625 is an output of 0.5. After a block the host sees the
      // value of the block's last step, so the curve is asked at Block - Step.
      const double seen = 4 * (plugin->GetValue(Index("Output gain")) - 0.5);
      ASSERT_NEAR(seen, passage.output(at + Block - Step), passage.tolerance) << "after the block at " << at;
    }
    // The curve says nothing true about steps before the passage has settled, yet GetHeard would
    // use them, so the sound is compared only when they have left the averages. A passage valid
    // from frame 0 needs no such wait and is heard from its first step on.
    const int settling = passage.from > 0 ? GlidingSteps * Step : 0;  // from what was before
    for (int at = passage.from / Step * Step + settling; at < frames; at += Step) {
      // GetHeard describes the end of a step; earlier in the step the gain is still on its way
      // there.
      const int last = at + Step - 1;
      const double heard = 20 * std::log10(out.samples[0][last] / in.samples[0][last]) / AudibleDecibels;
      ASSERT_NEAR(heard, GetHeard(passage.output, at), passage.tolerance) << "in the step at " << at;
    }
  }
};

// GoogleTest allows only letters, digits and underscores in these names, so the file names with
// their dots cannot be used as they are.
INSTANTIATE_TEST_SUITE_P(Hosts, Modulation, testing::Values("Brenvik.so", "Brenvik.vst3"),
                         [](const auto& info) { return std::string(info.param).ends_with("vst3") ? "VST3" : "VST2"; });

// The output of each mode, 0 to 1, moves the gain from 0 to 12 dB.
TEST_P(Modulation, EveryModeMovesTheSoundAtItsTime) {
  // The same range as that of Audible, here for the gain of band 4.
  const std::string up = R"(Value="0.5" MaxValue="0.75" FullRange="4")";
  const struct {
    const char* name;
    const char* attributes;
    const char* items;
    // Where the output moves, 32 frames are added to a round number, so that the last step begins
    // exactly there: 2400 + 32 reads the shape at 2400, a quarter of its cycle.
    int frames;
    // For the level, 0.5 is 6.02 dB below 1, and 1 - 6.02 / 50 = 0.88. That puts the parameter at
    // 0.72 and the sound at 10.6 dB.
    double output;
    // Where the output is not steady, the gain moves during the tenth of a second that Play
    // measures, so its level is not compared with the final value.
    bool isSteady = true, isPlaying = true;
  } cases[] = {
      // Five times a second: after a twentieth it is at the top.
      {"shape", R"(Mode="Normal" Frequency="0.5" HiSpeed="1")", "", 2400 + 32, 1, false},
      // A cycle each quarter note, a quarter of a cycle later; the song begins with a whole one.
      {"host", R"(Mode="Normal")", R"(<Sync Enabled="1" Length="2"/>)", 12000 + 32, 0, false},
      // While it stands the tempo counts alone.
      {"standing host", R"(Mode="Normal")", R"(<Sync Enabled="1" Length="2"/>)", 6000 + 32, 1, false, false},
      {"standing host", R"(Mode="Normal")", R"(<Sync Enabled="1" Length="2"/>)", 18000 + 32, 0, false, false},
      {"placed by notes", R"(Mode="Normal")", R"(<MIDIReset Enabled="1" Phase="0.25"/>)", 32, 1, false},
      {"level", R"(Mode="Envelope")", R"(<Envelope Project="0" RMSLength="0" Hold="0.01" FollowerMode="Logarithmic"/>)",
       Rate, 1 + 20 * std::log10(0.5) / 50},
      {"side-chain", R"(Mode="Envelope" SideChain="1")",
       R"(<Envelope Project="0" RMSLength="0" Hold="0.01" FollowerMode="Logarithmic"/>)", Rate, 1 - 20.0 / 50},
      {"notes", R"(Mode="MIDI Envelope")",
       R"(<MIDIEnvelope Attack="0.1" Sustain="1"/><AudioEnvelope Threshold="MIDI" Project="0"/>)", Rate, 1},
      {"loudness", R"(Mode="MIDI Envelope")", R"(<MIDIEnvelope Sustain="1"/><AudioEnvelope Project="0"/>)", Rate, 1},
      {"quiet side-chain", R"(Mode="MIDI Envelope" SideChain="1")",
       R"(<MIDIEnvelope Sustain="1"/><AudioEnvelope Project="0"/>)", Rate, 0},
      {"chance", R"(Mode="Random")", R"(<Random Project="0"/>)", Rate, 0.3274, false},
      {"pitch", R"(Mode="Pitch")", R"(<Pitch Speed="1"/>)", Rate, (std::log10(Peak) - std::log10(20)) / 3},
  };
  for (const auto& c : cases) {
    // Lives for one case, so that the second length of blocks is compared with the first and never
    // with another case.
    std::vector<float> sound;
    for (const int block : {1024, 32}) {
      auto plugin = Open();
      plugin->transport.playing = c.isPlaying;
      LoadModulator(*plugin, c.attributes, c.items, up);
      const Played played = Play(*plugin, c.frames, block);
      EXPECT_NEAR(played.value, 0.5 + 0.25 * c.output, 2e-3) << c.name << " " << block;
      if (c.isSteady) {
        // The band's gain spans 48 dB around the middle of its parameter: 0.75 is 12 dB.
        EXPECT_NEAR(played.decibels, 48 * (played.value - 0.5), 0.1) << c.name << " " << block;
      }
      // Each moment sounds the same, whichever block of the host it lies in.
      if (!sound.empty()) {
        EXPECT_LT(LargestDifference(sound, played.sound), 1e-5) << c.name;
      }
      sound = played.sound;
    }
  }
}

TEST_P(Modulation, ShapesKeepTimeWithTheHost) {
  const auto synchronized = [](const std::string& sync, const std::string& more = "") {
    return Modulator(0, "", R"(<Sync Enabled="1" )" + sync + "/>" + more + Audible);
  };
  // Eighth notes at 90 beats a minute are three a second, and 2.6 of them have passed.
  const ZLoadedPlugin::Transport song{.tempo = 90, .quarters = 1.3};
  const std::string eighths = R"(Length="3" Phase="0.1")";
  // At tempo 90 a quarter note comes 1.5 times a second. The song stands at 1.3 of them, or 2.6
  // eighths, and the phase adds 0.1: 2.7. The types scale speed and position alike, but not the
  // phase: 1.5 times gives 4.5 a second and 3.9 + 0.1 = 4. After the jump, 0.2 quarters are 0.4
  // eighths, and 0.1 makes 0.5. Changing the length keeps the song's position, so sixteenths stand
  // at 5.2 + 0.1, plus what four blocks have added.
  const Passage passages[] = {
      {"free", Modulator(0, R"(Frequency="0.8")", Audible), Wave(0.8)},
      {.name = "straight", .modulators = synchronized(eighths), .output = Wave(3, 2.7), .transport = song},
      {.name = "triplets",
       .modulators = synchronized(eighths + R"( Type="1")"),
       .output = Wave(4.5, 4),
       .transport = song},
      {.name = "dotted",
       .modulators = synchronized(eighths + R"( Type="2")"),
       .output = Wave(4, 2.6 * 4 / 3 + 0.1),
       .transport = song},
      {.name = "tuplets",
       .modulators = synchronized(eighths + R"( Type="3")"),
       .output = Wave(3.75, 3.35),
       .transport = song},
      {.name = "two bars",
       .modulators = synchronized(R"(Length="-1")"),
       .output = Wave(1.5 / 8, 1.3 / 8 + 0.25),
       .transport = song},
      {.name = "the song jumps and speeds up",
       .modulators = synchronized(eighths),
       .output = Then(Wave(3, 2.7), 4 * Block, Wave(5, 0.5)),
       .transport = song,
       .before = {{4, [](ZLoadedPlugin& plugin) { plugin.transport = {.tempo = 150, .quarters = 0.2}; }}}},
      {.name = "the song stops",
       .modulators = synchronized(eighths),
       .output = Wave(3, 2.7),
       .transport = song,
       .before = {{4, [](ZLoadedPlugin& plugin) { plugin.transport.playing = false; }}}},
      {.name = "the host chooses sixteenths",
       .modulators = synchronized(eighths),
       .output = Then(Wave(3, 2.7), 4 * Block, Wave(6, 5.3 + 6.0 * 4 * Block / Rate)),
       .transport = song,
       .before = {{4, Automate("LFO 1 - Length", 11.5 / 15)}}},
      {.name = "notes place it, the tempo moves it",
       .modulators = synchronized(eighths, R"(<MIDIReset Enabled="1" Phase="0.75"/>)"),
       .output = Then(Wave(3), 4 * Block, Wave(3, 0.75)),
       .transport = song,
       .before = {{4, Note(0x90)}}},
  };
  for (const Passage& passage : passages) Check(passage);
}

// Notes count from their own frame, wherever the host's blocks begin.
TEST_P(Modulation, NotesRestartShapesAndPlayEnvelopes) {
  const std::string fast = R"(Frequency="0.5" HiSpeed="1")";
  const auto reset = [&](const std::string& when) {
    return Modulator(0, fast, R"(<MIDIReset Enabled="1" Phase="0.25" )" + when + "/>" + Audible);
  };
  // A phase of 0.25 is the top of the shape. At frame 4096 the running shape is near 0.72, so a
  // restart is a jump to 1, and a restart that should not happen is seen just as clearly.
  const auto restartAt = [](int frame) { return Then(Wave(5), frame, Wave(5, 0.25)); };
  const Curve restarted = restartAt(4 * Block);
  const std::string envelope =
      Modulator(0, R"(Mode="MIDI Envelope")",
                R"(<MIDIEnvelope Delay="0.005" Attack="0.02" Hold="0.01" Decay="0.02" )"
                R"(Sustain="0.4" Release="0.05"/><AudioEnvelope Threshold="MIDI" Project="0"/>)" +
                    Audible);
  // The times of the envelope in frames: a delay of 240, then 960 of attack, 480 of hold and 960
  // of decay add up to 1200, 1680 and 2640. These count from the note. The release takes 2400 and
  // begins at block 8, wherever the note began.
  const auto playFrom = [](int frame) {
    return Then(Then(Level(0), frame, Lines({{240, 0}, {1200, 1}, {1680, 1}, {2640, 0.4}})), 8 * Block,
                Lines({{0, 0.4}, {2400, 0}}));
  };
  const Curve played = playFrom(Block);
  // Frame 700 of a block lies inside a step, so the next step must already be 4 frames into the
  // new cycle. In the passages that filter notes, the others must leave the shape alone: key 50
  // still belongs to the range, while 39 and 51 do not; velocities 30, 64 and 100 are 0.24, 0.50
  // and 0.79 of 127. In the group, the first member moves nothing itself and the second has no
  // reset, so only the group can restart what is heard.
  const Passage passages[] = {
      {.name = "late in the block",
       .modulators = reset(""),
       .output = restartAt(4 * Block + 700),
       .before = {{4, Note(0x90, 60, 100, 700)}, {6, Note(0x80)}}},
      {.name = "one channel",
       .modulators = reset(R"(Channel="3")"),
       .output = restarted,
       .before = {{4, Note(0x92)}, {6, Note(0x93)}}},
      {.name = "some keys",
       .modulators = reset(R"(MinNote="40" MaxNote="50")"),
       .output = restarted,
       .before = {{2, Note(0x90, 39)}, {4, Note(0x90, 50)}, {6, Note(0x90, 51)}}},
      {.name = "some velocities",
       .modulators = reset(R"(MinVelocity="0.4" MaxVelocity="0.6")"),
       .output = restarted,
       .before = {{2, Note(0x90, 60, 30)}, {4, Note(0x90, 61, 64)}, {6, Note(0x90, 62, 100)}}},
      {.name = "the first note",
       .modulators = reset(R"(NoteOnOnlyFirst="1")"),
       .output = restarted,
       .before = {{4, Note(0x90)}, {6, Note(0x90, 64)}}},
      {.name = "the end of the last note",
       .modulators = reset(R"(NoteOn="0" NoteOff="1" NoteOffOnlyLast="1")"),
       .output = restarted,
       .before = {{1, Note(0x90)}, {2, Note(0x90, 64)}, {3, Note(0x80)}, {4, Note(0x80, 64)}}},
      {.name = "a group goes with its first member",
       .modulators = Modulator(0, fast + R"( PhaseSyncGroup="2")",
                               R"(<MIDIReset Enabled="1" Phase="0.25"/><Parameter ParameterEnabled="0"/>)") +
                     Modulator(2, fast + R"( PhaseSyncGroup="2")", Audible),
       .output = restarted,
       .before = {{4, Note(0x90)}}},
      {.name = "envelope of a note",
       .modulators = envelope,
       .output = playFrom(Block + 700),
       .before = {{1, Note(0x90, 60, 100, 700)}, {8, Note(0x80)}},
       .tolerance = 2e-3},  // VST 2.4 counts frames of notes from 1
      {.name = "envelope of a chord",
       .modulators = envelope,
       .output = played,
       .before = {{1, Note(0x90)}, {5, Note(0x90, 64)}, {6, Note(0x80)}, {8, Note(0x80, 64)}}},
      {.name = "envelope under the pedal",
       .modulators = envelope,
       .output = played,
       .before = {{1, Note(0x90)}, {2, Note(0xB0, 64, 127)}, {5, Note(0x80)}, {8, Note(0xB0, 64, 0)}}},
      {.name = "all notes off",
       .modulators = envelope,
       .output = played,
       .before = {{1, Note(0x90)}, {8, Note(0xB0, 123, 0)}}},
  };
  for (const Passage& passage : passages) Check(passage);
}

TEST_P(Modulation, SoundPlaysEnvelopesFromItsOwnFrame) {
  const auto envelope = [](const std::string& attributes, const std::string& trigger) {
    return Modulator(0, R"(Mode="MIDI Envelope" )" + attributes,
                     R"(<MIDIEnvelope Attack="0.01" Decay="0.01" Sustain="0.5" Release="0.02"/>)"
                     R"(<AudioEnvelope Project="0" ThresholdOn="0.25" ThresholdOff="0.05" )" +
                         trigger + "/>" + Audible);
  };
  // Attack, decay and release in frames: 480, 480 and 960. The arguments are the frames at which
  // the sound crosses the upper and the lower threshold.
  const auto played = [](int on, int off) {
    return Lines({{on, 0}, {on + 480, 1}, {on + 960, 0.5}, {off, 0.5}, {off + 960, 0}});
  };
  // The thresholds meet the squares of both channels together: 0.5, then 0.08, which lies between them.
  const Curve quiet = Level(0.001), burst = Then(quiet, 1500, Then(Level(0.5), 2000, Then(Level(0.2), 4510, quiet)));
  // The burst drops to 0.2 at frame 3500 and to almost nothing at 8010. Its squares of 0.08 are
  // above the lower threshold, so the envelope holds until 8010; the same level alone never starts
  // one, as it stays below the upper one. The click fills frames 1030 to 1039, all inside the step
  // from 1024 to 1055, and must leave the output at 0.
  const Passage passages[] = {
      {"input", envelope("", R"(RMSLength="0")"), played(1500, 8010), burst},
      {.name = "side-chain",
       .modulators = envelope(R"(SideChain="1")", R"(RMSLength="0")"),
       .output = played(1500, 8010),
       .sideChain = burst},
      // Means of 240 frames: half of the way takes 166 of them, from 0.08 to 0.05 takes 112.
      {"mean", envelope("", R"(RMSLength="0.005")"), played(1500 + 166, 8010 + 112), burst},
      {"between the thresholds", envelope("", R"(RMSLength="0")"), Level(0), Level(0.2)},
      {"a click within a step", envelope("", R"(RMSLength="0")"), Level(0),
       Then(quiet, 1030, Then(Level(1), 10, quiet))},
  };
  for (const Passage& passage : passages) Check(passage);
}

TEST_P(Modulation, FollowersAnswerOneStepLater) {
  // The limits are levels in dB: -40 is 0.01 and -6.0206 is 0.5. A linear output is therefore
  // (level - 0.01) / 0.49, which recurs in the curves below.
  const auto follower = [](const std::string& settings) {
    return Modulator(0, R"(Mode="Envelope" SideChain="1" Frequency="1")",
                     R"(<Envelope LevelMin="-40" LevelMax="-6.0206" )" + settings + "/>" + Audible);
  };
  const std::string atOnce = R"(Attack="0" Release="0" RMSLength="0" )", plain = atOnce + R"(Project="0" )";
  // From 0.01 to 0.5 the sound rises half of the way; it is first known to the step at 1504.
  const Curve rise = Then(Level(0.01), 1500, Level(0.255));
  // 1504 is the first beginning of a step after the change at 1500.
  const auto jump = [](double to) { return Then(Level(0), 1504, Level(to)); };
  // 0.255 gives (0.255 - 0.01) / 0.49 = 0.5 on the linear scale and ln 25.5 / ln 50 = 0.83 on the
  // logarithmic one. Attack and release of 0.02 seconds are time constants of 960 frames: after
  // one of them the level has made 63 percent of its way, 0.316, which is an output of 0.62. The
  // release starts from a level that takes a step to be known, so its first step is not compared.
  const Passage passages[] = {
      {.name = "linear", .modulators = follower(plain), .output = jump(0.5), .sideChain = rise},
      {.name = "squared",
       .modulators = follower(plain + R"(FollowerMode="Squared")"),
       .output = jump(std::sqrt(0.5)),
       .sideChain = rise},
      {.name = "logarithmic",
       .modulators = follower(plain + R"(FollowerMode="Logarithmic")"),
       .output = jump(std::log(25.5) / std::log(50)),
       .sideChain = rise},
      {.name = "direct",
       .modulators = follower(plain + R"(FollowerMode="Direct")"),
       .output = Then(jump(0.25), 1536, Level(0.5)),
       .sideChain = Then(Level(-0.01), 1500, Level(0.245))},
      {.name = "maximized",
       .modulators = follower(plain + R"(Maximize="1" Threshold="0.1")"),
       .output = jump(1),
       .sideChain = rise},
      {.name = "attack",
       .modulators = follower(R"(Attack="0.02" RMSLength="0" Project="0")"),
       .output = [](int frame) { return std::max((0.5 * (1 - std::exp(-frame / 960.0)) - 0.01) / 0.49, 0.0); },
       .sideChain = Level(0.5)},
      {.name = "release",
       .modulators = follower(R"(Attack="0" Release="0.02" RMSLength="0" Project="0" FollowerMode="Logarithmic")"),
       .output = Then(Level(1), 1500, [](int frame) { return std::exp(-frame / 960.0); }),
       .sideChain = Then(Level(0.5), 1500, Level(0.01)),
       .from = Step},
      {.name = "mean",
       .modulators = follower(R"(Attack="0" Release="0" RMSLength="0.01" Project="0")"),
       .output = [](int frame) { return std::clamp((0.5 * std::sqrt(frame / 480.0) - 0.01) / 0.49, 0.0, 1.0); },
       .sideChain = Level(0.5)},
      {.name = "through the shape",
       .modulators = follower(atOnce + R"(PhaseShift="0.5" IntervalSize="1.5")"),
       .output = Then(Level(0.5), 1504, Level(1)),
       .sideChain = rise},
      {.name = "mixed with the shape",
       .modulators = follower(plain + R"(LFOModulation="0.25")"),
       .output = [&](int frame) { return 0.75 * jump(0.5)(frame) + 0.25 * Wave(1)(frame); },
       .sideChain = rise},
  };
  for (const Passage& passage : passages) Check(passage);
}

TEST_P(Modulation, FollowersHearThroughTheirFilters) {
  const struct {
    const char* name;
    const char* settings;
    const char* advanced;
    // The limits of the band are powers of ten: 3 is 1000 Hz, 3.30103 is 2000 and 2.69897 is 500.
    // At the corner itself the filter's Q is its gain, so 2 adds 6.02 dB and 0.5 takes as much
    // away.
    double frequency, decibels;  // of a tone, and what the filters add to it
    double tolerance = 0.1;
  } cases[] = {
      {"none", "", "", 1000, 0},
      {"high-pass at its resonance", R"(BandPassMin="3" BandPassQ="2")", "", 1000, 6.02},
      {"below the high-pass", R"(BandPassMin="3.30103")", "", 1000, -12.38},
      {"low-pass at its resonance", R"(BandPassMax="3" BandPassQ="0.5")", "", 1000, -6.02},
      {"above the low-pass", R"(BandPassMax="2.69897")", "", 1000, -12.32},
      {"equalizer", "",
       R"(<Advanced SideChainEqEnabled="1"><SideChainEq><Graph><point x="3" y="-9" q="1" type="Peak"/></Graph>)"
       "</SideChainEq></Advanced>",
       1000, -9},
      {"equalizer that is off", "",
       R"(<Advanced><SideChainEq><Graph><point x="3" y="-9" q="1" type="Peak"/></Graph></SideChainEq></Advanced>)",
       1000, 0},
      {"loudness weighting", "", R"(<Advanced DynamicsPsychoAcousticPrefiltering="1"/>)", 6000, 4, 1},
      // A wave's height instead of its mean.
      {"three phases", "", R"(<Advanced ThreePhaseFiltering="1"/>)", 1000, 2.1, 0.3},
  };
  for (const auto& c : cases) {
    const std::string envelope = R"(<Envelope Project="0" FollowerMode="Logarithmic" LevelMin="-40" )" +
                                 std::string(c.settings) + ">" + c.advanced + "</Envelope>";
    // The tone's mean level of 0.1 is -20 dB, the middle of a scale from -40 to 0, so without
    // filters the output is 0.5. Each decibel is a fortieth: 6.02 more give 0.65. The tolerances
    // are given in decibels and scaled alike. One second goes by before anything is compared.
    Check({.name = c.name,
           .modulators = Modulator(0, R"(Mode="Envelope" SideChain="1")", envelope + Audible),
           .output = Level(0.5 + c.decibels / 40),
           .sideChain = Tone(c.frequency, 0.1 * std::sqrt(2)),
           .from = Rate,
           .tolerance = c.tolerance / 40});
  }
}

TEST_P(Modulation, RandomModeIsDeterministic) {
  // Of the places from 0 on, and from 32 on.
  using Values = std::array<double, 7>;
  // Four neighbours are needed for a place, so seven values reach up to place 4. A passage lasts
  // 16384 frames, which is 3.4 places at ten a second; a longer or faster one would need more
  // values.
  const Values early = {0, 63007, 60479, 57679, 55423, 37799, 49823},
               late = {50170, 47634, 61498, 13394, 65402, 33514, 3418};
  const auto joined = [](Values values, double perSecond, bool smooth) -> Curve {
    return [=](int frame) {
      // The whole part of the place chooses the values, the fraction says how far it is from one
      // to the next.
      const double place = perSecond * frame / Rate, x = place - std::floor(place);
      const double* p = &values[static_cast<size_t>(place)];
      // The way leads from the second of the four values to the third, so the outer two matter
      // only to the bend. The late passage begins at 47634 / 65535 = 0.727.
      const double line = p[1] + x * (p[2] - p[1]);
      // Turns the line into a Catmull-Rom curve. The term is 0 at either end, so both kinds meet
      // the same values there and differ only in between.
      const double bend = x * (1 - x) * ((1 - x) * (2 * p[1] - p[0] - p[2]) + x * (2 * p[2] - p[1] - p[3])) / 2;
      // The bend can lead beyond the highest or the lowest value, so the result is kept within 0
      // to 1.
      return std::clamp((line + (smooth ? bend : 0)) / 65535, 0.0, 1.0);
    };
  };
  const auto random = [](const std::string& settings) {
    return Modulator(0, R"(Mode="Random")", R"(<Random Project="0" Speed="2" )" + settings + "/>" + Audible);
  };
  // Four places a quarter note: at position 8 the song is at place 32, where the late values
  // begin, and tempo 150 makes ten a second. With a standing host neither position nor tempo
  // counts: it starts at place 0 and moves at eight a second.
  const Passage passages[] = {
      {.name = "lines",
       .modulators = random(R"(Smoothness="0")"),
       .output = joined(late, 10, false),
       .transport = {.tempo = 150, .quarters = 8}},
      {.name = "curves",
       .modulators = random(""),
       .output = joined(late, 10, true),
       .transport = {.tempo = 150, .quarters = 8}},
      {.name = "standing host",
       .modulators = random(""),
       .output = joined(early, 8, true),
       .transport = {.tempo = 150, .quarters = 8, .playing = false}},
  };
  for (const Passage& passage : passages) Check(passage);
}

TEST_P(Modulation, PitchesLandInTheirRange) {
  const struct {
    const char* name;
    const char* settings;
    Curve sound;
    // Shifts add up in semitones: 24 - 7 + 0.5 = 17.5, which takes 450 Hz to about 1237.
    double pitch;  // Hz, between 100 and 10000; without one the output is that of 1000
  } cases[] = {
      {"as it is", "", Tone(450, 0.5), 450},
      {"shifted", R"(ShiftOctaves="2" ShiftSemitones="-7" ShiftCents="50")", Tone(450, 0.5),
       450 * std::exp2(17.5 / 12)},
      {"tuned", R"(AutoTuneEnable="1" AutoTuneSpeed="1" AutoTuneDepth="1")", Tone(450, 0.5), 440},
      {"too quiet", R"(Threshold="0.5")", Tone(450, 0.1), 1000},
      {"too high", R"(MaxFrequencyRec="2.5" Stabilization="0.1")", Tone(450, 0.5), 1000},
      {"a leap", R"(Stabilization="0.1")", Then(Tone(450, 0.5), Rate / 2, Tone(700, 0.5)), 700},
      // A hundredth of a decade in a second.
      {"a leap at the lowest speed", R"(Stabilization="0.1" Speed="0")", Then(Tone(450, 0.5), Rate / 2, Tone(700, 0.5)),
       455},
  };
  for (const auto& c : cases) {
    const std::string pitch = R"(<Pitch MinFrequency="2" MaxFrequency="4" )" + std::string(c.settings) + "/>";
    // The range is given in powers of ten, 100 to 10000 Hz, so 1000 Hz is 0.5 and 450 Hz is 0.327.
    // Leaps come at half a second and the comparison starts at one. At the lowest speed the pitch
    // keeps climbing while it is compared, from about 455 to 459 Hz, which the tolerance of 0.004
    // decades still covers.
    Check({.name = c.name,
           .modulators = Modulator(0, R"(Mode="Pitch" SideChain="1")", pitch + Audible),
           .output = Level(std::log10(c.pitch) / 2 - 1),
           .sideChain = c.sound,
           .from = Rate,
           .tolerance = 2e-3});
  }
}

TEST_P(Modulation, ModulatorsActInTheirOrder) {
  // With AutomationR the modulator takes its output from its own parameter "Automated value",
  // which stands at 0.5 until something sets it.
  const std::string fast = R"(Frequency="0.5" HiSpeed="1")", read = R"(AutomationR="1")";
  // Modulators act one after the other within a step. What an earlier one writes is used by a
  // later one at once; in the other direction it waits for the next step, so the wave comes 32
  // frames late. Where two move the same target, the last to act decides. In the passage with the
  // moved range, the output stays 0.5 and the new limit of 0.6 puts the gain at 0.55, which reads
  // as 0.2.
  const Passage passages[] = {
      {.name = "the host gives the output",
       .modulators = Modulator(3, read, Audible),
       .output = Then(Level(0.5), 4 * Block, Level(0.9)),
       .before = {{4, Automate("LFO 4 - Automated value", 0.9)}}},
      {"an earlier one gives it", Modulator(0, fast, Target("LFO 2 - Automated value")) + Modulator(1, read, Audible),
       Wave(5)},
      {"a later one gives it, for the next step",
       Modulator(0, read, Audible) + Modulator(1, fast, Target("LFO 1 - Automated value")),
       Then(Level(0.5), Step, Wave(5))},
      {"the last one wins", Modulator(0, read, Audible) + Modulator(1, fast, Audible), Wave(5)},
      {.name = "through a multiparameter",
       .modulators = Modulator(0, fast, Target("MultiParameter 2")),
       .output = Wave(5),
       .from = Step,
       .others =
           R"(<MultiParameters><MultiParameter1 Mode="Normal">)" + Audible + "</MultiParameter1></MultiParameters>"},
      {"the range of the first target",
       Modulator(0, fast,
                 Target("Smoothness", R"(Value="0.5" MaxValue="0.75" FullRange="4")") +
                     Target("Output gain", R"(UseFirstRange="1" Invert="1")")),
       Wave(5, 0.5)},
      {.name = "the host moves the range of the second target",
       .modulators = Modulator(0, read, Target("Smoothness") + Audible),
       .output = Then(Level(0.5), 4 * Block, Level(0.2)),
       .before = {{4, Automate("LFO 1 - Parameter 2 MaxValue", 0.6)}}},
      {"through the target's curve",
       Modulator(0, fast,
                 R"(<Parameter ParameterName="Output gain" Value="0.5" MaxValue="0.75" FullRange="4" ShapeEnabled="1">)"
                 R"(<Shape><Point y="1"/><Point x="1" y="0.5"/></Shape></Parameter>)"),
       [](int frame) { return 1 - Wave(5)(frame) / 2; }},
  };
  for (const Passage& passage : passages) Check(passage);
}

TEST_P(Modulation, SpeedsHoldAtEveryRateAndLengthOfSteps) {
  const struct {
    int rate;
    const char* settings;
    int block;
    // Steps start again with each block of the host: 100 frames hold steps at 0, 32, 64 and 96,
    // the last of them only 4 frames long. Without a setting they are 256 long, so 1000 frames end
    // with the one at 768.
    double lastStep;   // where it begins in a block, in the host's frames
    double delay = 0;  // by which up-sampling brings the sound later to the modulator, and the song's position with it
  } cases[] = {
      {44100, R"(MaxLFOBlockSize="32")", 100, 96},
      {96000, R"(MaxLFOBlockSize="1")", 333, 332},
      {48000, "", 1000, 768},
      {48000, R"(MaxLFOBlockSize="32" upsampling="4")", 1000, 992, 192},
  };
  for (const auto& c : cases)
    for (const char* sync : {"", R"(<Sync Enabled="1" Length="3" Phase="0"/>)"}) {
      auto plugin = Open();
      // Replaces the rate that Open has set, before the state is loaded.
      plugin->Prepare(c.rate, Block);
      const std::string speed = *sync ? "" : R"(Frequency="0.4" HiSpeed="1")";  // four times a second, either way
      Load(*plugin, "<LFOs>" + Modulator(0, speed, sync + Target("Dry/wet")) + "</LFOs>", c.settings);
      for (int at = 0; at < 10 * c.block; at += c.block) {
        PlaySilence(*plugin, c.block);
        // The delay shifts only the position in the song. A free shape counts from its own start,
        // so nothing is taken off.
        const double frame = at + c.lastStep - (*sync ? c.delay : 0);
        ASSERT_NEAR(plugin->GetValue(Index("Dry/wet")), 0.5 + 0.5 * std::sin(2 * M_PI * 4 * frame / c.rate), 1e-4)
            << c.rate << ' ' << c.settings << sync << " at " << at;
      }
    }
}

TEST_P(Modulation, EveryParameterGoesWhereTheHostWouldPutIt) {
  // The last modulator moves all but its own, which are left to the first.
  for (const int index : {3, 0}) {
    std::vector<std::string> moved;
    std::string targets;
    for (const std::string& name : Names)
      if (name.starts_with("LFO 4") == (index == 0)) {
        // For index 3 these are the names that do not begin with "LFO 4", for index 0 those that
        // do. Together the two passes cover the whole list, and neither modulator moves its own
        // settings.
        moved.push_back(name);
        targets += Target(name);
      }
    auto plugin = Open(), byHand = Open();
    Load(*plugin, "<LFOs>" + Modulator(index, R"(AutomationR="1")", targets) + "</LFOs>");
    for (const double value : {0.3, 0.6}) {  // either side of a switch, and below what steps through presets
      // Index 3 in the file is LFO 4 to the host, hence the 1 that is added.
      plugin->SetValue(Index("LFO " + std::to_string(index + 1) + " - Automated value"), value);
      PlaySilence(*plugin, Step);
      for (const std::string& name : moved) {
        // The value is set and read back instead of being compared directly, because a switch or a
        // stepped parameter may keep something other than 0.3. Both instances must arrive at the
        // same result.
        byHand->SetValue(Index(name), value);
        EXPECT_NEAR(plugin->GetValue(Index(name)), byHand->GetValue(Index(name)), 1e-6) << name;
      }
    }
  }
}

TEST_P(Modulation, MovedParametersSoundAsIfTheHostHadSetThem) {
  constexpr int Frames = 128 * Step;
  constexpr double Value = 0.3;
  Channels in(4, Frames);
  // Noise has sound at all frequencies, so a change is heard wherever a band or filter lies.
  in.FillWithNoise();
  // A band with all that it can do, and one parameter that changes halfway.
  const auto play = [&](const std::string& target, const std::string& changed, double value) {
    auto plugin = Open();
    Load(*plugin, R"(<Graph><point x="2.5" y="9" q="2" type="Peak" Harmonics.Depth="0.5" Dynamics.Depth="-12"/>)"
                  R"(</Graph><LFOs><LFO0 AutomationR="1">)" +
                      Target(target) + "</LFO0></LFOs>");
    // The modulator is loaded without Enabled and has its output ready before the sound starts. It
    // moves its target only once the change halfway switches it on.
    plugin->SetValue(Index("LFO 1 - Automated value"), Value);
    Channels out(2, Frames);
    for (int at = 0; at < Frames; at += Step) {
      // Frame 2048 begins a block and, as blocks are one Step long, a step of the modulator as
      // well. Both ways of setting the value thus take effect at the same frame.
      if (at == Frames / 2) plugin->SetValue(Index(changed), value);
      plugin->Process(in.From(at).data(), out.From(at).data(), Step);
    }
    return out.samples[0];
  };
  const std::vector<float> untouched = play("Dry/wet", "LFO 1 - Enabled", 0);
  for (int i = 0; i < Index("Equalizer band 2 - Enable 2"); i++) {
    if (Names[i] == "Smoothness") continue;  // of the analyzer
    const std::vector<float> moved = play(Names[i], "LFO 1 - Enabled", 1);
    // Compares the modulator switched on halfway with the host setting the same value at that
    // moment, while the modulator stays off.
    EXPECT_LT(LargestDifference(moved, play(Names[i], Names[i], Value)), 1e-5) << Names[i];
    // Without this a parameter that neither way can move would pass the comparison above.
    EXPECT_GT(LargestDifference(moved, untouched), 1e-3) << Names[i];
  }
}

// Some hosts keep the values that they read beside the plug-in's state, and set them all when they open the project.
TEST_P(Modulation, ValuesThatAHostKeepsAreThoseOfTheUser) {
  constexpr double Own = 0.2;
  auto plugin = Open();
  Load(*plugin, R"(<LFOs><LFO0 Mode="Normal" Frequency="0.5" HiSpeed="1" RestoreWhenDisabled="1">)" +
                    Target("Dry/wet") + "</LFO0></LFOs>");
  // Set while the modulator is still off, so this is the value to which it must return.
  plugin->SetValue(Index("Dry/wet"), Own);
  plugin->SetValue(Index("LFO 1 - Enabled"), 1);
  for (int i = 0; i < 10; i++) PlaySilence(*plugin, Block);

  auto reopened = Open();
  ASSERT_TRUE(reopened->LoadState(plugin->SaveState()));
  // Writes back what the first instance reports, including the switch of the running modulator. If
  // the reported value of the target were the moved one, it would replace the user's own here, and
  // the last check would find it.
  for (int i = 0; i < std::ssize(Names); i++) reopened->SetValue(i, plugin->GetValue(i));
  PlaySilence(*reopened, Block);
  reopened->SetValue(Index("LFO 1 - Enabled"), 0);
  // The host's switch takes effect with the next block, so one has to be played before the value
  // is read.
  PlaySilence(*reopened, Block);
  EXPECT_NEAR(reopened->GetValue(Index("Dry/wet")), Own, 1e-6);
}

TEST_P(Modulation, DisablingRestoresTargetValues) {
  // The modulator's output is never set here and stays at 0.5, which the default range of Target
  // hands on unchanged.
  constexpr double Own = 0.2, Moved = 0.5;
  // Hosts read what has been set; the state also holds what the modulator has made of it.
  const auto read = [](ZLoadedPlugin& plugin) {
    return ReadState(plugin.SaveState()).GetDouble("parameterDepth", 1, 0, 1);
  };
  const struct {
    bool restores;
    std::string_view steps;  // 1 and 0: the host switches; a dot: a block; u: the user sets another value
    double value;
  } cases[] = {
      {true, "1.", Moved},    {false, "1.0.", Moved}, {true, "1.0.", Own},      {true, "1.1.0.", Own},
      {true, "1.01.0.", Own}, {true, "1.0u.", 0.9},   {true, "1.0.u1.0.", 0.9},
  };
  // Switching on twice, or off and on between two blocks, must not make the moved value the user's
  // own. A value that the user sets after the switch-off wins over the one to be restored, even
  // before the next block, and is the one restored after a later round.
  for (const auto& c : cases) {
    auto plugin = Open();
    Load(*plugin, R"(<LFOs><LFO0 AutomationR="1" RestoreWhenDisabled=")" + std::to_string(c.restores) + "\">" +
                      Target("Dry/wet") + "</LFO0></LFOs>");
    plugin->SetValue(Index("Dry/wet"), Own);
    for (const char step : c.steps) {
      if (step == '.')
        PlaySilence(*plugin, Block);
      else if (step == 'u')
        plugin->SetValue(Index("Dry/wet"), 0.9);
      else
        plugin->SetValue(Index("LFO 1 - Enabled"), step - '0');
    }
    EXPECT_NEAR(read(*plugin), c.value, 1e-6) << c.steps;
  }

  // Another modulator switches it on and off.
  auto plugin = Open();
  // A phase of 0.75 is the bottom of the shape, so the second modulator starts switched off. The
  // first one acts before it and can switch it within the same step.
  Load(*plugin, "<LFOs>" +
                    Modulator(0, "", R"(<Sync Enabled="1" Length="7" Phase="0.75"/>)" + Target("LFO 2 - Enabled")) +
                    R"(<LFO1 AutomationR="1" RestoreWhenDisabled="1">)" + Target("Dry/wet") + "</LFO1></LFOs>");
  plugin->SetValue(Index("Dry/wet"), Own);
  int blocksOn = 0;
  for (int i = 0; i < 100; i++) {
    PlaySilence(*plugin, i < 50 ? Step : 750);  // a 128th note
    const double value = read(*plugin);
    const bool isOn = std::abs(value - Moved) < 1e-6;
    // Only the two values are allowed. Anything between them would mean that restoring had taken
    // in a value already moved.
    EXPECT_NEAR(value, isOn ? Moved : Own, 1e-6) << i;
    blocksOn += isOn;
  }
  // Both bounds are needed: if the switch never moved, the loop above would pass with one value
  // throughout.
  EXPECT_GT(blocksOn, 10);
  EXPECT_LT(blocksOn, 90);
}

TEST_P(Modulation, EveryRangeModeHasItsInterval) {
  const struct {
    const char* range;
    // The parameter at outputs 0 and 1. Around 0.9 a range of 0.4 would reach 1.1: mode 0 narrows
    // it evenly to 0.8 to 1, mode 1 shifts it to 0.6 to 1. Mode 2 goes up from the value, 3 goes
    // down from it, and 4 goes to MaxValue.
    double bottom, top;
  } cases[] = {
      {R"(Value="0.9" Range="0.4" FullRange="0")", 0.8, 1},
      {R"(Value="0.9" Range="0.4" FullRange="1")", 0.6, 1},
      {R"(Value="0.5" Range="0.4" FullRange="2")", 0.5, 0.9},
      {R"(Value="0.5" Range="0.4" FullRange="3")", 0.5, 0.1},
      {R"(Value="0.5" MaxValue="0.3" FullRange="4")", 0.5, 0.3},
      {R"(Value="0.5" MaxValue="0.3" FullRange="4" Invert="1")", 0.3, 0.5},
  };
  for (const auto& c : cases) {
    auto plugin = Open();
    LoadModulator(*plugin, R"(Mode="Normal" Frequency="0.5" HiSpeed="1")", "", c.range);
    // The two calls share one instance and their order counts. The first ends with the step at
    // 2400, a quarter of the 9600 frames of a cycle, the second with the step at 7200, three
    // quarters, where the shape is at its bottom.
    EXPECT_NEAR(Play(*plugin, 2400 + 32, 512).value, c.top, 1e-5) << c.range;
    EXPECT_NEAR(Play(*plugin, 4800, 512).value, c.bottom, 1e-5) << c.range;
  }
}

TEST_P(Modulation, ControllersNotesAndMultiParametersMoveParameters) {
  auto plugin = Open();
  const std::string whole = Gain + R"(MaxValue="1" FullRange="4")";
  // All three hold the same parameter, so each one's change is seen in the same place and the
  // latest one stands.
  Load(*plugin, R"(<Controllers><Controller0 Enabled="1" Controller="74")" + whole + "/></Controllers>" +
                    R"(<NoteControllers><NoteController0 Enabled="1" Mode="On/Off" Note="60" Value="0.2")" + Gain +
                    R"(MaxValue="0.8"/></NoteControllers>)" + R"(<MultiParameters><MultiParameter0 Mode="Normal">)" +
                    "<Parameter" + whole + R"( Value="0" Invert="1"/></MultiParameter0></MultiParameters>)");
  const int gain = plugin->FindParameter("Band 4 gain");
  Channels in(4, 64), out(2, 64);
  // A message takes effect with the block that follows it, so one is played before the gain is
  // read.
  const auto after = [&](uint8_t status, uint8_t data1, uint8_t data2) {
    plugin->SendMIDI(0, status, data1, data2);
    plugin->Process(in.pointers.data(), out.pointers.data(), 64);
    return plugin->GetValue(gain);
  };
  EXPECT_NEAR(after(0xB0, 74, 100), 100 / 127.0, 1e-6);
  // Nothing listens to controller 73, so the gain must keep what 74 gave it.
  EXPECT_NEAR(after(0xB0, 73, 10), 100 / 127.0, 1e-6);
  EXPECT_NEAR(after(0x90, 60, 100), 0.8, 1e-6);
  EXPECT_NEAR(after(0x80, 60, 0), 0.2, 1e-6);
  plugin->SetValue(plugin->FindParameter("MultiParameter 1"), 0.3);
  // The message only serves to play a block. The multiparameter is inverted, so 0.3 gives 0.7 and
  // replaces the 0.2 that the end of the note has left.
  EXPECT_NEAR(after(0xB0, 73, 10), 0.7, 1e-6);
}

}  // namespace

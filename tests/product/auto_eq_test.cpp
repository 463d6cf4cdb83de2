/*
 * Plays synthetic sounds through a whole ZDynamicEqAudioEffectPlugin and checks what its
 * FelquistCore hears, fits, draws and saves. The fixture owns the effect and holds references into
 * its equalizer and core, so bands set by a job shape the next sound played. A typical test
 * captures a target and a source spectrum, calls Equalize, waits for the job and its events, then
 * measures the bands with a click. That order matters, because the job runs in the background and
 * needs both analyses finished before it starts.
 */
#include "product/auto_eq.h"

#include <random>

#include "dsp/envelopes/envelope_computer.h"
#include "dsp/math/vector_math.h"
#include "product/effect.h"
#include "tests/audio/file_bytes.h"
#include "tests/support/audio_thread_guard.h"
#include "tests/support/temporary_folder.h"

namespace {

using Analysis = FelquistCore::Analysis;
constexpr double Rate = 48000;
constexpr int Block = 512;

struct Band {
  const char* type;
  double hertz, gain, Q;
};

/// White noise through a row of low-passes: about 3 dB less with each octave.
std::vector<float> PinkNoise(int count) {
  // The fixed seed gives equal samples for equal counts, and a shorter count gives the start of a
  // longer one. Tests compare spectra with ==, which would fail if two calls differed.
  std::mt19937 random(5);
  std::uniform_real_distribution<float> white(-1, 1);
  std::vector<float> samples(count);
  // The three one-pole filters lie side by side, and each passes 0 Hz with gain / (1 - pole):
  // about 42, 8 and 2.4. Where a stronger one has fallen away, the next weaker one carries the
  // sum.
  const double poles[] = {0.99765, 0.96300, 0.57000}, gains[] = {0.0990460, 0.2965164, 1.0526913};
  double states[3] = {};
  for (float& sample : samples) {
    const double next = white(random);
    double sum = 0.1848 * next;
    for (int i = 0; i < 3; i++) sum += states[i] = poles[i] * states[i] + gains[i] * next;
    sample = float(sum * 0.05);
  }
  return samples;
}

// Keeps the latest message of each kind. The strings have no lock, so tests read them after
// WaitForJob, when the events that write them are through.
class View final : public AutoEqualizerView {
 public:
  void AutoEqualizerChanged() override { changes++; }
  void ShowInformation(const ZString& text) override { information = text; }
  void ShowError(const ZString& text) override { error = text; }
  std::atomic<int> changes = 0;
  ZString information, error;
};

class AutoEqualizer : public testing::Test {
 protected:
  AutoEqualizer() {
    link = core.view.Attach(view);
    // Capturing rests while no display is attached, so without this line the captures below would
    // hear nothing.
    core.analyzer.displayAttached = true;
    effect.SetProcessing(Rate, 2, Block);
    effect.CommitParameterValues();
  }
  // The link has to be gone before view is destroyed, and it is detached among the other events so
  // that none is halfway through a call to the view. Waiting also keeps this object alive until
  // the posted lambda, which refers to it, has run.
  ~AutoEqualizer() override {
    GlobalEventProcessor.Post([&] { link.Detach(); });
    WaitForEvents();
  }
  // Switches every band off first, so bands from an earlier call don't linger, but leaves their
  // other values alone. The change reaches the sound with the next Play, which applies the
  // requested update. There must be no more wanted bands than the equalizer has.
  void SetBands(const std::vector<Band>& wanted) {
    for (BandPoint& band : equalizer.GetBands()) band.Enabled = false;
    for (size_t i = 0; i < wanted.size(); i++) {
      BandPoint& band = equalizer.GetBands()[i];
      band.Enabled = true;
      band.Type = equalizer.types.names.Find(wanted[i].type);
      // The band stores the decimal logarithm of the frequency: 1000 Hz becomes 3.
      band.Frequency = std::log10(wanted[i].hertz);
      band.Gain = wanted[i].gain;
      band.Q = WidthFromQ(wanted[i].Q);
    }
    effect.RequestUpdate();
  }
  // Feeds the same samples to both channels and returns the left one, which has the length of the
  // input. Filter states carry over from one call to the next.
  std::vector<float> Play(const std::vector<float>& sound) {
    std::vector<float> left(sound.size()), right(sound.size());
    for (size_t done = 0; done < sound.size(); done += Block) {
      // The pointers that aren't listed are null; just the first two channels carry sound.
      const float* inputs[16] = {sound.data() + done, sound.data() + done};
      float* outputs[8] = {left.data() + done, right.data() + done};
      // Taken anew for each block, so that a background job gets its turn at the lock between
      // blocks.
      ZSynchronizerGuard hold(effect.GetLock());
      effect.ApplyPendingUpdate();
      // The last block may be shorter: 48000 samples make 93 blocks of 512 and one of 384.
      effect.Process({}, inputs, outputs, int(std::min<size_t>(Block, sound.size() - done)));
    }
    return left;
  }
  // The first toggle starts the capture and the second ends it, which turns what was heard into
  // the analysis. A sound passed as Play(...) is rendered before the first toggle, so it still
  // goes through the bands.
  void Capture(const std::vector<float>& sound, Analysis which) {
    core.ToggleAnalysis(which);
    Play(sound);
    core.ToggleAnalysis(which);
  }
  /// Until the view has heard of all that happened.
  static void WaitForEvents() {
    std::atomic<bool> done = false;
    // Events run in the order they were posted, so once this one has run, those before it have
    // too. The reference to done stays valid because the function doesn't return earlier.
    GlobalEventProcessor.Post([&] { done = true; });
    while (!done) std::this_thread::yield();
  }
  // Progress is negative when no job is running. The events come second, since a job that has just
  // ended may have left a message for the view on its way.
  void WaitForJob() {
    while (core.GetProgress() >= 0) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    WaitForEvents();
  }
  /// What the effect does to a sound, in dB at each bin's middle.
  std::vector<double> GetResponse() {
    // At 48000 Hz this gives bins 0.73 Hz apart, fine enough for the lowest bands. Call this
    // outside a capture, which would bypass the bands to be measured.
    constexpr int size = 65536;
    std::vector<float> click(size);
    click[0] = 1;
    // Silence lets the filters ring out, or the tail of the last sound would mix with the answer
    // to the click. It also makes two measurements of unchanged bands exactly equal.
    Play(std::vector<float>(size));
    std::vector<float> sound = Play(click), magnitudes(size / 2);
    vec::RealFFT(size).forward(sound.data());
    vec::magnitudes(magnitudes.data(), sound.data(), size / 2);
    std::vector<double> levels(SpectrumBins);
    for (int i = 0; i < SpectrumBins; i++) {
      // The bins divide 20 Hz to 20 kHz into equal ratios, and 0.5 picks the middle of each. A
      // frequency of 1000 Hz reads FFT bin 1000 / 48000 * 65536, rounded to 1365; the highest
      // stays below 27307, within the 32768 magnitudes.
      const double frequency = 20 * std::pow(1000, (i + 0.5) / SpectrumBins);
      levels[i] = 20 * std::log10(magnitudes[size_t(std::lround(frequency / Rate * size))]);
    }
    return levels;
  }

  // The effect comes first because the two references point into it, and so it is also destroyed
  // last, after the link and the view.
  ZDynamicEqAudioEffectPlugin effect;
  ZDynamicEqProcessor& equalizer = effect.GetEqualizer();
  FelquistCore& core = effect.GetAutomaticEqualizer();
  View view;
  ZViewLink link;
};

/// Around the mean: a difference in level is none in sound.
double Deviation(const std::vector<double>& levels) {
  double sum = 0, squares = 0;
  for (double level : levels) sum += level, squares += level * level;
  const double mean = sum / levels.size();
  // Rounding can push the variance of a flat curve slightly below zero, and the square root would
  // then be NaN.
  return std::sqrt(std::max(squares / levels.size() - mean * mean, 0.0));
}

// The plain noise is the target and the shaped noise the source, and the fitted bands are expected
// to repeat the curve, not to undo it. They lead from the target's spectrum to the source's.
TEST_F(AutoEqualizer, FindsTheBandsThatMadeTheDifference) {
  const std::vector<Band> curves[] = {
      {{"Peak", 1000, 9, 1}},
      {{"Peak", 3000, -12, 0.7}},
      {{"LowShelf", 200, 8, 0.7}},
      {{"HighShelf", 4000, -9, 0.7}},
      {{"Peak", 150, 8, 1}, {"Peak", 2500, -8, 1}},
      {{"LowShelf", 120, -10, 0.7}, {"HighShelf", 6000, 7, 0.7}},
      {{"Peak", 400, -9, 0.8}, {"HighShelf", 5000, 6, 0.7}},
      {{"LowShelf", 150, 6, 0.7}, {"Peak", 800, -6, 1}, {"Peak", 5000, 8, 1}},
      {{"Peak", 100, 7, 1}, {"Peak", 700, -8, 1}, {"Peak", 5000, 7, 1}},
      {{"LowShelf", 100, 9, 0.7}, {"Peak", 500, -7, 1}, {"Peak", 2000, 6, 1}, {"HighShelf", 7000, -8, 0.7}},
  };
  const std::vector<float> noise = PinkNoise(4 * int(Rate));
  Capture(noise, Analysis::Target);
  int good = 0;
  for (const std::vector<Band>& curve : curves) {
    SetBands(curve);
    // Measured before Equalize overwrites the bands that make up the curve.
    std::vector<double> wanted = GetResponse();
    // The inner Play runs first and applies the curve. The capture then hears that result with the
    // bands bypassed, so the curve counts once.
    Capture(Play(noise), Analysis::Source);
    ASSERT_TRUE(core.CanEqualize());
    core.Equalize(false);
    WaitForJob();
    const std::vector<double> found = GetResponse();
    const double whole = Deviation(wanted);
    for (int i = 0; i < SpectrumBins; i++) wanted[i] -= found[i];
    // The share of the curve that the fit missed. A curve with a deviation of 3 dB counts as found
    // when at most 0.9 dB remains.
    const double left = Deviation(wanted) / whole;
    good += left <= 0.3;
  }
  // One of the ten curves may miss the limit, since the fit is an approximation.
  EXPECT_GE(good, 9);
}

// Goes through the conditions under which a capture bypasses the effect, switching one at a time
// and back again. The strong peak and the high-pass make a missing bypass show at once.
TEST_F(AutoEqualizer, CaptureBypassesTheBands) {
  SetBands({{"Peak", 1000, 24, 1}});
  effect.GetControl(GlobalControl::HighPass).Set(std::log10(300));
  effect.RequestUpdate();
  const std::vector<float> noise = PinkNoise(int(Rate));
  core.analyzer.freeze = true;  // holds the display alone
  core.ToggleAnalysis(Analysis::Source);
  EXPECT_TRUE(core.IsCapturingSource());
  // Exact equality: the bypass hands the samples through untouched, including past the global
  // high-pass.
  EXPECT_EQ(Play(noise), noise);
  effect.isOffline = true;
  EXPECT_NE(Play(noise), noise) << "never in a file";
  effect.isOffline = false;
  EXPECT_FALSE(core.CanEqualize());
  core.analyzer.displayAttached = false;
  EXPECT_NE(Play(noise), noise) << "rests without an editor";
  core.analyzer.displayAttached = true;
  core.ToggleAnalysis(Analysis::Source);
  EXPECT_NE(Play(noise), noise);
  const std::optional<Spectrum> heard = core.GetAnalysis(Analysis::Source);
  ASSERT_TRUE(heard);
  EXPECT_FALSE(core.GetAnalysis(Analysis::Target));

  // Nothing to hear: too short, silent, not shown.
  for (int i = 0; i < 3; i++) {
    core.analyzer.displayAttached = i < 2;
    // Pass 0 plays 100 samples, pass 1 a second of zeros and pass 2 a full second of noise without
    // a display. In each case the earlier analysis has to survive, not be cleared or replaced.
    Capture(i == 1 ? std::vector<float>(int(Rate)) : PinkNoise(i ? int(Rate) : 100), Analysis::Source);
    EXPECT_EQ(core.GetAnalysis(Analysis::Source), heard) << i;
  }
}

// The same sound, with and without silence around it and in its pauses.
TEST_F(AutoEqualizer, PausesChangeNothing) {
  const std::vector<float> noise = PinkNoise(4 * int(Rate));
  // A second of silence leads in, then each of the four phrases brings one second of noise and
  // half a second of silence: 7 seconds against 4 without pauses.
  std::vector<float> withPauses(size_t{48000});
  for (int phrase = 0; phrase < 4; phrase++) {
    const auto from = noise.begin() + phrase * int(Rate);
    withPauses.insert(withPauses.end(), from, from + int(Rate));
    withPauses.resize(withPauses.size() + int(Rate) / 2);
  }
  Capture(noise, Analysis::Target);
  Capture(withPauses, Analysis::Source);
  // With all bands off, the response measured below comes from what Equalize sets and nothing
  // else.
  SetBands({});
  core.Equalize(false);
  WaitForJob();
  for (const double level : GetResponse()) ASSERT_NEAR(level, 0, 1.5);
}

// Runs the effect under a guard that writes down forbidden actions of the audio thread. The
// buffers are made beforehand, since allocating them under the guard could be reported too.
TEST_F(AutoEqualizer, ListensWithoutWaiting) {
  if (!AudioThreadGuard::IsAvailable()) GTEST_SKIP();
  core.analyzer.enabled = true;
  core.ToggleAnalysis(Analysis::Target);
  const std::vector<float> sound(Block, 0.5f);
  std::vector<float> left(Block), right(Block);
  const float* inputs[16] = {sound.data(), sound.data()};
  float* outputs[8] = {left.data(), right.data()};
  std::string forbidden;
  for (int i = 0; i < 100 && forbidden.empty(); i++) {
    // A new value in each round, from 0 to 0.099, gives ApplyPendingUpdate real work while the
    // guard watches. Setting and requesting it lie outside the guard's scope.
    effect.GetControl(GlobalControl::Smoothness).Set(i * 0.001);
    effect.RequestUpdate();
    AudioThreadGuard guard(forbidden, 1);  // the effect's
    effect.ApplyPendingUpdate();
    effect.Process({}, inputs, outputs, Block);
  }
  EXPECT_EQ(forbidden, "");
}

// The target is played and the source read from a file with the same samples. If both ways hear
// alike, Equalize finds nothing to do and says so.
TEST_F(AutoEqualizer, HearsFilesAsIfTheyWerePlayed) {
  const TemporaryFolder folder;
  const std::vector<float> noise = PinkNoise(4 * int(Rate));
  const ZString path = folder.Write("noise.wav", FloatWav(int(Rate), noise));
  Capture(noise, Analysis::Target);
  // The file must be analysed without this band; 24 dB at 1 kHz would otherwise look like a
  // difference.
  SetBands({{"Peak", 1000, 24, 1}});
  core.LoadAndAnalyseAudioFile(path, Analysis::Source);
  Play(std::vector<float>(int(Rate), 0.5f));  // has nothing to do with the file
  WaitForJob();
  const std::vector<double> before = GetResponse();
  for (bool separate : {false, true}) {
    core.spaceInMixLimit = separate ? 0 : -40;
    core.Equalize(separate);
    WaitForJob();
    EXPECT_EQ(view.information.ToUTF8(),
              std::string("There is nothing to equalize, because the analysis shows it is already perfect.") +
                  (separate ? "\n\nSince you are trying to separate, you may want to use Settings/Space in mix limit "
                              "controller to increase requested separation limit."
                            : ""));
  }
  // Finding nothing to equalize must leave the bands as they were, not switch them off.
  EXPECT_EQ(GetResponse(), before);

  const auto source = core.GetAnalysis(Analysis::Source);
  core.LoadAndAnalyseAudioFile(folder.GetPath("none.wav"), Analysis::Source);
  WaitForJob();
  EXPECT_NE(view.error, "");
  // A file that can't be read reports an error and keeps the earlier analysis.
  EXPECT_EQ(core.GetAnalysis(Analysis::Source), source);
}

// Else the same sound would differ from itself. The display gets its settings back afterwards.
TEST_F(AutoEqualizer, LeavesTheBandsWhereNothingDiffersBetweenTheLimits) {
  std::vector<float> sound = PinkNoise(4 * int(Rate));
  Capture(sound, Analysis::Target);
  // Adds a faint tone of 8 kHz, six samples to a wave, to the source alone. It lies above the
  // limit of 2000 Hz set below, so within the limits the two sounds are the same.
  for (size_t i = 0; i < sound.size(); i++) sound[i] += 0.01f * float(std::sin(i * 2 * M_PI * 8000 / Rate));
  Capture(sound, Analysis::Source);
  SetBands({{"Peak", 1000, 24, 1}});
  const std::vector<double> before = GetResponse();
  core.highestFrequency = 2000;
  core.Equalize(false);
  WaitForJob();
  EXPECT_GE(view.information.FindNoCase("nothing to equalize"), 0);
  EXPECT_EQ(GetResponse(), before);
}

TEST_F(AutoEqualizer, AnalysesAllSoundsAlikeWhateverTheDisplayIsSetTo) {
  const TemporaryFolder folder;
  const std::vector<float> noise = PinkNoise(int(Rate));
  const ZString path = folder.Write("noise.wav", FloatWav(int(Rate), noise));
  ZSpectralAnalyzerAdvanced& analyzer = core.analyzer;
  analyzer.enabled = analyzer.processors[int(BlockProcessorKind::MaximumInfinite)].enabled = true;
  // The maximum holds over time, so the set is cleared before the noise is played; otherwise
  // earlier sounds would show in the result.
  const auto getDisplayed = [&] {
    analyzer.Process();
    analyzer.ClearBlockProcessorSet(analyzer.GetDisplaySet());
    Play(noise);
    analyzer.Process();
    Spectrum displayed;
    analyzer.GetSpectrum(analyzer.GetDisplaySet(), displayed, BlockProcessorKind::MaximumInfinite);
    return displayed;
  };
  Capture(noise, Analysis::Target);
  const std::optional<Spectrum> expected = core.GetAnalysis(Analysis::Target);
  // The changes add up: each pass keeps those of the passes before it. The expected analysis was
  // taken before the first one.
  const std::function<void()> changes[] = {
      [&] { analyzer.blockSizePower = 10; }, [&] { analyzer.windowType = ZSignalWindowType::Rectangular; },
      [&] { analyzer.timeResolution = 1; },  [&] { analyzer.peakDetection = 1; },
      [&] { analyzer.overlapPower = 0; },    [&] { analyzer.superResolution = true; },
  };
  for (const auto& change : changes) {
    change();
    core.RequestUpdate();
    // Read before the capture and the file analysis, then compared with a second reading after
    // them, which shows that neither left its own settings in the display.
    const Spectrum displayed = getDisplayed();
    Capture(noise, Analysis::Source);
    EXPECT_EQ(core.GetAnalysis(Analysis::Source), expected);
    core.LoadAndAnalyseAudioFile(path, Analysis::Source);
    WaitForJob();
    EXPECT_EQ(core.GetAnalysis(Analysis::Source), expected);
    EXPECT_EQ(getDisplayed(), displayed);
  }
}

TEST_F(AutoEqualizer, StopsItsJobs) {
  // Three hours of silence, which take no room on the disk: no job ends by itself while this test waits for the
  // processor.
  const TemporaryFolder folder;
  std::string header = FloatWav(int(Rate), {});
  const uint32_t bytes = 2000000000;
  // The last four bytes of a WAV header without samples hold the size of the data, low byte first.
  // With 2000000000 bytes, four to a sample, one channel at 48000 Hz lasts about 10400 seconds.
  std::memcpy(header.data() + header.size() - 4, &bytes, 4);
  const ZString path = folder.Write("long.wav", header);
  // Growing the file fills it with zeros up to the size the header promises.
  std::filesystem::resize_file(path.ToUTF8(), header.size() + bytes);
  core.LoadAndAnalyseAudioFile(path, Analysis::Target);
  while (core.GetProgress() == 0) std::this_thread::yield();
  // The loop above waits until the job has made some progress, so this stops one that is really
  // under way. Progress has to be negative as soon as the call returns.
  core.StopJob();
  EXPECT_LT(core.GetProgress(), 0);
  // The next job takes the place of the last one, and the effect may go while it runs.
  core.LoadAndAnalyseAudioFile(path, Analysis::Target);
  core.LoadAndAnalyseAudioFile(path, Analysis::Source);
  while (core.GetProgress() == 0) std::this_thread::yield();
  // The first load was replaced before it could finish, so it must not have defined the target.
  // The second still runs when the fixture is destroyed.
  EXPECT_FALSE(core.GetAnalysis(Analysis::Target));
}

// Other settings are about to come: what was heard belongs to the present ones, and no job ends in the new ones.
TEST_F(AutoEqualizer, EndsItsWorkBeforeALoad) {
  SetBands({{"Peak", 1000, 24, 1}});
  Capture(PinkNoise(int(Rate)), Analysis::Target);
  core.ToggleAnalysis(Analysis::Source);
  Play(PinkNoise(int(Rate)));
  // Ends the open capture as a second toggle would: what was heard so far becomes the source
  // analysis.
  core.EndWork();
  EXPECT_FALSE(core.IsCapturing());
  EXPECT_TRUE(core.GetAnalysis(Analysis::Source));

  core.SwitchDrawing(true);
  core.EndWork();
  EXPECT_FALSE(core.IsDrawing());
  {
    const ZSynchronizerGuard holdBack(effect.GetLock());  // no step of a job ends without it
    core.Equalize(false);
    // Called while this thread holds the lock that the job needs, so EndWork has to return without
    // waiting for such a step.
    core.EndWork();
    EXPECT_LT(core.GetProgress(), 0);
  }
  core.LoadAndAnalyseAudioFile("none.wav", Analysis::Source);  // after whatever the first job still does
  WaitForJob();
  // The job that was ended must not have changed the band, even after the lock was free again.
  EXPECT_EQ(equalizer.GetBands()[0].Gain, 24);
}

TEST_F(AutoEqualizer, SavesWhatIsBeingDrawn) {
  core.SwitchDrawing(true);
  ZXMLItem item("settings");
  // The first member tells the direction: true writes to the item, false reads from it. Saving
  // must not end the drawing.
  core.Serialize({true, item});
  EXPECT_TRUE(core.IsDrawing());
  core.SwitchDrawing(false);
  const Spectrum drawn = *core.GetAnalysis(Analysis::Source);
  // A second core on the same equalizer, whose analyses come from the item alone.
  FelquistCore loaded(equalizer);
  loaded.Serialize({false, item});
  ASSERT_TRUE(loaded.GetAnalysis(Analysis::Source));
  EXPECT_NEAR((*loaded.GetAnalysis(Analysis::Source))[500], drawn[500], 1e-4);
}

// "Draw" lies beside "Save", and a recording may have taken minutes to analyse.
TEST_F(AutoEqualizer, DrawingReplacesAnAnalysisOnlyOnceAPointIsMoved) {
  Capture(PinkNoise(int(Rate)), Analysis::Source);
  const std::optional<Spectrum> heard = core.GetAnalysis(Analysis::Source);
  ASSERT_TRUE(heard);
  // The unmoved pass has to come first, because the moved one replaces the analysis that both are
  // compared with.
  for (const bool moved : {false, true}) {
    core.SwitchDrawing(true);
    // Selecting a point and tilting the display change how the curve looks, not the curve, so they
    // mustn't count as drawing.
    core.drawnCurve.Points[1].Flags |= ZEnvelope::Selected;
    core.analyzer.slope = core.analyzer.slope + 1;
    if (moved) core.drawnCurve.Points[1].Y = -12;
    ZXMLItem item("settings");
    // Saved while the drawing is still on; the loaded core must already have the result that
    // ending it gives here.
    core.Serialize({true, item});
    core.SwitchDrawing(false);
    EXPECT_EQ(core.GetAnalysis(Analysis::Source) != heard, moved);
    FelquistCore loaded(equalizer);
    loaded.Serialize({false, item});
    EXPECT_EQ(loaded.GetAnalysis(Analysis::Source), core.GetAnalysis(Analysis::Source)) << "saved meanwhile";
  }
}

TEST_F(AutoEqualizer, DrawsTheSource) {
  core.analyzer.slope = 3;
  core.SwitchDrawing(true);
  EXPECT_FALSE(core.CanEqualize());
  core.analyzer.resolution = -90;
  core.FitDrawingToDisplay();
  EXPECT_EQ(core.drawnCurve.MinY, -90) << "shown at the levels of the display";
  core.SwitchDrawing(false);
  const Spectrum drawn = *core.GetAnalysis(Analysis::Source);
  const struct { double hertz, level; } points[] = {{20, -20}, {100, 0}, {1000, 0}, {20000, -40}};
  for (const auto& [hertz, level] : points) {
    const double octaves = std::log2(hertz / 20);
    const int bin = int(std::lround(octaves / std::log2(1000) * (SpectrumBins - 1)));
    // The drawn levels include the tilt of the display, 3 dB for each octave above 20 Hz, and the
    // analysis has it taken out. At 1000 Hz that is 5.64 octaves, so 0 dB drawn becomes -16.9 dB.
    // The points at 20 Hz and 20 kHz fall in the first and last bin.
    EXPECT_NEAR(20 * std::log10(drawn[bin]), level - 3 * octaves, 0.15) << hertz;
  }
}

TEST_F(AutoEqualizer, AnalysingTheSourceEndsTheDrawing) {
  const TemporaryFolder folder;
  const std::vector<float> noise = PinkNoise(int(Rate));
  const ZString path = folder.Write("noise.wav", FloatWav(int(Rate), noise));
  for (const bool fromFile : {false, true}) {
    core.SwitchDrawing(true);
    if (fromFile)
      core.LoadAndAnalyseAudioFile(path, Analysis::Source);
    else
      Capture(noise, Analysis::Source);
    WaitForJob();
    EXPECT_FALSE(core.IsDrawing()) << "it would replace what was heard";
    EXPECT_LT(core.GetAnalysis(Analysis::Source)->at(SpectrumBins / 2), 0.5f) << "drawn at 0 dB";
  }
}

TEST_F(AutoEqualizer, SetsNoMoreBandsThanAsked) {
  Capture(PinkNoise(int(Rate)), Analysis::Target);
  // Ending a drawing that was never begun still defines the source, from the curve as it stands.
  core.SwitchDrawing(false);
  // Starts with every band on and a depth of 12, so that both kinds of change can be seen: fitted
  // bands lose their dynamics, while the others are merely switched off.
  for (BandPoint& band : equalizer.GetBands()) band.Enabled = true, band.DynamicsDepth = 12;
  core.maximumBands = 2;
  core.Equalize(false);
  WaitForJob();
  const std::span<const BandPoint> bands = equalizer.GetBands();
  for (int i = 0; i < 7; i++) {
    EXPECT_EQ(bands[i].Enabled, i < 2) << i;
    EXPECT_EQ(bands[i].DynamicsDepth, i < 2 ? 0 : 12) << "a band that is off keeps the rest";
  }
}

TEST_F(AutoEqualizer, FitsPassFiltersOnlyWhereTheProductOffersThem) {
  const std::vector<float> noise = PinkNoise(int(2 * Rate));
  Capture(noise, Analysis::Target);
  SetBands({{"HighPass", 200, 0, 0.7}});
  // SetBands leaves the order alone, so it is set here to the one that fitted bands have, before
  // Play applies the update.
  equalizer.GetBands()[0].Order = FittedBand::Order;
  Capture(Play(noise), Analysis::Source);
  core.maximumBands = 1;
  ZXMLItem state("a");
  core.Serialize({true, state});
  EXPECT_FALSE(state.HasAttribute("DisablePassNotch"));

  // A pass filter is fitted only if it is neither ruled out by the constructor nor disabled in the
  // state. With one band allowed, that band's type tells the outcome: pass filters have no gain.
  const struct {
    bool unavailable, disabled, fitsGain;
  } cases[] = {{true, false, true}, {false, true, true}, {false, false, false}};
  for (const auto& c : cases) {
    // Each case loads the saved analyses into a core of its own, which the effect doesn't run;
    // hence the sample rate is set by hand and its own progress is watched. It still writes to the
    // shared equalizer.
    FelquistCore other(equalizer, c.unavailable);
    other.SetSampleRate(Rate);
    state.SetAttribute("DisablePassNotch", c.disabled);
    other.Serialize({false, state});
    other.Equalize(false);
    while (other.GetProgress() >= 0) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_EQ(equalizer.types.GetInfo(equalizer.GetBands()[0].Type).hasGain, c.fitsGain) << c.unavailable << c.disabled;
  }
}

TEST_F(AutoEqualizer, KeepsItsState) {
  ZXMLItem fresh("a");
  core.Serialize({true, fresh});
  const std::pair<const char*, const char*> attributes[] = {{"TargetAnalysisDefined", "0"},
                                                            {"SourceAnalysisDefined", "0"},
                                                            {"MaxAdaptionBars", "4"},
                                                            {"NeverAmplify", "0"},
                                                            {"AdaptionAlgorithm", "Default"}};
  for (const auto& [name, value] : attributes) EXPECT_EQ(fresh.GetAttribute(name), value) << name;
  EXPECT_FALSE(fresh.FindSubItem("TargetAnalysis"));

  Capture(PinkNoise(int(Rate)), Analysis::Target);
  core.SwitchDrawing(false);
  // These values differ from the defaults, so a setting that isn't saved shows up after loading.
  core.maximumBands = 6;
  core.spaceInMixLimit = -60;
  core.lowestFrequency = 50;
  core.algorithm = ZFAAlgorithm::Optimized;
  core.neverAmplify = true;
  ResetCurveToLine(core.adaptionCurve, 0, 0.5);
  ZXMLItem settings("settings");
  effect.WriteParameters(settings);
  ZDynamicEqAudioEffectPlugin effect2;
  effect2.ReadParameters(settings);
  FelquistCore& other = effect2.GetAutomaticEqualizer();
  for (Analysis which : {Analysis::Target, Analysis::Source})
    EXPECT_EQ(other.GetAnalysis(which), core.GetAnalysis(which));
  EXPECT_EQ(other.maximumBands, 6);
  EXPECT_EQ(other.spaceInMixLimit, -60);
  EXPECT_EQ(other.lowestFrequency, 50);
  EXPECT_EQ(other.highestFrequency, 20000);
  EXPECT_EQ(other.algorithm, ZFAAlgorithm::Optimized);
  EXPECT_TRUE(other.neverAmplify);
  EXPECT_EQ(other.adaptionCurve, core.adaptionCurve);
  EXPECT_NEAR(other.drawnCurve.GetValueAt(4), core.drawnCurve.GetValueAt(4), 1e-9);

  // What says nothing changes no analysis; what is damaged defines none.
  other.Serialize({false, *std::make_unique<ZXMLItem>()});
  // Loading from an empty item keeps the analyses, while the settings return to their defaults.
  EXPECT_TRUE(other.GetAnalysis(Analysis::Source));
  EXPECT_EQ(other.spaceInMixLimit, -40);
  ZXMLItem& state = settings.GetRequiredSubItem("AutoEqualizer");
  // Damages the source and puts two settings out of range. The target in the same state must still
  // load, and the settings go to the nearest limit: 12 bands become 7, and 1e9 Hz becomes 20000.
  state.GetRequiredSubItem("SourceAnalysis").text = "00FF";
  state.SetAttribute("MaxAdaptionBars", "12");
  state.GetRequiredSubItem("AdaptionFrequencyMin").SetAttribute("value", "1e9");
  effect2.ReadParameters(settings);
  EXPECT_FALSE(other.GetAnalysis(Analysis::Source));
  EXPECT_TRUE(other.GetAnalysis(Analysis::Target));
  EXPECT_EQ(other.maximumBands, 7);
  EXPECT_EQ(other.lowestFrequency, 20000);
  // Moved away from the default of 3, so that its return below can be seen. Missing items reset
  // the settings but keep the analysis.
  other.analyzer.slope = 6;
  for (const char* missing : {"Analyzer", "AutoEqualizer"}) settings.RemoveSubItems(missing);
  effect2.ReadParameters(settings);
  EXPECT_EQ(other.maximumBands, 4);
  EXPECT_EQ(other.lowestFrequency, 20);
  EXPECT_EQ(other.analyzer.slope, 3);
  EXPECT_TRUE(other.GetAnalysis(Analysis::Target));
}

}  // namespace

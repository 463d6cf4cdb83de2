/*
 * Checks that a spectrum survives files and the clipboard unchanged, and that analyzing a sound
 * file gives what the live analyzer would show. AnalyzeLive and AnalyzeFile are the two ways that
 * are compared: the first feeds samples in one call, the second steps through a written WAV file
 * until nothing is left. At equal sample rates they are compared bin by bin, otherwise by their
 * level around a few frequencies, since the noise itself differs then.
 */
#include "product/analysis_files.h"

#include <filesystem>
#include <fstream>

#include "core/io/clipboard.h"
#include "core/io/path_text.h"
#include "dsp/analysis/spectrum_xml.h"
#include "platform/folders.h"
#include "tests/audio/sound_files.h"
#include "tests/dsp/signals.h"
#include "tests/support/temporary_folder.h"

namespace {

// Each bin gets another value, such as 0.7 / 3 for the first, so swapped or rounded bins show up.
// The 3 also keeps the first bin from dividing by zero.
Spectrum MakeSpectrum(float factor) {
  Spectrum spectrum;
  for (int i = 0; i < SpectrumBins; i++) spectrum[i] = factor / float(i + 3);
  return spectrum;
}

std::string ToText(const ZFile::FileTypes& types) {
  std::string text;
  for (const ZFileType& type : types) text += type.description.ToUTF8() + ":" + type.extensions.Join(" ").ToUTF8();
  return text;
}

TEST(AnalysisFiles, KeepEveryBit) {
  const TemporaryFolder folder;
  // Nothing here makes the folder "new", so saving has to do it.
  const ZString path = folder.GetPath("new/voice.FelquoComparison");
  const Spectrum spectrum = MakeSpectrum(0.7f);
  SaveAnalysisFile(path, spectrum);
  EXPECT_EQ(LoadAnalysisFile(path), spectrum);

  // Loading must not depend on the name of the element, only on its content.
  ZXMLItem item("AnyName");
  Spectrum copy = spectrum;
  SerializeSpectrum(copy, {true, item});
  item.SaveToFile(path);
  EXPECT_EQ(LoadAnalysisFile(path), spectrum);
  // A text that doesn't hold a whole spectrum must throw instead of giving one that is partly
  // filled.
  for (const char* text : {"", "00000000", "no numbers"}) {
    item.text = text;
    item.SaveToFile(path);
    EXPECT_THROW(LoadAnalysisFile(path), ZException) << text;
  }
  EXPECT_THROW(LoadAnalysisFile(folder.GetPath("none")), ZException);

  // Where the system has no place for them, the current folder is none either.
  SetKnownFolder(KnownFolder::UserData, "");
  // The path is made while there is no folder for user data and kept for the checks after the
  // setting is taken back.
  const ZString stray = CombinePaths(GetAnalysisFolder(), "stray.FelquoComparison");
  SetKnownFolder(KnownFolder::UserData, {});
  EXPECT_THROW(SaveAnalysisFile(stray, spectrum), ZException);
  EXPECT_FALSE(std::filesystem::exists(stray.ToUTF8()));
  // Now a valid file lies there, so loading can fail only because of its place. It is outside the
  // temporary folder and has to be removed by hand.
  std::filesystem::copy_file(path.ToUTF8(), stray.ToUTF8());
  EXPECT_THROW(LoadAnalysisFile(stray), ZException);
  std::filesystem::remove(stray.ToUTF8());

  EXPECT_EQ(ToText(GetAnalysisFileTypes()), "Source analysis files:FelquoComparison");
  EXPECT_EQ(ToText(GetAudioFileTypes()), "Audio files:flac mp3 wav");
}

TEST(AnalysisFiles, CompareThroughTheClipboard) {
  ZSpectralAnalyzerAdvanced from, to;
  from.displayAttached = true;
  // Another processor than the first is on, so copying has to look for the one that is shown.
  from.processors[0].enabled = false;
  from.processors[3].enabled = true;
  from.Update();
  const std::vector<float> noise = Noise(20000);
  const float* const channels[] = {noise.data()};
  from.FeedAnalyzerInput(channels, 20000, 1);
  from.Process();
  Spectrum shown;
  from.GetSpectrum(from.GetDisplaySet(), shown, BlockProcessorKind::MaximumInfinite);

  ZClipboard::SetText("no spectrum");
  // This kind isn't on display, so there is nothing to copy, and pasting must leave the comparison
  // off.
  CopyComparison(from, BlockProcessorKind::Average);
  PasteComparison(to);
  EXPECT_FALSE(to.comparisonEnabled);
  CopyComparison(from);
  PasteComparison(to);
  EXPECT_TRUE(to.comparisonEnabled);
  EXPECT_EQ(to.comparison, shown);
  ZClipboard::SetText("no spectrum");
  // A clipboard without a spectrum leaves the earlier comparison as it was.
  PasteComparison(to);
  EXPECT_EQ(to.comparison, shown);
}

/// What the live analyzer makes of the same sound.
Spectrum AnalyzeLive(double rate, const std::vector<float>& samples) {
  ZSpectralAnalyzerAdvanced analyzer;
  BlockProcessorSet set;
  analyzer.sampleRate = rate;
  analyzer.isComparing = true;
  // The set must be registered before Update and the analysis. Its endless average covers the
  // whole sound, as the analysis of a file does.
  analyzer.AddConsumer(set, BlockProcessorKind::AverageInfinite);
  analyzer.Update();
  const float* const channels[] = {samples.data()};
  analyzer.AnalyzeChannels(channels, int(samples.size()), 1, set);
  return GetLongTermSpectrum(analyzer, set);
}

// Runs the analysis to its end and checks its progress on the way: 0 before the first step, above
// 0 after each step that has more to follow, about 1 at the end. The analyzer passed in lends its
// settings, such as the sample rate.
Spectrum AnalyzeFile(const ZString& path, ZSpectralAnalyzerAdvanced& like) {
  AudioFileAnalysis analysis(path, like);
  EXPECT_EQ(analysis.GetProgress(), 0);
  while (analysis.Continue()) EXPECT_GT(analysis.GetProgress(), 0);
  EXPECT_NEAR(analysis.GetProgress(), 1, 0.01);
  return analysis.GetSpectrum();
}

TEST(AudioFileAnalysis, HearsWhatWouldBePlayed) {
  const TemporaryFolder folder;
  const std::vector<float> noise = Noise(300000);
  const ZString path = folder.Write("noise.wav", FloatWav(48000, noise));
  ZSpectralAnalyzerAdvanced analyzer;
  // A frozen display must not stop the analysis of a file.
  analyzer.freeze = true;
  analyzer.sampleRate = 48000;
  analyzer.Update();
  const Spectrum heard = AnalyzeFile(path, analyzer), live = AnalyzeLive(48000, noise);
  // The ratio may be off by 0.0001, which is less than 0.001 dB.
  for (int i = 0; i < SpectrumBins; i++) EXPECT_NEAR(heard[i] / live[i], 1, 1e-4) << i;
}

TEST(AudioFileAnalysis, HearsTheSameAtAnySampleRate) {
  const TemporaryFolder folder;
  // As loud in each hertz at any rate.
  const auto makeNoise = [](double rate) {
    std::vector<float> noise = Noise(int(6 * rate));
    // White noise spreads its power up to half the sample rate, so its amplitude has to grow with
    // the root of the rate: about 0.33 at 44100 and 0.69 at 192000.
    for (float& sample : noise) sample *= float(std::sqrt(rate / 400000));
    return noise;
  };
  const auto levelAt = [](const Spectrum& spectrum, double hertz) {
    // The bins span three decades from 20 Hz. 1000 Hz gives log10(50) / 3 = 0.566 of them, bin 579
    // of 1024. For 18000 Hz it is 1008, so the ten bins above still fit.
    const int middle = int(std::log10(hertz / 20) / 3 * SpectrumBins);
    double power = 0;
    // Averaging the power of 20 bins evens out the noise, whose single bins vary far more than the
    // tolerance.
    for (int i = middle - 10; i < middle + 10; i++) power += spectrum[i] * spectrum[i] / 20;
    return 10 * std::log10(power);
  };
  for (const double projectRate : {44100, 48000, 96000, 192000}) {
    ZSpectralAnalyzerAdvanced analyzer;
    analyzer.sampleRate = projectRate;
    analyzer.Update();
    const Spectrum live = AnalyzeLive(projectRate, makeNoise(projectRate));
    // The file's rate lies below, at or above the project's. All the frequencies compared are
    // below half of even the lowest rate.
    for (const double rate : {44100, 48000, 88200, 192000}) {
      const Spectrum heard = AnalyzeFile(folder.Write("noise.wav", FloatWav(int(rate), makeNoise(rate))), analyzer);
      for (const double hertz : {1000, 10000, 18000})
        EXPECT_NEAR(levelAt(heard, hertz), levelAt(live, hertz), 0.6) << projectRate << " " << rate << " " << hertz;
    }
  }
}

TEST(AudioFileAnalysis, TellsFilesWithoutSound) {
  const TemporaryFolder folder;
  ZSpectralAnalyzerAdvanced analyzer;
  analyzer.Update();
  const auto analyze = [&](const std::string& bytes) {
    return MessageOf([&] { AnalyzeFile(folder.Write("sound.wav", bytes), analyzer); });
  };
  // A very short sound is still one. Only silence, here 100000 zeros, counts as empty.
  EXPECT_EQ(analyze(FloatWav(44100, Noise(100))), "no exception");
  EXPECT_EQ(analyze(FloatWav(44100, std::vector<float>(100000))), "Empty audio file.");
}

TEST(AudioFileAnalysis, PutsTheSpectraOfLowRatesInTheirPlace) {
  // A tone of 5 kHz has its bin, whatever half the sample rate is.
  for (double rate : {22050, 32000, 44100, 192000}) {
    std::vector<float> tone(int(rate) * 2);
    for (size_t i = 0; i < tone.size(); i++) tone[i] = float(std::sin(2 * M_PI * 5000 * double(i) / rate));
    const Spectrum spectrum = AnalyzeLive(rate, tone);
    const auto peak = std::max_element(spectrum.begin(), spectrum.end()) - spectrum.begin();
    // Turns the loudest bin back into the frequency at its centre. 5 kHz belongs in bin 818, and
    // bins there are about 34 Hz wide, so the peak may be off by one bin but not by two.
    EXPECT_NEAR(20 * std::pow(1000, (peak + 0.5) / SpectrumBins), 5000, 60) << rate;
  }
}

}  // namespace

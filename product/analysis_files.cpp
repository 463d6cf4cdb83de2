/*
 * Obtains long-term spectra from audio files, stores them as compressed XML, and exchanges
 * comparison spectra through the clipboard. What an analyzer has measured passes through
 * ToStoredBins first, so that stored spectra share one frequency scale whatever the sample rate.
 * SerializeSpectrum then serves both directions, chosen by the flag beside the item. For an audio
 * file, construct an AudioFileAnalysis, call Continue until it returns false, then GetSpectrum.
 */
#include "product/analysis_files.h"

#include <cmath>

#include "audio/load.h"
#include "audio/resample.h"
#include "core/base/exception.h"
#include "core/base/rounding.h"
#include "core/io/clipboard.h"
#include "core/io/path_text.h"
#include "dsp/analysis/spectrum_xml.h"
#include "dsp/math/vector_ops.h"
#include "platform/clock.h"

namespace {

constexpr int PieceSize = 2048;
// Continue starts no further piece after this time, but finishes the one it is at.
constexpr uint32_t TurnLength = 20;  // ms

ZFile::FileTypes MakeTypes(const char* description, const ZString& extensions) {
  ZFileType type{Translate(description), {}};
  extensions.Split(u';', type.extensions);
  type.extensions.Sort();
  return {type};
}

/// A name alone comes from a system without a folder for analyses. No file is called what stands in its place.
ZString InFolder(const ZString& path) {
  return IsAbsolutePath(path) ? path : ZString();
}

uint32_t GetSpectrumFormat() {
  return RegisterClipboardType("ZAnalyzerResults");
}

/// Stored spectra reach from 20 Hz to 20 kHz, but an analyzer's bins end at half its sample rate when that is lower.
/// `rest` is the magnitude of the frequencies above that.
Spectrum ToStoredBins(const ZSpectralAnalyzer& analyzer, const Spectrum& measured, float rest) {
  const double highest = analyzer.GetHighestFrequency();
  Spectrum spectrum;
  int from = 0;
  for (int i = 0; i < SpectrumBins; i++) {
    // The stored bins are spaced logarithmically; the middle of the scale is 20 * sqrt(1000),
    // about 632 Hz. As the frequencies only rise, `from` never has to go back. The excess over one
    // half lets the comparison below hold despite rounding if an analyzer's bin lies exactly in
    // the middle.
    const double frequency = 20 * std::pow(1000, (i + 0.5001) / SpectrumBins);
    while (from + 1 < SpectrumBins && analyzer.GetFrequency(from + 1) <= frequency) from++;
    spectrum[i] = frequency <= highest ? measured[from] : rest;
  }
  return spectrum;
}

}  // namespace

Spectrum GetLongTermSpectrum(ZSpectralAnalyzer& analyzer, BlockProcessorSet& set) {
  Spectrum heard;
  analyzer.GetSpectrum(set, heard, BlockProcessorKind::AverageInfinite);
  // Above the analyzer's range, its last bin is continued instead of a sudden drop to zero.
  return ToStoredBins(analyzer, heard, heard.back());
}

bool HasSound(const Spectrum& spectrum) {
  constexpr float Inaudible = 1e-6f;  // filters ring for a while after a sound
  return vec::maxAbs(spectrum.data(), SpectrumBins) > Inaudible;
}

ZFile::FileTypes GetAnalysisFileTypes() {
  return MakeTypes("Source analysis files", "FelquoComparison");
}

ZFile::FileTypes GetAudioFileTypes() {
  return MakeTypes("Audio files", CommonAudioFileExtensions);
}

ZString GetAnalysisFolder() {
  try {
    return CombinePaths(ZFile::GetSpecialPath(ZFile::SpecialPath::UserData), "Tarnwell Felquist/Comparisons");
  } catch (const ZException&) {
    // An empty path tells the caller that there is no such folder; it is not treated as an error.
    return {};
  }
}

void SaveAnalysisFile(const ZString& path, const Spectrum& spectrum) {
  ZXMLItem item("FelquistSourceAnalysis");
  // SerializeSpectrum also reads, so it needs a spectrum that it may change.
  Spectrum copy = spectrum;
  SerializeSpectrum(copy, {true, item});
  ZFile::CreatePath(GetPathDirectory(NormalizePath(InFolder(path))));
  item.SaveCompressedToFile(InFolder(path));
}

Spectrum LoadAnalysisFile(const ZString& path) {
  ZXMLItem item;
  item.LoadFromFile(InFolder(path));
  Spectrum spectrum;
  if (!SerializeSpectrum(spectrum, {false, item}))
    throw ZException(Translate("Could not read required data from stream."), ZErrorCode::StreamData);
  return spectrum;
}

void CopyComparison(ZSpectralAnalyzerAdvanced& analyzer, BlockProcessorKind kind) {
  if (!analyzer.processors[int(kind)].enabled) return;
  Spectrum spectrum;
  analyzer.GetSpectrum(analyzer.GetDisplaySet(), spectrum, kind, analyzer.GetDeharmonize());
  // Unlike in GetLongTermSpectrum, frequencies that the analyzer can't reach count as silent here.
  spectrum = ToStoredBins(analyzer, spectrum, 0);
  ZXMLItem item("ZAnalyzerSpectrum");
  SerializeSpectrum(spectrum, {true, item});
  item.CopyToClipboard(GetSpectrumFormat());
}

void CopyComparison(ZSpectralAnalyzerAdvanced& analyzer) {
  // The first enabled kind wins. If none is enabled, the clipboard keeps what it had.
  for (int i = 0; i < BlockProcessorKinds; i++)
    if (analyzer.processors[i].enabled) return CopyComparison(analyzer, BlockProcessorKind(i));
}

void PasteComparison(ZSpectralAnalyzerAdvanced& analyzer) {
  // Read into a local first: a clipboard with other or incomplete contents leaves the present
  // comparison as it was.
  Spectrum spectrum;
  try {
    ZXMLItem item;
    item.PasteFromClipboard(GetSpectrumFormat());
    if (!SerializeSpectrum(spectrum, {false, item})) return;
  } catch (const ZException&) {
    return;
  }
  {
    ZSynchronizerGuard hold(analyzer.GetLock());
    analyzer.comparison = spectrum;
  }
  analyzer.comparisonEnabled = true;
  analyzer.Update();
}

AudioFileAnalysis::AudioFileAnalysis(const ZString& path, const ZSpectralAnalyzerAdvanced& like)
    : reader(OpenAudioFile(path)) {
  // A conversion takes highs off, so only files that don't reach 20 kHz are converted.
  if (reader->GetFormat().sampleRate < 40000) reader = ResampleReader(std::move(reader), RoundHalfUp(like.sampleRate));
  // Asked again, since a converted reader has another rate than the file: one of 22050 Hz now has
  // that of `like`, one of 44100 Hz keeps its own.
  analyzer.sampleRate = reader->GetFormat().sampleRate;
  analyzer.channelMode = like.channelMode;
  analyzer.enabled = false;  // nobody looks at it
  analyzer.isComparing = true;
  analyzer.AddConsumer(heard, BlockProcessorKind::AverageInfinite);
  analyzer.Update();
}

AudioFileAnalysis::~AudioFileAnalysis() = default;

bool AudioFileAnalysis::Continue() {
  float samples[ZAudioFormat::MaxChannels][PieceSize];
  float* channels[ZAudioFormat::MaxChannels];
  for (int c = 0; c < ZAudioFormat::MaxChannels; c++) channels[c] = samples[c];
  for (const uint32_t start = GetMilliseconds(); GetMilliseconds() - start < TurnLength;) {
    const int count = reader->Read(channels, PieceSize);
    analyzer.AnalyzeChannels(channels, count, reader->GetFormat().channelCount, heard);
    position += count;
    // A short piece means the end of the file; it has been analyzed and counted by now.
    if (count < PieceSize) return false;
  }
  return true;
}

double AudioFileAnalysis::GetProgress() const {
  const int64_t length = reader->GetFormat().length;
  // Without a known length the progress stays at 0. The limit holds it at 1 if more is read than
  // the format announced.
  return length > 0 ? std::min(double(position) / double(length), 1.0) : 0;
}

Spectrum AudioFileAnalysis::GetSpectrum() {
  // Silence is added in at most 32 pieces (65536 / 2048) and only until sound shows, so a file
  // that is audible at once gets none. If nothing shows even then, the file counts as empty.
  Spectrum spectrum = GetLongTermSpectrum(analyzer, heard);
  // A sound that is shorter than a block is followed by silence.
  for (int missing = 1 << 16; missing > 0 && !HasSound(spectrum); missing -= PieceSize) {
    const float* const silence = nullptr;
    analyzer.AnalyzeChannels(&silence, PieceSize, 1, heard);
    spectrum = GetLongTermSpectrum(analyzer, heard);
  }
  if (!HasSound(spectrum)) throw ZException(Translate("Empty audio file."));
  return spectrum;
}

#pragma once

#include <memory>

#include "core/io/file_system.h"
#include "dsp/analysis/advanced_analyzer.h"

class ZAudioReader;

/// The infinite average of a set, from 20 Hz to 20 kHz. Bins above Nyquist repeat the last value.
Spectrum GetLongTermSpectrum(ZSpectralAnalyzer& analyzer, BlockProcessorSet& set);
/// False for the spectrum of silence, and for one that nothing went into.
bool HasSound(const Spectrum& spectrum);

// Saved spectra, in files and on the clipboard.

/// What the dialogs for analysis files offer, and the folder in which they begin. It need not exist; empty when the
/// system has no place for user data.
ZFile::FileTypes GetAnalysisFileTypes();
ZString GetAnalysisFolder();
/// Creates the folder when it is missing. Throws when the file can't be written, or the path is not absolute.
void SaveAnalysisFile(const ZString& path, const Spectrum& spectrum);
/// Throws when the file can't be read or holds no spectrum.
Spectrum LoadAnalysisFile(const ZString& path);

/// Copies the displayed spectrum of a kind, from 20 Hz to 20 kHz; nothing when that is switched off.
void CopyComparison(ZSpectralAnalyzerAdvanced& analyzer, BlockProcessorKind kind);
/// The same for the first kind that is switched on.
void CopyComparison(ZSpectralAnalyzerAdvanced& analyzer);
/// Shows a copied spectrum for comparison. Nothing changes when there is none. Not on the audio thread.
void PasteComparison(ZSpectralAnalyzerAdvanced& analyzer);

/// What the dialog for analysing a sound file offers.
ZFile::FileTypes GetAudioFileTypes();

/// Analyses a whole audio file as if it had been played. The file is streamed, so memory use is constant.
///
///     AudioFileAnalysis analysis(path, analyzer);
///     while (analysis.Continue()) Show(analysis.GetProgress());
///     Use(analysis.GetSpectrum());
class AudioFileAnalysis {
 public:
  /// Listens to the same channels as an analyzer, which goes on undisturbed. Throws what is wrong with the file.
  AudioFileAnalysis(const ZString& path, const ZSpectralAnalyzerAdvanced& like);
  ~AudioFileAnalysis();

  /// Works for some hundredths of a second; false when nothing is left to do. Throws when the file is damaged.
  bool Continue();
  /// From 0 to 1.
  double GetProgress() const;
  /// Throws "Empty audio file." for one without any sound.
  Spectrum GetSpectrum();

 private:
  std::unique_ptr<ZAudioReader> reader;
  ZSpectralAnalyzerAdvanced analyzer;
  BlockProcessorSet heard;
  int64_t position = 0;
};

/*
 * Turns band settings into one flat list of biquads and runs audio through it. UpdateFilters
 * empties the list and refills it through DesignBand and AddSection; Process and GetResponse only
 * read it, up to sectionCount. Each channel brings its own filter states, while the designed
 * filters are shared.
 */
#include "plugin/equalizer/six_band.h"

#include <algorithm>
#include <cmath>

#include "dsp/filters/biquad_design.h"
#include "plugin/equalizer/harmonics.h"

using namespace ZAudioFilters;

void ZEqualizerProcessor::AddSection(FilterType type, double gain, double frequency, double Q) {
  if (sectionCount < MaximumSections) sections[sectionCount++] = DesignBandFilter(type, gain, frequency, sampleRate, Q);
}

void ZEqualizerProcessor::DesignBand(const BandPoint& band, bool solo) {
  FilterType type = static_cast<FilterType>(std::clamp(band.Type.Get(), 0, types.Count() - 1));
  double Q = QFromWidth(band.Q), frequency = std::pow(10, band.Frequency), gain = gainScale * band.Gain;
  int repetitions = band.Order + 1;  // of the types without gain: a steeper slope
  if (solo && (HasGain(type) || type == FilterType::Notch)) {
    // Soloing plays only what the band adds. At 0 dB the filter is designed with a factor of 1 + 1
    // = 2, about 6.02 dB, and taking away the direct signal leaves a factor of 1.
    AddSection(type, std::abs(20 * std::log10(1 + std::pow(10, gain / 20))), frequency, Q);
    SubtractDirectSignal(sections[sectionCount - 1].taps);
  } else if (HasGain(type)) {
    // The series keeps a reference to these settings, so they need a name and must outlive it. At
    // 12 semitones, not linear, with a depth of 0.5, a band of 8 dB at 500 Hz gets copies of 4 dB
    // at 1000 Hz and 2 dB at 2000 Hz.
    const HarmonicSettings harmonics(band);
    HarmonicSeries series(harmonics, frequency, band.Q, gain, 0);
    do {
      if (series.IsOn()) AddSection(type, series.gain, series.frequency, series.Q);
    } while (series.Next(sampleRate / 2));
  } else {
    // Here the harmonic switches turn single repetitions on: an order of 2 gives three sections,
    // the second and third depending on switches 0 and 1. A solo uses all of them.
    for (int i = 0; i < repetitions; i++)
      if (solo || i == 0 || band.Harmonics[i - 1]) AddSection(type, 0, frequency, Q);
  }
}

void ZEqualizerProcessor::UpdateFilters() {
  ZSynchronizerGuard hold(lock);
  sectionCount = highPass.count = lowPass.count = 0;
  if (const auto hertz = GetHighPass()) DesignHighPass(highPass, *hertz, sampleRate, HighPassType(highPassType.Get()));
  if (const auto hertz = GetLowPass()) DesignLowPass(lowPass, *hertz, sampleRate, LowPassType(lowPassType.Get()));
  int solo = GetSoloBand();
  // Listening replaces all bands by one band-pass.
  if (listening) {
    AddSection(FilterType::BandPass, 0, listenFrequency, QFromWidth(listenWidth));
  } else if (gainScale > 1e-20) {
    auto bands = GetBands();
    for (int i = 0; i < static_cast<int>(bands.size()); i++)
      if (bands[i].Enabled && (solo < 0 || solo == i)) DesignBand(bands[i], solo == i);
  }
  filtersChanged = true;
}

void ZEqualizerProcessor::GetResponse(int, std::vector<Filter>& response) const {
  response.assign(sections.begin(), sections.begin() + sectionCount);
  for (const PassFilterBank* bank : {&highPass, &lowPass})
    response.insert(response.end(), bank->Sections().begin(), bank->Sections().end());
}

void ZEqualizerProcessor::Process(ChannelState& state, const float* source, float* destination, int frames) const {
  std::span<const Filter> active = bandsOn ? GetSections() : std::span<const Filter>();
  // This step brings the signal to the destination, where the pass filters then work in place, so
  // it has to come first.
  RunBiquadCascade(active, state.bands, source, destination, frames);
  RunBiquadCascade(highPass.Sections(), state.highPass, destination, destination, frames);
  RunBiquadCascade(lowPass.Sections(), state.lowPass, destination, destination, frames);
}

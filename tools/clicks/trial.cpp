/*
 * Loads random settings into the plug-in, plays a sine through it, moves one parameter and
 * compares the loudness with that of the same sound at rest. Jump and Swing both go through Begin,
 * ChooseTone, PlaySteadily, Play and Compare. Begin has to come first, as it restarts the random
 * numbers and fills in the band's frequency and the description, which the later steps use or
 * extend. The draws form one sequence, so an added or reordered draw changes what the seeds stand
 * for. Each Play overwrites `sound` and carries on the phase of the tone and the memory of the
 * meter.
 */
#include "tools/clicks/trial.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/base/exception.h"
#include "plugin/equalizer/band_types.h"

namespace {

constexpr double Rate = 48000, Amplitude = 0.25;
constexpr int LargestBlock = 2048;
constexpr double Lowest = 20, Highest = 20000;  // Hz
// Bands count from 0 here and from 1 in the names below, so 3 is band 4. First becomes 7 + 11 * 3
// = 40 and Frequency 41.
constexpr int MovedBand = 3, ModulatorSwitch = 84;

// Hosts' projects depend on these numbers, so they never change.
constexpr int First = 7 + 11 * MovedBand;
constexpr int Frequency = First + 1, HighPass = 5, LowPass = 6;
// The name is used only to aim a modulator in Swing, so an entry with an empty name has to have
// `swings` off.
constexpr MovedParameter parameters[] = {
    {"gain", First + 2, "Equalizer band 4 - Gain 4", true},
    {"Q", First + 3, "Equalizer band 4 - Q 4"},
    {"frequency", Frequency, "Equalizer band 4 - Frequency 4"},
    {"harmonics", First + 5, "Equalizer band 4 - Harmonics 4"},
    {"semitones", First + 6, "Equalizer band 4 - Harmonics semitones 4", false, false, true},
    {"type", First + 4, "", false, false, false, false},
    {"on, off", First, "", false, false, false, false},
    {"dynamics", First + 7, "Equalizer band 4 - Dynamics 4", true},
    {"threshold", First + 10, "Equalizer band 4 - Threshold 4", true, true},
    {"attack", First + 8, "", true, true, false, false},
    {"release", First + 9, "", true, true, false, false},
    {"dry/wet", 0, "Dry/wet", true},
    {"input gain", 1, "Input gain"},
    {"output gain", 2, "Output gain"},
    {"saturation", 3, "Soft saturation"},
    {"high-pass", HighPass, "High-pass"},
    {"low-pass", LowPass, "Low-pass"},
};

double ToDecibels(double ratio) {
  // The floor of 1e-8 gives -160 dB. It also catches zero and the negative ratios that Compare
  // passes when the movement has less treble than the steady sound, for which the logarithm has no
  // finite value.
  return 20 * std::log10(std::max(ratio, 1e-8));
}

/// Spread evenly over the octaves.
double DrawFrequency(Chance& chance, double from, double to) {
  // Equal steps of the drawn value multiply the frequency equally: 0.5 between 20 and 20000 Hz
  // gives 632 Hz, not 10010.
  return from * std::pow(to / from, chance.Value());
}

double FrequencyOf(double value) {
  return Lowest * std::pow(Highest / Lowest, value);
}

template <class... Values>
std::string Format(const char* format, Values... values) {
  // Anything beyond 299 characters is cut off silently, so a longer text has to be joined from
  // several calls.
  char text[300];
  std::snprintf(text, sizeof text, format, values...);
  return text;
}

/// A cycle from place 0 to 1, between 0 and 1.
double GetWave(int shape, double place) {
  // Only the fraction counts, so callers can pass a time that runs on: 2.25 becomes 0.25.
  place -= std::floor(place);
  if (shape == 0) return 0.5 + 0.5 * std::sin(2 * std::numbers::pi * place);
  // Shape 1 climbs from 0 to 1 and drops back. Any other is 1 in the first half of the cycle and 0
  // in the second.
  return shape == 1 ? place : place < 0.5;
}

}  // namespace

std::span<const MovedParameter> GetMovedParameters() {
  return parameters;
}

std::vector<std::string> GetBandTypes(bool withGain) {
  std::vector<std::string> types;
  for (int type = 0; type < DynamicBandTypes.Count(); type++)
    if (!withGain || DynamicBandTypes.GetInfo(type).hasGain)
      types.push_back(DynamicBandTypes.names.GetName(type).ToUTF8());
  return types;
}

TrialRunner::TrialRunner(const std::string& path) : plugin(ZLoadedPlugin::Open(path)), meter(Rate) {}

std::string TrialRunner::MakeBand(const MovedParameter& parameter) {
  bandFrequency = DrawFrequency(chance, Lowest, Highest);
  // From -24 to 24: a drawn 0.25 gives -12.
  const auto drawGain = [&] { return 48 * chance.Value() - 24; };
  const int order = chance.Draw(10);
  const std::vector<std::string> types = GetBandTypes(parameter.needsGain);
  // Drawn even if `type` is set, so a fixed type leaves the later draws of a seed as they are.
  const std::string& drawnType = chance.Of(types);
  const double width = chance.Value(), gain = drawGain();
  // The state holds the logarithm of the frequency, so 1000 Hz is written as 3.
  std::string band = Format(R"(<point x="%g" y="%g" q="%g" type="%s" Order="%d")", std::log10(bandFrequency), gain,
                            width, (type.empty() ? drawnType : type).c_str(), order);
  // The coin is tossed only if the parameter doesn't need dynamics. With the same seed, parameters
  // that differ in this need therefore get different draws from here on. The factors Draw(2) make
  // attack and release zero in half of the cases.
  if (parameter.needsDynamics || chance.OneIn(2))
    band +=
        Format(R"( Dynamics.Depth="%g" Dynamics.Threshold="%g" Dynamics.Attack="%g" Dynamics.Release="%g")", drawGain(),
               0.3 * chance.Value(), 0.03 * chance.Value() * chance.Draw(2), 0.1 * chance.Value() * chance.Draw(2));
  if (hasLoudCopies)
    band +=
        Format(R"( Harmonics.Depth="%g" Harmonics.Semitones="%d")", 0.8 + 0.2 * chance.Value(), 1 + chance.Draw(12));
  else if (parameter.needsHarmonics || chance.OneIn(8))
    band += Format(R"( Harmonics.Depth="%g" Harmonics.Semitones="%d")", 2 * chance.Value() - 1, 1 + chance.Draw(48));
  return band + "/>";
}

void TrialRunner::Begin(const MovedParameter& parameter, unsigned seed, const std::string& modulators) {
  chance = Chance(seed);
  // In company, dynamic bands run in SIMD lanes. The others hardly change the sound.
  const bool hasCompany = chance.OneIn(3);
  std::string bands;
  for (int band = 0; band < 7; band++)
    if (band == MovedBand)
      bands += MakeBand(parameter);
    else if (hasCompany)
      bands += Format(R"(<point x="%g" Dynamics.Depth="%g"/>)", std::log10(DrawFrequency(chance, Lowest, Highest)),
                      6 * chance.Value() - 3);
    else
      bands += R"(<point enabled="0"/>)";
  description = bands;
  const std::string state =
      R"(<settings MaxLFOBlockSize="32"><Graph>)" + bands + "</Graph><LFOs>" + modulators + "</LFOs></settings>";
  if (!plugin->LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}))
    throw ZException("The plug-in refuses its settings.");
  plugin->Automate(parameter.index, chance.Value());
  // The song position, the phase and the meter's filter start over, so these carry nothing from
  // the runner's previous trial into this one.
  plugin->transport.quarters = 0;
  tonePhase = 0;
  meter = ClickMeter(Rate);
}

void TrialRunner::ChooseTone(double lowest, double highest) {
  // Clicks are measured above 2 kHz and so need a tone far below, 60 to 150 Hz. The other half of
  // the trials put the tone near the band, where only the rise counts. A band resting at 1000 Hz
  // gets a tone between 833 and 1200 Hz.
  isToneLow = chance.OneIn(2);
  toneFrequency = isToneLow ? DrawFrequency(chance, 60, 150)
                            : std::clamp(DrawFrequency(chance, lowest / 1.2, highest * 1.2), Lowest, 18000.0);
  description += Format(" tone of %.1f Hz", toneFrequency);
}

template <class Function>
ClickMeter::Level TrialRunner::Play(double seconds, int block, const Function& beforeBlock) {
  // Feeds the tone to the first two inputs, so the plug-in must have at least two, and silence to
  // the rest.
  const int frames = static_cast<int>(seconds * Rate), channels = plugin->GetInputChannels();
  std::vector<float> tone(frames), silence(block), right(frames);
  sound.resize(frames);
  const double step = 2 * std::numbers::pi * toneFrequency / Rate;
  for (float& sample : tone) sample = static_cast<float>(Amplitude * std::sin(tonePhase += step));
  // The phase goes on in the next Play, as a break in the sine would itself be a click. Keeping it
  // within one turn preserves its precision.
  tonePhase = std::fmod(tonePhase, 2 * std::numbers::pi);
  for (int at = 0; at < frames; at += block) {
    beforeBlock(at / Rate);
    std::vector<const float*> inputs(channels, silence.data());
    inputs[0] = inputs[1] = tone.data() + at;
    float* const outputs[] = {sound.data() + at, right.data() + at};
    // The last block may be shorter: 9600 frames in blocks of 2048 end with one of 1408.
    plugin->Process(inputs.data(), outputs, std::min(block, frames - at));
  }
  // Only the left output is measured and kept.
  return meter.Measure(sound.data(), frames);
}

ClickMeter::Level TrialRunner::PlaySteadily() {
  constexpr double SettlingSeconds = 0.4;  // twice is enough for all but the lowest narrow bands
  constexpr double LongestSettling = 8;
  constexpr double SteadySeconds = 0.05;  // three waves of the lowest tone
  // Many copies can make a band so loud that the plug-in begins anew all the time.
  constexpr float Overload = 1e8f;
  plugin->Prepare(Rate, LargestBlock);  // what a movement has left does not ring on
  Level settling = Play(SettlingSeconds, LargestBlock, [](double) {}), before;
  // In many copies, what the beginning of the tone leaves can grow for seconds.
  double seconds = SettlingSeconds;
  // Goes on while the peak grows by more than a fifth. After 0.5, a peak of 0.7 means another
  // round and 0.55 ends it. Peaks up to 1.2 * 0.25 = 0.3 always end it, so quiet sounds don't
  // prolong the wait.
  do {
    before = settling;
    settling = Play(SettlingSeconds, LargestBlock, [](double) {});
    seconds += SettlingSeconds;
  } while (seconds < LongestSettling && settling.peak > 1.2 * std::max<double>(before.peak, Amplitude));
  Level steady = Play(SteadySeconds, LargestBlock, [](double) {});
  // What is even louder comes out as silence.
  if (settling.peak > Overload || steady.peak == 0) steady.peak = std::max(settling.peak, Overload);
  return steady;
}

TrialRunner::Result TrialRunner::Compare(const Level& moving, const Level& steady) const {
  // Some filters leave nothing of the tone, and then any click would be endlessly loud.
  constexpr double Softest = Amplitude / 1000;
  // A band with many copies can multiply the tone by millions, and then the plug-in's own limit is heard.
  constexpr double Loudest = Amplitude * 1000;
  // The limit is 250. The 1e8 or more that PlaySteadily reports for overload or silence is above
  // it as well, so such trials drop out of the statistics.
  if (steady.peak > Loudest) return {NAN, NAN};
  // Treble that the steady sound has anyway is subtracted. With 0.003 while moving, 0.0005 at rest
  // and a steady peak of 0.25, the click is 0.0025 / 0.25 = 0.01, or -40 dB. The rise is measured
  // against at least the input's amplitude, so a band that merely becomes less quiet doesn't count
  // as rising.
  return {isToneLow ? ToDecibels((moving.treble - steady.treble) / std::max<double>(steady.peak, Softest)) : NAN,
          ToDecibels(moving.peak / std::max<double>(steady.peak, Amplitude))};
}

TrialRunner::Result TrialRunner::Jump(const MovedParameter& parameter, unsigned seed) {
  Begin(parameter, seed);
  // A switch knows only 0 and 1; the others take any step between.
  const double next = parameter.label == std::string_view("on, off") ? chance.Draw(2) : chance.Value();
  const double nextFrequency = parameter.index == Frequency ? FrequencyOf(next) : bandFrequency;
  const auto [lowest, highest] = std::minmax(bandFrequency, nextFrequency);
  ChooseTone(lowest, highest);
  // Must not exceed LargestBlock, the size that Prepare announces.
  const int block = static_cast<int>(DrawFrequency(chance, 16, LargestBlock));
  description += Format(", %s to %.3f, blocks of %d", parameter.label, next, block);

  Level steady = PlaySteadily();
  bool jumps = true;
  const Level moving = Play(0.2, block, [&](double) {
    // True only before the first block, so the value is set once, while the plug-in is still
    // settled at the old one.
    if (std::exchange(jumps, false)) plugin->Automate(parameter.index, next);
  });
  // PlaySteadily writes to `sound` too, so the movement is set aside and put back afterwards.
  std::vector<float> movement = sound;
  // Takes the louder of the levels before and after. If a jump takes the peak from 0.25 to 0.5 and
  // nothing overshoots, the rise is 0 dB.
  steady.Add(PlaySteadily());
  sound = std::move(movement);
  return Compare(moving, steady);
}

TrialRunner::Result TrialRunner::Swing(const MovedParameter& parameter, unsigned seed) {
  // The wave has to be known before Begin, which takes the modulator as text and restarts
  // `chance`. With a generator of its own, it leaves the draws for the band the same as in Jump.
  Chance wave(~seed);
  double rate = DrawFrequency(wave, 0.1, 500), from = wave.Value(), to = wave.Value();
  const bool sweeps = parameter.index == Frequency;
  if (sweeps && wave.OneIn(2)) {
    // A resonance is pumped by swings of up to two octaves that are about as fast as itself.
    from = 0.4 * from;
    // A fifth of the range is 0.2 * log2(1000), about two octaves. The limit of 0.5 is 632 Hz.
    to = std::min(from + 0.2 * to, 0.5);
    rate = std::min(FrequencyOf((from + to) / 2) * DrawFrequency(wave, 0.5, 4), 500.0);
  }
  const bool isModulated = wave.OneIn(2);
  const int shape = isModulated ? 0 : wave.Draw(3);
  const bool isFast = rate > 5;  // a cycle is a quarter note, or a 128th one
  const std::string target =
      Format(R"(<Parameter ParameterName="%s" Value="%g" MaxValue="%g" FullRange="4"/>)", parameter.name, from, to);
  Begin(parameter, seed, "<LFO0>" + Format(R"(<Sync Enabled="1" Length="%d"/>)", isFast ? 7 : 2) + target + "</LFO0>");
  // Makes the synced cycle last 1 / rate seconds. Two a second as quarter notes need a tempo of
  // 120, and 80 a second as 128th notes need 60 * 80 / 32 = 150.
  plugin->transport.tempo = 60 * rate / (isFast ? 32 : 1);
  const auto [lowest, highest] = std::minmax(from, to);
  if (sweeps)
    ChooseTone(FrequencyOf(lowest), FrequencyOf(highest));
  else
    ChooseTone(bandFrequency, bandFrequency);
  description += Format(", %s from %.3f to %.3f, %.2f times a second, %s", parameter.label, from, to, rate,
                        isModulated ? "modulated" : std::array{"sine", "saw", "steps"}[shape]);

  // A narrow band may be at the tone for a moment only.
  std::vector<double> places;
  for (int i = 0; i <= 8; i++) places.push_back(std::lerp(from, to, i / 8.0));
  // The inverse of FrequencyOf: 632 Hz gives 0.5.
  const double toneValue = std::log(toneFrequency / Lowest) / std::log(Highest / Lowest);
  if (sweeps && lowest < toneValue && toneValue < highest) places.push_back(toneValue);
  Level steady;
  // The steady level becomes the loudest of all places, so only what exceeds every resting
  // position counts against the movement.
  for (const double place : places) {
    plugin->Automate(parameter.index, place);
    steady.Add(PlaySteadily());
  }

  // Has to follow the steady levels, which are taken with the value standing still.
  if (isModulated) plugin->Automate(ModulatorSwitch, 1);
  // The steps of the host are short enough to follow the wave.
  const int block = static_cast<int>(std::clamp(Rate / rate / 8, 16.0, DrawFrequency(wave, 16, LargestBlock)));
  const Level moving = Play(1.5, block, [&](double time) {
    if (!isModulated) plugin->Automate(parameter.index, std::lerp(from, to, GetWave(shape, rate * time)));
  });
  Result result = Compare(moving, steady);
  constexpr double Fastest = 20;  // faster swings change the timbre
  if (rate > Fastest) result.click = NAN;
  return result;
}

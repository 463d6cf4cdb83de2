// The response of every band, measured through the built plug-in, against filters that are written here a second time:
// as analog ones, bent to the sample rate.

#include <complex>

#include "tests/built/built_plugin.h"

namespace {

using Complex = std::complex<double>;
constexpr double Tolerance = 0.02, Quietest = -80;  // dB

// Check computes `width` from Q and overwrites what is given here. `order` counts from 0: the pass
// filters get order + 1 sections.
struct Band {
  std::string type;
  double frequency = 1000, gain = 0, Q = 0.7071, width = 0;
  int order = 5;
};

// The response at one single frequency. Sections multiply into `response`, so an object serves for
// one Compute only, and the band must outlive it.
struct Reference {
  const Band& band;
  double rate;
  double at;  // Hz
  Complex response = 1;

  void Section(const std::string& type, double gain, double frequency, double Q) {
    // The tangent is the bilinear transform's bending of frequencies. The limit of 0.499 keeps it
    // finite for a band at or above half the rate, such as 14000 Hz at 22050.
    const auto bend = [&](double f) { return std::tan(M_PI * std::min(f / rate, 0.499)); };
    const Complex s(0, bend(at) / bend(frequency));
    // A is the square root of the linear gain. At its centre, where s is i, the peak comes to (A /
    // Q) / (1 / (A * Q)) = A * A, which is the full gain.
    const double A = std::pow(10, gain / 40), r = std::sqrt(A) / Q;
    if (type == "Peak") response *= (s * s + s * A / Q + 1.0) / (s * s + s / (A * Q) + 1.0);
    if (type == "LowShelf") response *= A * (s * s + r * s + A) / (A * s * s + r * s + 1.0);
    if (type == "HighShelf") response *= A * (A * s * s + r * s + 1.0) / (s * s + r * s + A);
    const Complex pole = s * s + s / Q + 1.0;
    if (type == "LowPass") response /= pole;
    if (type == "HighPass") response *= s * s / pole;
    if (type == "BandPass") response *= s / Q / pole;
    if (type == "Notch") response *= (s * s + 1.0) / pole;
    if (type == "AllPass") response *= (s * s - s / Q + 1.0) / pole;
  }
  // Splits the gain evenly over the sections and gives each the Q of a Butterworth pole pair:
  // 0.707 for one section, 1.307 and 0.541 for two. `resonance` scales only the first, the
  // sharpest.
  void Butterworth(const std::string& type, double gain, double frequency, int sections, double resonance = 1) {
    for (int k = 0; k < sections; k++)
      Section(type, gain / sections, frequency,
              (k == 0 ? resonance : 1) / (2 * std::sin((2 * k + 1) * M_PI / (4 * sections))));
  }
  // An order between two whole ones shares the gain in dB: 2.5 is half the gain through two
  // sections and half through three. The small tolerance lets an order that rounding left just
  // below a whole number count as that number.
  void Steep(const std::string& type, double gain, double frequency, double order) {
    const int whole = std::floor(order + 1e-5);
    const double rest = std::max(0.0, order - whole);
    // Below order 1 a single section remains and only its Q moves, from 0.38 towards 0.707.
    if (whole == 0) return Section(type, gain, frequency, 0.38 + rest * (std::sqrt(0.5) - 0.38));
    Butterworth(type, gain * (1 - rest), frequency, whole);
    if (rest > 1e-5) Butterworth(type, gain * rest, frequency, whole + 1);
  }
  // A shelf up at the lower edge and an equal one down at the upper edge leave the gain between
  // them. Width 0 puts the edges a factor of 1.1 from the centre, width 1 a factor of 8.1; the
  // upper one stays below half the rate.
  void Plateau(double order) {
    const double ratio = std::pow(8, band.width) + 0.1;
    Steep("HighShelf", band.gain, band.frequency / ratio, order);
    Steep("HighShelf", -band.gain, std::min(band.frequency * ratio, rate / 2 - 1), order);
  }
  /// Shelves an octave apart. Where the spectrum ends too soon for their sum, `end` is where they reach the gain.
  void Slope(const std::string& type, double from, double to, double octaves, double end = 0) {
    double gain = band.gain / octaves;
    if (end > 0) {
      // The trial measures what the plain shelves reach at `end`, and the gain is scaled by wanted
      // over reached. It passes no `end` itself, so this goes one level deep. A band gain of 0
      // would divide 0 by 0.
      Reference trial{band, rate, end};
      trial.Slope(type, from, to, octaves);
      gain *= band.gain / (20 * std::log10(std::abs(trial.response)));
    }
    for (double f = from; f < to; f *= 2) Section(type, gain, f, std::sqrt(0.5));
  }

  // Turns the band's type into sections. A low slope at 1000 Hz starts at 1000 / 2^7 = 7.8 Hz and
  // has eight shelves, the last at 1000 Hz itself, which the factor 1.001 keeps inside the loop.
  // Each has 12 / 6.14 = 1.95 dB of a 12 dB band. A high slope without an octave of room above it
  // is a single shelf.
  Complex Compute() {
    const double order = 10 * (1 - band.width) * (1 - band.width);
    const std::string& type = band.type;
    if (type == "BandShelfHO")
      Plateau(10 * std::pow(1 - 0.7 * std::sqrt(band.width), 2));
    else if (type == "BandShelfOrderHO")
      Plateau(band.order);
    else if (type == "LowShelfHO" || type == "HighShelfHO")
      Steep(type.substr(0, type.size() - 2), band.gain, band.frequency, order);
    else if (type == "LowPass" || type == "HighPass" || type == "AllPass")
      Butterworth(type, 0, band.frequency, band.order + 1, band.Q * std::sqrt(2));
    else if (type == "LowSlope")
      Slope("LowShelf", band.frequency / std::exp2(std::ceil(std::log2(band.frequency / 10))),
            std::min(band.frequency * 1.001, rate / 2), std::log2(band.frequency / 20) + 0.5,
            band.frequency < 40 ? 20 : 0);
    else if (type == "HighSlope" && band.frequency * 2 < std::min(rate / 2, 44000.0))
      Slope("HighShelf", band.frequency, std::min(rate / 2, 44000.0), std::log2(20000 / band.frequency) + 0.5,
            band.frequency > 10000 ? 20000 : 0);
    else if (type == "HighSlope")
      Section("HighShelf", band.gain, band.frequency, std::sqrt(0.5));
    else
      Section(type, band.gain, band.frequency, band.Q);
    return response;
  }
};

// With dynamics the point itself stays at 0 dB, so that the gain can come from nothing but
// Dynamics.Depth.
std::vector<uint8_t> MakeState(const Band& band, const std::string& dynamics) {
  const std::string text = "<settings><Graph><point x=\"" + std::to_string(std::log10(band.frequency)) + "\" y=\"" +
                           (dynamics.empty() ? std::to_string(band.gain) : "0") + "\" q=\"" + std::to_string(band.Q) +
                           "\" type=\"" + band.type + "\" Order=\"" + std::to_string(band.order) + "\" " + dynamics +
                           "/></Graph></settings>";
  return {text.begin(), text.end()};
}

class Responses : public testing::TestWithParam<double> {
 protected:
  /// Plays an impulse and compares its spectrum, level and phase. `held`: the band's gain comes from a steady
  /// side-chain.
  void Check(Band band, bool held) {
    // The state carries six decimals, so the reference must use the frequency and Q after the same
    // rounding.
    band.frequency = std::pow(10, std::stod(std::to_string(std::log10(band.frequency))));
    band.Q = std::stod(std::to_string(band.Q));
    // Q 20 gives width 0 and Q 0.05 gives width 1; 0.7071 is still about 0.87.
    band.width = std::pow((20 - band.Q) / 19.95, 4);
    const double rate = GetParam();
    // Low bands ring longer, so they are listened to for 1.5 s instead of 0.4 s.
    const int block = 1024, blocks = static_cast<int>(rate * (band.frequency < 100 ? 1.5 : 0.4) / block);
    plugin->Prepare(rate, block);
    const std::string dynamics =
        held ? "Dynamics.Depth=\"" + std::to_string(band.gain) +
                   "\" Dynamics.SideChain=\"1\" Dynamics.Mode=\"Entire spectrum\" Dynamics.Attack=\"0.001\""
             : "";
    ASSERT_TRUE(plugin->LoadState(MakeState(band, dynamics)));
    Channels in(4, block), out(2, block);
    if (held)
      for (int c = 2; c < 4; c++) in.samples[c].assign(block, 1.0f);
    // Lets the loaded settings and the held gain settle, so that the impulse meets a filter at
    // rest.
    for (int i = 0; i < 20; i++) plugin->Process(in.pointers.data(), out.pointers.data(), block);

    std::vector<double> frequencies;
    for (double f = 20; f < 0.45 * rate; f *= 1.9) frequencies.push_back(f);
    frequencies.push_back(0.45 * rate);
    std::vector<Complex> sums(frequencies.size()), turned(frequencies.size(), 1);
    for (int i = 0; i < blocks; i++) {
      // One sample of 1 in the first block; later blocks write 0 over it.
      in.samples[0][0] = i == 0;
      plugin->Process(in.pointers.data(), out.pointers.data(), block);
      for (size_t k = 0; k < frequencies.size(); k++) {
        // A Fourier sum at freely chosen frequencies. `turned` runs on from block to block, so the
        // phase counts from the impulse, and a delay by even one sample would show as an error.
        const Complex turn = std::polar(1.0, -2 * M_PI * frequencies[k] / rate);
        for (float sample : out.samples[0]) sums[k] += turned[k] * double(sample), turned[k] *= turn;
      }
    }
    for (size_t k = 0; k < frequencies.size(); k++) {
      const Complex expected = Reference{band, rate, frequencies[k]}.Compute();
      // Near a zero, as in the middle of a notch, the logarithm would blow up tiny errors.
      if (20 * std::log10(std::abs(expected)) <= Quietest) continue;
      // Its real part is the error of the level in dB, the imaginary part that of the phase on the same scale.
      const Complex error = 20.0 * std::log10(sums[k] / expected);
      // One radian counts as 20 / ln(10) = 8.7 dB, so the tolerance allows about 0.0023 radians.
      EXPECT_LT(std::abs(error), Tolerance)
          << band.type << " at " << band.frequency << " Hz, " << band.gain << " dB, Q " << band.Q << ", order "
          << band.order << (held ? ", held" : "") << ", measured at " << frequencies[k] << " Hz";
    }
  }

  std::unique_ptr<ZLoadedPlugin> plugin = ZLoadedPlugin::Open(BuiltLibrary());
};

INSTANTIATE_TEST_SUITE_P(Rates, Responses, testing::Values(22050, 44100, 48000, 96000, 192000));

TEST_P(Responses, AreThoseOfTheDesign) {
  for (const char* type : {"Peak", "BandShelfHO", "LowShelfHO", "HighShelfHO", "LowShelf", "HighShelf"})
    for (double Q : {0.05, 0.7071, 3.0, 14.0})
      for (bool held : {false, true}) Check({type, 1000, Q < 1 ? 9.0 : -7.0, Q}, held);
  for (const char* type : {"BandPass", "Notch"})
    for (double Q : {0.05, 0.7071, 14.0}) Check({type, 1000, 0, Q}, false);
  // One to ten sections. With Q 1.5 the first section's Q is raised by 1.5 * sqrt(2) = 2.1.
  for (int order = 0; order < 10; order++) {
    for (const char* type : {"LowPass", "HighPass", "AllPass"}) Check({type, 1000, 0, 1.5, 0, order}, false);
    for (bool held : {false, true}) Check({"BandShelfOrderHO", 1000, 6, 0.7071, 0, order}, held);
  }
  // Chosen to reach each way of building a slope: 25 Hz and 14000 Hz need the trial at the end of
  // the spectrum, and 14000 Hz has no octave left below half of 48000.
  for (double frequency : {25.0, 45.0, 1000.0, 9000.0, 14000.0})
    for (const char* type : {"LowSlope", "HighSlope"})
      for (bool held : {false, true}) Check({type, frequency, 12}, held);
}

}  // namespace

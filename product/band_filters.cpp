// A band shelf is a high shelf up and another one down again: a plateau between two frequencies. A slope is a row of
// shelves an octave apart, each with a part of the gain. Orders between two whole ones are a blend of both:
//
//     order 2.5, 6 dB: two sections of 1.5 dB, three of 1 dB

#include "product/band_filters.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dsp/filters/biquad_design.h"
#include "dsp/filters/moving_section.h"
#include "dsp/filters/pass_filters.h"

using namespace ZAudioFilters;

namespace ZDynamicEqProcessorFilters {

using SectionType = ZAudioFilters::FilterType;

namespace {

constexpr int MaximumOrder = 10;       // sections of 12 dB an octave
constexpr double WholeOrder = 1e-5;    // nearer than this to a whole order is that order
constexpr double FarthestOrder = 0.1;  // that a shelf glides at once; sections that come and go faster are heard
constexpr double Butterworth = std::numbers::sqrt2 / 2;
constexpr int Leaving = -1;       // places from here down: a section that only rings out, a tick longer with each
constexpr int SecondEdge = 1000;  // added to the places of a band's upper edge
constexpr double LowestSlopeStart = 10, HighestSlopeEnd = 44000;  // Hz

double AmplitudeOf(double decibels) {
  return std::exp(decibels * (std::numbers::ln10 / 20));
}

double OrderFromWidth(double width) {
  return (1 - width) * (1 - width) * MaximumOrder;
}

double GetBandShelfOrder(double width) {
  return OrderFromWidth(0.7 * std::sqrt(width));
}

int GetWholeOrder(double order) {
  return static_cast<int>(order + WholeOrder);
}

/// Where a section has rung out. The lower it is, the longer that takes: 0.3 s at 5 Hz.
int GetLastPlace(const Filter& section) {
  return -16 - static_cast<int>(2500 / section.frequency);
}

/// Orders below 1 are one section that grows softer.
double QFromLowOrder(double order) {
  return 0.38 + order * (Butterworth - 0.38);
}

}  // namespace

class ChainDesigner {
 public:
  ChainDesigner(FilterChain& chain, const ChainSettings& settings) : chain(chain), settings(settings) {
    chain.count = 0;
  }

  /// Copied into all its callers, it would make the stack frame of Design larger than a page.
  [[gnu::noinline]] void Add(SectionType type, double gain, double frequency, double Q, double share = 1,
                             int place = 0) {
    if (chain.count == FilterChain::MaximumSections) return;
    chain.sections[chain.count] = DesignBandFilter(type, gain, frequency, settings.sampleRate, Q);
    chain.places[chain.count] = place;
    chain.shares[chain.count++] = HasGain(type) ? share : 0;
  }

  /// A section that differs only in its gain.
  void AddCopy(const Filter& section, double amplitude) {
    chain.sections[0] = section;
    chain.shares[0] = 1;
    chain.places[0] = 0;
    chain.count = 1;
    ComputeBiquadCoefficients(chain.sections[0], std::sqrt(amplitude));
  }

  /// A Butterworth filter; gain and share are those of the whole.
  void AddOrderCascade(SectionType type, double gain, double frequency, int order, double share, int place) {
    for (int i = 0; i < order; i++)
      Add(type, gain / order, frequency, ButterworthQ(order, i), share / order, place + order * MaximumOrder + i);
  }

  void AddHighOrder(SectionType type, double gain, double frequency, double order, double share = 1, int place = 0) {
    const double nearest = std::round(order);
    if (std::abs(order - nearest) < WholeOrder) order = nearest;
    const int whole = std::min(static_cast<int>(order), MaximumOrder);
    const double rest = order - whole;
    if (whole < 1) {
      Add(type, gain, frequency, QFromLowOrder(rest), share, place + MaximumOrder);
    } else if (HasGain(type) && rest > 0 && whole < MaximumOrder) {
      AddOrderCascade(type, gain * (1 - rest), frequency, whole, share * (1 - rest), place);
      AddOrderCascade(type, gain * rest, frequency, whole + 1, share * rest, place);
    } else {
      AddOrderCascade(type, gain, frequency, whole, share, place);
    }
  }

  /// A Butterworth filter whose first section has a Q of its own: it resonates.
  void AddResonant(SectionType type) {
    const int order = settings.order + 1;
    for (int i = 0; i < order; i++)
      Add(type, 0, settings.frequency, ButterworthQ(order, i) * (i == 0 ? settings.Q * std::numbers::sqrt2 : 1), 0, i);
  }

  struct Edges {
    double low, high;  // Hz
  };
  /// Where a band of the set width begins and ends.
  Edges GetEdges() const {
    const double ratio = std::exp2(3 * settings.width) + 0.1, limit = settings.sampleRate / 2 - 1;
    return {std::min(settings.frequency / ratio, limit), std::min(settings.frequency * ratio, limit)};
  }

  void AddBandShelf(double order) {
    const Edges edges = GetEdges();
    AddHighOrder(SectionType::HighShelf, settings.gain, edges.low, order, 1);
    if (edges.high >= settings.sampleRate / 2 - 1) return;  // it would only ring there
    AddHighOrder(SectionType::HighShelf, -settings.gain, edges.high, order, -1, SecondEdge);
  }

  void AddBandPass(double order) {
    const Edges edges = GetEdges();
    AddHighOrder(SectionType::HighPass, 0, edges.low, order);
    AddHighOrder(SectionType::LowPass, 0, edges.high, order, 0, SecondEdge);
  }

  void AddLowSlope() {
    double start = settings.frequency;
    int steps = 1;
    for (; start > LowestSlopeStart; start /= 2) steps++;
    const double share = 1 / (std::log2(settings.frequency) + 0.5 - std::log2(20));
    AddSlope(SectionType::LowShelf, share, start, steps, settings.frequency < 40, 20);
  }

  void AddHighSlope() {
    const double limit = std::min(settings.sampleRate / 2, HighestSlopeEnd);
    int steps = 1;
    for (double f = settings.frequency * 2; f < limit; f *= 2) steps++;
    if (steps == 1) return Add(SectionType::HighShelf, settings.gain, settings.frequency, Butterworth);
    const double share = 1 / (std::log2(20000) + 0.5 - std::log2(settings.frequency));
    AddSlope(SectionType::HighShelf, share, settings.frequency, steps, settings.frequency > 10000, 20000);
  }

  Taps& GetFirstTaps() { return chain.sections[0].taps; }

  void Scale(double amplitude) {
    Taps& taps = GetFirstTaps();
    taps.b0 *= amplitude;
    taps.b1 *= amplitude;
    taps.b2 *= amplitude;
  }

 private:
  void AddShelves(SectionType type, double share, double start, int steps) {
    chain.count = 0;
    // Octaves from the band's frequency.
    int place = type == SectionType::LowShelf ? SecondEdge - steps : 0;
    for (double f = start; steps > 0 && (f == start || f < settings.sampleRate / 2); f *= 2, steps--)
      Add(type, share * settings.gain, f, Butterworth, share, place++);
  }

  /// Near the end of the spectrum the shelves there don't add up to the gain: `corrected` slopes reach it at `end`.
  void AddSlope(SectionType type, double share, double start, int steps, bool corrected, double end) {
    AddShelves(type, share, start, steps);
    if (!corrected) return;
    // What a gain near 0 leads to can't be measured, but the ratio hardly depends on the gain.
    const double probe = std::abs(settings.gain) < 0.1 ? 0.1 : settings.gain;
    chain.SetGain(probe);
    const double reached = ResponseInDecibels(chain.Sections(), end, settings.sampleRate);
    AddShelves(type, share * probe / reached, start, steps);
  }

  FilterChain& chain;
  const ChainSettings& settings;
};

void FilterChain::SetGain(double gain) {
  for (int i = 0; i < count; i++)
    if (HasGain(sections[i].type)) ComputeBiquadCoefficients(sections[i], std::pow(10, gain * shares[i] / 40));
}

/// Finds the sections that two designs have in common.
class ChainMatch {
 public:
  ChainMatch(const FilterChain& from, const FilterChain& to) : from(from), to(to) {}

  bool IsWhole() const {
    if (from.count != to.count) return false;
    for (int i = 0; i < to.count; i++)
      if (!IsSame(i, i)) return false;
    return true;
  }
  /// The index in `from`, at `first` or later; -1 when there is none.
  int Find(int next, int first) const {
    for (int old = first; old < from.count; old++)
      if (IsSame(old, next)) return old;
    return -1;
  }

  bool Connect(FilterChain& whole, ChainOrigin& origin) {
    whole.count = 0;
    room = FilterChain::MaximumSections - from.count - to.count;
    int old = 0;
    for (int next = 0; next < to.count; next++) {
      const int found = Find(next, old);
      if (found >= 0) {
        if (!Leave(whole, origin, old, found)) return false;
        old = found + 1;
      } else if (!HasGain(to.sections[next].type)) {
        return false;
      }
      if (whole.count == FilterChain::MaximumSections) return false;
      const int i = whole.count++;
      whole.sections[i] = to.sections[next];
      whole.shares[i] = to.shares[next];
      whole.places[i] = to.places[next];
      origin.indexes[i] = found;
      origin.taps[i] = found >= 0 ? from.sections[found].taps : AtNoGain(to.sections[next]).taps;
    }
    return Leave(whole, origin, old, from.count);
  }

 private:
  bool IsSame(int old, int next) const {
    return from.places[old] == to.places[next] && from.sections[old].type == to.sections[next].type;
  }

  static Filter AtNoGain(Filter section) {
    ComputeBiquadCoefficients(section, 1);
    return section;
  }

  bool Leave(FilterChain& whole, ChainOrigin& origin, int first, int last) {
    for (int old = first; old < last; old++) {
      const int place = std::min(from.places[old], 0) - 1;
      if (place < GetLastPlace(from.sections[old]) || (place < Leaving && room < 0)) continue;
      if (!HasGain(from.sections[old].type) || whole.count == FilterChain::MaximumSections) return false;
      const int i = whole.count++;
      whole.sections[i] = AtNoGain(from.sections[old]);
      whole.shares[i] = 0;
      whole.places[i] = place;
      origin.indexes[i] = old;
      origin.taps[i] = from.sections[old].taps;
    }
    return true;
  }

  const FilterChain &from, &to;
  int room = 0;  // for sections that have already ended their movement
};

void MoveStates(const FilterChain& from, const FilterChain& to, std::span<FilterState> states) {
  if (to.Count() == 0) return;
  const ChainMatch match(from, to);
  std::array<FilterState, FilterChain::MaximumSections> moved{};
  for (int next = 0, first = 0; next < to.Count(); next++) {
    const int old = match.Find(next, first);
    if (old < 0) continue;
    moved[next] = PassOn(from.Sections()[old].taps, to.Sections()[next].taps, states[old]);
    first = old + 1;
  }
  std::copy_n(moved.begin(), to.Count(), states.begin());
}

bool HaveSameSections(const FilterChain& a, const FilterChain& b) {
  return ChainMatch(a, b).IsWhole();
}

void ChainOrigin::MoveStates(int count, std::span<FilterState> states) const {
  if (!isReordered) return;
  std::array<FilterState, FilterChain::MaximumSections> moved{};
  for (int i = 0; i < count; i++)
    if (indexes[i] >= 0) moved[i] = states[indexes[i]];
  std::copy_n(moved.begin(), count, states.begin());
}

bool Connect(const FilterChain& from, FilterChain& to, ChainOrigin& origin) {
  ChainMatch match(from, to);
  origin.isReordered = !match.IsWhole();
  if (!origin.isReordered) {
    for (int i = 0; i < to.Count(); i++) origin.taps[i] = from.Sections()[i].taps;
    return true;
  }
  FilterChain whole;
  if (!match.Connect(whole, origin)) return false;
  to = whole;
  return true;
}

bool HasLeavingSections(const FilterChain& chain) {
  return std::ranges::any_of(chain.Places(), [](int place) { return place <= Leaving; });
}

bool CanGlide(FilterKind kind, double fromWidth, double toWidth, bool isDetector) {
  const double octaves = 3 * std::abs(toWidth - fromWidth);  // that the edges of a band move
  const auto isNear = [&](double from, double to) {
    return isDetector ? GetWholeOrder(from) == GetWholeOrder(to) : std::abs(from - to) <= FarthestOrder;
  };
  switch (kind) {
    case FilterKind::LowPassHO:
    case FilterKind::HighPassHO:
      return GetWholeOrder(OrderFromWidth(fromWidth)) == GetWholeOrder(OrderFromWidth(toWidth));
    case FilterKind::LowShelfHO:
    case FilterKind::HighShelfHO:
      return isNear(OrderFromWidth(fromWidth), OrderFromWidth(toWidth));
    case FilterKind::BandShelfHO:
      return octaves <= 1 && (isDetector ? isNear(OrderFromWidth(fromWidth), OrderFromWidth(toWidth))
                                         : isNear(GetBandShelfOrder(fromWidth), GetBandShelfOrder(toWidth)));
    case FilterKind::BandShelfOrderHO:
    case FilterKind::BandPassHO:
      return octaves <= 1;
    default:
      return true;
  }
}

void Design(FilterChain& chain, const ChainSettings& settings) {
  ChainDesigner designer(chain, settings);
  const auto addOne = [&](SectionType type) { designer.Add(type, settings.gain, settings.frequency, settings.Q); };
  const auto addHighOrder = [&](SectionType type) {
    designer.AddHighOrder(type, settings.gain, settings.frequency, OrderFromWidth(settings.width));
  };
  switch (settings.kind) {
    case FilterKind::Peak:
      return addOne(SectionType::Peak);
    case FilterKind::LowShelf:
      return addOne(SectionType::LowShelf);
    case FilterKind::HighShelf:
      return addOne(SectionType::HighShelf);
    case FilterKind::BandPass:
      return addOne(SectionType::BandPass);
    case FilterKind::Notch:
      return addOne(SectionType::Notch);
    case FilterKind::LowShelfHO:
      return addHighOrder(SectionType::LowShelf);
    case FilterKind::HighShelfHO:
      return addHighOrder(SectionType::HighShelf);
    case FilterKind::LowPassHO:
      return addHighOrder(SectionType::LowPass);
    case FilterKind::HighPassHO:
      return addHighOrder(SectionType::HighPass);
    case FilterKind::BandPassHO:
      return designer.AddBandPass(settings.order);
    case FilterKind::BandShelfHO:
      return designer.AddBandShelf(GetBandShelfOrder(settings.width));
    case FilterKind::BandShelfOrderHO:
      return designer.AddBandShelf(settings.order);
    case FilterKind::LowPass:
      return designer.AddResonant(SectionType::LowPass);
    case FilterKind::HighPass:
      return designer.AddResonant(SectionType::HighPass);
    case FilterKind::AllPass:
      return designer.AddResonant(SectionType::AllPass);
    case FilterKind::LowSlope:
      return designer.AddLowSlope();
    case FilterKind::HighSlope:
      return designer.AddHighSlope();
  }
}

void DesignDetector(FilterChain& chain, const ChainSettings& settings, const FilterChain* band) {
  ChainDesigner designer(chain, settings);
  // The band at twice its amplitude, less the signal itself.
  const auto addDifference = [&](SectionType type) {
    const double amplitude = AmplitudeOf(settings.gain) + 1;
    if (band)
      designer.AddCopy(band->Sections()[0], amplitude);
    else
      designer.Add(type, 20 * std::log10(amplitude), settings.frequency, settings.Q);
    SubtractDirectSignal(designer.GetFirstTaps());
  };
  const auto addPass = [&](SectionType type) {
    designer.AddHighOrder(type, 0, settings.frequency, OrderFromWidth(settings.width));
    designer.Scale(AmplitudeOf(settings.gain));
  };
  const auto addBand = [&](double order) {
    designer.AddBandPass(order);
    designer.Scale(AmplitudeOf(settings.gain));
  };
  switch (settings.kind) {
    case FilterKind::Peak:
      return addDifference(SectionType::Peak);
    case FilterKind::LowShelf:
      return addDifference(SectionType::LowShelf);
    case FilterKind::HighShelf:
      return addDifference(SectionType::HighShelf);
    case FilterKind::BandShelfHO:
      return addBand(OrderFromWidth(settings.width));
    case FilterKind::BandShelfOrderHO:
      return addBand(settings.order);
    case FilterKind::LowShelfHO:
      return addPass(SectionType::LowPass);
    case FilterKind::HighShelfHO:
      return addPass(SectionType::HighPass);
    case FilterKind::LowSlope:
      return designer.Add(SectionType::LowPass, 0, settings.frequency, Butterworth);
    case FilterKind::HighSlope:
      return designer.Add(SectionType::HighPass, 0, settings.frequency, Butterworth);
    case FilterKind::AllPass:
      return;
    default:
      return Design(chain, settings);
  }
}

bool TryRetune(FilterChain& band, FilterChain& detector, const ChainSettings& settings) {
  if (band.count != 1 || detector.count > 1) return false;
  double Q = settings.Q;
  switch (settings.kind) {
    case FilterKind::Peak:
    case FilterKind::LowShelf:
    case FilterKind::HighShelf:
      break;
    case FilterKind::LowShelfHO:
    case FilterKind::HighShelfHO:
      if (const double order = OrderFromWidth(settings.width); order >= WholeOrder && order < 1 - WholeOrder) {
        Q = QFromLowOrder(order);
        break;
      }
      return false;
    default:
      return false;
  }
  Filter& section = band.sections[0];
  Retune(section, settings.frequency, Q);
  if (detector.count == 0) return true;

  // It lies at the same place: a pass filter, or the band at twice its amplitude less the signal itself.
  Filter& heard = detector.sections[0];
  heard.frequency = settings.frequency;
  heard.Q = Q;
  heard.cosine = section.cosine;
  heard.alpha = section.alpha;
  ComputeBiquadCoefficients(heard, std::numbers::sqrt2);
  if (HasGain(heard.type)) SubtractDirectSignal(heard.taps);
  return true;
}

}  // namespace ZDynamicEqProcessorFilters

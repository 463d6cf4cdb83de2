#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "core/threads/event.h"
#include "core/threads/lock.h"
#include "dsp/filters/biquad.h"
#include "plugin/equalizer/areas.h"
#include "plugin/equalizer/band_fields.h"

class BandParameters;
class ZXMLItem;
struct ZParameterRecord;
struct ZStoreRecord;

/// The model of a parametric equalizer: its bands, the high-pass and low-pass, and the auto-listen (solo) state. Two
/// kinds exist: the product's seven dynamic bands, and the six static ones that filter side-chains. Derived classes
/// design the filters and run them.
class ZEqualizerBase : public ZEventTarget {
 public:
  enum class Kind { SevenDynamicBands, SixBands };

  explicit ZEqualizerBase(Kind kind);
  ~ZEqualizerBase() override;

  const Kind kind;
  const BandTypeTable& types;
  bool IsDynamic() const { return kind == Kind::SevenDynamicBands; }

  std::span<BandPoint> GetBands() { return bands; }
  std::span<const BandPoint> GetBands() const { return bands; }
  /// Whole bands, curves included. Not on the audio thread.
  std::vector<BandPoint> CopyBands() const;
  /// The same as the user has set them, whatever a modulator makes of them meanwhile.
  std::vector<BandPoint> CopyUnmodulatedBands() const;
  /// For loads and fits. The host is not told, and UpdateFilters or RequestUpdate follows.
  void SetBands(std::vector<BandPoint> next);

  /// One field, in the unit of its BandFieldInfo; switches are 0 and 1. Reading is atomic and takes no lock.
  const BandFieldInfo& GetFieldInfo(BandField field) const { return GetBandFieldInfo(field, IsDynamic()); }
  double GetField(int band, BandField field) const { return GetFieldInfo(field).Get(bands[band]); }
  /// The same as the user has set it: edits that move a value by steps start from there.
  double GetUnmodulatedField(int band, BandField field) const;

  // What the user does in an editor, on the event thread. Each of these tells the host of the edited parameters, as far
  // as they differ from what it knows, and designs the filters. A block hears all of an edit or nothing.

  /// Fields of one band, clamped to their ranges.
  void Edit(int band, std::initializer_list<std::pair<BandField, double>> values);
  /// A whole band.
  void Edit(int band, BandPoint next);
  /// All bands.
  void Edit(std::vector<BandPoint> next);

  /// log10 of Hz: the bands are spread evenly over the spectrum.
  double GetDefaultFrequency(int band) const;
  /// All bands at their defaults: spread over the spectrum, the fourth one on.
  std::vector<BandPoint> MakeDefaultBands() const;
  void InitDefaultBandPoints();
  /// Randomizes all bands; from an amount of 0.5 on, also their types and switches.
  void RandomizeBands(double amount);

  /// Designs the filters from the settings. Any thread: it takes `lock`, and allocates nothing.
  virtual void UpdateFilters() = 0;
  /// After the gain curve of a band was changed. Under `lock`; may allocate, so not on the audio thread.
  virtual void UpdateCurves() {}
  /// The biquads of the first (0) or second (1) channel, for drawing the frequency response. Under `lock`.
  virtual void GetResponse(int channel, std::vector<ZAudioFilters::Filter>& sections) const = 0;
  /// Settings were changed: UpdateFilters runs soon. Any thread.
  virtual void RequestUpdate() { UpdateFilters(); }

  /// Saves or loads bands, areas, listening and pass filters. A band that a document doesn't have ends switched off.
  void Serialize(ZStoreRecord& record);
  static void SaveBand(const BandPoint& band, ZXMLItem& item, bool dynamic);
  /// What the item lacks takes its default, but for position, gain and type.
  static void LoadBand(BandPoint& band, const ZXMLItem& item, bool dynamic);
  /// A list of any length, as sub-items called `name`. Saving appends, and so does loading unless `clearFirst`.
  static void SerializePoints(const ZStoreRecord& record, std::vector<BandPoint>& points, const ZString& name,
                              bool dynamic, bool clearFirst);

  /// Band settings as host parameters, 11 a band (7 for six bands). Owned by the equalizer.
  BandParameters& GetParameters() { return *parameters; }

  /// The pass filters' frequencies, log10 of Hz; owned elsewhere. A pass filter without one stays off.
  void BindHighPassFrequency(ZParameterRecord& record) { highPassFrequency = &record; }
  void BindLowPassFrequency(ZParameterRecord& record) { lowPassFrequency = &record; }
  /// In Hz, when the filter is on: a frequency at its end of the range switches it off, and so does listening.
  std::optional<double> GetHighPass() const;
  std::optional<double> GetLowPass() const;
  ZRelaxed<int> highPassType{1}, lowPassType{1};  // slopes: 6 dB an octave, then 12 times the value

  // Auto-listen: a band-pass at the pointer, or a solo of the band that is being dragged.
  ZRelaxed<bool> autoListenEnabled;
  ZRelaxed<int> currentBand{-1};  // being dragged
  ZRelaxed<bool> listening;
  ZRelaxed<double> listenFrequency{1000};  // Hz
  ZRelaxed<double> listenWidth{0.5};
  ZRelaxed<int> monitoredBand{-1};  // whose detector is heard
  /// The soloed band, or -1.
  int GetSoloBand() const { return autoListenEnabled ? currentBand.Get() : -1; }

  /// dB up and down that the drawn frequency response spans; owned elsewhere. Null: the range of the bands' gains, so
  /// that the curve runs through their markers.
  ZRelaxed<double>* displayRange = nullptr;

  ZAreas areas;
  ZRelaxed<double> sampleRate;  // Hz, 0 until processing is prepared
  ZRelaxed<bool> bandsOn{true};
  ZRelaxed<bool> channelsDiffer;            // the two channels have curves of their own
  std::atomic<bool> filtersChanged{false};  // the editor draws its curves anew

  /// Guards the bands' curves and the designed filters. Null: the owner keeps changes and processing apart.
  ZSynchronizer* lock = nullptr;

 private:
  void SerializePassFilter(ZStoreRecord& record, ZParameterRecord* frequency, ZRelaxed<int>& type, bool lowPass);

  std::vector<BandPoint> bands;  // their number never changes
  std::unique_ptr<BandParameters> parameters;
  ZParameterRecord* highPassFrequency = nullptr;
  ZParameterRecord* lowPassFrequency = nullptr;
};

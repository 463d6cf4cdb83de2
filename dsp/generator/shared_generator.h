// How editors reach a signal generator that other threads use too. Its lock is held only for a copy or a swap.
#pragma once

#include <utility>

#include "dsp/envelopes/shared_envelope.h"
#include "dsp/generator/signal_generator.h"

/// Copies of a handle refer to the same generator.
class SharedGenerator {
 public:
  using Table = std::array<float, ZSignalGenerator::PeriodSize + 1>;

  /// The generator outlives the handles.
  SharedGenerator(ZSignalGenerator& borrowed) : generator(std::shared_ptr<void>(), &borrowed) {}
  /// A generator that only the handles own: a default one, or a copy of `source`.
  static SharedGenerator MakePrivate(const ZSignalGenerator* source = nullptr);

  /// For the generator's operations, and for naming its fields in Read and Write.
  ZSignalGenerator* operator->() const { return generator.get(); }
  ZSignalGenerator& operator*() const { return *generator; }

  template <class T>
  T Read(const T& field) const {
    ZSynchronizerGuard hold(generator->Lock);
    return field;
  }
  /// The caller renders. The old value is freed outside of the lock.
  template <class T>
  void Write(T& field, std::type_identity_t<T> value) const {
    ZSynchronizerGuard hold(generator->Lock);
    std::swap(field, value);
  }
  /// One of the generator's curves. Every change requests a render.
  SharedEnvelope ShareCurve(ZEnvelope& curve) const;
  /// A copy of the wavetable: one period plus a guard sample that repeats the first.
  Table CopyTable() const;

 private:
  explicit SharedGenerator(std::shared_ptr<ZSignalGenerator> own) : generator(std::move(own)) {}

  std::shared_ptr<ZSignalGenerator> generator;
};

/// Copies of a generator's fields for controls to bind to. Only fields that were edited are written back, so an edit
/// never undoes what a host or a load has changed in the others.
///
///     ZValuePercents skew(mirror.Add(generator->Operations.Skew), -1, 1);
///     mirror.Commit();                        // after an edit
///     if (mirror.Refresh()) UpdateControls(); // now and then
class GeneratorMirror {
 public:
  explicit GeneratorMirror(SharedGenerator generator) : generator(std::move(generator)) {}

  /// The copy lives as long as the mirror.
  template <class T>
  T* Add(T& field) {
    auto entry = std::make_unique<Field<T>>(field, generator.Read(field));
    T* const copy = &entry->edited;
    entries.push_back(std::move(entry));
    return copy;
  }
  /// Writes the edited copies to the generator. The caller renders.
  void Commit();
  /// Renews all copies but those whose edit waits for Commit. True when one has changed.
  bool Refresh();

 private:
  struct Entry {
    virtual ~Entry() = default;
    virtual void Commit(const SharedGenerator& generator) = 0;
    virtual bool Refresh(const SharedGenerator& generator) = 0;
  };

  template <class T>
  struct Field final : Entry {
    Field(T& field, const T& value) : field(field), stored(value), edited(value) {}

    void Commit(const SharedGenerator& generator) override {
      if (edited != stored) generator.Write(field, stored = edited);
    }
    bool Refresh(const SharedGenerator& generator) override {
      if (edited != stored) return false;
      edited = generator.Read(field);
      return std::exchange(stored, edited) != edited;
    }

    T& field;
    T stored, edited;
  };

  const SharedGenerator generator;
  std::vector<std::unique_ptr<Entry>> entries;
};

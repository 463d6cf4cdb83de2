/*
 * Converts a spectrum to hexadecimal text and back, touching the caller's numbers only once the
 * whole text has proved valid.
 */
#include "dsp/analysis/spectrum_xml.h"

#include <cstring>

#include "core/base/exception.h"
#include "core/io/hexa.h"
#include "core/io/memory_stream.h"
#include "dsp/math/vector_ops.h"

// The 32-bit numbers as they lie in memory, the lowest byte first.

bool SerializeSpectrum(Spectrum& spectrum, const ZStoreRecord& store) {
  if (store.saving) {
    store.item.text = EncodeHex({reinterpret_cast<const uint8_t*>(spectrum.data()), sizeof spectrum}, false);
    return true;
  }
  ZMemoryStream bytes;
  try {
    DecodeHexToStream(store.item.text, bytes, false);
  } catch (const ZException&) {
    return false;
  }
  // 1024 floats make 4096 bytes, or 8192 digits.
  if (bytes.GetSize() != sizeof spectrum) return false;
  bytes.Read(spectrum.data(), sizeof spectrum);
  // Well-formed text can still spell infinities or NaN.
  vec::makeFinite(spectrum.data(), SpectrumBins);
  return true;
}

// Loading and saving documents like the plug-in's presets. libxml2 does the same work for comparison.

#include <benchmark/benchmark.h>
#include <libxml/parser.h>

#include "core/io/memory_stream.h"
#include "core/xml/xml_item.h"

namespace {

/// Presets of some 1 KB each.
ZXMLItem MakePresets(int64_t size) {
  ZXMLItem presets("presets");
  // The division rounds down: 64 << 10 gives 64 presets, 16 << 20 gives 16384, and a size below
  // 1024 leaves the root empty.
  for (int i = 0; i < size / 1024; i++) {
    ZXMLItem& preset = presets.AddSubItem("preset");
    preset.SetAttribute("Name", ZString("Preset ") + ZString::FromInteger(i));
    // Ampersand and angle brackets are markup in XML, so this text makes a writer escape and a
    // reader decode.
    preset.AddSubItem("description").text = "Warm & <wide>, with a \"little\" air on top";
    for (int band = 0; band < 7; band++) {
      ZXMLItem& point = preset.AddSubItem("point");
      point.SetAttribute("Enabled", band % 2 == 0);
      point.SetAttribute("Frequency", 20 * (i % 50 + 1) / (band + 1.0));
      // Runs from -8 up to 47 / 3 - 8, about 7.67; preset 1, band 2 gives 9 / 3 - 8 = -5.
      point.SetAttribute("Gain", (i * 7 + band) % 48 / 3.0 - 8);
      point.SetAttribute("Q", 0.7071);
      point.SetAttribute("Type", band);
    }
  }
  return presets;
}

// Both libraries parse text that ZXMLItem::Save wrote, so their loading times refer to the same
// bytes.
std::string Document(int64_t size) {
  ZMemoryStream stream;
  MakePresets(size).Save(stream);
  return {stream.GetBytes().begin(), stream.GetBytes().end()};
}

void Load(benchmark::State& state) {
  std::string document = Document(state.range(0));
  for (auto _ : state) {
    // A new stream and item in each round let the load start at the beginning with an empty item;
    // building and destroying them is timed too.
    ZMemoryStream stream;
    stream.SetData(document.data(), static_cast<int64_t>(document.size()));
    ZXMLItem item;
    item.Load(stream);
    benchmark::DoNotOptimize(item);
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(document.size()));
}

void LoadLibXML(benchmark::State& state) {
  std::string document = Document(state.range(0));
  // Freeing the tree is timed, as the item's destruction is in Load.
  for (auto _ : state)
    xmlFreeDoc(xmlReadMemory(document.data(), static_cast<int>(document.size()), nullptr, nullptr, XML_PARSE_HUGE));
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(document.size()));
}

void Save(benchmark::State& state) {
  ZXMLItem item = MakePresets(state.range(0));
  int64_t size = 0;
  for (auto _ : state) {
    ZMemoryStream stream;
    item.Save(stream);
    size += stream.GetSize();
  }
  state.SetBytesProcessed(size);
}

void SaveLibXML(benchmark::State& state) {
  std::string document = Document(state.range(0));
  // Without XML_PARSE_NOBLANKS, white space between elements would stay as text nodes and keep the
  // formatted dump from indenting.
  xmlDocPtr parsed =
      xmlReadMemory(document.data(), static_cast<int>(document.size()), nullptr, nullptr, XML_PARSE_NOBLANKS);
  int64_t total = 0;
  for (auto _ : state) {
    xmlChar* text = nullptr;
    int size = 0;
    // The dump allocates the text, which has to be released with xmlFree in each round.
    xmlDocDumpFormatMemoryEnc(parsed, &text, &size, "utf-8", 1);
    xmlFree(text);
    total += size;
  }
  xmlFreeDoc(parsed);
  state.SetBytesProcessed(total);
}

}  // namespace

BENCHMARK(Load)->Arg(64 << 10)->Arg(1 << 20)->Arg(16 << 20)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadLibXML)->Arg(1 << 20)->Unit(benchmark::kMillisecond);
BENCHMARK(Save)->Arg(64 << 10)->Arg(1 << 20)->Arg(16 << 20)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveLibXML)->Arg(1 << 20)->Unit(benchmark::kMillisecond);

/*
 * Gives the preset tests a directory of their own and short ways to XML. Text for files and for
 * the parser goes through Quoted, so tests can write markup with single quotes inside C++ strings.
 * The directory lives as long as its PresetsFolder.
 */
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "core/io/hexa.h"
#include "core/io/memory_stream.h"
#include "tests/support/web_server.h"
#include "tests/support/xml_text.h"

/// XML with the quotes that it needs.
inline std::string Quoted(std::string text) {
  // Replaces every apostrophe, so a test can't have one inside a name or value.
  std::replace(text.begin(), text.end(), '\'', '"');
  return text;
}

/// A folder for the files of one test.
struct PresetsFolder {
  PresetsFolder() { std::filesystem::create_directories(path); }
  // Removes the parent too, where some tests put files through "../".
  ~PresetsFolder() { std::filesystem::remove_all(path.parent_path()); }

  void Write(const char* name, const std::string& text) const { std::ofstream(path / name) << Quoted(text); }
  std::string Read(const char* name) const {
    std::ifstream file(path / name);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  int CountFiles(const char* part) const {
    int count = 0;
    for (auto& entry : std::filesystem::directory_iterator(path))
      count += entry.path().filename().string().find(part) != std::string::npos;
    return count;
  }
  ZString Path(const char* name = "") const { return ZString::FromUTF8((path / name).string()); }

  // The random part keeps runs at the same time apart, and the last level gives each test a parent
  // folder of its own.
  const std::filesystem::path path =
      std::filesystem::temp_directory_path() / ("presets_" + std::to_string(std::random_device()())) / "Maker";
};

inline ZXMLItem Parse(const std::string& markup) {
  return ParseXml(Quoted(markup));
}

/// The answer of an exchange server that has these presets to give.
inline std::string Offer(const std::string& presets) {
  // The body is the compressed tree in hexadecimal digits, right after the HTTP header.
  ZMemoryStream packed;
  Parse(presets).SaveCompressed(packed);
  return HttpOk + EncodeHex(packed.GetBytes(), false).ToUTF8();
}

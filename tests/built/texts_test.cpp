// The texts that the built library shows its user.

#include <fstream>

#include "tests/built/built_plugin.h"

namespace {

/// Mistakes that no tool finds, since each word is one, and misspellings that come easily.
TEST(BuiltTexts, HoldNoWrongWords) {
  std::ifstream file(BuiltLibrary(), std::ios::binary);
  // Takes the whole file into one string, zero bytes included, so that texts are found wherever
  // they lie between code and data.
  const std::string library{std::istreambuf_iterator<char>(file), {}};
  // Proves that the search can find anything: if texts were stored packed or in another encoding,
  // the checks below would pass without having looked at a single word. Whoever rewords this
  // sentence in the plug-in must choose another one here.
  ASSERT_NE(library.find("Alternatively you can"), library.npos) << "texts are not found";

  // Compared byte by byte, with case, and also inside longer words. An entry must therefore be
  // long enough not to occur in correct text: the space at the end of "enables tha " keeps
  // "enables that" from being reported, and the one in "especiall " does so for "especially".
  // Where markup interrupts a phrase, the tag is part of the entry, as in "modes</value> goes". A
  // hit doesn't end the loop, so one run names each entry that was found.
  for (const char* words : {"abrubt",
                            "allover",
                            "Alternativelly",
                            "analyzation",
                            "analyzers settings",
                            "assignes",
                            "at the the",
                            "be preseved",
                            "buming",
                            "by settings all",
                            "change effect",
                            "control> or a preset",
                            "covert the",
                            "defaut",
                            "depending of",
                            "dector",
                            "don't sound like",
                            "edges generate from",
                            "enables tha ",
                            "error an ignored",
                            "especiall ",
                            "everytime",
                            "file to analyzer",
                            "frequency.The",
                            "if want to",
                            "in any of analyzer",
                            "known an slider",
                            "let's you",
                            "let you show what",
                            "makes it basically",
                            "makes the any",
                            "modes</value> goes",
                            "paramters",
                            "replace remove",
                            "reseting",
                            "respose",
                            "Settingsbutton",
                            "setups maximal",
                            "setups a maximal",
                            "signal used measure",
                            "signals what",
                            "slider the move",
                            "smallers",
                            "so may actually",
                            "successfuly",
                            "This features",
                            "timbers",
                            "to force to",
                            "when when",
                            "whereever"})
    EXPECT_EQ(library.find(words), library.npos) << words;
}

}  // namespace

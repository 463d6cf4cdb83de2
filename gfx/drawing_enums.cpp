/*
 * Holds the names by which three drawing enums are written and read, with the message for a name
 * that isn't among them. The overloads are chosen by the type of their unnamed argument, whose
 * value plays no part, and return a reference to a static table.
 */
#include "gfx/drawing_enums.h"

namespace {

// Two places have no meaning.
constexpr const char* Alignments[] = {"center,center", "left,center", "right,center", "yyy",
                                      "center,top",    "left,top",    "right,top",    "xxx",
                                      "center,bottom", "left,bottom", "right,bottom"};
constexpr const char* BitmapFills[] = {"Stretch", "HPattern", "VPattern", "Pattern"};
// Names stand at the index of their value, so both orders must change together: "Copy" is at 3, as
// ZColorOp::Copy is.
constexpr const char* ColorOps[] = {"None",
                                    "Alphablend",
                                    "Modulate",
                                    "Copy",
                                    "Overlay",
                                    "Color",
                                    "Invert",
                                    "Add",
                                    "Subtract",
                                    "Lighten",
                                    "Darken",
                                    "Difference",
                                    "IncContrast",
                                    "DecContrast",
                                    "LightenByContrast",
                                    "DarkenByContrast",
                                    "AddAndOverflow"};

}  // namespace

const ZEnumNames& NamesOf(ZAlignment) {
  // The bits add up to the index: left 1 and top 4 give 5, "left,top".
  static constexpr ZEnumNames names(Alignments, 0, "Invalid ZAlignment identifier to parse ({0}).");
  return names;
}
const ZEnumNames& NamesOf(ZBitmapFill) {
  static constexpr ZEnumNames names(BitmapFills, 0, "Invalid ZBitmapFill identifier to parse ({0}).");
  return names;
}
const ZEnumNames& NamesOf(ZColorOp) {
  // An empty name must give Alphablend, which is 1 and not 0 here.
  static constexpr ZEnumNames names(ColorOps, static_cast<int>(ZColorOp::Alphablend),
                                    "Invalid ZColorOp identifier to parse ({0}).");
  return names;
}

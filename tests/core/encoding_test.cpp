/*
 * Checks the codecs that turn text into bytes and back. A codec is found by name; the UTF-16 test
 * covers byte order, surrogates and cut input, and the others run on tables of one byte per
 * character. Sample words pin single entries of those tables, and the last test sends each byte
 * from 1 to 255 through all of them.
 */
#include "core/text/encoding.h"

#include <gtest/gtest.h>

#include "core/base/exception.h"
#include "core/text/code_pages.h"

TEST(Encoding, FindsCodecsByName) {
  EXPECT_EQ(ZEncoding::GetCodec("UTF-8").Encode(ZString::FromWide(u"\u00E9")), "\xC3\xA9");
  EXPECT_EQ(ZEncoding::GetCodec("").Encode(ZString::FromWide(u"\u00E9\u00A9")), "e\xA9");
  EXPECT_EQ(ZEncoding::GetCodec("").Decode("\xE9"), "\xE9");
  EXPECT_EQ(ZEncoding::GetCodec("ISO-IR-101").Decode("\xC8"), ZString::FromWide(u"\u010C"));
  // Near misses are refused rather than guessed: the last one has a space at its end.
  for (const char* name : {"ascii", "ISO-8859-8-I", "ISO 8859-8 "}) {
    try {
      ZEncoding::GetCodec(name);
      // Reached only when GetCodec did not throw, so a name that is wrongly accepted fails the
      // test.
      ADD_FAILURE() << name;
    } catch (const ZException& e) {
      EXPECT_EQ(e.message, ZString("No codec found for encoding ") + name + ".");
    }
  }
}

TEST(Encoding, UTF16) {
  const ZEncoding codec = ZEncoding::GetCodec("utf16");
  const ZString text = ZString::FromWide(u"\u0100a\u010D\U0001F600");
  EXPECT_EQ(codec.GetHeader(), "\xFF\xFE");
  // The low byte comes first, and U+1F600 becomes the pair D83D DE00. The length is given because
  // the bytes contain zeros. The literal is split because the letter a would otherwise be read as
  // another digit of \x01.
  EXPECT_EQ(codec.Encode(text), std::string("\x00\x01"
                                            "a\x00\x0D\x01\x3D\xD8\x00\xDE",
                                            10));
  // A lone byte at the end makes no character and is dropped.
  EXPECT_EQ(codec.Decode(codec.Encode(text) + "x"), text);
  // Decoding stops at the first zero character, so the b behind it is lost.
  EXPECT_EQ(codec.Decode({"a\0\0\0b\0", 6}), "a");
}

// Words as python's codecs write them.
TEST(Encoding, CodePages) {
  struct {
    const char* name;
    const char16_t* text;
    const char* bytes;
  } cases[] = {
      {"KOI8-R", u"\u041F\u0440\u0438\u0432\u0435\u0442", "\xF0\xD2\xC9\xD7\xC5\xD4"},
      {"KOI8-U", u"\u0407\u0436\u0430\u043A \u0491", "\xB7\xD6\xC1\xCB \xAD"},
      {"latin2", u"\u017Dlu\u0165ou\u010Dk\u00FD k\u016F\u0148", "\xAElu\xBBou\xE8k\xFD k\xF9\xF2"},
      {"ISO-8859-3", u"\u0109\u011D\u0127", "\xE6\xF8\xB1"},
      {"ISO-8859-4", u"\u0105\u0119\u0137", "\xB1\xEA\xF3"},
      {"cyrillic", u"\u0402\u0443\u0440\u0430", "\xA2\xE3\xE0\xD0"},
      {"arabic", u"\u0633\u0644\u0627\u0645", "\xD3\xE4\xC7\xE5"},
      {"greek", u"\u03A9\u03BC\u03AD\u03B3\u03B1", "\xD9\xEC\xDD\xE3\xE1"},
      {"hebrew", u"\u05E9\u05DC\u05D5\u05DD", "\xF9\xEC\xE5\xED"},
      {"latin5", u"I\u015F\u0131\u011F\u0131", "I\xFE\xFD\xF0\xFD"},
      {"latin6", u"\u014B\u0111\u0167", "\xBF\xB9\xBB"},
      {"ISO-8859-13", u"\u017E\u0105sis", "\xFE\xE0sis"},
      {"latin8", u"\u0175\u0177", "\xF0\xFE"},
      {"latin10", u"\u021B\u0219\u0103\u20AC", "\xFE\xBA\xE3\xA4"},
      {"CP850", u"Gr\u00F6\u00DFe \u00BD",
       "Gr\x94\xE1"
       "e \xAB"},
      {"CP874", u"\u0E44\u0E17\u0E22", "\xE4\xB7\xC2"},
      {"CP866", u"\u0401\u0436 \u2551", "\xF0\xA6 \xBA"},
      {"windows-1250", u"\u0141\u00F3d\u017A",
       "\xA3\xF3"
       "d\x9F"},
      {"windows-1251", u"\u0401\u043B\u043A\u0430 \u21161",
       "\xA8\xEB\xEA\xE0 \xB9"
       "1"},
      {"windows-1252", u"na\u00EFve \u201C\u0153\u201D", "na\xEFve \x93\x9C\x94"},
      {"windows-1253", u"\u0386\u03BB\u03C6\u03B1", "\xA2\xEB\xF6\xE1"},
      {"windows-1254", u"\u011F\u00FC\u015F", "\xF0\xFC\xFE"},
      {"windows-1255", u"\u05E9\u05DC\u05D5\u05DD\u20AA", "\xF9\xEC\xE5\xED\xA4"},
      {"windows-1256", u"\u067E\u0627\u0631\u0633", "\x81\xC7\xD1\xD3"},
      {"windows-1257", u"\u0146\u0137", "\xF2\xED"},
      {"windows-1258", u"\u01A1\u01B0\u20AB", "\xF5\xFD\xFE"},
      {"Apple Roman", u"\u221A\u222B fi \u20AC", "\xC3\xBA fi \xDB"},
      {"hp-roman8", u"\u0160\u00F5", "\xEB\xEA"},
      // where the tables go their own way
      {"windows-1252", u"\u20AC", "\x80"},
      {"ISO-8859-1", u"\u20AC", "\x80"},
      {"ISO-8859-2", u"\u0080", "\x80"},
      {"ISO-8859-8", u"\u203E", "\xAF"},
      {"KOI8-RU", u"\u255D", "\xAE"},
      {"windows-1252", u"\uFFFD", "\x8F"},
  };
  for (auto& c : cases) {
    // Each row must hold in both directions. The last rows pin choices that other tables may make
    // differently, such as byte 0x80 of ISO-8859-1 standing for the euro sign.
    const ZEncoding codec = ZEncoding::GetCodec(c.name);
    EXPECT_EQ(codec.Encode(ZString::FromWide(c.text)), c.bytes) << c.name;
    EXPECT_EQ(codec.Decode(c.bytes), ZString::FromWide(c.text)) << c.name;
  }
  // What a table lacks is left out.
  EXPECT_EQ(ZEncoding::GetCodec("ISO-8859-7").Encode(ZString::FromWide(u"a\u00A4\u20ACb")), "ab");
  // Byte 0xAF of this table is U+203E, as the row above says, so the similar U+00AF has no byte.
  EXPECT_EQ(ZEncoding::GetCodec("ISO-8859-8").Encode(ZString::FromWide(u"a\u00AFb")), "ab");
  // KOI8-R gives a meaning to all of its bytes, so U+FFFD has none to go to, unlike in
  // windows-1252, where it becomes 0x8F.
  EXPECT_EQ(ZEncoding::GetCodec("KOI8-R").Encode(ZString::FromWide(u"a\uFFFDb")), "ab");
}

TEST(Encoding, EveryByteOfEveryTableSurvives) {
  // A table added or removed has to be entered here too, so none disappears unnoticed.
  ASSERT_EQ(GetCodePages().size(), 28u);
  for (const ZCodePage& page : GetCodePages())
    for (int byte = 1; byte < 256; byte++) {
      const ZEncoding codec = ZEncoding::GetCodec(page.names[0]);
      const std::string bytes(1, static_cast<char>(byte));
      const ZString text = codec.Decode(bytes);
      // Bytes without a meaning all decode to U+FFFD, so the way back cannot tell them apart and
      // gives one byte chosen for the page. All the others must return unchanged.
      const bool defined = text[0] != 0xFFFD;
      EXPECT_EQ(codec.Encode(text), defined ? bytes : std::string(1, static_cast<char>(page.unknown))) << page.names[0];
    }
}

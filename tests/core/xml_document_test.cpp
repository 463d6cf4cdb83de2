/*
 * Checks how a ZXMLItem tree is read from and written to XML text, in memory streams, compressed
 * data, files and the clipboard. Most cases load a document, save it again in the bare form and
 * compare the result as a string, so reading and writing are tested against each other. Loads that
 * must fail go through Refusal, which also proves that the target item is unchanged afterwards.
 * The limits on depth, size and number of elements are tested from both sides: the largest value
 * that passes and the first that does not.
 */
#include <gtest/gtest.h>
#include <zlib.h>

#include <clocale>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <random>

#include "core/base/exception.h"
#include "core/io/clipboard.h"
#include "core/io/memory_stream.h"
#include "core/io/zlib_stream.h"
#include "core/xml/xml_item.h"
#include "tests/support/failure_message.h"
#include "tests/support/variable.h"

namespace fs = std::filesystem;

namespace {

// Save puts this in front of the root unless another encoding is asked for. In the bare form no
// line break follows it, so an expected text can simply be appended.
const std::string Declaration = "<?xml version=\"1.0\" encoding=\"utf-8\"?>";

std::string Saved(const ZXMLItem& item, ZXMLItem::Form form = ZXMLItem::Form::Bare) {
  ZMemoryStream stream;
  item.Save(stream, form);
  return {stream.GetBytes().begin(), stream.GetBytes().end()};
}

// Returns what the item's own Load returns: false for a document of nothing but blanks, which is
// no error. Damaged documents throw instead.
bool Load(ZXMLItem& item, const std::string& document) {
  ZMemoryStream stream;
  stream.SetData(document.data(), static_cast<int64_t>(document.size()));
  return item.Load(stream);
}

void LoadCompressed(ZXMLItem& item, const std::string& data) {
  ZMemoryStream stream;
  stream.SetData(data.data(), static_cast<int64_t>(data.size()));
  item.LoadCompressed(stream);
}

std::string Compressed(const std::string& text) {
  // Our own stream refuses what is too large to be read.
  const auto* source = reinterpret_cast<const Bytef*>(text.data());
  // compressBound gives the upper limit for the buffer. compress2 then overwrites size with the
  // length really used, and the string is cut to that, since leftover zeros would count as data.
  uLongf size = compressBound(text.size());
  std::string result(size, '\0');
  compress2(reinterpret_cast<Bytef*>(result.data()), &size, source, text.size(), 1);
  result.resize(size);
  return result;
}

std::string Repeated(const std::string& text, int count) {
  std::string result;
  for (int i = 0; i < count; i++) result += text;
  return result;
}

/// The message of a load that must fail and leave the item as it was.
template <class Load>
std::string Refusal(Load load) {
  // A name, an attribute and a subitem, so that the loss of any of them shows when the saved texts
  // are compared.
  ZXMLItem item("kept");
  item.SetAttribute("x", 1);
  item.AddSubItem("below");
  std::string before = Saved(item);
  // Remains if load returns normally. Callers can therefore also use Refusal to check that a load
  // without an exception left the item alone.
  std::string message = "no exception";
  try {
    load(item);
  } catch (const ZException& e) {
    message = e.message.ToUTF8();
  }
  EXPECT_EQ(Saved(item), before);
  return message;
}

}  // namespace

// The expected texts show the rules of reading. Runs of blanks in text become one, and text on
// both sides of a subelement is joined in front of it. In an attribute blanks stay but line breaks
// vanish, so "1\n2\r\n 3" becomes "12 3". Apostrophes do not delimit values and are kept as part
// of them. An unknown reference such as &eacute; stays literal text, so its ampersand is escaped
// when saved.
TEST(XMLDocument, Reads) {
  struct {
    const char* document;
    const char* expected;
  } cases[] = {
      {"<a/>", "<a/>"},
      {"\xEF\xBB\xBF<a/>", "<a/>"},
      {"<?xml version=\"1.0\"?>\n<!DOCTYPE a>\n<!-- <b> - -->\n<a x = 'y' z=1.5>\n</A >",
       R"(<a x="&apos;y&apos;" z="1.5"/>)"},
      // blanks
      {"<a>  one\r\n\ttwo <b/> three\n</a>", "<a>one two three<b/></a>"},
      {"<a x=\"1\n2\r\n 3\"/>", R"(<a x="12 3"/>)"},
      {"<a x=\" <b/> > \"/>", R"(<a x=" &lt;b/&gt; &gt; "/>)"},
      // references
      {"<a x=\"&lt;&GT;&amp;lt;&quot;&apos;&#10;.\">&lt; &eacute; &amp &amp;amp;</a>",
       R"(<a x="&lt;&gt;&amp;lt;&quot;&apos;&#10;.">&lt; &amp;eacute; &amp;amp &amp;amp;</a>)"},
      {"<a>x<![CDATA[ <b>&amp;\n ]]>y<![OTHER[z]]></a>", "<a>x &lt;b&gt;&amp;amp; y</a>"},
      // names are equal in any case, and whatever their accents; a repeated attribute stays
      {"<a><B></b></A>", "<a><B/></a>"},
      {"<\xC3\xA9t\xC3\xA9></ete>", "<\xC3\xA9t\xC3\xA9/>"},
      {"<a c=1 b=2 B=3 a=4/>", R"(<a a="4" B="3" b="2" c="1"/>)"},
      // damaged names can be saved again
      {"<a><\xF1 \xF1=1></\xF1></a>", R"(<a><_ _="1"/></a>)"},
      // forgiven
      {"<a/><b/>&<", "<a/>"},
      {"<a><b>text", "<a><b>text</b></a>"},
      {"<a><>x<=</a>", "<a>x</a>"},
  };
  for (auto& c : cases) {
    ZXMLItem item;
    EXPECT_TRUE(Load(item, c.document)) << c.document;
    // Saving sorts the attributes by name without regard to case. Of equal names the one read last
    // comes first: c=1 b=2 B=3 a=4 is written as a, B, b, c.
    EXPECT_EQ(Saved(item), Declaration + c.expected) << c.document;
  }
}

TEST(XMLDocument, RefusesAndKeepsTheOldContent) {
  const std::string invalid = "Invalid file contents. ";
  struct {
    std::string document;
    std::string message;
  } cases[] = {
      {"<", invalid + "No element name found."},
      {"<a /x>", invalid + "Invalid element finishing sequence."},
      {"<a \"x\">", invalid + "Special character found where attribute expected."},
      {"<a x>", invalid + "Invalid character found where attribute expected."},
      {"<a x", invalid + "Invalid character found where attribute expected."},
      {"<?xml free text?>", invalid + "Invalid character found where attribute expected."},
      {"<?xml ?x>", invalid + "Invalid character found where attribute expected."},
      {"<a ? x>", invalid + "Invalid special element sequence."},
      {"<a></a x>", invalid + "Invalid closing element syntax."},
      {"<a><b></a>", invalid + "Invalid closing element name."},
      {"</a>", invalid + "Invalid closing element name."},
      {"<a x=\"1>", invalid + "No ending delimiter found."},
      {"<a><!-- x", invalid + "No ending delimiter found."},
      {"text<a/>", "Text outside of any element."},
      {"<!-- nothing -->", "The XML does not contain any elements."},
      {Repeated("<a>", 100'000), invalid + "Elements are nested too deeply."},
      {Repeated("<a>", 257) + Repeated("</a>", 257), invalid + "Elements are nested too deeply."},
      {"<?xml encoding=\"klingon\"?>\n<a/>", "No codec found for encoding klingon."},
  };
  for (auto& c : cases) {
    // One of the documents is 300,000 characters long and would flood the output of a failed
    // check.
    std::string shown = c.document.substr(0, 60);
    EXPECT_EQ(Refusal([&](ZXMLItem& item) { Load(item, c.document); }), c.message) << shown;
    // The same document in compressed form has to give the same message, so both ways of loading
    // must keep to the same rules.
    EXPECT_EQ(Refusal([&](ZXMLItem& item) { LoadCompressed(item, Compressed(c.document)); }), c.message) << shown;
  }
  ZXMLItem item;
  // Exactly 256 levels are accepted. The table above holds the other side of the limit, 257
  // levels, which are refused although each element is closed.
  EXPECT_TRUE(Load(item, Repeated("<a>", 256) + Repeated("</a>", 256)));
  // A document of blanks makes Load return false without throwing, and the old content must
  // survive that as well.
  EXPECT_EQ(Refusal([](ZXMLItem& kept) { EXPECT_FALSE(Load(kept, " \n ")); }), "no exception");
  EXPECT_EQ(Refusal([](ZXMLItem& kept) { LoadCompressed(kept, ""); }), "The XML does not contain any elements.");
}

// Saving has the same depth limit as loading; otherwise a document could be written that nobody
// can open again. The 256 levels of item pass, and one more element around them makes 257.
TEST(XMLDocument, RefusesToSaveWhatItCouldNotLoad) {
  ZXMLItem item, larger("a");
  for (const auto form : {ZXMLItem::Form::Indented, ZXMLItem::Form::Bare}) {
    EXPECT_TRUE(Load(item, Repeated("<a>", 256) + Repeated("</a>", 256)));
    EXPECT_TRUE(Load(larger, Saved(item, form)));
    // The load above filled larger with 256 levels, so it starts afresh as a single element before
    // item is put below it.
    larger = ZXMLItem("a");
    larger.AddSubItem(item);
    EXPECT_EQ(MessageOf([&] { Saved(larger, form); }), "Elements are nested too deeply.");
  }
}

TEST(XMLDocument, RefusesDamagedCompressedDocuments) {
  ZXMLItem item("settings");
  for (int i = 0; i < 2000; i++) item.AddSubItem("band").SetAttribute("gain", i * 0.37);
  std::string data = Compressed(Saved(item));
  ZXMLItem loaded;
  LoadCompressed(loaded, data);
  EXPECT_EQ(Saved(loaded), Saved(item));
  // A fixed seed gives the same cuts and flipped bits in each run, so a failure can be repeated.
  std::mt19937 random(3);
  for (int i = 0; i < 60; i++) {
    // The length lies between 2 and one less than the full size. The two bytes of the zlib header
    // are thus kept, and at least the last byte is missing.
    std::string cut = data.substr(0, random() % (data.size() - 2) + 2);
    EXPECT_EQ(Refusal([&](ZXMLItem& kept) { LoadCompressed(kept, cut); }),
              "Source compressed stream has invalid content.");
    std::string damaged = data;
    // Flips one bit somewhere behind the header. The damage may come to light at different points,
    // so the check below asks for an exception but not for a certain message.
    damaged[2 + random() % (data.size() - 2)] ^= 1 << random() % 8;
    EXPECT_NE(Refusal([&](ZXMLItem& kept) { LoadCompressed(kept, damaged); }), "no exception");
  }
  // 65 MiB of blanks shrink to less than 400,000 bytes. The limit must therefore apply to the
  // inflated size, as the size of the input tells nothing.
  std::string bomb = Compressed("<a>" + std::string(65 << 20, ' ') + "</a>");
  EXPECT_LT(bomb.size(), 400'000u);
  EXPECT_EQ(Refusal([&](ZXMLItem& kept) { LoadCompressed(kept, bomb); }),
            "Invalid file contents. The compressed data is too large.");
}

// The bare form has no line breaks at all. The compact one breaks the line after the declaration,
// after the root and after its direct subitems, and leaves deeper levels on one line. The indented
// one gives tags and text lines of their own, with a tab for each level.
TEST(XMLDocument, Forms) {
  ZXMLItem a("a");
  a.SetAttribute("x", 1);
  a.AddSubItem("b").text = "hi";
  a.AddSubItem("c").AddSubItem("d");
  EXPECT_EQ(Saved(a, ZXMLItem::Form::Bare), Declaration + "<a x=\"1\"><b>hi</b><c><d/></c></a>");
  EXPECT_EQ(Saved(a, ZXMLItem::Form::Compact), Declaration + "\n<a x=\"1\"><b>hi</b>\n<c><d/></c>\n</a>\n");
  EXPECT_EQ(Saved(a, ZXMLItem::Form::Indented),
            Declaration + "\n<a x=\"1\">\n\t<b>\n\t\thi\n\t</b>\n\t<c>\n\t\t<d/>\n\t</c>\n</a>\n");

  // Long texts are broken at blanks, behind 60 characters; other blanks at a break would be lost.
  ZXMLItem text("t");
  // The width is counted in characters, not bytes: 59 accented letters and the x are 60 characters
  // but 119 bytes. The first break is thus due at the blank before "second".
  text.text = ZString::FromUTF8(Repeated("\xC3\xA9", 59) + "x second" + Repeated(" line", 12) + " and the last of it");
  std::string wrapped = Saved(text, ZXMLItem::Form::Indented);
  EXPECT_NE(wrapped.find(Repeated("\xC3\xA9", 59) + "x\n\tsecond line"), wrapped.npos) << wrapped;
  ZXMLItem loaded;
  Load(loaded, wrapped);
  // Reading turns the line break and its tab back into one blank, so wrapping does not change the
  // text.
  EXPECT_EQ(loaded.text, text.text);

  // Indentation stops growing at 32 tabs. The innermost element lies 40 levels below the root, and
  // the search starts with a line break, so it matches exactly 32 tabs and no more.
  ZXMLItem deep("r");
  ZXMLItem* item = &deep;
  for (int i = 0; i < 40; i++) item = &item->AddSubItem("r");
  EXPECT_NE(Saved(deep, ZXMLItem::Form::Indented).find("\n" + std::string(32, '\t') + "<r/>"), std::string::npos);
}

// Characters that cannot stand in a name are replaced by underscores, one for one: the blank, the
// slash and both quotes of the root's name give Gain_1__x_. Values must come back exactly. A raw
// line break would be dropped from an attribute and become a blank in text, so Save has to write
// it as something else.
TEST(XMLDocument, EverythingSavedCanBeRead) {
  ZXMLItem item("Gain 1/\"x\"");
  item.SetAttribute("?a<b", "&<>'\"\n end ");
  item.SetAttribute(" ", ZString::FromUTF8("\xF0\x9F\x98\x80 \xC3\xA9"));
  item.AddSubItem("?").text = "a\nb &amp; c";
  for (auto form : {ZXMLItem::Form::Bare, ZXMLItem::Form::Compact, ZXMLItem::Form::Indented}) {
    ZXMLItem loaded;
    ASSERT_TRUE(Load(loaded, Saved(item, form)));
    EXPECT_EQ(loaded.name, "Gain_1__x_");
    EXPECT_EQ(loaded.GetAttribute("_a_b"), "&<>'\"\n end ");
    EXPECT_EQ(loaded.GetAttribute("_").ToUTF8(), "\xF0\x9F\x98\x80 \xC3\xA9");
    EXPECT_EQ(loaded.GetRequiredSubItem("_").text, "a\nb &amp; c");
  }
  item.AddSubItem("");
  EXPECT_THROW(Saved(item), ZException);
  ZXMLItem hex;
  hex.LoadFromHexText(ZXMLItem("x").ToHexText(true), true);
  EXPECT_EQ(hex.name, "x");
}

TEST(XMLDocument, Encodings) {
  ZXMLItem item("a"), loaded;
  item.text = ZString::FromUTF8("\xC5\xBElu\xC5\xA5 \xC3\xA9");
  // Part of a file's name, as PathFromSystem gives it
  item.SetAttribute("path", ZString::FromWide(u"\xDBFF\xDE22"));
  // The string has three units with a zero in the middle, hence the explicit length. The zero is
  // dropped on the way, which leaves "ab".
  item.AddSubItem(ZString::FromUTF8("\xE4\xB8\xAD")).SetAttribute("x", ZString::FromWide({u"a\0b", 3}));
  for (const char* encoding : {"utf-16", "windows-1250", "UTF8"})
    for (auto form : {ZXMLItem::Form::Bare, ZXMLItem::Form::Indented}) {
      ZMemoryStream stream;
      item.Save(stream, form, encoding);
      // Load reads from the current position, which is behind the written data after Save.
      stream.Seek(0);
      EXPECT_TRUE(loaded.Load(stream));
      EXPECT_EQ(loaded.text.ToUTF8(), item.text.ToUTF8()) << encoding;
      ASSERT_EQ(loaded.GetSubItems().Count(), 1) << encoding;
      // The subitem is taken by its index because windows-1250 has no character for its name, so
      // the name need not survive there.
      EXPECT_EQ(loaded.GetSubItems()[0].GetAttribute("x"), "ab") << encoding;
    }
  EXPECT_TRUE(Load(loaded, "<?xml encoding=\"iso-8859-1\"?>\r\n<a>\xE9</a>"));
  EXPECT_EQ(loaded.text.ToUTF8(), "\xC3\xA9");
  // Without a mark, the declaration's line is plain text.
  EXPECT_TRUE(Load(loaded, std::string("<?xml encoding=\"utf-16\"?>\n<\0b\0/\0>\0", 34)));
  // The 34 bytes loaded above are 26 of plain declaration, line break included, and 8 of
  // little-endian UTF-16 for the element. The explicit length keeps the zeros, at the first of
  // which the string would otherwise end.
  EXPECT_EQ(loaded.name, "b");
  EXPECT_THROW(item.Save(*std::make_unique<ZMemoryStream>(), ZXMLItem::Form::Bare, "klingon"), ZException);
}

TEST(XMLDocument, Clipboard) {
  ZXMLItem item("a"), pasted("b");
  const uint32_t format = RegisterClipboardType("xml_document_test");
  item.CopyToClipboard(format);
  pasted.PasteFromClipboard(format);
  EXPECT_EQ(pasted.name, "a");
  // Replaces what was copied, so the clipboard no longer holds the registered format and pasting
  // has to throw.
  ZClipboard::SetText("text");
  EXPECT_THROW(pasted.PasteFromClipboard(format), ZException);
}

// Many languages write 0.5 as 0,5, and a host may set one of them for the whole process.
TEST(XMLDocument, NumbersInAnyLanguage) {
  // The random number keeps test runs at the same time out of each other's folders.
  const fs::path folder = fs::temp_directory_path() / ("locale_" + std::to_string(std::random_device()()));
  fs::create_directory(folder);
  std::ofstream(folder / "source")
      << "LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \"\"\ngrouping -1\nEND LC_NUMERIC\n";
  const std::string command =
      "cd '" + folder.string() + "' && localedef -c -i source -f ISO-8859-1 ./comma 2>/dev/null";
  // It warns of all that the source leaves out.
  [[maybe_unused]] const int warnings = std::system(command.c_str());
  // setlocale searches the folder in LOCPATH, so this must be set before the call that asks for
  // the locale just built.
  const ScopedVariable locales("LOCPATH", folder.string());
  const bool hasComma = std::setlocale(LC_NUMERIC, "comma") != nullptr;
  char shown[8];
  std::snprintf(shown, sizeof shown, "%.1f", 0.5);
  ZXMLItem item("a"), loaded;
  item.SetAttribute("x", 0.5);
  Load(loaded, Saved(item));
  // A parser bound to the locale would stop at the point of "0.5" and return 0. The default of 7
  // would show that the attribute was not found or not understood.
  const double number = loaded.GetDouble("x", 7, -100, 100);
  // The locale belongs to the whole process. It is reset and the folder removed before the first
  // check, so that neither a skip nor a failure leaves them to later tests.
  std::setlocale(LC_NUMERIC, "C");
  fs::remove_all(folder);
  if (!hasComma) GTEST_SKIP() << "This system can make no locale.";
  EXPECT_STREQ(shown, "0,5");
  EXPECT_EQ(loaded.GetAttribute("x"), "0.5");
  EXPECT_EQ(number, 0.5);
}

TEST(XMLDocument, Files) {
  fs::path file = fs::temp_directory_path() / ("xml_document_test_" + std::to_string(std::random_device()()));
  ZString path = ZString::FromUTF8(file.string());
  ZXMLItem item("a"), loaded;
  item.AddSubItem("b").text = "text";
  bool incomplete = true;
  item.SaveToFile(path);
  loaded.LoadFromFile(path, &incomplete);
  EXPECT_EQ(Saved(loaded), Saved(item));
  EXPECT_FALSE(incomplete);
  // The cut reaches into the closing tag of the root. Open elements are closed at the end of the
  // data, so the content is complete and just the flag tells of the damage.
  fs::resize_file(file, fs::file_size(file) - 5);
  loaded.LoadFromFile(path, &incomplete);
  EXPECT_EQ(Saved(loaded), Saved(item));
  EXPECT_TRUE(incomplete);

  // What follows the root is ignored, but it is reported as a loss if it is an element or text.
  // Comments and blanks are not.
  for (const auto& [rest, isLost] : {std::pair("\n<!-- the end -->\n", false), {"<a/>", true}, {"rest", true}}) {
    item.SaveToFile(path);
    std::ofstream(file, std::ios::app) << rest;
    loaded.LoadFromFile(path, &incomplete);
    EXPECT_EQ(Saved(loaded), Saved(item));
    EXPECT_EQ(incomplete, isLost) << rest;
  }

  item.SaveCompressedToFile(path);
  // LoadFromFile is not told that the file is compressed; it has to find out by itself.
  loaded.LoadFromFile(path, &incomplete);
  EXPECT_EQ(Saved(loaded), Saved(item));
  const auto compressedSize = fs::file_size(file);
  item.SaveToFile(path, ZXMLItem::Form::Bare, "utf-16");
  // The first byte of the mark FF FE, which stands for little-endian UTF-16.
  EXPECT_EQ(std::ifstream(file).get(), 0xFF);
  item.SaveCompressedToFile(path, "utf-16");
  EXPECT_GT(fs::file_size(file), compressedSize);
  loaded.LoadFromFile(path);
  EXPECT_EQ(Saved(loaded), Saved(item));
  // A failed save leaves the file.
  item.AddSubItem("");
  EXPECT_THROW(item.SaveToFile(path), ZException);
  loaded.LoadFromFile(path);
  EXPECT_EQ(loaded.GetSubItems().Count(), 1);
  // The type matters: 8 << 30 would overflow an int.
  fs::resize_file(file, int64_t{8} << 30);  // not read into memory
  EXPECT_EQ(MessageOf([&] { loaded.LoadFromFile(path); }), "Invalid file contents. The file is too large.");
  std::ofstream(file) << std::string(3, '\0') << " ftypisom";
  // At 1000 MiB the file is not refused for its size. The message must come from its first bytes,
  // and the time limit below shows that the rest is not worked through first.
  fs::resize_file(file, int64_t{1000} << 20);
  const std::clock_t start = std::clock();  // of this process alone
  EXPECT_EQ(MessageOf([&] { loaded.LoadFromFile(path); }), "Text outside of any element.");
  EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC / 5);
  fs::remove(file);
}

TEST(XMLDocument, SortsManyAttributesInReasonableTime) {
  // Inserting them one by one would take many minutes, and the test would time out.
  ZXMLItem item;
  // There are 600,003 attributes, almost all with the same name. Equal names are ordered from last
  // to first, so "last" is at the front, "first" at the very end, and a lookup of b finds
  // "second".
  ASSERT_TRUE(Load(item, "<a b=first" + Repeated(" a=1", 600'000) + " A=last B=second />"));
  EXPECT_EQ(item.GetAttributes().front().value, "last");
  EXPECT_EQ(item.GetAttributes().back().value, "first");
  EXPECT_EQ(item.GetAttribute("b"), "second");
}

TEST(XMLDocument, RefusesMoreThanTwoMillionElementsAndAttributes) {
  ZXMLItem item;
  // Each b counts four times, once for itself and once for each attribute, which makes 2,000,000.
  // The root is one too many.
  const std::string message = MessageOf([&] { Load(item, "<a>" + Repeated("<b c=1 d=1 e=1 />", 500'000) + "</a>"); });
  EXPECT_TRUE(message.starts_with("Invalid file contents. ")) << message;

  // Nor are they saved. The declaration counts too.
  EXPECT_TRUE(Load(item, "<a>" + Repeated("<b c=1 d=1 e=1 />", 499'999) + "</a>"));
  // 499,999 times four and the root are 1,999,997. The declaration adds itself and its two
  // attributes, which gives exactly two million, so a single further element is refused.
  const std::string largest = Saved(item);
  item.AddSubItem("b");
  EXPECT_EQ(MessageOf([&] { Saved(item); }), "Too many elements and attributes.");
  EXPECT_TRUE(Load(item, largest));
}

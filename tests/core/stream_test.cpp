/*
 * Exercises the stream classes and what is built on them: line reading, memory buffers, the
 * buffered writer and reader, encodings, hex and hashes. Source implements nothing but Read, so it
 * shows what the base class can do with that alone, and several cases run on it and on a memory
 * stream to compare the two. Small local streams record what they receive or fail on purpose.
 * MessageOf turns an expected exception into its text.
 */
#include "core/io/stream.h"

#include <gtest/gtest.h>

#include "core/base/exception.h"
#include "core/io/buffered_stream.h"
#include "core/io/console_stream.h"
#include "core/io/hash_stream.h"
#include "core/io/hexa.h"
#include "core/io/memory_stream.h"
#include "core/text/encoding.h"
#include "tests/support/failure_message.h"

namespace {

/// Offers reading alone, a few bytes at a time when asked to.
class Source final : public ZStream {
 public:
  explicit Source(std::string bytes) : bytes(std::move(bytes)) {}
  int64_t Read(void* data, int64_t count) override {
    // The copy stops at the end of the bytes, so the answer is 0 once all have been read, and
    // `position` never passes the size that copy accepts.
    size_t n = bytes.copy(static_cast<char*>(data), static_cast<size_t>(count), position);
    position += n;
    return static_cast<int64_t>(n);
  }
  size_t position = 0;

 private:
  std::string bytes;
};

ZMemoryStream Memory(std::string_view text) {
  return ZMemoryStream(ZByteBuffer(std::vector<uint8_t>(text.begin(), text.end())));
}

std::string Text(const ZMemoryStream& stream) {
  return {stream.GetBytes().begin(), stream.GetBytes().end()};
}

}  // namespace

TEST(Stream, NamesTheServiceThatIsMissing) {
  Source stream("abc");
  EXPECT_EQ(MessageOf([&] { stream.Write("x", 1); }), "Service \"write to stream\" is not implemented.");
  // Seeking from the beginning needs the current position, which this stream cannot tell. A
  // forward seek from the current position works by reading on.
  EXPECT_EQ(MessageOf([&] { stream.Seek(0); }), "Service \"get stream position\" is not implemented.");
  EXPECT_EQ(MessageOf([&] { stream.Seek(-1, ZSeekOrigin::Current); }),
            "Service \"backward seek in a stream\" is not implemented.");
  stream.Seek(2, ZSeekOrigin::Current);
  EXPECT_EQ(stream.position, 2u);
  char byte[4];
  // One byte is left where two are asked for. It is used up by the failed read, so the next call
  // finds no line.
  EXPECT_EQ(MessageOf([&] { stream.ReadExact(byte, 2); }), "Could not read required data from stream.");
  EXPECT_EQ(MessageOf([&] { stream.ReadLineRequired(); }), "Could not load a line from stream.");
}

TEST(Stream, ReadsLines) {
  struct {
    const char* text;
    size_t size;
    // The capacity includes the terminator, so 4 gives pieces of 3 characters. After "abc" and
    // "def" only the line end is left, which counts as an empty line of its own.
    int capacity;
    std::vector<std::pair<std::string, ZStream::LineStatus>> lines;
  } cases[] = {
      {"ab\r\ncd", 6, 10, {{"ab", ZStream::LineStatus::Line}, {"cd", ZStream::LineStatus::Line}}},
      {"abcdef\n",
       7,
       4,
       {{"abc", ZStream::LineStatus::BufferFull},
        {"def", ZStream::LineStatus::BufferFull},
        {"", ZStream::LineStatus::Line}}},
      {"\n\nx",
       3,
       10,
       {{"", ZStream::LineStatus::Line}, {"", ZStream::LineStatus::Line}, {"x", ZStream::LineStatus::Line}}},
      {"", 0, 10, {}},
  };
  for (auto& c : cases) {
    Source plain(std::string(c.text, c.size));
    ZMemoryStream memory = Memory({c.text, c.size});
    for (ZStream* stream : {static_cast<ZStream*>(&plain), static_cast<ZStream*>(&memory)}) {
      char line[16];
      for (auto& [text, status] : c.lines) {
        EXPECT_EQ(stream->ReadLine(line, c.capacity), status) << c.text;
        EXPECT_EQ(line, text);
      }
      EXPECT_EQ(stream->ReadLine(line, c.capacity), ZStream::LineStatus::AtEnd) << c.text;
    }
  }
  ZMemoryStream memory = Memory("abc");
  char noRoom[] = "?!";
  // Room for one character takes just the terminator, and the character behind it must stay
  // untouched.
  EXPECT_EQ(memory.ReadLine(noRoom, 1), ZStream::LineStatus::BufferFull);
  EXPECT_EQ(std::string(noRoom, 2), std::string("\0!", 2));

  std::string text(600, 'x');
  text += "\xC3\xA9\n\n";
  Source longLine(text);
  ZString line;
  EXPECT_TRUE(longLine.ReadTextLine(line));
  EXPECT_EQ(line.ToUTF8() + "\n\n", text);
  EXPECT_TRUE(longLine.ReadTextLine(line));
  EXPECT_TRUE(line.IsEmpty());
  // The text ends with a line end, and that does not open one more line.
  EXPECT_FALSE(longLine.ReadTextLine(line));
}

TEST(Stream, ReadsAllText) {
  // The length is given because the text contains a zero byte, at which a plain literal would end.
  EXPECT_EQ(Source(std::string("a\r\n\0b\x01\t\xC3\xA9", 9)).ReadAllText().ToUTF8(), "a\n\nb\t\xC3\xA9");
  std::string large(3'000'001, 'x');
  EXPECT_EQ(Source(large).ReadRest(), large);
}

TEST(MemoryStream, WritesReadsAndSeeks) {
  ZMemoryStream stream = Memory("abc");
  stream.Seek(2);
  // Writing at 2 replaces the "c" and extends the stream to 6 bytes.
  stream.Write("1234", 4);
  EXPECT_EQ(Text(stream), "ab1234");
  EXPECT_TRUE(stream.IsEnd());
  struct {
    int64_t offset;
    ZSeekOrigin origin;
    // Positions are kept between 0 and the size 6, and each seek starts where the one before it
    // ended. The extreme offsets must not overflow when added to the position, and 1 << 32 must
    // not be cut to 32 bits, where it would become 0.
    int64_t position;
  } seeks[] = {{-5, ZSeekOrigin::Begin, 0},
               {3, ZSeekOrigin::Begin, 3},
               {-20, ZSeekOrigin::Current, 0},
               {5, ZSeekOrigin::End, 6},
               {INT64_MAX, ZSeekOrigin::Current, 6},
               {INT64_MIN, ZSeekOrigin::End, 0},
               {int64_t{1} << 32, ZSeekOrigin::Begin, 6}};
  for (auto& s : seeks) {
    stream.Seek(s.offset, s.origin);
    EXPECT_EQ(stream.GetPosition(), s.position) << s.offset;
  }
  char bytes[10];
  stream.Seek(0);
  EXPECT_EQ(stream.Read(bytes, -3), 0);
  EXPECT_EQ(stream.Read(bytes, 10), 6);
  EXPECT_EQ(stream.Read(bytes, 10), 0);
  ZMemoryStream padded;
  padded.WritePadding(2500);
  padded.WritePadding(-5);
  EXPECT_EQ(padded.GetSize(), 2500);
}

TEST(MemoryStream, CopiesSharedBuffersOnWrite) {
  const char attached[] = "attached";
  ZMemoryStream stream;
  stream.SetData(attached, 8);
  // This buffer is taken before the first write, which must change neither the attached array nor
  // its size.
  ZByteBuffer copied = stream.GetBuffer();
  stream.Write("X", 1);
  EXPECT_EQ(Text(stream), "Xttached");
  EXPECT_STREQ(attached, "attached");
  ZByteBuffer shared = stream.GetBuffer();
  // Taking the buffer shares its bytes. The next write therefore has to move the stream to a copy,
  // so that `shared` still reads "Xttached".
  EXPECT_EQ(shared.Data(), stream.GetBytes().data());
  stream.Write("YZ", 2);
  EXPECT_EQ(Text(stream), "XYZached");
  EXPECT_EQ(std::string(shared.View().begin(), shared.View().end()), "Xttached");
  EXPECT_EQ(copied.Size(), 8);
}

TEST(ConsoleStream, WritesUTF8) {
  testing::internal::CaptureStdout();
  ZConsoleStream().WriteLine(ZString::FromUTF8("\xC3\xA9"));
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "\xC3\xA9\n");
}

TEST(Stream, SwapsTheBytesOfWholeUnits) {
  // Bytes are reversed within each full unit, and a rest too short for one stays as it is: width 3
  // gives "321", "654" and the lone "7". Widths 1 and 5 change nothing.
  const std::pair<int, std::string> cases[] = {
      {1, "1234567"}, {2, "2143657"}, {3, "3216547"}, {4, "4321567"}, {5, "1234567"}};
  for (const auto& [width, expected] : cases) {
    std::string bytes = "1234567";
    SwapByteOrder({reinterpret_cast<uint8_t*>(bytes.data()), bytes.size()}, width);
    EXPECT_EQ(bytes, expected);
  }
}

TEST(MemoryStream, FullLinesEndAsInOtherStreams) {
  Source plain("abc");
  ZMemoryStream memory = Memory("abc");
  char line[4];
  for (ZStream* stream : {static_cast<ZStream*>(&plain), static_cast<ZStream*>(&memory)}) {
    // The three characters fill the buffer before a line end is seen. The next call must report
    // the end and not an empty line.
    EXPECT_EQ(stream->ReadLine(line, 4), ZStream::LineStatus::BufferFull);
    EXPECT_EQ(stream->ReadLine(line, 4), ZStream::LineStatus::AtEnd);
  }
}

TEST(Hexa, EncodesTheWholeStream) {
  ZMemoryStream written;
  written.Write("AB", 2);
  // After writing, the stream stands at its end, yet the digits start with its first byte.
  EXPECT_EQ(EncodeHexFromStream(written, false), "4142");
}

TEST(StreamWriter, WritesPendingBytesOnce) {
  struct Target final : ZStream {
    void Write(const void* data, int64_t count) override {
      // The piece is noted before the refusal, so the list also shows attempts that failed.
      pieces.emplace_back(static_cast<const char*>(data), static_cast<size_t>(count));
      if (refuses) throw ZException("Full.");
    }
    std::vector<std::string> pieces;
    bool refuses = false;
  } target;
  {
    ZStreamWriter writer(target);
    writer.Write("ab");
    writer.Write("cd");
    writer.ReleaseBuffer();
    // The writer passes on at most 1024 bytes at a time. The remaining 476 go out when it is
    // destroyed at the end of the scope.
    writer.Write(std::string(1500, 'x'));
  }
  EXPECT_EQ(target.pieces, (std::vector<std::string>{"abcd", std::string(1024, 'x'), std::string(476, 'x')}));
  target.pieces.clear();
  target.refuses = true;
  {
    ZStreamWriter writer(target);
    writer.Write("ab");
    // Bytes that were refused are given up. Were they kept, "ab" would turn up again with "cd" in
    // the list below.
    EXPECT_EQ(MessageOf([&] { writer.ReleaseBuffer(); }), "Full.");
    writer.Write("cd");
    EXPECT_EQ(MessageOf([&] { writer.Close(); }), "Full.");
  }
  EXPECT_EQ(target.pieces, (std::vector<std::string>{"ab", "cd"}));
}

TEST(Encoding, ReadsAndWritesStreams) {
  const struct {
    const char* codec;
    const char* name;
    // In UTF-16 these characters contain the bytes 0x0D and 0x00, which must be taken neither for
    // a line end nor for the end of the text.
    std::u16string text;
    std::string bytes;
  } cases[] = {{"", "ascii", u"\u00E9", "\xE9\n"},
               {"utf-8", "utf8", u"\u00E9", "\xC3\xA9\n"},
               {"utf-16", "utf16", u"\u010D\u0100", std::string("\xFF\xFE\x0D\x01\x00\x01\n\0", 8)},
               {"latin2", "ISO-8859-2", u"\u010D", "\xE8\n"}};
  for (const auto& c : cases) {
    const ZEncoding codec = ZEncoding::GetCodec(c.codec);
    EXPECT_EQ(codec.GetName(), c.name);
    ZMemoryStream stream;
    codec.WriteHeader(stream);
    {
      // The writer holds bytes back, so its scope has to end before the stream is compared.
      ZStreamWriter writer(stream);
      codec.WriteLine(writer, ZString::FromWide(c.text));
    }
    EXPECT_EQ(Text(stream), c.bytes);
    stream.Seek(0);
    codec.ReadHeader(stream);
    ZStreamReader reader(stream);
    ZString line;
    EXPECT_TRUE(codec.ReadLine(reader, line));
    EXPECT_EQ(line, codec.Decode(codec.GetName() == "ascii" ? "\xE9" : codec.Encode(ZString::FromWide(c.text))));
    EXPECT_FALSE(codec.ReadLine(reader, line));
  }

  const ZEncoding utf8 = ZEncoding::GetCodec("utf8"), utf16 = ZEncoding::GetCodec("utf16");
  // The literal is split because "ab" would otherwise be read as more digits of the escape \xBF.
  // No header is read first, so ReadLine itself has to drop the mark.
  Source source(
      "\xEF\xBB\xBF"
      "ab\r\ncd");
  ZStreamReader reader(source);
  ZString line;
  EXPECT_TRUE(utf8.ReadLine(reader, line));
  EXPECT_EQ(line, "ab");
  EXPECT_TRUE(utf8.ReadLine(reader, line));
  EXPECT_EQ(line, "cd");
  EXPECT_FALSE(utf8.ReadLine(reader, line));
  // A mark in the other byte order is refused, and so is one cut off after its first byte.
  Source reversed("\xFE\xFF"), cut("\xFF");
  EXPECT_EQ(MessageOf([&] { utf16.ReadHeader(reversed); }), "Invalid UTF8 header.");
  EXPECT_EQ(MessageOf([&] { utf16.ReadHeader(cut); }), "Could not read required data from stream.");
  // A failure is not the end of the data.
  struct Broken final : ZStream {
  } broken;
  // Broken implements no reading at all, so the exception from the base class must reach the
  // caller.
  ZStreamReader failing(broken);
  EXPECT_NE(MessageOf([&] { utf8.ReadLine(failing, line); }), "");
}

TEST(HexaStream, SeeksInDigitsAndForgetsHalfAByte) {
  ZMemoryStream digits;
  // Seven digits make three bytes and half of a fourth, which is left out.
  digits.SetData("4142434", 7);
  ZHexaStream stream(digits);
  EXPECT_EQ(stream.ReadRest(), "ABC");
  // Positions count digits, so 2 is the start of the second byte. The half byte left from before
  // must be forgotten, or it would pair with the next digit.
  stream.Seek(2);
  EXPECT_EQ(stream.ReadRest(), "BC");
}

TEST(HashStream, HandsOverWholeBlocksAndStartsAnew) {
  struct Blocks final : ZHashStream {
    explicit Blocks(size_t size) : ZHashStream(size) {}
    // The class keeps the blocks it is given as its digest, so the tests can see just which bytes
    // were handed over.
    void TransformBlock(const uint8_t* bytes) override { seen.append(bytes, bytes + 2); }
    void WriteDigest(ZStream& target) const override { target.Write(seen.data(), GetDigestSize()); }
    int GetDigestSize() const override { return static_cast<int>(seen.size()); }
    std::string seen;
  } blocks(2);
  blocks.WriteString("A");
  // "B" completes the first block with the waiting "A", and "C" waits in turn. Only "AB" is in the
  // digest until Finish fills the second block with a zero.
  blocks.WriteString("BC");
  EXPECT_EQ(blocks.GetDigestHex(), "4142");
  blocks.Finish();
  EXPECT_EQ(blocks.GetDigestHex(), "41424300");
  EXPECT_EQ(MessageOf([] { Blocks(0).WriteString("A"); }), "Cryptographic hash stream has not been initialized.");

  ZMD5Stream md5;
  md5.WriteString("something else");
  // Initialize discards the earlier text, so the digest is that of "abc" alone.
  md5.Initialize();
  md5.WriteString("abc");
  md5.Finish();
  EXPECT_EQ(md5.GetDigestHex(), "900150983CD24FB0D6963F7D28E17F72");
  EXPECT_EQ(md5.GetDigestSize(), 16);
}

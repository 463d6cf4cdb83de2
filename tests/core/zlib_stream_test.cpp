/*
 * Checks the streams that convert data on its way: zlib compression, hexadecimal text and MD5
 * digests. Deflated and Inflated wrap a ZZLibStream around a memory stream, so that most
 * compression tests are a round trip or a message from a failed one. The other tests concentrate
 * on borders, where data ends within a byte, a block or a checksum.
 */
#include "core/io/zlib_stream.h"

#include <gtest/gtest.h>

#include "core/io/hash_stream.h"
#include "core/io/hexa.h"
#include "core/io/memory_stream.h"
#include "tests/support/failure_message.h"

namespace {

std::string Deflated(const std::string& text, int quality = 100) {
  // Declared before the stream that writes into it, so it is destroyed after it.
  ZMemoryStream memory;
  ZZLibStream stream;
  stream.OpenForWriting(memory, quality);
  stream.Write(text.data(), static_cast<int64_t>(text.size()));
  // Finish writes the end of the compressed data, and Close throws if it was left out. The order
  // of the two matters.
  stream.Finish();
  stream.Close();
  return {memory.GetBytes().begin(), memory.GetBytes().end()};
}

std::string Inflated(const std::string& data) {
  ZMemoryStream memory;
  memory.SetData(data.data(), static_cast<int64_t>(data.size()));
  ZZLibStream stream;
  stream.OpenForReading(memory);
  std::string result;
  // Smaller than most of the tested texts, so that inflating has to go on correctly over many
  // calls. Read returns 0 at the end, which stops the loop.
  char block[1024];
  while (int64_t count = stream.Read(block, sizeof block)) result.append(block, static_cast<size_t>(count));
  return result;
}

}  // namespace

TEST(ZLibStream, RoundTrips) {
  // Sizes around the blocks in which it is read and written.
  for (size_t size : {0, 1, 1023, 1024, 4096, 8192, 300'000}) {
    std::string text;
    // The top bytes of a simple generator look like noise, which hardly compresses, so the
    // compressed data fills several blocks too. The unsigned arithmetic wraps around and gives the
    // same text in each run.
    for (uint32_t x = 1; text.size() < size; x = x * 214013 + 2531011) text += static_cast<char>(x >> 24);
    EXPECT_EQ(Inflated(Deflated(text)), text) << size;
    EXPECT_EQ(Inflated(Deflated(text, 5)), text) << size;
  }
  // The zlib header for a window of 32 KB and the strongest compression, which shows that the
  // default quality of 100 reaches the highest level.
  EXPECT_EQ(Deflated("").substr(0, 2), "\x78\xDA");
}

TEST(ZLibStream, RefusesDamagedData) {
  std::string data = Deflated(std::string(100'000, 'x'));
  std::string invalid = "Source compressed stream has invalid content.";
  // The cuts fall before the header, inside it, within the data and inside the checksum at the
  // end.
  for (size_t size : {size_t{0}, size_t{1}, size_t{50}, data.size() - 1})
    EXPECT_EQ(MessageOf([&] { Inflated(data.substr(0, size)); }), invalid) << size;
  std::string damaged = data;
  // The last byte belongs to the checksum. The text itself would inflate without error, so this
  // fails only if the checksum is compared.
  damaged.back() ^= 1;
  EXPECT_EQ(MessageOf([&] { Inflated(damaged); }), invalid);
}

// The limit is inclusive and applies to the size before compression. Writing one byte more is
// refused at once, rather than leaving data that could not be read back.
TEST(ZLibStream, CompressesOnlyWhatCanBeInflated) {
  const std::string largest(ZZLibStream::LargestSize, 'x');
  EXPECT_EQ(Inflated(Deflated(largest, 20)).size(), largest.size());
  EXPECT_EQ(MessageOf([&] { Deflated(largest + "x", 20); }), "The data is too large to be compressed.");
}

TEST(ZLibStream, InsistsOnItsEnd) {
  ZMemoryStream memory;
  ZZLibStream stream;
  stream.OpenForWriting(memory);
  EXPECT_EQ(MessageOf([&] { stream.Close(); }), "ZLIB stream has not been terminated.");
}

TEST(Hexa, EncodesAndDecodes) {
  const uint8_t bytes[] = {0x00, 0x7F, 0xA5, 0xFF};
  EXPECT_EQ(EncodeHex(bytes, false), "007FA5FF");
  ZMemoryStream target;
  target.Write("0123456789", 10);
  DecodeHexToStream("ab12F", target, false);  // the odd digit is no byte
  // Decoding writes at the current position and leaves it there, so GetRemaining returns just the
  // decoded bytes.
  EXPECT_EQ(target.GetPosition(), 10);
  EXPECT_EQ(std::vector<uint8_t>(target.GetRemaining().begin(), target.GetRemaining().end()),
            (std::vector<uint8_t>{0xAB, 0x12}));
  DecodeHexToStream(EncodeHex(bytes, true), target, true);
  EXPECT_EQ(std::vector<uint8_t>(target.GetRemaining().begin(), target.GetRemaining().end()),
            std::vector<uint8_t>(bytes, bytes + 4));
  for (const char* text : {"12 4", "1G", "\xC3\xA9"})
    EXPECT_EQ(MessageOf([&] { DecodeHexToStream(text, target, false); }),
              "Invalid character to be converted to a number.");
  // Ten bytes from the start and four decoded ones. Both successful calls wrote from position 10,
  // the second over the two bytes of the first.
  EXPECT_EQ(target.GetSize(), 14);

  uint8_t memory[4] = {1, 2, 3, 4};
  DecodeHexToMemory("FFE", memory, false);
  // The odd digit E is dropped, and bytes for which there are no digits keep their old value.
  EXPECT_EQ(memory[0], 0xFF);
  EXPECT_EQ(memory[1], 2);
  DecodeHexToMemory("0102030405", memory, false);
  // Five bytes are given for four places; the fifth is ignored and not written past the end.
  EXPECT_EQ(memory[3], 4);
  EXPECT_EQ(MessageOf([&] {
              DecodeHexToMemory(EncodeHex({bytes, 3}, true), memory, true);
            }),
            "Value doesn't have correct format.");
}

TEST(Hexa, StreamKeepsHalvesOfBytes) {
  // Delivers three digits at a time.
  struct Slow final : ZStream {
    std::string digits = "007FA5FF12";
    int64_t Read(void* data, int64_t count) override {
      // The first piece, "007", ends in the middle of the byte 7F. ZHexaStream has to keep the 7
      // until the next piece brings the F.
      size_t n = digits.copy(static_cast<char*>(data), std::min<size_t>(3, static_cast<size_t>(count)));
      digits.erase(0, n);
      return static_cast<int64_t>(n);
    }
  } slow;
  ZHexaStream stream(slow);
  uint8_t bytes[8];
  EXPECT_EQ(stream.Read(bytes, 2), 2);
  // Ten digits are five bytes and two are already read, so three are returned although six were
  // asked for.
  EXPECT_EQ(stream.Read(bytes + 2, 6), 3);
  EXPECT_EQ(std::vector<uint8_t>(bytes, bytes + 5), (std::vector<uint8_t>{0x00, 0x7F, 0xA5, 0xFF, 0x12}));
}

// MD5 pads with at least one byte and an eight-byte length to blocks of 64. With 55 bytes this
// just fits into one block (55 + 1 + 8 = 64), 56 need a second one, and 64 fill the first
// completely.
TEST(MD5Stream, KnownDigests) {
  struct {
    std::string text;
    const char* digest;
  } cases[] = {
      {"", "D41D8CD98F00B204E9800998ECF8427E"},
      {"abc", "900150983CD24FB0D6963F7D28E17F72"},
      {std::string(55, 'a'), "EF1772B6DFF9A122358552954AD0DF65"},
      {std::string(56, 'a'), "3B0C8AC703F828B04C6C197006D17218"},
      {std::string(64, 'a'), "014842D480B571495A4A0363793F7367"},
      {"12345678901234567890123456789012345678901234567890123456789012345678901234567890",
       "57EDF4A22BE3C955AC49DA2E2107B67A"},
  };
  for (auto& c : cases) {
    ZMD5Stream whole, pieces;
    whole.Write(c.text.data(), static_cast<int64_t>(c.text.size()));
    // Writing byte by byte tests the collecting of partial blocks, which must give the same digest
    // as one large write.
    for (char byte : c.text) pieces.Write(&byte, 1);
    whole.Finish();
    pieces.Finish();
    EXPECT_EQ(whole.GetDigestHex(), c.digest) << c.text;
    EXPECT_EQ(pieces.GetDigestHex(), c.digest) << c.text;
  }
}

/*
 * Writes values, groups and settings to a VekMathStream and reads them back, from whole blocks as
 * well as from cut, altered and forged ones. Sample writes a fixed sequence and ReadSample reads
 * the same sequence with other types and groupings, so the two must be changed together; the
 * forgery test repeats that order in its own reader. Damaged input has to end in a
 * VekMathInputError. The last tests cover the level kept in a configuration and the text output
 * shared by several threads.
 */
#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <cstring>
#include <functional>
#include <limits>
#include <memory>
#include <random>
#include <thread>

#include "VekGuard.h"
#include "VekMathBox.h"
#include "VekMathInputError.h"
#include "VekMathPoint.h"
#include "VekMathStream.h"
#include "VekMathVector.h"
#include "VekMathVector2D.h"
#include "VekOzmOutput.h"
#include "VekSoftwareConfiguration.h"
#include "VekUnicodeString.h"

namespace {

using Bytes = std::vector<unsigned char>;

// A buffer one byte too small must yield 0 instead of a part of the block. The stream must not
// have length 0, or size() - 1 would wrap round.
Bytes BytesOf(const VekMathStream& stream) {
  Bytes bytes(stream.GetLength());
  EXPECT_EQ(stream.GetMemoryCopy(bytes.data(), bytes.size() - 1), 0u);
  EXPECT_EQ(stream.GetMemoryCopy(bytes.data(), bytes.size()), bytes.size());
  return bytes;
}

// Values of one kind are written and read in groups that have nothing to do with each other.
TEST(Streams, ValuesComeBackBitForBitInAnyGrouping) {
  // The fixed seed makes each run use the same values, so a failure can be repeated.
  std::mt19937_64 random(7);
  // Labels include an empty and a null one. The reader below passes \"other\" throughout, since
  // labels need not match.
  const char* const labels[] = {"", "Radius", "InputGeometry", nullptr};
  for (int round = 0; round < 200; ++round) {
    VekMathStream writer;
    std::vector<int> longs;
    std::vector<double> doubles;
    std::vector<VekMathPoint> points;
    // What was written in one go of the outer loop, summed over its parts: kind 0 stands for
    // integers, 1 for doubles, 2 for points.
    struct Stretch {
      int kind, count;
    };
    std::vector<Stretch> stretches;
    for (int i = 0; i < 10; ++i) {
      const int kind = static_cast<int>(random() % 3), parts = static_cast<int>(random() % 4) + 1;
      int total = 0;
      for (int p = 0; p < parts; ++p) {
        // May be 0, so empty writes occur between the others and must leave no trace for the
        // reader.
        const int count = static_cast<int>(random() % 5);
        const char* label = labels[random() % 4];
        std::vector<int> l;
        std::vector<double> d;
        std::vector<VekMathPoint> q;
        for (int k = 0; k < count; ++k) {
          l.push_back(static_cast<int>(random()));
          // Random bits include NaNs, which differ from themselves under ==. This and the -0.0
          // below, which equals 0.0, are why the results are compared with memcmp.
          d.push_back(std::bit_cast<double>(random()));
          q.emplace_back(std::bit_cast<double>(random()), -0.0, std::numeric_limits<double>::infinity());
        }
        if (kind == 0) writer.WriteLong(l.data(), count, label), longs.insert(longs.end(), l.begin(), l.end());
        if (kind == 1) writer.WriteDouble(d.data(), count, label), doubles.insert(doubles.end(), d.begin(), d.end());
        if (kind == 2) writer.WritePoint(q.data(), count, label), points.insert(points.end(), q.begin(), q.end());
        total += count;
      }
      stretches.push_back({kind, total});
    }
    const Bytes bytes = BytesOf(writer);
    VekMathStream reader(bytes.data(), bytes.size());
    size_t atLong = 0, atDouble = 0, atPoint = 0;
    for (auto [kind, left] : stretches)
      while (left > 0) {
        // Reads one to four values, but not beyond the stretch, as the next one may be of another
        // kind. Parts of 3 and 4 may come back as 2, 4 and 1.
        const int count = std::min(left, static_cast<int>(random() % 4) + 1);
        left -= count;
        int l[4];
        double d[4];
        VekMathPoint q[4];
        const size_t size = static_cast<size_t>(count);
        if (kind == 0) {
          reader.ReadLong(l, count, "other");
          ASSERT_EQ(std::memcmp(l, &longs[atLong], size * sizeof *l), 0);
          atLong += size;
        } else if (kind == 1) {
          reader.ReadDouble(d, count, "other");
          ASSERT_EQ(std::memcmp(d, &doubles[atDouble], size * sizeof *d), 0);
          atDouble += size;
        } else {
          reader.ReadPoint(q, count, "other");
          ASSERT_EQ(std::memcmp(q, &points[atPoint], size * sizeof *q), 0);
          atPoint += size;
        }
      }
    // Nothing may be left over, neither values nor traces of empty writes.
    EXPECT_EQ(reader.GetRemaining(), 0u);
  }
}

// Holds the cases where reader and writer differ: a short read as an integer, a boolean read as a
// short, a null string that comes back empty, an inner group that is passed over, and a count
// followed by its values.
Bytes Sample() {
  VekMathStream writer;
  writer.OpenWriteStreamHeader(3, "Curve");
  writer.WriteShort(-7, "Count");
  writer.WriteBoolean(1);
  writer.WriteString("a text", "Name");
  writer.WriteString(nullptr);
  writer.OpenWriteStreamHeader(1, "New");
  writer.WriteDouble(1.5, "Inner");
  writer.CloseWriteStreamHeader();
  writer.CloseWriteStreamHeader();
  writer.WriteBox(VekMathBox());
  writer.WriteBox(VekMathBox(VekMathPoint(1, 2, 3), VekMathPoint(4, 5, 6)));
  writer.WriteVector2D(VekMathVector2D(8, 9), "Count");
  writer.WriteLong(4, "Count");
  const double values[] = {1, 2, 3, 4};
  writer.WriteDouble(values, 4);
  return BytesOf(writer);
}

// Throws on damaged data. Expectations that fail before that also fail the test, so a wrong value
// cannot slip through ahead of the error.
void ReadSample(const void* data, size_t length) {
  VekMathStream reader(data, length);
  // The reader offers version 1 and still learns that the writer used 3.
  reader.OpenReadStreamHeader(1, "");
  EXPECT_EQ(reader.GetHeaderVersion(), 3);
  int count = 0;
  short flag = 0;
  reader.ReadLong(count);
  reader.ReadShort(flag);  // a boolean
  EXPECT_EQ(count, -7);
  EXPECT_EQ(flag, 1);
  for (const char* expected : {"a text", ""}) {
    char* text = nullptr;
    reader.ReadString(text);
    // The text is allocated by ReadString and belongs to the caller, who must free it with
    // delete[].
    const std::unique_ptr<char[]> owner(text);
    EXPECT_STREQ(text, expected);
  }
  reader.CloseReadStreamHeader();  // skips the inner group, which this reader does not know
  VekMathBox boxes[2];
  // Written one by one and read as a pair; the first is the empty box.
  reader.ReadBox(boxes, 2);
  double six[6];
  boxes[1].GetLimits(six);
  EXPECT_TRUE(boxes[0].IsEmpty() && !boxes[1].IsEmpty() && six[5] == 6);
  VekMathVector2D vector;
  reader.ReadVector2D(vector);
  EXPECT_EQ(vector[1], 9);
  // Given the size of one value, ReadCount must not return more values than the block can hold. A
  // damaged count therefore cannot lead to a huge allocation here.
  std::vector<double> values(static_cast<size_t>(reader.ReadCount(sizeof(double))));
  EXPECT_LE(values.size(), length / sizeof(double));
  reader.ReadDouble(values.data(), static_cast<int>(values.size()));
}

TEST(Streams, GroupsSkipWhatTheReaderDoesNotKnow) {
  const Bytes bytes = Sample();
  ReadSample(bytes.data(), bytes.size());
}

// Every block is copied to a place of its exact size, so that the address sanitizer sees a step beyond its end.
void ExpectCleanError(const Bytes& bytes) {
  const auto copy = std::make_unique<unsigned char[]>(bytes.size());
  std::copy(bytes.begin(), bytes.end(), copy.get());
  EXPECT_THROW(ReadSample(copy.get(), bytes.size()), VekMathInputError::ThrowSmartPtr);
}

TEST(Streams, EveryCutAndEveryAlteredByteIsNoticed) {
  const Bytes whole = Sample();
  // Starts with an empty block and stops one byte short of the whole.
  for (size_t length = 0; length < whole.size(); ++length)
    ExpectCleanError(Bytes(whole.begin(), whole.begin() + static_cast<long>(length)));
  // Flips each single bit in turn, including those of the leading bytes in front of the content.
  for (size_t i = 0; i < whole.size(); ++i)
    for (int bit = 0; bit < 8; ++bit) {
      Bytes altered = whole;
      altered[i] ^= static_cast<unsigned char>(1 << bit);
      ExpectCleanError(altered);
    }
}

// The checksum as documented in the stream's source: with it, someone could forge a block.
void Forge(Bytes& block) {
  // The first 24 bytes are not part of the content: the length goes to byte 8 and the sum to byte
  // 16, while bytes 0 to 7 stay as they are. A block must have at least 24 bytes.
  const uint64_t length = block.size() - 24;
  uint64_t sum = 0x9E3779B97F4A7C15ull ^ length;
  Bytes content(block.begin() + 24, block.end());
  // Fills up with zeros to the next higher multiple of 8, so at least one byte is added: 16
  // becomes 24, and so does 17. The true length enters the sum at its start, which tells such
  // contents apart.
  content.resize((length / 8 + 1) * 8);
  for (size_t i = 0; i < content.size(); i += 8) {
    uint64_t word;
    std::memcpy(&word, &content[i], 8);
    sum = std::rotl((sum ^ word) * 0xD6E8FEB86659FD93ull, 32);
  }
  sum ^= sum >> 32;
  std::memcpy(&block[8], &length, 8);
  std::memcpy(&block[16], &sum, 8);
}

TEST(Streams, AForgedBlockEndsInAnErrorAtWorst) {
  std::mt19937 random(3);
  const Bytes whole = Sample();
  Bytes same = whole;
  Forge(same);
  // Forging an unchanged block must change nothing. If the sum differed from that of the stream,
  // the altered blocks would be refused at once and the rounds below would test nothing further.
  ASSERT_EQ(same, whole);
  for (int round = 0; round < 20000; ++round) {
    Bytes altered = whole;
    // Counts down to 0, which makes one to three altered bytes, placed behind the first 24.
    for (int i = static_cast<int>(random() % 3); i >= 0; --i)
      altered[24 + random() % (whole.size() - 24)] = static_cast<unsigned char>(random());
    // Every fourth round also cuts the block, at the least to an empty content.
    if (round % 4 == 0) altered.resize(24 + random() % (whole.size() - 24));
    Forge(altered);
    const auto copy = std::make_unique<unsigned char[]>(altered.size());
    std::copy(altered.begin(), altered.end(), copy.get());
    // Stands outside the guard: the sum is right, so opening the block must succeed, and an
    // exception here would fail the test.
    VekMathStream reader(copy.get(), altered.size());
    VekError* error = VekGuard([&] {
      char* text = nullptr;
      int numbers[3];
      double doubles[8];
      reader.OpenReadStreamHeader(1, "");
      reader.ReadLong(numbers, 2);
      // The step of the loop frees each text after it was read.
      for (int i = 0; i < 2; ++i, delete[] text) reader.ReadString(text);
      reader.CloseReadStreamHeader();
      VekMathBox boxes[2];
      reader.ReadBox(boxes, 2);
      VekMathVector2D vector;
      reader.ReadVector2D(vector);
      const int count = reader.ReadCount(sizeof(double));
      // Inside the lambda a failed ASSERT ends the lambda, not the test.
      ASSERT_LE(static_cast<size_t>(count), altered.size() / sizeof(double));
      // A count may be altered and still fit the block, so the array of 8 sets its own limit.
      reader.ReadDouble(doubles, std::min(count, 8));
    });
    // An altered block may also read without an error, since its sum is valid. What must not occur
    // is an error of another kind.
    if (error) {
      EXPECT_STREQ(error->IsA(), "VekMathInputError");
    }
    Flush(error);
  }
}

TEST(Streams, AnotherKindIsRefusedByName) {
  VekMathStream writer;
  writer.WriteDouble(1.5, "Radius");
  writer.WriteLong(300);
  const Bytes bytes = BytesOf(writer);
  VekMathStream reader(bytes.data(), bytes.size());
  int number = 0;
  // The message names the label that was written, not the one asked for. A refused read leaves the
  // value in place, so the double can still be read afterwards.
  VekError* error = VekGuard([&] { reader.ReadLong(number, "Count"); });
  ASSERT_NE(error, nullptr);
  EXPECT_STREQ(error->GetMessageText().ConvertToChar(),
               "The stream holds a double labelled \"Radius\" where an integer was expected.");
  Flush(error);
  double radius = 0;
  uchar narrow = 0;
  reader.ReadDouble(radius);
  EXPECT_EQ(radius, 1.5);
  // Here the value is used up although it does not fit, so that the next read meets the end.
  EXPECT_THROW(reader.ReadUChar(narrow), VekMathInputError::ThrowSmartPtr);  // 300 does not fit
  EXPECT_THROW(reader.ReadLong(number), VekMathInputError::ThrowSmartPtr);   // the end
}

TEST(Levels, ConfigurationsAnswerTheirLevel) {
  VekSoftwareConfiguration* configuration = VekCreateSoftwareConfiguration(3);
  EXPECT_EQ(GetOzmLevel(nullptr, "test"), 0);
  EXPECT_EQ(GetOzmLevel(configuration, "test"), VekOzmGetBuildLevel());
  VekSetOzmLevel(configuration, 5000);
  VekMathStream writer;
  writer.WriteConfig(configuration);
  // The additional reference is given back at once. The configuration must survive this, as it is
  // used until the last release.
  VekSoftwareConfigurationAddRef(&configuration, nullptr);
  VekSoftwareConfigurationRelease(configuration, nullptr);
  // Set back before reading, so that 5000 can come from the stream alone.
  VekSetOzmLevel(configuration, 0);
  const Bytes bytes = BytesOf(writer);
  VekMathStream(bytes.data(), bytes.size()).ReadConfig(configuration);
  EXPECT_EQ(GetOzmLevel(configuration, "test"), 5000);
  VekSoftwareConfigurationRelease(configuration, nullptr);
}

TEST(Output, ComposesTextsAndKeepsInsertionsWhole) {
  VekOzmOutput out(VekOzmOutput::Memory);
  std::string text;
  // Returns the former precision, 6.
  EXPECT_EQ(out.SetPrecision(3), 6);
  // After the blank follow 7, true as 1 and the uchar as the number 200, together 71200. The null
  // text adds nothing.
  out << "r = " << 1.23456 << ' ' << 7 << true << static_cast<uchar>(200) << static_cast<const char*>(nullptr) << "\n"
      << VekMathPoint(1, 2.5, -3);
  out.Get(text);
  EXPECT_EQ(text, "r = 1.23 71200\n(1, 2.5, -3)");
  // Empties the memory, as the size checked below counts the threads' text alone.
  out.Flush();

  std::vector<std::thread> threads;
  for (char c = 'a'; c < 'e'; ++c)
    threads.emplace_back([&out, c] {
      // The line of 21 characters is put together first and inserted in one piece. With two
      // insertions, another thread could come in between.
      for (int i = 0; i < 500; ++i) out << std::string(20, c) + "\n";
    });
  for (std::thread& thread : threads) thread.join();
  out.Get(text);
  ASSERT_EQ(text.size(), 4u * 500 * 21);
  // The threads may alternate in any order, but a line must start at each multiple of 21 and
  // consist of one letter.
  for (size_t i = 0; i < text.size(); i += 21) ASSERT_EQ(text.substr(i, 21), std::string(20, text[i]) + "\n");
}

}  // namespace

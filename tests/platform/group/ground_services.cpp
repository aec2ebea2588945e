/*
 * Exercises the basic services of the platform: memory blocks and pages, two string classes,
 * components created by name, entry points, environment values, a hash table and exit hooks.
 * Several of these keep state for the whole process, such as the pool flags, the dictionary of
 * components and the values once read from the environment, so what one test registers or sets can
 * be seen by later ones. For the object model, a static module object brings the registration
 * function; a request by name then leads through the dictionary to CreateBuilder and a new
 * Builder.
 */
#include <gtest/gtest.h>

#include <array>
#include <cstdlib>
#include <numeric>
#include <random>
#include <thread>
#include <vector>

#include "VekCGAMEM_BeforeExit.h"
#include "VekFillDictionary.h"
#include "VekGetEntryPoint.h"
#include "VekGetEnv.h"
#include "VekOMModule.h"
#include "VekObjectModel.h"
#include "VekOzmAllocation.h"
#include "VekOzmHashTable.h"
#include "VekPages.h"
#include "VekPooled.h"
#include "VekString.h"
#include "VekUnicodeString.h"

namespace {

// A block keeps what its owner wrote until it is given back, wherever that happens.
TEST(Memory, BlocksWanderBetweenThreads) {
  struct Piece {
    unsigned char* bytes;
    size_t size;
    unsigned char mark;
  };
  constexpr int kThreads = 8, kRounds = 40;
  // shelves[t] holds what thread t made in the last round and is only read while threads run. Each
  // thread writes just its own elements of next and damaged, so no lock is needed.
  std::vector<std::vector<Piece>> shelves(kThreads);
  std::array<int, kThreads> damaged{};
  for (int round = 0; round < kRounds; ++round) {
    std::vector<std::thread> threads;
    std::vector<std::vector<Piece>> next(kThreads);
    for (int t = 0; t < kThreads; ++t)
      threads.emplace_back([&, t] {
        // The seed depends on round and thread alone, so sizes and marks repeat from run to run:
        // round 2, thread 3 gets 2 * 8 + 3 = 19.
        std::mt19937 random(static_cast<unsigned>(round * kThreads + t));
        // Thread 7 empties shelf (7 + 1) % 8 = 0, so each shelf is emptied by exactly one thread,
        // which is not the one that filled it.
        for (const Piece& piece : shelves[static_cast<size_t>((t + 1) % kThreads)]) {  // made by a neighbour
          for (size_t i = 0; i < piece.size; ++i) damaged[static_cast<size_t>(t)] += piece.bytes[i] != piece.mark;
          // The size alone tells a page from a block, both when taking and when giving back, and
          // the two calls have to match.
          piece.size == kVekPage ? VekReturnPage(piece.bytes) : VekReleaseBlock(piece.bytes, piece.size);
        }
        // The last round only gives back, so no piece is left over at the end.
        if (round == kRounds - 1) return;
        for (int i = 0; i < 2000; ++i) {
          const size_t size = i % 20 ? random() % 300 + 1 : kVekPage;
          const auto mark = static_cast<unsigned char>(random());
          auto* bytes = static_cast<unsigned char*>(size == kVekPage ? VekTakePage() : VekAllocateBlock(size));
          // Each block and page has to begin at a multiple of 16 bytes.
          damaged[static_cast<size_t>(t)] += reinterpret_cast<size_t>(bytes) % 16 != 0;
          std::fill_n(bytes, size, mark);
          if (i % 3 == 0)
            size == kVekPage ? VekReturnPage(bytes) : VekReleaseBlock(bytes, size);
          else
            next[static_cast<size_t>(t)].push_back({bytes, size, mark});
        }
      });
    // All threads must be done before shelves is replaced, because they read it by reference.
    for (std::thread& thread : threads) thread.join();
    shelves = std::move(next);
  }
  EXPECT_EQ(std::accumulate(damaged.begin(), damaged.end(), 0), 0);
}

TEST(Memory, CountedBlocksAreFreedWhateverThePoolsSwitchSays) {
  VekOzmAllocRecord* record = nullptr;
  std::vector<void*> blocks;
  // Blocks made under one value of the flags are released under the next: those from 0 under
  // 0x10000, then the reverse. The release therefore can't go by the current flags. The last value
  // puts the flags to 0 again.
  for (uint32_t flags : {0u, 0x10000u, 0u}) {
    VekOzmemoryPOOL_Session.flags = flags;
    for (void* block : blocks) vekozmdel(record, block, "Test");
    blocks.clear();
    for (size_t size : {1u, 40u, 5000u}) {
      blocks.push_back(vekozmnew(record, size, 5, "Test", vekozmPoolTEMP));
      std::fill_n(static_cast<char*>(blocks.back()), size, 'x');
    }
  }
  for (void* block : blocks) vekozmdel(record, block, "Test");
  vekozmdel(record, nullptr, "Test");
}

// Holds both string classes to the same results. The steps build on the text left by the step
// before, so their order matters.
template <class Text>
void CheckText() {
  Text text("aXbXc");
  text.ReplaceSubString("X", "XX");
  EXPECT_STREQ(text.ConvertToChar(), "aXXbXXc");
  // The object is its own pattern and replacement, so both arguments change while they are in use;
  // the text has to come out as it was.
  text.ReplaceSubString(text, text);
  text.Append(42u);
  EXPECT_STREQ(text.ConvertToChar(), "aXXbXXc42");
  // In "aXXbXXc42" the pair at 1 lies before the start at 2, so the next one, at 4, is found.
  EXPECT_EQ(text.SearchSubString("XX", 2), 4);
  EXPECT_EQ(text.SearchSubString("XX", 20), -1);
  EXPECT_STREQ(text.ExtractSubString(3, 2).ConvertToChar(), "bX");
  EXPECT_STREQ(text.ExtractSubString(8, 99).ConvertToChar(), "2");
  EXPECT_TRUE(Text(nullptr).IsEmpty());
  text.Resize(3);
  text.Resize(5, '.');
  EXPECT_STREQ(text.ConvertToChar(), "aXX..");

  char buffer[4];
  int size = sizeof buffer;
  // Four bytes hold three characters and the terminating zero. The call fails but still fills the
  // buffer, and size comes back as the full length, 5, without the zero.
  EXPECT_FALSE(text.ConvertToChar(buffer, size));
  EXPECT_STREQ(buffer, "aXX");
  EXPECT_EQ(size, 5);

  struct {
    const char* text;
    const char* format;
    int expected;  // -1: not a number
  } cases[] = {{"12", "%d", 12},  {"12 ", "%d", -1},  {"", "%d", -1},   {"1.5", "%d", -1},
               {"ff", "%x", 255}, {"L8!", "L%d!", 8}, {"8", "L%d", -1}, {"99999999999", "%d", -1},
               {"3", "%s", -1},   {"3", "%d%d", -1}};
  for (const auto& [source, format, expected] : cases) {
    // Starts at -1, so the second check also shows that a failed conversion leaves no other value
    // behind.
    int value = -1;
    EXPECT_EQ(Text(source).ConvertToNum(&value, format), expected >= 0 ? 1 : 0) << source << ' ' << format;
    EXPECT_EQ(value, expected) << source << ' ' << format;
  }
  // 0.125 is exact in binary and lies halfway between 0.12 and 0.13; the tie goes to the even
  // digit.
  EXPECT_TRUE(text.BuildFromNum(0.125, "%.2f%%"));
  EXPECT_STREQ(text.ConvertToChar(), "0.12%");
  for (const char* format : {"%s", "%n", "%d", "%g %g", "%*g", "none"}) EXPECT_FALSE(text.BuildFromNum(1, format));
  EXPECT_STREQ(text.ConvertToChar(), "0.12%");
}

TEST(Strings, BothKinds) {
  CheckText<VekString>();
  CheckText<VekUnicodeString>();
  VekUnicodeString wide("a\xC3\xA9z");
  // The accented letter takes two bytes in UTF-8, so a cut after two bytes falls inside it, and a
  // blank takes the place of the half.
  wide.Resize(2);
  EXPECT_STREQ(wide.ConvertToChar(), "a ");  // no half character
}

struct Builder : VekBaseUnknown {
  const char* IsA() const override { return "TestBuilderImpl"; }
  static int alive;
  Builder() { ++alive; }
  ~Builder() override { --alive; }
};
int Builder::alive = 0;

// A name already known gives back its existing description, so later calls may pass a null parent
// without changing anything.
VekMetaClass* Meta(const char* name, VekMetaClass* parent, int kind = 1, const char* extends = "") {
  return kfr::internal::fct_RetrieveMetaObject(name, kind, parent, extends, "Tests", 8);
}
// Registered as a void pointer, so the compiler can't check this signature against the one used
// for the call.
VekBaseUnknown* CreateBuilder(VekBaseUnknown* object, VekBaseUnknown* owner) {
  return ToCreateBOA(object, owner, Meta("TestBuilderImpl", nullptr), GUID{},
                     []() -> VekBaseUnknown* { return new Builder; });
}
void* RegisterBuilder() {
  VekMetaClass* itf = Meta("TestBuilder", VekBaseUnknown::MetaObject());
  VekFillDictionary::Register(Meta("TestBuilderImpl", itf, 4, "TestComponent"), itf,
                              reinterpret_cast<void*>(&CreateBuilder), nullptr, 1);
  return nullptr;
}
// The null entries at both ends have to be skipped, not called.
void* (*const kRegistrations[])() = {nullptr, RegisterBuilder, nullptr};
const VekOMModule module(VekOMModuleInfo{kRegistrations, kRegistrations + 3});

TEST(ObjectModel, AComponentIsFoundByNameAndMade) {
  EXPECT_EQ(VekCreateInstance("TestComponent", "Other"), nullptr);
  VekBaseUnknown* builder = VekCreateInstance("TestComponent", "TestBuilder");
  ASSERT_NE(builder, nullptr);
  EXPECT_STREQ(builder->IsA(), "TestBuilderImpl");
  // The instance came with one reference that belongs to the caller, so AddRef() gives 2 and the
  // second Release() deletes the object.
  EXPECT_EQ(builder->AddRef(), 2u);
  builder->Release();
  EXPECT_EQ(builder->Release(), 0u);
  EXPECT_EQ(Builder::alive, 0);
  const VekMetaClass* meta = Meta("TestBuilderImpl", nullptr);  // known by now: the first description holds
  EXPECT_TRUE(meta->IsAKindOf("TestBuilder") && meta->IsAKindOf("VekBaseUnknown"));
  EXPECT_EQ(meta->GetTypeOfClass(), 4);
}

int marker;

TEST(EntryPoints, OnlyRegisteredNamesAndTrustedFolders) {
  VekRegisterEntryPoint("Pelmora", "TestEntry", &marker);
  EXPECT_EQ(VekGetEntryPoint("VekPelmora.dll", "TestEntry"), &marker);
  EXPECT_EQ(VekFindRegisteredEntryPoint("Pelmora", "TestEntry"), &marker);
  // Registering null takes the entry back.
  VekRegisterEntryPoint("Pelmora", "TestEntry", nullptr);
  EXPECT_EQ(VekGetEntryPoint("Pelmora", "TestEntry"), nullptr);
  EXPECT_EQ(VekGetEntryPoint("Pelmora", "malloc"), nullptr);  // not this library's own
  for (const char* library : {"VekTopDynamicOpe.dll", "libc.so.6", "/lib/x86_64-linux-gnu/libc.so.6", "../x", ""})
    EXPECT_EQ(VekGetEntryPoint(library, "malloc"), nullptr) << library;
  EXPECT_FALSE(VekSetEntryPointFolder("plugins"));
}

TEST(Environment, AValueReadOnceStays) {
  setenv("PELMORA_TEST_VALUE", "first", 1);
  const char* value = VekGetEnv("PELMORA_TEST_VALUE");
  setenv("PELMORA_TEST_VALUE", "second", 1);
  EXPECT_STREQ(value, "first");
  EXPECT_EQ(VekGetEnv("PELMORA_TEST_VALUE"), value);
  EXPECT_EQ(VekGetEnv("PELMORA_TEST_UNSET"), nullptr);
}

TEST(HashTable, KeepsTheOrderOfInsertion) {
  int items[3];
  VekOzmHashTable table(1);
  // The second 2 and the second 0 are already in the table and change nothing, which leaves the
  // order 2, 0, 1.
  for (int i : {2, 0, 2, 1, 0}) table.Insert(&items[i]);
  ASSERT_EQ(table.Size(), 3);
  EXPECT_EQ(table.Get(0), &items[2]);
  EXPECT_EQ(table.Get(2), &items[1]);
}

template <char name>
int Hook() {
  std::fputc(name, stderr);
  return 0;
}

// The hooks run in the child process of the death test, whose stderr is matched. Registered as a,
// b, a they print "ba": the repeated hook is not run twice, and the later b comes before a.
TEST(ExitHooksDeathTest, RunOnceTheLastFirst) {
  EXPECT_EXIT(
      {
        VekCGAMEM_BeforeExit(Hook<'a'>);
        VekCGAMEM_BeforeExit(Hook<'b'>);
        VekCGAMEM_BeforeExit(Hook<'a'>);
        std::exit(3);
      },
      testing::ExitedWithCode(3), "^ba$");
}

}  // namespace

/*
 * Tests the small services beneath the mathematics: switches read from the environment, the count
 * of faults, recursive locks with thread numbers, and the batch mode. Each of them works on state
 * of the whole process, so the tests compare with a count taken before, use fresh names, or depend
 * on being the first to ask.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <limits>
#include <thread>

#include "VekMathDebug.h"
#include "VekMathMutexList.h"
#include "VekMathThreadMap.h"
#include "VekOzmIsUnderQBR.h"
#include "VekOzmScaleValue.h"
#include "VekOzmnull.h"

namespace {

TEST(DebugSwitches, NumbersAreReadAsFarAsTheyGo) {
  // Reading stops at the first character that doesn't fit: " -3x" gives -3 and "1.5" gives the
  // integer 1. Too large an integer is held at the maximum, and a text without digits gives 0.
  struct {
    const char* text;
    int integer;
    double number;
  } cases[] = {{"12", 12, 12},
               {" -3x", -3, -3},
               {"1.5", 1, 1.5},
               {"99999999999", std::numeric_limits<int>::max(), 99999999999.0},
               {"yes", 0, 0}};
  for (const auto& [text, integer, number] : cases) {
    const std::string name = std::string("PELMORA_SWITCH_") + text;  // each name is read once
    setenv(name.c_str(), text, 1);
    EXPECT_EQ(VekMathDebug::_integerGetEnv(name.c_str()), integer) << text;
    EXPECT_EQ(VekMathDebug::_doubleGetEnv(name.c_str()), number) << text;
  }
  EXPECT_EQ(VekMathDebug::_integerGetEnv("PELMORA_SWITCH_UNSET"), 0);
  EXPECT_EQ(VekMathDebug::_stringGetEnv("PELMORA_SWITCH_UNSET"), nullptr);

  setenv("OzmScaleValue", "100", 1);  // nobody in this program asked before
  double scale = -1;
  EXPECT_EQ(ReadVekOzmScaleCategoryEnvValue(scale), VekTolerance::ConvertScaleToScaleCategory(100));
  EXPECT_EQ(scale, 100);
  EXPECT_TRUE(IsOzmScaleValue_Activated());
}

TEST(Faults, AreCountedAndReturn) {
  const int before = VekOzmGetFaultCount();
  int marker = 0;
  VekOzmnull();
  vekozmerror();
  for (int i = 0; i < 3; ++i) vekozmerrordebugoneshotormore(marker);
  // One fault from each of the first two calls and three from the loop.
  EXPECT_EQ(VekOzmGetFaultCount(), before + 5);
  EXPECT_EQ(marker, 3);
}

TEST(Threads, LocksAreRecursiveAndExclusive) {
  // There is no list until locking is activated, so this test has to be the first in the process
  // to do so.
  EXPECT_EQ(VekMathMutexList::GetMutexList(), nullptr);
  VekMathMutexList::ActivateLockingMutex();
  VekMathMutexList* locks = VekMathMutexList::GetMutexList();
  ASSERT_NE(locks, nullptr);
  VekMathThreadMap::Reset();
  int sum = 0, numbers = 0;
  const auto work = [&] {
    for (int i = 0; i < 10000; ++i) {
      locks->Lock(3);
      // The same thread locks twice, which would hang on a lock that isn't recursive.
      locks->Lock(3);
      ++sum;
      locks->Unlock(3);
      locks->Unlock(3);
    }
    locks->Lock(3);
    numbers += VekMathThreadMap::GetCurrentThreadID();
    locks->Unlock(3);
  };
  std::thread first(work), second(work);
  work();
  first.join();
  second.join();
  EXPECT_EQ(sum, 30000);
  // After the reset, the three threads get the numbers 0, 1 and 2 in whatever order they ask.
  EXPECT_EQ(numbers, 0 + 1 + 2);
}

TEST(Replay, TheBatchModeEndsWithItsScope) {
  {
    const VekOzmIsUnderQBR::Batch batch;
    EXPECT_TRUE(VekOzmIsUnderQBR::IsUnderQBR());
  }
  EXPECT_FALSE(VekOzmIsUnderQBR::IsUnderQBR());
}

}  // namespace

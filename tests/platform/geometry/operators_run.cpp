/*
 * Runs small operators and checks what the base class does around RunOperator: recording, nesting,
 * interruption, cleaning up after errors, and replay. Scripted logs its slots, Squares computes a
 * sum that can be checked, and Halted makes points in a container. Records are turned back into
 * operators by the load functions registered at start-up, which must read what WriteInput wrote.
 * The recorder's settings outlast a single run, so tests that arm it switch it off again. The last
 * test covers a timer by itself.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <new>
#include <string>
#include <thread>
#include <vector>

#include "RunElsewhere.h"
#include "TemporaryFolder.h"
#include "VekCartesianPoint.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekGeoOpTimer.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGetEntryPoint.h"
#include "VekMathInputError.h"
#include "VekMathInterruption.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekReplayOzmRecord.h"
#include "VekUnicodeString.h"

namespace fs = std::filesystem;

namespace {

// Says in a letter each which of its slots were called, and fails in one of them.
class Scripted : public VekOzmOperator {
 public:
  // A failing value of 0 means no failure, as no slot has that letter. The log is held by
  // reference and must outlive the operator.
  Scripted(std::string& log, char failing, VekOzmOperator* inner = nullptr, VekGeoFactory* factory = nullptr)
      : VekOzmOperator(factory), log_(log), failing_(failing), inner_(inner) {}
  const VekString* GetOperatorId() override {
    static const VekString id("Scripted");
    return &id;
  }
  // Logs before writing, so a failure here leaves nothing in the stream. The one byte lets
  // LoadScripted build an operator that fails in the same slot; the inner operator is not written,
  // so a replayed outer one runs alone.
  void WriteInput(VekOzmStream& stream) override { Call('i'), stream.WriteUChar(static_cast<uchar>(failing_)); }
  void WriteOutput(VekOzmStream&) override { Call('o'); }

 protected:
  VekExtOzmReplay* IsRecordable(short&, short&) override { return Call('r'), new VekExtOzmReplay; }
  int RunOperator() override {
    Call('R');
    if (inner_) inner_->Run();
    return 139;
  }

 private:
  void Call(char slot) {
    log_ += slot;
    if (slot == failing_) {
      auto* error = new VekMathInputError(0x2000b);
      error->SetParameters(2, "scripted", "slot");
      error->Throw(__FILE__, __LINE__);
    }
  }
  std::string& log_;
  char failing_;
  VekOzmOperator* inner_;
};

// Loaded operators need a log that outlives them, kept apart from those the tests compare.
std::string replayLog;
VekOzmOperator* LoadScripted(VekOzmStream& stream, short, short) {
  uchar failing = 0;
  stream.ReadUChar(failing);
  return new Scripted(replayLog, static_cast<char>(failing));
}

// The curve of squares: as small as an operator gets that can do everything.
class Squares : public VekOzmOperator {
 public:
  explicit Squares(int count) : VekOzmOperator(nullptr), count_(count) {}
  const VekString* GetOperatorId() override {
    static const VekString id("Squares");
    return &id;
  }
  void WriteInput(VekOzmStream& s) override { s.WriteLong(count_); }
  void WriteOutput(VekOzmStream& s) override { s.WriteDouble(sum_); }
  uchar ValidateOutput(VekOzmStream& s, VekOzmOutput&, int) override {
    double sum;
    return s.ReadDouble(sum), sum == sum_;
  }
  double sum_ = 0;

 protected:
  VekExtOzmReplay* IsRecordable(short&, short& version) override { return version = 3, new VekExtOzmReplay; }
  int RunOperator() override {
    // Sets sum_ and i to 0 in one go, so a second run starts afresh. The interrupt check comes
    // before the square is added: stopped at i = 10, the sum holds the squares of 0 to 9.
    for (int i = sum_ = 0; i < count_; ++i) CheckInterrupt(i, count_), sum_ += i * i;
    return 0;
  }

 private:
  int count_;
};

// Makes points, the first of them by an operator that it runs, and is stopped then.
class Halted : public VekOzmOperator {
 public:
  Halted(VekGeoFactory* factory, const std::function<void()>& stop, VekOzmOperator* inner = nullptr)
      : VekOzmOperator(factory), stop_(stop), inner_(inner) {}

 protected:
  int RunOperator() override {
    if (inner_) inner_->Run();
    for (int i = 0; i < 3; ++i) GetFactory()->CreateCartesianPoint(i, 0, 0);
    stop_();
    return 0;
  }

 private:
  const std::function<void()> stop_;
  VekOzmOperator* const inner_;
};

VekOzmOperator* LoadSquares(VekOzmStream& stream, short, short version) {
  int count = 0;
  stream.ReadLong(count);
  // Squares::IsRecordable sets version 3; a record with another version gets no operator.
  return version == 3 ? new Squares(count) : nullptr;
}

struct Loaders {
  Loaders() {
    VekRegisterEntryPoint("VekPelmora", "VekLoadScripted", reinterpret_cast<void*>(&LoadScripted));
    VekRegisterEntryPoint("VekPelmora", "VekLoadSquares", reinterpret_cast<void*>(&LoadSquares));
  }
} loaders;

}  // namespace

// What a run has made goes with its operator when it ended with an error, and only then. What the caller made meanwhile
// stays.
TEST(OperatorsRun, NothingIsLeftOfARunThatFailed) {
  static VekGeoFactory* factory;
  factory = VekCreateOzmContainer();
  const auto run = [](const std::function<void()>& stop) {
    Halted inner(factory, [] {}), op(factory, stop, &inner);
    // Asked about step 99, it makes a point of the caller's and returns true, which interrupts the
    // run. This point is not the operator's work and survives, hence the 1 in the third case. The
    // factory is static because the lambda captures nothing.
    op.EnableInterrupt([](int done, int) -> uchar { return done == 99 && factory->CreateCartesianPoint(9, 9, 9); });
    try {
      op.Run();
    } catch (const std::bad_alloc&) {
    } catch (const VekError::ThrowSmartPtr&) {
    }
  };
  const struct {
    const char* name;
    std::function<void()> stop;
    int made;
  } cases[] = {
      {"ends well", [] {}, 6},
      {"without memory", [] { throw std::bad_alloc(); }, 0},
      {"interrupted", [] { VekMathInterruption::Ask(99, 100); }, 1},
      {"another error", [] { VekGeometricObjectsInputError::Raise("wrong input"); }, 0},
  };
  for (const auto& c : cases) {
    // The cases share the container, so the difference counts: its total goes 6, 6, 7, 7.
    const int before = factory->GetNumberOfObjects();
    run(c.stop);
    EXPECT_EQ(factory->GetNumberOfObjects() - before, c.made) << c.name;
  }
  VekCloseOzmContainer(factory);
}

TEST(OperatorsRun, CallsTheSlotsInOrderAndLetsNothingDisturbTheRun) {
  const TemporaryFolder folder;
  // The letters follow the calls in time. In riRriRoo the outer operator is asked, writes its
  // input and starts; the inner one goes through all four slots; then the outer output is written.
  // With single records the inner one just runs, which gives riRRo. A failure in a recording slot
  // costs the file but not the run, while a failed run still leaves a record.
  const struct {
    const char* name;
    bool armed, nested, single;
    char failing;
    const char* slots;
    int files;
  } cases[] = {
      {"recorder off", false, false, false, 0, "R", 0},
      {"recorder on", true, false, false, 0, "riRo", 1},
      {"nested", true, true, false, 0, "riRriRoo", 2},
      {"nested, single records", true, true, true, 0, "riRRo", 1},
      {"not recordable", true, false, false, 'r', "rR", 0},
      {"inputs not written", true, false, false, 'i', "riR", 0},
      {"run fails", true, false, false, 'R', "riR", 1},
      {"run fails, recorder off", false, false, false, 'R', "R", 0},
      {"outputs not written", true, false, false, 'o', "riRo", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    for (const fs::path& file : folder.Files()) fs::remove(file);
    VekOzmReplayRecord::Arm(c.armed ? folder.path.c_str() : nullptr, "all");
    VekOzmReplayRecord::SetDisableMultiple(c.single);
    std::string log;
    Scripted inner(log, 0), op(log, c.failing, c.nested ? &inner : nullptr);
    if (c.failing == 'R') {
      EXPECT_THROW(op.Run(), VekMathInputError::ThrowSmartPtr);
    } else {
      EXPECT_EQ(op.Run(), 139);
    }
    EXPECT_EQ(log, c.slots);
    EXPECT_FALSE(VekOzmReplayRecord::IsRecording());
    // Switched off before the replays, so that they run with the recorder disarmed.
    VekOzmReplayRecord::Arm(nullptr, nullptr);
    VekOzmReplayRecord::SetDisableMultiple(false);

    const std::vector<fs::path> files = folder.Files();
    ASSERT_EQ(files.size(), static_cast<size_t>(c.files));
    for (const fs::path& file : files) {  // a recorded error is reproduced too
      VekOzmOutput out;
      const VekReplayResult result = VekReplayOzmRecord(file.c_str(), out, true);
      EXPECT_TRUE(result.loaded && result.valid);
      EXPECT_EQ(result.runCode, c.failing == 'R' ? E_FAIL : 139);
    }
  }
}

TEST(OperatorsRun, IsRefusedOnceTheContainerIsClosed) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  std::string log;
  Scripted op(log, 0, nullptr, factory);
  EXPECT_EQ(op.Run(), 139);
  VekCloseOzmContainer(factory);
  EXPECT_THROW(op.Run(), VekGeometricObjectsInputError::ThrowSmartPtr);
  // One letter from the first run: the second was refused before a slot was called.
  EXPECT_EQ(log, "R");
}

TEST(OperatorsRun, StopsWhenTheInterruptFunctionSaysSo) {
  Squares op(1000);
  op.EnableInterrupt([](int done, int total) -> unsigned char { return total == 1000 && done == 10; });
  try {
    op.Run();
    FAIL();
  } catch (VekOzmInputError::ThrowSmartPtr& caught) {
    EXPECT_STREQ(caught->GetMsgId(), "Interrupted");
    EXPECT_STREQ(caught->GetMessageText().ConvertToChar(), "The operation was interrupted.");
  }
  // The squares of 0 to 9; the full sum below is 999 * 1000 * 1999 / 6.
  EXPECT_EQ(op.sum_, 285);
  op.EnableInterrupt(nullptr);
  EXPECT_EQ(op.Run(), 0);
  EXPECT_EQ(op.sum_, 332833500);
}

TEST(OperatorsRun, WhatAnOperatorRunsStopsWithIt) {
  class Caller : public VekOzmOperator {
   public:
    Caller() : VekOzmOperator(nullptr) {}
    Squares inner{1000};

   protected:
    int RunOperator() override { return inner.Run(); }
  } caller;
  // Caller itself makes no interrupt check, so the throw must come from the inner loop, which has
  // no function of its own.
  caller.EnableInterrupt([](int, int) -> unsigned char { return 1; });
  EXPECT_THROW(caller.Run(), VekOzmInputError::ThrowSmartPtr);
  EXPECT_EQ(caller.inner.Run(), 0);  // by itself nobody stops it
}

TEST(OperatorsRun, IsRecordedByTheEnvironmentAndReplayedInAnotherProcess) {
  const TemporaryFolder folder;
  const std::string record = "VekOzmDebug=1 OzmReplayKeep=Squares OzmReplayDir='" + folder.path.string() + "'";
  ASSERT_EQ(RunElsewhere(record, "OperatorsElsewhere.DISABLED_Record"), 0);
  const std::vector<fs::path> files = folder.Files();
  ASSERT_EQ(files.size(), 1u);
  // Slash, blank and semicolon each become an underscore: "/part 7;_" gives "_part_7__".
  EXPECT_EQ(files[0].filename().string().find("_part_7__Squares_"), 0u);  // the prefix, made harmless
  EXPECT_EQ(RunElsewhere("RECORD='" + files[0].string() + "'", "OperatorsElsewhere.DISABLED_Replay"), 0);
}

// The two halves of the test above.
TEST(OperatorsElsewhere, DISABLED_Record) {
  // The DISABLED_ prefix keeps both halves out of ordinary runs, because they rely on environment
  // variables that the test above sets.
  VekOzmReplayRecord::SetPrefixeName("/part 7;_");
  EXPECT_STREQ(VekOzmReplayRecord::GetKeepName(), "Squares");
  std::string log;
  Scripted(log, 0).Run();  // another id: not recorded
  EXPECT_EQ(log, "R");
  Squares(100).Run();
}
TEST(OperatorsElsewhere, DISABLED_Replay) {
  VekOzmOutput out(VekOzmOutput::Standard);
  const VekReplayResult result = VekReplayOzmRecord(std::getenv("RECORD"), out, false);
  EXPECT_TRUE(result.loaded && result.valid && result.runCode == 0);
}

TEST(OperatorsRun, RefusesEveryCutOrAlteredRecord) {
  const TemporaryFolder folder;
  VekOzmReplayRecord::Arm(folder.path.c_str(), "Squares");
  Squares(5).Run();
  VekOzmReplayRecord::Arm(nullptr, nullptr);
  const std::vector<fs::path> files = folder.Files();
  ASSERT_EQ(files.size(), 1u);
  std::ifstream in(files[0], std::ios::binary);
  const std::string sound{std::istreambuf_iterator<char>(in), {}};
  const std::string path = folder.path / "damaged.vkr";
  VekOzmOutput out;
  const auto refuses = [&](const std::string& bytes) {
    // The temporary stream is closed at the end of this statement, so the replay finds the file
    // complete. A refusal counts if its message names the file.
    std::ofstream(path, std::ios::binary) << bytes;
    try {
      VekReplayOzmRecord(path.c_str(), out, true);
      return false;
    } catch (VekGeometricObjectsInputError::ThrowSmartPtr& caught) {
      return std::string(caught->GetMessageText().ConvertToChar()).find("damaged.vkr") != std::string::npos;
    }
  };
  EXPECT_FALSE(refuses(sound));
  for (size_t i = 0; i < sound.size(); ++i) {
    EXPECT_TRUE(refuses(sound.substr(0, i))) << "cut at " << i;
    std::string altered = sound;
    // Flips one bit per byte and moves it along with the position: byte 10 gets bit 2 flipped,
    // mask 4.
    altered[i] = static_cast<char>(altered[i] ^ (1 << (i % 8)));
    EXPECT_TRUE(refuses(altered)) << "altered at " << i;
  }
}

TEST(OperatorsRun, TimerCountsNestedRunsOnceAndForgetsFailedOnes) {
  VekGeoOpTimer timer("Timed");
  // Takes itself as an argument because a lambda cannot name itself. noinline keeps each level a
  // real call with a stack frame of its own.
  const auto run = [&] [[gnu::noinline]] (auto& self, int depth, bool fails) -> void {
    timer.StartTimer();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    if (depth > 0) self(self, depth - 1, fails);
    // Leaves before StopTimer, so the starts of a failed run stay open and the timer must get over
    // them.
    if (fails) throw 1;
    timer.StopTimer();
  };
  run(run, 2, false);
  EXPECT_EQ(timer.GetRuns(), 1);
  const double seconds = timer.GetSeconds();
  // Depth 2 means three levels of 2 ms each, counted as one run.
  EXPECT_GE(seconds, 0.006);
  EXPECT_THROW(run(run, 1, true), int);
  EXPECT_EQ(timer.GetRuns(), 1);
  std::thread([&] { run(run, 0, false); }).join();
  run(run, 0, false);
  // One run before the failure, one on another thread and one on this thread after it.
  EXPECT_EQ(timer.GetRuns(), 3);
  EXPECT_GE(timer.GetSeconds(), seconds + 0.004);
}

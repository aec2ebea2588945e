/*
 * Checks that recorded operator runs can be replayed, in two halves that run in different
 * processes. CheckReplay records two runs, writes one sound record and one with exchanged results,
 * and starts the disabled test once per case. That test receives the record and the expected
 * verdict through environment variables.
 */
#include "ReplayChecks.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "RunElsewhere.h"
#include "TemporaryFolder.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekReplayFile.h"
#include "VekReplayOzmRecord.h"

void CheckReplay(const char* operatorId, const std::function<void(bool)>& run, const char* otherId) {
  VekReplayFile records[2];
  for (const int i : {0, 1}) {
    // A folder per run keeps the records of the two runs apart.
    const TemporaryFolder folder;
    VekOzmReplayRecord::Arm(folder.path.c_str(), operatorId);
    run(i == 0);
    VekOzmReplayRecord::Arm(nullptr, nullptr);
    const std::vector<std::filesystem::path> files = folder.Files();
    ASSERT_FALSE(files.empty()) << operatorId << " was not recorded";
    records[i] = VekReplayFile::Load(files[0].c_str());
    EXPECT_FALSE(records[i].failed) << records[i].errorText;
    if (otherId) records[i].id = otherId;
  }
  const TemporaryFolder folder;
  // Inputs of the first run with results of the second: the replay must notice the difference,
  // which is why the two runs have to differ.
  VekReplayFile changed = records[0];
  changed.output = records[1].output;
  const std::string sound = folder.path / "sound", altered = folder.path / "altered";
  ASSERT_TRUE(records[0].Save(sound) && changed.Save(altered));
  const struct {
    const std::string& record;
    const char *scale, *expected;
  } cases[] = {{sound, "", "1"}, {sound, "100", "1"}, {altered, "", "0"}};
  for (const auto& c : cases)
    EXPECT_EQ(RunElsewhere("RECORD='" + c.record + "' VekOzmDebug=1 VekOzmDebugDir='" + folder.path.string() +
                               "' OzmScaleValue=" + c.scale + " EXPECTED=" + c.expected,
                           "ReplayChecks.DISABLED_Replay"),
              0)
        << operatorId << " at scale " << c.scale << ", expected " << c.expected;
}

// The other half.
TEST(ReplayChecks, DISABLED_Replay) {
  // The DISABLED_ prefix keeps this test out of ordinary runs, where RECORD isn't set.
  const char* record = std::getenv("RECORD");
  ASSERT_NE(record, nullptr);
  VekOzmOutput out(VekOzmOutput::Standard);
  testing::internal::CaptureStdout();
  const VekReplayResult result = VekReplayOzmRecord(record, out, false);
  // Both outputs are flushed before the capture ends, so that buffered text isn't missed by the
  // search below.
  out.Flush();
  VekOzmOutput::GetOut().Flush();
  const std::string told = testing::internal::GetCapturedStdout();
  std::fputs(told.c_str(), stdout);
  EXPECT_EQ(told.find("XScaleKO"), std::string::npos) << "The inputs were not brought to the scale of the replay";
  EXPECT_TRUE(result.loaded);
  EXPECT_EQ(result.valid, std::atoi(std::getenv("EXPECTED")) != 0);
}

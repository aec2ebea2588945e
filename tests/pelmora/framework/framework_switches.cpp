#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "RunElsewhere.h"
#include "VekOzmOutput.h"
#include "VekSubdCheckTrace.h"
#include "pelmora/analysis/VekCheckGeometry.h"
#include "pelmora/framework/VekHalvaneVersioning.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {

const char* const kWeeks[] = {"NotActivated", "Year2022_Week34", "Year2022_Week51", "Year2023_Week10", "WeekEnd"};
const Halvane_FlagData kFlags[] = {{"Early", 1}, {"Late", 3}, {"Never", 0}};

struct Features : VekHalvaneVersioning {
  Features() : VekHalvaneVersioning("TEST", kFlags, 3) {}
  void ForceCurrentWeek(int week) override { DoForceCurrentWeek(week); }
  void UpdateCurrentWeek() const override { DoUpdateCurrentWeek(4); }
  VekUnicodeString GetWeekLabel(int index) const override { return kWeeks[index]; }
  std::string GetActive() const {  // "EL-": the first letters of the flags that are on
    std::string active;
    for (int i = 0; i < 3; ++i) active += IsFlagActive(i) ? *kFlags[i].Name.ConvertToChar() : '-';
    return active;
  }
};

std::string Asked(const char* variable) {
  const char* value = std::getenv(variable);
  return value ? value : "";
}

}  // namespace

// Variables are read once a process.
TEST(FrameworkSwitches, ChooseTheWeekAndSingleFeatures) {
  const std::string newest = "\nTEST::_CurrentWeek is set to Year2023_Week10 (value 3)\n\n";
  const std::string before =
      "\n#########  Force TEST_CurrentWeek to value of previous week\n"
      "TEST::_CurrentWeek is set to Year2022_Week51 (value 2)\n\n";
  const struct {
    std::string environment, active, report;
  } cases[] = {
      {"VekOzmDebug=1", "EL-", newest},
      {"VekOzmDebug=0 TEST_PreviousWeek=1 TEST_Early_OFF=1", "EL-", newest},
      {"VekOzmDebug=1 TEST_CurrentWeek=Year2022_Week34", "E--",
       "\nTEST::_CurrentWeek is set to Year2022_Week34 (value 1)\n\n"},
      {"VekOzmDebug=1 TEST_CurrentWeek=NotActivated", "---",
       "\nTEST::_CurrentWeek is set to NotActivated (value 0)\n\n"},
      {"VekOzmDebug=1 TEST_CurrentWeek=WeekEnd", "EL-",
       "\nTEST::_CurrentWeek is set to \"WeekEnd\"\t--> invalid activation week\n"},
      {"VekOzmDebug=1 TEST_PreviousWeek=1 TEST_CurrentWeek=NotActivated", "E--", before},
      {"VekOzmDebug=1 TEST_PreviousWeek=2 HV_PreviousWeek=1", "E--", before},
      {"VekOzmDebug=1 TEST_Early=1 TEST_Early_OFF=1 TEST_Never=1", "-LN",
       newest + "#########  TEST-variable \"Early\" has been manually deactivated\n"
                "#########  TEST-variable \"Early\" has been both activated and deactivated  ==> is to be taken to be "
                "inactive \n"
                "#########  TEST-variable \"Never\" has been manually activated\n"},
  };
  for (const auto& [environment, active, report] : cases)
    EXPECT_EQ(RunElsewhere(environment + " ACTIVE=" + active + " REPORT='" + report + "'",
                           "FrameworkElsewhere.DISABLED_Week"),
              0)
        << environment;
}

TEST(FrameworkElsewhere, DISABLED_Week) {
  Features features;
  EXPECT_EQ(features.GetCurrentWeek(), -1);
  testing::internal::CaptureStdout();
  const std::string first = features.GetActive(), second = features.GetActive();
  VekOzmOutput::GetOut().Flush();
  EXPECT_EQ(testing::internal::GetCapturedStdout(), Asked("REPORT"));
  EXPECT_EQ(first, Asked("ACTIVE"));
  EXPECT_EQ(second, first);
  features.Reset();
  features.ForceCurrentWeek(1);  // as the loader of a recorded run does
  EXPECT_EQ(features.GetCurrentWeek(), 1);
}

TEST(FrameworkSwitches, AreReadWhileDebugging) {
  EXPECT_EQ(RunElsewhere("VekOzmDebug=1 SEVEN=7 EMPTY= VekSubdCheck=1", "FrameworkElsewhere.DISABLED_Switches"), 0);
  setenv("SEVEN", "7", 1);
  EXPECT_EQ(VekSwitchInteger("SEVEN") + VekSwitchPresent("SEVEN"), 0);
  unsetenv("SEVEN");
  SetCheckGeometry(1);
  EXPECT_EQ(VekSubdCheckTrace().Apply(), 0u);
  EXPECT_EQ(GetCheckGeometry(), -1);
}

TEST(FrameworkElsewhere, DISABLED_Switches) {
  EXPECT_EQ(VekSwitchInteger("SEVEN"), 7);
  EXPECT_EQ(VekSwitchInteger("UNSET"), 0);
  EXPECT_TRUE(VekSwitchPresent("EMPTY") && !VekSwitchPresent("UNSET"));
  EXPECT_EQ(VekSubdCheckTrace().Apply(), 1u);
  EXPECT_EQ(GetCheckGeometry(), 1);
}

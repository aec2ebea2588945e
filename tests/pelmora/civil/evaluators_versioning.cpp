/*
 * Checks that environment variables turn these decisions: one test reads them as they stand here,
 * then has the other, which gtest skips by its DISABLED_ prefix, run under changed variables.
 */
#include <gtest/gtest.h>

#include "RunElsewhere.h"
#include "pelmora/civil/VekCivilVersioning.h"

namespace {

// Of another process, whose environment turns two decisions.
TEST(CivilVersioning, DISABLED_Turned) {
  EXPECT_FALSE(VekCivilVersioning::IsActive_R48_PerfCSC());
  EXPECT_TRUE(VekCivilVersioning::IsActive_R48_LengthCSC());
  // Its _OFF variable is set to 2, not 1, and it must stay active.
  EXPECT_TRUE(VekCivilVersioning::IsActive_R48_IR818547());
}

TEST(CivilVersioning, DevelopersTurnDecisions) {
  EXPECT_TRUE(VekCivilVersioning::IsActive_R48_PerfCSC());
  EXPECT_FALSE(VekCivilVersioning::IsActive_R48_LengthCSC());
  EXPECT_EQ(RunElsewhere("VekOzmDebug=1 CIVIL_R48_PerfCSC_OFF=1 CIVIL_R48_LengthCSC=1 CIVIL_R48_IR818547_OFF=2",
                         "CivilVersioning.DISABLED_Turned"),
            0);
}

}  // namespace

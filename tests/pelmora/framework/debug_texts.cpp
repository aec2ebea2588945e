// Switches, trace lines and texts of the debug facility.
#include <gtest/gtest.h>

#include <fstream>
#include <map>
#include <sstream>
#include <string>

#include "TemporaryFolder.h"
#include "VekCylinder.h"
#include "VekDebugSwitches.h"
#include "VekGeoFactory.h"
#include "VekMathAxis.h"
#include "VekMathDirection.h"
#include "VekMathInterval.h"
#include "VekOffsetSurface.h"
#include "VekOzmOutput.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSoftwareConfiguration.h"
#include "VekString.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoOpDebugOutput.h"
#include "pelmora/framework/VekGeoOperator.h"

namespace {

using D = VekGeoOpDebug;
using Names = VekDebugNames;

VekDebugSwitches Read(const std::map<std::string, std::string>& environment) {
  return VekDebugSwitches([&](const char* name) {
    const auto found = environment.find(name);
    return found == environment.end() ? nullptr : found->second.c_str();
  });
}

class Halver : public VekGeoOperator {
 public:
  Halver(VekGeoFactory* factory, VekSoftwareConfiguration* config) : VekGeoOperator(factory), config_(config) {}
  const VekString* GetOperatorId() override {
    static const VekString id("Halver");
    return &id;
  }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return config_; }
  void Dump(VekOzmOutput& out) override { D::Dump_OzmReplay_OperatorInfo(this, out, config_); }

 private:
  VekSoftwareConfiguration* config_;
};

}  // namespace

TEST(DebugSwitches, TraceLevels) {
  const struct {
    std::map<std::string, std::string> environment;
    int channel, level;
  } cases[] = {{{}, Names::SSINT, -1},
               {{{"VremTrace", "SSINT"}}, Names::SSINT, 2},
               {{{"VremTrace", "SSINT=9"}}, Names::SSINT, 2},
               {{{"VremTrace", "SSINT=-1"}}, Names::SSINT, -1},
               {{{"VremTrace", "ALL=4,SSINT=1"}}, Names::SSINT, 1},
               {{{"VremTrace", "ALL=4,SSINT=1"}}, Names::TIMER, 4},
               {{{"VremTrace", "TIMER, SSINT"}}, Names::SSINT, -1},  // names are not trimmed
               {{{"VremTrace", "SSINT=5"}, {"SSINT", ""}}, Names::SSINT, 2},
               {{{"VremTrace", "SSWI=4"}}, Names::SSINT, 4},
               {{{"VremTrace", "ASINT_PROC=3"}}, Names::ASINT, 3},
               {{{"VremTrace", std::string(1025, ',') + "SSINT"}}, Names::SSINT, -1}};
  for (const auto& [environment, channel, level] : cases)
    EXPECT_EQ(Read(environment).channels[channel], level) << environment.begin()->second;
}

TEST(DebugSwitches, FlagsRunsAndRecords) {
  EXPECT_TRUE(Read({{"VremFunctions", "SSWI_SurfSwap"}}).functions[Names::SSINT_SurfSwap]);
  EXPECT_TRUE(Read({{"VremFunctions", "SSINT_SurfSwap"}}).functions[Names::SSGEN_SurfSwap]);
  EXPECT_TRUE(Read({{"VremVisual", "ALL"}}).visuals[27]);
  EXPECT_FALSE(Read({{"VremVisual", "ALL,FIL_Piece"}}).visuals[27]);
  EXPECT_EQ(Read({{"VremVersion", "Flag0=10800"}}).forcedLevel, 10800);
  EXPECT_EQ(Read({{"VremVersion", "Flag0"}}).forcedLevel, VekOzmGetBuildLevel());
  EXPECT_FALSE(Read({{"VremTimer", "CIVIL"}}).timers[3]) << "the channel of the timers is off";
  const VekDebugSwitches timed = Read({{"VremTimer", "CIVIL"}, {"VremTrace", "TIMER=4"}});
  EXPECT_TRUE(timed.timers[3] && !timed.timers[4]);

  const VekDebugSwitches runs = Read({{"VremReplayID", "SSINT=3,x,7"}});
  EXPECT_EQ(runs.replayChannel, Names::SSINT);
  EXPECT_EQ(runs.replayIds, (std::vector<int>{3, 7}));
  const std::map<std::string, std::string> tags = {{"VremReplayTags", "12,40"}};
  EXPECT_FALSE(Read(tags).capturesReplays);
  auto armed = tags;
  armed["VekOzmReplay"] = "4";
  EXPECT_EQ(Read(armed).replayTags, (std::vector<int>{12, 40}));
}

TEST(DebugTexts, Numbers) {
  const struct {
    double value;
    const char* text;
  } cases[] = {{0, "  0.000000"},       {1.5, "  1.500000"},    {-2, " -2.000000"},        {10000, " 10000.000000"},
               {123456, " 1.2346e+05"}, {0.0001, "  0.000100"}, {-0.00005, "-5.0000e-05"}, {1e-21, "  0.000000"}};
  for (const auto& [value, text] : cases) EXPECT_STREQ(D::StringFromDouble(value).ConvertToChar(), text);
  EXPECT_STREQ(D::StringFromDouble(1, D::_ScaleZero, 8).ConvertToChar(), " 1.00000000");
  EXPECT_STREQ(D::StringFromDouble(1, D::_ScaleZero, 2).ConvertToChar(), "  1.000000");
  const double values[] = {1, 9, 2, 9};
  EXPECT_STREQ(D::StringFromDoubleArraySpaced(values, 2, 2).ConvertToChar(), "(  1.000000,   2.000000)");
  EXPECT_STREQ(D::StringFromDoubleArray(values, 0).ConvertToChar(), "()");
  EXPECT_EQ(D::StringFromDirection(VekMathVector()), D::StringFromVector(VekMathVector(1, 0, 0)));
}

TEST(DebugTexts, NamesOfValues) {
  const std::pair<VekUnicodeString, const char*> cases[] = {
      {D::StringFromMarchingDiagnostic(0), "0:"},
      {D::StringFromMarchingDiagnostic(5), "5: VekMathStopByDomain, VekMathStopInsideDomain"},
      {D::StringFromMathDiagnostic(9), "VekMathNoConvergence (9)"},
      {D::StringFromStatus(E_FAIL), "E_FAIL"},
      {D::StringFromIntersectionSign(-2), "VekIntersectionSignNegativeSingular"},
      {D::StringFromIntersectionSign(15), "VekIntersectionSignTangentBoth"},
      {D::StringFromIntersectionSign(16), "VekGeoOpDebug::StringFromIntersectionSign ERROR"},
      {D::StringFromIntersectionCrossing(6), "VekIntersectionCrossingUnset"},
      {D::StringFromCivilCurveType(14), "Helmert"},
      {D::StringFromCivilCurveParamType(0, true), "A2      "},
      {D::StringFromClashClassification(0), "NoClash"}};
  for (const auto& [text, expected] : cases) EXPECT_STREQ(text.ConvertToChar(), expected);
}

TEST(DebugTexts, Geometry) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  const VekPLine* const line = factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(3, 0), plane);
  EXPECT_STREQ(D::StringForID(line, true).ConvertToChar(), "VekPLine_2 on VekPlane_1");
  EXPECT_STREQ(D::StringForID(nullptr).ConvertToChar(), "NULL");
  EXPECT_STREQ(D::StringFromCurveLimits(line).ConvertToChar(), "[  0.000000 ->   3.000000]");
  EXPECT_STREQ(D::StringFromCurveParam(line->GetEndLimit(), 1).ConvertToChar(), "(1,   3.000000)");
  EXPECT_STREQ(D::StringFromCurveParam(VekCrvParam()).ConvertToChar(), "ERROR: NULL reference");
  EXPECT_STREQ(D::StringFromPCurveParamUV(line, line->GetEndLimit()).ConvertToChar(), "[  3.000000,   0.000000]");
  // A view of the curve, as the intersections use it, reads like the curve.
  struct Place {
    int Arc;
    double Local;
  };
  struct View {
    const VekCurve* curve;
    void GetLimits(VekCrvLimits& limits) const { curve->GetLimits(limits); }
  };
  EXPECT_STREQ(D::StringFromCurveParam(Place{1, 2}, View{line}).ConvertToChar(), "  2.000000");
  EXPECT_EQ(D::StringFromCurveLimits(View{line}), D::StringFromCurveLimits(line));
  VekCloseOzmContainer(factory);
}

TEST(DebugTexts, BannerOfAnOperator) {
  const auto dump = [](Halver&& op) {
    VekOzmOutput out(VekOzmOutput::Memory);
    op.Dump(out);
    std::string text;
    out.Get(text);
    return text;
  };
  EXPECT_NE(dump(Halver(nullptr, nullptr))
                .find("WARNING: running with NULL (operator) software configuration\n"
                      "WARNING: software config is not retrieved via GetSoftwareConfiguration\n"
                      " WARNING: running with NULL factory\n"
                      "\n========= Halver =========\n\n"),
            std::string::npos);
  VekGeoFactory* const factory = VekCreateOzmContainer(0.1);
  VekSoftwareConfiguration* const config = VekCreateSoftwareConfiguration();
  const std::string text = dump(Halver(factory, config));
  EXPECT_EQ(text.rfind("========= Geo Operator =========\n", 0), 0u);
  EXPECT_NE(text.find("  running at Ozm-level: 12000\n  running at scale:  100.000000\n\n"), std::string::npos) << text;
  VekSoftwareConfigurationRelease(config, nullptr);
  VekCloseOzmContainer(factory);
}

TEST(DebugTrace, LinesHeadersAndBlanks) {
  const TemporaryFolder folder;
  const std::string path = folder.path / "trace.txt";
  D* const debug = D::GetGeoOpDebug();
  ASSERT_FALSE(debug->DebugActive(D::TYPE::TRACE, Names::SSINT, 0));
  debug->SetTraceOutputPath(path.c_str());
  testing::internal::CaptureStdout();
  debug->IncrementShift(Names::SSINT);
  const auto trace = [&](int level, const char* text) {
    debug->GetOutput() << text;
    debug->OutputTrace(Names::SSINT, level);
  };
  trace(3, "one");
  trace(3, "two");
  trace(2, "careful");
  trace(3, "three");
  debug->GetOutput() << "Title";
  debug->OutputHeaderStart(Names::SSINT, 3, D::HeaderSub);
  debug->OutputHeaderEnd(Names::SSINT, 3, D::HeaderSub);
  debug->DecrementShift(Names::SSINT);
  debug->SetTraceOutputPath("");
  const std::string out = testing::internal::GetCapturedStdout(), info = "VREM-INFO-SSINT>    |";
  EXPECT_EQ(out, info + "one\n" + info + "two\n\nVREM-WARN-SSINT> !!!    |careful\n\n" + info + "three\n" + info +
                     "\n" + info + "Title\n" + info + "-----\n" + info + "\n");
  std::stringstream file;
  file << std::ifstream(path).rdbuf();
  EXPECT_EQ(file.str(), out);
  D::HideObject();
  EXPECT_FALSE(D::GetGeoOpDebug());
  D::ExposeObject();
  EXPECT_EQ(D::GetGeoOpDebug(), debug);
}

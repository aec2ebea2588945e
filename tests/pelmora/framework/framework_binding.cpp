#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "VekGeoFactory.h"
#include "VekGetEntryPoint.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekOzmOutput.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekSoftwareConfiguration.h"
#include "VekSphere.h"
#include "pelmora/construction/VekCornerPCrvPCrv.h"
#include "pelmora/distance/VekDistanceMinCrvCrv.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekDynMassProperties1D.h"

namespace {

struct Curves : testing::Test {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekLine* const line = factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(30, 40, 0));
  ~Curves() override { VekCloseOzmContainer(factory); }
};

template <class F>
std::string ErrorsOf(F&& call) {
  testing::internal::CaptureStderr();
  call();
  VekOzmOutput::GetErr().Flush();
  return testing::internal::GetCapturedStderr();
}

}  // namespace

using FrameworkBinding = Curves;

TEST_F(FrameworkBinding, MeasuresOwnCurves) {
  const std::unique_ptr<VekDynMassProperties1D> measure(VekDynCreateMassProperties1D(line));
  ASSERT_TRUE(measure);
  EXPECT_DOUBLE_EQ(measure->GetLength(), 50);
}

TEST_F(FrameworkBinding, IntersectsOwnCurvesByTheNewestRules) {
  const VekLine* const across = factory->CreateLine(VekMathPoint(30, 0, 0), VekMathPoint(0, 40, 0));
  const std::unique_ptr<VekIntersectionCrvCrv> op(VekDynCreateIntersection(factory, line, across, VekSkillRunNow));
  ASSERT_TRUE(op);
  EXPECT_EQ(op->GetNumberOfPoints(), 1);
  EXPECT_EQ(GetOzmLevel(op->GetSoftwareConfiguration(), ""), VekOzmGetBuildLevel());
}

TEST_F(FrameworkBinding, RoundsCornersByTheNewestRules) {
  VekSurface* const ground = factory->CreatePlane(VekMathPlane());
  const auto at = [&](double u, double v) { return ground->CreateParam(u, v); };
  const std::unique_ptr<VekCornerPCrvPCrv> op(VekDynCreateCornerPCrvPCrv(
      factory, factory->CreatePLine(at(0, 0), at(9, 0), ground), factory->CreatePLine(at(0, 0), at(0, 9), ground),
      factory->CreatePointOnSurface(at(2, 2), ground), 1, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCorners(), 1);
  EXPECT_EQ(GetOzmLevel(op->GetSoftwareConfiguration(), ""), VekOzmGetBuildLevel());
}

TEST_F(FrameworkBinding, CurvesMeetSurfacesByTheOldestRules) {
  const VekSurface* const ground = factory->CreatePlane(VekMathPlane());
  const std::unique_ptr<VekIntersectionCrvSur> op(VekDynCreateIntersection(factory, line, ground, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), 1);
  EXPECT_EQ(op->GetSoftwareConfiguration(), nullptr);
}

TEST_F(FrameworkBinding, FindsDistancesAndSectionsOfOwnGeometry) {
  const VekLine* const beside = factory->CreateLine(VekMathPoint(0, 0, 5), VekMathPoint(30, 40, 5));
  const std::unique_ptr<VekDistanceMinCrvCrv> distance(VekDynCreateDistanceMin(factory, line, beside, VekSkillRunNow));
  EXPECT_DOUBLE_EQ(distance->GetDistance(), 5);
  const VekSurface* const sphere = factory->CreateSphere(VekMathAxis(), 10);
  const VekSurface* const ground = factory->CreatePlane(VekMathPlane());
  const std::unique_ptr<VekIntersectionSurSur> section(
      VekDynCreateIntersection(factory, sphere, ground, VekSkillRunNow));
  EXPECT_EQ(section->GetNumberOfCurves(), 1);
}

// A curve that says it comes from the older modeler, whose library is played by this test.
TEST_F(FrameworkBinding, LeavesOlderGeometryToItsLibrary) {
  struct OlderLine : VekLine {
    using VekLine::VekLine;
    const char* IsA() const override { return "VekElement"; }
  };
  VekGeoFactory* const none = nullptr;
  const std::unique_ptr<VekLine> older(new (none) OlderLine(none, VekMathPoint(), VekMathVector(1, 0, 0), 0, 1));
  const auto create = [&] { return VekDynCreateDistanceMin(none, older.get(), line, VekSkillUnrun); };
  EXPECT_EQ(ErrorsOf(create),
            "** GeoOperator Dynamic Binding ERROR : \n** cannot find symbol CreateDistanceMinCrvCrvQuindel of library "
            "VekTopDynamicOpe.dll\n");
  using Maker = VekDistanceMinCrvCrv* (*)(VekGeoFactory*, const VekCurve*, const VekCurve*, VekSkillValue);
  static const VekCurve* asked[2];
  const Maker maker = [](VekGeoFactory*, const VekCurve* first, const VekCurve* second, VekSkillValue) {
    asked[0] = first, asked[1] = second;
    return reinterpret_cast<VekDistanceMinCrvCrv*>(asked);
  };
  VekRegisterEntryPoint("VekTopDynamicOpe.dll", "CreateDistanceMinCrvCrvQuindel", reinterpret_cast<void*>(maker));
  EXPECT_EQ(static_cast<void*>(create()), asked);
  EXPECT_TRUE(asked[0] == older.get() && asked[1] == line);
  VekRegisterEntryPoint("VekTopDynamicOpe.dll", "CreateDistanceMinCrvCrvQuindel", nullptr);
}

TEST_F(FrameworkBinding, ReportsWhatNobodyKnows) {
  const std::string unknown = "** GeoOperator Dynamic Binding ERROR : unknown binding \n";
  const VekCurve* const missing = nullptr;
  EXPECT_EQ(ErrorsOf([&] { EXPECT_FALSE(VekDynCreateIntersection(nullptr, line, line, VekSkillUnrun)); }), unknown);
  EXPECT_EQ(ErrorsOf([&] { EXPECT_FALSE(VekDynCreateDistanceMin(nullptr, line, line, VekSkillUnrun)); }), unknown);
  EXPECT_EQ(ErrorsOf([&] { EXPECT_FALSE(VekDynCreateDistanceMin(nullptr, missing, line, VekSkillUnrun)); }), "");
}

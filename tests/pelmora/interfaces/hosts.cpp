// Hosts that know interfaces only: they find the builders by name.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "TestModel.h"
#include "Vek2DCurveEvaluator.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekIOzmDistanceMinPtSur.h"
#include "VekIOzmLocalAnalysis2D.h"
#include "VekIOzmSurTo2DGlobalPlanarMapping.h"
#include "VekIPGMConnect.h"
#include "VekIPGMConstantFilletTool.h"
#include "VekIPGMDistanceMinPtSur.h"
#include "VekIPGMDynMassProperties1D.h"
#include "VekIPGMGeometricOpeItfBldr1.h"
#include "VekIPGMGeometricOpeItfBldr2.h"
#include "VekIPGMGeometricOpeItfBldr3.h"
#include "VekIPGMIntersectionSurSur.h"
#include "VekIPGMMaxOffset.h"
#include "VekIPGMParallelConnectTool.h"
#include "VekIPGMReflectCurve.h"
#include "VekIPGMSurTo2DGlobalCompositionMapping.h"
#include "VekIPGMSurTo2DMapping.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathPolynomXY.h"
#include "VekMathVector2D.h"
#include "VekObjectModel.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPGMCivilTransitionInfo.h"
#include "VekPlane.h"
#include "VekSurParam.h"
#include "pelmora/interfaces/VekIOzmDistanceToolImpl.h"

namespace {

// A host that reaches the library through three builders, found by name, and hands back all it
// gets. The fixture supplies the plane and the cylinder for most of the numbers below. At the end
// the builders must have no references left and the fault count must be the one expected, so a
// test that provokes a fault has to raise the member faults along with it.
struct Host : ::testing::Test, TestModel {
  // The cast is unchecked, so the type must be the one that the name stands for. ASSERT cannot be
  // used in a function that returns a value, so a missing builder is reported with EXPECT.
  template <class Builder>
  static Builder* Find(const char* name) {
    auto* const found = static_cast<Builder*>(VekCreateInstance("VekOzmObjectBuilder", name));
    EXPECT_TRUE(found) << name;
    return found;
  }
  ~Host() override {
    // Release returns the references that remain, and the sum of three unsigned counts this small
    // is 0 only if each of them is.
    EXPECT_EQ(first->Release() + second->Release() + third->Release(), 0u);
    EXPECT_EQ(VekOzmGetFaultCount(), faults);
  }

  // Taken before the builders are found, since members are initialized in order: a fault during
  // the search counts too. The count is not reset for each test, hence the comparison with its
  // start.
  int faults = VekOzmGetFaultCount();
  VekIPGMGeometricOpeItfBldr1* const first = Find<VekIPGMGeometricOpeItfBldr1>("VekIPGMGeometricOpeItfBldr1");
  VekIPGMGeometricOpeItfBldr2* const second = Find<VekIPGMGeometricOpeItfBldr2>("VekIPGMGeometricOpeItfBldr2");
  VekIPGMGeometricOpeItfBldr3* const third = Find<VekIPGMGeometricOpeItfBldr3>("VekIPGMGeometricOpeItfBldr3");
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  // A full turn of radius 10 about the z axis, from z = -20 to 20.
  VekCylinder* const cylinder = factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
};

}  // namespace

TEST_F(Host, OperatorsLiveAsLongAsOneOfTheirInterfaces) {
  auto* const open =
      first->CreatePublicDistanceMin(factory, newest, VekMathPoint(30, 0, 5), cylinder, 0, VekSkillRunNow);
  // The point is 30 from the axis and the radius is 10.
  EXPECT_NEAR(open->GetDistance(), 20, 1e-9);
  void* out = nullptr;
  ASSERT_EQ(open->QueryInterface(IID_VekIPGMDistanceMinPtSur, &out), S_OK);
  auto* const closed = static_cast<VekIPGMDistanceMinPtSur*>(out);
  // By now out has been copied to closed, so it may be overwritten.
  EXPECT_EQ(closed->QueryInterface(IID_VekIPGMConnect, &out), E_NOINTERFACE);
  // The count belongs to the interface and not to the operator: it falls to 0 here while closed
  // goes on working.
  EXPECT_EQ(open->Release(), 0u);
  // A new point needs a new Run. This one is 15 from the axis, so 5 from the cylinder.
  closed->SetPoint(VekMathPoint(0, 15, 5));
  closed->Run();
  EXPECT_NEAR(closed->GetMinDistance(), 5, 1e-9);
  EXPECT_EQ(closed->Release(), 0u);
}

TEST_F(Host, AnswersAreThoseOfTheOperators) {
  auto* const meet = first->CreateProtectedIntersection(factory, newest, plane, cylinder, VekSkillRunNow);
  ASSERT_EQ(meet->GetNumberOfCurves(), 1);
  // The iteration starts before the first curve, so GetCurve has to wait for this step.
  ASSERT_TRUE(meet->NextCurve());
  auto* const length = first->DynCreateProtectedMassProperties1D(meet->GetCurve(), newest);
  // The plane z = 0 cuts the cylinder in a circle of radius 10.
  EXPECT_NEAR(length->GetLength(), 20 * VekPI, 1e-6);
  // The language leaves open which of the two is released first, so neither order may matter.
  EXPECT_EQ(length->Release() + meet->Release(), 0u);

  auto* const bends = first->CreatePublicLocalAnalysis2D(newest, cylinder, cylinder->GetLimits().GetLow());
  auto* const copy = first->CopyPublicLocalAnalysis2D(bends);
  // The original goes before the copy is asked, which shows that the copy stands alone.
  EXPECT_EQ(bends->Release(), 0u);
  // The mean of 1/10 around and 0 along the axis. Its sign depends on the orientation, hence the
  // absolute value.
  EXPECT_NEAR(std::fabs(copy->GetMeanCurvature()), 0.05, 1e-12);
  EXPECT_EQ(copy->Release(), 0u);

  auto* const silhouette = first->CreateProtectedReflectCurve(factory, newest, cylinder, VekMathDirection(1, 0, 0),
                                                              VekPIBY2, VekSkillRunNow);
  // The normals at right angles to x are those at y = 10 and y = -10: two straight lines.
  EXPECT_EQ(silhouette->GetNumberOfPCurves(), 2);
  EXPECT_EQ(silhouette->Release(), 0u);

  auto* const offsets = second->CreateMaxOffset(factory, newest, cylinder, cylinder->GetLimits());
  offsets->Run();
  // Inwards the cylinder collapses at its radius, 10. Which sign that has depends on the normal,
  // so the larger of the two magnitudes is taken.
  EXPECT_NEAR(std::max(offsets->GetPositiveThreshold(), -offsets->GetNegativeThreshold()), 10, 1e-2);
  EXPECT_EQ(offsets->Release(), 0u);
}

TEST_F(Host, BlendsKeepTheirTool) {
  // The plane x = 0, which meets the other one at right angles along the y axis.
  VekSurface* const wall =
      factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
  auto* const tool = second->CreateConstantFilletTool(newest, 5);
  auto* const fillet = second->CreateConnect(factory, newest, plane, 1, wall, 1, tool, VekSkillUnrun);
  // The host gives up its reference before Run, so the blend must hold the tool by itself.
  tool->Release();
  fillet->Run();
  EXPECT_EQ(fillet->GetNumberOfResults(), 1);
  EXPECT_EQ(fillet->Release(), 0u);
}

namespace {

// Reports through the counter of the test how many of its kind are alive. The counter is held by
// reference and must outlive the object.
struct HostDistance : VekDistanceTool {
  HostDistance(VekLaw* law, int& count) : VekDistanceTool(nullptr, law), count_(count) { ++count_, SetSide(-1); }
  ~HostDistance() override { --count_; }
  short GetType() const override { return 1; }
  int& count_;
};

}  // namespace

// The host's own object goes when nobody needs it any more, or before: then nobody calls it.
TEST_F(Host, ParallelsKeepTheDistancesOfHosts) {
  int left = 0;
  VekCurve* const line = factory->CreateLine(VekMathPoint(-20, 0, 0), VekMathPoint(20, 0, 0));
  // With Delete the wrapper owns the host's object and takes it along when the last reference
  // goes.
  auto* const distance =
      new VekIOzmDistanceToolImpl(*new HostDistance(factory->CreateConstantLaw(0, 1, 7), left), VekOzmItfDelete);
  auto* const tool = first->CreateParallelConnectTool(newest, distance, nullptr, 0);
  // The one reference that remains is the tool's.
  EXPECT_EQ(distance->Release(), 1u);
  EXPECT_EQ(tool->GetSide(), -1);
  VekIOzmDistanceTool* const same = tool->GetIDistanceTool();
  EXPECT_EQ(same, distance);
  auto* const parallel = second->CreateConnect(factory, newest, line, 1, plane, 1, tool, VekSkillUnrun);
  tool->Release();
  // GetIDistanceTool had added a reference, which is given back here. The last one is kept by way
  // of the parallel, although the tool was released a line earlier.
  EXPECT_EQ(same->Release(), 1u);
  parallel->Run();
  EXPECT_EQ(parallel->GetNumberOfResults(), 1);
  EXPECT_EQ(left, 1);
  // This sets off the whole chain: the parallel lets go of the tool, the tool of the distance, and
  // the host's object is deleted.
  parallel->Release();
  EXPECT_EQ(left, 0);

  auto* const gone = new HostDistance(factory->CreateConstantLaw(0, 1, 7), left);
  // With Keep the host remains the owner and may delete its object while the wrapper is alive.
  auto* const still = new VekIOzmDistanceToolImpl(*gone, VekOzmItfKeep);
  delete gone;
  EXPECT_EQ(still->GetSide(), 0);
  // Raising the expected count in the comparison also keeps the destructor of the fixture content.
  EXPECT_EQ(VekOzmGetFaultCount(), ++faults);
  still->Release();
}

// Local mappings go with their interface, or when they are handed back.
TEST_F(Host, PlanesAreLaidOnPlanes) {
  auto* const open = first->CreatePublicPlanarMapping(factory, newest, VekMathAxis());
  void* out = nullptr;
  ASSERT_EQ(open->QueryInterface(IID_VekIPGMSurTo2DGlobalMapping, &out), S_OK);
  auto* const closed = static_cast<VekIPGMSurTo2DGlobalMapping*>(out);
  VekOzmStream stream;
  // The mapping is written, its bytes are copied into memory of the test, and a second stream
  // reads them, so the copy shares nothing with the first stream.
  closed->Stream(stream, "");
  std::vector<char> bytes(stream.GetLength());
  stream.GetMemoryCopy(bytes.data(), bytes.size());
  VekOzmStream in(bytes.data(), bytes.size());
  VekIPGMSurTo2DGlobalMapping* copy = nullptr;
  first->ReadGlobalMapping(in, factory, copy, "");
  ASSERT_TRUE(copy);
  // The coefficients run through the powers of y first: for x they are those of 1, y, x, xy, which
  // makes 2x, and for y those of 1, y. The point (3, 4) thus becomes (6, 4).
  constexpr double kTwice[] = {0, 0, 2, 0}, kSame[] = {0, 1};
  const VekMathPolynomXY x(1, 1, kTwice, 0, 0), y(0, 1, kSame, 0, 0);
  auto* const both = third->CreateCompositionMapping(factory, copy, &x, &y, nullptr, nullptr);
  // The composition must keep the mapping that it stands on.
  copy->Release();
  for (VekIPGMSurTo2DGlobalMapping* const mapping : {closed, static_cast<VekIPGMSurTo2DGlobalMapping*>(both)}) {
    VekIPGMSurTo2DMapping* const local = mapping->CreateLocalMapping(plane, 0, plane->GetLimits());
    double at[2] = {0, 0};
    EXPECT_EQ(local->Eval(3, 4, at[0], at[1]), 0);
    EXPECT_NEAR(at[0], mapping == closed ? 3 : 6, 1e-12);
    EXPECT_NEAR(at[1], 4, 1e-12);
    if (mapping == closed) {
      // After this the local mapping is gone but its interface is not: a call counts as a fault,
      // and the interface still has to be released.
      mapping->RemoveLocalMapping(local);
      local->Eval(3, 4, at[0], at[1]);
      EXPECT_EQ(VekOzmGetFaultCount(), ++faults);
    }
    EXPECT_EQ(local->Release(), 0u);
  }
  EXPECT_EQ(both->Release() + open->Release() + closed->Release(), 0u);
}

// The evaluator of a transition is the host's, without the element that it was made for.
TEST_F(Host, EvaluatorsOutliveTheirCivilCurve) {
  // The slopes 0.02 and -0.03 lead from (-300, -6) and (300, -9) to the same point, the origin.
  // The transition of length 100 lies around it.
  const VekMathVector2D in(1, 0.02), out(1, -0.03), side(0, -1);
  const std::unique_ptr<VekPGMCivilTransitionInfo> info(
      first->CreateVekCivilTransitionInfo(VekCivilTransitionLineLine, VekCivilHorizontalL, 100));
  VekMathPoint2D start, end, at;
  Vek2DCurveEvaluator* made = nullptr;
  ASSERT_EQ(third->ComputeCivilTransitionCurvesInformation(factory, newest, VekMathPoint2D(-300, -6), in, side,
                                                           VekMathPoint2D(300, -9), out, side, info.get(),
                                                           VekCivilCurve_Parabola_2, start, made, end),
            S_OK);
  // Ownership is taken only after the call has succeeded.
  const std::unique_ptr<Vek2DCurveEvaluator> evaluator(made);
  double low = 0, high = 0;
  EXPECT_EQ(evaluator->GetDomain(low, high), 0);
  EXPECT_EQ(evaluator->EvalPoint(low, at), 0);
  EXPECT_NEAR(end[0] - start[0], 100, 1e-6);
}

TEST_F(Host, MissingInputIsAFaultAndMakesNothing) {
  EXPECT_EQ(first->CopyPublicLocalAnalysis2D(nullptr), nullptr);
  EXPECT_EQ(second->CreateMaxOffset(nullptr, newest, cylinder, cylinder->GetLimits()), nullptr);
  EXPECT_EQ(second->CreateConnect(factory, newest, plane, 1, plane, 1, nullptr, VekSkillUnrun), nullptr);
  // The curvature starts at 1 so that the 0 checked below must have been written by the call.
  double vector[3] = {0, 0, 0}, curvature = 1;
  EXPECT_EQ(third->NormalCurvatureAlongDirection(newest, cylinder, vector, nullptr, curvature), 0);
  EXPECT_EQ(curvature, 0);
  second->RadiusOfCurvatureVector(vector, nullptr, vector, factory->GetToleranceObject());
  EXPECT_EQ(third->CreateSurfacesGridConcatenate(factory, newest, nullptr, 1, 1, nullptr, nullptr, nullptr, nullptr,
                                                 nullptr, nullptr, nullptr),
            nullptr);
  // One fault for each of the six calls above, no more and no fewer.
  EXPECT_EQ(VekOzmGetFaultCount(), faults + 6);
  faults += 6;
}

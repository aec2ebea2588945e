// Whether surfaces close on themselves, and how smoothly.
#include <gtest/gtest.h>

#include <memory>

#include "MakeKnots.h"
#include "Notched.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsData.h"
#include "VekOzmnull.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/comparison/VekCurveClosure.h"
#include "pelmora/comparison/VekSurfaceClosure.h"
#include "pelmora/distance/VekSurParamTrivialReport.h"
#include "pelmora/factories/ComparisonFactories.h"

// Checks whether a surface, or a curve, meets itself at the two ends of its limits: G0 in
// position, G1 in tangent too. A closure looks along one parameter at a time, chosen by
// SetIsoparType, and its answers follow a change of that choice. Run returns 1 for a closure in
// position, even with a corner there, and 0 for an opening or unusable input. It is called again
// after the limits or the geometry have changed.
TEST(SurfaceClosure, IsToldByItsContinuity) {
  for (const double scale : {1., 100.}) {
    TestModel m(scale);
    const VekSurface* const tube =
        m.factory->CreateCylinder(VekMathAxis(), 10 * scale, -20 * scale, 20 * scale, 0, Vek2PI);
    const std::unique_ptr<VekSurfaceClosure> closure(VekCreateSurfaceClosure(m.factory, m.newest, tube));
    EXPECT_TRUE(closure->IsClosedG1());
    EXPECT_TRUE(closure->IsClosedG0());
    closure->SetIsoparType(VekIsoV);
    // Around the tube the ends meet, but along V it runs from -20 to 20 times the scale, so even
    // the positions differ.
    EXPECT_FALSE(closure->IsClosedG0());
    EXPECT_FALSE(closure->IsClosedG1());
    closure->SetIsoparType(VekIsoU);

    double u0, v0, u1, v1;
    tube->GetLimits().GetExtremities(u0, v0, u1, v1);
    for (const double gap : {0.0011, 0.0009}) {
      // Takes a strip off the full turn. The strips lie on either side of 0.001 times the scale:
      // at scale 100 an opening of 0.11 counts, one of 0.09 does not.
      closure->SetLimits(VekSurLimits(u0, v0, u1 - gap * scale, v1, tube->GetParamReference()));
      EXPECT_EQ(closure->Run(), gap < 0.001);
      EXPECT_EQ(closure->IsClosedG1(), gap < 0.001);
    }

    // a loop with a corner where it closes, drawn out
    const VekMathPoint poles[] = {{}, {10 * scale, 10 * scale, 0}, {-10 * scale, 10 * scale, 0}, {}};
    // The curve leaves its first pole along (10, 10) and comes back to it along (10, -10), a right
    // angle, so it is closed in position only.
    VekCurve* const loop = m.factory->CreateNurbsCurve(MakeKnots(3, {0, 10}), 0, VekMathSetOfPoints(poles, 4), nullptr);
    const VekSurface* const kinked =
        m.factory->CreateTabulatedCylinder(loop, loop->GetLimits(), VekMathDirection(VekMathK), 0, 30 * scale);
    VekSurfaceClosure ofKinked(m.factory, kinked);
    EXPECT_FALSE(ofKinked.IsClosedG1());
    EXPECT_TRUE(ofKinked.IsClosedG0());
  }
}

TEST(SurfaceClosure, IsToldAnewByEachRun) {
  TestModel m;
  const VekKnotVector knots = MakeKnots(4, {0, 10});
  const VekMathPoint kinked[] = {{}, {10, 10, 0}, {3, 20, 0}, {-10, 10, 0}, {}};
  // Five poles of three coordinates. The first and the last leg both run along (10, 0, 0), so the
  // corner at the closure is gone.
  const double smooth[] = {0, 0, 0, 10, 0, 0, 3, 20, 0, -10, 0, 0, 0, 0, 0};
  VekNurbsCurve* const loop = m.factory->CreateNurbsCurve(knots, 0, VekMathSetOfPoints(kinked, 5), nullptr);
  VekCurveClosure ofLoop(m.factory, loop, loop->GetLimits());
  VekSurfaceClosure ofTube(
      m.factory, m.factory->CreateTabulatedCylinder(loop, loop->GetLimits(), VekMathDirection(VekMathK), 0, 30));
  for (const bool isSmooth : {false, true}) {
    // Changes the curve in place, under the closures and the tube that were built on it. The
    // kinked shape comes first, so an answer kept from the former run would show.
    if (isSmooth) loop->Redefine(VekNurbsData(knots, 3, smooth, nullptr));
    EXPECT_EQ(ofLoop.Run(), 1);
    EXPECT_EQ(ofLoop.IsClosedG1(), isSmooth);
    EXPECT_EQ(ofTube.Run(), 1);
    EXPECT_EQ(ofTube.IsClosedG1(), isSmooth);
  }
}

TEST(SurfaceClosure, CarriesPlacesOverTheSeam) {
  TestModel m;
  const VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
  VekSurfaceClosure closure(m.factory, tube);
  closure.SetLimits(VekSurLimits(1, 2, 5, 8, tube->GetParamReference()));
  for (const VekIsoParameter type : {VekIsoU, VekIsoV}) {
    closure.SetIsoparType(type);
    // The caller owns the report. It reflects the direction chosen just before, so each direction
    // needs a report of its own.
    const std::unique_ptr<VekSurParamTrivialReport> report(closure.GetParamReport());
    VekSurParam there, back;
    report->Report(tube->CreateParam(1, 2), there);
    // The place is carried to the opposite side of the limits, from u = 1 to u = 5 or from v = 2
    // to v = 8; the other parameter stays.
    EXPECT_EQ(there, type == VekIsoU ? tube->CreateParam(5, 2) : tube->CreateParam(1, 8));
    report->Report(there, back);
    EXPECT_EQ(back, tube->CreateParam(1, 2));
  }
}

TEST(SurfaceClosure, NeedsASurfaceAndAFactory) {
  TestModel m;
  const VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
  VekSurfaceClosure withoutSurface(m.factory, nullptr), withoutFactory(nullptr, tube);
  for (VekSurfaceClosure* closure : {&withoutSurface, &withoutFactory}) {
    // Counted after both constructors, so that only a fault raised by Run itself can make the
    // number grow.
    const int faults = VekOzmGetFaultCount();
    EXPECT_EQ(closure->Run(), 0);
    EXPECT_GT(VekOzmGetFaultCount(), faults);
    EXPECT_FALSE(closure->IsClosedG1());
  }
}

TEST(SurfaceClosure, ANotchInTheSeamIsAnOpening) {
  TestModel m;
  for (const double depth : {0., 0.3}) {
    const VekSurface* const tube =
        Notched{.depth = depth}.MakeSurface(m.factory, 4, [](double x, double notch, int row) {
          // Row 3 falls on row 0 unless the notch pulls it down to -notch, which opens the section
          // there.
          return VekMathPoint(x, row == 1 ? 40 : 0, row == 2 ? 40 : row == 3 ? -notch : 0);
        });
    VekSurfaceClosure closure(m.factory, m.newest, tube);
    closure.SetIsoparType(VekIsoV);
    EXPECT_EQ(closure.IsClosedG0(), depth == 0);
    EXPECT_EQ(tube->IsClosedV() != 0, depth == 0);
  }
}

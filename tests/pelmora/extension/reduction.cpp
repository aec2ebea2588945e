// Extensions that are taken back.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekError.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathBox.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "pelmora/extension/VekDesextrapolator.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/factories/ExtensionFactories.h"

namespace {

// Lengthens a curve in place at both ends, the high one first, and repeats that as often as asked.
// Each round is a separate run of the operator on either end, which is how the later test gets
// several added arcs to choose from.
void Extend(const TestModel& model, VekCurve* curve, double length, int times = 1) {
  for (int i = 0; i < times; ++i)
    for (const short direction : {1, -1}) {
      // Read anew for each run, because the run before has moved an end of the curve. Old limits
      // would make the next round start inside the curve.
      const VekCrvLimits limits = curve->GetMaxLimits();
      VekExtrapolCurve(model.factory, curve, direction > 0 ? limits.GetHigh() : limits.GetLow(), length, direction,
                       model.newest)
          .Run();
    }
}

// The same seed makes two equal curves; one is lengthened and then reduced, the other stays as the
// measure. Without limits the operator has to find the former range by itself. With duplicates set
// the result is another curve, otherwise it is the lengthened one, changed in place.
TEST(Desextrapolator, GivesTheOriginalCurveBack) {
  for (const char* kind : {"NURBS", "rational NURBS", "long NURBS", "p-NURBS on plane"})
    for (const bool duplicates : {false, true})
      for (unsigned seed = 1; seed <= 4; ++seed) {
        SCOPED_TRACE(kind + std::to_string(seed));
        const TestModel model;
        VekCurve* original = RandomCurves(model.factory, seed).Make(kind);
        VekCurve* curve = RandomCurves(model.factory, seed).Make(kind);
        Extend(model, curve, 10);
        const std::unique_ptr<VekDesextrapolator> op(
            VekCreateDesextrapolator(model.factory, model.newest, curve, nullptr, duplicates, VekSkillRunNow));
        auto* result = static_cast<VekCurve*>(op->GetResult());
        EXPECT_EQ(result == curve, !duplicates);
        const VekKnotVector &before = *original->GetKnotVector(), &after = *result->GetKnotVector();
        EXPECT_EQ(after.GetDegree(), before.GetDegree());
        // The loop below reads both knot arrays with one index, so unequal counts must end the
        // test here.
        ASSERT_EQ(after.GetNumberOfKnots(), before.GetNumberOfKnots());
        // Knots are compared exactly: the old values must come back themselves and not be computed
        // again with rounding.
        for (int i = 0; i < after.GetNumberOfKnots(); ++i) EXPECT_EQ(after.GetKnots()[i], before.GetKnots()[i]);
        for (int i = 0; i <= 200; ++i) {
          // The knot array holds one value more than there are arcs, so the index
          // GetNumberOfArcs() is the last knot. The 201 places run from end to end, both included.
          const double t =
              before.GetKnots()[0] + (before.GetKnots()[before.GetNumberOfArcs()] - before.GetKnots()[0]) * i / 200;
          EXPECT_LT(result->EvalPoint(result->CreateParam(t)).DistanceTo(original->EvalPoint(original->CreateParam(t))),
                    1e-8);
        }
      }
}

// Three rounds of lengthening leave at least three added arcs beyond the old high end. The test
// asks for cuts at different places among them and shows which ends are accepted.
TEST(Desextrapolator, KeepsAPartOfTheExtensionOnKnots) {
  const TestModel model;
  VekCurve* curve = RandomCurves(model.factory, 2).Make("NURBS");
  const VekCrvLimits original = curve->GetMaxLimits();
  Extend(model, curve, 10, 3);
  // The knots are copied, so the expected values stand on their own while the runs work on the
  // curve.
  const VekKnotVector knots = *curve->GetKnotVector();
  ASSERT_GE(knots.GetRightIndexOffset(), 3);
  // Index of the knot where the curve ended before it was lengthened: the arcs added on the right
  // are counted back from the last knot. With 8 arcs of which 3 were added, it is 5.
  const int last = knots.GetNumberOfArcs() - knots.GetRightIndexOffset();
  // Duplicates are on, so each run starts from the same lengthened curve and a refused cut does
  // not disturb the next. The operator is created unrun because AdjustLimits has to come before
  // Run.
  const auto run = [&](double high, bool adjusts) {
    const VekCrvLimits limits(original.GetLowParam(), high, curve->GetParamReference());
    const std::unique_ptr<VekDesextrapolator> op(
        VekCreateDesextrapolator(model.factory, model.newest, curve, &limits, 1, VekSkillUnrun));
    if (adjusts) op->AdjustLimits();
    op->Run();
    return static_cast<VekCurve*>(op->GetResult())->GetMaxLimits().GetHighParam();
  };
  // Two added arcs are kept, and the end is exactly the knot that was asked for.
  EXPECT_EQ(run(knots.GetKnots()[last + 2], false), knots.GetKnots()[last + 2]);
  EXPECT_THROW(run(knots.GetKnots()[last + 1], false), VekError::ThrowSmartPtr);  // one arc alone
  EXPECT_THROW(run(knots.GetKnots()[last] + 0.1, false), VekError::ThrowSmartPtr);
  // The same end that was refused between two knots is accepted once adjusted. It moves to the
  // second added knot and not to the first, since a single added arc is refused.
  EXPECT_EQ(run(knots.GetKnots()[last] + 0.1, true), knots.GetKnots()[last + 2]);
  EXPECT_THROW(VekCreateDesextrapolator(model.factory, model.newest, RandomCurves(model.factory, 2).Make("spline"),
                                        nullptr, 1, VekSkillRunNow),
               VekError::ThrowSmartPtr);
}

// The surface grows at one corner, so in both directions at once, and is then reduced in place.
// Its twin from the same seed gives the expected limits, degree and points.
TEST(Desextrapolator, GivesTheOriginalSurfaceBack) {
  for (const char* kind : {"NURBS", "rational NURBS", "long NURBS"}) {
    SCOPED_TRACE(kind);
    const TestModel model;
    VekSurface* original = RandomSurfaces(model.factory, 6).Make(kind);
    VekSurface* surface = RandomSurfaces(model.factory, 6).Make(kind);
    const VekSurParam corner = surface->GetMaxLimits().GetHigh();
    VekExtrapolSurface(model.factory, surface, &corner, VekExtrapolSurface::HighUHighV, VekMathVector2D(20, 30), 0,
                       model.newest, VekExtrapolSurface::ParameterForm)
        .Run();
    // Makes sure that the surface has really grown; otherwise the comparisons below would hold
    // without any reduction.
    EXPECT_FALSE(surface->GetMaxLimits() == original->GetMaxLimits());
    const std::unique_ptr<VekDesextrapolator> op(
        VekCreateDesextrapolator(model.factory, model.newest, surface, nullptr, 0, VekSkillRunNow));
    EXPECT_EQ(op->GetResult(), surface);
    EXPECT_EQ(static_cast<VekNurbsSurface*>(surface)->GetDegreeU(),
              static_cast<VekNurbsSurface*>(original)->GetDegreeU());
    double a[4], b[4];
    surface->GetMaxLimits().GetExtremities(a[0], a[1], a[2], a[3]);
    original->GetMaxLimits().GetExtremities(b[0], b[1], b[2], b[3]);
    // The ends are compared exactly, low u, low v, high u, high v. The points below may differ by
    // 1e-8.
    for (int k = 0; k < 4; ++k) EXPECT_EQ(a[k], b[k]);
    for (int i = 0; i <= 30; ++i)
      for (int j = 0; j <= 30; ++j) {
        // One pair of values serves both surfaces, which the equal limits allow. This way a change
        // of parametrization shows too, not just one of shape.
        const double u = a[0] + (a[2] - a[0]) * i / 30, v = a[1] + (a[3] - a[1]) * j / 30;
        EXPECT_LT(
            surface->EvalPoint(surface->CreateParam(u, v)).DistanceTo(original->EvalPoint(original->CreateParam(u, v))),
            1e-8);
      }
  }
}

// The limits of the offset stay, and it goes on evenly beyond its basis.
TEST(Desextrapolator, AnOffsetOfTheSurfaceStaysInItsBox) {
  // The offset is lengthened through its own operator, and then only its basis is cut back. What
  // remains is an offset whose limits reach further than the surface it was made from.
  const TestModel model;
  VekSurface* const surface = MakeSplineSurface(
      model.factory, [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 8 * std::sin(3 * u)); }, 100, 100,
      8, 8);
  VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                 ->CreateOffsetSurface(3, surface, surface->GetMaxLimits());
  // Has to be taken before the offset grows, since these are the limits that the basis is cut back
  // to.
  const VekSurLimits whole = surface->GetMaxLimits();
  const VekSurParam corner = whole.GetHigh();
  const std::unique_ptr<VekExtrapolSurface> longer(
      CreateExtrapolation(model.factory, offset, &corner, VekExtrapolSurface::HighU, VekMathVector2D(80, 0), 0,
                          VekSkillRunNow, model.newest));
  const std::unique_ptr<VekDesextrapolator> former(
      VekCreateDesextrapolator(model.factory, model.newest, surface, &whole, 0, VekSkillRunNow));
  VekMathBox box;
  offset->GetBoundingBox(box);
  // The offset went from 100 by 80 in u. An end beyond 170 shows that the cut of the basis has not
  // shortened it.
  EXPECT_GT(offset->GetLimits().GetHigh().GetParamU(), 170);
  // The far corner lies outside the reduced basis, so a box drawn from the basis alone would miss
  // it.
  EXPECT_TRUE(box.IsContaining(offset->EvalPoint(offset->GetLimits().GetHigh()), 1e-6));
}

TEST(Desextrapolator, IsRecordedAndReplayed) {
  // The flag picks one of two seeds, so the two recordings start from different curves. Extend is
  // part of the callback, as the operator needs a curve that has something to take back.
  CheckReplay("VekDesextrapolator", [](bool first) {
    const TestModel model;
    VekCurve* curve = RandomCurves(model.factory, first ? 2 : 3).Make("NURBS");
    Extend(model, curve, 10);
    const std::unique_ptr<VekDesextrapolator> op(
        VekCreateDesextrapolator(model.factory, model.newest, curve, nullptr, 0, VekSkillRunNow));
  });
}

}  // namespace

// Crossings of edge curves with surfaces and with each other, on every curve that an edge has, up to 100 resolutions
// apart.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "GapEdge.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/VekCrossingInterEdgeCrvSur.h"
#include "pelmora/intersection/VekEdgeCurveReconv.h"
#include "pelmora/intersection/VekIntersectionEdgeCrvEdgeCrv.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

// In units of kResolution these are 0, 0.1, 1.5, 10 and 100, so the cases cover a gap below the
// resolution, one just above it and two far beyond it.
constexpr double kGaps[] = {0, 1e-4, 1.5e-3, 1e-2, 1e-1};
constexpr double kResolution = 1e-3;

// The ratio is mapped onto the limits of the edge: 0 is the low end, 1 the high end. Each call
// creates a new object in the factory of the edge. Keep the returned pointer where a test compares
// points by identity, and call this before taking a count of the factory's objects.
VekPointOnEdgeCurve* MakePoint(VekEdgeCurve* edge, double ratio) {
  VekCrvParam at;
  at.SetParam(ratio, edge->GetLimits());
  return edge->GetFactory()->CreatePointOnEdgeCurve(edge, at, edge);
}

}  // namespace

TEST(EdgeCurveCrossings, OnEveryCurve) {
  for (unsigned seed = 0; seed < 40; ++seed)
    for (const double gap : kGaps) {
      SCOPED_TRACE(testing::Message() << seed << " gap " << gap);
      const TestModel m;
      GapEdge edge(m.factory, seed, gap);
      VekCrvParam at;
      // The place stays at least a tenth of the range away from both ends, so that the crossing is
      // not mixed up with the ends of the edge.
      at.SetParam(edge.Number(0.1, 0.9), edge.edge->GetLimits());
      VekMathPoint point;
      VekMathVector tangent;
      edge.edge->Eval(at, VekCrvEvalCommand::EvalUpToFirstDerivative, &point, &tangent);
      tangent.Normalize();
      // The random part is at most 0.5 * sqrt(3) = 0.87 long against a tangent of length 1. The
      // sum therefore cannot vanish, and it leans at most 60 degrees away from the tangent, so the
      // surface really cuts the edge here. The random sign gives crossings in both directions.
      VekMathVector normal = tangent * (edge.Number(0, 1) < 0.5 ? 1 : -1) +
                             VekMathVector(edge.Number(-1, 1), edge.Number(-1, 1), edge.Number(-1, 1)) * 0.5;
      normal.Normalize();
      VekSurface* const surface = edge.MakeSurface(point, normal);
      const std::unique_ptr<VekCrossingInterEdgeCrvSur> op(
          VekCreateCrossingInterEdgeCrvSur(m.factory, m.newest, edge.edge, MakePoint(edge.edge, 0),
                                           MakePoint(edge.edge, 1), surface, surface->GetLimits()));
      EXPECT_EQ(op->Run(), 1);
      // A surface that cuts across the edge shares only single points with it, no stretch.
      EXPECT_EQ(op->GetNumberOfCurves(), 0);
      // If no point is found this stays infinite and the check after the loop fails, so an empty
      // result cannot pass unnoticed.
      double nearest = HUGE_VAL;
      while (op->NextPoint()) {
        VekMathPoint places[2];
        for (int k = 0; k < 2; ++k) {
          VekSurParam onSurface;
          VekCrvParam onCurve, same;
          // One call gives both the place on the surface and the parameter on the asked curve. The
          // two curves are asked separately, because with a gap each of them meets the surface at
          // its own place.
          op->GetSurParam(edge.curves[k], onSurface, &onCurve);
          places[k] = edge.curves[k]->EvalPoint(onCurve);
          // The bound does not contain the gap: even with curves 0.1 apart, each one has to meet
          // the surface within the resolution.
          EXPECT_LE(places[k].DistanceTo(surface->EvalPoint(onSurface)), kResolution);
          // The point on the edge has to carry the same parameter for this curve as the operator
          // reports, so that the two ways of asking agree.
          op->GetPointOnEdgeCurve()->GetParam(edge.curves[k], same);
          EXPECT_NEAR(same.GetParam(), onCurve.GetParam(), 1e-9);
          nearest = std::min(nearest, places[k].DistanceTo(point));
        }
        VekSurParam onSurface;
        VekMathVector across;
        VekCrvParam onCurve;
        op->GetSurParam(edge.curves[0], onSurface, &onCurve);
        surface->EvalNormal(onSurface, across);
        // The normal times the unit tangent is the cosine of the angle between them, which is the
        // sine of the angle between edge and surface. Only the derivative is divided by its
        // length, so the normal is taken to have length 1.
        const double sine = across * edge.edge->EvalFirstDeriv(onCurve) / edge.edge->EvalFirstDeriv(onCurve).Norm();
        // Curves that lie a gap apart meet a slanted surface about gap / sine apart. With a gap of
        // 0.01 and a sine of 0.5 the bound is 1.5 * 0.011 / 0.5 = 0.033, where the factor 1.5
        // leaves room for bending.
        EXPECT_LE(places[0].DistanceTo(places[1]), 1.5 * (gap + kResolution) / std::fabs(sine));
        EXPECT_EQ(op->GetSignature(), sine > 0 ? VekIntersectionSignPositive : VekIntersectionSignNegative);
      }
      // Other crossings may exist as well, so only the nearest one has to match the place round
      // which the surface was made.
      EXPECT_LE(nearest, gap + kResolution);
      // The loop ended because NextPoint ran out of points. There is no current point now, and
      // asking for its signature has to throw.
      EXPECT_THROW(op->GetSignature(), VekGeoOpeInputError::ThrowSmartPtr);
    }
}

// Where a surface only touches an edge, all curves of the edge are as near to it as the edge is known.
TEST(EdgeCurveCrossings, TouchesAreNear) {
  // Counts the points without a clear crossing direction. Without the check of this number at the
  // end, the test would also pass if the surfaces hardly ever touched an edge.
  int touches = 0;
  for (unsigned seed = 0; seed < 100; ++seed)
    for (const double gap : kGaps) {
      SCOPED_TRACE(testing::Message() << seed << " gap " << gap);
      const TestModel m;
      GapEdge edge(m.factory, seed, gap);
      VekCrvParam at;
      at.SetParam(edge.Number(0.1, 0.9), edge.edge->GetLimits());
      // The cross product is perpendicular to the edge at this place, so the surface runs along
      // the edge there instead of cutting it.
      VekMathVector normal =
          edge.edge->EvalFirstDeriv(at) ^ VekMathVector(edge.Number(-1, 1), edge.Number(-1, 1), edge.Number(-1, 1));
      normal.Normalize();
      // The surface is shifted sideways by at most the gap. It may then lie between the curves,
      // cut them or miss them, which is why neither the result of Run nor the presence of a point
      // is checked here.
      VekSurface* const surface =
          edge.MakeSurface(edge.edge->EvalPoint(at) + normal * (edge.Number(-1, 1) * gap), normal);
      const std::unique_ptr<VekCrossingInterEdgeCrvSur> op(
          VekCreateCrossingInterEdgeCrvSur(m.factory, m.newest, edge.edge, MakePoint(edge.edge, 0),
                                           MakePoint(edge.edge, 1), surface, surface->GetLimits()));
      op->Run();
      while (op->NextPoint()) {
        touches += op->GetSignature() == VekIntersectionSignUnknown;
        for (const VekPCurve* const curve : edge.curves) {
          VekSurParam onSurface;
          VekCrvParam onCurve;
          op->GetSurParam(curve, onSurface, &onCurve);
          const double distance = curve->EvalPoint(onCurve).DistanceTo(surface->EvalPoint(onSurface));
          // The limit is the measured gap of the edge, not the nominal one: at a touch a curve
          // need not reach the surface, it only has to be as near as the edge itself is exact.
          EXPECT_LE(distance, edge.edge->ComputeMaxGap() + kResolution);
        }
      }
    }
  // There are 100 seeds with 5 gaps, so at least 30 of 500 cases have to give a touch.
  EXPECT_GE(touches, 30);
}

TEST(EdgeCurveCrossings, EndsAndStretches) {
  const TestModel m;
  const double gap = 0.05;
  const auto plane = [&](const VekMathPoint& o, const VekMathVector& normal) {
    return m.factory->CreatePlane(VekMathPlane(o, normal));
  };
  // Two parallel planes 0.05 apart, 50 times the resolution, carry the same line from x = 0 to x =
  // 10. All expected values below can be read off from x.
  VekPlane *const low = plane(VekMathPoint(), {0, 0, 1}), *const high = plane(VekMathPoint(0, 0, gap), {0, 0, 1});
  VekPCurve* const on[2] = {m.factory->CreatePLine(low->CreateParam(0, 0), low->CreateParam(10, 0), low),
                            m.factory->CreatePLine(high->CreateParam(0, 0), high->CreateParam(10, 0), high)};
  // Each row holds the parameters of both curves that belong together: 0 goes with 0 and 10 with
  // 10.
  VekMathSetOfPointsND pairs(2);
  for (const double t : {0., 10.}) {
    const double row[2] = {t, t};
    pairs.AddPoint(row);
  }
  VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(
      on[0], on[0]->GetLimits(), on[1], on[1]->GetLimits(), pairs, gap);
  // The stretch covers x = 0 to x = 5, half of the edge. Both pointers are kept because the checks
  // below ask for these very objects.
  VekPointOnEdgeCurve *const start = MakePoint(edge, 0), *const end = MakePoint(edge, 0.5);

  // A wall through the end of the stretch.
  VekPlane* const wall = plane(VekMathPoint(5, 0, 0), {1, 0, 0});
  // With the adjustment the operator has to return the given end point itself, without it another
  // point object at the crossing. The comparison is therefore one of pointers, not of positions.
  for (const bool adjusts : {false, true}) {
    const std::unique_ptr<VekCrossingInterEdgeCrvSur> op(
        VekCreateCrossingInterEdgeCrvSur(m.factory, m.newest, edge, start, end, wall, wall->GetLimits()));
    op->SetExtremityAdjust(adjusts);
    op->Run();
    ASSERT_TRUE(op->NextPoint());
    EXPECT_EQ(op->GetPointOnEdgeCurve() == end, adjusts);
  }

  // Between both curves, within the gap, all along the stretch or along a part of it.
  VekPlane* const between = plane(VekMathPoint(0, 0, 0.02), {0, 0, 1});
  // The plane lies 0.02 from one curve and 0.03 from the other. Limits up to u = 9 contain the
  // whole stretch, while u = 3 cuts it off before its end at x = 5.
  for (const double last : {9., 3.}) {
    const VekSurLimits limits(-9, -9, last, 9, between->GetParamReference());
    const std::unique_ptr<VekCrossingInterEdgeCrvSur> op(
        VekCreateCrossingInterEdgeCrvSur(m.factory, m.newest, edge, start, end, between, limits));
    op->Run();
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    ASSERT_TRUE(op->NextCurve());
    const VekPointOnEdgeCurve* related[2];
    // An end of the found curve that falls on a given point is reported as that point. The start
    // is met in both cases, the end only if the limits reach beyond 5.
    op->GetRelatedInit(related[0], related[1]);
    EXPECT_EQ(related[0], start);
    EXPECT_EQ(related[1] == end, last > 5);
    EXPECT_EQ(op->GetTotalConfusion(), last > 5);
    VekPointOnEdgeCurve* ends[2];
    EXPECT_NE(op->GetEdgeCurve(ends[0], ends[1])->GetCurveOn(between), nullptr);
    VekSurParam places[2];
    op->GetExtremitiesOnSurface(places[0], places[1]);
    // The curve stops at whichever comes first, the limit of the surface or the end of the
    // stretch: min(9, 5) = 5 and min(3, 5) = 3.
    EXPECT_NEAR(places[1].GetParamU(), std::min(last, 5.), kResolution);
  }
}

TEST(EdgeCurveCrossings, Replay) {
  // The function captures nothing and builds its own model, so it can be called again from
  // scratch. The flag changes one input only, the place of the wall on the edge.
  CheckReplay("VekCrossingInterEdgeCrvSur", [](bool other) {
    const TestModel m;
    GapEdge edge(m.factory, 3, 0.01);
    VekCrvParam at;
    at.SetParam(other ? 0.4 : 0.6, edge.edge->GetLimits());
    const VekMathVector along = edge.edge->EvalFirstDeriv(at);
    // The tangent of the edge serves as normal, so the wall stands square to the edge and the
    // crossing is a clear one.
    VekPlane* const wall = m.factory->CreatePlane(VekMathPlane(edge.edge->EvalPoint(at), along));
    const std::unique_ptr<VekCrossingInterEdgeCrvSur> op(VekCreateCrossingInterEdgeCrvSur(
        m.factory, m.newest, edge.edge, MakePoint(edge.edge, 0), MakePoint(edge.edge, 1), wall, wall->GetLimits()));
    op->Run();
  });
}

namespace {

// An edge of one plane: a line between two points, as the reference curve of an edge curve.
VekEdgeCurve* MakeLine(VekPlane* plane, double u0, double v0, double u1, double v1) {
  VekGeoFactory* const factory = plane->GetFactory();
  // With a single curve there is nothing to pair, so this form of the call needs neither parameter
  // pairs nor a gap.
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(
      factory->CreatePLine(plane->CreateParam(u0, v0), plane->CreateParam(u1, v1), plane));
}

}  // namespace

TEST(EdgeCurveCrossings, WithEachOther) {
  const TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  // The second line starts on the first one at x = 5. The third lies on top of the first from x =
  // 4 to x = 10 and runs on to 14.
  VekEdgeCurve *const base = MakeLine(plane, 0, 0, 10, 0), *const across = MakeLine(plane, 5, 0, 5, 9),
                      *const along = MakeLine(plane, 4, 0, 14, 0);
  VekPointOnEdgeCurve* const ends[4] = {MakePoint(base, 0), MakePoint(base, 1), MakePoint(across, 0),
                                        MakePoint(across, 1)};
  // Null limits stand for whole curves. With limits, the common point is the given start of the
  // second line and has to come back as that same object.
  for (const bool hasLimits : {false, true}) {
    VekIntersectionEdgeCrvEdgeCrv op(m.factory, m.newest, base, hasLimits ? ends[0] : nullptr,
                                     hasLimits ? ends[1] : nullptr, across, hasLimits ? ends[2] : nullptr,
                                     hasLimits ? ends[3] : nullptr);
    op.Run();
    ASSERT_EQ(op.GetNumberOfPoints(), 1);
    ASSERT_TRUE(op.NextPoint());
    EXPECT_EQ(op.GetPointOnEdgeCurve(across) == ends[2], hasLimits);
    EXPECT_NEAR(op.GetPointOnEdgeCurve(base)->GetMathPoint()[0], 5, 1e-9);
  }
  const std::unique_ptr<VekIntersectionEdgeCrvEdgeCrv> shared(
      VekCreateIntersection(m.factory, m.newest, base, along, VekSkillRunNow));
  // A common stretch is reported as a curve, and its two ends are not listed as points too.
  EXPECT_EQ(shared->GetNumberOfPoints(), 0);
  ASSERT_TRUE(shared->NextCurve());
  VekPointOnEdgeCurve* found[2];
  ASSERT_NE(shared->GetEdgeCurve(found[0], found[1]), nullptr);
  // The lines share x = 4 to x = 10, hence the length 6.
  EXPECT_NEAR(found[0]->GetMathPoint().DistanceTo(found[1]->GetMathPoint()), 6, 1e-6);
  // A missing edge is refused at creation. The cast gives the null pointer a type, by which the
  // overload is chosen.
  EXPECT_THROW(VekCreateIntersection(m.factory, m.newest, base, static_cast<VekEdgeCurve*>(nullptr), VekSkillRunNow),
               VekGeoOpeInputError::ThrowSmartPtr);
  // The first edge has a start point but no end point. Such a half-given stretch yields no curve,
  // although the two lines overlap.
  VekIntersectionEdgeCrvEdgeCrv halfLimited(m.factory, m.newest, base, MakePoint(base, 0), nullptr, along,
                                            MakePoint(along, 0), MakePoint(along, 1));
  halfLimited.Run();
  EXPECT_EQ(halfLimited.GetNumberOfCurves(), 0);
  CheckReplay("VekIntersectionEdgeCrvEdgeCrv", [](bool other) {
    const TestModel model;
    VekPlane* const ground = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
    // The flag moves the crossing: the line from (5, -3) meets the first edge at x = 5, the one
    // from (4, -3) after a quarter of its length at x = 4.25.
    VekEdgeCurve *const a = MakeLine(ground, 0, 0, 10, 0), *const b = MakeLine(ground, other ? 4 : 5, -3, 5, 9);
    VekIntersectionEdgeCrvEdgeCrv op(model.factory, model.newest, a, MakePoint(a, 0), MakePoint(a, 1), b,
                                     MakePoint(b, 0), MakePoint(b, 1));
    op.Run();
  });
}

// The new curve starts and ends where the given stretch does, and lies on both surfaces within the gap.
TEST(EdgeCurveReconvergence, StraightOnOneSurface) {
  // A run may end without a curve, which is allowed. This count makes sure that at least 100 of
  // the 300 cases do give one.
  int rebuilt = 0;
  for (unsigned seed = 0; seed < 60; ++seed)
    for (const double gap : kGaps) {
      SCOPED_TRACE(testing::Message() << seed << " gap " << gap);
      const TestModel m;
      const GapEdge edge(m.factory, seed, gap);
      VekPointOnEdgeCurve *const start = MakePoint(edge.edge, 0.3), *const end = MakePoint(edge.edge, 0.35);
      // Counted after the two end points are made, since they are objects of the factory as well.
      const int objects = m.factory->GetNumberOfObjects();
      VekEdgeCurveReconv op(m.factory, m.newest, edge.edge, edge.curves[0], edge.curves[1],
                            edge.surfaces[0]->GetLimits(), edge.surfaces[1]->GetLimits(), start, end);
      op.Run();
      VekEdgeCurve* curve;
      VekPCurve* on[2];
      VekPointOnEdgeCurve* ends[2];
      short one = 0;
      op.GetResult(curve, on[0], on[1], ends[0], ends[1], one);
      // Without a curve the other outputs are not read, and the run must not leave half-built
      // objects behind.
      if (!curve) {
        EXPECT_EQ(m.factory->GetNumberOfObjects(), objects);
        continue;
      }
      ++rebuilt;
      EXPECT_LE(curve->ComputeMaxGap(), gap + kResolution);
      for (int k = 0; k < 2; ++k) EXPECT_EQ(on[k]->GetSurface(), edge.surfaces[k]);
      const VekMathPoint from = start->GetMathPoint(), to = end->GetMathPoint();
      // The new curve may run against the given stretch. If its first end is nearer to the old end
      // than to the old start, the two ends are swapped; the flag then works as an index, 0 or 1.
      const bool isTurned = ends[0]->GetMathPoint().DistanceTo(from) > ends[0]->GetMathPoint().DistanceTo(to);
      EXPECT_LE(ends[isTurned]->GetMathPoint().DistanceTo(from), gap + kResolution);
      EXPECT_LE(ends[!isTurned]->GetMathPoint().DistanceTo(to), gap + kResolution);
    }
  EXPECT_GE(rebuilt, 100);
}

TEST(EdgeCurveReconvergence, EndsOnItsOwnSideOfASeam) {
  const TestModel m;
  // The angle runs through a full turn, so its first and last parameter line are one and the same
  // line in space. A point there has two places on the surface, and a curve has to end at the one
  // on its own side.
  VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), 10, -5, 5, 0, Vek2PI);
  VekSurface* const floor = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> ring(
      VekCreateIntersection(m.factory, m.newest, tube, floor, VekSkillRunNow));
  ASSERT_TRUE(ring->NextCurve());
  // The stretches go from 0 to 0.5 and from 0.5 to 1, so one starts at the low limit of the ring
  // and the other ends at the high limit.
  for (const double ratio : {0., 0.5}) {
    VekEdgeCurveReconv op(m.factory, m.newest, ring->GetEdgeCurve(), ring->GetPCurve(tube), ring->GetPCurve(floor),
                          tube->GetLimits(), floor->GetLimits(), MakePoint(ring->GetEdgeCurve(), ratio),
                          MakePoint(ring->GetEdgeCurve(), ratio + 0.5));
    op.Run();
    VekEdgeCurve* curve;
    VekPCurve* on[2];
    VekPointOnEdgeCurve* ends[2];
    short one = 0;
    op.GetResult(curve, on[0], on[1], ends[0], ends[1], one);
    EXPECT_NE(curve, nullptr) << ratio;
  }
}

TEST(EdgeCurveReconvergence, LeavesNothingWhenInterrupted) {
  const TestModel m;
  const GapEdge edge(m.factory, 0, 0.01);
  VekEdgeCurveReconv op(m.factory, m.newest, edge.edge, edge.curves[0], edge.curves[1], edge.surfaces[0]->GetLimits(),
                        edge.surfaces[1]->GetLimits(), MakePoint(edge.edge, 0.3), MakePoint(edge.edge, 0.35));
  const int before = m.factory->GetNumberOfObjects();
  // Static, so that the function below can use it without a capture.
  static int left;
  // Lets as many checks pass as the counter says and stops at the next one: with 2, the third
  // check interrupts the run.
  op.EnableInterrupt([](int, int) -> unsigned char { return left-- <= 0; });
  int at = 0;
  // Each round lets one more check pass, until a run gets through. That way the run is broken off
  // at every check in turn, and the same operator is started again after each stop.
  for (bool isStopped = true; isStopped; ++at) {
    left = at;
    try {
      op.Run();
      isStopped = false;
    } catch (const VekError::ThrowSmartPtr&) {
      EXPECT_EQ(m.factory->GetNumberOfObjects(), before) << at;
    }
  }
  // The counter also goes up after the run that succeeds, so a value above 3 means at least three
  // interrupted runs.
  EXPECT_GT(at, 3);
  EXPECT_GT(m.factory->GetNumberOfObjects(), before);
}

TEST(EdgeCurveReconvergence, Replay) {
  CheckReplay("VekEdgeCurveReconv", [](bool other) {
    const TestModel m;
    const GapEdge edge(m.factory, 0, 0.01);
    VekEdgeCurveReconv op(m.factory, nullptr, edge.edge, edge.curves[0], edge.curves[1], edge.surfaces[0]->GetLimits(),
                          edge.surfaces[1]->GetLimits(), MakePoint(edge.edge, 0.3), MakePoint(edge.edge, 0.35));
    // Either no tangent at all or the same one for both arguments. The vector is a local variable
    // that lives until the run is over.
    const VekMathVector aside(0.1, 0.9, 0.4), *const tangent = other ? &aside : nullptr;
    op.SetConstraints(nullptr, nullptr, tangent, tangent);
    op.Run();
  });
}

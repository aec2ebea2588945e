// Edge curves that meet surfaces: the two curves of an edge are up to 100 resolutions apart.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <stdexcept>
#include <vector>

#include "GapEdge.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekForeignSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSphere.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionEdgeCrvSur.h"
#include "pelmora/intersection/VekReportEdgeCrvSur.h"

namespace {

// Two of the gaps, 0 and 1e-4, lie within kResolution, 1.5e-3 lies just above it, and the last two
// are 10 and 100 times as large. The tests compare gap with kResolution to choose what they
// expect, so values on both sides of it are needed.
constexpr double kGaps[] = {0, 1e-4, 1.5e-3, 1e-2, 1e-1};
constexpr double kResolution = 1e-3;

// A surface across an edge, and the place where it was led through.
struct Crossing {
  // Adding the unit tangent to a random unit vector tilts the normal towards the edge, so that the
  // surface seldom runs along it. With c as the cosine between both, the sine becomes sqrt((1 + c)
  // / 2): 0.71 for a random vector square to the tangent, and near 0 only if it points almost
  // straight back. The random sign afterwards lets the edge pass in either direction and leaves
  // the sine as it is.
  Crossing(GapEdge& edge, double low = 0.1, double high = 0.9) {
    at.SetParam(edge.Number(low, high), edge.edge->GetLimits());
    edge.edge->Eval(at, VekCrvEvalCommand::EvalUpToFirstDerivative, &point, &tangent);
    tangent.Normalize();
    VekMathVector normal(edge.Number(-1, 1), edge.Number(-1, 1), edge.Number(-1, 1));
    normal.Normalize();
    normal = (normal + tangent) * (edge.Number(0, 1) < 0.5 ? 1 : -1);
    normal.Normalize();
    sine = std::fabs(normal * tangent);
    surface = edge.MakeSurface(point, normal);
  }
  VekCrvParam at;
  VekMathPoint point;
  VekMathVector tangent;
  // Sine of the angle between edge and surface, taken as the absolute product of unit normal and
  // unit tangent. The tests divide by it, since a flat crossing moves the place found along the
  // edge by more than the gap itself.
  double sine;
  VekSurface* surface;
};

}  // namespace

// A surface across the edge gives a point if the gap is within the resolution, and otherwise a
// stretch that leads from one curve to the other. Both kinds of result go through the same checks
// in see, which also keeps the smallest distance to the known crossing.
TEST(EdgeCurvesAndSurfaces, CrossingsOfBothCurves) {
  for (unsigned seed = 0; seed < 40; ++seed)
    for (const double gap : kGaps) {
      SCOPED_TRACE(testing::Message() << seed << " gap " << gap);
      const TestModel m;
      GapEdge edge(m.factory, seed, gap);
      const Crossing crossing(edge);
      // The curves of the edge are held as VekPCurve pointers. An array of these does not convert
      // to one of VekCurve pointers, so they are copied.
      VekCurve* const curves[2] = {edge.curves[0], edge.curves[1]};
      const std::unique_ptr<VekIntersectionEdgeCrvSur> op(
          VekCreateIntersection(m.factory, m.newest, edge.edge, curves, 2, crossing.surface, VekSkillRunNow));
      double nearest = HUGE_VAL;
      const auto see = [&](const VekSurParam& onSurface, const VekPointOnEdgeCurve* point, const VekCurve* curve,
                           VekIntersectionSign sign) {
        const VekMathPoint place = crossing.surface->EvalPoint(onSurface);
        VekCrvParam onCurve;
        point->GetParam(curve, onCurve);
        // A place told for one of the two curves has to be on it. One told for the edge may belong
        // to either curve or lie between them, so the gap is allowed on top.
        EXPECT_LE(place.DistanceTo(curve->EvalPoint(onCurve)), curve == edge.edge ? gap + kResolution : kResolution);
        nearest = std::min(nearest, place.DistanceTo(crossing.point));
        VekMathVector normal, tangent;
        VekCrvParam onEdge;
        crossing.surface->EvalNormal(onSurface, normal);
        point->GetParam(onEdge);
        tangent = edge.edge->EvalFirstDeriv(onEdge);
        const double sine = normal * tangent / tangent.Norm();
        // Where the edge nearly runs along the surface, the sign of the product says too little to
        // be compared. The distance has been noted by then, so such places still count for
        // nearest.
        if (std::fabs(sine) < 0.01) return;
        EXPECT_EQ(sign, sine > 0 ? VekIntersectionSignPositive : VekIntersectionSignNegative);
      };
      // Within the resolution the curves are one, and cross in a point.
      EXPECT_EQ(gap > kResolution, op->GetNumberOfPoints() == 0);
      // One point stands for a place on each of the curves, so its surface parameter is asked for
      // and checked once per curve.
      while (op->NextPoint())
        for (const VekPCurve* const curve : edge.curves) {
          VekSurParam onSurface;
          op->GetSurfaceParam(curve, onSurface);
          see(onSurface, op->GetPointOnEdgeCurve(), curve, op->GetSignature());
        }
      while (op->NextCurve()) {
        VekSurParam ends[2];
        VekPointOnEdgeCurve* points[2] = {};
        VekIntersectionSign signs[2];
        op->GetExtremitiesOnSurface(ends[0], ends[1]);
        op->GetMergedCurve(points[0], points[1]);
        op->GetSignature(signs[0], signs[1]);
        // Only the two extremities of a stretch are checked, each against the edge as a whole and
        // with its own signature.
        for (int i = 0; i < 2; ++i) {
          ASSERT_NE(points[i], nullptr);
          see(ends[i], points[i], edge.edge, signs[i]);
        }
      }
      // Starting from HUGE_VAL, nearest also fails here if nothing was told at all. For a gap of
      // 0.01 and a sine of 0.5 the bound is 1.5 * 0.011 / 0.5 = 0.033.
      EXPECT_LE(nearest, 1.5 * (gap + kResolution) / crossing.sine);
    }
}

TEST(EdgeCurvesAndSurfaces, StretchesOnTheSurface) {
  for (const double gap : kGaps) {
    SCOPED_TRACE(gap);
    const TestModel m;
    // A plane below the first half of a line; the other curve of the edge runs beside in that plane.
    VekPlane* const ground = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
    VekPlane* const half = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
    // The lines run from x = 0 to x = 20, so this limit cuts the shared stretch at x = 9, whereas
    // ground holds them in full length.
    half->SetLimits(VekSurLimits(-9, -9, 9, 9, half->GetParamReference()));
    const auto line = [&](double y) {
      return m.factory->CreatePLine(ground->CreateParam(0, y), ground->CreateParam(20, y), ground);
    };
    VekCurve* const curves[2] = {line(0), line(gap)};
    // Each row pairs a parameter of the first curve with the one of the second that belongs to the
    // same end: (0, 0) and (20, 20).
    VekMathSetOfPointsND ends(2);
    for (const double t : {0., 20.}) {
      const double row[2] = {t, t};
      ends.AddPoint(row);
    }
    VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(
        curves[0], curves[0]->GetLimits(), curves[1], curves[1]->GetLimits(), ends, gap);
    for (VekPlane* const surface : {ground, half}) {
      const std::unique_ptr<VekIntersectionEdgeCrvSur> op(
          VekCreateIntersection(m.factory, m.newest, edge, curves, 2, surface, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      VekPointOnEdgeCurve* points[2] = {};
      VekEdgeCurve* const merged = op->GetMergedCurve(points[0], points[1]);
      ASSERT_NE(merged, nullptr);
      // The edge already has a curve on ground, so it is returned itself. half is another object,
      // though in the same plane, and needs a new merged curve that has a curve on it.
      EXPECT_EQ(merged == edge, surface == ground);
      EXPECT_NE(merged->GetCurveOn(surface), nullptr);
      EXPECT_LE(merged->ComputeMaxGap(), gap + kResolution);
      EXPECT_NEAR(points[0]->GetMathPoint()[0], 0, kResolution);
      EXPECT_NEAR(points[1]->GetMathPoint()[0], surface == ground ? 20 : 9, kResolution);
    }
    // Places that the caller knows are told again with what they belong to.
    const auto at = [&](double x) {
      return m.factory->CreatePointOnEdgeCurve(curves[0], curves[0]->CreateParam(x), edge);
    };
    VekPointOnEdgeCurve *const start = at(0), *const middle = at(4), *const end = at(9);
    // The expected pair follows the direction of the stretch and not the order in which points
    // were given, as the second case shows. A null pointer marks an end to which no given point
    // belongs.
    const struct {
      std::vector<VekPointOnEdgeCurve*> given;
      const VekPointOnEdgeCurve* related[2];
    } cases[] = {{{start, end}, {start, end}},
                 {{end, start}, {start, end}},
                 {{end}, {nullptr, end}},
                 {{middle}, {middle, nullptr}},
                 {{middle, end}, {middle, end}}};
    for (const auto& one : cases)
      for (const bool findsOthers : {false, true}) {
        SCOPED_TRACE(testing::Message() << &one - cases << " finds others " << findsOthers);
        // Created without being run, because given places and the ban on finding others have to be
        // set before Run.
        const std::unique_ptr<VekIntersectionEdgeCrvSur> op(
            VekCreateIntersection(m.factory, m.newest, edge, curves, 2, half, VekSkillUnrun));
        for (const VekPointOnEdgeCurve* const point : one.given) {
          VekSurParam onSurface;
          half->InvertPoint(point->GetMathPoint(), onSurface);
          op->SetAdditionnalInit(point, onSurface, m.factory->GetToleranceObject(), curves[0]);
        }
        if (!findsOthers) op->SetDontFindOtherInit();
        op->Run();
        EXPECT_EQ(op->GetNumberOfPoints(), 0);
        ASSERT_EQ(op->GetNumberOfCurves(), 1);
        op->NextCurve();
        const VekPointOnEdgeCurve* related[2] = {};
        op->GetRelatedInit(related[0], related[1]);
        // Pointers are compared: the operator has to hand back the very point it was given, not
        // another one at the same place. The answer is the same whether or not it looks for
        // further places.
        for (int i = 0; i < 2; ++i) EXPECT_EQ(related[i], one.related[i]) << i;
      }
    // Through the gap, from between the curves to the second one. Without length it ends in the very point given.
    if (gap == 0) continue;
    // The wall stands square to both lines and meets them at (4, 0, 0) and (4, gap, 0), so the
    // stretch between these is as long as the gap.
    VekPlane* const wall = m.factory->CreatePlane(VekMathPlane(VekMathPoint(4, 0, 0), VekMathVector(1, 0, 0)));
    const std::unique_ptr<VekIntersectionEdgeCrvSur> op(
        VekCreateIntersection(m.factory, m.newest, edge, curves, 2, wall, VekSkillUnrun));
    VekSurParam onWall;
    wall->InvertPoint(VekMathPoint(4, 0.5 * gap, 0), onWall);
    // No curve is named here, unlike above, because the place lies between the two.
    op->SetAdditionnalInit(middle, onWall, m.factory->GetToleranceObject(), nullptr);
    op->SetDontFindOtherInit();
    op->Run();
    ASSERT_TRUE(op->NextCurve());
    VekPointOnEdgeCurve* points[2] = {};
    op->GetMergedCurve(points[0], points[1]);
    // From half way, half the gap is left to go. For gaps of 1e-4 and 1.5e-3 that is 5e-5 and
    // 7.5e-4, within the resolution, so both ends are one point. For 1e-2 it is 5e-3, and the end
    // becomes a point of its own.
    EXPECT_EQ(points[1] == middle, 0.5 * gap <= kResolution);
    const VekPointOnEdgeCurve* related[2] = {};
    op->GetRelatedInit(related[0], related[1]);
    EXPECT_EQ(related[0], middle);
    // Whether a place hardly beside the first curve is one of it depends on the configuration.
    for (VekSoftwareConfiguration* const configuration : {m.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
      const std::unique_ptr<VekIntersectionEdgeCrvSur> beside(
          VekCreateIntersection(m.factory, configuration, edge, curves, 2, wall, VekSkillUnrun));
      // Much nearer to the first curve than the resolution: 5e-5 beside it for the widest gap of
      // 0.1.
      wall->InvertPoint(VekMathPoint(4, 5e-4 * gap, 0), onWall);
      beside->SetAdditionnalInit(middle, onWall, m.factory->GetToleranceObject(), nullptr);
      beside->SetDontFindOtherInit();
      beside->Run();
      if (gap <= kResolution) continue;  // one place of either
      ASSERT_TRUE(beside->NextCurve());
      VekIntersectionSign signs[2];
      beside->GetSignature(signs[0], signs[1]);
      // With the configuration the sign at the start has to be unknown, without one it has to be
      // known.
      EXPECT_EQ(signs[0] == VekIntersectionSignUnknown, configuration != nullptr);
    }
  }
}

TEST(EdgeCurvesAndSurfaces, NothingIsFoundWithoutCurves) {
  const TestModel m;
  GapEdge edge(m.factory, 1, 0);
  VekPointOnEdgeCurve* const point =
      m.factory->CreatePointOnEdgeCurve(edge.edge, edge.edge->GetLimits().GetLow(), edge.edge);
  // The operator is built directly, with the same point as both ends and a null pointer for the
  // curves although their number is 2. Run has to return 0 and leave no points.
  VekIntersectionEdgeCrvSur op(m.factory, m.newest, edge.edge, point, point, nullptr, 2, edge.surfaces[0]);
  EXPECT_EQ(op.Run(), 0);
  EXPECT_EQ(op.GetNumberOfPoints(), 0);
}

TEST(EdgeCurvesAndSurfaces, PlacesAreReported) {
  for (unsigned seed = 0; seed < 20; ++seed)
    for (const double gap : kGaps)
      for (const bool makesCurves : {false, true}) {
        SCOPED_TRACE(testing::Message() << seed << " gap " << gap << " curves " << makesCurves);
        const TestModel m;
        GapEdge edge(m.factory, seed, gap);
        // Keeps the crossing near the middle of the edge, which leaves room for a start that is
        // moved along it by 1.
        const Crossing crossing(edge, 0.4, 0.6);
        const auto at = [&](const VekCrvParam& param) {
          return m.factory->CreatePointOnEdgeCurve(edge.edge, param, edge.edge);
        };
        // From the first curve, where the surface meets it, or from a place well beside.
        const bool isBeside = seed % 2;
        VekCrvParam from = crossing.at;
        if (isBeside) from = edge.edge->CreateParam(from.GetParam() + 1);
        VekPointOnEdgeCurve* const initial = at(from);
        VekSurParam guess;
        ASSERT_TRUE(crossing.surface->InvertPoint(crossing.point, guess));
        // Counted after initial was made but before the call below makes points at both limits of
        // the edge, so what is created for its arguments enters the comparison at the end, too.
        const int objects = m.factory->GetNumberOfObjects();
        const std::unique_ptr<VekReportEdgeCrvSur> op(VekCreateReportCrvSur(
            m.factory, m.newest, edge.edge, at(edge.edge->GetStartLimit()), at(edge.edge->GetEndLimit()),
            edge.curves[0], edge.curves[1], crossing.surface, initial, guess, kResolution));
        // Has to come before Run. The answer is then a single place instead of a stretch with
        // objects of its own.
        if (!makesCurves) op->SetNoMergedCurveCreation();
        op->Run();
        ASSERT_TRUE(op->IsSolution());
        VekSurParam found;
        op->GetSurParam(found);
        const VekMathPoint place = crossing.surface->EvalPoint(found);
        EXPECT_LE(place.DistanceTo(crossing.point), 1.5 * (gap + kResolution) / crossing.sine);
        if (!makesCurves) {
          EXPECT_TRUE(op->IsIsolatedSolution());
          // A new point may be missing only if the search began at the crossing itself.
          EXPECT_TRUE(op->GetOuputPointOnEdgeCurve() || !isBeside);
          VekCrvParam onSecond;
          // Asked after Run. Even if initial was made a full unit beside the crossing, its
          // parameter on the second curve has to give the place found, and within 1e-6 whatever
          // the gap.
          initial->GetParam(edge.curves[1], onSecond);
          EXPECT_LE(edge.curves[1]->EvalPoint(onSecond).DistanceTo(place), 1e-6);
        } else {
          EXPECT_EQ(m.factory->GetNumberOfObjects(), objects + 2);  // the ends of the stretch
        }
      }
}

TEST(EdgeCurvesAndSurfaces, ReportsThatThrowLeaveNothing) {
  struct Torn : VekForeignSurface {  // has no normals
    using VekForeignSurface::VekForeignSurface;
    // Other evaluations are passed on, so the operator can be created as usual and fails only once
    // a normal is asked for.
    void Eval(const VekSurParam& param, int command, VekSurEvalLocal& result) const override {
      if (command & VekSurEvalCommand::EvalNormal) throw std::runtime_error("torn");
      VekForeignSurface::Eval(param, command, result);
    }
  };
  const TestModel m;
  GapEdge edge(m.factory, 1, 0.01);
  const Crossing crossing(edge, 0.4, 0.6);
  const auto at = [&](const VekCrvParam& param) {
    return m.factory->CreatePointOnEdgeCurve(edge.edge, param, edge.edge);
  };
  VekSurParam guess;
  ASSERT_TRUE(crossing.surface->InvertPoint(crossing.point, guess));
  const std::unique_ptr<VekReportEdgeCrvSur> op(VekCreateReportCrvSur(
      m.factory, m.newest, edge.edge, at(edge.edge->GetStartLimit()), at(edge.edge->GetEndLimit()), edge.curves[0],
      edge.curves[1], VekMakeGeometry<Torn>(m.factory, crossing.surface),
      at(edge.edge->CreateParam(crossing.at.GetParam() + 1)), guess, kResolution));
  // Counted when the operator and its input exist, so the comparison after the exception concerns
  // only what Run made and has to take back.
  const int objects = m.factory->GetNumberOfObjects();
  EXPECT_THROW(op->Run(), std::runtime_error);
  EXPECT_FALSE(op->IsSolution());
  EXPECT_EQ(m.factory->GetNumberOfObjects(), objects);
}

// One curve of the edge lies on a ball, the other one is everywhere as far from it as the gap allows.
TEST(EdgeCurvesAndSurfaces, AStretchIsToldOnceWhereTheOtherCurveKeepsItsDistance) {
  constexpr double kGap = 0.01;
  for (const double radius : {10., 20., 30.}) {
    SCOPED_TRACE(radius);
    const TestModel m;
    VekSurface* const balls[2] = {m.factory->CreateSphere(VekMathAxis(), radius),
                                  m.factory->CreateSphere(VekMathAxis(), radius + kGap)};
    VekCurve* curves[2];
    VekMathSetOfPointsND ends(2);
    for (const int i : {0, 1}) {
      // Parameters on a ball grow with its radius, so they are scaled to give both curves the same
      // angles: for a radius of 10, 0.6 becomes 6 on the inner ball and 6.006 on the outer one.
      // Lines at equal angles on concentric balls stay 0.01 apart all along.
      const double unit = radius + i * kGap;
      curves[i] = m.factory->CreatePLine(balls[i]->CreateParam(0.6 * unit, -0.9 * unit),
                                         balls[i]->CreateParam(5.6 * unit, 0.9 * unit), balls[i]);
    }
    for (const bool isEnd : {false, true}) {
      const auto get = [&](int i) {
        return (isEnd ? curves[i]->GetEndLimit() : curves[i]->GetStartLimit()).GetParam();
      };
      // The start is added first and then the end, each as a pair of parameters, one per curve.
      const double pair[2] = {get(0), get(1)};
      ends.AddPoint(pair);
    }
    const VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(
        curves[0], curves[0]->GetLimits(), curves[1], curves[1]->GetLimits(), ends, kGap);
    const std::unique_ptr<VekIntersectionEdgeCrvSur> op(
        VekCreateIntersection(m.factory, m.newest, edge, curves, 2, balls[0], VekSkillRunNow));
    // The first curve lies on this ball in full length, so single points, or a stretch in several
    // pieces, would be wrong.
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    EXPECT_EQ(op->GetNumberOfCurves(), 1);
  }
}

TEST(EdgeCurvesAndSurfaces, MissingInput) {
  const TestModel m;
  const GapEdge edge(m.factory, 1, 0);
  // With a count of 2 the null entry is part of the input and there is no operator. The second
  // call passes a count of 1, which leaves the entry out, so there it is the surface that is
  // missing.
  VekCurve* const curves[2] = {edge.curves[0], nullptr};
  const int objects = m.factory->GetNumberOfObjects();
  EXPECT_EQ(VekCreateIntersection(m.factory, m.newest, edge.edge, curves, 2, edge.surfaces[0], VekSkillRunNow),
            nullptr);
  EXPECT_EQ(VekCreateIntersection(m.factory, m.newest, edge.edge, curves, 1, nullptr, VekSkillRunNow), nullptr);
  EXPECT_EQ(m.factory->GetNumberOfObjects(), objects);
}

// Small tools round edge curves: places moved together, soundness of intersection curves, known stretches on surfaces,
// boxes.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "GapEdge.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathPlane.h"
#include "VekMathPoint2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "pelmora/analysis/VekCheckGeometry.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekGeoOpeInternError.h"
#include "pelmora/intersection/VekBoundingBoxOp.h"
#include "pelmora/intersection/VekCheckIntCurve.h"
#include "pelmora/intersection/VekConfusionEdgeCurveSur.h"
#include "pelmora/intersection/VekSpecialPCrvPCrvInitReconvOp.h"

namespace {

using Reconvergence = VekSpecialPCrvPCrvInitReconvOp;

// The plane is built from the factory of the base class, which is complete before the members are
// initialised. The helpers multiply lengths by s but leave angles alone, so one set of numbers
// describes the same shape at every scale.
struct Model : TestModel {
  using TestModel::TestModel;
  VekPlane* const plane = factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  VekSurParam At(double u, double v) const { return plane->CreateParam(u * s, v * s); }
  VekPCurve* Line(double u0, double v0, double u1, double v1) const {
    return factory->CreatePLine(At(u0, v0), At(u1, v1), plane);
  }
  // Radius and centre are scaled, the angles are not. Without angles the arc goes from 0 to 3
  // radians, a little less than a half circle.
  VekPCurve* Circle(double radius, double u, double v, double a0 = 0, double a1 = 3) const {
    return factory->CreatePCircle(radius * s, At(u, v), a0, a1, plane);
  }
};

VekCrvParam Ratio(const VekCurve* curve, double ratio) {
  VekCrvParam param;
  param.SetParam(ratio, curve->GetLimits());
  return param;
}

}  // namespace

TEST(PlacesMovedTogether, OnTwoCurves) {
  for (const double s : {1., 100.}) {
    const Model m(s);
    VekPCurve* const base = m.Line(0, 0, 10, 0);
    // In the first case the starts are (5, 0) and (5.48, -0.2), and the curves cross at (5.5, 0),
    // at ratios 0.55 and 0.5. A touch is found less sharply, as the distance hardly changes near
    // it, so its bound is wider. Parallel lines can only keep their 0.01. In the last case the
    // start on the line is the centre of the circle: all points of the arc are equally far away,
    // no direction is better, and the result is 1.
    const struct {
      const char* name;
      VekPCurve* other;
      double starts[2];  // ratios
      int result;
      double apart;  // afterwards, at most
    } cases[] = {
        {"crossing", m.Line(5, -5, 6, 5), {0.5, 0.48}, 0, 1e-6},
        {"crossing far away", m.Line(5, -5, 6, 5), {0.2, 0.9}, 0, 1e-6},
        {"crossing at a small angle", m.Line(0, -1, 10, 1), {0.3, 0.31}, 0, 1e-6},
        // The bottom of the circle touches the line.
        {"touching", m.Circle(2, 5, 2, 3, 6), {0.51, (1.5 * 3.14159265 - 3 - 0.04) / 3}, 0, 2e-3},
        {"side by side", m.Line(1, 1e-2, 9, 1e-2), {0.5, 0.52}, 0, 1.01e-2},
        {"round a centre", m.Circle(3, 4, 0), {0.4, 0.5}, 1, 0},
    };
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.name << " at " << s);
      const VekPCurve* const curves[2] = {base, c.other};
      // These are both input and output: the call below moves them in place, so the distance
      // before has to be measured first.
      VekCrvParam on[2] = {Ratio(base, c.starts[0]), Ratio(c.other, c.starts[1])};
      const double before = base->EvalPoint(on[0]).DistanceTo(c.other->EvalPoint(on[1]));
      ASSERT_EQ(
          VekSpecialPCrvPCrvInitReconv(m.newest, base, c.other, base->GetLimits(), c.other->GetLimits(), on[0], on[1]),
          c.result);
      const double after = curves[0]->EvalPoint(on[0]).DistanceTo(curves[1]->EvalPoint(on[1]));
      if (c.result == 0) {
        EXPECT_LE(after, c.apart * s);
      } else {
        // Exact equality is meant. After a refusal the parameters have to be the very ones that
        // were passed in.
        EXPECT_EQ(after, before);
      }
    }
  }
}

TEST(PlacesMovedTogether, Replay) {
  CheckReplay("VekSpecialPCrvPCrvInitReconvOp", [](bool other) {
    const Model m;
    VekPCurve *const a = m.Line(0, 0, 10, 0), *const b = m.Line(5, -5, other ? 7 : 6, 5);
    Reconvergence op(m.factory, m.newest, a, b, a->GetLimits(), b->GetLimits(), Ratio(a, 0.5), Ratio(b, 0.48));
    // Has to be set before the run.
    op.SetUseRestrictedProjectionDomain(1);
    op.Run();
  });
}

TEST(IntersectionCurveCheck, GapsAndShortCurves) {
  const TestModel m;
  // The gaps lie on both sides of the resolution of 1e-3: half of it is accepted, one and a half
  // times is not.
  const GapEdge sound(m.factory, 1, 5e-4), wide(m.factory, 1, 1.5e-3);
  const Model plane;
  // The line is 5e-4 long, below the resolution. The two curves of the edge made from it coincide,
  // so its length is the only thing wrong with it.
  VekPCurve* const dot = plane.Line(0, 0, 5e-4, 0);
  VekEdgeCurve* const brief = VekGeoFactoryProtected::GetFactoryProtectedInterface(plane.factory)
                                  ->CreateMergedCurve(dot, plane.Line(0, 0, 5e-4, 0));
  for (const int isOn : {0, 1}) {
    // The switch holds for the whole process. While it is off, even the bad curves pass; while it
    // is on, they throw.
    SetCheckGeometry(isOn);
    EXPECT_NO_THROW(VekCheckIntCurve(sound.edge, m.newest));
    for (const VekEdgeCurve* const edge : {wide.edge, brief}) {
      if (isOn) {
        EXPECT_THROW(VekCheckIntCurve(edge, m.newest), VekGeoOpeInternError::ThrowSmartPtr);
      } else {
        EXPECT_NO_THROW(VekCheckIntCurve(edge, m.newest));
      }
    }
  }
  // Switched off again for the tests that follow. The checks above do not end the test when they
  // fail, so this line is still reached.
  SetCheckGeometry(0);
}

TEST(IntersectionCurveCheck, ListsOfCurves) {
  const Model m;
  // Both tilted planes contain the x axis, so the line of the cases can lie in them. They are
  // turned about it by 0.5 and 1.2 radians, some 29 and 69 degrees.
  VekPlane* const bent =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, std::sin(0.5), std::cos(0.5))));
  VekPlane* const steep =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, std::sin(1.2), std::cos(1.2))));
  // An arc beside the line from (0, 0, 0) to (10, 0, 0), the other way round.
  const auto arc = [&](VekPlane* plane) {
    VekSurParam ends[3];
    for (int i = 0; i < 2; ++i) plane->InvertPoint(VekMathPoint(i == 0 ? 10 : 0, 0, 0), ends[2 * i]);
    // The middle point is the middle of the chord, moved square to it by a tenth of its length.
    // From (10, 0) to (0, 0) in plane parameters this gives (5, 1).
    const VekMathPoint2D aside(
        0.5 * (ends[0].GetParamU() + ends[2].GetParamU()) + 0.1 * (ends[2].GetParamV() - ends[0].GetParamV()),
        0.5 * (ends[0].GetParamV() + ends[2].GetParamV()) - 0.1 * (ends[2].GetParamU() - ends[0].GetParamU()));
    ends[1] = plane->CreateParam(aside.GetX(), aside.GetY());
    return m.factory->CreatePCircle(ends[0], ends[1], ends[2], plane);
  };
  VekPCurve* const far = m.Line(0, 50, 10, 50);
  const struct {
    const char* name;
    VekPCurve* second;
    bool isSound;
  } cases[] = {{"apart", far, true},
               {"the same", m.Line(0, 0, 10, 0), false},
               {"the same, turned", m.Line(10, 0, 0, 0), false},
               {"smooth joint", arc(bent), false},
               {"sharp joint", arc(steep), true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekPCurve *first[2] = {m.Line(0, 0, 10, 0), far}, *second[2] = {far, c.second};
    if (c.isSound) {
      EXPECT_NO_THROW(VekCheckListPCurves(m.newest, first, second, 2));
    } else {
      EXPECT_THROW(VekCheckListPCurves(m.newest, first, second, 2), VekGeoOpeInternError::ThrowSmartPtr);
    }
    // With a count of 1 the second entries are not part of the check, so even the bad pairs have
    // to pass.
    EXPECT_NO_THROW(VekCheckListPCurves(m.newest, first, second, 1));
  }
}

TEST(KnownStretches, GetACurveOnTheSurface) {
  const Model m;
  const double gap = 0.05;
  VekPlane* const beside = m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, gap), VekMathVector(0, 0, 1)));
  // The plane ends at u = 8, while the line on it and the edge go on to 10. This must be set
  // before the line is made.
  beside->SetLimits(VekSurLimits(-50, -50, 8, 50, beside->GetParamReference()));
  VekPCurve *const line = m.Line(0, 0, 10, 0), *const above = m.factory->CreatePLine(
                                                   beside->CreateParam(0, 0), beside->CreateParam(10, 0), beside);
  VekMathSetOfPointsND pairs(2);
  for (const double t : {0., 10.}) {
    const double row[2] = {t, t};
    pairs.AddPoint(row);
  }
  // The range 0 to 10 is written out for the second curve instead of being asked from it, so that
  // the edge covers the part beyond the limit of its plane.
  VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(
      line, line->GetLimits(), above, VekCrvLimits(above->CreateParam(0), above->CreateParam(10)), pairs, gap);
  // This plane carries no curve of the edge and lies half a gap below the first line.
  VekPlane* const third = m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, -0.5 * gap), VekMathVector(0, 0, 1)));
  // The limit at 8 lies between the two values: the stretch to 7 fits on both surfaces, the one to
  // 9.5 only on the unlimited plane.
  for (const double end : {7., 9.5}) {
    SCOPED_TRACE(end);
    for (VekPlane* const surface : {third, beside}) {
      VekPointOnEdgeCurve* const ends[2] = {m.factory->CreatePointOnEdgeCurve(edge, edge->CreateParam(1), edge),
                                            m.factory->CreatePointOnEdgeCurve(edge, edge->CreateParam(end), edge)};
      const VekSurParam places[2] = {surface->CreateParam(1, 0), surface->CreateParam(end, 0)};
      // The place of each end is known and passed in one slot, with null in the other. These are
      // pointers to local variables, which have to last until the run is over.
      const VekSurParam *const start[2] = {nullptr, &places[0]}, *const last[2] = {&places[1], nullptr};
      const int objects = m.factory->GetNumberOfObjects();
      const std::unique_ptr<VekConfusionEdgeCurveSur> op(VekCreateConfusionEdgeCurveSur(
          m.factory, m.newest, edge, ends[0], ends[1], line, above, surface, surface->GetLimits(), start, last));
      op->Run();
      VekPointOnEdgeCurve* found[2];
      VekEdgeCurve* const curve = op->GetEdgeCurve(found[0], found[1]);
      // The only case without a curve is the stretch to 9.5 on the limited plane. It then leaves
      // no objects behind.
      ASSERT_EQ(curve != nullptr, surface == third || end < 8);
      if (!curve) {
        EXPECT_EQ(m.factory->GetNumberOfObjects(), objects);
        continue;
      }
      EXPECT_NE(curve->GetCurveOn(surface), nullptr);
      // The new ends lie on another surface, so they may be off by the gap, but not by more than
      // that plus the resolution.
      for (int i = 0; i < 2; ++i) EXPECT_LE(found[i]->GetMathPoint().DistanceTo(ends[i]->GetMathPoint()), gap + 1e-3);
    }
  }
}

TEST(BoundingBoxes, RecordAndLimits) {
  CheckReplay("VekBoundingBoxOp", [](bool other) {
    const TestModel m;
    // The flag moves only the lower end, from -1 to -9, so the checks at the upper end hold for
    // both variants.
    VekSurface* const cylinder = m.factory->CreateCylinder(VekMathAxis(), 3, other ? -9 : -1, 2, 0, 3);
    VekBoundingBoxOp op(m.factory, m.newest, cylinder);
    op.Run();
    VekMathBox box;
    op.GetBox(box);
    // The point lies on the top rim at a quarter turn, which the range of 0 to 3 radians includes.
    // The next one is 0.2 above the rim and has to be outside, so the box may not be too generous.
    EXPECT_TRUE(box.IsContaining(VekMathPoint(0, 3, 2), 1e-9));
    EXPECT_FALSE(box.IsContaining(VekMathPoint(0, 3, 2.2)));
  });
  const TestModel m;
  VekBoundingBoxOp op(m.factory, m.newest, m.factory->CreateCylinder(VekMathAxis(), 3, 0, 2, 0, 3));
  // Limits without any range take the place of those of the cylinder. The run still succeeds, and
  // the box is empty.
  op.SetLimits(VekSurLimits());
  op.Run();
  VekMathBox box;
  op.GetBox(box);
  EXPECT_TRUE(box.IsEmpty());
}

// Projections of curves on surfaces as callers without a configuration get them.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathIntervalND.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/projection/VekProjectionCrvSurCx2.h"

namespace {

// Geometry shared by the tests below, with Project as their short way to an operator created
// without a configuration. The members initialize in the order of declaration, so axis has to stay
// ahead of the cylinder built on it. The cylinder has radius 10 around the z axis, and the line
// passes it at y = 20, outside, while climbing from z = 0 to 5.
struct Model : TestModel {
  const VekMathAxis axis{VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)};
  VekSurface* const cylinder = factory->CreateCylinder(axis, 10, -50, 50, 0, 2 * std::acos(-1.0));
  VekSurface* const plane = factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  VekCurve* const line = factory->CreateLine(VekMathPoint(-30, 20, 0), VekMathPoint(30, 20, 5));

  // The operator comes back unrun, so a test can still set starts, boxes or a tolerance before it
  // calls Run. The caller owns it.
  std::unique_ptr<VekProjectionCrvSur> Project(VekCurve* curve, VekSurface* surface,
                                               const VekMathDirection* direction = nullptr) {
    return std::unique_ptr<VekProjectionCrvSur>(
        CreateProjection(factory, curve, nullptr, surface, nullptr, direction, VekSkillUnrun));
  }
};

// Turns an input error into its first two parameters, joined by a blank, or "nothing" if the call
// raises none. The parameters are copied before Flush gives up the error. The text is static so
// that the pointer outlives the call, but the next error overwrites it: compare one result before
// asking for another.
const char* GetRaised(const std::function<void()>& call) {
  try {
    call();
  } catch (VekGeoOpeInputError::ThrowSmartPtr& error) {
    static std::string text;
    text = std::string(error->GetParameter(1)) + " " + error->GetParameter(2);
    Flush(error);
    return text.c_str();
  }
  return "nothing";
}

}  // namespace

TEST(OlderProjections, OrderOfResults) {
  Model model;
  model.plane->SetLimits(VekSurLimits(0, 0, 100, 100, model.plane->GetParamReference()));
  // Over the border again and again: three stretches lie on the plane, the longest in the middle.
  VekMathSetOfPointsND points(3);
  // y is negative at x = 20 and x = 75, which cuts the spline into stretches starting at x = 10,
  // between 20 and 40, and between 75 and 90.
  for (const auto& [x, y] : {std::pair{10., 20.}, {20., -20.}, {40., 30.}, {60., 30.}, {75., -20.}, {90., 20.}}) {
    const double row[] = {x, y, 1};
    points.AddPoint(row);
  }
  VekCurve* const curve = model.factory->CreateSpline(points);
  const auto op = model.Project(curve, model.plane);
  op->Run();
  ASSERT_EQ(op->GetNumberOfCurves(), 3);
  std::vector<double> starts;
  while (op->NextCurve()) {
    VekCrvLimits limits;
    op->GetLimitsOnCurve(limits);
    starts.push_back(curve->EvalPoint(limits.GetLow())[0]);
    int begin, end;
    op->GetStartingPointsIndex(begin, end);
    // The start is already in the list, hence the minus one: the indices run 0, 2, 4, two for each
    // curve.
    EXPECT_EQ(begin, 2 * (static_cast<int>(starts.size()) - 1));
  }
  EXPECT_GT(starts[0], 70);  // behind the middle, found last
  EXPECT_LT(starts[1], 15);
  EXPECT_GT(starts[2], 20);
}

TEST(OlderProjections, StartsAndBoxes) {
  Model model;
  const auto op = model.Project(model.line, model.cylinder);
  op->Run();
  EXPECT_EQ(op->GetNumberOfCurves(), 2);
  // Only the branch through a start is wanted: of the nearest feet, or of the farthest.
  const double low = model.line->GetLimits().GetLowParam(), high = model.line->GetLimits().GetHighParam();
  // Halfway, the line is at (0, 20, 2.5), so its nearest foot is (0, 10, 2.5) and its farthest (0,
  // -10, 2.5).
  for (const double side : {1., -1.}) {
    VekSurParam foot;
    model.cylinder->InvertPoint(VekMathPoint(0, 10 * side, 2.5), foot);
    op->SetStartPoint(foot, model.line->CreateParam(0.5 * (low + high)));
    // Setting a start discards the results of the previous run, so nothing stale can be read
    // before the next one.
    EXPECT_EQ(op->GetNumberOfCurves(), 0);
    op->Run();
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    ASSERT_TRUE(op->NextCurve());
    EXPECT_TRUE(op->IsComplete());
    // The distance is the largest along the branch. The ends of the line are hypot(30, 20) = 36.06
    // from the axis, which gives 26.06 to the near side and 46.06 to the far side.
    EXPECT_NEAR(op->GetDistance(), std::hypot(30, 20) - 10 * side, 1e-6);
  }
  CheckReplay("VekProjectionCrvSur", [&](bool isFirst) {
    // The two recordings differ in their optional inputs: the first has a start and no tolerance,
    // the second a tolerance and no start, with a line that begins on the axis of the cylinder.
    const auto recorded = model.Project(
        isFirst ? model.line : model.factory->CreateLine(VekMathPoint(), VekMathPoint(1, 2, 3)), model.cylinder);
    VekSurParam foot;
    model.cylinder->InvertPoint(VekMathPoint(0, -10, 2.5), foot);
    if (isFirst) recorded->SetStartPoint(foot, model.line->CreateParam(0.5 * (low + high)));
    // SetTolerance is reached through the derived class. The cast is unchecked, so it relies on
    // Project creating exactly this kind of operator.
    if (!isFirst) static_cast<VekProjectionCrvSurCx2&>(*recorded).SetTolerance(0.01);
    recorded->Run();
  });
  op->RemoveStartPoint();
  op->Run();
  EXPECT_EQ(op->GetNumberOfCurves(), 2);

  // A start may miss its branch a little, beside a place where it turns back and at the end of the curve.
  const VekMathDirection up(0, 0, 1);
  VekSurface* const sphere = model.factory->CreateSphere(model.axis, 10);
  VekCurve* const above = model.factory->CreateLine(VekMathPoint(-20, 3, 30), VekMathPoint(5, 3, 30));
  const auto cast = model.Project(above, sphere, &up);
  // At y = 3 the sphere leaves a circle with x² + z² = 100 - 9 = 91. The image therefore turns
  // back at x = -√91 = -9.54, z = 0, and the line ends at x = 5 over z = √(91 - 25) = √66. The
  // first two starts lie just inside and just outside the turn, the third just past the end of the
  // line.
  for (const auto& [x, z, beyond] :
       {std::tuple{-std::sqrt(91.), 0., 1e-7}, {-std::sqrt(91.), 0., -1e-7}, {5., std::sqrt(66.), 1e-5}}) {
    VekSurParam foot;
    sphere->InvertPoint(VekMathPoint(x, 3, z), foot);
    // The line starts at x = -20 and runs along x, so x + 20 is the length from its low limit,
    // used here as the parameter.
    cast->SetStartPoint(foot, above->CreateParam(above->GetLimits().GetLowParam() + x + 20 + beyond));
    cast->Run();
    EXPECT_GT(cast->GetNumberOfCurves(), 0) << x << " " << beyond;
  }

  // Boxes that the direction does not lead to each other spare the search.
  const auto along = model.Project(model.line, model.plane, &up);
  VekMathBox ofSurface, ofCurve;
  const VekMathBox beside(VekMathPoint(100, 100, 0), VekMathPoint(110, 110, 5));
  model.plane->GetBoundingBox(VekSurLimits(-40, -40, 40, 40, model.plane->GetParamReference()), ofSurface);
  model.line->GetBoundingBox(model.line->GetLimits(), ofCurve);
  // The line lies over the plane in both passes, and only the box given for it changes. Seen along
  // z, x from 100 to 110 misses the surface's box, which ends at 40, so the first pass finds
  // nothing. The real box brings the curve back.
  for (const bool isBeside : {true, false}) {
    along->SetBoxes(ofSurface, isBeside ? beside : ofCurve);
    along->Run();
    EXPECT_EQ(along->GetNumberOfCurves(), isBeside ? 0 : 1);
  }
}

// A start leads over all patches of the surface to its border. With a tolerance, the rest of the curve is searched,
// too.
TEST(OlderProjections, BranchOfAStart) {
  Model model;
  // Six poles along u with degree 2 make four patches, joined at the inner knots 25, 50 and 75.
  // Both poles of a row share x and z, so the surface is straight along y, and the foot of a point
  // keeps its y.
  VekMathGridOfPoints poles(6, 2);
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(20 * i, 100 * j, i % 2 ? 2 : 0);
  VekSurface* const waves =
      model.factory->CreateNurbsSurface(MakeKnots(2, {0, 25, 50, 75, 100}), MakeKnots(1, {0, 100}), 0, poles, nullptr);
  VekMathSetOfPointsND points(3);  // it leaves the surface where y is negative, and comes back
  for (const auto& [x, y] : {std::pair{10., 40.}, {70., 40.}, {75., -30.}, {45., -30.}, {50., 40.}}) {
    const double row[] = {x, y, 1};
    points.AddPoint(row);
  }
  VekCurve* const curve = model.factory->CreateSpline(points);
  const auto eval = [&](double share) {
    VekCrvParam at;
    at.SetParam(share, curve->GetLimits());
    return curve->EvalPoint(at);
  };
  constexpr int kSamples = 20000;
  // As feet keep their y, the curve leaves the surface where its y drops below 0. Counting samples
  // from both ends finds the first and the last one outside, to 1/20000 of the parameter range;
  // the 2e-4 allowed below is four such steps. Both loops stop because the spline passes through y
  // = -30.
  int first = 0, last = kSamples;  // where it leaves and comes back
  while (eval(first / double{kSamples})[1] >= 0) ++first;
  while (eval(last / double{kSamples})[1] >= 0) --last;
  VekSurParam foot;
  const VekCrvLimits limits = curve->GetLimits();
  VekProjectionCrvSurCx2 op(model.factory, nullptr, waves, waves->GetLimits(), curve, limits, nullptr);
  op.Run();
  // A run without a start supplies the start for the later ones: the foot of the result that
  // begins at the low limit of the curve.
  while (op.NextCurve()) {
    VekSurParam end;
    VekCrvParam low, high;
    op.GetLimitsOnCurve(low, high);
    if (low == limits.GetLow()) op.GetLimitsOnSurface(foot, end);
  }
  // The pass without a tolerance has to come first, since the tolerance stays set on the operator.
  // It covers only the stretch from the start to the border, first / 20000; the second adds the
  // stretch after the return, kSamples - last.
  for (const bool searchesRest : {false, true}) {
    if (searchesRest) op.SetTolerance(model.factory->GetResolution());
    op.SetStartPoint(foot, limits.GetLow());
    double covered = 0;
    VekCrvLimits part;
    for (op.Run(); op.NextCurve();) op.GetLimitsOnCurve(part), covered += part.GetHighParam() - part.GetLowParam();
    EXPECT_NEAR(covered / (limits.GetHighParam() - limits.GetLowParam()),
                (first + (searchesRest ? kSamples - last : 0)) / double{kSamples}, 2e-4);
  }
}

// A line leaves a square: which border it crosses, or runs along at a corner.
TEST(OlderProjections, ExitBorders) {
  Model model;
  const double size = 100;
  model.plane->SetLimits(VekSurLimits(0, 0, size, size, model.plane->GetParamReference()));
  // Takes plane parameters, so the numbers in the table are u and v rather than coordinates in
  // space.
  const auto place = [&](double u, double v) { return model.plane->EvalPoint(model.plane->CreateParam(u, v)); };
  // In sides, the first number is for u and the second for v: 1 is the low border, 2 the high one,
  // 0 neither. Towards (150, 60) the line crosses u = 100 halfway, at v = 55, which gives {2, 0}
  // and the border from (100, 0) to (100, 100). Without a crossing, start and end are opposite
  // corners of the whole square.
  const struct {
    double to[2];
    int sides[2];
    double start[2], end[2];
  } cases[] = {{{150, 60}, {2, 0}, {100, 0}, {100, 100}},
               {{-50, 60}, {1, 0}, {0, 0}, {0, 100}},
               {{60, 150}, {0, 2}, {0, 100}, {100, 100}},
               {{60, 60}, {0, 0}, {0, 0}, {100, 100}}};  // it ends inside
  for (const auto& c : cases) {
    VekCurve* const line = model.factory->CreateLine(place(50, 50), place(c.to[0], c.to[1]));
    VekProjectionCrvSurCx2 op(model.factory, nullptr, model.plane, model.plane->GetLimits(), line, line->GetLimits(),
                              nullptr);
    op.Run();
    VekSurParam start, end;
    int sideU, sideV;
    op.GetExitBorder(start, end, sideU, sideV);
    EXPECT_TRUE(sideU == c.sides[0] && sideV == c.sides[1]) << c.to[0] << " " << c.to[1];
    // Compared exactly, as the corners should be the limits themselves and not values computed
    // from the crossing.
    EXPECT_TRUE(start.GetParamU() == c.start[0] && start.GetParamV() == c.start[1] && end.GetParamU() == c.end[0] &&
                end.GetParamV() == c.end[1])
        << c.to[0] << " " << c.to[1];
  }
  VekMathIntervalND domain(2);
  for (const int k : {0, 1}) domain.SetMin(k, 0), domain.SetMax(k, size);
  // Both lines start in the corner u = 0, v = 100, where two borders meet, and their direction
  // decides between them. Towards (50, 90) the line moves mainly along u, so it belongs to the
  // border v = 100: kind 2, high side of v. Towards (10, 50) it moves mainly along v and belongs
  // to u = 0: kind 1, low side of u.
  for (const bool isAlongU : {false, true}) {
    VekCurve* const line = model.factory->CreateLine(place(0, size), isAlongU ? place(50, 90) : place(10, 50));
    VekProjectionCrvSurCx2 op(model.factory, nullptr, model.plane, model.plane->GetLimits(), line, line->GetLimits(),
                              nullptr);
    // The third value is the parameter on the line, here its low limit, where it starts in the
    // corner.
    const double corner[3] = {0, size, line->GetLimits().GetLowParam()};
    int kind, sideU, sideV;
    op.FindIsoParameter(corner, line, model.plane, domain, kind, sideU, sideV);
    EXPECT_EQ(kind, isAlongU ? 2 : 1);
    EXPECT_EQ(sideU, isAlongU ? 0 : 1);
    EXPECT_EQ(sideV, isAlongU ? 2 : 0);
  }
}

// An upright circle gives lines between the places where its image turns back, which together cover it twice. The
// normal of the plane as a direction changes nothing.
TEST(OlderProjections, UprightCircles) {
  Model model;
  // The normal is horizontal, so the circle stands upright and its image is a segment as long as
  // the diameter, 10. Covered there and back, that makes 20.
  VekCurve* const circle =
      model.factory->CreateCircle(5, VekMathPlane(VekMathPoint(1, 2, 9), VekMathVector(0.6, 0.8, 0)));
  const VekMathDirection down(0, 0, -1);
  for (const VekMathDirection* const direction : {static_cast<const VekMathDirection*>(nullptr), &down}) {
    const auto op = model.Project(circle, model.plane, direction);
    op->Run();
    EXPECT_GE(op->GetNumberOfCurves(), 2);
    double length = 0;
    while (op->NextCurve()) {
      const VekPCurve* const image = op->GetPCurve();
      EXPECT_TRUE(image->IsATypeOf(VekPLine::kType));
      // The distance between the ends is the full length only if a piece does not turn back
      // within. A missed turn would leave the sum below 20, however many pieces there are.
      length += image->EvalPoint(image->GetStartLimit()).DistanceTo(image->EvalPoint(image->GetEndLimit()));
    }
    EXPECT_NEAR(length, 20, 1e-5);
  }
}

TEST(OlderProjections, ChosenByLevel) {
  Model model;
  const VekMathDirection up(0, 0, 1);
  // Each row names the operator expected without and with a direction. The middle level switches
  // only the projection along the normal; the last one switches both.
  const struct {
    short level;
    const char *normal, *directed;
  } cases[] = {{0, "VekProjectionCrvSur", "VekProjectionCrvSur"},
               {VekOzmVersionLevel_NewProjectionCrvSur, "VekProjectionCrvSurGen", "VekProjectionCrvSur"},
               {VekOzmVersionLevel_NewDirectionnalProjection, "VekProjectionCrvSurGen", "VekProjectionCrvSurGen"}};
  for (const auto& c : cases) {
    // The level has to be set before the operator is created, because creation picks the class by
    // it.
    VekSetOzmLevel(model.newest, c.level);
    for (const VekMathDirection* direction : {static_cast<const VekMathDirection*>(nullptr), &up}) {
      const std::unique_ptr<VekProjectionCrvSur> op(VekCreateProjection(
          model.factory, model.newest, model.line, nullptr, model.plane, nullptr, direction, VekSkillUnrun));
      EXPECT_STREQ(op->GetOperatorId()->ConvertToChar(), direction ? c.directed : c.normal) << c.level;
    }
  }
}

// Both cursors lead to one current result, and getters tell what is missing.
TEST(OlderProjections, CurrentResult) {
  Model model;
  // The line is parallel to the plane's normal, so its image shrinks to the single point (1, 2,
  // 0), and the result is a point without a curve.
  VekCurve* const upright = model.factory->CreateLine(VekMathPoint(1, 2, 3), VekMathPoint(1, 2, 9));
  const auto op = model.Project(upright, model.plane);
  op->Run();
  // Before the first NextPoint there is no current result, so the getters raise an error that
  // names what is missing.
  EXPECT_STREQ(GetRaised([&] { op->GetDistance(); }), "NextSetOfPoints GetDistance");
  EXPECT_STREQ(GetRaised([&] { op->GetPCurve(); }), "Curve GetCurve");
  EXPECT_STREQ(GetRaised([&] { op->GetCartesianPoint(); }), "CartesianPoint GetCartesianPoint");
  EXPECT_STREQ(GetRaised([&] { op->SetSurface(nullptr); }), "ProjectionCrvSur SetSurface");
  ASSERT_TRUE(op->NextPoint());
  EXPECT_LT(op->GetCartesianPoint()->GetMathPoint().DistanceTo(VekMathPoint(1, 2, 0)), 1e-6);
  // With a point as the current result, asking for a curve is no error and gives null. The
  // distance is that of the far end, at z = 9.
  EXPECT_EQ(op->GetPCurve(), nullptr);
  EXPECT_NEAR(op->GetDistance(), 9, 1e-6);
  // Running past the last point also drops the current result, so GetDistance raises again until
  // another NextPoint starts over.
  EXPECT_FALSE(op->NextPoint());
  EXPECT_STREQ(GetRaised([&] { op->GetDistance(); }), "NextSetOfPoints GetDistance");
  EXPECT_TRUE(op->NextPoint());  // from the beginning
}

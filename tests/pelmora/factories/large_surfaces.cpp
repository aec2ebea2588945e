// Operators on a surface of many patches look closely at those near their answers only.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekIPGMConnectTool.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/distance/VekDistanceCrvSur.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/distance/VekDistanceSurSur.h"
#include "pelmora/distance/VekProjectionPtSur.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/projection/VekProjectionCrvSur.h"

namespace {

// One counter serves all Counted surfaces, so a test sets it to zero right before the call it
// measures. It is a plain long, which counts correctly only while surfaces are evaluated on one
// thread.
long evaluations = 0;

// Puts a counter in front of the virtual evaluation methods of a surface class and leaves the
// geometry as it is. The inherited constructors let VekMakeGeometry build it from the same
// arguments as the plain class. The calls qualified with Surface:: bypass virtual dispatch;
// without that, each override would call itself forever.
template <class Surface>
struct Counted : Surface {
  using Surface::Surface;
  void EvalJet(int i, int j, double u, double v, int order, double* jet) const override {
    ++evaluations;
    Surface::EvalJet(i, j, u, v, order, jet);
  }
  // Both EvalJet overloads are overridden, as declaring just one would hide the other from callers
  // that use the Counted type. A call on a pair of intervals counts as one, however large the box.
  void EvalJet(int i, int j, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override {
    ++evaluations;
    Surface::EvalJet(i, j, u, v, order, jet);
  }
  // Adds one per call, whatever the number of directions n.
  void ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                      VekMathInterval* extents) const override {
    ++evaluations;
    Surface::ComputeExtents(area, n, directions, extents);
  }
};

// Per direction, so a sheet has 60 * 60 = 3600 patches. Looking at each patch just once would
// already exceed the bounds in the cases below, apart from the 8000 of the fillet.
constexpr int kPatches = 60;

// Patches of 10 by 10 in flat waves, around the origin.
VekSurface* MakeSheet(VekGeoFactory* factory, double waves = 1) {
  std::vector<double> knots;
  for (int k = 0; k <= kPatches; ++k) knots.push_back(10 * k);
  VekNurbsBiparData data;
  // A cubic with 60 spans and simple inner knots needs 60 + 3 = 63 control points per direction,
  // hence the loops up to kPatches + 3.
  data.u = data.v = MakeKnots(3, knots);
  // Centres the net: index 0 lies at -310, 31 at 0 and 62 at 310. As knots and control points are
  // both 10 apart, x = u - 300 holds away from the borders.
  const auto place = [](int i) { return 10 * (i - 0.5 * (kPatches + 2)); };
  for (int i = 0; i < kPatches + 3; ++i)
    for (int j = 0; j < kPatches + 3; ++j) {
      // Control heights stay within 2 of zero, and a B-spline surface stays within the hull of its
      // control points. Objects from z = 7 upwards are therefore clear of the sheet. Larger waves
      // shorten the ripples without raising them.
      const double height = 2 * std::sin(0.7 * waves * i) * std::cos(0.8 * waves * j);
      data.points.insert(data.points.end(), {place(i), place(j), height});
    }
  return VekMakeGeometry<Counted<VekNurbsSurface>>(factory, std::move(data));
}

}  // namespace

TEST(LargeSurfaces, CostWhatTheirAnswersCost) {
  const TestModel m;
  VekGeoFactory* const f = m.factory;
  // Filled in by the loop at the end. The lambdas capture by reference, so each run sees the sheet
  // that is current then.
  VekSurface* sheet = nullptr;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VekMathPoint above(3, 2, 9);
  const VekPoint* const point = f->CreateCartesianPoint(above);
  VekLine* const line = f->CreateLine(VekMathPoint(1, 2, -9), VekMathPoint(4, 3, 12));
  VekCurve* const arc = f->CreateCircle(12, VekMathPlane(VekMathPoint(0, 0, 9), x, y), 0, 1);
  // Reaches from z = -22 to 28 and meets the height of the sheet near x = 1 - 24.8 and x = 1 +
  // 24.8, which makes the two answers.
  VekCurve* const hoop = f->CreateCircle(25, VekMathPlane(VekMathPoint(1, 2, 3), x, z));
  VekPlane* const plane = f->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0.2, 1, 0), z));
  // The limits reach past the sheet on all sides, so the cut runs from border to border as one
  // curve.
  plane->SetLimits(VekSurLimits(-900, -50, 900, 50, plane->GetParamReference()));
  VekCylinder* const boss = f->CreateCylinder(VekMathAxis(VekMathPoint(), x, y, z), 6, -10, 15, 0, Vek2PI);
  VekSphere* const ball = f->CreateSphere(VekMathAxis(VekMathPoint(3, 2, 12), x, y, z), 5);
  const struct {
    const char* name;
    // What run() must return: a number of results, or for the distance cases 1 if the distance is
    // positive.
    int answers;
    long most;  // evaluations
    std::function<int()> run;
  } cases[] = {
      {"the nearest place", 1, 200,
       [&] {
         const std::unique_ptr<VekDistanceMinPtSur> op(
             VekCreateDistanceMin(f, m.newest, above, sheet, 0, VekSkillRunNow));
         return op->GetMinDistance() > 0 ? 1 : 0;
       }},
      {"the distance of a curve", 1, 500,
       [&] {
         const std::unique_ptr<VekDistanceCrvSur> op(
             VekCreateDistance(f, m.newest, arc, sheet, VekAbsoluteMinDist, VekSkillRunNow));
         return op->GetMinDistance() > 0 ? 1 : 0;
       }},
      {"the distance of a ball", 1, 300,
       [&] {
         const std::unique_ptr<VekDistanceSurSur> op(
             VekCreateDistance(f, m.newest, ball, sheet, VekAbsoluteMinDist, VekSkillRunNow));
         return op->GetAbsoluteMinDistance() > 0 ? 1 : 0;
       }},
      {"a foot", 1, 800,
       [&] {
         // VekCreateProjection is overloaded, and the cast gives the null argument the type of a
         // direction pointer.
         const std::unique_ptr<VekProjectionPtSur> op(
             VekCreateProjection(f, m.newest, point, sheet, static_cast<VekMathDirection*>(nullptr), VekSkillRunNow));
         return op->GetNumberOfPoints();
       }},
      {"a projected curve", 1, 800,
       [&] {
         const std::unique_ptr<VekProjectionCrvSur> op(
             VekCreateProjection(f, m.newest, arc, nullptr, sheet, nullptr, nullptr, VekSkillRunNow));
         return op->GetNumberOfCurves();
       }},
      {"a line goes through", 1, 180,
       [&] {
         const std::unique_ptr<VekIntersectionCrvSur> op(
             VekCreateIntersection(f, m.newest, line, sheet, VekSkillRunNow));
         return op->GetNumberOfPoints();
       }},
      {"a circle goes through", 2, 300,
       [&] {
         const std::unique_ptr<VekIntersectionCrvSur> op(
             VekCreateIntersection(f, m.newest, hoop, sheet, VekSkillRunNow));
         return op->GetNumberOfPoints();
       }},
      {"a plane cuts across", 1, 1200,  // a third of them by the march
       [&] {
         const std::unique_ptr<VekIntersectionSurSur> op(
             VekCreateIntersection(f, m.newest, plane, sheet, VekSkillRunNow));
         return op->GetNumberOfCurves();
       }},
      {"a fillet round a boss", 1, 8000,
       [&] {
         VekConstantFilletTool tool(m.newest, 2);
         auto* const itf = static_cast<VekIPGMConnectTool*>(
             VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
         int pieces = 0;
         {
           // The inner block destroys the operator while the interface it was given is still held.
           // The count is declared outside to outlive it.
           const std::unique_ptr<VekConnect> op(CreateConnect(f, m.newest, sheet, 1, boss, 1, itf, VekSkillRunNow, 1));
           for (op->Beginning(); op->Next();) ++pieces;
         }
         // Gives back the reference taken by QueryInterface, before the tool on the stack goes out
         // of scope.
         itf->Release();
         return pieces;
       }},
  };
  // On the whole surface, and on a part with borders inside patches, as trimmed faces have it.
  for (const bool isPart : {false, true})
    for (const auto& one : cases) {
      // A new sheet for each case, so that the first call cannot profit from anything an earlier
      // case left on the surface.
      sheet = MakeSheet(f);
      // The part runs from 13 to 576 in u and from 17 to 572 in v, so no border falls on a knot,
      // these being multiples of 10. The middle, where the other objects stand, remains inside.
      if (isPart)
        sheet->SetLimits(VekSurLimits(13, 17, 10 * kPatches - 24, 10 * kPatches - 28, sheet->GetParamReference()));
      // Both calls use the same sheet and must keep the same bound, so preparation done on first
      // use counts against the first.
      for (const char* const call : {"first", "later"}) {
        evaluations = 0;
        EXPECT_EQ(one.run(), one.answers) << one.name;
        EXPECT_LE(evaluations, one.most) << one.name << ", " << call << " call" << (isPart ? " on a part" : "");
      }
    }
}

// A sea between waves has many shores. Each is compared with those near it only.
TEST(LargeSurfaces, ManyCurvesCostAsMuchEachAsFew) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The sea is a thin strip on top of a huge cylinder lying along x. Its half width is 3e5 * 1e-3
  // = 300, about that of the sheet. The top is at z = 0.3 and sinks by 3e5 * 1e-3 * 1e-3 / 2 =
  // 0.15 towards the edges, so it stays between crests and troughs.
  constexpr double kEarth = 3e5, kSea = 1e-3;
  VekCylinder* const sea = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, 0.3 - kEarth), y, z, x), kEarth,
                                                     -400, 400, VekPIBY2 - kSea, VekPIBY2 + kSea);
  VekSurface* const sheet = MakeSheet(m.factory, 2);
  evaluations = 0;
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sea, sheet, VekSkillRunNow));
  // Makes sure there are many curves before the cost is judged. The bound below is per curve, so
  // the total may grow in proportion to their number but not with its square.
  EXPECT_GT(op->GetNumberOfCurves(), 400);
  EXPECT_LT(evaluations, 600 * op->GetNumberOfCurves());
}

// A wall that is 20,000 times as high as it is wide, and a line as long.
TEST(LargeSurfaces, EndlessOnesCostLittleMore) {
  const TestModel m;
  VekGeoFactory* const f = m.factory;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i < 12; ++i) {
    // The 10. keeps the first value a double; an int computed from i would be a narrowing
    // conversion, which braces do not allow.
    const double at[3] = {10. * i - 50, 20 * std::sin(i), 0};
    points.AddPoint(at);
  }
  VekCurve* const wave = f->CreateSpline(points);
  VekCurve* const line = f->CreateLine(VekMathPoint(1, 2, 3), VekMathPoint(40, 13, -22));
  long costs[2];
  int images[2];
  for (const int i : {0, 1}) {
    // Line and wall grow together, from 200 to 1.8 million in parameter length, which is 9000
    // times as much.
    const double far = i == 0 ? 1e2 : 9e5;
    VekSurface* const wall = VekMakeGeometry<Counted<VekTabulatedCylinder>>(f, wave, wave->GetLimits(),
                                                                            VekMathDirection(0, 0.3, 1), -far, far);
    const VekCrvLimits onLine(-far, far, line->GetParamReference());
    // Reset after the wall is made, so only the projection is counted.
    evaluations = 0;
    const std::unique_ptr<VekProjectionCrvSur> op(
        VekCreateProjection(f, m.newest, line, &onLine, wall, nullptr, nullptr, VekSkillRunNow));
    costs[i] = evaluations, images[i] = op->GetNumberOfCurves();
  }
  // The short line and wall are parts of the long ones, so the long run may not save work by
  // losing images.
  EXPECT_GE(images[1], images[0]);
  // Allows 20 times the cost for 9000 times the length. The strict comparison also fails if
  // nothing was counted in either run.
  EXPECT_LT(costs[1], 20 * costs[0]);
}

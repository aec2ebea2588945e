// Parallels of curves on surfaces, at straight distances.
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <random>

#include "AlignedModels.h"
#include "BlendModel.h"
#include "GrowsWithin.h"
#include "ImportedShapes.h"
#include "MakeKnots.h"
#include "PlaceFunction.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekCircle.h"
#include "VekCompositeLaw.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekEllipse.h"
#include "VekError.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPoint.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineLaw.h"
#include "VekTorus.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekDistanceTool.h"
#include "pelmora/blend/VekEnhancedDistanceTool.h"
#include "pelmora/blend/VekGeodesicAutoParallelComputer.h"
#include "pelmora/blend/VekParallelComputer.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/blend/VekParallelUtilities.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"
#include "pelmora/projection/VekProjectionCrvSur.h"

namespace {

// The operator comes back unrun, so that callers can still set a pointing point, ask for a start
// or change the configuration before they call Run. A TestModel is all it needs, which lets the
// test on aligned parts, whose models are no Model, use it too. The tool is passed by reference
// and stays with the caller.
std::unique_ptr<VekConnect> CreateParallel(const TestModel& model, VekCurve* guide, VekSurface* surface,
                                           VekParallelConnectTool& tool, int orientation = 1,
                                           int surfaceOrientation = 1) {
  // Asking with VekOzmItfKeep takes a reference on the tool's interface, and the Release below
  // gives it back. That has to wait until CreateConnect has received the interface.
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  std::unique_ptr<VekConnect> blend(
      CreateConnect(model.factory, model.newest, guide, orientation, surface, surfaceOrientation, itf, VekSkillUnrun));
  itf->Release();
  return blend;
}

// Tools live in the model and not in the tests, because an operator is often made from a temporary
// expression such as model.Create(guide, surface, model.Tool(1, 3)) and run later. As a member of
// the derived struct the list is destroyed before the base with its factory, and operators
// declared after the model go before both.
struct Model : BlendModel {
  using BlendModel::BlendModel;
  // Side 1 lies to the left of the guide, seen with the normal of the surface pointing to the
  // viewer, -1 to the right, and 0 asks for both. The mapping leads from the guide's parameter to
  // that of the law. The reference stays valid when more tools are added, since the list holds
  // pointers and the tools themselves don't move.
  VekParallelConnectTool& Tool(int side, VekLaw* distance, VekLaw* mapping = nullptr) {
    tools_.push_back(std::make_unique<VekParallelConnectTool>(newest, side, distance, mapping, 1, 0));
    return *tools_.back();
  }
  // A constant law needs no mapping: it is drawn from 0 to 1, but has the same value wherever on
  // the guide it is asked.
  VekParallelConnectTool& Tool(int side, double distance) {
    return Tool(side, factory->CreateConstantLaw(0, 1, distance));
  }
  // This name hides the Create of BlendModel, which takes two supports, so in these tests
  // model.Create means a parallel. Side and distance come from the tool; both orientations are 1
  // unless a caller turns the guide or the surface round.
  std::unique_ptr<VekConnect> Create(VekCurve* guide, VekSurface* surface, VekParallelConnectTool& tool,
                                     int orientation = 1, int surfaceOrientation = 1) {
    return CreateParallel(*this, guide, surface, tool, orientation, surfaceOrientation);
  }
  // A circle in the plane z = const, counterclockwise seen from above, with its limits as angles.
  // On a plane whose normal is +z its left is therefore the inside: with the radius 20 and the
  // distance 5, side 1 gives the radius 15 and side -1 gives 25.
  VekCircle* Circle(double radius, const VekMathPoint& centre = {}, double from = 0, double to = Vek2PI) {
    return factory->CreateCircle(radius, VekMathPlane(centre, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), from,
                                 to);
  }
  // A corner with the radius 5 round the origin, or some of its four stretches: a line, two halves of the arc, a line.
  VekCurve* RoundedCorner(int first = 0, int last = 4) {
    // Each half of the quarter arc spans 45 degrees. Its middle control point lies where the end
    // tangents meet, t = 5 tan(22.5°) = 2.07 from the end of the line, both halves join at (-c,
    // -c) with c = 3.54, and each is 3.93 long.
    const double t = 5 * std::tan(VekPI / 8), c = 5 * std::sqrt(0.5), half = 5 * VekPI / 4;
    const VekMathPoint poles[] = {{-5, 30, 0}, {-5, 15, 0}, {-5, 0, 0},  {-5, -t, 0}, {-c, -c, 0},
                                  {-t, -5, 0}, {0, -5, 0},  {15, -5, 0}, {30, -5, 0}};
    // Knots are lengths along the corner: the lines take 30 each and the halves of the arc 3.93,
    // so the whole ends at 67.85. Stretch k runs from knot k to knot k + 1 and owns the poles 2k
    // to 2k + 2.
    const double knots[] = {0, 30, 30 + half, 30 + 2 * half, 60 + 2 * half};
    VekMathSetOfPoints own(2 * (last - first) + 1);
    std::vector<double> weights;
    // Neighbouring stretches share a pole, so n of them need 2n + 1. Here k counts in the full
    // list, and 3 and 5 are the middles of the two halves of the arc whichever part is drawn.
    // Their weight cos(22.5°) = 0.924 makes the pieces of degree 2 true circles.
    for (int k = 2 * first; k <= 2 * last; ++k) {
      own[k - 2 * first] = poles[k];
      weights.push_back(k == 3 || k == 5 ? std::cos(VekPI / 8) : 1);
    }
    // A double inner knot at degree 2 makes the curve pass through the shared pole. For one
    // stretch there is none. The parameter first must be smaller than last, or the count below
    // zero becomes a huge size.
    const std::vector<int> inner(size_t(last - first - 1), 2);
    return factory->CreateNurbsCurve(MakeKnots(2, {knots + first, knots + last + 1}, inner), 1, own, weights.data());
  }

 private:
  std::vector<std::unique_ptr<VekParallelConnectTool>> tools_;  // blends borrow theirs
};

// Adds up chords over equal steps of the parameter, so the answer is never above the true length.
// Round a whole circle 100 chords miss about 0.016 percent: with the radius 20 that is 0.02 of
// 125.66. Tolerances of the tests that use it have to leave room for this, and those that need
// more take VekMassProperties1D.
double MeasureLength(const VekCurve& curve) {
  constexpr int kParts = 100;
  double length = 0;
  VekCrvParam at;
  for (int k = 0; k < kParts; ++k) {
    at.SetParam(double(k) / kParts, curve.GetLimits());
    const VekMathPoint from = curve.EvalPoint(at);
    at.SetParam(double(k + 1) / kParts, curve.GetLimits());
    length += from.DistanceTo(curve.EvalPoint(at));
  }
  return length;
}

// Runs the parallel and answers the length of its pieces. Each place lies across the guide, at the distance and on the
// wanted side.
double ExpectParallel(VekConnect& blend, VekCurve* guide, const VekSurface* surface,
                      const VekParallelConnectTool& tool) {
  // Twice as many chords as in MeasureLength, which cuts the error to a quarter: round a circle
  // with the radius 25 the sum is 0.0065 short of 157.08, well within the 0.02 that the tests with
  // known lengths allow.
  constexpr int kPlaces = 200;
  const double resolution = surface->GetToleranceObject().Resolution();
  double length = 0;
  blend.Run();
  // Beginning stands before the first piece and Next steps to the following one, or answers false
  // behind the last. Results are walked this way in all these tests, and GetPiece means something
  // only after a successful Next.
  for (blend.Beginning(); blend.Next();) {
    const VekConnectPieceCx2& piece = *blend.GetPiece();
    // Guide 0 is the given curve and guide 1 the parallel on the surface. A parallel that has
    // shrunk to a point has no such curve and fails here; tests that expect points walk the pieces
    // themselves. The loop goes on to the next piece, so that one failure does not hide others.
    const auto* const contact = dynamic_cast<const VekPCurve*>(piece.GetGuide(1));
    if (!contact) {
      ADD_FAILURE() << "no contact";
      continue;
    }
    VekMathPoint last;
    for (int k = 0; k <= kPlaces; ++k) {
      VekCrvParam on, onGuide;
      on.SetParam(double(k) / kPlaces, contact->GetLimits());
      // Translates a parameter of the contact into the one of the guide that belongs to it. The
      // two curves need not run alike, so comparing places at equal ratios would be wrong wherever
      // the parallel is cut, bent or uneven.
      piece.Report(1, on, 0, onGuide);
      const VekMathPoint place = contact->EvalPoint(on);
      const VekMathVector arm = place - guide->EvalPoint(onGuide), along = guide->EvalFirstDeriv(onGuide);
      // The law is asked at the guide's own parameter, so a mapping given to the tool is part of
      // what is checked. A law may be negative: the length of the arm is then its absolute value,
      // and the sign decides the side below.
      const double distance = tool.GetRadiusFunction(1)->Eval(onGuide.GetParam());
      EXPECT_NEAR(arm.Norm(), std::fabs(distance), resolution) << k;
      // Division by the length of the derivative turns the product into how far the place lies
      // ahead of or behind the plane across the guide. It is a length, then, and can be compared
      // with the resolution however fast the guide's parameter runs.
      EXPECT_NEAR(arm * along / along.Norm(), 0, resolution) << k;
      VekSurParam uv;
      VekMathVector normal;
      contact->GetSurParam(on, uv);
      surface->EvalNormal(uv, normal);
      // The cross product of normal and direction points to the left of the guide. On the plane z
      // = 0, for a line along +x, it is +y, and an arm (0, 7, 0) gives a positive product for side
      // 1. A negative distance swaps the sides. With side 0 both are right, and an arm within the
      // resolution has no direction to judge.
      if (tool.GetSide() != 0 && std::fabs(distance) > resolution) {
        EXPECT_GT((normal ^ along) * arm * distance * tool.GetSide(), 0) << k;
      }
      // Chords are summed within a piece only, since the last place is declared anew for each one.
      // Gaps between pieces add nothing, so a missing stretch shows as missing length.
      if (k > 0) length += place.DistanceTo(last);
      last = place;
    }
  }
  return length;
}

}  // namespace

// Lengths are known in closed form here: a line keeps its length, a circle gains or loses with its
// radius. All cases go through the same checks on one side, on the other and on both at once.
TEST(Parallels, LieBesideLinesAndCirclesOfKnownShapes) {
  Model model;
  VekGeoFactory* const factory = model.factory;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const cylinder = factory->CreateCylinder(VekMathAxis(), 30, 0, 100, 0, 1.9 * VekPI);
  VekSurface* const sphere = factory->CreateSphere(VekMathAxis(), 40);
  VekCurve* const line = factory->CreateLine(VekMathPoint(-50, 3, 0), VekMathPoint(50, 3, 0));
  VekCurve* const generator = factory->CreateLine(VekMathPoint(0, 30, 5), VekMathPoint(0, 30, 95));
  // The distance is a straight one, through the ball. A chord of 10 on the radius 40 spans 2
  // asin(0.125) = 14.36 degrees, so the parallel of the equator lies 9.92 higher, on a circle with
  // the radius 38.75. Along 4.7 of its turn that makes 182.1.
  const double higher = 40 * std::sin(2 * std::asin(0.125));  // 10 away from the equator
  const struct {
    VekCurve* guide;
    VekSurface* surface;
    double distance, lengths[2];  // on the left and on the right
  } cases[] = {{line, plane, 7, {100, 100}},
               {line, plane, 0, {100, 100}},
               {model.Circle(20), plane, 5, {15 * Vek2PI, 25 * Vek2PI}},
               {model.Circle(20, {}, 1, 2), plane, 5, {15, 25}},
               {generator, cylinder, 12, {90, 90}},
               {generator, cylinder, 0, {90, 90}},
               {model.Circle(40, {}, 0.3, 5), sphere, 10, {4.7 * std::sqrt(1600 - higher * higher), 0}}};
  for (const auto& c : cases) {
    // The rank of a case is its place in the array, which works because the loop takes a reference
    // and no copy.
    const size_t rank = size_t(&c - cases);
    double whole = 0;
    for (const int side : {1, -1}) {
      // Where both sides are equally long a case may leave the right one zero, as the sphere does:
      // the index is then 0 for both sides.
      const double length = c.lengths[side < 0 && c.lengths[1] > 0];
      // Turning both the side and the sign of the distance leads to the same place, so the length
      // must not change. With side 1 and distance 7 the parallel of the line lies at y = 10, and
      // with side -1 and distance -7 as well.
      for (const double sign : {1., -1.}) {
        VekParallelConnectTool& tool = model.Tool(int(side * sign), sign * c.distance);
        EXPECT_NEAR(ExpectParallel(*model.Create(c.guide, c.surface, tool), c.guide, c.surface, tool), length, 0.02)
            << rank << " on " << side;
      }
      whole += length;
    }
    // At the distance 0 the left and the right parallel are the guide itself, and the sum of two
    // lengths would not be the answer for side 0.
    if (c.distance == 0) continue;
    // Side 0 must give what both single sides gave together: for the whole circle 15 + 25 = 40
    // times the full turn. The tolerance is twice that of one side because two lengths are added.
    VekParallelConnectTool& both = model.Tool(0, c.distance);
    EXPECT_NEAR(ExpectParallel(*model.Create(c.guide, c.surface, both), c.guide, c.surface, both), whole, 0.04) << rank;
  }
}

// Between uneven knots the middle one is not half way.
TEST(Parallels, LieOnBothSidesOfARingOnAFaceOfUnevenPatches) {
  // The dish is z = (x² + y²) / 2000 exactly, written with degree 5 in 13 by 14 uneven inner
  // knots. Because the shape is known without error, a wrong parallel must come from the way in
  // which it is followed over the patches.
  Model model;
  constexpr double kBend = 2000;
  const std::vector<double> knots[2] = {
      {-60, -28.75, -13.125, -5.3125, -3.359, -1.406, -0.43, 0.547, 1.523, 2.5, 6.406, 10.3125, 18.125, 33.75, 65},
      {-62.5, -31.875, -16.5625, -8.906, -5.078, -3.164, -2.207, -1.25, -0.293, 0.664, 1.621, 2.578, 6.406, 14.0625,
       29.375, 60}};
  std::vector<double> means[2], squares[2];  // control values of x and its square
  for (const int k : {0, 1}) {
    // Control values of degree 5 depend on five consecutive knots each, so the ends are repeated
    // five times and not six, and inner knots three times. With n knots this gives 6 + 3 (n - 2)
    // windows of five: 45 in x and 48 in y, as many as the knot vectors made below ask for.
    std::vector<double> flat(5, knots[k].front());
    for (size_t i = 1; i + 1 < knots[k].size(); ++i) flat.insert(flat.end(), 3, knots[k][i]);
    flat.insert(flat.end(), 5, knots[k].back());
    for (size_t i = 0; i + 4 < flat.size(); ++i) {
      // For x the control value is the mean of its five knots, and for x² the mean of their ten
      // products in pairs. The running sum is multiplied before the knot is added to it, so each
      // pair counts once. At the border -60 all five are equal: the sum is -300, the mean -60, and
      // 36000 / 10 = 3600 = (-60)².
      double sum = 0, pairs = 0;
      for (size_t j = i; j < i + 5; ++j) pairs += sum * flat[j], sum += flat[j];
      means[k].push_back(sum / 5), squares[k].push_back(pairs / 10);
    }
  }
  VekMathGridOfPoints poles(static_cast<int>(means[0].size()), static_cast<int>(means[1].size()));
  // In a tensor product, control values of x² and y² may simply be added, which places the exact
  // heights on the grid.
  for (int i = 0; i < poles.GetSizeU(); ++i)
    for (int j = 0; j < poles.GetSizeV(); ++j)
      poles(i, j) = VekMathPoint(means[0][i], means[1][j], (squares[0][i] + squares[1][j]) / kBend);
  VekSurface* const dish = model.factory->CreateNurbsSurface(
      MakeKnots(5, knots[0], std::vector<int>(knots[0].size() - 2, 3)),
      MakeKnots(5, knots[1], std::vector<int>(knots[1].size() - 2, 3)), 0, poles, nullptr);
  for (const double radius : {15., 18., 21., 27.}) {
    // The ring is lifted by r² / 2000 so that it lies on the dish; for the radius 27 this is 0.36.
    // The dish is so flat that a straight distance of 2.5 changes the radius by 2.5 but for about
    // a thousandth.
    VekCurve* const ring = model.Circle(radius, {0, 0, radius * radius / kBend});
    for (const int side : {1, -1}) {
      VekParallelConnectTool& tool = model.Tool(side, 2.5);
      // Side 1 is the inside of the ring: for the radius 15 the parallel goes round with 12.5 and
      // is 78.5 long, on the other side with 17.5 and 110.
      EXPECT_NEAR(ExpectParallel(*model.Create(ring, dish, tool), ring, dish, tool), Vek2PI * (radius - side * 2.5),
                  0.1)
          << radius << " on " << side;
    }
  }
}

// In drawings, the control points at an end often coincide: the curve stands still there, and may bend without limit.
TEST(Parallels, BeginWhereCurvesStandStill) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  const VekMathPoint from(0, 0, 0), to(20, 0, 0);
  for (const VekMathPoint& third : {to, VekMathPoint(12, 4, 0)}) {
    // The first two control points coincide, so the first derivative is zero at the start, and the
    // direction there comes from the third point. With that point at the end of the curve the
    // guide is straight; with (12, 4) it bends from the very start.
    const VekMathPoint poles[] = {from, from, third, to};
    VekCurve* const guide =
        model.factory->CreateNurbsCurve(MakeKnots(3, {0, 20}), 0, VekMathSetOfPoints(poles, 4), nullptr);
    // The way to the third control point, turned left by 90 degrees and set to the length 3. For
    // (12, 4) it is (-0.95, 2.85), and the parallel of side 1 must begin there although the guide
    // has no derivative to derive it from.
    const VekMathVector way = third - from, across = VekMathVector(-way.GetY(), way.GetX(), 0) * (3 / way.Norm());
    for (const int side : {1, -1}) {
      const std::unique_ptr<VekConnect> blend = model.Create(guide, plane, model.Tool(side, 3));
      blend->Run();
      ASSERT_EQ(blend->GetNumberOfResults(), 1);
      blend->Beginning(), blend->Next();
      const VekCurve& contact = *blend->GetPiece()->GetGuide(1);
      const VekMathPoint start = from + across * side;
      // A contact may run with its guide or against it, so the nearer of its two ends counts as
      // the start.
      EXPECT_LE(std::min(start.DistanceTo(contact.EvalPoint(contact.GetStartLimit())),
                         start.DistanceTo(contact.EvalPoint(contact.GetEndLimit()))),
                0.01)
          << side;
    }
  }
  // All round a small loop that begins so, a distant parallel runs back.
  const VekMathPoint poles[] = {from, from, {2, 0, 0}, {2, 2, 0}, {-2, 2, 0}, {-2, 0, 0}, from, from};
  // The loop goes round counterclockwise and is at most 4 wide, so side 1 is its inside, and a
  // distance of 20 is far beyond any place from which it could run forward. Its tool keeps the
  // mode it was made with, and Run has to refuse.
  VekCurve* const loop =
      model.factory->CreateNurbsCurve(MakeKnots(3, {0, 2, 4, 6, 8, 10}), 0, VekMathSetOfPoints(poles, 8), nullptr);
  EXPECT_THROW(model.Create(loop, plane, model.Tool(1, 20))->Run(), VekError::ThrowSmartPtr);
}

// So do the parameters of a sheet at the corners of its drawing, and elsewhere they run unevenly.
TEST(Parallels, LieBesideLinesOfSheetsThatStandStillAtTheirCorners) {
  Model model;
  // A sheet from one place to another, and as wide as `across`.
  const auto makeSheet = [&](const VekMathPoint& from, const VekMathPoint& to, const VekMathVector& across) {
    // The first two rows of poles coincide. A place at the parameter u of a sheet with the length
    // L lies u² / L from its start, so the derivative along u vanishes on the whole first border
    // and grows from there.
    VekMathGridOfPoints poles(3, 2);
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 2; ++j) poles(i, j) = (i < 2 ? from : to) + across * j;
    return model.factory->CreateNurbsSurface(MakeKnots(2, {0, from.DistanceTo(to)}), MakeKnots(1, {0, across.Norm()}),
                                             0, poles, nullptr);
  };
  // A flat sheet lets both parallels at the distance 1 be as long as the guide. Its length is
  // taken with the same chords as theirs, so their error cancels.
  const auto expectTwo = [&](VekCurve* guide, VekSurface* surface) {
    const std::unique_ptr<VekConnect> blend = model.Create(guide, surface, model.Tool(0, 1));
    ASSERT_NO_THROW(blend->Run());
    EXPECT_EQ(blend->GetNumberOfResults(), 2);
    for (blend->Beginning(); blend->Next();)
      EXPECT_NEAR(MeasureLength(*blend->GetPiece()->GetGuide(1)), MeasureLength(*guide), 0.001);
  };
  VekSurface* const floor = makeSheet({0, 0, 0}, {150, 0, 0}, {0, 100, 0});
  // The inverse of u² / 150 = x. For x = 74 this gives u = 105.4, for x = 80 it gives 109.5: the
  // same step is shorter in the parameter the farther it is from the corner. Across the sheet
  // parameters are lengths.
  const auto at = [&](double x, double y) { return floor->CreateParam(std::sqrt(x * 150), y); };
  expectTwo(model.factory->CreatePLine(at(74, 35), at(80, 35), floor), floor);
  expectTwo(model.factory->CreatePLine(at(104, 11), at(104, 60), floor), floor);
  // Walls on a plane: their feet stand still, too.
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  const VekMathPoint feet[][2] = {{{7, 40, 0}, {-51, 11, 0}}, {{40, -4, 0}, {-46, 18, 0}}, {{-4, -35, 0}, {18, 55, 0}}};
  for (const auto& [from, to] : feet) {
    VekSurface* const wall = makeSheet(from, to, {0, 0, 20});
    // The foot of a wall is its lower border, where it meets the plane. As an edge curve it
    // carries the wall's uneven parameter along, and its start stands still, while the parallel is
    // wanted on the plane.
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, wall, plane, VekSkillRunNow));
    ASSERT_TRUE(meeting->NextCurve());
    expectTwo(meeting->GetEdgeCurve(), plane);
  }
}

// The control points of imported lines are rounded, so they turn by next to nothing half way.
TEST(Parallels, LieBesideLinesThatWereRounded) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  // A corner in the middle of a curve of degree 1: with 0.0009 over 50 it turns by 3.6e-5 in all.
  // At the distance 5 the two halves of the parallel miss each other by less than 0.0002 there,
  // which must neither open a gap nor count as a way back.
  for (const double off : {0.0001, 0.0004, 0.0009}) {
    const VekMathPoint poles[] = {{-50, 0, 0}, {0, off, 0}, {50, 0, 0}};
    VekCurve* const line =
        model.factory->CreateNurbsCurve(MakeKnots(1, {0, 50, 100}), 0, VekMathSetOfPoints(poles, 3), nullptr);
    for (const int side : {1, -1}) {
      VekParallelConnectTool& tool = model.Tool(side, 5);
      EXPECT_NEAR(ExpectParallel(*model.Create(line, plane, tool), line, plane, tool), 100, 0.01) << off << side;
    }
  }
}

// Three decimals leave slight kinks between the patches of a pipe. They are none of the circles on it.
TEST(Parallels, BendEvenlyOverKinks) {
  // Eight turns about a slanted line put the same pipe into eight positions, so that rounding to
  // 1e-3 moves its control points differently in each.
  constexpr double kRadius = 10;
  for (int turn = 0; turn < 8; ++turn) {
    Model model;
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekSurface* const pipe = Import(model.factory, place, MakePipe(kRadius, -5, 30), 1e-3);
    // The plane holds the turned x and y axes, so it cuts the pipe straight across at its height
    // 0. Both parallels, 3 above and below, stay on a pipe that reaches from -5 to 30, and are
    // circles like their guide.
    VekSurface* const floor = model.Plane(place * VekMathPoint(0, 0, 0), place * VekMathPoint(1, 0, 0),
                                          place * VekMathPoint(0, 1, 0), -100, -100, 100, 100);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, floor, pipe, VekSkillRunNow));
    while (meeting->NextCurve()) {
      const std::unique_ptr<VekConnect> blend = model.Create(meeting->GetEdgeCurve(), pipe, model.Tool(0, 3));
      blend->Run();
      for (blend->Beginning(); blend->Next();) {
        const VekCurve* const circle = blend->GetPiece()->GetGuide(1);
        const std::unique_ptr<VekMaxCurveCurvature> bend(
            VekCreateMaxCurveCurvature(model.factory, model.newest, circle, circle->GetLimits()));
        bend->Run();
        // The curvature of a circle times its radius is 1. Positions within the tolerance could
        // still hide a wiggle, so the sharpest bend of the whole parallel is measured, and may be
        // 5 percent off.
        EXPECT_NEAR(bend->GetMaxCurvature() * kRadius, 1, 0.05) << turn;
      }
    }
  }
}

// Where the edge of a tee crosses a line between patches, its short arc over that bends as the parameters do.
TEST(Parallels, AreNotCutWhereTheirGuideCrossesALineBetweenPatches) {
  // Two pipes of the same radius 20 stand square to each other: one along z, the other laid along
  // x. The turn about their own axes moves the lines between patches, so that the edge crosses
  // them in other places.
  Model model;
  const VekMathVector y(0, 1, 0), z(0, 0, 1);
  for (const double turn : {-1.9, -2.1, -2.6}) {
    const VekMathTransformation round(turn, VekMathLine(VekMathPoint(0, 0, 0), z)),
        across(VekPIBY2, VekMathLine(VekMathPoint(0, 0, 0), y));
    VekSurface* const pipe = Import(model.factory, round, MakePipe(20, -60, 60));
    const std::unique_ptr<VekIntersectionSurSur> meeting(VekCreateIntersection(
        model.factory, model.newest, pipe, Import(model.factory, across * round, MakePipe(20, 0, 60)), VekSkillRunNow));
    while (meeting->NextCurve())
      for (const int side : {1, -1}) {
        const std::unique_ptr<VekConnect> blend = model.Create(meeting->GetEdgeCurve(), pipe, model.Tool(side, 4));
        blend->Run();
        // A crossing of patches is no reason to end a piece: the pieces are the same in number,
        // one, wherever the lines lie.
        EXPECT_EQ(blend->GetNumberOfResults(), 1) << turn;
      }
  }
}

// Rounding leads them over the border by a hair: there they would have gaps.
TEST(Parallels, MayTouchTheBorderOfAnImportedFace) {
  // The face is 40 by 12 and the pipe has the radius 5, so the outer parallel, at 5 + 1 = 6, just
  // touches the long borders at y = 6 and y = -6.
  constexpr double kRadius = 5, kDistance = 1, kUnit = 1e-4;
  for (int turn = 1; turn <= 8; ++turn) {
    Model model;
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekMathGridOfPoints corners(2, 2);
    for (int i = 0; i < 4; ++i) {
      // A reference into the grid, so that placing and rounding change the pole itself. Each
      // coordinate is rounded to 1e-4 after the turn, which lets a border slip inside the parallel
      // by about as much.
      VekMathPoint& corner = corners(i / 2, i % 2);
      corner = place * VekMathPoint(i / 2 ? 20 : -20, i % 2 ? kRadius + kDistance : -kRadius - kDistance, 0);
      for (int k = 0; k < 3; ++k) corner[k] = std::round(corner[k] / kUnit) * kUnit;
    }
    const VekKnotVector knots = MakeKnots(1, {0, 1});
    VekSurface* const face = model.factory->CreateNurbsSurface(knots, knots, 0, corners, nullptr);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, face,
                              Import(model.factory, place, MakePipe(kRadius, -5, 5), kUnit), VekSkillRunNow));
    // Adds up over all edges and both sides, because neither how the edge is cut nor the number of
    // pieces matters here, just that nothing is missing.
    double length = 0;
    while (meeting->NextCurve()) {
      const std::unique_ptr<VekConnect> blend = model.Create(meeting->GetEdgeCurve(), face, model.Tool(0, kDistance));
      blend->Run();
      for (blend->Beginning(); blend->Next();)
        length += VekMassProperties1D(blend->GetPiece()->GetGuide(1)).GetLength();
    }
    // The inner circle has the radius 4 and the outer one 6, together a full turn times 10, or
    // 62.83.
    EXPECT_NEAR(length, Vek2PI * (2 * kRadius), 1e-3) << turn;
  }
}

// The walls beside it lie across its ends, and hold whole circles around these.
TEST(Parallels, EndInTheCornersOfABarWithTheirGuide) {
  Model model;
  // Walks round a section of 30 by 5, beginning in the middle of a short side. Its five stretches
  // are 2.5, 30, 5, 30 and 2.5 long, but each gets 14 of the parameter, so u says nothing about
  // lengths here.
  const VekMathPoint corners[] = {{15, 0, 0}, {15, 2.5, 0}, {-15, 2.5, 0}, {-15, -2.5, 0}, {15, -2.5, 0}, {15, 0, 0}};
  VekMathGridOfPoints poles(6, 2);
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = corners[i] + VekMathVector(0, 0, 100 * j);
  VekSurface* const bar = model.factory->CreateNurbsSurface(MakeKnots(1, {0, 14, 28, 42, 56, 70}),
                                                            MakeKnots(1, {0, 100}), 0, poles, nullptr);
  VekSurface* const floor = model.Plane({0, 0, 20}, {1, 0, 20}, {0, 1, 20}, -100, -100, 100, 100);
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, floor, bar, VekSkillRunNow));
  int sides = 0;
  while (meeting->NextCurve()) {
    VekCurve* const foot = meeting->GetEdgeCurve();
    // Passes over the feet of the narrow walls, which are at most 5 long, and keeps the two of 30.
    if (MeasureLength(*foot) < 29) continue;
    for (const int side : {1, -1}) {
      const std::unique_ptr<VekConnect> blend = model.Create(foot, bar, model.Tool(side, 2));
      blend->Run();
      // A parallel at 2 above or below the foot must end at the corners of the bar, as the foot
      // does, and be 30 long. It may not go on along the walls that lie across.
      EXPECT_EQ(blend->GetNumberOfResults(), 1);
      for (blend->Beginning(); blend->Next(); ++sides)
        EXPECT_NEAR(MeasureLength(*blend->GetPiece()->GetGuide(1)), 30, 0.001);
    }
  }
  // Two long walls with two sides each. Without this count the test would pass when no foot was
  // found at all.
  EXPECT_EQ(sides, 4);
}

// The parallel of an S without handles runs back for a moment at its ends, and so begins with a tip.
TEST(Parallels, OfParallelsAreParallels) {
  Model model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane());
  // Two cubic pieces that join with one direction in (97, 69.5), half way to the end. At both ends
  // two poles coincide, so the curve has no derivative there.
  const VekMathPoint start(0, 0, 0), end(194, 139, 0),
      poles[] = {start, start, {63, 0, 0}, {97, 69.5, 0}, {131, 139, 0}, end, end};
  VekCurve* const guide =
      model.factory->CreateNurbsCurve(MakeKnots(3, {0, 0.5, 1}, {3}), 0, VekMathSetOfPoints(poles, 7), nullptr);
  // Pieces belong to their operators, and the curves of the first parallel are the guides of the
  // second. Keeping the operators here until the end of the test keeps these curves alive after
  // make has returned.
  std::vector<std::unique_ptr<VekConnect>> kept;
  const auto make = [&](VekCurve* from, double distance) {
    VekConnect& blend = *kept.emplace_back(model.Create(from, plane, model.Tool(1, distance)));
    blend.Run();
    std::vector<VekCurve*> pieces;
    for (blend.Beginning(); blend.Next();) pieces.push_back(blend.GetPiece()->GetGuide(1));
    return pieces;
  };
  const auto measure = [](const VekCurve& curve) { return VekMassProperties1D(&curve).GetLength(); };
  // Going 4 at once and going 2 twice must lead to the same curve, so the lengths are compared and
  // no value needs to be known. The tip at the start of the first parallel is what the second one
  // has to get over.
  double direct = 0, inSteps = 0;
  for (const VekCurve* const piece : make(guide, 4)) direct += measure(*piece);
  for (VekCurve* const piece : make(guide, 2))
    for (const VekCurve* const next : make(piece, 2)) inSteps += measure(*next);
  // The ends of the guide are 238.7 apart and it swings on its way, so a shorter result would mean
  // that both ways had lost a part and agreed by chance.
  EXPECT_GT(direct, 250);
  EXPECT_NEAR(inSteps, direct, 0.01);
}

// A flat ring that goes round its axis in one piece.
TEST(Parallels, AreFoundAnywhereOnARing) {
  Model model;
  // A line from the radius 5 to 60, turned once round the axis, makes a flat face whose seam lies
  // at the angle 0 and whose parameter lines spread outwards.
  VekLine* const radius = model.factory->CreateLine(VekMathPoint(5, 0, 0), VekMathPoint(60, 0, 0));
  VekSurface* const ring =
      model.factory->CreateRevolutionSurface(radius, radius->GetLimits(), VekMathAxis(), 0, Vek2PI);
  // None of the guides runs along the seam: they point to 29, 90 and 229 degrees. From 10 to 50
  // they are 40 long, and on a flat face so are their parallels.
  for (const double angle : {0.5, VekPIBY2, 4.}) {
    const VekMathVector way(std::cos(angle), std::sin(angle), 0);
    VekCurve* const guide = model.factory->CreateLine(VekMathPoint() + 10 * way, VekMathPoint() + 50 * way);
    for (const int side : {1, -1}) {
      VekParallelConnectTool& tool = model.Tool(side, 3);
      EXPECT_NEAR(ExpectParallel(*model.Create(guide, ring, tool), guide, ring, tool), 40, 1e-3) << angle;
    }
  }
}

// A rounded edge is narrow beside its length.
TEST(Parallels, AreFoundOnLongNarrowFaces) {
  Model model;
  // The face is 4000 long and 1.57 wide. A search that steps by its length would jump over both
  // parallels, which lie just 0.7 from the guide.
  VekSurface* const rounding = model.factory->CreateCylinder(VekMathAxis(), 1, -2000, 2000, 0, VekPIBY2);
  VekCurve* const guide = model.Circle(1, {}, 0, VekPIBY2);
  VekParallelConnectTool& tool = model.Tool(0, 0.7);
  // Each side has a quarter turn with the radius 1, and two of them make half a turn, 3.14.
  EXPECT_NEAR(ExpectParallel(*model.Create(guide, rounding, tool), guide, rounding, tool), VekPI, 1e-3);
}

// A stroke down a flat cone: it is narrow, and a line of the cone lies on the border between two large patches.
TEST(Parallels, LieBesideLinesOfFlatCones) {
  Model model;
  const VekMathAxis down({0, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 0, -1});
  for (const auto& [widest, height, turn] :
       {std::array{45., 10., 0.25}, {45., 10., 0.125}, {45., 15., 0.75}, {50., 15., 0.75}}) {
    constexpr double kNarrowest = 13;
    // The cone widens from 13 to widest over the height. In the first case that is 32 over 10, so
    // its lines are 33.5 long and lean by just 17.4 degrees.
    const double wide = widest - kNarrowest, length = std::hypot(height, wide);
    VekCone* const cone = model.factory->CreateCone(down, kNarrowest, std::atan2(height, wide), 0, Vek2PI, 0, length);
    // Turns are given as parts of the period, so the line lies at a quarter, an eighth or three
    // quarters of the way round whatever the parameter of the cone measures.
    const double u = turn * cone->GetPeriodU();
    VekCurve* const line =
        model.factory->CreatePLine(cone->CreateParam(u, length), cone->CreateParam(u, 0.3 * length), cone);
    for (const double distance : {0.5, 1., 2.}) {
      VekParallelConnectTool& tool = model.Tool(0, distance);
      // The line covers 0.7 of the length, and both sides are asked for, hence 1.4. On a cone a
      // parallel is no exact line of it, and the tolerance of 0.1 leaves room for that.
      EXPECT_NEAR(ExpectParallel(*model.Create(line, cone, tool), line, cone, tool), 1.4 * length, 0.1)
          << widest << " " << height << " " << distance;
    }
  }
}

// Each turn crosses the seam of the rod.
TEST(Parallels, FollowThreadsOfHundredsOfTurns) {
  Model model;
  VekSurface* const rod = model.factory->CreateCylinder(VekMathAxis(), 4, -5, 505, 0, Vek2PI);
  // 400 turns that climb 1.25 each reach the height 500, and the rod goes from -5 to 505, so the
  // groove at 0.3 beside the thread runs off neither end.
  VekCurve* const thread = model.factory->CreateHelix(VekMathAxis(), VekMathPoint(4, 0, 0), 1.25, 0, 400 * Vek2PI);
  const auto blend = model.Create(thread, rod, model.Tool(1, 0.3));
  blend->Run();
  // Pieces end at the seam, so there are hundreds. Instead of their number the stretches of the
  // guide they belong to are summed: together they must cover it once, and a gap or a doubled
  // piece would change the sum.
  double followed = 0;
  for (blend->Beginning(); blend->Next();) {
    VekCrvParam ends[2];
    int orientation;
    // Index 0 asks for the limits on the guide. They may come in either order, depending on the
    // orientation, so the difference is taken without its sign.
    blend->GetPiece()->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    followed += std::fabs(ends[1].GetParam() - ends[0].GetParam());
  }
  const VekCrvLimits whole = thread->GetLimits();
  EXPECT_NEAR(followed, whole.GetHighParam() - whole.GetLowParam(), 1e-3);
}

TEST(Parallels, LieOnEachOfManyWaves) {
  Model model;
  constexpr int kWaves = 300;
  // The line runs 5 above z = 0 and starts 5 before the first wave. At the distance 4 it reaches
  // just what is between the heights 1 and 9, so it meets the waves in separate stretches.
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-5, 0, 5), VekMathPoint(10 * kWaves + 5, 0, 5));
  const auto blend = model.Create(line, model.Corrugation(kWaves), model.Tool(0, 4));
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 2 * kWaves);  // on both sides of the line
}

// The distance is as large at both ends of the line, and at each quarter between them.
TEST(Parallels, ReachAPlateWhereverTheirDistanceIsSmall) {
  Model model;
  constexpr int kWaves = 4, kNodes = 10 * kWaves + 1;
  std::vector<double> params, distances;
  // The distance swings between 5 and 13 with a period of 25, so at 0, 25, 50, 75 and 100 it is
  // 13. The plate is 10 wide on that side: a search at the ends, the middle or the quarters finds
  // nothing, yet four stretches exist.
  for (int i = 0; i < kNodes; ++i) params.push_back(2.5 * i), distances.push_back(9 + 4 * std::cos(0.2 * VekPI * i));
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  VekSurface* const plate = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -10, -10, 110, 10);
  const auto blend = model.Create(line, plate,
                                  model.Tool(1, model.factory->CreateSplineLaw(kNodes, params.data(), distances.data()),
                                             model.factory->CreateLinearLaw(0, 0, 100, 100)));
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), kWaves);
}

// The law is so steep that a search from the middle of the line ends nowhere.
TEST(Parallels, ReachAPlateInEachNarrowDipOfTheirDistance) {
  Model model;
  std::vector<double> params, distances;
  for (int i = 0; i <= 200; ++i) {
    // Six dips go down from 12 to 5. The plate ends at 10, which a dip undercuts within 2.24 of
    // its middle. So 54 and 57 merge, as do 62 and 64, while 57 and 62 leave a gap from 59.24 to
    // 59.76, and four stretches remain.
    double distance = 12;
    for (const double dip : {54, 57, 62, 64, 75, 80})
      distance = std::min(distance, 12 - 7 * std::exp(-std::pow((0.5 * i - dip) / 2, 2)));
    params.push_back(0.5 * i), distances.push_back(distance);
  }
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const auto blend = model.Create(line, model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -10, -10, 110, 10),
                                  model.Tool(1, model.factory->CreateSplineLaw(201, params.data(), distances.data()),
                                             model.factory->CreateLinearLaw(0, 0, 100, 100)));
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 4);  // some dips are one
}

// Every dip is shorter than a step of the march. In the narrow ones the slope of the law changes quickly.
TEST(Parallels, MissNoShortDipOfTheirDistance) {
  Model model;
  constexpr int kDips = 3, kNodes = 8;
  constexpr double kPitch = 20;
  VekSurface* const plate = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -10, -10, 70, 10);
  for (const double width : {1., 0.2}) {
    std::map<double, double> law;  // places close together around each dip, so that it is level between them
    for (int i = 0; i < kDips; ++i) {
      // The dips stand at 10, 30 and 50. Over the given width the distance goes from 8 down to 2
      // and back, so with the width 0.2 it changes by 6 within 0.1 on each flank.
      const double middle = kPitch * (i + 0.5);
      for (int k = 0; k <= kNodes; ++k)
        law[middle + width * (double(k) / kNodes - 0.5)] = 5 + 3 * std::cos(Vek2PI * k / kNodes);
      // Values outside the dips are level at 8. The places move away by half as much again each
      // time, dense near the dip and sparse far from it, because a spline through widely spaced
      // values would swing there. The map sorts them.
      for (double aside = 0.6 * width; aside < kPitch / 2; aside *= 1.5) law[middle - aside] = law[middle + aside] = 8;
    }
    std::vector<double> params, distances;
    for (const auto& [at, distance] : law) params.push_back(at), distances.push_back(distance);
    VekLaw* const distance =
        model.factory->CreateSplineLaw(static_cast<int>(params.size()), params.data(), distances.data());
    // From the height 3 a distance below 3 does not reach the plate, so each of the three dips
    // tears the parallel and four pieces are left. From the height 0 the parallel just comes
    // nearer, down to 2, and stays whole.
    for (const double height : {0., 3.}) {
      VekCurve* const line =
          model.factory->CreateLine(VekMathPoint(0, 0, height), VekMathPoint(kPitch * kDips, 0, height));
      const auto blend = model.Create(
          line, plate, model.Tool(1, distance, model.factory->CreateLinearLaw(0, 0, kPitch * kDips, kPitch * kDips)));
      blend->Run();
      EXPECT_EQ(blend->GetNumberOfResults(), height > 0 ? kDips + 1 : 1) << width << " " << height;
    }
  }
}

// At the bottom of each it turns back within less than the resolution. From a guide above the plate, the parallel of
// the other side turns back right opposite.
TEST(Parallels, PassTheBottomOfEachDeepNarrowDip) {
  constexpr double kLength = 10;
  const struct {
    int dips, nodes;
    double width, depth, height;
  } cases[] = {{4, 4, 0.1, 20, 3}, {4, 8, 0.1, 20, 3}, {17, 16, 0.08, 4, 3}, {17, 16, 0.02, 4, 0}, {4, 16, 0.01, 6, 0}};
  for (const auto& c : cases) {
    Model model;
    // Outside the dips the distance is the depth plus 4, so at the bottom it is 4 in every case.
    // From the height 3 the parallel is then still √(16 - 9) = 2.65 away from the line, and never
    // leaves the plate.
    const double pitch = kLength / c.dips, whole = c.depth + 4;
    std::map<double, double> law = {{0, whole}, {kLength, whole}};
    for (int i = 0; i < c.dips; ++i) {
      const double middle = pitch * (i + 0.5);
      for (int k = 0; k <= c.nodes; ++k)
        law[middle + c.width * (double(k) / c.nodes - 0.5)] =
            whole - c.depth * std::pow(std::sin(VekPI * k / c.nodes), 2);
      double step = c.width / c.nodes;
      // The step grows by 1.3 before it is added, starting from the spacing within the dip, so the
      // places thin out gradually up to the middle between two dips. Both ends of the law are set
      // beforehand.
      for (double aside = 0.5 * c.width + step; aside < pitch / 2; aside += step *= 1.3)
        law[middle - aside] = law[middle + aside] = whole;
    }
    std::vector<double> params, distances;
    for (const auto& [at, distance] : law) params.push_back(at), distances.push_back(distance);
    const auto blend = model.Create(
        model.factory->CreateLine(VekMathPoint(0, 0, c.height), VekMathPoint(kLength, 0, c.height)),
        model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -whole, -whole, 210, whole + 10),
        model.Tool(1, model.factory->CreateSplineLaw(static_cast<int>(params.size()), params.data(), distances.data()),
                   model.factory->CreateLinearLaw(0, 0, kLength, kLength)));
    blend->Run();
    // Places lie straight across the line, so the x of the parallel is the x of its guide. The
    // widths of all pieces in x must add up to the 10 of the line, into however many pieces the
    // dips cut it.
    double covered = 0;
    for (blend->Beginning(); blend->Next();) {
      const VekCurve* const contact = blend->GetPiece()->GetGuide(1);
      VekCrvParam ends[2];
      for (const int i : {0, 1}) ends[i].SetParam(i, contact->GetLimits());
      covered += std::fabs(contact->EvalPoint(ends[1]).GetX() - contact->EvalPoint(ends[0]).GetX());
    }
    EXPECT_NEAR(covered, kLength, 0.01) << c.nodes << " " << c.width << " " << c.depth;
  }
}

// When each parallel is compared with all others, four times as many take ten times as long.
TEST(Parallels, CrossEachOfManyWaves) {
  const auto measure = [](int waves) {
    Model model;
    VekCurve* const line = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(10 * waves, 0, 0));
    const auto blend = model.Create(line, model.Corrugation(waves), model.Tool(1, 1));
    // The clock covers Run alone. Building the corrugated surface grows with the number of waves
    // too and would blur the comparison.
    const double time = TimeOf([&] { blend->Run(); });
    EXPECT_EQ(blend->GetNumberOfResults(), 2 * waves + 1);
    return time;
  };
  // The bound 7 lies between 4, for work that grows as the waves do, and the 10 named above for
  // comparing all with all.
  EXPECT_TRUE(GrowsWithin(7, measure, 200, 800));
}

// A long plate with a rounded edge, each third of whose parameters belongs to another part of it.
TEST(Parallels, AreToldOnceOnUnevenPatches) {
  Model model;
  // Three stretches of degree 2: 1000 of flat plate, a quarter of a circle with the radius 10 and
  // the weight √0.5 in its middle, and 20 straight down. The seven weights of one row stand twice,
  // once for each side of the plate.
  const double s = std::sqrt(0.5), x[] = {-1000, -500, 0, 10, 10, 10, 10}, z[] = {0, 0, 0, 0, -10, -20, -30},
               weights[] = {1, 1, 1, s, 1, 1, 1, 1, 1, 1, s, 1, 1, 1};
  VekMathGridOfPoints poles(7, 2);
  for (int i = 0; i < 7; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(x[i], 100 * j - 50, z[i]);
  // Each stretch gets a third of the 1000 of the parameter. One unit of it is therefore 3 long on
  // the plate, but about 0.05 on the rounding.
  VekSurface* const plate = model.factory->CreateNurbsSurface(MakeKnots(2, {0, 1000 / 3., 2000 / 3., 1000}, {2, 2}),
                                                              MakeKnots(1, {0, 1000}), 1, poles, weights);
  // A circle with the radius 5 round (-5, 0), drawn as four quarters. It touches the line x = 0,
  // where the rounding begins, and its outer parallel reaches half a unit over it.
  const VekMathPoint square[] = {{-10, 0, 0}, {-10, -5, 0}, {-5, -5, 0}, {0, -5, 0}, {0, 0, 0},
                                 {0, 5, 0},   {-5, 5, 0},   {-10, 5, 0}, {-10, 0, 0}};
  const double around[] = {1, s, 1, s, 1, s, 1, s, 1};
  VekCurve* const ring = model.factory->CreateNurbsCurve(MakeKnots(2, {0, 0.25, 0.5, 0.75, 1}, {2, 2, 2}), 1,
                                                         VekMathSetOfPoints(square, 9), around);
  VekParallelConnectTool& tool = model.Tool(0, 0.5);
  // The radii 4.5 and 5.5 add up to 10. A piece that is found again from the other patch would
  // make the sum too large.
  EXPECT_NEAR(ExpectParallel(*model.Create(ring, plate, tool), ring, plate, tool), 10 * Vek2PI, 0.1);
}

// Sizes as parts have them: the parallel runs on the border or along the seam, or a distance reaches across and touches
// the other side, where both parallels are one line.
TEST(Parallels, MayJustFit) {
  for (const double scale : {1., 1000.}) {
    Model model(scale);
    VekGeoFactory* const factory = model.factory;
    VekSurface* const plane = model.Plane({0, 0, 0}, {scale, 0, 0}, {0, scale, 0}, 0, 0, 50 * scale, 50 * scale);
    VekSurface* const cylinder = factory->CreateCylinder(VekMathAxis(), 30 * scale, 0, 100 * scale, 0, Vek2PI);
    VekSurface* const torus = factory->CreateTorus(VekMathAxis(), 30 * scale, 0, Vek2PI, 12 * scale, 0, Vek2PI);
    // The line is the lower border of a square of 50. At the distance 50 the parallel is the
    // opposite border and must be found, at 50.1 nothing is left, and a length of 0 is what is
    // expected.
    VekCurve* const line = factory->CreateLine(VekMathPoint(), VekMathPoint(50 * scale, 0, 0));
    VekCurve* const ring = model.Circle(30 * scale, {0, 0, 50 * scale});
    // Lines of constant parameter.
    const auto draw = [&](VekSurface* on, double u0, double v0, double u1, double v1) {
      VekSurParam ends[2];
      ends[0].SetParam(u0, v0, on->GetLimits()), ends[1].SetParam(u1, v1, on->GetLimits());
      return factory->CreatePLine(ends[0], ends[1], on);
    };
    // On the cylinder 30 √3 is the chord over a third of a turn, so from 1 / 3 the parallels lie
    // on the seam and at 2 / 3, 100 each. On the torus the tube is 24 thick: from the outer circle
    // with the radius 42 the parallel is the inner one with 18, and the other way round.
    const struct {
      VekCurve* guide;
      VekSurface* surface;
      double distance, length;
    } cases[] = {{line, plane, 50, 50},
                 {line, plane, 50.1, 0},
                 {ring, cylinder, 50, 120 * VekPI},
                 {draw(cylinder, 1 / 3., 0, 1 / 3., 1), cylinder, 30 * std::sqrt(3), 200},
                 {model.Circle(42 * scale), torus, 24, 36 * VekPI},
                 {draw(torus, 1, 0.5, 0, 0.5), torus, 24, 84 * VekPI}};
    for (const auto& c : cases) {
      VekParallelConnectTool& tool = model.Tool(0, c.distance * scale);
      // Divided by the scale, so that one list of lengths and one tolerance serve both sizes.
      EXPECT_NEAR(ExpectParallel(*model.Create(c.guide, c.surface, tool), c.guide, c.surface, tool) / scale, c.length,
                  0.1)
          << &c - cases;
    }
  }
}

namespace {

// A host's distances, measured along a surface that can be unrolled: straight across a curve in its parameter plane.
// With the length of a way round the surface, u stays below it.
class Unrolled : public VekDistanceTool {
 public:
  // The curves used with it are curves on the surface, since the computer casts its guide to
  // VekPCurve. The side is fixed to the left here, because Unroll always goes to the left by the
  // value of the law.
  Unrolled(VekLaw* law, bool hasComputer, double round = 0)
      : VekDistanceTool(nullptr, law), hasComputer_(hasComputer), round_(round) {
    SetSide(1);
  }
  short GetType() const override { return 2; }
  VekParallelComputer* GetParallelComputer(VekCurve* curve, VekCrvLimits& onCurve, int side, uchar isCurveMarked,
                                           VekSurface* surface, VekSurLimits& onSurface, int surfaceSide,
                                           uchar isSurfaceMarked, VekParallelConnectTool* tool,
                                           VekMathSetOfPointsND* inits, uchar flag) override {
    // Without a computer of its own the tool answers as its base class does, and the parallel then
    // lies at straight distances. One class can so show both kinds of host.
    if (!hasComputer_)
      return VekDistanceTool::GetParallelComputer(curve, onCurve, side, isCurveMarked, surface, onSurface, surfaceSide,
                                                  isSurfaceMarked, tool, inits, flag);
    return new VekGeodesicParallelComputer(nullptr, nullptr, curve, onCurve, side, isCurveMarked, surface, onSurface,
                                           surfaceSide, isSurfaceMarked, tool, inits,
                                           new PlaceFunction(Unroll(*static_cast<VekPCurve*>(curve))), flag);
  }

 private:
  // The law is read once, at 0, so it has to be constant. The function keeps a reference to the
  // curve, which must live until the operator has run.
  PlaceFunction::Places Unroll(const VekPCurve& curve) const {
    return [&curve, distance = GetLaw()->Eval(0), round = round_](double t, double uv[2], double duv[2]) {
      VekSurParam place;
      VekMathVector2D d1, d2;
      curve.EvalUV(curve.CreateParam(t), VekCrvEvalCommand(7), &place, &d1, &d2);
      const double x = d1.GetX(), y = d1.GetY(), speed = std::hypot(x, y);
      // The signed curvature in the parameter plane, positive where the curve turns left, towards
      // the parallel.
      const double turn = (x * d2.GetY() - y * d2.GetX()) / (speed * speed * speed);
      // One step to the left of the direction (x, y), which is (-y, x) divided by the speed. The
      // derivative of that place is the derivative of the curve times 1 - distance * turn. On a
      // bend with the radius 10, the distance 15 gives -0.5: the parallel runs back at half the
      // speed.
      uv[0] = place.GetParamU() - distance * y / speed, uv[1] = place.GetParamV() + distance * x / speed;
      duv[0] = x * (1 - distance * turn), duv[1] = y * (1 - distance * turn);
      // Brings u into the range from 0 up to the length of one turn. The derivative stays as it
      // is, so a place that passes the seam jumps in u and yet moves on evenly.
      if (round > 0) uv[0] -= round * std::floor(uv[0] / round);
    };
  }
  const bool hasComputer_;
  const double round_;
};

}  // namespace

// On a cylinder, which is as long as its parameters say, and beside a parabola that bends too sharply.
TEST(Parallels, LieWhereHostsPutThem) {
  Model model;
  VekSurface* const cylinder = model.factory->CreateCylinder(VekMathAxis(), 30, 0, 100, 0, 1.9 * VekPI);
  double u0, v0, u1, v1;
  cylinder->GetLimits().GetExtremities(u0, v0, u1, v1);
  VekMathVector along[2];
  // The test calculates in parameters and compares lengths, which holds because one unit of either
  // parameter is one unit of length on this cylinder. Otherwise the numbers below would mean
  // nothing, so it is asserted first.
  cylinder->EvalFirstDeriv(cylinder->CreateParam(u0, v0), along[0], along[1]);
  ASSERT_NEAR(along[0].Norm(), 1, 1e-9);
  ASSERT_NEAR(along[1].Norm(), 1, 1e-9);
  VekPLine* const slanted = model.factory->CreatePLine(cylinder->CreateParam(u0 + 10, v0 + 10),
                                                       cylinder->CreateParam(u0 + 50, v0 + 40), cylinder);
  // Answers the span of the parameter of each contact. The tool is declared before the operator,
  // so it outlives it, and nothing but numbers leaves the function.
  const auto run = [&](VekCurve* guide, VekSurface* surface, VekDistanceTool& distance, int mode) {
    VekParallelConnectTool tool(model.newest, &distance, nullptr, 0);
    tool.SetCheckTwist(mode);
    std::unique_ptr<VekConnect> blend = model.Create(guide, surface, tool);
    blend->Run();
    std::vector<double> lengths;
    for (blend->Beginning(); blend->Next();) {
      const VekCurve* const contact = blend->GetPiece()->GetGuide(1);
      lengths.push_back(contact->GetLimits().GetHighParam() - contact->GetLimits().GetLowParam());
    }
    return lengths;
  };
  // The guide runs 50 along (0.8, 0.6), whose left is (-0.6, 0.8). The distance 5 shifts u by -3,
  // from 10 to 7, which stays on the face. With 30 it starts at u = -8 and reaches 0 after 8 / 0.8
  // = 10, so 40 are left.
  Unrolled inside(model.factory->CreateConstantLaw(0, 1, 5), true),
      beyond(model.factory->CreateConstantLaw(0, 1, 30), true), none(model.factory->CreateConstantLaw(0, 1, 5), false);
  EXPECT_EQ(run(slanted, cylinder, inside, 1).size(), 1u);
  EXPECT_NEAR(run(slanted, cylinder, inside, 1).at(0), 50, 1e-3);
  // It leaves the cylinder on the left, where u is 0: 18 to the left of the guide.
  EXPECT_NEAR(run(slanted, cylinder, beyond, 1).at(0), 50 - 8 / 0.8, 1e-3);
  // A tool that cannot tell means straight distances.
  VekParallelConnectTool straight(model.newest, &none, nullptr, 0);
  EXPECT_NEAR(ExpectParallel(*model.Create(slanted, cylinder, straight), slanted, cylinder, straight), 50, 0.1);

  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekMathSetOfPointsND uv(2);
  // The parabola y = x² / 20 has the radius 10 at its vertex. The distance 5 is less and gives one
  // piece. With 30 the middle runs back, so marking gives three pieces and refusing throws.
  for (double x = -20; x <= 20; x += 2) uv.AddPoint(std::array{x, x * x / 20}.data());
  VekPSpline* const bend = model.factory->CreatePSpline(uv, 0, 1, plane);
  EXPECT_EQ(run(bend, plane, inside, VekParallelConnectTool::kRefuseTwists).size(), 1u);
  EXPECT_EQ(run(bend, plane, beyond, VekParallelConnectTool::kMarkTwists).size(), 3u);
  EXPECT_THROW(run(bend, plane, beyond, VekParallelConnectTool::kRefuseTwists), VekError::ThrowSmartPtr);
  // Beside the vertex alone it runs back all along.
  const double vertex = 0.5 * (bend->GetLimits().GetLowParam() + bend->GetLimits().GetHighParam());
  // This changes the curve itself, so it comes after the tests on the whole parabola. Within 4 of
  // the vertex the radius stays below 12.5, less than the distance 30: no place runs forward, and
  // the single piece is a way back.
  bend->SetLimits(VekCrvLimits(vertex - 4, vertex + 4, bend->GetParamReference()));
  EXPECT_EQ(run(bend, plane, beyond, VekParallelConnectTool::kMarkTwists).size(), 1u);
  EXPECT_THROW(run(bend, plane, beyond, VekParallelConnectTool::kRefuseTwists), VekError::ThrowSmartPtr);
}

// In the centre of their circle they stand still, which is no way back, whatever rounding makes of it.
TEST(Parallels, OfHostsMayRest) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, 0, 100, 100);
  for (const auto& [x, y, from, to] : {std::array{60., 20., 1.75, 2.25}, {30., 40., 1., 1.5}, {30., 20., 0.25, 1.25}}) {
    SCOPED_TRACE(x);
    // The arc has the radius 15 and turns left, and the distance is 15 too, so 1 - distance * turn
    // is zero but for rounding, whose sign is arbitrary. Taking it at face value would make this a
    // way back and let Run throw.
    VekPCircle* const arc = model.factory->CreatePCircle(15, plane->CreateParam(x, y), from * VekPI, to * VekPI, plane);
    Unrolled distance(model.factory->CreateConstantLaw(0, 1, 15), true);
    VekParallelConnectTool tool(model.newest, &distance, nullptr, 0);
    EXPECT_NO_THROW(model.Create(arc, plane, tool)->Run());
  }
}

// A spline through points 10 apart that swings between -4 at even and 4 at odd numbers. All
// callers pass an even number of arcs, so the wave begins and ends in a trough.
static VekPSpline* DrawWave(const Model& model, VekSurface* plane, int arcs) {
  VekMathSetOfPointsND uv(2);
  for (int i = 0; i <= arcs; ++i) uv.AddPoint(std::array{10. * i, i % 2 ? 4. : -4.}.data());
  return model.factory->CreatePSpline(uv, 0, 1, plane);
}

// Each crest of the wave lies beyond the plate.
TEST(Parallels, OfHostsComeBackAsOftenAsTheirCurve) {
  constexpr int kArcs = 200;
  Model model;
  // The plate ends at y = 4, as high as the crests of the wave itself. Its parallel, 1 to the
  // left, goes up to 5 and so leaves the plate at each of the 100 crests, which makes 101 pieces.
  VekSurface* const plate = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -5, -20, 10 * kArcs + 5, 4);
  VekPSpline* const wave = DrawWave(model, plate, kArcs);
  Unrolled distance(model.factory->CreateConstantLaw(0, 1, 1), true);
  VekParallelConnectTool tool(model.newest, &distance, nullptr, 0);
  const std::unique_ptr<VekConnect> blend = model.Create(wave, plate, tool);
  blend->Run();
  int count = 0;
  for (blend->Beginning(); blend->Next();) ++count;
  EXPECT_EQ(count, kArcs / 2 + 1);
}

// In each trough of the wave. When each turn is looked for on the whole parallel, or each piece asks for all arcs of
// the curve, four times as many take ten times as long.
TEST(Parallels, OfHostsTurnBackInEachOfManyTroughs) {
  const auto measure = [](int arcs) {
    Model model;
    VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -10, -20, 10 * arcs + 10, 20);
    VekPSpline* const wave = DrawWave(model, plane, arcs);
    Unrolled distance(model.factory->CreateConstantLaw(0, 1, 4), true);
    VekParallelConnectTool tool(model.newest, &distance, nullptr, 0);
    tool.SetCheckTwist(VekParallelConnectTool::kMarkTwists);
    const std::unique_ptr<VekConnect> blend = model.Create(wave, plane, tool);
    const double time = TimeOf([&] { blend->Run(); });
    // Troughs inside the wave stand at the even points from 2 to arcs - 2. With 500 arcs these are
    // 249, each a piece that runs back, and 250 pieces run forward around them: 499 in all.
    EXPECT_EQ(blend->GetNumberOfResults(), arcs - 1);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(7, measure, 500, 2000));
}

// Inside a rounded corner of the same radius they rest, and then go on.
TEST(Parallels, OfHostsGoOnBehindARoundedCorner) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, 0, 100, 100);
  for (const double radius : {1., 3., 5., 10.}) {
    SCOPED_TRACE(radius);
    // A line of 20, a quarter of a circle with the given radius and another line of 20. Its centre
    // is (30, 20 + radius), and as the knots are lengths, the guide goes on evenly while the
    // parallel rests there.
    const double end = 30 + radius,
                 poles[] = {10, 20, 20, 20, 30, 20, end, 20, end, 20 + radius, end, 30 + radius, end, 40 + radius},
                 weights[] = {1, 1, 1, std::sqrt(0.5), 1, 1, 1}, arc = radius * VekPIBY2;
    VekPNurbs* const corner =
        model.factory->CreatePNurbs(MakeKnots(2, {0, 20, 20 + arc, 40 + arc}, {2, 2}), 1, poles, weights, plane);
    Unrolled distance(model.factory->CreateConstantLaw(0, 1, radius), true);
    VekParallelConnectTool tool(model.newest, &distance, nullptr, 0);
    const std::unique_ptr<VekConnect> blend = model.Create(corner, plane, tool);
    ASSERT_NO_THROW(blend->Run());
    double length = 0;
    // The stretch that rests may come without a contact curve, so it is passed over. The two lines
    // beside it are 20 long each and meet in the centre.
    for (blend->Beginning(); blend->Next();)
      if (const VekCurve* const contact = blend->GetPiece()->GetGuide(1)) length += MeasureLength(*contact);
    EXPECT_NEAR(length, 40, 0.01);
  }
}

// Two pieces, in any order: the seam is 18 to the left of the guide.
TEST(Parallels, OfHostsGoOnBehindASeam) {
  Model model;
  // One turn on the radius 30 is 60 π = 188.5 long. The host answers within one turn, so the
  // parallel that starts 8 before the seam is told at u = 180.5 and comes round to 0.
  constexpr double kRound = 60 * VekPI;
  VekSurface* const cylinder = model.factory->CreateCylinder(VekMathAxis(), 30, 0, 100, 0, Vek2PI);
  VekPLine* const slanted =
      model.factory->CreatePLine(cylinder->CreateParam(10, 10), cylinder->CreateParam(50, 40), cylinder);
  Unrolled distance(model.factory->CreateConstantLaw(0, 1, 30), true, kRound);
  VekParallelConnectTool tool(model.newest, &distance, nullptr, 0);
  const std::unique_ptr<VekConnect> blend = model.Create(slanted, cylinder, tool);
  blend->Run();
  // The seam cuts off the first 10 of the 50. Both parts are needed, and their sum shows that
  // nothing is lost between them.
  ASSERT_EQ(blend->GetNumberOfResults(), 2);
  double length = 0;
  for (blend->Beginning(); blend->Next();) length += MeasureLength(*blend->GetPiece()->GetGuide(1));
  EXPECT_NEAR(length, 50, 0.01);
}

// The groove beside a tiny line that begins on the seam: 0.0075 of it lie behind the seam.
TEST(Parallels, GoOnBehindASeamForAShortWay) {
  Model model;
  VekSurface* const cylinder = model.factory->CreateCylinder(VekMathAxis(), 2, -1, 1, 0, Vek2PI);
  VekPLine* const slanted =
      model.factory->CreatePLine(cylinder->CreateParam(0, 0), cylinder->CreateParam(0.12, 0.09), cylinder);
  // To the left of (0.8, 0.6) a distance of 0.01 moves the start to u = -0.006, and the parallel
  // reaches the seam after 0.006 / 0.8 = 0.0075.
  const std::unique_ptr<VekConnect> blend = model.Create(slanted, cylinder, model.Tool(1, 0.01));
  blend->Run();
  double length = 0;
  for (blend->Beginning(); blend->Next();) length += MeasureLength(*blend->GetPiece()->GetGuide(1));
  // The stretch behind the seam is more than seven times the tolerance, so dropping it as too
  // short would be noticed.
  EXPECT_NEAR(length, 0.15, 1e-3);
}

// A short stretch lies on the other side of the seam, and near the pole the parameter lines bend.
TEST(Parallels, GoOnBehindTheSeamOfAFlatDome) {
  Model model;
  VekSurface* const dome = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        // The parameter v goes from the pole to the radius 300, u once round in 1800, so u = 60 is
        // 12 degrees. The dome falls by just 5.9 up to its border and is nearly flat.
        const double radius = 300 * v, angle = Vek2PI * u;
        return VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), -radius * radius / 15200);
      },
      1800, 300, 60, 8);
  for (const auto& [u, from, to] :
       {std::array{60., 80., 100.}, {100., 80., 100.}, {100., 80., 120.}, {100., 160., 180.}, {150., 100., 120.}}) {
    // Each line begins at u = 0, on the seam, and leads outwards from there. One of its two
    // parallels starts behind the seam, and the sum of both is close to twice the guide, since
    // what one side gains in a bend the other loses.
    VekCurve* const line = model.factory->CreatePLine(dome->CreateParam(0, from), dome->CreateParam(u, to), dome);
    VekParallelConnectTool& tool = model.Tool(0, 2);
    EXPECT_NEAR(ExpectParallel(*model.Create(line, dome, tool), line, dome, tool), 2 * MeasureLength(*line), 0.05)
        << u << " " << from;
  }
}

// Between the seam and the end of a ring there is a short stretch whose ends belong to the long one, too.
TEST(Parallels, OfRingsAreWholeBesideASeam) {
  Model model;
  const double lean = 40 * VekDegreeToRadian, away = VekPI / 4;
  // A pipe cut by a plane that leans 40 degrees: the long half axis is 10 / cos(40°) = 13.05, the
  // short one 10. At the angle a of the ellipse the place lies at a + 45 degrees round the pipe,
  // so starting at -45 puts its end at the angle 0.
  const VekMathVector steepest(std::cos(away) * std::cos(lean), std::sin(away) * std::cos(lean), std::sin(lean)),
      level(-std::sin(away), std::cos(away), 0);
  VekCurve* const ring = model.factory->CreateEllipse(10 / std::cos(lean), 10, VekMathPlane({0, 0, 0}, steepest, level),
                                                      -away, Vek2PI - away);
  for (const int side : {1, -1}) {
    double lengths[2];
    for (const int turn : {0, 1}) {  // the seam lies under the end of the ring, or elsewhere
      // The pipe is the same in both passes, just its seam moves, from 0 to 57 degrees. Comparing
      // the two lengths with each other spares knowing the true one.
      const VekMathVector seam(std::cos(turn), std::sin(turn), 0), up(0, 0, 1);
      VekSurface* const pipe =
          model.factory->CreateCylinder(VekMathAxis({0, 0, 0}, seam, up ^ seam, up), 10, -50, 50, 0, Vek2PI);
      VekParallelConnectTool& tool = model.Tool(side, 1);
      lengths[turn] = ExpectParallel(*model.Create(ring, pipe, tool), ring, pipe, tool);
    }
    EXPECT_NEAR(lengths[0], lengths[1], 0.01) << side;
  }
}

// A long guide has a dent with the radius 10: a little farther away the parallel runs back between two marched points.
TEST(Parallels, OfHostsTellShortWaysBack) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -500, -100, 500, 100);
  VekMathSetOfPointsND uv(2);
  // At x = 0 the second derivative is 2.5 / 25 = 0.1, hence the radius 10. The points start at
  // -39.63, so none falls on the bottom: the nearest are -0.13 and 0.37, and the shortest way back
  // lies between them.
  for (double x = -39.63; x <= 40; x += 0.5) uv.AddPoint(std::array{x, -2.5 * std::exp(-x * x / 50)}.data());
  VekPSpline* const dent = model.factory->CreatePSpline(uv, 0, 1, plane);
  // At 9.9 the parallel never turns. At 10.1 it runs back for a very short way, and from there on
  // the way grows, but it is always one more piece between two.
  for (const double radius : {9.9, 10.1, 10.3, 10.8}) {
    SCOPED_TRACE(radius);
    Unrolled distance(model.factory->CreateConstantLaw(0, 1, radius), true);
    VekParallelConnectTool tool(model.newest, &distance, nullptr, 0);
    tool.SetCheckTwist(VekParallelConnectTool::kMarkTwists);
    const std::unique_ptr<VekConnect> marked = model.Create(dent, plane, tool);
    marked->Run();
    EXPECT_EQ(marked->GetNumberOfResults(), radius < 10 ? 1 : 3);
    // The tool is shared, so the mode is changed after the first operator has run. What is marked
    // in one mode must be refused in the other, also where it is shortest.
    tool.SetCheckTwist(VekParallelConnectTool::kRefuseTwists);
    const std::unique_ptr<VekConnect> refused = model.Create(dent, plane, tool);
    if (radius < 10)
      EXPECT_NO_THROW(refused->Run());
    else
      EXPECT_THROW(refused->Run(), VekError::ThrowSmartPtr);
  }
}

namespace {

// Puts the parallel about 5 above a line along x, on a parabola up to its vertex at x = 10: there it gives up.
class GivingUp : public VekDistanceTool {
 public:
  // The law is handed to the base, but the places don't depend on it: they come from x alone.
  GivingUp(VekLaw* law, bool throws) : VekDistanceTool(nullptr, law), throws_(throws) {}
  static double EvalParabola(double x) { return 5 + (x - 10) * (x - 10) / 20; }
  short GetType() const override { return 2; }
  VekParallelComputer* GetParallelComputer(VekCurve* curve, VekCrvLimits& onCurve, int side, uchar isCurveMarked,
                                           VekSurface* surface, VekSurLimits& onSurface, int surfaceSide,
                                           uchar isSurfaceMarked, VekParallelConnectTool* tool,
                                           VekMathSetOfPointsND* inits, uchar flag) override {
    // The line's parameter runs as its x does, so the derivatives to x serve as those to t. Up to
    // x = 10 the height falls to 5. Beyond it the host either raises an error or leaves its v
    // undefined while u still looks right.
    const auto places = [curve, throws = throws_](double t, double uv[2], double duv[2]) {
      const double x = curve->EvalPoint(curve->CreateParam(t)).GetX();
      if (x > 10 && throws) VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "x");
      uv[0] = x, uv[1] = x > 10 ? std::nan("") : EvalParabola(x), duv[0] = 1, duv[1] = (x - 10) / 10;
    };
    return new VekGeodesicParallelComputer(nullptr, nullptr, curve, onCurve, side, isCurveMarked, surface, onSurface,
                                           surfaceSide, isSurfaceMarked, tool, inits, new PlaceFunction(places), flag);
  }

 private:
  const bool throws_;
};

// Where the contact of the only piece ends on the surface.
VekMathPoint RunToEnd(VekConnect& blend) {
  blend.Run(), blend.Beginning();
  EXPECT_EQ(blend.GetNumberOfResults(), 1);
  if (!blend.Next()) return {};
  const VekCurve* const contact = blend.GetPiece()->GetGuide(1);
  return contact->EvalPoint(contact->GetLimits().GetHigh());
}

}  // namespace

// What their hosts say of a place beyond the end is nonsense, or an error: then nothing is left.
TEST(Parallels, EndWhereHostsGiveUp) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-50, 0, 0), VekMathPoint(50, 0, 0));
  VekLaw* const law = model.factory->CreateConstantLaw(0, 1, 5);
  for (const bool throws : {false, true}) {
    GivingUp distance(law, throws);
    VekParallelConnectTool tool(model.newest, &distance, nullptr, 0);
    const std::unique_ptr<VekConnect> blend = model.Create(line, plane, tool);
    // Counted after the operator was created and before it runs, so the difference is what Run
    // itself adds. An error in the middle of a march must take back curves already made, not just
    // report no result.
    const int before = model.factory->GetNumberOfObjects();
    if (throws) {
      EXPECT_THROW(blend->Run(), VekError::ThrowSmartPtr);
      EXPECT_EQ(blend->GetNumberOfResults(), 0);
      EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
      continue;
    }
    // Without an error the parallel ends at the last place that makes sense, the vertex at x = 10.
    // It need not be hit exactly, because a march finds out by trying where the answers stop.
    EXPECT_NEAR(RunToEnd(*blend).GetX(), 10, 0.05);
  }
}

// Their hosts miss its last places.
TEST(Parallels, ReachTheEndOfTheirGuide) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  // The guide ends 0.02 behind the last place the host knows. So short a rest is bridged up to the
  // end itself, and far more exactly than the 0.05 allowed where the guide goes on.
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-50, 0, 0), VekMathPoint(10.02, 0, 0));
  GivingUp distance(model.factory->CreateConstantLaw(0, 1, 5), false);
  VekParallelConnectTool tool(model.newest, &distance, nullptr, 0);
  const std::unique_ptr<VekConnect> blend = model.Create(line, plane, tool);
  EXPECT_NEAR(RunToEnd(*blend).GetX(), 10.02, 1e-6);
}

// So they reach a border of the surface that lies less than half a millimetre behind the last known place.
TEST(Parallels, ReachABorderBehindTheLastKnownPlace) {
  for (const double border : {10.2, 10.45, 10.6}) {
    SCOPED_TRACE(border);
    Model model;
    VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, border, 100);
    VekCurve* const line = model.factory->CreateLine(VekMathPoint(-5, 0, 0), VekMathPoint(50, 0, 0));
    GivingUp distance(model.factory->CreateConstantLaw(0, 1, 5), false);
    VekParallelConnectTool tool(model.newest, &distance, nullptr, 0);
    const std::unique_ptr<VekConnect> blend = model.Create(line, plane, tool);
    const VekMathPoint end = RunToEnd(*blend);
    // The borders at 10.2 and 10.45 lie close enough to be reached, and exactly. The one at 10.6
    // is too far, so the parallel stays near 10.
    EXPECT_NEAR(end.GetX(), border < 10.5 ? border : 10, border < 10.5 ? 1e-6 : 0.05);
    // The bridged part goes on along the parabola and doesn't run off sideways: at x = 10.45 the
    // height is 5.010.
    EXPECT_NEAR(end.GetY(), GivingUp::EvalParabola(end.GetX()), 1e-3);
  }
}

// The place hurries over the surface while the guide hardly moves.
TEST(Parallels, OfHostsMayBeShort) {
  class Hurrying : public VekDistanceTool {
   public:
    explicit Hurrying(VekLaw* law) : VekDistanceTool(nullptr, law) {}
    short GetType() const override { return 2; }
    VekParallelComputer* GetParallelComputer(VekCurve* curve, VekCrvLimits& onCurve, int side, uchar isCurveMarked,
                                             VekSurface* surface, VekSurLimits& onSurface, int surfaceSide,
                                             uchar isSurfaceMarked, VekParallelConnectTool* tool,
                                             VekMathSetOfPointsND* inits, uchar flag) override {
      const auto places = [curve](double t, double uv[2], double duv[2]) {
        const double x = curve->EvalPoint(curve->CreateParam(t)).GetX();
        // The plane is 200 wide and u runs 600 times as fast as x. Just the stretch from 0.533 to
        // 0.867 of a guide 100 long leads onto it, a third of a unit, yet the parallel there is
        // 200 long and must not be missed between two steps.
        uv[0] = 600 * (x - 0.7), uv[1] = 5, duv[0] = 600, duv[1] = 0;
      };
      return new VekGeodesicParallelComputer(nullptr, nullptr, curve, onCurve, side, isCurveMarked, surface, onSurface,
                                             surfaceSide, isSurfaceMarked, tool, inits, new PlaceFunction(places),
                                             flag);
    }
  };
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-50, 0, 0), VekMathPoint(50, 0, 0));
  Hurrying distance(model.factory->CreateConstantLaw(0, 1, 5));
  VekParallelConnectTool tool(model.newest, &distance, nullptr, 0);
  const std::unique_ptr<VekConnect> blend = model.Create(line, plane, tool);
  blend->Run();
  ASSERT_EQ(blend->GetNumberOfResults(), 1);
  blend->Beginning(), blend->Next();
  EXPECT_NEAR(MeasureLength(*blend->GetPiece()->GetGuide(1)), 200, 1e-3);
}

namespace {

// Knows the wanted side of a line on the floor: where y is above 3.
class KnowingSides : public VekEnhancedDistanceTool {
 public:
  KnowingSides(VekLaw* law, int unknown) : VekEnhancedDistanceTool(nullptr, nullptr, law), unknown_(unknown) {}
  short GetType() const override { return 5; }
  int ValidateInitSide(VekCurve*, VekCrvParam&, VekSurface* surface, VekSurParam& place, double, double*,
                       double*) override {
    // The comparison gives 1 for a wanted place and 0 for another one. A host that doesn't know
    // passes a value of its own, here -1, which is given back for every place.
    return unknown_ ? unknown_ : surface->EvalPoint(place).GetY() > 3;
  }
  int ProjectOnOriginalSurface(VekCurve*, VekCrvParam&, VekSurface*&, VekPCurve*&, VekCrvParam&,
                               VekSurParam&) override {
    return -1;
  }
  VekEdgeCurve* GetMaps2DCurve(VekCurve*, VekCrvParam&) override { return nullptr; }
  void GetNewSmoothing(int&) override {}

 private:
  const int unknown_;
};

}  // namespace

TEST(Parallels, LieOnTheSideThatHostsKnow) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  // Drawn from right to left, so its left is towards -y: the parallels lie at 3 - 7 = -4 on the
  // left and at 3 + 7 = 10 on the right.
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(50, 3, 0), VekMathPoint(-50, 3, 0));
  for (const int unknown : {0, -1}) {
    KnowingSides distance(model.factory->CreateConstantLaw(0, 1, 7), unknown);
    VekParallelConnectTool tool(model.newest, &distance, nullptr, 0);
    const std::unique_ptr<VekConnect> blend = model.Create(line, plane, tool);
    blend->Run();
    // A host that knows leaves the one at y = 10. One that doesn't know leaves both, and the left
    // one, at -4, comes first.
    ASSERT_EQ(blend->GetNumberOfResults(), unknown ? 2 : 1);
    blend->Beginning(), blend->Next();
    const VekCurve* const contact = blend->GetPiece()->GetGuide(1);
    EXPECT_NEAR(contact->EvalPoint(contact->GetLimits().GetLow()).GetY(), unknown ? -4 : 10, 1e-6);
  }
}

// The distance runs from one side of the guide to the other.
TEST(Parallels, FollowLawsThroughZero) {
  Model model;
  VekSurface* const hills = MakeSplineSurface(
      model.factory,
      [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 9 * std::sin(5 * u) * std::cos(4 * v)); }, 100,
      100);
  VekPLine* const guide = model.factory->CreatePLine(hills->CreateParam(10, 45), hills->CreateParam(90, 60), hills);
  const double low = guide->GetLimits().GetLowParam(), high = guide->GetLimits().GetHighParam();
  // The law goes from -8 to 12 and is zero at 0.4 of the guide. There the parallel crosses its
  // guide.
  VekLaw* const distance = model.factory->CreateLinearLaw(0, -8, 1, 12);
  VekLaw* const mapping = model.factory->CreateLinearLaw(low, 0, high, 1);
  for (const int side : {1, -1}) {
    VekParallelConnectTool& tool = model.Tool(side, distance, mapping);
    const std::unique_ptr<VekConnect> blend = model.Create(guide, hills, tool);
    // Around the zero ExpectParallel judges the distance but no side, since the arm vanishes. On
    // both sides of it the sign of the law flips the side it expects, so the crossing is checked
    // as well.
    EXPECT_GT(ExpectParallel(*blend, guide, hills, tool), 80);
    // Passing through zero is no corner and no end: the parallel stays one piece.
    EXPECT_EQ(blend->GetNumberOfResults(), 1);
  }
}

// The distance grows, stays, and falls: each stretch makes a piece.
TEST(Parallels, EndWhereTheLawHasACorner) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-45, 3, 0), VekMathPoint(45, 3, 0));
  // Each polynomial counts from the start of its own stretch: 8 + 0.1 * 40 = 12, then 12, then 12
  // - 0.2 * 30 = 6. The law is continuous, but its slope jumps at 40 and at 60.
  constexpr double kRising[] = {8, 0.1}, kFlat[] = {12}, kFalling[] = {12, -0.2}, kEnds[] = {0, 40, 60, 90};
  VekMathPolynomX rising(1, kRising), flat(0, kFlat), falling(1, kFalling);
  VekMathFunctionX* pieces[] = {&rising, &flat, &falling};
  VekLaw* const mapping =
      model.factory->CreateLinearLaw(line->GetLimits().GetLowParam(), 0, line->GetLimits().GetHighParam(), 90);
  VekParallelConnectTool& tool = model.Tool(1, model.factory->CreateCompositeLaw(3, kEnds, pieces), mapping);
  const std::unique_ptr<VekConnect> blend = model.Create(line, plane, tool);
  // On a plane with a linear law each piece is straight: 40 along and 4 across, 20 along, 30 along
  // and 6 across, 90.79 in all.
  EXPECT_NEAR(ExpectParallel(*blend, line, plane, tool), std::hypot(40, 4) + 20 + std::hypot(30, 6), 1e-3);
  ASSERT_EQ(blend->GetNumberOfResults(), 3);
  // Straight pieces are told as lines and not as splines that look straight, which cutting at the
  // corners makes possible.
  for (blend->Beginning(); blend->Next();) EXPECT_TRUE(blend->GetPiece()->GetGuide(1)->IsATypeOf(VekPLine::kType));
}

TEST(Parallels, LieOnBothSidesOfAJumpOfTheirLaw) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(0, 3, 0), VekMathPoint(90, 3, 0));
  // Three constant parts of 40, 20 and 30. At 40 the distance jumps from 8 to 12 and at 60 to 9,
  // and the parallel has to jump as well: the steps across are not part of it, so the lengths make
  // just 90.
  constexpr double kSizes[] = {8, 12, 9}, kEnds[] = {0, 40, 60, 90};
  VekMathPolynomX parts[] = {VekMathPolynomX(0, kSizes), VekMathPolynomX(0, kSizes + 1),
                             VekMathPolynomX(0, kSizes + 2)};
  VekMathFunctionX* pieces[] = {parts, parts + 1, parts + 2};
  VekParallelConnectTool& tool =
      model.Tool(1, model.factory->CreateCompositeLaw(3, kEnds, pieces), model.factory->CreateLinearLaw(0, 0, 90, 90));
  const std::unique_ptr<VekConnect> blend = model.Create(line, plane, tool);
  EXPECT_NEAR(ExpectParallel(*blend, line, plane, tool), 90, 1e-3);
  EXPECT_EQ(blend->GetNumberOfResults(), 3);
}

// The distance falls from 10 to 1. On one side of the guide the parallel comes back over the seam.
TEST(Parallels, GoOnBehindASeamWhereTheirLawVaries) {
  Model model;
  VekSurface* const cylinder = model.factory->CreateCylinder(VekMathAxis(), 10, 0, 50, 0, Vek2PI);
  // The guide stands at -30 degrees. A distance of 10 spans 60 degrees on this radius, so one
  // parallel begins at +30, behind the seam, and comes back over it as the distance shrinks: below
  // 20 sin(15°) = 5.18 it is again on the guide's side.
  const double x = 10 * std::cos(VekPI / 6), ends[] = {0, 1}, falling[] = {10, 0, -9};
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(x, -5, 12.5), VekMathPoint(x, -5, 37.5));
  VekMathPolynomX fall(2, falling);
  VekMathFunctionX* const piece = &fall;
  // The law is 10 - 9 t² with t from 0 to 1, and the mapping brings the 25 of the line into that
  // range.
  VekParallelConnectTool& tool =
      model.Tool(0, model.factory->CreateCompositeLaw(1, ends, &piece), model.factory->CreateLinearLaw(0, 0, 25, 1));
  const std::unique_ptr<VekConnect> blend = model.Create(line, cylinder, tool);
  ExpectParallel(*blend, line, cylinder, tool);
  double followed = 0;
  for (blend->Beginning(); blend->Next();) {
    VekCrvParam at[2];
    int orientation;
    blend->GetPiece()->GetSupportCurveLimits(at[0], at[1], orientation, 0);
    followed += at[1].GetParam() - at[0].GetParam();
  }
  // Two sides, each along the whole guide of 25. The piece behind the seam and the one before it
  // must join without a gap in the guide's parameter.
  EXPECT_NEAR(followed, 2 * 25, 1e-3);
}

// A wave of the distance over a guide whose parameter goes from 0 to 1, in a model of large things.
TEST(Parallels, AreWholeWhereTheLawIsSmooth) {
  Model model(1000);
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -1e5, -1e5, 1e5, 1e5);
  const VekMathPoint ends[] = {{-5e4, 0, 0}, {5e4, 0, 0}};
  VekCurve* const guide =
      model.factory->CreateNurbsCurve(MakeKnots(1, {0, 1}), 0, VekMathSetOfPoints(ends, 2), nullptr);
  // The spline through these five places has no corner in any of them, so none may end a piece.
  // The guide is 1e5 long for a parameter of 1, which makes slopes against the parameter look
  // enormous.
  const double at[] = {0, 0.25, 0.5, 0.75, 1}, distances[] = {7e3, 9e3, 7e3, 5e3, 7e3};
  VekParallelConnectTool& tool =
      model.Tool(1, model.factory->CreateSplineLaw(5, at, distances), model.factory->CreateLinearLaw(0, 0, 1, 1));
  const std::unique_ptr<VekConnect> blend = model.Create(guide, plane, tool);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 1);
}

// A parabola bends with the radius 10 at its vertex. Farther inside its parallel runs back between two cusps.
TEST(Parallels, TellWhereTheyRunBack) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekMathSetOfPoints poles(3);
  // These three poles give y = x² / 20 exactly, with x running evenly from -20 to 20.
  poles[0] = VekMathPoint(-20, 20, 0), poles[1] = VekMathPoint(0, -20, 0), poles[2] = VekMathPoint(20, 20, 0);
  VekCurve* const guide = model.factory->CreateNurbsCurve(MakeKnots(2, {0, 40}, {}), 0, poles, nullptr);
  const auto make = [&](double distance, int mode) {
    VekParallelConnectTool& tool = model.Tool(1, distance);
    tool.SetCheckTwist(mode);
    return model.Create(guide, plane, tool);
  };
  // The limit is sharp: 9.99 is just below the smallest radius of 10 and runs forward everywhere,
  // and 10.01 is refused.
  const std::unique_ptr<VekConnect> near = make(9.99, VekParallelConnectTool::kRefuseTwists);
  near->Run();
  EXPECT_EQ(near->GetNumberOfResults(), 1);
  EXPECT_THROW(make(10.01, VekParallelConnectTool::kRefuseTwists)->Run(), VekError::ThrowSmartPtr);

  const std::unique_ptr<VekConnect> blend = make(15, VekParallelConnectTool::kMarkTwists);
  blend->Run();
  ASSERT_EQ(blend->GetNumberOfResults(), 3);
  // The centre of curvature of the parabola y = x^2 / 20 is 10 (1 + x^2 / 100)^1.5 away.
  const double cusp = 10 * std::sqrt(std::pow(1.5, 2 / 3.) - 1);
  int rank = 0;
  for (blend->Beginning(); blend->Next(); ++rank) {
    // In this mode IsClosedResult marks the piece that runs back, the middle one of three. It
    // names its neighbours 0 and 2, while the others name none, which is told by -1 in both
    // places.
    EXPECT_EQ(blend->IsClosedResult(), rank == 1);
    int previous, next;
    EXPECT_EQ(blend->GetAdjacentResults(previous, next), rank == 1 ? 2 : 0);
    EXPECT_EQ(previous, rank == 1 ? 0 : -1);
    EXPECT_EQ(next, rank == 1 ? 2 : -1);
    VekCrvParam ends[2];
    int orientation;
    blend->GetPiece()->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    if (rank == 1) {
      // Index 0 asks for limits on the guide, so the cusps are checked where they arise, on the
      // parabola, and not where the parallel has them.
      EXPECT_NEAR(guide->EvalPoint(ends[0]).GetX(), -cusp, 1e-3);
      EXPECT_NEAR(guide->EvalPoint(ends[1]).GetX(), cusp, 1e-3);
    }
  }
}

// Inside a rounded corner a distant parallel turns back where the arc begins and where it ends, and nowhere else.
TEST(Parallels, TurnBackAtTheEndsOfAnArc) {
  Model model;
  VekMathGridOfPoints poles(2, 2);
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(400 * i - 200, 400 * j - 200, 0);
  VekSurface* const sheet =
      model.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
  // The corner turns left round the origin with the radius 5, so the left parallel at 8 runs back
  // along a quarter turn with the radius 3, 4.7 long. The right one never turns.
  VekCurve* const corner = model.RoundedCorner();
  for (const double distance : {8., 10., 15., 20.}) {
    SCOPED_TRACE(distance);
    VekParallelConnectTool& tool = model.Tool(0, distance);
    tool.SetCheckTwist(VekParallelConnectTool::kMarkTwists);
    const std::unique_ptr<VekConnect> blend = model.Create(corner, sheet, tool);
    ExpectParallel(*blend, corner, sheet, tool);
    // Shorter pieces would mean that a turn was told twice, or in a place where the arc has none.
    for (blend->Beginning(); blend->Next();) EXPECT_GT(MeasureLength(*blend->GetPiece()->GetGuide(1)), 1);
  }
}

// The same parabola in two halves: the parallels meet where both run back, and cross behind that.
TEST(Parallels, CanBeJoinedBehindABend) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekParallelConnectTool& tool = model.Tool(1, 15);
  tool.SetCheckTwist(VekParallelConnectTool::kMarkTwists);
  std::unique_ptr<VekConnect> halves[2];
  for (const int k : {0, 1}) {
    VekMathSetOfPoints poles(3);
    // Both halves of y = x² / 20 share the middle point (0, 0). The first takes the poles 0 to 2,
    // the second 2 to 4.
    const double x[] = {-20, -10, 0, 10, 20}, y[] = {20, 0, 0, 0, 20};
    for (int i = 0; i < 3; ++i) poles[i] = VekMathPoint(x[i + 2 * k], y[i + 2 * k], 0);
    VekCurve* const half = model.factory->CreateNurbsCurve(MakeKnots(2, {0, 20}, {}), 0, poles, nullptr);
    halves[k] = model.Create(half, plane, tool);
    halves[k]->Run();
    // At 15 each half has its cusp at 5.57 from the vertex, so it consists of one piece that runs
    // forward and one that runs back.
    ASSERT_EQ(halves[k]->GetNumberOfResults(), 2);
  }
  const auto join = [&](VekConnect* first, VekConnect* second) {
    return VekParallelUtilities::SmoothenConnectPieces(first, second, model.factory->GetToleranceObject());
  };
  // Joining a parallel with itself is refused and leaves it unchanged, so the join in the next
  // line still finds both pieces.
  EXPECT_EQ(join(halves[0].get(), halves[0].get()), E_FAIL);
  ASSERT_EQ(join(halves[0].get(), halves[1].get()), S_OK);
  for (const int k : {0, 1}) {
    // The parts behind the crossing are gone, also those that run back, and one piece stays on
    // each side. The operators are changed in place.
    ASSERT_EQ(halves[k]->GetNumberOfResults(), 1);
    halves[k]->Beginning(), halves[k]->Next();
    EXPECT_FALSE(halves[k]->IsClosedResult());
    const VekCurve* const contact = halves[k]->GetPiece()->GetGuide(1);
    // The normal of the parabola is 15 long at x^2 = 125, where it reaches the axis.
    const VekCrvParam inner = k == 0 ? contact->GetLimits().GetHigh() : contact->GetLimits().GetLow();
    EXPECT_LE(contact->EvalPoint(inner).DistanceTo({0, 16.25, 0}), 1e-3);
  }
  // Once joined they have no way back left to cut, and a second call says so.
  EXPECT_EQ(join(halves[0].get(), halves[1].get()), E_FAIL);
}

// Where they rest in the centre of the bend, they meet there.
TEST(Parallels, CanBeJoinedWhereTheyRest) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  // Half a thousandth more than the radius of the corner: the arc shrinks to a way back less than
  // 0.001 long, which is hard to tell from a point. Marking is switched on because a way back is
  // refused or told apart by mode.
  VekParallelConnectTool& tool = model.Tool(1, 5.0005);
  tool.SetCheckTwist(VekParallelConnectTool::kMarkTwists);
  for (const int split : {1, 2}) {  // a corner in one of the curves, or in both
    SCOPED_TRACE(split);
    // With 1 the first curve is just the line and the second holds the whole arc. With 2 the arc
    // is divided in its middle. In both cases what must be left is one line of 30 on each side.
    const std::unique_ptr<VekConnect> halves[2] = {model.Create(model.RoundedCorner(0, split), plane, tool),
                                                   model.Create(model.RoundedCorner(split, 4), plane, tool)};
    for (const auto& half : halves) half->Run();
    ASSERT_EQ(VekParallelUtilities::SmoothenConnectPieces(halves[0].get(), halves[1].get(),
                                                          model.factory->GetToleranceObject()),
              S_OK);
    for (const auto& half : halves) {
      ASSERT_EQ(half->GetNumberOfResults(), 1);
      half->Beginning(), half->Next();
      EXPECT_NEAR(MeasureLength(*half->GetPiece()->GetGuide(1)), 30, 1e-3);
    }
  }
}

// A bulb with a narrow neck: its inner parallel crosses itself there. Each piece ends within the loop.
TEST(Parallels, HoldNoLoops) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekMathSetOfPointsND uv(2);
  uv.AddPoint(std::array{-40., 0.}.data()), uv.AddPoint(std::array{-20., 3.}.data());
  // Goes round the centre (0, 40) clockwise, from the left of the neck over the top to its right,
  // in 23 points. The neck is 2 * 7.76 wide, so at 12 to the inside the two walls' parallels cross
  // in it.
  for (int degrees = -105; degrees >= -435; degrees -= 15)
    uv.AddPoint(std::array{30 * std::cos(degrees * VekPI / 180), 40 + 30 * std::sin(degrees * VekPI / 180)}.data());
  uv.AddPoint(std::array{20., 3.}.data()), uv.AddPoint(std::array{40., 0.}.data());
  VekPSpline* const guide = model.factory->CreatePSpline(uv, 0, 1, plane);
  // Clockwise means that the inside is on the right, hence side -1.
  const std::unique_ptr<VekConnect> blend = model.Create(guide, plane, model.Tool(-1, 12));
  blend->Run();
  ASSERT_EQ(blend->GetNumberOfResults(), 2);
  for (blend->Beginning(); blend->Next();) {
    const VekCurve* const contact = blend->GetPiece()->GetGuide(1);
    const double ends[2] = {contact->EvalPoint(contact->GetLimits().GetLow()).GetY(),
                            contact->EvalPoint(contact->GetLimits().GetHigh()).GetY()};
    // The inner parallel has the radius 18 round the height 40, so its top is at 58. Both pieces
    // go up to that place and begin below 20, near the neck. The order of the ends is left open.
    EXPECT_NEAR(std::max(ends[0], ends[1]), 58, 0.1);  // the top of the bulb
    EXPECT_LT(std::min(ends[0], ends[1]), 20);
  }
}

// The ends of a ring's parallel overlap by a hair, which counts as two loops. No sliver is left between their cuts.
TEST(Parallels, AreNotCutIntoSlivers) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  constexpr int kSteps = 48;
  VekMathSetOfPointsND uv(2);
  // The last of the 49 points repeats the first, so the ring is closed in place, but it is still a
  // curve with two ends, and so is its parallel.
  for (int i = 0; i <= kSteps; ++i)
    uv.AddPoint(std::array{20 * std::cos(Vek2PI * i / kSteps), 20 * std::sin(Vek2PI * i / kSteps)}.data());
  const std::unique_ptr<VekConnect> blend =
      model.Create(model.factory->CreatePSpline(uv, 0, 1, plane), plane, model.Tool(-1, 2));
  blend->Run();
  // The outer parallel has the radius 22. That it is cut at all shows that the overlap counts as a
  // loop; the lengths then show that the cuts lie well apart.
  EXPECT_GT(blend->GetNumberOfResults(), 1);
  for (blend->Beginning(); blend->Next();) EXPECT_GT(MeasureLength(*blend->GetPiece()->GetGuide(1)), 1);
}

// Where the parallel of a wave leaves a surface and soon comes back, each stretch is found.
TEST(Parallels, ReachSurfacesForAShortWay) {
  Model model;
  VekMathSetOfPoints poles(9);
  // Even poles stand at 4 and odd ones at -7, -5, -3 and -1, so that the troughs have different
  // depths and a border at any height cuts off another number of them.
  for (int k = 0; k < 9; ++k) poles[k] = VekMathPoint(10 * k, k % 2 == 0 ? 4 : k - 8, 0);
  VekCurve* const wave =
      model.factory->CreateNurbsCurve(MakeKnots(3, {0, 10, 20, 30, 40, 50, 60}, {1, 1, 1, 1, 1}), 0, poles, nullptr);
  constexpr int kPlaces = 10000;
  for (const int side : {-1, 1}) {
    std::vector<double> heights;
    for (int k = 0; k <= kPlaces; ++k) {
      VekCrvParam at;
      at.SetParam(double(k) / kPlaces, wave->GetLimits());
      VekMathVector along = wave->EvalFirstDeriv(at);
      along.Normalize();
      // The height of the parallel itself: the y of the unit vector to the left is the x of the
      // direction. It depends on no surface, which makes it an independent count for what follows.
      heights.push_back(wave->EvalPoint(at).GetY() + 2 * side * along.GetX());
    }
    const auto [lowest, highest] = std::minmax_element(heights.begin(), heights.end());
    // Moves a border through the whole range in steps of 0.1, so many of them just graze a crest
    // or a trough and leave a very short stretch.
    for (double border = *lowest + 0.05; border < *highest; border += 0.1)
      for (const bool isBelow : {false, true}) {
        SCOPED_TRACE(border);
        int stretches = 0;
        // Counts beginnings: a place on the wanted side whose predecessor is not, or which is the
        // first of all. The surface is the half plane below or above the border, so each beginning
        // must be one piece.
        for (size_t k = 0; k < heights.size(); ++k)
          stretches += (heights[k] < border) == isBelow && (k == 0 || (heights[k - 1] < border) != isBelow);
        VekSurface* const plane =
            model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, isBelow ? -100 : border, 100, isBelow ? border : 100);
        const std::unique_ptr<VekConnect> blend = model.Create(wave, plane, model.Tool(side, 2));
        blend->Run();
        EXPECT_EQ(blend->GetNumberOfResults(), stretches);
      }
  }
}

// At the distance of its radius the parallel of a circle rests in the centre, and so does that of a rounded corner.
TEST(Parallels, MayBePoints) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), 40);
  // In each case side 0 also gives the parallel on the other side. A circle thus has two pieces,
  // one of them the point, and the corner has three on each side: line, arc and line, where the
  // inner arc is the point.
  const struct {
    VekCurve* guide;
    VekSurface* surface;
    double distance;
    VekMathPoint point;
    int pieces = 2;
  } cases[] = {{model.Circle(20, {1, 2, 0}), plane, 20, {1, 2, 0}},
               {model.Circle(24, {0, 0, 32}), ball, std::hypot(24, 8), {0, 0, 40}},  // the pole
               {model.RoundedCorner(), plane, 5, {0, 0, 0}, 6}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const std::unique_ptr<VekConnect> blend = model.Create(c.guide, c.surface, model.Tool(0, c.distance));
    blend->Run();
    ASSERT_EQ(blend->GetNumberOfResults(), c.pieces);
    int points = 0;
    for (blend->Beginning(); blend->Next();) {
      VekGeometry* contact;
      int orientation;
      // GetGuide(1) gives curves, and there is none for a point. GetSupportContact answers any
      // geometry, so it is the one to ask when a parallel may have shrunk.
      blend->GetPiece()->GetSupportContact(1, contact, orientation);
      ASSERT_NE(contact, nullptr);
      const auto* const point = dynamic_cast<const VekPoint*>(contact);
      // Points carry the same mark as pieces that run back. A caller who wants to drop them needs
      // no further test.
      EXPECT_EQ(blend->IsClosedResult(), point != nullptr);
      if (!point) continue;
      ++points;
      EXPECT_LE(point->GetMathPoint().DistanceTo(c.point), 1e-3);
    }
    EXPECT_EQ(points, 1);
  }
}

// A stroke above a dome, whose image passes right beside the pole, or ends where the pole lies across it. Both images
// are great circles or nearly so, and their parallels are as straight.
TEST(Parallels, PassThePoleOfADome) {
  Model model;
  VekGeoFactory* const factory = model.factory;
  for (const double radius : {10., 100.}) {
    const double distance = radius / 10, end = 0.6 * radius;
    const VekMathPlane upright(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
    VekCurve* const profile = factory->CreateCircle(radius, upright, 0, VekPIBY2);
    // One and the same dome twice: as a sphere and as a profile turned round the axis. In both all
    // parameter lines meet in the pole.
    VekSurface* const domes[] = {
        factory->CreateSphere(VekMathAxis(), radius, 0, Vek2PI, 0, VekPIBY2),
        factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI)};
    // A great circle whose highest point lies y beside the axis is nearer to the pole than its y
    // by nothing, but a little farther on the straight way. Setting the straight distance to a
    // tenth of the radius gives y = 0.9987 of it, so the parallel hits the pole itself.
    const double aside = std::sqrt(1 - 0.0025) * distance;  // of the pole, at the distance
    for (VekSurface* const dome : domes)
      for (const double beside : {0.002, 0.01, 0.05, aside}) {
        SCOPED_TRACE(testing::Message() << radius << " " << beside);
        // The value is copied from the list unchanged, so comparing for equality is exact. In that
        // case the stroke is an arc of 0.002 that ends at its highest point, straight across from
        // the pole.
        const bool isShort = beside == aside;
        const double around = std::sqrt(radius * radius - beside * beside);
        const VekCurve* const stroke =
            isShort
                ? static_cast<VekCurve*>(factory->CreateCircle(
                      around, VekMathPlane(VekMathPoint(0, beside, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)),
                      VekPIBY2 - 0.002, VekPIBY2))
                : factory->CreateLine(VekMathPoint(-end, beside, 1.2 * radius), {end, beside, 1.2 * radius});
        const std::unique_ptr<VekProjectionCrvSur> images(
            VekCreateProjection(factory, model.newest, stroke, nullptr, dome, nullptr, nullptr, VekSkillRunNow));
        ASSERT_TRUE(images->NextCurve());
        VekPCurve* const image = images->GetPCurve();
        // Near the pole u turns quickly although the image is almost straight. It must not be
        // broken into masses of arcs for that, as each of them would slow the parallels down.
        EXPECT_LE(image->GetNumberOfArcs(), 250);
        double lengths[2];
        for (const int side : {1, -1}) {
          VekParallelConnectTool& tool = model.Tool(side, distance);
          lengths[side < 0] = ExpectParallel(*model.Create(image, dome, tool), image, dome, tool);
        }
        const double length = MeasureLength(*image);
        // A great circle has parallels that are shorter by half a percent at this distance, so 3
        // percent cover the true difference but not a detour round the pole or a lost half.
        for (const double own : lengths) EXPECT_NEAR(own, length, 0.03 * length);
      }
  }
}

// The parallel of one edge of a box runs over the next one: on both faces it lies on the same side, and they meet.
// Hills, and guides on them: each circle straight across the guide is followed round, and must meet the hills on the
// parallels alone.
TEST(Parallels, AreAllThere) {
  constexpr int kStations = 9, kSteps = 720;
  // The seed is fixed, so each run of the program sees the same forty surfaces and a failure can
  // be repeated by its number.
  std::mt19937 random(5);
  const auto pick = [&](double low, double high) { return std::uniform_real_distribution(low, high)(random); };
  int met = 0;
  for (int run = 0; run < 40; ++run) {
    SCOPED_TRACE(run);
    Model model;
    const double a = pick(2, 7), b = pick(2, 7), height = pick(2, 14), shift = pick(0, 6), distance = pick(2, 25);
    const auto hills = [=](double x, double y) {
      return height * std::sin(a * x / 100 + shift) * std::cos(b * y / 100);
    };
    VekSurface* const surface = MakeSplineSurface(
        model.factory, [&](double u, double v) { return VekMathPoint(100 * u, 100 * v, hills(100 * u, 100 * v)); }, 1,
        1, 24, 24);
    VekCurve* const guide = model.factory->CreatePLine(surface->CreateParam(pick(0, 1), pick(0, 1)),
                                                       surface->CreateParam(pick(0, 1), pick(0, 1)), surface);
    // Goes through right, both and left in turn.
    const int side = run % 3 - 1;
    VekParallelConnectTool& tool = model.Tool(side, distance);
    tool.SetCheckTwist(VekParallelConnectTool::kMarkTwists);
    const std::unique_ptr<VekConnect> blend = model.Create(guide, surface, tool);
    ExpectParallel(*blend, guide, surface, tool);
    for (int k = 0; k < kStations; ++k) {
      VekCrvParam at;
      at.SetParam((k + 0.5) / kStations, guide->GetLimits());
      const VekMathPoint centre = guide->EvalPoint(at);
      // The horizontal left of the guide and, square to it and to the guide, the direction that
      // points upwards. They span the plane across the guide, in which every place of the parallel
      // must lie.
      const VekMathVector along = guide->EvalFirstDeriv(at), left = VekMathVector(-along.GetY(), along.GetX(), 0),
                          up = along ^ left;
      // One turn on the circle with the distance as its radius, from the left over the top. Both
      // directions are divided by their lengths, since neither is a unit vector.
      const auto locate = [&](double angle) {
        return centre + left * (distance * std::cos(angle) / left.Norm()) +
               up * (distance * std::sin(angle) / up.Norm());
      };
      // Positive above the hills and negative below, taken from the formula and not from the
      // surface, so the check doesn't rest on the code it checks. A change of sign is a place of
      // the parallel.
      const auto evalHeight = [&](double angle) {
        const VekMathPoint place = locate(angle);
        return place.GetZ() - hills(place.GetX(), place.GetY());
      };
      for (int i = 0; i < kSteps; ++i) {
        double low = Vek2PI * i / kSteps, high = Vek2PI * (i + 1) / kSteps;
        const double before = evalHeight(low), after = evalHeight(high);
        constexpr double kGrazing = 0.01;  // of a step
        // Where the circle grazes the hills the height changes by less than a hundredth of the
        // step's length, and rounding decides whether there are places at all. Such steps are
        // passed over. An exact zero makes the product zero and is passed over too.
        if (!(before * after < 0) || std::fabs(before - after) < kGrazing * distance * Vek2PI / kSteps) continue;
        // Halving keeps the end whose height has the sign of the first one in low. After 40 times
        // a step of half a degree has shrunk to about 1e-14, so low is the place.
        for (int n = 0; n < 40; ++n) {
          const double middle = 0.5 * (low + high);
          (evalHeight(middle) * before > 0 ? low : high) = middle;
        }
        const VekMathPoint place = locate(low);
        const double x = place.GetX(), y = place.GetY();
        // Leaves out places within 0.01 of the border or beyond it, where the surface may end
        // first, and those on the side that was not asked for.
        if (std::min({x, y, 100 - x, 100 - y}) < 0.01 || (side != 0 && (place - centre) * left * side < 0)) continue;
        double least = 100;
        for (blend->Beginning(); blend->Next();)
          if (const VekCurve* const contact = blend->GetPiece()->GetGuide(1)) {
            const std::unique_ptr<VekDistanceMinPtCrv> op(VekCreateDistanceMin(
                model.factory, model.newest, place, const_cast<VekCurve*>(contact), VekSkillRunNow));
            least = std::min(least, op->GetDistance());
          }
        // Some piece must pass within 0.05. The margin is for the spline, which follows the
        // formula of the hills closely but not exactly.
        EXPECT_LE(least, 0.05) << k << " at " << x << " " << y;
        ++met;
      }
    }
  }
  // So many places have to be compared in all; otherwise the random hills would have been missed
  // by nearly all circles and the loops above would prove little.
  EXPECT_GT(met, 200);
}

// Over the ridge of a roof, whose parameters are no lengths. There the guide has a corner, too, and the parallels on
// both sides of it don't meet.
TEST(Parallels, TurnAtCreases) {
  for (const double scale : {1., 1000.}) {
    Model model(scale);
    VekMathGridOfPoints poles(3, 2);
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 2; ++j)
        poles(i, j) = VekMathPoint(50 * (i - 1) * scale, 100 * j * scale, i == 1 ? 20 * scale : 0);
    VekSurface* const roof =
        model.factory->CreateNurbsSurface(MakeKnots(1, {0, 1, 2}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
    VekPLine* const guide = model.factory->CreatePLine(roof->CreateParam(0.2, 0.3), roof->CreateParam(1.8, 0.6), roof);
    VekParallelConnectTool& tool = model.Tool(1, 5 * scale);
    const std::unique_ptr<VekConnect> blend = model.Create(guide, roof, tool);
    // From (-40, 30) to (40, 60) over the ridge the guide is 91.2 long, so 90 leaves room for what
    // the corner takes away.
    EXPECT_GT(ExpectParallel(*blend, guide, roof, tool), 90 * scale);
    EXPECT_EQ(blend->GetNumberOfResults(), 3);
  }
}

// The circle stands on a cylinder, in a plane through its axis: its centre is at the distance from all of it. Four
// others end there.
TEST(Parallels, MeetWhereOneRests) {
  Model model;
  // The guide is upright and 5 round a place of the cylinder. Each of its points has that place at
  // the distance 5, which makes the resting parallel, while the plane across the guide also meets
  // the cylinder elsewhere.
  VekSurface* const cylinder = model.factory->CreateCylinder(VekMathAxis(), 10, 0, 30, 0, Vek2PI);
  const VekMathPoint centre(10, 0, 10);
  VekCurve* const circle =
      model.factory->CreateCircle(5, VekMathPlane(centre, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)), 0, Vek2PI);
  const std::unique_ptr<VekConnect> blend = model.Create(circle, cylinder, model.Tool(0, 5));
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 5);
  int resting = 0, ending = 0;
  for (blend->Beginning(); blend->Next();) {
    const VekCurve* const contact = blend->GetPiece()->GetGuide(1);
    // A parallel that rests has no contact curve, which is how it is counted.
    resting += !contact;
    if (!contact) continue;
    const VekCrvLimits limits = contact->GetLimits();
    for (const VekCrvParam& end : {limits.GetLow(), limits.GetHigh()})
      ending += contact->EvalPoint(end).DistanceTo(centre) <= 1e-3;
  }
  EXPECT_EQ(resting, 1);
  EXPECT_EQ(ending, 4);
}

// The circle stands across a cylinder, round a point of it. Where it begins, other parallels cross the one that rests
// there, or just before.
TEST(Parallels, AreTheSameWhereverTheCircleBegins) {
  Model model;
  VekSurface* const cylinder = model.factory->CreateCylinder(VekMathAxis(), 10, 0, 30, 0, Vek2PI);
  const VekMathPlane across(VekMathPoint(10, 0, 10), VekMathVector(0, 1, 0), VekMathVector(-1, 0, 0));
  VekParallelConnectTool& tool = model.Tool(0, 5);
  // Starting at 1 is the general place, at 0 other parallels cross right at the start, and at 1e-5
  // just after it. The circle is whole in all three cases, so the total length may not depend on
  // it.
  for (const double from : {1.0, 0.0, 1e-5}) {
    VekCurve* const circle = model.factory->CreateCircle(5, across, from, from + Vek2PI);
    const std::unique_ptr<VekConnect> blend = model.Create(circle, cylinder, tool);
    blend->Run();
    double length = 0;
    for (blend->Beginning(); blend->Next();)
      if (const VekCurve* const contact = blend->GetPiece()->GetGuide(1)) length += MeasureLength(*contact);
    EXPECT_NEAR(length, 64.22, 0.05) << from;
  }
}

// Ordinary parts stand in special places: along axes, through centres, on borders.
TEST(Parallels, AreTheSameOnAlignedParts) {
  const AlignedModels models;
  VekLaw* const distance = models.factory->CreateConstantLaw(0, 1, 5);
  // Built directly and not by Model::Tool, because these models are of another type. It is
  // constant and has no mapping, so one tool serves all curves and surfaces.
  VekParallelConnectTool tool(models.newest, 0, distance, nullptr, 1, 0);
  tool.SetCheckTwist(VekParallelConnectTool::kMarkTwists);
  constexpr double kTouch = 0.3;  // of parallels that another branch just touches
  // Compare answers the names of the pairs whose lengths differ, so an empty list is what is
  // wanted, and a failure prints which parts are meant.
  EXPECT_EQ(models.Compare(&AlignedPart::curves, &AlignedPart::surfaces, kTouch,
                           [&](const AlignedPart&, VekCurve* curve, VekSurface* surface) {
                             const std::unique_ptr<VekConnect> blend = CreateParallel(models, curve, surface, tool);
                             blend->Run();
                             double length = 0;
                             for (blend->Beginning(); blend->Next();)
                               if (const VekCurve* const contact = blend->GetPiece()->GetGuide(1))
                                 length += MeasureLength(*contact);
                             return std::vector{length};
                           }),
            std::vector<std::string>());
}

TEST(Parallels, KeepTheirSideOnOtherFaces) {
  Model model;
  // Both faces share the x axis as their common edge: the top lies at z = 0, the front hangs below
  // it at y = 0.
  VekSurface* const top = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, 0, 50, 50);
  VekSurface* const front = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, -1}, 0, 0, 50, 50);  // its normal points to +y
  // The guide starts on the top and runs beyond its border down to y = -5. Its right parallel at 8
  // follows y = 11.06 - x / 2 and reaches the common edge at x = 22.1, where the front has to take
  // it up.
  VekPLine* const onTop = model.factory->CreatePLine(top->CreateParam(0, 20), top->CreateParam(50, -5), top);
  VekParallelConnectTool& tool = model.Tool(-1, 8);
  double ends[2] = {0, 0};
  for (VekSurface* const face : {top, front}) {
    // Tells that the guide belongs to the top. The side is then judged by the normal of the top
    // for the front as well; the front's own normal points elsewhere.
    tool.SetOriginCurveSupport(top, 1);
    const std::unique_ptr<VekConnect> blend = model.Create(onTop, face, tool);
    blend->Run();
    ASSERT_EQ(blend->GetNumberOfResults(), 1) << (face == front);
    blend->Beginning(), blend->Next();
    const VekCurve* const contact = blend->GetPiece()->GetGuide(1);
    for (const VekCrvParam& end : {contact->GetLimits().GetLow(), contact->GetLimits().GetHigh()}) {
      const VekMathPoint place = contact->EvalPoint(end);
      // Of the two ends the one on the common edge counts, where y and z are both zero. If none
      // lies there the entry stays 0 and the check below fails.
      if (std::hypot(place.GetY(), place.GetZ()) < 1e-3) ends[face == front] = place.GetX();
    }
  }
  EXPECT_GT(ends[0], 10);
  EXPECT_NEAR(ends[0], ends[1], 1e-3);
}

// At a wall on the surface, and at a place of the guide, whatever curve comes with it. Hosts' parallels do the same.
TEST(Parallels, BeginWhereTheCallerSays) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekPLine* const line = model.factory->CreatePLine(plane->CreateParam(-50, 3), plane->CreateParam(50, 3), plane);
  VekPLine* const wall = model.factory->CreatePLine(plane->CreateParam(10, -50), plane->CreateParam(10, 50), plane);
  Unrolled distance(model.factory->CreateConstantLaw(0, 1, 7), true);
  VekParallelConnectTool hosted(model.newest, &distance, nullptr, 0);
  // Declared outside the loop, because the last operator is used again at the end, and after the
  // tools, so that it is destroyed before them.
  std::unique_ptr<VekConnect> blend;
  for (VekParallelConnectTool* const of : {&hosted, &model.Tool(0, 7)}) {
    SCOPED_TRACE(of == &hosted);
    const double low = line->GetLimits().GetLowParam();
    // A start consists of the parameter on the guide and the two on the surface. This one is near
    // the wall but not on it: the parallel at y = 10 crosses x = 10, which is 60 along the guide.
    double start[3] = {low + 55, 7, 11}, param = wall->GetLimits().GetLowParam() + 60;
    uchar isUnmoved = 1;
    blend = model.Create(line, plane, *of);
    // With 1 the start is moved along the wall, so the guide's parameter may change, here from 55
    // to 60. The flag tells that the start was moved.
    ASSERT_TRUE(blend->ReportInit(wall, 1, start, param, isUnmoved, nullptr));
    EXPECT_EQ(isUnmoved, 0);
    EXPECT_NEAR(start[0], low + 60, 1e-3);
    EXPECT_NEAR(start[1], 10, 1e-3);
    EXPECT_NEAR(start[2], 10, 1e-3);
    for (VekCurve* const with : {static_cast<VekCurve*>(nullptr), static_cast<VekCurve*>(wall)}) {
      start[0] = low + 70, start[1] = 19, start[2] = 11;
      // With 0 the guide's parameter is held at 70, and the place is searched on the surface: (20,
      // 10). The curve that comes along has no influence, so none and the wall give the same.
      ASSERT_TRUE(blend->ReportInit(with, 0, start, param, isUnmoved, nullptr)) << (with == wall);
      EXPECT_EQ(start[0], low + 70);
      EXPECT_NEAR(start[1], 20, 1e-3);
      EXPECT_NEAR(start[2], 10, 1e-3);
    }
    blend->Run();
    // The tool of the second pass asks for both sides, but a start has been reported, and the run
    // follows that one parallel alone.
    EXPECT_EQ(blend->GetNumberOfResults(), 1);
  }

  // Differs from what Model::Tool makes in the fifth argument, which is 0 here and 1 there. Run
  // has to refuse it.
  VekParallelConnectTool tool(model.newest, 1, model.factory->CreateConstantLaw(0, 1, 7), nullptr, 0, 0);
  EXPECT_THROW(model.Create(line, plane, tool)->Run(), VekError::ThrowSmartPtr);
  // The comma steps to the first piece before it is asked for. A parallel joins its guide to a
  // curve without any surface between them, so the request for one throws.
  VekConnectPieceCx2* piece = (blend->Beginning(), blend->Next(), blend->GetPiece());
  VekSurface* none = nullptr;
  int status = 0;
  EXPECT_THROW(piece->CreateSurface(none, status, {}, {}, 1, 0, nullptr), VekError::ThrowSmartPtr);
}

// The border of a face begins on the guide, and that is where the caller lets the search begin.
TEST(Parallels, BeginOnABorderThatLeavesTheirGuide) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekPLine* const line = model.factory->CreatePLine(plane->CreateParam(-50, 3), plane->CreateParam(50, 3), plane);
  VekPLine* const border = model.factory->CreatePLine(plane->CreateParam(10, 3), plane->CreateParam(10, 50), plane);
  const double corner = border->GetLimits().GetLowParam();
  const std::unique_ptr<VekConnect> blend = model.Create(line, plane, model.Tool(0, 7));
  // The border starts on the guide itself, and the search for its parameter begins in that very
  // corner, where the distance is zero and gives no direction. The place given on the surface is
  // already right.
  double start[3] = {line->GetLimits().GetLowParam() + 60, 10, 10}, param = corner;
  uchar isUnmoved;
  ASSERT_TRUE(blend->ReportInit(border, 1, start, param, isUnmoved, nullptr));
  // The parallel crosses the border 7 from its start, so the parameter must have left the corner.
  EXPECT_NEAR(param, corner + 7, 1e-3);
}

// Wherever on the border the caller lets the search begin, it does not lead over to the other side of the guide.
TEST(Parallels, StartsStayOnTheirSideOfTheGuide) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekPLine* const line = model.factory->CreatePLine(plane->CreateParam(-50, 3), plane->CreateParam(50, 3), plane);
  VekPLine* const border = model.factory->CreatePLine(plane->CreateParam(10, -50), plane->CreateParam(10, 50), plane);
  const double low = border->GetLimits().GetLowParam();
  for (const double from : {0., 30., 60., 100.})
    for (const double side : {-1., 1.}) {
      const std::unique_ptr<VekConnect> blend = model.Create(line, plane, model.Tool(0, 7));
      // The place given in start is on the wanted side, at y = 10 or -4, while the parameter on
      // the border may be anywhere from one end to the other. Both can contradict each other, and
      // the place decides.
      double start[3] = {line->GetLimits().GetLowParam() + 55, 5, 3 + 7 * side}, param = low + from;
      uchar isUnmoved;
      ASSERT_TRUE(blend->ReportInit(border, 1, start, param, isUnmoved, nullptr));
      EXPECT_NEAR(start[2], 3 + 7 * side, 1e-3) << from;
      // The border starts at y = -50, so the guide crosses it at 53 and the parallels at 46 and
      // 60. From 0 the search for the upper one has to pass the guide, and from 100 that for the
      // lower one.
      EXPECT_NEAR(param, low + 53 + 7 * side, 1e-3) << from;
    }
}

// The wall has a door where the parallel passes: only the oldest rules take a place there.
TEST(Parallels, BeginOnThePartThatTheCallerNames) {
  Model model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekPLine* const line = model.factory->CreatePLine(plane->CreateParam(-50, 3), plane->CreateParam(50, 3), plane);
  VekPLine* const wall = model.factory->CreatePLine(plane->CreateParam(10, -50), plane->CreateParam(10, 50), plane);
  const double low = wall->GetLimits().GetLowParam();
  // The named part ends at 55, where y is 5, and the parallel crosses the wall at 60. The search
  // begins inside the part, at 54, but what it finds is outside.
  const VekCrvLimits part(wall->CreateParam(low), wall->CreateParam(low + 55));
  for (const bool isNewest : {true, false}) {
    const std::unique_ptr<VekConnect> blend = model.Create(line, plane, model.Tool(0, 7));
    // Without a configuration the operator keeps the oldest behaviour, which accepts the place.
    // With the one it got from the model it answers false.
    if (!isNewest) blend->SetSoftwareConfiguration(nullptr);
    double start[3] = {line->GetLimits().GetLowParam() + 60, 10, 9}, param = low + 54;
    uchar isUnmoved;
    EXPECT_EQ(blend->ReportInit(wall, 1, start, param, isUnmoved, &part), !isNewest);
  }
}

// What a neighbour's parallel may gape by is bridged, smoothly; more is not.
TEST(Parallels, EndInAPointNearby) {
  for (const double scale : {1., 0.001}) {
    Model model(scale);
    const double s = scale, resolution = model.factory->GetResolution();
    VekSurface* const plane = model.Plane({0, 0, 0}, {s, 0, 0}, {0, s, 0}, -100 * s, -100 * s, 100 * s, 100 * s);
    const VekMathPoint poles[] = {{-50 * s, 3 * s, 0}, {0, 23 * s, 0}, {50 * s, 3 * s, 0}};
    VekNurbsCurve* const guide =
        model.factory->CreateNurbsCurve(MakeKnots(2, {0, 1}), 0, VekMathSetOfPoints(poles, 3), nullptr);
    VekParallelConnectTool& tool = model.Tool(1, 7 * s);
    const std::unique_ptr<VekConnect> whole = model.Create(guide, plane, tool);
    whole->Run();
    ASSERT_EQ(whole->GetNumberOfResults(), 1);
    whole->Beginning(), whole->Next();
    const VekConnectPieceCx2& known = *whole->GetPiece();
    // Each end is a set of numbers in the order guide parameter, u, v. How many there are is asked
    // of the piece, and the arrays are sized for it before they are filled.
    std::vector<double> ends[2] = {std::vector<double>(size_t(known.GetDimension())),
                                   std::vector<double>(size_t(known.GetDimension()))};
    known.GetEndPoints(ends[0].data(), ends[1].data());
    for (const double gap : {0.3, 30.}) {
      SCOPED_TRACE(testing::Message() << scale << " " << gap);
      // Shifts the known end across the parallel by 0.3 or by 30, in units of the scale. The
      // guide's parameter stays as it was.
      const double point[3] = {ends[1][0], ends[1][1], ends[1][2] + gap * s};
      const std::unique_ptr<VekConnect> blend = model.Create(guide, plane, tool);
      // Has to be set before Run, which compares the end it reaches with this point.
      blend->SetPointingPoint(point);
      blend->Run();
      ASSERT_EQ(blend->GetNumberOfResults(), 1);
      blend->Beginning(), blend->Next();
      std::vector<double> first(ends[0]), last(first);
      blend->GetPiece()->GetEndPoints(first.data(), last.data());
      // The small gap is closed by bending the end, and the operator says so. The large one leaves
      // the parallel as if no point had been given. In neither case may the first end move.
      EXPECT_EQ(blend->HasPointingDeformation(), gap < 1);
      EXPECT_NEAR(last[1], ends[1][1], resolution);
      EXPECT_NEAR(last[2], ends[1][2] + (gap < 1 ? gap * s : 0), resolution);
      EXPECT_NEAR(first[2], ends[0][2], resolution);
    }

    // Both ends, the first one along the guide of the neighbour.
    VekConnectPieceCx2& piece = *whole->GetPiece();
    VekCrvParam places[2];
    int orientation;
    piece.GetSupportCurveLimits(places[0], places[1], orientation, 1);
    // Targets on the surface, a tenth below the first end and a tenth above the last, so the two
    // corrections go in opposite directions.
    const VekSurParam targets[2] = {plane->CreateParam(ends[0][1], ends[0][2] - 0.1 * s),
                                    plane->CreateParam(ends[1][1], ends[1][2] + 0.1 * s)};
    const VekMathVector along = piece.GetGuide(1)->EvalFirstDeriv(places[0]);
    // The wanted direction at the first end, turned slightly by raising its second component by
    // 0.01. It must be met together with the place.
    const double turned[2] = {along.GetX(), along.GetY() + 0.01};
    // A call with a place but no target has nothing to move and still succeeds, so it may precede
    // the real one without spoiling it.
    EXPECT_EQ(piece.DeformTracks(&places[0], nullptr, nullptr, nullptr, 0, 0, nullptr, nullptr), 1);
    ASSERT_EQ(piece.DeformTracks(&places[0], &targets[0], &places[1], &targets[1], 0, 0, turned, nullptr), 1);
    const VekCurve& contact = *piece.GetGuide(1);
    for (const size_t k : {0, 1})
      EXPECT_LE(contact.EvalPoint(places[k]).DistanceTo(plane->EvalPoint(targets[k])), resolution);
    EXPECT_NEAR(contact.EvalFirstDeriv(places[0]).GetY(), turned[1], 1e-6);
  }
}

TEST(Parallels, CanBeReplayed) {
  CheckReplay("VekConnectCrvSur", [](bool isFirst) {
    Model model;
    VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    // Both calls draw the same model but for the end of the law, 10 in one and 11 in the other, so
    // that the two inputs can be told apart.
    VekLaw* const distance = model.factory->CreateLinearLaw(0, 5, 1, isFirst ? 10 : 11);
    VekCurve* const line = model.factory->CreateLine(VekMathPoint(-50, 3, 0), VekMathPoint(50, 3, 0));
    VekLaw* const mapping =
        model.factory->CreateLinearLaw(line->GetLimits().GetLowParam(), 0, line->GetLimits().GetHighParam(), 1);
    model.Create(line, plane, model.Tool(1, distance, mapping))->Run();
  });
}

namespace {

// Rays that leave a circle straight, 90 long, and none before its parameter 2.
class Radial : public HostFunction<VekGeodesicRayFunction> {
 public:
  explicit Radial(double radius) : radius_(radius) {}
  bool ComputeGeodesicRay(double w, VekMathSetOfPointsND*& points, VekMathSetOfPointsND*& records) override {
    // A refusal leaves both pointers as they were, and the ray counts as missing. The sets of a
    // successful ray are handed over and end up with the test, which deletes them.
    if (w < 2) return false;
    points = new VekMathSetOfPointsND(3), records = new VekMathSetOfPointsND(6);
    const double x = std::cos(w / radius_), y = std::sin(w / radius_);
    for (const double length : {30., 60., 90.}) {
      points->AddPoint(std::array{(radius_ + length) * x, (radius_ + length) * y, 0.}.data());
      records->AddPoint(std::array{0., 0., x, y, 0., 0.}.data());
    }
    return true;
  }
  void RegisterRayResult(double, bool) override { ++count; }
  void SetRayFaces(const VekListPtrVekFace&) override {}
  int count = 0;

 private:
  const double radius_;
};

}  // namespace

// Ten times as far apart at their ends: more are cast between them, as close as allowed.
TEST(Parallels, CastMoreRaysWhereTheySpread) {
  Model model;
  // At the end of the rays the radius is 90 larger: from 10 it grows to 100, ten times, and from
  // 1000 to 1090, hardly at all. The same samples thus need many rays between them or none.
  for (const double radius : {10., 1000.}) {
    VekCircle* const circle = model.Circle(radius);
    VekCrvLimits limits = circle->GetLimits();
    Radial rays(radius);
    VekRawColldouble samples;
    // Five samples, 0 to 20 in steps of 5. The first lies before 2 and fails, so the beginning of
    // the usable rays has to be searched between 0 and 5.
    for (double w = 0; w <= 20; w += 5) samples.Append(w);
    VekListPtrVekFace faces;
    VekGeodesicAutoParallelComputer computer(model.newest, model.factory, nullptr, circle, limits, 1, 1, nullptr, &rays,
                                             samples, 5, faces);
    computer.Run();
    VekListPtrVekMathSetOfPointsND points, records;
    computer.GetResult(points, records);
    // Each ray that was registered has an entry, also those that failed, so both numbers must
    // agree.
    EXPECT_EQ(points.Size(), rays.count);
    double last = -1;
    int usable = 0;
    for (int i = 1; i <= points.Size(); ++i) {
      // Takes over both sets, which are deleted at the end of each pass, before the check for a
      // missing ray can skip the rest. The lists count from 1.
      const std::unique_ptr<VekMathSetOfPointsND> own[] = {std::unique_ptr<VekMathSetOfPointsND>(points[i]),
                                                           std::unique_ptr<VekMathSetOfPointsND>(records[i])};
      if (!points[i]) continue;
      // Recovers the parameter from the angle of the first point. At most this is 20 / 10 = 2 on
      // the small circle, below half a turn, so the angle is unique.
      const double w = radius * std::atan2((*points[i])[0][1], (*points[i])[0][0]);
      // Rays that were added later must stand between their neighbours and not at the end of the
      // list.
      EXPECT_GT(w, last);
      last = w, ++usable;
    }
    // The first one at 2, found in tenths of a step, and four samples; in each gap those that halve it down to 1.
    EXPECT_EQ(usable, radius == 10 ? 5 + 3 + 3 * 7 : 5);
  }
}

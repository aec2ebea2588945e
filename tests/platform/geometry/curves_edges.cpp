// Edge curves: parameters carried between confused curves, seams, gaps, points, and members merged later.
#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <thread>

#include "MakeKnots.h"
#include "TemporaryFolder.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekEdgeCurveIterator.h"
#include "VekEllipse.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeometricObjectsInputError.h"
#include "VekIdentityMapX.h"
#include "VekIntCurve.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekLinearMapX.h"
#include "VekLists.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekPCircle.h"
#include "VekPCurveEquation.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekProjectCrvSurMapX.h"
#include "VekSaveContainer.h"
#include "VekSetOfPointsMapX.h"
#include "VekSimCurve.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"

namespace {

// Each test gets a fixture, and so a container, of its own. The surfaces are made by member
// initializers that use factory, so factory must stay declared before them. Curves made in the
// tests are not deleted singly; the destructor closes the container.
class EdgeCurves : public testing::Test {
 protected:
  VekGeoFactory* factory = VekCreateOzmContainer();
  VekGeoFactoryProtected* maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  ~EdgeCurves() override { VekCloseOzmContainer(factory); }

  // The parameter u measures length around the cylinder of radius 2, so a full turn is 2 * 2 PI =
  // 4 PI. This is where the 4 * VekPI of the tests comes from. The plane below cuts the cylinder
  // at height 1.
  VekCylinder* cylinder = factory->CreateCylinder(VekMathAxis(), 2, -3, 5, 0, Vek2PI);
  VekPlane* plane = factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 1), VekMathVector(0, 0, 1)));

  // A wave at height z in space, with its own speed along it: t = x^power.
  VekSplineCurve* Wave(double z, double power) {
    // The 61 points run from x = 1 to x = 4, so the parameters run from 1 to 4^power, for instance
    // to 8 with power 1.5. Waves of equal z pass through the same points whatever their power, and
    // x^p on one matches x^q on the other.
    VekMathSetOfPointsND points(3);
    std::vector<double> params;
    for (int i = 0; i <= 60; ++i) {
      const double x = 1 + i / 20., row[3] = {x, std::sin(2 * x), z};
      points.AddPoint(row);
      params.push_back(std::pow(x, power));
    }
    return factory->CreateSpline(points, 0, 1, 2, params.data());
  }
  // Points at matching parameters are one, and parameters return.
  void ExpectCarriesPoints(const VekEdgeCurve* edge, double gap) {
    // Goes from the edge curve to one member, on to another and back, over all ordered pairs, a
    // curve with itself included. The distance may reach gap, but the parameter must return within
    // 1e-9 even where the curves lie apart. A failed ASSERT leaves only this helper, not the
    // calling test.
    const VekCrvLimits limits = edge->GetMaxLimits();
    for (const VekCurve* from = edge->GetNextCurve(nullptr); from; from = edge->GetNextCurve(from))
      for (const VekCurve* to = edge->GetNextCurve(nullptr); to; to = edge->GetNextCurve(to))
        for (int i = 0; i <= 20; ++i) {
          VekCrvParam onEdge, a, b, again;
          onEdge.SetParam(i / 20., limits);
          ASSERT_EQ(edge->GetEquivalentParam(onEdge, edge, from, a), 0);
          ASSERT_EQ(edge->GetEquivalentParam(a, from, to, b), 0);
          ASSERT_EQ(edge->GetEquivalentParam(b, to, from, again), 0);
          EXPECT_LT(from->EvalPoint(a).DistanceTo(to->EvalPoint(b)), gap);
          EXPECT_NEAR(again.GetParam(), a.GetParam(), 1e-9);
        }
  }
};

TEST_F(EdgeCurves, CarryParametersBetweenCylinderAndPlane) {
  for (const bool reversed : {false, true}) {
    // Only the line is turned round; the circle keeps its direction. Since u = 0 and u = 4 PI are
    // the same place, the starts coincide either way, which the ASSERT on the distance confirms
    // before the edge is made.
    const VekSurParam start = cylinder->CreateParam(reversed ? 4 * VekPI : 0, 1);
    const VekSurParam end = cylinder->CreateParam(reversed ? 0 : 4 * VekPI, 1);
    VekPLine* onCylinder = factory->CreatePLine(start, end, cylinder);
    VekPCircle* onPlane = factory->CreatePCircle(2, plane->CreateParam(0, 0), plane);
    VekMathPoint first = onCylinder->EvalPoint(onCylinder->GetStartLimit());
    ASSERT_LT(first.DistanceTo(onPlane->EvalPoint(onPlane->GetStartLimit())), 1e-12);
    VekIntCurve* edge = maker->CreateIntCurve(onCylinder, onPlane);
    ASSERT_NE(edge, nullptr);
    EXPECT_EQ(edge->GetOrientation(onPlane), reversed ? -1 : 1);
    EXPECT_NEAR(edge->GetMaxGap(), 0, 1e-12);
    ExpectCarriesPoints(edge, 1e-12);
    EXPECT_EQ(edge->Check(), 0);
    EXPECT_EQ(edge->GetCurveOn(plane), onPlane);
    EXPECT_EQ(edge->GetOtherPCurve(onPlane), onCylinder);
    // The canonical member stands behind the wrapper.
    VekCrvLimits limits = edge->GetLimits();
    int orientation = 1;
    EXPECT_EQ(edge->GetBasicCurve(limits, orientation), onCylinder);
    EXPECT_TRUE(edge->HasMathCurve());
    // The mapping is a function, whichever way it stands.
    const std::unique_ptr<VekMapX> back(edge->CreateMapX(onPlane, onCylinder));
    EXPECT_EQ(back->GetRefCurve(), onPlane);
    // GetMapX leads from the canonical line to the circle and back leads from the circle to the
    // line, so the two together must return 3. The slope is -1 when the line is reversed, hence
    // the absolute value.
    EXPECT_NEAR(back->Eval(edge->GetMapX(onPlane)->Eval(3.)), 3, 1e-12);
    EXPECT_NEAR(std::fabs(back->EvalFirstDeriv(3)), 1, 1e-12);
  }
}

TEST_F(EdgeCurves, MapCurvesOfUnlikeSpeedTrueToThePoints) {
  VekSplineCurve *a = Wave(0, 1), *b = Wave(1e-3, 1.5);
  VekMergedCurve* edge = maker->CreateMergedCurve(a);
  ASSERT_EQ(edge->MergeCurve(a, a->GetLimits(), b, b->GetLimits(), nullptr, 2e-3), 0);
  // The parameters are related by t -> t^1.5, which no linear mapping can follow, so the curves
  // need a mapping through points.
  EXPECT_EQ(edge->GetMapX(b)->GetMapType(), VekMapXSetOfPoints);
  ExpectCarriesPoints(edge, 1.2e-3);
  EXPECT_NEAR(edge->ComputeMaxGap(), 1e-3, 2e-4);

  // Exact pairs and a projection agree with x = t^(2/3).
  VekMathSetOfPointsND pairs(2);
  for (double x : {1., 2., 4.}) {
    const double row[2] = {x, std::pow(x, 1.5)};
    pairs.AddPoint(row);
  }
  const VekSetOfPointsMapX map(a, a->GetLimits(), b, b->GetLimits(), 2e-3, &pairs);
  // A given pair must come back exactly, without rounding. Between the three pairs (1, 1), (2,
  // 2.83) and (4, 8) the values come from the curves themselves and need only be near.
  EXPECT_EQ(map.Eval(2.), std::pow(2, 1.5));
  for (double x = 1; x <= 4; x += 0.1) EXPECT_NEAR(map.Eval(x), std::pow(x, 1.5), 0.02) << x;
}

// The same ellipse, nearly at rest at its start: halfway in parameters it is far behind, beyond a sharp bend.
TEST_F(EdgeCurves, MapCurvesRoundABend) {
  VekCurve* const ellipse = factory->CreateEllipse(10, 2, VekMathPlane(), 0, 5);
  VekSurface* const wall =
      factory->CreateTabulatedCylinder(ellipse, ellipse->GetLimits(), VekMathDirection(0, 0, 1), -5, 5);
  // u = 0.1 t + 0.9 t^2 / end runs from 0 to end like the ellipse's own parameter, but at a tenth
  // of its speed at first. At t = end / 2 it has only reached 0.275 end.
  const double end = ellipse->GetLimits().GetHighParam(), u[] = {0, 0.1, 0.9 / end}, v[] = {0};
  const VekMathPolynomX fu(2, u), fv(0, v);
  VekCurve* const copy = factory->CreatePCurveEquation(&fu, &fv, 0, end, 0, end, wall);
  VekSetOfPointsMapX map(ellipse, ellipse->GetLimits(), copy, copy->GetLimits(), 0, nullptr);
  EXPECT_LT(map.ComputeMaxGap(), 1e-3);
}

TEST_F(EdgeCurves, MapCurvesWhoseSpeedsJump) {
  // Two polylines along the same corners, each with speeds of its own; the second has more knots.
  const VekMathPoint corners[] = {{0, 0, 0}, {30, 0, 0}, {50, 40, 0}, {100, 40, 10}};
  const auto create = [&](const std::vector<double>& knots, const std::vector<double>& along) {
    const int n = static_cast<int>(knots.size());
    VekMathSetOfPoints poles(n);
    for (int i = 0; i < n; ++i) {
      // The whole part of along picks the side and the rest the place on it: 1.4 is 40 percent of
      // the way from (30, 0, 0) to (50, 40, 0), that is (38, 16, 0). The last corner, 3, must
      // count as the end of side 2, or corners would be read past its end.
      const int side = std::min(2, static_cast<int>(along[i]));
      poles.Set(i, corners[side] + (corners[side + 1] - corners[side]) * (along[i] - side));
    }
    return factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
  };
  VekCurve* a = create({0, 50, 70, 100}, {0, 1, 2, 3});
  // Between the parameters 55 and 56 this curve covers 0.6 of the second side, after taking 35 for
  // the first 0.4. The corners lie on knots of both curves, so the true mapping is linear between
  // knots and can be met almost exactly.
  VekCurve* b = create({0, 10, 20, 55, 56, 90}, {0, 0.8, 1, 1.4, 2, 3});
  for (const auto& [first, second] : {std::pair(a, b), {b, a}}) {
    const VekSetOfPointsMapX map(first, first->GetLimits(), second, second->GetLimits(), 1e-3, nullptr);
    double worst = 0;
    for (double t = first->GetLimits().GetLowParam(); t <= first->GetLimits().GetHighParam(); t += 0.01)
      worst = std::max(
          worst,
          first->EvalPoint(first->CreateParam(t)).DistanceTo(second->EvalPoint(second->CreateParam(map.Eval(t)))));
    EXPECT_LT(worst, 1e-6);
  }
}

// Given pairs need not be feet. Where the curves are a little farther apart than was said, the mapping stays even.
TEST_F(EdgeCurves, KeepGivenPairsEven) {
  const auto create = [&](double x) {
    return factory->CreateCircle(50, VekMathPlane(VekMathPoint(x, 0, 0), VekMathVector(0, 0, 1)), 0, 3);
  };
  VekCurve* a = create(0);
  const VekCrvLimits limits = a->GetLimits();
  VekMathSetOfPointsND pairs(2);
  for (int i = 0; i <= 30; ++i) {
    // The circles differ by a shift alone, so points at equal parameters are exactly shift apart,
    // and the pairs (t, t) describe an even mapping. The nearest point is closer wherever the
    // shift is not radial, so these pairs are mostly not feet.
    const double t = std::lerp(limits.GetLowParam(), limits.GetHighParam(), i / 30.), row[2] = {t, t};
    pairs.AddPoint(row);
  }
  for (const double shift : {1.6e-3, 1.7e-3, 1.8e-3, 1.9e-3, 2e-3}) {
    VekCurve* b = create(shift);
    // The distance given here, 1.5e-3, is below each of the shifts tried. The mapping must still
    // stay close to the pairs: 1.2 * shift leaves little room for drifting along the circle
    // between them.
    const VekSetOfPointsMapX map(a, limits, b, b->GetLimits(), 1.5e-3, &pairs);
    for (double t = limits.GetLowParam(); t <= limits.GetHighParam(); t += 1e-2)
      ASSERT_LT(a->EvalPoint(a->CreateParam(t)).DistanceTo(b->EvalPoint(b->CreateParam(map.Eval(t)))), 1.2 * shift);
  }
}

TEST_F(EdgeCurves, MeasureTheGapOfAShortPiece) {
  // A line that leaves its neighbour for a thousandth of its length.
  const double knots[] = {0, 61.7, 61.75, 61.8, 100}, heights[] = {0, 0, 0.4, 0, 0};
  // Degree 1 with doubled end knots gives five control points, one at each knot. As x equals the
  // knot there, the parameter of the spiked curve is its x, and the peak of 0.4 stands at 61.75.
  const int multiplicities[] = {2, 1, 1, 1, 2};
  VekKnotVector vector(1);
  vector.SetNonUniformKnotVector(1, 5, knots, multiplicities);
  VekMathSetOfPoints poles(5);
  for (int i = 0; i < 5; ++i) poles.Set(i, VekMathPoint(knots[i], heights[i], 0));
  VekCurve* spiked = factory->CreateNurbsCurve(vector, 0, poles, nullptr);
  VekCurve* line = factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  // Both orders are tried because the spike's knots belong to the first curve in one case and to
  // the second in the other. Even samples more than 0.1 apart could miss the spike altogether.
  for (const auto& [first, second] : {std::pair(spiked, line), {line, spiked}})
    EXPECT_NEAR(maker->CreateMergedCurve(first, first->GetLimits(), second, second->GetLimits())->GetMaxGap(), 0.4,
                1e-3);
}

TEST_F(EdgeCurves, MapEachArcAtItsSpeed) {
  // Two descriptions of one line. The second is ahead at one of its two hundred knots.
  constexpr int kPoints = 200;
  VekCurve* curves[2];
  for (const int i : {0, 1}) {
    VekMathSetOfPointsND places(3);
    std::vector<double> params;
    for (int k = 0; k <= kPoints; ++k) {
      // Point 105 of the second curve lies at 105.4, so on average it moves 1.4 per unit of
      // parameter just before that knot and 0.6 just after it. The mapping has to make up for this
      // locally.
      const double place[3] = {k + (i == 1 && k == 105 ? 0.4 : 0), 0, 0};
      places.AddPoint(place), params.push_back(k);
    }
    curves[i] = factory->CreateSpline(places, 0, 1, 2, params.data());
  }
  VekMergedCurve* const edge = maker->CreateMergedCurve(curves[0], curves[1]);
  // The checked range surrounds the displaced point at steps finer than the knots, so an error
  // inside an arc shows too. Both curves lie on the x axis, so comparing x is enough.
  for (double t = 95; t < 115; t += 0.1) {
    VekCrvParam there;
    edge->GetEquivalentParam(curves[0]->CreateParam(t), curves[0], curves[1], there);
    EXPECT_NEAR(curves[1]->EvalPoint(there)[0], curves[0]->EvalPoint(curves[0]->CreateParam(t))[0], 2e-3);
  }
}

TEST_F(EdgeCurves, SeamsKeepTheirTwoSidesApart) {
  VekPLine* low = factory->CreatePLine(cylinder->CreateParam(0, -3), cylinder->CreateParam(0, 5), cylinder);
  VekPLine* high =
      factory->CreatePLine(cylinder->CreateParam(4 * VekPI, -3), cylinder->CreateParam(4 * VekPI, 5), cylinder);
  VekMergedCurve* seam = maker->CreateMergedCurve(low, high);
  // Both lines lie on one surface and at the same place in space, so the surface alone does not
  // tell them apart. The number does: it counts from 1 in the order of merging, and past the last
  // one the answer is null.
  EXPECT_EQ(seam->GetCurveOn(cylinder, 1), low);
  EXPECT_EQ(seam->GetCurveOn(cylinder, 2), high);
  EXPECT_EQ(seam->GetCurveOn(cylinder, 3), nullptr);

  // A closed curve through the seam: given parameters come back unchanged where a transfer could not tell the ends.
  VekPLine* round = factory->CreatePLine(cylinder->CreateParam(0, 1), cylinder->CreateParam(4 * VekPI, 1), cylinder);
  VekPCircle* circle = factory->CreatePCircle(2, plane->CreateParam(0, 0), plane);
  VekIntCurve* edge = maker->CreateIntCurve(round, circle);
  for (const bool atEnd : {false, true}) {
    const VekCrvParam a = atEnd ? round->GetEndLimit() : round->GetStartLimit();
    const VekCrvParam b = atEnd ? circle->GetEndLimit() : circle->GetStartLimit();
    VekPointOnEdgeCurve* point = factory->CreatePointOnEdgeCurve(round, a, circle, b, edge);
    VekCrvParam onRound, onCircle, onEdge, carried;
    EXPECT_TRUE(point->GetParam(round, onRound) && point->GetParam(circle, onCircle));
    point->GetParam(onEdge);
    // The edge's own parameter is that of its canonical member, here round, so onEdge equals a and
    // not b.
    EXPECT_TRUE(onRound == a && onCircle == b && onEdge == a);
    edge->GetEquivalentParam(a, edge, circle, carried);
    EXPECT_EQ(carried, b);
    VekSurParam onCylinder;
    EXPECT_TRUE(point->GetSurParam(cylinder, onCylinder));
    // In space 0 and 4 PI are the same point. The value must come from the parameter stored for
    // round, as inverting the point could give either.
    EXPECT_EQ(onCylinder.GetParamU(), atEnd ? 4 * VekPI : 0);
    // Told anew for one curve, it stays for the others.
    const VekCrvParam moved = circle->CreateParam(1.5);
    point->SetParam(circle, moved);
    EXPECT_TRUE(point->GetParam(round, onRound) && point->GetParam(circle, onCircle));
    EXPECT_TRUE(onRound == a && onCircle == moved);
    // The line low is no member of this edge curve, so the point has no parameter to keep for it
    // and refuses.
    EXPECT_THROW(point->SetParam(low, moved), VekGeometricObjectsInputError::ThrowSmartPtr);
  }
  // The constructor must refuse a foreign curve as well. The temporary vectors live until the
  // whole expression ends, so their data stays valid during the call.
  EXPECT_THROW(VekMakeGeometry<VekPointOnEdgeCurve>(factory, edge, 1, std::vector<VekCurve*>{low}.data(),
                                                    std::vector<VekCrvParam>(1).data()),
               VekGeometricObjectsInputError::ThrowSmartPtr);
}

TEST_F(EdgeCurves, NestAndRememberSharpness) {
  VekSplineCurve *a = Wave(0, 1), *b = Wave(0, 1), *c = Wave(0, 1.5);
  VekMergedCurve* inner = maker->CreateMergedCurve(b, c);
  VekMergedCurve* outer = maker->CreateMergedCurve(a);
  ASSERT_EQ(outer->MergeCurve(a, a->GetLimits(), inner, inner->GetLimits(), nullptr, 1e-3), 0);
  // Owning means direct membership: c belongs to inner, and only inner was merged into outer.
  // Parameters still pass between a and c through both levels, from 2 to 2^1.5 = 2.83 and back.
  EXPECT_FALSE(outer->IsOwning(c));
  VekCrvParam onC, back;
  ASSERT_EQ(outer->GetEquivalentParam(a->CreateParam(2.), a, c, onC), 0);
  EXPECT_NEAR(onC.GetParam(), std::pow(2, 1.5), 1e-3);
  ASSERT_EQ(outer->GetEquivalentParam(onC, c, a, back), 0);
  EXPECT_NEAR(back.GetParam(), 2, 1e-9);
  const std::unique_ptr<VekMapX> map(outer->CreateMapX(c, a));
  EXPECT_NEAR(map->Eval(onC.GetParam()), 2, 1e-6);
  VekEdgeCurveIterator leaves(outer);
  // With the leaf scan the iterator descends into inner and gives b and c in its place.
  leaves.SetLeafScan(1);
  for (VekCurve* expected : {a, b, c}) EXPECT_EQ(leaves.Next(), expected);
  EXPECT_EQ(leaves.Next(), nullptr);

  short sharpness = 0, convexity = 0;
  // Sharpness belongs to the pair of curves in no particular order: it is set for (b, a) and read
  // for (a, b), then reset for (a, b) and found missing for (b, a).
  outer->SetSharpness(b, a, 1, -1);
  EXPECT_TRUE(outer->GetSharpness(a, b, sharpness, convexity));
  EXPECT_TRUE(sharpness == 1 && convexity == -1);
  outer->ResetSharpness(a, b);
  EXPECT_FALSE(outer->GetSharpness(b, a, sharpness, convexity));
}

// A mapping between two curves of an edge curve leads over a third one. An edge curve made of it needs only the two.
TEST_F(EdgeCurves, NeedNoCurvesButTheirOwn) {
  VekSplineCurve *const a = Wave(0, 1), *const b = Wave(0, 1.5), *const c = Wave(0, 0.6);
  VekMergedCurve* const rich = maker->CreateMergedCurve(a, b);
  ASSERT_EQ(rich->MergeCurve(a, a->GetLimits(), c, c->GetLimits(), nullptr, 1e-3), 0);
  const std::unique_ptr<VekMapX> over(rich->CreateMapX(b, c));
  const VekMapX* const maps[] = {over.get()};
  // The edge gets the mapping alone, so its members are the two curves which that leads between, b
  // and c. The cast is there only for the parameter type.
  VekMergedCurve* const edge = maker->CreateMergedCurve(1, const_cast<const VekMapX**>(maps), 0);
  for (int i = 0; i <= 1000; ++i) {
    // The parameter of b runs from 1 to 4^1.5 = 8. At 8, x is 4, so both mappings should give
    // about 4^0.6 = 2.3 on c.
    const double t = 1 + 7 * i / 1000.;
    EXPECT_NEAR(edge->GetMapX(c)->Eval(t), over->Eval(t), 2e-6);
  }
  const TemporaryFolder folder;
  const std::string path = folder.path / "edge.vkg";
  VekListPtrVekGeometry roots, loaded;
  // Only the edge is named as a root, so whatever it needs to carry parameters must travel with it
  // into the file.
  roots.Append(edge);
  VekSaveContainer(factory, path.c_str(), &roots);
  VekGeoFactory* const copy = VekLoadContainer(path.c_str(), &loaded);
  ASSERT_EQ(loaded.Size(), 1);
  // The lists count from 1. The loaded edge lives in a second container, which the fixture does
  // not know and which is closed here.
  ExpectCarriesPoints(static_cast<VekEdgeCurve*>(loaded[1]), 1e-3);
  VekCloseOzmContainer(copy);
}

TEST_F(EdgeCurves, FollowTheirMembersWhenTheseGrow) {
  VekSplineCurve *a = Wave(0, 1), *b = Wave(0, 1);
  VekMergedCurve* edge = maker->CreateMergedCurve(a, b);
  for (VekSplineCurve* curve : {a, b}) {
    VekMathSetOfPointsND sets[4] = {VekMathSetOfPointsND(1), VekMathSetOfPointsND(3), VekMathSetOfPointsND(3),
                                    VekMathSetOfPointsND(3)};
    // One more point of the same wave at x = 5, with the first and second derivatives of (x, sin
    // 2x, 0). Both waves have power 1, so the parameter is x itself.
    const double t = 5, point[3] = {5, std::sin(10.), 0}, d1[3] = {1, 2 * std::cos(10.), 0},
                 d2[3] = {0, -4 * std::sin(10.), 0};
    sets[0].AddPoint(&t), sets[1].AddPoint(point), sets[2].AddPoint(d1), sets[3].AddPoint(d2);
    curve->AddPoints(sets[0], sets[1], sets[2], sets[3], 0, 1, 2);
  }
  edge->Refresh();
  EXPECT_EQ(edge->GetMaxLimits().GetHighParam(), 4);  // the mapping says what is common
  // Both curves now reach 5, but the mapping made before the growth still ends at 4. Equal
  // parameters mean equal points here, so an identity over the new limits is correct, and the next
  // Refresh takes them over.
  edge->SetMapX(b, VekIdentityMapX(a, a->GetMaxLimits(), b, b->GetMaxLimits(), 0));
  edge->Refresh();
  EXPECT_EQ(edge->GetMaxLimits().GetHighParam(), 5);
  EXPECT_EQ(edge->GetLimits().GetHighParam(), 5);
}

TEST_F(EdgeCurves, ProjectionsLeadToTheFoot) {
  // A slanted ellipse above the plane and its shadow.
  VekSplineCurve* wave = Wave(3, 1);
  VekPCurve* shadow = nullptr;
  VekCrvParam low, high;
  ASSERT_EQ(wave->CreatePlaneImage(factory, plane, wave->GetStartLimit(), wave->GetEndLimit(), shadow, low, high), 0);
  const double ends[2] = {1, 4};
  // The plane is horizontal, so projecting the wave from height 3 to height 1 keeps x and y. The
  // shadow then passes each place at the wave's own parameter, which is why t must map to t with
  // slope 1.
  const VekProjectCrvSurMapX map(wave, wave->GetLimits(), shadow, shadow->GetLimits(), 1e15, 2, ends, ends, 1, nullptr);
  for (double t = 1; t <= 4; t += 0.3) {
    EXPECT_NEAR(map.Eval(t), t, 1e-12);
    EXPECT_NEAR(map.EvalFirstDeriv(t), 1, 1e-9);
  }
}

TEST_F(EdgeCurves, ProjectionsLeadToTheFarSideToo) {
  // Perpendiculars of a cylinder through its axis: the foot is the farthest place there, not the nearest.
  VekCurve* const arc = factory->CreateCircle(1, VekMathPlane(VekMathPoint(0.5, 0, 0), VekMathVector(0, 0, 1)), 0, 1.5);
  const auto getFoot = [](const VekMathPoint& p) {
    const double r = std::hypot(p[0], p[1]);
    // The point of the cylinder opposite to p, seen from the axis. For p = (1.5, 0, 0) it is (-2,
    // 0, 0), 3.5 away, while the nearest point (2, 0, 0) is only 0.5 away.
    return VekMathPoint(-2 * p[0] / r, -2 * p[1] / r, 0);
  };
  VekSurParam ends[2];
  ASSERT_NE(cylinder->InvertPoint(getFoot(arc->EvalPoint(arc->GetStartLimit())), ends[0]), 0);
  ASSERT_NE(cylinder->InvertPoint(getFoot(arc->EvalPoint(arc->GetEndLimit())), ends[1]), 0);
  // The feet all have height 0, so they share one v and a straight line in the cylinder's
  // parameters passes through them. InvertPoint above reports success with a nonzero value, unlike
  // the calls checked against 0.
  VekPCurve* const image = factory->CreatePLine(ends[0], ends[1], cylinder);
  const double onArc[2] = {arc->GetLimits().GetLowParam(), arc->GetLimits().GetHighParam()};
  const double onImage[2] = {image->GetLimits().GetLowParam(), image->GetLimits().GetHighParam()};
  // The end pairs start the mapping on the far side, and it has to stay there in between.
  const VekProjectCrvSurMapX map(arc, arc->GetLimits(), image, image->GetLimits(), 1e15, 2, onArc, onImage, 1, nullptr);
  for (const double share : {0.1, 0.4, 0.9}) {
    const double t = std::lerp(onArc[0], onArc[1], share);
    const VekMathPoint foot = image->EvalPoint(image->CreateParam(map.Eval(t)));
    EXPECT_LT(foot.DistanceTo(getFoot(arc->EvalPoint(arc->CreateParam(t)))), 1e-9);
  }
}

TEST_F(EdgeCurves, ThreadsShareAFreshCurve) {
  VekMathSetOfPointsND points(2);
  for (int i = 0; i < 30; ++i) {
    const double row[2] = {0.3 * i, std::sin(0.5 * i)};
    points.AddPoint(row);
  }
  // Nothing is asked of the curve before the threads start, so whatever it prepares on first use
  // is prepared while eight threads ask at once.
  VekPSpline* curve = factory->CreatePSpline(points, 0, 1, cylinder);
  std::vector<VekMathBox> boxes(8);
  std::vector<double> sums(8);
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; ++i)
    threads.emplace_back([&, i] {
      // Each thread writes only to its own element of vectors that are already full size, so the
      // test itself needs no lock.
      curve->GetBoundingBox(boxes[i]);
      const VekMathFunctionX *x, *y, *z;
      curve->GetEquation(x, y, z);
      for (int k = 0; k < 200; ++k) {
        VekCrvParam param;
        param.SetParam(k / 199., curve->GetLimits());
        sums[i] += x->Eval(param.GetParam()) + y->Eval(param.GetParam()) + curve->EvalPoint(param).GetZ();
      }
    });
  for (std::thread& thread : threads) thread.join();
  for (int i = 1; i < 8; ++i) {
    // All threads add the same values in the same order, so the sums must agree to the last bit.
    // Boxes that contain each other are equal.
    EXPECT_EQ(sums[i], sums[0]);
    EXPECT_TRUE(boxes[i].IsContaining(boxes[0]) && boxes[0].IsContaining(boxes[i]));
  }
}

}  // namespace

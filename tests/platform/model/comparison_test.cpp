// Comparison of geometry by its definition.
#include <gtest/gtest.h>

#include <memory>

#include "VekCircle.h"
#include "VekCloneManager.h"
#include "VekCompareContext.h"
#include "VekCompareGeometry.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"

using Outcome = VekCompareGeometryOutcome;

// One comparer and one factory serve the whole of a test, so what earlier Compare calls left in
// the comparer is still there for later ones.
struct Comparison : testing::Test {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  const VekCompareContext context{nullptr, 1e-6}, exact{nullptr, 1e-38};
  // Takes the address of context, so context has to be declared above it: members are initialised
  // in order of declaration.
  const std::unique_ptr<VekCompareGeometry> compare{VekCompareGeometry::CreateCompareGeometry(&context)};
  Outcome Compare(const VekGeometry* a, const VekGeometry* b) {
    compare->SetGeometries(a, b);
    compare->Run();
    return compare->GetOutcome();
  }
  // Samples the parabola (t, t * t, 0) at t = 0, 1, 2 and so on, with its first and second
  // derivatives. Four samples end at t = 3 and six at t = 5, so the longer spline runs on along
  // the same curve.
  VekSplineCurve* CreateSpline(int samples) {
    VekMathSetOfPointsND params(1), points(3), d1(3), d2(3);
    for (int i = 0; i < samples; ++i) {
      const double t = i, p[] = {t, t * t, 0}, d[] = {1, 2 * t, 0}, dd[] = {0, 2, 0};
      params.AddPoint(&t), points.AddPoint(p), d1.AddPoint(d), d2.AddPoint(dd);
    }
    return factory->CreateSpline(params, points, d1, d2);
  }
  // This body runs before the members are destroyed, so compare outlives the container and what
  // was created in it.
  ~Comparison() override { VekCloseOzmContainer(factory); }
};

TEST_F(Comparison, LooksAtDefinitionsAndWhatTheyStandOn) {
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  // An offset of 1e-7 lies below the 1e-6 of context but above the 1e-38 of exact, so the same
  // pair of lines is Same for one and Different for the other.
  VekPlane* const near = factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 1e-7), VekMathVector(0, 0, 1)));
  VekPlane* const far = factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 1e-2), VekMathVector(0, 0, 1)));
  // The lines get equal end parameters and differ in the plane below them alone.
  const auto lineOn = [&](VekPlane* surface) {
    return factory->CreatePLine(surface->CreateParam(0, 0), surface->CreateParam(1, 1), surface);
  };
  VekPLine *const a = lineOn(plane), *const b = lineOn(near), *const c = lineOn(far);
  EXPECT_EQ(Compare(a, b), Outcome::Same);
  for (int i = 0; i < 2; ++i) {  // known pairs answer as fully as new ones
    EXPECT_EQ(Compare(a, c), Outcome::Different);
    // The lines were passed in, but the result names the plane below the first one, and its
    // deviation is the offset of that plane.
    EXPECT_EQ(compare->GetResult()->first, plane);  // where the difference lies
    EXPECT_NEAR(compare->GetResult()->deviation, 1e-2, 1e-12);
  }
  EXPECT_EQ(Compare(a, plane), Outcome::Different);
  EXPECT_EQ(Compare(a, nullptr), Outcome::Error);

  const std::unique_ptr<VekCompareGeometry> strict(VekCompareGeometry::CreateCompareGeometry(&exact));
  strict->SetGeometries(a, b);
  EXPECT_EQ(strict->Run(), static_cast<int>(Outcome::Different));
  // A duplicate deviates by nothing at all, so it passes even at 1e-38.
  VekCloneManager clones(factory, VekCloneManagerDuplicate, nullptr);
  clones.Add(a);
  strict->SetGeometries(a, clones.ReadImage(a));
  EXPECT_EQ(strict->Run(), static_cast<int>(Outcome::Same));
}

TEST_F(Comparison, ComparesAnewWhatHasChanged) {
  VekPlane *const fixed = factory->CreatePlane(VekMathPlane()), *const moved = factory->CreatePlane(VekMathPlane());
  const auto lineOn = [&](VekPlane* surface) {
    return factory->CreatePLine(surface->CreateParam(0, 0), surface->CreateParam(1, 1), surface);
  };
  VekPLine *const a = lineOn(fixed), *const b = lineOn(moved);
  compare->SetStoreSameComparedGeometries(1);
  EXPECT_EQ(Compare(a, b), Outcome::Same);
  // The plane below b moves while b itself is left alone, so an answer kept for a and b has to be
  // given up because of what b stands on.
  moved->SetPlane(VekMathPlane(VekMathPoint(0, 0, 5), VekMathVector(0, 0, 1)));
  EXPECT_EQ(Compare(a, b), Outcome::Different);
  moved->SetPlane(VekMathPlane());
  EXPECT_EQ(Compare(a, b), Outcome::Same);
  compare->SetCheckCurrentLimits(1);
  EXPECT_EQ(Compare(a, b), Outcome::Same);
  // The planes are equal again, so the shortened limits of b are the one difference left.
  b->SetLimits(VekCrvLimits(0, 0.5, b->GetParamReference()));
  EXPECT_EQ(Compare(a, b), Outcome::Different);
}

TEST_F(Comparison, TellsLimitsAndExtensionsApart) {
  const VekMathPlane xy;
  VekCircle *const arc = factory->CreateCircle(2, xy, 0, 1), *const longer = factory->CreateCircle(2, xy, 0, 2);
  EXPECT_EQ(Compare(arc, longer), Outcome::Same);

  VekSplineCurve *const first = CreateSpline(4), *const second = CreateSpline(6);
  // The outcome speaks of argument positions, so exchanging the arguments exchanges the answer.
  EXPECT_EQ(Compare(first, second), Outcome::SecondExtrapolatesFirst);
  EXPECT_EQ(Compare(second, first), Outcome::FirstExtrapolatesSecond);

  // The check sum does not tell in which order pairs were met.
  const std::unique_ptr<VekCompareGeometry> other(VekCompareGeometry::CreateCompareGeometry(&context));
  // These are the three pairs that compare has met above, taken in reverse order.
  for (const auto& [a, b] : {std::pair<VekGeometry*, VekGeometry*>{second, first}, {first, second}, {arc, longer}}) {
    other->SetGeometries(a, b);
    other->Run();
  }
  VekRawCollint sums, sumsOfOther;
  EXPECT_EQ(compare->GetCheckSum(factory, sums), other->GetCheckSum(factory, sumsOfOther));
  // This list counts from 1 to Size().
  for (int i = 1; i <= sums.Size(); ++i) EXPECT_EQ(sums[i], sumsOfOther[i]);

  VekPlane* const plane = factory->CreatePlane(xy);
  VekPLine* const line = factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(1, 1), plane);
  VekPLine* const onward = factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(5, 5), plane);
  // The arcs were already found Same without limits, so the second pass shows that a known answer
  // is not reused once the option changes.
  for (const int withLimits : {0, 1}) {  // the same object: answers follow the options
    compare->SetCheckCurrentLimits(withLimits);
    EXPECT_EQ(Compare(arc, longer), withLimits ? Outcome::Different : Outcome::Same);
    EXPECT_EQ(Compare(line, onward), withLimits ? Outcome::Different : Outcome::Same);
  }
}

// Laws made from other laws and from tables.

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>

#include "TestModel.h"
#include "VekCompositeLaw.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathPlane.h"
#include "VekPCurveEquation.h"
#include "VekPlane.h"
#include "VekSTypeLaw.h"
#include "VekSplineLaw.h"
#include "pelmora/extension/VekLawUtilities.h"

namespace {

// Checks laws, which are functions of one parameter, that are derived from other laws or built
// from tables. MakeAll supplies one law of each kind over [1, 5], and Compare holds a result
// against a formula written with the source laws. The first test does arithmetic, splitting and
// chaining on all of them, the second closes splines over a period, and the third approximates
// laws and draws one on a plane. The factory and the tools belong to the scene, so laws stay
// usable only while their scene lives.
struct Scene : TestModel {
  VekLawUtilities tools{factory, newest};
  // One of each kind over [1, 5].
  std::vector<VekLaw*> MakeAll() {
    // The array pieces has two values for each of the three intervals between params: 2 to 5 on
    // [1, 2], 4 to 4 on [2, 3.5] and -1 to 7 on [3.5, 5]. That law therefore jumps at 2 and at
    // 3.5.
    const double params[] = {1, 2, 3.5, 5}, values[] = {2, 5, 4, 7}, pieces[] = {2, 5, 4, 4, -1, 7};
    VekSplineLaw* spline = factory->CreateSplineLaw(4, params, values);
    spline->SetFirstDeriv(1, 0.5);
    return {factory->CreateConstantLaw(1, 5, 3),
            factory->CreateLinearLaw(1, 2, 5, 10),
            VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateSTypeLaw(1, 2, 0, 5, 4, 1),
            spline,
            tools.CreatePiecewiseLinearLaw(4, params, pieces, 1),
            tools.CreatePiecewiseConstantLaw(4, params, values)};
  }
};

void Compare(const VekLaw* law, double low, double high, const std::function<double(double)>& expected,
             double tolerance = 1e-12) {
  // A failed ASSERT leaves Compare only. The calling test goes on, so it must not rely on the law
  // afterwards.
  ASSERT_NE(law, nullptr);
  double start, end;
  law->GetLimits(start, end);
  EXPECT_NEAR(start, low, 1e-12);
  EXPECT_NEAR(end, high, 1e-12);
  for (int i = 0; i < 97; ++i) {
    // Samples sit in the middle of 97 equal cells, so the ends are not evaluated. Over [1, 5] they
    // also miss the jumps at 2 and 3.5: to hit 2, i + 0.5 would have to be 24.25.
    const double t = low + (high - low) * (i + 0.5) / 97;
    EXPECT_NEAR(law->Eval(t), expected(t), tolerance) << law->IsA() << " at " << t;
  }
}

TEST(LawUtilities, ArithmeticOnEveryKind) {
  Scene scene;
  const std::vector<VekLaw*> laws = scene.MakeAll();
  for (VekLaw* law : laws) {
    law->SetScaleOption(1, 1, 1);
    int value, param, mark;
    VekLaw* square = scene.tools.SquareLaw(law);
    Compare(square, 1, 5, [&](double t) { return law->Eval(t) * law->Eval(t); });
    ASSERT_TRUE(scene.tools.GetScaleOption(square, value, param, mark));
    // The value option adds up when a law is multiplied by itself: 1 + 1 = 2.
    EXPECT_EQ(value, 2);
    // Mirrored about the middle of [1, 5], so t reads the source at 1 + 5 - t.
    Compare(scene.tools.InvertALaw(law), 1, 5, [&](double t) { return law->Eval(6 - t); });
    for (const VekLaw* other : laws)
      Compare(scene.tools.AddLaw(law, other), 1, 5, [&](double t) { return law->Eval(t) + other->Eval(t); });
    for (const double cut : {2.0, 3.1}) {  // at a constraint, and between two
      const std::unique_ptr<VekLaw*[]> parts(scene.tools.SplitALaw(cut, law, 1e-6));
      Compare(parts[0], 1, cut, [&](double t) { return law->Eval(t); });
      Compare(parts[1], cut, 5, [&](double t) { return law->Eval(t); });
    }
    // A cut at the start gives an array whose first entry is null, while a cut outside the law, as
    // at 7, gives no array at all. The unique_ptr frees the array, not the laws in it.
    const std::unique_ptr<VekLaw*[]> atEnd(scene.tools.SplitALaw(1, law, 1e-6));
    EXPECT_EQ(atEnd[0], nullptr);
    Compare(atEnd[1], 1, 5, [&](double t) { return law->Eval(t); });
    EXPECT_EQ(scene.tools.SplitALaw(7, law, 1e-6), nullptr);
  }
  EXPECT_EQ(scene.tools.AddLaw(laws[0], scene.factory->CreateConstantLaw(1, 5.1, 3)), nullptr);

  std::vector<const VekLaw*> chain(laws.begin(), laws.end());
  // Six laws of length 4 are laid end to end from 1, which ends at 1 + 6 * 4 = 25. For t = 10 the
  // index is 2 and that law is read at 10 - 8 = 2.
  Compare(scene.tools.ConvertToCompositeLaw(static_cast<int>(chain.size()), chain.data()), 1, 25, [&](double t) {
    const int i = static_cast<int>((t - 1) / 4);
    return laws[i]->Eval(t - 4 * i);
  });
}

TEST(LawUtilities, ClosedSplinesPassTheirSeamSmoothly) {
  Scene scene;
  const double ends[] = {0, 10};
  struct Case {
    std::vector<double> params, values;
    bool exists;
  };
  // Points at both ends of the period must agree in value, so 2 and 2 pass but 2 and 3 fail.
  // Without a point at 10 the seam is free to close, and a repeated parameter is refused.
  for (const Case& c :
       {Case{{0, 3, 7, 10}, {2, 5, 1, 2}, true}, Case{{0, 3, 7, 10}, {2, 5, 1, 3}, false},
        Case{{1, 4, 7}, {2, 5, 1}, true}, Case{{0, 4, 7}, {2, 5, 1}, true}, Case{{3, 3}, {1, 2}, false}}) {
    std::vector<double> params = c.params, values = c.values, limits(ends, ends + 2);
    const VekSplineLaw* law = scene.tools.CreateClosedSplineLaw1(limits.data(), static_cast<int>(params.size()),
                                                                 params.data(), values.data(), 1e-6, 1e-6);
    ASSERT_EQ(law != nullptr, c.exists);
    if (!law) continue;
    for (size_t i = 0; i < params.size(); ++i) EXPECT_NEAR(law->Eval(params[i]), values[i], 1e-12);
    EXPECT_NEAR(law->Eval(0), law->Eval(10), 1e-12);
    EXPECT_NEAR(law->EvalFirstDeriv(0), law->EvalFirstDeriv(10), 1e-12);
    EXPECT_NEAR(law->EvalSecondDeriv(0), law->EvalSecondDeriv(10), 1e-12);
  }

  // A period from 5 to 5 has no length and is refused.
  double inside = 5, value = 1, none[] = {5, 5};
  EXPECT_FALSE(scene.tools.CreateClosedSplineLaw1(none, 1, &inside, &value, 1e-6, 1e-6));

  // The seam joins the end of laws[1] at 5, with value 8, to the start of laws[0] at 0, with value
  // 1. With keep set, the first law holds its 1 and the other must come to it.
  const double t[] = {0, 2, 5}, after[] = {1, 4, 2}, before[] = {3, 0, 8};
  VekLaw* const laws[] = {scene.factory->CreateSplineLaw(3, t, after), scene.factory->CreateSplineLaw(3, t, before)};
  for (const int keep : {0, 1}) {
    VekLaw* results[2] = {};
    scene.tools.CreateLawAcrossClosure(laws, keep, results);
    EXPECT_NEAR(results[0]->Eval(0), results[1]->Eval(5), 1e-12);
    EXPECT_NEAR(results[0]->EvalFirstDeriv(0), results[1]->EvalFirstDeriv(5), 1e-12);
    EXPECT_NEAR(results[0]->EvalSecondDeriv(0), results[1]->EvalSecondDeriv(5), 1e-12);
    if (keep) {
      EXPECT_NEAR(results[0]->Eval(0), 1, 1e-12);
    }
  }
}

TEST(LawUtilities, ApproximationsHoldTheirTolerance) {
  Scene scene;
  VekLaw* root = scene.tools.SquareLaw(scene.MakeAll()[3]);  // of degree 10 on three arcs
  Compare(
      scene.tools.CheapApproximate(root), 1, 5, [&](double t) { return root->Eval(t); }, 1e-3);
  const VekLaw* written = scene.tools.Stream(root, nullptr, 1e-4, 0);
  // At this tolerance a new law must be written instead of handing back the source.
  EXPECT_NE(written, root);
  Compare(
      written, 1, 5, [&](double t) { return root->Eval(t); }, 1e-4);

  for (VekLaw* const law : scene.MakeAll())  // two of them jump
    Compare(
        scene.tools.CheapApproximate(law), 1, 5, [&](double t) { return law->Eval(t); }, 1e-3);
  // Half a thousandth is long in a small model.
  const TestModel small(1e-4);
  VekLawUtilities tools(small.factory, small.newest);
  const double params[] = {0, 2e-4, 5e-4}, values[] = {2e-4, 5e-4, 1e-4};
  VekLaw* const bent = tools.CreatePiecewiseLinearLaw(3, params, values, 0);
  Compare(
      tools.CheapApproximate(bent), 0, 5e-4, [&](double t) { return bent->Eval(t); }, 1e-7);

  const VekSurface* plane = scene.factory->CreatePlane(VekMathPlane());
  // The drawn curve has the law's parameter as u and the law's value as v.
  const VekPCurve* drawn = scene.tools.VisualizeALaw(root, plane, nullptr);
  VekSurParam place;
  drawn->GetSurParam(drawn->CreateParam(2.5), place);
  EXPECT_NEAR(place.GetParamU(), 2.5, 1e-12);
  EXPECT_NEAR(place.GetParamV(), root->Eval(2.5), 1e-12);
}

}  // namespace

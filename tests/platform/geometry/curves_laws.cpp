// Laws: values, ranges and functions of every kind.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "VekCompositeLaw.h"
#include "VekConstantLaw.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekLinearLaw.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathPolynomX.h"
#include "VekMathTrigonometricX.h"
#include "VekSTypeLaw.h"
#include "VekSplineLaw.h"
#include "VekTolerance.h"

namespace {

// Builds laws in a factory that is opened for each test and closed after it, then compares values,
// derivatives, ranges and arc numbers with results worked out by hand. A law takes a global
// parameter while the function of one arc starts again at 0, so the checks keep moving between the
// two. Arcs are numbered from 1 and nodes from 0. Where a function is used across a change of its
// law, the law is locked first.
class Laws : public testing::Test {
 protected:
  VekGeoFactory* factory = VekCreateOzmContainer();
  ~Laws() override { VekCloseOzmContainer(factory); }
};

TEST_F(Laws, RangesComeFromExtremaAndPiecesMeet) {
  // x^3 - 3x over [0, 2] has its least value at 1; then a rising sine.
  const double cubic[] = {0, -3, 0, 1}, params[] = {5, 7, 8};
  VekMathPolynomX first(3, cubic);
  VekMathTrigonometricX second(0, 1, 2, 1, VekGetDefaultTolerance());
  VekMathFunctionX* pieces[] = {&first, &second};
  // Each piece starts from 0 on its own arc: parameter 6 is the cubic at 1, so -2, and parameter 8
  // is the sine at 1. Both pieces have the value 2 where they meet, at 7.
  VekCompositeLaw* law = factory->CreateCompositeLaw(2, params, pieces);
  double least, most, start, end;
  law->GetValueRange(least, most);
  EXPECT_NEAR(least, -2, 1e-12);
  EXPECT_NEAR(most, 2 + std::sin(1), 1e-10);
  law->GetEndValues(start, end);
  EXPECT_EQ(start, 0);
  EXPECT_NEAR(end, 2 + std::sin(1), 1e-15);
  EXPECT_EQ(law->GetArcFunctionX(1)->Eval(2), law->GetArcFunctionX(2)->Eval(0));
  EXPECT_TRUE(law->GetArcFunctionX(1)->IsATypeOf(10) && law->GetFunctionX()->IsATypeOf(60));
  EXPECT_EQ(law->GetFunctionX()->Eval(6), -2);
  // Parameters outside 5 to 8 go to the nearest arc, and the inner node 7 belongs to the arc that
  // starts there.
  EXPECT_TRUE(law->GetArc(4) == 1 && law->GetArc(7) == 2 && law->GetArc(99) == 2);
  EXPECT_TRUE(law->GetConstraintIndex(7) == 1 && law->GetConstraintIndex(6.99) == 0);

  // The lock keeps the held function usable, with its old values, while the law is rescaled below.
  law->Lock();
  const VekMathFunctionX* held = law->GetFunctionX();
  law->ScaleParams(10);
  law->ScaleValues(3);
  law->SetScaleOption(1, 2, 7);
  // 60 / 10 = 6 gives -2, times 3 is -6; 75 becomes 7.5, half a unit into the sine.
  EXPECT_NEAR(law->Eval(60), -6, 1e-14);
  EXPECT_NEAR(law->Eval(75), 3 * (2 + std::sin(0.5)), 1e-14);
  EXPECT_EQ(held->Eval(6), -2);
  law->Unlock();
  const VekLaw* copy = law->CopyInto(factory);
  int a, b, c;
  EXPECT_TRUE(copy->GetScaleOption(a, b, c) && a == 1 && b == 2 && c == 7);
  EXPECT_NEAR(copy->EvalFirstDeriv(75), law->EvalFirstDeriv(75), 1e-15);
}

TEST_F(Laws, StepsAreFlatWhereTheirKindSaysSo) {
  for (int kind0 : {0, 1})
    for (int kind1 : {0, 1}) {
      const auto* law = VekMakeGeometry<VekSTypeLaw>(factory, 2., 1., kind0, 4., 5., kind1);
      EXPECT_NEAR(law->Eval(2), 1, 1e-14);
      EXPECT_NEAR(law->Eval(4), 5, 1e-13);
      EXPECT_NEAR(std::fabs(law->EvalFirstDeriv(2)) + std::fabs(law->EvalFirstDeriv(4)), 0, 1e-13);
      // Compares two truths: kind 1 must flatten the second derivative, and kind 0 must leave it
      // different from zero.
      EXPECT_EQ(std::fabs(law->EvalSecondDeriv(2)) < 1e-12, kind0 == 1);
      EXPECT_EQ(std::fabs(law->EvalSecondDeriv(4)) < 1e-12, kind1 == 1);
    }
}

TEST_F(Laws, SplinesPassSmoothlyAndCloseWhenAsked) {
  const double params[] = {0, 1, 3, 4, 6}, values[] = {1, 3, 2, 4, 1};
  VekSplineLaw* law = factory->CreateSplineLaw(5, params, values);
  // Takes the end of arc i minus the start of the next one; i % 4 + 1 leads from arc 4 back to arc
  // 1, across the seam of a closed law.
  const auto jump = [&](int i, auto derive) {
    const VekMathFunctionX *before = law->GetArcFunctionX(i), *after = law->GetArcFunctionX(i % 4 + 1);
    return derive(before, params[i] - params[i - 1]) - derive(after, 0.);
  };
  const auto slope = [](const VekMathFunctionX* f, double t) { return f->EvalFirstDeriv(t); };
  const auto bend = [](const VekMathFunctionX* f, double t) { return f->EvalSecondDeriv(t); };
  for (int closed : {0, 1}) {
    law->SetClosed(closed);
    for (int i = 0; i < 5; ++i) EXPECT_NEAR(law->Eval(params[i]), values[i], 1e-13);
    for (int i = 1; i < 4 + closed; ++i)
      EXPECT_NEAR(std::fabs(jump(i, slope)) + std::fabs(jump(i, bend)), 0, 1e-12) << i;
    // A closed law goes round again.
    const std::unique_ptr<VekMathFunctionX> copy(law->GetFunctionX()->DeepDuplicateWithTol(nullptr));
    for (double t = 0.25; closed && t < 6; t += 0.5)
      for (const double turns : {-12., 6.}) {
        EXPECT_NEAR(law->Eval(t + turns), law->Eval(t), 1e-13);
        EXPECT_NEAR(law->EvalFirstDeriv(t + turns), law->EvalFirstDeriv(t), 1e-12);
        for (const VekMathFunctionX* f : {law->GetFunctionX(), static_cast<const VekMathFunctionX*>(copy.get())}) {
          EXPECT_NEAR(f->Eval(t + turns), law->Eval(t), 1e-13);
          // The window is two units wide and may cross the seam: t = 0.25 after one turn gives
          // 5.25 to 7.25.
          const VekMathInterval image =
              f->ComputeOptimalImage(VekMathInterval(t + turns - 1, t + turns + 1), factory->GetToleranceObject());
          for (const double step : {-1., -0.5, 0., 0.7, 1.}) {
            EXPECT_GE(law->Eval(t + step), image.GetMin() - 1e-9);
            EXPECT_LE(law->Eval(t + step), image.GetMax() + 1e-9);
          }
        }
        EXPECT_EQ(law->GetArc(t + turns), law->GetArc(t));
      }
    // A C2 cubic: its third derivative is constant on each arc.
    EXPECT_NEAR(law->GetArcFunctionX(2)->EvalThirdDeriv(0.1), law->GetArcFunctionX(2)->EvalThirdDeriv(1.9), 1e-10);
  }
  double d;
  EXPECT_EQ(law->GetFirstDeriv(2, d), 0);
  // Index 2 is the node at parameter 3; a slope imposed there replaces the one the spline had
  // computed.
  law->SetFirstDeriv(2, -7);
  EXPECT_EQ(law->GetFirstDeriv(2, d), 1);
  EXPECT_NEAR(law->EvalFirstDeriv(3), -7, 1e-13);
  law->SetOneParam(0, 2);  // past its neighbour: an error only when the law is asked
  EXPECT_THROW(law->Eval(3), VekGeometricObjectsInputError::ThrowSmartPtr);
  law->SetOneParam(0, 0.5);
  EXPECT_NEAR(law->Eval(0.5), 1, 1e-13);
}

}  // namespace

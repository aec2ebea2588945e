// What every function promises: derivatives, enclosures, grids, forms, copies and streams agree with its values.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "CreateCombination.h"
#include "SolveFunctionX.h"
#include "VekCreateScaledFunction.h"
#include "VekEquationDistancePtSur.h"
#include "VekMathArctanCosX.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathBernstein.h"
#include "VekMathBernsteinXY.h"
#include "VekMathCheckFunctionX.h"
#include "VekMathConstants.h"
#include "VekMathCubicX.h"
#include "VekMathFractionX.h"
#include "VekMathFractionXDel.h"
#include "VekMathFractionXY.h"
#include "VekMathFunctionRN.h"
#include "VekMathFunctionXYToX.h"
#include "VekMathInputError.h"
#include "VekMathInterval2D.h"
#include "VekMathLinearRN.h"
#include "VekMathLinearX.h"
#include "VekMathPiecewiseX.h"
#include "VekMathPiecewiseXY.h"
#include "VekMathPolynomXY.h"
#include "VekMathQuinticX.h"
#include "VekMathScaleFunctionX.h"
#include "VekMathScaleFunctionXY.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSingleMemoryXY.h"
#include "VekMathSquareDistXYs.h"
#include "VekMathStream.h"
#include "VekMathSumSquareX.h"
#include "VekMathTransfo2DFunctionX.h"
#include "VekMathTransformation2D.h"
#include "VekMathTrigonometricX.h"
#include "VekNormalSquareNormFunction.h"
#include "VekTolerance.h"
#include "functions_formula.h"

namespace {

const VekTolerance& kTolerance = VekGetDefaultTolerance();

// One of each class, about the interval [0.2, 1.7].
struct Functions {
  // Members are initialised in the order they are declared, and later ones are built from the
  // addresses of earlier ones: quintic reads c5, pair points to quintic and wave, and sum is made
  // from pair. Keep each member below all that it uses. Because so much points into the object
  // itself, it must stay where it was built, and the unique_ptr members already forbid copying it.
  const double c5[6] = {0.3, -1, 2, 0.5, -0.7, 0.2}, c3[4] = {1, 0.5, -0.25, 0.125},
               c8[9] = {1, 2, -1, 0, 1, 0, 0.3, 0, -0.1};
  const VekMathQuinticX quintic{c5, 0.5};
  const VekMathCubicX cubic{c3, 0.1};
  const VekMathPolynomX high{8, c8, 1.0};
  const VekMathLinearX linear{-0.5, 1.2};
  const VekMathTrigonometricX wave{1, 0.5, 0.25, 3, kTolerance};
  const VekMathArctanCosX bend{2, 0.7, 1.5, 0.3, 0.1};
  const VekMathFunctionX* const pair[2] = {&quintic, &wave};
  const double factors[2] = {2, -0.5};
  const std::unique_ptr<VekMathFunctionX> sum{CreateCombination(2, pair, factors, 0.75)};
  const std::unique_ptr<VekMathFunctionX> chained{VekMathFunctionX::CreateCompositionX(&quintic, &linear)};
  const std::unique_ptr<VekMathFunctionX> nested{VekMathFunctionX::CreateCompositionX(&cubic, &quintic)};
  const std::unique_ptr<VekMathFunctionX> bent{VekMathFunctionX::CreateCompositionX(&bend, &wave)};
  const VekMathFunctionX* const both[2] = {&cubic, &quintic};
  const VekMathSumSquareX squares{2, both};
  const VekMathFractionX fraction{&quintic, squares.IsA() ? static_cast<const VekMathFunctionX*>(&squares) : nullptr,
                                  kTolerance};
  const VekMathScaleFunctionX scaled{&quintic, 3, 0.5};
  const double map[6] = {1, 2, -0.5, 0.25, 3, -1};
  VekMathTransformation2D transformation;
  std::unique_ptr<VekMathFunctionX> mapped;
  // Six bounds delimit five pieces of unrelated functions, so value and slopes jump at the joints.
  // The test of one variable fits its checks to these numbers: 0.35 lies inside [0.3, 0.45], and
  // [0.65, 1.05] inside [0.6, 1.1]. Moving a bound means moving those too.
  const double bounds[6] = {0, 0.3, 0.45, 0.6, 1.1, 2};
  const VekMathFunctionX* const pieces[5] = {&quintic, &wave, &high, &cubic, &wave};
  const VekMathPiecewiseX piecewise{5, bounds, pieces};
  const double cxy[12] = {1, 0.5, -1, 0.3, 0.2, 1, -0.4, 0.1, 0.6, -0.2, 0.3, 0.05};
  const VekMathPolynomXY surface{2, 3, cxy, 0.3, 0.4};
  // All coefficients are positive, so for x and y from 0 on weight stays at 3 or more. A quotient
  // with it as denominator therefore has no pole on the square from 0 to 2 where the test of two
  // variables works.
  const double positive[4] = {3, 0.2, 0.1, 0.3};
  const VekMathPolynomXY weight{1, 1, positive, 0, 0};
  const std::unique_ptr<VekMathFunctionX> onSurface{VekMathFunctionXY::CreateCompositionX(&surface, &cubic, &linear)};
  const VekMathFunctionXYToX section{&surface, 0.7, 1, kTolerance};
  const double rn[2] = {2, -1};
  const VekMathLinearRN plane{2, rn, 0.5};
  const std::unique_ptr<VekMathFunctionX> throughRN{VekMathFunctionRN::CreateCompositionX(&plane, 2, both)};
  const std::unique_ptr<VekMathFunctionX> derivative{wave.CreateDeriv()};

  Functions() {
    // The coefficients must be set before mapped is built from the transformation, which is why
    // mapped is filled in here and not by an initialiser of its own like the others.
    transformation.SetCoef(map);
    mapped = std::make_unique<VekMathTransfo2DFunctionX>(transformation, &quintic, &wave, 1);
  }
  // The pointers are borrowed: they hold only while this object lives, and the caller must not
  // delete them.
  std::vector<const VekMathFunctionX*> All() const {
    return {&quintic,      &cubic,          &high,      &linear,         &wave,           &bend,   sum.get(),
            chained.get(), nested.get(),    bent.get(), &squares,        &fraction,       &scaled, mapped.get(),
            &piecewise,    onSurface.get(), &section,   throughRN.get(), derivative.get()};
  }
};

// F is deduced from the argument's static type, so a call through a base reference reads back a
// pointer to that base, and the stream alone must tell which class to build. The caller owns the
// result, which is null if reading leaves the pointer unset.
template <class F>
std::unique_ptr<F> ThroughStream(const F& f) {
  VekMathStream writer;
  f.Stream(writer, "label");
  std::vector<char> bytes(writer.GetLength());
  writer.GetMemoryCopy(bytes.data(), bytes.size());
  VekMathStream reader(bytes.data(), bytes.size());
  F* read = nullptr;
  VekMathFunctionGeneral::UnStream(reader, read, kTolerance);
  return std::unique_ptr<F>(read);
}

TEST(FunctionProtocol, OfOneVariable) {
  const Functions functions;
  const double low = 0.2, high = 1.7;
  // Each function goes through the same steps: class names, derivatives against differences,
  // interval bounds and Bernstein form against samples, an even grid, and finally copies.
  for (const VekMathFunctionX* f : functions.All()) {
    SCOPED_TRACE(f->IsA());
    EXPECT_TRUE(f->IsAKindOf(f->IsA()) && f->IsAKindOf("VekMathFunctionX") && f->IsAKindOf("VekMathFunctionGeneral"));
    // Inside one piece: differences across a joint mean nothing.
    EXPECT_EQ(VekMathCheckFunctionX(*f, 1e-7).CheckAll(0.35, VekMathInterval(0.65, 1.05), 5), 0);

    // Bits 16, 32 and 64 of this mask tell whether the function's interval bounds for value, first
    // and second derivative are to be held against samples below.
    const int native = VekMathNativeOptions(*f);
    // The parts start at 0.2, 0.51, 0.82, 1.13 and 1.44. Each is 0.4 long and overlaps the next,
    // except the last, which is cut off at 1.7. Some of them span joints of the piecewise
    // function, whose bounds must then cover both sides.
    for (double a = low; a < high; a += 0.31) {
      const VekMathInterval part(a, std::min(a + 0.4, high));
      VekMathInterval image[3];
      // 112 is 16 + 32 + 64: bounds for the value and two derivatives in one call.
      f->Eval(part, 112, image, image + 1, image + 2);
      VekMathBernstein form;
      const bool hasForm = f->GetBernstein(part, form);
      for (int i = 0; i <= 50; ++i) {
        const double t = part.GetMin() + part.Length() * i / 50;
        double jet[3];
        f->Eval(t, 7, jet, jet + 1, jet + 2);
        // The shift binds tighter than the &, so this reads native & (16 << k): k = 2 tests bit
        // 64. Where the bit is missing, the order passes unchecked.
        for (int k = 0; k < 3; ++k)
          EXPECT_TRUE(!(native & 16 << k) || image[k].Contains(jet[k])) << "order " << k << " at " << t;
        // The form runs over 0 to 1 across the part, so it takes i / 50 and not t. It may differ
        // from the function by the error it states itself, plus a little rounding.
        EXPECT_TRUE(!hasForm || std::fabs(form.Eval(i / 50.0) - jet[0]) <= form.error + 1e-14) << t;
      }
    }
    double even[4];
    f->Eval(VekMathInterval(low, high), 4, 1, even, nullptr, nullptr);
    // The comparison is exact, so the last of the four grid points must be 1.7 itself and not 0.2
    // plus three rounded steps.
    EXPECT_EQ(even[3], f->Eval(high));

    bool answer;
    std::vector<std::unique_ptr<VekMathFunctionX>> copies;
    copies.emplace_back(f->Duplicate());
    copies.emplace_back(f->DeepDuplicate());
    copies.emplace_back(f->DeepDuplicateWithTol(&kTolerance));
    if (f->_IsStreamable(1, answer)) copies.push_back(ThroughStream(*f));
    for (const auto& copy : copies) {
      ASSERT_TRUE(copy);
      // Equality without tolerance demands that a copy computes just as the original does, not
      // merely something close. At 0.6, a joint of the piecewise function, the copy must also
      // choose the same side.
      for (const double t : {0.2, 0.6, 0.9, 1.7}) EXPECT_EQ(copy->Eval(t), f->Eval(t));
    }
  }
  // Forms exist where they make solving fast.
  VekMathBernstein form;
  // The first three, all compositions, must give a form on [0.2, 0.5], while mapped must refuse;
  // the comparison with mapped yields the expected answer for each.
  for (const VekMathFunctionX* f : {functions.chained.get(), functions.nested.get(), functions.onSurface.get(),
                                    static_cast<VekMathFunctionX*>(functions.mapped.get())})
    EXPECT_EQ(f->GetBernstein(VekMathInterval(0.2, 0.5), form), f != functions.mapped.get()) << f->IsA();
}

TEST(FunctionProtocol, OfTwoVariables) {
  const Functions functions;
  const VekMathFunctionXY* const parts[2] = {&functions.surface, &functions.weight};
  const std::unique_ptr<VekMathFunctionXY> sum(CreateCombination(2, parts, functions.factors, 1));
  const VekMathFractionXY fraction(&functions.surface, &functions.weight);
  const VekMathScaleFunctionXY scaled(&functions.surface, 2, 0.5);
  // The knots serve both variables. All samples, differences and the box in the loop below stay
  // between 0.5 and 2 in x and y, hence inside a single piece, where derivatives are continuous.
  const double knots[3] = {0, 0.5, 2};
  const VekMathFunctionXY* const pieces[4] = {&functions.surface, &functions.weight, &fraction, &scaled};
  const VekMathPiecewiseXY piecewise(2, 2, knots, knots, pieces);
  const VekMathSingleMemoryXY memory(&fraction);
  const VekMathFunctionX *a[2] = {&functions.quintic, &functions.wave}, *b[2] = {&functions.cubic, &functions.linear};
  const VekMathSquareDistXYs distance(2, a, b, nullptr);
  const double P[3] = {1, 2, 3};
  const VekEquationDistancePtSur toSurface(nullptr, P, &functions.surface, &functions.weight, &fraction, kTolerance);
  const VekNormalSquareNormFunction normal(&functions.surface, &functions.weight, &fraction, kTolerance);
  const std::unique_ptr<VekMathFunctionXY> throughRN(
      VekMathFunctionRN::CreateCompositionXY(&functions.plane, 2, parts));
  const std::unique_ptr<VekMathFunctionXY> proxy(
      fraction.ChebyshevApproximation(VekMathInterval(0, 2), VekMathInterval(0, 2), 12, 12, 1e-9));
  const VekMathFunctionXY* const all[] = {
      &functions.surface, sum.get(),  &fraction, &scaled,         &piecewise, &memory,
      &distance,          &toSurface, &normal,   throughRN.get(), proxy.get()};
  for (const VekMathFunctionXY* f : all) {
    SCOPED_TRACE(f->IsA());
    const int native = VekMathNativeOptions(*f);
    // Along each variable a function of one variable, whose checks hold; mixed derivatives against differences.
    for (const int fixed : {0, 1})
      EXPECT_EQ(VekMathCheckFunctionX(VekMathFunctionXYToX(f, 0.7, fixed, kTolerance), 1e-7)
                    .CheckAll(0.7, VekMathInterval(0.6, 1.1), 3),
                0);
    // A central difference is wrong by about h squared, here 1e-8, and by rounding of about 1e-16
    // / h, or 1e-12. The limits of 1e-5 and 1e-4 leave ample room for both.
    const double h = 1e-4;
    EXPECT_NEAR(f->EvalSecondDerivXY(0.8, 0.9),
                (f->EvalFirstDerivX(0.8, 0.9 + h) - f->EvalFirstDerivX(0.8, 0.9 - h)) / (2 * h), 1e-5);
    double third[4];
    f->EvalAllThirdDerivs(0.8, 0.9, third[0], third[1], third[2], third[3]);
    // Entry 1 is differentiated twice in x and once in y, entry 2 once in x and twice in y.
    // Swapping the two would show up here.
    EXPECT_NEAR(third[1], (f->EvalSecondDerivX2(0.8, 0.9 + h) - f->EvalSecondDerivX2(0.8, 0.9 - h)) / (2 * h), 1e-4);
    EXPECT_NEAR(third[2], (f->EvalSecondDerivY2(0.8 + h, 0.9) - f->EvalSecondDerivY2(0.8 - h, 0.9)) / (2 * h), 1e-4);

    const VekMathInterval2D box(VekMathInterval(0.6, 1.0), VekMathInterval(0.7, 1.2));
    const int counts[2] = {7, 5};
    // Six tables of 7 * 5 values: the function, its two first and its three second derivatives.
    // Within a table y runs fastest, so point (i, j) stands at i * 5 + j.
    double grid[6][35];
    f->EvalGrid(box, counts, 7, grid[0], grid[1], grid[2], grid[3], grid[4], grid[5]);
    const VekMathInterval image = f->Eval(box.GetX(), box.GetY(), kTolerance),
                          slope = f->EvalFirstDerivY(box.GetX(), box.GetY(), kTolerance);
    VekMathBernsteinXY form;
    const bool hasForm = f->GetBernstein(box, form);
    for (int i = 0; i < 7; ++i)
      for (int j = 0; j < 5; ++j) {
        // The last points are written out because 0.6 + 0.4 * 6 / 6 may round to just beyond 1.0.
        // Such a point would lie outside the box, and the bounds need not contain its value.
        const double x = i == 6 ? 1.0 : 0.6 + 0.4 * i / 6, y = j == 4 ? 1.2 : 0.7 + 0.5 * j / 4;
        double jet[6];
        f->Eval(x, y, 7, jet, jet + 1, jet + 2, jet + 3, jet + 4, jet + 5);
        for (int k = 0; k < 6; ++k) EXPECT_NEAR(grid[k][i * 5 + j], jet[k], 1e-9 * (1 + std::fabs(jet[k])));
        EXPECT_TRUE(!(native & 16) || image.Contains(jet[0]));
        EXPECT_TRUE(!(native & 32) || slope.Contains(jet[2]));
        EXPECT_TRUE(!hasForm || std::fabs(form.Eval(i / 6.0, j / 4.0) - jet[0]) <= form.error + 1e-13);
      }
    bool answer;
    std::vector<std::unique_ptr<VekMathFunctionXY>> copies;
    copies.emplace_back(f->Duplicate());
    copies.emplace_back(f->DeepDuplicate());
    if (f->_IsStreamable(1, answer)) copies.push_back(ThroughStream(*f));
    for (const auto& copy : copies) EXPECT_EQ(copy->Eval(0.8, 1.1), f->Eval(0.8, 1.1));
  }
  // The approximation was asked for 1e-9 on the whole square; twice that is allowed here.
  EXPECT_NEAR(proxy->Eval(1.3, 0.4), fraction.Eval(1.3, 0.4), 2e-9);
}

// A crank of which a caller writes down the formula alone, after a hundred turns and more.
TEST(FunctionProtocol, FormulasHaveDerivativesFarFromZero) {
  struct Crank : VekMathFunctionXY {
    using VekMathFunctionXY::Eval;
    double Eval(const double& x, const double& y) const override { return std::sin(x) * std::cos(y); }
    VekMathFunctionXY* Duplicate() const override { return new Crank(*this); }
    const char* IsA() const override { return "Crank"; }
  } const both;
  // The formula fills jet[0] alone, so both derivatives have to be worked out from values.
  const Formula one([](double t, double* jet) { jet[0] = std::sin(t); }, Formula::ValueOnly);
  // 628.3 is just short of a hundred turns. Near 1000 neighbouring doubles are about 1e-13 apart,
  // so the step of a difference must be chosen with care to keep even second derivatives within
  // 1e-8.
  for (const double t : {0.3, 100., 628.3, 1000.}) {
    SCOPED_TRACE(t);
    EXPECT_NEAR(one.EvalFirstDeriv(t), std::cos(t), 1e-8);
    EXPECT_NEAR(one.EvalSecondDeriv(t), -std::sin(t), 1e-8);
    EXPECT_NEAR(both.EvalFirstDerivX(t, t), std::cos(t) * std::cos(t), 1e-8);
    EXPECT_NEAR(both.EvalSecondDerivY2(t, t), -std::sin(t) * std::cos(t), 1e-8);
  }
}

TEST(FunctionProtocol, DamagedStreamsEndInAnError) {
  const Functions functions;
  VekMathStream writer;
  functions.piecewise.Stream(writer);
  std::vector<char> bytes(writer.GetLength());
  writer.GetMemoryCopy(bytes.data(), bytes.size());
  // The first cut loses most of the function, the second only the final byte, so running out of
  // data must be noticed at the very end as well.
  for (const size_t length : {bytes.size() / 3, bytes.size() - 1})
    EXPECT_THROW(
        {
          VekMathStream reader(bytes.data(), length);
          VekMathFunctionX* read = nullptr;
          VekMathFunctionGeneral::UnStream(reader, read, kTolerance);
        },
        VekMathInputError::ThrowSmartPtr);
  VekMathStream forged;  // a function inside a function, and so on
  // Every round opens another function and none is completed. A reader that recursed without limit
  // could exhaust the stack before it reached the end of the data. The three writes must match
  // what the reader expects at the start of a nested function; if that layout changes, the bytes
  // may be refused at the first level and the test would pass without testing depth.
  for (int i = 0; i < 100000; ++i) {
    forged.WriteString("MA");
    forged.WriteShort(short{6});
    forged.WriteShort(short{1});
  }
  bytes.resize(forged.GetLength());
  forged.GetMemoryCopy(bytes.data(), bytes.size());
  VekMathStream reader(bytes.data(), bytes.size());
  VekMathFunctionX* read = nullptr;
  EXPECT_THROW(VekMathFunctionGeneral::UnStream(reader, read, kTolerance), VekMathInputError::ThrowSmartPtr);
}

TEST(ConcreteFunctions, QuinticMeetsItsEndsForAnyLength) {
  for (const double h : {1e-3, 1.0, 1e3}) {
    // The derivatives are divided by h and h squared, so that d * h and s * h * h come out as 5
    // and 6 for every length and the same limits serve all three. With h = 1e-3 the end slope is
    // 5000.
    const VekMathQuinticX q(1, 2 / h, -3 / (h * h), 4, 5 / h, 6 / (h * h), h);
    double f, d, s;
    q.Eval(h, 7, &f, &d, &s);
    EXPECT_NEAR(f, 4, 1e-13);
    EXPECT_NEAR(d * h, 5, 1e-12);
    EXPECT_NEAR(s * h * h, 6, 1e-11);
  }
  // Over length zero the ends 7 and 9 cannot both be met; the start value wins, and it holds
  // everywhere.
  EXPECT_EQ(VekMathQuinticX(7, 1, 1, 9, 1, 1, 0).Eval(3), 7);
}

TEST(ConcreteFunctions, PolynomialsMoveTheirVariable) {
  const Functions functions;
  // Working on copies leaves the quintic unchanged as the reference for all comparisons.
  VekMathPolynomX shifted(functions.quintic), formal(functions.quintic), linear(functions.quintic);
  shifted.ApplyShiftOnVariable(0.3);
  formal.ApplyFormalShiftOnVariable(0.3);
  linear.ApplyFormalLinearChangeOnVariable(2, 0.3);
  const std::unique_ptr<VekMathPolynomX> square(functions.quintic.Square());
  for (const double t : {-1.0, 0.2, 1.5}) {
    const double expected = functions.quintic.Eval(t + 0.3);
    EXPECT_NEAR(shifted.Eval(t), expected, 1e-14 * (1 + std::fabs(expected)));
    EXPECT_NEAR(formal.Eval(t), expected, 1e-13 * (1 + std::fabs(expected)));
    // The variable is replaced by 2 t + 0.3, so t = 1.5 must give the quintic at 3.3.
    EXPECT_NEAR(linear.Eval(t), functions.quintic.Eval(2 * t + 0.3), 1e-11);
    EXPECT_NEAR(square->Eval(t), std::pow(functions.quintic.Eval(t), 2), 1e-10);
  }
  // The interval runs backwards from 1.5 to 0.2, so the integral changes sign. The qualified call
  // on the other side bypasses any override and runs the base class's own integration, which gives
  // an independent value.
  EXPECT_NEAR(functions.quintic.Integrate(VekMathInterval(1.5, 0.2), 0),
              -functions.quintic.VekMathFunctionX::Integrate(VekMathInterval(0.2, 1.5), 1e-13), 1e-13);
  // f(1 / s) in a model 1000 times as large, and a length 1000 times as long.
  const std::unique_ptr<VekMathFunctionX> large(
      VekCreateScaledFunction(1000, &functions.quintic, VekMathAttrScaleOption(0, 0), VekMathAttrScaleOption(1, 1)));
  EXPECT_NEAR(large->Eval(700), 1000 * functions.quintic.Eval(0.7), 1e-9);
}

// Searches that halve their range rely on it.
TEST(ConcreteFunctions, BoundsOfPolynomialsCloseInOnShortIntervals) {
  // The cubic is 150 - 3 t + 2 t^2 + t^3. Its constant has no part in the derivatives, but doubles
  // near 150 are about 3e-14 apart: bounds formed from differences of values would drown in that
  // once divided by a length of 1e-8, let alone by its square.
  const double powers[] = {150, -3, 2, 1};
  const VekMathPolynomX cubic(3, powers, 0);
  for (const double length : {1e-2, 1e-4, 1e-6, 1e-8}) {
    VekMathInterval jet[3];
    cubic.EvalJet(VekMathInterval(0.4, 0.4 + length), 2, jet);
    // First and second derivative at 0.4, the left end: -0.92 and 6.4.
    const double slopes[] = {-3 + 4 * 0.4 + 3 * 0.4 * 0.4, 4 + 6 * 0.4};
    for (const int k : {0, 1}) {
      EXPECT_TRUE(jet[k + 1].Contains(slopes[k])) << length;
      // The first derivative changes by about 6.4 times the length and the second by 6 times, so a
      // factor of 10 leaves little slack. The 1e-5 covers rounding, which dominates on the
      // shortest intervals.
      EXPECT_LE(jet[k + 1].Length(), 10 * length + 1e-5) << length;
    }
  }
}

// A search would lose a root there: on both sides of it the bounds would leave it out.
TEST(ConcreteFunctions, BoundsOfPolynomialsHoldTheirEndsFarFromZero) {
  const double powers[] = {0, 1, 0, 0};  // x - origin, also as one of two variables
  for (const double origin : {0.1, 1000.1, 1e6 + 0.1}) {
    // The interval is a single step between doubles, about 1e-13 wide at 1000.1 and 1e-10 at a
    // million. The difference end - origin is exact, so the bounds get no tolerance and must reach
    // both ends.
    const double end = std::nextafter(origin, HUGE_VAL);
    VekMathInterval value, onFace;
    VekMathPolynomX(1, powers, origin).EvalJet(VekMathInterval(origin, end), 0, &value);
    VekMathPolynomXY(1, 1, powers, 0, origin).EvalJet(VekMathInterval(0, 1), VekMathInterval(origin, end), 0, &onFace);
    for (const VekMathInterval& bounds : {value, onFace})
      EXPECT_TRUE(bounds.Contains(0) && bounds.Contains(end - origin)) << origin;
  }
}

TEST(ConcreteFunctions, SplinesThroughPoints) {
  // A cubic is its own spline, in either direction; its second derivative is continuous.
  std::vector<double> x, y;
  // The second derivative, 6 t - 4, is -4 at 0 and 14 at 3. A spline that set it to zero at its
  // ends could not reproduce this cubic.
  const auto cubic = [](double t) { return t * t * t - 2 * t * t + 0.5; };
  for (const double t : {0.0, 0.4, 1.0, 1.3, 2.5, 3.0}) x.push_back(t), y.push_back(cubic(t));
  for (int direction = 0; direction < 2; ++direction) {
    const std::unique_ptr<VekMathFunctionX> spline(
        VekMathFunctionX::CreateCubicInterpolation(6, x.data(), y.data(), kTolerance));
    // The samples go half a unit beyond the points on both sides, so the end pieces must continue
    // as the same cubic.
    for (double t = -0.5; t < 3.5; t += 0.1) EXPECT_NEAR(spline->Eval(t), cubic(t), 1e-12);
    // At the inner point 1.3 two pieces meet. The true change over 1e-9 is only 6e-9, so a larger
    // difference would be a jump.
    EXPECT_NEAR(spline->EvalSecondDeriv(1.3 - 1e-9), spline->EvalSecondDeriv(1.3), 1e-7);
    // The second pass gets the points in descending order and must give the same curve.
    std::reverse(x.begin(), x.end()), std::reverse(y.begin(), y.end());
  }
  // A parameter map must not fold, however steep one of its steps is; a doubled point counts once.
  const double steps[6] = {0, 1, 2, 2, 3, 4}, values[6] = {0, 0.01, 0.02, 0.02, 1, 1.01};
  const std::unique_ptr<VekMathFunctionX> map(VekMathFunctionX::CreateCubicInterpolation(6, steps, values, kTolerance));
  // Ending before 3.985 keeps t + 0.01 within the last point, 4.
  for (double t = 0; t < 3.985; t += 0.01) EXPECT_LE(map->Eval(t), map->Eval(t + 0.01) + 1e-15);
  for (int i = 0; i < 6; ++i) EXPECT_NEAR(map->Eval(steps[i]), values[i], 1e-14);
}

TEST(ConcreteFunctions, CirclesAndPolesAreSolvedAsTheyAre) {
  // One set serves all the searches. The counts below hold only because each search replaces the
  // previous roots and does not add to them.
  VekMathSetOfPointsND roots(1);
  // In turn these are sin t, cos t - 1 and cos t + 2. The second touches zero without crossing it,
  // and the third never falls below 1.
  const VekMathTrigonometricX sine(0, 1, 0, 1, kTolerance), touching(1, 0, -1, 1, kTolerance),
      apart(1, 0, 2, 1, kTolerance);
  EXPECT_EQ(SolveFunctionX(sine, VekMathInterval(0, Vek2PI), roots), VekMathOK);  // the period's end is its start
  ASSERT_EQ(roots.GetNumberOfPoints(), 2);
  EXPECT_EQ(roots[0][0], 0);
  EXPECT_NEAR(roots[1][0], VekPI, 1e-15);
  EXPECT_EQ(SolveFunctionX(touching, VekMathInterval(-1, 7), roots), VekMathOK);
  // The double roots 0 and 6.283 each count once, though no change of sign reveals them.
  EXPECT_EQ(roots.GetNumberOfPoints(), 2);
  EXPECT_EQ(SolveFunctionX(apart, VekMathInterval(-1, 7), roots), VekMathOK);
  EXPECT_EQ(roots.GetNumberOfPoints(), 0);
  // The tangent has poles between its roots; where both parts vanish there is no root either.
  const VekMathTrigonometricX cosine(1, 0, 0, 1, kTolerance);
  EXPECT_EQ(SolveFunctionX(VekMathFractionX(&sine, &cosine, kTolerance), VekMathInterval(1, 7), roots), VekMathOK);
  // On [1, 7] the roots are at 3.142 and 6.283. At the poles 1.571 and 4.712 the sign changes too,
  // but these must not be reported.
  ASSERT_EQ(roots.GetNumberOfPoints(), 2);
  EXPECT_NEAR(roots[0][0], VekPI, 1e-14);
  const VekMathLinearX line(1, -VekPI);
  EXPECT_EQ(SolveFunctionX(VekMathFractionX(&sine, &line, kTolerance), VekMathInterval(1, 7), roots), VekMathOK);
  // At pi numerator and denominator vanish together and the quotient tends to -1, which leaves
  // 6.283 as the only root.
  EXPECT_EQ(roots.GetNumberOfPoints(), 1);
  // At 0 this is -pi over zero: the result is the library's own infinite value, with the sign of
  // the numerator.
  EXPECT_EQ(VekMathFractionX(&line, &sine, kTolerance).Eval(0.0), -VekMathInfinite);
}

}  // namespace

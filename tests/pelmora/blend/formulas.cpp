// Blends from their formulas.
#include <gtest/gtest.h>

#include <cmath>

#include "MakeKnots.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekBlendKind.h"
#include "VekCircle.h"
#include "VekConnectComputer.h"
#include "VekConnectCutter.h"
#include "VekConnectSupport.h"
#include "VekFormulaEquation.h"
#include "VekLine.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekConstantFilletTool.h"

namespace {

// (t, u, v, s, point): every condition that formulas are made of, on one curve with a face, one surface and one spine.
struct AllConditions {
  static constexpr int kUnknowns = 7;
  VekBlendSide curve, surface, spine;
  const VekMathFunctionX* law;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> edge = VekPlaceOnCurve(curve, x[0]), wall = VekPlaceOnSurface(surface, x + 1),
                         along = VekPlaceOnCurve(spine, x[3]);
    const Real radius = VekEvalLaw(*law, spine, x[3]);
    VekTouches(VekCentreAbove(wall, radius), radius, edge, f);
    f[2] = VekLiesAcross(along, wall.P);
    VekCoincide(VekCentreAcross(along, wall, radius), edge.N + VekTriple<Real>{{x[4], x[5], x[6]}}, f + 3);
  }
};

struct Equation : VekFormulaEquation<AllConditions> {
  using VekFormulaEquation::EvalBend;
  using VekFormulaEquation::VekFormulaEquation;
};

// (t, u, v, s): a ball on a surface that touches an edge. Its radius varies along a spine, across which its centre
// lies.
struct VaryingBall {
  static constexpr int kUnknowns = 4;
  VekBlendSide edge, surface, spine;
  const VekMathFunctionX* law;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekTriple<Real> centre = LocateCentre(x);
    VekTouches(centre, VekEvalLaw(*law, spine, x[3]), VekPlaceOnCurve(edge, x[0]), f);
    f[2] = VekLiesAcross(VekPlaceOnCurve(spine, x[3]), centre);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAbove(VekPlaceOnSurface(surface, x + 1), VekEvalLaw(*law, spine, x[3]));
  }
};

class VaryingComputer : public VekConnectComputer {
 public:
  static constexpr VekBlendLayout kLayout = {14, 4, {{0, 4}, {1, 7}, {}}, 10, 13, 3};
  VaryingComputer(const VekBlendInput& input, const VekCurve* spine, const VekMathFunctionX* law)
      : VekConnectComputer(kLayout, input), law_(law) {
    AddSpine(spine);
  }
  double GetReach() const override { return 10; }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double) const override {
    return std::make_unique<VekFormulaEquation<VaryingBall>>(configuration_, tolerance_,
                                                             VaryingBall{sides_[0], sides_[1], sides_[2], law_});
  }

 private:
  const VekMathFunctionX* const law_;
};

class VaryingPiece : public VekConnectPieceCx2 {
 public:
  VaryingPiece(const TestModel& model, const VekBlendKind& kind, const VekBlendInput& input, VekBlendArc arc,
               VekCurve* spine)
      : VekConnectPieceCx2(model.factory, model.newest, kind, input.supports, input.tool, VekBlendRegular,
                           std::move(arc)),
        spine_(spine) {
    Prepare();
  }

 protected:
  VekCurve* GetSpine() const override { return spine_; }
  VekSurface* CreateBlendSurface(int, const VekBlendArc&, int&) override { return nullptr; }

 private:
  VekCurve* const spine_;
};

}  // namespace

// From the formula alone: starts, march, sections, and places on the spine.
TEST(BlendFormulas, MakeBlendsWhoseSizeVariesAlongASpine) {
  TestModel model;
  constexpr double kHeight = 5, kRadii[] = {7, 0.03, 0.0005};
  const VekMathPolynomX law(2, kRadii);
  VekConnectSupport supports[2];
  supports[0].kind = VekConnectSupport::kCurve;
  supports[0].curve = model.factory->CreateLine(VekMathPoint(-40, 0, kHeight), VekMathPoint(40, 0, kHeight));
  supports[1].SetSurface(
      MakeSplineSurface(
          model.factory, [](double u, double v) { return VekMathPoint(100 * u - 50, 60 * v - 30, 0); }, 100, 60),
      1);
  // From -25 to 25: its parameter runs twice as slow as the way along it.
  VekMathSetOfPoints ends(2);
  ends[0] = VekMathPoint(-50, 3, 20), ends[1] = VekMathPoint(50, 3, 20);
  VekCurve* const spine = model.factory->CreateNurbsCurve(MakeKnots(1, {-25, 25}, {}), 0, ends, nullptr);
  const VekConstantFilletTool tool(model.newest, 1);  // not asked
  const VekBlendInput input{model.factory, model.newest, supports, &tool};
  VekBlendKind kind{.supports = VekBlendSupports::CurveSurface, .toolType = 0, .name = "test"};
  kind.layout = &VaryingComputer::kLayout;

  VaryingComputer computer(input, spine, &law);
  computer.Run();
  ASSERT_EQ(computer.GetNumberOfResults(), 2);  // on both sides of the edge
  for (computer.Beginning(); computer.Next();) {
    VekConnectCutter cutter(model.factory, model.newest, computer);
    cutter.Run();
    ASSERT_EQ(cutter.GetArcs().size(), 1u);
    VaryingPiece piece(model, kind, input, std::move(cutter.GetArcs()[0]), spine);
    for (double s = -19; s < 20; s += 0.7) {
      const VekCrvParam onSpine = spine->CreateParam(s);
      VekCrvParam onEdge;
      piece.Report(2, onSpine, 0, onEdge);
      EXPECT_NEAR(supports[0].curve->EvalPoint(onEdge).GetX(), 2 * s, 1e-3);
      double radius;
      piece.GetFilletRadius(2, onSpine, radius);
      EXPECT_NEAR(radius, law.Eval(s), 1e-3);
      VekCurve* section;
      VekCrvLimits limits;
      piece.CreateCurve(section, limits, onSpine, 2);
      VekMathPoint centre;
      static_cast<VekCircle*>(section)->GetCenter(centre);
      const double aside = std::sqrt(kHeight * (2 * radius - kHeight));
      EXPECT_LE(VekMathPoint(2 * s, std::copysign(aside, centre.GetY()), radius).DistanceTo(centre), 1e-3);
    }
  }
}

TEST(BlendFormulas, KnowTheirDerivatives) {
  const TestModel model;
  VekSurface* const hill = MakeSplineSurface(
      model.factory,
      [](double u, double v) { return VekMathPoint(100 * u, 80 * v, 9 * std::sin(5 * u) * std::cos(4 * v)); }, 100, 80);
  const VekPLine* const ridge = model.factory->CreatePLine(hill->CreateParam(10, 12), hill->CreateParam(70, 55), hill);
  const VekLine* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 5), VekMathPoint(90, 40, 12));
  constexpr double kRadii[] = {6, 0.05, 0.002};
  const VekMathPolynomX law(2, kRadii);
  constexpr int n = AllConditions::kUnknowns;
  Equation equation(model.newest, model.factory->GetToleranceObject(),
                    {VekBlendSide(ridge).OnFace(ridge, -1), VekBlendSide(hill, -1), VekBlendSide(spine), &law});

  const double at[n] = {0.4, 41, 33, 0.5, 3, 2, 1}, way[n] = {0.3, -0.4, 0.5, 0.2, 0.1, -0.3, 0.6};
  constexpr double kStep = 1e-3;
  const auto eval = [&](double part, int unknown, double* f) {
    double x[n];
    for (int k = 0; k < n; ++k) x[k] = at[k] + part * kStep * (unknown < 0 ? way[k] : k == unknown);
    equation.Eval(x, f);
  };
  VekMathNxNFullMatrix J(n);
  double f[n], before[n], behind[n], bend[n];
  equation.Eval(at, f, &J);
  for (int k = 0; k < n; ++k) {
    eval(-1, k, before), eval(1, k, behind);
    for (int i = 0; i + 1 < n; ++i)
      EXPECT_NEAR(J.GetCoef(i, k), (behind[i] - before[i]) / (2 * kStep), 1e-5) << i << " by " << k;
  }
  eval(-1, -1, before), eval(1, -1, behind);
  ASSERT_TRUE(equation.EvalBend(at, way, bend));
  for (int i = 0; i + 1 < n; ++i) EXPECT_NEAR(bend[i], (before[i] - 2 * f[i] + behind[i]) / (kStep * kStep), 1e-5) << i;
}

// Blends from their formulas.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "MakeKnots.h"
#include "SplineSurface.h"
#include "VekBlendArc.h"
#include "VekBlendBound.h"
#include "VekBlendKind.h"
#include "VekChamferSurface.h"
#include "VekCircle.h"
#include "VekConnectComputer.h"
#include "VekConnectCutter.h"
#include "VekConnectSupport.h"
#include "VekError.h"
#include "VekFormulaEquation.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekSpineLaw.h"
#include "VekSpineStretches.h"
#include "VekSplineLaw.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekConstantFilletTool.h"

namespace {

// (t, u, v, s, point): every condition that formulas are made of, on one curve with a face, one surface and one spine.
struct AllConditions {
  // The entries of x are t at 0, u and v at 1 and 2, s at 3 and the point at 4 to 6. The
  // conditions fill f[0] to f[5], one fewer than the unknowns, so one degree of freedom is left.
  static constexpr int kUnknowns = 7;
  VekBlendSide curve, surface, spine;
  const VekMathFunctionX* law;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> edge = VekPlaceOnCurve(curve, x[0]), wall = VekPlaceOnSurface(surface, x + 1),
                         along = VekPlaceOnCurve(spine, x[3]);
    const Real radius = VekEvalLaw(*law, spine, x[3]);
    // The two conditions of VekTouches go to f[0] and f[1]. The next line writes f[2], so a
    // condition that took more room here would be overwritten without notice.
    VekTouches(VekCentreAbove(wall, radius), radius, edge, f);
    f[2] = VekLiesAcross(along, wall.P);
    // Ties the free point to the other unknowns, one coordinate in each of f[3] to f[5]. Adding
    // edge.N brings the normal of the face at the curve into the formula, so that its derivatives
    // are tested too.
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
  // Three conditions, f[0] to f[2], for four unknowns: the freedom that stays is the way along the
  // blend.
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
    // The radius depends on s = x[3] alone. The centre thus moves with s even while u and v stand
    // still, and the conditions that use it depend on s through it.
    return VekCentreAbove(VekPlaceOnSurface(surface, x + 1), VekEvalLaw(*law, spine, x[3]));
  }
};

class VaryingComputer : public VekConnectComputer {
 public:
  // The row of a section starts with the four unknowns. The contact on the curve begins at unknown
  // 0 and has its point at 4 to 6; the one on the surface begins at unknown 1 and has its point at
  // 7 to 9. These places have to agree with the order in which VaryingBall reads x.
  static constexpr VekBlendLayout kLayout = {14, 4, {{0, 4}, {1, 7}, {}}, 10, 13, 3};
  VaryingComputer(const VekBlendInput& input, const VekCurve* spine, const VekMathFunctionX* law)
      : VekConnectComputer(kLayout, input), law_(law) {
    AddSpine(spine);
  }
  // A fixed number above the radii that the test asks for: at the far end of the spine, s = 25,
  // these are 7 + 0.75 + 0.3125, about 8.06.
  double GetReach() const override { return 10; }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double) const override {
    // The sides come in the order of the supports, with the spine last, because the constructor
    // adds it behind them. VaryingBall is filled by position, so both orders must match.
    return std::make_unique<VekFormulaEquation<VaryingBall>>(configuration_, tolerance_,
                                                             VaryingBall{sides_[0], sides_[1], sides_[2], law_});
  }

 private:
  const VekMathFunctionX* const law_;
};

class VaryingPiece : public VekConnectPieceCx2 {
 public:
  VaryingPiece(const TestModel& model, const VekBlendKind& kind, const VekBlendInput& input, const VekBlendArc& arc,
               VekCurve* spine)
      : VekConnectPieceCx2({model.factory, model.newest, kind, input.supports, *input.tool, VekBlendRegular, arc}),
        spine_(spine) {
    // Called here and not from a base constructor: virtual calls made while the base is under
    // construction would not reach GetSpine of this class, and spine_ would not be set yet.
    Prepare();
  }

 protected:
  VekCurve* GetSpine() const override { return spine_; }
  VekSurface* CreateBlendSurface(int, const VekBlendArc&, int&) override { return nullptr; }

 private:
  VekCurve* const spine_;
};

// Contacts that lie across the y axis, the last one above it, at a distance from both others.
struct Triangle {
  // Two unknowns, u and v, for each contact, and five conditions in f[0] to f[4]. The freedom that
  // is left is the place along the y axis.
  static constexpr int kUnknowns = 6;
  VekBlendSide sides[3];
  double distance;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    VekTriple<Real> P[3];
    for (int i = 0; i < 3; ++i) P[i] = VekPlaceOnSurface(sides[i], x + 2 * i).P;
    // Equal y puts contact i into the section of the last one, in f[0] and f[1]; the distance
    // between them goes to f[2] and f[3].
    for (int i = 0; i < 2; ++i) f[i] = P[i].x[1] - P[2].x[1], f[2 + i] = VekReaches(P[i], Real(distance), P[2]);
    // Without this a section could also slide sideways over the floor, which leaves two degrees of
    // freedom, too many for a march along one curve.
    f[4] = P[2].x[0];
  }
};

class TriangleComputer : public VekConnectComputer {
 public:
  // Six unknowns, then three points of three coordinates: 6 + 3 * 3 = 15. Each pair in faces names
  // the two contacts between which a surface lies, so contact 2, on the floor, belongs to both.
  static constexpr VekBlendLayout kLayout = {
      .size = 15, .unknowns = 6, .contacts = {{0, 6}, {2, 9}, {4, 12}}, .faces = {{0, 2}, {1, 2}}};
  TriangleComputer(const VekBlendInput& input, double distance)
      : VekConnectComputer(kLayout, input), distance_(distance) {}
  double GetReach() const override { return distance_; }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double) const override {
    return std::make_unique<VekFormulaEquation<Triangle>>(configuration_, tolerance_,
                                                          Triangle{{sides_[0], sides_[1], sides_[2]}, distance_});
  }

 private:
  const double distance_;
};

class TrianglePiece : public VekConnectPieceCx2 {
 public:
  explicit TrianglePiece(const VekBlendPieceInput& input) : VekConnectPieceCx2(input) { Prepare(); }

 protected:
  // The face number picks a pair of contacts from the layout: 0 gives contacts 0 and 2, and 1
  // gives 1 and 2. Both surfaces are built from the same rows and differ in the columns where
  // their points begin.
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override {
    const int a = layout_.faces[face].first, b = layout_.faces[face].second;
    orientation = 1;
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateChamferSurface(
        rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[a].point, layout_.contacts[b].point, 1,
        VekChamferD1D2ToolType, 10, 10, GetSupportGeometry(a), GetSupportGeometry(b), 1, 1, GetGuide(a), GetGuide(b));
  }
};

}  // namespace

// Two slopes and the floor between them: one surface from each slope to a line that both share.
TEST(BlendFormulas, MakeSurfacesBetweenThreeSupports) {
  BlendModel model;
  VekSurface* const surfaces[3] = {model.Plane({-20, 0, 0}, {-21, 0, 1}, {-20, 1, 0}, 0, -40, 50, 40),
                                   model.Plane({20, 0, 0}, {21, 0, 1}, {20, 1, 0}, 0, -40, 50, 40),
                                   model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -20, -40, 20, 30)};
  VekConnectSupport supports[3];
  for (int i = 0; i < 3; ++i) supports[i].SetSurface(surfaces[i], 1);
  // 10 above the floor.
  const double start[6] = {10 * std::sqrt(2.), 5, 10 * std::sqrt(2.), 5, 0, 5};
  VekMathSetOfPointsND starts(6);
  starts.AddPoint(start);
  const VekConstantFilletTool tool(model.newest, 1);  // not asked
  VekBlendInput input{model.factory, model.newest, supports, &tool};
  input.inits = &starts;
  VekBlendKind kind{.supports = VekBlendSupports::SurfaceSurfaceSurface, .toolType = 0};
  kind.layout = &TriangleComputer::kLayout;
  kind.createPiece = [](const VekBlendPieceInput& input) -> std::unique_ptr<VekConnectPieceCx2> {
    return std::make_unique<TrianglePiece>(input);
  };

  TriangleComputer computer(input, std::sqrt(1000.));
  computer.Run();
  ASSERT_EQ(computer.GetNumberOfResults(), 1);
  computer.Beginning(), computer.Next();
  VekConnectCutter cutter(model.factory, model.newest, computer);
  cutter.Run();
  ASSERT_EQ(cutter.GetArcs().size(), 1u);
  const std::unique_ptr<VekConnectPieceCx2> piece =
      kind.createPiece({model.factory, model.newest, kind, supports, tool, VekBlendRegular, cutter.GetArcs()[0]});
  VekCrvParam ends[2];
  int orientation;
  // The limits are asked on support 2, the floor, and the calls of CreateSurface below name the
  // same support. Limits of another support would be parameters of another curve.
  piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 2);
  VekSurface* made[2];
  for (const int slope : {0, 1}) {
    VekGeometry* borders[4];
    piece->CreateSurface(made[slope], orientation, ends[0], ends[1], 2, 15, borders, slope, 2);
    ASSERT_NE(made[slope], nullptr);
    for (int i = 0; i < 4; ++i) {
      const auto* const border = dynamic_cast<const VekPCurve*>(borders[i]);
      ASSERT_NE(border, nullptr) << i;
      EXPECT_EQ(border->GetSurface(), made[slope]);
      VekCrvParam at;
      at.SetParam(0.5, border->GetLimits());
      const VekMathPoint middle = border->EvalPoint(at);
      // Border 0 runs along the slope, 30 out and 10 up, and border 1 along the middle of the
      // floor. The others are end sections, whose middles lie 15 out and 5 up. The height is thus
      // a third of the way out.
      const double out = i == 0 ? 30 : i == 1 ? 0 : 15;  // from the middle of the floor
      EXPECT_NEAR(middle.GetX(), slope == 0 ? -out : out, 1e-6) << i;
      EXPECT_NEAR(middle.GetZ(), out / 3, 1e-6) << i;
    }
  }
  EXPECT_NE(made[0], made[1]);
  // The copy has to make surfaces of its own: other objects than those of the piece, but of the
  // same type for the same face.
  VekConnectPieceCx2* const copy = piece->Duplicate(VekConnectPieceCx2::kOwnGuides);
  for (const int slope : {0, 1}) {
    VekSurface* same = nullptr;
    copy->CreateSurface(same, orientation, ends[0], ends[1], 2, 0, nullptr, slope, 2);
    EXPECT_NE(same, made[slope]);
    EXPECT_EQ(same->GetBasicSurface()->IsA(), made[slope]->GetBasicSurface()->IsA());
  }
  VekSurface* none = nullptr;
  EXPECT_THROW(piece->CreateSurface(none, orientation, ends[0], ends[1], 2, 0, nullptr), VekError::ThrowSmartPtr);
}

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
  VekBlendKind kind{.supports = VekBlendSupports::CurveSurface, .toolType = 0};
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
      // The ball lies on z = 0, so its centre is at the height radius, and the edge is at kHeight.
      // From aside^2 + (radius - kHeight)^2 = radius^2 follows aside; for a radius of 7 it is
      // sqrt(5 * 9), about 6.71.
      const double aside = std::sqrt(kHeight * (2 * radius - kHeight));
      // The sign is taken from the section itself, so that one check serves the results on either
      // side of the edge.
      EXPECT_LE(VekMathPoint(2 * s, std::copysign(aside, centre.GetY()), radius).DistanceTo(centre), 1e-3);
    }
  }
}

// Cells of any length know all that a size does in them, however narrow its dips are.
TEST(BlendFormulas, BoundSizesThatDipBriefly) {
  TestModel model;
  // The size is 12 but for a dip to 4 around 31.3 and a rise to 15 around 77.1. Samples at the
  // ends and the middle of the cell from 0 to 100 would miss both.
  const double places[] = {0, 31, 31.3, 31.6, 77, 77.1, 77.2, 100}, radii[] = {12, 12, 4, 12, 12, 15, 12, 12};
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const VekSpineLaw size(line, model.factory->CreateSplineLaw(8, places, radii),
                         model.factory->CreateLinearLaw(0, 0, 100, 100));
  const VekBlendSide spine(line);
  VekSizeInCells inCells{VekFindBreaks(spine, {0, 100}, size), {}};
  for (const auto& [low, high] : {std::pair(0., 100.), {0., 50.}, {25., 50.}, {31., 32.}, {70., 80.}, {31.2, 31.4}}) {
    VekPlaceCell cell;
    cell.low[0] = low, cell.high[0] = high;
    VekBlendBound<1> t;
    // t is the place in the cell itself, from -1 at low to 1 at high, hence a gain of 1. For the
    // cell from 31.2 to 31.4, t = 0 means 31.3.
    t.gains[0] = 1, t.cell = &cell, t.size = &inCells;
    const VekBlendBound<1> bound = VekEvalLaw(*size.GetFunction(), spine, t);
    double worst = 0;
    for (int k = -5000; k <= 5000; ++k) {
      // Measures how far the size strays from the straight line value + at * gain, at 10001
      // places. In the widest cell these are 0.01 apart, so that a dip as narrow as 0.6 is met.
      const double at = k / 5000., radius = size.GetFunction()->Eval(std::midpoint(low, high) + at * (high - low) / 2);
      worst = std::max(worst, std::fabs(radius - bound.value - at * bound.gains[0]));
    }
    EXPECT_LE(worst, bound.rest + 1e-4) << low;
    // The check above would also pass for a rest that is far too large, and such a bound would
    // tell little about a cell. So it may exceed the true deviation by 30 percent at most.
    EXPECT_LE(bound.rest, 1.3 * worst + 1e-4) << low;
  }
}

// A search takes a start for each part of a spine beside a dip that is narrower than its cells.
TEST(BlendFormulas, TellWideDipsFromNarrowOnes) {
  TestModel model;
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const auto measure = [&](const std::vector<double>& places, const std::vector<double>& radii) {
    const VekSpineLaw size(line,
                           model.factory->CreateSplineLaw(static_cast<int>(places.size()), places.data(), radii.data()),
                           model.factory->CreateLinearLaw(0, 0, 100, 100));
    double width = 0;
    // The turn that begins within 0.1 of 50 is the dip. If there is none the width stays 0, which
    // fails both checks below.
    for (const VekSpineStretch& stretch : VekCutSpine(VekBlendSide(line), {0, 100}, &size))
      if (stretch.isTurn && std::fabs(stretch.range.GetMin() - 50) < 0.1) width = stretch.turnWidth;
    return width;
  };
  // The size is back at 12 after 50 on either side here, and after 1 in the next line. The widths,
  // 39 of 100 and 0.8 of 2, are about the same share of that.
  EXPECT_NEAR(measure({0, 50, 100}, {12, 5, 12}), 39, 3);
  EXPECT_NEAR(measure({0, 47, 48, 49, 50, 51, 52, 53, 100}, {12, 12, 12, 12, 5, 12, 12, 12, 12}), 0.8, 0.5);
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
  // Moves one unknown by part * kStep, or for a negative number the whole place along way. With
  // part = -1 and unknown = 3, x[3] becomes 0.499 and the rest stays.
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
    // There is one row fewer than there are unknowns. The place need not be a section: derivatives
    // have to be right wherever the formulas can be evaluated.
    for (int i = 0; i + 1 < n; ++i)
      EXPECT_NEAR(J.GetCoef(i, k), (behind[i] - before[i]) / (2 * kStep), 1e-5) << i << " by " << k;
  }
  eval(-1, -1, before), eval(1, -1, behind);
  ASSERT_TRUE(equation.EvalBend(at, way, bend));
  // The second difference along way approaches the second derivative of f(at + t * way) at t = 0,
  // which is what EvalBend has to return for that direction.
  for (int i = 0; i + 1 < n; ++i) EXPECT_NEAR(bend[i], (before[i] - 2 * f[i] + behind[i]) / (kStep * kStep), 1e-5) << i;
}

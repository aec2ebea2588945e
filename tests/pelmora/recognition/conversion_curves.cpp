// Curves that are lines and conics in truth.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <string>

#include "MakeKnots.h"
#include "Notched.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekPCircle.h"
#include "VekPCurveEquation.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSplineCurve.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/recognition/VekConvertCurveToCanonic.h"
#include "pelmora/recognition/VekCurveToCanonic.h"

namespace {

// A test model with a plane of its own, tilted and away from the origin, and curves drawn on it.
// Lengths grow with s, so one set of cases serves several sizes. Spline gives arcs that are conics
// only within some error, while Straight gives a cubic that is a line unless it is bowed.
struct Model : TestModel {
  using TestModel::TestModel;
  const VekMathVector x{0.6, 0.48, 0.64}, y{-0.8, 0.36, 0.48}, z{0, -0.8, 0.6};
  // Has to come after x, y and z: members are set up in order of declaration, and At reads all
  // three.
  const VekMathPlane plane{At(0, 0), x, y};
  // Takes a and b along the plane and c across it. As x, y and z are square to each other and of
  // length 1, distances here are those in space times s.
  VekMathPoint At(double a, double b, double c = 0) const {
    return VekMathPoint(30 * s, -20 * s, 50 * s) + x * (a * s) + y * (b * s) + z * (c * s);
  }
  // Through points of an ellipse arc, in parameters of their own, with a wave across the plane or along it.
  VekCurve* Spline(double a, double b, double from, double to, double wave = 0, double lift = 0) {
    VekMathSetOfPointsND points(3);
    std::vector<double> params;
    constexpr int n = 240;
    for (int i = 0; i <= n; ++i) {
      // The wave is a share of the radius, so 0.001 on a radius of 10 moves the points by 0.01.
      // Its nine half waves vanish at both ends, which therefore stay on the conic.
      const double ratio = 1. * i / n, t = from + (to - from) * ratio, w = 1 + wave * std::sin(9 * VekPI * ratio);
      const VekMathPoint p = At(a * w * std::cos(t), b * w * std::sin(t), lift * std::sin(3 * VekPI * ratio));
      const double row[] = {p[0], p[1], p[2]};
      points.AddPoint(row);
      // The speed in the ratio grows from 50 * s to 150 * s, so the parameter is not proportional
      // to the angle.
      params.push_back(50 * s * (ratio + ratio * ratio));
    }
    return factory->CreateSpline(points, 0, 1, 2, params.data());
  }
  VekCurve* Straight(double from, double to, double height = 0, double bow = 0) {  // a quintic with uneven speed
    VekMathSetOfPoints poles(4);
    // Inner poles at 0.1 and 0.5 of the way, not at thirds, make the speed uneven. The bow pushes
    // them to opposite sides, so the curve crosses its chord; without it all poles are on one
    // line.
    poles.Set(0, At(from, height)), poles.Set(1, At(from + 0.1 * (to - from), height + bow));
    poles.Set(2, At(from + 0.5 * (to - from), height - bow)), poles.Set(3, At(to, height));
    return factory->CreateNurbsCurve(MakeKnots(3, {0, s}), 0, poles, nullptr);
  }
};

// Both ends and all of the curve lie on the result, and the result has no more than that.
void ExpectSame(const VekCurve* curve, const VekCurve* result, double tolerance) {
  const VekCrvLimits limits = curve->GetLimits(), on = result->GetLimits();
  const auto at = [](const VekCurve* c, const VekCrvLimits& l, double ratio) {
    VekCrvParam param;
    param.SetParam(ratio, l);
    return c->EvalPoint(param);
  };
  // The result may run the other way, so its ends are matched to the nearer ends of the curve.
  const double swapped =
      at(curve, limits, 0).DistanceTo(at(result, on, 0)) > at(curve, limits, 0).DistanceTo(at(result, on, 1));
  for (const int i : {0, 1}) EXPECT_LT(at(curve, limits, i).DistanceTo(at(result, on, swapped ? 1 - i : i)), tolerance);
  // Takes places of the result and looks for the curve near them, so an arc that goes the wrong
  // way round its circle is caught.
  for (int i = 0; i <= 50; ++i) {
    double nearest = 1e9;
    for (int k = 0; k <= 3000; ++k)
      nearest = std::min(nearest, at(result, on, i / 50.).DistanceTo(at(curve, limits, k / 3000.)));
    // The curve is seen only at 3001 places, so the gap between them is allowed on top of the
    // tolerance.
    EXPECT_LT(nearest, tolerance + (on.GetHighParam() - on.GetLowParam()) / 1000);
  }
}

}  // namespace

TEST(CurveToCanonic, FindsWhatCurvesAre) {
  // Scaled together with the tolerance, the cases must give the same answers at both sizes.
  for (const double s : {1.0, 100.0}) {
    Model model(s);
    VekPlane* support = model.factory->CreatePlane(model.plane);
    const struct {
      const char* name;
      VekCurve* curve;
      const char* kind;  // "": none
      // With 1 lines, circles and ellipses are all accepted; a kType asks for that kind alone.
      // Curves that fit another kind then give no result.
      unsigned requested = 1;
      double tolerance = 0.001;
    } cases[] = {
        {"a line as NURBS", model.Straight(-3, 12), "VekLine"},
        {"a line, but a circle is wanted", model.Straight(-3, 12), "", VekCircle::kType},
        {"an arc as spline", model.Spline(10, 10, 0.3, 2), "VekCircle"},
        {"an arc, but a line is wanted", model.Spline(10, 10, 0.3, 2), "", VekLine::kType},
        {"more than half a circle", model.Spline(10, 10, 1, -3.5), "VekCircle"},
        {"a whole circle", model.Spline(10, 10, 1, 1 + Vek2PI), "VekCircle"},
        {"one and a half turns", model.Spline(10, 10, 1, 1 + 3 * VekPI), ""},
        {"an ellipse", model.Spline(10, 4, 0.3, 5), "VekEllipse"},
        {"an ellipse, but a circle is wanted", model.Spline(10, 4, 0.3, 5), "", VekCircle::kType},
        {"a circle, deformed by half the tolerance", model.Spline(10, 10, 0.3, 4, 0.00005), "VekCircle"},
        {"deformed by ten times the tolerance", model.Spline(10, 10, 0.3, 4, 0.001), ""},
        {"a circle that leaves its plane as rounding does", model.Spline(10, 10, 0.3, 4, 0, 0.0005), "VekCircle"},
        {"a circle that leaves its plane", model.Spline(10, 10, 0.3, 4, 0, 0.01), ""},
        {"the same within a wide tolerance", model.Spline(10, 10, 0.3, 4, 0, 0.004), "VekCircle", 1, 0.05},
        {"a bow", model.Straight(-3, 12, 0, 1), ""},
        {"a helix", model.factory->CreateHelix(VekMathAxis(), VekMathPoint(5 * s, 0, 0), 3 * s, 0, 9), ""},
    };
    for (const auto& c : cases)
      for (VekSurface* const surface : {static_cast<VekSurface*>(nullptr), static_cast<VekSurface*>(support)}) {
        // The helix does not lie in the plane, so the plane cannot be passed as its surface.
        if (surface && std::string(c.name) == "a helix") continue;
        SCOPED_TRACE(std::string(c.name) + (surface ? " with its plane" : ""));
        std::unique_ptr<VekCurveToCanonic> op(VekCreateCurveToCanonic(model.factory, model.newest, c.curve,
                                                                      c.curve->GetLimits(), surface, VekSkillUnrun));
        // A wave of 0.00005 on a radius of 10 * s is 0.0005 * s, half of the usual tolerance; one
        // of 0.001 is ten times that tolerance.
        op->SetTolerance(c.tolerance * s);
        op->SetRequestedType(c.requested);
        // Run answers 1 even where nothing is found; a null result tells that.
        EXPECT_EQ(op->Run(), 1);
        VekCrvLimits limits;
        VekCurve* result = op->GetResult(limits);
        EXPECT_STREQ(result ? result->IsA() : "", c.kind);
        if (!result) continue;
        // Twice the tolerance, since both the fit and the ends may be off.
        ExpectSame(c.curve, result, 2 * c.tolerance * s);
        int orientation;
        VekPCurve* onPlane = op->GetPResult(orientation, limits);
        // A curve in the plane's parameters comes exactly when the surface was given.
        ASSERT_EQ(onPlane != nullptr, surface != nullptr);
        if (onPlane) ExpectSame(c.curve, onPlane, 2 * c.tolerance * s);
      }
  }
}

// Beside the flat side of an ellipse a small distance is a large angle.
TEST(CurveToCanonic, EndsBesideAFlatEllipse) {
  Model model;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= 240; ++i) {
    // The wave changes the short half axis by at most 0.005, within the tolerance of 0.01. The arc
    // covers 2.88 in t and begins near the flat side.
    const double t = 4.4 + 0.012 * i, wave = 0.005 * std::sin(9 * t);
    const VekMathPoint p = model.At(50 * std::cos(t), (3 + wave) * std::sin(t));
    const double row[] = {p[0], p[1], p[2]};
    points.AddPoint(row);
  }
  const VekCurve* const curve = model.factory->CreateSpline(points, 0, 1, 2, nullptr);
  VekCrvLimits limits = curve->GetLimits();
  const std::unique_ptr<VekCurveToCanonic> op(
      VekCreateCurveToCanonic(model.factory, model.newest, curve, limits, nullptr, VekSkillUnrun));
  op->SetTolerance(0.01);
  op->Run();
  const VekCurve* const ellipse = op->GetResult(limits);
  ASSERT_NE(ellipse, nullptr);
  // At t = 4.4 a height error of 0.01 is 0.01 / (3 * 0.307), about 0.011 in t, and that is some
  // 0.5 along the long axis. So ends found from the height alone would miss by far. Either end of
  // the curve will do, as the ellipse may run the other way.
  for (const VekCrvParam& end : {limits.GetLow(), limits.GetHigh()}) {
    const VekMathPoint place = ellipse->EvalPoint(end);
    EXPECT_LT(std::min(place.DistanceTo(curve->EvalPoint(curve->GetStartLimit())),
                       place.DistanceTo(curve->EvalPoint(curve->GetEndLimit()))),
              0.01);
  }
}

// A stricter tolerance does not get the result of the run before.
TEST(CurveToCanonic, EachRunAnswersForItself) {
  Model m;
  // A share of 1e-4 on a radius of 50 makes waves of 0.005: within 0.1, but beyond 0.001.
  const VekCurve* const circle = m.Spline(50, 50, 0, 2, 1e-4);  // but for waves
  const std::unique_ptr<VekCurveToCanonic> op(
      VekCreateCurveToCanonic(m.factory, m.newest, circle, circle->GetLimits(), nullptr, VekSkillUnrun));
  // The wide tolerance comes again last, to show that a refusal does not stick either.
  for (const double tolerance : {0.1, 0.001, 0.1}) {
    op->SetTolerance(tolerance);
    op->Run();
    VekCrvLimits limits;
    EXPECT_EQ(op->GetResult(limits) != nullptr, tolerance == 0.1) << tolerance;
  }
}

TEST(CurveToCanonic, ChainsAndEdges) {
  Model model;
  // Three arcs of one circle, from 0.3 to 1, 1 to 3 and 3 to 5. The middle one is drawn backward.
  VekCurve* chain[] = {model.Spline(10, 10, 0.3, 1), model.Spline(10, 10, 3, 1), model.Spline(10, 10, 3, 5)};
  VekCrvParam starts[3], ends[3];
  for (int i = 0; i < 3; ++i) {
    starts[i] = chain[i]->GetStartLimit(), ends[i] = chain[i]->GetEndLimit();
    // The backward arc gets its ends exchanged, so that each piece starts where the one before it
    // ended.
    if (i == 1) std::swap(starts[i], ends[i]);
  }
  VekCrvLimits limits;
  {
    const std::unique_ptr<VekConvertCurveToCanonic> op(
        VekCreateConvertCurveToCanonic(model.factory, model.newest, 3, chain, starts, ends, nullptr, VekSkillRunNow));
    const VekCurve* circle = op->GetResult(limits);
    ASSERT_NE(circle, nullptr);
    EXPECT_EQ(op->GetSoftwareConfiguration(), model.newest);
    // The chain turns by 5 - 0.3 = 4.7 on a radius of 10, and the parameters of the circle are
    // lengths: 47.
    EXPECT_NEAR(limits.GetHighParam() - limits.GetLowParam(), 47, 1e-3);
  }
  // An edge between a cylinder and the plane across it, marched as splines on both.
  VekPlane* plane = model.factory->CreatePlane(model.plane);
  VekCylinder* cylinder =
      model.factory->CreateCylinder(VekMathAxis(model.At(0, 0), model.x, model.y, model.z), 10, -5, 5, 0, 5);
  VekMathSetOfPointsND rows(2);
  std::vector<double> params;
  for (int i = 0; i <= 200; ++i) {
    // The angle runs from 0 to 4, which stays within the cylinder's 5.
    const double t = 0.02 * i, row[] = {10 * std::cos(t), 10 * std::sin(t)};
    rows.AddPoint(row);
    // The length round the circle serves as parameter, 0 to 40, as on the line drawn on the
    // cylinder. Equal parameters then mean the same place on both surfaces.
    params.push_back(10 * t);
  }
  VekPCurve* onPlane = model.factory->CreatePSpline(rows, 0, 1, plane, params.data());
  VekPCurve* onCylinder =
      model.factory->CreatePLine(cylinder->CreateParam(0, 0), cylinder->CreateParam(40, 0), cylinder);
  VekIntCurve* edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateIntCurve(onPlane, onCylinder);
  ASSERT_NE(edge, nullptr);
  VekPointOnEdgeCurve* points[] = {model.factory->CreatePointOnEdgeCurve(edge, edge->CreateParam(5), edge),
                                   model.factory->CreatePointOnEdgeCurve(edge, edge->CreateParam(25), edge)};
  const std::unique_ptr<VekCurveToCanonic> op(
      VekCreateCurveToCanonic(model.factory, model.newest, edge, points[0], points[1], nullptr, VekSkillRunNow));
  const VekCurve* circle = op->GetResult(limits);
  ASSERT_NE(circle, nullptr);
  EXPECT_STREQ(circle->IsA(), "VekCircle");
  // The two points cut the edge at 5 and 25, so only 20 of its 40 may be returned.
  EXPECT_NEAR(limits.GetHighParam() - limits.GetLowParam(), 20, 1e-4);
}

TEST(CurveToCanonic, LinesInTheParametersOfASurface) {
  Model model;
  VekCylinder* cylinder = model.factory->CreateCylinder(VekMathAxis(), 10, 0, 50, 0, 5);
  // Without a bow the rows are on a straight line in the parameters, though it winds round the
  // cylinder in space. The bow of 3 is half a wave that leaves both ends where they were.
  for (const double bow : {0., 3.}) {
    VekMathSetOfPointsND rows(2);
    for (int i = 0; i <= 20; ++i) {
      const double row[] = {1. * i, 2. * i + bow * std::sin(0.05 * VekPI * i)};
      rows.AddPoint(row);
    }
    VekPCurve* curve = model.factory->CreatePSpline(rows, 0, 1, cylinder);
    const std::unique_ptr<VekCurveToCanonic> op(
        VekCreateCurveToCanonic(model.factory, model.newest, curve, curve->GetLimits(), cylinder, VekSkillUnrun));
    // Asks for lines in the parameters; in space this curve is a helix and no conic.
    op->Set2DDetection(1);
    op->Run();
    VekCrvLimits limits;
    int orientation = 0;
    const VekPCurve* line = op->GetPResult(orientation, limits);
    EXPECT_EQ(line != nullptr, bow == 0);
    if (!line) continue;
    // The line must run the same way as the curve.
    EXPECT_EQ(orientation, 1);
    EXPECT_STREQ(line->IsA(), "VekPLine");
  }
}

TEST(CurveToCanonic, Replay) {
  Model model;
  // Two different shapes, an arc and a line, are run for the comparison.
  CheckReplay("VekCurveToCanonic", [&](bool first) {
    const VekCurve* curve = first ? model.Spline(10, 10, 0.3, 2) : model.Straight(-3, 12);
    const std::unique_ptr<VekCurveToCanonic> op(
        VekCreateCurveToCanonic(model.factory, model.newest, curve, curve->GetLimits(), nullptr, VekSkillRunNow));
  });
}

TEST(CurveToCanonic, ANotchInAShortArcIsSeen) {
  Model model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane());
  // No tolerance is set here, so even the shallow notch of 0.01 has to be noticed under the
  // default one.
  for (const double depth : {0., 0.01, 0.3}) {
    const Notched notched{.depth = depth};
    for (const VekCurve* curve : std::initializer_list<const VekCurve*>{notched.MakeLine(model.factory),
                                                                        notched.MakePCurve(model.factory, plane)}) {
      // Decides whether the plane is passed, whether the search is made in its parameters, and
      // which of the two results is read.
      const bool isOnPlane = curve->IsATypeOf(VekPCurve::kType);
      const std::unique_ptr<VekCurveToCanonic> op(VekCreateCurveToCanonic(
          model.factory, model.newest, curve, curve->GetLimits(), isOnPlane ? plane : nullptr, VekSkillUnrun));
      op->Set2DDetection(isOnPlane);
      op->Run();
      VekCrvLimits limits;
      int orientation;
      const VekCurve* const line = isOnPlane ? op->GetPResult(orientation, limits) : op->GetResult(limits);
      EXPECT_EQ(line != nullptr, depth == 0) << curve->IsA() << " " << depth;
    }
  }
}

// Even steps along a spring of so many turns are all on one line.
TEST(CurveToCanonic, SpringsAreNoLines) {
  const Model model;
  for (const int turns : {7, 14, 28}) {
    const VekCurve* const spring =
        model.factory->CreateHelix(VekMathAxis(), VekMathPoint(8, 0, 0), 5, 0, turns * 2 * M_PI);
    const std::unique_ptr<VekCurveToCanonic> op(
        VekCreateCurveToCanonic(model.factory, model.newest, spring, spring->GetLimits(), nullptr, VekSkillRunNow));
    VekCrvLimits limits;
    EXPECT_EQ(op->GetResult(limits), nullptr) << turns;
  }
}

// At even steps, a plate with 12 to 16 lobes is on a circle, or on an ellipse.
TEST(CurveToCanonic, LobedPlatesAreNoConics) {
  struct Lobes : VekMathFunctionX {
    Lobes(int count, double phase) : count(count), phase(phase) {}
    using VekMathFunctionX::Eval;
    // Radius times cosine. A phase of pi / 2 turns the cosine into a sine, so two of these make
    // both coordinates of the plate.
    double Eval(const double& t) const override { return (50 + 0.1 * std::sin(count * t)) * std::cos(t - phase); }
    VekMathFunctionX* Duplicate() const override { return new Lobes(*this); }
    const char* IsA() const override { return "Lobes"; }
    int count;
    double phase;
  };
  const Model model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane());
  // With 12 lobes the waves are zero at 24 even steps, so samples there are exactly on the circle
  // of radius 50 while the lobes reach 0.1 off it. A count of 0 has no waves and is the true
  // circle that must still be found.
  for (const int count : {0, 7, 12, 14, 15}) {
    const Lobes u(count, 0), v(count, M_PI / 2);
    const VekCurve* const plate = model.factory->CreatePCurveEquation(&u, &v, 0, 2 * M_PI, 0, 2 * M_PI, plane);
    const std::unique_ptr<VekCurveToCanonic> op(
        VekCreateCurveToCanonic(model.factory, model.newest, plate, plate->GetLimits(), plane, VekSkillRunNow));
    VekCrvLimits limits;
    EXPECT_EQ(op->GetResult(limits) != nullptr, count == 0) << count;
  }
}

// Waves round a funnel leave their circle outward and upward at once: the distance in space counts.
TEST(CurveToCanonic, LowWavesAreACircle) {
  struct Wave : VekMathFunctionX {
    Wave(double slope, double height) : slope(slope), height(height) {}
    using VekMathFunctionX::Eval;
    // One formula for both parameters: u is the slope alone, 50 * t round the circle of radius 50,
    // and v is the wave alone.
    double Eval(const double& t) const override { return slope * t + height * std::cos(3 * t); }
    VekMathFunctionX* Duplicate() const override { return new Wave(*this); }
    const char* IsA() const override { return "Wave"; }
    double slope, height;
  };
  const Model model;
  VekSurface* const funnel = model.factory->CreateCone(VekMathAxis(), 50, M_PI / 4, 0, 2 * M_PI, -1, 1);
  // On the 45 degree slope a wave of 0.12 goes about 0.085 outward and as much upward. Each is
  // below the tolerance of 0.1, but together they are 0.12 and must be refused.
  for (const double height : {0.08, 0.12}) {
    const Wave u(50, 0), v(0, height);
    const VekCurve* const wave = model.factory->CreatePCurveEquation(&u, &v, 0, 2 * M_PI, 0, 2 * M_PI, funnel);
    const std::unique_ptr<VekCurveToCanonic> op(
        VekCreateCurveToCanonic(model.factory, model.newest, wave, wave->GetLimits(), nullptr, VekSkillUnrun));
    op->SetTolerance(0.1);
    op->Run();
    VekCrvLimits limits;
    // A wave of 0.08 stays within 0.1 in space, so the curve passes as a circle.
    EXPECT_EQ(op->GetResult(limits) != nullptr, height < 0.1) << height;
  }
}

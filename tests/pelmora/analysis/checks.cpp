// Defects of curves and surfaces, built in one at a time.
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "MakeKnots.h"
#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "TestModel.h"
#include "VekError.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "pelmora/analysis/VekCheckCurve.h"
#include "pelmora/analysis/VekCheckSurface.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekGeometryPack.h"

namespace {

// What one run of a check found. The key is the message id of the last error, as each error
// overwrites the one before; the check of surfaces fills neither the warnings nor the key.
struct Answer {
  int errors = 0, warnings = 0;
  std::string text, key;
};

// Adds to the test model a way to run each check and collect its findings, and makers of small
// NURBS whose defects follow from their poles and knots.
struct Model : TestModel {
  using TestModel::TestModel;

  Answer Check(const VekCurve* curve, bool thorough, const VekCrvLimits* limits = nullptr) {
    // Declared before the check that writes to it, so it is destroyed after it.
    VekOzmOutput out(VekOzmOutput::Memory);
    const std::unique_ptr<VekCheckCurve> check(VekCreateCheckCurve(factory, newest, curve));
    check->SetOutput(out);
    check->SetAdvancedMode();
    // All that thorough does is call SetOnlyErrors. Every case below that expects a warning sets
    // it.
    if (thorough) check->SetOnlyErrors();
    if (limits) check->SetLimits(*limits);
    EXPECT_EQ(check->Run(), 1);
    Answer answer{check->GetNumberOfErrors(), check->GetNumberOfWarnings(), "", ""};
    out.Get(answer.text);
    int count;
    // The caller gets the array and the errors in it: each error goes to Flush, the array to
    // delete[]. The id has to be read before the flush.
    VekError** const errors = check->GetCheckResult(count);
    EXPECT_EQ(count, answer.errors);
    for (int i = 0; i < count; ++i) {
      answer.key = errors[i]->GetMsgId();
      Flush(errors[i]);
    }
    delete[] errors;
    return answer;
  }
  Answer Check(const VekSurface* surface) {
    VekOzmOutput out(VekOzmOutput::Memory);
    const std::unique_ptr<VekCheckSurface> check(VekCreateCheckSurface(factory, newest, surface));
    check->SetOutput(out);
    check->SetAdvancedMode();
    check->Run();
    Answer answer;
    VekError** const errors = check->GetCheckResult(answer.errors);
    for (int i = 0; i < answer.errors; ++i) Flush(errors[i]);
    delete[] errors;
    out.Get(answer.text);
    return answer;
  }
  // Inner knots are single, so the number of points must be the degree plus the number of knots
  // minus 1: degree 2 with the knots 0, 10, 20, 30 takes 5.
  VekCurve* Nurbs(int degree, std::vector<double> knots, std::vector<VekMathPoint> points) {
    VekMathSetOfPoints poles(static_cast<int>(points.size()));
    for (size_t i = 0; i < points.size(); ++i) poles.Set(static_cast<int>(i), points[i]);
    return factory->CreateNurbsCurve(MakeKnots(degree, knots), 0, poles, nullptr);
  }
  // Biquadratic, 2 x 1 patches over [0, 2] x [0, 1]; the knot between them has the multiplicity.
  VekSurface* TwoPatches(int multiplicity, const VekMathPoint& moved) {
    // Three poles for a single quadratic patch, and one more for each time the inner knot counts.
    const int n = 3 + multiplicity;
    VekMathGridOfPoints poles(n, 3);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < 3; ++j) poles(i, j) = VekMathPoint(20. * i / (n - 1), 5 * j, 0);
    // Shifts the last row but one. With multiplicity 2 there are five rows and the patches meet in
    // the third, which stays: a shift of the fourth by 4 in z gives a slope on one side only, a
    // crease.
    for (int j = 0; j < 3; ++j) poles(n - 2, j) = poles(n - 2, j) + VekMathVector(VekMathPoint(), moved);
    // A quadratic surface loses one order of continuity with each repetition of the knot: 1 leaves
    // C1, 2 leaves C0, and 3 separates the patches. The six rows of the last lie 4 apart, so the
    // first patch ends at x = 8 and the second begins at x = 12.
    return factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2}, {multiplicity}), MakeKnots(2, {0, 1}), 0, poles,
                                       nullptr);
  }
  // The corners come row by row, not round the face: a and b lie at v = 0, c and d at v = 1. Given
  // in the order of a ring, the borders a to c and b to d cross.
  VekSurface* Bilinear(const VekMathPoint& a, const VekMathPoint& b, const VekMathPoint& c, const VekMathPoint& d) {
    const VekKnotVector knots = MakeKnots(1, {0, 1});
    VekMathGridOfPoints poles(2, 2);
    poles(0, 0) = a, poles(1, 0) = b, poles(0, 1) = c, poles(1, 1) = d;
    return factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  }
};
using P = VekMathPoint;

}  // namespace

// Each case has one defect, or none, and states the counts, a part of the text and the key that it
// must give. All of them run in one model.
TEST(CurveCheck, FindsEveryDefect) {
  Model model;
  VekCurve* line = model.factory->CreateLine(P(1, 2, 3), P(11, 2, 3));
  // A stretch of 0.0005 on a line that is sound as a whole: the limits alone make the defect.
  const VekCrvLimits tiny(line->CreateParam(2), line->CreateParam(2.0005));
  // A curve stands still where its derivative vanishes. Two equal poles at the start do this at t
  // = 0. In the case inside, the steps between the poles are (10, 10), (-10, 0) and (10, -10); at
  // t = 0.5 they weigh 1, 2 and 1 and add up to zero. The uneven curve starts with speed 4 * 0.01
  // / 10 = 0.004 and ends with 4 * 19 / 10 = 7.6.
  const struct {
    const char* name;
    const VekCurve* curve;
    const VekCrvLimits* limits;
    bool thorough;
    int errors, warnings;
    const char *text, *key;
  } cases[] = {
      {"sound", line, nullptr, true, 0, 0, "", ""},
      {"a helix of ten turns", model.factory->CreateHelix(VekMathAxis(), P(9, 0, 0), 2, 0, 20 * VekPI), nullptr, true,
       0, 0, "", ""},
      {"shorter than the resolution", line, &tiny, false, 1, 0, "", "GeoObIntCurveToSmall"},
      {"stands still at its start", model.Nurbs(3, {0, 1}, {P(0, 0, 0), P(0, 0, 0), P(5, 5, 0), P(10, 0, 0)}), nullptr,
       false, 1, 0, "Tangent null", "GeoObIntNullTangentCurve"},
      {"stands still inside", model.Nurbs(3, {0, 1}, {P(0, 0, 0), P(10, 10, 0), P(0, 10, 0), P(10, 0, 0)}), nullptr,
       false, 1, 0, "Tangent null", "GeoObIntNullTangentCurve"},
      {"passes its start again",
       model.Nurbs(2, {0, 10, 20, 30}, {P(0, 0, 0), P(10, 10, 0), P(10, -10, 0), P(-10, 0, 0), P(-10, 9, 0)}), nullptr,
       false, 0, 0, "", ""},
      {"an arc is too short",
       model.Nurbs(1, {0, 10, 10.0005, 20}, {P(0, 0, 0), P(10, 0, 0), P(10.0005, 0, 0), P(20, 0, 0)}), nullptr, true, 0,
       1, "Arc number 2 too short", ""},
      {"uneven speed", model.Nurbs(4, {0, 10}, {P(0, 0, 0), P(.01, 0, 0), P(.1, 0, 0), P(1, 0, 0), P(20, 0, 0)}),
       nullptr, true, 1, 1, "Bad parameterization", "GeoObIntBadGeometry"},
  };
  for (const auto& c : cases) {
    const Answer answer = model.Check(c.curve, c.thorough, c.limits);
    EXPECT_EQ(answer.errors, c.errors) << c.name << ": " << answer.text;
    EXPECT_EQ(answer.warnings, c.warnings) << c.name << ": " << answer.text;
    EXPECT_NE(answer.text.find(c.text), std::string::npos) << c.name << ": " << answer.text;
    EXPECT_EQ(answer.key, c.key) << c.name;
  }
}

// The curves are given by pairs of u and v in the plane. The first swings right, then left across
// its own path, and must be told of once; in the second u only grows, so it cannot meet itself.
TEST(CurveCheck, CurvesThatCrossThemselvesOnASurface) {
  Model model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane());
  const auto make = [&](std::vector<double> poles) {
    return model.factory->CreatePNurbs(MakeKnots(3, {0, 10, 20}), 0, poles.data(), nullptr, plane);
  };
  const Answer loop = model.Check(make({0, 0, 30, 30, 5, 40, -20, 30, 20, 0}), false);
  EXPECT_EQ(loop.errors, 1);
  EXPECT_NE(loop.text.find("Nb Of SelfIntersection = 1"), std::string::npos) << loop.text;
  EXPECT_EQ(loop.key, "GeoObIntBadGeometry");
  EXPECT_EQ(model.Check(make({0, 0, 10, 30, 15, 40, 20, 30, 25, 0}), false).errors, 0);
  // Start and end coincide here, and that meeting must not count as a crossing.
  EXPECT_EQ(model.Check(make({0, 0, 30, 10, 20, 40, -20, 30, 0, 0}), false).errors, 0);  // closed
}

TEST(CurveCheck, SoundCurvesPass) {
  Model model;
  RandomCurves random(model.factory, 3);
  for (const std::string kind : {"line", "circle", "ellipse", "parabola", "hyperbola", "helix", "rational NURBS",
                                 "long NURBS", "spline", "sim curve"})
    for (int i = 0; i < 10; ++i) {
      const Answer answer = model.Check(random.Make(kind), false);
      EXPECT_EQ(answer.errors, 0) << kind << ": " << answer.text;
    }
}

TEST(SurfaceCheck, FindsEveryDefect) {
  Model model;
  // Of the plate only the corner d is raised, so a twisted but regular surface has to pass. In the
  // third case a, b and c coincide, which shrinks the borders a to b and a to c to points.
  const struct {
    const char* name;
    const VekSurface* surface;
    const char* text;  // "": sound
  } cases[] = {
      {"a plate", model.Bilinear(P(0, 0, 0), P(9, 0, 0), P(0, 7, 0), P(9, 7, 3)), ""},
      {"crossed borders", model.Bilinear(P(0, 0, 0), P(9, 0, 0), P(9, 7, 0), P(0, 7, 0)), "self-intersecting"},
      {"two borders that are points", model.Bilinear(P(0, 0, 0), P(0, 0, 0), P(0, 0, 0), P(9, 7, 0)),
       "Length too small"},
      {"flat patches", model.TwoPatches(1, P(0, 0, 0)), "C2 continuity"},
      {"a crease", model.TwoPatches(2, P(0, 0, 4)), "C1 continuity"},
      {"a gap", model.TwoPatches(3, P(0, 0, 0)), "C0 continuity"},
  };
  for (const auto& c : cases) {
    ASSERT_NE(c.surface, nullptr) << c.name;
    const Answer answer = model.Check(c.surface);
    // Pins only whether there are errors, not how many.
    EXPECT_EQ(answer.errors == 0, *c.text == 0) << c.name << ": " << answer.text;
    EXPECT_NE(answer.text.find(c.text), std::string::npos) << c.name << ": " << answer.text;
  }
}

// The middle row of poles is pulled past the far border: the surface runs out and back again.
TEST(SurfaceCheck, TellsOfATwist) {
  Model model;
  VekMathGridOfPoints poles(3, 3);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) poles(i, j) = P(5 * i, 5 * j, 0);
  // The regular place would be (5, 5, 0), so the pull is 25 in x, while the far border is at x =
  // 10.
  poles(1, 1) = P(30, 5, 0);
  const VekKnotVector knots = MakeKnots(2, {0, 1});
  const Answer answer = model.Check(model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr));
  // A twist is no error. It shows in the text alone, so that is where its place is read from.
  EXPECT_EQ(answer.errors, 0) << answer.text;
  double u = 0, v = 0;
  // The text must begin with this warning and give both numbers; otherwise u and v would be of no
  // use below.
  ASSERT_EQ(sscanf(answer.text.c_str(), "WARNING : twist detected by VekTwistAnalysis at U = %lf V = %lf", &u, &v), 2)
      << answer.text;
  const double pull = 2 * v * (1 - v) * 25;  // of the middle row, at its strongest
  // Here x = 10u + 2u(1 - u) * pull and y = 10v, so the surface folds where the derivative of x by
  // u is zero. At v = 0.5 the pull is 12.5, and 10 + 25(1 - 2u) = 0 gives u = 0.7.
  EXPECT_NEAR(10 + 2 * (1 - 2 * u) * pull, 0, 0.01) << u << " " << v;
}

TEST(SurfaceCheck, SoundSurfacesPass) {
  Model model;
  RandomSurfaces random(model.factory, 3);
  for (const std::string kind : {"plane", "cylinder", "cone", "sphere", "torus", "turned line", "turned circle",
                                 "turned ellipse", "extruded circle", "long NURBS", "fillet section", "ruled section"})
    for (int i = 0; i < 5; ++i) {
      const VekSurface* surface = random.Make(kind);
      const Answer answer = model.Check(surface);
      EXPECT_EQ(answer.errors, 0) << kind << " " << i << ": " << answer.text;
      // Asked apart from the errors, because a twist would not raise their number.
      EXPECT_EQ(answer.text.find("twist"), std::string::npos) << kind << " " << i << ": " << answer.text;
    }
}

TEST(GeometryPack, AsksTheChecks) {
  Model model;
  VekGeometryPack pack(model.newest, model.factory);
  pack.AddCurve(model.factory->CreateLine(P(1, 2, 3), P(11, 2, 3)));
  pack.AddSurface(model.Bilinear(P(0, 0, 0), P(9, 0, 0), P(0, 7, 0), P(9, 7, 3)));
  VekOzmOutput out(VekOzmOutput::Memory);
  EXPECT_EQ(pack.CheckValidity(out, true), VekOzmOperator::VekCheckOK);
  // The pack keeps what it was given before, so one bad surface among sound members must turn the
  // whole answer.
  pack.AddSurface(model.Bilinear(P(0, 0, 0), P(9, 0, 0), P(9, 7, 0), P(0, 7, 0)));
  EXPECT_EQ(pack.CheckValidity(out, true), VekOzmOperator::VekCheckError);
}

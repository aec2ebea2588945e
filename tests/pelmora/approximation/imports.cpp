// NURBS data from elsewhere: made into geometry, joined, cut where surfaces need it, and mended.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "pelmora/approximation/VekBreakPCurveImport.h"
#include "pelmora/approximation/VekConcatenateNurbs.h"
#include "pelmora/approximation/VekMathNurbsCurveTools.h"
#include "pelmora/approximation/VekMathNurbsSurfaceTools.h"
#include "pelmora/approximation/VekNurbsQuality.h"
#include "pelmora/factories/ApproximationFactories.h"

namespace {

// Fills a set by calling f with 0 to count - 1, so that control points can be written as a formula
// of their index.
VekMathSetOfPoints MakePoints(int count, const std::function<VekMathPoint(int)>& f) {
  VekMathSetOfPoints points(count);
  for (int i = 0; i < count; ++i) points[i] = f(i);
  return points;
}

TEST(MathNurbsTools, GeometryIsSmoothPieceByPiece) {
  const TestModel model;
  // Degree 3 with inner multiplicities 2 and 1 gives 4 + 3 = 7 control points. The simple knot at
  // 20 is C2, so only the one at 10 calls for a cut.
  const VekKnotVector knots = MakeKnots(3, {0, 10, 20, 30}, {2, 1});  // C1 at 10 only
  const VekMathSetOfPoints points = MakePoints(
      knots.GetNumberOfControlPoints(), [](int i) { return VekMathPoint(8 * i, 10 * std::sin(2 * i), 5 * i % 7); });
  const std::unique_ptr<VekMathNurbsCurveTools> onCurve(
      VekCreateMathNurbsCurveTools(knots, 0, points, MathNurbsDimension3D, nullptr));
  VekListPtrVekCurve curves;
  onCurve->ConvertToC2NurbsCurves(model.factory, curves);
  // The pieces cover [0, 10] and [10, 30]. These lists count from 1.
  ASSERT_EQ(curves.Size(), 2);

  VekMathSetOfPoints* joined;
  double* weights;
  VekKnotVector* joinedKnots;
  // On success the three outputs are new objects that belong to the caller, hence the deletes
  // below.
  ASSERT_TRUE(VekConcatenateNurbsCurves(&curves, joined, weights, joinedKnots));
  const VekCurve* again = model.factory->CreateNurbsCurve(*joinedKnots, 0, *joined, weights);
  const VekCurve* original = model.factory->CreateNurbsCurve(knots, 0, points, nullptr);
  for (double t = 0.1; t < 30; t += 0.37)
    EXPECT_LT(again->EvalPoint(again->CreateParam(t)).DistanceTo(original->EvalPoint(original->CreateParam(t))), 1e-9);
  delete joined, delete joinedKnots, delete[] weights;
  VekListPtrVekCurve wrong;
  // In this order the first piece ends at 30 and the next begins at 0, so they don't join. The
  // variable joined still holds the address freed above; finding null there shows that a failure
  // clears it.
  wrong.Append(curves[2]), wrong.Append(curves[1]);
  EXPECT_FALSE(VekConcatenateNurbsCurves(&wrong, joined, weights, joinedKnots));
  EXPECT_EQ(joined, nullptr);

  const int n = knots.GetNumberOfControlPoints();
  VekMathGridOfPoints grid(n, n);
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < n; ++j) grid(i, j) = VekMathPoint(8 * i, 7 * j, 4 * std::sin(i + 2 * j));
  const std::unique_ptr<VekMathNurbsSurfaceTools> onSurface(
      VekCreateMathNurbsSurfaceTools(knots, knots, 0, grid, nullptr));
  VekListPtrVekSurface surfaces;
  int alongU, alongV;
  // The return value is not the number of surfaces, which is 4: two along u times two along v, as
  // both directions have the knot at 10.
  EXPECT_EQ(onSurface->ConvertToC2NurbsSurfaces(model.factory, surfaces, alongU, alongV), 2);
  EXPECT_EQ(alongU, 2);
  ASSERT_EQ(surfaces.Size(), 4);
  VekListPtrVekSurface byV;  // u runs fastest there, v here
  // The conversion yields (0, 0), (1, 0), (0, 1), (1, 1) as surfaces 1 to 4. The joining expects v
  // to run fastest, so the middle two change places; otherwise it would try to join pieces that
  // touch at a corner only.
  for (const int i : {1, 3, 2, 4}) byV.Append(surfaces[i]);
  VekMathGridOfPoints* joinedGrid;
  VekKnotVector* joinedV;
  ASSERT_TRUE(VekConcatenateNurbsSurfaces(&byV, 2, 2, joinedGrid, weights, joinedKnots, joinedV));
  const VekSurface* whole = model.factory->CreateNurbsSurface(*joinedKnots, *joinedV, 0, *joinedGrid, nullptr);
  const VekSurface* first = model.factory->CreateNurbsSurface(knots, knots, 0, grid, nullptr);
  for (double u = 0.1; u < 30; u += 1.7)
    for (double v = 0.1; v < 30; v += 1.3)
      EXPECT_LT(whole->EvalPoint(whole->CreateParam(u, v)).DistanceTo(first->EvalPoint(first->CreateParam(u, v))),
                1e-9);
  delete joinedGrid, delete joinedKnots, delete joinedV, delete[] weights;
}

// All weights of a piece may be multiplied by a number, as cutting a conic does.
TEST(ConcatenatedNurbs, PiecesKeepTheirShapeWhateverTheirWeights) {
  const TestModel model;
  // Indexed by the piece along u and along v. Neighbours always differ: next to each other along u
  // at j = 0 stand 1 and 3, so the joined weights fit only after one side has been scaled.
  const double factors[2][2] = {{1, 2}, {3, 0.5}};
  // Takes indices over the whole net, as the points do. The last row of one piece and the first of
  // the next have the same index, 2 * 0 + 2 = 2 * 1 + 0, so before the factors they agree.
  const auto getWeight = [](int i, int j) { return 1 + 0.4 * std::sin(3 * i + j); };
  VekListPtrVekCurve curves;
  VekListPtrVekSurface surfaces;
  for (const int i : {0, 1}) {
    const VekKnotVector u = MakeKnots(2, {10. * i, 10. * (i + 1)});
    for (const int j : {0, 1}) {
      VekMathGridOfPoints grid(3, 3);
      double weights[9];  // u runs fastest
      for (int p = 0; p < 3; ++p)
        for (int q = 0; q < 3; ++q) {
          grid(p, q) = VekMathPoint(5 * (2 * i + p), 5 * (2 * j + q), 4 * std::sin(2 * i + p + 4 * j + 2 * q));
          weights[3 * q + p] = factors[i][j] * getWeight(2 * i + p, 2 * j + q);
        }
      const VekKnotVector v = MakeKnots(2, {10. * j, 10. * (j + 1)});
      surfaces.Append(model.factory->CreateNurbsSurface(u, v, 1, grid, weights));
      // The curves need the pieces along u only, so one is made while j is 0. Its weights are the
      // first three of the nine, which belong to q = 0 because u runs fastest.
      if (j == 1) continue;
      const VekMathSetOfPoints row = MakePoints(3, [&](int p) { return grid(p, 0); });
      curves.Append(model.factory->CreateNurbsCurve(u, 1, row, weights));
    }
  }
  VekMathSetOfPoints* points;
  VekMathGridOfPoints* grid;
  double* weights;
  VekKnotVector *u, *v;
  ASSERT_TRUE(VekConcatenateNurbsCurves(&curves, points, weights, u));
  const VekCurve* const curve = model.factory->CreateNurbsCurve(*u, 1, *points, weights);
  // Freed before the second joining, which stores new objects in the same variables weights and u.
  delete points, delete u, delete[] weights;
  ASSERT_TRUE(VekConcatenateNurbsSurfaces(&surfaces, 2, 2, grid, weights, u, v));
  const VekSurface* const surface = model.factory->CreateNurbsSurface(*u, *v, 1, *grid, weights);
  delete grid, delete u, delete v, delete[] weights;
  // Neither s nor t ever hits 10 exactly, so it is always clear which piece to compare with.
  for (double s = 0.3; s < 20; s += 0.7) {
    const VekCurve* const own = curves[s < 10 ? 1 : 2];
    EXPECT_LT(curve->EvalPoint(curve->CreateParam(s)).DistanceTo(own->EvalPoint(own->CreateParam(s))), 1e-9);
    for (double t = 0.4; t < 20; t += 1.1) {
      // The list counts from 1 with v fastest: s = 10.1 and t = 0.4 give index 3, the piece with i
      // = 1 and j = 0.
      const VekSurface* const piece = surfaces[1 + 2 * (s > 10) + (t > 10)];
      EXPECT_LT(surface->EvalPoint(surface->CreateParam(s, t)).DistanceTo(piece->EvalPoint(piece->CreateParam(s, t))),
                1e-9);
    }
  }
}

TEST(BreakPCurveImport, PiecesLieOnOnePatchAndInOnePeriod) {
  const TestModel model;
  // Degree 2 with one simple inner knot takes four control points. In u they run from 1 to 25.6,
  // in v through 0, 2, 4, 2.
  const VekKnotVector knots = MakeKnots(2, {0, 1, 2});
  const double weights[] = {1, 0.6, 1.5, 1};
  for (const bool isRational : {false, true}) {
    // Two and a half times round a surface of period 10 with a knot line at u = 4 and one at v = 3.
    const VekMathSetOfPoints points =
        MakePoints(4, [](int i) { return VekMathPoint(1 + 8.2 * i, i == 3 ? 2 : 2 * i, 0); });
    VekFrFNurbsMultiForm curve(points, isRational, knots, 2, 1, weights, model.factory->GetToleranceObject());
    const double u[] = {4}, v[] = {3};
    // Through the interface, the only thing that a host knows.
    const std::unique_ptr<VekPGMBreakPCurveImport> op(
        VekCreateBreakPCurveImport(model.newest, &curve, 1, u, 1, v, model.factory->GetToleranceObject()));
    // Only u is closed. The curve may leave [0, 10] in u and is brought back by whole periods,
    // while v is taken as it is.
    op->SetSurfaceClosureInU(0, 10);
    ASSERT_EQ(op->Run(), 0);
    int count, *regions;
    VekFrFNurbsMultiForm** pieces;
    op->GetResultingMultiForms(count, pieces, regions);
    // In u the curve passes 4, 10, 14, 20 and 24, which alone makes six pieces. It also crosses v
    // = 3, so there must be more.
    ASSERT_GT(count, 6);
    for (int i = 0; i < count; ++i) {
      const VekKnotVector& own = *pieces[i]->GetKnotVector();
      for (int k = 0; k <= 50; ++k) {
        // A piece keeps the parameters of the curve it was cut from, so the same t can be used on
        // both. Its range runs from its first knot to the one numbered by its count of arcs.
        const double t = own.GetKnots()[0] + (own.GetKnots()[own.GetNumberOfArcs()] - own.GetKnots()[0]) * k / 50;
        // Eval wants an arc and a parameter local to it, so the global t has to be looked up in
        // the form's own knots first.
        const auto eval = [t](const VekFrFNurbsMultiForm& form) {
          int arc;
          double local;
          form.GetKnotVector()->SearchArcFromParameter(t, arc, local);
          VekMathPoint point;
          form.Eval(local, arc, VekCrvEvalCommand::EvalPoint, &point);
          return point;
        };
        const VekMathPoint p = eval(*pieces[i]), before = eval(curve);
        // A piece may have been moved by whole periods: the end at 25.6 comes back as 5.6, a
        // difference of -20 whose remainder by 10 is 0.
        EXPECT_NEAR(std::remainder(p[0] - before[0], 10), 0, 1e-9);
        EXPECT_NEAR(p[1], before[1], 1e-9);
        // A region is 2 * column + row: column 1 lies beyond u = 4, row 1 beyond v = 3, so region
        // 3 is beyond both. The limits -9 and 99 stand for open ends, as v has no period; 1e-6
        // leaves room for cuts that are not exact.
        EXPECT_GE(p[0], (regions[i] / 2 == 1 ? 4 : 0) - 1e-6);
        EXPECT_LE(p[0], (regions[i] / 2 == 1 ? 10 : 4) + 1e-6);
        EXPECT_GE(p[1], (regions[i] % 2 == 1 ? 3 : -9) - 1e-6);
        EXPECT_LE(p[1], (regions[i] % 2 == 1 ? 99 : 3) + 1e-6);
      }
    }
  }
}

// A face that goes once round a tube of period 10 has an edge on either side of the seam. Rounding decides nothing.
TEST(BreakPCurveImport, EdgesStayOnTheirSideOfTheSeam) {
  const TestModel model;
  const double knots[] = {5};
  // Each edge is a line of constant u. The fields give where it lies, where it should be moved to,
  // and the region it should get.
  const struct {
    double u, moved;
    int region;
  } cases[] = {{0, 0, 0}, {5, 5, 0}, {10, 10, 1}, {-2, 8, 1}, {13, 3, 0}};
  for (const auto& c : cases)
    for (const double noise : {-1e-13, 0., 1e-13}) {
      SCOPED_TRACE(std::to_string(c.u) + ", " + std::to_string(noise * 1e13));
      const VekMathSetOfPoints points = MakePoints(2, [&](int i) { return VekMathPoint(c.u + noise, 8 * i, 0); });
      VekFrFNurbsMultiForm curve(points, 0, MakeKnots(1, {0, 8}), 2, 1, nullptr, model.factory->GetToleranceObject());
      const std::unique_ptr<VekBreakPCurveImport> op(
          VekCreateBreakPCurveImport(model.newest, &curve, 1, knots, 0, nullptr, model.factory->GetToleranceObject()));
      op->SetSurfaceClosureInU(0, 10);
      ASSERT_EQ(op->Run(), 0);
      int count, *regions;
      VekFrFNurbsMultiForm** pieces;
      op->GetResultingMultiForms(count, pieces, regions);
      ASSERT_EQ(count, 1);
      EXPECT_EQ(regions[0], c.region);
      EXPECT_NEAR(pieces[0]->GetControlPoints()[0][0], c.moved, 1e-9);
    }
}

TEST(BreakPCurveImport, RefusesPeriodsThatRunBackwards) {
  const TestModel model;
  const VekMathSetOfPoints points = MakePoints(2, [](int i) { return VekMathPoint(8 * i, 8 * i, 0); });
  VekFrFNurbsMultiForm curve(points, 0, MakeKnots(1, {0, 8}), 2, 1, nullptr, model.factory->GetToleranceObject());
  // The curve itself is sound, so the refusal can only come from a period that is empty or
  // negative.
  for (const double end : {0., -10.}) {
    const std::unique_ptr<VekBreakPCurveImport> op(
        VekCreateBreakPCurveImport(model.newest, &curve, 0, nullptr, 0, nullptr, model.factory->GetToleranceObject()));
    op->SetSurfaceClosureInV(0, end);
    EXPECT_EQ(op->Run(), 1);
  }
}

TEST(BreakPCurveImport, LeavesNoSliverAtACorner) {
  const TestModel model;
  // Crosses u = 4 and, a ten-millionth further on, v = 3.
  const VekMathSetOfPoints points = MakePoints(2, [](int i) { return VekMathPoint(8 * i, 8 * i - 1 - 1e-7, 0); });
  VekFrFNurbsMultiForm curve(points, 0, MakeKnots(1, {0, 8}), 2, 1, nullptr, model.factory->GetToleranceObject());
  const double u[] = {4}, v[] = {3};
  const std::unique_ptr<VekBreakPCurveImport> op(
      VekCreateBreakPCurveImport(model.newest, &curve, 1, u, 1, v, model.factory->GetToleranceObject()));
  ASSERT_EQ(op->Run(), 0);
  int count, *regions;
  VekFrFNurbsMultiForm** pieces;
  op->GetResultingMultiForms(count, pieces, regions);
  // The two cuts have become one: the line goes from region 0 straight to region 3, with no piece
  // in region 2.
  ASSERT_EQ(count, 2);
  EXPECT_EQ(regions[0], 0);
  EXPECT_EQ(regions[1], 3);
}

// A line over ten times as many patches takes ten times as long to cut, and each piece has only its own control points.
TEST(BreakPCurveImport, CutsALineAtThousandsOfPatches) {
  const TestModel model;
  // Cuts a diagonal at the given number of patches, checks the pieces and returns the time. Only
  // Run is timed, not the building of the knots.
  const auto measure = [&](int patches) {
    std::vector<double> u, v;
    for (int i = 0; i <= patches; ++i) u.push_back(10 * i), v.push_back(10 * i + 3);
    const VekMathPoint ends[] = {{0, 0, 0}, {10. * patches, 10. * patches, 0}};
    VekFrFNurbsMultiForm line(VekMathSetOfPoints(ends, 2), 0, MakeKnots(1, {0, 10. * patches}), 2, 1, nullptr,
                              model.factory->GetToleranceObject());
    VekBreakPCurveImport op(model.newest, &line, patches + 1, u.data(), patches + 1, v.data(),
                            model.factory->GetToleranceObject());
    const double time = TimeOf([&] { EXPECT_EQ(op.Run(), 0); });
    int count = 0, *regions = nullptr;
    VekFrFNurbsMultiForm** pieces = nullptr;
    op.GetResultingMultiForms(count, pieces, regions);
    // Inside the line lie patches - 1 cuts in u, at 10, 20 and so on, and as many as there are
    // patches in v, at 3, 13 and so on. These 2 * patches - 1 cuts leave 2 * patches pieces.
    EXPECT_EQ(count, 2 * patches);
    // Without pieces the lines below would read through a null pointer; the expectation above has
    // already failed by then.
    if (count == 0) return time;
    EXPECT_EQ(pieces[count / 2]->GetNumberOfCPs(), 2);
    EXPECT_EQ(pieces[count - 1]->GetKnotVector()->GetIndexOffset(), 1 - count);  // arcs before it are gone
    return time;
  };
  // From 300 to 3000 patches, linear work grows about 10 times and quadratic work about 100 times.
  // The limit of 40 lies between them and leaves room for uneven timing.
  EXPECT_TRUE(GrowsWithin(40, measure, 300, 3000));  // between 10 and 150
}

TEST(ImportTools, RunsAreReplayed) {
  const VekKnotVector knots = MakeKnots(3, {0, 10, 20, 30}, {2, 1});
  const int n = knots.GetNumberOfControlPoints();
  // The seven points have a constant second coordinate for one value of the flag and a wave for
  // the other, so the two calls of each replay get different data.
  const auto points = [n](bool first) {
    return MakePoints(n, [=](int i) { return VekMathPoint(8 * i, first ? 6 : 5 * std::sin(2 * i), 0); });
  };
  CheckReplay("VekMathNurbsCurveToolkit", [&](bool first) {
    const TestModel model;
    const std::unique_ptr<VekMathNurbsCurveTools> tools(
        VekCreateMathNurbsCurveTools(knots, 0, points(first), MathNurbsDimension3D, nullptr));
    VekListPtrVekCurve curves;
    tools->ConvertToC2NurbsCurves(model.factory, curves);
  });
  // The same tools once more, now with points in two dimensions. These become curves on a surface,
  // so a plane is needed to carry them.
  CheckReplay("VekMathNurbsCurveToolkit", [&](bool first) {
    const TestModel model;
    const std::unique_ptr<VekMathNurbsCurveTools> tools(
        VekCreateMathNurbsCurveTools(knots, 0, points(first), MathNurbsDimension2D, nullptr));
    VekListPtrVekPCurve curves;
    tools->ConvertToC2PNurbs(model.factory,
                             model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1))), curves);
  });
  CheckReplay("VekMathNurbsSurfaceToolkit", [&](bool first) {
    const TestModel model;
    VekMathGridOfPoints grid(n, n);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < n; ++j) grid(i, j) = VekMathPoint(8 * i, 7 * j, first ? i * j : 0);
    const std::unique_ptr<VekMathNurbsSurfaceTools> tools(
        VekCreateMathNurbsSurfaceTools(knots, knots, 0, grid, nullptr));
    VekListPtrVekSurface surfaces;
    int alongU, alongV;
    tools->ConvertToC2NurbsSurfaces(model.factory, surfaces, alongU, alongV);
  });
  CheckReplay("VekBreakPCurveImport", [&](bool first) {
    const TestModel model;
    VekFrFNurbsMultiForm curve(points(first), 0, knots, 2, 1, nullptr, model.factory->GetToleranceObject());
    const double u[] = {4}, v[] = {3};
    const std::unique_ptr<VekBreakPCurveImport> op(
        VekCreateBreakPCurveImport(model.newest, &curve, 1, u, 1, v, model.factory->GetToleranceObject()));
    // The closure is part of the input that has to be set before Run, so the replayed operator
    // must know of it, too.
    op->SetSurfaceClosureInU(0, 10);
    op->Run();
  });
}

// A defect by example: its name for the trace, the type that should be found, and the control
// points that show it.
struct Sick {
  const char* name;
  VekGeometricalNurbsDiagnosticType type;
  VekMathSetOfPoints points;
};

// Degree 3, arcs [0, 10], [10, 10.01], [10.01, 20], cut at full multiplicity.
const VekKnotVector kParts = MakeKnots(3, {0, 10, 10.01, 20}, {3, 3});
// Control points on a parabola, evenly spaced in x. They never turn back or coincide, so they
// serve as the healthy part of the curves below.
VekMathPoint Sound(int i) { return VekMathPoint(10 * i, 3 * i * i, 0); }

TEST(NurbsQuality, DefectsAreFoundAndMended) {
  const TestModel model;
  const Sick cases[] = {
      {"short arc", VekNurbsArcTooShort, MakePoints(10, [](int i) { return Sound(i < 3 || i > 6 ? i : 3); })},
      {"null tangent", VekNurbsNullTangent, MakePoints(10, [](int i) { return Sound(i == 1 ? 0 : i); })},
      {"cusp", VekNurbsCuspInsideArc,
       MakePoints(10,
                  [](int i) {
                    // The first arc has the points (0, 0), (30, 30), (0, 30), (30, 0). With t from
                    // 0 to 1 along it, its derivative is proportional to (1 - 2t)^2 in x and 1 -
                    // 2t in y. Both vanish at t = 0.5, where y turns back: a cusp in the middle.
                    return i == 1   ? VekMathPoint(30, 30, 0)
                           : i == 2 ? VekMathPoint(0, 30, 0)
                           : i == 0 ? VekMathPoint()
                           : i == 3 ? VekMathPoint(30, 0, 0)
                                    : VekMathPoint(30 + 10 * (i - 3), -30 * (i - 3), 0);
                  })},
  };
  for (const Sick& c : cases) {
    SCOPED_TRACE(c.name);
    VekFrFNurbsMultiForm curve(c.points, 0, kParts, 3, 1, nullptr, model.factory->GetToleranceObject());
    // Asks for all three defects to be found and mended, runs the check and returns the number of
    // errors. It serves for the sick curve and for the mended one, so both are judged alike.
    const auto check = [&](VekNurbsQuality& op) {
      for (const auto type : {VekNurbsArcTooShort, VekNurbsNullTangent, VekNurbsCuspInsideArc}) {
        op.AddDiagnosticTypeToCheck(type, VekNurbsError, -1, VekNurbsAll);
        EXPECT_EQ(op.AddTypeToCorrect(type), 0);
      }
      EXPECT_EQ(op.RunCheck(), 0);
      return op.GetNbErrors();
    };
    VekNurbsQuality op(model.factory, model.newest, &curve);
    EXPECT_GT(check(op), 0);
    EXPECT_EQ(op.RunCorrection(), 0);
    // A failed query yields -2, which can't be taken for a diagnostic. The value 2 says that the
    // defect was mended; elsewhere in these tests 0 stands for one that was not.
    const auto getDiagnostic = [&](VekGeometricalNurbsDiagnosticType type) {
      int diagnostic = 0;
      return op.GetCorrectionDiagnostic(type, diagnostic) == 0 ? diagnostic : -2;
    };
    EXPECT_EQ(getDiagnostic(c.type), 2);
    for (int i = 0; i < op.GetNbErrors(); ++i) {  // a short arc has null tangents, too
      VekGeometricalNurbsDiagnosticType type;
      op.GetError(i, type);
      EXPECT_EQ(getDiagnostic(type), 2);
    }
    // The new form belongs to the caller. It is checked by a second operator, as the first one
    // still refers to the sick curve.
    const std::unique_ptr<VekFrFNurbsMultiForm> mended(op.GetNewMultiForm());
    ASSERT_NE(mended, nullptr);
    VekNurbsQuality again(model.factory, model.newest, mended.get());
    EXPECT_EQ(check(again), 0);
    const VekCurve* before = curve.ConvertToNurbsCurve(model.factory);
    const VekCurve* after = mended->ConvertToNurbsCurve(model.factory);
    // Mending may reshape the inside, but the ends must stay where other geometry meets them.
    EXPECT_LT(
        before->EvalPoint(before->GetMaxLimits().GetLow()).DistanceTo(after->EvalPoint(after->GetMaxLimits().GetLow())),
        1e-9);
    EXPECT_LT(before->EvalPoint(before->GetMaxLimits().GetHigh())
                  .DistanceTo(after->EvalPoint(after->GetMaxLimits().GetHigh())),
              1e-9);
  }
}

// Also those of weighted curves, and of curves in the parameters of a surface, which are no lengths.
TEST(NurbsQuality, MendedTangentsPassTheSameCheck) {
  const TestModel model;
  constexpr double kWeights[] = {1, 0.5, 1, 1};
  // The sheet stretches its parameters a hundredfold: a step of 1e-5 in u is 1e-3 in space. A
  // tangent mended by its length in parameters would be judged wrongly.
  const VekSurface* const sheet = MakeSplineSurface(
      model.factory, [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 0); }, 1000, 1000, 4, 4);
  const VekMathFunctionXY *x, *y, *z;
  sheet->GetEquation(x, y, z);
  for (const bool isWeighted : {false, true})
    for (const bool isOnSheet : {false, true}) {
      // One cubic arc whose second point lies on its first, so it has a null tangent at its start
      // only. That is why exactly one error is expected.
      VekFrFNurbsMultiForm curve(MakePoints(4, [](int i) { return Sound(i == 1 ? 0 : i); }), isWeighted,
                                 MakeKnots(3, {0, 10}), isOnSheet ? 2 : 3, 1, isWeighted ? kWeights : nullptr,
                                 model.factory->GetToleranceObject());
      // On the sheet the operator also gets the three equations of the surface, with which it can
      // turn parameters into points in space.
      const auto make = [&](VekFrFNurbsMultiForm* given) {
        return isOnSheet ? VekNurbsQuality(model.factory, model.newest, given, x, y, z)
                         : VekNurbsQuality(model.factory, model.newest, given);
      };
      // Sets up one defect with the limit 1e-3, runs the check and returns the errors. Both
      // operators go through it, so the mended curve has to meet the same limit.
      const auto count = [&](VekNurbsQuality& op) {
        op.AddDiagnosticTypeToCheck(VekNurbsNullTangent, VekNurbsError, 1e-3);
        op.AddTypeToCorrect(VekNurbsNullTangent);
        EXPECT_EQ(op.RunCheck(), 0);
        return op.GetNbErrors();
      };
      VekNurbsQuality op = make(&curve);
      EXPECT_EQ(count(op), 1);
      EXPECT_EQ(op.RunCorrection(), 0);
      const std::unique_ptr<VekFrFNurbsMultiForm> mended(op.GetNewMultiForm());
      ASSERT_TRUE(mended);
      VekNurbsQuality again = make(mended.get());
      EXPECT_EQ(count(again), 0) << isWeighted << isOnSheet;
    }
}

// The short arc has a fifth of all parameters, and other weights at its ends.
TEST(NurbsQuality, AShortArcLeavesItsNeighboursInShape) {
  const TestModel model;
  // The short arc is [4, 6], with points 3 to 6. Its weights go from 1 to 1.5, so the arcs on
  // either side don't agree in weight where they come together.
  const VekKnotVector knots = MakeKnots(3, {0, 4, 6, 10}, {3, 3});
  constexpr double kWeights[] = {1, 1, 1, 1, 1, 1, 1.5, 1.5, 1.5, 1.5};
  for (const bool hasCusp : {false, true}) {
    const VekMathSetOfPoints points = MakePoints(10, [=](int i) {
      constexpr double kLoop[][2] = {{0, 0}, {30, 30}, {0, 30}, {30, 0}};
      // Points 3 to 6 all become point 3. With a cusp, points 0 to 2 come from the loop, and the
      // formula gives (30, 0) for point 3, the same as the loop's last entry.
      if (i >= 3 && i <= 6) i = 3;
      return hasCusp && i < 3 ? VekMathPoint(kLoop[i][0], kLoop[i][1], 0) : VekMathPoint(10 * i, -i * (i - 3), 0);
    });
    VekFrFNurbsMultiForm curve(points, !hasCusp, knots, 3, 1, hasCusp ? nullptr : kWeights,
                               model.factory->GetToleranceObject());
    const auto check = [](VekNurbsQuality& op) {
      for (const auto type : {VekNurbsArcTooShort, VekNurbsCuspInsideArc})
        op.AddDiagnosticTypeToCheck(type, VekNurbsError, -1, VekNurbsAll), op.AddTypeToCorrect(type);
      EXPECT_EQ(op.RunCheck(), 0);
      return op.GetNbErrors();
    };
    VekNurbsQuality op(model.factory, model.newest, &curve);
    EXPECT_GT(check(op), 0);
    EXPECT_EQ(op.RunCorrection(), 0);
    const std::unique_ptr<VekFrFNurbsMultiForm> mended(op.GetNewMultiForm());
    ASSERT_TRUE(mended);
    VekNurbsQuality again(model.factory, model.newest, mended.get());
    EXPECT_EQ(check(again), 0);
    // Mending the cusp reshapes the first arc, so only the weighted curve can be compared with
    // what it was.
    if (hasCusp) continue;
    const VekCurve *const before = curve.ConvertToNurbsCurve(model.factory), *const after = mended->ConvertToNurbsCurve(
                                                                                 model.factory);
    // Its parameters have gone to its neighbours.
    for (const auto& [from, to] : {std::pair(2., 2.5), std::pair(8., 7.5)})
      EXPECT_LT(before->EvalPoint(before->CreateParam(from)).DistanceTo(after->EvalPoint(after->CreateParam(to))),
                1e-9);
  }
}

// The short arc has as many parameters as the others, which hang together smoothly.
TEST(NurbsQuality, AllArcsButTheShortOneStayInShape) {
  const TestModel model;
  // Points 4 to 7 coincide and are those of the arc [4, 6]; from 8 on, the parabola continues with
  // Sound(5). The simple knots at 2 and 8 join their arcs smoothly, and mending must not disturb
  // that.
  VekFrFNurbsMultiForm curve(MakePoints(12, [](int i) { return Sound(i < 5 ? i : std::max(4, i - 3)); }), 0,
                             MakeKnots(3, {0, 2, 4, 6, 8, 10}, {1, 3, 3, 1}), 3, 1, nullptr,
                             model.factory->GetToleranceObject());
  VekNurbsQuality op(model.factory, model.newest, &curve);
  op.AddDiagnosticTypeToCheck(VekNurbsArcTooShort, VekNurbsError, -1);
  op.AddTypeToCorrect(VekNurbsArcTooShort);
  EXPECT_EQ(op.RunCheck(), 0);
  EXPECT_EQ(op.RunCorrection(), 0);
  const std::unique_ptr<VekFrFNurbsMultiForm> mended(op.GetNewMultiForm());
  ASSERT_TRUE(mended);
  const VekCurve *const before = curve.ConvertToNurbsCurve(model.factory), *const after = mended->ConvertToNurbsCurve(
                                                                               model.factory);
  // Taking out [4, 6] leaves 8 of the 10 units, which are stretched by 10 / 8: 3 becomes 3.75, and
  // 7 becomes (7 - 2) * 10 / 8 = 6.25.
  for (const double t : {1., 3., 7., 9.})
    EXPECT_LT(before->EvalPoint(before->CreateParam(t))
                  .DistanceTo(after->EvalPoint(after->CreateParam((t < 5 ? t : t - 2) * 10 / 8))),
              1e-9);
}

TEST(NurbsQuality, NoHookIsLeftOfACuspBesideTheEnd) {
  const TestModel model;
  for (const bool isReversed : {false, true}) {
    // 10 ((t - s)^2, (t - s)^3) for t up to 1.
    const VekMathSetOfPoints points = MakePoints(4, [=](int i) {
      constexpr double s = 0.01;
      const int from = isReversed ? 3 - i : i;
      const double a = (from > 0) - s, b = (from > 1) - s, c = (from > 2) - s;
      return VekMathPoint(10 * (a * b + b * c + c * a) / 3, 10 * a * b * c, 0);
    });
    VekFrFNurbsMultiForm curve(points, 0, MakeKnots(3, {0, 1}), 3, 1, nullptr, model.factory->GetToleranceObject());
    VekNurbsQuality op(model.factory, model.newest, &curve);
    op.AddDiagnosticTypeToCheck(VekNurbsCuspInsideArc, VekNurbsError, -1, VekNurbsAll);
    op.AddTypeToCorrect(VekNurbsCuspInsideArc);
    EXPECT_EQ(op.RunCheck(), 0);
    EXPECT_EQ(op.RunCorrection(), 0);
    const std::unique_ptr<VekFrFNurbsMultiForm> mended(op.GetNewMultiForm());
    ASSERT_TRUE(mended);
    const VekCurve* after = mended->ConvertToNurbsCurve(model.factory);
    for (const double t : {0., 1.})
      EXPECT_GT(after->EvalFirstDeriv(after->CreateParam(t)) * VekMathVector(points[0], points[3]), 0) << t;
  }
}

TEST(NurbsQuality, SoundDataStayAlone) {
  const TestModel model;
  // Six points of the parabola over three arcs with simple inner knots, so the curve has none of
  // the defects that are looked for.
  VekFrFNurbsMultiForm curve(MakePoints(6, Sound), 0, MakeKnots(3, {0, 10, 20, 30}), 3, 1, nullptr,
                             model.factory->GetToleranceObject());
  VekNurbsQuality op(model.factory, model.newest, &curve);
  for (const auto type :
       {VekNurbsArcTooShort, VekNurbsCurveTooShort, VekNurbsNullTangent, VekNurbsCuspInsideArc, VekNurbsCuspAtJunction,
        VekNurbsOutOfSpace, VekNurbsMicroCurvature, VekNurbsDegeneratedBorder})
    op.AddDiagnosticTypeToCheck(type, VekNurbsWarning, -1);
  for (const auto type : {VekNurbsArcTooShort, VekNurbsNullTangent, VekNurbsCuspInsideArc}) op.AddTypeToCorrect(type);
  // Only some defects can be mended. Asking for another one is refused with -1, although it can be
  // checked.
  EXPECT_EQ(op.AddTypeToCorrect(VekNurbsOutOfSpace), -1);
  EXPECT_EQ(op.RunCheck(), 0);
  EXPECT_EQ(op.GetNbErrors() + op.GetNbWarnings(), 0);
  EXPECT_EQ(op.RunCorrection(), 0);
  // With nothing to mend the correction succeeds but makes no new curve, so null means that the
  // given one stands.
  EXPECT_EQ(op.GetNewMultiForm(), nullptr);

  VekNurbsQuality idle(model.factory, model.newest, &curve);  // looks for nothing
  EXPECT_EQ(idle.RunCheck(), 0);
  EXPECT_EQ(idle.RunCorrection(), 0);
  // A correction runs once for an operator; the second call is refused with 1, even if the first
  // had nothing to do.
  EXPECT_EQ(idle.RunCorrection(), 1);
}

TEST(NurbsQuality, CurvesWithoutLengthAreNotMended) {
  const TestModel model;
  // The curve is a single point, or a line of 3 * 1e-5 = 3e-5, well under the limit of 1e-3.
  for (const double step : {0., 1e-5}) {
    VekFrFNurbsMultiForm curve(MakePoints(4, [=](int i) { return VekMathPoint(step * i, 0, 0); }), 0,
                               MakeKnots(3, {0, 1}), 3, 1, nullptr, model.factory->GetToleranceObject());
    VekNurbsQuality op(model.factory, model.newest, &curve);
    constexpr VekGeometricalNurbsDiagnosticType kTypes[] = {VekNurbsArcTooShort, VekNurbsNullTangent,
                                                            VekNurbsCuspInsideArc};
    for (const auto type : kTypes) op.AddDiagnosticTypeToCheck(type, VekNurbsError, 1e-3), op.AddTypeToCorrect(type);
    EXPECT_EQ(op.RunCheck(), 0);
    EXPECT_GT(op.GetNbErrors(), 0);
    EXPECT_EQ(op.RunCorrection(), 0);
    // The diagnostic starts at -1, so a 0 must have been written by the operator. It is found but
    // not mended: taking out the only arc would leave no curve.
    for (const auto type : kTypes) {
      int diagnostic = -1;
      op.GetCorrectionDiagnostic(type, diagnostic);
      EXPECT_EQ(diagnostic, 0) << type;
    }
    EXPECT_EQ(op.GetNewMultiForm(), nullptr);
  }
}

// The defect of the short arc on a surface: a whole strip of patches, running along v, is too
// narrow in u.
TEST(NurbsQuality, ShortPatchesLeaveASurface) {
  const TestModel model;
  const VekKnotVector v = MakeKnots(1, {0, 10, 20});
  const int nU = kParts.GetNumberOfControlPoints();
  const auto at = [](int i, int j) {
    // Rows 3 to 6 lie 1e-5 apart, so the strip is 3e-5 wide. It is not zero, but under the limit
    // of 1e-3 that is set below. Each step of j lifts the points by 20, so v is sound throughout.
    return (i < 3 || i > 6 ? Sound(i) : Sound(3) + VekMathVector(1e-5 * i, 0, 0)) + VekMathVector(0, 0, 20 * j);
  };
  VekMathSetOfPoints points(nU * 3);
  // Points are stored with v running fastest, three for each row of u.
  for (int i = 0; i < nU; ++i)
    for (int j = 0; j < 3; ++j) points[3 * i + j] = at(i, j);
  VekFrFNurbsBipar surface(points, 0, kParts, v, nU, 3, nullptr, model.factory->GetToleranceObject());
  VekNurbsQuality op(model.factory, model.newest, &surface);
  op.AddDiagnosticTypeToCheck(VekNurbsArcTooShort, VekNurbsError, 1e-3);
  op.AddTypeToCorrect(VekNurbsArcTooShort);
  EXPECT_EQ(op.RunCheck(), 0);
  EXPECT_GT(op.GetNbErrors(), 0);
  EXPECT_EQ(op.RunCorrection(), 0);
  const std::unique_ptr<VekFrFNurbsBipar> mended(op.GetNewBipare());
  ASSERT_NE(mended, nullptr);
  // The narrow arc goes together with one of the four knots in u. Those in v stay, as the patches
  // are long enough that way.
  EXPECT_EQ(mended->GetKnotVectorU()->GetNumberOfKnots(), 3);
  EXPECT_EQ(mended->GetKnotVectorV()->GetNumberOfKnots(), 3);
}

}  // namespace

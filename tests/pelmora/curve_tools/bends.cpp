// Bends between points with directions: tangent everywhere, of the radius asked for, or a reason why not.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <string>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekExtOzmReplay.h"
#include "VekIPGMBendOperator.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "pelmora/curve_tools/VekBendOperator.h"
#include "pelmora/curve_tools/VekBendSolver.h"
#include "pelmora/factories/CurveToolsFactories.h"

// Checks bends, which join arcs of a given radius and straight stretches into a way from one point
// and direction to another. Make runs a solver and walks along its pieces to measure length, gaps
// and kinks; DenseMiss tries many directions by brute force, as a second opinion where the solver
// finds no way. The tests lead from single bends of known length through random ones to chains
// over a set of points. The last one compares dumps and stored records, for which it needs the
// loaders declared here.
extern "C" VekOzmOperator* VekLoadVekBendOperatorImpl(VekOzmStream& stream, short levelOfRuntime, short version);
extern "C" VekOzmOperator* VekLoadVekBendSolver(VekOzmStream& stream, short levelOfRuntime, short version);

namespace {

struct Bend {
  int diagnostic;
  double length = 0, worst = 0;  // the worst gap, and turn between pieces
  int pieces = 0;
};

// Carries the end of each piece, place and along, over to the start of the next. The walk begins
// at from and closes at to, so worst covers both ends as well as the joints. start is divided by
// its norm and must not be zero.
Bend Make(TestModel& model, const VekMathPoint& from, const VekMathVector& start, const VekMathPoint& to,
          const VekMathVector& end, double radius) {
  double v[4][3];
  from.GetCoord(v[0]), start.GetCoord(v[1]), to.GetCoord(v[2]), end.GetCoord(v[3]);
  VekBendSolver solver(model.factory, model.newest, v[0], v[1], v[2], v[3], radius);
  solver.Run();
  Bend bend{solver.GetDiagnostic()};
  VekMathPoint place = from;
  VekMathVector along = start / start.Norm();
  const auto meet = [&](const VekMathPoint& point, const VekMathVector& direction) {
    // Gaps are divided by the scale of the model, so one tolerance serves all scales. The turn is
    // the length of the difference of two unit vectors, for small angles nearly the angle in
    // radians.
    bend.worst =
        std::max({bend.worst, point.DistanceTo(place) / model.s, (direction / direction.Norm() - along).Norm()});
  };
  for (int i = 0; i < solver.GetResultSize(); ++i) {
    // The caller owns each result that it is handed.
    const std::unique_ptr<VekBendResult> piece(solver.GetBendResult(i));
    VekCurve* curve = piece->GetCurve();
    const VekCrvLimits limits = curve->GetLimits();
    meet(curve->EvalPoint(limits.GetLow()), curve->EvalFirstDeriv(limits.GetLow()));
    place = curve->EvalPoint(limits.GetHigh()), along = curve->EvalFirstDeriv(limits.GetHigh());
    along = along / along.Norm();
    // An arc may make half a turn at most: with radius 10 its limits span no more than 31.416.
    // Limits measure length along the curve, which is why their widths can be added up below.
    if (curve->IsATypeOf(VekCircle::kType)) {
      EXPECT_DOUBLE_EQ(static_cast<VekCircle*>(curve)->GetRadius(), radius);
      EXPECT_LE(limits.GetHighParam() - limits.GetLowParam(), radius * VekPI * (1 + 1e-12));
    }
    bend.length += limits.GetHighParam() - limits.GetLowParam();
    ++bend.pieces;
  }
  // A refused bend has no pieces and keeps worst at 0. This also keeps a zero end direction from
  // being divided by its norm.
  if (bend.pieces) meet(to, end);
  return bend;
}

// How far the best of many directions of the straight stretch is from leading from arc to arc, as an angle.
double DenseMiss(const VekMathVector& chord, VekMathVector start, VekMathVector end, double radius) {
  start = start / start.Norm(), end = end / end.Norm();
  // Gives the vector from the start to the end of an arc that turns from fixed to w, both unit
  // vectors. The tangents at its ends meet at radius * tan(angle / 2) from either end: a quarter
  // turn of radius 10 from x to y gives 10 * 1 * (x + y) = (10, 10, 0).
  const auto span = [&](const VekMathVector& fixed, const VekMathVector& w) {
    // Taken from sine and cosine together, the angle stays precise near 0 and near a half turn,
    // where an arc cosine would lose digits.
    const double angle = std::atan2((fixed ^ w).Norm(), fixed * w);
    return radius * std::tan(angle / 2) * (fixed + w);
  };
  double best = VekPI;
  const int count = 100000;
  for (int i = 0; i < count; ++i) {
    // Equal steps in z give each sample the same share of the sphere, while turn winds around the
    // axis. The half step keeps z between 0.99999 and -0.99999, so ring is never zero.
    const double z = 1 - (2 * i + 1.) / count, ring = std::sqrt(1 - z * z), turn = 2.399963229728653 * i;
    const VekMathVector w(ring * std::cos(turn), ring * std::sin(turn), z);
    // The straight stretch has to cover what both arcs leave of the chord. It fits when this
    // points along w, at angle 0; if it points backwards, the angle is pi.
    const VekMathVector left = chord - span(start, w) - span(end, w);
    best = std::min(best, std::atan2((left ^ w).Norm(), left * w));
  }
  return best;
}

}  // namespace

// Points that were typed lack a hair of the room for their bend.
TEST(Bends, JustFit) {
  TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0);
  for (const double off : {-2e-4, 0., 2e-4})
    for (const bool isHalf : {true, false}) {
      // At -2e-4 the ends of the half turn are only about 19.9998 apart, where radius 10 needs 20.
      // The offsets move an end by less than 4e-4, which the tolerances of 1e-3 cover.
      const Bend bend = isHalf ? Make(model, {0, 0, 0}, x, {off, 20 + off, 0}, -x, 10)
                               : Make(model, {0, 0, 0}, x, {10 + off, 10 - off, off}, y, 10);
      EXPECT_EQ(bend.diagnostic, 0);
      EXPECT_NEAR(bend.length, (isHalf ? 10 : 5) * VekPI, 1e-3);
      EXPECT_LT(bend.worst, 1e-3);
    }
}

TEST(Bends, ClosedFormsAndReasons) {
  TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0);
  // Each row starts at the origin along x with radius 10. For the end (-50, 0, 0) a half turn
  // leads to (0, 20, 0), a line of 50 to (-50, 20, 0) and another half turn to the end: 50 + 2 *
  // 10 * pi.
  const struct {
    VekMathPoint to;
    VekMathVector end;
    int diagnostic, pieces;
    double length;
  } cases[] = {
      {{50, 0, 0}, x, 0, 1, 50},                    // straight ahead
      {{-50, 0, 0}, x, 0, 3, 50 + 20 * VekPI},      // behind: two half turns
      {{-7, 40, 0}, x, 0, 3, 7 + 20 * VekPI},       // behind and four radii aside
      {{0, 20, 0}, -x, 0, 1, 10 * VekPI},           // a half turn
      {{30, 20, 0}, -x, 0, 2, 30 + 10 * VekPI},     // after a way
      {{-30, 20, 0}, -x, 0, 2, 30 + 10 * VekPI},    // before one
      {{0, 50, 0}, -x, 0, 3, 30 + 10 * VekPI},      // two quarters
      {{60, 40, 0}, y, 0, 3, 50 + 30 + 5 * VekPI},  // at most
      {{50, 0, 0}, -x, VekBendNoSolution2, 0, 0},   // head on
      {{50, 15, 0}, -x, VekBendNoSolution3, 0, 0},  // too near for a turn
      {{0, 0, 0}, y, VekBendInvalidInput, 0, 0},    // no way to go
      {{50, 0, 0}, VekMathVector(), VekBendInvalidInput, 0, 0},
      {{-60, 0, 0}, -y, VekBendSolverFailure, 0, 0},  // only with more than a half turn
  };
  // This has to be a reference, since the trace gets the row number from its address.
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << &c - cases);
    // The start direction has length 3 to show that its length does not count.
    const Bend bend = Make(model, VekMathPoint(), 3 * x, c.to, c.end, 10);
    EXPECT_EQ(bend.diagnostic, c.diagnostic);
    EXPECT_EQ(bend.pieces, c.pieces);
    EXPECT_LT(bend.worst, 1e-8);
    // Two rows end along y. For (60, 40, 0) the length is a bound: 50 straight, a quarter turn and
    // 30 straight would do, but an arc at each end of a slanted line is shorter. The other row has
    // no pieces, so 0 is compared with 1e-8.
    if (c.end * y != 1)
      EXPECT_NEAR(bend.length, c.length, 1e-8);
    else
      EXPECT_LT(bend.length, c.length + 1e-8);
  }
}

TEST(Bends, TangentEverywhereAtRandom) {
  for (const double scale : {0.01, 1., 100.}) {
    TestModel model(scale);
    // Generator and distribution start afresh for each scale, so all three scales see the same 400
    // shapes in different sizes.
    std::mt19937 random(7);
    std::normal_distribution<double> normal;
    const auto any = [&](bool flat) {
      return VekMathVector(normal(random), normal(random), flat ? 0 : normal(random));
    };
    int missed = 0;
    for (int i = 0; i < 400; ++i) {
      const bool flat = i % 2;
      VekMathVector way = any(flat);
      way = way * (scale * (50 + 100. * (i % 7)) / way.Norm());  // five radii and more
      const VekMathPoint from(3 * scale, 4 * scale, 5 * scale);
      const VekMathVector start = any(flat), end = any(flat);
      const Bend bend = Make(model, from, start, from + way, end, 10 * scale);
      if (bend.diagnostic != 0) {  // there may be no way without more than a half turn
        EXPECT_EQ(bend.diagnostic, VekBendSolverFailure);
        // Each sample stands for 4 * pi / 100000 of the sphere, so neighbours are about 0.011
        // apart and a good direction is rarely hit exactly. Only a best angle above 0.02 counts as
        // support for the solver's refusal.
        EXPECT_GT(DenseMiss(way, start, end, 10 * scale), 0.02) << i;
        ++missed;
      }
      EXPECT_LT(bend.worst, 1e-4) << i;  // a piece shorter than the resolution is left out
    }
    EXPECT_LT(missed, 40) << scale;
  }
}

TEST(Bends, Replay) {
  CheckReplay("VekBendSolver", [](bool other) {
    TestModel model;
    // The flag moves the end point from y = 60 to y = 50, so its two values give the solver
    // different input.
    Make(model, VekMathPoint(1, 2, 3), VekMathVector(1, 0, 0), VekMathPoint(80, other ? 50 : 60, 20),
         VekMathVector(0, 1, 1), 10);
  });
}

TEST(Bends, ChainsOfPoints) {
  const auto chain = [](bool fails) {
    TestModel model;
    VekMathSetOfPointsNDWithVectors points(3, 4);
    const double rows[4][6] = {
        {0, 0, 0, 1, 0, 0}, {90, 60, 0, 0, 2, 0}, {90, 160, 0, 0, 1, 0}, {20, 250, 70, -1, 0, 1}};
    for (const auto& row : rows) points.AddPointWithVector(row, row + 3);
    const double none[3] = {0, 0, 0};
    // Without a direction at point 3, only the last of the three spans fails. The failure index
    // names the point where that span starts, 2, and the curves up to there can still be walked
    // through.
    if (fails) points.ReplaceVector(3, none);
    const std::unique_ptr<VekBendOperator> op(VekCreateBendOperator(model.factory, model.newest, &points, 10));
    // The status is -1 before a run, then 1 after success and 0 after failure.
    EXPECT_EQ(op->GetStatus(), -1);
    op->Run();
    int diagnostic = 0;
    EXPECT_EQ(op->GetStatus(), fails ? 0 : 1);
    EXPECT_EQ(op->GetFailureIndex(&diagnostic), fails ? 2 : -1);
    EXPECT_EQ(diagnostic, fails ? VekBendInvalidInput : -1);
    EXPECT_EQ(op->GetCurve(), nullptr);
    // The origin is also the first point of the chain, so the start of the first curve is checked
    // too.
    VekMathPoint place;
    int count = 0;
    for (op->BeginningCurve(); op->NextCurve(); ++count) {
      VekCurve* curve = op->GetCurve();
      VekCrvLimits limits;
      op->GetCurveLimits(limits);
      EXPECT_LT(curve->EvalPoint(limits.GetLow()).DistanceTo(place), 1e-8);
      place = curve->EvalPoint(limits.GetHigh());
    }
    EXPECT_EQ(count, op->GetNumberOfCurves());
    EXPECT_LT(place.DistanceTo(VekMathPoint(rows[fails ? 2 : 3])), 1e-8);
  };
  chain(false);
  chain(true);
  CheckReplay("VekBendOperatorImpl", chain);
}

TEST(Bends, DumpsAndRecordsTellTheOutcome) {
  TestModel model;
  VekMathSetOfPointsNDWithVectors points(3, 3);
  // The third point has no direction and is held back until the second run, which is meant to
  // fail.
  const double rows[3][6] = {{0, 0, 0, 1, 0, 0}, {100.0625125, 0, 0, 2, 0, 0}, {50, 0, 0, 0, 0, 0}};
  for (int i = 0; i < 2; ++i) points.AddPointWithVector(rows[i], rows[i] + 3);
  const std::unique_ptr<VekBendOperator> op(VekCreateBendOperator(model.factory, model.newest, &points, 10));
  const auto told = [](const auto& tell) {
    VekOzmOutput out(VekOzmOutput::Memory);
    std::string text;
    tell(out), out.Get(text);
    return text;
  };
  const auto outcome = [&] { return told([&](VekOzmOutput& out) { op->DumpOutput(out); }); };
  EXPECT_NE(told([&](VekOzmOutput& out) { op->Dump(out); })
                .find("\n Passing point: O[ 1 ] = (  x = 100.0625125 ,  y = 0 ,  z = 0 ). \n"
                      " Direction    : V[ 1 ] = ( dx = 2 , dy = 0 , dz = 0 ). \n\n"
                      " Minimum Bend Radius: Radius = 10\n\n"),
            std::string::npos);
  auto* const itf = static_cast<VekIPGMBendOperator*>(static_cast<VekOzmVirtualItf*>(
      VekOzmItfProtectedServices::QueryInterface(op.get(), IID_VekIPGMBendOperator, VekOzmItfKeep)));
  ASSERT_NE(itf, nullptr);  // hosts run it under its interface
  itf->Run();
  EXPECT_EQ(itf->GetStatus(), 1);
  EXPECT_TRUE(itf->NextCurve());
  // The interface and the operator share one position in the list of curves. The tag below depends
  // on this step, because there is no current curve before NextCurve.
  EXPECT_EQ(itf->GetCurve(), op->GetCurve());
  itf->Release();
  const std::string tag = std::to_string(op->GetCurve()->GetPersistentTag());
  EXPECT_EQ(outcome(),
            " - Bend operator succeeded - \n   -  Number of curves computed: 1\n"
            "   Sub-curve[ 0 ] is of type  LineResult  and tag " +
                tag + "\n");
  // The operator refers to this same set, so its next run sees the added point without being
  // created again.
  points.AddPointWithVector(rows[2], rows[2] + 3);
  op->Run();
  // The tag is not known beforehand, so the text is compared in two parts, before and after it.
  EXPECT_EQ(outcome().rfind("*** Bend operator failed at (point,vector) of index 1 , and tag ", 0), 0u);
  EXPECT_NE(outcome().find(" , with diagnostic :  VekBendInvalidInput  *** \n"), std::string::npos);

  // Callers may delete what they were given before the solver tells and records its results.
  VekBendSolver solver(model.factory, model.newest, rows[0], rows[0] + 3, rows[1], rows[1] + 3, 10);
  solver.Run();
  delete solver.GetBendResult(0);
  const std::string end = " - An explicit solution of type 5 has been found. \n";
  const std::string start = " - Bend succeeded - \n   -  Number of sub-elements: 1\n   Sub-element[ 0 ] is of type ";
  EXPECT_EQ(told([&](VekOzmOutput& out) { solver.DumpOutput(out); }), start + " LineResult \n" + end);
  // Passes a record through memory: write fills one stream, and read gets a second one over a copy
  // of its bytes, which lives until read returns.
  const auto stored = [](const auto& write, const auto& read) {
    VekOzmStream out;
    write(out);
    std::vector<char> bytes(out.GetLength());
    out.GetMemoryCopy(bytes.data(), bytes.size());
    VekOzmStream in(bytes.data(), bytes.size());
    read(in);
  };
  stored([&](VekOzmStream& out) { solver.WriteOutput(out); },
         [&](VekOzmStream& in) {
           // Read from the record, the piece is named by the type of its curve, VekLine, where the
           // live solver says LineResult.
           EXPECT_EQ(told([&](VekOzmOutput& out) { solver.DumpOutput(in, out, 1); }), start + "VekLine\n" + end);
           VekCloseOzmContainer(in.GetFactory());
         });
  // Ways that are found by search are checked by what comes out.
  for (const double height : {0., 30.}) {
    const double aside[3] = {100, 80, height}, up[3] = {0, 1, 0};
    // Only the end is replaced; the start and the radius stay. Height 0 keeps the bend in a plane
    // and 30 takes it out, and each has its own check in the dump.
    solver.SetEndData(aside, up);
    solver.Run();
    const std::string what = height > 0 ? "BendSystem" : "BendFunctionX";
    EXPECT_TRUE(told([&](VekOzmOutput& out) {
                  solver.DumpOutput(out);
                }).ends_with("\n\n - Check " + what + " is  correct  , with diagnosis 0\n\n"));
  }
  // Back to the straight bend, whose end direction (2, 0, 0) is looked for in the record below.
  solver.SetEndData(rows[1], rows[1] + 3);
  solver.Run();
  // Writing the input turns the end coordinates into points. The count at the end of the test
  // shows that none of them stay behind in the model.
  const int before = model.factory->GetNumberOfObjects(VekCartesianPoint::kType);
  const auto write = [&](VekOzmStream& out) { solver.WriteInput(out); };
  stored(write, [&](VekOzmStream& in) {
    int count = 0;
    VekGeometry* ends[2];
    double values[7];
    // The reads follow the order of the record: the number of points, the points, then start
    // direction, end direction and radius. So values[3] is the x of the end direction and
    // values[6] the radius.
    in.ReadLong(count), in.ReadGeometryZ9(ends, 2), in.ReadDouble(values, 7);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(values[3], 2);
    EXPECT_EQ(values[6], 10);
    VekCloseOzmContainer(in.GetFactory());
  });
  stored(write, [&](VekOzmStream& in) {
    const std::unique_ptr<VekOzmOperator> loaded(VekLoadVekBendSolver(in, 1, 1));
    ASSERT_NE(loaded, nullptr);
    // The loaded solver needs only coordinates, so the points of the record must be gone from its
    // factory.
    EXPECT_EQ(loaded->GetFactory()->GetNumberOfObjects(VekCartesianPoint::kType), 0);
    VekCloseOzmContainer(in.GetFactory());
  });
  VekGeometry* const both = model.factory->CreateCartesianPoint(1, 2, 3);  // named twice by a damaged record
  stored(
      [&](VekOzmStream& out) {
        VekGeometry* const ends[] = {both, both};
        out.WriteLong(2), out.WriteGeometryZ9(ends, 2);
        for (int i = 0; i < 7; ++i) out.WriteDouble(1);
        VekExtOzmReplay::StreamConfig(nullptr, out);
      },
      [&](VekOzmStream& in) {
        EXPECT_NE(std::unique_ptr<VekOzmOperator>(VekLoadVekBendSolver(in, 1, 1)), nullptr);
        VekCloseOzmContainer(in.GetFactory());
      });
  // This point was made by the test itself and would otherwise spoil the count below.
  model.factory->Remove(both);
  // A chain only borrows its points: outside a replay nobody would own them.
  stored(write, [&](VekOzmStream& in) { EXPECT_EQ(VekLoadVekBendOperatorImpl(in, 1, 1), nullptr); });
  EXPECT_EQ(model.factory->GetNumberOfObjects(VekCartesianPoint::kType), before);
}

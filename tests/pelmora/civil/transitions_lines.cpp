// Curves between two lines of an alignment.

#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "CivilReference.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "Vek2DLineEvaluator.h"
#include "VekCartesianPoint.h"
#include "VekExtOzmReplay.h"
#include "VekOzmStream.h"
#include "pelmora/civil/VekCivilPlainData.h"
#include "pelmora/civil/VekCivilTransitionInfo.h"
#include "pelmora/civil/VekComputeCivilTransitionCurves.h"
#include "pelmora/factories/CivilFactories.h"

// Checks the curves that VekComputeCivilTransitionCurves puts between two lines: two spirals
// around a corner, with or without an arc, or a parabola between two grades. Lines supplies a
// shared corner and builds most operators from a deflection, an info and a curve type. An operator
// has to be run first; then BeginCivilCurve and NextCivilCurve step through its spirals, and
// CheckPath strings these together with their neighbours and tests the whole as one path. Grades
// go through a single call and are measured on the finished curve. The last tests replay an
// operator and load one from byte streams in five layouts.
extern "C" VekOzmOperator* VekLoadVekComputeCivilTransitionCurvesImpl(VekOzmStream&, short, short);

namespace {

struct Lines : testing::Test, TestModel {
  using Info = std::unique_ptr<VekCivilTransitionInfo>;
  using Operator = std::unique_ptr<VekComputeCivilTransitionCurves>;
  // The corner lies at the origin of the frame; the first line comes in along x.
  const VekMathPoint2D corner{4000, -700};

  static Info MakeCorner(double l1, double l2, double r) {
    return Info(VekCreateVekCivilTransitionInfo(VekCivilTransitionLineCircleLine, l1, l2, r));
  }
  // Without a radius, the lengths and the deflection alone settle how sharp the curves get. If
  // curvature averages half its peak, a deflection of 0.9 over 60 and 90 needs a peak of 0.9 / 75
  // = 0.012, a radius of about 83.
  static Info MakeFree(double l1, double l2) {
    return Info(VekCreateVekCivilTransitionInfo(
        VekCivilTransitionLineCircleLine, VekCivilCurveParam(VekCivilCurveDef::LENGTH, l1),
        VekCivilCurveParam(VekCivilCurveDef::LENGTH, l2), VekCivilCurveParam(VekCivilCurveDef::NONE, 0)));
  }
  // The sides point to where the curves lie.
  Operator Join(VekSoftwareConfiguration* configuration, double deflection, const Info& info,
                VekCivilCurveType type) const {
    const VekMathVector2D out(std::cos(deflection), std::sin(deflection));
    const double left = deflection > 0 ? 1 : -1;
    // The given points lie 500 before and 800 beyond the corner, and both directions follow the
    // way of travel. For a deflection of -0.9, left is -1, which turns the sides into (0, -1) and
    // (out[1], -out[0]), both to the right. Some callers pass a temporary info that is gone before
    // Run, so they count on the operator not needing it by then.
    return Operator(CreateComputeCivilTransitionCurves(
        factory, configuration, corner - VekMathVector2D(500, 0), VekMathVector2D(1, 0), VekMathVector2D(0, left),
        corner + out * 800, out, VekMathVector2D(-out[1], out[0]) * left, info.get(), type));
  }
};

// Walks the first line, the curves and the last line as one path: it must be smooth in place, direction and curvature,
// and turn as far as the lines do.
void CheckPath(VekComputeCivilTransitionCurves& op, double turn, bool hasArc, const char* what) {
  SCOPED_TRACE(what);
  struct Piece {
    const VekCivilCurveEvaluatorImp* curve;
    bool isForward;
  };
  // With an arc the pieces are line, spiral, arc, spiral, line; without one they are line, spiral,
  // spiral, line.
  std::vector<Piece> path;
  VekCivilCurveEvaluator* geometry = nullptr;
  op.BeginCivilCurve();
  while (op.NextCivilCurve()) {
    int position = 7;
    ASSERT_EQ(op.GetPreviousTransitionGeometry(geometry, &position, 0), S_OK);
    // What comes before the second spiral is the arc. Without an arc the spirals meet directly, so
    // only the first line is taken here.
    if (path.empty() || hasArc) path.push_back({VekCivilCurveEvaluatorImp::GetImpl(geometry), true});
    uchar isForward = 0;
    ASSERT_EQ(op.GetCivilCurveOrientation(isForward), S_OK);
    VekCivilCurveEvaluator* curve = nullptr;
    ASSERT_EQ(op.GetCivilCurve(curve), S_OK);
    path.push_back({VekCivilCurveEvaluatorImp::GetImpl(curve), isForward != 0});
    // The path holds two pieces after the first spiral and three or four after the second, so a
    // size of 2 marks the call that still has a successor. The last answer stays in geometry and
    // closes the path after the loop.
    EXPECT_EQ(op.GetNextTransitionGeometry(geometry, nullptr, 0), path.size() == 2 ? S_OK : 1);  // 1: the last one
  }
  path.push_back({VekCivilCurveEvaluatorImp::GetImpl(geometry), true});
  ASSERT_EQ(path.size(), hasArc ? 5u : 4u);

  CivilElement::Look before{};
  double turned = 0;
  for (size_t i = 0; i < path.size(); ++i) {
    double ends[2];
    const VekBasis2DCurveEvaluator& curve = *path[i].curve->GetEvaluatorImp();
    curve.GetCurDomain(ends[0], ends[1]);
    const auto look = [&](double s) {
      CivilElement::Look at{};
      double d1[2], d2[2];
      curve.EvalPoint(s, at.point);
      curve.EvalFirstDeriv(s, d1);
      curve.EvalSecondDeriv(s, d2);
      at.tangent.SetCoord(d1);
      // A curve may run against the way of travel. Walking it backwards flips the tangent and the
      // sign of the curvature but leaves the point alone.
      at.tangent = at.tangent * ((path[i].isForward ? 1 : -1) / at.tangent.Norm());
      // This form of the curvature does not depend on the parametrization, so pieces with quite
      // different parameters can be compared. Positive means a turn to the left.
      at.curvature =
          (d1[0] * d2[1] - d1[1] * d2[0]) / std::pow(std::hypot(d1[0], d1[1]), 3) * (path[i].isForward ? 1 : -1);
      return at;
    };
    // The flag serves as an index: a forward piece is entered at ends[0], a backward one at
    // ends[1].
    const CivilElement::Look first = look(ends[!path[i].isForward]), last = look(ends[path[i].isForward]);
    if (i > 0) {
      EXPECT_LE(first.point.DistanceTo(before.point), 1e-7) << i;
      EXPECT_LE((first.tangent - before.tangent).Norm(), 1e-9) << i;
      // A line has no curvature, so each spiral must be straight where it meets a line and as
      // sharp as the arc, or the other spiral, at its far end.
      EXPECT_NEAR(first.curvature, before.curvature, 1e-9) << i;
    }
    CivilElement::Look step = first;
    for (int k = 1; k <= 100; ++k) {
      const double part = path[i].isForward ? k / 100.0 : 1 - k / 100.0;
      const CivilElement::Look next = look(ends[0] + (ends[1] - ends[0]) * part);
      // Adding up small angles keeps full turns, which a comparison of the end tangents alone
      // would lose.
      turned += step.tangent.GetAngleTo(next.tangent);
      step = next;
    }
    before = last;
  }
  EXPECT_NEAR(turned, turn, 1e-8);
  // The evaluators are used up to here, so they can be deleted only now. Those with canonic data
  // are left alone.
  for (const Piece& piece : path)
    if (!piece.curve->GetCivilDataImp()->IsAKindOf("VekCivilCanonicCurveData")) delete piece.curve;  // taken
}

TEST_F(Lines, TwoSpiralsAndAnArcGoRoundACorner) {
  for (const VekCivilCurveType type : CivilReference::kSpirals)
    for (VekSoftwareConfiguration* const configuration : {newest, static_cast<VekSoftwareConfiguration*>(nullptr)})
      for (const double deflection : {0.9, -0.9, 2.5, -2.5}) {
        SCOPED_TRACE(testing::Message() << type << " " << deflection);
        // A spiral whose curvature averages half that of the arc turns by length / (2 * radius):
        // 60 / 300 = 0.2 and 90 / 300 = 0.3. Of a deflection of 0.9 that leaves 0.4 for the arc.
        const Operator op = Join(configuration, deflection, MakeCorner(60, 90, 150), type);
        ASSERT_EQ(op->Run(), 0);
        EXPECT_FALSE(op->IsSelfIntersecting());
        CheckPath(*op, deflection, true, "arc");
        // The reversed corner and the one without an arc are tried with the newest configuration
        // only.
        if (!configuration) continue;
        const Operator loop = Join(configuration, deflection, MakeCorner(60, 90, 150), type);
        loop->SetReverseMode();
        ASSERT_EQ(loop->Run(), 0);
        // The reversed path leaves and arrives in the same directions but bends the other way, so
        // the turn differs by a full circle: 0.9 becomes -5.38, and -0.9 becomes 5.38.
        CheckPath(*loop, deflection > 0 ? deflection - 2 * M_PI : deflection + 2 * M_PI, true, "the other way round");
        const Operator meeting = Join(configuration, deflection, MakeFree(60, 90), type);
        ASSERT_EQ(meeting->Run(), 0);
        EXPECT_FALSE(meeting->IsSelfIntersecting());
        CheckPath(*meeting, deflection, false, "without an arc");
      }
}

TEST_F(Lines, TellsWhereACornerCannotBeMade) {
  const double out = 0.9;
  // Ties three signs of failure together: the status of Run, GetRunStatus, and whether there is a
  // curve to step to. Refused input must leave no curve behind.
  const auto run = [&](double deflection, const Info& info, VekCivilCurveType type) {
    const Operator op = Join(newest, deflection, info, type);
    const int status = op->Run();
    EXPECT_EQ(op->GetRunStatus(), status == 0 ? S_OK : E_FAIL);
    op->BeginCivilCurve();
    EXPECT_EQ(op->NextCivilCurve() != 0, status == 0);
    return status;
  };
  EXPECT_EQ(run(1e-9, MakeCorner(60, 90, 150), VekCivilCurve_Bloss), VekCivilCurveDef::BadInput);  // parallel
  EXPECT_EQ(run(out, MakeCorner(60, 90, 0), VekCivilCurve_Bloss), VekCivilCurveDef::BadInput);
  EXPECT_EQ(run(out, MakeCorner(0, 0, 150), VekCivilCurve_Bloss), VekCivilCurveDef::BadInput);
  // The same lengths without a radius are accepted for the types in kSpirals, but not for this
  // one.
  EXPECT_EQ(run(out, MakeFree(60, 90), VekCivilCurve_Parabola_3), VekCivilCurveDef::BadInput);
  // This info asks for a chord between two lines, which does not go with a spiral type.
  EXPECT_EQ(run(out, Info(VekCreateVekCivilTransitionInfo(VekCivilTransitionLineLine, VekCivilChord, 50)),
                VekCivilCurve_Bloss),
            VekCivilCurveDef::BadInput);
  const Info corner = MakeCorner(60, 90, 150),
             grades(VekCreateVekCivilTransitionInfo(VekCivilTransitionLineLine, VekCivilChord, 50));
  // A coordinate that is not a number must be refused for spirals and for the parabola alike, so
  // each gets an info that suits it.
  for (const auto& [info, type] : {std::pair(&corner, VekCivilCurve_Bloss), {&grades, VekCivilCurve_Parabola_2}}) {
    const Operator nowhere(CreateComputeCivilTransitionCurves(
        factory, newest, VekMathPoint2D(NAN, 0), VekMathVector2D(1, 0), VekMathVector2D(0, 1), VekMathPoint2D(9, 9),
        VekMathVector2D(1, 1), VekMathVector2D(-1, 1), info->get(), type));
    EXPECT_EQ(nowhere->Run(), VekCivilCurveDef::BadInput) << type;
  }
  // Too long for the corner: the transitions cross.
  const Operator op = Join(newest, 0.3, MakeCorner(60, 90, 150), VekCivilCurve_Bloss);
  // The spirals alone turn by 0.2 + 0.3 = 0.5, more than the 0.3 there is. This does not count as
  // a failure: Run succeeds, and only IsSelfIntersecting tells of it.
  EXPECT_EQ(op->Run(), 0);
  EXPECT_TRUE(op->IsSelfIntersecting());
}

// Grades of +2 and -3 percent, in each of the ways in which a length can be given.
TEST_F(Lines, AParabolaJoinsTwoGrades) {
  // The road climbs and then falls, a crest, so the curve lies below the corner and both sides
  // point down. The grade changes by 0.05, or 5 percent.
  const double up = 0.02, down = -0.03;
  const VekMathVector2D in(1, up), out(1, down);
  // K is the horizontal length for each percent of change: 20 * 5 = 100, whatever the sign of K. A
  // radius of 2000 comes to about 2000 * 0.05 = 100 as well, so all the entries describe nearly
  // the same curve.
  for (const auto& [kind, value] : {std::pair(VekCivilChord, 100.0),
                                    {VekCivilHorizontalL, 100.0},
                                    {VekCivilK, 20.0},
                                    {VekCivilK, -20.0},
                                    {VekCivilL, 100.0},
                                    {VekCivilCurvatureRadius, 2000.0}}) {
    SCOPED_TRACE(kind);
    const Info info(VekCreateVekCivilTransitionInfo(VekCivilTransitionLineLine, kind, value));
    VekMathPoint2D start, end;
    VekCivilCurveEvaluator* made = nullptr;
    ASSERT_EQ(VekComputeCivilTransitionCurvesInformation(factory, newest, corner - in * 300, in, VekMathVector2D(0, -1),
                                                         corner + out * 300, out, VekMathVector2D(0, -1), info.get(),
                                                         VekCivilCurve_Parabola_2, start, made, end),
              S_OK);
    const CivilElement element(made);
    const CivilElement::Look first = element.Start(), last = element.End();
    EXPECT_LE(first.point.DistanceTo(start), 1e-9);
    // The cross product is 0 when the point lies on the line through the corner, and for the
    // tangents below when they are parallel to the lines.
    EXPECT_NEAR((start - corner) ^ in, 0, 1e-9);
    EXPECT_NEAR((end - corner) ^ out, 0, 1e-9);
    EXPECT_NEAR(first.tangent ^ in, 0, 1e-9);
    EXPECT_NEAR(last.tangent ^ out, 0, 1e-9);
    const CivilElement::Look apex = element.At((element.start + element.end) / 2);
    double length = 0;
    element.imp->GetEvaluatorImp()->ComputeLength(element.start, element.end, length);
    if (kind == VekCivilChord) {
      EXPECT_NEAR(start.DistanceTo(end), 100, 1e-9);
    }
    if (kind == VekCivilHorizontalL || kind == VekCivilK) {
      EXPECT_NEAR(end[0] - start[0], 100, 1e-6);
    }
    if (kind == VekCivilL) {
      EXPECT_NEAR(length, 100, 1e-6);
    }
    if (kind == VekCivilCurvatureRadius) {
      // The radius of a parabola changes along the curve; the one asked for is found at the middle
      // of the parameter range.
      EXPECT_NEAR(1 / std::fabs(apex.curvature), 2000, 1e-6);
    }
  }
}

// On slopes that go on up or down, too. The sides are upright, not across the lines.
TEST_F(Lines, AParabolaLiesBetweenAnyGrades) {
  const Info info(VekCreateVekCivilTransitionInfo(VekCivilTransitionLineLine, VekCivilHorizontalL, 100));
  for (const auto& [first, second] : {std::pair(0.05, 0.02), {0.02, 0.05}, {-0.05, -0.02}, {-0.02, -0.05}}) {
    SCOPED_TRACE(testing::Message() << first << " " << second);
    // When the grade grows, the curve is a sag and lies above the lines; when it shrinks, the
    // curve is a crest and lies below them.
    const VekMathVector2D in(1, first), out(1, second), side(0, second > first ? 1 : -1);
    VekMathPoint2D start, end;
    VekCivilCurveEvaluator* made = nullptr;
    ASSERT_EQ(
        VekComputeCivilTransitionCurvesInformation(factory, newest, corner - in * 300, in, side, corner + out * 300,
                                                   out, side, info.get(), VekCivilCurve_Parabola_2, start, made, end),
        S_OK);
    const CivilElement element(made);
    // The end tangents of a parabola meet halfway along its horizontal length, so a length of 100
    // puts the ends 50 to either side of the corner. Both directions have an x of 1, which makes
    // the factor 50 a horizontal distance.
    EXPECT_NEAR(start.DistanceTo(corner - in * 50), 0, 0.1);
    EXPECT_NEAR(end.DistanceTo(corner + out * 50), 0, 0.1);
  }
}

TEST_F(Lines, SidesMayLean) {
  const VekMathVector2D in(1, 0), out(std::cos(0.2), std::sin(0.2)), left(-out[1], out[0]);
  // Each spiral turns by 20 / 600 = 0.033, which leaves about 0.133 of the 0.2 for the arc.
  const Info info = MakeCorner(20, 20, 300);
  for (VekSoftwareConfiguration* const configuration : {newest, static_cast<VekSoftwareConfiguration*>(nullptr)})
    for (const double lean : {0.6, 0.3, 0.0, -0.3}) {
      // A lean adds a part along the line to each side and keeps the part across it at 1. The
      // sides still point to the left of both lines, so the path must turn by 0.2 for every lean.
      const Operator op(CreateComputeCivilTransitionCurves(factory, configuration, corner - in * 500, in,
                                                           VekMathVector2D(-lean, 1), corner + out * 500, out,
                                                           left + out * lean, info.get(), VekCivilCurve_Clothoide));
      ASSERT_EQ(op->Run(), 0) << lean;
      CheckPath(*op, 0.2, true, "leaning");
    }
}

TEST_F(Lines, AreReplayed) {
  // The flag changes the deflection alone, so the two inputs differ in nothing but the second
  // line.
  CheckReplay("VekComputeCivilTransitionCurvesImpl", [&](bool other) {
    Join(newest, other ? 1.1 : 0.9, MakeCorner(60, 90, 150), VekCivilCurve_Helmert)->Run();
  });
}

// The same corner, as records held it over the years.
TEST_F(Lines, AreReadFromOlderRecords) {
  const double deflection = 0.9;
  // Takes over the operator and destroys it on return; the ends of the first curve are plain
  // values that outlive it. If the loader gives no such operator, the test fails here without
  // running into a null pointer.
  const auto run = [](VekOzmOperator* made) {
    const Operator op(dynamic_cast<VekComputeCivilTransitionCurves*>(made));
    EXPECT_TRUE(op);
    std::array<VekMathPoint2D, 2> ends;
    if (!op) return ends;
    EXPECT_EQ(op->Run(), 0);
    op->BeginCivilCurve();
    EXPECT_TRUE(op->NextCivilCurve());
    op->GetCivilCurveExtremities(ends[0], ends[1]);
    return ends;
  };
  const auto expected = run(Join(newest, deflection, MakeCorner(60, 90, 150), VekCivilCurve_Bloss).release());
  const VekMathVector2D ways[2] = {{1, 0}, {std::cos(deflection), std::sin(deflection)}};
  // The writes must keep the order of each layout. Version 1 starts with its own number, versions
  // 1 and 2 have one more long after the curve type, versions 1 to 3 have one before the lines,
  // and version 5 adds a flag after the radius.
  for (const int version : {1, 2, 3, 4, 5}) {
    SCOPED_TRACE(version);
    VekOzmStream written;
    if (version < 2) written.WriteShort(version);
    VekGeometry* const carrier = factory->CreateCartesianPoint(0, 0, 0);
    written.WriteGeometryV5(&carrier, 1);
    VekExtOzmReplay::StreamConfig(newest, written);
    written.WriteLong(VekCivilCurve_Bloss);
    if (version < 3) written.WriteLong(1);
    for (const int value : {int{VekCivilTransitionLineCircleLine}, 0}) written.WriteLong(value);
    for (const double value : {60, 90, 150}) written.WriteDouble(value);
    if (version >= 5) written.WriteBoolean(false);
    if (version < 4) written.WriteLong(2);
    for (const VekMathVector2D& way : ways) {
      // Both lines are recorded through the corner itself, while Join uses points 500 and 800 away
      // from it. They are the same lines, so the curves must agree.
      const VekMathVector2D place(corner[0], corner[1]), left(-way[1], way[0]);
      if (version < 2) {
        written.WriteString("Vek2DLineEvaluator");
        for (const double end : {-500, 500}) written.WriteDouble(end);
      }
      // These versions hold each line as a whole evaluator with its data, which takes the place of
      // the separate vectors.
      if (version == 2 || version == 3) {
        const VekCivilCurveEvaluatorImp line(
            new Vek2DLineEvaluator(factory->GetToleranceObject(), newest, corner, VekMathDirection2D(way)),
            new VekCivilCanonicCurveData(newest, factory->GetToleranceObject()));
        VekCivilCurveEvaluatorImp::Stream(&line, written);
        continue;
      }
      written.WriteVector2D(place);
      written.WriteVector2D(way);
      // Sides are written from version 4 on. The deflection is positive, so the left normals match
      // those that Join passes for the expected curves.
      if (version >= 4) written.WriteVector2D(left);
    }
    std::vector<char> bytes(written.GetLength());
    written.GetMemoryCopy(bytes.data(), bytes.size());
    VekOzmStream stream(bytes.data(), bytes.size());
    // The version is handed over beside the bytes and must match the layout written above. The
    // operator is gone before the container is closed.
    const auto ends = run(VekLoadVekComputeCivilTransitionCurvesImpl(stream, 1, static_cast<short>(version)));
    VekCloseOzmContainer(stream.GetFactory());
    for (const int i : {0, 1}) EXPECT_LE(ends[i].DistanceTo(expected[i]), 1e-9) << i;
  }
}

}  // namespace

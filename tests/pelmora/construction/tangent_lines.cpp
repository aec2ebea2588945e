// Lines of a parameter plane that touch curves.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <string>
#include <utility>

#include "MakeRing.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "pelmora/construction/VekTangentLinePCrvPCrv.h"
#include "pelmora/construction/VekTangentLinePtPCrv.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

namespace {

// The helpers take unscaled numbers and multiply them by s themselves. What goes to the factory
// directly, or is compared with a result, has to be scaled by the test.
struct Model : TestModel {
  explicit Model(double scale = 1) : TestModel(scale) {}
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  VekPointOnSurface* Point(double u, double v) {
    return factory->CreatePointOnSurface(plane->CreateParam(u * s, v * s), plane);
  }
  VekPCurve* Line(double u0, double v0, double u1, double v1) {
    return factory->CreatePLine(plane->CreateParam(u0 * s, v0 * s), plane->CreateParam(u1 * s, v1 * s), plane);
  }
  VekPCurve* Circle(double u, double v, double radius) {
    return factory->CreatePCircle(radius * s, plane->CreateParam(u * s, v * s), 0, Vek2PI, plane);
  }
  // The points cover 0 to 40 in u, a little over three periods of the sine, so that many tangents
  // of different slope exist. The height lifts the whole wave.
  VekPCurve* Wave(double height = 0) {  // of knots from 0 to 1
    VekMathSetOfPointsND points(2);
    for (int i = 0; i <= 40; ++i) {
      const double uv[2] = {i * s, (height + 3 * std::sin(0.5 * i)) * s};
      points.AddPoint(uv);
    }
    return factory->CreatePSpline(points, 0, 1, plane);
  }
  // Both overloads hand the operator over to the caller. They differ in the first argument, so a
  // null curve as the second one is not ambiguous.
  std::unique_ptr<VekTangentLinePtPCrv> Find(const VekPointOnSurface* point, const VekPCurve* curve) {
    return std::unique_ptr<VekTangentLinePtPCrv>(
        VekCreateTangentLinePtPCrv(factory, newest, point, curve, VekSkillRunNow, 1));
  }
  std::unique_ptr<VekTangentLinePCrvPCrv> Find(const VekPCurve* a, const VekPCurve* b) {
    return std::unique_ptr<VekTangentLinePCrvPCrv>(
        VekCreateTangentLinePCrvPCrv(factory, newest, a, b, VekSkillRunNow, 1));
  }
};

// How far a centre is from a line.
double Distance(const VekPLine* line, double u, double v) {
  VekSurParam a, b;
  line->GetStartPoint(a), line->GetEndPoint(b);
  VekMathVector2D along(b.GetParamU() - a.GetParamU(), b.GetParamV() - a.GetParamV());
  // With a direction of length 1, the cross product below is the distance from the line extended
  // without end, so a centre beyond the segment's ends is measured correctly as well.
  along.Normalize();
  return std::fabs(along ^ VekMathVector2D(u - a.GetParamU(), v - a.GetParamV()));
}

// How often the tangent of a curve comes to pass a centre at a distance, seen on many places.
int CountPassages(const VekPCurve* curve, double u, double v, double distance) {
  int count = 0;
  double former = 0;
  for (int i = 0; i <= 100000; ++i) {
    VekSurParam at;
    VekMathVector2D along;
    VekCrvParam param;
    // The samples run from 0 to 1, so the curve has to have that parameter range, as the wave
    // does.
    param.SetParam(i / 1e5, curve->GetLimits().GetLow(), curve->GetLimits().GetHigh());
    curve->EvalUV(param, VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &along);
    along.Normalize();
    // The distance is signed: a positive and a negative one count tangents that pass the centre on
    // opposite sides, and zero counts those through the centre.
    const double side = (along ^ VekMathVector2D(u - at.GetParamU(), v - at.GetParamV())) - distance;
    // A change of sign between neighbouring samples is one passage. The first sample has no
    // predecessor, and coming up to the distance without crossing it does not count.
    count += i > 0 && side * former < 0;
    former = side;
  }
  return count;
}

}  // namespace

TEST(TangentLines, PassThroughAPoint) {
  for (const double scale : {0.01, 1., 100.}) {
    Model m(scale);
    VekPCurve* const circle = m.Circle(0, 0, 3);
    // For a circle of radius 3 around the origin: 5 and 500 lie outside and give two lines, 3 lies
    // on it and gives one whose ends are confused, and 1 lies inside and gives none.
    const struct {
      double u;
      int lines;
      short confused;
    } cases[] = {{5, 2, 0}, {3, 1, 1}, {1, 0, 0}, {500, 2, 0}};
    for (const auto& c : cases) {
      const auto op = m.Find(m.Point(c.u, 0), circle);
      EXPECT_FALSE(op->IsSingular());
      EXPECT_EQ(op->GetNumberOfTangentLines(), c.lines) << c.u << " at scale " << scale;
      while (op->NextTangentLine()) {
        short singular, confused;
        // This call fills in both flags, so it has to come before they are compared.
        EXPECT_NE(op->GetPointOnPCurve(singular, confused), nullptr);
        EXPECT_EQ(singular, 0);
        EXPECT_EQ(confused, c.confused);
        const VekPLine* const line = op->GetPLine();
        EXPECT_NEAR(Distance(line, 0, 0), 3 * scale, 1e-6 * scale);
        EXPECT_NEAR(Distance(line, c.u * scale, 0), 0, 1e-6 * scale);
        EXPECT_NE(op->GetLine(), nullptr);
      }
    }
    const auto op = m.Find(m.Point(17, 1), m.Wave());
    // The expected number comes from sampling the wave, independently of the operator. The centre
    // is passed in scaled coordinates.
    EXPECT_EQ(op->GetNumberOfTangentLines(), CountPassages(m.Wave(), 17 * scale, scale, 0));
    // Guards against an agreement of two small counts that would prove little.
    EXPECT_GT(op->GetNumberOfTangentLines(), 4);
  }
}

TEST(TangentLines, TouchTwoCircles) {
  // The first circle has radius 3. With radius 2, the distances 9, 5, 4, 1 and 0 mean apart,
  // touching outside, crossing, touching inside and concentric. Equal circles are singular. At
  // 3e-4 the smaller one stays inside by 0.0027, so it has no line, and 3003 = 3 + 3000 is a touch
  // of very unequal sizes.
  const struct {
    double distance, radius;
    int lines;
    short singular;
  } cases[] = {{9, 2, 4, 0}, {5, 2, 3, 0}, {4, 2, 2, 0},        {1, 2, 1, 0},
               {0, 2, 0, 0}, {0, 3, 0, 1}, {3e-4, 2.997, 0, 0}, {3003, 3000, 3, 0}};
  for (const double scale : {1., 100.})
    for (const auto& c : cases) {
      Model m(scale);
      VekPCurve *const a = m.Circle(0, 0, 3), *const b = m.Circle(c.distance, 0, c.radius);
      const auto op = m.Find(a, b);
      EXPECT_EQ(op->IsSingular(), c.singular) << c.distance << ", " << c.radius;
      EXPECT_EQ(op->GetNumberOfTangentLines(), c.lines) << c.distance << ", " << c.radius;
      while (op->NextTangentLine()) {
        const VekPLine* const line = op->GetPLine();
        EXPECT_NEAR(Distance(line, 0, 0), 3 * scale, 1e-5 * scale);
        EXPECT_NEAR(Distance(line, c.distance * scale, 0), c.radius * scale, 1e-5 * scale);
      }
    }
}

// Angles and points typed with few decimals: the lines of a slot touch its arcs at their ends, and a point lies on a
// circle.
TEST(TangentLines, TouchWhereTypedNumbersMeanIt) {
  for (const double scale : {1., 100.}) {
    Model m(scale);
    const auto arc = [&](double u, double start, double end) {
      return m.factory->CreatePCircle(10 * scale, m.plane->CreateParam(u * scale, 0), start, end, m.plane);
    };
    // A half circle would run from 1.570796 to 4.712389. At radius 10 this arc starts 0.00004 late
    // and ends 0.0009 early, so the exact contacts of the slot's lines lie just beyond its ends.
    VekPCurve* const left = arc(0, 1.5708, 4.7123);
    EXPECT_EQ(m.Find(left, arc(50, -1.5707, 1.5707))->GetNumberOfTangentLines(), 2);
    // The line v = 10 touches at the arc's upper end. The second line from this point would touch
    // the right half of the circle, which the arc does not cover.
    EXPECT_EQ(m.Find(m.Point(50, 10), left)->GetNumberOfTangentLines(), 1);
    // The point is 9.9999 from the centre, slightly inside, where strictly no tangent exists; it
    // has to count as lying on the circle.
    const auto own = m.Find(m.Point(7.071, 7.071), m.Circle(0, 0, 10));
    ASSERT_EQ(own->GetNumberOfTangentLines(), 1);
    // The operator stands before its first result until this call, and the line can only be read
    // after it.
    own->NextTangentLine();
    // The tolerance is finer than the point's error of 1e-4, so the line has to touch the circle
    // and not merely pass through the typed point.
    EXPECT_NEAR(Distance(own->GetPLine(), 0, 0), 10 * scale, 1e-6 * scale);
  }
}

// Rounded to four decimals, curves that touch each other cross twice or have a gap, and a point lies beside its curve.
TEST(TangentLines, TouchOnceWhereCurvesTouchButForRounding) {
  struct Turned : Model {
    using Model::Model;
    double turn = 0;
    VekSurParam At(double u, double v) const {
      const double a = u * std::cos(turn) - v * std::sin(turn), b = u * std::sin(turn) + v * std::cos(turn);
      // Rounding comes before scaling, so the error grows with the model: up to 0.00005 per
      // coordinate at scale 1 and 0.005 at scale 100.
      return plane->CreateParam(std::round(1e4 * a) / 1e4 * s, std::round(1e4 * b) / 1e4 * s);
    }
    VekPCurve* Ring(double u, double a, double b) {
      if (a == b) return factory->CreatePCircle(a * s, At(u, 0), 0, Vek2PI, plane);
      return factory->CreatePEllipse(a * s, b * s, turn, At(u, 0), 0, Vek2PI, plane);
    }
  };
  // A ring that touches inside gives 1 line and one that touches outside gives 3. Moved by 0.003,
  // the inner one is clear of the first ring (0 lines) or crosses it (2 lines), so rounding must
  // be forgiven but this shift must not.
  const struct {
    double a, b;  // of the first ring, around the origin
    double u, radius;
    int lines;
  } cases[] = {{3, 3, 1, 2, 1},  {3, 3, 0.997, 2, 0},  {3, 3, 5, 2, 3},  {3, 3, 1.003, 2, 2},
               {10, 6, 8, 2, 1}, {10, 6, 7.997, 2, 0}, {10, 6, 12, 2, 3}};
  for (const double scale : {1., 100.})
    for (int k = 0; k < 12; ++k) {
      Turned m(scale);
      // The turn has to be set before any ring or point is made, since At and Ring read it at each
      // call.
      m.turn = k;
      for (const auto& c : cases) {
        VekPCurve *const first = m.Ring(0, c.a, c.b), *const second = m.Ring(c.u, c.radius, c.radius);
        EXPECT_EQ(m.Find(first, second)->GetNumberOfTangentLines(), c.lines)
            << c.a << ", " << c.u << " turned by " << k;
        // The tip is the end of the first ring's half axis a. After rounding it may lie beside the
        // curve, yet it has to give the single tangent there.
        const VekSurParam tip = m.At(c.a, 0);
        const auto through = m.Find(m.factory->CreatePointOnSurface(tip, m.plane), first);
        EXPECT_EQ(through->GetNumberOfTangentLines(), 1);
        // The line stands across the axis at the tip, so it is itself the tangent. Line and ring
        // then share a whole line, which is told as singular.
        EXPECT_TRUE(m.Find(first, m.factory->CreatePLine(m.At(c.a, -9), m.At(c.a, 9), m.plane))->IsSingular());
      }
    }
}

// An ellipse in a circle, also in a model of which the resolution is more than a unit.
TEST(TangentLines, TouchCurvesThatTouchAtEveryScale) {
  for (const double scale : {1., 1024.}) {
    Model m(scale);
    // The quarter turn sets the long half axis of 30 upright, so the ellipse meets the circle of
    // radius 30 only at top and bottom, with one line at each.
    VekPCurve* const ellipse = m.factory->CreatePEllipse(30 * scale, 10 * scale, VekPIBY2,
                                                         m.plane->CreateParam(0, -5000 * scale), 0, Vek2PI, m.plane);
    const auto lines = m.Find(m.Circle(0, -5000, 30), ellipse);
    EXPECT_FALSE(lines->IsSingular());
    EXPECT_EQ(lines->GetNumberOfTangentLines(), 2);
  }
}

// Far from the origin, rounding widens the touch of two ellipses to a short stretch. Older rules know the touch, too.
TEST(TangentLines, TouchCurvesThatTouchFarAway) {
  Model m;
  // The centres are 10 apart along the long axes of 5, so the ellipses touch at their tips: two
  // outer lines and one at the touch make three.
  const double turn = 0.77, u = 40000, v = -30000;
  const auto ellipse = [&](double along) {
    return m.factory->CreatePEllipse(
        5, 3, turn, m.plane->CreateParam(u + along * std::cos(turn), v + along * std::sin(turn)), 0, Vek2PI, m.plane);
  };
  // The cast gives both entries of the list the same type, which the loop needs to deduce one.
  for (VekSoftwareConfiguration* const rules : {m.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
    const std::unique_ptr<VekTangentLinePCrvPCrv> lines(
        VekCreateTangentLinePCrvPCrv(m.factory, rules, ellipse(0), ellipse(10), VekSkillRunNow, 1));
    EXPECT_EQ(lines->GetNumberOfTangentLines(), 3);
  }
}

TEST(TangentLines, TouchFreeCurvesWhereverTheyCan) {
  Model m;
  VekPCurve *const wave = m.Wave(), *const circle = m.Circle(17, 9, 2);
  // A line that touches the circle passes its centre at distance 2 on one side or the other, so
  // the expected number is the sum of both signs.
  const int expected = CountPassages(wave, 17, 9, 2) + CountPassages(wave, 17, 9, -2);
  EXPECT_GT(expected, 4);
  const auto op = m.Find(wave, circle);
  EXPECT_EQ(op->GetNumberOfTangentLines(), expected);
  double former = -1;
  while (op->NextTangentLine()) {
    short singular, confused;
    VekCrvParam at;
    op->GetPointOnPCurve(wave, singular, confused)->GetParam(at);
    // The lines come in the order of their contacts on the wave. The start value of -1 lies below
    // its range, so the first line passes this check.
    EXPECT_GE(at.GetParam(), former);
    former = at.GetParam();
    EXPECT_NEAR(Distance(op->GetPLine(), 17, 9), 2, 1e-6);
  }
  // Cuts the wave to its first thousandth and runs the operator again, so that contacts outside
  // the new limits have to drop out of the result.
  op->SetLimits(wave, VekCrvLimits(0, 1e-3, wave->GetLimits().GetReference()));
  op->Run();
  EXPECT_LT(op->GetNumberOfTangentLines(), expected);
}

TEST(TangentLines, AreSingularAlongLines) {
  Model m;
  VekPCurve* const line = m.Line(0, 0, 9, 0);
  // A line is its own tangent everywhere, so the answer is singular if the other curve touches its
  // extension: a segment further along it, or a circle of radius 2 with its centre 2 above.
  // Crossing it, running parallel at distance 1 or staying 1 clear gives no line and is not
  // singular.
  const struct {
    VekPCurve* other;
    short singular;
  } cases[] = {{m.Line(20, 0, 30, 0), 1},
               {m.Line(0, 0, 0, 9), 0},
               {m.Line(0, 1, 9, 1), 0},
               {m.Circle(4, 2, 2), 1},
               {m.Circle(4, 3, 2), 0}};
  // Both orders are tried, as the answer must not depend on which curve comes first.
  for (const auto& c : cases)
    for (const auto& op : {m.Find(line, c.other), m.Find(c.other, line)}) {
      EXPECT_EQ(op->IsSingular(), c.singular);
      EXPECT_EQ(op->GetNumberOfTangentLines(), 0);
    }
  // The point lies beyond the segment's end at 9 but on its extension, which is enough to be
  // singular.
  EXPECT_TRUE(m.Find(m.Point(20, 0), line)->IsSingular());
  EXPECT_FALSE(m.Find(m.Point(20, 1), line)->IsSingular());
}

// A circle that a line, or another circle, misses by a little, on a sheet of 100 x 100.
TEST(TangentLines, AreToldApartHoweverShortParametersAre) {
  Model m;
  for (const double width : {100., 1., 1000.}) {
    VekSurface* const sheet = MakeSplineSurface(
        m.factory, [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 0); }, width, width, 4, 4);
    // Converts places on the sheet to parameters: 50 becomes 0.5 at a width of 1 and 500 at a
    // width of 1000.
    const auto at = [&](double u, double v) { return sheet->CreateParam(0.01 * width * u, 0.01 * width * v); };
    const auto makeCircle = [&](double u, double v) {
      return m.factory->CreatePCircle(0.2 * width, at(u, v), 0, Vek2PI, sheet);
    };
    const VekPCurve* const line = m.factory->CreatePLine(at(0, 50), at(100, 50), sheet);
    // A miss of 1e-4 on the sheet counts as touching, 0.02 does not. In parameters, 0.02 is 2e-4
    // at width 1, while 1e-4 is 1e-3 at width 1000, so no fixed tolerance in parameters could tell
    // them apart.
    for (const auto& [miss, isSame] : {std::pair{1e-4, 1}, {0.02, 0}}) {
      const VekPCurve* const circle = makeCircle(50, 30 - miss);
      EXPECT_EQ(m.Find(line, circle)->IsSingular(), isSame) << width << " " << miss;
      // Two circles of the same radius, shifted by the miss, either count as the same and give no
      // line, or cross and give their two outer lines.
      EXPECT_EQ(m.Find(circle, makeCircle(50, 30))->GetNumberOfTangentLines(), isSame ? 0 : 2) << width << " " << miss;
    }
  }
}

TEST(TangentLines, TouchWhereArcsMeet) {
  Model m;
  for (int turn = 1; turn <= 200; ++turn) {
    const VekMathVector x(std::cos(turn), std::sin(turn), 0), y(-std::sin(turn), std::cos(turn), 0);
    // In the turned frame the point is at (6, 12) from the centre, 13.4 away, and the circle has
    // radius 12. One tangent is therefore the line at height 12, touching at (0, 12).
    const VekMathPoint centre(700 * std::cos(turn), -300, 0), from = centre + 12 * y + 6 * x;
    const RingNodes ring(centre, x, y, 12);
    const VekPCurve* const curve =
        m.factory->CreatePSpline(ring.params, ring.points, ring.first, ring.second, 0, 1, m.plane);
    EXPECT_EQ(m.Find(m.Point(from[0], from[1]), curve)->GetNumberOfTangentLines(), 2) << turn;
  }
}

TEST(TangentLines, RefuseWhatDoesNotFit) {
  using Error = VekGeoOpeInputError::ThrowSmartPtr;
  Model m;
  VekPCurve* const circle = m.Circle(0, 0, 3);
  // This plane has the same geometry but is another object, and that alone makes its points unfit
  // for curves of the first plane.
  VekPlane* const elsewhere = m.factory->CreatePlane(VekMathPlane());
  VekPointOnSurface* const point = m.factory->CreatePointOnSurface(elsewhere->CreateParam(5, 0), elsewhere);
  EXPECT_THROW(m.Find(point, circle), Error);
  EXPECT_THROW(m.Find(m.Point(5, 0), nullptr), Error);
  EXPECT_THROW(m.Find(circle, nullptr), Error);
  const auto op = m.Find(m.Point(5, 0), circle);
  // The operator has results, but none is current before the first NextTangentLine, so asking for
  // the line throws.
  EXPECT_THROW(op->GetPLine(), Error);
  EXPECT_THROW(op->SetPoint(point), Error);
  // The refused point must leave the operator usable with its former one, which again gives two
  // lines.
  op->Run();
  EXPECT_EQ(op->GetNumberOfTangentLines(), 2);
  EXPECT_THROW(m.Find(circle, m.Circle(9, 0, 1))->GetLine(), Error);
}

TEST(TangentLines, AreRecordedAndTold) {
  CheckReplay("VekTangentLinePCrvPCrv", [](bool first) {
    // The flag mirrors the second circle to the other side. Both placings touch the first from
    // outside, so the count is 3 either way.
    Model m;
    // The line at the place where they touch has no second contact to end at.
    EXPECT_EQ(m.Find(m.Circle(0, 0, 3), m.Circle(first ? 5 : -5, 0, 2))->GetNumberOfTangentLines(), 3);
  });
  Model m;
  const auto op = m.Find(m.Circle(0, 0, 3), m.Circle(5, 0, 2));
  // Capturing starts before the output is made, and the output is flushed before the text is
  // fetched, so that nothing is missing from it.
  testing::internal::CaptureStdout();
  VekOzmOutput out(VekOzmOutput::Standard);
  op->Dump(out), op->DumpOutput(out), out.Flush();
  const std::string told = testing::internal::GetCapturedStdout();
  for (const char* text :
       {"Tag des courbes\t\t: VekPCircle_", "number of tangent lines result = 3\n", "confused points\n"})
    EXPECT_NE(told.find(text), std::string::npos) << text << " in " << told;
}

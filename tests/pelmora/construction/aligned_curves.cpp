// Corners and tangent lines between curves as a drawing has them, on whole numbers: tangent, concentric, of equal
// radius, ending on each other. They are the same when the drawing is turned, whichever curve comes first.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekKnotVector.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "pelmora/construction/VekCornerPCrvPCrv.h"
#include "pelmora/construction/VekTangentLinePCrvPCrv.h"
#include "pelmora/factories/ConstructionFactories.h"

namespace {

// Compares the answers of two operators, corners of a given radius and common tangent lines, over
// each pair of curves in a drawing full of special positions. Drawing makes the curves already
// turned about the origin, Answer condenses what an operator found into numbers that such a turn
// leaves alone, and ExpectAlike asks for both drawings and both orders. The answer for the
// unturned drawing in the first order is the reference.
struct Drawing : TestModel {
  explicit Drawing(double angle) : turn(angle) {
    Line("floor", -30, 0, 30, 0), Line("wall", 10, -20, 10, 20), Line("end of the wall", 10, 0, 10, -10);
    // The slope lies on 3x + 4y = 50, at distance 10 from the origin, so it touches the ring at
    // the whole numbers (6, 8).
    Line("ceiling", -20, 10, 20, 10), Line("slope", 14, 2, -2, 14);
    // The ring beside it starts at 180 degrees, so both rings have their seam at (10, 0), exactly
    // where they touch.
    Round("ring", 0, 0, 10, 10, 0, 360), Round("ring beside it", 20, 0, 10, 10, 180, 540);
    Round("ring inside", 5, 0, 5, 5, 0, 360), Round("quarter", 0, 0, 10, 10, 0, 90);
    Round("next quarter", 0, 20, 10, 10, 270, 360), Round("oval", 0, 0, 20, 10, 0, 360);
    // The curvature radius of the oval at (20, 0) is 10 * 10 / 20 = 5, so this circle about (15,
    // 0) follows it there more closely than a mere tangent.
    Round("its circle of curvature", 15, 0, 5, 5, 0, 360);
    // The bowl is y = x * x / 10 and touches the floor at the origin. The straight bow lies on the
    // floor, but its poles are spaced unevenly.
    Bow("bowl", 2, {-10, 10, 0, -10, 10, 10}), Bow("straight bow", 3, {0, 0, 3, 0, 7, 0, 10, 0});
  }
  VekSurParam At(double x, double y) const {
    return plane->CreateParam(x * std::cos(turn) - y * std::sin(turn), x * std::sin(turn) + y * std::cos(turn));
  }
  void Line(const char* name, double x0, double y0, double x1, double y1) {
    curves.push_back({name, factory->CreatePLine(At(x0, y0), At(x1, y1), plane)});
  }
  void Round(const char* name, double x, double y, double a, double b, double from, double to) {
    const double start = from * VekDegreeToRadian, end = to * VekDegreeToRadian;
    if (a == b)
      curves.push_back({name, factory->CreatePCircle(a, At(x, y), start + turn, end + turn, plane)});
    else
      curves.push_back({name, factory->CreatePEllipse(a, b, turn, At(x, y), start, end, plane)});
  }
  void Bow(const char* name, int degree, std::vector<double> poles) {
    // The poles are a copy, so each pair is overwritten with its turned parameters.
    for (size_t i = 0; i < poles.size(); i += 2) At(poles[i], poles[i + 1]).GetParams(poles[i], poles[i + 1]);
    curves.push_back({name, factory->CreatePNurbs(MakeKnots(degree, {0, 1}), 0, poles.data(), nullptr, plane)});
  }

  struct Named {
    std::string name;
    VekPCurve* is;
  };
  // Declared before the plane and the curves, so all three are ready when the constructor body
  // draws.
  const double turn;
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  std::vector<Named> curves;
};

// How many there are, how far their contacts lie from the centre of the turn, and whether there are whole families.
struct Answer {
  int count = 0, families = 0;
  double distances = 0;
  void Add(const VekPointOnCurve* a, const VekPointOnCurve* b) {
    VekMathPoint at[2];
    a->GetCoord(at[0]), b->GetCoord(at[1]);
    // Distances from the origin survive the turn, and their sum does not depend on the order of
    // the curves or of the results.
    distances += at[0].DistanceTo(VekMathPoint()) + at[1].DistanceTo(VekMathPoint());
    ++count;
  }
  bool IsLike(const Answer& other) const {
    return count == other.count && families == other.families && std::fabs(distances - other.distances) < 0.01;
  }
};

// For all pairs, in both drawings and both orders; `ask` gets the sides on which the curves are touched.
template <class Ask>
void ExpectAlike(const Ask& ask) {
  const Drawing drawn(0), turned(0.7373);
  for (size_t i = 0; i < drawn.curves.size(); ++i)
    for (size_t j = i + 1; j < drawn.curves.size(); ++j)
      for (const int sides : {0, 1, 2, 3}) {
        // Bit 0 gives the side of the first curve, bit 1 that of the second: 2 means -1 and 1.
        // When the order is reversed, the sides move with their curves.
        const int a = sides & 1 ? 1 : -1, b = sides & 2 ? 1 : -1;
        const Answer first = ask(drawn, drawn.curves[i].is, a, drawn.curves[j].is, b);
        for (const Drawing* drawing : {&drawn, &turned}) {
          VekPCurve *const one = drawing->curves[i].is, *const other = drawing->curves[j].is;
          for (const Answer& answer : {ask(*drawing, one, a, other, b), ask(*drawing, other, b, one, a)})
            EXPECT_TRUE(answer.IsLike(first))
                << drawn.curves[i].name << " " << a << ", " << drawn.curves[j].name << " " << b << ": " << first.count
                << " or " << answer.count << ", " << first.distances << " or " << answer.distances;
        }
      }
}

}  // namespace

TEST(AlignedCurves, HaveTheSameCornersWhereverTheyLie) {
  for (const double radius : {2., 4.})
    ExpectAlike([radius](const Drawing& m, VekPCurve* first, int side1, VekPCurve* second, int side2) {
      const std::unique_ptr<VekCornerPCrvPCrv> op(
          VekCreateCornerPCrvPCrv(m.factory, m.newest, first, side1, second, side2, radius, VekSkillRunNow));
      Answer answer;
      // Curves that run on each other have whole families of corners; a flag stands for these, as
      // they can not be counted.
      answer.families = op->HasConfusion();
      while (op->NextCorner()) answer.Add(op->GetPointOnPCurve(first), op->GetPointOnPCurve(second));
      return answer;
    });
}

TEST(AlignedCurves, HaveTheSameTangentLinesWhereverTheyLie) {
  ExpectAlike([](const Drawing& m, VekPCurve* first, int side1, VekPCurve* second, int side2) {
    Answer answer;
    // Only the first of the four combinations of sides asks the operator. The others return an
    // empty answer on both sides of the comparison.
    if (side1 > 0 || side2 > 0) return answer;  // once: lines have no sides
    const std::unique_ptr<VekTangentLinePCrvPCrv> op(
        VekCreateTangentLinePCrvPCrv(m.factory, m.newest, first, second, VekSkillRunNow, 1));
    answer.families = op->IsSingular();
    short singular, confused;
    while (op->NextTangentLine())
      answer.Add(op->GetPointOnPCurve(first, singular, confused), op->GetPointOnPCurve(second, singular, confused));
    return answer;
  });
}

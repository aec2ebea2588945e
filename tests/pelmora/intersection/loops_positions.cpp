// Places inside and outside of loops of curves on surfaces.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <vector>

#include "Bodies.h"
#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "pelmora/intersection/VekOrientationLoop.h"
#include "pelmora/intersection/VekPositionPtLoop.h"

namespace {

// Asks where places lie relative to closed loops of curves on a surface, and which way round such
// loops go. A Loop keeps three arrays in step, so that piece i runs on curves[i] from starts[i] to
// ends[i], and these arrays are what the operators take. Model draws the pieces on a plane, and
// GetPosition makes and runs one operator for one place. The answer is 1 inside, -1 outside and 0
// on the loop. Operators must be run before they are asked, and again after their place has
// changed.
struct Loop {
  std::vector<const VekPCurve*> curves;
  std::vector<VekCrvParam> starts, ends;
  // A reversed piece uses the same curve, but starts at its end limit and ends at its start limit.
  void Add(const VekPCurve* curve, bool isReversed = false) {
    curves.push_back(curve);
    starts.push_back(isReversed ? curve->GetEndLimit() : curve->GetStartLimit());
    ends.push_back(isReversed ? curve->GetStartLimit() : curve->GetEndLimit());
  }
  int Size() const { return static_cast<int>(curves.size()); }
  // Turns round both the order of the pieces and each piece itself: a, b becomes b from its end to
  // its start, then a likewise.
  Loop Reverse() const {
    Loop other;
    for (size_t i = curves.size(); i-- > 0;)
      other.curves.push_back(curves[i]), other.starts.push_back(ends[i]), other.ends.push_back(starts[i]);
    return other;
  }
  // The loop must have at least one piece, and the three arrays have to turn together.
  Loop Rotate() const {  // begins with the second piece
    Loop other = *this;
    std::rotate(other.curves.begin(), other.curves.begin() + 1, other.curves.end());
    std::rotate(other.starts.begin(), other.starts.begin() + 1, other.starts.end());
    std::rotate(other.ends.begin(), other.ends.begin() + 1, other.ends.end());
    return other;
  }
};

struct Model : TestModel {
  VekSurface* const plane = factory->CreatePlane(VekMathPlane());
  // The line is straight in the parameters of the surface, so on a tube it may wind round it.
  // Without a surface it lies on the plane.
  const VekPCurve* Line(double u0, double v0, double u1, double v1, VekSurface* on = nullptr) {
    if (!on) on = plane;
    return factory->CreatePLine(on->CreateParam(u0, v0), on->CreateParam(u1, v1), on);
  }
  const VekPCurve* Arc(double radius, double from, double to) {
    return factory->CreatePCircle(radius, plane->CreateParam(0, 0), from, to, plane);
  }
  // The last corner is joined to the first, so that corner must not be repeated at the end.
  Loop Polygon(const std::vector<std::array<double, 2>>& corners) {
    Loop loop;
    for (size_t i = 0; i < corners.size(); ++i) {
      const auto &a = corners[i], &b = corners[(i + 1) % corners.size()];
      loop.Add(Line(a[0], a[1], b[0], b[1]));
    }
    return loop;
  }
  // Between the radii 5 and 10 and the angles 0.3 and 2.5.
  Loop Sector() {
    // Gives the plane coordinates of a radius and an angle, so that the straight sides meet the
    // ends of the arcs.
    const auto at = [](double r, double a) { return std::array{r * std::cos(a), r * std::sin(a)}; };
    const auto inner = at(5, 2.5), outer = at(10, 2.5), back = at(5, 0.3), end = at(10, 0.3);
    Loop loop;
    loop.Add(Arc(10, 0.3, 2.5));
    loop.Add(Line(outer[0], outer[1], inner[0], inner[1]));
    // The inner arc is passed from 2.5 back to 0.3, which keeps the area on the left all the way
    // round.
    loop.Add(Arc(5, 0.3, 2.5), true);
    loop.Add(Line(back[0], back[1], end[0], end[1]));
    return loop;
  }
};

// With the tolerance 0 that is the default here, a place close to the loop is still told to be
// inside or outside.
int GetPosition(Model& m, const Loop& loop, double u, double v, double tolerance = 0) {
  VekPositionPtLoop op(m.factory, m.newest, m.plane->CreateParam(u, v), loop.Size(), loop.curves.data(),
                       loop.starts.data(), loop.ends.data(), tolerance);
  op.Run();
  return op.GetPosition();
}

}  // namespace

TEST(LoopPosition, AgreesWithAClosedForm) {
  Model m;
  std::mt19937 random(5);
  std::uniform_real_distribution<double> number(-11, 11);
  const Loop sector = m.Sector();
  // In the plane neither the sense of the loop nor its first piece may change the answer.
  for (const Loop& loop : {sector, sector.Reverse(), sector.Rotate()}) {
    VekPositionPtLoop op(m.factory, m.newest, m.plane->CreateParam(0, 0), loop.Size(), loop.curves.data(),
                         loop.starts.data(), loop.ends.data(), 0.);
    int wrong = 0;
    for (int i = 0; i < 20000; ++i) {
      const double u = number(random), v = number(random), r = std::hypot(u, v), a = std::atan2(v, u);
      // One operator serves all the places: only the place is replaced, while the loop stays.
      op.SetSurParam(m.plane->CreateParam(u, v));
      op.Run();
      // An answer of 0 counts as not inside, like the strict comparisons of the closed form.
      wrong += (op.GetPosition() == 1) != (r > 5 && r < 10 && a > 0.3 && a < 2.5);
    }
    EXPECT_EQ(wrong, 0);
  }
}

// A run that is interrupted while it takes in the loop does not leave a part of it to the next one.
TEST(LoopPosition, AnswersAfterAnInterruption) {
  Model m;
  const Loop sector = m.Sector();
  static int asked, stopsAt;
  // Each pass stops one question later than the pass before. It goes on as long as the last pass
  // asked often enough for the next stop to be reached, so the loop ends once every question has
  // had its turn.
  for (stopsAt = 1, asked = 1; asked >= stopsAt; ++stopsAt) {
    VekPositionPtLoop op(m.factory, m.newest, m.plane->CreateParam(0, 7), sector.Size(), sector.curves.data(),
                         sector.starts.data(), sector.ends.data(), 0.);
    // True for exactly one question. Asked is not reset between the two runs, so a second run
    // after a stop is not stopped again.
    op.EnableInterrupt([](int, int) -> unsigned char { return ++asked == stopsAt; });
    asked = 0;
    for (int run = 0; run < 2; ++run) try {
        op.Run();
      } catch (const VekError::ThrowSmartPtr&) {
      }
    // The place (0, 7) has radius 7 and angle 1.57, which is inside the sector.
    EXPECT_EQ(op.GetPosition(), 1) << stopsAt;
  }
  // At least two different questions were reached, else the loop would have ended after its first
  // pass.
  EXPECT_GT(stopsAt, 2);
}

// Arcs that an extension has added have numbers below 1: they are part of the loop like the others.
TEST(LoopPosition, CurvesMayHaveBeenExtended) {
  Model m;
  const double poles[] = {0, 0, 2, -3, 4, -3, 6, 0};
  VekKnotVector knots = MakeKnots(2, {0, 1, 2});
  for (const int added : {0, 1, 2}) {
    knots.SetIndexOffset(added);
    Loop loop;
    loop.Add(m.factory->CreatePNurbs(knots, 0, poles, nullptr, m.plane));
    loop.Add(m.Line(6, 0, 0, 0));
    // The curve passes v = -1.39 at both places, on its first arc at u = 1 and on its second at u
    // = 5. So -1.2 lies between it and the closing line, and -1.6 beyond it.
    for (const double u : {1.0, 5.0}) {
      EXPECT_EQ(GetPosition(m, loop, u, -1.2), 1) << added;
      EXPECT_NE(GetPosition(m, loop, u, -1.6), 1) << added;
    }
  }
}

// The line across the loop passes through corners, and along sides.
TEST(LoopPosition, CornersCountOnce) {
  Model m;
  const Loop square = m.Polygon({{0, 0}, {4, 0}, {4, 4}, {0, 4}}),
             diamond = m.Polygon({{2, 0}, {4, 2}, {2, 4}, {0, 2}});
  // The level line through (-1, 2) meets the diamond in the corners (0, 2) and (4, 2), where two
  // sides end each time. Counted once each they make two crossings, which is outside. Through (-1,
  // 0) it only touches the corner (2, 0), and that must not count as a single crossing.
  const struct {
    const Loop& loop;
    double u, v;
    int position;
  } cases[] = {{square, 1, 1, 1},    {square, -1, 0, -1},  {square, -1, 4, -1},  {diamond, 1, 2, 1},
               {diamond, -1, 2, -1}, {diamond, -1, 0, -1}, {diamond, -1, 4, -1}, {diamond, 5, 2, -1}};
  for (const auto& c : cases) EXPECT_EQ(GetPosition(m, c.loop, c.u, c.v), c.position) << c.u << ", " << c.v;
}

// Of two loops that share a curve, one and only one holds a place beside it.
TEST(LoopPosition, NeighboursShareNoPlace) {
  Model m;
  const VekPCurve* const shared = m.Arc(10, -1, 1);
  const double u = 10 * std::cos(1), v = 10 * std::sin(1);
  Loop left, right;
  // Both loops go counterclockwise, so they pass the shared arc in opposite directions.
  left.Add(shared), left.Add(m.Line(u, v, 0, v)), left.Add(m.Line(0, v, 0, -v)), left.Add(m.Line(0, -v, u, -v));
  right.Add(shared, true), right.Add(m.Line(u, -v, 20, -v)), right.Add(m.Line(20, -v, 20, v)),
      right.Add(m.Line(20, v, u, v));
  for (int i = 0; i < 2000; ++i) {
    // Stays within 0.99 of the middle, clear of the ends of the arc at -1 and 1, where other sides
    // join.
    const double a = -0.99 + 1.98 * i / 2000;
    const VekMathPoint p(10 * std::cos(a), 10 * std::sin(a), 0);
    // An answer of 1 from one loop and -1 from the other gives 0. If both claimed the place the
    // sum would be 2, and if neither did, -2.
    EXPECT_EQ(GetPosition(m, left, p[0], p[1]) + GetPosition(m, right, p[0], p[1]), 0) << a;
  }
}

TEST(LoopPosition, TellsWhereOnTheLoop) {
  Model m;
  Loop loop = m.Polygon({{0, 0}, {4, 0}, {4, 4}, {0, 4}});
  // The right side now ends at (4, 3), which leaves a gap of 1 below the corner (4, 4). The limits
  // belong to the curve and have to be replaced with it.
  loop.curves[1] = m.Line(4, 0, 4, 3), loop.starts[1] = loop.curves[1]->GetStartLimit(),
  loop.ends[1] = loop.curves[1]->GetEndLimit();
  // Half a thousandth from a side is on the loop, two thousandths is not. The place (4, 3.5) lies
  // in the gap and is reported on piece 1, the one before it. The corner (0, 0) has a place on
  // each of its two pieces.
  const struct {
    double u, v;
    int position, piece, places;
    bool isInGap;
  } cases[] = {{2, 0.5e-3, 0, 0, 1, false}, {2, 2e-3, 1, 0, 0, false}, {0, 0, 0, 0, 2, false}, {4, 3.5, 0, 1, 1, true}};
  for (const auto& c : cases) {
    VekPositionPtLoop op(m.factory, m.newest, m.plane->CreateParam(c.u, c.v), 4, loop.curves.data(), loop.starts.data(),
                         loop.ends.data());
    op.Run();
    EXPECT_EQ(op.GetPosition(), c.position) << c.u << ", " << c.v;
    int pieces[2], piece = -1;
    VekCrvParam params[2], param;
    EXPECT_EQ(op.GetPositionOnFrontiers(pieces, params), c.places);
    EXPECT_EQ(op.IsInGap() != 0, c.isInGap);
    EXPECT_EQ(op.IsInVertex() != 0, c.places == 2);
    // At a corner either piece would be a right answer, so the number is compared only where there
    // is one place.
    if (op.GetPositionOnFrontier(piece, param) && c.places == 1) {
      EXPECT_EQ(piece, c.piece);
    }
  }
}

// Real corners do not close to the last bit. Pieces that come near each other elsewhere have no corner there.
TEST(LoopPosition, TellsCornersFromNarrowPlaces) {
  Model m;
  Loop square = m.Polygon({{0, 0}, {4, 0}, {4, 4}, {0, 4}}), circle;
  square.curves[1] = m.Line(4, 1e-4, 4, 4), square.starts[1] = square.curves[1]->GetStartLimit(),
  square.ends[1] = square.curves[1]->GetEndLimit();
  circle.Add(m.Arc(5, 0, Vek2PI));
  const Loop sliver = m.Polygon({{0, 0}, {4, 0}, {4, 5e-4}, {0, 5e-4}});
  // The right side of the square starts 1e-4 too high, yet that is a corner and no gap. The circle
  // has its own start and end at (5, 0), hence two places on one piece. In the sliver (2, 2e-4) is
  // within 1e-3 of both long sides, but these do not follow each other, so only one place is told.
  const struct {
    const Loop& loop;
    double u, v;
    int places;
  } cases[] = {{square, 4, 0.5e-4, 2}, {circle, 5, 0, 2}, {circle, 0, 5, 1}, {sliver, 2, 2e-4, 1}};
  for (const auto& c : cases) {
    VekPositionPtLoop op(m.factory, m.newest, m.plane->CreateParam(c.u, c.v), c.loop.Size(), c.loop.curves.data(),
                         c.loop.starts.data(), c.loop.ends.data());
    op.Run();
    int pieces[2];
    VekCrvParam params[2];
    EXPECT_EQ(op.GetPositionOnFrontiers(pieces, params), c.places) << c.u << ", " << c.v;
    EXPECT_FALSE(op.IsInGap());
    for (int i = 0; i < c.places; ++i) {
      const VekMathPoint there = c.loop.curves[static_cast<size_t>(pieces[i])]->EvalPoint(params[i]);
      EXPECT_LT(std::hypot(there[0] - c.u, there[1] - c.v), 1e-3);
    }
    if (c.places == 2) {
      // Two places may be on the same piece, as on the circle, but then their parameters must
      // differ.
      EXPECT_FALSE(pieces[0] == pieces[1] && params[0] == params[1]);
    }
  }
}

// Round a tube the loop does not close in the plane; and a loop may have been drawn a turn away.
TEST(LoopPosition, KnowsClosedSurfaces) {
  Model m;
  VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
  // The first parameter of the tube is a length along its circumference: 2 pi * 10 = 62.8 for a
  // turn.
  const double turn = 20 * VekPI;
  Loop ring, patch;
  ring.Add(m.Line(0, 3, turn, 3, tube));
  // The patch covers 57.8 to 67.8, across the seam. The place at 2 is the same as 64.8 and lies
  // inside; the one at 7 is the same as 69.8 and lies outside.
  patch.Add(m.Line(turn - 5, 0, turn + 5, 0, tube)), patch.Add(m.Line(turn + 5, 0, turn + 5, 4, tube));
  patch.Add(m.Line(turn + 5, 4, turn - 5, 4, tube)), patch.Add(m.Line(turn - 5, 4, turn - 5, 0, tube));
  const auto ask = [&](const Loop& loop, double u, double v) {
    VekPositionPtLoop op(m.factory, m.newest, tube->CreateParam(u, v), loop.Size(), loop.curves.data(),
                         loop.starts.data(), loop.ends.data());
    op.Run();
    return op.GetPosition();
  };
  // The ring has no inside of its own, so its sense decides: the side on its left counts as
  // inside, and reversing it swaps the two.
  EXPECT_EQ(ask(ring, 7, 5), 1);
  EXPECT_EQ(ask(ring, 7, 1), -1);
  EXPECT_EQ(ask(ring.Reverse(), 7, 1), 1);
  EXPECT_EQ(ask(patch, 2, 2), 1);
  EXPECT_EQ(ask(patch, 7, 2), -1);
}

TEST(LoopPosition, LoopsMayCrossSeamsAndGoRoundPoles) {
  Bodies model;
  std::mt19937 random(4);
  std::uniform_real_distribution<double> spread(-1, 1);
  std::vector<std::pair<VekMathVector, std::vector<Face>>> caps = model.MakeCaps();
  // The caps of a ball whose edges gape are put to the same test as the others.
  for (auto& cap : model.MakeCaps(model.MakeGapingBall(0.004))) caps.push_back(std::move(cap));
  for (const auto& [middle, cap] : caps) {
    Loop loop;
    // An edge whose side is false is passed against the direction of its curve.
    for (const Edge& edge : cap[0].loops[0]) loop.Add(edge.curve, !edge.side);
    for (int i = 0; i < 40; ++i) {
      VekMathVector out(spread(random), spread(random), spread(random));
      // Scaled to length 1, so that the place lies on the ball and the product with middle below
      // is a cosine.
      out = out * (1 / out.Norm());
      VekSurParam place;
      cap[0].surface->InvertPoint(VekMathPoint() + model.kCapRadius * out, place);
      VekPositionPtLoop op(model.factory, model.newest, place, loop.Size(), loop.curves.data(), loop.starts.data(),
                           loop.ends.data());
      op.Run();
      // The cap is what rises above the plane at kCapRadius - kCapHeight along middle, which gives
      // an answer without any use of the loop.
      const bool isInside = model.kCapRadius * (out * middle) > model.kCapRadius - model.kCapHeight;
      EXPECT_EQ(op.GetPosition(), isInside ? 1 : -1) << middle.GetZ() << " " << i;
    }
  }
}

TEST(LoopOrientation, FollowsTheArea) {
  Model m;
  const Loop sector = m.Sector();
  // Half the angle 2.5 - 0.3 = 2.2 times the difference of the squared radii, 82.5. The reversed
  // loop must give -82.5.
  const double area = 0.5 * 2.2 * (100 - 25);
  for (const int sense : {1, -1}) {
    const Loop loop = sense > 0 ? sector : sector.Reverse();
    VekOrientationLoop op(m.factory, m.newest, loop.Size(), loop.curves.data(), loop.starts.data(), loop.ends.data());
    EXPECT_EQ(op.Run(), 0);
    EXPECT_EQ(op.GetOrientation(), sense);
    EXPECT_NEAR(op.GetArea(), sense * area, 1e-11 * area);
  }
}

TEST(LoopReplay, IsRecordedAndCompared) {
  const auto run = [](bool isPosition, bool first) {
    Model m;
    const Loop loop = first ? m.Sector() : m.Sector().Reverse();
    if (isPosition) {
      // The variants differ in the sense of the loop and in the place: radius 7 is inside the
      // sector, radius 2 is short of its inner arc.
      VekPositionPtLoop op(m.factory, m.newest, m.plane->CreateParam(0, first ? 7 : 2), loop.Size(), loop.curves.data(),
                           loop.starts.data(), loop.ends.data());
      op.Run();
      EXPECT_EQ(op.GetPosition(), first ? 1 : -1);
    } else {
      VekOrientationLoop op(m.factory, m.newest, loop.Size(), loop.curves.data(), loop.starts.data(), loop.ends.data());
      op.Run();
    }
  };
  CheckReplay("VekPositionPtLoop", [&](bool first) { run(true, first); });
  CheckReplay("VekOrientationLoop", [&](bool first) { run(false, first); });
}

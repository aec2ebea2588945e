/*
 * Makes a pair of folded sheets out of a number, together with the walls that they share, and
 * makes surfaces out of sheets. The constructor of FoldedPair takes kind, position and precision
 * from the number, lets a function of kKinds draw both sheets along the axes, varies them, and
 * finds the shared walls there, before corners are placed and rounded. All choices come from one
 * Drawing seeded with the number, so a pick added, dropped or moved changes what follows it.
 * MakeSurface works on one sheet alone and follows its form and its bends.
 */
#include "FoldedSheets.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "MakeKnots.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekSurLimits.h"
#include "VekTabulatedCylinder.h"

namespace {

// The sequence of mt19937 is fixed by the standard, whereas the results of the standard
// distributions are not; hence the plain remainder below.
class Drawing {
 public:
  explicit Drawing(int number) : random_(static_cast<unsigned>(number)) {}

  // Both limits can occur: for 3 to 10 there are 8 values, and a random 13 gives 3 + 13 % 8 = 8.
  // `high` must not be less than `low`: one less would make the divisor 0.
  int Integer(int low, int high) { return low + static_cast<int>(random_() % static_cast<unsigned>(high - low + 1)); }
  // Uses up one pick whatever comes out, so later picks do not depend on the result.
  bool OneOf(int count) { return Integer(1, count) == 1; }

 private:
  std::mt19937 random_;
};

using Profile = std::vector<std::pair<double, double>>;  // across and up

}  // namespace

// Draws a profile out between two heights. Slopes shift each corner by its place: so an end can be cut aslant.
static FoldedSheet DrawOut(const Profile& profile, const VekMathVector& across, const VekMathVector& up,
                           const VekMathVector& along, double from, double to, double slopeFrom = 0,
                           double slopeTo = 0) {
  // Corners are stored row by row, the whole profile at `from` and then at `to`. With slopeTo =
  // -1, the corner at x = 50 ends 50 before `to` and the one at x = -50 ends 50 behind it, a cut
  // at 45 degrees.
  FoldedSheet sheet;
  sheet.columns = static_cast<int>(profile.size()), sheet.rows = 2;
  for (const bool isEnd : {false, true})
    for (const auto& [x, y] : profile)
      sheet.corners.push_back(VekMathPoint() + across * x + up * y +
                              along * (isEnd ? to + slopeTo * x : from + slopeFrom * x));
  return sheet;
}

// Closed, with 3 to 10 walls, and a floor; from 4 walls on with a roof at the given height. It bulges between them.
static Profile DrawClosed(Drawing& drawing, int walls, double width, double height) {
  // Runs along the floor from left to right, up the right side and down the left one. The first
  // corner is not repeated at the end; CloseAt does that. A negative height draws the same below
  // the floor.
  Profile profile = {{-width / 2, 0}, {width / 2, 0}};
  if (walls == 3) {
    profile.emplace_back(10 * drawing.Integer(-3, 3), height);
  } else {
    // Floor and roof take four corners, the sides share the rest: with 7 walls and 1 corner on the
    // right, 2 are left for the left side.
    const int right = drawing.Integer(0, walls - 4), left = walls - 4 - right;
    const auto addSide = [&](int corners, int side) {
      for (int k = 1; k <= corners; ++k) {
        // Steps count from the floor up, but the left side is walked downwards: with 2 corners
        // there, k = 1 is step 2.
        const int step = side > 0 ? k : corners + 1 - k;
        // Three corners on a side add 10, 20 and 10 to a random 5, 10 or 15. So each of them lies
        // at least 15 outside the ends of floor and roof. Heights are rounded to whole numbers: 33
        // and 67 for two corners at height 100.
        const double bulge = 5 * drawing.Integer(1, 3) + 10 * std::min(step, corners + 1 - step);
        profile.emplace_back(side * (width / 2 + bulge), std::round(height * step / (corners + 1)));
      }
    };
    addSide(right, 1);
    profile.emplace_back(width / 2, height), profile.emplace_back(-width / 2, height);
    addSide(left, -1);
  }
  return profile;
}

// Makes corner `start` both the first and the last one: a, b, c, d with start 1 becomes b, c, d,
// a, b. A sheet around n walls thus has n + 1 columns. The profile must not be empty, nor `start`
// negative.
static Profile CloseAt(Profile profile, int start) {
  std::rotate(profile.begin(), profile.begin() + start % static_cast<int>(profile.size()), profile.end());
  profile.push_back(profile.front());
  return profile;
}

static const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// The same profile twice along the same axis, so all walls are shared where the lengths overlap.
// The second sheet starts at 900 at the latest and is at least 100 long, so they have 100 or more
// in common. In one of three cases its seam is at another corner.
static void DrawDuctsThatGoOn(Drawing& drawing, FoldedSheet* sheets) {
  const int walls = drawing.Integer(3, 10);
  const Profile profile = DrawClosed(drawing, walls, 10 * drawing.Integer(4, 40), 10 * drawing.Integer(4, 40));
  const int start = drawing.OneOf(3) ? drawing.Integer(1, walls - 1) : 0;
  const double from = 100 * drawing.Integer(0, 9);
  sheets[0] = DrawOut(CloseAt(profile, 0), kY, kZ, kX, 0, 1000);
  sheets[1] = DrawOut(CloseAt(profile, start), kY, kZ, kX, from, from + 100 * drawing.Integer(1, 10));
}

// Equal heights put both floors into one plane, and likewise the roofs of ducts with four or more
// walls. A duct with three walls has only an edge on top.
static void DrawDuctsThatCross(Drawing& drawing, FoldedSheet* sheets, double angle) {
  const double height = 10 * drawing.Integer(4, 40);
  // In this order the product gives y for a duct along x, so both ducts have axes of the same
  // handedness.
  const VekMathVector along = std::cos(angle) * kX + std::sin(angle) * kY, across = kZ ^ along;
  const VekMathVector directions[2][2] = {{kX, kY}, {along, across}};
  for (int k = 0; k < 2; ++k) {
    const int walls = drawing.OneOf(2) ? 4 : drawing.Integer(3, 10);
    const Profile profile = DrawClosed(drawing, walls, 10 * drawing.Integer(4, 40), height);
    const int start = drawing.OneOf(3) ? drawing.Integer(1, walls - 1) : 0;
    // Starts between -1000 and 0 and ends between 500 and 1500, so each duct reaches the origin,
    // where their axes cross.
    const double from = -100 * drawing.Integer(0, 10);
    sheets[k] = DrawOut(CloseAt(profile, start), directions[k][1], kZ, directions[k][0], from, from + 1500);
  }
}

static void DrawDuctsThatCrossSquare(Drawing& drawing, FoldedSheet* sheets) {
  DrawDuctsThatCross(drawing, sheets, VekPIBY2);
}

// Either a multiple of 15 degrees from 30 to 150, which may be 90 too, or any whole number of
// degrees from 20 to 160. The ducts never come close to parallel.
static void DrawDuctsThatCrossAslant(Drawing& drawing, FoldedSheet* sheets) {
  DrawDuctsThatCross(drawing, sheets,
                     (drawing.OneOf(2) ? 15 * drawing.Integer(2, 10) : drawing.Integer(20, 160)) * VekPI / 180);
}

// From left to right, with steps, slopes and level stretches at two heights.
static Profile DrawOpen(Drawing& drawing, int walls, double height) {
  // Level walls and changes of height alternate, and each change goes to the other of the two
  // heights. For height 50 a profile may run (0, 0), (40, 0), (40, 50), (100, 50), (130, 0). As x
  // never decreases, it cannot cross itself. It has one corner more than walls.
  Profile profile = {{0, 0}};
  bool isLevel = drawing.OneOf(2);
  for (int k = 0; k < walls; ++k, isLevel = !isLevel) {
    const auto [x, y] = profile.back();
    if (isLevel)
      profile.emplace_back(x + 10 * drawing.Integer(2, 20), y);
    else
      profile.emplace_back(x + (drawing.OneOf(2) ? 0 : 10 * drawing.Integer(1, 8)), y > 0 ? 0 : height);
  }
  return profile;
}

static void DrawProfilesThatGoOn(Drawing& drawing, FoldedSheet* sheets) {
  const int walls = drawing.Integer(2, 10);
  const Profile profile = DrawOpen(drawing, walls, 10 * drawing.Integer(2, 20));
  // At most walls - 1, so that the part keeps at least one wall, that is two corners.
  const int first = drawing.OneOf(3) ? drawing.Integer(0, walls - 1) : 0;
  Profile part(profile.begin() + first, profile.end());
  // The walls stay where they are, but their columns run the other way, which turns the normal of
  // the surface over.
  if (drawing.OneOf(4)) std::reverse(part.begin(), part.end());
  const double from = 100 * drawing.Integer(0, 9);
  sheets[0] = DrawOut(profile, kY, kZ, kX, 0, 1000);
  sheets[1] = DrawOut(part, kY, kZ, kX, from, from + 100 * drawing.Integer(1, 10));
}

static void DrawProfilesThatCross(Drawing& drawing, FoldedSheet* sheets) {
  // Both profiles change between 0 and this height, so their level walls lie in the same two
  // planes. The angle is at least 30 degrees, as parallel profiles are drawn elsewhere.
  const double height = 10 * drawing.Integer(2, 20),
               angle = (drawing.OneOf(2) ? 90 : 15 * drawing.Integer(2, 10)) * VekPI / 180;
  const VekMathVector along = std::cos(angle) * kX + std::sin(angle) * kY;
  const Profile profiles[] = {DrawOpen(drawing, drawing.Integer(2, 10), height),
                              DrawOpen(drawing, drawing.Integer(2, 10), height)};
  sheets[0] = DrawOut(profiles[0], kY, kZ, kX, -100 * drawing.Integer(0, 10), 1000);
  sheets[1] = DrawOut(profiles[1], kZ ^ along, kZ, along, -100 * drawing.Integer(0, 10), 1000);
}

// Back to back or one behind the other, with the backs in one plane; along each other or across.
static void DrawChannels(Drawing& drawing, FoldedSheet* sheets) {
  // Taken over by each channel in one of two cases, so that backs are often equally wide.
  const double width = 10 * drawing.Integer(4, 30);
  for (int k = 0; k < 2; ++k) {
    const double angle = k == 0 ? 0
                                : (drawing.OneOf(2) ? 90 * drawing.Integer(0, 1) : 15 * drawing.Integer(1, 11)) *
                                      VekPI / 180,
                 own = drawing.OneOf(2) ? width : 10 * drawing.Integer(4, 30),
                 flange = (drawing.OneOf(2) ? -10 : 10) * drawing.Integer(2, 10), lip = 5 * drawing.Integer(1, 3);
    // The back lies at height 0, whatever the sign of the flange. Flanges of different signs set
    // the channels back to back, those of the same sign put one behind the other.
    Profile profile = {{0, flange}, {0, 0}, {own, 0}, {own, flange}};
    // Lips are 15 wide at most and backs at least 40, so two lips never meet.
    if (drawing.OneOf(3)) profile.emplace(profile.begin(), lip, flange), profile.emplace_back(own - lip, flange);
    const VekMathVector along = std::cos(angle) * kX + std::sin(angle) * kY;
    const double from = -100 * drawing.Integer(0, 5);
    sheets[k] = DrawOut(profile, kZ ^ along, kZ, along, from, from + 1000);
  }
}

// A duct stands in the corner of an angle or of a trough.
static void DrawDuctInCorner(Drawing& drawing, FoldedSheet* sheets) {
  const double width = 10 * drawing.Integer(6, 30), height = 10 * drawing.Integer(4, 30);
  Profile corner = {{0, height}, {0, 0}, {width, 0}};
  if (drawing.OneOf(2)) corner.emplace_back(width, 10 * drawing.Integer(4, 30));
  sheets[0] = DrawOut(corner, kY, kZ, kX, -500, 500);
  // A duct as deep as the trough is wide touches both of its walls; a deeper one runs through the
  // far wall. A start at -700 with a length of 100 ends before the angle begins at -500, so a pair
  // may also share nothing.
  const double depth = drawing.OneOf(3) ? width : 10 * drawing.Integer(2, 40), rise = 10 * drawing.Integer(2, 40),
               from = 100 * drawing.Integer(-7, 4);
  const Profile box = {{0, 0}, {depth, 0}, {depth, rise}, {0, rise}};
  const int start = drawing.Integer(0, 3);
  // The box has one corner at the origin, but its axes differ. Lying along x it shares wall and
  // floor, upright only the wall at y = 0, and away from the wall only the floor.
  switch (drawing.Integer(0, 2)) {
    case 0:
      sheets[1] = DrawOut(CloseAt(box, start), kY, kZ, kX, from, from + 100 * drawing.Integer(1, 10));
      break;
    case 1:
      sheets[1] = DrawOut(CloseAt(box, start), kX, kY, kZ, 0, 500);
      break;  // upright
    default:
      sheets[1] = DrawOut(CloseAt(box, start), kX, kZ, kY, 0, 500);  // away from the wall
  }
}

// Ducts that lie or stand side by side, each with a wall in the plane between them.
static void DrawDuctsSideBySide(Drawing& drawing, FoldedSheet* sheets) {
  const bool isCrossing = drawing.OneOf(2);
  const double angle = isCrossing ? 15 * drawing.Integer(1, 11) * VekPI / 180 : 0;
  const VekMathVector along = std::cos(angle) * kX + std::sin(angle) * kY;
  const int walls[] = {drawing.Integer(3, 10), drawing.Integer(3, 10)};
  // The negative height lets the lower duct hang down from its first wall, so the first walls of
  // both ducts lie at height 0, facing each other.
  const Profile lower = DrawClosed(drawing, walls[0], 10 * drawing.Integer(4, 30), -10 * drawing.Integer(4, 30)),
                upper = DrawClosed(drawing, walls[1], 10 * drawing.Integer(4, 30), 10 * drawing.Integer(4, 30));
  const double from = 100 * drawing.Integer(-5, 5);
  sheets[0] = DrawOut(CloseAt(lower, drawing.Integer(0, walls[0] - 1)), kY, kZ, kX, -500, 500);
  sheets[1] = DrawOut(CloseAt(upper, drawing.Integer(0, walls[1] - 1)), kZ ^ along, kZ, along, from, from + 500);
  // Shifts the upper duct across by a distance that follows from picks already made: -70 for 3 and
  // 3 walls, 70 for 10 and 10.
  for (VekMathPoint& corner : sheets[1].corners) corner = corner + kY * (10 * (walls[0] + walls[1] - 13));
}

// Carries a profile around a rectangle, or around a part of it, with a mitre at each corner.
static FoldedSheet DrawFrame(const Profile& profile, double width, double depth, int sides) {
  FoldedSheet sheet;
  sheet.columns = static_cast<int>(profile.size()), sheet.rows = sides + 1;
  // The first corner is repeated, so with 4 sides the last row falls on the first one and the
  // frame is closed. More than 4 sides would read beyond the table. Moving a corner outwards
  // equally in x and y keeps each row in its mitre plane: 20 outwards from a width of 200 gives x
  // = 120 and adds 20 to half the depth, too.
  constexpr int kCorners[][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {-1, -1}};
  for (int j = 0; j <= sides; ++j)
    for (const auto& [outwards, up] : profile)
      sheet.corners.emplace_back(kCorners[j][0] * (width / 2 + outwards), kCorners[j][1] * (depth / 2 + outwards), up);
  return sheet;
}

// Frames with a common face, or a frame on a duct.
static void DrawFrames(Drawing& drawing, FoldedSheet* sheets) {
  // Common to both sheets, so that their lower and upper faces lie in the same planes.
  const double height = 10 * drawing.Integer(2, 10);
  const auto draw = [&] {
    const double strip = 10 * drawing.Integer(2, 8);
    // Cut to two corners this is a flat strip, cut to three an angle; otherwise the first corner
    // is added again and the section is closed.
    Profile profile = {{0, 0}, {strip, 0}, {strip, height}, {0, height}};
    if (drawing.OneOf(2))
      profile.resize(static_cast<size_t>(drawing.Integer(2, 3)));
    else
      profile.push_back(profile.front());
    return DrawFrame(profile, 10 * drawing.Integer(10, 60), 10 * drawing.Integer(10, 60), drawing.Integer(2, 4));
  };
  sheets[0] = draw();
  if (drawing.OneOf(3)) {
    // From 4 walls on a duct has a roof, on which a frame of the same height can share a wall.
    const int walls = drawing.Integer(4, 8);
    sheets[1] = DrawOut(CloseAt(DrawClosed(drawing, walls, 10 * drawing.Integer(4, 40), height), drawing.Integer(0, 3)),
                        kY, kZ, kX, -100 * drawing.Integer(0, 5), 500);
  } else {
    sheets[1] = draw();
    // Picked before it is known whether they are used. Without the shift, both frames have the
    // same centre.
    const double x = 10 * drawing.Integer(-20, 20), y = 10 * drawing.Integer(-20, 20);
    if (drawing.OneOf(2))
      for (VekMathPoint& corner : sheets[1].corners) corner = corner + kX * x + kY * y;
  }
}

// Two profiles around a corner: they end in the mitre plane, or run past it.
static void DrawMitres(Drawing& drawing, FoldedSheet* sheets) {
  const bool isClosed = drawing.OneOf(2);
  const int walls = drawing.Integer(isClosed ? 3 : 2, 10);
  const double height = 10 * drawing.Integer(4, 30);
  const Profile profile = isClosed ? CloseAt(DrawClosed(drawing, walls, 10 * drawing.Integer(4, 30), height),
                                             drawing.OneOf(2) ? 0 : drawing.Integer(0, walls - 1))
                                   : DrawOpen(drawing, walls, height);
  // Half the angle, because the mitre plane halves the bend. For 90 degrees the slope is 1, and
  // the corner at x = 60 lies 60 before the bend on the one sheet and starts 60 behind it on the
  // other.
  const double angle = 15 * drawing.Integer(2, 10) * VekPI / 180, slope = std::tan(angle / 2);
  const VekMathVector along = std::cos(angle) * kX + std::sin(angle) * kY;
  // The first one comes along x, the second one leaves as turned by the angle. All walls are longer than the mitre.
  double reach = 0;
  for (const auto& [x, y] : profile) reach = std::max(reach, std::fabs(x));
  // `past` is 0 where the first sheet ends in the mitre plane, else 50 to 300 beyond it. The
  // longest cut is added to the length, so each wall keeps at least 500: for slope 1 and reach 60
  // the length is 560.
  const double past = drawing.OneOf(3) ? 0 : 50 * drawing.Integer(1, 6), length = 500 + std::ceil(slope * reach);
  sheets[0] = DrawOut(profile, kY, kZ, kX, -length, past, 0, -slope);
  // In half of the cases the second sheet turns, and its first row has the same places as the
  // mitre. Otherwise it goes straight on along x: with -slope it begins in the mitre plane, with
  // slope its cut leans the other way.
  sheets[1] = drawing.OneOf(2) ? DrawOut(profile, kZ ^ along, kZ, along, 0, length, slope)
                               : DrawOut(profile, kY, kZ, kX, 0, length, drawing.OneOf(2) ? slope : -slope);
}

// Carries a profile along a path in the plane of x and y, with a mitre at each bend.
static FoldedSheet DrawAlong(const Profile& profile, const std::vector<VekMathPoint>& path) {
  FoldedSheet sheet;
  sheet.columns = static_cast<int>(profile.size()), sheet.rows = static_cast<int>(path.size());
  // Points to the left of the leg, seen from above. Legs must not have length zero.
  const auto getNormal = [&](size_t leg) {
    VekMathVector normal = kZ ^ (path[leg + 1] - path[leg]);
    normal.Normalize();
    return normal;
  };
  for (size_t j = 0; j < path.size(); ++j) {
    // An end has one leg, which then counts as both, and `across` is its plain normal. At a bend
    // the sum is stretched so that walls keep their distance from the path: for 60 degrees its
    // length is 1.732, divided by 1 + 0.5 gives 1.155, which is 1 / cos 30. A path that turns
    // right back would divide by zero, and one with a single point has no leg.
    const VekMathVector before = getNormal(j > 0 ? j - 1 : 0), after = getNormal(j + 1 < path.size() ? j : j - 1),
                        across = (before + after) / (1 + before * after);
    for (const auto& [x, y] : profile) sheet.corners.push_back(path[j] + across * x + kZ * y);
  }
  return sheet;
}

// Ducts around bends: one is a part of the other, or they part where one goes straight on.
static void DrawBentDucts(Drawing& drawing, FoldedSheet* sheets) {
  const int walls = drawing.Integer(3, 8);
  const double width = 10 * drawing.Integer(4, 20), height = 10 * drawing.Integer(4, 20);
  const Profile profile = DrawClosed(drawing, walls, width, height);
  std::vector<VekMathPoint> path = {VekMathPoint()};
  double heading = 0;
  const int legs = drawing.Integer(2, 4);
  for (int k = 0; k < legs; ++k) {
    const double length = 400 + 100 * drawing.Integer(0, 4);
    path.push_back(path.back() + kX * (length * std::cos(heading)) + kY * (length * std::sin(heading)));
    // Bends have 30 to 90 degrees to either side. The change after the last leg is not used.
    heading += (drawing.OneOf(2) ? -15 : 15) * drawing.Integer(2, 6) * VekPI / 180;
  }
  sheets[0] = DrawAlong(CloseAt(profile, 0), path);
  // Cuts through the middle of a leg, so the end of the other duct lies inside a wall instead of
  // at a bend.
  const auto cut = [&](size_t leg) { return path[leg] + 0.5 * (path[leg + 1] - path[leg]); };
  std::vector<VekMathPoint> other;
  if (drawing.OneOf(3)) {
    // Follows the first leg from its middle and runs on to three times its length: for a leg of
    // 400 from 200 to 1200, while the first duct bends at 400.
    other = {cut(0), path[0] + 3 * (path[1] - path[0])};
  } else {
    // `to` is greater than `from`, so the part contains at least one bend. From 0 to 2 it is made
    // of cut(0), path[1], path[2] and cut(2).
    const size_t from = static_cast<size_t>(drawing.Integer(0, legs - 2)),
                 to = static_cast<size_t>(drawing.Integer(static_cast<int>(from) + 1, legs - 1));
    other = {cut(from)};
    other.insert(other.end(), path.begin() + static_cast<long>(from) + 1, path.begin() + static_cast<long>(to) + 1);
    other.push_back(cut(to));
  }
  sheets[1] = DrawAlong(CloseAt(profile, drawing.OneOf(2) ? 0 : drawing.Integer(1, walls - 1)), other);
}

// Boxes whose edges are rounded by many walls. As wide as the box is high, they are round.
static void DrawRoundedDucts(Drawing& drawing, FoldedSheet* sheets) {
  // At least 60, so the half of it is no less than the largest other radius, 30, and arcs above
  // each other cannot overlap.
  const double height = 20 * drawing.Integer(3, 15),
               radius = drawing.OneOf(2) ? height / 2 : 10 * drawing.Integer(1, 3);
  const int steps = drawing.Integer(2, 12);
  const auto draw = [&](double width) {
    Profile profile;
    for (int k = 0; k < 4; ++k)
      for (int i = 0; i <= steps; ++i) {
        // The arcs follow each other from -90 degrees on: lower right, upper right, upper left,
        // lower left. Each turns by 90 degrees in `steps` walls.
        const double angle = (k + static_cast<double>(i) / steps - 1) * VekPIBY2;
        const std::pair<double, double> corner(
            (k == 0 || k == 1 ? width / 2 : -width / 2) + radius * std::cos(angle),
            (k == 1 || k == 2 ? height - radius : radius) + radius * std::sin(angle));
        // Arcs touch where the radius is half the height or the width is 0, and would then give
        // walls of length zero. The last corner can also meet the first one, hence the look at
        // both ends. With 2 steps, width 0 and a round section, 12 corners become 8.
        const auto isSame = [&](const std::pair<double, double>& other) {
          return std::hypot(other.first - corner.first, other.second - corner.second) < SharedWalls::kMeant;
        };
        if (profile.empty() || (!isSame(profile.back()) && !isSame(profile.front()))) profile.push_back(corner);
      }
    return profile;
  };
  const double width = 10 * drawing.Integer(0, 20);
  const Profile profile = draw(width);
  const int last = static_cast<int>(profile.size()) - 1;
  sheets[0] = DrawOut(CloseAt(profile, 0), kY, kZ, kX, -500, 500);
  const double from = 100 * drawing.Integer(-4, 4);
  // The last direction is turned by one radian, which is no whole number of degrees.
  const VekMathVector along = drawing.OneOf(2) ? kX : drawing.OneOf(2) ? kY : kX * std::cos(1) + kY * std::sin(1);
  sheets[1] = DrawOut(CloseAt(drawing.OneOf(2) ? profile : draw(10 * drawing.Integer(1, 20)), drawing.Integer(0, last)),
                      kZ ^ along, kZ, along, from, from + 700);
}

static void DrawCorrugatedSheets(Drawing& drawing, FoldedSheet* sheets) {
  // With an angle of 0 both sheets have the same profile, so that all walls coincide where the
  // lengths overlap. Crossing sheets may have different ones, but with the same two heights.
  const double height = 10 * drawing.Integer(2, 10), angle = 15 * drawing.Integer(0, 11) * VekPI / 180;
  const VekMathVector along = std::cos(angle) * kX + std::sin(angle) * kY;
  const Profile profile = DrawOpen(drawing, drawing.Integer(11, 40), height);
  sheets[0] = DrawOut(profile, kY, kZ, kX, 0, 2000);
  sheets[1] = DrawOut(angle > 0 && drawing.OneOf(2) ? DrawOpen(drawing, drawing.Integer(11, 40), height) : profile,
                      kZ ^ along, kZ, along, 100 * drawing.Integer(-10, 10), 2500);
}

static void DrawPlates(Drawing& drawing, FoldedSheet* sheets) {
  const int walls = drawing.Integer(4, 10);
  const double height = 10 * drawing.Integer(2, 30);
  sheets[0] = DrawOut(drawing.OneOf(2) ? CloseAt(DrawClosed(drawing, walls, 10 * drawing.Integer(4, 30), height),
                                                 drawing.Integer(0, walls - 1))
                                       : DrawOpen(drawing, walls, height),
                      kY, kZ, kX, -500, 500);
  const double angle = drawing.OneOf(2) ? 0 : 15 * drawing.Integer(1, 11) * VekPI / 180,
               width = 20 * drawing.Integer(2, 40);
  const VekMathVector along = std::cos(angle) * kX + std::sin(angle) * kY;
  const double from = 100 * drawing.Integer(-7, 4);
  // A single wall: two columns and two rows, as the form of a plane needs them.
  sheets[1] =
      DrawOut({{-width / 2, 0}, {width / 2, 0}}, kZ ^ along, kZ, along, from, from + 50 * drawing.Integer(1, 20));
  // Lays the plate on the level of the floor or of the roof, and up to 50 to either side.
  const VekMathVector shift = kZ * (drawing.OneOf(2) ? 0 : height) + kY * (10 * drawing.Integer(-5, 5));
  for (VekMathPoint& corner : sheets[1].corners) corner = corner + shift;
  sheets[1].form = drawing.OneOf(2) ? FoldedSheet::kPlane : FoldedSheet::kNurbs;
}

// The order counts: the constructor finds the kind by the remainder of the number, and Kinds gives
// the names in the same order. A new entry changes what most numbers mean.
static constexpr struct {
  const char* name;
  void (*draw)(Drawing& drawing, FoldedSheet* sheets);
} kKinds[] = {
    {"ducts that go on", DrawDuctsThatGoOn},
    {"ducts that cross square", DrawDuctsThatCrossSquare},
    {"ducts that cross aslant", DrawDuctsThatCrossAslant},
    {"profiles that go on", DrawProfilesThatGoOn},
    {"profiles that cross", DrawProfilesThatCross},
    {"channels", DrawChannels},
    {"ducts in corners", DrawDuctInCorner},
    {"ducts side by side", DrawDuctsSideBySide},
    {"frames", DrawFrames},
    {"mitres", DrawMitres},
    {"bent ducts", DrawBentDucts},
    {"rounded ducts", DrawRoundedDucts},
    {"corrugated sheets", DrawCorrugatedSheets},
    {"plates", DrawPlates},
};

// Gives a sheet a corner in the middle of a wall. A closed one may then begin there.
static void AddFlatCorner(Drawing& drawing, FoldedSheet& sheet) {
  // Any wall, by its first column; the last column begins none.
  const int after = drawing.Integer(0, sheet.columns - 2);
  // Judged by the first row. A new start needs a closed sheet, since an open one would get other
  // walls.
  const bool isClosed = sheet.At(0, 0).DistanceTo(sheet.At(sheet.columns - 1, 0)) < SharedWalls::kRounding,
             isStart = drawing.OneOf(2) && isClosed;
  FoldedSheet result;
  result.columns = sheet.columns + 1, result.rows = sheet.rows;
  for (int j = 0; j < sheet.rows; ++j) {
    std::vector<VekMathPoint> row;
    for (int i = 0; i < sheet.columns; ++i) {
      row.push_back(sheet.At(i, j));
      if (i == after) row.push_back(sheet.At(i, j) + 0.5 * (sheet.At(i + 1, j) - sheet.At(i, j)));
    }
    if (isStart) {
      // Takes off the repeated corner before turning the row and adds the new first one again. A
      // closed row a, b, c, a with after = 1 has become a, b, m, c, a; now it turns into m, c, a,
      // b, m.
      row.pop_back();
      std::rotate(row.begin(), row.begin() + after + 1, row.end());
      row.push_back(row.front());
    }
    result.corners.insert(result.corners.end(), row.begin(), row.end());
  }
  // The result has only columns, rows and corners. Form and bends of the sheet are lost, so this
  // has to come before they are set.
  sheet = result;
}

// All columns must go the same way equally far. Sheets with a mitre at one end fail, and so do
// those with more than two rows.
static bool CanBeExtruded(const FoldedSheet& sheet) {
  if (sheet.rows != 2) return false;
  const VekMathVector way = sheet.At(0, 1) - sheet.At(0, 0);
  for (int i = 1; i < sheet.columns; ++i)
    if ((sheet.At(i, 1) - sheet.At(i, 0) - way).Norm() > SharedWalls::kRounding) return false;
  return true;
}

// Puts the narrow walls of rounded folds between their ends, in which these touch the walls beside them.
static void PlaceBends(FoldedSheet& sheet) {
  constexpr int kWalls = FoldedSheet::Bend::kWalls;
  for (const FoldedSheet::Bend& bend : sheet.bends)
    for (int j = 0; j < sheet.rows; ++j)
      for (int i = 1; i < kWalls; ++i) {
        // The weights of a rational arc of degree 2 with its two ends and a pole. For a square
        // fold the weight is 0.707, and in the middle a = c = 0.25 and b = 0.354, so the pole
        // counts 41 percent. The ends are read but not moved, so they have to be right before.
        const double t = static_cast<double>(i) / kWalls, a = (1 - t) * (1 - t), b = 2 * bend.weight * t * (1 - t),
                     c = t * t;
        const VekMathPoint &start = sheet.At(bend.first, j), &end = sheet.At(bend.first + kWalls, j);
        sheet.At(bend.first + i, j) =
            start + ((bend.poles[static_cast<size_t>(j)] - start) * b + (end - start) * c) / (a + b + c);
      }
}

// Rounds all folds for which the walls are wide enough.
static void RoundFolds(FoldedSheet& sheet, double radius) {
  constexpr int kWalls = FoldedSheet::Bend::kWalls;
  constexpr double kSlightly = 0.1, kMost = 0.45;  // an angle; of the width of a wall
  // A copy, so that the form is kept while corners and columns are replaced below.
  FoldedSheet result = sheet;
  std::vector<std::vector<VekMathPoint>> columns;
  const auto getColumn = [&](int i, int beside, double ratio) {
    std::vector<VekMathPoint> column;
    for (int j = 0; j < sheet.rows; ++j)
      column.push_back(sheet.At(i, j) + (sheet.At(beside, j) - sheet.At(i, j)) * ratio);
    return column;
  };
  for (int i = 0; i < sheet.columns; ++i) {
    // The first and the last column stay as they are; the fold at the seam of a closed sheet thus
    // remains sharp.
    if (i > 0 && i + 1 < sheet.columns) {
      VekMathVector along = sheet.At(i, 1) - sheet.At(i, 0);
      along.Normalize();
      // Without the part along the fold, the cut of a mitre does not falsify widths and angles.
      const auto getWall = [&](int beside) {  // across the fold
        const VekMathVector way = sheet.At(beside, 0) - sheet.At(i, 0);
        return way - along * (way * along);
      };
      const VekMathVector before = getWall(i - 1), after = getWall(i + 1);
      // `turn` is 0 for a flat corner and 90 degrees for a square one. `length` is how far from
      // the fold the arc touches the walls: as much as the radius for a square fold, less for a
      // slighter one.
      const double turn = VekPI - before.GetAngleTo(after), length = radius * std::tan(turn / 2);
      // Flat corners are left out. A wall may lose up to 45 percent at each end, so arcs at both
      // ends leave some of it between them.
      if (turn > kSlightly && length < kMost * std::min(before.Norm(), after.Norm())) {
        // Has to come before the columns are added, as their number is then the index of the first
        // column of the bend. The old corner becomes the pole, and the cosine of half the turn is
        // the weight that makes the arc a circle.
        result.bends.push_back({static_cast<int>(columns.size()), std::cos(turn / 2), getColumn(i, i, 0)});
        columns.push_back(getColumn(i, i - 1, length / before.Norm()));
        // Placeholders for the inner columns, which PlaceBends fills in at the end. One column
        // becomes kWalls + 1.
        columns.resize(columns.size() + kWalls - 1, columns.back());
        columns.push_back(getColumn(i, i + 1, length / after.Norm()));
        continue;
      }
    }
    columns.push_back(getColumn(i, i, 0));
  }
  result.columns = static_cast<int>(columns.size());
  result.corners.clear();
  // Columns were collected one by one, but corners are stored by rows.
  for (size_t j = 0; j < static_cast<size_t>(sheet.rows); ++j)
    for (const auto& column : columns) result.corners.push_back(column[j]);
  PlaceBends(result);
  sheet = result;
}

const std::vector<std::string>& FoldedPair::Kinds() {
  static const std::vector<std::string> names = [] {
    std::vector<std::string> all;
    for (const auto& kind : kKinds) all.emplace_back(kind.name);
    return all;
  }();
  return names;
}

// In the order of the positions that the constructor compares with 1 to 4.
const char* const FoldedPair::kPositionNames[kPositions] = {"on the axes", "turned", "mirrored", "exchanged", "far"};

// Moves typed corners to where the form of the sheet has them.
static void Settle(FoldedSheet& sheet) {
  if (sheet.form == FoldedSheet::kPlane) {  // a rectangle, with the direction of its longer side
    // The longer side keeps its direction, because the rounding of its ends turns it less.
    const bool isWide = sheet.At(1, 0).DistanceTo(sheet.At(0, 0)) > sheet.At(0, 1).DistanceTo(sheet.At(0, 0));
    VekMathVector along = (isWide ? sheet.At(1, 0) : sheet.At(0, 1)) - sheet.At(0, 0);
    along.Normalize();
    VekMathPoint& moved = isWide ? sheet.At(0, 1) : sheet.At(1, 0);
    // Takes away what the shorter side has along the longer one, so the angle is right again after
    // rounding. With the longer side along x from the origin, a corner at (0.01, 50, 0) moves to
    // (0, 50, 0).
    moved = moved - along * ((moved - sheet.At(0, 0)) * along);
  }
  if (sheet.form == FoldedSheet::kPlane || sheet.form == FoldedSheet::kExtruded) {
    // The first column decides for all: rows become parallel copies, as an extrusion needs. For a
    // plane this also sets the fourth corner. Poles have to follow, or the arcs of the two rows
    // would differ.
    const VekMathVector along = sheet.At(0, 1) - sheet.At(0, 0);
    for (int i = 1; i < sheet.columns; ++i) sheet.At(i, 1) = sheet.At(i, 0) + along;
    for (FoldedSheet::Bend& bend : sheet.bends) bend.poles[1] = bend.poles[0] + along;
  }
  // Inner columns were rounded one by one; they are computed again from the ends and poles that
  // are now final.
  PlaceBends(sheet);
}

FoldedPair::FoldedPair(int number) {
  const bool isRounded = number >= kRounded;
  // Numbers from kRounded on use the same seeds as those below it, so the same sheets are drawn,
  // now with rounded folds.
  number %= kRounded;
  const int kinds = static_cast<int>(std::size(kKinds));
  // Kind, position and precision are digits of the number, the kind changing fastest. With 14
  // kinds and 5 positions, 100 means kind 2, position 100 / 14 % 5 = 2 and precision 100 / 70 = 1.
  kind = number % kinds, position = number / kinds % kPositions;
  decimals = kDecimals[number / (kinds * kPositions) % kPrecisions];
  Drawing drawing(number);
  FoldedSheet drawn[2];
  kKinds[kind].draw(drawing, drawn);
  for (FoldedSheet& sheet : drawn) {
    // A plane needs exactly two columns, which a flat corner would spoil.
    if (sheet.form == FoldedSheet::kPlane) continue;
    if (drawing.OneOf(8)) AddFlatCorner(drawing, sheet);
    // A part is lengthened between two rows in MakeSurface, so it has to have two. Other sheets
    // keep the form in which they were drawn.
    if (drawing.OneOf(5) && CanBeExtruded(sheet))
      sheet.form = FoldedSheet::kExtruded;
    else if (drawing.OneOf(5) && sheet.rows == 2)
      sheet.form = FoldedSheet::kPart;
  }
  // One radius for both sheets, so that a fold they share is rounded alike in both. Its pick comes
  // after the sheets and so leaves them unchanged.
  const double radius = isRounded ? 2 * drawing.Integer(1, 10) : 0;
  constexpr int kMostRounded = 13;  // columns: those with more walls have slight or many folds
  for (FoldedSheet& sheet : drawn)
    if (isRounded && sheet.columns <= kMostRounded) RoundFolds(sheet, radius);
  // Has to come before the shared walls are found, so that these belong to the final order.
  if (position == 3) std::swap(drawn[0], drawn[1]);
  // Found while the sheets still lie along the axes and nothing has been rounded.
  shared = FindSharedWalls(drawn[0], drawn[1]);

  VekMathVector x = kX, y = kY, z = kZ;
  // Position 1 is turned in any case, the others after it in half of the cases.
  if (position == 1 || (position > 1 && drawing.OneOf(2))) {
    // Half of the angles are multiples of 15 degrees, the others whole degrees. The tilt is never
    // 0, so the floor does not stay level.
    const int step = drawing.OneOf(2) ? 15 : 1;
    const double turn = step * drawing.Integer(0, 360 / step - 1) * VekPI / 180,
                 tilt = step * drawing.Integer(1, 90 / step) * VekPI / 180;
    x = VekMathVector(std::cos(turn), std::sin(turn), 0);
    y = VekMathVector(-std::sin(turn) * std::cos(tilt), std::cos(turn) * std::cos(tilt), std::sin(tilt));
    z = x ^ y;
  }
  // Makes the axes left-handed. They stay perpendicular and of length 1, on which the way back by
  // products further below relies.
  if (position == 2) z = -z;
  const VekMathPoint origin = position == 0   ? VekMathPoint()
                              : position == 4 ? VekMathPoint(500000, -300000, 200000)
                                              : VekMathPoint(500, -300, 200);
  const auto place = [&](const VekMathPoint& p) { return origin + x * p[0] + y * p[1] + z * p[2]; };
  // Pieces and lines are placed like the corners but not rounded, so they stay the exact answer.
  for (auto* const all : {&shared.pieces, &shared.lines})
    for (std::vector<VekMathPoint>& polygon : *all)
      std::transform(polygon.begin(), polygon.end(), polygon.begin(), place);
  FoldedSheet shifts[2];  // how far typing moves the corners, in the axes of the drawing
  const double unit = std::pow(10, decimals);
  for (int k = 0; k < 2; ++k) {
    sheets[k] = drawn[k];
    std::vector<VekMathPoint>& corners = sheets[k].corners;
    std::transform(corners.begin(), corners.end(), corners.begin(), place);
    const std::vector<VekMathPoint> exact = corners;
    const auto type = [&](VekMathPoint& corner) {
      // With 3 decimals 0.12345 becomes 0.123; from 15 decimals on nothing is rounded.
      for (int i = 0; i < 3 && decimals < 15; ++i) corner[i] = std::round(corner[i] * unit) / unit;
    };
    std::for_each(corners.begin(), corners.end(), type);
    for (FoldedSheet::Bend& bend : sheets[k].bends)
      for (VekMathPoint& pole : bend.poles) pole = place(pole), type(pole);
    // May move corners once more, so shifts are measured after it and include this.
    Settle(sheets[k]);
    shifts[k] = drawn[k];
    for (size_t c = 0; c < corners.size(); ++c) {
      const VekMathVector shift = corners[c] - exact[c];
      // The products with the axes undo the turn, so a shift can be compared with the drawing. The
      // vector is stored as a point because corners are points.
      shifts[k].corners[c] = VekMathPoint(shift * x, shift * y, shift * z);
    }
  }
  // Rounding can part walls that were drawn in one plane. The pair remains clear only if the
  // shifts leave the answer as it was.
  shared.isClear = shared.isClear && AreStillShared(drawn, shifts);
}

// Lengths along the edges of the sheet, added up from 0: direction 1 measures the first column,
// direction 0 the first row. Elsewhere a sheet with mitres has other lengths, but the same
// parameters.
std::vector<double> FoldedSheet::GetParams(int direction) const {
  std::vector<double> params = {0};
  if (direction == 1) {
    for (int j = 1; j < rows; ++j) params.push_back(params.back() + At(0, j).DistanceTo(At(0, j - 1)));
    return params;
  }
  for (int i = 1; i < columns; ++i) params.push_back(params.back() + At(i, 0).DistanceTo(At(i - 1, 0)));
  for (const Bend& bend : bends)  // which a rational arc has evenly
    for (int i = 1; i < Bend::kWalls; ++i) {
      // Chords of such an arc differ in length, but its inner corners were computed at even steps.
      // So they get even parameters between the ends: halfway from 10 to 20 that is 15.
      const size_t first = static_cast<size_t>(bend.first), last = first + Bend::kWalls;
      params[first + static_cast<size_t>(i)] =
          std::lerp(params[first], params[last], static_cast<double>(i) / Bend::kWalls);
    }
  return params;
}

VekSurface* MakeSurface(VekGeoFactory* factory, const FoldedSheet& sheet) {
  const std::vector<double> columns = sheet.GetParams(0);
  std::vector<double> v = sheet.GetParams(1);
  const double length = v.back();
  if (sheet.form == FoldedSheet::kPlane) {
    // The origin is the first corner, and the limits are the lengths of the two sides.
    VekPlane* const plane = factory->CreatePlane(
        VekMathPlane(sheet.At(0, 0), sheet.At(1, 0) - sheet.At(0, 0), sheet.At(0, 1) - sheet.At(0, 0)));
    plane->SetLimits(VekSurLimits(0, 0, columns.back(), length, plane->GetParamReference()));
    return plane;
  }

  // The poles of all rows. With rounded folds, flat walls have one in their middle, too.
  const int degree = sheet.bends.empty() ? 1 : 2;
  std::vector<double> u = {0}, weights;
  std::vector<std::vector<VekMathPoint>> poles(static_cast<size_t>(sheet.rows));
  // Adds one pole to each row. A single weight serves the whole column, as the bend has the same
  // angle in all rows.
  const auto add = [&](const auto& get, double weight) {
    for (int j = 0; j < sheet.rows; ++j) poles[static_cast<size_t>(j)].push_back(get(j));
    weights.push_back(weight);
  };
  add([&](int j) { return sheet.At(0, j); }, 1);
  auto bend = sheet.bends.begin();
  for (int i = 0; i + 1 < sheet.columns;) {
    // Bends have to be sorted by their first column, as RoundFolds leaves them; one out of order
    // would be passed over.
    const bool isBend = bend != sheet.bends.end() && bend->first == i;
    // A bend is one arc of the surface, however many narrow walls stand for it in the sheet.
    const int next = isBend ? i + FoldedSheet::Bend::kWalls : i + 1;
    if (isBend)
      add([&](int j) { return bend->poles[static_cast<size_t>(j)]; }, bend->weight), ++bend;
    else if (degree == 2)
      add([&](int j) { return sheet.At(i, j) + 0.5 * (sheet.At(next, j) - sheet.At(i, j)); }, 1);
    add([&](int j) { return sheet.At(next, j); }, 1);
    u.push_back(columns[static_cast<size_t>(next)]);
    i = next;
  }
  // Inner knots as often as the degree allow a sharp fold at each of them. There are degree *
  // (u.size() - 1) + 1 poles: with degree 2 and two walls beside one bend, u has 4 values and each
  // row 7 poles.
  const VekKnotVector knots = MakeKnots(degree, u, std::vector<int>(u.size() - 2, degree));
  if (sheet.form == FoldedSheet::kExtruded) {
    // Only the first row is used; the second one gives just direction and length. This is right
    // only for sheets with parallel rows, which Settle provides.
    const VekMathSetOfPoints row(poles[0].data(), static_cast<int>(poles[0].size()));
    VekCurve* const profile =
        factory->CreateNurbsCurve(knots, degree == 2, row, degree == 2 ? weights.data() : nullptr);
    return factory->CreateTabulatedCylinder(profile, profile->GetLimits(),
                                            VekMathDirection(sheet.At(0, 1) - sheet.At(0, 0)), 0, length);
  }
  if (sheet.form == FoldedSheet::kPart) {
    constexpr double kBeyond = 0.25;
    for (size_t i = 0; i < weights.size(); ++i) {
      // Computed before either end moves, so both are lengthened equally. With a length of 1000
      // the surface runs from -250 to 1250, and its limits below bring it back to 0 to 1000.
      const VekMathVector beyond = kBeyond * (poles[1][i] - poles[0][i]);
      poles[0][i] = poles[0][i] - beyond, poles[1][i] = poles[1][i] + beyond;
    }
    v = {-kBeyond * length, (1 + kBeyond) * length};
  }
  const int count = static_cast<int>(weights.size());
  VekMathGridOfPoints grid(count, sheet.rows);
  std::vector<double> all;
  for (int j = 0; j < sheet.rows; ++j) {
    for (int i = 0; i < count; ++i) grid(i, j) = poles[static_cast<size_t>(j)][static_cast<size_t>(i)];
    // Each row repeats the same weights, in the order of the poles of the grid, with i running
    // fastest.
    all.insert(all.end(), weights.begin(), weights.end());
  }
  VekSurface* const surface =
      factory->CreateNurbsSurface(knots, MakeKnots(1, v), degree == 2, grid, degree == 2 ? all.data() : nullptr);
  if (sheet.form == FoldedSheet::kPart)
    surface->SetLimits(VekSurLimits(surface->CreateParam(0, 0), surface->CreateParam(u.back(), length), 1));
  return surface;
}

// What folded sheets share, by polygons alone.

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

#include "FoldedSheets.h"

// Places closer than kRounding count as one, and heights below it count as zero. kMeant is the
// wider bound: walls up to that far apart can still give a piece, but a piece that narrow makes
// the answer unclear.
static constexpr double kRounding = SharedWalls::kRounding, kMeant = SharedWalls::kMeant;

namespace {

using Polygon = std::vector<VekMathPoint>;

// Convex, with its corners counterclockwise around the normal.
struct Wall {
  // Members are initialised in the order of their declaration, so i and j must stay ahead of
  // corners, and corners ahead of normal. The normal comes from the two diagonals, so it still
  // exists when one side has shrunk to a point. For a unit square it is (1, 1) ^ (-1, 1), which
  // points up.
  Wall(const FoldedSheet& sheet, int column, int row)
      : i(column),
        j(row),
        corners{sheet.At(i, j), sheet.At(i + 1, j), sheet.At(i + 1, j + 1), sheet.At(i, j + 1)},
        normal((corners[2] - corners[0]) ^ (corners[3] - corners[1])) {
    normal.Normalize();
  }
  // True for the wall itself and for the four walls that share a grid side with it, not for
  // diagonal ones.
  bool IsBeside(const Wall& other) const { return std::abs(i - other.i) + std::abs(j - other.j) <= 1; }

  int i, j;
  Polygon corners;
  VekMathVector normal;
};

// What one wall shares with another one: a convex polygon, counterclockwise around the normal of the first wall.
struct Piece {
  // These point into the vectors given to FindPieces, which must outlive the pieces and must not
  // grow meanwhile.
  const Wall *first, *second;
  Polygon corners;
};

}  // namespace

// Wall (i, j) gets the index j * (columns - 1) + i. AreStillShared relies on this order to pair
// each wall with its shifts. A sheet with a single row or column gives no walls.
static std::vector<Wall> GetWalls(const FoldedSheet& sheet) {
  std::vector<Wall> walls;
  for (int j = 0; j + 1 < sheet.rows; ++j)
    for (int i = 0; i + 1 < sheet.columns; ++i) walls.emplace_back(sheet, i, j);
  return walls;
}

// Sums the cross products of a fan of triangles as vectors, so the polygon may lie in any plane.
// Fewer than three corners give 0.
static double GetArea(const Polygon& polygon) {
  VekMathVector sum;
  for (size_t k = 2; k < polygon.size(); ++k) sum += (polygon[k - 1] - polygon[0]) ^ (polygon[k] - polygon[0]);
  return 0.5 * sum.Norm();
}

static double GetLength(const Polygon& polygon) {
  double length = 0;
  for (size_t k = 0; k < polygon.size(); ++k) length += polygon[k].DistanceTo(polygon[(k + 1) % polygon.size()]);
  return length;
}

// The part of a polygon that lies in a convex one of the same plane.
static Polygon Clip(Polygon polygon, const Polygon& by, const VekMathVector& normal) {
  // Each side of the convex polygon cuts off what lies beyond it. That polygon must run
  // counterclockwise around the normal, or `inwards` would point out of it. The result keeps the
  // order of the corners that came in.
  for (size_t side = 0; side < by.size(); ++side) {
    VekMathVector inwards = normal ^ (by[(side + 1) % by.size()] - by[side]);
    inwards.Normalize();
    // Snapping small distances to 0 keeps corners on the line, and makes from * to zero there, so
    // that no crossing is added right beside such a corner.
    const auto measure = [&](const VekMathPoint& place) {
      const double distance = (place - by[side]) * inwards;
      return std::fabs(distance) < kRounding ? 0 : distance;
    };
    Polygon kept;
    for (size_t k = 0; k < polygon.size(); ++k) {
      const VekMathPoint &start = polygon[k], &end = polygon[(k + 1) % polygon.size()];
      const double from = measure(start), to = measure(end);
      if (from >= 0) kept.push_back(start);
      // With from = 3 and to = -1 the crossing is at 3/4 of the side. The signs differ strictly,
      // so the divisor can't be zero.
      if (from * to < 0) kept.push_back(start + (end - start) * (from / (from - to)));
    }
    polygon = kept;
  }
  // Cutting can repeat a corner: a stretch A, B cut at X becomes A, X, X. Once repeats are gone,
  // polygons that only touch leave one or two corners, and callers tell the cases apart by this
  // count.
  Polygon corners;
  for (const VekMathPoint& place : polygon)
    if (corners.empty() || place.DistanceTo(corners.back()) > kRounding) corners.push_back(place);
  while (corners.size() > 1 && corners.front().DistanceTo(corners.back()) <= kRounding) corners.pop_back();
  return corners;
}

// Clip measures only within the plane of the first wall, so the corners of the common part keep
// their height above it, and the gap between the walls can be read from them.
static std::vector<Piece> FindPieces(const std::vector<Wall>& first, const std::vector<Wall>& second, bool& isClear) {
  std::vector<Piece> pieces;
  for (const Wall& wall : first)
    for (const Wall& other : second) {
      constexpr double kNearlyParallel = 0.02;
      // The norm is the sine of the angle, so walls more than about 1.15 degrees apart are
      // skipped. Walls that face opposite ways pass as well.
      if ((wall.normal ^ other.normal).Norm() > kNearlyParallel) continue;
      Polygon across = other.corners;
      if (wall.normal * other.normal < 0) std::reverse(across.begin(), across.end());
      const Polygon common = Clip(across, wall.corners, wall.normal);
      if (common.size() < 3) continue;
      // A cheap measure of thickness: a strip of 10 by 0.1 has area 1 and length 20.2, which gives
      // 0.099. A square gives half its side.
      const double width = 2 * GetArea(common) / GetLength(common);
      if (width < kRounding) continue;
      double low = HUGE_VAL, high = -HUGE_VAL;  // of the second wall above the first one
      for (const VekMathPoint& place : common) {
        const double height = (place - wall.corners[0]) * wall.normal;
        low = std::min(low, height), high = std::max(high, height);
      }
      // Leaves out a pair only when all its corners are too far off on the same side. A slightly
      // tilted wall that passes through the other one stays.
      if (low > kMeant || high < -kMeant) continue;
      // One doubtful piece is enough to clear the flag, and later pieces can't set it again.
      isClear = isClear && width > kMeant && low > -kRounding && high < kRounding;
      pieces.push_back({&wall, &other, common});
    }
  return pieces;
}

// Adds the corners of other pieces that lie on the sides of a piece. So sides that touch are equal.
static void AddCorners(std::vector<Piece>& pieces) {
  // Copied before any piece changes, so the result doesn't depend on the order of the pieces. If a
  // side from 0 to 10 meets a neighbour's corner at 4, it becomes two sides, 0 to 4 and 4 to 10,
  // which can then be matched one to one.
  std::vector<VekMathPoint> places;
  for (const Piece& piece : pieces) places.insert(places.end(), piece.corners.begin(), piece.corners.end());
  for (Piece& piece : pieces) {
    Polygon all;
    for (size_t k = 0; k < piece.corners.size(); ++k) {
      const VekMathPoint& start = piece.corners[k];
      const VekMathVector side = piece.corners[(k + 1) % piece.corners.size()] - start;
      const double length = side.Norm();
      std::vector<std::pair<double, VekMathPoint>> between;
      for (const VekMathPoint& place : places) {
        const double at = (place - start) * side / length;
        // `at` is the distance along the side. Both ends are left out, since they are corners
        // already.
        if (at > kRounding && at < length - kRounding && place.DistanceTo(start + side * (at / length)) < kRounding)
          between.emplace_back(at, place);
      }
      std::sort(between.begin(), between.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
      all.push_back(start);
      for (const auto& [at, place] : between)
        if (place.DistanceTo(all.back()) > kRounding) all.push_back(place);
    }
    piece.corners = all;
  }
}

// The place of a corner in the grid of a sheet: where its borders run round a hole, their sense is the other one.
static std::pair<double, double> GetPlaceInGrid(const Wall& wall, const VekMathPoint& place) {
  // Inverts the bilinear map of the wall by Newton steps from its middle. For a parallelogram the
  // twist is zero and the first step is exact. The wall needs an area, or the determinant is zero.
  // Corner c[2] of wall (i, j) gives (i + 1, j + 1).
  double u = 0.5, v = 0.5;
  const Polygon& c = wall.corners;
  const VekMathVector twist = (c[2] - c[1]) - (c[3] - c[0]);
  for (int step = 0; step < 20; ++step) {
    const VekMathVector alongU = (c[1] - c[0]) + twist * v, alongV = (c[3] - c[0]) + twist * u,
                        left = place - (c[0] + (c[1] - c[0]) * u + (c[3] - c[0]) * v + twist * (u * v));
    const double determinant = (alongU ^ alongV) * wall.normal;
    // Cramer's rule: the cross product with one direction removes its share of `left`, and the
    // normal turns the rest into a signed number.
    u += (left ^ alongV) * wall.normal / determinant, v += (alongU ^ left) * wall.normal / determinant;
  }
  return {wall.i + u, wall.j + v};
}

// The stretch of a line, from 0 to 1, that lies in a convex polygon of its plane. Empty when the first value is higher.
static std::pair<double, double> ClipLine(const VekMathPoint& start, const VekMathVector& way, const Polygon& by,
                                          const VekMathVector& normal) {
  // Each side narrows the stretch: a line that starts 2 outside and moves 4 inwards over its whole
  // way enters at 0.5.
  double from = 0, to = 1;
  for (size_t side = 0; side < by.size(); ++side) {
    VekMathVector inwards = normal ^ (by[(side + 1) % by.size()] - by[side]);
    inwards.Normalize();
    const double distance = (start - by[side]) * inwards, slope = way * inwards;
    // A line along a side never crosses it, so it is either outside altogether or not limited by
    // this side. This also avoids dividing by almost nothing.
    if (std::fabs(slope) <= kRounding) {
      if (std::min(distance, distance + slope) < -kRounding) return {1, 0};
    } else if (slope > 0) {
      from = std::max(from, -distance / slope);
    } else {
      to = std::min(to, -distance / slope);
    }
  }
  return {from, to};
}

// All lines in which walls meet beside the pieces that they share. Where several walls meet in one line,
// it counts once.
static std::vector<Polygon> FindMeetings(const std::vector<Wall>& first, const std::vector<Wall>& second,
                                         const std::vector<Piece>& pieces) {
  struct Line {
    VekMathPoint start;
    VekMathVector way;
  };
  std::vector<Line> lines;
  for (const Wall& wall : first)
    for (const Wall& other : second) {
      Polygon crossing;  // of the sides of the second wall with the plane of the first one
      for (size_t k = 0; k < other.corners.size(); ++k) {
        const VekMathPoint &start = other.corners[k], &end = other.corners[(k + 1) % other.corners.size()];
        const double from = (start - wall.corners[0]) * wall.normal, to = (end - wall.corners[0]) * wall.normal;
        if (std::fabs(from) < kRounding) crossing.push_back(start);
        // Both ends must be clearly off the plane. A corner on the plane was already added as a
        // start, and would otherwise count twice.
        if (std::min(from, to) < -kRounding && std::max(from, to) > kRounding)
          crossing.push_back(start + (end - start) * (from / (from - to)));
      }
      if (crossing.size() > 2) {  // in one plane: they can meet in a side
        Polygon across = other.corners;
        if (wall.normal * other.normal < 0) std::reverse(across.begin(), across.end());
        crossing = Clip(across, wall.corners, wall.normal);
      }
      // Walls in one plane that overlap in an area leave three or more corners and drop out here,
      // as FindPieces deals with them. Walls that touch in a point leave one.
      if (crossing.size() != 2) continue;
      const VekMathVector way = crossing[1] - crossing[0];
      const auto [from, to] = ClipLine(crossing[0], way, wall.corners, wall.normal);
      // An empty stretch has to < from, so its negative length fails this test too.
      if ((to - from) * way.Norm() > 10 * kRounding) lines.push_back({crossing[0] + way * from, way * (to - from)});
    }
  std::vector<Polygon> free;
  for (size_t k = 0; k < lines.size(); ++k) {
    const VekMathPoint& start = lines[k].start;
    const VekMathVector& way = lines[k].way;
    std::vector<std::pair<double, double>> covered;  // by pieces, and by lines before this one
    for (const Piece& piece : pieces) {
      const VekMathVector& normal = piece.first->normal;
      if (std::fabs((start - piece.corners[0]) * normal) < 3 * kRounding && std::fabs(way * normal) < 3 * kRounding)
        covered.push_back(ClipLine(start, way, piece.corners, normal));
    }
    // Looking only at earlier lines keeps the first of several equal ones. Comparing both ways
    // would make them cancel each other.
    for (size_t other = 0; other < k; ++other) {
      double ends[2];
      bool isOnLine = true;
      for (const int end : {0, 1}) {
        const VekMathVector to = lines[other].start + lines[other].way * end - start;
        // In units of `way`: 0 is the start of this line and 1 its end. Other lines may reach
        // beyond both.
        ends[end] = to * way / way.SquareNorm();
        isOnLine = isOnLine && (to - way * ends[end]).Norm() < 3 * kRounding;
      }
      if (isOnLine) covered.emplace_back(std::min(ends[0], ends[1]), std::max(ends[0], ends[1]));
    }
    std::sort(covered.begin(), covered.end());
    // Closes the list, so that the stretch after the last cover is found too. With (0.2, 0.5)
    // covered, the loop yields 0 to 0.2 and 0.5 to 1.
    covered.emplace_back(1, 1);
    double reached = 0;
    for (const auto& [from, to] : covered) {
      const double end = std::min(from, 1.);
      // Empty stretches from ClipLine cover nothing, and would otherwise be taken as the end of a
      // gap.
      if (from > to) continue;
      if ((end - reached) * way.Norm() > 10 * kRounding) free.push_back({start + way * reached, start + way * end});
      reached = std::max(reached, to);
    }
  }
  return free;
}

SharedWalls FindSharedWalls(const FoldedSheet& first, const FoldedSheet& second) {
  SharedWalls shared;
  const std::vector<Wall> walls[2] = {GetWalls(first), GetWalls(second)};
  std::vector<Piece> pieces = FindPieces(walls[0], walls[1], shared.isClear);
  for (const Piece& piece : pieces) shared.area += GetArea(piece.corners), shared.pieces.push_back(piece.corners);
  shared.lines = FindMeetings(walls[0], walls[1], pieces);
  for (const Polygon& line : shared.lines) shared.length += line[0].DistanceTo(line[1]);
  // Comes after the pieces and lines were taken over, so the result keeps the plain corners and
  // only the matching of sides below sees the added ones.
  AddCorners(pieces);

  // Two pieces are joined at a side when both sheets go on from one to the other there.
  struct Side {
    // `next` and `twin` are indices into `sides`: the following side of the same piece, and the
    // same stretch as seen from the piece across it.
    size_t piece, next;
    VekMathPoint start, end;
    std::optional<size_t> twin;
    bool isDone = false;
  };
  std::vector<Side> sides;
  for (size_t p = 0; p < pieces.size(); ++p) {
    const Polygon& corners = pieces[p].corners;
    const size_t begin = sides.size();
    for (size_t k = 0; k < corners.size(); ++k)
      sides.push_back({p, begin + (k + 1) % corners.size(), corners[k], corners[(k + 1) % corners.size()], {}});
  }
  std::vector<size_t> region(pieces.size());
  std::iota(region.begin(), region.end(), 0);
  for (size_t a = 0; a < sides.size(); ++a)
    for (size_t b = 0; b < a; ++b) {
      const Piece &one = pieces[sides[a].piece], &other = pieces[sides[b].piece];
      if (&one == &other || !one.first->IsBeside(*other.first) || !one.second->IsBeside(*other.second)) continue;
      // Both pieces run counterclockwise, so they pass their common side in opposite directions,
      // and the start of one is the end of the other.
      if (sides[a].start.DistanceTo(sides[b].end) > 3 * kRounding) continue;
      if (sides[a].end.DistanceTo(sides[b].start) > 3 * kRounding) continue;
      sides[a].twin = b, sides[b].twin = a;
      // These must be copies: std::replace takes its values by reference and would change them
      // while it runs.
      const size_t from = region[sides[a].piece], to = region[sides[b].piece];
      std::replace(region.begin(), region.end(), from, to);
    }
  // Sorting loses which piece belongs to which region. Only the number of different values is of
  // use from here on.
  std::sort(region.begin(), region.end());
  shared.regions = static_cast<int>(std::unique(region.begin(), region.end()) - region.begin());

  for (size_t start = 0; start < sides.size(); ++start) {
    if (sides[start].twin || sides[start].isDone) continue;
    double length = 0, turn = 0;
    size_t side = start;
    do {
      sides[side].isDone = true;
      length += sides[side].start.DistanceTo(sides[side].end);
      const Wall& wall = *pieces[sides[side].piece].first;
      const auto [u0, v0] = GetPlaceInGrid(wall, sides[side].start);
      const auto [u1, v1] = GetPlaceInGrid(wall, sides[side].end);
      // Twice the signed area, summed in grid coordinates, where the folded sheet is flat, so
      // walls in different planes add up.
      turn += u0 * v1 - u1 * v0;
      // Walks around the corner: while the next side is an inner one, it crosses to the twin's
      // piece and takes the side after the twin, until it finds a side without a twin.
      for (side = sides[side].next; sides[side].twin; side = sides[*sides[side].twin].next) {
      }
    } while (side != start);
    (turn > 0 ? shared.border : shared.length) += length;
    shared.hasHoles |= turn < 0;
  }
  return shared;
}

// Both arguments are arrays of two sheets. Each sheet of shifts needs the grid of its drawn sheet,
// as walls and shifts are paired by index, and holds vectors written as points from the origin.
bool AreStillShared(const FoldedSheet* drawn, const FoldedSheet* shifts) {
  constexpr double kResolution = 1e-3, kGap = 0.9 * kResolution;
  const std::vector<Wall> walls[2] = {GetWalls(drawn[0]), GetWalls(drawn[1])},
                          ways[2] = {GetWalls(shifts[0]), GetWalls(shifts[1])};
  const auto getShift = [&](int side, size_t k, const VekMathPoint& place) {
    const Wall& wall = walls[side][k];
    auto [u, v] = GetPlaceInGrid(wall, place);
    u -= wall.i, v -= wall.j;
    const Polygon& c = ways[side][k].corners;
    const VekMathPoint origin;
    // Blends the shifts of the four corners. The weights add up to 1; in the middle of the wall
    // each is a quarter.
    return (c[0] - origin) * ((1 - u) * (1 - v)) + (c[1] - origin) * (u * (1 - v)) + (c[2] - origin) * (u * v) +
           (c[3] - origin) * ((1 - u) * v);
  };
  for (size_t a = 0; a < walls[0].size(); ++a)
    for (size_t b = 0; b < walls[1].size(); ++b) {
      const Wall &one = walls[0][a], &other = walls[1][b];
      if ((one.normal ^ other.normal).Norm() > kRounding) continue;
      if (std::fabs((other.corners[0] - one.corners[0]) * one.normal) > kRounding) continue;
      Polygon across = other.corners;
      if (one.normal * other.normal < 0) std::reverse(across.begin(), across.end());
      const Polygon common = Clip(across, one.corners, one.normal);
      const bool isShared = common.size() > 2 && GetArea(common) > kMeant * kMeant;
      for (const VekMathPoint& place : common) {
        const VekMathVector gap = getShift(0, a, place) - getShift(1, b, place);
        // Walls that share an area may slide along each other, so only the gap across their plane
        // counts. Where they merely touch, a gap in any direction parts them: a slide of 0.01
        // passes in the first case and fails in the second.
        if ((isShared ? std::fabs(gap * one.normal) : gap.Norm()) > kGap) return false;
      }
    }
  return true;
}

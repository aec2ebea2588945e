/*
 * Works out the common area of two polygons, the number of separate regions it falls into, and
 * whether the outlines touch. The constructor does all the work: it collects heights, cuts both
 * polygons into strips between them, intersects the strips and links the pieces of neighbouring
 * strips. Polygons must be simple, as the sides in a strip are paired off as entry and exit.
 * Either direction of the corners will do.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "ClashBodies.h"

// What two simple polygons have in common, by cutting the plane into horizontal strips between all heights at which
// anything happens. It shares no idea with what it checks.
struct PolygonOverlay {
  double area = 0;
  int areas = 0;  // that hang together by more than a point
  bool touches;   // outlines come within the tolerance

  // The distance is that of the outlines, so a polygon deep inside another has a common area but
  // does not touch.
  PolygonOverlay(const Polygon& a, const Polygon& b, double tolerance) : touches(GetDistance(a, b) <= tolerance) {
    std::vector<double> heights;
    for (const Polygon* one : {&a, &b})
      for (const VekMathPoint2D& p : *one) heights.push_back(p[1]);
    for (size_t i = 0; i < a.size(); ++i)
      for (size_t j = 0; j < b.size(); ++j)
        AddCrossing(a[i], a[(i + 1) % a.size()], b[j], b[(j + 1) % b.size()], heights);
    std::sort(heights.begin(), heights.end());

    struct Piece {
      double low[2], high[2];  // its ends at the lower and the upper side of the strip
      int area;
    };
    std::vector<Piece> below;
    std::vector<int> parents;
    const auto find = [&](int i) {
      while (parents[size_t(i)] != i) i = parents[size_t(i)];
      return i;
    };
    double last = -HUGE_VAL;
    for (size_t k = 0; k + 1 < heights.size(); ++k) {
      const double y0 = heights[k], y1 = heights[k + 1];
      // Heights that nearly coincide give no strip. last then stays at the top of the last strip
      // used, so the link below has to allow for a small gap.
      if (y1 - y0 < 1e-9) continue;
      const std::vector<Side> sidesA = GetSides(a, y0, y1), sidesB = GetSides(b, y0, y1);
      std::vector<Piece> here;
      for (size_t i = 0; i + 1 < sidesA.size(); i += 2)
        for (size_t j = 0; j + 1 < sidesB.size(); j += 2) {
          const Side& left = std::max(sidesA[i], sidesB[j]);
          const Side& right = std::min(sidesA[i + 1], sidesB[j + 1]);
          if (right.middle - left.middle < 1e-9) continue;
          // No side ends or crosses another within a strip, so each piece is a trapezoid and its
          // width at mid-height times the strip's height is its area.
          area += (right.middle - left.middle) * (y1 - y0);
          const int own = static_cast<int>(parents.size());
          parents.push_back(own);
          here.push_back({{left.low, right.low}, {left.high, right.high}, own});
          // Pieces are linked when they share more than a point of the common height. In an
          // upside-down U the legs are pieces 0 and 1; the crossbar, piece 2, becomes the parent
          // of both, which leaves one root and so one area.
          for (const Piece& one : below)
            if (y0 - last < 1e-8 && std::min(one.high[1], right.low) - std::max(one.high[0], left.low) > 1e-7)
              parents[size_t(find(one.area))] = find(own);
        }
      below = std::move(here);
      last = y1;
    }
    for (size_t i = 0; i < parents.size(); ++i) areas += parents[i] == static_cast<int>(i);
  }

  static double GetArea(const Polygon& a) {
    double area = 0;
    // Positive for counter-clockwise corners. A square of side 2 gives 0 + 4 + 4 + 0 = 8, halved
    // to 4.
    for (size_t i = 0; i < a.size(); ++i) area += (a[i] - a[0]) ^ (a[(i + 1) % a.size()] - a[0]);
    return area / 2;
  }
  static double GetDistance(const VekMathPoint2D& p, const Polygon& outline) {
    double least = HUGE_VAL;
    for (size_t i = 0; i < outline.size(); ++i) {
      const VekMathPoint2D& from = outline[i];
      const VekMathVector2D side = outline[(i + 1) % outline.size()] - from;
      // The clamp keeps the foot of the perpendicular on the side, so beyond an end the corner
      // counts.
      least = std::min(least, p.DistanceTo(from + std::clamp((p - from) * side / side.SquareNorm(), 0.0, 1.0) * side));
    }
    return least;
  }
  // Of outlines; 0 when they cross.
  static double GetDistance(const Polygon& a, const Polygon& b) {
    double least = HUGE_VAL;
    // Two sides that do not cross are closest at an end of one of them, so measuring the corners
    // both ways is enough. Crossing sides can have all their corners far away and are looked for
    // separately.
    for (const VekMathPoint2D& p : a) least = std::min(least, GetDistance(p, b));
    for (const VekMathPoint2D& p : b) least = std::min(least, GetDistance(p, a));
    std::vector<double> crossings;
    for (size_t i = 0; i < a.size(); ++i)
      for (size_t j = 0; j < b.size(); ++j)
        AddCrossing(a[i], a[(i + 1) % a.size()], b[j], b[(j + 1) % b.size()], crossings);
    return crossings.empty() ? least : 0;
  }

 private:
  struct Side {
    double middle, low, high;  // x
    bool operator<(const Side& other) const { return middle < other.middle; }
  };
  static std::vector<Side> GetSides(const Polygon& a, double y0, double y1) {
    std::vector<Side> sides;
    const double y = 0.5 * (y0 + y1);
    for (size_t i = 0; i < a.size(); ++i) {
      const VekMathPoint2D &from = a[i], &to = a[(i + 1) % a.size()];
      // Skips sides that do not pass the middle of the strip. Level sides are among them, so the
      // division below never meets a height of 0.
      if ((from[1] > y) == (to[1] > y)) continue;
      const auto at = [&](double h) { return from[0] + (h - from[1]) / (to[1] - from[1]) * (to[0] - from[0]); };
      sides.push_back({at(y), at(y0), at(y1)});
    }
    std::sort(sides.begin(), sides.end());
    return sides;
  }
  static void AddCrossing(const VekMathPoint2D& a, const VekMathPoint2D& b, const VekMathPoint2D& c,
                          const VekMathPoint2D& d, std::vector<double>& heights) {
    const double sine = (b - a) ^ (d - c);
    if (sine == 0) return;
    const double s = ((c - a) ^ (d - c)) / sine, t = ((c - a) ^ (b - a)) / sine;
    // Only crossings inside both sides count; at an end the height is that of a corner, which is
    // in the list already. The diagonals from (0, 0) to (4, 4) and from (0, 4) to (4, 0) give s =
    // t = 0.5 and a height of 2.
    if (s > 0 && s < 1 && t > 0 && t < 1) heights.push_back(a[1] + s * (b[1] - a[1]));
  }
};

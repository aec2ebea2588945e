#pragma once

#include <array>
#include <optional>
#include <vector>

#include "VekMathBox.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekSurLimits;
class VekSurface;
struct VekSmoothCell;

// A cell of a surface that lies in one plane and has four straight sides, as those of folded sheets do. Its parameters
// divide opposite sides evenly. It is evaluated by its own formula, also a hair beyond its sides: so no fold matters.
class VekFlatCell {
 public:
  // Nothing for other cells.
  static std::optional<VekFlatCell> Find(const VekSurface& surface, const VekSmoothCell& cell, double resolution);
  // The part of a NURBS surface within the limits, where all of its patches are one such cell, as those of an imported
  // plate are.
  static std::optional<VekFlatCell> FindWhole(const VekSurface& surface, const VekSurLimits& limits, double resolution);

  double GetLow(int d) const { return low_[d]; }
  double GetHigh(int d) const { return high_[d]; }
  double GetSpeed(int d) const { return across_[d].Norm() / (high_[d] - low_[d]); }  // in space, about
  const VekMathVector& GetNormal() const { return normal_; }                         // of unit length
  VekMathPoint GetCorner(int i) const;  // 0 to 3: around the cell, from the low end of both parameters along u
  double GetHeight(const VekMathPoint& place) const { return (place - origin_) * normal_; }  // above its plane
  VekMathPoint EvalPoint(const double* uv) const;
  void EvalDerivatives(const double* uv, VekMathVector& u, VekMathVector& v, VekMathVector& mixed) const;
  void Invert(const VekMathPoint& place, double* uv) const;       // the nearest place of the plane
  void Clamp(double* uv) const;                                   // into the cell
  void FindNearest(const VekMathPoint& place, double* uv) const;  // of the cell
  VekMathBox GetBox() const;
  bool IsParallelTo(const VekFlatCell& other) const;
  bool IsBent() const { return bend_ > 0; }
  double GetBend() const { return bend_; }  // how far the surface leaves the cell: less than the resolution

 private:
  bool SetCorners(const VekMathPoint (&corners)[4], double resolution);  // false where these tell no such cell

  double low_[2], high_[2];
  VekMathPoint origin_;
  VekMathVector across_[2], twist_;  // a place is origin + s across[0] + t across[1] + s t twist
  VekMathVector normal_;
  double bend_ = 0;
};

// Corners that are meant to be one may lie so far apart, in resolutions, as typing has put each of them beside its
// place.
inline constexpr double kOneCorner = 2;

// What two flat cells have in common. Places are (u1, v1, u2, v2).
struct VekFlatMeeting {
  using Place = std::array<double, 4>;
  struct Corner {
    Place x;
    int constant;  // the unknown that is constant from here to the next corner
  };
  struct Line {
    Place start, end;
  };
  // The area over which they are one, wider than a corner: with it on the left, as seen on the first cell. Then
  // there are no lines and points.
  std::vector<Corner> area;
  std::vector<Line> lines;    // in which they cross or touch
  std::vector<Place> points;  // the same; only when there are no lines

  // Nothing when they part too slowly to tell: as parts of finely divided land do, whose folds are faint.
  static std::optional<VekFlatMeeting> Find(const VekFlatCell& a, const VekFlatCell& b, double resolution);
};

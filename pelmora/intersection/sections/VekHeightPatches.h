#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "VekMathPoint.h"

class VekMathPlane;
class VekNurbsBiparData;
class VekSurface;
class VekSurLimits;

// The signed distance from a plane to a B-spline surface without weights, as a polynomial over each patch.
//
// A place is given in pieces: (2.5, 0) lies in the middle of the third piece along u, at the low border of v.
class VekHeightPatches {
 public:
  using Place = std::array<double, 2>;
  struct Piece {
    double low, high;                  // of the parameter
    int first = 0;                     // control point
    std::vector<double> blossom = {};  // from control points to coefficients over the piece
  };

  VekHeightPatches(const VekSurface& surface, const VekSurLimits& limits, const VekMathPlane& plane, double resolution);
  bool IsKnown() const { return spline_; }  // false for all other surfaces than B-splines without weights
  // Measures from a plane that lies higher by so much.
  void Lift(double by);
  int GetDegree(int d) const { return degree_[d]; }
  const std::vector<Piece>& GetPieces(int d) const { return pieces_[d]; }
  double GetNoise() const { return noise_; }  // smaller distances say nothing about the side
  // Bernstein coefficients, by u and then by v. Made at the first request, by one thread.
  const double* Get(int i, int j) const;
  bool MayReachPlane(int i, int j) const;  // within the resolution; next to no cost
  double Eval(const Place& x) const;
  // Coefficients along a line on which parameter `fixed` has a value, over a piece of the other one.
  void EvalLine(int fixed, double value, int piece, double* b) const;
  int FindPiece(int d, double x) const;
  Place GetParams(const Place& x) const;
  Place FindPlace(const Place& params) const;  // it may lie outside
  VekMathPoint EvalPoint(const Place& x) const;
  double GetLength(const Place& from, const Place& to) const { return EvalPoint(from).DistanceTo(EvalPoint(to)); }
  bool IsInside(const Place& x) const;
  bool IsOnBorder(const Place& x) const;
  // Steps that are one unit long in space, at right angles, the first one along a way. False where there are none.
  bool GetSteps(const Place& x, const Place& way, Place& along, Place& across) const;
  struct Spot {  // of a section
    VekMathPoint point;
    // The unit direction, with higher ground on its left. Zero where the surface passes the plane so flatly that it
    // doesn't tell.
    VekMathVector way;
  };
  Spot EvalSpot(const Place& x) const;
  // Moves a place across a way to where the surface passes the plane, no farther than given. False where it keeps to
  // one side.
  bool MoveToPlane(Place& x, const Place& way, double most) const;
  // A distance of so much is none, where nothing else decides.
  double GetHair() const { return 0.02 * resolution_; }
  // A contact that dips by no more than this is still one.
  double GetDip() const { return std::max(1e-5 * resolution_, 4 * noise_); }
  // The least distance that can be seen.
  double GetLeast() const { return std::max(1e-3 * resolution_, 4 * noise_); }

 private:
  void MeasurePoles();
  void MakePieces(int d, double low, double high);
  void Combine(int i, int j, double* b) const;

  const VekSurface& surface_;
  const VekNurbsBiparData* const spline_;  // null for other surfaces
  const double origin_[3], normal_[3];
  const double resolution_;
  double noise_ = 0;
  int degree_[2] = {}, rows_ = 0;  // of control points
  std::vector<double> heights_;    // of the control points
  std::vector<Piece> pieces_[2];
  mutable std::vector<double> patches_;
  mutable std::vector<char> isFilled_;
};

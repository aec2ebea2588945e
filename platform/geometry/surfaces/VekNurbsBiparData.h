#pragma once

#include <vector>

#include "VekKnotVector.h"

class VekGeometryReader;
class VekGeometryWriter;
class VekMathSetOfPoints;
struct VekBSpline;

// The definition of a B-spline surface: a knot vector for each direction, cartesian control points with v running
// fastest, and weights when rational.
struct VekNurbsBiparData {
  VekKnotVector u{1}, v{1};
  std::vector<double> points;   // x, y, z of control point (i, j), both from 0, at 3 * (i * GetCountV() + j)
  std::vector<double> weights;  // in the same order; empty when not rational

  VekNurbsBiparData() = default;
  // `weights` may be null when not rational. Counts that do not fit the knots, knots that do not increase and numbers
  // that are not finite raise the input error.
  VekNurbsBiparData(const VekKnotVector& u, const VekKnotVector& v, int isRational, const VekMathSetOfPoints& points,
                    const double* weights);

  int GetCountU() const { return static_cast<int>(points.size()) / 3 / GetCountV(); }
  int GetCountV() const { return v.GetNumberOfControlPoints(); }
  bool IsRational() const { return !weights.empty(); }
  size_t GetRank(int i, int j) const;  // of a control point, both from 1; raises when there is none
  // Counts that do not fit the knots, knots that do not increase and numbers that are not finite raise the input error.
  void Check() const;
  // Weights that are not above 0 make no surface of a model, although data to edit may hold them for a while.
  void CheckWeights() const;

  void Write(VekGeometryWriter& out) const;
  static VekNurbsBiparData Read(VekGeometryReader& in);

  // By the control points of the borders at which u (direction 1) or v (2) ends. False where these don't tell.
  bool IsPoint(int direction, bool isHigh, double length) const;  // all places of one lie within this length of another
  bool IsSeam(int direction, double length) const;                // no place of one is farther from that of the other

  // The same control points as a curve along one direction (1 = u, 2 = v) whose points are whole rows of the grid,
  // weighted when rational: every edit of a B-spline curve is one of the surface.
  VekBSpline GetRows(int direction) const;
  void SetRows(const VekBSpline& rows, int direction);
  VekKnotVector& GetKnots(int direction) { return direction == 1 ? u : v; }
  const VekKnotVector& GetKnots(int direction) const { return direction == 1 ? u : v; }
};

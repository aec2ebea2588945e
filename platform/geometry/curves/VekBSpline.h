#pragma once

#include <vector>

#include "PelmoraExport.h"

// A B-spline of any number of coordinates, as the NURBS edits of curves and surfaces need it: flat clamped knots and
// rows of coordinates. Rational data go in weighted, with the weight as a column, and all edits stay exact. A surface
// is a curve whose control points are whole rows of its grid.
struct PELMORA_EXPORT VekBSpline {
  int degree = 0;
  int width = 0;              // coordinates a control point
  std::vector<double> knots;  // flat, ends repeated degree + 1 times
  std::vector<double> poles;  // control point after control point

  int GetNumberOfPoles() const { return static_cast<int>(knots.size()) - degree - 1; }
  int GetMultiplicity(double knot) const;
  // The span [knots[i], knots[i + 1]) that holds t; the last one for the high end and beyond.
  int FindSpan(double t) const;
  void Eval(double t, double* row) const;

  void InsertKnot(double t, int times);  // never above multiplicity degree (degree + 1 at the ends)
  // Gives each value at least its multiplicity, within the bounds of InsertKnot. A value within `near` of a knot, also
  // of one put in before it, is that knot. False, and nothing changed, when one lies outside the ends.
  bool RaiseMultiplicities(const double* values, const int* multiplicities, int n, double near);
  // Onto other flat knots among which all present ones are.
  void Refine(std::vector<double> finer);
  void RaiseDegree(int by);
  // Removes the inner knot t once. `error` receives an upper bound of the change: the largest difference between
  // coordinates of control points that should agree. Returns false and changes nothing when it is above `allowed`.
  bool RemoveKnot(double t, double allowed, double* error = nullptr);
  // Whether RemoveKnot would bring an inner knot down to that multiplicity; looks at its neighbourhood only.
  bool IsReducible(double t, int multiplicity, double allowed) const;
  // The part between two values, which become the ends.
  VekBSpline Extract(double low, double high) const;
  void Reverse();  // low and high ends of the parameter stay
  // Control points of every non-empty span in Bezier form: (degree + 1) rows each.
  std::vector<double> GetBezierPoints() const;
  // Least squares on a dense sampling of this spline, on other knots of the same range: end points are kept, and the
  // derivatives at either end up to the given orders.
  VekBSpline Fit(int newDegree, const std::vector<double>& newKnots, int left, int right) const;
};

// The values of the degree + 1 basis functions that do not vanish on a span, and of their derivatives up to `order`:
// values[k * (degree + 1) + j] for derivative k of function span - degree + j.
PELMORA_EXPORT void VekBSplineBasis(const double* knots, int degree, int span, double t, int order, double* values);
// Changes Bezier points to those over [a, b], which need not lie in the unit interval. `width`: numbers for each point.
PELMORA_EXPORT void VekRestrictBezier(int degree, int width, double* points, double a, double b);

#pragma once

#include <memory>
#include <vector>

#include "VekCurveEquations.h"
#include "VekPublished.h"

class VekKnotVector;
class VekMathInterval;
class VekMathPoint;
class VekMathVector;
class VekNurbsData;
class VekTolerance;

// The arcs of a polynomial or rational curve, ready for evaluation: the one evaluator behind NURBS curves, spline
// curves, their counterparts in parameter planes, and laws.
//
// Each arc is expanded about its middle in a variable that runs from -1 to 1, where rounding stays near the size of the
// control polygon; above degree 9 it is evaluated from its Bezier points. One that stands still at an end is expanded
// there. Rational arcs are expanded relative to one of their points, so that small weights far from the origin of space
// cost no digits. One to three coordinates, with a common denominator when rational. Immutable.
class VekPolynomialArcs : public VekRetirable {
 public:
  // From the Bezier points of every arc: (degree + 1) rows of the coordinates, followed by the weight when rational,
  // each coordinate then multiplied by it.
  VekPolynomialArcs(const VekKnotVector& knots, int degree, int coordinates, bool isRational,
                    std::vector<double> bezierPoints);
  static std::unique_ptr<VekPolynomialArcs> FromNurbs(const VekNurbsData& data);

  // The arcs of origin + first coordinate * a + second coordinate * b in space.
  std::unique_ptr<VekPolynomialArcs> CreateLinearImage(const VekMathPoint& origin, const VekMathVector& a,
                                                       const VekMathVector& b) const;

  int GetDegree() const { return degree_; }
  int GetCoordinates() const { return coordinates_; }
  bool IsRational() const { return isRational_; }
  int GetFirstArc() const { return firstArc_; }
  int GetNumberOfArcs() const { return static_cast<int>(spans_.size()); }

  // A row of coordinates for each order asked for (bits 1 to 32 for orders 0 to 5), in its fixed place; lower orders
  // are written, too. An arc that does not exist counts as the nearest one.
  void Eval(int arc, double local, int orders, double* rows) const;
  // n values; the rows of one value follow each other without gaps.
  void EvalMany(int arc, const double* local, int n, int orders, double* out) const;
  // Enclosures over a stretch of an arc, for the orders asked for.
  void EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const;
  // Lowest and highest value of each coordinate over a stretch of an arc, tight to 1 % of its size.
  void GetRange(int arc, double low, double high, double* lows, double* highs) const;
  void GetArcRange(int arc, double* lows, double* highs) const;  // of a whole arc, remembered
  const double* GetBezierPoints(int arc) const { return bezier_.data() + Rank(arc) * size_t(degree_ + 1) * width_; }
  double GetSpan(int arc) const { return spans_[Rank(arc)]; }
  // Polynomials of the local values, or quotients of them; the whole curve piecewise. Where power coefficients would
  // lose digits that count, the functions keep the Bezier points.
  std::unique_ptr<VekCurveEquations> CreateEquations(const VekTolerance& tolerance) const;
  // Power coefficients in the local value: (degree + 1) numbers for each column (coordinates, then the weight).
  void GetPowerCoefficients(int arc, double* coefficients) const;

 private:
  VekPolynomialArcs(const VekPolynomialArcs& model, int coordinates, std::vector<double> bezierPoints);
  void ExpandAboutMiddles();
  bool IsSamePoint(const double* arc, int i) const;
  double GetOrigin(size_t rank) const { return places_.empty() ? 1 : places_[rank]; }
  void EvalRows(size_t rank, double local, int order, double* rows) const;
  // Rational Bezier points of one arc as places relative to an origin.
  void MakeRelative(const double* from, const double* origin, double* to) const;
  bool HasSoundPowers(int arc, double unit) const;
  size_t Rank(int arc) const {
    const int last = GetNumberOfArcs() - 1, i = arc - firstArc_;
    return size_t(i < 0 ? 0 : i > last ? last : i);
  }
  int degree_, coordinates_, width_;  // width: coordinates and weight
  bool isRational_;
  int firstArc_;
  std::vector<double> knots_, spans_;  // one knot more than arcs
  std::vector<double> bezier_;         // by arc, control point, column
  std::vector<double> centred_;        // by arc, power, column
  std::vector<double> places_;         // what arcs are expanded about, as 2x: empty when always the middle, 1
  std::vector<double> origins_;        // of rational arcs in `centred_`, by arc and coordinate
  VekPublished<std::vector<double>> ranges_;
};

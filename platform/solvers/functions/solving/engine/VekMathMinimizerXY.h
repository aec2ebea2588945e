#pragma once

#include "VekMathDiagnostic.h"
#include "VekMathSmallArray.h"
#include "VekMathUnits.h"

class VekMathAttrList;
class VekMathFunctionXY;
class VekMathInterval2D;
class VekMathSetOfPointsND;
struct VekMathBernsteinXY;

// The global search behind MinimizeFunctionXY (sign 1) and MaximizeFunctionXY (sign -1).
//
// A function with a Bernstein form is searched by halving the box: parts are dropped when the coefficients show that no
// minimum lies there, and are not divided further when they show that there is only one. So no minimum is missed. Other
// functions are interpolated in as many parts as their waves need. Those with kinks are searched from a grid of
// samples. Every candidate ends in a descent on the function itself.
class VekMinimizerXY {
 public:
  static VekMathDiagnostic Minimize(const VekMathFunctionXY&, const VekMathInterval2D&, VekMathSetOfPointsND& minima,
                                    const VekMathAttrList*, double sign);

  // Chooses among minima, sorts them and puts them into a set: shared with searches that find them by other means.
  class Selection {
   public:
    Selection(const VekMathFunctionXY&, const double low[2], const double high[2], const VekMathAttrList*, double sign);
    // Descends from the candidate, and keeps the place reached unless it is already there.
    void Add(double x, double y);
    // Keeps the point as it is.
    void AddReached(double x, double y, double value, const double gradient[2], const double hessian[3]);
    // Keeps the point without a descent, whatever its slopes are: an end of a stretch of equal minima.
    void AddAsIs(double x, double y);
    void SetNoise(double noise) { noise_ = noise; }  // differences of values that are rounding
    double GetLimit() const { return limit_; }
    void Deliver(VekMathSetOfPointsND& minima);
    double GetBound() const;  // candidates that stay above it are of no interest
    bool Respects(double value) const { return !(value > limit_ + 0x1p-50 * (limit_ < 0.0 ? -limit_ : limit_)); }
    bool WantsBest() const { return best_; }
    void SetIncomplete() { isComplete_ = false; }  // a search ended before its proof
    bool IsComplete() const { return isComplete_; }
    double GetValueUnit() const { return valueUnit_; }
    bool IsDefined(double value) const { return VekMathUnits::IsDefined(value, valueUnit_); }

   private:
    struct Point {
      double x, y, value;
    };
    const VekMathFunctionXY& f_;
    const double valueUnit_;
    bool IsSameMinimum(const Point& a, const Point& b) const;
    double low_[2], high_[2], sign_, limit_, least_, noise_ = 0.0;
    bool best_, interior_, valuesOnly_, isComplete_ = true;
    VekMathSetOfPointsND* special_;
    VekMathSmallArray<Point, 16> points_;
  };

 private:
  static void SearchForm(const VekMathBernsteinXY&, const double low[2], const double high[2], double sign,
                         bool relentless, Selection&);
  // `halvings` are allowed, of which the first `forced` are made in any case.
  static bool SearchInterpolation(const VekMathFunctionXY&, const double low[2], const double high[2], double sign,
                                  int points, int halvings, int forced, Selection&, double& least, double& most);
  // Finer waves than those of so many halvings are not followed: the diagnostic tells that minima may be missing.
  static constexpr int kMostHalvings = 7;
  static void FindHalvings(const VekMathFunctionXY&, const double low[2], const double high[2], const Selection&,
                           int& least, int& most);
  static void SearchGrid(const VekMathFunctionXY&, const double low[2], const double high[2], const VekMathAttrList*,
                         double sign, Selection&, double& least, double& most);
  static void SearchDirectly(const VekMathFunctionXY&, const double low[2], const double high[2], double sign,
                             Selection&);
};

#pragma once

#include <vector>

#include "PelmoraExport.h"

class VekCurve;
class VekMathInterval;

// Finds places at which a vector that depends on one value vanishes and turns round.
class VekCuspSearch {
 public:
  virtual ~VekCuspSearch() = default;

 protected:
  explicit VekCuspSearch(int dimension) : dimension_(dimension) {}
  // Bounds of the vector and of its derivative between two values.
  virtual void Eval(double low, double high, VekMathInterval* vector, VekMathInterval* slope) const = 0;
  virtual double GetNear() const = 0;  // which length of the vector is none

  // Appends the places between two values, in increasing order. The ends of the range are none.
  void Search(double low, double high);

  double low_ = 0, high_ = 0;  // the range, which has one formula
  std::vector<double> found_;
  static constexpr double kAtEnd = 1e-12;  // of the range

 private:
  double GetLength(double at) const;
  void AddTurn(double low, double high, const double* direction);

  const int dimension_;
};

// Appends the places strictly between two local values of an arc at which the curve stands still and turns back, as in
// a cusp. In increasing order.
PELMORA_EXPORT void VekFindCusps(const VekCurve& curve, int arc, double low, double high, std::vector<double>& cusps);

#pragma once

#include "VekMathInterval.h"

// The box of N intervals in which systems are solved and marched. It is copied into equations and used at every step of
// a march, so it allocates nothing up to dimension 8. Coordinates count from 0; all [0, 0] at first.
class PELMORA_EXPORT VekMathIntervalND : public VekPooled {
 public:
  explicit VekMathIntervalND(int dim);
  VekMathIntervalND(int dim, const double* bounds);  // low0, high0, low1, high1 ...
  VekMathIntervalND(const VekMathIntervalND& other);
  VekMathIntervalND& operator=(const VekMathIntervalND& other);  // dimension included
  virtual ~VekMathIntervalND();

  int GetDimension() const { return dim_; }
  double GetMin(int i) const { return bounds_[2 * i]; }
  double GetMax(int i) const { return bounds_[2 * i + 1]; }
  void SetMin(int i, double low) { bounds_[2 * i] = low; }
  void SetMax(int i, double high) { bounds_[2 * i + 1] = high; }
  VekMathInterval GetInterval(int i) const { return {GetMin(i), GetMax(i)}; }
  void SetInterval(int i, const VekMathInterval& x) { SetMin(i, x.GetMin()), SetMax(i, x.GetMax()); }
  void SetCoords(const double* bounds);

  double Width() const;  // the SUM of the N lengths
  void Center(double* x) const;
  // Closed; the tolerance is absolute and the same for every coordinate.
  int ContainsPoint(const double* x, double tolerance = 0) const {
    for (int i = 0; i < dim_; ++i)
      if (!(x[i] >= GetMin(i) - tolerance && x[i] <= GetMax(i) + tolerance)) return 0;
    return 1;
  }
  double MinSquareDistance(const double* x, double* nearest) const;  // `nearest` may be x itself

  // Finds where the segment from a, which is inside, to b leaves the box. Returns 1 when it does, with the fraction t
  // of the segment and face = 2 * coordinate + (0 low, 1 high); of several faces the lowest coordinate's. A point that
  // lies on a face and moves inwards does not leave there.
  virtual int Intersection(const double* a, const double* b, double& t, int& face) const;
  // Where the whole line x0 + t * dir enters and leaves the box: 2 crossings, t ascending, or 0.
  int Intersection(const double* x0, const double* dir, double* t, int* faces) const;

 private:
  void Adopt(int dim);  // room for `dim` intervals; their values are not set
  static constexpr int kInside = 8;
  int dim_ = 0;
  double* bounds_ = own_;  // own_, or the heap above dimension 8
  double own_[2 * kInside];
};

#pragma once

#include "VekMathPoint.h"

class VekMathLine;
class VekMathPlane;

// A box along the axes, used above all to reject. Boxes and forms that touch within the tolerance always "meet": a
// wrong "apart" would lose a solution for good, a wrong "meet" only costs time.
//
// The empty box is the empty set: it meets nothing, contains nothing, its volume is 0, its distance VekMathInfinite,
// Inflate leaves it empty. Callers for whom an empty box means "no box" must check IsEmpty first.
class PELMORA_EXPORT VekMathBox : public VekPooled {
 public:
  VekMathBox() = default;                                    // empty
  VekMathBox(const VekMathPoint& a, const VekMathPoint& b);  // any two opposite corners

  int IsEmpty() const { return empty_; }
  void SetEmpty() { *this = VekMathBox(); }
  void GetExtremities(double& xl, double& xh, double& yl, double& yh, double& zl, double& zh) const {
    xl = low_[0], xh = high_[0], yl = low_[1], yh = high_[1], zl = low_[2], zh = high_[2];
  }
  void GetLimits(double* six) const { GetExtremities(six[0], six[1], six[2], six[3], six[4], six[5]); }
  void SetExtremities(double xl, double xh, double yl, double yh, double zl, double zh);
  void GetLow(VekMathPoint& low) const { low.SetCoord(low_); }
  void GetHigh(VekMathPoint& high) const { high.SetCoord(high_); }
  VekMathPoint GetBoxCenter() const;
  double Volume() const;

  void Inflate(double length);  // on every side; a negative length that is too large leaves the centre
  void AddInside(const VekMathPoint&);
  void AddInside(const VekMathBox&);
  int SetToIntersection(const VekMathBox&);  // 0 and empty when apart

  int IsContaining(const VekMathPoint& p, double tol = 0) const;
  int ContainsPoint(const VekMathPoint& p, double tol = 0) const { return IsContaining(p, tol); }
  int IsContaining(const VekMathBox&, double tol = 0) const;
  int IsIntersecting(const VekMathBox&, double tol = 0) const;
  int IsIntersecting(const VekMathLine&) const;
  int IsIntersecting(const VekMathPoint& a, const VekMathPoint& b) const;  // the segment
  int IsIntersecting(const VekMathPlane&) const;
  // Whether some translation of the first box along +-dir meets the second one: exact, by the boxes' shadows.
  static int IsIntersectingAlongDir(const VekMathBox&, const VekMathBox&, const VekMathVector& dir, double tol);

  double SquareDistanceTo(const VekMathBox&) const;
  double SquareDistanceTo(const VekMathPoint&) const;
  double SquareDistanceToFarthest(const VekMathPoint&) const;  // to the corner that is farthest off; 0 of no box

 private:
  double low_[3] = {0, 0, 0}, high_[3] = {0, 0, 0};
  int empty_ = 1;
};

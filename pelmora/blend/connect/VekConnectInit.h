#pragma once

#include "VekMathSetOfPointsND.h"
#include "VekOzmVirtual.h"

class VekMathFunctionX;
class VekSoftwareConfiguration;

// A stretch of a curve in the parameter plane of a support: u(w) and v(w), borrowed, for w from low to high.
struct VekSupportLine {
  const VekMathFunctionX *u = nullptr, *v = nullptr;
  double low = 0, high = 0;
};

// Finds places where a blend begins: points of its equation with one more condition, such as a contact on a border.
class VekConnectInit : public VekOzmVirtual {
 public:
  VekConnectInit(int dimension, VekSoftwareConfiguration* configuration)
      : points_(dimension), configuration_(configuration) {}

  virtual void SetLine(const VekSupportLine&) {}      // the condition, where it is a contact on a line
  virtual void Run() = 0;                             // replaces the points by all there are
  virtual bool Reconverge(double*) { return false; }  // moves a point nearby onto a solution; false: it stays

  const VekMathSetOfPointsND& GetInits() const { return points_; }

 protected:
  VekMathSetOfPointsND points_;
  VekSoftwareConfiguration* configuration_;
};

#pragma once

#include "VekPooled.h"

// The function to be approximated: a function of one parameter whose value is a row of components, each a number, a
// point of a plane or a point in space.
class VekFrFApproxFunctionX : public VekPooled {
 public:
  virtual ~VekFrFApproxFunctionX() = default;
  VekFrFApproxFunctionX() = default;
  VekFrFApproxFunctionX(const VekFrFApproxFunctionX&) = delete;
  VekFrFApproxFunctionX& operator=(const VekFrFApproxFunctionX&) = delete;

  virtual int GetNumberOfComponents() const { return 1; }
  virtual int GetComponentDimension() const = 0;  // 1, 2 or 3, the same for all
  int GetDimension() const { return GetNumberOfComponents() * GetComponentDimension(); }

  // Where the formula changes at t, `side` reports which one counts: kStart that of the stretch that starts at t, kEnd
  // that of the stretch that ends there. Null rows are not wanted.
  enum Side { kStart = -1, kEnd = 1 };
  virtual void Eval(double t, Side side, double* value, double* first, double* second) = 0;
  virtual void EvalAt(int n, const double* t, double* values);  // row after row

  // The distance between two values of one component, measured where the tolerance is: for some functions in space.
  virtual double Distance(int component, const double* a, const double* b) const;
  // The error of a value by a second criterion, relative to the allowed one; 1 or more makes a cut. Negative: there is
  // no second criterion.
  virtual double SecondaryErrorRatio(const double* /*value*/) const { return -1.0; }
  // How far from the ends of an arc a cut must stay, in the parameter.
  virtual double GetCutMargin(double /*low*/, double /*high*/) { return 0.0; }
  // Arcs whose ends lie closer than this are not cut.
  void SetInternalMinLength(double length) { minLength_ = length; }
  double GetInternalMinLength() const { return minLength_; }

 private:
  double minLength_ = 0;
};

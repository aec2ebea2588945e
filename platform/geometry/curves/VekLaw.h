#pragma once

#include <memory>
#include <vector>

#include "VekCurveEquations.h"
#include "VekGeometry.h"
#include "VekPublished.h"

class VekMathFunctionX;

// A real function of one parameter over [p(0), p(n-1)], cut at n constraint parameters into n - 1 arcs. Constraints
// count from 0, arcs from 1. Outside its limits, a law continues its end arcs; a closed one repeats itself.
class PELMORA_EXPORT VekLaw : public VekGeometry {
 public:
  static constexpr unsigned kType = 0x10000001;
  int IsATypeOf(unsigned type) const override { return type == kType || VekGeometry::IsATypeOf(type); }
  ~VekLaw() override;

  void GetLimits(double& start, double& end) const { start = params_.front(), end = params_.back(); }
  int GetNumberOfConstraints() const { return static_cast<int>(params_.size()); }
  double GetConstraintParam(int i) const;
  void GetConstraintParams(double*& params, int& n) const;  // a new array, the caller's to delete[]
  int GetConstraintIndex(double t) const;                   // the constraint at t, else the last one before it
  int GetArc(double t) const;                               // 1 ... n - 1

  double Eval(double t) const;
  double EvalFirstDeriv(double t) const;
  double EvalSecondDeriv(double t) const;
  // Functions of the global parameter, and of the local value t - p(arc - 1) on one arc. Polynomial definitions give
  // polynomials; several arcs give a piecewise function. They stay valid as long as those of curves.
  const VekMathFunctionX* GetFunctionX() const;
  const VekMathFunctionX* GetArcFunctionX(int arc) const;
  void GetValueRange(double& min, double& max) const;  // true extrema over the limits
  void GetEndValues(double& first, double& last) const;
  virtual int IsPeriodic() const { return 0; }

  virtual VekLaw* CopyInto(VekGeoFactory* factory) const = 0;  // scale option included
  double GetFactor() const { return 1; }                       // values hold every scaling already
  // Set and get the powers with which lengths enter the parameter and the value, and a mark of the caller. The query
  // returns 0 when they were never set.
  void SetScaleOption(int paramExponent, int valueExponent, int mark);
  int GetScaleOption(int& paramExponent, int& valueExponent, int& mark) const;
  virtual void ScaleParams(double f);  // the law at t becomes the former one at t / f; f above 0
  virtual void ScaleValues(double f) = 0;

 protected:
  VekLaw(VekGeoFactory* holder, std::vector<double> params);  // params that do not increase raise the input error
  static void RequireFinite(double value);                    // raises it, too
  // One function for each arc, in its local value; the function of the whole law is made of them.
  virtual std::vector<std::unique_ptr<VekMathFunctionX>> CreateArcs() const = 0;
  void Changed();
  void OnUnlocked() const override;
  // Parameters and scale option. A scaled copy of a model does not scale its laws. Callers do that, with the exponents
  // that they have stored, but not to laws of fillets and drafts: these remember the unit in which to read theirs.
  void WriteCommon(VekGeometryWriter& out) const;
  static std::vector<double> ReadParams(VekGeometryReader& in);
  VekLaw* ReadScaleOption(VekGeometryReader& in);  // returns this
  template <class T>
  T* WithOptionOfThis(T* copy) const {
    static_cast<VekLaw*>(copy)->CopyScaleOption(*this);
    return copy;
  }

  std::vector<double> params_;

 private:
  void CopyScaleOption(const VekLaw& model);
  const VekCurveEquations& GetFunctions() const;
  VekPublished<VekCurveEquations> functions_;
  mutable std::vector<std::unique_ptr<const VekRetirable>> retired_;
  int scaleOption_[3] = {}, hasScaleOption_ = 0;  // parameter exponent, value exponent, mark
};

#pragma once

#include "VekMathDiagnostic.h"
#include "VekMathInterval.h"
#include "VekOzmVirtual.h"

class VekMathAttrList;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// t -> n values, such as a curve in space or in a parameter plane. It can sample itself.
class PELMORA_EXPORT VekMathVectorialFunctionX : public VekOzmVirtual {
 public:
  VekMathVectorialFunctionX(VekSoftwareConfiguration*, int dimension, const VekTolerance&);
  virtual bool IsOption(int options) const;

  // Samples from one end to the other, both included exactly, so close that the quintic between neighbours leaves the
  // function by less than the sag. A VekMathAttrRepartition gives sag, steps and direction (-1 delivers decreasing
  // parameters); "StopParam" points to a 1-D set of parameters, in walking order, that are sampled exactly. Empties
  // both sets first. 0 on success.
  virtual int Sample(const VekMathInterval&, VekMathSetOfPointsND& values, VekMathSetOfPointsND& params,
                     const VekMathAttrList* = nullptr);
  // The same; a class that must be evaluated in walking order overrides it.
  virtual int SampleStepByStep(const VekMathInterval&, VekMathSetOfPointsND& values, VekMathSetOfPointsND& params,
                               const VekMathAttrList* = nullptr);
  virtual int GetDiagnostic() const;  // of the last sampling

  virtual void Eval(const double& t, double* f, double* df, double* d2f) const;
  virtual void Eval(const double& t, double* f, double* df) const;
  virtual void Eval(const double& t, double* f) const = 0;
  // By default differences of the values, taken inside _Domain while sampling.
  virtual void EvalFirstDeriv(const double& t, double* df) const;
  virtual void EvalSecondDeriv(const double& t, double* d2f) const;
  virtual void EvalDeriv(const double& t, double* df, double* d2f) const;

  int GetDimension() const { return _Dimension; }
  void SetOKScaleReviewed() {}  // accepted; changes nothing

 protected:
  VekMathInterval _Domain;  // what is being sampled; (0, 0) when unknown
  int _Dimension;
  int _Diagnostic = 0;
  VekSoftwareConfiguration* _Config;
  const VekTolerance* _TolObject;
};

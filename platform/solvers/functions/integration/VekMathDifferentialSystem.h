#pragma once

#include "VekMathSmallArray.h"
#include "VekOzmVirtual.h"

class VekMathIntervalND;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// dY/ds = F(Y, s), marched by a pair of embedded formulas of orders 5 and 4 with a continuous output between the steps.
class PELMORA_EXPORT VekMathDifferentialSystem : public VekOzmVirtual {
 public:
  VekMathDifferentialSystem(int dimension, const VekTolerance&, VekSoftwareConfiguration*);
  virtual int Eval(const double* Y, double s, double* dY) = 0;  // not 0: undefined there, and the step is shortened
  virtual int ComputeNextPoint(double s, const double* Y, const double* dY);  // after each step; 32 ends the march
  virtual void GetTolerances(double& first, double& second) const;  // absolute and relative error allowed to a step
  virtual void BoundStep(const double* Y, double& maxStep) const;

  // Marches from *s0 to s1 (either way), or to where the leading unknowns leave the domain (may be null). The sets are
  // emptied and receive every step, the start and the exact end included. Each output parameter is one at which Eval
  // was called with that very s. 0: arrived at s1 or on the border; 32: ended by ComputeNextPoint; 4: bad input; 7:
  // step budget used up; 9: no step is short enough. The points reached stay in the sets.
  int Solve(const double* Y0, double* s0, double s1, const VekMathIntervalND* domain, VekMathSetOfPointsND& states,
            VekMathSetOfPointsND& parameters, VekMathSetOfPointsND& derivatives);
  void SetMaxStep(double max, double min);
  void SetSafeLastStep();  // the last two steps share what is left, so that none is tiny
  bool IsScaled() const;   // the tolerance's scale is not 1
  int GetDimension() const { return _Dimension; }

 protected:
  int _Dimension;
  const VekTolerance* _TolObject;
  VekSoftwareConfiguration* _Config;
  const VekMathIntervalND* _Domain = nullptr;  // of the march under way
  double _MaxStep = 0.0, _MinStep = 0.0;       // 0: none
  bool _SafeLastStep = false;
};

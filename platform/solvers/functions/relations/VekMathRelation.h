#pragma once

#include "VekOzmVirtual.h"

class VekMathInterval;
class VekMathMxNMatrix;

// Equations between the unknowns common to all relations (interior) and unknowns of this relation's own (exterior),
// such as the parameter of a contact on a curve.
class PELMORA_EXPORT VekMathRelation : public VekOzmVirtual {
 public:
  virtual const char* IsA() const;
  virtual bool IsAKindOf(const char* name) const;
  virtual int GetInteriorDimension() const = 0;
  virtual int GetExteriorDimension() const;                // 0
  virtual VekMathInterval GetExteriorDomain(int i) const;  // [0, 0]
  virtual bool IsLinear() const;                           // false; a linear relation has a constant Jacobian
  virtual void Eval(const double* interior, const double* exterior, double* residuals, VekMathMxNMatrix* J) const;
  virtual void Eval(const double* interior, const double* exterior, double* residuals) const = 0;
  // A row for each equation; columns: interior unknowns, then the relation's own. By default from differences.
  virtual void EvalJacobian(const double* interior, const double* exterior, VekMathMxNMatrix* J) const;
  virtual int GetNumberOfEquations() const;  // one, and one more for each unknown of its own
};

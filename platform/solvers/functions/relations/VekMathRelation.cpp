/*
 * Supplies the defaults of a relation, so that a derived class need only give its interior
 * dimension and its residuals. The Jacobian then comes from central differences, which call the
 * residual-only Eval twice for each unknown, interior ones first.
 */
#include "VekMathRelation.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "VekMathInterval.h"
#include "VekMathMxNMatrix.h"
#include "VekMathSmallArray.h"
#include "VekOzmnull.h"

const char* VekMathRelation::IsA() const { return "VekMathRelation"; }

bool VekMathRelation::IsAKindOf(const char* name) const {
  return name && (std::strcmp(name, IsA()) == 0 || std::strcmp(name, "VekMathRelation") == 0);
}

int VekMathRelation::GetExteriorDimension() const { return 0; }

VekMathInterval VekMathRelation::GetExteriorDomain(int) const { return VekMathInterval(); }

bool VekMathRelation::IsLinear() const { return false; }

void VekMathRelation::Eval(const double* interior, const double* exterior, double* residuals,
                           VekMathMxNMatrix* J) const {
  Eval(interior, exterior, residuals);
  EvalJacobian(interior, exterior, J);
}

void VekMathRelation::EvalJacobian(const double* interior, const double* exterior, VekMathMxNMatrix* J) const {
  if (!J) return VekOzmnull();
  const int n = GetInteriorDimension(), m = GetExteriorDimension(), equations = GetNumberOfEquations();
  VekMathSmallArray<double, 8> x(interior, n), t(exterior, m), above(equations), below(equations);
  for (int k = 0; k < n + m; ++k) {
    double& moved = k < n ? x[k] : t[k - n];
    // The step grows with the unknown, 1e-5 at 0.5 but 1e-2 at 1000, so that it is not lost in
    // rounding.
    const double at = moved, h = 1e-5 * std::max(1.0, std::fabs(at));
    moved = at + h;
    Eval(x.Data(), t.Data(), above.Data());
    moved = at - h;
    Eval(x.Data(), t.Data(), below.Data());
    // The saved value is put back, as subtracting h again could leave a rounding error in the
    // later columns.
    moved = at;
    for (int i = 0; i < equations; ++i) J->SetCoef(i, k, (above[i] - below[i]) / (2.0 * h));
  }
}

int VekMathRelation::GetNumberOfEquations() const { return 1 + GetExteriorDimension(); }

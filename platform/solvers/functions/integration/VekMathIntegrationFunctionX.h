#pragma once

#include "VekMathIntegration.h"

class VekMathFunctionX;

// The integral of a function of one variable, which it borrows.
class PELMORA_EXPORT VekMathIntegrationFunctionX : public VekMathIntegration {
 public:
  VekMathIntegrationFunctionX(VekSoftwareConfiguration*, const VekMathFunctionX&);
  void Eval(const double& t, double* values) const override;

 private:
  const VekMathFunctionX& f_;
};

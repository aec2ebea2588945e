#include "VekConnectEquation.h"

#include "VekTolerance.h"

VekConnectEquation::VekConnectEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                       int unknowns)
    : VekMathImplicitSystem(configuration, unknowns, tolerance), nullLength_(tolerance.Resolution()) {}

bool VekConnectEquation::IsNull(const double*, const double* f, double& norm, const VekMathNxNFullMatrix*) {
  norm = 0;
  for (int i = 0; i + 1 < dimension_; ++i) norm += f[i] * f[i];
  if (norm <= tolerance_->SquareEpsg()) {
    norm = 0;
    return true;
  }
  return norm <= nullLength_ * nullLength_;
}

int VekConnectEquation::GetTangentOrientation(int, const double*, const double*) const { return 1; }

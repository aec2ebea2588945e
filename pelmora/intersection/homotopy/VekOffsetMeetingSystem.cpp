/*
 * Shared tests that tell whether a system is solved: the residuals are measured by their sum of
 * squares, without a root, so the limits are squares too.
 */
#include "pelmora/intersection/VekOffsetMeetingSystem.h"

#include "VekMathNxNFullMatrix.h"
#include "VekTolerance.h"

VekOffsetMeetingSystem::VekOffsetMeetingSystem(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                               int n)
    : VekMathSystem(configuration, tolerance, n), kept_(configuration) {}

double VekOffsetMeetingSystem::Measure(const double* f) const {
  double square = 0;
  for (int i = 0; i < GetDimension(); ++i) square += f[i] * f[i];
  return square;
}

bool VekOffsetMeetingSystem::IsNull(const double*, const double* f, double& norm, const VekMathNxNFullMatrix*) {
  norm = Measure(f);
  return norm < GetTolerance().SquareResolution();
}

// Far from the origin of the parameters rounding alone leaves more.
bool VekOffsetMeetingSystem::IsRoot(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix*) {
  norm = Measure(f);
  const double scale = GetTolerance().Scale(), length = 100 * GetTolerance().MinLength();
  double size = scale;
  for (int i = 0; i < GetDimension(); ++i) size += x[i] * x[i];
  // The limit grows with the parameters: at x = 0 it is length squared, and where the squares of x
  // add up to 3 * scale it is four times that.
  return norm < length * length * size / scale;
}

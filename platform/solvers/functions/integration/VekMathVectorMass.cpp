/*
 * Evaluates a parametric surface at one point and turns its position and first derivatives into
 * eleven integrand values. Positions are taken relative to the mean point, and the cross product
 * of the derivatives supplies the surface element. The integrator calls Eval at many points, so
 * the decomposition must be chosen before.
 */
#include "VekMathVectorMass.h"

#include <cmath>

#include "VekMathFunctionXY.h"
#include "VekMathParts.h"

VekMathVectorMass::VekMathVectorMass(VekSoftwareConfiguration*, const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                                     const VekMathFunctionXY* Z, VekMathPoint mean, bool surfacic,
                                     const VekMathFunctionX* outer)
    : S_{X, Y, Z}, mean_(mean), surfacic_(surfacic), outer_(outer) {
  for (const VekMathFunctionXY*& s : S_)
    if (!s) {
      VekOzmnull();
      VekMathGetNeutralPart(s);
    }
}

void VekMathVectorMass::DecompositionAlongV() { alongV_ = true; }

void VekMathVectorMass::Eval(double inner, double outer, double values[kSize]) const {
  // Only the parameters change roles: the cross product stays du by dv, so the normal does not
  // turn with the decomposition.
  const double u = alongV_ ? outer : inner, v = alongV_ ? inner : outer;
  double p[3], du[3], dv[3], mean[3];
  for (int i = 0; i < 3; ++i) S_[i]->Eval(u, v, VekEvalUpToFirst, &p[i], &du[i], &dv[i], nullptr, nullptr, nullptr);
  mean_.GetCoord(mean);
  const double x = p[0] - mean[0], y = p[1] - mean[1], z = p[2] - mean[2];
  const double nx = du[1] * dv[2] - du[2] * dv[1], ny = du[2] * dv[0] - du[0] * dv[2],
               nz = du[0] * dv[1] - du[1] * dv[0];
  // The volume element is a signed column from the plane z = mean[2] to the surface: where z is
  // positive and the normal points down, it subtracts.
  const double area = std::sqrt(nx * nx + ny * ny + nz * nz), element = surfacic_ ? area : z * nz;
  values[0] = element;
  values[1] = x * element, values[2] = y * element;
  values[4] = x * x * element, values[5] = y * y * element, values[9] = x * y * element;
  values[10] = area;
  // Below the surface the powers of z are integrated along z first.
  values[3] = surfacic_ ? z * area : z * element / 2.0;
  // With z = 3 and nz = 2 the element is 6, and this gives 9 * 6 / 3 = 18, twice the integral of
  // z² from 0 to 3.
  values[6] = surfacic_ ? z * z * area : z * z * element / 3.0;
  values[7] = surfacic_ ? y * z * area : z * y * element / 2.0;
  values[8] = surfacic_ ? x * z * area : z * x * element / 2.0;
}

/*
 * Sets four equations for five unknowns: three bring together the centres found from either
 * contact, one puts the place in the plane of the section. One Eval serves values and derivatives,
 * and either output may be null. Chordal fillets take their matrix from the base class instead.
 */
#include "VekNonAdjacentInitFacesSystem.h"

#include <algorithm>
#include <cmath>

#include "VekMathNxNFullMatrix.h"
#include "VekOzmVersionLevels.h"
#include "VekSectionPlane.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectTool.h"

VekNonAdjacentInitFacesSystem::VekNonAdjacentInitFacesSystem(VekSoftwareConfiguration* configuration,
                                                             const VekBlendSide& first, const VekBlendSide& second,
                                                             const VekMathVector& place, int toolType,
                                                             const VekTolerance& tolerance)
    : VekMathImplicitSystem(configuration, 5, tolerance), sides_{first, second}, place_(place), toolType_(toolType) {}

void VekNonAdjacentInitFacesSystem::Eval(const double* x, double* f) { Eval(x, f, nullptr); }

void VekNonAdjacentInitFacesSystem::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  const bool isChordal = toolType_ == VekChordalFilletToolType;
  // The columns filled below hold the radius fixed while the contacts move, which is untrue here.
  // With J cleared, the rest fills only f.
  if (J && isChordal) {  // the radius depends on the contacts
    EvalJacobian(x, J);
    J = nullptr;
    if (!f) return;
  }
  VekBlendContact c[2];
  for (int i = 0; i < 2; ++i) sides_[i].Eval(x + 2 * i, J != nullptr, c[i]);
  const int side[2] = {sides_[0].GetSide(), sides_[1].GetSide()};
  double radius = x[4];
  // Contacts of one ball lie radius * |side0 * N0 - side1 * N1| apart. With normals at right
  // angles a distance of 2 gives 2 / sqrt(2) = 1.414. The lower bound keeps the divisor from
  // vanishing where the signed normals agree.
  if (isChordal)
    radius /= std::sqrt(std::max(2 - 2 * side[0] * side[1] * (c[0].N * c[1].N), tolerance_->RelativeEpsilon()));
  VekEvalCentres(c[0], side[0] * radius, c[1], side[1] * radius, f, J);
  const VekSectionPlane plane(c[0], c[1]);
  if (f) f[3] = plane.Measure(place_);
  if (!J) return;
  double d[4];
  plane.Derive(place_, d);
  for (int k = 0; k < 4; ++k) J->SetCoef(3, k, d[k]);
  for (int i = 0; i < 3; ++i) J->SetCoef(i, 4, side[0] * c[0].N[i] - side[1] * c[1].N[i]);
  // The contacts alone define the plane, whatever the radius.
  J->SetCoef(3, 4, 0);
}

void VekNonAdjacentInitFacesSystem::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  if (toolType_ == VekChordalFilletToolType)
    VekMathImplicitSystem::EvalJacobian(x, J);
  else
    Eval(x, nullptr, J);
}

bool VekNonAdjacentInitFacesSystem::IsNull(const double* x, const double* f, double& norm,
                                           const VekMathNxNFullMatrix* J) {
  const double square = f[0] * f[0] + f[1] * f[1] + f[2] * f[2];
  const bool isCoarse = square < tolerance_->SquareResolution(), isFine = square <= tolerance_->SquareEpsg();
  // A chord shorter than the tolerance counts as solved with the coarse limit for the centres, but
  // the place must still lie in the plane.
  if (toolType_ == VekChordalFilletToolType && std::fabs(x[4]) < tolerance_->Epsg() &&
      std::fabs(f[3]) < tolerance_->Epsg() && isCoarse) {
    norm = 0;
    return true;
  }
  // From this version level on, constant fillets are judged by their centres without f[3]. Other
  // cases go to the base class.
  const bool isOwn =
      toolType_ == VekConstantFilletToolType && GetOzmLevel(configuration_, "VekNonAdjacentInitFacesSystem::IsNull") >=
                                                    VekOzmVersionLevel_NonAdjacentInitFacesSystem;
  if (!isOwn) return VekMathImplicitSystem::IsNull(x, f, norm, J);
  norm = isFine ? 0 : square;
  return isFine || isCoarse;
}

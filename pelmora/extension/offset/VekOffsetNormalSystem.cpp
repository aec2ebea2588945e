/*
 * Evaluates the point S + radius_ * N of a surface at a given (u, v), and on request its two first
 * derivatives.
 */
#include "pelmora/extension/VekOffsetNormalSystem.h"

#include "VekMathNxNFullMatrix.h"
#include "VekOzmnull.h"
#include "VekSurface.h"

VekOffsetNormalSystem::VekOffsetNormalSystem(VekSoftwareConfiguration* configuration, VekSurface* surface,
                                             const double& radius, short, const VekTolerance& tolerance)
    : VekMathSystem(configuration, tolerance, 3), radius_(radius) {
  SetGeometry(surface);
}

void VekOffsetNormalSystem::SetGeometry(VekSurface* surface) {
  if (!surface) VekOzmnull();
  surface_ = surface;
}

void VekOffsetNormalSystem::EvalNormal(const double uv[2], double point[3], VekMathNxNFullMatrix* J) {
  const VekSurParam param = surface_->CreateParam(uv[0], uv[1]);
  const int order = J ? 1 : 0;
  // Each jet holds three triples: the value, then the derivatives in u and in v. At order 0,
  // without J, just the first triple is read.
  double jet[9], normal[9] = {};
  surface_->EvalJet(param.GetPatchU(), param.GetPatchV(), uv[0], uv[1], order, jet);
  surface_->EvalNormalJet(param.GetPatchU(), param.GetPatchV(), uv[0], uv[1], order, normal);
  for (int k = 0; k < 3; ++k) {
    point[k] = jet[k] + radius_ * normal[k];
    if (!J) continue;
    // Both derivatives of one coordinate stand side by side in row 0: k = 1 fills columns 2 and 3.
    J->SetCoef(0, 2 * k, jet[3 + k] + radius_ * normal[3 + k]);
    J->SetCoef(0, 2 * k + 1, jet[6 + k] + radius_ * normal[6 + k]);
  }
}

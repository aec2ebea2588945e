#include "pelmora/analysis/VekOzmSharpnessEvaluator.h"

#include <cmath>

#include "VekEdgeCurve.h"
#include "VekMathPoint.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSurface.h"

VekOzmSharpnessEvaluator::~VekOzmSharpnessEvaluator() = default;

VekOzmSharpnessEvaluator* VekOzmSharpnessEvaluator::CreateSharpnessEvaluator(
    VekOzmSharpnessEvaluation kind, VekSoftwareConfiguration*, double angularTolerance, VekPointOnEdgeCurve* const*,
    const VekCrvParam params[2], short side, VekEdgeCurve* edge, VekPCurve* const curves[2], unsigned char order,
    const short orientations1[2], const short orientations2[2], VekSurface* const surfaces[2],
    unsigned char wantsConvexity, unsigned char) {
  if (kind < VekSharpnessSampling || kind > VekSharpnessConnectChecker) return nullptr;
  auto* const made = new VekOzmSharpnessEvaluator();
  made->angularTolerance_ = angularTolerance;
  made->side_ = side, made->edge_ = edge;
  made->isFirstFirst_ = order == 1, made->wantsConvexity_ = wantsConvexity || kind == VekSharpnessSampling;
  for (const int i : {0, 1}) {
    made->params_[i] = params[i], made->curves_[i] = curves[i], made->surfaces_[i] = surfaces[i];
    made->orientations_[i] = (orientations1[i] == -1 ? -1 : 1) * (orientations2[i] == -1 ? -1 : 1);
  }
  return made;
}

// False where one of the faces has no normal.
bool VekOzmSharpnessEvaluator::EvaluateAt(double ratio, VekTopSharpness& found) const {
  const double a = params_[0].GetParam(), b = params_[1].GetParam();
  const VekCrvParam param = edge_->CreateParam(a + ratio * (b - a));
  VekMathVector normals[2];
  for (const int i : {0, 1}) {
    VekCrvParam own;
    VekSurParam place;
    if (edge_->GetEquivalentParam(param, edge_, curves_[i], own) != 0) return false;
    curves_[i]->GetSurParam(own, place);
    if (!surfaces_[i]->EvalNormal(place, normals[i])) return false;
    normals[i] = orientations_[i] * normals[i];
  }
  const VekMathVector cross = isFirstFirst_ ? normals[0] ^ normals[1] : normals[1] ^ normals[0];
  const double sine = cross.Norm(), angle = std::atan2(sine, normals[0] * normals[1]);
  found = {static_cast<short>(angle > angularTolerance_ ? 1 : 2), 0};
  if (found.sharpness == 2 || sine < 1e-6) return true;
  VekMathVector tangent;
  edge_->Eval(param, VekCrvEvalCommand::EvalFirstDerivative, nullptr, &tangent);
  tangent.Normalize();
  const double product = side_ * (cross * tangent) / sine;
  if (std::fabs(product) > 1e-3) found.convexity = product < 0 ? 1 : -1;
  return true;
}

void VekOzmSharpnessEvaluator::Evaluate() {
  result_ = VekTopSharpness();
  isKnown_ = false;
  if (!edge_ || !curves_[0] || !curves_[1] || !surfaces_[0] || !surfaces_[1]) {
    VekOzmnull();
    return;
  }
  bool isSharp = false, isMixed = false;
  for (const double ratio : {1.0, 0.0, 0.5, 0.25, 0.75}) {
    VekTopSharpness found;
    if (!EvaluateAt(ratio, found)) continue;
    isKnown_ = true;
    if (found.sharpness != 1) continue;
    if (isSharp && found.convexity != result_.convexity) isMixed = true;
    isSharp = true;
    result_.convexity = found.convexity;
    if (!wantsConvexity_) break;
  }
  result_.sharpness = isSharp ? 1 : isKnown_ ? 2 : 0;
  if (isMixed || !wantsConvexity_) result_.convexity = 0;
}

bool VekOzmSharpnessEvaluator::GetSharpness(VekTopSharpness& result) const {
  if (isKnown_) result = result_;
  return isKnown_;
}

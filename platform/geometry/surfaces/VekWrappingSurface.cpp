#include "VekWrappingSurface.h"

#include "VekGeometricObjectsInputError.h"
#include "VekMathBox.h"
#include "VekReferenceVisitor.h"

VekWrappingSurface::VekWrappingSurface(VekGeoFactory* holder, VekSurface* basic) : VekSurface(holder), basic_(basic) {
  if (!basic) VekGeometricObjectsInputError::Raise("A surface with a history is given no basic surface");
  if (basic->GetBasicSurface() != basic)
    VekGeometricObjectsInputError::Raise("The basic surface of a surface has a history itself");
  reference_ = basic->GetParamReference();
  knownMaxLimits_ = basic->GetLimits();
  SetCurrentLimits(knownMaxLimits_);
}

void VekWrappingSurface::Update() {
  const VekSurLimits now = GetMaxLimits();
  DefinitionChanged(knownMaxLimits_);
  knownMaxLimits_ = now;
}

void VekWrappingSurface::ScaleLimitsU(double factor) {
  knownMaxLimits_ = ScaleU(knownMaxLimits_, factor);
  VekSurface::ScaleLimitsU(factor);
}

void VekWrappingSurface::EvalPatch(int i, int j, const double* localUV, int n, int command, double* out) const {
  if (command & VekSurEvalCommand::EvalNormal)  // those at poles depend on the current limits
    VekSurface::EvalPatch(i, j, localUV, n, command, out);
  else
    basic_->EvalPatch(i, j, localUV, n, command, out);
}

void VekWrappingSurface::GetPatchBox(int i, int j, VekMathBox& box) const {
  VekSurLimits own, below;
  GetPatchLimits(i, j, own);
  basic_->GetPatchLimits(i, j, below);
  if (own == below)
    basic_->GetPatchBox(i, j, box);
  else
    VekSurface::GetPatchBox(i, j, box);
}

void VekWrappingSurface::VisitReferences(VekReferenceVisitor& visitor) const { visitor.Part(basic_); }

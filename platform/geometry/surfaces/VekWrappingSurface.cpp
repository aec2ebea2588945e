#include "VekWrappingSurface.h"

#include "VekGeometricObjectsInputError.h"
#include "VekMathBox.h"
#include "VekMathVector.h"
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

void VekWrappingSurface::GetMaxLimits(VekSurLimits& limits) const { basic_->GetLimits(limits); }
void VekWrappingSurface::GetInternalLimits(VekSurLimits& limits) const { basic_->GetInternalLimits(limits); }
const VekKnotVector* VekWrappingSurface::GetKnotVectorU() const { return basic_->GetKnotVectorU(); }
const VekKnotVector* VekWrappingSurface::GetKnotVectorV() const { return basic_->GetKnotVectorV(); }

void VekWrappingSurface::EvalPatch(int i, int j, const double* localUV, int n, int command, double* out) const {
  if (command & VekSurEvalCommand::EvalNormal)  // those at poles depend on the current limits
    VekSurface::EvalPatch(i, j, localUV, n, command, out);
  else
    basic_->EvalPatch(i, j, localUV, n, command, out);
}
void VekWrappingSurface::GetEquation(const VekMathFunctionXY*& x, const VekMathFunctionXY*& y,
                                     const VekMathFunctionXY*& z) const {
  basic_->GetEquation(x, y, z);
}
void VekWrappingSurface::GetPatchEquation(int i, int j, const VekMathFunctionXY*& x, const VekMathFunctionXY*& y,
                                          const VekMathFunctionXY*& z) const {
  basic_->GetPatchEquation(i, j, x, y, z);
}
const VekMathFunctionRN* VekWrappingSurface::GetImplicitEquation() const { return basic_->GetImplicitEquation(); }

void VekWrappingSurface::GetPatchBox(int i, int j, VekMathBox& box) const {
  VekSurLimits own, below;
  GetPatchLimits(i, j, own);
  basic_->GetPatchLimits(i, j, below);
  if (own == below)
    basic_->GetPatchBox(i, j, box);
  else
    VekSurface::GetPatchBox(i, j, box);
}

double VekWrappingSurface::GetPeriodU() const { return basic_->GetPeriodU(); }
double VekWrappingSurface::GetPeriodV() const { return basic_->GetPeriodV(); }
int VekWrappingSurface::GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const {
  return basic_->GetTransformation1D(u, v);
}
VekIsoParameter VekWrappingSurface::GetStraightIso() const { return basic_->GetStraightIso(); }
unsigned VekWrappingSurface::GetChangeCounter() const {
  return VekSurface::GetChangeCounter() + basic_->GetChangeCounter();
}

void VekWrappingSurface::EvalJet(int i, int j, double u, double v, int order, double* jet) const {
  basic_->EvalJet(i, j, u, v, order, jet);
}
void VekWrappingSurface::EvalJet(int i, int j, const VekMathInterval& u, const VekMathInterval& v, int order,
                                 VekMathInterval* jet) const {
  basic_->EvalJet(i, j, u, v, order, jet);
}
void VekWrappingSurface::ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                                        VekMathInterval* extents) const {
  basic_->ComputeExtents(area, n, directions, extents);
}
void VekWrappingSurface::GetHullExtents(int i0, int j0, int i1, int j1, int n, const VekMathVector* directions,
                                        VekMathInterval* extents) const {
  basic_->GetHullExtents(i0, j0, i1, j1, n, directions, extents);
}
void VekWrappingSurface::VisitReferences(VekReferenceVisitor& visitor) const { visitor.Part(basic_); }

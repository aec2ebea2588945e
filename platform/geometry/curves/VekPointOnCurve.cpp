/*
 * Represents a point by a curve and a parameter on it. The coordinates are evaluated at each
 * request and not stored, so the point follows its curve.
 */
#include "VekPointOnCurve.h"

#include "VekCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekPCurve.h"
#include "VekReferenceVisitor.h"

VekPointOnCurve::VekPointOnCurve(VekGeoFactory* holder, VekCurve* curve, const VekCrvParam& param)
    : VekPoint(holder), curve_(curve), param_(param) {
  if (!curve) VekGeometricObjectsInputError::Raise("A point on a curve needs its curve");
}

VekPointOnCurve::~VekPointOnCurve() = default;

void VekPointOnCurve::GetCoord(VekMathPoint& point) const {
  curve_->Eval(param_, VekCrvEvalCommand::EvalPoint, &point);
}

// A parameter curve on this very surface gives (u, v) directly, without inverting a point in
// space. Other curves, other surfaces and a null surface go to the general method.
int VekPointOnCurve::GetSurParam(const VekSurface* surface, VekSurParam& param) const {
  const auto* onSurface = surface ? dynamic_cast<const VekPCurve*>(curve_.Get()) : nullptr;
  if (!onSurface || onSurface->GetSurface() != surface) return VekPoint::GetSurParam(surface, param);
  onSurface->GetSurParam(param_, param);
  return 1;
}

void VekPointOnCurve::VisitReferences(VekReferenceVisitor& visitor) const { visitor.Basis(curve_); }

void VekPointOnCurve::Write(VekGeometryWriter& out) const {
  out.Reference(curve_);
  out.Param(param_);
}

static VekGeometry* Read(VekGeometryReader& in) {
  auto* curve = in.Reference<VekCurve>();
  // The curve has to be read first, because the parameter is read with respect to it.
  const VekCrvParam param = in.Param(curve);
  return in.Make<VekPointOnCurve>(curve, param);
}
static const VekGeometryKind kind(VekPointOnCurve::kType, "VekPointOnCurve", &Read);

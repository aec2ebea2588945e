/*
 * Keeps a point on an edge curve as a list of curve and parameter pairs, plus one parameter for
 * the edge curve itself in param_. Lookups take a stored pair first and otherwise convert the
 * first pair through the edge curve. The list is therefore never empty after construction, and its
 * first entry is the source of derived parameters. Write and Read use the same field order, so
 * they must change together.
 */
#include "VekPointOnEdgeCurve.h"

#include "VekEdgeCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekPCurve.h"
#include "VekReferenceVisitor.h"

VekPointOnEdgeCurve::VekPointOnEdgeCurve(VekGeoFactory* holder, VekEdgeCurve* edgeCurve, int count,
                                         VekCurve* const* curves, const VekCrvParam* params)
    : VekPointOnCurve(holder, edgeCurve, VekCrvParam()) {
  for (int i = 0; i < count; ++i) {
    if (!curves[i]) VekGeometricObjectsInputError::Raise("A curve of the point is missing");
    given_.push_back({curves[i], params[i]});
  }
  // Also catches a count of 0 or less, since the loop then adds nothing; later code reads
  // given_[0] unchecked.
  if (given_.empty()) VekGeometricObjectsInputError::Raise("A point on an edge curve needs a parameter");
  // The parameter on the edge curve: given for it or its reference curve, else carried over from the first one.
  for (const Given& given : given_)
    if (given.curve.Get() == edgeCurve || given.curve.Get() == edgeCurve->GetRefCurve()) {
      param_ = given.param;
      return;
    }
  if (edgeCurve->GetEquivalentParam(given_[0].param, given_[0].curve, edgeCurve, param_) != 0)
    VekGeometricObjectsInputError::Raise("The curve of the point does not belong to the edge curve");
}

VekPointOnEdgeCurve::~VekPointOnEdgeCurve() = default;

VekEdgeCurve* VekPointOnEdgeCurve::GetEdgeCurve() const { return static_cast<VekEdgeCurve*>(curve_.Get()); }

int VekPointOnEdgeCurve::GetParam(const VekCurve* member, VekCrvParam& param) const {
  // Stored pairs are searched before any conversion, so a given parameter comes back bit for bit.
  for (const Given& given : given_)
    if (given.curve.Get() == member) {
      param = given.param;
      return 1;
    }
  if (member == curve_.Get()) {
    param = param_;
    return 1;
  }
  return GetEdgeCurve()->GetEquivalentParam(given_[0].param, given_[0].curve, member, param) == 0;
}

void VekPointOnEdgeCurve::SetParam(VekCurve* member, const VekCrvParam& param) {
  VekCrvParam carried;
  // The looked-up value is dropped; the call only tests that the curve belongs here, before
  // anything is changed.
  if (!member || !GetParam(member, carried))
    VekGeometricObjectsInputError::Raise("The curve of the point does not belong to the edge curve");
  if (member == curve_.Get() || member == GetEdgeCurve()->GetRefCurve()) param_ = param;
  for (Given& given : given_)
    if (given.curve.Get() == member) {
      given.param = param;
      return;
    }
  // A curve that had only a derived parameter gets its own entry. Appending leaves given_[0] in
  // place.
  given_.push_back({member, param});
}

int VekPointOnEdgeCurve::GetSurParam(const VekSurface* surface, VekSurParam& param) const {
  // A seam has two curves on one surface: one that the point was made with comes first.
  const VekPCurve* onSurface = nullptr;
  for (const Given& given : given_)
    if (!onSurface) onSurface = given.curve->GetPCurve(surface);
  if (!onSurface && surface) onSurface = GetEdgeCurve()->GetPCurve(surface);
  VekCrvParam onCurve;
  // Falls back to the base class when no curve lies directly on this surface or its parameter
  // cannot be found.
  if (!onSurface || onSurface->GetSurface() != surface || !GetParam(onSurface, onCurve))
    return VekPoint::GetSurParam(surface, param);
  onSurface->GetSurParam(onCurve, param);
  return 1;
}

void VekPointOnEdgeCurve::VisitReferences(VekReferenceVisitor& visitor) const {
  VekPointOnCurve::VisitReferences(visitor);
  for (const Given& given : given_) visitor.Basis(given.curve);
}

void VekPointOnEdgeCurve::Write(VekGeometryWriter& out) const {
  out.Reference(curve_);
  out.Int(static_cast<int>(given_.size()));
  for (const Given& given : given_) {
    out.Reference(given.curve);
    out.Param(given.param);
  }
}

static VekGeometry* Read(VekGeometryReader& in) {
  auto* edgeCurve = in.Reference<VekEdgeCurve>();
  const int n = in.Count(1, 4);
  std::vector<VekCurve*> curves;
  std::vector<VekCrvParam> params;
  for (int i = 0; i < n; ++i) {
    curves.push_back(in.Reference<VekCurve>());
    // The parameter is read with the curve just loaded, so the curve must come first in the data.
    params.push_back(in.Param(curves.back()));
  }
  return in.Make<VekPointOnEdgeCurve>(edgeCurve, n, curves.data(), params.data());
}
static const VekGeometryKind kind(VekPointOnEdgeCurve::kType, "VekPointOnEdgeCurve", &Read);

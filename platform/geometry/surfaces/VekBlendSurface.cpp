/*
 * Makes the borders of a blend as curves on the wrapper itself, and stores its supports next to
 * the basic surface. CreateBorders turns track values into surface parameters with AlongTrack,
 * puts the ends of a closed blend on the right side of the seam, and then makes each requested
 * border as a parameter line or a point. WriteBlend and ReadBlend handle the same fields in the
 * same order, so a change to one needs the same change to the other.
 */
#include "VekBlendSurface.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekLeavesStart.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekPointOnSurface.h"
#include "VekReferenceVisitor.h"
#include "VekReportIf.h"
#include "VekSectionSurface.h"
#include "VekTolerance.h"

VekBlendSurface::VekBlendSurface(VekGeoFactory* holder, VekSurface* basic, std::vector<VekBlendSupport> supports)
    : VekWrappingSurface(holder, basic), supports_(std::move(supports)) {}

// Beyond the count orientation keeps the caller's value, so test the pointer before using the
// side.
VekGeometry* VekBlendSurface::GetSupport(int i, int& orientation) const {
  if (i < 0 || i >= GetNumberOfSupports()) return nullptr;
  orientation = supports_[size_t(i)].orientation;
  return supports_[size_t(i)].support;
}

VekGeometry* VekBlendSurface::GetContact(int i) const {
  return i < 0 || i >= GetNumberOfSupports() ? nullptr : supports_[size_t(i)].contact.Get();
}

namespace {

// The place of a track value on the blend: the parameter that runs along the track. On surfaces made of sections the
// two are one; on others the value stands on a contact, whose point is found again.
class AlongTrack {
 public:
  AlongTrack(const VekSurface& surface, const VekGeometry* contact) : surface_(surface) {
    const VekSurface* const basic = surface.GetBasicSurface();
    isSections_ = basic->IsATypeOf(VekGenericFilletType) || basic->IsATypeOf(VekGenericRuledSurfaceType);
    alongU_ = !basic->IsATypeOf(VekCylinder::kType);  // a cylinder runs along its axis
    // A contact that is not a curve leaves contact_ null, and At then hands the track value back
    // unchanged.
    if (contact && contact->IsATypeOf(VekCurve::kType)) contact_ = static_cast<const VekCurve*>(contact);
  }
  bool RunsAlongU() const { return alongU_; }
  // Evaluates the contact at the track value, inverts that point on the blend and keeps the
  // coordinate along the track. When the inversion fails, the track value itself is the answer.
  double At(const VekCrvParam& param) const {
    VekSurParam found;
    if (isSections_ || !contact_ ||
        !surface_.InvertPoint(contact_->EvalPoint(contact_->CreateParam(param.GetParam())), found))
      return param.GetParam();
    return alongU_ ? found.GetParamU() : found.GetParamV();
  }

 private:
  const VekSurface& surface_;
  const VekCurve* contact_ = nullptr;
  bool isSections_, alongU_;
};

}  // namespace

void VekBlendSurface::CreateBorders(VekGeoFactory* factory, int flags, VekGeometry*& onSupport1,
                                    VekGeometry*& onSupport2, VekGeometry*& start, VekGeometry*& end,
                                    const VekCrvParam* range0, const VekCrvParam* range1, const VekCrvParam& p0,
                                    const VekCrvParam& p1, int side) const {
  if (!factory) return VekOzmnull();
  const AlongTrack track(*this, GetContact(side == 1 ? 1 : 0));
  const bool alongU = track.RunsAlongU();
  double low[2], high[2];
  GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  // Index 0 means u and 1 means v in low, high and fixed. When the track runs along u, the borders
  // on the supports therefore fix v, and the sections fix u.
  const int along = alongU ? 0 : 1, across = 1 - along;
  // A line of the surface at a fixed value of one parameter, or the point that it has shrunk to.
  const auto create = [&](int fixed, double value, double from, double to) -> VekGeometry* {
    const auto at = [&](double t) { return fixed == 0 ? CreateParam(value, t) : CreateParam(t, value); };
    const bool hasLength = VekLeavesStart(GetToleranceObject().Resolution(),
                                          [&](double share) { return EvalPoint(at(std::lerp(from, to, share))); });
    // The new geometry lies on this wrapper, not on the basic surface; the cast is needed because
    // this method is const.
    VekSurface* const self = const_cast<VekBlendSurface*>(this);
    if (!hasLength) return factory->CreatePointOnSurface(at(from), self);
    return factory->CreatePLine(at(from), at(to), self);
  };
  const bool isClosed = alongU ? IsClosedU() : IsClosedV();
  // Both ends of a range. The seam of a closed blend may have been found at its other side, or beside it.
  const auto locate = [&](const VekCrvParam* start, const VekCrvParam* end) {
    std::array<double, 2> ends = {start ? track.At(*start) : low[along], end ? track.At(*end) : high[along]};
    if (!isClosed) return ends;
    double sense = 1;
    // The sense comes from two places well inside the range, at 0.4 and 0.6, because at the ends
    // the inversion may land on either side of the seam. With one end missing, the sense is taken
    // as rising.
    if (start && end) {
      VekCrvParam inside[2];
      for (const int i : {0, 1})
        inside[i].SetParam(std::lerp(start->GetParam(), end->GetParam(), i == 0 ? 0.4 : 0.6), nullptr);
      sense = track.At(inside[1]) - track.At(inside[0]);
    }
    if (sense == 0) return ends;
    const double seam = GetToleranceObject().Resolution();
    // First and last are in the order of the surface parameter, not of the track. With limits 0 to
    // 6 and a rising sense, a full round found as 6 to 6 becomes 0 to 6; with a falling sense, 0
    // to 0 becomes 6 to 0.
    double &first = ends[sense > 0 ? 0 : 1], &last = ends[sense > 0 ? 1 : 0];
    if (first > high[along] - seam) first = low[along];
    if (last < low[along] + seam) last = high[along];
    return ends;
  };
  if (flags & 3) {
    const auto [from, to] = locate(range0, range1);
    if (flags & 1) onSupport1 = create(across, low[across], from, to);
    if (flags & 2) onSupport2 = create(across, high[across], from, to);
  }
  if (flags & 12) {
    // The sections pass through locate as a pair, so on a closed blend p0 and p1 also decide
    // together on which side of the seam each one lies.
    const auto [from, to] = locate(&p0, &p1);
    if (flags & 4) start = create(along, from, low[across], high[across]);
    if (flags & 8) end = create(along, to, low[across], high[across]);
  }
}

VekPCurve* VekBlendSurface::CreateBorderCurve(VekGeoFactory* factory, const VekSurParam& a,
                                              const VekSurParam& b) const {
  if (VekReportIf(!factory)) return nullptr;
  return factory->CreatePLine(a, b, const_cast<VekBlendSurface*>(this));
}

void VekBlendSurface::VisitReferences(VekReferenceVisitor& visitor) const {
  VekWrappingSurface::VisitReferences(visitor);
  for (const VekBlendSupport& support : supports_) {
    // A contact may be null and is passed on all the same.
    visitor.Basis(support.support);
    visitor.Basis(support.contact);
  }
}

void VekBlendSurface::WriteBlend(VekGeometryWriter& out) const {
  out.Reference(GetBasicSurface());
  out.Int(GetNumberOfSupports());
  for (const VekBlendSupport& support : supports_) {
    out.Reference(support.support);
    out.Side(support.orientation);
    out.Reference(support.contact);
  }
}

VekSurface* VekBlendSurface::ReadBlend(VekGeometryReader& in, std::vector<VekBlendSupport>& supports) {
  VekSurface* const basic = in.Reference<VekSurface>();
  // The basic surface must name itself as its own basic surface, so a wrapper around another
  // wrapper is refused.
  in.Require(basic->GetBasicSurface() == basic, "basic surface of a blend");
  const int count = in.Int(0, 8);
  for (int k = 0; k < count; ++k) {
    VekBlendSupport support;
    support.support = in.Reference<VekGeometry>(true);
    support.orientation = in.Int(-1, 1);
    support.contact = in.Reference<VekGeometry>(true);
    // Supports are appended, so the caller should pass an empty vector.
    supports.push_back(std::move(support));
  }
  return basic;
}

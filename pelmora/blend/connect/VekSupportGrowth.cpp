/*
 * Extends supports beyond their ends and widens the domain of the unknowns to match. Run converts
 * the place and direction to the supports' parameters, asks IsHeld whether an end there must stay,
 * lets Grow extend the geometry and reads the new ends with FindEnds. The order matters: a refusal
 * must come before geometry changes, and the ends must be read after it has.
 */
#include "VekSupportGrowth.h"

#include <algorithm>

#include "VekBlendSides.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekMathImplicitSystem.h"
#include "VekMathIntervalND.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/curve_tools/VekContextExtrapol.h"

// Of a support's geometry, by its parameters.
struct VekSupportEnds {
  // A curve uses index 0 alone; FindEnds leaves the rest zero.
  double low[2], high[2];
  bool isClosed[2];
};

VekSupportGrowth::VekSupportGrowth(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   const VekConnectSupport* supports, int count, const VekBlendSides& sides,
                                   const VekTolerance& tolerance)
    : factory_(factory),
      configuration_(configuration),
      supports_(supports),
      count_(count),
      sides_(sides),
      tolerance_(tolerance) {}

bool VekSupportGrowth::Run(const double* x, const double* way, VekMathIntervalND& domain) const {
  double place[kVekUnknowns], along[kVekUnknowns];
  std::copy_n(x, domain.GetDimension(), place), std::copy_n(way, domain.GetDimension(), along);
  sides_.ToSupports(place), sides_.ToSupports(along);
  if (IsHeld(place)) return false;
  const int grown = Grow(place, along);
  for (int i = 0; i < count_; ++i) {
    if (!(grown & 1 << i)) continue;
    const VekSupportEnds ends = FindEnds(i);
    for (int k = 0; k < sides_[i].GetNumberOfParams(); ++k) {
      const int param = sides_.GetParam(i) + k;
      const double scale = sides_[i].GetParamScale();
      // The domain is never narrowed, and a fixed end is left alone. With a scale of 1, a domain
      // from 0 to 10 and a support that now reaches from -2 to 12, a fixed end gives -2 to 10.
      if (!(supports_[i].marked & VekConnectSupport::kFixedStart))
        domain.SetMin(param, std::min(ends.low[k] * scale, domain.GetMin(param)));
      if (!(supports_[i].marked & VekConnectSupport::kFixedEnd))
        domain.SetMax(param, std::max(ends.high[k] * scale, domain.GetMax(param)));
    }
  }
  // This tells of grown geometry, even where fixed ends kept the domain as it was.
  return grown != 0;
}

VekSupportEnds VekSupportGrowth::FindEnds(int support) const {
  VekSupportEnds ends{};
  if (const VekSurface* const surface = supports_[support].surface) {
    surface->GetMaxLimits().GetExtremities(ends.low[0], ends.low[1], ends.high[0], ends.high[1]);
    ends.isClosed[0] = surface->IsClosedU() != 0, ends.isClosed[1] = surface->IsClosedV() != 0;
  } else if (const VekCurve* const curve = supports_[support].curve) {
    curve->GetMaxLimits().GetExtremities(ends.low[0], ends.high[0]);
    ends.isClosed[0] = curve->IsClosed() != 0;
  }
  return ends;
}

// Whether a support ends there whose end may not move: it is not marked, or closed.
bool VekSupportGrowth::IsHeld(const double* x) const {
  for (int i = 0; i < count_; ++i) {
    const VekSupportEnds ends = FindEnds(i);
    for (int k = 0; k < sides_[i].GetNumberOfParams(); ++k) {
      const double at = x[sides_.GetParam(i) + k];
      // A place beyond an end counts as being at it, since the difference is then negative. On a
      // support from 0 to 10, a place at 10 gives kFixedEnd, while one well inside gives 0 and
      // holds nothing.
      const int fixed = at - ends.low[k] < tolerance_.Epsg()    ? VekConnectSupport::kFixedStart
                        : ends.high[k] - at < tolerance_.Epsg() ? VekConnectSupport::kFixedEnd
                                                                : 0;
      if (fixed && (!supports_[i].marked || supports_[i].marked & fixed || ends.isClosed[k])) return true;
    }
  }
  return false;
}

// Extends marked supports if the others have room. Returns which have grown, as bits.
int VekSupportGrowth::Grow(double* x, double* way) const {
  // The count is checked first, so asking for a support past the last one reads no memory.
  const auto is = [&](int i, VekConnectSupport::Kind kind) { return i < count_ && supports_[i].kind == kind; };
  const auto isSurface = [&](int i) { return is(i, VekConnectSupport::kSurface); };
  const auto isCurve = [&](int i) { return is(i, VekConnectSupport::kCurve); };
  const VekConnectSupport *const a = supports_, *const b = supports_ + 1;
  // Combinations without a branch below, such as a surface followed by a curve, keep this value
  // and report no growth.
  VekContextExtrapolDiagnostic grown = ContextExtrapol_NotDone;
  if (count_ == 3 && isSurface(0) && isSurface(1) && isSurface(2)) {
    const VekConnectSupport* const c = supports_ + 2;
    // Six values are copied for the three surfaces; the seventh stays 0.
    double direction[7] = {};
    std::copy_n(way, 6, direction);
    grown = VekContextExtrapol(factory_, a->surface, a->GetSurLimits(), a->surface->GetMaxLimits(), b->surface,
                               b->GetSurLimits(), b->surface->GetMaxLimits(), c->surface, c->GetSurLimits(),
                               c->surface->GetMaxLimits(), x, direction, configuration_);
  } else if (isCurve(0) && isCurve(1)) {  // also where they meet on a surface
    grown = VekContextExtrapol(factory_, a->curve, a->GetCrvLimits(), a->curve->GetMaxLimits(), b->curve,
                               b->GetCrvLimits(), b->curve->GetMaxLimits(), x, way, configuration_);
  } else if (count_ != 2) {
    // Two leading curves are dealt with above, so a third support does not stop them from growing.
    return 0;
  } else if (isSurface(0) && isSurface(1)) {
    grown = VekContextExtrapol(factory_, a->surface, a->GetSurLimits(), a->surface->GetMaxLimits(), b->surface,
                               b->GetSurLimits(), b->surface->GetMaxLimits(), x, way, configuration_);
  } else if (isCurve(0) && isSurface(1)) {
    grown = VekContextExtrapol(factory_, b->surface, b->GetSurLimits(), b->surface->GetMaxLimits(), a->curve,
                               a->GetCrvLimits(), a->curve->GetMaxLimits(), x, way, configuration_);
  }
  // Turns the answer into bits by position in `supports_`: 1 for the first, 2 for the second and 4
  // for the third, so first and third give 5. In the mixed pair the curve is support 0 and the
  // surface support 1, hence 1 and 2 for them, although the surface is passed first.
  switch (grown) {
    case ContextExtrapol_First:
    case ContextExtrapol_FirstCurve:
    case ContextExtrapol_Curve:
      return 1;
    case ContextExtrapol_Second:
    case ContextExtrapol_SecondCurve:
    case ContextExtrapol_Surface:
      return 2;
    case ContextExtrapol_FirstSecond:
      return 3;
    case ContextExtrapol_Third:
      return 4;
    case ContextExtrapol_FirstThird:
      return 5;
    case ContextExtrapol_SecondThird:
      return 6;
    default:
      return 0;
  }
}

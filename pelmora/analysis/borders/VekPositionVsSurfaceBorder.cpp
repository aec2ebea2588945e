/*
 * Tells whether points, p-curves and edges lie on the borders of a surface's parameter rectangle,
 * whether they follow lines of constant u or v, and whether such a border is a seam. The borders
 * are numbered 0 for low u, 1 for high u, 2 for low v and 3 for high v, so a border's number
 * divided by 2 gives its direction. The point test is the base: the curve test applies it to both
 * ends, and the edge test applies the curve test to each p-curve. The seam methods use the same
 * tests with limits from GetClosedSurfInfo.
 */
#include "pelmora/analysis/VekPositionVsSurfaceBorder.h"

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekEdgeCurveIterator.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

// Calls `action` for every p-curve of the edge on the surface.
template <class F>
void ForEachOn(const VekEdgeCurve& edge, const VekSurface* surface, const F& action) {
  VekEdgeCurveIterator iterator(&edge);
  iterator.SetLeafScan(1);
  iterator.SetRepetitions(0);
  iterator.SetMandatorySurface(surface);
  while (VekCurve* const curve = iterator.Next()) action(static_cast<VekPCurve*>(curve));
}

// Whether a curve, which may belong to a nested edge, runs with the edge (1) or against it (-1).
short GetOrientation(const VekEdgeCurve& edge, const VekPCurve* curve) {
  // Both ends of the edge are carried over to the curve and compared there: if they arrive at 5
  // and 3, the curve runs against the edge.
  const VekCrvLimits limits = edge.GetLimits();
  VekCrvParam start, end;
  edge.GetEquivalentParam(limits.GetLow(), &edge, curve, start);
  edge.GetEquivalentParam(limits.GetHigh(), &edge, curve, end);
  return end < start ? -1 : 1;
}

}  // namespace

// Returns the number of directions in which the point lies on a border: 2 at a corner, 0 inside.
short VekPositionVsSurfaceBorder::IsBorder(const VekSurParam& param, short* flags, const VekSurface* surface,
                                           const VekSurLimits* limits, double tolerance) {
  std::fill_n(flags, 4, static_cast<short>(0));
  if (VekReportMissing(surface)) return 0;
  if (tolerance <= 0) tolerance = surface->GetToleranceObject().Resolution();
  double b[4];
  (limits ? *limits : surface->GetLimits()).GetExtremities(b[0], b[2], b[1], b[3]);
  short count = 0;
  for (const int direction : {0, 1}) {
    const double value = direction == 0 ? param.GetParamU() : param.GetParamV();
    // The distances are absolute, so a point just outside the rectangle counts too. With u from 0
    // to 10 and a tolerance of 0.01, u = 9.995 is 0.005 from the high border and sets flag 1.
    const double low = std::fabs(value - b[2 * direction]), high = std::fabs(b[2 * direction + 1] - value);
    if (std::min(low, high) > tolerance) continue;
    // Only the nearer border is flagged, the high one when both are equally near, so a direction
    // never adds more than 1 to the count.
    flags[2 * direction + (high <= low)] = 1;
    ++count;
  }
  return count;
}

short VekPositionVsSurfaceBorder::IsBorder(const VekPointOnEdgeCurve* point, const VekPCurve* curve, short* flags,
                                           const VekSurface* surface, const VekSurLimits* limits) {
  std::fill_n(flags, 4, static_cast<short>(0));
  VekCrvParam param;
  if (VekReportIf(VekIsMissing(point, curve) || !point->GetParam(curve, param))) return 0;
  const VekSurParam place = curve->GetSurParam(param);
  // The point is judged by its place on this p-curve. On a seam, another p-curve of the same edge
  // can put it on the opposite border.
  return IsBorder(place, flags, surface ? surface : curve->GetSurface(), limits);
}

short VekPositionVsSurfaceBorder::IsBorder(const VekPCurve* curve, const VekSurface* surface, short* flags,
                                           short* sense, const VekSurLimits* limits,
                                           VekSoftwareConfiguration* configuration, double tolerance) {
  std::fill_n(flags, 4, static_cast<short>(0));
  if (sense) *sense = 0;
  if (VekReportMissing(curve)) return 0;
  const int level = GetOzmLevel(configuration, "VekPositionVsSurfaceBorder");
  if (curve->IsATypeOf(VekPNurbs::kType) && level < VekOzmVersionLevel_PosVsSurfBorder_CheckPNurbs) return 0;
  // Lines are measured over their maximal limits at older levels, and over their actual limits
  // from this level on.
  const bool countsWhole = curve->IsATypeOf(VekPLine::kType) && level < VekOzmVersionLevel_PosVsSurfBorder_PLineLimits;
  if (!surface) surface = curve->GetSurface();
  if (tolerance <= 0) tolerance = surface->GetToleranceObject().Resolution();
  const VekSurLimits box = curve->GetBoxUV(countsWhole ? curve->GetMaxLimits() : curve->GetLimits());
  double u0, v0, u1, v1;
  box.GetExtremities(u0, v0, u1, v1);
  // The narrower side of the box is taken as the constant parameter. A box 0.001 wide in u and 5
  // high in v passes a tolerance of 0.01 as a line of constant u; a slanted curve is wide in both
  // directions and fails below.
  const int constant = u1 - u0 < v1 - v0 ? 0 : 1;
  if ((constant == 0 ? u1 - u0 : v1 - v0) > tolerance) return 0;
  VekSurParam ends[2];
  curve->GetSurParam(curve->GetLimits().GetLow(), ends[0]);
  curve->GetSurParam(curve->GetLimits().GetHigh(), ends[1]);
  // Growth is measured in the other parameter, the one that varies along the curve.
  const double growth =
      constant == 0 ? ends[1].GetParamV() - ends[0].GetParamV() : ends[1].GetParamU() - ends[0].GetParamU();
  const short sign = growth < 0 ? -1 : 1;
  short at[2][4];
  for (const int i : {0, 1}) IsBorder(ends[i], at[i], surface, limits);
  for (const int border : {2 * constant, 2 * constant + 1}) {
    // Both ends must touch the same border. One end alone is not enough, nor are ends on opposite
    // borders.
    if (!at[0][border] || !at[1][border]) continue;
    flags[border] = sign;
    // The sense is 1 when the rectangle lies to the right of the running curve, with u to the
    // right and v upwards, and -1 when it lies to the left. A curve going up along low u has it on
    // the right, and one going up along high u on the left.
    if (sense) *sense = static_cast<short>(border == 0 || border == 3 ? sign : -sign);
    return 1;
  }
  return 0;
}

short VekPositionVsSurfaceBorder::IsBorder(const VekEdgeCurve* edge, const VekSurface* surface, VekPCurve** curves,
                                           const VekSurLimits* limits, VekSoftwareConfiguration* configuration,
                                           double tolerance) {
  std::fill_n(curves, 4, nullptr);
  if (VekReportMissing(edge, surface)) return 0;
  ForEachOn(*edge, surface, [&](VekPCurve* curve) {
    short flags[4];
    if (!IsBorder(curve, surface, flags, nullptr, limits, configuration, tolerance)) return;
    // When several p-curves lie on one border, the last one found is kept.
    for (int i = 0; i < 4; ++i)
      if (flags[i]) curves[i] = curve;
  });
  // Counts the borders that are occupied, not the p-curves: an edge with p-curves on low u and
  // high u gives 2.
  return static_cast<short>(4 - std::count(curves, curves + 4, nullptr));
}

short VekPositionVsSurfaceBorder::IsIsoParametric(const VekPCurve* curve, VekIsoParameter& kind, double& value,
                                                  short* sign) {
  kind = VekIsoNone, value = 0;
  if (sign) *sign = 0;
  if (!curve) VekOzmnull();
  if (!curve || !curve->IsATypeOf(VekPLine::kType)) return 0;
  const VekPLine& line = static_cast<const VekPLine&>(*curve);
  kind = line.GetIsoParameter();
  if (kind != VekIsoU && kind != VekIsoV) {
    kind = VekIsoNone;
    return 0;
  }
  VekSurParam a, b;
  line.GetStartPoint(a);
  line.GetEndPoint(b);
  const bool isU = kind == VekIsoU;
  // The mean evens out a small difference between the ends: 2.000 and 2.002 give 2.001.
  value = 0.5 * (isU ? a.GetParamU() + b.GetParamU() : a.GetParamV() + b.GetParamV());
  if (sign) *sign = (isU ? b.GetParamV() < a.GetParamV() : b.GetParamU() < a.GetParamU()) ? -1 : 1;
  return 1;
}

// Returns how many distinct constant values the edge has on the surface, and fills as many entries
// of values. Two values can occur on a seam, where one edge has a p-curve on either side.
short VekPositionVsSurfaceBorder::IsIsoParametric(const VekEdgeCurve* edge, const VekSurface* surface,
                                                  VekIsoParameter& kind, double values[2], short* sign) {
  kind = VekIsoNone;
  if (sign) *sign = 0;
  if (VekReportMissing(edge, surface)) return 0;
  const double resolution = surface->GetToleranceObject().Resolution();
  struct Group {
    double sum;
    int count;
  };
  std::vector<Group> groups;
  bool isConsistent = true;
  ForEachOn(*edge, surface, [&](VekPCurve* curve) {
    VekIsoParameter own;
    double value;
    short growth;
    if (!IsIsoParametric(curve, own, value, &growth)) return;
    // The sign found so far follows the p-curve; the factor turns it into one that follows the
    // edge, so that p-curves of opposite directions can be compared.
    growth = static_cast<short>(growth * GetOrientation(*edge, curve));
    if (groups.empty()) {
      kind = own;
      if (sign) *sign = growth;
    }
    // The first p-curve sets the kind and the sign, and the later ones must agree. Directions are
    // compared only if the caller asked for the sign.
    isConsistent = isConsistent && own == kind && (!sign || growth == *sign);
    // Values within the resolution of a group's running mean join that group. With a resolution of
    // 0.001, the values 0, 0.0004 and 6 make two groups, with means 0.0002 and 6.
    for (Group& group : groups)
      if (std::fabs(value - group.sum / group.count) <= resolution) {
        group.sum += value, ++group.count;
        return;
      }
    groups.push_back({value, 1});
  });
  if (!isConsistent || groups.size() > 2) {
    kind = VekIsoNone;
    return 0;
  }
  for (size_t i = 0; i < groups.size(); ++i) values[i] = groups[i].sum / groups[i].count;
  return static_cast<short>(groups.size());
}

// --- Seams

void VekPositionVsSurfaceBorder::GetClosedSurfInfo(const VekSurface& surface, bool closed[2], Closure closure,
                                                   void* data, VekSurLimits& limits) {
  limits = surface.GetLimits();
  double b[4];
  limits.GetExtremities(b[0], b[2], b[1], b[3]);
  for (const int direction : {0, 1}) {
    if (!closure) {
      closed[direction] = (direction == 0 ? surface.IsClosedU() : surface.IsClosedV()) != 0;
      continue;
    }
    double low = 0, high = 0;
    // The callback is asked with 0 for u and 1 for v. Only an answer of 1 means closed, and only
    // then do its bounds replace the surface's own in that direction.
    closed[direction] = closure(&surface, static_cast<short>(direction), data, low, high) == 1;
    if (closed[direction]) b[2 * direction] = low, b[2 * direction + 1] = high;
  }
  limits = VekSurLimits(surface.CreateParam(b[0], b[2]), surface.CreateParam(b[1], b[3]));
}

// Returns 1 for a curve on a seam that closes u, 2 for one that closes v, and 0 for none. A border
// in a direction that is not closed does not count.
short VekPositionVsSurfaceBorder::GetClosureNumber(const VekPCurve* curve, short* orientation, short* side,
                                                   Closure closure, void* data, VekSoftwareConfiguration* configuration,
                                                   double tolerance) {
  if (orientation) *orientation = 0;
  if (side) *side = 0;
  if (VekReportMissing(curve)) return 0;
  bool closed[2];
  VekSurLimits limits;
  GetClosedSurfInfo(*curve->GetSurface(), closed, closure, data, limits);
  short flags[4];
  if (!IsBorder(curve, curve->GetSurface(), flags, nullptr, &limits, configuration, tolerance)) return 0;
  for (int border = 0; border < 4; ++border) {
    if (!flags[border] || !closed[border / 2]) continue;
    if (orientation) *orientation = flags[border];
    // Side is 1 when the surface lies to the left of the border followed in its growing parameter,
    // as at high u and low v. It does not depend on which way the curve runs; orientation tells
    // that.
    if (side) *side = border == 1 || border == 2 ? 1 : -1;
    return static_cast<short>(border / 2 + 1);
  }
  return 0;
}

short VekPositionVsSurfaceBorder::GetPosVsClosure(const VekPointOnEdgeCurve* point, const VekSurface* surface,
                                                  short direction, Closure closure, void* data) {
  if (VekReportIf(!point || !surface)) return 0;
  bool closed[2];
  VekSurLimits limits;
  GetClosedSurfInfo(*surface, closed, closure, data, limits);
  short answer = 0;
  // Here direction counts from 1, for u, to 2, for v, while closed counts from 0.
  if (direction < 1 || direction > 2 || !closed[direction - 1]) return 0;
  ForEachOn(*point->GetEdgeCurve(), surface, [&](VekPCurve* curve) {
    short flags[4];
    IsBorder(point, curve, flags, surface, &limits);
    const int low = 2 * (direction - 1);
    // In u the low border gives 1 and the high one -1; in v it is the other way round. If several
    // p-curves touch the seam, the last one decides.
    if (flags[low] || flags[low + 1]) answer = (flags[low] != 0) == (direction == 1) ? 1 : -1;
  });
  return answer;
}

// Pass null to start and the p-curve returned last to go on. Each call scans the edge from its
// beginning and skips everything up to and including the previous curve, so a curve that is not on
// the edge ends the search.
VekPCurve* VekPositionVsSurfaceBorder::NextClosure(const VekPointOnEdgeCurve* point, const VekPCurve* previous,
                                                   short* position, short* direction, Closure closure, void* data) {
  if (VekReportIf(!point)) return nullptr;
  VekEdgeCurveIterator iterator(point->GetEdgeCurve());
  iterator.SetLeafScan(1);
  iterator.SetRepetitions(0);
  iterator.SetType(VekPCurve::kType);
  bool isPast = !previous;
  while (VekCurve* const curve = iterator.Next()) {
    if (!isPast) {
      isPast = curve == previous;
      continue;
    }
    VekPCurve* const own = static_cast<VekPCurve*>(curve);
    // Since u is tried before v, a point on both seams is reported for u only.
    for (const short each : {1, 2})
      if (const short found = GetPosVsClosure(point, own->GetSurface(), each, closure, data)) {
        if (position) *position = found;
        if (direction) *direction = each;
        return own;
      }
  }
  return nullptr;
}

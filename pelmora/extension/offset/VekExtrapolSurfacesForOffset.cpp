/*
 * Grows two surfaces that share an edge, so that their offsets can still meet where they pass the
 * borders. A run spreads points along the edge, then repeats rounds: Move carries each point to
 * where the offsets meet, FindSides notes the borders that were passed, and Grow extends the
 * surfaces there. The rounds end once neither surface changes, or at a fixed limit. A point keeps
 * its four parameters as u, v on the first surface, then u, v on the second, and sides are masks
 * with one bit for each border. The getters read what the last run left.
 */
#include "pelmora/extension/VekExtrapolSurfacesForOffset.h"

#include <algorithm>
#include <cmath>

#include "VekCanonicalSurface.h"
#include "VekEdgeCurve.h"
#include "VekError.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathNxNMatrix.h"
#include "VekMathVector2D.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekReadAs.h"
#include "VekScaledInput.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekSurfaceDomainTools.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasGivenLimits = 2, kNewest = 2 };

}  // namespace

VekExtrapolSurfacesForOffset::VekExtrapolSurfacesForOffset(VekGeoFactory* factory,
                                                           VekSoftwareConfiguration* configuration,
                                                           const VekEdgeCurve* edge, const VekCrvLimits& limits,
                                                           const VekSurface* surface1, const VekSurface* surface2,
                                                           double offset1, double offset2)
    : VekGeoOperator(factory),
      configuration_(configuration),
      edge_(const_cast<VekEdgeCurve*>(edge)),
      range_(limits),
      sides_{{const_cast<VekSurface*>(surface1), offset1, {}, SidesAll},
             {const_cast<VekSurface*>(surface2), offset2, {}, SidesAll}} {
  VekGeoUtility::Lock(edge, this);
  // A missing surface keeps empty limits here and is reported by RunOperator. The destructor gives
  // back the same three locks that are taken here.
  for (Side& side : sides_) {
    VekGeoUtility::Lock(side.surface, this);
    if (VekIsGiven(side.surface)) side.limits = side.surface->GetLimits();
  }
}
VekExtrapolSurfacesForOffset::~VekExtrapolSurfacesForOffset() {
  for (const Side& side : sides_) VekGeoUtility::UnLock(side.surface, this);
  VekGeoUtility::UnLock(edge_, this);
}

const VekString* VekExtrapolSurfacesForOffset::GetOperatorId() { return VekIdOf<"VekExtrapolSurfacesForOffset">(); }
VekGeoOpTimer* VekExtrapolSurfacesForOffset::GetTimer() { return VekTimerOf<"VekExtrapolSurfacesForOffset">(); }

static void CheckSurface(int surface, const char* method) {
  if (surface != 0 && surface != 1) VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "surface", method);
}

// Replaces the limits that the constructor took from the surface. They are the borders against
// which every round measures, so they have to be set before the run. The mask tells on which sides
// the surface may grow, and isGiven lets WidenLimits change the limits.
void VekExtrapolSurfacesForOffset::SetLimits(int surface, const VekSurLimits& limits, int sides) {
  CheckSurface(surface, "SetLimits");
  sides_[surface].limits = limits;
  sides_[surface].allowed = sides;
  sides_[surface].isGiven = true;
}

// On sides on which the surface may grow, limits given by the caller are widened first: there the surface goes on as it
// is.
void VekExtrapolSurfacesForOffset::WidenLimits(Side& side, int rank) const {
  if (!side.isGiven || side.allowed == 0) return;
  VekSurLimits valid;
  // Reads the first point, so CreatePoints must have made at least one; RunOperator returns early
  // otherwise.
  GetSurfaceValidMaxBox(GetFactory(), side.surface,
                        side.surface->CreateParam(points_[0].start[2 * rank], points_[0].start[2 * rank + 1]), valid,
                        nullptr, 0, configuration_.Get());
  double now[4], wide[4];
  side.limits.GetExtremities(now[0], now[1], now[2], now[3]);
  valid.GetExtremities(wide[0], wide[1], wide[2], wide[3]);
  // The order is that of GetExtremities, both lows before both highs, not the bit order that Grow
  // uses. With a given u from 0 to 1, a valid box up to 3 and SideHighU allowed, the high u
  // becomes max(1, 3) = 3; without that bit it stays 1.
  constexpr int kSides[] = {SideLowU, SideLowV, SideHighU, SideHighV};
  for (int k = 0; k < 4; ++k)
    if (side.allowed & kSides[k]) now[k] = k < 2 ? std::min(now[k], wide[k]) : std::max(now[k], wide[k]);
  side.limits = VekSurLimits(now[0], now[1], now[2], now[3], side.surface->GetParamReference());
}

// Gives the places where the point lies on the edge, not those to which Move has carried it.
// Raises an input error unless current_ is the index of a point.
int VekExtrapolSurfacesForOffset::GetPoint(VekCrvParam& onEdge, VekSurParam& on1, VekSurParam& on2) const {
  if (current_ < 0 || current_ >= static_cast<int>(points_.size()))
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextPoint", "GetPoint");
  const Point& point = points_[current_];
  onEdge = point.onEdge;
  on1 = sides_[0].surface->CreateParam(point.start[0], point.start[1]);
  on2 = sides_[1].surface->CreateParam(point.start[2], point.start[3]);
  return point.diagnostic;
}
int VekExtrapolSurfacesForOffset::GetPoint(VekSurParam& on1, VekSurParam& on2) const {
  VekCrvParam unused;
  return GetPoint(unused, on1, on2);
}
// The sides are those that the surface had to pass in any round of the run, as the mask gathers
// over the rounds.
int VekExtrapolSurfacesForOffset::GetDiagnosticForSurface(int surface, int& sides) const {
  CheckSurface(surface, "GetDiagnosticForSurface");
  sides = sides_[surface].found;
  return sides_[surface].diagnostic;
}
void VekExtrapolSurfacesForOffset::GetBoxOnSurfaces(VekSurLimits& box1, VekSurLimits& box2) const {
  box1 = sides_[0].box, box2 = sides_[1].box;
}

int VekExtrapolSurfacesForOffset::RunOperator() {
  if (VekReportMissing(GetFactory(), edge_, sides_[0].surface, sides_[1].surface)) return 0;
  VekRequireFinite(*this, "VekCrvLimits", range_, sides_[0].offset, sides_[1].offset);
  CreatePoints();
  if (points_.empty()) return 0;
  // The order matters: WidenLimits needs the first point, and FindBlockedSides samples the borders
  // of the limits as WidenLimits leaves them. It also clears the sides found by an earlier run.
  for (int k = 0; k < 2; ++k) WidenLimits(sides_[k], k), FindBlockedSides(sides_[k]);
  // What is needed beyond a surface shows only after it has grown, so the sides are looked for again. Offsets of
  // several times the size of the surfaces take up to five rounds.
  constexpr int kMostRounds = 20;
  for (int round = 0; round < kMostRounds; ++round) {
    FindSides();
    // Both calls are made before the test, so the second surface grows even if the first has just
    // changed. When neither changes, the next round would find the same meeting places.
    const bool first = Grow(sides_[0], 0), second = Grow(sides_[1], 1);
    if (!first && !second) break;
  }
  return 0;
}

// Finds the sides beyond which the offsets meet.
void VekExtrapolSurfacesForOffset::FindSides() {
  const double epsg = GetModelTolerance().Epsg();
  // Refusals are judged anew in each round, whereas found only gathers: a side once found stays so
  // until FindBlockedSides clears it.
  for (Side& side : sides_) side.isRefused = false;
  for (Point& point : points_) {
    point.diagnostic = PointOK;
    // Where Move gives up, the point stays PointOK and keeps the moved place it had, which at
    // first is its start.
    if (!Move(point)) continue;
    for (int k = 0; k < 2; ++k) {
      Side& side = sides_[k];
      double low[2], high[2];
      side.limits.GetExtremities(low[0], low[1], high[0], high[1]);
      int out = 0;
      // Each direction has two bits, 1 for below and 2 for above, shifted by 0 for u and by 2 for
      // v. A point beyond the high v alone gives 2 << 2 = 8, which Grow reads as 1 << 3.
      for (int c = 0; c < 2; ++c)
        out |= (point.moved[2 * k + c] < low[c] - epsg    ? 1
                : point.moved[2 * k + c] > high[c] + epsg ? 2
                                                          : 0)
               << (2 * c);
      // A side is refused if it is blocked or if the caller does not allow it. A point may be
      // refused on one side and still ask for growth on another.
      if (out & (side.blocked | ~side.allowed)) point.diagnostic = PointNotReached, side.isRefused = true;
      side.found |= out & side.allowed & ~side.blocked;
    }
  }
}

// Only planes and canonical surfaces count as even. For any other shape CreatePoints takes more
// steps and adds places in each arc.
static bool MayBeWavy(const VekSurface& surface) {
  const VekSurface* const shape = surface.GetBasicSurface();
  return !shape->IsATypeOf(VekPlane::kType) && !shape->IsATypeOf(VekCanonicalSurface::kType);
}

// Spreads points along the edge: the offsets of wavy surfaces meet along a wavy curve, even where the edge runs along a
// border of both, so that each patch has some. Adds the places where the edge reaches farthest on one of the surfaces.
void VekExtrapolSurfacesForOffset::CreatePoints() {
  points_.clear();
  const VekPCurve* curves[] = {edge_->GetCurveOn(sides_[0].surface), edge_->GetCurveOn(sides_[1].surface)};
  // An edge between a surface and itself has two curves on it. The second has to be asked for by
  // number, or both halves of each point would come from the same curve.
  if (sides_[0].surface == sides_[1].surface) curves[1] = edge_->GetCurveOn(sides_[1].surface, 2);
  if (VekReportMissing(curves[0], curves[1])) return;
  const auto add = [&](const VekCrvParam& onEdge) {
    Point point;
    point.onEdge = onEdge;
    for (int k = 0; k < 2; ++k) {
      VekCrvParam there;
      edge_->GetEquivalentParam(point.onEdge, edge_, curves[k], there);
      const VekSurParam place = curves[k]->GetSurParam(there);
      place.GetParams(point.start[2 * k], point.start[2 * k + 1]);
    }
    std::copy(point.start, point.start + 4, point.moved);
    points_.push_back(point);
  };
  double low, high;
  range_.GetExtremities(low, high);
  const int steps = MayBeWavy(*sides_[0].surface) || MayBeWavy(*sides_[1].surface) ? 32 : 8;
  std::vector<double> places;
  // Both ends are included, so 8 steps give 9 places and 32 steps give 33.
  for (int i = 0; i <= steps; ++i) places.push_back(std::lerp(low, high, double(i) / steps));
  VekCrvParam ends[2][2], onEdge;
  for (const int k : {0, 1}) {
    for (const int i : {0, 1})
      edge_->GetEquivalentParam(edge_->CreateParam(i ? high : low), edge_, curves[k], ends[k][i]);
    // A curve may run against the edge. The spread over its arcs and the box below take the ends
    // in rising order.
    if (ends[k][1].GetParam() < ends[k][0].GetParam()) std::swap(ends[k][0], ends[k][1]);
    if (!MayBeWavy(*sides_[k].surface)) continue;
    const std::vector<double> inArcs = VekSpreadOverArcs(curves[k], ends[k][0].GetParam(), ends[k][1].GetParam(), 1);
    // Places without an equivalent on the edge are left out. The clamp keeps rounding on the way
    // back from leading out of the range.
    for (size_t i = 0; i < inArcs.size(); i += 2)  // the ends and the middle of each arc are enough
      if (edge_->GetEquivalentParam(curves[k]->CreateParam(inArcs[i]), curves[k], edge_, onEdge) == 0)
        places.push_back(std::clamp(onEdge.GetParam(), low, high));
  }
  std::sort(places.begin(), places.end());
  const double least = GetModelTolerance().Epsg();
  // This relies on the sorting: unique compares neighbours only, and the difference b - a is a
  // distance only if b is not the smaller one.
  places.erase(std::unique(places.begin(), places.end(), [=](double a, double b) { return b - a <= least; }),
               places.end());
  for (const double place : places) add(edge_->CreateParam(place));
  // The number of points that lie in order along the edge. The extremes found next are appended
  // behind them, out of order.
  const auto count = static_cast<std::ptrdiff_t>(places.size());
  for (const int k : {0, 1}) {
    const VekPCurve* const curve = curves[k];
    VekCrvParam extremes[4];
    VekSurLimits box;
    VekExactUVBox(curve, ends[k][0], ends[k][1], box, extremes);
    for (const VekCrvParam& extreme : extremes) {
      if (edge_->GetEquivalentParam(extreme, curve, edge_, onEdge) != 0) continue;
      const VekMathPoint place = edge_->EvalPoint(onEdge);
      // An extreme at an end of the range falls on a point that is already there. Added a second
      // time, it would survive the removal of the ends below.
      if (std::none_of(points_.begin(), points_.end(), [&](const Point& known) {
            return edge_->EvalPoint(known.onEdge).DistanceTo(place) <= GetFactory()->GetResolution();
          }))
        add(onEdge);
    }
  }
  if (!avoidsEnds_) return;
  // The last of the ordered points goes first, while its index still holds; the extremes behind it
  // stay. With 9 ordered points and 1 extreme, the indices 8 and 0 go and 8 points remain.
  points_.erase(points_.begin() + count - 1);
  if (count > 1) points_.erase(points_.begin());
}

// Closed directions, and sides that are a point.
void VekExtrapolSurfacesForOffset::FindBlockedSides(Side& side) const {
  side.blocked = side.found = 0;
  if (side.surface->IsClosedU()) side.blocked |= SideLowU | SideHighU;
  if (side.surface->IsClosedV()) side.blocked |= SideLowV | SideHighV;
  double low[2], high[2];
  side.limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const double resolution = GetFactory()->GetResolution();
  // Bit k stands for low u, high u, low v and high v in turn: k / 2 is the direction held fixed,
  // and k % 2 tells at which end.
  for (int k = 0; k < 4; ++k) {
    const auto at = [&](double share) {
      const double across = k % 2 == 0 ? low[k / 2] : high[k / 2];
      const double along = low[1 - k / 2] + share * (high[1 - k / 2] - low[1 - k / 2]);
      return side.surface->EvalPoint(k < 2 ? side.surface->CreateParam(across, along)
                                           : side.surface->CreateParam(along, across));
    };
    // The middle is compared with both ends because the ends of a closed border meet as well,
    // though it is no point. Only if all three samples coincide is the side blocked.
    if (at(0).DistanceTo(at(0.5)) <= resolution && at(1).DistanceTo(at(0.5)) <= resolution) side.blocked |= 1 << k;
  }
}

// Moves the point to where the offsets meet in the plane across the edge, by offsets that grow step by step. Where the
// surfaces are too short for that, as they go on now, the way that is left is taken to be like the last step: it shows
// how far they have to grow at least. Returns false where the surfaces run smoothly into one another: their offsets
// then meet nowhere else.
bool VekExtrapolSurfacesForOffset::Move(Point& point) const {
  constexpr int kSteps = 8;
  double x[4], last[4], former[4];
  std::copy(point.start, point.start + 4, x);
  // The results of the last two steps are kept, since their difference serves to estimate the rest
  // of the way if a later step fails.
  std::copy(x, x + 4, last);
  VekMathPoint edge;
  VekMathVector across;
  // Each step starts Newton's method from the result of the step before. Growing the offsets by
  // eighths keeps that start close to the solution even where the full offset is large.
  for (int step = 0; step <= kSteps; ++step) {
    const double share = static_cast<double>(step) / kSteps;
    bool hasMet = step == 0;
    for (int iteration = 0; iteration < 20; ++iteration) {
      VekMathPoint q[2];
      VekMathVector d[2][2], normal[2];
      for (int k = 0; k < 2; ++k) {
        const VekSurface& surface = *sides_[k].surface;
        const VekSurParam at = surface.CreateParam(x[2 * k], x[2 * k + 1]);
        double jet[9], turn[9] = {};
        surface.EvalJet(at.GetPatchU(), at.GetPatchV(), x[2 * k], x[2 * k + 1], 1, jet);
        if (!surface.EvalNormalJet(at.GetPatchU(), at.GetPatchV(), x[2 * k], x[2 * k + 1], 1, turn)) return false;
        const double r = share * sides_[k].offset;
        q[k] = VekMathPoint(jet[0] + r * turn[0], jet[1] + r * turn[1], jet[2] + r * turn[2]);
        normal[k] = VekMathVector(turn[0], turn[1], turn[2]);
        // The jets hold the value in entries 0 to 2, the derivative in u in 3 to 5 and that in v
        // in 6 to 8. The derivative of an offset point is that of the surface plus r times that of
        // the normal.
        for (int c = 0; c < 2; ++c) {
          const int o = 3 + 3 * c;
          d[k][c] = VekMathVector(jet[o] + r * turn[o], jet[o + 1] + r * turn[o + 1], jet[o + 2] + r * turn[o + 2]);
        }
      }
      // At share 0 the offsets are the surfaces themselves, so this step solves nothing. It fixes
      // the plane for the later steps: through the point on the edge, and at right angles to the
      // cross product of the two normals, which points along the edge.
      if (step == 0) {
        edge = q[0];
        across = normal[0] ^ normal[1];
        constexpr double kApart = 0.01;  // in resolutions: offsets that part by less still meet where they did
        const double farthest = std::max(std::fabs(sides_[0].offset), std::fabs(sides_[1].offset));
        // For unit normals the length of the cross product is the sine of the angle between the
        // surfaces. With an offset of 10 and a resolution of 0.001, a length of 1e-6 or less
        // counts as smooth. The test also keeps the division below away from zero.
        if (across.Norm() * farthest <= kApart * GetFactory()->GetResolution()) return false;
        across = across * (1 / across.Norm());
        break;
      }
      // Four equations for the four parameters: three make the offset points coincide, and the
      // fourth keeps the first of them in the plane. Without the fourth, the points could slide
      // along the curve in which the offsets meet. The right side is the error with its sign
      // turned, so the solution is added to x.
      double f[4];
      VekMathNxNMatrix J(4);
      for (int row = 0; row < 3; ++row) {
        f[row] = q[1][row] - q[0][row];
        for (int c = 0; c < 2; ++c) J.SetCoef(row, c, d[0][c][row]), J.SetCoef(row, 2 + c, -d[1][c][row]);
      }
      f[3] = (edge - q[0]) * across;
      for (int c = 0; c < 2; ++c) J.SetCoef(3, c, d[0][c] * across), J.SetCoef(3, 2 + c, 0);
      double change[4];
      // A system that cannot be solved gives up on the point and leaves its moved place as it was,
      // just as smooth surfaces do.
      if (J.Solve(f, change) != VekMathOK) return false;
      double size = 0;
      for (int i = 0; i < 4; ++i) x[i] += change[i], size = std::max(size, std::fabs(change[i]));
      if (!std::isfinite(size)) return false;
      if (hasMet = size < 1e-3 * GetModelTolerance().Epsg(); hasMet) break;
    }
    if (!hasMet) {
      // last belongs to step - 1, so kSteps - step + 1 steps are left. If step 3 fails, the way
      // from step 1 to step 2 is added 8 - 3 + 1 = 6 times more. If step 1 fails there is no
      // earlier way to go by, and the point stays at its start.
      for (int i = 0; i < 4; ++i) x[i] = step > 1 ? last[i] + (kSteps - step + 1) * (last[i] - former[i]) : last[i];
      break;
    }
    std::copy(last, last + 4, former);
    std::copy(x, x + 4, last);
  }
  std::copy(x, x + 4, point.moved);
  return true;
}

// Extends the surface over every side in found, far enough for the point that went farthest, and
// returns whether its largest limits have changed. It renews the box and the diagnostic each time,
// so those of the last round count.
bool VekExtrapolSurfacesForOffset::Grow(Side& side, int rank) {
  const VekSurLimits before = side.surface->GetMaxLimits();
  double low[2], high[2], least[2], most[2];
  side.limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int c = 0; c < 2; ++c) {
    const auto [first, last] = std::minmax_element(points_.begin(), points_.end(), [&](const Point& a, const Point& b) {
      return a.moved[2 * rank + c] < b.moved[2 * rank + c];
    });
    least[c] = first->moved[2 * rank + c], most[c] = last->moved[2 * rank + c];
  }
  constexpr double kMargin = 1.01;
  for (int k = 0; k < 4; ++k) {
    if (!(side.found & (1 << k))) continue;
    const int c = k / 2;
    // Measured from the limits, not from where the surface ends by now, with one percent to spare.
    // With a low limit of 0 and the farthest point at -2, the length is 1.01 * (0 + 2) = 2.02.
    const double missing = kMargin * (k % 2 == 0 ? low[c] - least[c] : most[c] - high[c]);
    const VekSurParam from = k % 2 == 0 ? side.limits.GetLow() : side.limits.GetHigh();
    constexpr VekExtrapolSurface::VekSurfaceSide kSides[] = {VekExtrapolSurface::LowU, VekExtrapolSurface::HighU,
                                                             VekExtrapolSurface::LowV, VekExtrapolSurface::HighV};
    try {
      VekExtrapolSurface(GetFactory(), side.surface, &from, kSides[k],
                         VekMathVector2D(c == 0 ? missing : 0, c == 1 ? missing : 0), 0, configuration_.Get(),
                         VekExtrapolSurface::ParameterForm)
          .Run();
    } catch (VekError::ThrowSmartPtr& error) {  // the limits show how far it came
      // Other failures end the growth over this side only, and the remaining sides still get their
      // turn.
      if (VekEndsTheRun(error.Get())) throw;
    }
  }
  const VekSurLimits now = side.surface->GetMaxLimits();
  // The box is what the points need, cut down to what the surface has after growing.
  side.box = VekSurLimits(least[0], least[1], most[0], most[1], side.surface->GetParamReference());
  side.box.SetToIntersection(now);
  // If no side was found, a refusal in this round decides between the two answers. Otherwise the
  // surface counts as beyond its limits once it reaches past them by more than Epsg, which also
  // holds for a surface that was larger than the given limits from the start.
  if (side.found == 0)
    side.diagnostic = side.isRefused ? CannotExtrapolate : NoExtrapolation;
  else
    side.diagnostic = side.limits.IsContaining(now, GetModelTolerance().Epsg()) ? WithinLimits : BeyondLimits;
  return !(now == before);
}

void VekExtrapolSurfacesForOffset::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  out << "EdgeCurve = " << VekGeoOpDebug::StringForID(edge_) << "\n";
  for (const Side& side : sides_)
    out << "Surface = " << VekGeoOpDebug::StringForID(side.surface) << ", offset " << side.offset << "\n";
}
void VekExtrapolSurfacesForOffset::DumpOutput(VekOzmOutput& out) {
  for (const Side& side : sides_) out << "Diagnostic = " << side.diagnostic << ", sides " << side.found << "\n";
}

// --- Record and replay

void VekExtrapolSurfacesForOffset::WriteInput(VekOzmStream& stream) {
  // Read takes the items in this same order, so both have to change together. The offset travels
  // as the fifth value behind the four limits.
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometry* inputs[] = {edge_, sides_[0].surface, sides_[1].surface};
  stream.WriteGeometryZ9(inputs, 3, "InputGeometry");
  double range[2];
  range_.GetExtremities(range[0], range[1]);
  stream.WriteDouble(range, 2, "Limits");
  for (const Side& side : sides_) {
    double values[5];
    side.limits.GetExtremities(values[0], values[1], values[2], values[3]);
    values[4] = side.offset;
    stream.WriteDouble(values, 5, "Limits");
    stream.WriteLong(side.allowed, "Sides");
    stream.WriteBoolean(side.isGiven, "IsGiven");
  }
  stream.WriteBoolean(avoidsEnds_, "AvoidExtremities");
}
VekOzmOperator* VekExtrapolSurfacesForOffset::Read(VekOzmStream& stream, short version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "InputGeometry", "VekExtrapolSurfacesForOffset", 3);
  double range[2], values[2][5];
  int allowed[2];
  uchar isGiven[2], avoidsEnds = 0;
  stream.ReadDouble(range, 2, "Limits");
  // The range, and below it the limits and the offsets, are scaled by the same ratio as the
  // geometry, so that they still fit it.
  for (double& value : range) value *= input.GetRatio();
  for (int k = 0; k < 2; ++k) {
    stream.ReadDouble(values[k], 5, "Limits");
    for (double& value : values[k]) value *= input.GetRatio();
    stream.ReadLong(allowed[k], "Sides");
    isGiven[k] = allowed[k] != SidesAll;  // the first version does not record it
    if (version >= kHasGivenLimits) stream.ReadBoolean(isGiven[k], "IsGiven");
  }
  stream.ReadBoolean(avoidsEnds, "AvoidExtremities");
  if (!input.geometry || !input.geometry->IsATypeOf(VekEdgeCurve::kType)) return nullptr;
  const auto* edge = VekReadAs<VekEdgeCurve>(input.all[0]);
  const VekSurface* surfaces[] = {VekReadAs<VekSurface>(input.all[1]), VekReadAs<VekSurface>(input.all[2])};
  auto op = std::make_unique<VekExtrapolSurfacesForOffset>(input.factory, configuration, edge,
                                                           VekCrvLimits(range[0], range[1], edge->GetParamReference()),
                                                           surfaces[0], surfaces[1], values[0][4], values[1][4]);
  for (int k = 0; k < 2; ++k) {
    op->SetLimits(
        k, VekSurLimits(values[k][0], values[k][1], values[k][2], values[k][3], surfaces[k]->GetParamReference()),
        allowed[k]);
    // SetLimits has just marked the limits as given, so the recorded flag is put back afterwards.
    // Otherwise WidenLimits would also widen limits that the caller never set.
    op->sides_[k].isGiven = isGiven[k] != 0;
  }
  op->AvoidExtremities(avoidsEnds);
  return input.HandOver(std::move(op));
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekExtrapolSurfacesForOffset(VekOzmStream& stream, short,
                                                                              short version) {
  return VekExtrapolSurfacesForOffset::Read(stream, version);
}
// An item added to the record needs a higher kNewest and a test of the version in Read, as isGiven
// has, so that older records can still be read.
static const VekReplayLoader loader("VekExtrapolSurfacesForOffset", &VekLoadVekExtrapolSurfacesForOffset, kNewest);

void VekExtrapolSurfacesForOffset::WriteOutput(VekOzmStream& stream) {
  for (const Side& side : sides_) {
    stream.WriteLong(side.diagnostic, "Diagnostic");
    double box[4];
    side.box.GetExtremities(box[0], box[1], box[2], box[3]);
    stream.WriteDouble(box, 4, "Box");
  }
}
uchar VekExtrapolSurfacesForOffset::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
  const double ratio = scale ? scale->GetScaleRatio() : 1;
  bool isSame = true;
  // Both sides are read in full even after a difference, to stay in step with what WriteOutput
  // wrote. The recorded boxes are brought to the present scale by the ratio, while the diagnostics
  // are compared as they are.
  for (const Side& side : sides_) {
    double recorded[4], box[4];
    const int diagnostic = stream.Read<int>();
    stream.ReadDouble(recorded, 4, "Box");
    side.box.GetExtremities(box[0], box[1], box[2], box[3]);
    isSame &= diagnostic == side.diagnostic;
    for (int k = 0; k < 4; ++k) isSame &= std::fabs(recorded[k] * ratio - box[k]) < GetModelTolerance().Resolution();
  }
  if (!isSame) out << "The surfaces grew otherwise than recorded\n";
  return isSame;
}

VekExtrapolSurfacesForOffset* CreateExtrapolationForOffset(VekGeoFactory* factory,
                                                           VekSoftwareConfiguration* configuration,
                                                           const VekEdgeCurve* edge, const VekCrvLimits& limits,
                                                           const VekSurface* surface1, const VekSurface* surface2,
                                                           double offset1, double offset2, VekSkillValue skill) {
  return VekFinishOperator(
      new VekExtrapolSurfacesForOffset(factory, configuration, edge, limits, surface1, surface2, offset1, offset2),
      skill);
}

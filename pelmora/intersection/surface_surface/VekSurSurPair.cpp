/*
 * Treats two limited surfaces as one problem in four unknowns: indices 0 and 1 are u and v of the
 * first surface, 2 and 3 those of the second, so unknown k belongs to surface k / 2 and direction
 * k % 2. The constructor derives the domain, speeds, creases, leaps and both equation systems, and
 * the queries about places, borders and tracks build on these. Multiplying a parameter difference
 * by speed[k] gives a length, which is how tolerances in space are applied to unknowns. Some const
 * methods fill caches: the last point, the shapes and the breaks.
 */
#include "VekSurSurPair.h"

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekCanonicalSurface.h"
#include "VekConic.h"
#include "VekFindTips.h"
#include "VekFootOnSurface.h"
#include "VekFormulaBreaks.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathJets.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekNurbsShape.h"
#include "VekRevolutionSurface.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/framework/VekSurfaceTangentFrame.h"

// From where a surface is computed: of a lens, that may be far from it. The origin for surfaces without a centre.
static VekMathPoint FindCentre(const VekSurface& basic) {
  VekMathPoint centre;
  const VekCurve* profile = nullptr;
  if (basic.IsATypeOf(VekCanonicalSurface::kType)) {
    VekMathAxis axis;
    static_cast<const VekCanonicalSurface&>(basic).GetAxis(axis);
    centre = axis.GetOrigin();
  } else if (basic.IsATypeOf(VekRevolutionSurface::kType)) {
    profile = static_cast<const VekRevolutionSurface&>(basic).GetProfile();
  } else if (basic.IsATypeOf(VekTabulatedCylinder::kType)) {
    profile = static_cast<const VekTabulatedCylinder&>(basic).GetProfile();
  }
  // A profile that is no conic gives no centre, so such a surface keeps the default point as well.
  if (profile && profile->IsATypeOf(VekConic::kType)) static_cast<const VekConic*>(profile)->GetCenter(centre);
  return centre;
}

constexpr double kBesideLeap = 1e-3;  // in resolutions: far enough for rounding

// Where limits end at a leap, the surface ends before it. A crease belongs to what begins there: limits that end at one
// do so as near before it as can be.
static VekSurLimits KeepOffLeaps(const VekSurface& surface, const VekSurLimits& limits) {
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  bool isMoved = false;
  const VekSurParam start = surface.CreateParam(low[0], low[1]), end = surface.CreateParam(high[0], high[1]);
  // A local parameter of 0 means that the high limit is exactly on a knot and is counted to the
  // patch after it. Comparing patches leaves out limits that do not reach beyond the patch they
  // start in.
  const bool isAtKnot[] = {end.GetLocalU() == 0 && end.GetPatchU() > start.GetPatchU(),
                           end.GetLocalV() == 0 && end.GetPatchV() > start.GetPatchV()};
  for (const int k : {0, 1}) {
    constexpr double kBefore = 1e-15;  // of the width: next to 0 there are far smaller numbers
    // The lower of two candidates is taken. From 0 towards -1, nextafter gives a number so tiny
    // that it vanishes in any sum, and the share of the width gives -1e-15. From 1000 towards 999
    // that share is lost in rounding, and nextafter still moves the limit.
    if (isAtKnot[k])
      high[k] = std::min(std::nextafter(high[k], low[k]), std::lerp(high[k], low[k], kBefore)), isMoved = true;
    for (const double leap : VekFindLeaps(surface, k)) {
      const double near = VekGetWidthOfLeap(surface, k), beside = kBesideLeap * near;
      // A limit within the width of a leap is placed just inside, whichever side it was on. With a
      // leap at 2 and a width of 1e-5, a low limit of 2.000003 becomes 2.00000001. This follows
      // the step for knots and overrides it where both apply.
      if (std::fabs(low[k] - leap) <= near) low[k] = leap + beside, isMoved = true;
      if (std::fabs(high[k] - leap) <= near) high[k] = leap - beside, isMoved = true;
    }
  }
  return isMoved ? VekSurLimits(low[0], low[1], high[0], high[1], limits.GetReference()) : limits;
}

// Creates the set of patches once for both surfaces; pairs made from this one for other limits
// share it.
VekSurSurPair::VekSurSurPair(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                             VekSurface* const surfaces[2], const VekSurLimits limits[2])
    : VekSurSurPair(factory, configuration, surfaces, limits,
                    std::make_shared<const VekPassedPatches>(
                        std::initializer_list<const VekSurface*>{surfaces[0], surfaces[1]})) {}

VekSurSurPair::VekSurSurPair(const VekSurSurPair& whole, const VekSurLimits limits[2])
    : VekSurSurPair(whole.factory, whole.configuration.Get(), whole.surface, limits, whole.patches_) {
  // The delegated constructor has already derived reach and the tolerance of the unknowns from the
  // speeds within the new limits. Copying the speeds afterwards makes the later queries measure
  // lengths just as the whole pair does.
  std::copy_n(whole.speed, 4, speed);
  std::ranges::copy(whole.shapes_, shapes_);
}

// The language initializes members in the order of their declaration, not of this list. The class
// must therefore declare limits before features, and tolerance, resolution and exact in this
// sequence, as each is computed from the one before.
VekSurSurPair::VekSurSurPair(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                             VekSurface* const surfaces[2], const VekSurLimits given[2], const Patches& shared)
    : factory(factory),
      configuration(configuration),
      surface{surfaces[0], surfaces[1]},
      limits{KeepOffLeaps(*surfaces[0], given[0]), KeepOffLeaps(*surfaces[1], given[1])},
      tolerance(factory->GetToleranceObject()),
      resolution(tolerance.Resolution()),
      exact(1e-4 * resolution),
      features{{*surfaces[0], limits[0]}, {*surfaces[1], limits[1]}},
      patches(*shared),
      patches_(shared) {
  for (int i = 0; i < 2; ++i) {
    surface[i]->GetEquation(equations[i][0], equations[i][1], equations[i][2]);
    double low[2], high[2];
    limits[i].GetExtremities(low[0], low[1], high[0], high[1]);
    // The domain takes the limits after KeepOffLeaps, so a domain border can lie slightly inside
    // the limit that was given.
    for (int d = 0; d < 2; ++d) domain.SetInterval(2 * i + d, VekMathInterval(low[d], high[d]));
    // Parameters need not be lengths: knots from 0 to 1 are usual.
    for (int d = 0; d < 2; ++d) speed[2 * i + d] = features[i].GetSpeed(d);
    for (const VekCrease& crease : features[i].FindCreases()) creases.push_back({2 * i + crease.k, crease.value});
    for (const int k : {0, 1})
      for (const double leap : VekFindLeaps(*surfaces[i], k)) leaps.push_back({2 * i + k, leap});
    // At the apex of a double cone curves also turn in the parameter plane.
    for (const int k : {0, 1})
      for (const double tip : VekFindTips(*surfaces[i], k))
        if (tip > low[k] + resolution && tip < high[k] - resolution) creases.push_back({2 * i + k, tip});
  }
  // Maps values back to indices in creases, separately for each unknown. It relies on creases
  // being complete and keeping its order from here on.
  for (size_t i = 0; i < creases.size(); ++i) creaseValues[creases[i].k].Add(creases[i].value, i);
  double lengths[4];
  for (int k = 0; k < 4; ++k) lengths[k] = speed[k] * domain.GetInterval(k).Length();
  // The longer side of each surface, and of these two the shorter. Sides of 10 and 2 against 5 and
  // 40 give 10.
  reach = std::min(std::max(lengths[0], lengths[1]), std::max(lengths[2], lengths[3]));
  constexpr double kLongest = 0.1;  // in resolutions
  // The length that Epsg stands for in the fastest unknown. Where it exceeds a tenth of the
  // resolution, the scale shrinks in proportion: with a resolution of 1e-3 and a longest of 1e-3
  // the factor is 0.1. Otherwise the factor stays 1.
  const double longest = tolerance.Epsg() * *std::max_element(speed, speed + 4);
  unknownTolerance = std::make_unique<VekTolerance>(tolerance.Scale() * std::min(1., kLongest * resolution / longest));
  // Starts are exact up to rounding, and so are the curves from them: a march that took the resolution for a root would
  // follow borders that the curve only passes.
  system = std::make_unique<VekFunctionIntersectionSurSur>(configuration, equations[0], equations[1], resolution,
                                                           tolerance.Epsg(), *unknownTolerance);
  system->SetPatches(&patches);
  system->SetDomain(&domain);
  for (const VekSurface* const side : surface) {
    const VekMathPoint centre = FindCentre(*side->GetBasicSurface());
    for (int k = 0; k < 3; ++k) system->NoteCoordinate(centre[k]);
  }
  system->BuildSingularSystem(VekFunctionIntersectionSurSur::SpecialPoints, nullptr, nullptr);
  // It receives this pair while that is still under construction, so it comes last, when the
  // domain, the speeds and the first system are ready.
  contactSystem = std::make_unique<VekFunctionContactSurSur>(*this);
}

const VekNurbsShape* VekSurSurPair::FindShape(int side) const {
  // The search runs at the first request for a side, and its result is kept; a pair made for other
  // limits copies what has been found by then.
  if (!shapes_[side]) shapes_[side] = VekNurbsShape::Find(*surface[side]->GetBasicSurface(), resolution);
  return shapes_[side]->get();
}

double VekSurSurPair::GetMostGap() const {
  // Rounding each of three coordinates moves it by half a unit at most, and half the square root
  // of 3 is about 0.866. Both surfaces may be off in opposite directions, so their shares add up:
  // two digits of 0.01 give 0.0174.
  constexpr double kCorner = 0.87;  // of a unit: so far rounding moves a place at most
  double typed = 0;
  for (const VekSurface* const side : surface)
    if (const auto shape = VekNurbsShape::FindMeant(*side)) typed += kCorner * shape->digit;
  return std::max(resolution, typed);
}

// Finds the parameter line that lies about the given length away from another; the sign of the
// length chooses the side. The speed gives a first guess, which stands if the surface has moved at
// least a tenth of the length there. Otherwise the way is doubled until the full length is
// reached, then refined between its last two values. With a length of 1 and a speed of 10 the
// tries are 0.1, 0.2, 0.4 and so on.
double VekSurSurPair::GetLineBeside(int k, double line, double length) const {
  constexpr double kSlow = 0.1;
  const double step = length / speed[k], end = length < 0 ? domain.GetMin(k) : domain.GetMax(k);
  double x[4];
  x[k ^ 1] = std::lerp(domain.GetMin(k ^ 1), domain.GetMax(k ^ 1), 0.47);
  // A value on a crease belongs to the piece above it, so a way downwards has to start just below
  // the line.
  x[k] = length < 0 ? std::nextafter(line, -HUGE_VAL) : line;  // the surface may be torn there
  const VekMathPoint from = EvalPoint(k / 2, x);
  const auto isFar = [&](double way, double distance) {
    x[k] = line + way;
    return EvalPoint(k / 2, x).DistanceTo(from) >= distance;
  };
  if (isFar(step, kSlow * std::fabs(length))) return line + step;
  double way = step;
  while (!isFar(way, std::fabs(length)))
    if (way *= 2; std::fabs(way) >= std::fabs(end - line)) return line + step;  // a line that hardly moves anywhere
  return line + VekBisect<10>(way, 0.5 * way, [&](double middle) { return isFar(middle, std::fabs(length)); }).inside;
}

double VekSurSurPair::GetWayFromLeap(int k) const { return kBesideLeap * VekGetWidthOfLeap(*surface[k / 2], k % 2); }

// A curve that is drawn up to a leap must not be evaluated beyond it by rounding.
VekMathIntervalND VekSurSurPair::GetSmoothPart(const double* x) const {
  VekMathIntervalND part = VekGetSmoothPart(domain, creases, x);
  for (const auto& [k, leap] : leaps) {
    const double beside = GetWayFromLeap(k);
    // A value exactly on the leap counts to the upper piece. With several leaps the max and min
    // only ever narrow the part, so the order of the leaps does not matter.
    if (x[k] >= leap)
      part.SetMin(k, std::max(part.GetMin(k), leap + beside));
    else
      part.SetMax(k, std::min(part.GetMax(k), leap - beside));
  }
  return part;
}

VekMathPoint VekSurSurPair::EvalPoint(int side, const double* x) const {
  double place[3];
  VekMathJet::Of(equations[side], x[2 * side], x[2 * side + 1], 0, place);
  return VekMathPoint(place);
}

// Gives the point midway between the places on both surfaces. The last unknowns are remembered and
// compared exactly, so even the smallest change evaluates anew. The check for an interruption
// comes first, so that it also happens when the remembered point is returned.
VekMathPoint VekSurSurPair::EvalPoint(const double* x) const {
  VekMathInterruption::Check();  // all work on finished tracks comes by here
  if (!std::equal(x, x + 4, last_)) {
    const VekMathPoint p = EvalPoint(0, x);
    lastPoint_ = p + (EvalPoint(1, x) - p) * 0.5;
    std::copy_n(x, 4, last_);
  }
  return lastPoint_;
}

double VekSurSurPair::ComputeGap(const double* x) const { return EvalPoint(0, x).DistanceTo(EvalPoint(1, x)); }

double VekSurSurPair::ComputeGapAcross(const double* x) const {
  VekMathVector normal;
  // Measured along the normal of the first surface, an offset of the two places along that surface
  // does not count. Where there is no normal, the full distance is used, which does count it.
  return surface[0]->EvalNormal(CreateParam(0, x), normal) ? std::fabs((EvalPoint(1, x) - EvalPoint(0, x)) * normal)
                                                           : ComputeGap(x);
}

// Follows the straight way in the unknowns and needs the gap to stay within the distance at 17
// evenly spread places. The patches are asked afterwards, since details smaller than a sixteenth
// of the way could lie between these.
bool VekSurSurPair::MeetsBetween(const double* from, const double* to, double distance) const {
  constexpr int kSteps = 16;
  const auto eval = [&](int k, double share) { return std::lerp(from[k], to[k], share); };
  for (int i = 0; i <= kSteps; ++i) {
    const double share = static_cast<double>(i) / kSteps,
                 x[4] = {eval(0, share), eval(1, share), eval(2, share), eval(3, share)};
    if (ComputeGap(x) > distance) return false;
  }
  return MeetsInPatches(eval, distance);
}

// Steps by the best combination of both tangents. A place on the surface is reached in a few steps; from far beside it,
// as near the axis of a pipe, they would hardly get shorter.
bool VekSurSurPair::Project(int side, double* x) const {
  constexpr int kMostSteps = 32;
  const int other = 1 - side;
  // The goal stays fixed while only the two unknowns of the other surface move, directly in x.
  // They may leave the domain, so a caller that minds has to test this afterwards, as Move does
  // with IsInside.
  const VekMathPoint goal = EvalPoint(side, x);
  for (int n = 0; n < kMostSteps; ++n) {
    double step[4] = {};
    VekSurEvalLocal here;
    surface[other]->Eval(CreateParam(other, x), VekSurEvalCommand::EvalFirstDeriv, here);
    // The values hold the place first, then the derivative by u from index 3 and that by v from
    // index 6.
    const VekSurfaceTangentFrame frame(VekMathVector(here.values + 3), VekMathVector(here.values + 6));
    const VekMathVector away = goal - VekMathPoint(here.values);
    frame.GetParamDirection(away, step + 2 * other);
    const double length = ComputeLength(step);
    // Tested before the step is added, so that x keeps its last finite values.
    if (!std::isfinite(length)) return false;  // in a pole
    for (int d = 2 * other; d < 2 * other + 2; ++d) x[d] += step[d];
    // The distance is from before this step. A step shorter than a ten-thousandth of the
    // resolution cannot change the answer noticeably, which saves another evaluation.
    if (length < exact) return away.Norm() <= resolution;  // such a step hardly changes it
  }
  return ComputeGap(x) <= resolution;
}

// Leads one side straight to the goal and lets the other follow by Project, each time from the
// foot found before. Small steps keep the follower on its branch, where one big step could land on
// another. On failure x stays where the walk ended.
bool VekSurSurPair::Move(int side, const double* goal, double* x) const {
  constexpr int kSteps = 32;
  const double start[2] = {x[2 * side], x[2 * side + 1]};
  std::vector<double> shares;
  for (int i = 1; i <= kSteps; ++i) shares.push_back(static_cast<double>(i) / kSteps);
  // A long way may lead over a notch that is narrower than a step.
  for (const auto& patch : patches.Find(
           1, [&](int k, double share) { return k / 2 == side ? std::lerp(start[k % 2], goal[k % 2], share) : x[k]; }))
    shares.push_back(patch.middle);
  // The middles of patches were appended behind the even steps; unsorted, the walk would jump back
  // and forth.
  std::sort(shares.begin(), shares.end());
  for (const double share : shares) {
    for (int d = 0; d < 2; ++d) x[2 * side + d] = std::lerp(start[d], goal[d], share);
    if (!Project(side, x)) return false;
  }
  return IsInside(1 - side, x, resolution);
}

// On the shorter way, which may lead across a seam.
static double GetBetween(const VekSurSurPair& pair, int k, double from, double to, double part) {
  // In a closed direction from 0 to 10, the way from 9 to 2 is 7 and thus longer than half a turn.
  // The target becomes 12, the middle 10.5, and that is brought back to 0.5.
  const double low = pair.domain.GetMin(k), high = pair.domain.GetMax(k), turn = high - low;
  if (!pair.features[k / 2].IsClosed(k % 2) || std::fabs(to - from) <= 0.5 * turn) return std::lerp(from, to, part);
  const double value = std::lerp(from, to > from ? to - turn : to + turn, part);
  return value < low ? value + turn : value > high ? value - turn : value;
}

bool VekSurSurPair::KeepsTouching(const double* x, const double* y) const {
  constexpr double kMost = 1.001;  // in resolutions: surfaces may lie just one apart, but for rounding
  const auto isNear = [&](double share) {
    double between[4];
    for (int k = 0; k < 4; ++k) between[k] = GetBetween(*this, k, x[k], y[k], share);
    // Written as a negation, so that a gap that is not a number, as may arise in a pole, does not
    // break the contact.
    return !(ComputeGap(between) > kMost * resolution);
  };
  // A long way may lead over a pit that is smaller than the steps between these places.
  return VekHoldsBetween(isNear) &&
         MeetsInPatches([&](int k, double share) { return GetBetween(*this, k, x[k], y[k], share); },
                        kMost * resolution);
}

// Walks along the straight line in space between two places and looks for feet on both surfaces
// below it. The contact is one if at each tested share the feet touch and have not slipped back to
// one of the ends.
bool VekSurSurPair::AreOneContact(const double* x, const double* y) const {
  const VekMathPoint from = EvalPoint(x), to = EvalPoint(y);
  return VekHoldsBetween([&](double share) {
    const VekMathPoint above = from + (to - from) * share;
    double feet[4];
    for (int k = 0; k < 4; ++k) feet[k] = GetBetween(*this, k, x[k], y[k], share);
    // The places between in the parameters often need no search: if they touch already, this share
    // is settled.
    if (ComputeGap(feet) <= resolution) return true;
    // The first guess is both the start and the result of the search, within the limits of each
    // surface. HUGE_VAL reports that there is no foot, which ends the contact.
    for (const int k : {0, 2}) {
      const double low[2] = {domain.GetMin(k), domain.GetMin(k + 1)},
                   high[2] = {domain.GetMax(k), domain.GetMax(k + 1)};
      if (VekFootOnSurface(configuration.Get(), *surface[k / 2], above, tolerance, low, high, feet + k) == HUGE_VAL)
        return false;
    }
    const VekMathPoint foot = EvalPoint(feet);
    const auto leadsBackTo = [&](const VekMathPoint& end) {
      constexpr double kNear = 0.5;  // of the way there: what lies opposite in a ring may have no foot between
      return foot.DistanceTo(end) < kNear * above.DistanceTo(end);
    };
    // For ends 10 apart, the middle is 5 from both. A foot less than 2.5 from an end shows that
    // nothing lies below the middle itself, as over the hole of a ring.
    return !(ComputeGap(feet) > resolution) && !leadsBackTo(from) && !leadsBackTo(to);
  });
}

// Places of both surfaces at a distance around one, over each other.
template <class Visit>
static void VisitAround(const VekSurSurPair& pair, const double* x, double distance, const Visit& visit) {
  constexpr int kDirections = 16;
  const VekSurfaceTangentFrame frame(pair.surface[0], pair.CreateParam(0, x));
  for (int i = 0; i < kDirections; ++i) {
    const double angle = Vek2PI * i / kDirections, away[2] = {distance * std::cos(angle), distance * std::sin(angle)};
    double step[2], beside[4] = {x[0], x[1], x[2], x[3]};
    // Turns an offset in lengths on the tangent plane into one in parameters, so that the places
    // form a circle in space even where u and v have different speeds or are not at right angles.
    frame.ApplyInverseMetric(away, step);
    for (int d = 0; d < 2; ++d) beside[d] += step[d];
    pair.Project(0, beside);
    visit(beside);
  }
}

VekMathInterval VekSurSurPair::GetGapsAround(const double* x, double distance) const {
  double least = HUGE_VAL, most = 0;
  VisitAround(*this, x, distance, [&](const double* beside) {
    const double gap = ComputeGap(beside);
    // One gap that is not finite opens the interval to everything from 0 to HUGE_VAL, and later
    // gaps cannot narrow it again. No bound can then be concluded from it.
    if (std::isfinite(gap))
      least = std::min(least, gap), most = std::max(most, gap);
    else
      least = 0, most = HUGE_VAL;
  });
  return VekMathInterval(least, most);
}

VekSurParam VekSurSurPair::CreateParam(int side, const double* x) const {
  return surface[side]->CreateParam(x[2 * side], x[2 * side + 1]);
}

VekSurLimits VekSurSurPair::GetLimits(int side, const VekMathIntervalND& part) const {
  const int u = 2 * side, v = u + 1;
  return VekSurLimits(part.GetMin(u), part.GetMin(v), part.GetMax(u), part.GetMax(v),
                      surface[side]->GetParamReference());
}

const std::vector<double>& VekSurSurPair::FindBreaks(int k) const {
  std::vector<double>& breaks = breaks_[k];
  // Both ends of the domain are always put in, so a filled list is never empty, and emptiness can
  // mean that it was not computed yet.
  if (!breaks.empty()) return breaks;
  const double low = domain.GetMin(k), high = domain.GetMax(k);
  breaks = VekFindFormulaBreaks(*surface[k / 2], k % 2, low, high);
  breaks.insert(breaks.begin(), low), breaks.push_back(high);
  return breaks;
}

std::vector<double> VekSurSurPair::FindBreaks(int k, const VekMathIntervalND& part) const {
  const std::vector<double>& all = FindBreaks(k);
  // Only breaks strictly inside the part are taken, so that its ends do not appear twice. Breaks
  // 0, 1, 2, 3 and a part from 1 to 2.5 give 1, 2, 2.5.
  std::vector<double> breaks(std::ranges::upper_bound(all, part.GetMin(k)),
                             std::ranges::lower_bound(all, part.GetMax(k)));
  breaks.insert(breaks.begin(), part.GetMin(k)), breaks.push_back(part.GetMax(k));
  return breaks;
}

bool VekSurSurPair::IsInside(int side, const double* x, double allowed) const {
  for (int k = 2 * side; k < 2 * side + 2; ++k) {
    // The allowance is a length in space. With 0.01 allowed and a speed of 100, the parameter may
    // be beyond the domain by 0.0001.
    const double near = allowed / speed[k];
    if (x[k] < domain.GetMin(k) - near || x[k] > domain.GetMax(k) + near) return false;
  }
  return true;
}

bool VekSurSurPair::IsOnBorder(int k, double value) const { return IsOnBorder(domain, k, value, resolution); }

bool VekSurSurPair::IsOnBorder(const VekMathIntervalND& part, int k, double value, double within) const {
  const double near = within / speed[k];
  // The test asks for the inner part and negates it, so values beyond a border count as on it, and
  // so does one that is not a number.
  return !(value > part.GetMin(k) + near && value < part.GetMax(k) - near);
}

bool VekSurSurPair::IsOnBorder(const VekMathIntervalND& part, const double* x, double within) const {
  for (int k = 0; k < 4; ++k)
    if (IsOnBorder(part, k, x[k], within)) return true;
  return false;
}

// True if unknown k hardly changes on this way, measured against the whole length of the way; the
// way then follows a line of constant k.
bool VekSurSurPair::RunsAlong(int k, const double* way, double sine) const {
  return std::fabs(way[k]) * speed[k] <= sine * ComputeLength(way);
}

// Puts a value that is near one end of a closed direction exactly on the other end. For a domain
// from 0 to 10, a value of 0.0000001 becomes 10, not 10.0000001. When it returns false, x is
// unchanged.
bool VekSurSurPair::CrossSeam(int k, double* x) const {
  const double low = domain.GetMin(k), high = domain.GetMax(k);
  const bool isLow = x[k] - low < high - x[k];
  if (!features[k / 2].IsClosed(k % 2) || std::fabs(x[k] - (isLow ? low : high)) * speed[k] > resolution) return false;
  x[k] = isLow ? high : low;
  return true;
}

// Returns the unknown in which both ends lie on the same border of the domain, or 4 if there is
// none. The comparison is exact, so only values that were set to the border are recognized, not
// ones merely close to it.
int VekSurSurPair::FindBorder(const double* from, const double* to) const {
  int k = 0;
  while (k < 4 && (from[k] != to[k] || (from[k] != domain.GetMin(k) && from[k] != domain.GetMax(k)))) ++k;
  return k;
}

double VekSurSurPair::ComputeLength(const double* step) const {
  double squares[4];
  for (int k = 0; k < 4; ++k) squares[k] = step[k] * speed[k] * step[k] * speed[k];
  const double first = squares[0] + squares[1], second = squares[2] + squares[3];
  // The longer of the two lengths counts: 3 and 4 on the first surface and 1 and 1 on the second
  // give 5. A comparison with NaN is false, so a NaN in the first is returned as it is, and one in
  // the second needs its own test.
  return std::sqrt(first < second || std::isnan(second) ? second : first);  // in a pole, neither may hide the other
}

// The angle is taken in all four unknowns together after scaling by the speeds. If one of the
// vectors is zero, the result is not a number.
double VekSurSurPair::ComputeCosine(const double* a, const double* b) const {
  double dot = 0, squares[2] = {};
  for (int k = 0; k < 4; ++k) {
    const double p = a[k] * speed[k], q = b[k] * speed[k];
    dot += p * q, squares[0] += p * p, squares[1] += q * q;
  }
  return dot / std::sqrt(squares[0] * squares[1]);
}

double VekSurSurPair::GetLineBesidePole(int k, double border) const {
  constexpr double kBeside = 100, kMost = 0.01;  // in resolutions; of the width
  // The border must be exactly one of the two domain limits, because everything but the minimum is
  // taken for the upper end.
  return features[k / 2].GetBesidePole(k % 2, border != domain.GetMin(k), kBeside * resolution, kMost);
}

bool VekSurSurPair::IsSamePoint(const double* x, const double* y) const {
  // Different unknowns can stand for one point, as on both sides of a seam. Closeness in space
  // alone is not enough, so the features of both surfaces must agree too.
  return IsSamePlace(x, y) || (EvalPoint(x).DistanceTo(EvalPoint(y)) <= resolution && features[0].IsSamePoint(x, y) &&
                               features[1].IsSamePoint(x + 2, y + 2));
}

// The vectors of a track have unit length in the unknowns, which may have very different units. Between two points a
// track runs evenly in space.
void VekSurSurPair::GetWays(const VekMathSetOfPointsND& track, int i, double ways[2][4]) const {
  // A track without vectors gets its chord as the way at both ends, which makes the cubic in
  // EvalOnTrack exactly the straight line.
  const auto* const vectors = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(&track);
  const double *const a = track[i], *const b = track[i + 1];
  const auto measure = [&](const double* way) {
    double square = 0;
    for (int k = 0; k < 4; ++k) square += way[k] * way[k] * speed[k] * speed[k];
    return std::sqrt(square);
  };
  double chord[4];
  for (int k = 0; k < 4; ++k) chord[k] = b[k] - a[k];
  for (const int end : {0, 1}) {
    std::copy_n(chord, 4, ways[end]);
    if (!vectors) continue;
    double vector[4];
    vectors->GetVector(i + end, vector);
    const double length = measure(vector);
    // Each vector is stretched to the length of the chord: for a chord of 2 and a vector measuring
    // 0.5 the factor is 4. A vector of length zero gives a zero way instead of a division by zero.
    for (int k = 0; k < 4; ++k) ways[end][k] = length > 0 ? vector[k] * measure(chord) / length : 0;
  }
}

void VekSurSurPair::EvalOnTrack(const VekMathSetOfPointsND& track, double position, double* x) const {
  // The whole part of the position chooses the chord and the rest is the share on it. The last
  // point has no chord of its own, so it is reached with a share of 1 on the chord before. The
  // track needs at least two points.
  const int i = std::min(static_cast<int>(position), track.GetNumberOfPoints() - 2);
  const double *const a = track[i], *const b = track[i + 1], s = position - i;
  const double h0 = s * (1 - s) * (1 - s), h1 = s * s * (s - 1);
  double ways[2][4];
  GetWays(track, i, ways);
  for (int k = 0; k < 4; ++k) x[k] = a[k] + s * s * (3 - 2 * s) * (b[k] - a[k]) + h0 * ways[0][k] + h1 * ways[1][k];
}

void VekSurSurPair::EvalDirection(const VekMathSetOfPointsND& track, double position, double* along) const {
  const int i = std::min(static_cast<int>(position), track.GetNumberOfPoints() - 2);
  const double *const a = track[i], *const b = track[i + 1], s = position - i;
  double ways[2][4];
  GetWays(track, i, ways);
  // The derivative of the cubic in EvalOnTrack by the position. At a share of 0 or 1 only the way
  // of that end remains. Both methods must be changed together.
  for (int k = 0; k < 4; ++k)
    along[k] = 6 * s * (1 - s) * (b[k] - a[k]) + (1 - s) * (1 - 3 * s) * ways[0][k] + s * (3 * s - 2) * ways[1][k];
}

// How far a place on a track can lie beside a chord.
static double GetSag(double squareOfChord, double resolution) {
  return 0.25 * std::sqrt(squareOfChord) + resolution;  // far beyond what the march allows between its points
}

double VekSurSurPair::GetReachOfTrack(const VekMathSetOfPointsND& track) const {
  double longest = 0;
  for (int i = 0; i + 1 < track.GetNumberOfPoints(); ++i) {
    double square = 0;
    for (int k = 0; k < 4; ++k) {
      const double chord = (track[i + 1][k] - track[i][k]) * speed[k];
      square += chord * chord;
    }
    longest = std::max(longest, square);
  }
  constexpr double kForRounding = 1.001;
  // Based on the same sag as the first test in IsOnTrack, so a place farther than this from every
  // chord cannot be accepted there. A longest chord of 4 gives a reach of a little over 1.
  return kForRounding * GetSag(longest, resolution);
}

bool VekSurSurPair::IsOnTrack(const VekMathSetOfPointsND& track, const double* x, double* position) const {
  // Chords stay within the sag of the march; a branch nearer than that is excluded below.
  const int n = track.GetNumberOfPoints();
  for (int i = 0; i + 1 < n; ++i) {
    const double *a = track[i], *b = track[i + 1];
    double chord[4], away[4], along = 0, square = 0;
    for (int k = 0; k < 4; ++k) {
      chord[k] = (b[k] - a[k]) * speed[k];
      along += chord[k] * (x[k] - a[k]) * speed[k];
      square += chord[k] * chord[k];
    }
    // Two equal points have no direction; the ratio 0 then treats the chord as its first point.
    const double ratio = square > 0 ? std::clamp(along / square, 0., 1.) : 0;
    for (int k = 0; k < 4; ++k) away[k] = x[k] - a[k] - ratio * (b[k] - a[k]);
    const double far = GetSag(square, resolution);
    for (int k = 0; k < 4; ++k) away[k] *= speed[k];
    // A cheap rejection before any surface is evaluated; each surface is measured for itself, and
    // the farther one decides.
    if (std::max(away[0] * away[0] + away[1] * away[1], away[2] * away[2] + away[3] * away[3]) > far * far) continue;
    const bool isNode = ratio == 0 || ratio == 1;
    bool isThere = isNode && IsSamePlace(x, ratio == 0 ? a : b);
    if (!isNode) {
      // Between the points the track may bend. The place on it in the plane through x across the chord is exact.
      double y[4], normal[4], offset = 0, at = ratio;
      // A place z lies in the plane through x if normal * z + offset is 0. The speeds go in twice,
      // once with the chord and once here, because z is in plain parameters.
      for (int k = 0; k < 4; ++k) normal[k] = chord[k] * speed[k], offset -= normal[k] * x[k];
      constexpr int kRounds = 4;  // the track may run faster at one end, as it does beside an apex
      for (int round = 0; round < kRounds; ++round) {
        EvalOnTrack(track, i + at, y);
        double beyond = offset;
        for (int k = 0; k < 4; ++k) beyond += normal[k] * y[k];
        // Moving along the whole chord changes the plane's value by square, so the quotient is the
        // share to go back. Here the ratio is strictly between 0 and 1, so square is not 0. The
        // upper clamp stays below 1, because i + 1 would evaluate the next chord.
        at = std::clamp(at - beyond / square, 0., 0.999999);
      }
      // A border within the resolution of the other surface is no solution itself, and another curve may run beside it.
      const auto leadsThere = [&](VekMathImplicitSystem& solver) {
        constexpr double kAstray = 100, kAstrayOfChord = 0.01;  // the first in resolutions
        double z[4], way[4];
        std::copy_n(y, 4, z);
        if (solver.SolveOnHyperPlane(domain, normal, offset, z) != VekMathOK) return false;
        for (int k = 0; k < 4; ++k) way[k] = z[k] - y[k];
        // The solver may run off to another curve, so its result must stay near the track and also
        // coincide with x. With a resolution of 0.01 and a chord of 50, it may move by 1.
        return ComputeLength(way) <= std::max(kAstray * resolution, kAstrayOfChord * std::sqrt(square)) &&
               IsSamePlace(x, z);
      };
      // The cheapest test comes first. The contact system is only tried near singular places, and
      // it starts again from y, since each attempt works on its own copy.
      isThere = IsSamePlace(x, y) || leadsThere(*system) ||
                (system->IsInSingularNeighbourhood(x) && leadsThere(*contactSystem));
    }
    if (!isThere) continue;
    // This is the share along the straight chord, not along the bent track. It is written only on
    // success, and a caller that needs no position may pass null.
    if (position) *position = i + ratio;
    return true;
  }
  return false;
}

double VekSurSurPair::FindFoot(const VekMathSetOfPointsND& track, const double* x, double* nearest) const {
  const VekMathPoint place = EvalPoint(0, x);
  // If the track has no chord, or no distance is a number, this value is returned and nearest is
  // left untouched.
  double least = 1e300, foot[4];
  for (int i = 0; i + 1 < track.GetNumberOfPoints(); ++i)
    if (const double distance = FindFootOnChord(track, i, x, place, foot); distance < least)
      least = distance, std::copy_n(foot, 4, nearest);
  return least;
}

double VekSurSurPair::FindFootOnChord(const VekMathSetOfPointsND& track, int i, const double* x,
                                      const VekMathPoint& place, double* foot) const {
  double along = 0, square = 0;
  for (int k = 0; k < 4; ++k) {
    const double chord = (track[i + 1][k] - track[i][k]) * speed[k];
    along += chord * (x[k] - track[i][k]) * speed[k], square += chord * chord;
  }
  // The foot is nearest in the scaled unknowns of both surfaces, and it lies on the chord, not on
  // the bent track. The distance returned is then measured in space, on the first surface alone.
  const double ratio = square > 0 ? std::clamp(along / square, 0., 1.) : 0;
  for (int k = 0; k < 4; ++k) foot[k] = std::lerp(track[i][k], track[i + 1][k], ratio);
  return place.DistanceTo(EvalPoint(0, foot));
}

// The options of a guided intersection, and its run.

#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekCurvesByPlace.h"
#include "VekFactoryTools.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathVector.h"
#include "VekPlacesInSpace.h"
#include "VekSurSurInits.h"
#include "VekSurSurSearch.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekSurSurTgResultCurve.h"

// Intersects two surfaces by following curves from starting points that the caller supplies, with
// the options and starts held in inits_ and the curves and points found held in state_.
// SetStartingPoints or SetForceWithInits switches the guided mode on; without it the steps of the
// run fall back on the base class. A guided run prepares the starts, marches from them, connects,
// cuts and cleans the curves, and finally numbers the starts along each curve. Several options are
// accepted only in guided mode or depend on the chosen spec, so the mode and the spec have to be
// set before them.
VekIntersectionSurSurWithInits::VekIntersectionSurSurWithInits(VekGeoFactory* factory,
                                                               VekSoftwareConfiguration* configuration,
                                                               VekSurface* first, VekSurface* second)
    : VekIntersectionSurSurGen(factory, configuration, first, second), inits_(std::make_unique<VekSurSurInits>()) {}

VEK_CLASS_RECORD(VekIntersectionSurSurWithInits, VekIntersectionSurSurGen)

// --- Before a run

void VekIntersectionSurSurWithInits::SetStartingPoints(const VekSetOfSurParams& onFirst,
                                                       const VekSetOfSurParams& onSecond,
                                                       const VekIntersectionSign* signs, const double* tangents,
                                                       uchar searchLoops) {
  // Both sets must have the same length, because entry i of one and entry i of the other describe
  // a single start by its parameters on the two surfaces.
  const int n = onFirst.GetNumberOfParams();
  if (n != onSecond.GetNumberOfParams())
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekSetOfSurParams", "SetStartingPoints",
                  "VekIntersectionSurSurWithInits");
  inits_->isGuided = true;
  inits_->searchesLoops = searchLoops;
  // An empty set still leaves the run guided, and parameters, signs and tangents from an earlier
  // call stay as they were.
  if (n == 0) return;
  inits_->params[0] = onFirst, inits_->params[1] = onSecond;
  // Signs and tangents are optional: a null pointer gives the range from null to null and so
  // empties the list. Later code takes an empty tangent list to mean that none were given.
  inits_->signs.assign(signs, signs ? signs + n : signs);
  // Each start has four tangent components, two for each surface, so start i reads from 4 * i;
  // three starts need twelve values.
  inits_->tangents.assign(tangents, tangents ? tangents + size_t{4} * static_cast<size_t>(n) : tangents);
}

// Limits are ignored once the intersection is guided, so they only reach the base class when they
// are set before the starting points.
void VekIntersectionSurSurWithInits::SetLimits(VekSurLimits* first, VekSurLimits* second) {
  if (!inits_->isGuided) VekIntersectionSurSurGen::SetLimits(first, second);
}
// This option and the next two are dropped silently unless the guided mode is already on, so they
// have to follow SetStartingPoints or SetForceWithInits.
void VekIntersectionSurSurWithInits::SetNonCutting(uchar on) {
  if (inits_->isGuided) inits_->isNonCutting = on;
}
void VekIntersectionSurSurWithInits::SetOnlyBetweenInits(uchar on) {
  if (inits_->isGuided) inits_->isOnlyBetweenInits = on;
}
void VekIntersectionSurSurWithInits::SetTangentSol(uchar on) {
  if (inits_->isGuided) inits_->hasTangentSolutions = on;
}
void VekIntersectionSurSurWithInits::SetConvergeInit(uchar on) { inits_->converges = on; }
void VekIntersectionSurSurWithInits::SetIntersectionSpec(VekIntersectionSpec spec, int version) {
  inits_->spec = spec;
  // A version counts only for SpecInterOp and only when it isn't negative; otherwise the stored
  // one stays. The fillet mode below keeps its state in the same field.
  if (spec == SpecInterOp && version >= 0) inits_->specVersion = version;
}
void VekIntersectionSurSurWithInits::SetTemporaryG2FilletMode(uchar on) {
  if (on && inits_->spec == SpecFillet) inits_->specVersion = 1;
}
uchar VekIntersectionSurSurWithInits::GetTemporaryG2FilletMode() {
  return inits_->spec == SpecFillet && inits_->specVersion == 1;
}
void VekIntersectionSurSurWithInits::SetPerfoMode(int mode) { inits_->isFast = mode > 0; }
void VekIntersectionSurSurWithInits::SetExtrapolation(bool on) { inits_->isExtrapolated = on; }
void VekIntersectionSurSurWithInits::SetExtrapolationValue(double length) { inits_->extrapolation = length; }
void VekIntersectionSurSurWithInits::SetOnlyTangentComputation(bool on) { inits_->isOnlyTangent = on; }
void VekIntersectionSurSurWithInits::SetRecalInit(bool on) { inits_->recomputes = on; }
void VekIntersectionSurSurWithInits::SetRespectSignature(bool on) { inits_->respectsSigns = on; }
void VekIntersectionSurSurWithInits::ResetOptionsInterOp() {
  inits_->usesHelpPoint = inits_->isReversed = false;
  inits_->triesConfusion = true;
}
// Turns the guided mode on without any start, which also opens the options that are accepted only
// in that mode.
void VekIntersectionSurSurWithInits::SetForceWithInits() { inits_->isGuided = true; }
void VekIntersectionSurSurWithInits::SetForceTryConfusion() { inits_->forcesConfusion = true; }
void VekIntersectionSurSurWithInits::SetReverseResults(bool on) {
  // The check reads the spec as it is now, so SetIntersectionSpec has to come first.
  if (inits_->spec != SpecInterOp && inits_->spec != SpecExtrapol)
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekIntersectionSurSurWithInits", "SetReverseResults");
  inits_->isReversed = on;
}
void VekIntersectionSurSurWithInits::SetExitSingular(bool on) {
  // The switch is written to both objects, since state_ is shared with the base class while inits_
  // belongs to the guided run.
  inits_->exitsSingular = state_->keepsIncomplete = on;
  // For SpecInterOp this turns the confusion test on again whatever the value of on, so a call of
  // SetIgnoreConfusedSurfaces lasts only if it comes later.
  if (inits_->spec == SpecInterOp) inits_->triesConfusion = true;
}
void VekIntersectionSurSurWithInits::SetIgnoreConfusedSurfaces() { inits_->triesConfusion = false; }
void VekIntersectionSurSurWithInits::SetUsingInterOpHelpPoint(bool on) { inits_->usesHelpPoint = on; }
bool VekIntersectionSurSurWithInits::UsingInterOpHelpPoint() const { return inits_->usesHelpPoint; }
void VekIntersectionSurSurWithInits::SetCheckSurfsOverlap(bool on) { inits_->checksOverlap = on; }
void VekIntersectionSurSurWithInits::SetRespectShapeOut(bool on) { inits_->respectsShapeOut = on; }
VekIntersectionSurSurGen::VekIntersectionSpec VekIntersectionSurSurWithInits::GetIntersectionSpec() const {
  return inits_->spec;
}
bool VekIntersectionSurSurWithInits::GetReverseResults() const { return inits_->isReversed; }
// Indexes are not checked here. MarchFrom drops those out of range when it uses the clusters, so
// clusters may be added before the starts are known.
void VekIntersectionSurSurWithInits::AddStartingPointCluster(int index, const VekMathSetOfLongs& members) {
  inits_->clusters.emplace_back(index, members);
}
// --- The run

namespace {

// 1 for starts that are left forwards, -1 backwards, 0 for no way in particular.
int GetWay(VekIntersectionSign sign) {
  const bool isForwards = sign == VekIntersectionSignPositive || sign == VekIntersectionSignPositiveSingular;
  const bool isBackwards = sign == VekIntersectionSignNegative || sign == VekIntersectionSignNegativeSingular;
  // Signs that belong to neither group, an exit among them, give 0. Callers multiply ways, so a 0
  // never conflicts with another sign.
  return isForwards ? 1 : isBackwards ? -1 : 0;
}

void Negate(double* tangent) {
  for (int k = 0; k < 4; ++k) tangent[k] = -tangent[k];
}

// The sine of the angle between the surfaces, positive when the tangent runs along the product of their normals.
double EvalSide(const VekSurSurPair& pair, const double* x, const double* tangent) {
  VekMathVector normals[2], su, sv;
  // A surface without a normal at the place gives 0, which callers read as no side.
  for (int i = 0; i < 2; ++i)
    if (!pair.surface[i]->EvalNormal(pair.CreateParam(i, x), normals[i])) return 0;
  pair.surface[0]->EvalFirstDeriv(pair.CreateParam(0, x), su, sv);
  // Only the first two components are needed, because the tangent's image on the first surface is
  // already the direction in space. With normals (1,0,0) and (0,1,0) an image of (0,0,2) gives 1
  // and one of (0,0,-2) gives -1.
  const VekMathVector along = su * tangent[0] + sv * tangent[1];
  const double length = along.Norm();
  return length > 0 ? (normals[0] ^ normals[1]) * along / length : 0;
}

bool LeavesDomain(const VekSurSurPair& pair, const double* x, const double* tangent) {
  constexpr double kAcross = 1e-3;  // less runs along the border
  for (int k = 0; k < 4; ++k) {
    // The resolution is a length in space and is divided by the speed to get a parameter step:
    // 0.001 at speed 10 allows 0.0001. The tangent component is multiplied by the speed for the
    // same reason, so that it compares with a length.
    const double near = pair.resolution / pair.speed[k], out = tangent[k] * pair.speed[k];
    if ((x[k] - pair.domain.GetMin(k) <= near && out < -kAcross * pair.ComputeLength(tangent)) ||
        (pair.domain.GetMax(k) - x[k] <= near && out > kAcross * pair.ComputeLength(tangent)))
      return true;
  }
  return false;
}

constexpr double kSameBranch = 0.95;  // cosine
constexpr double kSurelyApart = 10;   // in resolutions: not one place

// Whether a curve already leaves the place in this direction.
bool IsFollowed(VekSurSurResultCurve& curve, const double* x, const double* direction, bool isSingular) {
  const VekSurSurPair& pair = curve.GetPair();
  const auto* track = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(curve.GetDefinitionPoints());
  // MayContain is the cheap test that spares most curves the search along the track.
  if (!track || !curve.MayContain(x, pair.EvalPoint(x))) return false;
  const int last = track->GetNumberOfPoints() - 1;
  bool isEnd = false;
  for (const int end : {0, last}) {
    if (!pair.IsSamePlace((*track)[end], x)) continue;
    isEnd = true;
    // On a crease the curve ends on one side only, however sharply it turns there.
    if (std::ranges::any_of(pair.creases, [&](const VekCrease& crease) {
          // A value equal to the crease counts as above it. An end exactly on the crease and a
          // place one step below it are thus on different sides, and that end doesn't count as
          // following the direction.
          return ((*track)[end][crease.k] < crease.value) != (x[crease.k] < crease.value);
        }))
      continue;
    double vector[4];
    track->GetVector(end, vector);
    // The stored vector runs along the curve, so at the first point it leads away from the place
    // and at the last one towards it, hence the factor -1. At an ordinary place any cosine above 0
    // is enough; at a singular one several branches meet, and 0.5 would be another branch.
    if (pair.ComputeCosine(vector, direction) * (end == 0 ? 1 : -1) > (isSingular ? kSameBranch : 0)) return true;
  }
  double position;
  // A place at an end was judged above by the direction there, so the test for the inside of the
  // track must not overrule it.
  if (isEnd || !pair.IsOnTrack(*track, x, &position)) return false;
  // A curve that passes through an ordinary place leaves it both ways, so the direction doesn't
  // matter.
  if (!isSingular) return true;
  // The last point has no chord after it: with five points, position 4 uses chord 3 to 4. The
  // cosine below is taken without its sign because the curve runs on to both sides.
  const int i = std::min(static_cast<int>(position), last - 1);
  double chord[4];
  for (int k = 0; k < 4; ++k) chord[k] = (*track)[i + 1][k] - (*track)[i][k];
  return std::fabs(pair.ComputeCosine(chord, direction)) > kSameBranch;
}

// For each curve the ranks of the starts that may lie on it, or at its ends.
std::vector<std::vector<size_t>> FindStartsNear(const VekSurSurState& state, const VekSurSurInits& inits,
                                                const VekSurSurPair& pair) {
  // The result is only a coarse choice by place; callers still test each start against the track.
  // Each list is in ascending order of starts, and its rank is that of the curve, so it holds only
  // while no curve is removed or moved.
  VekCurvesByPlace byPlace(state.curves);
  std::vector<std::vector<size_t>> found(state.curves.size());
  for (size_t i = 0; i < inits.starts.size(); ++i) {
    const VekSurSurInits::Start& start = inits.starts[i];
    if (!start.isUsable) continue;
    const VekMathPoint place = pair.EvalPoint(start.x);
    for (const size_t k : byPlace.FindThrough(start.x, place))
      if (state.curves[k]->MayContain(start.x, place)) found[k].push_back(i);
  }
  return found;
}

// Marches of the system end at these places as long as this object lives.
struct EndPoints {
  // The system is shared, so the places are set for one scope and the destructor replaces them by
  // an empty set, also on an early return. The height function refers to pair, which has to
  // outlive this object.
  EndPoints(const VekSurSurPair& pair, const VekMathSetOfPointsND& places) : system(*pair.system) {
    const auto getHeight = [&pair](const double* x) { return VekPlacesInSpace::GetHeight(pair.EvalPoint(x)); };
    const double near = kSurelyApart * pair.resolution;
    system.SetEndPoints(places, 0, getHeight, near);
  }
  // A copy would clear the places as soon as it died, while the first object still relied on them.
  EndPoints(const EndPoints&) = delete;
  ~EndPoints() { system.SetEndPoints(VekMathSetOfPointsND(4), 0); }
  VekMathImplicitSystem& system;
};

}  // namespace

void VekIntersectionSurSurWithInits::Reset() {
  VekIntersectionSurSurGen::Reset();
  inits_->ForgetAnswer();
}

// The starts are prepared even when no march follows, since the numbering and the search for the
// first start rely on them.
void VekIntersectionSurSurWithInits::Run2() {
  if (!inits_->isGuided) {
    VekIntersectionSurSurGen::Run2();
    return;
  }
  const bool goesOn = RunSurSurTg();
  InitializeStartingPoints();
  if (goesOn && !ComputeConfusion()) {
    MultiMarching();
    ConnectInits();
    if (inits_->isOnlyBetweenInits) KeepBetweenInits();
    CleanSolutions();
    TreatDeformations();
  }
  // Numbers and positions are taken from the curves as cutting and cleaning left them, so this has
  // to follow those steps. It also runs when marching was skipped.
  ComputeIndexes();
  if (inits_->spec != SpecInterOp && inits_->spec != SpecExtrapol) return;
  InterOpCheckAndCorrectSolution();
  // A caller who extends a curve continues its arcs.
  for (VekSurSurCurveRef& curve : state_->curves)
    if (inits_->spec == SpecExtrapol && !curve->IsTangentResultCurve()) curve->SetFree();
  // A caller who goes from surface to surface needs to know that the start leaves these at once, and in which
  // direction.
  const int first = inits_->FindFirst();
  // The single point is a last resort: it is stored only for SpecInterOp, with a first start
  // present and neither a curve nor a point found.
  if (inits_->spec != SpecInterOp || !goesOn || first < 0 || !state_->curves.empty() || !state_->points.empty()) return;
  const double* const x = inits_->starts[static_cast<size_t>(first)].x;
  double tangents[4 * 3];
  bool bothWays;
  if (ComputeTangents(static_cast<size_t>(first), tangents, bothWays) > 0)
    StorePointSolution(x, PtPlain, InitDefault)->SetTangent(tangents);
}

// Writes up to three tangents of four components each and returns their number. With a usable
// given tangent or sign the one that is kept is turned the way the start is to be left; bothWays
// tells that no way is preferred.
int VekIntersectionSurSurWithInits::ComputeTangents(size_t init, double* tangents, bool& bothWays) {
  const VekSurSurPair& pair = *RequireWidePair();
  const VekSurSurInits::Start& start = inits_->starts[init];
  int n = 0;
  ComputeMarchingTangent(start.x, n, tangents);
  int way = GetWay(start.sign);
  const double* const given = inits_->tangents.empty() ? nullptr : &inits_->tangents[4 * init];
  // A given tangent of four zeros counts as not given, since it has no direction to compare.
  if (n > 0 && given && std::any_of(given, given + 4, [](double value) { return value != 0; })) {
    double best = 0;
    int chosen = 0;
    for (int k = 0; k < n; ++k)
      if (const double cosine = pair.ComputeCosine(tangents + 4 * k, given); std::fabs(cosine) > std::fabs(best))
        best = cosine, chosen = k;
    // The tangent nearest to the given one, in either sense, moves to the front and the others are
    // dropped. With a cosine of -0.9 it is negated for a forward start, but stays for a backward
    // one, which is to run against the given direction.
    std::copy_n(tangents + 4 * chosen, 4, tangents);
    n = 1;
    if (best * (way < 0 ? -1 : 1) < 0) Negate(tangents);
  } else if (n > 0 && way != 0) {
    constexpr double kLeastSine = 1e-4;
    const double side = EvalSide(pair, start.x, tangents);
    // With several tangents, or with surfaces that nearly touch, the product of the normals can't
    // tell forwards from backwards. The sign is then ignored and the march goes both ways.
    if (n > 1 || std::fabs(side) < kLeastSine)
      way = 0;  // no side there
    else if (side * way < 0)
      Negate(tangents);
  }
  bothWays = way == 0;
  return n;
}

void VekIntersectionSurSurWithInits::MultiMarching() {
  if (!inits_->isGuided) {
    VekIntersectionSurSurGen::MultiMarching();
    return;
  }
  const VekSurSurPair& pair = *RequireWidePair();
  VekMathSetOfPointsND ends(4);
  // Only some kinds of intersection go on through starting points, and none through exits.
  const bool passes = inits_->isNonCutting && inits_->spec != SpecInterOp && inits_->spec != SpecExtrapol;
  // When curves may pass through starts, only exits stop them; otherwise each usable start does.
  for (const VekSurSurInits::Start& start : inits_->starts)
    if (start.isUsable && (!passes || start.sign == VekIntersectionSignExit)) ends.AddPoint(start.x);
  // The object lives to the end of the method, so the marches beyond creases in the last loop stop
  // at the same places.
  const EndPoints endPoints(pair, ends);
  VekCurvesByPlace byPlace(state_->curves);
  for (size_t i = 0; i < inits_->starts.size(); ++i) {
    const VekSurSurInits::Start& start = inits_->starts[i];
    // A start may be done already because a curve from another member of its cluster met that
    // cluster. Exits only end curves.
    if (!start.isUsable || start.isDone || start.sign == VekIntersectionSignExit) continue;
    if (inits_->FollowsFirst() && static_cast<int>(i) != inits_->FindFirst()) continue;
    double tangents[4 * 3];
    bool bothWays;
    const int n = ComputeTangents(i, tangents, bothWays);
    // The classification is that of the tangent computation just made, so nothing that evaluates
    // the system may come between the two.
    const bool isContact =
        n == 1 && pair.system->GetLastSingularPointClassification() == VekFunctionIntersectionSurSur::OneTangent;
    // A contact or a pole that was dealt with here needs nothing more. If the special march fails,
    // the start falls through to the ordinary ways below.
    if (isContact ? MarchContactFrom(i, tangents, bothWays) : n == 0 && MarchFromPole(i)) continue;
    if (!isContact && pair.system->IsInSingularNeighbourhood(start.x) && MarchInexactContactFrom(i)) continue;
    if (n == 0 && !MarchAlongBorder(i)) StorePointSolution(start.x, PtPlain, InitDefault);  // they share it alone
    // Curves from this rank on come from the present start, which lets MarchBesideBorder leave
    // older ones alone.
    const size_t before = state_->curves.size();
    for (int k = 0; k < n; ++k) MarchFrom(i, tangents + 4 * k, bothWays, byPlace);
    if (n == 1) MarchBesideBorder(i, tangents, bothWays, before);
    if (n == 1 && !isContact) MarchBelowCreases(i, byPlace);
  }
  // Marches end at creases.
  VekPlacesInSpace knownEnds, usable;
  std::vector<size_t> ranks;  // of the usable starts
  // The places are counted without the unusable starts, so ranks leads back: if starts 0 and 2 are
  // usable, hit 1 means start 2.
  for (size_t i = 0; i < inits_->starts.size() && !pair.creases.empty(); ++i)
    if (inits_->starts[i].isUsable) usable.Add(pair.EvalPoint(inits_->starts[i].x)), ranks.push_back(i);
  // The size is read anew each time, so curves added beyond one crease are visited too and can go
  // on beyond the next.
  for (size_t i = 0; i < state_->curves.size() && !pair.creases.empty(); ++i)
    for (const bool isStart : {true, false}) {
      double end[4];
      state_->curves[i]->GetExtremity(isStart, end);
      bool isAtStart = false;
      usable.VisitNear(pair.EvalPoint(end), kSurelyApart * pair.resolution,
                       [&](size_t k) { isAtStart |= pair.IsSamePlace(inits_->starts[ranks[k]].x, end); });
      // An end at a start needs no continuation, because the marches from that start have already
      // covered it.
      if (isAtStart) continue;
      const size_t known = state_->curves.size();
      GoOnBeyondCrease(end, knownEnds);
      for (size_t k = known; k < state_->curves.size(); ++k) {  // they run the same way
        double near[4], far[4];
        state_->curves[k]->GetExtremity(isStart, near), state_->curves[k]->GetExtremity(!isStart, far);
        // If the old curve begins at this place, the new one has to end there, and the other way
        // round. When both touch it with the same kind of end, the new one is turned; a closed
        // curve has both ends there and is left as it is.
        if (pair.IsSamePlace(near, end) && !pair.IsSamePlace(far, end)) state_->curves[k]->Reverse();
      }
    }
}

// A start on a crease belongs to the part of the surface that begins there. From it curves also leave into the parts
// that end there, in their own directions.
void VekIntersectionSurSurWithInits::MarchBelowCreases(size_t init, VekCurvesByPlace& byPlace) {
  for (const VekCrease& crease : RequireWidePair()->creases) {
    // This is a reference into the start itself, because ComputeTangents and MarchFrom read the
    // place from there. It has to be set back before the next crease is tried.
    double& at = inits_->starts[init].x[crease.k];
    if (at != crease.value) continue;
    double tangents[4 * 3];
    bool bothWays;
    // The next smaller double is enough to select the lower part, and the place doesn't move
    // noticeably: below 1.0 it is about 0.9999999999999999.
    at = std::nextafter(crease.value, -1e300);
    if (ComputeTangents(init, tangents, bothWays) == 1) MarchFrom(init, tangents, bothWays, byPlace);
    at = crease.value;
  }
}

// A border that lies on the other surface is a curve, though exact crossings may leave the domain there again and
// again. Of what was marched from the start, from the curve `first` on, only that stays which leads farther.
void VekIntersectionSurSurWithInits::MarchBesideBorder(size_t init, double* tangent, bool bothWays, size_t first) {
  const double* const x = inits_->starts[init].x;
  BorderWay ways[4];
  ClassifyBorderPointTangent(x, tangent, ways);
  if (std::count(ways, ways + 4, BorderWay::Along) == 0) return;
  for (int way = 0; way < (bothWays ? 2 : 1); ++way) {
    // The caller's tangent is turned in place, so it points the other way after a pass in both
    // directions.
    if (way == 1) Negate(tangent);
    const auto begin = state_->curves.begin();
    const auto known = std::find_if(begin, state_->curves.end(), [&](VekSurSurCurveRef& curve) {
      return IsFollowed(*curve.Get(), x, tangent, false);
    });
    const auto rank = static_cast<size_t>(known - begin), count = state_->curves.size();
    // A curve older than this start already goes this way, so there is nothing to compare. If no
    // curve is found, rank equals count and the border solution simply stays.
    if (rank < first) continue;
    ComputeBorderSolution(init, tangent);
    if (rank == count || state_->curves.size() == count) continue;
    double length = 0;
    for (size_t i = count; i < state_->curves.size(); ++i) length += state_->curves[i]->GetApproximateLength();
    // The border has to be longer by more than the resolution, so a tie keeps the marched curve.
    // With border pieces of 3 and 4, a marched 6.9 and a resolution of 0.001, 7 exceeds 6.901 and
    // the marched curve goes.
    if (length > state_->curves[rank]->GetApproximateLength() + RequireWidePair()->resolution)
      state_->curves.erase(state_->curves.begin() + static_cast<long>(rank));
    else
      state_->curves.erase(state_->curves.begin() + static_cast<long>(count), state_->curves.end());
  }
}

// Where one sheet goes on in another one, both agree to any order, and no tangent is better than others. They share the
// border on which the place lies, but nothing beside it.
bool VekIntersectionSurSurWithInits::MarchAlongBorder(size_t init) {
  const VekSurSurPair& pair = *RequireWidePair();
  const double* const x = inits_->starts[init].x;
  const double* const given = inits_->tangents.empty() ? nullptr : &inits_->tangents[4 * init];
  BorderExtrem extrems[4];
  if (!IsAPointOnBorder(x, extrems)) return false;
  for (int k = 0; k < 4; ++k) {
    if (extrems[k] == BorderNone) continue;
    constexpr double kInside = 10;  // in resolutions
    double inside[4];
    std::copy_n(x, 4, inside);
    // The step goes from the border into the domain, ten resolutions measured in space and turned
    // into a parameter step by the speed.
    inside[k] -= kInside * pair.resolution / pair.speed[k] * int{extrems[k]};
    // If a place inside the sheet still lies on the other surface, the two share more than this
    // border, so it isn't the case handled here. Parameters 0 and 1 belong to the first surface, 2
    // and 3 to the second, hence k / 2.
    if (pair.Project(k / 2, inside) && pair.IsInside(inside, pair.resolution)) continue;
    const size_t before = state_->curves.size();
    // The index k ^ 1 is the other parameter of the same surface (2 gives 3), the one that varies
    // along the border. A wanted value of -0.4 leaves only the way -1, and 0 lets both be tried.
    const double wanted = given ? given[k ^ 1] * GetWay(inits_->starts[init].sign) : 0;
    for (const double way : {1., -1.}) {
      if (way * wanted < 0) continue;
      double tangent[4] = {};
      tangent[k ^ 1] = way;
      ComputeBorderSolution(init, tangent);
    }
    if (state_->curves.size() > before) return true;
  }
  return false;
}

// A pole has no tangents of its own, but each curve through it passes a line beside it.
bool VekIntersectionSurSurWithInits::MarchFromPole(size_t init) {
  const VekSurSurPair& pair = *RequireWidePair();
  VekSurSurInits::Start& start = inits_->starts[init];
  const int way = GetWay(start.sign);
  for (int k = 0; k < 4; ++k) {
    const double low = pair.domain.GetMin(k), high = pair.domain.GetMax(k), near = pair.resolution / pair.speed[k];
    const double border = start.x[k] - low < high - start.x[k] ? low : high;
    // Both must hold: the start lies on the border to within the resolution, and that border
    // shrinks to a pole.
    if (std::fabs(start.x[k] - border) > near || !pair.IsPole(k, border)) continue;
    const double beside = pair.GetLineBesidePole(k, border);
    for (const VekSurSurSearch::Find& find : RequireSearch().FindOnLine(k, beside)) {
      double tangents[4 * 3];
      int n = 0;
      ComputeMarchingTangent(find.x, n, tangents);
      if (n == 0) continue;
      const bool isContact =
          pair.system->GetLastSingularPointClassification() == VekFunctionIntersectionSurSur::OneTangent;
      // Makes the curve lead away from the pole. With the border at 0, the line at 0.01 and a
      // component of -0.5 the product is negative, so the tangent is turned.
      if (tangents[k] * (beside - border) < 0) Negate(tangents);
      if (EvalSide(pair, find.x, tangents) * way < 0) continue;
      // Set before the test for known curves, so a start whose curves were all found earlier still
      // counts as handled, and ComputeIndexes compares it as a pole.
      start.isPole = true;
      // A curve along a seam is found on both sides of it.
      std::vector<std::array<double, 4>> twins(1);
      std::copy_n(find.x, 4, twins[0].data());
      for (int seam = 0; seam < 4; ++seam) {
        const double sides[2] = {pair.domain.GetMin(seam), pair.domain.GetMax(seam)};
        for (const int side : {0, 1}) {
          if (!pair.features[seam / 2].IsClosed(seam % 2) ||
              std::fabs(find.x[seam] - sides[side]) * pair.speed[seam] > pair.resolution)
            continue;
          // Counting down from the old size keeps the loop off the copies it adds. A place on one
          // seam gets two versions, and one where two seams meet gets four.
          for (size_t i = twins.size(); i-- > 0;)
            twins.push_back(twins[i]), twins.back()[static_cast<size_t>(seam)] = sides[1 - side];
        }
      }
      const auto isKnown = [&](VekSurSurCurveRef& curve) {
        return std::ranges::any_of(
            twins, [&](const auto& twin) { return IsFollowed(*curve.Get(), twin.data(), tangents, false); });
      };
      if (std::ranges::any_of(state_->curves, isKnown)) continue;
      VekSurSurResultPoint* const point = StorePointSolution(find.x, PtBothWays, InitPole);
      if (!point) continue;
      point->SetTangent(tangents);
      const size_t first = state_->curves.size();
      if (isContact && MarchContact(point)) {
        // Such a curve has no sense of its own, and others may go on from its far end.
        for (size_t i = first; i < state_->curves.size(); ++i) {
          double ends[2][4];
          state_->curves[i]->GetExtremities(ends[0], ends[1]);
          if (pair.IsSamePoint(ends[0], start.x)) continue;
          if (pair.IsSamePoint(ends[1], start.x))
            state_->curves[i]->Reverse();
          else
            state_->curves[i]->_RemovalMark = 1;
        }
        RemoveRedundantCurves();
      } else {
        SingleComponentMarching(point, 0, 0);
      }
      if (!point->HasAnyStatus()) point->SetStatus(VekSurSurResultPoint::Rejected);
    }
  }
  state_->search.reset();
  return start.isPole;
}

// Starts one march for each way that no known curve covers yet, or a single one through the start
// when both are free. Afterwards it drops curves that clash with signs and settles clusters.
void VekIntersectionSurSurWithInits::MarchFrom(size_t init, const double* tangent, bool bothWays,
                                               VekCurvesByPlace& byPlace) {
  const VekSurSurPair& pair = *RequireWidePair();
  const VekSurSurInits::Start& start = inits_->starts[init];
  const bool isSingular = pair.system->IsSingularPoint(start.x);
  double ways[2][4];
  for (int k = 0; k < 4; ++k) ways[0][k] = tangent[k], ways[1][k] = -tangent[k];
  // With no preferred way, the one that stays in the domain is tried first.
  if (bothWays && LeavesDomain(pair, start.x, ways[0])) std::swap(ways[0], ways[1]);
  bool isOpen[2];
  const std::vector<size_t> near = byPlace.FindThrough(start.x, pair.EvalPoint(start.x));
  for (int i = 0; i < 2; ++i)
    isOpen[i] = (i == 0 || bothWays) && std::ranges::none_of(near, [&](size_t k) {
                  return IsFollowed(*state_->curves[k].Get(), start.x, ways[i], isSingular);
                });
  const size_t before = state_->curves.size();
  const auto march = [&](const double* way, bool isJoined) {
    auto* const point = new VekSurSurResultPoint(GetFactory(), state_->configuration.Get(), state_->surfaces[0],
                                                 state_->surfaces[1], start.x, isJoined ? PtBothWays : PtBranchCopy);
    StorePointSolution(point);
    point->SetTangent(way);
    const size_t first = state_->curves.size();
    SingleComponentMarching(point, !isJoined, isSingular);
    if (!point->HasAnyStatus()) point->SetStatus(VekSurSurResultPoint::Rejected);  // it leaves the domain at once
    // At a contact marches go on into other branches.
    for (size_t k = first; k < state_->curves.size() && !inits_->isNonCutting; ++k)
      if (isJoined ? !state_->curves[k]->IsContaining(start.x) : k > first) state_->curves[k]->_RemovalMark = 1;
    return state_->curves.size() > first;
  };
  // Where the curve can't be followed one way, it can the other.
  const bool isWhole = isOpen[0] && isOpen[1] && !isSingular && !inits_->FollowsFirst() && march(ways[0], true);
  for (int i = 0; i < 2 && !isWhole; ++i)
    if (isOpen[i]) march(ways[i], false);
  for (size_t k = before; k < state_->curves.size() && inits_->respectsSigns; ++k)
    for (const VekSurSurInits::Start& other : inits_->starts)
      if (other.isUsable && GetWay(other.sign) * GetWay(start.sign) < 0 && state_->curves[k]->IsContaining(other.x))
        state_->curves[k]->_RemovalMark = 1;
  RemoveRedundantCurves();
  // Of a cluster one point is enough.
  for (const auto& [main, members] : inits_->clusters) {
    std::vector<int> all{main};
    for (int i = 0; i < members.GetNumberOfElements(); ++i) all.push_back(members.GetElement(i));
    std::erase_if(all, [&](int i) { return i < 0 || i >= inits_->GetNumberOfInits(); });
    // The start itself is left out, since its own curves contain it anyway. With a cluster of 2, 3
    // and 5, a curve from 2 that meets 5 marks all three as done, and 3 and 5 are not marched.
    const bool isMet = std::ranges::any_of(all, [&](int i) {
      return static_cast<size_t>(i) != init &&
             std::any_of(state_->curves.begin() + static_cast<long>(std::min(before, state_->curves.size())),
                         state_->curves.end(), [&](VekSurSurCurveRef& curve) {
                           return curve->IsContaining(inits_->starts[static_cast<size_t>(i)].x) != 0;
                         });
    });
    for (const int i : all) inits_->starts[static_cast<size_t>(i)].isDone |= isMet;
  }
}

// Cuts curves at the first and the last starting point that they meet. Where a curve goes on beyond a crease it is not
// cut, until what lies there is gone.
void VekIntersectionSurSurWithInits::KeepBetweenInits() {
  const VekSurSurPair& pair = *RequireWidePair();
  // The lists are found once and go by rank. That works because curves are only marked in the
  // loops below and removed after them.
  const std::vector<std::vector<size_t>> startsNear = FindStartsNear(*state_, *inits_, pair);
  // A curve that is marked or shortened may free the end of a neighbour which it held at a crease,
  // so the passes repeat until nothing changes.
  for (bool isChanged = true; isChanged;) {
    isChanged = false;
    for (size_t rank = 0; rank < state_->curves.size(); ++rank) {
      VekSurSurCurveRef& curve = state_->curves[rank];
      const auto* track = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(curve->GetDefinitionPoints());
      if (!track || curve->_RemovalMark || curve->IsTangentResultCurve()) continue;
      const int last = track->GetNumberOfPoints() - 1;
      struct Cut {
        double position;
        // The first cut begins past the end and the second before the beginning, so that any start
        // on the track replaces them and a curve without starts fails the comparison below.
        const double* x;  // null: the end stays
      } cuts[2] = {{static_cast<double>(last) + 1, nullptr}, {-1, nullptr}};
      bool isHeld[2] = {};
      for (const size_t i : startsNear[rank]) {
        const VekSurSurInits::Start& start = inits_->starts[i];
        for (const bool isLast : {false, true})
          isHeld[isLast] |= pair.IsSamePlace(start.x, (*track)[isLast ? last : 0]);
        double position;
        if (!pair.IsOnTrack(*track, start.x, &position)) continue;
        if (position < cuts[0].position) cuts[0] = {position, start.x};
        if (position > cuts[1].position) cuts[1] = {position, start.x};
      }
      for (const bool isLast : {false, true}) {
        const double* const end = (*track)[isLast ? last : 0];
        for (VekSurSurCurveRef& other : state_->curves) {
          if (other.Get() == curve.Get() || other->_RemovalMark || pair.creases.empty()) continue;
          double places[2][4];
          other->GetExtremities(places[0], places[1]);
          isHeld[isLast] |= pair.IsSamePlace(places[0], end) || pair.IsSamePlace(places[1], end);
        }
        if (isHeld[isLast]) cuts[isLast] = {isLast ? static_cast<double>(last) : 0., nullptr};
      }
      if (isHeld[0] && isHeld[1]) continue;
      isChanged = true;
      // No start, or just one with both ends free, leaves no stretch between two starts: a single
      // one at 4 gives 4 < 4, and the curve goes.
      if (!(cuts[0].position < cuts[1].position)) {
        curve->_RemovalMark = 1;
        continue;
      }
      auto part = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
      const auto add = [&](const Cut& cut) {
        double vector[4], near[4];
        if (!cut.x) return;
        track->GetVector(static_cast<int>(cut.position), near);
        // Where the system has no tangent, the vector of the track point before the cut serves
        // instead. Either one is then turned to run along the track.
        if (pair.system->EvalTangent(cut.x, vector) != VekMathOK) std::copy_n(near, 4, vector);
        if (pair.ComputeCosine(vector, near) < 0) Negate(vector);
        part->AddPointWithVector(cut.x, vector);
      };
      add(cuts[0]);
      for (int i = 0; i <= last; ++i) {
        // Track points that coincide with a cut are skipped, so no point is doubled. Cuts at 2.4
        // and 7.8 keep points 3 to 7 and give seven points in all.
        const bool isAfter = cuts[0].x ? i > cuts[0].position && !pair.IsSamePlace((*track)[i], cuts[0].x) : true;
        const bool isBefore = cuts[1].x ? i < cuts[1].position && !pair.IsSamePlace((*track)[i], cuts[1].x) : true;
        double x[4], vector[4];
        track->GetPointWithVector(i, x, vector);
        if (isAfter && isBefore) part->AddPointWithVector(x, vector);
      }
      add(cuts[1]);
      if (part->GetNumberOfPoints() > 1)
        curve->SetDefinitionPoints(part.release());
      else
        curve->_RemovalMark = 1;  // it only begins at a starting point
    }
  }
  RemoveRedundantCurves();
}

int VekIntersectionSurSurWithInits::CleanSolutions() {
  if (!inits_->isGuided) return VekIntersectionSurSurGen::CleanSolutions();
  CleanCurveSolutions(false);  // curves are not turned round: they run the way that the caller wants
  CleanPointSolutions();
  return 1;
}

void VekIntersectionSurSurWithInits::ComputeIndexes() {
  if (!inits_->isGuided) {
    VekIntersectionSurSurGen::ComputeIndexes();
    return;
  }
  const VekSurSurPair& pair = *RequireWidePair();
  inits_->visits.clear();
  // Numbers below the number of starts are the starts' own ranks, so new ones for free ends begin
  // after them: with three starts the first free end gets 3.
  state_->numberOfIndexes = std::max(state_->numberOfIndexes, inits_->GetNumberOfInits());
  const std::vector<std::vector<size_t>> startsNear = FindStartsNear(*state_, *inits_, pair);
  for (size_t rank = 0; rank < state_->curves.size(); ++rank) {
    VekSurSurCurveRef& curve = state_->curves[rank];
    if (curve->IsTangentResultCurve()) {  // such a curve keeps its starting points, and its ends have their numbers
      // Each curve adds exactly one entry, here too, so that visits keeps the order of the curves.
      static_cast<VekSurSurTgResultCurve*>(curve.Get())->GetInitNumbers(inits_->visits.emplace_back().numbers);
      continue;
    }
    const VekMathSetOfPointsND& track = *curve->GetDefinitionPoints();
    const double last = track.GetNumberOfPoints() - 1;
    std::vector<std::pair<double, int>> met;
    bool isMet[2] = {};
    for (const size_t i : startsNear[rank]) {
      const VekSurSurInits::Start& start = inits_->starts[i];
      const auto isAt = [&](const double* x) {
        return start.isPole ? pair.IsSamePoint(start.x, x) : pair.IsSamePlace(start.x, x);
      };
      const bool atEnd[2] = {isAt(track[0]), isAt(track[track.GetNumberOfPoints() - 1])};
      double position;
      // On a closed curve a start may lie at both ends and is then entered twice, once at position
      // 0 and once at the last.
      for (const bool isLast : {false, true})
        if (atEnd[isLast]) met.emplace_back(isLast ? last : 0, static_cast<int>(i)), isMet[isLast] = true;
      if (!atEnd[0] && !atEnd[1] && pair.IsOnTrack(track, start.x, &position))
        met.emplace_back(position, static_cast<int>(i));
    }
    for (const bool isLast : {false, true})
      if (!isMet[isLast]) met.emplace_back(isLast ? last : 0, state_->numberOfIndexes++);
    // Sorts by position along the curve. With three starts, start 2 at the beginning, start 0 at
    // 4.5 and a free end at 10, the numbers read 2, 0, 3.
    std::ranges::sort(met);
    VekSurSurInits::Visits& visits = inits_->visits.emplace_back();
    for (const auto& [position, number] : met) visits.positions.push_back(position), visits.numbers.AddElement(number);
    curve->SetIndexes(visits.numbers.GetFirst(), visits.numbers.GetLast());
    // Beside a contact the end of a curve is uncertain.
    constexpr double kUnstable = 0.01;
    double end[4];
    curve->GetExtremity(false, end);
    VekMathVector normals[2];
    for (int i = 0; i < 2; ++i) pair.surface[i]->EvalNormal(pair.CreateParam(i, end), normals[i]);
    // An end at a start is never marked, since its number is below the number of starts. For the
    // others a sine under 0.01, an angle of about 0.6 degrees, is a near contact.
    curve->_UnstableWarning =
        visits.numbers.GetLast() >= inits_->GetNumberOfInits() && (normals[0] ^ normals[1]).Norm() < kUnstable;
  }
}

/*
 * Finds where a limited curve and a limited surface are nearest or farthest, and hands out the
 * places one by one. A run narrows the limits to what can matter and cuts the parameters w, u and
 * v at creases. Pairs then come from given values, from a search over pieces or from the heights
 * over a plane. Descend moves pairs to an extremum, and AddSolution merges what remains into a
 * list that ends up sorted by w. FindCreases must run before any descent, since variables_ steers
 * the descents and decides which of equal places comes first.
 */
#include "VekDistanceCrvSurCx2.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "MinimizeFunctionX.h"
#include "VekArcParts.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCreasedDescent.h"
#include "VekCurve.h"
#include "VekDebugTrace.h"
#include "VekEdgeCurve.h"
#include "VekEquallyNear.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekKeepOneOfEach.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekLocked.h"
#include "VekMathAttrString.h"
#include "VekMathAttributeNames.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekRestore.h"
#include "VekResultCursor.h"
#include "VekSearchAttributes.h"
#include "VekSearchedPart.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekWayPastShape.h"
#include "VekWaysOn.h"
#include "pelmora/distance/VekDistanceMinPtSurImp.h"
#include "pelmora/distance/VekEquationDistanceCrvPln.h"
#include "pelmora/distance/VekEquationDistanceCrvSur.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekRequireFinite.h"

// The setters are called with their class name, so that no override runs while the object is still
// being built. SetCurve also fills crvLimits_ and puts the results into their empty state, which
// is why curve_ may start as null.
VekDistanceCrvSurCx2::VekDistanceCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekCurve* curve, const VekSurface* surface, VekDistanceType type)
    : VekTimedOperator(configuration, factory), curve_(nullptr), surface_(VekGivenOrNull(surface)) {
  VekDistanceCrvSurCx2::SetDistanceType(type);
  VekDistanceCrvSurCx2::SetCurve(curve);
  if (surface_)
    surLimits_ = surface_->GetLimits();
  else
    VekOzmnull();
}

VekDistanceCrvSurCx2::~VekDistanceCrvSurCx2() { VekGeoQBRScaleManager::DeleteScaleManager(this); }

// Drops results, but keeps the limits, the given starting values and the greatest distance. The
// cursor goes before the first solution. bestSquare_ gets a huge value, which the minimum taken at
// the end of Search can only lower.
void VekDistanceCrvSurCx2::Forget() {
  solutions_.clear(), known_ = {}, knownSolutions_.clear();
  current_ = -1;
  const double nowhere = GetModelTolerance().Resolution() * VekMathInfinite;
  bestSquare_ = nowhere;
}

// --- Options

void VekDistanceCrvSurCx2::SetDistanceType(VekDistanceType type) {
  type_ = type;
  if (type == VekAbsoluteMaxDist)
    VekGetDebugTrace() << "Ne plus utiliser VekAbsoluteMaxDist pour DistanceCrvSur\n";
  else if (type == VekLocalMaxDist)
    VekGetDebugTrace() << "Ne plus utiliser VekLocalMaxDist pour DistanceCrvSur\n";
}

// The limits are replaced by those of the new curve, so limits of one's own must be set after the
// curve. A null curve leaves the old limits in place, and RunOperator then stops early.
void VekDistanceCrvSurCx2::SetCurve(const VekCurve* curve) {
  Forget();
  curve_ = VekGivenOrNull(curve);
  if (!curve_) return VekOzmnull();
  crvLimits_ = curve->GetLimits();
}

void VekDistanceCrvSurCx2::SetLimits(const VekCrvLimits& limits) {
  Forget();
  crvLimits_ = limits;
}

void VekDistanceCrvSurCx2::SetLimits(const VekSurLimits& limits) {
  Forget();
  surLimits_ = limits;
}

// New values replace the earlier ones, and a missing array leaves none. The distance of 0 is only
// a filler: Search overwrites it before it compares anything.
void VekDistanceCrvSurCx2::SetInits(const double* w, const double* u, const double* v, int n) {
  Forget();
  inits_.clear();
  if (VekReportMissingItems(n, w, u, v)) return;
  for (int i = 0; i < n; ++i) inits_.push_back({{w[i], u[i], v[i]}, 0});
}

void VekDistanceCrvSurCx2::SetMaxDistance(double distance) { hasBound_ = true, squareBound_ = distance * distance; }

// --- Results

const VekDistanceCrvSurCx2::Solution& VekDistanceCrvSurCx2::GetCurrent(const char* method) const {
  return VekGetCurrent(solutions_, current_, "NextPoint", method);
}

// The cursor starts at -1, so this must be called once before the first solution can be read.
bool VekDistanceCrvSurCx2::NextPoint() { return VekGoOn(current_, static_cast<int>(solutions_.size())); }

double VekDistanceCrvSurCx2::GetDistance() { return std::sqrt(GetCurrent("GetDistance").squareDistance); }
// Independent of the cursor: the least over all solutions, even when the farthest places were
// asked for.
double VekDistanceCrvSurCx2::GetMinDistance() { return std::sqrt(bestSquare_); }

VekPointOnCurve* VekDistanceCrvSurCx2::GetPointOnCurve() {
  return GetFactory()->CreatePointOnCurve(GetCurrent("GetPointOnCurve").w, const_cast<VekCurve*>(curve_));
}

VekPointOnSurface* VekDistanceCrvSurCx2::GetPointOnSurface() {
  return GetFactory()->CreatePointOnSurface(GetCurrent("GetPointOnSurface").uv, const_cast<VekSurface*>(surface_));
}

// Only the type of the argument counts, not which object it is: any curve selects the point on the
// curve, anything else the one on the surface.
VekCartesianPoint* VekDistanceCrvSurCx2::GetCartesianPoint(const VekGeometry* side) {
  const Solution& solution = GetCurrent("GetCartesianPoint");
  if (VekReportIf(!side)) return nullptr;
  return GetFactory()->CreateCartesianPoint(side->IsATypeOf(VekCurve::kType) ? curve_->EvalPoint(solution.w)
                                                                             : surface_->EvalPoint(solution.uv));
}

// --- The run

int VekDistanceCrvSurCx2::RunOperator() {
  Forget();
  if (VekReportIf(!GetFactory() || !VekIsGiven(curve_) || !VekIsGiven(surface_))) return 0;
  VekRequireFinite(*this, "VekCrvLimits", crvLimits_);
  VekRequireFinite(*this, "VekSurLimits", surLimits_);
  if (crvLimits_.IsEmpty() || surLimits_.IsEmpty()) return 0;
  // What is endless is farthest where the model ends.
  crvLimits_ = VekGetSearchedPart(*curve_, crvLimits_);
  // The narrowed limits stay in the members after the run. For the farthest places the surface is
  // only cut to the model, as the part that matters for the least distance need not hold them.
  surLimits_ = WantsLeast() ? VekGetSearchedPart(*surface_, surLimits_) : VekGetPartInModel(*surface_, surLimits_);
  const VekLocked<const VekCurve> lockedCurve(curve_);
  const VekLocked<const VekSurface> lockedSurface(surface_);
  // Search narrows crvLimits_ further, to what faces the surface. The copy is taken after the cut
  // above, so that cut outlasts the run while the narrowing by Search does not.
  const VekRestore givenLimits(crvLimits_);
  if (!SearchTwin()) Search();
  return 0;
}

void VekDistanceCrvSurCx2::Search() {
  CheckInterrupt();
  // All later steps narrow or widen this copy, so surLimits_ keeps what the run was asked for.
  searched_ = surLimits_;
  const VekPlane* plane = GetPlane();
  const int level = GetOzmLevel(configuration_.Get(), "VekDistanceCrvSurCx2::RunOnCrvPlane");
  // Below this level a plane counts as unlimited, so neither the curve may be cut to what faces
  // the limits nor may places beyond them be dropped later.
  const bool isEndless = plane && level < VekOzmVersionLevel_DistanceCrvSur_Pln_UseLimits;
  // Beside a far longer line, a plane is treated as any other surface: it has local minima on its borders, too.
  if (plane && WantsLeast() && level >= VekOzmVersionLevel_DistanceMin_NewArchitecture && IsLongLine()) plane = nullptr;
  if (isEndless) ReachBelowCurve(*plane);
  if (WantsLeast()) {
    // The order matters: the curve is cut first, and the box of what is left then cuts the
    // surface. The long line test above needs the curve uncut, since it compares lengths.
    if (!isEndless) crvLimits_ = VekGetFacingPart(*curve_, crvLimits_, *surface_, surLimits_);
    VekMathBox box = curve_->GetBoundingBox(crvLimits_);
    searched_ = VekGetFacingPart(*surface_, searched_, box);
  }

  // Comes after the narrowing, because the ends of variables_ are taken from the limits as they
  // are now.
  FindCreases();
  std::vector<VekCrvSurPair> found;
  // The swap empties inits_, so given values serve a single run. With a plane they are neither
  // used nor taken away.
  if (!plane) found.swap(inits_);
  const VekTolerance& model = GetModelTolerance();
  const double reach = hasBound_ ? VekGetReach(std::sqrt(squareBound_), model) : 4 * model.ModelSize();
  // One operator serves all projections. Its point is a filler that is replaced before each run,
  // and its limits are the narrowed ones.
  VekDistanceMinPtSurImp foot(GetFactory(), configuration_.Get(), VekMathPoint(), surface_);
  foot.SetLimits(searched_);
  if (!found.empty()) {
    for (VekCrvSurPair& pair : found) {
      // An infinite distance makes Project accept whatever finite foot it finds first. Only when
      // there is no foot at all, or the farthest is wanted, does the descent start from the given
      // u and v.
      pair.squareDistance = HUGE_VAL;
      if (!WantsLeast() || !Project(foot, pair)) Descend(pair);
    }
  } else if (WantsLeast()) {
    bool isComplete = true;
    for (const SearchedParts& parts : FindSearchedParts()) {
      // The search works on w, u and v of its own part, but the descents it calls are bounded by
      // variables_ unless it passes ranges.
      VekCrvSurNearest search(*curve_, parts.onCurve, *surface_->GetBasicSurface(), parts.onSurface,
                              variables_[0].stretches,
                              [this](VekCrvSurPair& pair, const double(*ranges)[2]) { Descend(pair, ranges); });
      if (WantsAll()) {
        // The limits of a part are ranges of parameters and may cover more than the strip, so each
        // pair is tested again by its points in space.
        for (const VekCrvSurPair& pair : search.FindAll(reach))
          if (parts.strips.Holds(curve_->EvalPoint(curve_->CreateParam(pair.wuv[0])),
                                 surface_->EvalPoint(surface_->CreateParam(pair.wuv[1], pair.wuv[2])),
                                 GetModelTolerance().Resolution()))
            found.push_back(pair);
        isComplete = isComplete && search.IsComplete();
      } else if (VekCrvSurPair nearest; found.empty() && search.FindNearest(reach, nearest)) {
        // Once a part has given a pair, the remaining parts are not searched, because found is no
        // longer empty.
        found.push_back(GetFirstOfEqual(search, foot, nearest));
      }
    }
    if (WantsAll()) {
      found = KeepOneOfEach(found, false);                        // along a crease very many lead to one place
      if (found.size() > 32) found = KeepOneOfEach(found, true);  // an axis is as near to its bore all along
      // A whole circle may be nearest to one place of the curve.
      const VekMathPoint* known = nullptr;
      // Holds the place on the curve after the last projection; known stays null until there is
      // one. A pair at the same place that is not farther is left as it is. With a last distance
      // of 2, one of 2 is skipped, while one of 3 is projected, as it may still find a nearer
      // foot.
      VekMathPoint last;
      double distance = 0;
      for (VekCrvSurPair& pair : found) {
        const VekMathPoint place = curve_->EvalPoint(curve_->CreateParam(pair.wuv[0]));
        if (known && place.DistanceTo(last) <= GetModelTolerance().Epsg() &&
            std::sqrt(pair.squareDistance) <= distance + GetModelTolerance().Epsg())
          continue;
        if (!Project(foot, pair)) continue;
        last = curve_->EvalPoint(curve_->CreateParam(pair.wuv[0])), known = &last;
        distance = std::sqrt(pair.squareDistance);
      }
      found = KeepOneOfEach(found, true);
      // Set after the last descent, because every descent overwrites the diagnostic.
      if (!isComplete) diagnostic_ = VekMathMaxIteration;
    }
  } else {
    found = plane ? FindHighest(*plane) : FindFarthest();
    if (WantsAll() && !plane) found = KeepOneOfEach(found, true);
  }
  // Over a limited plane the nearest place may lie on its border without being a foot. With a
  // height of 3 and a distance of 5, the foot lies outside and the pair is dropped. A long line
  // does not get here, since plane is null then, and it keeps such pairs.
  if (plane && !isEndless && type_ == VekLocalMinDist)
    std::erase_if(found, [&](const VekCrvSurPair& pair) {
      const double height = std::sqrt(GetHeight(*plane, curve_->CreateParam(pair.wuv[0])).squareDistance);
      return std::sqrt(pair.squareDistance) > height + GetModelTolerance().Epsg();
    });
  // Without a greatest distance everything is kept, even beyond the reach that was used for
  // searching.
  for (const VekCrvSurPair& pair : found)
    if (!hasBound_ || pair.squareDistance <= reach * reach) AddSolution(pair);
  for (const Solution& solution : solutions_) bestSquare_ = std::min(bestSquare_, solution.squareDistance);
  // Sorting must come after the last AddSolution: knownSolutions_ holds indices into this list,
  // which no longer fit afterwards. Solutions with equal w keep the order in which they were
  // added.
  std::stable_sort(solutions_.begin(), solutions_.end(),
                   [](const Solution& a, const Solution& b) { return a.w < b.w; });
}

// Returns the parts that must be searched. A circle and a surface that turn about one axis, or what turns about a line,
// need narrow strips only.
std::vector<VekDistanceCrvSurCx2::SearchedParts> VekDistanceCrvSurCx2::FindSearchedParts() const {
  const std::vector<SearchedParts> whole{{crvLimits_, searched_, {}}};
  const VekSurface& surface = *surface_->GetBasicSurface();
  const bool isCircle = curve_->IsATypeOf(VekCircle::kType);
  // Without an axis of the surface, or with a curve other than a circle or a line, there are no
  // strips and the whole is searched.
  const std::optional<VekTurningShape> turned = VekFindTurn(surface, searched_);
  if (!turned || (!isCircle && !curve_->IsATypeOf(VekLine::kType))) return whole;
  const auto getPlace = [&](double share) {
    VekCrvParam at;
    at.SetParam(share, crvLimits_);
    return at;
  };
  // The first shape is the curve, the second the surface. A line takes over the axis of the
  // surface, while a circle gets its own from its plane just below.
  VekTurningShape shapes[2] = {{turned->axis, {}}, *turned};
  if (isCircle) {
    VekMathPlane plane;
    static_cast<const VekCircle*>(curve_)->GetPlane(plane);
    shapes[0].axis =
        VekMathAxis(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(), plane.GetNormal());
  }
  // A circle runs with the turn and a line with the profile; the other argument has no effect. The
  // function refers to local variables, so the shapes must not outlive this call.
  shapes[0].place = [&](double turn, double profile) { return curve_->EvalPoint(getPlace(isCircle ? turn : profile)); };
  std::vector<SearchedParts> parts;
  for (const VekFacingStrips& strips : VekFindFacingStrips(shapes, false, GetModelTolerance()))
    parts.push_back({VekCrvLimits(getPlace(strips.shares[0][0]), getPlace(strips.shares[0][1])),
                     VekGetStrip(surface, searched_, strips, 1), strips});
  return parts.empty() ? whole : parts;
}

// Converts the pairs to the form that the shared routine works on, and back. Distances get a
// negative sign when the farthest are wanted, so that less is better in both cases: 5 becomes -5,
// and squaring it on the way back gives 25 again.
std::vector<VekCrvSurPair> VekDistanceCrvSurCx2::KeepOneOfEach(const std::vector<VekCrvSurPair>& found,
                                                               bool joinsLines) {
  const double sign = WantsLeast() ? 1 : -1;
  const auto fill = [&](VekBestPlaces& places, const VekCrvSurPair& pair) {
    places.x.assign(pair.wuv, pair.wuv + 3);
    places.distance = sign * std::sqrt(pair.squareDistance);
    places.on[0] = curve_->EvalPoint(curve_->CreateParam(pair.wuv[0]));
    places.on[1] = surface_->EvalPoint(surface_->CreateParam(pair.wuv[1], pair.wuv[2]));
  };
  const auto getPair = [](const VekBestPlaces& places) {
    return VekCrvSurPair{{places.x[0], places.x[1], places.x[2]}, places.distance * places.distance};
  };
  std::vector<VekBestPlaces> all(found.size());
  for (size_t i = 0; i < found.size(); ++i) fill(all[i], found[i]);
  // A copy, because the function below changes variables_ for a moment and needs the original to
  // put it back.
  const std::vector<VekCreasedDescent::Variable> variables = variables_;
  const VekMovePlaces move = [&](VekBestPlaces& places, VekMoves moves) {
    VekCrvSurPair pair = getPair(places);
    // A stretch from w to w holds the place on the curve, so that only u and v can move.
    if (moves == VekMoves::kSecondShape) variables_[0].stretches = {pair.wuv[0], pair.wuv[0]};
    if (moves != VekMoves::kNone) Descend(pair);
    variables_[0] = variables[0];
    fill(places, pair);
    // Without a descent the pair still has its old distance, so it is measured anew between the
    // two points.
    if (moves == VekMoves::kNone) places.distance = sign * places.on[0].DistanceTo(places.on[1]);
  };
  all = VekKeepOneOfEach(std::move(all), variables, GetModelTolerance().Resolution(), joinsLines ? move : nullptr);
  std::vector<VekCrvSurPair> kept;
  for (const VekBestPlaces& places : all) kept.push_back(getPair(places));
  return kept;
}

// The middle of the curve, if it is as near as a known place. Otherwise that one.
VekCrvSurPair VekDistanceCrvSurCx2::FindMiddle(const VekCrvSurPair& nearest) {
  VekCrvSurPair middle = nearest;
  double ranges[3][2];
  for (size_t k = 0; k < 3; ++k)
    ranges[k][0] = variables_[k].stretches.front(), ranges[k][1] = variables_[k].stretches.back();
  // Both ends of the range of w are set to the middle, so the descent moves only u and v. For a
  // curve from 0 to 10 that is the range from 5 to 5.
  middle.wuv[0] = ranges[0][0] = ranges[0][1] = 0.5 * (ranges[0][0] + ranges[0][1]);
  Descend(middle, ranges);
  const double reach = std::sqrt(nearest.squareDistance) + VekGetRoundingOfDistances(GetModelTolerance());
  return std::sqrt(middle.squareDistance) > reach ? nearest : middle;
}

// Where only one stretch of the curve comes as near to a simple surface, or the first one is known at once, no search
// is needed. It would take eight times as long for a circle that cuts a plane, three times for a spring in a ball.
std::optional<VekCrvSurPair> VekDistanceCrvSurCx2::FindFirstOfSimple(VekCrvSurNearest& search,
                                                                     VekDistanceMinPtSurImp& foot,
                                                                     const VekCrvSurPair& nearest) {
  // An empty answer from here on means undecided, and GetFirstOfEqual then goes on with its slower
  // ways.
  const auto way = VekWayPastShape::Create(*curve_, *surface_->GetBasicSurface(), search.GetPiecesOfCurve());
  if (!way) return {};
  constexpr double kSure = 0.1;  // of what counts as the same place
  const double distance = std::sqrt(nearest.squareDistance), resolution = GetModelTolerance().Resolution();
  const double reach = distance + VekGetRoundingOfDistances(GetModelTolerance());
  const double from = variables_[0].stretches.front(), middle = 0.5 * (from + variables_[0].stretches.back());
  // The step in w that still counts as one place, measured at the start of the curve. Two such
  // steps are kept clear of the nearest place below, so that it isn't found again as an earlier
  // one.
  const double same = VekGetLastBefore(from, variables_[0]) - from;
  const double before = VekGetLastBefore(nearest.wuv[0], variables_[0]) - 2 * same;
  // If the middle is as near, either the whole curve is level and the middle stands for it, or the
  // nearest place must itself be the middle. Otherwise a level stretch may be involved, and the
  // case stays undecided.
  if (way->GetLeastDistance(middle) <= reach) {
    if (way->IsLevel(from, variables_[0].stretches.back(), reach)) return FindMiddle(nearest);
    if (std::fabs(nearest.wuv[0] - middle) > kSure * same) return {};
  }
  // Where the nearest place lies on a border, others may be as near.
  if (way->GetLeastDistance(nearest.wuv[0]) < distance - GetModelTolerance().Epsg()) return {};
  // No start means that the way gave no answer. A start at or behind the last earlier value means
  // that nothing comes before the nearest place, which is then the first.
  const std::optional<double> start = way->FindNear(from, before, reach, kSure * same);
  if (!start || *start >= before) return start ? std::optional(nearest) : std::nullopt;
  // When the value halfway is as near too, both places may belong to one stretch, for which the
  // first place would be the wrong answer.
  if (way->GetLeastDistance(0.5 * (*start + nearest.wuv[0])) <= reach + resolution) return {};  // perhaps one stretch
  // The u and v of the nearest place are only fillers; the foot of the starting point replaces
  // them.
  VekCrvSurPair first{{*start, nearest.wuv[1], nearest.wuv[2]}, HUGE_VAL};
  foot.SetPoint(curve_->EvalPoint(curve_->CreateParam(*start)));
  foot.Run();
  if (!foot.NextPoint()) return {};
  foot.GetSurParam().GetParams(first.wuv[1], first.wuv[2]);
  Descend(first);
  // The descent must confirm the guess: it has to end as near as the known place, and close to
  // where it began.
  if (std::sqrt(first.squareDistance) > reach || std::fabs(first.wuv[0] - *start) > same) return {};
  return first;
}

// Of several places that are equally near, as where a line crosses a pipe twice, the first one along the curve. Beside
// a parallel pipe they form a line: then the middle of the curve stands for them, if it is one of them.
VekCrvSurPair VekDistanceCrvSurCx2::GetFirstOfEqual(VekCrvSurNearest& search, VekDistanceMinPtSurImp& foot,
                                                    const VekCrvSurPair& nearest) {
  if (const std::optional<VekCrvSurPair> known = FindFirstOfSimple(search, foot, nearest)) return *known;
  // Twice as fast as what follows for a line through a free-form tube.
  if (nearest.squareDistance <= GetModelTolerance().SquareEpsg()) {
    // The crossing is looked for only up to a little before the known place, as in
    // FindFirstOfSimple.
    const double start = variables_[0].stretches.front();
    const double same = VekGetLastBefore(start, variables_[0]) - start;
    const std::optional<VekCrvSurPair> first =
        search.FindFirstCrossing(nearest, VekGetLastBefore(nearest.wuv[0], variables_[0]) - 2 * same);
    if (first) return *first;
  }
  // Where a line or an area is as near, cells become countless. Each arc and patch may hold such a place.
  constexpr long kMostCells = 1000, kCellsOfPiece = 10;
  int patches[2];
  surface_->GetNumberOfPatches(patches[0], patches[1]);
  // The limit on the work grows with the shapes: 3 arcs and 4 by 5 patches make 23 pieces, so 1230
  // pairs of cells are allowed. The cast keeps the product from overflowing an int.
  const long pieces = curve_->GetNumberOfArcs() + long(patches[0]) * patches[1];
  const VekRestore givenType(type_);
  const VekRestore givenVariables(variables_);
  // The kind is changed for the rest of this method, so that the creases are found anew with the
  // kinks as cuts. Both members return to their old values at the end, but the search keeps its
  // new kinks.
  type_ = VekLocalMinDist;
  FindCreases();
  search.SetKinks(variables_[0].stretches);
  const double reach = std::sqrt(nearest.squareDistance) + VekGetRoundingOfDistances(GetModelTolerance());
  const VekCrvSurPair known = FindMiddle(nearest);
  VekCrvSurPair first = known;
  // A pair replaces the first one only if it comes earlier and doesn't merge with the known place,
  // as points of one line do. The answer shrinks the part of the curve that is still wanted.
  const auto compare = [&](const VekCrvSurPair& pair) {
    if (VekComesFirst(pair.wuv, first.wuv, variables_) && KeepOneOfEach({known, pair}, true).size() > 1) first = pair;
    return VekGetLastBefore(first.wuv[0], variables_[0]);
  };
  // When the cells run out, an earlier place may have been missed, so the known one is returned
  // even if another has been found.
  return search.FindOthers(known, reach, VekGetLastBefore(known.wuv[0], variables_[0]),
                           kMostCells + kCellsOfPiece * pieces, compare)
             ? first
             : known;
}

// Descends again from the nearest place of the whole surface as long as that is nearer: past seams and poles, where the
// slopes say nothing. False when there is none.
bool VekDistanceCrvSurCx2::Project(VekDistanceMinPtSurImp& foot, VekCrvSurPair& pair) {
  // A fixed number of passes ends the loop even if each descent leads to a place with yet another
  // nearer foot.
  constexpr int kMost = 8;
  for (int pass = 0; pass < kMost; ++pass) {
    foot.SetPoint(curve_->EvalPoint(curve_->CreateParam(pair.wuv[0])));
    foot.Run();
    // Later passes have a descended pair already, so a missing foot is a failure only in the
    // first.
    if (!foot.NextPoint()) return pass > 0;
    // Written as a negated comparison, so that a distance that is not a number ends the loop, too.
    if (!(foot.GetDistance() < std::sqrt(pair.squareDistance) - GetModelTolerance().Epsg())) return true;
    // Only u and v jump to the foot. The descent then moves w along with them.
    foot.GetSurParam().GetParams(pair.wuv[1], pair.wuv[2]);
    Descend(pair);
  }
  return true;
}

void VekDistanceCrvSurCx2::FindCreases() {
  // Without cuts each parameter of the curve has just its two ends, and the loop over the arcs is
  // skipped.
  const bool cuts = WantsAll() || !WantsLeast();  // the farthest places are corners
  double from, to, ends[2];
  int first, last;
  crvLimits_.GetExtremities(ends[0], ends[1]);
  crvLimits_.GetLocalExtremities(from, to, first, last);
  std::vector<double> kinks{ends[0]}, inner;
  const VekKnotVector* const knots = curve_->GetKnotVector();
  for (int arc = first; cuts && arc <= last; ++arc) {
    const VekCrvLimits span = curve_->GetArcLimits(arc);
    // Arcs without length have no inside to look for kinks in.
    if (span.IsEmpty()) continue;
    // The first and the last arc are cut by the limits, those between them are taken whole.
    const double low = arc == first ? from : span.GetLow().GetLocalParam();
    const double high = arc == last ? to : span.GetHigh().GetLocalParam();
    inner.clear();
    curve_->FindKinks(arc, 1, low, high, inner);
    // A joint of two arcs is a crease unless the knots vouch for a continuous first derivative.
    // Curves without knots thus get a cut at each joint.
    if (arc < last && !(knots && knots->IsContinuousOnDomain(1, arc, arc + 1))) inner.push_back(high);
    for (const double t : inner)
      if (const double w = curve_->CreateParam(t, arc).GetParam(); w > kinks.back() && w < ends[1]) kinks.push_back(w);
  }
  kinks.push_back(ends[1]);
  // The curve is always variable 0, and those of the surface follow it. Descend and FindMiddle
  // rely on this order, which is that of wuv.
  variables_.assign(1, {std::move(kinks)});
  variables_[0].isClosed = VekGoesOnOverEnds(*curve_, crvLimits_);
  VekAddVariables(*surface_->GetBasicSurface(), searched_, cuts, variables_);
}

// Moves the pair in place and stores its new squared distance. Without ranges it works on
// variables_, with their creases and closing points.
void VekDistanceCrvSurCx2::Descend(VekCrvSurPair& pair, const double (*ranges)[2]) {
  const VekMathFunctionX* c[3];
  const VekMathFunctionXY* s[3];
  curve_->GetEquation(c[0], c[1], c[2]), surface_->GetEquation(s[0], s[1], s[2]);
  const VekEquationDistanceCrvSur distance(configuration_.Get(), GetModelTolerance(), c[0], c[1], c[2], s[0], s[1],
                                           s[2]);
  const auto evalPoint = [&](const double* x) { return curve_->EvalPoint(curve_->CreateParam(x[0])); };
  const auto evalOther = [&](const double* x) { return surface_->EvalPoint(surface_->CreateParam(x[1], x[2])); };
  const double same = GetModelTolerance().Epsg();
  std::vector<VekCreasedDescent::Variable> parts;
  for (size_t k = 0; ranges && k < variables_.size(); ++k) {
    const std::vector<double>& ends = variables_[k].stretches;
    // Given ranges are cut to the limits and taken as one stretch each, without the creases
    // inside.
    parts.push_back({{std::max(ranges[k][0], ends.front()), std::min(ranges[k][1], ends.back())}});
  }
  VekCreasedDescent descent(distance, ranges ? parts : variables_, !WantsLeast(), GetModelTolerance(),
                            configuration_.Get(), [&](const double* a, const double* b) {
                              // Steps are compared in space and on both shapes, since different
                              // parameters may give one point, as at a pole.
                              return evalPoint(a).DistanceTo(evalPoint(b)) <= same &&
                                     evalOther(a).DistanceTo(evalOther(b)) <= same;
                            });
  pair.squareDistance = descent.Run(pair.wuv, WantsAll());
  diagnostic_ = descent.GetDiagnostic();
}

// --- Planes

const VekPlane* VekDistanceCrvSurCx2::GetPlane() const {
  // The basic surface is asked, so that a plane is also recognised when it comes wrapped in
  // another surface.
  const VekSurface* basic = surface_->GetBasicSurface();
  return basic->IsATypeOf(VekPlane::kType) ? static_cast<const VekPlane*>(basic) : nullptr;
}

// Whether the curve is a line at least ten times as long as the surface: most of it is far away from the surface.
bool VekDistanceCrvSurCx2::IsLongLine() const {
  const VekCurve* line = curve_;
  if (line->IsATypeOf(VekEdgeCurve::kType)) line = static_cast<const VekEdgeCurve*>(line)->GetRefCurve();
  if (!line->IsATypeOf(VekLine::kType)) return false;
  const auto getSquareDiagonal = [](const VekMathBox& box) {
    VekMathPoint low, high;
    box.GetLow(low), box.GetHigh(high);
    return low.SquareDistanceTo(high);
  };
  VekMathBox ofCurve, ofSurface;
  curve_->GetBoundingBox(crvLimits_, ofCurve), surface_->GetBoundingBox(surLimits_, ofSurface);
  // The diagonals are squared, so ten times the length is a factor of 100: 50 against 5 gives 2500
  // on both sides and just counts as long.
  return getSquareDiagonal(ofCurve) >= 100 * getSquareDiagonal(ofSurface);
}

// Widens searched_ until it holds the foot of every place of the curve. The curve lies in its box
// and projecting is linear, so the feet of the eight corners enclose all others.
void VekDistanceCrvSurCx2::ReachBelowCurve(const VekPlane& plane) {
  VekMathPlane frame;
  plane.GetPlane(frame);
  VekMathBox box = curve_->GetBoundingBox(crvLimits_);
  box.Inflate(GetModelTolerance().Resolution());
  double ends[2][3];
  box.GetExtremities(ends[0][0], ends[1][0], ends[0][1], ends[1][1], ends[0][2], ends[1][2]);
  for (int corner = 0; corner < 8; ++corner) {
    double x, y;
    // The three bits of the number choose low or high for x, y and z: corner 5 is high, low, high.
    frame.Project(VekMathPoint(ends[corner & 1][0], ends[corner >> 1 & 1][1], ends[corner >> 2][2]), x, y);
    searched_.AddInside(surface_->CreateParam(plane.GetMap(1).ToParameter(x), plane.GetMap(2).ToParameter(y)));
  }
}

// The pair of a place and its foot on the unlimited plane. The foot may lie outside the limits,
// which Search makes use of to drop places on the border.
VekCrvSurPair VekDistanceCrvSurCx2::GetHeight(const VekPlane& plane, const VekCrvParam& w) const {
  VekMathPlane frame;
  plane.GetPlane(frame);
  const VekMathPoint point = curve_->EvalPoint(w);
  const double height = frame.DistanceTo(point);
  double x, y;
  frame.Project(point, x, y);
  return {{w.GetParam(), plane.GetMap(1).ToParameter(x), plane.GetMap(2).ToParameter(y)}, height * height};
}

std::vector<VekCrvSurPair> VekDistanceCrvSurCx2::FindHighest(const VekPlane& plane) {
  VekMathPlane frame;
  plane.GetPlane(frame);
  double origin[3], normal[3];
  frame.GetOrigin().GetCoord(origin), frame.GetNormal().GetCoord(normal);
  VekSearchAttributes search(GetModelTolerance(), 2);
  // For a single farthest place, the greatest of each arc is enough. For local ones only extrema
  // inside the arcs count.
  VekMathAttrString kind(WantsAll() ? AttrFunctionXInteriorExtremum : AttrFunctionXAbsoluteExtremum);
  search.list.AddAttribute(kind);
  std::vector<VekCrvSurPair> found;
  bool isLevel = false;  // one place stands for all arcs that follow each other at one height
  for (const auto& [arc, from, to] : VekGetArcParts(*curve_, crvLimits_)) {
    CheckInterrupt();
    const VekMathFunctionX* c[3];
    curve_->GetArcEquation(arc, c[0], c[1], c[2]);
    const VekEquationDistanceCrvPln height(configuration_.Get(), origin, normal, c[0], c[1], c[2], GetModelTolerance());
    VekMathSetOfPointsND places(1);
    diagnostic_ = MaximizeFunctionX(height, VekMathInterval(from, to), places, &search.list, configuration_.Get());
    // Remembers whether the arc before was level, too. Of two level arcs and a sloping one, the
    // first gives its start, the second nothing, and the third its own extrema.
    const bool wasLevel = std::exchange(isLevel, diagnostic_ == VekMathConstantFunction);
    if (WantsAll() && isLevel && wasLevel) continue;
    // The ends are candidates as well when one place is wanted, since the highest may lie there.
    // AddSolution picks the best of them all.
    if (!WantsAll() || isLevel) places.AddPoint(&from);
    if (!WantsAll()) places.AddPoint(&to);
    for (int i = 0; i < places.GetNumberOfPoints(); ++i)
      found.push_back(GetHeight(plane, curve_->CreateParam(places[i][0], arc)));
  }
  return found;
}

// --- Solutions

bool VekDistanceCrvSurCx2::IsSame(const Solution& a, const Solution& b) const {
  // Seen in space: seams, poles and closing points have several parameters.
  const double resolution = GetFactory()->GetResolution();
  // Both points must agree, because one place of the surface may be nearest to many of the curve,
  // and the other way round.
  return curve_->EvalPoint(a.w).DistanceTo(curve_->EvalPoint(b.w)) <= resolution &&
         surface_->EvalPoint(a.uv).DistanceTo(surface_->EvalPoint(b.uv)) <= resolution;
}

void VekDistanceCrvSurCx2::AddSolution(const VekCrvSurPair& pair) {
  const Solution solution{curve_->CreateParam(pair.wuv[0]), surface_->CreateParam(pair.wuv[1], pair.wuv[2]),
                          pair.squareDistance};
  // Of places that are equally good, the first one.
  const auto isBetter = [&](const Solution& known) {
    // Positive when the new pair is better. For distances of 5 known and 3 new, it is 2 if the
    // least is wanted and -2 otherwise. Differences within rounding leave the choice to the order
    // of the places.
    const double gain =
        (WantsLeast() ? 1 : -1) * (std::sqrt(known.squareDistance) - std::sqrt(solution.squareDistance));
    if (std::fabs(gain) > VekGetRoundingOfDistances(GetModelTolerance())) return gain > 0;
    double place[3] = {known.w.GetParam()};
    known.uv.GetParams(place[1], place[2]);
    return VekComesFirst(pair.wuv, place, variables_);
  };
  // An index equal to the size means that there is no such solution yet. When one place is wanted,
  // all pairs compete for index 0, which also is the size of the empty list.
  size_t known = WantsAll() ? solutions_.size() : 0;
  const VekMathPoint place = curve_->EvalPoint(solution.w);
  if (WantsAll())
    known_.VisitNear(place, GetFactory()->GetResolution(), [&](size_t i) {
      if (knownSolutions_[i] < known && IsSame(solutions_[knownSolutions_[i]], solution)) known = knownSolutions_[i];
    });
  if (known < solutions_.size() && !isBetter(solutions_[known])) return;
  if (known == solutions_.size()) solutions_.emplace_back();
  solutions_[known] = solution;
  // The place is noted even when it replaces another, and the old one remains, so later pairs can
  // match either. The two containers grow together, as an index in the first is looked up in the
  // second.
  known_.Add(place), knownSolutions_.push_back(known);
}

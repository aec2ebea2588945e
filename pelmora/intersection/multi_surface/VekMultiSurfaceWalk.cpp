/*
 * Traces an intersection curve of two grids of surfaces from one pair of cells to the next. Follow
 * repeats Step, which intersects the two current surfaces from the current place and lets
 * TakeCurves append what is found to pieces_ and move the state to its end. Where this brings
 * nothing, CrossBorders and Enter propose neighbouring cells. The methods share pieces_ and
 * first_: an empty pieces_ marks the first step, and first_ helps to notice that the way has
 * closed. CreateCurves turns the pieces into curves afterwards.
 */
#include "VekMultiSurfaceWalk.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <string>

#include "VekCrvLimits.h"
#include "VekDebugTrace.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathInterruption.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekMultiSurface.h"
#include "VekOwnedCurves.h"
#include "VekOzmDebugAvailable.h"
#include "VekOzmOutput.h"
#include "VekPlacesInSpace.h"
#include "VekSetOfSurParams.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekSwitchInteger.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

// Callers may give both ends of the way only roughly. On the way, cells follow each other closely.
constexpr double kRoughly = 1000, kClosely = 10;  // in resolutions
// Between closer places an intersection of two cells has no curve. In resolutions.
constexpr double kShortest = 2;

// Compares the cells of both sides as four numbers in a row; the parameters play no part.
bool VekCellPairPlace::IsInCellsOf(const VekCellPairPlace& other) const {
  return std::equal(&cell[0][0], &cell[0][0] + 4, &other.cell[0][0]);
}

VekMultiSurfaceWalk::VekMultiSurfaceWalk(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekMultiSurface* const grids[2], bool isBackward)
    : factory_(factory),
      configuration_(configuration),
      grids_{grids[0], grids[1]},
      resolution_(factory->GetResolution()),
      isBackward_(isBackward) {
  for (int side = 0; side < 2; ++side)
    isClosed_[side][0] = grids_[side]->IsC0ClosedU(), isClosed_[side][1] = grids_[side]->IsC0ClosedV();
}

VekMultiSurfaceWalk::~VekMultiSurfaceWalk() = default;

VekSurface* VekMultiSurfaceWalk::GetCell(const VekCellPairPlace& place, int side, double low[2], double high[2]) const {
  VekSurLimits limits;
  VekSurface* const surface = grids_[side]->GetSurface(place.cell[side][0], place.cell[side][1], limits);
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  return surface;
}

// The point is taken from the first grid alone. For a settled place the second one gives the same
// point within the tolerance of the convergence.
VekMathPoint VekMultiSurfaceWalk::EvalPoint(const VekCellPairPlace& place) const {
  double low[2], high[2];
  const VekSurface* const surface = GetCell(place, 0, low, high);
  return surface->EvalPoint(surface->CreateParam(place.x[0], place.x[1]));
}

// True when an end is reached. Otherwise the walk is stuck or has come round, and pieces_ keeps
// what was found up to there.
bool VekMultiSurfaceWalk::Follow(const VekCellPairPlace& from, const VekMathVector& towards,
                                 const std::vector<VekCellPairPlace>& ends) {
  pieces_.clear();
  blocked_ = {};
  State state{from, towards};
  state.direction.Normalize();
  first_ = state;
  std::vector<State> before;  // where steps have begun
  VekPlacesInSpace places;    // of these
  // Both lists grow together, because the index that VisitNear hands back is used in the list of
  // states.
  const auto remember = [&](const State& begun) { before.push_back(begun), places.Add(EvalPoint(begun.place)); };
  for (;;) {
    VekMathInterruption::Check();
    // First across the borders on which the place lies; then, as marches also end at creases and contacts, on in the
    // same cells; then across borders that the march has just not reached.
    Outcome outcome = Stuck;
    State next = state;
    constexpr double kBesideCrease = 0.01;
    const auto tryAll = [&](const std::vector<State>& states) {
      // A crease belongs to one of its sides: to leave it for the other one, a march begins a little beyond it.
      for (size_t i = 0; i < states.size(); ++i)
        for (const double ahead : {0., kBesideCrease * resolution_}) {
          // The first attempt that is not stuck ends the search, so the order of the states is
          // their order of preference, each tried first without and then with the small advance.
          if (outcome != Stuck) return;
          // The name tells the attempts apart: the very first one of a forward walk is
          // _F0_Pair0_Inter0.
          if (VekOzmDebugAvailable())
            stepName_ = ((isBackward_ ? "_B" : "_F") + std::to_string(before.size()) + "_Pair" + std::to_string(i) +
                         "_Inter" + (ahead > 0 ? "1" : "0"))
                            .c_str();
          next = states[i], outcome = Step(next, ends, ahead);
        }
    };
    short directions[4];
    if (pieces_.empty()) {
      tryAll({state});
      // Step may have put the true tangent into first_ and still have found no curve. The search
      // across borders then goes by that tangent.
      state.direction = first_.direction;  // the given one was a guess
    }
    if (outcome == Stuck) tryAll(CrossBorders(state, 1, directions));
    std::copy_n(directions, 4, blocked_.begin());
    // Without pieces this very attempt has already been made above.
    if (outcome == Stuck && !pieces_.empty()) tryAll({state});
    for (const double reach : {10., 50.}) {
      if (outcome != Stuck) break;
      tryAll(CrossBorders(state, reach, directions));
      if (outcome != Stuck)
        VekGetDebugTrace() << " solution trouvée avec une plus grande tolerance lors de la selection des surfaces \n";
    }
    if (outcome == Stuck) return false;
    // The directions stay in blocked_ only when the walk is stuck. They are those found within one
    // resolution, not those of the wider searches.
    blocked_ = {};
    if (outcome == Arrived) return true;
    if (outcome == CameRound) return false;
    // The first step has corrected first_ by now. It is remembered too, so that a return to the
    // beginning is noticed.
    if (before.empty()) remember(first_);
    const VekMathPoint point = EvalPoint(next.place);
    for (const VekCellPairPlace& end : ends)
      if (EvalPoint(end).DistanceTo(point) <= resolution_) return true;
    bool isRound = false;
    places.VisitNear(point, resolution_, [&](size_t i) {
      // A place met again counts as a round only when it is passed in a similar sense. A curve
      // that meets its own way at more than a right angle goes on.
      const State& old = before[i];
      isRound =
          isRound || (EvalPoint(old.place).DistanceTo(point) <= resolution_ && old.direction * next.direction > 0);
    });
    if (isRound) return false;
    remember(next);
    state = next;
  }
}

// Moves a place onto both surfaces. False when it moves by more than so many resolutions.
bool VekMultiSurfaceWalk::Settle(Intersection& op, const double* given, double* x, double largestMove) const {
  // Convergence works on the copy in x, so the given place stays as it is. The move is measured in
  // space, since equal steps in parameters can be of very different length.
  std::copy_n(given, 4, x);
  VekMathPoint before, after;
  op.ComputePoint3D(x, before);
  if (!op.ReconvergeStartingPoint(x).IsConverged()) return false;
  op.ComputePoint3D(x, after);
  return before.DistanceTo(after) <= largestMove * resolution_;
}

// The tangent that leads most nearly along a direction, turned to its sense. Returns its length in space; 0 when there
// is none.
double VekMultiSurfaceWalk::FindTangent(Intersection& op, const double* x, const VekMathVector& direction,
                                        double* tangent) const {
  // A tangent has four numbers, the u and v parts on the first surface and then those on the
  // second.
  std::vector<double> tangents(4 * static_cast<size_t>(op.MaxNumTangents()));
  int n = 0;
  bool isClassed, isRecorded, isMarchable;
  op.ComputeInitTangents(x, n, tangents.data(), isClassed, isRecorded, isMarchable, 0);
  double best = 0, length = 0;
  for (size_t i = 0; i < static_cast<size_t>(n); ++i) {
    VekMathVector along;
    op.Compute3DTangentFrom4DTangent(x, &tangents[4 * i], along);
    const double cosine = along * direction / along.Norm();
    // Cosines of 0.3 and -0.9 select the second tangent, whose four numbers are then negated.
    // Written this way, the test also rejects the undefined cosine of a tangent without length;
    // one square to the direction fails because best begins at 0.
    if (!(std::fabs(cosine) > std::fabs(best))) continue;
    best = cosine, length = along.Norm();
    for (size_t k = 0; k < 4; ++k) tangent[k] = tangents[4 * i + k] * (cosine < 0 ? -1 : 1);
  }
  return length;
}

// Where a step begins, and along which tangent. False when it can't.
bool VekMultiSurfaceWalk::FindStart(Intersection& op, const State& state, double ahead, double* start,
                                    double* tangent) const {
  // With a resolution of 0.001 the first place may move by 1, later ones by 0.01 only, since they
  // come from the end of a piece.
  if (!Settle(op, state.place.x, start, pieces_.empty() ? kRoughly : kClosely)) return false;
  const double speed = FindTangent(op, start, state.direction, tangent);
  if (speed == 0 || ahead == 0) return speed != 0;
  double moved[4], before[4];
  std::copy_n(tangent, 4, before);
  // The speed is the length in space of the whole tangent, so dividing by it makes the advance as
  // long as asked: with a speed of 5, an advance of 0.00001 takes 0.000002 of the tangent.
  for (int k = 0; k < 4; ++k) moved[k] = start[k] + tangent[k] * ahead / speed;
  if (!Settle(op, moved, start, kClosely) || FindTangent(op, start, state.direction, tangent) == 0) return false;
  // Beyond the crease the curve may run in quite another direction, but not back over it.
  if (std::inner_product(before, before + 4, tangent, 0.) < 0)
    for (int k = 0; k < 4; ++k) tangent[k] = -tangent[k];
  return true;
}

// One piece, or several with creases between them. The state moves to its end.
VekMultiSurfaceWalk::Outcome VekMultiSurfaceWalk::Step(State& state, const std::vector<VekCellPairPlace>& ends,
                                                       double ahead) {
  VekSurface* surfaces[2];
  VekSurLimits limits[2];
  for (int side = 0; side < 2; ++side)
    surfaces[side] = grids_[side]->GetSurface(state.place.cell[side][0], state.place.cell[side][1], limits[side]);
  // Shared, because each piece taken from this operator keeps it for CreateCurves, long after the
  // step has ended.
  const std::shared_ptr<Intersection> op(
      VekCreateIntersectionSurSurWithInits(factory_, configuration_.Get(), surfaces[0], surfaces[1]));
  op->SetLimits(&limits[0], &limits[1]);
  op->SetForceWithInits();
  op->SetNameForReplay(stepName_);
  double start[4], tangents[12] = {};  // that of the start, and none for where it ends
  if (!FindStart(*op, state, ahead, start, tangents)) return Stuck;
  // The given place and direction are replaced by the settled ones, against which later steps test
  // whether the way has closed.
  if (pieces_.empty()) {
    first_ = state;
    std::copy_n(start, 4, first_.place.x);
    op->Compute3DTangentFrom4DTangent(start, tangents, first_.direction);
    first_.direction.Normalize();
  }

  // Each point gets the same index in both sets. The start is number 0, and the numbers of the
  // others go into goals, where TakeCurves compares them with the ends of the curves.
  VekSetOfSurParams params[2];
  const auto add = [&](const double* x) {
    for (int side = 0; side < 2; ++side) params[side].Add(surfaces[side]->CreateParam(x[2 * side], x[2 * side + 1]));
    return params[0].GetNumberOfParams() - 1;
  };
  add(start);
  VekMathPoint here, there;
  op->ComputePoint3D(start, here);
  Goals goals;
  for (const VekCellPairPlace& candidate : ends) {
    double end[4];
    // The first end that can be added wins. No other is settled after it, so there remains its
    // point for the test against the beginning further down.
    if (goals.last >= 0 || !candidate.IsInCellsOf(state.place) || !Settle(*op, candidate.x, end, kRoughly)) continue;
    op->ComputePoint3D(end, there);
    const double distance = here.DistanceTo(there);
    if (!pieces_.empty()) {  // the last step may have ended just beside it
      const bool isAhead = (there - here) * state.direction > 0;
      const bool isLoop = EvalPoint(first_.place).DistanceTo(there) <= resolution_;
      // An end 1.5 resolutions ahead counts as reached, one as far behind does not. If the end is
      // also where the walk began, one behind has to coincide exactly, or the walk would arrive
      // just after setting out.
      if (distance <= (isAhead ? kShortest : isLoop ? 0 : 1) * resolution_) return Arrived;
    }
    // An end on the start can't be a second point of its own. Instead, a curve that returns to
    // number 0 then counts as an arrival.
    if (distance <= resolution_)
      goals.isLoop = true;
    else
      goals.last = add(end);
  }
  // The beginning of the walk becomes an exit too, so that the march stops there instead of
  // running over its own way. It is left out where the step starts on it or where the end already
  // stands for it.
  if (!pieces_.empty() && first_.place.IsInCellsOf(state.place)) {
    const VekMathPoint origin = EvalPoint(first_.place);
    if (here.DistanceTo(origin) > resolution_ && !(goals.last >= 0 && there.DistanceTo(origin) <= resolution_))
      goals.first = add(first_.place.x);
  }
  // There are at most three points, the start, an end and the beginning of the walk, which is why
  // three signs and twelve tangent numbers are enough.
  const VekIntersectionSign signs[3] = {VekIntersectionSignPositive, VekIntersectionSignExit, VekIntersectionSignExit};
  op->SetStartingPoints(params[0], params[1], signs, tangents, 0);
  op->Run();
  // The switch is read once, at the first step that gets this far.
  static const bool isTraced = VekSwitchInteger("VekOzmTraceXMultiSurface") != 0;
  if (isTraced && op->GetNumberOfCurves() == 0)
    VekOzmOutput::GetOut() << "VekIntersectionMultiSurfaceSW::RunIntersectionSurfaces: Only PT Solutions \n";
  return TakeCurves(op, goals, state);
}

// From number 0 on, each where the last one has ended.
VekMultiSurfaceWalk::Outcome VekMultiSurfaceWalk::TakeCurves(const std::shared_ptr<Intersection>& op,
                                                             const Goals& goals, State& state) {
  const int count = op->GetNumberOfCurves();
  std::vector<bool> isTaken(static_cast<size_t>(count));
  bool isFirst = true;
  // The operator's curves need not come in the order of the way, so each pass goes through them
  // from the beginning for the next one. With the piece after a crease listed before the one from
  // the start, the first pass takes the latter and the second pass the former. Each curve is taken
  // at most once, which ends the loop.
  for (bool isFound = true; isFound;) {
    isFound = false;
    op->BeginningCurve();
    for (int i = 0; i < count && !isFound; ++i) {
      op->NextCurve();
      if (isTaken[static_cast<size_t>(i)]) continue;
      int from, to;
      op->GetStartingPointsIndex(from, to);
      VekMathSetOfPointsNDTwoTangents track(4);
      op->GetDefinitionPoints(track);
      const int end = track.GetNumberOfPoints() - 1;
      // A single point is no curve and has no end to go on from.
      if (end < 1) continue;
      if (isFirst) {
        if (from != 0) continue;
      } else {
        // Later pieces begin at creases, which are none of the numbered points, so they are
        // matched by their position in space.
        VekMathPoint here, there;
        op->ComputePoint3D(track[0], here), op->ComputePoint3D(state.place.x, there);
        if (here.DistanceTo(there) > resolution_) continue;
      }
      isFound = isTaken[static_cast<size_t>(i)] = true;
      isFirst = false;
      // The piece is kept as the operator and the position of the curve in its list, by which
      // CreateCurves finds it again.
      pieces_.push_back({op, i});
      std::copy_n(track[end], 4, state.place.x);
      double tangent[4];
      track.GetLastTangent(tangent);
      op->Compute3DTangentFrom4DTangent(state.place.x, tangent, state.direction);
      state.direction.Normalize();
      if (to == goals.last) return Arrived;
      if (to == goals.first)
        return state.direction * first_.direction > 0 ? CameRound : GoesOn;  // or it crosses itself
      // Back at the start of this step, the curve is closed: an arrival if an end lies there,
      // otherwise a round without one.
      if (to == 0) return goals.isLoop ? Arrived : CameRound;
    }
  }
  // Without any curve from number 0 the state is unchanged, and the caller can try other cells.
  return isFirst ? Stuck : GoesOn;
}

// The cells into which the intersection may go on from a place, those on which it leaves all borders first.
std::vector<VekMultiSurfaceWalk::State> VekMultiSurfaceWalk::CrossBorders(const State& state, double reach,
                                                                          short directions[4]) const {
  constexpr double kGrazing = 0.01;  // the sine of an angle with the border
  bool isGrazing[4] = {};
  std::fill_n(directions, 4, short{0});
  for (int side = 0; side < 2; ++side) {
    double low[2], high[2];
    const VekSurface* const surface = GetCell(state.place, side, low, high);
    const double* const x = state.place.x + 2 * side;
    VekMathVector derivatives[2];
    surface->EvalFirstDeriv(surface->CreateParam(x[0], x[1]), derivatives[0], derivatives[1]);
    for (int k = 0; k < 2; ++k) {
      const double speed = derivatives[k].Norm();
      // The distance in parameters times the speed approximates a length in space: 0.002 before
      // the border at a speed of 5 is 0.01. A place beyond the border gives a negative number and
      // counts as well.
      const bool isLow = (x[k] - low[k]) * speed <= reach * resolution_;
      const bool isHigh = (high[k] - x[k]) * speed <= reach * resolution_;
      if (!isLow && !isHigh) continue;
      // How fast the direction leaves the border: its part across the other parameter's lines.
      const VekMathVector& along = derivatives[1 - k];
      VekMathVector across = derivatives[k];
      if (along.SquareNorm() > 0) across = across - along * (across * along / along.SquareNorm());
      const double length = across.Norm();
      const double out = length > 0 ? state.direction * across / length : 0;
      // In a cell so narrow that both borders are near, the sense of the direction decides between
      // them.
      directions[2 * side + k] = static_cast<short>(isHigh && (!isLow || out > 0) ? 1 : -1);
      // A border that the way clearly leaves inwards is not crossed: at the low one, an out of 0.5
      // times -1 is below -0.01. Within that angle either side is possible, and the border is
      // marked as grazed.
      if (out * directions[2 * side + k] < -kGrazing) directions[2 * side + k] = 0;
      isGrazing[2 * side + k] = std::fabs(out) < kGrazing;
    }
  }
  std::vector<State> states;
  // Each bit of kept holds back one crossing, which is allowed only for a grazed one. With
  // directions 1, 0, 0, -1 and the first grazed, kept = 0 gives all of them and kept = 1 gives 0,
  // 0, 0, -1; other values are dropped.
  for (int kept = 0; kept < 16; ++kept) {  // grazed borders are crossed or not
    short chosen[4];
    bool isChoice = true;
    for (int k = 0; k < 4; ++k) {
      const bool keeps = kept >> k & 1;
      isChoice = isChoice && (!keeps || (isGrazing[k] && directions[k] != 0));
      chosen[k] = keeps ? short{0} : directions[k];
    }
    // With no crossing left the cells would stay the same, which Follow tries by itself.
    if (!isChoice || std::all_of(chosen, chosen + 4, [](short direction) { return direction == 0; })) continue;
    State next = state;
    // Each call changes its own side of next.place and reads the unchanged place from state. If
    // either grid ends there, the whole pair is dropped.
    if (Enter(next.place, state.place, 0, chosen) && Enter(next.place, state.place, 1, chosen + 2))
      states.push_back(next);
  }
  return states;
}

// Moves one side of a place to a neighbouring cell. False where the grid ends.
bool VekMultiSurfaceWalk::Enter(VekCellPairPlace& place, const VekCellPairPlace& from, int side,
                                const short directions[2]) const {
  if (directions[0] == 0 && directions[1] == 0) return true;
  const int count[2] = {grids_[side]->GetNumberOfSurfacesU(), grids_[side]->GetNumberOfSurfacesV()};
  double low[2], high[2], newLow[2], newHigh[2];
  const VekSurface* const old = GetCell(from, side, low, high);
  for (int k = 0; k < 2; ++k) {
    int& cell = place.cell[side][k];
    cell += directions[k];
    if (cell >= 0 && cell < count[k]) continue;
    if (!isClosed_[side][k]) return false;
    // A closed grid wraps around: with 4 cells, a step up from cell 3 leads to cell 0.
    cell = cell < 0 ? count[k] - 1 : 0;
  }
  const VekSurface* const surface = GetCell(place, side, newLow, newHigh);
  double* const x = place.x + 2 * side;
  // This is a first guess, as if both cells had the same parametrisation. The clamp matters where
  // they differ in width: 0.8 past the low end of one cell becomes the high end of a neighbour
  // only 0.5 wide.
  for (int k = 0; k < 2; ++k)
    x[k] = directions[k] > 0   ? newLow[k]
           : directions[k] < 0 ? newHigh[k]
                               : std::clamp(newLow[k] + x[k] - low[k], newLow[k], newHigh[k]);
  const VekMathPoint point = old->EvalPoint(old->CreateParam(from.x[2 * side], from.x[2 * side + 1]));
  if (surface->EvalPoint(surface->CreateParam(x[0], x[1])).DistanceTo(point) <= resolution_) return true;
  // The cells need not have one parametrisation along their common border.
  constexpr double kGap = 10;  // in resolutions
  // Otherwise the old point is projected onto the new surface. The limits have to be set before
  // the run, so that only places within the new cell are found.
  const std::unique_ptr<VekInclusionPtSur> inclusion(
      VekCreateInclusion(factory_, configuration_.Get(), point, surface, kGap * resolution_, 1, VekSkillUnrun));
  inclusion->SetLimits(VekSurLimits(newLow[0], newLow[1], newHigh[0], newHigh[1], surface->GetParamReference()));
  inclusion->Run();
  double best = HUGE_VAL, found[2];
  // The guess is copied because x takes the solutions. Of several, the one nearest to the guess in
  // parameters wins, which keeps the place near the border that was crossed.
  const double aim[2] = {x[0], x[1]};
  for (inclusion->BeginningPoint(); inclusion->NextPoint();) {
    inclusion->GetSurParam().GetParams(found[0], found[1]);
    const double distance = std::hypot(found[0] - aim[0], found[1] - aim[1]);
    if (distance < best) best = distance, std::copy_n(found, 2, x);
  }
  // Without a solution best is still infinite, and the crossing fails.
  return std::isfinite(best);
}

// Gives the pieces as curves in the order from the first point to the last. A backward walk has
// its list and each curve reversed; the list is reversed in place, so this is called once for each
// walk. If one curve can't be made, the result is empty.
std::vector<VekCurve*> VekMultiSurfaceWalk::CreateCurves() {
  VekOwnedCurves curves(factory_, {});
  if (isBackward_) std::ranges::reverse(pieces_);
  for (const Piece& piece : pieces_) {
    piece.intersection->BeginningCurve();
    // The operator offers its curves only in sequence, so curve 2 takes three calls.
    for (int i = 0; i <= piece.curve; ++i) piece.intersection->NextCurve();
    VekSurSurResultCurve* data = nullptr;
    // The data are reversed before the edge curve is asked for, so that the curve is made from the
    // reversed data.
    if (isBackward_) piece.intersection->GetCurveData(data);
    if (data) data->Reverse();
    VekEdgeCurve* const curve = piece.intersection->GetEdgeCurve();
    if (!curve) return {};
    curves.list.push_back(curve);
  }
  return curves.Release();
}

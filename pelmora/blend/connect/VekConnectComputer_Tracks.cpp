// Turns marched tracks into results: decides which are kept, where they are cut and joined, and their sense.

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <numeric>

#include "VekBlendLengths.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekCurve.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "VekTrackComparison.h"
#include "VekTrackContest.h"
#include "VekTrackCutter.h"
#include "VekTrackEnds.h"
#include "VekTrackJoint.h"
#include "VekTrackTable.h"

// Reworks the list tracks_ in place after marching: tracks are cut, dropped when too short or
// already held by others, joined over closed curves and turned to the wanted sense. The cutting
// methods hand tracks to a VekTrackCutter built for the call, then test the length of what comes
// back and set its rest. RemoveRepeats and IsKnown compare tracks through the shared table_, which
// lives as long as the outermost KeptTable and whose entries must keep the same indices as
// tracks_. FindInit notes the start on a track, and GetInitIndex later reads it or falls back to a
// point near the middle.
VekTrackCutter VekConnectComputer::GetCutter() const { return {*system_, sides_, extendedDomain_, tolerance_}; }

VekTrackEnds VekConnectComputer::GetEnds() const { return {*this, *system_, domain_, tolerance_}; }

bool VekConnectComputer::EvalBetween(const double* from, const double* to, double part, double* x,
                                     double* tangent) const {
  return GetCutter().EvalBetween(from, to, part, x, tangent);
}

// A piece runs along its curves.
void VekConnectComputer::CutAtTurns() {
  // Without a curve among the supports the tracks stay untouched, so short ones are not removed
  // here either.
  std::vector<int> curves;
  for (int i = 0; i < GetNumberOfSupports(); ++i)
    if (sides_[i].GetCurve()) curves.push_back(i);
  if (!curves.empty()) CutAtTurnsOn(curves);
}

void VekConnectComputer::CutAtTurnsOn(const std::vector<int>& curves) {
  std::vector<VekBlendTrack> all;
  for (const VekBlendTrack& track : tracks_) {
    std::vector<VekBlendTrack> pieces = GetCutter().CutAtTurns(curves, track);
    // Called for the pieces of one track at a time, because end codes are passed between
    // neighbours in the list and must not reach another track.
    RemoveShort(pieces);
    std::move(pieces.begin(), pieces.end(), std::back_inserter(all));
  }
  tracks_ = std::move(all);
}

// The rest beside a cut may be too short for a piece. It is removed, and its neighbour ends there.
void VekConnectComputer::RemoveShort(std::vector<VekBlendTrack>& pieces) const {
  // Going backwards keeps the indices valid after an erase and lets an end code travel over
  // several short pieces. If B and C of A, B, C are short, C hands its end code to B, and B then
  // hands it to A.
  for (size_t i = pieces.size(); i-- > 0;) {
    if (CheckLength(*pieces[i].points)) {
      pieces[i].rest = FindRest(*pieces[i].points);
      continue;
    }
    // Piece 0 has no neighbour before it, so its start code goes to the piece behind. That one was
    // visited earlier and is long enough, or it would be gone. If no other piece is left, the list
    // ends up empty.
    if (i > 0)
      pieces[i - 1].endCode = pieces[i].endCode;
    else if (pieces.size() > 1)
      pieces[1].startCode = pieces[0].startCode;
    pieces.erase(pieces.begin() + static_cast<std::ptrdiff_t>(i));
  }
}

void VekConnectComputer::CutWhere(const std::function<double(const double*)>& function) {
  Cut([&](VekBlendTrack track) { return GetCutter().CutWhere(function, std::move(track)); });
}

void VekConnectComputer::CutAt(int unknown, std::vector<double> values) {
  // Sorted once for all tracks. The values are the method's own copy, so the caller's order does
  // not change.
  std::ranges::sort(values);
  Cut([&](VekBlendTrack track) { return GetCutter().CutAt(unknown, values, std::move(track)); });
}

void VekConnectComputer::Cut(const std::function<std::vector<VekBlendTrack>(VekBlendTrack)>& cut) {
  // The tracks are moved out one by one and tracks_ is replaced at the end, so the given function
  // must work on its argument and not look into tracks_. Unlike RemoveShort, a piece dropped here
  // leaves its end codes to nobody.
  std::vector<VekBlendTrack> all;
  for (VekBlendTrack& track : tracks_)
    for (VekBlendTrack& piece : cut(std::move(track))) {
      if (!CheckLength(*piece.points)) continue;
      piece.rest = FindRest(*piece.points);
      all.push_back(std::move(piece));
    }
  tracks_ = std::move(all);
}

void VekConnectComputer::KeepWhere(const std::function<double(const double*)>& function) {
  // Cutting comes first, so that one point in the middle can speak for a whole piece.
  CutWhere(function);
  std::erase_if(tracks_, [&](const VekBlendTrack& track) {
    const VekMathSetOfPointsND& points = *track.points;
    // The first point of the middle step: 1 for four points (step 1 to 2), 2 for five points (step
    // 2 to 3). The track needs at least two points.
    const int before = (points.GetNumberOfPoints() - 1) / 2;
    double x[kVekUnknowns], tangent[kVekUnknowns];
    // The middle of a long step's chord lies far off the track, and may be on the other side.
    if (!EvalBetween(points[before], points[before + 1], 0.5, x, tangent))
      for (int c = 0; c < dimension_; ++c) x[c] = std::midpoint(points[before][c], points[before + 1][c]);
    // Negative tracks are erased. A value of exactly 0 keeps the track.
    return function(x) < 0;
  });
}

// Whoever finds no table makes one and is the first. A KeptTable made while another lives shares
// that table and just completes it with the present tracks. isFirst_ has to be read before the
// table is made.
VekConnectComputer::KeptTable::KeptTable(const VekConnectComputer& blend) : blend_(blend), isFirst_(!blend.table_) {
  if (isFirst_) blend.table_ = std::make_unique<VekTrackTable>(blend, *blend.system_, blend.tolerance_);
  blend.table_->Complete(blend.tracks_);
}

VekConnectComputer::KeptTable::~KeptTable() {
  // Inner holders leave the table alone, because the outer one still works with it.
  if (isFirst_) blend_.table_.reset();
}

bool VekConnectComputer::IsKnown(const VekMathSetOfPointsND& track) const {
  // The temporary lives until the end of this statement. A table made just for this question is
  // then dropped, while one held by a caller stays.
  return KeptTable(*this)->IsKnown(track, tracks_);
}

bool VekConnectComputer::IsPart(const VekMathIntervalND& domain, const VekMathSetOfPointsND& part,
                                const VekMathSetOfPointsND& whole) const {
  return VekTrackComparison(*this, *system_, tolerance_).IsPart(domain, part, whole);
}

// A march leaps over a crease of a support from somewhere before it to somewhere behind, other marches from elsewhere.
// Each side gets a last point right at the crease, when it leads there: then all of them hold the same places.
void VekConnectComputer::CompleteAtCreases(VekMathSetOfPointsNDWithVectors& track) const {
  constexpr double kFarthest = 3;                  // steps
  const double atCrease = 20 * tolerance_.Epsg();  // as starts there
  if (creases_.empty()) return;
  const VekBlendLengths lengths(sides_, dimension_);
  double x[2][kVekUnknowns], ways[2][kVekUnknowns];
  for (int k = 1; k < track.GetNumberOfPoints(); ++k) {
    const double* const ends[] = {track[k - 1], track[k]};
    const auto crease = std::ranges::find_if(creases_, [&](const VekCrease& some) {
      // A point exactly on the value counts as behind it. With a crease at 0.5, the step from 0.4
      // to 0.5 crosses, and the step from 0.5 to 0.6 does not.
      return (ends[0][some.k] < some.value) != (ends[1][some.k] < some.value);
    });
    if (crease == creases_.end()) continue;
    const double farthest = kFarthest * MeasureMove(ends[0], ends[1]);
    const auto leadsThere = [&](int side) {
      // Aims a tolerance short of the crease, on the side of the end itself: coming from 0.4 to a
      // crease at 0.5, the target is 0.5 minus Epsg. So the new point still belongs to its own
      // side.
      const double value = crease->value + std::copysign(tolerance_.Epsg(), ends[side][crease->k] - crease->value);
      double normal[kVekUnknowns] = {}, own[kVekUnknowns];
      normal[crease->k] = 1;
      track.GetPointWithVector(k - 1 + side, x[side], own);
      // A straight guess along the tangent of the end: from 0.4 with a slope of 0.2, a target of
      // 0.5 is reached after a way of 0.5. The solver then corrects it on the plane where this
      // unknown has the target value.
      const double way = (value - x[side][crease->k]) / own[crease->k];
      for (int c = 0; c < dimension_; ++c) x[side][c] += way * own[c];
      // The first end must lead forwards to the crease and the second one backwards. A solution
      // behind another crease, or farther away than three steps, belongs to some other place and
      // is refused.
      if (!(side == 0 ? way > 0 : way < 0) ||
          system_->SolveSafeOnHyperPlane(domain_, normal, -value, x[side]) != VekMathOK ||
          system_->IsCreaseBetween(ends[side], x[side]) || MeasureMove(ends[side], x[side]) > farthest ||
          system_->EvalTangent(x[side], ways[side]) != VekMathOK)
        return false;
      // The new tangent may come out in either sense. It is turned to agree with the end's own,
      // and must then still cross the crease the same way.
      if (lengths.Dot(ways[side], own) < 0)
        std::transform(ways[side], ways[side] + dimension_, ways[side], std::negate<>());
      return own[crease->k] * ways[side][crease->k] > 0;
    };
    const auto isThere = [&](int side) { return std::fabs(ends[side][crease->k] - crease->value) <= atCrease; };
    const bool areThere[] = {isThere(0), isThere(1)};
    // Both sides are needed, or the step stays as it was. A side that already has a point at the
    // crease is not computed, so its x and ways stay unset and must not be inserted.
    if ((!areThere[0] && !leadsThere(0)) || (!areThere[1] && !leadsThere(1))) continue;
    // k++ puts the second point behind the first. For the step from 3 to 4 the new points become 4
    // and 5 and the old end 6, and the loop goes on with the step from 5 to 6, which may cross
    // another crease.
    if (!areThere[0]) track.InsertPointWithVector(x[0], ways[0], k++);
    if (!areThere[1]) track.InsertPointWithVector(x[1], ways[1], k);
  }
}

// Tracks may overlap: a start beside a crease may seem to lie on no track yet, and where a blend crosses another one,
// or touches a border, one march may end where another continues.
size_t VekConnectComputer::RemoveRepeats(size_t known) {
  using Outline = VekTrackComparison::Outline;
  // Tracks before known are not tested as parts themselves, but may be removed as parts of a later
  // one. The result is how many of them are left. Holding the table here keeps it alive through
  // the whole loop.
  const KeptTable kept(*this);
  VekTrackTable& table = *kept;
  const VekTrackComparison& comparison = table.GetComparison();
  const auto isPart = [&](const VekMathSetOfPointsND& part, const Outline& outline, size_t i, size_t j) {
    return i != j && std::all_of(outline.inner.begin(), outline.inner.end(), [&](int k) {
             return comparison.MayHold(table[j], part[k]) &&
                    system_->IsContaining(domain_, *tracks_[j].points, part[k]);
           });
  };
  // Both lists lose the same index, so that table[i] keeps describing tracks_[i].
  const auto remove = [&](size_t i) {
    tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i));
    table.Remove(i);
  };
  for (size_t i = known; i < tracks_.size();) {
    VekMathSetOfPointsND twin(dimension_);
    const bool hasTwin = FindTwin(*tracks_[i].points, twin);
    size_t whole = tracks_.size();
    const auto findWhole = [&](const VekMathSetOfPointsND& points, const Outline& outline) {
      // A whole must hold all inner points, so the tracks that hold the first one are the
      // candidates. The lowest index wins, also between the track and its twin.
      table.VisitHolding(points[outline.inner[0]], [&](size_t j) {
        if (j < whole && isPart(points, outline, i, j)) whole = j;
      });
    };
    findWhole(*tracks_[i].points, table[i]);
    if (hasTwin) findWhole(twin, comparison.FindOutline(twin));
    if (whole < tracks_.size()) {
      // Here the longer of the two is kept: it takes the place of the whole, and the shorter one,
      // now at i, is removed. The next track then slides to i, so i is not advanced.
      if (hasTwin && MeasureLength(*tracks_[i].points) > MeasureLength(*tracks_[whole].points))
        std::swap(tracks_[i], tracks_[whole]), table.Replace(whole, *tracks_[whole].points);
      remove(i);
      continue;
    }
    const std::vector<size_t> parts = table.FindPossibleParts(i);
    // Backwards, so that a removal does not shift the parts still to be looked at. This relies on
    // the list being in ascending order.
    for (size_t n = parts.size(); n-- > 0;) {
      const size_t j = parts[n];
      // A part along a seam may be on its other side.
      VekMathSetOfPointsND partTwin(dimension_);
      if (!isPart(*tracks_[j].points, table[j], j, i) &&
          !(FindTwin(*tracks_[j].points, partTwin) && isPart(partTwin, comparison.FindOutline(partTwin), j, i)))
        continue;
      remove(j);
      // Both counters follow a removal below them: with known 3, i 5 and j 1 they become 2 and 4.
      known -= j < known, i -= j < i;
    }
    table.VisitHoldingEnds(tracks_[i], [&](size_t j) {
      if (j != i) comparison.CutWhereKnown(domain_, tracks_[i], tracks_[j], !creases_.empty());
    });
    // The cuts may have changed the points, and the search for parts below must see the present
    // ones.
    table.Replace(i, *tracks_[i].points);
    std::vector<size_t> besideSeam = table.FindPossibleParts(i);
    besideSeam.push_back(i);
    for (const size_t j : besideSeam)
      if (CutAlongSeam(j)) table.Replace(j, *tracks_[j].points);
    ++i;
  }
  return known;
}

void VekConnectComputer::RemoveFromOtherSide() {
  // A start that callers give there asks for that blend.
  for (int k = 0; HasInputInit() && k < starts_.GetNumberOfPoints(); ++k)
    if (IsSolution(starts_[k]) && !system_->IsOnWantedSide(starts_[k])) return;
  std::vector<bool> areUnwanted;
  for (const VekBlendTrack& track : tracks_) {
    double middle[kVekUnknowns], tangent[kVekUnknowns];
    const int half = track.points->GetNumberOfPoints() / 2;
    // A track whose middle cannot be evaluated is kept. The verdicts are collected first and
    // carried out together.
    areUnwanted.push_back(EvalBetween((*track.points)[half - 1], (*track.points)[half], 0.5, middle, tangent) &&
                          !system_->IsOnWantedSide(middle));
  }
  RemoveTracks(areUnwanted);
}

void VekConnectComputer::RemoveTracks(const std::vector<bool>& areUnwanted) {
  // The flags belong to the indices before any removal. Going backwards keeps them matched.
  for (size_t i = tracks_.size(); i-- > 0;)
    if (areUnwanted[i]) tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i));
}

void VekConnectComputer::RemoveOutdone(int unknown, const std::function<double(const double*)>& measure,
                                       const std::function<bool(const double*, const double*)>& areRivals) {
  if (tracks_.size() < 2) return;
  VekTrackContest contest(*this, *system_, configuration_, tolerance_, tracks_, unknown, measure, areRivals);
  std::vector<double> lengths;
  for (const VekBlendTrack& track : tracks_) lengths.push_back(MeasureLength(*track.points));
  std::vector<bool> areOutdone(tracks_.size()), areJudged(tracks_.size());
  for (size_t i = 0; i < tracks_.size(); ++i) {
    if (areJudged[i]) continue;
    // Where a support begins makes no difference.
    std::vector<bool> areConnected(tracks_.size());
    // Tracks that meet over a seam are judged once, as one blend: if 0 and 2 are connected, the
    // turn of 0 decides for both and 2 is skipped. Removal waits until the end, because lengths
    // and flags go by index.
    areConnected[i] = true;
    SpreadOverSeams(areConnected, unknown);
    std::vector<size_t> blend;
    for (size_t k = 0; k < tracks_.size(); ++k)
      if (areConnected[k]) blend.push_back(k), areJudged[k] = true;
    if (contest.IsOutdone(blend, lengths))
      for (const size_t k : blend) areOutdone[k] = true;
  }
  RemoveTracks(areOutdone);
}

void VekConnectComputer::OrientTracks() {
  for (size_t i = 0; i < tracks_.size(); ++i) {
    // Compared in the middle, because ends may be singular.
    const VekMathSetOfPointsNDWithVectors& points = *tracks_[i].points;
    const int middle = points.GetNumberOfPoints() / 2;
    double tangent[kVekUnknowns];
    points.GetVector(middle, tangent);
    if (system_->GetTangentOrientation(sign_, points[middle], tangent) < 0) tracks_[i].TurnRound();
  }
}

void VekConnectComputer::RunUpwards(int unknown) {
  for (size_t i = 0; i < tracks_.size(); ++i) {
    const VekMathSetOfPointsND& points = *tracks_[i].points;
    // Compares just the two ends. A track that ends at the value where it began keeps its sense.
    if (points[points.GetNumberOfPoints() - 1][unknown] < points[0][unknown]) tracks_[i].TurnRound();
  }
}

void VekConnectComputer::JoinRings() {
  for (int side = 0; side < sides_.GetNumber(); ++side) {
    if (!sides_[side].GetCurve() || layout_.IsTouched(side) || !sides_[side].GetCurve()->IsClosed()) continue;
    const VekTrackJoint joint(sides_, side, tolerance_.Resolution());
    const size_t count = tracks_.size();
    for (size_t i = 0; i < tracks_.size(); ++i)
      for (size_t next = 0; next < tracks_.size(); ++next) {
        if (next == i || !joint.Join(tracks_[i], tracks_[next])) continue;
        const VekMathSetOfPointsND& moved = *tracks_[next].points;
        // The joined points may lie beyond the old domains, which must grow to hold them.
        for (int k = 0; k < moved.GetNumberOfPoints(); ++k) WidenDomains(moved[k]);
        tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(next));
        // A joined track has a new end that may fit a track passed over before, so the search
        // starts again. The loop then goes on with next at 1, and nothing is missed, as 0 with
        // itself is no pair.
        i = next = 0;
      }
    if (tracks_.size() == count) continue;
    sides_.GoRound(side);
    // The side now goes round its curve, so the equation is made anew and takes its sides from the
    // middle of the first track. There is one, since a join leaves at least the joined track.
    MakeEquation();
    system_->KeepSides((*tracks_[0].points)[tracks_[0].points->GetNumberOfPoints() / 2]);
  }
}

void VekConnectComputer::FindInit(const double* start) {
  if (tracks_.size() > 1 && GetOzmLevel(configuration_, "VekConnectComputer::GetInitIndex") <
                                VekOzmVersionLevel_Connect_InitIndexMultiplePieces)
    return;
  // The first track that holds the start within the tolerance gets it. The others keep the init
  // they had.
  const auto track = std::find_if(tracks_.begin(), tracks_.end(), [&](const VekBlendTrack& some) {
    return some.points->IsContaining(start, tolerance_.Epsg());
  });
  if (track != tracks_.end()) track->points->DistanceMin(start, track->init);
}

int VekConnectComputer::GetInitIndex() const {
  const int init = GetCurrent("GetInitIndex").init;
  const VekMathSetOfPointsND& track = *GetResult().points;
  // Beside a common edge the start may lie outside the wanted part.
  if (init >= 0 &&
      (HasInputInit() || GetNumberOfResults() > 1 ||
       (exactDomain_.ContainsPoint(track[init]) && GetOzmLevel(configuration_, "VekConstantFillet::GetInitIndex") >=
                                                       VekOzmVersionLevel_ConstantFillet_InitIndexH)))
    return init;
  const int count = track.GetNumberOfPoints();
  // With one or two points there is no inside to choose from: it is point 0, or 1 if point 0 is
  // singular.
  if (count <= 2) return system_->IsSingularPoint(track[0]) != 0;
  int first = -1, last = -1;
  for (int k = 0; k < count; ++k)
    if (exactDomain_.ContainsPoint(track[k])) last = k, first = first < 0 ? k : first;
  // Halfway between the first and last point in the exact domain: with 3 to 8 of 12 points inside
  // it is 5. If none is inside, or that point is singular, it is 6, half the count. Testing first
  // >= 0 before the point is read matters, because middle is -1 when none is inside.
  const int middle = (first + last) / 2;
  return first >= 0 && !system_->IsSingularPoint(track[middle]) ? middle : count / 2;
}

/*
 * Turns single marches along the solution curve of an implicit system into whole tracks, for one
 * start or for a set of them. Prepare comes before any march: it resets the shared state and fills
 * the settings that the marches read. CleverSolve and SolveFromStarts then let VekMathTrackBuilder
 * join marches into chains of branches, while Solve hands its single march straight to Run. A
 * march leaves its end code and constraints in the system's state, so they have to be copied out
 * before the next march. SolveFromStarts also keeps the tracks so far in a box tree, to skip
 * starts that already lie on one.
 */
#include <algorithm>
#include <cmath>
#include <deque>
#include <memory>
#include <utility>
#include <vector>

#include "VekBoundTree.h"
#include "VekMathIntervalND.h"
#include "VekMathLengthSystem.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

namespace {

constexpr size_t kManyBranches =
    20;  // in a row that lead no farther than a resolution each: a region of singular points

using Track = VekMathSetOfPointsNDWithVectors;

// Tracks in stretches. Only those near a place are looked at.
class KnownTracks {
 public:
  // Neighbouring stretches share a point, so no chord falls between two of them: 40 points give 0
  // to 16, 16 to 32 and 32 to 39. A track of one point still gives one stretch, because the first
  // pass runs regardless. The track needs at least one point; the caller checks that.
  void Add(const Track& track) {
    constexpr int kChords = 16;
    const int n = track.GetNumberOfPoints();
    for (int first = 0; first == 0 || first + 1 < n; first += kChords) {
      const int last = std::min(first + kChords, n - 1);
      Track& stretch = stretches_.emplace_back(track.GetDimension(), last - first + 1);
      for (int i = first; i <= last; ++i) {
        double x[kVekRoom], along[kVekRoom];
        track.GetPointWithVector(i, x, along);
        stretch.AddPointWithVector(x, along);
      }
      // The box has the same index as its stretch, which is how Contain gets from a box back to
      // the points.
      boxes_.Set(stretches_.size() - 1, VekMathTrackBox(stretch));
    }
  }

  // `holds`: whether a stretch contains x.
  template <class Test>
  bool Contain(const double* x, const double* lengths, double epsg, const Test& holds) const {
    // Once a stretch has matched, the box test refuses all other boxes, which cuts the rest of the
    // visit short.
    bool isFound = false;
    boxes_.VisitWhere([&](const VekMathTrackBox& box) { return !isFound && box.MayContain(x, lengths, epsg); },
                      [&](size_t i) { isFound = holds(stretches_[i]); });
    return isFound;
  }

 private:
  std::deque<Track> stretches_;
  VekBoundTree<VekMathTrackBox> boxes_;
};

}  // namespace

// Joins marches to tracks: both ways from a start, and on behind singular points.
class VekMathTrackBuilder {
 public:
  using Ends = VekMathImplicitSystem::State::Ends;
  // Index 0 of the codes and constraints belongs to the first point and index 1 to the last, so
  // they must be swapped whenever the points are inverted. After a failed march the points are
  // empty but not null, and callers tell by a count below 2.
  struct Branch {
    std::unique_ptr<Track> points;
    Ends ends;
  };

  // Keeps references to the system, the domain and the settings, so all three must outlive the
  // builder, and Prepare must have filled the settings before the first march.
  VekMathTrackBuilder(VekMathImplicitSystem& system, const VekMathIntervalND& domain)
      : s_(system), domain_(domain), settings_(system.state_->settings), n_(system.dimension_) {}

  // The chain of branches through a start, in the order of the march along `direction` (may be null).
  std::vector<Branch> Chain(const double* start, const double* direction);
  // One-way branches from a singular start, along every tangent and its opposite.
  std::vector<Branch> Star(const double* start);

  VekMathDiagnostic failure = VekMathNoConvergence;  // of the last march that gave nothing

 private:
  Branch March(const double* start, const double* direction);
  int StartCode(const double* start, std::vector<int>& constraints);
  // The tangent at a start, along `direction` (may be null); false when there is none.
  bool FindWay(const double* start, const double* direction, double* ahead);
  // One branch from both ways, one of which may be empty; code and constraints are those of the start.
  static Branch Join(Branch forward, Branch backward, int code, const std::vector<int>& constraints);
  void GoOn(std::vector<Branch>& chain);
  void GoOnBackwards(std::vector<Branch>& chain);
  bool IsClosed(const Branch& branch) const;
  static void Reverse(Branch& branch) {
    branch.points->AutoInvert();
    std::swap(branch.ends.code[0], branch.ends.code[1]);
    std::swap(branch.ends.constraints[0], branch.ends.constraints[1]);
  }

  VekMathImplicitSystem& s_;
  const VekMathIntervalND& domain_;
  const VekMathMarchSettings& settings_;
  const int n_;
};

// The march's end code and constraints; its start's are found by the place.
VekMathTrackBuilder::Branch VekMathTrackBuilder::March(const double* start, const double* direction) {
  Branch branch;
  branch.points = std::make_unique<Track>(n_, 64);
  const VekMathDiagnostic diagnostic = s_.Run(domain_, start, direction, *branch.points);
  // Taken at once, since the next march overwrites the state.
  branch.ends.code[1] = s_.state_->diagnostic;
  branch.ends.constraints[1] = s_.state_->stopConstraints;
  if (diagnostic != VekMathOK || branch.points->GetNumberOfPoints() < 2) {
    failure = diagnostic != VekMathOK ? diagnostic : VekMathNoConvergence;
    // A failed march may have left a single point. It is cleared, so that callers find either a
    // usable branch of two or more points or an empty one.
    branch.ends.code[1] = VekMathStopOnFirstPoint;
    branch.points->Reset();
  }
  return branch;
}

// Why nothing lies on the other side of a start.
int VekMathTrackBuilder::StartCode(const double* start, std::vector<int>& constraints) {
  const double epsg = s_.tolerance_->Epsg();
  constraints.clear();
  if (s_.IsSingularPoint(start)) return VekMathStopBySingularPoint;
  for (int k = 0; k < n_; ++k)
    for (int side = 0; side < 2; ++side)
      if (std::fabs(start[k] - settings_.wide[side][k]) <= epsg)
        return settings_.wide[side][k] == (side ? domain_.GetMax(k) : domain_.GetMin(k)) ? VekMathStopByDomain
                                                                                         : VekMathStopByMaxDomain;
  for (int i = 0; i < s_.GetNumberOfWatchedConstraints(); ++i) {
    double g = 0;
    s_.EvalWatchedConstraint(i, start, g);
    if (std::fabs(g) <= epsg) constraints.push_back(i);
  }
  return constraints.empty() ? VekMathNotMarched : VekMathStopByUserConstraint;
}

bool VekMathTrackBuilder::IsClosed(const Branch& branch) const {
  // The comparison is exact, without a tolerance: a track whose ends are merely close counts as
  // open. More than two points are needed, so a single chord is never a loop.
  const int count = branch.points->GetNumberOfPoints();
  return count > 2 && std::equal((*branch.points)[0], (*branch.points)[0] + n_, (*branch.points)[count - 1]);
}

// Behind the singular point at the end of the last branch, as long as there are new ones.
void VekMathTrackBuilder::GoOn(std::vector<Branch>& chain) {
  // The singular points already passed. Meeting one of them again ends the chain, which keeps the
  // loop from circling for ever.
  std::vector<std::vector<double>> visited;
  // Compares the newest point with the one 20 places before it, so it needs at least 21 points. If
  // 20 branches together led no farther than 20 resolutions, the chain is creeping through a
  // singular region and stops.
  const auto isLost = [&] {
    const size_t n = visited.size();
    if (n <= kManyBranches) return false;
    double square = 0;
    for (int k = 0; k < n_; ++k) square += std::pow(visited[n - 1][k] - visited[n - 1 - kManyBranches][k], 2);
    return square <= std::pow(kManyBranches * s_.tolerance_->Resolution(), 2);
  };
  while (chain.back().ends.code[1] == VekMathStopBySingularPoint && !isLost()) {
    const Track& last = *chain.back().points;
    double point[kVekRoom], arrival[kVekRoom];
    last.GetPointWithVector(last.GetNumberOfPoints() - 1, point, arrival);
    // The chain has come back to its own beginning. A lone branch is not tested, as it would be
    // compared with its own first point.
    if (chain.front().points.get() != &last && s_.EqualPoints((*chain.front().points)[0], point)) return;
    for (const std::vector<double>& known : visited)
      if (s_.EqualPoints(known.data(), point)) return;
    visited.emplace_back(point, point + n_);
    // The vector at the last point is the way the march arrived, and the next march sets out from
    // it to pass through the point and not turn back.
    s_.TakeBranchTangent(point, arrival);
    Branch next = March(point, arrival);
    if (next.points->GetNumberOfPoints() < 2) return;
    next.ends.code[0] = VekMathStopBySingularPoint;
    chain.push_back(std::move(next));
  }
}

// Behind the singular point at the start of the first branch, unless the chain already came round.
void VekMathTrackBuilder::GoOnBackwards(std::vector<Branch>& chain) {
  const Branch &first = chain.front(), &last = chain.back();
  // Tested on the finished chain, so GoOn has to run before this method. If the last branch ends
  // where the first begins, going on backwards would trace the same branches again.
  const bool round = chain.size() > 1 && last.ends.code[1] == VekMathStopBySingularPoint &&
                     s_.EqualPoints((*last.points)[last.points->GetNumberOfPoints() - 1], (*first.points)[0]);
  if (round || first.ends.code[0] != VekMathStopBySingularPoint) return;
  std::vector<Branch> other;
  // The first branch is turned round so that its start becomes an end that GoOn can continue from.
  // Turning the result back restores the sense: for a chain A, B with C found behind A, GoOn gives
  // A, C, the reversal C, A, and appending B gives C, A, B.
  other.push_back(std::move(chain.front()));
  Reverse(other.front());
  GoOn(other);
  std::reverse(other.begin(), other.end());
  for (Branch& branch : other) Reverse(branch);
  for (size_t i = 1; i < chain.size(); ++i) other.push_back(std::move(chain[i]));
  chain = std::move(other);
}

// At a regular point the tangent counts and the given direction only picks its sense: with
// direction (-1, 0) a tangent (1, 0) is flipped. At a singular point a nonzero direction is taken
// as it is, and without one the first singular tangent is used.
bool VekMathTrackBuilder::FindWay(const double* start, const double* direction, double* ahead) {
  if (s_.HasTangent(start, ahead)) {
    if (direction && VekMathDot(n_, direction, ahead) < 0)
      for (int k = 0; k < n_; ++k) ahead[k] = -ahead[k];
    return true;
  }
  if (direction && VekMathDot(n_, direction, direction) > 0) {
    std::copy_n(direction, n_, ahead);
    return true;
  }
  std::vector<double> tangents(static_cast<size_t>((std::max(s_.MaxNumTangents(), 1) + 1) * n_));
  int count = 0;
  // Stays in place as the reason if no tangent is found, because no march follows that could
  // replace it.
  if (s_.EvalSingularTangents(start, tangents.data(), count) == VekMathNullVector)
    failure = VekMathIllConditionnedSystem;
  if (count == 0) return false;
  std::copy_n(tangents.data(), n_, ahead);
  return true;
}

// Both branches lead away from the start. The backward one is reversed to lead up to it, and the
// forward one is appended there, so the result runs along the forward direction throughout.
VekMathTrackBuilder::Branch VekMathTrackBuilder::Join(Branch forward, Branch backward, int code,
                                                      const std::vector<int>& constraints) {
  const bool hasForward = forward.points->GetNumberOfPoints() >= 2;
  const bool hasBackward = backward.points->GetNumberOfPoints() >= 2;
  Branch joined;
  if (hasBackward) {
    joined = std::move(backward);
    Reverse(joined);
    if (hasForward) {
      // The joined end is now the forward march's end, so its code and constraints replace those
      // that belonged to the start.
      joined.points->AddSet(*forward.points, 1);
      joined.ends.code[1] = forward.ends.code[1];
      joined.ends.constraints[1] = forward.ends.constraints[1];
    }
  } else {
    joined = std::move(forward);
  }
  if (!hasForward || !hasBackward) {
    // The end without a march is the start itself: the last point when only the reversed backward
    // branch exists, otherwise the first. An ordinary start is then reported as
    // VekMathStopInsideDomain.
    const int open = hasBackward ? 1 : 0;
    joined.ends.code[open] = code != VekMathNotMarched ? code : VekMathStopInsideDomain;
    joined.ends.constraints[open] = constraints;
  }
  return joined;
}

std::vector<VekMathTrackBuilder::Branch> VekMathTrackBuilder::Chain(const double* start, const double* direction) {
  std::vector<Branch> chain;
  double ahead[kVekRoom], back[kVekRoom], x[kVekRoom];
  // The corrected copy serves for the tangent and the start code, while the marches still receive
  // the start as given.
  std::copy_n(start, n_, x);
  double norm = 0;
  if (!s_.IsNull(x, norm)) {
    VekMathCorrector corrector(s_);
    if (!corrector.RunLeastNorm(x)) return chain;
    double moved[kVekRoom];
    for (int k = 0; k < n_; ++k) moved[k] = x[k] - start[k];
    // A start too far from the curve is refused, lest it be pulled onto some distant part: with a
    // maxStep of 0.5, a correction of length 1.2 exceeds 1 and gives an empty chain.
    if (settings_.Length(moved) > 2 * settings_.maxStep) return chain;
  }
  if (!FindWay(x, direction, ahead)) return chain;
  for (int k = 0; k < n_; ++k) back[k] = -ahead[k];

  Branch forward = March(start, ahead);
  std::vector<int> constraints;
  const int code = StartCode(x, constraints);
  // A loop already covers both ways, so no backward march is made, and both ends get the same
  // code.
  if (IsClosed(forward)) {
    forward.ends.code[0] = forward.ends.code[1];
    chain.push_back(std::move(forward));
    return chain;
  }
  const bool hasForward = forward.points->GetNumberOfPoints() >= 2;
  if (settings_.oneWay) {
    if (!hasForward) return chain;
    // Unlike in Join, the code is kept as found, so an ordinary start stays VekMathNotMarched and
    // does not count as an end inside the domain.
    forward.ends.code[0] = code;
    forward.ends.constraints[0] = constraints;
    chain.push_back(std::move(forward));
    GoOn(chain);
    return chain;
  }
  Branch backward = March(start, back);
  if (IsClosed(backward)) {  // it passed the place at which the other march stopped: the loop touches the domain there
    backward.ends.code[0] = backward.ends.code[1];
    // The loop was traced the other way, so it is turned to follow the requested direction.
    Reverse(backward);
    chain.push_back(std::move(backward));
    return chain;
  }
  const bool hasBackward = backward.points->GetNumberOfPoints() >= 2;
  // An empty chain makes CleverSolve return the failure that March has stored.
  if (!hasForward && !hasBackward) return chain;
  // One side alone is whole when the start itself lies where a march ends.
  if ((!hasForward || !hasBackward) && code == VekMathNotMarched && !settings_.keepGoodHalf) return chain;
  chain.push_back(Join(std::move(forward), std::move(backward), code, constraints));
  // A side whose march gave nothing ends at the start itself. Going on from there would only
  // repeat the attempt that has just failed, so each side is continued only if it has a branch.
  if (hasForward) GoOn(chain);
  if (hasBackward) GoOnBackwards(chain);
  return chain;
}

std::vector<VekMathTrackBuilder::Branch> VekMathTrackBuilder::Star(const double* start) {
  std::vector<Branch> branches;
  std::vector<double> tangents(static_cast<size_t>((std::max(s_.MaxNumTangents(), 1) + 1) * n_));
  int count = 0;
  s_.EvalSingularTangents(start, tangents.data(), count);
  for (int i = 0; i < count; ++i)
    for (const int sense : {1, -1}) {
      double direction[kVekRoom];
      for (int k = 0; k < n_; ++k) direction[k] = sense * tangents[static_cast<size_t>(i * n_ + k)];
      // A loop through the start is met from both of its ends.
      bool known = false;
      // A loop that arrives along (0, 1) would be traced again by leaving along (0, -1): the
      // product is -1, below -0.9, so that direction is skipped. For unit vectors the limit allows
      // about 26 degrees between the two.
      for (const Branch& branch : branches) {
        double arrival[kVekRoom];
        const int last = branch.points->GetNumberOfPoints() - 1;
        branch.points->GetVector(last, arrival);
        known = known || (s_.EqualPoints((*branch.points)[last], start) && VekMathDot(n_, arrival, direction) < -0.9);
      }
      if (known) continue;
      Branch branch = March(start, direction);
      if (branch.points->GetNumberOfPoints() < 2) continue;
      branch.ends.code[0] = IsClosed(branch) ? branch.ends.code[1] : VekMathStopBySingularPoint;
      branches.push_back(std::move(branch));
    }
  return branches;
}

// --- Entries

namespace {

bool IsUsable(const VekMathIntervalND& domain, int n) {
  if (domain.GetDimension() != n) return false;
  // The negated comparison also rejects NaN bounds. Equal bounds are accepted, so a side may have
  // zero width.
  for (int k = 0; k < n; ++k)
    if (!(domain.GetMin(k) <= domain.GetMax(k)) || !std::isfinite(domain.GetMin(k)) || !std::isfinite(domain.GetMax(k)))
      return false;
  return true;
}

}  // namespace

// Leaves the list of track ends alone, because SolveMoreSolutions keeps the entries of earlier
// tracks there. On an unusable domain it returns false before the settings are read.
bool VekMathImplicitSystem::Prepare(const VekMathIntervalND& domain, const VekMathAttrList* attributes) {
  state_->diagnostic = VekMathStopOnFirstPoint;
  state_->hasReachedMostPoints = false;
  state_->indexEndPoint = -1;
  state_->stopConstraints.clear();
  if (!IsUsable(domain, dimension_)) return false;
  const VekMathAttrList* const lists[2] = {state_->attributes, attributes};
  state_->settings.Read(dimension_, domain, *tolerance_, lists, 2);
  // A small domain holds small curves.
  const double mean = domain.Width() / dimension_;
  // Capped at a tenth of the mean width: a Width of 0.04 in two dimensions gives a mean of 0.02
  // and a cap of 0.002. A domain without width falls back to the tolerance's scale, since a cap of
  // zero would leave no step for differences.
  differenceScale_ = mean > 0 ? std::min(tolerance_->Scale(), 0.1 * mean) : tolerance_->Scale();
  return true;
}

VekMathDiagnostic VekMathImplicitSystem::Run(const VekMathIntervalND& domain, const double* start,
                                             const double* direction, VekMathSetOfPointsND& track) {
  if (VekMathMarcher::LengthSystem::IsNeeded(state_->settings, dimension_))
    return VekMathMarcher::LengthSystem(*this, domain).March(start, direction, track);
  VekMathMarcher marcher(*this, domain, track);
  return marcher.Run(start, direction);
}

VekMathDiagnostic VekMathImplicitSystem::Solve(const VekMathIntervalND& domain, const double* start,
                                               const double* tangent, VekMathSetOfPointsND& track,
                                               const VekMathAttrList* attributes) {
  track.Reset();
  state_->tracks.clear();
  if (!Prepare(domain, attributes) || track.GetDimension() != dimension_) return VekMathInvalidDomain;
  if (VekReportIf(!start)) return VekMathNoConvergence;
  const VekMathDiagnostic diagnostic = Run(domain, start, tangent, track);
  // An entry is recorded even when the march failed, and only its end, index 1, is filled in.
  state_->tracks.resize(1);
  state_->tracks[0].code[1] = state_->diagnostic;
  state_->tracks[0].constraints[1] = state_->stopConstraints;
  return diagnostic;
}

VekMathDiagnostic VekMathImplicitSystem::CleverSolve(const VekMathIntervalND& domain, int& nbBranches, int& capacity,
                                                     const double* start, const double* tangent,
                                                     VekMathSetOfPointsND**& branches,
                                                     const VekMathAttrList* attributes) {
  nbBranches = 0;
  state_->tracks.clear();
  if (!Prepare(domain, attributes)) return VekMathInvalidDomain;
  if (VekReportIf(!start)) return VekMathNoConvergence;
  VekMathTrackBuilder builder(*this, domain);
  auto chain = builder.Chain(start, tangent);
  // The marches have left their own codes here; this one stands if the chain is empty.
  state_->diagnostic = VekMathStopOnFirstPoint;
  if (chain.empty()) return builder.failure;
  const int count = static_cast<int>(chain.size());
  // nbBranches is output only, so nothing is copied from the old array. It is freed with delete[],
  // so an array passed in must come from new[].
  if (!branches || capacity < count) {
    auto* larger = new VekMathSetOfPointsND* [static_cast<size_t>(count)] {};
    delete[] branches;
    branches = larger;
    capacity = count;
  }
  const bool withVectors = state_->settings.withVectors;
  bool inside = false;
  for (auto& branch : chain) {
    // With vectors the caller takes over the track itself; otherwise it gets a new object built
    // from it, and the original goes with the chain.
    if (withVectors)
      branches[nbBranches++] = branch.points.release();
    else
      branches[nbBranches++] = new VekMathSetOfPointsNDTwoTangents(*branch.points);
    state_->tracks.push_back(branch.ends);
    inside = inside || branch.ends.code[0] == VekMathStopInsideDomain || branch.ends.code[1] == VekMathStopInsideDomain;
  }
  // An end inside the domain on any branch outweighs the code at the end of the chain.
  state_->diagnostic = inside ? VekMathStopInsideDomain : state_->tracks.back().code[1];
  return VekMathOK;
}

VekMathDiagnostic VekMathImplicitSystem::SolveMultipleSolutions(const VekMathIntervalND& domain, int& nbTracks,
                                                                int nbStarts, const VekMathSetOfPointsND& starts,
                                                                VekMathSetOfPointsNDWithVectors**& tracks,
                                                                const VekMathAttrList* attributes) {
  state_->tracks.clear();
  // On entry nbTracks is the size of the given array, not a number of tracks in it; from here on
  // it counts results.
  const int room = tracks ? std::max(nbTracks, 0) : 0;
  nbTracks = 0;
  return SolveFromStarts(domain, nbTracks, room, nbStarts, starts, tracks, attributes);
}

VekMathDiagnostic VekMathImplicitSystem::SolveMoreSolutions(const VekMathIntervalND& domain, int& nbTracks,
                                                            int nbStarts, const VekMathSetOfPointsND& starts,
                                                            VekMathSetOfPointsNDWithVectors**& tracks,
                                                            const VekMathAttrList* attributes) {
  // Here nbTracks counts tracks that are already in the array and are kept. The list of ends is
  // fitted to that number, so that each new entry gets the same index as its track.
  nbTracks = tracks ? std::max(nbTracks, 0) : 0;
  state_->tracks.resize(static_cast<size_t>(nbTracks));
  return SolveFromStarts(domain, nbTracks, nbTracks, nbStarts, starts, tracks, attributes);
}

VekMathDiagnostic VekMathImplicitSystem::SolveFromStarts(const VekMathIntervalND& domain, int& nbTracks, int room,
                                                         int nbStarts, const VekMathSetOfPointsND& starts,
                                                         VekMathSetOfPointsNDWithVectors**& tracks,
                                                         const VekMathAttrList* attributes) {
  if (!Prepare(domain, attributes) || starts.GetDimension() != dimension_) return VekMathInvalidDomain;
  // Starts may carry directions. One of zero length is treated as not given.
  const auto* directions = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(&starts);
  VekMathTrackBuilder builder(*this, domain);
  std::vector<VekMathTrackBuilder::Branch> found;
  KnownTracks all;  // the given ones, too
  for (int k = 0; k < nbTracks; ++k)
    if (tracks[k] && tracks[k]->GetNumberOfPoints() > 0) all.Add(*tracks[k]);
  const int count = std::min(nbStarts, starts.GetNumberOfPoints());
  for (int i = 0; i < count; ++i) {
    double start[kVekRoom], direction[kVekRoom], t[kVekRoom], norm = 0;
    starts.GetPoint(i, start);
    bool finite = true;
    for (int k = 0; k < dimension_; ++k) finite = finite && std::isfinite(start[k]);
    if (!finite) continue;
    const double* given = nullptr;
    if (directions) {
      directions->GetVector(i, direction);
      if (VekMathDot(dimension_, direction, direction) > 0) given = direction;
    }
    double x[kVekRoom];
    std::copy_n(start, dimension_, x);
    VekMathCorrector corrector(*this);
    // A start that cannot be brought onto the curve is skipped without failing the whole call.
    if (!IsNull(x, norm) && !corrector.RunLeastNorm(x)) continue;
    const bool singular = !HasTangent(x, t);
    const double* along = singular ? given : t;
    const bool known = all.Contain(x, state_->settings.distortion, tolerance_->Epsg(),
                                   [&](const Track& stretch) { return IsContaining(domain, stretch, x, along) != 0; });
    // A known singular start is still taken when all directions are wanted, since a track through
    // it need not cover every branch that leaves it.
    if (known && !(singular && state_->settings.allDirections)) continue;

    auto chain = singular && state_->settings.allDirections ? builder.Star(x) : builder.Chain(start, given);
    if (chain.size() > 1 && !singular) {
      // Callers may drop the first track when it holds the start inside: it must not be that one.
      const VekMathSetOfPointsND& first = *chain.front().points;
      const int last = first.GetNumberOfPoints() - 1;
      if (!EqualPoints(first[0], x) && !EqualPoints(first[last], x) && IsContaining(domain, first, x, t)) {
        // Reversing both the order and each branch keeps neighbours joined: A, B, C with the start
        // inside A becomes C, B, A, each turned round.
        std::reverse(chain.begin(), chain.end());
        for (auto& branch : chain) {
          branch.points->AutoInvert();
          std::swap(branch.ends.code[0], branch.ends.code[1]);
          std::swap(branch.ends.constraints[0], branch.ends.constraints[1]);
        }
      }
    }
    for (auto& branch : chain) {
      // Entered before the next start is looked at, so that further starts on the same curve are
      // skipped. Add copies the points, so the branch can be moved away afterwards.
      all.Add(*branch.points);
      found.push_back(std::move(branch));
    }
  }
  const int total = nbTracks + static_cast<int>(found.size());
  // Only the pointers move to the larger array, and the tracks behind them stay as they are. If
  // the room suffices, unused slots become null: with room for 5 and 3 tracks found, the last 2.
  if (total > room) {
    auto* larger = new VekMathSetOfPointsNDWithVectors* [static_cast<size_t>(total)] {};
    std::copy_n(tracks, nbTracks, larger);
    delete[] tracks;
    tracks = larger;
  } else {
    std::fill(tracks + nbTracks, tracks + room, nullptr);
  }
  bool inside = false;
  for (auto& branch : found) {
    tracks[nbTracks++] = branch.points.release();
    state_->tracks.push_back(branch.ends);
    inside = inside || branch.ends.code[0] == VekMathStopInsideDomain || branch.ends.code[1] == VekMathStopInsideDomain;
  }
  // The call succeeds even if no start gave a track; the diagnostic is then
  // VekMathStopOnFirstPoint.
  state_->diagnostic = found.empty() ? static_cast<int>(VekMathStopOnFirstPoint)
                       : inside      ? static_cast<int>(VekMathStopInsideDomain)
                                     : state_->tracks.back().code[1];
  return VekMathOK;
}

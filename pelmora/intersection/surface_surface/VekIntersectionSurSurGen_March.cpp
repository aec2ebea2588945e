// From starts to curves.

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <ranges>
#include <set>
#include <utility>

#include "VekCommonNormal.h"
#include "VekCurvesByPlace.h"
#include "VekIsBesideContact.h"
#include "VekMarchToPoles.h"
#include "VekPlacesInSpace.h"
#include "VekSurSurState.h"
#include "VekTrackTrimmer.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// Starts are exact enough for a direction down to this sine between the normals.
constexpr double kLeastSine = 1e-6;
// Up to this sine of its angle with a border or crease, a curve runs along that.
constexpr double kLeastSlope = 0.05;

// Whether a march has been lost in its start, as rounding may do where branches cross.
bool StaysInPlace(const VekSurSurPair& pair, const VekMathSetOfPointsND& track) {
  for (int i = 1; i < track.GetNumberOfPoints(); ++i)
    if (pair.EvalPoint(track[i]).DistanceTo(pair.EvalPoint(track[0])) > pair.resolution) return false;
  return true;
}

// Whether the intersection leaves a border there that keeps within the resolution of the other surface around it.
bool LeavesBorder(VekSurSurResultCurve& border, const VekSurSurResultPoint& start) {
  if (border.GetCreatorFlag() != VekIntersectionSurSurGen::CurveOnBorder || !start.HasTangent() ||
      start.IsSingular() != 0)
    return false;
  const VekSurSurPair& pair = border.GetPair();
  double ends[2][4], tangent[4];
  border.GetExtremities(ends[0], ends[1]), start.GetTangent(tangent);
  for (int k = 0; k < 4; ++k) {
    const bool isLow = ends[0][k] == pair.domain.GetMin(k);
    if (ends[0][k] != ends[1][k] || (!isLow && ends[0][k] != pair.domain.GetMax(k))) continue;
    if (!pair.RunsAlong(k, tangent, kLeastSlope)) return true;
    // Where the stretch ends, the intersection may go on inside, farther and farther from the border.
    const double* const x = start.GetUVRSPtr();
    const double inwards = isLow ? tangent[k] : -tangent[k], way = ends[1][k ^ 1] - ends[0][k ^ 1];
    return x[k] == ends[0][k] && ((pair.IsSamePlace(x, ends[1]) && inwards * tangent[k ^ 1] * way > 0) ||
                                  (pair.IsSamePlace(x, ends[0]) && inwards * tangent[k ^ 1] * way < 0));
  }
  return false;
}

// Whether a crossing is so thin that a known contact stands for both of its sides, which run along it, or a border.
bool IsOfThinCrossing(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves,
                      const VekSurSurResultPoint& start) {
  const double most = kBesideContact * pair.resolution;
  double tangent[4], foot[4];
  if (start.IsSingular() == 1) return false;
  const double* const x = start.GetUVRSPtr();
  if (start.HasTangent()) {
    start.GetTangent(tangent);
    if (VekIsBesideContact(pair, curves, x, tangent, most)) return true;
  }
  return std::ranges::any_of(curves, [&](const VekSurSurCurveRef& curve) {
    return curve->GetCreatorFlag() == VekIntersectionSurSurGen::CurveOnBorder && !LeavesBorder(*curve.Get(), start) &&
           pair.FindFoot(*curve->GetDefinitionPoints(), x, foot) <= most && pair.KeepsTouching(x, foot) &&
           VekIsThinCrossing(pair, x);
  });
}

// Whether the curves from a rank on end on borders, or are closed. What runs along a seam has that on a border all the
// way, and may end anywhere.
bool EndOnBorders(const std::vector<VekSurSurCurveRef>& curves, size_t from) {
  return std::all_of(curves.begin() + static_cast<std::ptrdiff_t>(from), curves.end(), [](const auto& curve) {
    const VekSurSurPair& pair = curve->GetPair();
    double ends[2][4], middle[4];
    curve->GetExtremities(ends[0], ends[1]), curve->GetMiddlePoint(middle);
    const auto isOnBorder = [&](const double* end) {
      bool isOn = false;
      for (int k = 0; k < 4; ++k) isOn |= pair.IsOnBorder(k, end[k]) && !pair.IsOnBorder(k, middle[k]);
      return isOn;
    };
    return pair.IsSamePlace(ends[0], ends[1]) || (isOnBorder(ends[0]) && isOnBorder(ends[1]));
  });
}

// The lines at which surfaces take another formula. Where their curvature leaps, branches leave a contact on each side
// as the surface bends there.
class FormulaSides {
 public:
  explicit FormulaSides(const VekSurSurPair& pair) : pair_(pair) {}

  struct Side {
    double x[4];
    int senses[4] = {};  // of the unknowns on the way into the side, 0 where it has no line
    bool Holds(const double* tangent, bool isReversed) const {
      for (int k = 0; k < 4; ++k)
        if (senses[k] * (isReversed ? -tangent[k] : tangent[k]) < 0) return false;
      return true;
    }
  };
  // The place as it is seen from each side.
  std::vector<Side> Find(const double* x) {
    std::vector<Side> sides(1);
    std::copy_n(x, 4, sides[0].x);
    for (int k = 0; k < 4; ++k) {
      const double* const line = FindLine(k, x[k]);
      if (!line) continue;
      for (size_t i = 0, n = sides.size(); i < n; ++i) {
        Side below = sides[i];
        sides[i].x[k] = *line, sides[i].senses[k] = 1;
        below.x[k] = std::nextafter(*line, -HUGE_VAL), below.senses[k] = -1;
        sides.push_back(below);
      }
    }
    return sides;
  }

 private:
  const double* FindLine(int k, double value) {
    if (lines_[k].empty()) lines_[k] = pair_.FindBreaks(k);
    const double near = pair_.exact / pair_.speed[k];
    const auto line = std::ranges::lower_bound(lines_[k], value - near);
    const bool isInside = line != lines_[k].begin() && line < lines_[k].end() - 1;
    return isInside && *line <= value + near ? &*line : nullptr;
  }
  const VekSurSurPair& pair_;
  std::vector<double> lines_[4];
};

}  // namespace

int VekIntersectionSurSurGen::MaxNumTangents() const { return RequirePair().system->MaxNumTangents(); }

uchar VekIntersectionSurSurGen::IsSingularPoint(const double* uvrs) {
  return RequirePair().system->IsSingularPoint(uvrs) != 0;
}

void VekIntersectionSurSurGen::ComputeMarchingTangent(const double* uvrs, int& n, double* tangents) {
  ComputeMarchingTangent(uvrs, n, tangents, nullptr);
}

void VekIntersectionSurSurGen::ComputeMarchingTangent(const double* uvrs, int& n, double* tangents,
                                                      VekSurSurResultPointPoleTgtStatus* status) {
  if (status) *status = PoleNone;
  RequirePair().system->EvalTangents(uvrs, n, tangents);
}

uchar VekIntersectionSurSurGen::IsAPole(const double* uvrs, int flags[2]) const {
  const VekSurSurPair& pair = RequirePair();
  bool isPole = false;
  for (int k = 0; k < 4; ++k) {
    if (!pair.IsPole(k ^ 1, uvrs[k ^ 1])) continue;
    flags[k / 2] += k % 2 ? 2 : 1;
    isPole = true;
  }
  return isPole;
}

void VekIntersectionSurSurGen::ReverseTangent(VekSurSurResultPoint* start, const double*, double* tangent) {
  start->SetTangent(tangent);
}

// What is known while all starts are followed.
struct VekIntersectionSurSurGen::Marches {
  explicit Marches(VekIntersectionSurSurGen& own)
      : op(own), byPlace(own.state_->curves), formulaSides(own.RequirePair()) {}

  // Each branch through a contact starts there by itself, in both senses. False when none leads into the side.
  bool AddBranches(const VekSurSurResultPoint& contact, const FormulaSides::Side& side) {
    bool isFound = false;
    double tangents[4 * 3];
    int n = 0;
    op.ComputeMarchingTangent(side.x, n, tangents);
    for (int k = 0; k < 2 * n; ++k) {
      if (!side.Holds(tangents + 4 * (k / 2), k % 2)) continue;
      VekSurSurResultPoint* const copy = op.DuplicatePointSolution(&contact);
      copy->_Type = PtBranchCopy;
      copy->SetSingularPointType(op.RequirePair().system->GetLastSingularPointClassification());
      copy->SetTangent(tangents + 4 * (k / 2));
      if (k % 2) copy->SetReverseFlag();
      isFound = true;
    }
    return isFound;
  }

  // Where surfaces part so slowly from a line between patches that a march finds no floor to follow, the line itself is
  // the contact.
  bool FollowPatchLine(const double* x) {
    const VekSurSurPair& pair = op.RequirePair();
    const size_t known = op.state_->curves.size();
    for (int k = 0; k < 4; ++k)
      for (const double line : pair.FindBreaks(k)) {
        double foot[4];
        std::copy_n(x, 4, foot), foot[k] = line;
        if (pair.IsOnBorder(k, line) || !pair.Project(k / 2, foot) || !pair.KeepsTouching(x, foot) ||
            !patchLines.insert({k, line}).second)
          continue;
        op.IntersectCrease({k, line}, pair.domain.GetInterval(k ^ 1));
        if (op.state_->curves.size() > known) return true;
      }
    return false;
  }

  VekIntersectionSurSurGen& op;
  std::set<std::pair<int, double>> patchLines;  // that were tried
  VekCurvesByPlace byPlace;
  FormulaSides formulaSides;
  std::vector<VekSurSurResultPoint*> beside;  // starts where the surfaces cross to both sides
};

// Every start that lies on no curve yet gives one. Borders come first: their curves are found whole, and most turns lie
// on them.
void VekIntersectionSurSurGen::MultiMarching() {
  const struct Regions {
    VekSurSurState& state;
    explicit Regions(VekSurSurState& known) : state(known) {
      using Polygons = std::vector<std::array<VekRegionPolygon, 2>>;
      state.regionsOfMarches = std::make_shared<const Polygons>(VekMakePolygons(state));
    }
    ~Regions() { state.regionsOfMarches = nullptr; }
  } regions(*state_);
  const size_t given = state_->points.size();
  Marches marches(*this);
  const auto isTouch = [](const VekSurSurResultPoint& start) {
    return start._Type == PtPlain && start._InitType == InitBorderSurface;
  };
  for (size_t i = 0; i < given; ++i)
    if (const VekSurSurResultPoint& start = *state_->points[i]; !isTouch(start) && !start.HasAnyStatus())
      PrepareStart(i, marches);
  std::vector<size_t> order(state_->points.size());
  for (size_t i = 0; i < order.size(); ++i) order[i] = i;
  const auto rank = [&](size_t i) {
    const VekSurSurResultPoint& start = *state_->points[i];
    return start._InitType == InitLoop ? 2 : start._Type == PtBranchCopy ? 1 : 0;
  };
  std::stable_sort(order.begin(), order.end(), [&](size_t a, size_t b) { return rank(a) < rank(b); });
  const auto marchBeside = [&](VekSurSurResultPoint* start) {
    if (!MarchCrossingBeside(start, marches.byPlace)) marches.FollowPatchLine(start->GetUVRSPtr());
  };
  // A contact stands for both sides of a thin crossing. It is known best from the last starts, which lie inside.
  for (VekSurSurResultPoint* const start : marches.beside | std::views::reverse)
    if (VekIsThinCrossing(RequirePair(), start->GetUVRSPtr())) marchBeside(start);
  for (const size_t i : order) {
    VekSurSurResultPoint* const start = state_->points[i].get();
    if (start->HasAnyStatus()) continue;
    if (IsOfThinCrossing(RequirePair(), state_->curves, *start)) {
      start->SetStatus(VekSurSurResultPoint::Rejected);
      continue;
    }
    const bool isCopy = start->_Type == PtBranchCopy;
    if (!IsCovered(start, isCopy, &marches.byPlace)) SingleComponentMarching(start, isCopy, start->IsSingular() == 1);
  }
  std::ranges::for_each(marches.beside, marchBeside);
  for (const VekSurSurResultPoint* const start : marches.beside)
    MarchBranchesBeside(start->GetUVRSPtr(), marches.byPlace);
  // Rounding may tear a crossing by more than the first step of a march, which is lost then.
  for (size_t i = 0, n = state_->points.size(); i < n; ++i) {
    const VekSurSurResultPoint& start = *state_->points[i];
    if (start._Type == PtBranchCopy && !start.HasAnyStatus() &&
        start.GetSingularPointType() == VekFunctionIntersectionSurSur::TwoTangents)
      MarchBranchesBeside(start.GetUVRSPtr(), marches.byPlace);
  }
  // New curves may go on, too.
  VekPlacesInSpace passed;
  for (size_t i = 0; i < state_->curves.size(); ++i)
    for (const bool isStart : {true, false}) GoOnBeyondSeam(*state_->curves[i].Get(), isStart, passed);
  VekPlacesInSpace ends;
  for (size_t i = 0; i < state_->curves.size() && !RequireWidePair()->creases.empty(); ++i)
    for (const bool isStart : {true, false}) {
      if (state_->curves[i]->IsCrease()) continue;
      double end[4];
      state_->curves[i]->GetExtremity(isStart, end);
      GoOnBeyondCrease(end, ends);
    }
}

// A start at which the surfaces cross gets its tangent, and one at which they touch is followed here, or replaced by
// the branches that begin there.
void VekIntersectionSurSurGen::PrepareStart(size_t i, Marches& marches) {
  VekSurSurResultPoint* const start = state_->points[i].get();
  double x[4], tangents[4 * 3];
  int n = 0;
  start->GetUVRS(x);
  ComputeMarchingTangent(x, n, tangents);
  start->SetSingularPointType(RequirePair().system->GetLastSingularPointClassification());
  if (start->IsSingular() != 1) {
    if (n > 0) ReverseTangent(start, x, tangents);
    return;
  }
  if (start->GetSingularPointType() != VekFunctionIntersectionSurSur::OneTangent && FollowRidge(start, marches.byPlace))
    return;
  // Curves that pass beside the place mostly have starts of their own. But they are no curves where rounded poles let
  // a line between patches dip in by a hair.
  if (VekJudgeMeeting(RequirePair(), x) == VekFunctionIntersectionSurSur::CrossingBeside) {
    if (start->GetSingularPointType() == VekFunctionIntersectionSurSur::OneTangent &&
        VekIsThinCrossing(RequirePair(), x)) {
      start->SetTangent(tangents);
      if (IsCovered(start, false, &marches.byPlace)) return;
    }
    start->SetStatus(VekSurSurResultPoint::Rejected), marches.beside.push_back(start);
    return;
  }
  bool hasBranches = false;
  for (const FormulaSides::Side& side : marches.formulaSides.Find(x)) {
    ComputeMarchingTangent(side.x, n, tangents);
    start->SetSingularPointType(RequirePair().system->GetLastSingularPointClassification());
    if (start->GetSingularPointType() == VekFunctionIntersectionSurSur::OneTangent) {
      start->SetTangent(tangents);
      if (IsCovered(start, false, &marches.byPlace)) continue;
      if (VekIsBesideContact(RequirePair(), state_->curves, x, tangents)) {
        start->SetStatus(VekSurSurResultPoint::Rejected);
        continue;
      }
      const size_t known = state_->curves.size();
      const bool isFollowed = MarchContact(start);
      if (isFollowed && EndOnBorders(state_->curves, known)) continue;
      if (isFollowed || marches.FollowPatchLine(x)) continue;
    }
    hasBranches |= marches.AddBranches(*start, side);
  }
  if (hasBranches) start->SetStatus(VekSurSurResultPoint::Done);
}

// Where two branches pass each other closely, four arcs lead away. On a border that place may be the only start of one.
void VekIntersectionSurSurGen::MarchBranchesBeside(const double* x, VekCurvesByPlace& byPlace) {
  const VekSurSurPair& pair = RequirePair();
  double tangents[4 * 3];
  int n = 0;
  ComputeMarchingTangent(x, n, tangents);
  if (pair.system->GetLastSingularPointClassification() != VekFunctionIntersectionSurSur::TwoTangents) return;
  constexpr double kAway = 10;   // times as far as the branches are from the place: there they have parted
  constexpr int kDoublings = 5;  // of that: large surfaces still run side by side there
  const double away = kAway * std::max(kBesideContact * pair.resolution, pair.system->MeasureToCrossing(x));
  for (int i = 0; i < 2 * n; ++i) {
    const double* const tangent = tangents + 4 * (i / 2);
    double y[4];
    const auto isCrossing = [&](double way) {
      const double step = (i % 2 ? -way : way) / pair.ComputeLength(tangent);
      double offset = 0;
      for (int k = 0; k < 4; ++k) {
        y[k] = x[k] + step * tangent[k], offset -= tangent[k] * y[k];
        if (y[k] < pair.domain.GetMin(k) || y[k] > pair.domain.GetMax(k)) return false;
      }
      return pair.system->SolveOnHyperPlane(pair.domain, tangent, offset, y) == VekMathOK &&
             !pair.system->IsSingularPoint(y);
    };
    int doublings = 0;
    while (doublings <= kDoublings && !isCrossing(std::ldexp(away, doublings))) ++doublings;
    if (doublings > kDoublings) continue;
    if (VekSurSurResultPoint* const start = StorePointSolution(y, PtBothWays, InitLoop))
      MarchFlatCrossing(start, byPlace);
  }
}

// Takes smaller angles than before for crossings, when that makes the place one.
bool VekIntersectionSurSurGen::SeeFlatCrossing(const double* x) {
  VekFunctionIntersectionSurSur& system = *RequirePair().system;
  const double usual = system.GetAngularTolForIsSingular();
  system.SetAngularTolForIsSingular(kLeastSine);
  if (system.IsSingularPoint(x)) {
    system.SetAngularTolForIsSingular(usual);
    return false;
  }
  RequireWidePair()->system->SetAngularTolForIsSingular(kLeastSine);
  return true;
}

void VekIntersectionSurSurGen::MarchFlatCrossing(VekSurSurResultPoint* start, VekCurvesByPlace& byPlace) {
  double x[4], tangents[4 * 3];
  int n = 0;
  start->GetUVRS(x);
  ComputeMarchingTangent(x, n, tangents);
  start->SetSingularPointType(VekFunctionIntersectionSurSur::Regular);
  if (n > 0) ReverseTangent(start, x, tangents);
  if (!IsCovered(start, false, &byPlace)) SingleComponentMarching(start, false, false);
  if (!start->HasAnyStatus()) start->SetStatus(VekSurSurResultPoint::Rejected);
}

bool VekIntersectionSurSurGen::IsCovered(VekSurSurResultPoint* start, bool checkTangent, VekCurvesByPlace* byPlace) {
  const auto isOn = [&](VekSurSurResultCurve& curve) {
    if (LeavesBorder(curve, *start)) return false;
    return start->HasAnyStatus() || curve.EliminateInit(start, checkTangent, checkTangent) == 2;
  };
  if (byPlace) {
    for (const size_t i : byPlace->Find([&](const auto& reach) { return reach.Holds(start->GetUVRSPtr()); }))
      if (isOn(*state_->curves[i].Get())) return true;
  } else {
    for (VekSurSurCurveRef& curve : state_->curves)
      if (isOn(*curve.Get())) return true;
  }
  for (const auto& region : state_->regions)
    for (int i = 0; i < region->GetNumberOfEdges(); ++i)
      if (region->GetEdge(i)->EliminateInit(start, checkTangent, checkTangent) == 2) return true;
  return false;
}

void VekIntersectionSurSurGen::SingleComponentMarching(VekSurSurResultPoint* start, uchar oneWay, uchar singular) {
  CheckInterrupt();
  const VekSurSurPair& pair = *RequireWidePair();
  double x[4], tangent[4];
  start->GetPointAndTangent(x, tangent);
  if (!start->HasTangent()) return;  // a point by itself

  VekMarchAttributes attributes(pair, singular ? kSagBesideContacts : kSag);
  if (oneWay) attributes.SetOneWay();
  // A march is lost where the surfaces lie on each other, or touch along a border: the curve ends there. From given
  // starts, only whole curves count. A surface that lies on itself has two images of each border.
  const bool mayStray = !state_->regions.empty() && state_->surfaces[0] != state_->surfaces[1],
             mayEndThere = start->_InitType != InitDefault,
             keepsIncomplete = state_->keepsIncomplete || (mayStray && mayEndThere);
  if (keepsIncomplete) attributes.SetIncomplete();
  // Not across creases: what lies beyond one has its own start beside it.
  const VekMathIntervalND part = pair.GetSmoothPart(x);
  VekTracks tracks = VekMarchToPoles(pair, *pair.system, part, x, tangent, attributes.list);
  const bool isLost = tracks.empty() && mayEndThere;
  if (isLost && !keepsIncomplete) {
    attributes.SetIncomplete();
    tracks = VekMarchToPoles(pair, *pair.system, part, x, tangent, attributes.list);
  }
  if (isLost || mayStray) tracks = VekTrackTrimmer(*state_, part, kBesideContact).Trim(tracks);
  for (auto& track : tracks) {
    if (oneWay && StaysInPlace(pair, *track)) continue;
    start->SetStatus(VekSurSurResultPoint::Done);
    VekTurnPoleEnds(pair, part, *track);
    auto curve = std::make_unique<VekSurSurResultCurve>(RequireWidePair(), std::move(track), CurveMarched);
    curve->SetSmoothPart(part);
    StoreCurveSolution(curve.release());
  }
}

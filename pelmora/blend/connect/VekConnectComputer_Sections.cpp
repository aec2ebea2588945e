// Where marches begin between two smooth surfaces, for kinds that tell what their sections are like.

#include <algorithm>
#include <cmath>

#include "VekBlendStartSystem.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSmallLinear.h"
#include "VekSectionSearch.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"

constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;

// Least steps onto a solution near x.
bool VekConnectComputer::Converge(const VekMathIntervalND& domain, double* x) const {
  constexpr int kMostSteps = 15;
  constexpr double kLeastPart = 1e-7, kFarthest = 1;  // of the domain
  double lengths[kRoom], f[kRoom], columns[kRoom * kRoom], right[kRoom], move[kRoom];
  FindSpeeds(x, lengths);
  VekMathNxNFullMatrix J(dimension_);
  for (int step = 0; step < kMostSteps; ++step) {
    system_->Eval(x, f, &J);
    double square = 0;
    for (int i = 0; i + 1 < dimension_; ++i) {
      square += f[i] * f[i], right[i] = -f[i];
      for (int k = 0; k < dimension_; ++k) columns[i * dimension_ + k] = J.GetCoef(i, k) / lengths[k];
    }
    if (!std::isfinite(square)) return false;
    if (square <= tolerance_.SquareEpsg()) return true;
    VekMathLeastNorm(dimension_ - 1, dimension_, columns, right, move, kLeastPart);
    for (int k = 0; k < dimension_; ++k) {
      const VekMathInterval range = domain.GetInterval(k);
      const double most = kFarthest * range.Length();
      if (k < sides_.GetNumberOfParams())
        x[k] = std::clamp(x[k] + move[k] / lengths[k], range.GetMin() - most, range.GetMax() + most);
      else
        x[k] += move[k];
    }
  }
  return false;
}

// A solution beyond a border may belong to a blend that enters there. False: it stays as it is.
bool VekConnectComputer::MoveInside(const VekMathIntervalND& domain, double* x) const {
  constexpr int kMostBorders = 3;
  double y[kRoom];
  std::copy_n(x, dimension_, y);
  for (int tries = 0; !domain.ContainsPoint(y, tolerance_.Epsg()); ++tries) {
    if (tries == kMostBorders) return false;
    int farthest = 0;
    double most = 0;
    for (int k = 0; k < dimension_; ++k) {
      const VekMathInterval range = domain.GetInterval(k);
      const double beyond = std::max(range.GetMin() - y[k], y[k] - range.GetMax()) / range.Length();
      if (beyond > most) most = beyond, farthest = k;
    }
    const VekMathInterval range = domain.GetInterval(farthest);
    const double border = std::clamp(y[farthest], range.GetMin(), range.GetMax());
    VekMathIntervalND around = domain;
    for (int k = 0; k < dimension_; ++k) {
      const VekMathInterval own = domain.GetInterval(k);
      around.SetMin(k, own.GetMin() - own.Length()), around.SetMax(k, own.GetMax() + own.Length());
    }
    y[farthest] = border;
    if (!VekBlendStartSystem(configuration_, *system_, farthest, border, tolerance_).Reconverge(around, y))
      return false;
  }
  std::copy_n(y, dimension_, x);
  return true;
}

// The parts of a domain between the creases of both surfaces; the domain itself without any. They stand a hair beside
// these.
std::vector<VekMathIntervalND> VekConnectComputer::CutAtCreases(const VekMathIntervalND& domain) const {
  const double aside = 10 * tolerance_.Epsg();
  std::vector<VekMathIntervalND> parts = {domain};
  for (int i = 0; i < 2; ++i) {
    const int param = 2 * i;
    const VekSurface& surface = *sides_[i].GetSurface();
    const VekSurLimits limits(domain.GetMin(param), domain.GetMin(param + 1), domain.GetMax(param),
                              domain.GetMax(param + 1), surface.GetParamReference());
    for (const VekCrease& crease : VekSurfaceFeatures(surface, limits).FindCreasesOfNormal(GetReach()))
      for (size_t k = 0, count = parts.size(); k < count; ++k) {
        const int unknown = param + crease.k;
        if (parts[k].GetMin(unknown) > crease.value - aside || parts[k].GetMax(unknown) < crease.value + aside)
          continue;
        parts.push_back(parts[k]);
        parts[k].SetMax(unknown, crease.value - aside), parts.back().SetMin(unknown, crease.value + aside);
      }
  }
  return parts;
}

// The search may ask for another place of the spine than the nearest one. True when the contacts could go there, too.
bool VekConnectComputer::KeepOnSpine(const VekSectionSearch& search, double* x) const {
  double place = x[4], y[kRoom];
  search.KeepOnSpine(place);
  if (place == x[4]) return false;
  std::copy_n(x, dimension_, y);
  search.MoveContacts(sides_[2].EvalPoint(&place) - sides_[2].EvalPoint(x + 4), y);
  CompleteFrom(4, y);
  const bool isNearer = std::fabs(y[4] - place) < std::fabs(x[4] - place);
  if (isNearer) std::copy_n(y, dimension_, x);
  x[4] = place;
  return isNearer;
}

// Whether no other place of the spine is much nearer to the section.
bool VekConnectComputer::IsBesideSpine(const double* x) const {
  const VekMathVector middle = (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5;
  double nearest[kRoom];
  std::copy_n(x, dimension_, nearest);
  CompleteFrom(4, nearest);
  return (sides_.EvalPoint(2, x) - middle).Norm() <= (sides_.EvalPoint(2, nearest) - middle).Norm() + GetReach();
}

int VekConnectComputer::GetPatience() const { return VekSectionSearch::kUsualPatience; }

// `use` gets a solution inside the domain, and reports whether it was one. False when the kind, or a support, asks for
// another search, be it for what this one has left.
bool VekConnectComputer::VisitSections(const VekMathIntervalND& domain,
                                       const std::function<bool(const double*, VekSectionSearch&)>& use) const {
  constexpr size_t kMostParts = 64;
  const VekSectionTest mayHold = TellSections();
  if (!mayHold) return false;
  const std::vector<VekMathIntervalND> parts = CutAtCreases(domain);
  if (parts.size() > kMostParts) return false;
  VekSectionSearch search(&sides_[0], parts, 2 * GetReach(), mayHold, GetPatience());
  const bool hasSpine = sides_.GetNumber() > GetNumberOfSupports();
  for (double x[kRoom]; search.Next(x);) {
    const VekMathIntervalND& part = *std::find_if(parts.begin(), parts.end() - 1, [&](const VekMathIntervalND& some) {
      for (int k = 0; k < 4; ++k)
        if (x[k] < some.GetMin(k) || x[k] > some.GetMax(k)) return false;
      return true;
    });
    CompleteFrom(4, x);
    const bool isElsewhere = hasSpine && KeepOnSpine(search, x);
    if (!Converge(part, x)) {
      search.CutFurther();
      continue;
    }
    if (!search.IsBeside(x) || (isElsewhere && !IsBesideSpine(x))) continue;
    bool isSection = MoveInside(part, x) && use(x, search);
    if (!isSection && TurnRound(x)) isSection = Converge(part, x) && MoveInside(part, x) && use(x, search);
    if (!isSection || search.MayHoldMore()) search.CutFurther();
  }
  return !search.IsExhausted();
}

// Where a contact wavers by the unevenness of the other support, no march gets anywhere, but one with the contact at
// rest does.
void VekConnectComputer::StartAtRest(const double* x) {
  constexpr double kLeastMove = 0.01, kStep = 0.05;  // of the other contact; of the reach
  double tangent[kRoom], ways[2];
  if (system_->EvalTangent(x, tangent) != VekMathOK) return;
  for (int i = 0; i < 2; ++i) {
    VekBlendContact contact;
    sides_[i].Eval(x + 2 * i, false, contact);
    ways[i] = contact.GetWay(tangent + 2 * i).Norm();
  }
  const int moving = ways[1] > ways[0];
  if (!(ways[1 - moving] < kLeastMove * ways[moving])) return;
  double next[kRoom];
  std::copy_n(x, dimension_, next);
  for (int k = 2 * moving; k < 2 * moving + 2; ++k) next[k] += tangent[k] * (kStep * GetReach() / ways[moving]);
  VekBlendTrack track;
  track.configuration = moving == 1 ? VekBlendFirstRests : VekBlendSecondRests;
  track.points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
  track.points->AddPointWithVector(x, tangent), track.points->AddPointWithVector(next, tangent);
  if (!SetRestEquation(track)) return;
  tracks_.push_back(std::move(track));
  MarchAtRest(tracks_.size() - 1);
  if (tracks_.back().points->GetNumberOfPoints() == 2) tracks_.pop_back();
}

// Whether a contact stands where the supports touch each other: nothing is to be blended there.
bool VekConnectComputer::IsTouching(const double* x) const {
  constexpr double kLeastSine = 1e-3;
  const Contacts contacts = GetContacts(x);
  for (int i = 0; i < 2; ++i) {
    const VekBlendSide& other = sides_[1 - i];
    VekSurParam there;
    if (!other.GetSurface()->InvertPoint(contacts[size_t(i)], there)) continue;
    const double uv[2] = {there.GetParamU(), there.GetParamV()};
    if ((sides_[i].EvalNormal(x + 2 * i) ^ other.EvalNormal(uv)).Norm() < kLeastSine) return true;
  }
  return false;
}

// False when the kind, or a support, asks for another search.
bool VekConnectComputer::MarchSections(VekMathSetOfPointsND& starts) {
  if (commonEdge_ && !researchLoop_) return false;
  int triesAtRest = 3;  // they take long
  return VisitSections(domain_, [&](const double* x, VekSectionSearch& search) {
    for (const VekBlendTrack& track : tracks_)
      if (system_->IsContaining(domain_, *track.points, x)) return true;
    if (!IsGoodStart(x) || !HasDirection(x) || IsTouching(x)) return false;
    VekMathSetOfPointsND left(dimension_);
    left.AddPoint(x);
    while (left.GetNumberOfPoints() > 0) {
      size_t known = tracks_.size();
      const VekMathSetOfPointsND now = left;
      left.Reset();
      March(now);
      if (tracks_.size() == known && triesAtRest-- > 0) StartAtRest(now[0]);
      known = RemoveRepeats(known);
      if (tracks_.size() == known) break;
      for (int k = 0; k < now.GetNumberOfPoints(); ++k) KeepStart(kBySystems, now[k]), starts.AddPoint(now[k]);
      for (size_t i = known; i < tracks_.size(); ++i) {
        search.AddKnown(*tracks_[i].points);
        CrossSeams(tracks_[i], left);
      }
    }
    return true;
  });
}

// Appends the places at which the blend goes on where a support, or a spine, ends in its own beginning.
void VekConnectComputer::CrossSeams(const VekBlendTrack& track, VekMathSetOfPointsND& starts) const {
  const VekMathSetOfPointsND& points = *track.points;
  for (const bool atEnd : {false, true}) {
    if ((atEnd ? track.endDiagnostic : track.startDiagnostic) != VekMathStopByDomain) continue;
    const double* const x = points[atEnd ? points.GetNumberOfPoints() - 1 : 0];
    double y[kRoom];
    std::copy_n(x, dimension_, y);
    bool isCrossing = false;
    for (int i = 0; i < sides_.GetNumber(); ++i)
      for (int k = 0; k < sides_[i].GetNumberOfParams(); ++k) {
        const int param = sides_.GetParam(i) + k;
        const VekMathInterval range = domain_.GetInterval(param);
        const bool isLow = x[param] - range.GetMin() <= tolerance_.Epsg();
        if (!isLow && range.GetMax() - x[param] > tolerance_.Epsg()) continue;
        double other[kRoom];
        std::copy_n(x, dimension_, other);
        other[param] = isLow ? range.GetMax() : range.GetMin();
        if ((sides_.EvalPoint(i, x) - sides_.EvalPoint(i, other)).Norm() > tolerance_.Resolution()) continue;
        y[param] = other[param], isCrossing = true;
      }
    if (isCrossing && IsSolution(y)) starts.AddPoint(y);
  }
}

// Beside a closed edge all of the blend is wanted, also what lies between the seams of both supports.
void VekConnectComputer::MarchOverSeams() {
  if (!commonEdge_ || inputInits_ || !commonEdge_->IsClosed()) return;
  for (size_t i = 0; i < tracks_.size(); ++i) {
    VekMathSetOfPointsND next(dimension_);
    CrossSeams(tracks_[i], next);
    for (int k = 0; k < next.GetNumberOfPoints(); ++k) {
      if (std::any_of(tracks_.begin(), tracks_.end(), [&](const VekBlendTrack& track) {
            return system_->IsContaining(domain_, *track.points, next[k]);
          }))
        continue;
      VekMathSetOfPointsND start(dimension_);
      start.AddPoint(next[k]);
      March(start);
    }
  }
}

#include "VekFilletComputer.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "VekBorderInitTask.h"
#include "VekConnectEquation.h"
#include "VekConnectInit.h"
#include "VekConnectSupport.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSmallLinear.h"
#include "VekMathVector2D.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekSurfaceDomainTools.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoMT_MultiThreadWrapper.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {

// Points nearer than this part of the resolution repeat each other.
constexpr double kRepeatedSquare = 1e-3;

// How far a point lies outside a box, summed over its coordinates.
double DistanceOutside(const VekMathIntervalND& box, const double* x) {
  double sum = 0;
  for (int k = 0; k < box.GetDimension(); ++k) sum += std::max({0.0, box.GetMin(k) - x[k], x[k] - box.GetMax(k)});
  return sum;
}

// Leaves the points first to last.
void Shorten(VekMathSetOfPointsNDWithVectors& track, int first, int last) {
  while (track.GetNumberOfPoints() > last + 1) track.RemovePoint(track.GetNumberOfPoints() - 1);
  for (; first > 0; --first) track.RemovePoint(0);
}

}  // namespace

VekFilletComputer::VekFilletComputer(const VekBlendLayout& layout, const VekBlendInput& input)
    : VekConnectComputer(layout, input),
      surfaces_{supports_[0].surface, supports_[1].surface},
      sign_(input.sign),
      commonEdge_(input.commonEdge),
      onCommonEdge_(input.onCommonEdge),
      onlyCommonEdge_(input.onlyCommonEdge),
      relaxDomain_(input.relaxDomain),
      limits_{supports_[0].GetSurLimits(), supports_[1].GetSurLimits()},
      exactDomain_(VekConnectUtilities::MakeDomain(supports_[0].GetMaxSurLimits(), supports_[1].GetMaxSurLimits())) {}

VekFilletComputer::~VekFilletComputer() = default;

int VekFilletComputer::Run() {
  system_ = CreateEquation(1);
  tracks_.clear();
  current_ = initTrack_ = initIndex_ = -1;
  SetupRun();
  if (UseExactTrack()) {
    OrientTracks();
    InsertBoundaryCrossings();
    return 0;
  }
  VekMathSetOfPointsND starts(dimension_);
  if (UseInputInits(starts) || (commonEdge_ && ComputeInitOnCommonEdge(domain_, starts)))
    MarchBlocked(starts) || (March(starts), true);
  else if (!onlyCommonEdge_ && IsInitSystemAllowed())
    MarchAll(starts);
  if (tracks_.empty()) SearchBesideInput(starts);
  if (tracks_.empty()) return 0;
  OrientTracks();
  FindInit(starts[0]);
  CleanResults();
  if (!pointingPoint_) RemoveDegenerateExtremities();
  LetContactsRest();
  InsertBoundaryCrossings();
  ExtendTracks();
  LeaveLostEnds();
  return 0;
}

// --- Domain

void VekFilletComputer::SetupRun() {
  const VekMathIntervalND domain = VekConnectUtilities::MakeDomain(limits_[0], limits_[1]);
  for (int k = 0; k < kSurfaceUnknowns; ++k) domain_.SetInterval(k, domain.GetInterval(k));
  extendedDomain_ = domain_;
  for (int i = 0; i < 2; ++i) {
    if (!supports_[i].marked) continue;
    VekSurParam middle;
    middle.SetParam(0.5, 0.5, limits_[i]);
    VekSurLimits valid = surfaces_[i]->GetMaxLimits();
    GetSurfaceValidMaxBox(factory_, surfaces_[i], middle, valid, nullptr, 0, configuration_);
    double bounds[4];
    valid.GetExtremities(bounds[0], bounds[1], bounds[2], bounds[3]);
    for (int k = 0; k < 2; ++k) {
      extendedDomain_.SetMin(2 * i + k, std::min(bounds[k], domain_.GetMin(2 * i + k)));
      extendedDomain_.SetMax(2 * i + k, std::max(bounds[2 + k], domain_.GetMax(2 * i + k)));
    }
  }
}

// False when there is none, or it is no solution within the accuracy of a march: then the search decides.
bool VekFilletComputer::UseExactTrack() {
  if (!exactTrack_) return false;
  const int count = exactTrack_->GetNumberOfPoints();
  for (int k = 0; k < count; ++k) {
    const double* const x = (*exactTrack_)[k];
    double f[VekMathImplicitSystem::kMaxUnknowns], norm;
    system_->Eval(x, f);
    if (!system_->IsNull(x, f, norm, nullptr) || norm > 0) return false;
  }
  VekMathPoint contacts[2];
  GetContacts((*exactTrack_)[count / 2], contacts);
  if (contacts[0].DistanceTo(contacts[1]) <= tolerance_.Resolution()) return true;  // the supports are as good as one
  for (int k = 0; k < count; ++k) WidenDomains((*exactTrack_)[k]);
  computedInits_[kBySystems - kByContinuation].AddPoint((*exactTrack_)[0]);
  VekBlendTrack track;
  track.configuration = FindConfiguration(*exactTrack_);
  track.points = std::move(exactTrack_);
  tracks_.push_back(std::move(track));
  return true;
}

// --- Starts

// False when there are none, or only one that is no solution.
bool VekFilletComputer::UseInputInits(VekMathSetOfPointsND& starts) {
  if (!HasInputInit()) return false;
  const VekMathSetOfPointsND& given = *inputInits_;
  if (given.GetNumberOfPoints() == 1 && !IsSolution(given[0])) return false;
  for (int k = 0; k < given.GetNumberOfPoints(); ++k) WidenDomains(given[k]);
  starts.AddSet(given, 0);
  return true;
}

// At a pole of a support no march begins. The blend through the one start there is among all others.
void VekFilletComputer::SearchBesideInput(VekMathSetOfPointsND& starts) {
  constexpr double kBeside = 30;  // as far as a march leaves its chords, in resolutions
  if (!HasInputInit() || inputInits_->GetNumberOfPoints() != 1 || HasRegularNormals((*inputInits_)[0]) ||
      GetOzmLevel(configuration_, "VekConstantFillet::Run") < VekOzmVersionLevel_ConstantFillet_SingularInputInit)
    return;
  starts.Reset();
  MarchAll(starts);
  VekMathPoint given[2];
  GetContacts((*inputInits_)[0], given);
  const auto passesBy = [&](const VekBlendTrack& track) {
    VekMathPoint last[2], next[2];
    GetContacts((*track.points)[0], last);
    for (int k = 1; k < track.points->GetNumberOfPoints(); ++k) {
      GetContacts((*track.points)[k], next);
      double farthest = 0;
      for (int i = 0; i < 2; ++i) {
        const VekMathVector step = next[i] - last[i], way = given[i] - last[i];
        const double part = step.SquareNorm() > 0 ? std::clamp(way * step / step.SquareNorm(), 0., 1.) : 0;
        farthest = std::max(farthest, (way - step * part).Norm());
        last[i] = next[i];
      }
      if (farthest <= kBeside * tolerance_.Resolution()) return true;
    }
    return false;
  };
  if (std::any_of(tracks_.begin(), tracks_.end(), passesBy))
    std::erase_if(tracks_, [&](const VekBlendTrack& track) { return !passesBy(track); });
}

// Blends that end do so on a border of a support. The others are closed inside.
void VekFilletComputer::MarchAll(VekMathSetOfPointsND& starts) {
  if (MayBlockBall()) {
    // Every place on a border could be a start then: one from inside tells more.
    FindInnerStarts(domain_, starts);
    if (MarchBlocked(starts, true)) return;
    starts.Reset();
  }
  ComputeInitSystem(limits_, starts);
  if (MarchBlocked(starts, true)) return;
  if (starts.GetNumberOfPoints() > 0) March(starts);
  if (!commonEdge_ || researchLoop_) MarchInside(starts);
  if (starts.GetNumberOfPoints() > 0 || !relaxDomain_) return;
  // Nothing inside the limits: the nearest start of the whole surfaces counts, and the domain grows to hold it.
  const VekSurLimits whole[2] = {surfaces_[0]->GetLimits(), surfaces_[1]->GetLimits()};
  VekMathSetOfPointsND all(dimension_);
  const VekMathIntervalND everywhere = VekConnectUtilities::MakeDomain(whole[0], whole[1]);
  if (!commonEdge_ || !ComputeInitOnCommonEdge(everywhere, all)) ComputeInitSystem(whole, all);
  if (all.GetNumberOfPoints() == 0) FindInnerStarts(everywhere, all);
  if (all.GetNumberOfPoints() == 0) return;
  int best = 0;
  for (int k = 1; k < all.GetNumberOfPoints(); ++k)
    if (DistanceOutside(domain_, all[k]) < DistanceOutside(domain_, all[best])) best = k;
  starts.AddPoint(all[best]);
  WidenDomains(starts[0]);
  March(starts);
}

// A ball that is blocked has no other place to go: its starts replace the given ones. False when the first one can
// roll.
bool VekFilletComputer::MarchBlocked(VekMathSetOfPointsND& starts, bool mayMove) {
  if (starts.GetNumberOfPoints() == 0) return false;
  VekMathSetOfPointsND blocked(dimension_);
  std::unique_ptr<VekConnectEquation> equation = CreateBlockedEquation(starts[0], blocked, mayMove);
  if (!equation) return false;
  system_ = std::move(equation);
  starts = blocked;
  if (starts.GetNumberOfPoints() > 0) March(starts);
  for (VekBlendTrack& track : tracks_) track.configuration = VekBlendBallRests;
  return true;
}

// Of all places found inside, those count that begin a new track.
void VekFilletComputer::MarchInside(VekMathSetOfPointsND& starts) {
  VekMathSetOfPointsND inside(dimension_);
  FindInnerStarts(domain_, inside);
  for (int k = inside.GetNumberOfPoints() - 1; k >= 0; --k)
    if (!IsGoodStart(inside[k])) inside.RemovePoint(k);
  if (inside.GetNumberOfPoints() == 0) return;
  const size_t known = tracks_.size();
  March(inside);
  for (size_t i = known; i < tracks_.size();) {
    // A start beside a sharp bend may seem to lie on no track yet, and its march may get over a bend at which another
    // one ended.
    const VekMathSetOfPointsND& track = *tracks_[i].points;
    bool isKnown = false;
    for (size_t j = 0; j < i && !isKnown; ++j) isKnown = IsPart(domain_, track, *tracks_[j].points);
    if (isKnown) {
      tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i));
      continue;
    }
    if (const double* const start = KeepInnerStart(tracks_[i], inside)) starts.AddPoint(start);
    for (size_t j = 0; j < i;) {
      if (!IsPart(domain_, *tracks_[j].points, *tracks_[i].points)) {
        ++j;
        continue;
      }
      tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(j));
      --i;
    }
    ++i;
  }
}

// Judged by three places inside: ends may be anywhere beside a sharp bend.
bool VekFilletComputer::IsPart(const VekMathIntervalND& domain, const VekMathSetOfPointsND& part,
                               const VekMathSetOfPointsND& whole) const {
  for (int quarter = 1; quarter < 4; ++quarter)
    if (!system_->IsContaining(domain, whole, part[quarter * (part.GetNumberOfPoints() - 1) / 4])) return false;
  return true;
}

bool VekFilletComputer::FindStartBesideEdge(const VekPCurve* const* edge, const VekCrvParam* place,
                                            const double* directions, double* x) {
  SetupRun();
  return GrowFromEdge(edge, place, directions, domain_, x);
}

// A ball that grows out of the edge: where it is small, its contacts are known from the normals; each size starts from
// the last one, in the section through one place of the edge.
bool VekFilletComputer::GrowFromEdge(const VekPCurve* const* curves, const VekCrvParam* places,
                                     const double* directions, const VekMathIntervalND& domain, double* x) const {
  constexpr double kLeastStep = 1. / 256;
  double edge[VekMathImplicitSystem::kMaxUnknowns], along[VekMathImplicitSystem::kMaxUnknowns] = {};
  VekBlendContact contacts[2];
  VekMathVector normals[2], tangents[2];
  for (int i = 0; i < 2; ++i) {
    VekSurParam place;
    VekMathVector2D tangent;
    curves[i]->EvalUV(places[i], VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &tangent);
    place.GetParams(edge[2 * i], edge[2 * i + 1]);
    sides_[i].Eval(edge + 2 * i, false, contacts[i]);
    if (!contacts[i].isRegular) return false;
    normals[i] = contacts[i].N * sides_[i].GetSide();
    tangents[i] = contacts[i].Pu * tangent.GetX() + contacts[i].Pv * tangent.GetY();
    const double sense = tangents[0] * tangents[i] < 0 ? -1 : 1;  // both run along the edge
    along[2 * i] = sense * tangent.GetX(), along[2 * i + 1] = sense * tangent.GetY();
  }
  // The centre of a ball of radius 1 stands on the bisector; the contacts lie below it.
  const VekMathVector sum = normals[0] + normals[1];
  if (sum.SquareNorm() <= tolerance_.SquareAngleEpsilon()) return false;
  const VekMathVector centre = sum * (2 / sum.SquareNorm());
  double away[4];
  for (int i = 0; i < 2; ++i) {
    const VekMathVector w = centre - normals[i], n = contacts[i].Pu ^ contacts[i].Pv;
    away[2 * i] = ((w ^ contacts[i].Pv) * n) / n.SquareNorm();
    away[2 * i + 1] = ((contacts[i].Pu ^ w) * n) / n.SquareNorm();
  }

  double offset = 0;
  std::copy_n(edge, 4, x);
  for (int k = 0; k < 4; ++k) offset -= along[k] * edge[k];
  double done = 0;
  for (double step = 1; done < 1;) {
    const double part = std::min(1., done + step);
    double next[VekMathImplicitSystem::kMaxUnknowns];
    for (int k = 0; k < 4; ++k)
      next[k] = edge[k] + (done > 0 ? (x[k] - edge[k]) * part / done : away[k] * GetRadius() * part);
    const std::unique_ptr<VekConnectEquation> equation = CreateEquation(part);
    bool isGood =
        equation->SolveOnHyperPlane(domain, along, offset, next) == VekMathOK && !equation->IsSingularPoint(next);
    // Both contacts stay on their side of the edge.
    for (int i = 0; i < 2; ++i)
      isGood = isGood &&
               (next[2 * i] - edge[2 * i]) * away[2 * i] + (next[2 * i + 1] - edge[2 * i + 1]) * away[2 * i + 1] > 0;
    if (isGood) {
      std::copy_n(next, 4, x);
      done = part, step *= 2;
    } else if ((step /= 2) < kLeastStep) {
      return false;
    }
  }
  for (int i = 0; i < 2 && directions; ++i) {
    const double* const d = directions + 2 * i;
    if ((x[2 * i] - edge[2 * i]) * d[0] + (x[2 * i + 1] - edge[2 * i + 1]) * d[1] < -tolerance_.Epsg()) return false;
  }
  return true;
}

void VekFilletComputer::ComputeInitSystem(const VekSurLimits* limits, VekMathSetOfPointsND& starts) {
  constexpr double kBorders[4][4] = {{0, 0, 0, 1}, {0, 1, 1, 1}, {0, 0, 1, 0}, {1, 0, 1, 1}};
  const auto keep = [&](const double* x) {
    computedInits_[kBySystems - kByContinuation].AddPoint(x);
    starts.AddPoint(x);
  };
  VekMathSetOfPointsND known(dimension_);
  if (ComputeDirectInit(limits, known)) {
    for (int k = 0; k < known.GetNumberOfPoints(); ++k)
      if (IsGoodStart(known[k])) keep(known[k]);
    return;
  }
  // Threads pay only where a search takes long: until a level asks for them, they are for developers.
  constexpr int kLevelOfThreads = 32000;
  static const bool areWanted = VekSwitchInteger("FilletInit_MT") == 1;
  static const bool isOneThread = VekSwitchInteger("FilletInit_OneThread") == 1;
  const int level = GetOzmLevel(configuration_, "VekConstantFillet::ComputeInitSystem");
  const bool inThreads = areWanted || level >= kLevelOfThreads;
  if (!inThreads && level >= VekOzmVersionLevel_ConstantFillet_MProcInitFinder && ComputeInitInTasks(limits, known)) {
    for (int k = 0; k < known.GetNumberOfPoints(); ++k)
      if (IsGoodStart(known[k]) && !IsOnCommonEdge(known[k])) keep(known[k]);
    return;
  }
  VekGeoMT_MultiThreadWrapper runner(VekGeoMT_MultiThreadUsage::ConstantFilletInit, isOneThread ? 1 : 8, 8);
  for (int free = 0; free < 2; ++free)
    for (const double* border : kBorders) {
      VekSurParam from, to;
      from.SetParam(border[0], border[1], limits[1 - free]), to.SetParam(border[2], border[3], limits[1 - free]);
      runner.AddTask(new VekBorderInitTask(CreateBorderInit(free, limits[free]), surfaces_, free, from, to));
    }
  if (inThreads) runner.Run();
  for (runner.BeginningTask(); runner.NextTask();) {
    auto& task = static_cast<VekBorderInitTask&>(*runner.GetTask());
    if (!inThreads) task.DoWork();
    for (int k = 0; k < task.GetNumberOfInits(); ++k) {
      double x[VekMathImplicitSystem::kMaxUnknowns];
      task.GetContacts(k, x);
      CompleteInitPoint(task.GetInit(k), x);
      if (IsGoodStart(x) && !IsOnCommonEdge(x)) keep(x);
    }
  }
}

void VekFilletComputer::CompleteInitPoint(const double*, double*) const {}
void VekFilletComputer::FindInnerStarts(const VekMathIntervalND&, VekMathSetOfPointsND&) const {}
std::unique_ptr<VekConnectEquation> VekFilletComputer::CreateBlockedEquation(const double*, VekMathSetOfPointsND&,
                                                                             bool) const {
  return nullptr;
}

bool VekFilletComputer::IsGoodStart(const double* x) const {
  double allowed;
  system_->EvalConstraint(x, allowed);
  return allowed >= 0 && !system_->IsSingularPoint(x) && HasRegularNormals(x) && HasDirection(x);
}

// False where the ball can go anywhere, as between a wall and a rounding of its own radius, and where it cannot be told
// from one with a single contact, as between a wall and a rounding that are tangent to each other. What the march calls
// singular depends on rounding there: here the equations are measured against the ways of the contacts.
bool VekFilletComputer::HasDirection(const double* x) const {
  constexpr double kLeast = 1e-7;
  constexpr double kClear = 10;  // times what the place may be off
  constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
  VekMathNxNFullMatrix J(dimension_);
  system_->EvalJacobian(x, &J);
  double speeds[kRoom], rows[kRoom * kRoom], values[kRoom], directions[kRoom * kRoom];
  std::fill_n(speeds, kRoom, 1.0);
  VekBlendContact contacts[2];
  for (int i = 0; i < 2; ++i) {
    sides_[i].Eval(x + 2 * i, false, contacts[i]);
    speeds[2 * i] = contacts[i].Pu.Norm(), speeds[2 * i + 1] = contacts[i].Pv.Norm();
  }
  for (int row = 0; row + 1 < dimension_; ++row)
    for (int k = 0; k < dimension_; ++k) rows[row * dimension_ + k] = J.GetCoef(row, k) / speeds[k];
  VekMathSmallSvd(dimension_ - 1, dimension_, rows, values, directions);
  const double least = values[dimension_ - 2];
  return least > kLeast * values[0] && least * (contacts[0].P - contacts[1].P).Norm() > kClear * tolerance_.Epsg();
}

// A ball that stands on the edge between the supports belongs to a blend that comes from elsewhere.
bool VekFilletComputer::IsOnCommonEdge(const double* x) const {
  if (!commonEdge_ || GetOzmLevel(configuration_, "VekFilletComputer::CreateInitPoints") <
                          VekOzmVersionLevel_FilletComputer_RejectSysInitOnCC)
    return false;
  VekMathPoint contacts[2];
  VekCrvParam there;
  GetContacts(x, contacts);
  return commonEdge_->InvertPoint(contacts[0], there) || commonEdge_->InvertPoint(contacts[1], there);
}

bool VekFilletComputer::HasRegularNormals(const double* x) const {
  for (int i = 0; i < 2; ++i) {
    VekMathVector Su, Sv;
    surfaces_[i]->EvalFirstDeriv(surfaces_[i]->CreateParam(x[2 * i], x[2 * i + 1]), Su, Sv);
    if ((Su ^ Sv).Norm() <= tolerance_.RelativeEpsilon() * std::max(Su.SquareNorm(), Sv.SquareNorm())) return false;
  }
  return true;
}

// --- Repairs

void VekFilletComputer::OrientTracks() {
  for (VekBlendTrack& track : tracks_) {
    // In the middle: ends may be singular.
    const int middle = track.points->GetNumberOfPoints() / 2;
    double tangent[VekMathImplicitSystem::kMaxUnknowns];
    track.points->GetVector(middle, tangent);
    if (system_->GetTangentOrientation(sign_, (*track.points)[middle], tangent) >= 0) continue;
    track.points->AutoInvert();
    std::swap(track.startDiagnostic, track.endDiagnostic);
  }
}

void VekFilletComputer::FindInit(const double* start) {
  if (tracks_.size() > 1 && GetOzmLevel(configuration_, "VekFilletComputer::GetInitIndex") <
                                VekOzmVersionLevel_Connect_InitIndexMultiplePieces)
    return;
  for (size_t i = 0; i < tracks_.size() && initTrack_ < 0; ++i) {
    if (!tracks_[i].points->IsContaining(start, tolerance_.Epsg())) continue;
    initTrack_ = static_cast<int>(i);
    tracks_[i].points->DistanceMin(start, initIndex_);
  }
}

// Removes points that repeat the end, which a march leaves where both contacts come to rest.
void VekFilletComputer::CleanResults() {
  const double square = kRepeatedSquare * factory_->GetResolution() * factory_->GetResolution();
  for (size_t i = 0; i < tracks_.size(); ++i) {
    VekMathSetOfPointsNDWithVectors& track = *tracks_[i].points;
    const auto repeats = [&](int a, int b) {
      VekMathPoint contactsA[2], contactsB[2];
      GetContacts(track[a], contactsA), GetContacts(track[b], contactsB);
      return contactsA[0].SquareDistanceTo(contactsB[0]) < square &&
             contactsA[1].SquareDistanceTo(contactsB[1]) < square;
    };
    int first = 0, last = track.GetNumberOfPoints() - 1;
    while (first < last && repeats(first, first + 1)) ++first;
    while (last > first && repeats(last, last - 1)) --last;
    if (first == 0 && last == track.GetNumberOfPoints() - 1) continue;
    Shorten(track, first, last);
    if (initTrack_ == static_cast<int>(i)) initIndex_ = std::clamp(initIndex_ - first, 0, last - first);
  }
}

// Where the supports touch, a blend has no width: one such point stays at each end. Where they only come closer and
// closer, that is the place at which they have arrived: farther on a section is hardly defined.
void VekFilletComputer::RemoveDegenerateExtremities() {
  for (size_t i = 0; i < tracks_.size(); ++i) {
    VekMathSetOfPointsNDWithVectors& track = *tracks_[i].points;
    const auto isClosed = [&](const double* x) {
      VekMathPoint contacts[2];
      GetContacts(x, contacts);
      return contacts[0].SquareDistanceTo(contacts[1]) < tolerance_.SquareResolution();
    };
    const int count = track.GetNumberOfPoints();
    int first = 0, last = count - 1;
    while (first < count && isClosed(track[first])) ++first;
    while (last >= 0 && isClosed(track[last])) --last;
    if (first > last) continue;
    // `isKnown`: the last point before `to` is closed, too. Else the supports may just touch there, which is an end.
    const auto arrive = [&](int from, int to, bool isKnown) {
      constexpr int kHalvings = 10;
      double open[VekMathImplicitSystem::kMaxUnknowns], closed[VekMathImplicitSystem::kMaxUnknowns],
          middle[VekMathImplicitSystem::kMaxUnknowns], work[VekMathImplicitSystem::kMaxUnknowns],
          way[VekMathImplicitSystem::kMaxUnknowns], product = 0;
      track.GetPoint(from, open), track.GetPointWithVector(to, closed, way);
      for (int k = 0; k < kHalvings; ++k) {
        if (system_->ComputeMiddlePoint(open, closed, middle, work, domain_, 0.5) != 0) return;
        const bool isMiddleClosed = isClosed(middle);
        if (k == 0 && !isKnown && !isMiddleClosed) return;
        std::copy_n(middle, dimension_, isMiddleClosed ? closed : open);
      }
      if (system_->EvalTangent(closed, work) != VekMathOK) return;
      for (int k = 0; k < dimension_; ++k) product += work[k] * way[k];
      if (product < 0) std::transform(work, work + dimension_, work, std::negate<>());
      track.ReplacePoint(to, closed), track.ReplaceVector(to, work);
    };
    if (first > 0) arrive(first, first - 1, first > 1);
    if (last < count - 1) arrive(last, last + 1, last < count - 2);
    first = std::max(0, first - 1), last = std::min(count - 1, last + 1);
    Shorten(track, first, last);
    if (initTrack_ == static_cast<int>(i)) initIndex_ = std::clamp(initIndex_ - first, 0, last - first);
  }
}

// Where a march could not go on, as at a fold of a support, nothing but rounding tells how it arrived: such an end
// stands a resolution before that place.
void VekFilletComputer::LeaveLostEnds() {
  const double resolution = tolerance_.Resolution();
  for (size_t i = 0; i < tracks_.size(); ++i)
    for (const bool atEnd : {false, true}) {
      VekBlendTrack& track = tracks_[i];
      if ((atEnd ? track.endDiagnostic : track.startDiagnostic) != VekMathStopInsideDomain) continue;
      VekMathSetOfPointsNDWithVectors& points = *track.points;
      const int count = points.GetNumberOfPoints(), end = atEnd ? count - 1 : 0, inwards = atEnd ? -1 : 1;
      VekMathPoint last[2], here[2];
      GetContacts(points[end], last);
      double way = 0;
      int inner = end;
      while (way <= 2 * resolution && inner + inwards >= 0 && inner + inwards < count) {
        GetContacts(points[inner += inwards], here);
        way = std::max(last[0].DistanceTo(here[0]), last[1].DistanceTo(here[1]));
      }
      double x[VekMathImplicitSystem::kMaxUnknowns], tangent[VekMathImplicitSystem::kMaxUnknowns], along = 0;
      if (way <= 2 * resolution ||
          system_->ComputeMiddlePoint(points[inner], points[end], x, nullptr, extendedDomain_, resolution / way) != 0 ||
          system_->EvalTangent(x, tangent) != VekMathOK)
        continue;
      for (int k = 0; k < dimension_; ++k) along += tangent[k] * (points[end][k] - points[inner][k]);
      if ((along < 0) == atEnd) std::transform(tangent, tangent + dimension_, tangent, std::negate<>());
      points.ReplacePoint(end, x), points.ReplaceVector(end, tangent);
      // What lies between is as uncertain.
      const int first = std::min(inner, end) + 1, removed = std::max(inner, end) - first;
      for (int k = 0; k < removed; ++k) points.RemovePoint(first);
      const auto follow = [&](int& index) {
        index = index < first ? index : index >= first + removed ? index - removed : atEnd ? first : first - 1;
      };
      for (int& kept : track.pointsToKeep) follow(kept);
      if (initTrack_ == static_cast<int>(i)) follow(initIndex_);
    }
}

int VekFilletComputer::GetInitIndex() const {
  if (current_ < 0 || current_ >= GetNumberOfResults())
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Beginning and Next", "GetInitIndex");
  const VekMathSetOfPointsND& track = *tracks_[static_cast<size_t>(current_)].points;
  // Beside a common edge the start may lie where nobody needs the blend.
  if (current_ == initTrack_ && (HasInputInit() || GetNumberOfResults() > 1 ||
                                 (exactDomain_.ContainsPoint(track[initIndex_]) &&
                                  GetOzmLevel(configuration_, "VekConstantFillet::GetInitIndex") >=
                                      VekOzmVersionLevel_ConstantFillet_InitIndexH)))
    return initIndex_;
  const int count = track.GetNumberOfPoints();
  if (count <= 2) return system_->IsSingularPoint(track[0]) != 0;
  int first = -1, last = -1;
  for (int k = 0; k < count; ++k)
    if (exactDomain_.ContainsPoint(track[k])) last = k, first = first < 0 ? k : first;
  const int middle = (first + last) / 2;
  return first >= 0 && !system_->IsSingularPoint(track[middle]) ? middle : count / 2;
}

#include "VekDraftBothSidesComputer.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBlendStartSystem.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekDraftSectionSearch.h"
#include "VekGeoFactory.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekTrackCutter.h"
#include "VekTrackTable.h"
#include "pelmora/blend/VekDraftBothSidesTool.h"
#include "pelmora/framework/VekRaiseIntern.h"

template <>
const VekBlendLayout VekDraftBothSidesComputer<1>::kLayout = {15, 6,  {{0, 6}, {1, 9}, {2, 12}}, -1,
                                                              -1, -1, {{0, 2}, {1, 2}}};
template <>
const VekBlendLayout VekDraftBothSidesComputer<2>::kLayout = {
    17, 8, {{0, 8}, {2, 11}, {4, 14}}, -1, -1, -1, {{0, 2}, {1, 2}}};

template <int Params>
VekDraftBothSidesComputer<Params>::VekDraftBothSidesComputer(const VekBlendInput& input)
    : VekConnectComputer(kLayout, input),
      drafts_(static_cast<const VekDraftBothSidesTool&>(*input.tool)),
      edges_(input.edges) {
  drafts_.GetDirections(directions_[0], directions_[1]);
  for (VekMathVector& direction : directions_) direction.Normalize();
  VekMathBox box, own;
  for (int i = 0; i < 2; ++i) {
    if (Params == 1)
      supports_[i].curve->GetBoundingBox(supports_[i].GetCrvLimits(), own);
    else
      supports_[i].surface->GetBoundingBox(supports_[i].GetSurLimits(), own);
    box.AddInside(own);
  }
  double bounds[6];
  box.GetLimits(bounds);
  reach_ = std::hypot(bounds[1] - bounds[0], bounds[3] - bounds[2], bounds[5] - bounds[4]);
}

template <int Params>
VekDraftBothSidesFormula<Params> VekDraftBothSidesComputer<Params>::MakeFormula() const {
  VekDraftBothSidesFormula<Params> drafts{
      sides_, {directions_[0], directions_[1]}, {}, false, 0, 0, tolerance_.Scale()};
  drafts_.GetMinimumAngles(drafts.least[0], drafts.least[1]);
  drafts.isMaster = IsFirstGiven();
  // Without mixing the number is not chosen by the caller.
  const double smooth = drafts_.GetSmoothParameter() * (drafts.isMaster ? tolerance_.Scale() : 1);
  drafts.mean = std::max(smooth, tolerance_.Resolution());
  drafts.softness =
      drafts.mean * drafts.mean / ((VekPIBY2 - std::fabs(drafts.least[0])) * (VekPIBY2 - std::fabs(drafts.least[1])));
  return drafts;
}

template <int Params>
std::unique_ptr<VekConnectEquation> VekDraftBothSidesComputer<Params>::CreateEquation(double) const {
  return std::make_unique<VekDraftBothSidesEquation<Params>>(configuration_, tolerance_, MakeFormula(), edges_);
}

// Drafts touch a plane everywhere or nowhere, as they do cones about their direction: such a wall is a draft itself.
template <int Params>
void VekDraftBothSidesComputer<Params>::CheckSlopes() const {
  constexpr int kSteps = 4;
  for (int i = 0; i < 2; ++i) {
    double least = 1, most = -1;
    const auto spread = [&](int k) {
      const VekMathInterval& range = domain_.GetInterval(2 * i + k);
      return VekSpreadOverArcs(sides_[i].GetSurface(), k, range.GetMin(), range.GetMax(), kSteps);
    };
    const std::vector<double> across = spread(1);
    for (const double u : spread(0))  // most surfaces show at once that they bend
      for (size_t k = 0; k < across.size() && most - least <= tolerance_.AngleEpsilon(); ++k) {
        const double uv[] = {u, across[k]}, slope = sides_[i].EvalNormal(uv) * directions_[i];
        least = std::min(least, slope), most = std::max(most, slope);
      }
    if (most - least <= tolerance_.AngleEpsilon())
      VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "Drafts that touch a surface of one slope");
  }
}

template <int Params>
void VekDraftBothSidesComputer<Params>::SetupDomain() {
  VekConnectComputer::SetupDomain();
  if constexpr (Params == 2) CheckSlopes();
  // Upright drafts lie on the border.
  const double slack = tolerance_.AngleEpsilon();
  const VekMathInterval limits[] = {drafts_.GetAlphaLimits(), drafts_.GetBetaLimits()};
  for (VekMathIntervalND* const domain : {&domain_, &extendedDomain_})
    for (int i = 0; i < 2; ++i)
      domain->SetInterval(kAngles + i, {(limits[i].GetMin() - slack) * tolerance_.Scale(),
                                        (limits[i].GetMax() + slack) * tolerance_.Scale()});
}

template <int Params>
void VekDraftBothSidesComputer<Params>::CompleteUnknowns(double* x) const {
  const VekMathVector point = sides_.EvalPoint(2, x);
  const VekMathInterval limits[] = {drafts_.GetAlphaLimits(), drafts_.GetBetaLimits()};
  for (int i = 0; i < 2; ++i) {
    double& angle = x[kAngles + i];
    if constexpr (Params == 2) {
      const double sine = sides_[i].EvalNormal(x + 2 * i) * directions_[i] * sides_[i].GetSide();
      angle = std::asin(std::clamp(sine, -1., 1.));
    } else {
      const VekMathVector way = sides_.EvalPoint(i, x) - point;
      angle = std::acos(std::min(1., std::fabs(way * directions_[i]) / way.Norm()));
      if (limits[i].Middle() < 0) angle = -angle;
    }
    angle *= tolerance_.Scale();
  }
}

template <int Params>
bool VekDraftBothSidesComputer<Params>::ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support,
                                                   double* x, double& param, bool& isUnmoved) {
  double moved[kUnknowns];
  const int given = GetNumberOfGiven();
  std::copy_n(x, given, moved);
  if (!on && Params == 1 && (support == 0 || support == 1)) moved[support] = param;
  if (!VekConnectComputer::ReportInit(on, limits, support, moved, param, isUnmoved)) return false;
  std::copy_n(moved, given, x);
  return true;
}

template <int Params>
int VekDraftBothSidesComputer<Params>::Run() {
  areStartsRefused_ = isAnyToSurface_ = false;
  onlyFromSurface_ = Params == 1;
  const int result = VekConnectComputer::Run();
  onlyFromSurface_ = false;
  return tracks_.empty() && isAnyToSurface_ ? VekConnectComputer::Run() : result;
}

template <int Params>
bool VekDraftBothSidesComputer<Params>::MarchBlocked(VekMathSetOfPointsND& starts, bool mayMove) {
  if (Params == 2 || mayMove || !HasInputInit()) return VekConnectComputer::MarchBlocked(starts, mayMove);
  const int given = starts.GetNumberOfPoints();
  for (int k = given - 1; k >= 0; --k)
    if (!system_->IsOnWantedSide(starts[k])) starts.RemovePoint(k);
  if (starts.GetNumberOfPoints() == given) return false;
  SetupDomain();  // it had grown to hold all of them
  for (int k = 0; k < starts.GetNumberOfPoints(); ++k) WidenDomains(starts[k]);
  areStartsRefused_ = starts.GetNumberOfPoints() == 0;
  if (areStartsRefused_) MarchAll(starts);
  return areStartsRefused_;
}

template <int Params>
void VekDraftBothSidesComputer<Params>::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  // A curve has some samples in each arc, however many there are: each may be the only one with a draft. So has a
  // surface that is a strip. On others all the rows and columns of patches would take too long: the search looks
  // closer where they bend.
  constexpr int kLeast = 16, kMostOnSurfaces = 48, kMostAcrossStrip = 24;
  std::vector<int> steps = CountSamples(domain, kAsNeeded);
  for (int& count : steps) count = std::max(count / 2, kLeast);
  for (int i = 0; i < sides_.GetNumber(); ++i) {
    const auto first = steps.begin() + sides_.GetParam(i);
    if (sides_[i].GetNumberOfParams() == 2 && std::min(first[0], first[1]) > kMostAcrossStrip)
      for (const int k : {0, 1}) first[k] = std::min(first[k], kMostOnSurfaces);
  }
  const VekDraftBothSidesFormula<Params> formula = MakeFormula();
  VekDraftSectionSearch<Params>(formula, domain, steps).Run([&](int held, const double* near) {
    double x[kUnknowns];
    std::copy_n(near, kUnknowns, x);
    VekBlendStartSystem system(configuration_, *system_, held, near[held], tolerance_);
    if (!system.Reconverge(domain, x)) return;
    if (IsGoodStart(x))
      starts.AddPoint(x), KeepStart(kBySystems, x);
    else if (onlyFromSurface_ && LeadsToSurface(x))
      isAnyToSurface_ = true;
  });
}

template <int Params>
bool VekDraftBothSidesComputer<Params>::LeadsToSurface(const double* x) const {
  const VekMathVector point = sides_.EvalPoint(2, x);
  return (sides_.EvalPoint(0, x) - point) * directions_[0] < 0 || (sides_.EvalPoint(1, x) - point) * directions_[1] < 0;
}

// Finds the places where a draft is upright for a moment, and leans to one side before and to the other one behind.
// Such a place does not show to which side a march must keep.
template <int Params>
bool VekDraftBothSidesComputer<Params>::LeansToBothSides(const double* x, const double* way) const {
  constexpr double kNearlyUpright = 1e-3, kResolutions = 100;
  if (std::min(std::fabs(x[kAngles]), std::fabs(x[kAngles + 1])) > kNearlyUpright * tolerance_.Scale()) return false;
  double before[kUnknowns], behind[kUnknowns];
  for (int k = 0; k < kUnknowns; ++k) {
    const double step = kResolutions * tolerance_.Resolution() * way[k];
    before[k] = x[k] - step, behind[k] = x[k] + step;
  }
  system_->KeepSides(before);
  const bool leansToBoth = !system_->IsOnKeptSides(behind);
  system_->KeepSides(x);
  return leansToBoth;
}

// Those that leave curves run through the sections in one sense at both contacts: drafts don't cross over to the far
// side of a ring. On surfaces a piece ends where a contact turns back, and another one begins.
template <int Params>
bool VekDraftBothSidesComputer<Params>::IsGoodStart(const double* x) const {
  double way[kVekUnknowns], straight[2] = {};
  if (!VekConnectComputer::IsGoodStart(x) || system_->EvalTangent(x, way) != VekMathOK) return false;
  if (Params == 2) return true;
  if ((onlyFromSurface_ && LeadsToSurface(x)) || LeansToBothSides(x, way)) return false;
  const VekMathVector point = sides_.EvalPoint(2, x),
                      ways[] = {sides_.EvalPoint(0, x) - point, sides_.EvalPoint(1, x) - point};
  const VekMathVector across = ways[0] ^ ways[1];
  if (across.Norm() <= tolerance_.AngleEpsilon() * ways[0].Norm() * ways[1].Norm())
    return supports_[0].curve != supports_[1].curve || ways[0] * ways[1] < 0;  // one straight line
  double speeds[2];
  for (int i = 0; i < 2; ++i) {
    VekBlendMotion contact, normal;
    sides_[i].EvalAlong(x + Params * i, way + Params * i, straight, contact, normal);
    speeds[i] = contact.first * across;
  }
  return speeds[0] * speeds[1] >= 0;
}

// --- Ends

// How fast the contact leaves the straight line of its draft: that surface folds where this is 0.
template <int Params>
double VekDraftBothSidesComputer<Params>::EvalTurn(int support, const double* x, const double* way) const {
  const double straight[2] = {};
  VekBlendMotion contact, normal;
  sides_[support].EvalAlong(x + Params * support, way + Params * support, straight, contact, normal);
  const VekMathVector draft = sides_.EvalPoint(support, x) - sides_.EvalPoint(2, x);
  return Params == 1 ? way[support] : (normal.value ^ contact.first) * draft / draft.Norm();
}

template <int Params>
void VekDraftBothSidesComputer<Params>::CutAtTurns() {
  if (Params == 1) return VekConnectComputer::CutAtTurns();
  RemoveBetweenSides();
  for (const int support : {0, 1})
    CutWhere([this, support](const double* x) {
      double way[kUnknowns];
      return system_->EvalTangent(x, way) == VekMathOK ? EvalTurn(support, x, way) : 0;
    });
}

// Removes the tracks on which the supports lie on different sides of every section. Others are told whole.
template <int Params>
void VekDraftBothSidesComputer<Params>::RemoveBetweenSides() {
  const auto eval = [drafts = MakeFormula()](const double* x) { return drafts.EvalSides(x); };
  std::erase_if(tracks_, [&](const VekBlendTrack& track) {
    const VekMathSetOfPointsNDWithVectors& points = *track.points;
    const int last = points.GetNumberOfPoints() - 1;
    for (int k = 0; k <= last; ++k)
      if (eval(points[k]) >= 0 || (k < last && !GetCutter().FindSignChanges(points, k, eval).empty())) return false;
    return true;
  });
}

template <int Params>
void VekDraftBothSidesComputer<Params>::FinishTracks() {
  RemoveRepeated();
  if (Params == 1 && (!HasInputInit() || areStartsRefused_)) KeepLeastAngles();
  for (VekBlendTrack& track : tracks_)
    track.startCode = ExplainEnd(track, false), track.endCode = ExplainEnd(track, true);
  if constexpr (Params == 1)
    for (VekBlendTrack& track : tracks_) EndUpright(track, false), EndUpright(track, true);
  RemoveFarEnds();
}

// Both drafts must be wide enough for a surface. Contacts on surfaces never rest: a piece on which one hardly moves is
// a crumb beside a seam.
template <int Params>
bool VekDraftBothSidesComputer<Params>::CheckLength(const VekMathSetOfPointsND& track) const {
  if (!VekConnectComputer::CheckLength(track)) return false;
  double ways[3] = {};
  for (int k = 1; k < track.GetNumberOfPoints(); ++k)
    for (const int i : {0, 1, 2}) ways[i] += (sides_.EvalPoint(i, track[k]) - sides_.EvalPoint(i, track[k - 1])).Norm();
  const double contacts = std::min(ways[0], ways[1]);
  return (Params == 2 ? contacts : std::max(contacts, ways[2])) > tolerance_.Resolution();
}

// The numbers are those that pieces report.
template <int Params>
int VekDraftBothSidesComputer<Params>::ExplainEnd(const VekBlendTrack& track, bool atEnd) const {
  enum { kAtBorder = 1, kReachesSurface = 4, kIsUpright = 5, kGivenOneTurns = 6, kFirstTurns = 12, kSecondTurns = 13 };
  const int diagnostic = atEnd ? track.endDiagnostic : track.startDiagnostic;
  if (diagnostic == VekMathStopByUserConstraint) return atEnd ? track.endCode : track.startCode;
  double x[kUnknowns], way[kUnknowns];
  track.points->GetPointWithVector(atEnd ? track.points->GetNumberOfPoints() - 1 : 0, x, way);
  if (std::fabs(x[kAngles + 1]) <= 2 * tolerance_.AngleEpsilon() * tolerance_.Scale()) return kIsUpright;
  if (diagnostic == VekMathStopBySingularPoint) return kReachesSurface;
  if (diagnostic != VekMathNotMarched) return kAtBorder;
  if (std::fabs(EvalTurn(0, x, way)) > std::fabs(EvalTurn(1, x, way))) return kSecondTurns;
  return Params == 2 && IsFirstGiven() ? kGivenOneTurns : kFirstTurns;
}

// A march gets over the place where a draft is upright by a resolution, for drafts that are upright all along. Moves an
// end that lies behind such a place back to it: on the surface the contact may have gone a long way since.
template <int Params>
void VekDraftBothSidesComputer<Params>::EndUpright(VekBlendTrack& track, bool atEnd) const {
  constexpr int kHalvings = 30;
  if ((atEnd ? track.endDiagnostic : track.startDiagnostic) != VekMathStopByUserConstraint) return;
  const VekDraftBothSidesFormula<Params> drafts = MakeFormula();
  VekMathSetOfPointsNDWithVectors& points = *track.points;
  const int last = points.GetNumberOfPoints() - 1, end = atEnd ? last : 0, inwards = atEnd ? -1 : 1;
  for (const int side : {0, 1}) {
    int widest = 0;  // there it leans most
    for (int k = 1; k <= last; ++k)
      if (std::fabs(drafts.EvalLean(side, points[k])) > std::fabs(drafts.EvalLean(side, points[widest]))) widest = k;
    const double lean = drafts.EvalLean(side, points[widest]);
    const auto isBehind = [&](const double* x) { return lean * drafts.EvalLean(side, x) < 0; };
    int inner = end;
    while (inner != widest && isBehind(points[inner])) inner += inwards;
    if (std::fabs(lean) <= tolerance_.Resolution() || inner == end) continue;
    double x[kUnknowns], tangent[kUnknowns], found[kUnknowns], way[kUnknowns], parts[2] = {0, 1};
    const VekTrackCutter cutter = GetCutter();
    bool isFound = false;
    for (int k = 0; k < kHalvings; ++k) {
      const double part = std::midpoint(parts[0], parts[1]);
      if (!cutter.EvalBetween(points[inner], points[inner - inwards], part, x, tangent)) break;
      parts[isBehind(x)] = part;
      isFound = true, std::copy_n(x, kUnknowns, found), std::copy_n(tangent, kUnknowns, way);
    }
    if (!isFound) continue;
    for (double& speed : way) speed *= -inwards;
    double moved = 0;  // from the last section before it
    for (const int i : {0, 1, 2})
      moved = std::max(moved, (sides_.EvalPoint(i, found) - sides_.EvalPoint(i, points[inner])).Norm());
    if (moved > tolerance_.Resolution())
      inner -= inwards, points.ReplacePoint(inner, found), points.ReplaceVector(inner, way);
    return track.Shorten(atEnd ? 0 : inner, atEnd ? inner : last);
  }
}

// Drafts longer than twice the size of what they leave are of no use.
template <int Params>
void VekDraftBothSidesComputer<Params>::RemoveFarEnds() {
  constexpr int kIsFar = 7;
  std::vector<bool> areUnwanted;
  for (VekBlendTrack& track : tracks_) {
    VekMathSetOfPointsNDWithVectors& points = *track.points;
    const auto isFar = [&](int k) {
      const VekMathVector point = sides_.EvalPoint(2, points[k]);
      return std::max((sides_.EvalPoint(0, points[k]) - point).Norm(),
                      (sides_.EvalPoint(1, points[k]) - point).Norm()) > 2 * reach_;
    };
    for (; points.GetNumberOfPoints() > 0 && isFar(0); points.RemovePoint(0))
      track.startCode = kIsFar, track.startDiagnostic = VekMathStopByUserConstraint;
    for (; points.GetNumberOfPoints() > 0 && isFar(points.GetNumberOfPoints() - 1);
         points.RemovePoint(points.GetNumberOfPoints() - 1))
      track.endCode = kIsFar, track.endDiagnostic = VekMathStopByUserConstraint;
    areUnwanted.push_back(points.GetNumberOfPoints() < 2);
  }
  RemoveTracks(areUnwanted);
}

// From a point lines under a stationary angle lead to several places of a wavy curve. Of all drafts on one side of a
// place of the first curve those are wanted whose angles are nearest to the least ones.
template <int Params>
void VekDraftBothSidesComputer<Params>::KeepLeastAngles() {
  const auto evalAside = [this, drafts = MakeFormula()](const double* x) {
    const double aside = drafts.EvalLean(0, x);
    return std::fabs(aside) <= tolerance_.Resolution() ? 0 : aside;
  };
  RemoveOutdone(
      0,
      [this](const double* x) {
        return (std::fabs(x[kAngles]) + std::fabs(x[kAngles + 1])) * reach_ / tolerance_.Scale();
      },
      [&](const double* a, const double* b) { return evalAside(a) * evalAside(b) >= 0; });
}

// Where drafts are upright for a moment some marches go on and others end: then one runs along a part of another. And
// between two places of one curve each draft may be the first one.
template <int Params>
void VekDraftBothSidesComputer<Params>::RemoveRepeated() {
  const bool isOneCurve = Params == 1 && supports_[0].curve == supports_[1].curve;
  VekTrackTable table(*this, *system_, tolerance_);
  table.Complete(tracks_);
  std::vector<bool> areUnwanted(tracks_.size());
  for (size_t i = 0; i < tracks_.size(); ++i) {
    const VekMathSetOfPointsND& own = *tracks_[i].points;
    table.VisitHolding(own[table[i].inner[0]], [&](size_t j) {
      if (i != j && !areUnwanted[i] && !areUnwanted[j])
        areUnwanted[i] = table.GetComparison().IsPart(extendedDomain_, own, *tracks_[j].points);
    });
    if (!isOneCurve) continue;
    double x[kUnknowns];
    std::copy_n(own[own.GetNumberOfPoints() / 2], kUnknowns, x);
    std::swap(x[0], x[1]), std::swap(x[kAngles], x[kAngles + 1]);
    table.VisitHolding(x, [&](size_t j) {
      if (j < i && !areUnwanted[i] && !areUnwanted[j])
        areUnwanted[i] = system_->IsContaining(extendedDomain_, *tracks_[j].points, x) != 0;
    });
  }
  RemoveTracks(areUnwanted);
}

template <int Params>
bool VekDraftBothSidesComputer<Params>::IsFirstGiven() const {
  return drafts_.GetMixingFunctionType() != VekDraftBothSidesTool::Ideal;
}

template class VekDraftBothSidesComputer<1>;
template class VekDraftBothSidesComputer<2>;

#include "VekHoldCurveComputer.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>

#include "VekBlendStartSystem.h"
#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMathBox.h"
#include "VekPlacesInSpace.h"
#include "VekSideSamples.h"
#include "VekSpinePlaces.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"

// At so many places of the curve blends are searched in any case.
constexpr int kAlong = 32;
constexpr double kBesideLimit = 10;  // resolutions: so far behind a limit of the sections marches begin

// Radii are as large as the curve is long, about, or as far away from the surface.
static double MeasureSize(const VekBlendInput& input) {
  const VekConnectSupport &held = input.supports[0], &other = input.supports[1];
  const VekMathBox box = held.curve->GetBoundingBox(held.curve->GetLimits());
  VekMathPoint low, high;
  box.GetLow(low), box.GetHigh(high);
  double size = std::max(low.DistanceTo(high), held.curve->GetToleranceObject().Resolution());
  if (other.surface) {
    VekCrvParam middle;
    middle.SetParam(0.5, held.curve->GetLimits());
    const std::unique_ptr<VekDistanceMinPtSur> nearest(VekCreateDistanceMin(
        input.factory, input.configuration, held.curve->EvalPoint(middle), other.surface, 1, VekSkillRunNow));
    size = std::max(size, nearest->GetDistance());
  }
  return size;
}

VekHoldCurveComputer::VekHoldCurveComputer(const VekBlendLayout& layout, const VekBlendInput& input)
    : VekConnectComputer(layout, input), radius_{MeasureSize(input)} {}

VekHoldCurveComputer::~VekHoldCurveComputer() = default;

bool VekHoldCurveComputer::ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x,
                                      double& param, bool& isUnmoved) {
  if (on || layout_.spine < 0 || support < 0 || support >= sides_.GetNumber() || !sides_[support].GetCurve())
    return VekConnectComputer::ReportInit(on, limits, support, x, param, isUnmoved);
  return ReportInitTo(param, limits, support, x, isUnmoved);
}

std::unique_ptr<VekConnectEquation> VekHoldCurveComputer::CreateSearchEquation() const { return nullptr; }

// Smaller sections are closed, larger ones are no longer circles.
void VekHoldCurveComputer::SetupDomain() {
  constexpr double kLeastPart = 0.1;  // of the resolution
  VekConnectComputer::SetupDomain();
  search_ = CreateSearchEquation();
  if (VekBoundConditions bound = BoundSearchConditions())
    cells_ = std::make_unique<VekPlaceSearch>(configuration_, *search_, sides_, std::move(bound), tolerance_);
  sections_ = BoundSections();
  if (!HasRadius()) return;
  for (VekMathIntervalND* const domain : {&domain_, &extendedDomain_})
    domain->SetInterval(dimension_ - 1,
                        {radius_.Find(kLeastPart * tolerance_.Resolution()), radius_.Find(factory_->GetMaxRadius())});
}

void VekHoldCurveComputer::FindOnSpines(double* x) const {
  VekConnectComputer::FindOnSpines(x);
  if (layout_.spine < 0) return;
  double& place = x[layout_.spine];
  place = VekFindSectionPlace(sides_[GetNumberOfSupports()], spineLimits_, place, sides_.EvalPoint(0, x),
                              sides_.EvalPoint(1, x), tolerance_);
}

// All conditions are linear in the radius.
void VekHoldCurveComputer::CompleteUnknowns(double* x) const {
  if (!HasRadius()) return;
  double none[kVekUnknowns], whole[kVekUnknowns], along = 0, square = 0;
  x[dimension_ - 1] = 0, system_->Eval(x, none);
  x[dimension_ - 1] = radius_.size, system_->Eval(x, whole);
  for (int i = 0; i + 1 < dimension_; ++i)
    along -= none[i] * (whole[i] - none[i]), square += (whole[i] - none[i]) * (whole[i] - none[i]);
  if (square > 0) x[dimension_ - 1] *= along / square;
}

void VekHoldCurveComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  VekMathSetOfPointsND found(dimension_);
  for (int k = 0; k < sides_.GetParam(GetNumberOfSupports()); ++k)
    for (const double end : FindEnds(k, domain)) FindPlaces(k, {end}, domain, found);
  for (int k = 0; k < found.GetNumberOfPoints(); ++k)
    if (IsGoodStart(found[k])) starts.AddPoint(found[k]), KeepStart(kBySystems, found[k]);
}

void VekHoldCurveComputer::FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  const VekMathIntervalND box = GetSearchDomain(domain, -1);
  VekMathSetOfPointsND all(box.GetDimension()), found(dimension_);
  if (!FindAll(box, all)) FindAlong(domain, found);
  AddSolutions(all, domain, found);
  // Places side by side reach the same limit: one of them tries.
  const double near = kBesideLimit * tolerance_.Resolution();
  std::vector<Contacts> tried;
  VekPlacesInSpace onSurface;
  const auto isTried = [&](const Contacts& place) {
    bool isKnown = false;
    onSurface.VisitNear(place[1], near, [&](size_t i) {
      isKnown = isKnown || (place[1].DistanceTo(tried[i][1]) <= near && place[0].DistanceTo(tried[i][0]) <= near);
    });
    if (!isKnown) tried.push_back(place), onSurface.Add(place[1]);
    return isKnown;
  };
  for (int k = 0; k < found.GetNumberOfPoints(); ++k) {
    double x[kVekUnknowns];
    found.GetPoint(k, x);
    if (IsGoodStart(x) || (!isTried(GetContacts(x)) && MoveInside(domain, x))) places.AddPoint(x);
  }
}

// Searches at many values of the parameters: a blend that passes none of them is missed.
void VekHoldCurveComputer::FindAlong(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  const int across = HasRadius() ? 0 : 4;  // chamfers may be long on the surface that are short along the curve
  const auto find = [&](int unknown, int count) {
    const VekMathInterval whole = domain.GetInterval(unknown);
    std::vector<double> values;
    for (int k = 0; k < count; ++k) values.push_back(whole.GetMin() + (k + 0.5) / count * whole.Length());
    if (count > 0) FindPlaces(unknown, values, domain, places);
  };
  const int supports = sides_.GetParam(GetNumberOfSupports());
  for (int unknown = 0; unknown < supports; ++unknown) find(unknown, unknown == 0 ? kAlong : across);
  // Each arc of the curve, and each patch of the surface, may have a blend of its own. What the places above lead to
  // comes first.
  const std::vector<int> samples = CountSamples(domain, kAsNeeded);
  if (const int along = *std::max_element(samples.begin(), samples.begin() + supports); along > kAlong) find(0, along);
  if (const std::vector<double> more = SpreadOverShortParts(domain, samples); !more.empty())
    FindPlaces(0, more, domain, places);
}

// Evenly spread places miss a notch, which may hold a whole blend. Returns places of the curve in its short arcs, and
// beside the short patches or arcs of the other support.
std::vector<double> VekHoldCurveComputer::SpreadOverShortParts(const VekMathIntervalND& domain,
                                                               const std::vector<int>& samples) const {
  constexpr int kAcross = 4;
  const auto findShort = [&](int i, int k) {
    const int own = sides_.GetParam(i) + k, steps = std::max(kAlong, samples[size_t(own)]);
    const VekMathInterval range = domain.GetInterval(own);
    const std::vector<double> all = VekSpreadOverSide(sides_[i], k, range, steps), even = VekSpreadEvenly(range, steps);
    std::vector<double> inside;
    std::set_difference(all.begin(), all.end(), even.begin(), even.end(), std::back_inserter(inside));
    return inside;
  };
  std::vector<double> along = findShort(0, 0);
  for (int k = 0; k < sides_[1].GetNumberOfParams(); ++k) {
    const std::vector<double> inside = findShort(1, k);
    if (inside.empty()) continue;
    std::vector<double> across;
    if (sides_[1].GetSurface()) across = VekSpreadEvenly(domain.GetInterval(sides_.GetParam(1) + 1 - k), kAcross);
    const VekSideSamples curve(sides_[0], VekSpreadOverSide(sides_[0], 0, domain.GetInterval(0), kAlong), {}),
        other(sides_[1], k == 0 ? inside : across, k == 0 ? across : inside);
    for (const VekSideSamples::Place& place : other.places)
      for (const double t : curve.FindPlanesThrough(place.P)) along.push_back(t);
  }
  std::sort(along.begin(), along.end());
  const auto isSame = [this](double a, double b) { return b - a <= tolerance_.Epsg(); };
  along.erase(std::unique(along.begin(), along.end(), isSame), along.end());
  return along;
}

// Beside a blend the equations may have further solutions that are no blend. Moves from there to a place behind the
// limit.
bool VekHoldCurveComputer::MoveInside(const VekMathIntervalND& domain, double* x) const {
  constexpr double kNear = 0.25;  // of the curve: from farther away a limit is hardly ever reached
  int border;
  double allowed;
  system_->EvalConstraint(x, allowed);
  if (allowed < -kNear * radius_.size || system_->SolveOnConstraint_Public(domain, x, border) != VekMathOK)
    return false;
  double tangent[kVekUnknowns], beside[kVekUnknowns], speeds[kVekUnknowns], square = 0;
  if (system_->EvalTangent(x, tangent) != VekMathOK) return false;
  sides_.FindSpeeds(x, dimension_, speeds);
  for (int k = 0; k < dimension_; ++k) square += std::pow(tangent[k] * speeds[k], 2);
  const double inside = kBesideLimit * tolerance_.Resolution() / std::sqrt(square);
  for (const double step : {inside, -inside}) {
    double offset = 0;
    for (int k = 0; k < dimension_; ++k) beside[k] = x[k] + step * tangent[k], offset -= tangent[k] * beside[k];
    if (system_->SolveOnHyperPlane(domain, tangent, offset, beside) != VekMathOK || !IsGoodStart(beside)) continue;
    std::copy_n(beside, dimension_, x);
    return true;
  }
  return false;
}

// For a search of places where an unknown has one value; -1: of whole solutions.
VekMathIntervalND VekHoldCurveComputer::GetSearchDomain(const VekMathIntervalND& domain, int unknown) const {
  VekMathIntervalND box((search_ ? *search_ : *system_).GetNumberOfUnknowns());
  for (int k = 0; k < box.GetDimension(); ++k) box.SetInterval(k, domain.GetInterval(k));
  // Leaves out the poles: where a surface faces the curve's face, all places of the curve meet the equations.
  for (int k = sides_.GetParam(1); k < sides_.GetParam(2) && unknown != 0; ++k)
    if (const std::vector<double> ends = FindEnds(k, domain); k != unknown) box.SetInterval(k, {ends[0], ends[1]});
  return box;
}

void VekHoldCurveComputer::FindPlaces(int unknown, const std::vector<double>& values, const VekMathIntervalND& domain,
                                      VekMathSetOfPointsND& places) const {
  VekConnectEquation& equation = search_ ? *search_ : *system_;
  const VekMathIntervalND box = GetSearchDomain(domain, unknown);
  VekMathSetOfPointsND found(box.GetDimension());
  const auto search = [&](const std::vector<double>& at) {
    if (FindAtOnce(unknown, at, box, found)) return;
    if (at.size() <= kAlong)
      for (const double value : at) FindBySamples(equation, unknown, value, box, found);
    // Samples take long: what more values add counts only where places are isolated.
    for (auto first = at.begin(); at.size() > kAlong && first != at.end();) {
      const auto last = first + std::min<std::ptrdiff_t>(kAlong, at.end() - first);
      FindAtOnce(unknown, {first, last}, box, found), first = last;
    }
  };
  if (unknown == 0)
    search(values);
  else
    for (const double value : values) search({value});
  AddSolutions(found, domain, places);
}

// Adds the unknowns that the search did without.
void VekHoldCurveComputer::AddSolutions(const VekMathSetOfPointsND& found, const VekMathIntervalND& domain,
                                        VekMathSetOfPointsND& places) const {
  for (int n = 0; n < found.GetNumberOfPoints(); ++n) {
    double x[kVekUnknowns] = {};
    found.GetPoint(n, x);
    if (search_) CompleteUnknowns(x);
    if (domain.ContainsPoint(x) && IsSolution(x)) places.AddPoint(x);
  }
}

bool VekHoldCurveComputer::FindAtOnce(int unknown, const std::vector<double>& values, const VekMathIntervalND& domain,
                                      VekMathSetOfPointsND& places) const {
  return cells_ && cells_->Find(unknown, values, domain, places);
}

bool VekHoldCurveComputer::FindAll(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  return cells_ && sections_ && cells_->FindAll(sections_, domain, places);
}

void VekHoldCurveComputer::FindBySamples(VekConnectEquation& equation, int unknown, double value,
                                         const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  VekBlendStartSystem system(configuration_, equation, unknown, value, tolerance_);
  system.SetEasySolver(unknown == 0);  // what is lost at one place of the curve is found at the next
  std::vector<int> samples = CountSamples(domain);
  if (unknown > 0 || layout_.spine < 0) return system.FindStarts(domain, samples, places);
  samples[size_t(layout_.spine)] = 2;
  VekMathIntervalND box = domain;
  for (const VekMathInterval& stretch : FindOnSpine(equation, value, domain)) {
    box.SetInterval(layout_.spine, stretch);
    system.FindStarts(box, samples, places);
  }
}

// The last condition contains only the spine and the curve, so only stretches where it changes its sign count.
std::vector<VekMathInterval> VekHoldCurveComputer::FindOnSpine(VekConnectEquation& equation, double t,
                                                               const VekMathIntervalND& domain) const {
  constexpr int kStretches = 32;
  const VekMathInterval spine = domain.GetInterval(layout_.spine);
  std::vector<VekMathInterval> stretches;
  double x[kVekUnknowns], f[kVekUnknowns], last = 0;
  for (int k = 0; k < domain.GetDimension(); ++k) x[k] = domain.GetInterval(k).Middle();
  x[0] = t;
  for (int k = 0; k <= kStretches; ++k) {
    x[layout_.spine] = spine.GetMin() + spine.Length() * k / kStretches;
    equation.Eval(x, f);
    const double now = f[domain.GetDimension() - 2];
    // What lies between two stretches belongs to the first.
    if (k > 0 && (last * now < 0 || now == 0 || (k == 1 && last == 0)))
      stretches.emplace_back(x[layout_.spine] - spine.Length() / kStretches, x[layout_.spine]);
    last = now;
  }
  return stretches;
}

bool VekHoldCurveComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  return VekConnectComputer::CheckLength(track) &&
         (HasInputInit() || (FindRest(track) != VekBlendFirstRests && !IsTurningRound(track)));
}

// Copies of round surfaces are not quite round: there a place that has sections all around moves a little with them.
bool VekHoldCurveComputer::IsTurningRound(const VekMathSetOfPointsND& track) const {
  constexpr double kNear = 10;    // resolutions, by which the place moves at most
  constexpr double kRound = 100;  // times as far moves the other end
  double farthest[2] = {0, 0};
  for (int k = 1; k < track.GetNumberOfPoints(); ++k)
    for (int i = 0; i < 2; ++i)
      farthest[i] = std::max(farthest[i], (sides_.EvalPoint(i, track[k]) - sides_.EvalPoint(i, track[0])).Norm());
  return farthest[0] <= kNear * tolerance_.Resolution() && farthest[1] >= kRound * farthest[0];
}

// Whether a track has a part in a box, be it between two of its points.
static bool IsPassing(const VekMathSetOfPointsND& track, const VekMathIntervalND& box) {
  double way[kVekUnknowns], crossings[2];
  int faces[2];
  for (int k = 0; k < track.GetNumberOfPoints(); ++k) {
    if (box.ContainsPoint(track[k])) return true;
    if (k == 0) continue;
    std::transform(track[k], track[k] + track.GetDimension(), track[k - 1], way, std::minus<>());
    if (box.Intersection(track[k - 1], way, crossings, faces) == 2 && crossings[0] <= 1 && crossings[1] >= 0)
      return true;
  }
  return false;
}

void VekHoldCurveComputer::FinishTracks() {
  if (HasInputInit()) return;
  // Tracks that miss the part of the surface that the caller needs do not compete with the others.
  std::vector<bool> areBeside(tracks_.size());
  for (size_t i = 0; i < tracks_.size() && supports_[1].hasMaxLimits; ++i)
    areBeside[i] = !IsPassing(*tracks_[i].points, exactDomain_);
  RemoveTracks(areBeside);
  RemoveOutdone(0, [this](const double* x) { return (sides_.EvalPoint(0, x) - sides_.EvalPoint(1, x)).Norm(); });
}

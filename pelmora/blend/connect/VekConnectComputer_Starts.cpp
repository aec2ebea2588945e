// Where the unknowns may lie, and where marches begin.

#include <algorithm>
#include <cmath>

#include "VekBallSearch.h"
#include "VekBlendStartSystem.h"
#include "VekBlendTurnSystem.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekEdgeStart.h"
#include "VekFormulaBreaks.h"
#include "VekMathChord.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekNearestOnSpine.h"
#include "VekOzmVersionLevels.h"
#include "VekPlaceSearch.h"
#include "VekSoftwareConfiguration.h"
#include "VekSpineLaw.h"
#include "VekStartTest.h"
#include "VekSurface.h"
#include "VekSurfaceDomainTools.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRaiseInput.h"

namespace {

constexpr int kMostSamples = 48, kSamplesOfStretch = 4;

VekMathInterval GetLimits(const VekCrvLimits& limits, double scale) {
  return {limits.GetLowParam() * scale, limits.GetHighParam() * scale};
}

VekMathInterval GetLimits(const VekSurLimits& limits, int k) {
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  return {low[k], high[k]};
}

// Counts the stretches of a curve that have a formula of their own. Each half turn of the curve counts as one, too.
int CountStretches(const VekBlendSide& side, const VekMathInterval& range) {
  constexpr size_t kPlaces = 32, kMostPlaces = 1 << 20;
  constexpr double kFar = 0.5;  // turn between two places: a coil needs more of them to be measured
  constexpr double kUneven = 0.618;
  std::vector<double> breaks;
  side.AddFormulaBreaks(range.GetMin(), range.GetMax(), breaks);
  const auto measureTurn = [&](size_t places) {
    double turned = 0;
    VekMathVector last;
    for (size_t k = 0; k <= places; ++k) {
      // Uneven steps: after whole turns a coil seems to be straight.
      const double at = double(k) + kUneven * std::fmod(kUneven * double(k), 1);
      VekMathVector c[2];
      side.EvalCurve(std::lerp(range.GetMin(), range.GetMax(), std::min(1., at / double(places))), c, 1);
      if (k > 0) turned += last.GetAngleTo(c[1]);
      last = c[1];
    }
    return turned;
  };
  size_t places = kPlaces;
  double turned = measureTurn(places);
  while (turned > kFar * double(places) && places > breaks.size() && places < kMostPlaces)
    turned = measureTurn(places *= 2);
  return std::max(static_cast<int>(breaks.size()) + 1, static_cast<int>(std::ceil(turned / VekPI - 0.5)));
}

// The same of a surface along u (0) or v (1).
int CountPatches(const VekSurface& surface, int k, const VekMathInterval& range) {
  std::vector<VekSurLine> lines;
  surface.FindLines(lines);
  int count = 1;
  for (const VekSurLine& line : lines) {
    if ((line.a == 0) != (k == 1)) continue;
    const double at = line.c / (k == 1 ? line.b : line.a);
    if (at > range.GetMin() && at < range.GetMax()) ++count;
  }
  return count;
}

// How far a point lies outside a box, summed over its coordinates.
double DistanceOutside(const VekMathIntervalND& box, const double* x) {
  double sum = 0;
  for (int k = 0; k < box.GetDimension(); ++k) sum += std::max({0.0, box.GetMin(k) - x[k], x[k] - box.GetMax(k)});
  return sum;
}

}  // namespace

void VekConnectComputer::SetupRun() {
  tracks_.clear();
  lostPlaces_.Reset();
  current_ = -1;
  ownDomain_.reset();
  SetupDomain();
  exactDomain_ = extendedDomain_;
  for (int i = 0; i < GetNumberOfSupports(); ++i) {
    const int param = sides_.GetParam(i);
    if (sides_[i].GetSurface()) {
      exactDomain_.SetInterval(param, GetLimits(supports_[i].GetMaxSurLimits(), 0));
      exactDomain_.SetInterval(param + 1, GetLimits(supports_[i].GetMaxSurLimits(), 1));
    } else if (sides_[i].GetCurve()) {
      exactDomain_.SetInterval(param, GetLimits(supports_[i].GetMaxCrvLimits(), sides_[i].GetParamScale()));
    }
  }
  FindCreases();
  MakeEquation();
  CompleteInputInits();
}

void VekConnectComputer::MakeEquation() {
  constexpr double kShoulder = 0.25;  // of a stretch, at each end: a size hardly varies there yet
  system_ = CreateEquation(1);
  double lengths[kVekUnknowns];
  FindLengths(lengths);
  system_->SetLengths(lengths);
  std::vector<VekConnectEquation::Stretch> stretches;
  for (int side = 0; side < sides_.GetNumber(); ++side) {
    const std::vector<VekMathInterval> varying = FindVaryingStretches(side);
    if (varying.empty()) continue;
    const double scale = sides_[side].GetParamScale();
    double low, high;
    sides_[side].GetCurve()->GetMaxLimits().GetExtremities(low, high);
    for (const VekMathInterval& stretch : varying)
      for (int turn = 0; turn <= (sides_[side].GetCurve()->IsClosed() ? 1 : 0); ++turn) {
        const double start = stretch.GetMin() + turn * (high - low), shoulder = kShoulder * stretch.Length();
        stretches.push_back(
            {sides_.GetParam(side), (start + shoulder) * scale, (start + stretch.Length() - shoulder) * scale});
      }
  }
  system_->Watch(std::move(stretches));
  system_->Watch(creases_);
  VekPassedPatches patches;
  for (int i = 0; i < sides_.GetNumber(); ++i) {
    std::vector<VekSurLine> lines;
    if (const VekSurface* const surface = sides_[i].GetSurface()) {
      surface->FindLines(lines);
    } else if (const VekCurve* const curve = sides_[i].GetCurve()) {
      const VekMathInterval whole = GetLimits(curve->GetMaxLimits(), sides_[i].GetParamScale());
      std::vector<double> places;
      sides_[i].AddFormulaBreaks(whole.GetMin(), whole.GetMax(), places);
      for (const double place : places) lines.push_back({1, 0, place});
    }
    patches.Add(sides_.GetParam(i), lines);
  }
  system_->Watch(std::move(patches));
}

std::vector<VekMathInterval> VekConnectComputer::FindVaryingStretches(int side) const {
  std::vector<VekMathInterval> varying;
  for (const Law& law : laws_) {
    if (law.side != side) continue;
    const std::vector<VekMathInterval> own = law.size->FindVaryingStretches();
    varying.insert(varying.end(), own.begin(), own.end());
  }
  return varying;
}

// Of the supports, where they jump by more than the resolution as seen from the blend.
void VekConnectComputer::FindCreases() {
  creases_.clear();
  for (int i = 0; i < GetNumberOfSupports(); ++i) {
    const VekSurface* const surface = sides_[i].GetSurface();
    if (!surface || surface->GetContinuityAcrossPatches() > 0) continue;
    const int param = sides_.GetParam(i);
    const VekSurLimits limits(extendedDomain_.GetMin(param), extendedDomain_.GetMin(param + 1),
                              extendedDomain_.GetMax(param), extendedDomain_.GetMax(param + 1),
                              surface->GetParamReference());
    for (const VekCrease& crease : VekSurfaceFeatures(*surface, limits).FindCreasesOfNormal(GetReach()))
      creases_.push_back({param + crease.k, crease.value});
  }
}

// A marked support may be used beyond its limits, as far as it does not fold.
void VekConnectComputer::SetupDomain() {
  for (int i = 0; i < sides_.GetNumber(); ++i) {
    const int param = sides_.GetParam(i);
    const bool isSupport = i < GetNumberOfSupports(), isMarked = isSupport && supports_[i].marked;
    if (const VekCurve* const curve = sides_[i].GetCurve()) {
      const double scale = sides_[i].GetParamScale();
      const VekCrvLimits limits = isSupport ? supports_[i].GetCrvLimits() : GetSpineLimits(i);
      domain_.SetInterval(param, GetLimits(limits, scale));
      extendedDomain_.SetInterval(param,
                                  isMarked ? GetLimits(curve->GetMaxLimits(), scale) : domain_.GetInterval(param));
      if (isSupport && supports_[i].marked & VekConnectSupport::kFixedStart)
        extendedDomain_.SetMin(param, domain_.GetMin(param));
      if (isSupport && supports_[i].marked & VekConnectSupport::kFixedEnd)
        extendedDomain_.SetMax(param, domain_.GetMax(param));
    } else if (VekSurface* const surface = supports_[i].surface) {
      const VekSurLimits limits = supports_[i].GetSurLimits();
      VekSurLimits valid = isMarked ? surface->GetMaxLimits() : limits;
      VekSurParam middle;
      middle.SetParam(0.5, 0.5, limits);
      if (isMarked) GetSurfaceValidMaxBox(factory_, surface, middle, valid, nullptr, 0, configuration_);
      for (int k = 0; k < 2; ++k) {
        const VekMathInterval own = GetLimits(limits, k), most = GetLimits(valid, k);
        domain_.SetInterval(param + k, own);
        extendedDomain_.SetMin(param + k, std::min(own.GetMin(), most.GetMin()));
        extendedDomain_.SetMax(param + k, std::max(own.GetMax(), most.GetMax()));
      }
    }
  }
}

// --- The caller's starts

int VekConnectComputer::GetNumberOfGiven() const {
  return layout_.centre >= 0 && layout_.centre < dimension_ ? dimension_ : sides_.GetNumberOfParams();
}

void VekConnectComputer::CompleteFrom(int known, double* x) const {
  if (known < sides_.GetNumberOfParams()) FindOnSpines(x);
  if (sides_.GetNumberOfParams() < dimension_) CompleteUnknowns(x);
}

void VekConnectComputer::FindOnSpines(double* x) const {
  const VekMathVector middle = (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5;
  for (int i = GetNumberOfSupports(); i < sides_.GetNumber(); ++i)
    x[sides_.GetParam(i)] = FindNearestOnSpine(i, middle);
}

double VekConnectComputer::FindNearestOnSpine(int side, const VekMathVector& point) const {
  std::unique_ptr<const VekNearestOnSpine>& nearest = onSpines_[side - GetNumberOfSupports()];
  if (!nearest || !nearest->IsWithin(GetSpineLimits(side)))
    nearest = std::make_unique<const VekNearestOnSpine>(sides_[side], GetSpineLimits(side));
  return nearest->Find(point);
}

void VekConnectComputer::CompleteInputInits() {
  starts_.Reset();
  if (inputInits_ && inputInits_->GetDimension() < sides_.GetParam(GetNumberOfSupports()))
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekMathSetOfPointsND", "SetStartingPoints", "VekConnect");
  for (int k = 0; inputInits_ && k < inputInits_->GetNumberOfPoints(); ++k) {
    double x[kVekUnknowns] = {};
    inputInits_->GetPoint(k, x);
    sides_.ToSides(x);
    if (const int known = std::min(inputInits_->GetDimension(), GetNumberOfGiven()); known < dimension_)
      CompleteFrom(known, x);
    if (!IsSolution(x)) CorrectStart(x);
    starts_.AddPoint(x);
  }
}

void VekConnectComputer::Complete(std::vector<double>& place) const {
  const int known = static_cast<int>(place.size());
  if (known >= dimension_) return;
  place.resize(static_cast<size_t>(dimension_));
  sides_.ToSides(place.data());
  CompleteFrom(known, place.data());
  sides_.ToSupports(place.data());
}

// False when there are none, or only one that is no solution.
bool VekConnectComputer::UseInputInits(VekMathSetOfPointsND& starts) {
  if (!HasInputInit()) return false;
  if (starts_.GetNumberOfPoints() == 1 && !IsSolution(starts_[0])) return false;
  for (int k = 0; k < starts_.GetNumberOfPoints(); ++k) WidenDomains(starts_[k]);
  starts.AddSet(starts_, 0);
  return true;
}

// At a pole of a support no march begins. When the only start is there, all blends are marched, and the one through it
// is kept.
void VekConnectComputer::SearchBesideInput(VekMathSetOfPointsND& starts) {
  if (!HasInputInit() || starts_.GetNumberOfPoints() != 1 || GetStartTest().HasRegularNormals(starts_[0]) ||
      GetOzmLevel(configuration_, "VekConstantFillet::Run") < VekOzmVersionLevel_ConstantFillet_SingularInputInit)
    return;
  starts.Reset();
  MarchAll(starts);
  const Contacts given = GetContacts(starts_[0]);
  const auto passesBy = [&](const VekBlendTrack& track) {
    Contacts last = GetContacts((*track.points)[0]);
    for (int k = 1; k < track.points->GetNumberOfPoints(); ++k) {
      const Contacts next = GetContacts((*track.points)[k]);
      double farthest = 0;
      for (size_t i = 0; i < next.size(); ++i)
        farthest = std::max(farthest, VekDistanceToChord(given[i] - last[i], next[i] - last[i]));
      last = next;
      if (farthest <= kVekOffChord * tolerance_.Resolution()) return true;
    }
    return false;
  };
  if (std::any_of(tracks_.begin(), tracks_.end(), passesBy))
    std::erase_if(tracks_, [&](const VekBlendTrack& track) { return !passesBy(track); });
}

// False when there is none, or it is no solution within the accuracy of a march: then the search decides.
bool VekConnectComputer::UseExactTrack() {
  if (!exactTrack_) return false;
  const int count = exactTrack_->GetNumberOfPoints();
  for (int k = 0; k < count; ++k) {
    const double* const x = (*exactTrack_)[k];
    double f[kVekUnknowns], norm, allowed;
    system_->Eval(x, f), system_->EvalConstraint(x, allowed);
    if (!system_->IsNull(x, f, norm, nullptr) || norm > 0 || allowed < 0) return false;
  }
  const Contacts contacts = GetContacts((*exactTrack_)[count / 2]);
  if (contacts[0].DistanceTo(contacts[1]) <= tolerance_.Resolution()) return true;  // the supports are as good as one
  for (int k = 0; k < count; ++k) WidenDomains((*exactTrack_)[k]);
  KeepStart(kBySystems, (*exactTrack_)[0]);
  VekBlendTrack track;
  track.rest = FindRest(*exactTrack_);
  track.points = std::move(exactTrack_);
  tracks_.push_back(std::move(track));
  return true;
}

// --- The search

// Blends that end do so on a border of a support. The others are closed inside: beside a common edge they count only
// when callers say so.
void VekConnectComputer::MarchAll(VekMathSetOfPointsND& starts) {
  bool isBlocked = false;
  InParts([&] {
    atPoles_.Reset();
    if (MarchSections(starts)) return MarchAtPoles(starts);
    VekMathSetOfPointsND found(dimension_);
    FindStarts(domain_, found);
    isBlocked = MarchBlocked(found, true);
    const size_t known = tracks_.size();
    if (!isBlocked && found.GetNumberOfPoints() > 0) March(found), RemoveRepeats(known);
    starts.AddSet(found, 0);
    if (!isBlocked) MarchAtPoles(starts);
    if (!isBlocked) MarchInside(starts);
  });
  if (commonEdge_ && !researchLoop_) {
    std::erase_if(tracks_, [](const auto& track) { return track.startDiagnostic == VekMathStopByStartingPoint; });
    if (tracks_.empty()) starts.Reset();
  }
  if (RollsAlongEdges()) MarchBehindFaces();
  if (!isBlocked && starts.GetNumberOfPoints() == 0 && relaxDomain_) MarchFromOutside(starts);
}

void VekConnectComputer::MarchBehindFaces() {
  for (size_t done = 0; done < tracks_.size();) {
    VekMathSetOfPointsND behind(dimension_);
    for (; done < tracks_.size(); ++done)
      for (const bool atEnd : {false, true}) AddBehindFace(tracks_[done], atEnd, behind);
    if (behind.GetNumberOfPoints() > 0) InParts([&] { March(behind); });
    done = RemoveRepeats(done);
  }
}

// The ball still touches the face there. The start lies as far behind as it takes to leave it.
void VekConnectComputer::AddBehindFace(const VekBlendTrack& track, bool atEnd, VekMathSetOfPointsND& starts) const {
  constexpr double kNearest = 10, kFarthest = 1000;  // in resolutions
  if ((atEnd ? track.endCode : track.startCode) == 0) return;
  const VekMathSetOfPointsNDWithVectors& points = *track.points;
  double x[kVekUnknowns], way[kVekUnknowns], speeds[kVekUnknowns], beside[kVekUnknowns], square = 0;
  points.GetPointWithVector(atEnd ? points.GetNumberOfPoints() - 1 : 0, x, way);
  sides_.FindSpeeds(x, dimension_, speeds);
  for (int k = 0; k < dimension_; ++k) square += std::pow(way[k] * speeds[k], 2);
  for (double aside = kNearest; aside < kFarthest && square > 0; aside *= 2) {
    const double step = (atEnd ? aside : -aside) * tolerance_.Resolution() / std::sqrt(square);
    for (int k = 0; k < dimension_; ++k) beside[k] = x[k] + way[k] * step;
    if (!domain_.ContainsPoint(beside, tolerance_.Epsg())) return;
    if (!MoveAcross(beside)) continue;
    system_->KeepSides(points[points.GetNumberOfPoints() / 2]);
    if (system_->IsOnKeptSides(beside) || system_->GetEndCode(beside) != 0) continue;
    starts.AddPoint(beside);
    return;
  }
}

// Nothing inside the limits: the nearest start of the whole supports counts, and the domain grows to hold it.
void VekConnectComputer::MarchFromOutside(VekMathSetOfPointsND& starts) {
  VekMathIntervalND everywhere = domain_;
  for (int i = 0; i < GetNumberOfSupports(); ++i)
    for (int k = 0; sides_[i].GetSurface() && k < 2; ++k)
      everywhere.SetInterval(sides_.GetParam(i) + k, GetLimits(sides_[i].GetSurface()->GetLimits(), k));
  VekMathSetOfPointsND all(dimension_);
  const auto collect = [&](const double* x, VekSectionSearch&) { return IsGoodStart(x) && (all.AddPoint(x), true); };
  if ((!commonEdge_ || !ComputeInitOnCommonEdge(everywhere, onCommonEdge_, all)) && !VisitSections(everywhere, collect))
    FindStarts(everywhere, all);
  if (all.GetNumberOfPoints() == 0) FindInnerStarts(everywhere, all);
  if (all.GetNumberOfPoints() == 0) return;
  int best = 0;
  for (int k = 1; k < all.GetNumberOfPoints(); ++k)
    if (DistanceOutside(domain_, all[k]) < DistanceOutside(domain_, all[best])) best = k;
  starts.AddPoint(all[best]);
  WidenDomains(starts[0]);
  March(starts);
}

// Each stretch between kinks of the curves by itself.
void VekConnectComputer::InParts(const std::function<void()>& march) {
  std::vector<int> curves;
  for (int i = 0; i < GetNumberOfSupports(); ++i)
    if (sides_[i].GetCurve()) curves.push_back(i);
  const VekMathIntervalND domain = domain_, extendedDomain = extendedDomain_;
  std::vector<VekMathIntervalND> parts[2] = {{domain}, {extendedDomain}};
  // At its kinks a blend leaps.
  for (const int i : curves)
    for (std::vector<VekMathIntervalND>& boxes : parts) CutAtKinks(i, 10 * tolerance_.Epsg(), boxes);
  if (parts[0].size() == 1) return march();
  for (size_t k = 0; k < parts[0].size(); ++k) {
    domain_ = parts[0][k], extendedDomain_ = parts[1][k];
    march();
  }
  domain_ = domain, extendedDomain_ = extendedDomain;
}

void VekConnectComputer::CutAtKinks(int side, double aside, std::vector<VekMathIntervalND>& boxes) const {
  const std::vector<double> ends = CutAtKinks(side, aside);
  const int param = sides_.GetParam(side);
  std::vector<VekMathIntervalND> cut;
  cut.reserve(boxes.size() * ends.size() / 2);
  for (const VekMathIntervalND& box : boxes)
    for (size_t k = 0; k < ends.size(); k += 2) {
      cut.push_back(box);
      if (k > 0) cut.back().SetMin(param, ends[k]);
      if (k + 2 < ends.size()) cut.back().SetMax(param, ends[k + 1]);
    }
  boxes = std::move(cut);
}

// The ends of the stretches between kinks, two each. They stand a hair beside these.
std::vector<double> VekConnectComputer::CutAtKinks(int side, double aside) const {
  const int param = sides_.GetParam(side);
  const double low = domain_.GetMin(param), high = domain_.GetMax(param);
  std::vector<double> kinks = FindKinks(side), ends = {low};
  std::sort(kinks.begin(), kinks.end());
  for (const double kink : kinks)
    if (kink - aside > ends.back() && kink + aside < high) ends.push_back(kink - aside), ends.push_back(kink + aside);
  ends.push_back(high);
  return ends;
}

std::vector<double> VekConnectComputer::FindKinks(int side) const {
  const double aside = 10 * tolerance_.Epsg(), scale = sides_[side].GetParamScale();
  const VekMathInterval range = domain_.GetInterval(sides_.GetParam(side));
  std::vector<double> borders, kinks;
  VekAddFormulaBreaks(sides_[side].GetCurve(), range.GetMin() / scale, range.GetMax() / scale, borders);
  for (const double border : borders) {
    VekMathVector before[4], behind[4];
    sides_[side].EvalCurve(border * scale - aside, before), sides_[side].EvalCurve(border * scale + aside, behind);
    // What the curve turns between both places is no kink: for a long reach that would be much.
    before[1] += before[2] * aside, behind[1] -= behind[2] * aside;
    if ((before[1] / before[1].Norm() - behind[1] / behind[1].Norm()).Norm() * GetReach() > tolerance_.Resolution())
      kinks.push_back(border * scale);
  }
  for (const Law& law : laws_)
    for (const double corner :
         law.side == side ? law.size->FindCorners(tolerance_.AngularTolerance() * scale) : std::vector<double>())
      kinks.push_back(corner * scale);
  return kinks;
}

// Of one parameter of a side.
int VekConnectComputer::CountStretchesIn(const VekMathIntervalND& domain, int side, int k) const {
  const VekMathInterval range = domain.GetInterval(sides_.GetParam(side) + k);
  return sides_[side].GetCurve() ? CountStretches(sides_[side], range)
                                 : CountPatches(*sides_[side].GetSurface(), k, range);
}

// How many samples a search needs in each unknown: every stretch with a formula of its own must get some. Each unknown
// adds a dimension to the search, so their product is limited. Kinds that may need more cut the domain first.
std::vector<int> VekConnectComputer::CountSamples(const VekMathIntervalND& domain, int most) const {
  constexpr int kLeast = 8, kForSizes = 3;
  constexpr double kMostCells = 14000;  // a cell takes two samples
  if (most == 0) {
    most = std::max(kLeast, 2 * static_cast<int>(std::pow(kMostCells, 1. / (dimension_ - 1))));
    if (dimension_ > 2) most = std::min(most, kMostSamples);
  }
  // The equation is nearly linear in the sizes.
  std::vector<int> samples(static_cast<size_t>(dimension_), kForSizes);
  for (int i = 0; i < sides_.GetNumber(); ++i)
    for (int k = 0; k < sides_[i].GetNumberOfParams(); ++k)
      samples[size_t(sides_.GetParam(i) + k)] =
          std::clamp(kSamplesOfStretch * CountStretchesIn(domain, i, k), kLeast, most);
  return samples;
}

std::vector<VekMathIntervalND> VekConnectComputer::CutForSamples(
    const VekMathIntervalND& domain, const std::function<bool(VekMathIntervalND&)>& narrow) const {
  std::vector<VekMathIntervalND> parts, waiting = {domain};
  // Up to a sample for each stretch the domain stays whole. Its parts get as many as they need.
  int enough = kMostSamples;
  while (!waiting.empty()) {
    VekMathInterruption::Check();
    VekMathIntervalND part = waiting.back();
    waiting.pop_back();
    if (!narrow(part)) continue;
    int most = enough, unknown = -1;
    for (int i = 0; i < GetNumberOfSupports(); ++i)
      for (int k = 0; k < sides_[i].GetNumberOfParams(); ++k)
        if (const int count = CountStretchesIn(part, i, k); count > most)
          most = count, unknown = sides_.GetParam(i) + k;
    if (unknown < 0) {
      parts.push_back(part);
      continue;
    }
    enough = kMostSamples / kSamplesOfStretch;
    const double middle = part.GetInterval(unknown).Middle();
    waiting.push_back(part), waiting.back().SetMin(unknown, middle);
    waiting.push_back(part), waiting.back().SetMax(unknown, middle);
  }
  return parts;
}

std::unique_ptr<VekPlaceSearch> VekConnectComputer::CreatePlaceSearch() const { return nullptr; }

void VekConnectComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  const std::vector<int> samples = CountSamples(domain);
  const std::unique_ptr<VekPlaceSearch> cells = CreatePlaceSearch();
  const bool isCentreUnknown = layout_.centre >= 0 && layout_.centre < dimension_;
  for (int k = 0; k < (isCentreUnknown ? sides_.GetNumberOfParams() : dimension_); ++k)
    for (const double end : FindEnds(k, domain)) {
      VekMathSetOfPointsND found(dimension_);
      if (!cells || !cells->Find(k, {end}, domain, found))
        VekBlendStartSystem(configuration_, *system_, k, end, tolerance_).FindStarts(domain, samples, found);
      for (int n = 0; n < found.GetNumberOfPoints(); ++n)
        if (IsGoodStart(found[n])) starts.AddPoint(found[n]), KeepStart(kBySystems, found[n]);
    }
}

// Blends also end at creases of a support: on both sides. At a pole no march begins: there the line beside it counts.
std::vector<double> VekConnectComputer::FindEnds(int unknown, const VekMathIntervalND& domain) const {
  constexpr double kBesidePole = 0.01, kMostOfWidth = 1e-3;  // the first one as a part of the reach
  std::vector<double> ends = {domain.GetMin(unknown), domain.GetMax(unknown)};
  for (int i = 0; i < GetNumberOfSupports(); ++i) {
    const VekSurface* const surface = sides_[i].GetSurface();
    const int param = sides_.GetParam(i), k = unknown - param;
    if (!surface || k < 0 || k > 1) continue;
    const VekSurfaceFeatures features(*surface,
                                      VekSurLimits(domain.GetMin(param), domain.GetMin(param + 1), domain.GetMax(param),
                                                   domain.GetMax(param + 1), surface->GetParamReference()));
    for (const bool isHigh : {false, true})
      if (features.IsPole(k, isHigh))
        ends[isHigh] = features.GetBesidePole(k, isHigh, kBesidePole * GetReach(), kMostOfWidth);
    for (const VekCrease& crease : features.FindCreasesOfNormal(GetReach()))
      if (crease.k == k)
        for (const double aside : {-10 * tolerance_.Epsg(), 10 * tolerance_.Epsg()})
          ends.push_back(crease.value + aside);
  }
  return ends;
}

// On a blend that is closed inside every unknown turns back. Between two surfaces such a blend goes round a line where
// they meet.
void VekConnectComputer::FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  if (GetNumberOfSupports() != 2 || !sides_[0].GetSurface() || !sides_[1].GetSurface()) {
    VekBlendTurnSystem(configuration_, *system_, 0, tolerance_).FindTurns(domain, CountSamples(domain), places);
    return;
  }
  const double hair = 1e-3 * GetReach();  // as good as none
  const VekEdgeStart start = GetEdgeStart(domain);
  VekMathSetOfPointsND meetings(4);
  VekBallSearch(sides_[0], sides_[1], hair, hair, domain).Run(meetings);
  for (int k = 0; k < meetings.GetNumberOfPoints(); ++k) {
    double x[kVekUnknowns];
    if (start.GrowFromPlace(meetings[k], nullptr, nullptr, x)) places.AddPoint(x);
  }
}

// Of all places found inside, those count that begin a new track.
void VekConnectComputer::MarchInside(VekMathSetOfPointsND& starts) {
  VekMathSetOfPointsND inside(dimension_);
  FindInnerStarts(domain_, inside);
  for (int k = inside.GetNumberOfPoints() - 1; k >= 0; --k) {
    if (!domain_.ContainsPoint(inside[k], tolerance_.Epsg())) {
      lostPlaces_.AddPoint(inside[k]), inside.RemovePoint(k);
      continue;
    }
    if (IsGoodStart(inside[k])) continue;
    double x[kVekUnknowns];
    inside.GetPoint(k, x);
    if (StepAside(x))
      inside.ReplacePoint(k, x);
    else
      inside.RemovePoint(k);
  }
  if (inside.GetNumberOfPoints() == 0) return;
  const size_t known = tracks_.size();
  March(inside);
  for (size_t i = RemoveRepeats(known); i < tracks_.size(); ++i)
    if (const double* const start = KeepInnerStart(tracks_[i], inside)) starts.AddPoint(start);
}

// In a bend that is as round as the ball, the ball stands still for a moment while its contact runs on along the edge.
// A march cannot begin there. Moves x a little way along the edge.
bool VekConnectComputer::StepAside(double* x) const {
  constexpr double kAside = 0.01, kStill = 1e-6;  // the first one in reaches
  double tangent[kVekUnknowns], lengths[kVekUnknowns], beside[kVekUnknowns];
  if (system_->EvalTangent(x, tangent) != VekMathOK) return false;
  FindLengths(lengths);
  for (int i = 0; i < GetNumberOfSupports(); ++i) {
    const int own = sides_.GetParam(i);
    bool isStill = sides_[i].GetCurve() != nullptr;
    for (int k = 0; k < dimension_ && isStill; ++k)
      isStill = k == own || std::fabs(tangent[k] * lengths[k]) <= kStill * std::fabs(tangent[own] * lengths[own]);
    if (!isStill) continue;
    for (const double way : {kAside, -kAside}) {
      std::copy_n(x, dimension_, beside);
      beside[own] += way * GetReach() / lengths[own];
      if (!MoveAcross(beside)) continue;
      std::copy_n(beside, dimension_, x);
      return true;
    }
  }
  return false;
}

VekStartTest VekConnectComputer::GetStartTest() const { return {*system_, sides_, tolerance_}; }

bool VekConnectComputer::IsGoodStart(const double* x) const {
  double allowed;
  system_->KeepSides(x);
  system_->EvalConstraint(x, allowed);
  // A march along an edge may come over from the other side.
  return allowed >= 0 && !system_->IsSingularPoint(x) && GetStartTest().HasRegularNormals(x) &&
         (RollsAlongEdges() || system_->IsOnWantedSide(x));
}

bool VekConnectComputer::FindStartNear(double* x) {
  SetupRun();
  sides_.ToSides(x);
  const bool isFound = MoveAcross(x) && system_->IsOnWantedSide(x);
  sides_.ToSupports(x);
  return isFound;
}

bool VekConnectComputer::MoveAcross(double* x) const {
  double tangent[kVekUnknowns], offset = 0;
  if (system_->EvalTangent(x, tangent) != VekMathOK) return false;
  for (int k = 0; k < dimension_; ++k) offset -= tangent[k] * x[k];
  return system_->SolveSafeOnHyperPlane(domain_, tangent, offset, x) == VekMathOK && IsGoodStart(x);
}

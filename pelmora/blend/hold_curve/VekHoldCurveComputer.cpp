#include "VekHoldCurveComputer.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBlendStartSystem.h"
#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMathBox.h"
#include "VekTolerance.h"

static double MeasureSize(const VekConnectSupport& support) {
  VekMathBox box;
  support.curve->GetBoundingBox(support.GetCrvLimits(), box);
  VekMathPoint low, high;
  box.GetLow(low), box.GetHigh(high);
  return std::max(low.DistanceTo(high), support.curve->GetToleranceObject().Resolution());
}

VekHoldCurveComputer::VekHoldCurveComputer(const VekBlendLayout& layout, const VekBlendInput& input)
    : VekConnectComputer(layout, input), radius_{MeasureSize(input.supports[0])} {}

// Smaller sections are closed, larger ones no circles any more.
void VekHoldCurveComputer::SetupDomain() {
  constexpr double kLeastPart = 0.1;  // of the resolution
  VekConnectComputer::SetupDomain();
  if (!HasRadius()) return;
  for (VekMathIntervalND* const domain : {&domain_, &extendedDomain_})
    domain->SetInterval(dimension_ - 1,
                        {radius_.Find(kLeastPart * tolerance_.Resolution()), radius_.Find(factory_->GetMaxRadius())});
}

// All conditions are linear in it.
void VekHoldCurveComputer::CompleteUnknowns(double* x) const {
  if (!HasRadius()) return;
  double none[VekMathImplicitSystem::kMaxUnknowns], whole[VekMathImplicitSystem::kMaxUnknowns], along = 0, square = 0;
  x[dimension_ - 1] = 0, system_->Eval(x, none);
  x[dimension_ - 1] = radius_.size, system_->Eval(x, whole);
  for (int i = 0; i + 1 < dimension_; ++i)
    along -= none[i] * (whole[i] - none[i]), square += (whole[i] - none[i]) * (whole[i] - none[i]);
  if (square > 0) x[dimension_ - 1] *= along / square;
}

void VekHoldCurveComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  VekMathSetOfPointsND found(dimension_);
  for (const double t : {domain.GetMin(0), domain.GetMax(0)}) FindPlacesAt(t, domain, found);
  for (int k = 0; k < found.GetNumberOfPoints(); ++k)
    if (IsGoodStart(found[k])) starts.AddPoint(found[k]), KeepStart(kBySystems, found[k]);
  for (int k = 1; k < sides_.GetParam(GetNumberOfSupports()); ++k) FindStartsOnBorders(k, domain, starts);
}

void VekHoldCurveComputer::FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  constexpr int kPlaces = 32;
  const VekMathInterval curve = domain.GetInterval(0);
  VekMathSetOfPointsND found(dimension_);
  for (int k = 0; k < kPlaces; ++k) FindPlacesAt(curve.GetMin() + (k + 0.5) / kPlaces * curve.Length(), domain, found);
  for (int k = 0; k < found.GetNumberOfPoints(); ++k) {
    double x[VekMathImplicitSystem::kMaxUnknowns];
    found.GetPoint(k, x);
    if (IsGoodStart(x) || MoveInside(domain, x)) places.AddPoint(x);
  }
}

// Beside a blend the equations may be met by more, which is none: from there, to a place behind the limit.
bool VekHoldCurveComputer::MoveInside(const VekMathIntervalND& domain, double* x) const {
  const double kInside = 10 * tolerance_.Resolution();
  int border;
  if (system_->SolveOnConstraint_Public(domain, x, border) != VekMathOK) return false;
  double tangent[VekMathImplicitSystem::kMaxUnknowns], beside[VekMathImplicitSystem::kMaxUnknowns];
  if (system_->EvalTangent(x, tangent) != VekMathOK) return false;
  for (const double step : {kInside, -kInside}) {
    double offset = 0;
    for (int k = 0; k < dimension_; ++k) beside[k] = x[k] + step * tangent[k], offset -= tangent[k] * beside[k];
    if (system_->SolveOnHyperPlane(domain, tangent, offset, beside) != VekMathOK || !IsGoodStart(beside)) continue;
    std::copy_n(beside, dimension_, x);
    return true;
  }
  return false;
}

void VekHoldCurveComputer::FindPlacesAt(double t, VekMathIntervalND domain, VekMathSetOfPointsND& places) const {
  std::vector<int> samples = CountSamples(domain);
  VekBlendStartSystem system(configuration_, *system_, 0, t, tolerance_);
  system.SetEasySolver(1);  // what is lost at one place is found at the next
  if (layout_.spine < 0) return system.FindStarts(domain, samples, places);
  // The last condition ties the spine to the curve alone: only stretches where it changes its sign count.
  constexpr int kStretches = 32;
  const VekMathInterval spine = domain.GetInterval(layout_.spine);
  samples[size_t(layout_.spine)] = 2;
  double x[VekMathImplicitSystem::kMaxUnknowns], f[VekMathImplicitSystem::kMaxUnknowns], last = 0;
  for (int k = 0; k < dimension_; ++k) x[k] = domain.GetInterval(k).Middle();
  x[0] = t;
  const auto isKnown = [&](const double* place) {
    for (int n = 0; n < places.GetNumberOfPoints(); ++n)
      if (std::equal(place, place + dimension_, places[n],
                     [this](double a, double b) { return std::fabs(a - b) <= 10 * tolerance_.Epsg(); }))
        return true;
    return false;
  };
  for (int k = 0; k <= kStretches; ++k) {
    x[layout_.spine] = spine.GetMin() + spine.Length() * k / kStretches;
    system_->Eval(x, f);
    const double now = f[dimension_ - 2];
    if (k > 0 && last * now <= 0) {
      domain.SetInterval(layout_.spine, {x[layout_.spine] - spine.Length() / kStretches, x[layout_.spine]});
      VekMathSetOfPointsND found(dimension_);
      system.FindStarts(domain, samples, found);
      for (int n = 0; n < found.GetNumberOfPoints(); ++n)  // between two stretches both find a place
        if (!isKnown(found[n])) places.AddPoint(found[n]);
    }
    last = now;
  }
}

double VekHoldCurveComputer::MeasureWidth(const double* x) const {
  return (sides_.EvalPoint(0, x) - sides_.EvalPoint(1, x)).Norm();
}

// Whether others are narrower at every place that the track has.
bool VekHoldCurveComputer::IsOutdone(size_t track) const {
  const VekMathSetOfPointsND& own = *tracks_[track].points;
  double x[VekMathImplicitSystem::kMaxUnknowns], y[VekMathImplicitSystem::kMaxUnknowns];
  for (int k = 1; k < own.GetNumberOfPoints(); ++k) {
    for (int c = 0; c < dimension_; ++c) x[c] = std::midpoint(own[k - 1][c], own[k][c]);
    const double width = MeasureWidth(x) - tolerance_.Resolution();
    bool isOutdone = false;
    for (size_t i = 0; i < tracks_.size() && !isOutdone; ++i) {
      const VekMathSetOfPointsND& other = *tracks_[i].points;
      for (int n = 1; n < other.GetNumberOfPoints() && i != track && !isOutdone; ++n) {
        const double before = x[0] - other[n - 1][0], behind = x[0] - other[n][0];
        if (before * behind > 0 || before == behind) continue;
        for (int c = 0; c < dimension_; ++c) y[c] = std::lerp(other[n - 1][c], other[n][c], before / (before - behind));
        isOutdone = MeasureWidth(y) < width;
      }
    }
    if (!isOutdone) return false;
  }
  return true;
}

void VekHoldCurveComputer::FinishTracks() {
  if (HasInputInit()) return;
  std::vector<size_t> unwanted;
  for (size_t i = tracks_.size(); i-- > 0;)
    if (IsOutdone(i)) unwanted.push_back(i);
  for (const size_t i : unwanted) {
    tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i));
    if (initTrack_ == static_cast<int>(i)) initTrack_ = initIndex_ = -1;
    if (initTrack_ > static_cast<int>(i)) --initTrack_;
  }
}

#include "VekHoldCurveComputer.h"

#include <algorithm>
#include <cmath>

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
  for (const double t : {domain.GetMin(0), domain.GetMax(0)}) {
    VekMathSetOfPointsND found(dimension_);
    FindPlacesAt(t, domain, found);
    for (int k = 0; k < found.GetNumberOfPoints(); ++k)
      if (IsGoodStart(found[k])) starts.AddPoint(found[k]), KeepStart(kBySystems, found[k]);
  }
}

void VekHoldCurveComputer::FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  constexpr int kPlaces = 32;
  const VekMathInterval curve = domain.GetInterval(0);
  for (int k = 0; k < kPlaces; ++k) FindPlacesAt(curve.GetMin() + (k + 0.5) / kPlaces * curve.Length(), domain, places);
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

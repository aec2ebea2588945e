#include "VekHoldCurveComputer.h"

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
  return low.DistanceTo(high);
}

VekHoldCurveComputer::VekHoldCurveComputer(const VekBlendLayout& layout, const VekBlendInput& input)
    : VekConnectComputer(layout, input), radius_{MeasureSize(input.supports[0])} {}

// Smaller sections are closed, larger ones no circles any more.
void VekHoldCurveComputer::SetupDomain() {
  constexpr double kLeastPart = 0.1;  // of the resolution
  VekConnectComputer::SetupDomain();
  for (VekMathIntervalND* const domain : {&domain_, &extendedDomain_})
    domain->SetInterval(dimension_ - 1,
                        {radius_.Find(kLeastPart * tolerance_.Resolution()), radius_.Find(factory_->GetMaxRadius())});
}

void VekHoldCurveComputer::FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  constexpr int kPlaces = 16;
  const VekMathInterval curve = domain.GetInterval(0);
  for (int k = 0; k < kPlaces; ++k)
    VekBlendStartSystem(configuration_, *system_, 0, curve.GetMin() + (k + 0.5) / kPlaces * curve.Length(), tolerance_)
        .FindStarts(domain, CountSamples(domain), places);
}

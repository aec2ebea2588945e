/*
 * Finds the least or greatest value of one coordinate over a set of limited curves. Run takes the
 * arcs within the limits one by one, searches the coordinate function of each and tests its ends
 * as well. The best value, its curve and its parameter are kept in members, from which
 * GetPointSolution hands out the curve and the parameter after a run. SetSearch changes what is
 * sought, so that another Run can search the same curves again.
 */
#include "pelmora/distance/VekExtremumCoordCrv.h"

#include <cmath>

#include "MinimizeFunctionX.h"
#include "VekArcParts.h"
#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekLocked.h"
#include "VekMathAttrString.h"
#include "VekMathAttributeNames.h"
#include "VekMathBox.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekReportIf.h"
#include "VekSearchAttributes.h"
#include "pelmora/framework/VekRequireFinite.h"

VekExtremumCoordCrv::VekExtremumCoordCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekCurve* const* curves, int numberOfCurves, const VekCrvLimits* limits,
                                         Direction direction, MinMax kind)
    : curves_(curves),
      configuration_(configuration),
      factory_(factory),
      limits_(limits),
      numberOfCurves_(numberOfCurves),
      direction_(direction),
      kind_(kind) {}

void VekExtremumCoordCrv::SetSearch(Direction direction, MinMax kind) { direction_ = direction, kind_ = kind; }

void VekExtremumCoordCrv::GetPointSolution(int& curve, VekCrvParam& param) const { curve = curve_, param = param_; }

int VekExtremumCoordCrv::Run() {
  if (VekReportIf(!factory_ || (numberOfCurves_ > 0 && !(curves_ && limits_)))) return 0;
  // The limits of all curves are tested before any search starts. A null curve is passed over,
  // here as below.
  for (int i = 0; i < numberOfCurves_; ++i)
    if (curves_[i] && !VekIsFinite(limits_[i]))
      VekRaiseInput(VekGeoOpeInputError::InvalidImplementation, "VekCrvLimits", "VekExtremumCoordCrv");
  VekSearchAttributes search(factory_->GetToleranceObject(), 1);
  VekMathAttrString best(AttrFunctionXAbsoluteExtremum);
  search.list.AddAttribute(best);
  // Turns the search for a greatest value into one for a least: of 3 and 7, -7 is less than -3, so
  // 7 is kept.
  const double sign = kind_ == Minimum ? 1 : -1;
  double least = HUGE_VAL;  // of sign * coordinate
  for (int i = 0; i < numberOfCurves_; ++i) {
    const VekCurve* const curve = curves_[i];
    if (!curve || limits_[i].IsEmpty()) continue;
    const VekLocked<const VekCurve> lock(curve);
    for (const auto& [arc, from, to] : VekGetArcParts(*curve, limits_[i])) {
      const VekMathFunctionX* xyz[3];
      curve->GetArcEquation(arc, xyz[0], xyz[1], xyz[2]);
      const VekMathFunctionX& coordinate = *xyz[direction_];
      VekMathSetOfPointsND places(1);
      const VekMathInterval arcInterval(from, to);
      if (kind_ == Minimum)
        MinimizeFunctionX(coordinate, arcInterval, places, &search.list, configuration_.Get());
      else
        MaximizeFunctionX(coordinate, arcInterval, places, &search.list, configuration_.Get());
      // The best value may lie at an end of the arc, where the function need not be stationary.
      places.AddPoint(&from), places.AddPoint(&to);
      for (int k = 0; k < places.GetNumberOfPoints(); ++k) {
        const double value = coordinate.Eval(places[k][0]);
        // Of equal values the first one stays, and a NaN never gets in.
        if (!(sign * value < least)) continue;
        least = sign * value;
        coordinate_ = value, curve_ = i;
        curve->CreateParam(places[k][0], arc, param_);
      }
    }
  }
  return 0;
}

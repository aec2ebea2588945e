#include <algorithm>
#include <cmath>

#include "VekGeoFactory.h"
#include "VekMathAttrList.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathAttrTolObject.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekMinAngleFunction.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "pelmora/framework/VekGeoUtility.h"

VekBoolean VekGeoUtility::FindMinimalAngle(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekPCurve* pcurve1, const VekCrvLimits& limits1,
                                           const VekPCurve* pcurve2, const VekCrvLimits& limits2, VekCrvParam& param1,
                                           VekCrvParam& param2) {
  if (VekReportIf(!factory || !pcurve1 || !pcurve2)) return 0;
  const VekTolerance& tolerance = factory->GetToleranceObject();
  const VekMinAngleFunction angle(pcurve1, limits1, pcurve2, limits2);
  VekMathAttrTolObject withTolerance(tolerance);
  VekMathAttrScaleOption withoutScale(0, 0);  // a cosine of a parameter that is already divided by the scale
  VekMathAttrList attributes;
  attributes.AddAttribute(withTolerance);
  attributes.AddAttribute(withoutScale);

  // The second curve may end a little earlier than the first: the search keeps away from the ends, and a maximum that
  // it finds next to one belongs to the end itself.
  const double margin = VekMathh3;
  const double low = limits1.GetLowParam() / tolerance.Scale(), high = limits1.GetHighParam() / tolerance.Scale();
  if (high - low < 2 * margin) return 0;
  VekMathSetOfPointsND maxima(1);
  angle.Maximize(VekMathInterval(low + margin, high - margin), maxima, &attributes, configuration);
  if (maxima.GetNumberOfPoints() != 1) return 0;
  double t = maxima[0][0];
  const double relative = VekGetDefaultTolerance().RelativeEpsilon();
  for (const double end : {low, high})
    if (std::fabs(t - end) <= std::max(std::fabs(end), std::fabs(t)) * relative + margin) {
      t = end;
      break;
    }
  angle.ComputeParams(t, param1, param2);
  return 1;
}

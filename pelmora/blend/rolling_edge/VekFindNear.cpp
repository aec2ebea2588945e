#include "VekFindNear.h"

#include "VekBlendSide.h"
#include "VekCurve.h"
#include "VekMathBox.h"
#include "VekSurface.h"

bool VekFindNear(const VekBlendSide& curve, const VekBlendSide& surface, double distance, VekMathIntervalND& domain) {
  constexpr double kPart = 0.25;  // of what is left of an unknown that is cut off at once
  constexpr double kLong =
      50;  // a curve is cut when it is that many distances long: many boxes cost as much as a search
  constexpr int kMostRounds = 200;
  const auto getBox = [&](const VekMathIntervalND& of, bool isCurve) {
    VekMathBox box;
    const double scale = curve.GetParamScale();
    if (isCurve)
      curve.GetCurve()->GetBoundingBox(VekCrvLimits(curve.GetCurve()->CreateParam(of.GetMin(0) / scale),
                                                    curve.GetCurve()->CreateParam(of.GetMax(0) / scale)),
                                       box);
    else
      surface.GetSurface()->GetBoundingBox(VekSurLimits(of.GetMin(1), of.GetMin(2), of.GetMax(1), of.GetMax(2),
                                                        surface.GetSurface()->GetParamReference()),
                                           box);
    return box;
  };
  VekMathBox boxes[2] = {getBox(domain, true), getBox(domain, false)};
  const auto isFar = [&](const VekMathBox& a, const VekMathBox& b) {
    return a.SquareDistanceTo(b) > distance * distance;
  };
  if (isFar(boxes[0], boxes[1])) return false;
  bool isNarrower = true;
  for (int round = 0; isNarrower && round < kMostRounds; ++round) {
    isNarrower = false;
    VekMathPoint corners[2];
    boxes[0].GetLow(corners[0]), boxes[0].GetHigh(corners[1]);
    for (int k = corners[0].DistanceTo(corners[1]) > kLong * distance ? 0 : 1; k < 3; ++k)
      for (const bool atEnd : {false, true}) {
        const double low = domain.GetMin(k), high = domain.GetMax(k),
                     cut = atEnd ? high - kPart * (high - low) : low + kPart * (high - low);
        VekMathIntervalND part = domain;
        part.SetInterval(k, atEnd ? VekMathInterval(cut, high) : VekMathInterval(low, cut));
        if (!(low < high) || !isFar(getBox(part, k == 0), boxes[k == 0])) continue;
        domain.SetInterval(k, atEnd ? VekMathInterval(low, cut) : VekMathInterval(cut, high));
        boxes[k != 0] = getBox(domain, k == 0);
        isNarrower = true;
      }
  }
  return true;
}

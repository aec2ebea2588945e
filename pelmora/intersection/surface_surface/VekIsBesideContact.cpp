/*
 * Looks for a contact curve that runs along the given tangent near a place, with the surfaces
 * touching in between.
 */
#include "VekIsBesideContact.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekMathSetOfPointsND.h"
#include "VekSurSurPair.h"

bool VekIsBesideContact(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves, const double* x,
                        const double* tangent, double most) {
  constexpr double kLeastStep = 100, kAlong = 0.1;  // in resolutions; the sine of an angle
  return std::ranges::any_of(curves, [&](const VekSurSurCurveRef& curve) {
    if (!curve->IsContact()) return false;
    const VekMathSetOfPointsND& track = *curve->GetDefinitionPoints();
    double foot[4], ahead[4], there[4];
    const double away = pair.FindFoot(track, x, foot), step = std::max(away, kLeastStep * pair.resolution);
    return away <= most && pair.KeepsTouching(x, foot) && std::ranges::any_of(std::array{1., -1.}, [&](double sense) {
             // The probe goes as far as the line is away, but at least 100 resolutions. Over 100,
             // the distance may change by 10. One sense is enough, so the line may end here.
             for (int k = 0; k < 4; ++k) ahead[k] = x[k] + sense * step / pair.ComputeLength(tangent) * tangent[k];
             return std::fabs(pair.FindFoot(track, ahead, there) - away) <= kAlong * step;
           });
  });
}

#include <algorithm>
#include <cmath>

#include "VekMathChord.h"
#include "VekMathConstants.h"
#include "VekMathPoint.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoUtility.h"

namespace {

constexpr int kLines = 10;

// One iso line across the limits: whether it is straight within the resolution, and whether the normal keeps its
// direction along it.
struct IsoLine {
  bool isStraight = true, keepsNormal = true;

  IsoLine(const VekSurface& surface, const VekSurLimits& limits, VekIsoParameter kind, double ratio, int samples) {
    const VekTolerance& tolerance = surface.GetToleranceObject();
    const auto at = [&](double along) {
      VekSurParam param;
      kind == VekIsoU ? param.SetParam(ratio, along, limits) : param.SetParam(along, ratio, limits);
      return param;
    };
    const VekMathPoint start = surface.EvalPoint(at(0));
    const VekMathVector chord = surface.EvalPoint(at(1)) - start;
    VekMathVector first;
    bool hasFirst = false;
    for (int i = 0; i <= samples; ++i) {
      const VekSurParam param = at(static_cast<double>(i) / samples);
      const VekMathVector offset = surface.EvalPoint(param) - start;
      if (VekDistanceToChord(offset, chord) > tolerance.Resolution()) isStraight = false;
      VekMathVector normal;
      if (!surface.EvalNormal(param, normal)) continue;
      if (!hasFirst) first = normal, hasFirst = true;
      if ((normal ^ first).Norm() > tolerance.AngularTolerance()) keepsNormal = false;
    }
  }
};

}  // namespace

// A surface unrolls exactly when it is swept by straight lines along each of which its normal is constant.
VekBoolean VekGeoUtility::IsDevelopableSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               VekSurface* surface) {
  if (!factory || !configuration || !surface) {
    VekOzmnull();
    return 0;
  }
  const VekSurface* const shape = surface->GetRepresentation();
  for (const unsigned type : {VekPlaneType, VekConeType, VekCylinderType, VekTabulatedCylinderType})
    if (shape->IsATypeOf(type)) return 1;
  if (shape->IsATypeOf(VekCanonicalSurfaceType)) return 0;  // sphere and torus
  // Ruled surfaces between two tracks count as developable whatever their shape is.
  if (shape->IsATypeOf(VekGenericRuledSurfaceType) &&
      GetOzmLevel(configuration, "VekGeoUtility::IsDevelopableSurface") >=
          VekOzmVersionLevel_DraftAddRemovePlanarSmoothCovering)
    return 1;

  const VekSurLimits limits = surface->GetLimits();
  int patches[2];
  surface->GetNumberOfPatches(patches[0], patches[1]);
  for (const VekIsoParameter kind : {VekIsoU, VekIsoV}) {
    const int samples = 5 * std::max(1, patches[kind == VekIsoU ? 1 : 0]);
    bool isSwept = true;
    // Chebyshev nodes: close to the borders, and at no regular steps.
    for (int k = 0; k < kLines && isSwept; ++k) {
      const double ratio = 0.5 * (1 - std::cos((2 * k + 1) * VekPI / (2 * kLines)));
      const IsoLine line(*surface, limits, kind, ratio, samples);
      isSwept = line.isStraight && line.keepsNormal;
    }
    if (isSwept) return 1;
  }
  return 0;
}

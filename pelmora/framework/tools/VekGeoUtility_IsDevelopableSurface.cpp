#include <algorithm>
#include <cmath>

#include "VekMathChord.h"
#include "VekMathConstants.h"
#include "VekMathPoint.h"
#include "VekOzmVersionLevels.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoUtility.h"

namespace {

constexpr int kLines = 10, kPlacesOfLine = 5;

// One iso line across the limits: whether it is straight within the resolution, and whether the normal keeps its
// direction along it.
struct IsoLine {
  bool isStraight = true, keepsNormal = true;

  IsoLine(const VekSurface& surface, VekIsoParameter kind, double value, const std::vector<double>& places) {
    const VekTolerance& tolerance = surface.GetToleranceObject();
    const auto at = [&](double along) {
      return kind == VekIsoU ? surface.CreateParam(value, along) : surface.CreateParam(along, value);
    };
    const VekMathPoint start = surface.EvalPoint(at(places.front()));
    const VekMathVector chord = surface.EvalPoint(at(places.back())) - start;
    VekMathVector first;
    bool hasFirst = false;
    for (const double place : places) {
      const VekSurParam param = at(place);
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
  if (VekReportIf(!factory || !configuration || !surface)) return 0;
  const VekSurface* const shape = surface->GetRepresentation();
  for (const unsigned type : {VekPlaneType, VekConeType, VekCylinderType, VekTabulatedCylinderType})
    if (shape->IsATypeOf(type)) return 1;
  if (shape->IsATypeOf(VekCanonicalSurfaceType)) return 0;  // sphere and torus
  // Ruled surfaces between two tracks count as developable whatever their shape is.
  if (shape->IsATypeOf(VekGenericRuledSurfaceType) &&
      GetOzmLevel(configuration, "VekGeoUtility::IsDevelopableSurface") >=
          VekOzmVersionLevel_DraftAddRemovePlanarSmoothCovering)
    return 1;

  double low[2], high[2];
  surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  for (const VekIsoParameter kind : {VekIsoU, VekIsoV}) {
    const int held = kind == VekIsoU ? 0 : 1, running = 1 - held;
    const std::vector<double> along = VekSpreadOverArcs(surface, running, low[running], high[running], kPlacesOfLine);
    std::vector<double> lines = VekSpreadOverArcs(surface, held, low[held], high[held], kLines);
    constexpr double kBeside = 0.006;  // of the width: a border may be a point
    lines.front() = std::lerp(low[held], high[held], kBeside), lines.back() = std::lerp(high[held], low[held], kBeside);
    if (std::all_of(lines.begin(), lines.end(), [&](double value) {
          const IsoLine line(*surface, kind, value, along);
          return line.isStraight && line.keepsNormal;
        }))
      return 1;
  }
  return 0;
}

/*
 * Builds small geometry that marks the ends of a curve or the borders of a surface within given
 * limits. For a curve, CreateBoundingOnCurve picks one size and has CreateBoundingCone place a
 * cone at both ends; for a surface, four lines join the corners of the limits. Results are set to
 * null first, so they stay null when an argument is missing.
 */
#include "pelmora/curve_tools/VekCreateBounding.h"

#include <algorithm>

#include "VekCone.h"
#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekPLine.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "pelmora/mass/VekMassProperties1D.h"

void CreateBoundingCone(VekGeoFactory* factory, VekCurve* curve, const VekCrvParam& param, double length, int sense,
                        VekGeometry*& cone) {
  cone = nullptr;
  if (VekReportMissing(factory, curve)) return;
  // With sense 1 the vector runs against the curve, out of its start; with -1 it runs along it,
  // out of its end.
  const VekMathVector outwards = curve->EvalFirstDeriv(param) * (-sense * length);
  VekMathVector first, second;
  VekMathFrameOf(outwards, first, second);
  VekMathAxis axis;
  if (axis.Set(curve->EvalPoint(param), first, second, outwards) != 0) return;
  cone = factory->CreateCone(axis, 0, 65 * VekDegreeToRadian, 0, Vek2PI, length / 20, length);
}

void CreateBoundingOnCurve(VekGeoFactory* factory, VekCurve* curve, const VekCrvLimits& limits, VekGeometry*& start,
                           VekGeometry*& end) {
  start = end = nullptr;
  if (VekReportMissing(factory, curve)) return;
  VekCrvParam first = curve->CreateParam(0), second = first;
  first.SetParam(0., limits), second.SetParam(1., limits);
  const double length =
      VekMassProperties1D(curve).GetRoughLengthFromParams(std::min(first, second), std::max(first, second));
  const double resolution = factory->GetResolution();
  // A tenth of the length, but at least 500 resolutions unless that passes 4/3 of the length, and
  // in no case under 100 resolutions. With resolution 0.001, length 100 gives 10, 0.3 gives 0.4
  // and 0.03 gives 0.1.
  const double size = std::max(100 * resolution, std::min(length / 0.75, std::max(length / 10, 500 * resolution)));
  // When the first parameter is the larger one, outwards is the other way at both ends.
  const int sense = first <= second ? 1 : -1;
  CreateBoundingCone(factory, curve, first, size, sense, start);
  CreateBoundingCone(factory, curve, second, size, -sense, end);
}

void CreateBoundingOnSurf(VekGeoFactory* factory, VekSurface* surface, const VekSurLimits& limits, VekGeometry*& lowU,
                          VekGeometry*& highU, VekGeometry*& lowV, VekGeometry*& highV) {
  lowU = highU = lowV = highV = nullptr;
  if (VekReportMissing(factory, surface)) return;
  const auto corner = [&](double u, double v) {
    VekSurParam param = surface->CreateParam(0, 0);
    param.SetParam(u, v, limits);
    return param;
  };
  lowU = factory->CreatePLine(corner(0, 0), corner(0, 1), surface);
  highV = factory->CreatePLine(corner(0, 1), corner(1, 1), surface);
  lowV = factory->CreatePLine(corner(0, 0), corner(1, 0), surface);
  highU = factory->CreatePLine(corner(1, 0), corner(1, 1), surface);
}

/*
 * Makes one random curve on or near a random surface from two kinds and a seed, which alone
 * decides on the scale, the knots, the part of the surface and the place. The surface comes first,
 * then its limits, then a place within them, about which a free curve is made. Seed 3 gives size
 * 1, knots from 0 to 1 on a NURBS surface, a part of the surface and a place on the border of that
 * part.
 */
#include "CurveNearSurface.h"

#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "VekCurve.h"
#include "VekKnotVector.h"
#include "VekMathGridOfPoints.h"
#include "VekNurbsSurface.h"
#include "VekTolerance.h"

namespace {

// The same surface with knots from 0 to 1; other kinds as they are.
VekSurface* WithUnitKnots(VekGeoFactory* factory, VekSurface* surface) {
  const auto* const nurbs = dynamic_cast<const VekNurbsSurface*>(surface);
  if (!nurbs) return surface;
  VekMathGridOfPoints poles(nurbs->GetNumberOfCPsU(), nurbs->GetNumberOfCPsV());
  std::vector<double> weights;
  for (int j = 0; j < nurbs->GetNumberOfCPsV(); ++j)
    for (int i = 0; i < nurbs->GetNumberOfCPsU(); ++i) {
      nurbs->GetOneControlPoint(i + 1, j + 1, poles(i, j));
      weights.push_back(nurbs->IsRational() ? nurbs->GetOneWeight(i + 1, j + 1) : 1);
    }
  double b[4];
  surface->GetLimits().GetExtremities(b[0], b[1], b[2], b[3]);
  const auto scale = [](const VekKnotVector& knots, double low, double high) {
    // Maps low to 0 and high to 1: from 2 to 6 the factor is 1/4 and the shift -1/2. The poles can
    // stay, as this changes the parameters alone.
    return VekKnotVector(knots, 1 / (high - low), -low / (high - low), VekTolerance());
  };
  return factory->CreateNurbsSurface(scale(*nurbs->GetKnotVectorU(), b[0], b[2]),
                                     scale(*nurbs->GetKnotVectorV(), b[1], b[3]), nurbs->IsRational(), poles,
                                     weights.data());
}

}  // namespace

// Kinds that begin with "p-" are made on the surface itself; the constructor goes by that prefix.
const std::vector<std::string>& CurveNearSurface::CurveKinds() {
  static const std::vector<std::string> kinds = {"line",      "circle",    "ellipse",    "parabola",     "hyperbola",
                                                 "helix",     "NURBS",     "long NURBS", "closed NURBS", "spline",
                                                 "sim curve", "int curve", "p-line",     "p-circle",     "merged curve",
                                                 "p-spline",  "p-NURBS",   "p-equation"};
  return kinds;
}

CurveNearSurface::CurveNearSurface(const std::string& surfaceKind, const std::string& curveKind, unsigned seed)
    : scale(seed % 5 == 3   ? 0.01
            : seed % 5 == 4 ? 100
                            : 1),
      size(100 * scale),
      resolution(1e-3 * scale),
      model(scale) {
  RandomSurfaces random(model.factory, seed, size);
  surface = random.Make(surfaceKind);
  // Must come before the limits are taken, for these are in the new parameters.
  if (seed % 2) surface = WithUnitKnots(model.factory, surface);
  onSurface = seed % 4 == 3 ? random.PartOf(surface) : surface->GetLimits();
  const bool isOnSurface = curveKind.rfind("p-", 0) == 0;
  VekSurParam at;
  at.SetParam(seed % 3 ? random.Number(0, 1) : random.Integer(0, 1), random.Number(0, 1), onSurface);
  const double extent = random.Number(0.01, 0.1) * size;
  reach = isOnSurface ? 0.02 * size : 2 * extent;
  curve = isOnSurface ? RandomCurves(model.factory, seed + 7, size).MakeOn(curveKind, surface)
                      : RandomCurves(model.factory, seed + 7, extent, surface->EvalPoint(at)).Make(curveKind);
  onCurve = curve->GetLimits();
}

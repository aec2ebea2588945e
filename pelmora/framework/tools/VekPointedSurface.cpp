/*
 * Finds borders of a surface that shrink to a single point, and draws the limits back from there.
 * Derivatives at two corners name the candidates, the surface features confirm them, and each pole
 * is then reported with its kind and normal. The limits are both input and output: they are
 * narrower after a pole was found, and unchanged otherwise. A shorter form reports one pole only.
 * Apart from this, the boxes of a curve's arcs are tested against another box.
 */
#include "pelmora/framework/VekPointedSurface.h"

#include <algorithm>

#include "VekCurve.h"
#include "VekMathBox.h"
#include "VekOzmVersionLevels.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"

VekBoolean VekIsPointedSurface(VekSoftwareConfiguration* configuration, VekSurface* surface, VekSurLimits& limits,
                               double /*length*/, VekSurParam poles[2], VekBoolean hasNormal[2], double normals[6],
                               int& count, short kinds[2]) {
  if (VekReportIf(!surface)) return 0;
  count = 0;
  hasNormal[0] = hasNormal[1] = 0;
  kinds[0] = kinds[1] = 0;
  const short level = GetOzmLevel(configuration, "");
  const VekSurface* const shape = surface->GetRepresentation();
  if (VekReportIf(!shape)) return 0;
  // Neither shape has a pole, so from this level on nothing is evaluated for them.
  if (level >= VekOzmVersionLevel_General_Perfo_R22SP1 &&
      (shape->IsATypeOf(VekPlaneType) || shape->IsATypeOf(VekCylinderType)))
    return 0;

  double uMin, vMin, uMax, vMax;
  limits.GetExtremities(uMin, vMin, uMax, vMax);
  const double resolution = surface->GetToleranceObject().Resolution();
  // Derivatives at the two corners, each from inside the limits.
  const VekSurLimits inside(surface->CreateParam(uMin, vMin), surface->CreateParam(uMax, vMax), 1);
  VekMathVector lowU, lowV, highU, highV;
  surface->EvalFirstDeriv(inside.GetLow(), lowU, lowV);
  surface->EvalFirstDeriv(inside.GetHigh(), highU, highV);

  // A derivative is the length of a parameter unit: it has no dimension, and its threshold no scale.
  const double threshold = level >= VekOzmVersionLevel_Sweep_XScaleR18SP4 ? 1e-6 : resolution * resolution;
  // The features are built only if a derivative vanishes at one of the corners.
  if (std::min({lowU.SquareNorm(), lowV.SquareNorm(), highU.SquareNorm(), highV.SquareNorm()}) >= threshold) return 0;
  // It may vanish in one corner only, but the whole border must be one point.
  const VekSurfaceFeatures features(*surface, limits);
  // Where the derivative by u vanishes, moving along u leads nowhere, so it is the border of
  // constant v that may be a pole, and the other way round.
  const bool flatLowU = lowU.SquareNorm() < threshold && features.IsPole(1, false);
  const bool flatLowV = lowV.SquareNorm() < threshold && features.IsPole(0, false);
  const bool flatHighU = highU.SquareNorm() < threshold && features.IsPole(1, true);
  const bool flatHighV = highV.SquareNorm() < threshold && features.IsPole(0, true);
  if (!flatLowU && !flatLowV && !flatHighU && !flatHighV) return 0;
  // The sections of a fillet may shrink along v without a point of the surface there.
  const bool isFillet = level >= VekOzmVersionLevel_IsPointedSurface_GenericFillet_IrrelevantPoint &&
                        shape->IsATypeOf(VekGenericFilletType);

  const double leastSpeed = level >= VekOzmVersionLevel_Sweep_XScaleR28SP3 ? 0.001 : resolution;
  const bool staysInside = level >= VekOzmVersionLevel_IsPointedSurface_StayInDomain;
  // Limits may be drawn back from both ends of one parameter. At most 0.33 of the range each
  // leaves at least 0.34 between them, so they cannot cross.
  const double mostU = staysInside ? 0.33 * (uMax - uMin) : 1, mostV = staysInside ? 0.33 * (vMax - vMin) : 1;
  const auto retreat = [&](double most, const VekMathVector& speed) {
    // The step covers about one resolution on the surface: 0.001 at speed 2 gives 0.0005. The
    // least speed keeps it finite where this derivative vanishes, too.
    return std::min(most, resolution / std::max(leastSpeed, speed.Norm()));
  };
  const auto add = [&](short kind, double u, double v) {
    kinds[count] = kind;
    poles[count] = surface->CreateParam(u, v);
    VekMathVector normal;
    // Check this before using the normal, which may not exist at a pole.
    hasNormal[count] = surface->EvalNormal(poles[count], normal) != 0;
    normal.GetCoord(normals + 3 * count);
    ++count;
  };

  // At most one pole is taken at the low borders and one at the high ones, which is what the
  // arrays have room for. The pole is added before its limit moves, since it must lie on the
  // border itself. The step runs along the other parameter, so it uses that one's derivative.
  if (flatLowU && !isFillet) {
    add(2, 0.5 * (uMin + uMax), vMin);
    vMin += retreat(mostV, lowV);
  } else if (flatLowV) {
    add(1, uMin, 0.5 * (vMin + vMax));
    uMin += retreat(mostU, lowU);
  }
  // A second pole counts only opposite the first: kind 4 goes with 2, and 3 with 1. So the middle
  // of its border is still taken from limits that have not moved.
  if (flatHighU && !isFillet && !flatLowV) {
    add(4, 0.5 * (uMin + uMax), vMax);
    vMax -= retreat(mostV, highV);
  } else if (flatHighV && !flatLowU) {
    add(3, uMax, 0.5 * (vMin + vMax));
    uMax -= retreat(mostU, highU);
  }
  // The count may still be 0 here, as for a fillet that shrinks only along v; the limits then stay
  // as they were.
  if (count > 0) limits.SetExtremities(uMin, vMin, uMax, vMax);
  return count > 0;
}

VekBoolean VekIsPointedSurface(VekSoftwareConfiguration* configuration, VekSurface* surface, VekSurLimits& limits,
                               double length, VekSurParam& pole, VekBoolean& hasNormal, double normal[3]) {
  // Kept before the call, which may move it.
  const VekSurParam high = limits.GetHigh();
  VekSurParam poles[2];
  VekBoolean hasNormals[2];
  double normals[6];
  int count = 0;
  short kinds[2];
  if (!VekIsPointedSurface(configuration, surface, limits, length, poles, hasNormals, normals, count, kinds)) return 0;
  // Only the first of two poles is reported, and that is the low one. The high end is therefore
  // put back, or the limits would lack a strip that the caller was not told of. A single pole at
  // the high end keeps its moved limit.
  if (count == 2) limits.SetHigh(high);
  pole = poles[0];
  hasNormal = hasNormals[0];
  std::copy_n(normals, 3, normal);
  return 1;
}

VekBoolean VekIsBoxIntersecting(VekSoftwareConfiguration*, const VekCurve* curve, const VekCrvLimits& limits,
                                const VekMathBox& box, double tolerance) {
  return VekIsBoxIntersecting(curve, limits, box, tolerance);
}

// Compares the boxes of whole arcs, even where the limits begin or end within one. So 1 means only
// that the curve may meet the box, while 0 means that none of these arcs has a box that does. No
// curve or empty limits give 0.
VekBoolean VekIsBoxIntersecting(const VekCurve* curve, const VekCrvLimits& limits, const VekMathBox& box,
                                double tolerance) {
  if (!curve || limits.IsEmpty()) return 0;
  VekMathBox arcBox;
  for (int arc = limits.GetLow().GetArc(); arc <= limits.GetHigh().GetArc(); ++arc) {
    curve->GetArcBox(arc, arcBox);
    if (arcBox.IsIntersecting(box, tolerance)) return 1;
  }
  return 0;
}

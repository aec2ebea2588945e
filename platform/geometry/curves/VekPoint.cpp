/*
 * Derives the point by value, its parameter on a surface and its box from the virtual GetCoord;
 * the box has no extent, both corners being the point.
 */
#include "VekPoint.h"

#include "VekMathBox.h"
#include "VekReportIf.h"
#include "VekSurParam.h"
#include "VekSurface.h"

VekMathPoint VekPoint::GetMathPoint() const {
  VekMathPoint point;
  GetCoord(point);
  return point;
}

int VekPoint::GetSurParam(const VekSurface* surface, VekSurParam& param) const {
  if (VekReportIf(!surface)) return 0;
  return surface->InvertPoint(GetMathPoint(), param) != 0;
}

void VekPoint::GetBoundingBox(VekMathBox& box) const {
  const VekMathPoint point = GetMathPoint();
  box = VekMathBox(point, point);
}

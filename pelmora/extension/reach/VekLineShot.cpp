/*
 * Builds a temporary line through the start, intersects it with the surface and returns the
 * meeting points in the order in which the intersection gives them.
 */
#include "VekLineShot.h"

#include <algorithm>
#include <memory>

#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathDirection.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

std::vector<VekLineHit> VekShootLine(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekMathPoint& start, const VekMathVector& direction, VekSurface* surface,
                                     double length, const VekMathBox* box) {
  // Must come before VekMathDirection, as a null vector has no direction.
  if (direction.SquareNorm() == 0) return {};
  const VekTemporary<VekLine> line(factory->CreateLine(start, VekMathDirection(direction)));
  if (!line) return {};
  const std::unique_ptr<VekIntersectionCrvSur> meeting(
      VekCreateIntersection(factory, configuration, line.get(), surface, VekSkillUnrun));
  // Never longer than the model. The range runs both ways, so a length of 50 searches from -50 to
  // 50 and hits behind the start are returned as well.
  const double reach = std::min(length, factory->GetModelSize());
  meeting->SetCurveLimits(VekCrvLimits(-reach, reach, line->GetParamReference()));
  meeting->SetSurfaceLimits(surface->GetLimits());
  if (box && !box->IsEmpty()) meeting->SetSearchBox(*box);
  meeting->Run();
  std::vector<VekLineHit> hits;
  meeting->BeginningPoint();
  while (meeting->NextPoint()) hits.push_back({meeting->GetCurveParam().GetParam(), meeting->GetSurfaceParam()});
  return hits;
}

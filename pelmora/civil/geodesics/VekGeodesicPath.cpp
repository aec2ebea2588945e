/*
 * Chooses how a geodesic is computed and keeps where it ends. Shoot looks at the basic surface and
 * hands a sphere to the great circle and other surfaces to the marched path, the only one of the
 * two that gets the options. SetEnd is for the derived classes: it fills the record that GetEnd
 * returns.
 */
#include "VekGeodesicPath.h"

#include "VekGreatCirclePath.h"
#include "VekMarchedGeodesicPath.h"
#include "VekSphere.h"

std::unique_ptr<VekGeodesicPath> VekGeodesicPath::Shoot(const VekGeodesicChart& chart, const VekSurParam& start,
                                                        const VekMathVector& direction, double length,
                                                        const Neighbour* neighbour, const Options& options,
                                                        const VekTolerance& tolerance,
                                                        VekSoftwareConfiguration* configuration) {
  const VekSurface* const basic = chart.GetSurface().GetBasicSurface();
  if (basic->IsATypeOf(VekSphere::kType))
    return VekGreatCirclePath::Make(chart, static_cast<const VekSphere&>(*basic), start, direction, length, neighbour,
                                    tolerance, configuration);
  return VekMarchedGeodesicPath::Make(chart, start, direction, length, neighbour, options, tolerance, configuration);
}

void VekGeodesicPath::SetEnd(const double xy[2], const VekMathVector& tangent, double length,
                             const Neighbour& neighbour) {
  end_.param = chart_.ToParam(xy);
  end_.xy[0] = xy[0], end_.xy[1] = xy[1];
  end_.tangent = tangent;
  end_.tangent.Normalize();
  VekMathVector normal;
  chart_.GetSurface().EvalNormal(end_.param, normal);
  // With the normal (0, 0, 1) and the tangent (1, 0, 0) this gives (0, 1, 0). The normal is taken
  // at end_.param, so that must be set first.
  end_.left = normal ^ end_.tangent;
  end_.length = length;
  end_.neighbour = neighbour;
}

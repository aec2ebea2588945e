#pragma once

#include <array>
#include <memory>
#include <optional>

#include "VekNurbsShape.h"

class VekCurve;
class VekMathPoint;
class VekSurLimits;
class VekSurface;

// The cylinder, cone, ball or ring that an imported surface was meant to be. What it shares within the resolution with
// what it is compared with, it shares exactly: an axis, a centre, a radius, where axes meet, and where pipes are flush.
struct VekAlignedShape {
  std::shared_ptr<const VekNurbsShape> own;  // as the control points tell it
  VekSimpleShape meant;

  // Nothing for all other surfaces.
  static std::optional<VekAlignedShape> Find(const VekSurface& surface, const VekSurLimits& limits, double resolution);
  static std::optional<VekAlignedShape> Find(const VekSurface& surface, const VekSurLimits& limits, double resolution,
                                             const VekCurve& beside);
  static std::optional<VekAlignedShape> Find(const VekSurface& surface, const VekSurLimits& limits, double resolution,
                                             const VekMathPoint& beside);
  static std::array<std::optional<VekAlignedShape>, 2> FindPair(const VekSurface* const* surfaces,
                                                                const VekSurLimits* limits, double resolution);
  // The same for two parts of one shape, which both have, then. Nothing for others, and for parts of a plane.
  static std::optional<std::array<std::optional<VekAlignedShape>, 2>> FindShared(const VekSurface* const* surfaces,
                                                                                 const VekSurLimits* limits,
                                                                                 double resolution);
  struct Meeting;
  // The same for surfaces that meet, planes, too. `walls`: the shapes of those that are flat walls of a folded sheet.
  static std::optional<Meeting> FindMeeting(const VekSurface* const* surfaces, const VekSurLimits* limits,
                                            double resolution, const std::shared_ptr<const VekNurbsShape>* walls);
};

struct VekAlignedShape::Meeting {
  std::array<std::optional<VekAlignedShape>, 2> shapes;  // none of exact ones
  bool meet = false;                                     // axes or centres, or one was meant to touch the other
};

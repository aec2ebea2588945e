#pragma once

#include <array>
#include <memory>
#include <optional>

#include "PelmoraExport.h"
#include "VekSurLimits.h"
#include "VekTemporary.h"

class VekCurve;
class VekCutterMap;
class VekGeoFactory;
class VekMathPoint;
class VekSurface;
struct VekAlignedShape;
struct VekNurbsShape;

// The exact cylinder, cone, ball or ring that an imported surface is, but for the rounding of its control points.
//
// Operators that know such shapes answer for the twin, and translate the places that they find. On the surface itself
// rounding decides where all places of a region are equally near, as round an axis or a centre: searches find some of
// them, and take long.
class PELMORA_EXPORT VekShapeTwin {
 public:
  // Null for all other surfaces. `limits`: the part that the twin has, too.
  static std::unique_ptr<VekShapeTwin> Find(VekGeoFactory* factory, const VekSurface& surface,
                                            const VekSurLimits& limits);
  // The same for a surface that is asked about together with a curve, a point or another surface. What they share
  // within the resolution, the twin shares exactly: an axis, a centre, a radius, and where axes meet.
  static std::unique_ptr<VekShapeTwin> Find(VekGeoFactory* factory, const VekSurface& surface,
                                            const VekSurLimits& limits, const VekCurve& curve);
  static std::unique_ptr<VekShapeTwin> Find(VekGeoFactory* factory, const VekSurface& surface,
                                            const VekSurLimits& limits, const VekMathPoint& point);
  // For both surfaces; null for each that is no such shape.
  static std::array<std::unique_ptr<VekShapeTwin>, 2> FindPair(VekGeoFactory* factory,
                                                               const VekSurface* const* surfaces,
                                                               const VekSurLimits* limits);
  // Of a shape that is known.
  static std::unique_ptr<VekShapeTwin> Make(VekGeoFactory* factory, const VekSurface& surface,
                                            const VekSurLimits& limits, const std::optional<VekAlignedShape>& aligned);
  ~VekShapeTwin();

  VekSurface* Get() const { return twin_.get(); }  // removed together with this object
  // The parameters on the imported surface of a place (u, v) of the twin. Borders lead to borders.
  void Translate(const double* onTwin, double* own) const;
  const VekCutterMap& GetMap() const { return *map_; }  // of places near the imported surface to its parameters
  // Whether its normal points to the other side than that of the imported surface.
  bool IsTurned(const VekSurface& surface) const;

 private:
  VekShapeTwin();
  std::shared_ptr<const VekNurbsShape> shape_;
  std::unique_ptr<const VekCutterMap> map_;
  VekTemporary<VekSurface> twin_;
  double own_[2][2], exact_[2][2];  // the ends of each parameter of the surface, and of that of the twin
  int parameter_[2];                // of the twin, that belongs to each of the surface
};

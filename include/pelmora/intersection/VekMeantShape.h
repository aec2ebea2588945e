#pragma once

#include <array>
#include <memory>

#include "PelmoraExport.h"

class VekCurve;
class VekSurLimits;
class VekSurface;
struct VekAlignedShape;
struct VekSimpleShape;

// The plane, cylinder, cone, ball or ring that an imported surface was meant to be, with the parameters of the surface:
// those of each place lead to the nearest place of the exact shape, within the resolution.
//
// Where surfaces touch or cross at a narrow angle, rounding moves the places that they have in common by hundreds of
// resolutions, and parts what was meant to meet. Between patches it leaves kinks, over which nothing can be tangent.
class PELMORA_EXPORT VekMeantShape {
 public:
  // For two surfaces that belong together; null for each that is no such shape. What shapes share within the
  // resolution, those that are found share exactly: an axis, a centre, a radius, and where axes meet. Borrows the
  // surfaces.
  static std::array<std::shared_ptr<const VekMeantShape>, 2> FindPair(const VekSurface* const* surfaces,
                                                                      const VekSurLimits* limits, double resolution);
  // The same for a surface that is asked about together with a curve.
  static std::shared_ptr<const VekMeantShape> Find(const VekSurface& surface, const VekSurLimits& limits,
                                                   const VekCurve& curve, double resolution);
  // Up to the third order, as VekSurface::EvalJet does.
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const;
  double GetOff() const { return off_; }  // how far rounding has moved places of the surface

 private:
  static std::shared_ptr<const VekMeantShape> Make(const VekSurface& surface, const VekSurLimits& limits,
                                                   const VekAlignedShape* aligned, double resolution);
  double MeasureOff(const VekSurLimits& limits) const;

  const VekSurface* surface_ = nullptr;
  std::shared_ptr<const VekSimpleShape> shape_;
  double off_ = 0;
};

#pragma once

#include <array>
#include <memory>

#include "PelmoraExport.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekSurLimits;
class VekSurface;

// The cylinder, cone, ball or ring that an imported surface was meant to be, with the parameters of the surface: those
// of each place lead to the place of the exact shape that lies beside it, within the resolution.
//
// Where surfaces touch or cross at a narrow angle, rounding moves the places that they have in common by hundreds of
// resolutions, and parts what was meant to meet. Between exact shapes there is no rounding.
class PELMORA_EXPORT VekMeantShape {
 public:
  // For two surfaces that belong together; null for each that is no such shape. What shapes share within the
  // resolution, those that are found share exactly: an axis, a centre, a radius, and where axes meet. Borrows the
  // surfaces.
  static std::array<std::shared_ptr<const VekMeantShape>, 2> FindPair(const VekSurface* const* surfaces,
                                                                      const VekSurLimits* limits, double resolution);
  // Up to the third order, as VekSurface::EvalJet does.
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const;

 private:
  bool KeepsTo(const VekSurLimits& limits, double resolution) const;

  const VekSurface* surface_ = nullptr;
  int around_ = 0;                       // the parameter that runs around the axis
  double middle_[2] = {};                // of the lines along which the parameters are measured
  int patch_[2] = {1, 1};                // that holds it
  VekMathPoint origin_;                  // of a cone: its tip
  VekMathVector x_, y_, z_;              // x: to the side of the middle
  bool isRound_ = false;                 // the profile: a circle, else a line
  double radius_ = 0, majorRadius_ = 0;  // of the circle and its centre, or of a cylinder
  double sine_ = 0, cosine_ = 1;         // of the line: how fast it leads away from the axis, and along it
};

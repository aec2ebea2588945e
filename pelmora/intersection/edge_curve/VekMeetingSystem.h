#pragma once

#include <memory>
#include <optional>

#include "VekMathSystem3x3sImp.h"

class VekCurve;
class VekMapX;
class VekMathFunctionX;
class VekMathFunctionXY;
class VekMathIntervalND;
class VekSurface;

// A surface met by a curve, S(u, v) = C(t), in the unknowns (u, v, t). With a mapping that leads to the curve, t is the
// parameter that the mapping starts from. The geometry must not change meanwhile.
class VekMeetingSystem {
 public:
  VekMeetingSystem(VekSoftwareConfiguration* configuration, const VekSurface& surface, const VekCurve& curve,
                   const VekTolerance& tolerance, const VekMapX* map = nullptr);
  VekMathSystem3x3sImp& Get() { return *system_; }
  // Brings x to a common place inside the domain; otherwise x stays as it is.
  bool Solve(const VekMathIntervalND& domain, double* x);

 private:
  const VekMathFunctionXY* surface_[3];
  const VekMathFunctionX* curve_[3];
  std::unique_ptr<VekMathFunctionX> composed_[3];
  std::optional<VekMathSystem3x3sImp> system_;
};

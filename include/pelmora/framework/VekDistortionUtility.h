#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;
class VekTolerance;

// Measures how a surface stretches its parameters. The factors are the lengths in space of one unit of u and of v, near
// a point: to go a distance d, change the parameter by d / factor.
class PELMORA_EXPORT VekDistortionUtility {
 public:
  enum ParamDistortionType { ParamDistortionNone = 0, ParamDistortionStrong = 2 };  // strong: outside [0.01, 100]

  // Measures the kinds whose parameters need not be lengths: NURBS surfaces, and with `extended` what is built on them.
  // All others give (1, 1). Returns 0 only without a surface.
  static VekBoolean GetParameterDistortion(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                           const VekSurLimits& limits, const VekSurParam& param, double factors[2],
                                           ParamDistortionType& type, const VekTolerance& tolerance,
                                           VekBoolean extended);
  // Measures in the middle of the limits.
  static VekBoolean GetParameterDistortion(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                           const VekSurLimits& limits, double factors[2], ParamDistortionType& type,
                                           const VekTolerance& tolerance, VekBoolean extended);
  // Measures any surface by a step inside the limits: forwards, else backwards. A factor is 1 where neither step fits.
  static void ComputeParameterDistortionOnSurface(const VekSurface* surface, const VekSurParam& param, double step,
                                                  double factors[2], const VekSurLimits& limits);

 private:
  static VekBoolean CanSurfaceTypeHaveDistortion(VekSoftwareConfiguration* configuration, const VekSurface* surface);
  static const VekSurface* GetBaseSurface(const VekSurface* surface);
};

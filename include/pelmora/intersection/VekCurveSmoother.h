#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekMathIntervalND;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekSurface;

// Smooths a track on a surface.
class PELMORA_EXPORT VekCurveSmoother {
 public:
  virtual ~VekCurveSmoother();
  // Returns 0 when the sets now contain a smoother track, which stays within the tolerance of the old one, in space.
  // Returns 1 when there is none; the sets are then unchanged.
  virtual int Run() = 0;
};

// `uColumn`, `vColumn`: the columns with the surface parameters; other columns do not change. At both ends, the place
// and its derivatives up to `endOrder` do not change. The result stays inside the domain, which has one interval for
// each column. All arguments are borrowed; the caller deletes the smoother.
PELMORA_EXPORT VekCurveSmoother* VekCreateCurveSmoother(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                        const VekSurface* surface, VekMathSetOfPointsND& parameters,
                                                        VekMathSetOfPointsND& points, VekMathSetOfPointsND& first,
                                                        VekMathSetOfPointsND& second, const VekMathIntervalND& domain,
                                                        double tolerance, int uColumn, int vColumn, int endOrder);

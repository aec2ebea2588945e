#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekMathIntervalND;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekSurface;

// Takes the unrest out of a track on a surface.
class PELMORA_EXPORT VekCurveSmoother {
 public:
  virtual ~VekCurveSmoother();
  // 0: the sets hold a smoother track that stays within the tolerance of the old one, in space. 1: there is none, they
  // are what they were.
  virtual int Run() = 0;
};

// `uColumn`, `vColumn`: where the surface parameters stand in a row; what else it holds stays. At both ends the place
// and its derivatives up to `endOrder` stay. The result lies in the domain, whose intervals are those of the row. All
// is borrowed; the answer is the caller's.
PELMORA_EXPORT VekCurveSmoother* VekCreateCurveSmoother(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                        const VekSurface* surface, VekMathSetOfPointsND& parameters,
                                                        VekMathSetOfPointsND& points, VekMathSetOfPointsND& first,
                                                        VekMathSetOfPointsND& second, const VekMathIntervalND& domain,
                                                        double tolerance, int uColumn, int vColumn, int endOrder);

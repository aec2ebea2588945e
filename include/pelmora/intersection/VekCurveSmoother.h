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
  // 0: the sets hold a smoother track that stays within the tolerance of the old one, in space. 1: there is none; the
  // sets stay unchanged.
  virtual int Run() = 0;
};

// `uColumn`, `vColumn`: the columns of the surface parameters; the others stay. At both ends the place and its
// derivatives up to `endOrder` stay. The result lies in the domain, whose intervals are those of the row. All is
// borrowed; the caller owns the smoother.
PELMORA_EXPORT VekCurveSmoother* VekCreateCurveSmoother(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                        const VekSurface* surface, VekMathSetOfPointsND& parameters,
                                                        VekMathSetOfPointsND& points, VekMathSetOfPointsND& first,
                                                        VekMathSetOfPointsND& second, const VekMathIntervalND& domain,
                                                        double tolerance, int uColumn, int vColumn, int endOrder);

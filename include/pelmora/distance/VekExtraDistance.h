#pragma once

#include "pelmora/distance/VekExtraDistanceImp.h"

class VekPoint;

// Computes local least and greatest distances between planes, cylinders, spheres, lines, circles and points, in closed
// form. An end of an arc counts only when there is no such place inside the arc, even if it is nearer or farther.
//
// Null limits stand for the element's own. The types say which distance is wanted on each element, and become None
// where nothing was found. Lists are emptied first; the caller deletes the new parameters in them. Functions return
// VekExtraDistanceImp::GetDiag, 0 when done, and 0x80004005 for a null point.
class PELMORA_EXPORT VekExtraDistance : public VekGeoOperator {
 public:
  VekExtraDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  VekGeoOpTimer* GetTimer() override { return nullptr; }

  int ComputeExtraDistance(VekCurve* curve1, const VekCrvLimits* limits1, VekCurve* curve2, const VekCrvLimits* limits2,
                           VekLocalDistanceType& type1, VekLocalDistanceType& type2, VekRawColldouble& distances,
                           VekListPtrVekCrvParam& params1, VekListPtrVekCrvParam& params2);
  int ComputeExtraDistance(VekCurve* curve, const VekCrvLimits* limits, VekPoint* point, VekLocalDistanceType& type,
                           VekRawColldouble& distances, VekListPtrVekCrvParam& params);
  int ComputeExtraDistance(VekSurface* surface1, const VekSurLimits* limits1, VekSurface* surface2,
                           const VekSurLimits* limits2, VekLocalDistanceType& type1, VekLocalDistanceType& type2,
                           VekRawColldouble& distances, VekListPtrVekSurParam& params1, VekListPtrVekSurParam& params2);
  int ComputeExtraDistance(VekSurface* surface, const VekSurLimits* surLimits, VekCurve* curve,
                           const VekCrvLimits* crvLimits, VekLocalDistanceType& type1, VekLocalDistanceType& type2,
                           VekRawColldouble& distances, VekListPtrVekSurParam& surParams,
                           VekListPtrVekCrvParam& crvParams);
  int ComputeExtraDistance(VekSurface* surface, const VekSurLimits* limits, VekPoint* point, VekLocalDistanceType& type,
                           VekRawColldouble& distances, VekListPtrVekSurParam& params);

  // Finds out which kind of extremum the distance between two given points is. Each point lies on one element; with a
  // single element, the second point is free. `isConstant`: the distance does not change in their neighbourhood.
  int WhichExtraDistance(double distance, const VekMathPoint& point1, const VekMathPoint& point2, VekCurve* curve1,
                         const VekCrvLimits* limits1, VekCurve* curve2, const VekCrvLimits* limits2,
                         VekLocalDistanceType& type1, VekLocalDistanceType& type2, uchar& isConstant);
  int WhichExtraDistance(double distance, const VekMathPoint& point1, const VekMathPoint& point2, VekCurve* curve,
                         const VekCrvLimits* limits, VekLocalDistanceType& type, uchar& isConstant);
  int WhichExtraDistance(double distance, const VekMathPoint& point1, const VekMathPoint& point2, VekSurface* surface1,
                         const VekSurLimits* limits1, VekSurface* surface2, const VekSurLimits* limits2,
                         VekLocalDistanceType& type1, VekLocalDistanceType& type2, uchar& isConstant);
  int WhichExtraDistance(double distance, const VekMathPoint& point1, const VekMathPoint& point2, VekSurface* surface,
                         const VekSurLimits* limits, VekLocalDistanceType& type, uchar& isConstant);
  int WhichExtraDistance(double distance, const VekMathPoint& point1, const VekMathPoint& point2, VekSurface* surface,
                         const VekSurLimits* surLimits, VekCurve* curve, const VekCrvLimits* crvLimits,
                         VekLocalDistanceType& type1, VekLocalDistanceType& type2, uchar& isConstant);

 private:
  template <class... Results>
  int Compute(const VekExtraDistanceElement& first, const VekExtraDistanceElement& second, VekLocalDistanceType type1,
              VekLocalDistanceType type2, Results&... results);
  int Recognize(const VekExtraDistanceElement& first, const VekExtraDistanceElement& second, double distance,
                const VekMathPoint& point1, const VekMathPoint& point2, VekLocalDistanceType& type1,
                VekLocalDistanceType& type2, uchar& isConstant);
  VekConfigurationRef configuration_;
};

/*
 * Forwards two queries to VekMaxCurveCurvature and takes the calls common to geometric operators
 * from its parent's Forwards template.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMMaxCurveCurvature.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMMaxCurveCurvatureImpl
    : public VekForwarding<VekIPGMMaxCurveCurvatureImpl, VekIPGMMaxCurveCurvature, IID_VekIPGMMaxCurveCurvature,
                           VekMaxCurveCurvature, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  double GetMaxCurvature() const override { return To(&Op::GetMaxCurvature); }
  /* The value and its place are separate calls; the place comes back through the reference. */
  void GetMaxCurvatureParam(VekCrvParam& param) const override { To(&Op::GetMaxCurvatureParam, param); }
};

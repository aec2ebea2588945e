/*
 * Forwards a comparison with a reference surface to the wrapped VekLocalComparison2D: the two
 * setters hand over the point and the surface, and GetDeformation, which takes neither, asks the
 * operator for the result.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMLocalComparison2D.h"
#include "VekIPGMVirtualImpl.h"
#include "pelmora/analysis/VekLocalComparison2D.h"

class VekIPGMLocalComparison2DImpl
    : public VekForwarding<VekIPGMLocalComparison2DImpl, VekIPGMLocalComparison2D, IID_VekIPGMLocalComparison2D,
                           VekLocalComparison2D, VekIPGMVirtualImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetParam(const VekSurParam& param) override { To(&Op::SetParam, param); }
  void SetReferenceSurface(VekSurface* reference) override { To(&Op::SetReferenceSurface, reference); }
  double GetDeformation() const override { return To(&Op::GetDeformation); }
};

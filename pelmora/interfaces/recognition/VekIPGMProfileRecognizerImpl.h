/*
 * Passes the calls of the VekIPGMProfileRecognizer interface on to a VekProfileRecognizer and
 * holds no data itself.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMProfileRecognizer.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/recognition/VekProfileRecognizer.h"

class VekIPGMProfileRecognizerImpl
    : public VekForwarding<VekIPGMProfileRecognizerImpl, VekIPGMProfileRecognizer, IID_VekIPGMProfileRecognizer,
                           VekProfileRecognizer, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
  /* Both lists go on in one call, and their lengths are not compared here. */
  void SetReferenceCurves(const VekListPtrVekCurve& curves, const VekListPtrVekCrvLimits& limits) override {
    To(&Op::SetReferenceCurves, curves, limits);
  }
  /* Const only on the interface side: the three containers are taken by non-const reference for
     the operator to change. */
  void GetProfile(VekListPtrVekCurve& curves, VekListPtrVekCrvLimits& limits,
                  VekRawCollint& orientations) const override {
    To(&Op::GetProfile, curves, limits, orientations);
  }
};

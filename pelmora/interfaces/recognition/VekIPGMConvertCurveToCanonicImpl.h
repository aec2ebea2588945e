/*
 * Implements two interfaces over one operator class, VekConvertCurveToCanonic, from a single set
 * of method bodies. The template takes the forwarding layer as its base, and the two aliases at
 * the end pass it to VekForwardingAll, with their own interface, identifier and base for geometric
 * operators. A change to a body therefore reaches both interfaces.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIOzmConvertCurveToCanonic.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIPGMConvertCurveToCanonic.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/recognition/VekConvertCurveToCanonic.h"

// What both interfaces of the operator forward to it.
template <class Base>
class VekConvertCurveToCanonicForwards : public Base {
 public:
  using Base::Base;
  using Base::To;
  using typename Base::Op;

  // Base depends on the template argument, so To and Op can be named here only thanks to the
  // using-declarations above.
  VekCurve* GetResult(VekCrvLimits& limits) override { return To(&Op::GetResult, limits); }
  VekPCurve* GetPResult(int& orientation, VekCrvLimits& limits) override {
    return To(&Op::GetPResult, orientation, limits);
  }
  void SetRecognitionMode(unsigned char mode) override { To(&Op::SetRecognitionMode, mode); }
  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
};

using VekIOzmConvertCurveToCanonicImpl =
    VekForwardingAll<VekConvertCurveToCanonicForwards, VekIOzmConvertCurveToCanonic, IID_VekIOzmConvertCurveToCanonic,
                     VekConvertCurveToCanonic, VekIOzmGeoOperatorImpl>;
using VekIPGMConvertCurveToCanonicImpl =
    VekForwardingAll<VekConvertCurveToCanonicForwards, VekIPGMConvertCurveToCanonic, IID_VekIPGMConvertCurveToCanonic,
                     VekConvertCurveToCanonic, VekIPGMGeoOperatorImpl>;

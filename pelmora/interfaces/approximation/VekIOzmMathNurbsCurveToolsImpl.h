/*
 * Forwards three calls on a NURBS curve to the wrapped VekMathNurbsCurveTools; they return
 * nothing, so results come back through reference parameters.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIOzmMathNurbsCurveTools.h"
#include "VekIOzmVirtualImpl.h"
#include "pelmora/approximation/VekMathNurbsCurveTools.h"

class VekIOzmMathNurbsCurveToolsImpl
    : public VekForwarding<VekIOzmMathNurbsCurveToolsImpl, VekIOzmMathNurbsCurveTools, IID_VekIOzmMathNurbsCurveTools,
                           VekMathNurbsCurveTools, VekIOzmVirtualImpl> {
 public:
  using VekForwarding::VekForwarding;

  /* The arguments x, y and z are references to pointers, so the operator can set the caller's own
     pointers. */
  void GetGlobalEquation(VekMathFunctionX*& x, VekMathFunctionX*& y, VekMathFunctionX*& z) override {
    To(&Op::GetGlobalEquation, x, y, z);
  }
  void ConvertToC2NurbsCurves(VekGeoFactory* factory, VekListPtrVekCurve& curves) override {
    To(&Op::ConvertToC2NurbsCurves, factory, curves);
  }
  void ConvertToC2PNurbs(VekGeoFactory* factory, VekSurface* support, VekListPtrVekPCurve& curves) override {
    To(&Op::ConvertToC2PNurbs, factory, support, curves);
  }
};

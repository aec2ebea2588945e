/*
 * Gives access, through an interface pointer, to the curvature, torsion and normals of a curve at
 * one parameter, which SetParam replaces so that one analysis can serve many points.
 */
#pragma once

#include "VekIOzmVirtual.h"
#include "VekMathVector.h"

class VekCrvParam;

// The public interface of VekLocalAnalysis1D, whose header describes each operation.
class PELMORA_EXPORT VekIOzmLocalAnalysis1D : public VekIOzmVirtual {
 public:
  virtual double GetCurvature() = 0;
  virtual double GetTorsion() = 0;
  virtual int IsARegularParam() = 0;
  virtual VekMathVector GetMainNormal() = 0;
  virtual VekMathVector GetBiNormal() = 0;
  virtual void SetParam(const VekCrvParam& param) = 0;
};

inline constexpr GUID IID_VekIOzmLocalAnalysis1D = VekMakeInterfaceId("VekIOzmLocalAnalysis1D");

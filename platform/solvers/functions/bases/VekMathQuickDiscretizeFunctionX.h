#pragma once

#include "VekLists.h"
#include "VekMathVectorialFunctionX.h"

class VekMathInterval2D;
class VekMathSetOfPointsNDWithVectors;

// A vectorial function that discretizes itself on a surface much faster than by evaluation. Implemented by its users.
class PELMORA_EXPORT VekMathQuickDiscretizeFunctionX : public VekMathVectorialFunctionX {
 public:
  using VekMathVectorialFunctionX::VekMathVectorialFunctionX;
  virtual int QuickSample(const VekMathInterval& w, const VekMathInterval2D& uv, double startW, const double startUV[2],
                          VekMathSetOfPointsNDWithVectors& track) = 0;
  virtual int GetNumberOfSteps() const = 0;
  virtual int GetSamplingDiagnostic() const = 0;  // 5 masks the codes of a usable track
  virtual void SetNumberOfSteps(int) = 0;
  virtual void SetInternalMinLength(double) = 0;
  virtual void SetUserSag(double) = 0;
  virtual void SetDiscretizationParamSample(VekRawColldouble&) = 0;
  virtual void SetExplicitTolerance(double) = 0;
  virtual bool EvalExplicitPoint(double w, double uv[2], int* status) = 0;
  virtual bool EvalExplicitPointAndTangent(double w, double uv[2], double duv[2]) = 0;
};

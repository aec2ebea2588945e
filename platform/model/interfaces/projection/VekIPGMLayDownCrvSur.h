/*
 * Abstract contract for laying curves down on surfaces, with options, a cursor over the resulting
 * curves and queries on the distances. Results can lie on different surfaces, so reading a curve
 * also yields its support.
 */
#pragma once

#include "VekIPGMGeoOperator.h"

class VekCrvLimits;
class VekPCurve;
class VekSurface;

// The protected interface of VekLayDownCrvSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMLayDownCrvSur : public VekIPGMGeoOperator {
 public:
  virtual void SetLayDownDistance(double distance) = 0;
  virtual void SetExpandDomain(bool on) = 0;
  virtual void SetKeepInvariantInputCurveMode(bool on) = 0;
  virtual bool GetResultFlag() const = 0;
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  // The return value is just one of three results: the support pointer is taken by reference and
  // can be redirected, and the limits are filled in the caller's object.
  virtual VekPCurve* GetCurve(VekSurface*& support, VekCrvLimits& limits) = 0;
  virtual int GetInputCurveIndex() const = 0;
  virtual double GetMaxDistance(int& curve, int& iu, int& iv) const = 0;
  virtual double GetLayDownDistance(int&, int&) const = 0;
  virtual double GetLayDownDistance(int&) const = 0;
  virtual double GetLayDownDistance() const = 0;
};

inline constexpr GUID IID_VekIPGMLayDownCrvSur = VekMakeInterfaceId("VekIPGMLayDownCrvSur");

#pragma once

#include <memory>

#include "VekMathSetOfPointsNDTwoTangents.h"

class VekGeoFactory;
class VekPCurve;

// A stretch of a curve that lies on a surface, as the curve-surface intersection stores it: rows of global values (w,
// u, v), or the curve itself if it is a p-curve of the surface (transferred).
//
// It owns its p-curve, and removes it from the factory, until HandOutPCurve is called.
class VekCrvSurResultCurve {
 public:
  VekCrvSurResultCurve(std::unique_ptr<VekMathSetOfPointsNDTwoTangents> points, bool isLinear);
  explicit VekCrvSurResultCurve(VekPCurve* transferred);
  VekCrvSurResultCurve(VekCrvSurResultCurve&& other) noexcept;
  VekCrvSurResultCurve& operator=(VekCrvSurResultCurve&& other) noexcept;
  ~VekCrvSurResultCurve();

  void GetFirst(double wuv[3]) const { GetEnd(0, wuv); }
  void GetLast(double wuv[3]) const { GetEnd(1, wuv); }
  double GetFirstParam() const;
  double GetLastParam() const;
  VekMathSetOfPointsNDTwoTangents* GetPoints() const { return points_.get(); }  // null for a transferred one
  VekPCurve* GetPCurve() const { return pcurve_; }
  VekPCurve* HandOutPCurve();  // null when there is none yet
  void StorePCurve(VekPCurve* pcurve);
  void ForgetPCurve() { pcurve_ = nullptr; }  // it stays in its factory

  bool IsLinear() const { return isLinear_; }
  bool IsTransferred() const { return isTransferred_; }
  bool IsFromAdmissibleInit = false;

 private:
  void GetEnd(int end, double wuv[3]) const;
  std::unique_ptr<VekMathSetOfPointsNDTwoTangents> points_;
  VekPCurve* pcurve_ = nullptr;
  VekGeoFactory* factory_ = nullptr;  // of the p-curve, which may be gone when its container was closed
  bool ownsPCurve_ = false, isLinear_ = false, isTransferred_ = false;
};

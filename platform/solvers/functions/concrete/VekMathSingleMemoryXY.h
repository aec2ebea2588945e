#pragma once

#include "VekMathFunctionXY.h"
#include "VekMathJetFunctionXY.h"

// Remembers the last point evaluated, so that separate calls for value and derivatives cost one evaluation. Use an
// instance in one thread at a time. Borrows the function.
class PELMORA_EXPORT VekMathSingleMemoryXY : public VekMathJetFunctionXY<VekMathSingleMemoryXY, VekMathFunctionXY> {
 public:
  explicit VekMathSingleMemoryXY(const VekMathFunctionXY*);
  const char* IsA() const override { return "VekMathSingleMemoryXY"; }
  bool IsOption(int options) const override;
  int IsATypeOf(int kind) const override { return kind == VekMathKindComposite; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  short GetStreamDomainType(char* domain) const override;
  void Stream(VekMathStream&, const char* label = "") const override;
  bool _IsStreamable(int version, bool& answer) const override;
  const VekMathFunctionXY* GetFunction() const { return f_; }

  void EvalJet(double x, double y, int order, double* jet) const;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, const VekTolerance&, int order,
               VekMathInterval* jet) const;
  void EvalAllThirdDerivs(const double& x, const double& y, double& xxx, double& xxy, double& xyy,
                          double& yyy) const override;
  using VekMathFunctionXY::EvalGrid;
  void EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f, double* fx, double* fy,
                double* fxx, double* fxy, double* fyy) const override;
  VekMathFunctionXY* Duplicate() const override;
  VekMathFunctionXY* DeepDuplicate() const override;
  VekMathFunctionXY* DeepDuplicateWithTol(const VekTolerance*) const override;
  bool GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY& out) const override;
  const VekTolerance& GetTolerance() const override;
  void GetScaleOption(VekMathAttrScaleOption& out) const override;

 private:
  const VekMathFunctionXY* f_;
  bool owned_ = false;
  mutable double x_ = 0.0, y_ = 0.0;
  mutable int known_ = -1;    // the order kept of (x_, y_)
  mutable double values_[6];  // f, fx, fy, fxx, fxy, fyy

 public:
  ~VekMathSingleMemoryXY() override;
};

#include "VekMathSingleMemoryXY.h"

#include <memory>

#include "VekMathAttrScaleOption.h"
#include "VekMathBernsteinXY.h"
#include "VekMathInterval.h"
#include "VekMathParts.h"

VekMathSingleMemoryXY::VekMathSingleMemoryXY(const VekMathFunctionXY* f) : f_(f) {
  if (!f_) {
    VekOzmnull();
    VekMathGetNeutralPart(f_);
  }
}

VekMathSingleMemoryXY::~VekMathSingleMemoryXY() {
  if (owned_) delete f_;
}

bool VekMathSingleMemoryXY::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathSingleMemoryXY") || VekMathFunctionXY::IsAKindOf(name);
}

bool VekMathSingleMemoryXY::IsOption(int options) const { return f_->IsOption(options); }

int VekMathSingleMemoryXY::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  if (n >= 1 && components) components[0] = f_;
  return 1;
}

double VekMathSingleMemoryXY::Recall(double x, double y, int options, int index) const {
  if (x != x_ || y != y_) x_ = x, y_ = y, known_ = 0;
  const int missing = options & ~known_;
  if (missing) {
    double* v = values_;
    f_->Eval(x, y, missing, v, v + 1, v + 2, v + 3, v + 4, v + 5);
    known_ |= missing;
  }
  return values_[index];
}

double VekMathSingleMemoryXY::Eval(const double& x, const double& y) const { return Recall(x, y, 1, 0); }

void VekMathSingleMemoryXY::Eval(const double& x, const double& y, int options, double* f, double* fx, double* fy,
                                 double* fxx, double* fxy, double* fyy) const {
  if (!(options &= 7)) return;
  Recall(x, y, options, 0);
  double* const out[6] = {f, fx, fy, fxx, fxy, fyy};
  const int bits[6] = {1, 2, 2, 4, 4, 4};
  for (int i = 0; i < 6; ++i)
    if (options & bits[i] && out[i]) *out[i] = values_[i];
}

double VekMathSingleMemoryXY::EvalFirstDerivX(const double& x, const double& y) const { return Recall(x, y, 2, 1); }

double VekMathSingleMemoryXY::EvalFirstDerivY(const double& x, const double& y) const { return Recall(x, y, 2, 2); }

double VekMathSingleMemoryXY::EvalSecondDerivX2(const double& x, const double& y) const { return Recall(x, y, 4, 3); }

double VekMathSingleMemoryXY::EvalSecondDerivXY(const double& x, const double& y) const { return Recall(x, y, 4, 4); }

double VekMathSingleMemoryXY::EvalSecondDerivY2(const double& x, const double& y) const { return Recall(x, y, 4, 5); }

void VekMathSingleMemoryXY::EvalAllThirdDerivs(const double& x, const double& y, double& xxx, double& xxy, double& xyy,
                                               double& yyy) const {
  f_->EvalAllThirdDerivs(x, y, xxx, xxy, xyy, yyy);
}

VekMathInterval VekMathSingleMemoryXY::Eval(const VekMathInterval& x, const VekMathInterval& y,
                                            const VekTolerance& tolerance) const {
  return f_->Eval(x, y, tolerance);
}

VekMathInterval VekMathSingleMemoryXY::EvalFirstDerivX(const VekMathInterval& x, const VekMathInterval& y,
                                                       const VekTolerance& tolerance) const {
  return f_->EvalFirstDerivX(x, y, tolerance);
}

VekMathInterval VekMathSingleMemoryXY::EvalFirstDerivY(const VekMathInterval& x, const VekMathInterval& y,
                                                       const VekTolerance& tolerance) const {
  return f_->EvalFirstDerivY(x, y, tolerance);
}

VekMathInterval VekMathSingleMemoryXY::EvalSecondDerivX2(const VekMathInterval& x, const VekMathInterval& y,
                                                         const VekTolerance& tolerance) const {
  return f_->EvalSecondDerivX2(x, y, tolerance);
}

VekMathInterval VekMathSingleMemoryXY::EvalSecondDerivXY(const VekMathInterval& x, const VekMathInterval& y,
                                                         const VekTolerance& tolerance) const {
  return f_->EvalSecondDerivXY(x, y, tolerance);
}

VekMathInterval VekMathSingleMemoryXY::EvalSecondDerivY2(const VekMathInterval& x, const VekMathInterval& y,
                                                         const VekTolerance& tolerance) const {
  return f_->EvalSecondDerivY2(x, y, tolerance);
}

void VekMathSingleMemoryXY::EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f,
                                     double* fx, double* fy, double* fxx, double* fxy, double* fyy) const {
  f_->EvalGrid(nx, x, ny, y, options, f, fx, fy, fxx, fxy, fyy);
}

VekMathFunctionXY* VekMathSingleMemoryXY::Duplicate() const { return new VekMathSingleMemoryXY(f_); }

VekMathFunctionXY* VekMathSingleMemoryXY::DeepDuplicate() const { return DeepDuplicateWithTol(nullptr); }

VekMathFunctionXY* VekMathSingleMemoryXY::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  std::unique_ptr<VekMathFunctionXY> f(f_->DeepDuplicateWithTol(tolerance));
  auto* copy = new VekMathSingleMemoryXY(f.get());
  f.release();
  copy->owned_ = true;
  return copy;
}

bool VekMathSingleMemoryXY::GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const {
  return f_->GetBernstein(box, out);
}

const VekTolerance& VekMathSingleMemoryXY::GetTolerance() const { return f_->GetTolerance(); }

void VekMathSingleMemoryXY::GetScaleOption(VekMathAttrScaleOption& out) const { f_->GetScaleOption(out); }

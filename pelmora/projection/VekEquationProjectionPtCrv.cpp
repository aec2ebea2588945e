#include "pelmora/projection/VekEquationProjectionPtCrv.h"

#include <array>
#include <cstring>
#include <memory>

#include "VekCurve.h"
#include "VekFunctionXReader.h"
#include "VekMathBernstein.h"
#include "VekMathFunctionDomainType.h"
#include "VekMathInterval.h"
#include "VekMathPoint.h"
#include "VekMathStream.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/factories/ProjectionFactories.h"

VekEquationProjectionPtCrv::VekEquationProjectionPtCrv(VekSoftwareConfiguration* configuration, const double point[3],
                                                       const VekMathFunctionX* x, const VekMathFunctionX* y,
                                                       const VekMathFunctionX* z, const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance, 2, 1),
      c_(3, std::array<const VekMathFunctionX*, 3>{x, y, z}.data()),
      p_{point[0], point[1], point[2]},
      configuration_(configuration),
      isComplete_(x && y && z) {}

VekEquationProjectionPtCrv::VekEquationProjectionPtCrv(VekSoftwareConfiguration* configuration,
                                                       const VekMathPoint& point, const VekMathFunctionX* x,
                                                       const VekMathFunctionX* y, const VekMathFunctionX* z,
                                                       const VekTolerance& tolerance)
    : VekEquationProjectionPtCrv(configuration, std::array<double, 3>{point[0], point[1], point[2]}.data(), x, y, z,
                                 tolerance) {}

VekMathFunctionX* VekCreateEquationProjectionPtCrv(VekSoftwareConfiguration* configuration,
                                                   const VekTolerance& tolerance, const double point[3],
                                                   const VekCurve* curve, int arc) {
  if (!curve) {
    VekOzmnull();
    return nullptr;
  }
  const VekMathFunctionX *x, *y, *z;
  curve->GetArcEquation(arc, x, y, z);
  return new VekEquationProjectionPtCrv(configuration, point, x, y, z, tolerance);
}

bool VekEquationProjectionPtCrv::IsAKindOf(const char* name) const {
  return SameName(name, IsA()) || VekMathBasisFunctionX::IsAKindOf(name);
}

int VekEquationProjectionPtCrv::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  return c_.Components(n, components);
}

double VekEquationProjectionPtCrv::Eval(const double& t) const {
  double f;
  Eval(t, 1, &f, nullptr, nullptr);
  return f;
}

double VekEquationProjectionPtCrv::EvalFirstDeriv(const double& t) const {
  double df;
  Eval(t, 2, nullptr, &df, nullptr);
  return df;
}

double VekEquationProjectionPtCrv::EvalSecondDeriv(const double& t) const {
  double d2f;
  Eval(t, 4, nullptr, nullptr, &d2f);
  return d2f;
}

void VekEquationProjectionPtCrv::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  if (!isComplete_) VekOzmnull();
  const int orders = options & 6 ? 7 : 3;
  double value = 0, first = 0, second = 0;
  for (int i = 0; i < 3 && isComplete_; ++i) {
    double c = 0, dc = 0, d2c = 0;
    c_[i].Eval(t, orders, &c, &dc, &d2c);
    const double d = p_[i] - c;
    value += d * dc, first += d * d2c - dc * dc;
    if (options & 4) second += d * c_[i].EvalThirdDeriv(t) - 3 * dc * d2c;
  }
  if (options & 1 && f) *f = value;
  if (options & 2 && df) *df = first;
  if (options & 4 && d2f) *d2f = second;
}

VekMathInterval VekEquationProjectionPtCrv::Eval(const VekMathInterval& t) const {
  VekMathInterval sum(0, 0);
  if (!isComplete_) VekOzmnull();
  for (int i = 0; i < 3 && isComplete_; ++i) {
    VekMathInterval c, dc;
    c_[i].Eval(t, 48, &c, &dc, nullptr);
    sum = sum - (c - p_[i]) * dc;
  }
  return sum;
}

VekMathInterval VekEquationProjectionPtCrv::EvalFirstDeriv(const VekMathInterval& t) const {
  VekMathInterval sum(0, 0);
  if (!isComplete_) VekOzmnull();
  for (int i = 0; i < 3 && isComplete_; ++i) {
    VekMathInterval c, dc, d2c;
    c_[i].Eval(t, 112, &c, &dc, &d2c);
    sum = sum - (c - p_[i]) * d2c - square(dc);
  }
  return sum;
}

VekMathInterval VekEquationProjectionPtCrv::EvalSecondDeriv(const VekMathInterval& t) const {
  VekMathInterval sum(0, 0);
  if (!isComplete_) VekOzmnull();
  for (int i = 0; i < 3 && isComplete_; ++i) {
    VekMathInterval c, dc, d2c;
    c_[i].Eval(t, 112, &c, &dc, &d2c);
    sum = sum - (c - p_[i]) * c_[i].EvalThirdDeriv(t) - 3. * (dc * d2c);
  }
  return sum;
}

bool VekEquationProjectionPtCrv::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  if (!isComplete_) return false;
  for (int i = 0; i < 3; ++i) {
    VekMathBernstein part;
    if (!c_[i].GetBernstein(interval, part)) return false;
    VekMathBernstein slope = part;
    if (!slope.Differentiate(interval.Length())) return false;
    slope.Scale(-1);
    part.AddConstant(-p_[i]);
    if (!part.Multiply(slope)) return false;
    if (i == 0)
      out = part;
    else if (!out.Add(part))
      return false;
  }
  return true;
}

VekMathFunctionX* VekEquationProjectionPtCrv::Duplicate() const { return new VekEquationProjectionPtCrv(*this); }

VekMathFunctionX* VekEquationProjectionPtCrv::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  if (!isComplete_) return nullptr;
  std::unique_ptr<VekEquationProjectionPtCrv> copy(new VekEquationProjectionPtCrv(
      configuration_.Get(), p_, &c_[0], &c_[1], &c_[2], tolerance ? *tolerance : GetTolerance()));
  copy->c_.OwnCopies(tolerance);
  return copy.release();
}

// --- Streaming

short VekEquationProjectionPtCrv::GetStreamDomainType(char* domain) const {
  if (domain) std::memcpy(domain, VekMathFunctionDomainType_Pelmora, 3);
  return 15;
}

bool VekEquationProjectionPtCrv::_IsStreamable(int, bool& answer) const { return answer = true; }

void VekEquationProjectionPtCrv::Stream(VekMathStream& stream, const char*) const {
  StreamHead(stream, this, IsA());
  stream.WriteShort(1);
  for (const double coordinate : p_) stream.WriteDouble(coordinate);
  for (int i = 0; i < 3; ++i) c_[i].Stream(stream);
}

VekMathFunctionX* VekEquationProjectionPtCrv::Read(VekMathStream& stream, const VekTolerance& tolerance) {
  short version;
  double p[3];
  stream.ReadShort(version);
  for (double& coordinate : p) stream.ReadDouble(coordinate);
  std::unique_ptr<VekMathFunctionX> c[3];
  for (std::unique_ptr<VekMathFunctionX>& part : c) {
    VekMathFunctionX* read = nullptr;
    UnStream(stream, read, tolerance);
    part.reset(read);
  }
  if (!c[0] || !c[1] || !c[2]) return nullptr;
  return VekEquationProjectionPtCrv(nullptr, p, c[0].get(), c[1].get(), c[2].get(), tolerance).DeepDuplicate();
}
static const VekFunctionXReader reader(15, &VekEquationProjectionPtCrv::Read);

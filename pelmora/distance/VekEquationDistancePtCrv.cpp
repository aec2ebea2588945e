/*
 * Gives the square distance between a fixed point and a curve x(t), y(t), z(t) as a function of t,
 * with its derivatives, so that its minima can be looked for. Each form sums (c - p)^2 over the
 * three coordinates: for numbers, for intervals and as Bernstein polynomials. The short
 * evaluations for a number go through the one Eval that takes options. All evaluations depend on
 * isComplete_, which is false when a component was not given. Stream and Read share one layout and
 * must change together.
 */
#include "pelmora/distance/VekEquationDistancePtCrv.h"

#include <array>
#include <cstring>
#include <memory>

#include "VekFunctionXReader.h"
#include "VekMathBernstein.h"
#include "VekMathFunctionDomainType.h"
#include "VekMathInterval.h"
#include "VekMathPoint.h"
#include "VekMathStream.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"

VekEquationDistancePtCrv::VekEquationDistancePtCrv(VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                                                   const VekMathFunctionX* x, const VekMathFunctionX* y,
                                                   const VekMathFunctionX* z, const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance),
      c_(3, std::array<const VekMathFunctionX*, 3>{x, y, z}.data()),
      configuration_(configuration),
      isComplete_(x && y && z) {
  SetPoint(point);
  // Below this level the scale option stays as the base class has set it.
  if (GetOzmLevel(configuration_.Get(), "") >= VekOzmVersionLevel_Sweep_XScaleR34GA)
    SetScaleOption(VekMathAttrScaleOption(2, 1));
}

void VekEquationDistancePtCrv::SetPoint(const VekMathPoint& point) { point.GetCoord(p_); }

bool VekEquationDistancePtCrv::IsAKindOf(const char* name) const {
  return SameName(name, IsA()) || VekMathBasisFunctionX::IsAKindOf(name);
}

bool VekEquationDistancePtCrv::IsOption(int options) const {
  if (!isComplete_) VekOzmnull();
  if (!isComplete_ || options & ~0x7F) return false;
  // An order can be had only if the components offer it and the lower ones it is built from. The
  // second derivative contains the first ones of the components, so 4 becomes 6; for intervals 32
  // becomes 48 and 64 becomes 112.
  const int wanted = options | (options & 4 ? 2 : 0) | (options & 64 ? 48 : options & 32 ? 16 : 0);
  return (wanted & ~c_.NativeOptions()) == 0;
}

int VekEquationDistancePtCrv::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  return c_.Components(n, components);
}

double VekEquationDistancePtCrv::Eval(const double& t) const {
  double f;
  // One bit is set for the one result wanted; the null pointers stand for orders that are not
  // asked for.
  Eval(t, 1, &f, nullptr, nullptr);
  return f;
}

double VekEquationDistancePtCrv::EvalFirstDeriv(const double& t) const {
  double df;
  Eval(t, 2, nullptr, &df, nullptr);
  return df;
}

double VekEquationDistancePtCrv::EvalSecondDeriv(const double& t) const {
  double d2f;
  Eval(t, 4, nullptr, nullptr, &d2f);
  return d2f;
}

void VekEquationDistancePtCrv::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  if (!isComplete_) VekOzmnull();
  // The curve is evaluated once, with the highest order asked for and those below it.
  const int orders = !isComplete_ ? 0 : options & 4 ? 7 : options & 2 ? 3 : options & 1;
  double value = 0, first = 0, second = 0;
  // With no order to evaluate the sums stay 0, and so an incomplete equation answers 0 for
  // whatever is asked.
  for (int i = 0; i < 3 && orders; ++i) {
    double c = 0, dc = 0, d2c = 0;
    c_[i].Eval(t, orders, &c, &dc, &d2c);
    const double d = c - p_[i];
    // The factor 2 of both derivatives is left to the end. For one coordinate with c = 5, p = 2,
    // dc = 4 and d2c = 1, d is 3 and the sums are 9, 12 and 19, which gives 9, 24 and 38.
    value += d * d, first += d * dc, second += dc * dc + d * d2c;
  }
  if (options & 1 && f) *f = value;
  if (options & 2 && df) *df = 2 * first;
  if (options & 4 && d2f) *d2f = 2 * second;
}

double VekEquationDistancePtCrv::EvalThirdDeriv(const double& t) const {
  if (!isComplete_) {
    VekOzmnull();
    return 0;
  }
  double sum = 0;
  for (int i = 0; i < 3; ++i) {
    double c, dc, d2c;
    c_[i].Eval(t, 7, &c, &dc, &d2c);
    // This is half the third derivative of (c - p)^2. For c = t^3 and p = 0 at t = 1 it is 1 * 6 +
    // 3 * 3 * 6 = 60, and twice that is 120, the third derivative of t^6.
    sum += (c - p_[i]) * c_[i].EvalThirdDeriv(t) + 3 * dc * d2c;
  }
  return 2 * sum;
}

VekMathInterval VekEquationDistancePtCrv::Eval(const VekMathInterval& t) const {
  VekMathInterval sum(0, 0);
  if (!isComplete_) VekOzmnull();
  for (int i = 0; i < 3 && isComplete_; ++i) sum = sum + square(c_[i].Eval(t) - p_[i]);
  return isComplete_ ? sum : t;
}

VekMathInterval VekEquationDistancePtCrv::EvalFirstDeriv(const VekMathInterval& t) const {
  VekMathInterval sum(0, 0);
  if (!isComplete_) VekOzmnull();
  for (int i = 0; i < 3 && isComplete_; ++i) {
    VekMathInterval c, dc;
    // 48 is 16 + 32, the interval forms of the value and the first derivative; the second is not
    // needed.
    c_[i].Eval(t, 48, &c, &dc, nullptr);
    sum = sum + (c - p_[i]) * dc;
  }
  return isComplete_ ? 2. * sum : t;
}

VekMathInterval VekEquationDistancePtCrv::EvalSecondDeriv(const VekMathInterval& t) const {
  VekMathInterval sum(0, 0);
  if (!isComplete_) VekOzmnull();
  for (int i = 0; i < 3 && isComplete_; ++i) {
    VekMathInterval c, dc, d2c;
    // 112 adds 64, the interval form of the second derivative, to the 48 used for the first.
    c_[i].Eval(t, 112, &c, &dc, &d2c);
    sum = sum + square(dc) + (c - p_[i]) * d2c;
  }
  return isComplete_ ? 2. * sum : t;
}

bool VekEquationDistancePtCrv::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  if (!isComplete_) return false;
  for (int i = 0; i < 3; ++i) {
    VekMathBernstein part;
    // A failure at any component ends the work, and out may then hold the sum of the components
    // before it. It counts only when the answer is true.
    if (!c_[i].GetBernstein(interval, part)) return false;
    part.AddConstant(-p_[i]);
    if (!part.Square()) return false;
    // The first square replaces whatever out held, so the caller need not clear it.
    if (i == 0)
      out = part;
    else if (!out.Add(part))
      return false;
  }
  return true;
}

VekMathFunctionX* VekEquationDistancePtCrv::Duplicate() const { return new VekEquationDistancePtCrv(*this); }

VekMathFunctionX* VekEquationDistancePtCrv::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  if (!isComplete_) return nullptr;
  std::unique_ptr<VekEquationDistancePtCrv> copy(new VekEquationDistancePtCrv(
      configuration_.Get(), VekMathPoint(p_), &c_[0], &c_[1], &c_[2], tolerance ? *tolerance : GetTolerance()));
  // Up to here the copy refers to the components of this equation. Read depends on this step,
  // because its own components are gone when it returns.
  copy->c_.OwnCopies(tolerance);
  return copy.release();
}

// --- Streaming

short VekEquationDistancePtCrv::GetStreamDomainType(char* domain) const {
  // Just three characters are copied, with no end mark.
  if (domain) std::memcpy(domain, VekMathFunctionDomainType_Pelmora, 3);
  // The same number registers Read at the end of this code; if they differ, the reader is not
  // found for what Stream has written.
  return 17;
}

bool VekEquationDistancePtCrv::_IsStreamable(int, bool& answer) const { return answer = true; }

// The layout is the head, a short, the three coordinates of the point and then the components in
// the order x, y, z. Read starts behind the head.
void VekEquationDistancePtCrv::Stream(VekMathStream& stream, const char*) const {
  StreamHead(stream, this, IsA());
  stream.WriteShort(1);
  for (const double coordinate : p_) stream.WriteDouble(coordinate);
  for (int i = 0; i < 3; ++i) c_[i].Stream(stream);
}

VekMathFunctionX* VekEquationDistancePtCrv::Read(VekMathStream& stream, const VekTolerance& tolerance) {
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
  // All three components are read before this test. Those that did arrive are freed by their
  // holders.
  if (!c[0] || !c[1] || !c[2]) return nullptr;
  return VekEquationDistancePtCrv(nullptr, VekMathPoint(p), c[0].get(), c[1].get(), c[2].get(), tolerance)
      .DeepDuplicate();
}
static const VekFunctionXReader reader(17, &VekEquationDistancePtCrv::Read);

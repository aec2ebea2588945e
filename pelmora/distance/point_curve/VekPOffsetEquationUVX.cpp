/*
 * Evaluates X + d * Y' / sqrt(X'^2 + Y'^2), one coordinate of the plane curve (X, Y) moved
 * sideways by d, for single parameters and for intervals of them. The evaluations share the two
 * functions in c_ and the signed distance d_. Since the direction comes from first derivatives,
 * each derivative of the result needs one more of X and Y. Copies and functions read from a stream
 * end up with their own X and Y through the deep duplication.
 */
#include "pelmora/distance/VekPOffsetEquationUVX.h"

#include <cmath>
#include <cstring>
#include <memory>

#include "VekFunctionXReader.h"
#include "VekMathFunctionDomainType.h"
#include "VekMathInterval.h"
#include "VekMathStream.h"
#include "VekTolerance.h"

VekPOffsetEquationUVX::VekPOffsetEquationUVX(VekSoftwareConfiguration* configuration, const VekMathFunctionX* x,
                                             const VekMathFunctionX* y, double d, const VekTolerance& tolerance)
    : VekMathCombinedFunctionX(tolerance), c_({x, y}), d_(d), configuration_(configuration) {}

bool VekPOffsetEquationUVX::IsAKindOf(const char* name) const {
  return SameName(name, "VekPOffsetEquationUVX") || VekMathCombinedFunctionX::IsAKindOf(name);
}

// Each order needs the next one of X and Y.
bool VekPOffsetEquationUVX::IsOption(int options) const {
  if (options & ~0x37) return false;
  // The shift adds the next order to each one asked for: 0x1 becomes 0x3, and 0x4 becomes 0xC. One
  // wanted bit that X and Y do not offer is enough to refuse.
  const int wanted = options | (options & 0x37) << 1;
  return (wanted & ~c_.NativeOptions()) == 0;
}

int VekPOffsetEquationUVX::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  return c_.Components(n, components);
}

void VekPOffsetEquationUVX::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  double x, x1, x2, y, y1, y2;
  // Second derivatives are fetched even for the value alone, because the branch for a curve that
  // stands still takes its direction from them.
  c_[0].Eval(t, VekEvalUpToSecond, &x, &x1, &x2);
  c_[1].Eval(t, VekEvalUpToSecond, &y, &y1, &y2);
  double square = x1 * x1 + y1 * y1;
  if (square < GetTolerance().SquareMinLength()) {
    // Where the curve stands still, its direction is that of its next derivative.
    const double bend = std::hypot(x2, y2);
    // With x2 = 3, y2 = 4 and d_ = 10 the offset is 10 * 4 / 5 = 8. If the second derivative
    // vanishes too, there is no direction and X is returned unmoved.
    if (options & VekEvalValue && f) *f = x + (bend > 0 ? d_ * y2 / bend : 0);
    if (options & VekEvalFirst && df) *df = x1;
    if (options & VekEvalSecond && d2f) *d2f = x2;
    return;
  }
  // The curvature is signed. On a circle of radius 2, at x1 = 0, y1 = 2, x2 = -2, y2 = 0, it is 4
  // / (4 * 2) = 0.5, and d_ = 1 moves x from 2 to 3. The derivative of y1 / n is x1 * curvature,
  // which gives the short form of df.
  const double n = std::sqrt(square), curvature = (x1 * y2 - y1 * x2) / (square * n);
  if (options & VekEvalValue && f) *f = x + d_ * y1 / n;
  if (options & VekEvalFirst && df) *df = x1 * (1 + d_ * curvature);
  if (options & VekEvalSecond && d2f) {
    const double x3 = c_[0].EvalThirdDeriv(t), y3 = c_[1].EvalThirdDeriv(t);
    // The derivative of the curvature: the first term comes from its numerator, the second from
    // the cube of the speed below it.
    const double change = (x1 * y3 - y1 * x3) / (square * n) - 3 * curvature * (x1 * x2 + y1 * y2) / square;
    *d2f = x2 * (1 + d_ * curvature) + d_ * x1 * change;
  }
}

// y / sqrt(x^2 + y^2) grows with y; the larger |x|, the nearer it is to 0.
static VekMathInterval GetSine(const VekMathInterval& x, const VekMathInterval& y) {
  const VekMathInterval across = square(x);
  const auto sine = [&](double v, bool isFar) {
    const double n = std::sqrt((isFar ? across.GetMax() : across.GetMin()) + v * v);
    return n > 0 ? v / n : 0;
  };
  // A positive y gives its lowest sine at the largest |x|, a negative one at the smallest; for the
  // highest sine it is the reverse. With x and y both in [3, 4], low is 3 / 5 = 0.6 and high is 4
  // / 5 = 0.8.
  double low = sine(y.GetMin(), y.GetMin() > 0), high = sine(y.GetMax(), y.GetMax() < 0);
  // Where both can be 0 the direction may be straight up or down, so the bound is set to exactly
  // -1 or 1 on each side that y reaches. For y in [0, 2] this gives 0 and 1.
  if (across.GetMin() == 0 && y.Contains(0)) low = y.GetMin() < 0 ? -1 : low, high = y.GetMax() > 0 ? 1 : high;
  return VekMathInterval::Outward(low, high);
}

VekMathInterval VekPOffsetEquationUVX::Eval(const VekMathInterval& t) const {
  const VekMathInterval x1 = c_[0].EvalFirstDeriv(t), y1 = c_[1].EvalFirstDeriv(t);
  // The curve may stand still there and leave in any direction.
  const bool isStill = (square(x1) + square(y1)).GetMin() < GetTolerance().SquareMinLength();
  // No sine lies outside [-1, 1], so in the still case X is widened by the size of d_ on both
  // sides.
  return c_[0].Eval(t) + d_ * (isStill ? VekMathInterval(-1, 1) : GetSine(x1, y1));
}

VekMathInterval VekPOffsetEquationUVX::EvalFirstDeriv(const VekMathInterval& t) const {
  VekMathInterval x1, x2, y1, y2;
  c_[0].Eval(t, VekEvalRange | VekEvalFirstRange | VekEvalSecondRange, nullptr, &x1, &x2);
  c_[1].Eval(t, VekEvalRange | VekEvalFirstRange | VekEvalSecondRange, nullptr, &y1, &y2);
  const VekMathInterval speed = square(x1) + square(y1);
  // The same formula as df above, multiplied out. Since x1 and y1 occur several times, the
  // interval can be wider than the true range.
  return x1 + d_ * ((x1 * (x1 * y2 - y1 * x2)) * reciprocal(speed * sqrt(speed)));
}

VekMathFunctionX* VekPOffsetEquationUVX::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  std::unique_ptr<VekPOffsetEquationUVX> copy(
      new VekPOffsetEquationUVX(configuration_.Get(), &c_[0], &c_[1], d_, tolerance ? *tolerance : GetTolerance()));
  // Up to here the copy was built on the parts of this object. It needs its own before it is
  // handed out, or it could not outlive the original.
  copy->c_.OwnCopies(tolerance);
  return copy.release();
}

// --- Streaming

short VekPOffsetEquationUVX::GetStreamDomainType(char* domain) const {
  // The caller's buffer needs room for three characters; null is accepted when only the number is
  // wanted.
  if (domain) std::memcpy(domain, VekMathFunctionDomainType_Pelmora, 3);
  return 19;
}

bool VekPOffsetEquationUVX::_IsStreamable(int, bool& answer) const { return answer = true; }

// After the head come the configuration flag, the configuration if there is one, the distance, X
// and Y. Read starts at the flag and follows the same order.
void VekPOffsetEquationUVX::Stream(VekMathStream& stream, const char*) const {
  StreamHead(stream, this, "POffsetEquationUVX");
  VekSoftwareConfiguration* const configuration = configuration_.Get();
  stream.WriteBoolean(configuration != nullptr);
  if (configuration) stream.WriteConfig(configuration);
  stream.WriteDouble(d_);
  for (int i = 0; i < 2; ++i) c_[i].Stream(stream);
}

VekMathFunctionX* VekPOffsetEquationUVX::Read(VekMathStream& stream, const VekTolerance& tolerance) {
  const bool hasConfiguration = stream.Read<bool>();
  VekSoftwareConfiguration* const made = VekCreateSoftwareConfiguration();
  // The reference must hold the new configuration before the creator's hold on it is released,
  // since ReadConfig and the result still use it.
  const VekConfigurationRef kept(made);
  VekSoftwareConfigurationRelease(made, nullptr);
  if (hasConfiguration) stream.ReadConfig(kept.Get());
  const double d = stream.Read<double>();
  std::unique_ptr<VekMathFunctionX> parts[2];
  for (auto& part : parts) {
    VekMathFunctionX* read = nullptr;
    UnStream(stream, read, tolerance);
    part.reset(read);
  }
  if (!parts[0] || !parts[1]) return nullptr;
  // The parts are destroyed on return, so the temporary built on them cannot be handed out; its
  // deep duplicate can.
  return VekPOffsetEquationUVX(kept.Get(), parts[0].get(), parts[1].get(), d, tolerance).DeepDuplicate();
}
// The number must equal the one GetStreamDomainType returns, or written functions would not find
// this reader.
static const VekFunctionXReader reader(19, &VekPOffsetEquationUVX::Read);

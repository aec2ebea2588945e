#include "VekProcOffsetSurface.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VekCurve.h"
#include "VekFindTips.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathVector.h"
#include "VekMeasureWay.h"
#include "VekReferenceVisitor.h"
#include "VekSteadyTangents.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

VekProcOffsetSurface::VekProcOffsetSurface(VekGeoFactory* holder, VekSurface* reference, double offset)
    : VekSurface(holder), base_(reference), offset_(offset) {
  if (!reference) VekGeometricObjectsInputError::Raise("An offset surface is given no surface to offset");
  if (!std::isfinite(offset)) VekGeometricObjectsInputError::Raise("The distance of an offset surface is not finite");
  if (reference->GetBasicSurface() != reference)
    VekGeometricObjectsInputError::Raise("An exact offset stands on a basic surface");
  reference_ = reference->GetParamReference();
  maxLimits_ = reference->GetMaxLimits();
  SetCurrentLimits(maxLimits_);
  UpdateLeaps();
}

void VekProcOffsetSurface::UpdateLeaps() {
  auto fresh = std::make_shared<Leaps>();
  if (offset_ != 0) fresh->steady = VekSteadyTangents::Create(*base_);
  for (int k = 0; k < 2 && offset_ != 0; ++k) {
    std::vector<double>& leaps = fresh->at[k] = VekFindTips(*base_, k);
    const std::vector<double> cusps = VekFindCusps(*base_, k);
    leaps.insert(leaps.end(), cusps.begin(), cusps.end());
    std::sort(leaps.begin(), leaps.end());
    if (leaps.empty()) continue;
    double ends[4];
    base_->GetLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
    const double length = VekMeasureWay(8, [&](double share) {
      double at[2] = {ends[0], ends[1]};
      at[k] = std::lerp(ends[k], ends[k + 2], share);
      return base_->EvalPoint(base_->CreateParam(at[0], at[1]));
    });
    const double resolution = GetToleranceObject().Resolution();
    fresh->width[k] = resolution * (ends[k + 2] - ends[k]) / std::max(length, resolution);
  }
  std::shared_ptr<const Leaps> old = fresh;
  leaps_.swap(old);
  if (old) Retire(old);  // evaluations may still be reading it
}

void VekProcOffsetSurface::GetMaxLimits(VekSurLimits& limits) const {
  limits.SetToIntersection(maxLimits_, base_->GetMaxLimits());  // the base may have been cut back
}

void VekProcOffsetSurface::Update(int, int, int, int) {
  // The shared reference already has the new patches. The range follows here.
  const VekSurLimits former = maxLimits_;
  maxLimits_ = base_->GetMaxLimits();
  UpdateLeaps();
  DefinitionChanged(former);
}

void VekProcOffsetSurface::FollowScaleU(double factor) {
  ScaleLimitsU(factor);
  maxLimits_ = ScaleU(maxLimits_, factor);
  UpdateLeaps();
  DefinitionChanged(maxLimits_);
}

bool VekProcOffsetSurface::LiesBesideReference() const { return !base_->GetMaxLimits().IsIntersecting(maxLimits_); }

unsigned VekProcOffsetSurface::GetChangeCounter() const {
  return VekSurface::GetChangeCounter() + base_->GetChangeCounter();
}
int VekProcOffsetSurface::GetContinuityInPatch(int i, int j) const {
  const int base = base_->GetContinuityInPatch(i, j);  // the normal takes one order
  return base >= 3 ? base : std::max(base - 1, -1);
}
std::span<const double> VekProcOffsetSurface::GetInnerLines(int order) const {
  return base_->GetInnerLines(std::min(order + 1, 3));
}
void VekProcOffsetSurface::FindLines(std::vector<VekSurLine>& lines) const {
  base_->FindLines(lines);
  for (const double u : GetLeaps(0)) lines.push_back({1, 0, u});
  for (const double v : GetLeaps(1)) lines.push_back({0, 1, v});
}
int VekProcOffsetSurface::GetContinuityAcrossPatches() const {
  const int base = base_->GetContinuityAcrossPatches();
  return base >= VekCurve::kSmooth ? base : std::max(base - 1, -1);
}

namespace {

// The derivative of Su x Sv by u (k = 0) or v, from a jet of the second order.
VekMathVector GetSlope(const double* jet, int k) {
  const VekJet3<double, 2> surface(jet);
  const VekJet3<double, 1> cross = surface.DerivU().Cross(surface.DerivV());
  VekMathVector slope;
  for (int c = 0; c < 3; ++c) slope[c] = cross.x[c].c[VekJetIndex(k == 0, k == 1)];
  return slope;
}
// The second derivative, from a jet of the third order.
VekMathVector GetBend(const double* jet, int k) {
  const VekJet3<double, 3> surface(jet);
  const VekJet3<double, 2> cross = surface.DerivU().Cross(surface.DerivV());
  VekMathVector bend;
  for (int c = 0; c < 3; ++c) bend[c] = 2 * cross.x[c].c[VekJetIndex(k == 0 ? 2 : 0, k == 0 ? 0 : 2)];
  return bend;
}
// How far from a pole Su x Sv has lost half its digits.
double GetWidth(const double* jet, const VekMathVector& slope) {
  return 1e-8 * std::max(VekMathVector(jet + 3).SquareNorm(), VekMathVector(jet + 6).SquareNorm()) / slope.Norm();
}

}  // namespace

// Whether a normal that was found as a limit points to the wrong side: to the one beyond a tip, of which the tip itself
// belongs to the part that begins there, or to none that the base has.
bool VekProcOffsetSurface::IsOfWrongSide(int i, int j, double u, double v, const double* normal) const {
  constexpr double kNear = 10;  // widths
  double used[4];
  base_->GetLimits().GetExtremities(used[0], used[1], used[2], used[3]);
  for (int k = 0; k < 2; ++k)
    for (const double tip : GetLeaps(k)) {
      const double near = GetWidthOfLeap(k);
      if (std::fabs(used[k] - tip) <= near || std::fabs(used[k + 2] - tip) <= near) continue;  // the limit is inside
      double jet[18];
      base_->EvalJet(i, j, u, v, 2, jet);
      const VekMathVector slope = GetSlope(jet, k);
      const double height = (k == 0 ? u : v) - tip;
      if (std::fabs(height) <= kNear * GetWidth(jet, slope))
        return (slope * VekMathVector(normal) < 0) == (height >= 0);
    }
  // Where Su x Sv vanishes without turning round, it points to one side on both sides of the pole, and its second
  // derivative shows that one.
  const VekSurLimits patch = base_->GetPatchLimits(i, j);
  if (patch.IsEmpty()) return false;
  double x[4], jet[30];
  patch.GetExtremities(x[0], x[1], x[2], x[3]);
  base_->EvalJet(i, j, u, v, 3, jet);
  const VekMathVector cross = VekMathVector(jet + 3) ^ VekMathVector(jet + 6);
  for (int k = 0; k < 2; ++k) {
    constexpr double kLeast = 1e-6, kDouble = 0.2;  // a quarter for a square
    const VekMathVector slope = GetSlope(jet, k), bend = GetBend(jet, k) * 0.5;
    const double width = x[k + 2] - x[k], size = bend.Norm() * width * width;
    if (size > kLeast * std::max(VekMathVector(jet + 3).SquareNorm(), VekMathVector(jet + 6).SquareNorm()) &&
        slope.Norm() * width > kLeast * kLeast * size && cross.Norm() * bend.Norm() > kDouble * slope.SquareNorm())
      return bend * VekMathVector(normal) < 0;
  }
  return false;
}

bool VekProcOffsetSurface::EvalSteadyNormal(int i, int j, double u, double v, int order, double* normal) const {
  const VekSteadyTangents* const steady = GetSteadyTangents();
  return steady && steady->EvalNormal(*base_, i, j, u, v, order, normal);
}

void VekProcOffsetSurface::EvalJet(int i, int j, double u, double v, int order, double* jet) const {
  if (order > 4) std::fill(jet, jet + 3 * VekJetSize(order), 0.0);  // the base ends with its fifth order
  VekJetDispatch<4>(order, [&](auto constant) {
    constexpr int N = constant;
    double base[3 * VekJetSize(N + 1)];
    base_->EvalJet(i, j, u, v, N + 1, base);
    const VekJet3<double, N + 1> surface(base);
    const VekJet3<double, N> cross = surface.DerivU().Cross(surface.DerivV());
    const VekJet<double, N> square = cross.SquareNorm();
    const double su = base[3] * base[3] + base[4] * base[4] + base[5] * base[5];
    const double sv = base[6] * base[6] + base[7] * base[7] + base[8] * base[8], longest = std::max(su, sv);
    double normal[3 * VekJetSize(N)];
    const VekSteadyTangents* const steady = GetSteadyTangents();
    if (!steady || !steady->EvalNormal(*base_, i, j, u, v, N, normal, base)) {
      // As everywhere: the cross product has more than half its digits.
      if (square.c[0] > 1e-16 * longest * longest && longest > kVekPerhapsVanished)
        (cross * square.InverseRoot()).Store(normal);
      else if (!base_->EvalNormalJet(i, j, u, v, N, normal))
        std::fill(normal, normal + 3 * VekJetSize(N), 0.0);
      else if (IsOfWrongSide(i, j, u, v, normal))
        for (double& x : normal) x = -x;
    }
    for (int k = 0; k < 3 * VekJetSize(N); ++k) jet[k] = base[k] + offset_ * normal[k];
  });
}

namespace {

// A line along which the base has no normal.
struct Pole {
  bool isInV;    // a value of v, else of u
  bool isHigh;   // the surface lies below that value
  double at;     // that value
  double width;  // places up to so far beyond are taken for the pole itself
  // 1 where Su x Sv turns round; 2 where it only vanishes, as for a profile that touches the axis it is turned about,
  // or stands still in a corner.
  int order = 1;
};

// Finds the pole that a rectangle is close to, for its size: a border of its patch, or of what the base uses of it. The
// patch of a turned arc may go on beyond the top of a dome, and rounded limits may miss the top a little. Tips inside
// patches are known; for other lines inside them, as those through a cusp, small rectangles are searched.
std::optional<Pole> FindPole(const VekProcOffsetSurface& offset, int i, int j, const VekMathInterval& u,
                             const VekMathInterval& v) {
  const VekSurface& base = *offset.GetReferenceSurface();
  const VekSurLimits patch = base.GetPatchLimits(i, j);
  if (patch.IsEmpty()) return std::nullopt;
  double x[4], used[4];
  patch.GetExtremities(x[0], x[2], x[1], x[3]);
  base.GetLimits().GetExtremities(used[0], used[2], used[1], used[3]);
  const double near[2] = {1e-12 * (x[1] - x[0]) + 3 * u.Length(), 1e-12 * (x[3] - x[2]) + 3 * v.Length()};
  const auto evalJet = [&](int k, double at, double share, int order, double* jet) {
    const double along = x[2 - 2 * k] + share * (x[3 - 2 * k] - x[2 - 2 * k]);
    base.EvalJet(i, j, k == 0 ? at : along, k == 0 ? along : at, order, jet);
  };
  const VekSteadyTangents* const steady = offset.GetSteadyTangents();
  const auto isPole = [&](int k, double at) {
    for (int n = 0; n <= 3; ++n) {
      double jet[9];
      evalJet(k, at, 0.3 * n, 1, jet);
      VekMathVector Su(jet + 3), Sv(jet + 6);
      for (const int along : {0, 1}) {
        if (!steady || !steady->StandsStill(along, i, j)) continue;
        const double other = x[2 - 2 * k] + 0.3 * n * (x[3 - 2 * k] - x[2 - 2 * k]);
        steady->EvalJet(along, i, j, k == 0 ? at : other, k == 0 ? other : at, 1, jet);
        (along == 0 ? Su : Sv) = VekMathVector(jet + 3 + 3 * along);
      }
      if (!((Su ^ Sv).Norm() <= 1e-12 * std::max(Su.SquareNorm(), Sv.SquareNorm()))) return false;
    }
    return true;
  };
  // As where three control points are one, which makes a corner.
  const auto isDouble = [&](int k, double at) {
    constexpr double kVanished = 1e-9;
    for (int n = 0; n <= 3; ++n) {
      double jet[30];
      evalJet(k, at, 0.3 * n, 3, jet);
      if (!(GetSlope(jet, k).Norm() < kVanished * GetBend(jet, k).Norm() * (x[2 * k + 1] - x[2 * k]))) return false;
    }
    return true;
  };
  const bool touches[4] = {u.GetMin() <= x[0] + near[0], u.GetMax() >= x[1] - near[0], v.GetMin() <= x[2] + near[1],
                           v.GetMax() >= x[3] - near[1]};
  for (int k = 0; k < 2; ++k)
    for (const double tip : offset.GetLeaps(k)) {
      const VekMathInterval& across = k == 0 ? u : v;
      if (!across.Contains(tip, near[k])) continue;
      double jet[18];
      evalJet(k, tip, 0.5, 2, jet);
      const double epsilon = offset.GetWidthOfLeap(k);
      const bool isHigh = std::fabs(used[2 * k + 1] - tip) <= epsilon ||
                          (std::fabs(used[2 * k] - tip) > epsilon && across.Middle() < tip);
      return Pole{k == 1, isHigh, tip, GetWidth(jet, GetSlope(jet, k))};
    }
  for (int border = 0; border < 4; ++border)
    if (touches[border] && isPole(border / 2, x[border]))
      return Pole{border >= 2, border % 2 == 1, x[border], 0, isDouble(border / 2, x[border]) ? 2 : 1};
  for (int border = 0; border < 4; ++border) {
    const int k = border / 2;
    const VekMathInterval& across = k == 0 ? u : v;
    double at = used[border], width = 0;
    if (at < x[2 * k] || at > x[2 * k + 1] || across.GetMin() > at + near[k] || across.GetMax() < at - near[k])
      continue;
    for (int step = 0; step < 3; ++step) {  // of Newton's method, to where Su x Sv vanishes
      double jet[18];
      evalJet(k, at, 0.5, 2, jet);
      const VekMathVector cross = VekMathVector(jet + 3) ^ VekMathVector(jet + 6), slope = GetSlope(jet, k);
      at -= cross * slope / slope.SquareNorm();
      width = GetWidth(jet, slope);
    }
    if (std::fabs(at - used[border]) <= near[k] && isPole(k, at)) return Pole{k == 1, border % 2 == 1, at, width};
  }
  constexpr double kSmall = 0.05;  // of the patch
  if (u.Length() > kSmall * (x[1] - x[0]) && v.Length() > kSmall * (x[3] - x[2])) return std::nullopt;
  for (const int pole : {2, 1})  // Newton's method goes to a double one, too, but only halves the way
    for (int k = 0; k < 2; ++k) {
      const VekMathInterval& across = k == 0 ? u : v;
      double at = across.Middle(), width = 0;
      for (int step = 0; step < 8 && std::fabs(at - across.Middle()) <= near[k]; ++step) {
        double jet[30];
        evalJet(k, at, 0.5, 3, jet);
        const VekMathVector slope = GetSlope(jet, k);
        if (pole == 1) {
          at -= (VekMathVector(jet + 3) ^ VekMathVector(jet + 6)) * slope / slope.SquareNorm();
          width = GetWidth(jet, slope);
        } else {
          const VekMathVector bend = GetBend(jet, k);
          at -= slope * bend / bend.SquareNorm();
        }
      }
      if (std::fabs(at - across.Middle()) <= near[k] && at > x[2 * k] && at < x[2 * k + 1] && isPole(k, at))
        return Pole{k == 1, across.Middle() < at, at, width, pole};
    }
  return std::nullopt;
}

// Two enclosures of one thing; should rounding set them apart, the first holds.
VekMathInterval Meet(const VekMathInterval& a, const VekMathInterval& b) {
  const double low = std::max(a.GetMin(), b.GetMin()), high = std::min(a.GetMax(), b.GetMax());
  return low <= high ? VekMathInterval(low, high) : a;
}

// A rectangle of parameters as jets see it: half its sides, and the highest order that is continuous over it.
struct Reach {
  double u, v;
  int continuity;
};

// Cuts what the coefficients may be off down to what the next order allows: the arithmetic forgets that its operands
// vary together, and its excess would grow with every step. Only coefficients up to an order that are continuous over
// the rectangle allow it.
template <int N>
void Tighten(VekJet3<VekBall, N>& over, const Reach& reach) {
  for (VekJet<VekBall, N>& jet : over.x) Tighten(jet, reach);
}
template <int N>
void Tighten(VekJet<VekBall, N>& over, const Reach& reach) {
  for (int n = std::min(N - 1, reach.continuity); n >= 0; --n)
    for (int j = 0; j <= n; ++j) {
      const int i = n - j;
      VekBall& coefficient = over.c[VekJetIndex(i, j)];
      const double spread = (i + 1) * over.c[VekJetIndex(i + 1, j)].GetSize() * reach.u +
                            (j + 1) * over.c[VekJetIndex(i, j + 1)].GetSize() * reach.v;
      const double most = spread + 1e-13 * (std::fabs(coefficient.middle) + spread);
      if (!(coefficient.reach < most)) coefficient.reach = most;
    }
}

// The expansions N of vector / |vector|. With the length s, vector = s N: that gives each coefficient of N from lower
// ones, and of s from N N = 1, without the powers of |vector| that would magnify errors of the vector.
template <int N>
VekJet3<VekBall, N> UnitOf(VekJet3<VekBall, N> vector, const Reach& reach) {
  Tighten(vector, reach);
  const auto dot = [](const VekJet3<VekBall, N>& a, int k, const VekJet3<VekBall, N>& b, int l) {
    return a.x[0].c[k] * b.x[0].c[l] + a.x[1].c[k] * b.x[1].c[l] + a.x[2].c[k] * b.x[2].c[l];
  };
  double square = 0, away = 0;
  for (const VekJet<VekBall, N>& x : vector.x)
    square += x.c[0].middle * x.c[0].middle, away += x.c[0].reach * x.c[0].reach;
  VekJet3<VekBall, N> unit;
  VekJet<VekBall, N> length;
  length.c[0] = VekBall(std::sqrt(square), std::sqrt(away));
  const double sine = length.c[0].reach / length.c[0].middle;  // of the angle by which the vector may turn
  const double chord = sine < 1 ? sine * std::sqrt(2 / (1 + std::sqrt(1 - sine * sine))) : 2;
  const VekBall inverse = VekJetMath::Inverse(length.c[0]);
  for (int c = 0; c < 3; ++c) {
    unit.x[c].c[0] = vector.x[c].c[0] * inverse;
    double& away = unit.x[c].c[0].reach;
    away = std::min(chord + 2 * VekBall::kRounding, away);  // in this order for what is no number
  }
  for (int n = 1; n <= N; ++n)
    for (int j = 0; j <= n; ++j) {
      const int i = n - j, k = VekJetIndex(i, j);
      VekBall along = dot(unit, 0, vector, k), rest[3] = {vector.x[0].c[k], vector.x[1].c[k], vector.x[2].c[k]};
      for (int a = 0; a <= i; ++a)
        for (int b = a == 0 ? 1 : 0; b <= j; ++b) {
          if (a == i && b == j) continue;
          const int low = VekJetIndex(a, b), high = VekJetIndex(i - a, j - b);
          along = along + 0.5 * (length.c[0] * dot(unit, low, unit, high)) - length.c[low] * dot(unit, 0, unit, high);
          for (int c = 0; c < 3; ++c) rest[c] = rest[c] - length.c[low] * unit.x[c].c[high];
        }
      length.c[k] = along;
      for (int c = 0; c < 3; ++c) unit.x[c].c[k] = inverse * (rest[c] - along * unit.x[c].c[0]);
    }
  Tighten(unit, reach);
  return unit;
}

// Whether the values lie on both sides of a pole.
bool IsAcross(const Pole& pole, const VekMathInterval& values) {
  return std::min(pole.at - values.GetMin(), values.GetMax() - pole.at) >
         std::clamp(pole.width, 1e-9 * values.Length(), 0.1 * values.Length());
}

// The unit normal on a pole or beside it, from the cross product of the tangents. There the product is 0, or small, and
// differs much for its size.
template <int N>
VekJet3<VekBall, N> GetNormalBesidePole(const VekSurface& base, const Pole& pole, int i, int j,
                                        const VekMathInterval& u, const VekMathInterval& v,
                                        const VekJet3<VekBall, N>& cross, const Reach& reach) {
  const bool isInV = pole.isInV;
  const double at = pole.at;
  const VekMathInterval& across = isInV ? v : u;
  // Su x Sv = (v - v0) G, and G is a mean of the derivative by v between the border and the place: its coefficients
  // lie in the images of the next ones of Su x Sv from the border on. With a square of v - v0, of the second next.
  const auto extend = [&](const VekMathInterval& x, bool isAcross) {
    return isAcross ? VekMathInterval(std::min(x.GetMin(), at), std::max(x.GetMax(), at)) : x;
  };
  VekMathInterval beyond[3 * VekJetSize(5)];
  std::fill(beyond, beyond + 3 * VekJetSize(5), VekMathInterval());
  base.EvalJet(i, j, extend(u, !isInV), extend(v, isInV), N + 1 + pole.order, beyond);
  constexpr int kWidest = std::min(N + 3, 5);
  const VekJet3<VekMathInterval, kWidest> wider(beyond);
  const VekJet3<VekMathInterval, kWidest - 1> full = wider.DerivU().Cross(wider.DerivV());
  // In the middle G is the quotient itself. On the pole that is rounding, and G is the next derivative.
  const double height = across.Middle() - at;
  const bool isOnPole = std::fabs(height) <= std::max(pole.width, 1e-12 * std::fabs(at));
  double further[3 * VekJetSize(5)] = {};
  if (isOnPole) base.EvalJet(i, j, u.Middle(), v.Middle(), std::min(N + 1 + pole.order, kWidest), further);
  const VekJet3<double, kWidest> onPole(further);
  const VekJet3<double, kWidest - 1> crossOnPole = onPole.DerivU().Cross(onPole.DerivV());
  VekJet<double, N> quotient(0);
  double power = 1 / (pole.order == 1 ? height : height * height);
  for (int n = 0; n <= N; ++n, power /= -height)
    quotient.c[isInV ? VekJetIndex(0, n) : VekJetIndex(n, 0)] = pole.order == 1 ? power : (n + 1) * power;
  VekJet3<VekBall, N> rest;
  for (int c = 0; c < 3; ++c) {
    VekJet<double, N> crossInMiddle;
    for (int k = 0; k < VekJetSize(N); ++k) crossInMiddle.c[k] = cross.x[c].c[k].middle;
    const VekJet<double, N> restInMiddle = crossInMiddle * quotient;
    for (int n = 0; n <= N; ++n)
      for (int b = 0; b <= n; ++b) {
        const int k = VekJetIndex(n - b, b),
                  next = isInV ? VekJetIndex(n - b, b + pole.order) : VekJetIndex(n - b + pole.order, b);
        const VekMathInterval& range = full.x[c].c[next];
        const double inRange = isOnPole ? crossOnPole.x[c].c[next] : restInMiddle.c[k];  // but for rounding
        rest.x[c].c[k] =
            VekBall(inRange >= range.GetMin() && inRange <= range.GetMax() ? inRange : range.Middle(), range);
      }
  }
  VekJet3<VekBall, N> normal = UnitOf(rest, reach);
  if (pole.order == 1 && (isOnPole ? pole.isHigh : height < 0)) normal = normal * -1.0;
  return normal;
}

}  // namespace

void VekProcOffsetSurface::EvalJet(int i, int j, const VekMathInterval& u, const VekMathInterval& v, int order,
                                   VekMathInterval* jet) const {
  if (order > 4)  // the base ends with its fifth order
    std::fill(jet + 3 * VekJetSize(4), jet + 3 * VekJetSize(order), VekMathInterval(-VekMathInfinite, VekMathInfinite));
  VekJetDispatch<4>(order, [&](auto constant) {
    constexpr int N = constant;
    VekMathInterval base[3 * VekJetSize(N + 2)];
    base_->EvalJet(i, j, u, v, N + 1, base);
    double inMiddle[3 * VekJetSize(N + 1)];
    base_->EvalJet(i, j, u.Middle(), v.Middle(), N + 1, inMiddle);
    const int continuity = base_->GetContinuityInPatch(i, j);
    Reach reach{0.5 * u.Length(), 0.5 * v.Length(), continuity < 3 ? continuity : VekCurve::kSmooth};
    VekJet3<VekBall, N + 1> surface;
    for (int k = 0; k < 3 * VekJetSize(N + 1); ++k) surface.x[k % 3].c[k / 3] = VekBall(inMiddle[k], base[k]);
    Tighten(surface, reach);
    VekJet3<VekBall, N> along[2] = {surface.DerivU(), surface.DerivV()};
    if (const VekSteadyTangents* const steady = GetSteadyTangents())
      for (const int k : {0, 1}) {
        if (!steady->StandsStill(k, i, j)) continue;
        VekMathInterval over[3 * VekJetSize(N + 1)];
        double middle[3 * VekJetSize(N + 1)];
        steady->EvalJet(k, i, j, u, v, N + 1, over);
        steady->EvalJet(k, i, j, u.Middle(), v.Middle(), N + 1, middle);
        VekJet3<VekBall, N + 1> other;
        for (int c = 0; c < 3 * VekJetSize(N + 1); ++c) other.x[c % 3].c[c / 3] = VekBall(middle[c], over[c]);
        Tighten(other, reach);
        along[k] = k == 0 ? other.DerivU() : other.DerivV();
      }
    --reach.continuity;  // of the normal
    const VekJet3<VekBall, N> cross = along[0].Cross(along[1]);
    VekJet3<VekBall, N> normal;
    // Near a pole of the base Su x Sv is small, and differs much for its size. On the pole it is rounding.
    const VekBall square = cross.SquareNorm().c[0];
    double longest = 0;  // of the tangents, squared
    for (const VekJet3<VekBall, N>& tangent : along)
      longest = std::max(
          longest,
          VekMathVector(tangent.x[0].c[0].middle, tangent.x[1].c[0].middle, tangent.x[2].c[0].middle).SquareNorm());
    const bool isClear = square.reach < 0.8 * square.middle && square.middle > 1e-16 * longest * longest;
    const std::optional<Pole> pole = isClear ? std::nullopt : FindPole(*this, i, j, u, v);
    if (!pole) {
      normal = UnitOf(cross, reach);
    } else if (pole->order == 1 && IsAcross(*pole, pole->isInV ? v : u)) {
      // Beyond the pole the base goes on with its other side up.
      for (VekJet<VekBall, N>& x : normal.x) std::fill(x.c, x.c + VekJetSize(N), VekBall(0, VekMathInfinite));
    } else if (const int known = 4 - pole->order; N > known) {  // there the base would have to give one order more
      EvalJet(i, j, u, v, known, jet);
      std::fill(jet + 3 * VekJetSize(known), jet + 3 * VekJetSize(N),
                VekMathInterval(-VekMathInfinite, VekMathInfinite));
      return;
    } else {
      normal = GetNormalBesidePole(*base_, *pole, i, j, u, v, cross, reach);
    }
    for (int k = 0; k < VekJetSize(N); ++k)
      for (int c = 0; c < 3; ++c) {
        VekMathInterval n = normal.x[c].c[k].GetInterval();
        if (k == 0) n = VekMathInterval(std::max(n.GetMin(), -1.), std::min(n.GetMax(), 1.));  // of a unit vector
        jet[3 * k + c] = Meet(base[3 * k + c], surface.x[c].c[k].GetInterval()) + offset_ * n;
      }
  });
}

void VekProcOffsetSurface::VisitReferences(VekReferenceVisitor& visitor) const { visitor.Basis(base_); }

void VekProcOffsetSurface::Write(VekGeometryWriter& out) const {
  out.Reference(base_);
  out.SignedNumber(offset_, VekGeometryWriter::kLength);
}

VekGeometry* VekProcOffsetSurface::Read(VekGeometryReader& in) {
  VekSurface* const base = in.Reference<VekSurface>();
  in.Require(base->GetBasicSurface() == base, "base of an offset");
  return in.Make<VekProcOffsetSurface>(base, in.SignedNumber());
}

static const VekGeometryKind kind(VekProcOffsetSurface::kType, "VekProcOffsetSurface", &VekProcOffsetSurface::Read);

void VekProcOffsetSurface::GetHullExtents(int i0, int j0, int i1, int j1, int n, const VekMathVector* directions,
                                          VekMathInterval* extents) const {
  base_->GetHullExtents(i0, j0, i1, j1, n, directions, extents);
  for (int k = 0; k < n; ++k) {
    const double reach = std::fabs(offset_) * directions[k].Norm();
    extents[k] = extents[k] + VekMathInterval(-reach, reach);
  }
}

// Each part between two leaps alone: no search for the extents comes to an end across one.
void VekProcOffsetSurface::ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                                          VekMathInterval* extents) const {
  for (int k = 0; k < 2; ++k)
    for (const double leap : GetLeaps(k)) {
      if (!(leap > (k == 0 ? area.u0 : area.v0) && leap < (k == 0 ? area.u1 : area.v1))) continue;
      VekSurPatchArea parts[2] = {area, area};
      (k == 0 ? parts[0].u1 : parts[0].v1) = (k == 0 ? parts[1].u0 : parts[1].v0) = leap;
      std::vector<VekMathInterval> beyond(static_cast<size_t>(n));
      ComputeExtents(parts[0], n, directions, extents);
      ComputeExtents(parts[1], n, directions, beyond.data());
      for (int d = 0; d < n; ++d)
        extents[d] = VekMathInterval(std::min(extents[d].GetMin(), beyond[d].GetMin()),
                                     std::max(extents[d].GetMax(), beyond[d].GetMax()));
      return;
    }
  VekSurface::ComputeExtents(area, n, directions, extents);
}

#include "VekProcOffsetSurface.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathVector.h"
#include "VekReferenceVisitor.h"
#include "VekSurfaceJet.h"

VekProcOffsetSurface::VekProcOffsetSurface(VekGeoFactory* holder, VekSurface* reference, double offset)
    : VekSurface(holder), base_(reference), offset_(offset) {
  if (!reference) VekGeometricObjectsInputError::Raise("An offset surface is given no surface to offset");
  if (!std::isfinite(offset)) VekGeometricObjectsInputError::Raise("The distance of an offset surface is not finite");
  if (reference->GetBasicSurface() != reference)
    VekGeometricObjectsInputError::Raise("An exact offset stands on a basic surface");
  reference_ = reference->GetParamReference();
  maxLimits_ = reference->GetMaxLimits();
  SetCurrentLimits(maxLimits_);
}

void VekProcOffsetSurface::GetPatchCounts(int& nU, int& nV) const { GetNumberOfPatches(nU, nV); }

void VekProcOffsetSurface::Update(int, int, int, int) {
  // The shared reference tells already which patches are new; the range follows here.
  const VekSurLimits former = maxLimits_;
  maxLimits_ = base_->GetMaxLimits();
  DefinitionChanged(former);
}

unsigned VekProcOffsetSurface::GetChangeCounter() const {
  return VekSurface::GetChangeCounter() + base_->GetChangeCounter();
}
int VekProcOffsetSurface::GetContinuityInPatch(int i, int j) const {
  const int base = base_->GetContinuityInPatch(i, j);  // the normal takes one order
  return base >= 3 ? base : std::max(base - 1, -1);
}
const std::vector<double>& VekProcOffsetSurface::GetInnerLines(int order) const {
  return base_->GetInnerLines(std::min(order + 1, 3));
}
int VekProcOffsetSurface::GetContinuityAcrossPatches() const {
  const int base = base_->GetContinuityAcrossPatches();
  return base >= VekCurve::kSmooth ? base : std::max(base - 1, -1);
}
const VekKnotVector* VekProcOffsetSurface::GetKnotVectorU() const { return base_->GetKnotVectorU(); }
const VekKnotVector* VekProcOffsetSurface::GetKnotVectorV() const { return base_->GetKnotVectorV(); }
double VekProcOffsetSurface::GetPeriodU() const { return base_->GetPeriodU(); }
double VekProcOffsetSurface::GetPeriodV() const { return base_->GetPeriodV(); }
int VekProcOffsetSurface::GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const {
  return base_->GetTransformation1D(u, v);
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
    if (square.c[0] > 1e-16 * longest * longest)  // as everywhere: the cross product has more than half its digits
      (cross * square.InverseRoot()).Store(normal);
    else if (!base_->EvalNormalJet(i, j, u, v, N, normal))
      std::fill(normal, normal + 3 * VekJetSize(N), 0.0);
    for (int k = 0; k < 3 * VekJetSize(N); ++k) jet[k] = base[k] + offset_ * normal[k];
  });
}

namespace {

// The border of a patch that a rectangle is close to, for its size, and along which the base has no normal: 1 and 2 for
// u low and high, 3 and 4 for v; 0 when there is none. `at` gets its value.
int FindCollapsedBorder(const VekSurface& base, int i, int j, const VekMathInterval& u, const VekMathInterval& v,
                        double& at) {
  VekSurLimits patch;
  base.GetPatchLimits(i, j, patch);
  if (patch.IsEmpty()) return 0;
  double x[4];
  patch.GetExtremities(x[0], x[2], x[1], x[3]);
  const double near[2] = {1e-12 * (x[1] - x[0]) + 3 * u.Length(), 1e-12 * (x[3] - x[2]) + 3 * v.Length()};
  const bool touches[4] = {u.GetMin() <= x[0] + near[0], u.GetMax() >= x[1] - near[0], v.GetMin() <= x[2] + near[1],
                           v.GetMax() >= x[3] - near[1]};
  for (int border = 0; border < 4; ++border) {
    at = x[border];
    bool isCollapsed = touches[border];
    for (int k = 0; k <= 3 && isCollapsed; ++k) {
      const double share = 0.3 * k;
      double jet[9];
      if (border < 2)
        base.EvalJet(i, j, x[border], x[2] + share * (x[3] - x[2]), 1, jet);
      else
        base.EvalJet(i, j, x[0] + share * (x[1] - x[0]), x[border], 1, jet);
      const VekMathVector Su(jet + 3), Sv(jet + 6);
      isCollapsed = (Su ^ Sv).Norm() <= 1e-12 * std::max(Su.SquareNorm(), Sv.SquareNorm());
    }
    if (isCollapsed) return border + 1;
  }
  return 0;
}

// A rectangle of parameters as jets see it: half its sides, and the highest order that is continuous over it.
struct Reach {
  double u, v;
  int continuity;
};

double GetSize(const VekMathInterval& x) { return std::max(std::fabs(x.GetMin()), std::fabs(x.GetMax())); }

// Cuts enclosures down to what the values in the middle and the next order allow: arithmetic on intervals forgets that
// its operands vary together, and its excess would grow with every step. Only coefficients up to an order that are
// continuous over the rectangle allow it.
template <int N>
void Tighten(VekJet<VekMathInterval, N>& over, const VekJet<double, N>& middle, const Reach& reach) {
  for (int n = std::min(N - 1, reach.continuity); n >= 0; --n)
    for (int j = 0; j <= n; ++j) {
      const int i = n - j, k = VekJetIndex(i, j);
      const double spread = (i + 1) * GetSize(over.c[VekJetIndex(i + 1, j)]) * reach.u +
                            (j + 1) * GetSize(over.c[VekJetIndex(i, j + 1)]) * reach.v;
      const double noise = 1e-13 * (std::fabs(middle.c[k]) + spread);
      const double low = std::max(over.c[k].GetMin(), middle.c[k] - spread - noise);
      const double high = std::min(over.c[k].GetMax(), middle.c[k] + spread + noise);
      if (low <= high) over.c[k] = VekMathInterval(low, high);
    }
}

template <int N>
void Tighten(VekJet3<VekMathInterval, N>& over, const VekJet3<double, N>& middle, const Reach& reach) {
  for (int c = 0; c < 3; ++c) Tighten(over.x[c], middle.x[c], reach);
}

// The expansions of vector / |vector|; `middle` holds those of the vector in the middle of the rectangle.
template <int N>
VekJet3<VekMathInterval, N> UnitOf(VekJet3<VekMathInterval, N> vector, const VekJet3<double, N>& middle,
                                   const Reach& reach) {
  Tighten(vector, middle, reach);
  VekJet<VekMathInterval, N> square = vector.SquareNorm();
  const VekJet<double, N> squareInMiddle = middle.SquareNorm();
  if (!(squareInMiddle.c[0] > 0)) return vector * square.InverseRoot();
  Tighten(square, squareInMiddle, reach);
  VekJet<VekMathInterval, N> inverse = square.InverseRoot();
  const VekJet<double, N> inverseInMiddle = squareInMiddle.InverseRoot();
  Tighten(inverse, inverseInMiddle, reach);
  VekJet3<VekMathInterval, N> unit = vector * inverse;
  Tighten(unit, middle * inverseInMiddle, reach);
  return unit;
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
    VekJet3<VekMathInterval, N + 1> surface(base);
    const VekJet3<double, N + 1> middle(inMiddle);
    Tighten(surface, middle, reach);
    --reach.continuity;  // of the normal
    const VekJet3<VekMathInterval, N> cross = surface.DerivU().Cross(surface.DerivV());
    const VekJet3<double, N> crossInMiddle = middle.DerivU().Cross(middle.DerivV());
    VekMathInterval normal[3 * VekJetSize(N)];
    // Near a border where the base has no normal, Su x Sv is small and differs much for its size.
    const VekMathInterval square = cross.SquareNorm().c[0];
    double at = 0;
    const int border = square.GetMin() > 0.1 * square.GetMax() ? 0 : FindCollapsedBorder(*base_, i, j, u, v, at);
    if (border == 0) {
      UnitOf(cross, crossInMiddle, reach).Store(normal);
    } else if constexpr (N == 4) {  // there the base would have to give one order more
      EvalJet(i, j, u, v, 3, jet);
      std::fill(jet + 3 * VekJetSize(3), jet + 3 * VekJetSize(4), VekMathInterval(-VekMathInfinite, VekMathInfinite));
      return;
    } else {
      // Su x Sv = (v - v0) G, and G is a mean of the derivative by v between the border and the place: its coefficients
      // lie in the images of the next ones of Su x Sv from the border on.
      const auto extend = [&](const VekMathInterval& x, bool isAcross) {
        return isAcross ? VekMathInterval(std::min(x.GetMin(), at), std::max(x.GetMax(), at)) : x;
      };
      base_->EvalJet(i, j, extend(u, border <= 2), extend(v, border > 2), N + 2, base);
      const VekJet3<VekMathInterval, N + 2> wider(base);
      const VekJet3<VekMathInterval, N + 1> full = wider.DerivU().Cross(wider.DerivV());
      VekJet3<VekMathInterval, N> rest;
      for (int c = 0; c < 3; ++c)
        for (int n = 0; n <= N; ++n)
          for (int b = 0; b <= n; ++b)
            rest.x[c].c[VekJetIndex(n - b, b)] =
                full.x[c].c[border > 2 ? VekJetIndex(n - b, b + 1) : VekJetIndex(n - b + 1, b)];
      // In the middle G is the quotient itself.
      const double height = (border > 2 ? v : u).Middle() - at;
      VekJet<double, N> quotient(0);
      double power = 1 / height;
      for (int n = 0; n <= N; ++n, power /= -height)
        quotient.c[border > 2 ? VekJetIndex(0, n) : VekJetIndex(n, 0)] = power;
      (UnitOf(rest, crossInMiddle * quotient, reach) * (height > 0 ? 1.0 : -1.0)).Store(normal);
    }
    for (int c = 0; c < 3; ++c)  // a unit vector, whatever the arithmetic lost
      normal[c] = VekMathInterval(std::clamp(normal[c].GetMin(), -1.0, 1.0), std::clamp(normal[c].GetMax(), -1.0, 1.0));
    surface.Store(base);
    for (int k = 0; k < 3 * VekJetSize(N); ++k) jet[k] = base[k] + offset_ * normal[k];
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

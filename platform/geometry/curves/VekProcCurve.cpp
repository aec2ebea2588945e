#include "VekProcCurve.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekProcOffsetRevolProfileDef.h"
#include "VekProcOffsetTabProfileDef.h"
#include "VekReferenceVisitor.h"
#include "VekSurfaceJet.h"

VekProcCurve::VekProcCurve(VekGeoFactory* holder, std::unique_ptr<VekProcCurveDef> definition)
    : VekCurve(holder),
      definition_(std::move(definition)),
      underlying_(definition_ ? definition_->GetCurve() : nullptr) {
  if (!underlying_) VekGeometricObjectsInputError::Raise("A procedural curve needs its underlying curve");
  if (const auto* revolution = dynamic_cast<const VekProcOffsetRevolProfileDef*>(definition_.get())) {
    VekMathAxis axis;
    revolution->GetAxis(axis);
    revolution->GetVector(direction_);
    offset_ = revolution->GetOffsetRadius();
    axisOrigin_ = axis.GetOrigin();
    axis_ = axis.GetThirdDirection();
  } else if (const auto* extrusion = dynamic_cast<const VekProcOffsetTabProfileDef*>(definition_.get())) {
    VekMathDirection direction;
    extrusion->GetDirection(direction);
    direction_ = direction;
    offset_ = extrusion->GetOffsetRadius();
  } else {
    VekGeometricObjectsInputError::Raise("A procedural curve has a definition of an unknown kind");
  }
  ShareParamReference(underlying_);
  lastMaximal_ = underlying_->GetMaxLimits();
  StoreLimits(underlying_->GetLimits());
}

VekProcCurve::~VekProcCurve() = default;

void VekProcCurve::Update(int arcShift, int) {
  arcShift_ = arcShift;
  const VekCrvLimits limits = FollowDefinition(GetLimits(), lastMaximal_);
  lastMaximal_ = underlying_->GetMaxLimits();
  DefinitionChanged();
  StoreLimits(limits);
}

void VekProcCurve::GetMaxLimits(VekCrvLimits& limits) const { underlying_->GetMaxLimits(limits); }
int VekProcCurve::GetNumberOfArcs() const { return underlying_->GetNumberOfArcs(); }
const VekKnotVector* VekProcCurve::GetKnotVector() const { return underlying_->GetKnotVector(); }
unsigned VekProcCurve::GetChangeCounter() const {
  return VekCurve::GetChangeCounter() + underlying_->GetChangeCounter();
}

void VekProcCurve::EvalLocal(int arc, double local, int orders, double* rows) const {
  const int order = orders & 8 ? 3 : orders & 4 ? 2 : orders & 2 ? 1 : 0;
  VekCrvLimits span;
  underlying_->GetInternalArcLimits(arc, span);
  double expansion[6][3];
  Expand(arc, local, span.IsEmpty() ? 1 : span.GetHighParam() - span.GetLowParam(), order, expansion);
  constexpr double kFactorial[4] = {1, 1, 2, 6};
  for (int k = 0; k <= order; ++k)
    if (orders & 1 << k)
      for (int i = 0; i < 3; ++i) rows[3 * k + i] = kFactorial[k] * expansion[k][i];
}

// Coefficients in u of the jets stand for the curve's value.
void VekProcCurve::Expand(int arc, double local, double span, int order, double (*out)[3]) const {
  if (order > 4) std::fill(out[5], out[5] + 3, 0.);  // the underlying curve ends with its fifth order
  VekJetDispatch<4>(order, [&](auto constant) {
    constexpr int N = constant;
    const VekJet<double, N> zero(0.);
    VekJet3<double, N> curve, normal(zero, zero, zero);
    const auto evaluate = [&](double t) {
      double underlying[6][3];
      underlying_->Expand(arc, t, span, N + 1, underlying);
      VekJet3<double, N + 1> whole;
      for (int i = 0; i < 3; ++i) {
        whole.x[i] = VekJet<double, N + 1>(0.);
        for (int k = 0; k <= N + 1; ++k) whole.x[i].c[VekJetIndex(k, 0)] = underlying[k][i];
        std::copy(whole.x[i].c, whole.x[i].c + VekJetSize(N), curve.x[i].c);
      }
      // The direction of the surface across the profile, then the normal: the cross product of both, made unit.
      VekJet3<double, N> across, axis, fromAxis = curve;
      for (int i = 0; i < 3; ++i) {
        across.x[i] = VekJet<double, N>(direction_[i]), axis.x[i] = VekJet<double, N>(axis_[i]);
        fromAxis.x[i].c[0] -= axisOrigin_[i];
      }
      if (direction_.SquareNorm() == 0) across = axis.Cross(fromAxis);
      const VekJet3<double, N> tangent = whole.DerivU(), cross = tangent.Cross(across);
      const VekJet<double, N> square = cross.SquareNorm();
      if (!(square.c[0] > 1e-24 * tangent.SquareNorm().c[0] * across.SquareNorm().c[0])) return false;
      normal = cross * square.InverseRoot();
      return true;
    };
    if (!evaluate(local)) {  // on the axis, or a cusp: the normal close by, towards the middle
      const double beside = local + (local < 0.5 * span ? 1e-6 : -1e-6) * span;
      if (!evaluate(beside)) normal = VekJet3<double, N>(zero, zero, zero);
      const VekJet3<double, N> kept = normal;
      evaluate(local);
      normal = kept;
    }
    for (int k = 0; k <= N; ++k)
      for (int i = 0; i < 3; ++i)
        out[k][i] = curve.x[i].c[VekJetIndex(k, 0)] + offset_ * normal.x[i].c[VekJetIndex(k, 0)];
  });
}

void VekProcCurve::EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const {
  using Vector = std::array<VekMathInterval, 3>;
  const auto cross = [](const Vector& a, const Vector& b) {
    return Vector{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
  };
  const auto dot = [](const Vector& a, const Vector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; };
  const auto add = [](const Vector& a, const Vector& b) { return Vector{a[0] + b[0], a[1] + b[1], a[2] + b[2]}; };
  const auto times = [](const VekMathInterval& f, const Vector& a) { return Vector{f * a[0], f * a[1], f * a[2]}; };
  const VekMathFunctionX* f[3];
  underlying_->GetArcEquation(arc, f[0], f[1], f[2]);
  const VekMathInterval t(low, high);
  Vector c[4];
  for (int i = 0; i < 3; ++i) {
    f[i]->Eval(t, 16 | 32 | 64, &c[0][i], &c[1][i], &c[2][i]);
    if (orders & 4) c[3][i] = f[i]->EvalThirdDeriv(t);
  }
  const auto exact = [](const VekMathVector& v) {
    return Vector{VekMathInterval(v[0], v[0]), VekMathInterval(v[1], v[1]), VekMathInterval(v[2], v[2])};
  };
  Vector d[3] = {exact(direction_)};
  if (direction_.SquareNorm() == 0) {
    const Vector axis = exact(axis_);
    const Vector fromAxis = {c[0][0] - axisOrigin_[0], c[0][1] - axisOrigin_[1], c[0][2] - axisOrigin_[2]};
    d[0] = cross(axis, fromAxis), d[1] = cross(axis, c[1]), d[2] = cross(axis, c[2]);
  }
  const Vector n = cross(c[1], d[0]);
  const VekMathInterval inverse = reciprocal(sqrt(square(n[0]) + square(n[1]) + square(n[2])));
  Vector unit = times(inverse, n);
  for (VekMathInterval& x : unit) x = VekMathInterval(std::max(x.GetMin(), -1.), std::min(x.GetMax(), 1.));
  const Vector n1 = add(cross(c[2], d[0]), cross(c[1], d[1]));
  const VekMathInterval s1 = dot(unit, n1);
  const Vector unit1 = times(inverse, add(n1, times(-s1, unit)));
  for (int i = 0; i < 3; ++i) {
    if (orders & 1) images[i] = c[0][i] + offset_ * unit[i];
    if (orders & 2) images[3 + i] = c[1][i] + offset_ * unit1[i];
  }
  if (!(orders & 4)) return;
  const Vector n2 = add(add(cross(c[3], d[0]), times(VekMathInterval(2, 2), cross(c[2], d[1]))), cross(c[1], d[2]));
  const VekMathInterval s2 = (square(n1[0]) + square(n1[1]) + square(n1[2]) - square(s1)) * inverse + dot(unit, n2);
  const Vector unit2 = times(inverse, add(n2, add(times(-2 * s1, unit1), times(-s2, unit))));
  for (int i = 0; i < 3; ++i) images[6 + i] = c[2][i] + offset_ * unit2[i];
}

void VekProcCurve::VisitReferences(VekReferenceVisitor& visitor) const { visitor.Basis(underlying_); }

void VekProcCurve::Write(VekGeometryWriter& out) const { definition_->Write(out); }

static VekGeometry* Read(VekGeometryReader& in) {
  std::unique_ptr<VekProcCurveDef> definition(VekProcCurveDef::Read(in));
  return in.Make<VekProcCurve>(std::move(definition));
}
static const VekGeometryKind kind(VekProcCurve::kType, "VekProcCurve", &Read);

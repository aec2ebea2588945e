// Whether two surfaces are one set of points.

#include <algorithm>
#include <cmath>

#include "VekCanonicalSurface.h"
#include "VekMathAxis.h"
#include "VekMathPoint2D.h"
#include "VekMathTransformation.h"
#include "VekMathTransformation2D.h"
#include "VekNurbsSurface.h"
#include "VekPatchBlock.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

bool IsRegular(const VekMathVector& Su, const VekMathVector& Sv) {
  return (Su ^ Sv).SquareNorm() > 1e-12 * Su.SquareNorm() * Sv.SquareNorm();
}

struct Tangents {
  VekMathPoint point;
  VekMathVector u, v;
};

Tangents TangentsAt(const VekSurface& surface, const VekSurParam& at) {
  Tangents result;
  VekSurEvalLocal values;
  surface.Eval(at, VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv, values);
  values.GetPoint(result.point);
  values.GetFirstDeriv(result.u, result.v);
  return result;
}

// The affine map between the parameters that follows from the first derivatives at one common place; false when there
// the surfaces are not tangent.
bool MapAt(const VekMathTransformation& moved, const Tangents& from, const VekSurParam& at, const Tangents& to,
           const VekSurParam& image, VekMathTransformation2D& map) {
  if (!IsRegular(from.u, from.v) || !IsRegular(to.u, to.v)) return false;
  const double uu = to.u * to.u, uv = to.u * to.v, vv = to.v * to.v, determinant = uu * vv - uv * uv;
  double c[6];
  for (int column = 0; column < 2; ++column) {
    const VekMathVector tangent = moved * (column == 0 ? from.u : from.v);
    const double a = tangent * to.u, b = tangent * to.v;
    double* const out = c + 2 * column;
    out[0] = (vv * a - uv * b) / determinant, out[1] = (uu * b - uv * a) / determinant;
    if ((to.u * out[0] + to.v * out[1] - tangent).SquareNorm() > 1e-8 * tangent.SquareNorm()) return false;
  }
  for (int k = 0; k < 4; ++k)  // what differs from 0 or a whole number by rounding is that number
    if (std::fabs(c[k] - std::nearbyint(c[k])) < 1e-12) c[k] = std::nearbyint(c[k]);
  c[4] = image.GetParamU() - c[0] * at.GetParamU() - c[2] * at.GetParamV();
  c[5] = image.GetParamV() - c[1] * at.GetParamU() - c[3] * at.GetParamV();
  map.SetCoef(c);
  return true;
}

// Compares points at corresponding parameters wherever both surfaces are defined; false also when they have no region
// in common.
bool Agree(const VekSurface& first, const VekMathTransformation& moved, const VekSurface& second,
           const VekMathTransformation2D& map, double square) {
  VekMathTransformation2D inverse;
  if (!map.Inverse(inverse)) return false;
  VekSurLimits common = second.GetLimits();
  common.ApplyTransformation2D(inverse);
  double u0, v0, u1, v1;
  common.GetExtremities(u0, v0, u1, v1);
  common = VekSurLimits(u0, v0, u1, v1, first.GetParamReference());
  const double epsilon = first.GetToleranceObject().Epsg();
  if (common.SetToIntersection(first.GetLimits()) != 0) return false;
  common.GetExtremities(u0, v0, u1, v1);
  if (u1 - u0 <= epsilon || v1 - v0 <= epsilon) return false;
  int i0, j0, i1, j1;
  double unused[4];
  common.GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], i0, j0, i1, j1);
  const int nU = std::min(4 * (i1 - i0 + 1) + 3, 60), nV = std::min(4 * (j1 - j0 + 1) + 3, 60);
  const VekSurLimits target = second.GetLimits();
  for (int i = 0; i <= nU; ++i)
    for (int j = 0; j <= nV; ++j) {
      const double u = u0 + (u1 - u0) * i / nU, v = v0 + (v1 - v0) * j / nV;
      const VekMathPoint2D image = map * VekMathPoint2D(u, v);
      const VekSurParam at = second.CreateParam(image[0], image[1]);
      if (!target.IsContaining(at, epsilon)) continue;  // an oblique map: the rectangle is only a hull
      if ((moved * first.EvalPoint(first.CreateParam(u, v))).SquareDistanceTo(second.EvalPoint(at)) > square)
        return false;
    }
  return true;
}

// The same on every patch of either surface: one may have a notch in a short one. The map follows from the tangents at
// a single place, so it may be off a little elsewhere.
bool AgreeOnPatches(const VekSurface& first, const VekMathTransformation& moved, const VekSurface& second,
                    const VekMathTransformation2D& map, double square) {
  VekMathTransformation2D inverse;
  if (!map.Inverse(inverse)) return false;
  const double epsilon = first.GetToleranceObject().Epsg();
  constexpr int kSteps = 1;
  constexpr double kSlack = 4;  // of the square
  for (const bool isFirst : {true, false}) {
    const VekSurface &own = isFirst ? first : second, &other = isFirst ? second : first;
    const VekSurLimits target = other.GetLimits();
    VekSurLimits common = target;
    common.ApplyTransformation2D(isFirst ? inverse : map);
    double u0, v0, u1, v1;
    common.GetExtremities(u0, v0, u1, v1);
    common = VekSurLimits(u0, v0, u1, v1, own.GetParamReference());
    if (common.SetToIntersection(own.GetLimits()) != 0) return false;
    common.GetExtremities(u0, v0, u1, v1);
    if (u1 - u0 <= epsilon || v1 - v0 <= epsilon) return false;
    const std::vector<double> rows = VekSpreadOverArcs(&own, 1, v0, v1, kSteps);
    for (const double u : VekSpreadOverArcs(&own, 0, u0, u1, kSteps))
      for (const double v : rows) {
        const VekMathPoint2D image = (isFirst ? map : inverse) * VekMathPoint2D(u, v);
        const VekSurParam at = own.CreateParam(u, v), there = other.CreateParam(image[0], image[1]);
        if (!target.IsContaining(there, epsilon)) continue;  // an oblique map: the rectangle is only a hull
        if ((moved * first.EvalPoint(isFirst ? at : there)).SquareDistanceTo(second.EvalPoint(isFirst ? there : at)) >
            kSlack * square)
          return false;
      }
  }
  return true;
}

// False where no place of a surface is tangent to a plane, as far as that is known at once.
bool MayTouch(const VekSurface& surface, const VekMathVector& u, const VekMathVector& v) {
  const VekSurface& basic = *surface.GetBasicSurface();
  if (!basic.IsATypeOf(VekNurbsSurfaceType) || static_cast<const VekNurbsSurface&>(basic).IsRational() ||
      !surface.GetMaxLimits().IsContaining(surface.GetLimits(), 0))
    return true;
  VekMathVector normal = u ^ v;
  normal.Normalize();
  return basic.GetPatchBlock().MayHaveNormal(normal);
}

VekMathTransformation InverseOf(const VekMathTransformation& map) {
  VekMathTransformation inverse;
  map.Inverse(inverse);
  return inverse;
}

}  // namespace

int VekSurface::IsSameKind(const VekSurface* other) const {
  if (VekReportIf(!other)) return 0;
  const VekSurface *const a = GetBasicSurface(), *const b = other->GetBasicSurface();
  const auto isSimple = [](const VekSurface* surface) {
    return surface->IsATypeOf(VekCanonicalSurface::kType) || surface->IsATypeOf(VekPlane::kType);
  };
  return a->GetType() == b->GetType() || (isSimple(a) && isSimple(b));
}

int VekSurface::IsConfused(const VekMathTransformation& transformation, const VekSurface* other,
                           VekMathTransformation2D& map) const {
  if (VekReportIf(!other)) return 0;
  const double square = GetToleranceObject().SquareResolution();
  const VekMathTransformation back = InverseOf(transformation);
  // A place that both surfaces have, seen from either side: one may be a small part of the other.
  constexpr int kSamples = 5;
  for (const bool isForward : {true, false}) {
    const VekSurface &from = isForward ? *this : *other, &to = isForward ? *other : *this;
    const VekMathTransformation& way = isForward ? transformation : back;
    for (int k = 0; k < kSamples * kSamples; ++k) {
      // The middle first, and never a symmetric place.
      const int order = (k + kSamples * kSamples / 2) % (kSamples * kSamples);
      VekSurParam at, image;
      at.SetParam((order % kSamples + 0.53) / kSamples, (order / kSamples + 0.47) / kSamples, from.GetLimits());
      at = from.CreateParam(at.GetParamU(), at.GetParamV());
      const Tangents here = TangentsAt(from, at);
      if (!MayTouch(to, way * here.u, way * here.v)) continue;
      if (!to.InvertPoint(way * here.point, to.GetLimits(), image)) continue;
      VekMathTransformation2D found;
      if (!MapAt(way, here, at, TangentsAt(to, image), image, found)) return 0;
      if (!isForward && !VekMathTransformation2D(found).Inverse(found)) return 0;
      // A copy a little beside the surface corresponds by its parameters. The nearest place says too little about
      // others, at which the parameters have another speed.
      const VekSurParam same = to.CreateParam(at.GetParamU(), at.GetParamV());
      const bool isCopy = (way * here.point).SquareDistanceTo(to.EvalPoint(same)) <= square;
      for (const bool asCopy : {false, true}) {
        const VekMathTransformation2D candidate = asCopy ? VekMathTransformation2D() : found;
        if ((asCopy && !isCopy) || !Agree(*this, transformation, *other, candidate, square) ||
            !AgreeOnPatches(*this, transformation, *other, candidate, square))
          continue;
        map = candidate;
        return 1;
      }
      return 0;
    }
  }
  return 0;
}

int VekSurface::IsConfused(const VekMathTransformation& transformation, const VekSurface* other, int) const {
  VekMathTransformation2D map;
  if (IsConfused(transformation, other, map)) return 1;
  if (!other || GetBasicSurface()->GetType() != other->GetBasicSurface()->GetType() ||
      !GetBasicSurface()->IsATypeOf(VekCanonicalSurface::kType))
    return 0;
  // The same sphere may have other poles: its points decide, on the whole of the other surface.
  const VekSurLimits whole = other->GetBasicSurface()->GetMaxLimits();
  for (int k = 0; k < 36; ++k) {
    VekSurParam at, image;
    at.SetParam((k % 6 + 0.4) / 6, (k / 6 + 0.4) / 6, GetLimits());
    if (!other->GetBasicSurface()->InvertPoint(transformation * EvalPoint(CreateParam(at.GetParamU(), at.GetParamV())),
                                               whole, image))
      return 0;
  }
  return 1;
}

int VekSurface::IsConfused(const VekSurface* other, VekMathTransformation& found) const {
  if (VekReportIf(!other)) return 0;
  // The motion that brings this surface's frame at a place onto the other's at the same parameters, then at the same
  // place of its range.
  VekSurParam at, image;
  at.SetParam(0.47, 0.53, GetLimits());
  at = CreateParam(at.GetParamU(), at.GetParamV());
  const Tangents here = TangentsAt(*this, at);
  if (!IsRegular(here.u, here.v)) return 0;
  for (const bool sameParameters : {true, false}) {
    image.SetParam(0.47, 0.53, other->GetLimits());
    image = sameParameters ? other->CreateParam(at.GetParamU(), at.GetParamV())
                           : other->CreateParam(image.GetParamU(), image.GetParamV());
    const Tangents there = TangentsAt(*other, image);
    if (!IsRegular(there.u, there.v)) continue;
    const auto frame = [](const Tangents& tangents) {
      const VekMathVector normal = tangents.u ^ tangents.v;
      return VekMathAxis(tangents.point, tangents.u, normal ^ tangents.u, normal);
    };
    const VekMathTransformation motion(frame(here), frame(there));
    if (!IsConfused(motion, other, 0)) continue;
    found = motion;
    return 1;
  }
  return 0;
}

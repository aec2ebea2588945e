/*
 * Builds an edge whose two curves lie a known gap apart, together with its surfaces. The
 * constructor makes the second surface twice, in contact with the first and moved by the gap. It
 * intersects the first with the one in contact, then carries the curve found there over to the
 * moved one by keeping its formulas in u and v. Pairs of matching parameters tie both curves
 * together in a merged curve. Random numbers come from one seeded generator, so the order of the
 * draws decides which shapes arise.
 */
#include "GapEdge.h"

#include <cmath>
#include <memory>
#include <stdexcept>

#include "SplineSurface.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurveEquation.h"
#include "VekPlane.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

struct Shape {
  int kind;  // 0 plane, 1 cylinder, 2 free form
  // The tilt, in radians, turns a cylinder's axis away from x; the bend is the height of a free
  // form's waves relative to its size.
  double tilt, bend;
};

// Through the origin of the frame, about along its first two directions.
VekSurface* Make(VekGeoFactory* factory, const Shape& shape, const VekMathPoint& o, const VekMathVector& x,
                 const VekMathVector& y, double size) {
  const VekMathVector z = x ^ y;
  if (shape.kind == 0) {
    VekPlane* const plane = factory->CreatePlane(VekMathPlane(o, x, y));
    plane->SetLimits(VekSurLimits(-size, -size, size, size, plane->GetParamReference()));
    return plane;
  }
  if (shape.kind == 1) {
    const double radius = 2 * size;
    const VekMathVector along = x * std::cos(shape.tilt) + y * std::sin(shape.tilt);
    // The axis lies one radius below o, so the cylinder passes through o at angle 0 with z as its
    // normal. As the radius is 2 * size, angles of 0.5 to either side are arcs as long as size.
    return factory->CreateCylinder(VekMathAxis(o - z * radius, z, along ^ z, along), radius, -size, size, -0.5, 0.5);
  }
  return MakeSplineSurface(
      factory,
      [&](double u, double v) {
        // At u = v = 0.5 both a and b are 0, and the constant subtracted below is the wave's value
        // there, so the sheet passes through o. Its slope there isn't 0, so z is only about its
        // normal.
        const double a = (2 * u - 1) * size, b = (2 * v - 1) * size;
        return o + x * a + y * b +
               z * (shape.bend * size * (std::sin(2 * u) * std::cos(3 * v) - std::sin(1) * std::cos(1.5)));
      },
      1, 1, 12, 12);
}

}  // namespace

GapEdge::GapEdge(VekGeoFactory* holder, unsigned seed, double width, double extent)
    : factory(holder), gap(width), size(extent), random(seed) {
  const VekMathPoint o(Number(-1, 1) * size, Number(-1, 1) * size, Number(-1, 1) * size);
  VekMathVector x(Number(-1, 1), Number(-1, 1), Number(-1, 1)), y(Number(-1, 1), Number(-1, 1), Number(-1, 1));
  x.Normalize();
  // Needs x at unit length already: only then does this take away the whole part of y along x.
  y = y - x * (x * y);
  y.Normalize();
  const double angle = Number(0.5, 2.5);  // between the surfaces
  const VekMathVector up = y * std::cos(angle) + (x ^ y) * std::sin(angle);
  Shape shapes[2];
  for (Shape& shape : shapes) shape = {static_cast<int>(random() % 3), Number(-0.5, 0.5), Number(0.05, 0.3)};
  VekSurface* const before = Make(factory, shapes[1], o, x, up, size);
  surfaces[0] = Make(factory, shapes[0], o, x, y, size);
  // x ^ up is the z that Make uses for this shape, so the copy is shifted along its own normal at
  // the origin, without being turned.
  surfaces[1] = Make(factory, shapes[1], o + (x ^ up) * gap, x, up, size);

  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(factory, nullptr, surfaces[0], before, VekSkillRunNow));
  if (!meeting->NextCurve()) throw std::runtime_error("the surfaces of the edge do not meet");
  VekEdgeCurve* const exact = meeting->GetEdgeCurve();
  if (!exact) throw std::runtime_error("the curve of the edge could not be made");
  VekPCurve* const second = exact->GetCurveOn(before);
  curves[0] = exact->GetCurveOn(surfaces[0]);
  const VekMathFunctionX *u, *v;
  second->GetEquationUV(u, v);
  const VekCrvLimits limits = second->GetLimits();
  // The same u and v on the shifted copy give the same place but for the shift, so equal
  // parameters of `second` and this curve lie one gap apart.
  curves[1] = factory->CreatePCurveEquation(u, v, limits.GetLowParam(), limits.GetHighParam(), limits.GetLowParam(),
                                            limits.GetHighParam(), surfaces[1]);
  VekMathSetOfPointsND pairs(2);
  constexpr int kSteps = 64;
  for (int i = 0; i <= kSteps; ++i) {
    VekCrvParam at, on[2];
    at.SetParam(i / double{kSteps}, exact->GetLimits());
    exact->GetEquivalentParam(at, exact, curves[0], on[0]);
    // Parameters on `second` hold for curves[1] as well, which has the same formulas and limits.
    exact->GetEquivalentParam(at, exact, second, on[1]);
    const double pair[2] = {on[0].GetParam(), on[1].GetParam()};
    pairs.AddPoint(pair);
  }
  // The first curve's parameters have to ascend. This comes before the ranges, which take their
  // ends from the first and the last pair.
  if (pairs[0][0] > pairs[kSteps][0]) pairs.AutoInvert();
  const auto range = [&](int k) {
    return VekCrvLimits(curves[k]->CreateParam(pairs[0][k]), curves[k]->CreateParam(pairs[kSteps][k]), 1);
  };
  edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(
      curves[0], range(0), curves[1], range(1), pairs, gap);
}

VekSurface* GapEdge::MakeSurface(const VekMathPoint& through, const VekMathVector& normal) {
  VekMathVector x, y;
  VekMathFrameOf(normal, x, y);
  return Make(factory, {static_cast<int>(random() % 3), Number(-0.5, 0.5), Number(0.05, 0.3)}, through, x, y, size);
}

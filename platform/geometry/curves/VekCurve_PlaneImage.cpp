// The orthogonal image of a curve in a plane, exact where the kind of curve allows it.
#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCircle.h"
#include "VekEdgeCurve.h"
#include "VekEllipse.h"
#include "VekGeoFactory.h"
#include "VekHyperbola.h"
#include "VekMathCircle.h"
#include "VekMathLine.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekNurbsCurve.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPHyperbola.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPParabola.h"
#include "VekPSpline.h"
#include "VekParabola.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekSplineCurve.h"
#include "VekSurfaceTypes.h"
#include "VekTolerance.h"

namespace {
// Parameters of the feet of space points on a plane.
class PlaneFoot {
 public:
  // The point and first derivatives at parameters (0, 0) stand for the whole plane, whose
  // parametrization is linear.
  explicit PlaneFoot(const VekSurface& plane) {
    const VekSurParam zero(0, 0, plane.GetParamReference());
    plane.EvalPoint(zero, origin_);
    plane.EvalFirstDeriv(zero, u_, v_);
    // Dividing by the squared length gives covectors as long as u and v are perpendicular. A
    // derivative (2, 0, 0) becomes (0.5, 0, 0), and the space vector (4, 0, 0) then gives the
    // parameter 2.
    u_ = u_ / u_.SquareNorm();  // covectors: a space vector times them gives parameters
    v_ = v_ / v_.SquareNorm();
  }
  // Directions and derivatives have to use this overload: the one for points takes off the origin
  // first, which would shift them.
  VekMathVector2D operator()(const VekMathVector& d) const { return VekMathVector2D(d * u_, d * v_); }
  VekMathVector2D operator()(const VekMathPoint& p) const { return (*this)(p - origin_); }
  // From the coordinates along two vectors at an origin to parameters.
  VekMathTransformation2D From(const VekMathPoint& origin, const VekMathVector& a, const VekMathVector& b) const {
    // The images of the two vectors form the linear part and the image of the origin the shift, so
    // that coordinates (1, 0) land on o + x.
    const VekMathVector2D o = (*this)(origin), x = (*this)(a), y = (*this)(b);
    const double c[6] = {x[0], x[1], y[0], y[1], o[0], o[1]};
    VekMathTransformation2D t;
    t.SetCoef(c);
    return t;
  }

 private:
  VekMathPoint origin_;
  VekMathVector u_, v_;
};

// The projection is affine, so projecting the poles alone gives the exact image. Knots and weights
// stay as they are, and with them the parameter of each point.
VekPCurve* ProjectNurbs(const VekNurbsCurve& curve, const PlaneFoot& project, VekGeoFactory* factory,
                        VekSurface* plane) {
  std::vector<double> poles;
  for (int i = 1; i <= curve.GetNumberOfControlPoints(); ++i) {
    const VekMathVector2D p = project(VekMathPoint(curve.GetData().GetPole(i)));
    poles.insert(poles.end(), {p[0], p[1]});
  }
  return VekMakeGeometry<VekPNurbs>(factory, plane, *curve.GetKnotVector(), curve.IsRational(), poles.data(),
                                    curve.GetData().GetWeights());
}

VekPCurve* ProjectSpline(const VekSplineCurve& curve, const PlaneFoot& project, VekGeoFactory* factory,
                         VekSurface* plane) {
  const VekSplineData& data = curve.GetData();
  VekSplineData image;
  image.coordinates = 2;
  image.params = data.params;
  // Nodes keep their parameters, so first and second derivatives project as plain vectors and need
  // no rescaling. The source holds three numbers per node, the image two.
  for (int i = 0; i < data.GetNumberOfNodes(); ++i) {
    const VekMathVector2D p = project(VekMathPoint(data.points.data() + 3 * i));
    const VekMathVector2D d1 = project(VekMathVector(data.d1.data() + 3 * i));
    const VekMathVector2D d2 = project(VekMathVector(data.d2.data() + 3 * i));
    image.points.insert(image.points.end(), {p[0], p[1]});
    image.d1.insert(image.d1.end(), {d1[0], d1[1]});
    image.d2.insert(image.d2.end(), {d2[0], d2[1]});
  }
  return VekMakeGeometry<VekPSpline>(factory, plane, image, curve.GetKnotVector()->GetIndexOffset(),
                                     curve.GetKnotVector()->GetRightIndexOffset(), curve.IsLinearExtensionRefused());
}

// A conic of space, as a curve in its own plane, whose parameters are the coordinates along its directions.
VekPCurve* CreateInOwnPlane(const VekConic& conic, VekGeoFactory* factory, VekSurface* plane) {
  double low, high;
  // These are the limits of the conic itself, not the stretch asked for, which CreatePlaneImage
  // converts separately at its end.
  conic.GetLimits().GetExtremities(low, high);
  const VekPConicFrame frame;
  if (const auto* circle = dynamic_cast<const VekCircle*>(&conic)) {
    // The conic's limits count radius times angle, while the new circle takes angles: with radius
    // 5, limits 0 and 10 become 0 and 2.
    const double r = circle->GetRadius();
    return VekMakeGeometry<VekPCircle>(factory, plane, frame, r, low / r, high / r);
  }
  double a, b;
  if (const auto* ellipse = dynamic_cast<const VekEllipse*>(&conic)) {
    ellipse->GetRadii(a, b);
    // Here the hypotenuse of the radii takes the place of the radius: radii 3 and 4 give 5, so a
    // limit of 10 becomes 2.
    const double unit = std::hypot(a, b);
    return VekMakeGeometry<VekPEllipse>(factory, plane, frame, a, b, low / unit, high / unit);
  }
  if (const auto* hyperbola = dynamic_cast<const VekHyperbola*>(&conic)) {
    hyperbola->GetRadii(a, b);
    const double unit = std::hypot(a, b);
    return VekMakeGeometry<VekPHyperbola>(factory, plane, frame, a, b, low / unit, high / unit);
  }
  // A parabola takes its limits unscaled. Any other kind of conic gives null, which the caller
  // turns into a failure.
  const auto* parabola = dynamic_cast<const VekParabola*>(&conic);
  return parabola ? VekMakeGeometry<VekPParabola>(factory, plane, frame, parabola->GetFocalParam(), low, high)
                  : nullptr;
}
}  // namespace

// Returns 0 on success. Otherwise it returns 1, with `image` null when the failure arises here.
// The order of the cases matters: a straight curve of whatever class is handled first, by its
// mathematical form, and the circular form is tried only after the classes that have their own
// exact way.
int VekCurve::CreatePlaneImage(VekGeoFactory* factory, VekSurface* plane, const VekCrvParam& low,
                               const VekCrvParam& high, VekPCurve*& image, VekCrvParam& imageLow,
                               VekCrvParam& imageHigh) const {
  image = nullptr;
  if (VekReportIf(!factory || !plane || !plane->GetBasicSurface())) return 1;
  if (!plane->GetBasicSurface()->IsATypeOf(VekPlaneType)) return 1;
  const PlaneFoot project(*plane);
  VekMathTransformation1D paramMap;  // from this curve's parameters to those of the image

  const std::unique_ptr<VekMathCurve> form(CreateMathCurve());
  if (const auto* line = dynamic_cast<const VekMathLine*>(form.get())) {
    const VekMathVector2D a = project(line->EvalPoint(low.GetParam())), b = project(line->EvalPoint(high.GetParam()));
    // Written as a negation so that a length that is not a number is refused too. A line along the
    // plane's normal has both feet in one place and ends here.
    if (!((b - a).Norm() > GetToleranceObject().Epsg())) return 1;  // it stands upright
    image = VekMakeGeometry<VekPLine>(factory, plane->CreateParam(a[0], a[1]), plane->CreateParam(b[0], b[1]), plane);
    // The new line has its own parametrization, so its ends are read back from its limits instead
    // of going through `paramMap`.
    image->GetLimits().GetExtremities(imageLow, imageHigh);
    return 0;
  }
  if (const auto* edge = dynamic_cast<const VekEdgeCurve*>(this))
    return edge->GetRefCurve()->CreatePlaneImage(factory, plane, low, high, image, imageLow, imageHigh);
  if (const auto* nurbs = dynamic_cast<const VekNurbsCurve*>(this)) {
    image = ProjectNurbs(*nurbs, project, factory, plane);
  } else if (const auto* spline = dynamic_cast<const VekSplineCurve*>(this)) {
    image = ProjectSpline(*spline, project, factory, plane);
  } else if (const auto* conic = dynamic_cast<const VekConic*>(this)) {
    VekMathPoint center;
    VekMathVector first, second;
    conic->GetCenter(center);
    conic->GetDirections(first, second);
    const VekMathTransformation2D carry = project.From(center, first, second);
    // With unit parameter directions the determinant is the cosine of the angle between the
    // planes: 0.5 at 60 degrees, 0 at 90, where the image would collapse to a line and could not
    // be a conic.
    if (!(std::fabs(carry.Determinant()) > GetToleranceObject().AngleEpsilon())) return 1;  // its plane stands upright
    // A helper that is still placed by the default frame. CreateTransformed carries it to its real
    // place and fills `paramMap`; then the helper is removed, so that only the result stays in the
    // factory.
    VekPCurve* const own = CreateInOwnPlane(*conic, factory, plane);
    image = own ? own->CreateTransformed(factory, plane, carry, paramMap) : nullptr;
    factory->Remove(own);
  } else if (const auto* onSurface = dynamic_cast<const VekPCurve*>(this);
             onSurface && onSurface->GetSurface()->GetBasicSurface()->IsATypeOf(VekPlaneType)) {
    const VekSurface* const support = onSurface->GetSurface();
    const VekSurParam zero(0, 0, support->GetParamReference());
    VekMathVector a, b;
    support->EvalFirstDeriv(zero, a, b);
    // Both surfaces are planes, so going from the parameters of one through space to those of the
    // other is a single affine map, and the parameter curve can be carried over without
    // approximation.
    const VekMathTransformation2D carry = project.From(support->EvalPoint(zero), a, b);
    if (!(std::fabs(carry.Determinant()) > GetToleranceObject().AngleEpsilon())) return 1;
    image = onSurface->CreateTransformed(factory, plane, carry, paramMap);
  } else if (const auto* circle = dynamic_cast<const VekMathCircle*>(form.get())) {
    VekMathVector first, second;
    circle->GetDirections(first, second);
    const VekMathTransformation2D carry = project.From(circle->GetCenter(), first, second);
    if (!(std::fabs(carry.Determinant()) > GetToleranceObject().AngleEpsilon())) return 1;
    const double start = circle->ConvertParamToAngle(std::min(low, high).GetParam());
    // The conversion to angles may reverse the order, hence the second sorting of the ends below.
    const double end = circle->ConvertParamToAngle(std::max(low, high).GetParam());
    VekPCurve* const own = VekMakeGeometry<VekPCircle>(factory, plane, VekPConicFrame(), circle->GetRadius(),
                                                       std::min(start, end), std::max(start, end));
    image = own->CreateTransformed(factory, plane, carry, paramMap);
    factory->Remove(own);
    // `own` counts radius times angle from the first direction.
    double a, b;
    paramMap.GetCoef(a, b);
    const double r = circle->GetRadius();
    // Chains three steps: parameter to angle, angle to length on `own`, length to image. With
    // radius 2, scale 0.5, shift 0.25, a = 1 and b = 0, parameter 3 has the angle 1.75 and the
    // length 3.5; the coefficients 1 and 0.5 give 3.5 at once.
    paramMap.SetCoef(a * r * circle->GetScale(), a * r * circle->GetShift() + b);
  }
  // Reached with null when no case fits the curve, or when the transformation gave nothing.
  if (!image) return 1;
  // The results correspond to `low` and `high` and are not sorted: a map with a negative factor
  // makes `imageLow` the larger one.
  image->CreateParam(paramMap.Apply(low.GetParam()), imageLow);
  image->CreateParam(paramMap.Apply(high.GetParam()), imageHigh);
  return 0;
}

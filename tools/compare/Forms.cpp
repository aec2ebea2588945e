/*
 * Rebuilds curves and surfaces so that they keep their place in space but run through it with
 * other parameters, and edits shapes in place for a moment. Each `ChangeForm` takes the wishes in
 * `Description` in a fixed order, and each step works on the result of the one before. A helper
 * that returns null means that the wish does not apply, and the shape goes on to the next step as
 * it is. What was done is noted in `Parameters`: the old range, the new start, the direction, the
 * scale and the new lowest values, which together relate old parameters to new ones.
 * `EditThereAndBack` stands apart: it changes a shape, has a distance computed, and puts the saved
 * state back.
 */
#include "Forms.h"

#include <pelmora/distance/VekDistanceMinPtCrv.h>
#include <pelmora/distance/VekDistanceMinPtSur.h>
#include <pelmora/factories/DistanceFactories.h>

#include <cmath>

#include "Description.h"
#include "VekCanonicalSurface.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekHelix.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekMathNurbsBipar.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "VekTransfoManager.h"

// --- Curves that run back

static VekCurve* RunBack(VekGeoFactory* factory, const VekLine& line) {
  VekMathPoint origin;
  VekMathVector direction;
  line.GetOrigin(origin), line.GetDirection(direction);
  const VekCrvLimits limits = line.GetLimits();
  VekLine* const back = factory->CreateLine(origin, VekMathDirection(-direction));
  // The origin stays and the direction turns, so the point at t is now at -t. The limits have to
  // change sign and places: 2 to 5 becomes -5 to -2.
  back->SetLimits(VekCrvLimits(-limits.GetHighParam(), -limits.GetLowParam(), back->GetParamReference()));
  return back;
}

static VekCurve* RunBack(VekGeoFactory* factory, const VekConic& conic) {
  VekMathPlane plane;
  conic.GetPlane(plane);
  // Negating only the second direction gives the point at angle t the angle -t. The normal of the
  // plane turns over with it.
  const VekMathPlane back(plane.GetOrigin(), plane.GetFirstDirection(), -plane.GetSecondDirection());
  // The limits are divided by `unit` because the factory takes angles. A circle of radius 10 with
  // limits 0 to 15 covers 0 to 1.5 and gets the angles -1.5 to 0.
  const double a = conic.GetShape().GetA(), b = conic.GetShape().GetB(),
               unit = conic.GetType() == VekCircle::kType ? a : std::hypot(a, b),
               start = -conic.GetLimits().GetHighParam() / unit, end = -conic.GetLimits().GetLowParam() / unit;
  return conic.GetType() == VekCircle::kType ? static_cast<VekCurve*>(factory->CreateCircle(a, back, start, end))
                                             : factory->CreateEllipse(a, b, back, start, end);
}

// Turns the axis around and lets its first direction point at the place of parameter 0, which thus
// keeps the angle 0. The angles then run from -end to -start. The taper changes its sign because
// it now counts along the opposite axis.
static VekCurve* RunBack(VekGeoFactory* factory, const VekHelix& helix) {
  VekMathLine axis;
  double start, end;
  helix.GetAxis(axis), helix.GetAngles(start, end);
  const VekCrvParam middle = helix.CreateParam(0);
  const VekMathPoint from = helix.EvalPoint(middle);
  const VekMathVector up = -axis.GetDirection(), out = from - axis.Project(from), along = helix.EvalFirstDeriv(middle);
  // Compares the way the helix runs at that place with a right-hand turn about its old axis.
  // Turning the axis around does not change the hand, so the sign found here also holds for the
  // new one, where it flips the second direction.
  const double hand = (axis.GetDirection() ^ out) * along < 0 ? -1 : 1;  // mirrored ones turn to the left
  return factory->CreateHelix(VekMathAxis(axis.GetOrigin(), out, (up ^ out) * hand, up), from, helix.GetPitch(), -end,
                              -start, -helix.GetTaper());
}

static VekCurve* RunBack(VekGeoFactory* factory, const VekCurve& free) {
  const VekCrvLimits limits = free.GetLimits();
  VekFrFNurbsMultiForm form(&free, &limits, free.GetToleranceObject());
  form.Invert();
  // Inverting changes the order of the points; this sets the range so that t becomes -t, as with
  // the other kinds. The rest of the code can then treat a reversed curve the same way whatever
  // its kind.
  form.ChangeParametricSpace(-limits.GetHighParam(), -limits.GetLowParam());
  return form.ConvertToNurbsCurve(factory);
}

// Picks the way to reverse by the exact type, since the casts rely on it. Other kinds give null,
// and `ChangeForm` then neither replaces the curve nor sets `runBack`.
static VekCurve* RunBack(VekGeoFactory* factory, const VekCurve* curve) {
  switch (curve->GetType()) {
    case VekLine::kType:
      return RunBack(factory, static_cast<const VekLine&>(*curve));
    case VekCircle::kType:
    case VekEllipse::kType:
      return RunBack(factory, static_cast<const VekConic&>(*curve));
    case VekHelix::kType:
      return RunBack(factory, static_cast<const VekHelix&>(*curve));
    case VekNurbsCurve::kType:
    case VekSplineCurve::kType:
      // The reference selects the overload for free forms; passing the pointer would call this
      // function again without end. A spline comes back as a NURBS curve.
      return RunBack(factory, *curve);
    default:
      return nullptr;
  }
}

// --- Closed shapes that begin elsewhere

// From 0 to 1 along the drawn shape. The parts that questions ask for do not reach across this place.
static constexpr double kStart = 0.05;
// About 0.314, or 18 degrees.
static constexpr double kTurn = kStart * Vek2PI;

// Angles that come from dividing lengths by a radius can miss a full turn by rounding, so a
// billionth of a turn may be lacking.
static bool IsWholeTurn(double from, double to) { return to - from > Vek2PI * (1 - 1e-9); }

// Turns two directions by `kTurn` in their plane.
static void Turn(VekMathVector& x, VekMathVector& y) {
  // The second formula needs the old x, which the first one has overwritten by then. With the new
  // x, the two directions would no longer be perpendicular.
  const VekMathVector drawn = x;
  x = x * std::cos(kTurn) + y * std::sin(kTurn), y = y * std::cos(kTurn) - drawn * std::sin(kTurn);
}

// The third direction stays, so heights and latitudes along it keep their meaning.
static VekMathAxis Turn(const VekMathAxis& axis) {
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z), Turn(x, y);
  return VekMathAxis(axis.GetOrigin(), x, y, z);
}

static VekCurve* StartElsewhere(VekGeoFactory* factory, const VekConic& conic) {
  VekMathPlane plane;
  conic.GetPlane(plane);
  const double a = conic.GetShape().GetA(), b = conic.GetShape().GetB(), unit = conic.GetShape().GetUnit(),
               start = conic.GetLimits().GetLowParam() / unit, end = conic.GetLimits().GetHighParam() / unit;
  if (!IsWholeTurn(start, end)) return nullptr;
  // The axes of an ellipse belong to its shape and cannot be turned, so its limits move instead: 0
  // to 6.283 becomes about 0.314 to 6.597. A circle looks the same from any angle, so below its
  // axes turn and its limits stay.
  if (conic.GetType() != VekCircle::kType) return factory->CreateEllipse(a, b, plane, start + kTurn, end + kTurn);
  VekMathVector x = plane.GetFirstDirection(), y = plane.GetSecondDirection();
  Turn(x, y);
  return factory->CreateCircle(a, VekMathPlane(plane.GetOrigin(), x, y), start, end);
}

// Joins the part behind the new start and the one before it.
static VekFrFNurbsMultiForm StartElsewhere(const VekFrFNurbsMultiForm& form, const VekTolerance& tolerance) {
  // Needs a closed form: the end of `behind` has to meet the beginning of `before`. With knots
  // from 0 to 10 the cuts are 0, 0.5 and 10. `before` keeps 0 to 0.5 and `behind` 0.5 to 10, and
  // joining them in the opposite order puts the old seam inside.
  const VekKnotVector& knots = *form.GetKnotVector();
  const double low = knots.GetKnots()[0], high = knots.GetKnots()[knots.GetNumberOfArcs()],
               cuts[] = {low, std::lerp(low, high, kStart), high};
  VekFrFNurbsMultiForm before = form, behind = form;
  before.ActiveSplit(cuts, tolerance.Epsg()), behind.ActiveSplit(cuts + 1, tolerance.Epsg());
  const VekFrFNurbsMultiForm* const pieces[] = {&behind, &before};
  return VekFrFNurbsMultiForm(pieces, 2, tolerance.Resolution(), tolerance);
}

static VekCurve* StartElsewhere(VekGeoFactory* factory, const VekCurve& curve) {
  const unsigned kind = curve.GetType();
  if (kind == VekCircle::kType || kind == VekEllipse::kType)
    return StartElsewhere(factory, static_cast<const VekConic&>(curve));
  // Conics are tested by their angles instead. An open curve has no seam to move, and splines are
  // not handled here, so both give null.
  if (kind != VekNurbsCurve::kType || !curve.IsClosed()) return nullptr;
  const VekCrvLimits limits = curve.GetLimits();
  const VekTolerance& tolerance = curve.GetToleranceObject();
  return StartElsewhere(VekFrFNurbsMultiForm(&curve, &limits, tolerance), tolerance).ConvertToNurbsCurve(factory);
}

static VekSurface* StartElsewhere(VekGeoFactory* factory, const VekCanonicalSurface& surface, double start[2]) {
  VekMathAxis axis;
  surface.GetAxis(axis);
  double a0, a1, b0, b1;
  surface.GetAngles(a0, a1);
  // Returns before `start` is touched, so a part of a turn leaves the caller's values as they
  // were.
  if (!IsWholeTurn(a0, a1)) return nullptr;
  // Turning the axis moves the seam while the angles a0 and a1 can be passed on unchanged.
  axis = Turn(axis), start[0] = kStart;
  if (surface.GetType() == VekCylinder::kType) {
    const auto& cylinder = static_cast<const VekCylinder&>(surface);
    cylinder.GetHeights(b0, b1);
    return factory->CreateCylinder(axis, cylinder.GetRadius(), b0, b1, a0, a1);
  }
  if (surface.GetType() == VekCone::kType) {
    const auto& cone = static_cast<const VekCone&>(surface);
    cone.GetHeights(b0, b1);
    return factory->CreateCone(axis, cone.GetRadius(), cone.GetAngle(), a0, a1, b0, b1);
  }
  if (surface.GetType() == VekSphere::kType) {
    const auto& sphere = static_cast<const VekSphere&>(surface);
    sphere.GetLatitudes(b0, b1);
    return factory->CreateSphere(axis, sphere.GetRadius(), a0, a1, b0, b1);
  }
  const auto& torus = static_cast<const VekTorus&>(surface);
  torus.GetTubeAngles(b0, b1);
  // Turning the axis does not move the zero of the tube angle, so here the limits shift instead. A
  // tube that is not whole keeps its limits and its `start[1]`.
  if (IsWholeTurn(b0, b1)) b0 += kTurn, b1 += kTurn, start[1] = kStart;
  return factory->CreateTorus(axis, torus.GetMajorRadius(), a0, a1, torus.GetMinorRadius(), b0, b1);
}

// Whether the borders across u (k = 0) or v are one line, without a crease: that would lie inside otherwise.
static bool ClosesSmoothly(const VekSurface& surface, int k) {
  // Compares the tangents across the border at both ends, at five places along it. Only their
  // directions count, as lengths may differ in a smooth surface: with lengths 2 and 3 the cross
  // product may reach 6e-6. The test is for nearly parallel tangents, so the sign of the dot
  // product is needed as well to refuse a surface that folds back on itself. A tangent of length
  // zero passes both tests.
  constexpr double kCrease = 1e-6;
  if (!(k == 0 ? surface.IsClosedU() : surface.IsClosedV())) return false;
  for (const double along : {0.1, 0.3, 0.5, 0.7, 0.9}) {
    VekMathVector tangents[2][2];
    for (const int end : {0, 1}) {
      VekSurParam at;
      k == 0 ? at.SetParam(end, along, surface.GetLimits()) : at.SetParam(along, end, surface.GetLimits());
      surface.EvalFirstDeriv(at, tangents[end][0], tangents[end][1]);
    }
    const VekMathVector &first = tangents[0][k], &last = tangents[1][k];
    if ((first ^ last).Norm() > kCrease * first.Norm() * last.Norm() || first * last < 0) return false;
  }
  return true;
}

static VekSurface* StartElsewhere(VekGeoFactory* factory, const VekSurface& surface, double start[2]) {
  if (surface.IsATypeOf(VekCanonicalSurface::kType))
    return StartElsewhere(factory, static_cast<const VekCanonicalSurface&>(surface), start);
  double low, high;
  VekCrvLimits limits;
  if (surface.GetType() == VekRevolutionSurface::kType) {
    const auto& turned = static_cast<const VekRevolutionSurface&>(surface);
    VekMathAxis axis;
    turned.GetAxis(axis), turned.GetAngles(low, high), turned.GetProfileLimits(limits);
    if (!IsWholeTurn(low, high)) return nullptr;
    // The angle is the second parameter of a surface of revolution, so the shift is noted there
    // and not in `start[0]`.
    start[1] = kStart;
    return factory->CreateRevolutionSurface(turned.GetProfile(), limits, axis, low + kTurn, high + kTurn);
  }
  if (surface.GetType() == VekTabulatedCylinder::kType) {
    const auto& extruded = static_cast<const VekTabulatedCylinder&>(surface);
    VekMathVector direction;
    extruded.GetDirection(direction), extruded.GetHeights(low, high), extruded.GetProfileLimits(limits);
    // The profile is changed over its own limits, while the surface may use only a part of it.
    // That is why the surface itself must also be closed in u: half of a full circle gives a new
    // profile here but is refused in the next line.
    VekCurve* const profile = limits.IsEmpty() ? nullptr : StartElsewhere(factory, *extruded.GetProfile());
    if (!profile || !extruded.IsClosedU()) return nullptr;
    start[0] = kStart;
    return factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(direction), low, high);
  }
  const bool isClosed[] = {ClosesSmoothly(surface, 0), ClosesSmoothly(surface, 1)};
  if (surface.GetType() != VekNurbsSurface::kType || !(isClosed[0] || isClosed[1])) return nullptr;
  const VekSurLimits whole = surface.GetLimits();
  const VekTolerance& tolerance = surface.GetToleranceObject();
  // Each closed direction is taken out as a curve in many dimensions, cut and joined like any
  // other, and put back. Direction 1 is u and 2 is v. The second round reads the form that the
  // first one has changed, so a surface closed both ways gets both shifts.
  VekFrFNurbsBipar form(&surface, &whole, tolerance);
  for (const int i : {0, 1})
    if (isClosed[i])
      form.SetGlobal(StartElsewhere(VekFrFNurbsMultiForm(form, i + 1, tolerance), tolerance), i + 1), start[i] = kStart;
  return form.ConvertToNurbsSurface(factory);
}

// --- Free forms of another pace

// `pace`: the length of their first parameter.
static VekCurve* ChangePace(VekGeoFactory* factory, const VekCurve& curve, double pace) {
  if (curve.GetType() == VekNurbsCurve::kType) {
    const VekCrvLimits limits = curve.GetLimits();
    VekFrFNurbsMultiForm form(&curve, &limits, curve.GetToleranceObject());
    // A NURBS curve begins at 0 afterwards, but a spline below is only scaled: with a factor of 2,
    // 1 to 3 becomes 2 to 6. `ChangeForm` therefore reads the new beginning from the result.
    form.ChangeParametricSpace(0, pace);
    return form.ConvertToNurbsCurve(factory);
  }
  if (curve.GetType() != VekSplineCurve::kType) return nullptr;
  const VekSplineData& data = static_cast<const VekSplineCurve&>(curve).GetData();
  // Derivatives have to follow the parameters or the spline would change its shape. With
  // parameters from 0 to 4 and a pace of 8 the factor is 2, so first derivatives are halved and
  // second ones divided by 4.
  const double factor = pace / (data.params.back() - data.params.front());
  VekMathSetOfPointsND params(1), points(3), slopes(3), bends(3);
  for (size_t i = 0; i < data.params.size(); ++i) {
    const double param = factor * data.params[i];
    double slope[3], bend[3];
    for (size_t k = 0; k < 3; ++k)
      slope[k] = data.d1[3 * i + k] / factor, bend[k] = data.d2[3 * i + k] / (factor * factor);
    params.AddPoint(&param), points.AddPoint(&data.points[3 * i]), slopes.AddPoint(slope), bends.AddPoint(bend);
  }
  return factory->CreateSpline(params, points, slopes, bends);
}

static VekSurface* ChangePace(VekGeoFactory* factory, const VekNurbsSurface& surface, double pace, double& factor) {
  const VekSurLimits limits = surface.GetLimits();
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  VekMathNurbsBipar form(&surface, &limits, surface.GetToleranceObject());
  factor = pace / (high[0] - low[0]);  // for both: so circles in the parameters stay circles
  // The shift brings both ranges to begin at 0. With u from 2 to 6, v from 0 to 2 and a pace of 8,
  // the factor is 2, u becomes 0 to 8 and v 0 to 4.
  form.ChangeParametricSpaceU(factor, -factor * low[0]), form.ChangeParametricSpaceV(factor, -factor * low[1]);
  return form.ConvertToNurbsSurface(factory);
}

// --- Several changes, one after the other

VekCurve* ChangeForm(VekGeoFactory* factory, VekCurve* curve, Parameters& parameters) {
  const Description& now = Description::Get();
  // Read once, before the steps. It stays valid after the seam has moved, because circles,
  // ellipses and NURBS curves keep their type there.
  const unsigned kind = curve->GetType();
  const bool isConic = kind == VekCircle::kType || kind == VekEllipse::kType, isSpline = kind == VekSplineCurve::kType;
  // Has to come before the first change, since these are the limits of the curve as it was given.
  parameters.low[0] = curve->GetLimits().GetLowParam(), parameters.high[0] = curve->GetLimits().GetHighParam();
  if (VekCurve* const other = now.Has("seam") ? StartElsewhere(factory, *curve) : nullptr)
    curve = other, parameters.start[0] = kStart;
  if (VekCurve* const back = now.Has("reversed") ? RunBack(factory, curve) : nullptr)
    curve = back, parameters.runBack = true, parameters.isOtherKind = isSpline;
  if (now.Has("nurbs") && (isConic || isSpline)) {
    const VekCrvLimits limits = curve->GetLimits();
    // This conic has been through the steps above, so it already has the new start and direction.
    // It is kept because a NURBS arc passes the places between its ends at other parameters than
    // the conic does.
    if (isConic) parameters.original = curve;
    parameters.isOtherKind = true;
    curve = VekFrFNurbsMultiForm(curve, &limits, curve->GetToleranceObject()).ConvertToNurbsCurve(factory);
  }
  // The scale relates to the range of the given curve: from 0 to 20 with a pace of 5 gives 0.25.
  // Conics that were not converted give null and keep their scale.
  if (VekCurve* const other = now.GetPace() > 0 ? ChangePace(factory, *curve, now.GetPace()) : nullptr)
    curve = other, parameters.pace = now.GetPace() / (parameters.high[0] - parameters.low[0]);
  // Has to come last, as reversing and changing the pace both move the beginning.
  parameters.own[0] = curve->GetLimits().GetLowParam();
  return curve;
}

// --- Surfaces with other parameters

static VekSurface* Change(VekGeoFactory* factory, const VekPlane& plane, const Parameters& parameters) {
  VekMathPoint origin;
  VekMathVector x, y;
  plane.GetAxis(origin, x, y);
  double low[2], high[2];
  plane.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  // The range of u changes its sign and its ends change places, so 1 to 4 becomes -4 to -1. This
  // comes before the exchange, so `runBack` means the first parameter of the given surface.
  if (parameters.runBack) x = -x, std::swap(low[0], high[0]), low[0] = -low[0], high[0] = -high[0];
  // Both the flip and the exchange turn the normal over; together they leave it as it was.
  if (parameters.areExchanged) std::swap(x, y), std::swap(low[0], low[1]), std::swap(high[0], high[1]);
  VekPlane* const other = factory->CreatePlane(VekMathPlane(origin, x, y));
  other->SetLimits(VekSurLimits(low[0], low[1], high[0], high[1], other->GetParamReference()));
  return other;
}

static VekSurface* Change(VekGeoFactory* factory, const VekNurbsSurface& surface, const Parameters& parameters) {
  const VekSurLimits limits = surface.GetLimits();
  VekMathNurbsBipar form(&surface, &limits, surface.GetToleranceObject());
  if (parameters.runBack) {
    double lowU, lowV, highU, highV;
    limits.GetExtremities(lowU, lowV, highU, highV);
    // Inverting keeps the range, and the shift then moves it to the negative one, as for planes: 1
    // to 4 shifted by -5 gives -4 to -1.
    form.InvertU(), form.ChangeParametricSpaceU(1, -(lowU + highU));
  }
  if (parameters.areExchanged) form.ExchangeUV();
  return form.ConvertToNurbsSurface(factory);
}

VekSurface* ChangeForm(VekGeoFactory* factory, VekSurface* surface, Parameters& parameters) {
  const Description& now = Description::Get();
  surface->GetLimits().GetExtremities(parameters.low[0], parameters.low[1], parameters.high[0], parameters.high[1]);
  if (VekSurface* const other = now.Has("seam") ? StartElsewhere(factory, *surface, parameters.start) : nullptr)
    surface = other;
  if (now.Has("nurbs") && surface->IsATypeOf(VekCanonicalSurface::kType) && surface->GetType() != VekPlane::kType) {
    const VekSurLimits limits = surface->GetLimits();
    parameters.isOtherKind = true;
    surface = VekMathNurbsBipar(surface, &limits, surface->GetToleranceObject()).ConvertToNurbsSurface(factory);
  }
  // Asked after the conversion above, so a cylinder or torus that has become a NURBS surface can
  // be exchanged, flipped and scaled too.
  const bool isPlane = surface->GetType() == VekPlane::kType, isNurbs = surface->GetType() == VekNurbsSurface::kType;
  if (isPlane || isNurbs) {
    parameters.areExchanged = now.Has("exchanged"), parameters.runBack = now.Has("flipped");
    if (parameters.areExchanged || parameters.runBack)
      surface = isPlane ? Change(factory, static_cast<const VekPlane&>(*surface), parameters)
                        : Change(factory, static_cast<const VekNurbsSurface&>(*surface), parameters);
  }
  // After an exchange, the parameter that gets this length is the second one of the given surface.
  // The noted factor still fits, because it is the same for both directions.
  if (isNurbs && now.GetPace() > 0)
    surface = ChangePace(factory, static_cast<const VekNurbsSurface&>(*surface), now.GetPace(), parameters.pace);
  surface->GetLimits().GetLow().GetParams(parameters.own[0], parameters.own[1]);
  // `own` follows the order of the given surface, like `low` and `high`, so the exchange is undone
  // here.
  if (parameters.areExchanged) std::swap(parameters.own[0], parameters.own[1]);
  return surface;
}

// --- Edits

static void AskWhereNearest(VekGeoFactory* factory, const VekGeometry* shape) {
  // The result is deleted unread. What counts is that the computation runs at once, while the
  // shape is in its changed state.
  if (shape->IsATypeOf(VekCurve::kType))
    delete VekCreateDistanceMin(factory, nullptr, VekMathPoint(), static_cast<const VekCurve*>(shape), VekSkillRunNow);
  if (shape->IsATypeOf(VekSurface::kType))
    delete VekCreateDistanceMin(factory, nullptr, VekMathPoint(), static_cast<const VekSurface*>(shape), 1,
                                VekSkillRunNow);
}

// The edit goes to `shape`, but the question to `whole`, which can be a different object. Each
// case saves what it changes, edits, asks and restores, in that order. Types without a case are
// neither edited nor asked about.
void EditThereAndBack(VekGeoFactory* factory, VekGeometry* shape, const VekGeometry* whole) {
  const VekMathVector away = Describe(VekMathVector(17, -23, 31));
  const double longer = 7_mm;
  const auto ask = [&] { AskWhereNearest(factory, whole); };
  switch (shape->GetType()) {
    case VekLine::kType: {
      VekLine* const line = static_cast<VekLine*>(shape);
      VekMathPoint origin;
      line->GetOrigin(origin);
      // The saved origin is set again instead of subtracting `away`, since adding and subtracting
      // can leave a rounding error.
      line->SetOrigin(origin + away), ask(), line->SetOrigin(origin);
      break;
    }
    case VekCircle::kType: {
      VekCircle* const circle = static_cast<VekCircle*>(shape);
      const double radius = circle->GetRadius();
      circle->SetRadius(radius + longer), ask(), circle->SetRadius(radius);
      break;
    }
    case VekNurbsCurve::kType: {
      VekNurbsCurve* const curve = static_cast<VekNurbsCurve*>(shape);
      // Taken before the edit, because the curve is overwritten in place. The inverted form covers
      // the same points, so only the parameters differ while the question is asked.
      const VekFrFNurbsMultiForm own(curve, nullptr, curve->GetToleranceObject());
      VekFrFNurbsMultiForm other = own;
      other.Invert();
      other.SetGlobalNurbsCurve(curve, 1), ask(), own.SetGlobalNurbsCurve(curve, 1);
      break;
    }
    case VekPlane::kType: {
      VekPlane* const surface = static_cast<VekPlane*>(shape);
      VekMathPlane plane;
      surface->GetPlane(plane);
      // The new plane is spanned by `away` and the old normal, so it stands upright on the old
      // plane. This needs an `away` that is not parallel to the normal.
      surface->SetPlane(VekMathPlane(plane.GetOrigin() + away, away, plane.GetNormal()));
      ask(), surface->SetPlane(plane);
      break;
    }
    case VekCylinder::kType: {
      VekCylinder* const cylinder = static_cast<VekCylinder*>(shape);
      VekMathAxis axis;
      cylinder->GetAxis(axis);
      const double radius = cylinder->GetRadius();
      cylinder->SetOrigin(axis.GetOrigin() + away), cylinder->SetRadius(radius + longer), ask();
      cylinder->SetRadius(radius), cylinder->SetOrigin(axis.GetOrigin());
      break;
    }
    case VekCone::kType: {
      VekCone* const cone = static_cast<VekCone*>(shape);
      const double unit = cone->GetParamUnit(1);
      cone->SetRadius(2 * unit), ask(), cone->SetRadius(unit);
      break;
    }
    case VekNurbsSurface::kType: {
      VekNurbsSurface* const surface = static_cast<VekNurbsSurface*>(shape);
      const VekNurbsBiparData own = surface->GetDefinition();
      VekNurbsBiparData other = own;
      // The coordinates lie in one flat list, three for each point, so the remainder picks the
      // component: entry 4 is the y of the second point.
      for (size_t i = 0; i < other.points.size(); ++i) other.points[i] += away[static_cast<int>(i % 3)];
      surface->SetDefinition(other), ask(), surface->SetDefinition(own);
      break;
    }
    case VekRevolutionSurface::kType: {
      VekRevolutionSurface* const turned = static_cast<VekRevolutionSurface*>(shape);
      VekCurve* const profile = turned->GetProfile();
      VekMathAxis axis;
      turned->GetAxis(axis);
      // The profile itself is not edited. A copy moved along the axis takes its place for the
      // question, and restoring means handing the old curve back.
      VekTransfoManager copy(VekMathTransformation(VekMath3x3Matrix(), axis.GetThirdDirection() * longer), factory,
                             VekTransfoManager::kCopy, nullptr);
      copy.Add(profile), copy.Run();
      turned->SetProfile(static_cast<VekCurve*>(copy.ReadImage(profile)));
      ask(), turned->SetProfile(profile);
      break;
    }
    case VekPLine::kType: {
      VekPLine* const line = static_cast<VekPLine*>(shape);
      VekSurParam start, end;
      line->GetStartPoint(start), line->GetEndPoint(end);
      // The limits are saved because `Set` takes only the end points and the surface; they are put
      // back after the last call of it. Exchanging the ends makes the line run backwards in
      // between.
      const VekCrvLimits limits = line->GetLimits();
      line->Set(end, start, line->GetSurface()), ask(), line->Set(start, end, line->GetSurface());
      line->SetLimits(limits);
      break;
    }
    case VekPNurbs::kType: {
      VekPNurbs* const curve = static_cast<VekPNurbs*>(shape);
      // As for NURBS curves in space, the saved form must exist before the inverted one overwrites
      // the curve.
      const VekFrFNurbsMultiForm own(curve, nullptr, curve->GetToleranceObject());
      VekFrFNurbsMultiForm other = own;
      other.Invert();
      other.SetGlobalPNurbs(curve, 1), ask(), own.SetGlobalPNurbs(curve, 1);
      break;
    }
  }
}

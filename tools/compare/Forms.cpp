#include "Forms.h"

#include <pelmora/distance/VekDistanceMinPtCrv.h>
#include <pelmora/distance/VekDistanceMinPtSur.h>
#include <pelmora/factories/DistanceFactories.h>

#include <cmath>

#include "Description.h"
#include "VekCanonicalSurface.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekHelix.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathLine.h"
#include "VekMathNurbsBipar.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"

// --- Curves that run back

static VekCurve* RunBack(VekGeoFactory* factory, const VekLine& line) {
  VekMathPoint origin;
  VekMathVector direction;
  line.GetOrigin(origin), line.GetDirection(direction);
  const VekCrvLimits limits = line.GetLimits();
  VekLine* const back = factory->CreateLine(origin, VekMathDirection(-direction));
  back->SetLimits(VekCrvLimits(-limits.GetHighParam(), -limits.GetLowParam(), back->GetParamReference()));
  return back;
}

static VekCurve* RunBack(VekGeoFactory* factory, const VekConic& conic) {
  VekMathPlane plane;
  conic.GetPlane(plane);
  const VekMathPlane back(plane.GetOrigin(), plane.GetFirstDirection(), -plane.GetSecondDirection());
  const double a = conic.GetShape().GetA(), b = conic.GetShape().GetB(),
               unit = conic.GetType() == VekCircle::kType ? a : std::hypot(a, b),
               start = -conic.GetLimits().GetHighParam() / unit, end = -conic.GetLimits().GetLowParam() / unit;
  return conic.GetType() == VekCircle::kType ? static_cast<VekCurve*>(factory->CreateCircle(a, back, start, end))
                                             : factory->CreateEllipse(a, b, back, start, end);
}

static VekCurve* RunBack(VekGeoFactory* factory, const VekHelix& helix) {
  VekMathLine axis;
  double start, end;
  helix.GetAxis(axis), helix.GetAngles(start, end);
  const VekMathPoint from = helix.EvalPoint(helix.CreateParam(0));
  const VekMathVector up = -axis.GetDirection(), out = from - axis.Project(from);
  return factory->CreateHelix(VekMathAxis(axis.GetOrigin(), out, up ^ out, up), from, helix.GetPitch(), -end, -start,
                              -helix.GetTaper());
}

static VekCurve* RunBack(VekGeoFactory* factory, const VekCurve& free) {
  const VekCrvLimits limits = free.GetLimits();
  VekFrFNurbsMultiForm form(&free, &limits, free.GetToleranceObject());
  form.Invert();
  form.ChangeParametricSpace(-limits.GetHighParam(), -limits.GetLowParam());
  return form.ConvertToNurbsCurve(factory);
}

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
      return RunBack(factory, *curve);
    default:
      return nullptr;
  }
}

VekCurve* ChangeForm(VekGeoFactory* factory, VekCurve* curve, Parameters& parameters) {
  const Description& now = Description::Get();
  const unsigned kind = curve->GetType();
  const bool isConic = kind == VekCircle::kType || kind == VekEllipse::kType, isSpline = kind == VekSplineCurve::kType;
  if (now.Has("nurbs") && (isConic || isSpline)) {
    const VekCrvLimits limits = curve->GetLimits();
    if (isConic) parameters.original = curve;
    parameters.isOtherKind = true;
    return VekFrFNurbsMultiForm(curve, &limits, curve->GetToleranceObject()).ConvertToNurbsCurve(factory);
  }
  VekCurve* const back = now.Has("reversed") ? RunBack(factory, curve) : nullptr;
  if (!back) return curve;
  parameters.runBack = true, parameters.isOtherKind = isSpline;
  parameters.sum = curve->GetLimits().GetLowParam() + back->GetLimits().GetHighParam();
  return back;
}

// --- Surfaces with other parameters

static VekSurface* Change(VekGeoFactory* factory, const VekPlane& plane, const Parameters& parameters) {
  VekMathPoint origin;
  VekMathVector x, y;
  plane.GetAxis(origin, x, y);
  double low[2], high[2];
  plane.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  if (parameters.runBack) x = -x, std::swap(low[0], high[0]), low[0] = -low[0], high[0] = -high[0];
  if (parameters.areExchanged) std::swap(x, y), std::swap(low[0], low[1]), std::swap(high[0], high[1]);
  VekPlane* const other = factory->CreatePlane(VekMathPlane(origin, x, y));
  other->SetLimits(VekSurLimits(low[0], low[1], high[0], high[1], other->GetParamReference()));
  return other;
}

VekSurface* ChangeForm(VekGeoFactory* factory, VekSurface* surface, Parameters& parameters) {
  const Description& now = Description::Get();
  const bool isKnown = surface->IsATypeOf(VekCanonicalSurface::kType);
  const Parameters wanted = {.areExchanged = now.Has("exchanged"), .runBack = now.Has("flipped")};
  const bool isChanged = wanted.areExchanged || wanted.runBack;
  if (surface->GetType() == VekPlane::kType) {
    if (!isChanged) return surface;
    parameters = wanted;
    return Change(factory, static_cast<const VekPlane&>(*surface), wanted);
  }
  if (!(isKnown && now.Has("nurbs")) && !(surface->GetType() == VekNurbsSurface::kType && isChanged)) return surface;
  const VekSurLimits limits = surface->GetLimits();
  VekMathNurbsBipar form(surface, &limits, surface->GetToleranceObject());
  if (wanted.runBack) {
    double lowU, lowV, highU, highV;
    limits.GetExtremities(lowU, lowV, highU, highV);
    form.InvertU(), form.ChangeParametricSpaceU(1, -(lowU + highU));
  }
  if (wanted.areExchanged) form.ExchangeUV();
  parameters = wanted, parameters.isOtherKind = isKnown;
  return form.ConvertToNurbsSurface(factory);
}

// --- Edits

static void AskWhereNearest(VekGeoFactory* factory, const VekCurve* curve) {
  delete VekCreateDistanceMin(factory, nullptr, VekMathPoint(), curve, VekSkillRunNow);
}

static void AskWhereNearest(VekGeoFactory* factory, const VekSurface* surface) {
  delete VekCreateDistanceMin(factory, nullptr, VekMathPoint(), surface, 1, VekSkillRunNow);
}

void EditThereAndBack(VekGeoFactory* factory, VekGeometry* shape) {
  const VekMathVector away = Describe(VekMathVector(17, -23, 31));
  const double longer = 7_mm;
  if (shape->GetType() == VekLine::kType) {
    VekLine* const line = static_cast<VekLine*>(shape);
    VekMathPoint origin;
    line->GetOrigin(origin);
    line->SetOrigin(origin + away), AskWhereNearest(factory, line), line->SetOrigin(origin);
  } else if (shape->GetType() == VekCircle::kType) {
    VekCircle* const circle = static_cast<VekCircle*>(shape);
    const double radius = circle->GetRadius();
    circle->SetRadius(radius + longer), AskWhereNearest(factory, circle), circle->SetRadius(radius);
  } else if (shape->GetType() == VekNurbsCurve::kType) {
    VekNurbsCurve* const curve = static_cast<VekNurbsCurve*>(shape);
    const VekFrFNurbsMultiForm own(curve, nullptr, curve->GetToleranceObject());
    VekFrFNurbsMultiForm other = own;
    other.Invert();
    other.SetGlobalNurbsCurve(curve, 1), AskWhereNearest(factory, curve), own.SetGlobalNurbsCurve(curve, 1);
  } else if (shape->GetType() == VekPlane::kType) {
    VekPlane* const surface = static_cast<VekPlane*>(shape);
    VekMathPlane plane;
    surface->GetPlane(plane);
    surface->SetPlane(VekMathPlane(plane.GetOrigin() + away, away, plane.GetNormal()));
    AskWhereNearest(factory, surface), surface->SetPlane(plane);
  } else if (shape->GetType() == VekCylinder::kType) {
    VekCylinder* const cylinder = static_cast<VekCylinder*>(shape);
    VekMathAxis axis;
    cylinder->GetAxis(axis);
    const double radius = cylinder->GetRadius();
    cylinder->SetOrigin(axis.GetOrigin() + away), cylinder->SetRadius(radius + longer);
    AskWhereNearest(factory, cylinder);
    cylinder->SetRadius(radius), cylinder->SetOrigin(axis.GetOrigin());
  }
}

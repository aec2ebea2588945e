#include "Imports.h"

#include <algorithm>
#include <cmath>

#include "Description.h"
#include "VekEdgeCurve.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPNurbs.h"
#include "VekProcOffsetSurface.h"
#include "VekProcSurface.h"
#include "VekRevolutionSurface.h"
#include "VekTabulatedCylinder.h"

// `insert`: gives the form a knot of this multiplicity; `raise`: one more degree.
template <class Insert, class Raise>
static void ChangeKnots(const VekKnotVector knots, const Insert& insert, const Raise& raise) {
  const Description& now = Description::Get();
  const double* const at = knots.GetKnots();
  const int arcs = knots.GetNumberOfArcs();
  if (now.Has("refined"))
    for (int arc = 0; arc < arcs; ++arc) insert((at[arc] + at[arc + 1]) / 2, 1);
  if (now.Has("whole"))
    for (int arc = 1; arc < arcs; ++arc) insert(at[arc], knots.GetDegree());
  if (now.Has("raised")) raise();
}

static VekFrFNurbsMultiForm ChangeKnots(const VekCurve& curve) {
  VekFrFNurbsMultiForm form(&curve, nullptr, curve.GetToleranceObject());
  ChangeKnots(
      *form.GetKnotVector(), [&](double knot, int times) { form.KnotInsertion(knot, times, 0); },
      [&] { form.IncreaseDegree(1); });
  return form;
}

static VekFrFNurbsBipar ChangeKnots(const VekNurbsSurface& surface) {
  VekFrFNurbsBipar form(&surface, nullptr, surface.GetToleranceObject());
  for (const int i : {1, 2})
    ChangeKnots(
        i == 1 ? *form.GetKnotVectorU() : *form.GetKnotVectorV(),
        [&](double knot, int times) { form.KnotInsertion(knot, times, i); }, [&] { form.IncreaseDegree(1, i); });
  return form;
}

// --- Few decimals

static void Round(std::vector<double>& numbers, double unit) {
  for (double& number : numbers) number = std::round(number / unit) * unit;
}

static constexpr double kLastDigit = 1e-9;  // of weights and inner knots; curves on a surface may end where it does

static void Round(VekKnotVector& knots) {
  std::vector<double> values(knots.GetKnots(), knots.GetKnots() + knots.GetNumberOfKnots());
  const double low = values.front(), high = values.back();
  std::vector<int> multiplicities;
  for (int rank = 1; rank <= knots.GetNumberOfKnots(); ++rank)
    multiplicities.push_back(knots.GetKnotMultiplicity(rank));
  Round(values, kLastDigit);
  values.front() = low, values.back() = high;
  knots.SetNonUniformKnotVector(knots.GetDegree(), knots.GetNumberOfKnots(), values.data(), multiplicities.data());
}

static VekNurbsData Round(const VekNurbsData& data, double unit) {
  const size_t count = static_cast<size_t>(data.GetNumberOfControlPoints());
  std::vector<double> poles(data.GetPoles(), data.GetPoles() + count * static_cast<size_t>(data.GetCoordinates())),
      weights;
  if (data.IsRational()) weights.assign(data.GetWeights(), data.GetWeights() + count);
  VekKnotVector knots = data.GetKnots();
  Round(poles, unit), Round(weights, kLastDigit), Round(knots);
  return VekNurbsData(knots, data.GetCoordinates(), poles.data(), weights.empty() ? nullptr : weights.data());
}

static VekNurbsBiparData Round(VekNurbsBiparData data, double unit) {
  Round(data.points, unit), Round(data.weights, kLastDigit), Round(data.u), Round(data.v);
  return data;
}

static void Change(VekGeometry* shape) {
  const Description& now = Description::Get();
  const bool hasOtherKnots = now.HasOtherKnots();
  const double unit = now.Has("rounded") ? 0.0001_mm : now.Has("trimmed") ? 0.000001_mm : 0;
  if (shape->GetType() == VekNurbsCurve::kType) {
    auto* const curve = static_cast<VekNurbsCurve*>(shape);
    if (hasOtherKnots) ChangeKnots(*curve).SetGlobalNurbsCurve(curve, 1);
    if (unit > 0) curve->Redefine(Round(curve->GetData(), unit));
  } else if (shape->GetType() == VekPNurbs::kType) {
    auto* const curve = static_cast<VekPNurbs*>(shape);
    if (hasOtherKnots) ChangeKnots(*curve).SetGlobalPNurbs(curve, 1);
  } else if (shape->GetType() == VekNurbsSurface::kType) {
    auto* const surface = static_cast<VekNurbsSurface*>(shape);
    if (hasOtherKnots) ChangeKnots(*surface).SetGlobalNurbsSurface(surface, 1);
    if (unit > 0) surface->SetDefinition(Round(surface->GetDefinition(), unit));
  }
}

// Whether a shape counts the arcs or patches of others that it is made of.
static bool CountsArcs(const VekGeometry* shape) {
  return shape->IsATypeOf(VekEdgeCurve::kType) || shape->IsATypeOf(VekProcSurface::kType) ||
         shape->IsATypeOf(VekProcOffsetSurface::kType);
}

void DescribeAsOthersDo(const std::vector<VekGeometry*>& shapes) {
  if (Description::Get().Has("refined") && std::any_of(shapes.begin(), shapes.end(), CountsArcs)) return;
  for (VekGeometry* const shape : shapes) Change(shape);
  for (VekGeometry* const shape : shapes)
    if (shape->GetType() == VekRevolutionSurface::kType)
      static_cast<VekRevolutionSurface*>(shape)->UpdateFromProfile(0, 0);
    else if (shape->GetType() == VekTabulatedCylinder::kType)
      static_cast<VekTabulatedCylinder*>(shape)->UpdateFromProfile(0, 0);
}

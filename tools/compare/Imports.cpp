/*
 * Rewrites shapes with the knots, degree and decimals that another program might have given them.
 * There are two ways in: one edits a list of shapes in place as the scene asks, the other builds a
 * NURBS surface from a single known one. Both end in the overloads of Round, since changing knots
 * or degree computes new control points with all their decimals. Surfaces swept from a profile are
 * brought up to date last, when their profiles have their final numbers.
 */
#include "Imports.h"

#include <algorithm>
#include <cmath>

#include "Description.h"
#include "MakeKnots.h"
#include "Questions.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekMathGridOfPoints.h"
#include "VekMathNurbsBipar.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekProcOffsetSurface.h"
#include "VekProcSurface.h"
#include "VekRevolutionSurface.h"
#include "VekTabulatedCylinder.h"

// `insert`: gives the form a knot of this multiplicity; `raise`: one more degree.
template <class Insert, class Raise>
static void ChangeKnots(const VekKnotVector knots, const Insert& insert, const Raise& raise) {
  // The knots come by value, because `insert` changes the form that they were read from while the
  // loops still go over the old ones. Knots 0, 10, 20 get 5 and 15 from `refined`.
  const Description& now = Description::Get();
  const double* const at = knots.GetKnots();
  const int arcs = knots.GetNumberOfArcs();
  if (now.Has("refined"))
    for (int arc = 0; arc < arcs; ++arc) insert((at[arc] + at[arc + 1]) / 2, 1);
  // Inner knots only: a shape of one arc gets none. The degree is the one from before `raise`, so
  // raising has to come last; done first, a cubic would have degree 4 but knots of multiplicity 3,
  // which no longer part the arcs.
  if (now.Has("whole"))
    for (int arc = 1; arc < arcs; ++arc) insert(at[arc], knots.GetDegree());
  if (now.Has("raised")) raise();
}

// Works on a form beside the curve, which stays as it is until the caller writes the result back
// with SetGlobalNurbsCurve or SetGlobalPNurbs.
static VekFrFNurbsMultiForm ChangeKnots(const VekCurve& curve) {
  VekFrFNurbsMultiForm form(&curve, nullptr, curve.GetToleranceObject());
  ChangeKnots(
      *form.GetKnotVector(), [&](double knot, int times) { form.KnotInsertion(knot, times, 0); },
      [&] { form.IncreaseDegree(1); });
  return form;
}

// The same for both directions, 1 for u and 2 for v. The knots of v are read when u is done.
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
  // To the nearest multiple of `unit`, which must not be 0: with 0.0001, 0.12345678 becomes
  // 0.1235.
  for (double& number : numbers) number = std::round(number / unit) * unit;
}

static constexpr double kLastDigit = 1e-9;  // of weights and inner knots; curves on a surface may end where it does

// The two end knots keep their exact values, so that the limits of the shape do not move.
// Multiplicities are carried over unchanged.
static void Round(VekKnotVector& knots) {
  std::vector<double> values(knots.GetKnots(), knots.GetKnots() + knots.GetNumberOfKnots());
  const double low = values.front(), high = values.back();
  std::vector<int> multiplicities;
  // Ranks count from 1, unlike the indices of `values`.
  for (int rank = 1; rank <= knots.GetNumberOfKnots(); ++rank)
    multiplicities.push_back(knots.GetKnotMultiplicity(rank));
  Round(values, kLastDigit);
  values.front() = low, values.back() = high;
  knots.SetNonUniformKnotVector(knots.GetDegree(), knots.GetNumberOfKnots(), values.data(), multiplicities.data());
}

// A polynomial curve has no weights: the vector stays empty, rounding it does nothing, and the
// null pointer at the end keeps the new curve polynomial.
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

// Compares exact types, so other shapes pass through untouched. Knots change before decimals are
// cut, since insertion computes new control points that need rounding too. `rounded` wins over
// `trimmed`, and a unit of 0 means that nothing is rounded. A VekPNurbs gets other knots but keeps
// its decimals.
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
  // More knots would make more arcs than such a shape has counted. Then the whole list stays as it
  // is, its decimals too.
  if (Description::Get().Has("refined") && std::any_of(shapes.begin(), shapes.end(), CountsArcs)) return;
  for (VekGeometry* const shape : shapes) Change(shape);
  // A second pass, because a swept surface may stand before its profile in the list.
  for (VekGeometry* const shape : shapes)
    if (shape->GetType() == VekRevolutionSurface::kType)
      static_cast<VekRevolutionSurface*>(shape)->UpdateFromProfile(0, 0);
    else if (shape->GetType() == VekTabulatedCylinder::kType)
      static_cast<VekTabulatedCylinder*>(shape)->UpdateFromProfile(0, 0);
}

// --- Shapes that are NURBS elsewhere

// Pipes, balls, cones and rings as other systems write them: of rational arcs.
static VekNurbsSurface* MakeTurned(VekGeoFactory* factory, const VekSurface& shape) {
  // Four arcs around, and along v one straight piece, two arcs (a ball from pole to pole) or four
  // (a closed ring). That makes 9 by 2 control points for a pipe, 9 by 5 for a ball and 9 by 9 for
  // a ring.
  const bool isStraight = shape.GetType() == VekCylinder::kType || shape.GetType() == VekCone::kType;
  const int degree = isStraight ? 1 : 2, arcs[2] = {4, isStraight ? 1 : shape.IsClosedV() ? 4 : 2};
  double low[2], high[2];
  shape.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  std::vector<double> knots[2];
  for (const int d : {0, 1})
    for (int i = 0; i <= arcs[d]; ++i) knots[d].push_back(std::lerp(low[d], high[d], double(i) / arcs[d]));
  const auto getWay = [&](int d, double u, double v) {
    VekMathVector ways[2];
    shape.EvalFirstDeriv(shape.CreateParam(u, v), ways[0], ways[1]);
    return ways[d] * (1 / ways[d].Norm());
  };
  // The control point between two on a circle lies where the tangents meet. Its weight is the cosine of half the arc.
  const auto getWeight = [](const VekMathVector& a, const VekMathVector& b) { return std::sqrt((1 + a * b) / 2); };
  // Half the chord over the cosine of half the arc. For a quarter of a circle of radius 10: 14.14
  // / (2 * 0.7071) = 10 along the tangent.
  const auto getCorner = [](const VekMathPoint& a, const VekMathVector& way, const VekMathPoint& b, double weight) {
    return a + way * (a.DistanceTo(b) / (2 * weight));
  };
  const int rows = 2 * arcs[0] + 1, columns = degree * arcs[1] + 1;
  VekMathGridOfPoints poles(rows, columns);
  std::vector<double> weights(static_cast<size_t>(rows * columns), 1);
  const auto weigh = [&](int i, int j, double weight) { weights[static_cast<size_t>(j * rows + i)] *= weight; };
  for (int i = 0; i < rows; i += 2) {
    const double u = knots[0][static_cast<size_t>(i / 2)];
    for (int j = 0; j < columns; j += degree)
      poles(i, j) = shape.EvalPoint(shape.CreateParam(u, knots[1][static_cast<size_t>(j / degree)]));
    // The corners along v need their neighbours on both sides, which the loop above has just set.
    for (int j = 1; j < columns && !isStraight; j += 2) {
      const double* const v = &knots[1][static_cast<size_t>(j / 2)];
      const VekMathVector way = getWay(1, u, v[0]);
      const double weight = getWeight(way, getWay(1, u, v[1]));
      poles(i, j) = getCorner(poles(i, j - 1), way, poles(i, j + 1), weight);
      // The weight goes to this row and the odd one before it, so that each row gets it once: 0,
      // then 1 and 2, up to 7 and 8.
      for (int k = std::max(0, i - 1); k <= i; ++k) weigh(k, j, weight);
    }
  }
  // Odd rows lie between two finished ones. Weights multiply: where both directions have a corner,
  // quarters give 0.7071 * 0.7071 = 0.5. At the pole of a ball both neighbours are one point, and
  // so is the corner.
  for (int i = 1; i < rows; i += 2) {
    const double* const u = &knots[0][static_cast<size_t>(i / 2)];
    const double middle = (low[1] + high[1]) / 2;  // there is no pole
    const VekMathVector way = getWay(0, u[0], middle);
    const double weight = getWeight(way, getWay(0, u[1], middle));
    for (int j = 0; j < columns; ++j)
      poles(i, j) = getCorner(poles(i - 1, j), way, poles(i + 1, j), weight), weigh(i, j, weight);
  }
  // Multiplicities are for inner knots only: five values give {2, 2, 2}, two give none.
  const auto makeKnots = [](int ofDegree, const std::vector<double>& values) {
    return MakeKnots(ofDegree, values, std::vector<int>(values.size() - 2, ofDegree));
  };
  return factory->CreateNurbsSurface(makeKnots(2, knots[0]), makeKnots(degree, knots[1]), 1, poles, weights.data());
}

// Gives a flat surface control points on the way, as if it were a free form.
static void Divide(VekNurbsSurface& surface) {
  constexpr int kPatches = 6;
  double low[2], high[2];
  surface.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  VekFrFNurbsBipar form(&surface, nullptr, surface.GetToleranceObject());
  // The degree goes up before the knots go in; the other way round, raising it would also raise
  // their multiplicity. Limits 0 and 60 give knots at 10, 20, 30, 40 and 50.
  form.IncreaseDegree(2, 2);
  for (int i = 1; i < kPatches; ++i) form.KnotInsertion(std::lerp(low[1], high[1], double(i) / kPatches), 1, 2);
  form.SetGlobalNurbsSurface(&surface, 1);
}

// Dividing comes before rounding, so that the added control points are multiples of `unit` as
// well. `unit` must be above 0.
VekSurface* Import(VekGeoFactory* factory, VekSurface* shape, double unit, bool isRational) {
  if (Description::Get().Has("exact")) return shape;
  const VekSurLimits limits = shape->GetLimits();
  const bool isFlat = shape->GetType() == VekPlane::kType;
  VekNurbsSurface* const copy =
      isRational && !isFlat && shape->IsATypeOf(VekCanonicalSurface::kType)
          ? MakeTurned(factory, *shape)
          : VekMathNurbsBipar(shape, &limits, shape->GetToleranceObject()).ConvertToNurbsSurface(factory);
  if (isFlat && !isRational) Divide(*copy);
  copy->SetDefinition(Round(copy->GetDefinition(), unit));
  SetParametersOf(copy, shape);
  return copy;
}

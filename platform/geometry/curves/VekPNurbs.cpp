/*
 * Keeps a rational or plain NURBS definition with its poles in (u, v) and evaluates it through
 * polynomial arcs derived from that definition. The definition in data_ is the source; the arcs
 * are a cache that GetArcs fills on first use. Redefine therefore has to drop the arcs and refit
 * the limits whenever it replaces data_, and Relimit cuts the curve by passing an extract through
 * it. Write and Read share one order of fields and have to change together.
 */
#include "VekPNurbs.h"

#include <algorithm>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekMathVector.h"
#include "VekSurParam.h"
#include "VekSurface.h"
#include "VekTolerance.h"

// The weights are dropped when isRational is 0, whatever pointer comes with them. Check runs
// before the knots and the limits are taken from the data, so neither is derived from a wrong
// definition.
VekPNurbs::VekPNurbs(VekGeoFactory* holder, VekSurface* surface, const VekKnotVector& knots, int isRational,
                     const double* poles, const double* weights)
    : VekPCurve(holder, surface), data_(knots, 2, poles, isRational ? weights : nullptr) {
  data_.Check();
  reference_.SetKnotVector(&data_.GetKnots());
  StoreLimits(GetMaxLimits());
}

void VekPNurbs::GetOneControlPoint(int i, VekSurParam& p) const {
  const double* pole = data_.GetPole(i);
  surface_->CreateParam(pole[0], pole[1], p);
}

void VekPNurbs::GetKeptLimits(VekCrvLimits& limits) const {
  double low, high;
  data_.GetKeptRange(low, high);
  limits.SetExtremities(low, high, GetParamReference());
}

// Both checks come before the first change, so data that raise leave the curve as it was.
void VekPNurbs::Redefine(const VekNurbsData& data) {
  if (data.GetCoordinates() != 2)
    VekGeometricObjectsInputError::Raise("Control points in a parameter plane have two coordinates");
  data.Check();
  // Read before data_ is replaced: afterwards GetMaxLimits would answer for the new knots, and
  // FollowDefinition could not relate the current limits to the range they were set in.
  const VekCrvLimits before = GetMaxLimits(), current = GetLimits();
  data_ = data;
  // The arcs still describe the old poles; once they are taken out, the next GetArcs builds them
  // from the new data.
  Retire(arcs_.Take());
  DefinitionChanged();
  StoreLimits(FollowDefinition(current, before));
}

// Limits may overshoot the definition by epsilon and are then clamped to it. On a definition from
// 0 to 10 with an epsilon of 0.001, limits 2 to 10.0005 pass and the cut is made at 2 and 10.
int VekPNurbs::Relimit(const VekCrvLimits& limits, int) {
  const double epsilon = GetToleranceObject().Epsg();
  const VekCrvLimits maximal = GetMaxLimits();
  if (limits.IsEmpty() || !maximal.IsContaining(limits, epsilon)) return 0;
  const double low = std::max(limits.GetLowParam(), maximal.GetLowParam());
  const double high = std::min(limits.GetHighParam(), maximal.GetHighParam());
  // What remains must be longer than epsilon. The negated test also refuses NaN.
  if (!(high > low + epsilon)) return 0;
  Redefine(data_.Extract(low, high, epsilon));
  SetCut();
  return 1;
}

const VekPolynomialArcs& VekPNurbs::GetArcs() const {
  return arcs_.Get([this] { return VekPolynomialArcs::FromNurbs(data_); });
}

void VekPNurbs::EvalLocalUV(int arc, double local, int orders, double* rows) const {
  GetArcs().Eval(arc, local, orders, rows);
}

void VekPNurbs::EvalIntervalUV(int arc, double low, double high, int orders, VekMathInterval* images) const {
  GetArcs().EvalInterval(arc, low, high, orders, images);
}

void VekPNurbs::ComputeRangeUV(int arc, double low, double high, double* lows, double* highs) const {
  GetArcs().GetRange(arc, low, high, lows, highs);
}

std::unique_ptr<VekCurveEquations> VekPNurbs::CreateEquationsUV() const {
  return GetArcs().CreateEquations(GetToleranceObject());
}

// Since the map is linear, it can be applied to the arcs themselves, and the equations in space
// are exact images rather than approximations.
std::unique_ptr<VekCurveEquations> VekPNurbs::CreateLinearImage(const VekMathPoint& origin, const VekMathVector& a,
                                                                const VekMathVector& b) const {
  return GetArcs().CreateLinearImage(origin, a, b)->CreateEquations(GetToleranceObject());
}

// An affine map of a NURBS curve is the curve of the mapped poles with the same knots and weights.
// The parameter thus stays the same, and paramMap is t' = 1 t + 0.
VekPCurve* VekPNurbs::CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                                        const VekMathTransformation2D& transformation,
                                        VekMathTransformation1D& paramMap) const {
  std::vector<double> poles;
  for (int i = 1; i <= GetNumberOfControlPoints(); ++i) {
    const double* pole = data_.GetPole(i);
    const VekMathPoint2D image = transformation * VekMathPoint2D(pole[0], pole[1]);
    poles.insert(poles.end(), {image[0], image[1]});
  }
  paramMap.SetCoef(1, 0);
  return VekMakeGeometry<VekPNurbs>(factory, target, data_.GetKnots(), IsRational(), poles.data(), data_.GetWeights());
}

// The number of poles is not written, because the knot vector gives it. Weights follow only for a
// rational curve.
void VekPNurbs::Write(VekGeometryWriter& out) const {
  out.Reference(surface_);
  out.Knots(data_.GetKnots());
  out.Int(IsRational());
  out.Numbers(data_.GetPoles(), 2 * GetNumberOfControlPoints(), VekGeometryWriter::kLength);
  if (IsRational()) out.Numbers(data_.GetWeights(), GetNumberOfControlPoints(), VekGeometryWriter::kRatio);
}

// Without weights the vector stays empty, and its data() is ignored by the constructor since
// isRational is 0.
static VekGeometry* Read(VekGeometryReader& in) {
  auto* surface = in.Reference<VekSurface>();
  const std::unique_ptr<VekKnotVector> knots = in.Knots();
  const int isRational = in.Int(0, 1), n = knots->GetNumberOfControlPoints();
  const std::vector<double> poles = in.Numbers(2 * n);
  const std::vector<double> weights = isRational ? in.Numbers(n) : std::vector<double>();
  return in.Make<VekPNurbs>(surface, *knots, isRational, poles.data(), weights.data());
}
static const VekGeometryKind kind(VekPNurbs::kType, "VekPNurbs", &Read);

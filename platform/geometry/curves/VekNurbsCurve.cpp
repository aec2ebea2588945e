/*
 * Makes a curve out of NURBS data, which it keeps in data_ as its definition. Evaluation, bounds
 * and equations go through GetArcs, which derives polynomial tables from that data on first use
 * and keeps them. Redefine therefore has to take the old tables away when it changes the data.
 * Write and Read move knots, rational flag, points and weights in one fixed order, and the static
 * kind ties Read to the type number.
 */
#include "VekNurbsCurve.h"

#include <algorithm>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathBox.h"
#include "VekMathPoint.h"
#include "VekTolerance.h"

VekNurbsCurve::VekNurbsCurve(VekGeoFactory* holder, const VekKnotVector& knots, int isRational, const double* poles,
                             const double* weights)
    : VekCurve(holder), data_(knots, 3, poles, isRational ? weights : nullptr) {
  // Bad data raise here, before the knots are handed to reference_ by address and the limits are
  // taken from them.
  data_.Check();
  standsStill_ = StandsStill();
  reference_.SetKnotVector(&data_.GetKnots());
  StoreLimits(GetMaxLimits());
}

bool VekNurbsCurve::StandsStill() const {
  // Compares control point i, counted from 0 here, with the next one, three numbers further on.
  const double* const poles = data_.GetPoles();
  return VekStandsStill(data_.GetKnots(),
                        [&](int i) { return VekIsSameControlPoint(poles + 3 * i, poles + 3 * i + 3); });
}

void VekNurbsCurve::GetOneControlPoint(int i, VekMathPoint& point) const {
  const double* pole = data_.GetPole(i);
  point.SetCoord(pole[0], pole[1], pole[2]);
}

void VekNurbsCurve::GetKeptLimits(VekCrvLimits& limits) const {
  double low, high;
  data_.GetKeptRange(low, high);
  limits.SetExtremities(low, high, GetParamReference());
}

void VekNurbsCurve::Redefine(const VekNurbsData& data) {
  if (data.GetCoordinates() != 3)
    VekGeometricObjectsInputError::Raise("Control points of a curve have three coordinates");
  data.Check();
  // Both limits must be taken before data_ changes, as FollowDefinition works out the new current
  // limits from the old ones. A raise above this line leaves the curve as it was.
  const VekCrvLimits before = GetMaxLimits(), current = GetLimits();
  data_ = data;
  standsStill_ = StandsStill();
  // These tables describe the old data; once they are taken, the next GetArcs builds new ones.
  Retire(arcs_.Take());
  DefinitionChanged();
  StoreLimits(FollowDefinition(current, before));
}

const VekPolynomialArcs& VekNurbsCurve::GetArcs() const {
  return arcs_.Get([this] { return VekPolynomialArcs::FromNurbs(data_); });
}

void VekNurbsCurve::EvalLocal(int arc, double local, int orders, double* rows) const {
  GetArcs().Eval(arc, local, orders, rows);
}

void VekNurbsCurve::EvalArc(int arc, const double* local, int n, VekCrvEvalCommand command, double* out) const {
  GetArcs().EvalMany(arc, local, n, command.Mask(), out);
}

void VekNurbsCurve::EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const {
  GetArcs().EvalInterval(arc, low, high, orders, images);
}

void VekNurbsCurve::ComputeBox(int arc, double low, double high, VekMathBox& box) const {
  double lows[3], highs[3];
  GetArcs().GetRange(arc, low, high, lows, highs);
  box = VekMathBox(VekMathPoint(lows), VekMathPoint(highs));
}

void VekNurbsCurve::GetArcBox(int arc, VekMathBox& box) const {
  const VekCrvLimits span = GetInternalArcLimits(arc);
  box.SetEmpty();
  if (span.IsEmpty()) return;
  double lows[3], highs[3];
  GetArcs().GetArcRange(arc, lows, highs);
  box = VekMathBox(VekMathPoint(lows), VekMathPoint(highs));
}

std::unique_ptr<VekCurveEquations> VekNurbsCurve::CreateEquations() const {
  return GetArcs().CreateEquations(GetToleranceObject());
}

void VekNurbsCurve::Write(VekGeometryWriter& out) const {
  out.Knots(data_.GetKnots());
  out.Int(IsRational());
  out.Points(data_.GetPoles(), GetNumberOfControlPoints());
  if (IsRational()) out.Numbers(data_.GetWeights(), GetNumberOfControlPoints(), VekGeometryWriter::kRatio);
}

static VekGeometry* Read(VekGeometryReader& in) {
  const std::unique_ptr<VekKnotVector> knots = in.Knots();
  // The number of points is not stored: it follows from the knots, so these must be read first.
  // Weights are there only when the flag is 1; otherwise the constructor disregards the empty
  // array.
  const int isRational = in.Int(0, 1), n = knots->GetNumberOfControlPoints();
  std::vector<double> poles;
  poles.reserve(static_cast<size_t>(n) * 3);
  for (int i = 0; i < n; ++i) {
    const VekMathPoint p = in.Point();
    poles.insert(poles.end(), {p.GetX(), p.GetY(), p.GetZ()});
  }
  const std::vector<double> weights = isRational ? in.Numbers(n) : std::vector<double>();
  return in.Make<VekNurbsCurve>(*knots, isRational, poles.data(), weights.data());
}
static const VekGeometryKind kind(VekNurbsCurve::kType, "VekNurbsCurve", &Read);

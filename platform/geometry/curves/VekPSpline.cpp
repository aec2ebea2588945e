/*
 * Holds a spline as nodes, each with a parameter, a point and two derivatives, and evaluates it
 * through polynomial arcs made from them. The setters, AddPoints and Relimit change the nodes and
 * then call NodesChanged, which drops the outdated arcs and refits the limits. Callers count nodes
 * from 1 while the storage counts from 0, and Node converts between the two. Write and Read have
 * to keep the same order of fields.
 */
#include "VekPSpline.h"

#include <algorithm>
#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekMathVector2D.h"
#include "VekSurParam.h"
#include "VekSurface.h"
#include "VekTolerance.h"

VekPSpline::VekPSpline(VekGeoFactory* holder, VekSurface* surface, const VekSplineData& data, int leftOffset,
                       int rightOffset, int isPeriodic)
    : VekPCurve(holder, surface), nodes_(data, leftOffset, rightOffset), isPeriodic_(isPeriodic) {
  if (data.coordinates != 2)
    VekGeometricObjectsInputError::Raise("The nodes in a parameter plane have two coordinates");
  reference_.SetKnotVector(&nodes_.GetKnots());
  StoreLimits(GetMaxLimits());
}

// Ranks outside 1 ... n raise before any data are touched: with 3 nodes, rank 3 gives index 2,
// while 0 and 4 raise.
int VekPSpline::Node(int i) const {
  if (i < 1 || i > GetNumberOfPoints()) VekGeometricObjectsInputError::Raise("There is no node of that rank");
  return i - 1;
}

void VekPSpline::GetOnePoint(int i, VekSurParam& p) const {
  const double* point = nodes_.GetPoint(Node(i));
  surface_->CreateParam(point[0], point[1], p);
}
void VekPSpline::GetOneTangent(int i, VekMathVector2D& tangent) const {
  const double* d = nodes_.GetFirstDeriv(Node(i));
  tangent = VekMathVector2D(d[0], d[1]);
}
void VekPSpline::GetOneSecondDeriv(int i, VekMathVector2D& secondDeriv) const {
  const double* d = nodes_.GetSecondDeriv(Node(i));
  secondDeriv = VekMathVector2D(d[0], d[1]);
}
double VekPSpline::GetOneParam(int i) const { return GetData().params[Node(i)]; }

// The count is capped to fit a short, but the array is not cut: of 40,000 nodes 32,767 are
// reported. The pointer leads into the nodes themselves, so it should not be kept across a change
// of them.
void VekPSpline::GetParams(const double*& values, short& count) const {
  values = GetData().params.data();
  count = static_cast<short>(std::min(GetNumberOfPoints(), 32767));
}

// A derivative no longer than the tolerance counts as null, so a tiny one left by rounding does
// not pass for a tangent.
int VekPSpline::HasTangentAt(VekCrvSide side) const {
  const double* d = nodes_.GetFirstDeriv(side == VekCrvSideLow ? 0 : GetNumberOfPoints() - 1);
  return std::hypot(d[0], d[1]) > GetToleranceObject().LengthFactor();
}

int VekPSpline::IsExtrapolated(VekCrvSide side) const {
  const VekKnotVector& knots = nodes_.GetKnots();
  return (side == VekCrvSideLow ? knots.GetIndexOffset() : knots.GetRightIndexOffset()) > 0;
}

// The arcs are dropped even if the limits have to wait. With nodes at 0, 1, 2, moving the first to
// 3 puts the ends at 3 and 2, and the stored limits stay until a later change restores the order.
// The test looks at the ends and not at the nodes between them.
void VekPSpline::NodesChanged(const VekCrvLimits& before, const VekCrvLimits& current) {
  Retire(nodes_.TakeArcs());
  DefinitionChanged();
  // While parameters are being rewritten the ends may stand in any order: the limits then wait for them.
  if (GetMaxLimits().GetLowParam() < GetMaxLimits().GetHighParam()) StoreLimits(FollowDefinition(current, before));
}

void VekPSpline::SetOneParam(int i, double value) {
  if (!std::isfinite(value)) VekGeometricObjectsInputError::Raise("A parameter is not finite");
  // Taken before the node moves, because moving an end node changes the maximal limits.
  const VekCrvLimits before = GetMaxLimits(), current = GetLimits();
  nodes_.SetParam(Node(i), value);
  NodesChanged(before, current);
}

// Serves points and both derivatives, which share a layout of two numbers a node. The parameters
// stay, so the limits can be read after the change and still be those from before it.
void VekPSpline::SetOneRow(std::vector<double> VekSplineData::*column, int i, double u, double v) {
  if (!std::isfinite(u) || !std::isfinite(v)) VekGeometricObjectsInputError::Raise("A node of a spline is not finite");
  const double values[2] = {u, v};
  nodes_.SetRow(column, Node(i), values);
  NodesChanged(GetMaxLimits(), GetLimits());
}

void VekPSpline::SetOnePoint(int i, const VekSurParam& p) {
  SetOneRow(&VekSplineData::points, i, p.GetParamU(), p.GetParamV());
}
void VekPSpline::SetOneTangent(int i, const VekMathVector2D& tangent) {
  SetOneRow(&VekSplineData::d1, i, tangent[0], tangent[1]);
}
void VekPSpline::SetOneSecondDeriv(int i, const VekMathVector2D& secondDeriv) {
  SetOneRow(&VekSplineData::d2, i, secondDeriv[0], secondDeriv[1]);
}

// The limits are read first since added nodes can move the ends; iu and iv select which columns
// hold u and v.
void VekPSpline::AddPoints(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points,
                           const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iu, int iv) {
  const int columns[2] = {iu, iv};
  const VekCrvLimits before = GetMaxLimits(), current = GetLimits();
  nodes_.AddPoints(params, points, d1, d2, columns);
  NodesChanged(before, current);
}

// When the nodes refuse the cut, the arcs and the limits are left alone.
int VekPSpline::Relimit(const VekCrvLimits& limits, int) {
  const VekCrvLimits before = GetMaxLimits(), current = GetLimits();
  if (limits.IsEmpty() || !nodes_.Relimit(limits.GetLowParam(), limits.GetHighParam(), GetToleranceObject().Epsg()))
    return 0;
  SetCut();
  NodesChanged(before, current);
  return 1;
}

void VekPSpline::EvalLocalUV(int arc, double local, int orders, double* rows) const {
  const VekPolynomialArcs& arcs = nodes_.GetArcs();
  arcs.Eval(arc, local, orders, rows);
  // Exact comparison is meant: the correction below is for the two ends of an arc, where the curve
  // must meet its node. Bezier points take two numbers each, so the last one starts at 2 * degree,
  // which is 10 for a quintic arc.
  if (local != 0 && local != arcs.GetSpan(arc)) return;
  // Rounding must not move a node over the border of a patch: offsets of surfaces with creases are torn there.
  const double* const node = arcs.GetBezierPoints(arc) + (local == 0 ? 0 : 2 * arcs.GetDegree());
  int is[2], should[2];
  surface_->GetParamReference()->Locate(rows[0], rows[1], is[0], is[1]);
  surface_->GetParamReference()->Locate(node[0], node[1], should[0], should[1]);
  // Replaces the point when rounding put it in another patch than its node, as when a node at u =
  // 10 on a border comes out just below 10. The derivatives in the later rows stay as evaluated.
  if (is[0] != should[0] || is[1] != should[1]) std::copy_n(node, 2, rows);
}

void VekPSpline::EvalIntervalUV(int arc, double low, double high, int orders, VekMathInterval* images) const {
  nodes_.GetArcs().EvalInterval(arc, low, high, orders, images);
}

void VekPSpline::ComputeRangeUV(int arc, double low, double high, double* lows, double* highs) const {
  nodes_.GetArcs().GetRange(arc, low, high, lows, highs);
}

std::unique_ptr<VekCurveEquations> VekPSpline::CreateEquationsUV() const {
  return nodes_.GetArcs().CreateEquations(GetToleranceObject());
}

// The arcs are mapped first and the equations made from the result, so the image keeps the
// parameter of the spline.
std::unique_ptr<VekCurveEquations> VekPSpline::CreateLinearImage(const VekMathPoint& origin, const VekMathVector& a,
                                                                 const VekMathVector& b) const {
  return nodes_.GetArcs().CreateLinearImage(origin, a, b)->CreateEquations(GetToleranceObject());
}

// The parameters are kept, so mapping the nodes is enough. Offsets and periodicity go along
// unchanged, and paramMap is the identity.
VekPCurve* VekPSpline::CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                                         const VekMathTransformation2D& transformation,
                                         VekMathTransformation1D& paramMap) const {
  VekSplineData image = GetData();
  for (int i = 0; i < image.GetNumberOfNodes(); ++i) {
    const VekMathPoint2D p = transformation * VekMathPoint2D(image.points[2 * i], image.points[2 * i + 1]);
    image.points[2 * i] = p[0], image.points[2 * i + 1] = p[1];
    for (auto* column : {&image.d1, &image.d2}) {
      // Derivatives are mapped as vectors: a shift by (5, 0) moves the point (1, 2) to (6, 2) but
      // must leave its tangent alone.
      const VekMathVector2D d = transformation * VekMathVector2D((*column)[2 * i], (*column)[2 * i + 1]);
      (*column)[2 * i] = d[0], (*column)[2 * i + 1] = d[1];
    }
  }
  paramMap.SetCoef(1, 0);
  const VekKnotVector& knots = nodes_.GetKnots();
  return VekMakeGeometry<VekPSpline>(factory, target, image, knots.GetIndexOffset(), knots.GetRightIndexOffset(),
                                     isPeriodic_);
}

// Parameters count as lengths like the points, which makes a first derivative a ratio and a second
// one the inverse of a length.
void VekPSpline::Write(VekGeometryWriter& out) const {
  const VekSplineData& data = GetData();
  const int n = data.GetNumberOfNodes();
  out.Reference(surface_);
  out.Int(n);
  out.Int(nodes_.GetKnots().GetIndexOffset());
  out.Int(nodes_.GetKnots().GetRightIndexOffset());
  out.Int(isPeriodic_);
  out.Numbers(data.params.data(), n, VekGeometryWriter::kLength);
  out.Numbers(data.points.data(), 2 * n, VekGeometryWriter::kLength);
  out.Numbers(data.d1.data(), 2 * n, VekGeometryWriter::kRatio);
  out.Numbers(data.d2.data(), 2 * n, VekGeometryWriter::kPerLength);
}

static VekGeometry* Read(VekGeometryReader& in) {
  auto* surface = in.Reference<VekSurface>();
  // At least two nodes are needed for an arc. A node takes 7 numbers: its parameter and two each
  // for point, first and second derivative.
  const int n = in.Count(2, 7 * sizeof(double)), left = in.Int(), right = in.Int(), isPeriodic = in.Int(0, 1);
  // Tested before the spline is made; n nodes bound n - 1 arcs, which is the number the offsets
  // are checked against.
  in.Require(VekKnotVector::AreSoundOffsets(left, right, n - 1), "index offset");
  VekSplineData data;
  data.coordinates = 2;
  data.params = in.Numbers(n);
  data.points = in.Numbers(2 * n);
  data.d1 = in.Numbers(2 * n);
  data.d2 = in.Numbers(2 * n);
  return in.Make<VekPSpline>(surface, data, left, right, isPeriodic);
}
static const VekGeometryKind kind(VekPSpline::kType, "VekPSpline", &Read);

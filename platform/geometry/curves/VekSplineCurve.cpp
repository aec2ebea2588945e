/*
 * Presents a table of nodes as a curve. The points, derivatives and knots live in nodes_, whose
 * arcs do the evaluation and give the boxes; this class translates node ranks, keeps the limits in
 * step with the knots and stores the definition. After nodes are added, the limits are worked out
 * again from those that held before. Write and Read must agree on the order of their fields.
 */
#include "VekSplineCurve.h"

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathBox.h"
#include "VekMathPoint.h"
#include "VekTolerance.h"

VekSplineCurve::VekSplineCurve(VekGeoFactory* holder, const VekSplineData& data, int leftOffset, int rightOffset,
                               int isPeriodic)
    : VekCurve(holder), nodes_(data, leftOffset, rightOffset), isPeriodic_(isPeriodic) {
  if (data.coordinates != 3) VekGeometricObjectsInputError::Raise("The nodes of a curve have three coordinates");
  // The address of the knots inside nodes_ is handed over, so nodes_ must already be built and
  // must outlive this use.
  reference_.SetKnotVector(&nodes_.GetKnots());
  StoreLimits(GetMaxLimits());
}

int VekSplineCurve::Node(int i) const {
  // With two nodes added in front the offset is 2: rank 1 gives index 2, the first initial node,
  // and rank -1 gives index 0.
  const int rank = i - 1 + nodes_.GetKnots().GetIndexOffset();
  if (rank < 0 || rank >= GetNumberOfPoints()) VekGeometricObjectsInputError::Raise("There is no node of that rank");
  return rank;
}

void VekSplineCurve::GetOnePoint(int i, VekMathPoint& point) const { point = VekMathPoint(nodes_.GetPoint(Node(i))); }
void VekSplineCurve::GetOneTangent(int i, VekMathVector& tangent) const {
  tangent = VekMathVector(nodes_.GetFirstDeriv(Node(i)));
}
void VekSplineCurve::GetOneSecondDeriv(int i, VekMathVector& secondDeriv) const {
  secondDeriv = VekMathVector(nodes_.GetSecondDeriv(Node(i)));
}
double VekSplineCurve::GetOneParam(int i) const { return GetData().params[Node(i)]; }

int VekSplineCurve::HasTangentAt(VekCrvSide side) const {
  const VekMathVector d(nodes_.GetFirstDeriv(side == VekCrvSideLow ? 0 : GetNumberOfPoints() - 1));
  // A derivative no longer than this tolerance counts as null, not just one of exactly 0.
  return d.Norm() > GetToleranceObject().LengthFactor();
}

int VekSplineCurve::IsExtrapolated(VekCrvSide side) const {
  const VekKnotVector& knots = nodes_.GetKnots();
  return (side == VekCrvSideLow ? knots.GetIndexOffset() : knots.GetRightIndexOffset()) > 0;
}

void VekSplineCurve::AddPoints(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points,
                               const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int ix, int iy, int iz) {
  const int columns[3] = {ix, iy, iz};
  // Both are read while the old knots still stand, because FollowDefinition needs them once the
  // definition has changed.
  const VekCrvLimits before = GetMaxLimits(), current = GetLimits();
  nodes_.AddPoints(params, points, d1, d2, columns);
  Retire(nodes_.TakeArcs());
  DefinitionChanged();
  StoreLimits(FollowDefinition(current, before));
}

void VekSplineCurve::EvalLocal(int arc, double local, int orders, double* rows) const {
  nodes_.GetArcs().Eval(arc, local, orders, rows);
}

void VekSplineCurve::EvalArc(int arc, const double* local, int n, VekCrvEvalCommand command, double* out) const {
  nodes_.GetArcs().EvalMany(arc, local, n, command.Mask(), out);
}

void VekSplineCurve::EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const {
  nodes_.GetArcs().EvalInterval(arc, low, high, orders, images);
}

void VekSplineCurve::ComputeBox(int arc, double low, double high, VekMathBox& box) const {
  double lows[3], highs[3];
  nodes_.GetArcs().GetRange(arc, low, high, lows, highs);
  box = VekMathBox(VekMathPoint(lows), VekMathPoint(highs));
}

void VekSplineCurve::GetArcBox(int arc, VekMathBox& box) const {
  const VekCrvLimits span = GetInternalArcLimits(arc);
  box.SetEmpty();
  // The span only decides whether the box stays empty; the range below is that of the whole arc,
  // even if the span covers part of it.
  if (span.IsEmpty()) return;
  double lows[3], highs[3];
  nodes_.GetArcs().GetArcRange(arc, lows, highs);
  box = VekMathBox(VekMathPoint(lows), VekMathPoint(highs));
}

std::unique_ptr<VekCurveEquations> VekSplineCurve::CreateEquations() const {
  return nodes_.GetArcs().CreateEquations(GetToleranceObject());
}

void VekSplineCurve::Write(VekGeometryWriter& out) const {
  const VekSplineData& data = GetData();
  const int n = data.GetNumberOfNodes();
  // Read takes the fields in this same sequence, so a change here needs the same change there.
  out.Int(n);
  out.Int(nodes_.GetKnots().GetIndexOffset());
  out.Int(nodes_.GetKnots().GetRightIndexOffset());
  out.Int(isPeriodic_);
  out.Numbers(data.params.data(), n, VekGeometryWriter::kLength);
  out.Points(data.points.data(), n);
  out.Vectors(data.d1.data(), n, VekGeometryWriter::kRatio);
  out.Vectors(data.d2.data(), n, VekGeometryWriter::kPerLength);
}

static VekGeometry* Read(VekGeometryReader& in) {
  // Ten numbers belong to each node: one parameter and three each for point, first and second
  // derivative. The initialisers run from left to right, which keeps the order of Write.
  const int n = in.Count(2, 10 * sizeof(double)), left = in.Int(), right = in.Int(), isPeriodic = in.Int(0, 1);
  VekSplineData data;
  data.params = in.Numbers(n);
  for (int i = 0; i < n; ++i) {
    const VekMathPoint p = in.Point();
    data.points.insert(data.points.end(), {p.GetX(), p.GetY(), p.GetZ()});
  }
  // All first derivatives come before all second ones, hence the columns in the outer loop.
  for (auto* column : {&data.d1, &data.d2})
    for (int i = 0; i < n; ++i) {
      const VekMathVector v = in.Vector();
      column->insert(column->end(), {v.GetX(), v.GetY(), v.GetZ()});
    }
  // The offsets are checked against the n - 1 arcs between n nodes before the curve is made, as
  // Node adds the left one to each rank.
  in.Require(VekKnotVector::AreSoundOffsets(left, right, n - 1), "index offset");
  return in.Make<VekSplineCurve>(data, left, right, isPeriodic);
}
static const VekGeometryKind kind(VekSplineCurve::kType, "VekSplineCurve", &Read);

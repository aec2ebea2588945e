/*
 * Joins a row of points with directions by bends of one radius. RunOperator sends each
 * neighbouring pair through one reused solver and appends the resulting pieces, in order, to a
 * single list. A cursor then walks that list, starting in front of its first piece. When a pair
 * fails, the run stops there and the pieces of the earlier pairs stay in the list.
 */
#include "VekBendOperatorImpl.h"

#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekOzmVirtualMetaClass.h"
#include "pelmora/curve_tools/VekBendSolver.h"

VEK_CLASS_RECORD(VekBendOperator, VekGeoOperator)

VekBendOperatorImpl::VekBendOperatorImpl(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekMathSetOfPointsNDWithVectors* points, double radius)
    : VekNamedOperator(configuration, factory), points_(points), radius_(radius) {}

int VekBendOperatorImpl::GetFailureIndex(int* diagnostic) const {
  if (diagnostic) *diagnostic = diagnostic_;
  return failure_;
}
// The cursor stops one past the last piece. From there this keeps returning false, and GetCurve
// gives null, until BeginningCurve is called.
bool VekBendOperatorImpl::NextCurve() {
  if (current_ < GetNumberOfCurves()) ++current_;
  return IsOnPiece();
}
VekCurve* VekBendOperatorImpl::GetCurve() { return IsOnPiece() ? results_[size_t(current_)]->GetCurve() : nullptr; }
void VekBendOperatorImpl::GetCurveLimits(VekCrvLimits& limits) const {
  if (IsOnPiece()) results_[size_t(current_)]->GetCurveLimits(limits);
}

bool VekBendOperatorImpl::HasPoints() const {
  return points_ && points_->GetDimension() == 3 && points_->GetNumberOfPoints() >= 2;
}

int VekBendOperatorImpl::RunOperator() {
  results_.clear();
  // Without usable points the status stays -1. It is 0 while pairs are being solved or after one
  // failed, and 1 once the loop has joined them all.
  status_ = failure_ = diagnostic_ = current_ = -1;
  if (!HasPoints()) return 0;
  status_ = 0;
  VekBendSolver solver(GetFactory(), configuration_.Get(), nullptr, nullptr, nullptr, nullptr, radius_);
  for (int i = 0; i + 1 < points_->GetNumberOfPoints(); ++i) {
    CheckInterrupt(i, points_->GetNumberOfPoints());
    double point[3], direction[3];
    points_->GetPointWithVector(i, point, direction);
    solver.SetStartData(point, direction);
    points_->GetPointWithVector(i + 1, point, direction);
    solver.SetEndData(point, direction);
    solver.Run();
    if (solver.GetDiagnostic() != 0) {
      // The index is that of the pair's first point: 2 means that no way was found from point 2 to
      // point 3.
      failure_ = i, diagnostic_ = solver.GetDiagnostic();
      return 0;
    }
    // GetBendResult makes a new copy, which the list takes over. The solver's own results are gone
    // with the next SetStartData.
    for (int k = 0; k < solver.GetResultSize(); ++k) results_.emplace_back(solver.GetBendResult(k));
  }
  status_ = 1;
  return 0;
}

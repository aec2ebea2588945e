/*
 * Stores a stretch of a blend as four parallel sets and edits it. Reading finds the interval of a
 * parameter and evaluates the quintic through its two rows, so each set must hold the same rows in
 * the same order. Edits that add, drop or turn rows therefore go through all four, and initRow and
 * bentAt follow where rows move or vanish.
 */
#include "VekBlendArc.h"

#include <utility>
#include <vector>

#include "VekMathQuinticX.h"

// Halves the range of rows, so parameters must grow. With rows at 0, 1, 3 and 6, t = 3 gives 2,
// the interval that starts there; 6 and 9 give 2 as well, as the last row starts none. Evaluation
// reads row i + 1, so it needs two rows at least.
int VekBlendArc::GetInterval(double t) const {
  int low = 0, high = GetNumberOfRows() - 1;
  while (high - low > 1) {
    const int middle = (low + high) / 2;
    (t < GetParam(middle) ? high : low) = middle;
  }
  return low;
}

double VekBlendArc::Eval(double t, int column) const {
  const int i = GetInterval(t);
  const VekMathQuinticX quintic(points[i][column], d1[i][column], d2[i][column], points[i + 1][column],
                                d1[i + 1][column], d2[i + 1][column], GetParam(i + 1) - GetParam(i));
  return quintic.Eval(t - GetParam(i));
}

void VekBlendArc::Eval(double t, double* row, double* derivative, double* second) const {
  const int i = GetInterval(t);
  const double length = GetParam(i + 1) - GetParam(i);
  const int options = second ? 7 : derivative ? 3 : 1;
  for (int k = 0; k < points.GetDimension(); ++k) {
    const VekMathQuinticX quintic(points[i][k], d1[i][k], d2[i][k], points[i + 1][k], d1[i + 1][k], d2[i + 1][k],
                                  length);
    quintic.Eval(t - GetParam(i), options, &row[k], derivative ? &derivative[k] : nullptr,
                 second ? &second[k] : nullptr);
  }
}

VekBlendArc VekBlendArc::GetRange(double t0, double t1, double slack) const {
  VekBlendArc part(points.GetDimension(), GetNumberOfRows());
  const auto addEnd = [&](double t) {
    std::vector<double> rows[3];
    for (std::vector<double>& row : rows) row.resize(static_cast<size_t>(points.GetDimension()));
    Eval(t, rows[0].data(), rows[1].data(), rows[2].data());
    part.AddRow(t, rows[0].data(), rows[1].data(), rows[2].data());
  };
  const int last = GetNumberOfRows() - 1;
  int i = 0;
  while (i < last && GetParam(i) < t0 - slack) ++i;
  // The first row kept lies inside the range, so the end is interpolated. With rows at 0, 1, 2, 3
  // and a range from 0.5 to 2, the part has rows at 0.5, 1 and 2.
  if (GetParam(i) > t0 + slack) addEnd(t0);
  for (; i <= last && GetParam(i) <= t1 + slack; ++i) {
    // Counted before the row is added, this is the index it is about to get.
    if (i == initRow) part.initRow = part.GetNumberOfRows();
    part.AddRow(GetParam(i), points[i], d1[i], d2[i]);
  }
  if (part.GetLength() < t1 - slack) addEnd(t1);
  for (const double at : bentAt)
    if (at >= t0 - slack && at <= t1 + slack) part.bentAt.push_back(at);
  return part;
}

void VekBlendArc::Reverse() {
  // Read before the sets turn, since the last row then holds the old start. Rows at 0, 1, 3 become
  // 0, 2, 3; first derivatives change sign, second ones do not.
  const double length = GetLength();
  for (VekMathSetOfPointsND* set : {&params, &points, &d1, &d2}) set->AutoInvert();
  const int columns = points.GetDimension();
  std::vector<double> negative(static_cast<size_t>(columns));
  for (int i = 0; i < GetNumberOfRows(); ++i) {
    params.SetCoordAtPoint(i, 0, length - GetParam(i));
    for (int k = 0; k < columns; ++k) negative[size_t(k)] = -d1[i][k];
    d1.ReplacePoint(i, negative.data());
  }
  isReversed = !isReversed;
  if (initRow >= 0) initRow = GetNumberOfRows() - 1 - initRow;
  for (double& at : bentAt) at = length - at;
  std::swap(pointing.isBent[0], pointing.isBent[1]), std::swap(pointing.reach[0], pointing.reach[1]);
}

void VekBlendArc::AddRow(double t, const double* row, const double* derivative, const double* second) {
  params.AddPoint(&t), points.AddPoint(row), d1.AddPoint(derivative), d2.AddPoint(second);
}

void VekBlendArc::InsertRow(double t, double slack) {
  const int next = GetInterval(t) + 1;
  if (t <= GetParam(next - 1) + slack || t >= GetParam(next) - slack) return;
  std::vector<double> rows[3];
  for (std::vector<double>& row : rows) row.resize(static_cast<size_t>(points.GetDimension()));
  // Evaluated while the sets still agree. The new row lies on the old quintic with both
  // derivatives, so the arc keeps its shape.
  Eval(t, rows[0].data(), rows[1].data(), rows[2].data());
  params.InsertPoint(&t, next), points.InsertPoint(rows[0].data(), next);
  d1.InsertPoint(rows[1].data(), next), d2.InsertPoint(rows[2].data(), next);
  initRow += initRow >= next;
}

void VekBlendArc::CutBehind(int row) {
  for (VekMathSetOfPointsND* set : {&params, &points, &d1, &d2})
    while (set->GetNumberOfPoints() > row + 1) set->RemovePoint(set->GetNumberOfPoints() - 1);
  if (initRow > row) initRow = -1;
  // Needs the shortened params, as GetLength reads the last row left.
  std::erase_if(bentAt, [this](double at) { return at > GetLength(); });
}

void VekBlendArc::RemoveRow(int row) {
  for (VekMathSetOfPointsND* set : {&params, &points, &d1, &d2}) set->RemovePoint(row);
  // Removing row 2 turns 4 into 3 and 2 into -1; -1 stays.
  initRow = initRow == row ? -1 : initRow - (initRow > row);
}

void VekBlendArc::MultiplyColumn(int column, double factor) {
  for (VekMathSetOfPointsND* set : {&points, &d1, &d2})
    for (int row = 0; row < GetNumberOfRows(); ++row) set->SetCoordAtPoint(row, column, (*set)[row][column] * factor);
}

void VekBlendArc::ChangeParam(int row, double param, double first, double second) {
  params.SetCoordAtPoint(row, 0, param);
  for (int k = 0; k < points.GetDimension(); ++k) {
    // Chain rule, so `first` must not be 0. With first 2 and second 4, derivatives 6 and 20 become
    // 3 and (20 - 3 * 4) / 4 = 2.
    const double slope = d1[row][k] / first;
    d1.SetCoordAtPoint(row, k, slope);
    d2.SetCoordAtPoint(row, k, (d2[row][k] - slope * second) / (first * first));
  }
}

void VekBlendArc::ShiftToZero() {
  // Kept apart because the loop sets row 0 to 0 first. A shift leaves derivatives unchanged.
  const double start = GetParam(0);
  for (int i = 0; i < GetNumberOfRows(); ++i) params.SetCoordAtPoint(i, 0, GetParam(i) - start);
  for (double& at : bentAt) at -= start;
}

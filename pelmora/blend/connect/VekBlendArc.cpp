#include "VekBlendArc.h"

#include <vector>

#include "VekMathQuinticX.h"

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

void VekBlendArc::Eval(double t, double* row, double* derivative) const {
  const int i = GetInterval(t);
  const double length = GetParam(i + 1) - GetParam(i);
  for (int k = 0; k < points.GetDimension(); ++k) {
    const VekMathQuinticX quintic(points[i][k], d1[i][k], d2[i][k], points[i + 1][k], d1[i + 1][k], d2[i + 1][k],
                                  length);
    quintic.Eval(t - GetParam(i), derivative ? 3 : 1, &row[k], derivative ? &derivative[k] : nullptr, nullptr);
  }
}

VekBlendArc VekBlendArc::GetRows(int first, int last) const {
  VekBlendArc part(points.GetDimension(), last - first + 1);
  for (int i = first; i <= last; ++i)
    part.params.AddPoint(params[i]), part.points.AddPoint(points[i]), part.d1.AddPoint(d1[i]), part.d2.AddPoint(d2[i]);
  if (initRow >= first && initRow <= last) part.initRow = initRow - first;
  return part;
}

void VekBlendArc::Reverse() {
  const double length = GetLength();
  for (VekMathSetOfPointsND* set : {&params, &points, &d1, &d2}) set->AutoInvert();
  const int columns = points.GetDimension();
  std::vector<double> negative(static_cast<size_t>(columns));
  for (int i = 0; i < GetNumberOfRows(); ++i) {
    params.SetCoordAtPoint(i, 0, length - GetParam(i));
    for (int k = 0; k < columns; ++k) negative[size_t(k)] = -d1[i][k];
    d1.ReplacePoint(i, negative.data());
  }
  if (initRow >= 0) initRow = GetNumberOfRows() - 1 - initRow;
}

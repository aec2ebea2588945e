/*
 * Finds out from the control points whether the first and last rows of a surface shrink to a
 * point, and whether they meet in a smooth seam.
 */
#include "VekNurbsBorders.h"

#include "VekBSpline.h"
#include "VekMathVector.h"
#include "VekTolerance.h"

// For rational surfaces a pole takes four numbers and is divided by its weight: column 4 is the
// second pole, with its weight at column 7.
VekMathPoint VekGetPole(const VekBSpline& rows, bool isRational, int row, int column) {
  const double* const pole = &rows.poles[static_cast<size_t>(row) * rows.width + column];
  const double w = isRational ? pole[3] : 1;
  return VekMathPoint(pole[0] / w, pole[1] / w, pole[2] / w);
}

VekNurbsBorders::VekNurbsBorders(const VekBSpline& rows, bool isRational, const VekTolerance& tolerance) {
  const int stride = isRational ? 4 : 3, count = static_cast<int>(rows.poles.size()) / rows.width;
  const auto at = [&](int row, int column) { return VekGetPole(rows, isRational, row, column); };
  const double resolution = tolerance.Resolution(), parallel = 0.01 * tolerance.AngularTolerance();
  for (int column = 0; column < rows.width; column += stride) {
    const VekMathPoint ends[] = {at(0, column), at(count - 1, column)};
    for (int end = 0; end < 2; ++end)
      isPoint[end] &= ends[end].DistanceTo(at(end == 0 ? 0 : count - 1, 0)) <= resolution;
    // Flags start true and one pole can clear them. Legs within the resolution have no usable
    // direction, so they do not count as a turn. At least two rows are needed.
    const VekMathVector leaving = at(1, column) - ends[0], arriving = ends[1] - at(count - 2, column);
    const bool isTurned =
        leaving.Norm() > resolution && arriving.Norm() > resolution && leaving.GetAngleTo(arriving) > parallel;
    isSmoothSeam &= !isTurned && ends[0].DistanceTo(ends[1]) <= resolution;
  }
}

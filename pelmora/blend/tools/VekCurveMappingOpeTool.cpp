/*
 * Carries a point and a direction from the plane of one mapping to that of another, evaluating in_
 * and then inverting out_.
 */
#include "pelmora/blend/VekCurveMappingOpeTool.h"

#include "VekOzmnull.h"
#include "pelmora/blend/VekSurTo2DMapping.h"

bool VekCurveMappingOpeTool::Carry(const double from[2], const double way[2], double to[2], double wayThere[2]) const {
  if (!in_ || !out_) return VekOzmnull(), false;
  double x, y, a[2][2], b[2][2];
  if (in_->Eval(from[0], from[1], x, y, a[0][0], a[0][1], a[1][0], a[1][1]) != 0 ||
      out_->InvEval(x, y, to[0], to[1], b[0][0], b[0][1], b[1][0], b[1][1]) != 0)
    return false;
  // Chain rule: a takes the direction into the common plane, b on from there. With a of rows (2,
  // 0) and (0, 3), way (1, 1) becomes (2, 3).
  const double dx = a[0][0] * way[0] + a[0][1] * way[1], dy = a[1][0] * way[0] + a[1][1] * way[1];
  wayThere[0] = b[0][0] * dx + b[0][1] * dy, wayThere[1] = b[1][0] * dx + b[1][1] * dy;
  return true;
}

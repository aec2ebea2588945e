#pragma once

#include <memory>

class VekMathInterval;
class VekMathIntervalND;
class VekSurSurPair;
class VekSurSurResultCurve;

// Of a line that two surfaces were meant to share, which rounding has moved a little apart. Its ends move to the
// borders beside them.
struct VekMeantLine {
  double stray = 1e-3;    // how far arcs may leave it, in resolutions: closer ones would follow each wave of rounding
  bool isCommon = false;  // it is a line of the other surface, too: so arcs are apart where their middles are
  int bound = -1;         // an unknown of the other surface that stays what it is, as along a border and up to a pole
};

// Follows the line on which unknown k is constant along the other surface, on which it lies: the whole stretch through
// a place (u1, v1, u2, v2), within a range of the unknown that runs along the line. What runs beside the border of the
// other surface, within the resolution, is reported on it. Null where the line leaves it at once on both sides. `part`:
// of the other surface, up to a fold that the line may touch; in one, it must be known to have no gaps. `apart`: how
// far apart the surfaces may be along the line, in resolutions.
std::unique_ptr<VekSurSurResultCurve> VekFollowLine(const std::shared_ptr<VekSurSurPair>& pair, int k,
                                                    const double* place, const VekMathInterval& range, int creatorFlag,
                                                    const VekMathIntervalND* part = nullptr, double apart = 1,
                                                    const VekMeantLine* meant = nullptr);

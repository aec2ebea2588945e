#pragma once

#include <memory>

class VekMathInterval;
class VekMathIntervalND;
class VekSurSurPair;
class VekSurSurResultCurve;

// Follows the line on which unknown k is constant along the other surface, on which it lies: the whole stretch through
// a place (u1, v1, u2, v2), within a range of the unknown that runs along the line. What runs beside the border of the
// other surface, within the resolution, is reported on it. Null where the line leaves it at once on both sides. `part`:
// of the other surface, up to a fold that the line may touch; in one, it must be known to have no gaps. `apart`: how
// far apart the surfaces may be along the line, in resolutions.
std::unique_ptr<VekSurSurResultCurve> VekFollowLine(const std::shared_ptr<VekSurSurPair>& pair, int k,
                                                    const double* place, const VekMathInterval& range, int creatorFlag,
                                                    const VekMathIntervalND* part = nullptr, double apart = 1);

#pragma once

#include <functional>

class VekMathIntervalND;
class VekMathSystem;

// Follows a root of a system while the system changes from the ratio 0 to 1. `x` comes near the root at 0 and leaves as
// the last root that was reached; the answer is the ratio there, -1 without a root to start from. The path ends where
// the root leaves the box or vanishes, and never jumps to another one. With a ratio
// `from`, the path goes on from there.
double VekFollowRoot(VekMathSystem& system, const std::function<void(double ratio)>& setRatio,
                     const VekMathIntervalND& box, double smallestStep, double* x, double from = 0);

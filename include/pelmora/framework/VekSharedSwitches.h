#pragma once

// Switches for developers that several families read. All others are constants in the code that they change. All are
// read when the library is loaded, and are 0 without debugging.
extern const int kVekApproxDebug;      // "_VekApproxDebug": approximations trace their steps
extern const bool kVekEdgeCurveDebug;  // "VekEdgeCurveDebug", whatever its value
extern const int
    kVekCheckSurfaceCongruence;  // "CheckSurfaceCongruence": recognised surfaces are compared with the given

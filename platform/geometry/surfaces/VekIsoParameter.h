#pragma once

// Names an iso-parameter line of a surface by the parameter that stays constant on it, not by the direction in which it
// runs: on VekIsoU u is constant and the line runs along v. Where a call means a direction instead, its argument is an
// int named `direction` with 1 = along u and 2 = along v.
enum VekIsoParameter { VekIsoNone = 0, VekIsoU = 1, VekIsoV = 2, VekIsoUV = 3 };

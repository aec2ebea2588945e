/*
 * Tells the low end of a curve from the high one.
 */
#pragma once

enum VekCrvSide { VekCrvSideLow = 0, VekCrvSideHigh = 1 };

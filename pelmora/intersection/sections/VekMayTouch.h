#pragma once

struct VekSimpleShape;

// Whether two whole shapes touch somewhere, or cross at a narrow angle. Where that takes more than a few numbers to
// know, they may.
bool VekMayTouch(const VekSimpleShape& a, const VekSimpleShape& b);

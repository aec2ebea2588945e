#pragma once

class VekBlendSide;
struct VekBlendArc;
struct VekBlendLayout;

// How far the sections between two rows drift from their supports: `gap` becomes the largest distance of a contact from
// the place of its support, `sharpness` the largest angle (radians) between the blend and a support that is a surface.
// Both only grow.
void ComputeMaxGapAndSharpnessOnArc(const VekBlendArc& arc, int interval, const VekBlendLayout& layout,
                                    const VekBlendSide* sides, double& gap, double& sharpness);

#pragma once

class VekBlendSides;
struct VekBlendArc;
struct VekBlendLayout;

// How far the sections between two rows drift from their supports: `gap` becomes the largest distance of a contact from
// the place of its support, `sharpness` the largest angle (radians) between the blend and a support that is a surface.
// Both only grow. Sections narrower than `least` have no direction that could be sharp.
void ComputeMaxGapAndSharpnessOnArc(const VekBlendArc& arc, int interval, const VekBlendLayout& layout,
                                    const VekBlendSides& sides, double least, double& gap, double& sharpness);

#pragma once

#include "VekBlendArc.h"
#include "VekBlendLayout.h"

class VekBlendSide;

// How far contacts may be moved to meet others: in resolutions.
constexpr double kFarthestBend = 1000;

// A place of an arc, and where on the surface it shall lie.
struct VekBendTarget {
  double at = 0;                      // the arc's parameter; may be anywhere near
  const double* uv = nullptr;         // the place on the surface
  const double* direction = nullptr;  // the derivatives of u and v there; null for any
};

// Moves the contact of an arc with a surface so that it passes through both targets, smoothly all along. Rows before
// the first and behind the last one move with them; an end that leaves the surface is cut off. On return `at` is where
// the arc passes.
//
// False, and nothing changes, when a row would move by more than `farthest`, or leave the surface inside the arc, or
// when both targets are one place.
bool VekBendArc(VekBlendArc& arc, const VekBlendLayout::Contact& contact, const VekBlendSide& surface, double farthest,
                double slack, VekBendTarget (&targets)[2]);

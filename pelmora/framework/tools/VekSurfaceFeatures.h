#pragma once

#include <span>
#include <vector>

#include "VekMathIntervalND.h"
#include "VekMathPoint.h"
#include "VekSurLimits.h"

class VekSurface;
struct VekNurbsBiparData;

// A line of constant parameter at which a surface is not smooth. Questions with more unknowns than one surface has
// count it among these.
struct VekCrease {
  int k;         // the unknown that is constant there
  double value;  // of it
};

// The part of a domain around a place that no crease divides. A crease belongs to what begins there.
VekMathIntervalND VekGetSmoothPart(const VekMathIntervalND& domain, std::span<const VekCrease> creases,
                                   const double* x);

// A patch within limits, or a part of one, in which no derivative up to the third one jumps.
struct VekSmoothCell {
  int i, j;  // the patch
  double low[2], high[2];
};
// All of them, by u and then by v. Patches that an extension has added count like the others.
std::vector<VekSmoothCell> VekFindSmoothCells(const VekSurface& surface, const VekSurLimits& limits);

// The features of a surface within limits that every search needs: its creases, poles and seams, and which places are
// one.
//
// A place is a pair of global parameters (u, v); k names one of them, 0 for u and 1 for v. All bounds are lengths in
// space, so that knots from 0 to 1 on a large surface and parameters that are lengths are judged alike. Poles and seams
// are found once, by the constructor; all queries may be called by several threads at once. The surface must not change
// meanwhile.
class VekSurfaceFeatures {
 public:
  VekSurfaceFeatures(const VekSurface& surface, const VekSurLimits& limits);

  // --- Creases: lines inside the limits, u before v, by increasing value. Each patch that a line borders is checked.
  // Lines at which tangent planes or speeds jump: any curve that is followed in the parameter plane turns there at
  // once.
  std::vector<VekCrease> FindCreases() const;
  // The same, and where curvatures jump as well: what depends on the normal turns there. `reach` is how far from the
  // surface the places are that the caller looks for, if they are on its normals: the farther, the more a jump turns
  // their feet.
  std::vector<VekCrease> FindCreasesOfCurvature(double reach = 0) const;
  // At which points on the normals, at a distance from the surface, lie more than the resolution apart on both sides.
  std::vector<VekCrease> FindCreasesOfNormal(double distance) const;
  // At which the surface itself is torn by more than the resolution, as offsets are at creases.
  std::vector<VekCrease> FindGaps() const;

  // --- Poles: lines of constant k that are one point. A surface that is narrow everywhere has no poles.
  bool IsPole(int k, bool isHigh) const { return isPole_[k][isHigh]; }  // a border
  bool IsPoleAt(int k, double value) const;                             // any line
  // The value of k on the line beside the pole at a border whose farthest place has this distance from the pole; no
  // farther than the given part of the width. Between both everything is as near.
  double GetBesidePole(int k, bool isHigh, double distance, double mostOfWidth) const;

  // Whether the borders of constant k are one line, or one point, with a surface between them that is wider.
  bool IsClosed(int k) const { return isClosed_[k]; }
  // Whether the surface goes on smoothly over a border: across a seam, or over a pole to its opposite side. A search
  // for the best place must not take such an end for one of the surface.
  bool GoesOn(int k, bool isHigh) const;

  // --- One place: the straight way between both in the parameter plane is no longer than `length`, the resolution
  // unless given. Two sides of a seam, or of a fold, are two places.
  bool IsSamePlace(const double* a, const double* b) const { return IsSamePlace(a, b, resolution_); }
  bool IsSamePlace(const double* a, const double* b, double length) const;
  // The same when ways may lead across seams and poles: whether both are one point of the surface.
  bool IsSamePoint(const double* a, const double* b) const { return IsSamePoint(a, b, resolution_); }
  bool IsSamePoint(const double* a, const double* b, double length) const;

  // The length in space of one unit of k in the middle of the limits, or beside a pole there; 1 where there is none.
  double GetSpeed(int k) const { return speed_[k]; }

 private:
  struct Sides;
  template <class Jumps, class IsEven>
  std::vector<VekCrease> Find(int order, const Jumps& jumps, const IsEven& isEven) const;
  template <class Jumps>
  std::vector<VekCrease> Find(int order, const Jumps& jumps) const {
    return Find(order, jumps, [](int, int, double) { return false; });
  }
  const VekNurbsBiparData* FindNet() const;  // null unless it is a NURBS surface
  template <class Condition>
  bool AreAll(int k, const Condition& holds) const;
  auto GetSamples(int k) const;  // values of k inside every patch
  VekMathPoint EvalPoint(double u, double v) const;
  VekMathPoint EvalOn(int k, double value, double other) const;
  bool IsPoint(int k, double value) const;
  bool MeasurePole(int k, double value) const;
  void MeasureSpeeds();
  struct BorderPlace {
    VekMathPoint point;
    VekMathVector across;  // the derivative along k
  };
  BorderPlace EvalBorder(int k, bool isHigh, double other) const;

  const VekSurface& surface_;
  double resolution_;
  double low_[2], high_[2];
  int first_[2], last_[2];  // patches
  int samplesEach_[2];      // in each patch
  double speed_[2] = {1, 1};
  bool isPole_[2][2] = {}, isClosed_[2] = {};
};

#pragma once

#include <cmath>
#include <memory>
#include <optional>
#include <vector>

#include "VekFunctionContactSurSur.h"
#include "VekMathBox.h"
#include "VekMathIntervalND.h"
#include "VekMathPoint.h"
#include "VekNumberedValues.h"
#include "VekPassedPatches.h"
#include "VekSurLimits.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/intersection/VekFunctionIntersectionSurSur.h"

class VekGeoFactory;
class VekMathSetOfPointsND;
class VekSurface;
struct VekNurbsShape;

// The input of an intersection: two surfaces over parts of them, and what counts as one place.
//
// A place is given by its parameters on both surfaces, (u1, v1, u2, v2). The engine, its steps and its result curves
// share one pair; it is constant while they use it, but for scratch values of the system: one thread at a time.
class VekSurSurPair {
 public:
  VekSurSurPair(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* const surfaces[2],
                const VekSurLimits limits[2]);
  // The same surfaces over other parts of them. What was found out about them as a whole is not looked for again, and
  // speeds stay as they are.
  VekSurSurPair(const VekSurSurPair& whole, const VekSurLimits limits[2]);

  // The plane, cylinder, cone, ball or ring that one of the surfaces is, if that is a NURBS surface. Else null.
  const VekNurbsShape* FindShape(int side) const;
  // Of the part within the limits, where that is a flat wall of a folded surface. `cutsAtFolds`: also lines that only
  // touch its sides.
  void SetWall(int side, std::shared_ptr<const VekNurbsShape> shape, bool cutsAtFolds) {
    shapes_[side] = std::move(shape), cutsAtFolds_ = cutsAtFolds;
  }
  bool CutsAtFolds() const { return cutsAtFolds_; }

  VekMathPoint EvalPoint(int side, const double* x) const;  // on one surface
  VekMathPoint EvalPoint(const double* x) const;            // half way between both
  double ComputeGap(const double* x) const;
  // How far apart the surfaces may be where they were meant to meet: a resolution, or what the last typed digits of
  // both allow, if that is more.
  double GetMostGap() const;
  double ComputeGapAcross(const double* x) const;  // along the normal: the places may lie a little beside each other
  // Whether the surfaces keep within a distance in all patches that an arc passes over. `eval(k, ratio)` is its unknown
  // k.
  template <class Eval>
  bool MeetsInPatches(const Eval& eval, double distance) const {
    for (const auto& patch : patches.Find(1, eval)) {
      double x[4];
      for (int k = 0; k < 4; ++k) x[k] = eval(k, patch.middle);
      if (ComputeGap(x) > distance) return false;
    }
    return true;
  }
  // The same on the way between two places that is straight in both parameter planes.
  bool MeetsBetween(const double* from, const double* to, double distance) const;
  // Moves the place on the other surface to where that one comes nearest; false when it is farther than the resolution.
  bool Project(int side, double* x) const;
  // Moves the place on one surface in a straight way to another one, and the place on the other surface with it. False
  // when the surfaces part on the way.
  bool Move(int side, const double* goal, double* x) const;
  // Whether the surfaces keep within the resolution on the way between two places where they meet.
  bool KeepsTouching(const double* x, const double* y) const;
  // The same on the straight way in space: parameters may lead another way on each surface, and around a pole.
  bool AreOneContact(const double* x, const double* y) const;
  // The least and the greatest gap between the surfaces at a distance around a place; endless in a pole.
  VekMathInterval GetGapsAround(const double* x, double distance) const;
  VekSurParam CreateParam(int side, const double* x) const;
  VekSurLimits GetLimits(int side, const VekMathIntervalND& part) const;  // of a part of the domain, on one surface
  // The values of unknown k between which the surface has one formula; the first and the last one bound the domain.
  const std::vector<double>& FindBreaks(int k) const;
  std::vector<double> FindBreaks(int k, const VekMathIntervalND& part) const;  // the same of a part of the domain
  // Whether a place lies in the domain, or outside by no more than a length; on one surface, or on both.
  bool IsInside(int side, const double* x, double allowed) const;
  bool IsInside(const double* x, double allowed) const { return IsInside(0, x, allowed) && IsInside(1, x, allowed); }
  // Whether the line on which unknown k has the value is a border, or within the resolution of it.
  bool IsOnBorder(int k, double value) const;
  // The same for a part of the domain and another length; and whether a place lies on any border of the part.
  bool IsOnBorder(const VekMathIntervalND& part, int k, double value, double within) const;
  bool IsOnBorder(const VekMathIntervalND& part, const double* x, double within) const;
  // Whether a way runs along a line on which unknown k is constant, but for an angle. `sine`: of the largest one.
  bool RunsAlong(int k, const double* way, double sine) const;
  // Takes a place on the seam of unknown k to the other end of the turn. Returns false for any other place.
  bool CrossSeam(int k, double* x) const;
  // The unknown that is constant on a border through two places; 4 where there is none.
  int FindBorder(const double* from, const double* to) const;
  // Whether the line on which unknown k has the value is one point.
  bool IsPole(int k, double value) const { return features[k / 2].IsPoleAt(k % 2, value); }
  // Inside a border that is one point: the value of a line so near that whatever leaves the point crosses it.
  double GetLineBesidePole(int k, double border) const;
  // The value of a line so far beside another one: above it, or below for a length below 0. From a corner in which the
  // surface stands still, that is much farther than by the speed of the parameters.
  double GetLineBeside(int k, double line, double length) const;
  // The length in space of a step in the unknowns, by the speeds of the parameters; the larger of both surfaces.
  double ComputeLength(const double* step) const;
  // The cosine of the angle between two ways in the unknowns, as lengths. NaN where one has none.
  double ComputeCosine(const double* a, const double* b) const;
  // The part of the domain around a place that no crease divides. A crease belongs to what begins there.
  VekMathIntervalND GetSmoothPart(const double* x) const;
  double GetWayFromLeap(int k) const;  // curves keep so far from a leap of an unknown
  // Whether two places are one: in space, and with a short way between them on both surfaces.
  bool IsSamePlace(const double* x, const double* y) const { return system->EqualPoints(x, y); }
  // The same across seams and poles: whether they are one point of both surfaces.
  bool IsSamePoint(const double* x, const double* y) const;
  // Whether a solution of the system lies on the curve that a track follows. The answer is exact: it compares with the
  // curve beside the place, not with the chords of the track. `position` receives the index of the track's point before
  // it, with the fraction of the way to the next one.
  bool IsOnTrack(const VekMathSetOfPointsND& track, const double* x, double* position = nullptr) const;
  // A length: no place whose unknowns are farther from those of all points of a track lies on it.
  double GetReachOfTrack(const VekMathSetOfPointsND& track) const;
  // The distance from the chords of a track in the unknowns, which leave its curve by no more than the march allows,
  // and the nearest place on them. Measured in space, because beside a pole the unknowns are far apart.
  double FindFoot(const VekMathSetOfPointsND& track, const double* x, double* nearest) const;
  // The same for the chord that begins at point `i`. `place`: where the first surface has x.
  double FindFootOnChord(const VekMathSetOfPointsND& track, int i, const double* x, const VekMathPoint& place,
                         double* foot) const;
  // Evaluates the track itself, which bends between its points according to its vectors.
  void EvalOnTrack(const VekMathSetOfPointsND& track, double position, double* x) const;
  // The way in which it runs there, of any length.
  void EvalDirection(const VekMathSetOfPointsND& track, double position, double* along) const;

  VekGeoFactory* const factory;
  const VekConfigurationRef configuration;
  VekSurface* const surface[2];
  const VekSurLimits limits[2];
  const VekTolerance& tolerance;
  const double resolution;
  const double exact;  // how exactly places are found: a length far below all that is decided by them
  const VekMathFunctionXY* equations[2][3];
  VekMathIntervalND domain{4};
  double speed[4];  // length in space of one unit of each unknown
  double reach;     // about the length of the smaller surface
  const VekSurfaceFeatures features[2];
  std::vector<VekCrease> creases;     // of both, at which derivatives jump
  VekNumberedValues creaseValues[4];  // the ranks of the creases of each unknown
  std::vector<VekCrease> leaps;       // those of them at which a surface is another one on each side
  const VekPassedPatches& patches;
  // For solvers in the unknowns: what they take for one value is a short way in space, too, where knots from 0 to 1
  // span a large surface.
  std::unique_ptr<const VekTolerance> unknownTolerance;
  std::unique_ptr<VekFunctionIntersectionSurSur> system;
  std::unique_ptr<VekFunctionContactSurSur> contactSystem;  // for curves along which the surfaces touch

 private:
  using Patches = std::shared_ptr<const VekPassedPatches>;
  VekSurSurPair(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* const surfaces[2],
                const VekSurLimits limits[2], const Patches& patches);
  // The ways along a track at its points i and i + 1, as long in space as the chord between them.
  void GetWays(const VekMathSetOfPointsND& track, int i, double ways[2][4]) const;
  // The last place asked for: one is compared with many others.
  mutable double last_[4] = {NAN, NAN, NAN, NAN};
  mutable VekMathPoint lastPoint_;
  const Patches patches_;                  // of large sheets there are many, and many pairs over parts of these
  mutable std::vector<double> breaks_[4];  // once they were asked for
  mutable std::optional<std::shared_ptr<const VekNurbsShape>> shapes_[2];  // likewise
  bool cutsAtFolds_ = false;
};

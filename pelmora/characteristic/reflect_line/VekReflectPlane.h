#pragma once

#include <algorithm>
#include <memory>
#include <optional>
#include <vector>

#include "VekMathBox.h"
#include "VekMathIntervalND.h"
#include "VekMathMarch.h"
#include "VekMathPoint.h"
#include "VekMathPoint2D.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathVector.h"
#include "VekPassedPatches.h"
#include "VekSurLimits.h"
#include "VekSurfaceFeatures.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;
class VekMathImplicitSystem;
class VekSurface;
class VekTolerance;

struct VekReflectLight {
  std::optional<VekMathPoint> eye;  // else parallel light along the unit direction
  VekMathVector direction;
  double angle;
  // For a surface in motion instead of a light: the angular velocity about an axis through the origin. The direction is
  // then the velocity of the origin, of any length, and the angle a right one.
  std::optional<VekMathVector> turn = std::nullopt;
};

// Places (u, v) along a line, with the tangents there.
using VekReflectTrack = std::unique_ptr<VekMathSetOfPointsNDWithVectors>;

// The parameter plane of a surface, in which the places with the wanted angle form lines. The plane of a folded offset
// has those of the parts with the normals of its shape; the opposite one has the others. That of ridges has the lines
// along which the equation has no slope.
class VekReflectPlane {
 public:
  // Radians: an angle this close is the wanted one, where the line can't be solved for, as along ridges.
  static constexpr double kSameAngle = 1e-7;
  // Resolutions. Lines that are closer to each other count as one that is touched.
  static constexpr double kTouch = 20;
  // Where pieces are halved: off the middle, where symmetrical shapes have their lines.
  static constexpr double kHalf = 0.48713;

  VekReflectPlane(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                  const VekSurLimits& limits, const VekReflectLight& light, bool isOpposite = false,
                  bool isOfRidges = false);
  ~VekReflectPlane();

  VekMathPoint EvalPoint(const double* x) const;
  VekMathVector GetLight(
      const VekMathPoint& point) const;  // towards the eye, or the direction; of a motion, the velocity
  // The sine with which the light leaves the plane of the normal and the line's tangent.
  double GetSide(const double* x, const double* tangent) const;
  double GetAngleError(const double* x) const;  // radians
  // How far a line strays, in unknown k, that was meant to pass a place on a side of a patch with constant k: on
  // imports the rounding of control points leads it away. Endless where that does not explain the angle. `isBefore`:
  // the patch.
  double GetStray(int k, bool isBefore, const double* x) const;
  // 1 where the surface has the normal of its shape, -1 where a fold turned it, 0 without a normal.
  int GetSenseOfNormal(const double* x) const;
  // How far the surface keeps the area of its shape: 1 all of it, or more, 0 on a fold.
  double GetKeptArea(const double* x) const;
  double GetLength(const double* a, const double* b) const;  // in space, by the speeds of the parameters
  bool IsSamePlace(const double* a, const double* b) const { return features.IsSamePlace(a, b); }
  bool IsOnCrease(const double* x) const;
  double GetTouchSize() const;  // pieces this small show whether the angle is only touched
  // Whether the line passes a place between two neighbours of its track. It does not when the chord is farther away
  // than `GetReach`.
  bool IsBetween(const double* a, const double* b, const double* x) const;
  // The smooth arc from place i of a track to the next one, in lengths.
  VekMathArc GetArc(const VekMathSetOfPointsNDWithVectors& track, int i) const;
  // Whether that arc passes a place of a line, and runs there as the line does.
  bool IsOnArc(const VekMathSetOfPointsNDWithVectors& track, int i, const double* x) const;
  double GetReach(const double* a, const double* b) const { return std::max(resolution, kReach * GetLength(a, b)); }
  // The part of the domain around a place that no crease divides. A crease belongs to what begins there.
  // It ends a little before poles.
  VekMathIntervalND GetSmoothPart(const double* x) const;
  bool SolveBetween(const double* a, const double* b, double share, double* x) const;
  // The unit tangent of the line at a place, in the sense from a to b.
  bool GetTangent(const double* x, const double* a, const double* b, double* tangent) const;
  // The pieces of a line on which the surface really has the wanted angle, because a fold turns its normal.
  std::vector<VekReflectTrack> CutAtFolds(VekReflectTrack track) const;
  bool IsAlongBorder(const VekMathSetOfPointsNDWithVectors& track) const;
  std::vector<VekSmoothCell> GetPatches() const;  // of the shape, inside the domain
  // Whether all of the surface has the wanted angle, or none of it; no value when only a search can decide that.
  std::optional<bool> IsLitAsAWhole() const;

  VekGeoFactory* const factory;
  const VekConfigurationRef configuration;
  VekSurface* const surface;
  VekSurface* target;  // on which the curves are made, by the same parameters: the surface itself, or as it was given
  const VekReflectLight light;
  const bool isLevel;  // the wanted angle is that of the light along the normal: the equation has no slope
  const bool isOfRidges;
  // The simpler surface of which this one is an offset, if it has the same normals there. Else the surface itself, and
  // 0.
  const VekSurface* shape;
  double offset = 0;
  bool isFolded = false;  // the surface has the opposite normals in places
  const VekTolerance& tolerance;
  const double resolution;
  const double leastSide;  // when the light leaves the plane of normal and tangent by smaller sines, its side is noise
  VekMathIntervalND domain{2};  // it ends a little before poles
  bool isPole[2][2] = {};       // of each unknown, the low and the high border
  double limits[2][2];          // the same borders: where the poles really are
  double speed[2];              // length in space of one unit of each unknown
  const VekSurfaceFeatures features;
  const std::vector<VekCrease> creases;  // also of curvature: lines turn there
  const VekPassedPatches patches;
  struct InnerPole {
    VekCrease crease;
    double beside[2];  // where the parts before and behind it end
  };
  std::vector<InnerPole> innerPoles;  // creases that are one point
  struct Circle {
    VekMathPoint2D centre;
    double radius;
  };
  std::optional<Circle> circle;  // on which all lines lie: those of a plane, seen from a point
  // For solvers in the unknowns: what they take for one value is a short way in space, too.
  std::unique_ptr<const VekTolerance> unknownTolerance;
  std::unique_ptr<VekMathImplicitSystem> equation;

 private:
  // Of a chord: far beyond what the march allows between its points.
  static constexpr double kReach = 0.25;

  bool SettleOnRidge(const double* a, const double* b, double share, double* x) const;
  void FindShape();
  void FindCircle();
  bool IsUpright() const;
  bool IsRightAngle() const;  // as far as it counts for a surface with the eye on it
};

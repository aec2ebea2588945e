#pragma once

#include <algorithm>
#include <memory>
#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekMathIntervalND.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathVector.h"
#include "VekSurLimits.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/projection/VekProjCrvSurSystem.h"

class VekCurve;
class VekGeoFactory;
class VekMeantShape;
class VekOffsetSurface;
class VekSurface;

// A place of a projection: the foot on the surface and the parameter of the curve, (u, v, w).
struct VekProjectionPlace {
  double x[3];
};

// The question: a part of a curve, a part of a surface, and how the one is projected on the other.
//
// Beyond its borders that part of the surface goes on as it is inside, also where the whole surface has a fold there.
class VekProjectionPair {
 public:
  struct Stand {               // an arc of the curve that runs along a normal: all of it has one foot
    double low, high;          // on the curve
    double place[2] = {0, 0};  // (u, v)
    double distance = 0;       // the least
    double miss = 0;           // by which the curve leaves the normal
  };
  // `besidePoles`: how far the domain ends from poles, in resolutions.
  VekProjectionPair(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                    const VekCrvLimits& onCurve, VekSurface* surface, const VekSurLimits& onSurface,
                    const VekMathVector* direction, double besidePoles = 1);

  // From now on feet are those on the exact shape that the surface was meant to be; null: those on the surface.
  void SetShape(const std::shared_ptr<const VekMeantShape>& shape);
  double GetRounding() const;  // how far that has moved places of the surface

  VekMathPoint EvalFoot(const double* x) const;
  VekMathPoint EvalCurve(const double* x) const;
  double GetDistance(const double* x) const;  // from the surface itself
  // Whether the place is a foot indeed: at a pole the equations have more solutions.
  bool IsFoot(const double* x) const { return GetMiss(x) <= resolution; }
  // Whether the places around a foot are feet of the same point, too, as round a centre of curvature.
  bool HasManyFeet(const double* x) const;
  // The arc of the curve around a place, if all of it has its foot there.
  std::optional<Stand> FindStand(const double* x) const;
  double GetMiss(const double* x) const;  // of the curve by the perpendicular on the surface, or along the direction
  // The length in space of a step on the surface, and of one on the curve, by the speeds of the parameters.
  double GetLengthOnSurface(const double* a, const double* b) const;
  double GetLengthOnCurve(const double* a, const double* b) const;
  // How a place lies to the chord between two others, by the same speeds.
  struct ChordGap {
    double share;          // of the chord, next to the place
    double square, chord;  // squares of the distance from there and of the chord's length
  };
  ChordGap GetGapToChord(const double* a, const double* b, const double* x) const;
  bool IsSamePlace(const double* a, const double* b) const;
  // The part of the domain around a place that no crease divides. A crease belongs to what begins there.
  VekMathIntervalND GetSmoothPart(const double* x) const;
  // How far a place lies beyond a border of the surface, as a length, and which unknown is constant there; 0 inside.
  double GetOvershoot(const double* x, int* k = nullptr) const;
  // The solution for a value of w near a start; false when there is none near by. A place beyond a border by no more
  // than the resolution counts as on it.
  bool SolveAt(double w, double* x) const;
  // The same across the branch near a start: works also where the branch turns back, and w alone does not determine a
  // place.
  bool SolveAcross(double* x) const;
  // The solution between two neighbours of a track, at a share of the way.
  bool SolveBetween(const double* a, const double* b, double share, double* x) const;
  // The solution near a start that has the start's value of unknown k, within a part of the parameters.
  bool SolveWith(const VekMathIntervalND& part, int k, double* x) const;
  // The place of the start's line of constant x[k], a parameter of the surface, to which the curve is perpendicular,
  // for the start's value of another unknown. On a border it stands for a foot just beyond that.
  bool SolveOnLine(int k, int known, double* x) const;
  // The one near a start on the plane through a place that is orthogonal to a tangent, as lengths in space are.
  bool SolveOnPlane(const VekMathIntervalND& part, const double* tangent, const double* place, double* x) const;
  // Whether solutions pass no farther from a place than so much, and about in the direction of a chord. Beside a centre
  // of curvature, the miss is small far around them.
  bool PassesBy(const double* x, const double* chord, double distance) const;
  // A unit tangent of the solutions at a place; false when it has none.
  bool GetTangent(const double* x, double* tangent) const;
  // The same in the sense from a to b.
  bool GetTangent(const double* x, const double* a, const double* b, double* tangent) const;
  // Whether a place is on the track, somewhere between two points of it.
  bool IsOnTrack(const VekMathSetOfPointsNDWithVectors& track, int first, int last, const double* x) const;

  VekGeoFactory* const factory;
  const VekConfigurationRef configuration;
  VekCurve* const curve;
  VekSurface* const surface;
  const VekCrvLimits onCurve;
  const VekSurLimits onSurface;
  const std::optional<VekMathVector> direction;
  const VekTolerance& tolerance;
  const double resolution;
  double onAxis = 0.2 * resolution;  // a curve so close to an axis lies on it
  VekMathIntervalND domain{3};       // it ends a little before poles
  VekMathIntervalND wide{3};         // with what lies close beside its borders
  struct Pole {                      // a border that is one point
    int k;                           // unknown that is constant there
    double inside, border;           // where the domain ends, and the pole
    VekMathPoint point;
  };
  std::vector<Pole> poles;
  struct Upright : Stand {  // on a pole
    int k;                  // as of the pole
    double border;          // the pole
  };
  std::vector<Upright> uprights;
  double speed[3];  // length in space of one unit of each unknown
  // A step of the curve's parameter, and of that of an image, that counts as none: also where knots run from 0 to 1.
  double GetLeastOnCurve() const { return tolerance.Epsg() / std::max(1., speed[2]); }
  double GetLeastOnImage() const { return tolerance.Epsg() / std::max(1., speed[0] + speed[1]); }
  const VekSurfaceFeatures features;
  // Where branches leap or turn sharply: at creases of the surface, for feet of perpendiculars also those of its
  // curvature, and where the first derivative of the curve jumps.
  std::vector<VekCrease> creases;  // sorted by unknown and value
  // The surface on which feet are searched. A perpendicular on an offset surface is also one on the simpler surface
  // that it offsets, and on the one that this offsets in turn.
  const VekSurface* footSurface;
  double footDistance = 0;  // how far it is from the surface at most
  // The equations, in units of the parameters that are all about one length in space: then steps and turns of a branch
  // mean something. The units are powers of two, so that places are the same ones exactly.
  std::unique_ptr<VekProjCrvSurSystem> system;
  double units[3];
  VekMathIntervalND ToEven(const VekMathIntervalND& part) const;
  VekMathSetOfPointsNDWithVectors ToEven(const VekMathSetOfPointsNDWithVectors& track) const;
  VekMathSetOfPointsNDWithVectors FromEven(const VekMathSetOfPointsNDWithVectors& track) const;

 private:
  std::shared_ptr<const VekMeantShape> shape_;
  std::vector<double> arcs_;  // where those of the curve begin, and the end of the last one
  int firstPatch_[2], lastPatch_[2];
  const VekSurface* FindFootSurface();
  bool HasPerpendicularsOf(const VekOffsetSurface& offset, const VekSurface& reference) const;
  void FindPoles(double beside);
  void FindUprights();
  bool FindNormalOfPole(int running, double* x) const;
  bool IsOverPole(const Pole& pole, Upright& stretch) const;
  template <class FindFoot>
  bool MeasureStand(const FindFoot& findFoot, Stand& stand) const;
  void FindCreases();
  double FindJump(double low, double high, const VekMathVector* slopes) const;
  VekMathPoint EvalFootAt(double share) const;
  VekSurParam GetParam(const double* x) const;
  bool HasLeap(const VekCrease& crease) const;
  void EvalShape(const double* x, int order, double* jet) const;
  bool Clamp(double* x) const;
};

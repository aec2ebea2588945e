#pragma once

#include <vector>

#include "VekClosedFeet.h"
#include "VekProjectionOutline.h"
#include "VekProjectionPair.h"
#include "pelmora/framework/VekCurvePieces.h"
#include "pelmora/framework/VekSurfacePieces.h"

class VekRevolutionSurface;

// Finds places on every branch of a projection.
//
// Pieces of the curve and of the surface are paired. A pair is dropped when both equations, bounded over it, cannot be
// null together. Where they are nearly linear there is one line of solutions at most: a place in its middle is
// reported. Everything else is halved. So branches are found that touch neither an end of the curve nor a border.
//
// Solutions may fill a region: each point of an axis has a whole circle of feet, and a direction that runs along the
// surface a whole line. They are no image of the curve, and left out.
//
// On planes, cylinders, cones, spheres and tori feet are known in closed form. There only the curve is searched.
class VekProjectionStarts {
 public:
  // `seesOutline`: a curve along the outline of the surface is projected on it.
  VekProjectionStarts(const VekProjectionPair& pair, double maxDistance, bool seesOutline = false);

  std::vector<VekProjectionPlace> places;   // solutions
  std::vector<VekProjectionPlace> beside;   // solutions beyond a border, by no more than the resolution
  std::vector<VekProjectionPlace> atFolds;  // on the side of a fold over which a solution may lie as closely
  VekProjectionOutline outline;             // its images have no places in the lists
  bool isComplete = true;                   // false: the work allowed ended before

 private:
  static constexpr double kNull = 0.25;   // resolutions: feet that miss by less are feet
  static constexpr double kSmall = 0.5;   // resolutions: a piece of this size is one place
  struct Pair {
    int curve, surface;
  };
  enum class Verdict { kNone, kLine, kNull, kOpen };
  bool AreApart(const Pair& pair, double margin = 0);
  bool HasNoFeet(int curve, int block);
  bool HasNoFeet(const VekCurvePieces::Hull& hull, const VekSurfacePieces::Cell& cell) const;
  bool IsOnPole(const Pair& pair) const;
  bool HasNoWidth(const VekSurfacePieces::Cell& cell, int k) const;
  bool IsApartFromPole(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2, const double sizes[2]) const;
  bool IsAtBorder(const VekSurfacePieces::Cell& cell, int k) const;
  bool HasFold(const VekSurfacePieces::Cell& cell, int k) const;
  bool HasFold(const VekSurfacePieces::Cell& cell) const { return HasFold(cell, 0) || HasFold(cell, 1); }
  Verdict Judge(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2, bool seesFolds, double start[3],
                double influence[2], bool knowsNull = true) const;
  struct Tangent;
  Tangent GetTangent(const VekSurfacePieces::Cell& on2, int r) const;
  struct Equations;
  struct Located;
  void Expand(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2, double bent, Equations& equations,
              double influence[2]) const;
  bool KeepInside(const VekSurfacePieces::Cell& on2, bool seesFolds, Equations& equations) const;
  Verdict SolveLine(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2, const Equations& equations,
                    double start[3]) const;
  bool IsFilled(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2);
  bool FindManifold(const double* middle, const double* half, double* x) const;
  bool EvalEquations(const double* x, double f[2], VekMathVector gradients[2]) const;
  // Where two branches cross, or pass each other closely. So near to it there are no others.
  struct Crossing {
    double x[3], reach;  // a length
  };
  bool IsInCrossing(const double* middle, const double* half) const;
  bool FindCrossing(const double* middle);
  bool FindArms(const Crossing& crossing, const double* tangents, double apart,
                std::vector<VekProjectionPlace>& found) const;
  bool IsOnAxis(const VekCurvePieces::Cell& piece) const;
  bool RunsAlongDirection(const VekSurface& basic) const;
  void SearchAlongCurve(const VekClosedFeet& feet);
  bool AddKnownPlace(const VekProjectionPlace& place, const VekClosedFeet& feet);
  void TakeRest();
  void Treat(const Pair& pair);
  void Halve(const Pair& pair, bool curve);
  bool LeadsInside(const double* x) const;
  bool AddPlace(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2, const double start[3]);
  void AddTouch(const double* x, const double* half);
  void AddAtFold(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2, const double start[3]);

  const VekProjectionPair& pair_;
  const double maxDistance_;  // negative: none
  const bool seesOutline_;
  VekMathVector across_[2];                       // orthogonal to the direction
  const VekRevolutionSurface* turned_ = nullptr;  // null: the surface has no axis
  VekCurvePieces curvePieces_;
  VekSurfacePieces surfacePieces_;
  std::vector<Pair> waiting_, late_;
  std::vector<VekProjectionPlace> touches_;       // of the outline
  std::vector<VekProjectionPlace> triedTouches_;  // places beside which one was looked for
  std::vector<Crossing> crossings_;
  bool isLate_ = false, mayBeFilled_ = false, isFilled_ = false;
};

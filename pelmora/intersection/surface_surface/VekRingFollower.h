#pragma once

#include <optional>
#include <vector>

#include "VekCurveNode.h"
#include "VekCutterMap.h"
#include "VekNurbsNet.h"
#include "VekRingCurve.h"
#include "VekRingOnSurface.h"

class VekSurSurPair;

// A surface on which a ring runs: an exact one, or one that rounding has moved a little off its shape.
struct VekRingSide {
  VekRingOnSurface onExact;           // the surface itself, or its exact twin
  const VekCutterMap* map = nullptr;  // of a rounded surface: how its parameters run
  // In which directions the ring may run: along lines of the surface, in any with parameters that run evenly, as on a
  // plane, or in any.
  enum Directions { Lines, Even, Any } directions = Lines;
};

// Follows arcs of a ring on the given surfaces. Their shapes tell how the parameters run, and each node is then brought
// to where both surfaces are.
class VekRingFollower {
 public:
  VekRingFollower(const VekSurSurPair& pair, const VekRing& ring, const VekRingSide* sides);

  struct Track {
    std::vector<VekCurveNode> nodes;  // by the angle on the ring. None where the arc leaves a surface
    double gap = 0;                   // between the surfaces
  };
  Track Follow(const VekRingParts::Arc& arc);

 private:
  struct OnSide {
    int moving = 0;         // the parameter that changes, or changes most
    bool isBound = false;   // the other one stays what it is: along a border, and through poles
    bool isAskew = false;   // both change
    bool isUneven = false;  // and perhaps much faster in some places, as beside a pole
    double fixed = 0;
  };
  struct Jet {
    VekMathPoint at;
    VekMathVector d[2], normal;
  };
  VekCutterMap::Motion GetMotion(double angle) const;
  VekCurveNode Derive(double angle, bool isEnd = false) const;
  VekCurveNode DeriveEnd(double angle, bool isStart) const;
  Jet Eval(int side, const double* x);
  double ComputeGap(const double* x);
  bool Prepare(const VekRingParts::Arc& arc);
  bool BringToBoth(VekCurveNode& node);
  bool FindEnd(double angle, bool isStart, VekCurveNode& node);
  std::vector<double> FindLeaps(const std::vector<VekCurveNode>& nodes) const;
  std::vector<VekCurveNode> Spread(double from, double to) const;
  bool KeepsToBoth(const std::vector<VekCurveNode>& nodes);

  const VekSurSurPair& pair_;
  const VekRing& ring_;
  const VekRingSide* const sides_;
  std::optional<VekNurbsReader> readers_[2];  // of surfaces whose places are evaluated without their patches
  double from_ = 0;                           // the middle of the arc
  OnSide on_[2];
  bool cross_ = false;  // clearly: then the place where they do is sure
  double gap_ = 0;
};

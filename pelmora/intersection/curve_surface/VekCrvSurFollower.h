#pragma once

#include <optional>
#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekSurfaceFeatures.h"

class VekCrvLimits;
class VekCurve;
class VekSurLimits;
class VekSurface;

// A place of the curve, and the nearest place of the surface near by.
struct VekCrvSurNode {
  double w = 0;  // global
  int arc = 1;
  double local = 0;
  double uv[2] = {0, 0};
  int patch[2] = {1, 1};
  double slope[2] = {0, 0};      // of (u, v) along w
  double freeSlope[2] = {0, 0};  // the slope that it would have without limits
  double height = 0;             // of the curve above the surface, along the normal
  double rise = 0;               // of the height along w
  double distance = 0;           // to the foot within the limits
  double beside = 0;             // the part of it along the tangent plane: the foot was held back by the limits
  double over[2] = {0, 0};       // by how much (u, v) would go beyond the limits
  double drift = 0;              // of half the squared distance along w
  double speed = 0;              // of the curve
  VekMathPoint place;            // of the curve
  double size[2] = {0, 0};       // length of a unit of u and of v
  double span[2] = {0, 0};       // by how much u and v can change over a unit of length
};

// How a walk along the curve ended.
enum class VekCrvSurExit {
  kApart,   // the curve leaves the surface's neighbourhood
  kEnd,     // the limits of the curve
  kBorder,  // the limits of the surface
  kTip      // the surface has no tangent plane there: a pole, an apex
};

// Walks along a curve with the foot on a surface.
class VekCrvSurFollower {
 public:
  void Set(const VekCurve& curve, const VekCrvLimits& limits, const VekSurface& surface, const VekSurLimits& area,
           double tolerance);

  // The foot near a start in `node.uv`, for the place of `node.arc` and `node.local`. False when there is none.
  bool Evaluate(VekCrvSurNode& node);
  // The second derivative of (u, v) along w, as it is where the curve lies on the surface.
  void GetBend(const VekCrvSurNode& node, double bend[2]);
  // Moves both the place of the curve and its foot to where they are nearest, inside the limits. False when that fails.
  bool Descend(VekCrvSurNode& node);
  // A crossing with the patch of the node: Newton steps in (w, u, v), which may leave the limits and the patch, whose
  // formula goes on. False when they do not end. `inside`: a local value on the wanted side of corners.
  bool Cross(VekCrvSurNode& node, double inside);
  // Everything about a node near the surface where the curve stays there. Nodes in order of w; the first and last one
  // are its ends.
  struct Walk {
    std::vector<VekCrvSurNode> nodes;
    double covered[2] = {0, 0};  // from which w to which one it explains where the curve is near this surface
    VekCrvSurExit exits[2] = {VekCrvSurExit::kApart, VekCrvSurExit::kApart};
  };
  void Follow(const VekCrvSurNode& start, Walk& walk);
  // The place between two nodes of one arc where the height, or its rise, is null: its signs differ there.
  bool FindZero(const VekCrvSurNode& a, const VekCrvSurNode& b, bool ofRise, VekCrvSurNode& zero);
  double GetNoise() const { return noise_; }  // of a height
  // The place at a share of the way between two nodes of one arc; its foot is a guess.
  void Between(const VekCrvSurNode& a, const VekCrvSurNode& b, double share, VekCrvSurNode& node) const;
  void Place(VekCrvSurNode& node, int arc, double local) const;
  void PlaceAt(VekCrvSurNode& node, double w) const;
  // Whether the curve stays within a distance of the node's place on the way to another value.
  bool StaysAt(const VekCrvSurNode& node, double w, double distance) const;
  std::vector<double> FindCorners();  // where the derivative of the curve leaps, in increasing order
  long GetNumberOfEvaluations() const { return evaluations_; }

  const VekSurfaceFeatures& GetFeatures();  // of the surface inside its limits

  double low[2], high[2];  // of the surface

 private:
  struct Jet;
  void EvalSurface(VekCrvSurNode& node, Jet& jet, bool staysInPatch = false);
  double GetLineBefore(int k, const int patch[2]) const;  // the value of u or v at which the patch begins
  VekCrvSurExit March(int way, std::vector<VekCrvSurNode>& nodes, double& covered);
  void GetRange(int arc, double& from, double& to) const;
  bool HasArrived(const VekCrvSurNode& node, double end) const;
  bool HasLeap(int arcA, double a, int arcB, double b, double& speed) const;
  void FindCorners(int arc);
  double GetWayToCorner(const VekCrvSurNode& node, int way) const;
  bool HasCorner(const VekCrvSurNode& a, const VekCrvSurNode& b) const;  // between them, on one arc
  void TurnOverFold(int way, VekCrvSurNode& node);
  bool IsGoodStep(const VekCrvSurNode& a, const VekCrvSurNode& b) const;
  bool StaysOnItsSide(const VekCrvSurNode& a, const VekCrvSurNode& b, double step) const;
  bool LeaveBorder(std::vector<VekCrvSurNode>& nodes);  // takes back what went too far
  bool ReachTip(std::vector<VekCrvSurNode>& nodes);

  const VekCurve* curve_ = nullptr;
  const VekSurface* surface_ = nullptr;
  VekSurLimits area_;
  std::optional<VekSurfaceFeatures> features_;  // made at first use
  double tolerance_ = 0, noise_ = 0;
  double from_ = 0, to_ = 0;  // of the curve, local values on the first and last arc
  int firstArc_ = 1, lastArc_ = 1;
  struct Corner {
    double local, speed;  // the higher one of both sides
  };
  int corneredArc_ = 0;  // the corners inside this arc, as curves on folded surfaces have them
  std::vector<Corner> corners_;
  long evaluations_ = 0;
};

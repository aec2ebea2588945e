#pragma once

#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "VekCrvLimits.h"
#include "VekMathPoint.h"
#include "VekNearestOnSurfaces.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekGeoFactory;
class VekMultiSurface;
class VekPCurve;
class VekProjectionCrvSurGen;

// A stretch of a curve and what it is laid down on: one cell of a grid of surfaces.
struct VekLaidStretch {
  int iu = 0, iv = 0;
  double w[2] = {0, 0};                // on the curve
  double uv[2][2] = {{0, 0}, {0, 0}};  // ends, on the cell's surface
  VekMathPoint ends[2] = {};           // the same in space
  double distance = 0;                 // the largest between the curve and the surface
  bool isPlace = false;                // the whole stretch lies on one place, within the resolution: there is no curve
  std::shared_ptr<VekProjectionCrvSurGen> projection =
      nullptr;   // has the curve; null: it is a straight line of the parameters
  int rank = 0;  // among the projection's curves
};

// How one curve can be laid down on a grid of surfaces.
//
// Where the curve has feet of perpendiculars on the cells, these are taken, all branches of them. Elsewhere, beside the
// borders of the grid and over its sharp edges, it lies on the nearest border. What fits together end to end makes a
// way along the whole curve.
class VekLayDownPath {
 public:
  // Nothing farther than the distance is looked at.
  VekLayDownPath(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMultiSurface* surfaces,
                 VekCurve* curve, const VekCrvLimits& limits, double maxDistance, VekInterruptFunction interrupt);

  // The stretches in the order of the curve, none farther than the distance, each beginning where the last one ended.
  // Empty when there is no such way.
  std::vector<VekLaidStretch> Find(double distance) const;

  double GetStartDistance() { return Locate(limits_.GetLowParam(), nullptr).distance; }  // from the surfaces

 private:
  using Place = VekNearestPlace;
  void Collect(bool closestOnly);
  void ProjectOnCells(bool closestOnly);
  void Take(const std::shared_ptr<VekProjectionCrvSurGen>& projection, int iu, int iv);
  void ProjectOnCell(int iu, int iv, const VekCrvLimits& onCurve, bool closestOnly);
  std::vector<std::pair<double, double>> FindGaps() const;  // of the curve, where nothing is laid down yet
  void FillGaps();
  void FollowBorders(double from, double to);
  bool Connect(std::vector<Place>& places, const Place& to);
  void AddAlongBorder(const std::vector<Place>& places, size_t first, size_t last, int running);
  void AddBorderPiece(const std::vector<Place>& places, size_t first, size_t last);
  void Bridge();
  std::optional<VekLaidStretch> MakeBridge(const VekLaidStretch& a, const VekLaidStretch& b, bool isAlongBorder);
  Place Locate(double w, const Place* before) { return nearest_.Find(curve_, w, before); }
  VekMathPoint EvalCurve(double w) const;
  double GetLength(double from, double to) const;
  bool GoesOn(const VekLaidStretch& a, const VekLaidStretch& b) const;
  bool IsNextInOrder(const VekLaidStretch& a, const VekLaidStretch& b) const;

  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  VekMultiSurface* const surfaces_;
  VekCurve* const curve_;
  const VekCrvLimits limits_;
  const double maxDistance_, resolution_;
  const VekInterruptFunction interrupt_;
  VekNearestOnSurfaces nearest_;
  std::vector<VekLaidStretch> stretches_;
  bool isFar_ = false;  // a place of the curve is farther from the surfaces than the maximal distance
};

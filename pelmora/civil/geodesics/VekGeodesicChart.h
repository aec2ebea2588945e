#pragma once

#include <optional>

#include "VekMathVector.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"

class VekSurface;

// The parameter plane of a surface in lengths: counted from a place, and stretched so that a step of 1 is about 1 long
// on the surface, whatever its knots are. Searches and tolerances are the same for all surfaces there.
class VekGeodesicChart {
 public:
  static constexpr double kAlongNormal = 1e-6;  // a sine

  // The derivatives of the surface by the coordinates of the chart.
  struct Jet {
    VekMathVector Sx, Sy, Sxx, Sxy, Syy;
    double E, F, G, determinant;  // of the first fundamental form
  };

  struct Patch {
    int i, j;
    bool operator==(const Patch&) const = default;
  };

  VekGeodesicChart(const VekSurface& surface, const VekSurLimits& limits, const VekSurParam& origin);
  const VekSurface& GetSurface() const { return *surface_; }
  VekSurParam ToParam(const double xy[2]) const;
  void FromParam(const VekSurParam& param, double xy[2]) const;
  void GetDomain(double low[2], double high[2]) const;  // of the limits
  double GetUnit(int i) const { return unit_[i]; }      // of the chart, for 1 of u (0) or v (1)

  // False where the surface has no tangent plane. Given a patch, uses its equations, which continue smoothly beyond its
  // border.
  bool Eval(const double xy[2], Jet& jet) const;
  bool Eval(const double xy[2], const Patch& patch, Jet& jet) const;
  // Where an offset is too wide for the bends of its reference, it turns over: returns -1 there, else 1.
  int GetSide(const double xy[2]) const;
  // Whether the lowest or highest value of an unknown is one point of the surface, or a hair of an edge.
  bool IsPole(int k, int side) const { return isPole_[k][side]; }
  struct Pole {
    int k, side;               // the unknown that has one value there, and whether that is its highest
    double border, low, high;  // that value, and the range of the other unknown
  };
  std::optional<Pole> FindPole(const double xy[2], double distance) const;
  bool IsBesidePole(const double xy[2], double distance) const { return FindPole(xy, distance).has_value(); }
  // The normal at a place. Around a tip, no plane has all ways out: there it is the mean normal of the surface.
  VekMathVector GetNormal(const double xy[2], double distance) const;
  struct WayOut {
    int k;                  // the unknown that leaves its border
    double border;          // its value there
    VekMathVector tangent;  // into the surface
    double parting;         // its turn when the direction turns by 1 about the normal: less around a tip
  };
  // The ways out of a pole differ in the other unknown. Finds the one that leads in a direction, and moves the place
  // there, along the border. False for places that are farther than a distance from a pole, and when no way or all ways
  // fit alike.
  bool FindWayOut(const VekMathVector& direction, double distance, double xy[2], WayOut& out) const;
  // The patch into which a way leads from a place, and its rectangle within the limits.
  Patch FindPatch(const double xy[2], const double way[2]) const;
  // The patch into which a direction in space leads: of those that meet at a crease, the one in whose plane it lies.
  Patch FindPatch(const double xy[2], const VekMathVector& direction) const;
  void GetDomain(const Patch& patch, double low[2], double high[2]) const;
  // The coordinates of a vector of the tangent plane; of any other one, of its part there.
  static void Resolve(const Jet& jet, const VekMathVector& vector, double xy[2]);

 private:
  VekMathVector GetWayOut(const Pole& pole, double along) const;  // at a value of the other unknown

  const VekSurface* surface_;
  VekSurLimits limits_;
  double origin_[2], unit_[2];
  bool isPole_[2][2];  // by unknown and side
};

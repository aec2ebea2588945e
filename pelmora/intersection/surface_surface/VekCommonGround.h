#pragma once

#include <cmath>
#include <optional>
#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekMathIntervalND;
class VekSurSurPair;

// A line along x; or a circle from x to y, when it has a radius.
struct VekGroundLine {
  VekMathPoint origin;
  VekMathVector x, y;                    // of unit length
  double radius = 0, low = 0, high = 0;  // lengths on a line, else angles

  VekMathPoint Eval(double w) const {
    return origin + (radius > 0 ? (x * std::cos(w) + y * std::sin(w)) * radius : x * w);
  }
  VekMathVector EvalTangent(double w) const { return radius > 0 ? y * std::cos(w) - x * std::sin(w) : x; }
  double GetSpeed() const { return radius > 0 ? radius : 1; }
  // Where the nearest place is, without the limits; on a circle the turn nearest to their middle.
  double Locate(const VekMathPoint& place) const;
  VekMathPoint Project(const VekMathPoint& place) const { return Eval(Locate(place)); }  // the same place
  double DistanceTo(const VekMathPoint& place) const;
  bool Holds(const VekMathPoint& place, double near) const;  // whether it lies within the limits, or that near to them
  // Adds where an end of either one lies on the other and they don't meet beside it, in any of the known places.
  static void AddEnds(const VekGroundLine& a, const VekGroundLine& b, double near,
                      const std::vector<VekMathPoint>& known, std::vector<VekMathPoint>& places);
};

// The plane or ball on which two surfaces lie, or parts of them, as near as the resolution.
struct VekCommonGround {
  // Nothing for other surfaces, and for those that are folded.
  static std::optional<VekCommonGround> Find(const VekSurSurPair& pair, const VekMathIntervalND& part);
  // The plane in which a part of one of the surfaces lies.
  static std::optional<VekCommonGround> FindPlane(const VekSurSurPair& pair, const VekMathIntervalND& part, int side);
  bool Holds(const VekSurSurPair& pair, const VekMathIntervalND& part, int side);  // whether another part lies on it

  VekMathVector GetNormal(const VekMathPoint& place) const;
  double GetHeight(const VekMathPoint& place) const;
  VekMathPoint Project(const VekMathPoint& place) const { return place - GetNormal(place) * GetHeight(place); }
  double GetDirection(const VekMathPoint& place, const VekMathVector& way) const;  // as an angle around the normal
  // The line or circle through places on it; false where there is none.
  bool FitLine(const std::vector<VekMathPoint>& places, VekGroundLine& line) const;
  // Adds where two lines meet, without their limits; false where they are nearly one. Two places that are one within
  // the resolution, and those that come as near without meeting, are a contact, half way between both.
  bool FindMeetings(const VekGroundLine& a, const VekGroundLine& b, std::vector<VekMathPoint>& places) const;

  static constexpr double kExact = 0.01;  // in resolutions: how well planes, lines and circles stand for surfaces
  // The same for the borders. On a ball they are circles by rounding only, when it was imported.
  double GetMostAside() const { return (radius > 0 ? 0.5 : kExact) * resolution; }
  double resolution;
  VekMathPoint origin;         // the centre of a ball
  VekMathVector x, y, normal;  // of a plane; on a ball just three directions
  double radius = 0;           // 0 for a plane
  bool isUpright[2];           // whether the surfaces' normals are those of the ground

 private:
  static VekCommonGround GetTangentPlane(const VekSurSurPair& pair, const VekMathIntervalND& part, int side);
  bool FitBall(const VekSurSurPair& pair, const VekMathIntervalND& part);
  double MeasureHeight(const VekSurSurPair& pair, const VekMathIntervalND& part, int side, double most);
  bool FindMeetingsOnBall(const VekGroundLine& a, const VekGroundLine& b, std::vector<VekMathPoint>& places) const;
};

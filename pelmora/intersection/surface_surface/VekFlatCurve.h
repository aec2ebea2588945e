#pragma once

#include <cmath>
#include <vector>

// A place or way in a plane.
struct VekFlat {
  double x, y;

  double DistanceTo(VekFlat other) const { return std::hypot(x - other.x, y - other.y); }
};
inline VekFlat operator+(VekFlat a, VekFlat b) { return {a.x + b.x, a.y + b.y}; }
inline VekFlat operator-(VekFlat a, VekFlat b) { return {a.x - b.x, a.y - b.y}; }
inline VekFlat operator*(VekFlat a, double f) { return {a.x * f, a.y * f}; }
inline double Dot(VekFlat a, VekFlat b) { return a.x * b.x + a.y * b.y; }
inline double Cross(VekFlat a, VekFlat b) { return a.x * b.y - a.y * b.x; }
inline double Norm(VekFlat a) { return std::hypot(a.x, a.y); }

// A line: origin + w way; or a circle, when it has a radius: origin + radius (cos w, sense sin w), with the sense in
// way.y.
struct VekFlatCurve {
  VekFlat origin, way{0, 1};
  double radius = 0, low, high;  // of w

  VekFlat Eval(double w) const {
    return radius > 0 ? origin + VekFlat{std::cos(w), way.y * std::sin(w)} * radius : origin + way * w;
  }
  // Where the nearest place is, without the limits; on a circle the turn nearest to their middle.
  double Locate(VekFlat place) const;
  VekFlat Project(VekFlat place) const { return Eval(Locate(place)); }  // the same place
  double DistanceTo(VekFlat place) const { return place.DistanceTo(Project(place)); }
  bool Holds(VekFlat place, double near) const;  // whether it lies within the limits, or that near to them
};

// Adds where both meet, without their limits; false where they are nearly one. Two places that are one within the
// resolution, and those that come as near without meeting, are a contact, half way between both.
bool VekFindFlatMeetings(const VekFlatCurve& a, const VekFlatCurve& b, double resolution, std::vector<VekFlat>& places);
// Adds where an end of the first one lies on the other and they don't meet beside it, in any of the known places.
void VekAddFlatEnds(const VekFlatCurve& a, const VekFlatCurve& b, double resolution, const std::vector<VekFlat>& known,
                    std::vector<VekFlat>& places);

#pragma once

#include <memory>
#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekGeoFactory;
class VekPCurve;
class VekSurSurPair;

// Two curves side by side, one on each of two surfaces, about where these meet. A station lies on both: the places at
// which one plane across the first curve meets them. It is counted from 0 to 1 over the first curve, and may lie
// outside.
class VekGuidePair {
 public:
  static constexpr int kSamples = 50;  // steps from station 0 to 1 in which what holds all along is tried

  struct Station {
    double x[4];  // on both surfaces
    VekMathPoint middle;
    VekMathVector along;  // unit, in the sense of growing stations
    double apart;         // from curve to curve
  };
  // `bounds`: from and to on the first curve, then on the second; a range may run downwards. The curves are borrowed.
  VekGuidePair(const VekPCurve* const curves[2], const double bounds[4]);

  bool RunSideBySide() const { return !matches_.empty(); }  // every plane met the second curve
  bool GetStation(double t, Station& station) const;
  double FindStation(const VekMathPoint& point) const;  // whose plane passes through the point; the nearest one
  double FindStation(const VekMathPoint& point, double near) const;
  void GetParams(double t, double params[2]) const;
  double GetLength() const { return length_; }
  // So many even parts of the first curve are nearly straight, but for corners. Never fewer than 64.
  int GetStraightParts() const { return intervals_; }
  const VekPCurve* GetCurve(int side) const { return curves_[side]; }
  double GetBound(int side, int end) const { return bounds_[side][end]; }
  const double* GetBounds() const { return &bounds_[0][0]; }  // all four
  // Stations between 0 and 1 in every arc of the curves and in every patch that they cross; none where one formula
  // holds all along. Even stations may miss short ones.
  std::vector<double> FindInArcs() const;
  // Stations between 0 and 1 at which one of the curves may bend.
  std::vector<double> FindBreaks() const;

 private:
  struct Place {
    VekMathPoint point;
    VekMathVector speed;
  };
  Place FindPlace(double t) const;                     // on the first curve
  std::vector<Place> FindPlaces(int intervals) const;  // for even stations
  bool FindMatches(const std::vector<Place>& places, size_t step);
  double FindStationOfSecond(double param) const;
  double ForetellWay(const Place& place, double step, double param) const;
  bool Follow(double from, double to, double& param) const;
  bool Match(const Place& place, double& param) const;
  bool Match(const VekMathPoint& point, const VekMathVector& along, double& param) const;

  const VekPCurve* const curves_[2];
  double bounds_[2][2];
  std::vector<double> matches_;       // on the second curve, for even stations
  int intervals_ = 0;                 // between them
  std::vector<VekMathPoint> points_;  // of these or closer stations on the first one
  double length_ = 0;
};

// Guides that are straight in the parameters of both surfaces, between two places (u1, v1, u2, v2). The lines go with
// this object.
class VekStraightGuides {
 public:
  VekStraightGuides(const VekSurSurPair& pair, const double* from, const double* to);
  ~VekStraightGuides();
  VekStraightGuides(const VekStraightGuides&) = delete;
  const VekGuidePair* Get() const { return guides_.get(); }  // null where one has no length, or they part

 private:
  VekGeoFactory* const factory_;
  VekPCurve* lines_[2] = {nullptr, nullptr};
  std::unique_ptr<VekGuidePair> guides_;
};

#pragma once

#include <memory>
#include <vector>

#include "VekMathPoint.h"
#include "VekProfilePieces.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathAttrList;
class VekMathSetOfPointsND;

// Finds the places near a point on the surface that a profile sweeps by one motion: a turn about the third direction of
// a frame, by an angle, or a shift along it, by a length. The places that a point is perpendicular above lie on the
// same profile parameters whatever the motion, so that one variable is searched, and the borders of the motion as
// curves.
class VekSweptSearch {
 public:
  struct Place {
    double t, w;      // global value on the profile, motion
    bool isInterior;  // the point is perpendicular above it: it was not moved onto the limits
  };

  // The profile outlives this object.
  VekSweptSearch(const VekCurve& profile, const VekMathAxis& frame, bool isTurned,
                 VekSoftwareConfiguration* configuration, const VekTolerance& tolerance);

  void SetLimits(double t0, double t1, double w0, double w1);
  void SetPoint(const VekMathPoint& point);

  // The nearest place within a distance; false when there is none.
  bool FindNearest(double reach, Place& nearest);
  // Every place that is nearer than its neighbours, within a distance.
  void FindMinima(double reach, std::vector<Place>& minima);
  // Every foot of a perpendicular. One that lies beyond a limit by no more than a length is moved onto the limit.
  void FindFeet(double length, std::vector<Place>& feet);
  // The other parameters of places on a seam. A place that represents a whole parallel is reported at both ends of it
  // if `atEnds`.
  void AddTwins(bool atEnds, std::vector<Place>& places) const;

 private:
  using Piece = VekProfilePieces::Piece;
  using Arc = VekProfilePieces::Arc;
  enum Target { Sweep, LowBorder, HighBorder };  // the whole surface, or the profile at an end of the motion
  enum Position { Inside, Outside, Across };     // where feet lie against the limits of the motion
  struct Candidate {
    double squareDistance;
    int run, piece;  // -1: the whole run
    bool operator<(const Candidate& other) const { return squareDistance > other.squareDistance; }
  };
  struct Minimum {
    double t, value;
  };

  bool GetInterval(const Arc& arc, const Piece& piece, double& low, double& high) const;
  double GetGlobal(const Arc& arc, double t) const;               // exactly the end of the limits where it is one
  double GetSquareDistance(const VekMathInterval* ranges) const;  // at least this, whatever the motion
  Position GetPosition(const Piece& piece) const;
  double GetMotion(const Piece& piece, double t) const;  // that brings a place of the profile nearest to the point
  // The motion to a foot on the point's side of the axis, or on the other one (-1). False when it leaves the limits by
  // more than a length at the point.
  bool FitMotion(const Piece& piece, double t, int side, double length, double& w) const;
  double GetExcess(double w) const;  // how far beyond the limits, signed; 0 inside
  double GetLimited(double w) const;
  double GetTolerance(double length) const;  // of a motion, for a length at the point
  bool IsOnAxis(const Piece& piece, double t) const;
  // How far the point is from the normal of the section; `side` -1: on the other side of the axis. `angle`: between the
  // normal and the way to the point, with a sign.
  double GetSlip(const Piece& piece, double t, int side = 1, double* speed = nullptr, double* angle = nullptr) const;
  bool IsClosed() const;
  double GetToldEnd(double t) const;
  double GetDistance(double t, double w) const;
  bool ComesFirst(const Place& place, const Place& other) const;
  bool IsOneValley(const Place& a, const Place& b) const;  // all that lies between them is as far

  // Minima over a part of a piece, the ends included, no farther than the square root of `limit`.
  void Minimize(const Piece& piece, Target target, double low, double high, double limit, std::vector<Minimum>& minima);
  void FindArcsWithin(double reach, int run);  // in order
  void AddMinima(Target target, double reach, std::vector<Place>& places);
  // Whether a place on a border that is least along it has nearer ones beside it.
  bool IsNearerInside(const Piece& piece, double t, Target border) const;
  void AddFeet(int side, double length, std::vector<Place>& feet);
  // False where every place is a foot.
  bool FindRoots(const Piece& piece, int side, double low, double high, VekMathSetOfPointsND& roots) const;
  // `before`: the angle at the end of the piece before, 0 for none.
  void AddEndRoot(const Arc& arc, const Piece& piece, int side, double t, double limit, double length, double before,
                  VekMathSetOfPointsND& roots) const;
  void AddTip(std::vector<Place>& feet);

  const VekCurve& profile_;
  const VekMathAxis frame_;
  const bool isTurned_;
  VekConfigurationRef configuration_;
  const VekTolerance& tolerance_;

  std::unique_ptr<VekProfilePieces> pieces_;
  double piecesLow_ = 0, piecesHigh_ = 0;  // the part of the profile that was cut
  double t0_ = 0, t1_ = 0, w0_ = 0, w1_ = 0;
  bool isWhole_ = false;  // a full turn

  double p_[3];               // the point in the frame
  double r_ = 0, angle_ = 0;  // from the axis, about it
  double noise_ = 0;          // of coordinates as large as the point's
  bool fixesEnds_;            // feet at the ends of a turned profile are measured in space, and tips have some
  bool isOnAxis_ = false;     // every turn of the profile is equally far

  std::vector<Candidate> candidates_, beside_;  // kept: a run allocates nothing
  std::vector<int> near_;
  std::vector<Minimum> minima_;
};

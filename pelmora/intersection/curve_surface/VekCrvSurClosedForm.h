#pragma once

#include <span>

class VekCrvLimits;
class VekCurve;
class VekSurLimits;
class VekSurface;
struct VekQuartic;

// Where a line or a circle meets a plane, cylinder, cone, sphere or torus, without a search.
//
// Along the curve the equation of the surface is a polynomial of degree 4 at most. Its roots are the crossings, its
// turning points show whether the curve comes near without one. Only certain results are reported: curves that run
// along the surface, or pass a pole or a border within the tolerance, are left to the search.
class VekCrvSurClosedForm {
 public:
  struct Place {
    double w;         // of the curve
    double uv[2];     // of the surface
    double distance;  // between both
    double speed;     // of the curve
  };
  // A stretch of the curve that lies on the surface, straight in (w, u, v).
  struct Stretch {
    double ends[2][3];
  };
  // Returns false when the search has to decide.
  bool Solve(const VekCurve& curve, const VekCrvLimits& limits, const VekSurface& surface, const VekSurLimits& area,
             double tolerance);

  std::span<const Stretch> GetStretches() const { return {stretches_, static_cast<size_t>(stretchCount_)}; }
  const Place* begin() const { return places_; }
  const Place* end() const { return places_ + count_; }  // places on seams come once for each side

 private:
  struct Shape;
  struct Track;
  struct Level;
  struct Piece;
  enum class Turn { kUnclear, kApart, kTouch };
  struct Part {  // of the curve, straight in the parameter plane: two lengths and the natural values there
    double at[2], natural[2][2];
  };
  // A straight way in the parameter plane, and which share of it is inside the limits.
  struct Way {
    double uv[2][2], steps[2];  // its ends, and the way from one to the other
    double from = 0, to = 1;
    double widest[2] = {0, 1};  // the share that may be inside, within the tolerance
    bool isInside = true;       // some of it may be
  };
  bool TakeWhole(const Shape& shape, const Track& track);
  bool AddPart(const Shape& shape, const Track& track, const Part& part);
  bool CutToLimits(const Shape& shape, double length, Way& way) const;
  bool AddWay(const Shape& shape, const Track& track, const Part& part, const Way& way);
  bool IsBesideRuling(const Shape& shape, const Track& track, Part& part) const;
  bool TakeApex(const Shape& shape, const Track& track);
  bool TakeEnd(const Shape& shape, const Track& track, bool isHigh);
  static bool MakeEquation(const Shape& shape, const Piece& piece, VekQuartic& equation, double& factor);
  bool TakePiece(const Shape& shape, const Track& track, double from, double to);
  Turn TakeTurn(const Shape& shape, const Track& track, double at);
  bool TakeCrossing(const Shape& shape, const Track& track, double at);
  bool AddPlace(const Shape& shape, const Track& track, double at, const Level& level, double reach, bool isTouch);

  static constexpr int kMost = 20;
  Place places_[kMost];
  int count_ = 0;
  static constexpr int kMostStretches = 12;
  Stretch stretches_[kMostStretches];
  int stretchCount_ = 0;
  double tolerance_ = 0;
  bool isNearEnd_[2] = {false, false};
  bool touchesAtEnd_[2] = {false, false};
  double crossingAtEnd_[2] = {0, 0};  // which the curve has at its end, or would have just beyond it
};

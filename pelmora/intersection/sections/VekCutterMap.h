#pragma once

#include <array>
#include <cmath>

#include "VekMathAxis.h"
#include "VekNurbsShape.h"
#include "VekSurface.h"

// The parameters of places on the surface that cuts: a plane, cylinder, cone, ball or ring.
//
// All but the plane are turned around an axis. One parameter is the angle around it, in which poles of balls and tips
// of cones have none of their own: the first one, but of turned lines and some imported surfaces. The other one runs
// along a straight line or a circle beside the axis.
class VekCutterMap {
 public:
  using Place = std::array<double, 2>;
  struct Motion {  // through a place: derivatives by the parameter of a curve
    VekMathPoint at;
    VekMathVector way, bend;
  };
  struct Jet {
    Place at, way, bend;
  };

  // `shape`: that of a NURBS surface which is one of these but for rounding; it must outlive the map.
  explicit VekCutterMap(const VekSurface& surface, const VekNurbsShape* shape = nullptr);
  Place GetParams(const VekMathPoint& at) const { return Derive({at, {}, {}}).at; }  // of the nearest place
  // `isEnd`: where the speed of the parameters leaps, the motion ends there, and doesn't begin.
  Jet Derive(const Motion& motion, bool isEnd = false) const;
  // In a pole, where a curve begins or ends: with the angle at which it leaves or arrives.
  Jet DeriveInPole(const Motion& motion, bool isStart) const;
  bool HasPoles() const { return hasPoles_; }
  size_t GetAround() const { return around_; }              // the parameter that is the angle
  double GetPeriod(size_t d) const { return periods_[d]; }  // of a parameter; 0: none
  // How far a place is from the axis, where that meets the surface in poles; endless on other surfaces.
  double GetWayToPole(const VekMathPoint& at) const;
  // How far a straight way leads until it is nearest to the axis.
  double GetStepToAxis(const VekMathPoint& at, const VekMathVector& unitWay) const;

 private:
  using Number = VekParameterLaw::Number;
  static Number GetLength(const Number& a, const Number& b);
  std::array<Number, 3> GetHeights(const Motion& motion) const;  // along the directions of the frame
  Jet Finish(const Number& angle, const Number& radius, const Number& height, bool isEnd) const;
  static Number Turn(const Number& x) { return {-x.x, -x.first, -x.second}; }
  Jet Scale(const Number& first, const Number& second, bool isEnd) const;

  enum { Flat, Straight, Round } profile_ = Flat;
  VekMathPoint origin_;
  VekMathVector directions_[3];
  double radius_ = 0;     // of the centre of a round profile
  double slope_[2] = {};  // of a straight profile, away from the axis and along it
  bool hasPoles_ = false;
  double tip_ = -INFINITY;  // the height of that of a cone, 0; beyond it lies its other half
  size_t around_ = 0;
  VekSurNaturalMap maps_[2];
  const VekParameterLaw* laws_ = nullptr;  // in place of these: of a NURBS surface
  Place periods_{};
};

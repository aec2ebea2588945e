#pragma once

#include <span>
#include <vector>

struct VekBSpline;

// How a parameter runs along an angle or a length: quintics between places, and straight on beyond its ends. An angle
// begins again after a turn.
class VekParameterLaw {
 public:
  struct Number {  // with its derivatives
    double x = 0, first = 0, second = 0;
  };
  static Number GetAngle(const Number& x, const Number& y);  // at which a place is seen from the origin

  enum Measure {
    Height,  // the first coordinate
    Angle,   // at which the line is seen from the origin, less than a turn
    Turn,    // the same, which may begin again
  };
  // The parameter of a rational line: a spline of two coordinates, times the weight, and of that. `rows`: the control
  // points of its arcs. `unit`: the length of a unit of the measure; the law is exact to 1/100 of the resolution. False
  // where the line turns back, and beyond a turn.
  bool Follow(const VekBSpline& line, std::span<const double> rows, Measure measure, double unit, double resolution);
  void SetEvenTurn(double from, double to, double first, double last);  // angles, and the parameters there
  void Shift(double by);                                 // the angle or length of each place grows by that
  double GetLow() const { return spans_.front().from; }  // where the line begins, by the measure
  // The parameter, with its derivatives by the angle or length. Where these leap, those above the place count, or with
  // `side` below 0 those below it.
  Number Eval(double at, double side = 0) const;
  double GetPeriod() const { return period_; }  // of the parameter; 0: none

 private:
  struct Node {
    double at;
    Number param;
  };
  struct Span {
    double from, to, c[6];
    double GetSlope(double s) const {  // so far behind its start
      return c[1] + s * (2 * c[2] + s * (3 * c[3] + s * (4 * c[4] + s * 5 * c[5])));
    }
  };
  class Arc;
  bool Add(const Arc& arc, const Node& a, const Node& b, std::span<const double> between, double least, int halvings);

  std::vector<Span> spans_;
  double turn_ = 0, period_ = 0;
};

#pragma once

#include <vector>

// The curve in which a plane cuts a surface, as a graph over one parameter t of that surface: v and both parameters of
// the plane are functions of t in closed form.
class VekPlaneSection {
 public:
  struct Stretch {
    double start, end;
  };
  struct Parts {
    std::vector<Stretch> stretches;
    std::vector<double> touches;  // single places inside, apart from the stretches
    bool hasNeighbour = false;    // another part lies just outside
  };
  // Of v and of the plane's parameters x and y; with how far beyond still counts as inside, and as just outside.
  struct Bounds {
    double low[3], high[3], margin[3], neighbourhood[3];
    double neighbourhoodOfEnds;  // in t
  };
  virtual ~VekPlaneSection() = default;

  virtual void Eval(double t, double* values, double* slopes) const = 0;  // of v, x and y; slopes may be null
  Parts FindParts(double low, double high, const Bounds& bounds) const;

 protected:
  // Appends where the section may enter or leave the bounds, or touch them from outside.
  virtual void FindCuts(double low, double high, const Bounds& bounds, std::vector<double>& cuts) const = 0;

 private:
  bool IsInside(double t, const Bounds& bounds, const double margin[3]) const;
};

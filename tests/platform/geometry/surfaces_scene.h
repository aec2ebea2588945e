#pragma once

#include <functional>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekNurbsBiparData.h"

class VekGeoFactory;
class VekMathSetOfPointsND;
class VekSurface;

// One surface of every kind, and of every situation that surfaces get into (closed, collapsed border, knots), in a new
// container of its own. All lengths are multiples of the scale.
class SurfaceScene {
 public:
  explicit SurfaceScene(double scale = 1);
  ~SurfaceScene();
  SurfaceScene(const SurfaceScene&) = delete;
  SurfaceScene& operator=(const SurfaceScene&) = delete;

  struct Entry {
    std::string name;
    VekSurface* surface;
  };
  std::vector<Entry> entries;
  VekSurface* operator[](const std::string& name) const;  // fails the test when there is none
  VekGeoFactory* factory;
  double scale;

 private:
  void Add(const char* name, VekSurface* surface);
  void AddCanonical();
  void AddNurbs();
  void AddSwept();
  void AddSections();
  void AddWrappers();
};

// A frame in general position.
VekMathAxis TiltedFrame(double scale = 1, bool isLeftHanded = false);
// A wavy surface over the knots.
VekNurbsBiparData MakeWaves(const VekKnotVector& u, const VekKnotVector& v, bool isRational, double scale = 1);

// The four sets that describe sections, from a function that gives the row at a parameter, with derivatives by
// high-order differences of that function.
struct Rows {
  Rows(const std::vector<double>& at, int columns, const std::function<void(double t, double* row)>& f);
  ~Rows();
  VekMathSetOfPointsND *params, *values, *d1, *d2;
};

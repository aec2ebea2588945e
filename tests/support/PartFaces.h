#pragma once

#include <array>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "VekMathAxis.h"
#include "VekMathPoint.h"

class VekGeoFactory;
class VekKnotVector;
class VekSurface;

// A face with its exact shape: the signed distance from it, which knows nothing of the library's own geometry.
struct PartFace {
  VekSurface* surface;
  std::function<double(const VekMathPoint&)> distance;
  int out;  // the side of the surface on which distances are positive
};

// The faces of a part, made as a caller makes them. The same part can be turned, scaled, and given as NURBS. Lengths
// and places are those of the drawing; angles run from 0.
class PartFaces {
 public:
  enum Kind { kOwn, kNurbs, kNurbsFrom0To1 };  // of surface: plane, cylinder ...; with knots of model size; from 0 to 1
  PartFaces(VekGeoFactory* factory, double scale, bool isTurned, Kind kind);
  const PartFace& operator[](const std::string& name) const { return faces_.at(name); }
  const std::map<std::string, PartFace>& GetAll() const { return faces_; }

  // Two sides of 2a and 2b along u and v.
  void AddPlane(const std::string& name, const VekMathVector& centre, const VekMathVector& u, const VekMathVector& v,
                double a, double b);
  // About the line from a place along z. The radius is r0 there, and r1 at the height; the circles begin at x.
  void AddRound(const std::string& name, const VekMathVector& from, const VekMathVector& z, const VekMathVector& x,
                double r0, double r1, double height);
  // A free-form surface over a rectangle of 2a and 2b about the origin, whose poles have these heights.
  void AddLid(const std::string& name, double a, double b, const std::function<double(double, double)>& height);

 private:
  VekMathVector To(const VekMathVector& drawn) const;  // a direction
  VekMathPoint At(const VekMathVector& drawn) const { return frame_.GetOrigin() + To(drawn) * scale_; }
  VekKnotVector MakeKnots(int degree, int spans, int inner, double length) const;
  void Add(const std::string& name, VekSurface* surface, std::function<double(const VekMathPoint&)> distance);

  VekGeoFactory* const factory_;
  const double scale_;
  const Kind kind_;
  const VekMathAxis frame_;
  std::map<std::string, PartFace> faces_;
};

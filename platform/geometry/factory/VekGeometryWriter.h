#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "PelmoraExport.h"

class VekCrvLimits;
class VekCrvParam;
class VekGeometry;
class VekGeometrySink;
class VekKnotVector;
class VekMathFunctionX;
class VekMathPoint;
class VekMathSetOfPointsND;
class VekMathTransformation;
class VekMathVector;
class VekSurLimits;
class VekSurParam;

// Takes the defining data of an object, one value after the other, each with its meaning. The same calls save it, copy
// it, move or scale the copy, compare two objects and print them.
class PELMORA_EXPORT VekGeometryWriter {
 public:
  // How a number changes when the model is scaled by f: it is multiplied by f to this power.
  enum Dimension { kRatio = 0, kLength = 1, kPerLength = -1 };  // any other integer is as good

  explicit VekGeometryWriter(VekGeometrySink& sink) : sink_(sink) {}

  void Int(int value);  // counts, flags, kinds; 32 bits
  void Side(int side);  // 1 where the normal of a surface points, else -1: a mirror turns normals over
  void Number(double value, int dimension = kRatio);
  void Numbers(const double* values, int count, int dimension);  // without the count: write it when it is not known
  void SignedNumber(double value,
                    int dimension);  // changes its sign when the model is mirrored (offset along a normal)
  void Range(double low, double high, int dimension = kLength);  // maximal limits: compared only on request
  // What was 1 when the object was made, and grows with the model. Laws don't: who uses one needs this unit to read it.
  // Never compared.
  void LawUnit(double unit);
  void Point(const VekMathPoint&);                            // a place: moved
  void Vector(const VekMathVector&, int dimension = kRatio);  // a direction: turned, length by its dimension
  void Map(const VekMathTransformation&);                     // of places that move with the model
  void Points(const double* xyz, int count);
  void Vectors(const double* xyz, int count, int dimension);
  void Knots(const VekKnotVector&);                           // whole: degree, multiplicities, offsets, initial degree
  void PointSet(const VekMathSetOfPointsND&, int dimension);  // numbers of one dimension; for places in space: Points
  void Reference(const VekGeometry*);                         // null allowed; must have been made before
  void Param(const VekCrvParam&);                             // on a curve referred to before
  void Param(const VekSurParam&);
  void Limits(const VekCrvLimits&);
  void Limits(const VekSurLimits&);
  // A function over [low, high], in which a spline replaces it when it has no form in files. `dimension` is that of its
  // value; its variable is a length by default. Null allowed.
  void Function(const VekMathFunctionX*, int dimension, double low, double high, int variableDimension = kLength);

 private:
  VekGeometrySink& sink_;
};

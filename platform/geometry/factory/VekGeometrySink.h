#pragma once

class VekGeometry;
class VekMathFunctionX;

// Turns the values of a VekGeometryWriter into bytes, a comparison or a text. Dimensions have the meaning given there.
class VekGeometrySink {
 public:
  // kOdd changes its sign with a mirror; kRange: two ends of maximal limits; kUnit: how other data are read
  enum Sense { kPlain, kOdd, kRange, kUnit };
  virtual void Ints(const int* values, int count) = 0;
  virtual void Side(int side) { Ints(&side, 1); }  // changes its sign with a mirror
  virtual void Numbers(const double* values, int count, int dimension, Sense sense) = 0;
  virtual void Points(const double* xyz, int count) = 0;
  virtual void Vectors(const double* xyz, int count, int dimension) = 0;
  virtual void Reference(const VekGeometry* object) = 0;
  virtual void Function(const VekMathFunctionX* function, int dimension, int variableDimension, double low,
                        double high) = 0;

 protected:
  ~VekGeometrySink() = default;
};

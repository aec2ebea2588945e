#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "VekGeometrySink.h"
#include "VekMathFunctionX.h"
#include "VekMathTransformation.h"

class VekTolerance;

// A similarity of space: the relation of a copy to its original. All parameters and lengths grow by the ratio.
struct VekSimilarity {
  VekMathTransformation map;
  double ratio = 1;
  int sense = 1;                      // -1 for a mirror
  bool isIdentity = true;             // nothing is computed then: every bit stays
  double Power(int dimension) const;  // ratio ^ dimension
};

// Turns defining data into the bytes that a VekGeometryReader reads.
class VekByteSink : public VekGeometrySink {
 public:
  explicit VekByteSink(const VekTolerance& tolerance) : tolerance_(tolerance) {}
  std::vector<uint8_t> bytes;
  VekSimilarity image;
  // If set, functions are copied into it as they are, whether or not they have a form in files.
  std::vector<std::unique_ptr<VekMathFunctionX>>* functions = nullptr;

  void Put(const void* data, size_t length);
  template <class T>
  void Put(T value) {
    Put(&value, sizeof value);
  }
  void Ints(const int* values, int count) override;
  void Side(int side) override { Put(side * image.sense); }
  void Numbers(const double* values, int count, int dimension, Sense sense) override;
  void Points(const double* xyz, int count) override;
  void Vectors(const double* xyz, int count, int dimension) override;
  void Reference(const VekGeometry* object) override;
  void Function(const VekMathFunctionX* function, int dimension, int variableDimension, double low,
                double high) override;

 protected:
  virtual uint32_t GetRecordTag(const VekGeometry* object) = 0;  // object not null
  ~VekByteSink() = default;

 private:
  const VekTolerance& tolerance_;
};

// A C2 chain of quintics that agrees with the function within the tolerance, its derivatives to the second included at
// the joints. For functions without a form in files.
std::unique_ptr<VekMathFunctionX> VekApproximateByQuintics(const VekMathFunctionX& function, double low, double high,
                                                           double tolerance);

#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "VekGeometry.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekGeometrySource;
class VekKnotVector;
class VekMathFunctionX;
class VekMathSetOfPointsND;
class VekMathTransformation;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// Reads the data that a VekGeometryWriter has written, in the same order. The data may come from a damaged file: every
// call stays inside the record, numbers are finite, counts fit into the bytes left, references lead to earlier objects
// of the type asked for. Any failure raises VekGeometricObjectsInputError with place, tag and reason.
class PELMORA_EXPORT VekGeometryReader {
 public:
  explicit VekGeometryReader(VekGeometrySource& source) : source_(source) {}

  int GetVersion() const;  // of the data of this object
  VekGeoFactory* GetFactory() const;
  const VekTolerance& GetToleranceObject() const;

  int Int();
  int Int(int least, int most);           // fails outside
  int Count(int least, size_t itemSize);  // a number of items that follow, each of at least so many bytes
  double Number();
  void Numbers(double* values, int count);
  std::vector<double> Numbers(int count);
  double SignedNumber() { return Number(); }
  std::pair<double, double> Range();  // in increasing order
  VekMathPoint Point();
  VekMathVector Vector();
  // `hasFrame`: false for data from before maps were written with their frame.
  VekMathTransformation Map(bool hasFrame = true);
  std::unique_ptr<VekKnotVector> Knots();
  std::unique_ptr<VekMathSetOfPointsND> PointSet();
  VekGeometry* Reference(unsigned type, bool nullAllowed = false);
  template <class T>
  T* Reference(bool nullAllowed = false) {
    return static_cast<T*>(Reference(T::kType, nullAllowed));
  }
  VekCrvParam Param(const VekCurve*);
  VekSurParam Param(const VekSurface*);
  VekCrvLimits Limits(const VekCurve*);
  VekSurLimits Limits(const VekSurface*);
  std::unique_ptr<VekMathFunctionX> Function(bool nullAllowed = false);

  void Require(bool sound, const char* reason) {
    if (!sound) Fail(reason);
  }
  // Fails when directions that were at right angles no longer are.
  void RequireRightAngle(const VekMathVector& first, const VekMathVector& second);
  [[noreturn]] void Fail(const char* reason);

  template <class T, class... Data>
  T* Make(Data&&... data) {  // the object that is read; it goes again should anything fail before it is returned
    T* object = new (GetFactory()) T(GetFactory(), std::forward<Data>(data)...);
    Remember(object);
    return object;
  }

 private:
  void Remember(VekGeometry* object);
  VekGeometrySource& source_;
};

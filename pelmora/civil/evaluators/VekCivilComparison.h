#pragma once

#include <algorithm>
#include <cmath>

#include "VekMathComparison.h"
#include "VekMathPoint2D.h"
#include "VekOzmOutput.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"

// How the curves of a replay are compared with the recorded ones. What was computed at another scale of the model, or
// far from the origin, differs by rounding.
struct VekCivilComparison {
  const VekTolerance& tolerance;
  const char* curve;  // begins every message
  VekOzmOutput* out;  // null: nothing is printed

  using Str = VekUnicodeString;

  // A value that has the dimension of a length.
  bool Length(const char* name, double a, double b) const {
    return VekIsEqual(a, b, std::max(tolerance.Epsg(), std::fabs(a) * kRounding)) ||
           Tell(name, name, VekGeoOpDebug::StringFromDouble(a), VekGeoOpDebug::StringFromDouble(b));
  }
  // Any other value: a coefficient, a curvature.
  bool Value(const char* name, const char* label, double a, double b) const {
    return VekIsEqual(a, b, std::fabs(a) * kRounding) ||
           Tell(name, label, VekGeoOpDebug::StringFromDouble(a, VekGeoOpDebug::_ScaleUnknown),
                VekGeoOpDebug::StringFromDouble(b, VekGeoOpDebug::_ScaleUnknown));
  }
  bool Place(const char* name, const VekMathPoint2D& a, const VekMathPoint2D& b) const {
    const double size = std::hypot(a[0], a[1]);
    return a.DistanceTo(b) <= std::max(tolerance.Epsg(), size * kRounding) ||
           Tell(name, name, VekGeoOpDebug::StringFromMathPoint2D(a), VekGeoOpDebug::StringFromMathPoint2D(b));
  }
  bool Direction(const char* name, const VekMathVector2D& a, const VekMathVector2D& b) const {
    return (a * b > 0 && std::fabs(a ^ b) <= tolerance.AngleEpsilon()) ||
           Tell(name, "dir", VekGeoOpDebug::StringFromDirection2D(a), VekGeoOpDebug::StringFromDirection2D(b));
  }
  bool Tell(const char* name, const char* label, const Str& a, const Str& b) const {
    if (out)
      *out << curve << " evaluator " << name << " validation failed\n  Out " << label << ": " << a << "\n  Ref "
           << label << ": " << b << "\n";
    return false;
  }

  // The allowed error of a value after it was solved for again.
  static constexpr double kRounding = 1e-11;
};

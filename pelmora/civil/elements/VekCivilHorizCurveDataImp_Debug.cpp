// The dumps of horizontal elements.

#include <algorithm>
#include <cmath>

#include "VekCivilHorizCurveDataImp.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"

using Str = VekGeoOpDebug;

// The value of the status is the position in the table, so the texts must stay in the order of the
// enumeration. A value below 0 or above 5 gives "ERROR".
VekUnicodeString VekCivilHorizCurveDataImp::StringFromParamValue(CheckParamValue status) {
  static const char* const kTexts[] = {"IsOK", "OutOfDomain", "NotEnoughParam", "IsAPoint", "Inconsistent", "Issue"};
  return status >= 0 && status < static_cast<int>(std::size(kTexts)) ? kTexts[status] : "ERROR";
}

// Only values that were given are checked, since one that was left out has nothing to compare. The
// first mismatch ends the loop.
bool VekCivilHorizCurveDataImp::ValidateCivilCurveData(const VekTolerance& tolerance,
                                                       const VekCivilHorizCurveDataImp* data) {
  if (!data) return false;
  for (int i = 0; i < VekCivilHorizParamSet::kParams; ++i)
    if (data->inputs_[i].IsValueSet() && !data->computed_[i].ValidateParam(data->inputs_[i], tolerance, false, nullptr))
      return false;
  return true;
}

// The cast is not checked, so the other element must be a horizontal one. Both ends of the domain
// take part.
bool VekCivilHorizCurveDataImp::CompareInt(const VekCivilCurveDataImp& other, VekOzmOutput* out) const {
  return CompareComputedParams(static_cast<const VekCivilHorizCurveDataImp*>(&other), true, true, out);
}

// Compares results only: the five computed values and the domain. Inputs, status and placement may
// differ without changing the answer.
bool VekCivilHorizCurveDataImp::CompareComputedParams(const VekCivilHorizCurveDataImp* reference, bool compareStart,
                                                      bool compareEnd, VekOzmOutput* out) const {
  if (!reference) return false;
  const VekTolerance& tolerance = GetToleranceObject();
  if (out) {
    *out << "\nReference parameters:\n";
    Dump(reference, *out);
  }
  // A mismatch does not end the comparison, because the output should list all the differences.
  // That is why &= is used, which calls ValidateParam even after a failure.
  bool isSame = true;
  for (int i = 0; i < VekCivilHorizParamSet::kParams; ++i)
    isSame &= computed_[i].ValidateParam(reference->computed_[i], tolerance, true, out);
  // The second letter tells "Min" from "Max", so the names passed below are part of the logic.
  const auto compare = [&](const char* name, bool isWanted, double own, double recorded) {
    if (!isWanted) {
      if (out) *out << "No comparison of " << (name[1] == 'i' ? "min" : "max") << "-domain\n";
      return;
    }
    // The tolerance is relative to the larger magnitude: with a relative epsilon of 1e-10, ends
    // near 200 may differ by 2e-6. Two zeros agree, as the test includes equality.
    const double size = std::max(std::fabs(own), std::fabs(recorded));
    if (std::fabs(own - recorded) <= size * 100 * tolerance.RelativeEpsilon()) return;
    isSame = false;
    if (out)
      *out << name << " domain validate failed\n  Ref domain: " << Str::StringFromDouble(recorded, Str::_ScaleLen, 12)
           << "\n  Out domain: " << Str::StringFromDouble(own, Str::_ScaleLen, 12) << "\n";
  };
  compare("Min", compareStart, start_, reference->start_);
  compare("Max", compareEnd, end_, reference->end_);
  return isSame;
}

void VekCivilHorizCurveDataImp::DumpData(VekOzmOutput& out) const {
  const auto write = [&](const char* title, const VekCivilHorizParamSet& set) {
    out << title << "\n";
    for (int i = 0; i < VekCivilHorizParamSet::kParams; ++i) out << set[i].String(-1) << "\n";
  };
  write(" ---- Civil param inputs -----", inputs_);
  write(" ---- Civil param computed -----", computed_);
}

VekPCurve* VekCivilHorizCurveDataImp::DrawCircle(VekGeoFactory* factory, const VekSurface* plane,
                                                 const VekMathPoint2D& centre, double radius) {
  if (!factory || !plane) return nullptr;
  // The factory takes a surface that is not const, hence the cast.
  VekPCurve* const circle =
      factory->CreatePCircle(radius, plane->CreateParam(centre[0], centre[1]), const_cast<VekSurface*>(plane));
  Str::ShowAndExplicit(circle, Str::_Colour_Blue);
  Str::DrawPointOnSurface(plane, centre);
  return circle;
}

VekPCurve* VekCivilHorizCurveDataImp::DrawLine(VekGeoFactory* factory, const VekSurface* plane,
                                               const VekMathPoint2D& origin, const VekMathVector2D& direction,
                                               const VekMathPoint2D& near, double size) {
  if (!factory || !plane) return nullptr;
  // The direction is brought to unit length first, so that the product below is a distance along
  // the line. The middle is the foot of "near" on the line. From origin (0,0) along (3,0), with
  // near (4,7) and size 2, the middle is (4,0) and the line runs from (-6,0) to (14,0).
  const VekMathVector2D along = VekMathDirection2D(direction);
  const VekMathPoint2D middle = origin + along * ((near - origin) * along);
  const VekMathPoint2D first = middle - along * (5 * size), last = middle + along * (5 * size);
  Str::DrawPointOnSurface(plane, first);
  Str::DrawPointOnSurface(plane, last);
  return Str::DrawPLine(plane, first, last, Str::_Colour_Blue);
}

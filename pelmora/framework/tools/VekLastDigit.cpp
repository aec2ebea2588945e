/*
 * Estimates from the numbers that define a surface how coarsely they were rounded, and how far the
 * surface may therefore be off. VekFindLastDigit looks for the decimal step that all the given
 * numbers share. VekFindTypedOff chooses the numbers by the kind of surface, such as poles,
 * origins and radii, and turns the steps into a distance. Zero means that no such rounding was
 * found.
 */
#include "VekLastDigit.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekCanonicalSurface.h"
#include "VekMathAxis.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekProcOffsetSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSimpleShape.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"

double VekFindLastDigit(std::span<const double> numbers, double resolution, size_t step) {
  // With a unit of 0.01 the number 12.34 counts 1234 and passes; with 0.1 it counts 123.4 and
  // fails.
  const auto areMultiples = [&](double unit) {
    constexpr double kSame = 1e-3, kWhole = 0x1.8p52;  // a sum with this is whole
    // At the size of kWhole neighbouring doubles are 1 apart, so adding and subtracting it rounds
    // the count to a whole number. This needs strict floating-point order; a build that may
    // reorder sums would cancel it.
    const double perLength = 1 / unit;
    for (size_t i = 0; i < numbers.size(); i += step)
      if (const double count = numbers[i] * perLength; std::abs(count - ((count + kWhole) - kWhole)) > kSame)
        return false;
    return true;
  };
  constexpr double kMost = 10, kLeast = 1e-4;  // in resolutions. Numbers with fewer digits were not rounded
  // With a resolution of 0.001 the first unit is 0.01, and numbers that fit it give 0. The number
  // 1.2345 fails at 0.01 and 0.001 and fits 0.0001, which is returned. An empty span fits at once
  // and gives 0 as well.
  double unit = kMost * resolution;
  if (areMultiples(unit)) return 0;
  while (unit > kLeast * resolution)
    if (areMultiples(unit *= 0.1)) return unit;
  return 0;
}

double VekFindTypedOff(const VekSurface& surface) {
  constexpr double kCorner = 0.87, kHalf = 0.5;  // of a digit: so far rounding moves a place, and a radius
  const double resolution = surface.GetToleranceObject().Resolution();
  // Two coordinates may keep all digits, as those of a sheet whose heights were typed, or end early by chance.
  const auto getOff = [&](std::span<const double> places) {
    double least = HUGE_VAL;
    // x, y and z are examined apart, each with a stride of 3, and the finest digit found counts.
    // Half a digit in each of three directions adds up to about 0.87 of a digit.
    for (const size_t k : {0, 1, 2})
      if (const double digit = VekFindLastDigit(places.subspan(k), resolution, 3); digit > 0)
        least = std::min(least, digit);
    return least < HUGE_VAL ? kCorner * least : 0;
  };
  const auto getOffAt = [&](const VekMathPoint& at) { return getOff(std::array{at[0], at[1], at[2]}); };
  const VekSurface& basic = *surface.GetBasicSurface();
  if (basic.IsATypeOf(VekNurbsSurface::kType))
    return getOff(static_cast<const VekNurbsSurface&>(basic).GetDefinition().points);
  // An offset surface takes over the estimate of its reference surface; the offset distance is not
  // examined.
  if (basic.IsATypeOf(VekProcOffsetSurface::kType))
    return VekFindTypedOff(*static_cast<const VekProcOffsetSurface&>(basic).GetReferenceSurface());
  if (const std::optional<VekExactShape> shape = VekExactShape::Find(basic)) {
    const auto* const turned =
        basic.IsATypeOf(VekCanonicalSurface::kType) ? static_cast<const VekCanonicalSurface*>(&basic) : nullptr;
    // Both radii have to share a digit, and half of it is added to what the origin contributes. A
    // digit of 0.001 in the radii adds 0.0005.
    return getOffAt(turned ? turned->GetAxis().GetOrigin() : shape->origin) +
           kHalf * VekFindLastDigit(std::array{shape->radius, shape->majorRadius}, resolution);
  }
  if (!basic.IsATypeOf(VekRevolutionSurface::kType) && !basic.IsATypeOf(VekTabulatedCylinder::kType)) return 0;
  // The check above leaves two kinds of surface, and the cast to their common base relies on it.
  const VekCurve& profile = *static_cast<const VekMovedProfileSurface&>(basic).GetProfile();
  double off = 0;
  if (profile.IsATypeOf(VekNurbsCurve::kType)) {
    const VekNurbsData& data = static_cast<const VekNurbsCurve&>(profile).GetData();
    // Each pole has three coordinates in a row, hence three numbers per control point.
    off = getOff({data.GetPoles(), static_cast<size_t>(3 * data.GetNumberOfControlPoints())});
  }
  return basic.IsATypeOf(VekRevolutionSurface::kType)
             ? off + getOffAt(static_cast<const VekRevolutionSurface&>(basic).GetAxis().GetOrigin())
             : off;
}

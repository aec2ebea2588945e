/*
 * Decides whether two surfaces share the same geometry and finds the 2D map from the parameters of
 * the first to those of the second. RunOperator clears the old result, lets Compare pick a test by
 * surface type and version level, then has Holds check the limits that were set. The sign of the
 * map's determinant becomes orientation_, where 0 means not identical. SetSurfaces empties the
 * limits, so SetLimits has to come after it. The inverse is cached and has to be dropped whenever
 * map_ changes.
 */
#include "pelmora/comparison/VekIdenticalSurSurCx2.h"

#include <algorithm>
#include <cmath>

#include "VekCloneManager.h"
#include "VekCylinder.h"
#include "VekMathTransformation.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPlane.h"
#include "VekProcOffsetSurface.h"
#include "VekReportIf.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

// Radius, axis line and direction have to agree, the height limits need not; map is written only
// on success.
bool AreIdentical(const VekCylinder& first, const VekCylinder& second, const VekTolerance& tolerance,
                  VekMathTransformation2D& map) {
  VekMathAxis a, b;
  first.GetAxis(a), second.GetAxis(b);
  VekMathPoint origins[2];
  VekMathVector x[2], y[2], z[2];
  a.GetOrigin(origins[0]), a.GetDirections(x[0], y[0], z[0]);
  b.GetOrigin(origins[1]), b.GetDirections(x[1], y[1], z[1]);
  const double radii[2] = {first.GetRadius(), second.GetRadius()};
  if (std::fabs(radii[0] - radii[1]) > (std::max(radii[0], radii[1]) + tolerance.Scale()) * tolerance.RelativeEpsilon())
    return false;
  const VekMathVector between = origins[0] - origins[1];
  // The first norm is the distance of the second origin from the first axis, the second the sine
  // between the axes, so opposite directions pass too.
  if ((between ^ z[0]).Norm() > tolerance.Epsg() || (z[0] ^ z[1]).Norm() > tolerance.AngleEpsilon()) return false;
  double heights[4];
  first.GetHeights(heights[0], heights[1]), second.GetHeights(heights[2], heights[3]);
  double reach = 0;
  for (const double height : heights) reach = std::max(reach, std::fabs(height));
  // A tilt within the angular tolerance can still drift sideways along a long cylinder: a sine of
  // 1e-6 at height 5000 moves the wall by 0.005.
  if ((z[0] ^ z[1]).Norm() * reach > tolerance.Resolution()) return false;

  // A frame may be left-handed, so the senses of angle and height are compared separately.
  const double turn = std::copysign(1, (x[0] ^ y[0]) * (x[1] ^ y[1])), rise = std::copysign(1, z[0] * z[1]);
  // angle places the first x direction in the second frame; height is the first origin measured
  // along the second axis, so origins at 5 and 2 on a shared axis give 3.
  const double angle = std::atan2(x[0] * y[1], x[0] * x[1]), height = between * z[1];
  const VekSurNaturalMap &u0 = first.GetMap(1), &u1 = second.GetMap(1), &v0 = first.GetMap(2), &v1 = second.GetMap(2);
  // Each scale is the sense times the ratio of units: units 2 for u0 and 4 for u1 with turn -1
  // give -2. The last two entries are the images of parameter zero. Two right-handed frames on
  // opposite axes have turn and rise both -1, so the determinant stays positive.
  const double c[6] = {turn * u1.unit / u0.unit,
                       0,
                       0,
                       rise * v1.unit / v0.unit,
                       u1.ToParameter(turn * u0.b + angle),
                       v1.ToParameter(rise * v0.b + height)};
  map.SetCoef(c);
  return true;
}

bool AreIdentical(const VekKnotVector& first, const VekKnotVector& second, double epsilon) {
  const int n = first.GetNumberOfKnots();
  // The counts are compared first, so that the loop can index both vectors with one n.
  if (first.GetDegree() != second.GetDegree() || first.IsPeriodic() != second.IsPeriodic() ||
      n != second.GetNumberOfKnots() || first.GetFirstArc() != second.GetFirstArc())
    return false;
  for (int i = 0; i < n; ++i)
    if (first.GetKnotMultiplicity(i + 1) != second.GetKnotMultiplicity(i + 1) ||
        std::fabs(first.GetKnots()[i] - second.GetKnots()[i]) > epsilon)
      return false;
  return true;
}

// Writes no map: equal knots mean equal parameters, so map_ keeps its reset value. The same shape
// with clearly different knots therefore fails here.
bool AreIdentical(const VekNurbsSurface& first, const VekNurbsSurface& second, const VekTolerance& tolerance) {
  const VekNurbsBiparData &a = first.GetDefinition(), &b = second.GetDefinition();
  if (a.IsRational() != b.IsRational()) return false;
  double ranges[2] = {};
  for (const VekSurface* surface : {&first, &second}) {
    double u0, v0, u1, v1;
    surface->GetMaxLimits().GetExtremities(u0, v0, u1, v1);
    // The knot allowance follows both extents: 10 and 30 with Scale() 1000 give 2040 times
    // RelativeEpsilon().
    ranges[0] += u1 - u0 + tolerance.Scale(), ranges[1] += v1 - v0 + tolerance.Scale();
  }
  for (const int direction : {1, 2})
    if (!AreIdentical(a.GetKnots(direction), b.GetKnots(direction),
                      ranges[direction - 1] * tolerance.RelativeEpsilon()))
      return false;
  // Degrees, knots and multiplicities now agree, which fixes the pole count, so indexes taken from
  // a fit b.
  for (size_t i = 0; i < a.weights.size(); ++i)
    if (std::fabs(a.weights[i] - b.weights[i]) >
        (std::max(a.weights[i], b.weights[i]) + 1) * tolerance.RelativeEpsilon())
      return false;
  for (size_t i = 0; i + 2 < a.points.size(); i += 3) {
    const VekMathPoint p(a.points[i], a.points[i + 1], a.points[i + 2]),
        q(b.points[i], b.points[i + 1], b.points[i + 2]);
    if (p.DistanceTo(q) > tolerance.Epsg()) return false;
  }
  return true;
}

}  // namespace

VekIdenticalSurSurCx2::VekIdenticalSurSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekSurface* first, const VekSurface* second)
    : VekIdenticalSurSur(factory),
      configuration_(configuration),
      level_(GetOzmLevel(configuration, "VekIdenticalSurSurCx2::VekIdenticalSurSurCx2")) {
  SetSurfaces(first, second);
}

VekIdenticalSurSurCx2::~VekIdenticalSurSurCx2() {
  surfaces_[0] = surfaces_[1] = nullptr;
  VekGeoQBRScaleManager::DeleteScaleManager(this);
}

void VekIdenticalSurSurCx2::SetSurfaces(const VekSurface* first, const VekSurface* second) {
  orientation_ = 0;
  map_ = VekMathTransformation2D();
  inverse_.reset();
  const VekSurface* const given[2] = {first, second};
  for (int i = 0; i < 2; ++i) {
    surfaces_[i] = VekIsGiven(given[i]) ? given[i] : nullptr;
    if (!surfaces_[i]) VekOzmnull();
    limits_[i].SetEmpty();
  }
}

// A null argument leaves that side as it was; RunOperator does not check empty limits.
void VekIdenticalSurSurCx2::SetLimits(const VekSurLimits* onFirst, const VekSurLimits* onSecond) {
  if (onFirst) limits_[0] = *onFirst;
  if (onSecond) limits_[1] = *onSecond;
}

// Returns null when map_ has no inverse. The operator keeps ownership of the map it returns.
VekMathTransformation2D* VekIdenticalSurSurCx2::GetInverseTransformation2D(VekMathTransformation2D*& map) {
  if (!inverse_) {
    auto inverse = std::make_unique<VekMathTransformation2D>();
    if (map_.Inverse(*inverse)) inverse_ = std::move(inverse);
  }
  return map = inverse_.get();
}

// Below this level the answer is null even if a configuration was given.
VekSoftwareConfiguration* VekIdenticalSurSurCx2::GetSoftwareConfiguration() const {
  return level_ >= VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig ? configuration_.Get() : nullptr;
}

// Returns 1 only for a missing surface; surfaces that differ return 0 as well, so the answer has
// to be read from orientation_.
int VekIdenticalSurSurCx2::RunOperator() {
  orientation_ = 0;
  inverse_.reset();
  map_ = VekMathTransformation2D();
  if (VekReportIf(!VekIsGiven(surfaces_[0]) || !VekIsGiven(surfaces_[1]))) return 1;
  VekRequireFinite(*this, "VekSurLimits", limits_[0], limits_[1]);
  if (!Compare()) return 0;
  VekMathTransformation2D* back;
  if (!limits_[0].IsEmpty() && !Holds(*surfaces_[1], limits_[0], map_)) return 0;
  // The map leads from first to second, so limits on the second surface need the way back; without
  // an inverse they fail.
  if (!limits_[1].IsEmpty() && (!GetInverseTransformation2D(back) || !Holds(*surfaces_[0], limits_[1], *back)))
    return 0;
  const double determinant = map_.Determinant();
  orientation_ = determinant > 0 ? 1 : determinant < 0 ? -1 : 0;
  return 0;
}

// The cylinder and NURBS tests are final: when they fail, IsConfused is not tried. Below their
// levels such surfaces go to IsConfused instead.
bool VekIdenticalSurSurCx2::Compare() {
  const VekTolerance& tolerance = GetModelTolerance();
  const VekSurface* basic[2] = {surfaces_[0]->GetBasicSurface(), surfaces_[1]->GetBasicSurface()};
  const auto areBoth = [&](unsigned type) { return basic[0]->IsATypeOf(type) && basic[1]->IsATypeOf(type); };
  if (areBoth(VekCylinder::kType) && level_ >= VekOzmVersionLevel_VekIdenticalSurSur_Cylinder)
    return AreIdentical(static_cast<const VekCylinder&>(*basic[0]), static_cast<const VekCylinder&>(*basic[1]),
                        tolerance, map_);
  if (areBoth(VekProcOffsetSurface::kType) && level_ >= VekOzmVersionLevel_Surface_ProcOffset_IsConfused) {
    const auto *a = static_cast<const VekProcOffsetSurface*>(basic[0]),
               *b = static_cast<const VekProcOffsetSurface*>(basic[1]);
    // Offsets of surfaces of other kinds, and of those whose normals are opposed, are compared as they are.
    if (std::fabs(a->GetOffset() - b->GetOffset()) <= tolerance.Epsg() &&
        a->GetReferenceSurface()->IsATypeOf(VekNurbsSurface::kType) &&
        b->GetReferenceSurface()->IsATypeOf(VekNurbsSurface::kType))
      basic[0] = a->GetReferenceSurface(), basic[1] = b->GetReferenceSurface();
  }
  if (areBoth(VekNurbsSurface::kType) && level_ >= VekOzmVersionLevel_VekIdenticalSurSur_Nurbs)
    return AreIdentical(static_cast<const VekNurbsSurface&>(*basic[0]), static_cast<const VekNurbsSurface&>(*basic[1]),
                        tolerance);
  return surfaces_[0]->IsConfused(VekMathTransformation(), surfaces_[1], map_) || ContinueEachOther();
}

// Tests each surface against a clone of the other's basic surface, widened to its greatest limits.
// Both directions have to succeed, but only the first fills map_; back is discarded.
bool VekIdenticalSurSurCx2::ContinueEachOther() {
  const VekSurface* const basic[2] = {surfaces_[0]->GetBasicSurface(), surfaces_[1]->GetBasicSurface()};
  if (!GetFactory() || basic[0]->GetType() != basic[1]->GetType() ||
      (!basic[0]->IsATypeOf(VekPlane::kType) && !basic[0]->IsATypeOf(VekCanonicalSurface::kType)))
    return false;
  VekMathTransformation2D back;
  for (const int i : {0, 1}) {
    const VekSurface* const other = basic[1 - i];
    VekCloneManager clone(GetFactory(), VekCloneManagerDuplicate, configuration_.Get());
    clone.Add(other);
    const VekTemporary<VekSurface> whole(static_cast<VekSurface*>(clone.ReadImage(other)));
    if (!whole) return false;
    whole->SetLimits(whole->GetMaxLimits());
    if (!surfaces_[i]->IsConfused(VekMathTransformation(), whole.get(), i == 0 ? map_ : back)) return false;
  }
  return true;
}

bool VekIdenticalSurSurCx2::Holds(const VekSurface& surface, const VekSurLimits& limits,
                                  const VekMathTransformation2D& map) const {
  const double epsilon =
      level_ >= VekOzmVersionLevel_VekIdenticalSurSur_IsContaining_VekEpsg ? GetModelTolerance().Epsg() : 0;
  VekSurLimits image = limits;
  image.ApplyTransformation2D(map);
  double inner[4], outer[4];
  image.GetExtremities(inner[0], inner[1], inner[2], inner[3]);
  surface.GetMaxLimits().GetExtremities(outer[0], outer[1], outer[2], outer[3]);
  const double periods[2] = {surface.GetPeriodU(), surface.GetPeriodV()};
  for (int d = 0; d < 2; ++d) {
    const double low = outer[d] - epsilon, high = outer[d + 2] + epsilon, period = periods[d];
    // A band that covers a whole period holds any value.
    if (period > 0 && high - low >= period) continue;
    // Moves the image by whole periods until its low end just reaches low or lies above it. With
    // period 10, a band from 0 to 4 and an image from 21 to 23, ceil(-2.1) gives a shift of -20,
    // and 1 to 3 fits.
    const double shift = period > 0 ? std::ceil((low - inner[d]) / period) * period : 0;
    if (inner[d] + shift < low || inner[d + 2] + shift > high) return false;
  }
  return true;
}

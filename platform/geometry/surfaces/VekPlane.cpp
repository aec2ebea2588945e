/*
 * Treats a plane as a surface: each parameter goes through a linear map to a length along one of
 * two orthonormal directions. Points, derivatives, enclosures and patch polynomials come from the
 * same stored plane and maps, and the implicit equation from the plane alone. Inversion takes the
 * way back and then evaluates forward again to test its result. The plane is settled whenever it
 * is set, so that writing and reading it again gives the same directions.
 */
#include "VekPlane.h"

#include <algorithm>
#include <cmath>

#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekLine.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"
#include "VekMathLinearRN.h"
#include "VekMathPolynomXY.h"
#include "VekMathTransformation1D.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

namespace {

// The plane whose directions no further normalising changes, so that it is read from a file as it was written.
VekMathPlane Settle(VekMathPlane plane) {
  // The bound ends the loop should rounding swing between neighbouring values. If Set refuses the
  // directions, the last plane stays.
  for (int step = 0; step < 8; ++step) {
    VekMathPlane next;
    if (next.Set(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection()) != 0) break;
    bool isSame = true;
    for (int k = 0; k < 3; ++k)
      isSame = isSame && next.GetFirstDirection()[k] == plane.GetFirstDirection()[k] &&
               next.GetSecondDirection()[k] == plane.GetSecondDirection()[k];
    plane = next;
    if (isSame) break;
  }
  return plane;
}

// One NaN or infinity spoils the whole sum, so a single test covers nine numbers. Finite numbers
// whose sum overflows are refused as well.
void Check(const VekMathPlane& plane) {
  double sum = 0;
  for (int k = 0; k < 3; ++k)
    sum += plane.GetOrigin()[k] + plane.GetFirstDirection()[k] + plane.GetSecondDirection()[k];
  if (!std::isfinite(sum)) VekGeometricObjectsInputError::Raise("A plane is given numbers that are not finite");
}

// Gives the base constructor an array to read. The temporary ends with that call.
struct Coordinates {
  explicit Coordinates(const VekMathVector& vector) { vector.GetCoord(xyz); }
  double xyz[3];
};

// The signed distance to the plane.
class VekPlaneImplicitEquation : public VekMathLinearRN {
 public:
  VekPlaneImplicitEquation(const VekMathVector& normal, double constant)
      : VekMathLinearRN(3, Coordinates{normal}.xyz, constant), normal_(normal), constant_(constant) {}
  using VekMathLinearRN::Eval;
  // Each coordinate occurs once in the sum, so but for rounding the result is the exact range over
  // the box.
  VekMathInterval Eval(const VekMathIntervalND& box) const override {
    return normal_[0] * box.GetInterval(0) + normal_[1] * box.GetInterval(1) + normal_[2] * box.GetInterval(2) +
           constant_;
  }
  const char* IsA() const override { return "VekPlaneImplicitEquation"; }
  bool IsAKindOf(const char* name) const override {
    return SameName(name, "VekPlaneImplicitEquation") || VekMathLinearRN::IsAKindOf(name);
  }
  VekMathFunctionRN* Duplicate() const override { return new VekPlaneImplicitEquation(*this); }

 private:
  VekMathVector normal_;
  double constant_;
};

}  // namespace

VekPlane::VekPlane(VekGeoFactory* holder, const VekMathPlane& plane) : VekPlane(holder, plane, {}, {}) {}

VekPlane::VekPlane(VekGeoFactory* holder, const VekMathPlane& plane, const VekSurNaturalMap& u,
                   const VekSurNaturalMap& v)
    : VekSurface(holder), plane_(Settle(plane)), mapU_(u), mapV_(v), modelSize_(ToleranceOf(holder).ModelSize()) {
  // Settle has already run on these numbers: NaN never equals itself, and there the bound on the
  // steps ends the loop.
  Check(plane);
  // Other functions divide by the units. A negative one is allowed and lets the parameter run
  // backwards.
  if (u.unit == 0 || v.unit == 0 || !std::isfinite(u.unit + v.unit + u.b + v.b))
    VekGeometricObjectsInputError::Raise("A plane has a parameter unit of 0");
  SetCurrentLimits(GetMaxLimits());
}

void VekPlane::SetPlane(const VekMathPlane& plane) {
  // Comes first, so that a refused plane leaves the old one in place.
  Check(plane);
  plane_ = Settle(plane);
  // The largest limits depend on the maps and the model size alone, so they are the same as before
  // the change.
  DefinitionChanged(GetMaxLimits());
}

void VekPlane::GetAxis(VekMathPoint& origin, VekMathVector& first, VekMathVector& second) const {
  plane_.GetOrigin(origin);
  plane_.GetDirections(first, second);
}

void VekPlane::GetMaxLimits(VekSurLimits& limits) const {
  const auto range = [this](const VekSurNaturalMap& map, double& low, double& high) {
    low = map.ToParameter(-modelSize_), high = map.ToParameter(modelSize_);
    if (low > high) std::swap(low, high);
    // Covers the model size both as a length and as a parameter: for size 1000 and b 0, a unit of
    // 2 gives -2000 to 2000, and a unit of 0.5 gives -1000 to 1000, not -500 to 500.
    low = std::min(low, -modelSize_), high = std::max(high, modelSize_);
  };
  double u0, v0, u1, v1;
  range(mapU_, u0, u1);
  range(mapV_, v0, v1);
  limits.SetExtremities(u0, v0, u1, v1, GetParamReference());
}

int VekPlane::GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const {
  u.SetCoef(1 / mapU_.unit, mapU_.b);
  v.SetCoef(1 / mapV_.unit, mapV_.b);
  return 1;
}

void VekPlane::EvalJet(int, int, double u, double v, int order, double* jet) const {
  const VekMathPoint point = plane_.EvalPoint(mapU_.ToNatural(u), mapV_.ToNatural(v));
  point.GetCoord(jet);
  // For order 0 the caller needs to provide room for three numbers only.
  if (order == 0) return;
  const VekMathVector first = plane_.GetFirstDirection(), second = plane_.GetSecondDirection();
  for (int k = 0; k < 3; ++k) jet[3 + k] = first[k] / mapU_.unit, jet[6 + k] = second[k] / mapV_.unit;
  // Order 2 has 6 coefficients, or 18 numbers, of which the last 9 are 0; order 1 leaves nothing
  // to fill.
  std::fill(jet + 9, jet + 9 + 3 * ((order + 1) * (order + 2) / 2 - 3), 0.0);
}

void VekPlane::EvalJet(int, int, const VekMathInterval& u, const VekMathInterval& v, int order,
                       VekMathInterval* jet) const {
  // The point and tangents at parameters (0, 0), not in the middle of the intervals. They describe
  // the whole plane, since the surface is linear.
  double middle[9];
  EvalJet(1, 1, 0, 0, 1, middle);
  for (int k = 0; k < 3; ++k) jet[k] = middle[3 + k] * u + middle[6 + k] * v + middle[k];
  if (order == 0) return;
  for (int k = 3; k < 9; ++k) jet[k] = VekMathInterval(middle[k], middle[k]);
  std::fill(jet + 9, jet + 9 + 3 * ((order + 1) * (order + 2) / 2 - 3), VekMathInterval());
}

std::unique_ptr<VekMathFunctionXY> VekPlane::CreatePatchFunction(int, int, int coordinate) const {
  double jet[9];
  EvalJet(1, 1, 0, 0, 1, jet);
  // In the order 1, v, u, uv; a plane has no mixed term.
  const double coefficients[4] = {jet[coordinate], jet[6 + coordinate], jet[3 + coordinate], 0};
  return std::make_unique<VekMathPolynomXY>(1, 1, coefficients, 0, 0);
}

std::unique_ptr<VekMathFunctionRN> VekPlane::CreateImplicitEquation() const {
  const VekMathVector normal = plane_.GetNormal();
  const VekMathPoint origin = plane_.GetOrigin();
  // The constant makes the origin give 0: with normal (0, 0, 1) and origin (1, 2, 5) it is -5, and
  // a point at height 7 gives 2.
  return std::make_unique<VekPlaneImplicitEquation>(
      normal, -(normal[0] * origin[0] + normal[1] * origin[1] + normal[2] * origin[2]));
}

int VekPlane::InvertPoint(const VekMathPoint& point, const VekSurLimits& limits, VekSurParam& param) const {
  // std::clamp below needs limits in order.
  if (limits.IsEmpty()) return 0;
  double x, y, u0, v0, u1, v1;
  plane_.Project(point, x, y);
  limits.GetExtremities(u0, v0, u1, v1);
  // A point beyond the limits by less than the resolution is still found, on the border.
  const double u = std::clamp(mapU_.ToParameter(x), u0, u1), v = std::clamp(mapV_.ToParameter(y), v0, v1);
  const VekMathPoint found = plane_.EvalPoint(mapU_.ToNatural(u), mapV_.ToNatural(v));
  // Written as a negation so that a distance that is NaN fails too; `param` is then left as it
  // was.
  if (!(found.SquareDistanceTo(point) <= GetToleranceObject().SquareResolution())) return 0;
  CreateParam(u, v, param);
  return 1;
}

VekCurve* VekPlane::CreateIsoParametricCurve(int kind, const VekSurParam& param, VekGeoFactory* factory) const {
  if (VekReportIf(!factory)) return nullptr;
  // Starts from opposite corners of the current limits and fixes one parameter in both: for u 0 to
  // 4 and v 0 to 3, u = 1 gives the line from (1, 0) to (1, 3).
  VekSurParam start = GetLimits().GetLow(), end = GetLimits().GetHigh();
  if (kind == VekIsoU)
    start.SetParamU(param.GetParamU()), end.SetParamU(param.GetParamU());
  else
    start.SetParamV(param.GetParamV()), end.SetParamV(param.GetParamV());
  return factory->CreateLine(EvalPoint(start), EvalPoint(end));
}

// Read takes the numbers in this same order, so the two must change together.
void VekPlane::Write(VekGeometryWriter& out) const {
  out.Point(plane_.GetOrigin());
  out.Vector(plane_.GetFirstDirection());
  out.Vector(plane_.GetSecondDirection());
  for (const VekSurNaturalMap& map : {mapU_, mapV_}) {
    out.Number(map.unit);
    out.Number(map.b, VekGeometryWriter::kLength);
  }
}

VekGeometry* VekPlane::Read(VekGeometryReader& in) {
  const VekMathPoint origin = in.Point();
  const VekMathVector first = in.Vector(), second = in.Vector();
  VekMathPlane plane;
  in.Require(plane.Set(origin, first, second) == 0, "directions of a plane");
  // Tests the vectors as they were read, since `plane` may hold adjusted ones.
  in.RequireRightAngle(first, second);
  VekSurNaturalMap maps[2];
  for (VekSurNaturalMap& map : maps) map.unit = in.Number(), map.b = in.Number();
  in.Require(maps[0].unit != 0 && maps[1].unit != 0, "parameter unit");
  return in.Make<VekPlane>(plane, maps[0], maps[1]);
}

static const VekGeometryKind kind(VekPlane::kType, "VekPlane", &VekPlane::Read);

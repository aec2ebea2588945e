/*
 * Builds a six-pole p-NURBS that rounds the corner between two straight p-curves, working in the
 * parameter plane of the first one's surface. The midpoints and unit directions of the two limited
 * segments give the point where their lines cross, and the poles are placed from these. The curve
 * is appended to the caller's list; absent inputs or parallel segments leave the list as it was.
 */
#include "VekTopologyCallBacks.h"

#include <cmath>

#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekPCurve.h"
#include "VekPNurbs.h"
#include "VekSurParam.h"

namespace {

// The poles reach the factory as a plain run of doubles, so this must stay exactly u followed by
// v.
struct Vec2 {
  double u, v;
};
Vec2 operator+(Vec2 a, Vec2 b) { return {a.u + b.u, a.v + b.v}; }
Vec2 operator-(Vec2 a, Vec2 b) { return {a.u - b.u, a.v - b.v}; }
Vec2 operator*(Vec2 a, double f) { return {a.u * f, a.v * f}; }
double Cross(Vec2 a, Vec2 b) { return a.u * b.v - a.v * b.u; }

// Rounds the corner of two straight p-curves.
class AutomaticCallBacks final : public VekTopologyCallBacks {
 public:
  void ComputePlanarFillet(VekGeoFactory* factory, VekSoftwareConfiguration*, const VekListPtrVekCurve& curves,
                           const VekListPtrVekCrvLimits& limits, const short* orientations, double, double,
                           VekListPtrVekCurve& result) override {
    if (curves.Size() < 2 || limits.Size() < 2 || !curves[1] || !curves[2]) return;
    const VekPCurve* const first = curves[1]->GetPCurve();
    if (!first) return;
    const VekPCurve* const second = curves[2]->GetPCurve(first->GetSurface());
    if (!second) return;
    Vec2 middle1, along1, middle2, along2;
    GetMiddle(first, *limits[1], orientations[0], middle1, along1);
    GetMiddle(second, *limits[2], orientations[1], middle2, along2);
    const double sine = Cross(along1, along2);
    // Both directions have unit length, so the cross product is the sine of the angle between
    // them. The divisions below need it well away from zero.
    if (std::fabs(sine) <= factory->GetToleranceObject().AngleEpsilon()) return;
    // How far the corner lies ahead of the one middle, and behind the other.
    const double ahead = Cross(middle2 - middle1, along2) / sine, behind = Cross(middle2 - middle1, along1) / sine;
    // Three poles on each segment: no curvature where the corner leaves them. They stop short of the corner.
    constexpr double kReach = 0.4;
    // With middles (0,0) and (10,10) and directions (1,0) and (0,1), ahead is 10 and behind is
    // -10, which gives the poles (0,0), (4,0), (8,0), (10,2), (10,6), (10,10).
    const Vec2 poles[] = {middle1,
                          middle1 + along1 * (kReach * ahead),
                          middle1 + along1 * (2 * kReach * ahead),
                          middle2 + along2 * (2 * kReach * behind),
                          middle2 + along2 * (kReach * behind),
                          middle2};
    const double ends[] = {0, std::hypot(middle2.u - middle1.u, middle2.v - middle1.v)};
    // Multiplicity 6 at both ends, one more than the degree, makes the curve start and end on its
    // outer poles.
    const int full[] = {6, 6};
    VekKnotVector knots(5);
    knots.SetNonUniformKnotVector(5, 2, ends, full);
    if (VekPNurbs* const corner = factory->CreatePNurbs(knots, 0, &poles[0].u, nullptr, first->GetSurface()))
      result.Append(corner);
  }

 private:
  static void GetMiddle(const VekPCurve* curve, const VekCrvLimits& limits, short orientation, Vec2& middle,
                        Vec2& along) {
    VekSurParam low, high;
    curve->GetSurParam(limits.GetLow(), low);
    curve->GetSurParam(limits.GetHigh(), high);
    const Vec2 a{low.GetParamU(), low.GetParamV()}, b{high.GetParamU(), high.GetParamV()};
    middle = (a + b) * 0.5;
    // A negative orientation means that the segment is followed from its high limit to its low
    // one.
    along = orientation < 0 ? a - b : b - a;
    along = along * (1 / std::hypot(along.u, along.v));
  }
};

}  // namespace

VekTopologyCallBacks* CreateOrRemoveDebugAutomaticVekTopologyCallBacks(VekTopologyCallBacks*& toRemove, int create) {
  // When creating, toRemove is left alone and the caller owns the new object.
  if (create) return new AutomaticCallBacks;
  delete toRemove;
  toRemove = nullptr;
  return nullptr;
}

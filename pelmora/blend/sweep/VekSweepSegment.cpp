/*
 * Sets up sweeps whose sections are straight segments, and turns their rows into surfaces. Each
 * formula has one equation less than unknowns, so its solutions form curves along which a march
 * can run. The computers wrap a formula in a VekSweepEquation, which adds the places where a march
 * ends; the piece then hands the rows and supports to the factory.
 */
#include "VekSweepSegment.h"

#include <algorithm>

#include "VekBlendArc.h"
#include "VekConnectSupport.h"
#include "VekGeoFactoryProtected.h"
#include "VekMergedCurve.h"
#include "VekPlane.h"
#include "VekSweepEquation.h"
#include "VekSweepSegmentSurface.h"
#include "VekSweepSegmentSurfaceCreationData.h"
#include "VekTolerance.h"

namespace {

// (u, v, t, s)
struct SegmentToCurve {
  static constexpr int kUnknowns = 4;
  VekBlendSides sides;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> surface = VekPlaceOnSurface(sides[0], x), guide = VekPlaceOnCurve(sides[1], x[2]),
                         spine = VekPlaceOnCurve(sides[2], x[3]);
    // Zero when the segment lies in the surface's tangent plane at its start.
    f[0] = (guide.P - surface.P) * surface.N;
    // If the guide is the spine itself, the last equation turns into x[2] - x[3], which ties both
    // unknowns to one place.
    f[1] = VekLiesAcross(spine, surface.P), f[2] = VekLiesAcross(sides, 1, x, spine, guide.P);
  }
};

// (u0, v0, u1, v1, s): in the section's plane the normals are parallel. (If instead the segment had to be orthogonal to
// both, all places where the surfaces meet would be solutions.)
struct SegmentBetweenSurfaces {
  static constexpr int kUnknowns = 5;
  VekBlendSides sides;
  double size;  // what makes a length of an angle
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2),
                         spine = VekPlaceOnCurve(sides[2], x[4]);
    // In the section's plane, parallel normals make the segment that touches the first surface
    // touch the second one too. For unit normals the product is at most 1, so it is scaled to
    // compare with the lengths beside it: with size 20, 0.001 counts as 0.02.
    f[0] = (b.P - a.P) * a.N, f[1] = (a.N ^ b.N) * spine.D.Unit() * Real(size);
    f[2] = VekLiesAcross(spine, a.P), f[3] = VekLiesAcross(spine, b.P);
  }
};

}  // namespace

int VekSweepSegmentComputer::Run() {
  // Only the first two supports are asked, since the third is the spine. One that is a curve has
  // no surface and passes.
  const bool isPlane = std::any_of(supports_, supports_ + 2, [](const VekConnectSupport& support) {
    return support.surface && support.surface->GetBasicSurface()->IsATypeOf(VekPlane::kType);
  });
  return isPlane ? 0 : VekSweepComputer::Run();
}

double VekSweepSegmentComputer::GetReach() const {
  double middle[kVekUnknowns];
  for (int k = 0; k < sides_.GetNumberOfParams(); ++k) middle[k] = domain_.GetInterval(k).Middle();
  // The scale is the lower bound because supports that meet at the middle would give a size of 0,
  // and that would cancel the equation of the normals.
  return std::max(tolerance_.Scale(), (sides_.EvalPoint(0, middle) - sides_.EvalPoint(1, middle)).Norm());
}

std::unique_ptr<VekConnectEquation> VekSweepSegmentCrvSurComputer::CreateEquation(double) const {
  return std::make_unique<VekSweepEquation<SegmentToCurve>>(configuration_, tolerance_, SegmentToCurve{sides_});
}

std::unique_ptr<VekConnectEquation> VekSweepSegmentSurSurComputer::CreateEquation(double) const {
  return std::make_unique<VekSweepEquation<SegmentBetweenSurfaces>>(configuration_, tolerance_,
                                                                    SegmentBetweenSurfaces{sides_, GetReach()});
}

// --- Pieces

VekSurface* VekSweepSegmentPiece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  VekSweepSegmentSurfaceCreationData data;
  // These are pointers into `rows`, which must stay unchanged until the surface is created below.
  data.params = &rows.params, data.values = &rows.points, data.d1 = &rows.d1, data.d2 = &rows.d2;
  data.i1 = layout_.contacts[0].point, data.i2 = layout_.contacts[1].point;
  data.support1 = GetSupportGeometry(0), data.support2 = GetSupportGeometry(1);
  data.joining1 = GetGuide(0), data.joining2 = GetGuide(1), data.spine = supports_[2]->curve;
  data.orientation1 = static_cast<short>(supports_[0]->orientation);
  data.orientation2 = static_cast<short>(supports_[1]->orientation);
  orientation = GetContactOrientation(0);  // it runs along the contacts, from the first to the second
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSweepSegmentSurface(data);
}

void VekSweepSegmentPiece::GetFilletRadius(int support, const VekCrvParam& param, double& radius) const {
  if (!supports_[1]->surface) return VekSweepPiece::GetFilletRadius(support, param, radius);
  radius = -1;
}

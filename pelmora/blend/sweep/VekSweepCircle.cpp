#include "VekSweepCircle.h"

#include "VekBlendArc.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekFilletSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekSweepEquation.h"
#include "pelmora/blend/VekSweepCircleTool.h"

namespace {

// (u, v, t, s)
struct SweptCircle {
  static constexpr int kUnknowns = 4;
  VekBlendSides sides;
  double radius;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> spine = VekPlaceOnCurve(sides[2], x[3]), surface = VekPlaceOnSurface(sides[0], x),
                         guide = VekPlaceOnCurve(sides[1], x[2]);
    f[0] = VekReaches(VekCentreAcross(spine, surface, Real(radius)), Real(radius), guide.P);
    VekLieAcross(sides, x, spine, surface.P, guide.P, f + 1);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAcross(VekPlaceOnCurve(sides[2], x[3]), VekPlaceOnSurface(sides[0], x), Real(radius));
  }
};

}  // namespace

const VekBlendLayout VekSweepCircleComputer::kLayout = {14, 4, {{0, 4}, {2, 7, true}, {3}}, 10, 13};

VekSweepCircleComputer::VekSweepCircleComputer(const VekBlendInput& input)
    : VekSweepComputer(kLayout, input), radius_(static_cast<const VekSweepCircleTool*>(input.tool)->GetRadius()) {
  CheckBall(radius_);
}

std::unique_ptr<VekConnectEquation> VekSweepCircleComputer::CreateEquation(double part) const {
  return std::make_unique<VekSweepEquation<SweptCircle>>(configuration_, tolerance_,
                                                         SweptCircle{sides_, part * radius_});
}

VekSweepCirclePiece::VekSweepCirclePiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                                         const VekBlendKind& kind, const VekConnectSupport* supports,
                                         const VekSweepCircleTool& tool, int configuration, VekBlendArc arc)
    : VekConnectPieceCx2(factory, softwareConfiguration, kind, supports, &tool, configuration, std::move(arc)) {}

VekSurface* VekSweepCirclePiece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSweepCircleSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(configuration_), static_cast<const VekSweepCircleTool*>(tool_)->GetRadius(),
      supports_[2]->curve, GetSupportGeometry(0), GetSupportGeometry(1), supports_[0]->orientation, 0, GetGuide(0),
      GetGuide(1), orientation);
}

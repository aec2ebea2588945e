/*
 * Finds limits in which a surface can be offset and, for a cone, the line at which the offset
 * degenerates. Run computes limits and line; GetCurve then turns the line into a curve on the
 * surface. Shapes other than cones get limits only.
 */
#include "pelmora/extension/VekValidOffset.h"

#include <cmath>

#include "VekCone.h"
#include "VekFactoryTools.h"
#include "VekFilletSurface.h"
#include "VekMathAxis.h"
#include "VekPLine.h"
#include "VekSurfaceDomainTools.h"
#include "pelmora/factories/ExtensionFactories.h"

VekValidOffset::VekValidOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                               const VekSurface* surface, double offset)
    : factory_(factory), configuration_(configuration), surface_(surface), offset_(offset) {}

void VekValidOffset::Run() {
  if (VekReportMissing(surface_)) return;
  double u, v;
  surface_->GetLimits().GetMiddle(u, v);
  GetSurfaceValidMaxBox(factory_, surface_, surface_->CreateParam(u, v), limits_, nullptr, 0, configuration_.Get());
  // Cleared before the early returns below, so that no line of an earlier run remains.
  hasLine_ = 0;
  const VekSurface* shape = surface_->GetBasicSurface();
  if (!shape->IsATypeOf(VekCone::kType)) return;
  const auto* cone = static_cast<const VekCone*>(shape);
  const VekMathAxis axis = cone->GetAxis();
  const bool pointsOutwards = (axis.GetFirstDirection() ^ axis.GetSecondDirection()) * axis.GetThirdDirection() > 0;
  // An offset away from the axis widens the cone and meets no apex, so it needs no line.
  if (offset_ == 0 || (offset_ > 0) == pointsOutwards) return;
  hasLine_ = 1;
  // Solves radius + v * cos = |offset| * sin, where the offset cone shrinks to its apex. With
  // radius 1, offset 4 and 30 degrees, v = (2 - 1) / 0.866, about 1.155.
  line_ = (std::fabs(offset_) * std::sin(cone->GetAngle()) - cone->GetRadius()) / std::cos(cone->GetAngle());
  side_ = pointsOutwards ? 2 : 1;
}

// Call it after Run has set hasLine_; line_ and side_ are not computed otherwise.
VekPCurve* VekValidOffset::GetCurve(int& side) const {
  if (VekReportMissing(factory_, surface_)) return nullptr;
  double u0, v0, u1, v1;
  limits_.GetExtremities(u0, v0, u1, v1);
  side = side_;
  return factory_->CreatePLine(surface_->CreateParam(u0, line_), surface_->CreateParam(u1, line_),
                               const_cast<VekSurface*>(surface_));
}

// Depends on the surface's type alone, so it can be asked before Run.
int VekValidOffset::IsA3DPoint() const {
  if (VekReportMissing(surface_)) return 0;
  return surface_->IsATypeOf(VekFilletSurface::kType) || surface_->GetBasicSurface()->IsATypeOf(VekCone::kType);
}

VekValidOffset* VekCreateValidOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekSurface* surface, double offset) {
  return new VekValidOffset(factory, configuration, surface, offset);
}

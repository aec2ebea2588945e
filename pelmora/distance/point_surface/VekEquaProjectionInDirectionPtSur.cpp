/*
 * Sets up two equations in u and v whose common roots are the places where a line through a point,
 * along a given direction, meets a surface patch. The constructor derives two directions across
 * the line, and each equation is the offset from the point to the surface measured along one of
 * them. Create takes the coordinate functions from the surface, and SetPoint moves the line
 * without touching the directions.
 */
#include "pelmora/distance/VekEquaProjectionInDirectionPtSur.h"

#include <algorithm>
#include <string_view>

#include "VekMathJets.h"
#include "VekMathPoint.h"
#include "VekReportIf.h"
#include "VekSurface.h"

VekEquaProjectionInDirectionPtSur* VekEquaProjectionInDirectionPtSur::Create(VekSoftwareConfiguration* configuration,
                                                                             const VekSurface* surface,
                                                                             const VekMathVector& direction, int patchU,
                                                                             int patchV) {
  if (VekReportIf(!surface)) return nullptr;
  const VekMathFunctionXY* s[3];
  surface->GetPatchEquation(patchU, patchV, s[0], s[1], s[2]);
  return new VekEquaProjectionInDirectionPtSur(configuration, direction, s[0], s[1], s[2],
                                               surface->GetToleranceObject());
}

VekEquaProjectionInDirectionPtSur::VekEquaProjectionInDirectionPtSur(
    VekSoftwareConfiguration* configuration, const VekMathVector& direction, const VekMathFunctionXY* x,
    const VekMathFunctionXY* y, const VekMathFunctionXY* z, const VekTolerance& tolerance)
    : VekMathJetSystemXY(configuration, tolerance), s_({x, y, z}) {
  complete_ = x && y && z;
  // The first direction is perpendicular to the x axis or, where the given direction is nearly parallel to that, to the
  // y axis.
  constexpr double kAlongX = 1e-6;
  // This is the squared length of the part of the direction beside the x axis. Compared with the
  // whole it is a squared sine, so the limit is an angle of about 0.001 radian: (1, 0.0005, 0)
  // gives 2.5e-7 and takes the second form.
  const double beside = direction[1] * direction[1] + direction[2] * direction[2];
  across_[0] = beside > kAlongX * direction.SquareNorm() ? VekMathVector(0, direction[2], -direction[1])
                                                         : VekMathVector(-direction[2], 0, direction[0]);
  across_[0].Normalize();
  // For the direction (0, 0, 1) the first vector is (0, 1, 0) and this one (-1, 0, 0).
  across_[1] = direction ^ across_[0];
  across_[1].Normalize();
}

void VekEquaProjectionInDirectionPtSur::SetPoint(const VekMathPoint& point) { point.GetCoord(point_); }

bool VekEquaProjectionInDirectionPtSur::IsAKindOf(const char* name) const {
  return std::string_view(name ? name : "") == IsA() || VekMathJetSystemXY::IsAKindOf(name);
}

void VekEquaProjectionInDirectionPtSur::EvalJet(double u, double v, int equation, int order, double jet[6]) const {
  // All six entries are cleared, so those above the requested order stay zero. With room for six,
  // the order may be 2 at most.
  std::fill_n(jet, 6, 0.0);
  for (int i = 0; i < 3; ++i) {
    double s[10];
    VekMathJet::Of(s_[i], u, v, order, s);
    // The point is constant, so it changes the value only and not the derivatives.
    s[0] -= point_[i];
    for (int k = 0; k < VekMathJet::kSize[order]; ++k) jet[k] += across_[equation][i] * s[k];
  }
}

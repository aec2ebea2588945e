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
    : VekMathSystemXY(configuration, tolerance), s_({x, y, z}) {
  complete_ = x && y && z;
  // The first direction is perpendicular to the x axis or, where the given direction is nearly parallel to that, to the
  // y axis.
  constexpr double kAlongX = 1e-6;
  const double beside = direction[1] * direction[1] + direction[2] * direction[2];
  across_[0] = beside > kAlongX * direction.SquareNorm() ? VekMathVector(0, direction[2], -direction[1])
                                                         : VekMathVector(-direction[2], 0, direction[0]);
  across_[0].Normalize();
  across_[1] = direction ^ across_[0];
  across_[1].Normalize();
}

void VekEquaProjectionInDirectionPtSur::SetPoint(const VekMathPoint& point) { point.GetCoord(point_); }

bool VekEquaProjectionInDirectionPtSur::IsAKindOf(const char* name) const {
  return std::string_view(name ? name : "") == IsA() || VekMathSystemXY::IsAKindOf(name);
}

void VekEquaProjectionInDirectionPtSur::EvalJet(double u, double v, int equation, int order, double jet[6]) const {
  std::fill_n(jet, 6, 0.0);
  for (int i = 0; i < 3; ++i) {
    double s[10];
    VekMathJet::Of(s_[i], u, v, order, s);
    s[0] -= point_[i];
    for (int k = 0; k < VekMathJet::kSize[order]; ++k) jet[k] += across_[equation][i] * s[k];
  }
}

double VekEquaProjectionInDirectionPtSur::Get(double u, double v, int equation, int index) const {
  double jet[6];
  EvalJet(u, v, equation, index == 0 ? 0 : index < 3 ? 1 : 2, jet);
  return jet[index];
}

void VekEquaProjectionInDirectionPtSur::EvalF(double u, double v, int mode, double* f, double* fu, double* fv,
                                              double* fuu, double* fuv, double* fvv) const {
  double* const out[6] = {f, fu, fv, fuu, fuv, fvv};
  EvalOne(u, v, 0, mode, out);
}

void VekEquaProjectionInDirectionPtSur::EvalG(double u, double v, int mode, double* g, double* gu, double* gv,
                                              double* guu, double* guv, double* gvv) const {
  double* const out[6] = {g, gu, gv, guu, guv, gvv};
  EvalOne(u, v, 1, mode, out);
}

void VekEquaProjectionInDirectionPtSur::EvalOne(double u, double v, int equation, int mode,
                                                double* const out[6]) const {
  double jet[6];
  EvalJet(u, v, equation, mode & 4 ? 2 : mode & 2 ? 1 : 0, jet);
  constexpr int kBits[6] = {1, 2, 2, 4, 4, 4};
  for (int i = 0; i < 6; ++i)
    if (mode & kBits[i] && out[i]) *out[i] = jet[i];
}

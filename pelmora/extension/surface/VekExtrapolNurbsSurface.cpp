/*
 * Lengthens a NURBS surface by given parameter lengths, and finds how long an extension may be
 * before the lines across a border fold over. An operator made without an explicit side extends
 * the surface at both corners as long as some side that can grow has not done so; later runs serve
 * only the side picked by FindSide. QuickRun tries lengths on copies of the rows, not on the
 * surface, and leaves the greatest in longest_.
 */
#include "pelmora/extension/VekExtrapolNurbsSurface.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "VekBSpline.h"
#include "VekExtendSpline.h"
#include "VekFactoryTools.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsBorders.h"
#include "VekNurbsSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/factories/ExtensionFactories.h"

using Side = VekExtrapolSurface::VekSurfaceSide;

// The signs pick the side: (-3, 2) gives LowUHighV. A zero length leaves its direction out, and
// two zeros end up as HighU.
static Side FindSide(const VekMathVector2D& lengths) {
  if (lengths[1] == 0) return lengths[0] < 0 ? VekExtrapolSurface::LowU : VekExtrapolSurface::HighU;
  if (lengths[0] == 0) return lengths[1] < 0 ? VekExtrapolSurface::LowV : VekExtrapolSurface::HighV;
  if (lengths[0] < 0) return lengths[1] < 0 ? VekExtrapolSurface::LowULowV : VekExtrapolSurface::LowUHighV;
  return lengths[1] < 0 ? VekExtrapolSurface::HighULowV : VekExtrapolSurface::HighUHighV;
}

// The side is found here, before the delegated constructor drops the signs of the lengths.
VekExtrapolNurbsSurface::VekExtrapolNurbsSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekNurbsSurface* surface, const VekMathVector2D& lengths,
                                                 const VekSurParam& from)
    : VekExtrapolNurbsSurface(factory, configuration, surface, FindSide(lengths), lengths, from) {
  growsAllRound_ = true;
  leastAllRound_ = 10 * VekToleranceOf(factory).Scale();
}

VekExtrapolNurbsSurface::VekExtrapolNurbsSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekNurbsSurface* surface, Side side, const VekMathVector2D& lengths,
                                                 const VekSurParam& from)
    : factory_(factory),
      configuration_(configuration),
      surface_(surface),
      lengths_(std::fabs(lengths[0]), std::fabs(lengths[1])),
      from_(from),
      side_(side) {}

// Whether each side that can grow has done so.
static bool HasGrownAllRound(const VekNurbsSurface& surface, const VekTolerance& tolerance) {
  double curved[4], total[4];
  int alongU, alongV;
  surface.GetExtrapolationRecord(curved, total, alongU, alongV);
  const VekNurbsBiparData data = surface.GetDefinition();
  for (int direction = 1; direction <= 2; ++direction) {
    const VekNurbsBorders borders(data.GetRows(direction), data.IsRational(), tolerance);
    // total runs direction 1 low, high, then direction 2 low, high, so direction 2 at its high end
    // is total[3]. A smooth seam or a border that is a point is not waited for.
    for (int end = 0; end < 2; ++end)
      if (total[2 * (direction - 1) + end] == 0 && !borders.isSmoothSeam && !borders.isPoint[end]) return false;
  }
  return true;
}

void VekExtrapolNurbsSurface::Run() {
  if (VekReportMissing(factory_, surface_)) return;
  // The run all round replaces the one-sided one, so from_ and side_ play no part until each side
  // has grown.
  if (growsAllRound_ && !HasGrownAllRound(*surface_, VekToleranceOf(factory_))) return RunAllRound();
  VekExtrapolSurface(factory_, surface_, &from_, side_, lengths_, 0, configuration_.Get(),
                     VekExtrapolSurface::ParameterForm)
      .Run();
}

void VekExtrapolNurbsSurface::RunAllRound() {
  // Both directions get the same length, the largest of the three: 3 and 5 with a least of 1 give
  // 5.
  const double length = std::max({lengths_[0], lengths_[1], leastAllRound_});
  const VekSurLimits limits = surface_->GetMaxLimits();
  for (const bool atHigh : {false, true}) {
    const VekSurParam corner = atHigh ? limits.GetHigh() : limits.GetLow();
    VekExtrapolSurface(factory_, surface_, &corner,
                       atHigh ? VekExtrapolSurface::HighUHighV : VekExtrapolSurface::LowULowV,
                       VekMathVector2D(length, length), 0, configuration_.Get(), VekExtrapolSurface::ParameterForm)
        .Run();
  }
}

namespace {

// Whether the lines across a border still lie side by side at the end of an extension.
bool StaysOpen(VekBSpline rows, bool isRational, bool atHighEnd, double length, const VekTolerance& tolerance) {
  // A row holds width numbers, stride to a pole: 12 numbers are 3 rational poles or 4 plain ones.
  // rows is a copy, so VekExtendSpline may stretch it.
  const int stride = isRational ? 4 : 3, width = rows.width;
  const auto getBorder = [&] {
    const int row = atHighEnd ? static_cast<int>(rows.poles.size()) / width - 1 : 0;
    std::vector<VekMathPoint> border;
    for (int column = 0; column < width; column += stride) border.push_back(VekGetPole(rows, isRational, row, column));
    return border;
  };
  const std::vector<VekMathPoint> before = getBorder();
  VekExtendSpline(rows, stride, isRational, atHighEnd, length, 10 * tolerance.Epsg());
  const std::vector<VekMathPoint> after = getBorder();
  // A negative product means two neighbouring poles have changed order: a step (1,0,0) that
  // becomes (-0.2,0,0) gives -0.2.
  for (size_t i = 1; i < before.size(); ++i)
    if ((before[i] - before[i - 1]) * (after[i] - after[i - 1]) < 0) return false;
  return true;
}

}  // namespace

void VekNewExtrapolNurbsSurface::QuickRun() {
  // Stays 0 for missing input and for a surface with a smooth seam or a border that is a point.
  longest_ = 0;
  if (VekReportMissing(factory_, surface_)) return;
  const VekTolerance& tolerance = VekToleranceOf(factory_);
  const VekNurbsBiparData data = surface_->GetDefinition();
  // Carried through the borders and only made shorter, so the final length suits the tightest one.
  double reached = tolerance.ModelSize();
  for (int direction = 1; direction <= 2; ++direction) {
    const VekBSpline rows = data.GetRows(direction);
    const VekNurbsBorders borders(rows, data.IsRational(), tolerance);
    if (borders.isSmoothSeam || borders.isPoint[0] || borders.isPoint[1]) return;
    for (const bool atHighEnd : {false, true}) {
      const auto isOpen = [&](double length) {
        return StaysOpen(rows, data.IsRational(), atHighEnd, length, tolerance);
      };
      if (isOpen(reached)) continue;
      double open = 0;
      // Halving keeps open at a length that passed, or 0, and reached at one that failed. From 0
      // and 100 with a fold at 30 the middles are 50, 25 and 37.5. Taking open at the end errs on
      // the short side.
      while (reached - open > 1e-2 * tolerance.Scale()) {
        const double middle = (open + reached) / 2;
        (isOpen(middle) ? open : reached) = middle;
      }
      reached = open;
    }
  }
  longest_ = reached;
}

// --- Factories

VekExtrapolNurbsSurface* VekCreateExtrapolSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekNurbsSurface* surface, const VekMathVector2D& lengths,
                                                   const VekSurParam& from) {
  if (VekReportMissing(factory, surface)) return nullptr;
  return new VekExtrapolNurbsSurface(factory, configuration, const_cast<VekNurbsSurface*>(surface), lengths, from);
}

VekExtrapolNurbsSurface* CreateExtrapolation(VekGeoFactory* factory, const VekNurbsSurface* surface,
                                             const VekMathVector2D& lengths, const VekSurParam& from) {
  // Held by a unique_ptr so that the operator is freed if Run throws.
  std::unique_ptr<VekExtrapolNurbsSurface> made(VekCreateExtrapolSurfaces(factory, nullptr, surface, lengths, from));
  if (made) made->Run();
  return made.release();
}

// The parts of a direction in space along the lines of the surface.
VekExtrapolNurbsSurface* CreateExtrapolation(VekGeoFactory* factory, const VekNurbsSurface* surface,
                                             const VekMathVector& direction, const VekSurParam& from) {
  if (VekReportMissing(factory, surface)) return nullptr;
  VekMathVector Su, Sv;
  surface->EvalFirstDeriv(from, Su, Sv);
  // The signed length of direction along the line: (3,4,0) on (2,0,0) gives 6 / 2 = 3. A vanishing
  // derivative gives 0 instead of a division by zero.
  const auto along = [&](const VekMathVector& line) { return line.Norm() > 0 ? direction * line / line.Norm() : 0; };
  return CreateExtrapolation(factory, surface, VekMathVector2D(along(Su), along(Sv)), from);
}

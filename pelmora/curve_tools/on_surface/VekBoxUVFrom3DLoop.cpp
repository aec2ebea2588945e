/*
 * Finds the u and v range of a surface that a loop of curves covers, rounded out to whole patches.
 * AddCurve collects the pieces, and Run chooses between two searches: by the parameter boxes of
 * the curves if each is a pcurve on this very surface, otherwise by comparing boxes in space. Both
 * searches give a rectangle of patch indices, which Run turns into box_. GetBoxUV is meant to be
 * called after Run.
 */
#include "pelmora/curve_tools/VekBoxUVFrom3DLoop.h"

#include <algorithm>
#include <climits>

#include "VekBoxTree.h"
#include "VekExtGeoOperator.h"
#include "VekFactoryTools.h"
#include "VekFrFNurbsBipar.h"
#include "VekMathBox.h"
#include "VekNurbsSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/factories/CurveToolsFactories.h"

VekBoxUVFrom3DLoop* VekCreateBoxUVFrom3DLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             VekFrFNurbsBipar* bipar) {
  if (VekReportIf(VekIsMissing(factory) || !bipar)) return nullptr;
  return new VekBoxUVFrom3DLoop(factory, configuration, bipar);
}
VekBoxUVFrom3DLoop* VekCreateBoxUVFrom3DLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekSurface* surface) {
  if (VekReportMissing(factory, surface)) return nullptr;
  return new VekBoxUVFrom3DLoop(factory, configuration, const_cast<VekSurface*>(surface));
}

// A rectangle of patches, empty at first.
struct VekBoxUVFrom3DLoop::Patches {
  // Low values start at the largest int and high ones at the smallest, so the first Add replaces
  // all four. Adding patch (0, 0) and then (2, 1) gives u 0 to 2 and v 0 to 1, including the
  // patches between them.
  int lowU = INT_MAX, lowV = INT_MAX, highU = INT_MIN, highV = INT_MIN;
  // Looking at u is enough, because Add sets both directions together.
  bool IsEmpty() const { return lowU > highU; }
  void Add(int i0, int j0, int i1, int j1) {
    lowU = std::min(lowU, i0), lowV = std::min(lowV, j0);
    highU = std::max(highU, i1), highV = std::max(highV, j1);
  }
  void Add(const VekSurLimits& limits) {
    double u0, v0, u1, v1;
    int i0, j0, i1, j1;
    // Only the patch indices are used; the parameters come along because the call returns both.
    limits.GetLocalExtremities(u0, v0, u1, v1, i0, j0, i1, j1);
    Add(i0, j0, i1, j1);
  }
};

VekBoxUVFrom3DLoop::VekBoxUVFrom3DLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       VekSurface* surface)
    : VekGeoOperator(factory), configuration_(configuration), surface_(surface) {
  VekExtGeoOperator::SetConfig(this, configuration, VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig);
}

VekBoxUVFrom3DLoop::VekBoxUVFrom3DLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       VekFrFNurbsBipar* bipar)
    : VekBoxUVFrom3DLoop(factory, configuration, static_cast<VekSurface*>(nullptr)) {
  // On failure surface_ stays null, and Run then stops at its first check.
  if (VekReportIf(!factory || !bipar)) return;
  surface_ = bipar->ConvertToNurbsSurface(factory);
  // Marks the converted surface as this object's own, so that the destructor removes it from the
  // factory.
  isOwner_ = true;
}

VekBoxUVFrom3DLoop::~VekBoxUVFrom3DLoop() {
  if (isOwner_) GetFactory()->Remove(surface_);
}

VEK_CLASS_RECORD(VekBoxUVFrom3DLoop, VekGeoOperator)

void VekBoxUVFrom3DLoop::AddCurve(VekCurve* curve, const VekCrvLimits& limits) { loop_.push_back({curve, limits}); }

int VekBoxUVFrom3DLoop::Run() {
  // Cleared before the checks, so that a run which stops early does not leave the box of an
  // earlier run readable. The return value is 0 in either case.
  hasRun_ = isFound_ = 0;
  if (VekReportMissing(surface_)) return 0;
  for (const Piece& piece : loop_)
    if (VekReportMissing(piece.curve)) return 0;
  // The type is tested before the cast. An empty loop passes as well and so goes to FindByPCurves,
  // never to the tree search, whose index range would end at -1.
  arePCurves_ = std::all_of(loop_.begin(), loop_.end(), [&](const Piece& piece) {
    return piece.curve->IsATypeOf(VekPCurve::kType) &&
           static_cast<const VekPCurve*>(piece.curve)->GetSurface() == surface_;
  });
  const Patches found = arePCurves_ ? FindByPCurves() : FindByBoxes();
  if (!found.IsEmpty()) {
    // The box goes from the low corner of the first patch to the high corner of the last. With
    // patches of u 0 to 10, 10 to 20 and 20 to 30, a find in the first two gives 0 to 20.
    VekSurLimits first, last;
    surface_->GetPatchLimits(found.lowU, found.lowV, first);
    surface_->GetPatchLimits(found.highU, found.highV, last);
    const VekSurParam &low = first.GetLow(), &high = last.GetHigh();
    box_ = VekMathBox2D(VekMathPoint2D(low.GetParamU(), low.GetParamV()),
                        VekMathPoint2D(high.GetParamU(), high.GetParamV()));
    isFound_ = 1;
  }
  hasRun_ = 1;
  return 0;
}

// Uses the limits of the curves themselves, not those given with them. A loop that runs along the borders of patches,
// or touches them, does not need those beyond.
VekBoxUVFrom3DLoop::Patches VekBoxUVFrom3DLoop::FindByPCurves() const {
  Patches found;
  VekSurLimits all;
  for (const Piece& piece : loop_) {
    VekSurLimits box;
    static_cast<const VekPCurve*>(piece.curve)->GetBoxUV(piece.curve->GetLimits(), box);
    all.AddInside(box);
  }
  if (all.IsEmpty()) return found;
  double low[2], high[2];
  all.GetExtremities(low[0], low[1], high[0], high[1]);
  for (const int k : {0, 1}) {
    // Half the width is the most that may be cut from each end, so low never passes high. With a
    // tolerance of 0.1, the range 0 to 10 becomes 0.1 to 9.9, while 5 to 5.1 shrinks to the single
    // value 5.05.
    const double slack = std::min(surface_->GetToleranceObject().Epsg(), 0.5 * (high[k] - low[k]));
    low[k] += slack, high[k] -= slack;
  }
  found.Add(VekSurLimits(low[0], low[1], high[0], high[1], surface_->GetParamReference()));
  return found;
}

VekBoxUVFrom3DLoop::Patches VekBoxUVFrom3DLoop::FindByBoxes() const {
  std::vector<VekMathBox> boxes(loop_.size());
  // Here the limits given to AddCurve count, unlike in FindByPCurves.
  for (size_t k = 0; k < loop_.size(); ++k) loop_[k].curve->GetBoundingBox(loop_[k].limits, boxes[k]);
  const VekBoxTree curves(boxes);
  Patches all, found;
  all.Add(surface_->GetLimits());
  for (int j = all.lowV; j <= all.highV; ++j)
    for (int i = all.lowU; i <= all.highU; ++i) {
      VekMathBox patch;
      surface_->GetPatchBox(i, j, patch);
      // Widened so that a curve box within tolerance_ of the patch box still counts as touching
      // it.
      patch.Inflate(tolerance_);
      const VekBoxTree one({patch});
      // Boxes that meet do not prove that the curve meets the patch, so the result may be larger
      // than the loop needs.
      if (!VekBoxTree::FindNear({one, 0, 0}, {curves, 0, curves.GetSize() - 1}, 0, 0).empty()) found.Add(i, j, i, j);
    }
  return found;
}

void VekBoxUVFrom3DLoop::GetBoxUV(VekMathBox2D& box) const {
  if (hasRun_ && isFound_)
    box = box_;
  else
    box.SetEmpty();
}

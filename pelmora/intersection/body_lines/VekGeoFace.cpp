/*
 * Tells where a trimmed surface meets boxes and lines, and which way its normal points. The
 * constructor collects the surface, its limits and the curves of the loops. Box tests use the
 * surface within its limits only, while meetings with lines are also checked against the loops.
 * Both searches share one tree of surface parts that is halved on demand, so even a query changes
 * the object.
 */
#include "pelmora/intersection/VekGeoFace.h"

#include <algorithm>

#include "VekDomain.h"
#include "VekEdge.h"
#include "VekEdgeCurve.h"
#include "VekFace.h"
#include "VekGeoFactory.h"
#include "VekLineLattice.h"
#include "VekMathInterruption.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekSurfaceCells.h"
#include "pelmora/intersection/VekPositionPtLoop.h"

VekGeoFace::VekGeoFace(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekFace* face,
                       short orientation)
    : factory_(factory), configuration_(configuration), limits_(face->GetLimits()) {
  short onSurface = 1;
  surface_ = face->GetSurface(&onSurface);
  // Minus the product of both signs: 1 and 1 give -1, and GetNormal then turns the normal of the
  // surface round.
  orientation_ = static_cast<short>(-onSurface * orientation);
  surface_->GetBoundingBox(limits_, box_);
  cells_ = std::make_unique<VekSurfaceCells>(surface_, limits_);
  for (int rank = 1; rank <= face->GetNumberOfLoops(); ++rank) {
    const VekDomain* const domain = face->GetLoop(rank);
    Loop loop;
    for (int i = 1; i <= domain->GetNumberOfCells(); ++i) {
      short sense = 1;
      const auto* const edge = static_cast<const VekEdge*>(domain->GetCell(i, &sense));
      int occurrence = 1;  // a seam has a curve for each time that the loop passes it
      for (int j = 1; j < i; ++j) occurrence += domain->GetCell(j) == edge;
      const VekPCurve* const curve = face->GetPCurve(edge, occurrence);
      if (VekReportIf(!curve)) continue;
      VekCrvParam ends[2], onCurve[2];
      edge->GetParams(ends[0], ends[1]);
      const VekCurve* const whole = edge->GetCurve();
      // The edge gives its ends on its own curve, but the loop needs them on the curve of this
      // face. Only a VekEdgeCurve converts them; with other curves the values are taken over as
      // they are.
      for (int k = 0; k < 2; ++k) {
        onCurve[k] = ends[k];
        if (whole->IsATypeOf(VekEdgeCurve::kType))
          static_cast<const VekEdgeCurve*>(whole)->GetEquivalentParam(ends[k], whole, curve, onCurve[k]);
      }
      if (sense < 0) std::swap(onCurve[0], onCurve[1]);
      loop.curves.push_back(curve), loop.starts.push_back(onCurve[0]), loop.ends.push_back(onCurve[1]);
    }
    // IsInside takes the loop at index 0 for the outer one, whatever its rank in the face.
    loops_.insert(domain->IsOuter() ? loops_.begin() : loops_.end(), std::move(loop));
  }
}

VekGeoFace::~VekGeoFace() = default;

int VekGeoFace::FindPosition(Loop& loop, const VekSurParam& place) const {
  if (!loop.position)
    loop.position =
        std::make_unique<VekPositionPtLoop>(factory_, configuration_.Get(), place, static_cast<int>(loop.curves.size()),
                                            loop.curves.data(), loop.starts.data(), loop.ends.data());
  loop.position->SetSurParam(place);
  loop.position->Run();
  return loop.position->GetPosition();
}

bool VekGeoFace::IsInside(const VekSurParam& place) {
  for (size_t i = 0; i < loops_.size(); ++i) {
    const int position = FindPosition(loops_[i], place);
    // The outer loop rejects negative positions and the others reject positive ones, so a place in
    // a hole fails. Zero passes both tests.
    if (i == 0 ? position < 0 : position > 0) return false;
  }
  return true;
}

void VekGeoFace::GetNormal(const VekSurParam& place, VekMathVector& normal) const {
  // Where the surface yields no normal the x axis stands in, and it is turned by the orientation
  // too.
  if (!surface_->EvalNormal(place, normal)) normal = VekMathVector(1, 0, 0);
  if (orientation_ < 0) normal = -normal;
}

bool VekGeoFace::IntersectsBox(const VekMathBox& box) {
  VekMathPoint low, high;
  box.GetLow(low), box.GetHigh(high);
  if (box.IsEmpty()) return false;
  constexpr double kSmall = 0.01;  // of the box: nearer is taken for a meeting
  // With a diagonal of 100 this is 1, unless the resolution is larger. It also bounds how far
  // parts are halved.
  const double small = std::max(kSmall * low.DistanceTo(high), factory_->GetResolution());
  std::vector<int> stack;
  for (int i = 0; i < cells_->GetSize(); ++i) stack.push_back(i);
  while (!stack.empty()) {
    VekMathInterruption::Check();
    const int at = stack.back();
    stack.pop_back();
    const VekSurfaceCell& cell = (*cells_)[at];
    bool isApart = false, isIn = true;
    for (int k = 0; k < 3; ++k) {
      isApart |= cell.low[k] > high[k] || cell.high[k] < low[k];
      isIn &= cell.P[k] >= low[k] && cell.P[k] <= high[k];
    }
    if (isApart) continue;
    // A centre in the box settles it. A part this small that could not be ruled out counts as
    // well, so a face that only comes near may be kept.
    if (isIn || std::max(cell.size[0], cell.size[1]) < small) return true;
    const int child = cells_->GetChildren(at);
    stack.push_back(child), stack.push_back(child + 1);
  }
  return false;
}

void VekGeoFace::IntersectLines(const VekLineLattice& lines, const int low[2], const int high[2], const Visit& visit) {
  for (const VekLineLattice::Meeting& at : lines.Intersect(*surface_, *cells_, low, high, factory_->GetResolution())) {
    const VekSurParam place = surface_->CreateParam(at.u, at.v);
    // The lattice is given the surface but not the loops, so meetings in holes or beyond the
    // border are dropped here.
    if (IsInside(place)) visit(at.i, at.j, at.t, place, at.point);
  }
}

/*
 * Narrows a list of faces down box by box and intersects those that are left with lines through
 * the middle of the box. An octant tests only the faces its parent kept, so the lists never grow
 * on the way down. All boxes share the borrowed faces, which have to outlive them.
 */
#include "VekGeoBox.h"

#include "VekGeoFactory.h"
#include "VekLineLattice.h"
#include "VekMathAxis.h"
#include "VekMathLine.h"
#include "VekMathSetOfPointsND.h"
#include "VekSurParam.h"
#include "pelmora/intersection/VekGeoFace.h"
#include "pelmora/intersection/VekGeoOctreeSolver.h"

VekGeoBox::VekGeoBox(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathBox& box,
                     const std::vector<VekGeoFace*>& faces)
    : factory_(factory), configuration_(configuration), box_(box) {
  for (VekGeoFace* face : faces)
    if (face && face->IntersectsBox(box)) faces_.push_back(face);
}

VekPGMGeoBox** VekGeoBox::Subdivide() {
  auto** const children = new VekPGMGeoBox* [8] {};
  VekMathPoint corners[2];
  box_.GetLow(corners[0]), box_.GetHigh(corners[1]);
  const VekMathPoint centre = box_.GetBoxCenter();
  for (int i = 0; i < 8; ++i) {
    // The bits of i choose the corner: 5 is 101, which gives high x, low y and high z.
    const VekMathPoint corner(corners[i / 4][0], corners[i / 2 % 2][1], corners[i % 2][2]);
    auto* const child = new VekGeoBox(factory_, configuration_.Get(), VekMathBox(centre, corner), faces_);
    if (child->IsEmpty())
      delete child;
    else
      children[i] = child;
  }
  return children;
}

int VekGeoBox::IntersectLine(const VekMathLine& line, VekMathSetOfPointsND*& result) {
  VekMathVector first, second;
  const VekMathVector along = line.GetDirection();
  VekMathFrameOf(along, first, second);
  const VekLineLattice through(box_.GetBoxCenter(), first, second, along);
  // Line (0, 0) of the lattice runs through its origin, here the middle of the box.
  constexpr int kOnly[2] = {0, 0};
  int found = 0;
  for (VekGeoFace* face : faces_)
    face->IntersectLines(through, kOnly, kOnly, [&](int, int, double, const VekSurParam&, const VekMathPoint& point) {
      if (!box_.IsContaining(point, factory_->GetResolution())) return;
      // Projected from the origin of the given line, because the lattice measures from the middle
      // of the box.
      const double row[4] = {point[0], point[1], point[2], (point - line.GetOrigin()) * along};
      if (!result) result = new VekMathSetOfPointsND(4);
      result->AddPoint(row);
      ++found;
    });
  return found;
}

int VekGeoBox::IntersectThirteenLines(VekMathSetOfPointsND* results[13]) {
  int found = 0;
  for (int k = 0; k < VekGeoOctreeSolver::kDirections; ++k) {
    // What the caller had in the array is overwritten, and an entry stays null when its line meets
    // nothing.
    results[k] = nullptr;
    found += IntersectLine(VekMathLine(box_.GetBoxCenter(), VekGeoOctreeSolver::GetLightLine(k)), results[k]);
  }
  return found;
}

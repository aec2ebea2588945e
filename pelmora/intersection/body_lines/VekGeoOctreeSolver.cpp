/*
 * Samples bodies on a cube of equal cells: through the middle of each cell run lines in 13
 * directions, and each place where one meets a face becomes a row of seven numbers. A run rebuilds
 * the faces, lays the cube around their boxes, collects the finds face by face and sorts them by
 * cell. Lines are not cast cell by cell: one lattice per direction serves all cells at once, and a
 * find is assigned to its cell afterwards.
 */
#include "pelmora/intersection/VekGeoOctreeSolver.h"

#include <algorithm>
#include <cmath>

#include "VekBody.h"
#include "VekDomain.h"
#include "VekFace.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekLineLattice.h"
#include "VekMathBox.h"
#include "VekOzmVersionLevels.h"
#include "VekReportIf.h"
#include "VekSurParam.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekGeoFace.h"

VEK_CLASS_RECORD(VekGeoOctreeSolver, VekGeoOperator)

namespace {

// From the middle of a cell to that of the next one along each line. The two axes that are left lead to the other lines
// of the same direction, so that each middle lies on one of them.
constexpr int kSteps[VekGeoOctreeSolver::kDirections][3] = {{0, 0, 1},   {0, 1, 0},  {1, 0, 0}, {1, 1, 1},  {-1, 1, 1},
                                                            {-1, -1, 1}, {1, -1, 1}, {1, 0, 1}, {0, -1, 1}, {-1, 0, 1},
                                                            {0, 1, 1},   {1, 1, 0},  {-1, 1, 0}};

// 2 to the power of 20 makes 1048576 cells along a side, which still fits an int.
constexpr int kDeepest = 20;

}  // namespace

VekMathVector VekGeoOctreeSolver::GetLightLine(int k) {
  if (k < 0 || k >= kDirections) VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "direction", "GetLightLine");
  VekMathVector line(kSteps[k][0], kSteps[k][1], kSteps[k][2]);
  // Here the steps get length 1, so each part of (1, 1, 1) becomes about 0.577; IntersectFace uses
  // them at full length.
  line.Normalize();
  return line;
}

VekGeoOctreeSolver::VekGeoOctreeSolver(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekListPtrVekBody& bodies, int depth)
    : VekGeoOperator(factory), configuration_(configuration), depth_(depth) {
  for (int i = 1; i <= bodies.Size(); ++i)
    if (!VekReportMissing(bodies[i])) bodies_.Append(bodies[i]);
}

VekGeoOctreeSolver::VekGeoOctreeSolver(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekBody* body,
                                       int depth)
    : VekGeoOperator(factory), configuration_(configuration), depth_(depth) {
  if (!VekReportMissing(body)) bodies_.Append(body);
}

VekGeoOctreeSolver::~VekGeoOctreeSolver() {
  // Members would otherwise be destroyed after this body, and so after the scale manager is gone.
  faces_.clear();
  VekGeoQBRScaleManager::DeleteScaleManager(this);
}

VekSoftwareConfiguration* VekGeoOctreeSolver::GetSoftwareConfiguration() const {
  const int level = GetOzmLevel(configuration_.Get(), "VekGeoOctreeSolver::GetSoftwareConfiguration");
  // Below this level the caller gets null, even though a configuration is held.
  return level >= VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig ? configuration_.Get() : nullptr;
}

// Faces with positive orientation come first, then the negative ones. The solver owns both the
// faces and the array, and each call, also the one made by RunOperator, invalidates what an
// earlier call handed out.
int VekGeoOctreeSolver::CreateGeoFaces(VekPGMGeoFace**& faces) {
  faces_.clear(), handles_.clear();
  for (const short wanted : {1, -1})
    for (int b = 1; b <= bodies_.Size(); ++b) {
      if (VekReportMissing(bodies_[b])) continue;
      VekListPtrVekDomain shells;
      bodies_[b]->GetDomains(2, shells);
      for (int s = 1; s <= shells.Size(); ++s)
        for (int i = 1; i <= shells[s]->GetNumberOfCells(); ++i) {
          short orientation = 1;
          const auto* const face = static_cast<const VekFace*>(shells[s]->GetCell(i, &orientation));
          if ((orientation < 0 ? -1 : 1) != wanted) continue;
          // An excluded face keeps its place as null, so it is counted too and users of the array
          // have to skip it.
          faces_.push_back(face->IsExcludedFromSampling()
                               ? nullptr
                               : std::make_unique<VekGeoFace>(GetFactory(), configuration_.Get(), face, wanted));
          handles_.push_back(faces_.back().get());
        }
    }
  faces = handles_.data();
  return static_cast<int>(handles_.size());
}

int VekGeoOctreeSolver::RunOperator() {
  // Made before the checks, so that an early return leaves an empty set and not the rows of the
  // last run.
  points_ = std::make_unique<VekMathSetOfPointsND>(7);
  if (VekReportIf(!GetFactory())) return 0;
  if (depth_ < 0 || depth_ > kDeepest)
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "depth", "Run", "VekGeoOctreeSolver");
  VekPGMGeoFace** handles;
  CreateGeoFaces(handles);
  VekMathBox box;
  for (const auto& face : faces_)
    if (face) box.AddInside(face->GetBox());
  if (box.IsEmpty()) return 0;
  // The margin keeps faces that lie on the border of the box inside the outermost cells.
  box.Inflate(GetModelTolerance().Scale());
  VekMathPoint corners[2];
  box.GetLow(corners[0]), box.GetHigh(corners[1]);
  double side = 0;
  for (int k = 0; k < 3; ++k) side = std::max(side, corners[1][k] - corners[0][k]);
  const int cells = 1 << depth_;
  // The cube shares its centre with the box and takes the longest side. At depth 3 a side of 40
  // gives 8 cells of width 5.
  const VekMathPoint low = box.GetBoxCenter() - VekMathVector(side, side, side) * 0.5;
  std::vector<Find> finds;
  for (const auto& face : faces_)
    if (face) IntersectFace(*face, low, side / cells, cells, finds);
  // Cells are ordered by x, then y, then z. Being stable, the sort leaves the finds of one cell in
  // the order of faces, then of directions.
  std::ranges::stable_sort(finds, [](const Find& a, const Find& b) {
    return std::lexicographical_compare(a.cell, a.cell + 3, b.cell, b.cell + 3);
  });
  for (const Find& find : finds) points_->AddPoint(find.row);
  return 0;
}

void VekGeoOctreeSolver::IntersectFace(VekGeoFace& face, const VekMathPoint& low, double width, int cells,
                                       std::vector<Find>& finds) const {
  double box[6];
  face.GetBox().GetLimits(box);
  const VekMathPoint first = low + VekMathVector(width, width, width) * 0.5;
  for (int k = 0; k < kDirections; ++k) {
    const int* const step = kSteps[k];
    // The last axis with a step is the line's own: (1, 1, 0) gives y, and x and z are left. Its
    // step is 1 in the whole table, so the cell number along it equals the number of the middle.
    const int own = step[2] ? 2 : step[1] ? 1 : 0, others[2] = {own == 0 ? 1 : 0, own == 2 ? 1 : 2};
    VekMathVector sides[2];
    for (int d = 0; d < 2; ++d) sides[d] = VekMathVector(others[d] == 0, others[d] == 1, others[d] == 2) * width;
    // The direction is as long as the way to the next middle, so t counts cells and not lengths.
    const VekLineLattice lines(first, sides[0], sides[1], VekMathVector(step[0], step[1], step[2]) * width);
    double range[2][2] = {{1e300, -1e300}, {1e300, -1e300}};
    for (int corner = 0; corner < 8; ++corner) {
      const VekMathPoint p(box[corner & 1], box[2 + (corner >> 1 & 1)], box[4 + (corner >> 2)]);
      for (int d = 0; d < 2; ++d) {
        const double at = lines.GetCoordinate(d, p);
        range[d][0] = std::min(range[d][0], at), range[d][1] = std::max(range[d][1], at);
      }
    }
    int from[2], to[2];
    // The corners of the face's box bound the lines that can meet it. The numbers are not cut to
    // the cube, because a slanting line may start outside and enter it later.
    for (int d = 0; d < 2; ++d)
      from[d] = static_cast<int>(std::floor(range[d][0])), to[d] = static_cast<int>(std::ceil(range[d][1]));
    face.IntersectLines(lines, from, to, [&](int i, int j, double t, const VekSurParam& at, const VekMathPoint& p) {
      // The middles along the line have whole numbers.
      const int middle = static_cast<int>(std::floor(t + 0.5));
      Find find{{}, k, {}};
      for (int d = 0; d < 3; ++d) {
        // With step (1, 1, 1), i = -2, j = 0 and t = 3.2 the middle is 3 and the cell is (1, 3,
        // 3).
        find.cell[d] = middle * step[d] + (d == others[0] ? i : d == others[1] ? j : 0);
        if (find.cell[d] < 0 || find.cell[d] >= cells) return;  // the line left the cube at an edge
        find.row[d] = p[d];
      }
      VekMathVector normal;
      face.GetNormal(at, normal);
      // Position between the borders of the cell, from -1 up to but not including 1, with 0 in the
      // middle: t = 3.2 gives 0.4. Halfway, as at t = 2.5, the find goes to the next cell as -1.
      find.row[3] = 2 * (t - middle);
      for (int d = 0; d < 3; ++d) find.row[4 + d] = normal[d];
      finds.push_back(find);
    });
  }
}

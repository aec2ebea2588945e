/*
 * Takes a sheet of degree one apart into its flat walls and builds a surface of its own for each
 * wall that the caller calls near. Patches keeps the cells as a grid, with the creases between
 * them; FindWalls tells where walls begin in each parameter, and GetWall gathers the corners from
 * which the new surface is made. This is tried first with patches joined up to the next crease,
 * then with each patch alone. Separate from this, VekCutsAtFolds tells by a version level which
 * rule applies to lines at folds.
 */
#include "VekFlatWalls.h"

#include <algorithm>

#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterruption.h"
#include "VekNurbsShape.h"
#include "VekNurbsSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurfaceFeatures.h"
#include "VekTemporary.h"

namespace {

// The flat patches of a folded sheet, in columns of the same u.
class Patches {
 public:
  Patches(const VekSurface& sheet, const VekSurLimits& limits)
      : sheet_(sheet),
        cells_(VekFindSmoothCells(sheet, limits)),
        folds_(VekSurfaceFeatures(sheet, limits).FindCreases()) {
    // The cells must come column by column, v running fastest, and all columns must be equally
    // long: Get relies on it. Then the length of the first column gives both counts.
    const auto isFirst = [&](const VekSmoothCell& cell) { return cell.low[0] == cells_[0].low[0]; };
    counts_[1] = static_cast<size_t>(std::ranges::count_if(cells_, isFirst));
    counts_[0] = counts_[1] > 0 ? cells_.size() / counts_[1] : 0;
  }

  // The ranks at which walls begin, and the one behind the last. Between patches of one wall nothing folds, as at
  // superfluous knots; unless `joins`, each patch is one.
  std::vector<size_t> FindWalls(int d, bool joins) const {
    std::vector<size_t> ranks;
    for (size_t rank = 0; rank < counts_[d]; ++rank) {
      const double line = (d == 0 ? Get(rank, 0) : Get(0, rank)).low[d];
      const auto isHere = [&](const VekCrease& fold) { return fold.k == d && fold.value == line; };
      // Four patches that begin at 0, 1, 2 and 3, with a crease at 2, give the ranks 0, 2, 4 when
      // joined, and 0, 1, 2, 3, 4 otherwise.
      if (rank == 0 || !joins || std::ranges::any_of(folds_, isHere)) ranks.push_back(rank);
    }
    // Without patches this is the only rank, and the loops over pairs of ranks do nothing.
    ranks.push_back(counts_[d]);
    return ranks;
  }

  struct Wall {
    std::vector<double> lines[2];  // between patches, and its sides
    VekMathGridOfPoints corners;   // where they cross
  };
  Wall GetWall(size_t firstU, size_t lastU, size_t firstV, size_t lastV) const {
    // One corner more than patches in each direction.
    Wall wall = {{}, VekMathGridOfPoints(static_cast<int>(lastU - firstU) + 1, static_cast<int>(lastV - firstV) + 1)};
    for (size_t i = firstU; i <= lastU; ++i)
      for (size_t j = firstV; j <= lastV; ++j) {
        // No patch of the wall begins at its last line, so the high end of the patch before is
        // taken there. For patches 0 and 1, corner 2 is the high end of patch 1. This also keeps
        // the evaluation on the wall's own side of the fold.
        const VekSmoothCell& cell = Get(std::min(i, lastU - 1), std::min(j, lastV - 1));
        const double u = (i < lastU ? cell.low : cell.high)[0], v = (j < lastV ? cell.low : cell.high)[1];
        double place[3];
        sheet_.EvalJet(cell.i, cell.j, u, v, 0, place);
        wall.corners(static_cast<int>(i - firstU), static_cast<int>(j - firstV)) = VekMathPoint(place);
        // Each line is noted once, from the first corner on it, and thus in the order of the
        // corners.
        if (j == firstV) wall.lines[0].push_back(u);
        if (i == firstU) wall.lines[1].push_back(v);
      }
    return wall;
  }

 private:
  const VekSmoothCell& Get(size_t i, size_t j) const { return cells_[i * counts_[1] + j]; }

  const VekSurface& sheet_;
  const std::vector<VekSmoothCell> cells_;
  const std::vector<VekCrease> folds_;
  size_t counts_[2];
};

}  // namespace

std::vector<VekFlatWall> VekFindFlatWalls(const VekSurface& sheet, const VekSurLimits& limits, double resolution,
                                          const std::function<bool(const VekMathPoint& middle, double reach)>& isNear) {
  const VekSurface& basic = *sheet.GetBasicSurface();
  if (!basic.IsATypeOf(VekNurbsSurface::kType)) return {};
  const auto& nurbs = static_cast<const VekNurbsSurface&>(basic);
  // A higher degree may curve a patch. Even degree one in both parameters allows a twisted patch,
  // so addWall still has to test the shape.
  if (nurbs.GetDegreeU() > 1 || nurbs.GetDegreeV() > 1) return {};
  const auto comesNear = [&](const VekMathGridOfPoints& corners) {
    const int last = corners.GetSizeU() * corners.GetSizeV() - 1;
    // The ball around this middle holds all corners, and so the patches between them. Corners of a
    // rectangle of 6 by 8 give a reach of 5 and the resolution.
    const VekMathPoint middle = corners[0] + 0.5 * (corners[last] - corners[0]);
    double reach = resolution;
    for (int k = 0; k <= last; ++k) reach = std::max(reach, middle.DistanceTo(corners[k]) + resolution);
    return isNear(middle, reach);
  };
  const Patches patches(basic, limits);
  std::vector<VekFlatWall> walls;
  const auto addWall = [&](const Patches::Wall& wall) {
    VekKnotVector knots[2] = {VekKnotVector(1), VekKnotVector(1)};
    for (const int d : {0, 1}) {
      std::vector<int> times(wall.lines[d].size(), 1);
      // Double knots at the ends let the surface begin and end in its outer corners. Lines at 0, 1
      // and 3 get the multiplicities 2, 1, 2: five knots for three corners of degree one.
      times.front() = times.back() = 2;
      knots[d].SetNonUniformKnotVector(1, static_cast<int>(times.size()), wall.lines[d].data(), times.data());
    }
    // This surface lasts only as long as the call; what stays is the shape found from it.
    const VekTemporary<VekNurbsSurface> surface(
        basic.GetFactory()->GetImplicitFactory()->CreateNurbsSurface(knots[0], knots[1], 0, wall.corners, nullptr));
    const std::shared_ptr<const VekNurbsShape> shape = surface ? VekNurbsShape::Find(*surface, resolution) : nullptr;
    if (!shape) return false;
    // The knots are lines of the sheet, so the limits and places on the wall are in its
    // parameters, without conversion.
    walls.push_back({shape, VekSurLimits(wall.lines[0].front(), wall.lines[1].front(), wall.lines[0].back(),
                                         wall.lines[1].back(), limits.GetReference())});
    return true;
  };
  const auto addAll = [&](bool joins) {
    const std::vector<size_t> u = patches.FindWalls(0, joins), v = patches.FindWalls(1, joins);
    for (size_t i = 1; i < u.size(); ++i)
      for (size_t j = 1; j < v.size(); ++j) {
        VekMathInterruption::Check();
        const Patches::Wall wall = patches.GetWall(u[i - 1], u[i], v[j - 1], v[j]);
        // Walls that are not near are skipped before their shape is tested, so a far one that is
        // no plane doesn't spoil the others.
        if (comesNear(wall.corners) && !addWall(wall)) return false;
      }
    return true;
  };
  if (addAll(true)) return walls;
  walls.clear();  // patches may also fold so slightly that this is no crease, but together they are no plane
  // Here a failure means that a single near patch has no such shape. Nothing is returned then, as
  // a part of the walls would look like all of them.
  return addAll(false) ? walls : std::vector<VekFlatWall>();
}

bool VekCutsAtFolds(VekSoftwareConfiguration* configuration) {
  // Levels are ordered, so this one and all higher ones cut.
  return GetOzmLevel(configuration, "VekIntersectionSurSurGen::CleanSolutions") >=
         VekOzmVersionLevel_IntersectionSurSur_SplitAdmissibleCurve;
}

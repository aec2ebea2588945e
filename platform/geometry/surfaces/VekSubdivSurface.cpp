/*
 * Evaluates a surface as a rectangular grid of NURBS patches, each over [0, span] of its own, by
 * shifting a global parameter to the local one of its patch. A grid is built in full by the
 * constructor from patches, by ReadGrid or by UpdateGrid, then published by Adopt and constant
 * from there on. Enlarging makes a new grid that shares the old patches, whose numbers and
 * parameters stay the same because patches added on the low sides count downwards. Patches pass
 * through CreatePatchGrid and UpdateGrid with u and v exchanged, but not through the constructor.
 */
#include "VekSubdivSurface.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathNurbsBipar.h"
#include "VekMathSetOfLongs.h"
#include "VekMathTransformation1D.h"
#include "VekMeasureWay.h"
#include "VekNurbsPatches.h"
#include "VekReportIf.h"
#include "VekSubdivGridSurface.h"
#include "VekSurfaceJet.h"

struct VekSubdivSurface::Grid {
  int nU = 0, nV = 0;
  double span = 4;                                              // of a patch, in u and in v
  int added[4] = {0, 0, 0, 0};                                  // u low, u high, v low, v high
  std::vector<std::shared_ptr<const VekNurbsPatches>> patches;  // u running fastest; each over [0, span] in u and v
  VekSurPatchAxis axes[2];

  const VekNurbsPatches& At(int i, int j) const {
    const int column = axes[0].Clamp(i) - axes[0].first, row = axes[1].Clamp(j) - axes[1].first;
    return *patches[size_t(row) * size_t(nU) + size_t(column)];
  }
  void SetAxes() {
    const int counts[2] = {nU, nV};
    for (int d = 0; d < 2; ++d) {
      std::vector<double> ends;
      // The first patch given at construction starts at 0 and has number 1 whatever is added: with
      // span 4 and three columns, one of them added low, the ends are -4, 0, 4, 8 and the numbers
      // start at 0.
      for (int k = 0; k <= counts[d]; ++k) ends.push_back(span * (k - added[2 * d]));
      axes[d] = VekSurPatchAxis(std::move(ends), 1 - added[2 * d]);
    }
  }
};

namespace {

// A patch over [0, span] in both directions.
std::shared_ptr<const VekNurbsPatches> Take(const VekMathNurbsBipar& bipar, bool exchange, double span) {
  VekMathNurbsBipar patch(bipar);
  if (exchange) patch.ExchangeUV();
  double low, high;
  patch.GetLimitsU(low, high);
  // Maps [low, high] to [0, span]: [2, 4] with span 4 has factor 2 and shift -4.
  patch.ChangeParametricSpaceU(span / (high - low), -low * (span / (high - low)));
  patch.GetLimitsV(low, high);
  patch.ChangeParametricSpaceV(span / (high - low), -low * (span / (high - low)));
  patch.SetIndexOffsetU(0);
  patch.SetIndexOffsetV(0);
  return std::make_shared<const VekNurbsPatches>(patch.GetData());
}

}  // namespace

VekSubdivSurface::VekSubdivSurface(VekGeoFactory* holder, int nU, int nV, const VekMathNurbsBipar* const* patches)
    : VekSurface(holder) {
  if (nU < 1 || nV < 1 || !patches) VekGeometricObjectsInputError::Raise("A subdivision surface is given no patches");
  auto grid = std::make_shared<Grid>();
  grid->nU = nU, grid->nV = nV;
  grid->span = 4 * GetToleranceObject().Scale();
  for (int k = 0; k < nU * nV; ++k) {
    if (!patches[k]) VekGeometricObjectsInputError::Raise("A patch of a subdivision surface is missing");
    grid->patches.push_back(Take(*patches[k], false, grid->span));
  }
  grid->SetAxes();
  // The grid has to be in place before the limits, which GetMaxLimits takes from it.
  Adopt(std::move(grid));
  SetCurrentLimits(GetMaxLimits());
}

VekSubdivSurface::VekSubdivSurface(VekGeoFactory* holder, std::shared_ptr<const Grid> grid) : VekSurface(holder) {
  Adopt(std::move(grid));
  SetCurrentLimits(GetMaxLimits());
}

void VekSubdivSurface::Adopt(std::shared_ptr<const Grid> grid) {
  // Stored with release order, so that a thread that acquires the pointer sees a finished grid.
  // The swap then leaves the former grid in the parameter, to be handed to Retire; on the first
  // call, from a constructor, there is none.
  grid_.store(grid.get(), std::memory_order_release);
  ownReference_.SetAxes(&grid->axes[0], &grid->axes[1]);
  owned_.swap(grid);
  if (grid) Retire(std::move(grid));
}

void VekSubdivSurface::GetMaxLimits(VekSurLimits& limits) const {
  const Grid& grid = GetGrid();
  limits.SetExtremities(grid.axes[0].ends.front(), grid.axes[1].ends.front(), grid.axes[0].ends.back(),
                        grid.axes[1].ends.back(), GetParamReference());
}

int VekSubdivSurface::GetContinuityInPatch(int i, int j) const {
  const VekNurbsBiparData& data = GetGrid().At(i, j).GetData();
  // Inner knots decide: degree 5 with a triple knot gives 2. Without inner knots the answer is 3,
  // and it never falls below 0.
  int least = 3;
  for (const VekKnotVector* const knots : {&data.u, &data.v})
    for (int knot = 2; knot < knots->GetNumberOfKnots(); ++knot)
      least = std::min(least, knots->GetDegree() - knots->GetKnotMultiplicity(knot));
  return std::max(least, 0);
}

void VekSubdivSurface::EvalJet(int i, int j, double u, double v, int order, double* jet) const {
  const Grid& grid = GetGrid();
  const VekNurbsPatches& patch = grid.At(i, j);
  // A shift without a factor, so derivatives by the local parameters are also those by u and v.
  // Parameters beyond the grid stay with the border patch, since its number is clamped.
  const double localU = u - grid.axes[0].ends[size_t(grid.axes[0].Clamp(i) - grid.axes[0].first)];
  const double localV = v - grid.axes[1].ends[size_t(grid.axes[1].Clamp(j) - grid.axes[1].first)];
  patch.EvalJet(patch.GetAxisU()->Locate(localU), patch.GetAxisV()->Locate(localV), localU, localV, order, jet);
}

void VekSubdivSurface::EvalJet(int i, int j, const VekMathInterval& u, const VekMathInterval& v, int order,
                               VekMathInterval* jet) const {
  const Grid& grid = GetGrid();
  const VekNurbsPatches& patch = grid.At(i, j);
  const VekMathInterval localU = u - grid.axes[0].ends[size_t(grid.axes[0].Clamp(i) - grid.axes[0].first)];
  const VekMathInterval localV = v - grid.axes[1].ends[size_t(grid.axes[1].Clamp(j) - grid.axes[1].first)];
  const VekSurPatchAxis &a = *patch.GetAxisU(), &b = *patch.GetAxisV();
  // An interval may cross knots inside the patch, so each piece is enclosed by itself. With pieces
  // [0, 2] and [2, 4], a local [1, 3] is evaluated over [1, 2] and [2, 3], and the results are
  // joined.
  const int k0 = a.Locate(localU.GetMin()), k1 = a.Locate(localU.GetMax());
  const int l0 = b.Locate(localV.GetMin()), l1 = b.Locate(localV.GetMax());
  for (int k = k0; k <= k1; ++k)
    for (int l = l0; l <= l1; ++l) {
      VekMathInterval part[3 * VekJetSize(5)];
      const VekMathInterval partU(k == k0 ? localU.GetMin() : a.GetLow(k), k == k1 ? localU.GetMax() : a.GetLow(k + 1));
      const VekMathInterval partV(l == l0 ? localV.GetMin() : b.GetLow(l), l == l1 ? localV.GetMax() : b.GetLow(l + 1));
      patch.EvalJet(k, l, partU, partV, order, part);
      // The first piece sets the enclosure, as `jet` holds nothing yet; later ones widen it.
      for (int x = 0; x < 3 * VekJetSize(order); ++x)
        jet[x] = k == k0 && l == l0 ? part[x]
                                    : VekMathInterval(std::min(jet[x].GetMin(), part[x].GetMin()),
                                                      std::max(jet[x].GetMax(), part[x].GetMax()));
    }
}

int VekSubdivSurface::CreatePatchGrid(VekSoftwareConfiguration*, int& nU, int& nV, VekMathNurbsBipar**& patches,
                                      int*& orientation) const {
  const Grid& grid = GetGrid();
  nU = grid.nU, nV = grid.nV;
  const size_t count = grid.patches.size();
  // The caller gets both arrays and the patches as its own. The orientations are all 0.
  patches = new VekMathNurbsBipar*[count]();
  orientation = new int[count]();
  for (size_t k = 0; k < count; ++k) {
    patches[k] = new VekMathNurbsBipar(grid.patches[k]->GetData(), GetToleranceObject());
    patches[k]->ExchangeUV();
  }
  return 0;
}

VekMathSetOfLongs* VekSubdivSurface::GetGridSize() const {
  auto size = std::make_unique<VekMathSetOfLongs>(2);
  size->AddElement(GetGrid().nU);
  size->AddElement(GetGrid().nV);
  return size.release();
}

void VekSubdivSurface::GetLengthTransformations(VekMathTransformation1D& u, VekMathTransformation1D& v) const {
  // By the mean length of a patch through the middle of the surface.
  double low[2], high[2], lengths[2] = {0, 0};
  GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const int counts[2] = {GetGrid().nU, GetGrid().nV};
  for (int d = 0; d < 2; ++d)
    lengths[d] = VekMeasureWay(4 * counts[d], [&](double share) {
      const double t = std::lerp(low[d], high[d], share), other = std::midpoint(low[1 - d], high[1 - d]);
      return EvalPoint(d == 0 ? CreateParam(t, other) : CreateParam(other, t));
    });
  // The inverse of the mean patch length: 3 patches over a length of 30 give 0.1. A direction
  // without length gets 0 instead of a division by zero.
  u.SetCoef(lengths[0] > 0 ? counts[0] / lengths[0] : 0, 0);
  v.SetCoef(lengths[1] > 0 ? counts[1] / lengths[1] : 0, 0);
}

void VekSubdivSurface::GetSideCounts(int four[4]) const { std::copy(GetGrid().added, GetGrid().added + 4, four); }

int VekSubdivSurface::CreateProvidedGrid(VekSoftwareConfiguration* configuration, int, int& nU, int& nV,
                                         VekMathNurbsBipar**& patches, unsigned char*& flags) const {
  // The orientations are not passed on. The flags are 0, one for each patch, and the caller owns
  // them like the patches.
  int* orientation = nullptr;
  const int result = CreatePatchGrid(configuration, nU, nV, patches, orientation);
  delete[] orientation;
  flags = new unsigned char[size_t(nU) * size_t(nV)]();
  return result;
}

// `ring` covers the whole enlarged grid, u running fastest, though only the patches around the old
// ones are used. Its patches, not the array, are taken over and deleted here, used or not; those
// in the place of old patches may be null.
int VekSubdivSurface::UpdateGrid(VekSoftwareConfiguration*, const int widths[4], VekMathNurbsBipar** ring,
                                 const unsigned char*) {
  if (VekReportIf(!ring)) return 1;
  const Grid& old = GetGrid();
  auto grid = std::make_shared<Grid>();
  grid->span = old.span;
  grid->nU = widths[0] + old.nU + widths[1], grid->nV = widths[2] + old.nV + widths[3];
  for (int side = 0; side < 4; ++side) grid->added[side] = old.added[side] + widths[side];
  std::vector<std::unique_ptr<VekMathNurbsBipar>> given;
  for (int k = 0; k < grid->nU * grid->nV; ++k) given.emplace_back(ring[k]);
  for (int row = 0; row < grid->nV; ++row)
    for (int column = 0; column < grid->nU; ++column) {
      // With widths {1, 1, 0, 0}, column 0 is i = -1 and new, column 1 is i = 0 and old.
      const int i = column - widths[0], j = row - widths[2];
      const auto& patch = given[size_t(row) * size_t(grid->nU) + size_t(column)];
      const bool isOld = i >= 0 && i < old.nU && j >= 0 && j < old.nV;
      if (!isOld && !patch) VekGeometricObjectsInputError::Raise("A patch around a subdivision surface is missing");
      grid->patches.push_back(isOld ? old.patches[size_t(j) * size_t(old.nU) + size_t(i)]
                                    : Take(*patch, true, old.span));
    }
  grid->SetAxes();
  // Read before Adopt, after which GetMaxLimits gives the enlarged extent.
  const VekSurLimits former = GetMaxLimits();
  Adopt(std::move(grid));
  DefinitionChanged(former);
  return 0;
}

// The axes are not written, as SetAxes rebuilds them from counts, added patches and span. ReadGrid
// relies on this order.
void VekSubdivSurface::Write(VekGeometryWriter& out) const {
  const Grid& grid = GetGrid();
  out.Int(grid.nU);
  out.Int(grid.nV);
  for (const int added : grid.added) out.Int(added);
  out.Number(grid.span, VekGeometryWriter::kLength);
  for (const auto& patch : grid.patches) patch->GetData().Write(out);
}

std::shared_ptr<const VekSubdivSurface::Grid> VekSubdivSurface::ReadGrid(VekGeometryReader& in) {
  auto grid = std::make_shared<Grid>();
  grid->nU = in.Int(1, 1 << 15), grid->nV = in.Int(1, 1 << 15);
  // At most one less than the count, so that no single side can claim all patches.
  for (int side = 0; side < 4; ++side) grid->added[side] = in.Int(0, side < 2 ? grid->nU - 1 : grid->nV - 1);
  grid->span = in.Number();
  in.Require(grid->span > 0, "span of the patches");
  for (long long k = 0; k < static_cast<long long>(grid->nU) * grid->nV; ++k) {
    VekNurbsBiparData data = VekNurbsBiparData::Read(in);
    data.Check();
    grid->patches.push_back(std::make_shared<const VekNurbsPatches>(std::move(data)));
  }
  grid->SetAxes();
  return grid;
}

VekGeometry* VekSubdivSurface::Read(VekGeometryReader& in) { return in.Make<VekSubdivSurface>(ReadGrid(in)); }
VekGeometry* VekSubdivGridSurface::Read(VekGeometryReader& in) { return in.Make<VekSubdivGridSurface>(ReadGrid(in)); }

// Built during static initialisation, each with the reader for its own type number.
static const VekGeometryKind kind(VekSubdivSurface::kType, "VekSubdivSurface", &VekSubdivSurface::Read);
static const VekGeometryKind gridKind(VekSubdivGridSurface::kType, "VekSubdivGridSurface", &VekSubdivGridSurface::Read);

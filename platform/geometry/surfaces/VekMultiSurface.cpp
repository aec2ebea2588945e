/*
 * Joins a rectangular grid of surfaces into one with common global parameters. A cell holds a
 * pointer to a surface, which the grid does not own, and the range of that surface's parameters in
 * use. Summing the cell widths gives the start of each column and row, and these cached sums turn
 * global values into local ones by a mere shift. Evaluation goes from global (u, v) through
 * CreateParam to a cell and then to its surface. A change of cell limits must be followed by
 * MarkChanged, or the old sums go on placing the cells.
 */
#include "VekMultiSurface.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathAnalyticFunctionXY.h"
#include "VekMathInterval.h"
#include "VekMathPoint2D.h"
#include "VekOzmDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekPublished.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"

struct VekMultiSurface::Grid {
  struct Cell {
    VekSurface* surface = nullptr;
    double low[2] = {0, 0}, high[2] = {0, 0};
  };
  int count[2];
  std::vector<Cell> cells;                         // v running fastest
  int closed[2] = {-1, -1};                        // what was set; -1: to be measured
  std::unique_ptr<VekMathFunctionXY> equation[3];  // they read the cells as these are

  Cell& At(int i, int j) { return cells[size_t(i * count[1] + j)]; }
  const Cell& At(int i, int j) const { return cells[size_t(i * count[1] + j)]; }
  // The cell that gives the widths of a column (direction 0) or a row.
  const Cell& Leader(int direction, int k) const { return direction == 0 ? At(k, 0) : At(0, k); }
  // Where each column or row starts, and the last one ends.
  const std::vector<double>& GetStarts(int direction) const {
    // Built at the first request and kept until MarkChanged. A grid whose first cell starts at 1,
    // with columns 2 and 3 wide, gives 1, 3, 6: one entry more than there are columns, the last
    // being the end. Only the leaders are read, so the other cells of a column or row must have
    // the same width as its leader.
    return starts[direction].Get([&] {
      auto sums = std::make_unique<std::vector<double>>();
      sums->push_back(cells.empty() ? 0 : cells[0].low[direction]);
      for (int k = 0; k < count[direction]; ++k)
        sums->push_back(sums->back() + (Leader(direction, k).high[direction] - Leader(direction, k).low[direction]));
      return sums;
    });
  }
  double Start(int direction, int k) const { return GetStarts(direction)[size_t(k)]; }
  // The column or row of a global value and its start.
  int Find(int direction, double value, double& start) const {
    const std::vector<double>& all = GetStarts(direction);
    // The search leaves out the first start and the final end, so values off the grid fall to the
    // border cells, and a value on an inner border belongs to the later cell. With starts 1, 3, 6
    // the value 3 gives cell 1, 0 gives cell 0 and 9 gives cell 1.
    const auto next = std::upper_bound(all.begin() + 1, all.end() - 1, value);
    start = *(next - 1);
    return int(next - 1 - all.begin());
  }
  void MarkChanged() {  // after a change of cells
    // Drops both cached sums, so that the next GetStarts adds up the present cell limits.
    for (const VekPublished<std::vector<double>>& outdated : starts) outdated.Take();
  }

 private:
  VekPublished<std::vector<double>> starts[2];
};

namespace {
// One coordinate over the whole grid: the cell's own function, moved.
class GridCoordinate : public VekMathAnalyticFunctionXY {
 public:
  GridCoordinate(const VekMultiSurface& grid, int coordinate) : grid_(grid), coordinate_(coordinate) {}
  const char* IsA() const override { return "VekMultiSurfaceCoordinateXY"; }
  // The jet holds the value, the derivatives by x and y, then xx, xy and yy, then the four third
  // derivatives. Global and local parameters differ only by a shift, so the cell's derivatives are
  // passed on without any scaling.
  void EvalJet(double x, double y, int order, double* jet) const override {
    double u, v;
    int i, j;
    grid_.ConvertGlobalToLocal(x, y, u, v, i, j);
    Function(i, j).Eval(u, v,
                        order >= 2   ? VekEvalUpToSecond
                        : order == 1 ? VekEvalUpToFirst
                                     : VekEvalValue,
                        jet, jet + 1, jet + 2, jet + 3, jet + 4, jet + 5);
    if (order == 3) Function(i, j).EvalAllThirdDerivs(u, v, jet[6], jet[7], jet[8], jet[9]);
  }
  // Bounds the function over a box that may span several cells: the box is cut at the cell
  // borders, each part is evaluated on its own surface, and the results are merged into one
  // interval for each jet entry.
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const override {
    double u[2], v[2];
    int i0, j0, i1, j1;
    grid_.ConvertGlobalToLocal(x.GetMin(), y.GetMin(), u[0], v[0], i0, j0);
    grid_.ConvertGlobalToLocal(x.GetMax(), y.GetMax(), u[1], v[1], i1, j1);
    // The corners of the box name the first and last cell in each direction; the cells between
    // them are covered as well.
    for (int i = i0; i <= i1; ++i)
      for (int j = j0; j <= j1; ++j) {
        VekSurLimits limits;
        const VekSurface* const surface = grid_.GetSurface(i, j, limits);
        double low[2], high[2];
        limits.GetExtremities(low[0], low[1], high[0], high[1]);
        // The border cells go on beyond their limits.
        double a, b, c, d;
        grid_.GetInternalGlobalLimits(i, j, a, b, c, d);
        // Inner cells contribute their whole range, and the first and last are cut where the box
        // ends. For a cell that starts at global 3 with its own low at 10, a box from 4 begins at
        // 10 + 4 - 3 = 11.
        const VekMathInterval partX(i == i0 ? low[0] + x.GetMin() - a : low[0],
                                    i == i1 ? low[0] + x.GetMax() - a : high[0]);
        const VekMathInterval partY(j == j0 ? low[1] + y.GetMin() - b : low[1],
                                    j == j1 ? low[1] + y.GetMax() - b : high[1]);
        const VekMathFunctionXY& f = Function(i, j);
        const VekTolerance& tolerance = surface->GetToleranceObject();
        VekMathInterval images[6] = {f.Eval(partX, partY, tolerance)};
        if (order > 0)
          images[1] = f.EvalFirstDerivX(partX, partY, tolerance),
          images[2] = f.EvalFirstDerivY(partX, partY, tolerance);
        if (order > 1) {
          images[3] = f.EvalSecondDerivX2(partX, partY, tolerance);
          images[4] = f.EvalSecondDerivXY(partX, partY, tolerance);
          images[5] = f.EvalSecondDerivY2(partX, partY, tolerance);
        }
        // The first cell visited sets the jet, which may hold anything on entry; later cells only
        // widen it.
        for (int k = 0; k < (order + 1) * (order + 2) / 2; ++k)
          jet[k] = i == i0 && j == j0 ? images[k]
                                      : VekMathInterval(std::min(jet[k].GetMin(), images[k].GetMin()),
                                                        std::max(jet[k].GetMax(), images[k].GetMax()));
      }
  }
  // The duplicate refers to the same grid, so it too must not be used after the grid is gone.
  VekMathFunctionXY* Duplicate() const override { return new GridCoordinate(*this); }

 private:
  const VekMathFunctionXY& Function(int i, int j) const {
    VekSurLimits limits;
    const VekMathFunctionXY* xyz[3];
    // The equation is fetched anew at each call, so a surface put into the cell later is picked
    // up. The cell must hold a surface.
    grid_.GetSurface(i, j, limits)->GetEquation(xyz[0], xyz[1], xyz[2]);
    return *xyz[coordinate_];
  }
  const VekMultiSurface& grid_;
  int coordinate_;
};
}  // namespace

VekMultiSurface::VekMultiSurface(int nU, int nV) : grid_(new Grid) {
  // Checked before the casts to size_t below, which would turn a negative count into a huge one.
  if (nU < 1 || nV < 1) VekGeometricObjectsInputError::Raise("A grid of surfaces has no cells");
  grid_->count[0] = nU, grid_->count[1] = nV;
  grid_->cells.resize(size_t(nU) * size_t(nV));
  for (int k = 0; k < 3; ++k) grid_->equation[k] = std::make_unique<GridCoordinate>(*this, k);
}

// The grid of one cell is complete before SetSurface runs, so global and local parameters are the
// same here.
VekMultiSurface::VekMultiSurface(VekSurface* surface, const VekSurLimits& limits) : VekMultiSurface(1, 1) {
  SetSurface(0, 0, surface, limits);
}

VekMultiSurface::VekMultiSurface(const VekMultiSurface& other) : VekOzmVirtual(other), grid_(new Grid) {
  std::copy(other.grid_->count, other.grid_->count + 2, grid_->count);
  std::copy(other.grid_->closed, other.grid_->closed + 2, grid_->closed);
  grid_->cells = other.grid_->cells;
}

VekMultiSurface::~VekMultiSurface() = default;

int VekMultiSurface::GetNumberOfSurfacesU() const { return grid_->count[0]; }
int VekMultiSurface::GetNumberOfSurfacesV() const { return grid_->count[1]; }

// Raises the input error for a cell off the grid or a removed surface. A cell that was never set
// returns null with empty limits, so callers have to test the result.
VekSurface* VekMultiSurface::GetSurface(int i, int j, VekSurLimits& limits) const {
  if (i < 0 || j < 0 || i >= grid_->count[0] || j >= grid_->count[1])
    VekGeometricObjectsInputError::Raise("The grid of surfaces has no such cell");
  const Grid::Cell& cell = grid_->At(i, j);
  // The cell has a plain pointer, so the object must still exist for its state to be read, even
  // once it is marked removed.
  if (cell.surface && cell.surface->GetState() & VekOzmObject::kRemoved)
    VekGeometricObjectsInputError::Raise("A surface of the grid was removed");
  if (cell.surface)
    limits = VekSurLimits(cell.low[0], cell.low[1], cell.high[0], cell.high[1], cell.surface->GetParamReference());
  else
    limits.SetEmpty();
  return cell.surface;
}

// Only the four numbers of the limits are kept; GetSurface joins them again with the surface's
// parameter reference. A closedness that was set before stays as it is.
void VekMultiSurface::SetSurface(int i, int j, VekSurface* surface, const VekSurLimits& limits) {
  if (i < 0 || j < 0 || i >= grid_->count[0] || j >= grid_->count[1])
    VekGeometricObjectsInputError::Raise("The grid of surfaces has no such cell");
  if (!surface) VekGeometricObjectsInputError::Raise("A cell of a grid is given no surface");
  Grid::Cell& cell = grid_->At(i, j);
  cell.surface = surface;
  limits.GetExtremities(cell.low[0], cell.low[1], cell.high[0], cell.high[1]);
  grid_->MarkChanged();
}

namespace {
// Whether the borders at both ends of a direction coincide, and the grid between them is wider than that.
int Measure(const VekMultiSurface& grid, int direction) {
  // The number of cells along the border that is walked: closedness in u is tested along v, hence
  // over the rows.
  const int rows = direction == 0 ? grid.GetNumberOfSurfacesV() : grid.GetNumberOfSurfacesU();
  double u0, v0, u1, v1;
  grid.GetGlobalLimits(u0, v0, u1, v1);
  VekSurLimits unused;
  const VekSurface* const surface = grid.GetSurface(0, 0, unused);
  if (!surface) return 0;
  const double square = surface->GetToleranceObject().SquareResolution();
  const auto at = [&](double u, double v) {
    VekMultiSurParam param;
    grid.CreateParam(u, v, param);
    VekMathPoint point;
    grid.EvalPoint(param, point);
    return point;
  };
  // Eight steps for each cell along the border, both ends included: 3 rows give 24 steps and 25
  // places. One pair of places further apart than the resolution settles that the direction is
  // open.
  const int samples = 8 * rows;
  bool isWide = false;
  for (int k = 0; k <= samples; ++k) {
    const double t = double(k) / samples;
    const double u = u0 + t * (u1 - u0), v = v0 + t * (v1 - v0);
    const VekMathPoint low = direction == 0 ? at(u0, v) : at(u, v0);
    if (low.SquareDistanceTo(direction == 0 ? at(u1, v) : at(u, v1)) > square) return 0;
    // A sliver narrower than the resolution would also have coinciding borders. One sample whose
    // middle lies away from the border is enough to rule that out, so a pole, where the whole row
    // is one point, does no harm.
    isWide = isWide || low.SquareDistanceTo(direction == 0 ? at(0.5 * (u0 + u1), v) : at(u, 0.5 * (v0 + v1))) > square;
  }
  return isWide;
}
}  // namespace

// A value that was set wins over measuring. The measured result is not stored, so every call
// without a set value samples the borders again, and index then receives -1.
int VekMultiSurface::IsC0ClosedU(int* index) const {
  if (index) *index = grid_->closed[0];
  return grid_->closed[0] >= 0 ? grid_->closed[0] : Measure(*this, 0);
}
int VekMultiSurface::IsC0ClosedV(int* index) const {
  if (index) *index = grid_->closed[1];
  return grid_->closed[1] >= 0 ? grid_->closed[1] : Measure(*this, 1);
}
// A negative value returns the direction to being measured.
void VekMultiSurface::SetClosedU(int closed) { grid_->closed[0] = closed; }
void VekMultiSurface::SetClosedV(int closed) { grid_->closed[1] = closed; }

// --- Parameters
// -----------------------------------------------------------------------------------------------------------

void VekMultiSurface::GetGlobalLimits(double& uMin, double& vMin, double& uMax, double& vMax) const {
  // The index one past the last column or row is valid here, as the sums also hold the end of the
  // grid.
  uMin = grid_->Start(0, 0), vMin = grid_->Start(1, 0);
  uMax = grid_->Start(0, grid_->count[0]), vMax = grid_->Start(1, grid_->count[1]);
}

void VekMultiSurface::GetInternalGlobalLimits(int i, int j, double& uMin, double& vMin, double& uMax,
                                              double& vMax) const {
  uMin = grid_->Start(0, i), vMin = grid_->Start(1, j);
  uMax = grid_->Start(0, i + 1), vMax = grid_->Start(1, j + 1);
}

// Shifts a global value into its cell: with a column starting at 3 and a cell whose own range
// starts at 10, u = 4.5 becomes 10 + 1.5 = 11.5. Values off the grid are not clamped; they give
// local values beyond the limits of a border cell.
void VekMultiSurface::ConvertGlobalToLocal(double u, double v, double& localU, double& localV, int& i, int& j) const {
  double startU, startV;
  i = grid_->Find(0, u, startU), j = grid_->Find(1, v, startV);
  const Grid::Cell& cell = grid_->At(i, j);
  // Where the cell starts where the grid does, both are equal bit for bit.
  localU = startU == cell.low[0] ? u : cell.low[0] + (u - startU);
  localV = startV == cell.low[1] ? v : cell.low[1] + (v - startV);
}

void VekMultiSurface::ConvertLocalToGlobal(int i, int j, double localU, double localV, double& u, double& v) const {
  VekSurLimits unused;
  GetSurface(i, j, unused);  // checks the cell
  const Grid::Cell& cell = grid_->At(i, j);
  const double startU = grid_->Start(0, i), startV = grid_->Start(1, j);
  // The reverse shift, with the same exact case. A local value outside the cell's limits is
  // accepted and may give a global one that ConvertGlobalToLocal assigns to the neighbour.
  u = startU == cell.low[0] ? localU : startU + (localU - cell.low[0]);
  v = startV == cell.low[1] ? localV : startV + (localV - cell.low[1]);
}

// Stores the global values, the cell and the local values together. Evaluation reads only the last
// two, so a parameter has to be made again after the cells change.
void VekMultiSurface::CreateParam(double u, double v, VekMultiSurParam& param) const {
  double localU, localV;
  int i, j;
  ConvertGlobalToLocal(u, v, localU, localV, i, j);
  param.SetParam(u, v);
  param.SetLocal(localU, localV);
  param.SetCell(i, j);
}

// --- Evaluation
// -----------------------------------------------------------------------------------------------------------

void VekMultiSurface::EvalPoint(const VekMultiSurParam& param, VekMathPoint& point) const {
  VekSurLimits limits;
  const VekSurface* const surface = GetSurface(param.GetCellU(), param.GetCellV(), limits);
  // Without a surface in the cell nothing is evaluated and the point is not written.
  if (!surface) return VekOzmnull();
  surface->EvalPoint(surface->CreateParam(param.GetLocalU(), param.GetLocalV()), point);
}

// The derivatives are by the surface's own parameters, which equal those by the global ones
// because the two differ by a constant.
void VekMultiSurface::EvalFirstDeriv(const VekMultiSurParam& param, VekMathVector& Su, VekMathVector& Sv) const {
  VekSurLimits limits;
  const VekSurface* const surface = GetSurface(param.GetCellU(), param.GetCellV(), limits);
  if (!surface) return VekOzmnull();
  surface->EvalFirstDeriv(surface->CreateParam(param.GetLocalU(), param.GetLocalV()), Su, Sv);
}

int VekMultiSurface::EvalNormal(const VekMultiSurParam& param, VekMathPoint& point, VekMathVector& unitNormal) const {
  VekSurLimits limits;
  const VekSurface* const surface = GetSurface(param.GetCellU(), param.GetCellV(), limits);
  if (VekReportIf(!surface)) return 0;
  VekSurEvalLocal result;
  // Point and normal come from a single evaluation. The result is that of GetNormal, or 0 for an
  // empty cell, so it should be tested before the normal is used.
  surface->Eval(surface->CreateParam(param.GetLocalU(), param.GetLocalV()),
                VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalNormal, result);
  result.GetPoint(point);
  return result.GetNormal(unitNormal);
}

void VekMultiSurface::GetGlobalEquation(const VekMathFunctionXY*& x, const VekMathFunctionXY*& y,
                                        const VekMathFunctionXY*& z) const {
  // The functions stay the property of the grid: the caller must not delete them or use them after
  // it, unlike those of VekMathNurbsBipar::GetGlobalEquation.
  x = grid_->equation[0].get(), y = grid_->equation[1].get(), z = grid_->equation[2].get();
}

// --- Extension
// ------------------------------------------------------------------------------------------------------------

namespace {
// How far the cells along one side can go, as a parameter length. Sides: 0 u low, 1 v low, 2 u high, 3 v high.
double Room(const VekMultiSurface& grid, int side) {
  // An even side is one of u, an odd one of v, and the cells along it are counted in the other
  // direction. Side 3, for example, walks all the columns in the last row.
  const int direction = side % 2, n = direction == 0 ? grid.GetNumberOfSurfacesV() : grid.GetNumberOfSurfacesU();
  const int last = (direction == 0 ? grid.GetNumberOfSurfacesU() : grid.GetNumberOfSurfacesV()) - 1,
            at = side < 2 ? 0 : last;
  double room = HUGE_VAL;
  for (int k = 0; k < n; ++k) {
    VekSurLimits limits;
    const VekSurface* const surface = direction == 0 ? grid.GetSurface(at, k, limits) : grid.GetSurface(k, at, limits);
    if (!surface) return 0;
    double own[4], most[4];
    limits.GetExtremities(own[0], own[1], own[2], own[3]);
    surface->GetMaxLimits().GetExtremities(most[0], most[1], most[2], most[3]);
    // All cells along a side have to grow together, so the tightest one decides: rooms of 5 and 2
    // give 2. An empty cell allows nothing.
    room = std::min(room, side < 2 ? own[side] - most[side] : most[side] - own[side]);
  }
  // Cells already reaching beyond their surface's maximal limits would give a negative room, which
  // counts as none.
  return std::max(room, 0.0);
}

// The parameter length that covers a length in space beyond a side, by the slowest of its places.
double ToParameter(const VekMultiSurface& grid, int side, double length) {
  const int direction = side % 2, n = direction == 0 ? grid.GetNumberOfSurfacesV() : grid.GetNumberOfSurfacesU();
  double u0, v0, u1, v1, least = HUGE_VAL;
  grid.GetGlobalLimits(u0, v0, u1, v1);
  // Four places for each cell, at the middles of equal steps, so the ends of the side are not
  // sampled: one cell gives t = 0.125, 0.375, 0.625 and 0.875.
  for (int k = 0; k < 4 * n; ++k) {
    const double t = (k + 0.5) / (4 * n);
    VekMultiSurParam at;
    grid.CreateParam(direction == 0 ? (side < 2 ? u0 : u1) : u0 + t * (u1 - u0),
                     direction == 1 ? (side < 2 ? v0 : v1) : v0 + t * (v1 - v0), at);
    VekMathVector Su, Sv;
    grid.EvalFirstDeriv(at, Su, Sv);
    const double speed = (direction == 0 ? Su : Sv).Norm();
    // Places without speed are left out, as they would lead to a division by zero. If none is
    // left, the length itself is returned.
    if (speed > 0) least = std::min(least, speed);
  }
  // Speeds of 2 and 4 and a length of 10 give 10 / 2 = 5, which at those speeds covers 10 at the
  // slow place and 20 at the fast one.
  return std::isfinite(least) ? length / least : length;
}
}  // namespace

int VekMultiSurface::CanExtendLimits(double lowU, double lowV, double highU, double highV) const {
  const double lengths[4] = {lowU, lowV, highU, highV};
  VekSurLimits unused;
  const VekSurface* const surface = GetSurface(0, 0, unused);
  const double epsilon = surface ? surface->GetToleranceObject().Epsg() : 0;
  for (int side = 0; side < 4; ++side) {
    // Lengths that are not positive ask for nothing. The room may fall short by the tolerance, and
    // closedness, which may cost a sampling of the borders, is asked only when the room does not
    // suffice.
    if (!(lengths[side] > 0) || Room(*this, side) >= lengths[side] - epsilon) continue;
    if (!(side % 2 == 0 ? IsC0ClosedU() : IsC0ClosedV())) return 0;
  }
  return 1;
}

// Never refuses: a length beyond the room is cut down to it. CanExtendLimits tells beforehand
// whether the full lengths are available.
void VekMultiSurface::ExtendLimits(double lowU, double lowV, double highU, double highV) {
  const double lengths[4] = {lowU, lowV, highU, highV};
  double grown[4];
  // Closed directions do not change; the others grow as far as their surfaces allow.
  const int closed[2] = {IsC0ClosedU(), IsC0ClosedV()};
  // The growth of all four sides is settled before any cell is touched, since Room and the
  // closedness test read the cells.
  for (int side = 0; side < 4; ++side)
    grown[side] = closed[side % 2] || !(lengths[side] > 0) ? 0 : std::min(lengths[side], Room(*this, side));
  for (int i = 0; i < grid_->count[0]; ++i)
    for (int j = 0; j < grid_->count[1]; ++j) {
      Grid::Cell& cell = grid_->At(i, j);
      // Only border cells grow, a whole column or row by the same amount, which keeps its widths
      // equal. Lowering the first low also moves the start of the grid, so inner borders stay:
      // starts 1, 3, 6 grown by 2 at the low end become -1, 3, 6.
      if (i == 0) cell.low[0] -= grown[0];
      if (j == 0) cell.low[1] -= grown[1];
      if (i == grid_->count[0] - 1) cell.high[0] += grown[2];
      if (j == grid_->count[1] - 1) cell.high[1] += grown[3];
    }
  grid_->MarkChanged();
}

int VekMultiSurface::CanExtendLimits(double length, int parametric) const {
  double lengths[4];
  for (int side = 0; side < 4; ++side) lengths[side] = parametric ? length : ToParameter(*this, side, length);
  return CanExtendLimits(lengths[0], lengths[1], lengths[2], lengths[3]);
}

void VekMultiSurface::ExtendLimits(double length, int parametric) {
  double lengths[4];
  // All sides are converted before the limits move, so the speeds are those on the old borders.
  for (int side = 0; side < 4; ++side) lengths[side] = parametric ? length : ToParameter(*this, side, length);
  ExtendLimits(lengths[0], lengths[1], lengths[2], lengths[3]);
}

// --- Curves
// ---------------------------------------------------------------------------------------------------------------

void VekMultiSurface::CreatePLine(const VekMathPoint2D& a, const VekMathPoint2D& b, VekListPtrVekPCurve& out, int flag,
                                  const VekMathPoint* pa, const VekMathPoint* pb) const {
  // Where the segment crosses inner borders.
  std::vector<double> cuts = {0, 1};
  for (int direction = 0; direction < 2; ++direction)
    for (int k = 1; k < grid_->count[direction]; ++k) {
      const double border = grid_->Start(direction, k), length = b[direction] - a[direction];
      // The fraction of the segment at which it meets the border: from 1 to 5 a border at 3 gives
      // t = 0.5. A segment that does not move in this direction gets 0, which the next test drops.
      const double t = length != 0 ? (border - a[direction]) / length : 0;
      if (t > 0 && t < 1) cuts.push_back(t);
    }
  std::sort(cuts.begin(), cuts.end());
  // A segment through a grid corner meets two borders at nearly the same t; keeping both would
  // make a piece of almost no length.
  cuts.erase(std::unique(cuts.begin(), cuts.end(), [](double s, double t) { return t - s <= 1e-14; }), cuts.end());
  // The first of two close cuts survives, so one just below 1 may have displaced the 1. Restoring
  // it makes the last piece end exactly at b.
  cuts.back() = 1;
  const auto at = [&](double t) {
    return VekMathPoint2D(t == 1 ? b[0] : a[0] + t * (b[0] - a[0]), t == 1 ? b[1] : a[1] + t * (b[1] - a[1]));
  };
  for (size_t k = 0; k + 1 < cuts.size(); ++k) {
    // The middle chooses the cell because the ends lie on borders, which belong to the later cell.
    // With starts 1, 3, 6 the piece from 1 to 3 ends in cell 1 by its end, but in cell 0 by its
    // middle.
    const VekMathPoint2D start = at(cuts[k]), end = at(cuts[k + 1]), middle = at(0.5 * (cuts[k] + cuts[k + 1]));
    double u, v;
    int i, j;
    ConvertGlobalToLocal(middle[0], middle[1], u, v, i, j);
    VekSurLimits limits;
    VekSurface* const surface = GetSurface(i, j, limits);
    if (!surface) return VekOzmnull();
    const double startU = grid_->Start(0, i), startV = grid_->Start(1, j);
    // Shifts by the start of the chosen cell. ConvertGlobalToLocal would place an end on the upper
    // border into the next cell.
    const auto local = [&](const VekMathPoint2D& global) {
      const VekSurParam& low = limits.GetLow();
      return surface->CreateParam(startU == low.GetParamU() ? global[0] : low.GetParamU() + (global[0] - startU),
                                  startV == low.GetParamV() ? global[1] : low.GetParamV() + (global[1] - startV));
    };
    VekSurParam ends[2] = {local(start), local(end)};
    // The given points belong to the ends of the whole segment, so only the first piece can use pa
    // and only the last pb.
    const VekMathPoint* const points[2] = {k == 0 ? pa : nullptr, k + 2 == cuts.size() ? pb : nullptr};
    for (int side = 0; side < 2; ++side) {
      VekSurParam found;
      if (flag != 1 || !points[side] || !surface->InvertPoint(*points[side], found)) continue;
      // On a seam or at a pole the given end reports which of its parameters is meant.
      const double resolution = surface->GetToleranceObject().Resolution();
      // The inverted parameter is taken when the computed end misses the given point or when the
      // two parameters nearly agree. If the point fits but the parameters lie far apart, as on a
      // seam where 0 and a full turn are one place, the computed end stays.
      if (surface->EvalPoint(ends[side]).DistanceTo(*points[side]) > resolution ||
          found.DistanceTo(ends[side]) < resolution)
        ends[side] = found;
    }
    if (VekPCurve* const line = surface->GetFactory()->CreatePLine(ends[0], ends[1], surface)) out.Append(line);
  }
}

// --- Streams
// --------------------------------------------------------------------------------------------------------------

void VekMultiSurface::Stream(VekOzmStream& stream) const {
  // UnStream reads in this same order: counts, closedness, then the cells with v running fastest.
  // A closedness of -1 is written as such, so it is still measured after reading.
  stream.WriteLong(grid_->count[0], "NbU");
  stream.WriteLong(grid_->count[1], "NbV");
  stream.WriteLong(grid_->closed[0], "ClosedU");
  stream.WriteLong(grid_->closed[1], "ClosedV");
  for (int i = 0; i < grid_->count[0]; ++i)
    for (int j = 0; j < grid_->count[1]; ++j) {
      VekSurLimits limits;
      VekGeometry* object = GetSurface(i, j, limits);
      stream.WriteGeometryZ9(&object, 1, "Surface");
      // Limits follow only where there is a surface, and the reader skips them for an empty cell
      // in the same way.
      if (object) stream.WriteSurLimits(limits, static_cast<VekSurface*>(object), "Limits");
    }
}

VekMultiSurface* VekMultiSurface::UnStream(VekOzmStream& stream) {
  int count[2], closed[2];
  stream.ReadLong(count[0]);
  stream.ReadLong(count[1]);
  stream.ReadLong(closed[0]);
  stream.ReadLong(closed[1]);
  constexpr int kMost = 1 << 15;
  // The counts are tested from left to right: at least 1 before the division, which in turn avoids
  // a product that could overflow. 200 x 163 is accepted, as 32768 / 200 = 163, while 200 x 164 is
  // not.
  if (count[0] < 1 || count[1] < 1 || count[0] > kMost || count[1] > kMost / count[0])
    VekGeometricObjectsInputError::Raise("A recorded grid of surfaces has an impossible size");
  auto result = std::make_unique<VekMultiSurface>(count[0], count[1]);
  std::copy(closed, closed + 2, result->grid_->closed);
  for (int i = 0; i < count[0]; ++i)
    for (int j = 0; j < count[1]; ++j) {
      VekGeometry* object = nullptr;
      stream.ReadGeometryZ9(&object, 1);
      if (!object) continue;
      // The type is tested before the casts below, which do not check it themselves.
      if (!object->IsATypeOf(VekSurface::kType))
        VekGeometricObjectsInputError::Raise("A cell of a recorded grid is no surface");
      VekSurLimits limits;
      stream.ReadSurLimits(limits, static_cast<VekSurface*>(object));
      result->SetSurface(i, j, static_cast<VekSurface*>(object), limits);
    }
  // Until here the grid is freed if an error is thrown; from now on the caller owns it.
  return result.release();
}

void VekMultiSurface::Dump(VekOzmOutput& out) const {
  out << GetName() << " " << grid_->count[0] << " x " << grid_->count[1] << "\n";
  for (int i = 0; i < grid_->count[0]; ++i)
    for (int j = 0; j < grid_->count[1]; ++j) {
      // Reads the cells directly, so a surface marked removed is listed where GetSurface would
      // raise the error.
      const Grid::Cell& cell = grid_->At(i, j);
      out << "  (" << i << ", " << j << ") " << (cell.surface ? cell.surface->IsA() : "null") << " [" << cell.low[0]
          << ", " << cell.high[0] << "] x [" << cell.low[1] << ", " << cell.high[1] << "]\n";
    }
}

void VekMultiSurface::SetColoursAndPlot(const int first[3], const int second[3]) const {
  for (int i = 0; i < grid_->count[0]; ++i)
    for (int j = 0; j < grid_->count[1]; ++j) {
      VekSurface* const surface = grid_->At(i, j).surface;
      if (!surface) continue;
      // Surfaces that are not explicit are made so, and this is not undone after plotting,
      // although the method is const for the grid.
      if (!surface->IsExplicit()) surface->SetExplicit();
      // Colours alternate like a chessboard, so neighbouring cells differ: (0, 0) takes the first,
      // (0, 1) and (1, 0) the second.
      const int* const colour = (i + j) % 2 == 0 ? first : second;
      VekOzmDebug::Show(surface);
      VekOzmDebug::PutColor(surface, colour[0], colour[1], colour[2]);
    }
}

/*
 * Evaluates a function given by a grid of pieces, each in variables local to its cell. The two
 * knot arrays are searched independently, and the pair of indices selects the piece. Pieces are
 * fetched through the virtual ProvidePiece, so the same code serves stored grids and grids that
 * make pieces on demand. Over a box, the results of all touched cells are joined into one hull.
 */
#include "VekMathPiecewiseXY.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "VekMathBernsteinXY.h"
#include "VekMathInterval2D.h"
#include "VekMathJets.h"
#include "VekTolerance.h"

namespace {

int FindPiece(const VekMathSmallArray<double, 8>& knots, double t) {
  const double* inner = knots.Data() + 1;
  // The size less 2 is the number of inner knots. With knots 0, 1, 2 only 1 is searched, and t = 1
  // belongs to the right piece.
  return static_cast<int>(std::upper_bound(inner, inner + knots.Size() - 2, t) - inner);
}

}  // namespace

// Each direction has at least one cell. If either count is 0 or less, the given pieces are
// ignored.
VekMathPiecewiseXY::VekMathPiecewiseXY(int nx, int ny, const double* knotsX, const double* knotsY,
                                       const VekMathFunctionXY* const* pieces)
    : parts_(std::max(nx, 1) * std::max(ny, 1), nx > 0 && ny > 0 ? pieces : nullptr),
      knotsX_(nx > 0 ? knotsX : nullptr, std::max(nx, 1) + 1),
      knotsY_(ny > 0 ? knotsY : nullptr, std::max(ny, 1) + 1) {
  native_ = parts_.NativeOptions();
}

// Passes no pieces to parts_, so a derived class has to override ProvidePiece, which reads parts_
// by default. The counts are not clamped and must be at least 1.
VekMathPiecewiseXY::VekMathPiecewiseXY(int nx, int ny, const double* knotsX, const double* knotsY)
    : parts_(0, nullptr), knotsX_(knotsX, nx + 1), knotsY_(knotsY, ny + 1) {}

bool VekMathPiecewiseXY::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathPiecewiseXY") || VekMathFunctionXY::IsAKindOf(name);
}

int VekMathPiecewiseXY::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  const int nx = GetNumberOfPiecesX(), ny = GetNumberOfPiecesY();
  // Writes nothing unless there is room for the whole grid, but returns the full count, so a
  // caller can ask for the size first.
  if (components && n >= nx * ny)
    for (int i = 0; i < nx; ++i)
      for (int j = 0; j < ny; ++j) components[i * ny + j] = &ProvidePiece(i, j);
  return nx * ny;
}

const VekMathFunctionXY* VekMathPiecewiseXY::GetPiece(int i, int j) const {
  if (i < 0 || i >= GetNumberOfPiecesX() || j < 0 || j >= GetNumberOfPiecesY()) return nullptr;
  return &ProvidePiece(i, j);
}

void VekMathPiecewiseXY::EvalJet(double x, double y, int order, double* jet) const {
  const int i = FindPiece(knotsX_, x), j = FindPiece(knotsY_, y);
  VekMathJet::Of(ProvidePiece(i, j), x - knotsX_[i], y - knotsY_[j], order, jet);
}

void VekMathPiecewiseXY::EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order,
                                 VekMathInterval* jet) const {
  const auto part = [](const VekMathSmallArray<double, 8>& knots, const VekMathInterval& t, int i, int first,
                       int last) {
    // Cuts t to cell i and makes it local. With knots 0, 1, 3 and t = [0.5, 2], cell 0 gets [0.5,
    // 1] and cell 1 gets [0, 1]. Beyond the grid, the end cells receive the overhang.
    return VekMathInterval::Outward((i == first ? t.GetMin() : knots[i]) - knots[i],
                                    (i == last ? t.GetMax() : knots[i + 1]) - knots[i]);
  };
  const int i0 = FindPiece(knotsX_, x.GetMin()), i1 = FindPiece(knotsX_, x.GetMax());
  const int j0 = FindPiece(knotsY_, y.GetMin()), j1 = FindPiece(knotsY_, y.GetMax());
  for (int i = i0; i <= i1; ++i)
    for (int j = j0; j <= j1; ++j) {
      VekMathInterval of[10];
      const VekMathFunctionXY& piece = ProvidePiece(i, j);
      VekMathJet::Of(piece, part(knotsX_, x, i, i0, i1), part(knotsY_, y, j, j0, j1), GetTolerance(), order, of);
      for (int k = 0; k < VekMathJet::kSize[order]; ++k)
        jet[k] = i == i0 && j == j0 ? of[k]
                                    : VekMathInterval(std::min(jet[k].GetMin(), of[k].GetMin()),
                                                      std::max(jet[k].GetMax(), of[k].GetMax()));
    }
}

// The copy is a plain VekMathPiecewiseXY reading parts_, so a grid with its own ProvidePiece needs
// its own override.
VekMathFunctionXY* VekMathPiecewiseXY::Duplicate() const { return new VekMathPiecewiseXY(*this); }

VekMathFunctionXY* VekMathPiecewiseXY::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  // Gathers the pieces through ProvidePiece, which includes those made on demand. The new grid
  // borrows them until OwnCopies replaces them.
  std::vector<const VekMathFunctionXY*> pieces;
  for (int i = 0; i < GetNumberOfPiecesX(); ++i)
    for (int j = 0; j < GetNumberOfPiecesY(); ++j) pieces.push_back(&ProvidePiece(i, j));
  auto copy = std::make_unique<VekMathPiecewiseXY>(GetNumberOfPiecesX(), GetNumberOfPiecesY(), GetKnotsX(), GetKnotsY(),
                                                   pieces.data());
  copy->parts_.OwnCopies(tolerance);
  return copy.release();
}

bool VekMathPiecewiseXY::GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const {
  const VekMathInterval x = box.GetX(), y = box.GetY();
  const int i = FindPiece(knotsX_, x.Middle()), j = FindPiece(knotsY_, y.Middle());
  // Knots at the rim are not tested, as the end cells continue outwards; a box across an inner
  // knot has no single form.
  if ((i > 0 && x.GetMin() < knotsX_[i]) || (i + 1 < GetNumberOfPiecesX() && x.GetMax() > knotsX_[i + 1]) ||
      (j > 0 && y.GetMin() < knotsY_[j]) || (j + 1 < GetNumberOfPiecesY() && y.GetMax() > knotsY_[j + 1]))
    return false;
  const VekMathInterval2D local(VekMathInterval(x.GetMin() - knotsX_[i], x.GetMax() - knotsX_[i]),
                                VekMathInterval(y.GetMin() - knotsY_[j], y.GetMax() - knotsY_[j]));
  return ProvidePiece(i, j).GetBernstein(local, out);
}

// Piece (0, 0) speaks for the whole grid; a grid that makes pieces on demand may make it here.
const VekTolerance& VekMathPiecewiseXY::GetTolerance() const { return ProvidePiece(0, 0).GetTolerance(); }

/*
 * Evaluates and edits a surface ruled between two tracks, stored as a shared table whose rows hold
 * the two section ends in columns 0 to 2 and 3 to 5. Evaluation expands the table at u into those
 * columns with their u-derivatives, then blends the two halves linearly by the place of v in the
 * section range. The table is constant once built, so an edit copies it, changes the copy and puts
 * a newly built one in its place. The heights of the two tracks must differ, because evaluation
 * divides by their difference.
 */
#include "VekGenericRuledSurface.h"

#include <algorithm>
#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathPolynomXY.h"
#include "VekMathTransformation1D.h"
#include "VekSectionTable.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

namespace {

// The chosen columns land in the table in this order, first point then second; the fixed offsets 0
// and 3 used further down rely on it.
std::vector<int> PointColumns(int i1, int i2) { return {i1, i1 + 1, i1 + 2, i2, i2 + 1, i2 + 2}; }

std::shared_ptr<const VekSectionTable> MakeTable(VekSectionTable table) {
  // Build has to come first, because the shared table is const and can no longer be changed.
  table.Build();
  return std::make_shared<const VekSectionTable>(std::move(table));
}

// Chords of 2, 0 and 5 give 5. Some sections may be points, but without a chord longer than 0
// there is no length to use as the range of v.
double LongestSection(const VekSectionTable& table) {
  double longest = 0;
  for (int row = 0; row < table.GetNumberOfRows(); ++row) {
    const double* const x = table.GetRow(table.values, row);
    longest = std::max(longest, std::hypot(x[3] - x[0], x[4] - x[1], x[5] - x[2]));
  }
  if (!(longest > 0)) VekGeometricObjectsInputError::Raise("All sections of a ruled surface are points");
  return longest;
}

}  // namespace

// The equal heights 0, 0 make the next constructor measure the longest section.
VekGenericRuledSurface::VekGenericRuledSurface(VekGeoFactory* holder, const VekBlendRows& rows)
    : VekGenericRuledSurface(holder,
                             MakeTable(VekSectionTable::Read(*rows.params, *rows.values, *rows.d1, *rows.d2,
                                                             PointColumns(rows.iP1, rows.iP2), -1)),
                             0, 0) {}

VekGenericRuledSurface::VekGenericRuledSurface(VekGeoFactory* holder, std::shared_ptr<const VekSectionTable> table,
                                               double v0, double v1)
    : VekSectionSurface(holder, std::move(table)) {
  // Equal heights ask for measuring. Read refuses them beforehand, so a stored surface keeps the
  // heights it was written with.
  if (v0 == v1) v0 = 0, v1 = LongestSection(GetTable());
  SetSectionRange(v0, v1);
  const double size = GetToleranceObject().ModelSize();
  // v may leave the section range, as far as the model size on either side of 0. This precedes
  // SetHeights, which reports the maximal limits as changed.
  SetMaxRangeV(-size, size);
  SetHeights(v0, v1);
}

void VekGenericRuledSurface::SetHeights(double h0, double h1) {
  // The sum is not finite if either height is infinite or NaN, so one test covers both.
  if (!std::isfinite(h0 + h1) || h0 == h1)
    VekGeometricObjectsInputError::Raise("The heights of a ruled surface are equal or not finite");
  SetSectionRange(h0, h1);
  double u0, v0, u1, v1;
  GetLimits().GetExtremities(u0, v0, u1, v1);
  // Limits need low before high, while the section range keeps its direction: h0 = 5 and h1 = 2
  // give limits 2 to 5, yet v = 5 stays on the first track.
  SetCurrentLimits(VekSurLimits(u0, std::min(h0, h1), u1, std::max(h0, h1), GetParamReference()));
  DefinitionChanged(GetMaxLimits());
}

void VekGenericRuledSurface::GetConstructionData(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points,
                                                 VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2) const {
  GetTable().GetSets(params, points, d1, d2);
}

void VekGenericRuledSurface::AppendData(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points,
                                        const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int i1,
                                        int i2) {
  // Works on a copy, so an error raised while reading or joining the new rows leaves the surface
  // with its old table.
  VekSectionTable table = GetTable();
  table.Continue(VekSectionTable::Read(params, points, d1, d2, PointColumns(i1, i2), -1), GetToleranceObject());
  ReplaceTable(MakeTable(std::move(table)));
}

double VekGenericRuledSurface::GetPeriodU() const {
  // Closed tracks come round once over their whole range.
  const VekSectionTable& table = GetTable();
  // Compares the positions of both track ends, not their derivatives. One gap beyond the
  // resolution gives 0, no period; closed tracks with parameters from 2 to 12 give 10.
  const double *const first = table.GetRow(table.values, 0), *const last = table.GetRow(table.values,
                                                                                        table.GetNumberOfRows() - 1);
  const double resolution = GetToleranceObject().Resolution();
  for (int k = 0; k < 6; k += 3)
    if (std::hypot(last[k] - first[k], last[k + 1] - first[k + 1], last[k + 2] - first[k + 2]) > resolution) return 0;
  return table.params.back() - table.params.front();
}

int VekGenericRuledSurface::GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const {
  u.SetCoef(1, 0);
  v.SetCoef(1, 0);
  return 1;
}

namespace {
// Row i of columns belongs to order i in u. The surface is linear in s, so order 1 in v is the
// chord times perV and higher orders vanish. With v0 = 0, v1 = 4, v = 1 and x running from 2 to
// 10, s = 0.25 gives x = 4 and a v-derivative of 2.
template <class T>
void Rule(const T (*columns)[VekSectionTable::kMaxColumns], const T& s, double perV, int order, T* jet) {
  for (int i = 0; i <= order; ++i)
    for (int j = 0; i + j <= order; ++j)
      for (int c = 0; c < 3; ++c) {
        const T across = columns[i][3 + c] - columns[i][c];
        jet[3 * VekJetIndex(i, j) + c] = j == 0 ? columns[i][c] + s * across : j == 1 ? perV * across : T();
      }
}
}  // namespace

void VekGenericRuledSurface::EvalJet(int i, int, double u, double v, int order, double* jet) const {
  // Six rows hold the orders 0 to 5, so order must not exceed 5.
  double columns[6][VekSectionTable::kMaxColumns], v0, v1;
  GetTable().Expand(i, u, order, columns);
  GetSectionRange(v0, v1);
  Rule(columns, (v - v0) / (v1 - v0), 1 / (v1 - v0), order, jet);
}

void VekGenericRuledSurface::EvalJet(int i, int, const VekMathInterval& u, const VekMathInterval& v, int order,
                                     VekMathInterval* jet) const {
  VekMathInterval columns[6][VekSectionTable::kMaxColumns];
  double v0, v1;
  GetTable().Expand(i, u, order, columns);
  GetSectionRange(v0, v1);
  // v enters once, as a single interval, so the bounds on s are not widened by repeated use.
  Rule(columns, (1 / (v1 - v0)) * (v - v0), 1 / (v1 - v0), order, jet);
}

std::unique_ptr<VekMathFunctionXY> VekGenericRuledSurface::CreatePatchFunction(int i, int, int coordinate) const {
  // Degree 5 in u and 1 in v, about the middle of the patch.
  const VekSectionTable& table = GetTable();
  const int interval = table.Interval(i);
  const double start = table.params[size_t(interval)], middle = 0.5 * (start + table.params[size_t(interval) + 1]);
  double columns[6][VekSectionTable::kMaxColumns], v0, v1, c[12];
  table.Expand(i, middle, 5, columns);
  GetSectionRange(v0, v1);
  // Coefficient 2k + j belongs to power k of u and j of v. As v is counted from v0, the constant
  // term is the first track and the linear one the chord per unit of v.
  for (int k = 0; k < 6; ++k) {
    c[2 * k] = columns[k][coordinate];
    c[2 * k + 1] = (columns[k][3 + coordinate] - columns[k][coordinate]) / (v1 - v0);
  }
  // The centre in u is given relative to the low end of the patch: an interval from 2 to 4 on a
  // patch starting at 2 has its centre at 1.
  return std::make_unique<VekMathPolynomXY>(5, 1, c, middle - GetParamReference()->GetLowU(i), v0);
}

void VekGenericRuledSurface::Write(VekGeometryWriter& out) const {
  double v0, v1;
  GetSectionRange(v0, v1);
  // Read takes the values in this same order: both heights, then the table.
  out.Number(v0, VekGeometryWriter::kLength);
  out.Number(v1, VekGeometryWriter::kLength);
  GetTable().Write(out);
}

VekGeometry* VekGenericRuledSurface::Read(VekGeometryReader& in) {
  const double v0 = in.Number(), v1 = in.Number();
  in.Require(v0 != v1, "section range");
  return in.Make<VekGenericRuledSurface>(MakeTable(VekSectionTable::Read(in, 6)), v0, v1);
}

static const VekGeometryKind kind(VekGenericRuledSurface::kType, "VekGenericRuledSurface",
                                  &VekGenericRuledSurface::Read);

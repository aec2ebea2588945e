/*
 * Gathers the lines in the unknowns at which a support's curvature may jump into one list, where a
 * line's number is its index. A second pass gives each line its length and files its number by
 * direction and constant. Sorting these rows at the end is what allows `Find` to bisect them.
 */
#include "VekCurvatureLines.h"

#include <map>
#include <tuple>

#include "VekBlendLengths.h"
#include "VekBlendSides.h"
#include "VekCurve.h"

VekCurvatureLines::VekCurvatureLines(const VekBlendSides& sides, int unknowns) {
  for (int i = 0; i < sides.GetNumber(); ++i) {
    const int column = sides.GetParam(i);
    if (const VekCurve* const curve = sides[i].GetCurve()) {
      // A curve on a surface also bends where the surface does.
      const double scale = sides[i].GetParamScale();
      const VekCrvLimits whole = curve->GetMaxLimits();
      std::vector<double> places;
      sides[i].AddFormulaBreaks(whole.GetLowParam() * scale, whole.GetHighParam() * scale, places);
      // A line is an equation between two unknowns that follow each other.
      const bool isLast = column + 1 == unknowns;
      // The last unknown has no follower, so its equation begins a column earlier: of 5 unknowns,
      // number 4 gets a = 0 and b = 1 from column 3 on.
      for (const double place : places)
        lines_.push_back({{double(!isLast), double(isLast), place}, column - isLast, 1, true});
    }
    const VekSurface* const surface = sides[i].GetSurface();
    if (!surface || (surface->GetContinuityAcrossPatches() >= 2 && surface->GetInnerLines(2).empty())) continue;
    std::vector<VekSurLine> found;
    surface->FindLines(found);
    for (const VekSurLine& line : found) lines_.push_back({line, column});
  }
  const VekBlendLengths lengths(sides, unknowns);
  std::map<std::tuple<int, double, double>, size_t> rows;
  for (Line& line : lines_) {
    double gradient[kVekUnknowns] = {};
    line.Move(gradient, 1);
    // A move by the whole gradient raises the height by the gradient's square, 25 for a = 3 and b
    // = 4; hence the division.
    line.length = std::sqrt(lengths.Dot(gradient, gradient)) / (line.GetGradient() * line.GetGradient());
    const auto [row, isNew] = rows.try_emplace({line.column, line.line.a, line.line.b}, rows_.size());
    if (isNew) rows_.emplace_back();
    rows_[row->second].emplace_back(line.line.c, static_cast<int>(&line - lines_.data()));
  }
  for (Row& row : rows_) std::ranges::sort(row);
}

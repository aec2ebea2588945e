#pragma once

#include <memory>
#include <vector>

#include "VekKnotVector.h"
#include "VekMathInterval.h"
#include "VekSurParamReference.h"

class VekGeometryReader;
class VekGeometryWriter;
class VekMathSetOfPointsND;
class VekTolerance;

// The sections of a surface as rows of data over the track parameter, and what is computed from them. Between two rows
// each column is the quintic with the values and two derivatives of both. Immutable once built; a surface that grows
// gets a new one.
struct VekSectionTable {
  static constexpr int kMaxColumns = 13;

  // The given data. Rows are stored one after the other, with `columns` numbers each.
  int columns = 0;
  bool endsInDirection = false;  // the last three columns are a direction, not a point
  std::vector<double> params;    // increasing
  std::vector<double> values, d1, d2;
  std::vector<double> spine;             // by row: parameter on the spine and its two derivatives; empty without
  int addedAtStart = 0, addedAtEnd = 0;  // row intervals that came after the creation

  // Computed by Build.
  VekKnotVector knots{5};
  VekSurPatchAxis axis;
  int width = 0;                     // columns of the quintics: the given ones and `extra`
  std::vector<double> coefficients;  // by interval, power of (u - start) / span, column
  std::vector<char> isHalfTurn;      // by interval; see VekGenericFillet

  int GetNumberOfRows() const { return static_cast<int>(params.size()); }
  const double* GetRow(const std::vector<double>& of, int i) const { return &of[size_t(i) * size_t(columns)]; }

  // Takes rows from point sets: `from[k]` is the column of the sets that becomes column k. Sets of different counts,
  // columns that do not exist and numbers that are not finite raise the input error.
  static VekSectionTable Read(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                              const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2,
                              const std::vector<int>& from, int spineColumn);
  // Adds rows below the first or above the last one, or replaces those with the same parameter.
  void Merge(const VekSectionTable& more, double epsilon);
  // Adds rows that begin with the border row. That row stays, and with it the shape of the existing part. Where the
  // curves below bend otherwise from there on, its derivatives are wrong for the first new interval, which is then cut
  // so short that nobody notices.
  void Continue(VekSectionTable more, const VekTolerance& tolerance);
  void Check() const;  // at least two rows, increasing, finite
  void Build(int extra = 0);
  // Sets the quintics of an extra column on one interval from values and derivatives at both ends.
  void SetColumn(int interval, int column, const double low[3], const double high[3]);
  void GetSets(VekMathSetOfPointsND& outParams, VekMathSetOfPointsND& outValues, VekMathSetOfPointsND& outD1,
               VekMathSetOfPointsND& outD2) const;  // replaces what the sets hold, dimension included

  int Interval(int patch) const { return axis.Clamp(patch) - axis.first; }
  double EvalColumn(int interval, int column, double part) const;  // part: 0 at the lower row, 1 at the upper one
  // Taylor coefficients of all columns about u: coefficient k of column c at out[k][c].
  void Expand(int patch, double u, int order, double (*out)[kMaxColumns]) const;
  void Expand(int patch, const VekMathInterval& u, int order, VekMathInterval (*out)[kMaxColumns]) const;

  // Writes the given data: each three columns are a point, a single one at the end is a ratio.
  void Write(VekGeometryWriter& out) const;
  static VekSectionTable Read(VekGeometryReader& in, int columns, bool endsInDirection = false);
};

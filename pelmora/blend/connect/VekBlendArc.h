#pragma once

#include <vector>

#include "VekMathSetOfPointsND.h"
#include "VekPointingRecord.h"

// How far an arc may be off between two rows: lengths, in resolutions, and tangents across the blend, in radians.
constexpr double kVekArcLengthError = 0.1, kVekArcAngleError = 1e-5;

// A stretch of a blend as section rows: row i of each set belongs to the parameter i, which starts at 0 and grows. The
// derivatives are by that parameter; between two rows the quintic through both is meant.
struct VekBlendArc {
  explicit VekBlendArc(int columns, int capacity = 0)
      : params(1, capacity), points(columns, capacity), d1(columns, capacity), d2(columns, capacity) {}
  int GetNumberOfRows() const { return params.GetNumberOfPoints(); }
  double GetParam(int row) const { return params[row][0]; }
  double GetLength() const { return GetParam(GetNumberOfRows() - 1); }
  int GetInterval(double t) const;  // the rows i and i + 1 enclose t, or are the nearest two
  double Eval(double t, int column) const;
  void Eval(double t, double* row, double* derivative = nullptr, double* second = nullptr) const;
  // The same arc from t0 to t1, with its parameters and the rows between. Rows nearer to an end than `slack` become
  // that end.
  VekBlendArc GetRange(double t0, double t1, double slack) const;
  void Reverse();  // the parameter runs the other way, from 0 again
  void AddRow(double t, const double* row, const double* derivative, const double* second);  // behind the last one
  void InsertRow(double t, double slack);  // where the arc already runs, unless a row is nearer than `slack`
  void CutBehind(int row);                 // the last one that stays
  void RemoveRow(int row);
  void MultiplyColumn(int column, double factor);
  // Gives a row another parameter, of which the first and second derivative by the old one are known.
  void ChangeParam(int row, double param, double first, double second);
  void ShiftToZero();  // the parameters, when an arc was cut off before

  VekMathSetOfPointsND params, points, d1, d2;
  bool isReversed = false;  // runs against the track that it was made of
  int initRow = -1;         // the row of the start; -1: on another arc
  VekPointingRecord pointing;
  std::vector<double> bentAt;  // parameters of rows whose contacts were bent to meet those of the next blend
};

#pragma once

#include <cstddef>
#include <vector>

class VekCurve;
class VekSoftwareConfiguration;

// The measure of a curve from the start of an interval, tabulated for very many questions: arcs of polynomials of
// degree 5 that have the true values, slopes and bends at their ends and keep to the tolerance between.
class VekMeasureTable {
 public:
  enum Kind { kLength = 0, kTurning = 1 };  // turning: the angle that the tangent runs through

  void Build(VekSoftwareConfiguration* configuration, const VekCurve& curve, Kind kind, double start, double end,
             double tolerance);
  double GetTotal() const { return total_; }

  // Value, first, second and third derivatives up to `order` of the measure by the parameter and the other way round.
  // Beyond the interval both go on straight. Where a stretch has no measure its middle is the parameter.
  void EvalMeasure(double param, int order, double* values) const;
  void EvalParam(double measure, int order, double* values) const;

  struct Arc {
    double start = 0, width = 0;                // in parameters
    double before = 0, measure = 0;             // up to the arc, and of it
    double coefs[6] = {};                       // of the measure from its start, by a variable from 0 to 1
    void Eval(double t, double* values) const;  // with three derivatives
  };
  const std::vector<Arc>& GetArcs() const { return arcs_; }

 private:
  class Rate;
  void AddArcs(Rate& rate, double from, double to, double measure, double tolerance, int depth);
  const Arc& FindArc(double Arc::*place, double Arc::*size, double value) const;

  std::vector<Arc> arcs_;
  std::size_t most_ = 0;  // of them
  double total_ = 0;
  mutable std::size_t current_ = 0;  // where the last question was: the next one is mostly near
};

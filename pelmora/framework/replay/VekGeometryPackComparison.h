#pragma once

#include <vector>

#include "VekMathBox.h"
#include "pelmora/framework/VekGeometryPack.h"

class VekTolerance;

// Compares the elements of a present result with those of the recorded one, and reports the differences. The two may
// lie in different containers.
class VekGeometryPackComparison {
 public:
  using Diagnostic = VekOzmOperator::VekCheckDiagnostic;
  struct Distances {
    double error, warning;  // from which on an element differs
  };
  struct Counts {
    int errors = 0, warnings = 0;
    void Add(Diagnostic found) {
      errors += found == VekOzmOperator::VekCheckError, warnings += found == VekOzmOperator::VekCheckWarning;
    }
    Diagnostic GetDiagnostic() const;
  };

  VekGeometryPackComparison(const VekGeometryPack& current, const VekGeometryPack& recorded,
                            const VekTolerance& tolerance, VekOzmOutput& out)
      : current_(current), recorded_(recorded), tolerance_(tolerance), out_(out) {}

  // `factors`: null, or three lists that multiply the distances for the element of the same rank.
  Counts ComparePoints(Distances distances, const VekRawColldouble* factors) const;
  Counts CompareCurves(Distances distances, const VekRawColldouble* factors, bool canonical) const;
  // Surfaces are compared in the recorded order.
  Counts CompareSurfaces(Distances distances, const VekRawColldouble* factors) const;

 private:
  using LimitedCurve = VekGeometryPack::LimitedCurve;
  using LimitedSurface = VekGeometryPack::LimitedSurface;
  Diagnostic ComparePoint(const VekPoint* point, Distances distances) const;
  // `rank`: its own in the pack. `boxes`: of the recorded curves.
  Diagnostic CompareCurve(size_t rank, const std::vector<VekMathBox>& boxes, Distances distances, bool canonical) const;
  Diagnostic CheckDerivatives(const LimitedCurve& curve, const LimitedCurve& reference) const;
  Diagnostic CompareArcsNumber(const LimitedCurve& curve, const LimitedCurve& reference) const;
  Diagnostic CompareSurface(const LimitedSurface& surface, const LimitedSurface& reference, double distance) const;
  Diagnostic ComparePatchNumber(const LimitedSurface& surface, const LimitedSurface& reference) const;
  Diagnostic CompareSurfParameter(const LimitedSurface& surface, const LimitedSurface& reference) const;

  const VekGeometryPack& current_;
  const VekGeometryPack& recorded_;
  const VekTolerance& tolerance_;  // of the recorded container
  VekOzmOutput& out_;
};

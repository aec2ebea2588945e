#pragma once

#include <functional>
#include <vector>

#include "VekMathDiagnostic.h"

class VekMathFunctionRN;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurface;
class VekTolerance;

// Moves places to where a distance is least near by, or greatest, also past places where slopes are misleading:
// creases, the seams of closed curves and surfaces, and poles.
class VekCreasedDescent {
 public:
  struct Variable {
    std::vector<double> stretches;  // its limits, and the creases between them
    int partner = -1;               // the other parameter of the same surface
    bool isClosed = false;          // both limits are one place
  };
  // Whether two places stand for the same points.
  using Comparison = std::function<bool(const double*, const double*)>;

  // Borrows everything.
  VekCreasedDescent(const VekMathFunctionRN& function, const std::vector<Variable>& variables, bool climbs,
                    const VekTolerance& tolerance, VekSoftwareConfiguration* configuration, Comparison isSame);
  // The value reached, of the square of a distance. Goes on past creases, seams and poles, and from saddles, if asked
  // to.
  double Run(double* x, bool goesOn);
  VekMathDiagnostic GetDiagnostic() const { return diagnostic_; }

 private:
  using Place = std::vector<double>;
  using Area = std::vector<size_t>;  // the stretch of each variable
  size_t FindStretch(size_t k, double x) const;
  double Descend(const Area& area, Place& place, bool leavesSaddles);
  bool GoOn(Area& area, Place& place, double& value);

  const VekMathFunctionRN& function_;
  const std::vector<Variable>& variables_;
  const bool climbs_;
  const double epsilon_;
  VekSoftwareConfiguration* const configuration_;
  const Comparison isSame_;
  VekMathDiagnostic diagnostic_ = VekMathOK;
};

// Appends u and v of a basic surface, cut at creases if asked to.
void VekAddVariables(const VekSurface& surface, const VekSurLimits& limits, bool cuts,
                     std::vector<VekCreasedDescent::Variable>& variables);

#pragma once

#include "VekOzmVirtual.h"

class VekSoftwareConfiguration;

// Integrates n functions at once: all values come from one evaluation. `Eval` is called in one thread.
class PELMORA_EXPORT VekMathIntegration : public VekOzmVirtual {
 public:
  VekMathIntegration(VekSoftwareConfiguration*, int nbComponents);
  virtual void Eval(const double& t, double* values) const = 0;
  // Called for component i of a piece, halved k times, whose error exceeds its share of the tolerance. True accepts it.
  virtual bool CheckError(const int& i, const double* errors, const double* values, const int& k) const;

  // Computes the signed integrals from a to b, each to its absolute tolerance, and estimates of the `errors` (may be
  // null). Returns a VekMathDiagnostic: VekMathMaxIteration when a piece was accepted at the greatest depth although
  // its error was too large (the results stand), VekMathInvalidDomain when a bound is not finite, VekMathNoConvergence
  // when a value was not: the results are then those of the finite values.
  int Integration(double a, double b, const double* tolerances, double* results, double* errors);
  int Integration(double a, double b, double tolerance, double& result, double* error = nullptr);
  int Lagrange3(double a, double b, double* results);  // three points, exact for degree 5, no error

  void SetMaxSubdivision(int depth);  // the greatest number of halvings
  void SetMethod(int) {}              // accepted: there is one rule

 protected:
  int _NbComponents;
  VekSoftwareConfiguration* _Config;
  int _MaxSubdivision = 20;
};

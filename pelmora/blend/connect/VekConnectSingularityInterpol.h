#pragma once

#include "VekBlendSide.h"

class VekMathSetOfPointsND;
class VekMathSetOfPointsNDWithVectors;
class VekSoftwareConfiguration;
class VekTolerance;

// Completes the track of a ball that rests on a surface of its own curvature, or is blocked, to section rows. Such a
// track cannot be marched: it has only points and tangents.
//
// Rows begin with the unknowns of the track (u1, v1, u2, v2 and, of variable fillets, one or four more). Then come the
// contacts, the centre and the angle: in this order, but for tracks of eight unknowns with the centre first.
class VekConnectSingularityInterpol {
 public:
  VekConnectSingularityInterpol(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                                const VekBlendSide& second, double radius, const VekTolerance& tolerance)
      : configuration_(configuration), sides_{first, second}, radius_(radius), tolerance_(tolerance) {}

  // Appends a row for each point. Its parameter grows by the way to the next one; with more than four unknowns evenly.
  void Run(const VekMathSetOfPointsNDWithVectors& track, VekMathSetOfPointsND& params, VekMathSetOfPointsND& rows,
           VekMathSetOfPointsND& tangents, VekMathSetOfPointsND& seconds) const;

 private:
  void ComputeSection(const double* X, const double* dX, VekMathVector centre[2], VekMathVector contacts[2][2],
                      double angle[2]) const;

  VekSoftwareConfiguration* const configuration_;
  const VekBlendSide sides_[2];
  const double radius_;
  const VekTolerance& tolerance_;
};

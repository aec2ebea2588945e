#pragma once

#include "VekMathDirection2D.h"
#include "VekMathVector.h"

// Differential geometry from derivative vectors: d1, d2 of a curve, Su to Svv of a surface.
//
// Curvatures are signed by the normal Su x Sv: positive where the surface bends towards it. Directions are unit vectors
// of the parameter plane, (du, dv). Mind that the codes differ: ComputeFrenetBasis returns 1 when it succeeds, the
// surface functions 0 (S_OK), and E_FAIL where the surface is singular (E G - F^2 within the square angle epsilon of E
// G); curvatures are then 0 and directions untouched.

// Computes T = unit d1 and N = unit part of d2 perpendicular to it; the binormal is T x N. Returns 0, with the outputs
// unchanged, when |d1|^2 or the square of that part is at most squareTol * squareUnit.
PELMORA_EXPORT int ComputeFrenetBasis(const VekMathVector& d1, const VekMathVector& d2, VekMathVector& T,
                                      VekMathVector& N, double squareTol, double squareUnit);
PELMORA_EXPORT void FirstFundamentalForm(const VekMathVector& Su, const VekMathVector& Sv, double& E, double& F,
                                         double& G);
PELMORA_EXPORT int SecondFundamentalForm(const VekMathVector& Su, const VekMathVector& Sv, const VekMathVector& Suu,
                                         const VekMathVector& Suv, const VekMathVector& Svv, double& L, double& M,
                                         double& N);
PELMORA_EXPORT double GaussianCurvature(const VekMathVector& Su, const VekMathVector& Sv, const VekMathVector& Suu,
                                        const VekMathVector& Suv, const VekMathVector& Svv);
PELMORA_EXPORT double MeanCurvature(const VekMathVector& Su, const VekMathVector& Sv, const VekMathVector& Suu,
                                    const VekMathVector& Suv, const VekMathVector& Svv);
// Gives the curvatures with k1 >= k2. At an umbilic, dir1 runs along u and dir2 is perpendicular to it on the surface.
PELMORA_EXPORT int ComputePrincipalCurvatures(const VekMathVector& Su, const VekMathVector& Sv,
                                              const VekMathVector& Suu, const VekMathVector& Suv,
                                              const VekMathVector& Svv, double& k1, VekMathDirection2D& dir1,
                                              double& k2, VekMathDirection2D& dir2);
// Gives the curvature of the section along the direction (du, dv). Returns E_FAIL also for a null direction.
PELMORA_EXPORT int NormalCurvature(const VekMathVector& Su, const VekMathVector& Sv, const VekMathVector& Suu,
                                   const VekMathVector& Suv, const VekMathVector& Svv, const VekMathVector2D& direction,
                                   double& k);
// Returns 1 where the surface has a normal.
PELMORA_EXPORT int IsARegularParam(const VekMathVector& Su, const VekMathVector& Sv);

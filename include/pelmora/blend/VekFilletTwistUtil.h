#pragma once

#include "PelmoraExport.h"

class VekCurve;
class VekMathSetOfLongs;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekSurface;
class VekTolerance;

// Finds the marched sections at which a blend of circular sections turns over. For pieces,
// VekConnectPieceCx2::TwistedSurface looks more closely.
//
// A section X and its tangent dX are rows of numbers; `columns`: where the first contact, the second contact and the
// centre begin in them, and where the angle is. Codes of a section: 0 sound, 5 the contacts cross its plane in opposite
// senses, 3 only the arc between them turns back. Codes of a cause: 1, 2 that support, 5 not known. A missing support
// is a null fault, and the cause 0.
struct PELMORA_EXPORT VekFilletTwistUtil {
  // All twisted sections of a track with parameters w, each run between the places where it begins and ends. Returns
  // false, and leaves the outputs alone, when there are none; else these are new and the caller's. `crossings`: how
  // many of these places were found between two sections.
  static bool VekFilletTwist(const VekMathSetOfPointsND& X, const VekMathSetOfPointsND& dX,
                             const VekMathSetOfPointsND& w, const int* columns, VekMathSetOfPointsND*& params,
                             VekMathSetOfLongs*& rows, VekMathSetOfLongs*& codes, int& crossings, double distance,
                             VekSoftwareConfiguration* configuration, const VekTolerance& tolerance);
  // `sense` is 0 at the start of a track, and passed on from section to section. Sections whose contacts are nearer
  // than the distance are sound.
  static int VekFilletTwistCheckAtPoint(const double* X, const double* dX, const int* columns, short& sense,
                                        double distance, VekSoftwareConfiguration* configuration,
                                        const VekTolerance& tolerance);
  // The speeds of both contacts across the section's plane, and, when the slowest place of the circle lies between
  // them, its own. False where the section has no plane.
  static bool VekFilletTwistEvalAtPoint(const double* X, const double* dX, const int* columns, double distance,
                                        double& first, double& second, bool& isFolded, double& slowest,
                                        VekSoftwareConfiguration* configuration, const VekTolerance& tolerance);

  // Of two surfaces along the track, X and dX beginning with the parameters on both; positive where they bend towards
  // the side of the blend.
  static void VekFilletTwistFindCurvaturesAtPoint(const double* X, const double* dX, const int* columns,
                                                  const VekSurface* surface1, const VekSurface* surface2,
                                                  int orientation1, int orientation2,
                                                  VekSoftwareConfiguration* configuration, bool& has1, double& k1,
                                                  bool& has2, double& k2);
  static int VekFilletTwistFindDiagnosticAtPoint(const double* X, const double* dX, const int* columns,
                                                 const VekSurface* surface1, const VekSurface* surface2,
                                                 int orientation1, int orientation2,
                                                 VekSoftwareConfiguration* configuration);
  // X begins with the parameters on both curves and the centre.
  static int VekFilletTwistFindDiagnosticAtPoint(const double* X, const double* dX, const int* columns,
                                                 const VekCurve* curve1, const VekCurve* curve2, double radius);
  // X and dX begin with the parameter on the curve and the two on the surface.
  static int VekFilletTwistFindDiagnosticAtPoint(const double* X, const double* dX, const int* columns,
                                                 const VekCurve* curve, const VekSurface* surface, int orientation,
                                                 double radius);
};

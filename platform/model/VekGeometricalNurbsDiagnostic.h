#pragma once

// Defects of NURBS data.
enum VekGeometricalNurbsDiagnosticType {
  VekNurbsArcTooShort = 0,
  VekNurbsCurveTooShort,
  VekNurbsNullTangent,  // at an end of an arc
  VekNurbsCuspInsideArc,
  VekNurbsCuspAtJunction,
  VekNurbsOutOfSpace,  // control points beyond the size of the model
  VekNurbsMicroCurvature,
  VekNurbsBadParametrisation,
  VekNurbsDegeneratedBorder
};
enum VekGeometricalNurbsDiagnosticSeverity { VekNurbsError = 0, VekNurbsWarning = 1 };
enum VekGeometricalNurbsDiagnosticCheckMode { VekNurbsFirstOnly = 0, VekNurbsAll = 1 };  // of several cusps

#pragma once

// How an edit of NURBS data ended. Negative values are no errors: nothing had to be done, or something is worth
// knowing.
enum VekNurbsToolsInfo {
  VekNurbsToolsOk = 0,
  VekNurbsToolsNoKnotThere = -1,
  VekNurbsToolsKnotTooNear = -2,  // to both its neighbours
  VekNurbsToolsNothingToDo = -3,
  VekNurbsToolsKnotsTooNear = -5,
  VekNurbsToolsWrongMultiplicity = -6,  // an inner knot of a surface keeps it less than C2
  VekNurbsToolsToleranceKept = -7,      // the requested tolerance is finer than the model's
  VekNurbsToolsNoSuchRank = 1,
  VekNurbsToolsEndKnot = 2,
  VekNurbsToolsOutsideKnots = 3,
  VekNurbsToolsKnotExists = 4,
  VekNurbsToolsContinuityLost = 5,  // the result must stay C2
  VekNurbsToolsWrongDegree = 6,
  VekNurbsToolsWrongOrder = 7,  // of what is kept at the ends: 0 to 2
  VekNurbsToolsTooFewPoints = 8,
  VekNurbsToolsWrongMaxDegree = 9,  // 3 to 15
  VekNurbsToolsAlreadyConverted = 20,
  VekNurbsToolsNoResultYet = 21,
  VekNurbsToolsMissingArgument = 50,
  VekNurbsToolsNoPositiveWeights = 51,  // the result would have a weight that is not above 0
  VekNurbsToolsNoKnotVector = 53,
  VekNurbsToolsWrongArguments = 54,
  VekNurbsToolsNoData = 100,  // from here on no operation is possible
  VekNurbsToolsNoFactory = 101,
  VekNurbsToolsNoInput = 102,
  VekNurbsToolsNoNurbs = 103
};

constexpr bool IsOK(VekNurbsToolsInfo info) { return info <= 0; }
constexpr bool IsFatal(VekNurbsToolsInfo info) { return info >= VekNurbsToolsNoData; }
constexpr bool IsError(VekNurbsToolsInfo info) { return info > 0 && !IsFatal(info); }

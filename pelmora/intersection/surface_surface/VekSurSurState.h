#pragma once

#include <array>
#include <memory>
#include <vector>

#include "VekLocked.h"
#include "VekMathBox.h"
#include "VekMathSetOfPointsND.h"
#include "VekPlacesInSpace.h"
#include "VekSurSurCurveRef.h"
#include "VekSurSurPair.h"
#include "VekSurSurResultLoop.h"
#include "VekSurSurResultPoint.h"
#include "VekUnicodeString.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekSurSurSearch;

struct VekRegionPolygon;

// The options of an intersection of two surfaces, and its results so far. Private to this family.
//
// Data flow one way: the pair gives starts, starts give curves, curves give regions; cleaning drops what the lists hold
// twice. A step is a virtual operation of VekIntersectionSurSurGen that reads this record and writes one of its lists;
// none calls the next one. Run2 is the list of the steps.
//
// To replace a step, derive from the engine and override it:
//   - other starts: ComputeBorderPoints, ComputePointsBesideCreases, ComputeReturningPoints, ComputePolePolePoints.
//     Store each with StorePointSolution(uvrs, type, initType); it may know its tangent (SetTangent) and be marched one
//     way (PtBranchCopy).
//   - another march: SingleComponentMarching gets one start, stores the curves found with StoreCurveSolution, and sets
//     the start's status. MultiMarching decides about order and about starts that lie on a curve already. Marches ask
//     the wide pair, which may reach beyond the limits.
//   - another curve: a subclass of VekSurSurResultCurve made from a track, or from sets of arcs (SetConstructionData).
// Whether two places are one, whether a place lies on a track, and how long a step is in space are questions for the
// pair. Never decide them anew.
struct VekSurSurState {
  // --- The question; `pair` is made of it by RequirePair and dropped by Reset.
  VekConfigurationRef configuration;
  VekSurface* surfaces[2] = {nullptr, nullptr};
  VekLocked<const VekSurface> locked[2];  // the same surfaces; let go after all that is below
  VekSurLimits limits[2];
  VekMathBox searchBox;  // empty: everywhere
  bool searchesLoops = true, searchesRegions = true, numbersEnds = true;
  bool reaches[2] = {false, false};  // curves go on until the border of this surface
  bool keepsIncomplete = false;      // curves that can't be followed to their end are kept as far as they go
  bool isExtrapolated = false, findsContacts = false, keepsBorders = false;  // only for records
  VekUnicodeString nameForReplay;  // begins the names of the files of its records
  std::shared_ptr<VekSurSurPair> pair;
  std::shared_ptr<VekSurSurPair> widePair;    // the same where curves may go; see RequireWidePair
  std::shared_ptr<VekSurSurPair> searchPair;  // the same where the search box lies; see RequireSearchPair
  std::shared_ptr<VekSurSurSearch> search;    // for starts; the steps that look for them share what it has enclosed

  // --- The answer
  std::vector<std::unique_ptr<VekSurSurResultPoint>> points;
  VekPlacesInSpace pointPlaces;  // of the first ones, with three of their unknowns as lengths
  std::vector<VekSurSurCurveRef> curves;
  std::vector<std::unique_ptr<VekSurSurResultLoop>> regions;
  size_t flatRegions = 0;                   // how many of them, the first ones, are flat parts of other surfaces
  std::vector<VekSurSurCurveRef> contacts;  // lines from corners of regions; they join the curves after all regions
  std::vector<std::array<double, 4>> crossings;  // places on lines between patches; they join the starts then
  bool areApproximations = false;  // of each other, where they coincide: they cross again and again beside it
  int numberOfIndexes = 0;
  // The regions as polygons, as long as many marches need them, for these add none and change none; else null.
  std::shared_ptr<const std::vector<std::array<VekRegionPolygon, 2>>> regionsOfMarches;

  // --- The reader's cursors; -1 before the first
  int point = -1, curve = -1, region = -1;
};

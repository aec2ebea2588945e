#pragma once

#include <utility>
#include <vector>

#include "VekIntersectionSign.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekSetOfSurParams.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

// What a guided intersection was asked, and what it found about its starting points.
struct VekSurSurInits {
  // --- The question
  bool isGuided = false;  // false: all starts are searched, as by the base
  VekSetOfSurParams params[2];
  std::vector<VekIntersectionSign> signs;  // one for each starting point, or none
  std::vector<double> tangents;            // four for each, or none
  std::vector<std::pair<int, VekMathSetOfLongs>> clusters;
  VekIntersectionSurSurGen::VekIntersectionSpec spec = VekIntersectionSurSurGen::SpecDefault;
  int specVersion = 0;
  bool searchesLoops = false, isNonCutting = false, isOnlyBetweenInits = false, converges = false, recomputes = false;
  bool respectsSigns = false, hasTangentSolutions = false, exitsSingular = false, isFast = false, isReversed = false;
  bool triesConfusion = true, forcesConfusion = false, usesHelpPoint = false;
  // Only said to the intersection along guides.
  bool isExtrapolated = false, isOnlyTangent = false, checksOverlap = true, respectsShapeOut = false;
  double extrapolation = 0;

  // --- The answer
  struct Start {
    double x[4];
    VekIntersectionSign sign;
    bool isUsable;  // on the intersection, and no double
    bool isDone;    // nothing more leaves it
  };
  std::vector<Start> starts;  // by the rank of the starting point
  VekMathSetOfPointsND places{4};
  // The numbers of the places that a curve meets, and where they lie on its track: the index of a point, and a
  // fraction.
  struct Visits {
    VekMathSetOfLongs numbers;
    std::vector<double> positions;
  };
  std::vector<Visits> visits;  // by curve

  int GetNumberOfInits() const { return params[0].GetNumberOfParams(); }
  void ForgetAnswer() { starts.clear(), visits.clear(), places = VekMathSetOfPointsND(4); }
};

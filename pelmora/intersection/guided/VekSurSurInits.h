#pragma once

#include <utility>
#include <vector>

#include "VekCrvLimits.h"
#include "VekIntersectionSign.h"
#include "VekLocked.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekSetOfSurParams.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

class VekPCurve;

// Two curves, one on each surface, along which these touch or nearly so, and the starting points on them.
struct VekSurSurGuides {
  struct Init {
    int start;   // the rank of the starting point
    short kind;  // as a tangent intersection counts it; see VekIntersectionSurSurTg::SetInit
    VekCrvParam onGuide[2] = {};
  };
  VekLocked<VekPCurve> curves[2];  // the caller's
  VekCrvLimits limits[2];
  short orientation;  // -1: the second one runs against the first
  short ends[2];      // the starting points at their ends; -1: none. Counts when there is no list of inits
  std::vector<Init> inits;
};

// The options of a guided intersection, and its results about the starting points.
struct VekSurSurInits {
  static constexpr double kClearlySharp = 0.08;  // sine between surfaces that cross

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
  std::vector<VekSurSurGuides> guides;
  double guideTolerance = 0, guideQuality = 0;
  short guideRetry = -1;  // 0 or 1: whether a contact that leaves a surface may come back; -1: as it is by default
  bool hasLists = false;  // of inits on the guides

  // --- The results
  enum Contact { NoContact, OnContact, OnContactGoingOn };
  std::vector<Contact> contacts;  // by rank: whether a curve along guides passes through the starting point
  struct Start {
    double x[4];
    VekIntersectionSign sign;
    bool isUsable;          // on the intersection, and no double
    bool isDone;            // nothing more leaves it
    bool isTarget = false;  // beside the intersection; a curve shall end there
    bool isPole = false;    // curves leave it with parameters of their own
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

  // Some kinds of intersection want the curve through the first starting point alone: the others are where it goes.
  bool FollowsFirst() const {
    return spec == VekIntersectionSurSurGen::SpecFillet || spec == VekIntersectionSurSurGen::SpecInterOp ||
           spec == VekIntersectionSurSurGen::SpecExtrapol;
  }
  int FindFirst() const {  // -1: none
    for (size_t i = 0; i < starts.size(); ++i)
      if (starts[i].isUsable) return static_cast<int>(i);
    return -1;
  }
  int GetNumberOfInits() const { return params[0].GetNumberOfParams(); }
  bool isConfused = false;  // the surfaces lie on each other between the starting points
  void ForgetAnswer() { starts.clear(), visits.clear(), places = VekMathSetOfPointsND(4), isConfused = false; }
};

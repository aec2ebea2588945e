#pragma once

#include <cmath>
#include <functional>
#include <vector>

#include "VekBlendSides.h"
#include "VekMathInterval.h"
#include "VekPlacesAcross.h"

class VekMathIntervalND;
class VekMathSetOfPointsND;

// Finds all blends whose sections lie across a spine and lead from a curve to an edge. The plane at a place of the
// spine cuts both, and nothing else is free: sections lie on lines, and each blend is a stretch of one within their
// limits.
class VekSectionsToEdge {
 public:
  // Of a section, whose parameters are those of the curve, the edge and the spine. All values change steadily along a
  // line.
  struct Limits {
    static constexpr int kRooms = 2, kSides = 3;
    double rooms[kRooms];   // below 0 where it is none
    double sides[kSides];   // a blend ends where one changes its sign; at 0 it may go on to either side
    double leasts[kSides];  // nor is it one where a side is nearer to 0 than this
    bool IsSection() const;
  };
  using EvalLimits = std::function<Limits(const double* x)>;

  // The sides: curve, edge and spine. `edgeOnFaces`: the edge on each face whose normals the limits depend on.
  VekSectionsToEdge(const VekBlendSides& sides, std::vector<VekBlendSide> edgeOnFaces, const VekTolerance& tolerance,
                    EvalLimits evalLimits);
  // Appends places on every blend inside the domain, however short that is; or those where blends begin or end at an
  // end of the domain, which is the value of a parameter on the curve or the edge. Returns false, and appends nothing,
  // where whole areas of one of these and the spine lie in common planes.
  bool FindAll(const VekMathIntervalND& domain, VekMathSetOfPointsND& places);
  bool FindAt(int side, double end, const VekMathIntervalND& domain, VekMathSetOfPointsND& places);

 private:
  struct Section {
    double at = 0;  // 0 and 1 where both runs begin and end
    double x[3];
    Limits limits;
  };
  // Places on the curve (0) or the edge (1) that run along the spine in one sense.
  struct Run {
    int side;
    bool isAlongSpine;               // at the pace of the spine's parameter
    VekPlacesAcross::End low, high;  // on the line of places, along the spine
    Section last;                    // of those that were found on it
  };
  // The part of a blend that lies on two runs.
  struct Stretch {
    Section from, middle, to;
    int signs[Limits::kSides];  // 0: on no side
    double GetLength() const { return std::fabs(to.x[0] - from.x[0]); }
  };
  class Way;
  // How the face lies under the places of a run on the curve.
  struct Ground {
    double spineLow, spineHigh, highestBefore;  // the last one of it and all before
    VekMathVector place, normal;                // in the middle
    double reach = 0, height = 0, turn = 0;  // by which others lie away from it, above it, and differ in their normals
  };

  bool Search(const VekMathIntervalND& domain);
  void AddRuns(int side, std::vector<Run>& runs) const;
  std::vector<Ground> FindGrounds(const std::vector<Run>& runs) const;
  static bool MayRise(const std::vector<Ground>& grounds, const VekPlaceCell& edge, const VekPlaceCell& spine);
  double FindOnRun(const Run& run, double onSpine) const;
  VekPlacesAcross::Pair<double> Locate(const Run& run, double at) const;

  const VekTolerance& tolerance_;
  const EvalLimits evalLimits_;
  const VekBlendSide held_;
  VekPlacesAcross lines_[2];
  VekMathInterval searched_[3];  // the last domain
  bool isFound_ = false;         // there
  std::vector<Stretch> stretches_;
};

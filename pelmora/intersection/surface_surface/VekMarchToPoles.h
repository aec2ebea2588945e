#pragma once

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "VekMathAttrDecomposition.h"
#include "VekMathAttrDoubleArray.h"
#include "VekMathAttrList.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathSetOfPointsND.h"
#include "VekSurSurPair.h"

// Chord error of a track, in resolutions. Arcs are exact whatever the chords; this only keeps neighbours apart.
constexpr double kSag = 30, kSagBesideContacts = 5;

// How a march behaves.
struct VekMarchAttributes {
  // A march along a crossing ends or branches at contacts; a march along a contact passes them.
  VekMarchAttributes(const VekSurSurPair& pair, double sag, bool stopsAtContacts = true)
      : repartition_(sag * pair.resolution, 1e-3 * pair.resolution, GetLongestStep(pair)),
        distortion_("VekMathParamDistortion", 4, pair.speed, 1) {
    for (VekMathAttribute* attribute :
         {static_cast<VekMathAttribute*>(&vectors_), static_cast<VekMathAttribute*>(&decomposition_),
          static_cast<VekMathAttribute*>(&repartition_), static_cast<VekMathAttribute*>(&distortion_)})
      list.AddAttribute(attribute);
    list.AddAttribute(stopsAtContacts ? &singularity_ : &incomplete_);
  }
  void SetOneWay() { list.AddAttribute(&notInverse_); }
  void SetIncomplete() { list.AddAttribute(&incomplete_); }

  VekMathAttrList list;

 private:
  // Steps are lengths in space, so a tenth of the smaller surface is a long one.
  static double GetLongestStep(const VekSurSurPair& pair) {
    double widths[2];
    for (int i = 0; i < 2; ++i)
      widths[i] = std::hypot(pair.domain.GetInterval(2 * i).Length() * pair.speed[2 * i],
                             pair.domain.GetInterval(2 * i + 1).Length() * pair.speed[2 * i + 1]);
    return 0.1 * std::min(widths[0], widths[1]);
  }
  static constexpr int kGroups[2] = {2, 2};
  VekMathAttrString singularity_{"VekMathSingularity", 1}, vectors_{"WithVectors", 1};
  VekMathAttrString notInverse_{"VekMathNotInverse", 1}, incomplete_{"VekMathAcceptNonCompleteSet", 1};
  VekMathAttrDecomposition decomposition_{2, kGroups};
  VekMathAttrRepartition repartition_;
  VekMathAttrDoubleArray distortion_;
};

using VekTracks = std::vector<std::unique_ptr<VekMathSetOfPointsND>>;

// All branches through a start; none when the march leaves the part at once. Curves that pass through poles end there.
// Where surfaces touch, a pole is left out at once, because the system of the contact is undefined there.
VekTracks VekMarchToPoles(const VekSurSurPair& pair, VekMathImplicitSystem& system, const VekMathIntervalND& part,
                          const double* x, const double* tangent, const VekMathAttrList& attributes);
// At a pole any longitude is a solution. The right one is that with which the curve arrives, which three places
// beside the pole give, and so is the way there: with another one, arcs as short as nothing would turn to it.
void VekTurnPoleEnds(const VekSurSurPair& pair, const VekMathIntervalND& part, VekMathSetOfPointsND& ends);

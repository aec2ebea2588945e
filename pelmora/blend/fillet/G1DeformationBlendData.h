#pragma once

#include <vector>

#include "G1DeformationArcData.h"
#include "VekBlendArc.h"
#include "VekBlendSide.h"
#include "VekConnectComputer.h"

class G1DeformationBlendHooks;
class VekPCurve;
class VekTopologyCallBacks;
class VekTolerance;

// Lets the contacts of blends on neighbouring faces run on in each other.
//
// Where a blend leaves a face across a smooth boundary, the next one begins with the same ball, but its contact sets
// off in another direction when the faces bend differently. Here the corner is rounded: the section at the boundary
// moves a little along it and takes a direction between the two, as the caller's callbacks round a plane corner. Both
// blends find the same section, each on its own. How far the rounding reaches follows from what the sections may be
// wrong by; the rest of the blend stays as it is.
class G1DeformationBlendData {
 public:
  // Two surface supports. `needed`: the unknowns that the caller's limits of them allow, as rows have them. All
  // borrowed.
  G1DeformationBlendData(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                         const G1DeformationBlendHooks& hooks, const VekBlendLayout& layout, const VekBlendSide* sides,
                         const VekMathIntervalND& needed, const VekSmoothBoundaries& boundaries,
                         VekTopologyCallBacks& callBacks);

  // Deforms the arcs of one track at its crossings. Where the track leaves a face and comes back, it is cut between.
  void Run(std::vector<VekBlendArc>& arcs, const std::vector<VekBlendCrossing>& crossings);

 private:
  // A support with its neighbour, or the blend's own two.
  struct Pair {
    VekBlendSide sides[2];
    const VekPCurve* boundary;
    double onBoundary;
    double sense;  // of the boundary's curve relative to that of the blend's own support
  };
  Pair GetPair(const G1DeformationArcData& end, bool isNeighbour) const;
  VekMathIntervalND GetDomain(const VekBlendSide* sides) const;

  // --- Ends
  bool FindArc(const VekBlendCrossing& crossing, std::vector<VekBlendArc>& arcs, G1DeformationArcData& end) const;
  bool ComputeArcGeometry(const VekBlendArc& arc, G1DeformationArcData& end) const;
  bool AreArcsCoincident(const G1DeformationArcData& a, const G1DeformationArcData& b) const;
  bool IsRadiusTooLarge(const Pair& pair, const double* x, const double* tangent) const;
  bool ComputePlanarCornerModel(const VekMathVector& in, const VekMathVector& out, const VekMathVector& boundary,
                                const VekMathVector& normal, G1DeformationCorner& corner) const;
  bool SearchSetback(G1DeformationArcData& end) const;
  bool BuildHelpTrack(const Pair& pair, const G1DeformationArcData& end, VekBlendArc& track) const;

  // --- Sections
  void SetEndPointState(const Pair& pair, const G1DeformationArcData& end, double* X, double* dX, double* d2X) const;
  bool CheckQualityAt(const VekBlendArc& arc, int row, const VekBlendSide* sides) const;
  bool InsertArc(const G1DeformationArcData& end, VekBlendArc& arc) const;
  void CutOutside(std::vector<VekBlendArc>& arcs, const std::vector<G1DeformationArcData>& ends) const;

  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  const VekTolerance& tolerance_;
  const G1DeformationBlendHooks& hooks_;
  const VekBlendLayout& layout_;
  const VekBlendSide sides_[2];
  const VekMathIntervalND& needed_;
  const VekSmoothBoundaries& boundaries_;
  VekTopologyCallBacks& callBacks_;
  const double angle_;  // what an arm of a section may be off its support's normal by
};

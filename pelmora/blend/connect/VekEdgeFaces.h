#pragma once

#include <vector>

#include "VekBlendSide.h"
#include "VekConnectEdge.h"

// The faces that meet at an edge along which a ball rolls. Where its centre passes the normal of a face, the ball rolls
// off the edge onto that face, and the blend ends.
class VekEdgeFaces {
 public:
  // `curve`: the edge as a support, whose parameters are meant below.
  VekEdgeFaces(const VekConnectEdge& edge, const VekBlendSide& curve);
  const VekConnectEdge& GetEdge() const { return edge_; }
  std::vector<VekBlendSide> GetSides() const;  // the edge on each face
  // The face's unit normal at a place of the edge; null without a face.
  VekMathVector EvalNormal(int face, double t) const;
  // How far the centre stands from the plane that the edge and this normal span; 0 without a face.
  double EvalDistanceAcross(int face, double t, const VekMathVector& centre) const;

  // The centre stays on the side of each face where it is now. Within `least` of the normal it rolls over the edge, if
  // the faces determine where that is; else on any side.
  void KeepSides(double t, const VekMathVector& centre, double least);
  bool IsOnKeptSides(double t, const VekMathVector& centre) const { return GetRoom(t, centre, 0) >= 0; }
  // How far it may still go on, at most `most`; negative on a wrong side.
  double GetRoom(double t, const VekMathVector& centre, double most) const;
  // The faces whose normals it has reached: 1, 2 or both.
  int GetReached(double t, const VekMathVector& centre, double least) const;

 private:
  int FindWayOver(int face, double t, const VekMathVector& centre, double least) const;

  VekConnectEdge edge_;
  VekBlendSide curve_, faces_[2];
  int keptSides_[2] = {0, 0};
  double slack_[2] = {0, 0};  // by how much it may lie on the other side, for a start there
};

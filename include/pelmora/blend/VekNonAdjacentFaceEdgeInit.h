#pragma once

#include "pelmora/blend/VekNonAdjacentCellsInit.h"

// Finds a first section of a blend between a face and an edge that does not bound it. The ball touches the face (side
// 1) and a place of the edge (side 2), across which its centre lies. All geometry is borrowed.
class PELMORA_EXPORT VekNonAdjacentFaceEdgeInit : public VekNonAdjacentCellsInit {
 public:
  // The ball of radius `startRadius` touches the face at `start`; with status 0 this lies on edge 1, a piece of the
  // boundary. For chordal fillets radii are half chords.
  VekNonAdjacentFaceEdgeInit(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int toolType,
                             double radius, double startRadius, VekSurLimits* limits, VekPCurve** boundary, int count,
                             VekCrvParam* starts, VekCrvParam* ends, int side, VekSurface* surface, VekSurParam& start,
                             VekPCurve* edge1, VekCrvParam& onEdge1, uchar status, VekPCurve* edge2,
                             VekCrvParam& onEdge2);

  // Returns VekMathNullFunction without an input. If the ball cannot grow: VekMathOK, and nothing changes.
  VekMathDiagnostic Run() override;
  void GetResultOnFace(int side, VekSurParam& param) const override;  // side 1
  void GetResultOnEdge(int side, VekPCurve*& curve, VekCrvParam& param) const override;

 private:
  Face face_;
  VekPCurve* edge_;
  VekCrvParam onEdge_;
  double startRadius_;
};

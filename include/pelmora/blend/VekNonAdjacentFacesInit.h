#pragma once

#include "VekMathPoint.h"
#include "pelmora/blend/VekNonAdjacentCellsInit.h"

class VekMathSetOfPointsNDWithVectors;

// Finds a first section of a blend between two faces that do not touch. The ball touches both faces, and the plane of
// its section contains a given point. All geometry is borrowed.
class PELMORA_EXPORT VekNonAdjacentFacesInit : public VekNonAdjacentCellsInit {
 public:
  // The ball of radius `startRadius` touches each face at its start; with status 0 this lies on its edge, a piece of
  // the boundary. For chordal fillets the distance between the contacts takes the place of both radii.
  VekNonAdjacentFacesInit(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int toolType, double radius,
                          double startRadius, VekMathPoint& place,  //
                          VekSurLimits* limits1, VekPCurve** boundary1, int count1, VekCrvParam* starts1,
                          VekCrvParam* ends1, int side1, VekSurface* surface1, VekSurParam& start1, VekPCurve* edge1,
                          VekCrvParam& onEdge1, uchar status1,  //
                          VekSurLimits* limits2, VekPCurve** boundary2, int count2, VekCrvParam* starts2,
                          VekCrvParam* ends2, int side2, VekSurface* surface2, VekSurParam& start2, VekPCurve* edge2,
                          VekCrvParam& onEdge2, uchar status2);

  // Returns VekMathOK, or VekMathNoConvergence without a result.
  VekMathDiagnostic Run() override;
  void GetResultOnFace(int side, VekSurParam& param) const override;
  void GetResultOnEdge(int side, VekPCurve*& curve, VekCrvParam& param) const override;

 private:
  bool GetStartPlane(const double* tangent, double* normal) const;
  void Classify(const VekMathSetOfPointsNDWithVectors& track, bool hasCrossing[2]);
  VekMathDiagnostic StayAtVertex(const double* x);

  VekMathPoint place_;
  Face faces_[2];
  double start_[5];
  VekRawCollint accepted_[2];  // pieces of each boundary along which a contact has run
};

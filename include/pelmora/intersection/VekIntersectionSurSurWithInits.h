#pragma once

#include "pelmora/intersection/VekIntersectionSurSurGen.h"

class VekCrvLimits;
class VekMathSetOfPointsNDWithVectors;
class VekMathVector;

// The intersection of two surfaces through starting points, along guides, on the side asked for.
//
// Without any of these it answers like its base. Limits are given first, then the starting points, then the options
// that speak of them.
class PELMORA_EXPORT VekIntersectionSurSurWithInits : public VekIntersectionSurSurGen {
 public:
  // What became of a start that was moved onto the intersection.
  struct ReconvStatus {
    int status = 0;  // 1 failed, 2 converged
    int moveKind = 0;
    double squareDistance = 0;
    bool IsConverged() const { return status == 2; }
    bool HasMoved() const { return moveKind >= 2; }
  };

  VekIntersectionSurSurWithInits(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                                 VekSurface* second);
  ~VekIntersectionSurSurWithInits() override;

  // --- Places (u1, v1, u2, v2)
  virtual ReconvStatus ReconvergeStartingPoint(double* uvrs, VekIntersectionSign sign);
  virtual ReconvStatus ReconvergeStartingPoint(double* uvrs, double* squareDistance = nullptr);
  bool AreSurfacesConfused() const;
  bool IsInSingularNeighbourhood(const double* uvrs);
  bool IsAnIntersectionPoint(const double* uvrs);
  bool IsAPointOnBorder(const double* uvrs, BorderExtrem extrems[4] = nullptr);
  bool ComputeInitTangent(const double* uvrs, double* tangent);
  void Compute3DTangentFrom4DTangent(const double* uvrs, const double* tangent, VekMathVector& inSpace);
  bool Compute4DTangentFrom3DTangent(const double* uvrs, const VekMathVector& inSpace, double* tangent);
  void ComputePoint3D(const double* uvrs, VekMathPoint& point);

  // --- Options
  virtual void SetPerfoMode(int mode);
  virtual void SetExtrapolation(bool on);
  virtual void SetExtrapolationValue(double length);
  virtual void SetOnlyTangentComputation(bool on);
  virtual void SetRecalInit(bool on);
  virtual void SetRespectSignature(bool on);
  virtual void ResetOptionsInterOp();
  virtual void SetForceWithInits();
  virtual void SetForceTryConfusion();
  virtual void SetReverseResults(bool on);
  virtual void SetExitSingular(bool on);
  void SetIgnoreConfusedSurfaces();
  void SetUsingInterOpHelpPoint(bool on);
  bool UsingInterOpHelpPoint() const;
  void SetCheckSurfsOverlap(bool on);
  void SetRespectShapeOut(bool on);
  VekIntersectionSpec GetIntersectionSpec() const;
  bool GetReverseResults() const;
  void AddStartingPointCluster(int index, const VekMathSetOfLongs& members);
  void UseGuidePCurves(VekPCurve* onFirst, VekPCurve* onSecond, const VekCrvLimits* limits1,
                       const VekCrvLimits* limits2, short orientation, double tolerance, short start, short end,
                       const double* qualityTolerance, short retry);

  // --- Results of the march through the starting points
  VekMathSetOfPointsNDWithVectors* GetResult();
  bool AreThereSingularities();
  bool CheckStartOnNonInitSingularity();
  bool CheckStopOnNonInitSingularity();
  int GetMarchingDiagnostic() const;

 protected:
  uchar IsSurSurGenOperator() override { return 0; }
};

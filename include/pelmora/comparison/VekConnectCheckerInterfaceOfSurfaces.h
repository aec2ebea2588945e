#pragma once

#include <vector>

#include "VekCrvParam.h"
#include "VekMathInterval.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekEdgeCurve;
class VekMathBox;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurface;

// Measures how well two faces join along their common edge, at samples between two points of the edge: gaps, angles
// between the normals, changes of the curvature across the edge and of the curvature comb, and overlaps. The largest
// and the smallest gap are searched between the samples, too.
//
// Orientation 1: the face lies on the left of its p-curve, seen against the surface normal; -1: on the right. Angles
// are in radians, changes of curvature in percent of the mean. SetNewSpecs adds the comb, the convexity, exact extreme
// angles, and the stop at an angle. Missing measures are zero and reported. The caller frees arrays. Created by
// VekCreateConnectChecker (pelmora/factories/ComparisonFactories.h).
//
// A comb angle is nearly the leap in the slope of the curvature, times the square of 1000 resolutions. For a model in
// millimetres that is the leap per mm2: a very small number between large panels.
class PELMORA_EXPORT VekConnectCheckerInterfaceOfSurfaces : public VekGeoOperator {
 public:
  VekConnectCheckerInterfaceOfSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekEdgeCurve* edge, const VekSurface* surface1, const VekSurface* surface2,
                                       const VekSurLimits& limits1, const VekSurLimits& limits2, const VekMathBox* box1,
                                       const VekMathBox* box2, const VekPointOnEdgeCurve* start,
                                       const VekPointOnEdgeCurve* end, const VekPCurve* pcurve1,
                                       const VekPCurve* pcurve2, int orientation1, int orientation2, int extra1,
                                       int extra2);
  // For measuring how much of the gaps lies along and across the faces.
  VekConnectCheckerInterfaceOfSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekEdgeCurve* edge, const VekSurface* surface1, const VekSurface* surface2,
                                       const VekSurLimits& limits1, const VekSurLimits& limits2,
                                       const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                       const VekPCurve* pcurve1, const VekPCurve* pcurve2, int orientation1,
                                       int orientation2, uchar edgeType);
  VekConnectCheckerInterfaceOfSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekEdgeCurve* edge, const VekSurface* surface1, const VekSurface* surface2,
                                       const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                       const VekPCurve* pcurve1, const VekPCurve* pcurve2, int orientation1,
                                       int orientation2);
  ~VekConnectCheckerInterfaceOfSurfaces() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // The measures, as a sum: 1 gaps, 2 angles, 4 curvatures, 8 overlaps, 16 parts of the gaps, 32 comb angles.
  void SetTypeOfEvaluation(int bits);
  void SetTypeOfDiscretization(int type);  // 0 to 3: 5, 15, 30 or 45 samples
  void SetOptimalSamplingMode();           // 15 samples
  void SetOpenSamplingMode(int n);         // any number from 3 on
  void SetEdgeType(int type);  // splits the gaps 0: by the normal of each face, 1: by the mean of both normals
  // Curvatures below `low` count as zero, those above `high` as undefined.
  void SetCurvatureTolerances(double low, double high);
  void SetStopOnAngleTolerance(double radians);  // stops measuring angles at the first sample with a larger one
  void SetExactG1MinMaxMode(uchar isOn, int side = 1);
  void SetNewSpecs(short isOn) { newSpecs_ = isOn; }

  bool IsRunOK() const { return isRunOk_; }
  int GetNumberOfPoints() const { return count_; }
  bool GetStopOnAngleTolerance() const { return hasStopped_; }  // whether the last run has stopped there
  // At each extreme, gives a point on surface 1 and one on surface 2. Pass null for points that are not wanted.
  VekMathInterval GetMinMaxGap(VekMathPoint* minPoints = nullptr, VekMathPoint* maxPoints = nullptr) const;
  // These give points and normals of surface 1 at the smallest and the largest value.
  VekMathInterval GetMinMaxAngle(VekMathPoint* points = nullptr, VekMathVector* normals = nullptr) const;
  VekMathInterval GetMinMaxCurvature(VekMathPoint* points = nullptr, VekMathVector* normals = nullptr) const;
  VekMathInterval GetMinMaxCurvatureCombAngles(VekMathPoint* points = nullptr, VekMathVector* normals = nullptr) const;
  void GetAllPoints(double*& gaps, VekMathPoint*& points1, VekMathPoint*& points2) const;
  void GetAllTangency(double*& angles, VekMathPoint*& points, VekMathVector*& normals) const;
  void GetAllCurvature(double*& deviations, VekMathPoint*& points, VekMathVector*& normals) const;
  void GetAllCurvatureAndConvexities(double*& deviations, uchar*& sameConvexities, VekMathPoint*& points,
                                     VekMathVector*& normals) const;
  void GetAllCurvatureCombAngles(double*& angles, VekMathPoint*& points, VekMathVector*& normals) const;
  uchar* GetOverlap() const;
  // Return the largest and the smallest part of the gap along the faces, which is negative where they overlap, and the
  // largest part across them. With edge type 0, `side` is the face whose normal is used; with 1, null.
  double GetMaxTgtGap(const VekPCurve* side = nullptr) const { return GetPart(side, extremes_.maxAlong); }
  double GetMinTgtGap(const VekPCurve* side = nullptr) const { return GetPart(side, extremes_.minAlong); }
  double GetMaxNoGap(const VekPCurve* side = nullptr) const { return GetPart(side, extremes_.maxAcross); }
  void GetSnapping(double& start, double& end) const { start = extremes_.snapping[0], end = extremes_.snapping[1]; }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0: see IsRunOK

 private:
  struct Side {
    const VekSurface* surface;
    VekSurLimits limits;
    const VekPCurve* pcurve;
    int orientation;
  };
  struct Sample {
    VekCrvParam onEdge, on[2];
    VekSurParam place[2];
    VekMathPoint point[2];
    VekMathVector normal[2];
    double gap = 0, angle = 0, curvature = 0, comb = 0;
    uchar sameConvexity = 0, overlaps = 0;
    double along[2] = {0, 0}, across[2] = {0, 0};  // the parts of the gap
  };
  struct Extremes {
    double minGap = 0, maxGap = 0;
    double maxAlong[2] = {0, 0}, minAlong[2] = {0, 0}, maxAcross[2] = {0, 0};
    double snapping[2] = {0, 0};        // at the start and the end
    double minAngle = 0, maxAngle = 0;  // exact ones
  };
  struct Results {
    std::vector<Sample> samples;
    Extremes extremes;
  };
  struct Place {
    VekMathPoint point;
    VekMathVector normal;
  };
  bool Can(int bit, bool needsNewSpecs = false) const;
  double GetPart(const VekPCurve* side, const double* values) const;
  VekMathInterval GetMinMax(double Sample::*value, VekMathPoint* points, VekMathVector* normals) const;
  void GetAll(double Sample::*value, double*& values, VekMathPoint*& points, VekMathVector*& normals) const;
  void SetCount(int n);

  bool SampleEdge();
  bool Meet(Sample& sample) const;  // from its place on the edge to the surfaces
  bool Measure();
  bool LookFromFace(Sample& sample, int side) const;
  bool MeasureCurvature(Sample& sample, int sign) const;
  std::vector<Sample> GetPlacesOfGaps() const;
  void RefineGap(bool isMax);
  bool MeasureExactAngles(int sign);
  void FindOverlaps();
  void SplitGaps(int sign);
  Results ReadResults(VekOzmStream& stream, int version) const;
  void Tell(VekOzmOutput& out, const Results& results) const;

  VekConfigurationRef configuration_;
  const VekEdgeCurve* edge_;
  Side sides_[2];
  const VekPointOnEdgeCurve* ends_[2];
  int extra_[2] = {0, 0};  // recorded only
  int count_ = 5;
  bool isOptimal_ = false, isOpen_ = false;
  int evaluation_ = 0, edgeType_ = 0;
  short newSpecs_;
  double curvatureTolerances_[2];
  double angleTolerance_ = -1;
  uchar isExact_ = 0;
  int exactSide_ = 1;

  std::vector<Sample> samples_;
  Extremes extremes_;
  VekMathPoint gapPoints_[2][2];  // at the smallest and the largest gap, on each surface
  Place anglePlaces_[2];          // at the exact smallest and largest angle
  int angleCount_ = 0;            // samples that have an angle
  bool hasStopped_ = false, hasExact_ = false;
  bool isRunOk_ = false;
};

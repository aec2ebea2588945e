#pragma once

#include <memory>

#include "pelmora/intersection/VekIntersectionSurSurGen.h"

class VekCrvLimits;
class VekMathSetOfPointsNDWithVectors;
class VekMathVector;
struct VekSurSurGuides;
struct VekSurSurInits;

// Finds only those curves of the intersection of two surfaces that pass through given starting points.
//
// A starting point is a pair of parameters. It can have a tangent (du1, dv1, du2, dv2), which chooses the branch, and a
// sign, which chooses the direction: Positive follows the branch along the tangent, or without a tangent along the
// product of the normals, first x second; Negative follows it the other way; Exit does not follow it. Without a sign,
// the branch is followed both ways. A curve ends at the next starting point, at a border, and where the surfaces touch.
// At a crease, it ends and continues as another curve.
//
// Without starting points, it works like its base class. Set the limits first, then the starting points, then the
// options for them. Created by VekCreateIntersectionSurSurWithInits (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekIntersectionSurSurWithInits : public VekIntersectionSurSurGen {
 public:
  // The result of moving a starting point onto the intersection.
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
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // One starting point for each pair of parameters; signs and tangents may be null. Empty sets keep the former ones.
  void SetStartingPoints(const VekSetOfSurParams& onFirst, const VekSetOfSurParams& onSecond,
                         const VekIntersectionSign* signs, const double* tangents, uchar searchLoops) override;
  void SetLimits(VekSurLimits* first, VekSurLimits* second) override;  // call it before SetStartingPoints
  void SetNonCutting(uchar on) override;                               // does not end curves at starting points
  void SetOnlyBetweenInits(uchar on) override;  // returns only curves that end at starting points
  // Moves starting points beside the intersection onto it; always on for two signed ones on a fillet.
  void SetConvergeInit(uchar on) override;
  void SetTangentSol(uchar on) override;  // only recorded
  void SetIntersectionSpec(VekIntersectionSpec spec, int version) override;
  void SetTemporaryG2FilletMode(uchar on) override;
  uchar GetTemporaryG2FilletMode() override;

  // --- Places (u1, v1, u2, v2)
  virtual ReconvStatus ReconvergeStartingPoint(double* uvrs, VekIntersectionSign sign);
  virtual ReconvStatus ReconvergeStartingPoint(double* uvrs, double* squareDistance = nullptr);
  bool AreSurfacesConfused() const;
  bool IsInSingularNeighbourhood(const double* uvrs);
  bool IsAnIntersectionPoint(const double* uvrs, bool relaxed = false);
  bool IsAPointOnBorder(const double* uvrs, BorderExtrem extrems[4] = nullptr);
  bool ComputeInitTangent(const double* uvrs, double* tangent);
  void Compute3DTangentFrom4DTangent(const double* uvrs, const double* tangent, VekMathVector& inSpace);
  bool Compute4DTangentFrom3DTangent(const double* uvrs, const VekMathVector& inSpace, double* tangent);
  void ComputePoint3D(const double* uvrs, VekMathPoint& point);
  // Return whether a curve in the direction of the tangent leaves the domain there, and whether it runs along a border
  // without crossing one. `along`: the same for each unknown.
  bool IsPointCrossingABorder(const double* uvrs, const double* tangent);
  bool IsPointTangentToBorder(const double* uvrs, const double* tangent, uchar along[4] = nullptr);
  // Computes all tangents at a place; `tangents` must have room for MaxNumTangents() of them. `isClassed`: the surfaces
  // agree to a high order there. `isMarchable`: each tangent can be followed. `isRecorded`: always false.
  void ComputeInitTangents(const double* uvrs, int& n, double* tangents, bool& isClassed, bool& isRecorded,
                           bool& isMarchable, int secondOrder);
  double ComputeScalarProductBetweenTangent2DAndGuide(const VekMathVector& guide, short side, const double* uv,
                                                      const double* tangent);
  bool AreInitPointTangentsSimilarToGuide(const VekMathVector& guide);  // within five degrees at a starting point
  // Returns the index of the tangent that is nearest to a direction or its opposite; -1 when there is none.
  short FindBestTangentIndex(const double* reference, const double* tangents, int n, bool& hasSameDirection);
  int ComputeMyUniqueTangentVector(VekMathVector* vectors);  // of a single starting point; returns up to two
  bool CheckDistinctHelpPoint(const VekSurParam place[2], const VekSurParam help[2]);  // whether they differ

  // --- Options
  virtual void SetPerfoMode(int mode);  // only recorded
  virtual void SetExtrapolation(bool on);
  virtual void SetExtrapolationValue(double length);
  virtual void SetOnlyTangentComputation(bool on);
  virtual void SetRecalInit(bool on);  // only recorded
  virtual void SetRespectSignature(bool on);
  virtual void ResetOptionsInterOp();
  virtual void SetForceWithInits();
  // For InterOp: joins two starting points by a straight line if that lies on both surfaces, before marching.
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
  // Gives guides along which the surfaces touch, so that marching is unreliable. VekIntersectionSurSurTg finds the
  // curves there, with the starting points as its inits; all other curves are marched. `start`, `end`: the indices of
  // the starting points at the ends of the guides, or -1.
  void UseGuidePCurves(VekPCurve* onFirst, VekPCurve* onSecond, const VekCrvLimits* limits1,
                       const VekCrvLimits* limits2, short orientation, double tolerance, short start, short end,
                       const double* qualityTolerance, short retry);
  // Also lists starting points: indices, kinds (see VekIntersectionSurSurTg::SetInit), places on the guides.
  void UseGuidePCurves(VekPCurve* onFirst, VekPCurve* onSecond, const VekCrvLimits* limits1,
                       const VekCrvLimits* limits2, short orientation, double tolerance, const double* qualityTolerance,
                       const VekMathSetOfLongs* starts, const VekMathSetOfLongs* kinds,
                       const VekSetOfCrvParams* onGuide1, const VekSetOfCrvParams* onGuide2, short retry);

  // --- Results of the march through the starting points. Every curve has a list of the starting points that it meets,
  // in its order, by their index. An end elsewhere has a number of its own, above these indices.
  VekMathSetOfLongs* GetExitNumero() override;
  void GetExitPoint(int number, VekCrvParam& param) override;
  void GetExitPoints(VekSetOfCrvParams*& params) override;      // sorted by their number; the caller deletes them
  void GetSingularPoints(VekSetOfCrvParams*& params) override;  // ends where the surfaces touch; the caller's
  VekMathSetOfPointsND* GetInitPoints() override;               // the starting points after they were moved
  bool SwitchToCurve(const VekEdgeCurve* edge);  // makes the curve that belongs to this edge curve the current one
  VekMathSetOfPointsNDWithVectors* GetResult();
  bool AreThereSingularities();
  bool CheckStartOnNonInitSingularity();
  bool CheckStopOnNonInitSingularity();
  int GetMarchingDiagnostic() const;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  using VekIntersectionSurSurGen::DumpOutput;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  void Run2() override;
  void Reset() override;
  void MultiMarching() override;
  int CleanSolutions() override;
  void ComputeIndexes() override;
  void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) override;
  uchar IsSurSurGenOperator() override { return 0; }

  std::unique_ptr<VekSurSurInits> inits_;  // never null

 private:
  VekSurSurGuides& AddGuides(VekPCurve* const curves[2], const VekCrvLimits* const limits[2], short orientation,
                             double tolerance, const double* qualityTolerance, short retry);
  bool RunSurSurTg();  // false when nothing remains to be marched
  void SurSurTgHook(size_t guides);
  void SurSurTgHookBetweenTwo();
  void InitializeStartingPoints();
  // Computes the directions in which a starting point is followed; with `bothWays` their opposites, too.
  int ComputeTangents(size_t init, double* tangents, bool& bothWays);
  bool MarchContactFrom(size_t init, const double* tangent, bool bothWays);  // false: they do not touch along one
  bool MarchInexactContactFrom(size_t init);                                 // the same
  bool MarchFromPole(size_t init);                                           // false when no curve starts there
  bool MarchAlongBorder(size_t init);                                        // the same
  void MarchBesideBorder(size_t init, double* tangent, bool bothWays, size_t first);
  void MarchBelowCreases(size_t init, VekCurvesByPlace& byPlace);
  void MarchFrom(size_t init, const double* tangent, bool bothWays, VekCurvesByPlace& byPlace);
  // Finds a curve along a border that lies on the other surface within the resolution, which a march would miss.
  void ComputeBorderSolution(size_t init, const double* tangent);
  // Joins two starting points by a straight line when the surfaces coincide between them.
  bool ComputeConfusion();
  // Joins the first starting point with those that no march reached by a line, if it lies on both surfaces.
  void ConnectInits();
  bool ConnectOneInitExit(const double* from, const double* to);
  void TreatDeformations();  // deforms curves so that they pass through starting points beside the intersection
  void KeepBetweenInits();
  enum class BorderWay { None, In, Along, Out };
  void ClassifyBorderPointTangent(const double* uvrs, const double* tangent, BorderWay ways[4]);
  void InterOpCheckAndCorrectSolution();  // keeps the curve of the first starting point, and makes it start there
  // Returns the current curve. Raises InvalidGetUse without one, or without starting points.
  VekSurSurResultCurve& RequireGuidedCurve(const char* getter);
};

#pragma once

#include <memory>

#include "pelmora/intersection/VekIntersectionSurSurGen.h"

class VekCrvLimits;
class VekMathSetOfPointsNDWithVectors;
class VekMathVector;
struct VekSurSurGuides;
struct VekSurSurInits;

// The intersection of two surfaces through starting points, on the side asked for, and nothing else of it.
//
// A starting point is a pair of parameters. It may have a tangent (du1, dv1, du2, dv2), which chooses the branch, and a
// sign, which chooses the way: Positive leaves it along the tangent, or without one along the product of the normals of
// the first and the second surface; Negative leaves it the other way, Exit not at all. Without a sign the branch is
// followed both ways. Curves end at the next starting point, at a border, where the surfaces touch, and at creases,
// beyond which they go on as another curve.
//
// Without starting points it works like its base. Limits are given first, then the starting points, then the options
// that concern them.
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
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // One starting point for each pair of parameters; signs and tangents may be null. Empty sets keep the former ones.
  void SetStartingPoints(const VekSetOfSurParams& onFirst, const VekSetOfSurParams& onSecond,
                         const VekIntersectionSign* signs, const double* tangents, uchar searchLoops) override;
  void SetLimits(VekSurLimits* first, VekSurLimits* second) override;  // not after starting points
  void SetNonCutting(uchar on) override;                               // curves go on through starting points
  void SetOnlyBetweenInits(uchar on) override;                         // no curves that end elsewhere
  // Moves starts that lie beside the intersection onto it. When a fillet has two, with signs, these always are.
  void SetConvergeInit(uchar on) override;
  void SetTangentSol(uchar on) override;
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
  // Whether a curve leaves the domain there in the direction of the tangent, or runs along a border and across none.
  // `along`: for each unknown.
  bool IsPointCrossingABorder(const double* uvrs, const double* tangent);
  bool IsPointTangentToBorder(const double* uvrs, const double* tangent, uchar along[4] = nullptr);
  // All tangents of a place, room for MaxNumTangents(). `isClassed`: the surfaces agree to high order there;
  // `isMarchable`: each tangent can be followed; `isRecorded`: always false here.
  void ComputeInitTangents(const double* uvrs, int& n, double* tangents, bool& isClassed, bool& isRecorded,
                           bool& isMarchable, int secondOrder);
  double ComputeScalarProductBetweenTangent2DAndGuide(const VekMathVector& guide, short side, const double* uv,
                                                      const double* tangent);
  bool AreInitPointTangentsSimilarToGuide(const VekMathVector& guide);  // within five degrees at a starting point
  // The tangent nearest to a direction, whatever its sense; -1: none.
  short FindBestTangentIndex(const double* reference, const double* tangents, int n, bool& hasSameDirection);
  int ComputeMyUniqueTangentVector(VekMathVector* vectors);  // returns up to two, of the only starting point
  bool CheckDistinctHelpPoint(const VekSurParam place[2], const VekSurParam help[2]);  // whether they are two places

  // --- Options
  virtual void SetPerfoMode(int mode);  // only recorded; it has no effect
  virtual void SetExtrapolation(bool on);
  virtual void SetExtrapolationValue(double length);
  virtual void SetOnlyTangentComputation(bool on);
  virtual void SetRecalInit(bool on);
  virtual void SetRespectSignature(bool on);
  virtual void ResetOptionsInterOp();
  virtual void SetForceWithInits();
  // InterOp: two starting points are joined by a straight line, where the surfaces allow it, before any march.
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
  // Along guides the surfaces touch, and marches can't be trusted: VekIntersectionSurSurTg finds the curves there, from
  // the starting points that it takes for its inits. What it leaves is marched. `start` and `end` are the ranks of the
  // starting points at the guides' ends, or -1.
  void UseGuidePCurves(VekPCurve* onFirst, VekPCurve* onSecond, const VekCrvLimits* limits1,
                       const VekCrvLimits* limits2, short orientation, double tolerance, short start, short end,
                       const double* qualityTolerance, short retry);
  // The same with a list: ranks of starting points, their kinds, and the parameters on the guides.
  void UseGuidePCurves(VekPCurve* onFirst, VekPCurve* onSecond, const VekCrvLimits* limits1,
                       const VekCrvLimits* limits2, short orientation, double tolerance, const double* qualityTolerance,
                       const VekMathSetOfLongs* starts, const VekMathSetOfLongs* kinds,
                       const VekSetOfCrvParams* onGuide1, const VekSetOfCrvParams* onGuide2, short retry);

  // --- Results of the march through the starting points. Every curve has a list of the starting points that it meets,
  // in its order, by their rank; an end elsewhere has a number of its own, beyond these ranks.
  VekMathSetOfLongs* GetExitNumero() override;
  void GetExitPoint(int number, VekCrvParam& param) override;
  void GetExitPoints(VekSetOfCrvParams*& params) override;      // by growing number; the caller's
  void GetSingularPoints(VekSetOfCrvParams*& params) override;  // ends where the surfaces touch; the caller's
  VekMathSetOfPointsND* GetInitPoints() override;               // where the starting points were taken to lie
  bool SwitchToCurve(const VekEdgeCurve* edge);                 // makes the curve of this edge curve the current one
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
  bool RunSurSurTg();  // false: nothing is left to march
  void SurSurTgHook(size_t guides);
  void SurSurTgHookBetweenTwo();
  void InitializeStartingPoints();
  // The directions in which a starting point is left; with `bothWays` their opposites, too.
  int ComputeTangents(size_t init, double* tangents, bool& bothWays);
  bool MarchContactFrom(size_t init, const double* tangent, bool bothWays);  // false: there is no curve of contact
  bool MarchFromPole(size_t init);                                           // false: no curve leaves it
  void MarchFrom(size_t init, const double* tangent, bool bothWays);
  // Where a border lies on the other surface within the resolution, the curve that a march misses runs along it.
  void ComputeBorderSolution(size_t init, const double* tangent);
  // Where the surfaces lie on each other between two starting points, a straight line joins these.
  bool ComputeConfusion();
  // Joins the first starting point with those that no march has reached, where a straight line does so.
  void ConnectInits();
  bool ConnectOneInitExit(const double* from, const double* to);
  void TreatDeformations();  // bends curves to the starting points that lie beside the intersection
  void KeepBetweenInits();
  enum class BorderWay { None, In, Along, Out };
  void ClassifyBorderPointTangent(const double* uvrs, const double* tangent, BorderWay ways[4]);
  void InterOpCheckAndCorrectSolution();  // keeps what belongs to the first starting point, and turns it to run from it
  void CheckGuided(const char* getter);   // InvalidGetUse without starting points or a current curve
};

#pragma once

#include <array>
#include <memory>
#include <vector>

#include "pelmora/intersection/VekIntersectionSurSur.h"

class VekFunctionIntersectionSurSur;
class VekIntersectionCrvSur;
class VekGeoQBRScaleManager;
class VekMathIntervalND;
class VekMathPoint;
class VekSurSurPair;
class VekSurSurResultCurve;
class VekSurSurResultLoop;
class VekSurSurResultPoint;
class VekSurSurSearch;
class VekUnicodeString;
struct VekRing;
struct VekSurSurState;

// The intersection of any two surfaces.
//
// A run finds a start point on every branch: where a border or a crease of one surface meets the other surface, and
// where the curve turns back, which an inner loop does at least twice. Both searches enclose what they discard, so that
// no crossing is missed. From the starts the branches are marched; what remains of the starts are isolated points.
//
// Every point of a curve lies on both surfaces within the resolution. Closed curves on a closed surface are cut at its
// seam, and curves at singular points, where branches cross.
//
// A subclass replaces whole steps of the run: each reads the question (pair_) and the answer so far (state_), and
// writes one list of the answer.
class PELMORA_EXPORT VekIntersectionSurSurGen : public VekIntersectionSurSur {
 public:
  // How a point was found, and what follows from it.
  enum VekSurSurResultPointType {
    PtSplitInit = 0,  // copied for several tangents
    PtPlain,
    PtDeformation,
    PtBothWays,
    PtExit,
    PtBranchCopy,  // marched along its tangent only
    PtFrontier,
    PtMarchEnd
  };
  // The search that gave a start point.
  enum VekSurSurInitType {
    InitDefault = 0,
    InitBorderBorder,
    InitBorderSurface,
    InitBorderCurveEnd,
    InitLoop,
    InitPole,
    InitApex
  };
  enum VekSurSurResultPointPoleTgtStatus {
    PoleNone = 0,
    PoleTreatedApex,  // replaced by start points that know their tangents
    PoleNotHandled,
    PoleTreated,
    PoleFailed
  };
  enum BorderExtrem { BorderLow = -1, BorderNone = 0, BorderHigh = 1 };
  enum VekIntersectionSpec { SpecDefault = 0, SpecFillet, SpecSweepTopo, SpecInterOp, SpecExtrapol };
  enum VekSurSurResultCurveType { CurveOnBorder = 0, CurveMarched = 1 };

  VekIntersectionSurSurGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                           VekSurface* second);
  ~VekIntersectionSurSurGen() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  int GetNumberOfPoints() override;
  int GetNumberOfCurves() override;
  int GetNumberOfCurveSolutions() override;
  int GetNumberOfSurfaces() override;
  void GetDefinitionPoints(VekMathSetOfPointsNDTwoTangents& track) override;
  void GetSingularPoints(VekSetOfCrvParams*& params) override;  // no effect, like the next two
  void GetExitPoints(VekSetOfCrvParams*& params) override;
  void GetExitPoint(int number, VekCrvParam& param) override;
  VekMathSetOfLongs* GetExitNumero() override;     // null
  VekMathSetOfPointsND* GetInitPoints() override;  // null
  int GetTangentDiagnostic(int* gap) override;

  void BeginningPoint() override;
  uchar NextPoint() override;
  void GetSurParam(VekSurParam& onFirst, VekSurParam& onSecond) override;
  VekPointOnSurface* GetPointOnSurface(VekSurface* surface) override;
  VekCartesianPoint* GetCartesianPoint() override;

  void BeginningCurve() override;
  uchar NextCurve() override;
  VekPCurve* GetPCurve(int side) override;
  VekPCurve* GetPCurve(VekSurface* surface) override;
  VekCurve* GetCurve() override;
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) override;
  VekEdgeCurve* GetEdgeCurve() override;
  VekIntersectionSign GetSignatureOn(VekSurface* surface) override;
  VekIntersectionCrossing GetCrossingOn(VekSurface* surface) override;
  void GetStartingPointsIndex(int& start, int& end) override;

  void BeginningSurface() override;
  uchar NextSurface() override;
  VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2, int*& first, int*& last) override;
  VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2) override;
  VekListPtrVekPCurve GetSurfaceBoundaries(VekSurface* surface, short** sides, short* n) override;

  void SetSurface(VekSurface* second) override;
  void SearchInBox(VekMathBox box) override;
  void SetLimits(VekSurLimits* first, VekSurLimits* second) override;
  void HoldDomain(VekSurLimits* first, VekSurLimits* second) override;
  void ReachBoundaryOf(int side) override;
  void ReachBoundaryOf(VekSurface* surface) override;
  // These two have no effect on the result: all searches are complete without them.
  void SetExtrapol(uchar on) override;
  void SetOptimizedAttribute() override;
  void SetStartingPoints(const VekSetOfSurParams& onFirst, const VekSetOfSurParams& onSecond,
                         const VekIntersectionSign* signs, const double* tangents, uchar searchLoops) override;
  void SetCanonicalPCurveOnPlane() override {}
  void SetUnstableWarning() override;
  void SetNonCutting(uchar) override {}
  void SetOnlyBetweenInits(uchar) override {}
  void SetConvergeInit(uchar) override {}
  void SetTangentSol(uchar) override {}

  // --- More about the current solutions. Places and tangents have four values, in the order (u1, v1, u2, v2).
  virtual void GetImplicitSystemStartPoint(double* uvrs, double* tangent);  // of the current point; tangent may be null
  virtual int GetCurveType();                                               // VekSurSurResultCurveType
  virtual int GetUnstableWarning();
  virtual void GetFirstPointAndTangent(double* uvrs, double* tangent);
  virtual void GetLastPointAndTangent(double* uvrs, double* tangent);
  virtual void GetCurveData(VekSurSurResultCurve*& curve);  // stays the operator's
  virtual uchar IsSingularPoint(const double* uvrs);        // the surfaces touch there, or have no normal

 protected:
  // The unit tangents of the branches through a place; room for MaxNumTangents() of them. At poles and apexes the step
  // may store start points instead and says so.
  virtual void ComputeMarchingTangent(const double* uvrs, int& n, double* tangents,
                                      VekSurSurResultPointPoleTgtStatus* status);

 public:
  virtual void ComputeMarchingTangent(const double* uvrs, int& n, double* tangents);
  virtual int GetSurfaceBoundaryCurveData(short* sides[2], short& n1, short& n2, VekSurSurResultCurve**& curves);
  virtual void SetConfusionSearch(uchar on);     // regions; on by default, like the next two
  virtual void SetLoopSearch(uchar on);          // curves that meet no border
  virtual void SetIndexSearch(uchar on);         // numbers of the curves' ends
  virtual void SetTangentSolutionComputation();  // curves along which the surfaces touch are always looked for
  virtual void SetIntersectionSpec(VekIntersectionSpec, int) {}
  virtual void SetTemporaryG2FilletMode(uchar) {}
  virtual uchar GetTemporaryG2FilletMode() { return 0; }

 protected:
  // --- The steps of a run, in their order
  virtual void Run2();
  virtual uchar CheckInputs();   // false: the run has no solution
  virtual void Reset();          // forgets the answer and what was computed for it
  virtual int IsIntersecting();  // 0: the surfaces are surely apart
  // The whole answer when both are parts of one canonical surface around one axis; false when they are not.
  virtual bool ComputeSharedSheet();
  // The same for two parts of one ball, wherever their poles are.
  virtual bool ComputeSharedBall();
  // The same for two surfaces in one plane, whatever their kinds are.
  virtual bool ComputeSharedFlat();
  // The same for two canonical surfaces around one axis.
  virtual bool ComputeCoaxialSections();
  virtual void ComputeBorderPoints();
  virtual void ComputeInnerBorders();  // of areas that both surfaces share and that end inside them
  virtual void ComputeReturningPoints();
  virtual void ComputePolePolePoints();
  virtual void MultiMarching();
  virtual void FindMissedBorders();
  virtual int CleanSolutions();
  virtual void ComputeIndexes();
  virtual void ComputeConfusedFaces();
  virtual void ComputeSignatures() {}

  // Marches one start and stores the curves found; its status reports what became of it.
  virtual void SingleComponentMarching(VekSurSurResultPoint* start, uchar oneWay, uchar singular);
  // Adds 1 to the flag of a surface whose u line through the place has shrunk to a point, 2 for the v line.
  virtual uchar IsAPole(const double* uvrs, int flags[2]) const;
  // Turns the tangent into the domain and gives it to the start.
  virtual void ReverseTangent(VekSurSurResultPoint* start, const double* uvrs, double* tangent);
  virtual uchar AreInitListsTheSame(const VekMathSetOfLongs*, const VekMathSetOfLongs*) { return 1; }
  virtual uchar AreInitListsJoined(int, uchar, int, uchar) { return 1; }

  virtual void CheckIndexPoint(const char* getter);  // InvalidGetUse unless there is a current one
  virtual void CheckIndexCurve(const char* getter);
  virtual void CheckIndexSurface(const char* getter);
  virtual void CheckOperand(VekSurface* surface, const char* method);  // InvalidArgument for any other surface

  virtual void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);
  virtual uchar IsSurSurGenOperator() { return 1; }

 public:
  int MaxNumTangents() const;
  // Which borders a place is near, measured in space: -1 the low one of an unknown, 1 the high one, 0 none, with the
  // distance to the nearer border of each, negative for a low one. `distance` counts in the scale of the model. True
  // when it is near any.
  static uchar IsPointOnBorder3D(VekSoftwareConfiguration* configuration, VekGeoFactory* factory,
                                 VekSurface* const surfaces[2], const VekMathIntervalND& domain, const double* uvrs,
                                 int sides[4], double distances[4], double distance);
  void SetNameForReplay(const VekUnicodeString& name);  // begins the names of the files of its records
  static uchar VisualizeGeometry();  // whether dumps may leave geometry to be looked at: not in a batch of replays
  uchar ValidateOutputCommon(VekOzmStream& stream, VekOzmOutput& out, int version, uchar detailed);

  const VekString* GetOperatorId() override;
  static const VekString* GetDefaultOperatorId();
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  void SetSoftwareConfiguration(VekSoftwareConfiguration* configuration);  // forgets the answer when it is another one
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0

  // --- Storing. The answer owns what it is given.
  void StorePointSolution(VekSurSurResultPoint* point);
  // Null, and nothing stored, where a point lies already.
  VekSurSurResultPoint* StorePointSolution(const double* uvrs, VekSurSurResultPointType type,
                                           VekSurSurInitType initType);
  VekSurSurResultPoint* DuplicatePointSolution(const VekSurSurResultPoint* point);
  void StoreCurveSolution(VekSurSurResultCurve* curve);
  void StoreSurfaceSolution(VekSurSurResultLoop* region);
  void RemoveRedundantCurves();  // applies their removal marks

  // Intersects the line on which an unknown has the value, a border of its surface, with the other surface: crossings
  // become starts, stretches in common become curves.
  void IntersectFrontierSurface(int unknown, double value);
  // Stores the curve between two places that is straight on one surface; false when it does not lie on the other one.
  bool ComputePlineSurface(int side, const double* from, const double* to);
  void StoreConfusion(VekIntersectionCrvSur& op, const VekPCurve& line, int side);
  bool CrossesFlatly(const double* uvrs);
  void GoOnBeyondCrease(const double* end);  // of a curve
  // The curve along which the surfaces touch at a start; false when they touch there alone.
  bool MarchContact(VekSurSurResultPoint* start);
  bool MarchContact(VekSurSurResultPoint* start, bool isCrossing);  // crossing: they change sides there
  // Whether a curve of the answer, or the border of a region, passes through a start; this marks it.
  bool IsCovered(VekSurSurResultPoint* start, bool checkTangent);
  // Excludes the known regions from the search for starts. False when they cover a surface: nothing is left.
  bool LeaveRegionsOut();
  bool FindConfusedFace();  // stores one region, whose border leaves the list of curves
  // The same for a border that is known: a closed chain of curves, the sense in which it follows each, and whether the
  // region lies on its left in either parameter plane.
  void StoreRegion(const std::vector<VekSurSurResultCurve*>& edges, const std::vector<short>& senses,
                   const std::array<bool, 2>& isLeftInside);
  // A curve that is straight in both parameter planes.
  VekSurSurResultCurve* StoreLine(const double* from, const double* to, VekSurSurResultCurveType type);
  bool StoreRing(const VekRing& ring);  // as far as both surfaces hold it; false when one doesn't know it
  // The place of the second surface at a place of the first one that lies inside a closed border; false when there is
  // none.
  virtual bool FindPartner(const VekSurSurResultCurve& border, double* uvrs) const;
  bool IsPointInLoop(const double* uvrs, const VekSurSurResultLoop& region) const;  // or on its border
  void CleanCurveInSurface();
  // Across seams, too, one of two curves goes; regions need both.
  void CleanCurveSolutions(bool acrossSeams);
  // Cuts one curve along a border where another curve ends on it, so that both have that end; false when there is none.
  uchar SplitAdmissibleCurve();
  void CutAtCrossings();  // where branches cross all of them end
  void TurnCurvesToCircles();
  void CleanPointSolutions();

  // The question, made when first asked for and constant until Reset.
  VekSurSurPair& RequirePair() const;
  // Starts are looked for where the search box lies: in parts of both surfaces, on whose borders curves come in.
  VekSurSurPair& RequireSearchPair();
  // Starts lie within the limits. Curves leave those of a surface when they shall reach the border of the other one.
  const std::shared_ptr<VekSurSurPair>& RequireWidePair() const;
  VekSurSurSearch& RequireSearch();

  std::unique_ptr<VekSurSurState> state_;  // never null
};

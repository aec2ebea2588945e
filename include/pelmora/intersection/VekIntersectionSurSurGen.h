#pragma once

#include <array>
#include <memory>
#include <vector>

#include "pelmora/intersection/VekIntersectionSurSur.h"

class VekCurvesByPlace;
class VekEndNumbers;
class VekIntersectionCrvSur;
class VekGeoQBRScaleManager;
class VekMathInterval;
class VekMathIntervalND;
class VekPlacesInSpace;
class VekSharedSheet;
class VekSurSurPair;
class VekSurSurResultCurve;
class VekSurSurResultLoop;
class VekSurSurResultPoint;
class VekSurSurSearch;
class VekUnicodeString;
struct VekCrease;
struct VekRing;
struct VekSharedFaces;
struct VekSurSurState;

// The intersection of any two surfaces.
//
// A run finds a start point on every branch: where a border or a crease of one surface meets the other surface, and
// where the curve turns back, which happens at least twice on a closed loop. A part of a surface is discarded only when
// bounds prove that it contains no such point, so no crossing is missed. The branches are marched from the start
// points; start points on no branch are isolated solutions.
//
// Every point of a curve lies on both surfaces within the resolution. Closed curves on a closed surface are cut at its
// seam, and curves at singular points, where branches cross.
//
// Derived classes override steps of the run. Each reads the input (pair_) and the results so far (state_). Created by
// VekCreateIntersectionSurSurGen (pelmora/factories/IntersectionFactories.h).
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
    PoleTreatedApex,  // replaced by start points with tangents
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
  void GetSingularPoints(VekSetOfCrvParams*& params) override;  // no effect, like the next two functions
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
  // These two have no effect: all searches are complete without them.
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
  virtual void GetImplicitSystemStartPoint(double* uvrs, double* tangent);  // of the current point; null: no tangent
  virtual int GetCurveType();                                               // VekSurSurResultCurveType
  virtual int GetUnstableWarning();
  virtual void GetFirstPointAndTangent(double* uvrs, double* tangent);
  virtual void GetLastPointAndTangent(double* uvrs, double* tangent);
  virtual void GetCurveData(VekSurSurResultCurve*& curve);  // belongs to the operator
  virtual uchar IsSingularPoint(const double* uvrs);        // the surfaces touch there, or have no normal

 protected:
  // Computes the unit tangents of the branches through a place; `tangents` must have room for MaxNumTangents() of them.
  // At poles and apexes it may store start points instead, and says so in `status`.
  virtual void ComputeMarchingTangent(const double* uvrs, int& n, double* tangents,
                                      VekSurSurResultPointPoleTgtStatus* status);

 public:
  virtual void ComputeMarchingTangent(const double* uvrs, int& n, double* tangents);
  virtual int GetSurfaceBoundaryCurveData(short* sides[2], short& n1, short& n2, VekSurSurResultCurve**& curves);
  virtual void SetConfusionSearch(uchar on);     // whether to find regions; on by default, like the next two
  virtual void SetLoopSearch(uchar on);          // whether to find curves that meet no border
  virtual void SetIndexSearch(uchar on);         // whether to number the ends of curves
  virtual void SetTangentSolutionComputation();  // no effect: curves along which the surfaces touch are always found
  virtual void SetIntersectionSpec(VekIntersectionSpec, int) {}
  virtual void SetTemporaryG2FilletMode(uchar) {}
  virtual uchar GetTemporaryG2FilletMode() { return 0; }

 protected:
  // --- The steps of a run, in their order
  virtual void Run2();
  virtual uchar CheckInputs();   // false when there can be no solution
  virtual void Reset();          // deletes the answer and everything computed for it
  virtual int IsIntersecting();  // 0 when the surfaces certainly do not meet
  // Four steps that each solve one special case, and return false for others. Here: both are parts of one sheet.
  virtual bool ComputeSharedSheet();
  // Both surfaces lie in one plane or on one ball, whatever their kinds are.
  virtual bool ComputeSharedFaces();
  // Both are folded from flat pieces.
  virtual bool ComputeFoldedSheets();
  // Both surfaces are canonical and have the same axis.
  virtual bool ComputeCoaxialSections();
  virtual void ComputeBorderPoints();
  virtual void ComputeInnerBorders();         // borders of common regions that lie inside both surfaces
  virtual void ComputePointsBesideCreases();  // outside these regions
  virtual void ComputeReturningPoints();
  virtual void ComputePolePolePoints();
  virtual void MultiMarching();
  virtual void FindMissedBorders();
  virtual int CleanSolutions();
  virtual void ComputeIndexes();
  virtual void ComputeConfusedFaces();
  virtual void ComputeSignatures() {}

  // Marches from one start point and stores the curves found; the status of the point says what was found.
  virtual void SingleComponentMarching(VekSurSurResultPoint* start, uchar oneWay, uchar singular);
  // Adds 1 to a surface's flag if its line of constant v there has shrunk to a point, 2 for constant u.
  virtual uchar IsAPole(const double* uvrs, int flags[2]) const;
  // Stores the tangent in the start point. Other operators may turn it first.
  virtual void ReverseTangent(VekSurSurResultPoint* start, const double* uvrs, double* tangent);
  virtual uchar AreInitListsTheSame(const VekMathSetOfLongs*, const VekMathSetOfLongs*) { return 1; }
  virtual uchar AreInitListsJoined(int, uchar, int, uchar) { return 1; }

  virtual void CheckIndexPoint(const char* getter);  // raises InvalidGetUse without a current one
  virtual void CheckIndexCurve(const char* getter);
  virtual void CheckIndexSurface(const char* getter);
  virtual void CheckOperand(VekSurface* surface, const char* method);  // raises InvalidArgument for any other surface

  virtual void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);
  virtual uchar IsSurSurGenOperator() { return 1; }

 public:
  int MaxNumTangents() const;
  // Returns whether a place lies near a border, measured in space. `sides`: for each unknown -1 near the low border, 1
  // near the high one, 0 near none. `distances`: the distance to the nearer border of each unknown, negative for a low
  // one. `distance`, up to which a border is near, is multiplied by the scale of the model.
  static uchar IsPointOnBorder3D(VekSoftwareConfiguration* configuration, VekGeoFactory* factory,
                                 VekSurface* const surfaces[2], const VekMathIntervalND& domain, const double* uvrs,
                                 int sides[4], double distances[4], double distance);
  void SetNameForReplay(const VekUnicodeString& name);  // the names of its record files begin with it
  static uchar VisualizeGeometry();  // whether dumps may create geometry for viewing; false in a batch of replays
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
  void SetSoftwareConfiguration(VekSoftwareConfiguration* configuration);  // deletes the answer if it is another one
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0

  // --- Storing. The results take ownership of the arguments.
  void StorePointSolution(VekSurSurResultPoint* point);
  void ForgetRemovedPoints();
  // Returns null, and stores nothing, if there is a point already at this place.
  VekSurSurResultPoint* StorePointSolution(const double* uvrs, VekSurSurResultPointType type,
                                           VekSurSurInitType initType);
  VekSurSurResultPoint* DuplicatePointSolution(const VekSurSurResultPoint* point);
  void StoreCurveSolution(VekSurSurResultCurve* curve);
  void StoreSurfaceSolution(VekSurSurResultLoop* region);
  void RemoveRedundantCurves();  // applies their removal marks

  // Intersects a border of one surface, on which an unknown has a given value, with the other surface. Crossings become
  // start points, common stretches become curves.
  void IntersectFrontierSurface(int unknown, double value);
  // Stores the stretches of a crease on which the surfaces cross or one rests on the other. `range`: of the unknown
  // that runs along the crease.
  void IntersectCrease(const VekCrease& crease, const VekMathInterval& range);
  // Stores the curve between two places that is straight on one surface; false when it leaves the other one.
  bool ComputePlineSurface(int side, const double* from, const double* to);
  void StoreConfusion(VekIntersectionCrvSur& op, const VekPCurve& line, int side, VekSurSurResultCurveType type);
  struct Marches;
  void PrepareStart(size_t i, Marches& marches);
  bool SeeFlatCrossing(const double* uvrs);
  void MarchFlatCrossing(VekSurSurResultPoint* start, VekCurvesByPlace& byPlace);
  // False where it finds a contact that no march follows, as where that runs along a line between patches.
  bool MarchCrossingBeside(VekSurSurResultPoint* start, VekCurvesByPlace& byPlace);
  void MarchBranchesBeside(const double* x, VekCurvesByPlace& byPlace);
  // The end of a curve. `ends` may hold those of the first curves, two for each; the others are added.
  void GoOnBeyondCrease(const double* end, VekPlacesInSpace& ends);
  void GoOnBeyondBorders();  // with ReachBoundaryOf, along curves on borders
  void GoOnBeyondSeam(VekSurSurResultCurve& contact, bool isStart, VekPlacesInSpace& passed);
  bool FollowRidge(VekSurSurResultPoint* start, VekCurvesByPlace& byPlace);  // a contact that was approximated
  // Follows the curve along which the surfaces touch; false when they touch only at the start point.
  bool MarchContact(VekSurSurResultPoint* start);
  bool MarchContact(VekSurSurResultPoint* start, bool isCrossing);  // whether the surfaces also cross there
  // Returns whether a curve or a region's border found so far passes through a start point, and marks the point.
  bool IsCovered(VekSurSurResultPoint* start, bool checkTangent, VekCurvesByPlace* byPlace = nullptr);
  // Excludes the known regions from the search for start points. Returns false when they cover a whole surface.
  bool LeaveRegionsOut();
  // Finds start points of the curves that leave the known regions.
  void ComputePointsBesideRegions();
  bool FindConfusedFaces();  // stores regions, and removes their borders from the list of curves; false without any
  // Stores a region with a known border: a closed chain of curves, whether it runs along each of them, and whether the
  // region lies on its left in each parameter plane.
  void StoreRegion(const std::vector<VekSurSurResultCurve*>& edges, const std::vector<short>& senses,
                   const std::array<bool, 2>& isLeftInside);
  // Does the same in two steps: for many regions the list is cleared once.
  void AddRegion(const std::vector<VekSurSurResultCurve*>& edges, const std::vector<short>& senses,
                 const std::array<bool, 2>& isLeftInside);
  void RemoveBordersOfRegions(size_t first);
  void StoreSheet(const VekSharedSheet& sheet);  // stores its regions and lines
  // Stores the region that copies of one surface share. Returns whether it is all of both.
  bool ComputeSharedCopy();
  bool ComputeNearCopies();
  // Stores the regions of parts of the surfaces; false, and none of them, when a border can't be followed.
  bool StoreFaces(const VekSharedFaces& shared, const VekMathIntervalND& part, VekEndNumbers& numbers);
  // Stores the regions that flat parts of the surfaces share, as the feet of turned parts that stand on one plane.
  void ComputeSharedFlatParts();
  // Stores the section of a plane with a surface that is a spline or was made of some; false for other surfaces, and
  // where they share ground that goes on beyond the limits of the plane.
  bool ComputeSectionBySigns();
  // Stores a curve that is straight in both parameter planes.
  VekSurSurResultCurve* StoreLine(const double* from, const double* to, VekSurSurResultCurveType type);
  // Stores what shapes share that were meant to touch or halve each other; false for others.
  bool ComputeMeantSection();
  bool StoreRing(const VekRing& ring);  // the part on both surfaces; false when one does not hold it
  // Finds a place of the first surface inside a closed border, and the corresponding place of the second surface.
  // Returns false when there is none.
  virtual bool FindPartner(const VekSurSurResultCurve& border, double* uvrs) const;
  bool IsPointInLoop(const double* uvrs, const VekSurSurResultLoop& region) const;  // or on its border
  void CleanCurveInSurface();
  // Removes duplicate curves; with `acrossSeams`, also those on both sides of a seam, which regions need.
  void CleanCurveSolutions(bool acrossSeams);
  // Cuts a curve along a border at the place where another curve ends on it. Returns false when there is no such place.
  uchar SplitAdmissibleCurve();
  // Ends all branches where they cross, and removes pieces that are then duplicates, as CleanCurveSolutions does.
  void CutAtCrossings(bool acrossSeams);
  void TurnCurvesToCircles();
  void CleanPointSolutions();

  // The input, created by the first call and constant until Reset.
  VekSurSurPair& RequirePair() const;
  // For the search of start points: the parts of both surfaces inside the search box; curves may start there.
  VekSurSurPair& RequireSearchPair();
  // For marching: with ReachBoundaryOf, curves may leave the limits of one surface.
  const std::shared_ptr<VekSurSurPair>& RequireWidePair() const;
  VekSurSurSearch& RequireSearch();

  std::unique_ptr<VekSurSurState> state_;  // never null
};

#pragma once

#include <memory>

#include "VekIntersectionSign.h"
#include "VekMathPoint.h"
#include "pelmora/framework/VekChainedItem.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekFunctionIntersectionSurSur;
class VekGeoFactory;
class VekMathImplicitSystem;
class VekMathIntervalND;
class VekMathSetOfLongs;
class VekMathSetOfPointsND;
class VekMathSetOfPointsNDTwoTangents;
class VekPCurve;
class VekSurface;
class VekSurParam;
class VekSurSurPair;
class VekSurSurResultPoint;

// One curve of an intersection of two surfaces. It starts as a track of marched points, and creates geometry on demand:
//
//   track -> arcs -> a p-curve on each surface -> the edge curve of both -> one curve in space
//
// Each step is done at the first request, and its result kept. The arcs lie on both surfaces within the
// resolution, also between the marched points. Geometry returned with `keep` stays; all other is removed with this
// object.
//
// Places and tangents have four values, in the order (u1, v1, u2, v2). Holders count themselves; see IncrementUseCount.
class PELMORA_EXPORT VekSurSurResultCurve : public VekChainedItem {
 public:
  // Takes the track over. `creatorFlag` is a VekIntersectionSurSurGen::VekSurSurResultCurveType.
  VekSurSurResultCurve(std::shared_ptr<VekSurSurPair> pair, std::unique_ptr<VekMathSetOfPointsND> track,
                       int creatorFlag);
  // The same without a pair. The domain is the given one, or the limits of the surfaces.
  VekSurSurResultCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                       VekSurface* second, int creatorFlag);
  VekSurSurResultCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                       VekSurface* second, VekMathSetOfPointsND* ownedTrack, int creatorFlag,
                       VekFunctionIntersectionSurSur* system, const VekMathIntervalND* domain);
  ~VekSurSurResultCurve() override;
  // Sets the part of the domain in which a smooth track lies, so that the surfaces are not evaluated beyond a crease.
  void SetSmoothPart(const VekMathIntervalND& part);
  // For a track along which the surfaces touch: sets the system of which it is the solution.
  void SetContactSystem(std::shared_ptr<VekMathImplicitSystem> system) { contactSystem_ = std::move(system); }
  bool IsContact() const { return contactSystem_ != nullptr; }
  // For a stretch of a crease: it was found whole, and goes on nowhere beyond the crease.
  void SetCrease() { isCrease_ = true; }
  bool IsCrease() const { return isCrease_; }

  // --- Geometry; null when it cannot be created.
  virtual VekPCurve* GetPCurve(int side, int keep);
  virtual VekPCurve* GetPCurve(VekSurface* surface, int keep);
  virtual VekEdgeCurve* GetEdgeCurve(int keep);
  virtual VekCurve* GetCurve(int keep);

  // --- The track, and the arcs made of it: parameters, places, first and second derivatives.
  virtual VekMathSetOfPointsND* GetDefinitionPoints();
  virtual void GetDefinitionPointsWithTangents(VekMathSetOfPointsNDTwoTangents& track);
  virtual VekMathSetOfLongs* GetAuxiliaryObject() { return nullptr; }
  virtual void SetDefinitionPoints(VekMathSetOfPointsND* owned);  // deletes all geometry of the former track
  virtual void SetConstructionData(VekMathSetOfPointsND* params, VekMathSetOfPointsND* points,
                                   VekMathSetOfPointsND* first, VekMathSetOfPointsND* second);  // takes the sets over
  // How far the surfaces are apart along these arcs, where that was measured with them. `isSure`: also between the
  // measured places.
  void SetGap(double gap, bool isSure = false) { gap_ = gap, isGapSure_ = isSure; }
  // The same as SetConstructionData; with `test`, the p-curves become lines if the data are straight on both surfaces.
  virtual void SetConstructionDataAndTest(VekMathSetOfPointsND* params, VekMathSetOfPointsND* points,
                                          VekMathSetOfPointsND* first, VekMathSetOfPointsND* second, bool test);
  virtual bool ComputeConstructionData();
  virtual VekMathSetOfPointsND* GetConstructionParams();
  virtual VekMathSetOfPointsND* GetConstructionPoints();
  virtual VekMathSetOfPointsND* GetConstructionFirstDerivatives();
  virtual VekMathSetOfPointsND* GetConstructionSecondDerivatives();
  void SetFree() { shape_ = Free; }  // uses arcs for lines and circles, too; call it before any geometry is created
  // Circles are recognised by the oldest rules, too. Call it before any geometry is created.
  void TakeCircles() { takesCircles_ = true; }
  // Declares that the curve is the straight line between its ends in both parameter planes. Needed for borders that lie
  // on the other surface within the resolution, where no exact crossing shows it.
  void SetPLineFromDefinitionPoints() { isLine_ = true; }
  virtual bool IsPLinePLine();    // straight in both parameter planes
  virtual bool IsPLinePCircle();  // a circle in a plane, straight on the other surface
  // Gives the circle in the parameter plane of one side, and the angles at its ends; false when there is none.
  bool GetCircle(int& side, double centre[2], double& radius, double& start, double& end);
  // Returns whether the marched points lie on one line in (u1, v1, u2, v2), and the tangents at both ends run along it.
  virtual bool IsLinearInParameterSpace();
  virtual void Reverse();  // all geometry is created again on demand
  // Reverses the track if it is a circle in a parameter plane that runs with decreasing angle. Call it before any
  // geometry is created.
  void TurnToCircle();
  virtual int GetCreatorFlag() { return creatorFlag_; }

  // --- Ends and inner places
  virtual void GetExtremity(bool isStart, double* uvrs);
  virtual void GetExtremities(double* start, double* end);
  virtual void GetExtremityParams(VekSurParam start[2], VekSurParam end[2]);
  virtual void GetExtremityPoints3D(VekMathPoint& start, VekMathPoint& end);
  virtual void GetMiddlePoint(double* uvrs);
  virtual bool GetQuarterPoints(double* first, double* third);  // false with fewer than four marched points
  virtual void GetTangentAtExtremity(bool isStart, double* tangent, bool allowMarchedTangent);
  virtual void GetTangentsAtExtremities(double* start, double* end);
  // Gives the nearest marched point; exact once both p-curves exist.
  virtual void GetParamsAtRatio(double ratio, VekSurParam params[2]);
  virtual double GetApproximateLength();  // in space
  bool IsClosed();                        // in space

  // --- Sides
  // Faces that were made to join smoothly are not quite tangent along their common border. Up to this sine between
  // their normals they touch there, or the signs are unknown.
  static constexpr double kSmoothSine = 0.01;
  virtual VekIntersectionSign GetSignatureOn(int side);
  virtual VekIntersectionSign GetSignatureOn(VekSurface* surface);
  // For surfaces that touch: FalsePositive when the other surface lies where the normal of this one points.
  virtual VekIntersectionCrossing GetTangencyType(int side);
  virtual VekIntersectionCrossing GetTangencyType(VekSurface* surface);
  // Returns the sine of the angle between the surfaces at a place, positive when the tangent runs along the product of
  // the normals; 0 when they touch.
  double EvalSide(const double* uvrs, const double* tangent) const;
  virtual void ResetSignatures();  // sets them to unknown permanently
  virtual void ComputeSignatures() { ResetSignatures(); }

  // --- Relations
  virtual void GetIndexes(int& start, int& end);
  void SetIndexes(int start, int end);
  virtual int GetSupportIndex(VekSurface* surface);  // 0 for the first surface, else 1
  // Returns whether the curve passes through a place: 0 no, 1 at an end, 2 between its ends.
  virtual int IsContaining(const double* uvrs, double tolerance);
  int IsContaining(const double* uvrs);
  // Returns false where the curve is surely too far off for that, at next to no cost. `point`: the same place in space.
  bool MayContain(const double* uvrs, const VekMathPoint& point);
  // Returns 2, and marks the start point as covered, when the curve passes through it; with `checkTangent`, also in its
  // direction. Returns 1 for a start point at an end of the curve: it is then marched away from it only.
  virtual int EliminateInit(VekSurSurResultPoint* start, bool checkTangent, bool checkInteriorTangent);
  // Return how the curve meets an end of another one: 1 in the same direction, -1 in the opposite one, 0 not at all.
  virtual int GetConnectionWithStartOf(VekSurSurResultCurve* other, bool withTangents);
  virtual int GetConnectionWithEndOf(VekSurSurResultCurve* other, bool withTangents);
  // Keeps the part before (0) or after (1) a parameter of the p-curves. All geometry is created again on demand.
  virtual bool CutAtParameter(const VekCrvParam& param, int side, int expectedSide);
  // Ends the curve at a place on its track, and returns the rest. Null when the geometry does not depend on the track.
  // Call it before any geometry is created.
  std::unique_ptr<VekSurSurResultCurve> CutAt(const double* uvrs, double position);
  // Returns false for a curve that turns back and passes one of its ends again, or that has an extremely sharp bend.
  virtual bool IsValidAdvanced();
  // Returns whether the p-curve of a side is a spline that crosses itself. Appends the two parameters of the first
  // crossing; none for a straight curve that runs forth and back.
  bool HasSelfIntersection_PSpline(short side, VekMathSetOfPointsND& pairs);
  virtual bool IsTangentResultCurve() { return false; }
  virtual bool IsDeformationCurve() { return false; }
  bool IsOnEdgeCurve(const VekEdgeCurve* edge) const { return edgeCurve_ && edgeCurve_ == edge; }

  // To release a curve: delete it if its count is 1, otherwise call DecrementUseCount.
  void IncrementUseCount() { ++useCount_; }
  void DecrementUseCount() { useCount_ = useCount_ > 1 ? useCount_ - 1 : 1; }
  bool IsUsedOnce() const { return useCount_ < 2; }

  void SetNoInterpolationCheck() { checksInterpolation_ = false; }
  // Makes fewer arcs: they lie on the surfaces within half the resolution instead of a hundredth.
  void SetInterpolationQualityMode(int on) { takesFewArcs_ = on != 0; }
  const VekSurSurPair& GetPair() const { return *pair_; }

  int _RemovalMark = 0;  // 0 keep, 1 delete, 2 provisional, 3 take out of the list; also 1 when geometry failed
  int _UnstableWarning = 0;

 protected:
  virtual VekEdgeCurve* CreateIntCurve();
  // Returns whether the p-curves of an edge curve are working geometry, which is removed with it unless somebody has
  // read them. Older configurations leave them in the model.
  virtual bool MakeImplicitGeometry();
  virtual void OnPCurveCreated(int) {}
  virtual VekPCurve* CreatePCurve(int side, VekGeoFactory* factory) const;
  virtual VekCurve* CreateExactCurve() { return nullptr; }  // in space; null for curves that have no closed form
  void RemoveData();
  VekMathSetOfPointsND* Data(int which);

  std::shared_ptr<VekSurSurPair> pair_;
  std::unique_ptr<VekMathSetOfPointsND> track_;

 private:
  enum Shape { NotTested, Free, Straight, Round, RoundBackwards };
  struct Circle {
    int side = 0;  // of the plane
    double centre[2], radius, start, end;
  };
  struct Reach {  // where places on the track can lie at all, and its ends in space
    double ends[2][4], low[4], high[4];
    VekMathPoint points[2];
    bool Holds(const double* uvrs) const;
  };
  const Reach& RequireReach();
  std::unique_ptr<VekSurSurResultCurve> CutAtCorner(const double* uvrs, double position);
  void RecogniseShape();
  bool IsStraight() const;
  Shape RecogniseCircle(int side);
  bool PassesOwnEnds();
  bool HasCusp() const;
  bool EvalParting(const double* uvrs, const double* tangent, double& parting) const;
  bool RestsOnCrease(int k, double value, bool isParallelAbove) const;

  const int creatorFlag_;
  std::unique_ptr<VekMathIntervalND> smoothPart_;         // null: the whole domain
  std::shared_ptr<VekMathImplicitSystem> contactSystem_;  // null where the surfaces cross
  int useCount_ = 1;
  std::unique_ptr<Reach> reach_;  // of the current track; null: not measured
  std::unique_ptr<VekMathSetOfPointsND> data_[4];
  double gap_ = 0;  // along the arcs; 0: not known
  bool isGapSure_ = false;
  Shape shape_ = NotTested;
  bool isLine_ = false;  // known to be straight
  bool isCrease_ = false;
  bool takesCircles_ = false;
  Circle circle_;  // for round ones
  bool checksInterpolation_ = true, takesFewArcs_ = false;
  VekPCurve* pCurves_[2] = {nullptr, nullptr};
  VekEdgeCurve* edgeCurve_ = nullptr;
  VekCurve* curve_ = nullptr;
  bool keepsPCurve_[2] = {false, false}, keepsEdgeCurve_ = false, keepsCurve_ = false;
  int indexes_[2] = {0, 0};
  VekIntersectionSign signatures_[2] = {VekIntersectionSignUnset, VekIntersectionSignUnset};
};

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

// One curve along which two surfaces meet: first the track of a march, then whatever a caller asks of it.
//
//   track -> arcs -> a p-curve on each surface -> the edge curve of both -> one curve in space
//
// Each is made when first asked for and kept. Between the marched points, too, the arcs lie on both surfaces within the
// resolution. What was returned with `keep` stays in the factory; the rest goes with this object.
//
// Places and tangents have four values, in the order (u1, v1, u2, v2). Holders count themselves; see
// IncrementUseCount.
class PELMORA_EXPORT VekSurSurResultCurve : public VekChainedItem {
 public:
  // Takes the track. `creatorFlag` is a VekIntersectionSurSurGen::VekSurSurResultCurveType.
  VekSurSurResultCurve(std::shared_ptr<VekSurSurPair> pair, std::unique_ptr<VekMathSetOfPointsND> track,
                       int creatorFlag);
  // The same without a pair; the limits of the surfaces count, or a domain that is given.
  VekSurSurResultCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                       VekSurface* second, int creatorFlag);
  VekSurSurResultCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                       VekSurface* second, VekMathSetOfPointsND* ownedTrack, int creatorFlag,
                       VekFunctionIntersectionSurSur* system, const VekMathIntervalND* domain);
  ~VekSurSurResultCurve() override;
  // The part of the domain that a smooth track lies in, so that nothing is looked up beyond a crease.
  void SetSmoothPart(const VekMathIntervalND& part);
  // For a track along which the surfaces touch: it satisfies another system, which the curve keeps.
  void SetContactSystem(std::shared_ptr<VekMathImplicitSystem> system) { contactSystem_ = std::move(system); }
  bool IsContact() const { return contactSystem_ != nullptr; }

  // --- Geometry; null where it cannot be made.
  virtual VekPCurve* GetPCurve(int side, int keep);
  virtual VekPCurve* GetPCurve(VekSurface* surface, int keep);
  virtual VekEdgeCurve* GetEdgeCurve(int keep);
  virtual VekCurve* GetCurve(int keep);

  // --- The track, and the arcs made of it: parameters, places, first and second derivatives.
  virtual VekMathSetOfPointsND* GetDefinitionPoints();
  virtual void GetDefinitionPointsWithTangents(VekMathSetOfPointsNDTwoTangents& track);
  virtual VekMathSetOfLongs* GetAuxiliaryObject() { return nullptr; }
  virtual void SetDefinitionPoints(VekMathSetOfPointsND* owned);  // forgets all that was made of the former
  virtual void SetConstructionData(VekMathSetOfPointsND* params, VekMathSetOfPointsND* points,
                                   VekMathSetOfPointsND* first, VekMathSetOfPointsND* second);  // takes them
  // The same, and the p-curves of data that run straight on both surfaces become lines when `test` asks for it.
  virtual void SetConstructionDataAndTest(VekMathSetOfPointsND* params, VekMathSetOfPointsND* points,
                                          VekMathSetOfPointsND* first, VekMathSetOfPointsND* second, bool test);
  virtual bool ComputeConstructionData();
  virtual VekMathSetOfPointsND* GetConstructionParams();
  virtual VekMathSetOfPointsND* GetConstructionPoints();
  virtual VekMathSetOfPointsND* GetConstructionFirstDerivatives();
  virtual VekMathSetOfPointsND* GetConstructionSecondDerivatives();
  void SetFree() { shape_ = Free; }  // lines and circles get arcs, too; before anything is made
  // The curve is the straight line between the ends of its track in both parameter planes. For borders that lie on the
  // other surface within the resolution: there may be no crossing beside them that shows it.
  void SetPLineFromDefinitionPoints() { isLine_ = true; }
  virtual bool IsPLinePLine();    // straight in both parameter planes
  virtual bool IsPLinePCircle();  // a circle in a plane, straight on the other surface
  // The circle in the parameter plane of a side, with the angles at the curve's ends; false when there is none.
  bool GetCircle(int& side, double centre[2], double& radius, double& start, double& end);
  // Whether the marched points, and the directions at both ends, lie along one line of the four unknowns.
  virtual bool IsLinearInParameterSpace();
  virtual void Reverse();  // all geometry is made anew
  // Circles in parameter planes run with growing angle: turns the track round when it is one that does not. Nothing
  // must have been made of it.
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
  // The nearest marched point; exact once both p-curves are kept.
  virtual void GetParamsAtRatio(double ratio, VekSurParam params[2]);
  virtual double GetApproximateLength();  // in space
  bool IsClosed();                        // in space

  // --- Sides
  virtual VekIntersectionSign GetSignatureOn(int side);
  virtual VekIntersectionSign GetSignatureOn(VekSurface* surface);
  // Where the surfaces touch: FalsePositive when the other one lies on the side of this one's normal.
  virtual VekIntersectionCrossing GetTangencyType(int side);
  virtual VekIntersectionCrossing GetTangencyType(VekSurface* surface);
  // The sine of the angle between the surfaces at a place, positive where the tangent runs along the product of the
  // normals; 0 where they touch.
  double EvalSide(const double* uvrs, const double* tangent) const;
  virtual void ResetSignatures();  // to unknown, for good
  virtual void ComputeSignatures() { ResetSignatures(); }

  // --- Relations
  virtual void GetIndexes(int& start, int& end);
  void SetIndexes(int start, int end);
  virtual int GetSupportIndex(VekSurface* surface);  // 0 for the first surface, else 1
  // Whether the curve passes through a place: 0 no, 1 at an end, 2 between its ends.
  virtual int IsContaining(const double* uvrs, double tolerance);
  int IsContaining(const double* uvrs);
  // 2, and the start is marked as covered, when the curve passes through it. With `checkTangent` it must also have its
  // direction. 1 for a start to be marched both ways that lies on an end of the curve: only the way on is left to it.
  virtual int EliminateInit(VekSurSurResultPoint* start, bool checkTangent, bool checkInteriorTangent);
  // How this curve meets an end of another one: 1 with a continuing sense, -1 against it, 0 not at all.
  virtual int GetConnectionWithStartOf(VekSurSurResultCurve* other, bool withTangents);
  virtual int GetConnectionWithEndOf(VekSurSurResultCurve* other, bool withTangents);
  // Keeps the part before (0) or after (1) a parameter of the p-curves. All geometry is made anew.
  virtual bool CutAtParameter(const VekCrvParam& param, int side, int expectedSide);
  // Ends the curve at a place on its track, and returns the rest; null where all geometry follows from other data.
  // Nothing must have been made of it.
  std::unique_ptr<VekSurSurResultCurve> CutAt(const double* uvrs, double position);
  // False for a curve that turns back and then runs over one of its ends, or bends within next to nothing.
  virtual bool IsValidAdvanced();
  // Whether the p-curve of a side is a spline that crosses itself. Appends the two parameters of the first crossing;
  // none for a straight one that runs there and back again.
  bool HasSelfIntersection_PSpline(short side, VekMathSetOfPointsND& pairs);
  virtual bool IsTangentResultCurve() { return false; }
  virtual bool IsDeformationCurve() { return false; }
  bool IsOnEdgeCurve(const VekEdgeCurve* edge) const { return edgeCurve_ && edgeCurve_ == edge; }

  // To release a curve, delete it when its count is 1, else count down.
  void IncrementUseCount() { ++useCount_; }
  void DecrementUseCount() { useCount_ = useCount_ > 1 ? useCount_ - 1 : 1; }
  bool IsUsedOnce() const { return useCount_ < 2; }

  void SetNoInterpolationCheck() { checksInterpolation_ = false; }
  // Arcs that lie on the surfaces within half the resolution, instead of a hundredth: fewer of them.
  void SetInterpolationQualityMode(int on) { takesFewArcs_ = on != 0; }
  const VekSurSurPair& GetPair() const { return *pair_; }

  int _RemovalMark = 0;  // 0 keep, 1 delete, 2 provisional, 3 take out of the list; also 1 when geometry failed
  int _UnstableWarning = 0;

 protected:
  virtual VekEdgeCurve* CreateIntCurve();
  // Whether the p-curves of an edge curve are working geometry, which goes with it unless somebody asks for them.
  // Older configurations leave them in the model.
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
  void RecogniseShape();
  bool IsStraight() const;
  Shape RecogniseCircle(int side);
  bool PassesOwnEnds();
  bool HasCusp() const;
  bool EvalParting(const double* uvrs, const double* tangent, double& parting) const;

  const int creatorFlag_;
  std::unique_ptr<VekMathIntervalND> smoothPart_;         // null: the whole domain
  std::shared_ptr<VekMathImplicitSystem> contactSystem_;  // null where the surfaces cross
  int useCount_ = 1;
  std::unique_ptr<VekMathSetOfPointsND> data_[4];
  Shape shape_ = NotTested;
  bool isLine_ = false;  // known to be straight
  Circle circle_;        // for round ones
  bool checksInterpolation_ = true, takesFewArcs_ = false;
  VekPCurve* pCurves_[2] = {nullptr, nullptr};
  VekEdgeCurve* edgeCurve_ = nullptr;
  VekCurve* curve_ = nullptr;
  bool keepsPCurve_[2] = {false, false}, keepsEdgeCurve_ = false, keepsCurve_ = false;
  int indexes_[2] = {0, 0};
  VekIntersectionSign signatures_[2] = {VekIntersectionSignUnset, VekIntersectionSignUnset};
};

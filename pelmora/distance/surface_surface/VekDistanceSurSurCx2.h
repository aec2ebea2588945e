#pragma once

#include <optional>
#include <vector>

#include "VekCreasedDescent.h"
#include "VekFacingStrips.h"
#include "VekMathPoint.h"
#include "VekSurLimits.h"
#include "VekSurSurNearest.h"
#include "VekTimedOperator.h"
#include "pelmora/distance/VekDistanceSurSur.h"

class VekMathPlane;
class VekPlane;
class VekSphere;
class VekTolerance;

// Descends on the squared distance from where the search finds that the surfaces come near. A plane stands second.
class VekDistanceSurSurCx2 : public VekTimedOperator<VekDistanceSurSur, "VekDistanceSurSur"> {
 public:
  VekDistanceSurSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* first,
                       const VekSurface* second, VekDistanceType type);
  VekDistanceSurSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
                       const VekMathPlane& plane, VekDistanceType type);
  ~VekDistanceSurSurCx2() override;

  void BeginningPoint() override { point_ = {-1, false}; }
  bool NextPoint() override { return point_.Next(solutions_.size()); }
  VekPointOnSurface* GetPointOnSurface(const VekSurface* surface) override;
  VekCartesianPoint* GetCartesianPoint(const VekSurface* surface) override;
  double GetDistance() override;
  double GetCurveDistance() override;
  int GetSolutionDimension() override { return GetCurrent("GetSolutionDimension").dimension; }
  void SetDistanceType(VekDistanceType type) override;
  void SetLimits(const VekSurface* surface, const VekSurLimits& limits) override;
  void SetSurfaces(const VekSurface* first, const VekSurface* second) override;
  void BeginningCurve() override { curve_ = {-1, false}; }
  bool NextCurve() override { return curve_.Next(curves_.size()); }
  VekPCurve* GetPCurve(const VekSurface* surface) override;
  double GetAbsoluteMinDistance() override;
  void SetMaxDistance(double distance) override;
  void SetReservedOption(bool on) override { reservedOption_ = on; }

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  virtual void ReadInput(VekOzmStream& stream, short version);  // what WriteInput wrote after the configuration

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0

 private:
  struct Solution {
    VekSurParam on[2];
    double squareDistance;
    int dimension;
  };
  struct CurveSolution {
    VekPCurve* on[2];
    bool isTaken[2];
  };
  // After a run the first solution can be read at once, and the first step leads to it.
  struct Cursor {
    int at = 0;
    bool isFresh = true;
    bool Next(size_t count);
  };
  const Solution& GetCurrent(const char* method) const;
  CurveSolution& GetCurrentCurve(const char* method);
  int GetSide(const VekSurface* surface) const;  // -1: no operand
  bool WantsAll() const { return type_ == VekLocalMinDist || type_ == VekLocalMaxDist; }
  bool WantsLeast() const { return type_ == VekAbsoluteMinDist || type_ == VekLocalMinDist; }
  void Forget();
  void ForgetCurves();
  void RemoveOwnPlane();
  bool IsBeyondOffset() const;
  const VekPlane* GetPlane(int side) const;  // null for other surfaces
  VekMathPoint EvalPoint(int side, const double* uv) const;

  VekSurSurNearest MakeSearch(const VekMathVector& only);
  bool FindNearest(double reach, VekSurSurPlaces& nearest);
  bool FindBest(double reach, const VekMathVector& only, VekSurSurPlaces& best);
  VekSurSurPlaces GetFirst(const std::vector<VekSurSurPlaces>& found, const VekMathVector& only);
  std::vector<VekSurSurPlaces> FindEquallyGood(double reach, const VekMathVector& only, bool wantsAny);
  // How the best places of a ball follow from its centre.
  struct BallView {
    const VekSphere* ball = nullptr;
    VekMathPoint centre;
    bool isWhole = false, isFarLarger = false;  // than the other surface
    bool isOpposite = true;                     // best are places across the centre from those of the other surface
    bool isFarthest = true;                     // and of that surface, those farthest from the centre
  };
  const VekSphere* GetWholeBall(int side) const;
  std::optional<BallView> GetBallView(int side) const;
  std::vector<VekSurSurPlaces> FindFromCentre(int side, const BallView& view, bool wantsAll);
  std::vector<VekSurSurPlaces> FindFromBorders(int side, const BallView& view);
  void DescendBeside(VekSurSurPlaces& places) const;
  bool MoveOnto(int side, const VekMathPoint& point, VekSurSurPlaces& places) const;
  bool SearchFromCentre(int side);
  bool FindNearestOfBall(VekSurSurPlaces& nearest) const;
  bool FindFarthestFromLargeTurn(VekSurSurPlaces& farthest) const;
  std::vector<VekFacingStrips> FindStripsAboutAxis() const;
  void SearchStrips();
  bool SearchTwins();
  void Search(const VekFacingStrips& strips);
  std::vector<VekSurSurPlaces> FindPlaces();
  void FindCreases();
  void RunPlaneSurface(const VekPlane& plane);
  // One pair for each line or area of places that are as near; of each of those that the search has left.
  std::vector<VekSurSurPlaces> KeepOneOfEach(const std::vector<VekSurSurPlaces>& found, const VekMathVector& only);
  void Descend(VekSurSurPlaces& places, const VekMathVector& only, const VekSurSurNearest::Box* box) const;
  bool GoOnBeside(VekSurSurPlaces& places) const;
  bool LeadsOn(const VekMathAxis& axis, const VekSurSurPlaces& places) const;
  bool IsRightAbove(const VekPlane& plane, const VekSurSurPlaces& places) const;
  void MoveToFoot(VekSurSurPlaces& places) const;
  bool RunsAlong(const VekMathPlane& plane) const;
  bool FacesPlane(const VekPlane& plane) const;
  bool IsParallelTo(const VekPlane& plane) const;
  void MoveToCentre(VekSurSurPlaces& places) const;
  void AddIntersectionCurves();
  void MoveToCurve(const VekPlane& plane, const VekPCurve& curve, VekSurSurPlaces& places) const;
  void AddSolution(const VekSurSurPlaces& places, int dimension);
  bool IsSame(const VekSurSurPlaces& a, const VekSurSurPlaces& b) const;

  const VekSurface* surfaces_[2] = {nullptr, nullptr};
  VekSurLimits limits_[2];
  VekSurLimits searched_[2];  // the part of the limits that has every distance
  bool ownsPlane_ = false;    // the second surface
  VekDistanceType type_ = VekAbsoluteMinDist;
  bool hasBound_ = false, reservedOption_ = false;
  double squareBound_ = 0;
  std::vector<VekSurSurPlaces> places_;  // of the solutions
  std::vector<Solution> solutions_;
  std::vector<CurveSolution> curves_;
  Cursor point_, curve_;
  double bestSquare_ = 0;
  std::vector<VekCreasedDescent::Variable> variables_;  // u and v of both
};

#pragma once

#include <optional>
#include <vector>

#include "VekCreasedDescent.h"
#include "VekCrvLimits.h"
#include "VekCrvSurNearest.h"
#include "VekFacingStrips.h"
#include "VekPlacesInSpace.h"
#include "VekSurLimits.h"
#include "VekTimedOperator.h"
#include "pelmora/distance/VekDistanceCrvSur.h"

class VekDistanceMinPtSurImp;
class VekPlane;
class VekTolerance;

// Descends on the squared distance from where the search finds that curve and surface come near, or from the places
// that the caller gives. The greatest distances are climbed to from a grid of places.
//
// Distances from a plane are heights over it, and places to start from are not heeded there. Its limits bound the least
// of them; local minima must lie right above them. Older configurations take every plane as endless.
class VekDistanceCrvSurCx2 : public VekTimedOperator<VekDistanceCrvSur, "VekDistanceCrvSur"> {
 public:
  using VekDistanceCrvSur::GetCrvParam;
  using VekDistanceCrvSur::GetSurParam;

  VekDistanceCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve,
                       const VekSurface* surface, VekDistanceType type);
  ~VekDistanceCrvSurCx2() override;

  void BeginningPoint() override { current_ = -1; }
  bool NextPoint() override;
  VekPointOnCurve* GetPointOnCurve() override;
  VekPointOnSurface* GetPointOnSurface() override;
  VekCartesianPoint* GetCartesianPoint(const VekGeometry* side) override;
  double GetDistance() override;
  VekMathDiagnostic GetDiagnostic() override { return diagnostic_; }
  void SetDistanceType(VekDistanceType type) override;
  void SetLimits(const VekCrvLimits& limits) override;
  void SetLimits(const VekSurLimits& limits) override;
  void SetCurve(const VekCurve* curve) override;
  void SetInits(const double* w, const double* u, const double* v, int n) override;
  double GetMinDistance() override;
  void SetMaxDistance(double distance) override;
  void SetAuxiliaryFlag(bool on) override { auxiliaryFlag_ = on; }
  VekCrvParam GetCrvParam() override { return GetCurrent("GetCrvParam").w; }
  VekSurParam GetSurParam() override { return GetCurrent("GetSurParam").uv; }

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  virtual void ReadInputOptions(VekOzmStream& stream, short version);  // what WriteInput wrote after the configuration

 protected:
  int RunOperator() override;  // 0

 private:
  struct Solution {
    VekCrvParam w;
    VekSurParam uv;
    double squareDistance;
  };
  const Solution& GetCurrent(const char* method) const;
  bool WantsAll() const { return type_ == VekLocalMinDist || type_ == VekLocalMaxDist; }
  bool WantsLeast() const { return type_ == VekAbsoluteMinDist || type_ == VekLocalMinDist; }
  void Forget();
  void Search();
  bool SearchTwin();
  struct SearchedParts {
    VekCrvLimits onCurve;
    VekSurLimits onSurface;
    VekFacingStrips strips;
  };
  std::vector<SearchedParts> FindSearchedParts() const;
  VekCrvSurPair FindMiddle(const VekCrvSurPair& nearest);
  std::optional<VekCrvSurPair> FindFirstOfSimple(VekCrvSurNearest& search, VekDistanceMinPtSurImp& foot,
                                                 const VekCrvSurPair& nearest);
  VekCrvSurPair GetFirstOfEqual(VekCrvSurNearest& search, VekDistanceMinPtSurImp& foot, const VekCrvSurPair& nearest);
  bool Project(VekDistanceMinPtSurImp& foot, VekCrvSurPair& pair);
  // Inside the limits, or inside ranges of w, u and v without creases.
  void Descend(VekCrvSurPair& pair, const double (*ranges)[2] = nullptr);
  // Keeps each pair once and, when requested, one of each line of pairs that are equally near.
  std::vector<VekCrvSurPair> KeepOneOfEach(const std::vector<VekCrvSurPair>& found, bool joinsLines);
  void FindCreases();
  std::optional<std::vector<VekCrvSurPair>> ClimbFromGrid(int fineness, size_t mostPlaces,
                                                          std::vector<VekCrvSurPair> known, size_t& places);
  std::vector<VekCrvSurPair> FindFarthest();
  const VekPlane* GetPlane() const;  // null for other surfaces
  bool IsLongLine() const;
  void ReachBelowCurve(const VekPlane& plane);
  VekCrvSurPair GetHeight(const VekPlane& plane, const VekCrvParam& w) const;
  std::vector<VekCrvSurPair> FindHighest(const VekPlane& plane);
  void AddSolution(const VekCrvSurPair& pair);
  bool IsSame(const Solution& a, const Solution& b) const;

  const VekCurve* curve_;
  const VekSurface* surface_;
  VekCrvLimits crvLimits_;
  VekSurLimits surLimits_, searched_;                   // given, and of the present run
  std::vector<VekCreasedDescent::Variable> variables_;  // w, u, v
  VekDistanceType type_ = VekAbsoluteMinDist;
  std::vector<VekCrvSurPair> inits_;  // for one run
  bool hasBound_ = false, auxiliaryFlag_ = false;
  double squareBound_ = 0;
  std::vector<Solution> solutions_;
  VekPlacesInSpace known_;              // on the curve, while solutions are added
  std::vector<size_t> knownSolutions_;  // that these places belong to
  int current_ = -1;
  double bestSquare_ = 0;
  VekMathDiagnostic diagnostic_ = VekMathOK;
};

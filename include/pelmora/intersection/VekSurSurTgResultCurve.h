#pragma once

#include <array>
#include <vector>

#include "VekMathSetOfLongs.h"
#include "pelmora/intersection/VekIntersectionSurSurTg.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

class VekCrvParam;
class VekMathPoint;
class VekPointOnEdgeCurve;
struct VekContactNode;

// An edge along which two surfaces touch or cross, as VekIntersectionSurSurTg finds it. Its nodes define it: it is not
// refined by a march.
//
// It has a list of the inits that it passes, in its order. An end without an init has the number -1 until RenumberInits
// is called.
class PELMORA_EXPORT VekSurSurTgResultCurve : public VekSurSurResultCurve {
 public:
  using Kind = VekIntersectionSurSurTg::VekSurSurTgResultCurveType;
  struct Init {
    int number;
    std::array<double, 4> x;
  };
  VekSurSurTgResultCurve(std::shared_ptr<VekSurSurPair> pair, const std::vector<VekContactNode>& nodes,
                         std::vector<Init> inits, Kind kind, bool isAlwaysArcs = false);
  ~VekSurSurTgResultCurve() override;

  bool IsTangentResultCurve() override { return true; }
  void Reverse() override;
  void SetDefinitionPoints(VekMathSetOfPointsND* owned) override;
  int IsContaining(const double* uvrs, double tolerance) override;
  int EliminateInit(VekSurSurResultPoint* start, bool checkTangent, bool checkInteriorTangent) override;

  void GetInitNumbers(VekMathSetOfLongs& numbers) const;
  const std::vector<Init>& GetInits() const { return inits_; }
  void GetExitPoint(int number, VekCrvParam& param);  // raises InvalidGetUse for a number that is not on the curve
  // Replaces the numbers of inits as `map` says, and numbers ends without an init from `next` on. Returns false, and
  // changes nothing, when the map does not contain a number.
  bool RenumberInits(const VekMathSetOfLongs& map, int& next);

  void ForgetInit(int number);  // an end there then has no init

  // Gives the ends on the edge curve, created by the first call; with `keep` they belong to the caller.
  void GetEdgePoints(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end, bool keep = true);
  Kind GetResultKind() const { return kind_; }
  void SetResultKind(Kind kind) { kind_ = kind; }
  int GetCutCount() const { return cutCount_; }  // 0 when it follows the whole guides
  void IncrementCutCount() { ++cutCount_; }
  int GetHookIndex() const { return hookIndex_; }  // of the guides, for an intersection that has several
  void SetHookIndex(int index) { hookIndex_ = index; }
  void SetTolerance(double tolerance) { tolerance_ = tolerance; }

 protected:
  VekEdgeCurve* CreateIntCurve() override;

 private:
  bool FindParam(const VekMathPoint& point, double tolerance, VekCrvParam& param);  // false: not on the curve
  void RemoveEdgePoints();

  std::vector<Init> inits_;
  Kind kind_;
  int cutCount_ = 0, hookIndex_ = -1;
  double tolerance_;
  VekPointOnEdgeCurve* edgePoints_[2] = {nullptr, nullptr};  // null when there are none, or a caller has them
};

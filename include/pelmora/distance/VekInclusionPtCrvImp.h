#pragma once

#include <vector>

#include "VekLocked.h"
#include "VekMathPoint.h"
#include "pelmora/distance/VekInclusionPtCrv.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekEdgeCurve;
class VekTolerance;
struct VekInclusionRecords;

// Solves lines and circles in closed form. Other curves are searched piece by piece, unless their boxes, or the
// plane or cylinder on which they lie, exclude the point. The operator keeps the curve locked, and may be a local
// variable.
class PELMORA_EXPORT VekInclusionPtCrvImp : public VekInclusionPtCrv {
 public:
  using VekInclusionPtCrv::GetParam;
  // Between the current limits of the curve.
  VekInclusionPtCrvImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                       const VekCurve* curve, double tolerance);
  VekInclusionPtCrvImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                       const VekCurve* curve, double tolerance, const VekCrvLimits& limits);
  // The solutions are also available as points of the edge curve.
  VekInclusionPtCrvImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                       const VekEdgeCurve* edgeCurve, const VekCurve* curve, double tolerance);
  ~VekInclusionPtCrvImp() override;

  int GetNumberOfPoints() override { return static_cast<int>(solutions_.size()); }
  void BeginningPoint() override { current_ = -1; }
  bool NextPoint() override;
  VekPointOnEdgeCurve* GetPointOnEdgeCurve() override;
  VekPointOnCurve* GetPointOnCurve() override;
  VekCrvParam GetParam() override;
  double GetDistance() override;
  void SetLimits(const VekCrvLimits& limits) override;
  void SetPoint(const VekMathPoint& point) override;
  VekPointPositionOnCurve GetPositionOnCurve() override;
  double GetTolerance() override { return givenTolerance_; }
  void SetTolerance(double tolerance) override;

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  struct Solution {
    VekCrvParam param;
    double distance;
  };
  struct Piece {  // a stretch of one arc, by local values
    int arc;
    double low, high;
  };
  VekInclusionRecords GetRecords();
  void Init(const VekCurve* curve, double tolerance, const VekCrvLimits& limits);
  const Solution* GetCurrent() const;
  bool RunAnalytic();  // whether the curve is a line or a circle
  bool IsSurelyOut() const;
  void GetPieces(std::vector<Piece>& pieces) const;
  void SearchPiece(const Piece& piece);
  bool DescendsBeyond(const VekCrvParam& end, int direction) const;
  void AddSolution(const VekCrvParam& param, double distance);
  bool IsSamePassage(const VekCrvParam& a, const VekCrvParam& b) const;

  const VekEdgeCurve* edgeCurve_ = nullptr;
  VekLocked<const VekCurve> curve_;
  VekMathPoint point_;
  VekCrvParam low_, high_;
  bool hasNoRange_ = false;  // they are empty: nothing is found
  double workingTolerance_ = 0, givenTolerance_ = 0;
  bool addsEpsilon_ = false;  // whether the working tolerance is widened by the length epsilon
  double lengthEpsilon_ = 0;
  std::vector<Solution> solutions_;  // in the order found: they are read from the last to the first
  int current_ = -1;                 // counted from the last found
  VekConfigurationRef configuration_;
};

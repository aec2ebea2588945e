/*
 * Exposes the connect operator through VekIPGMConnect, from its supports, limits and starting
 * points to the pieces it produces. Most methods hand a member pointer to To, while some use Call
 * with a lambda that receives the operator itself. No field is declared here, so settings and the
 * position among the results are kept behind those calls. Pointers are passed on without a check
 * or a copy in these methods.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMConnect.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/blend/VekConnect.h"

class VekIPGMConnectImpl
    : public VekForwarding<VekIPGMConnectImpl, VekIPGMConnect, IID_VekIPGMConnect, VekConnect, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetSoftwareConfiguration(VekSoftwareConfiguration* configuration) override {
    To(&Op::SetSoftwareConfiguration, configuration);
  }
  int GetNumberOfResults() const override { return To(&Op::GetNumberOfResults); }
  int GetNumberOfInits(short kind) const override { return To(&Op::GetNumberOfInits, kind); }
  /* Beginning, Next and GetPiece keep no position in this class, so a walk through the results
     depends on what the operator remembers between calls. */
  void Beginning() override { To(&Op::Beginning); }
  bool Next() override { return To(&Op::Next); }
  VekConnectPieceCx2* GetPiece() override { return To(&Op::GetPiece); }
  bool IsClosedResult() const override { return To(&Op::IsClosedResult); }
  void SetSurfaceLimits(const VekSurLimits* first, const VekSurLimits* second) override {
    To(&Op::SetSurfaceLimits, first, second);
  }
  /* There is a version for curve limits and one for surface limits. Inside the lambda the type of
     limits picks the operator's overload, whereas a bare member pointer to an overloaded name
     gives a template nothing to choose by. */
  void SetSupportLimits(int support, const VekCrvLimits& limits) override {
    Call([&](Op& op) { op.SetSupportLimits(support, limits); });
  }
  void SetSupportLimits(int support, const VekSurLimits& limits) override {
    Call([&](Op& op) { op.SetSupportLimits(support, limits); });
  }
  void SetSupportOrientation(int support, int orientation) override {
    To(&Op::SetSupportOrientation, support, orientation);
  }
  void SetSupportCrvOrientation(int support, int orientation) override {
    To(&Op::SetSupportCrvOrientation, support, orientation);
  }
  bool SetSpineLimits(const VekCrvParam& param, int side) override { return To(&Op::SetSpineLimits, param, side); }
  void SetSpineOrientation(short orientation) override { To(&Op::SetSpineOrientation, orientation); }
  /* Uses a lambda for the same reason as SetSupportLimits, as both kinds of limits share this
     name. */
  void SetSupportMaxLimits(int support, const VekCrvLimits& limits) override {
    Call([&](Op& op) { op.SetSupportMaxLimits(support, limits); });
  }
  void SetSupportMaxLimits(int support, const VekSurLimits& limits) override {
    Call([&](Op& op) { op.SetSupportMaxLimits(support, limits); });
  }
  void SetUseMaxLimits(bool on) override { To(&Op::SetUseMaxLimits, on); }
  void MarkSupport(int support) override { To(&Op::MarkSupport, support); }
  void AddSmoothLimitingPoint(int support, VekPointOnEdgeCurve* point, short side) override {
    To(&Op::AddSmoothLimitingPoint, support, point, side);
  }
  /* Called on the operator directly, so its arguments undergo ordinary overload resolution and
     conversion. The captures are references, which is enough while the lambda runs within this
     call. */
  void AddSmoothBoundary(int support, VekPCurve* boundary, const VekCrvLimits* limits, short side) override {
    Call([&](Op& op) { op.AddSmoothBoundary(support, boundary, limits, side); });
  }
  void SetStartingPoints(const VekMathSetOfPointsND* points, VekIntersectionSign sign, bool creationFlag) override {
    To(&Op::SetStartingPoints, points, sign, creationFlag);
  }
  void SetPointingPoint(const double* point) override { To(&Op::SetPointingPoint, point); }
  bool HasPointingDeformation() const override { return To(&Op::HasPointingDeformation); }
  short SetCommonCurve(VekCurve* curve, const VekCrvParam* middle, const short* sides) override {
    return To(&Op::SetCommonCurve, curve, middle, sides);
  }
  /* The arguments come in pairs of one type, 12 before 23: counts, then curve tables, then limits.
     A swapped pair would compile. With 2 and 3 curves, n12 is 2 and goes with curves12 and
     limits12. */
  void SetCommonCurves(int n12, int n23, VekEdgeCurve* const* curves12, VekEdgeCurve* const* curves23,
                       const VekCrvLimits* limits12, const VekCrvLimits* limits23) override {
    To(&Op::SetCommonCurves, n12, n23, curves12, curves23, limits12, limits23);
  }
  void SetSupportIndexTable(const int* indices) override { To(&Op::SetSupportIndexTable, indices); }
  void SetPreviousSupportDimensionTable(const int* dimensions) override {
    To(&Op::SetPreviousSupportDimensionTable, dimensions);
  }
  /* This and GetSupportPosition are opposite lookups between position and index. Both arguments
     are ints, the input comes first, and the answer is written to the second. */
  void GetSupportIndex(int position, int& index) const override { To(&Op::GetSupportIndex, position, index); }
  void GetSupportPosition(int index, int& position) const override { To(&Op::GetSupportPosition, index, position); }
  /* Besides the returned flag, param and unmoved are references and point is not const, so the
     operator can change all three for the caller. */
  bool ReportInit(VekGeometry* on, int support, double* point, double& param, uchar& unmoved,
                  const VekCrvLimits* limits) override {
    return To(&Op::ReportInit, on, support, point, param, unmoved, limits);
  }
  void SetInitSignature(int signature) override { To(&Op::SetInitSignature, signature); }
  void DoResearchInitLoop(bool on) override { To(&Op::DoResearchInitLoop, on); }
  bool AreSupportsCanonical() const override { return To(&Op::AreSupportsCanonical); }
  /* The raw pointer from the operator is returned as it is, and this class keeps no record of it. */
  VekConnectComputer* CreateComputer() override { return To(&Op::CreateComputer); }
  int BuildPieces() override { return To(&Op::BuildPieces); }
  void WriteSupports(VekListPtrVekGeometry& objects, VekOzmStream& stream) override {
    To(&Op::WriteSupports, objects, stream);
  }
  bool GetRunFlag() const override { return To(&Op::GetRunFlag); }
};

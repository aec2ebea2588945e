/*
 * Searches for the common tangent lines of two p-curves and hands them out one by one. A line is
 * stored as a pair of curve parameters, one per contact, and not as geometry. NextTangentLine
 * moves current_ through these pairs, and the getters build points and lines from the selected
 * one. Limits belong before the run, iteration after it.
 */
#pragma once

#include <array>
#include <vector>

#include "VekCrvLimits.h"
#include "VekGeometryUse.h"
#include "VekMathPoint.h"
#include "VekPlacesInSpace.h"
#include "pelmora/construction/VekTangentLinePCrvPCrv.h"
#include "pelmora/framework/VekConfigurationRef.h"

struct VekTouch;

class PELMORA_EXPORT VekTangentLinePCrvPCrvCx2 : public VekTangentLinePCrvPCrv {
 public:
  VekTangentLinePCrvPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve1,
                            const VekPCurve* curve2, short checksSupports);
  ~VekTangentLinePCrvPCrvCx2() override;

  short IsSingular() const override { return isSingular_; }
  int GetNumberOfTangentLines() const override { return static_cast<int>(solutions_.size()); }
  // Position -1 precedes the first pair, so NextTangentLine must come before a getter; with two
  // lines, the positions are 0 and 1.
  void BeginningTangentLine() override { current_ = -1; }
  bool NextTangentLine() override;
  VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve, short& singular, short& confused) override;
  VekPLine* GetPLine() override;
  VekLine* GetLine() override;
  void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  using Solution = std::array<VekCrvParam, 2>;  // the contacts
  class PassingResults;

  void RunOnPLines();
  void RunOnPCurves();
  void Search(const VekPCurve* const curves[2], const std::array<VekCrvLimits, 2>& parts,
              const std::vector<VekTouch>& touches);
  void Add(const Solution& found);
  bool IsOnSurface(const Solution& solution) const;
  const Solution& GetCurrent(const char* getter) const;

  VekConfigurationRef configuration_;
  VekGeometryUse<const VekPCurve> curves_[2];
  VekCrvLimits limits_[2];
  const short checksSupports_;
  std::vector<Solution> solutions_;
  // Since solutions come out by increasing first parameter, the same index here and in solutions_
  // need not mean the same line.
  std::vector<std::array<VekMathPoint, 2>> places_;  // of their contacts, in the order found
  VekPlacesInSpace middles_;                         // between these
  int current_ = -1;
  // Tells apart two cases of zero lines: 0 when none was found, 1 when the search gave no usable
  // answer.
  short isSingular_ = 0;
};

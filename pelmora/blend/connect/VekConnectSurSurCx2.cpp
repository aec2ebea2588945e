#include "VekConnectSurSurCx2.h"

#include "VekBlendArc.h"
#include "VekConnectCutter.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekFilletComputer.h"
#include "VekLockSurface.h"
#include "VekMathTransformation.h"
#include "VekMathTransformation2D.h"
#include "VekSurSurBlendKind.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/framework/VekRaiseInput.h"

VekConnectSurSurCx2::VekConnectSurSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekSurface* surface1, int side1, VekSurface* surface2, int side2,
                                         VekIPGMConnectTool* tool)
    : VekConnectCx2(factory, configuration, tool, 4), kind_(VekSurSurBlendKind::Find(*tool_)) {
  supports_[0].SetSurface(surface1, side1);
  supports_[1].SetSurface(surface2, side2);
  for (const VekSurface* surface : {surface1, surface2}) VekLockSurface(surface, this);
}

VekConnectSurSurCx2::~VekConnectSurSurCx2() {
  ForgetResults();
  for (int i = 0; i < 2; ++i) VekUnlockSurface(supports_[i].surface, this);
}

const VekString* VekConnectSurSurCx2::GetOperatorId() {
  static const VekString id("VekConnectSurSur");
  return &id;
}

void VekConnectSurSurCx2::SetSupportIndexTable(const int* indices) {
  supportIndices_.clear();
  if (indices) supportIndices_.assign(indices, indices + 2);
}

short VekConnectSurSurCx2::SetCommonCurve(VekCurve* curve, const VekCrvParam* middle, const short*) {
  commonEdge_ = dynamic_cast<const VekEdgeCurve*>(curve);
  if (curve && !commonEdge_)
    VekRaiseInput(VekGeoOpeInputError::InvalidObject, "VekEdgeCurve", "SetCommonCurve", "VekConnectSurSur");
  if (!commonEdge_) return 0;
  onCommonEdge_.SetParam(0.5, commonEdge_->GetLimits());
  if (middle) onCommonEdge_ = *middle;
  return 0;
}

int VekConnectSurSurCx2::RunOperator() {
  if (hasRun_ || !CreateComputer()) return 0;
  CheckInterrupt();
  computer_->Run();
  return BuildPieces();
}

VekConnectComputer* VekConnectSurSurCx2::CreateComputer() {
  ForgetResults();
  const bool isOneSurface = !inits_ && AreOnOneSurface();
  if (isOneSurface && !commonEdge_) return nullptr;
  VekFilletInput input{GetFactory(), configuration_.Get(), supports_, tool_};
  input.inits = inits_.get(), input.sign = initSign_, input.relaxDomain = relaxDomain_;
  input.commonEdge = commonEdge_, input.onCommonEdge = onCommonEdge_;
  computer_ = kind_.createComputer(input);
  if (isOneSurface) computer_->SetOnlyInitHomotopic();
  if (!pointingPoint_.empty()) computer_->SetPointingPoint(pointingPoint_.data());
  computer_->DoResearchInitLoop(researchLoop_);
  return computer_.get();
}

// Two parts of one surface that overlap have no edge between them.
bool VekConnectSurSurCx2::AreOnOneSurface() const {
  VekMathTransformation2D map;
  VekSurLimits first = supports_[0].GetSurLimits(), second = supports_[1].GetSurLimits();
  if (supports_[0].surface != supports_[1].surface) {
    if (!supports_[1].surface->IsConfused(VekMathTransformation(), supports_[0].surface, map)) return false;
    second.ApplyTransformation2D(map);
    second.SetExtremities(second.GetLow().GetParamU(), second.GetLow().GetParamV(), second.GetHigh().GetParamU(),
                          second.GetHigh().GetParamV(), first.GetReference());
  }
  return first.IsIntersecting(second) != 0;
}

int VekConnectSurSurCx2::BuildPieces() {
  hasRun_ = true;
  if (!computer_) {
    VekOzmnull();
    return 1;
  }
  for (computer_->Beginning(); computer_->Next();) {
    CheckInterrupt();
    const int first = GetNumberOfResults();
    const std::unique_ptr<VekConnectCutter> cutter =
        kind_.createCutter(GetFactory(), configuration_.Get(), *computer_, *tool_);
    cutter->Run();
    for (VekBlendArc& arc : cutter->GetArcs())
      pieces_.push_back(kind_.createPiece(GetFactory(), configuration_.Get(), supports_, *tool_,
                                          computer_->GetConfiguration(), std::move(arc)));
    NumberPieceExtremities(first);
  }
  return 0;
}

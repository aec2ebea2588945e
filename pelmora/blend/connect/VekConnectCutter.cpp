#include "VekConnectCutter.h"

#include "VekConnectComputer.h"
#include "VekConnectInterpol.h"
#include "VekGeoFactory.h"

// An arc may replace up to 2^kMergeDepth steps of the march.
constexpr int kHalveDepth = 10, kMergeDepth = 10;

VekConnectCutter::VekConnectCutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   const VekConnectComputer& computer)
    : factory_(factory), configuration_(configuration), computer_(computer) {}

VekConnectCutter::~VekConnectCutter() = default;

void VekConnectCutter::Run() {
  arcs_.clear();
  const VekMathSetOfPointsNDWithVectors& track = *computer_.GetResult().points;
  const std::unique_ptr<VekConnectInterpol> interpol = CreateInterpolator();
  const int init = computer_.GetInitIndex();
  int initRow = -1;
  if (keepInit_) interpol->SetExactPoints(&init, 1, &initRow);
  interpol->SetInternalMinLength(factory_->GetResolution());
  interpol->SetPointsRemoval(1);
  interpol->SetMaxDepth(kHalveDepth, kMergeDepth, 0, 0, -1);
  VekBlendArc all(interpol->GetDimension(), track.GetNumberOfPoints());
  if (interpol->Run(track, all.params, all.points, all.d1, all.d2) != 0) return;
  all.initRow = initRow;

  const int breaks = interpol->GetNbOfC1Discontinuities();
  for (int k = 0, first = 0; k <= breaks; ++k) {
    const int end = k < breaks ? interpol->GetC1Discontinuities()[k] : all.GetNumberOfRows();
    if (end - first >= 2) {
      arcs_.push_back(all.GetRows(first, end - 1));
      VekBlendArc& arc = arcs_.back();
      const double start = arc.GetParam(0);
      for (int i = 0; i < arc.GetNumberOfRows(); ++i) arc.params.SetCoordAtPoint(i, 0, arc.GetParam(i) - start);
    }
    first = end;
  }
}

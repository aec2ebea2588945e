// A march in another process: its input and its result.

#include <algorithm>

#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekEdgeCurve.h"
#include "VekFilletComputer.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"
#include "pelmora/framework/VekRaiseInput.h"

void VekFilletComputer::PrepareStreamInput(VekListPtrVekGeometry& objects, VekOzmStream& stream) const {
  for (int i = 0; i < 2; ++i) stream.WriteSurLimits(supports_[i].GetSurLimits(), surfaces_[i]);
  for (int i = 0; i < 2; ++i) stream.WriteSurLimits(supports_[i].GetMaxSurLimits(), surfaces_[i]);
  for (int i = 0; i < 2; ++i) stream.WriteLong(supports_[i].orientation);
  stream.WriteLong(sign_);
  stream.WriteBoolean(researchLoop_);
  auto* const edge = const_cast<VekEdgeCurve*>(commonEdge_);
  objects.Append(edge);
  if (edge) stream.WriteCrvParam(onCommonEdge_, edge);
  stream.WriteBoolean(relaxDomain_);
  stream.WriteLong(dimension_);
  stream.WriteBoolean(inputInits_ != nullptr);
  if (inputInits_) inputInits_->Stream(stream);
  stream.WriteBoolean(onlyCommonEdge_);
  stream.WriteLong(boundaries_ ? static_cast<int>(boundaries_->size()) : 0);
  for (size_t k = 0; boundaries_ && k < boundaries_->size(); ++k) {
    const VekConnectSmoothBoundaryData& boundary = *(*boundaries_)[k];
    objects.Append(boundary.boundary);
    stream.WriteCrvLimits(boundary.GetLimits(), boundary.boundary);
    stream.WriteLong(boundary.support);
    stream.WriteShort(boundary.orientation);
  }
}

void VekFilletComputer::WriteOutput(VekOzmStream& stream) const {
  stream.WriteLong(GetNumberOfResults());
  for (const VekBlendTrack& track : tracks_) {
    track.points->Stream(stream);
    for (const int value : {track.rest, track.startDiagnostic, track.endDiagnostic, track.init})
      stream.WriteLong(value);
    stream.WriteLong(static_cast<int>(track.pointsToKeep.size()));
    for (const int point : track.pointsToKeep) stream.WriteLong(point);
    stream.WriteLong(static_cast<int>(track.crossings.size()));
    for (const VekBlendCrossing& crossing : track.crossings) {
      stream.WriteLong(crossing.boundary);
      for (const double x : crossing.point) stream.WriteDouble(x);
    }
  }
  for (const VekMathSetOfPointsND& inits : computedInits_) inits.Stream(stream);
  stream.WriteBoolean(isCrossingInserted_);
  for (int k = 0; k < dimension_; ++k) stream.WriteDouble(domain_.GetMin(k)), stream.WriteDouble(domain_.GetMax(k));
}

void VekFilletComputer::UpdateOutput(VekOzmStream& stream) {
  SetupRun();
  const int count = stream.ReadCount();
  for (int i = 0; i < count; ++i) {
    VekBlendTrack track;
    std::unique_ptr<VekMathSetOfPointsND> read(VekMathSetOfPointsND::UnStream(stream));
    auto* const points = dynamic_cast<VekMathSetOfPointsNDWithVectors*>(read.get());
    if (!points || points->GetDimension() != dimension_ || points->GetNumberOfPoints() < 2)
      VekRaiseInput(VekGeoOpeInputError::InvalidObject, "VekMathSetOfPointsNDWithVectors", "UpdateOutput",
                    "VekFilletComputer");
    read.release();
    track.points.reset(points);
    for (int* const value : {&track.rest, &track.startDiagnostic, &track.endDiagnostic, &track.init})
      stream.ReadLong(*value);
    track.pointsToKeep.resize(static_cast<size_t>(stream.ReadCount()));
    for (int& point : track.pointsToKeep) stream.ReadLong(point);
    track.crossings.resize(static_cast<size_t>(stream.ReadCount()));
    for (VekBlendCrossing& crossing : track.crossings) {
      stream.ReadLong(crossing.boundary);
      crossing.point.resize(static_cast<size_t>(dimension_));
      for (double& x : crossing.point) stream.ReadDouble(x);
    }
    SetRestEquation(track);
    tracks_.push_back(std::move(track));
  }
  for (VekMathSetOfPointsND& inits : computedInits_) {
    const std::unique_ptr<VekMathSetOfPointsND> read(VekMathSetOfPointsND::UnStream(stream));
    inits.Reset();
    if (read) inits.AddSet(*read, 0);
  }
  isCrossingInserted_ = stream.Read<bool>();
  for (int k = 0; k < dimension_; ++k) {
    double low, high;
    stream.ReadDouble(low), stream.ReadDouble(high);
    domain_.SetMin(k, low), domain_.SetMax(k, high);
    extendedDomain_.SetMin(k, std::min(low, extendedDomain_.GetMin(k)));
    extendedDomain_.SetMax(k, std::max(high, extendedDomain_.GetMax(k)));
  }
  ExtendTracks();
  if (tracks_.empty() || tracks_[0].rest != VekBlendBallRests) return;
  const VekMathSetOfPointsND& blocked = *tracks_[0].points;
  VekMathSetOfPointsND starts(dimension_);
  if (std::unique_ptr<VekConnectEquation> equation =
          CreateBlockedEquation(blocked[blocked.GetNumberOfPoints() / 2], starts, false))
    system_ = std::move(equation);
}

#pragma once

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekMathVector.h"
#include "pelmora/blend/VekConnectPieceCx2.h"

// A blend that is nothing but its contacts: asked for a surface it raises an internal error.
class VekContactPiece : public VekConnectPieceCx2 {
 public:
  // The unknowns and the contacts: between a curve and a surface, a point and a surface.
  static constexpr VekBlendLayout kCrvSur = {
      .size = 9, .unknowns = 3, .contacts = {{0, 3}, {1, 6}, {}}, .faces = {{}, {}}};
  static constexpr VekBlendLayout kPtSur = {
      .size = 8, .unknowns = 2, .contacts = {{-1, 2}, {0, 5}, {}}, .faces = {{}, {}}};
  VekContactPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration, const VekBlendKind& kind,
                  const VekConnectSupport* supports, const VekConnectTool& tool, int configuration, VekBlendArc arc)
      : VekConnectPieceCx2(factory, softwareConfiguration, kind, supports, &tool, configuration, std::move(arc)) {}
  bool IsTurnedBack() const override {
    std::vector<double> row(static_cast<size_t>(layout_.size)), way(row.size());
    arc_->Eval(0.5 * arc_->GetLength(), row.data(), way.data());
    const auto getWay = [&](int support) { return VekMathVector(&way[size_t(layout_.contacts[support].point)]); };
    return IsResting(1) || getWay(0) * getWay(1) < 0;
  }

 protected:
  VekSurface* CreateBlendSurface(int, const VekBlendArc&, int&) override { return nullptr; }
};

/*
 * Describes a blend by the tracks of its two contacts alone and judges them on the finished arc.
 * The layouts tell where unknowns and contact points stand in a row of the arc, and both tests
 * read their points or velocities through them.
 */
#pragma once

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMathVector.h"
#include "pelmora/blend/VekConnectPieceCx2.h"

// A blend that consists only of its contacts. Creating a surface raises an internal error.
class VekContactPiece : public VekConnectPieceCx2 {
 public:
  // The unknowns and the contacts: between a curve and a surface, a point and a surface.
  static constexpr VekBlendLayout kCrvSur = {
      .size = 9, .unknowns = 3, .contacts = {{0, 3}, {1, 6}, {}}, .faces = {{}, {}}};
  // The point has no unknowns, hence -1; the surface's two start at 0.
  static constexpr VekBlendLayout kPtSur = {
      .size = 8, .unknowns = 2, .contacts = {{-1, 2}, {0, 5}, {}}, .faces = {{}, {}}};
  using VekConnectPieceCx2::VekConnectPieceCx2;
  // Looks at the middle of the arc: contacts whose velocities have a negative product run against
  // each other.
  bool IsTurnedBack() const override {
    std::vector<double> row(static_cast<size_t>(layout_.size)), way(row.size());
    arc_->Eval(0.5 * arc_->GetLength(), row.data(), way.data());
    const auto getWay = [&](int support) { return VekMathVector(&way[size_t(layout_.contacts[support].point)]); };
    return IsResting(1) || getWay(0) * getWay(1) < 0;
  }

  // Holds when the contact on the curve stays within the resolution although neither contact
  // counts as resting. The middle is compared with both ends, so a closed track that returns to
  // its start is not mistaken for a standing one.
  bool IsDegenerate() const override {
    const VekCurve* const curve = supports_[0]->curve;
    if (!curve || IsResting(0) || IsResting(1)) return false;
    const auto locate = [&](double part) {
      std::vector<double> row(static_cast<size_t>(layout_.size));
      arc_->Eval(part * arc_->GetLength(), row.data());
      return VekMathPoint(&row[size_t(layout_.contacts[0].point)]);
    };
    const VekMathPoint middle = locate(0.5);
    const double resolution = factory_->GetResolution();
    return locate(0).DistanceTo(middle) <= resolution && middle.DistanceTo(locate(1)) <= resolution;
  }

 protected:
  VekSurface* CreateBlendSurface(int, const VekBlendArc&, int&) override { return nullptr; }
};

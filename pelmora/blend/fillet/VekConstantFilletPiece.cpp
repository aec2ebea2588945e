#include "VekConstantFilletPiece.h"

#include <cmath>

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekCircle.h"
#include "VekConicalFilletConnect.h"
#include "VekConnectComputer.h"
#include "VekConnectSupport.h"
#include "VekFilletSurface.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekOzmOutput.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "pelmora/blend/VekConstantFilletTool.h"

// Smaller sines of the section's angle count as none.
constexpr double kParallelSine = 1e-6;

VekConstantFilletPiece::VekConstantFilletPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                                               const VekBlendKind& kind, const VekConnectSupport* supports,
                                               const VekConstantFilletTool& tool, int configuration, VekBlendArc arc)
    : VekConnectPieceCx2(factory, softwareConfiguration, kind, supports, &tool, configuration, std::move(arc)),
      radius_(tool.GetRadius()) {
  if (tool.GetSectionType() == 1) conicParameter_ = tool.GetConicParameter();
}

void VekConstantFilletPiece::GetFilletRadius(int, const VekCrvParam&, double& radius) const { radius = radius_; }

void VekConstantFilletPiece::CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param,
                                         int support, int first, int second) {
  CheckSupport(first, "VekConstantFilletPiece::CreateCurve"),
      CheckSupport(second, "VekConstantFilletPiece::CreateCurve");
  section = nullptr;
  double track;
  ReportCI(support, param, track);
  std::vector<double> row(static_cast<size_t>(layout_.size));
  arc_->Eval(track, row.data());
  const VekMathVector centre(&row[size_t(layout_.centre)]);
  if (conicParameter_) {
    const VekConicalFilletConnect conics(factory_, radius_, radius_, conicParameter_);
    section = conics.CreateTransversalCurve(VekMathVector(&row[size_t(layout_.contacts[first].point)]),
                                            VekMathVector(&row[size_t(layout_.contacts[second].point)]), centre);
    if (section) limits = section->GetLimits();
    return;
  }
  const VekMathVector from = VekMathVector(&row[size_t(layout_.contacts[first].point)]) - centre;
  VekMathVector to = VekMathVector(&row[size_t(layout_.contacts[second].point)]) - centre;
  const bool isHalfTurn = from * to < 0 && (from ^ to).Norm() <= kParallelSine * radius_ * radius_;
  if (isHalfTurn) to = FindHalfTurnSide(track, from, first, second);
  if ((from ^ to).Norm() <= kParallelSine * radius_ * radius_) return;
  const VekMathPlane plane(VekMathPoint() + centre, from, to);
  section = factory_->CreateCircle(
      radius_, plane, 0,
      isHalfTurn ? VekPI : std::atan2(to * plane.GetSecondDirection(), to * plane.GetFirstDirection()));
  limits = section->GetLimits();
}

bool VekConstantFilletPiece::HasCoincidentPoints() const {
  if (!AreSurfaces()) return false;
  const double *const first = arc_->points[0], *const last = arc_->points[arc_->GetNumberOfRows() - 1];
  for (const int column : {layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre})
    if (!((VekMathVector(last + column) - VekMathVector(first + column)).Norm() < factory_->GetResolution()))
      return false;
  return true;
}

// Where the contacts are opposite to each other, the sections beside tell on which side of the ball the blend lies: a
// vector from the centre to there. Null when they are no better.
VekMathVector VekConstantFilletPiece::FindHalfTurnSide(double track, const VekMathVector& from, int first,
                                                       int second) const {
  std::vector<double> row(static_cast<size_t>(layout_.size));
  const auto getArm = [&](int support) {
    return VekMathVector(&row[size_t(layout_.contacts[support].point)]) - VekMathVector(&row[size_t(layout_.centre)]);
  };
  for (double step = factory_->GetResolution(); step < arc_->GetLength(); step *= 2)
    for (const double beside : {track - step, track + step}) {
      if (beside < 0 || beside > arc_->GetLength()) continue;
      arc_->Eval(beside, row.data());
      const VekMathVector normal = getArm(first) ^ getArm(second);
      if (normal.Norm() > kParallelSine * radius_ * radius_) return (normal ^ from) * (1 / normal.Norm());
    }
  return {};
}

VekSurface* VekConstantFilletPiece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  VekSurface* const surface = CreateSectionSurface(rows, orientation);
  // Whatever part of a twisted blend is made: along the sections it lies as its contacts tell.
  const bool hasSections = surface && (conicParameter_ || surface->GetBasicSurface()->IsATypeOf(VekGenericFilletType));
  if (hasSections && configuration_ == VekBlendRegular && AreSurfaces()) orientation = GetContactOrientation(0);
  return surface;
}

VekSurface* VekConstantFilletPiece::CreateSectionSurface(const VekBlendArc& rows, int& orientation) {
  if (conicParameter_) {
    if (configuration_ != VekBlendRegular) {
      VekOzmOutput::GetOut()
          << "VekConicalFilletConnect: Le connect n'est pas de type VekConnectRegular. Creation de la "
             "surface impossible !\n";
      return nullptr;
    }
    return VekConicalFilletConnect(factory_, radius_, radius_, conicParameter_)
        .CreateConicalSurface(rows, layout_, 5, radius_, orientation);
  }
  VekGeometry* contacts[2];
  for (int i = 0; i < 2; ++i) contacts[i] = GetGuide(i) ? static_cast<VekGeometry*>(GetGuide(i)) : supports_[i]->point;
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateFilletSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(configuration_), radius_, GetSupportGeometry(0), GetSupportGeometry(1),
      supports_[0]->orientation, supports_[1]->orientation, contacts[0], contacts[1], orientation);
}

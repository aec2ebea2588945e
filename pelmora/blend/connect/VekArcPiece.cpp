/*
 * Makes the sections and surfaces of a blend as arcs or, once the constructor has found a conic
 * parameter in the tool, as conics. That parameter steers both results: with it they come from
 * VekConicalFilletConnect, without it sections come from the base class and surfaces from the
 * derived class's CreateArcSurface. The conic paths read contacts and centre out of section rows,
 * at the columns that layout_ gives.
 */
#include "VekArcPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendTrack.h"
#include "VekConicalFilletConnect.h"
#include "VekConnectComputer.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekDebugTrace.h"
#include "VekOzmOutput.h"
#include "VekPoint.h"
#include "VekSurface.h"
#include "pelmora/blend/VekSectionTool.h"

VekArcPiece::VekArcPiece(const VekBlendPieceInput& input) : VekConnectPieceCx2(input) {
  const auto* const sections = dynamic_cast<const VekSectionTool*>(tool_);
  // Without such a tool, or with another section type, this stays empty and sections are arcs.
  if (sections && sections->GetSectionType() == 1) conicParameter_ = sections->GetConicParameter();
}

void VekArcPiece::GetFilletRadius(int support, const VekCrvParam& param, double& radius) const {
  if (radius_)
    radius = *radius_;
  else
    VekConnectPieceCx2::GetFilletRadius(support, param, radius);
}

void VekArcPiece::CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param, int support,
                              int first, int second) {
  if (!conicParameter_) return VekConnectPieceCx2::CreateCurve(section, limits, param, support, first, second);
  FindFace(first, second, "VekArcPiece::CreateCurve");
  const std::vector<double> row = EvalRow(support, param);
  const auto read = [&](int column) { return VekMathVector(&row[static_cast<size_t>(column)]); };
  section = VekConicalFilletConnect(factory_, radius_, conicParameter_)
                .CreateTransversalCurve(read(layout_.contacts[first].point), read(layout_.contacts[second].point),
                                        read(layout_.centre));
  // When no section could be made, the caller's limits stay as they were.
  if (section) limits = section->GetLimits();
}

VekGeometry* VekArcPiece::GetContactOn(int support) const {
  VekCurve* const guide = GetGuide(support);
  return guide ? static_cast<VekGeometry*>(guide) : supports_[support]->point;
}

VekSurface* VekArcPiece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  VekSurface* const surface =
      conicParameter_ ? CreateConicSurface(rows, orientation) : CreateArcSurface(rows, orientation);
  // For any part of a twisted blend, the sense along the sections follows from the contacts.
  const bool hasSections = surface && (conicParameter_ || surface->GetBasicSurface()->IsATypeOf(VekGenericFilletType));
  // Replaces the orientation that the creator set, for conics and generic fillets between
  // surfaces. Other surfaces, and those of VekBlendBallRests, keep the creator's.
  if (hasSections && rest_ != VekBlendBallRests && AreSurfaces()) orientation = GetContactOrientation(0);
  return surface;
}

VekSurface* VekArcPiece::CreateConicSurface(const VekBlendArc& rows, int& orientation) const {
  if (rest_ != VekBlendRegular) {
    VekGetDebugTrace() << "VekConicalFilletConnect: Le connect n'est pas de type VekConnectRegular. Creation de la "
                          "surface impossible !\n";
    return nullptr;
  }
  const double* const row = rows.points[rows.GetNumberOfRows() / 2];
  // Without a common radius, the distance from the first contact to the centre in the middle row
  // takes its place: row 2 of 5, row 1 of 2.
  const double width =
      radius_.value_or((VekMathVector(row + layout_.contacts[0].point) - VekMathVector(row + layout_.centre)).Norm());
  return VekConicalFilletConnect(factory_, radius_, conicParameter_)
      .CreateConicalSurface(rows, layout_, 5, width, orientation);
}

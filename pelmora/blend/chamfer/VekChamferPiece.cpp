/*
 * Gives a stretch of chamfer its size, its surface and the zones where it is twisted or badly
 * shaped. Much of this depends on the version level that HasRule compares, so the same rows can
 * give other results under another configuration. The level ranges in IsTwistDetectionPertinent
 * mirror the branches of RunTwistDetection and must change with them. Contacts and parameters are
 * read from the raw rows of arc_ by the offsets in layout_, so the two must match.
 */
#include "VekChamferPiece.h"

#include <cmath>

#include "VekBlendArc.h"
#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekBlendTwists.h"
#include "VekChamferComputer.h"
#include "VekChamferSurface.h"
#include "VekConnectSupport.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathConstants.h"
#include "VekMathSetOfLongs.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/framework/VekSwitchInteger.h"

// Returns whether the rules since this level apply. For chamfers that a curve holds they always do.
bool VekChamferPiece::HasRule(short since) const {
  return kind_.isHeld || GetOzmLevel(softwareConfiguration_, "VekChamferGeneralPieceSurSurCx2") >= since;
}

void VekChamferPiece::GetFilletRadius(int support, const VekCrvParam& param, double& radius) const {
  if (!HasRule(VekOzmVersionLevel_Fillet_R19SP5)) return VekConnectPieceCx2::GetFilletRadius(support, param, radius);
  radius = VekChamferComputer::GetSize(GetTool<VekChamferTool>());
}

// False only for levels that have TwistDetection but not yet Untwist, where RunTwistDetection
// reports nothing either. A held chamfer passes the first test.
bool VekChamferPiece::IsTwistDetectionPertinent() const {
  return HasRule(VekOzmVersionLevel_Chamfer_Untwist) || !HasRule(VekOzmVersionLevel_Chamfer_TwistDetection);
}

// The cross product of the normals is the direction that both tangent planes share, and the
// tangent of each contact is measured against it. One row suffices: angles of 5 and 16 degrees
// differ by 11 and give true, while 5 and 12 do not.
bool VekChamferPiece::DoContactsRunApart() const {
  constexpr double kMostAngle = 10 * VekPI / 180;
  const VekBlendSides sides = GetSides();
  for (int row = 0; row < arc_->GetNumberOfRows(); ++row) {
    const double* const x = arc_->points[row];
    const VekMathVector line =
        sides[0].EvalNormal(x + layout_.contacts[0].param) ^ sides[1].EvalNormal(x + layout_.contacts[1].param);
    double angles[2];
    for (int i = 0; i < 2; ++i) angles[i] = line.GetAngleTo(VekMathVector(arc_->d1[row] + layout_.contacts[i].point));
    if (std::fabs(angles[0] - angles[1]) > kMostAngle) return true;
  }
  return false;
}

// Twists found by the base class take precedence: bad shapes are searched only where it finds
// none, and only if the tool or the switch asks for them. The switch is read once, at the first
// call.
std::vector<VekBlendTwistZone> VekChamferPiece::FindTwists(const VekBlendLayout& layout) const {
  static const bool isAlwaysBad = VekSwitchPresent("HMZ_ChamferBadShapeTreatment");
  std::vector<VekBlendTwistZone> zones = VekConnectPieceCx2::FindTwists(layout);
  if (!zones.empty() || !(GetTool<VekChamferTool>().GetBadShapeStatus() || isAlwaysBad)) return zones;
  zones = VekFindBadShapes(*arc_, layout, GetSides(), factory_->GetToleranceObject(), softwareConfiguration_);
  // By the older rule, contacts that run apart make the whole shape bad.
  if (!HasRule(VekOzmVersionLevel_Chamfer_UnifyTwistAndBadShape) && DoContactsRunApart()) {
    const VekBlendTwistZone whole{0, arc_->GetLength(), zones.empty() ? VekBlendTwistsSomehow : zones.front().kind};
    // Below this level the whole length replaces the zones found. From it on, the whole is put in
    // front of them, and only if there are some, so contacts that run apart are not enough alone.
    if (!HasRule(VekOzmVersionLevel_Canonical_Chamfer)) return {whole};
    if (!zones.empty()) zones.insert(zones.begin(), whole);
  }
  return zones;
}

bool VekChamferPiece::RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support,
                                        VekMathSetOfLongs& kinds, VekMathSetOfPointsND& zones) const {
  const double whole[2] = {start.GetParam(), end.GetParam()};
  // The base's FindTwists is named outright, so bad shapes from the override do not count as
  // twists here.
  if (!HasRule(VekOzmVersionLevel_Chamfer_Untwist)) {
    // By the oldest rule a twist concerns the whole chamfer. At levels between, twists are not detected.
    if (HasRule(VekOzmVersionLevel_Chamfer_TwistDetection) || VekConnectPieceCx2::FindTwists(layout_).empty())
      return false;
    kinds.AddElement(VekBlendTwistsSomehow), zones.AddPoint(whole);
    return true;
  }
  // The sets may already hold zones of the caller, which must stay as they are. One index serves
  // kinds and zones, so both must grow together.
  const int known = zones.GetNumberOfPoints();
  const bool isTwisted = VekConnectPieceCx2::RunTwistDetection(start, end, support, kinds, zones);
  for (int k = known; k < zones.GetNumberOfPoints(); ++k) {
    const int kind = kinds.GetElement(k);
    if (kind != VekBlendFirstTwists && kind != VekBlendSecondTwists) continue;
    const auto* const sharper = static_cast<const VekSurface*>(GetSupportGeometry(kind == VekBlendFirstTwists ? 0 : 1));
    // In a range from 0 to 10, a zone from 2 to 8 covers 6, more than half, and becomes 0 to 10;
    // one from 2 to 7 stays.
    if (sharper && sharper->GetBasicSurface()->IsATypeOf(VekCylinder::kType) &&
        std::fabs(zones[k][1] - zones[k][0]) > 0.5 * std::fabs(whole[1] - whole[0]))
      zones.ReplacePoint(k, whole);
  }
  return isTwisted;
}

VekSurface* VekChamferPiece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  const auto& chamfer = GetTool<VekChamferTool>();
  // The surface does not depend on the mode, which only older tools have.
  const bool isApproximated =
      chamfer.GetType() == VekHoldCurveChamferD2ToolType && chamfer.GetStatusOfApproxChamferMode();
  const short mayBePlane =
      GetOzmLevel(softwareConfiguration_, "Chamfer center plane") >= VekOzmVersionLevel_OzmR23SP5HF1;
  VekChamferSurface* const surface =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateChamferSurface(
          rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, mayBePlane,
          isApproximated ? VekHoldCurveChamferApproxD2ToolType : chamfer.GetType(), chamfer.GetFirstValue(),
          chamfer.GetSecondValue(), GetSupportGeometry(0), GetSupportGeometry(1), supports_[0]->orientation,
          supports_[1]->orientation, GetGuide(0), GetGuide(1));
  // On failure orientation keeps the value the caller gave it.
  if (!surface) return nullptr;
  if (chamfer.GetType() == VekChamferApproxD1D2ToolType &&
      HasRule(VekOzmVersionLevel_ApproxChamfer_StoreOriginalDistances)) {
    double distances[2];
    chamfer.GetOriginalChamferValues(distances[0], distances[1]);
    surface->SetOriginalDistances(distances[0], distances[1]);
  }
  orientation = GetContactOrientation(0);  // it runs along the contacts, from the first to the second
  return surface;
}

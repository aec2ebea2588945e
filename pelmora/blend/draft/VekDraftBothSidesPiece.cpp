#include "VekDraftBothSidesPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekDraftBothSidesNeutralNeutralSurfaceCreationData.h"
#include "VekDraftSurface.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathConstants.h"
#include "pelmora/blend/VekConnectG2Piece.h"
#include "pelmora/blend/VekDraftBothSidesTool.h"

VekDraftBothSidesPiece::VekDraftBothSidesPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                                               const VekBlendKind& kind, const VekConnectSupport* supports,
                                               const VekDraftBothSidesTool& tool, int configuration, VekBlendArc arc)
    : VekConnectPieceCx2(factory, softwareConfiguration, kind, supports, &tool, configuration, std::move(arc)),
      drafts_(tool) {}

VekSurface* VekDraftBothSidesPiece::CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) {
  auto* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_);
  const bool areCurves = supports_[0]->curve;
  VekDraftBothSidesNeutralNeutralSurfaceCreationData betweenCurves;
  VekDraftBothSidesSurfaceCreationData betweenSurfaces, &draft = areCurves ? betweenCurves : betweenSurfaces;
  draft.ruled = maker->CreateGenericRuledSurface(rows.params, rows.points, rows.d1, rows.d2,
                                                 layout_.contacts[layout_.faces[face].first].point,
                                                 layout_.contacts[layout_.faces[face].second].point);
  VekMathVector directions[2];
  drafts_.GetDirections(directions[0], directions[1]);
  directions[0].GetCoord(draft.direction1), directions[1].GetCoord(draft.direction2);
  drafts_.GetMinimumAngles(draft.minimumAngle1, draft.minimumAngle2);
  draft.minimumAngle1 *= 180 / VekPI, draft.minimumAngle2 *= 180 / VekPI;
  for (int i = 0; i < 3; ++i) {
    draft.contacts[i] = GetGuide(i), draft.supports[i] = supports_[i]->surface;
    if (supports_[i]->surface) draft.limits[i] = supports_[i]->GetSurLimits();
  }
  for (int i = 0; i < 2; ++i) draft.signs[i] = supports_[i]->orientation;
  draft.mixingType = static_cast<short>(drafts_.GetMixingFunctionType());
  draft.smoothing = drafts_.GetSmoothParameter(), draft.side = static_cast<short>(face);
  VekSurface* const surface = maker->CreateDraftSurface(draft);
  if (surface) orientation = FindOrientation(*surface, layout_.faces[face].first, rows);
  return surface;
}

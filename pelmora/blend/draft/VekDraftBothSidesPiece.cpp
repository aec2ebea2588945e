#include "VekDraftBothSidesPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendSide.h"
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
  VekDraftBothSidesNeutralNeutralSurfaceCreationData draft;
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
  draft.mixingType = static_cast<short>(drafts_.GetMixingFunctionType());
  draft.smoothing = drafts_.GetSmoothParameter(), draft.side = static_cast<short>(face);
  VekSurface* const surface = maker->CreateDraftSurface(draft);
  orientation = 1;  // a curve has no normal
  const int first = layout_.faces[face].first;
  const VekBlendSide side(*supports_[first]);
  if (!surface || !side.GetSurface()) return surface;
  const double t = 0.5 * (rows.GetParam(0) + rows.GetLength());
  std::vector<double> x(static_cast<size_t>(layout_.size));
  rows.Eval(t, x.data());
  VekMathVector normal;
  surface->EvalNormal(surface->CreateParam(t, surface->GetLimits().GetLow().GetParamV()), normal);
  if (normal * side.EvalNormal(&x[size_t(layout_.contacts[first].param)]) * side.GetSide() < 0) orientation = -1;
  return surface;
}

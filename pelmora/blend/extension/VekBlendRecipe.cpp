/*
 * Reads from a finished blend what is needed to compute it again: its supports, contacts, spines
 * and laws, and a tool with the sizes it was made with. The supports are gathered first, as the
 * readers for the single kinds look at them, turn the first into a held curve or add a spine as a
 * further one. A tool that stays null says that this blend cannot be made anew, be it for its
 * kind, its data or the software level, and VekBlendExtension::Run asks for that before anything
 * else.
 */
#include "VekBlendRecipe.h"

#include <cmath>

#include "VekChamferSurface.h"
#include "VekDraftBothSidesSurfaceCreationData.h"
#include "VekDraftSurface.h"
#include "VekEdgeCurve.h"
#include "VekFilletSurface.h"
#include "VekGetEnv.h"
#include "VekLaw.h"
#include "VekMathConstants.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekSweepSegmentSurface.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekDraftBothSidesTool.h"
#include "pelmora/blend/VekHoldCurveCircleFilletTool.h"
#include "pelmora/blend/VekHoldCurveFilletTool.h"
#include "pelmora/blend/VekSweepCircleTool.h"
#include "pelmora/blend/VekSweepSegmentTool.h"
#include "pelmora/blend/VekTritangentFilletTool.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/blend/VekVariableSweepCircleTool.h"

VekBlendRecipe::~VekBlendRecipe() = default;

// Drafts bring their supports in their own description, so ReadDraft adds them itself. For the
// other kinds they must stand in the list before a reader is called.
VekBlendRecipe::VekBlendRecipe(const VekSurface& surface, VekSoftwareConfiguration* configuration) {
  if (const auto* const draft = dynamic_cast<const VekDraftSurface*>(&surface)) ReadDraft(*draft, configuration);
  const auto* const blend = dynamic_cast<const VekBlendSurface*>(&surface);
  if (!blend || blend->GetNumberOfSupports() > 3) return;
  for (int i = 0; i < blend->GetNumberOfSupports(); ++i) {
    int side = 1;
    VekGeometry* const support = blend->GetSupport(i, side);
    Add(support, side, blend->GetContact(i));
  }
  if (dynamic_cast<const VekChamferSurface*>(blend)) ReadChamfer(*blend, configuration);
  if (dynamic_cast<const VekFilletSurface*>(blend)) ReadFillet(*blend, configuration);
  // The spine goes in as a support of its own behind those of the surface. It has no contact.
  if (const auto* const sweep = dynamic_cast<const VekSweepSegmentSurface*>(blend)) {
    Add(sweep->GetSpine(), 1, nullptr);
    tool = std::make_unique<VekSweepSegmentTool>();
  }
  // The last word on the tool: a support that is neither surface nor curve makes it useless.
  // HoldOnFace relies on this when it finds no curve on the face and leaves both empty.
  for (int i = 0; i < count; ++i)
    if (!supports[i].surface && !supports[i].curve) tool.reset();
}

// Supports and contacts share their index, so count rises even if the geometry is null or of
// another type. Such an entry stays without surface and curve, which the callers check afterwards.
void VekBlendRecipe::Add(VekGeometry* support, int side, VekGeometry* contact) {
  VekConnectSupport& added = supports[count];
  if (auto* const surface = dynamic_cast<VekSurface*>(support)) added.SetSurface(surface, side);
  if (auto* const curve = dynamic_cast<VekCurve*>(support))
    added.kind = VekConnectSupport::kCurve, added.curve = curve, added.orientation = side;
  contacts[count++] = contact;
}

// The first support stands for a curve that holds the blend on a face.
void VekBlendRecipe::HoldOnFace(VekSurface* face) {
  // The face comes in by value, so callers may pass the surface of this very support, which is
  // cleared here. The curve is the first contact, which must therefore be set before the call.
  VekConnectSupport& held = supports[0];
  held.kind = VekConnectSupport::kCurve, held.surface = nullptr;
  held.curve = dynamic_cast<VekCurve*>(contacts[0]);
  held.onFace = held.curve ? held.curve->GetPCurve(face) : nullptr;
  if (!held.onFace) held.curve = nullptr;
}

void VekBlendRecipe::ReadChamfer(const VekBlendSurface& blend, VekSoftwareConfiguration* configuration) {
  int kind;
  double first, second;
  static_cast<const VekChamferSurface&>(blend).GetDefinition(kind, first, second);
  // In these kinds the first support is held at a curve. Below the level they get no tool. The
  // others need no level.
  if (kind == VekHoldCurveChamferA1ToolType || kind == VekHoldCurveChamferD2ToolType ||
      kind == VekHoldCurveChamferGenericD2ToolType || kind == VekHoldCurveChamferApproxD2ToolType) {
    if (GetOzmLevel(configuration, "VekBlendRecipe") < VekOzmVersionLevel_Extrapol_HoldCurveChamfer) return;
    HoldOnFace(supports[0].surface);
  }
  tool = std::make_unique<VekChamferTool>(configuration, first, second, kind);
}

// The face that a blend leaves smoothly at an edge: the one whose normal is that of the blend there.
static VekSurface* FindHeldFace(const VekBlendSurface& blend, const VekEdgeCurve& edge) {
  constexpr int kPlaces = 16;
  VekSurParam place;
  VekMathPoint point;
  VekMathVector own;
  bool isThere = false;
  // Tries up to 17 places from one end of the edge to the other and stops at the first one that
  // lies on the blend and has a normal there. Point and normal are then kept for the comparison
  // with the faces.
  for (int k = 0; k <= kPlaces && !isThere; ++k) {
    VekCrvParam at;
    at.SetParam(double(k) / kPlaces, edge.GetLimits());
    point = edge.EvalPoint(at);
    isThere = blend.InvertPoint(point, place) && blend.EvalNormal(place, own);
  }
  VekSurface* best = nullptr;
  double greatest = 0;
  // Goes through the curves joined in this edge, each of which may lie on a face. If no place was
  // found above, the loop does not start and the result is null.
  for (VekCurve* curve = edge.GetNextCurve(nullptr); curve && isThere; curve = edge.GetNextCurve(curve)) {
    const VekPCurve* const onFace = curve->GetPCurve();
    VekMathVector normal;
    if (!onFace || !onFace->GetSurface()->InvertPoint(point, place) || !onFace->GetSurface()->EvalNormal(place, normal))
      continue;
    // The sign is dropped, since faces may be oriented either way. Of cosines 0.2 and -0.99 the
    // second wins. A face at a right angle gives 0 and is not taken.
    if (const double cosine = std::fabs(normal * own); cosine > greatest)
      greatest = cosine, best = onFace->GetSurface();
  }
  return best;
}

// The mapping leads from the spine, which has grown with the model, to the parameter of the size, which has not.
void VekBlendRecipe::ScaleLaws(double unit, VekLaw*& size, VekLaw*& mapping) {
  // Without scaling, the caller's pointers go on showing the laws of the model.
  if (unit == 1 || !size || !mapping) return;
  // Scaled copies, as the laws of the model must keep their values. The members hold them, and the
  // caller's pointers are turned to them.
  size_.reset(size->CopyInto(size->GetFactory()->GetImplicitFactory()));
  mapping_.reset(mapping->CopyInto(mapping->GetFactory()->GetImplicitFactory()));
  size = size_.get(), mapping = mapping_.get();
  // With a unit of 10, a size of 2 becomes 20, and what the mapping had at 5 along the spine it
  // has at 50, with the same result.
  size->ScaleValues(unit), mapping->ScaleParams(unit);
}

void VekBlendRecipe::ReadFillet(const VekBlendSurface& blend, VekSoftwareConfiguration* configuration) {
  const VekFilletDescription* const made = static_cast<const VekFilletSurface&>(blend).GetDescription();
  // The two lines below that ask for curves need both supports.
  if (!made || count < 2) return;
  const int level = GetOzmLevel(configuration, "VekBlendRecipe");
  // Noted before HoldOnFace can change the first support, as the choices below depend on what the
  // blend was made with.
  const bool startsOnCurve = supports[0].curve, endsOnCurve = supports[1].curve;
  VekCurve* const across = made->spine;
  VekLaw *size = made->firstLaw, *mapping = made->secondLaw;
  ScaleLaws(made->lawUnit, size, mapping);
  // Some kinds grow at older levels, too, when a host switches that on.
  const auto isOn = [level](int threshold, const char* variable) { return level >= threshold || VekGetEnv(variable); };
  switch (made->kind) {
    case 0:
    case 6:
      // Kind 6 differs from kind 0 by its G1 mode and by the level it needs.
      if (made->kind == 6 && level < VekOzmVersionLevel_Extrapol_VariableFilletG1SurSur) return;
      spine = across;
      tool = std::make_unique<VekVariableFilletTool>(configuration, spine, size, mapping);
      if (made->kind == 6) static_cast<VekVariableFilletTool&>(*tool).SetContinuityMode(VekVariableFilletTool::G1);
      return;
    case 1:
      // Without a radius the ball touches a third support, which is not known here.
      if (!(made->radius > 0) || (startsOnCurve && level < VekOzmVersionLevel_ExtrapolConstantFilletCrvSur)) return;
      tool = std::make_unique<VekConstantFilletTool>(configuration, made->radius);
      return;
    case 2:
      // The ball touches three supports here, and its radius follows from them, so no size is
      // passed on.
      if (count == 3 && level >= VekOzmVersionLevel_Extrapol_TriTangentFillet)
        tool = std::make_unique<VekTritangentFilletTool>(configuration);
      return;
    case 3:
      // With a curve as second support, the spine of the description becomes a further support and
      // its second curve the spine. With a surface there, both are spines.
      if (endsOnCurve) {
        Add(across, 1, nullptr);
        spine = made->secondCurve;
        tool = std::make_unique<VekVariableSweepCircleTool>(configuration, spine, size, mapping);
      } else {
        spine = across, secondSpine = made->secondCurve;
        tool = std::make_unique<VekVariableCircleFilletTool>(configuration, spine, secondSpine, size, mapping);
      }
      return;
    case 4:
      // Starting on a surface, the blend takes its spine as a further support and a fixed radius,
      // at any level.
      if (!startsOnCurve) {
        Add(across, 1, nullptr);
        tool = std::make_unique<VekSweepCircleTool>(made->radius);
      } else if (endsOnCurve ? level >= VekOzmVersionLevel_Extrapol_HoldCurveKeepEdgeFillet
                             : isOn(VekOzmVersionLevel_Extrapol_HoldCurveCircleFillet, "RVK_EXTRAPOL_CIRCLE_FILLET")) {
        // HoldOnFace takes its curve from the first contact, which for this kind is the support
        // itself.
        contacts[0] = supports[0].curve;
        const auto* const edge = dynamic_cast<const VekEdgeCurve*>(supports[0].curve);
        // The description names no face here, so it is found by comparing normals, which only an
        // edge with its neighbouring faces allows.
        HoldOnFace(edge ? FindHeldFace(blend, *edge) : nullptr);
        spine = across;
        tool = std::make_unique<VekHoldCurveCircleFilletTool>(configuration, spine);
      }
      return;
    case 7:
      if (isOn(VekOzmVersionLevel_Extrapol_ConstantChordalFillet, "RVK_EXTRAPOL_CONSTANT_CHORDAL_FILLET"))
        tool = std::make_unique<VekChordalFilletTool>(configuration, made->chord);
      return;
    case 8:
      if (!isOn(VekOzmVersionLevel_Extrapol_VariableChordalFillet, "RVK_EXTRAPOL_VARIABLE_CHORDAL_FILLET")) return;
      spine = across;
      tool = std::make_unique<VekVariableChordalFilletTool>(configuration, spine, size, mapping);
      return;
    case 9:
      if (level < VekOzmVersionLevel_Extrapol_HoldCurveFilletCrvSur) return;
      // The first support is the face itself, and its contact becomes the curve that holds the
      // blend.
      HoldOnFace(supports[0].surface);
      tool = std::make_unique<VekHoldCurveFilletTool>(configuration);
      return;
    default:
      return;
  }
}

void VekBlendRecipe::ReadDraft(const VekDraftSurface& blend, VekSoftwareConfiguration* configuration) {
  // The description is made for this call and goes with it. What stays is the geometry it points
  // to, while angles and directions are handed to the tool below.
  const std::unique_ptr<VekDraftSurfaceCreationData> made(blend.CreateDescription());
  const auto* const both = dynamic_cast<const VekDraftBothSidesSurfaceCreationData*>(made.get());
  if (!both) return;
  // Curves are contacts themselves.
  for (int i = 0; i < 3; ++i)
    Add(both->supports[i] ? both->supports[i] : both->contacts[i], i < 2 ? both->signs[i] : 1, both->contacts[i]);
  // The third entry must be a surface, while the first two may be surfaces or curves. If one is
  // missing, the tool stays null.
  if (!supports[2].surface || !supports[0].GetGeometry() || !supports[1].GetGeometry()) return;
  face = both->side;
  // The description has its angles in degrees, the tool takes radians: 3 degrees become about
  // 0.052.
  const double perDegree = VekPI / 180;
  tool = std::make_unique<VekDraftBothSidesTool>(
      configuration, VekMathVector(both->direction1), VekMathVector(both->direction2), both->minimumAngle1 * perDegree,
      both->minimumAngle2 * perDegree, static_cast<VekDraftBothSidesTool::VekMixingFunctionType>(both->mixingType),
      both->smoothing);
}

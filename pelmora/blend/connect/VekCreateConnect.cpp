/*
 * Turns the many forms in which callers describe two or three supports into the few drivers that
 * compute a blend. Each public function fills in what its callers leave out, such as sides,
 * orientations or faces, and passes the rest to a fuller overload or to one of the static Create
 * functions. There, missing arguments are reported and give null before a driver is built; then
 * the driver goes through VekFinishOperator together with the caller's skill. The supports arrive
 * as const while the drivers take them without, hence the casts. Most overloads differ only in the
 * number and order of their arguments, so a changed list can silently select another one.
 */
#include "VekConnectCrvCrvCx2.h"
#include "VekConnectCrvSurCx2.h"
#include "VekConnectPtSurCx2.h"
#include "VekConnectSurSurCx2.h"
#include "VekConnectThreeCx2.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekIPGMConnectTool.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "VekSurface.h"
#include "pelmora/blend/VekTritangentFilletTool.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/framework/VekSwitchInteger.h"

// For developers: contacts run on at smooth boundaries whether the caller wants it or not.
static const bool deformsAlways = VekSwitchInteger("VekFilletG1Tracks_QFN") != 0;

// Common end of both forms for two surfaces. The choice of the generic driver and the deformation
// of tracks are separate flags here because one of the forms wants the first without the second.
static VekConnect* Create(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          int side1, const VekSurface* surface2, int side2, VekIPGMConnectTool* tool,
                          VekSkillValue skill, bool genericOnly, bool deformTracks) {
  // Must come first, as the driver is built from these pointers without another look at them here.
  if (VekReportMissing(factory, surface1, surface2, tool)) return nullptr;
  // The driver comes from its own Create function instead of new, since the flag for the generic
  // one influences what is made. The developers' switch sets this flag too, so that it acts on
  // both settings alike.
  VekConnectSurSurCx2* const driver =
      VekConnectSurSurCx2::Create(factory, configuration, const_cast<VekSurface*>(surface1), side1,
                                  const_cast<VekSurface*>(surface2), side2, tool, genericOnly || deformsAlways);
  // Has to be set before the operator is finished below, which also receives the skill.
  driver->SetG1TrackDeformation(deformTracks || deformsAlways);
  return VekFinishOperator(driver, skill);
}

// Callers ask for the generic driver to get contacts that run on at smooth boundaries.
VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          int side1, const VekSurface* surface2, int side2, VekIPGMConnectTool* tool,
                          VekSkillValue skill, unsigned char genericOnly) {
  // One byte from the caller feeds both flags: 0 gives false and false, any other value true and
  // true.
  return Create(factory, configuration, surface1, side1, surface2, side2, tool, skill, genericOnly != 0,
                genericOnly != 0);
}

// Without sides from the caller both are 1. The generic driver is demanded, but the tracks are not
// deformed unless the developers' switch is on.
VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          const VekSurface* surface2, VekIPGMConnectTool* tool, VekSkillValue skill) {
  return Create(factory, configuration, surface1, 1, surface2, 1, tool, skill, true, false);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPoint* point,
                          const VekSurface* surface, int side, VekIPGMConnectTool* tool, VekSkillValue skill) {
  // All three are needed; the side is a plain number and is not checked.
  if (VekReportMissing(factory, point, surface, tool)) return nullptr;
  return VekFinishOperator(new VekConnectPtSurCx2(factory, configuration, const_cast<VekPoint*>(point),
                                                  const_cast<VekSurface*>(surface), side, tool),
                           skill);
}

// The surfaces around the point, with its place on each, are used by other kinds than fillets.
VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPoint* point,
                          const VekSurface* surface, int side, VekIPGMConnectTool* tool, VekListPtrVekSurface&,
                          VekListPtrVekSurParam&, VekSkillValue skill) {
  // The two lists are neither read nor filled, so callers get them back as they gave them.
  return CreateConnect(factory, configuration, point, surface, side, tool, skill);
}

// Bundles what one face contributes to an edge. The side counts only for a covered face: side -1
// stays -1 with isCovered 1 and becomes 0 with isCovered 0. The curve goes through VekGivenOrNull,
// so a face may be absent.
static VekConnectEdge::OnFace MakeFace(const VekPCurve* curve, int orientation, int side, unsigned char isCovered) {
  return {const_cast<VekPCurve*>(VekGivenOrNull(curve)), orientation, isCovered ? side : 0};
}

// The fullest form for two edges, on which the shorter ones build. Faces a and b of an edge become
// its entries 0 and 1, and one flag per edge covers both of them.
VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
                          const VekPCurve* curve1a, int orientation1a, int side1a, const VekPCurve* curve1b,
                          int orientation1b, int side1b, unsigned char isCovered1, const VekEdgeCurve* edge2,
                          const VekPCurve* curve2a, int orientation2a, int side2a, const VekPCurve* curve2b,
                          int orientation2b, int side2b, unsigned char isCovered2, VekIPGMConnectTool* tool,
                          VekSkillValue skill) {
  // Only the edges and the tool are required. Curves on faces are left out of the check, because
  // an edge may come with one face or none.
  if (VekReportMissing(factory, edge1, edge2, tool)) return nullptr;
  const VekConnectEdge first{
      const_cast<VekEdgeCurve*>(edge1),
      {MakeFace(curve1a, orientation1a, side1a, isCovered1), MakeFace(curve1b, orientation1b, side1b, isCovered1)}};
  const VekConnectEdge second{
      const_cast<VekEdgeCurve*>(edge2),
      {MakeFace(curve2a, orientation2a, side2a, isCovered2), MakeFace(curve2b, orientation2b, side2b, isCovered2)}};
  return VekFinishOperator(new VekConnectCrvCrvCx2(factory, configuration, first, second, tool), skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
                          const VekPCurve* curve1a, int orientation1a, int side1a, const VekPCurve* curve1b,
                          int orientation1b, int side1b, const VekEdgeCurve* edge2, const VekPCurve* curve2a,
                          int orientation2a, int side2a, const VekPCurve* curve2b, int orientation2b, int side2b,
                          VekIPGMConnectTool* tool, VekSkillValue skill) {
  // Both flags for covered faces are 0, so MakeFace replaces all four sides by 0, whatever the
  // caller passed.
  return CreateConnect(factory, configuration, edge1, curve1a, orientation1a, side1a, curve1b, orientation1b, side1b, 0,
                       edge2, curve2a, orientation2a, side2a, curve2b, orientation2b, side2b, 0, tool, skill);
}

// When the first edge has a face, the blend lies on the given side of it. Else the second edge decides the side.
VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
                          const VekPCurve* curve1, int orientation1, const VekEdgeCurve* edge2,
                          const VekPCurve* curve2a, short orientation2a, short side2a, const VekPCurve* curve2b,
                          short orientation2b, short side2b, unsigned char isCovered2, VekIPGMConnectTool* tool,
                          VekSkillValue skill) {
  // The first edge gets one face with side 0; the null pointer and the zeros after it stand for
  // its absent second face and its flag. The second edge keeps its sides if isCovered2 is set.
  return CreateConnect(factory, configuration, edge1, curve1, orientation1, 0, nullptr, 0, 0, 0, edge2, curve2a,
                       orientation2a, side2a, curve2b, orientation2b, side2b, isCovered2, tool, skill);
}

// --- A curve and a surface

static VekConnect* Create(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve,
                          int orientation, const VekConnectEdge& edge, const VekSurface* surface, int side,
                          VekIPGMConnectTool* tool, VekSkillValue skill) {
  // The edge is not checked, for it is empty when the curve is a free one. Where a caller has an
  // edge, the same pointer also arrives as the curve, so a missing edge is noticed here all the
  // same.
  if (VekReportMissing(factory, curve, surface, tool)) return nullptr;
  return VekFinishOperator(new VekConnectCrvSurCx2(factory, configuration, const_cast<VekCurve*>(curve), orientation,
                                                   edge, const_cast<VekSurface*>(surface), side, tool),
                           skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve,
                          int orientation, const VekSurface* surface, int side, VekIPGMConnectTool* tool,
                          VekSkillValue skill) {
  // The empty braces make an edge without a curve and without faces, which marks the curve as free
  // of any face.
  return Create(factory, configuration, curve, orientation, {}, surface, side, tool, skill);
}

// The curve lies on a face, and the blend keeps to it.
VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
                          const VekPCurve* curve, int orientation, const VekSurface* surface, int side,
                          VekIPGMConnectTool* tool, VekSkillValue skill) {
  // The edge is passed twice: as the curve that carries the contact, and with its face. The face
  // has side 0, and the second face stays empty.
  return Create(factory, configuration, edge, orientation,
                {const_cast<VekEdgeCurve*>(edge), {MakeFace(curve, orientation, 0, 0), {}}}, surface, side, tool,
                skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
                          const VekPCurve* curve1, int orientation1, int side1, const VekPCurve* curve2,
                          int orientation2, int side2, unsigned char isCovered, const VekSurface* surface, int side,
                          VekIPGMConnectTool* tool, VekSkillValue skill) {
  // The curve itself gets orientation 0, since each face brings an orientation of its own. The one
  // flag applies to both faces, so with 0 neither side is kept.
  return Create(factory, configuration, edge, 0,
                {const_cast<VekEdgeCurve*>(edge),
                 {MakeFace(curve1, orientation1, side1, isCovered), MakeFace(curve2, orientation2, side2, isCovered)}},
                surface, side, tool, skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
                          const VekPCurve* curve1, int orientation1, int side1, const VekPCurve* curve2,
                          int orientation2, int side2, const VekSurface* surface, int side, VekIPGMConnectTool* tool,
                          VekSkillValue skill) {
  // Adds the flag 0 and so reaches the form above, where MakeFace then sets both sides to 0.
  return CreateConnect(factory, configuration, edge, curve1, orientation1, side1, curve2, orientation2, side2, 0,
                       surface, side, tool, skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
                          const VekPCurve* curve1, int orientation1, const VekPCurve* curve2, int orientation2,
                          const VekSurface* surface, int side, VekIPGMConnectTool* tool, VekSkillValue skill) {
  // Puts a side 0 behind each orientation. The call passes through the form with sides and the one
  // with the flag before it reaches Create.
  return CreateConnect(factory, configuration, edge, curve1, orientation1, 0, curve2, orientation2, 0, surface, side,
                       tool, skill);
}

// --- Three supports

static VekConnectSupport MakeSupport(const VekSurface* surface, int side) {
  // For a surface the number that comes with it is its side, and SetSurface takes both together.
  VekConnectSupport support;
  support.SetSurface(const_cast<VekSurface*>(surface), side);
  return support;
}

// For a curve the same number is its orientation, and the fields are set one by one. Having the
// same name and shape as the form for surfaces lets the template below treat both alike.
static VekConnectSupport MakeSupport(const VekCurve* curve, int orientation) {
  VekConnectSupport support;
  support.kind = VekConnectSupport::kCurve;
  support.curve = const_cast<VekCurve*>(curve), support.orientation = orientation;
  return support;
}

// Accepts any mixture of surfaces and curves; overload resolution picks the right MakeSupport for
// each. The numbers called sides are therefore orientations wherever the support is a curve. The
// supports keep the order of the arguments, so the callers decide which one is the third.
template <class First, class Second, class Third>
static VekConnect* Create(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const First* first,
                          int side1, const Second* second, int side2, const Third* third, int side3,
                          VekIPGMConnectTool* tool, VekSkillValue skill) {
  if (VekReportMissing(factory, first, second, third, tool)) return nullptr;
  const VekConnectSupport supports[3] = {MakeSupport(first, side1), MakeSupport(second, side2),
                                         MakeSupport(third, side3)};
  // The null pointer says that no edges with faces belong to these supports; only the form for
  // drafts on both sides passes some.
  return VekFinishOperator(new VekConnectThreeCx2(factory, configuration, supports, nullptr, tool), skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          int side1, const VekSurface* surface2, int side2, const VekSurface* surface3, int side3,
                          VekIPGMConnectTool* tool, VekSkillValue skill) {
  return Create(factory, configuration, surface1, side1, surface2, side2, surface3, side3, tool, skill);
}

// The fillet that touches all three.
VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          int side1, const VekSurface* surface2, int side2, const VekSurface* surface3, int side3,
                          VekSkillValue skill) {
  // The tool is given back by Release() and not by delete, so the smart pointer needs this
  // deleter.
  struct Release {
    void operator()(VekIPGMConnectTool* tool) const { tool->Release(); }
  };
  // Callers of this form bring no tool, so one is made here and released on every way out, even
  // when Create throws. If the interface is not obtained, the pointer is null: the deleter is not
  // called, and Create reports the missing tool.
  const std::unique_ptr<VekIPGMConnectTool, Release> tool(
      static_cast<VekIPGMConnectTool*>(VekOzmItfProtectedServices::QueryInterface(
          new VekTritangentFilletTool(configuration), IID_VekIPGMConnectTool, VekOzmItfDelete)));
  return Create(factory, configuration, surface1, side1, surface2, side2, surface3, side3, tool.get(), skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          int side1, const VekSurface* surface2, int side2, const VekCurve* curve,
                          VekIPGMConnectTool* tool, VekSkillValue skill) {
  // The curve comes last, as the third support, with orientation 1.
  return Create(factory, configuration, surface1, side1, surface2, side2, curve, 1, tool, skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
                          int side, const VekCurve* curve1, const VekCurve* curve2, VekIPGMConnectTool* tool,
                          VekSkillValue skill) {
  // Here the surface is the first support and the curves follow, both with orientation 0. The next
  // form differs: it has no side for the surface and gives 1 to all three.
  return Create(factory, configuration, surface, side, curve1, 0, curve2, 0, tool, skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
                          const VekCurve* curve1, const VekCurve* curve2, VekIPGMConnectTool* tool,
                          VekSkillValue skill) {
  return Create(factory, configuration, surface, 1, curve1, 1, curve2, 1, tool, skill);
}

// --- Drafts on both sides

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
                          const VekPCurve* curve1a, short orientation1a, short side1a, const VekPCurve* curve1b,
                          short orientation1b, short side1b, unsigned char inOrder1, const VekEdgeCurve* edge2,
                          const VekPCurve* curve2a, short orientation2a, short side2a, const VekPCurve* curve2b,
                          short orientation2b, short side2b, unsigned char inOrder2, const VekSurface* surface,
                          VekIPGMConnectTool* tool, VekSkillValue skill) {
  // Reports missing supports or a missing tool as the template does, but is written out because
  // this form also needs the edges with their faces.
  if (VekReportMissing(factory, edge1, edge2, surface, tool)) return nullptr;
  // All four faces are marked as covered, so the sides given by the caller survive MakeFace. The
  // array is not const because the faces may still change places.
  VekConnectEdge edges[2] = {
      {const_cast<VekEdgeCurve*>(edge1),
       {MakeFace(curve1a, orientation1a, side1a, 1), MakeFace(curve1b, orientation1b, side1b, 1)}},
      {const_cast<VekEdgeCurve*>(edge2),
       {MakeFace(curve2a, orientation2a, side2a, 1), MakeFace(curve2b, orientation2b, side2b, 1)}}};
  // Faces are exchanged as a whole, so curve, orientation and side stay together: with inOrder1
  // equal to 0, face b becomes entry 0 and face a entry 1. Each edge is put in order by its own
  // flag.
  if (!inOrder1) std::swap(edges[0].faces[0], edges[0].faces[1]);
  if (!inOrder2) std::swap(edges[1].faces[0], edges[1].faces[1]);
  // Edges count as curves here and get orientation 0, as the orientations stand with their faces.
  // Entries 0 and 1 match those of `edges`; the surface is the third support and has no entry
  // there.
  const VekConnectSupport supports[3] = {MakeSupport(edge1, 0), MakeSupport(edge2, 0), MakeSupport(surface, 1)};
  return VekFinishOperator(new VekConnectThreeCx2(factory, configuration, supports, edges, tool), skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          const VekSurface* surface2, const VekSurface* common, VekIPGMConnectTool* tool, int side1,
                          int side2, VekSkillValue skill) {
  // The common surface becomes the third support, with side 1. In this form the sides follow the
  // tool, so they must be moved next to their surfaces here.
  return Create(factory, configuration, surface1, side1, surface2, side2, common, 1, tool, skill);
}

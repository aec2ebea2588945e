#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekLists.h"

class VekChordalFilletTool;
class VekConnect;
class VekConnectSphereReconverge;
class VekConnectStartHomotopy;
class VekConnectStartInPlaneBase;
class VekConnectTool;
class VekConstantFilletTool;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekDraftCrv;
class VekDraftCrvCutOnC1Discontinuities;
class VekDraftSurfaceComputer;
class VekDistanceTool;
class VekEdgeCurve;
class VekGeoFactory;
class VekIPGMConnectTool;
class VekIPGMSurTo2DGlobalMapping;
class VekLaw;
class VekMathAxis;
class VekMathDirection;
class VekMathFunctionXY;
class VekMathPoint;
class VekOzmStream;
class VekPCurve;
class VekParallelConnectTool;
class VekPoint;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurParam;
class VekSurTo2DGlobalCompositionMapping;
class VekSurTo2DGlobalMapping;
class VekSurTo2DGlobalPlanarMapping;
class VekSurface;
class VekTriTangentFilletInit;
class VekTritangentFilletTool;
class VekVariableFilletTool;

// These functions create blends. The tool defines the kind of blend, and must outlive the operator. The functions take
// its interface, which the caller releases after the call. This rounds the edge between two planes of a model:
//
//   #include <VekGeoFactory.h>
//   #include <VekIPGMConnectTool.h>
//   #include <VekOzmItfProtectedServices.h>
//   #include <VekPlane.h>
//   #include <VekSoftwareConfiguration.h>
//   #include <pelmora/blend/VekConnect.h>
//   #include <pelmora/blend/VekConnectPieceCx2.h>
//   #include <pelmora/blend/VekConstantFilletTool.h>
//   #include <pelmora/factories/BlendFactories.h>
//
//   VekPlane* const plate = model->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0));
//   VekPlane* const wall = model->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(0, 1, 0), VekMathPoint(0, 0, 1));
//   plate->SetLimits(VekSurLimits(0, 0, 50, 100, plate->GetParamReference()));  // as wide as the model before
//   wall->SetLimits(VekSurLimits(0, 0, 100, 50, wall->GetParamReference()));
//
//   VekConstantFilletTool fillet(rules, radius);
//   auto* const tool = static_cast<VekIPGMConnectTool*>(
//       VekOzmItfProtectedServices::QueryInterface(&fillet, IID_VekIPGMConnectTool, VekOzmItfKeep));
//   const std::unique_ptr<VekConnect> blend(CreateConnect(model, rules, wall, 1, plate, 1, tool, VekSkillRunNow));
//   tool->Release();
//   for (blend->Beginning(); blend->Next();) {
//     VekCrvParam start, end;
//     int orientation, status = 0;
//     VekSurface* surface = nullptr;
//     blend->GetPiece()->GetSupportCurveLimits(start, end, orientation, 0);
//     blend->GetPiece()->CreateSurface(surface, status, start, end, 0, 0, nullptr);  // it belongs to the model
//   }
//
// The surfaces are the supports 0 and 1 of the blend. Both calls in the loop take the number of one on which the
// contact is a curve. A ball as wide as a hole touches its floor at one point only: then GetGuide of the piece returns
// null for the floor, and the number of the hole must be passed.
//
// The caller deletes the operator. With VekSkillRunNow it has run; an error of that run is passed on. The integer after
// a surface is the side of the blend: 1 where the normal points, -1 behind. A null input gives null. A blend that does
// not fit, or is asked for on the wrong side, has no pieces. Where a ball is too wide for a bend, the piece reports it:
// take the form of VekConnectPieceCx2::TwistedSurface that gives the zones.

// Each tool suits certain supports; others raise VekGeoOpeInternError:
//
//   two surfaces                constant, chordal, variable and R1R2 fillets, chamfers
//   three surfaces              VekTritangentFilletTool, VekDraftBothSidesTool
//   an edge and a surface       constant and variable fillets, where a ball rolls along the edge; fillets and chamfers
//                               that end on it (VekHoldCurve...Tool, VekChamferTool); VekParallelConnectTool
//   two edges                   VekConstantFilletTool, VekHoldCurveCircleFilletTool
//   two edges and a surface     VekDraftBothSidesTool
//   a surface and two curves    VekSweepCircleTool, VekVariableSweepCircleTool, VekSweepSegmentTool
//   two surfaces and a curve    VekSweepSegmentTool
//   a point and a surface       VekConstantFilletTool, VekEuclidianCornerTool

// Between two planes, or a plane and an upright cylinder, a blend is as long as the longer plane, or goes round the
// whole cylinder, and is trimmed later with the supports. With `genericOnly` it ends where a support ends, like all
// other blends.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekSurface* surface1, int side1, const VekSurface* surface2, int side2,
                                         VekIPGMConnectTool* tool, VekSkillValue skill, unsigned char genericOnly = 0);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekSurface* surface1, const VekSurface* surface2,
                                         VekIPGMConnectTool* tool, VekSkillValue skill);
// Fillets that touch three surfaces. The second one is the middle one: the top of a rib, between its walls.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekSurface* surface1, int side1, const VekSurface* surface2, int side2,
                                         const VekSurface* surface3, int side3, VekIPGMConnectTool* tool,
                                         VekSkillValue skill);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekSurface* surface1, int side1, const VekSurface* surface2, int side2,
                                         const VekSurface* surface3, int side3, VekSkillValue skill);
// Drafts that touch the first two surfaces and meet on the third one.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekSurface* surface1, const VekSurface* surface2,
                                         const VekSurface* common, VekIPGMConnectTool* tool, int side1, int side2,
                                         VekSkillValue skill);
// A curve, with its orientation, and a surface. With a VekParallelConnectTool, the contacts on the surface are the
// parallels of the curve.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekCurve* curve, int orientation, const VekSurface* surface, int side,
                                         VekIPGMConnectTool* tool, VekSkillValue skill);
// An edge and a surface. The edge comes with its curve on the face that the blend follows, and with its orientation.
// Intersections give edges; VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve makes one
// of any curve.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekEdgeCurve* edge, const VekPCurve* curve, int orientation,
                                         const VekSurface* surface, int side, VekIPGMConnectTool* tool,
                                         VekSkillValue skill);
// An edge along which a ball rolls, with its faces as for two edges below, and a surface.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekEdgeCurve* edge, const VekPCurve* curve1, int orientation1,
                                         const VekPCurve* curve2, int orientation2, const VekSurface* surface, int side,
                                         VekIPGMConnectTool* tool, VekSkillValue skill);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekEdgeCurve* edge, const VekPCurve* curve1, int orientation1, int side1,
                                         const VekPCurve* curve2, int orientation2, int side2,
                                         const VekSurface* surface, int side, VekIPGMConnectTool* tool,
                                         VekSkillValue skill);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekEdgeCurve* edge, const VekPCurve* curve1, int orientation1, int side1,
                                         const VekPCurve* curve2, int orientation2, int side2, unsigned char isCovered,
                                         const VekSurface* surface, int side, VekIPGMConnectTool* tool,
                                         VekSkillValue skill);
// Sweeps: their sections lie in the normal planes of the last curve, and touch the surfaces. They lead from one to the
// other, and are then always straight (VekSweepSegmentTool), or to the first curve. A closed last curve should be the
// first one, too: its normal planes meet another one on both sides, and each gives sections. The flanks of a screw
// thread stand on its core at an angle: approximate a formula for them, as examples/hose_past_an_exhaust.cpp does.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekSurface* surface1, int side1, const VekSurface* surface2, int side2,
                                         const VekCurve* curve, VekIPGMConnectTool* tool, VekSkillValue skill);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekSurface* surface, int side, const VekCurve* curve1,
                                         const VekCurve* curve2, VekIPGMConnectTool* tool, VekSkillValue skill);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekSurface* surface, const VekCurve* curve1, const VekCurve* curve2,
                                         VekIPGMConnectTool* tool, VekSkillValue skill);
// Two edges, each with its curves on up to two faces, which may be null: the curve, the orientation of the face's
// surface, and the side of the edge on which the ball shall lie, seen along the edge with the other support below it: 1
// left, -1 right, 0 any. The last flag of an edge, 0 by default, is whether the sides count.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekEdgeCurve* edge1, const VekPCurve* curve1a, int orientation1a,
                                         int side1a, const VekPCurve* curve1b, int orientation1b, int side1b,
                                         const VekEdgeCurve* edge2, const VekPCurve* curve2a, int orientation2a,
                                         int side2a, const VekPCurve* curve2b, int orientation2b, int side2b,
                                         VekIPGMConnectTool* tool, VekSkillValue skill);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekEdgeCurve* edge1, const VekPCurve* curve1a, int orientation1a,
                                         int side1a, const VekPCurve* curve1b, int orientation1b, int side1b,
                                         unsigned char isCovered1, const VekEdgeCurve* edge2, const VekPCurve* curve2a,
                                         int orientation2a, int side2a, const VekPCurve* curve2b, int orientation2b,
                                         int side2b, unsigned char isCovered2, VekIPGMConnectTool* tool,
                                         VekSkillValue skill);
// The first edge with one curve. Its face counts only when that edge holds the blend: its orientation is then the
// blend's side.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekEdgeCurve* edge1, const VekPCurve* curve1, int orientation1,
                                         const VekEdgeCurve* edge2, const VekPCurve* curve2a, short orientation2a,
                                         short side2a, const VekPCurve* curve2b, short orientation2b, short side2b,
                                         unsigned char isCovered2, VekIPGMConnectTool* tool, VekSkillValue skill);
// Two edges whose drafts meet on the surface. The first face of an edge (the second one when its flag is 0) determines
// the side on which the draft leaves; without a face both sides count, and between rings other drafts may be told when
// the edges are exchanged.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekEdgeCurve* edge1, const VekPCurve* curve1a, short orientation1a,
                                         short side1a, const VekPCurve* curve1b, short orientation1b, short side1b,
                                         unsigned char inOrder1, const VekEdgeCurve* edge2, const VekPCurve* curve2a,
                                         short orientation2a, short side2a, const VekPCurve* curve2b,
                                         short orientation2b, short side2b, unsigned char inOrder2,
                                         const VekSurface* surface, VekIPGMConnectTool* tool, VekSkillValue skill);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekPoint* point, const VekSurface* surface, int side,
                                         VekIPGMConnectTool* tool, VekSkillValue skill);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekPoint* point, const VekSurface* surface, int side,
                                         VekIPGMConnectTool* tool, VekListPtrVekSurface& unusedSurfaces,
                                         VekListPtrVekSurParam& unusedParams, VekSkillValue skill);

// Finds where two fillets of one tool meet on a support that they share. The operator is unrun; see its class.
PELMORA_EXPORT VekConnectSphereReconverge* CreateVekConnectSphereReconverge(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1, int side1,
    const VekSurLimits& limits1, const VekSurParam& start1, const VekSurface* surface2, int side2,
    const VekSurLimits& limits2, const VekSurParam& start2, const VekSurface* surface3, int side3,
    const VekSurLimits& limits3, const VekSurParam& start3, VekConstantFilletTool* tool);

// Finds the start of a blend beside an edge; see the class. It runs at once with VekSkillRunNow.
PELMORA_EXPORT VekConnectStartHomotopy* CreateConnectStart(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* edge1, const VekCrvParam& place1,
    int side1, const VekSurLimits& limits1, const VekPCurve* edge2, const VekCrvParam& place2, int side2,
    const VekSurLimits& limits2, const VekConnectTool* tool, VekSkillValue skill, const double* directions = nullptr);

// Finds the start of a fillet between three surfaces, beside two edges; see the class. It runs at once with
// VekSkillRunNow.
PELMORA_EXPORT VekTriTangentFilletInit* CreateConnectTriTangent(VekGeoFactory* factory,
                                                                const VekPCurve* const* edges /*4*/,
                                                                const VekCrvParam* places /*4*/,
                                                                const VekSurLimits* limits /*3*/,
                                                                const int* sides /*3*/, VekSkillValue skill);

// These operators find a single section of a blend; see the class. They are returned unrun. The first functions take
// for each support a p-curve, a place on it, the side of the support, a sense (ignored), and limits. A variable fillet
// has the spine of its tool, which `spine`, unless null, limits.
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateConnectStartInPlane(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1, const VekCrvParam& place1,
    int side1, int sense1, const VekSurLimits& limits1, VekPCurve* edge2, const VekCrvParam& place2, int side2,
    int sense2, const VekSurLimits& limits2, const VekConnectTool* tool);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateConnectStartInPlane(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1, const VekCrvParam& place1,
    int side1, int sense1, const VekSurLimits& limits1, VekPCurve* edge2, const VekCrvParam& place2, int side2,
    int sense2, const VekSurLimits& limits2, VekIPGMConnectTool* tool);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateConstantConnectStartInPlane(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1, const VekCrvParam& place1,
    int side1, int sense1, const VekSurLimits& limits1, VekPCurve* edge2, const VekCrvParam& place2, int side2,
    int sense2, const VekSurLimits& limits2, const VekConstantFilletTool* tool);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateChordalConnectStartInPlane(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1, const VekCrvParam& place1,
    int side1, int sense1, const VekSurLimits& limits1, VekPCurve* edge2, const VekCrvParam& place2, int side2,
    int sense2, const VekSurLimits& limits2, const VekChordalFilletTool* tool);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateVariableConnectStartInPlane(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1, const VekCrvParam& place1,
    int side1, int sense1, const VekSurLimits& limits1, VekPCurve* edge2, const VekCrvParam& place2, int side2,
    int sense2, const VekSurLimits& limits2, const VekVariableFilletTool* tool, VekCurve* spine);
// These functions find the section in the plane through a place.
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateConstantConnectStartInPlane3D(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface1, int side1,
    VekSurface* surface2, int side2, const VekMathPoint& place, const VekConstantFilletTool* tool);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateChordalConnectStartInPlane3D(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface1, int side1,
    VekSurface* surface2, int side2, const VekMathPoint& place, const VekChordalFilletTool* tool);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateVariableConnectStartInPlane3D(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface1, int side1,
    VekSurface* surface2, int side2, const VekMathPoint& place, const VekVariableFilletTool* tool, VekCurve* spine);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateTritangentConnectStartInPlane3D(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface1, int side1,
    VekSurface* surface2, int side2, VekSurface* surface3, int side3, const VekMathPoint& place,
    const VekTritangentFilletTool* tool);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateTritangentConnectStartInPlane3D(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface1, int side1,
    const VekSurLimits& limits1, VekSurface* surface2, int side2, const VekSurLimits& limits2, VekSurface* surface3,
    int side3, const VekSurLimits& limits3, const VekMathPoint& place, const VekTritangentFilletTool* tool);

// Finds where a draft can be built along a profile; see the class. The lengths are signed: the first is not positive,
// the second not negative, else VekGeoOpInError is raised. Angles, also those of a law, are in degrees. Null limits
// stand for the profile's own. The list of parameters is ignored.
PELMORA_EXPORT VekDraftCrv* VekCreateDraftCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                              VekCurve* profile, const VekMathDirection& pulling, double angle,
                                              double length1, double length2, const VekCrvLimits* limits,
                                              const VekListPtrVekCrvParam* unused, VekSkillValue skill);
// The angle is measured to the normal of a support, on which the edge has a curve; `orientation` 0 reverses that
// normal. For a varying angle, `mapping` turns the parameter of the profile into that of the law `angle`.
PELMORA_EXPORT VekDraftCrv* VekCreateVarDraftCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekCurve* profile, const VekCrvLimits& limits, VekPCurve* onSupport,
                                                 VekEdgeCurve* edge, const VekMathDirection& pulling, double angle,
                                                 double length1, double length2, unsigned char orientation,
                                                 VekSkillValue skill);
PELMORA_EXPORT VekDraftCrv* VekCreateVarDraftCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekCurve* profile, const VekCrvLimits& limits, VekPCurve* onSupport,
                                                 VekEdgeCurve* edge, const VekMathDirection& pulling,
                                                 const VekLaw* angle, const VekLaw* mapping, double length1,
                                                 double length2, unsigned char orientation, VekSkillValue skill);
// Returned unrun. Searches the second p-curve for kinks within the limits of the edge; ignores other arguments.
PELMORA_EXPORT VekDraftCrvCutOnC1Discontinuities* CreateDraftCrvCutOnC1Discontinuities(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
    const VekCrvLimits& limits, const VekPCurve* unusedCurve, const VekLaw* unusedAngle, const VekLaw* unusedMapping,
    const VekMathDirection& unusedPulling, const VekPCurve* curve, double unusedLength1, double unusedLength2,
    short unusedOrientation);

// Creates the tool of a parallel at the distances of the distance tool. The caller owns it.
PELMORA_EXPORT VekParallelConnectTool* VekCreateParallelConnectTool(VekSoftwareConfiguration* configuration,
                                                                    VekDistanceTool* distance, VekLaw* mapping,
                                                                    unsigned char planarBody);

// Mappings of surfaces onto a plane; see the classes. RemoveMapping deletes one and nulls the pointer.
PELMORA_EXPORT VekSurTo2DGlobalPlanarMapping* CreatePlanarMapping(VekGeoFactory* factory, const VekMathAxis& axis);
PELMORA_EXPORT VekSurTo2DGlobalPlanarMapping* VekCreatePlanarMapping(VekGeoFactory* factory,
                                                                     VekSoftwareConfiguration* configuration,
                                                                     const VekMathAxis& axis);
PELMORA_EXPORT VekSurTo2DGlobalCompositionMapping* CreateCompositionMapping(
    VekGeoFactory* factory, const VekSurTo2DGlobalMapping* first, const VekMathFunctionXY* forwardX,
    const VekMathFunctionXY* forwardY, const VekMathFunctionXY* backX, const VekMathFunctionXY* backY);
PELMORA_EXPORT VekSurTo2DGlobalCompositionMapping* CreateCompositionMapping(
    VekGeoFactory* factory, VekIPGMSurTo2DGlobalMapping* first, const VekMathFunctionXY* forwardX,
    const VekMathFunctionXY* forwardY, const VekMathFunctionXY* backX, const VekMathFunctionXY* backY);
PELMORA_EXPORT VekSurTo2DGlobalCompositionMapping* VekCreateCompositionMapping(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurTo2DGlobalMapping* first,
    const VekMathFunctionXY* forwardX, const VekMathFunctionXY* forwardY, const VekMathFunctionXY* backX,
    const VekMathFunctionXY* backY);
// Reads a planar mapping from its record; null when the version of the record is unknown.
PELMORA_EXPORT void VekReadSurTo2DGlobalPlannarMapping(VekOzmStream& stream, VekGeoFactory* factory,
                                                       VekSurTo2DGlobalMapping*& result);
PELMORA_EXPORT void RemoveMapping(VekSurTo2DGlobalPlanarMapping*& mapping);
PELMORA_EXPORT void RemoveMapping(VekSurTo2DGlobalCompositionMapping*& mapping);

// Makes the draft surface over a profile; see the class. `angle`: in degrees, from the pulling direction; what rises
// along that direction leans to the left of the profile, or to its right when the angle is negative. Heights count
// against the direction: -50 and 0 for a wall that rises from its profile, and is 50 long. `side`: 1 when the chain of
// profiles runs along this one, -1 against it. The computer joins neighbours at once with VekSkillRunNow. Bad heights
// or sides raise VekGeoOpInError.
PELMORA_EXPORT VekDraftSurfaceComputer* CreateDraftSurfaceComputer(
    VekGeoFactory* factory, VekCurve* profile, int side, const VekMathDirection& pulling, double angle, double height1,
    double height2, const VekCrvLimits* limits, const VekListPtrVekCrvParam* critical, VekSkillValue skill,
    VekSoftwareConfiguration* configuration);
// With a varying angle, in degrees: see VekCreateVarDraftCrv. Without `mapping`, the law takes the profile's parameter.
PELMORA_EXPORT VekDraftSurfaceComputer* VekCreateVarDraftSurfaceComputer(
    VekGeoFactory* factory, VekCurve* profile, int side, const VekCrvLimits& limits, VekPCurve* onSupport,
    VekEdgeCurve* edge, const VekMathDirection& pulling, const VekLaw* angle, const VekLaw* mapping, double height1,
    double height2, unsigned char orientation, const VekListPtrVekCrvParam* critical, VekSkillValue skill,
    VekSoftwareConfiguration* configuration);

// Both delete the operator and set the pointer to null.
PELMORA_EXPORT void Remove(VekDraftCrv*& op);
PELMORA_EXPORT void Remove(VekDraftSurfaceComputer*& computer);

// Returns the number of processes that a host wants for its fillets: the environment variable JYT_MULTIPROC_FILLET as
// it was at the first call, or 0 without it. Only hosts use it.
PELMORA_EXPORT int GetMultiProcEnv();

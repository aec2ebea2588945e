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
// its interface, which the caller releases after the call:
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
//     blend->GetPiece()->CreateSurface(surface, status, start, end, 0, 0, nullptr);
//   }
//
// Both calls take the number of a support on which the contact is a curve. A ball as wide as a hole touches its floor
// at one point only: then GetGuide of the piece returns null for the floor, and the number of the hole must be passed.
//
// The caller deletes the operator. With VekSkillRunNow it has run; an error of that run is passed on. The integer after
// a surface is the side of the blend: 1 where the normal points, -1 behind. A null input gives null. A blend that does
// not fit has no pieces; where a ball is too wide for a bend, the piece reports it
// (VekConnectPieceCx2::TwistedSurface).

// Between two planes, or a plane and an upright cylinder, a blend is as long as the longer plane, or goes round the
// whole cylinder, and is trimmed later with the supports. With `genericOnly` it ends where a support ends, like all
// other blends.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, int,
                                         const VekSurface*, int, VekIPGMConnectTool*, VekSkillValue,
                                         unsigned char genericOnly = 0);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                         const VekSurface*, VekIPGMConnectTool*, VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, int,
                                         const VekSurface*, int, const VekSurface*, int, VekIPGMConnectTool*,
                                         VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, int,
                                         const VekSurface*, int, const VekSurface*, int, VekSkillValue);
// Drafts that touch the first two surfaces and meet on the third one.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                         const VekSurface*, const VekSurface*, VekIPGMConnectTool*, int side1,
                                         int side2, VekSkillValue);
// A curve, with its orientation, and a surface.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*, int,
                                         const VekSurface*, int, VekIPGMConnectTool*, VekSkillValue);
// An edge and a surface. The edge comes with its curve on the face that the blend follows, and with its orientation.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, int, const VekSurface*, int, VekIPGMConnectTool*,
                                         VekSkillValue);
// An edge along which a ball rolls, with its faces as for two edges below, and a surface.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, int, const VekPCurve*, int, const VekSurface*, int,
                                         VekIPGMConnectTool*, VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, int, int, const VekPCurve*, int, int, const VekSurface*, int,
                                         VekIPGMConnectTool*, VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, int, int, const VekPCurve*, int, int, unsigned char,
                                         const VekSurface*, int, VekIPGMConnectTool*, VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, int,
                                         const VekSurface*, int, const VekCurve*, VekIPGMConnectTool*, VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, int,
                                         const VekCurve*, const VekCurve*, VekIPGMConnectTool*, VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, const VekCurve*,
                                         const VekCurve*, VekIPGMConnectTool*, VekSkillValue);
// Two edges, each with its curves on up to two faces, which may be null: the curve, the orientation of the face's
// surface, and the side of the edge on which the ball shall lie (+1, -1; 0: on any). The last flag of an edge, 0 by
// default, is whether the sides count.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, int, int, const VekPCurve*, int, int, const VekEdgeCurve*,
                                         const VekPCurve*, int, int, const VekPCurve*, int, int, VekIPGMConnectTool*,
                                         VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, int, int, const VekPCurve*, int, int, unsigned char,
                                         const VekEdgeCurve*, const VekPCurve*, int, int, const VekPCurve*, int, int,
                                         unsigned char, VekIPGMConnectTool*, VekSkillValue);
// The first edge with one curve. Its face counts only when that edge holds the blend: its orientation is then the
// blend's side.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, int, const VekEdgeCurve*, const VekPCurve*, short, short,
                                         const VekPCurve*, short, short, unsigned char, VekIPGMConnectTool*,
                                         VekSkillValue);
// Two edges whose drafts meet on the surface. The first face of an edge (the second one when its flag is 0) determines
// the side on which the draft leaves; without a face both sides count.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, short, short, const VekPCurve*, short, short, unsigned char,
                                         const VekEdgeCurve*, const VekPCurve*, short, short, const VekPCurve*, short,
                                         short, unsigned char, const VekSurface*, VekIPGMConnectTool*, VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekPoint*, const VekSurface*,
                                         int, VekIPGMConnectTool*, VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekPoint*, const VekSurface*,
                                         int, VekIPGMConnectTool*, VekListPtrVekSurface&, VekListPtrVekSurParam&,
                                         VekSkillValue);

// Finds where two fillets of one tool meet on a support that they share. The operator is unrun; see its class.
PELMORA_EXPORT VekConnectSphereReconverge* CreateVekConnectSphereReconverge(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                            const VekSurface*, int, const VekSurLimits&,
                                                                            const VekSurParam&, const VekSurface*, int,
                                                                            const VekSurLimits&, const VekSurParam&,
                                                                            const VekSurface*, int, const VekSurLimits&,
                                                                            const VekSurParam&, VekConstantFilletTool*);

// Finds the start of a blend beside an edge; see the class. It runs at once with VekSkillRunNow.
PELMORA_EXPORT VekConnectStartHomotopy* CreateConnectStart(VekGeoFactory*, VekSoftwareConfiguration*, const VekPCurve*,
                                                           const VekCrvParam&, int, const VekSurLimits&,
                                                           const VekPCurve*, const VekCrvParam&, int,
                                                           const VekSurLimits&, const VekConnectTool*, VekSkillValue,
                                                           const double* directions = nullptr);

// Finds the start of a fillet between three surfaces, beside two edges; see the class. It runs at once with
// VekSkillRunNow.
PELMORA_EXPORT VekTriTangentFilletInit* CreateConnectTriTangent(VekGeoFactory*, const VekPCurve* const* edges /*4*/,
                                                                const VekCrvParam* places /*4*/,
                                                                const VekSurLimits* limits /*3*/,
                                                                const int* sides /*3*/, VekSkillValue);

// These operators find a single section of a blend; see the class. They are returned unrun. The first functions take
// for each support a p-curve, a place on it, the side of the support, a sense (ignored), and limits. A variable fillet
// has the spine of its tool, which `spine`, unless null, limits.
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateConnectStartInPlane(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                     VekPCurve*, const VekCrvParam&, int, int,
                                                                     const VekSurLimits&, VekPCurve*,
                                                                     const VekCrvParam&, int, int, const VekSurLimits&,
                                                                     const VekConnectTool*);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateConnectStartInPlane(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                     VekPCurve*, const VekCrvParam&, int, int,
                                                                     const VekSurLimits&, VekPCurve*,
                                                                     const VekCrvParam&, int, int, const VekSurLimits&,
                                                                     VekIPGMConnectTool*);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateConstantConnectStartInPlane(
    VekGeoFactory*, VekSoftwareConfiguration*, VekPCurve*, const VekCrvParam&, int, int, const VekSurLimits&,
    VekPCurve*, const VekCrvParam&, int, int, const VekSurLimits&, const VekConstantFilletTool*);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateChordalConnectStartInPlane(
    VekGeoFactory*, VekSoftwareConfiguration*, VekPCurve*, const VekCrvParam&, int, int, const VekSurLimits&,
    VekPCurve*, const VekCrvParam&, int, int, const VekSurLimits&, const VekChordalFilletTool*);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateVariableConnectStartInPlane(
    VekGeoFactory*, VekSoftwareConfiguration*, VekPCurve*, const VekCrvParam&, int, int, const VekSurLimits&,
    VekPCurve*, const VekCrvParam&, int, int, const VekSurLimits&, const VekVariableFilletTool*, VekCurve* spine);
// These functions find the section in the plane through a place.
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateConstantConnectStartInPlane3D(VekGeoFactory*,
                                                                               VekSoftwareConfiguration*, VekSurface*,
                                                                               int, VekSurface*, int,
                                                                               const VekMathPoint&,
                                                                               const VekConstantFilletTool*);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateChordalConnectStartInPlane3D(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                              VekSurface*, int, VekSurface*, int,
                                                                              const VekMathPoint&,
                                                                              const VekChordalFilletTool*);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateVariableConnectStartInPlane3D(
    VekGeoFactory*, VekSoftwareConfiguration*, VekSurface*, int, VekSurface*, int, const VekMathPoint&,
    const VekVariableFilletTool*, VekCurve* spine);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateTritangentConnectStartInPlane3D(VekGeoFactory*,
                                                                                 VekSoftwareConfiguration*, VekSurface*,
                                                                                 int, VekSurface*, int, VekSurface*,
                                                                                 int, const VekMathPoint&,
                                                                                 const VekTritangentFilletTool*);
PELMORA_EXPORT VekConnectStartInPlaneBase* CreateTritangentConnectStartInPlane3D(
    VekGeoFactory*, VekSoftwareConfiguration*, VekSurface*, int, const VekSurLimits&, VekSurface*, int,
    const VekSurLimits&, VekSurface*, int, const VekSurLimits&, const VekMathPoint&, const VekTritangentFilletTool*);

// Finds where a draft can be built along a profile; see the class. The lengths are signed: the first is not positive,
// the second not negative, else VekGeoOpInError is raised. Angles are in degrees. Null limits stand for the profile's
// own. The list of parameters is ignored.
PELMORA_EXPORT VekDraftCrv* VekCreateDraftCrv(VekGeoFactory*, VekSoftwareConfiguration*, VekCurve* profile,
                                              const VekMathDirection& pulling, double angle, double length1,
                                              double length2, const VekCrvLimits*, const VekListPtrVekCrvParam*,
                                              VekSkillValue);
// The angle is measured to the normal of a support, on which the edge has a curve; `orientation` 0 reverses that
// normal. For a varying angle, `mapping` turns the parameter of the profile into that of the law `angle`.
PELMORA_EXPORT VekDraftCrv* VekCreateVarDraftCrv(VekGeoFactory*, VekSoftwareConfiguration*, VekCurve* profile,
                                                 const VekCrvLimits&, VekPCurve* onSupport, VekEdgeCurve*,
                                                 const VekMathDirection& pulling, double angle, double length1,
                                                 double length2, unsigned char orientation, VekSkillValue);
PELMORA_EXPORT VekDraftCrv* VekCreateVarDraftCrv(VekGeoFactory*, VekSoftwareConfiguration*, VekCurve* profile,
                                                 const VekCrvLimits&, VekPCurve* onSupport, VekEdgeCurve*,
                                                 const VekMathDirection& pulling, const VekLaw* angle,
                                                 const VekLaw* mapping, double length1, double length2,
                                                 unsigned char orientation, VekSkillValue);
// Returned unrun. Searches the second p-curve for kinks within the limits of the edge; ignores other arguments.
PELMORA_EXPORT VekDraftCrvCutOnC1Discontinuities* CreateDraftCrvCutOnC1Discontinuities(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekCrvLimits&, const VekPCurve*,
    const VekLaw*, const VekLaw*, const VekMathDirection&, const VekPCurve*, double, double, short);

// Creates the tool of a parallel at the distances of the distance tool. The caller owns it.
PELMORA_EXPORT VekParallelConnectTool* VekCreateParallelConnectTool(VekSoftwareConfiguration*, VekDistanceTool*,
                                                                    VekLaw* mapping, unsigned char planarBody);

// Mappings of surfaces onto a plane; see the classes. RemoveMapping deletes one and nulls the pointer.
PELMORA_EXPORT VekSurTo2DGlobalPlanarMapping* CreatePlanarMapping(VekGeoFactory*, const VekMathAxis&);
PELMORA_EXPORT VekSurTo2DGlobalPlanarMapping* VekCreatePlanarMapping(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                     const VekMathAxis&);
PELMORA_EXPORT VekSurTo2DGlobalCompositionMapping* CreateCompositionMapping(
    VekGeoFactory*, const VekSurTo2DGlobalMapping*, const VekMathFunctionXY*, const VekMathFunctionXY*,
    const VekMathFunctionXY*, const VekMathFunctionXY*);
PELMORA_EXPORT VekSurTo2DGlobalCompositionMapping* CreateCompositionMapping(
    VekGeoFactory*, VekIPGMSurTo2DGlobalMapping*, const VekMathFunctionXY*, const VekMathFunctionXY*,
    const VekMathFunctionXY*, const VekMathFunctionXY*);
PELMORA_EXPORT VekSurTo2DGlobalCompositionMapping* VekCreateCompositionMapping(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekSurTo2DGlobalMapping*, const VekMathFunctionXY*,
    const VekMathFunctionXY*, const VekMathFunctionXY*, const VekMathFunctionXY*);
// Reads a planar mapping from its record; null when the version of the record is unknown.
PELMORA_EXPORT void VekReadSurTo2DGlobalPlannarMapping(VekOzmStream&, VekGeoFactory*, VekSurTo2DGlobalMapping*&);
PELMORA_EXPORT void RemoveMapping(VekSurTo2DGlobalPlanarMapping*&);
PELMORA_EXPORT void RemoveMapping(VekSurTo2DGlobalCompositionMapping*&);

// Makes the draft surface over a profile; see the class. `angle`: in degrees. `side`: 1 when the chain of profiles runs
// along this one, -1 against it. The computer joins neighbours at once with VekSkillRunNow. Bad heights or sides raise
// VekGeoOpInError.
PELMORA_EXPORT VekDraftSurfaceComputer* CreateDraftSurfaceComputer(VekGeoFactory*, VekCurve* profile, int side,
                                                                   const VekMathDirection& pulling, double angle,
                                                                   double height1, double height2, const VekCrvLimits*,
                                                                   const VekListPtrVekCrvParam* critical, VekSkillValue,
                                                                   VekSoftwareConfiguration*);
// With a varying angle: see VekCreateVarDraftCrv. Without `mapping`, the law takes the profile's parameter.
PELMORA_EXPORT VekDraftSurfaceComputer* VekCreateVarDraftSurfaceComputer(
    VekGeoFactory*, VekCurve* profile, int side, const VekCrvLimits&, VekPCurve* onSupport, VekEdgeCurve*,
    const VekMathDirection& pulling, const VekLaw* angle, const VekLaw* mapping, double height1, double height2,
    unsigned char orientation, const VekListPtrVekCrvParam* critical, VekSkillValue, VekSoftwareConfiguration*);

// Both delete the operator and set the pointer to null.
PELMORA_EXPORT void Remove(VekDraftCrv*&);
PELMORA_EXPORT void Remove(VekDraftSurfaceComputer*&);

// Returns the number of processes that a host wants for its fillets: the environment variable JYT_MULTIPROC_FILLET as
// it was at the first call, or 0 without it. Only hosts use it.
PELMORA_EXPORT int GetMultiProcEnv();

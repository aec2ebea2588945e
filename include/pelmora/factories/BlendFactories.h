#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekLists.h"

class VekConnect;
class VekConnectSphereReconverge;
class VekConnectStartHomotopy;
class VekConnectTool;
class VekConstantFilletTool;
class VekCrvParam;
class VekCurve;
class VekDistanceTool;
class VekEdgeCurve;
class VekGeoFactory;
class VekIPGMConnectTool;
class VekLaw;
class VekMathAxis;
class VekMathFunctionXY;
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

// Makers of blends, one for each combination of supports. The tool says which blend is wanted.
//
// The caller owns what it gets, unrun unless the skill value says VekSkillRunNow; an error of that run comes to the
// caller, and no operator is left behind. The integer after a surface is the side on which the blend lies: +1 where the
// normal points to, -1 behind. Null, with a null fault, when something is missing.

// genericOnly: no short cut for planes and cylinders.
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
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                         const VekSurface*, const VekSurface*, VekIPGMConnectTool*, int, int,
                                         VekSkillValue);
// A curve, with its orientation, and a surface.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*, int,
                                         const VekSurface*, int, VekIPGMConnectTool*, VekSkillValue);
// An edge, with its curve on the face to which the blend keeps and its orientation, and a surface.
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
// default, tells whether the sides count.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, int, int, const VekPCurve*, int, int, const VekEdgeCurve*,
                                         const VekPCurve*, int, int, const VekPCurve*, int, int, VekIPGMConnectTool*,
                                         VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, int, int, const VekPCurve*, int, int, unsigned char,
                                         const VekEdgeCurve*, const VekPCurve*, int, int, const VekPCurve*, int, int,
                                         unsigned char, VekIPGMConnectTool*, VekSkillValue);
// The first edge with one curve, whose face and side don't count.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, int, const VekEdgeCurve*, const VekPCurve*, short, short,
                                         const VekPCurve*, short, short, unsigned char, VekIPGMConnectTool*,
                                         VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, short, short, const VekPCurve*, short, short, unsigned char,
                                         const VekEdgeCurve*, const VekPCurve*, short, short, const VekPCurve*, short,
                                         short, unsigned char, const VekSurface*, VekIPGMConnectTool*, VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekPoint*, const VekSurface*,
                                         int, VekIPGMConnectTool*, VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekPoint*, const VekSurface*,
                                         int, VekIPGMConnectTool*, VekListPtrVekSurface&, VekListPtrVekSurParam&,
                                         VekSkillValue);

// Where two fillets of one tool meet on a support that they share, unrun; see the operator.
PELMORA_EXPORT VekConnectSphereReconverge* CreateVekConnectSphereReconverge(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                            VekSurface*, int, const VekSurLimits&,
                                                                            const VekSurParam&, VekSurface*, int,
                                                                            const VekSurLimits&, const VekSurParam&,
                                                                            VekSurface*, int, const VekSurLimits&,
                                                                            const VekSurParam&, VekConstantFilletTool*);

// The start of a blend beside an edge; see the class. It runs at once with VekSkillRunNow.
PELMORA_EXPORT VekConnectStartHomotopy* CreateConnectStart(VekGeoFactory*, VekSoftwareConfiguration*, VekPCurve*,
                                                           const VekCrvParam&, int, const VekSurLimits&, VekPCurve*,
                                                           const VekCrvParam&, int, const VekSurLimits&,
                                                           const VekConnectTool*, VekSkillValue,
                                                           const double* directions = nullptr);

// The tool of a parallel at the distances of the distance tool; the caller's.
PELMORA_EXPORT VekParallelConnectTool* VekCreateParallelConnectTool(VekSoftwareConfiguration*, VekDistanceTool*,
                                                                    VekLaw* mapping, unsigned char planarBody);

// Mappings of surfaces onto a plane; see the classes. RemoveMapping deletes one and forgets it.
PELMORA_EXPORT VekSurTo2DGlobalPlanarMapping* CreatePlanarMapping(VekGeoFactory*, const VekMathAxis&);
PELMORA_EXPORT VekSurTo2DGlobalPlanarMapping* VekCreatePlanarMapping(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                     const VekMathAxis&);
PELMORA_EXPORT VekSurTo2DGlobalCompositionMapping* CreateCompositionMapping(
    VekGeoFactory*, const VekSurTo2DGlobalMapping*, const VekMathFunctionXY*, const VekMathFunctionXY*,
    const VekMathFunctionXY*, const VekMathFunctionXY*);
PELMORA_EXPORT VekSurTo2DGlobalCompositionMapping* VekCreateCompositionMapping(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekSurTo2DGlobalMapping*, const VekMathFunctionXY*,
    const VekMathFunctionXY*, const VekMathFunctionXY*, const VekMathFunctionXY*);
PELMORA_EXPORT void RemoveMapping(VekSurTo2DGlobalPlanarMapping*&);
PELMORA_EXPORT void RemoveMapping(VekSurTo2DGlobalCompositionMapping*&);

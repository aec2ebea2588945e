#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekLists.h"

class VekConnect;
class VekConnectSphereReconverge;
class VekConnectStartHomotopy;
class VekConnectTool;
class VekConstantFilletTool;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekDraftCrv;
class VekDraftCrvCutOnC1Discontinuities;
class VekDraftSurfaceComputer;
class VekEdgeCurve;
class VekGeoFactory;
class VekIPGMConnectTool;
class VekLaw;
class VekMathDirection;
class VekPCurve;
class VekPoint;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurParam;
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
// Drafts that touch the first two surfaces and meet on the third one.
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                         const VekSurface*, const VekSurface*, VekIPGMConnectTool*, int side1,
                                         int side2, VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*, int,
                                         const VekSurface*, int, VekIPGMConnectTool*, VekSkillValue);
PELMORA_EXPORT VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                         const VekPCurve*, int, const VekSurface*, int, VekIPGMConnectTool*,
                                         VekSkillValue);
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
// Two edges whose drafts meet on the surface. The first face of an edge, the second one when its flag is 0, tells to
// which side the draft leaves; without a face both count.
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

// Where a draft can be built along a profile; see the operator. The lengths are signed: the first is not positive, the
// second not negative, else VekGeoOpInError is raised. Angles are in degrees. Without limits the profile's own count;
// the list of parameters changes nothing.
PELMORA_EXPORT VekDraftCrv* VekCreateDraftCrv(VekGeoFactory*, VekSoftwareConfiguration*, VekCurve* profile,
                                              const VekMathDirection& pulling, double angle, double length1,
                                              double length2, const VekCrvLimits*, const VekListPtrVekCrvParam*,
                                              VekSkillValue);
// With the angle to the normal of a support, on which the edge has a curve; orientation 0 turns the normal. An angle
// that varies is the first law at the parameter that the second one gives for the profile's.
PELMORA_EXPORT VekDraftCrv* VekCreateVarDraftCrv(VekGeoFactory*, VekSoftwareConfiguration*, VekCurve* profile,
                                                 const VekCrvLimits&, VekPCurve* onSupport, VekEdgeCurve*,
                                                 const VekMathDirection& pulling, double angle, double length1,
                                                 double length2, unsigned char orientation, VekSkillValue);
PELMORA_EXPORT VekDraftCrv* VekCreateVarDraftCrv(VekGeoFactory*, VekSoftwareConfiguration*, VekCurve* profile,
                                                 const VekCrvLimits&, VekPCurve* onSupport, VekEdgeCurve*,
                                                 const VekMathDirection& pulling, const VekLaw* angle,
                                                 const VekLaw* mapping, double length1, double length2,
                                                 unsigned char orientation, VekSkillValue);
// Unrun. Only the edge, its limits and the second curve on a surface, which is searched for kinks, count.
PELMORA_EXPORT VekDraftCrvCutOnC1Discontinuities* CreateDraftCrvCutOnC1Discontinuities(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*, const VekCrvLimits&, const VekPCurve*,
    const VekLaw*, const VekLaw*, const VekMathDirection&, const VekPCurve*, double, double, short);

// Makes the draft surface over a profile; see the class. Side: 1 when the chain of profiles runs along it, -1 against.
// The computer joins neighbours at once with VekSkillRunNow. Bad heights or sides raise VekGeoOpInError.
PELMORA_EXPORT VekDraftSurfaceComputer* CreateDraftSurfaceComputer(VekGeoFactory*, VekCurve* profile, int side,
                                                                   const VekMathDirection& pulling, double angle,
                                                                   double height1, double height2, const VekCrvLimits*,
                                                                   const VekListPtrVekCrvParam* critical, VekSkillValue,
                                                                   VekSoftwareConfiguration*);
// With an angle that varies, as above; without a second law the first one is over the profile's parameter.
PELMORA_EXPORT VekDraftSurfaceComputer* VekCreateVarDraftSurfaceComputer(
    VekGeoFactory*, VekCurve* profile, int side, const VekCrvLimits&, VekPCurve* onSupport, VekEdgeCurve*,
    const VekMathDirection& pulling, const VekLaw* angle, const VekLaw* mapping, double height1, double height2,
    unsigned char orientation, const VekListPtrVekCrvParam* critical, VekSkillValue, VekSoftwareConfiguration*);

// Both delete and set to null.
PELMORA_EXPORT void Remove(VekDraftCrv*&);
PELMORA_EXPORT void Remove(VekDraftSurfaceComputer*&);

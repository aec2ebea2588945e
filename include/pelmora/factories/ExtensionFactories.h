#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekCrvSide.h"
#include "pelmora/extension/VekExtrapolSurface.h"

class VekBorderForPocketOffset;
class VekContextualSurfaceExtrapol;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekDesextrapolator;
class VekEdgeCurve;
class VekEdgeCurveOffset;
class VekExtrapolAndReconvergeSharpCrvSur;
class VekExtrapolCurve;
class VekExtrapolEdgeCrv;
class VekExtrapolMultiSurface;
class VekExtrapolNurbsSurface;
class VekExtrapolSurfaces;
class VekExtrapolSurfacesForOffset;
class VekGeoFactory;
class VekMathLine;
class VekMathVector;
class VekMathVector2D;
class VekMultiSurface;
class VekNurbsSurface;
class VekOffsetOperator;
class VekOffsetPCurve;
class VekOffsetSurface;
class VekPCurve;
class VekPCurvesOffset;
class VekPointOnEdgeCurve;
class VekSoftwareConfiguration;
class VekSubdivToNurbsSurface;
class VekSurLimits;
class VekSurParam;
class VekSurface;
class VekTwistAnalysis;
class VekValidOffset;

// These functions create the operators that lengthen curves and surfaces, cut them back, and offset them.
//
// The caller owns what it gets. Extensions change geometry in place. With VekSkillRunNow the operator has run; an error
// of that run is passed on. Functions without a configuration follow the oldest rules.

PELMORA_EXPORT VekExtrapolCurve* CreateExtrapolation(VekGeoFactory*, const VekCurve*, const VekCrvParam&, double length,
                                                     VekSkillValue, short direction, VekSoftwareConfiguration*);
PELMORA_EXPORT VekExtrapolSurface* CreateExtrapolation(
    VekGeoFactory*, const VekSurface*, const VekSurParam*, VekExtrapolSurface::VekSurfaceSide, const VekMathVector2D&,
    short, VekSkillValue, VekSoftwareConfiguration*,
    VekExtrapolSurface::VekExtrapolVectForm = VekExtrapolSurface::VekExtrapolVectForm(0));
PELMORA_EXPORT VekExtrapolEdgeCrv* CreateExtrapolation(VekGeoFactory*, const VekEdgeCurve*, const VekPCurve*,
                                                       const VekPointOnEdgeCurve* start, short direction,
                                                       const VekSurface*, const VekSurface*, const VekSurLimits&,
                                                       VekSoftwareConfiguration*);
PELMORA_EXPORT VekExtrapolEdgeCrv* CreateExtrapolation(VekGeoFactory*, const VekEdgeCurve*, const VekPCurve*,
                                                       const VekPointOnEdgeCurve* start, short direction,
                                                       const VekSurface*, const VekSurface*, const VekSurParam&,
                                                       const VekSurParam&, const VekSurLimits&,
                                                       VekSoftwareConfiguration*);
PELMORA_EXPORT VekExtrapolMultiSurface* CreateExtrapolation(VekGeoFactory*, VekSoftwareConfiguration*, VekMultiSurface*,
                                                            const double limits[4], unsigned char multiple,
                                                            unsigned char offsetNurbs);
PELMORA_EXPORT VekExtrapolNurbsSurface* CreateExtrapolation(VekGeoFactory*, const VekNurbsSurface*,
                                                            const VekMathVector2D& lengths, const VekSurParam&);
PELMORA_EXPORT VekExtrapolNurbsSurface* CreateExtrapolation(VekGeoFactory*, const VekNurbsSurface*,
                                                            const VekMathVector& direction, const VekSurParam&);

PELMORA_EXPORT VekExtrapolCurve* VekCreateExtrapolation(VekGeoFactory*, const VekCurve*, const VekCrvParam&,
                                                        double length, VekCrvSide, VekSoftwareConfiguration*);

PELMORA_EXPORT VekExtrapolNurbsSurface* VekCreateExtrapolSurfaces(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekNurbsSurface*, const VekMathVector2D&,
                                                                  const VekSurParam&);
// Both surfaces need limits: null ones are reported, and the function returns null.
PELMORA_EXPORT VekExtrapolSurfaces* VekCreateExtrapolSurfaces(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekSurface*, const VekSurLimits*, const VekSurface*,
                                                              const VekSurLimits*);

PELMORA_EXPORT VekExtrapolSurfaces* CreateExtrapolSurfaces(VekGeoFactory*, const VekSurface*, const VekSurLimits*,
                                                           const VekSurface*, const VekSurLimits*, VekSkillValue);

PELMORA_EXPORT VekExtrapolSurfacesForOffset* CreateExtrapolationForOffset(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                          const VekEdgeCurve*, const VekCrvLimits&,
                                                                          const VekSurface*, const VekSurface*,
                                                                          double offset1, double offset2,
                                                                          VekSkillValue);

PELMORA_EXPORT VekContextualSurfaceExtrapol* VekCreateContextualSurfaceExtrapol(VekGeoFactory*,
                                                                                VekSoftwareConfiguration*);

PELMORA_EXPORT VekContextualSurfaceExtrapol* CreateContextualSurfaceExtrapol(VekGeoFactory*, VekSoftwareConfiguration*);

PELMORA_EXPORT VekExtrapolAndReconvergeSharpCrvSur* VekCreateExtrapolAndReconvergeSharpCrvSur(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, const VekSurParam*, int n,
    const VekMathLine* const* lines, double);
PELMORA_EXPORT VekExtrapolAndReconvergeSharpCrvSur* VekCreateExtrapolAndReconvergeSharpCrvSur(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, const VekSurParam&, const VekMathLine*, double);

PELMORA_EXPORT VekSubdivToNurbsSurface* VekCreateSubdivToNurbsSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                      const VekSurface*);

PELMORA_EXPORT VekDesextrapolator* VekCreateDesextrapolator(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                            const VekCrvLimits*, unsigned char duplicateMode,
                                                            VekSkillValue);
PELMORA_EXPORT VekDesextrapolator* VekCreateDesextrapolator(VekGeoFactory*, const VekCurve*, const VekCrvLimits*,
                                                            unsigned char duplicateMode, VekSkillValue);
PELMORA_EXPORT VekDesextrapolator* VekCreateDesextrapolator(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekSurface*, const VekSurLimits*,
                                                            unsigned char duplicateMode, VekSkillValue);
PELMORA_EXPORT VekDesextrapolator* VekCreateDesextrapolator(VekGeoFactory*, const VekSurface*, const VekSurLimits*,
                                                            unsigned char duplicateMode, VekSkillValue);

// Without limits, the offset is that of the whole surface, not only of the part in use: that of a plane is endless.
PELMORA_EXPORT VekOffsetOperator* VekCreateOffsetOperator(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                          double offset, const VekSurLimits* = nullptr);

PELMORA_EXPORT VekOffsetPCurve* VekCreateOffsetPCurve(VekGeoFactory*, VekSoftwareConfiguration*, const VekPCurve*,
                                                      const VekCrvLimits&, const VekSurface*, VekSkillValue);

PELMORA_EXPORT VekEdgeCurveOffset* VekCreateEdgeCurveOffset(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekEdgeCurve*, const VekOffsetSurface*,
                                                            const VekOffsetSurface*, VekSkillValue);
PELMORA_EXPORT VekEdgeCurveOffset* VekCreateEdgeCurveOffset(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekEdgeCurve*, const VekSurface*, const VekSurface*,
                                                            const VekSurface* offset1, const VekSurface* offset2,
                                                            VekSkillValue);

PELMORA_EXPORT VekPCurvesOffset* CreatePCurvesOffset(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                                     const VekPCurve*, const VekPCurve*, const VekCrvLimits&,
                                                     const VekCrvLimits&, double startLength, double endLength);

PELMORA_EXPORT VekBorderForPocketOffset* VekCreateBorderForPocketOffset(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                        const VekPCurve*, const VekCrvLimits*,
                                                                        double angle, double offset, VekSkillValue);

PELMORA_EXPORT VekBorderForPocketOffset* CreateBorderForPocketOffset(VekGeoFactory*, const VekPCurve*,
                                                                     const VekCrvLimits*, double angle, double offset,
                                                                     VekSkillValue);

PELMORA_EXPORT VekTwistAnalysis* VekCreateTwistAnalysis(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                        const VekSurLimits&);

PELMORA_EXPORT VekValidOffset* VekCreateValidOffset(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                    double offset);

/*
 * Callers come here for operators that lengthen, cut back or offset curves, edges and surfaces,
 * and for functions that yield surface curvature. A call hands over the geometry, in most cases
 * with a factory and a configuration, and returns an object whose class fits the input. Several
 * names are overloaded, so the number and static types of the arguments decide which class comes
 * back. Where a VekSkillValue is taken, it settles whether the work happens during the call. A
 * const on an input surface does not promise that its extent stays the same.
 */
#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekCrvSide.h"
#include "VekPGMSurfaceCurvatureFunction.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/factories/IntersectionFactories.h"

// Names are enough here because the functions pass these classes by pointer or reference. Using or
// deleting a result needs the full class: deleting an incomplete type with a non-trivial
// destructor is undefined. VekExtrapolSurface is not in the list, as a signature uses its nested
// enumerations, which need the complete class.
class VekContextualSurfaceExtrapol;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekDesextrapolator;
class VekEdgeCurve;
class VekExtrapolAndReconvergeSharpCrvSur;
class VekExtrapolCurve;
class VekExtrapolEdgeCrv;
class VekExtrapolMultiSurface;
class VekExtrapolNurbsSurface;
class VekExtrapolSurfaces;
class VekExtrapolSurfacesForOffset;
class VekGeoFactory;
class VekMathDirection;
class VekMathFunctionX;
class VekMathFunctionXY;
class VekMathLine;
class VekMathVector;
class VekMathVector2D;
class VekMultiSurface;
class VekNurbsSurface;
class VekOffsetOperator;
class VekOffsetPCurve;
class VekPCurve;
class VekPCurvesOffset;
class VekPointOnEdgeCurve;
class VekSoftwareConfiguration;
class VekSubdivToNurbsSurface;
class VekSurLimits;
class VekSurParam;
class VekSurface;
class VekSurfaceCurvatureFunction;
class VekSurfaceCurvatureFunctionFast;
class VekTolerance;
class VekTwistAnalysis;
class VekValidOffset;

// These functions create the operators that lengthen curves and surfaces, cut them back, and offset them.
//
// The caller owns what it gets. Extensions change geometry in place. With VekSkillRunNow the operator has run; an error
// of that run is passed on. Functions without a configuration follow the oldest rules.

PELMORA_EXPORT VekExtrapolCurve* CreateExtrapolation(VekGeoFactory* factory, const VekCurve* curve,
                                                     const VekCrvParam& from, double length, VekSkillValue skill,
                                                     short direction, VekSoftwareConfiguration* configuration);
// The extension is counted from `from`: a place on the border that shall move. `allowCreation` has no effect, pass 0:
// the surface always grows in place. Without a surface there is no result. This lengthens a NURBS surface by 10 where v
// ends; others may need SetLimits alone, see the class:
//
//   const VekSurParam from = surface->GetLimits().GetHigh();
//   const std::unique_ptr<VekExtrapolSurface> longer(CreateExtrapolation(
//       model, surface, &from, VekExtrapolSurface::HighV, VekMathVector2D(0, 10), 0, VekSkillRunNow, rules));
//
// A blend may run along u or v: GetConnectSurfaceDirection of its piece tells which parameter runs across it.
PELMORA_EXPORT VekExtrapolSurface* CreateExtrapolation(
    VekGeoFactory* factory, const VekSurface* surface, const VekSurParam* from, VekExtrapolSurface::VekSurfaceSide side,
    const VekMathVector2D& extension, short allowCreation, VekSkillValue skill, VekSoftwareConfiguration* configuration,
    VekExtrapolSurface::VekExtrapolVectForm form = VekExtrapolSurface::VekExtrapolVectForm(0));
// The extension begins at `start`, a point on the edge curve and not a bare parameter. There is no
// VekSkillValue, so the promise about VekSkillRunNow does not cover this call.
PELMORA_EXPORT VekExtrapolEdgeCrv* CreateExtrapolation(VekGeoFactory* factory, const VekEdgeCurve* edge,
                                                       const VekPCurve* curve, const VekPointOnEdgeCurve* start,
                                                       short direction, const VekSurface* surface1,
                                                       const VekSurface* surface2, const VekSurLimits& box,
                                                       VekSoftwareConfiguration* configuration);
// Adds a place on each surface: `target1` belongs to `surface1`, `target2` to `surface2`. A swap
// compiles, though a (u, v) pair has meaning just on its own surface. Eleven arguments instead of
// nine tell this overload from the one above.
PELMORA_EXPORT VekExtrapolEdgeCrv* CreateExtrapolation(VekGeoFactory* factory, const VekEdgeCurve* edge,
                                                       const VekPCurve* curve, const VekPointOnEdgeCurve* start,
                                                       short direction, const VekSurface* surface1,
                                                       const VekSurface* surface2, const VekSurParam& target1,
                                                       const VekSurParam& target2, const VekSurLimits& box,
                                                       VekSoftwareConfiguration* configuration);
// The configuration comes second here, not last as in the forms for curves, surfaces and edges.
// C++ treats `limits` as a plain pointer and ignores the 4, so the caller must make sure that four
// values exist. The grid is not const, because it may be changed.
PELMORA_EXPORT VekExtrapolMultiSurface* CreateExtrapolation(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            VekMultiSurface* grid, const double limits[4],
                                                            unsigned char multiple, unsigned char offsetNurbs);
// This form and the next have four arguments each, and the type of the third decides between them:
// a VekMathVector2D selects this one, a VekMathVector the other. Write the type out at the call.
PELMORA_EXPORT VekExtrapolNurbsSurface* CreateExtrapolation(VekGeoFactory* factory, const VekNurbsSurface* surface,
                                                            const VekMathVector2D& lengths, const VekSurParam& from);
PELMORA_EXPORT VekExtrapolNurbsSurface* CreateExtrapolation(VekGeoFactory* factory, const VekNurbsSurface* surface,
                                                            const VekMathVector& direction, const VekSurParam& from);

PELMORA_EXPORT VekExtrapolCurve* VekCreateExtrapolation(VekGeoFactory* factory, const VekCurve* curve,
                                                        const VekCrvParam& from, double length, VekCrvSide side,
                                                        VekSoftwareConfiguration* configuration);

// Despite the plural in the name, this handles one NURBS surface. It takes the same data as the
// CreateExtrapolation with `lengths`, plus a configuration; the overload below has six arguments
// and returns another class.
PELMORA_EXPORT VekExtrapolNurbsSurface* VekCreateExtrapolSurfaces(VekGeoFactory* factory,
                                                                  VekSoftwareConfiguration* configuration,
                                                                  const VekNurbsSurface* surface,
                                                                  const VekMathVector2D& lengths,
                                                                  const VekSurParam& from);
// Both surfaces need limits: null ones are reported, and the function returns null.
PELMORA_EXPORT VekExtrapolSurfaces* VekCreateExtrapolSurfaces(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekSurface* s1, const VekSurLimits* l1,
                                                              const VekSurface* s2, const VekSurLimits* l2);

// Each surface is followed by its own limits. Unlike the form with a configuration, this one lets
// the caller choose through `skill` whether the operator runs at once.
PELMORA_EXPORT VekExtrapolSurfaces* CreateExtrapolSurfaces(VekGeoFactory* factory, const VekSurface* s1,
                                                           const VekSurLimits* l1, const VekSurface* s2,
                                                           const VekSurLimits* l2, VekSkillValue skill);

// `offset1` goes with `surface1` and `offset2` with `surface2`. Both are doubles, so a swap
// compiles: 2 and 5 exchanged would give the first surface 5.
PELMORA_EXPORT VekExtrapolSurfacesForOffset* CreateExtrapolationForOffset(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
    const VekCrvLimits& limits, const VekSurface* surface1, const VekSurface* surface2, double offset1, double offset2,
    VekSkillValue skill);

// No curve or surface is passed, so creation alone cannot extend anything: the operator has to
// receive its input afterwards.
PELMORA_EXPORT VekContextualSurfaceExtrapol* VekCreateContextualSurfaceExtrapol(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration);

// A configuration is taken here too, so the shorter name does not mean the oldest rules.
PELMORA_EXPORT VekContextualSurfaceExtrapol* CreateContextualSurfaceExtrapol(VekGeoFactory* factory,
                                                                             VekSoftwareConfiguration* configuration);

// `n` is the single count for two arrays of different shape. `params` points at objects lying side
// by side, `lines` at pointers: for n = 2, supply two VekSurParam objects and two addresses of
// lines. The overload below takes one of each and no count.
PELMORA_EXPORT VekExtrapolAndReconvergeSharpCrvSur* VekCreateExtrapolAndReconvergeSharpCrvSur(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
    const VekSurParam* params, int n, const VekMathLine* const* lines, double distance);
PELMORA_EXPORT VekExtrapolAndReconvergeSharpCrvSur* VekCreateExtrapolAndReconvergeSharpCrvSur(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
    const VekSurParam& param, const VekMathLine* line, double distance);

// What comes back is the operator, not the NURBS surface. The argument is a general VekSurface, so
// the compiler does not check its kind.
PELMORA_EXPORT VekSubdivToNurbsSurface* VekCreateSubdivToNurbsSurface(VekGeoFactory* factory,
                                                                      VekSoftwareConfiguration* configuration,
                                                                      const VekSurface* surface);

// Four overloads share this name, for a curve or a surface, each with or without a configuration.
// The limits must be of the matching kind. Writing nullptr for both the geometry and the limits
// makes the call ambiguous, so keep typed pointers.
PELMORA_EXPORT VekDesextrapolator* VekCreateDesextrapolator(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekCurve* curve, const VekCrvLimits* limits,
                                                            unsigned char duplicateMode, VekSkillValue skill);
PELMORA_EXPORT VekDesextrapolator* VekCreateDesextrapolator(VekGeoFactory* factory, const VekCurve* curve,
                                                            const VekCrvLimits* limits, unsigned char duplicateMode,
                                                            VekSkillValue skill);
PELMORA_EXPORT VekDesextrapolator* VekCreateDesextrapolator(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekSurface* surface, const VekSurLimits* limits,
                                                            unsigned char duplicateMode, VekSkillValue skill);
PELMORA_EXPORT VekDesextrapolator* VekCreateDesextrapolator(VekGeoFactory* factory, const VekSurface* surface,
                                                            const VekSurLimits* limits, unsigned char duplicateMode,
                                                            VekSkillValue skill);

// Without limits, it is the offset of the whole surface, which may be endless: pass GetLimits() for the part in use.
PELMORA_EXPORT VekOffsetOperator* VekCreateOffsetOperator(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekSurface* surface, double offset,
                                                          const VekSurLimits* limits = nullptr);

// The surface under the p-curve is not an argument; the one passed here is `target`. `limits`
// refers to the parameter of the curve.
PELMORA_EXPORT VekOffsetPCurve* VekCreateOffsetPCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekPCurve* curve, const VekCrvLimits& limits,
                                                      const VekSurface* target, VekSkillValue skill);

// The p-curves come as one pair and their limits as another. Keep both pairs in the same order,
// because the two limits share a type and a swap compiles.
PELMORA_EXPORT VekPCurvesOffset* CreatePCurvesOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekEdgeCurve* edge, const VekPCurve* first,
                                                     const VekPCurve* second, const VekCrvLimits& onFirst,
                                                     const VekCrvLimits& onSecond, double startLength,
                                                     double endLength);

// The limits are a reference, so the region must be stated; GetLimits() of the surface supplies it
// for the whole surface.
PELMORA_EXPORT VekTwistAnalysis* VekCreateTwistAnalysis(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                        const VekSurface* surface, const VekSurLimits& limits);

// Takes no limits, unlike VekCreateOffsetOperator, so the region cannot be narrowed in this call.
PELMORA_EXPORT VekValidOffset* VekCreateValidOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                    const VekSurface* surface, double offset);

// Three functions of two variables give the coordinates of a surface point, and `type` chooses the
// curvature wanted. For x = u, y = v, z = (u * u + v * v) / 20, both principal curvatures at u = v
// = 0 have size 0.1, so their product is 0.01 but their mean 0.1. Keep x, y and z alive while the
// result is in use, since they go in by pointer.
PELMORA_EXPORT VekSurfaceCurvatureFunction* CreateSurfaceCurvatureFunction(const VekMathFunctionXY* x,
                                                                           const VekMathFunctionXY* y,
                                                                           const VekMathFunctionXY* z,
                                                                           const VekTolerance& tolerance,
                                                                           VekCurvatureType type);
PELMORA_EXPORT VekSurfaceCurvatureFunctionFast* CreateSurfaceCurvatureFunctionFast(const VekMathFunctionXY* x,
                                                                                   const VekMathFunctionXY* y,
                                                                                   const VekMathFunctionXY* z,
                                                                                   const VekTolerance& tolerance,
                                                                                   VekCurvatureType type);
// A tabulated cylinder is a directrix swept along a straight direction. Its curvature does not
// change along the sweep, so a function of one variable is enough. A circle of radius 5 swept at
// right angles to its plane has curvature 1 / 5 = 0.2 all around.
PELMORA_EXPORT VekMathFunctionX* CreateTabulatedCylCurvatureFunction(const VekCurve* directrix,
                                                                     const VekMathDirection& direction);

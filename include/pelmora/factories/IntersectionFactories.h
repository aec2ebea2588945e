/*
 * Supplies the operators that find where curves, edges and surfaces meet, and those for tasks
 * close to that, such as following a point during an offset or finding the sense of a loop. A call
 * takes a factory and the inputs, creates an object and hands it to the caller, who reads the
 * results before deleting it. Overloads let one name cover many pairs of geometry. The treatment
 * of bad input changes from group to group: some functions raise an error and others return null,
 * so a caller needs the rule of the group as well as the signature.
 */
#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

// The signatures hold pointers and references, so names suffice and the full classes need not be
// included here. Include a class before calling or deleting a result of its type.
class VekAutoIntersectionPCrv;
class VekBody;
class VekBorderForPocketOffset;
class VekConfusionEdgeCurveSur;
class VekCrossingInterEdgeCrvSur;
class VekCrvLimits;
class VekCrvParam;
class VekCubicMultiSurfaceIntersectionCurve;
class VekCurve;
class VekEdgeCurve;
class VekEdgeCurveOffset;
class VekGeoFactory;
class VekGeoOctreeSolver;
class VekHomotopy3Sur;
class VekHomotopyCrvSur;
class VekIntCurve;
class VekIntCurveReducer;
class VekIntersectionCrvCrv;
class VekIntersectionCrvSur;
class VekIntersectionEdgeCrvEdgeCrv;
class VekIntersectionEdgeCrvSur;
class VekIntersectionMultiSurface;
class VekIntersectionPCrvPCrv;
class VekIntersectionSurSur;
class VekIntersectionSurSurGen;
class VekIntersectionSurSurTg;
class VekIntersectionSurSurWithInits;
class VekIntersectionTriSur;
class VekIntersectionVertexSur;
class VekMathBox;
class VekMathInterval;
class VekMathSetOfPointsND;
class VekMultiSurface;
class VekOffsetSurface;
class VekOrientationLoop;
class VekPCurve;
class VekPGMGeoBox;
class VekPGMGeoFace;
class VekPlane;
class VekPoint;
class VekPointOnEdgeCurve;
class VekQuinticInterpolation;
class VekReportEdgeCrvSur;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurParam;
class VekSurface;
class VekTangentSurSurSingular;

// These functions create the operators that intersect curves and surfaces.
//
// The caller deletes the operator. With VekSkillRunNow it has run when the function returns; an error of that run is
// passed on, and the operator deleted. Functions without a configuration follow the oldest rules.
//
// The static types of the arguments choose the operator: two edge curves, or two p-curves, have one of their own. To
// intersect them in space, pass one of them as VekCurve*.

// --- Curve and curve. Null curves raise VekGeoOpeInputError.
PELMORA_EXPORT VekIntersectionCrvCrv* VekCreateIntersection(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekCurve* curve1, const VekCurve* curve2,
                                                            VekSkillValue skill);
// Edge curves and p-curves have no overload of their own under this name, so here a pair of them
// is intersected as plain curves.
PELMORA_EXPORT VekIntersectionCrvCrv* CreateIntersection(VekGeoFactory* factory, const VekCurve* curve1,
                                                         const VekCurve* curve2, VekSkillValue skill);
// Chosen when both pointers are of type VekEdgeCurve. With one of them cast to const VekCurve*,
// this overload no longer fits, as a base pointer does not turn into a derived one, and the call
// goes to the curve form. The result is then a VekIntersectionCrvCrv, so the variable that holds
// it has to change as well.
PELMORA_EXPORT VekIntersectionEdgeCrvEdgeCrv* VekCreateIntersection(VekGeoFactory* factory,
                                                                    VekSoftwareConfiguration* configuration,
                                                                    const VekEdgeCurve* first,
                                                                    const VekEdgeCurve* second, VekSkillValue skill);

// --- Two p-curves in the parameter plane of their common surface. Missing inputs, and curves on different surfaces,
// raise VekGeoOpeInputError; VekCreateIntersectionNoCheck trusts its caller.
PELMORA_EXPORT VekIntersectionPCrvPCrv* VekCreateIntersection(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekPCurve* curve1, const VekPCurve* curve2,
                                                              VekSkillValue skill);
// Each curve is followed by its own limits, which are references and cannot be null. The common
// surface matters because the curves are compared in u and v: the pair (1, 2) on one surface says
// nothing about (1, 2) on another.
PELMORA_EXPORT VekIntersectionPCrvPCrv* VekCreateIntersection(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekPCurve* curve1, const VekCrvLimits& limits1,
                                                              const VekPCurve* curve2, const VekCrvLimits& limits2,
                                                              VekSkillValue skill);
// The ends come as points on edge curves instead of limits, and they stand before the curve they
// bound: start1, end1, curve1, then the same for the second. The four points share one type, so
// the compiler does not notice a mix-up.
PELMORA_EXPORT VekIntersectionPCrvPCrv* VekCreateIntersection(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPointOnEdgeCurve* start1,
    const VekPointOnEdgeCurve* end1, const VekPCurve* curve1, const VekPointOnEdgeCurve* start2,
    const VekPointOnEdgeCurve* end2, const VekPCurve* curve2, VekSkillValue skill);
// The parameter list equals the one above, so the name alone decides whether the inputs are
// tested. Use it where the pointers are known to be non-null and both curves lie on one surface.
PELMORA_EXPORT VekIntersectionPCrvPCrv* VekCreateIntersectionNoCheck(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPointOnEdgeCurve* start1,
    const VekPointOnEdgeCurve* end1, const VekPCurve* curve1, const VekPointOnEdgeCurve* start2,
    const VekPointOnEdgeCurve* end2, const VekPCurve* curve2, VekSkillValue skill);
// Concerns one p-curve that meets itself, so a single curve with a single set of limits suffices.
// Without a VekSkillValue the caller has no say here on when the operator runs.
PELMORA_EXPORT VekAutoIntersectionPCrv* VekCreateAutoIntersectionPCrv(VekGeoFactory* factory,
                                                                      VekSoftwareConfiguration* configuration,
                                                                      const VekPCurve* curve,
                                                                      const VekCrvLimits& limits);

// --- Curve and surface. The first form raises VekGeoOpeInputError for missing inputs; the others return null.
PELMORA_EXPORT VekIntersectionCrvSur* VekCreateIntersection(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekCurve* curve, const VekSurface* surface,
                                                            VekSkillValue skill);
// Code that moves between this and the form with a configuration has to exchange its null test for
// error handling, or the reverse.
PELMORA_EXPORT VekIntersectionCrvSur* CreateIntersection(VekGeoFactory* factory, const VekCurve* curve,
                                                         const VekSurface* surface, VekSkillValue skill);
// For the whole edge curve; creates two points at its ends, which stay in the factory.
PELMORA_EXPORT VekIntersectionEdgeCrvSur* VekCreateIntersection(VekGeoFactory* factory,
                                                                VekSoftwareConfiguration* configuration,
                                                                const VekEdgeCurve* edgeCurve,
                                                                const VekCurve* const* curves, int n,
                                                                const VekSurface* surface, VekSkillValue skill);
// Works on the part of the edge curve between two points that the caller provides. `curves` is an
// array of `n` pointers: for n = 2, curves[0] and curves[1] must be there. Nine arguments separate
// this from the form for the whole edge curve, which has seven.
PELMORA_EXPORT VekIntersectionEdgeCrvSur* VekCreateIntersection(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edgeCurve,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekCurve* const* curves, int n,
    const VekSurface* surface, VekSkillValue skill);
// `limits` bounds the surface and is a reference, so a range must be given even for the whole
// surface. Unlike the forms above, this takes no list of curves and no `skill`.
PELMORA_EXPORT VekCrossingInterEdgeCrvSur* VekCreateCrossingInterEdgeCrvSur(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edgeCurve,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekSurface* surface,
    const VekSurLimits& limits);
// Two starting values go in, one for each side: `initial` is a point on the edge curve, `guess` a
// parameter on the surface. The guess is a reference, so there is no way to leave it out.
PELMORA_EXPORT VekReportEdgeCrvSur* VekCreateReportCrvSur(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edgeCurve,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekPCurve* curve1, const VekPCurve* curve2,
    const VekSurface* surface, const VekPointOnEdgeCurve* initial, const VekSurParam& guess, double tolerance);
// `twoPerFace` holds two surface parameters for each face.
PELMORA_EXPORT VekIntersectionVertexSur* VekCreateIntersectionVertexSur(VekGeoFactory* factory,
                                                                        VekSoftwareConfiguration* configuration, int n,
                                                                        const VekSurface* const* faces,
                                                                        const VekSurParam* twoPerFace,
                                                                        const VekSurface* target);
// The parameter array is twice as long as `faces`: n = 3 needs 3 pointers and 6 parameters. The
// integer in second place sets this overload apart from those for curves and surfaces. `skill` is
// offered here but not in VekCreateIntersectionVertexSur.
PELMORA_EXPORT VekIntersectionVertexSur* CreateIntersection(VekGeoFactory* factory, int n,
                                                            const VekSurface* const* faces,
                                                            const VekSurParam* twoPerFace, const VekSurface* target,
                                                            VekSkillValue skill);

// --- Surfaces. The kinds of the surfaces choose the operator.
PELMORA_EXPORT VekIntersectionSurSur* VekCreateIntersection(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekSurface* first, const VekSurface* second,
                                                            VekSkillValue skill);
// Thanks to the default, callers may write four arguments, just as for two curves or for a curve
// and a surface; the static types then decide.
PELMORA_EXPORT VekIntersectionSurSur* CreateIntersection(VekGeoFactory* factory, const VekSurface* first,
                                                         const VekSurface* second, VekSkillValue skill,
                                                         unsigned char unused = 0);
// For the operator that it creates, a curved surface is the first operand, and the plane the second.
PELMORA_EXPORT VekIntersectionSurSur* VekCreateIntersectionPlnSur(VekGeoFactory* factory,
                                                                  VekSoftwareConfiguration* configuration,
                                                                  const VekPlane* plane, const VekSurface* surface,
                                                                  VekSkillValue skill);
// The plane comes first as an argument, which is not the operand order given above for a curved
// surface. Before reading results by operand, find out which one the plane became.
PELMORA_EXPORT VekIntersectionSurSur* CreateIntersectionPlnSur(VekGeoFactory* factory, const VekPlane* plane,
                                                               const VekSurface* surface, VekSkillValue skill);
// The result has the type VekIntersectionSurSur, like that of the plain surface form.
// VekCreateIntersectionSurSurWithInits further down returns a class of its own and takes no
// `skill`, so choose by the interface that the caller needs.
PELMORA_EXPORT VekIntersectionSurSur* VekCreateIntersectionWithInits(VekGeoFactory* factory,
                                                                     VekSoftwareConfiguration* configuration,
                                                                     const VekSurface* first, const VekSurface* second,
                                                                     VekSkillValue skill);
PELMORA_EXPORT VekIntersectionSurSur* CreateIntersectionWithInits(VekGeoFactory* factory, const VekSurface* first,
                                                                  const VekSurface* second, VekSkillValue skill);
// Three surfaces in general position meet in single points, where two meet along curves: the
// planes x = 1, y = 2 and z = 3 share just (1, 2, 3). The arguments have one type, so their order
// is for the caller to keep.
PELMORA_EXPORT VekIntersectionTriSur* VekCreateIntersectionTriSur(VekGeoFactory* factory,
                                                                  VekSoftwareConfiguration* configuration,
                                                                  const VekSurface* first, const VekSurface* second,
                                                                  const VekSurface* third, VekSkillValue skill);
PELMORA_EXPORT VekIntersectionTriSur* CreateIntersectionTriSur(VekGeoFactory* factory, const VekSurface* first,
                                                               const VekSurface* second, const VekSurface* third,
                                                               VekSkillValue skill);
// Returns its own class instead of VekIntersectionSurSur. There is no `skill`, so a run during the
// call cannot be asked for here.
PELMORA_EXPORT VekIntersectionSurSurGen* VekCreateIntersectionSurSurGen(VekGeoFactory* factory,
                                                                        VekSoftwareConfiguration* configuration,
                                                                        const VekSurface* first,
                                                                        const VekSurface* second);
PELMORA_EXPORT VekIntersectionSurSurWithInits* VekCreateIntersectionSurSurWithInits(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* first, const VekSurface* second);
// The inputs come in pairs for the first and the second side: surfaces, guides, surface limits,
// guide limits. Both members of a pair share a type, so a swap compiles and ties limits to the
// wrong curve or surface. The limits are references, so whole ranges must be passed explicitly
// too.
PELMORA_EXPORT VekIntersectionSurSurTg* VekCreateIntersectionSurSurTg(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* first, const VekSurface* second,
    const VekPCurve* guide1, const VekPCurve* guide2, const VekSurLimits& limits1, const VekSurLimits& limits2,
    const VekCrvLimits& guideLimits1, const VekCrvLimits& guideLimits2, short orientation);
// Each surface is followed by a parameter that marks a place on it. The two values can differ even
// for one point in space, since each surface has its own u and v, so they must not be exchanged.
PELMORA_EXPORT VekTangentSurSurSingular* VekCreateTangentSurSurSingular(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* first,
    const VekSurParam& onFirst, const VekSurface* second, const VekSurParam& onSecond);
// The grids are not const, so the operator is free to change them; take care when other code
// relies on their state. Both options default to 0, and setting `hv` means writing `interpolation`
// too, as C++ can leave out arguments just from the end.
PELMORA_EXPORT VekIntersectionMultiSurface* VekCreateIntersectionMultiSurface(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMultiSurface* first, VekMultiSurface* second,
    unsigned char interpolation = 0, unsigned char hv = 0);
// Takes the same two non-const grids but no options, and returns a class of its own.
PELMORA_EXPORT VekCubicMultiSurfaceIntersectionCurve* VekCreateCubicMultiSurfaceIntersectionCurve(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMultiSurface* first, VekMultiSurface* second);
// `n` counts the intervals: for n = 2 the caller supplies intervals[0] and intervals[1], as
// objects side by side and not as pointers.
PELMORA_EXPORT VekIntCurveReducer* VekCreateIntCurveReducer(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekIntCurve* curve, int n,
                                                            const VekMathInterval* intervals, VekSkillValue skill);
// The body is passed without const, so it may be changed while other code still refers to it.
PELMORA_EXPORT VekGeoOctreeSolver* VekCreateGeoOctreeSolver(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration, VekBody* body);
// `faces` is an array of `n` pointers. Neither the array nor the faces are const, so the signature
// allows changes to both, while the box is a const reference.
PELMORA_EXPORT VekPGMGeoBox* VekCreateGeoBox(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekMathBox& box, VekPGMGeoFace** faces, int n);

// --- These follow a point while surfaces and curves are offset.
PELMORA_EXPORT VekHomotopyCrvSur* VekCreateHomotopyCrvSur(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekSurface* plane, const VekEdgeCurve* edge,
                                                          const VekCrvParam& start, short side, VekSkillValue skill);
// The surface goes from `startOffset` to `endOffset` while the edge goes from `edgeStartOffset` to
// `edgeEndOffset`, and the point is followed from `initial`. With 0 to 5 for the surface and 0 to
// 2 for the edge, halfway means 2.5 and 1 if both advance evenly. Each orientation belongs to the
// support with the same number.
PELMORA_EXPORT VekHomotopyCrvSur* VekCreateHomotopyCrvSur(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface, double startOffset,
    double endOffset, const VekEdgeCurve* edge, const VekSurface* support1, const VekSurface* support2,
    int orientation1, int orientation2, double edgeStartOffset, double edgeEndOffset, const VekPoint* initial,
    VekSkillValue skill);
// This takes a configuration like the form above, so the shorter name does not mean the oldest
// rules. The parameter lists are the same.
PELMORA_EXPORT VekHomotopyCrvSur* CreateHomotopyCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       const VekSurface* surface, double startOffset, double endOffset,
                                                       const VekEdgeCurve* edge, const VekSurface* support1,
                                                       const VekSurface* support2, int orientation1, int orientation2,
                                                       double edgeStartOffset, double edgeEndOffset,
                                                       const VekPoint* initial, VekSkillValue skill);
// Each surface is followed by its own start and end offset. Take the planes x = 0, y = 0 and z =
// 0, moved toward the positive axes from 0, 0, 0 to 2, 3, 4: their common point goes from (0, 0,
// 0) to (2, 3, 4). `initial` belongs to the start of that path, not to its end.
PELMORA_EXPORT VekHomotopy3Sur* VekCreateHomotopy3Sur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekSurface* surface1, double start1, double end1,
                                                      const VekSurface* surface2, double start2, double end2,
                                                      const VekSurface* surface3, double start3, double end3,
                                                      const VekPoint* initial, VekSkillValue skill);
// A configuration is taken here as well, and the offsets keep their places after each surface.
PELMORA_EXPORT VekHomotopy3Sur* CreateHomotopy3Sur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekSurface* surface1, double start1, double end1,
                                                   const VekSurface* surface2, double start2, double end2,
                                                   const VekSurface* surface3, double start3, double end3,
                                                   const VekPoint* initial, VekSkillValue skill);

// --- Edge curves, and curves on surfaces. Null inputs raise VekGeoOpeInputError in VekCreateEdgeCurveOffset; the
// others return null.
PELMORA_EXPORT VekEdgeCurveOffset* VekCreateEdgeCurveOffset(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekEdgeCurve* edgeCurve,
                                                            const VekOffsetSurface* offset1,
                                                            const VekOffsetSurface* offset2, VekSkillValue skill);
// The offset surfaces need not be of class VekOffsetSurface here, and the surfaces they belong to
// are given separately. The order is both bases, then both offsets. As the four share a type,
// surface1, offset1, surface2, offset2 would compile too, but with the wrong meaning.
PELMORA_EXPORT VekEdgeCurveOffset* VekCreateEdgeCurveOffset(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekEdgeCurve* edgeCurve, const VekSurface* surface1,
                                                            const VekSurface* surface2, const VekSurface* offset1,
                                                            const VekSurface* offset2, VekSkillValue skill);
// `angle`: by which the wall leans. Only 0 is possible; others raise VekGeoOpeInternError.
PELMORA_EXPORT VekBorderForPocketOffset* VekCreateBorderForPocketOffset(VekGeoFactory* factory,
                                                                        VekSoftwareConfiguration* configuration,
                                                                        const VekPCurve* curve,
                                                                        const VekCrvLimits* limits, double angle,
                                                                        double offset, VekSkillValue skill);
// `angle` comes before `offset`, and both are doubles. If a call meant as angle 0 and offset 5 has
// the two swapped, it still compiles but asks for a wall that leans by 5.
PELMORA_EXPORT VekBorderForPocketOffset* CreateBorderForPocketOffset(VekGeoFactory* factory, const VekPCurve* curve,
                                                                     const VekCrvLimits* limits, double angle,
                                                                     double offset, VekSkillValue skill);
// The last two parameters are arrays of two pointers to surface parameters, not of two objects.
// The compiler does not enforce the size in the brackets, so the caller has to see to it that both
// elements exist. The limits are a reference and must always be given.
PELMORA_EXPORT VekConfusionEdgeCurveSur* VekCreateConfusionEdgeCurveSur(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edgeCurve,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekCurve* curve1, const VekCurve* curve2,
    const VekSurface* surface, const VekSurLimits& limits, const VekSurParam* const startOnSurface[2],
    const VekSurParam* const endOnSurface[2]);
// Finds the sense of a loop of curves on a surface. The arrays are borrowed.
PELMORA_EXPORT VekOrientationLoop* VekCreateOrientationLoop(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration, int n,
                                                            const VekPCurve* const* curves, const VekCrvParam* starts,
                                                            const VekCrvParam* ends);
// Wrong input is raised as an error.
PELMORA_EXPORT VekQuinticInterpolation* VekPrivCreateCrvQuinticInterpolation(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathSetOfPointsND* points,
    const double* params, VekMathSetOfPointsND* d1, VekMathSetOfPointsND* d2, const int* flags, int option);

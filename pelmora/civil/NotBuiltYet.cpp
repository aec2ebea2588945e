// What the factories of this family answer for operators that do not exist yet: an error with the name of the class that
// is missing. The definitions are weak: when a class comes with its own factory, that one is used. Delete its line then.

#include "VekFactoryTools.h"
#include "pelmora/factories/CivilFactories.h"

// The linker matches a weak definition by function name and parameter types, so a replacement has
// to repeat this list exactly, with the references and the const behind them. With any difference
// it becomes one more overload, and this one goes on answering.
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint&,
                                                const VekMathPoint&, double, const VekMathVector&, VekMathPlane&,
                                                Vek2DCurveEvaluator*&) {
  // This call must not come back, since nothing is returned after it. The references for results,
  // here the plane and the evaluator pointer, are not written before the error.
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// Takes one point, two vectors and two numbers, in 2D. The overloads of this function report the
// same class, so the message alone does not tell which of them was called.
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                const VekMathVector2D&, const VekMathVector2D&, double, double,
                                                VekCivilCurveType, VekCivilCurveEvaluator*&, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// A second point stands in place of the second vector, and a point and two numbers are passed by
// reference ahead of the evaluator.
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                const VekMathVector2D&, const VekMathPoint2D&, VekCivilCurveType,
                                                VekMathPoint2D&, double&, double&, VekCivilCurveEvaluator*&, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// The transition and the number after it are all that sets this apart from the next overload,
// whose other parameters are the same in the same order.
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                double, VekCivilInput_ClockOrientation, const VekMathPoint2D&, double,
                                                VekCivilCurve_CircleCircleTransition, double, VekCivilCurveType,
                                                VekMathPoint2D&, VekMathInterval&, double&, VekCivilCurveEvaluator*&,
                                                uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// The declaration in the header and this list have to change together: a definition with other
// types compiles as a new function, and the declared one is left without this stub.
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                double, VekCivilInput_ClockOrientation, const VekMathPoint2D&, double,
                                                VekCivilCurveType, VekMathPoint2D&, VekMathInterval&, double&,
                                                VekCivilCurveEvaluator*&, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// As before, with an existing evaluator added after the curve type. That one is input; the
// evaluator for the result is the reference to a pointer near the end.
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                double, VekCivilInput_ClockOrientation, const VekMathPoint2D&, double,
                                                VekCivilCurveType, const VekCivilCurveEvaluator*, VekMathPoint2D&,
                                                VekMathInterval&, double&, VekCivilCurveEvaluator*&, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// Starts from an evaluator instead of points. Unlike the 2D overloads above, it has no uchar at
// the end.
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                const VekCivilCurveEvaluator*, VekCivilCurveType,
                                                const VekCivilCurveParam&, VekCivilCurveEvaluator*&) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// Has two curve parameters and a transition, where the overload above has one parameter. A class
// that covers both still needs a definition for each, since each symbol is replaced on its own.
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                const VekCivilCurveEvaluator*, VekCivilCurveType,
                                                const VekCivilCurveParam&, const VekCivilCurveParam&,
                                                VekCivilCurve_CircleCircleTransition, VekCivilCurveEvaluator*&) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// The second point has no number of its own here; a curve parameter follows the curve type
// instead.
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                double, VekCivilInput_ClockOrientation, const VekMathPoint2D&,
                                                VekCivilCurveType, const VekCivilCurveParam&,
                                                VekCivilCurveEvaluator*&) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// Adds a second curve parameter and a transition to the one above, just as with the two overloads
// that start from an evaluator.
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                double, VekCivilInput_ClockOrientation, const VekMathPoint2D&,
                                                VekCivilCurveType, const VekCivilCurveParam&, const VekCivilCurveParam&,
                                                VekCivilCurve_CircleCircleTransition, VekCivilCurveEvaluator*&) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// Equals the overload with a point, a vector and a point, but for the number before the curve
// type. A call that leaves the number out reaches that one, with the same message.
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                const VekMathVector2D&, const VekMathPoint2D&, double,
                                                VekCivilCurveType, VekMathPoint2D&, double&, double&,
                                                VekCivilCurveEvaluator*&, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// The result is not near the end here: five pointers to numbers follow it. No argument is looked
// at, so null or not makes no difference to the stub.
[[gnu::weak]] long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*, const VekMathPoint2D&,
                                                const VekMathVector2D&, const VekMathVector2D&, VekCivilCurveType,
                                                VekCivilCurveEvaluator*&, const double*, const double*, const double*,
                                                const double*, const double*, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// Has the same parameter types as the overload with two vectors and two numbers, so only the
// function name keeps the two apart.
[[gnu::weak]] long VekCreateCivilCurveEvaluatorFromEnd(const VekTolerance&, VekSoftwareConfiguration*,
                                                       const VekMathPoint2D&, const VekMathVector2D&,
                                                       const VekMathVector2D&, double, double, VekCivilCurveType,
                                                       VekCivilCurveEvaluator*&, uchar) {
  VekNotBuiltYet("VekCivilCurveEvaluatorImp");
}
// The operator is the return value here, not a reference beside a long. A caller gets no null to
// test for, as the error comes before any return.
[[gnu::weak]] VekApproxCivilCurve* VekCreateApproxCivilCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekBasis2DCurveEvaluator*, const VekSurface*) {
  VekNotBuiltYet("VekApproxCivilCurveImp");
}
// Only the type of the evaluator differs from the one above, so a bare nullptr in its place would
// be ambiguous.
[[gnu::weak]] VekApproxCivilCurve* VekCreateApproxCivilCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                             const VekCivilCurveEvaluator*, const VekSurface*) {
  VekNotBuiltYet("VekApproxCivilCurveImp");
}
// The stubs from here on report another class. Those that share a reported name belong together
// when that class arrives.
[[gnu::weak]] VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                           const VekMathPoint2D&, const VekMathVector2D&,
                                                           const VekMathPoint2D&, const VekSurface*) {
  VekNotBuiltYet("VekApproxClothoideImp");
}
// Adds a number before the surface to the overload above.
[[gnu::weak]] VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                           const VekMathPoint2D&, const VekMathVector2D&,
                                                           const VekMathPoint2D&, double, const VekSurface*) {
  VekNotBuiltYet("VekApproxClothoideImp");
}
// Two vectors instead of a vector and a point, with five pointers to numbers after the surface.
[[gnu::weak]] VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                           const VekMathPoint2D&, const VekMathVector2D&,
                                                           const VekMathVector2D&, const VekSurface*, const double*,
                                                           const double*, const double*, const double*, const double*) {
  VekNotBuiltYet("VekApproxClothoideImp");
}
// Each of the two points has a number, with one orientation for both, as in the evaluator
// overloads of that form.
[[gnu::weak]] VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                           const VekMathPoint2D&, double,
                                                           VekCivilInput_ClockOrientation, const VekMathPoint2D&,
                                                           double, const VekSurface*) {
  VekNotBuiltYet("VekApproxClothoideImp");
}
// Adds the transition and its number, here just before the surface.
[[gnu::weak]] VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                           const VekMathPoint2D&, double,
                                                           VekCivilInput_ClockOrientation, const VekMathPoint2D&,
                                                           double, VekCivilCurve_CircleCircleTransition, double,
                                                           const VekSurface*) {
  VekNotBuiltYet("VekApproxClothoideImp");
}
// The reported name ends in Impl, not Imp as above. It is plain text that no compiler checks, so
// it has to be kept in step with the class by hand.
[[gnu::weak]] VekCivilCurveRecognizer* VekCreateCivilCurveRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                     const VekPCurve*) {
  VekNotBuiltYet("VekCivilCurveRecognizerImpl");
}
// Here the reported class has the same name as the return type, with no ending added.
[[gnu::weak]] VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType, const VekCivilCurveParam&,
                                                                      const VekCivilCurveParam&,
                                                                      const VekCivilCurveParam&) {
  VekNotBuiltYet("VekCivilTransitionInfo");
}
// Plain numbers take the place of the three curve parameters.
[[gnu::weak]] VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType, double, double, double) {
  VekNotBuiltYet("VekCivilTransitionInfo");
}
// Two type names that are easily confused stand side by side, VekCivilTransitionType and
// VekCivilTransitionInfoType. Their order matters for the match.
[[gnu::weak]] VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType,
                                                                      VekCivilTransitionInfoType, double) {
  VekNotBuiltYet("VekCivilTransitionInfo");
}
// Has no Vek in front, unlike the functions above, and a replacement must leave it so. It also
// takes a VekPGMCivilTransitionInfo, not the VekCivilTransitionInfo that the functions before it
// return.
[[gnu::weak]] VekComputeCivilTransitionCurves* CreateComputeCivilTransitionCurves(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint2D&, const VekMathVector2D&, const VekMathVector2D&,
    const VekMathPoint2D&, const VekMathVector2D&, const VekMathVector2D&, const VekPGMCivilTransitionInfo*,
    VekCivilCurveType) {
  VekNotBuiltYet("VekComputeCivilTransitionCurvesImpl");
}
// Two directions of one type follow each other, so exchanging them still compiles and links. A
// replacement has to keep their order by itself.
[[gnu::weak]] VekUnfoldCreaseCurveToExtrudeProfile* VekCreateVekUnfoldCreaseCurveToExtrudeProfile(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekMathDirection&, const VekMathDirection&, const VekCrvParam&,
    const VekPCurve*, const VekCrvLimits*) {
  VekNotBuiltYet("VekUnfoldCreaseCurveToExtrudeProfileImpl");
}
// One of four overloads, with or without a configuration and with one number or two. This one has
// the configuration and one number.
[[gnu::weak]] VekGeodesic* CreateGeodesicPointDir(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                  const VekSurParam*, const VekMathVector*, double, VekSkillValue) {
  VekNotBuiltYet("VekGeodesicPointDirCx8");
}
// With the configuration and two numbers.
[[gnu::weak]] VekGeodesic* CreateGeodesicPointDir(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                  const VekSurParam*, const VekMathVector*, double, double,
                                                  VekSkillValue) {
  VekNotBuiltYet("VekGeodesicPointDirCx8");
}
// Without a configuration, and with one number. Defining the overload that has the configuration
// does not replace this one.
[[gnu::weak]] VekGeodesic* CreateGeodesicPointDir(VekGeoFactory*, const VekSurface*, const VekSurParam*,
                                                  const VekMathVector*, double, VekSkillValue) {
  VekNotBuiltYet("VekGeodesicPointDirCx8");
}
// Without a configuration, and with two numbers.
[[gnu::weak]] VekGeodesic* CreateGeodesicPointDir(VekGeoFactory*, const VekSurface*, const VekSurParam*,
                                                  const VekMathVector*, double, double, VekSkillValue) {
  VekNotBuiltYet("VekGeodesicPointDirCx8");
}
// Returns a VekGeodesicOperator, not a VekGeodesic as the four above, and has a number between the
// surface parameter and the vector.
[[gnu::weak]] VekGeodesicOperator* CreateGeodesicCircle(VekGeoFactory*, const VekSurface*, const VekSurParam*, double,
                                                        const VekMathVector*, double, double, VekSkillValue) {
  VekNotBuiltYet("VekGeodesicCircle");
}
// When a replacement sits in a static library, its object has to be linked for some other reason,
// too: a linker usually fetches no archive member for a symbol that already has a definition, even
// a weak one.
[[gnu::weak]] VekGeodesicOperator* CreateGeodesicParallel(VekGeoFactory*, const VekPCurve*, double, VekSkillValue) {
  VekNotBuiltYet("VekGeodesicParallel");
}

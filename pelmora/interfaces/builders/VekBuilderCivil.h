/*
 * Creates operators and evaluators for transition curves between lines and circles, and computes
 * how such curves join two given ends. Results leave in two ways: the CreateApprox methods return
 * an interface object made by Wrap, while the evaluator methods return a long status and hand out
 * the plain object through a reference to a pointer. One form of
 * ComputeCivilTransitionCurvesInformation makes an evaluator, takes out the inner one and gives
 * that to the caller. The other methods only pass arguments on, so what has to be kept right in
 * them is the order.
 */
#pragma once

#include "VekBuilder.h"
#include "VekBuilderAnswers.h"
#include "VekCivilCurveEvaluator.h"
#include "VekIPGMApproxCivilCurveImpl.h"
#include "VekIPGMApproxClothoideImpl.h"
#include "pelmora/civil/VekApproxClothoide.h"
#include "pelmora/civil/VekComputeCivilTransitionCurves.h"
#include "pelmora/factories/CivilFactories.h"

// What the third builder makes for roads and railways.
class VekBuilderCivil : public VekBuilderAnswers {
 public:
  VekIPGMApproxCivilCurve* CreateApproxCivilCurve(Factory factory, Rules rules, const VekBasis2DCurveEvaluator* cable,
                                                  const VekSurface* plane) override {
    // Wrap holds the operator in a unique_ptr until the interface object exists, so a failed
    // allocation deletes the operator and gives null. A null operator gives null too, so the
    // result doesn't tell which of the two happened.
    return Wrap<VekIPGMApproxCivilCurveImpl>(::VekCreateApproxCivilCurve(factory, rules, cable, plane));
  }
  VekIPGMApproxCivilCurve* CreateApproxCivilCurve(Factory factory, Rules rules,
                                                  const VekCivilCurveEvaluator* civilCurveEvaluator,
                                                  const VekSurface* plane) override {
    return Wrap<VekIPGMApproxCivilCurveImpl>(::VekCreateApproxCivilCurve(factory, rules, civilCurveEvaluator, plane));
  }
  // The only form that works from 3D points and the only one that hands out a Vek2DCurveEvaluator
  // instead of a VekCivilCurveEvaluator. plane is a non-const reference, a second result beside
  // cable.
  long CreateCivilCurveEvaluator(const VekTolerance& tolerance, Rules rules, const VekMathPoint& first,
                                 const VekMathPoint& second, double length, const VekMathVector& gravity,
                                 VekMathPlane& plane, Vek2DCurveEvaluator*& cable) override {
    return ::VekCreateCivilCurveEvaluator(tolerance, rules, first, second, length, gravity, plane, cable);
  }
  // The last parameter has the same name as its type. From its declaration on, and in the whole
  // body, uchar means the parameter, so another parameter of type uchar could not follow it and
  // the body can't use the type by that name. The same holds for the other forms written this way.
  long CreateCivilCurveEvaluator(const VekTolerance& tolerance, Rules rules, const VekMathPoint2D& start,
                                 const VekMathVector2D& tangent, const VekMathVector2D& side, double length,
                                 double radius, VekCivilCurveType civilCurveType,
                                 VekCivilCurveEvaluator*& civilCurveEvaluator, uchar uchar) override {
    return ::VekCreateCivilCurveEvaluator(tolerance, rules, start, tangent, side, length, radius, civilCurveType,
                                          civilCurveEvaluator, uchar);
  }
  // The end point is given here and length is a result, the reverse of the form above, where
  // length is an input. origin and a come back by reference as well.
  long CreateCivilCurveEvaluator(const VekTolerance& tolerance, Rules rules, const VekMathPoint2D& start,
                                 const VekMathVector2D& tangent, const VekMathPoint2D& end,
                                 VekCivilCurveType civilCurveType, VekMathPoint2D& origin, double& length, double& a,
                                 VekCivilCurveEvaluator*& civilCurveEvaluator, uchar accurate) override {
    return ::VekCreateCivilCurveEvaluator(tolerance, rules, start, tangent, end, civilCurveType, origin, length, a,
                                          civilCurveEvaluator, accurate);
  }
  // Only the first circle has a centre. For the second there are a start point, radius2, a length
  // and the kind of circle-to-circle transition; origin, domain and a are results.
  long CreateCivilCurveEvaluator(const VekTolerance& tolerance, Rules rules, const VekMathPoint2D& centre,
                                 double radius1, VekCivilInput_ClockOrientation civilInput_ClockOrientation,
                                 const VekMathPoint2D& start, double radius2,
                                 VekCivilCurve_CircleCircleTransition civilCurve_CircleCircleTransition, double length,
                                 VekCivilCurveType civilCurveType, VekMathPoint2D& origin, VekMathInterval& domain,
                                 double& a, VekCivilCurveEvaluator*& civilCurveEvaluator, uchar uchar) override {
    return ::VekCreateCivilCurveEvaluator(tolerance, rules, centre, radius1, civilInput_ClockOrientation, start,
                                          radius2, civilCurve_CircleCircleTransition, length, civilCurveType, origin,
                                          domain, a, civilCurveEvaluator, uchar);
  }
  // Both centres are given here, so the start point, the length and the kind of transition that
  // the form above needs are not taken.
  long CreateCivilCurveEvaluator(const VekTolerance& tolerance, Rules rules, const VekMathPoint2D& centre1,
                                 double radius1, VekCivilInput_ClockOrientation civilInput_ClockOrientation,
                                 const VekMathPoint2D& centre2, double radius2, VekCivilCurveType civilCurveType,
                                 VekMathPoint2D& origin, VekMathInterval& domain, double& a,
                                 VekCivilCurveEvaluator*& civilCurveEvaluator, uchar uchar) override {
    return ::VekCreateCivilCurveEvaluator(tolerance, rules, centre1, radius1, civilInput_ClockOrientation, centre2,
                                          radius2, civilCurveType, origin, domain, a, civilCurveEvaluator, uchar);
  }
  // Takes the inputs of the form above plus previous, which can't be changed through its pointer
  // to const; the new evaluator comes back separately in civilCurveEvaluator.
  long CreateCivilCurveEvaluator(const VekTolerance& tolerance, Rules rules, const VekMathPoint2D& centre1,
                                 double radius1, VekCivilInput_ClockOrientation civilInput_ClockOrientation,
                                 const VekMathPoint2D& centre2, double radius2, VekCivilCurveType civilCurveType,
                                 const VekCivilCurveEvaluator* previous, VekMathPoint2D& origin,
                                 VekMathInterval& domain, double& a, VekCivilCurveEvaluator*& civilCurveEvaluator,
                                 uchar uchar) override {
    return ::VekCreateCivilCurveEvaluator(tolerance, rules, centre1, radius1, civilInput_ClockOrientation, centre2,
                                          radius2, civilCurveType, previous, origin, domain, a, civilCurveEvaluator,
                                          uchar);
  }
  long CreateCivilCurveEvaluator(const VekTolerance& tolerance, Rules rules, const VekCivilCurveEvaluator* previous,
                                 VekCivilCurveType civilCurveType, const VekCivilCurveParam& civilCurveParam,
                                 VekCivilCurveEvaluator*& civilCurveEvaluator) override {
    return ::VekCreateCivilCurveEvaluator(tolerance, rules, previous, civilCurveType, civilCurveParam,
                                          civilCurveEvaluator);
  }
  // Both VekCivilCurveParam arguments have one type, so only their order tells them apart. The
  // form with a circle and two parameters keeps the same order.
  long CreateCivilCurveEvaluator(const VekTolerance& tolerance, Rules rules, const VekCivilCurveEvaluator* previous,
                                 VekCivilCurveType civilCurveType, const VekCivilCurveParam& civilCurveParam1,
                                 const VekCivilCurveParam& civilCurveParam2,
                                 VekCivilCurve_CircleCircleTransition civilCurve_CircleCircleTransition,
                                 VekCivilCurveEvaluator*& civilCurveEvaluator) override {
    return ::VekCreateCivilCurveEvaluator(tolerance, rules, previous, civilCurveType, civilCurveParam1,
                                          civilCurveParam2, civilCurve_CircleCircleTransition, civilCurveEvaluator);
  }
  // Counterpart of the one-parameter form with previous: a circle, its orientation and a start
  // point take the place of the earlier evaluator.
  long CreateCivilCurveEvaluator(const VekTolerance& tolerance, Rules rules, const VekMathPoint2D& centre,
                                 double radius, VekCivilInput_ClockOrientation civilInput_ClockOrientation,
                                 const VekMathPoint2D& start, VekCivilCurveType civilCurveType,
                                 const VekCivilCurveParam& civilCurveParam,
                                 VekCivilCurveEvaluator*& civilCurveEvaluator) override {
    return ::VekCreateCivilCurveEvaluator(tolerance, rules, centre, radius, civilInput_ClockOrientation, start,
                                          civilCurveType, civilCurveParam, civilCurveEvaluator);
  }
  // Last of a set of four: the curve starts from an evaluator or from a circle, and takes either
  // one parameter, or two with a circle-to-circle transition.
  long CreateCivilCurveEvaluator(const VekTolerance& tolerance, Rules rules, const VekMathPoint2D& centre,
                                 double radius, VekCivilInput_ClockOrientation civilInput_ClockOrientation,
                                 const VekMathPoint2D& start, VekCivilCurveType civilCurveType,
                                 const VekCivilCurveParam& civilCurveParam1, const VekCivilCurveParam& civilCurveParam2,
                                 VekCivilCurve_CircleCircleTransition civilCurve_CircleCircleTransition,
                                 VekCivilCurveEvaluator*& civilCurveEvaluator) override {
    return ::VekCreateCivilCurveEvaluator(tolerance, rules, centre, radius, civilInput_ClockOrientation, start,
                                          civilCurveType, civilCurveParam1, civilCurveParam2,
                                          civilCurve_CircleCircleTransition, civilCurveEvaluator);
  }
  // The inputs are a line, as a point and a direction, and a circle. start is a result here, along
  // with length and a, although several other forms take a start point as input.
  long CreateCivilCurveEvaluator(const VekTolerance& tolerance, Rules rules, const VekMathPoint2D& onLine,
                                 const VekMathVector2D& direction, const VekMathPoint2D& centre, double radius,
                                 VekCivilCurveType civilCurveType, VekMathPoint2D& start, double& length, double& a,
                                 VekCivilCurveEvaluator*& civilCurveEvaluator, uchar uchar) override {
    return ::VekCreateCivilCurveEvaluator(tolerance, rules, onLine, direction, centre, radius, civilCurveType, start,
                                          length, a, civilCurveEvaluator, uchar);
  }
  // The resulting evaluator stands before the five measures, not near the end as in the other
  // forms. a2, length, radius, angle and shifting are all const double*, so two swapped ones would
  // compile; CreateApproxClothoide takes them in this same order.
  long CreateCivilCurveEvaluator(const VekTolerance& tolerance, Rules rules, const VekMathPoint2D& start,
                                 const VekMathVector2D& tangent, const VekMathVector2D& side,
                                 VekCivilCurveType civilCurveType, VekCivilCurveEvaluator*& civilCurveEvaluator,
                                 const double* a2, const double* length, const double* radius, const double* angle,
                                 const double* shifting, uchar uchar) override {
    return ::VekCreateCivilCurveEvaluator(tolerance, rules, start, tangent, side, civilCurveType, civilCurveEvaluator,
                                          a2, length, radius, angle, shifting, uchar);
  }
  // Needs a name of its own: its parameter types are exactly those of the
  // CreateCivilCurveEvaluator form with start, tangent, side, length and radius, so the compiler
  // could not tell two overloads apart. Only the meaning differs, as the point given is the end of
  // the curve.
  long CreateCivilCurveEvaluatorFromEnd(const VekTolerance& tolerance, Rules rules, const VekMathPoint2D& end,
                                        const VekMathVector2D& tangent, const VekMathVector2D& side, double length,
                                        double radius, VekCivilCurveType civilCurveType,
                                        VekCivilCurveEvaluator*& civilCurveEvaluator, uchar uchar) override {
    return ::VekCreateCivilCurveEvaluatorFromEnd(tolerance, rules, end, tangent, side, length, radius, civilCurveType,
                                                 civilCurveEvaluator, uchar);
  }
  // A single orientation is given for the two circles and stands next to radius1, while
  // ComputeParamClothoide takes one for each circle.
  VekIPGMApproxClothoide* CreateApproxClothoide(Factory factory, Rules rules, const VekMathPoint2D& centre1,
                                                double radius1,
                                                VekCivilInput_ClockOrientation civilInput_ClockOrientation,
                                                const VekMathPoint2D& centre2, double radius2,
                                                const VekSurface* plane) override {
    return Wrap<VekIPGMApproxClothoideImpl>(::VekCreateApproxClothoide(
        factory, rules, centre1, radius1, civilInput_ClockOrientation, centre2, radius2, plane));
  }
  // This form and the next begin with the same types, point, vector and point, and the extra
  // double picks between them: with a radius the second point is a circle's centre, without it the
  // end of the curve.
  VekIPGMApproxClothoide* CreateApproxClothoide(Factory factory, Rules rules, const VekMathPoint2D& start,
                                                const VekMathVector2D& tangent, const VekMathPoint2D& end,
                                                const VekSurface* plane) override {
    return Wrap<VekIPGMApproxClothoideImpl>(::VekCreateApproxClothoide(factory, rules, start, tangent, end, plane));
  }
  VekIPGMApproxClothoide* CreateApproxClothoide(Factory factory, Rules rules, const VekMathPoint2D& onLine,
                                                const VekMathVector2D& direction, const VekMathPoint2D& centre,
                                                double radius, const VekSurface* plane) override {
    return Wrap<VekIPGMApproxClothoideImpl>(
        ::VekCreateApproxClothoide(factory, rules, onLine, direction, centre, radius, plane));
  }
  // plane comes before the five measures here, and not last as in the other forms.
  VekIPGMApproxClothoide* CreateApproxClothoide(Factory factory, Rules rules, const VekMathPoint2D& start,
                                                const VekMathVector2D& tangent, const VekMathVector2D& side,
                                                const VekSurface* plane, const double* a2, const double* length,
                                                const double* radius, const double* angle,
                                                const double* shifting) override {
    return Wrap<VekIPGMApproxClothoideImpl>(
        ::VekCreateApproxClothoide(factory, rules, start, tangent, side, plane, a2, length, radius, angle, shifting));
  }
  // rules come before tolerance here, the reverse of CreateCivilCurveEvaluator. The orientations
  // are plain uchar values, one for each circle, and the last four references are the results.
  long ComputeParamClothoide(Rules rules, const VekTolerance& tolerance, const VekMathPoint2D& centre1, double radius1,
                             uchar orientation1, const VekMathPoint2D& centre2, double radius2, uchar orientation2,
                             double length1, double length2, VekMathPoint2D& start1, VekMathPoint2D& start2,
                             VekMathVector2D& tangent1, VekMathVector2D& tangent2) override {
    return ::VekComputeParamClothoide(rules, tolerance, centre1, radius1, orientation1, centre2, radius2, orientation2,
                                      length1, length2, start1, start2, tangent1, tangent2);
  }
  // centre comes back between start1 and start2. All three are VekMathPoint2D references, so a
  // swap would compile. overlaps and hasNoArc are further results beside the returned status.
  long ComputeParamClothoide(Rules rules, const VekTolerance& tolerance, const VekMathPoint2D& point1,
                             const VekMathVector2D& direction1, const VekMathVector2D& side1,
                             const VekMathPoint2D& point2, const VekMathVector2D& direction2,
                             const VekMathVector2D& side2, double length1, double length2, double radius,
                             VekMathPoint2D& start1, VekMathPoint2D& centre, VekMathPoint2D& start2, uchar& overlaps,
                             uchar& hasNoArc) override {
    return ::VekComputeParamClothoide(rules, tolerance, point1, direction1, side1, point2, direction2, side2, length1,
                                      length2, radius, start1, centre, start2, overlaps, hasNoArc);
  }
  // Callers want a Vek2DCurveEvaluator, but the free function makes a VekCivilCurveEvaluator
  // around one. The inner evaluator is therefore taken out and the outer object deleted, after
  // which the caller has to release curve.
  long ComputeCivilTransitionCurvesInformation(Factory factory, Rules rules, const VekMathPoint2D& point1,
                                               const VekMathVector2D& direction1, const VekMathVector2D& side1,
                                               const VekMathPoint2D& point2, const VekMathVector2D& direction2,
                                               const VekMathVector2D& side2, const VekPGMCivilTransitionInfo* info,
                                               VekCivilCurveType type, VekMathPoint2D& start,
                                               Vek2DCurveEvaluator*& curve, VekMathPoint2D& end) override {
    // Null to start with, so that the test below can tell whether an evaluator was made.
    VekCivilCurveEvaluator* made = nullptr;
    const long status = ::VekComputeCivilTransitionCurvesInformation(factory, rules, point1, direction1, side1, point2,
                                                                     direction2, side2, info, type, start, made, end);
    // Does not look at status. If nothing was made, curve keeps the value it came with, so the
    // caller should set it to null before the call.
    if (made) {
      curve = made->GetEvaluator();
      // Has to come before the delete: an outer object still in charge of the evaluator's memory
      // would free it, and curve would point to a dead object.
      made->SetEvaluatorMemoryToBeManaged(0);  // it is the caller's now
      delete made;
    }
    // Returned just as the free function gave it, even when an evaluator was handed over, so
    // callers should look at both status and curve.
    return status;
  }
  // Describes the join by points and a radius and makes no evaluator, so there is nothing to
  // release. Of the three uchar arguments, the first two are results and only reverse is an input.
  long ComputeCivilTransitionCurvesInformation(Factory factory, Rules rules, const VekMathPoint2D& point1,
                                               const VekMathVector2D& direction1, const VekMathVector2D& side1,
                                               const VekMathPoint2D& point2, const VekMathVector2D& direction2,
                                               const VekMathVector2D& side2, const VekPGMCivilTransitionInfo* info,
                                               VekCivilCurveType type, VekMathPoint2D& start, VekMathPoint2D& centre,
                                               double& radius, VekMathPoint2D& end, uchar& isSelfIntersecting,
                                               uchar& isConfused, uchar reverse) override {
    return ::VekComputeCivilTransitionCurvesInformation(factory, rules, point1, direction1, side1, point2, direction2,
                                                        side2, info, type, start, centre, radius, end,
                                                        isSelfIntersecting, isConfused, reverse);
  }
  // Same as the form above without the radius result; that missing double& is what tells the two
  // overloads apart.
  long ComputeCivilTransitionCurvesInformation(Factory factory, Rules rules, const VekMathPoint2D& point1,
                                               const VekMathVector2D& direction1, const VekMathVector2D& side1,
                                               const VekMathPoint2D& point2, const VekMathVector2D& direction2,
                                               const VekMathVector2D& side2, const VekPGMCivilTransitionInfo* info,
                                               VekCivilCurveType type, VekMathPoint2D& start, VekMathPoint2D& centre,
                                               VekMathPoint2D& end, uchar& isSelfIntersecting, uchar& isConfused,
                                               uchar reverse) override {
    return ::VekComputeCivilTransitionCurvesInformation(factory, rules, point1, direction1, side1, point2, direction2,
                                                        side2, info, type, start, centre, end, isSelfIntersecting,
                                                        isConfused, reverse);
  }
};

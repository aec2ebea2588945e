// Questions about lengths of curves, and about the mass properties of curves and faces.

#include <pelmora/factories/MassFactories.h>
#include <pelmora/mass/VekCrvLengths.h>
#include <pelmora/mass/VekCrvMeasures.h>
#include <pelmora/mass/VekCurveCurvilinearParameterization.h>
#include <pelmora/mass/VekCurveUserParameterization.h>
#include <pelmora/mass/VekMassProperties1D.h>
#include <pelmora/mass/VekMassProperties3D.h>
#include <pelmora/mass/VekMassProperties3DInfo.h>
#include <pelmora/mass/VekPCrvLengthUV.h>
#include <pelmora/mass/VekStabilizedOrientation.h>

#include <algorithm>
#include <cmath>

#include "Questions.h"
#include "VekCurve.h"
#include "VekMath3x3Matrix.h"
#include "VekMathBox.h"
#include "VekMathFunctionX.h"
#include "VekMathPolynomX.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekSurface.h"

static void AskLengths(const Round& round) {
  const VekCurve* const curve = round.curves[0];
  const VekCrvLimits whole = GetPart(*curve, 0, 1), &part = round.curveParts[0];
  // Lengths up to a parameter depend on the end from which they count: a place 30 from one end of
  // a curve of 100 is 70 from the other. Derivatives depend on how fast the parameter runs. Such
  // answers can be left out below.
  const bool countsFromElsewhere = RunsBack(*curve) || StartsElsewhere(*curve),
             hasOtherSpeed = Description::Get().Has("nurbs") || GetPace(*curve) != 1;
  round.Put("CrvLengths", 4, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekCrvLengths> lengths(VekCreateVekCrvLengths(
        question.rules, question.isUsed ? round.curves[1] : curve, question.isUsed ? VekSkillRunNow : VekSkillUnrun));
    const VekCrvLimits& measured = question.option == 1 ? part : whole;
    // A used operator was made for the other curve and has already run. The interval is in
    // parameters of the curve asked about, so it is set after the change of curve, and only then
    // does Run count.
    if (question.isUsed) lengths->SetOtherCurve(curve);
    lengths->SetCurveInterval(measured.GetLowParam(), measured.GetHighParam());
    if (question.option == 2) lengths->SetTolerance(0.1_mm);
    answer << lengths->Run() << lengths->GetCurveLength();
    if (countsFromElsewhere && answer.IsLeftOut()) return;
    if (question.option == 2 && IsOtherKind(*curve) && answer.IsLeftOut()) return;  // nor are they exact
    // Order 1 asks for rates instead of lengths and parameters, which is why the speed of the
    // parameters matters only for option 3.
    const int order = question.option == 3 ? 1 : 0;
    if (order && hasOtherSpeed && answer.IsLeftOut()) return;
    for (const double ratio : {0.3, 0.8}) {
      answer << lengths->GetLengthFromCurveParam(GetParamAt(*curve, ratio).GetParam(), order);
      // The way back from a length to a parameter: for ratio 0.3 and a total of 50 it looks for
      // the place at length 15. The result is then told as a parameter of the drawing.
      const double param = lengths->GetCurveParamFromLength(ratio * lengths->GetCurveLength(), order);
      answer << GetDrawnParam(*curve, curve->CreateParam(param));
    }
  });

  round.Put("CrvMeasures", 3, [&](const Question& question, Answer& answer) {
    const auto type = question.option == 2 ? VekMeasureArcLength : VekMeasureTangentTurning;
    const std::unique_ptr<VekCrvMeasures> measures(
        VekCrvMeasures::Create(question.rules, question.isUsed ? round.curves[1] : curve, type));
    const VekCrvLimits& measured = question.option == 1 ? part : whole;
    if (question.isUsed) measures->Run(), measures->SetCurve(curve);
    measures->SetCurveInterval(measured.GetLowParam(), measured.GetHighParam());
    answer << measures->Run() << measures->GetTotalCurveMeasure();
    if (countsFromElsewhere && answer.IsLeftOut()) return;
    answer << measures->GetMeasureFromCurveParam(GetParamAt(*curve, 0.6).GetParam(), 0);
  });

  round.Put("NormDerivFunction", 1, [&](const Question& question, Answer& answer) {
    // IsLeftOut is asked only if the first condition holds. If it says no, the values are told in
    // spite of the other speed.
    if (hasOtherSpeed && answer.IsLeftOut()) return;
    const std::unique_ptr<VekMathFunctionX> speed(VekCreateNormDerivFunction(question.rules, curve));
    for (const double ratio : {0.1, 0.47, 0.9}) answer << speed->Eval(GetParamAt(*curve, ratio).GetParam());
  });

  round.Put("PCrvLengthUV", 3, [&](const Question& question, Answer& answer) {
    VekPCurve* const flat = round.onPlane[question.option];
    VekPCrvLengthUV length(question.rules, flat->GetStartLimit(), GetParamAt(*flat, 0.7), flat, 1e-4_mm);
    if (question.isUsed) length.Run();
    length.Run();
    answer << length.GetLength();
  });
}

static void AskOtherParameters(const Round& round) {
  const VekCurve* const curve = round.curves[0];
  const auto tell = [](Answer& answer, VekCurve* result, const VekCrvLimits& limits) {
    answer << result;
    if (result) answer << limits.GetLowParam() << limits.GetHighParam();
  };
  round.Put("CurveCurvilinearParameterization", 2, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekCurveCurvilinearParameterization> byLength(VekCreateCurveCurvilinearParameterization(
        question.factory, question.rules, curve, question.option ? round.curveParts[0] : GetPart(*curve, 0, 1),
        0.001_mm));
    if (question.isUsed) byLength->Run();
    answer << byLength->Run();
    VekCrvLimits limits;
    VekCurve* const result = byLength->GetResult(limits);
    tell(answer, result, limits);
  });

  round.Put("CurveUserParameterization", 2, [&](const Question& question, Answer& answer) {
    // The function is one of the former parameters.
    if ((HasOtherParameters(*curve) || Description::Get().Has("nurbs")) && answer.IsLeftOut()) return;
    const double coefficients[] = {3_mm, question.option ? -2. : 2.};
    // The operator gets only the address of this function, which is declared first and so outlives
    // it. The option changes just the sign of the second coefficient.
    VekMathPolynomX function(1, coefficients);
    const std::unique_ptr<VekCurveUserParameterization> byFunction(VekCreateCurveUserParameterization(
        question.factory, question.rules, curve, GetPart(*curve, 0, 1), &function, 0.001_mm));
    if (question.isUsed) byFunction->Run();
    answer << byFunction->Run();
    VekCrvLimits limits;
    VekCurve* const result = byFunction->GetResult(limits);
    tell(answer, result, limits);
  });

  round.Put("StabilizedOrientation", 2, [&](const Question& question, Answer& answer) {
    // It is seen along a fixed direction, from where it begins.
    if ((!Description::Get().KeepsDirections() || StartsElsewhere(*curve)) && answer.IsLeftOut()) return;
    int orientation = 0;
    answer << GetStabilizedOrientation(question.rules, curve,
                                       question.option ? round.curveParts[0] : GetPart(*curve, 0, 1), orientation,
                                       question.factory->GetToleranceObject());
    answer << orientation;
  });
}

// The second moments of a mass 1 about its centre, along the axes of the drawing.
static VekMath3x3Matrix TurnBack(const VekMath3x3Matrix& moments) {
  // The map and the way back are inverse, so a scale cancels out: with scale 2, one matrix doubles
  // and the other halves. Only the axes are turned, and the moments keep the size that they have
  // in the scene.
  VekMath3x3Matrix turn, back;
  Description::Get().GetMap().GetMatrix(turn), Description::Get().GetWayBack().GetMatrix(back);
  return back * moments * turn;
}

// The same about the origin, by which the axes of the scene were moved away.
static VekMath3x3Matrix MoveBack(const VekMath3x3Matrix& moments, const VekMathPoint& centre) {
  const Description& now = Description::Get();
  if (now.IsPlain()) return moments;
  // Both lead from an origin to the centre: far in the scene, near in the drawing. The way back
  // also undoes the scale, so near is multiplied by it again to match the moments, which stay in
  // the size of the scene.
  const VekMathVector far = centre - VekMathPoint(),
                      near = (now.GetWayBack() * centre - VekMathPoint()) * now.GetScale();
  // For mass 1, moving the moments from the origin to the centre takes away the products of the
  // coordinates: with the centre at x = 10, an xx of 103 becomes 3. Turning is right only about
  // the centre, so it comes between this step and adding near.
  VekMath3x3Matrix result(moments.GetColumn(0) - far * far[0], moments.GetColumn(1) - far * far[1],
                          moments.GetColumn(2) - far * far[2]);
  result = TurnBack(result);
  return VekMath3x3Matrix(result.GetColumn(0) + near * near[0], result.GetColumn(1) + near * near[1],
                          result.GetColumn(2) + near * near[2]);
}

static void AskMassOfCurve(const Round& round) {
  const VekCurve* const curve = round.curves[0];
  round.Put("MassProperties1D", 4, [&](const Question& question, Answer& answer) {
    const VekCrvLimits limits = question.option == 1 ? round.curveParts[0] : GetPart(*curve, 0, 1);
    const VekCrvParam &low = limits.GetLow(), &high = limits.GetHigh();
    VekMassProperties1D mass(question.rules, curve);
    // A used object has already answered for another part of the curve, up to ratio 0.3, before it
    // is asked about the limits.
    if (question.isUsed) mass.GetCenterOfGravity(low, GetParamAt(*curve, 0.3));
    if (question.option == 2) mass.SetPrecision(0.1_mm);
    if (question.option == 3) mass.SetEstimateInit(1);
    double length = 0;
    VekMathPoint centre;
    answer << mass.GetMassProperties(low, high, &length, &centre, nullptr) << length;
    // As exact as asked for, wherever the curve lies.
    if (question.option == 2)
      answer.AddOpen(centre.GetX()).AddOpen(centre.GetY()).AddOpen(centre.GetZ());
    else
      answer << centre;
    answer << mass.GetLengthFromParams(high, low) << mass.IdenticalParams(low, high, 0.9 * length);
    const bool runsBack = RunsBack(*curve);  // then these lengths count from the other end
    // The third counts from the low end of the drawing and the quarter from its high end. For
    // length 12 these are 4 from low and -3 from high; on a curve that runs back, they are -4 from
    // high and 3 from low.
    const double third = GetDrawnParam(
                     *curve, mass.GetParamFromLength(runsBack ? high : low, (runsBack ? -length : length) / 3)),
                 quarter = GetDrawnParam(
                     *curve, mass.GetParamFromLength(runsBack ? low : high, (runsBack ? length : -length) / 4));
    StartsElsewhere(*curve) ? answer.AddOpen(third).AddOpen(quarter) : answer << third << quarter;
    // Far from the origin, rounding covers what is left when they are moved back.
    if (Description::Get().Has("moved") && answer.IsLeftOut()) return;
    // Dividing by the length makes the mass 1, as MoveBack expects. The centre has to be known by
    // now, so GetMassProperties comes first.
    const VekMath3x3Matrix moments = MoveBack(mass.GetInertiaMatrix(low, high) / length, centre);
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) answer << moments.GetCoef(j, i);
  });
}

// The borders of a face: along the limits of its surface, or a circle; perhaps with a round hole.
static std::vector<std::vector<VekPCurve*>> MakeLoops(VekGeoFactory* factory, VekSurface* surface, bool isRound,
                                                      bool hasHole) {
  const VekSurParam middle = GetParamAt(*surface, 0.5, 0.5);
  const double width = GetWidth(*surface);
  std::vector<std::vector<VekPCurve*>> loops(1);
  if (isRound) {
    loops[0] = {factory->CreatePCircle(0.4 * width, middle, surface)};
  } else {
    constexpr double kCorners[][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
    const bool runsLeft = GetSide(*surface) == Description::Get().GetSense();  // in the parameters of the surface
    for (int i = 0; i < 4; ++i) {
      // One way the corners are taken as 0 to 1, 1 to 2 and so on, the other way as 4 to 3, 3 to
      // 2, down to 0. Each line starts where the last one ended, and the loop closes at corner 0
      // either way.
      const double *const from = kCorners[runsLeft ? i : 4 - i], *const to = kCorners[runsLeft ? i + 1 : 3 - i];
      loops[0].push_back(DrawLine(surface, from, to));
    }
  }
  // The hole comes last, as the caller takes the first loop for the outer border and the rest for
  // holes.
  if (hasHole) loops.push_back({factory->CreatePCircle(0.1 * width, middle, surface)});
  return loops;
}

static void AskMassOfFace(const Round& round) {
  VekSurface* const surface = round.surfaces[0];
  round.Put("MassProperties3D", 6, [&](const Question& question, Answer& answer) {
    constexpr double kTolerance = 1e-4;  // a share of the volume or area
    constexpr double kDivisor = 1;
    const VekSurLimits limits = GetPart(*surface, 0, 1, 0, 1);
    VekMathBox box;
    surface->GetBoundingBox(limits, box);
    double boxVolume, errors[11], relativeErrors[11];
    VekMathPoint mean;
    int order[13];
    // This call fills the mean, the orders and both arrays of errors from the box, so it has to
    // come before the object that is made from them for the options of a whole body.
    VekMassProperties3D::CalculateErrorMax(3, 1, kTolerance, kDivisor, box, boxVolume, mean, order, errors,
                                           relativeErrors);
    // The six options are two ways to set the errors times three borders: along the limits, round,
    // or with a hole. Option 5 is thus a share of a body, with a hole.
    const bool isShareOfBody = question.option >= 3, isRound = question.option % 3 == 1,
               hasHole = question.option % 3 == 2;
    // It depends on all faces, and on the box of this one.
    const Description& now = Description::Get();
    const bool hasSameBox =
        now.KeepsPlaces() && !now.Has("nurbs") && !now.HasOtherKnots() && !StartsElsewhere(*surface);
    if (isShareOfBody && !hasSameBox && answer.IsLeftOut()) return;
    VekMassProperties3D mass =
        isShareOfBody ? VekMassProperties3D(question.rules, 0, mean, order, errors, relativeErrors, surface, &limits)
                      : VekMassProperties3D(question.rules, 1, kTolerance, kDivisor, box, surface, &limits);
    // Here isUsed stands for other integration settings and not for an earlier run. They are set
    // before the first curve is handed over.
    if (question.isUsed) mass.SetIntegrationType(IntegrationTypeExact), mass.SetIntegrationV(true);
    const auto loops = MakeLoops(question.factory, surface, isRound, hasHole);
    for (const auto& loop : loops)
      for (VekPCurve* const curve : loop) {
        // The curves go in one by one, loop after loop, with the first of each loop marked as its
        // start. The test compares addresses, so loop has to be a reference: a copy would never be
        // the first element, and the outer border would count as a hole.
        const bool isHole = &loop != &loops[0];  // runs the other way
        mass.CalculateOnCurrentPCurve(curve == loop[0], !isHole, curve, curve->GetStartLimit(), curve->GetEndLimit());
      }
    double volume = 0, area = 0, inertia[6] = {}, volumeError, areaError;
    VekMathPoint centre;
    VekMathVector centreError;
    mass.GetResult(&volume, &area, &centre, inertia, &volumeError, &areaError, &centreError);
    constexpr double kCoarse = 0.1;  // a NURBS copy has another area
    // The factor makes a difference in area weigh only a tenth: 0.5 becomes 0.05. The volume and
    // the centre go in at full weight.
    answer << volume << kCoarse * area << centre;
    // Six values fill nine places, since the matrix is symmetric: inertia[5] stands at row 0,
    // column 1 and at row 1, column 0. It therefore makes no difference whether rows or columns
    // are read first.
    const double rows[] = {inertia[0], inertia[5], inertia[4], inertia[5], inertia[1],
                           inertia[3], inertia[4], inertia[3], inertia[2]};  // xx, yy, zz, yz, xz, xy
    const VekMath3x3Matrix drawn = TurnBack(VekMath3x3Matrix(rows));
    // The pairs follow the order of the six values, the diagonal first. The divisor is at least 1
    // square millimetre, so an area of zero or below neither divides by zero nor turns the sign.
    for (const auto& [i, j] : {std::pair(0, 0), {1, 1}, {2, 2}, {1, 2}, {0, 2}, {0, 1}})
      answer << drawn.GetCoef(i, j) / std::max(1_mm * 1_mm, area);
  });
}

// One operator measures several curves, each from end to end, as no interval is set.
static void AskSeveralCurves(const Round& round) {
  const auto& [curve, former] = round.curves;
  round.Put("CrvLengths of several curves", 1, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekCrvLengths> lengths(
        VekCreateVekCrvLengths(question.rules, question.isUsed ? former : curve, VekSkillRunNow));
    // A new operator has measured its curve on creation, through VekSkillRunNow. A used one has
    // measured the former curve then, so it needs another Run after the change, or the old length
    // would be read.
    if (question.isUsed) lengths->SetOtherCurve(curve), lengths->Run();
    answer << lengths->GetCurveLength();
  });

  round.Put("CrvMeasures of several curves", 2, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekCrvMeasures> measures(
        VekCrvMeasures::Create(question.rules, question.isUsed ? former : curve,
                               question.option ? VekMeasureArcLength : VekMeasureTangentTurning));
    // Unlike the lengths above, nothing is measured on creation here, so the Run in the answer is
    // needed in both cases.
    if (question.isUsed) measures->Run(), measures->SetCurve(curve);
    answer << measures->Run() << measures->GetTotalCurveMeasure();
  });
}

int main(int count, char** arguments) {
  return AskAll(count, arguments, {AskLengths, AskOtherParameters, AskMassOfCurve, AskMassOfFace, AskSeveralCurves});
}

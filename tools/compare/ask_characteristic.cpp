// Questions about reflect lines, silhouettes, and places of curves where a tangent or normal has a given direction.

#include <pelmora/characteristic/VekExtractNormalAcrossRevolDir.h>
#include <pelmora/characteristic/VekExtractNormalAlongDir.h>
#include <pelmora/characteristic/VekExtractTangentAcrossRevolDir.h>
#include <pelmora/characteristic/VekExtractTangentAlongDir.h>
#include <pelmora/characteristic/VekReflectCurve.h>
#include <pelmora/factories/CharacteristicFactories.h>

#include <algorithm>
#include <cmath>

#include "MeetingShapes.h"
#include "VekCartesianPoint.h"
#include "VekCurve.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathSetOfPointsND.h"
#include "VekPLine.h"
#include "VekPointOnCurve.h"
#include "VekSurface.h"

// The axes, diagonals between them, and a direction that lies along nothing. Each round has one of them.
static VekMathDirection GetLight(const Round& round) {
  // The product of a normal and the light is compared with a cosine further down, which needs a
  // light of length 1. Rows such as (1, 1, 0), with a length of 1.414, are therefore turned into a
  // direction first. Round 8 takes the third row.
  constexpr double kLights[][3] = {{0, 0, 1}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {0, 1, 1}, {0.3, 0.4, 0.86}};
  const double* const light = kLights[round.number % 6];
  return Describe(VekMathDirection(light[0], light[1], light[2]));
}

// An angle with the normal of a surface, which may point to the other side.
static double Incline(double angle, const VekSurface& surface) { return GetSide(surface) > 0 ? angle : VekPI - angle; }

// --- Lines of a surface

// Closed lines may begin anywhere, and turn sharply.
static double Measure(const VekPCurve& line) {
  constexpr int kParts = 16;
  const double start = GetParamAt(line, 0).GetParam(), end = GetParamAt(line, 1).GetParam();
  double length = 0;
  // Neighbouring parts share a bound, as (i + 1) / 16 of one is i / 16 of the next, so nothing is
  // counted twice or missed. Braces make the divisor a double; whole numbers would give 0 for all
  // bounds but the last.
  for (int i = 0; i < kParts; ++i)
    length +=
        MeasureLength(line, std::lerp(start, end, i / double{kParts}), std::lerp(start, end, (i + 1) / double{kParts}));
  return length;
}

// Writes the sum of distinct lines, then all lengths sorted in brackets, then the number of areas.
// The lines have to be run before. Sorting hides the order in which curves are delivered.
static void TellLines(VekReflectCurve& lines, Answer& answer) {
  std::vector<double> lengths;
  std::vector<VekMathPoint> middles;
  double sum = 0;  // without those that lie on the other side of a seam, too
  for (lines.BeginningCurve(); lines.NextCurve();) {
    const VekPCurve* const line = lines.GetPCurve();
    // A curve without a line on the surface is told as -1 and gets the origin as its middle. A
    // second one has the same middle and leaves the sum alone.
    lengths.push_back(line ? Measure(*line) : -1);
    const VekMathPoint middle = line ? line->EvalPoint(GetParamAt(*line, 0.5)) : VekMathPoint();
    const auto isThere = [&](const VekMathPoint& other) { return other.DistanceTo(middle) < 0.002_mm; };
    if (std::none_of(middles.begin(), middles.end(), isThere)) sum += lengths.back();
    // Added after the search above, or each line would find itself and the sum would stay 0.
    middles.push_back(middle);
  }
  int areas = 0;
  for (lines.BeginningSurface(); lines.NextSurface();) ++areas;
  answer << sum << "[";
  answer.AddSorted(lengths) << "]" << areas;
}

using MakeLines = std::function<VekReflectCurve*(const Question&)>;
using Miss = std::function<double(const VekMathPoint& place, const VekMathVector& normal)>;  // 0 on the lines

// A known shape may be on a line everywhere. Its NURBS copy is so but for what it is wrong by: then anything is found.
static bool IsNearlyAllLine(const VekSurface& surface, const Miss& miss) {
  // Three ratios each way give nine places, spaced unevenly. For a limit angle of 90 degrees, a
  // miss of 0.001 is about 0.06 degrees between the normal and the line condition.
  constexpr double kRatios[] = {0.13, 0.42, 0.81}, kNearly = 1e-3;
  // For a surface that is not of another kind this is false from the start, and the result stays
  // false whatever the places say.
  bool isAll = IsOtherKind(surface);
  for (const double u : kRatios)
    for (const double v : kRatios) {
      const VekSurParam at = GetParamAt(surface, u, v);
      VekMathVector normal;
      surface.EvalNormal(at, normal);
      isAll = isAll && std::fabs(miss(surface.EvalPoint(at), normal)) < kNearly;
    }
  return isAll;
}

static void AskLines(const Round& round, const std::string& name, const Miss& miss, const MakeLines& make) {
  // The first is a copy of the full limits, with which a used operator is set back; the second
  // only refers to the part kept in the round.
  const VekSurLimits whole = round.surfaces[0]->GetLimits(), &part = round.surfaceParts[0];
  const bool isOpen = IsNearlyAllLine(*round.surfaces[0], miss);
  round.Put(name, 4, [&](const Question& question, Answer& answer) {
    if (isOpen && answer.IsLeftOut()) return;
    const std::unique_ptr<VekReflectCurve> lines(make(question));
    // A used operator first runs on the part and then gets its full limits back. The answer after
    // the second run should thus match that of a fresh one, with nothing left over from the part.
    if (question.isUsed) lines->SetLimits(&part), lines->Run(), lines->SetLimits(&whole);
    if (question.option == 1) lines->SetLimits(&part);
    if (question.option == 2) lines->EnableExtractIsoCurves();
    if (question.option == 3 && StartsElsewhere(*round.surfaces[0]) && answer.IsLeftOut()) return;  // other borders
    if (question.option == 3) lines->EnableBorderSolutionFilter();
    // The options have to be set before this run, as TellLines reads what it leaves behind.
    answer << lines->Run();
    TellLines(*lines, answer);
  });
}

static void AskReflectLines(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  const VekMathDirection light = GetLight(round);
  // The inner lambda outlives this call, so it needs its own copy of the angle, which is a
  // parameter here. The light belongs to the whole function and may be held by reference.
  const auto missAngle = [&](double angle) {
    return
        [&light, angle](const VekMathPoint&, const VekMathVector& normal) { return normal * light - std::cos(angle); };
  };
  for (const int degrees : {90, 60, 45}) {
    // Where the normal points to the other side, 60 degrees become 120. Normal and cosine then
    // both change sign, from 0.5 to -0.5, and the line stays in the same place. 90 degrees remain
    // as they are.
    const double angle = Incline(degrees * VekPI / 180, *surface);
    AskLines(round, "ReflectCurve-" + std::to_string(degrees), missAngle(angle), [&](const Question& question) {
      return VekCreateReflectCurve(question.factory, question.rules, surface, light, angle, VekSkillUnrun);
    });
  }

  // The angle at a place of the surface: so there is a line.
  const double angle = Incline(std::acos(std::clamp(Foothold(round, *surface).normal * light, -1., 1.)), *surface);
  AskLines(round, "ReflectCurve-through", missAngle(angle), [&](const Question& question) {
    return VekCreateReflectCurve(question.factory, question.rules, surface, light, angle, VekSkillUnrun);
  });

  const VekMathPoint seenFrom = Describe(round.number % 2 ? VekMathPoint(0, 0, 100) : VekMathPoint(150, 90, 200));
  const VekPoint* const eye = round.factory->CreateCartesianPoint(seenFrom);
  // Gives the cosine between the normal and the line of sight, which is 0 at the right angle asked
  // for below. Dividing by the distance makes the miss comparable with kNearly. A right angle is
  // the same from both sides, so it needs no Incline.
  const Miss missView = [&](const VekMathPoint& place, const VekMathVector& normal) {
    return normal * (place - seenFrom) / place.DistanceTo(seenFrom);
  };
  AskLines(round, "ReflectCurve-eye", missView, [&](const Question& question) {
    return VekCreateReflectCurve(question.factory, question.rules, surface, eye, VekPI / 2, VekSkillUnrun);
  });
}

static void AskSweep(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  // The surface turns around an axis through the origin, while it moves on.
  const VekMathVector turn = Describe(VekMathDirection(0, 0, 1)) *
                             (round.number % 4 ? 0.1 * Description::Get().GetSense() : 0),
                      move = GetLight(round) * 5_mm - (turn ^ (Describe(VekMathPoint()) - VekMathPoint()));
  // The speed at a place is move plus turn ^ (place - origin). The described origin has its share
  // of the turn taken out of move beforehand, so there the motion is exactly 5 mm along the light.
  // In every fourth round turn is zero and the whole surface moves that way.
  const Miss missMotion = [&](const VekMathPoint& place, const VekMathVector& normal) {
    const VekMathVector motion = move + (turn ^ (place - VekMathPoint()));
    return normal * motion / motion.Norm();
  };
  AskLines(round, "SweepCharacteristicCurve", missMotion, [&](const Question& question) {
    return VekCreateSweepCharacteristicCurve(question.factory, question.rules, surface, move, turn, VekSkillUnrun);
  });
}

// --- Places of a curve

// A number that tells a place, whatever the parameters of its curve.
static double Tell(const VekCurve& curve, const VekCrvParam& param) {
  // The reference point is described like the curve, so the distance stays the same when the scene
  // is moved.
  return curve.EvalPoint(param).DistanceTo(Describe(VekMathPoint(1000, 300, 100)));
}

// The point at which the search starts may stand for a whole stretch.
template <class Operator>
static void TellPlaces(Operator& found, const VekCurve& curve, Answer& answer, const VekPointOnCurve* start = nullptr) {
  std::vector<std::pair<double, bool>> places;
  VekCrvParam param;
  for (found.BeginningPoint(); found.NextPoint();) {
    const VekPointOnCurve* const point = found.GetPointOnCurve();
    point->GetParam(param);
    // The start is recognised by its pointer, so callers have to pass the very point that the
    // operator was given.
    places.emplace_back(Tell(curve, param), point == start);
  }
  std::sort(places.begin(), places.end());
  const size_t all = places.size();  // also those at both ends of a closed curve
  // This relies on the sorting above: unsorted, the difference could be negative and distant
  // places would count as the same. Distances 900, 950 and 950.00005 mm are told as two places,
  // with 3 in brackets.
  const auto isSame = [](const auto& a, const auto& b) { return b.first - a.first < 0.0001_mm; };
  places.erase(std::unique(places.begin(), places.end(), isSame), places.end());
  answer << places.size();
  for (const auto& [place, isStart] : places) isStart ? answer.AddOpen(place) : answer << place;
  answer << "[" << all << "]";
}

// The ends of all stretches go into one sorted list, so neither the order of the stretches nor the
// direction of one shows in the answer.
template <class Operator>
static void TellStretches(Operator& found, const VekCurve& curve, Answer& answer) {
  std::vector<double> ends;
  VekCrvLimits limits;
  for (found.BeginningCurve(); found.NextCurve();) {
    found.GetPartOfCurves(limits);
    ends.push_back(Tell(curve, limits.GetLow())), ends.push_back(Tell(curve, limits.GetHigh()));
  }
  answer.AddSorted(ends);
}

// Options: 1 a part of the curve, 2 a loose tolerance, 3 another direction.
template <class Operator>
static void SetOption(int option, VekPointOnCurve* const part[2], Operator& found) {
  // Option 0 matches none of these lines and leaves the operator as it was made.
  if (option == 1) found.SetLimits(part[0], part[1]);
  if (option == 2) found.SetTolerance(0.05);
  if (option == 3) found.SetDirection(Describe(VekMathDirection(0, 1, 0)));
}

static void AskTangents(const Round& round) {
  VekCurve* const curve = round.curves[0];
  const VekCrvLimits all = GetPart(*curve, 0, 1), some = GetPart(*curve, 0.2, 0.6);
  const auto makePoint = [&](const VekCrvParam& at) { return round.factory->CreatePointOnCurve(at, curve); };
  // These points are made once and shared by all questions below. TellPlaces compares their
  // pointers, so making them anew for a question would hide the start.
  VekPointOnCurve *const whole[] = {makePoint(all.GetLow()), makePoint(all.GetHigh())}, *const part[] = {
                                                                                            makePoint(some.GetLow()),
                                                                                            makePoint(some.GetHigh())};
  // Option 1 moves the limits to the part, and with them the point at which the search starts.
  const auto getStart = [&](const Question& question) { return question.option == 1 ? part[0] : whole[0]; };
  // Odd rounds take the tangent at 0.4 of the curve itself, so there is a place to find. It lies
  // between 0.2 and 0.6, and so inside the part of option 1 as well.
  VekMathVector along = curve->EvalFirstDeriv(GetParamAt(*curve, 0.4));
  const VekMathDirection direction = round.number % 2 ? VekMathDirection(along) : Describe(VekMathDirection(1, 0, 0));

  round.Put("TangentAlongDir", 4, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekExtractTangentAlongDir> places(VekCreateTangentAlongDir(
        question.factory, question.rules, curve, direction, whole[0], whole[1], VekSkillUnrun));
    // The full limits have to be back before SetOption, or every option would still work on the
    // part.
    if (question.isUsed) places->SetLimits(part[0], part[1]), places->Run(), places->SetLimits(whole[0], whole[1]);
    SetOption(question.option, part, *places);
    answer << places->Run();
    TellPlaces(*places, *curve, answer, getStart(question)), TellStretches(*places, *curve, answer);
  });

  round.Put("TangentAcrossRevolDir", 4, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekExtractTangentAcrossRevolDir> places(
        VekCreateTangentAcrossRevolDir(question.factory, question.rules, curve, Describe(VekMathPoint()), direction,
                                       whole[0], whole[1], VekSkillUnrun));
    // As above, the first run is on the part only. This operator is asked for points but not for
    // stretches.
    if (question.isUsed) places->SetLimits(part[0], part[1]), places->Run(), places->SetLimits(whole[0], whole[1]);
    SetOption(question.option, part, *places);
    answer << places->Run();
    TellPlaces(*places, *curve, answer, getStart(question));
  });
}

static void AskNormals(const Round& round) {
  VekSurface* const surface = round.surfaces[0];
  const VekPCurve* const line = MakeLineOn(round, surface);
  // Without a line on the surface the round asks neither of the two questions.
  if (!line) return;
  const VekMathDirection light = GetLight(round);
  // The end is fixed when the operator is made: option 1 stops halfway along the line, the others
  // go to its end.
  const auto getEnd = [&](const Question& question) { return GetParamAt(*line, question.option == 1 ? 0.5 : 1); };
  // One generic lambda serves both operators, whose types differ. A used one runs twice over the
  // same limits, and the loose tolerance of option 2 is set between the runs, so the second has to
  // take it up.
  const auto tell = [&](auto& places, const Question& question, Answer& answer) {
    if (question.isUsed) places.Run();
    if (question.option == 2) places.SetTolerance(0.05);
    answer << places.Run();
    TellPlaces(places, *line, answer), TellStretches(places, *line, answer);
  };
  round.Put("NormalAlongDir", 3, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekExtractNormalAlongDir> places(VekCreateNormalAlongDir(
        question.factory, question.rules, line, light, GetParamAt(*line, 0), getEnd(question), VekSkillUnrun));
    tell(*places, question, answer);
  });
  round.Put("NormalAcrossRevolDir", 3, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekExtractNormalAcrossRevolDir> places(
        VekCreateNormalAcrossRevolDir(question.factory, question.rules, line, Describe(VekMathPoint(5, 0, 0)), light,
                                      GetParamAt(*line, 0), getEnd(question), VekSkillUnrun));
    // Without a tolerance, a copy that is a NURBS has no stretches.
    if (question.option != 2 && IsOtherKind(*surface) && answer.IsLeftOut()) return;
    tell(*places, question, answer);
  });
}

int main(int count, char** arguments) {
  return AskAll(count, arguments, {AskReflectLines, AskSweep, AskTangents, AskNormals});
}

/*
 * Runs numbered rounds of questions and prints one line for each, with the time it took and its
 * answer in words and numbers. A round draws shapes in one container and, unless the scene is
 * plain, copies them into another, where they may be moved, rebuilt or given other parameters.
 * `forms` records those changes by the shape's address, and the helpers here translate between
 * ratios or parameters as drawn and those the shape has now. Answers are turned back likewise, so
 * that scenes can be compared. Entries of `forms` live as long as their round.
 */
#include "Questions.h"

#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <exception>
#include <filesystem>
#include <numeric>
#include <utility>

#include "Forms.h"
#include "Imports.h"
#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "VekCloneManager.h"
#include "VekCurve.h"
#include "VekError.h"
#include "VekNurbsSurface.h"
#include "VekOzmContainer.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSaveContainer.h"
#include "VekSurface.h"
#include "VekTransfoManager.h"

namespace {
struct Form {
  Parameters parameters;
  // The factory that holds the shape, by which ~Round finds the entries to drop.
  VekGeoFactory* owner;
};
}  // namespace

// The keys are bare addresses, so an entry must go before its shape does: a later shape may get
// the same address.
static std::unordered_map<const VekGeometry*, Form> forms;  // of shapes whose parameters were changed
static std::string wantedOperator;                          // a part of its name; empty: all
static FILE* answers = stdout;

// The library writes remarks to the standard output, which must not fall between the answers.
static void KeepAnswersApart() {
  // The copy of the real output has to be taken first, as the next line replaces it by the error
  // output.
  answers = fdopen(dup(STDOUT_FILENO), "w");
  dup2(STDERR_FILENO, STDOUT_FILENO);
}

Answer& Answer::operator<<(const char* word) {
  text_ += ' ';
  text_ += word;
  return *this;
}

Answer& Answer::AddCount(long count) { return *this << std::to_string(count).c_str(); }

Answer& Answer::operator<<(double number) {
  constexpr double kZero = 5e-6;  // what is less is printed without its sign
  char text[64];
  // Rounded to 5 decimals, -0.000001 would read "-0.00000" and differ from "0.00000". Other scenes
  // keep 16 significant digits, so that a tolerance can be applied later.
  if (Description::Get().IsPlain())
    std::snprintf(text, sizeof text, "%.5f", std::fabs(number) < kZero ? 0 : number);
  else  // perhaps at another scale
    std::snprintf(text, sizeof text, "%.15e", number);
  return *this << text;
}

Answer& Answer::operator<<(const VekMathVector& vector) {
  const Description& now = Description::Get();
  // A vector is multiplied by the scale after its way back; a point, below, is not.
  const VekMathVector drawn = now.IsPlain() ? vector : now.GetWayBack() * vector * now.GetScale();
  return *this << drawn.GetX() << drawn.GetY() << drawn.GetZ();
}

Answer& Answer::operator<<(const VekMathPoint& place) {
  const Description& now = Description::Get();
  const VekMathPoint drawn = now.IsPlain() ? place : now.GetWayBack() * place;
  return *this << drawn.GetX() << drawn.GetY() << drawn.GetZ();
}

static constexpr double kRatios[] = {0, 0.5, 1};  // at which results are told

Answer& Answer::operator<<(const VekCurve* curve) {
  if (!curve) return *this << "null";
  *this << curve->IsA();
  // Where a scene moves the seam, the points at fixed ratios of a closed curve depend on where it
  // happens to begin, so they are not told.
  const bool isOpen = Description::Get().Has("seam") && curve->IsClosed();  // where it begins
  for (const double ratio : kRatios) isOpen ? AddOpenPlace() : *this << curve->EvalPoint(GetParamAt(*curve, ratio));
  return *this;
}

Answer& Answer::operator<<(const VekSurface* surface) {
  if (!surface) return *this << "null";
  *this << surface->IsA();
  // One closed direction is enough to leave all nine places open, since each of them depends on
  // both ratios.
  const bool isOpen = Description::Get().Has("seam") && (surface->IsClosedU() || surface->IsClosedV());
  for (const double u : kRatios)
    for (const double v : kRatios) isOpen ? AddOpenPlace() : *this << surface->EvalPoint(GetParamAt(*surface, u, v));
  return *this;
}

Answer& Answer::AddSorted(std::vector<double> numbers) {
  // Sorted, so that the order in which an operator returns its results does not matter.
  std::sort(numbers.begin(), numbers.end());
  *this << numbers.size();
  for (const double number : numbers) *this << number;
  return *this;
}

Answer& Answer::AddPieces(const std::vector<double>& lengths) {
  static const double kMayMiss = 0.002_mm;  // of each piece, where surfaces touch at its ends
  // The sum comes first, as touching surfaces may be cut into different pieces with the same
  // total. Its tolerance is a share: 4 pieces of 80 mm together may miss 0.008 mm, which is
  // 0.0001. A sum of 0 has no share, and dividing by it is avoided.
  const double sum = std::accumulate(lengths.begin(), lengths.end(), 0.);
  (sum > 0 ? AddAbout(sum, kMayMiss * static_cast<double>(lengths.size()) / sum) : *this << sum) << "[";
  return AddSorted(lengths) << "]";
}

Answer& Answer::AddFeet(std::vector<double> distances, bool areOfCopies) {
  static const double kSame = 0.0001_mm;
  const std::vector<double> all = distances;
  std::sort(distances.begin(), distances.end());
  // Sorting puts near-equal distances side by side, and keeps b - a from being negative. Of 5,
  // 5.00003 and 7 mm, 5 and 7 remain; all three still follow in the brackets.
  distances.erase(std::unique(distances.begin(), distances.end(), [](double a, double b) { return b - a < kSame; }),
                  distances.end());
  AddSorted(distances);
  // IsLeftOut also writes its word, so it must be asked only where something is really dropped: it
  // stands in for the bracketed list.
  if (areOfCopies && IsLeftOut()) return *this;
  *this << "[";
  return AddSorted(all) << "]";
}

Answer& Answer::AddAbout(double number, double share) {
  *this << number;
  // Appended without a space, so the tolerance stays part of the number's word: "@0.000100".
  if (!Description::Get().IsPlain()) text_ += "@" + std::to_string(share);
  return *this;
}

bool Answer::IsLeftOut() {
  // The plain scene never leaves anything out, so the caller goes on and gives the full answer
  // there.
  if (Description::Get().IsPlain()) return false;
  *this << "left-out";
  return true;
}

// Endless limits are cut where the shapes of a round end.
static std::pair<double, double> CutEndless(double low, double high) {
  // A line from -1000000 to 1000000 mm becomes -50 to 50, and one from 0 to 1000000 mm becomes 0
  // to 50. Ranges up to 10000 mm stay as they are.
  const double kReach = 50_mm, kEndless = 10000_mm;
  return high - low > kEndless ? std::pair(std::max(low, -kReach), std::min(high, kReach)) : std::pair(low, high);
}

static Parameters GetParameters(const VekGeometry& shape) {
  // A shape that is not listed gets the default values, which stand for parameters as drawn.
  const auto found = forms.find(&shape);
  return found == forms.end() ? Parameters() : found->second.parameters;
}

void SetParametersOf(const VekGeometry* copy, const VekGeometry* original, const VekMathVector& apart) {
  const auto found = forms.find(original);
  if (found == forms.end()) return;
  // A copy of the entry, since the original keeps its own. Shifts add up: a copy moved by 5 of a
  // copy moved by 3 lies 8 from the shape that `original` in the parameters points to. The owner
  // is kept too, so the copy has to belong to the same round.
  Form form = found->second;
  form.parameters.apart = form.parameters.apart + apart;
  forms.insert_or_assign(copy, form);
}

// Gives a curve that runs along one drawn direction of a surface, 1 for u and 2 for v, the changes
// the surface has in that direction. Without an entry for the surface there is nothing to pass on.
void RunAlong(const VekCurve& curve, const VekSurface& surface, int drawn) {
  const auto found = forms.find(&surface);
  if (found == forms.end()) return;
  const Parameters& own = found->second.parameters;
  const int i = drawn - 1;
  // Only the drawn u can run back, so a curve along v never does.
  Parameters parameters{.runBack = drawn == 1 && own.runBack};
  parameters.start[0] = own.start[i];
  curve.GetLimits().GetExtremities(parameters.low[0], parameters.high[0]);
  parameters.own[0] = parameters.low[0];
  // Such a curve shares the surface's parameters, so it takes over the drawn range and the pace.
  if (surface.GetType() == VekNurbsSurface::kType) {
    parameters.low[0] = own.low[i], parameters.high[0] = own.high[i], parameters.pace = own.pace;
  } else if (own.own[i] != own.low[i]) {  // others give curves with parameters of their own, which begin later, too
    // Moves the range back to where it was drawn. With a start of 0.25 and limits 90 to 450, it
    // becomes 0 to 360; GetDrawnParam then turns 90 into 0 + 0 + 0.25 * 360 = 90 again.
    const double later = own.start[i] * (parameters.high[0] - parameters.low[0]);
    parameters.low[0] -= later, parameters.high[0] -= later;
  }
  forms.insert_or_assign(&curve, Form{parameters, found->second.owner});
}

// Where a place of the drawn shape lies on one that begins elsewhere, both from 0 to 1.
static double GetFromStart(double drawn, double start) { return drawn < start ? drawn - start + 1 : drawn - start; }

// At a ratio along the curve as it begins now.
static VekCrvParam CreateParam(const VekCurve& curve, double ratio) {
  const Parameters parameters = GetParameters(curve);
  if (parameters.runBack) ratio = 1 - ratio;
  // Used for this curve and for the original, each with its own limits, so a ratio means the same
  // share of either.
  const auto getParam = [&](const VekCurve& on) {
    const auto [low, high] = CutEndless(on.GetLimits().GetLowParam(), on.GetLimits().GetHighParam());
    return on.CreateParam(std::lerp(low, high, ratio));
  };
  VekCrvParam found;
  const VekCurve* const original = parameters.original;
  // On a curve of another form, equal ratios need not be equal places. So the place is taken from
  // the original, moved by `apart` and looked up on this curve. The ends are left out, as they
  // correspond anyway and a closed curve has both at one point. If the lookup fails, the plain
  // ratio has to do.
  if (original && ratio > 0 && ratio < 1 &&
      curve.InvertPoint(original->EvalPoint(getParam(*original)) + parameters.apart, found))
    return found;
  return getParam(curve);
}

VekCrvParam GetParamAt(const VekCurve& curve, double ratio) {
  // The start is taken off first, then CreateParam turns the direction: the drawn ratio is counted
  // from the new start before it is mirrored.
  return CreateParam(curve, GetFromStart(ratio, GetParameters(curve).start[0]));
}

bool RunsBack(const VekCurve& curve) { return GetParameters(curve).runBack; }
bool RunsBack(const VekSurface& surface) { return GetParameters(surface).runBack; }
bool IsOtherKind(const VekGeometry& shape) { return GetParameters(shape).isOtherKind; }
// Looks at both directions; a curve uses the first one.
bool StartsElsewhere(const VekGeometry& shape) {
  const Parameters parameters = GetParameters(shape);
  return parameters.start[0] > 0 || parameters.start[1] > 0;
}

// The parameter as it was drawn, of a curve (i = 0), or of a surface along its drawn u (0) or v (1). It may lie on
// another turn.
static double GetDrawnParam(const Parameters& parameters, double param, int i) {
  // Undoes CreateParam in reverse order: distance from the own start, then pace, direction and
  // start. With own 0, pace 2, a drawn range of 10 to 20 and runBack, 6 is 3 along the way and
  // gives 10 + 10 - 3 = 17.
  const double length = parameters.high[i] - parameters.low[i], way = (param - parameters.own[i]) / parameters.pace;
  const bool runsBack = parameters.runBack && i == 0;
  return parameters.low[i] + (runsBack ? length - way : way) + parameters.start[i] * length;
}

double GetDrawnParam(const VekCurve& curve, const VekCrvParam& param) {
  const auto found = forms.find(&curve);
  if (found == forms.end()) return param.GetParam();
  const Parameters& parameters = found->second.parameters;
  double own = param.GetParam();
  // The ends are kept out of the lookup below, for the same reason as in CreateParam.
  const bool isInside = own > curve.GetLimits().GetLowParam() && own < curve.GetLimits().GetHighParam();
  VekCrvParam onOriginal;
  if (parameters.original && isInside &&
      parameters.original->InvertPoint(curve.EvalPoint(param) - parameters.apart, onOriginal))
    own = parameters.own[0] + parameters.pace * (onOriginal - parameters.original->GetLimits().GetLow());
  const double drawn = GetDrawnParam(parameters, own, 0), length = parameters.high[0] - parameters.low[0];
  constexpr double kRounding = 1e-9;  // of the length: what lies at the end of a closed curve lies at its start
  // Brings the value back into the drawn range: with 0 to 360 drawn, 450 becomes 90 and 360
  // becomes 0. A curve that begins where it was drawn keeps its end at 360.
  return parameters.start[0] > 0 && drawn > parameters.high[0] - kRounding * length ? drawn - length : drawn;
}

Answer& Answer::AddLimits(const VekSurface& surface, const VekSurLimits& limits) {
  double low[2] = {}, high[2] = {};
  // Empty limits are told as four zeros.
  if (!limits.IsEmpty()) limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const auto found = forms.find(&surface);
  if (found != forms.end() && !limits.IsEmpty()) {
    const Parameters& parameters = found->second.parameters;
    // Before the loop, because the parameters are listed by drawn u and v, while the limits come
    // in the surface's own order.
    if (parameters.areExchanged) std::swap(low[0], low[1]), std::swap(high[0], high[1]);
    for (const int i : {0, 1}) {
      const double length = parameters.high[i] - parameters.low[i];
      low[i] = GetDrawnParam(parameters, low[i], i), high[i] = GetDrawnParam(parameters, high[i], i);
      // A direction that runs back turns the larger value into the smaller one.
      if (low[i] > high[i]) std::swap(low[i], high[i]);
      if (parameters.start[i] == 0) continue;
      // With 0 to 360 drawn and a start of 0.25, the whole surface comes out as 90 to 450 and is
      // moved by 90, back to 0 to 360. A part from 400 to 430 is moved by a full turn to 40 to 70.
      // What lies within the drawn range stays.
      const double turn = high[i] - low[i] > length * (1 - 1e-9) ? parameters.start[i] * length
                          : low[i] > parameters.high[i]          ? length
                                                                 : 0;
      low[i] -= turn, high[i] -= turn;
    }
  }
  return *this << low[0] << low[1] << high[0] << high[1];
}

double GetPace(const VekGeometry& shape) { return GetParameters(shape).pace; }

// Tells whether a parameter may differ in order, direction, pace or start. A change of kind alone
// does not count.
bool HasOtherParameters(const VekGeometry& shape) {
  const Parameters parameters = GetParameters(shape);
  return parameters.areExchanged || parameters.runBack || parameters.pace != 1 || StartsElsewhere(shape);
}

// At ratios along the surface as it begins now.
static VekSurParam CreateParam(const VekSurface& surface, double ratioU, double ratioV) {
  const Parameters parameters = GetParameters(surface);
  // runBack belongs to the drawn u, so it is applied before the exchange. With both changes, the
  // drawn ratios (0.2, 0.7) become (0.8, 0.7) and then (0.7, 0.8) in the surface's own order.
  if (parameters.runBack) ratioU = 1 - ratioU;
  if (parameters.areExchanged) std::swap(ratioU, ratioV);
  double lowU, lowV, highU, highV;
  surface.GetLimits().GetExtremities(lowU, lowV, highU, highV);
  std::tie(lowU, highU) = CutEndless(lowU, highU);
  std::tie(lowV, highV) = CutEndless(lowV, highV);
  return surface.CreateParam(std::lerp(lowU, highU, ratioU), std::lerp(lowV, highV, ratioV));
}

VekSurParam GetParamAt(const VekSurface& surface, double ratioU, double ratioV) {
  const Parameters parameters = GetParameters(surface);
  return CreateParam(surface, GetFromStart(ratioU, parameters.start[0]), GetFromStart(ratioV, parameters.start[1]));
}

// The real end of the curve as it is now, 0 or 1 in the drawn direction; the start is deliberately
// not taken off, unlike in GetParamAt.
VekCrvParam GetEnd(const VekCurve& curve, int end) { return CreateParam(curve, end); }

VekSurParam GetBorder(const VekSurface& surface, int end, double ratioV) {
  // u is a real border of the surface as it is now, while v is a drawn ratio.
  return CreateParam(surface, end, GetFromStart(ratioV, GetParameters(surface).start[1]));
}

namespace {
struct HasSeamInside {};  // raised for a stretch of the drawn shape that crosses the place where it begins now
}  // namespace

// Turns the ends of a stretch of the drawn shape into those on one that begins elsewhere. What lies between or on the
// borders of the drawn shape does so on the other one, unless it slants: then it would be another line.
static void MoveStretch(double& from, double& to, double start, bool isSlanting) {
  const auto isBorder = [](double ratio) { return ratio == 0 || ratio == 1; };
  // True also for a stretch that stays on one border, such as 0 to 0.
  const bool isWhole = isBorder(from) && isBorder(to);
  if (start == 0 || (isWhole && !isSlanting)) return;
  // With a start of 0.25, 0.4 to 0.7 becomes 0.15 to 0.45, but 0.1 to 0.4 would fall into two
  // pieces and is refused. Put catches this and leaves the answer out.
  if (isWhole || (std::min(from, to) < start && start < std::max(from, to))) throw HasSeamInside();
  from = GetFromStart(from, start), to = GetFromStart(to, start);
}

VekCrvLimits GetPart(const VekCurve& curve, double from, double to) {
  MoveStretch(from, to, GetParameters(curve).start[0], false);
  // CreateParam and not GetParamAt, since MoveStretch has taken off the start already.
  return VekCrvLimits(CreateParam(curve, from), CreateParam(curve, to), 1);
}

VekSurLimits GetPart(const VekSurface& surface, double fromU, double toU, double fromV, double toV) {
  const Parameters parameters = GetParameters(surface);
  MoveStretch(fromU, toU, parameters.start[0], false), MoveStretch(fromV, toV, parameters.start[1], false);
  const VekSurLimits part(CreateParam(surface, fromU, fromV), CreateParam(surface, toU, toV), 1);
  // The same part with its corners handed over in reverse order.
  return Description::Get().Has("backwards") ? VekSurLimits(part.GetHigh(), part.GetLow()) : part;
}

VekPCurve* DrawLine(VekSurface* surface, const double from[2], const double to[2]) {
  const Parameters parameters = GetParameters(*surface);
  double ends[2][2] = {{from[0], to[0]}, {from[1], to[1]}};
  // Only a line that changes both u and v slants; a straight one over the full range covers the
  // same places wherever the surface begins.
  const bool isSlanting = from[0] != to[0] && from[1] != to[1];
  for (const int i : {0, 1}) MoveStretch(ends[i][0], ends[i][1], parameters.start[i], isSlanting);
  return surface->GetFactory()->CreatePLine(CreateParam(*surface, ends[0][0], ends[1][0]),
                                            CreateParam(*surface, ends[0][1], ends[1][1]), surface);
}

int GetSide(const VekSurface& surface) {
  const Parameters parameters = GetParameters(surface);
  // Exchanging u and v turns the normal round, and so does running back. Both together cancel out,
  // hence the comparison.
  return Description::Get().GetSense() * (parameters.areExchanged != parameters.runBack ? -1 : 1);
}

void EvalFirstDeriv(const VekSurface& surface, const VekSurParam& at, VekMathVector& alongU, VekMathVector& alongV) {
  const Parameters parameters = GetParameters(surface);
  surface.EvalFirstDeriv(at, alongU, alongV);
  // The chain rule: a step of 1 in the drawn parameter is a step of `pace` in the own one. The
  // exchange comes next and the sign last, because the sign belongs to the drawn u.
  alongU = alongU * parameters.pace, alongV = alongV * parameters.pace;
  if (parameters.areExchanged) std::swap(alongU, alongV);
  if (parameters.runBack) alongU = -alongU;
}

int GetDirection(const VekSurface& surface, int drawn) {
  // Turns 1 into 2 and 2 into 1.
  return GetParameters(surface).areExchanged ? 3 - drawn : drawn;
}

double GetWidth(const VekSurface& surface) {
  // Opposite corners. The differences need fabs, as a direction that runs back has its low end
  // above its high one.
  const VekSurParam low = CreateParam(surface, 0, 0), high = CreateParam(surface, 1, 1);
  return std::min(std::fabs(high.GetParamU() - low.GetParamU()), std::fabs(high.GetParamV() - low.GetParamV()));
}

double MeasureLength(const VekCurve& curve) {
  // The ends may come in falling order on a curve that runs back; the function called puts them
  // right.
  return MeasureLength(curve, CreateParam(curve, 0).GetParam(), CreateParam(curve, 1).GetParam());
}

// Between two places of a curve. Halves the stretch until no corner is cut off, and the curve turns back nowhere
// inside.
static double MeasureStretch(const VekCurve& curve, double from, double to, const VekMathPoint& start,
                             const VekMathPoint& end, int halvings) {
  static const double kCut = 0.00005_mm;  // there may be hundreds of corners
  const double middle = (from + to) / 2;
  const VekMathPoint between = curve.EvalPoint(curve.CreateParam(middle));
  // Compares two chords with the single one across both. What the single chord cuts off tells how
  // bent the stretch is.
  const double length = between.DistanceTo(start) + between.DistanceTo(end), cut = length - start.DistanceTo(end);
  // A stretch may go past its end and return along nearly the same line, where the chords alone
  // would show no bend. The derivative then points against the chord.
  const auto runsBack = [&](double at) { return curve.EvalFirstDeriv(curve.CreateParam(at)) * (end - start) < 0; };
  // The number of halvings bounds the recursion. Stretches shorter than kCut are taken without
  // asking for their direction.
  if (halvings == 0 || (cut < kCut && (length < kCut || (!runsBack(from) && !runsBack(to)))))
    return length + cut / 3;  // so the parameters and ends of the curve matter less
  return MeasureStretch(curve, from, middle, start, between, halvings - 1) +
         MeasureStretch(curve, middle, to, between, end, halvings - 1);
}

double MeasureLength(const VekCurve& curve, double from, double to) {
  constexpr int kStretches = 100, kHalvings = 12;
  if (from > to) std::swap(from, to);
  // All of an image may lie in a few short arcs.
  std::vector<double> breaks{from};
  const int arcs = curve.GetNumberOfArcs();
  // The last arc is not asked, as `to` closes the list. Ends outside the stretch or not beyond the
  // last break are skipped, so the breaks keep rising.
  for (int arc = 1; arc < arcs; ++arc) {
    VekCrvLimits own;
    curve.GetArcLimits(arc, own);
    if (const double end = own.GetHighParam(); end > breaks.back() && end < to) breaks.push_back(end);
  }
  breaks.push_back(to);
  // About 100 stretches in all, but at least 2 for each arc: 3 arcs get 33 each, 80 arcs get 2.
  // There are always two breaks, `from` and `to`, so the divisor is not 0.
  const int each = std::max(2, kStretches / static_cast<int>(breaks.size() - 1));
  double length = 0;
  VekMathPoint start = curve.EvalPoint(curve.CreateParam(from));
  for (size_t i = 1; i < breaks.size(); ++i)
    for (int k = 1; k <= each; ++k) {
      const double last = std::lerp(breaks[i - 1], breaks[i], double(k - 1) / each),
                   next = std::lerp(breaks[i - 1], breaks[i], double(k) / each);
      const VekMathPoint end = curve.EvalPoint(curve.CreateParam(next));
      length += MeasureStretch(curve, last, next, start, end, kHalvings);
      // The end is reused as the next start, which saves evaluating it twice.
      start = end;
    }
  return length;
}

Round::Round(int number)
    : number(number),
      sketches(VekCreateOzmContainer()),
      factory(Description::Get().IsPlain() ? sketches : VekCreateOzmContainer(0.001_mm)),
      ordinary(sketches, static_cast<unsigned>(number)),
      sketchedPlane(sketches->CreatePlane(VekMathPlane())),
      newest_(VekCreateSoftwareConfiguration()) {
  // Ratios from and to, for surfaces first in u and then in v. A part must not hold the place
  // where a changed shape begins, since GetPart throws then and the handler is in Put, not around
  // this constructor.
  constexpr double kCurvePart[][2] = {{0.2, 0.9}, {0.1, 0.6}},
                   kSurfacePart[][4] = {{0.1, 1, 0.1, 0.65}, {0.2, 0.8, 0.35, 1}};
  RandomCurves randomCurves(sketches, static_cast<unsigned>(number));
  RandomSurfaces randomSurfaces(sketches, static_cast<unsigned>(number));
  // Two rounds of three use the ordinary shapes.
  const bool isOrdinary = number % 3 < 2;
  // Draws a kind and notes its name, which Put prints with each question.
  const auto pick = [&](const std::vector<std::string>& all) {
    const std::string kind = all[static_cast<size_t>(ordinary.Integer(0, static_cast<int>(all.size()) - 1))];
    kinds += kind + ", ";
    return kind;
  };
  for (int i = 0; i < 2; ++i) {
    curves[i] = isOrdinary ? ordinary.MakeCurve() : randomCurves.Make(pick(RandomCurves::Kinds()));
    surfaces[i] = isOrdinary ? ordinary.MakeSurface() : randomSurfaces.Make(pick(RandomSurfaces::Kinds()));
    if (isOrdinary) kinds += std::string(curves[i]->IsA()) + ", " + surfaces[i]->IsA() + ", ";
  }
  place = ::Describe(isOrdinary ? ordinary.Place() : randomSurfaces.Point(0.8));
  for (VekPCurve*& curve : onPlane) curve = ordinary.MakePCurve(sketchedPlane);

  plane = sketchedPlane;
  // All shapes are drawn before the first is described, because IsDrawnOn looks for curves on the
  // plane among the sketches. The members are replaced from left to right, so the plane's image is
  // there when the curves on it follow.
  const auto describe = [&](auto&... shapes) { ((shapes = Describe(shapes)), ...); };
  describe(curves[0], surfaces[0], curves[1], surfaces[1], plane, onPlane[0], onPlane[1], onPlane[2]);
  for (int i = 0; i < 2; ++i) {
    // Taken from the images, as GetPart needs the parameters the shapes have now.
    curveParts[i] = GetPart(*curves[i], kCurvePart[i][0], kCurvePart[i][1]);
    const double* const part = kSurfacePart[i];
    surfaceParts[i] = GetPart(*surfaces[i], part[0], part[1], part[2], part[3]);
  }
}

// Saves what a container holds, closes it, and opens the file.
static VekGeoFactory* SaveAndLoad(VekGeoFactory* factory) {
  // The process number keeps runs side by side from using the same file.
  const std::string path = std::filesystem::temp_directory_path() / ("questions-" + std::to_string(getpid()));
  VekSaveContainer(factory, path.c_str());
  // The container given is gone from here on, with its shapes. The caller has to close the one
  // returned.
  VekCloseOzmContainer(factory);
  VekGeoFactory* const loaded = VekLoadContainer(path.c_str());
  std::filesystem::remove(path);
  return loaded;
}

// The copies of all that is in `sketches`, by the manager that made them.
template <class Manager>
static std::unordered_map<const VekGeometry*, VekGeometry*> ListImages(VekGeoFactory* sketches, const Manager& copies) {
  std::unordered_map<const VekGeometry*, VekGeometry*> images;
  const VekOzmContainer* const all = VekOzmContainer::GetContainer(sketches, VekOzmExplicit);
  for (const VekGeometry* one = all->Next(nullptr); one; one = all->Next(one))
    if (VekGeometry* const image = copies.ReadImage(one)) images[one] = image;
  return images;
}

// Copies a shape, as the scene wants it moved, and all that it is built on. What was copied before is shared.
std::unordered_map<const VekGeometry*, VekGeometry*> Round::Copy(const VekGeometry* drawn) const {
  VekGeoFactory* const file = Description::Get().Has("reloaded") ? VekCreateOzmContainer(0.001_mm) : nullptr;
  VekTransfoManager copies(Description::Get().GetMap(), file ? file : factory, VekTransfoManager::kCopy, nullptr);
  // Names the images made before, so that shapes built on a common basis share it in the factory,
  // too. A file starts empty, so there this waits for the second copying below.
  if (!file)
    for (const auto& [former, image] : described_) copies.Add(former, image);
  copies.Add(drawn);
  copies.Run();
  std::unordered_map<const VekGeometry*, VekGeometry*> images = ListImages(sketches, copies);
  if (!file) return images;
  std::unordered_map<const VekGeometry*, unsigned> tags;
  // Tags are kept in the file while addresses are not, so they have to be noted before SaveAndLoad
  // closes the container. Until the last loop, the images listed are not to be used.
  for (const auto& [one, image] : images) tags[one] = image->GetPersistentTag();
  VekGeoFactory* const loaded = SaveAndLoad(file);
  const VekOzmContainer* const all = VekOzmContainer::GetContainer(loaded, VekOzmExplicit);
  VekCloneManager clones(factory, VekCloneManagerCopy, nullptr);
  for (const auto& [former, image] : described_)
    if (tags.count(former)) clones.Add(all->FindObject(tags[former]), image);
  clones.Add(all->FindObject(tags.at(drawn)));
  clones.Run();
  // From the drawn shape by its tag to the loaded one, and on to its clone in the factory.
  for (auto& [one, image] : images) image = clones.ReadImage(all->FindObject(tags[one]));
  VekCloseOzmContainer(loaded);
  return images;
}

static std::clock_t describing = 0;  // does not count

const VekGeometry* Round::DescribeGeometry(const VekGeometry* drawn) const {
  // In the plain scene the drawn shape itself is used, and null stays null.
  if (Description::Get().IsPlain() || !drawn) return drawn;
  if (const auto found = described_.find(drawn); found != described_.end()) return found->second;
  const std::clock_t start = std::clock();
  const VekGeometry* const image = MakeImage(drawn);
  // Put takes this time off, since shapes may be described in the middle of a question.
  describing += std::clock() - start;
  return image;
}

VekGeometry* Round::MakeImage(const VekGeometry* drawn) const {
  const auto images = Copy(drawn);
  VekGeometry* image = images.at(drawn);
  if (Description::Get().Has("edited"))
    for (const auto& [one, part] : images)
      if (!described_.count(one)) EditThereAndBack(factory, part, image);
  std::vector<VekGeometry*> fresh;
  for (const auto& [one, part] : images)
    if (!described_.count(one)) fresh.push_back(part);
  DescribeAsOthersDo(fresh);
  // After both loops, which tell new parts by their absence here. Existing entries are not
  // overwritten.
  described_.insert(images.begin(), images.end());
  Parameters parameters;
  VekGeometry* const copy = image;
  // A curve on a surface keeps its form, and so does a surface that carries such curves. Of what
  // was copied, just the shape asked for changes; the parts it is built on stay plain copies.
  if (image->IsATypeOf(VekCurve::kType) && !image->IsATypeOf(VekPCurve::kType))
    image = ChangeForm(factory, static_cast<VekCurve*>(image), parameters);
  else if (image->IsATypeOf(VekSurface::kType) && !IsDrawnOn(drawn))
    image = ChangeForm(factory, static_cast<VekSurface*>(image), parameters);
  if (image == copy) return image;
  // DescribeAsOthersDo has seen the copy but not a shape of a new type.
  if (image->GetType() != copy->GetType()) DescribeAsOthersDo({image});
  forms.insert_or_assign(image, Form{parameters, factory});
  // Replaces the copy noted above, so that later calls get the changed shape.
  return described_[drawn] = image;
}

// Curves on a surface would have to change with it.
bool Round::IsDrawnOn(const VekGeometry* surface) const {
  const VekOzmContainer* const all = VekOzmContainer::GetContainer(sketches, VekOzmExplicit);
  // Looks through the curves drawn so far; one drawn later on would not be found.
  for (const VekGeometry* one = all->Next(nullptr, VekPCurve::kType); one; one = all->Next(one, VekPCurve::kType))
    if (static_cast<const VekPCurve*>(one)->GetSurface() == surface) return true;
  return false;
}

Round::~Round() {
  // Comes first, while the shapes still exist and no new one can take their addresses.
  std::erase_if(forms, [&](const auto& one) { return one.second.owner == factory; });
  if (sketches != factory) VekCloseOzmContainer(sketches);
  VekCloseOzmContainer(factory);
  VekSoftwareConfigurationRelease(newest_, nullptr);
}

void Round::Put(const std::string& name, int options, const Ask& ask) const {
  // An empty name is found in any other, so all questions are put then.
  if (name.find(wantedOperator) == std::string::npos) return;
  // Each option is asked 4 times, with and without the rules and with isUsed false and true: 3
  // options give 12 lines.
  for (int option = 0; option < options; ++option)
    for (const bool hasRules : {false, true})
      for (const bool isUsed : {false, true}) {
        // The question goes out first: so a line without answer names the one at which the program crashed.
        std::fprintf(answers, "%s %d, option %d, %s, %s, %s|", name.c_str(), number, option,
                     hasRules ? "newest rules" : "no rules", isUsed ? "used" : "new", kinds.c_str());
        std::fflush(answers);
        Answer answer;
        // Subtracting `describing` here and below removes just what it grows in between. If the
        // clock goes from 100 to 180 and `describing` from 20 to 50, the start is 80 and the time
        // 180 - 50 - 80 = 50.
        const std::clock_t start = std::clock() - describing;  // of the processor: other programs do not count
        try {
          ask({factory, hasRules ? newest_ : nullptr, option, isUsed}, answer);
        } catch (const HasSeamInside&) {
          // What was answered before a throw stays in the text, and this or the error is added to
          // it.
          answer.IsLeftOut();
        } catch (VekError::ThrowSmartPtr& error) {
          // An error is an answer, too, told by its kind and number, and the run goes on.
          answer << "error" << error->IsA() << error->GetId();
        } catch (const std::exception& error) {
          answer << "exception" << error.what();
        }
        const double time = double(std::clock() - describing - start) / CLOCKS_PER_SEC;
        std::fprintf(answers, "%.6f|%s\n", time, answer.GetText().c_str());
      }
}

int AskAll(int count, char** arguments, const std::vector<void (*)(const Round&)>& questions) {
  if (count < 3) {
    std::fprintf(stderr, "usage: %s FIRST END [OPERATOR]\n", arguments[0]);
    return 2;
  }
  if (count > 3) wantedOperator = arguments[3];
  // After the check of the arguments and before the first round, which is where the library comes
  // in.
  KeepAnswersApart();
  // END is not included: 10 13 puts rounds 10, 11 and 12. The shapes are drawn from the round's
  // number, so 12 13 repeats the last one alone.
  for (int number = std::atoi(arguments[1]); number < std::atoi(arguments[2]); ++number) {
    const Round round(number);
    for (const auto& question : questions) question(round);
  }
  return 0;
}

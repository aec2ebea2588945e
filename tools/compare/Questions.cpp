#include "Questions.h"

#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <exception>
#include <filesystem>
#include <utility>

#include "Forms.h"
#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "VekCurve.h"
#include "VekError.h"
#include "VekOzmContainer.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekSaveContainer.h"
#include "VekSurface.h"
#include "VekTransfoManager.h"

namespace {
struct Form {
  Parameters parameters;
  VekGeoFactory* owner;
};
}  // namespace

static std::unordered_map<const VekGeometry*, Form> forms;  // of shapes whose parameters were changed
static std::string wantedOperator;                          // a part of its name; empty: all
static FILE* answers = stdout;

// The library writes remarks to the standard output, which must not fall between the answers.
static void KeepAnswersApart() {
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
  if (Description::Get().IsPlain())
    std::snprintf(text, sizeof text, "%.5f", std::fabs(number) < kZero ? 0 : number);
  else  // perhaps at another scale
    std::snprintf(text, sizeof text, "%.15e", number);
  return *this << text;
}

Answer& Answer::operator<<(const VekMathVector& vector) {
  const Description& now = Description::Get();
  const VekMathVector drawn = now.IsPlain() ? vector : now.GetWayBack() * vector * now.GetScale();
  return *this << drawn.GetX() << drawn.GetY() << drawn.GetZ();
}

Answer& Answer::operator<<(const VekMathPoint& place) {
  const Description& now = Description::Get();
  const VekMathPoint drawn = now.IsPlain() ? place : now.GetWayBack() * place;
  return *this << drawn.GetX() << drawn.GetY() << drawn.GetZ();
}

Answer& Answer::operator<<(const VekCurve* curve) {
  if (!curve) return *this << "null";
  *this << curve->IsA();
  for (const double ratio : {0., 0.5, 1.}) *this << curve->EvalPoint(GetParamAt(*curve, ratio));
  return *this;
}

Answer& Answer::operator<<(const VekSurface* surface) {
  if (!surface) return *this << "null";
  *this << surface->IsA();
  for (const double u : {0., 0.5, 1.})
    for (const double v : {0., 0.5, 1.}) *this << surface->EvalPoint(GetParamAt(*surface, u, v));
  return *this;
}

Answer& Answer::AddSorted(std::vector<double> numbers) {
  std::sort(numbers.begin(), numbers.end());
  *this << numbers.size();
  for (const double number : numbers) *this << number;
  return *this;
}

Answer& Answer::AddEither(double number, double other) {
  *this << number;
  const size_t end = text_.size();
  *this << other;
  text_[end] = '~';
  return *this;
}

bool Answer::IsLeftOut() {
  if (Description::Get().IsPlain()) return false;
  *this << "left-out";
  return true;
}

// Endless limits are cut where the shapes of a round end.
static std::pair<double, double> CutEndless(double low, double high) {
  const double kReach = 50_mm, kEndless = 10000_mm;
  return high - low > kEndless ? std::pair(std::max(low, -kReach), std::min(high, kReach)) : std::pair(low, high);
}

static Parameters GetParameters(const VekGeometry& shape) {
  const auto found = forms.find(&shape);
  return found == forms.end() ? Parameters() : found->second.parameters;
}

void SetParametersOf(const VekGeometry* copy, const VekGeometry* original, const VekMathVector& apart) {
  const auto found = forms.find(original);
  if (found == forms.end()) return;
  Form form = found->second;
  form.parameters.apart = form.parameters.apart + apart;
  forms.insert_or_assign(copy, form);
}

void RunAlongU(const VekCurve& curve, const VekSurface& surface) {
  const auto found = forms.find(&surface);
  if (found == forms.end() || !found->second.parameters.runBack) return;
  Parameters parameters{.runBack = true, .sum = found->second.parameters.sum};
  if (surface.IsATypeOf(VekPlane::kType)) {  // its lines begin at 0
    const VekCrvLimits limits = curve.GetLimits();
    parameters.sum = limits.GetLowParam() + limits.GetHighParam();
  }
  forms.insert_or_assign(&curve, Form{parameters, found->second.owner});
}

VekCrvParam GetParamAt(const VekCurve& curve, double ratio) {
  const Parameters parameters = GetParameters(curve);
  if (parameters.runBack) ratio = 1 - ratio;
  VekCrvParam found;
  if (parameters.original && ratio > 0 && ratio < 1 &&
      curve.InvertPoint(parameters.original->EvalPoint(GetParamAt(*parameters.original, ratio)) + parameters.apart,
                        found))
    return found;
  const VekCrvLimits limits = curve.GetLimits();
  const auto [low, high] = CutEndless(limits.GetLowParam(), limits.GetHighParam());
  return curve.CreateParam(std::lerp(low, high, ratio));
}

bool RunsBack(const VekCurve& curve) { return GetParameters(curve).runBack; }
bool RunsBack(const VekSurface& surface) { return GetParameters(surface).runBack; }
bool IsOtherKind(const VekGeometry& shape) { return GetParameters(shape).isOtherKind; }

double GetDrawnParam(const VekCurve& curve, const VekCrvParam& param) {
  const Parameters parameters = GetParameters(curve);
  VekCrvParam found;
  if (parameters.original && parameters.original->InvertPoint(curve.EvalPoint(param) - parameters.apart, found)) {
    const bool isEnd = param.GetParam() == curve.GetLimits().GetHighParam();
    return isEnd ? parameters.original->GetLimits().GetHighParam() : found.GetParam();
  }
  return parameters.runBack ? parameters.sum - param.GetParam() : param.GetParam();
}

VekSurParam GetParamAt(const VekSurface& surface, double ratioU, double ratioV) {
  const Parameters parameters = GetParameters(surface);
  if (parameters.runBack) ratioU = 1 - ratioU;
  if (parameters.areExchanged) std::swap(ratioU, ratioV);
  double lowU, lowV, highU, highV;
  surface.GetLimits().GetExtremities(lowU, lowV, highU, highV);
  std::tie(lowU, highU) = CutEndless(lowU, highU);
  std::tie(lowV, highV) = CutEndless(lowV, highV);
  return surface.CreateParam(std::lerp(lowU, highU, ratioU), std::lerp(lowV, highV, ratioV));
}

VekCrvLimits GetPart(const VekCurve& curve, double from, double to) {
  return VekCrvLimits(GetParamAt(curve, from), GetParamAt(curve, to), 1);
}

VekSurLimits GetPart(const VekSurface& surface, double fromU, double toU, double fromV, double toV) {
  const VekSurLimits part(GetParamAt(surface, fromU, fromV), GetParamAt(surface, toU, toV), 1);
  return Description::Get().Has("backwards") ? VekSurLimits(part.GetHigh(), part.GetLow()) : part;
}

int GetSide(const VekSurface& surface) {
  const Parameters parameters = GetParameters(surface);
  return Description::Get().GetSense() * (parameters.areExchanged != parameters.runBack ? -1 : 1);
}

void EvalFirstDeriv(const VekSurface& surface, const VekSurParam& at, VekMathVector& alongU, VekMathVector& alongV) {
  const Parameters parameters = GetParameters(surface);
  surface.EvalFirstDeriv(at, alongU, alongV);
  if (parameters.areExchanged) std::swap(alongU, alongV);
  if (parameters.runBack) alongU = -alongU;
}

int GetDirection(const VekSurface& surface, int drawn) {
  return GetParameters(surface).areExchanged ? 3 - drawn : drawn;
}

double MeasureLength(const VekCurve& curve) {
  return MeasureLength(curve, GetParamAt(curve, 0).GetParam(), GetParamAt(curve, 1).GetParam());
}

double MeasureLength(const VekCurve& curve, double from, double to) {
  constexpr int kChords = 200;
  double length = 0, rough = 0;  // by all chords, and by half as many
  VekMathPoint last = curve.EvalPoint(curve.CreateParam(from)), lastEven = last;
  for (int i = 1; i <= kChords; ++i) {
    const VekMathPoint next = curve.EvalPoint(curve.CreateParam(std::lerp(from, to, double(i) / kChords)));
    length += next.DistanceTo(last), last = next;
    if (i % 2 == 0) rough += next.DistanceTo(lastEven), lastEven = next;
  }
  return length + (length - rough) / 3;  // so the parameters and ends of the curve matter less
}

Round::Round(int number)
    : number(number),
      sketches(VekCreateOzmContainer()),
      factory(Description::Get().IsPlain() ? sketches : VekCreateOzmContainer(0.001_mm)),
      ordinary(sketches, static_cast<unsigned>(number)),
      sketchedPlane(sketches->CreatePlane(VekMathPlane())),
      newest_(VekCreateSoftwareConfiguration()) {
  constexpr double kCurvePart[][2] = {{0.2, 0.9}, {0.1, 0.6}},
                   kSurfacePart[][4] = {{0.1, 1, 0, 0.65}, {0.2, 0.8, 0.35, 1}};
  RandomCurves randomCurves(sketches, static_cast<unsigned>(number));
  RandomSurfaces randomSurfaces(sketches, static_cast<unsigned>(number));
  const bool isOrdinary = number % 3 < 2;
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
  const auto describe = [&](auto&... shapes) { ((shapes = Describe(shapes)), ...); };
  if (Description::Get().Has("reloaded"))
    Reload({curves[0], curves[1], surfaces[0], surfaces[1], plane, onPlane[0], onPlane[1], onPlane[2]});
  describe(curves[0], surfaces[0], curves[1], surfaces[1], plane, onPlane[0], onPlane[1], onPlane[2]);
  for (int i = 0; i < 2; ++i) {
    curveParts[i] = GetPart(*curves[i], kCurvePart[i][0], kCurvePart[i][1]);
    const double* const part = kSurfacePart[i];
    surfaceParts[i] = GetPart(*surfaces[i], part[0], part[1], part[2], part[3]);
  }
}

// Describes these shapes, saves them, and goes on with what the file contains.
void Round::Reload(std::initializer_list<const VekGeometry*> sketched) {
  for (const VekGeometry* const shape : sketched) Describe(shape);
  const std::string path = std::filesystem::temp_directory_path() / ("questions-" + std::to_string(getpid()));
  VekSaveContainer(factory, path.c_str());
  VekGeoFactory* const loaded = VekLoadContainer(path.c_str());
  std::filesystem::remove(path);
  const VekOzmContainer* const all = VekOzmContainer::GetContainer(loaded, VekOzmExplicit);
  for (auto& [drawn, image] : described_) {
    const auto form = forms.extract(image);
    image = all->FindObject(image->GetPersistentTag());
    if (form) forms.insert_or_assign(image, Form{form.mapped().parameters, loaded});
  }
  VekCloseOzmContainer(std::exchange(factory, loaded));
}

const VekGeometry* Round::DescribeGeometry(const VekGeometry* drawn) const {
  if (Description::Get().IsPlain() || !drawn) return drawn;
  if (const auto found = described_.find(drawn); found != described_.end()) return found->second;
  VekTransfoManager copies(Description::Get().GetMap(), factory, VekTransfoManager::kCopy, nullptr);
  for (const auto& [former, image] : described_) copies.Add(former, image);
  copies.Add(drawn);
  copies.Run();
  const VekOzmContainer* const all = VekOzmContainer::GetContainer(sketches, VekOzmExplicit);
  for (const VekGeometry* one = all->Next(nullptr); one; one = all->Next(one))
    if (VekGeometry* const image = copies.ReadImage(one)) described_[one] = image;
  VekGeometry*& image = described_.at(drawn);
  if (Description::Get().Has("edited")) EditThereAndBack(factory, image);
  Parameters parameters;
  if (image->IsATypeOf(VekCurve::kType) && !image->IsATypeOf(VekPCurve::kType))
    image = ChangeForm(factory, static_cast<VekCurve*>(image), parameters);
  else if (image->IsATypeOf(VekSurface::kType) && !IsDrawnOn(drawn))
    image = ChangeForm(factory, static_cast<VekSurface*>(image), parameters);
  if (parameters.areExchanged || parameters.runBack || parameters.isOtherKind)
    forms.insert_or_assign(image, Form{parameters, factory});
  return image;
}

// Curves on a surface would have to change with it.
bool Round::IsDrawnOn(const VekGeometry* surface) const {
  const VekOzmContainer* const all = VekOzmContainer::GetContainer(sketches, VekOzmExplicit);
  for (const VekGeometry* one = all->Next(nullptr, VekPCurve::kType); one; one = all->Next(one, VekPCurve::kType))
    if (static_cast<const VekPCurve*>(one)->GetSurface() == surface) return true;
  return false;
}

Round::~Round() {
  std::erase_if(forms, [&](const auto& one) { return one.second.owner == factory; });
  if (sketches != factory) VekCloseOzmContainer(sketches);
  VekCloseOzmContainer(factory);
  VekSoftwareConfigurationRelease(newest_, nullptr);
}

void Round::Put(const std::string& name, int options, const Ask& ask) const {
  if (name.find(wantedOperator) == std::string::npos) return;
  for (int option = 0; option < options; ++option)
    for (const bool hasRules : {false, true})
      for (const bool isUsed : {false, true}) {
        // The question goes out first: so a line without answer names the one at which the program crashed.
        std::fprintf(answers, "%s %d, option %d, %s, %s, %s|", name.c_str(), number, option,
                     hasRules ? "newest rules" : "no rules", isUsed ? "used" : "new", kinds.c_str());
        std::fflush(answers);
        Answer answer;
        const std::clock_t start = std::clock();  // of the processor: other programs do not count
        try {
          ask({factory, hasRules ? newest_ : nullptr, option, isUsed}, answer);
        } catch (VekError::ThrowSmartPtr& error) {
          answer << "error" << error->IsA() << error->GetId();
        } catch (const std::exception& error) {
          answer << "exception" << error.what();
        }
        const double time = double(std::clock() - start) / CLOCKS_PER_SEC;
        std::fprintf(answers, "%.6f|%s\n", time, answer.GetText().c_str());
      }
}

int AskAll(int count, char** arguments, const std::vector<void (*)(const Round&)>& questions) {
  if (count < 3) {
    std::fprintf(stderr, "usage: %s FIRST END [OPERATOR]\n", arguments[0]);
    return 2;
  }
  if (count > 3) wantedOperator = arguments[3];
  KeepAnswersApart();
  for (int number = std::atoi(arguments[1]); number < std::atoi(arguments[2]); ++number) {
    const Round round(number);
    for (const auto& question : questions) question(round);
  }
  return 0;
}

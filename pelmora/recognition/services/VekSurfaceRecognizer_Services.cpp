// Questions about a variable fillet that was recognized. Each is answered by a recognizer of its own on the same face,
// so that it can be recorded and replayed.

#include <algorithm>
#include <cmath>

#include "VekBasicTypes.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekSurfaceRecognizer_State.h"

// Answers where the radius of a variable fillet takes a value, where offsets make it fold, and
// what kind of law it follows. A question is a tool with its inputs in the service record of the
// state; RunService builds a RadiusLaw from them and leaves the answers and a status in the same
// record. The public queries go through Ask, which fills the record of a second recognizer on the
// same face, runs it and returns it to be read, so the shape of the asker stays as it is.
// SetRecognizerTools has to come before the inputs, since it starts a fresh record.
static constexpr int kNoSolution = 1;

void VekSurfaceRecognizer::SetRecognizerTools(VekSurfReco_AdvToolId tool) {
  // A fresh record drops the inputs and answers of the last question, so the tool can only be set
  // after it.
  state_->service = VekRecognizerService();
  state_->service.tool = tool;
  state_->hasRun = false;
}

void VekSurfaceRecognizer::SetAdvToolInput(VekSurfReco_AdvToolId tool, const Dir& direction, const FilletType& type,
                                           const Ints& pointKindAndIndex, const Reals&) {
  VekRecognizerService& service = state_->service;
  service.tool = tool, service.direction = direction, service.type = type;
  // These lists count from 1, so a size of 2 makes [1] and [2] valid. Without both entries, or
  // without a single direction, the range stays as it was.
  if (pointKindAndIndex.Size() < 2 || (direction != 1 && direction != 2)) return;
  const VekRecognizedFace& face = state_->face;
  const int kind = pointKindAndIndex[1], index = pointKindAndIndex[2];
  service.range[0] = face.GetLow(direction - 1), service.range[1] = face.GetHigh(direction - 1);
  // The range stops one section short of the point. With index 4, kind 1 goes from section 5 to
  // the high end, and kind 2 from the low end to section 3.
  if (kind == 1) service.range[0] = face.GetPosition(direction - 1, index + 1);
  if (kind == 2) service.range[1] = face.GetPosition(direction - 1, index - 1);
}

void VekSurfaceRecognizer::SetAdvToolInput(VekSurfReco_AdvToolId tool, const Dir& direction, const FilletType& type,
                                           double value, double precision, const double& start, VekPCurve* border,
                                           const Reals& radii, FilletBorderType* taken) {
  // Takes over the array and frees it on return, so it must come from new[] and the caller must
  // not use it afterwards.
  const std::unique_ptr<FilletBorderType[]> types(taken);  // the face has them itself
  VekRecognizerService& service = state_->service;
  service.tool = tool, service.direction = direction, service.type = type;
  service.value = value, service.precision = precision, service.start = start;
  service.border = state_->FindBorder(border);
  // The least and the largest radius, which let RunService turn down values out of reach before it
  // searches.
  if (radii.Size() >= 2) service.radii[0] = radii[1], service.radii[1] = radii[2];
}

int VekSurfaceRecognizer::State::FindBorder(const VekPCurve* curve) const {
  // Curves are compared by address, so an equal copy of a border is not found. Ask hands the index
  // on to its second recognizer, which relies on the borders having the same order there.
  for (size_t i = 0; i < face.borders.size(); ++i)
    if (face.borders[i].curve == curve) return static_cast<int>(i);
  return -1;
}

// --- Results

void VekSurfaceRecognizer::RunService() {
  VekRecognizerService& service = state_->service;
  service.Forget();
  // Failure is the status until an answer is reached, so the early returns below need not set it.
  service.status = E_FAIL;
  // The comparison relies on the tools having consecutive values between these two; one added
  // outside them would be refused.
  if (service.tool < VekSurfRecoExtractFromRadiusAndPCurve || service.tool > VekSurfRecoRadiusLawAnchors ||
      (service.direction != 1 && service.direction != 2))
    return;
  const VekRecognizedFace& face = state_->face;
  const int direction = service.direction - 1;
  const RadiusLaw law(face, direction, service.range,
                      RadiusLaw::Choose(state_->request.level, service.tool, service.type));
  const double value = service.value, precision = service.precision;
  switch (service.tool) {
    case VekSurfRecoExtractFromRadiusAndPCurve:
    case VekSurfRecoExtractForOffset: {
      // The border must cross the sections.
      if (service.border < 0) return;
      const VekRecognizedFace::Border& border = face.borders[service.border];
      const int side = face.GetSide(border);
      // Sides 1 and 2 bound u, 3 and 4 bound v, so (side - 1) / 2 is the direction in which a side
      // stays at one position. Side 3 gives 1: for a fillet along v it is itself a section and
      // crosses none. A border on no side may still cross them.
      if (side != 0 && (side - 1) / 2 == direction) return;
      const bool isRadius = service.tool == VekSurfRecoExtractFromRadiusAndPCurve;
      const double size = isRadius ? value : std::fabs(value), slack = isRadius ? precision : 10 * precision;
      // With radii from 4 to 9 and a precision of 0.01, a radius of 9.02 fails at once, while an
      // offset of -9.05 is still searched for, as its slack is 0.1. At -9.2 the offset gives S_OK
      // with no params. A largest radius of 0 or less turns this check off.
      if (service.radii[1] > 0 && (size < service.radii[0] - slack || size > service.radii[1] + slack)) {
        service.status = isRadius ? E_FAIL : S_OK;  // such an offset is safe everywhere, or nowhere
        return;
      }
      for (const double position :
           isRadius ? law.FindRadius(value, precision) : law.FindOffset(value, false, precision))
        face.FindCrossings(border, direction, position, service.params);
      // Crossings are gathered position by position, which need not be their order along the
      // border.
      std::sort(service.params.begin(), service.params.end());
      // A search that finds nothing is kNoSolution for a radius but E_FAIL for an offset, and the
      // queries treat the two differently.
      service.status = !service.params.empty() ? S_OK : isRadius ? kNoSolution : E_FAIL;
      return;
    }
    case VekSurfRecoPredictAnOffsetPoint:
    case VekSurfRecoPredictOffsetPoints:
      for (const double position : law.FindOffset(value, true, precision)) {
        VekSurParam place;
        // The search gives only positions along the fillet; this call finds the place on the
        // section where it folds, on the side given by the sign of the offset.
        law.GetOffsetLimit(position, value > 0 ? 1 : -1, true, &place);
        service.places.push_back(place);
        if (service.tool == VekSurfRecoPredictAnOffsetPoint) break;
      }
      // Only the tool for a single point reports that there is none; the one for several returns
      // S_OK with an empty list.
      service.status = service.places.empty() && service.tool == VekSurfRecoPredictAnOffsetPoint ? kNoSolution : S_OK;
      return;
    case VekSurfRecoExtractFromRadius: {
      const std::vector<double> positions = law.FindRadius(value, precision);
      const double start = service.start;
      // Takes the position closest to the start: of 2 and 7 with a start of 5, it is 7. At equal
      // distances the earlier one in the list wins, and an empty list gives end(), which is tested
      // below.
      const auto nearest = std::min_element(positions.begin(), positions.end(), [start](double a, double b) {
        return std::fabs(a - start) < std::fabs(b - start);
      });
      if (nearest != positions.end()) service.params.push_back(*nearest);
      service.status = positions.empty() ? kNoSolution : S_OK;
      return;
    }
    default:
      service.canonicity = law.FindAnchors(service, state_->configuration.Get());
      // Older levels have fewer laws, and no slopes at the ends.
      if (state_->request.level < VekOzmVersionLevel_AdvFilletGeoRec_RadiusLaw_LawCanonicity ||
          (service.canonicity == CubicLaw &&
           state_->request.level < VekOzmVersionLevel_FilletGeoRec_RLaw_IsLinearOrCubic))
        service.canonicity = NoCanonicity;
      // The slopes between the ends are kept. The test for empty matters, as front() and back()
      // need an element.
      if (state_->request.level < VekOzmVersionLevel_VariableFilletRecognizer_DerivativeAtBorder &&
          !service.slopes.empty())
        service.slopes.front() = service.slopes.back() = 0;
      service.status = S_OK;
  }
}

// --- Queries

static int GetTypeForServices(const VekRecognizedShape::Way& way) {
  // RadiusLaw::Choose sees only a type, while it is the kind that tells a G2 fillet, so the kind
  // is folded into the type here.
  return way.kind == VekSurfaceRecognizer::G2Fillet ? VekSurfaceRecognizer::VariableG2 : way.type;
}

// Returns the recognizer with the result, or null when the face is no variable fillet along the direction.
std::unique_ptr<VekSurfaceRecognizer> VekSurfaceRecognizer::Ask(VekSurfReco_AdvToolId tool, Dir direction, double value,
                                                                double precision, double start,
                                                                const VekPCurve* border) const {
  const VekRecognizedShape::Way* const way = state_->GetVariableFillet(direction);
  if (!way) return nullptr;
  auto op = std::make_unique<VekSurfaceRecognizer>(state_->configuration.Get(), state_->face);
  // This must come first, as it replaces the whole record that is filled in below.
  op->SetRecognizerTools(tool);
  VekRecognizerService& service = op->state_->service;
  service.direction = direction, service.type = GetTypeForServices(*way);
  service.value = value, service.precision = precision, service.start = start;
  service.border = state_->FindBorder(border);
  service.radii[0] = way->least, service.radii[1] = way->largest;
  // Keeps the law between the two known sections of the way. Should both lie at the same position,
  // the range is empty and RadiusLaw takes the whole face.
  for (const int i : {0, 1}) service.range[i] = state_->face.GetPosition(direction - 1, way->known[i]);
  op->Run();
  return op;
}

const VekRecognizedShape::Way* VekSurfaceRecognizer::State::GetVariableFillet(int direction) const {
  const VekRecognizedShape::Way* const way = hasRun ? GetWay(Fillet, direction) : nullptr;
  // A constant radius has no law to search, so it counts as nothing to do, as does a recognizer
  // that has not run yet.
  return way && way->type != ConstantRadius ? way : nullptr;
}

static void Copy(const std::vector<double>& from, VekRawColldouble& to) {
  to.RemoveAll();
  for (const double value : from) to.Append(value);
}

int VekSurfaceRecognizer::ExtractIsoparFromRadius(Dir direction, VekPCurve* border, double radius, Reals& values,
                                                  double tolerance) {
  const auto op = Ask(VekSurfRecoExtractFromRadiusAndPCurve, direction, radius, tolerance, 0, border);
  // On E_FAIL the values of the caller survive; with kNoSolution they are replaced by an empty
  // list.
  if (!op || op->state_->service.status == E_FAIL) return E_FAIL;
  Copy(op->state_->service.params, values);
  return op->state_->service.status;
}

int VekSurfaceRecognizer::ExtractIsoparForSafeOffset(Dir direction, VekPCurve* border, double offset, Reals& values,
                                                     double tolerance) {
  const auto op = Ask(VekSurfRecoExtractForOffset, direction, offset, tolerance, 0, border);
  if (!op || op->state_->service.status == E_FAIL) return E_FAIL;
  Copy(op->state_->service.params, values);
  // S_OK with no values means that the offset lies beyond the radii of the fillet, so there is no
  // position that divides it.
  return op->state_->service.status;
}

int VekSurfaceRecognizer::ExtractIsoparm(Dir direction, double radius, double& parameter, double tolerance) {
  // The parameter goes both ways: it is the start from which the nearest solution is chosen, and
  // it keeps its value when there is none.
  const auto op = Ask(VekSurfRecoExtractFromRadius, direction, radius, tolerance, parameter, nullptr);
  if (!op) return E_FAIL;
  if (!op->state_->service.params.empty()) parameter = op->state_->service.params[0];
  return op->state_->service.status;
}

int VekSurfaceRecognizer::PredictPointsForOffset(Dir direction, double offset, VekListPtrVekSurParam& places,
                                                 double tolerance) {
  const auto op = Ask(VekSurfRecoPredictOffsetPoints, direction, offset, tolerance, 0, nullptr);
  if (!op) return E_FAIL;
  // The old places are deleted only once there is an answer, so a failed call leaves the list
  // whole. The new ones belong to the caller.
  for (const VekSurParam* place : places) delete place;
  places.RemoveAll();
  for (const VekSurParam& place : op->state_->service.places) places.Append(new VekSurParam(place));
  return op->state_->service.status;
}

int VekSurfaceRecognizer::PredictAPointForOffset(Dir direction, double offset, VekSurParam& place, double tolerance) {
  const auto op = Ask(VekSurfRecoPredictAnOffsetPoint, direction, offset, tolerance, 0, nullptr);
  if (!op) return E_FAIL;
  if (!op->state_->service.places.empty()) place = op->state_->service.places[0];
  return op->state_->service.status;
}

VekSurfaceRecognizer::LawCanonicity VekSurfaceRecognizer::ComputeRadiusLawAnchors(Reals& params, Ints& kinds,
                                                                                  Reals& radii,
                                                                                  VekListValVekMathPoint& centres,
                                                                                  Reals& slopes) {
  const State& state = *state_;
  // The constant cases return before any list is touched, so the caller must look at the result
  // before reading them.
  if (state.hasRun && state.shape.canonicity == Sphere) return ConstantLaw;  // in every direction
  // A shape with both ways gives 3 here, for which GetWay finds nothing. Ask then returns null as
  // well, and the result is NoCanonicity.
  const auto direction = static_cast<Dir>(state.shape.direction);
  const VekRecognizedShape::Way* const way = state.hasRun ? state.GetWay(Fillet, direction) : nullptr;
  if (way && way->type == ConstantRadius) return ConstantLaw;
  const auto op = Ask(VekSurfRecoRadiusLawAnchors, direction, 0, state.face.tolerance, 0, nullptr);
  if (!op) return NoCanonicity;
  const VekRecognizerService& service = op->state_->service;
  Copy(service.params, params), Copy(service.anchorRadii, radii), Copy(service.slopes, slopes);
  kinds.RemoveAll(), centres.RemoveAll();
  for (const int kind : service.kinds) kinds.Append(kind);
  for (const VekMathPoint& centre : service.centres) centres.Append(centre);
  return static_cast<LawCanonicity>(service.canonicity);
}

void VekSurfaceRecognizer::PlotRadiusLaw(VekOzmOutput& out) {
  const int direction = state_->shape.direction;
  const VekRecognizedShape::Way* const way = state_->GetVariableFillet(direction);
  if (!way) return;
  const double range[2] = {state_->face.GetPosition(direction - 1, way->known[0]),
                           state_->face.GetPosition(direction - 1, way->known[1])};
  // No tool is named, so the measure chosen for this plot may differ from the one a query uses.
  const RadiusLaw law(state_->face, direction - 1, range,
                      RadiusLaw::Choose(state_->request.level, VekSurfRecoNone, GetTypeForServices(*way)));
  constexpr int kSteps = 10;
  // Both ends are included, which makes 11 lines: a range from 0 to 5 is printed at 0, 0.5, 1 and
  // so on up to 5.
  for (int k = 0; k <= kSteps; ++k) {
    const double position = law.GetLow() + (law.GetHigh() - law.GetLow()) * k / kSteps;
    out << position << " " << law.Eval(position) << "\n";
  }
}

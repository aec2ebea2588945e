// Fillets, the surfaces that a rolling ball leaves, and surfaces swept by a circle, recognized by their sections.

#include <algorithm>
#include <cmath>

#include "VekFindPeak.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekRecognition.h"
#include "VekSurface.h"

using Recognizer = VekSurfaceRecognizer;

namespace {

constexpr double kCloseToArc = 0.05;  // how far the ball and the arc may differ, relative to the arc
constexpr double kHardlyBent = 0.1;   // the angle of a section
constexpr double kMuchLarger = 10;    // than the balls of a fillet: a tube that is but the profile of a waist
constexpr double kNoise = 20;         // times the noise: differences of radii that mean nothing

// The conditions on the sections of one direction.
struct Wanted {
  bool isFillet;              // touched by balls; else arcs suffice
  double radius[2], quality;  // how far off the centre a normal may end
  double validRatio = 1, margin = 0;
  bool acceptsG2 = false;
  double asymmetry = 0;  // of the distances to the centre of such a section
  bool measuresChord = false;
  bool measuresBalls = true;   // else the radius of a fillet is that of its arcs, as at older levels
  double slack = 0;            // of the wanted radii
  double skew = 0;             // how far off the centre a normal may end whatever the quality, relative to the arc
  bool takesFlatEnds = false;  // it is enough when the normals at the ends of an arc lie in its plane
};

// The sections that follow each other along a direction.
class Sections {
 public:
  Sections(const VekRecognizedFace& face, int direction, const Wanted& wanted, VekRecognizedShape::Way& way)
      : face_(face), direction_(direction), wanted_(wanted), way_(way) {}

  bool Check() {
    const int last = face_.marching;
    for (const int i : {0, 1}) hasTip_[i] = GetLength(i * last) <= 2 * face_.tolerance;
    isPointed_ = hasTip_[0] || hasTip_[1];
    balls_.assign(last + 1, 0.0), arcs_ = balls_;
    way_.centres.resize(last + 1);
    // Checks the ends first, because most surfaces fail there.
    if (!CheckOne(0) || !CheckOne(last)) return false;
    for (int k = 1; k < last; ++k)
      if (!CheckOne(k)) return false;
    return CheckShortPatches() && Conclude();
  }

 private:
  std::vector<VekShapePoint> GetPoints(int k) const {
    return face_.GetSection(direction_, face_.GetPosition(direction_, k));
  }
  double GetLength(int k) const {
    const std::vector<VekShapePoint> points = GetPoints(k);
    double length = 0;
    for (size_t i = 1; i < points.size(); ++i) length += points[i].place.DistanceTo(points[i - 1].place);
    return length;
  }

  struct Section {
    bool isValid = false;
    double ball = 0, arc = 0;  // radii; 0: not known, close to a tip
    VekMathPoint centre;
    double g2Radii[2] = {0, 0};
  };

  // Whether the search may go on.
  bool CheckOne(int k) {
    const Section section = Judge(GetPoints(k), static_cast<double>(k) / face_.marching);
    balls_[k] = section.ball, arcs_[k] = section.arc, way_.centres[k] = section.centre;
    if (section.g2Radii[0] > 0) {
      for (const int i : {0, 1}) g2Sums_[i] += section.g2Radii[i];
      ++g2Count_;
    }
    if (section.isValid) return true;
    way_.invalid.push_back(k);
    way_.validRatio -= 1.0 / (face_.marching + 1);
    return way_.validRatio > wanted_.validRatio - 1e-9;
  }

  // Sections at even distances may all miss a groove in a short patch, and so may their points. Where a few bad
  // sections are accepted, the groove is, too.
  bool CheckShortPatches() {
    if (isPointed_ || wanted_.validRatio < 1) return true;
    const bool hasArcs = g2Count_ == 0 && wanted_.margin <= 0;  // whole ones
    const std::vector<double> across =
        hasArcs ? face_.GetPositionsInShortPatches(1 - direction_) : std::vector<double>();
    for (int k = 0; k <= face_.marching && !across.empty(); ++k)
      if (!IsOnArc(face_.GetPosition(direction_, k), across, way_.centres[k], arcs_[k])) return false;
    const double low = face_.GetLow(direction_), width = face_.GetHigh(direction_) - low;
    for (const double position : face_.GetPositionsInShortPatches(direction_)) {
      const Section section = Judge(face_.GetSection(direction_, position), (position - low) / width);
      if (!section.isValid || !IsOnArc(position, across, section.centre, section.arc)) return false;
      between_.push_back(section);
    }
    return true;
  }

  bool IsOnArc(double position, const std::vector<double>& across, const VekMathPoint& centre, double radius) const {
    return std::all_of(across.begin(), across.end(), [&](double at) {
      const VekSurParam place =
          direction_ == 0 ? face_.surface->CreateParam(position, at) : face_.surface->CreateParam(at, position);
      return std::fabs(face_.surface->EvalPoint(place).DistanceTo(centre) - radius) <= face_.kSlack * face_.tolerance;
    });
  }

  // `share`: how far along the face the section is, from 0 to 1.
  Section Judge(const std::vector<VekShapePoint>& whole, double share) {
    Section section;
    size_t cut = static_cast<size_t>(static_cast<double>(whole.size()) * wanted_.margin);
    if (whole.size() <= 2 * cut + 4) cut = 0;
    const std::vector<VekShapePoint> points(whole.begin() + cut, whole.end() - cut);
    const VekContactBall ball(points);
    const double sagitta = ball.arcRadius * (1 - std::cos(0.5 * std::min(ball.opening, VekPI)));
    if (isPointed_ && (!ball.isBent || sagitta <= face_.tolerance)) {  // too close to the tip
      section.isValid = true;
      return section;
    }
    const double radius = ball.isBent ? GetRadius(ball) : 0;
    const bool isTouched = ball.gap <= std::max(wanted_.quality, wanted_.skew * ball.arcRadius) ||
                           (wanted_.takesFlatEnds && HasFlatEnds(points));
    const bool isArc = ball.isBent && ball.arcGap <= face_.tolerance && (!wanted_.isFillet || isTouched);
    section.isValid = isArc && radius <= wanted_.radius[1] + wanted_.slack &&
                      (isPointed_ || radius >= wanted_.radius[0] - wanted_.slack);
    if (section.isValid) {
      section.ball = radius, section.arc = ball.arcRadius, section.centre = ball.arcCentre;
      way_.opening =
          std::max(way_.opening, ball.opening + GetAngle(whole, 0, cut, ball.arcCentre) +
                                     GetAngle(whole, whole.size() - 1 - cut, whole.size() - 1, ball.arcCentre));
      isSwept_ = isSwept_ || ball.centre.DistanceTo(ball.arcCentre) > std::max(face_.tolerance, ball.gap);
      // The error that bends a section off its arc may also have changed its radius, by more the shorter the arc is.
      noise_ = std::max(noise_, ball.arcGap * ball.arcRadius / sagitta);
    } else if (wanted_.acceptsG2) {
      CheckG2(points, section);
      if (section.isValid)
        way_.opening =
            std::max(way_.opening, std::acos(std::clamp(whole.front().normal * whole.back().normal, -1.0, 1.0)));
    }
    // Approximated fillets are seldom clean where they run out.
    if (!section.isValid && wanted_.isFillet && !isArc && ((hasTip_[0] && share < 0.5) || (hasTip_[1] && share > 0.5)))
      section.isValid = isDirty_ = true;
    return section;
  }
  // From one point of a section to another, seen from a centre.
  static double GetAngle(const std::vector<VekShapePoint>& points, size_t from, size_t to, const VekMathPoint& centre) {
    double angle = 0;
    for (size_t i = from; i < to; ++i) angle += (points[i].place - centre).GetAngleTo(points[i + 1].place - centre);
    return angle;
  }
  double GetRadius(const VekContactBall& ball) const {
    return wanted_.isFillet && wanted_.measuresBalls ? std::fabs(ball.radius) : ball.arcRadius;
  }

  // Whether the section lies in the plane of the normals at its ends.
  bool HasFlatEnds(const std::vector<VekShapePoint>& points) const {
    const VekShapePoint &a = points.front(), &b = points.back();
    const VekMathVector across = a.normal ^ b.normal;
    const double sine = across.Norm();
    const VekMathPoint middle = a.place + 0.5 * (b.place - a.place);
    return sine > face_.angularTolerance && std::all_of(points.begin(), points.end(), [&](const VekShapePoint& point) {
             return std::fabs((point.place - middle) * across) <= wanted_.quality * sine;
           });
  }

  // A section that leaves its supports with their curvature: the normals at its ends meet, at the same distance.
  void CheckG2(const std::vector<VekShapePoint>& points, Section& section) {
    const VekNormalMeeting meeting(points, face_.angularTolerance);
    const double ra = meeting.radii[0], rb = meeting.radii[1], r[2] = {std::fabs(ra), std::fabs(rb)};
    if (!meeting.isFound || meeting.gap > wanted_.quality || ra * rb < 0 ||
        std::fabs(r[0] - r[1]) > std::max(face_.tolerance, wanted_.asymmetry) ||
        std::max(r[0], r[1]) > wanted_.radius[1] + face_.tolerance ||
        std::min(r[0], r[1]) < wanted_.radius[0] - face_.tolerance)
      return;
    section.isValid = true;
    std::copy_n(r, 2, section.g2Radii);
    section.ball = section.arc = 0.5 * (r[0] + r[1]);
  }

  bool Conclude() {
    std::vector<double> radii;
    double gap = 0;
    for (size_t k = 0; k < balls_.size(); ++k) {
      if (balls_[k] <= 0) continue;
      radii.push_back(balls_[k]);
      gap = std::max(gap, std::fabs(balls_[k] - arcs_[k]) / arcs_[k]);
    }
    if (2 * radii.size() < balls_.size()) return false;  // too few to decide
    if (isDirty_) {                                      // but only there: the others follow each other without a gap
      const auto isKnown = [](double radius) { return radius > 0; };
      const auto first = std::find_if(balls_.begin(), balls_.end(), isKnown);
      if (std::find_if(std::find_if_not(first, balls_.end(), isKnown), balls_.end(), isKnown) != balls_.end())
        return false;
    }
    way_.first = radii.front(), way_.last = radii.back();
    way_.known[1] = static_cast<int>(balls_.size()) - 1;
    if (isDirty_) {
      while (balls_[way_.known[0]] <= 0) ++way_.known[0];
      while (balls_[way_.known[1]] <= 0) --way_.known[1];
    }
    way_.least = *std::min_element(radii.begin(), radii.end());
    way_.largest = *std::max_element(radii.begin(), radii.end());
    for (const double radius : radii) way_.mean += radius / static_cast<double>(radii.size());
    for (const Section& section : between_) {
      way_.least = std::min(way_.least, section.ball), way_.largest = std::max(way_.largest, section.ball);
      gap = std::max(gap, std::fabs(section.ball - section.arc) / section.arc);
    }
    const double change = way_.largest - way_.least;
    const double apart = 0.5 * change * (1 - std::cos(0.5 * std::min(way_.opening, VekPI)));  // from arcs of one radius
    const bool isConstant = change < 2 * face_.tolerance || (change < kNoise * noise_ && apart <= face_.tolerance);
    const bool isG1 = gap > kCloseToArc || (isSwept_ && wanted_.measuresBalls);
    way_.type = isConstant ? Recognizer::ConstantRadius : isG1 ? Recognizer::VariableG1 : Recognizer::VariableRadius;
    way_.kind = isDirty_ ? Recognizer::PointedFillet : Recognizer::Fillet;
    if (g2Count_ > 0) {
      way_.kind = Recognizer::G2Fillet;
      for (const int i : {0, 1}) way_.g2Radii[i] = g2Sums_[i] / g2Count_;
    }
    if (!isConstant) way_.least = FindExtreme(way_.least, -1), way_.largest = FindExtreme(way_.largest, 1);
    if (isPointed_) way_.least = 0;
    if (wanted_.measuresChord) MeasureChord();
    return true;
  }

  // The least (-1) or largest (1) radius. `radius`: that of the sections; there may be more between three of them.
  double FindExtreme(double radius, int sign) {
    const int last = face_.marching;
    int best = 0;
    double most = sign * radius;
    for (int k = 1; k < last; ++k) {
      const double a = sign * balls_[k - 1], b = sign * balls_[k], c = sign * balls_[k + 1], bend = 2 * b - a - c;
      if (balls_[k - 1] <= 0 || balls_[k] <= 0 || balls_[k + 1] <= 0 || std::fabs(c - a) > 2 * bend) continue;
      const double top = bend > 0 ? b + (c - a) * (c - a) / (8 * bend) : b;  // of the parabola through them
      if (top > most) best = k, most = top;
    }
    if (best == 0) return radius;
    const auto measure = [&](double share) {
      const double position = std::lerp(face_.GetLow(direction_), face_.GetHigh(direction_), share);
      const Section section = Judge(face_.GetSection(direction_, position), share);
      return section.ball > 0 ? section.ball : radius;
    };
    const double share =
        VekFindPeak([&](double at) { return sign * measure(at); }, (best - 1.0) / last, (best + 1.0) / last, 16);
    return sign * std::max(sign * radius, sign * measure(share));
  }

  // The width between the contacts, which a fillet may keep in place of the radius. Contacts are the borders that run
  // along; without borders, the ends of the sections.
  void MeasureChord() {
    std::vector<const VekRecognizedFace::Border*> contacts;
    for (const VekRecognizedFace::Border& border : face_.borders) {
      const int side = face_.GetSide(border);
      if (side == 0 || (side - 1) / 2 != direction_) contacts.push_back(&border);
    }
    double least = VekMathInfinite, largest = 0, sum = 0;
    for (int k = 1; k < face_.marching; ++k) {
      const double position = face_.GetPosition(direction_, k);
      double low = VekMathInfinite, high = -VekMathInfinite;
      for (const VekRecognizedFace::Border* border : contacts) {
        std::vector<double> params;
        face_.FindCrossings(*border, direction_, position, params);
        for (const double t : params) {
          const VekSurParam place = border->curve->GetSurParam(border->curve->CreateParam(t));
          const double across = direction_ == 0 ? place.GetParamV() : place.GetParamU();
          low = std::min(low, across), high = std::max(high, across);
        }
      }
      if (!(high > low)) low = face_.GetLow(1 - direction_), high = face_.GetHigh(1 - direction_);
      const auto eval = [&](double across) {
        return face_.surface->EvalPoint(direction_ == 0 ? face_.surface->CreateParam(position, across)
                                                        : face_.surface->CreateParam(across, position));
      };
      const double chord = eval(low).DistanceTo(eval(high));
      least = std::min(least, chord), largest = std::max(largest, chord), sum += chord;
    }
    way_.isChordal = largest - least <= 2 * face_.tolerance;
    way_.chord = sum / (face_.marching - 1);
  }

  const VekRecognizedFace& face_;
  const int direction_;
  const Wanted& wanted_;
  VekRecognizedShape::Way& way_;
  std::vector<double> balls_, arcs_;  // 0: not known
  std::vector<Section> between_;      // sections of short patches
  bool isPointed_ = false, hasTip_[2] = {false, false};
  bool isDirty_ = false;  // has a tip whose sections are no arcs
  bool isSwept_ = false;  // by balls whose centres are not those of the arcs
  double g2Sums_[2] = {0, 0};
  int g2Count_ = 0;
  double noise_ = 0;  // of the radii
};

void CheckBothWays(const VekRecognizedFace& face, const Wanted& wanted, VekRecognizedShape& shape) {
  shape.direction = 0;
  for (const int direction : {0, 1}) {
    VekRecognizedShape::Way way;
    VekRecognizedShape::Way& kept = shape.ways[direction] = VekRecognizedShape::Way();
    if (Sections(face, direction, wanted, way).Check())
      shape.direction |= direction + 1, kept = way;
    else
      kept.validRatio = way.validRatio, kept.invalid = way.invalid;
  }
}

}  // namespace

bool VekRecognizeFillet(const VekRecognizedFace& face, const VekRecognitionRequest& request,
                        VekRecognizedShape& shape) {
  Wanted wanted{true, {request.filletRadius[0], request.filletRadius[1]}, request.filletQuality};
  wanted.validRatio = request.validRatio, wanted.margin = request.margin;
  wanted.acceptsG2 = request.acceptsG2 != 0;
  wanted.asymmetry = request.acceptsAsymmetry ? request.maxAsymmetry : 0;
  wanted.measuresChord = request.level >= VekOzmVersionLevel_FilletRecognizer_ConstantChordalFilletDetection;
  wanted.measuresBalls = request.level >= VekOzmVersionLevel_FilletGeoRecognizer_NewRadiusComputation;
  wanted.slack = request.level >= VekOzmVersionLevel_FilletGeoRec_RunCircularityTest_OutOfSpec ? face.tolerance : 0;
  // Where the radius varies, arcs between the contacts of a ball lie a little askew on what the balls sweep.
  wanted.takesFlatEnds = request.level < VekOzmVersionLevel_SurfaceRecognizer_NewFilletDetectionTests;
  wanted.skew = wanted.takesFlatEnds ? 0 : 0.5;
  const bool isCone = face.surface->GetBasicSurface()->IsATypeOf(VekConeType);
  if (isCone && request.level < VekOzmVersionLevel_FilletGeoRecognizer_FilletFromCone) return false;
  VekRecognizedShape canonic;
  bool isCanonic = VekRecognizeCanonic(face, 0, canonic);
  if (canonic.nature == Recognizer::Cone) isCanonic = isCone;  // else a fillet whose radius grows evenly
  if (isCanonic && canonic.nature == Recognizer::Plane) return false;
  CheckBothWays(face, wanted, shape);
  const auto isConstant = [](const VekRecognizedShape::Way& way) { return way.type == Recognizer::ConstantRadius; };
  // A slim fillet whose radius changes a little can be equally near to a torus whose tube hardly bends along it.
  const auto isTube = [&](const VekRecognizedShape::Way& way) { return isConstant(way) && way.opening > kHardlyBent; };
  if (isCanonic && canonic.nature == Recognizer::Torus && std::none_of(shape.ways, shape.ways + 2, isTube) &&
      canonic.canonic.tube >= wanted.radius[0] && canonic.canonic.tube <= wanted.radius[1])
    isCanonic = false;
  if (isCanonic) {
    // Of a torus only the tube counts: it is a fillet of one radius, as at the foot of a pin. Only where all balls
    // along its axis are much smaller, it is a straight fillet with a waist, too.
    for (const int direction : {0, 1}) {
      VekRecognizedShape::Way& way = shape.ways[direction];
      const bool hasWaist = way.kind != 0 && kMuchLarger * way.largest < canonic.canonic.tube;
      if (canonic.nature == Recognizer::Torus && !isConstant(way) && !hasWaist)
        way = VekRecognizedShape::Way(), shape.direction &= ~(direction + 1);
    }
    if (canonic.nature == Recognizer::Cone)
      for (VekRecognizedShape::Way& way : shape.ways)
        if (way.kind != 0) way.type = Recognizer::VariableG1;
    shape.canonic = canonic.canonic, shape.axis = canonic.axis, shape.angle = canonic.angle;
    // The radius of the whole face is more exact than those of its sections.
    const double radius = canonic.nature == Recognizer::Torus ? canonic.canonic.tube : canonic.canonic.radius;
    if (canonic.nature != Recognizer::Cone)
      for (VekRecognizedShape::Way& way : shape.ways)
        if (way.kind == Recognizer::Fillet && isConstant(way))
          way.mean = way.first = way.last = way.least = way.largest = radius;
    if (shape.direction == 0) {  // a radius that is not wanted: only what is canonical already is reported as such
      const VekSurface& basic = *face.surface->GetBasicSurface();
      shape.nature = canonic.nature;
      return basic.IsATypeOf(VekSphereType) || basic.IsATypeOf(VekCylinderType) || basic.IsATypeOf(VekTorusType);
    }
    shape.canonicity = canonic.nature;
  }
  if (shape.direction == 0) return false;
  shape.nature = Recognizer::Fillet;
  return true;
}

bool VekRecognizeCircularSweep(const VekRecognizedFace& face, const VekRecognitionRequest& request,
                               VekRecognizedShape& shape) {
  const VekSurface& basic = *face.surface->GetBasicSurface();
  if (basic.IsATypeOf(VekPlaneType) || basic.IsATypeOf(VekCanonicalSurfaceType))
    return VekRecognizeCanonic(face, 0, shape);
  Wanted wanted{false, {request.sweepRadius[0], request.sweepRadius[1]}, 0};
  wanted.slack = face.tolerance;
  CheckBothWays(face, wanted, shape);
  for (const int direction : {0, 1})
    if (shape.ways[direction].kind != 0 && shape.ways[direction].type != Recognizer::ConstantRadius)
      shape.ways[direction] = VekRecognizedShape::Way(), shape.direction &= ~(direction + 1);
  if (shape.direction != 0) shape.nature = Recognizer::CircularSweep;
  return shape.direction != 0;
}

/*
 * Marches along a system's solutions in unknowns scaled by powers of two, so that a unit of each
 * is worth about one length in space, while the wrapped system keeps working in its own unknowns.
 * The constructor scales a copy of that system's settings, bounds and end points. March converts
 * the start, lets a VekMathMarcher run on this object and converts the track back. Meanwhile the
 * overrides divide places by the units, ask own_ and convert results that depend on the unknowns.
 * The march writes its state here, so own_ sees it only after Share.
 */
#include "VekMathLengthSystem.h"

#include <algorithm>
#include <cmath>

#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekTolerance.h"

namespace {

// Nearest power of two on the logarithmic scale: 1000 has log2 9.97 and gives 1024, 3 has 1.58 and
// gives 4. The length must be positive and finite; Read accepts no others.
double FindUnit(double length) { return std::exp2(std::round(std::log2(length))); }

VekMathIntervalND Scale(const VekMathIntervalND& domain, const double* units) {
  VekMathIntervalND scaled(domain.GetDimension());
  for (int k = 0; k < domain.GetDimension(); ++k)
    scaled.SetMin(k, domain.GetMin(k) * units[k]), scaled.SetMax(k, domain.GetMax(k) * units[k]);
  return scaled;
}

}  // namespace

bool VekMathMarcher::LengthSystem::IsNeeded(const VekMathMarchSettings& settings, int nbUnknowns) {
  constexpr double kAlike = 4;  // such lengths are no harm
  // Each length is held against 1, not against the others: unknowns that are all worth 100 are
  // scaled too, while 4 and 0.25 side by side are not.
  return std::any_of(settings.distortion, settings.distortion + nbUnknowns,
                     [](double length) { return length > kAlike || length < 1 / kAlike; });
}

// Keeps references to both arguments, so the system and the domain must outlive this object.
VekMathMarcher::LengthSystem::LengthSystem(VekMathImplicitSystem& system, const VekMathIntervalND& domain)
    : VekMathImplicitSystem(system.configuration_, system.dimension_, *system.tolerance_),
      own_(system),
      ownDomain_(domain),
      domain_(domain.GetDimension()) {
  VekMathMarchSettings& settings = state_->settings = own_.state_->settings;
  for (int k = 0; k < dimension_; ++k) {
    const double unit = settings.unit[k] = FindUnit(settings.distortion[k]);
    // Length multiplies differences by distortion. The former grow by the unit and the latter
    // shrinks by it, so sag, minStep and maxStep stay valid unscaled. A distortion of 1000 becomes
    // 1000 / 1024, about 0.98.
    settings.distortion[k] /= unit;
    settings.wide[0][k] *= unit, settings.wide[1][k] *= unit;
  }
  domain_ = Scale(domain, settings.unit);
  epsSol_ = own_.epsSol_;
  orientation_ = own_.orientation_;
  singularSystem_ = own_.singularSystem_;
  state_->endMode = own_.state_->endMode;
  State& kept = *own_.state_;
  if (!kept.endPoints) return;
  // Thousands of marches may end at the same points.
  if (!kept.endPointsInLengths || !std::equal(settings.unit, settings.unit + dimension_, kept.unitsOfEndPoints)) {
    // Kept in the state of the own system, where the next LengthSystem finds it. Small changes of
    // a distortion mostly round to the same unit and need no new copy.
    kept.endPointsInLengths = std::make_shared<const VekMathEndPoints>(kept.endPoints->Scale(settings.unit));
    std::copy_n(settings.unit, dimension_, kept.unitsOfEndPoints);
  }
  state_->endPoints = kept.endPointsInLengths;
  if (kept.endPoints->HasHeights())
    state_->getHeight = [this](const double* x) { return own_.state_->getHeight(Place(x)); };
}

// The constructor took this pointer from own_; it is cleared here so that the base destructor
// finds none.
VekMathMarcher::LengthSystem::~LengthSystem() { singularSystem_ = nullptr; }

VekMathDiagnostic VekMathMarcher::LengthSystem::March(const double* start, const double* direction,
                                                      VekMathSetOfPointsND& track) {
  double x[kVekRoom], t[kVekRoom];
  if (start) std::copy_n(start, dimension_, x), ToLengths(x);
  if (direction) std::copy_n(direction, dimension_, t), TurnToLengths(t);
  VekMathSetOfPointsNDWithVectors marched(dimension_);
  VekMathMarcher marcher(*this, domain_, marched);
  const VekMathDiagnostic diagnostic = marcher.Run(start ? x : nullptr, direction ? t : nullptr);
  HandOut(marched, track);
  Share();
  own_.state_->diagnostic = state_->diagnostic;
  // Set but never cleared here, as it speaks for several marches; the results around it are those
  // of the last one.
  if (state_->hasReachedMostPoints) own_.state_->hasReachedMostPoints = true;
  own_.state_->indexEndPoint = state_->indexEndPoint;
  own_.state_->stopConstraints = state_->stopConstraints;
  return diagnostic;
}

// --- Between both sorts of unknowns

VekMathMarcher::LengthSystem::Own VekMathMarcher::LengthSystem::Place(const double* x) const {
  Own own;
  for (int k = 0; k < dimension_; ++k) own.x[k] = x[k] / state_->settings.unit[k];
  return own;
}

// A unit direction in lengths is not unit in the own unknowns. Its size before normalising is the
// own distance per length marched: 1 / 1024 along an unknown with unit 1024. EvalStep and
// AdvancedPrediction convert steps with it. A zero vector stays zero.
VekMathMarcher::LengthSystem::Own VekMathMarcher::LengthSystem::Way(const double* t, double* length) const {
  Own own = Place(t);
  const double size = VekMathNorm(dimension_, own.x);
  for (int k = 0; k < dimension_ && size > 0; ++k) own.x[k] /= size;
  if (length) *length = size;
  return own;
}

void VekMathMarcher::LengthSystem::ToLengths(double* x) const {
  for (int k = 0; k < dimension_; ++k) x[k] *= state_->settings.unit[k];
}

void VekMathMarcher::LengthSystem::TurnToLengths(double* t) const {
  ToLengths(t);
  const double size = VekMathNorm(dimension_, t);
  for (int k = 0; k < dimension_ && size > 0; ++k) t[k] /= size;
}

void VekMathMarcher::LengthSystem::HandOut(const VekMathSetOfPointsND& marched, VekMathSetOfPointsND& track) const {
  auto* const twoTangents = dynamic_cast<VekMathSetOfPointsNDTwoTangents*>(&track);
  auto* const vectors = dynamic_cast<VekMathSetOfPointsNDWithVectors*>(&track);
  // The cast is unchecked: `marched` must hold vectors, as the set made in March does. It must not
  // be `track` itself, which is emptied before the points are read.
  const auto& from = static_cast<const VekMathSetOfPointsNDWithVectors&>(marched);
  const int count = from.GetNumberOfPoints();
  track.Reset();
  for (int i = 0; i < count; ++i) {
    double x[kVekRoom], t[kVekRoom];
    from.GetPointWithVector(i, x, t);
    if (vectors)
      vectors->AddPointWithVector(Place(x), Way(t));
    else
      track.AddPoint(Place(x));
    if (twoTangents && i == 0) twoTangents->SetFirstTangent(Way(t));
    if (twoTangents && i + 1 == count) twoTangents->SetLastTangent(Way(t));
  }
}

// Points are converted; bound flags and constraints do not depend on the units and go over as they
// are. Call this before any hook of own_ that may read the state of the march.
void VekMathMarcher::LengthSystem::Share() {
  own_.orientation_ = orientation_;
  std::copy_n(onBound_, dimension_, own_.onBound_);
  std::copy_n(Place(previousPoint_).x, dimension_, own_.previousPoint_);
  std::copy_n(Place(currentPoint_).x, dimension_, own_.currentPoint_);
  own_.previousConstraint_ = previousConstraint_;
  own_.currentConstraint_ = currentConstraint_;
}

// --- Evaluation

void VekMathMarcher::LengthSystem::Eval(const double* x, double* f) { own_.Eval(Place(x), f); }

void VekMathMarcher::LengthSystem::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  own_.Eval(Place(x), f, J);
  // Chain rule: a derivative of 2048 by an unknown with unit 1024 becomes 2. J may be null, and
  // its last row, which belongs to no equation, is left alone.
  for (int i = 0; J && i + 1 < dimension_; ++i)
    for (int k = 0; k < dimension_; ++k) J->GetData()[i * dimension_ + k] /= state_->settings.unit[k];
}

void VekMathMarcher::LengthSystem::EvalHessian(const double* x, double* H) {
  const double* const unit = state_->settings.unit;
  own_.EvalHessian(Place(x), H);
  for (int i = 0; i + 1 < dimension_; ++i)
    for (int j = 0; j < dimension_; ++j)
      for (int k = 0; k < dimension_; ++k) *H++ /= unit[j] * unit[k];
}

void VekMathMarcher::LengthSystem::EvalConstraint(const double* x, double& g) { own_.EvalConstraint(Place(x), g); }

void VekMathMarcher::LengthSystem::EvalWatchedConstraint(int i, const double* x, double& g) {
  Share();
  own_.EvalWatchedConstraint(i, Place(x), g);
}

// --- Tests

bool VekMathMarcher::LengthSystem::IsNull(const double* x, double& norm) { return own_.IsNull(Place(x), norm); }

bool VekMathMarcher::LengthSystem::IsNull(const double* x, const double* f, double& norm,
                                          const VekMathNxNFullMatrix* J) {
  return own_.IsNull(Place(x), f, norm, J);
}

bool VekMathMarcher::LengthSystem::EqualPoints(const double* p, const double* q) {
  return own_.EqualPoints(Place(p), Place(q));
}

int VekMathMarcher::LengthSystem::IsSingularPoint(const double* x) { return own_.IsSingularPoint(Place(x)); }

// --- Tangents

// The vectorial product of the rows and their lengths follow from the system's own.
void VekMathMarcher::LengthSystem::EvalTangentField(const double* x, double* t, double& weight) {
  own_.EvalTangentField(Place(x), t, weight);
  *jacobian_ = *own_.jacobian_;
  // Component k of the product is a minor without column k. Dividing the columns by their units
  // thus divides it by all units but its own, which is the same as times unit[k] over the product
  // of all. With units 4 and 2 the first component is multiplied by 4 / 8, the second by 2 / 8.
  double all = 1;
  for (int k = 0; k < dimension_; ++k) {
    const double unit = state_->settings.unit[k];
    for (int i = 0; i + 1 < dimension_; ++i) jacobian_->GetData()[i * dimension_ + k] /= unit;
    t[k] *= unit, all *= unit;
  }
  for (int k = 0; k < dimension_; ++k) t[k] /= all;
  const double own = ComputeMatrixNorm(*own_.jacobian_, dimension_);
  if (weight > 0 && own > 0) weight *= ComputeMatrixNorm(*jacobian_, dimension_) / own;
}

void VekMathMarcher::LengthSystem::ComputePseudoNorm(double& productNorm, double& matrixNorm) {
  *own_.jacobian_ = *jacobian_;
  // own_ now holds the Jacobian in lengths, so both norms are of that one, and it stays there
  // afterwards.
  own_.ComputePseudoNorm(productNorm, matrixNorm);
}

VekMathDiagnostic VekMathMarcher::LengthSystem::EvalSingularTangents(const double* x, double* tangents, int& n) {
  const VekMathDiagnostic diagnostic = own_.EvalSingularTangents(Place(x), tangents, n);
  for (int i = 0; i < n; ++i) TurnToLengths(tangents + i * dimension_);
  return diagnostic;
}

// --- Hooks

double VekMathMarcher::LengthSystem::EvalStep(double minStep, double maxStep, const double* x, const double* tangent) {
  double own;
  const Own way = Way(tangent, &own);
  const double longest = own_.EvalStep(minStep, maxStep, Place(x), way);
  // An answer of maxStep or more sets no limit, and LongestStep ignores it. A shorter one is a
  // distance in own unknowns: 0.01 along an unknown with unit 1024 is 10.24 in lengths.
  return longest < maxStep ? longest / own : maxStep;
}

bool VekMathMarcher::LengthSystem::ValidateNextPoint(const double* x1, const double* x2, const double* t1,
                                                     const double* t2) {
  Share();
  return own_.ValidateNextPoint(Place(x1), Place(x2), Way(t1), Way(t2));
}

void VekMathMarcher::LengthSystem::AdvancedPrediction(const double* x, const double* tangent, double h,
                                                      double* predicted) {
  double length;
  const Own way = Way(tangent, &length);
  // The marcher's prediction goes in as the first value, so a hook that leaves it alone gives it
  // back unchanged.
  Own end = Place(predicted);
  own_.AdvancedPrediction(Place(x), way, h * length, end.x);
  std::copy_n(end.x, dimension_, predicted), ToLengths(predicted);
}

int VekMathMarcher::LengthSystem::ManageSingularity(const VekMathIntervalND&, double* x, double* tangent, int i,
                                                    double d1, int& stop, double d2, VekMathSetOfPointsND& track) {
  Share();
  Own place = Place(x), way = Way(tangent);
  VekMathSetOfPointsNDWithVectors own(dimension_);
  HandOut(track, own);
  // own_ works on a converted copy of the track, and changes to that copy do not come back. The
  // place, the tangent, `stop` and the orientation do.
  const int answer = own_.ManageSingularity(ownDomain_, place.x, way.x, i, d1, stop, d2, own);
  std::copy_n(place.x, dimension_, x), ToLengths(x);
  std::copy_n(way.x, dimension_, tangent), TurnToLengths(tangent);
  orientation_ = own_.orientation_;
  return answer;
}

int VekMathMarcher::LengthSystem::FindConstraintChangeOfSign(const VekMathIntervalND&, const double* xa, double ga,
                                                             const double* xb, double gb, const double* xc, double gc,
                                                             double* x, double& g) {
  Share();
  own_.state_->soughtConstraint = state_->soughtConstraint;
  const int answer = own_.FindConstraintChangeOfSign(ownDomain_, Place(xa), ga, Place(xb), gb, Place(xc), gc, x, g);
  // After a negative answer x stays as own_ left it and is no place in lengths.
  if (answer >= 0) ToLengths(x);
  return answer;
}

bool VekMathMarcher::LengthSystem::IsConstraintPointOK(const double* x) { return own_.IsConstraintPointOK(Place(x)); }

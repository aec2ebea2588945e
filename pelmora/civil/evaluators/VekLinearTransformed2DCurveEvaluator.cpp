/*
 * Evaluates a curve in its own frame and moves the result to its place. Points, derivatives and
 * curvature vectors come from the inner evaluator and then pass through the placement, while
 * length and angle are handed on unchanged, because a placement that keeps lengths does not alter
 * them. The parameter t also goes through untouched, so both curves share one parametrisation.
 * Streaming writes the placement first and then the inner evaluator, and Read depends on that
 * order.
 */
#include "VekLinearTransformed2DCurveEvaluator.h"

#include "VekCivilComparison.h"
#include "VekOzmStream.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

// Takes ownership of the inner evaluator and leaves the placement at its default; Read fills it in
// afterwards.
VekLinearTransformed2DCurveEvaluator::VekLinearTransformed2DCurveEvaluator(const Data& data,
                                                                           VekBasis2DCurveEvaluator* inner)
    : VekBasis2DCurveEvaluator(data), inner_(inner) {}

// Also hands the inner evaluator to the base class, while ownership lies with inner_ here.
VekLinearTransformed2DCurveEvaluator::VekLinearTransformed2DCurveEvaluator(const VekTolerance& tolerance,
                                                                           VekSoftwareConfiguration* configuration,
                                                                           const VekMathTransformation2D& placement,
                                                                           VekBasis2DCurveEvaluator* inner)
    : VekBasis2DCurveEvaluator(configuration, tolerance, inner), inner_(inner), placement_(placement) {}

long VekLinearTransformed2DCurveEvaluator::SetTransformation(const VekMathTransformation2D& placement, bool replace) {
  // The new placement stands on the left, so it acts on points that the present one has already
  // moved. With a quarter turn present and a shift by (5, 0) added, (1, 0) goes to (0, 1) and then
  // to (5, 1); the other order would turn the shift as well.
  placement_ = replace ? placement : placement * placement_;
  return S_OK;
}

const VekBasis2DCurveEvaluator* VekLinearTransformed2DCurveEvaluator::GetBasis(
    const VekBasis2DCurveEvaluator* evaluator) {
  // Placements may be nested, so the loop peels them until it meets another kind of evaluator. A
  // placement without an inner curve ends it with null.
  while (evaluator && evaluator->IsAKindOf("VekLinearTransformed2DCurveEvaluator"))
    evaluator = static_cast<const VekLinearTransformed2DCurveEvaluator*>(evaluator)->inner_.get();
  // Still owned by the placement around it, so the pointer is good only as long as that lives.
  return evaluator;
}

long VekLinearTransformed2DCurveEvaluator::Eval(double t, double xy[2]) const {
  if (!inner_) return E_FAIL;
  double own[2];
  const long status = inner_->Eval(t, own);
  // Transformed as a point, so both matrix and shift apply. On any status but S_OK, xy is left as
  // it was.
  if (status == S_OK) (placement_ * VekMathPoint2D(own)).GetCoord(xy);
  return status;
}

// Shared by the three derivative methods, which differ only in the member they name. The call
// through the member pointer is still virtual, so it reaches the override of the inner curve's
// actual class.
long VekLinearTransformed2DCurveEvaluator::Turn(Derivative derivative, double t, double xy[2]) const {
  if (!inner_) return E_FAIL;
  double own[2];
  const long status = (inner_.get()->*derivative)(t, own);
  // Transformed as a vector: a derivative turns with the curve but must not take up the shift.
  if (status == S_OK) (placement_ * VekMathVector2D(own)).GetCoord(xy);
  return status;
}

long VekLinearTransformed2DCurveEvaluator::EvalFirstDerivInt(double t, double xy[2]) const {
  return Turn(&VekBasis2DCurveEvaluator::EvalFirstDerivInt, t, xy);
}
long VekLinearTransformed2DCurveEvaluator::EvalSecondDerivInt(double t, double xy[2]) const {
  return Turn(&VekBasis2DCurveEvaluator::EvalSecondDerivInt, t, xy);
}
long VekLinearTransformed2DCurveEvaluator::EvalThirdDerivInt(double t, double xy[2]) const {
  return Turn(&VekBasis2DCurveEvaluator::EvalThirdDerivInt, t, xy);
}

long VekLinearTransformed2DCurveEvaluator::EvalCurvatureInt(double t, VekMathVector2D& curvature) const {
  if (!inner_) return E_FAIL;
  VekMathVector2D own;
  const long status = inner_->EvalCurvatureInt(t, own);
  // The curvature is a vector here and turns like the derivatives; the output is written only on
  // success.
  if (status == S_OK) curvature = placement_ * own;
  return status;
}

long VekLinearTransformed2DCurveEvaluator::ComputeLength(double from, double to, double& length) const {
  return inner_ ? inner_->ComputeLength(from, to, length) : E_FAIL;
}

long VekLinearTransformed2DCurveEvaluator::ComputeAngle(double from, double to, double& angle) const {
  return inner_ ? inner_->ComputeAngle(from, to, angle) : E_FAIL;
}

double VekLinearTransformed2DCurveEvaluator::ComputeShifting() const {
  return inner_ ? static_cast<const VekBasis2DCurveEvaluator&>(*inner_).ComputeShifting() : E_FAIL;
}

void VekLinearTransformed2DCurveEvaluator::CreateMathFunctionUV(VekMathFunctionX*& u, VekMathFunctionX*& v) const {
  // Cleared first, so that the caller finds null in both when there is no inner curve.
  u = v = nullptr;
  if (inner_) inner_->CreateMathFunctionUV(u, v);
}

void VekLinearTransformed2DCurveEvaluator::ParameterScan(VekGeoFactory* factory, VekCivilCurveDef::ParamType a,
                                                         VekCivilCurveDef::ParamType b, VekCivilCurveDef::ParamType c) {
  if (inner_) inner_->ParameterScan(factory, a, b, c);
}

// The placements are not compared here but passed down with the inner curves, so that the inner
// comparison can take curve and placement together. The cast requires the other evaluator to be of
// this class too.
bool VekLinearTransformed2DCurveEvaluator::CompareData(const VekBasis2DCurveEvaluator& other,
                                                       const VekMathTransformation2D*, const VekMathTransformation2D*,
                                                       VekOzmOutput* out) const {
  const auto& recorded = static_cast<const VekLinearTransformed2DCurveEvaluator&>(other);
  return inner_ && inner_->Compare(recorded.inner_.get(), &placement_, &recorded.placement_, out);
}

void VekLinearTransformed2DCurveEvaluator::DumpData(VekOzmOutput& out) const {
  constexpr const char* kRule = "-----------------------------------\n";
  out << " Linear transformation of ";
  if (inner_) {
    out << inner_->IsA() << "\n" << kRule;
    Dump(inner_.get(), out);
    out << kRule;
  } else {
    out << " NULL\n";
  }
  double c[6];
  placement_.GetCoef(c);
  // GetCoef gives the matrix by columns and then the shift, hence c[0], c[2] for the first row.
  const double rows[2][2] = {{c[0], c[2]}, {c[1], c[3]}};
  out << "Rotation matrix\n";
  for (const auto& row : rows)
    out << "  " << VekGeoOpDebug::StringFromDoubleArray(row, 2, VekGeoOpDebug::_ScaleZero) << "\n";
  out << "\nShift\n  " << VekGeoOpDebug::StringFromVector2D({c[4], c[5]}) << "\n";
}

void VekLinearTransformed2DCurveEvaluator::StreamData(VekOzmStream& stream) const {
  double c[6];
  placement_.GetCoef(c);
  for (const int k : {0, 2, 1, 3, 4, 5}) stream.WriteDouble(c[k]);  // the matrix by rows
  // The inner evaluator must follow the six numbers, since Read picks it up right after them.
  Stream(inner_.get(), stream);
}

VekBasis2DCurveEvaluator* VekLinearTransformed2DCurveEvaluator::Read(VekOzmStream& stream, int, const Data& data) {
  double c[6];
  for (const int k : {0, 2, 1, 3}) stream.ReadDouble(c[k]);
  // Only the shift is a length and goes through the scale manager; the entries of the matrix have
  // no unit and are read as they stand.
  for (const int k : {4, 5}) VekGeoQBRScaleManager::ReadDouble(data.scaleManager, stream, 1, c[k]);
  auto result = std::make_unique<VekLinearTransformed2DCurveEvaluator>(
      data, UnStream(stream, data.configuration, *data.tolerance, data.scaleManager));
  // SetCoef expects the order of GetCoef, which the index lists above have restored from the rows
  // in the stream.
  result->placement_.SetCoef(c);
  return result.release();
}

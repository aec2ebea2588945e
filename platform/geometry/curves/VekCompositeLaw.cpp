/*
 * Joins functions into one law and scales it lazily. The pieces stay as they were given, while
 * ScaleParams and ScaleValues only gather factors. CreateArcs applies these to fresh copies, from
 * which CopyInto and Write take their data, so a copied law starts again with factors of 1.
 */
#include "VekCompositeLaw.h"

#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathPolynomX.h"
#include "VekMathScaleFunctionX.h"

VekCompositeLaw::VekCompositeLaw(VekGeoFactory* holder, int pieces, const double* params,
                                 const VekMathFunctionX* const* functions)
    : VekLaw(holder, std::vector<double>(params, params + (pieces > 0 ? pieces + 1 : 0))) {
  // Three pieces take four values in `params`. With no pieces, the base gets an empty list and
  // nothing is read.
  for (int i = 0; i < pieces; ++i) {
    if (!functions[i]) VekGeometricObjectsInputError::Raise("A piece of a law is missing");
    pieces_.emplace_back(functions[i]->DeepDuplicate());  // the caller may delete what the functions are built on
  }
}

VekCompositeLaw::~VekCompositeLaw() = default;

VekLaw* VekCompositeLaw::CopyInto(VekGeoFactory* factory) const {
  const std::vector<std::unique_ptr<VekMathFunctionX>> arcs = CreateArcs();
  std::vector<const VekMathFunctionX*> functions;
  for (const auto& arc : arcs) functions.push_back(arc.get());
  return WithOptionOfThis(
      VekMakeGeometry<VekCompositeLaw>(factory, static_cast<int>(functions.size()), params_.data(), functions.data()));
}

void VekCompositeLaw::ScaleParams(double f) {
  VekLaw::ScaleParams(f);
  // Has to follow the base's scaling of the bounds, because CopyInto and Write pair params_ with
  // arcs scaled by this factor.
  paramScale_ *= f;
}

void VekCompositeLaw::ScaleValues(double f) {
  if (!std::isfinite(f)) VekGeometricObjectsInputError::Raise("The factor of a law is not finite");
  valueScale_ *= f;
  Changed();
}

std::vector<std::unique_ptr<VekMathFunctionX>> VekCompositeLaw::CreateArcs() const {
  std::vector<std::unique_ptr<VekMathFunctionX>> arcs;
  for (const auto& piece : pieces_) {
    if (valueScale_ == 1 && paramScale_ == 1) {
      arcs.emplace_back(piece->DeepDuplicate());
    } else if (const auto* polynomial = dynamic_cast<const VekMathPolynomX*>(piece.get())) {
      std::vector<double> c(polynomial->GetCoefficients(), polynomial->GetCoefficients() + polynomial->GetDegree() + 1);
      double factor = valueScale_;
      // Coefficient i is multiplied by valueScale_ / paramScale_^i. With both at 2, the
      // coefficients 1, 2, 3 become 2, 2, 1.5; the origin moves with the parameter.
      for (double& x : c) x *= factor, factor /= paramScale_;
      arcs.push_back(
          std::make_unique<VekMathPolynomX>(polynomial->GetDegree(), c.data(), polynomial->GetOrigin() * paramScale_));
    } else {
      // The scaling function is a temporary built on the piece; its deep copy depends on neither.
      arcs.emplace_back(VekMathScaleFunctionX(piece.get(), valueScale_, 1 / paramScale_).DeepDuplicate());
    }
  }
  return arcs;
}

void VekCompositeLaw::Write(VekGeometryWriter& out) const {
  WriteCommon(out);
  const std::vector<std::unique_ptr<VekMathFunctionX>> arcs = CreateArcs();
  // Each piece has its own value starting at 0: bounds 0, 2, 5 give the ranges 0 to 2 and 0 to 3.
  for (size_t i = 0; i < arcs.size(); ++i)
    out.Function(arcs[i].get(), VekGeometryWriter::kRatio, 0, params_[i + 1] - params_[i], VekGeometryWriter::kRatio);
}

VekGeometry* VekCompositeLaw::Read(VekGeometryReader& in) {
  const std::vector<double> params = ReadParams(in);
  const int pieces = static_cast<int>(params.size()) - 1;
  // The constructor refuses null pieces, so zero polynomials hold the places until the real
  // functions are read, which come after the scale option.
  const VekMathPolynomX zero;
  std::vector<const VekMathFunctionX*> functions(pieces, &zero);
  auto* law = in.Make<VekCompositeLaw>(pieces, params.data(), functions.data());
  law->ReadScaleOption(in);
  for (auto& piece : law->pieces_) piece = in.Function();
  return law;
}
static const VekGeometryKind kind(VekCompositeLaw::kType, "VekCompositeLaw", &VekCompositeLaw::Read);

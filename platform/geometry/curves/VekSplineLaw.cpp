/*
 * Holds a law as a table of values over parameters and turns it into one quintic for each
 * interval. A node keeps its first and second derivative together with flags that tell whether
 * they were imposed; GetCompleteNodes fills in the free ones from a cubic spline, and both the
 * getters and CreateArcs go through it. Setters store numbers and call Changed, and the order of
 * the parameters is tested when the nodes are completed, not when they are set.
 */
#include "VekSplineLaw.h"

#include <algorithm>

#include "VekCubicSplineSlopes.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathQuinticX.h"

// A negative count is taken as zero, so that the range handed to the base stays valid. Both
// derivatives of a node start out free.
VekSplineLaw::VekSplineLaw(VekGeoFactory* holder, int n, const double* params, const double* values)
    : VekLaw(holder, std::vector<double>(params, params + std::max(n, 0))) {
  for (int i = 0; i < n; ++i) {
    RequireFinite(values[i]);
    nodes_.push_back({values[i], 0, 0, false, false});
  }
}

VekSplineLaw::Node& VekSplineLaw::GetNode(int i) {
  GetConstraintParam(i);  // raises the error of a rank that does not exist
  return nodes_[i];
}

void VekSplineLaw::GetPoints(int& n, double*& params, double*& values) const {
  // Goes first because it sets n, which sizes the second array.
  GetConstraintParams(params, n);
  values = new double[n];
  for (int i = 0; i < n; ++i) values[i] = nodes_[i].value;
}

void VekSplineLaw::GetOnePoint(int i, double& param, double& value) const {
  param = GetConstraintParam(i);
  value = nodes_[i].value;
}

int VekSplineLaw::GetFirstDeriv(int i, double& d) const {
  GetConstraintParam(i);
  // An imposed derivative is read straight from its node; a free one costs a solve over all nodes,
  // and raises the input error if the parameters are out of order at that moment.
  d = nodes_[i].hasD1 ? nodes_[i].d1 : GetCompleteNodes()[i].d1;
  return nodes_[i].hasD1;
}

int VekSplineLaw::GetSecondDeriv(int i, double& d) const {
  GetConstraintParam(i);
  d = nodes_[i].hasD2 ? nodes_[i].d2 : GetCompleteNodes()[i].d2;
  return nodes_[i].hasD2;
}

// Several parameters may be moved one after the other; their order counts at the next evaluation.
void VekSplineLaw::SetOneParam(int i, double param) {
  // Called for its test of the rank alone. Both tests come before the assignment, so a refused
  // call leaves the law as it was.
  GetNode(i);
  RequireFinite(param);
  params_[i] = param;
  Changed();
}

void VekSplineLaw::SetFirstDeriv(int i, double d) {
  RequireFinite(d);
  Node& node = GetNode(i);
  node.d1 = d, node.hasD1 = true;
  Changed();
}

void VekSplineLaw::SetSecondDeriv(int i, double d) {
  RequireFinite(d);
  Node& node = GetNode(i);
  node.d2 = d, node.hasD2 = true;
  Changed();
}

void VekSplineLaw::SetClosed(int closed) {
  // Reduced to 0 or 1, the two values that Read accepts.
  closed_ = closed != 0;
  Changed();
}

VekLaw* VekSplineLaw::CopyInto(VekGeoFactory* factory) const {
  std::vector<double> values;
  for (const Node& node : nodes_) values.push_back(node.value);
  auto* copy = VekMakeGeometry<VekSplineLaw>(factory, GetNumberOfConstraints(), params_.data(), values.data());
  // The constructor took the values alone; this brings over the derivatives and their flags.
  copy->nodes_ = nodes_;
  copy->closed_ = closed_;
  return WithOptionOfThis(copy);
}

void VekSplineLaw::ScaleParams(double f) {
  VekLaw::ScaleParams(f);
  // A parameter stretched by f divides the first derivative by f and the second by its square:
  // with f = 2, slopes are halved and second derivatives quartered.
  for (Node& node : nodes_) node.d1 /= f, node.d2 /= f * f;
}

void VekSplineLaw::ScaleValues(double f) {
  RequireFinite(f);
  // Derivatives are linear in the value, so one factor serves all three.
  for (Node& node : nodes_) node.value *= f, node.d1 *= f, node.d2 *= f;
  Changed();
}

// Works on copies and leaves nodes_ untouched, so derivatives that are free stay free and follow
// later edits.
std::vector<VekSplineLaw::Node> VekSplineLaw::GetCompleteNodes() const {
  const int n = GetNumberOfConstraints();
  std::vector<double> values(n), slopes(n), bends(n);
  const auto fixed = std::make_unique<bool[]>(n);
  for (int i = 0; i < n; ++i) {
    if (i > 0 && !(params_[i] > params_[i - 1]))
      VekGeometricObjectsInputError::Raise("The parameters of a law do not increase");
    values[i] = nodes_[i].value, slopes[i] = nodes_[i].d1, fixed[i] = nodes_[i].hasD1;
  }
  // Imposed slopes enter as fixed and shape the free ones around them. A closed law is solved with
  // periodic ends, an open one with natural ends.
  VekCubicSplineSlopes(n, params_.data(), values.data(), 1,
                       closed_ ? VekCubicSplineEnds::kPeriodic : VekCubicSplineEnds::kNatural, fixed.get(),
                       slopes.data());
  VekCubicSplineSecondDerivs(n, params_.data(), values.data(), 1, closed_, slopes.data(), bends.data());
  std::vector<Node> complete(nodes_);
  for (int i = 0; i < n; ++i) {
    complete[i].d1 = slopes[i];
    // An imposed second derivative replaces the computed one at its node only; it has no influence
    // on the slopes, which are solved before.
    if (!nodes_[i].hasD2) complete[i].d2 = bends[i];
  }
  return complete;
}

// Neighbouring arcs share the value and both derivatives of their common node, which makes the law
// C2 there. n nodes give n - 1 arcs.
std::vector<std::unique_ptr<VekMathFunctionX>> VekSplineLaw::CreateArcs() const {
  const std::vector<Node> nodes = GetCompleteNodes();
  std::vector<std::unique_ptr<VekMathFunctionX>> arcs;
  for (size_t i = 0; i + 1 < nodes.size(); ++i) {
    const Node &a = nodes[i], &b = nodes[i + 1];
    arcs.push_back(
        std::make_unique<VekMathQuinticX>(a.value, a.d1, a.d2, b.value, b.d1, b.d2, params_[i + 1] - params_[i]));
  }
  return arcs;
}

void VekSplineLaw::Write(VekGeometryWriter& out) const {
  WriteCommon(out);
  out.Int(closed_);
  for (const Node& node : nodes_) {
    out.Number(node.value);
    // Two flags in one number: 1 for the first derivative, 2 for the second, 3 for both. Read
    // takes them apart again by bits.
    out.Int(node.hasD1 + 2 * node.hasD2);
    out.Number(node.d1);
    out.Number(node.d2);
  }
}

VekGeometry* VekSplineLaw::Read(VekGeometryReader& in) {
  const std::vector<double> params = ReadParams(in);
  // Zeros that merely give the constructor its count; the loop below overwrites them in the order
  // in which Write put the numbers out.
  const std::vector<double> values(params.size());
  auto* law = in.Make<VekSplineLaw>(static_cast<int>(params.size()), params.data(), values.data());
  law->ReadScaleOption(in);
  law->closed_ = in.Int(0, 1);
  for (Node& node : law->nodes_) {
    node.value = in.Number();
    const int imposed = in.Int(0, 3);
    node.hasD1 = imposed & 1, node.hasD2 = imposed & 2;
    node.d1 = in.Number(), node.d2 = in.Number();
  }
  return law;
}
static const VekGeometryKind kind(VekSplineLaw::kType, "VekSplineLaw", &VekSplineLaw::Read);

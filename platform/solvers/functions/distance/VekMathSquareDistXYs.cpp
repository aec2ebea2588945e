/*
 * Evaluates the squared distance between a point on one curve and a point on another, coordinate
 * by coordinate, with derivatives up to the third order. Since f depends on x alone and g on y
 * alone, the jets are taken from each curve separately and joined by Add, which accumulates into a
 * jet that the caller has set to zero. Minimize hands over to the search for curve pairs where
 * that can be used. Tolerance and scale come from the first coordinate of the first curve.
 */
#include "VekMathSquareDistXYs.h"

#include <algorithm>
#include <memory>

#include "VekMathAttrScaleOption.h"
#include "VekMathCurvePair.h"
#include "VekMathJets.h"

namespace {

// The squared distance from the jets of the coordinates a(x) and b(y), added to f.
template <class T>
void Add(const T* a, const T* b, int order, T* f) {
  // The jet order is value, x, y, xx, xy, yy, xxx, xxy, xyy, yyy. Terms with an odd number of y
  // derivatives carry a minus from -b(y). For a = x and b = y at (3, 1), d is 2 and the jet is 4,
  // 4, -4, 2, -2, 2.
  const T d = a[0] - b[0];
  f[0] = f[0] + VekMathJet::SquareOf(d);
  if (order > 0) f[1] = f[1] + 2.0 * (d * a[1]), f[2] = f[2] - 2.0 * (d * b[1]);
  if (order > 1) {
    f[3] = f[3] + 2.0 * (VekMathJet::SquareOf(a[1]) + d * a[2]);
    f[4] = f[4] - 2.0 * (a[1] * b[1]);
    f[5] = f[5] + 2.0 * (VekMathJet::SquareOf(b[1]) - d * b[2]);
  }
  if (order > 2) {
    f[6] = f[6] + 2.0 * (3.0 * (a[1] * a[2]) + d * a[3]);
    f[7] = f[7] - 2.0 * (a[2] * b[1]);
    f[8] = f[8] - 2.0 * (a[1] * b[2]);
    f[9] = f[9] + 2.0 * (3.0 * (b[1] * b[2]) - d * b[3]);
  }
}

}  // namespace

VekMathSquareDistXYs::VekMathSquareDistXYs(int n, const VekMathFunctionX* const* f, const VekMathFunctionX* const* g,
                                           VekSoftwareConfiguration*)
    : f_(n, f), g_(n, g) {
  // An option counts as native just where both sets of coordinates offer it.
  native_ = f_.NativeOptions() & g_.NativeOptions();
}

int VekMathSquareDistXYs::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  const int size = f_.Size();
  if (n >= 2 * size && components) f_.Components(size, components), g_.Components(size, components + size);
  return 2 * size;
}

void VekMathSquareDistXYs::EvalJet(double x, double y, int order, double* jet) const {
  std::fill_n(jet, VekMathJet::kSize[order], 0.0);
  for (int i = 0; i < f_.Size(); ++i) {
    double a[4], b[4];
    VekMathJet::Of(f_[i], x, order, a);
    VekMathJet::Of(g_[i], y, order, b);
    Add(a, b, order, jet);
  }
}

void VekMathSquareDistXYs::EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order,
                                   VekMathInterval* jet) const {
  std::fill_n(jet, VekMathJet::kSize[order], VekMathInterval());
  for (int i = 0; i < f_.Size(); ++i) {
    VekMathInterval a[4], b[4];
    VekMathJet::Of(f_[i], x, order, a);
    VekMathJet::Of(g_[i], y, order, b);
    Add(a, b, order, jet);
  }
}

void VekMathSquareDistXYs::EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f,
                                    double* fx, double* fy, double* fxx, double* fxy, double* fyy) const {
  if (!(options & VekEvalUpToSecond)) return;
  // Each curve once a line of the grid, not once a point.
  const int order = options & VekEvalSecond ? 2 : options & VekEvalFirst ? 1 : 0, n = f_.Size();
  VekMathSmallArray<double, 256> a(4 * n * nx), b(4 * n * ny);
  for (int k = 0; k < n; ++k) {
    for (int i = 0; i < nx; ++i) VekMathJet::Of(f_[k], x[i], order, &a[4 * (i * n + k)]);
    for (int j = 0; j < ny; ++j) VekMathJet::Of(g_[k], y[j], order, &b[4 * (j * n + k)]);
  }
  double* const out[6] = {f, fx, fy, fxx, fxy, fyy};
  const int bits[6] = {1, 2, 2, 4, 4, 4};
  // The results run fastest along y: on a 2 by 3 grid the point i = 1, j = 2 lands at 5.
  for (int i = 0, at = 0; i < nx; ++i)
    for (int j = 0; j < ny; ++j, ++at) {
      double jet[6] = {};
      for (int k = 0; k < n; ++k) Add(&a[4 * (i * n + k)], &b[4 * (j * n + k)], order, jet);
      for (int k = 0; k < 6; ++k)
        if (options & bits[k] && out[k]) out[k][at] = jet[k];
    }
}

VekMathDiagnostic VekMathSquareDistXYs::Minimize(const VekMathInterval2D& box, VekMathSetOfPointsND& minima,
                                                 const VekMathAttrList* attributes,
                                                 VekSoftwareConfiguration* config) const {
  if (!VekCurvePair::CanSearch(*this)) return VekMathFunctionXY::Minimize(box, minima, attributes, config);
  return VekCurvePair::Minimize(*this, box, minima, attributes);
}

VekMathFunctionXY* VekMathSquareDistXYs::Duplicate() const { return new VekMathSquareDistXYs(*this); }

VekMathFunctionXY* VekMathSquareDistXYs::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  // The unique_ptr frees the copy if OwnCopies throws; after release the caller owns it.
  auto copy = std::make_unique<VekMathSquareDistXYs>(*this);
  copy->f_.OwnCopies(tolerance);
  copy->g_.OwnCopies(tolerance);
  return copy.release();
}

const VekTolerance& VekMathSquareDistXYs::GetTolerance() const {
  return f_.Size() ? f_[0].GetTolerance() : VekMathFunctionXY::GetTolerance();
}

void VekMathSquareDistXYs::GetScaleOption(VekMathAttrScaleOption& out) const {
  VekMathAttrScaleOption of(1, 1);
  if (f_.Size()) f_[0].GetScaleOption(of);
  // A squared length scales with twice the power of a coordinate: power 1 becomes 2, while that of
  // the parameter is kept.
  out = VekMathAttrScaleOption(2 * of.GetCoordPowerScaleF(0), of.GetCoordPowerScaleX(0));
}

/*
 * Computes the squared distance from a fixed point to a surface given by three coordinate
 * functions, with derivatives up to the second order. Each evaluation takes the coordinates' jets,
 * subtracts the point from the values alone, since derivatives do not depend on it, and lets
 * Combine sum up the squares. The grid form does the same on whole arrays, and GetBernstein on
 * polynomials. All of them read the point last given to SetPoint.
 */
#include "VekEquationDistancePtSur.h"

#include <algorithm>

#include "VekMathBernsteinXY.h"
#include "VekMathInterval.h"
#include "VekMathJets.h"
#include "VekMathParts.h"
#include "VekMathPoint.h"

namespace {

// Squared distance from the jets of the three coordinates, of which the point is already taken away.
template <class T>
void Combine(const T (&s)[3][10], int order, T* f) {
  // Jets are laid out as value, x, y, xx, xy, yy. With c = 3, cx = 2 and cxx = 1 in a single
  // coordinate, f is 9, fx is 12 and fxx is 2 (4 + 3) = 14.
  std::fill_n(f, VekMathJet::kSize[order], T());
  for (const T(&c)[10] : s) {
    f[0] = f[0] + VekMathJet::SquareOf(c[0]);
    if (order > 0) f[1] = f[1] + 2.0 * (c[0] * c[1]), f[2] = f[2] + 2.0 * (c[0] * c[2]);
    if (order > 1) {
      f[3] = f[3] + 2.0 * (VekMathJet::SquareOf(c[1]) + c[0] * c[3]);
      f[4] = f[4] + 2.0 * (c[1] * c[2] + c[0] * c[4]);
      f[5] = f[5] + 2.0 * (VekMathJet::SquareOf(c[2]) + c[0] * c[5]);
    }
  }
}

}  // namespace

VekEquationDistancePtSur::VekEquationDistancePtSur(VekSoftwareConfiguration*, const double P[3],
                                                   const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                                                   const VekMathFunctionXY* Z, const VekTolerance& tolerance)
    : VekMathJetFunctionXY(tolerance, 2, 1), S_{X, Y, Z}, native_(0x7F) {
  SetPoint(P);
  // s refers to the array element itself, so a null coordinate is replaced in S_ before it is
  // dereferenced. The mask keeps just those options that all three coordinates offer.
  for (const VekMathFunctionXY*& s : S_) {
    if (!s) {
      VekOzmnull();
      VekMathGetNeutralPart(s);
    }
    native_ &= VekMathNativeOptions(*s);
  }
}

VekEquationDistancePtSur::VekEquationDistancePtSur(VekSoftwareConfiguration* config, const VekMathPoint& P,
                                                   const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                                                   const VekMathFunctionXY* Z, const VekTolerance& tolerance)
    : VekEquationDistancePtSur(config, P_, X, Y, Z, tolerance) {
  SetPoint(P);
}

void VekEquationDistancePtSur::SetPoint(const double P[3]) {
  for (int i = 0; i < 3; ++i) P_[i] = P[i];
}

void VekEquationDistancePtSur::SetPoint(const VekMathPoint& P) { P.GetCoord(P_); }

int VekEquationDistancePtSur::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  // Copies nothing unless there is room for all three, but returns 3 in either case, so a caller
  // can ask for the count first.
  if (n >= 3 && components) std::copy_n(S_, 3, components);
  return 3;
}

void VekEquationDistancePtSur::EvalJet(double x, double y, int order, double* jet) const {
  double s[3][10];
  for (int i = 0; i < 3; ++i) {
    VekMathJet::Of(*S_[i], x, y, order, s[i]);
    s[i][0] -= P_[i];
  }
  Combine(s, order, jet);
}

void VekEquationDistancePtSur::EvalJet(const VekMathInterval& x, const VekMathInterval& y,
                                       const VekTolerance& tolerance, int order, VekMathInterval* jet) const {
  VekMathInterval s[3][10];
  for (int i = 0; i < 3; ++i) {
    VekMathJet::Of(*S_[i], x, y, tolerance, order, s[i]);
    s[i][0] = s[i][0] - P_[i];
  }
  Combine(s, order, jet);
}

void VekEquationDistancePtSur::EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f,
                                        double* fx, double* fy, double* fxx, double* fxy, double* fyy) const {
  // The highest order asked for decides what is fetched: second derivatives of a square also need
  // the values and first derivatives, hence the masks 1, 3 and 7 below.
  const int n = nx * ny,
            order = options & VekEvalSecond  ? 2
                    : options & VekEvalFirst ? 1
                                             : 0,
            size = VekMathJet::kSize[order];
  double* const out[6] = {f, fx, fy, fxx, fxy, fyy};
  const int bits[6] = {1, 2, 2, 4, 4, 4};
  // One block for all parts, n numbers each. On a 2 by 3 grid with order 1, n is 6 and size 3, so
  // there are 54 numbers and part[2][1] starts at (2 * 3 + 1) * 6 = 42.
  VekMathSmallArray<double, 600> room(3 * size * n);
  // Entries from size on stay null, as their derivatives are not requested.
  double* part[3][6] = {};
  for (int i = 0; i < 3; ++i) {
    for (int k = 0; k < size; ++k) part[i][k] = room.Data() + (i * size + k) * n;
    S_[i]->EvalGrid(nx, x, ny, y,
                    order == 0   ? 1
                    : order == 1 ? 3
                                 : 7,
                    part[i][0], part[i][1], part[i][2], part[i][3], part[i][4], part[i][5]);
  }
  for (int at = 0; at < n; ++at) {
    double s[3][10], jet[10];
    for (int i = 0; i < 3; ++i) {
      for (int k = 0; k < size; ++k) s[i][k] = part[i][k][at];
      s[i][0] -= P_[i];
    }
    Combine(s, order, jet);
    for (int k = 0; k < size; ++k)
      if (options & bits[k] && out[k]) out[k][at] = jet[k];
  }
}

VekMathFunctionXY* VekEquationDistancePtSur::Duplicate() const { return new VekEquationDistancePtSur(*this); }

// Works on the polynomials themselves: shift, square, add. On false, out may already hold part of
// the sum and must not be used.
bool VekEquationDistancePtSur::GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const {
  for (int i = 0; i < 3; ++i) {
    VekMathBernsteinXY part;
    if (!S_[i]->GetBernstein(box, part)) return false;
    part.AddConstant(-P_[i]);
    if (!part.Square()) return false;
    if (i == 0)
      out = part;
    else if (!out.Add(part))
      return false;
  }
  return true;
}

/*
 * Cuts a curve in the parameter plane of a surface where it crosses a knot line or the border of a
 * period, and gives each piece the number of the patch it lies in. FindCuts collects the
 * parameters, Cut inserts knots there in a copy of the curve, Part splits that copy, and
 * MoveIntoPeriod shifts the pieces before their patches are counted. Run reaches Cut directly or
 * through the recording operator. The pieces stay with this object, while the uncut copy with its
 * new knots can be taken away.
 */
#include "pelmora/approximation/VekBreakPCurveImport.h"

#include <algorithm>
#include <cmath>

#include "SolveFunctionX.h"
#include "VekBreakPCurveImportOpe.h"
#include "VekFactoryTools.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekMathInterval.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "pelmora/factories/ApproximationFactories.h"

// The knots are copied and must be in increasing order, since they are searched by halves. The
// curve and the tolerance are kept by address and must outlive this object.
VekBreakPCurveImport::VekBreakPCurveImport(VekSoftwareConfiguration* configuration, VekFrFNurbsMultiForm* curve, int nU,
                                           const double* knotsU, int nV, const double* knotsV,
                                           const VekTolerance& tolerance)
    : configuration_(configuration),
      curve_(curve),
      knots_{std::vector<double>(knotsU, knotsU + nU), std::vector<double>(knotsV, knotsV + nV)},
      tolerance_(&tolerance) {
  if (!curve) VekOzmnull();
}
VekBreakPCurveImport::VekBreakPCurveImport(VekSoftwareConfiguration* configuration, const VekPCurve*)
    : configuration_(configuration) {}
VekBreakPCurveImport::~VekBreakPCurveImport() = default;

// The parameters at which the curve crosses a knot line of the surface, or the border of a period. False when one of
// them cannot be found.
bool VekBreakPCurveImport::FindCuts(std::vector<double>& cuts) {
  const double epsg = 2 * tolerance_->Epsg();
  const VekKnotVector& knots = *curve_->GetKnotVector();
  const int arcs = knots.GetNumberOfArcs();
  bool areAllFound = true;
  // The fourth list holds the weights, where an entry may be null. All polynomials are deleted at
  // the end of the method, so the loops must not return early.
  std::vector<VekMathPolynomX*> polynomials[4];
  for (auto& list : polynomials) list.resize(arcs);
  curve_->GetEquations(0, polynomials[0].data(), polynomials[1].data(), polynomials[2].data(), polynomials[3].data());
  for (int k = 0; k < 2; ++k) {
    // All lines within the reach of the control points.
    double low = HUGE_VAL, high = -HUGE_VAL;
    for (int i = 0; i < curve_->GetNumberOfCPs(); ++i) {
      const double x = curve_->GetControlPoints()[i][k];
      low = std::min(low, x), high = std::max(high, x);
    }
    std::vector<double> lines = knots_[k];
    if (periods_[k]) {
      const double length = periods_[k]->GetLength();
      lines.push_back(periods_[k]->low);
      // A copy, because appending to lines while walking through it would invalidate the
      // iteration.
      const std::vector<double> once = lines;
      for (const double line : once)
        for (double x = line + std::ceil((low - line) / length) * length; x <= high; x += length)
          if (std::fabs(x - line) > epsg) lines.push_back(x);
    }
    std::sort(lines.begin(), lines.end());
    // Needs the sorted order. Of lines closer than epsg only the first stays, or one crossing
    // would be found twice.
    lines.erase(std::unique(lines.begin(), lines.end(), [&](double a, double b) { return b - a < epsg; }), lines.end());
    for (int arc = 0; arc < arcs; ++arc) {
      const double start = knots.GetKnots()[arc];
      // The polynomial of an arc counts from 0 at the start of the arc, which is why start is
      // added to the roots below.
      const VekMathInterval stretch(0, knots.GetKnots()[arc + 1] - start);
      const VekMathPolynomX* const w = polynomials[3][arc];
      VekMathInterval reach, weight(1, 1);
      polynomials[k][arc]->Eval(stretch, VekEvalRange, &reach, nullptr, nullptr);
      if (w) w->Eval(stretch, VekEvalRange, &weight, nullptr, nullptr);
      // Dividing by the weight is bounded by multiplying with its reciprocal range: a numerator
      // from 2 to 4 and weights from 1 to 2 reach from 1 to 4. Where the weight may touch zero
      // there is no such bound, and the whole reach of the control points is taken.
      if (weight.GetMin() > 0)  // only lines that the arc can meet, within what the solver takes for a meeting
        reach = reach * VekMathInterval(1 / weight.GetMax(), 1 / weight.GetMin());
      else
        reach.Set(low, high);
      const double first = std::max(low, reach.GetMin() - tolerance_->Resolution());
      const double last = std::min(high, reach.GetMax() + tolerance_->Resolution());
      for (auto at = std::lower_bound(lines.begin(), lines.end(), first); at != lines.end() && *at <= last; ++at) {
        const double line = *at;
        VekMathPolynomX f = *polynomials[k][arc];
        if (w) {
          std::vector<double> c(std::max(f.GetDegree(), w->GetDegree()) + 1);
          for (int i = 0; i <= f.GetDegree(); ++i) c[i] += f.GetCoefficients()[i];
          for (int i = 0; i <= w->GetDegree(); ++i) c[i] -= line * w->GetCoefficients()[i];
          f.SetCoefficients(static_cast<int>(c.size()) - 1, c.data());
        } else {
          f.AddConstant(-line);
        }
        VekMathSetOfPointsND roots(1);
        const VekMathDiagnostic solved = SolveFunctionX(f, stretch, roots);
        // An arc along the line does not cross it.
        areAllFound &= solved == VekMathOK || solved == VekMathNullFunction || solved == VekMathConstantFunction;
        if (solved != VekMathOK || roots.GetNumberOfPoints() == 0) continue;
        for (int i = 0; i < roots.GetNumberOfPoints(); ++i) cuts.push_back(start + roots.GetData()[i]);
        // Crossings of a line that is not among the surface's own knots, such as the border of a
        // period, are counted apart.
        const auto known = std::lower_bound(knots_[k].begin(), knots_[k].end(), line - epsg);
        const bool isKnown = known != knots_[k].end() && *known < line + epsg;
        if (!isKnown) periodicBreaks_[k] += roots.GetNumberOfPoints();
      }
    }
  }
  for (auto& list : polynomials)
    for (VekMathPolynomX* polynomial : list) delete polynomial;
  return areAllFound;
}

// By whole periods, so that its middle lies inside.
void VekBreakPCurveImport::MoveIntoPeriod(VekFrFNurbsMultiForm& piece) const {
  double shift[2] = {0, 0};
  double low, high;
  low = piece.GetKnotVector()->GetKnots()[0];
  high = piece.GetKnotVector()->GetKnots()[piece.GetKnotVector()->GetNumberOfArcs()];
  int arc;
  double local;
  // The middle parameter decides for the whole piece, as its ends may lie on a border.
  piece.GetKnotVector()->SearchArcFromParameter((low + high) / 2, arc, local);
  VekMathPoint middle;
  piece.Eval(local, arc, VekCrvEvalCommand::EvalPoint, &middle);
  const double epsg = 2 * tolerance_->Epsg();
  // For a period from 0 to 10, a middle at 23 gives a shift of -20 and lands at 3, and one at -4
  // gives +10 and lands at 6.
  for (int k = 0; k < 2; ++k)  // a piece may lie on either side of the seam
    if (periods_[k] && (middle[k] < periods_[k]->low - epsg || middle[k] > periods_[k]->high + epsg))
      shift[k] = -std::floor((middle[k] - periods_[k]->low) / periods_[k]->GetLength()) * periods_[k]->GetLength();
  if (shift[0] == 0 && shift[1] == 0) return;
  // This access counts control points from 1. Moving them all by the same amount moves the curve
  // without changing its shape.
  for (int i = 1; i <= piece.GetNumberOfCPs(); ++i) {
    VekMathPoint point;
    piece.GetOneControlPoint(i, 1, point);
    piece.SetOneControlPoint(i, 1, VekMathPoint(point[0] + shift[0], point[1] + shift[1], point[2]));
  }
}

// By halves: each cut copies what it cuts.
void VekBreakPCurveImport::Part(const VekFrFNurbsMultiForm& form, const double* ends, size_t count) {
  // Takes count + 1 ends for count pieces. Five pieces are split into two and three, and so on
  // down to one. The left half goes first, which keeps pieces_ in the order of the curve.
  auto part = std::make_unique<VekFrFNurbsMultiForm>(form);
  const double range[] = {ends[0], ends[count]};
  part->ActiveSplit(range, 0);
  if (count == 1) return pieces_.push_back(std::move(part));
  const size_t half = count / 2;
  Part(*part, ends, half), Part(*part, ends + half, count - half);
}

// The operator calls back into Cut, so the work is the same on both ways.
int VekBreakPCurveImport::Run() {
  return curve_ && VekOzmReplayRecord::IsArmed() ? VekBreakPCurveImportOpe(*this).Run() : Cut();
}

int VekBreakPCurveImport::Cut() {
  // Arrays handed out by GetResultingMultiForms before this point become invalid here.
  pieces_.clear(), regions_.clear(), piecePointers_.clear();
  periodicBreaks_[0] = periodicBreaks_[1] = 0;
  if (!curve_) return 0;
  if (curve_->GetNumberOfForms() != 1) return 1;
  // FindCuts divides by the length of the period and steps by it, so it must be clearly positive.
  // The negation also refuses a length that is not a number.
  for (const auto& period : periods_)
    if (period && !(period->GetLength() > 2 * tolerance_->Epsg())) return 1;
  const VekKnotVector& knots = *curve_->GetKnotVector();
  const double* values = knots.GetKnots();
  const double low = values[0], high = values[knots.GetNumberOfArcs()];
  // Beside a corner of patches the curve crosses two lines almost at once: no piece between them.
  const double least = std::min(2 * tolerance_->Epsg(), 1e-6 * (high - low));
  std::vector<double> cuts;
  if (!FindCuts(cuts)) return 1;
  for (double& cut : cuts) {  // on a knot that is there rather than next to it
    // The search begins a little before the cut to catch a knot on either side of it. It leaves
    // out the last knot, so a search that finds nothing still points at a valid one.
    const double* const knot = std::lower_bound(values, values + knots.GetNumberOfArcs(), cut - least);
    if (std::fabs(cut - *knot) < least) cut = *knot;
  }
  std::sort(cuts.begin(), cuts.end());
  // Cuts too near to the previous one or to either end of the curve are dropped. From 0 to 1 with
  // least at 1e-6, the cuts 0.3, 0.3000001 and 1 leave the ends 0, 0.3 and 1.
  std::vector<double> ends{low};
  for (const double cut : cuts)
    if (cut > ends.back() + least && cut < high - least) ends.push_back(cut);
  ends.push_back(high);

  whole_ = std::make_unique<VekFrFNurbsMultiForm>(*curve_);
  // A knot as often as the degree makes the curve pass through a control point there, so it can be
  // parted without a change of shape. Only inner ends get one, hence the offset of 1 and the count
  // less 2.
  const std::vector<int> multiplicities(ends.size(), knots.GetDegree());
  whole_->MultipleKnotInsertion(ends.data() + 1, multiplicities.data(), static_cast<int>(ends.size()) - 2, 0);
  Part(*whole_, ends.data(), ends.size() - 1);
  for (const auto& piece : pieces_) {
    // Has to come before the patch is looked up, because the knots describe one period only.
    MoveIntoPeriod(*piece);
    int region = 0;
    for (int k = 0; k < 2; ++k) {  // by the mean of several places: the ends lie on the lines
      const VekKnotVector& own = *piece->GetKnotVector();
      constexpr int kPlaces = 7;
      double mean = 0;
      for (int place = 1; place <= kPlaces; ++place) {
        int arc;
        double local;
        own.SearchArcFromParameter(
            own.GetKnots()[0] + (own.GetKnots()[own.GetNumberOfArcs()] - own.GetKnots()[0]) * place / (kPlaces + 1),
            arc, local);
        VekMathPoint point;
        piece->Eval(local, arc, VekCrvEvalCommand::EvalPoint, &point);
        mean += point[k] / kPlaces;
      }
      const auto below =
          std::lower_bound(knots_[k].begin(), knots_[k].end(), mean - 2 * tolerance_->Epsg()) - knots_[k].begin();
      // Patches are numbered with V running fastest. With 3 knots in V, a piece above 2 knots in U
      // and 1 in V gets 2 * 4 + 1 = 9.
      region = k == 0 ? static_cast<int>(below) * (static_cast<int>(knots_[1].size()) + 1)
                      : region + static_cast<int>(below);
    }
    regions_.push_back(region);
    piecePointers_.push_back(piece.get());
  }
  return 0;
}

// The caller owns the curve from then on, and a second call gives null until the next cut.
VekFrFNurbsMultiForm* VekBreakPCurveImport::GetNewMF() { return whole_.release(); }

// The arrays and the pieces still belong to this object and last until the next cut or its end.
// Both arrays are null when there are no pieces.
int VekBreakPCurveImport::GetResultingMultiForms(int& count, VekFrFNurbsMultiForm**& pieces, int*& regions) {
  count = static_cast<int>(pieces_.size());
  pieces = count ? piecePointers_.data() : nullptr;
  regions = count ? regions_.data() : nullptr;
  return 0;
}

int VekBreakPCurveImport::GetResultingPCurves(int& count, VekPCurve**& curves) {
  count = 0;
  curves = nullptr;
  return 0;
}

VekBreakPCurveImport* VekCreateBreakPCurveImport(VekSoftwareConfiguration* configuration, VekFrFNurbsMultiForm* curve,
                                                 int nU, const double* knotsU, int nV, const double* knotsV,
                                                 const VekTolerance& tolerance) {
  if (VekReportIf(!curve)) return nullptr;
  if (VekReportMissingItems(nU, knotsU) || VekReportMissingItems(nV, knotsV)) return nullptr;
  return new VekBreakPCurveImport(configuration, curve, nU, knotsU, nV, knotsV, tolerance);
}
VekBreakPCurveImport* VekCreateBreakPCurveImport(VekSoftwareConfiguration* configuration, const VekPCurve* curve,
                                                 VekSurfaceImport*) {
  if (VekReportMissing(curve)) return nullptr;
  return new VekBreakPCurveImport(configuration, curve);
}

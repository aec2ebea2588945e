/*
 * Joins NURBS curves end to end, or a grid of NURBS surfaces edge to edge, into the control
 * points, weights and knots of a single one. Chains of knots first fix how many poles the result
 * has and where each piece starts; the pieces then add their poles at these offsets, and poles
 * that fall on the same place are averaged. Pieces that do not fit within the resolution of the
 * first one's factory make the functions return false.
 */
#include "pelmora/approximation/VekConcatenateNurbs.h"

#include <cmath>
#include <memory>
#include <vector>

#include "VekGeoFactory.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsData.h"
#include "VekNurbsSurface.h"
#include "VekOzmnull.h"
#include "pelmora/framework/VekIsGiven.h"

namespace {

// Knots of pieces, one after the other.
struct Chain {
  int degree = 0, poles = 0;
  std::vector<double> values;
  std::vector<int> multiplicities;
  std::vector<int> starts;  // the first control point of each piece

  // Adds a piece that must continue where the last knot ended, in the same degree; a refused piece
  // leaves the chain as it was. Two cubics of 4 poles with knots 0, 1 and 1, 2 give the values 0,
  // 1, 2 with multiplicities 4, 3, 4, then 7 poles and the starts 0 and 3.
  bool Append(const VekKnotVector& next, double gap) {
    int first = 0;
    if (values.empty()) {
      degree = next.GetDegree();
      starts.push_back(0);
    } else {
      if (next.GetDegree() != degree || std::fabs(next.GetKnots()[0] - values.back()) > gap) return false;
      values.back() = (values.back() + next.GetKnots()[0]) / 2;
      // A knot as multiple as the degree makes the result pass through the shared pole and asks
      // for no smoothness there. The first knot of the new piece is merged into it and therefore
      // skipped below.
      multiplicities.back() = degree;
      first = 1;
      starts.push_back(poles - 1);
    }
    for (int i = first; i < next.GetNumberOfKnots(); ++i) {
      values.push_back(next.GetKnots()[i]);
      multiplicities.push_back(next.GetKnotMultiplicity(i + 1));
    }
    poles += next.GetNumberOfControlPoints() - first;
    return true;
  }
  VekKnotVector* Create() const {
    auto knots = std::make_unique<VekKnotVector>(degree);
    knots->SetNonUniformKnotVector(degree, static_cast<int>(values.size()), values.data(), multiplicities.data());
    return knots.release();
  }
};

// Control points that belong to several pieces become their mean.
struct Pole {
  VekMathPoint point;
  double weight = 0;
  int count = 0;
  bool Add(const VekMathPoint& p, double w, double gap) {
    // The distance is taken to the mean of what came before, not to each earlier point.
    if (count > 0 && p.DistanceTo(point) > gap) return false;
    // Running mean: the third point moves the mean of the first two by a third of its distance.
    point = count > 0 ? point + (p - point) / (count + 1) : p;
    weight = (weight * count + w) / (count + 1);
    ++count;
    return true;
  }
};

// A common factor of all weights does not change a piece. With this one it begins with the weight that is there.
double GetFactor(const Pole& there, double weight) { return there.count > 0 ? there.weight / weight : 1; }

}  // namespace

bool VekConcatenateNurbsCurves(const VekListPtrVekCurve* curves, VekMathSetOfPoints*& points, double*& weights,
                               VekKnotVector*& knots) {
  points = nullptr, weights = nullptr, knots = nullptr;
  if (!curves) VekOzmnull();
  if (!curves || curves->Size() == 0) return false;
  Chain chain;
  std::vector<Pole> poles;
  for (const VekCurve* curve : *curves) {
    if (!VekIsGiven(curve) || !curve->IsATypeOf(VekNurbsCurve::kType)) return false;
    // The same resolution limits the gaps between knots and between points, for all pieces.
    const double gap = (*curves)[1]->GetFactory()->GetResolution();
    const VekNurbsData& data = static_cast<const VekNurbsCurve*>(curve)->GetData();
    if (!chain.Append(data.GetKnots(), gap)) return false;
    poles.resize(chain.poles);
    // Taken only after the resize, which may move the poles. For a later piece, own[0] is the last
    // pole of the piece before.
    Pole* const own = &poles[chain.starts.back()];
    // If the chain so far ends with weight 2 and this curve begins with 0.5, the factor is 4, and
    // its weights 0.5 and 1 count as 2 and 4.
    const double factor = GetFactor(own[0], data.GetWeight(1));
    for (int i = 0; i < data.GetNumberOfControlPoints(); ++i) {
      const double* p = data.GetPole(i + 1);
      if (!own[i].Add(VekMathPoint(p[0], p[1], p[2]), factor * data.GetWeight(i + 1), gap)) return false;
    }
  }
  // Allocated only once every piece has fitted, so the outputs stay null when false is returned.
  // The caller owns all three; the weights are an array from new[].
  points = new VekMathSetOfPoints(chain.poles);
  weights = new double[chain.poles];
  for (int i = 0; i < chain.poles; ++i) (*points)[i] = poles[i].point, weights[i] = poles[i].weight;
  knots = chain.Create();
  return true;
}

bool VekConcatenateNurbsSurfaces(const VekListPtrVekSurface* surfaces, int nU, int nV, VekMathGridOfPoints*& points,
                                 double*& weights, VekKnotVector*& knotsU, VekKnotVector*& knotsV) {
  points = nullptr, weights = nullptr, knotsU = knotsV = nullptr;
  if (!surfaces) VekOzmnull();
  if (!surfaces || nU < 1 || nV < 1 || surfaces->Size() != nU * nV) return false;
  const auto getData = [&](int i, int j) -> const VekNurbsBiparData* {
    // The list counts from 1 and runs through v first: with nV = 3, the piece at i = 1, j = 2 is
    // number 6.
    const VekSurface* surface = (*surfaces)[i * nV + j + 1];
    if (!VekIsGiven(surface) || !surface->IsATypeOf(VekNurbsSurface::kType)) return nullptr;
    return &static_cast<const VekNurbsSurface*>(surface)->GetDefinition();
  };
  // All pieces are checked up front, because the code below dereferences getData without a test.
  for (int i = 0; i < nU; ++i)
    for (int j = 0; j < nV; ++j)
      if (!getData(i, j)) return false;
  const double gap = (*surfaces)[1]->GetFactory()->GetResolution();
  Chain u, v;
  // The knots in u come from the pieces with j = 0, those in v from the pieces with i = 0; the
  // other pieces are compared with these later.
  for (int i = 0; i < nU; ++i)
    if (!u.Append(getData(i, 0)->u, gap)) return false;
  for (int j = 0; j < nV; ++j)
    if (!v.Append(getData(0, j)->v, gap)) return false;
  const auto isSame = [&](const VekKnotVector& a, const VekKnotVector& b) {
    if (a.GetDegree() != b.GetDegree() || a.GetNumberOfKnots() != b.GetNumberOfKnots()) return false;
    for (int k = 0; k < a.GetNumberOfKnots(); ++k)
      if (a.GetKnotMultiplicity(k + 1) != b.GetKnotMultiplicity(k + 1) ||
          std::fabs(a.GetKnots()[k] - b.GetKnots()[k]) > gap)
        return false;
    return true;
  };
  std::vector<Pole> poles(static_cast<size_t>(u.poles) * v.poles);
  for (int i = 0; i < nU; ++i)
    for (int j = 0; j < nV; ++j) {
      const VekNurbsBiparData& data = *getData(i, j);
      // Poles can only coincide across a whole border if neighbours have the same knots along it,
      // so each piece must match the one that supplied the knots of its strip.
      if (!isSame(data.u, getData(i, 0)->u) || !isSame(data.v, getData(0, j)->v)) return false;
      Pole* const own = &poles[static_cast<size_t>(u.starts[i]) * v.poles + v.starts[j]];
      const auto getWeight = [&](size_t rank) { return data.IsRational() ? data.weights[rank] : 1; };
      // The corner pole is already filled for every piece but the first, by the neighbour before
      // it in v or, when j = 0, in u.
      const double factor = GetFactor(own[0], getWeight(0));
      for (int p = 0; p < data.GetCountU(); ++p)
        for (int q = 0; q < data.GetCountV(); ++q) {
          const size_t rank = static_cast<size_t>(p) * data.GetCountV() + q;
          const double* at = &data.points[3 * rank];
          if (!own[static_cast<size_t>(p) * v.poles + q].Add(VekMathPoint(at[0], at[1], at[2]),
                                                             factor * getWeight(rank), gap))
            return false;
        }
    }
  points = new VekMathGridOfPoints(u.poles, v.poles);
  weights = new double[poles.size()];
  for (int p = 0; p < u.poles; ++p)
    for (int q = 0; q < v.poles; ++q) {
      const Pole& pole = poles[static_cast<size_t>(p) * v.poles + q];
      (*points)(p, q) = pole.point;
      // The weights are laid out with u running fastest, unlike the poles here and the weights of
      // the pieces: with 4 poles in u, p = 1 and q = 2 go to index 9.
      weights[static_cast<size_t>(q) * u.poles + p] = pole.weight;
    }
  knotsU = u.Create(), knotsV = v.Create();
  return true;
}

#include "VekConicalFilletConnect.h"

#include <algorithm>
#include <vector>

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekLeavesStart.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekPointOnSurface.h"
#include "VekQuinticMiddle.h"
#include "VekTolerance.h"

namespace {

using Number = VekConicalFilletConnect::Number;
constexpr int kFirst = VekJetIndex(1, 0), kSecond = VekJetIndex(2, 0);  // the second one is halved

Number Dot(const VekBlendMotion& a, const VekBlendMotion& b) {
  Number r(a.value * b.value);
  r.c[kFirst] = a.first * b.value + a.value * b.first;
  r.c[kSecond] = 0.5 * (a.second * b.value + a.value * b.second) + a.first * b.first;
  return r;
}
VekBlendMotion Times(const VekBlendMotion& a, const Number& f) {
  return {a.value * f.c[0], a.first * f.c[0] + a.value * f.c[kFirst],
          a.second * f.c[0] + a.first * (2 * f.c[kFirst]) + a.value * (2 * f.c[kSecond])};
}
VekBlendMotion Sum(const VekBlendMotion& a, const VekBlendMotion& b) {
  return {a.value + b.value, a.first + b.first, a.second + b.second};
}
VekBlendMotion Difference(const VekBlendMotion& a, const VekBlendMotion& b) {
  return {a.value - b.value, a.first - b.first, a.second - b.second};
}

// A control value of the quintic spline through nodes with two derivatives each. Three belong to a node: the polar form
// at the node's knot, three times, and at two knots more, which lie a and b from it.
template <class T>
T Control(const T& value, const T& first, const T& second, double a, double b) {
  return value + first * ((a + b) / 5) + second * (a * b / 20);
}

}  // namespace

// A section with its two derivatives. The pole is multiplied by its weight.
struct VekConicalFilletConnect::Node {
  double t;
  VekBlendMotion contacts[2], pole;
  Number weight;
};

VekConicalFilletConnect::VekConicalFilletConnect(VekGeoFactory* factory, double radius1, double radius2,
                                                 std::optional<double> conicParameter)
    : factory_(factory), radii_{radius1, radius2} {
  if (conicParameter) weight_ = GetWeight(*conicParameter, factory->GetToleranceObject());
}

double VekConicalFilletConnect::GetWeight(double conicParameter, const VekTolerance& tolerance) {
  const double least = tolerance.RelativeEpsilon();
  return conicParameter > least && conicParameter < 1 - least ? conicParameter / (1 - conicParameter) : 1;
}

// The pole M stands on the tangents: (M - C) a = r1^2 and (M - C) b = r2^2 in the plane of the arms a and b.
bool VekConicalFilletConnect::EvalPole(const VekBlendMotion& centre, const VekBlendMotion* arms, VekBlendMotion& pole,
                                       Number& weight) const {
  constexpr double kLeastSquare = 1e-12;  // of the half angle's cosine, or of the sine
  const double r1 = radii_[0] * radii_[0], r2 = radii_[1] * radii_[1], product = radii_[0] * radii_[1];
  // Where a section shrinks to a point, its arms have the direction in which they grow: that of their first derivative,
  // or else of the second.
  VekBlendMotion ways[2] = {arms[0], arms[1]};
  const VekTolerance& tolerance = factory_->GetToleranceObject();
  for (const double least : {tolerance.Epsg(), tolerance.RelativeEpsilon()}) {
    if (product > 0 || ways[0].value.Norm() >= least) break;
    for (VekBlendMotion& way : ways) way = {way.first, way.second * 0.5, {}};
  }
  const Number one(1.0),
      cosine = Dot(ways[0], ways[1]) * (product > 0 ? Number(1 / product) : Dot(ways[0], ways[0]).Inverse());
  const Number squareOfHalf = (one + cosine) * 0.5;
  if (!(squareOfHalf.c[0] > kLeastSquare)) return false;
  if (radii_[0] == radii_[1]) {
    pole = Sum(centre, Times(Sum(arms[0], arms[1]), (squareOfHalf * 2).Inverse()));
  } else {
    const Number squareSine = one - cosine * cosine;
    if (!(squareSine.c[0] > kLeastSquare)) return false;
    const Number inverse = squareSine.Inverse();
    pole = Sum(centre, Sum(Times(arms[0], (one - cosine * (product / r1)) * inverse),
                           Times(arms[1], (one - cosine * (product / r2)) * inverse)));
  }
  weight = weight_ ? Number(*weight_) : squareOfHalf * squareOfHalf.InverseRoot();
  return true;
}

VekCurve* VekConicalFilletConnect::CreateTransversalCurve(const VekMathVector& contact1, const VekMathVector& contact2,
                                                          const VekMathVector& centre) const {
  const VekBlendMotion still{centre, {}, {}}, arms[2] = {{contact1 - centre, {}, {}}, {contact2 - centre, {}, {}}};
  VekBlendMotion pole;
  Number weight;
  if (!EvalPole(still, arms, pole, weight)) return nullptr;
  return CreateSection(factory_, contact1, pole.value, contact2, weight.c[0]);
}

VekCurve* VekConicalFilletConnect::CreateSection(VekGeoFactory* factory, const VekMathVector& contact1,
                                                 const VekMathVector& pole, const VekMathVector& contact2,
                                                 double weight) {
  VekKnotVector knots(2);
  constexpr double kEnds[2] = {0, 1};
  constexpr int kMultiplicities[2] = {3, 3};
  knots.SetNonUniformKnotVector(2, 2, kEnds, kMultiplicities);
  const VekMathPoint poles[3] = {VekMathPoint() + contact1, VekMathPoint() + pole, VekMathPoint() + contact2};
  const double weights[3] = {1, weight, 1};
  return factory->CreateNurbsCurve(knots, 1, VekMathSetOfPoints(poles, 3), weights);
}

bool VekConicalFilletConnect::EvalNode(const VekBlendArc& rows, const VekBlendLayout& layout, double t,
                                       Node& node) const {
  std::vector<double> row[3];
  for (std::vector<double>& values : row) values.resize(static_cast<size_t>(layout.size));
  rows.Eval(t, row[0].data(), row[1].data(), row[2].data());
  const auto read = [&](int column) {
    return VekBlendMotion{VekMathVector(&row[0][size_t(column)]), VekMathVector(&row[1][size_t(column)]),
                          VekMathVector(&row[2][size_t(column)])};
  };
  node.t = t;
  for (int i = 0; i < 2; ++i) node.contacts[i] = read(layout.contacts[i].point);
  VekBlendMotion pole;
  if (layout.pole >= 0 && weight_) {
    pole = read(layout.pole), node.weight = Number(*weight_);
  } else {
    const VekBlendMotion centre = read(layout.centre),
                         arms[2] = {Difference(node.contacts[0], centre), Difference(node.contacts[1], centre)};
    if (!EvalPole(centre, arms, pole, node.weight)) return false;
  }
  node.pole = Times(pole, node.weight);
  return true;
}

// Appends the node, and before it as many as tangents across the blend need to be right.
bool VekConicalFilletConnect::AddNodes(const VekBlendArc& rows, const VekBlendLayout& layout, const Node& to, int depth,
                                       std::vector<Node>& nodes) const {
  constexpr int kMaxDepth = 8;
  const double least = 1e-3 * factory_->GetResolution();
  const Node from = nodes.back();
  const double h = to.t - from.t;
  Node middle;
  if (!EvalNode(rows, layout, from.t + 0.5 * h, middle)) return false;
  const VekQuinticMiddle pole(h, from.pole.value, from.pole.first, from.pole.second, to.pole.value, to.pole.first,
                              to.pole.second);
  const VekQuinticMiddle weight(h, from.weight.c[0], from.weight.c[kFirst], 2 * from.weight.c[kSecond], to.weight.c[0],
                                to.weight.c[kFirst], 2 * to.weight.c[kSecond]);
  const VekMathVector right = middle.pole.value / middle.weight.c[0],
                      turn = pole.slope - middle.pole.first - right * (weight.slope - middle.weight.c[kFirst]);
  const double stray = VekGetStray(h, (pole.value / weight.value - right).Norm(), turn.Norm() / weight.value);
  const double reach = std::min((right - middle.contacts[0].value).Norm(), (right - middle.contacts[1].value).Norm());
  if (depth < kMaxDepth && stray > std::max(kVekArcAngleError * reach, least))
    return AddNodes(rows, layout, middle, depth + 1, nodes) && AddNodes(rows, layout, to, depth + 1, nodes);
  nodes.push_back(to);
  return true;
}

// The NURBS surface through the nodes, three rows of control points for each.
VekSurface* VekConicalFilletConnect::CreateThrough(const std::vector<Node>& nodes, int degree, double length) const {
  // How each control point across the blend is mixed from contact, pole and contact: a parabola, raised to the degree.
  constexpr double kParabola[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
                   kRaised[6][3] = {{1, 0, 0}, {.6, .4, 0}, {.3, .6, .1}, {.1, .6, .3}, {0, .4, .6}, {0, 0, 1}};
  const double(*const mix)[3] = degree == 2 ? kParabola : kRaised;
  const int count = static_cast<int>(nodes.size()), across = degree + 1;
  VekMathGridOfPoints poles(3 * count, across);
  std::vector<double> weights(static_cast<size_t>(3 * count * across)), knots;
  std::vector<int> multiplicities(nodes.size(), 3);
  multiplicities.front() = multiplicities.back() = 6;
  for (int i = 0; i < count; ++i) {
    const Node& node = nodes[size_t(i)];
    const double before = i > 0 ? nodes[size_t(i) - 1].t - node.t : 0,
                 behind = i + 1 < count ? nodes[size_t(i) + 1].t - node.t : 0;
    knots.push_back(node.t);
    const double ways[3][2] = {{before, before}, {before, behind}, {behind, behind}};
    for (int k = 0; k < 3; ++k) {
      const auto control = [&](const VekBlendMotion& m) {
        return Control(m.value, m.first, m.second, ways[k][0], ways[k][1]);
      };
      const VekMathVector corners[3] = {control(node.contacts[0]), control(node.pole), control(node.contacts[1])};
      const double poleWeight =
          Control(node.weight.c[0], node.weight.c[kFirst], 2 * node.weight.c[kSecond], ways[k][0], ways[k][1]);
      for (int j = 0; j < across; ++j) {
        const double weight = mix[j][0] + mix[j][1] * poleWeight + mix[j][2];
        const VekMathVector sum = corners[0] * mix[j][0] + corners[1] * mix[j][1] + corners[2] * mix[j][2];
        poles(3 * i + k, j) = VekMathPoint() + sum / weight;
        weights[size_t(j * 3 * count + 3 * i + k)] = weight;
      }
    }
  }
  VekKnotVector along(5), up(degree);
  along.SetNonUniformKnotVector(5, count, knots.data(), multiplicities.data());
  const double ends[2] = {0, length};
  const int full[2] = {across, across};
  up.SetNonUniformKnotVector(degree, 2, ends, full);
  return factory_->CreateNurbsSurface(along, up, 1, poles, weights.data());
}

VekSurface* VekConicalFilletConnect::CreateConicalSurface(const VekBlendArc& rows, const VekBlendLayout& layout,
                                                          int degree, double length, int& orientation) const {
  std::vector<Node> nodes(1);
  if (!EvalNode(rows, layout, rows.GetParam(0), nodes[0])) return nullptr;
  for (int i = 1; i < rows.GetNumberOfRows(); ++i) {
    Node next;
    if (!EvalNode(rows, layout, rows.GetParam(i), next) || !AddNodes(rows, layout, next, 0, nodes)) return nullptr;
  }
  VekSurface* const surface = CreateThrough(nodes, degree, length);
  if (!surface || layout.centre < 0) return surface;

  const double t = 0.5 * (nodes.front().t + nodes.back().t);
  std::vector<double> row(static_cast<size_t>(layout.size)), speed(row.size());
  rows.Eval(t, row.data(), speed.data());
  // The surface has no normal where all its sections meet.
  constexpr double kResting = 1e-6;
  const size_t columns[2] = {static_cast<size_t>(layout.contacts[0].point),
                             static_cast<size_t>(layout.contacts[1].point)};
  const int on = VekMathVector(&speed[columns[0]]).Norm() > kResting * VekMathVector(&speed[columns[1]]).Norm() ? 0 : 1;
  VekMathVector normal;
  surface->EvalNormal(surface->CreateParam(t, on * length), normal);
  orientation = normal * (VekMathVector(&row[size_t(layout.centre)]) - VekMathVector(&row[columns[on]])) > 0 ? 1 : -1;
  return surface;
}

void VekConicalFilletConnect::CreateConicalFilletBorders(VekGeoFactory* factory, int flags, VekGeometry** borders,
                                                         double t0, double t1, double start, double end,
                                                         VekSurface* surface) {
  double low[2], high[2];
  surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const double lines[4][4] = {{t0, low[1], t1, low[1]},
                              {t0, high[1], t1, high[1]},
                              {start, low[1], start, high[1]},
                              {end, low[1], end, high[1]}};
  for (int i = 0; i < 4; ++i) {
    if (!(flags & 1 << i)) continue;
    const double* const line = lines[i];
    const auto at = [&](double ratio) {
      return surface->CreateParam(line[0] + ratio * (line[2] - line[0]), line[1] + ratio * (line[3] - line[1]));
    };
    if (VekLeavesStart(factory->GetResolution(), [&](double ratio) { return surface->EvalPoint(at(ratio)); }))
      borders[i] = factory->CreatePLine(at(0), at(1), surface);
    else
      borders[i] = factory->CreatePointOnSurface(at(0), surface);
  }
}

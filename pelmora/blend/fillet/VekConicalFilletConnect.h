#pragma once

#include <optional>
#include <vector>

#include "VekBlendSide.h"
#include "VekSurfaceJet.h"

class VekCurve;
class VekGeoFactory;
class VekGeometry;
class VekTolerance;
struct VekBlendArc;
struct VekBlendLayout;

// Fillets whose sections are conics. A section leaves both contacts towards its pole, the point of its plane in which
// the tangent planes of the supports meet.
class VekConicalFilletConnect {
 public:
  // The radii are the distances of the contacts from the centre. The conic parameter reports how far the middle of a
  // section stands on the way from the chord (0) to the pole (1); values outside count as 0.5. Without one sections
  // bend as an arc of their opening does: with equal radii they are arcs.
  VekConicalFilletConnect(VekGeoFactory* factory, double radius1, double radius2, std::optional<double> conicParameter);
  // The same for contacts equally far from the centre: without a radius, their distance follows from the sections.
  VekConicalFilletConnect(VekGeoFactory* factory, std::optional<double> radius, std::optional<double> conicParameter)
      : VekConicalFilletConnect(factory, radius.value_or(0), radius.value_or(0), conicParameter) {}
  // The weight of the pole, between contacts of weight 1.
  static double GetWeight(double conicParameter, const VekTolerance& tolerance);

  using Number = VekJet<double, 2>;  // a function of the track's parameter: only the derivatives by u are used
  // The pole, from the arms that lead from the centre to the contacts, and the weight that it has between contacts of
  // weight 1. False, and nothing written, where the tangent planes do not meet in a line.
  bool EvalPole(const VekBlendMotion& centre, const VekBlendMotion* arms, VekBlendMotion& pole, Number& weight) const;

  // The section between two contacts, from 0 to 1. Null where it has no pole, which may be given.
  static VekCurve* CreateSection(VekGeoFactory* factory, const VekMathVector& contact1, const VekMathVector& pole,
                                 const VekMathVector& contact2, double weight);
  VekCurve* CreateTransversalCurve(const VekMathVector& contact1, const VekMathVector& contact2,
                                   const VekMathVector& centre) const;
  // u is the parameter of the rows; v runs from the first contact to the second, from 0 to `length`, with the degree 2
  // or 5. Orientation: +1 when the normal points to the centre, where the rows have one. Null when a section has no
  // pole, in the rows or by its centre.
  VekSurface* CreateConicalSurface(const VekBlendArc& rows, const VekBlendLayout& layout, int degree, double length,
                                   int& orientation) const;
  // Borders of such a surface by flags, in their order: along both contacts from t0 to t1, and the sections at `start`
  // and `end`. Curves on the surface, or points where they have no length.
  static void CreateConicalFilletBorders(VekGeoFactory* factory, int flags, VekGeometry** borders, double t0, double t1,
                                         double start, double end, VekSurface* surface);

 private:
  struct Node;
  bool EvalNode(const VekBlendArc& rows, const VekBlendLayout& layout, double t, Node& node) const;
  bool AddNodes(const VekBlendArc& rows, const VekBlendLayout& layout, const Node& to, int depth,
                std::vector<Node>& nodes) const;
  VekSurface* CreateThrough(const std::vector<Node>& nodes, int degree, double length) const;
  VekGeoFactory* const factory_;
  const double radii_[2];         // 0: those of the sections
  std::optional<double> weight_;  // the same for all sections
};

#pragma once

#include <array>
#include <memory>
#include <vector>

#include "VekGeometryUse.h"
#include "VekMathBox.h"
#include "VekMathPoint2D.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekPCurve.h"

class VekClashBody;
class VekEdge;

// An edge of a body, or a part of one without corners, placed in the common plane. Its parameter is that of its
// p-curve, whatever the placement.
//
// Lines and circles are evaluated in closed form; only for other curves, or when another operator needs one, the
// p-curve is copied to where the body is.
class VekClashEdge {
 public:
  enum Kind { General = 0, Line = 1, Circle = 2 };

  // From `from` to `to` it runs along the loop of the body. `first`: the first edge of the body on the same curve, null
  // for that one; it is placed before.
  VekClashEdge(const VekClashBody& body, VekEdge* input, VekPCurve* curve, double from, double to, int index,
               const VekClashEdge* first);
  ~VekClashEdge();
  VekClashEdge(const VekClashEdge&) = delete;
  VekClashEdge& operator=(const VekClashEdge&) = delete;
  void Place(const VekMathTransformation2D& toCommon);  // forgets what was made for the former place

  const VekClashBody& GetBody() const { return body_; }
  VekEdge* GetInputEdge() const { return input_; }
  const VekPCurve* GetPCurve() const { return curve_; }
  int GetTag() const;                       // of the input edge
  VekCrvParam GetCrvParam(double t) const;  // on the curve of the input edge
  int GetIndex() const { return index_; }
  Kind GetType() const { return kind_; }
  char GetTypeLetter() const { return "GLC"[kind_]; }

  double GetFrom() const { return from_; }
  double GetTo() const { return to_; }
  double GetLow() const { return from_ < to_ ? from_ : to_; }
  double GetHigh() const { return from_ < to_ ? to_ : from_; }
  int GetSense() const { return from_ <= to_ ? 1 : -1; }                // of the loop against the parameter
  double GetLength() const { return length_; }                          // of a general curve: of 64 chords
  double GetSpeed() const { return length_ / (GetHigh() - GetLow()); }  // average length of a parameter unit

  VekMathPoint2D EvalPoint2D(double t) const;
  VekMathVector2D EvalTangent2D(double t) const;
  VekMathVector2D EvalAround2D(double t) const;  // the same, with the matter of the body on the left
  VekMathVector2D EvalSecondDerivative2D(double t) const;
  // Between two parameters of a curve: where it runs against a direction, or comes nearest to that. Two steps tell
  // about where.
  static constexpr int kExactly = 12;
  double FindAgainst(double low, double high, const VekMathVector2D& along, int steps = 2) const;
  // Its ends and, on a curve, places in between: from one to the next it turns to one side, by 30 degrees at most.
  struct Mark {
    double t;
    VekMathPoint2D place;
    VekMathVector2D around;
    double beside;  // how far the edge may lie beside the chord to the next one
  };
  const std::vector<Mark>& GetMarks() const;
  // A short part of the edge, and how far it may lie beside the chord of its ends.
  struct Chord {
    const VekClashEdge* edge;
    double t[2];
    VekMathPoint2D ends[2];
    double beside;

    double GetDistanceTo(const VekMathPoint2D& point) const;
    std::array<Chord, 2> Halve() const;
  };
  std::vector<Chord> GetChords(double low, double high) const;  // from mark to mark

  // Closed forms, with the edge's parameter; for the kinds that have them.
  const VekMathPoint2D& GetOrigin() const { return origin_; }  // of the line at t = 0; the centre
  const VekMathVector2D& GetDirection() const { return a_; }   // of the line, as long as a parameter unit
  double GetRadius() const { return radius_; }
  double GetPeriod() const;  // of a circle's parameter
  // The parameter of the nearest place of the circle inside [low, high]. The centre is as near as any: low.
  double GetNearestOnCircle(const VekMathPoint2D& point, double low, double high) const;
  double GetNearestOnLine(const VekMathPoint2D& point, double low, double high) const;
  double GetNearest(const VekMathPoint2D& point, double low, double high) const;  // of any kind
  double GetNearest(const VekMathPoint2D& point) const { return GetNearest(point, GetLow(), GetHigh()); }

  const VekMathBox& GetBox() const { return box_; }  // z = 0
  // The curve on the common plane, and how parameters go over to it. Null when the kind can't follow the placement.
  VekPCurve* GetTransformedPCurve() const;
  double ToPlaced(double t) const { return toPlaced_.Apply(t); }
  double FromPlaced(double t) const;
  // The arcs of that curve between two parameters of the edge, with the coordinates as functions of the local value.
  struct Arc {
    int arc;
    double low, high;  // local values
    const VekMathFunctionX *x, *y;
  };
  std::vector<Arc> GetPlacedArcs(double low, double high) const;
  int GetNumberOfArcs() const { return static_cast<int>(GetPlacedArcs(GetLow(), GetHigh()).size()); }
  // Of lines and circles.
  bool IsNear(const VekMathPoint2D& point, double distance) const;
  // Inside the area between a circle and its chord.
  bool IsBesideChord(const VekMathPoint2D& point, const VekMathPoint2D& from, const VekMathPoint2D& to) const;

 private:
  void ForgetPlaced() const;
  Mark MakeMark(double t, double beside = 0) const { return {t, EvalPoint2D(t), EvalAround2D(t), beside}; }
  VekCrvParam GetPlacedParam(double t) const;  // on the placed curve, which must exist

  const VekClashBody& body_;
  VekEdge* const input_;
  VekGeometryUse<VekPCurve> curve_;
  const double from_, to_;
  const int index_;
  const VekClashEdge* const first_;

  Kind kind_ = General;
  VekMathTransformation2D toCommon_;
  VekMathPoint2D origin_;
  VekMathVector2D a_, b_;  // a circle is origin + cos(t rate) a + sin(t rate) b
  double radius_ = 0, rate_ = 0, length_ = 0;
  VekMathBox box_;
  mutable std::shared_ptr<VekPCurve> placed_;  // one for all edges on a curve, which may be thousands
  mutable VekMathTransformation1D toPlaced_;
  mutable std::vector<Mark> marks_;
};

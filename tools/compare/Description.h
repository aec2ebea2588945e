#pragma once

#include <set>
#include <string>
#include <utility>

#include "VekMathBox.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "VekMathTransformation.h"

// A question has one answer, however its scene is described. So the library can be judged against itself: the questions
// are asked about the scenes as they are drawn, and once more about the same scenes, described otherwise. The
// environment variable SCENE says how, by these names, joined by a plus sign:
//
//   turned    by an angle that leaves nothing along the axes
//   spun      around z
//   upright   so that x becomes y, y becomes z, and z becomes x: whole numbers stay whole
//   moved     far away
//   mirrored  at the plane x = 0; normals of surfaces then point to the other side
//   scaled    together with the resolution of the model; each digit stays
//   reversed  curves run back
//   exchanged u and v of planes and NURBS surfaces are exchanged
//   flipped   their u runs back
//   edited    shapes had another place or size before, and were asked about then
//   reloaded  the shapes of a round were saved and loaded
//   swapped   operands are exchanged where the question is symmetric
//   backwards limits of surfaces are given with their high corner first
//   nurbs     known shapes are NURBS with the same parameters, within a tenth of the resolution
//   seam      closed shapes begin elsewhere: pipes are turned about their axes, circles start at another angle
//   paced     the parameters of free forms run from 0 to 1, however long they are
//   slowed    they run from 0 to 1000
//   refined   each arc of a free form is two
//   whole     its inner knots have full multiplicity, as if it were made of single arcs or patches
//   raised    its degree is higher by one
//   rounded   its control points have four decimals, weights and knots nine: places stay within a tenth of the
//             resolution
//   trimmed   its control points have six decimals
//   exact     shapes that a question itself gives few decimals keep all of them
//
// Shapes are drawn as always, in the container `sketches` of a round. Round::Describe makes the shape of it that the
// questions are about. Places and directions that are given as numbers pass the functions below, and lengths have a
// unit: 0.5_mm. Answers are translated back: write places and vectors as such.
class Description {
 public:
  static const Description& Get();  // of this process

  bool IsPlain() const { return isPlain_; }  // as drawn
  bool Has(const char* name) const { return names_.count(name); }
  bool ChangesSurfaces() const;  // their parameters
  bool HasOtherKnots() const;    // of free forms
  const VekMathTransformation& GetMap() const { return map_; }
  const VekMathTransformation& GetWayBack() const { return back_; }
  double GetScale() const { return scale_; }
  int GetSense() const { return sense_; }  // -1: mirrored
  double GetPace() const;                  // how long the parameters of free forms are; 0: as drawn
  // What some questions need, for others are left out:
  bool KeepsBoxes() const;       // shapes along the axes stay so
  bool KeepsGround() const;      // the plane z = 0 stays
  bool KeepsDirections() const;  // the scene is moved and scaled only
  bool KeepsPlaces() const;      // it is scaled only

 private:
  Description();

  std::set<std::string, std::less<>> names_;
  VekMathTransformation map_, back_;
  double scale_ = 1;
  int sense_ = 1;
  bool isPlain_ = true;
};

VekMathPoint Describe(const VekMathPoint& place);
VekMathVector Describe(const VekMathVector& way);  // grows with the scene
VekMathDirection Describe(const VekMathDirection& direction);
VekMathPlane Describe(const VekMathPlane& plane);
VekMathBox Describe(const VekMathBox& box);  // the smallest one around it

// Two operands of a symmetric question, in the order that the scene wants.
template <class Operand>
std::pair<Operand, Operand> InOrder(Operand first, Operand second) {
  if (Description::Get().Has("swapped")) std::swap(first, second);
  return {first, second};
}

inline double operator""_mm(long double length) { return Description::Get().GetScale() * static_cast<double>(length); }
inline double operator""_mm(unsigned long long length) {
  return Description::Get().GetScale() * static_cast<double>(length);
}

/*
 * Turns the names in SCENE into one map with its inverse, a scale and a sense, and passes points,
 * vectors, directions, planes and boxes through it. The constructor multiplies the maps name by
 * name; names that move nothing are kept for Has. The Keeps functions test the finished map
 * instead of the names, so they hold for combinations too. All callers share the one object that
 * Get makes at its first call, so a later change of SCENE has no effect.
 */
#include "Description.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <sstream>
#include <string>
#include <string_view>

#include "VekMath3x3Matrix.h"
#include "VekMathLine.h"

const Description& Description::Get() {
  static const Description description;
  return description;
}

// Those that leave all shapes where they are.
static constexpr std::string_view kOthers[] = {"reversed", "exchanged", "flipped", "nurbs",    "seam",      "paced",
                                               "slowed",   "edited",    "swapped", "reloaded", "backwards", "refined",
                                               "whole",    "raised",    "rounded", "trimmed",  "exact"};

Description::Description() {
  const char* const scene = std::getenv("SCENE");
  // Without names the object stays plain, and Describe hands back its arguments without any
  // arithmetic.
  if (!scene || !*scene) return;
  isPlain_ = false;
  std::istringstream names(scene);
  for (std::string name; std::getline(names, name, '+');) {
    names_.insert(name);
    const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    if (name == "turned") {
      // Multiplied from the left, a map acts after those named before it: mirrored+moved takes the
      // origin to x = 120000, moved+mirrored to x = -120000.
      map_ = VekMathTransformation(1, VekMathLine(VekMathPoint(), VekMathVector(1, 2, 3))) * map_;
    } else if (name == "spun") {
      map_ = VekMathTransformation(1, VekMathLine(VekMathPoint(), z)) * map_;
    } else if (name == "upright") {
      map_ = VekMathTransformation(VekMath3x3Matrix(y, z, x), VekMathVector()) * map_;
    } else if (name == "moved") {
      // With this factor scaled+moved shifts as far as moved+scaled: 120000 * 1024.
      map_ = VekMathTransformation(VekMath3x3Matrix(), VekMathVector(120'000, -50'000, 0) * scale_) * map_;
    } else if (name == "mirrored") {
      map_ = VekMathTransformation(VekMath3x3Matrix(-x, y, z), VekMathVector()) * map_;
      sense_ = -sense_;
    } else if (name == "scaled") {
      // A power of two changes the exponents of binary numbers, not their digits.
      constexpr double kScale = 1024;
      map_ = VekMathTransformation(VekMath3x3Matrix(x * kScale, y * kScale, z * kScale), VekMathVector()) * map_;
      scale_ *= kScale;
    } else if (std::find(std::begin(kOthers), std::end(kOthers), name) == std::end(kOthers)) {
      std::fprintf(stderr, "unknown scene: %s\n", name.c_str());
      std::exit(2);
    }
  }
  map_.Inverse(back_);
}

bool Description::ChangesSurfaces() const {
  return Has("exchanged") || Has("flipped") || Has("nurbs") || Has("seam") || GetPace() > 0;
}

bool Description::HasOtherKnots() const { return Has("refined") || Has("whole") || Has("raised"); }

// If both names are given, paced wins.
double Description::GetPace() const { return scale_ * (Has("paced") ? 1 : Has("slowed") ? 1000 : 0); }

bool Description::KeepsBoxes() const {
  for (const VekMathVector& axis : {VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)}) {
    const VekMathVector image = map_ * axis;
    // Without tolerance: a component of 1e-17 beside another one already counts as aslant.
    if ((image.GetX() != 0) + (image.GetY() != 0) + (image.GetZ() != 0) > 1) return false;
  }
  return true;
}

bool Description::KeepsGround() const {
  const VekMathVector up = map_ * VekMathVector(0, 0, 1);
  return (map_ * VekMathPoint()).GetZ() == 0 && up.GetX() == 0 && up.GetY() == 0;
}

// Each test needs the other: upright keeps boxes but makes (3, 1, 2) of this vector, while turned
// has it as its very axis and leaves it alone, but not the boxes.
bool Description::KeepsDirections() const {
  const VekMathVector slanting(1, 2, 3);
  return (map_ * slanting - slanting * scale_).Norm() == 0 && KeepsBoxes();
}

bool Description::KeepsPlaces() const {
  return KeepsDirections() && (map_ * VekMathPoint()).DistanceTo(VekMathPoint()) == 0;
}

VekMathPoint Describe(const VekMathPoint& place) {
  const Description& now = Description::Get();
  return now.IsPlain() ? place : now.GetMap() * place;
}

VekMathVector Describe(const VekMathVector& way) {
  const Description& now = Description::Get();
  return now.IsPlain() ? way : now.GetMap() * way;
}

VekMathDirection Describe(const VekMathDirection& direction) {
  const Description& now = Description::Get();
  return now.IsPlain() ? direction : VekMathDirection(now.GetMap() * direction);
}

VekMathPlane Describe(const VekMathPlane& plane) {
  const Description& now = Description::Get();
  if (now.IsPlain()) return plane;
  return VekMathPlane(Describe(plane.GetOrigin()), now.GetMap() * plane.GetFirstDirection(),
                      now.GetMap() * plane.GetSecondDirection());
}

VekMathBox Describe(const VekMathBox& box) {
  if (Description::Get().IsPlain() || box.IsEmpty()) return box;
  double ends[6];
  box.GetLimits(ends);
  VekMathBox around;
  // The bits of `corner` choose the ends: 5 takes ends[1], ends[2] and ends[5].
  for (int corner = 0; corner < 8; ++corner)
    around.AddInside(Describe(VekMathPoint(ends[corner & 1], ends[2 + (corner >> 1 & 1)], ends[4 + (corner >> 2)])));
  return around;
}

#pragma once

#include <functional>
#include <random>
#include <string>
#include <vector>

#include "VekMathPoint.h"

class VekGeoFactory;
class VekSurface;

// What cuts a surface.
struct Cut {
  std::string name;                                        // its first word says how the plane lies
  VekSurface* tool = nullptr;                              // whole, or ends far beyond the surface
  std::function<double(const VekMathPoint&)> getDistance;  // signed
};

struct SectionScene {
  VekSurface* surface = nullptr;  // null: degenerate, to be left out
  std::string name;
  std::vector<Cut> cuts;  // the first one is in general position
};

// The same seed gives the same numbers.
class SceneNumbers {
 public:
  explicit SceneNumbers(unsigned seed) : engine_(seed) {}
  int Integer(int low, int high) { return low + static_cast<int>(engine_() % static_cast<unsigned>(high - low + 1)); }
  double Number(double low, double high) { return low + (high - low) * (engine_() / 4294967296.); }

 private:
  std::mt19937 engine_;
};

struct SectionKind {
  const char* name;
  SectionScene (*make)(VekGeoFactory*, SceneNumbers&);
};

// maps: gentle ground through heights in whole metres; floors: level ground with terraces and pits; ridges: crests that
// touch a plane; slim: pipes and cones cut nearly along their axes; pipes: two of them that are nearly one; parts:
// ordinary and random shapes of all kinds; offsets, fillets, profiles: of free forms, of rolled balls, and surfaces
// made of conics and helices.
const std::vector<SectionKind>& GetSectionKinds();

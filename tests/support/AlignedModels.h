#pragma once

#include <cmath>
#include <string>
#include <type_traits>
#include <vector>

#include "TestModel.h"
#include "VekMathAxis.h"
#include "VekMathPoint.h"

class VekCurve;
class VekSurface;

// The surfaces, curves and points of a bracket as people draw them: on whole numbers, along the axes. So most pairs are
// special ones: coaxial and concentric, tangent, parallel, equal in radius, the same shape twice; curves in planes of
// symmetry, on axes and seams, through centres and poles, ending on borders; lines and planes as large as the model.
struct AlignedPart {
  template <class T>
  struct Named {
    std::string name;
    T is;
  };
  AlignedPart(VekGeoFactory* factory, const VekMathAxis& frame);
  VekMathPoint At(double x, double y, double z) const { return frame.GetOrigin() + Along(x, y, z); }
  VekMathVector Along(double x, double y, double z) const;

  const VekMathAxis frame;
  std::vector<Named<VekSurface*>> surfaces;
  std::vector<Named<VekCurve*>> curves;
  std::vector<Named<VekMathPoint>> points;

 private:
  void MakeSurfaces(VekGeoFactory* factory);
  void MakeCurves(VekGeoFactory* factory);
};

// The part as it is drawn, and once more in a place where nothing is aligned with anything. What operators answer must
// be the same there.
struct AlignedModels : TestModel {
  AlignedModels();
  const AlignedPart drawn, turned;

  // Asks about all pairs of two lists, such as &AlignedPart::curves, in both parts; for one list twice also with both
  // exchanged. `ask` gets the part and the two, and answers numbers that no motion changes: counts, lengths, distances.
  // A line for each pair whose answers differ.
  template <class T, class U, class Ask>
  std::vector<std::string> Compare(std::vector<AlignedPart::Named<T>> AlignedPart::*first,
                                   std::vector<AlignedPart::Named<U>> AlignedPart::*second, double tolerance,
                                   const Ask& ask) const {
    constexpr bool kIsOneList = std::is_same_v<T, U>;
    std::vector<std::string> faults;
    for (size_t i = 0; i < (drawn.*first).size(); ++i)
      for (size_t j = kIsOneList ? i + 1 : 0; j < (drawn.*second).size(); ++j) {
        std::vector<std::vector<double>> answers;
        for (const AlignedPart* part : {&drawn, &turned}) {
          const auto &a = (part->*first)[i].is, &b = (part->*second)[j].is;
          answers.push_back(ask(*part, a, b));
          if constexpr (kIsOneList) answers.push_back(ask(*part, b, a));
        }
        if (!AreAlike(answers, tolerance))
          faults.push_back((drawn.*first)[i].name + ", " + (drawn.*second)[j].name + ":" + Tell(answers));
      }
    return faults;
  }

 private:
  static bool AreAlike(const std::vector<std::vector<double>>& answers, double tolerance);
  static std::string Tell(const std::vector<std::vector<double>>& answers);
};

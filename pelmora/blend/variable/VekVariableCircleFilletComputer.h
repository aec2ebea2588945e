/*
 * Declares the computer for circles across one spine with a radius along another, and the layout
 * of its rows.
 */
#pragma once

#include "VekSpineComputer.h"

class VekVariableCircleFilletTool;

// Marches circles in the normal planes of a spine that touch two surfaces there. Their radius varies along another one.
class VekVariableCircleFilletComputer : public VekSpineComputer {
 public:
  // A row holds six unknowns, then three coordinates each for the contacts at 6 and 9 and for the
  // centre at 12, and the angle at 15: 16 numbers. The second spine's unknown follows the first,
  // at 5.
  static constexpr VekBlendLayout kLayout = {.size = 16,
                                             .unknowns = 6,
                                             .contacts = {{0, 6}, {2, 9}, {}},
                                             .centre = 12,
                                             .angle = 15,
                                             .spine = 4,
                                             .hasSecondSpine = true};

  explicit VekVariableCircleFilletComputer(const VekBlendInput& input);
  double GetReach() const override { return reach_; }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  VekSectionTest TellSections() const override;
  std::unique_ptr<VekPlaceSearch> CreatePlaceSearch() const override;
  void FindOnSpines(double* x) const override;

 private:
  // Borrowed from the input, so the tool must outlive the computer.
  const VekVariableCircleFilletTool& fillet_;
  double reach_ = 0;
};

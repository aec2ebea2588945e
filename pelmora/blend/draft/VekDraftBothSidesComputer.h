#pragma once

#include "VekConnectComputer.h"

class VekDraftBothSidesTool;

// Marches two drafts that leave their supports and meet on a surface. Every section is two straight lines, each under
// its own angle to its pulling direction. The unknowns: the places on both supports and on the surface, both angles.
//
// Params: those of a place on a support. 1: drafts leave curves, as those over one profile do; 2: they touch surfaces.
template <int Params>
class VekDraftBothSidesComputer : public VekConnectComputer {
 public:
  static const VekBlendLayout kLayout;
  explicit VekDraftBothSidesComputer(const VekBlendInput& input);
  double GetReach() const override { return reach_; }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  void SetupDomain() override;
  void CompleteUnknowns(double* x) const override;
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND&, VekMathSetOfPointsND&) const override {}
  bool IsGoodStart(const double* x) const override;

 private:
  bool IsFirstGiven() const;  // the first angle is the least one; else both share what is needed
  static constexpr int kPlace = 2 * Params, kAngles = kPlace + 2, kUnknowns = kAngles + 2;
  struct Section {
    int sheet;  // on which side of a curve the line lies
    double x[kUnknowns], rest;
  };
  using Sections = std::vector<Section>;
  // All sections through a place of one support, but for the last condition. Those of a curve have a given angle.
  Sections FindSections(int fixed, const double* place, double angle, const VekMathIntervalND& domain) const;
  void AddSections(int fixed, int sheet, const double* place, const VekMathVector& way, const VekMathIntervalND& domain,
                   Sections& found) const;
  std::vector<std::array<double, 2>> FindPartners(int side, const VekMathVector& point,
                                                  const VekMathIntervalND& domain) const;
  // Along a line of places, or all angles at one place, the last condition changes its sign.
  void FindStartsAlong(int fixed, int held, double value, const VekMathIntervalND& domain,
                       VekMathSetOfPointsND& starts);

  const VekDraftBothSidesTool& drafts_;
  const VekConnectEdge* const edges_;
  VekMathVector directions_[2];
  double reach_;
};

using VekDraftBothSidesCrvCrvComputer = VekDraftBothSidesComputer<1>;
using VekDraftBothSidesSurSurComputer = VekDraftBothSidesComputer<2>;

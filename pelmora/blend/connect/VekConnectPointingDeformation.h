#pragma once

#include <memory>
#include <vector>

#include "VekBlendArc.h"
#include "VekConnectComputer.h"
#include "VekMathConstants.h"

class VekConnectInterpol;
class VekEdgeCurve;
class VekPointingEdge;

// Bends the end of an arc so that the blend ends in a given point, where its contacts meet.
//
// A march passes near such a point, not through it. One section before it stays as it is, the limit; from there both
// contacts run over their supports to the point, and the sections between follow from them. All before the limit is
// left alone. How the limit is chosen is the matter of the derived classes.
class VekConnectPointingDeformation {
 public:
  // `sections` completes rows and corrects them; borrowed.
  VekConnectPointingDeformation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                VekConnectInterpol& sections);
  virtual ~VekConnectPointingDeformation();

  // The edge that both supports share. The point is moved onto it, and the contacts keep to their sides of it:
  // `forbidden` as in VekPointingEdge.
  void SetSpineLimit(const VekEdgeCurve* edge, const short* forbidden);
  // Where the edge goes on smoothly onto other faces, the point is moved to where the supports meet most smoothly.
  void SetAuxiliaryData(const VekSmoothBoundaries* boundaries) { boundaries_ = boundaries; }

  // `start`: the place of the arc, or its end, on the side from which the point is reached. `objective`: the contacts
  // of the point, and what else is unknown there. The arc changes, and ends in the point, only when it succeeded.
  VekPointingDiagnostic Run(VekBlendArc& arc, double start, const double* objective);
  // For an arc that ends in the point by itself, because its supports touch there: near such a place it may take many
  // sections to follow the ball. The end is bent when that saves sections and stays tangent.
  VekPointingDiagnostic Simplify(VekBlendArc& arc, double start, const double* objective);
  double GetDeformationRatio() const { return length_; }  // from the limit to the point

 protected:
  // Finds the limit on arc_, between start_ and nearest_; `attempt`: how many have been tried in vain.
  virtual VekPointingDiagnostic FindLimit(double& limit, int attempt) = 0;
  virtual double GetMaxSharpness() const = 0;  // between the bent end and the supports
  // Whether both contacts could run straight from this place to the point, up to an angle between their way and it.
  bool IsHeadingForPoint(double t, double cosine) const;
  double GetDistance(int support, double t) const;     // of a contact from the point
  bool FindPlaceAt(double distance, double& t) const;  // before nearest_, on average of both contacts

  VekSoftwareConfiguration* const configuration_;
  const VekTolerance& tolerance_;
  const VekBlendSides& sides_;
  VekBlendArc arc_;                        // being bent at its end
  VekMathPoint point_;                     // to be reached
  double start_ = 0, nearest_ = 0;         // places of the arc: the start, and the one beside the point
  std::unique_ptr<VekPointingEdge> edge_;  // null for none

 private:
  void PlaceObjective();
  bool MoveOntoEdge();
  double FindSharpEnd(double param, double start) const;
  bool MoveOntoSmoothBoundaries();
  void FitParamsToArc();
  double FindNearest(int support) const;
  VekPointingDiagnostic BendFrom(double limit);
  void CutAt(double limit);
  void Complete(double* row, double* d1, double* d2) const;
  void AppendPoint();
  void TurnAlongEdge(const double* before, double* tangent) const;
  void AddSections(double from, double to, int depth);
  bool CheckQuality(int limit) const;

  VekGeoFactory* const factory_;
  VekConnectInterpol& sections_;
  const VekBlendLayout& layout_;
  const VekSmoothBoundaries* boundaries_ = nullptr;
  std::vector<double> objective_;
  VekBlendArc path_;  // from the limit to the point: what the unknowns of the sections follow
  double begin_ = 0;  // the limit's parameter
  double length_ = 0;
  bool isSimplifying_ = false;
};

// Takes the nearest limit from which both contacts head for the point.
class VekConnectStablePointingDeformation : public VekConnectPointingDeformation {
 public:
  using VekConnectPointingDeformation::VekConnectPointingDeformation;

 protected:
  VekPointingDiagnostic FindLimit(double& limit, int attempt) override;
  double GetMaxSharpness() const override;
};

// The older method: only sections that are there can be the limit. When no contacts head for the point, those beside
// the start are bent.
class VekFilletSurSurPointingDeformation : public VekConnectPointingDeformation {
 public:
  using VekConnectPointingDeformation::VekConnectPointingDeformation;

 protected:
  VekPointingDiagnostic FindLimit(double& limit, int attempt) override;
  double GetMaxSharpness() const override { return VekPI; }
};

#pragma once

#include <functional>
#include <optional>

#include "VekBorderSearch.h"
#include "VekConnectComputer.h"
#include "VekNumberedValues.h"

struct VekSideSamples;

// Marches sections in the planes across a curve, the last support, from a surface to another support.
class VekSweepComputer : public VekConnectComputer {
 public:
  using VekConnectComputer::VekConnectComputer;
  // On a curve, `param` is the place that counts, whatever x holds there.
  bool ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x, double& param,
                  bool& isUnmoved) override;

 protected:
  void MarchAll(VekMathSetOfPointsND& starts) override;  // on beyond the seams of closed supports, too
  // In many planes across the spine; for blends that lie between two of them, also all over the surface and on its
  // borders.
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND&, VekMathSetOfPointsND&) const override {}
  // Drops what lies in its surface, as beside a guide that does, and sections that all lie in one plane, as through a
  // guide that does.
  void FinishTracks() override;
  void CorrectStart(double* x) const override;  // a guide that is the spine, too, has one place

 private:
  using Unknowns = std::vector<double>;
  static constexpr int kLeastSamples = 32;  // of a side, in each unknown
  std::vector<VekMathIntervalND> CutAlongSpine(const VekMathIntervalND& domain) const;
  // `spines`: those of the whole domain. `besideFeet`: planes to look at in any case. `pinches`: segments of no length.
  void FindStartsIn(const VekMathIntervalND& part, const VekMathIntervalND& domain,
                    const std::vector<VekSideSamples>& spines, const std::vector<double>& besideFeet,
                    const std::vector<Unknowns>& pinches, VekMathSetOfPointsND& starts, VekNumberedValues& alongSpine);
  // Solves for a section, at a given value of an unknown, and tells whether there is one.
  using Solve = std::function<bool(std::vector<Unknowns>& guesses, int held, double value)>;
  void FindStartsBetweenPlanes(const VekMathIntervalND& part, const std::vector<VekSideSamples>& samples,
                               const Solve& add) const;
  // The same between two surfaces, where blends turn back along the spine.
  void FindTurns(const VekMathIntervalND& part, const std::vector<VekSideSamples>& samples, const Solve& add) const;
  std::vector<Unknowns> FindPinches(const VekSideSamples& spine) const;
  void LeavePinch(const Unknowns& pinch, const Solve& add) const;
  struct SectionWay {
    VekBlendContact contact;
    double d[2];  // by a length
    int faster;   // which one of both
  };
  std::optional<SectionWay> FindWayAlong(int side, const double* uv, double plane) const;
  std::vector<VekSideSamples> LengthenCurves(const std::vector<VekSideSamples>& samples) const;
  bool BelongsElsewhere(const double* x) const;  // to another place of a closed spine
  void AddBeyondSeams(const double* end, VekMathSetOfPointsND& starts) const;
  std::optional<VekMathVector> FindCentreOfRing() const;
  double FindOpposite(const VekMathVector& centre, double place, double guess) const;
  void LeaveToOpposite(const VekMathVector& centre);
  void AddBehindTurn(const VekMathSetOfPointsND& points, bool atEnd, VekMathSetOfPointsND& starts) const;
  bool LiesOnSurface(const double* x) const;
  // All ways to take one place on each curve in the plane across a place of the spine; surfaces are left at 0.
  std::vector<Unknowns> FindPlacesOnCurves(const std::vector<VekSideSamples>& samples, double plane) const;
  // Adds where, in that plane, a section may start from the surface, for given places on the curves.
  void GuessSectionsToCurve(const std::vector<VekSideSamples>& samples, Unknowns places,
                            std::vector<Unknowns>& guesses) const;
  void GuessSectionsToSurface(const std::vector<VekSideSamples>& samples, Unknowns places,
                              std::vector<Unknowns>& guesses) const;
  // All ways to leave a place of a surface: to the curve, or to the other surface.
  VekBorderSearch::Attempts AttemptToCurve(const std::vector<VekSideSamples>& samples, const double* uv) const;
  VekBorderSearch::Attempts AttemptToSurface(const std::vector<VekSideSamples>& samples, int from,
                                             const double* uv) const;
  VekBorderSearch::Attempts AttemptInPlane(const std::vector<VekSideSamples>& samples, int from, const double* uv,
                                           double plane) const;
};

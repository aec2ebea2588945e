#pragma once

#include <memory>

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekEdgeCurve;
class VekGeoQBRScaleManager;
class VekMathSetOfLongs;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurface;
class VekSurLimits;
class VekSurParam;
class VekSurSurTgResultCurve;
struct VekSurSurTgState;

// Intersects two surfaces that touch, or nearly touch, along a contact that is roughly known. The caller gives a guide
// curve on each surface, and starting points on the contact, which are called inits here.
//
// Along the guides, the surfaces may alternately touch and cross. One main curve follows the guides from init to init,
// as exactly as the surfaces determine it. An end of the guides where the surfaces touch must have one init; where they
// cross, the curve goes on to the border of a surface without one. Each init beyond an end of the guides gives another
// curve there, or lengthens the main one. At singular inits, the main curve is cut.
//
// Set the tolerances first, then the options, then the inits; run once; then read the edges. HasPossibleSolution
// returns false when there were no valid inits, or no contact near the guides. Created by VekCreateIntersectionSurSurTg
// (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekIntersectionSurSurTg : public VekGeoOperator {
 public:
  enum VekSurSurTgResultCurveType {
    MainEdgeOutStart = 0,  // before the guides
    MainEdgeOutEnd,        // beyond them
    MainEdge,
    MainEdgeMulti1,  // the first of two along the guides
    MainEdgeMulti2
  };

  // The second guide runs against the first when the orientation is -1.
  VekIntersectionSurSurTg(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                          VekSurface* second, const VekPCurve* guide1, const VekPCurve* guide2,
                          const VekSurLimits& limits1, const VekSurLimits& limits2, const VekCrvLimits& guideLimits1,
                          const VekCrvLimits& guideLimits2, short orientation);
  ~VekIntersectionSurSurTg() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // --- Options
  void SetInputTol(double tolerance);    // the tolerance of guides and inits; also sets the quality tolerance
  void SetQualityTol(double tolerance);  // the largest gap of a result
  void SetThreshold(double sine);  // the sine between the normals above which the surfaces cross; 0.005 by default
  // Allows curves beyond the limits of the surfaces, inside their maximal limits, where these touch all along the
  // guides. A crossing always ends at the limits.
  void SetExtrapolation(bool on);
  void SetExtrapolationValue(double length);  // only recorded
  void SetReconverge(bool on);                // allows moving inner inits by up to the input tolerance
  // 1: returns only curves between two inits; 2: one init at either end suffices.
  void SetRelimitMode(short mode);
  void SetRespectShapeOut(bool on);    // never lengthens the main curve by tangent stretches beyond the guides
  void SetCheckSurfsOverlap(bool on);  // only recorded
  void SetArtificialIndices(const short indices[2]);  // the numbers of inits that the caller has added; -1: none
  void MayTryAgain(bool on);  // returns two curves when the intersection leaves a surface and comes back

  // --- Inits, in one of two forms that must not be mixed: one at each end of the guides (0 start, 1 end) ...
  void SetInit(short end, const VekSurParam& onFirst, const VekSurParam& onSecond);
  void SetInitType(short end, short type);  // 0: there is one
  // ... or any number of them. `guidePosition`: 0 at the start of the guides, 1 at their end, -1 elsewhere. `kind`: -1
  // and 1 at the start and end, -2 and 2 beyond them, 0 a singular point on the guides, 3 any other. Kinds from -1 to 1
  // need their parameters on the guides. Returns the number of the init.
  short SetInit(const VekSurParam& onFirst, const VekSurParam& onSecond, short guidePosition, short kind,
                const VekCrvParam& onGuide1, const VekCrvParam& onGuide2);
  // Call it before SetInit to move an init onto the intersection. Returns a sum: 1 valid, 2 moved, 4 not on the
  // intersection, 8 the surfaces touch there although the guides end at a crossing.
  int CheckAndReconvergeInit(VekSurParam& onFirst, VekSurParam& onSecond, short guidePosition, short force);
  int CheckAndReconvergeInit(short end, short isMissing, VekSurParam& onFirst, VekSurParam& onSecond);

  // Returns 1 when the surfaces cross at an end of the guides, 0 when they touch there. `value`: the sine minus the
  // threshold.
  short SmoothSharpStatus(short end) const;
  short SmoothSharpStatus(short end, double& value) const;

  // --- Results
  bool HasPossibleSolution() const;
  void BeginningEdge();
  bool NextEdge();
  VekSurSurTgResultCurve* GetResultCurve(bool keep);  // the current edge; with `keep` it belongs to the caller
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end);  // of the main curve, or null
  void GetAllInitsCrossed(VekMathSetOfLongs& inits, VekMathSetOfLongs& alongTheCurve);

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);

 protected:
  int RunOperator() override;  // 0

 private:
  int ValidateInit(VekSurParam params[2], short guidePosition, bool isMoved, bool isForced, int& status);
  bool ValidateInputs();
  short SmoothSharpStatus(const VekSurParam params[2], double threshold) const;

  std::unique_ptr<VekSurSurTgState> state_;  // never null
};

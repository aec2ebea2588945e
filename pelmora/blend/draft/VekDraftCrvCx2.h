/*
 * Declares the operator that measures a draft along a curve: options and lengths are set first,
 * then a run fills the status, the common lengths, the valid areas and the twisted zones, which
 * the getters hand out. The same state is written, read again and compared by the replay methods,
 * so a new option has to go into the record as well.
 */
#pragma once

#include <optional>
#include <vector>

#include "VekDraftRulings.h"
#include "VekDraftZones.h"
#include "VekMathSetOfPointsND.h"
#include "VekSimpleDraftSurfaceCreationData.h"
#include "pelmora/blend/VekDraftCrv.h"
#include "pelmora/framework/VekConfigurationRef.h"

// Drafts of constant and of variable angle alike.
class VekDraftCrvCx2 : public VekDraftCrv {
 public:
  // Uses the definition, the lengths and the limits of the data. Geometry in the data is borrowed.
  VekDraftCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                 const VekSimpleDraftSurfaceCreationData& draft);

  int GetMaxLength(double& length1, double& length2) override;
  int GetNumberOfValidAreas() override { return static_cast<int>(areas_.size()); }
  void GetValidArea(int index, VekCrvParam& start, VekCrvParam& end, unsigned char* joinsPrevious,
                    unsigned char* joinsNext, double* length1, double* length2) override;
  // Drops the necessary limits, so SetNecessaryLimits has to follow this call. The rulings are
  // made from the data and must be built again once the new limits are in it.
  void SetLimits(const VekCrvLimits& limits) override {
    draft_.limits = limits, necessary_.reset(), rulings_ = VekDraftRulings::Create(draft_);
  }
  void SetLengths(double length1, double length2) override { draft_.height1 = length1, draft_.height2 = length2; }
  void GetLengths(double& length1, double& length2) override { length1 = draft_.height1, length2 = draft_.height2; }
  int GetCanonicity() override;
  int SetOnlyDraftableTest(int on) override { return onlyDraftable_ = on != 0; }
  void SetNecessaryLimits(const VekCrvLimits& limits) override { necessary_ = limits; }
  void UpdateHeightsWithAngle() override;
  void SetCriticalPointOption(int mode, const VekPCurve*) override { cutsAtTurns_ = mode != 0; }
  void SetSplitAroundTwistZone() override;
  // The set belongs to the operator and is replaced by the next run. It is null unless the last
  // run split around twists; a run that found no gaps gives an empty set.
  void GetDraftCrvTwistedZones(VekMathSetOfPointsND*& zones) override { zones = twists_ ? &*twists_ : nullptr; }
  void SetTwistDetectMode(int mode) override { twistMode_ = mode; }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekDraftCrvCx2* Read(VekOzmStream& stream, short version);

 protected:
  int RunOperator() override;

 private:
  using Stretch = VekDraftZones::Stretch;
  struct Area {
    // `on` is a range of parameters on the neutral curve, `lengths` the range of the draft over
    // it.
    Stretch on, lengths;
  };
  struct Result {
    int status = 0, canonicity = 0;
    // The two common lengths, then four numbers for each area.
    std::vector<double> lengths;
  };
  Result GetResult();
  Result ReadResult(VekOzmStream& stream) const;
  static void Tell(VekOzmOutput& out, const Result& result);
  void LeaveOutShortAreas(std::vector<Stretch>& areas);

  const VekConfigurationRef configuration_;
  VekSimpleDraftSurfaceCreationData draft_;
  std::unique_ptr<const VekDraftRulings> rulings_;
  // Unset means that each ruled stretch counts in full.
  std::optional<VekCrvLimits> necessary_;
  int onlyDraftable_ = 1, cutsAtTurns_ = 1, splitsAroundTwists_ = 0, twistMode_ = 0;

  int status_ = 1;
  Stretch most_;
  std::vector<Area> areas_;
  std::optional<VekMathSetOfPointsND> twists_;
};

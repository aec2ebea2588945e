/*
 * Finds and holds the extremal distances between two curves, and can record a run, dump it and
 * compare it with a later one. The base class keeps the curves, their limits, the options and the
 * results. A subclass supplies the equation to solve and the search for a nearest place, either in
 * space or in the parameter plane of the first curve. The getters, the dumps and the record all
 * read the same private state. Results are visited with a cursor: a Beginning call puts it before
 * the first, a Next call steps on, and a Get call reads.
 */
#pragma once

#include <memory>
#include <vector>

#include "VekExtremumRecord.h"
#include "VekMathTransformation2D.h"
#include "VekNumberedValues.h"
#include "pelmora/distance/VekDistanceExtremaCrvCrv.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCrvArcRecord;
class VekDistanceExtremaEquation;
class VekGeoQBRScaleManager;
class VekGeometryPack;
class VekPCurve;
struct VekStationaryRange;

// The search arc by arc. Subclasses choose the space in which the curves are compared.
class VekDistanceExtremaCrvCrvAbstract : public VekDistanceExtremaCrvCrv {
 public:
  VekDistanceExtremaCrvCrvAbstract(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   const VekCurve* curve1, const VekCurve* curve2);
  ~VekDistanceExtremaCrvCrvAbstract() override;

  void SetTolerance(double length) override { tolerance_ = length; }
  VekBoolean SetMaxDistance(double distance, VekBoolean stopAbove) override;
  void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) override;
  void SetLinear(VekBoolean on) override { isLinear_ = on != 0; }
  void SetAuxiliaryFlag(VekBoolean on) override { auxiliaryFlag_ = on; }
  VekBoolean IsMaxDistanceReached() const override { return isMaxReached_; }
  // Passing the maximum is not enough: the option must ask for a stop and the run must have ended
  // early as well.
  bool IsStoppedAboveMaxDistance() const override { return stopsAboveMax_ && isMaxReached_ && !keepsGoing_; }
  int GetMaxDistance(VekCrvParam& first, VekCrvParam& second, double& distance) override;
  int GetNumberOfExtrema() const override { return static_cast<int>(extrema_.size()); }
  void BeginningExtremum() override { extremum_ = 0; }
  bool NextExtremum() override;
  bool GetExtremum(VekCrvParam& first, VekCrvParam& second, double& distance, int* mainType, int* secondType) override;
  int GetNumberOfExtremumAreas() const override { return static_cast<int>(areas_.size()); }
  void BeginningExtremumArea() override { area_ = 0; }
  bool NextExtremumArea() override;
  bool GetExtremumArea(VekCrvParam& start1, VekCrvParam& start2, VekCrvParam& end1, VekCrvParam& end2,
                       double& distance) override;
  void DisplayResults() override;
  int ResetResults();  // 0

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void ReadInputOptions(VekOzmStream& stream, VekGeoQBRScaleManager* scale);

 protected:
  int RunOperator() override;  // 0
  // The equation decides in which space distances are measured; the caller becomes its owner.
  virtual std::unique_ptr<VekDistanceExtremaEquation> CreateEquation() const = 0;
  virtual bool IsInPlane() const { return false; }
  // The distance from one curve's place to the other curve, and the nearest place there.
  virtual double FindNearest(int side, const VekCrvParam& place, VekCrvParam& foot) const = 0;
  // WriteInput calls this between the curves and the tolerance. An override needs a loader that
  // reads the same values at that point, before ReadInputOptions.
  virtual void WriteSpace(VekOzmStream&) const {}
  virtual void DumpSpace(VekOzmOutput&) const {}

  // Either may be null: CheckInput then answers with an error, and Dump leaves that curve out.
  const VekCurve* curve_[2];
  VekCrvLimits limits_[2];
  VekConfigurationRef configuration_;

 private:
  // The outcome of a run without its lists. Being apart from the operator, a state read from a
  // stream can be dumped or compared while the present results stay untouched.
  struct RunState {
    bool keepsGoing = true, isMaxReached = false;
    double largestSquare = -1, at[2] = {0, 0};
    void Read(VekOzmStream& stream);
    void Dump(VekOzmOutput& out) const;
  };
  // The braces fill RunState by position, so its fields and this list must keep the same order.
  RunState GetState() const { return {keepsGoing_, isMaxReached_, largestSquare_, {largestAt_[0], largestAt_[1]}}; }
  void SearchArcs(const VekCrvArcRecord& arc1, const VekCrvArcRecord& arc2, const VekStationaryRange& range);
  void AddExtremum(double s, double t, bool checksDuplicate);
  void MendJoints(int side, const VekCrvLimits* parts);
  void MendJoint(int side, const VekCrvLimits* parts, const VekCrvParam& before, const VekCrvParam& behind);

  std::unique_ptr<VekDistanceExtremaSolver> solver_;
  // maxDistance_ counts only while isBounded_ is set; -1 is no possible distance.
  double tolerance_, maxDistance_ = -1;
  VekBoolean auxiliaryFlag_ = 0;
  bool isBounded_ = false, stopsAboveMax_ = false, isLinear_ = false;
  // Once keepsGoing_ is false, the dumps show the state alone and leave out the extrema.
  bool keepsGoing_ = true, isMaxReached_ = false;
  // Kept as a square, of which the dump takes the root; -1 lies below any square.
  double largestSquare_ = -1, largestAt_[2] = {0, 0};  // the farthest pair met
  std::vector<VekExtremumRecord> extrema_;
  VekNumberedValues onFirst_;                 // their parameters there
  std::vector<VekExtremumAreaRecord> areas_;  // only records of old runs have some
  int extremum_ = 1, area_ = 1;               // from 1; 0: before the first
};

// In space the curves are all that is needed, so the empty WriteSpace and DumpSpace of the base
// stay in force.
class VekDistanceExtremaCrvCrvImp : public VekDistanceExtremaCrvCrvAbstract {
 public:
  using VekDistanceExtremaCrvCrvAbstract::VekDistanceExtremaCrvCrvAbstract;
  const VekString* GetOperatorId() override;

 protected:
  std::unique_ptr<VekDistanceExtremaEquation> CreateEquation() const override;
  double FindNearest(int side, const VekCrvParam& place, VekCrvParam& foot) const override;
};

// Both curves have to be of type VekPCurve. The base keeps them as plain VekCurve pointers, so the
// loader checks the type before it casts.
class VekDistanceExtremaPCrvPCrvImp : public VekDistanceExtremaCrvCrvAbstract {
 public:
  VekDistanceExtremaPCrvPCrvImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                const VekPCurve* curve1, const VekPCurve* curve2,
                                const VekMathTransformation2D* secondToFirst);
  const VekString* GetOperatorId() override;

 protected:
  std::unique_ptr<VekDistanceExtremaEquation> CreateEquation() const override;
  bool IsInPlane() const override { return true; }
  double FindNearest(int side, const VekCrvParam& place, VekCrvParam& foot) const override;
  void WriteSpace(VekOzmStream& stream) const override;
  void DumpSpace(VekOzmOutput& out) const override;

 private:
  // Held by value, since the loader passes the address of a local that ends with its call.
  VekMathTransformation2D secondToFirst_;
};

/*
 * Keeps the status and the curve of an operator that makes one curve on a plane, and writes, reads
 * and compares their records. A derived class sets both during its run through SetResult and
 * SetStatus, and hands the curve out through TakeCurve. The curve belongs to the operator until it
 * is taken. In the records the status comes first and the result last, with room between them for
 * what a derived class adds.
 */
#pragma once

#include "VekCivilCurveDef.h"
#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekNamedOperator.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPackedInput.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"

// The common part of operators that make one curve on a plane: the status, the result, which is deleted with the
// operator unless the caller takes it, and their records.
template <class Interface, VekLiteral kId>
class VekCivilCurveMaker : public VekNamedOperator<Interface, kId> {
 public:
  using Status = VekCivilCurveDef::VekCivilRunStatus;

  VekCivilCurveMaker(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* plane)
      : VekNamedOperator<Interface, kId>(configuration, factory), plane_(plane) {}
  // Removes a curve that was not taken, which goes through the factory, so the factory must still
  // exist then.
  ~VekCivilCurveMaker() override { SetResult(nullptr); }

  long GetStatusCode() const {
    // A reduction to a point counts as success, a failed computation gives E_FAIL, and wrong or
    // inconsistent input gives 1.
    return status_ == VekCivilCurveDef::OK || status_ == VekCivilCurveDef::ReducedToAPoint ? S_OK
           : status_ == VekCivilCurveDef::ComputationIssue                                 ? E_FAIL
                                                                                           : 1;
  }
  VekCurve* TakeCurve() {
    // The pointer is kept, so dumps and validation still work on the curve and a second call
    // returns it again. The caller must not delete the curve while the operator is still used for
    // these.
    isTaken_ = true;
    return status_ == VekCivilCurveDef::OK ? result_ : nullptr;
  }

  void DumpOutput(VekOzmOutput& out) override {
    out << VekGeoOpDebug::StringFromCivilCurveStatus(status_) << "\n";
    if (result_) out << "Approx curve: " << VekGeoOpDebug::StringForID(result_) << "\n";
  }
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) override {
    const int status = stream.Read<int>();
    out << VekGeoOpDebug::StringFromCivilCurveStatus(status) << "\n";
  }
  void WriteOutput(VekOzmStream& stream) override {
    stream.WriteLong(status_);
    WriteResult(stream);
  }
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) override {
    // The order matters: the status is read first, and when it differs the result is not read at
    // all.
    return ValidateStatus(stream, out) && ValidateResult(stream, out);
  }

 protected:
  using VekNamedOperator<Interface, kId>::configuration_;

  VekSurface* GetPlane() const { return plane_; }
  VekCurve* GetMade() const { return result_; }
  Status GetStatus() const { return status_; }
  void WriteResult(VekOzmStream& stream) const {
    // The flag tells a reader whether a geometry pack follows.
    stream.WriteBoolean(result_ != nullptr);
    if (!result_) return;
    VekGeometryPack pack(configuration_.Get(), this->GetFactory());
    pack.AddCurve(result_);
    pack.Stream(stream);
  }
  bool ValidateStatus(VekOzmStream& stream, VekOzmOutput& out) const {
    const int status = stream.Read<int>();
    if (status == status_) return true;
    out << " The RunStatus is different \nPrevious: " << VekGeoOpDebug::StringFromCivilCurveStatus(status)
        << ", Now: " << VekGeoOpDebug::StringFromCivilCurveStatus(status_) << "\n";
    return false;
  }
  bool ValidateResult(VekOzmStream& stream, VekOzmOutput& out) const {
    const bool hasCurve = stream.Read<bool>();
    // No curve then and none now is a match; a curve on one side only falls through and is
    // reported as KO.
    if (!hasCurve && !result_) return true;
    bool isSame = hasCurve && result_;
    if (isSame) {
      VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), this->GetFactory());
      recorded.UnStream(stream, VekGeometryPack::XScaleReference);
      present.AddCurve(result_);
      // Both lie within the resolution of the element.
      const double distance = this->GetModelTolerance().Resolution();
      // Two curves that each keep within the resolution can be twice that apart: 0.001 allows
      // 0.002 between them.
      isSame = present.Compare(&recorded, &out, 2 * distance, distance) == VekOzmOperator::VekCheckOK;
    }
    out << "Geometry Pack Validation " << (isSame ? "OK\n" : "KO\n");
    return isSame;
  }
  void SetStatus(Status status) { status_ = status; }
  void SetResult(VekCurve* result) {
    // A taken curve is the caller's and is left alone. The flag is cleared below because it speaks
    // of the former curve, and the new one belongs to the operator again.
    if (result_ && !isTaken_) this->GetFactory()->Remove(result_);
    result_ = result;
    isTaken_ = false;
  }
  // The configuration and the plane; a reader gets both back, with the factory that it is to work in.
  void WritePlane(VekOzmStream& stream) const {
    VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
    VekGeometryPack pack(configuration_.Get(), this->GetFactory());
    pack.AddSurface(plane_);
    pack.Stream(stream);
  }

 private:
  VekSurface* plane_;
  Status status_ = VekCivilCurveDef::OK;
  VekCurve* result_ = nullptr;
  bool isTaken_ = false;
};

// The data that WritePlane writes.
struct VekCivilPlaneRecord : VekPackedInput {
  VekSurface* plane;

  VekCivilPlaneRecord(VekOzmStream& stream, const char* operatorId);
};

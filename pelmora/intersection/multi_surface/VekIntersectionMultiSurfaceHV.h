#pragma once

#include "VekIntersectionMultiSurfaceCx1.h"

// The curve through all points given, whichever way they lie in a row between its ends, without a hole in it. On a
// bound it finds nothing, and nothing is expected.
class VekIntersectionMultiSurfaceHV : public VekIntersectionMultiSurfaceCx1 {
 public:
  using VekIntersectionMultiSurfaceCx1::VekIntersectionMultiSurfaceCx1;
  void SetBoundMode(uchar on, int) override { isBound_ = on != 0; }
  void SetAllowExtrapolation(uchar nurbs, uchar offset) override {
    allowsExtrapolation_[0] = nurbs != 0, allowsExtrapolation_[1] = offset != 0;
  }
  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  static VekOzmOperator* Read(VekOzmStream& stream, int version);

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void WriteSpecificInput(VekOzmStream& stream) override;
  int RunOperator() override;  // 0 when there is no such curve
  bool IsValidationRelaxed() const override { return isBound_; }
  bool IsEmptyResultAccepted() const override { return isBound_; }

 private:
  bool IsJoined() const;
  bool isBound_ = false, allowsExtrapolation_[2] = {false, false};
};

/*
 * Makes a VekSurfaceRecognizer usable through the VekIPGMSurfaceRecognizer interface. Most calls
 * go to the operator unchanged: by member pointer through To, or by a lambda through Call where
 * the operator has several methods of one name. Settings are not kept here, so the operator alone
 * holds the state between setters, run and getters, and no order of calls is checked. Chamfer
 * tools are the exception to plain forwarding: callers know them as interface objects, and Behind
 * finds the VekChamferTool that the operator needs.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMChamferTool.h"
#include "VekIPGMSurfaceRecognizer.h"
#include "VekOzmItfProtectedServices.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/recognition/VekSurfaceRecognizer.h"

class VekIPGMSurfaceRecognizerImpl
    : public VekForwarding<VekIPGMSurfaceRecognizerImpl, VekIPGMSurfaceRecognizer, IID_VekIPGMSurfaceRecognizer,
                           VekSurfaceRecognizer, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int RunOperator() override { return To(&Op::RunOperator); }
  void SetCanonicDetection() override { To(&Op::SetCanonicDetection); }
  void SetCanonicType(SurfaceType type) override { To(&Op::SetCanonicType, type); }
  void SetFilletDetection() override { To(&Op::SetFilletDetection); }
  void SetAcceptG2FilletDetection() override { To(&Op::SetAcceptG2FilletDetection); }
  void SetMarchingSampling(int count) override { To(&Op::SetMarchingSampling, count); }
  void SetTransverseSampling(int count) override { To(&Op::SetTransverseSampling, count); }
  void SetStatisticalApproach(double ratio) override { To(&Op::SetStatisticalApproach, ratio); }
  void SetMarginTransverseError(double margin) override { To(&Op::SetMarginTransverseError, margin); }
  void SetRecognizerContext(const VekRecognizerContext& context) override { To(&Op::SetRecognizerContext, context); }
  void SetFilletRadiusParam(double min, double max) override { To(&Op::SetFilletRadiusParam, min, max); }
  void UpdateTol(double length, double angle) override { To(&Op::UpdateTol, length, angle); }
  void SetChamferDetection() override { To(&Op::SetChamferDetection); }
  // The operator wants a reference to a tool, which cannot be null, so without a tool behind the
  // interface object the call is not passed on and the operator keeps its earlier setting.
  void SetChamferTool(const VekIPGMChamferTool* tool) override {
    if (const VekChamferTool* chamfer = Behind(tool)) To(&Op::SetChamferTool, *chamfer);
  }
  void SetChamferToolType(int type) override { To(&Op::SetChamferToolType, type); }
  void SetAllChamferDetectionMode() override { To(&Op::SetAllChamferDetectionMode); }
  void ActivateTraces() override { To(&Op::ActivateTraces); }
  SurfaceType GetSurfaceType() const override { return To(&Op::GetSurfaceType); }
  // The operator takes this name with and without a direction, so a bare member pointer would be
  // ambiguous. The lambda makes an ordinary call, and its arguments choose the overload.
  void SetDraftDetection() override {
    Call([&](Op& op) { op.SetDraftDetection(); });
  }
  void SetDraftDetection(const VekMathDirection& pulling) override {
    Call([&](Op& op) { op.SetDraftDetection(pulling); });
  }
  void SetCircularSweepDetection() override { To(&Op::SetCircularSweepDetection); }
  void SetCircularSweepRadiusParam(double min, double max) override { To(&Op::SetCircularSweepRadiusParam, min, max); }
  void GetPlaneData(VekMathPlane& plane) const override {
    Call([&](Op& op) { op.GetPlaneData(plane); });
  }
  // Differs from the overload above only by the deviation; which method of the operator runs is
  // decided by the argument list inside the lambda.
  void GetPlaneData(VekMathPlane& plane, double& deviation) const override {
    Call([&](Op& op) { op.GetPlaneData(plane, deviation); });
  }
  void GetSphereData(VekMathAxis& axis, double& radius) const override { To(&Op::GetSphereData, axis, radius); }
  void GetCylinderData(VekMathAxis& axis, double& radius) const override { To(&Op::GetCylinderData, axis, radius); }
  void GetConeData(VekMathAxis& axis, double& angle) const override { To(&Op::GetConeData, axis, angle); }
  // The minor radius comes before the major one. Both are double references, so swapping them
  // would compile and exchange the results silently.
  void GetTorusData(VekMathAxis& axis, double& minor, double& major) const override {
    To(&Op::GetTorusData, axis, minor, major);
  }
  void GetFilletIsoparDir(Dir& direction) const override { To(&Op::GetFilletIsoparDir, direction); }
  void GetFilletData(Dir direction, FilletType& type, double& r1, double& r2,
                     FilletBorderType* borders) const override {
    Call([&](Op& op) { op.GetFilletData(direction, type, r1, r2, borders); });
  }
  // Besides the values of the shorter overload, this one passes on references for the surface kind
  // and the opening. The order has to match the operator's, since r1, r2 and opening share one
  // type.
  void GetFilletData(Dir direction, SurfaceType& kind, FilletType& type, double& r1, double& r2, double& opening,
                     FilletBorderType* borders) const override {
    Call([&](Op& op) { op.GetFilletData(direction, kind, type, r1, r2, opening, borders); });
  }
  void GetFilletMinMaxRadii(Dir direction, double& min, double& max) const override {
    To(&Op::GetFilletMinMaxRadii, direction, min, max);
  }
  bool IsChordal(Dir direction, double& chord) const override { return To(&Op::IsChordal, direction, chord); }
  void GetInvalidData(Dir direction, double& ratio, VekListPtrVekSurParam& places) const override {
    To(&Op::GetInvalidData, direction, ratio, places);
  }
  LawCanonicity ComputeRadiusLawAnchors(Reals& params, Ints& kinds, Reals& radii, VekListValVekMathPoint& centres,
                                        Reals& slopes) override {
    return To(&Op::ComputeRadiusLawAnchors, params, kinds, radii, centres, slopes);
  }
  int ExtractIsoparm(Dir direction, double radius, double& parameter, double tolerance) override {
    return To(&Op::ExtractIsoparm, direction, radius, parameter, tolerance);
  }
  int ExtractIsoparFromRadius(Dir direction, VekPCurve* border, double radius, Reals& values,
                              double tolerance) override {
    return To(&Op::ExtractIsoparFromRadius, direction, border, radius, values, tolerance);
  }
  int ExtractIsoparForSafeOffset(Dir direction, VekPCurve* border, double offset, Reals& values,
                                 double tolerance) override {
    return To(&Op::ExtractIsoparForSafeOffset, direction, border, offset, values, tolerance);
  }
  int PredictPointsForOffset(Dir direction, double offset, VekListPtrVekSurParam& places, double tolerance) override {
    return To(&Op::PredictPointsForOffset, direction, offset, places, tolerance);
  }
  int PredictAPointForOffset(Dir direction, double offset, VekSurParam& place, double tolerance) override {
    return To(&Op::PredictAPointForOffset, direction, offset, place, tolerance);
  }
  void SetRecognizerTools(VekSurfReco_AdvToolId tool) override { To(&Op::SetRecognizerTools, tool); }
  void SetAdvToolInput(VekSurfReco_AdvToolId tool, const Dir& direction, const FilletType& type,
                       const Ints& pointKindAndIndex, const Reals& range) override {
    Call([&](Op& op) { op.SetAdvToolInput(tool, direction, type, pointKindAndIndex, range); });
  }
  // The two overloads of this name part after the fillet type: this one goes on with single
  // values, a border curve and radii, the other with a list of ints and a range.
  void SetAdvToolInput(VekSurfReco_AdvToolId tool, const Dir& direction, const FilletType& type, double value,
                       double precision, const double& start, VekPCurve* border, const Reals& radii,
                       FilletBorderType* taken) override {
    Call([&](Op& op) { op.SetAdvToolInput(tool, direction, type, value, precision, start, border, radii, taken); });
  }
  void GetChamferIsoparDir(Dir& direction) const override { To(&Op::GetChamferIsoparDir, direction); }
  // The operator fills a list of its own tools, whose contents are then copied into the tools
  // behind the caller's interface objects. Directions, bevels, orientations and borders go to the
  // operator directly and are not shortened when the caller passes fewer tools than were found.
  void GetChamferData(Ints& directions, Ints& bevels, const VekListPtr<VekIPGMChamferTool>& tools, Ints* orientations,
                      Ints* borders) const override {
    // The list starts empty and receives tools that this method has to delete.
    VekSurfaceRecognizer::Tools found;
    // Must come before the loop, which reads the tools that this call puts into the list.
    Call([&](Op& op) { op.GetChamferData(directions, bevels, found, orientations, borders); });
    // These lists count from 1, so the last index is Size() itself.
    for (int i = 1; i <= found.Size(); ++i) {
      // The size is tested first, so tools is not read past its end. With three tools found and
      // two passed in, the third gets null here without a fault, while an entry with nothing
      // behind it goes through VekOzmnull.
      VekChamferTool* const to = i <= tools.Size() ? Behind(tools[i]) : nullptr;
      // Type and values are copied one by one because the found tool does not outlive this pass of
      // the loop.
      if (to)
        to->SetType(found[i]->GetType()), to->SetFirstValue(found[i]->GetFirstValue()),
            to->SetSecondValue(found[i]->GetSecondValue());
      // Stands outside the condition, so that a found tool without a counterpart is released too.
      delete found[i];
    }
  }
  // Here the operator writes straight into the caller's tool, so there is nothing to copy or
  // delete. Without a tool behind the interface object the operator is not called, and bevel and
  // borders stay as they were.
  void GetChamferData(Dir direction, int& bevel, VekIPGMChamferTool* tool, Ints* borders) const override {
    if (VekChamferTool* to = Behind(tool)) Call([&](Op& op) { op.GetChamferData(direction, bevel, *to, borders); });
  }
  // The same without a bevel; the missing argument is what selects the other method of the
  // operator.
  void GetChamferData(Dir direction, VekIPGMChamferTool* tool, Ints* borders) const override {
    if (VekChamferTool* to = Behind(tool)) Call([&](Op& op) { op.GetChamferData(direction, *to, borders); });
  }
  void GetDraftIsoparDir(Dir& direction) const override { To(&Op::GetDraftIsoparDir, direction); }
  void GetDraftData(Dir direction, VekMathAxis& axis, double& angle, Ints* borders) const override {
    To(&Op::GetDraftData, direction, axis, angle, borders);
  }
  void GetCircularSweepIsoparDir(Dir& direction) const override { To(&Op::GetCircularSweepIsoparDir, direction); }
  void GetCircularSweepData(Dir direction, double& radius, double& opening) const override {
    To(&Op::GetCircularSweepData, direction, radius, opening);
  }
  VekCurve* GetCircularSweepCentreCurve(Dir direction) override {
    return To(&Op::GetCircularSweepCentreCurve, direction);
  }

 private:
  // The tool that an interface object stands for, or a null fault and null.
  static VekChamferTool* Behind(const VekIPGMChamferTool* itf) {
    // The interface object is const but the tool found is not, which lets the getters above write
    // into it.
    VekOzmVirtual* const tool = VekOzmItfProtectedServices::GetHandledObject(itf);
    // If VekOzmnull comes back, null is returned below; that is why callers test the result before
    // using it.
    if (!tool) VekOzmnull();
    // The cast is not checked at run time: it relies on a VekIPGMChamferTool standing for a
    // VekChamferTool and no other class. Null stays null.
    return static_cast<VekChamferTool*>(tool);
  }
};

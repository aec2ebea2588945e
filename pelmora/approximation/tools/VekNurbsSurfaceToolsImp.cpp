/*
 * Runs edits on a NURBS surface and makes a new surface of the outcome, so that each run can be
 * recorded and replayed. Editing calls pack their arguments into a VekNurbsEdit; DoBoth puts one
 * for u and one for v into next_ and calls Run, RunOperator moves them to done_, and MakeEdits
 * applies them to form_ through one Editing per direction. A run without edits converts form_
 * instead. If the input cannot be used, form_ stays null and status_ tells why. The loader at the
 * end reads what WriteInput writes, in the same order.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <utility>

#include "VekFactoryTools.h"
#include "VekFarthestOnSurface.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFStreamUtil.h"
#include "VekNamedOperator.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsEditing.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekSurEvalLocal.h"
#include "VekToleranceOf.h"
#include "pelmora/approximation/VekNurbsSurfaceTools.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

VekNurbsSurfaceTools::VekNurbsSurfaceTools(VekGeoFactory* factory) : VekGeoOperator(factory) {}
VEK_CLASS_RECORD(VekNurbsSurfaceTools, VekGeoOperator)

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasEdits = 2, kNewest = 2 };

using Info = VekNurbsToolsInfo;
using Edit = VekNurbsEdit;

// One direction of a surface: 1 along u, 2 along v.
class Editing : public VekNurbsEditing {
 public:
  // Keeps a reference only, so the form must outlive this object and be changed in place, not
  // replaced.
  Editing(VekFrFNurbsBipar& form, int direction) : form_(form), direction_(direction) {}
  // Asks the form anew each time, so after an exchange of u and v this gives the knots that the
  // direction has then.
  const VekKnotVector& GetKnots() const override {
    return direction_ == 1 ? *form_.GetKnotVectorU() : *form_.GetKnotVectorV();
  }

 protected:
  VekMathPoint Eval(double t) const override {
    const VekKnotVector& other = direction_ == 1 ? *form_.GetKnotVectorV() : *form_.GetKnotVectorU();
    // One line stands for the whole surface: the other parameter stays in the middle of its range,
    // at 5 for knots from 0 to 10. Distances between knots are therefore measured on that line.
    const double middle = (other.GetKnots()[0] + other.GetKnots()[other.GetNumberOfArcs()]) / 2;
    VekSurEvalLocal result;
    form_.Eval(direction_ == 1 ? t : middle, direction_ == 1 ? middle : t, 1, result);
    VekMathPoint point;
    result.GetPoint(point);
    return point;
  }
  void Insert(const double* values, const int* multiplicities, int count) override {
    form_.MultipleKnotInsertion(values, multiplicities, count, direction_);
  }
  void Remove(double value, int times) override { form_.KnotRemoval(value, times, direction_); }
  void Change(const VekKnotVector& knots, int left, int right) override {
    form_.ChangeKnotVector(knots, direction_, left, right);
  }
  void RaiseDegree(int by) override { form_.IncreaseDegree(by, direction_); }
  void LowerDegree(int by, int left, int right) override {
    direction_ == 1 ? form_.DecreaseDegreeU(by, left, right) : form_.DecreaseDegreeV(by, left, right);
  }
  void Split(double low, double high) override {
    const VekKnotVector& other = direction_ == 1 ? *form_.GetKnotVectorV() : *form_.GetKnotVectorU();
    // The form takes a range for both directions at once, so the other one gets its whole range
    // and is not cut.
    const double own[] = {low, high}, whole[] = {other.GetKnots()[0], other.GetKnots()[other.GetNumberOfArcs()]};
    direction_ == 1 ? form_.ActiveSplit(own, whole) : form_.ActiveSplit(whole, own);
  }
  void Reverse() override { direction_ == 1 ? form_.InvertU() : form_.InvertV(); }

 private:
  VekFrFNurbsBipar& form_;
  const int direction_;
};

class VekNurbsSurfaceToolsImp : public VekNamedOperator<VekNurbsSurfaceTools, "VekNurbsSurfaceToolkit"> {
 public:
  // Bad input does not stop the construction: it sets status_ and leaves form_ null, which the
  // other methods test before they edit. The order of the tests matters, since the type is asked
  // of the surface and the form needs the factory.
  VekNurbsSurfaceToolsImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface)
      : VekNamedOperator(configuration, factory), surface_(surface) {
    if (!VekIsGiven(surface)) {
      status_ = VekNurbsToolsNoInput;
    } else if (!surface->IsATypeOf(VekNurbsSurface::kType)) {
      status_ = VekNurbsToolsNoNurbs;
    } else if (!factory) {
      status_ = VekNurbsToolsNoFactory;
    } else {
      form_ = std::make_unique<VekFrFNurbsBipar>(surface, nullptr, factory->GetToleranceObject());
      for (int k = 0; k < 2; ++k) {
        // Indices start at 0 and directions at 1, so edits_[0] works along u and edits_[1] along
        // v.
        edits_[k] = std::make_unique<Editing>(*form_, k + 1);
        edits_[k]->tolerance = factory->GetResolution();
      }
    }
  }

  Info SetTolerance(double tolerance) override {
    if (!form_) return status_;
    const double resolution = GetFactory()->GetResolution();
    // The resolution is the lower limit. If it is 0.001, a wish for 0.0005 sets 0.001 and is
    // answered with ToleranceKept.
    for (auto& edit : edits_) edit->tolerance = std::max(tolerance, resolution);
    return tolerance < resolution ? VekNurbsToolsToleranceKept : VekNurbsToolsOk;
  }
  Info SetMaxDegree(int degree) override {
    if (!form_) return status_;
    if (degree < 3 || degree > 15) return VekNurbsToolsWrongMaxDegree;
    for (auto& edit : edits_) edit->maxDegree = degree;
    return VekNurbsToolsOk;
  }
  Info GetDegree(int& u, int& v) override { return Ask(u, v, &VekKnotVector::GetDegree); }
  Info GetNumberOfKnots(int& u, int& v) override { return Ask(u, v, &VekKnotVector::GetNumberOfKnots); }
  Info GetNumberOfControlPoints(int& u, int& v) override { return Ask(u, v, &VekKnotVector::GetNumberOfControlPoints); }
  Info GetKnotU(int rank, double& value) override { return form_ ? edits_[0]->GetKnot(rank, value) : status_; }
  Info GetKnotV(int rank, double& value) override { return form_ ? edits_[1]->GetKnot(rank, value) : status_; }
  Info LocateKnotU(double value, int& rank) override { return form_ ? edits_[0]->LocateKnot(value, rank) : status_; }
  Info LocateKnotV(double value, int& rank) override { return form_ ? edits_[1]->LocateKnot(value, rank) : status_; }
  Info CheckKnots() override {
    if (!form_) return status_;
    const Info first = edits_[0]->CheckKnots();
    // The knots along v are tested only if those along u are in order. Nothing is edited here, so
    // a lost continuity is reported as a wrong multiplicity.
    const Info info = first == VekNurbsToolsOk ? edits_[1]->CheckKnots() : first;
    return info == VekNurbsToolsContinuityLost ? VekNurbsToolsWrongMultiplicity : info;
  }

  Info KnotInsertionU(double value, int multiplicity) override { return Insert(0, value, multiplicity); }
  Info KnotInsertionV(double value, int multiplicity) override { return Insert(1, value, multiplicity); }
  Info MultipleKnotInsertionU(int count, const double* values, const int* multiplicities) override {
    return Do(0, Edit::MakeInsertions(count, values, multiplicities));
  }
  Info MultipleKnotInsertionV(int count, const double* values, const int* multiplicities) override {
    return Do(1, Edit::MakeInsertions(count, values, multiplicities));
  }
  Info KnotRemovalU(int rank) override { return Do(0, {.kind = Edit::kRemoval, .number = rank}); }
  Info KnotRemovalV(int rank) override { return Do(1, {.kind = Edit::kRemoval, .number = rank}); }
  Info KnotReplaceU(int rank, double value, int left, int right) override {
    return Replace(0, rank, value, left, right);
  }
  Info KnotReplaceV(int rank, double value, int left, int right) override {
    return Replace(1, rank, value, left, right);
  }
  Info ImposeParametrization(const VekSurface* other, int leftU, int rightU, int leftV, int rightV) override {
    if (!VekIsGiven(other)) return VekNurbsToolsMissingArgument;
    // Tested here because null knots in an edit would be reported as a missing argument, though
    // the surface was given.
    if (!other->GetKnotVectorU() || !other->GetKnotVectorV()) return VekNurbsToolsNoKnotVector;
    // Both directions go into one run, so a failure along v takes back the change along u.
    return DoBoth(Edit::MakeKnots(other->GetKnotVectorU(), leftU, rightU),
                  Edit::MakeKnots(other->GetKnotVectorV(), leftV, rightV));
  }
  Info ImposeParametrizationU(const VekCurve* other, int left, int right) override {
    return Follow(0, other, left, right);
  }
  Info ImposeParametrizationV(const VekCurve* other, int left, int right) override {
    return Follow(1, other, left, right);
  }
  Info ChangeKnotVectorU(const VekKnotVector* knots, int left, int right) override {
    return Do(0, Edit::MakeKnots(knots, left, right));
  }
  Info ChangeKnotVectorV(const VekKnotVector* knots, int left, int right) override {
    return Do(1, Edit::MakeKnots(knots, left, right));
  }
  Info ImposeMultiplicityU(int rank, int multiplicity) override {
    return Do(0, {.kind = Edit::kMultiplicity, .number = rank, .multiplicity = multiplicity});
  }
  Info ImposeMultiplicityV(int rank, int multiplicity) override {
    return Do(1, {.kind = Edit::kMultiplicity, .number = rank, .multiplicity = multiplicity});
  }
  Info ActiveSplit(double lowU, double highU, double lowV, double highV) override {
    return DoBoth(MakeSplit(lowU, highU), MakeSplit(lowV, highV));
  }
  Info ActiveSplitU(double low, double high) override { return Do(0, MakeSplit(low, high)); }
  Info ActiveSplitV(double low, double high) override { return Do(1, MakeSplit(low, high)); }
  Info InvertU() override { return Do(0, {.kind = Edit::kInversion}); }
  Info InvertV() override { return Do(1, {.kind = Edit::kInversion}); }
  // The edit sits in the place for u, but MakeEdits exchanges the directions of the whole form.
  Info ExchangeUV() override { return Do(0, {.kind = Edit::kExchange}); }
  Info ImposeDegree(int u, int v, int leftU, int rightU, int leftV, int rightV) override {
    return DoBoth(MakeDegree(u, leftU, rightU), MakeDegree(v, leftV, rightV));
  }
  Info ImposeDegreeU(int degree, int left, int right) override { return Do(0, MakeDegree(degree, left, right)); }
  Info ImposeDegreeV(int degree, int left, int right) override { return Do(1, MakeDegree(degree, left, right)); }

  VekSurface* GetResultSurface() override {
    // Without a form status_ keeps the reason that the constructor found.
    if (!result_ && form_) status_ = VekNurbsToolsNoResultYet;
    return result_;
  }
  Info GetStatus() override { return status_; }
  // Converts the present state of the form and leaves result_ and the flags alone, so RunOperator
  // and Measure can both use it.
  VekSurface* CreateSurface() override { return form_ ? form_->ConvertToNurbsSurface(GetFactory()) : nullptr; }
  Info ComputeDeformation(double& distance, double& u, double& v) override {
    // Measures in a run of its own, and only after an edit that may have changed the shape.
    // Otherwise the stored figures are given, which are zeros at first.
    if (form_ && (edits_[0]->isDeformed || edits_[1]->isDeformed)) Do(0, {.kind = Edit::kDeformation});
    distance = deformation_, u = worst_[0], v = worst_[1];
    return form_ ? VekNurbsToolsOk : status_;
  }

  void Dump(VekOzmOutput& out) override {
    VekGeoOperator::Dump(out);
    // The edit along u is shown even if it is a conversion, so that a plain run has its line, too.
    for (int k = 0; k < 2; ++k)
      if (k == 0 || next_[k].kind != Edit::kConversion) next_[k].Dump(out);
    if (surface_) out << "Surface : " << VekGeoOpDebug::StringForID(surface_) << "\n";
  }
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override {
    bool isDone = true;
    // After a conversion both directions are tested, after edits only those that had one.
    for (int k = 0; k < 2 && form_; ++k)
      if (IsConversion(done_) || done_[k].kind != Edit::kConversion) isDone &= edits_[k]->Has(done_[k]);
    out << (isDone ? "The knots are as they should be.\n" : "ERROR : The knots are not as they should be.\n");
    return isDone ? VekCheckOK : VekCheckError;
  }
  void DumpOutput(VekOzmOutput& out) override {
    if (result_) out << "Result Surface : " << VekGeoOpDebug::StringForID(result_) << "\n";
  }
  // The input, what former edits have made of it, and the next ones.
  void WriteInput(VekOzmStream& stream) override {
    // The loader depends on this order: configuration, surface, form, then settings and edit for u
    // and for v. Must be written before RunOperator empties next_.
    VekFrFStreamUtil::WriteSoftwareConfiguration(stream, configuration_.Get());
    VekGeometryPack pack(configuration_.Get(), nullptr);
    pack.AddSurface(surface_);
    pack.Stream(stream);
    VekFrFStreamUtil().WriteFrFNurbsBipar(stream, 0, form_.get());
    for (int k = 0; k < 2; ++k) edits_[k]->WriteSettings(stream), next_[k].Write(stream);
  }
  void WriteOutput(VekOzmStream& stream) override {
    // Edits and conversions leave different records; ValidateOutput chooses by the same test on
    // done_.
    if (!IsConversion(done_)) {
      VekFrFStreamUtil().WriteFrFNurbsBipar(stream, 0, form_.get());
      // Written after each run of edits, as 0 if nothing was measured, because IsSameEdit reads a
      // number here in any case.
      stream.WriteDouble(done_[0].kind == Edit::kDeformation ? deformation_ : 0);
      return;
    }
    VekGeometryPack pack(configuration_.Get(), nullptr);
    pack.AddSurface(result_);
    pack.Stream(stream);
  }
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) override {
    if (!IsConversion(done_)) return IsSameEdit(stream, out);
    VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
    recorded.UnStream(stream, VekGeometryPack::XScaleReference);
    present.AddSurface(result_);
    return present.Compare(&recorded, &out) == VekCheckOK;
  }
  // Puts the data into the present form, as both Editing objects refer to it; another form in its
  // place would leave them with dangling references.
  void Take(const VekFrFNurbsBipar& form) { form_->SetData(form.GetData()); }
  void ReadEdits(VekOzmStream& stream, double ratio) {
    for (int k = 0; k < 2; ++k)
      edits_[k]->ReadSettings(stream, ratio), next_[k].Read(stream, ratio, GetModelTolerance());
  }

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override {
    // WriteInput uses edits_, which exist only together with form_, so there is no recorder
    // without a form.
    return form_ ? VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest) : nullptr;
  }
  int RunOperator() override {  // 0 when the edits were done, or when there is a new surface
    if (!form_) return 1;
    // Empties next_, so that a later run without new edits converts and does not repeat the old
    // ones.
    done_ = std::exchange(next_, {});
    if (!IsConversion(done_)) {
      status_ = VekNurbsToolsOk;
      // DoBoth hands info_ to the caller. A failed edit shows there and in the return value, while
      // status_ stays Ok.
      info_ = MakeEdits();
      return !IsOK(info_);
    }
    // An operator converts once: the first result stays, and edits made after it do not reach it.
    if (result_) {
      status_ = VekNurbsToolsAlreadyConverted;
      return 1;
    }
    result_ = CreateSurface();
    // Unchanged data still give a surface; NothingToDo is then a remark, and the run returns 0.
    status_ = edits_[0]->isChanged || edits_[1]->isChanged ? VekNurbsToolsOk : VekNurbsToolsNothingToDo;
    edits_[0]->isChanged = edits_[1]->isChanged = false;
    return 0;
  }

 private:
  // The member pointer says what is asked of both knot vectors. Without a form u and v are left as
  // they were.
  Info Ask(int& u, int& v, int (VekKnotVector::*question)() const) const {
    if (!form_) return status_;
    u = (edits_[0]->GetKnots().*question)(), v = (edits_[1]->GetKnots().*question)();
    return VekNurbsToolsOk;
  }
  using Edits = std::array<Edit, 2>;  // along u and v; one that converts does nothing beside another
  static bool IsConversion(const Edits& edits) {
    return edits[0].kind == Edit::kConversion && edits[1].kind == Edit::kConversion;
  }
  static Edit MakeSplit(double low, double high) { return {.kind = Edit::kSplit, .low = low, .high = high}; }
  static Edit MakeDegree(int degree, int left, int right) {
    return {.kind = Edit::kDegree, .number = degree, .left = left, .right = right};
  }
  Info Insert(int k, double value, int multiplicity) {
    return Do(k, {.kind = Edit::kInsertion, .multiplicity = multiplicity, .low = value});
  }
  Info Replace(int k, int rank, double value, int left, int right) {
    return Do(k, {.kind = Edit::kReplacement, .number = rank, .low = value, .left = left, .right = right});
  }
  // The empty braces make a default edit, which is a conversion and so leaves the other direction
  // alone.
  Info Do(int k, Edit edit) { return k == 0 ? DoBoth(std::move(edit), {}) : DoBoth({}, std::move(edit)); }
  Info DoBoth(Edit u, Edit v) {  // in a run of its own, so that the recorder sees it
    if (!form_) return status_;
    // Run takes no arguments, so the edits wait in next_ and the answer comes back in info_.
    next_ = {std::move(u), std::move(v)};
    Run();
    return info_;
  }
  Info MakeEdits() {
    if (done_[0].kind == Edit::kDeformation) Measure();
    // Copied before the form changes, so that a failure along either direction, or bad weights,
    // can put back the data of both.
    const VekNurbsBiparData before = form_->GetData();
    // Do answers Ok to an exchange without noting it, so the flag is set here. Otherwise a
    // conversion after it would report that there was nothing to do.
    if (done_[0].kind == Edit::kExchange) form_->ExchangeUV(), edits_[0]->isChanged = true;
    Info info = edits_[0]->Do(done_[0]);
    if (IsOK(info) && done_[1].kind != Edit::kConversion) {
      const Info second = edits_[1]->Do(done_[1]);
      // If both directions were edited with success, the greater code is the answer; if u was left
      // alone, the one for v stands by itself.
      info = IsOK(second) && done_[0].kind != Edit::kConversion ? std::max(info, second) : second;
    }
    // New knots can lead to weights of zero or less, where the denominator of a rational surface
    // may vanish. Such an outcome is refused and taken back even if the edit itself went well.
    if (!Editing::ArePositive(form_->GetWeights(), form_->GetNumberOfCPsU() * form_->GetNumberOfCPsV()))
      info = VekNurbsToolsNoPositiveWeights;
    if (!IsOK(info)) form_->SetData(before);
    return info;
  }
  bool IsSameEdit(VekOzmStream& stream, VekOzmOutput& out) const {
    const VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
    const double ratio = scale ? scale->GetScaleRatio() : 1, tolerance = GetFactory()->GetResolution();
    VekFrFStreamUtil reader;
    reader.ForceScaleRatio(ratio);
    VekFrFNurbsBipar* read = nullptr;
    reader.ReadFrFNurbsBipar(stream, read);
    // The reader gives a raw pointer, which is owned from here on. If it is null, the test below
    // fails before the points are looked at.
    const std::unique_ptr<VekFrFNurbsBipar> recorded(read);
    const double deformation = stream.Read<double>();
    const std::vector<double>& points = form_->GetData().points;
    // With both ends given, equal also compares the numbers of points. The deformation is read as
    // a plain number and has to be scaled here: 0.002 at a ratio of 10 is compared as 0.02.
    const bool isSame =
        read &&
        std::equal(points.begin(), points.end(), read->GetData().points.begin(), read->GetData().points.end(),
                   [&](double a, double b) { return std::fabs(a - b) <= tolerance; }) &&
        (done_[0].kind != Edit::kDeformation || std::fabs(deformation * ratio - deformation_) <= tolerance);
    if (!isSame) out << "The surface was edited in another way\n";
    return isSame;
  }
  // A curve has a single knot vector, so it serves one direction at a time.
  Info Follow(int k, const VekCurve* other, int left, int right) {
    if (!VekIsGiven(other)) return VekNurbsToolsMissingArgument;
    if (!other->GetKnotVector()) return VekNurbsToolsNoKnotVector;
    return Do(k, Edit::MakeKnots(other->GetKnotVector(), left, right));
  }
  // Measures the distance in both directions: from the edited surface to the input (moved) and back (lost). Where the
  // edited surface covers less, only the first one counts.
  void Measure() {
    deformation_ = worst_[0] = worst_[1] = 0;
    VekSurface* const edited = CreateSurface();
    // Leaves isDeformed set, so that the next call of ComputeDeformation measures again.
    if (!edited) return;
    double low[2], high[2];
    edited->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    const VekFarthestOnSurface moved(GetFactory(), configuration_.Get(), edited, low, high, surface_);
    deformation_ = moved.distance, std::copy_n(moved.at, 2, worst_);
    // The part of the input that the edited surface covers is the box of its feet.
    if (moved.lowFoot[0] <= moved.highFoot[0]) {
      // A box with its low above its high is empty: no foot was found, and there is no way back to
      // measure.
      const VekFarthestOnSurface lost(GetFactory(), configuration_.Get(), surface_, moved.lowFoot, moved.highFoot,
                                      edited);
      // The foot lies on the edited surface, as moved.at does, so worst_ holds parameters of that
      // surface in both cases. With 0.02 moved and 0.05 lost the answer is 0.05 at lost.foot.
      if (lost.distance > deformation_) deformation_ = lost.distance, std::copy_n(lost.foot, 2, worst_);
    }
    // This surface served the measuring only, so it is taken out of the factory again.
    GetFactory()->Remove(edited);
    edits_[0]->isDeformed = edits_[1]->isDeformed = false;
  }

  // Not deleted here, and needed as long as the operator lives: Measure compares with it, and
  // WriteInput records it.
  const VekSurface* surface_;
  // Declared before edits_ so that it is destroyed after them, as they refer to it.
  std::unique_ptr<VekFrFNurbsBipar> form_;  // null when the input cannot be edited
  std::unique_ptr<Editing> edits_[2];
  // Kept after the run, because checking and writing the output depend on what was done.
  Edits next_, done_;  // by runs
  // The first is about the input and the conversion, the second about the last run of edits.
  Info status_ = VekNurbsToolsOk, info_ = VekNurbsToolsOk;
  VekSurface* result_ = nullptr;
  double deformation_ = 0, worst_[2] = {0, 0};
};

}  // namespace

// Rebuilds the operator from a record. Null is the answer when the factory is missing, the pack
// does not have exactly one surface, no form was read or the status is fatal.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekNurbsSurfaceToolkit(VekOzmStream& stream, short, short version) {
  VekSoftwareConfiguration* const configuration = VekFrFStreamUtil::ReadSoftwareConfiguration(stream);
  VekPackedInput input(stream, configuration);
  if (VekReportIf(!input.factory || input.pack.GetNumberOfSurfaces() != 1)) return nullptr;
  VekFrFStreamUtil reader;
  // Has to be set before the form is read, as the ratio is applied during reading.
  if (input.scale) reader.ForceScaleRatio(input.GetRatio());
  VekFrFNurbsBipar* form = nullptr;
  reader.ReadFrFNurbsBipar(stream, form);
  const std::unique_ptr<VekFrFNurbsBipar> owned(form);
  auto op = std::make_unique<VekNurbsSurfaceToolsImp>(input.factory, configuration, input.pack.GetSurface());
  if (!form || IsFatal(op->GetStatus())) return nullptr;
  // The constructor made its form from the input surface; this puts in the recorded state, with
  // the edits of earlier runs. It needs form_, so it comes after the test of the status.
  op->Take(*form);
  // A record of version 1 ends before the edits. Then next_ keeps its defaults, and the replay is
  // a conversion.
  if (version >= kHasEdits) op->ReadEdits(stream, reader.GetScaleRatio());
  return input.HandOver(std::move(op));
}
// Made during static initialization, under the name that the operator class carries; both have to
// change together.
static const VekReplayLoader loader("VekNurbsSurfaceToolkit", &VekLoadVekNurbsSurfaceToolkit);

// Gives an operator even for input that cannot be edited, so callers learn from GetStatus whether
// it is of use.
VekNurbsSurfaceTools* VekCreateNurbsSurfaceTools(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekSurface* surface) {
  return new VekNurbsSurfaceToolsImp(factory, configuration, surface);
}

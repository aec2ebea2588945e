/*
 * Edits the knots, degree and extent of a NURBS curve or of one on a surface, turns the outcome
 * into a new curve and measures how far it has moved from the input. Each request is packed into
 * an Edit, stored in next_ and carried out by a run of the operator, which moves it to done_ and
 * applies it to the form held by Editing. A run whose edit is a kConversion creates the result
 * curve instead. The input curve itself stays as the reference for measuring. The load function
 * restores the form, settings and pending edit from a record.
 */
#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "VekBSpline.h"
#include "VekFactoryTools.h"
#include "VekFindGreatest.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekFrFStreamUtil.h"
#include "VekMathVector.h"
#include "VekNamedOperator.h"
#include "VekNurbsCurve.h"
#include "VekNurbsEditing.h"
#include "VekOzmContainer.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPNurbs.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekSpreadOverArcs.h"
#include "VekToleranceOf.h"
#include "pelmora/approximation/VekNurbsCurveTools.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

VekNurbsCurveTools::VekNurbsCurveTools(VekGeoFactory* factory) : VekGeoOperator(factory) {}
VEK_CLASS_RECORD(VekNurbsCurveTools, VekGeoOperator)

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasEdits = 2, kNewest = 2 };

using Info = VekNurbsToolsInfo;
using Edit = VekNurbsEdit;

// Applies the elementary changes that VekNurbsEditing asks for to a form of its own. All of them
// go through Edit(), which drops the cached basis; a change made around it would leave Eval with
// old knots.
class Editing : public VekNurbsEditing {
 public:
  explicit Editing(const VekFrFNurbsMultiForm& form) : form_(form) {}
  const VekFrFNurbsMultiForm& GetForm() const { return form_; }
  void SetForm(const VekFrFNurbsMultiForm& form) { Edit() = form; }
  const VekKnotVector& GetKnots() const override { return *form_.GetKnotVector(); }

 protected:
  // By the control points that count there. The form would make tables of all arcs, anew after each edit.
  VekMathPoint Eval(double t) const override {
    // Empty knots mark the cache as stale, so the flat knots are fetched once after an edit and
    // serve all evaluations until the next.
    if (basis_.knots.empty()) basis_ = {GetKnots().GetDegree(), 0, GetKnots().GetFlatKnots(), {}};
    const int span = basis_.FindSpan(t);
    std::vector<double> shares(static_cast<size_t>(basis_.degree) + 1);
    VekBSplineBasis(basis_.knots.data(), basis_.degree, span, t, 0, shares.data());
    VekMathVector sum;
    double whole = 0;
    // At most degree + 1 control points count at t, and the last of them has the index of the
    // span: for degree 3 and span 5 they are 2 to 5.
    for (int k = 0; k <= basis_.degree; ++k) {
      const int i = span - basis_.degree + k;
      const double share = shares[static_cast<size_t>(k)] * (form_.IsRational() ? form_.GetWeights()[i] : 1);
      sum = sum + share * (form_.GetControlPoints()[i] - VekMathPoint()), whole += share;
    }
    // Dividing by the sum makes the rational case right and changes nothing but rounding in the
    // other. Shares 0.5 and 0.5 with weights 1 and 3 give 0.5 and 1.5, a sum of 2, and so 0.25 and
    // 0.75 of the two points.
    return VekMathPoint() + sum / whole;
  }
  void Insert(const double* values, const int* multiplicities, int count) override {
    Edit().MultipleKnotInsertion(values, multiplicities, count, 0);
  }
  void Remove(double value, int times) override { Edit().NaturalKnotRemoval(value, times); }
  void Change(const VekKnotVector& knots, int left, int right) override { Edit().ChangeKnotVector(knots, left, right); }
  void RaiseDegree(int by) override { Edit().IncreaseDegree(by); }
  void LowerDegree(int by, int left, int right) override { Edit().DecreaseDegree(by, left, right); }
  void Split(double low, double high) override {
    const double ends[] = {low, high};
    Edit().ActiveSplit(ends, 0);
  }
  void Reverse() override { Edit().Invert(); }

 private:
  // Inside this class the name Edit means this method and hides the alias for VekNurbsEdit. Don't
  // hold the reference across an Eval: a later change through it would not clear the basis again.
  VekFrFNurbsMultiForm& Edit() {
    basis_.knots.clear();
    return form_;
  }
  VekFrFNurbsMultiForm form_;
  mutable VekBSpline basis_;  // knots without control points; none since the last edit
};

class VekNurbsCurveToolsImp : public VekNamedOperator<VekNurbsCurveTools, "VekNurbsCurveToolkit"> {
 public:
  VekNurbsCurveToolsImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve)
      : VekNamedOperator(configuration, factory), curve_(curve) {
    // Each test guards the next: the type is asked of a given curve, and the tolerance of a given
    // factory. When one fails, edit_ stays null and status_ keeps the reason, which the other
    // methods then return.
    if (!VekIsGiven(curve)) {
      status_ = VekNurbsToolsNoInput;
    } else if (!curve->IsATypeOf(VekNurbsCurve::kType) && !curve->IsATypeOf(VekPNurbs::kType)) {
      status_ = VekNurbsToolsNoNurbs;
    } else if (!factory) {
      status_ = VekNurbsToolsNoFactory;
    } else {
      edit_ =
          std::make_unique<Editing>(VekFrFNurbsMultiForm(configuration, curve, nullptr, factory->GetToleranceObject()));
      edit_->tolerance = factory->GetResolution();
      edit_->isC1Enough = VekOzmC1ModelerIsActive(factory) != 0;
    }
  }

  Info SetTolerance(double tolerance) override {
    if (!edit_) return status_;
    // The resolution is the lower bound. With a resolution of 0.001, asking for 0.0001 sets 0.001
    // and answers VekNurbsToolsToleranceKept.
    edit_->tolerance = std::max(tolerance, GetFactory()->GetResolution());
    return tolerance < GetFactory()->GetResolution() ? VekNurbsToolsToleranceKept : VekNurbsToolsOk;
  }
  Info SetMaxDegree(int degree) override {
    if (!edit_) return status_;
    // Both 3 and 15 are allowed. A refused degree leaves the former maximum in force.
    if (degree < 3 || degree > 15) return VekNurbsToolsWrongMaxDegree;
    edit_->maxDegree = degree;
    return VekNurbsToolsOk;
  }
  Info GetDegree(int& degree) override { return Ask(degree, &VekKnotVector::GetDegree); }
  Info GetNumberOfKnots(int& count) override { return Ask(count, &VekKnotVector::GetNumberOfKnots); }
  Info GetNumberOfControlPoints(int& count) override { return Ask(count, &VekKnotVector::GetNumberOfControlPoints); }
  Info GetKnot(int rank, double& value) override { return edit_ ? edit_->GetKnot(rank, value) : status_; }
  Info LocateKnot(double value, int& rank) override { return edit_ ? edit_->LocateKnot(value, rank) : status_; }
  Info CheckKnots() override { return edit_ ? edit_->CheckKnots() : status_; }

  Info KnotInsertion(double value, int multiplicity) override {
    return Do({.kind = Edit::kInsertion, .multiplicity = multiplicity, .low = value});
  }
  Info MultipleKnotInsertion(int count, const double* values, const int* multiplicities) override {
    return Do(Edit::MakeInsertions(count, values, multiplicities));
  }
  Info KnotRemoval(int rank) override { return Do({.kind = Edit::kRemoval, .number = rank}); }
  Info KnotReplace(int rank, double value, int left, int right) override {
    return Do({.kind = Edit::kReplacement, .number = rank, .low = value, .left = left, .right = right});
  }
  Info ImposeParametrization(const VekCurve* other, int left, int right) override {
    // These two refusals come straight back without a run, so they show neither in status_ nor in
    // a record.
    if (!VekIsGiven(other)) return VekNurbsToolsMissingArgument;
    if (!other->GetKnotVector()) return VekNurbsToolsNoKnotVector;
    return ChangeKnotVector(other->GetKnotVector(), left, right);
  }
  Info ChangeKnotVector(const VekKnotVector* knots, int left, int right) override {
    return Do(Edit::MakeKnots(knots, left, right));
  }
  Info ImposeMultiplicity(int rank, int multiplicity) override {
    return Do({.kind = Edit::kMultiplicity, .number = rank, .multiplicity = multiplicity});
  }
  Info ActiveSplit(double low, double high) override { return Do({.kind = Edit::kSplit, .low = low, .high = high}); }
  Info Invert() override { return Do({.kind = Edit::kInversion}); }
  Info ImposeDegree(int degree, int left, int right) override {
    return Do({.kind = Edit::kDegree, .number = degree, .left = left, .right = right});
  }

  VekCurve* GetResultCurve() override {
    // Once there is a result, an error left by a later request is cleared, while a status that is
    // no error, such as the note that nothing was changed, is left for the caller to see.
    if (edit_ && (!result_ || IsError(status_))) status_ = result_ ? VekNurbsToolsOk : VekNurbsToolsNoResultYet;
    return result_;
  }
  Info GetStatus() override { return status_; }
  // Makes a new object in the factory at each call. An input on a surface gives a curve on the
  // same surface. RunOperator keeps what it gets as the result, whereas Measure removes its copy
  // again.
  VekCurve* CreateCurve() override {
    if (!edit_) return nullptr;
    if (!curve_->IsATypeOf(VekPNurbs::kType)) return edit_->GetForm().ConvertToNurbsCurve(GetFactory());
    return edit_->GetForm().ConvertToPNurbs(GetFactory(), static_cast<const VekPNurbs*>(curve_)->GetSurface());
  }
  Info ComputeDeformation(double& distance, double& param) override {
    // Measuring is costly, so it is done when an edit has set isDeformed; Measure clears the flag
    // and later calls return the stored values. Without an editable input both values are 0.
    if (edit_ && edit_->isDeformed) Do({.kind = Edit::kDeformation});
    distance = deformation_, param = worst_;
    return edit_ ? VekNurbsToolsOk : status_;
  }

  void Dump(VekOzmOutput& out) override {
    VekGeoOperator::Dump(out);
    next_.Dump(out);
    if (curve_) out << "Curve : " << VekGeoOpDebug::StringForID(curve_) << "\n";
  }
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override {
    // Asks whether the form now shows what the last edit demanded. An input that cannot be edited
    // passes, as nothing was to be done.
    const bool isDone = !edit_ || edit_->Has(done_);
    out << (isDone ? "The knots are as they should be.\n" : "ERROR : The knots are not as they should be.\n");
    return isDone ? VekCheckOK : VekCheckError;
  }
  void DumpOutput(VekOzmOutput& out) override {
    if (result_) out << "Result Curve : " << VekGeoOpDebug::StringForID(result_) << "\n";
  }
  // The input, what former edits have made of it, and the next one.
  void WriteInput(VekOzmStream& stream) override {
    // The load function reads in this same order. The form is needed besides the curve because
    // former edits live in the form alone. This has to happen before RunOperator, which empties
    // next_.
    VekFrFStreamUtil::WriteSoftwareConfiguration(stream, configuration_.Get());
    VekGeometryPack pack(configuration_.Get(), nullptr);
    pack.AddCurve(curve_);
    pack.Stream(stream);
    VekFrFStreamUtil().WriteFrFNurbsMultiForm(stream, 0, &edit_->GetForm());
    edit_->WriteSettings(stream);
    next_.Write(stream);
  }
  void WriteOutput(VekOzmStream& stream) override {
    if (done_.kind != Edit::kConversion) {
      VekFrFStreamUtil().WriteFrFNurbsMultiForm(stream, 0, &edit_->GetForm());
      // A number is written after the form for every kind of edit, so that IsSameEdit can read one
      // without knowing the kind.
      stream.WriteDouble(done_.kind == Edit::kDeformation ? deformation_ : 0);
      return;
    }
    VekGeometryPack pack(configuration_.Get(), nullptr);
    pack.AddCurve(result_);
    pack.Stream(stream);
  }
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) override {
    // Must branch as WriteOutput does, since the two kinds of output have different layouts.
    if (done_.kind != Edit::kConversion) return IsSameEdit(stream, out);
    VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
    recorded.UnStream(stream, VekGeometryPack::XScaleReference);
    present.AddCurve(result_);
    return present.Compare(&recorded, &out) == VekCheckOK;
  }
  // For the load function: replaces the form made from the input curve by the recorded one, in
  // which the former edits are already done.
  void Take(const VekFrFNurbsMultiForm& form) { edit_->SetForm(form); }
  void ReadEdit(VekOzmStream& stream, double ratio) {
    edit_->ReadSettings(stream, ratio);
    next_.Read(stream, ratio, GetModelTolerance());
  }

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override {
    // Without edit_ nothing is offered for recording; WriteInput and WriteOutput rely on this, as
    // they use edit_ unchecked.
    return edit_ ? VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest) : nullptr;
  }
  int RunOperator() override {  // 0 when the edit was done, or when there is a new curve
    if (!edit_) return 1;
    // Emptying next_ keeps a following plain run from doing the same edit again, and done_ tells
    // the output methods what was carried out.
    done_ = std::exchange(next_, {});
    if (done_.kind != Edit::kConversion) {
      // How an edit went is told by info_, which Do hands back. The status is reset, so a failed
      // edit does not show there.
      status_ = VekNurbsToolsOk;
      info_ = MakeEdit();
      return !IsOK(info_);
    }
    // The result is created once. Later runs keep the first curve, even if more edits came in
    // between.
    if (result_) {
      status_ = VekNurbsToolsAlreadyConverted;
      return 1;
    }
    result_ = CreateCurve();
    // The curve is made even if no edit changed anything; the status then says so.
    status_ = edit_->isChanged ? VekNurbsToolsOk : VekNurbsToolsNothingToDo;
    edit_->isChanged = false;
    return 0;
  }

 private:
  // Leaves answer untouched when there is nothing to edit.
  Info Ask(int& answer, int (VekKnotVector::*question)() const) const {
    if (edit_) answer = (edit_->GetKnots().*question)();
    return edit_ ? VekNurbsToolsOk : status_;
  }
  Info Do(Edit edit) {  // in a run of its own, so that the recorder sees it
    if (!edit_) return status_;
    next_ = std::move(edit);
    Run();
    return info_;
  }
  Info MakeEdit() {
    if (done_.kind == Edit::kDeformation) Measure();
    // Edits work in place and can drive a weight to zero or below, so the form is copied first and
    // put back when the new weights are not all positive.
    const VekFrFNurbsMultiForm before = edit_->GetForm();
    const Info info = edit_->Do(done_);
    if (Editing::ArePositive(edit_->GetForm().GetWeights(), edit_->GetForm().GetNumberOfCPs())) return info;
    edit_->SetForm(before);
    return VekNurbsToolsNoPositiveWeights;
  }
  bool IsSameEdit(VekOzmStream& stream, VekOzmOutput& out) const {
    const VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
    // The reader scales the form by itself, but the deformation is a bare number and has to be
    // scaled here: a recorded 2 at a ratio of 10 is compared with 20.
    const double ratio = scale ? scale->GetScaleRatio() : 1, tolerance = GetFactory()->GetResolution();
    VekFrFStreamUtil reader;
    reader.ForceScaleRatio(ratio);
    VekFrFNurbsMultiForm* read = nullptr;
    reader.ReadFrFNurbsMultiForm(stream, read);
    const std::unique_ptr<VekFrFNurbsMultiForm> recorded(read);
    const double deformation = stream.Read<double>();
    const VekFrFNurbsMultiForm& form = edit_->GetForm();
    const VekMathPoint* points = form.GetControlPoints();
    const bool isSame =
        read && read->GetNumberOfCPs() == form.GetNumberOfCPs() &&
        std::equal(points, points + form.GetNumberOfCPs(), read->GetControlPoints(),
                   [&](const VekMathPoint& a, const VekMathPoint& b) { return a.DistanceTo(b) <= tolerance; }) &&
        (done_.kind != Edit::kDeformation || std::fabs(deformation * ratio - deformation_) <= tolerance);
    if (!isSame) out << "The curve was edited in another way\n";
    return isSame;
  }
  // The place of a stretch that is farthest from another curve, and the feet of it, of the ends and of the middle.
  struct Farthest {
    double at, distance, foot, ends[2], middle;
  };
  // Samples the stretch, then lets VekFindGreatest refine from these known values. Parameters at
  // and ends' limits belong to the curve from, feet to the curve onto.
  Farthest FindFarthest(const VekCurve* from, const VekCurve* onto, double low, double high, double enough) const {
    constexpr int kSteps = 100;
    constexpr double kLeast = 0.01;  // resolutions
    const std::unique_ptr<VekDistanceMinPtCrv> op(
        VekCreateDistanceMin(GetFactory(), configuration_.Get(), VekMathPoint(), onto, VekSkillUnrun));
    op->SetLimits(onto->GetMaxLimits());  // the edited curve replaces all of the input, whatever its current limits
    // Leaves the operator at the last t measured, so a foot must be read before the next call.
    const auto measure = [&](double t) {
      op->SetPoint(from->EvalPoint(from->CreateParam(t)));
      op->Run();
      return op->GetDistance();
    };
    std::vector<VekKnownValue> known;
    std::vector<double> feet;
    for (const double t : VekSpreadOverArcs(from, low, high, kSteps))
      known.push_back({t, measure(t)}), feet.push_back(op->GetParam().GetParam());
    const VekKnownValue greatest = VekFindGreatest(measure, known, kLeast * GetFactory()->GetResolution(), enough);
    // The search may have ended at another parameter, so the best one is run again to have its
    // foot in the operator.
    measure(greatest.at);
    return {greatest.at, greatest.value, op->GetParam().GetParam(), {feet.front(), feet.back()}, feet[feet.size() / 2]};
  }
  // Measures the distance in both directions: from the edited curve to the input (moved) and back (lost). Where the
  // edited curve covers less, only the first one counts.
  void Measure() {
    // If no curve can be made, the answer stays 0 and isDeformed stays set, so the next request
    // tries again.
    deformation_ = worst_ = 0;
    VekCurve* const edited = CreateCurve();
    if (!edited) return;
    const VekCrvLimits limits = edited->GetMaxLimits(), all = curve_->GetMaxLimits();
    Farthest moved = FindFarthest(edited, curve_, limits.GetLowParam(), limits.GetHighParam(), 0);
    // An end at the seam of a closed input lies on the same side of the seam as the middle.
    double* const ends = moved.ends;
    // On a closed input the seam has two parameters, and the distance run may return either of
    // them as the foot.
    const VekMathPoint seam = curve_->EvalPoint(curve_->CreateParam(all.GetLowParam()));
    const bool isClosed =
        curve_->EvalPoint(curve_->CreateParam(all.GetHighParam())).DistanceTo(seam) < edit_->tolerance;
    // Take an input over 0 to 10 with end feet 10 and 3 and a middle foot of 1.5. The 10 lies at
    // the seam and the other end, 3, is above the middle, so the 10 becomes 0; otherwise the way
    // back would cover 3 to 10, which the edited curve does not reach.
    for (int k = 0; k < 2 && isClosed; ++k)
      if (curve_->EvalPoint(curve_->CreateParam(ends[k])).DistanceTo(seam) < edit_->tolerance)
        ends[k] = ends[1 - k] > moved.middle ? all.GetLowParam() : all.GetHighParam();
    // The way back covers just the stretch between the feet of the ends, so that what a split has
    // cut off is not counted as deformation.
    const Farthest lost = FindFarthest(curve_, edited, ends[0], ends[1], moved.distance);
    const bool isLost = lost.distance > moved.distance;
    // Both candidates for worst_ are parameters of the edited curve: the place itself on the way
    // there, the foot on the way back.
    deformation_ = isLost ? lost.distance : moved.distance, worst_ = isLost ? lost.foot : moved.at;
    GetFactory()->Remove(edited);
    edit_->isDeformed = false;
  }

  // The input, not altered here. It is the reference for Measure and supplies the surface for a
  // curve on a surface.
  const VekCurve* curve_;
  std::unique_ptr<Editing> edit_;  // null when the input cannot be edited
  Edit next_, done_;               // by runs
  // status_ is what GetStatus returns and what refused requests answer; info_ is the outcome of
  // the last edit.
  Info status_ = VekNurbsToolsOk, info_ = VekNurbsToolsOk;
  VekCurve* result_ = nullptr;
  double deformation_ = 0, worst_ = 0;
};

}  // namespace

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekNurbsCurveToolkit(VekOzmStream& stream, short, short version) {
  VekSoftwareConfiguration* const configuration = VekFrFStreamUtil::ReadSoftwareConfiguration(stream);
  VekPackedInput input(stream, configuration);
  // A record must hold exactly one curve, the input, together with a container to work in.
  if (VekReportIf(!input.factory || input.pack.GetNumberOfCurves() != 1)) return nullptr;
  VekFrFStreamUtil reader;
  if (input.scale) reader.ForceScaleRatio(input.GetRatio());
  VekFrFNurbsMultiForm* form = nullptr;
  reader.ReadFrFNurbsMultiForm(stream, form);
  // Frees the form on every way out, which is possible because Take copies it.
  const std::unique_ptr<VekFrFNurbsMultiForm> owned(form);
  auto op = std::make_unique<VekNurbsCurveToolsImp>(input.factory, configuration, input.pack.GetCurve());
  // The constructor's status is checked before Take and ReadEdit, which use the editing object
  // without a test.
  if (!form || IsFatal(op->GetStatus())) return nullptr;
  op->Take(*form);
  // Records below version 2 end after the form, so there the settings stay as the constructor made
  // them and no edit is pending.
  if (version >= kHasEdits) op->ReadEdit(stream, reader.GetScaleRatio());
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekNurbsCurveToolkit", &VekLoadVekNurbsCurveToolkit);

// Gives back an object even for an input that cannot be edited; the caller learns of it from
// GetStatus.
VekNurbsCurveTools* VekCreateNurbsCurveTools(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekCurve* curve) {
  return new VekNurbsCurveToolsImp(factory, configuration, curve);
}

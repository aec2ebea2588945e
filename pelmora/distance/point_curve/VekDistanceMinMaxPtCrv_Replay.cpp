// The dumps of the optima of a distance from a point to a curve, and their record.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinMaxPtCrv.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// Writes the inputs and results of the operator to a stream, rebuilds an operator from such
// inputs, and compares or prints results. The streams carry values in a fixed order, so WriteInput
// and the loader must change together, and so must WriteOutput and Record. ValidateOutput and the
// stream version of DumpOutput both start by reading a Record. Whether a multi-form or a curve is
// present decides which values follow, on both sides.
const VekString* VekDistanceMinMaxPtCrv::GetOperatorId() { return VekIdOf<"VekDistanceMinMaxPtCrv">(); }

// --- Record

struct VekDistanceMinMaxPtCrv::Record {
  int mode = 0;
  uchar isFound = 0, isMultiForm = 0;
  std::vector<Solution> solutions;

  // Reads in the order of WriteOutput. The curve is needed to read parameters, and the scale
  // manager found for the operator goes along with each scaled value.
  Record(const VekOzmOperator* op, VekOzmStream& stream, const VekCurve* curve) {
    ScaleManager* const manager = ScaleManager::GetScaleManager(op);
    stream.ReadLong(mode, "OptMode");
    stream.ReadBoolean(isFound, "_IsSolution");
    stream.ReadBoolean(isMultiForm, "IsMultiForm");
    const int count = stream.Read<int>();
    for (int i = 0; i < count; ++i) {
      Solution one;
      ScaleManager::ReadDouble(manager, stream, 1, one.distance);
      if (isMultiForm) {
        ScaleManager::ReadDouble(manager, stream, 1, one.value);
      } else {
        ScaleManager::ReadCrvParam(manager, stream, curve, one.param);
        // The number is copied from the parameter, so that comparing and printing can use `value`
        // with or without a multi-form.
        one.value = one.param.GetParam();
      }
      stream.ReadLong(one.nature);
      ScaleManager::ReadPoint(manager, stream, one.point, "PointOnCurve");
      solutions.push_back(one);
    }
  }
};

// Control points are numbered from 1 and poles from 0: with n = 3, numbers 1 to 3 fill poles 0 to
// 2. Weights are always collected but passed on only for a rational form.
static VekGeometry* CreateCurve(VekGeoFactory* factory, const VekMathNurbsMultiForm& form) {
  const int n = form.GetNumberOfCPs();
  VekMathSetOfPoints poles(n);
  std::vector<double> weights;
  for (int i = 0; i < n; ++i) {
    form.GetOneControlPoint(i + 1, 1, poles[i]);
    weights.push_back(form.GetOneWeight(i + 1, 1));
  }
  return factory->CreateNurbsCurve(*form.GetKnotVector(), form.IsRational(), poles,
                                   form.IsRational() ? weights.data() : nullptr);
}

void VekDistanceMinMaxPtCrv::WriteInput(VekOzmStream& stream) {
  stream.WriteShort(1, "iVersion");
  stream.WriteLong(static_cast<int>(mode_), "OptMode");
  stream.WritePoint(point_, "_Pt");
  stream.WriteBoolean(multiForm_ != nullptr, "IsMultiForm");
  // The stream call takes a pointer to a non-const geometry, hence the cast.
  VekGeometry* curve = const_cast<VekCurve*>(curve_.Get());
  if (multiForm_) {
    stream.WriteLong(multiForm_->GetNumberOfForms(), "FormNb");
    // A multi-form is written as a curve built from it, because the loader makes its form from a
    // curve again. Each call creates another curve in the factory.
    if (GetFactory()) curve = CreateCurve(GetFactory(), *multiForm_);
  }
  stream.WriteGeometryZ9(&curve, 1, "_Crv");
  // The loader reads limits under the same condition; writing them for a multi-form would shift
  // all that follows.
  if (!multiForm_) {
    stream.WriteCrvParam(low_, curve_, "_StartParam");
    stream.WriteCrvParam(high_, curve_, "_EndParam");
  }
  stream.WriteLong(static_cast<int>(initMode_), "InitMode");
  if (initMode_ == 1) stream.WriteCrvParam(start_, curve_, "_Param");
  stream.WriteDouble(maxSquareDistance_, "_MaxSqrDist");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

// Returns null when the geometry is absent or no curve, or when a multi-form comes without a
// replay context.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDistanceMinMaxPtCrv(VekOzmStream& stream, short, short) {
  int forms = 0;
  VekMathPoint point;
  stream.Read<short>();  // the version, which nothing depends on
  const int mode = stream.Read<int>();
  stream.ReadPoint(point, "_Pt");
  const bool isMultiForm = stream.Read<bool>();
  if (isMultiForm) stream.ReadLong(forms, "FormNb");
  VekScaledInput input(stream, "_Crv", "VekDistanceMinMaxPtCrv");
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekCurve::kType) ||
                  (isMultiForm && !stream.GetReplayContext())))
    return nullptr;
  ScaleManager* const scale = input.scale.get();
  // The point precedes the curve in the stream, and the scale is known only once the curve is
  // read. So the point is scaled afterwards, while later values are scaled as they are read.
  if (scale) scale->ScalePoint(point);
  const auto* curve = VekReadAs<VekCurve>(input.geometry);

  VekCrvParam low, high, start;
  double maxSquareDistance = 0;
  if (!isMultiForm) {
    ScaleManager::ReadCrvParam(scale, stream, curve, low, nullptr, "_StartParam");
    ScaleManager::ReadCrvParam(scale, stream, curve, high, nullptr, "_EndParam");
  }
  const int initMode = stream.Read<int>();
  // Present only for mode 1, as in WriteInput; otherwise `start` keeps its default and is not
  // used.
  if (initMode == 1) ScaleManager::ReadCrvParam(scale, stream, curve, start, nullptr, "Param");
  ScaleManager::ReadDouble(scale, stream, 2, maxSquareDistance, "_MaxSqrDist");
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);

  std::unique_ptr<VekDistanceMinMaxPtCrv> op;
  if (isMultiForm) {
    auto* const form = new VekFrFNurbsMultiForm(curve, nullptr, input.factory->GetToleranceObject());
    // The form is made here with new and registered with the context, which is why the check above
    // demands one.
    stream.GetReplayContext()->AddToolsToDelete(form);
    op = std::make_unique<VekDistanceMinMaxPtCrv>(input.factory, configuration, point, form,
                                                  static_cast<unsigned>(mode));
  } else {
    op = std::make_unique<VekDistanceMinMaxPtCrv>(input.factory, configuration, point, curve,
                                                  VekCrvLimits(low, high, 1), static_cast<unsigned>(mode));
  }
  if (initMode == 1) op->SetPointWithInit(point, start);
  op->SetMaxSqrDist(maxSquareDistance);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekDistanceMinMaxPtCrv", &VekLoadVekDistanceMinMaxPtCrv, 1);

void VekDistanceMinMaxPtCrv::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(static_cast<int>(mode_), "OptMode");
  stream.WriteBoolean(isSolution_, "_IsSolution");
  stream.WriteBoolean(multiForm_ != nullptr, "IsMultiForm");
  stream.WriteLong(static_cast<int>(solutions_.size()), "SolNb");
  for (const Solution& one : solutions_) {
    stream.WriteDouble(one.distance);
    if (multiForm_)
      stream.WriteDouble(one.value);
    else
      stream.WriteCrvParam(one.param, curve_);
    stream.WriteLong(one.nature);
    // The place comes from GetPlace rather than from the stored point, as in ValidateOutput and
    // DumpOutput.
    stream.WritePoint(GetPlace(one), "PointOnCurve");
  }
}

// Returns 1 for agreement and 0 at the first difference, which it prints. Solutions are compared
// by position, so their order matters too.
uchar VekDistanceMinMaxPtCrv::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (VekReportIf(!GetFactory())) return 0;
  // With a scale manager and a closed configuration the result is accepted before anything is read
  // from the stream.
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  const Record recorded(this, stream, curve_);
  // Equal counts are also what allows the loop below to index both lists together.
  if (static_cast<bool>(recorded.isFound) != isSolution_ || recorded.solutions.size() != solutions_.size()) {
    out << "The solution number is different from the reference\n";
    return 0;
  }
  const double resolution = GetFactory()->GetResolution();
  for (size_t i = 0; i < solutions_.size(); ++i) {
    const Solution &old = recorded.solutions[i], &own = solutions_[i];
    // The separator is empty before the first value and becomes the middle phrase after it. For i
    // = 0, values 2 and 3 give "The 1th extremum  (2) is different from the reference (3)".
    const auto tell = [&](const char* what, const auto&... values) {
      out << "The " << what << static_cast<int>(i + 1) << "th extremum  (";
      const char* between = "";
      ((out << between << values, between = ") is different from the reference ("), ...);
      out << ")\n";
      return uchar(0);
    };
    // Written as a negated <= so that a NaN counts as a difference; a plain > would let it pass.
    if (!(std::fabs(old.distance - own.distance) <= resolution)) return tell("", own.distance, old.distance);
    if (!(std::fabs(old.value - own.value) <= resolution)) return tell("localization of the ", own.value, old.value);
    if (old.nature != own.nature) return tell("nature of the ", own.nature, old.nature);
    if (const double apart = old.point.DistanceTo(GetPlace(own)); !(apart <= resolution))
      return tell("geometric localization of the ", own.value, old.value);
  }
  return 1;
}

// --- Dumps

void VekDistanceMinMaxPtCrv::Dump(VekOzmOutput& out) {
  static const char* const titles[] = {"Global Minimisation", "Global Maximisation", "Local Minimisation",
                                       "Local Maximisation", "Local Extrema"};
  // The mode is the index into the titles, so their order must follow the enumeration.
  if (mode_ <= LocalExtrema) out << "\n" << titles[mode_] << " of the distance between :\n";
  out << "Input Point : (" << point_.GetX() << ", " << point_.GetY() << ", " << point_.GetZ() << ")\n";
  if (multiForm_)
    out << "Input  MFNurbs\nLimits :Low : " << startKnot_ << " ; High : " << endKnot_ << "\n";
  else if (curve_)
    out << "Input curve : " << curve_->IsA() << " (Tag : " << curve_->GetPersistentTag()
        << ")\nCrvLimits :Low : " << low_.GetParam() << " ; High : " << high_.GetParam() << "\n";
  if (mode_ != GlobalMinimum) return;
  out << "Initial Mode : " << initMode_;
  if (initMode_ == 1) out << " with as init param :  " << start_.GetParam();
  out << "\n";
}

void VekDistanceMinMaxPtCrv::TellSolutions(VekOzmOutput& out, unsigned mode,
                                           const std::vector<Solution>& solutions) const {
  static const char* const titles[] = {"Minimum Distance :", "Maximum Distance :", "Local Minima of the distance :",
                                       "Local Maximisation of the distance :", "Local Extrema of the distance :"};
  static const char* const names[] = {
      "- Global Minimum = ", "- Local Minimum = ", "- Local Maximum = ", "- Global Maximum = "};
  if (mode <= LocalExtrema) out << "\n" << titles[mode] << "\n";
  if (solutions.empty()) out << "none\n";
  int rank = 0;
  for (const Solution& one : solutions) {
    ++rank;
    // The rank has already advanced, so numbers remain positions in the list: if the second of
    // three is skipped, 1 and 3 are printed. The test also keeps nature - 1 inside `names`.
    if (one.nature < IsGlobalMinimum || one.nature > IsGlobalMaximum) continue;
    out << rank << names[one.nature - 1] << one.distance << " in " << one.value << "  (Pt : (" << one.point.GetX()
        << ", " << one.point.GetY() << ", " << one.point.GetZ() << "))\n";
  }
}

void VekDistanceMinMaxPtCrv::DumpOutput(VekOzmOutput& out) {
  // Works on a copy: the places are filled in for printing while solutions_ stays as it was.
  std::vector<Solution> solutions = solutions_;
  for (Solution& one : solutions) one.point = GetPlace(one);
  TellSolutions(out, mode_, solutions);
}

void VekDistanceMinMaxPtCrv::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const Record recorded(this, stream, curve_);
  // A negative recorded mode turns into a large unsigned one, and TellSolutions then leaves out
  // the title.
  TellSolutions(out, static_cast<unsigned>(recorded.mode), recorded.solutions);
}

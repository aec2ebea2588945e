/*
 * Makes a run of VekBreakPCurveImport recordable: it writes the input and the pieces to a stream,
 * rebuilds a job from such a record, and compares a new run with the recorded pieces. Live use
 * only refers to a job owned elsewhere, whereas Read creates a job and a curve that the operator
 * then owns. The loader at the end registers Read under the operator's name.
 */
#include "VekBreakPCurveImportOpe.h"

#include "VekFrFNurbsMultiForm.h"
#include "VekFrFStreamUtil.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekUnicodeString.h"
#include "pelmora/approximation/VekBreakPCurveImport.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

static constexpr char kId[] = "VekBreakPCurveImport";

VekBreakPCurveImportOpe::~VekBreakPCurveImportOpe() = default;

const VekString* VekBreakPCurveImportOpe::GetOperatorId() {
  static const VekString id(kId);
  return &id;
}
VekSoftwareConfiguration* VekBreakPCurveImportOpe::GetSoftwareConfiguration() const {
  return job_.configuration_.Get();
}
// Cut and not Run, since Run would start another operator while recording is armed.
int VekBreakPCurveImportOpe::RunOperator() { return job_.Cut(); }

void VekBreakPCurveImportOpe::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  constexpr const char* kNames[] = {"U ", "V "};
  for (int k = 0; k < 2; ++k)
    if (const auto& period = job_.periods_[k])
      out << "Surlimits " << kNames[k] << period->low << " , " << period->high << "\n";
  for (int k = 0; k < 2; ++k) {
    out << "NB break " << kNames[k] << static_cast<int>(job_.knots_[k].size()) << "\n";
    for (const double knot : job_.knots_[k]) out << "  #  " << knot << "\n";
  }
}

// Read takes these values in exactly this order, so both must change together.
void VekBreakPCurveImportOpe::WriteInput(VekOzmStream& stream) {
  stream.WriteDouble(job_.tolerance_->Scale());
  VekFrFStreamUtil::WriteSoftwareConfiguration(stream, job_.configuration_.Get());
  VekFrFStreamUtil().WriteFrFNurbsMultiForm(stream, 0, job_.curve_);
  for (int k = 0; k < 2; ++k) {
    stream.WriteLong(static_cast<int>(job_.knots_[k].size()));
    for (const double knot : job_.knots_[k]) stream.WriteDouble(knot);
    // The flag tells Read whether two limits follow.
    stream.WriteBoolean(job_.periods_[k].has_value());
    if (!job_.periods_[k]) continue;
    stream.WriteDouble(job_.periods_[k]->low);
    stream.WriteDouble(job_.periods_[k]->high);
  }
}

VekOzmOperator* VekBreakPCurveImportOpe::Read(VekOzmStream& stream) {
  const double recorded = stream.Read<double>();
  VekGeoQBRScaleManager* manager = nullptr;
  VekGeoQBRScaleManager::GetScaleManager(recorded, VekUnicodeString(kId), manager);
  // Frees the manager if the record turns out to hold no curve.
  std::unique_ptr<VekGeoQBRScaleManager> scale(manager);
  VekFrFStreamUtil reader;
  if (scale) reader.ForceScaleRatio(scale->GetScaleRatio());
  VekSoftwareConfiguration* const configuration = VekFrFStreamUtil::ReadSoftwareConfiguration(stream);
  VekFrFNurbsMultiForm* read = nullptr;
  reader.ReadFrFNurbsMultiForm(stream, read);
  std::unique_ptr<VekFrFNurbsMultiForm> curve(read);
  if (!curve) return nullptr;
  // Knots and limits lie in the same plane as the curve, so they go through the same scale
  // manager.
  const auto readLength = [&] { return VekGeoQBRScaleManager::ReadDouble(manager, stream, 1); };
  // The job keeps the address of this tolerance, so a local copy would not do.
  const VekTolerance& tolerance = *GetIsolatedScaledVekTolerance(
      scale ? scale->GetCurrScaleCategory() : VekTolerance::ConvertScaleToScaleCategory(recorded));
  // Starts without knots. The loop below fills knots and periods in directly.
  auto job = std::make_unique<VekBreakPCurveImport>(configuration, curve.get(), 0, nullptr, 0, nullptr, tolerance);
  for (int k = 0; k < 2; ++k) {
    for (int left = stream.ReadCount(sizeof(double)); left > 0; --left) job->knots_[k].push_back(readLength());
    const bool isClosed = stream.Read<bool>();
    if (!isClosed) continue;
    const double low = readLength(), high = readLength();
    job->periods_[k] = VekBreakPCurveImport::Period{low, high};
  }
  // The operator refers to the job itself, which stays where it is when its pointer moves to
  // ownedJob_. The job borrows the curve and is declared after it there, so it is destroyed first.
  auto* const op = new VekBreakPCurveImportOpe(*job);
  op->ownedCurve_ = std::move(curve);
  op->ownedJob_ = std::move(job);
  // Attached to the operator so that ValidateOutput can scale the recorded pieces in the same way.
  VekGeoQBRScaleManager::SetScaleManager(op, scale.release());
  return op;
}

// For each piece its patch comes before its curve, as ValidateOutput expects.
void VekBreakPCurveImportOpe::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(static_cast<int>(job_.pieces_.size()));
  for (size_t i = 0; i < job_.pieces_.size(); ++i) {
    stream.WriteLong(job_.regions_[i]);
    VekFrFStreamUtil().WriteFrFNurbsMultiForm(stream, 0, job_.pieces_[i].get());
  }
}

void VekBreakPCurveImportOpe::DumpOutput(VekOzmOutput& out) {
  out << "Pieces : " << static_cast<int>(job_.pieces_.size()) << "\n";
}

// Returns 1 if the number of pieces, their patches and their numbers of control points agree and
// each point lies within Epsg of the recorded one. The first difference ends the comparison.
uchar VekBreakPCurveImportOpe::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekFrFStreamUtil reader;
  if (const VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this))
    reader.ForceScaleRatio(scale->GetScaleRatio());
  const double tolerance = job_.tolerance_->Epsg();
  const int count = stream.ReadCount(sizeof(int));
  bool isSame = count == static_cast<int>(job_.pieces_.size());
  for (int i = 0; i < count && isSame; ++i) {
    const int region = stream.Read<int>();
    VekFrFNurbsMultiForm* read = nullptr;
    reader.ReadFrFNurbsMultiForm(stream, read);
    const std::unique_ptr<VekFrFNurbsMultiForm> piece(read);
    const VekFrFNurbsMultiForm& present = *job_.pieces_[i];
    // The counts are compared before the points, so the loop below cannot run past the recorded
    // ones.
    isSame = piece && region == job_.regions_[i] && piece->GetNumberOfCPs() == present.GetNumberOfCPs();
    for (int k = 0; isSame && k < present.GetNumberOfCPs(); ++k)
      isSame = piece->GetControlPoints()[k].DistanceTo(present.GetControlPoints()[k]) < tolerance;
  }
  if (!isSame) out << "The curve was cut in another way\n";
  return isSame;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekBreakPCurveImport(VekOzmStream& stream, short, short) {
  return VekBreakPCurveImportOpe::Read(stream);
}
static const VekReplayLoader loader(kId, &VekLoadVekBreakPCurveImport, 1);

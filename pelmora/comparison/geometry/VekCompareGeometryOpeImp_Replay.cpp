// The record of a comparison of geometry.

#include "VekCompareContext.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPackedInput.h"
#include "VekPoint.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "pelmora/comparison/VekCompareGeometryOpeImp.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasAllSums = 2, kHasOptions = 3, kNewest = 3 };

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

// A null geometry, or one that is not a point, curve or surface, is left out of the pack with a
// call of VekOzmnull, and the loader refuses a pack without two geometries. First and second keep
// their order.
void VekCompareGeometryOpeImp::WriteInput(VekOzmStream& stream) {
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  for (const VekGeometry* geometry : {GetFirstGeometry(), GetSecondGeometry()}) {
    if (geometry && geometry->IsATypeOf(VekPoint::kType))
      pack.AddPoint(static_cast<const VekPoint*>(geometry));
    else if (geometry && geometry->IsATypeOf(VekCurve::kType))
      pack.AddCurve(static_cast<const VekCurve*>(geometry));
    else if (geometry && geometry->IsATypeOf(VekSurface::kType))
      pack.AddSurface(static_cast<const VekSurface*>(geometry));
    else
      VekOzmnull();
  }
  pack.Stream(stream);
  if (GetContext()) GetContext()->Stream(stream);
  // The loader reads the options back in this order, as options[0] to options[4].
  for (const bool option : {GetCheckCurrentLimits(), GetCheckCircleMaxLimits(), GetCheckExtrapolatedGeometry(),
                            GetCheckMaximumLimits(), GetStoreSameComparedGeometries()})
    stream.WriteBoolean(option);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCompareGeometryOpe(VekOzmStream& stream, short, short version) {
  VekPackedInput input(stream, nullptr);
  const VekGeometry* geometry[2] = {nullptr, nullptr};
  // Both must be of one kind. With two curves each pass takes the next curve; with a point and a
  // curve the total is also 2, but no single count is, so both pointers stay null and the record
  // is refused.
  if (input.pack.GetNumberOfGeometry() == 2)
    for (const VekGeometry*& one : geometry) {
      if (input.pack.GetNumberOfPoints() == 2) one = input.pack.GetPoint();
      if (input.pack.GetNumberOfCurves() == 2) one = input.pack.GetCurve();
      if (input.pack.GetNumberOfSurfaces() == 2) one = input.pack.GetSurface();
    }
  if (VekReportIf(!geometry[0] || !geometry[1])) return nullptr;
  constexpr double kEveryBit = 1e-38;
  auto context = std::make_unique<VekCompareContext>(nullptr, kEveryBit);
  context->UnStream(input.factory, stream);
  // On a scaled replay the tolerance must follow the geometry: 0.001 with a ratio of 10 becomes
  // 0.01. The old context is read before the assignment destroys it.
  if (input.scale)
    context =
        std::make_unique<VekCompareContext>(context->GetConfiguration(), context->GetTolerance() * input.GetRatio());
  // Takes over the context, which would otherwise end with this function.
  auto op = std::make_unique<VekCompareGeometryOpeImp>(input.factory, std::move(context));
  op->SetGeometries(geometry[0], geometry[1]);
  // Older records have no options, so the comparer keeps the settings it was made with.
  if (version >= kHasOptions) {
    uchar options[5] = {};
    for (uchar& option : options) stream.ReadBoolean(option);
    op->SetCheckCurrentLimits(options[0]);
    op->SetCheckCircleMaxLimits(options[1]);
    op->SetCheckExtrapolatedGeometry(options[2]);
    op->SetCheckMaximumLimits(options[3]);
    op->SetStoreSameComparedGeometries(options[4]);
  }
  return input.HandOver(std::move(op));
}
// The name is the one that GetOperatorId gives.
static const VekReplayLoader loader("VekCompareGeometryOpe", &VekLoadVekCompareGeometryOpe, kNewest);

void VekCompareGeometryOpeImp::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(static_cast<int>(GetOutcome()));
  VekRawCollint sums;
  // Without a comparer, or when the sums cannot be had, a count of 0 is written rather than a
  // partial list.
  if (!comparer_ || !comparer_->GetCheckSum(GetFactory(), sums)) sums.RemoveAll();
  stream.WriteLong(sums.Size());
  for (const int sum : sums) stream.WriteLong(sum);
}

bool VekCompareGeometryOpeImp::CompareCheckSums(const VekRawCollint& a, const VekRawCollint& b) {
  // Comes first because the loop runs by the size of a and could read past the end of a shorter b.
  if (a.Size() != b.Size()) return false;
  for (int i = 1; i < a.Size(); ++i)
    if (a[i] != b[i]) return false;
  return true;
}

uchar VekCompareGeometryOpeImp::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const int outcome = stream.Read<int>();
  const int present = static_cast<int>(GetOutcome());
  // A different outcome does not end the method, so the rest of the record is still read.
  bool isValid = outcome == present;
  if (isValid)
    out << " The outcomes are identical.\n";
  else
    out << " ERROR: The outcomes are not identical.  Old result: " << outcome << ", new result: " << present << ".\n";
  VekRawCollint recorded, sums;
  const int count = stream.Read<int>();
  for (int i = 0; i < count; ++i) recorded.Append(stream.Read<int>());
  // Version 1 has two sums fewer. Zeros take their places, or the lengths would differ and the
  // comparison would fail at once.
  if (version < kHasAllSums) recorded.Append(0), recorded.Append(0);
  if (ScaleManager::GetScaleManager(this)) return isValid;  // copies have tags of their own
  if (comparer_) comparer_->GetCheckSum(GetFactory(), sums);
  if (CompareCheckSums(recorded, sums)) {
    out << " The check-sum values for the cache are identical.\n";
    return isValid;
  }
  const auto write = [&out](const VekRawCollint& list) {
    for (const int sum : list) out << sum << " ";
  };
  out << " ERROR: The check-sum values for the cache are not identical.  Old result: ";
  write(recorded);
  out << ", new result: ";
  write(sums);
  out << ".\n";
  return 0;
}

void VekCompareGeometryOpeImp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  VekOzmOperator::DumpOutput(stream, out, version);
  constexpr const char* kTexts[] = {
      "The result of the compare-geometry operation is unknown.",
      "The two geometric entities are the same.",
      "The two geometric entities are different.",
      "The two geometric entities are similar, but the second is an extrapolated form of the first.",
      "The two geometric entities are similar, but the first is an extrapolated form of the second.",
      "Not all of the compare-geometry operation has been implemented.",
      "An error occured during the compare-geometry operation."};
  // A recorded number can be anything, so its range is tested before it picks a text: 0 to 6 have
  // one, -1 or 7 get the fallback. The sums that follow it in the record are not read.
  const int outcome = stream.Read<int>();
  out << (outcome >= 0 && outcome < static_cast<int>(std::size(kTexts))
              ? kTexts[outcome]
              : "Unrecognised result for the compare-geometry operation.")
      << "\n";
}

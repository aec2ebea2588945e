/*
 * Keeps the two numbers and the type that define a chamfer, and carries them through a record and
 * back. The type tells which of the numbers are lengths, so on loading it decides what is scaled.
 * Items added by later versions are read only from records that have them.
 */
#include "pelmora/blend/VekChamferTool.h"

#include "VekIdOf.h"
#include "VekToolRecord.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasScale = 1, kHasBadShape = 2, kHasApproximation = 3, kNewest = 3 };

}  // namespace

VekChamferTool::VekChamferTool() : VekConnectTool(nullptr) {}

VekChamferTool::VekChamferTool(VekSoftwareConfiguration* configuration, double first, double second, int type)
    : VekConnectTool(configuration), type_(type), first_(first), second_(second) {}

// The curve is not used: the tool is the same as one made with type VekChamferD1D2ToolType.
VekChamferTool::VekChamferTool(VekSoftwareConfiguration* configuration, double first, double second, VekCurve*)
    : VekChamferTool(configuration, first, second, VekChamferD1D2ToolType) {}

VekChamferTool::~VekChamferTool() = default;

VEK_CLASS_RECORD(VekChamferTool, VekConnectTool)

int VekChamferTool::GetCutterDimension(CutterType type) const {
  return type == CutterSurSur ? 10 : type == CutterCrvCrv ? 9 : 0;
}

const VekString* VekChamferTool::GetOperatorId() { return VekIdOf<"VekChamferTool">(); }

// The loader reads in this same order, so a new item belongs at the end, with a version of its
// own.
void VekChamferTool::WriteInput(VekOzmStream& stream) {
  WriteScaleInfo(stream);
  stream.WriteDouble(first_);
  stream.WriteDouble(second_);
  stream.WriteLong(type_);
  stream.WriteBoolean(hasBadShape_);
  stream.WriteBoolean(isApproximated_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekChamferTool(VekOzmStream& stream, short, short version) {
  VekToolNumbers record(stream, version >= kHasScale);
  // Read as plain numbers, because the type that tells whether they are lengths comes only after
  // them.
  double first = record.ReadNumber(), second = record.ReadNumber();
  const int type = stream.Read<int>();
  if (const VekGeoQBRScaleManager* const manager = record.GetManager()) switch (type) {
      case VekChamferD1D2ToolType:
      case VekChamferApproxD1D2ToolType:
        // Here both numbers are scaled, the first by falling through. The next group scales only
        // the first, and VekHoldCurveChamferA1ToolType neither.
        manager->ScaleDouble(second);
        [[fallthrough]];
      case VekChamferD1A1ToolType:
      case VekChamferDA1ToolType:
      case VekHoldCurveChamferD2ToolType:
      case VekHoldCurveChamferGenericD2ToolType:
      case VekHoldCurveChamferApproxD2ToolType:
        manager->ScaleDouble(first);
        break;
      case VekHoldCurveChamferA1ToolType:
        break;
      default:
        return nullptr;
    }
  // These values stand for older records: one of version 2 has the first flag but not the second.
  uchar hasBadShape = 0, isApproximated = 0;
  if (version >= kHasBadShape) stream.ReadBoolean(hasBadShape);
  if (version >= kHasApproximation) stream.ReadBoolean(isApproximated);
  auto* const tool = record.Finish(new VekChamferTool(nullptr, first, second, type));
  tool->SetBadShapeStaus(hasBadShape != 0);
  if (isApproximated) tool->SetApproxChamferMode();
  return tool;
}
static const VekReplayLoader loader("VekChamferTool", &VekLoadVekChamferTool, kNewest);

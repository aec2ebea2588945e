/*
 * Decides whether replay records are kept and writes the banner that describes an operator during
 * a replay. Both ActivateOzmReplay overloads check the shared debug state first and then look for
 * a match, one by operator name and the other by geometry tag. Both Dump_OzmReplay_OperatorInfo
 * overloads end in WriteBanner and differ in the word they put in its title.
 */
#include <algorithm>

#include "VekExtGeoOperator.h"
#include "VekGeoFactory.h"
#include "VekGeoOpDebugState.h"
#include "VekGeometry.h"
#include "VekOzmReplayRecord.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/framework/VekGeoOperator.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

namespace {

// Calls the Dump of the base class, which writes the name of the operator.
void WriteBanner(const char* kind, VekOzmOperator* op, VekOzmOutput& out, VekSoftwareConfiguration* config) {
  // Only the operator is required. A missing configuration or factory becomes a warning in the
  // text, and the rest of the banner is still written.
  if (!op) {
    out << "Operator is NULL\n";
    return;
  }
  // Reads the scale through the factory's tolerance object, so it must be called with a factory
  // that is not null.
  const auto scaleOf = [](const VekGeoFactory* factory) {
    return VekGeoOpDebug::StringFromDouble(factory->GetToleranceObject().Scale(), VekGeoOpDebug::_ScaleZero);
  };
  out << "========= " << kind << " Operator =========\n";
  op->VekOzmOperator::Dump(out);
  out << "\n";
  if (config)
    out << "  running at Ozm-level: " << GetOzmLevel(config, "VekGeoOpDebug::Dump_OzmReplay_OperatorInfo") << "\n";
  else
    out << "WARNING: running with NULL (operator) software configuration\n";
  // This looks at the operator's own configuration, while the test above looks at the one passed
  // in. Either can be missing without the other, so both warnings may appear.
  if (!op->GetSoftwareConfiguration())
    out << "WARNING: software config is not retrieved via GetSoftwareConfiguration\n";
  const VekGeoFactory* const factory = op->GetFactory();
  if (factory)
    out << "  running at scale: " << scaleOf(factory) << "\n";
  else
    out << " WARNING: running with NULL factory\n";

  const VekGeoQBRScaleManager* const manager = VekGeoQBRScaleManager::GetScaleManager(op);
  // The scaling lines are written in one of three ways: from the original factory if the manager
  // has one, as a warning if only the operator has a factory, and from the scales stored in the
  // manager if there is neither.
  if (manager && manager->ScalingRequired()) {
    if (const VekGeoFactory* const original = manager->GetOriginalFactory()) {
      out << "    replay is scaled from scale: " << scaleOf(original) << "\n";
    } else if (factory) {
      out << "WARNING: replay has no original factory\n";
    } else {
      const auto number = [](double scale) {
        return VekGeoOpDebug::StringFromDouble(scale, VekGeoOpDebug::_ScaleZero);
      };
      out << "    replay is running at scale:  " << number(manager->GetCurrScale()) << "\n";
      out << "    replay is scaled from scale: " << number(manager->GetOrigScale()) << "\n";
    }
  }
  out << "\n========= " << VekGeoOpDebug::StringFromOperatorID(op) << " =========\n\n";
}

}  // namespace

void VekGeoOpDebug::ActivateOzmReplay(const char* name) {
  const State& state = *Require()->state_;
  if (state.isHidden || !state.switches.capturesReplays) return;
  const std::vector<std::string>& types = state.switches.replayTypes;
  // A null name is tested before the search, since comparing it with a std::string would be
  // undefined. An empty list of types matches nothing.
  if (name && std::find(types.begin(), types.end(), name) != types.end()) VekOzmReplayRecord::ForceKeepWritingRecord(0);
}

void VekGeoOpDebug::ActivateOzmReplay(const VekGeometry* geometry) {
  const State& state = *Require()->state_;
  // The geometry is tested last but still ahead of the tag lookup below, which reads from it.
  if (state.isHidden || !state.switches.capturesReplays || !geometry) return;
  const std::vector<int>& tags = state.switches.replayTags;
  // The tag is cast to int because the switches hold the wanted tags as int.
  if (std::find(tags.begin(), tags.end(), static_cast<int>(geometry->GetPersistentTag())) != tags.end())
    VekOzmReplayRecord::ForceKeepWritingRecord(0);
}

bool VekGeoOpDebug::IsUnderOzmReplay(VekOzmOperator* op) {
  // An operator counts as replayed only if it has an extension and that extension reports a
  // replay. Null gives false.
  const VekExtGeoOperator* const extension = op ? op->RequireExtensible() : nullptr;
  return extension && extension->GetReplay();
}

void VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(VekOzmOperator* op, VekOzmOutput& out,
                                                VekSoftwareConfiguration* config) {
  WriteBanner("Ozm", op, out, config);
}

void VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(VekGeoOperator* op, VekOzmOutput& out,
                                                VekSoftwareConfiguration* config) {
  WriteBanner("Geo", op, out, config);
}

#include "VekG1DeformationFlags.h"

#include <iterator>

namespace {

const char* const kWeeks[] = {
    "NotActivated",    "Year2022_Week22", "Year2022_Week34", "Year2022_Week38", "Year2022_Week40",
    "Year2022_Week42", "Year2023_Week08", "Year2023_Week09", "WeekEnd",
};
constexpr int kEnd = static_cast<int>(std::size(kWeeks)) - 1;  // one past the newest week

const Halvane_FlagData kFlags[] = {
    {"NoReconvergenceForInsertion", 4},
    {"ReturnDeformedInit", 2},
    {"AngleTolForSetback", 4},
    {"TighterAngleTolForSetback", 0},
    {"DeformFakeArcs", 4},
    {"ReconvergeHelpPoints", 2},
    {"CollapseNonPertinent", 3},
    {"TwistedIsNotInvalid", 4},
    {"ConvergeNextTangent", 4},
    {"UseFaceLimit", 5},
    {"ShortArcProtect", 5},
    {"ArcParamForScaleRatio", 5},
    {"Use3DAsRef", 0},
    {"DeformSecondDeriv", 7},
    {"EntangledNonPertinent", 6},
};

}  // namespace

VekG1DeformationFlags::VekG1DeformationFlags()
    : VekHalvaneVersioning("G1DEF", kFlags, static_cast<int>(std::size(kFlags))) {}

VekG1DeformationFlags& VekG1DeformationFlags::GetInstance() {
  static VekG1DeformationFlags set;
  return set;
}

void VekG1DeformationFlags::ForceCurrentWeek(int week) { DoForceCurrentWeek(week); }
void VekG1DeformationFlags::UpdateCurrentWeek() const { DoUpdateCurrentWeek(kEnd); }
VekUnicodeString VekG1DeformationFlags::GetWeekLabel(int index) const {
  return index >= 0 && index <= kEnd ? kWeeks[index] : "";
}

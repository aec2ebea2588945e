/*
 * Fixes at program start which civil behaviours are on: each has a default that a switch of its
 * own can turn, and IsActive looks up the result. The table is filled during static
 * initialisation, so a switch set later has no effect, and static initialisers of other sources
 * must not ask for a flag. The first question also prints the list if debug output is available.
 */
#include "pelmora/civil/VekCivilVersioning.h"

#include <array>
#include <atomic>
#include <string>

#include "VekOzmDebugAvailable.h"
#include "VekOzmOutput.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {

struct Decision {
  const char* name;
  bool isOn;  // unless a developer turns it
};
// In the order in which they are listed.
constexpr Decision kDecisions[] = {
    {"CheckInputs", true},
    {"CubicParabolaAngle", true},
    {"CubicParabolaLengthRecognition", true},
    {"CubicParabolaFuncXYofL", true},
    {"SineHalfWaveDimTan", true},
    {"SineHalfWaveDimTanTSCST", true},
    {"MaxDomain", true},
    {"IR818547", true},
    {"ParametersCSC", true},
    {"CivilCurvePosition", false},
    {"SineHalfWaveDimTanAngle", true},
    {"InitPWJ", true},
    {"SolverCSC", true},
    {"PerfCSC", true},
    {"PerfCSC_Solve", false},
    {"LengthCSC", false},
    {"NoEvaluatorOnPoint_TSC", false},
    {"IR894848", true},
    {"ThetaSpiralCheckInputsCSC", true},
    {"InitLengthPWJ", true},
    {"TSCST_RespectInputs", true},
    {"TSCST_CorrectR", true},
    {"TSCST_ConfusedEndPoints", true},
    {"MigrationCSC", false},
    {"MigrationCSC_FL", false},
    {"MigrationANGLE", true},
    {"ProtectPtPtDir", true},
    {"SolverInit", false},
    {"TSCST_FreeRadiusSelfIntersection", true},
};
constexpr size_t kCount = std::size(kDecisions);

std::array<unsigned char, kCount> ReadFlags() {
  std::array<unsigned char, kCount> flags;
  for (size_t i = 0; i < kCount; ++i) {
    const auto& [name, isOn] = kDecisions[i];
    // The switch is named for the change it makes: CIVIL_R48_CheckInputs_OFF turns off what is on,
    // CIVIL_R48_SolverInit turns on what is off.
    const std::string variable = std::string("CIVIL_R48_") + name + (isOn ? "_OFF" : "");
    // Just the value 1 turns the default; any other leaves it.
    flags[i] = isOn != (VekSwitchInteger(variable.c_str()) == 1);
  }
  return flags;
}
const std::array<unsigned char, kCount> flags = ReadFlags();

std::atomic<bool> printed{false};

}  // namespace

unsigned char VekCivilVersioning::IsActive(Flag flag) {
  // Catches an entry missing on one side, but not a different order. The flag is the index into
  // the table, so both lists must run alike.
  static_assert(kCount == kFlags);
  if (!printed.load(std::memory_order_relaxed)) [[unlikely]]
    PrintOneTime();
  return flags[flag];
}

void VekCivilVersioning::PrintOneTime() {
  // The exchange lets one thread through. It comes first, so that later calls skip this function
  // even when there is no debug output.
  if (printed.exchange(true) || !VekOzmDebugAvailable()) return;
  std::string list = "\n***************************\nCivil (internal) versioning\n";
  for (size_t i = 0; i < kCount; ++i)
    list += std::string("  Civil versioning flag: _R48_") + kDecisions[i].name + " is " +
            (flags[i] ? "active" : "inactive") + "\n";
  VekOzmOutput::GetOut() << list + "***************************\n\n";
}

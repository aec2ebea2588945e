// Records operators through the shared library, as a host would, and lets the replay tool run them again, at the
// recorded scale and at others.
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "../support/TemporaryFolder.h"
#include "VekEllipse.h"
#include "VekGeoFactory.h"
#include "VekMathPlane.h"
#include "VekOzmReplayRecord.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/mass/VekMassProperties1D.h"

// Measures one ellipse while recording is armed, then has the replay tool run the saved records in
// three shell commands. Recording must be armed before the operator is made and is disarmed before
// the files are counted, so the folder holds this one measurement. The exit code is the number of
// failed steps, 0 for success.
static void MeasureAnEllipse() {
  VekGeoFactory* factory = VekCreateOzmContainer();
  VekSoftwareConfiguration* configuration = VekCreateSoftwareConfiguration();
  const VekMathPlane plane(VekMathPoint(10, 0, 5), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  const VekCurve* const curve = factory->CreateEllipse(100, 40, plane, 0.2, 4);
  {
    // The inner block ends the operator's life before the configuration and the container it works
    // with are released.
    VekMassProperties1D measure(configuration, curve);
    measure.GetLength();
    const VekCrvParam param = measure.GetParamFromLength(curve->GetStartLimit(), 33);
    measure.GetLengthFromParams(param, curve->GetEndLimit());
    measure.GetCenterOfGravity(curve->GetStartLimit(), param);
  }
  VekSoftwareConfigurationRelease(configuration, nullptr);
  VekCloseOzmContainer(factory);
}

int main(int count, char** arguments) {
  if (count != 2) return 2;
  const TemporaryFolder folder;
  VekOzmReplayRecord::Arm(folder.path.c_str(), "VekMassProperties1D");
  MeasureAnEllipse();
  VekOzmReplayRecord::Arm(nullptr, nullptr);
  const size_t records = folder.Files().size();
  // Four calls on the operator, four records; another number counts as one failure, and the
  // replays run all the same.
  int failed = records != 4;
  for (const char* scale : {"", "0.01", "100"}) {
    // The star stands outside the quotes, so that the shell expands it to the records.
    const std::string command = "VekOzmDebug=1 OzmScaleValue=" + std::string(scale) + " '" + arguments[1] +
                                "' --batch '" + folder.path.string() + "'/*";
    if (std::system(command.c_str()) != 0) ++failed;
  }
  std::printf("%zu records, %d failures\n", records, failed);
  return failed;
}

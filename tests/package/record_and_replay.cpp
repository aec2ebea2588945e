// Records operators through the shared library, as a host would, and lets the replay tool run them again, at the
// recorded scale and at others.
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "VekEllipse.h"
#include "VekGeoFactory.h"
#include "VekMathPlane.h"
#include "VekOzmReplayRecord.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace fs = std::filesystem;

static void MeasureAnEllipse() {
  VekGeoFactory* factory = VekCreateOzmContainer();
  VekSoftwareConfiguration* configuration = VekCreateSoftwareConfiguration();
  const VekMathPlane plane(VekMathPoint(10, 0, 5), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  const VekCurve* const curve = factory->CreateEllipse(100, 40, plane, 0.2, 4);
  {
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
  const fs::path folder = fs::temp_directory_path() / ("record_and_replay_" + std::to_string(getpid()));
  fs::create_directory(folder);
  VekOzmReplayRecord::Arm(folder.c_str(), "VekMassProperties1D");
  MeasureAnEllipse();
  VekOzmReplayRecord::Arm(nullptr, nullptr);
  const auto records = std::distance(fs::directory_iterator(folder), fs::directory_iterator());
  int failed = records != 4;
  for (const char* scale : {"", "0.01", "100"}) {
    const std::string command = "VekOzmDebug=1 OzmScaleValue=" + std::string(scale) + " '" + arguments[1] +
                                "' --batch '" + folder.string() + "'/*";
    if (std::system(command.c_str()) != 0) ++failed;
  }
  fs::remove_all(folder);
  std::printf("%d records, %d failures\n", static_cast<int>(records), failed);
  return failed;
}

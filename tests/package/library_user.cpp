// A caller of the library that can be loaded and unloaded together with it.
#include <memory>

#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathPoint.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/framework/VekGeoMT_MultiThreadWrapper.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/mass/VekDynMassProperties1D.h"

namespace {
class Measure : public VekGeoMT_TaskWrapper {
 public:
  explicit Measure(VekCurve* curve) : curve_(curve) {}
  double length = 0;

 protected:
  VekBoolean CollectGeometry() override { return AddGeometry(curve_), 1; }
  VekBoolean DoWork() override {
    const std::unique_ptr<VekDynMassProperties1D> measure(VekDynCreateMassProperties1D(curve_));
    length = measure->GetLength();
    return 1;
  }
  VekBoolean DoAllocate() override { return 1; }
  VekBoolean DoTransfer() override { return 1; }
  VekBoolean DoFree() override { return 1; }

 private:
  VekCurve* curve_;
};
}  // namespace

// Geometry, operators in threads, an error, and the object that holds the developers' switches. Answers 0 when all went
// well.
extern "C" __attribute__((visibility("default"))) int UseLibrary() {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekLine* const line = factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(30, 40, 0));
  int wrong = 0;
  {
    VekGeoMT_MultiThreadWrapper runner(VekGeoMT_MultiThreadUsage::General, 2);
    for (int i = 0; i < 4; ++i) runner.AddTask(new Measure(line));
    runner.Run();
    for (runner.BeginningTask(); runner.NextTask();)
      wrong += !(static_cast<Measure*>(runner.GetTask())->length - 50 < 1e-9);
  }
  VekCloseOzmContainer(factory);
  try {
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Run", "GetLength");
  } catch (VekError::ThrowSmartPtr& caught) {
    wrong += caught->GetSourceLine() <= 0;
  }
  return wrong + (VekGeoOpDebug::GetGeoOpDebug() == nullptr);
}

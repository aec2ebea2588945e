// A caller of the library that can be loaded and unloaded together with it.
#include <cmath>
#include <memory>

#include "VekGeoFactory.h"
#include "VekIOzmDynMassProperties1D.h"
#include "VekIPGMGeometricOpeItfBldr1.h"
#include "VekLine.h"
#include "VekMathPoint.h"
#include "VekObjectModel.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/framework/VekGeoMT_MultiThreadWrapper.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/mass/VekDynMassProperties1D.h"

namespace {
// Measures one curve in a task and keeps the result in the task, to be read once the run is over.
// The curve is borrowed and must outlive the run.
class Measure : public VekGeoMT_TaskWrapper {
 public:
  explicit Measure(VekCurve* curve) : curve_(curve) {}
  double length = 0;

 protected:
  // The comma drops what AddGeometry returns, so the answer is 1 in either case.
  VekBoolean CollectGeometry() override { return AddGeometry(curve_), 1; }
  VekBoolean DoWork() override {
    // Each task creates its own operator, so tasks share the curve but no operator; the length is
    // copied out before the operator goes.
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

// Geometry, operators in threads, one that is known by its interface only, an error, and the object that holds the
// developers' switches. Answers 0 when all went well.
extern "C" __attribute__((visibility("default"))) int UseLibrary() {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  // The line is 50 long, as 30² + 40² = 2500; the measurements below are compared with that.
  VekLine* const line = factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(30, 40, 0));
  int wrong = 0;
  {
    // The block ends the runner before the container with the line is closed.
    VekGeoMT_MultiThreadWrapper runner(VekGeoMT_MultiThreadUsage::General, 2);
    for (int i = 0; i < 4; ++i) runner.AddTask(new Measure(line));
    runner.Run();
    for (runner.BeginningTask(); runner.NextTask();)
      wrong += !(static_cast<Measure*>(runner.GetTask())->length - 50 < 1e-9);
  }
  VekBaseUnknown* const builder = VekCreateInstance("VekOzmObjectBuilder", "VekIPGMGeometricOpeItfBldr1");
  // The cast is unchecked, so the interface named in the string above must be the one cast to.
  VekIOzmDynMassProperties1D* const measure =
      static_cast<VekIPGMGeometricOpeItfBldr1*>(builder)->DynCreatePublicMassProperties1D(line, nullptr);
  wrong += std::fabs(measure->GetLength() - 50) > 1e-9;
  // The sum is taken before the comparison, so this adds 1 at most, when either call returns a
  // count other than 0.
  wrong += measure->Release() + builder->Release() != 0;
  // Comes after the last use of the line, which the factory created.
  VekCloseOzmContainer(factory);
  try {
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Run", "GetLength");
  } catch (VekError::ThrowSmartPtr& caught) {
    wrong += caught->GetSourceLine() <= 0;
  }
  // One more is added when there is no debug object, so 0 means that no check has counted an
  // error.
  return wrong + (VekGeoOpDebug::GetGeoOpDebug() == nullptr);
}

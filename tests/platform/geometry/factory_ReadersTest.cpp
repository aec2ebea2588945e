/*
 * Puts the same questions to the same geometry from eight threads at once and expects identical
 * numbers. Interrogate turns the answers of one object into a list of doubles, and the test keeps
 * one list per thread and object. A barrier brings the threads together before each object, so
 * that they compete for its first answers. The comparison starts only after the threads have
 * ended, and the container is closed last.
 */
#include <gtest/gtest.h>

#include <barrier>
#include <thread>

#include "VekGeoFactory.h"
#include "VekMathBox.h"
#include "VekMathFunctionRN.h"
#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "factory_Scene.h"

namespace {

// What operators ask of an object beside its values: functions, boxes, places of points. Much of it is built at the
// first question.
std::vector<double> Interrogate(const VekGeometry* object) {
  std::vector<double> numbers = Sample(object);
  const auto putBox = [&](const VekMathBox& box) {
    double limits[6] = {};
    box.GetLimits(limits);
    numbers.insert(numbers.end(), limits, limits + 6);
  };
  VekMathBox box;
  // Every thread takes its own lock on the shared object and keeps it until the last question, so
  // locking is put under the same pressure.
  object->Lock();
  if (object->IsATypeOf(VekCurve::kType)) {
    const VekCurve* const curve = static_cast<const VekCurve*>(object);
    const double t = VekCrvParam(curve->GetStartLimit()).GetParam();
    const VekMathFunctionX *x, *y, *z;
    curve->GetEquation(x, y, z);
    for (const VekMathFunctionX* f : {x, y, z}) numbers.push_back(f->Eval(t));
    if (object->IsATypeOf(VekPCurve::kType)) {
      // The pointers x and y are reused here for the functions of U and V.
      static_cast<const VekPCurve*>(object)->GetEquationUV(x, y);
      for (const VekMathFunctionX* f : {x, y}) numbers.push_back(f->Eval(t));
    }
    curve->GetArcEquation(1, x, y, z);
    for (const VekMathFunctionX* f : {x, y, z}) numbers.push_back(f->Eval(0));
    curve->GetArcBox(1, box), putBox(box);
    curve->GetBoundingBox(box), putBox(box);
    VekCrvParam found;
    numbers.push_back(curve->InvertPoint(curve->EvalPoint(curve->GetStartLimit()), found));
    numbers.push_back(curve->IsClosed());
  } else if (object->IsATypeOf(VekSurface::kType)) {
    const VekSurface* const surface = static_cast<const VekSurface*>(object);
    VekSurParam middle, found;
    middle.SetParam(0.5, 0.5, surface->GetLimits());
    const VekMathFunctionXY *x, *y, *z;
    surface->GetEquation(x, y, z);
    for (const VekMathFunctionXY* f : {x, y, z}) numbers.push_back(f->Eval(middle.GetParamU(), middle.GetParamV()));
    surface->GetPatchEquation(1, 1, x, y, z);
    for (const VekMathFunctionXY* f : {x, y, z}) numbers.push_back(f->Eval(0, 0));
    // Not every surface has an implicit equation. Without one nothing is added, and the list is
    // shorter for all threads alike.
    if (const VekMathFunctionRN* implicit = surface->GetImplicitEquation()) {
      const double xyz[3] = {1, 2, 3};
      numbers.push_back(implicit->Eval(xyz));
    }
    surface->GetPatchBox(1, 1, box), putBox(box);
    surface->GetBoundingBox(box), putBox(box);
    numbers.push_back(surface->InvertPoint(surface->EvalPoint(middle), found));
    // Two flags in one number: 1 for closed in U, 2 for closed in V, 3 for both.
    numbers.push_back(surface->IsClosedU() + 2 * surface->IsClosedV());
  }
  object->Unlock();
  return numbers;
}

}  // namespace

// Operators run their tasks side by side on the same geometry, which nobody has asked anything before.
TEST(FactoryReaders, ThreadsGetTheSameAnswersFromFreshObjects) {
  constexpr int kThreads = 8;
  // Every round needs a new container, as an object can be asked for the first time only once.
  for (int round = 0; round < 3; ++round) {
    VekGeoFactory* const factory = VekCreateOzmContainer();
    const FactoryScene scene(factory);
    const size_t count = scene.entries.size();
    // Sized in full before the threads start: each one writes only to its own row, so no mutex is
    // needed.
    std::vector<std::vector<std::vector<double>>> answers(kThreads, std::vector<std::vector<double>>(count));
    std::barrier start(kThreads);
    {
      // Leaving the block joins the threads, so the answers are complete before they are compared.
      std::vector<std::jthread> threads;
      for (int k = 0; k < kThreads; ++k)
        threads.emplace_back([&, k] {
          for (size_t i = 0; i < count; ++i) {
            start.arrive_and_wait();  // all meet at each object
            answers[k][i] = Interrogate(scene.entries[i].object);
          }
        });
    }
    // Thread 0 is the reference. Lists of different length count as different, while two NaN
    // values count as equal, which a plain == would deny.
    for (int k = 1; k < kThreads; ++k)
      for (size_t i = 0; i < count; ++i)
        EXPECT_TRUE(std::equal(answers[k][i].begin(), answers[k][i].end(), answers[0][i].begin(), answers[0][i].end(),
                               [](double a, double b) { return a == b || (a != a && b != b); }))
            << scene.entries[i].name;
    VekCloseOzmContainer(factory);
  }
}

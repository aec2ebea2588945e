// Copies, moved copies and scaled containers.
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <memory>

#include "Notched.h"
#include "TestModel.h"
#include "VekCloneManager.h"
#include "VekCylinder.h"
#include "VekDraftBothSidesSurfaceCreationData.h"
#include "VekDraftSurface.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekIntCurve.h"
#include "VekLaw.h"
#include "VekMath3x3Matrix.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekMathTransformation.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekPoint.h"
#include "VekScaledContainer.h"
#include "VekTransfoManager.h"
#include "factory_Scene.h"

namespace {

// Objects of a scene are cloned, moved, stretched, reparametrised or scaled with their container,
// and each image is compared with its original. The usual path is to add objects to a manager, run
// it, read the image of each object, and let MeasureImage compare the two at corresponding
// parameters. Several tests also count objects before and after, since an image brings parts of
// its own that have to vanish with it.
bool IsCurve(const VekGeometry* object) { return object->IsATypeOf(VekCurve::kType); }
bool IsSurface(const VekGeometry* object) { return object->IsATypeOf(VekSurface::kType); }

// The leading 1 keeps the divisor away from zero: errors near the origin count as they are, those
// far out in proportion. (3, -4, 0) gives 8.
double GetSize(const VekMathPoint& p) { return 1 + std::fabs(p[0]) + std::fabs(p[1]) + std::fabs(p[2]); }

// How far the copy lies from the moved original, relative to the distance from the origin, at places whose parameters
// correspond by the ratio of the scales.
double MeasureImage(const VekGeometry* object, const VekGeometry* copy, const VekMathTransformation& map, double f) {
  double apart = 0;
  if (IsCurve(object)) {
    // The casts go to the general curve class because a stretched image may be of another kind
    // than its original.
    const VekCurve *const a = static_cast<const VekCurve*>(object), *const b = static_cast<const VekCurve*>(copy);
    const VekCrvLimits limits = a->GetLimits(), image = b->GetLimits();
    // The limits have to grow with the ratio: a range of 0 to 5 becomes 0 to 15 at f = 3. This
    // difference is absolute, unlike the distances below.
    apart = std::fabs(image.GetLowParam() - f * limits.GetLowParam()) +
            std::fabs(image.GetHighParam() - f * limits.GetHighParam());
    for (int i = 0; i <= 10; ++i) {
      VekCrvParam t;
      t.SetParam(i / 10.0, limits);
      const VekMathPoint expected = map * a->EvalPoint(t);
      // Parameters scale as lengths do, so the place at t = 2 is found at 6 on a copy three times
      // as large.
      apart = std::max(apart, b->EvalPoint(b->CreateParam(f * t.GetParam())).DistanceTo(expected) / GetSize(expected));
    }
  } else if (IsSurface(object)) {
    const VekSurface *const a = static_cast<const VekSurface*>(object), *const b = static_cast<const VekSurface*>(copy);
    for (int i = 0; i <= 10; ++i) {
      VekSurParam p;
      // The second fraction goes 0, 0.3, 0.6, 0.9, 0.2 and so on while the first rises evenly,
      // which scatters the places over the surface instead of lining them up on its diagonal.
      p.SetParam(i / 10.0, std::fmod(i * 0.3, 1), a->GetLimits());
      const VekSurParam q = b->CreateParam(f * p.GetParamU(), f * p.GetParamV());
      const VekMathPoint expected = map * a->EvalPoint(p);
      apart = std::max(apart, b->EvalPoint(q).DistanceTo(expected) / GetSize(expected));
    }
  } else if (object->IsATypeOf(VekPoint::kType)) {
    apart = static_cast<const VekPoint*>(copy)->GetMathPoint().DistanceTo(
        map * static_cast<const VekPoint*>(object)->GetMathPoint());
  } else if (object->IsATypeOf(VekLaw::kType)) {  // only who uses a law knows what its numbers are: they stay
    const VekLaw *const a = static_cast<const VekLaw*>(object), *const b = static_cast<const VekLaw*>(copy);
    for (int i = 0; i <= 10; ++i) apart = std::max(apart, std::fabs(a->Eval(0.3 * i) - b->Eval(0.3 * i)));
  }
  // An object of none of these four kinds gives 0, so for it the caller's other checks have to
  // suffice.
  return apart;
}

}  // namespace

TEST(FactoryCopies, TakeTheirPartsAlongAndShareTheRest) {
  const FactoryScene scene(VekCreateOzmContainer());
  VekIntCurve* const section = static_cast<VekIntCurve*>(scene.Find("intersection curve"));
  VekPCurve* const onCylinder = section->GetCurveOn(static_cast<VekSurface*>(scene.Find("cylinder")));
  const int before = scene.factory->GetNumberOfObjects();

  // In the same container: own p-curves on the same surfaces. Removing the copy leaves nothing behind.
  VekCloneManager here(scene.factory, VekCloneManagerDuplicate, nullptr);
  here.Add(section);
  // Run has not been called here: asking for the image must be enough to have it made.
  VekIntCurve* const copy = static_cast<VekIntCurve*>(here.ReadImage(section));
  EXPECT_NE(copy->GetCurveOn(onCylinder->GetSurface()), onCylinder);
  // The three new objects are the intersection curve and its two p-curves; the surfaces are shared
  // and add nothing.
  EXPECT_EQ(scene.factory->GetNumberOfObjects(), before + 3);
  // Removing the curve with 1 has to take its two p-curves along, or the count below would stay
  // too high.
  scene.factory->Remove(copy, 1);
  EXPECT_EQ(scene.factory->GetNumberOfObjects(), before);

  // In another one: one copy of each surface; a registered image stands for its object everywhere.
  VekGeoFactory* const other = VekCreateOzmContainer();
  VekPlane* const plane = other->CreatePlane(VekMathPlane());
  VekCloneManager there(other, VekCloneManagerCopy, nullptr);
  // The p-curve is added on its own although it is already a part of the section, so that its
  // image is one that was asked for. The plane comes with a ready image, which must be used
  // instead of a copy; that leaves the cylinder as the surface to be copied, and two surfaces in
  // total.
  there.Add(section), there.Add(onCylinder), there.Add(scene.Find("plane"), plane);
  there.Run();
  VekIntCurve* const far = static_cast<VekIntCurve*>(there.ReadImage(section));
  EXPECT_NE(far->GetCurveOn(plane), nullptr);
  // Null asks for the first curve. It has to be the same object as the image of the p-curve that
  // was added directly, not a second copy.
  EXPECT_EQ(far->GetNextCurve(nullptr), there.ReadImage(onCylinder));
  EXPECT_EQ(other->GetNumberOfObjects(VekSurface::kType), 2);
  EXPECT_EQ(other->GetNumberOfObjects(0, 0), 3);  // the plane and the two images asked for
  VekCrvParam carried, expected;
  const VekCrvParam t = far->CreateParam(3.25);
  EXPECT_EQ(far->GetEquivalentParam(t, far, far->GetCurveOn(plane), carried), 0);
  section->GetEquivalentParam(section->CreateParam(3.25), section,
                              section->GetCurveOn(static_cast<VekSurface*>(scene.Find("plane"))), expected);
  // Compared without a tolerance: the copy has to carry the relation between its parameters over
  // unchanged, not work it out anew.
  EXPECT_EQ(carried.GetParam(), expected.GetParam());
  VekCloseOzmContainer(other);
  VekCloseOzmContainer(scene.factory);
}

TEST(FactoryCopies, MoveWithEveryMotionMirrorAndScaling) {
  const FactoryScene scene(VekCreateOzmContainer());
  // The axis is slanted and misses the origin, so the motion both turns and shifts.
  const VekMathTransformation turn(0.7, VekMathLine(VekMathPoint(1, 2, 3), VekMathVector(1, -2, 0.5)));
  // x becomes 4 - x, a reflection in the plane x = 2: the place at x = 1 goes to x = 3.
  const VekMathTransformation mirror(
      VekMath3x3Matrix(VekMathVector(-1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
      VekMathVector(4, 0, 0));
  const VekMathTransformation grow(
      VekMath3x3Matrix(VekMathVector(3, 0, 0), VekMathVector(0, 3, 0), VekMathVector(0, 0, 3)), VekMathVector());
  // Each map is paired with the factor by which it changes lengths. A reflection turns the
  // handedness round but keeps lengths, so its ratio is 1. In the last one the turn comes first
  // and the enlargement after it.
  const std::pair<VekMathTransformation, double> maps[] = {{turn, 1}, {turn * mirror, 1}, {grow * turn, 3}};
  for (const auto& [map, ratio] : maps)
    for (const FactoryScene::Entry& entry : scene.entries) {
      const int before = scene.factory->GetNumberOfObjects();
      VekTransfoManager manager(map, scene.factory, VekTransfoManager::kCopy, nullptr);
      manager.Add(entry.object);
      // Set before Run, so that a failure inside it also names the entry.
      SCOPED_TRACE(entry.name);
      manager.Run();
      VekGeometry* const image = manager.ReadImage(entry.object);
      ASSERT_NE(image, nullptr) << entry.name;
      // These maps keep angles, so a circle stays a circle and the kind must not change; the
      // stretch below does not ask for that.
      EXPECT_EQ(image->GetType(), entry.object->GetType());
      EXPECT_LT(MeasureImage(entry.object, image, map, ratio), 1e-12) << entry.name << " ratio " << ratio;
      if (IsCurve(entry.object)) {
        VekMathTransformation1D parameters;
        EXPECT_EQ(manager.RetrieveTransfoW(static_cast<VekCurve*>(entry.object), parameters), 1);
        // The map of parameters takes 1 to the ratio, which is the same relation MeasureImage
        // assumes when it multiplies by f.
        EXPECT_DOUBLE_EQ(parameters.Apply(1), ratio);
      }
      scene.factory->Remove(image, 1);
      EXPECT_EQ(scene.factory->GetNumberOfObjects(), before) << entry.name;
    }
  VekCloseOzmContainer(scene.factory);
}

// Nothing of the original may be needed afterwards, whatever kinds the images have.
TEST(FactoryCopies, StretchIntoAnotherContainer) {
  const FactoryScene scene(VekCreateOzmContainer());
  VekGeoFactory* const other = VekCreateOzmContainer();
  // Lengths change differently in different directions and right angles are lost, so a circle need
  // not stay one. No single ratio would fit either; the images are expected to keep the parameters
  // of their originals, hence the 1 given to MeasureImage.
  const VekMathTransformation stretch(
      VekMath3x3Matrix(VekMathVector(1.5, 0.2, 0), VekMathVector(0, 0.8, 0.1), VekMathVector(0.3, 0, 2)),
      VekMathVector(1, 2, 3));
  VekTransfoManager manager(stretch, other, VekTransfoManager::kCopy, nullptr);
  for (const FactoryScene::Entry& entry : scene.entries) manager.Add(entry.object);
  manager.Run();
  std::vector<std::pair<VekGeometry*, std::vector<double>>> images;
  for (const FactoryScene::Entry& entry : scene.entries) {
    VekGeometry* const image = manager.ReadImage(entry.object);
    ASSERT_NE(image, nullptr) << entry.name;
    // Wider than the 1e-12 used for motions, since an image of another kind may meet its original
    // only approximately.
    EXPECT_LT(MeasureImage(entry.object, image, stretch, 1), 1e-3 * other->GetResolution()) << entry.name;
    if (image->IsATypeOf(VekEdgeCurve::kType)) {
      EXPECT_EQ(static_cast<VekEdgeCurve*>(image)->Check(), 0) << entry.name;
    }
    // Sampled while the source container is still open, to have something to compare with once it
    // is closed.
    images.emplace_back(image, Sample(image));
  }
  VekCloseOzmContainer(scene.factory);
  for (const auto& [image, before] : images) {
    const std::vector<double> after = Sample(image);
    // Compared bit by bit: an image that still leaned on something of the closed container could
    // not be relied on to give the same numbers.
    EXPECT_EQ(std::memcmp(before.data(), after.data(), before.size() * sizeof(double)), 0) << image->IsA();
  }
  // The index is lowered after the test, so the body sees the last image down to number 0 and the
  // unsigned counter never wraps inside it.
  for (size_t i = images.size(); i-- > 0;) other->Remove(images[i].first, 1);
  EXPECT_EQ(other->GetNumberOfObjects(), 0);
  VekCloseOzmContainer(other);
}

TEST(FactoryCopies, ExpressCurvesInOtherParameters) {
  const FactoryScene scene(VekCreateOzmContainer());
  VekSurface* const plane = static_cast<VekSurface*>(scene.Find("plane"));
  // A turn by 0.4 with a shift of (3, -1), in the parameters of the plane and not in space.
  const double c = std::cos(0.4), s = std::sin(0.4), coefficients[] = {c, s, -s, c, 3, -1};
  VekMathTransformation2D turn;
  turn.SetCoef(coefficients);
  for (const char* const name : {"section on the plane", "p-ellipse", "p-spline"}) {
    VekPCurve* const curve = static_cast<VekPCurve*>(scene.Find(name));
    VekTransfoManager manager(VekMathTransformation(), scene.factory, VekTransfoManager::kParametric, nullptr);
    // The plane is added with the curve because the new parameters are set on the plane; the curve
    // has to follow it.
    manager.Add(plane), manager.Add(curve);
    manager.AddLimits(curve, curve->GetLimits());
    manager.SetTransfoUV(plane, turn);
    manager.Run();
    const VekPCurve* const image = static_cast<VekPCurve*>(manager.ReadImage(curve));
    EXPECT_EQ(image->GetSurface(), manager.ReadImage(plane));
    // The original plane keeps its parameters, so the image must lie on a plane of its own.
    EXPECT_NE(image->GetSurface(), plane);
    VekMathTransformation1D parameters;
    manager.RetrieveTransfoW(curve, parameters);
    const VekCrvParam t =
        curve->CreateParam(0.5 * (curve->GetStartLimit().GetParam() + curve->GetEndLimit().GetParam()));
    // The middle of the curve may have another parameter on the image, so it is translated by the
    // map read back from the manager before the two places are compared.
    const VekCrvParam w = image->CreateParam(parameters.Apply(t.GetParam()));
    EXPECT_LT(image->EvalPoint(w).DistanceTo(curve->EvalPoint(t)), 1e-12) << name;  // the same place in space
  }
  VekCloseOzmContainer(scene.factory);
}

TEST(FactoryCopies, ImagesWithAnotherNotchAreRefused) {
  const TestModel model;
  // A depth of 0 makes the second shape one without a notch.
  const Notched notched, even{.place = 61, .depth = 0};
  VekGeometry* const pairs[][2] = {{notched.MakeLine(model.factory), even.MakeLine(model.factory)},
                                   {notched.MakeSheet(model.factory), even.MakeSheet(model.factory)}};
  for (const auto& pair : pairs)
    for (const int object : {0, 1})
      for (const int image : {0, 1}) {
        VekTransfoManager manager(VekMathTransformation(), model.factory, VekTransfoManager::kCopy, nullptr);
        const auto add = [&] { manager.Add(pair[object], pair[image], 1); };
        // For the line and for the sheet, two of the four pairings give an object itself as its
        // image and are accepted. The other two join a notched and an even shape, in either
        // direction, and must be refused although both are of the same kind.
        if (object == image)
          EXPECT_NO_THROW(add());
        else
          EXPECT_THROW(add(), VekGeometricObjectsInputError::ThrowSmartPtr);
      }
}

TEST(FactoryCopies, ScaleWholeContainersWithTheirTags) {
  const FactoryScene scene(VekCreateOzmContainer());
  const double f = 1000;
  // The call below fills this in; the manager knows which copy belongs to which original.
  std::unique_ptr<VekTransfoManager> manager;
  VekGeoFactory* const scaled = VekCreateScaledContainer(scene.factory, f, manager);
  EXPECT_EQ(scaled->GetToleranceObject().Scale(), f);
  EXPECT_EQ(scaled->GetNumberOfObjects(), scene.factory->GetNumberOfObjects());
  const VekMathTransformation grow(
      VekMath3x3Matrix(VekMathVector(f, 0, 0), VekMathVector(0, f, 0), VekMathVector(0, 0, f)), VekMathVector());
  for (const FactoryScene::Entry& entry : scene.entries) {
    // A copy keeps the persistent tag of its original, so the tag finds it in the new container,
    // and it must be the same object as the manager's image.
    const VekGeometry* const copy = scaled->FindObject(entry.object->GetPersistentTag());
    ASSERT_NE(copy, nullptr) << entry.name;
    EXPECT_EQ(copy, manager->ReadImage(entry.object));
    EXPECT_EQ(copy->GetMode(), entry.object->GetMode());
    EXPECT_LT(MeasureImage(entry.object, copy, grow, f), 1e-12) << entry.name;
    // The description is handed over to the caller, who has to delete it. The second cast holds
    // for a draft on both sides and for nothing else, so call this just for the entry tested by
    // name below.
    const auto getSmoothing = [](const VekGeometry* draft) {
      const std::unique_ptr<VekDraftSurfaceCreationData> made(
          static_cast<const VekDraftSurface*>(draft)->CreateDescription());
      return static_cast<VekDraftBothSidesSurfaceCreationData&>(*made).smoothing;
    };
    if (entry.name == std::string("draft on both sides")) {
      // Smoothing is a length stored as a plain number in the description: 0.5 has to become 500.
      EXPECT_EQ(getSmoothing(copy), f * getSmoothing(entry.object));
    }
  }
  VekCloseOzmContainer(scaled);
  VekCloseOzmContainer(scene.factory);
}

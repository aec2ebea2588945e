// How long objects live: references, uses, locks, cascades, stale pointers, closing.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cmath>
#include <cstdio>
#include <new>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "VekBody.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCloneManager.h"
#include "VekDomain.h"
#include "VekEdge.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeometricObjectsInputError.h"
#include "VekIntCurve.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekLockCurve.h"
#include "VekLockSurface.h"
#include "VekLocked.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation2D.h"
#include "VekMergedCurve.h"
#include "VekOzmAttribute.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekProcSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSaveContainer.h"
#include "VekSimCurve.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "curves_allocations.h"

namespace {

// Each test gets a container of its own with one plane in it, so object counts start at 1. The
// order of the members matters: plane is made by factory, so factory must be declared first.
struct FactoryLife : testing::Test {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  // The line runs from (1, 2) to (4, 6) in the surface's own parameters. The surface decides what
  // it stands on, while "through" decides whether it becomes a user's object or working geometry.
  VekPLine* CreateLineOn(VekPlane* surface, VekGeoFactory* through) {
    return through->CreatePLine(surface->CreateParam(1, 2), surface->CreateParam(4, 6), surface);
  }
  ~FactoryLife() override { VekCloseOzmContainer(factory); }
};

// Removes a line when it is deleted itself.
class Remover final : public VekOzmAttribute {
 public:
  // Neither pointer is owned. The line must still be in the container when the Remover dies,
  // because a second removal counts as a fault.
  Remover(VekGeoFactory* factory, VekGeometry* line) : factory_(factory), line_(line) {}
  ~Remover() override { factory_->Remove(line_); }

 private:
  VekGeoFactory* factory_;
  VekGeometry* line_;
};

}  // namespace

TEST_F(FactoryLife, RemovalWaitsForTheLastHold) {
  VekPLine* const line = CreateLineOn(plane, factory);
  const unsigned tag = line->GetPersistentTag();
  // The lock has to come before the removals, as it is the one hold that keeps the line, and
  // through the line its plane, evaluable.
  VekLockCurve(line, static_cast<VekOzmOperator*>(nullptr));
  // The plane goes first although the line stands on it: the line's use holds it back.
  factory->Remove(plane);
  factory->Remove(line);
  EXPECT_EQ(factory->GetNumberOfObjects(), 0);  // both are on their way out, and both still work
  EXPECT_DOUBLE_EQ(line->EvalPoint(line->GetStartLimit())[1], 2);
  // The tests here read 0 as still usable, 2 as deleted and 3 as belonging to a closed container.
  EXPECT_EQ(VekOzmValidObject(line), 0);
  // Giving back the last lock deletes the line, which thereby drops its use of the plane, so the
  // plane follows in the same call.
  VekUnlockCurve(line, static_cast<VekOzmOperator*>(nullptr));
  EXPECT_EQ(VekOzmValidObject(line), 2);
  EXPECT_EQ(VekOzmValidObject(plane), 2);
  // What is left tells what it was, and that it is gone.
  const VekGeometry* const rest = line;
  // These reads come after the deletion, so they need the memory of a deleted object to stay
  // readable while its container is open.
  EXPECT_STREQ(rest->IsA(), "VekPLine");
  EXPECT_EQ(rest->GetPersistentTag(), tag);
  EXPECT_EQ(rest->GetState() & 0x10000000u, 0x10000000u);
  EXPECT_EQ(rest->GetFactory(), nullptr);
}

TEST_F(FactoryLife, CascadeTakesOnlyWorkingGeometryThatNobodyNeeds) {
  // What is made through the implicit interface is working geometry, the kind that a cascading
  // removal may take along.
  VekGeoFactory* const working = factory->GetImplicitFactory();
  VekPlane* const hidden = working->CreatePlane(VekMathPlane());
  VekPLine *const a = CreateLineOn(hidden, factory), *const b = CreateLineOn(hidden, factory);
  VekPLine* const onUsersPlane = CreateLineOn(plane, factory);
  // Mode 1 also takes what the object stood on, but b still uses the hidden plane.
  factory->Remove(a, 1);
  EXPECT_EQ(VekOzmValidObject(hidden), 0) << "another line stands on it";
  factory->Remove(b, 0);
  EXPECT_EQ(VekOzmValidObject(hidden), 0) << "mode 0 takes the object alone";
  // After mode 0 the hidden plane has no user left and nothing that would trigger its removal. A
  // cascade starts from an object being removed, so a third line is made just to start one.
  factory->Remove(CreateLineOn(hidden, factory), 1);
  EXPECT_EQ(VekOzmValidObject(hidden), 2);
  factory->Remove(onUsersPlane, 1);
  EXPECT_EQ(VekOzmValidObject(plane), 0) << "a user's surface never cascades";
}

TEST_F(FactoryLife, LockedPointersReleaseWhatTheyHold) {
  VekPLine *const line = CreateLineOn(plane, factory), *const other = CreateLineOn(plane, factory);
  {
    // The locks on the line go 1, 2, 2: the copy adds one, while the move hands the lock of first
    // over to third and leaves first empty.
    VekLocked<const VekPLine> first(line), second(first), third(std::move(first));
    EXPECT_EQ(line->GetLockCount(), 2);
    // Assigning to itself must neither lose the lock nor add one.
    second = second;
    EXPECT_EQ(line->GetLockCount(), 2);
    // Now only third holds the line and second holds the other one. Both counts are packed into
    // one number: 1 * 10 + 1 = 11.
    second = other;
    EXPECT_EQ(line->GetLockCount() * 10 + other->GetLockCount(), 11);
    factory->Remove(line);
    // Releasing the old pointer before locking the new one would delete the line here, since both
    // are the same object and nothing else holds it.
    third = third.Get();  // the only lock of a removed line
    EXPECT_EQ(VekOzmValidObject(line), 0);
    third = nullptr;
    EXPECT_EQ(VekOzmValidObject(line), 2);
  }
  // The end of the block destroyed second, which gave back its lock.
  EXPECT_EQ(other->GetLockCount(), 0);
}

TEST_F(FactoryLife, WrongCallsAreNullFaultsAndChangeNothing) {
  VekGeoFactory* const other = VekCreateOzmContainer();
  VekPLine* const line = CreateLineOn(plane, factory);
  // Only the difference is compared, so faults counted by earlier tests do not matter.
  const int faults = VekOzmGetFaultCount();
  other->Remove(line);       // of another container
  line->Unlock();            // never locked
  line->ReleaseReference();  // never taken
  factory->Remove(line);
  factory->Remove(line);  // a second time
  // The first close is legal, just as the first removal of the line is. The five faults are the
  // foreign removal, the unlock, the release, the second removal and the second close.
  VekCloseOzmContainer(other);
  VekCloseOzmContainer(other);  // a second time
  EXPECT_EQ(VekOzmGetFaultCount() - faults, 5);
  // The plane is left; the line went once, by its one legal removal.
  EXPECT_EQ(factory->GetNumberOfObjects(), 1);
  // Creation has no object to return for a bad argument, so it throws instead of counting a fault.
  EXPECT_THROW(VekCreateOzmContainer(-1.0), VekGeometricObjectsInputError::ThrowSmartPtr);
}

// Whoever keeps a pointer, a parameter or limits of a removed object gets errors and values, never other memory.
TEST_F(FactoryLife, RemovedGeometryRefusesToBeEvaluated) {
  std::vector<double> knots = {0, 0, 0, 0, 10, 20, 20, 20, 20}, uv = {0, 0, 5, 1, 9, 4, 14, 3, 20, 5};
  VekKnotVector vector(3);
  const double values[] = {0, 10, 20};
  // The multiplicities add up to 4 + 1 + 4 = 9 knots. At degree 3 that calls for 9 - 3 - 1 = 5
  // control points, which is the number of pairs in uv.
  const int multiplicities[] = {4, 1, 4};
  vector.SetNonUniformKnotVector(3, 3, values, multiplicities);
  VekPNurbs* const wave = factory->CreatePNurbs(vector, 0, uv.data(), nullptr, plane);
  VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateSimCurve(
      factory->CreateLine(VekMathPoint(), VekMathPoint(9, 0, 0)));
  VekSurface* const surface = factory->CreateSphere(VekMathAxis(), 5);
  VekCartesianPoint* const point = factory->CreateCartesianPoint(1, 2, 3);
  // The parameter and the limits are taken while their objects still live, so that both outlast
  // them.
  VekCrvParam at = wave->CreateParam(12);
  const VekSurLimits limits = surface->GetLimits();
  for (VekGeometry* const object : {static_cast<VekGeometry*>(wave), static_cast<VekGeometry*>(edge),
                                    static_cast<VekGeometry*>(surface), static_cast<VekGeometry*>(point)})
    factory->Remove(object);
  VekMathPoint place;
  EXPECT_THROW(static_cast<VekCurve*>(wave)->EvalPoint(at), VekGeometricObjectsInputError::ThrowSmartPtr);
  const VekMathFunctionX *u, *v;
  EXPECT_THROW(wave->GetEquationUV(u, v), VekGeometricObjectsInputError::ThrowSmartPtr);
  EXPECT_THROW(edge->GetNextCurve(nullptr), VekGeometricObjectsInputError::ThrowSmartPtr);
  EXPECT_THROW(surface->EvalPoint(limits.GetLow()), VekGeometricObjectsInputError::ThrowSmartPtr);
  EXPECT_THROW(static_cast<VekPoint*>(point)->GetCoord(place), VekGeometricObjectsInputError::ThrowSmartPtr);
  // The parameter still works as a plain value after its curve is gone: 3 goes in and 3 comes out.
  at.SetParam(3);
  EXPECT_EQ(at.GetLocalParam(), 3);
  double low[2], high[2];
  // The numbers are not compared; the call only has to return although the sphere is gone.
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  EXPECT_EQ(VekOzmValidObject(surface), 2);
  EXPECT_STREQ(surface->IsA(), "VekSphere");
}

// An object that stood on itself would never end its own evaluation.
TEST_F(FactoryLife, ChangesInPlaceKeepObjectsOffThemselves) {
  VekGeoFactory* const other = VekCreateOzmContainer();
  VekPLine* const line = CreateLineOn(plane, factory);
  // This builds a stack: the line is the profile of turned, and upon lies on turned.
  VekRevolutionSurface* const turned = factory->CreateRevolutionSurface(
      line, line->GetLimits(),
      VekMathAxis(VekMathPoint(9, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 0, 1);
  VekPLine* const upon = factory->CreatePLine(turned->CreateParam(1, 1), turned->CreateParam(2, 2), turned);
  // The parameters come from the plane whatever the surface is, so it is the choice of surface
  // that makes a call succeed or fail.
  const auto putOn = [&](VekSurface* surface) {
    line->Set(plane->CreateParam(0, 0), plane->CreateParam(1, 0), surface);
  };
  const VekMathPoint before = upon->EvalPoint(upon->GetStartLimit());
  // This would close the loop line, turned, line.
  EXPECT_THROW(putOn(turned), VekGeometricObjectsInputError::ThrowSmartPtr);
  // The loop is indirect here: upon lies on turned, which would then be swept from upon.
  EXPECT_THROW(turned->SetProfile(upon), VekGeometricObjectsInputError::ThrowSmartPtr);
  // A basis from another container is refused as well, since that container can be closed on its
  // own.
  EXPECT_THROW(putOn(other->CreatePlane(VekMathPlane())), VekGeometricObjectsInputError::ThrowSmartPtr);
  // The distance must be exactly 0: a refused change leaves no half-moved object below upon.
  EXPECT_EQ(upon->EvalPoint(upon->GetStartLimit()).DistanceTo(before), 0);
  // Another plane of the same container makes no loop, so the same call goes through.
  putOn(factory->CreatePlane(VekMathPlane()));
  VekCloseOzmContainer(other);
}

// Also when the new basis has changed less often than the former one.
TEST_F(FactoryLife, WhatMovesToAnotherBasisForgetsTheFormerOne) {
  // A meridian stands at angle 0 and parallel to the axis, so the X of its box centre is the
  // radius of its pipe.
  const auto getRadius = [](const VekPLine* meridian) {
    VekMathBox box;
    meridian->GetBoundingBox(box);
    return box.GetBoxCenter().GetX();
  };
  for (int changes = 0; changes < 4; ++changes) {
    VekLine* const profiles[] = {factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(10, 0, 30)),
                                 factory->CreateLine(VekMathPoint(20, 0, 0), VekMathPoint(20, 0, 30))};
    // The origin is set to where it already is. The shape stays the same while the former basis
    // collects 0 to 3 changes that the new one does not have.
    for (int i = 0; i < changes; ++i) profiles[0]->SetOrigin(VekMathPoint(10, 0, 0));
    VekRevolutionSurface* pipes[3];
    // With i / 2, pipes 0 and 1 turn the profile at radius 10 and pipe 2 the one at radius 20.
    for (int i = 0; i < 3; ++i)
      pipes[i] = factory->CreateRevolutionSurface(profiles[i / 2], profiles[0]->GetLimits(), VekMathAxis(), 0, 1);
    const VekSurLimits whole = pipes[0]->GetMaxLimits();
    const VekSurParam low = pipes[0]->CreateParam(whole.GetLow().GetParamU(), 0);
    const VekSurParam high = pipes[0]->CreateParam(whole.GetHigh().GetParamU(), 0);
    VekPLine* const meridians[] = {factory->CreatePLine(low, high, pipes[0]),
                                   factory->CreatePLine(low, high, pipes[1])};
    // Asking now is essential: a box has to be worked out on the former basis before a stale one
    // could show up below.
    for (const VekPLine* const meridian : meridians) EXPECT_NEAR(getRadius(meridian), 10, 1e-9);
    // Two ways of moving are tried: pipe 0 gets another profile underneath its meridian, while the
    // second meridian is itself put on another pipe. Both must go from 10 to 20.
    pipes[0]->SetProfile(profiles[1]);
    meridians[1]->Set(low, high, pipes[2]);
    for (const VekPLine* const meridian : meridians) EXPECT_NEAR(getRadius(meridian), 20, 1e-9) << changes;
  }
}

// Each level is evaluated inside the next one, on the stack.
TEST_F(FactoryLife, ChainsEndBeforeTheStackDoes) {
  VekGeoFactoryProtected* const creations = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  VekCurve* top = factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(9, 0, 0));
  // Every curve stands on the one before it, so evaluating the top goes down through 900 levels to
  // the line.
  for (int i = 0; i < 900; ++i) top = creations->CreateSimCurve(top);
  EXPECT_EQ(top->EvalPoint(top->GetEndLimit()).GetX(), 9);
  // A refused creation throws before the assignment, so top stays the last curve that was
  // accepted.
  const auto goOn = [&] {
    for (int i = 0; i < 200; ++i) top = creations->CreateSimCurve(top);
  };
  // The limit must therefore lie above 900 such curves and below 1100.
  EXPECT_THROW(goOn(), VekGeometricObjectsInputError::ThrowSmartPtr);
  VekBody* const body = factory->CreateBody();  // of the longest chain there can be
  body->AddDomain(1)->AddEdge(top, top->GetStartLimit(), top->GetEndLimit(), 1);
  // The process number keeps test runs that go on at the same time from sharing a file.
  const std::string path = testing::TempDir() + "chain" + std::to_string(getpid());
  EXPECT_EQ(VekSaveContainer(factory, path.c_str()), 0);
  VekGeoFactory* const loaded = VekLoadContainer(path.c_str());
  // The file is deleted before anything is checked, so a failed expectation leaves none behind.
  std::remove(path.c_str());
  EXPECT_EQ(loaded->GetNumberOfObjects(), factory->GetNumberOfObjects());
  VekCloseOzmContainer(loaded);
}

// A level that asked the one below several times would never end.
TEST_F(FactoryLife, LongChainsOfSurfacesHaveABox) {
  VekMathSetOfPointsND corners(3);
  for (const double x : {0., 10., 20., 30.}) {
    // The remainder by 20 gives Y = 0, 10, 0, 10, so the profile is a zigzag and not a straight
    // line.
    const double row[] = {x, std::fmod(x, 20), 0};
    corners.AddPoint(row);
  }
  VekCurve* const profile = factory->CreateSpline(corners);
  VekSurface* top =
      factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(VekMathVector(0, 0, 1)), 0, 10);
  // Two questions to the level below would already double at each step and reach the cylinder
  // 2^100 times.
  for (int i = 0; i < 100; ++i)
    top = VekMakeGeometry<VekProcSurface>(factory, top, VekMathTransformation2D(), top->GetLimits());
  VekMathBox box;
  top->GetBoundingBox(box);
  // The cylinder is swept from 0 to 10 along Z, and the hundred surfaces on top leave it in place,
  // so the middle stays at 5.
  EXPECT_NEAR(box.GetBoxCenter().GetZ(), 5, 1e-3);
}

TEST_F(FactoryLife, PointsFindTheNewestEdgeCurveOfTheirCurve) {
  VekGeoFactoryProtected* const creations = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  const auto makeLine = [&] { return factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(9, 0, 0)); };
  VekLine *const line = makeLine(), *const other = makeLine();
  // No edge curve is passed in: the new point has to find one for the curve by itself, or throw.
  const auto find = [&](VekCurve* curve) {
    return factory->CreatePointOnEdgeCurve(curve, curve->CreateParam(1), nullptr)->GetEdgeCurve();
  };
  VekEdgeCurve* const first = creations->CreateMergedCurve(line);
  EXPECT_EQ(find(line), first);
  // A curve that is itself an edge curve is its own answer.
  EXPECT_EQ(find(first), first);
  EXPECT_THROW(find(other), VekGeometricObjectsInputError::ThrowSmartPtr);
  VekEdgeCurve* const second = creations->CreateSimCurve(line);
  EXPECT_EQ(find(line), second);
  // With the newest one removed, the search must fall back to the older edge curve, not return the
  // removed one.
  factory->Remove(second);
  EXPECT_EQ(find(line), first);
  // Merging makes first the edge curve of the other line too, so the search that threw above now
  // succeeds.
  ASSERT_EQ(first->MergeCurve(line, line->GetLimits(), other, other->GetLimits(), nullptr, 0), 0);
  EXPECT_EQ(find(other), first);
}

#ifndef PELMORA_SANITIZED
// What memory runs out for is neither in the container nor left behind, holding what it stands on.
TEST_F(FactoryLife, WhatFailsOnTheWayInIsGone) {
  int made = 0, refused = 0;
  for (int i = 0; i < 300; ++i) {
    // Rounds 0, 3, 6 and so on have memory, so successes and failures alternate in the same
    // container.
    FailAllocations(i % 3 != 0);
    try {
      CreateLineOn(plane, factory);
      ++made;
    } catch (const std::bad_alloc&) {
      ++refused;
    }
    // Switched off in every round, also after an exception, because the next round and the test
    // framework need memory again.
    FailAllocations(false);
  }
  EXPECT_GT(refused, 0);
  EXPECT_EQ(factory->GetNumberOfObjects(VekPLine::kType), made);
  // One use is there without any line, and each line that was made adds one. A refused line that
  // kept its use would push the count higher.
  EXPECT_EQ(plane->GetUseCount(), 1 + made);
}

// Objects go when others do, in their destructors: no error may come from there.
TEST_F(FactoryLife, RemovalNeedsNoMemory) {
  VekPLine* const line = CreateLineOn(plane, factory);
  // The line still uses the plane, so its deletion is put off and happens inside the next removal,
  // when there is no memory.
  factory->Remove(plane);
  FailAllocations(true);
  factory->Remove(line, 1);
  FailAllocations(false);
  EXPECT_EQ(factory->GetNumberOfObjects(), 0);
  // This time the plane was never removed by hand: it is working geometry with a single user, so
  // the cascade itself must delete it without memory.
  VekPLine* const only = CreateLineOn(factory->GetImplicitFactory()->CreatePlane(VekMathPlane()), factory);
  FailAllocations(true);
  factory->Remove(only, 1);  // takes its plane along
  FailAllocations(false);
  EXPECT_EQ(factory->GetNumberOfObjects(), 0);
  VekGeometry* const next = factory->CreatePlane(VekMathPlane());
  factory->Remove(next);
  EXPECT_EQ(VekOzmValidObject(next), 2);
}

// Whoever locks an object expects no error.
TEST_F(FactoryLife, LocksNeedNoMemory) {
  VekPlane* const twin = factory->CreatePlane(VekMathPlane());
  const VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateIntCurve(
      CreateLineOn(plane, factory), CreateLineOn(twin, factory));
  ASSERT_TRUE(edge);
  // Locking reaches from the edge curve to the lines and planes under it, and none of that may
  // allocate.
  FailAllocations(true);
  EXPECT_NO_THROW(edge->Lock());
  FailAllocations(false);
  edge->Unlock();
  EXPECT_EQ(edge->GetLockCount() + plane->GetLockCount() + twin->GetLockCount(), 0);
}

TEST_F(FactoryLife, CopiesAreNotLeftBehindWithoutMemory) {
  VekPLine* const line = CreateLineOn(plane, factory);
  // The loop relies on a growing n to push the failure further back, until Run gets through. Each
  // step of the copying is thus interrupted once.
  for (long n = 0, isDone = 0; !isDone; ++n) {
    VekCloneManager copies(factory, VekCloneManagerDuplicate, nullptr);
    // Both are added while memory is available, so only Run is put to the test.
    copies.Add(line), copies.Add(plane);
    FailAllocations(true, n);
    try {
      copies.Run();
      isDone = 1;
    } catch (const std::bad_alloc&) {
    }
    FailAllocations(false);
    // The line and the plane make 2. A finished run adds a copy of each, which gives 4, and an
    // interrupted one must leave 2.
    ASSERT_EQ(factory->GetNumberOfObjects(), isDone ? 4 : 2) << n;
  }
}
#endif

TEST_F(FactoryLife, WalksInOrderOfCreationWhileObjectsComeAndGo) {
  std::vector<VekGeometry*> lines;
  // Every third line is working geometry. Once the even ones are removed, 250 are left, 83 of them
  // working ones, so 167 explicit lines remain.
  for (int i = 0; i < 500; ++i) lines.push_back(CreateLineOn(plane, i % 3 ? factory : factory->GetImplicitFactory()));
  for (int i = 0; i < 500; i += 2) factory->Remove(lines[static_cast<size_t>(i)]);
  int met = 0;
  unsigned last = 0;
  for (VekGeometry* object = nullptr; (object = factory->Next(object, VekPCurve::kType, 0));) {
    EXPECT_GT(object->GetPersistentTag(), last);
    last = object->GetPersistentTag();
    // The removed line is the very one the walk would reach next, so the walk must not have
    // fetched it beforehand.
    if (++met % 10 == 0) factory->Remove(factory->Next(object, VekPCurve::kType, 0));
    // New working lines join during the walk but are passed over, or it would never end.
    CreateLineOn(plane, factory->GetImplicitFactory());
  }
  // After 150 lines met, 15 have been removed, which accounts for 165; the last 2 make 152.
  EXPECT_EQ(met, 152);  // of 167 explicit ones that were left, one after every ten went before its turn
}

TEST_F(FactoryLife, AttributesEndBeforeTheirObjectAndWhileOthersLive) {
  VekPLine *const line = CreateLineOn(plane, factory), *const kept = CreateLineOn(plane, factory);
  const int key = VekGiveUniqueAttributeKey();
  // The attribute now belongs to kept, which deletes it when it is removed or when kept itself
  // goes.
  kept->SetAttribute(new Remover(factory, line), key);
  kept->SetAttribute(line, VekGiveUniqueAttributeKey(), 7);
  // The second key is expected to be key + 1, so nothing may ask for a key between the two calls.
  EXPECT_EQ(kept->GetLinkedObject(key + 1, 7), line);
  // Deleting the Remover removes the line from within this call, while kept is busy with its own
  // attributes.
  kept->RemoveAttribute(key);
  EXPECT_EQ(VekOzmValidObject(line), 2);
  EXPECT_EQ(kept->GetLinkedObject(key + 1, 7), nullptr);
  // The close must run this Remover while its line can still be removed, whatever order the
  // objects go in.
  kept->SetAttribute(new Remover(factory, CreateLineOn(plane, factory)), key);  // left for the close
}

TEST_F(FactoryLife, HoldersMayOutliveTheContainer) {
  VekGeoFactory* const other = VekCreateOzmContainer();
  VekPlane* const surface = other->CreatePlane(VekMathPlane());
  VekPLine* const line = CreateLineOn(surface, other);
  line->Lock();
  surface->AddReference();
  // The close does not wait for the lock on the line or the reference to the plane.
  VekCloseOzmContainer(other);
  static_cast<const VekGeometry*>(line)->Unlock();  // late, and harmless
  static_cast<const VekGeometry*>(surface)->ReleaseReference();
  EXPECT_EQ(VekOzmValidObject(line), 3);
}

TEST_F(FactoryLife, ThreadsShareAContainer) {
  const int before = factory->GetNumberOfObjects();
  std::vector<std::thread> threads;
  // The threads only count their errors, and the check follows once all have been joined.
  std::atomic<int> wrong{0};
  for (int k = 0; k < 8; ++k)
    threads.emplace_back([&, k] {
      VekGeoFactory* const working = factory->GetImplicitFactory();
      for (int i = 0; i < 2000; ++i) {
        VekPLine* const line = working->CreatePLine(plane->CreateParam(k, i), plane->CreateParam(k + 1, i), plane);
        line->Lock();
        // The line now ends at (k, i + 3), so the second coordinate is i + 3; for i = 5 it is 8.
        // Each thread moves only its own lines, while the plane and the container are shared.
        line->Set(plane->CreateParam(k, i + 1), plane->CreateParam(k, i + 3), plane);
        if (line->EvalPoint(line->GetEndLimit())[1] != i + 3) ++wrong;
        line->Unlock();
        // Modes 0 and 1 take turns. The cascading ones must spare the plane, which other threads
        // are using and which is a user's object.
        working->Remove(line, i % 2);
      }
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(wrong, 0);
  EXPECT_EQ(factory->GetNumberOfObjects(), before);
  // All 16000 uses have been given back; a lost update between threads would show up here.
  EXPECT_EQ(plane->GetUseCount(), 1);
}

/*
 * Runs a geometry comparer as an operator: options, geometries and questions are passed on to
 * comparer_, which the constructors make from a context. They go through Ask, which answers a
 * missing comparer with a call of VekOzmnull and a zero value. Geometries and options are set
 * before the run, and the outcome and the cache are read after it. The context stays with the
 * caller or, through the second constructor, is held in ownContext_. The dumps use the same
 * getters but read the cache straight from comparer_.
 */
#include "pelmora/comparison/VekCompareGeometryOpeImp.h"

#include <algorithm>

#include "VekCompareContext.h"
#include "VekFactoryTools.h"
#include "VekGeometry.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekSoftwareConfiguration.h"
#include "VekTimerOf.h"
#include "pelmora/factories/ComparisonFactories.h"

VekCompareGeometryOpe::VekCompareGeometryOpe(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekCompareGeometryOpe, VekGeoOperator)

VekSoftwareConfiguration* VekCompareGeometryOpe::GetSoftwareConfiguration() const {
  VekSoftwareConfiguration* const configuration = GetConfiguration();
  const int level = GetOzmLevel(configuration, "VekCompareGeometryOpe::GetSoftwareConfiguration");
  // Below this level the answer is null even when there is a configuration, so callers must expect
  // null.
  return level >= VekOzmVersionLevel_CompareGeometry_SoftwareConfig ? configuration : nullptr;
}

// The caller owns the new operator and keeps the context, since ownContext_ stays empty here.
VekCompareGeometryOpe* CreateVekCompareGeometry(VekGeoFactory* factory, VekCompareContext* context) {
  return new VekCompareGeometryOpeImp(factory, context);
}

// A null context leaves the configuration null. CreateCompareGeometry is still called with it, and
// Ask allows for a comparer_ that is null.
VekCompareGeometryOpeImp::VekCompareGeometryOpeImp(VekGeoFactory* factory, VekCompareContext* context)
    : VekCompareGeometryOpe(factory),
      configuration_(context ? context->GetConfiguration() : nullptr),
      comparer_(VekCompareGeometry::CreateCompareGeometry(context)) {}

// The first constructor works with the raw pointer while the parameter still owns the context.
// Moving ownership into ownContext_ afterwards does not move the context itself, so a pointer
// taken by the comparer stays valid.
VekCompareGeometryOpeImp::VekCompareGeometryOpeImp(VekGeoFactory* factory, std::unique_ptr<VekCompareContext> context)
    : VekCompareGeometryOpeImp(factory, context.get()) {
  ownContext_ = std::move(context);
}

VekCompareGeometryOpeImp::~VekCompareGeometryOpeImp() = default;

// The zero value is false, 0 or a null pointer, and nothing for the setters; for GetOutcome it is
// the one that Describe calls unknown. The method is const yet hands out a comparer that can be
// changed, since constness does not reach through the pointer, and so it can serve getters and
// setters alike.
template <class Question>
auto VekCompareGeometryOpeImp::Ask(Question question) const -> decltype(question(std::declval<VekCompareGeometry&>())) {
  if (comparer_) return question(*comparer_);
  VekOzmnull();
  return decltype(question(*comparer_))();
}

bool VekCompareGeometryOpeImp::GetCheckCurrentLimits() const {
  return Ask([](const VekCompareGeometry& c) { return c.GetCheckCurrentLimits() != 0; });
}
bool VekCompareGeometryOpeImp::GetCheckCircleMaxLimits() const {
  return Ask([](const VekCompareGeometry& c) { return c.GetCheckCircleMaxLimits() != 0; });
}
bool VekCompareGeometryOpeImp::GetCheckExtrapolatedGeometry() const {
  return Ask([](const VekCompareGeometry& c) { return c.GetCheckExtrapolatedGeometry() != 0; });
}
bool VekCompareGeometryOpeImp::GetCheckMaximumLimits() const {
  return Ask([](const VekCompareGeometry& c) { return c.GetCheckMaximumLimits() != 0; });
}
bool VekCompareGeometryOpeImp::GetStoreSameComparedGeometries() const {
  return Ask([](const VekCompareGeometry& c) { return c.GetStoreSameComparedGeometries() != 0; });
}
const VekGeometry* VekCompareGeometryOpeImp::GetFirstGeometry() const {
  return Ask([](const VekCompareGeometry& c) { return c.GetFirstGeometry(); });
}
const VekGeometry* VekCompareGeometryOpeImp::GetSecondGeometry() const {
  return Ask([](const VekCompareGeometry& c) { return c.GetSecondGeometry(); });
}
const VekCompareContext* VekCompareGeometryOpeImp::GetContext() const {
  return Ask([](const VekCompareGeometry& c) { return c.GetContext(); });
}
const VekCompareResult* VekCompareGeometryOpeImp::GetResult() const {
  return Ask([](const VekCompareGeometry& c) { return c.GetResult(); });
}
VekCompareGeometryOutcome VekCompareGeometryOpeImp::GetOutcome() const {
  return Ask([](const VekCompareGeometry& c) { return c.GetOutcome(); });
}
int VekCompareGeometryOpeImp::GetNumSameComparedGeometries() const {
  return Ask([](const VekCompareGeometry& c) { return c.GetNumSameComparedGeometries(); });
}
void VekCompareGeometryOpeImp::SetCheckCurrentLimits(bool on) {
  Ask([on](VekCompareGeometry& c) { c.SetCheckCurrentLimits(on); });
}
void VekCompareGeometryOpeImp::SetCheckCircleMaxLimits(bool on) {
  Ask([on](VekCompareGeometry& c) { c.SetCheckCircleMaxLimits(on); });
}
void VekCompareGeometryOpeImp::SetCheckExtrapolatedGeometry(bool on) {
  Ask([on](VekCompareGeometry& c) { c.SetCheckExtrapolatedGeometry(on); });
}
void VekCompareGeometryOpeImp::SetCheckMaximumLimits(bool on) {
  Ask([on](VekCompareGeometry& c) { c.SetCheckMaximumLimits(on); });
}
void VekCompareGeometryOpeImp::SetStoreSameComparedGeometries(bool on) {
  Ask([on](VekCompareGeometry& c) { c.SetStoreSameComparedGeometries(on); });
}
void VekCompareGeometryOpeImp::SetFirstGeometry(const VekGeometry* geometry) {
  Ask([=](VekCompareGeometry& c) { c.SetFirstGeometry(geometry); });
}
void VekCompareGeometryOpeImp::SetSecondGeometry(const VekGeometry* geometry) {
  Ask([=](VekCompareGeometry& c) { c.SetSecondGeometry(geometry); });
}
void VekCompareGeometryOpeImp::SetGeometries(const VekGeometry* first, const VekGeometry* second) {
  Ask([=](VekCompareGeometry& c) { c.SetGeometries(first, second); });
}
void VekCompareGeometryOpeImp::ClearSameComparedGeometries() {
  Ask([](VekCompareGeometry& c) { c.ClearSameComparedGeometries(); });
}
// Without a comparer both references keep what the caller had in them, so set them before the
// call.
void VekCompareGeometryOpeImp::GetSameComparedGeometries(int index, const VekGeometry*& first,
                                                         const VekGeometry*& second) const {
  Ask([&](const VekCompareGeometry& c) { c.GetSameComparedGeometries(index, first, second); });
}

int VekCompareGeometryOpeImp::RunOperator() {
  return Ask([](VekCompareGeometry& c) {
    c.Run();
    return 1;
  });
}

// Uses the name of the base class; the replay loader is registered under the same one.
const VekString* VekCompareGeometryOpeImp::GetOperatorId() { return VekIdOf<"VekCompareGeometryOpe">(); }
VekGeoOpTimer* VekCompareGeometryOpeImp::GetTimer() { return VekTimerOf<"VekCompareGeometryOpe">(); }

namespace {
const char* Describe(VekCompareGeometryOutcome outcome) {
  // The place of each text must match the value of its outcome, 0 to 6. A value of 7 gets the
  // fallback, and so does a negative one, which the cast to size_t turns into a huge number.
  constexpr const char* kTexts[] = {" have an outcome that is unknown.",
                                    " are the same.",
                                    " are different.",
                                    " are similar, but the second is an extrapolated form of the first.",
                                    " are similar, but the first is an extrapolated form of the second.",
                                    " have an outcome that is not implemented.",
                                    " have an outcome that resulted in an error."};
  const auto i = static_cast<size_t>(outcome);
  return i < std::size(kTexts) ? kTexts[i] : " have an outcome that is invalid.";
}
}  // namespace

void VekCompareGeometryOpeImp::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  if (!comparer_ || !GetContext()) return VekOzmnull();
  // Goes up before the null test, so a second geometry without a first is still called Geometry2.
  int rank = 0;
  for (const VekGeometry* geometry : {GetFirstGeometry(), GetSecondGeometry()})
    if (++rank; geometry)
      out << "Geometry" << rank << " : " << geometry->IsA() << " with tag " << geometry->GetPersistentTag() << "\n";
  const auto say = [](bool on) { return on ? "True" : "False"; };
  out << "Context : \n  Tolerance =  " << GetContext()->GetTolerance()
      << "\n  CheckCurrentLimits =  " << say(GetCheckCurrentLimits())
      << "\n  CheckCircleMaxLimits =  " << say(GetCheckCircleMaxLimits())
      << "\n  CheckExtrapolatedGeometry =  " << say(GetCheckExtrapolatedGeometry())
      << "\n  CheckMaximumLimits =  " << say(GetCheckMaximumLimits())
      << "\n  StoreSameComparedGeometries =  " << say(GetStoreSameComparedGeometries()) << "\n";
  DumpCache(out);
}

void VekCompareGeometryOpeImp::DumpOutput(VekOzmOutput& out) {
  if (!comparer_) return VekOzmnull();
  DumpCache(out);
  out << "The two geometric entities " << Describe(GetOutcome()) << "\n";
}

// Uses comparer_ without a test, so callers must test it first, as both dumps do.
void VekCompareGeometryOpeImp::DumpCache(VekOzmOutput& out) const {
  constexpr int kMostShown = 50;
  const int count = comparer_->GetNumberOfCacheEntries();
  if (count == 0)
    out << "The cache is empty.\n";
  else if (count > kMostShown)
    out << "Contents of the cache (first " << kMostShown << " entries):\n";
  else
    out << "Contents of the cache:\n";
  // Of 120 entries the first 50 are shown. Entries are asked for from 1, while the error text
  // counts from 0.
  for (int i = 1; i <= std::min(count, kMostShown); ++i) {
    int tags[2];
    VekCompareGeometryOutcome outcome;
    if (comparer_->GetCacheEntry(i, tags[0], tags[1], outcome)) {
      out << "  Entities with Tags " << tags[0] << " and " << tags[1];
      const VekGeometry* objects[2] = {nullptr, nullptr};
      // Tags of 0 or below are not looked up, as the cast would turn a negative one into a large
      // number. The type is printed only when both objects are found, and is that of the first.
      for (const int k : {0, 1})
        if (GetFactory() && tags[k] > 0) objects[k] = GetFactory()->FindObject(static_cast<unsigned>(tags[k]));
      if (objects[0] && objects[1])
        out << " (of type " << objects[0]->IsA() << ")";
      else
        out << " (which may not be in the factory)";
      out << Describe(outcome) << "\n";
    } else
      out << "  ERROR: Unable to access element in Location " << i - 1 << " of the cache.\n";
  }
}

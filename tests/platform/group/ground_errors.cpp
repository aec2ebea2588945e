/*
 * Checks which handlers catch a raised error, how message texts are put together from parameters,
 * and who owns an error while it passes through guards and return managers. A table of classes
 * with their direct bases drives a test of every pair of thrown class and handler. Two local error
 * classes serve the other tests: one brings its own text table, the other counts its deletions in
 * a variable of the test, so that a lost or doubly deleted error shows up as a wrong number. A
 * test that holds a heap error itself gives it up with Flush, which leaves the pointer null.
 */
#include <gtest/gtest.h>

#include <new>
#include <string>

#include "OzmTkCompatCtx.h"
#include "VekErrorText.h"
#include "VekFatalError.h"
#include "VekGuard.h"
#include "VekMathInputError.h"
#include "VekMathInternalError.h"
#include "VekOzmNoMoreMemoryError.h"
#include "VekReturnManager.h"
#include "VekUnicodeString.h"

namespace {

struct ClassCase {
  const char* name;
  const char* base;  // in the table below
  // Gives a new error at each call, since a handler that catches one also flushes it.
  VekError* (*make)();
  bool (*catches)(VekError* error);  // whether a handler for this class catches the error when it is raised
};

// Builds the row for class X. The lambda captures nothing, which lets it convert to the plain
// function pointer in the row; X reaches it as a template argument.
template <class X>
ClassCase Case(const char* base, VekError* (*make)()) {
  return {X::ClassName(), base, make, [](VekError* error) {
            // A handler for ThrowSmartPtr& matches only that type and types derived from it, so
            // the smart pointer types have to mirror the inheritance of the errors.
            try {
              error->raise();
            } catch (typename X::ThrowSmartPtr& caught) {
              Flush(caught);
              return true;
            } catch (...) {
              return false;
            }
            // Reached only if raise() returned without throwing, which counts as not caught.
            return false;
          }};
}
template <class X>
VekError* Make() {
  return new X(0x20001u);
}

// Each base named here needs a row of its own, and the root has the empty base, so that IsBelow
// comes to an end. Nine rows give 81 pairs of thrown class and handler.
const ClassCase kClasses[] = {
    Case<VekError>("", Make<VekError>),
    Case<VekInputError>("VekError", Make<VekInputError>),
    Case<VekInternalError>("VekError", Make<VekInternalError>),
    Case<VekResourceError>("VekError", Make<VekResourceError>),
    Case<VekOzmNoMoreMemoryError>("VekResourceError",
                                  [] { return static_cast<VekError*>(new VekOzmNoMoreMemoryError(8)); }),
    Case<VekOzmInputError>("VekInputError", Make<VekOzmInputError>),
    Case<VekOzmInternalError>("VekInternalError", Make<VekOzmInternalError>),
    Case<VekMathInputError>("VekOzmInputError", Make<VekMathInputError>),
    Case<VekMathInternalError>("VekOzmInternalError", Make<VekMathInternalError>),
};

// Climbs from base to base. VekMathInputError passes VekOzmInputError and reaches VekInputError:
// true. Looking for VekInternalError, it goes on over VekError to the empty name, which has no
// row: false. A class is below itself.
bool IsBelow(const std::string& name, const std::string& ancestor) {
  if (name == ancestor) return true;
  for (const ClassCase& entry : kClasses)
    if (entry.name == name) return IsBelow(entry.base, ancestor);
  return false;
}

TEST(Errors, AHandlerCatchesItsClassAndEveryDerivedOne) {
  for (const ClassCase& thrown : kClasses)
    for (const ClassCase& handler : kClasses) {
      SCOPED_TRACE(std::string(thrown.name) + " by " + handler.name);
      EXPECT_EQ(handler.catches(thrown.make()), IsBelow(thrown.name, handler.name));
      // The first error was used up by the raise, so the questions by name need a second one.
      VekError* error = thrown.make();
      EXPECT_EQ(error->IsAKindOf(handler.name) != 0, IsBelow(thrown.name, handler.name));
      EXPECT_EQ(error->GetMetaObject()->IsAKindOf(handler.name) != 0, IsBelow(thrown.name, handler.name));
      Flush(error);
    }
}

struct PlanetError : VekErrorClass<PlanetError, VekInputError> {
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "PlanetError"; }
  void GetErrorTable(unsigned& count, const VekErrDsc*& table) const override {
    // Static, because the table is handed out by pointer and is read after this method has
    // returned.
    static constexpr VekErrDsc kTexts[] = {
        VekErrorText<"Short.", "Can not reach %2 from %1, %1 is 100%% gone.">(0x20001, "Gone"),
        VekErrorText<"Short.", "%!!">(0x20002, "Odd"),
        VekErrorText<"Short.",
                     "A text of more than a hundred and twenty-seven characters is stored in two pieces, because seven "
                     "bits count the characters of a piece: %3">(0x20003, "Long"),
    };
    // Has to equal the number of rows above, as the reader gets only a bare pointer.
    count = 3;
    table = kTexts;
  }
};

// The rows cover four ways to a text: by number, by key with number 0, a parameter that was not
// given (%3 becomes nothing), and a number without a table row, where class name, hexadecimal
// number and parameters stand in for the text.
TEST(Errors, TextsInsertTheirParameters) {
  struct {
    PlanetError error;
    const char* key;
    const char* text;
  } cases[] = {
      {PlanetError(0x20001u), "Gone", "Can not reach Mars from Pluto, Pluto is 100% gone."},
      {PlanetError(0u, "Odd", "Planets"), "Odd", "Pluto!"},
      {PlanetError(0x20003u), "Long",
       "A text of more than a hundred and twenty-seven characters is stored in two pieces, because seven bits count "
       "the "
       "characters of a piece: "},
      {PlanetError(7u), "", "PlanetError 0x7: Pluto, Mars"},
  };
  for (auto& [error, key, text] : cases) {
    error.SetParameters(2, "Pluto", "Mars", "not counted");
    EXPECT_STREQ(error.GetMsgId(), key);
    EXPECT_STREQ(error.GetMessageText().ConvertToChar(), text);
    // The clone is reached through the base pointer, so its text and class name prove that the
    // derived type and the parameters came along.
    VekError* copy = error.CloneSelf();
    EXPECT_STREQ(copy->GetMessageText().ConvertToChar(), text);
    EXPECT_STREQ(copy->IsA(), "PlanetError");
    Flush(copy);
  }
}

// Counts the deletions of an error.
struct WatchedError : VekErrorClass<WatchedError, VekInputError> {
  explicit WatchedError(int& deletions) : VekErrorClass(1u), deletions_(deletions) {}
  ~WatchedError() override { ++deletions_; }
  static const char* ClassName() { return "WatchedError"; }
  int& deletions_;
};

TEST(Errors, AGuardPassesTheSameErrorOnAndNothingIsLost) {
  int deletions = 0;
  auto* thrown = new WatchedError(deletions);
  bool operatorDeleted = false;
  VekError* kept = VekGuard([&] {
    // Stands outside the try block so that it is still alive in the handler that calls Rethrow().
    OzmTkCompatCtx context;
    try {
      thrown->Throw("run.cpp", 12);
    } catch (...) {
      operatorDeleted = true;
      context.Rethrow();
    }
  });
  EXPECT_TRUE(operatorDeleted);
  EXPECT_EQ(kept, thrown);
  EXPECT_EQ(kept->GetSourceLine(), 12);
  // Nothing is deleted yet: the guard handed the error to its caller, who has to flush it.
  EXPECT_EQ(deletions, 0);
  Flush(kept);
  EXPECT_EQ(kept, nullptr);
  EXPECT_EQ(deletions, 1);
  EXPECT_EQ(OzmTkCompatCtx::Depth(), 0);

  kept = VekGuard([&] { (new WatchedError(deletions))->raise_ptr(); });
  EXPECT_STREQ(kept->IsA(), "WatchedError");
  Flush(kept);
  kept = VekGuard([] { throw std::bad_alloc(); });
  EXPECT_TRUE(VekIsNoMoreMemory(kept));
  Flush(kept);
  EXPECT_EQ(VekGuard([] {}), nullptr);
  // An int is no error of this family and passes through the guard unchanged, while bad_alloc
  // above was turned into an error object.
  EXPECT_THROW(VekGuard([] { throw 5; }), int);
  EXPECT_EQ(deletions, 2);
}

// With both flags false, the end of the manager raises its error although 7 was about to be
// returned. With the int on its way the manager must stay silent, because a second exception
// during unwinding would end the program.
int RunWithReturnManager(bool discards, bool throwsToo, int& deletions) {
  VekReturnManager manager;
  manager.SetError(new WatchedError(deletions));
  manager.SetErrorForNullPointer();  // the first error wins
  if (throwsToo) throw 5;
  if (discards) manager.Discard();
  return 7;
}

TEST(Errors, AReturnManagerRaisesUnlessAnotherExceptionIsOnItsWay) {
  int deletions = 0;
  EXPECT_THROW(RunWithReturnManager(false, false, deletions), WatchedError::ThrowSmartPtr);
  EXPECT_THROW(RunWithReturnManager(false, true, deletions), int);
  EXPECT_EQ(RunWithReturnManager(true, false, deletions), 7);
  // Three runs with one watched error each: whether raised, held back or discarded, each is
  // deleted once.
  EXPECT_EQ(deletions, 3);
}

TEST(Errors, AFatalErrorIsAnErrorNotTheEnd) {
  try {
    VekFatalError("AssertionFailed:x != NULL", "x.cpp", 3);
  } catch (VekInternalError::ThrowSmartPtr& caught) {
    EXPECT_STREQ(caught->GetMessageText().ConvertToChar(), "AssertionFailed:x != NULL");
    return;
  }
  // Reached only when nothing was thrown, since the handler returns before it.
  FAIL();
}

}  // namespace

// What records are made of: packs that are compared, free-form data, and values brought to another scale.

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <memory>

#include "GrowsWithin.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCurveDeviation.h"
#include "VekError.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekFrFStreamUtil.h"
#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathFunctionXY.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "VekSurEvalLocal.h"
#include "VekTorus.h"
#include "VekUnicodeString.h"
#include "pelmora/distance/VekEquationDistancePtCrv.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/projection/VekEquationProjectionPtCrv.h"
#include "pelmora/projection/VekFunctionInitProjIsopar.h"

namespace {

using Check = VekOzmOperator::VekCheckDiagnostic;
constexpr Check kOK = VekOzmOperator::VekCheckOK, kWarning = VekOzmOperator::VekCheckWarning,
                kError = VekOzmOperator::VekCheckError;

// A model at a scale of its own: coordinates and radii are multiplied by s and the resolution is
// as well, so the same numbers give the same shape measured in resolutions. The destructor closes
// the factory, so this is passed by reference and not copied.
struct Container {
  VekGeoFactory* factory;
  double s;  // its scale
  explicit Container(double scale) : factory(VekCreateOzmContainer(1e-3 * scale)), s(scale) {}
  ~Container() { VekCloseOzmContainer(factory); }
  VekMathPoint At(double x, double y, double z) const { return VekMathPoint(x * s, y * s, z * s); }
  // Only the origin is scaled; the directions keep their length of 1.
  VekMathPlane PlaneAt(double z) const {
    return VekMathPlane(At(1, 2, z), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  }
  // Through points of a wave in the plane at height z.
  VekCurve* Wave(double z, int points) const {
    VekMathSetOfPointsND set(3);
    for (int i = 0; i < points; ++i) {
      // Spreads the points evenly from x = 0 to 60, so at least two are needed or the division is
      // by zero. The sine takes the unscaled x, which keeps the number of waves the same at each
      // scale.
      const double x = 60. * i / (points - 1), p[3] = {x * s, 10 * std::sin(x / 10) * s, z * s};
      set.AddPoint(p);
    }
    return factory->CreateSpline(set);
  }
};

// Everything in planes of constant z, so that a change of z is the distance.
void Add(const Container& in, int kind, double z, VekGeometryPack& pack) {
  // Kinds 0 to 3 are a point, a line, a circle and a spline, and any other is a torus. The angles
  // are left unscaled, unlike the radii.
  switch (kind) {
    case 0:
      return pack.AddPoint(in.factory->CreateCartesianPoint(in.At(5, 6, z)));
    case 1:
      return pack.AddCurve(in.factory->CreateLine(in.At(0, 0, z), in.At(30, 40, z)));
    case 2:
      return pack.AddCurve(in.factory->CreateCircle(25 * in.s, in.PlaneAt(z), 0.4, 5));
    case 3:
      return pack.AddCurve(in.Wave(z, 30));
    default: {
      VekSurface* torus = in.factory->CreateTorus(
          VekMathAxis(in.At(1, 2, z), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
          50 * in.s, 0.3, 4, 9 * in.s, 1, 2);
      return pack.AddSurface(torus);
    }
  }
}

}  // namespace

TEST(ReplayPacks, MeasureChangesInResolutions) {
  VekOzmOutput quiet;
  for (const double scale : {1., 0.01, 100.})
    for (int kind = 0; kind <= 4; ++kind)
      for (const auto& [change, expected] :
           {std::pair{1e-9, kOK}, {0.5, kOK}, {2., kind < 4 ? kWarning : kOK}, {6., kError}}) {
        // Before and after have a container each, as a record and the run that is compared with it
        // would.
        const Container before(scale), after(scale);
        VekGeometryPack recorded(nullptr, nullptr), current(nullptr, nullptr);
        // Another element first: points and curves may change places, surfaces keep their order.
        Add(before, kind, 500, recorded);
        Add(before, kind, 3, recorded);
        // At scale 100 a change of 2 moves z from 300 to 300.2, and with a resolution of 0.1 that
        // is two resolutions. Points and curves are added in the opposite order to the record,
        // surfaces in the same one. The element at 500 is too far off to be taken for the other.
        Add(after, kind, kind < 4 ? 3 + change * 1e-3 : 500, current);
        Add(after, kind, kind < 4 ? 500 : 3 + change * 1e-3, current);
        EXPECT_EQ(current.Compare(&recorded, &quiet), expected) << scale << " " << kind << " " << change;
      }
}

// Both halves of a fold cover each other: each is compared with the one that runs the same way.
TEST(ReplayPacks, HalvesOfAFoldAreToldApart) {
  const Container in(1);
  VekOzmOutput quiet;
  VekGeometryPack recorded(nullptr, nullptr), current(nullptr, nullptr);
  // The offset of 1e-8 is far below the resolution of 1e-3. It keeps the recorded line from being
  // exactly equal without making it a change.
  const VekMathPoint a(0, 0, 0), b(30, 40, 0), beside(1e-8, 0, 0);
  // Both lines cover the same points, so distance alone can not tell them apart; only the
  // direction can.
  current.AddCurve(in.factory->CreateLine(a, b)), current.AddCurve(in.factory->CreateLine(b, a));
  recorded.AddCurve(in.factory->CreateLine(beside, b)), recorded.AddCurve(in.factory->CreateLine(b, a));
  EXPECT_EQ(current.Compare(&recorded, &quiet), kOK);

  // A closed curve and its way back begin at one place.
  VekGeometryPack rings(nullptr, nullptr), recordedRings(nullptr, nullptr);
  const VekMathVector x(1, 0, 0), y(0, 1, 0);
  for (const double sense : {1., -1.}) {
    rings.AddCurve(in.factory->CreateCircle(5, VekMathPlane(a, x, sense * y)));
    // The sign is the opposite of the one above, so the rings that run the same way stand at
    // different places in the two packs. Pairing them by order would match each with its reverse.
    recordedRings.AddCurve(in.factory->CreateCircle(5, VekMathPlane(beside, x, -sense * y)));
  }
  EXPECT_EQ(rings.Compare(&recordedRings, &quiet), kOK);
}

// A pipe of many pieces. Ten times as many take hardly more than ten times as long, as most are far from each other.
TEST(ReplayPacks, HundredsOfCurvesAreCompared) {
  VekOzmOutput quiet;
  // Returns the time of one comparison of two equal zigzags. Piece 0 goes from (0, 0) to (10, 5),
  // piece 1 on to (20, 0), so neighbours share an end and the others lie apart.
  const auto measure = [&](int count) {
    const Container in(1);
    VekGeometryPack recorded(nullptr, nullptr), current(nullptr, nullptr);
    for (int i = 0; i < count; ++i)
      for (VekGeometryPack* const pack : {&recorded, &current})
        pack->AddCurve(in.factory->CreateLine(in.At(10 * i, i % 2 * 5, 0), in.At(10 * i + 10, (i + 1) % 2 * 5, 0)));
    const double time = TimeOf([&] { EXPECT_EQ(current.Compare(&recorded, &quiet), kOK); });
    // One more pair with a gap of 0.1, which is 100 resolutions. It shows that what makes the
    // search quick does not overlook a change, and it is not part of the measured time.
    current.AddCurve(in.factory->CreateLine(in.At(0, 0, 0), in.At(0, 5, 0)));
    recorded.AddCurve(in.factory->CreateLine(in.At(0, 0, 0.1), in.At(0, 5, 0.1)));
    EXPECT_EQ(current.Compare(&recorded, &quiet), kError);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(35, measure, 30, 300));  // between 10 and 100
}

TEST(ReplayPacks, TellOtherCurvesWithTheSamePoints) {
  const Container in(1);
  VekMathSetOfPoints poles(4);
  for (int i = 0; i < 4; ++i) poles[i] = VekMathPoint(10. * i, i * i, 0);
  VekError* error = nullptr;
  const double ends[2] = {0, 30};
  // Four knots at each end make 8, and 8 less the degree of 3 less 1 gives the 4 poles above.
  const int full[2] = {4, 4};
  const VekKnotVector knots(VekGetDefaultTolerance(), error, 3, 0, 2, ends, full);
  VekFrFNurbsMultiForm form(poles, 0, knots, 3, 1, nullptr, VekGetDefaultTolerance());
  VekCurve* const simple = form.ConvertToNurbsCurve(in.factory);
  // Puts knots at 3, 6 and so on to 27, which cuts the single arc into ten without changing its
  // shape. The form is altered in place, so each curve has to be converted before the next step.
  for (int i = 1; i < 10; ++i) form.KnotInsertion(3. * i, 1, 1e-9);
  VekCurve* const cut = form.ConvertToNurbsCurve(in.factory);
  // Turns the form that is already cut, so this curve and the cut one have equally many arcs and
  // differ in direction alone.
  form.Invert();
  VekCurve* const inverted = form.ConvertToNurbsCurve(in.factory);
  VekCurve* const line = in.factory->CreateLine(in.At(0, 0, 0), in.At(30, 0, 0));

  // The two cases with the same shape show that the number of arcs counts in one direction only:
  // fewer than recorded are accepted, more are an error. The last case is 0.2 away, or 200
  // resolutions, and passes only because its factor allows 1000.
  const struct {
    const char* name;
    const VekCurve *current, *recorded;
    double factor;
    Check expected;
  } cases[] = {{"itself", simple, simple, 0, kOK},
               {"fewer arcs", simple, cut, 0, kOK},
               {"more arcs", cut, simple, 0, kError},
               {"the other way round", inverted, cut, 0, kError},
               {"another curve", line, simple, 0, kError},
               {"nothing", nullptr, simple, 0, kError},
               {"far away, as allowed", in.factory->CreateLine(in.At(0, 0, 0.2), in.At(30, 0, 0.2)), line, 1000, kOK}};
  VekOzmOutput quiet;
  for (const auto& c : cases) {
    VekGeometryPack recorded(nullptr, nullptr), current(nullptr, nullptr);
    recorded.AddCurve(c.recorded);
    current.AddCurve(c.current);
    VekRawColldouble factors[3];
    // The list at index 1 is the one for curves. Where the factor is 0 all three stay empty, and
    // the usual limits hold.
    if (c.factor > 0) factors[1].Append(c.factor);
    EXPECT_EQ(current.Compare(&recorded, &quiet, 0, 0, factors), c.expected) << c.name;
  }
}

TEST(ReplayPacks, DeviationIsTheGapBetweenTheCurves) {
  const Container in(1);
  const auto deviation = [](const VekCurve* a, const VekCurve* b) {
    return VekCurveDeviation(a, a->GetLimits()).GetDistanceTo(VekCurveDeviation(b, b->GetLimits()));
  };
  const VekCurve* const arc = in.factory->CreateCircle(50, in.PlaneAt(0), 0, 2);
  // Arcs about one centre over the same angles are apart by the difference of their radii
  // everywhere.
  EXPECT_NEAR(deviation(arc, in.factory->CreateCircle(50.25, in.PlaneAt(0), 0, 2)), 0.25, 1e-12);
  // One arc ends 0.5 radians before the other. Its end is the nearest point to the far end, so the
  // gap is the chord 2 * 50 * sin(0.25), about 24.7.
  EXPECT_NEAR(deviation(arc, in.factory->CreateCircle(50, in.PlaneAt(0), 0, 1.5)), 100 * std::sin(0.25), 1e-9);
  // Two stretches of one coil: where one has begun and the other has not, the next turn is the nearest.
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= 2000; ++i) {
    // A radius of 20 that rises by 0.1 for each radian, so one turn lies 0.2 * pi, about 0.63,
    // above the one before. The angle goes up to 200, nearly 32 turns.
    const double a = 0.1 * i, p[3] = {20 * std::cos(a), 20 * std::sin(a), 0.1 * a};
    points.AddPoint(p);
  }
  const VekCurve* const coil = in.factory->CreateSpline(points);
  const auto stretch = [&](double low, double high) {
    VekCrvParam from, to;
    from.SetParam(low, coil->GetLimits()), to.SetParam(high, coil->GetLimits());
    return VekCurveDeviation(coil, VekCrvLimits(from, to));
  };
  EXPECT_LT(stretch(0.2, 0.8).GetDistanceTo(stretch(0.2, 0.8)), 1e-12);
  // The second stretch begins 0.005 of 200, or one radian, later. Along the coil that is about 20,
  // but the next turn is only 0.63 away. The division by the hypotenuse makes the rise a
  // perpendicular distance, as the coil climbs 0.1 over 20.
  EXPECT_NEAR(stretch(0.2, 0.8).GetDistanceTo(stretch(0.205, 0.8)), 0.2 * M_PI / std::hypot(1, 0.005), 1e-6);
}

TEST(ReplayPacks, FreeFormDataGrowWithTheScale) {
  const Container in(1);
  const VekCurve* const arc = in.factory->CreateCircle(50, in.PlaneAt(0), 0.2, 2);
  const VekSurface* const torus = in.factory->CreateTorus(
      VekMathAxis(in.At(1, 2, 3), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 50, 0.3, 1.5,
      9, 1, 2);
  VekFrFNurbsMultiForm curve(arc, nullptr, VekGetDefaultTolerance());
  const VekFrFNurbsBipar surface(torus, nullptr, VekGetDefaultTolerance());
  // Narrower limits than those it was made with, so that the reading below has limits of its own
  // to scale.
  curve.SetLimits(20, 60);

  VekFrFStreamUtil util;
  VekOzmStream written;
  util.WriteFrFNurbsMultiForm(written, 0, &curve);
  // Nothing is written on purpose between the two forms: the reader has to recognize it and still
  // find the surface that follows.
  util.WriteFrFNurbsMultiForm(written, 0, nullptr);
  util.WriteFrFNurbsBipar(written, 0, &surface);
  std::vector<unsigned char> bytes(written.GetLength());
  written.GetMemoryCopy(bytes.data(), bytes.size());

  VekOzmStream stream(bytes.data(), bytes.size());
  // Set after the writing and before the reading, so the bytes hold the original size and the
  // doubling takes place as they are read.
  util.ForceScaleRatio(2);
  // The pointer starts at a real curve, so it only ends up null if the reader sets it.
  VekFrFNurbsMultiForm *curve2 = nullptr, *none = &curve;
  VekFrFNurbsBipar* surface2 = nullptr;
  util.ReadFrFNurbsMultiForm(stream, curve2);
  util.ReadFrFNurbsMultiForm(stream, none);
  util.ReadFrFNurbsBipar(stream, surface2);
  // The reader hands over new objects, and these owners free them even if the assertion below
  // leaves the test.
  const std::unique_ptr<VekFrFNurbsMultiForm> ownsCurve(curve2);
  const std::unique_ptr<VekFrFNurbsBipar> ownsSurface(surface2);
  ASSERT_TRUE(curve2 && !none && surface2);
  double low, high;
  curve2->GetLimits(low, high);
  // Compared exactly, as doubling a number of this kind brings no rounding.
  EXPECT_TRUE(curve2->IsLimited() && low == 40 && high == 120);
  VekMathPoint p, p2;
  curve.Eval(7., 1, VekCrvEvalCommand::EvalPoint, &p);
  // The parameters grow along with the shape, so the same place is now at 14 instead of 7.
  curve2->Eval(14., 1, VekCrvEvalCommand::EvalPoint, &p2);
  EXPECT_LT(p2.DistanceTo(VekMathPoint(2 * p[0], 2 * p[1], 2 * p[2])), 1e-12);
  VekSurEvalLocal at, at2;
  const double* u = surface.GetKnotVectorU()->GetKnots();
  const double* v = surface.GetKnotVectorV()->GetKnots();
  // A place 0.3 of the way through the first span in u and 0.6 in v. For the second surface both
  // weights are doubled, since its knots have doubled too.
  surface.Eval(0.7 * u[0] + 0.3 * u[1], 0.4 * v[0] + 0.6 * v[1], 1, at);
  surface2->Eval(1.4 * u[0] + 0.6 * u[1], 0.8 * v[0] + 1.2 * v[1], 1, at2);
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(at2.values[i], 2 * at.values[i], 1e-12);
}

TEST(ReplayPacks, EquationsOfOperatorsComeBack) {
  const Container in(1);
  const VekMathFunctionX *x, *y, *z;
  // The curve keeps its equations and nothing here deletes them, so the container has to last as
  // long as the functions built on them.
  in.Wave(3, 8)->GetEquation(x, y, z);
  const VekMathFunctionXY* surface[3];
  in.factory->CreatePlane(in.PlaneAt(3))->GetEquation(surface[0], surface[1], surface[2]);
  const VekTolerance& tolerance = VekGetDefaultTolerance();
  const VekMathPoint point(4, 5, 6);
  const double p[3] = {4, 5, 6}, direction[3] = {0, 0.6, 0.8};
  const VekEquationProjectionPtCrv projection(nullptr, point, x, y, z, tolerance);
  const VekEquationDistancePtCrv distance(nullptr, point, x, y, z, tolerance);
  // Takes the point as plain numbers, along with a direction of length 1, as 0.36 and 0.64 add up
  // to 1.
  const VekFunctionInitProjIsopar start(nullptr, const_cast<VekMathFunctionXY* const*>(surface), p, direction, 11, 1,
                                        tolerance);
  for (const VekMathFunctionX* function :
       {static_cast<const VekMathFunctionX*>(&projection), static_cast<const VekMathFunctionX*>(&distance),
        static_cast<const VekMathFunctionX*>(&start)}) {
    VekMathStream written;
    function->Stream(written);
    std::vector<unsigned char> bytes(written.GetLength());
    written.GetMemoryCopy(bytes.data(), bytes.size());
    VekMathStream stream(bytes.data(), bytes.size());
    VekMathFunctionX* back = nullptr;
    // Only the base class is named here, so the stream itself has to tell which kind of function
    // to build. The check of IsA below shows that it did.
    VekMathFunctionGeneral::UnStream(stream, back, tolerance);
    const std::unique_ptr<VekMathFunctionX> owner(back);
    ASSERT_NE(back, nullptr) << function->IsA();
    EXPECT_STREQ(back->IsA(), function->IsA());
    // Exactly equal and not merely near: the function that was read back has to hold the same
    // numbers to the last bit.
    EXPECT_EQ(back->Eval(21.5), function->Eval(21.5)) << function->IsA();
  }
}

TEST(ReplayPacks, AnswerTheContainerOfWhatTheyHold) {
  const Container from(1);
  VekGeometryPack pack(nullptr, nullptr);
  VekGeoFactory* read[2];
  // The same pack reads twice. The second round shows that it answers the container of what it
  // holds now and not the one from the first reading.
  for (VekGeoFactory*& factory : read) {
    VekGeometryPack written(nullptr, nullptr);
    written.AddPoint(from.factory->CreateCartesianPoint(1, 2, 3));
    VekOzmStream out;
    written.Stream(out);
    std::vector<unsigned char> bytes(out.GetLength());
    out.GetMemoryCopy(bytes.data(), bytes.size());
    VekOzmStream in(bytes.data(), bytes.size());
    pack.UnStream(in, VekGeometryPack::XScaleNone);
    factory = pack.GetPoint()->GetFactory();
    EXPECT_EQ(pack.GetFactory(), factory);
  }
  // The pack had no factory of its own, so each reading brought a container, and it falls to the
  // test to close them.
  for (VekGeoFactory* factory : read) VekCloseOzmContainer(factory);
}

// A recorder then drops the record, and the run goes on.
TEST(ReplayPacks, RefuseRemovedGeometry) {
  const Container model(1);
  VekPoint* const point = model.factory->CreateCartesianPoint(1, 2, 3);
  VekCurve* const curve = model.Wave(0, 5);
  VekSurface* const surface = model.factory->CreatePlane(VekMathPlane());
  // The pointers are kept after the removal, as an operator might still hold them when its run is
  // recorded.
  for (VekGeometry* const object : std::initializer_list<VekGeometry*>{point, curve, surface})
    model.factory->Remove(object);
  VekGeometryPack pack(nullptr, model.factory);
  EXPECT_THROW(pack.AddPoint(point), VekError::ThrowSmartPtr);
  EXPECT_THROW(pack.AddCurve(curve), VekError::ThrowSmartPtr);
  EXPECT_THROW(pack.AddSurface(surface), VekError::ThrowSmartPtr);
  // A refused object must not have been entered before the exception, or the pack would still
  // count it.
  EXPECT_EQ(pack.GetNumberOfGeometry(), 0);
}

TEST(ReplayPacks, ValuesFollowTheScaleAskedFor) {
  // Resolved here, because in the command started below the same path would name the shell.
  const std::string self = std::filesystem::read_symlink("/proc/self/exe");
  for (const char* scale : {"", "1000"})
    EXPECT_EQ(std::system(("VekOzmDebug=1 OzmScaleValue=" + std::string(scale) + " '" + self +
                           "' --gtest_also_run_disabled_tests --gtest_filter=ReplayPacksElsewhere.* > /dev/null")
                              .c_str()),
              0);
}

// The other half of the test above.
TEST(ReplayPacksElsewhere, DISABLED_Scale) {
  using Manager = VekGeoQBRScaleManager;
  const char* asked = std::getenv("OzmScaleValue");
  // An unset variable and an empty one both mean scale 1.
  const double ratio = asked && *asked ? std::atof(asked) : 1;

  // Recorded here, at the scale asked for.
  VekOzmStream written;
  Manager::WriteScaleInfo(written);
  std::vector<unsigned char> bytes(written.GetLength());
  written.GetMemoryCopy(bytes.data(), bytes.size());
  VekOzmStream stream(bytes.data(), bytes.size());
  double recorded = 0;
  Manager::ReadScaleInfo(stream, recorded);
  EXPECT_EQ(recorded, ratio);
  Manager* manager = nullptr;
  // Success with a null manager means that record and process have the same scale. The return
  // value alone therefore does not tell whether there is something to scale.
  EXPECT_TRUE(Manager::GetScaleManager(recorded, "", manager));
  EXPECT_EQ(manager, nullptr);  // nothing to scale
  // A recorded scale of 0 can not be related to any other, so it is refused.
  EXPECT_FALSE(Manager::GetScaleManager(0, "", manager));

  // Recorded at scale 1.
  EXPECT_TRUE(Manager::GetScaleManager(1, "", manager));
  EXPECT_EQ(manager != nullptr, ratio != 1);
  // At scale 1 there is nothing more to try; the numbers below hold for 1000 only.
  if (!manager) return;
  double value = 3;
  // The power is 2, so 3 is multiplied by 1000 twice. With power 0 on the next line it has to stay
  // as it is.
  EXPECT_TRUE(manager->ScaleDouble(value, 2) && value == 3e6);
  EXPECT_TRUE(manager->ScaleDouble(value, 0) && value == 3e6);
  delete manager;

  // A law that two inputs share is brought to the scale once.
  VekGeoFactory* factory = VekCreateOzmContainer();
  // Goes from 1 at parameter 0 to 2 at parameter 10, so it is 1.5 halfway.
  VekLaw* const law = factory->CreateLinearLaw(0, 1, 10, 2);
  manager = new Manager(factory);
  ASSERT_TRUE(manager->ApplyScale());
  // From here on the manager is responsible for the factory, which is why the test deletes the
  // manager and does not close the container itself.
  manager->SetOwnerFactory(true);
  manager->SetOwnerFactoryScaled(true);
  for (int i = 0; i < 2; ++i) {
    // Parameters take the power 1 and values the power 2. The end moves from 10 to 10000, and
    // halfway, at 5000, 1.5 becomes 1.5 million. If the second round scaled the law again, its end
    // would be at ten million.
    const auto* scaled = static_cast<VekLaw*>(Manager::GetScaledLaw(manager, law, 1, 2, ""));
    double start, end;
    scaled->GetLimits(start, end);
    EXPECT_EQ(end, 1e4);
    EXPECT_NEAR(scaled->Eval(5000), 1.5e6, 1e-6);
  }
  delete manager;
}

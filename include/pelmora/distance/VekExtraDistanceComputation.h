#pragma once

#include <functional>
#include <vector>

#include "VekCrvParam.h"
#include "VekMathVector.h"
#include "VekSurParam.h"
#include "pelmora/distance/VekExtraDistanceImp.h"

// Finds the places where the distance between two elements is least or greatest, in closed form. The kind is chosen for
// each element.
//
// On a circle, cylinder or sphere, "least" means the side that faces the other element, and "greatest" the opposite
// side, as seen from centres and axes. Lines and planes have no such choice, and their type becomes None.
class PELMORA_EXPORT VekExtraDistanceComputation : public VekExtraDistanceImp {
 public:
  // The type of a point is not used.
  VekExtraDistanceComputation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                              const VekExtraDistanceElement& first, const VekExtraDistanceElement& second,
                              VekLocalDistanceType type1, VekLocalDistanceType type2 = LocalDistanceNone);

  using VekExtraDistanceImp::Get;
  void Get(VekLocalDistanceType& type, VekRawColldouble& distances, VekListPtrVekCrvParam& params) override;
  void Get(VekLocalDistanceType& type1, VekLocalDistanceType& type2, VekRawColldouble& distances,
           VekListPtrVekCrvParam& params1, VekListPtrVekCrvParam& params2) override;
  void Get(VekLocalDistanceType& type, VekRawColldouble& distances, VekListPtrVekSurParam& params) override;
  void Get(VekLocalDistanceType& type1, VekLocalDistanceType& type2, VekRawColldouble& distances,
           VekListPtrVekSurParam& surParams, VekListPtrVekCrvParam& crvParams) override;
  void Get(VekLocalDistanceType& type1, VekLocalDistanceType& type2, VekRawColldouble& distances,
           VekListPtrVekSurParam& params1, VekListPtrVekSurParam& params2) override;

  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunSurSur() override;
  int RunSurCrv() override;
  int RunSurPt() override;
  int RunCrvCrv() override;
  int RunCrvPt() override;
  void DumpInputDetails(VekOzmOutput& out) override;
  int RunOperator() override;

 private:
  struct Extremum {
    double distance = 0;
    VekSurParam surParam[2];  // of each element, the one that suits it
    VekCrvParam crvParam[2];
  };
  // What an element is: a place, up to three directions, a radius.
  struct Shape {
    enum { kOther, kPoint, kLine, kPlane, kCircle, kCylinder, kSphere } kind = kOther;
    VekMathPoint origin;
    VekMathVector axis, first, second;  // of unit length; the axis of a plane or circle is its normal
    double radius = 0;
  };
  using Points = std::vector<VekMathPoint>;

  Shape Recognize(const VekExtraDistanceElement& element) const;
  Points GetPlaces(int element) const;  // its middle, then its ends and corners
  int Decline();                        // no extremum on either element; 0
  int Finish(int element);              // no extremum on this one, when nothing was found; 0
  // Adds what stands between a place on each element; false when one of them lies outside.
  bool Add(const VekMathPoint& first, const VekMathPoint& second);
  bool Add(int element, const VekMathPoint& place, const VekMathPoint& other);  // the first one on this element
  bool Place(int element, const VekMathPoint& place, Extremum& extremum) const;

  // From the centre or axis of one round element to that of another one, and the sides of both that were asked for.
  bool AddRound(const VekMathPoint& a, double radiusA, const VekMathPoint& b, double radiusB,
                const VekMathVector& between);
  VekMathVector GetDirection(const VekMathPoint& from, const VekMathPoint& to, const VekMathVector& fallback) const;
  bool AddRound(const Shape& a, const Shape& b, const VekMathPoint& from, const VekMathPoint& to);
  // From the axis or centre of a round element.
  VekMathVector GetOutwards(const Shape& shape, const VekMathPoint& place) const;
  VekMathPoint GetCentreNear(const Shape& shape, const VekMathPoint& place) const;  // on the axis, or the centre

  // Adds the places of a circle where its distance from a shape (a point, line or plane) is extreme; the better end of
  // its limits where there is none inside them. Nearer ones come first. A circle that is equally far all round has one
  // place, the first that can be added.
  void AddOnCircle(int element, const Shape& circle, const Shape& other, VekLocalDistanceType type,
                   const std::function<bool(const VekMathPoint&)>& add);

  int RunCircleLine(int circle);
  int RunCircleCircle(const Shape& a, const Shape& b);
  int RunRoundPlane(int round, const Shape& shape, const Shape& plane);
  int RunCylinderCylinder(const Shape& a, const Shape& b);
  int RunCylinderLine(const Shape& cylinder, const Shape& line);
  int RunSphereLine(const Shape& sphere, const Shape& line);
  int RunCylinderCircle(const Shape& cylinder, const Shape& circle);
  int RunSphereCircle(const Shape& sphere, const Shape& circle);

  void GetDistances(VekRawColldouble& distances) const;
  void GetParams(int element, VekListPtrVekCrvParam& params) const;
  void GetParams(int element, VekListPtrVekSurParam& params) const;
  void TellPlaces(VekOzmOutput& out, const Extremum& extremum) const;

  std::vector<Extremum> extrema_;
};

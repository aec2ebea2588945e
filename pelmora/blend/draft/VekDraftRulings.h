#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "VekCrvParam.h"
#include "VekMathVector.h"
#include "VekRulings.h"

class VekCurve;
struct VekSimpleDraftSurfaceCreationData;

// The straight lines of a draft: one from each place of the profile, by the profile's parameter.
//
// A draft of constant angle has tangent planes that make the angle with the pulling direction. With an edge in the data
// the angle may follow a law: a ruling then lies in the plane of the pulling direction and of the support's normal, and
// makes the angle with the former. Where a draft ends at a kink of its profile, the ruling is that of the part inside.
class VekDraftRulings {
 public:
  // Everything is borrowed.
  static std::unique_ptr<const VekDraftRulings> Create(const VekSimpleDraftSurfaceCreationData& draft);
  virtual ~VekDraftRulings() = default;

  const VekCurve& GetProfile() const { return profile_; }
  // Positive, and not above 1, where there is a ruling that leaves the profile; the square of a sine.
  double EvalRoom(double t) const { return EvalRoomAt(GetSteady(t)); }
  // Only where there is room.
  VekRuling Expand(double t) const;
  // Whether the last ruling is known where the room ends.
  virtual bool HasLastRuling() const = 0;
  // The rulings have not met at a length where square + length * turn is positive.
  struct Fold {
    double square, turn;
  };
  Fold EvalFold(double t) const { return EvalFoldAt(GetSteady(t)); }
  VekMathVector EvalTangent(double t) const;  // of the profile; beside a place where it stands still
  // Its sign is the side of the pulling direction on which the tangent plane lies.
  double EvalSide(double t) const;
  // Where the rulings may turn abruptly, in increasing order.
  virtual std::vector<double> FindJumps() const;
  // Whether all rulings are alike: the draft of a line is a plane then, that of a circle a cone or a cylinder.
  virtual bool IsUniform() const = 0;

 protected:
  VekDraftRulings(const VekSimpleDraftSurfaceCreationData& draft, const VekMathVector& direction);
  // The same where the profile does not stand still.
  virtual double EvalRoomAt(double t) const = 0;
  virtual VekRuling ExpandAt(double t) const = 0;
  virtual Fold EvalFoldAt(double t) const;
  std::optional<int> FindEnd(double t) const;  // of the draft: 0 low, 1 high
  VekCrvParam Locate(double t) const;          // on the profile
  const VekCurve& profile_;
  const VekMathVector direction_;  // unit

 private:
  // Where a profile stands still, as drawings do at their corners, its direction is rounding. Rulings there are those
  // of the nearest place on the same arc that is clear of it.
  struct Steady {
    int arc;
    double ends[2];  // infinite where the arc does not stand still
  };
  Steady FindSteady(int arc) const;
  double GetSteady(double t) const;

  const VekCrvParam ends_[2];             // on the arcs inside
  mutable std::optional<Steady> steady_;  // of the arc that was asked for last
};

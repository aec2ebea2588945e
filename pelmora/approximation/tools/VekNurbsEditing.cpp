/*
 * Checks and carries out edits of knots and degree along one parameter of NURBS data that derived
 * classes hold. Do sends a recorded edit to the method for its kind; that method tests its
 * arguments, then calls a virtual such as Insert or Change and ends in Done, which notes the
 * change. Ranks count distinct knots from 1, and two parameters are near when the way between
 * their points is shorter than the tolerance. Edits can also be written and read back in another
 * scale, and Has compares the knots with an edit afterwards.
 */
#include "VekNurbsEditing.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <memory>

#include "VekMeasureWay.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekTolerance.h"

using Info = VekNurbsToolsInfo;

// Null values leave the vector empty while number keeps the count, so a count of 3 without values
// ends as a missing argument in MultipleKnotInsertion and is not taken for nothing to insert.
VekNurbsEdit VekNurbsEdit::MakeInsertions(int count, const double* values, const int* multiplicities) {
  VekNurbsEdit edit{.kind = kInsertions, .number = count};
  if (count > 0 && values) edit.values.assign(values, values + count);
  if (count > 0 && multiplicities) edit.multiplicities.assign(multiplicities, multiplicities + count);
  return edit;
}

// The edit gets its own copy of the knots. Null leaves the optional empty, which ChangeKnotVector
// answers with a missing argument.
VekNurbsEdit VekNurbsEdit::MakeKnots(const VekKnotVector* knots, int left, int right) {
  VekNurbsEdit edit{.kind = kKnots, .left = left, .right = right};
  if (knots) edit.knots = *knots;
  return edit;
}

void VekNurbsEdit::Dump(VekOzmOutput& out) const {
  // Indexed by kind, so the names must keep the order of the enum, and a new kind needs a name
  // here.
  constexpr const char* kNames[] = {"Convert",
                                    "Knot Insertion",
                                    "Multiple Knot Insertion",
                                    "Knot Removal",
                                    "Knot Replace",
                                    "Change Knot Vector",
                                    "Impose Multiplicity",
                                    "Impose Degree",
                                    "Active Split",
                                    "Invert",
                                    "ExchangeUV",
                                    "Deformation"};
  out << "Operation type = " << kNames[kind] << "\n";
}

// The order is the format: Read takes the items in this very order, with each vector behind its
// count.
void VekNurbsEdit::Write(VekOzmStream& stream) const {
  for (const int value : {static_cast<int>(kind), number, multiplicity, left, right}) stream.WriteLong(value);
  stream.WriteDouble(low);
  stream.WriteDouble(high);
  stream.WriteLong(static_cast<int>(values.size()));
  for (const double value : values) stream.WriteDouble(value);
  stream.WriteLong(static_cast<int>(multiplicities.size()));
  for (const int value : multiplicities) stream.WriteLong(value);
  stream.WriteKnotVector(knots ? &*knots : nullptr);
}

// Parameter values are multiplied by ratio, while ranks, degrees, orders and multiplicities are
// counts and stay. With a ratio of 10 a low of 0.5 becomes 5.
void VekNurbsEdit::Read(VekOzmStream& stream, double ratio, const VekTolerance& tolerance) {
  int type = 0;
  for (int* const value : {&type, &number, &multiplicity, &left, &right}) stream.ReadLong(*value);
  if (type < kConversion || type > kDeformation) stream.Fail("an edit", "another number");
  kind = static_cast<Kind>(type);
  stream.ReadDouble(low);
  stream.ReadDouble(high);
  low *= ratio, high *= ratio;
  values.resize(stream.ReadCount(sizeof(double)));
  for (double& value : values) stream.ReadDouble(value), value *= ratio;
  multiplicities.resize(stream.ReadCount(sizeof(int)));
  for (int& value : multiplicities) stream.ReadLong(value);
  VekKnotVector* read = nullptr;
  stream.ReadKnotVector(read);
  // Frees the vector that was read; the edit keeps a scaled copy. When read is null, knots is left
  // as it was.
  const std::unique_ptr<VekKnotVector> owned(read);
  if (read) knots.emplace(*read, ratio, 0., tolerance);
}

// Conversion, exchange and deformation fall to the default and answer Ok with nothing done, so
// their work is up to the caller.
Info VekNurbsEditing::Do(const VekNurbsEdit& edit) {
  switch (edit.kind) {
    case VekNurbsEdit::kInsertion:
      return KnotInsertion(edit.low, edit.multiplicity);
    case VekNurbsEdit::kInsertions:
      return MultipleKnotInsertion(edit.number, edit.values.empty() ? nullptr : edit.values.data(),
                                   edit.multiplicities.empty() ? nullptr : edit.multiplicities.data());
    case VekNurbsEdit::kRemoval:
      return KnotRemoval(edit.number);
    case VekNurbsEdit::kReplacement:
      return KnotReplace(edit.number, edit.low, edit.left, edit.right);
    case VekNurbsEdit::kKnots:
      return ChangeKnotVector(edit.knots ? &*edit.knots : nullptr, edit.left, edit.right);
    case VekNurbsEdit::kMultiplicity:
      return ImposeMultiplicity(edit.number, edit.multiplicity);
    case VekNurbsEdit::kDegree:
      return ImposeDegree(edit.number, edit.left, edit.right);
    case VekNurbsEdit::kSplit:
      return ActiveSplit(edit.low, edit.high);
    case VekNurbsEdit::kInversion:
      return Invert();
    default:
      return VekNurbsToolsOk;
  }
}

bool VekNurbsEditing::Has(const VekNurbsEdit& edit) const {
  const VekKnotVector& knots = GetKnots();
  // A knot nearer than the tolerance will do, and so will more copies than asked: 3 satisfy a wish
  // for 2. A multiplicity of 0 is met by whatever knot is found.
  const auto has = [&](double value, int multiplicity) {
    int rank = 0;
    return LocateKnot(value, rank) == VekNurbsToolsOk && knots.GetKnotMultiplicity(rank) >= multiplicity;
  };
  switch (edit.kind) {
    case VekNurbsEdit::kConversion:
      return knots.IsContinuousOnDomain(isC1Enough ? 1 : 2, knots.GetFirstArc(), knots.GetLastArc()) != 0;
    case VekNurbsEdit::kInsertion:
    case VekNurbsEdit::kReplacement:
      return has(edit.low, edit.multiplicity);
    case VekNurbsEdit::kInsertions:
      for (size_t i = 0; i < edit.values.size(); ++i)
        if (!has(edit.values[i], i < edit.multiplicities.size() ? edit.multiplicities[i] : 0)) return false;
      return true;
    case VekNurbsEdit::kKnots:
      // Compared for equality, without a tolerance.
      return edit.knots && knots.GetFlatKnots() == edit.knots->GetFlatKnots();
    case VekNurbsEdit::kMultiplicity:
      return edit.number >= 1 && edit.number <= knots.GetNumberOfKnots() &&
             knots.GetKnotMultiplicity(edit.number) == edit.multiplicity;
    case VekNurbsEdit::kDegree:
      return knots.GetDegree() == edit.number;
    default:
      return true;
  }
}

void VekNurbsEditing::WriteSettings(VekOzmStream& stream) const {
  stream.WriteDouble(tolerance);
  for (const int value : {maxDegree, int{isC1Enough}, int{isChanged}, int{isDeformed}}) stream.WriteLong(value);
}

// Reads in the order of WriteSettings. The tolerance is a length and follows the scale; the degree
// and the flags do not.
void VekNurbsEditing::ReadSettings(VekOzmStream& stream, double ratio) {
  stream.ReadDouble(tolerance);
  tolerance *= ratio;
  stream.ReadLong(maxDegree);
  for (bool* const value : {&isC1Enough, &isChanged, &isDeformed}) *value = stream.Read<int>() != 0;
}

// The flags add up over several edits: one that keeps the shape leaves isDeformed as it is, so an
// earlier deformation is not forgotten.
Info VekNurbsEditing::Done(bool deforms) {
  isChanged = true, isDeformed |= deforms;
  return VekNurbsToolsOk;
}

// Ranks start at 1, the array at 0. With a bad rank value is not set, so look at the answer first.
Info VekNurbsEditing::GetKnot(int rank, double& value) const {
  if (rank < 1 || rank > GetKnots().GetNumberOfKnots()) return VekNurbsToolsNoSuchRank;
  value = GetKnots().GetKnots()[rank - 1];
  return VekNurbsToolsOk;
}

// Measures the way between the points, not the difference of the parameters, so that the tolerance
// is a length however the data are parametrized. A share of 0 means from, 1 means to.
double VekNurbsEditing::MeasureLength(double from, double to) const {
  return VekMeasureWay(6, [&](double share) { return Eval(std::lerp(from, to, share)); });
}

// Sets rank to the near knot, or to 0 if there is none. Callers take NoKnotThere for a success and
// go by rank. KnotTooNear means that both ends of the arc are within the tolerance.
Info VekNurbsEditing::LocateKnot(double value, int& rank) const {
  rank = 0;
  const double* knots = GetKnots().GetKnots();
  const int last = GetKnots().GetNumberOfArcs();
  // Outside the end knots the tolerance applies to the parameter itself. With knots 0, 1, 2, 3 and
  // a tolerance of 0.01, 3.005 gets rank 4 and -0.02 is refused.
  if (value < knots[0] - tolerance || value > knots[last] + tolerance) return VekNurbsToolsOutsideKnots;
  if (value < knots[0] || value > knots[last]) {
    rank = value < knots[0] ? 1 : last + 1;
    return VekNurbsToolsNoKnotThere;
  }
  // Finds the arc that ends at or after value. With knots 0, 1, 2, 3 the value 1.2 gives arc 1,
  // and the value 1 gives arc 0, at whose end it is found as rank 2. The clamp puts the first knot
  // into arc 0.
  const int arc = std::clamp(static_cast<int>(std::lower_bound(knots, knots + last, value) - knots) - 1, 0, last - 1);
  const double before = MeasureLength(knots[arc], value), after = MeasureLength(value, knots[arc + 1]);
  if (std::min(before, after) >= tolerance) return VekNurbsToolsNoKnotThere;
  rank = before <= after ? arc + 1 : arc + 2;
  return std::max(before, after) < tolerance ? VekNurbsToolsKnotTooNear : VekNurbsToolsOk;
}

// A multiplicity of 0 becomes degree - 2, such as 3 at degree 5, and goes back to the caller for
// the insertion. A value at a present knot is refused; more copies there are a matter for
// ImposeMultiplicity.
Info VekNurbsEditing::CheckInsertion(double value, int& multiplicity) const {
  int rank;
  if (const Info found = LocateKnot(value, rank); !IsOK(found)) return found;
  if (rank != 0) return VekNurbsToolsKnotExists;
  const int degree = GetKnots().GetDegree();
  if (degree < 3) return VekNurbsToolsWrongDegree;
  if (multiplicity == 0) multiplicity = degree - 2;
  return HasMultiplicity(multiplicity) ? VekNurbsToolsOk : VekNurbsToolsContinuityLost;
}

Info VekNurbsEditing::KnotInsertion(double value, int multiplicity) {
  if (const Info info = CheckInsertion(value, multiplicity); !IsOK(info)) return info;
  Insert(&value, &multiplicity, 1);
  return Done(false);
}

// Answers Ok even when no value could be accepted, so the answer does not tell how many knots were
// inserted.
Info VekNurbsEditing::MultipleKnotInsertion(int count, const double* values, const int* multiplicities) {
  if (count > 0 && !values) return VekNurbsToolsMissingArgument;
  std::map<double, int> accepted;  // one that cannot be had does not keep the others out
  for (int i = 0; i < count; ++i) {
    const double value = values[i];
    int multiplicity = multiplicities ? multiplicities[i] : 0;
    if (!IsOK(CheckInsertion(value, multiplicity))) continue;
    // The map is sorted, so measuring the way to the two neighbours is enough. Of two values too
    // near each other the first one given wins.
    const auto above = accepted.lower_bound(value);
    if (above != accepted.end() && MeasureLength(value, above->first) < tolerance) continue;
    if (above != accepted.begin() && MeasureLength(std::prev(above)->first, value) < tolerance) continue;
    accepted.emplace(value, multiplicity);
  }
  if (accepted.empty()) return VekNurbsToolsOk;
  std::vector<double> knots;
  std::vector<int> copies;
  // Insert gets the knots ascending, whatever order the caller used.
  for (const auto& [knot, multiplicity] : accepted) knots.push_back(knot), copies.push_back(multiplicity);
  Insert(knots.data(), copies.data(), static_cast<int>(knots.size()));
  return Done(false);
}

// An order of n holds n + 1 control points at its end, and the two groups must not overlap: left 1
// and right 2 need 2 + 3 = 5 points.
Info VekNurbsEditing::CheckEnds(int points, int left, int right) const {
  if (left < 0 || left > 2 || right < 0 || right > 2) return VekNurbsToolsWrongOrder;
  return points < left + 2 + right ? VekNurbsToolsTooFewPoints : VekNurbsToolsOk;
}

// Expects ascending knots with one multiplicity for each. The lists are copies, because Change
// replaces the data that they were taken from.
Info VekNurbsEditing::TakeKnots(const std::vector<double>& knots, const std::vector<int>& multiplicities, int left,
                                int right) {
  if (const Info info = CheckEnds(GetKnots().GetNumberOfControlPoints(), left, right); !IsOK(info)) return info;
  VekKnotVector next(GetKnots().GetDegree());
  next.SetNonUniformKnotVector(GetKnots().GetDegree(), static_cast<int>(knots.size()), knots.data(),
                               multiplicities.data());
  Change(next, left, right);
  return Done(true);
}

// Drops the knot with all its copies: 0, 1, 2, 3 without rank 3 becomes 0, 1, 3. The end knots
// bound the domain and have to stay.
Info VekNurbsEditing::KnotRemoval(int rank) {
  const VekKnotVector& old = GetKnots();
  if (rank < 1 || rank > old.GetNumberOfKnots()) return VekNurbsToolsNoSuchRank;
  if (rank == 1 || rank == old.GetNumberOfKnots()) return VekNurbsToolsEndKnot;
  std::vector<double> knots;
  std::vector<int> multiplicities;
  for (int i = 1; i <= old.GetNumberOfKnots(); ++i)
    if (i != rank) knots.push_back(old.GetKnots()[i - 1]), multiplicities.push_back(old.GetKnotMultiplicity(i));
  return TakeKnots(knots, multiplicities, 0, 0);
}

Info VekNurbsEditing::KnotReplace(int rank, double value, int left, int right) {
  const VekKnotVector& old = GetKnots();
  const int last = old.GetNumberOfKnots();
  if (rank < 1 || rank > last) return VekNurbsToolsNoSuchRank;
  if (rank == 1 || rank == last) return VekNurbsToolsEndKnot;
  int there;
  const Info found = LocateKnot(value, there);
  if (!IsOK(found)) return found;
  // Being near the knot that moves is fine, as that one goes away. When both ends of an arc are
  // near, one of them is another knot, so this is refused too.
  if ((there != 0 && there != rank) || found == VekNurbsToolsKnotTooNear) return VekNurbsToolsKnotExists;
  std::vector<std::pair<double, int>> all{{value, old.GetKnotMultiplicity(rank)}};
  for (int i = 1; i <= last; ++i)
    if (i != rank) all.emplace_back(old.GetKnots()[i - 1], old.GetKnotMultiplicity(i));
  // The knot may pass others on its way and takes its multiplicity along: moving rank 2 of 0, 1,
  // 2, 3 to 2.5 gives 0, 2, 2.5, 3.
  std::sort(all.begin(), all.end());
  std::vector<double> knots;
  std::vector<int> multiplicities;
  for (const auto& [knot, multiplicity] : all) knots.push_back(knot), multiplicities.push_back(multiplicity);
  return TakeKnots(knots, multiplicities, left, right);
}

Info VekNurbsEditing::ChangeKnotVector(const VekKnotVector* knots, int left, int right) {
  if (!knots) return VekNurbsToolsMissingArgument;
  // Comes first, because the tests below already rely on the points and arcs of these knots.
  if (!knots->IsSound()) return VekNurbsToolsWrongArguments;
  if (const Info info = CheckEnds(knots->GetNumberOfControlPoints(), left, right); !IsOK(info)) return info;
  if (!knots->IsContinuousOnDomain(2, knots->GetFirstArc(), knots->GetLastArc())) return VekNurbsToolsContinuityLost;
  Change(*knots, left, right);
  return Done(true);
}

Info VekNurbsEditing::ImposeMultiplicity(int rank, int multiplicity) {
  double value;
  if (const Info info = GetKnot(rank, value); !IsOK(info)) return info;
  if (rank == 1 || rank == GetKnots().GetNumberOfKnots()) return VekNurbsToolsEndKnot;
  if (!HasMultiplicity(multiplicity)) return VekNurbsToolsContinuityLost;
  const int now = GetKnots().GetKnotMultiplicity(rank);
  if (multiplicity == now) return VekNurbsToolsNothingToDo;
  if (multiplicity > now) {
    // Insert gets the wanted total, but Remove below gets the difference: going from 3 copies to 1
    // asks it for 2.
    Insert(&value, &multiplicity, 1);
    return Done(false);
  }
  Remove(value, now - multiplicity);
  // At least one copy is meant to stay, so rank still points to the same knot after the removal.
  if (GetKnots().GetKnotMultiplicity(rank) == multiplicity) return Done(true);
  // The shape is not as smooth as that: takes the nearest one that is.
  std::vector<double> knots;
  std::vector<int> multiplicities;
  for (int i = 1; i <= GetKnots().GetNumberOfKnots(); ++i) {
    knots.push_back(GetKnots().GetKnots()[i - 1]);
    multiplicities.push_back(i == rank ? multiplicity : GetKnots().GetKnotMultiplicity(i));
  }
  return TakeKnots(knots, multiplicities, 0, 0);
}

Info VekNurbsEditing::ImposeDegree(int degree, int left, int right) {
  const int now = GetKnots().GetDegree();
  // Two knots make one arc without inner knots, so degree 1 will do there; otherwise 3 is the
  // least.
  if (degree < (GetKnots().GetNumberOfKnots() < 3 ? 1 : 3) || degree > maxDegree) return VekNurbsToolsWrongDegree;
  if (degree == now) return VekNurbsToolsNothingToDo;
  if (degree > now) {
    RaiseDegree(degree - now);
    return Done(false);
  }
  int points = degree + 1;  // that are left: inner knots lose copies, too, but for one
  for (int rank = 2; rank < GetKnots().GetNumberOfKnots(); ++rank)
    points += std::clamp(GetKnots().GetKnotMultiplicity(rank) - (now - degree), 1, degree);
  if (const Info info = CheckEnds(points, left, right); !IsOK(info)) return info;
  LowerDegree(now - degree, left, right);
  return Done(true);
}

Info VekNurbsEditing::ActiveSplit(double low, double high) {
  // Written as a negation, so that NaN is refused as well.
  if (!(low < high)) return VekNurbsToolsWrongArguments;
  for (double* end : {&low, &high}) {
    int rank;
    if (const Info info = LocateKnot(*end, rank); !IsOK(info)) return info;
    // An end near a knot moves onto it, or an arc shorter than the tolerance would be left. Both
    // ends can land on the same knot, hence the second test below.
    if (rank != 0) *end = GetKnots().GetKnots()[rank - 1];
  }
  if (!(low < high)) return VekNurbsToolsWrongArguments;
  Split(low, high);
  return Done(false);
}

Info VekNurbsEditing::Invert() {
  Reverse();
  return Done(false);
}

// Looks at the multiplicities of inner knots first, then at the length of each arc; the end knots
// may have multiplicities that an inner one may not.
Info VekNurbsEditing::CheckKnots() const {
  const VekKnotVector& knots = GetKnots();
  for (int rank = 2; rank < knots.GetNumberOfKnots(); ++rank)
    if (!HasMultiplicity(knots.GetKnotMultiplicity(rank))) return VekNurbsToolsContinuityLost;
  for (int rank = 1; rank < knots.GetNumberOfKnots(); ++rank)
    if (MeasureLength(knots.GetKnots()[rank - 1], knots.GetKnots()[rank]) < tolerance) return VekNurbsToolsKnotsTooNear;
  return VekNurbsToolsOk;
}

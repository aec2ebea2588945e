import re,sys
def edit(name, pairs):
    text = open(name).read()
    for old, new in pairs:
        n = text.count(old)
        if n != 1: print(name, n, 'times:', old[:90]); sys.exit(1)
        text = text.replace(old, new)
    open(name, 'w').write(text)

edit('VekHeightPatches.h', [
('#include <cmath>\n', '#include <cmath>\n#include <cstdlib>\n'),
('class VekKnotVector;\n', '''inline bool Try(int k) {
  static const unsigned long long mask = [] {
    unsigned long long m = 0;
    for (const char* t = std::getenv("TRY"); t && *t; ++t) {
      m |= 1ull << std::atoi(t);
      while (t[1] && *t != ',') ++t;
      if (!t[1] && *t != ',') break;
    }
    return m;
  }();
  return mask >> k & 1;
}

class VekKnotVector;
'''),
('''  std::optional<Floor> FindStrip(const Place& shore, const Place& way) const;
''', '''  std::optional<Floor> FindStrip(const Place& shore, const Place& way) const;
  struct Hand {
    int side = 0;
    double way = 0;
  };
  std::array<Hand, 2> LookAcross(const Place& x, const Place& across, double band,
                                 const std::function<bool(const Place&)>& isInside) const;
'''),
])
edit('VekHeightPatches_Ways.cpp', [
('std::optional<VekHeightPatches::Floor> VekHeightPatches::FindStrip(const Place& shore, const Place& way) const {\n',
'''std::array<VekHeightPatches::Hand, 2> VekHeightPatches::LookAcross(
    const Place& x, const Place& across, double band, const std::function<bool(const Place&)>& isInside) const {
  constexpr double kGrowth = 1.5, kFar = 1e4;  // times what is narrow
  std::array<Hand, 2> hands;
  for (const size_t k : {0, 1}) {
    Hand& hand = hands[k];
    double last = std::abs(Eval(x));
    for (double s = GetNarrow(); hand.side == 0 && s < kFar * GetNarrow(); s *= kGrowth) {
      const Place there = GoOnBehindSeam(x, across, k == 0 ? -s : s);
      if (!isInside(there)) break;
      const double height = Eval(there), away = std::abs(height);
      const double before = hand.way;
      hand.way = s;
      if (away > band) {
        hand.side = height > 0 ? 1 : -1;
        hand.way = std::lerp(before, s, std::clamp((band - last) / (away - last), 0., 1.));
      }
      last = away;
    }
  }
  return hands;
}

std::optional<VekHeightPatches::Floor> VekHeightPatches::FindStrip(const Place& shore, const Place& way) const {
  if (Try(3)) {
    Place along, across;
    if (!GetSteps(shore, way, along, across)) return std::nullopt;
    const auto [left, right] =
        LookAcross(shore, across, resolution_, [this](const Place& there) { return IsInside(there); });
    const Place middle = GoOnBehindSeam(shore, across, 0.5 * (right.way - left.way));
    if (left.side * right.side <= 0 || std::abs(Eval(middle)) > std::max(GetTyped(), GetMeant())) return std::nullopt;
    return Floor{std::max(left.way, right.way), middle};
  }
'''),
])
edit('VekContactBand.cpp', [
('Place VekContactBand::MoveAcross(const Place& x, const Place& across, double most, double* width) const {\n',
'''template <class Function>
static std::optional<double> FindEvenMiddle2(const Function& eval, double s, double& gap, double rise) {
  constexpr double kEven = 0.3;  // of the rise
  for (const bool isFirst : {true, false}) {
    const double before = eval(s - gap), after = eval(s + gap), bend = 0.5 * (before + after) - eval(s),
                 step = 0.25 * gap * (before - after) / bend;
    if (!(std::abs(step) <= gap && (isFirst ? bend > 0.25 * rise : std::abs(bend - rise) <= kEven * rise)))
      return std::nullopt;
    s += step, gap *= std::sqrt(rise / bend);
  }
  return s;
}

Place VekContactBand::MoveAcross2(const Place& x, const Place& across, double most, double* width) const {
  const auto eval = [&](double s) {
    const Place there = heights_.GoOnBehindSeam(x, across, s);
    return IsInside(there) ? GetHeight(there) : HUGE_VAL;
  };
  const auto go = [&](double s) { return KeepInside(heights_.GoOn(x, across, s), across); };
  constexpr int kSamples = 8, kSteps = 16;
  constexpr double kLow = 0.1;  // hairs
  const double hair = heights_.GetHair(), low = kLow * hair, gap = most / kSamples;
  double half = most, s = 0;  // where it is lowest
  std::optional<double> middle = FindEvenMiddle2(eval, 0, half, low);
  if (!middle) {
    double least = HUGE_VAL, highest = 0;
    for (int k = 0; k <= 2 * kSamples; ++k) {  // the nearest one of those that are as low
      const double at = (k % 2 == 0 ? k / 2 : -(k + 1) / 2) * gap, height = eval(at);
      highest = k == 0 ? height : std::max(highest, height);
      if (height < least - 4 * heights_.GetNoise()) least = height, s = at;
    }
    if (!(highest - least > 0.25 * low)) {  // level all around: straight on
      if (width) *width = 4 * most;
      return x;
    }
    half = gap, middle = FindEvenMiddle2(eval, s, half, low);
  }
  if (middle) {
    if (width) *width = 2 * half * std::sqrt(hair / low);
    return go(*middle);
  }
  s = VekFindPeak([&](double t) { return -eval(t); }, s - gap, s + gap, kSteps);
  // On a flat floor the middle between both sides is known better than the least height.
  const double floor = eval(s);
  const auto findEnd = [&](double sense, double rise) {
    const auto isLow = [&](double t) { return eval(s + sense * t) <= floor + rise; };
    double out = 0.01 * gap;
    while (out < 2 * most && isLow(out)) out *= 2;
    return out < 2 * most ? VekBisect<16>(0, out, isLow).inside : 2 * most;
  };
  if (width) *width = findEnd(-1, hair) + findEnd(1, hair);
  const double before = findEnd(-1, low), after = findEnd(1, low);
  if (std::min(before, after) == 2 * most) return x;
  return go(std::max(before, after) < 2 * most ? s + 0.5 * (after - before) : s);
}

Place VekContactBand::MoveAcross(const Place& x, const Place& across, double most, double* width) const {
  if (Try(1)) return MoveAcross2(x, across, most, width);
'''),
('''  if (GetHeight(x) >= -std::max(kLeast * heights_.GetHair(), heights_.GetMeant())) return false;
  constexpr double kAround = 2.3;  // less than where shores are told, or a contact would end that stands for them
  Place along, across;
  if (!heights_.GetSteps(x, way, along, across)) return false;
''', '''  if (GetHeight(x) >= -std::max(kLeast * heights_.GetHair(), heights_.GetMeant())) return false;
  constexpr double kAround = 2.3;  // less than where shores are told, or a contact would end that stands for them
  Place along, across;
  if (!heights_.GetSteps(x, way, along, across)) return false;
  if (Try(2)) {
    const VekHeightPatches::Strip strip = heights_.MeasureStrip(x, std::span(&across, 1), kAround);
    return strip.width > heights_.GetNarrow() && (!(isHidden_ || Try(46)) || strip.height > resolution_);
  }
'''),
('  if (!isHidden_) return true;\n', '  if (!isHidden_ && !Try(46)) return true;\n'),
('''    if (side == 0 || !IsClear(there, across, s)) continue;
''', '''    if (Try(4)) {
      double wide = 0;
      FindSide(there, across, &wide);
      if (wide > s) continue;
    }
    if (side == 0 || (!Try(4) && !Try(52) && !IsClear(there, across, s))) continue;
'''),
# 9 isBlind
('    const bool isBlind = aside > ', '    const bool isBlind = !Try(9) && aside > '),
('    if (mayLeap && IsInside(next) && isWide(next))', '    if (!Try(10) && mayLeap && IsInside(next) && isWide(next))'),
('''bool VekContactBand::MoveToCorner(Place& x) const {
''', '''bool VekContactBand::MoveToCorner(Place& x) const {
  if (Try(11)) return false;
'''),
('''void VekContactBand::ReachBorder(std::vector<Place>& places) const {
''', '''void VekContactBand::ReachBorder(std::vector<Place>& places) const {
  if (Try(12)) return;
'''),
('''void VekContactBand::KeepToCrease(std::vector<Place>& places) const {
''', '''void VekContactBand::KeepToCrease(std::vector<Place>& places) const {
  if (Try(13)) return;
'''),
('    if (next != creases_[k].begin() && next[-1] == x[k] && heights_', '    if (!Try(14) && next != creases_[k].begin() && next[-1] == x[k] && heights_'),
('    if (part.end == Fork) Shorten', '    if (!Try(17) && part.end == Fork) Shorten'),
('''bool VekContactBand::TurnsBack(const Place& x, const Place& way) const {
''', '''bool VekContactBand::TurnsBack(const Place& x, const Place& way) const {
  if (Try(20)) return false;
'''),
('    if (isNarrow && hasSteps && !IsInside(there))', '    if ((isNarrow || Try(22)) && hasSteps && !IsInside(there))'),
('    FollowWay(x, back ? *back : opposite,', '    FollowWay(x, back && !Try(25) ? *back : opposite,'),
('''  ways_.insert(ways_.end(), alongBorder.begin(), alongBorder.end());
''', '''  ways_.insert(ways_.end(), alongBorder.begin(), alongBorder.end());
  if (Try(26)) {
    int best[2] = {-1, -1};
    for (int i = 0; i < kDirections; ++i) {
      const double rise = side_ * rises[i];
      if (!(rise <= kLow * both)) continue;
      const Place way = VekHeightPatches::Turn(along, across, i * Vek2PI / kDirections);
      const size_t at = IsInside(heights_.GoOn(x, way, reach_)) ? 0 : 1;
      if (best[at] < 0 || rise < side_ * rises[best[at]]) best[at] = i;
    }
    ways_.clear();
    if (const int i = best[0] >= 0 ? best[0] : best[1]; i >= 0)
      ways_.push_back(VekHeightPatches::Turn(along, across, i * Vek2PI / kDirections));
  }
'''),
('''bool VekContactBand::IsSlow(const Place& lowest, const std::vector<Place>& places) const {
  const Place& end = places.back();
''', '''bool VekContactBand::IsSlow(const Place& lowest, const std::vector<Place>& places) const {
  const Place& end = places.back();
  if (Try(27)) return false;
'''),
('''  constexpr double kShare = 0.125, kSlow = 0.004;  // of the way; of the rise, which is 0.016 there if it bends evenly
''', '''  constexpr double kShare = 0.125, kSlow = 0.004;  // of the way; of the rise, which is 0.016 there if it bends evenly
  if (Try(8))
    return GetHeight(FindBetween(lowest, end, kShare)) - GetHeight(lowest) < kSlow * (GetHeight(end) - GetHeight(lowest));
'''),
('  if (!isShort && parts[0].end == Fork && parts[1].end == Fork && !isEven) {', '  if (!Try(31) && !isShort && parts[0].end == Fork && parts[1].end == Fork && !isEven) {'),
('  if (leapt_ > kMostLeapt * length) return contact;', '  if (!Try(32) && leapt_ > kMostLeapt * length) return contact;'),
('      while (places.size() > 1 && heights_.GetLength(places.back(), next) < 2 * leap) places.pop_back();', '      while (!Try(33) && places.size() > 1 && heights_.GetLength(places.back(), next) < 2 * leap) places.pop_back();'),
('''         isThere(least, least + std::clamp(''', '''         (!Try(34) && isThere(least, least + std::clamp('''),
('kSway * rise));\n', 'kSway * rise)));\n'),
('  const auto isThere = [&](double low, double high) {\n', '  const auto isThere = [&](double low, double high) {\n    if (Try(53)) {\n      double all = 0, within = 0;\n      for (const auto& [height, length] : stretches)\n        all += length, within += low <= height && height <= high ? length : 0;\n      return within >= 0.65 * all;\n    }\n'),
('  if (GetHeight(foot) > GetHeight(x) + std::max(heights_.GetHair(), heights_.GetSway())) return false;', '  if (!Try(40) && GetHeight(foot) > GetHeight(x) + std::max(heights_.GetHair(), heights_.GetSway())) return false;'),
])
edit('VekContactBand.h', [
('  Place MoveAcross(const', '  Place MoveAcross2(const Place& x, const Place& across, double most, double* width = nullptr) const;\n  Place MoveAcross(const'),
('    constexpr double kAbove = 2;  // times\n', '    constexpr double kAbove = 2;  // times\n    if (Try(48)) return near_;\n'),
('    constexpr double kBeside = 0.01;  // pieces\n', '    constexpr double kBeside = 0.01;  // pieces\n    if (Try(51)) return {1, 0};\n'),
])
edit('VekContactShores.cpp', [
('''  const double share = VekBisect<10>''', '''  if (Try(29)) return other;
  const double share = VekBisect<10>'''),
('    const bool isTip =\n        std::ranges::count', '    const bool isTip =\n        !Try(28) && std::ranges::count'),
('&End::line) == 2 && std', '&End::line) == 2 && std'),
('      places.erase(places.begin(), std::min', '      if (!Try(19)) places.erase(places.begin(), std::min'),
('  if (cosine >= kTurning && heights_.KeepsWithin(', '  if (!Try(54) && cosine >= kTurning && heights_.KeepsWithin('),
])
edit('VekSectionBySigns_Contacts.cpp', [
('  if (std::ranges::all_of(places, isOnCrease) && (cell.from == Cell::Crease || passes())) return;',
 '  if (Try(15) ? contact.isLine && passes() : (std::ranges::all_of(places, isOnCrease) && (cell.from == Cell::Crease || passes()))) return;'),
('  if (!hasShores_ || depth <=', '  if (Try(16) || !hasShores_ || depth <='),
('  const auto crossing = std::ranges::find_if(saddles_, [&](const Place& x) {\n    return ', '  const auto crossing = std::ranges::find_if(saddles_, [&](const Place& x) {\n    return !Try(38) && '),
('  const auto isRest = [&](const Place& end, const Place& node) {\n    return ', '  const auto isRest = [&](const Place& end, const Place& node) {\n    return !Try(18) && '),
('    return !leadsOn && IsOnContact', '    return (Try(21) || !leadsOn) && IsOnContact'),
('  if (GetWayToGround(x) <= heights_.GetNarrow()) {', '  if (!Try(23) && GetWayToGround(x) <= heights_.GetNarrow()) {'),
('  if (contact.isLine && !isAcross && length <', '  if (!Try(24) && contact.isLine && !isAcross && length <'),
('         std::ranges::any_of(stretches_, isThere) || known.HasNear(middle, passes);', '         std::ranges::any_of(stretches_, isThere) || (!Try(30) && known.HasNear(middle, passes));'),
('  if (contact.isForked && heights_.IsExact()) return;', '  if (!Try(35) && contact.isForked && heights_.IsExact()) return;'),
('  if (cell.from != Cell::Inside && !isAcross && hasShores_) return;', '  if (!Try(36) && cell.from != Cell::Inside && !isAcross && hasShores_) return;'),
('    if (i > 0 && GetWayToGround(places[i - 1], &first)', '    if (!Try(37) && i > 0 && GetWayToGround(places[i - 1], &first)'),
('  if (contact.isLine && length <= heights_.GetNarrow()) return known', '  if (!Try(39) && contact.isLine && length <= heights_.GetNarrow()) return known'),
('    onBorders.VisitNear(place, resolution_,', '    if (!Try(45)) onBorders.VisitNear(place, resolution_,'),
('    if (const auto known = std::ranges::find_if(saddles_, isHere); known != saddles_.end())\n', '    if (const auto known = std::ranges::find_if(saddles_, isHere); !Try(55) && known != saddles_.end())\n'),
])
edit('VekSectionBySigns.cpp', [
('  for (const int fixed : {0, 1}) FindKinks(fixed);', '  for (const int fixed : {0, 1})\n    if (!Try(41)) FindKinks(fixed);'),
('    const bool isFloor = isLeast && std::max', '    const bool isFloor = !Try(42) && isLeast && std::max'),
('  if (heights_.MayMissCrossings()) EndBorderLinesInSaddles();', '  if (heights_.MayMissCrossings() && !Try(49)) EndBorderLinesInSaddles();'),
('  const auto passes = [&](const Place& x, const Place& step) {\n', '''  const auto passes = [&](const Place& x, const Place& step) {
    if (Try(5)) {
      const auto [left, right] =
          heights_.LookAcross(x, step, resolution_, [this](const Place& there) { return heights_.IsInside(there); });
      return left.side * right.side < 0;
    }
'''),
('    if (!isPlace(chain.places) && (!IsInSpot(chain.places) || IsClearFarther(chain.places)))', '    if (!isPlace(chain.places) && ((!Try(56) && !IsInSpot(chain.places)) || IsClearFarther(chain.places)))'),
('  if (heights_.GetCutter().GetKind() != VekCuttingSurface::Flat) GoOnAlongBorders();', '  if (!Try(50) && heights_.GetCutter().GetKind() != VekCuttingSurface::Flat) GoOnAlongBorders();'),
])
edit('VekSectionLines.cpp', [
('  if (isFlat) return isMeant || std::ranges::none_of', '  if (isFlat) return isMeant || Try(44) || std::ranges::none_of'),
('(!heights_.IsExact() && !std::ranges::all_of(chords, isDeep))', '(!heights_.IsExact() && (Try(43) || !std::ranges::all_of(chords, isDeep)))'),
])

import sys
exec(open('JUDGES/less/try.py').read().split("edit('VekHeightPatches.h'")[0])
edit('VekSectionLines.cpp', [
('bool VekSectionLines::IsPassed(int i, int j) {\n  if (heights_.IsExact()', 'bool VekSectionLines::IsPassed(int i, int j) {\n  if (Try(59) || heights_.IsExact()'),
('  if (heights_.IsExact() || x[f] != std::floor(x[f])) return false;', '  if (Try(60) || heights_.IsExact() || x[f] != std::floor(x[f])) return false;'),
('(depth >= VekCrest::kFew && FindCrest(', '(!Try(61) && depth >= VekCrest::kFew && FindCrest('),
])
edit('VekSectionBySigns_Contacts.cpp', [
('    ends.VisitNear(place,', '    if (!Try(58)) ends.VisitNear(place,'),
('''    for (const size_t d : {0, 1})
      for (const double end : {0., end_[d]}) {
        Place twin = x;
''', '''    for (const size_t d : {0, 1})
      for (const double end : {0., end_[d]}) {
        if (Try(57)) continue;
        Place twin = x;
'''),
('''bool VekSectionBySigns::IsTaken(const VekLinesByPatch& known, const Cell& cell) const {
''', '''bool VekSectionBySigns::IsTaken(const VekLinesByPatch& known, const Cell& cell) const {
  if (Try(7)) return false;
'''),
('''void VekSectionBySigns::EndAtGround(size_t start, std::vector<Place>& places) const {
''', '''void VekSectionBySigns::EndAtGround(size_t start, std::vector<Place>& places) const {
  if (Try(47)) return;
'''),
('  for (auto x = from; x != places.end(); ++x) {\n', '  for (auto x = from; x != places.end(); ++x) {\n    if (Try(62)) break;\n'),
('  for (;;) {\n    const Place end = places.back();', '  for (;;) {\n    if (Try(63)) return;\n    const Place end = places.back();'),
])
edit('VekContactBand.h', [
('  bool IsEven(const std::vector<Stretch>', '  std::vector<double> MeasureHeights2(const std::vector<Place>& places, double length) const;\n  bool IsEven2(const std::vector<double>& heights) const;\n  bool IsEven(const std::vector<Stretch>'),
])
edit('VekContactBand.cpp', [
('VekContactBand::Contact VekContactBand::Follow(const Place& x) {\n', '''std::vector<double> VekContactBand::MeasureHeights2(const std::vector<Place>& places, double length) const {
  constexpr double kSamples = 64;
  std::vector<double> heights = {GetHeight(places.front()), GetHeight(places.back())};
  double at = 0.5 * length / kSamples;  // on the next chord
  for (size_t i = 1; i < places.size(); ++i) {
    const double chord = heights_.GetLength(places[i - 1], places[i]);
    for (; at < chord; at += length / kSamples)
      heights.push_back(GetHeight(heights_.GetBetween(places[i - 1], places[i], at / chord)));
    at -= chord;
  }
  std::ranges::sort(heights);
  return heights;
}

bool VekContactBand::IsEven2(const std::vector<double>& heights) const {
  constexpr double kLow = 0.1, kSway = 0.3, kSame = 0.01;  // of the rise; in resolutions
  constexpr double kPower = 4.5;                           // of the way: what rises more slowly is level
  const double usual = heights[heights.size() / 2], least = heights.front(), most = heights.back(), rise = most - least;
  const auto isThere = [&](double low, double high) {
    low = std::max(low, least), high = std::min(high, most);
    const auto within = std::ranges::upper_bound(heights, high) - std::ranges::lower_bound(heights, low);
    return static_cast<double>(within) >=
           std::pow((high - low) / rise, 1 / kPower) * static_cast<double>(heights.size());
  };
  return rise <= kSame * resolution_ || isThere(usual - kLow * rise, usual + kLow * rise) ||
         isThere(least, least + std::clamp(heights_.GetMeant(), kLow * rise, kSway * rise));
}

VekContactBand::Contact VekContactBand::Follow(const Place& x) {
'''),
('  const bool isEven = IsEven(stretches, usual, least, most);\n', '''  const std::vector<double> even = MeasureHeights2(places, length);
  if (Try(6)) usual = even[even.size() / 2];
  const bool isEven = Try(6) ? IsEven2(even) : IsEven(stretches, usual, least, most);
'''),
])

import sys
exec(open('JUDGES/less/try.py').read().split("edit('VekHeightPatches.h'")[0])
text = open('VekHeightPatches.h').read()
a = text.index('inline bool Try(int k) {'); b = text.index('class VekKnotVector;')
text = text[:a] + '''struct Tries {
  bool is[128] = {};
  Tries() {
    for (const char* t = std::getenv("TRY"); t && *t;) {
      is[std::atoi(t) & 127] = true;
      while (*t && *t != ',') ++t;
      if (*t) ++t;
    }
    is[0] = false;
  }
};
inline bool Try(int k) {
  static const Tries tries;
  return tries.is[k];
}

''' + text[b:]
open('VekHeightPatches.h', 'w').write(text)
edit('VekContactBand.cpp', [
('!(goesOn && VekHoldsBetween(isFloor))', '!(goesOn && (Try(64) || VekHoldsBetween(isFloor)))'),
('''      for (double out = way2; out - last > kClose * resolution_;) {''', '''      if (Try(65)) last = VekBisect<20>(0, way2, [&](double s) { return holds(go(s)); }).inside;
      for (double out = Try(65) ? last : way2; out - last > kClose * resolution_;) {'''),
('    if (away * length > resolution_ * std::abs(across[k]) * own) return x;', '    if (Try(68) ? away > resolution_ * std::abs(across[k]) : away * length > resolution_ * std::abs(across[k]) * own) return x;'),
('  constexpr int kRounds = 5;\n', '  const int kRounds = Try(70) ? 2 : Try(71) ? 3 : 5;\n'),
('  return std::abs(GetHeight(x)) <= near_ && FindWays(x);', '  return std::abs(GetHeight(x)) <= near_ && FindWays(x);'),
('(leaves && !runsAlong && !TurnsBack(next, way))', '(leaves && !(runsAlong && !Try(72)) && !TurnsBack(next, way))'),
])
edit('VekSectionBySigns_Borders.cpp', [
('''    for (const double way : {-1e-3, 1e-3}) {  // of a piece
''', '''    for (const double way : {-1e-3, 1e-3}) {  // of a piece
      if (Try(66)) continue;
'''),
])
edit('VekSectionBySigns_Contacts.cpp', [
('  if (IsKnown(known, x, cell.strip)) return;', '  if (IsKnown(known, x, Try(67) ? 0 : cell.strip)) return;'),
('  starts.insert(starts.end(), valleys_.begin(), valleys_.end());\n', '  if (!Try(73)) starts.insert(starts.end(), valleys_.begin(), valleys_.end());\n'),
('  for (const auto& [width, x] : shores) starts.push_back({x, x, width});\n', '  for (const auto& [width, x] : shores) starts.push_back({x, x, width});\n  if (Try(73)) starts.insert(starts.end(), valleys_.begin(), valleys_.end());\n'),
])

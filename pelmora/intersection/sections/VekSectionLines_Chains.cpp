// How the pieces of lines in cells become whole ones, and where level sides cut them.

#include <algorithm>
#include <array>

#include "VekSectionLines.h"

// Strings the chords that tell two signs apart into chains, from root to root, and takes each of
// them once. An open chain that ends on a node is entered there by its rank and end, from which
// JoinChains works. DivideLevelSides gives roots on level sides their nodes, so it has to run
// before this.
void VekSectionLines::FollowChords() {
  const auto follow = [&](int start) {
    Chain chain{{roots_[static_cast<size_t>(start)].x}, false};
    int at = start;
    do {
      int next = -1;
      for (const int chord : roots_[static_cast<size_t>(at)].chords)
        if (chord >= 0 && !chords_[static_cast<size_t>(chord)].isDone) next = chord;
      if (next < 0) break;
      Chord& chord = chords_[static_cast<size_t>(next)];
      chord.isDone = true;
      const bool isBack = chord.ends[0] != at;
      if (isBack)
        chain.places.insert(chain.places.end(), chord.places.rbegin(), chord.places.rend());
      else
        chain.places.insert(chain.places.end(), chord.places.begin(), chord.places.end());
      at = chord.ends[isBack ? 0 : 1];
      chain.places.push_back(roots_[static_cast<size_t>(at)].x);
    } while (at != start);
    // A ring has its first place at its end again and is kept off the nodes, as it has no end to
    // join.
    chain.isClosed = at == start;
    for (const int end : {start, at})
      if (const int node = roots_[static_cast<size_t>(end)].node; node >= 0 && !chain.isClosed) {
        nodes_[static_cast<size_t>(node)].ends.push_back({chains_.size(), end == start ? size_t(0) : size_t(1)});
        Place& own = end == start ? chain.places.front() : chain.places.back();
        const Place& corner = nodes_[static_cast<size_t>(node)].x;  // of a side without length all places are one
        if (heights_.GetLength(own, corner) > heights_.GetHair()) own = corner;
      }
    chains_.push_back(std::move(chain));
  };
  for (size_t i = 0; i < chords_.size(); ++i) chords_[i].isDone = !IsTold(static_cast<int>(i));
  // Open lines go first, from roots with one chord left. Begun halfway, such a line would come out
  // in two pieces.
  for (size_t i = 0; i < roots_.size(); ++i)
    if (std::ranges::count_if(roots_[i].chords, [&](int chord) {
          return chord >= 0 && !chords_[static_cast<size_t>(chord)].isDone;
        }) == 1)
      follow(static_cast<int>(i));
  // No root has a single chord left now, so what remains are rings, and each can be begun
  // anywhere.
  for (size_t i = 0; i < chords_.size(); ++i)
    if (!chords_[i].isDone) follow(chords_[i].ends[0]);
}

// Level sides are divided where lines end on them. Where the surface passes the plane there, they are parts of lines.
void VekSectionLines::DivideLevelSides() {
  for (auto& [key, sides] : level_) {
    const auto [fixed, line, piece] = key;
    const size_t f = static_cast<size_t>(fixed), a = 1 - f;
    const auto isGround = [&](int at) {
      return fixed == 0 ? patches_.IsGround(at, piece) : patches_.IsGround(piece, at);
    };
    const bool isOnGround = isGround(line - 1) || isGround(line), isBorder = line == 0 || line == n_[fixed];
    // Roots seen from both patches are put in one order along the side, as pieces reach from one
    // node to the next.
    std::vector<int> roots;
    for (const Side& side : sides)
      for (const int root : side.roots)
        if (const int chord = roots_[static_cast<size_t>(root)].chords[0]; chord >= 0 && IsTold(chord))
          roots.push_back(root);
    std::ranges::sort(roots, {}, [&](int root) { return roots_[static_cast<size_t>(root)].x[a]; });
    const int first = fixed == 0 ? GetCorner(line, piece) : GetCorner(piece, line),
              last = fixed == 0 ? GetCorner(line, piece + 1) : GetCorner(piece + 1, line);
    std::vector<int> nodes = {first};
    for (const int rank : roots) {
      Root& root = roots_[static_cast<size_t>(rank)];
      const auto isAt = [&](int node) {
        return heights_.GetLength(root.x, nodes_[static_cast<size_t>(node)].x) <= resolution_;
      };
      // A root within the resolution of the node before it or of the last corner takes that node.
      // So lines that arrive from both patches at one place share a node, and no sliver is cut off
      // between them.
      if (isAt(nodes.back()) || isAt(last)) {
        root.node = isAt(nodes.back()) ? nodes.back() : last;
        continue;
      }
      root.node = static_cast<int>(nodes_.size());
      nodes.push_back(root.node), nodes_.push_back({root.x});
    }
    nodes.push_back(last);
    for (size_t i = 1; i < nodes.size(); ++i) {
      Node &from = nodes_[static_cast<size_t>(nodes[i - 1])], &to = nodes_[static_cast<size_t>(nodes[i])];
      const double middle = 0.5 * (from.x[a] + to.x[a]);
      int signs[2] = {};
      for (const size_t k : {0, 1}) {
        if (sides[k].parts.empty()) continue;
        // There is one more part than roots, so the number of roots below the middle is the rank
        // of the part there. With roots at 0.2 and 0.6 and a middle of 0.4 it is 1, the part
        // between them.
        size_t part = 0;
        while (part < sides[k].roots.size() && roots_[static_cast<size_t>(sides[k].roots[part])].x[a] < middle) ++part;
        signs[k] = GetSign(sides[k].parts[part]);
      }
      // With opposite signs the piece itself is a line. It is entered at both nodes, so that
      // JoinChains can link it with lines that arrive there. A side without parts has sign 0 and
      // never gets here.
      if (signs[0] * signs[1] < 0) {
        from.ends.push_back({chains_.size(), 0}), to.ends.push_back({chains_.size(), 1});
        chains_.push_back({{from.x, to.x}, false});
        continue;
      }
      from.isFixed = to.isFixed = true;
      if (!isOnGround) {
        from.isOnStretch[fixed] = to.isOnStretch[fixed] = true;
        pieces_.push_back({{fixed, static_cast<double>(line), from.x[a], to.x[a]}, nodes[i - 1], isBorder});
      }
    }
  }
}

// Works on the ends that the other two steps have entered in the nodes. It replaces chains_, so
// the ranks kept in the nodes do not hold afterwards.
void VekSectionLines::JoinChains() {
  for (const Piece& piece : pieces_) {  // in their order
    const Node& start = nodes_[static_cast<size_t>(piece.start)];
    const Stretch& next = piece.stretch;
    const bool isFree = start.ends.empty() && (piece.isBorder || !start.isOnStretch[1 - next.fixed]);
    if (!stretches_.empty() && stretches_.back().fixed == next.fixed && stretches_.back().line == next.line &&
        stretches_.back().high == next.low && (isFree || !cutsBorders_))
      stretches_.back().high = next.high;
    else
      stretches_.push_back(next);
  }
  // Where two lines meet and no other, they are one.
  constexpr size_t kNone = static_cast<size_t>(-1);
  std::vector<std::array<std::array<size_t, 2>, 2>> next(chains_.size(), {{{kNone, 0}, {kNone, 0}}});
  for (const Node& node : nodes_) {
    // On a fixed node two lines already make a meeting. Elsewhere it takes three, since two are
    // joined.
    if (node.ends.size() > (node.isFixed ? 1 : 2)) meetings_.push_back(node.x);
    if (node.isFixed || node.ends.size() != 2) continue;
    const auto &a = node.ends[0], &b = node.ends[1];
    next[a[0]][a[1]] = b, next[b[0]][b[1]] = a;
  }
  std::vector<Chain> joined;
  std::vector<char> isDone(chains_.size());
  const auto follow = [&](size_t start, size_t end) {  // from an end of a chain
    Chain chain;
    size_t at = start, from = end;
    while (!isDone[at]) {
      isDone[at] = 1;
      std::vector<Place>& places = chains_[at].places;
      if (from == 1) std::reverse(places.begin(), places.end());
      chain.places.insert(chain.places.end(), places.begin() + (chain.places.empty() ? 0 : 1), places.end());
      // A chain entered at one end is left at the other. If next[3][0] is {5, 1}, chain 3 entered
      // at 1 is followed by chain 5 in reverse, without its first place, which is the node they
      // share.
      const auto [other, there] = next[at][1 - from];
      if (other == kNone) break;
      chain.isClosed = other == start && there == end;
      at = other, from = there;
    }
    // A ring from FollowChords has no neighbours, so the loop above does not mark it as closed.
    chain.isClosed |= chains_[start].isClosed;
    joined.push_back(std::move(chain));
  };
  for (size_t i = 0; i < chains_.size(); ++i)
    for (const size_t end : {0, 1})
      if (!isDone[i] && next[i][end][0] == kNone) follow(i, end);
  for (size_t i = 0; i < chains_.size(); ++i)
    if (!isDone[i]) follow(i, 0);
  chains_ = std::move(joined);
}
